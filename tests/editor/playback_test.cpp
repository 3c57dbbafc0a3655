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

// Each sample tells its place in a sound of two seconds.
std::string SaveCountingSound() {
    const std::string path = JoinPath(ScratchFolder(), "counting.wav");
    const LSoundWriterRef writer = CreatePcmFileWriter(path, kRate, 1, 16);
    std::vector<int32_t> samples(2 * kRate);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<int32_t>(i / 4 + 1) * 16;
    writer->Write(samples.data(), std::ssize(samples));
    EXPECT_TRUE(writer->Finish());
    return path;
}

class PlaybackTest : public EditorSessionTest {
protected:
    PlaybackTest() {
        platform::setAudioClock({.speed = 4});
        scene().RemoveChildren();
        scene().InsertChild(0,
                            std::make_unique<MVObjectSound>(MVAudioSource(SaveCountingSound(), kRate, 1, 2 * kRate)));
        playback().mode = MVPlaybackMode::RealTime;
        playback().onFrame = [this](int64_t time) {
            session.SetCurrentTime(time);
            times_.push_back(time);
        };
    }
    ~PlaybackTest() override {
        platform::setAudioClock({});
        platform::playedAudio();
    }

    MVPlayback& playback() { return session.GetPlayback(); }
    void runUntil(const std::function<bool()>& condition) {
        for (int i = 0; i < 3000 && !condition(); ++i) platform::runOnce(0.01);
        EXPECT_TRUE(condition());
    }
    static int toTime(int32_t played) { return ((played >> 16) - 1) * 4 * 1000 / kRate; }
    // Where in the file the sound stood, in milliseconds, at the start and the end of what was played.
    std::pair<int, int> heardTimes() {
        const std::vector<int32_t> played = platform::playedAudio();
        if (played.empty()) return {-1, -1};
        return {toTime(played.front()), toTime(played.back())};
    }

    std::vector<int64_t> times_;
};

TEST_F(PlaybackTest, PicturesFollowTheSound) {
    playback().Play(scene(), {.start = 500, .end = 1500});
    runUntil([this] { return !playback().IsPlaying(); });
    EXPECT_TRUE(std::ranges::is_sorted(times_));
    EXPECT_GE(times_.front(), 500);
    EXPECT_EQ(times_.back(), 1500);
    const auto [first, last] = heardTimes();
    EXPECT_NEAR(first, 500, 5);
    EXPECT_GE(last, 1495);
}

TEST_F(PlaybackTest, TheSoundHasTheSpeedOfThePictures) {
    for (const double speed : {0.5, 1.5}) {
        times_.clear();
        playback().speed = speed;
        playback().Play(scene(), {.start = 200, .end = 1700});
        runUntil([this] { return !playback().IsPlaying(); });
        EXPECT_GE(times_.front(), 200);
        EXPECT_EQ(times_.back(), 1700);
        const double heard = static_cast<double>(platform::playedAudio().size()) / 2 / kRate;
        EXPECT_GT(heard, 1.5 / speed - 0.1);
        EXPECT_LT(heard, 1.5 / speed + 1);  // the device runs on until the last frame was shown
    }
}

TEST_F(PlaybackTest, ALoopHasNoGapAndAnEditEndsIt) {
    playback().SetLooping(true);
    playback().Play(scene(), {.start = 1500, .end = 1800, .loopStart = 1000});
    runUntil([this] { return std::ranges::count(times_, 1000) >= 2; });
    const std::vector<int32_t> played = platform::playedAudio();
    int seams = 0;
    for (size_t i = 2; i < played.size(); i += 2) {
        const int step = (played[i] >> 16) - (played[i - 2] >> 16);
        if (step == 0 || step == 1) continue;
        ++seams;
        EXPECT_NEAR(toTime(played[i - 2]), 1800, 1);
        EXPECT_NEAR(toTime(played[i]), 1000, 1);
    }
    EXPECT_GE(seams, 2);

    MVEdit(session, "Правка").Change(object(0)).SetName("Звук");
    EXPECT_FALSE(playback().IsPlaying());
    platform::playedAudio();
    platform::runOnce(0.05);
    EXPECT_TRUE(platform::playedAudio().empty());
}

TEST_F(PlaybackTest, ALoopThatIsSwitchedOffEndsWithItsRepetition) {
    playback().SetLooping(true);
    playback().Play(scene(), {.start = 400, .end = 500});
    runUntil([this] { return std::ranges::count(times_, 0) >= 2; });
    playback().SetLooping(false);
    runUntil([this] { return !playback().IsPlaying(); });
    EXPECT_EQ(times_.back(), 500);
    EXPECT_EQ(std::ranges::count(times_, 0), 2);
}

// The device is far from the computer's clock, and the run is in its fifth minute.
TEST_F(PlaybackTest, PicturesStayWithTheSound) {
    platform::setAudioClock({.manual = true});
    scene().duration = 300'000;
    object(0).origin = 298'000;
    playback().Play(scene(), {.start = 298'500, .end = 300'000});
    for (int step = 0; step < 8; ++step) {
        for (int i = 0; i < 12; ++i) platform::runOnce(0.005);  // sound is made ready meanwhile
        platform::advanceAudio(kRate / 10 + step * 77);
        const int heard = 298'000 + heardTimes().second;
        runUntil([&] { return std::abs(times_.back() - heard) <= FrameLength(scene().format.frameRate); });
    }
    EXPECT_GT(times_.back(), 299'250);
}

// The canvas needs a while for each frame.
TEST_F(PlaybackTest, SomeModesLeaveNoFrameOut) {
    scene().format.frameRate = 25;
    object(0).GetVolume().SetKeyAtTime(1, 160);
    session.commands.Add(ListTimeCommands());
    int asked = 0;
    playback().isFrameShown = [&] { return ++asked % 3 == 0; };
    struct Row {
        MVPlaybackMode mode;
        std::vector<int64_t> frames;
    };
    const Row rows[] = {{MVPlaybackMode::EveryFrame, {80, 120, 160, 200}}, {MVPlaybackMode::ToLastKey, {80, 120, 160}}};
    object(0).duration = 200;
    for (const Row& row : rows) {
        times_.clear();
        playback().mode = row.mode;
        scene().currentTime = 80;
        session.commands.Run(session, kCmdPlay);
        runUntil([this] { return !playback().IsPlaying(); });
        times_.erase(std::ranges::unique(times_).begin(), times_.end());
        EXPECT_EQ(times_, row.frames);
        EXPECT_TRUE(platform::playedAudio().empty());
    }
}

TEST_F(PlaybackTest, FramesAreRenderedFirstAndThenPlayedWithSound) {
    scene().format.frameRate = 25;
    playback().mode = MVPlaybackMode::FromMemory;
    playback().Play(scene(), {.start = 400, .end = 1000});
    EXPECT_TRUE(playback().IsRendering());
    runUntil([this] {
        if (!playback().IsRendering()) return true;
        EXPECT_TRUE(platform::playedAudio().empty());
        return false;
    });
    EXPECT_EQ(times_.size(), 15) << "every frame up to the end";
    times_.clear();
    runUntil([this] { return !playback().IsPlaying(); });
    EXPECT_GE(times_.front(), 400);
    EXPECT_EQ(times_.back(), 1000);
    EXPECT_NEAR(heardTimes().first, 400, 5);
}

TEST_F(PlaybackTest, WhatWasRenderedSoFarLoopsWithItsSound) {
    scene().format.frameRate = 25;
    playback().mode = MVPlaybackMode::FromMemory;
    playback().SetLooping(true);
    playback().Play(scene(), {.start = 0, .end = 1000});
    runUntil([this] { return times_.size() >= 5; });
    playback().PlayRendered();
    const int64_t end = playback().GetRange().end;
    ASSERT_LT(end, 1000);
    times_.clear();
    runUntil([this] { return std::ranges::count(times_, 0) >= 3; });
    EXPECT_LT(std::ranges::max(times_), end);
    EXPECT_LE(toTime(std::ranges::max(platform::playedAudio())), end) << "the sound goes back with the pictures";
}

TEST(LFPSCounterTest, ReportsOnceASecond) {
    LFPSCounter counter;
    std::vector<int> rates;
    const auto showSecond = [&](int64_t start, int frames) {
        for (int i = 0; i < frames; ++i) {
            if (const auto rate = counter.Count(start + i * 1000 / frames)) rates.push_back(*rate);
        }
    };
    showSecond(500, 25);
    showSecond(1500, 30);
    showSecond(2500, 30);
    EXPECT_EQ(rates, (std::vector{25, 29}));
}

TEST_F(PlaybackTest, WithoutADeviceTheClockLeads) {
    platform::setAudioClock({.unplugged = true});
    const auto start = std::chrono::steady_clock::now();
    playback().Play(scene(), {.end = 300});
    runUntil([this] { return !playback().IsPlaying(); });
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(299));
    EXPECT_EQ(times_.back(), 300);
}

TEST_F(PlaybackTest, ADraggedTimeIsHeardForOneFrame) {
    const auto frames = static_cast<size_t>(GetScrubFrames(kRate, scene().format.frameRate));
    for (const int time : {1000, 200, 1960}) {
        scene().currentTime = time;
        platform::playedAudio();
        playback().PlayFrameSound(scene());
        std::vector<int32_t> heard;
        const auto listen = [&] {
            for (const int32_t sample : platform::playedAudio())
                if (sample) heard.push_back(sample);
            return heard.size() >= 2 * frames;
        };
        runUntil(listen);
        for (int i = 0; i < 5; ++i) platform::runOnce(0.01);
        listen();
        ASSERT_EQ(heard.size(), 2 * frames) << time;
        EXPECT_NEAR(toTime(heard.front()), time, 5);
    }
}

}  // namespace
