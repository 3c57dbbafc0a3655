/*
 * Checks that projects with the old layout look the same after conversion. One test has a Python
 * script write such a project and compute by itself where the corners belong, then loads the file
 * and compares. The other builds a project with old values in memory, calls ConvertOldLayout and
 * checks the numbers. Old values are pixels from the top left corner, new ones are fractions of
 * the composition's height counted from its middle, and some lengths become percentages.
 */
#include "project/old_layouts.h"

#include <sstream>

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "project/project_file.h"
#include "tests/support/scratch.h"

namespace {

// Has to match the size of the composition that the script writes, as the new positions are turned
// back into pixels with it.
constexpr double kWidth = 1280, kHeight = 1024;

// Writes a project in the old format 2, with objects of every kind: each one alone, and as a child of every other kind.
// Prints for each object the positions of its corners on the screen, in pixels, or "-" if the size is unknown.
constexpr char kWriter[] = R"(
import math, struct, sys

def chunk(tag, kind, payload): return struct.pack('<HHQ', tag, kind, len(payload)) + payload
def nested(tag, *chunks): return chunk(tag, 0, b''.join(chunks))
def integer(tag, value): return chunk(tag, 2, struct.pack('<i', value))
def identity(tag, value): return chunk(tag, 3, struct.pack('<Q', value))
def text(tag, value): return chunk(tag, 6, value.encode() + b'\0')
def point(tag, p): return text(tag, 'value=%f+%f' % p)
def number(tag, value): return text(tag, 'value=%f' % value)
def item(size, *more): return nested(10, integer(12, 0), integer(13, size[0]), integer(14, size[1])) + b''.join(more)

INNER = 0x5000
SIZES = {1000: (640, 480), 1001: (600, 900), 1002: (1920, 1080), 1003: (200, 100)}
parents = {}
corners = []
def node(kind, serial, parent, p, scale, angle, anchor):
    c, s = math.cos(math.radians(angle)), math.sin(math.radians(angle))
    def seen(x, y):
        x, y = (x - anchor[0]) * scale[0], (y - anchor[1]) * scale[1]
        x, y = x * c - y * s + p[0], x * s + y * c + p[1]
        return parents[parent](x, y) if parent else (x, y)
    parents[serial] = seen
    w, h = SIZES.get(kind, (0, 0))
    corners.append(' '.join('%f %f' % seen(*at) for at in ((0, 0), (0, h), (w, h), (w, 0))) if w else '-')
    kinds = {
        1000: lambda: identity(100, INNER),
        1001: lambda: nested(146, item((w, h))),
        1002: lambda: nested(148, item((w, h))),
        1003: lambda: nested(76, nested(69, *(
            nested(4, point(70, v), point(71, v), point(72, v)) for v in ((0, 0), (0, h), (w, h), (w, 0))))),
        1004: lambda: b'',
        1006: lambda: b'',
    }
    transform = nested(47, identity(54, serial), point(55, anchor), point(56, p), point(57, scale), number(59, angle),
                       identity(61, parent))
    return nested(4, integer(2, kind), nested(3, integer(142, serial), transform, kinds[kind]()))

KINDS = [1000, 1001, 1002, 1003, 1004, 1006]
objects = []
for i, kind in enumerate(KINDS):
    objects.append(node(kind, 100 * i + 100, 0, (300 + 50 * i, 400), (0.5, 0.75), 10 * i, (30, 20 + i)))
    for j, below in enumerate(KINDS):
        objects.append(node(below, 100 * i + 101 + j, 100 * i + 100, (40 * j, 70), (0.4, 0.3), 25, (10, 50)))
composition = nested(4, integer(2, 1), nested(3, item((1280, 1024), integer(142, 1), nested(29, *objects))))
inner = nested(4, integer(2, 1), nested(3, item(SIZES[1000], integer(142, 2), identity(11, INNER))))
root = nested(0, text(1, '3.05'), nested(6, nested(26, composition, inner)))
open(sys.argv[1], 'wb').write(b'lsdf' + struct.pack('<HIH', 1, 25, 2) + root + b'lsdf')
print('\n'.join(corners))
)";

}  // namespace

TEST(OldLayouts, LookTheSame) {
    const std::string folder = ScratchFolder(), path = folder + "/old.apj";
    EXPECT_TRUE(WriteWholeFile(folder + "/write.py", kWriter));
    // The script saves the project to `path` and prints one line for each object, in the order in
    // which it stores them. For a child it applies the child's scale, rotation and position first
    // and then those of its parent.
    std::istringstream expected(RunTool("python3 " + folder + "/write.py " + path));

    LPlainTaskContext task;
    MVProject project;
    bool isOldLayout = false;
    ASSERT_EQ(LoadProject(task, path, project, {.isOldLayout = &isOldLayout}), LResult::Done);
    EXPECT_TRUE(isOldLayout);
    const MVSourceComposition& composition = *project.compositions[0];
    EXPECT_EQ(composition.aspect, (LAspectRatio{5, 4}));
    // Six kinds alone and six children below each of them: 6 + 6 * 6 = 42.
    ASSERT_EQ(composition.Objects().size(), 42u);
    for (const MVObject& object : composition.Objects()) {
        std::string line;
        // The line is read before the object can be skipped, or the lines after it would belong to
        // the wrong objects.
        std::getline(expected, line);
        if (line == "-") continue;
        std::istringstream corners(line);
        for (const MVPoint corner : object.GetQuadAtTime(0).corners) {
            MVPoint old;
            corners >> old.x >> old.y;
            // The first object has its corner at 300 - 30 * 0.5 = 285 and 400 - 20 * 0.75 = 385
            // pixels. In the new layout that is (285 - 640) / 1024 = -0.347 and 385 / 1024 - 0.5 =
            // -0.124.
            EXPECT_NEAR(corner.x * kHeight + kWidth / 2, old.x, 0.01) << object.Serial();
            EXPECT_NEAR((corner.y + 0.5) * kHeight, old.y, 0.01) << object.Serial();
        }
    }
}

TEST(OldLayouts, LengthsAndMotionPaths) {
    MVProject project;
    auto& composition = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>());
    // Width and height differ, so a length divided by the wrong one would show.
    composition.format = LMediaVideoFormat(LImageFormat(PixelNone, 1000, 500));
    auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    shape.GetStrokeWidth().constant = 10;
    shape.GetMasks().AppendChild(MVMask::CreateRectangular({500, 250, 1000, 500}, "")).GetFeather().constant = 5;
    MVPointParameter& position = shape.GetTransform().GetPosition();
    position.SetKeyAtTime({500, 250}, 0).next = {100, {50, 0}};
    MVEffect& blur = shape.GetEffects().AppendChild(std::make_unique<MVEffect>(16));
    auto& radius =
        blur.AppendChild(std::make_unique<MVNumberParameter>(MVPropertyId{40}, MVAnimationBase::Range{0, 20}));
    radius.constant = 50;
    const MVImageSource photo("/a.png", LImageFormat(PixelBGRA32, 1000, 2000));
    MVObject& image = composition.AppendChild(std::make_unique<MVObjectImage>(photo));
    image.GetMasks().AppendChild(std::make_unique<MVMask>()).GetExpansion().constant = 20;

    ConvertOldLayout(project);
    EXPECT_DOUBLE_EQ(shape.GetStrokeWidth().constant, 0.02);
    const MVMask& mask = shape.GetMasks().Masks()[0];
    // 5 pixels are 1% of the height of 500, and the factor for feathers makes that 1.5.
    EXPECT_DOUBLE_EQ(mask.GetFeather().constant, 5 * 100 / 500.0 * 1.5);
    // Both pairs of numbers are converted as points: (500, 250) is the middle and becomes (0, 0),
    // and (1000, 500) becomes (500 / 500, 250 / 500) = (1, 0.5).
    EXPECT_EQ(mask.GetVertexPath().GetBoxAtTime(0), (MVRectangle{0, 0, 1, 0.5}));
    EXPECT_EQ(position.Keys()[0].value, (MVPoint{0, 0}));
    // This value is an offset from the key, so it is divided by the height, 50 / 500 = 0.1, but
    // not shifted to the middle.
    EXPECT_EQ(position.Keys()[0].next.value, (MVPoint{0.1, 0}));
    EXPECT_DOUBLE_EQ(radius.constant, 50 * 20 / 500.0 * 1.5);
    // The mask of a photo is measured by the photo: 20 of its 2000 rows are 1%, whatever the
    // height of the composition.
    EXPECT_DOUBLE_EQ(image.GetMasks().Masks()[0].GetExpansion().constant, 20 * 100 / 2000.0);
}
