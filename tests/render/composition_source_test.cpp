/*
 * Checks a composition that is read like a film: how many frames it yields, what times and
 * pictures they carry, and how it ends, seeks, stops and fails. The tests build a small scene,
 * wrap it with CreateCompositionVideoSource and pull frames with ReadFrame until it returns false.
 * Reading moves the source forward and Seek sets its place, so the order of these calls matters in
 * each test. Pictures are judged by single pixels, where red is bare background and blue is a
 * shape.
 */
#include "render/composition_source.h"

#include <gtest/gtest.h>

#include "model/shape_object.h"
#include "tests/support/stopped_task.h"

namespace {

LPlainTaskContext task;

// Durations and times are in milliseconds. The red background reads as 0xFFFF0000 in BGRA pixels,
// so a spot that no shape covers is easy to tell from a blue one, 0xFF0000FF.
std::shared_ptr<MVSourceComposition> MakeComposition(int64_t duration) {
    auto composition = std::make_shared<MVSourceComposition>("Сцена", LAspectRatio{16, 9}, duration);
    composition->backgroundColor = {1, 0, 0};
    return composition;
}

LMediaSourceRef Video(int64_t duration, double frameRate, LPixelType type = PixelBGRA32) {
    return CreateCompositionVideoSource(MakeComposition(duration),
                                        LMediaVideoFormat(LImageFormat(type, 16, 16), frameRate));
}

}  // namespace

TEST(CompositionSource, FramesAndTheirTimes) {
    // Frame n starts at n * 1000 / rate, rounded down: at 30 per second the last of 300 frames
    // starts at 299 * 1000 / 30 = 9966. One extra millisecond, as in 10'001, must not add a frame.
    // A rate of 0 is expected to act like 30 per second, which gives 0, 33 and 66 within 100 ms.
    struct {
        int64_t duration;
        double frameRate;
        int64_t frames, last;
    } const videos[] = {{10'000, 30, 300, 9966},
                        {10'001, 30, 300, 9966},
                        {65'000, 24, 1560, 64'958},
                        {1001, 30000.0 / 1001, 30, 967},
                        {100, 0, 3, 66}};
    for (const auto& [duration, frameRate, frames, last] : videos) {
        const LMediaSourceRef source = Video(duration, frameRate);
        LVideoFrame frame;
        int64_t count = 0;
        while (source->ReadFrame(task, frame)) ++count;
        EXPECT_EQ(count, frames) << frameRate;
        // The frame still holds the last picture here, because the read that returns false at the
        // end must leave it alone.
        EXPECT_EQ(frame.time, last) << frameRate;
        // ReadFrame returns false at the end as well as on failure, so the loop alone can't tell
        // which of them stopped it.
        EXPECT_TRUE(source->IsAtEnd() && !source->IsFailed());
    }
}

TEST(CompositionSource, LastObjectsEndInTime) {
    const auto composition = MakeComposition(2000);
    auto& shape = composition->AppendChild(std::make_unique<MVObjectShape>("Прямоугольник"));
    // Left, top, width and height in units of the composition's height. The scene spans only -8/9
    // to 8/9 by -0.5 to 0.5, so the shape covers it completely.
    shape.GetVertexPath().SetRectangle(-1, -1, 2, 2);
    shape.GetFillColor().constant = {0, 0, 1};
    shape.duration = 1000;
    const LMediaSourceRef source =
        CreateCompositionVideoSource(composition, LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 16), 25));
    for (LVideoFrame frame; source->ReadFrame(task, frame);) {
        // At 25 frames per second the shape is last seen in the frame at 960. The one at 1000 must
        // already be red, since the end of an object is exclusive.
        EXPECT_EQ(frame.image.Row<uint32_t>(8)[8], frame.time < 1000 ? 0xFF0000FF : 0xFFFF0000) << frame.time;
    }
}

// The last object ends within the last frame of the composition, and the film has another one after that.
TEST(CompositionSource, FilmsOfAnotherRateEndWithAPicture) {
    // In the first row the composition's own frame 12 lasts from 480 to 520 and the shape ends at
    // 501. The film's last frame starts at 31 * 1000 / 60 = 516, after that end, but must still
    // show the picture that belongs to 480. In the second row the frame from 500 to 541 covers the
    // film's frame at 540 in the same way.
    struct {
        double rate, filmRate;
        int64_t end, duration, last;
    } const films[] = {{25, 60, 501, 520, 516}, {24, 50, 525, 541, 540}};
    for (const auto& [rate, filmRate, end, duration, last] : films) {
        const auto composition = MakeComposition(duration);
        composition->format.frameRate = rate;
        auto& shape = composition->AppendChild(std::make_unique<MVObjectShape>("Прямоугольник"));
        shape.GetVertexPath().SetRectangle(-1, -1, 2, 2);
        shape.GetFillColor().constant = {0, 0, 1};
        shape.duration = end;
        const LMediaSourceRef source =
            CreateCompositionVideoSource(composition, LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 16), filmRate));
        LVideoFrame frame;
        while (source->ReadFrame(task, frame)) continue;
        EXPECT_EQ(frame.time, last);
        EXPECT_EQ(frame.image.Row<uint32_t>(8)[8], 0xFF0000FF) << rate;
    }
}

TEST(CompositionSource, ShowsNoGapBetweenClipsAtAnotherRate) {
    const auto addShape = [](MVSourceComposition& composition, int64_t start, int64_t end) {
        auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Прямоугольник"));
        shape.GetVertexPath().SetRectangle(-1, -1, 2, 2);
        shape.GetFillColor().constant = {0, 0, 1};
        shape.origin = start;
        shape.duration = end - start;
    };
    // The second and third frame begin at 66 and 100.
    for (const auto& [cut, time] : {std::pair<int64_t, int64_t>(99, 99), {80, 80}, {80, 95}}) {
        for (const bool isNested : {false, true}) {
            // The nested composition lasts exactly from 66 to the cut, 33 or 14 ms, so both
            // variants put a clip in the same place.
            const auto composition = MakeComposition(1000), inner = MakeComposition(cut - 66);
            addShape(*composition, 100, 500);
            if (isNested) {
                addShape(*inner, 0, inner->duration);
                composition->AppendChild(inner->CreateObject()).origin = 66;
            } else {
                addShape(*composition, 66, cut);
            }
            // The rate is chosen so that frame 1 starts half a millisecond after the wanted time:
            // for 99 it starts at 99.5, which is rounded down to 99. With a cut at 80 the time 95
            // lies in the gap before the next clip at 100, yet the composition's frame from 66
            // must still be shown.
            const LMediaSourceRef source = CreateCompositionVideoSource(
                composition,
                LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 16), 1000 / (static_cast<double>(time) + 0.5)));
            LVideoFrame frame;
            ASSERT_TRUE(source->Seek(time) && source->ReadFrame(task, frame));
            EXPECT_EQ(frame.time, time);
            EXPECT_EQ(frame.image.Row<uint32_t>(8)[8], 0xFF0000FF) << time << (isNested ? ", nested" : "");
        }
    }
}

TEST(CompositionSource, SeeksToTheFrameThatIsShown) {
    // Seek goes back to the frame that covers the time. At 30 per second frame 31 starts at 1033,
    // so 1032 still finds 1000. At 24 the rounded start counts: 41 finds frame 1, though it begins
    // at 41.67. Negative times find the first frame.
    struct {
        double frameRate;
        int64_t to, found;
    } const seeks[] = {{25, 1000, 1000}, {30, 1000, 1000}, {30, 1032, 1000}, {30, 1033, 1033},
                       {24, 41, 41},     {24, 40, 0},      {30, -5, 0}};
    for (const auto& [frameRate, to, found] : seeks) {
        const LMediaSourceRef source = Video(5000, frameRate);
        LVideoFrame frame;
        ASSERT_TRUE(source->Seek(to) && source->ReadFrame(task, frame));
        EXPECT_EQ(frame.time, found) << frameRate << " " << to;
    }
    const LMediaSourceRef source = Video(1000, 25);
    LVideoFrame frame;
    // Seeking to the duration itself leaves nothing to read, and seeking back must clear that
    // state.
    source->Seek(1000);
    EXPECT_TRUE(source->IsAtEnd() && !source->ReadFrame(task, frame));
    source->Seek(0);
    EXPECT_TRUE(source->ReadFrame(task, frame));
}

// A wide composition in a square frame.
TEST(CompositionSource, OtherShapesLieInTheMiddle) {
    // In 64 x 64 pixels a 16:9 scene takes 64 * 9 / 16 = 36 rows, from 14 to 49. Rows 13 and 50
    // are therefore the nearest ones outside it and must stay transparent.
    const auto composition = MakeComposition(1000);
    composition->background = MVSourceComposition::None;
    auto& shape = composition->AppendChild(std::make_unique<MVObjectShape>("Прямоугольник"));
    shape.GetVertexPath().SetRectangle(-8.0 / 9, -0.5, 16.0 / 9, 1);
    shape.GetFillColor().constant = {0, 0, 1};
    shape.GetTransform().GetOpacity().constant = 0.5;
    for (const LPixelType type : {PixelBGRA32, PixelRGBA32, PixelYUV420P}) {
        const LMediaSourceRef source =
            CreateCompositionVideoSource(composition, LMediaVideoFormat(LImageFormat(type, 64, 64), 25));
        LVideoFrame frame;
        ASSERT_TRUE(source->ReadFrame(task, frame));
        // Compared with the format the source reports, not with the one asked for: for
        // PixelYUV420P the checks below still expect 32-bit BGRA pixels with alpha.
        EXPECT_EQ(frame.image.GetFormat(), static_cast<const LImageFormat&>(source->GetFormat()));
        frame.image.Unpremultiply();
        const auto pixel = [&](int y) { return frame.image.Row<uint32_t>(y)[32]; };
        EXPECT_EQ(pixel(13), 0u);
        // Half opacity gives an alpha of 0x80. Red and blue trade places in the RGBA value because
        // the bytes are read as one little-endian number.
        EXPECT_EQ(pixel(15), type == PixelRGBA32 ? 0x80FF0000 : 0x800000FF);
        EXPECT_EQ(pixel(48), pixel(15));
        EXPECT_EQ(pixel(50), 0u);
    }
}

TEST(CompositionSource, AStopIsNoFailure) {
    StoppedTask stopped;
    const LMediaSourceRef source = Video(1000, 25);
    LVideoFrame frame;
    EXPECT_FALSE(source->ReadFrame(stopped, frame));
    EXPECT_FALSE(source->IsFailed() || source->IsAtEnd());
    // The stopped read must not use up a frame, so the next one still starts at 0.
    EXPECT_TRUE(source->ReadFrame(task, frame));
    EXPECT_EQ(frame.time, 0);

    // One picture would need 100'000 * 100'000 * 4 bytes, 40 GB, so this read has to end as a
    // failure, unlike the stop above.
    const LMediaSourceRef noMemory = CreateCompositionVideoSource(
        MakeComposition(1000), LMediaVideoFormat(LImageFormat(PixelBGRA32, 100'000, 100'000), 25));
    EXPECT_FALSE(noMemory->ReadFrame(task, frame));
    EXPECT_TRUE(noMemory->IsFailed());
}
