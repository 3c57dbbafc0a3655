/*
 * Checks which elements the path builder records, and the bounds, hits and arcs that follow from
 * them, then the reading of SVG path data. Kinds turns a path into letters, so that whole figures
 * compare as strings. For arcs, ReadPathData feeds scanned commands to a builder, Coverage paints
 * the result, and its alpha is compared pixel by pixel with what rsvg-convert draws from the same
 * data.
 */
#include <cmath>
#include <fstream>

#include <gtest/gtest.h>

#include "corelib/text/format.h"
#include "paint/path_builder.h"
#include "paint/path_data.h"
#include "platform/paint.h"
#include "tests/support/scratch.h"

using Element = LPathBuilder::Element;

namespace {

std::string Kinds(const LPathBuilder& path) {
    std::string text;
    // The kind is an index into these letters, so its values must stay 0 to 3 in the order move,
    // line, curve, close.
    for (const Element& e : path.Elements()) text += "MLCZ"[e.kind];
    return text;
}

// Paints a path into an image, to compare it with another program's.
std::vector<uint8_t> Coverage(const LPathBuilder& path, int side) {
    std::vector<uint8_t> pixels(static_cast<size_t>(side * side * 4));
    platform::Painter painter({pixels.data(), side, side, side * 4, platform::PixelView::BgraPremultiplied});
    painter.fill(path.GetPath(), path.winding, platform::Brush::solid({0, 0, 0, 1}));
    std::vector<uint8_t> alpha;
    // Pixels are BGRA, so alpha is at offset 3 of each four bytes.
    for (size_t i = 3; i < pixels.size(); i += 4) alpha.push_back(pixels[i]);
    return alpha;
}

LPathBuilder ReadPathData(std::string_view data) {
    LPathBuilder path;
    char command = 0;
    double x = 0, y = 0, n[7];
    while ((command = ScanPathCommand(data, command))) {
        const auto read = [&](int count) {
            for (int i = 0; i < count; ++i) EXPECT_TRUE(ScanPathNumber(data, n[i]));
        };
        if (command == 'Z') {
            path.Close();
        } else if (command == 'M' || command == 'L') {
            read(2);
            command == 'M' ? path.MoveTo({n[0], n[1]}) : path.LineTo({n[0], n[1]});
            x = n[0], y = n[1];
        } else {
            EXPECT_EQ(command, 'A');
            read(7);
            // An arc's numbers are two radii, rotation, large-arc flag, sweep flag, then the end
            // point. Its start isn't in the data, which is why x and y follow every M, L and A.
            AddEndpointArc(path, {x, y}, {n[5], n[6]}, n[3] != 0, n[4] != 0, n[0], n[1], n[2]);
            x = n[5], y = n[6];
        }
    }
    return path;
}

}  // namespace

TEST(PathBuilder, FiguresStartAndGoOn) {
    LPathBuilder path;
    // With no figure open, LineTo only starts one: M. The next call adds one L, and the third adds
    // two, one of them to reach (5, 5).
    path.LineTo({0, 0});
    path.AddLine({0, 0}, {5, 0});  // the figure is already at the start of this line
    path.AddLine({5, 5}, {0, 5});
    EXPECT_EQ(Kinds(path), "MLLL");
    path.Close();
    path.Close();
    // After a close, the first point starts a new figure, the next three make one curve, and the
    // fifth is dropped.
    const platform::Point points[] = {{0, 0}, {1, 0}, {1, 1}, {2, 2}, {3, 3}};
    path.AddPolyline(points);  // points without a complete curve
    EXPECT_EQ(Kinds(path), "MLLLZMC");

    LPathBuilder joined;
    joined.LineTo({9, 9});
    joined.Append(path, true);
    EXPECT_EQ(Kinds(joined), "MLLLZMC");
    // Source and target are the same list here, so exactly the seven elements present at the call
    // must be added, though the list grows.
    joined.Append(joined);
    EXPECT_EQ(Kinds(joined), "MLLLZMCMLLLZMC");
}

TEST(PathBuilder, BoundsAndHits) {
    LPathBuilder path;
    EXPECT_EQ(path.GetPointBounds(), platform::Bounds());
    path.AddBezier({0, 0}, {0, 40}, {30, 40}, {30, 0});
    EXPECT_EQ(path.GetPointBounds().bottom, 40);
    // Halfway along, the height is 3/8 * 40 + 3/8 * 40 = 30, while the control points reach 40.
    EXPECT_DOUBLE_EQ(path.GetBounds().bottom, 30) << "of the curve, not of its controls";

    LPathBuilder line;
    line.AddLine({0, 0}, {10, 0});
    EXPECT_EQ(line.GetStrokeBounds(nullptr, 2), (platform::Bounds{0, -1, 11, 2}));
    EXPECT_TRUE(line.HitTestStroke(nullptr, {5, 1.9}, 4));
    EXPECT_FALSE(line.HitTestStroke(nullptr, {5, 2.1}, 4));
    EXPECT_FALSE(line.HitTestStroke(nullptr, {10.5, 0}, 4)) << "butt caps";
}

TEST(PathBuilder, ArcsLieOnTheirEllipse) {
    LPathBuilder path;
    path.AddArc(10, 20, 80, 40, -30, 300);
    for (const Element& e : path.Elements()) {
        EXPECT_NEAR(std::pow((e.end.x - 50) / 40, 2) + std::pow((e.end.y - 40) / 20, 2), 1, 1e-9);
    }
    const platform::Point start = path.Elements().front().end;
    // The angle is that of the ray from the centre. Used as the ellipse's parameter, -30 would
    // give a ray at about -16 degrees, because the radii are 40 and 20.
    EXPECT_NEAR(std::atan2(start.y - 40, start.x - 50) * 180 / M_PI, -30, 1e-9) << "as seen from the centre";

    for (const double sweep : {0.0, std::nan("")}) {
        LPathBuilder nothing;
        nothing.AddArc(0, 0, 10, 10, 0, sweep);
        EXPECT_TRUE(nothing.IsEmpty());
    }
    LPathBuilder flat;
    flat.AddArc(0, 0, 0, 10, 0, 90);
    for (const Element& e : flat.Elements()) EXPECT_TRUE(std::isfinite(e.end.x + e.end.y + e.control1.x));
}

TEST(PathData, Numbers) {
    const struct {
        std::string_view text;
        std::vector<double> numbers;
    } cases[] = {
        {"1-2", {1, -2}},     {".5.5", {0.5, 0.5}}, {"10-5e-2-.5", {10, -0.05, -0.5}},
        {" +3, 4\n", {3, 4}}, {"-", {0}},           {"X1", {}},
    };
    for (const auto& c : cases) {
        std::string_view text = c.text;
        std::vector<double> numbers;
        for (double number; ScanPathNumber(text, number);) numbers.push_back(number);
        EXPECT_EQ(numbers, c.numbers) << c.text;
    }
    // The value is far beyond the range of a double, but scanning must still succeed.
    const std::string long_(10000, '7');
    std::string_view text = long_;
    double number;
    EXPECT_TRUE(ScanPathNumber(text, number));
}

TEST(PathData, ArcsAsAnotherProgramDrawsThem) {
    constexpr int side = 100;
    const std::string folder = ScratchFolder();
    for (const char* data : {
             "M20 50A30 30 0 0 1 80 50L50 50Z",
             "M20 50A40 20 30 1 0 60 70Z",
             "M20 50A40 20 -45 1 1 60 70Z",
             "M10 10A5 8 20 0 1 90 90Z",  // radii that are too small are enlarged
             "M10 10A0 8 20 0 1 90 40L90 90Z",
             "M10 10L90 10A9 9 0 0 1 90 10L50 90Z",
         }) {
        std::ofstream(folder + "/arc.svg") << FormatString(
            "<svg xmlns='http://www.w3.org/2000/svg' width='%d' height='%d'><path d='%s'/></svg>", side, side, data);
        const std::string theirs =
            RunTool("rsvg-convert " + folder + "/arc.svg | convert - -alpha extract -depth 8 gray:-");
        const auto ours = Coverage(ReadPathData(data), side);
        ASSERT_EQ(theirs.size(), ours.size());
        int different = 0;
        // Edges are smoothed differently by the two programs, so up to 4 of the 10,000 pixels may
        // differ by more than 32.
        for (size_t i = 0; i < ours.size(); ++i) different += std::abs(ours[i] - static_cast<uint8_t>(theirs[i])) > 32;
        EXPECT_LE(different, 4) << data;
    }
}

TEST(PathData, PointAtDistance) {
    // The repeated point makes a segment without length, which must not disturb the angle. 14 is
    // 10 along the first side and 4 down the second; the whole length is 20, so 21 fails.
    const std::vector<platform::Point> points = {{0, 0}, {0, 0}, {10, 0}, {10, 10}};
    LPathPosition position;
    ASSERT_TRUE(PointAtDistance(points, 14, position));
    EXPECT_EQ(position.point, (platform::Point{10, 4}));
    EXPECT_EQ(position.angle, 90);
    EXPECT_FALSE(PointAtDistance(points, 21, position));
}
