/*
 * Runs the copying, rendering and waveform functions with a task that gives up after a chosen
 * number of questions. Stopping counts the calls of ShouldStop() and keeps the last progress, so
 * one class serves both for complete runs and for cancelled ones. Counting writers show how many
 * frames arrived without storing them.
 */
#include "audio/core/copy.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "audio/core/convert_writer.h"
#include "audio/core/waveform.h"
#include "tests/audio/sounds.h"

namespace {

class Stopping : public LPlainTaskContext {
public:
    explicit Stopping(int after) : left_(after) {}

    // With left_ = 2 the answers are false, false, true, and with 0 the first answer is already
    // true.
    bool ShouldStop() override { return left_-- <= 0; }
    void SetProgress(double fraction) override { progress = fraction; }

    double progress = -1;

private:
    int left_;
};

TEST(CopySound, CopiesTheRestOfASound) {
    Stopping task(1000);
    LSoundCopyJob job{.source = MakeSound(Noise(48000, 2), 48000, 2), .writer = MakeCountingSoundWriter(44100, 1)};
    job.source->SetPosition(24000);
    EXPECT_EQ(CopySoundToWriter(task, job), LResult::Done);
    // The 24000 frames that are left last half a second, which is 22050 frames at the writer's
    // rate.
    EXPECT_EQ(job.writer->GetFramesWritten(), 22050);
    EXPECT_EQ(task.progress, 1);

    Stopping soon(2);
    job.source->SetPosition(0);
    EXPECT_EQ(CopySoundToWriter(soon, job), LResult::Cancelled);
    EXPECT_LT(soon.progress, 1);
    job.writer = MakeNullSoundWriter();
    EXPECT_EQ(CopySoundToWriter(task, job), LResult::Failed);
}

// Half of the sound exists at first. The rest is added while the reader waits.
class GrowingSound : public MemorySound {
public:
    using MemorySound::MemorySound;
    int64_t GetLength() const override { return MemorySound::GetLength() / (isGrowing_ ? 2 : 1); }
    bool IsGrowing() const override { return isGrowing_; }
    void WaitForData(uint32_t) override { isGrowing_ = false; }

private:
    bool isGrowing_ = true;
};

TEST(RenderSound, WaitsForTheWholeSound) {
    class Watching : public Stopping {
    public:
        using Stopping::Stopping;
        void SetStatusLine(const std::string& text, unsigned line) override {
            if (line == 0) title = text;
        }
        void BeginIndeterminateProgress() override { open++; }
        void EndIndeterminateProgress() override { open--; }

        std::string title;
        int open = 0;
    };
    const Samples noise = Noise(48000);
    // Each run needs a new source and a new writer: a GrowingSound never starts to grow again, and
    // a writer keeps its count.
    const auto job = [&](int64_t duration) {
        return LSoundRenderJob{.title = "Песня",
                               .source = MakeCounted<GrowingSound>(noise, 48000),
                               .writer = MakeCountingSoundWriter(48000, 1),
                               .duration = duration};
    };
    const std::pair<int, LResult> cases[] = {{1000, LResult::Done}, {2, LResult::Cancelled}};
    for (const auto& [patience, result] : cases) {
        Watching task(patience);
        const LSoundRenderJob all = job(0);
        EXPECT_EQ(RenderSoundToWriter(task, all), result);
        // Only 24000 frames exist at first, so the full count shows that the rendering waited for
        // the others.
        EXPECT_EQ(all.writer->GetFramesWritten() == 48000, result == LResult::Done);
        EXPECT_EQ(task.title, "Прочитать 0:00:00 из Песня");
        // Each indeterminate phase that was begun must also be ended, even after a cancellation.
        EXPECT_EQ(task.open, 0);
    }
    Watching task(1000);
    // The sound lasts 1000 ms of the 2000 asked for. That is no error, but the progress stays at
    // one half.
    EXPECT_EQ(RenderSoundToWriter(task, job(2000)), LResult::Done);
    EXPECT_EQ(task.progress, 0.5);
    LSoundRenderJob nowhere = job(0);
    nowhere.writer = MakeNullSoundWriter();
    EXPECT_EQ(RenderSoundToWriter(task, nowhere), LResult::Failed);
    EXPECT_EQ(task.open, 0);
}

TEST(Waveform, EachPointHasItsShareOfTheFrames) {
    Stopping task(1000);
    Samples samples(30000);
    // Each of the three points covers 5000 frames. Sample 100 is in frame 50 and belongs to the
    // first point, sample 20000 is in frame 10000, where the third one begins, and the last sample
    // is in its second channel.
    samples[100] = 2048;
    samples[20000] = std::numeric_limits<int32_t>::min();  // the largest possible value
    samples[29999] = std::numeric_limits<int32_t>::max();
    const LSoundSource sound = MakeSound(samples, 44100, 2);
    std::vector<LWaveformPeak> peaks(3);
    EXPECT_TRUE(ComputeWaveformPeaks(task, sound, 0, 15000, peaks));
    EXPECT_EQ(peaks, (std::vector<LWaveformPeak>{{1, 0}, {0, 0}, {255, 255}}));

    // The old values must be overwritten everywhere. Only one point may show the click in frame
    // 50, and the others become zero.
    peaks.assign(100, {9, 9});  // more points than frames
    EXPECT_TRUE(ComputeWaveformPeaks(task, sound, 49, 51, peaks));
    EXPECT_EQ(std::ranges::count(peaks, LWaveformPeak{1, 0}), 1);
    EXPECT_EQ(std::ranges::count(peaks, LWaveformPeak{}), 99);

    Stopping now(0);
    EXPECT_FALSE(ComputeWaveformPeaks(now, sound, 0, 15000, peaks));
}

}  // namespace
