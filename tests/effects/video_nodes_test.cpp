/*
 * These tests run effects over small still images and compare the resulting pixels, either with
 * exact numbers or with another way to the same picture. An image becomes a source,
 * CreateVideoNode wraps it together with an effect's parameters, and the node is sought and read
 * under a task that may stop the work. Apply does all this in one call and returns the pixels as
 * BGRA, or an empty list when no frame comes. The test image uses a fixed random seed, so two
 * calls with the same size give equal pixels and expected values can be built separately. Some
 * results depend on OpenGL, and the tests that need it ask IsOpenGLAvailable first.
 */
#include "effects/nodes/video_nodes.h"

#include <cmath>
#include <limits>
#include <random>

#include <gtest/gtest.h>

#include "corelib/threads/thread.h"
#include "effects/nodes/view_nodes.h"
#include "imagecodecs/codecs.h"
#include "imaging/kernels/xor_shift.h"

namespace {

// Shared by the tests that let a frame run to its end; those that interrupt the work bring their
// own context.
LPlainTaskContext task;

std::vector<MVEffectId> VideoEffects() {
    std::vector<MVEffectId> ids;
    for (int id = 0; id < kVideoEffectNumbers; ++id) {
        // An id without parameters gives null and is left out, so Params may be called with the
        // rest without a check.
        if (CreateEffectParams(id)) ids.push_back(static_cast<MVEffectId>(id));
    }
    return ids;
}

// The id must be one for which CreateEffectParams returns an object, since the pointer is used
// unchecked. An empty text leaves the default values.
std::unique_ptr<MVEffectParams> Params(int id, std::string_view text = {}) {
    auto params = CreateEffectParams(id);
    if (!text.empty()) params->ParseText(text);
    return params;
}

// An asymmetric image of many colours, translucent on the right.
LImageBuffer MakeTestImage(int width, int height, LPixelType type = PixelBGRA32) {
    LImageBuffer image(PixelBGRA32, width, height), converted(type, width, height);
    std::mt19937 random(3);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // In an image 96 wide, x = 64 is still opaque (192 > 192 is false) and x = 65 has
            // alpha 100. Images up to 3 pixels wide are opaque throughout.
            const uint32_t alpha = x * 3 > width * 2 ? 100 : 255;
            // Red grows with x and green with y, so a flip or a turn shows. Blue is noise from 0
            // to 63, which gives neighbours different colours.
            image.Row<uint32_t>(y)[x] = alpha << 24 | static_cast<uint32_t>(x * 255 / width) << 16 |
                                        static_cast<uint32_t>(y * 255 / height) << 8 | (random() & 63);
        }
    if (type == PixelBGRA32) return image;
    EXPECT_TRUE(converted.ConvertFrom(image));
    return converted;
}

// The rows follow each other without gaps, so pixel (x, y) is at y * width + x. The tests index
// results in this way. The image must have 32 bits per pixel.
std::vector<uint32_t> PixelsOf(const LImageBuffer& image) {
    std::vector<uint32_t> pixels;
    for (int y = 0; y < image.GetHeight(); ++y)
        pixels.insert(pixels.end(), image.Row<uint32_t>(y), image.Row<uint32_t>(y) + image.GetWidth());
    return pixels;
}

// The pixels of the result; empty if there is no image.
std::vector<uint32_t> Apply(LTaskContext& context, LMediaSourceRef source, std::unique_ptr<MVEffectParams> params,
                            int64_t time = 0) {
    const LMediaSourceRef node = CreateVideoNode(std::move(source), std::move(params));
    LVideoFrame frame;
    // A failed seek or read returns before the expectations below, so the caller decides whether
    // an empty result is an error.
    if (!node->Seek(time) || !node->ReadFrame(context, frame, kNoTimeout)) return {};
    EXPECT_EQ(frame.time, time);
    // Nodes may deliver other pixel types; after the conversion results can be compared with
    // PixelsOf.
    LImageBuffer colors(PixelBGRA32, frame.image.GetWidth(), frame.image.GetHeight());
    EXPECT_TRUE(colors.ConvertFrom(frame.image));
    return PixelsOf(colors);
}

// Takes the image as rows of pixels and applies the effect at time 0. There must be at least one
// row, and all must be as long as the first, which sets the width.
std::vector<uint32_t> Apply(const std::vector<std::vector<uint32_t>>& rows, int id, std::string_view text) {
    LImageBuffer image(PixelBGRA32, static_cast<int>(rows[0].size()), static_cast<int>(rows.size()));
    for (size_t y = 0; y < rows.size(); ++y) std::ranges::copy(rows[y], image.Row<uint32_t>(static_cast<int>(y)));
    return Apply(task, MakeStillImageSource(std::move(image)), Params(id, text));
}

// Stops the work when it asks for the n-th time.
class StoppingTask : public LPlainTaskContext {
public:
    explicit StoppingTask(int questions) : left_(questions) {}
    // With 2 questions, the first two calls return false and the third returns true. The count
    // keeps falling, so later calls return true as well.
    bool ShouldStop() override { return left_-- <= 0; }
    void SetProgress(double) override { ADD_FAILURE() << "a frame has no progress of its own"; }

private:
    int left_;
};

}  // namespace

TEST(VideoNodes, EveryEffectChangesTheImage) {
    RegisterImageCodecs();
    const std::vector<uint32_t> before = PixelsOf(MakeTestImage(96, 64));
    const LMediaSourceRef source = MakeStillImageSource(MakeTestImage(96, 64));
    for (const MVEffectId id : VideoEffects()) {
        auto params = Params(id);
        // For these the node is the source itself. The loop must go on here, because the pixels
        // would equal those before and fail the comparison below.
        if (id == EffectMotion || id == EffectScale || id == EffectPosition) {
            EXPECT_EQ(CreateVideoNode(source, std::move(params)), source) << "the renderer places the object";
            continue;
        }
        // With their default values these effects change nothing.
        if (id == EffectCrop || id == EffectZoom) params->GetField("x1").constant = 50;
        if (id == EffectRotate) params->GetField("z").constant = 30;
        if (id == EffectFlip) params->GetField("horzflip").constant = 1;
        if (id == EffectColorCurves) params->ParseText("rgbcount=2&rgbx0=0&rgby0=99&rgbx1=255&rgby1=120");
        if (id == EffectShadow) params->GetField("distance").constant = 0.1;
        const std::vector<uint32_t> after = Apply(task, source, std::move(params), 700);
        // An empty result also differs from the image before, so the next expectation alone would
        // accept a frame that was never made.
        EXPECT_FALSE(after.empty()) << GetEffectName(id);
        EXPECT_NE(after, before) << GetEffectName(id);
    }
    EXPECT_EQ(CreateVideoNode(source, Params(EffectEcho)), source) << "a sound";
}

// Else web pages would show black where there is nothing.
TEST(VideoNodes, TheTableTellsWhatAddsTransparency) {
    RegisterImageCodecs();
    LImageBuffer opaque = MakeTestImage(60, 40);
    // Alpha is set to 255 everywhere, so any lower alpha in a result comes from the effect.
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 60; ++x) opaque.Row<uint32_t>(y)[x] |= 0xFF000000;
    const LMediaSourceRef source = MakeStillImageSource(std::move(opaque));
    for (const MVEffectId id : VideoEffects()) {
        if (!IsKnownEffectId(id) || HasEffectTrait(id, MVEffectType::AddsTransparency)) continue;
        // The pointer to member picks one end of the range: the first pass sets every field that
        // can have keys to its minimum, the second to its maximum.
        for (double MVEffectField::Range::*end : {&MVEffectField::Range::minimum, &MVEffectField::Range::maximum}) {
            auto params = Params(id);
            for (MVEffectParamNumber& field : params->fields) {
                if (field.Type().HasKeys()) field.constant = field.Type().range.*end;
            }
            const std::vector<uint32_t> after = Apply(task, source, std::move(params), 700);
            EXPECT_TRUE(std::ranges::all_of(after, [](uint32_t pixel) { return pixel >> 24 == 255; }))
                << GetEffectName(id) << " needs the trait AddsTransparency";
        }
    }
}

TEST(VideoNodes, KnownPixels) {
    const uint32_t a = 0xFF0A64C8, b = 0xFF102030, c = 0xFFFFFFFF, d = 0xFF000000, e = 0xFF00FF00;
    // A field's value is itself a small text inside the text, so its equals sign is written as
    // %3D: "w=value%3D0.2" gives the field w the text "value=0.2". The pixels after are listed row
    // by row in one list.
    const struct {
        int id;
        const char* text;
        std::vector<std::vector<uint32_t>> before;
        std::vector<uint32_t> after;
    } cases[] = {
        {EffectExposure, "value=0", {{a, c}}, {a, c}},
        {EffectOpacity, "value=50", {{a, 0x640A64C8}}, {0x800A64C8, 0x320A64C8}},
        {EffectOpacity, "value=100", {{a, 0x640A64C8}}, {a, 0x640A64C8}},
        {EffectOpacity, "value=0", {{a}}, {0x000A64C8}},
        {EffectFadeIn, "fadeduration=1000", {{a}}, {0}},
        {EffectFadeIn, "fadeduration=-5", {{a}}, {a}},
        {EffectAutoLevels, "value=0", {{a, b}}, {a, b}},
        {EffectColorStretch, "value=1", {{c}}, {0xFFFEFEFE}},
        {EffectMirror, "enabled=value%3D1&mirrordirection=0", {{a, b, c, d, e}}, {a, b, c, c, b}},
        {EffectMirror, "enabled=value%3D1&mirrordirection=1", {{a, b, c, d}}, {d, c, c, d}},
        {EffectMirror, "enabled=value%3D1&mirrordirection=2", {{a}, {b}, {c}}, {a, b, a}},
        {EffectMirror, "enabled=value%3D1&mirrordirection=3", {{a}, {b}, {c}, {d}}, {d, c, c, d}},
        {EffectMirror, "enabled=value%3D0&mirrordirection=3", {{a}, {b}}, {a, b}},
        {EffectFlip, "horzflip=value%3D1&vertflip=value%3D1", {{a, b}, {c, d}}, {d, c, b, a}},
        {EffectFlip, "vertflip=value%3D1", {{a, b}, {c, d}}, {c, d, a, b}},
        {EffectBorder,
         "w=value%3D0.2&r=value%3D255&g=value%3D255&b=value%3D255",
         {{a, a, a, a, a}, {a, a, a, a, a}, {a, b, d, b, a}, {a, a, a, a, a}, {a, a, a, a, a}},
         {c, c, c, c, c, c, a, a, a, c, c, b, d, b, c, c, a, a, a, c, c, c, c, c, c}},
        // In files, colours may lose some millionths.
        {EffectSpotlight, "ra=value%3D0&r=value%3D254.999999&g=value%3D255&b=value%3D255", {{a, a, a}}, {c, a, c}},
        {EffectSpotlight, "o=value%3D0", {{a, a, a}}, {a, a, a}},
        {EffectColorCurves, "", {{a, b}}, {a, b}},
        {EffectColorCurves, "redcount=2&redx0=0&redy0=255&redx1=255&redy1=0", {{a, c}}, {0xFFF564C8, 0xFF00FFFF}},
        {EffectRipple, "enabled=value%3D1&intensity=value%3D100", {{a, b}}, {a, b}},
        {EffectWaves, "enabled=value%3D1&verticalwaveamplitude=value%3D0", {{a, b}, {c, d}}, {a, b, c, d}},
        {EffectShadow, "distance=value%3D1&angle=value%3D0", {{a, b}}, {a, b}},
        {EffectGlow, "value=100", {{0xFF101010, 0xFF050505}}, {0xFF101010, 0xFF050505}},
    };
    // Opacity 50 halves alpha alone: 255 becomes 128 (0x80) and 100 becomes 50 (0x32). A border of
    // 0.2 on 5 pixels is 1 pixel wide. The falling red curve turns 10 into 245 (0xF5). Mirroring 5
    // columns in direction 0 shows column 2 again at 3 and column 1 at 4, while 3 rows in
    // direction 2 turn about the middle row, which appears once.
    for (const auto& [id, text, before, after] : cases) {
        const auto actual = Apply(before, id, text);
        EXPECT_EQ(actual, after) << GetEffectName(id) << ' ' << text << std::hex << ' '
                                 << (actual.empty() ? 0 : actual[0]);
    }
    const auto fadingIn = Apply(task, MakeStillImageSource(MakeTestImage(3, 1)), Params(EffectFadeIn), 250);
    // A quarter of 255 is 63.75, rounded to 64, as in a linear fade that lasts 1000 and is seen at
    // 250.
    EXPECT_EQ(fadingIn[0] >> 24, 64u);
}

TEST(VideoNodes, ShadowFallsBehindTheText) {
    std::vector<std::vector<uint32_t>> rows(20, std::vector<uint32_t>(40));
    // The block covers x and y from 5 to 14 in half-transparent red; all else is fully
    // transparent.
    for (int y = 5; y < 15; ++y) std::fill_n(rows[y].begin() + 5, 10, 0x80FF0000);
    const auto after = Apply(rows, EffectShadow,
                             "angle=value%3D0&distance=value%3D0.25&blurriness=value%3D0&opacity=value%3D0.5"
                             "&r=value%3D0&g=value%3D0&b=value%3D255");
    // The shadow lies 0.25 * 40 = 10 pixels to the right, at x from 15 to 24. So x = 7 has only
    // the block, x = 20 only the shadow with half of the block's alpha (0x80 to 0x40), and x = 35
    // neither.
    EXPECT_EQ(after[10 * 40 + 7], 0x80FF0000) << "no dark seam where nothing lies below";
    EXPECT_EQ(after[10 * 40 + 20], 0x400000FF);
    EXPECT_EQ(after[10 * 40 + 35], 0u);
}

TEST(VideoNodes, WhatIsTransparentHasNoColor) {
    std::vector<std::vector<uint32_t>> rows(60, std::vector<uint32_t>(60));
    // Rows 25 to 29 are orange and rows 30 to 34 white, at x from 20 to 39. Both colours have red
    // 255, which the glow is checked for below.
    for (int y = 25; y < 35; ++y) std::fill_n(rows[y].begin() + 20, 20, y < 30 ? 0xFFFF8000 : 0xFFFFFFFF);
    const auto painted = Apply(rows, EffectOilPainting, "value=21");
    // Transparent pixels are stored as black. If they counted when the most frequent colour is
    // sought, this orange pixel would turn black.
    EXPECT_NE(painted[26 * 60 + 30], 0xFF000000) << "the transparent pixels are more than all others";
    const auto glowing = Apply(rows, EffectGlow, "value=100");
    // This pixel lies three rows above the block and was transparent, so its alpha and colour come
    // from the glow alone.
    const uint32_t halo = glowing[22 * 60 + 30];
    EXPECT_GT(halo >> 24, 3u);
    EXPECT_GT(halo >> 16 & 255, 200u) << "light, not a shadow";
}

// Each case is made with and without OpenGL, and the two pictures may differ only slightly. The
// second crop has x1 above x2 and no height, and the last zoom is a tenth of a pixel wide.
TEST(VideoNodes, CropAndZoomAreTheSameByEitherWay) {
    const struct {
        int id;
        const char* text;
        LSize size;
    } cases[] = {
        {EffectCrop, "x1=value%3D10&x2=value%3D90&y1=value%3D0&y2=value%3D50", {100, 60}},
        {EffectCrop, "x1=value%3D90&x2=value%3D10&y1=value%3D50&y2=value%3D50", {100, 60}},
        {EffectZoom, "x1=value%3D0&x2=value%3D50&y1=value%3D0&y2=value%3D100", {50, 60}},
        {EffectZoom, "x1=value%3D50&x2=value%3D100&y1=value%3D50&y2=value%3D100", {100, 60}},
        {EffectZoom, "x1=value%3D50&x2=value%3D50.1&y1=value%3D50&y2=value%3D100", {100, 60}},
    };
    for (const auto& [id, text, size] : cases) {
        LImageBuffer images[2];
        // The way without OpenGL comes first, so it is checked even where the other is not
        // available.
        for (const bool withOpenGL : {false, true}) {
            const auto node =
                MakeCropZoomNode(MakeStillImageSource(MakeTestImage(100, 60)), Params(id, text), withOpenGL);
            // The node must know its size before a frame is read. Zooming to the left half gives
            // 50 x 60, but a quarter with the shape of the whole image fills 100 x 60.
            EXPECT_EQ(node->GetFormat().GetSize(), size) << text;
            LVideoFrame frame;
            if (withOpenGL && !IsOpenGLAvailable()) {
                EXPECT_FALSE(node->ReadFrame(task, frame));
                // Leaves the whole test, not just this case, as there is no second picture to
                // compare.
                return;
            }
            ASSERT_TRUE(node->ReadFrame(task, frame)) << text;
            // The colour under a transparent pixel may differ between the two ways without being
            // seen. Multiplied by an alpha of 0, it becomes 0 in both.
            frame.image.Premultiply();
            images[withOpenGL] = std::move(frame.image);
        }
        // The loop below reads this many rows and bytes from both images, so a wrong size must end
        // the test here.
        ASSERT_EQ(images[0].GetSize(), size);
        ASSERT_EQ(images[1].GetSize(), size);
        int64_t difference = 0;
        for (int y = 0; y < size.height; ++y)
            for (int i = 0; i < size.width * 4; ++i) difference += std::abs(images[0].Row(y)[i] - images[1].Row(y)[i]);
        // The mean difference per byte must stay below 1 for a crop and below 6 for a zoom, which
        // scales the pixels. For 100 x 60 the sums must be below 24000 and 144000.
        EXPECT_LT(difference, size.width * size.height * 4 * (id == EffectCrop ? 1 : 6)) << text;
    }
}

TEST(VideoNodes, RotationTakesTheWayThatItIsTold) {
    if (!IsOpenGLAvailable()) GTEST_SKIP() << "nothing turns without OpenGL";
    const auto turned = [](const std::string& text) {
        return Apply(task, MakeStillImageSource(MakeTestImage(40, 30)), Params(EffectRotate, text), 50);
    };
    // Channels may differ by up to 8, and fewer than 20 of the 40 * 30 * 4 = 4800 may differ by
    // more, which leaves room for rounding and edges.
    const auto isSame = [](const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
        int different = 0;
        for (size_t i = 0; i < a.size(); ++i)
            for (int shift = 0; shift < 32; shift += 8)
                different +=
                    std::abs(static_cast<int>(a[i] >> shift & 255) - static_cast<int>(b[i] >> shift & 255)) > 8;
        return different < 20;
    };
    const auto plain = PixelsOf(MakeTestImage(40, 30));
    EXPECT_TRUE(isSame(turned("x=value%3D0"), plain));
    auto halfTurn = turned("z=value%3D180");
    // Half a turn moves pixel i to 1199 - i in the list of 40 * 30 pixels, so reversing the list
    // undoes it.
    std::ranges::reverse(halfTurn);
    EXPECT_TRUE(isSame(halfTurn, plain));

    // The shorter way from 350 to 10 degrees leads through 0.
    const std::string keys = "z=keys%3D2%26value0%3D350%26position0%3D0%26value1%3D10%26position1%3D100&zpath=";
    EXPECT_TRUE(isSame(turned(keys + "1"), plain));
    EXPECT_TRUE(isSame(turned(keys + "0"), turned("z=value%3D180")));
    EXPECT_TRUE(isSame(turned(keys + "2"), turned("z=value%3D180")));
}

TEST(VideoNodes, AnyValueOnAnyImage) {
    RegisterImageCodecs();
    constexpr double kNaN = std::numeric_limits<double>::quiet_NaN(), kHuge = 1e300;
    // A single pixel, one very long row, one column, and an image with an odd width.
    for (const LSize size : {LSize{1, 1}, {8000, 1}, {1, 300}, {33, 20}}) {
        const LMediaSourceRef source = MakeStillImageSource(MakeTestImage(size.width, size.height));
        for (const MVEffectId id : VideoEffects()) {
            for (const double value : {-kHuge, -1.0, 0.0, kHuge, kNaN}) {
                auto params = Params(id);
                for (MVEffectParamNumber& field : params->fields) {
                    const auto& range = field.Type().range;
                    // 0 and -1 stand for the ends of the field's range. The other values are set
                    // as they are; NaN equals neither and so passes through.
                    field.constant = value == 0 ? range.minimum : value == -1 ? range.maximum : value;
                }
                const std::string text =
                    std::string(GetEffectName(id)) + ' ' + std::to_string(value) + ' ' + std::to_string(size.width);
                // For a mirror, and for a rotation without OpenGL, a missing frame is accepted;
                // they are run only to see that they end.
                if (id != EffectMirror && (id != EffectRotate || IsOpenGLAvailable())) {
                    EXPECT_FALSE(Apply(task, source, std::move(params), 123456).empty()) << text;
                } else {
                    Apply(task, source, std::move(params), 123456);
                }
            }
        }
    }
}

TEST(VideoNodes, AnyPixelType) {
    RegisterImageCodecs();
    for (const LPixelType type : {PixelBGR24, PixelRGB565, PixelRGBA32, PixelYUV420P}) {
        for (const MVEffectId id : VideoEffects()) {
            const auto node = CreateVideoNode(MakeStillImageSource(MakeTestImage(32, 24, type)), Params(id));
            LVideoFrame frame;
            ASSERT_TRUE(node->ReadFrame(task, frame)) << GetEffectName(id) << ' ' << type;
            // Effects may change the pixel type, but the format that the node announces must match
            // the frame that it delivers.
            EXPECT_EQ(frame.image.GetType(), node->GetFormat().GetType()) << GetEffectName(id) << ' ' << type;
        }
    }
    // A node over a source that has failed must report the failure itself, before any frame is
    // read.
    const auto failed = CreateVideoNode(GetNullMediaSource(), Params(EffectSepia));
    EXPECT_TRUE(failed->IsFailed());
}

TEST(VideoNodes, StoppedInTheMiddleTheNextFrameIsWhole) {
    RegisterImageCodecs();
    const LMediaSourceRef source = MakeStillImageSource(MakeTestImage(300, 200));
    for (const MVEffectId id : VideoEffects()) {
        const auto whole = Apply(task, source, Params(id), 900);
        // The same node is stopped again and again, so whatever an interrupted frame leaves in it
        // meets the next read.
        const LMediaSourceRef node = CreateVideoNode(source, Params(id));
        for (const int questions : {0, 1, 2, 3, 5}) {
            StoppingTask stopping(questions);
            LVideoFrame frame;
            // Every attempt starts with a seek, so that it asks for the same time whatever the
            // last one left behind.
            node->Seek(900);
            if (node->ReadFrame(stopping, frame, kNoTimeout) && node != source) {
                // Success means that the task was asked no more often than it had patience for. So
                // an effect must ask at least twice per frame. Nodes that are the source itself
                // are exempt.
                EXPECT_GT(questions, 1) << GetEffectName(id);
            }
        }
        EXPECT_EQ(Apply(task, source, Params(id), 900), whole) << GetEffectName(id);
    }
}

// Another thread stops the work at a random moment, as edits do while a frame is made.
TEST(VideoNodes, StoppedByAnotherThread) {
    RegisterImageCodecs();
    const LMediaSourceRef source = MakeStillImageSource(MakeTestImage(800, 600));
    for (const MVEffectId id : VideoEffects()) {
        const LMediaSourceRef node = CreateVideoNode(source, Params(id));
        for (const int milliseconds : {3, 60}) {
            // The worker writes this by reference. It is declared before the thread and read only
            // after StopAndWait, when nothing writes it any more.
            bool isMade = false;
            LThread worker;
            worker.StartThread([&](LTaskContext& thread) {
                LVideoFrame frame;
                node->Seek(900);
                isMade = node->ReadFrame(thread, frame, kNoTimeout) && frame.image.HasPixels();
            });
            const bool hasEnded = worker.Finished().Wait(milliseconds);
            worker.StopAndWait();
            // If the thread ended within the wait, nobody had stopped it and the frame must be
            // there. If the wait ran out, either result is right.
            EXPECT_TRUE(isMade || !hasEnded || !IsOpenGLAvailable()) << GetEffectName(id);
        }
    }
}

TEST(VideoNodes, OldFilmFollowsFromTheTime) {
    const LMediaSourceRef source = MakeStillImageSource(MakeTestImage(200, 120));
    const auto first = Apply(task, source, Params(EffectOldFilm), 1000);
    // The frame at 1040 is made between the two at 1000, so a random state carried over from frame
    // to frame would show as a difference in the next line.
    EXPECT_NE(Apply(task, source, Params(EffectOldFilm), 1040), first);
    EXPECT_EQ(Apply(task, source, Params(EffectOldFilm), 1000), first);
    EXPECT_EQ(Apply(task, source, Params(EffectOldFilm, "enable=value%3D0"), 1000), PixelsOf(MakeTestImage(200, 120)));
}

TEST(XorShift, KnownNumbers) {
    LXorShift128 zeros(0, 0, 0, 0), one(1, 0, 0, 0);
    // From 1 the first step gives 1 ^ 1 << 11 = 2049, then 2049 ^ 2049 >> 8 = 2057. A xorshift
    // state of zeros would yield zeros for ever, so it has to give the same numbers as this one.
    EXPECT_EQ(zeros.Next(), 2057u);
    EXPECT_EQ(one.Next(), 2057u);
    EXPECT_EQ(zeros.Next(), one.Next());
}
