/*
 * Compares the ways of painting with each other and checks what a drawing keeps before it is
 * painted. The first tests render the reference project through MVManagerRender with different
 * painters and add up the channel differences per frame, or feed MVCanvasPainter with fake
 * painters and a fake clock. The Drawing tests build an MVDrawing by hand, ask it what it hides or
 * which steps are left, and paint it with MVPainterBitmap to measure sharpness and colours.
 */
#include "render/painter.h"

#include <cmath>
#include <cstdlib>
#include <numbers>
#include <random>
#include <set>

#include <gtest/gtest.h>

#include "corelib/settings/settings.h"
#include "platform/loop.h"
#include "render/canvas_painter.h"
#include "render/manager_render.h"
#include "tests/project/full_composition.h"

namespace {

LPlainTaskContext task;

// Returns the largest difference in any channel.
int Difference(uint32_t a, uint32_t b) {
    int most = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        // The shift binds tighter than the mask, so this takes one byte of each pixel. The casts
        // to int allow a negative difference: 0x10 against 0x30 gives 32.
        most = std::max(most, std::abs(static_cast<int>(a >> shift & 255) - static_cast<int>(b >> shift & 255)));
    }
    return most;
}

}  // namespace

TEST(Painters, Agree) {
    if (!IsOpenGLAvailable()) GTEST_SKIP() << "no OpenGL here";
    const platform::App app("render_tests");
    WriteSetting("Settings", "InterpolationModePreview", "1");
    const auto project = MakeReferenceProject();
    MVManagerRender bitmap, openGL(std::make_unique<MVPainterOpenGL>());
    constexpr LSize size = {640, 360};
    const MVMatrix view = GetUnitsToPixels(size, 16.0 / 9);
    for (const auto& composition : project->compositions) {
        for (MVObject& object : composition->Objects()) {
            // Objects with this mode get mode 0 before either painter runs, so both painters draw
            // the same changed project and the mode itself isn't compared.
            if (object.blendMode == static_cast<int32_t>(LBlendMode::DancingDissolve)) object.blendMode = 0;
        }
    }
    for (const auto& composition : project->compositions) {
        LImageBuffer frames[2];
        ASSERT_TRUE(bitmap.RenderFrame(task, *composition, 1000, view, size, frames[0]));
        ASSERT_TRUE(openGL.RenderFrame(task, *composition, 1000, view, size, frames[1]));
        int sum = 0, large = 0;
        for (int y = 0; y < size.height; ++y) {
            for (int x = 0; x < size.width; ++x) {
                const int d = Difference(frames[0].Row<uint32_t>(y)[x], frames[1].Row<uint32_t>(y)[x]);
                sum += d;
                large += d > 48;
            }
        }
        // The limit is 640 x 360 / 5 = 46,080, an average difference of 0.2 per pixel. Few pixels
        // may differ strongly, so these are counted apart from the sum.
        EXPECT_LT(sum, size.width * size.height / 5) << composition->name;
        EXPECT_LT(large, 30) << composition->name << ": edges of turned photos";
    }
}

TEST(Painters, TheCanvasTakesTheFasterOne) {
    // Static because a local struct can't use automatic variables of the function, and because the
    // clock lambda captures nothing. Time moves only while a fake painter paints, so the
    // measurements don't depend on the machine.
    static double now = 0;
    struct Painter : MVPainter {
        Painter(int& painted, double time) : frames(painted), milliseconds(time) {}
        bool Paint(const MVDrawing&, LImageBuffer&) override {
            ++frames;
            now += milliseconds;
            return true;
        }
        int& frames;
        const double milliseconds;
    };
    // Bitmaps take 2 ms per frame. In mode 2 the card gets nothing. In mode 3 a card with 1 ms
    // gets nearly all frames, but fewer than 300, as the bitmaps must be tried as well; a card
    // with 6 ms still gets between 3 and 20.
    const struct {
        int mode;
        double timeOfCard;
        int least, most;  // frames by the card, of 300
    } cases[] = {{2, 1, 0, 0}, {3, 1, 250, 299}, {3, 6, 3, 20}};
    for (const auto& c : cases) {
        WriteSettingNumber("Settings", "RenderMode", c.mode);
        int byBitmaps = 0, byCard = 0;
        MVCanvasPainter painter(std::make_unique<Painter>(byBitmaps, 2),
                                std::make_unique<Painter>(byCard, c.timeOfCard), [] { return now; });
        LImageBuffer frame;
        for (int i = 0; i < 300; ++i) EXPECT_TRUE(painter.Paint(MVDrawing({4, 4}), frame));
        EXPECT_GE(byCard, c.least) << c.timeOfCard;
        EXPECT_LE(byCard, c.most) << c.timeOfCard;
        // Each frame must be painted once: trying the other painter may not cost a second painting
        // of the same frame.
        EXPECT_EQ(byBitmaps + byCard, 300);
    }
    // Leaves mode 2 behind instead of the 3 from the last case, as the setting outlives the
    // painters.
    WriteSettingNumber("Settings", "RenderMode", 2);
}

// The canvas renders each frame on a new thread.
TEST(Painters, TheCanvasMayChangeTheWay) {
    if (!IsOpenGLAvailable()) GTEST_SKIP() << "no OpenGL here";
    const platform::App app("render_tests");
    WriteSettingNumber("Settings", "RenderMode", 3);
    const auto project = MakeReferenceProject();
    const MVSourceComposition& composition = *project->compositions[0];
    constexpr LSize size = {320, 180};
    const MVMatrix view = GetUnitsToPixels(size, 16.0 / 9);
    MVManagerRender canvas(std::make_unique<MVCanvasPainter>()), film;
    LImageBuffer expected;
    // The picture to compare with comes from a render with its default painter, drawn once on this
    // thread.
    ASSERT_TRUE(film.RenderFrame(task, composition, 500, view, size, expected));
    for (int i = 0; i < 60; ++i) {
        const auto frame = std::make_shared<LImageBuffer>();
        // The job is begun here, run on the new thread and ended here again. EndFrame may only
        // follow once the thread has finished, hence the wait and the stop before it.
        const auto job = canvas.BeginFrame(composition, 500, view, size, frame);
        LThread thread;
        ASSERT_TRUE(thread.StartThread([&](LTaskContext& context) { job->Run(context); }));
        thread.Finished().Wait();
        thread.StopAndWait();
        ASSERT_TRUE(canvas.EndFrame(*job));
        int64_t difference = 0;
        for (int y = 0; y < size.height; ++y)
            for (int x = 0; x < size.width; ++x)
                difference += Difference(frame->Row<uint32_t>(y)[x], expected.Row<uint32_t>(y)[x]);
        EXPECT_LT(difference, size.width * size.height / 5) << i;
    }
    WriteSettingNumber("Settings", "RenderMode", 2);
}

// Hidden steps are removed from the drawing.
TEST(Drawing, LeavesOutWhatIsHidden) {
    MVDrawing drawing({100, 50});
    const auto fill = [](MVDrawing& target, const MVMatrix& place, const platform::Rect& area, float alpha = 1) {
        platform::Path path;
        path.addRect(area);
        target.AddFill(place, path, platform::Brush::solid({1, 0, 0, alpha}), true);
    };
    // Reaches from x = -30 to -10 and so leaves no step in the drawing.
    fill(drawing, {}, {-30, 0, 20, 10});
    EXPECT_TRUE(drawing.IsEmpty()) << "outside";
    fill(drawing, {}, {0.003, 0, 99.994, 50});
    EXPECT_FALSE(drawing.Hides(drawing.GetArea())) << "what is under it shines through at the edges, if only a little";
    // Scaled by ten, this covers 9.5 x 10 = 95 of the 100 pixels in width. The half-transparent
    // fill after it spans the whole drawing, but must not count as hiding anything.
    fill(drawing, {.a = 10, .d = 10}, {0, 0, 9.5, 5});
    fill(drawing, {}, {0, 0, 100, 50}, 0.5f);
    EXPECT_TRUE(drawing.Hides({10, 0, 95, 50}));
    EXPECT_FALSE(drawing.Hides(drawing.GetArea()));
    fill(drawing, {.a = 0.9, .b = 0.1, .c = -0.1, .d = 0.9}, {-500, -500, 1000, 1000});
    EXPECT_FALSE(drawing.Hides(drawing.GetArea())) << "turned ones aren't looked at that closely";

    const auto photo = std::make_shared<LImageBuffer>(PixelBGRA32, 10, 5, LAlpha::Premultiplied);
    // The image is flipped: its row 0 lands at y = 50 and its lower edge at 50 - 5 x 10 = 0. With
    // 10 x 10 = 100 in width it covers the drawing exactly, although the matrix has a negative
    // scale.
    drawing.AddImage({.a = 10, .d = -10, .ty = 50}, {.pixels = photo, .isOpaque = true});
    EXPECT_TRUE(drawing.Hides(drawing.GetArea()));

    // A group without an effect is replaced by its content, and a clip that doesn't cut anything off is removed.
    MVDrawing::Group group = {.content = std::make_unique<MVDrawing>(drawing.GetSize()), .inside = {0, 0, 1, 1}};
    fill(*group.content, {}, {10, 10, 10, 10});
    MVDrawing outer(drawing.GetSize());
    // The matrix places the clip, which becomes 20 x 20 pixels and contains the fill from 10 to
    // 20. If it scaled the content too, the fill would start at 200, outside the drawing, and no
    // step would be left.
    outer.AddGroup({.a = 20, .d = 20}, std::move(group));
    ASSERT_EQ(outer.GetSteps().size(), 1u);
    EXPECT_TRUE(std::holds_alternative<MVDrawing::FillRef>(outer.GetSteps()[0].what));
}

// While a photo slowly shrinks, its finest details stay about as clear in each frame.
TEST(Drawing, ShrinkingPhotosStayEvenlySharp) {
    constexpr int kSide = 800;
    LImageBuffer photo(PixelBGRA32, kSide, kSide);
    std::mt19937 random(1);
    for (int size = 8; size > 0; size /= 2) {  // details of all sizes, the finest ones with the least contrast
        for (int y = 0; y < kSide; y += size)
            for (int x = 0; x < kSide; x += size) {
                // The greys stay below 128, 64, 32 and 16 for the four sizes, so their sum is at
                // most 127 + 63 + 31 + 15 = 236 and no channel runs over into the next.
                const uint32_t grey = random() % (16u * static_cast<uint32_t>(size)) * 0x010101;
                for (int i = 0; i < size * size; ++i) {
                    uint32_t& pixel = photo.Row<uint32_t>(y + i / size)[x + i % size];
                    pixel = 0xFF000000 | ((size == 8 ? 0 : pixel) + grey);
                }
            }
    }
    const MVCachedImage cached(std::move(photo));
    const auto sharpness = [&](double scale) {
        MVDrawing drawing({200, 200});
        MVMatrix place{.a = scale, .d = scale, .tx = 0.3, .ty = 0.6};
        const MVDrawing::Image seen = cached.GetFor(place, 1, true);
        drawing.AddImage(place, seen);
        LImageBuffer frame;
        EXPECT_TRUE(MVPainterBitmap().Paint(drawing, frame));
        double sum = 0;
        for (int y = 20; y < 180; ++y) {
            const uint8_t* const row = frame.Row(y);
            // Adds up the squared second differences along the row, which are large where
            // neighbouring pixels alternate. One channel is enough, as the photo is grey, and the
            // margin of 20 pixels keeps the edges out.
            for (int x = 20; x < 180; ++x) sum += std::pow(row[4 * x - 4] - 2 * row[4 * x] + row[4 * x + 4], 2);
        }
        return std::sqrt(sum);
    };
    // Goes down in steps of one percent. Even the smallest photo, about 800 x 0.257 = 206 pixels
    // wide, still covers the drawing of 200, so a change in sharpness can't come from uncovered
    // pixels.
    for (double scale = 0.7; scale > 0.26; scale *= 0.99) {
        const double now = sharpness(scale), next = sharpness(scale * 0.99);
        EXPECT_LT(std::max(now, next) / std::min(now, next), 1.4) << scale;
    }
}

// A film would otherwise show other edges after its project was opened again.
TEST(Drawing, PhotosDontDependOnEarlierSizes) {
    const LImageFormat format(PixelBGRA32, 200, 200);
    const MVCachedImage whole{LImageBuffer(format)};
    MVCachedImage kept{LImageBuffer(format)};
    // 75 is 200 x 0.375, the very size that is asked for below. Turning changes cos and sin, so
    // the computed scale falls a tiny bit above or below 0.375, and neither may lead to another
    // width.
    kept.KeepFor({75, 75});
    for (int degrees = 0; degrees < 90; ++degrees) {  // the rounding error of the scale changes
        const double turn = degrees * std::numbers::pi / 180, x = 0.375 * std::cos(turn), y = 0.375 * std::sin(turn);
        const auto widthOf = [&](const MVCachedImage& photo) {
            MVMatrix place{.a = x, .b = y, .c = -y, .d = x};
            return photo.GetFor(place, 1, true).pixels->GetWidth();
        };
        EXPECT_EQ(widthOf(whole), widthOf(kept)) << degrees;
    }
}

TEST(Drawing, SmoothsEnlargedImagesIfWanted) {
    LImageBuffer image(LImageFormat(PixelBGRA32, 2, 1));
    image.Row<uint32_t>(0)[0] = 0xFFFF0000;
    image.Row<uint32_t>(0)[1] = 0xFF0000FF;
    const MVCachedImage cached(std::move(image));
    const auto countColors = [&](double scale, bool smooth) {
        MVDrawing drawing({40, 20});
        MVMatrix place{.a = scale, .d = scale};
        const MVDrawing::Image seen = cached.GetFor(place, 1, smooth);
        drawing.AddImage(place, seen);
        LImageBuffer frame;
        EXPECT_TRUE(MVPainterBitmap().Paint(drawing, frame));
        const uint32_t* const row = frame.Row<uint32_t>(0);
        // Counts different colours among the 2 x 20 = 40 pixels that the image covers. Unsmoothed
        // there are just the two original ones; smoothing adds mixtures between them.
        return std::set<uint32_t>(row, row + static_cast<int>(2 * scale)).size();
    };
    EXPECT_EQ(countColors(20, false), 2u);
    EXPECT_GT(countColors(20, true), 10u);
}
