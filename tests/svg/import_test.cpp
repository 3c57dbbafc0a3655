/*
 * Imports small drawings into a composition and compares the resulting objects with the places,
 * colours and masks that the drawing asks for. Import writes the markup to a file, runs the
 * importer and puts each object in front of the earlier ones, so index 0 is what was drawn last.
 * Expected boxes are written in units of the page, and ExpectBox converts them: the page's middle
 * becomes the origin, and a page of 800 by 600 is scaled by 1.38 / 1000 to 1.104 by 0.828. The
 * image tests at the end add codecs and a folder for the pictures.
 */
#include "svg/import.h"

#include <filesystem>

#include <gtest/gtest.h>

#include "corelib/crypto/base64.h"
#include "corelib/files/file.h"
#include "corelib/os/folders.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "imaging/kernels/blend.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "platform/loop.h"
#include "tests/support/scratch.h"

namespace {

class SvgImport : public testing::Test {
protected:
    // Whatever the composition already contains stays behind the new objects, so a test that
    // imports several times has to remove the children in between. The result is returned
    // unchecked because some tests expect a failure.
    LResult Import(const std::string& content, const std::string& attributes = "width='800' height='600'") {
        const std::string path = ScratchFolder() + "/drawing.svg";
        EXPECT_TRUE(WriteWholeFile(path, "<svg " + attributes + ">" + content + "</svg>"));
        LPlainTaskContext task;
        std::vector<std::unique_ptr<MVObject>> objects;
        const LResult result = ImportSvgDrawing(task, path, composition_, objects);
        // The importer lists the objects from back to front. Inserting each at position 0 turns
        // that around and hands the ownership to the composition.
        for (auto& object : objects) composition_.InsertChild(0, std::move(object));
        return result;
    }
    // `index` counts from front to back.
    const MVObjectShape& Shape(size_t index) {
        // Throws if the index is too large or the object isn't a shape, for example because a text
        // stayed a text.
        return dynamic_cast<const MVObjectShape&>(*composition_.ListObjects().at(index));
    }
    // The box around the object's outline, in the composition.
    MVRectangle Box(const MVObject& object) {
        // A shape is measured by its vertices, so the width of its line doesn't count. Other
        // objects are measured by their bounds.
        MVRectangle own = object.GetBoundsAtTime(0);
        if (const auto* shape = dynamic_cast<const MVObjectShape*>(&object))
            own = shape->GetVertexPath().GetBoxAtTime(0);
        // Maps just two opposite corners. That gives the true box after moves, scaling and quarter
        // turns, but not for an object turned by some other angle.
        const MVPoint a = object.LocalToWorld({own.left, own.top}, 0),
                      b = object.LocalToWorld({own.right, own.bottom}, 0);
        return {a.x, a.y, b.x, b.y};
    }
    // Takes the box as drawn, the scale of the page and the page's middle. A left edge of 350 on a
    // page with its middle at 400 is expected at -50 * 0.00138 = -0.069.
    void ExpectBox(size_t index, MVRectangle drawn, double scale, MVPoint middle) {
        const MVRectangle box = Box(*composition_.ListObjects().at(index));
        EXPECT_NEAR(box.left, (drawn.left - middle.x) * scale, 1e-6) << index;
        EXPECT_NEAR(box.top, (drawn.top - middle.y) * scale, 1e-6) << index;
        EXPECT_NEAR(box.right, (drawn.right - middle.x) * scale, 1e-6) << index;
        EXPECT_NEAR(box.bottom, (drawn.bottom - middle.y) * scale, 1e-6) << index;
    }

    const platform::App app_{"svg_tests"};
    // The frame is 16 / 9 wide and 1 high in the units of the scene. New objects are expected to
    // last for its whole duration of 7000.
    MVSourceComposition composition_{"composition", {16, 9}, 7000};
};

}  // namespace

TEST_F(SvgImport, EverythingInItsPlace) {
    // Stands for earlier content, which must end up last in the list, behind the drawing.
    composition_.InsertChild(0, std::make_unique<MVObjectNull>("before"));
    ASSERT_EQ(
        Import("<rect width='800' height='600' fill='white'/>"
               "<circle cx='400' cy='300' r='50' fill='none' stroke='red' stroke-width='10'/>"
               "<g transform='translate(100 50) scale(20)'><path d='M0 0H5V4Z'/></g>"
               "<line y1='20' x2='90' y2='20' stroke='blue'/><polygon points='0 0 30 0 0 30'/>"
               "<path d='M0 0h9v9z'/><path d='M0 0h90v90' fill='none' stroke='red'/><rect width='5' height='0'/>"),
        LResult::Done);
    const auto objects = composition_.ListObjects();
    // Seven of the eight drawn elements arrive, and the earlier object. The rectangle without a
    // height is dropped.
    ASSERT_EQ(objects.size(), 8u);
    // From front to back, so the last element comes first. A polygon element with three points is
    // named as a triangle, but closed paths with three points get the general name.
    const char* names[] = {"Полигон", "Полигон", "Треугольник", "Линия", "Полигон", "Круг", "Прямоугольник", "before"};
    for (size_t i = 0; i < objects.size(); ++i) EXPECT_EQ(objects[i]->GetName(), names[i]);

    constexpr double kScale = 1.38 / 1000;
    ExpectBox(6, {0, 0, 800, 600}, kScale, {400, 300});
    ExpectBox(5, {350, 250, 450, 350}, kScale, {400, 300});
    // The group's transformation is part of the place: 100 + 5 * 20 = 200 and 50 + 4 * 20 = 130.
    ExpectBox(4, {100, 50, 200, 130}, kScale, {400, 300});
    ExpectBox(3, {0, 20, 90, 20}, kScale, {400, 300});
    ExpectBox(1, {0, 0, 9, 9}, kScale, {400, 300});
    ExpectBox(0, {0, 0, 90, 90}, kScale, {400, 300});
    EXPECT_TRUE(Shape(0).GetVertexPath().openPath);

    const MVObjectShape &sheet = Shape(6), &ring = Shape(5);
    // A white rectangle that covers the page is the paper. It is kept, since the other objects
    // hang on it and move with it, but it must not hide what is behind the drawing.
    EXPECT_EQ(sheet.GetTransform().GetOpacity().constant, 0);
    EXPECT_EQ(sheet.GetStrokeWidth().constant, 0);
    EXPECT_EQ(ring.GetTransform().GetParentTransform(), &sheet.GetTransform());
    EXPECT_EQ(ring.duration, 7000);
    EXPECT_EQ(ring.fillKind, MVObjectShape::None);
    EXPECT_EQ(ring.GetStrokeColor().constant, (MVColor{1, 0, 0}));
    EXPECT_NEAR(ring.GetStrokeWidth().constant, 10 * kScale, 1e-9);
}

// Without a sheet of paper, the largest shape becomes the parent of the others. The letter at size
// 900 isn't chosen, although it is larger than the rectangle.
TEST_F(SvgImport, LargestShapeMovesTheDrawing) {
    ASSERT_EQ(Import("<circle cx='20' cy='20' r='5'/><rect x='100' width='600' height='500' fill='red'/>"
                     "<text x='90' y='90' font-size='900'>A</text><circle cx='300' cy='200' r='50'/>"),
              LResult::Done);
    const auto objects = composition_.ListObjects();
    ASSERT_EQ(objects.size(), 4u);
    const MVTransform& rectangle = objects[2]->GetTransform();
    EXPECT_EQ(rectangle.GetParentTransform(), nullptr);
    for (const size_t i : {0, 1, 3}) EXPECT_EQ(objects[i]->GetTransform().GetParentTransform(), &rectangle);
    // Hanging an object on a parent must not move it: the own transformations have to make up for
    // the parent's. The first and the last object are checked, one on each side of the rectangle
    // in the order of drawing.
    ExpectBox(0, {250, 150, 350, 250}, 1.38 / 1000, {400, 300});
    ExpectBox(3, {15, 15, 25, 25}, 1.38 / 1000, {400, 300});
}

// Small icons, pages with a negative origin and extremely narrow ones must all be visible and
// centred. The one rectangle covers the whole canvas, so its box is the box of the page.
TEST_F(SvgImport, AnyCanvasFits) {
    for (const char* size : {"0 0 16 16", "-500 -500 100 90", "0 0 999 999", "0 0 1280 720", "5 5 3 9000"}) {
        composition_.RemoveChildren();
        // The loop replaces the four percent signs in turn by the numbers of the canvas.
        std::string rectangle = "<rect x='%' y='%' width='%' height='%'/>";
        std::string_view rest = size;
        for (int i = 0; i < 4; ++i) {
            rectangle.replace(rectangle.find('%'), 1, rest.substr(0, rest.find(' ')));
            // After the last number there is no space: npos + 1 wraps around to 0, so nothing is
            // removed and the loop ends.
            rest.remove_prefix(std::min(rest.find(' ') + 1, rest.size()));
        }
        ASSERT_EQ(Import(rectangle, "viewBox='" + std::string(size) + "'"), LResult::Done) << size;
        const MVRectangle box = Box(Shape(0));
        EXPECT_NEAR(box.left, -box.right, 1e-6) << size;
        EXPECT_NEAR(box.top, -box.bottom, 1e-6) << size;
        // The page may not be larger than the frame, which is 16 / 9 wide and 1 high, and its
        // longer side must take up at least 0.5.
        EXPECT_LE(box.width(), 16.0 / 9 + 1e-6) << size;
        EXPECT_LE(box.height(), 1 + 1e-6) << size;
        EXPECT_GE(std::max(box.width(), box.height()), 0.5 - 1e-6) << size;
    }
}

// The shapes are tested by points because the vertices alone don't tell what is filled. What
// matters is how curves turn into lines, how several figures in one path combine, and what closes
// an open figure.
TEST_F(SvgImport, AreasAreFilledAsDrawn) {
    ASSERT_EQ(Import("<path d='M100 100C100 0 200 0 200 100L200 200L150 250L100 200'/>"
                     "<path fill-rule='evenodd' d='M300 100h200v200h-200zM350 150h100v100h-100z'/>"
                     "<path d='M300 100h200v200h-200zM350 150h100v100h-100z'/>"
                     "<path d='M100 300h50v50zM300 300h50v50'/>"),
              LResult::Done);
    const auto contains = [&](size_t index, MVPoint drawn) {
        const MVObjectShape& shape = Shape(index);
        // From the page to the scene, and then to the shape's own coordinates, in which its path
        // is stored.
        const MVPoint world = (drawn - MVPoint{400, 300}) * (1.38 / 1000);
        const MVPoint own = shape.WorldToLocal(world, 0);
        return shape.GetVertexPath().BuildPathAtTime(0).HitTestFill({own.x, own.y});
    };
    // The curve's highest point is at y = 25, so 40 is inside. The straight line between its ends,
    // at y = 100, would leave this point out.
    EXPECT_TRUE(contains(3, {150, 40}));
    EXPECT_TRUE(contains(3, {190, 190})) << "lines after a curve are straight";
    // The edge from (200, 200) to (150, 250) passes x = 190 at a height of 210, so 230 is outside.
    EXPECT_FALSE(contains(3, {190, 230}));
    EXPECT_TRUE(contains(2, {310, 290}));
    EXPECT_FALSE(contains(2, {400, 200})) << "a hole";
    EXPECT_TRUE(contains(1, {400, 200})) << "not a hole, since both figures have the same direction";
    // The second figure isn't closed, but filling closes it on its own. At x = 340 it reaches from
    // 300 to 340.
    EXPECT_TRUE(contains(0, {340, 320}));
    EXPECT_FALSE(contains(0, {220, 310})) << "between an open figure and the one before it";
}

// Points that the file repeats in order to close a figure must not become vertices of their own,
// or they would be in the way when the shape is edited. Rotation adds none either.
TEST_F(SvgImport, OneVertexForEachPoint) {
    ASSERT_EQ(Import("<rect width='50' height='40' transform='rotate(9)'/><circle cx='50' cy='60' r='20'/>"
                     "<polygon points='0 0 30 0 0 30 0 0'/><path d='M9 9h50v50zM70 9h50v50v-50'/>"),
              LResult::Done);
    // The polygon names its first point twice and gets 3 vertices. The path has 3 in its closed
    // figure and 4 in the open one, together 7.
    for (const auto& [index, vertices] : {std::pair{3, 4u}, {2, 4u}, {1, 3u}, {0, 7u}}) {
        EXPECT_EQ(Shape(static_cast<size_t>(index)).GetVertexPath().GetVertexCount(), vertices) << index;
    }
    EXPECT_FALSE(Shape(1).GetVertexPath().openPath);
    // One open figure is enough to make the whole path open.
    EXPECT_TRUE(Shape(0).GetVertexPath().openPath);
    // The circle's four vertices need handles to be round.
    EXPECT_TRUE(Shape(2).GetVertexPath().HasHandles(0));
}

// Icons are drawn with lines on a tiny canvas. The importer must keep the two figures of a path in
// one object and drop what shows nothing: an area of almost no height, a path with neither fill
// nor line, one that is fully transparent, and a hidden text.
TEST_F(SvgImport, IconsArriveWhole) {
    ASSERT_EQ(
        Import("<g fill='none' stroke='currentColor' stroke-width='2' stroke-linecap='round' stroke-linejoin='round'>"
               "<circle cx='12' cy='12' r='1'/>"
               "<path d='M12 2L2 7l10 5 10-5-10-5z'/><path d='M2 17l10 5 10-5M2 12l10 5 10-5'/></g>"
               "<path d='M0 0h9v.0001H0z'/><path d='M0 0h9v9' fill='none'/><path d='M0 0h9v9' opacity='0'/>"
               "<text display='none'>I</text>",
               "viewBox='0 0 24 24'"),
        LResult::Done);
    ASSERT_EQ(composition_.ListObjects().size(), 3u) << "and nothing that can't be seen";
    // Here the scale is 0.5 / 24: a small canvas becomes 0.5 high and isn't enlarged as much as a
    // page would be. The path's box runs from 2 to 22 and from 2 to 12.
    ExpectBox(1, {2, 2, 22, 12}, 0.5 / 24, {12, 12});
    EXPECT_EQ(Shape(0).fillKind, MVObjectShape::None);
    // The line grows with the drawing: 2 * 0.5 / 24.
    EXPECT_NEAR(Shape(0).GetStrokeWidth().constant, 1.0 / 24, 1e-9);
}

// The colour and the size both decide. Front to back, these are the red sheet and the small white
// rectangle, which stay visible, and then the two white sheets, whose colour is written in two
// ways.
TEST_F(SvgImport, WhiteSheetsBecomeInvisible) {
    ASSERT_EQ(Import("<rect width='800' height='600' fill='white'/><rect width='800' height='600' fill='#fff'/>"
                     "<rect width='80' height='60' fill='white'/><rect width='800' height='600' fill='red'/>"),
              LResult::Done);
    const double opacities[] = {1, 1, 0, 0};
    for (size_t i = 0; i < 4; ++i) EXPECT_EQ(Shape(i).GetTransform().GetOpacity().constant, opacities[i]) << i;
}

// If the fill reached under the line, it would shine through the half-transparent line and darken
// its inner half. So the fill is an object of its own that ends at the line's inner edge: a line
// of 20 covers 10 units on each side, which leaves 110 to 190.
TEST_F(SvgImport, TransparentAreasEndAtTheirOutlines) {
    for (const char* look :
         {"opacity='.5'", "opacity='.5' fill-opacity='.5'", "opacity='.5' fill-opacity='.5' stroke-linejoin='round'"}) {
        composition_.RemoveChildren();
        ASSERT_EQ(Import("<rect x='100' y='100' width='100' height='100' stroke='red' stroke-width='20' " +
                         std::string(look) + "/>"),
                  LResult::Done);
        ASSERT_EQ(composition_.ListObjects().size(), 2u) << look;
        ExpectBox(1, {110, 110, 190, 190}, 1.38 / 1000, {400, 300});
    }
}

// An object has one opacity for its fill and its line, so different values need two objects. The
// first circle is split into a fill at the back and an outline. The second has an invisible fill
// and yields just the outline, which makes three.
TEST_F(SvgImport, OutlinesKeepTheirOwnOpacity) {
    ASSERT_EQ(Import("<circle r='50' fill-opacity='.2' stroke='red'/><circle r='50' fill-opacity='0' stroke='red'/>"),
              LResult::Done);
    ASSERT_EQ(composition_.ListObjects().size(), 3u);
    // The opacity comes from a colour channel with limited steps, hence the tolerance.
    EXPECT_NEAR(Shape(2).GetTransform().GetOpacity().constant, 0.2, 0.01);
    EXPECT_EQ(Shape(2).GetStrokeWidth().constant, 0);
    for (const size_t outline : {0, 1}) {
        EXPECT_EQ(Shape(outline).GetTransform().GetOpacity().constant, 1);
        EXPECT_EQ(Shape(outline).fillKind, MVObjectShape::None);
    }
}

// Clip art often has notes beside its page, or shapes that bleed over its edge.
TEST_F(SvgImport, CutAtTheEdge) {
    // The note above the page is dropped completely. The rectangle that begins at -100 is kept
    // whole and gets a mask, so it can still be moved or edited.
    ASSERT_EQ(Import("<rect width='800' height='600' stroke='red'/><text x='10' y='-30'>note</text>"
                     "<rect x='-100' y='50' width='200' height='100'/>"),
              LResult::Done);
    const auto objects = composition_.ListObjects();
    ASSERT_EQ(objects.size(), 2u);
    ASSERT_EQ(objects[0]->GetMasks().GetChildren().size(), 1u);
    const MVRectangle shown = objects[0]->GetMasks().Masks()[0].GetVertexPath().GetBoxAtTime(0);
    // The mask is stored in the object's coordinates. Mapped to the scene, its left edge must be
    // the page's edge, 400 units from the middle.
    EXPECT_NEAR(objects[0]->LocalToWorld({shown.left, 0}, 0).x, -400 * 1.38 / 1000, 1e-6);
    EXPECT_TRUE(objects[1]->GetMasks().GetChildren().empty()) << "only half of its outline reaches over";
}

TEST_F(SvgImport, ClipPathsBecomeMasks) {
    // Three situations: a clip that contains the whole shape needs no mask, one that cuts it
    // becomes a mask, and a shape that lies outside its clip isn't imported. The clip of the last
    // rectangle is given in parts of the shape's own box.
    ASSERT_EQ(Import("<clipPath id='all'><rect width='800' height='600'/></clipPath>"
                     "<clipPath id='part'><circle cx='100' cy='100' r='50'/></clipPath>"
                     "<clipPath id='half' clipPathUnits='objectBoundingBox'><path d='M0 0h1v1z'/></clipPath>"
                     "<g clip-path='url(#all)'><rect width='90' height='90'/></g>"
                     "<g clip-path='url(#part)'><rect x='50' y='50' width='90' height='90'/>"
                     "<rect x='300' width='90' height='90'/></g>"
                     "<rect x='400' y='300' width='90' height='90' clip-path='url(#half)'/>"),
              LResult::Done);
    ASSERT_EQ(composition_.ListObjects().size(), 3u) << "one is outside";
    EXPECT_TRUE(Shape(2).GetMasks().GetChildren().empty()) << "inside anyway";
    // The numbers are units of the page, relative to the middle of the shape.
    const auto expectMask = [&](size_t index, double from, double to) {
        ASSERT_EQ(Shape(index).GetMasks().GetChildren().size(), 1u);
        const MVMask& mask = Shape(index).GetMasks().Masks()[0];
        EXPECT_EQ(mask.name, "Маска 1");
        const MVRectangle box = mask.GetVertexPath().GetBoxAtTime(0);
        EXPECT_NEAR(box.left, from * 1.38 / 1000, 1e-6);
        EXPECT_NEAR(box.bottom, to * 1.38 / 1000, 1e-6);
    };
    // The rectangle reaches from 50 to 140, so its middle is 95. The circle reaches from 50 to
    // 150, which gives -45 and 55.
    expectMask(1, -45, 55);
    // The clip's unit square is stretched to the rectangle's 90 units, so it reaches from -45 to
    // 45.
    expectMask(0, -45, 45);
}

// The scene's lines are round. Others become areas where that is plainly seen, and can be edited elsewhere.
TEST_F(SvgImport, ThickLinesKeepTheirEndsAndCorners) {
    // A line becomes an area if its ends or corners aren't round and the difference is visible. A
    // width of 3 on a line of 100 is too thin to matter, but on pieces of 4 units it isn't. The
    // boxes include the line's width: flat ends stop at 100 and 200, while square ones reach 10
    // further. Lines without length still leave dots if their ends are round.
    const struct {
        const char* line;
        platform::Bounds area;  // empty: it stays a line
    } cases[] = {
        {"<path d='M100 100h100'/>", {100, 90, 200, 110}},
        {"<path d='M100 100h100' stroke-linecap='square'/>", {90, 90, 210, 110}},
        {"<path d='M100 100h100' stroke-linecap='round'/>", {}},
        {"<path d='M100 100h100' stroke-width='3'/>", {}},
        {"<path d='M100 100h4m4 0h4' stroke-width='3'/>", {100, 98.5, 112, 101.5}},  // squares of a QR code
        {"<rect x='100' y='100' width='50' height='50'/>", {90, 90, 160, 160}},
        {"<rect x='100' y='100' width='50' height='50' stroke-linejoin='round'/>", {}},
        {"<rect x='100' y='100' width='50' height='50' rx='9'/>", {}},
        {"<circle cx='100' cy='100' r='50'/>", {}},
        {"<path d='M100 100h50v50' stroke-linecap='round' stroke-linejoin='bevel'/>", {90, 90, 160, 160}},
        {"<path d='M100 100h0M150 100z' stroke-linecap='round'/>", {90, 90, 160, 110}},  // dots
        {"<path d='M100 100h50l50 5' stroke-linecap='round'/>", {}},                     // hardly a corner
    };
    for (const auto& [line, area] : cases) {
        composition_.RemoveChildren();
        ASSERT_EQ(Import("<g fill='none' stroke='red' stroke-width='20'>" + std::string(line) + "</g>"), LResult::Done);
        ASSERT_EQ(composition_.ListObjects().size(), 1u) << line;
        // An area has no line any more, so exactly one of the two must hold: a line width, or an
        // expected box.
        EXPECT_EQ(Shape(0).GetStrokeWidth().constant > 0, area.width() == 0) << line;
        if (area.width() > 0) ExpectBox(0, area, 1.38 / 1000, {400, 300});
    }
}

// The lines of the scene have one plain colour and no gaps, so these outlines are converted to
// filled areas. The circle is split, because its own black fill remains an object behind the ring.
TEST_F(SvgImport, DashesAndGradientsOfOutlinesBecomeAreas) {
    ASSERT_EQ(Import("<linearGradient id='a'><stop/><stop offset='1' stop-color='red'/></linearGradient>"
                     "<path d='M100 100h100' fill='none' stroke='red' stroke-width='10' stroke-dasharray='20'/>"
                     "<circle cx='400' cy='300' r='100' stroke='url(#a)' stroke-width='10'/>"),
              LResult::Done);
    ASSERT_EQ(composition_.ListObjects().size(), 3u);
    EXPECT_EQ(Shape(2).GetFillColor().constant, (MVColor{1, 0, 0}));
    // Dashes and gaps of 20 on a length of 100 leave dashes at 0, 40 and 80, with four corners
    // each.
    EXPECT_EQ(Shape(2).GetVertexPath().GetVertexCount(), 12u) << "three dashes";
    ExpectBox(2, {100, 95, 200, 105}, 1.38 / 1000, {400, 300});
    EXPECT_EQ(Shape(1).GetStrokeWidth().constant, 0);
    EXPECT_EQ(Shape(0).fillKind, MVObjectShape::Gradient);
    // The circle's middle must not be hit: the area consists of an outer and an inner edge.
    EXPECT_FALSE(Shape(0).GetVertexPath().BuildPathAtTime(0).HitTestFill({0, 0})) << "a ring";
}

// Stretching a diagonal gradient also tilts its lines of equal colour, so moving its two end
// points isn't enough. The end must be chosen so that the new axis is at a right angle to the
// tilted lines.
TEST_F(SvgImport, StretchedGradientsKeepTheirLines) {
    ASSERT_EQ(Import("<linearGradient id='a' x2='1' y2='1'><stop/><stop offset='1' stop-color='red'/></linearGradient>"
                     "<rect width='100' height='100' fill='url(#a)' transform='scale(3 1)'/>"),
              LResult::Done);
    const MVGradient& gradient = Shape(0).GetGradient().constant;
    // On the stretched box of 300 by 100, the colour grows by 1 / 600 for each unit in x and 1 /
    // 200 in y. The point in that direction where it reaches 1 is (60, 180), which is 0.2 of the
    // width and 1.8 of the height.
    EXPECT_NEAR(gradient.toX, 0.2, 1e-5);
    EXPECT_NEAR(gradient.toY, 1.8, 1e-5);
}

TEST_F(SvgImport, MirroredTexts) {
    ASSERT_EQ(Import("<text transform='scale(-1 1)' x='-200' y='100'>Ёж</text>"), LResult::Done);
    const MVTransform& transform = composition_.ListObjects().at(0)->GetTransform();
    // Mirroring left and right is the same as a half turn together with a flip of top and bottom,
    // so the sign ends up in the vertical scale.
    EXPECT_NEAR(transform.GetRotation().constant, 180, 1e-6);
    EXPECT_LT(transform.GetScale().constant.y, 0);
}

// The gradient runs from top to bottom, and its second stop is transparent. The first stop has no
// offset, so it lies at 0. Front to back, the objects are the rectangle, the text with the
// gradient and the plain text.
TEST_F(SvgImport, GradientsAndTexts) {
    ASSERT_EQ(Import("<text x='100' y='200' font-size='40' font-weight='bold' fill='lime'>Ёж</text>"
                     "<linearGradient id='a' x2='0' y2='1'><stop stop-color='red'/>"
                     "<stop offset='.25' stop-color='blue' stop-opacity='0'/></linearGradient>"
                     "<text x='400' y='200' font-size='40' fill='url(#a)'>Ёж</text>"
                     "<rect x='50' y='50' width='100' height='80' fill='url(#a)'/>"),
              LResult::Done);
    const MVGradient& gradient = Shape(0).GetGradient().constant;
    EXPECT_EQ(Shape(0).fillKind, MVObjectShape::Gradient);
    EXPECT_EQ(gradient.stops, (std::vector<MVGradientStopColor>{{{1, 0, 0}, 0}, {{0, 0, 1}, 0.25f, 0}}));
    // Equal x values make the gradient vertical. Its ends are parts of the shape's height, 0 to 1.
    EXPECT_NEAR(gradient.fromX, gradient.toX, 1e-5);
    EXPECT_NEAR(gradient.fromY, 0, 1e-5);
    EXPECT_NEAR(gradient.toY, 1, 1e-5);

    EXPECT_EQ(Shape(1).fillKind, MVObjectShape::Gradient) << "texts have none, so it becomes a shape";
    const auto& text = dynamic_cast<const MVObjectText&>(*composition_.ListObjects()[2]);
    EXPECT_TRUE(text.font.bold);
    EXPECT_EQ(text.GetFillColor().constant, (MVColor{0, 1, 0}));
    const MVRectangle box = Box(text);
    constexpr double kScale = 1.38 / 1000;
    EXPECT_NEAR(box.left, (100 - 400) * kScale, 5 * kScale);
    // Neither letter reaches far below the line, so the lower edge of the box shows where the
    // baseline went.
    EXPECT_NEAR(box.bottom, (200 - 300) * kScale, 3 * kScale) << "stands on the baseline";
    EXPECT_NEAR(box.height(), 38 * kScale, 8 * kScale);
}

TEST_F(SvgImport, BlendModes) {
    // The scene has no group to carry the blend mode, so the rectangle inside gets it. The circle
    // after the group must not inherit it.
    ASSERT_EQ(Import("<g style='mix-blend-mode:multiply'><rect width='99' height='99'/></g><circle r='9'/>"),
              LResult::Done);
    EXPECT_EQ(Shape(1).blendMode, static_cast<int32_t>(LBlendMode::Multiply));
    EXPECT_EQ(Shape(0).blendMode, static_cast<int32_t>(LBlendMode::Normal));
}

// Three texts become four objects. Front to back: the third text's letters, then its outline as a
// shape, the second text and the first. With the line painted first, the third text can't carry
// its own line, and an object behind it does the work.
TEST_F(SvgImport, TextsKeepTheirOutlines) {
    ASSERT_EQ(Import("<g font-size='100' stroke='red' stroke-width='20' stroke-linejoin='round'><text y='300'>H</text>"
                     "<text y='300' fill='none'>H</text><text y='300' paint-order='stroke'>H</text></g>"),
              LResult::Done);
    const auto text = [&](size_t index) -> const MVObjectText& {
        return dynamic_cast<const MVObjectText&>(*composition_.ListObjects().at(index));
    };
    EXPECT_EQ(text(0).GetStrokeWidth().constant, 0) << "it would cover the letters";
    EXPECT_EQ(Shape(1).fillKind, MVObjectShape::None) << "so it lies behind them";
    EXPECT_EQ(Shape(1).GetStrokeColor().constant, (MVColor{1, 0, 0}));
    // A text without a fill takes the colour of its line as its fill colour.
    EXPECT_EQ(text(2).GetFillColor().constant, (MVColor{1, 0, 0}));
    EXPECT_EQ(text(3).GetStrokeColor().constant, (MVColor{1, 0, 0}));
    // The line is centred on the edge of the letters, so a width of 20 adds 10 above and 10 below.
    EXPECT_NEAR(Box(text(3)).height() - Box(text(0)).height(), 20 * 1.38 / 1000, 2e-3);
}

// Emoji come from other fonts and can make a line taller. The letters must keep their size
// nevertheless, so the scale of each object has to agree with the others to within 2%.
TEST_F(SvgImport, TextsKeepTheirSizeAndOrder) {
    ASSERT_EQ(Import("<g font-size='100'><text y='100'>мир</text><text y='200'>мир 😀😀</text><text y='300'>😀</text>"
                     "<text y='400'>שלום, мир</text><text x='600' y='500' direction='rtl'>שלום, мир</text></g>"),
              LResult::Done);
    const auto objects = composition_.ListObjects();
    ASSERT_EQ(objects.size(), 5u);
    const double scale = objects[0]->GetTransform().GetWorldMatrix(0).a;
    for (const MVObject* object : objects) {
        EXPECT_NEAR(object->GetTransform().GetWorldMatrix(0).a, scale, scale / 50) << object->GetName();
    }
    const auto startsRight = [&](size_t index) {
        // Looks at the text as it was stored. The two Hebrew lines contain the same characters and
        // differ just in the direction attribute, so that attribute alone must decide.
        return platform::isRightToLeft(As<MVObjectText>(objects[index])->GetText().constant.GetText());
    };
    EXPECT_TRUE(startsRight(0));
    EXPECT_FALSE(startsRight(1)) << "as the drawing doesn't say otherwise";
}

// The inner half of a line lies over the fill. In the first circle both are half transparent on
// their own, so the fill must be seen through the line, which takes two objects. In the second,
// the two fade as one picture, so a single object is enough.
TEST_F(SvgImport, FillsAreSeenThroughLines) {
    ASSERT_EQ(Import("<circle cx='99' cy='99' r='50' fill-opacity='.5' stroke='red' stroke-opacity='.5'/>"
                     "<circle cx='99' cy='99' r='50' stroke='red' opacity='.5'/>"),
              LResult::Done);
    EXPECT_EQ(composition_.ListObjects().size(), 3u)
        << "the line is an object of its own, or fades together with the fill";
}

// The letters can stay an editable text at 0.3. The opaque line needs another opacity, so it
// becomes a shape in front of them.
TEST_F(SvgImport, TextsWithTwoOpacities) {
    ASSERT_EQ(Import("<text y='300' font-size='100' stroke='red' fill-opacity='.3'>H</text>"), LResult::Done);
    const auto objects = composition_.ListObjects();
    ASSERT_EQ(objects.size(), 2u);
    EXPECT_EQ(objects[0]->GetTransform().GetOpacity().constant, 1) << "the outline, as a shape";
    EXPECT_EQ(objects[1]->Type(), MVNodeType::TextObject);
    EXPECT_NEAR(objects[1]->GetTransform().GetOpacity().constant, 0.3, 0.01);
}

// Groups with a class are layers, and strokes carry the line from which their area was made.
// Layers become parents, and strokes become lines again, but this applies only if the namespace of
// those attributes is declared. The second half imports the same content without the declaration.
TEST_F(SvgImport, LayersAndStrokesOfPictavo) {
    const std::string content =
        "<g class='Sky'><rect width='800' height='600' fill='white'/><circle cx='50' cy='60' r='20'/></g>"
        "<g class='Sea'><path d='M100 100h200v9h-200z' fill='rgb(255,0,0)' tessaly:path='100,100 150,100 200,50 "
        "300,100' "
        "tessaly:stamp='pen' tessaly:stampwidth='9' tessaly:path-opacity='100'/>"
        "<g tessaly:path='0,0 9,9' tessaly:stampwidth='9'><rect width='30' height='30'/></g></g><g class='Empty'/>";
    ASSERT_EQ(Import(content, "width='800' height='600' xmlns:tessaly='urn:pictavo'"), LResult::Done);
    const auto objects = composition_.ListObjects();
    // The sheet of the first layer takes over the layer's name and serves as its parent. The
    // second has no sheet, so an object is made for it, and even the empty group gets one. The
    // inner group with a path but no stamp isn't a stroke: its rectangle is imported as drawn.
    const char* names[] = {"Empty", "Прямоугольник", "Ручка", "Sea", "Круг", "Sky"};
    ASSERT_EQ(objects.size(), std::size(names));
    for (size_t i = 0; i < objects.size(); ++i) EXPECT_EQ(objects[i]->GetName(), names[i]);

    const auto parent = [&](size_t i) { return objects[i]->GetTransform().GetParentTransform(); };
    EXPECT_EQ(parent(4), &objects[5]->GetTransform());
    // The layers themselves hang on nothing, so each can be moved alone.
    EXPECT_EQ(parent(3), nullptr);
    EXPECT_EQ(parent(2), &objects[3]->GetTransform());
    EXPECT_EQ(parent(1), &objects[3]->GetTransform());
    EXPECT_EQ(objects[3]->GetTransform().GetOpacity().constant, 0);

    constexpr double kScale = 1.38 / 1000;
    // The parent that was made for the layer is as large as the page and, as the line above shows,
    // invisible.
    ExpectBox(3, {0, 0, 800, 600}, kScale, {400, 300});
    EXPECT_EQ(Shape(2).fillKind, MVObjectShape::None);
    EXPECT_EQ(Shape(2).GetStrokeColor().constant, (MVColor{1, 0, 0}));
    EXPECT_NEAR(Shape(2).GetStrokeWidth().constant, 9 * kScale, 1e-9);
    // The four pairs of numbers are one curve: two end points, with the middle pairs as handles.
    EXPECT_EQ(Shape(2).GetVertexPath().GetVertexCount(), 2u);

    composition_.RemoveChildren();
    ASSERT_EQ(Import(content), LResult::Done);
    // What remains are the four drawn elements. The sheet is an ordinary one again, and no objects
    // are made for the groups.
    EXPECT_EQ(composition_.ListObjects().size(), 4u) << "classes and strokes of other programs mean nothing";
}

// A drawing that shows nothing is a success without objects, and so is a reference that leads
// nowhere. Only the file that can't be read fails.
TEST_F(SvgImport, Failures) {
    EXPECT_EQ(Import(""), LResult::Done);
    EXPECT_EQ(Import("<use xlink:href='#nobody'/>"), LResult::Done);
    LPlainTaskContext task;
    std::vector<std::unique_ptr<MVObject>> objects;
    EXPECT_EQ(ImportSvgDrawing(task, ScratchFolder() + "/nothing.svg", composition_, objects), LResult::Failed);
    EXPECT_TRUE(composition_.ListObjects().empty());
}

// Offers the attributes of a small half-transparent image, and starts each test with no leftover
// pictures. The folder's path is initialised before the constructor's body runs, so it can be
// removed there.
class SvgImageImport : public SvgImport {
protected:
    SvgImageImport() {
        RegisterImageCodecs();
        LImageBuffer image(PixelBGRA32, 200, 100);
        // The alpha of 0x80 lets the tests see whether transparency survives being saved and
        // loaded again.
        image.Fill(0x80102030);
        std::string png;
        EXPECT_TRUE(EncodeImageMemory(image, png, "png"));
        data_ = "xlink:href='data:image/png;base64," + Base64Encode(png) + "'";
        std::filesystem::remove_all(folder_);
    }

    // The importer stores pictures here, since the scene refers to images by path and can't hold
    // embedded data.
    const std::string folder_ = GetAppDataFolder() + "/Drawings";
    std::string data_;
};

TEST_F(SvgImageImport, ImagesStandWhereTheyAreDrawn) {
    // Both images have the same data but different places, so they also show that one stored file
    // can serve two objects.
    ASSERT_EQ(Import("<image x='100' y='50' width='300' height='400' preserveAspectRatio='none' " + data_ +
                     "/>"
                     "<image width='20' height='10' transform='translate(500 300) rotate(90) scale(2 -3)' " +
                     data_ + "/>"),
              LResult::Done);
    constexpr double kScale = 1.38 / 1000;
    ExpectBox(1, {100, 50, 400, 450}, kScale, {400, 300});
    // The corner (20, 10) is scaled to (40, -30), turned to (30, 40) and moved to (530, 340). The
    // flip and the quarter turn can be expressed by the object's transformation, so the picture
    // itself stays unchanged.
    ExpectBox(0, {500, 300, 530, 340}, kScale, {400, 300});

    const auto& object = dynamic_cast<const MVObjectImage&>(*composition_.ListObjects()[1]);
    EXPECT_EQ(object.GetName(), "Изображение");
    EXPECT_TRUE(object.GetSource()->path.starts_with(folder_));
    LImageBuffer image;
    ASSERT_TRUE(LoadImageFile(image, object.GetSource()->path));
    EXPECT_EQ(*image.Row<uint32_t>(0), 0x80102030u);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_), {}), 1) << "equal images share a file";
}

// The objects have no shear, so the slant is drawn into a new picture with transparent corners.
TEST_F(SvgImageImport, ShearedImagesKeepTheirShape) {
    ASSERT_EQ(Import("<image x='100' width='200' height='100' transform='skewX(45)' " + data_ + "/>"), LResult::Done);
    // Each row moves to the right by its own y. The lower edge is shifted by 100, so the box grows
    // from 200 to 300 units.
    ExpectBox(0, {100, 0, 400, 100}, 1.38 / 1000, {400, 300});
    LImageBuffer image;
    const auto& object = dynamic_cast<const MVObjectImage&>(*composition_.ListObjects()[0]);
    ASSERT_TRUE(LoadImageFile(image, object.GetSource()->path));
    // In the middle the shift is 50, so column 10 is still empty and column 150 shows the image.
    EXPECT_EQ(image.Row<uint32_t>(50)[10], 0u);
    EXPECT_EQ(image.Row<uint32_t>(50)[150], 0x80102030u);
}

TEST_F(SvgImageImport, FailsWhenAnImageCannotBeKept) {
    // A file with the folder's name keeps the folder from being created. The import must then fail
    // as a whole instead of leaving the picture out, although the rectangle would have worked.
    ASSERT_TRUE(WriteWholeFile(folder_, "in the way"));
    EXPECT_EQ(Import("<rect width='50' height='50'/><image width='20' height='10' " + data_ + "/>"), LResult::Failed);
    std::filesystem::remove(folder_);
}

// As design programs write them.
TEST_F(SvgImageImport, PhotosFillShapes) {
    // A pattern that shows a single copy of an image becomes an image object with the shape as its
    // mask, so the photo can be moved behind it. A pattern that repeats is drawn into a new image.
    ASSERT_EQ(Import("<defs><image id='i' width='20' height='10' " + data_ +
                     "/><pattern id='p' patternContentUnits='objectBoundingBox' width='1' height='1'>"
                     "<use xlink:href='#i' transform='translate(-0.5) scale(0.1)'/></pattern>"
                     "<pattern id='q' patternUnits='userSpaceOnUse' width='20' height='10'>"
                     "<use xlink:href='#i'/></pattern>"
                     "<pattern id='moved' xlink:href='#q' patternTransform='translate(500 300)'/>"
                     "<clipPath id='c'><rect x='500' width='15' height='600'/></clipPath>"
                     "<clipPath id='c2'><rect x='500' y='300' width='15' height='9'/></clipPath></defs>"
                     "<circle cx='200' cy='200' r='100' fill='url(#p)' opacity='0.5'/>"
                     "<g clip-path='url(#c)'><rect x='500' y='300' width='20' height='10' fill='url(#moved)'/></g>"
                     "<g clip-path='url(#c2)'><rect width='800' height='600' fill='url(#moved)'/></g>"
                     "<rect width='50' height='50' fill='url(#q)'/>"),
              LResult::Done);
    const auto objects = composition_.ListObjects();
    ASSERT_EQ(objects.size(), 4u);
    constexpr double kScale = 1.38 / 1000;
    // The circle's box is 200 wide and begins at 100. The image covers -0.5 to 1.5 of it in x, so
    // it reaches from 0 to 400 and is much wider than the circle.
    ExpectBox(3, {0, 100, 400, 300}, kScale, {400, 300});
    ExpectBox(2, {500, 300, 520, 310}, kScale, {400, 300});
    // The rectangle would show many tiles, but its clip lies within the first one, so a single
    // copy is enough.
    ExpectBox(1, {500, 300, 520, 310}, kScale, {400, 300});
    EXPECT_EQ(objects[3]->GetTransform().GetOpacity().constant, 0.5);
    // The circle, and the two clips that cut the tile, leave one mask each. Outlines that cut
    // nothing must not add another.
    for (const size_t photo : {1, 2, 3}) EXPECT_EQ(objects[photo]->GetMasks().GetChildren().size(), 1u) << photo;
    ExpectBox(0, {0, 0, 50, 50}, kScale, {400, 300});  // repeated, as a new image
}

// The first pattern has no height, the second no size at all, and the third refers to itself,
// which must not lead to an endless search. Shapes filled with them are dropped instead of getting
// some other colour.
TEST_F(SvgImageImport, PatternsWithoutContentOrSizeShowNothing) {
    ASSERT_EQ(Import("<defs><pattern id='p' width='1'><image width='9' height='9' " + data_ +
                     "/></pattern><pattern id='q'><rect width='9' height='9' fill='red'/></pattern>"
                     "<pattern id='r' xlink:href='#r' width='1' height='1'/></defs>"
                     "<rect width='50' height='50' fill='url(#p)'/><rect width='50' height='50' fill='lime'/>"
                     "<rect width='50' height='50' fill='url(#q)'/><rect width='50' height='50' fill='url(#r)'/>"),
              LResult::Done);
    ASSERT_EQ(composition_.ListObjects().size(), 1u);
    EXPECT_EQ(Shape(0).GetFillColor().constant, (MVColor{0, 1, 0}));
}
