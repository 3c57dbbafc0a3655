/*
 * Paints shapes, gradients, images, strokes and text into small images in memory and checks the
 * pixels that come out. Most tests build a Canvas, let its painter write straight into the
 * canvas's own vector, and then read that vector back. Expected values are either worked out by
 * hand for a few pixels or taken from a second way to paint the same thing, such as a finer grid,
 * an unprepared path, or tiles instead of the whole. The stroke tests often skip the pixels and
 * ask the outline itself whether it contains points near a corner. Numbers are in pixels unless a
 * transform is set, and y grows downwards.
 */
#include "platform/paint.h"

#include <cmath>
#include <cstring>
#include <numeric>
#include <random>

#include <gmock/gmock.h>

#include "corelib/threads/parallel.h"
#include "platform/loop.h"
#include "platform/text.h"

using namespace platform;
using testing::Each;
using testing::ElementsAre;

namespace {

// Components are red, green, blue, alpha from 0 to 1. In a canvas, opaque red reads back as
// 0xFFFF0000, so alpha is the top byte of a pixel and blue the lowest.
constexpr Colour kWhite = {1, 1, 1, 1}, kRed = {1, 0, 0, 1}, kBlue = {0, 0, 1, 1};

// An image that owns its pixels, together with a painter for all of it. The painter's view is a
// raw pointer into the vector, so the vector must not be resized while the painter is in use.
struct Canvas {
    // The default colour 0 is fully transparent, so whatever alpha is found later comes from
    // painting.
    Canvas(int w, int h, uint32_t colour = 0) : width(w), pixels(static_cast<size_t>(w * h), colour) {}

    // Gives a view of the rows from first up to, but not including, last. The pixels stay shared
    // with the canvas. With a width of 10, rows(3, 5) starts at pixel 30, is 2 rows high and has
    // 40 bytes from one row to the next. Since the first pixel is looked up in the vector, first
    // must be a row that exists.
    PixelView rows(int first, int last) {
        return {reinterpret_cast<uint8_t*>(&pixels[static_cast<size_t>(first * width)]), width, last - first,
                width * ptrdiff_t(4)};
    }
    // Derived from the size of the vector, so the width must not be 0.
    int height() const { return static_cast<int>(pixels.size()) / width; }
    uint32_t at(int x, int y) const { return pixels[static_cast<size_t>(y * width + x)]; }
    uint32_t alpha(int x, int y) const { return at(x, y) >> 24; }

    int width;
    std::vector<uint32_t> pixels;
    // Must stay the last member. Members are initialised in the order of their declaration, and
    // this one reads both the width and the pixels.
    Painter painter{rows(0, height())};
};

// Linear gradients run between the two points. Radial ones take only the centre from here, and the
// caller sets rx and ry afterwards.
Brush gradient(Brush::Kind kind, std::vector<Brush::Stop> stops, Point from, Point to = {}) {
    Brush brush;
    brush.kind = kind;
    brush.stops = std::move(stops);
    brush.from = from;
    brush.to = to;
    return brush;
}

// The rectangle is x, y, width and height of the box around the ellipse, so {-20, -12, 40, 24} is
// centred on the origin.
Path ellipse(Rect r) {
    Path path;
    path.addEllipse(r);
    return path;
}

// Returns an image of two pixels side by side.
Image pair(uint32_t left, uint32_t right, double scale = 1) {
    uint32_t pixels[] = {left, right};
    // The 8 is the number of bytes in the row, two pixels of four bytes each.
    return Image({reinterpret_cast<uint8_t*>(pixels), 2, 1, 8}, scale);
}

}  // namespace

TEST(Painter, CoversPixelsByTheirArea) {
    Canvas canvas(4, 2);
    // The rectangle reaches from 0.5 to 2.75 across and from 0 to 1.5 down. The first row is thus
    // covered by 1/2, 1 and 3/4, which gives 0x80, 0xFF and 0xC0. The second row gets half of
    // each. All four bytes are equal because white is stored premultiplied.
    canvas.painter.fill(Rect{0.5, 0, 2.25, 1.5}, Brush::solid(kWhite));
    EXPECT_THAT(canvas.pixels,
                ElementsAre(0x80808080, 0xFFFFFFFF, 0xC0C0C0C0, 0, 0x40404040, 0x80808080, 0x60606060, 0));

    // Without antialiasing, a pixel is painted if its centre lies inside the shape. So a line of one pixel always
    // covers exactly one.
    for (const double x : {0.6, 0.9, 1.0, 1.5}) {
        Canvas hard(3, 1);
        hard.painter.setAntialias(false);
        // At x = 1.5 both edges hit a centre, 1.5 on the left and 2.5 on the right. Only the left
        // one counts, which is why the result is still a single pixel.
        hard.painter.fill(Rect{x, 0, 1, 1}, Brush::solid(kWhite));
        EXPECT_THAT(hard.pixels, ElementsAre(0, 0xFFFFFFFF, 0)) << x;
    }
}

// A nearly upright edge, which starts outside of the image, goes through each column without leaving spots.
TEST(Painter, CutsLongEdges) {
    Path path;
    // The edge moves right by 2.5 pixels in 2000 rows, so it needs 800 rows to cross one column.
    // It enters the image at row 160.
    path.moveTo({-0.2, 0});
    path.lineTo({2.3, 2000});
    path.lineTo({3, 2000});
    path.lineTo({3, 0});
    Canvas canvas(3, 2000);
    canvas.painter.fill(path, true, Brush::solid(kWhite));
    for (int y = 1; y < 2000; ++y) {
        // The shape lies to the right of the edge, so going down a column its alpha may only fall
        // or stay. Any rise would be a spot.
        for (const int x : {0, 1, 2}) ASSERT_LE(canvas.alpha(x, y), canvas.alpha(x, y - 1)) << x << ", " << y;
    }
}

// Compares the coverage of each pixel with the number of points inside the shape on a fine grid.
TEST(Painter, CoversAnyShapeLikeAFineGrid) {
    constexpr int kFine = 16, kWidth = 60, kHeight = 40;
    // Without a seed the generator starts from a fixed state, so each run tests the same 40
    // shapes.
    std::minstd_rand random;
    // Turns an angle and a radius into a point around (31.3, 20.7), stretched by 1.6 across. The
    // largest radius below is 4 + 24.9 = 28.9, which goes beyond all four sides of the 60 by 40
    // image.
    const auto around = [](double angle, double radius) {
        return Point{31.3 + radius * 1.6 * std::cos(angle), 20.7 + radius * std::sin(angle)};
    };
    for (int round = 0; round < 40; ++round) {
        // A jagged shape of lines and curves. Parts of it lie outside of the image.
        Path path;
        double last = 10;
        path.moveTo(around(0, last));
        // Nine steps of 0.63 end at 5.67, short of a full turn, and the fill has to close the rest
        // by itself.
        for (int i = 0; i < 9; ++i) {
            const double next = 4 + random() % 250 * 0.1, angle = i * 0.63;
            if (random() % 2) {
                path.lineTo(around(angle + 0.63, next));
            } else {
                // The first handle keeps the old radius and the second has the new one, so the
                // curve swings from one to the other.
                path.curveTo(around(angle + 0.21, last), around(angle + 0.42, next), around(angle + 0.63, next));
            }
            last = next;
        }
        Canvas smooth(kWidth, kHeight), fine(kWidth * kFine, kHeight * kFine);
        // Odd rounds use the winding rule, even rounds the even-odd rule. Both canvases must get
        // the same one.
        smooth.painter.fill(path, round % 2, Brush::solid(kWhite));
        fine.painter.setAntialias(false);
        // Enlarges the same path by 16, so that each pixel of the smooth canvas matches a block of
        // 16 by 16 hard pixels, which are 256 samples.
        fine.painter.setTransform({kFine, 0, 0, kFine, 0, 0});
        fine.painter.fill(path, round % 2, Brush::solid(kWhite));
        for (int y = 0; y < kHeight; ++y) {
            for (int x = 0; x < kWidth; ++x) {
                int inside = 0;
                for (int i = 0; i < kFine * kFine; ++i)
                    inside += fine.at(x * kFine + i % kFine, y * kFine + i / kFine) > 0;
                // With 128 of 256 samples inside, 127.5 is expected and anything from 108 to 147
                // passes. The samples are themselves only an estimate of the area.
                ASSERT_NEAR(smooth.alpha(x, y), 255.0 * inside / (kFine * kFine), 20)
                    << x << ", " << y << " of " << round;
            }
        }
    }
}

TEST(Painter, SurvivesHugeTransformsAndWideImages) {
    Path path;
    path.moveTo({0, 0});
    path.lineTo({1e10, 1e10});  // y becomes infinity - infinity
    path.curveTo({1e10, 0}, {1e10, 1e10}, {0, 0});
    Canvas high(2, 2000), wide(600'000, 1);
    // For the point (1e10, 1e10), y is 1e310 - 1e310, and both terms overflow. Its x is still an
    // ordinary 1.5, inside the image. The pixels aren't checked afterwards, as it only matters
    // that the fill returns.
    high.painter.setTransform({1e-10, 1e300, 0, -1e300, 0.5, 1999.5});
    high.painter.fill(path, true, Brush::solid(kWhite));

    path = ellipse({10, -9, 20, 20});
    // The two ellipses are almost 600,000 pixels apart in one row. The pixel at 300,000 checks
    // that coverage falls back to 0 between them.
    path.add(ellipse({599'000, -9, 20, 20}));
    wide.painter.fill(path, true, Brush::solid(kWhite));
    for (const int x : {5, 35, 300'000, 598'995, 599'025}) EXPECT_EQ(wide.alpha(x, 0), 0u) << x;
    for (const int x : {20, 599'010}) EXPECT_EQ(wide.alpha(x, 0), 255u) << x;
}

TEST(Painter, PreparedPathsLookTheSame) {
    Path path = ellipse({-20, -12, 40, 24});
    path.add(ellipse({-9, -9, 13, 17}));
    path.moveTo({-28, 3});
    path.lineTo({25, 9});
    path.curveTo({30, -40}, {-30, 40}, {12, -14});
    Path prepared = path;
    for (double turn = 0; turn < 6; turn += 0.4) {
        // A rotation that also grows, by 1 + turn / 10, so each round prepares the same path again
        // for another transform.
        const double c = (1 + turn / 10) * std::cos(turn), s = (1 + turn / 10) * std::sin(turn);
        prepared.prepare({c, s, -s, c, 0, 0});
        // Preparing may not alter the geometry that callers see.
        EXPECT_EQ(prepared.box(), path.box());
        for (const double size : {1.0, 0.9}) {    // the path wasn't prepared for the second one
            Canvas plain(40, 40), quick(40, 40);  // smaller than the path
            for (const auto& [canvas, shape] : {std::pair(&plain, &path), {&quick, &prepared}}) {
                // The second size and the moving offset give transforms that differ from the
                // prepared one, in scale and in position. From turn 3.2 on, the winding rule is
                // used instead of even-odd.
                canvas->painter.setTransform({c * size, s * size, -s * size, c * size, 23.3 - turn, 17.1});
                canvas->painter.fill(*shape, turn > 3, Brush::solid(kWhite));
            }
            for (int i = 0; i < 40 * 40; ++i) ASSERT_NEAR(plain.alpha(i % 40, i / 40), quick.alpha(i % 40, i / 40), 1);
        }
    }
    prepared.clear();
    prepared.addRect({1, 1, 2, 2});
    Canvas other(4, 4);
    other.painter.fill(prepared, true, Brush::solid(kWhite));
    // The first five pixels are the top row and the start of the second one. The new rectangle
    // begins right after them, at (1, 1). Anything there would be left over from the earlier
    // shape.
    EXPECT_THAT(std::vector(other.pixels.begin(), other.pixels.begin() + 5), Each(0)) << "it has changed";
    EXPECT_EQ(other.alpha(1, 1), 255u);
}

// If a long line didn't end exactly where the next short one starts, the rest of the row would get a trace of colour.
TEST(Painter, PreparedLinesMeetExactly) {
    Path path;
    path.moveTo({0, 0});
    // i / 2 % 2 runs 0, 1, 1, 0, 0, 1, 1, so x goes 0, 15, 15, 0, 0. Each long line across is
    // followed by a short upright one.
    for (int i = 1; i < 100; ++i) path.lineTo({i / 2 % 2 * 15.0, i * 0.3717171});  // short and long lines in turn
    // This bar ends up at columns 37 to 38, far right of the zigzag, which ends at 17. Column 25
    // lies in the empty space between them, where a trace would show.
    path.addRect({35, 0, 1, 38});
    path.prepare({});
    for (int i = 0; i < 1000; ++i) {
        Canvas canvas(40, 56);
        // The offset grows from 3 to about 16.8, so the corners meet the pixel rows at 1000
        // different heights. The 38 high bar still fits into the 56 rows.
        canvas.painter.setTransform({1, 0, 0, 1, 2, 3 + i * 0.0137731});
        canvas.painter.fill(path, true, Brush::solid(kWhite));
        for (int y = 0; y < canvas.height(); ++y) ASSERT_EQ(canvas.alpha(25, y), 0u) << y << " of " << i;
    }
}

TEST(Painter, FillRules) {
    Path rings;
    rings.addRect({0, 0, 5, 5});
    // Both rectangles run in the same direction, so the middle is enclosed twice. Two is even,
    // hence a hole under the even-odd rule, but not zero, hence filled under the winding rule.
    // contains() must agree with the painted result.
    rings.addRect({1, 1, 3, 3});
    for (const bool winding : {false, true}) {
        Canvas canvas(5, 5);
        canvas.painter.fill(rings, winding, Brush::solid(kWhite));
        EXPECT_EQ(canvas.alpha(2, 2), winding ? 255u : 0u);
        EXPECT_EQ(rings.contains({2.5, 2.5}, winding), winding);
    }
}

TEST(Painter, GradientStopsAtOnePlaceMakeAHardEdge) {
    Canvas canvas(8, 1);
    // The stops are out of order on purpose, and 0.5 appears twice. On the axis from 2 to 6, pixel
    // 3 has its centre at (3.5 - 2) / 4 = 0.375 and is red, while pixel 4 is at 0.625 and blue.
    // Pixels beyond either end take the colour of that end.
    canvas.painter.fill(Rect{0, 0, 8, 1},
                        gradient(Brush::Linear, {{1, kBlue}, {0, kRed}, {0.5, kRed}, {0.5, kBlue}}, {2, 0}, {6, 0}));
    EXPECT_THAT(canvas.pixels, ElementsAre(0xFFFF0000, 0xFFFF0000, 0xFFFF0000, 0xFFFF0000, 0xFF0000FF, 0xFF0000FF,
                                           0xFF0000FF, 0xFF0000FF));
}

TEST(Painter, GradientsMixAndExtend) {
    Canvas canvas(101, 1);
    Brush brush = gradient(Brush::Radial, {{0, kBlue}, {1, kRed}}, {50.5, 0.5});
    // In a radial gradient, 0 is the rim and 1 the centre. Pixel 0 is 50 away from the centre and
    // the rim only 25, so it keeps the colour of stop 0.
    brush.rx = brush.ry = 25;
    canvas.painter.fill(Rect{0, 0, 101, 1}, brush);
    EXPECT_EQ(canvas.at(0, 0), 0xFF0000FFu) << "outside the rim";
    EXPECT_GT(canvas.at(50, 0) >> 16 & 255, 250u) << "1 is the centre";

    // The middle between white and transparent black is white if the colours are premultiplied, otherwise grey.
    brush = gradient(Brush::Linear, {{0, kWhite}, {1, {0, 0, 0, 0}}}, {0, 0}, {101, 0});
    for (const bool premultiplied : {false, true}) {
        Canvas over(101, 1, 0xFFFFFFFF);
        brush.premultiplied = premultiplied;
        over.painter.fill(Rect{0, 0, 101, 1}, brush);
        // Pixel 50 is exactly halfway. Mixed without premultiplying, it is grey 0.5 with alpha
        // 0.5, and over white that makes 0.25 + 0.5 = 0.75, or 191. Premultiplied, it adds 0.5 to
        // the remaining 0.5 of white.
        EXPECT_NEAR(over.at(50, 0) & 255, premultiplied ? 255 : 191, 2);
    }
}

TEST(Painter, EveryLayoutTakesTheSameColours) {
    const struct {
        PixelView::Layout layout;
        int pixelBytes;
        // Bytes of one pixel in memory, blue first. The 9s in the second case belong to a pixel
        // with alpha 0, so they must not leak into the result. In the layout with an unused fourth
        // byte, that byte stays 255.
        std::vector<uint8_t> before, after;
    } cases[] = {
        {PixelView::BgraPremultiplied, 4, {0, 0, 0, 0}, {0, 0, 128, 128}},
        {PixelView::Bgra, 4, {9, 9, 9, 0}, {0, 0, 255, 128}},
        {PixelView::Bgrx, 4, {255, 255, 255, 255}, {127, 127, 255, 255}},
        {PixelView::Bgr, 3, {255, 255, 255}, {127, 127, 255}},
    };
    for (const auto& c : cases) {
        std::vector<uint8_t> bytes;
        for (int i = 0; i < 20; ++i) bytes.insert(bytes.end(), c.before.begin(), c.before.end());
        // The pointer is taken only after the vector is filled, since inserting could move the
        // bytes.
        Painter({bytes.data(), 20, 1, 20 * c.pixelBytes, c.layout})
            .fill(Rect{0, 0, 20, 1}, Brush::solid({1, 0, 0, 0.5f}));
        for (int i = 0; i < 20; ++i) {
            const auto pixel = bytes.begin() + i * c.pixelBytes;
            EXPECT_EQ(std::vector<uint8_t>(pixel, pixel + c.pixelBytes), c.after) << c.layout;
        }
    }
    EXPECT_FALSE(Painter(PixelView{}).valid());
    // Painting without an image must simply return.
    Painter(PixelView{}).fill(Rect{0, 0, 9, 9}, Brush::solid(kRed));
}

TEST(Painter, ClipsNarrowUntilRestored) {
    Canvas canvas(40, 40);
    Painter& painter = canvas.painter;
    painter.save();
    painter.clip(Rect{0, 0, 40, 20});
    // Clips add up: only what lies in the rectangle and in the ellipse, but not in the hole, can
    // still be painted.
    painter.clip(ellipse({0, 0, 40, 40}), true);
    painter.clipOut(ellipse({15, 5, 10, 10}));
    painter.fill(Rect{0, 0, 40, 40}, Brush::solid(kRed));
    painter.restore();
    painter.restore();  // an additional call does nothing
    EXPECT_EQ(canvas.alpha(5, 18), 255u);
    EXPECT_EQ(canvas.alpha(5, 21), 0u) << "below the rectangle";
    EXPECT_EQ(canvas.alpha(1, 1), 0u) << "outside the ellipse";
    EXPECT_EQ(canvas.alpha(20, 10), 0u) << "inside the hole";
    // If any clip had survived the restore, some pixels would stay unpainted here.
    painter.fill(Rect{0, 0, 40, 40}, Brush::solid(kRed));
    EXPECT_THAT(canvas.pixels, Each(0xFFFF0000));
}

TEST(Painter, LayersAreOneImage) {
    Canvas canvas(4, 1, 0xFFFFFFFF);
    const Image mask = pair(0, 0xFF000000);
    canvas.painter.beginLayer();
    canvas.painter.fill(Rect{0, 0, 4, 1}, Brush::solid(kRed));
    canvas.painter.fill(Rect{0, 0, 4, 1}, Brush::solid({0, 0, 0, 1}));
    // The mask is moved by 1, so it lies over pixels 1 and 2 and lets only pixel 2 through. Beyond
    // the mask nothing is painted. The black covers the red within the layer before the opacity
    // applies, which gives plain grey 0x7F. Fading each fill by itself would leave a reddish tint.
    canvas.painter.endLayer(0.5, &mask, {.tx = 1});
    EXPECT_THAT(canvas.pixels, ElementsAre(0xFFFFFFFF, 0xFFFFFFFF, 0xFF7F7F7F, 0xFFFFFFFF));
}

TEST(Painter, DifferenceTwiceIsNothing) {
    Canvas canvas(2, 1, 0xFF3050F0);
    canvas.painter.setBlend(Painter::Difference);
    canvas.painter.fill(Rect{0, 0, 1, 1}, Brush::solid({1, 1, 0, 1}));
    // Red is 0xFF - 0x30 = 0xCF and green 0xFF - 0x50 = 0xAF. Blue differs from 0 by itself and
    // stays 0xF0. The second fill takes the same differences back, and pixel 1, never painted,
    // shows the original.
    EXPECT_EQ(canvas.at(0, 0), 0xFFCFAFF0);
    canvas.painter.fill(Rect{0, 0, 1, 1}, Brush::solid({1, 1, 0, 1}));
    EXPECT_EQ(canvas.at(0, 0), canvas.at(1, 0));
}

TEST(Painter, ImagesInAllSizes) {
    const uint32_t black = 0xFF000000, white = 0xFFFFFFFF;
    Canvas canvas(4, 1);
    canvas.painter.draw(pair(black, white), {0, 0, 4, 1});
    // The centres of the four pixels fall at 0.25, 0.75, 1.25 and 1.75 in the image, whose own
    // centres are 0.5 and 1.5. The inner two are therefore mixed 3 to 1, while the outer two have
    // no neighbour to mix with.
    EXPECT_THAT(canvas.pixels, ElementsAre(black, 0xFF404040, 0xFFBFBFBF, white));
    canvas.painter.draw(pair(black, white), {0, 0, 4, 1}, {1, 0, 1, 1});
    EXPECT_THAT(canvas.pixels, Each(white)) << "what lies beside the part doesn't shine in";
    canvas.painter.setSmooth(false);
    canvas.painter.draw(pair(black, white), {0, 0, 4, 1});
    EXPECT_THAT(canvas.pixels, ElementsAre(black, black, white, white));

    // Each pixel of a thumbnail is the average of all pixels below it.
    std::vector<uint32_t> lines(400);
    // Each of the 10 target pixels covers 40 source pixels, 10 of them white. The average is 255 /
    // 4, or 0x40. Picking single pixels would give black or white instead.
    for (size_t i = 0; i < lines.size(); ++i) lines[i] = i % 4 ? black : white;
    Canvas small(10, 1);
    small.painter.draw({reinterpret_cast<uint8_t*>(lines.data()), 400, 1, 1600, PixelView::Bgra}, {0, 0, 10, 1});
    EXPECT_THAT(small.pixels, Each(0xFF404040));

    // At twice the scale, the image with the higher resolution is used.
    Image both = pair(black, black);
    // These two pixels have a scale of 2, and adding them leaves the size of the image at 2 by 1
    // units.
    both.addSize(pair(white, white, 2));
    EXPECT_EQ(both.size(), (Size{2, 1}));
    Canvas fine(2, 1);
    fine.painter.draw(both, {0, 0, 2, 1});
    EXPECT_THAT(fine.pixels, Each(black));
    fine.painter.concat({2, 0, 0, 2, 0, 0});
    fine.painter.draw(both, {0, 0, 2, 1});
    EXPECT_THAT(fine.pixels, Each(white));
}

TEST(Painter, PatternsStayWithTheSurface) {
    Brush pattern;
    pattern.kind = Brush::Pattern;
    pattern.image = pair(0xFF000000, 0xFFFFFFFF);
    Canvas canvas(6, 1);
    canvas.painter.concat({.tx = 1});
    canvas.painter.fill(Rect{0, 0, 4, 1}, pattern);
    // The fill covers pixels 1 to 4, but the pattern counts from the edge of the surface, so pixel
    // 1 shows its second colour, white. If it moved along with the transform, the row would start
    // with black.
    EXPECT_THAT(canvas.pixels, ElementsAre(0, 0xFFFFFFFF, 0xFF000000, 0xFFFFFFFF, 0xFF000000, 0));
}

TEST(Painter, Strokes) {
    // Returns the painted area in pixels by adding up the coverage. This makes strokes comparable
    // with plain geometry: the line is 20 long, so a width of 4 gives 80.
    const auto ink = [](const Path& path, const Stroke& stroke) {
        Canvas canvas(40, 40);
        canvas.painter.stroke(path, stroke, Brush::solid(kWhite));
        double area = 0;
        for (const uint32_t pixel : canvas.pixels) area += (pixel >> 24) / 255.0;
        return area;
    };
    Path line, dot, angle;
    line.moveTo({10, 20});
    line.lineTo({30, 20});
    dot.moveTo({20, 20});
    dot.lineTo({20, 20});
    angle.moveTo({10, 10});
    for (const Point p : {Point{30, 10}, Point{30, 30}, Point{10, 10}}) angle.lineTo(p);
    EXPECT_NEAR(ink(line, {.width = 4}), 80, 0.5);
    // Each square cap adds half the width, 2, so 24 * 4 = 96.
    EXPECT_NEAR(ink(line, {.width = 4, .cap = Stroke::SquareCap}), 96, 0.5);
    // Four periods of 5 fit, each with a dash of 4 by 2.
    EXPECT_NEAR(ink(line, {.width = 2, .dash = {4, 1}}), 32, 0.5);
    // Dashes of length 0 become round dots of radius 1 at 0, 5, 10 and 15. None is expected at 20,
    // the very end.
    EXPECT_NEAR(ink(line, {.width = 2, .cap = Stroke::RoundCap, .dash = {0, 5}}), 4 * 3.14, 0.3);
    // Sizes from damaged drawings.
    EXPECT_NEAR(ink(line, {.width = 2, .dash = {1e300, 5}}), 40, 0.5);
    // The line holds exactly four periods, so the painted length is the same for any phase, even
    // one too large to be precise.
    EXPECT_NEAR(ink(line, {.width = 2, .dash = {4, 1}, .phase = 1e308}), 32, 4);
    // An outline of billions of dashes, of which only a few are in view. The call has to come to
    // an end and still paint those.
    EXPECT_GT(ink(ellipse({-1e9, 20, 2e9, 1e9}), {.width = 2, .dash = {1, 1}}), 0);
    // A line without length still gets its caps, here a circle of radius 5.
    EXPECT_NEAR(ink(dot, {.width = 10, .cap = Stroke::RoundCap}), 78.5, 1);
    EXPECT_EQ(ink(line, {.width = 0}), 0);
    Path frame, small, slanted;
    frame.addRect({10, 10, 20, 20});
    small.addRect({18, 18, 4, 4});
    slanted.moveTo({10, 10});
    slanted.lineTo({16, 18});
    EXPECT_NEAR(ink(frame, {.width = 4}), 24 * 24 - 16 * 16, 0.1);
    // Bevelling cuts a triangle with two sides of 2 off each outer corner, an area of 2 each.
    EXPECT_NEAR(ink(frame, {.width = 4, .join = Stroke::Bevel}), 24 * 24 - 16 * 16 - 4 * 2, 0.5);
    // The outer edge is 4 + 6 = 10 wide. The inner one would be 4 - 6, less than nothing, and must
    // not turn into a hole.
    EXPECT_NEAR(ink(small, {.width = 6}), 100, 0.1) << "nothing is left inside";
    EXPECT_NEAR(ink(slanted, {.width = 2}), 20, 0.2);
    const double open = ink(angle, {.width = 4});
    Path curved;
    curved.moveTo({10, 10});
    for (const Point p : {Point{30, 10}, Point{30, 30}}) curved.lineTo(p);
    // Both handles sit on the end points, so the curve is straight and has to get the same ends
    // and corners as a real line.
    curved.curveTo({30, 30}, {10, 10}, {10, 10});
    EXPECT_NEAR(ink(curved, {.width = 4}), open, 0.1) << "a line in the form of a curve";
    // Until now the path only returns to its starting point, where it has two flat ends instead of
    // a corner.
    angle.close();
    EXPECT_GT(ink(angle, {.width = 4}), open + 3) << "only a closed corner is mitred";
}

TEST(Painter, StrokesHaveNoNotchesWhereHandlesAreShort) {
    constexpr Point corner = {50, 50};
    for (const double length : {1e-4, 0.01, 0.1, 0.5}) {
        for (int degrees = 0; degrees < 360; degrees += 30) {
            const double angle = degrees * M_PI / 180;
            const Point handle = {length * std::cos(angle), length * std::sin(angle)};
            Path line;
            line.moveTo({10, 20});
            line.curveTo({30, 10}, {corner.x + handle.x, corner.y + handle.y}, corner);
            // The first handle here is as long as the one before the corner but turned by a
            // quarter, so the path bends sharply within a tiny distance.
            line.curveTo({corner.x + handle.y, corner.y - handle.x}, {80, 60}, {20, 80});
            const Path stroke = line.stroked({.width = 10, .cap = Stroke::RoundCap, .join = Stroke::RoundJoin});
            for (double around = 0; around < 6; around += 0.5) {
                // With round joins, everything within half the width, 5, of the corner belongs to
                // the stroke. The probes stay just inside at 4.8.
                const Point near = {corner.x + 4.8 * std::cos(around), corner.y + 4.8 * std::sin(around)};
                EXPECT_TRUE(stroke.contains(near, true)) << length << ' ' << degrees << ' ' << around;
            }
        }
    }
}

TEST(Painter, SmallCirclesOfThickLinesHaveNoHole) {
    for (const double radius : {0.5, 2.0, 5.0, 9.0}) {
        const Path stroke = ellipse({-radius, -radius, 2 * radius, 2 * radius}).stroked({.width = 20});
        for (double around = 0; around < 6; around += 0.5) {
            // The radius is always below 10, half the line width, so the inner side of the line
            // passes the centre and the whole disc must be filled. For radius 2 the probes lie at
            // 0, 1 and 11, and the rim is at 12.
            for (const double distance : {0.0, radius / 2, radius + 9})
                EXPECT_TRUE(stroke.contains({distance * std::cos(around), distance * std::sin(around)}, true))
                    << radius << ' ' << around << ' ' << distance;
        }
    }
}

TEST(Painter, ThickOutlinesHaveNoGapsWhereTheyTurnBack) {
    Path cloud;  // with a sharp corner between two puffs
    cloud.moveTo({0, 115});
    // The second handle equals the end point, and the next curve begins with a handle on its
    // start. The direction at such a corner has to come from the other points.
    cloud.curveTo({0, 86}, {40, 85}, {40, 85});
    cloud.curveTo({40, 85}, {30, 51}, {65, 51});
    cloud.curveTo({117, 51}, {180, 51}, {180, 51});
    cloud.lineTo({180, 153});
    cloud.lineTo({0, 153});
    cloud.close();
    for (const double width : {20, 40, 60, 100}) {
        const Path stroke = cloud.stroked({.width = width, .cap = Stroke::RoundCap, .join = Stroke::RoundJoin});
        for (const Point corner : {Point{0, 115}, {40, 85}, {65, 51}, {180, 51}, {180, 153}, {0, 153}}) {
            for (double around = 0; around < 6.2; around += 0.1) {
                // Slightly less than half the width, for example 9.6 of 10, so rounding at the rim
                // doesn't matter.
                const double radius = 0.48 * width;
                const Point near = {corner.x + radius * std::cos(around), corner.y + radius * std::sin(around)};
                EXPECT_TRUE(stroke.contains(near, true)) << width << ": " << near.x << ' ' << near.y;
            }
        }
    }
}

TEST(Painter, ThickLoopsHaveNoGapsInAnyUnits) {
    for (const double unit : {1e-4, 1.0, 1e4}) {
        Path loop;
        loop.moveTo({50 * unit, 60 * unit});
        loop.curveTo({45 * unit, 57 * unit}, {64 * unit, 35 * unit}, {50 * unit, 60 * unit});
        loop.close();
        Canvas canvas(100, 100);
        // Undoes the unit, so all three rounds paint the same picture. Only tolerances measured in
        // the units of the path could make them differ.
        canvas.painter.setTransform({1 / unit, 0, 0, 1 / unit, 0, 0});
        const Stroke stroke = {.width = 32 * unit, .cap = Stroke::RoundCap, .join = Stroke::RoundJoin};
        canvas.painter.stroke(loop, stroke, Brush::solid(kWhite));
        for (double around = 0; around < 6.2; around += 0.1) {
            // The probes are 14 from the corner and the stroke reaches 16. Even the far side of
            // the pixel hit, at most 1.5 further, must be fully covered.
            const double x = 50 + 14 * std::cos(around), y = 60 + 14 * std::sin(around);
            EXPECT_EQ(canvas.alpha(static_cast<int>(x), static_cast<int>(y)), 255) << unit << ": " << x << ' ' << y;
        }
    }
}

// Paints a mixture of everything, once as a whole and then in tiles on several threads. No pixel may differ.
TEST(Painter, ThreadsAndTilesPaintAlike) {
    const App app("test");
    Path prepared = ellipse({120, 20, 100, 120});
    // Prepared for a transform other than the one it is painted with. All threads below share this
    // one path.
    prepared.prepare({1.2, 0, 0, 1.2, 0, 0});
    // Runs unchanged for the whole image and for each tile, so everything in it is given in
    // coordinates of the whole image.
    const auto paint = [&](Painter& painter) {
        painter.fill(Rect{0, 0, 300, 200}, Brush::solid(kWhite));
        painter.concat({1.1, 0.13, -0.17, 0.9, 13.7, 3.3});
        painter.fill(ellipse({10, 10, 200, 130}), true,
                     gradient(Brush::Linear, {{0, kRed}, {0.3, kBlue}, {1, {0, 1, 0, 0.3f}}}, {10, 0}, {266, 31}));
        Brush radial = gradient(Brush::Radial, {{0, kBlue}, {1, {1, 1, 0, 0.5f}}}, {200, 100});
        radial.rx = 70;
        radial.ry = 40;
        painter.stroke(ellipse({130, 60, 140, 80}), {.width = 9, .dash = {13, 5}}, radial);
        painter.fill(prepared, true, radial);
        painter.draw(pair(0xFF102030, 0xFFF0E0D0), {30.3, 90.7, 61, 23});
        painter.draw(TextLayout("Повёрнутый текст"), {20, 50});
        // Replaces the tilted transform rather than adding to it. The origin of a tile has to
        // survive this, or the text would land elsewhere.
        painter.setTransform({1.5, 0, 0, 1.5, 0, 0});
        painter.clip(ellipse({20, 20, 150, 90}), true);
        painter.draw(TextLayout("Привет, 日本 ⌘", Font::system(13.4)), {50.2, 70.4});
    };
    Canvas whole(300, 200);
    paint(whole.painter);
    for (int round = 0; round < 20; ++round) {
        Canvas tiled(300, 200);
        ParallelRows(
            200,
            [&](int first, int last) {
                // The split moves from column 17 to 207 over the rounds, so the seam cuts through
                // different parts of the picture.
                for (const auto& [left, right] : {std::pair(0, 10 * round + 17), {10 * round + 17, 300}}) {
                    PixelView tile = tiled.rows(first, last);
                    // Only the start and the width change. The distance between rows stays that of
                    // the full image, as the tile is a window into it.
                    tile.data += left * 4;
                    tile.width = right - left;
                    // The second argument says where the first pixel of the tile lies in the whole
                    // image.
                    Painter painter(tile, {double(left), double(first)});
                    paint(painter);
                }
            },
            3);
        ASSERT_EQ(whole.pixels, tiled.pixels);
    }
}

TEST(Painter, LargeImagesHaveNoSeams) {
    std::vector<uint32_t> pixels(300 * 200);
    // The product is cut to 32 bits, which makes neighbouring pixels very different, so sampling
    // even slightly beside the right place shows up. The top byte is then set to keep all of them
    // opaque.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<uint32_t>(i * 2654435761u) | 0xFF000000;
    const PixelView image = {reinterpret_cast<uint8_t*>(pixels.data()), 300, 200, 1200, PixelView::Bgra};
    // One placement only scales, by a factor that isn't whole, and the other also rotates.
    for (const Affine& place : {Affine{2.7, 0, 0, 2.7, 0.3, 0}, Affine{2, 0.5, -0.5, 2, 100, 0}}) {
        const auto paint = [&](Painter& painter) {
            painter.concat(place);
            painter.draw(image, {0, 0, 300, 200}, 0.8);
        };
        Canvas whole(800, 600), rows(800, 600);
        paint(whole.painter);
        for (int y = 0; y < 600; ++y) {
            // Each row gets its own painter, the smallest tile possible, so a position that
            // depended on where painting started would differ in some row.
            Painter painter(rows.rows(y, y + 1), {0, double(y)});
            paint(painter);
        }
        EXPECT_EQ(whole.pixels, rows.pixels);
    }
}

TEST(Painter, OutlinesMatchPaintedText) {
    const App app("test");
    for (const char* text : {"Жыщ ё A", "Wiggly 日"}) {
        const TextLayout layout(text, Font::make({.size = 60, .underline = true}));
        Canvas glyphs(400, 90), shape(400, 90);
        const double baseline = layout.lines()[0].ascent;
        glyphs.painter.draw(layout, {10, 5});
        Path outline;
        // The outline is measured from the baseline, while the layout is drawn from its top, so
        // the ascent is added. Rounding puts the baseline on a whole pixel, without which the two
        // would be shifted against each other.
        outline.add(layout.outline(), {.tx = 10, .ty = std::round(5 + baseline)});
        shape.painter.fill(outline, true, Brush::solid({0, 0, 0, 1}));
        double ink = 0, difference = 0;
        for (size_t i = 0; i < shape.pixels.size(); ++i) {
            ink += shape.pixels[i] >> 24;
            // Converted to int first, since a negative difference would wrap around in unsigned
            // numbers. Only alpha is compared, so the text colour plays no part.
            difference += std::abs(int(shape.pixels[i] >> 24) - int(glyphs.pixels[i] >> 24));
        }
        EXPECT_GT(ink, 0);
        EXPECT_LT(difference / ink, 0.1) << text;  // not 0, since glyphs are hinted
    }
}
