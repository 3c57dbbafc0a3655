/*
 * Renders small scenes with MVManagerRender and compares pixels or whole frames with what the
 * scene must give: stacking, opacity, strokes, masks, blend modes, effects and nested compositions
 * at various speeds. The fixture holds a black scene, one render and one frame; AddRectangle puts
 * shapes into the scene, and Pixel draws it through RenderAt and reads the frame. As the render
 * lives as long as its test, results kept from an earlier frame can turn up in a later one. Some
 * tests therefore call MarkObjectChanged after a change, or compare with a fresh MVManagerRender.
 */
#include <cmath>
#include <random>

#include <gmock/gmock.h>

#include "effects/records/object_effects.h"
#include "model/io/node_io.h"
#include "model/io/project_io.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "platform/loop.h"
#include "render/manager_render.h"
#include "tests/project/full_composition.h"

using testing::ElementsAre;

namespace {

LPlainTaskContext task;

constexpr MVColor kRed = {1, 0, 0}, kBlue = {0, 0, 1}, kWhite = {1, 1, 1}, kGrey = {0.5, 0.5, 0.5};

// Frames of 160 x 90 pixels; one unit is 90 pixels.
class Render : public testing::Test {
public:
    Render() { composition.backgroundColor = {0, 0, 0}; }

    // Adds a centred rectangle in front of all others.
    static MVObjectShape& AddRectangle(MVSourceComposition& composition, MVColor color, double width, double height) {
        auto& shape = composition.InsertChild(0, std::make_unique<MVObjectShape>("Прямоугольник"));
        shape.GetVertexPath().SetRectangle(-width / 2, -height / 2, width, height);
        shape.GetFillColor().constant = color;
        return shape;
    }
    MVObjectShape& AddRectangle(MVColor color, double width, double height) {
        return AddRectangle(composition, color, width, height);
    }

    void RenderAt(int64_t time) {
        const MVMatrix view = GetUnitsToPixels({160, 90}, composition.GetAspect());
        EXPECT_TRUE(render.RenderFrame(task, composition, time, view, {160, 90}, frame));
    }
    // Draws the whole frame anew on each call, so changes made between two calls are seen. The
    // result reads as alpha, red, green, blue: opaque red is 0xFFFF0000.
    uint32_t Pixel(int x, int y, int64_t time = 0) {
        RenderAt(time);
        return frame.Row<uint32_t>(y)[x];
    }

    MVSourceComposition composition{"Сцена", {16, 9}};
    MVManagerRender render;
    LImageBuffer frame;
};

// Returns the parameter, which by then belongs to the effect in the object's list, so a caller can
// still change it.
MVNumberParameter& AddBlur(MVObject& object, double amount) {
    auto& effect = object.GetEffects().AppendChild(std::make_unique<MVEffect>(16));
    return effect.AppendChild(
        std::make_unique<MVNumberParameter>(static_cast<MVPropertyId>(40), MVAnimationBase::Range{-100, 100}, amount));
}

// Copies row by row and takes just the visible width, so the comparison doesn't depend on how rows
// are laid out in memory.
std::vector<uint32_t> Pixels(const LImageBuffer& image) {
    std::vector<uint32_t> pixels;
    for (int y = 0; y < image.GetHeight(); ++y) {
        pixels.insert(pixels.end(), image.Row<uint32_t>(y), image.Row<uint32_t>(y) + image.GetWidth());
    }
    return pixels;
}

// Writes the project into memory, so that two states of it can be compared as strings of bytes.
std::string Written(const MVProject& project) {
    LChunkFile file(25, 4);
    MVModelWriter writer{file};
    EXPECT_TRUE(WriteProjectRecord(writer, project));
    return file.Finish();
}

}  // namespace

// The red rectangle covers x from 35 to 125, the blue one 57.5 to 102.5 and y from 22.5 to 67.5.
// So (80, 10) lies on red alone, and (10, 45) on the background.
TEST_F(Render, ObjectsLieAboveEachOther) {
    AddRectangle(kRed, 1, 1);
    MVObjectShape& front = AddRectangle(kBlue, 0.5, 0.5);
    EXPECT_EQ(Pixel(80, 45), 0xFF0000FF);
    EXPECT_EQ(Pixel(80, 10), 0xFFFF0000);
    EXPECT_EQ(Pixel(10, 45), 0xFF000000);
    front.GetTransform().GetOpacity().constant = 0.5;
    EXPECT_EQ(Pixel(80, 45), 0xFF7F0080);

    front.inPoint = 1000;
    front.duration = 500;
    // An object is shown from its inPoint up to, but not including, inPoint + duration: here 1000
    // to 1499. 966 falls into the last frame before it at 30 frames per second.
    EXPECT_EQ(Pixel(80, 45, 966), 0xFFFF0000);
    EXPECT_EQ(Pixel(80, 45, 1000), 0xFF7F0080);
    EXPECT_EQ(Pixel(80, 45, 1499), 0xFF7F0080);
    EXPECT_EQ(Pixel(80, 45, 1500), 0xFFFF0000);
}

TEST_F(Render, HalfTransparentStrokesShowNoFill) {
    MVObjectShape& shape = AddRectangle(kRed, 0.5, 0.5);
    shape.GetStrokeColor().constant = kBlue;
    // 0.2 units are 18 pixels, centred on the edge at 22.5 below the middle, so the stroke reaches
    // from 13.5 to 31.5. The two offsets below, 20 and 26, lie on either side of the edge.
    shape.GetStrokeWidth().constant = 0.2;
    shape.GetTransform().GetOpacity().constant = 0.5;
    EXPECT_EQ(Pixel(80, 45), 0xFF800000);
    EXPECT_EQ(Pixel(80, 45 + 20), 0xFF000080) << "the inner half of the stroke";
    EXPECT_EQ(Pixel(80, 45 + 26), 0xFF000080) << "the outer one";
}

TEST_F(Render, NestedCompositionsFadeAsAWhole) {
    MVSourceComposition inner("Внутри", {16, 9});
    AddRectangle(inner, kRed, 1, 1);
    MVObjectShape& front = AddRectangle(inner, kBlue, 0.5, 0.5);
    auto& object = composition.AppendChild(std::make_unique<MVObjectComposition>(&inner));
    // At this scale the inner scene appears as large as if it were rendered by itself. That is why
    // the blue rectangle, once moved to -0.8, spans x from -14.5 to 30.5 and covers the pixel at
    // 10.
    object.GetTransform().GetScale().constant = {16.0 / 9, 16.0 / 9};
    object.GetTransform().GetOpacity().constant = 0.5;
    EXPECT_EQ(Pixel(80, 45), 0xFF000080) << "what lies behind doesn't shine through";
    EXPECT_EQ(Pixel(80, 10), 0xFF800000);
    front.GetTransform().GetPosition().constant = {-0.8, 0};  // now nothing overlaps
    EXPECT_EQ(Pixel(80, 45), 0xFF800000);
    EXPECT_EQ(Pixel(10, 45), 0xFF000080);
    front.GetTransform().GetOpacity().constant = 0.5;
    // Both opacities multiply: 0.5 x 0.5 = 0.25 of 255 is 0x40.
    EXPECT_EQ(Pixel(10, 45), 0xFF000040);
}

TEST_F(Render, TextsKeepTheirBlurWhileTheyAreTyped) {
    const platform::App app("render_tests");
    auto& text = composition.AppendChild(std::make_unique<MVObjectText>("", MVPoint{-0.8, -0.1}));
    text.GetText().constant.SetText("НННННННН");
    text.GetFillColor().constant = kWhite;
    text.animationMode = MVTextAnimation::Typewriter;
    AddBlur(text, 3);
    // Returns the 12 leftmost columns. The text starts at 80 - 0.8 x 90 = 8, so they hold the
    // start of the first letter with its blur, which must look the same whether half of the
    // letters are typed or all of them.
    const auto leftEdge = [&](double typed) {
        text.GetTextAnimParam(MVPropertyId::TextAnimation).constant = typed;
        render.MarkObjectChanged(0);
        RenderAt(0);
        std::vector<uint32_t> pixels;
        for (int y = 0; y < 90; ++y) pixels.insert(pixels.end(), frame.Row<uint32_t>(y), frame.Row<uint32_t>(y) + 12);
        return pixels;
    };
    const std::vector<uint32_t> finished = leftEdge(1);
    // Makes sure that the strip shows some of the text at all; otherwise the comparison below
    // would hold for empty pixels too.
    EXPECT_NE(finished, leftEdge(0));
    EXPECT_EQ(finished, leftEdge(0.5));
}

TEST_F(Render, OutlinedTextsHaveNoHorns) {
    const platform::App app("render_tests");
    auto& text = composition.AppendChild(std::make_unique<MVObjectText>("", MVPoint{-0.2, -0.1}));
    text.font.bold = true;
    text.GetText().constant.SetText("М4");
    text.GetStrokeColor().constant = kWhite;
    text.GetStrokeWidth().constant = 2;  // hundredths
    const MVMatrix view = GetUnitsToPixels({800, 450}, composition.GetAspect());
    ASSERT_TRUE(render.RenderFrame(task, composition, 0, view, {800, 450}, frame));
    const MVMatrix toPixels = text.GetTransform().GetWorldMatrix(0) * view;
    // The outline is measured in hundredths of a unit, hence the division before its upper edge is
    // mapped to pixels.
    const double top = toPixels.map({0, text.LayoutAtTime(0).GetOutline().box().y / 100}).y;
    const std::vector<uint32_t> pixels = Pixels(frame);
    const auto first = std::ranges::find_if(pixels, [](uint32_t pixel) { return pixel != 0xFF000000; });
    // The index of the first pixel that isn't black, divided by the width of 800, gives its row.
    // Half of the stroke is 0.01 x 450 = 4.5 pixels; a pointed corner sticking out above the
    // letters would begin higher.
    EXPECT_NEAR(static_cast<double>((first - pixels.begin()) / 800), top - 0.01 * 450, 1) << "half of the stroke";
}

// A frame reuses results that were computed for a shape, unless the shape has changed.
TEST_F(Render, ShapesShowEveryChange) {
    MVObjectShape& shape = AddRectangle(kRed, 0.5, 0.5);
    MVVertexPath& path = shape.GetVertexPath();
    // The changes add up, so their order matters: the gradient has to be switched on before its
    // stops, ends and type can show, and the fill is removed only after they have been tried.
    const std::function<void()> changes[] = {
        [&] { path.constant[0].point.x = -0.8; },
        [&] {
            path.constant[1].before = {0, -0.5};
        },
        [&] { path.figureEnds = {1}; },
        [&] { path.openPath = true; },
        [&] { path.flatLayout = true; },
        [&] { path.curveFlags = {1}; },
        [&] { path.smoothedStroke = true; },
        [&] { shape.GetFillColor().constant = kBlue; },
        [&] { shape.GetTransform().GetOpacity().constant = 0.5; },
        [&] { shape.fillKind = MVObjectShape::Gradient; },
        [&] { shape.GetGradient().constant.stops[1].color = kBlue; },
        [&] { shape.GetGradient().constant.toX = 0.5; },
        [&] { shape.GetGradient().constant.type = 1; },
        [&] { shape.GetStrokeWidth().constant = 0.1; },
        [&] { shape.GetStrokeColor().constant = kRed; },
        [&] {
            shape.GetTransform().GetScale().constant = {3, 3};
        },
        [&] { shape.fillKind = MVObjectShape::None; },
        [&] {
            // Adds a key with two points swapped; from here on the key counts and no longer the
            // constant outline.
            path.SetKeyAtTime({path.constant[1], path.constant[0]}, 0);
        },
    };
    const MVMatrix view = GetUnitsToPixels({160, 90}, composition.GetAspect());
    RenderAt(0);
    for (const auto& change : changes) {
        const std::vector<uint32_t> before = Pixels(frame);
        // MarkObjectChanged isn't called, so the render has to notice by itself that its kept
        // results no longer fit the shape.
        change();
        RenderAt(0);
        EXPECT_NE(Pixels(frame), before) << "change " << &change - changes;
        // Drawn from an exact copy by a new render, so nothing kept for the old shape can slip in.
        // Together with the check above this finds changes that are missed as well as those that
        // are shown only in part.
        LImageBuffer anew;
        ASSERT_TRUE(
            MVManagerRender().RenderFrame(task, *CloneNode(composition, MVCopy::Exact), 0, view, {160, 90}, anew));
        EXPECT_EQ(Pixels(frame), Pixels(anew)) << "change " << &change - changes;
    }
}

TEST_F(Render, OpenFiguresStayOpen) {
    MVObjectShape& shape = AddRectangle(kRed, 0.8, 0.8);  // from the top left corner, clockwise
    MVVertexPath& path = shape.GetVertexPath();
    // The five points are now top left, top right, bottom right, bottom left and top left again.
    // The first figure is the upper edge; the second runs along the lower and the left edge.
    path.constant.push_back(path.constant.front());
    path.figureEnds = {0, MVPathLayout::Open, 0, 0, 0};  // ends where the other one begins
    path.openPath = true;
    shape.fillKind = MVObjectShape::None;
    shape.GetStrokeColor().constant = kRed;
    shape.GetStrokeWidth().constant = 0.03;
    EXPECT_EQ(Pixel(80, 9), 0xFFFF0000);
    EXPECT_EQ(Pixel(44, 45), 0xFFFF0000);
    // The second figure starts at (116, 81) and ends at (44, 9). If it were closed, the line
    // between them would pass through the middle, (80, 45).
    EXPECT_EQ(Pixel(80, 45), 0xFF000000) << "on the way from its end to its start";
}

TEST_F(Render, StrokesDontDependOnEarlierFrames) {
    MVObjectShape& shape = AddRectangle(kRed, 0.5, 0.5);
    shape.GetVertexPath().SetEllipse({}, 0.2, 0.1);
    shape.GetStrokeWidth().constant = 0.03;
    shape.GetTransform().GetScale().SetKeyAtTime({1, 1}, 0);
    shape.GetTransform().GetScale().SetKeyAtTime({2, 2}, 1000);
    for (int time = 0; time <= 1000; time += 100) {
        RenderAt(time);
        const std::vector<uint32_t> grown = Pixels(frame);
        // Drops what the shape has kept from the earlier, smaller frames, so the second drawing is
        // computed from scratch. A stroke that was merely enlarged from a former size would differ
        // here.
        shape.look = nullptr;
        RenderAt(time);
        EXPECT_EQ(grown, Pixels(frame)) << time;
    }
}

TEST_F(Render, Backgrounds) {
    composition.backgroundColor = kRed;
    EXPECT_EQ(Pixel(0, 0), 0xFFFF0000);
    composition.background = MVSourceComposition::None;
    // Without a background the pixel is fully transparent, alpha included, and not black.
    EXPECT_EQ(Pixel(0, 0), 0u);
    composition.background = MVSourceComposition::Gradient;
    EXPECT_LT(Pixel(1, 50) & 255, 5u);
    EXPECT_GT(Pixel(158, 50) & 255, 250u);

    // Small background images are tiled, and the tiles stay behind blended objects. Tiles shrink with the frame, which
    // is a twelfth as high as Full HD.
    LImageBuffer tile(PixelBGRA32, 36, 24);
    tile.Fill(0xFF808080);
    // Paints the lower right part green. In the frame the tile shrinks from 36 x 24 to 3 x 2
    // pixels, and the green part becomes the single pixel in column 2 and row 1.
    for (int y = 12; y < 24; ++y) std::fill_n(tile.Row<uint32_t>(y) + 24, 12, 0xFF00FF00);
    composition.SetBackgroundImage(tile);
    composition.background = MVSourceComposition::Image;
    AddRectangle(kGrey, 0.5, 0.5).blendMode = static_cast<int32_t>(LBlendMode::Multiply);
    RenderAt(0);
    for (int y = 0; y < 90; ++y) {
        EXPECT_EQ(frame.Row<uint32_t>(y)[15], 0xFF808080) << y;
        // 15 is a multiple of 3, so this column meets the grey side of the tile in each row. 17
        // leaves 2, which is green on odd rows. The blended rectangle starts at x = 57.5 and
        // doesn't touch either.
        EXPECT_EQ(frame.Row<uint32_t>(y)[17], y % 2 ? 0xFF00FF00 : 0xFF808080) << y;
    }
}

TEST_F(Render, LargeBackgroundImagesFillTheFrame) {
    LImageBuffer image(PixelBGRA32, 1920, 1080);
    image.Fill(0xFF808080);
    for (int y = 540; y < 1080; ++y) std::fill_n(image.Row<uint32_t>(y), 1920, 0xFF00FF00);
    // Both frames are upright and the image is wide, so it has to be fitted by height and loses
    // its sides: 1920 x 160 / 1080 is about 284 pixels. The border between its halves then lies at
    // row 80 for both widths, and column 20 is inside both.
    for (const LSize size : {LSize{90, 160}, {40, 160}}) {
        MVSourceComposition upright("Сцена", {size.width, size.height});
        upright.SetBackgroundImage(image);
        upright.background = MVSourceComposition::Image;
        const MVMatrix view = GetUnitsToPixels(size, upright.GetAspect());
        ASSERT_TRUE(render.RenderFrame(task, upright, 0, view, size, frame));
        for (int y = 0; y < 160; ++y) EXPECT_EQ(frame.Row<uint32_t>(y)[20], y < 80 ? 0xFF808080 : 0xFF00FF00) << y;
    }
}

// The painter mixes the pixels of enlarged images, but not those of opposite edges.
TEST_F(Render, EnlargedBackgroundImagesKeepTheirEdges) {
    LImageBuffer image(PixelBGRA32, 1920, 1080);
    image.Fill(0xFFFF0000);
    for (int y = 540; y < 1080; ++y) std::fill_n(image.Row<uint32_t>(y), 1920, 0xFF0000FF);
    composition.SetBackgroundImage(image);
    composition.background = MVSourceComposition::Image;
    const MVMatrix view = GetUnitsToPixels({3840, 2160}, composition.GetAspect());
    for (const int top : {0, 2156}) {
        // The view is twice as large as the image, and shifting it up by top renders just a window
        // of 4 x 4 pixels: rows 0 to 3, then 2156 to 2159. If the image wrapped around, blue would
        // mix into the first row and red into the last.
        ASSERT_TRUE(render.RenderFrame(task, composition, 0, view * MVMatrix{.ty = -1.0 * top}, {4, 4}, frame));
        for (int y = 0; y < 4; ++y) EXPECT_EQ(frame.Row<uint32_t>(y)[0], top ? 0xFF0000FF : 0xFFFF0000) << top + y;
    }
}

TEST_F(Render, BlendModesAreForObjectsAlone) {
    composition.backgroundColor = kWhite;
    AddRectangle(kGrey, 1, 1);
    MVObjectShape& front = AddRectangle(kGrey, 0.5, 2);
    front.blendMode = static_cast<int32_t>(LBlendMode::Multiply);
    // Multiplying grey by grey gives 128 x 128 / 255 = 64, which is 0x40.
    EXPECT_EQ(Pixel(80, 45), 0xFF404040);
    // Moves the middle of the front rectangle to 80 + 63 = 143. The other one ends at 125, so only
    // the background is behind that pixel.
    front.GetTransform().GetPosition().constant = {0.7, 0};
    EXPECT_EQ(Pixel(143, 45), 0xFF808080) << "over the white background it is as usual";

    front.blendMode = static_cast<int32_t>(LBlendMode::StencilAlpha);
    front.GetTransform().GetPosition().constant = {};
    // The front rectangle isn't painted itself but decides where the one behind stays visible. At
    // x = 40 the rear one would be seen, but the front one begins at 57.5, so the white background
    // appears.
    EXPECT_EQ(Pixel(80, 45), 0xFF808080);
    EXPECT_EQ(Pixel(40, 45), 0xFFFFFFFF) << "cut off beside it";
    front.blendMode = 7;
    front.GetFillColor().constant = kRed;
    EXPECT_EQ(Pixel(80, 45), 0xFF808080) << "a mode that is none hides the object";
}

TEST_F(Render, PreviewsShowWhatIsTransparent) {
    composition.background = MVSourceComposition::None;
    AddRectangle(kRed, 1, 1);
    const MVMatrix view = GetUnitsToPixels({160, 90}, composition.GetAspect());
    const auto preview = render.RenderPreview(task, composition, 0, view, {160, 90});
    ASSERT_TRUE(preview);
    const auto* const row = preview->Row<uint32_t>(0);
    // The pattern behind transparent places consists of squares three pixels wide in two greys, so
    // the seventh pixel has the first grey again.
    EXPECT_THAT(std::vector(row, row + 7),
                ElementsAre(0xFFDCDCDC, 0xFFDCDCDC, 0xFFDCDCDC, 0xFFAFAFAF, 0xFFAFAFAF, 0xFFAFAFAF, 0xFFDCDCDC));
    EXPECT_EQ(row[80], 0xFFFF0000);

    // The second time, frames come from the cache.
    render.SetEffectThreads(false);
    const auto kept = render.RenderPreview(task, composition, 0, view, {160, 90});
    // Compares pointers, not pixels: the cache must hand out the same image. While kept holds that
    // image, a new one can't get its address, which makes the inequality below reliable.
    EXPECT_EQ(render.RenderPreview(task, composition, 0, view, {160, 90}), kept);
    render.MarkObjectChanged(0);
    EXPECT_NE(render.RenderPreview(task, composition, 0, view, {160, 90}), kept);
}

// The colours at the edges of layers, masks and effects must be multiplied by alpha only once.
TEST_F(Render, WhiteStaysWhite) {
    composition.backgroundColor = kWhite;
    MVObjectShape& shape = AddRectangle(kWhite, 0.7, 0.5);
    shape.GetTransform().GetRotation().constant = 30;
    shape.GetTransform().GetOpacity().constant = 0.7;
    AddBlur(shape, 20);
    MVMask& mask = shape.GetMasks().AppendChild(MVMask::CreateRectangular({-0.2, -0.2, 0.3, 0.1}, "Маска"));
    mask.GetFeather().constant = 5;
    AddRectangle(kWhite, 0.3, 0.3).blendMode = static_cast<int32_t>(LBlendMode::Lighten);
    RenderAt(0);
    for (int y = 0; y < 90; ++y) {
        // White over white stays white at any coverage. For a pixel covered by half, 127.5 + 127.5
        // = 255; if alpha were applied twice, it would be 63.75 + 127.5 = 191, a grey fringe.
        for (int x = 0; x < 160; ++x) ASSERT_GE(frame.Row<uint32_t>(y)[x] & 0xFFFFFF, 0xFDFDFDu) << x << ' ' << y;
    }
}

TEST_F(Render, MasksAndErasers) {
    MVObjectShape& shape = AddRectangle(kWhite, 1, 1);
    MVMaskList& masks = shape.GetMasks();
    // Covers x from 35 to 80 at half opacity. With a mask present, whatever no mask covers
    // disappears, as the pixel at x = 100 shows.
    masks.AppendChild(MVMask::CreateRectangular({-0.5, -0.5, 0, 0.5}, "Слева")).GetOpacity().constant = 0.5;
    EXPECT_EQ(Pixel(60, 45), 0xFF808080);
    EXPECT_EQ(Pixel(100, 45), 0xFF000000);
    masks.AppendChild(MVMask::CreateRectangular({-0.5, -0.5, 0.5, 0}, "Сверху")).GetOpacity().constant = 0.75;
    render.MarkObjectChanged(shape.Serial());
    render.SetEffectThreads(false);
    // Where both masks overlap, 0.5 + 0.75 = 1.25 is limited to 1. At x = 100 only the upper mask
    // counts, and 0.75 x 255 gives 0xBF.
    EXPECT_EQ(Pixel(60, 30), 0xFFFFFFFF) << "together they aren't more than white";
    EXPECT_EQ(Pixel(100, 30), 0xFFBFBFBF);
    for (MVMask& mask : masks.Masks()) mask.enabled = false;
    // The pixel at x = 100 lies about 0.02 from one centre and 0.03 from the other, inside both
    // discs. Two overlapping discs must not cancel each other out.
    shape.erasedDiscs = {{{0.2, 0}, 0.1}, {{0.25, 0}, 0.1}};
    EXPECT_EQ(Pixel(100, 45), 0xFF000000) << "erased twice is erased, too";
    EXPECT_EQ(Pixel(80, 45), 0xFFFFFFFF);

    // The discs of a stroke with a corner, which are painted as one band.
    shape.erasedDiscs.clear();
    const auto at = [&](MVPoint place) {
        return Pixel(static_cast<int>(80 + 90 * place.x), static_cast<int>(45 + 90 * place.y));
    };
    // Lays 41 discs from (0.1, -0.2) to the corner at (0.3, 0) and back to (0.1, 0.2).
    for (int i = -20; i <= 20; ++i) shape.erasedDiscs.push_back({{0.3 - std::abs(i) * 0.01, i * 0.01}, 0.05});
    // These places are both legs, the corner, a point 0.04 beyond the end, inside its round cap,
    // and one beside the middle of a leg by about 0.03, less than the radius of 0.05.
    for (const MVPoint place : {MVPoint{0.1, -0.2}, {0.3, 0}, {0.2, 0.1}, {0.1, 0.24}, {0.13, -0.13}}) {
        EXPECT_EQ(at(place), 0xFF000000) << place.x;
    }
    // These lie farther away than the radius, among them the space between the legs, which a
    // filled outline of the band would cover by mistake, and a point 0.08 beyond the end.
    for (const MVPoint place : {MVPoint{0.1, 0}, {0.4, 0}, {0.1, 0.28}, {0.3, 0.15}}) {
        EXPECT_EQ(at(place), 0xFFFFFFFF) << place.x;
    }
}

TEST_F(Render, RubbingOneSpotErasesAllOfIt) {
    MVObjectShape& shape = AddRectangle(kWhite, 1, 1);
    std::mt19937 random(35);
    MVPoint at;
    for (int i = 0; i < 100; ++i) {
        const double angle = random();
        // Each disc lies 0.02 from the one before in an arbitrary direction, so the stroke crosses
        // itself many times. The fixed seed makes it the same stroke in each run.
        at = at + MVPoint{std::cos(angle), std::sin(angle)} * 0.02;
        shape.erasedDiscs.push_back({at, 0.11});
    }
    RenderAt(0);
    for (int y = 0; y < 90; ++y) {
        for (int x = 0; x < 160; ++x) {
            const bool isErased = std::ranges::any_of(shape.erasedDiscs, [&](const auto& disc) {
                // Measures from the centre of the pixel, x + 0.5 - 80 = x - 79.5. Using 0.09
                // instead of the radius of 0.11 leaves out 1.8 pixels at the rim, where smoothed
                // edges aren't quite black.
                return std::hypot(disc.centre.x - (x - 79.5) / 90, disc.centre.y - (y - 44.5) / 90) < 0.09;
            });
            if (isErased) EXPECT_EQ(frame.Row<uint32_t>(y)[x], 0xFF000000) << x << ' ' << y;
        }
    }
}

// A nested composition can look different later even if its object has no keys.
TEST_F(Render, CompositionsWithMasksGoOn) {
    MVSourceComposition inner("Внутри");
    auto& late = AddRectangle(inner, kRed, 2, 2);
    // The rectangle is visible from 1000 to 2000 of the inner time, while the object that shows
    // the composition has no keys and a mask that never changes. A frame kept for the masked
    // object must not be used at other times.
    late.origin = 1000;
    late.duration = 1000;
    auto& shown = composition.AppendChild(std::make_unique<MVObjectComposition>(&inner));
    shown.duration = 5000;
    shown.GetMasks().AppendChild(MVMask::CreateRectangular({-1, -1, 1, 1}, "Маска"));
    render.SetEffectThreads(false);
    EXPECT_EQ(Pixel(80, 45, 0), 0xFF000000);
    EXPECT_EQ(Pixel(80, 45, 1500), 0xFFFF0000);
    EXPECT_EQ(Pixel(80, 45, 2500), 0xFF000000);

    late.origin = 0;
    late.duration = 5000;
    late.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    late.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    // Names the object inside the nested composition; the result kept for the outer object, which
    // contains it, must become outdated as well.
    render.MarkObjectChanged(late.Serial());
    EXPECT_EQ(Pixel(80, 45, 500), 0xFF800000);
    EXPECT_EQ(Pixel(80, 45, 1500), 0xFFFF0000);
}

TEST_F(Render, CompositionsWithMasksEnd) {
    // The inner composition lasts 2000, but middle shows it for 5000, and so does the outer
    // object. At 4000 nothing may be left of it, whether it is nested once or twice.
    MVSourceComposition inner("Внутри", {16, 9}, 2000), middle("Между", {16, 9}, 5000);
    AddRectangle(inner, kRed, 2, 2).duration = 2000;
    middle.AppendChild(std::make_unique<MVObjectComposition>(&inner)).duration = 5000;
    render.SetEffectThreads(false);
    for (MVSourceComposition* const source : {&inner, &middle}) {
        auto& shown = composition.AppendChild(std::make_unique<MVObjectComposition>(source));
        shown.duration = 5000;
        shown.GetMasks().AppendChild(MVMask::CreateRectangular({-1, -1, 1, 1}, "Маска"));
        EXPECT_EQ(Pixel(80, 45, 1000), 0xFFFF0000) << source->name;
        EXPECT_EQ(Pixel(80, 45, 4000), 0xFF000000) << source->name;
        // Removed again, or else the first object would still be in the scene when the second
        // source is checked.
        composition.DeleteObject(shown);
    }
}

TEST_F(Render, BlursReachIntoTheFrame) {
    MVObjectShape& shape = AddRectangle(kRed, 0.6, 0.6);
    AddBlur(shape, 60);
    uint32_t last = 255;
    for (const double x : {1.1, 1.18, 1.2, 1.25}) {  // the frame ends at 0.89, so the last two are outside
        shape.GetTransform().GetPosition().constant = {x, 0};
        // Reads the last column of the frame. As the rectangle moves right, its red has to fade
        // gradually; the lower bound of a third of the former value fails if the blur is cut off
        // once the object itself has left the frame.
        const uint32_t red = Pixel(159, 45) >> 16 & 255;
        EXPECT_LT(red, last) << x;
        EXPECT_GT(red, last / 3) << x;
        last = red;
    }
}

TEST_F(Render, ParticlesAreTheSameWheneverTheyAreShown) {
    render.SetEffectThreads(false);
    AddRectangle({0, 0, 0.4}, 1.6, 0.9).GetEffects().AppendChild(CloneEffectParams(EffectSnow));
    // Fifteen minutes, for the composition and its object alike, so that there is something to see
    // at ten minutes.
    composition.duration = 900'000;
    composition.Objects()[0].duration = composition.duration;
    const auto at = [&](int64_t time) {
        RenderAt(time);
        const auto* const pixels = frame.Row<uint32_t>(0);
        return std::vector<uint32_t>(pixels, pixels + 160 * 90);
    };
    const auto early = at(2000), late = at(600'000);
    // The rectangle has no red at all, so pixels with more than 100 of it come from the snow.
    EXPECT_GT(std::ranges::count_if(early, [](uint32_t pixel) { return (pixel >> 16 & 255) > 100; }), 10);
    EXPECT_NE(early, late);
    // Goes back in time after a much later frame; together with the fresh render below, which
    // starts directly at ten minutes, this shows that the particles depend on the time alone and
    // not on frames drawn before.
    EXPECT_EQ(at(2000), early);
    MVManagerRender fresh;
    const MVMatrix view = GetUnitsToPixels({160, 90}, composition.GetAspect());
    ASSERT_TRUE(fresh.RenderFrame(task, composition, 600'000, view, {160, 90}, frame));
    EXPECT_TRUE(std::equal(late.begin(), late.end(), frame.Row<uint32_t>(0)));
    composition.Objects()[0].GetEffects().Effects()[0].enabled = false;
    render.MarkObjectChanged(0);
    EXPECT_NE(at(2000), early) << "no snow falls when it is off";
}

TEST_F(Render, NoiseFlickersWithAndWithoutKeys) {
    render.SetEffectThreads(false);
    MVObjectShape& shape = AddRectangle(kGrey, 1.6, 0.9);
    shape.GetEffects().AppendChild(CloneEffectParams(EffectNoise));
    for (const bool hasKeys : {false, true}) {
        // A single key doesn't move the object, but it makes it an animated one. The noise has to
        // change from one frame to the next in both cases, even if nothing else in the object
        // does.
        if (hasKeys) shape.GetTransform().GetPosition().SetKeyAtTime({}, 0);
        render.MarkObjectChanged(0);
        RenderAt(0);
        const std::vector<uint32_t> first = Pixels(frame);
        RenderAt(33);
        EXPECT_NE(Pixels(frame), first) << hasKeys;
    }
}

TEST_F(Render, BlocksStayOnTheObject) {
    render.SetEffectThreads(false);
    MVObjectShape& shape = AddRectangle(kBlue, 1.4, 0.8);
    shape.fillKind = MVObjectShape::Gradient;
    shape.GetGradient().constant.stops = {{{1, 0, 0}, 0}, {{0, 1, 1}, 1}};
    for (const int id : {EffectPixelate, EffectTiles}) {
        shape.GetEffects().RemoveChildren();
        shape.GetEffects().AppendChild(CloneEffectParams(id));
        shape.GetTransform().GetPosition().constant = {};
        render.MarkObjectChanged(0);
        const uint32_t before = Pixel(70, 45);
        // The gradient gives blocks different colours along x. Without such a difference the
        // comparison after moving would prove nothing.
        ASSERT_NE(before, Pixel(125, 45));
        for (const int x : {-40, -33}) {  // in pixels; a part of the object leaves the frame
            shape.GetTransform().GetPosition().constant = {x / 90.0, 0};
            render.MarkObjectChanged(0);
            // The pixel is looked up at the same place on the object. Moved by 40 pixels, the left
            // edge of the object goes from 17 to -23, and blocks counted from the visible part or
            // from the frame would take on other colours.
            EXPECT_EQ(Pixel(70 + x, 45), before) << id << ' ' << x;
        }
    }
}

TEST_F(Render, OneObjectByItself) {
    MVObjectShape& shape = AddRectangle(kBlue, 0.5, 0.4);
    shape.GetTransform().GetPosition().constant = {0.3, 0.1};
    shape.GetTransform().GetOpacity().constant = 0.5;
    shape.GetEffects().AppendChild(CloneEffectParams(EffectNegative));
    const MVMatrix view = GetUnitsToPixels({160, 90}, composition.GetAspect());
    MVMatrix place;
    const auto picture = render.RenderObjectEffects(task, shape, 0, view, {160, 90}, place);
    ASSERT_TRUE(picture);
    // The object is 45 x 36 pixels large. Its left edge at 80 + 27 - 22.5 = 84.5 falls in the
    // middle of a pixel, so 46 columns are needed, whereas 36 rows are enough.
    EXPECT_EQ(picture->GetSize(), (LSize{46, 36}));
    // The negative of blue is yellow. The object's opacity of 0.5 isn't applied to this picture.
    EXPECT_EQ(picture->Row<uint32_t>(20)[20], 0xFFFFFF00) << "at full opacity";
    EXPECT_NEAR(place.tx, 80 + 27 - 22.5, 1);
    EXPECT_NEAR(place.ty, 45 + 9 - 18, 1);
    // Nine units are 810 pixels, far outside the frame, and then there is no picture.
    shape.GetTransform().GetPosition().constant = {9, 9};
    EXPECT_FALSE(render.RenderObjectEffects(task, shape, 0, view, {160, 90}, place));
}

TEST_F(Render, DamagedProjectsDoNoHarm) {
    const platform::App app("render_tests");
    std::vector<std::unique_ptr<MVSourceComposition>> levels;
    for (int i = 0; i < 60; ++i) {  // each composition shows the next one twice
        auto& level = *levels.emplace_back(std::make_unique<MVSourceComposition>("Уровень"));
        if (i == 0) AddRectangle(level, kRed, 1, 1);
        for (int j = 0; i > 0 && j < 2; ++j)
            level.AppendChild(std::make_unique<MVObjectComposition>(levels[i - 1].get()));
    }
    // The last of the 60 levels would show the rectangle 2 to the power of 59 times. No pixel is
    // checked; the frame just has to come to an end and report success.
    composition.AppendChild(std::make_unique<MVObjectComposition>(levels.back().get()));
    RenderAt(0);

    auto& text = composition.AppendChild(std::make_unique<MVObjectText>("Текст"));
    text.GetText().constant.SetText("Съешь же ещё этих мягких французских булок, да выпей чаю");
    for (const double stroke : {0.0, 1.0}) {
        text.GetStrokeWidth().constant = stroke;
        // The sizes break different kinds of arithmetic: 1e30 still fits into a float but into no
        // integer, 1e150 exceeds a float, and 1e300 squared overflows even a double.
        for (const double huge : {1e30, 1e150, 1e300}) {
            text.GetTransform().GetScale().constant = {huge, huge};
            text.GetTransform().GetPosition().constant = {-huge, huge};
            RenderAt(0);
        }
    }
}

// A composition that is shown at another speed looks as if it had been made for that speed. It isn't changed itself.
TEST_F(Render, NestedCompositionsAtAnySpeed) {
    const platform::App app("render_tests");
    for (const double speed : {2.0, 0.3, -1.0, -2.0}) {
        const auto project = MakeReferenceProject();
        MVSourceComposition& clock = *project->compositions.back();
        MVSourceComposition outer("Снаружи", {16, 9}, 10000);
        auto& shown = outer.AppendChild(std::make_unique<MVObjectComposition>(&clock));
        shown.ChangeSpeed(speed);
        // The copy has its own contents stretched to the speed and is then shown at normal speed,
        // as the picture to compare with. The object in outer shows the unchanged clock instead.
        MVSourceComposition retimed(clock, MVCopy::Exact);
        retimed.ScaleSpeed(speed);
        MVSourceComposition expected("Ожидаемое", {16, 9}, 10000);
        expected.AppendChild(std::make_unique<MVObjectComposition>(&retimed)).duration = shown.duration;
        const std::string before = Written(*project);
        for (const int64_t time : {0, 333, 700, 1000, 1500, 1900}) {
            const MVMatrix view = GetUnitsToPixels({160, 90}, outer.GetAspect());
            LImageBuffer frames[2];
            ASSERT_TRUE(render.RenderFrame(task, outer, time, view, {160, 90}, frames[0]));
            // Backwards, a frame shows what the forward one showed at its start, so the time is
            // moved by one frame: 33 ms at speed -1, and 16.5, rounded to 17, at speed -2.
            const int64_t shownTime =
                speed < 0 ? std::llround(time - 33 / speed) : time;  // how the frame began forwards
            ASSERT_TRUE(render.RenderFrame(task, expected, shownTime, view, {160, 90}, frames[1]));
            int64_t sum = 0;
            for (int y = 0; y < 90; ++y) {
                for (int x = 0; x < 160 * 4; ++x) sum += std::abs(frames[0].Row(y)[x] - frames[1].Row(y)[x]);
            }
            // Allows for rounding: 2000 spread over 160 x 90 x 4 = 57,600 channel values.
            EXPECT_LT(sum, 2000) << speed << " at " << time;
        }
        // Showing the clock at another speed, and scaling the copy, must leave the project as it
        // was written before.
        EXPECT_TRUE(Written(*project) == before) << speed;
    }
}

TEST_F(Render, CutCompositionsShowTheirOwnFrames) {
    MVSourceComposition inner("Внутри");
    MVKeyedValue<MVColor>& color = AddRectangle(inner, kRed, 2, 2).GetFillColor();
    const auto timeOf = [](int64_t frame) { return TimeOfFrame(frame, 30); };
    // Each frame gets a key, blue for even and red for odd ones, so being off by one frame shows
    // the opposite colour and being between two keys shows a mixture.
    for (int64_t i = 0; i < 60; ++i) color.SetKeyAtTime(i % 2 ? kRed : kBlue, static_cast<double>(timeOf(i)));
    MVObject& shown = composition.InsertChild(0, inner.CreateObject());
    for (const double speed : {1, 3}) {
        shown.speed = speed;
        for (int64_t cut = 0; cut < 4; ++cut) {
            for (int64_t start = 0; start < 4; ++start) {
                shown.inPoint = timeOf(cut);
                // Puts the cut object at frame start, since it appears at origin + inPoint. Frames
                // don't begin at whole milliseconds, so these differences can be a millisecond off
                // and must still lead to the right frame.
                shown.origin = timeOf(start) - shown.inPoint;
                for (int64_t i = 0; i < 9; ++i) {
                    // Speed 3 skips frames, but 3 x i is odd exactly when i is, so the same
                    // formula holds for both speeds.
                    EXPECT_EQ(Pixel(80, 45, timeOf(start + i)), (cut + i) % 2 ? 0xFFFF0000 : 0xFF0000FF)
                        << "frame " << i << ", cut at " << cut << " and put at " << start << ", speed " << speed;
                }
            }
        }
    }
}

TEST_F(Render, NestedObjectsEndInTime) {
    MVSourceComposition inner("Внутри", {16, 9}, 2000);
    // The rectangle ends halfway through its composition, which itself goes on to 2000. At 1000 it
    // must already be gone.
    AddRectangle(inner, kRed, 2, 2).duration = 1000;
    composition.InsertChild(0, inner.CreateObject());
    EXPECT_EQ(Pixel(80, 45, 966), 0xFFFF0000);
    EXPECT_NE(Pixel(80, 45, 1000), 0xFFFF0000) << "the next scene may begin here";
}

TEST_F(Render, BackwardsACompositionShowsTheSameFrames) {
    MVSourceComposition inner("Внутри", {16, 9}, 1000);
    MVKeyedValue<MVColor>& color = AddRectangle(inner, kRed, 2, 2).GetFillColor();
    for (int i = 0; i < 30; ++i) color.SetKeyAtTime(i % 2 ? kRed : kBlue, static_cast<double>(TimeOfFrame(i, 30)));
    composition.InsertChild(0, inner.CreateObject()).ChangeSpeed(-1);
    // The outer frame 29 - i has to show the inner frame i. A shift by one frame would swap the
    // two colours everywhere.
    for (int i = 0; i < 30; ++i)
        EXPECT_EQ(Pixel(80, 45, TimeOfFrame(29 - i, 30)), i % 2 ? 0xFFFF0000 : 0xFF0000FF) << i;
}

TEST_F(Render, TextsOfReversedCompositionsComeInTime) {
    const platform::App app("render_tests");
    MVSourceComposition inner("Внутри", {16, 9}, 2000);
    auto& text = inner.AppendChild(std::make_unique<MVObjectText>("", MVPoint{-0.8, -0.1}));
    text.GetFillColor().constant = kWhite;
    text.GetText().AddKeyAtTime(0).value.SetText("НННН");
    // The inner text vanishes at 1000. Backwards, the first half is therefore empty, and the
    // letters come at 1000 of the outer time.
    text.GetText().AddKeyAtTime(1000).value.SetText("");
    composition.AppendChild(inner.CreateObject()).ChangeSpeed(-1);
    for (const int64_t time : {966, 1000}) {
        RenderAt(time);
        // The frame counts as empty if all of its 160 x 90 pixels are black.
        const bool isEmpty = std::ranges::count(Pixels(frame), 0xFF000000) == 160 * 90;
        EXPECT_EQ(isEmpty, time < 1000) << time;
    }
}

TEST_F(Render, FastCompositionsLastToTheirEnd) {
    MVSourceComposition inner("Внутри", {16, 9}, 10'000);
    AddRectangle(inner, kRed, 2, 2).duration = 10'000;
    // The last one of 1429 milliseconds begins after the inner objects have ended.
    for (const double speed : {7.0, -7.0}) {
        MVObject& shown = composition.AppendChild(inner.CreateObject());
        shown.ChangeSpeed(speed);
        // At speed 7, the time 1429 corresponds to 10,003 of an inner composition that lasts
        // 10,000. The rectangle still has to be seen there instead of a black frame at the end.
        EXPECT_EQ(Pixel(80, 45, 1429), 0xFFFF0000) << speed;
        composition.DeleteObject(shown);
    }
}
