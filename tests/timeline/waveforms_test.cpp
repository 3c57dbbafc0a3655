/*
 * Checks at which composition times a waveform is loud, by painting it and looking at the pixels.
 * A test saves a sound with one loud second, puts it into the composition and gives ExpectLoud the
 * expected times. That updates the waveforms, then turns the loop and repaints through FindLoud
 * until the picture agrees or the tries run out. Both helpers take the first object of the
 * composition, so the sound must be added before they are called.
 */
#include "timeline/rows/waveforms.h"

#include <filesystem>

#include <gtest/gtest.h>

#include "audio/files/wave.h"
#include "corelib/files/path.h"
#include "imaging/core/pixel_view.h"
#include "model/source_object.h"
#include "paint/image_painter.h"
#include "platform/loop.h"
#include "tests/support/scratch.h"

namespace {

constexpr int kRate = 44100;

// A silent sound with one loud second, `after` seconds from its start.
std::string SaveBurst(int after, int seconds) {
    const std::string path = JoinPath(ScratchFolder(), "burst.wav");
    const LSoundWriterRef writer = CreatePcmFileWriter(path, kRate, 1, 16);
    std::vector<int32_t> samples(static_cast<size_t>(seconds * kRate));
    // The sign changes every 50 samples, which makes a square wave of 441 Hz. The loud second must
    // end within the sound, so after has to be less than seconds.
    for (int i = 0; i < kRate; ++i) samples[static_cast<size_t>(after * kRate + i)] = i / 50 % 2 ? 0x7FFF0 : -0x7FFF0;
    writer->Write(samples.data(), std::ssize(samples));
    EXPECT_TRUE(writer->Finish());
    return path;
}

class WaveformsTest : public testing::Test {
protected:
    // Waits until the loud part of the waveform is there, in milliseconds of composition time. It is read in pieces,
    // and a busy machine takes its time.
    void ExpectLoud(MVRowWaveforms& waves, int from, int to) {
        waves.Update(composition_, {composition_.ListObjects()[0]->Serial()});
        scale_.SetDuration(composition_.duration, 25);
        std::pair<int, int> loud;
        // The width of 1000 shows about 20 seconds, so a point is some 20 milliseconds and the
        // tolerance about six points.
        const auto isThere = [&] { return std::abs(loud.first - from) <= 120 && std::abs(loud.second - to) <= 120; };
        for (int i = 0; i < 3000 && !isThere(); ++i) {
            platform::runOnce(0.01);
            loud = FindLoud(waves);
        }
        EXPECT_TRUE(isThere()) << loud.first << " to " << loud.second << " instead of " << from << " to " << to;
    }
    std::pair<int, int> FindLoud(MVRowWaveforms& waves) {
        LImageBuffer picture(PixelBGRA32, 1000, 40, LAlpha::Premultiplied);
        picture.Fill(0);
        LImagePainter painter(picture);
        waves.Paint(painter.Context(), *composition_.ListObjects()[0], scale_, {0, 0, 1000, 40}, {0, 0, 1000, 40}, 1);
        std::pair<int, int> loud{-1, -1};
        for (int x = 0; x < 1000; ++x) {
            // A silent part doesn't reach as high as row 5 of 40, so a pixel that isn't
            // transparent there is loud. The first and the last such column give the range, which
            // stays at -1 if there is none.
            if (picture.Row<uint32_t>(5)[x] >> 24 == 0) continue;
            const int time = static_cast<int>(scale_.ToTime(x));
            if (loud.first < 0) loud.first = time;
            loud.second = time;
        }
        return loud;
    }

    // Declared first, so that it exists before the other members and is destroyed after them.
    const platform::App app_{"timeline_tests"};
    MVManagerFileCache cache_;
    MVSourceComposition composition_{"Сцена", {16, 9}, 20'000};
    MVTimeScale scale_{.width = 1000};
};

TEST_F(WaveformsTest, ShowWhatIsHeardAtEachTime) {
    auto& sound = composition_.AppendChild(
        std::make_unique<MVObjectSound>(MVAudioSource(SaveBurst(4, 10), kRate, 1, 10 * kRate)));
    struct Row {
        double speed;
        int64_t origin, inPoint, duration;
        int from, to;
    };
    // The loud second is at 4000 to 5000 in the file. At speed 2 from origin 1000 it starts at
    // 1000 + 4000 / 2 = 3000; backwards through ten seconds it starts at 10'000 - 5000 = 5000. An
    // inPoint of 4500 cuts off its first half.
    const Row rows[] = {
        {1, 0, 0, 10'000, 4000, 5000},  {1, 3000, 0, 10'000, 7000, 8000},  {1, 0, 4500, 5000, 4500, 5000},
        {2, 1000, 0, 5000, 3000, 3500}, {0.5, 0, 0, 20'000, 8000, 10'000}, {-1, 0, 0, 10'000, 5000, 6000},
    };
    for (const Row& row : rows) {
        sound.speed = row.speed;
        sound.origin = row.origin;
        sound.inPoint = row.inPoint;
        sound.duration = row.duration;
        SCOPED_TRACE(row.speed);
        MVRowWaveforms waves(cache_, [] {});
        ExpectLoud(waves, row.from, row.to);
    }
}

TEST_F(WaveformsTest, FollowAChangedFile) {
    const std::string path = SaveBurst(4, 10);
    composition_.AppendChild(std::make_unique<MVObjectSound>(MVAudioSource(path, kRate, 1, 10 * kRate)));
    MVRowWaveforms waves(cache_, [] {});
    LPlainTaskContext task;
    // A file that the waveforms haven't met before doesn't count as changed.
    EXPECT_FALSE(waves.FindChangedFiles(MVFileLook::LookNow(task, {path})));
    ExpectLoud(waves, 4000, 5000);
    std::filesystem::rename(SaveBurst(7, 10), path);
    EXPECT_TRUE(waves.FindChangedFiles(MVFileLook::LookNow(task, {path})));
    ExpectLoud(waves, 7000, 8000);  // the old waveform is shown until the new one is read
}

}  // namespace
