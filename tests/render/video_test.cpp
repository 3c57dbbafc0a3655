// Renders compositions to video files in the same way as every export.
#include <cmath>
#include <span>

#include <gtest/gtest.h>

#include "audio/files/wave.h"
#include "corelib/files/path.h"
#include "media/export.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/time_math.h"
#include "render/composition_source.h"
#include "render/manager_render.h"
#include "render/sound_mix.h"
#include "tests/audio/sounds.h"
#include "tests/support/scratch.h"
#include "tests/support/videos.h"

// Exports three seconds to a file and has ffmpeg decode it, so that the checks don't depend on the
// code that wrote it. Picture and sound change at the same moment, which shows whether they stay
// together.
TEST(Video, ShowsAndPlaysTheComposition) {
    constexpr int kRate = 44100;
    const std::string folder = ScratchFolder(), path = folder + "/video.mp4";
    const LSoundWriterRef tone = CreatePcmFileWriter(folder + "/tone.wav", kRate, 1, 16);
    tone->Write(Tone(440, kRate).data(), kRate);
    ASSERT_TRUE(tone->Finish());

    // After one second a blue shape appears and a tone begins.
    const auto composition = std::make_shared<MVSourceComposition>("Сцена", LAspectRatio{16, 9}, 3000);
    composition->backgroundColor = {200 / 255.0, 60 / 255.0, 30 / 255.0};
    auto& shape = composition->AppendChild(std::make_unique<MVObjectShape>("Прямоугольник"));
    // Covers the middle of the picture, where the pixel examined below is taken from.
    shape.GetVertexPath().SetRectangle(-0.5, -0.5, 1, 1);
    shape.GetFillColor().constant = {20 / 255.0, 90 / 255.0, 220 / 255.0};
    auto& sound =
        composition->AppendChild(std::make_unique<MVObjectSound>(MVAudioSource(folder + "/tone.wav", kRate, 1, kRate)));
    shape.origin = sound.origin = 1000;
    shape.duration = 2000;

    LPlainTaskContext task;
    MVManagerFileCache cache(folder);
    LExportSession session;
    session.video =
        CreateCompositionVideoSource(composition, LMediaVideoFormat(LImageFormat(PixelBGRA32, 1280, 720), 25));
    LOutputSettings settings;
    settings.kind = LOutputKind::Mp4;
    settings.profile = "VideoTest";
    settings.SetDefaults();
    ASSERT_TRUE(BuildAudioConversionChain(task, session, CreateCompositionSoundSource(cache, *composition, kRate, 2),
                                          path, settings));
    ASSERT_EQ(EncodePump(task, session), LResult::Done);
    EXPECT_EQ(session.writtenLength, 3000);

    // Reduces each frame to one pixel by picking instead of averaging, so every frame becomes
    // three bytes.
    const std::string pixels = RunTool("ffmpeg -v error -i " + path +
                                       " -vf scale=1:1:flags=neighbor+accurate_rnd+full_chroma_int,format=rgb24 -f "
                                       "rawvideo -");
    // Three seconds at 25 frames per second. A frame lost or added at the end is noticed here.
    ASSERT_EQ(pixels.size(), 75u * 3);
    // Frame 25 is at 1000 ms and must be the first one with the shape. The tolerance of 2 allows
    // for the conversion of colors and the lossy compression.
    for (size_t frame = 0; frame < 75; ++frame) {
        const int before[] = {200, 60, 30}, after[] = {20, 90, 220};
        for (size_t channel = 0; channel < 3; ++channel)
            EXPECT_NEAR(static_cast<uint8_t>(pixels[3 * frame + channel]), (frame < 25 ? before : after)[channel], 2)
                << frame;
    }
    // Without an option for the rate ffmpeg keeps that of the file, which has to be kRate for the
    // time computed below.
    const std::string bytes = RunTool("ffmpeg -v error -i " + path + " -ac 1 -f f32le -");
    const std::span<const float> samples(reinterpret_cast<const float*>(bytes.data()), bytes.size() / 4);
    // If no sample is loud enough this is the end of the sound, and the check below fails with
    // about 3000 ms.
    const auto first = std::ranges::find_if(samples, [](float sample) { return std::abs(sample) > 0.1; });
    // One millisecond is 44 samples, so even a small shift of the sound against the picture is
    // found.
    EXPECT_NEAR(static_cast<double>(first - samples.begin()) * 1000 / kRate, 1000, 1);
}

// The frames of the test video carry their numbers, so a picture that is repeated, skipped or
// taken from the wrong place can be named exactly.
TEST(Video, PlaysEvenlyAtAnySpeed) {
    const LMediaVideoFormat format(LImageFormat(PixelBGR24, kTestVideoSize.width, kTestVideoSize.height),
                                   kTestVideoRate);
    // With up to three B-frames in a row, pictures are stored in another order than they are
    // shown.
    MVVideoSource source(TestVideo("video.mp4", "-pix_fmt yuv420p -bf 3"), format, 10'000);
    MVSourceComposition inner("Внутри", {1, 1}, 10'000);
    inner.AppendChild(std::make_unique<MVObjectVideo>(source));
    const MVMatrix toUnits = GetImageSourceMatrix(kTestVideoSize);
    // The inverse of toUnits, for a matrix that only scales and moves: x = (u - tx) / a. A pixel
    // of the video thus becomes the same pixel of the rendered frame, and its number stays
    // readable.
    const MVMatrix view = {
        .a = 1 / toUnits.a, .d = 1 / toUnits.d, .tx = -toUnits.tx / toUnits.a, .ty = -toUnits.ty / toUnits.d};
    LPlainTaskContext task;
    for (const int speed : {1, 2, 3, -1, -2}) {
        for (const bool isNested : {false, true}) {
            MVSourceComposition composition("Сцена", {16, 9}, 20'000);
            MVObject& video = composition.AppendChild(isNested ? inner.CreateObject() : source.CreateObject());
            video.ChangeSpeed(speed);
            constexpr int kStart = 2;  // 66 ms; the exact time is 66.7 ms
            // Times are whole milliseconds, rounded down, so the clip starts slightly before its
            // exact frame. Backwards or at higher speeds this must not lead to a neighboring
            // picture.
            video.origin = TimeOfFrame(kStart, kTestVideoRate);
            MVManagerRender render;
            for (int i = 0; i < 10; ++i) {
                LImageBuffer frame;
                const int64_t time = TimeOfFrame(kStart + i, kTestVideoRate);
                ASSERT_TRUE(render.RenderFrame(task, composition, time, view, kTestVideoSize, frame));
                // Backwards, playing starts with the last picture. At speed -2 the fourth frame
                // shows the one six before it.
                const int expected = speed * i + (speed < 0 ? kTestVideoFrames - 1 : 0);
                EXPECT_EQ(NumberInFrame(frame), expected) << speed << ", frame " << i << (isNested ? ", nested" : "");
            }
        }
    }
}

// Users cut recordings into parts, and put these in another order.
TEST(Video, CutPartsShowEachPictureOnce) {
    const MVMatrix toUnits = GetImageSourceMatrix(kTestVideoSize);
    const MVMatrix view = {
        .a = 1 / toUnits.a, .d = 1 / toUnits.d, .tx = -toUnits.tx / toUnits.a, .ty = -toUnits.ty / toUnits.d};
    LPlainTaskContext task;
    for (const auto& [rate, name] :
         {std::pair(24000 / 1001.0, "24000/1001"), {30.0, "30"}, {60000 / 1001.0, "60000/1001"}}) {
        LMediaVideoFormat format(LImageFormat(PixelBGR24, kTestVideoSize.width, kTestVideoSize.height), rate);
        const std::string path =
            TestVideo("cut.mp4", std::string("-an -pix_fmt yuv420p -vf 'setpts=N/(") + name + ")/TB' -r " + name);
        MVVideoSource source(path, format, TimeOfFrame(kTestVideoFrames, rate));
        MVSourceComposition composition("Сцена", {16, 9}, 20'000);
        MVObject& video = composition.AppendChild(source.CreateObject());
        MVManagerRender render;
        // Each pair names the first picture of the part and the frame of the composition it is
        // moved to.
        for (const auto& [cutAt, movedTo] : {std::pair(0, 7), {10, 0}, {17, 100}, {71, 5}, {101, 13}}) {
            video.inPoint = TimeOfFrame(cutAt, rate);
            // An object starts at its origin plus its inPoint. At 30 frames per second a part cut
            // at picture 10 and moved to 0 has inPoint 333 and origin -333.
            video.origin = TimeOfFrame(movedTo, rate) - video.inPoint;
            constexpr int kFrames = 12;
            // Computed from the rounded end and start, since a rounded length could miss the
            // frame. At 60000/1001 a part moved to 13 lasts from 216 to 417 ms, which is 201,
            // while twelve frames alone round down to 200.
            video.duration = TimeOfFrame(movedTo + kFrames, rate) - video.GetStart();
            for (int i = 0; i <= kFrames; ++i) {  // playing ends at the end, where the last picture is still shown
                LImageBuffer frame;
                const int64_t time = TimeOfFrame(movedTo + i, rate);
                ASSERT_TRUE(render.RenderFrame(task, composition, time, view, kTestVideoSize, frame));
                EXPECT_EQ(NumberInFrame(frame), cutAt + std::min(i, kFrames - 1))
                    << name << ", from " << cutAt << " to " << movedTo;
            }
        }
    }
}

TEST(Video, PausedClipsGoOnShowingTheirLastPicture) {
    const MVMatrix toUnits = GetImageSourceMatrix(kTestVideoSize);
    const MVMatrix view = {
        .a = 1 / toUnits.a, .d = 1 / toUnits.d, .tx = -toUnits.tx / toUnits.a, .ty = -toUnits.ty / toUnits.d};
    const LMediaVideoFormat format(LImageFormat(PixelBGR24, kTestVideoSize.width, kTestVideoSize.height),
                                   kTestVideoRate);
    MVVideoSource source(TestVideo("video.mp4", "-pix_fmt yuv420p -bf 3"), format, 10'000);
    MVSourceComposition composition("Сцена", {16, 9}, 20'000);
    MVObject& video = composition.AppendChild(source.CreateObject());
    LPlainTaskContext task;
    MVManagerRender render;
    // The pause begins at frame 10, and the picture kept is the one before it, number 9.
    video.stillFrom = TimeOfFrame(10, kTestVideoRate);
    // Frames 8 and 9 still play. The later ones show that the picture is held at the pause itself,
    // soon after it, and long after.
    for (const int number : {8, 9, 10, 30, 250}) {
        LImageBuffer frame;
        ASSERT_TRUE(
            render.RenderFrame(task, composition, TimeOfFrame(number, kTestVideoRate), view, kTestVideoSize, frame));
        EXPECT_EQ(NumberInFrame(frame), std::min(number, 9));
    }
}

TEST(Video, SlowClipsShowNothingFromBeforeTheirCut) {
    constexpr int kFrames = 8;
    const MVMatrix toUnits = GetImageSourceMatrix(kTestVideoSize);
    const MVMatrix view = {
        .a = 1 / toUnits.a, .d = 1 / toUnits.d, .tx = -toUnits.tx / toUnits.a, .ty = -toUnits.ty / toUnits.d};
    const LMediaVideoFormat format(LImageFormat(PixelBGR24, kTestVideoSize.width, kTestVideoSize.height),
                                   kTestVideoRate);
    MVVideoSource source(TestVideo("video.mp4", "-pix_fmt yuv420p -bf 3"), format, 10'000);
    // The inner composition is just as long as the part that is shown, so played backwards it
    // begins with the last frame of the part.
    MVSourceComposition inner("Внутри", {1, 1}, TimeOfFrame(kFrames, kTestVideoRate)), outer("Сцена", {16, 9});
    MVObject& video = inner.AppendChild(source.CreateObject());
    // At half speed each picture lasts for two frames, which is why the cuts below advance by two:
    // frame 380 is where picture 190 begins.
    video.ChangeSpeed(0.5);
    outer.AppendChild(inner.CreateObject()).ChangeSpeed(-1);
    LPlainTaskContext task;
    for (int cut = 380; cut < 390; cut += 2) {
        video.inPoint = TimeOfFrame(cut, kTestVideoRate);
        // Moves the start of the part to 0, wherever it was cut.
        video.origin = -video.inPoint;
        video.duration = inner.duration;
        MVManagerRender render;
        for (int i = 0; i < kFrames; ++i) {
            LImageBuffer frame;
            ASSERT_TRUE(render.RenderFrame(task, outer, TimeOfFrame(i, kTestVideoRate), view, kTestVideoSize, frame));
            // For the cut at 380 the first frame shows 387 / 2 = 193 and the last one 380 / 2 =
            // 190. Number 189 would be from before the cut.
            EXPECT_EQ(NumberInFrame(frame), (cut + kFrames - 1 - i) / 2) << cut << ", frame " << i;
        }
    }
}

// Most films have another frame rate than their recordings. The two slowly pass each other.
TEST(Video, RepeatsNoMorePicturesThanItMust) {
    constexpr double kRate = 60000 / 1001.0, kFilmRate = 60;
    const MVMatrix toUnits = GetImageSourceMatrix(kTestVideoSize);
    const MVMatrix view = {
        .a = 1 / toUnits.a, .d = 1 / toUnits.d, .tx = -toUnits.tx / toUnits.a, .ty = -toUnits.ty / toUnits.d};
    const LMediaVideoFormat format(LImageFormat(PixelBGR24, kTestVideoSize.width, kTestVideoSize.height), kRate);
    MVVideoSource source(TestVideo("passing.mp4", "-an -pix_fmt yuv420p -vf 'setpts=N/(60000/1001)/TB' -r 60000/1001"),
                         format, TimeOfFrame(kTestVideoFrames, kRate));
    LPlainTaskContext task;
    for (const int speed : {1, -1}) {
        MVSourceComposition composition("Сцена", {16, 9}, 20'000);
        composition.AppendChild(source.CreateObject()).ChangeSpeed(speed);
        MVManagerRender render;
        // Tells the renderer how far apart the film's frames are, which differs from the rate of
        // the recording.
        render.SetFrameRate(kFilmRate);
        std::vector<int> numbers;
        // Frame 249 of the film is at picture 248.75 of the recording. 249 steps thus advance by
        // 248 pictures, and a single repetition is enough.
        for (int i = 0; i < 250; ++i) {
            LImageBuffer frame;
            ASSERT_TRUE(render.RenderFrame(task, composition, TimeOfFrame(i, kFilmRate), view, kTestVideoSize, frame));
            numbers.push_back(NumberInFrame(frame));
        }
        int repeated = 0;
        for (size_t i = 1; i < numbers.size(); ++i) {
            // Multiplying by the speed makes steps in the direction of play positive. A 2 would be
            // a skipped picture, and a negative step a jump back.
            const int step = (numbers[i] - numbers[i - 1]) * speed;
            EXPECT_TRUE(step == 0 || step == 1) << speed << ": " << numbers[i - 1] << ", " << numbers[i];
            repeated += step == 0;
        }
        EXPECT_EQ(repeated, 1) << speed;
    }
}

// A picture from behind a cut would flash up in the film.
TEST(Video, CutPartsInCompositionsAtAnySpeed) {
    // The second part starts at picture 101, far beyond the 60 frames of the composition, so a
    // number tells which part it came from.
    constexpr int kRate = 30, kFrames = 60, kSecondPart = 101;
    const MVMatrix toUnits = GetImageSourceMatrix(kTestVideoSize);
    const MVMatrix view = {
        .a = 1 / toUnits.a, .d = 1 / toUnits.d, .tx = -toUnits.tx / toUnits.a, .ty = -toUnits.ty / toUnits.d};
    const LMediaVideoFormat format(LImageFormat(PixelBGR24, kTestVideoSize.width, kTestVideoSize.height), kRate);
    MVVideoSource source(TestVideo("parts.mp4", "-an -pix_fmt yuv420p -vf 'setpts=N/30/TB' -r 30"), format,
                         TimeOfFrame(kTestVideoFrames, kRate));
    LPlainTaskContext task;
    // The film rate of some cases differs from that of the clips, so frames also fall between the
    // pictures near the cut.
    constexpr struct {
        double speed, filmRate;
        int cut;
    } cases[] = {{1, 30, 22},   {2, 30, 22},  {2, 30, 28},
                 {3, 30, 21},   {4, 30, 20},  {-1, 30, 21},
                 {-1, 30, 22},  {-2, 30, 22}, {-1.5, 24000 / 1001.0, 28},
                 {-0.5, 60, 22}};
    for (const auto& [speed, filmRate, cut] : cases) {
        MVSourceComposition inner("Внутри", {1, 1}, TimeOfFrame(kFrames, kRate)), outer("Сцена", {16, 9}, 20'000);
        outer.format.frameRate = kRate;
        MVObject& first = inner.AppendChild(source.CreateObject());
        first.duration = TimeOfFrame(cut, kRate);
        MVObject& second = inner.AppendChild(source.CreateObject());
        second.inPoint = TimeOfFrame(kSecondPart, kRate);
        // Starts the second part exactly where the first one ends.
        second.origin = first.duration - second.inPoint;
        second.duration = inner.duration - first.duration;
        MVObject& nested = outer.AppendChild(inner.CreateObject());
        nested.ChangeSpeed(speed);
        MVManagerRender render;
        render.SetFrameRate(filmRate);
        for (int i = 0; TimeOfFrame(i, filmRate) < nested.duration; ++i) {
            LImageBuffer frame;
            ASSERT_TRUE(render.RenderFrame(task, outer, TimeOfFrame(i, filmRate), view, kTestVideoSize, frame));
            // Translates the number into a frame of the inner composition. With the cut at 22,
            // picture 103 is its frame 103 - 101 + 22 = 24.
            const int now = NumberInFrame(frame), at = now < kSecondPart ? now : now - kSecondPart + cut;
            // Finds pictures from behind the cut on either side. Numbers 22 and 100 belong to
            // neither part: both are below 101 but not below the cut at 22.
            EXPECT_EQ(now < kSecondPart, at < cut) << speed << ", frame " << i << ": " << now;
            // Exact positions are checked only when film and clips have the same rate. At speed -1
            // the first frame shows position 59.
            const double expected = speed * i + (speed < 0 ? kFrames - 1 : 0);
            if (filmRate == kRate) EXPECT_EQ(at, std::clamp(expected, 0.0, kFrames - 1.0)) << speed << ", frame " << i;
        }
    }
}

TEST(Video, StillsOfCompositionsKeepTheirPicture) {
    const MVMatrix toUnits = GetImageSourceMatrix(kTestVideoSize);
    const MVMatrix view = {
        .a = 1 / toUnits.a, .d = 1 / toUnits.d, .tx = -toUnits.tx / toUnits.a, .ty = -toUnits.ty / toUnits.d};
    const LMediaVideoFormat format(LImageFormat(PixelBGR24, kTestVideoSize.width, kTestVideoSize.height),
                                   kTestVideoRate);
    MVVideoSource source(TestVideo("video.mp4", "-pix_fmt yuv420p -bf 3"), format, 10'000);
    MVSourceComposition inner("Внутри", {1, 1}, 10'000), outer("Сцена", {16, 9}, 20'000);
    inner.AppendChild(source.CreateObject());
    LPlainTaskContext task;
    for (const int number : {40, 41, 42}) {
        // Earlier stills remain in the composition and also start at 0. The new one goes to the
        // first place and has to be the one that is seen.
        MVObject& still = outer.InsertChild(0, inner.CreateObject());
        still.inPoint = TimeOfFrame(number, kTestVideoRate);
        // Exactly one picture long, about 33 ms, computed from rounded times so that it ends where
        // the next picture begins.
        still.duration = TimeOfFrame(number + 1, kTestVideoRate) - still.inPoint;
        // Stretches the single picture to more than three seconds. A step of 40 ms in the loop
        // below is 0.4 ms of the inner composition, so rounding near either end could slip to a
        // neighbor.
        still.ChangeSpeed(0.01);
        // Set after the change of speed, so that it fits the inPoint the object has then.
        still.origin = -still.inPoint;
        MVManagerRender render;
        for (int64_t time = 0; time < still.duration; time += 40) {
            LImageBuffer frame;
            ASSERT_TRUE(render.RenderFrame(task, outer, time, view, kTestVideoSize, frame));
            EXPECT_EQ(NumberInFrame(frame), number) << time;
        }
    }
}
