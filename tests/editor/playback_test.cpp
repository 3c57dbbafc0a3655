/*
 * Plays a composition with a single sound and checks which times are shown and which samples reach
 * the audio device of the platform layer. The samples in the file count upwards, so a played
 * sample tells its position in the file. The fixture collects the shown times in times_, and
 * platform::playedAudio() hands over the samples played since it was last called. Tests set the
 * mode, start playback, run the event loop until a condition holds and then compare both records.
 */
#include "editor/playback.h"

#include "audio/files/wave.h"
#include "corelib/files/path.h"
#include "editor/command_ids.h"
#include "editor/commands/time_commands.h"
#include "model/source_object.h"
#include "model/time_math.h"
#include "platform/audio.h"
#include "tests/editor/editor_test.h"
#include "tests/support/scratch.h"

namespace {

constexpr int kRate = 44100;

// Saves a sound of two seconds in which the value of each sample is its position.
std::string SaveCountingSound() {
    const std::string path = JoinPath(ScratchFolder(), "counting.wav");
    const LSoundWriterRef writer = CreatePcmFileWriter(path, kRate, 1, 16);
    std::vector<int32_t> samples(2 * kRate);
    // The number grows by one every four samples, so 88,200 samples need only numbers up to
    // 22,050, which fit in 16 bits. It starts at 1, which keeps 0 free for silence.
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<int32_t>(i / 4 + 1) * 16;
    writer->Write(samples.data(), std::ssize(samples));
    // An ASSERT would not compile here, because it returns without a value.
    EXPECT_TRUE(writer->Finish());
    return path;
}

class PlaybackTest : public EditorSessionTest {
protected:
    PlaybackTest() {
        platform::setAudioClock({.speed = 4});
        // Without the circles, the sound is Object(0).
        Composition().RemoveChildren();
        Composition().InsertChild(
            0, std::make_unique<MVObjectSound>(MVAudioSource(SaveCountingSound(), kRate, 1, 2 * kRate)));
        Playback().mode = MVPlaybackMode::RealTime;
        // Playback only reports the time, so this callback moves the session to it and keeps it
        // for the checks.
        Playback().onFrame = [this](int64_t time) {
            session.SetCurrentTime(time);
            times_.push_back(time);
        };
    }
    // The clock and the recorded samples belong to the platform and not to the test, so both are
    // reset for the next one.
    ~PlaybackTest() override {
        platform::setAudioClock({});
        platform::playedAudio();
    }

    MVPlayback& Playback() { return session.GetPlayback(); }
    // Gives up after 3000 rounds of the loop. The condition is called once more after it has held,
    // so it must bear being asked again.
    void RunUntil(const std::function<bool()>& condition) {
        for (int i = 0; i < 3000 && !condition(); ++i) platform::runOnce(0.01);
        EXPECT_TRUE(condition());
    }
    // Takes the number from the upper 16 bits and reverses the counting. At 500 ms, sample 22,050
    // has the number 5513, which gives 5512 * 4 = 22,048 and so 499 ms after rounding down.
    static int ToTime(int32_t played) { return ((played >> 16) - 1) * 4 * 1000 / kRate; }
    // The positions in the file, in milliseconds, at which the played sound began and ended.
    std::pair<int, int> HeardTimes() {
        // This also empties the record, so a second call describes only what was played in
        // between. Without any sound, both times are -1.
        const std::vector<int32_t> played = platform::playedAudio();
        if (played.empty()) return {-1, -1};
        return {ToTime(played.front()), ToTime(played.back())};
    }
    // How often playback has gone back. A slow machine shows a frame more than once, or not at all.
    int Repetitions() const {
        int count = 0;
        // A time that is shown twice in a row does not count, only a step back.
        for (size_t i = 1; i < times_.size(); ++i) count += times_[i] < times_[i - 1];
        return count;
    }

    std::vector<int64_t> times_;
};

TEST_F(PlaybackTest, PicturesFollowTheSound) {
    Playback().Play(Composition(), {.start = 500, .end = 1500});
    RunUntil([this] { return !Playback().IsPlaying(); });
    EXPECT_TRUE(std::ranges::is_sorted(times_));
    EXPECT_GE(times_.front(), 500);
    EXPECT_EQ(times_.back(), 1500);
    const auto [first, last] = HeardTimes();
    EXPECT_NEAR(first, 500, 5);
    EXPECT_GE(last, 1495);
}

TEST_F(PlaybackTest, TheSoundHasTheSpeedOfThePictures) {
    for (const double speed : {0.5, 1.5}) {
        times_.clear();
        Playback().speed = speed;
        Playback().Play(Composition(), {.start = 200, .end = 1700});
        RunUntil([this] { return !Playback().IsPlaying(); });
        EXPECT_GE(times_.front(), 200);
        EXPECT_EQ(times_.back(), 1700);
        // Two values per frame, one for each channel. The range of 1.5 s should sound for 3 s at
        // half speed and for 1 s at speed 1.5.
        const double heard = static_cast<double>(platform::playedAudio().size()) / 2 / kRate;
        EXPECT_GT(heard, 1.5 / speed - 0.1);
        EXPECT_LT(heard, 1.5 / speed + 1);  // the device keeps playing until the last frame is shown
    }
}

TEST_F(PlaybackTest, ALoopHasNoGapAndAnEditEndsIt) {
    Playback().SetLooping(true);
    // The first pass runs from 1500 to 1800, and the ones after it begin at 1000.
    Playback().Play(Composition(), {.start = 1500, .end = 1800, .loopStart = 1000});
    RunUntil([this] { return Repetitions() >= 2; });
    const std::vector<int32_t> played = platform::playedAudio();
    int seams = 0;
    // Compares each sample with the one before in the same channel. Within a pass the number stays
    // or grows by one, so any other step is a seam. Silence in between would read as time 0 and
    // fail both checks.
    for (size_t i = 2; i < played.size(); i += 2) {
        const int step = (played[i] >> 16) - (played[i - 2] >> 16);
        if (step == 0 || step == 1) continue;
        ++seams;
        EXPECT_NEAR(ToTime(played[i - 2]), 1800, 1);
        EXPECT_NEAR(ToTime(played[i]), 1000, 1);
    }
    EXPECT_GE(seams, 2);

    MVEdit(session, "Правка").Change(Object(0)).SetName("Звук");
    EXPECT_FALSE(Playback().IsPlaying());
    // Throws away what was played before the edit, so that the last check hears only what came
    // after it.
    platform::playedAudio();
    platform::runOnce(0.05);
    EXPECT_TRUE(platform::playedAudio().empty());
}

TEST_F(PlaybackTest, ALoopThatIsSwitchedOffEndsWithItsRepetition) {
    Playback().SetLooping(true);
    Playback().Play(Composition(), {.start = 400, .end = 500});
    RunUntil([this] { return Repetitions() >= 2; });
    Playback().SetLooping(false);
    // The pass that is under way may go on to its end at 500, but the time must not jump back
    // again.
    const int before = Repetitions();
    RunUntil([this] { return !Playback().IsPlaying(); });
    EXPECT_EQ(times_.back(), 500);
    EXPECT_EQ(Repetitions(), before);
}

// The clock of the sound device differs much from that of the computer, and playback is in its fifth minute.
TEST_F(PlaybackTest, PicturesStayWithTheSound) {
    // The device now advances only through advanceAudio(), so the sound moves independently of the
    // computer's clock.
    platform::setAudioClock({.manual = true});
    Composition().duration = 300'000;
    Object(0).origin = 298'000;
    Playback().Play(Composition(), {.start = 298'500, .end = 300'000});
    for (int step = 0; step < 8; ++step) {
        for (int i = 0; i < 12; ++i) platform::runOnce(0.005);  // gives the sound time to load
        // Each step is a little longer than the one before, from 4410 to 4949 frames. Together
        // they are 37,436 frames or about 849 ms, which leads from 298,500 to about 299,349, just
        // beyond the limit in the last check.
        platform::advanceAudio(kRate / 10 + step * 77);
        const int heard = 298'000 + HeardTimes().second;
        RunUntil([&] { return std::abs(times_.back() - heard) <= FrameLength(Composition().format.frameRate); });
    }
    EXPECT_GT(times_.back(), 299'250);
}

// The canvas needs some time for each frame.
TEST_F(PlaybackTest, SomeModesLeaveNoFrameOut) {
    Composition().format.frameRate = 25;
    // At 25 frames per second a frame takes 40 ms, so this key lies on a frame. It is the last
    // key, where ToLastKey stops, while EveryFrame goes on to 200.
    Object(0).GetVolume().SetKeyAtTime(1, 160);
    session.commands.Add(ListTimeCommands());
    int asked = 0;
    // Only every third question is answered with yes, so playback has to wait for each frame
    // instead of going on to the next.
    Playback().isFrameShown = [&] { return ++asked % 3 == 0; };
    struct Row {
        MVPlaybackMode mode;
        std::vector<int64_t> frames;
    };
    const Row rows[] = {{MVPlaybackMode::EveryFrame, {80, 120, 160, 200}}, {MVPlaybackMode::ToLastKey, {80, 120, 160}}};
    Object(0).duration = 200;
    for (const Row& row : rows) {
        times_.clear();
        Playback().mode = row.mode;
        Composition().currentTime = 80;
        session.commands.Run(session, kCmdPlay);
        RunUntil([this] { return !Playback().IsPlaying(); });
        // A frame may be reported several times while playback waits. Only a missing or misplaced
        // one matters here.
        times_.erase(std::ranges::unique(times_).begin(), times_.end());
        EXPECT_EQ(times_, row.frames);
        EXPECT_TRUE(platform::playedAudio().empty());
    }
}

TEST_F(PlaybackTest, FramesDoNotRushAfterASlowOne) {
    using Clock = std::chrono::steady_clock;
    Composition().format.frameRate = 25;
    Playback().mode = MVPlaybackMode::EveryFrame;
    const auto resumed = Clock::now() + std::chrono::milliseconds(400);
    // Lets the first frame through and holds the next ones back until 400 ms have passed. The
    // remaining frames must then keep their pace and not make up for the delay.
    Playback().isFrameShown = [&] { return times_.empty() || Clock::now() >= resumed; };
    Playback().Play(Composition(), {.start = 0, .end = 320});
    RunUntil([this] { return !Playback().IsPlaying(); });
    EXPECT_GE(Clock::now() - resumed, std::chrono::milliseconds(200)) << "seven frames of 40 ms";
}

TEST_F(PlaybackTest, FramesAreRenderedFirstAndThenPlayedWithSound) {
    Composition().format.frameRate = 25;
    Playback().mode = MVPlaybackMode::FromMemory;
    Playback().Play(Composition(), {.start = 400, .end = 1000});
    EXPECT_TRUE(Playback().IsRendering());
    RunUntil([this] {
        if (!Playback().IsRendering()) return true;
        EXPECT_TRUE(platform::playedAudio().empty());
        return false;
    });
    // 600 ms of 40 ms each are 15 frames, from 400 to 960. The end at 1000 is not rendered but is
    // shown when playback finishes.
    EXPECT_EQ(times_.size(), 15) << "every frame up to the end";
    // Separates the times of rendering from those of playing.
    times_.clear();
    RunUntil([this] { return !Playback().IsPlaying(); });
    EXPECT_GE(times_.front(), 400);
    EXPECT_EQ(times_.back(), 1000);
    EXPECT_NEAR(HeardTimes().first, 400, 5);
}

TEST_F(PlaybackTest, WhatWasRenderedSoFarLoopsWithItsSound) {
    Composition().format.frameRate = 25;
    Playback().mode = MVPlaybackMode::FromMemory;
    Playback().SetLooping(true);
    Playback().Play(Composition(), {.start = 0, .end = 1000});
    // Stops after a few of the 25 frames, so that only part of the range is in memory.
    RunUntil([this] { return times_.size() >= 5; });
    Playback().PlayCachedInRealTime();
    const int64_t end = Playback().GetRange().end;
    ASSERT_LT(end, 1000);
    // Drops the times from rendering, so the frames at 0 counted next come from the loop.
    times_.clear();
    RunUntil([this] { return std::ranges::count(times_, 0) >= 3; });
    EXPECT_LT(std::ranges::max(times_), end);
    EXPECT_LE(ToTime(std::ranges::max(platform::playedAudio())), end) << "the sound goes back with the pictures";
}

TEST(LFPSCounterTest, ReportsOnceASecond) {
    LFPSCounter counter;
    std::vector<int> rates;
    const auto showSecond = [&](int64_t start, int frames) {
        for (int i = 0; i < frames; ++i) {
            // Spreads the frames evenly over one second: 25 frames from 500 on lie at 500, 540 and
            // so on up to 1460.
            if (const auto rate = counter.Count(start + i * 1000 / frames)) rates.push_back(*rate);
        }
    };
    showSecond(500, 25);
    showSecond(1500, 30);
    showSecond(2500, 30);
    // The frame at 1500 completes the first second with 25 frames and, as the 29 shows, does not
    // count for the second one, which has those from 1533 to 2466. The third is not reported,
    // because no frame follows it.
    EXPECT_EQ(rates, (std::vector{25, 29}));
}

TEST_F(PlaybackTest, WithoutADeviceTheClockLeads) {
    platform::setAudioClock({.unplugged = true});
    const auto start = std::chrono::steady_clock::now();
    Playback().Play(Composition(), {.end = 300});
    RunUntil([this] { return !Playback().IsPlaying(); });
    // Without sound to follow, playback still has to take as long as its range. One millisecond is
    // allowed for rounding.
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(299));
    EXPECT_EQ(times_.back(), 300);
}

TEST_F(PlaybackTest, ADraggedTimeIsHeardForOneFrame) {
    const auto frames = static_cast<size_t>(GetScrubFrames(kRate, Composition().format.frameRate));
    for (const int time : {1000, 200, 1960}) {
        Composition().currentTime = time;
        // Drops the sound of the previous round.
        platform::playedAudio();
        Playback().PlayFrameSound(Composition());
        std::vector<int32_t> heard;
        const auto listen = [&] {
            // The device plays silence around the short sound. Zeros can be skipped because the
            // counting sound contains none.
            for (const int32_t sample : platform::playedAudio())
                if (sample) heard.push_back(sample);
            return heard.size() >= 2 * frames;
        };
        RunUntil(listen);
        // Listens a little longer, so that the exact comparison below also notices a sound that
        // goes on for too long.
        for (int i = 0; i < 5; ++i) platform::runOnce(0.01);
        listen();
        ASSERT_EQ(heard.size(), 2 * frames) << time;
        EXPECT_NEAR(ToTime(heard.front()), time, 5);
    }
}

}  // namespace
