#include "editor/playback.h"

#include "audio/files/wave.h"
#include "corelib/files/path.h"
#include "editor/commands/time_commands.h"
#include "model/source_object.h"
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
    const auto start = std::chrono::steady_clock::now();
    playback().Play(scene(), 500, 1500);
    runUntil([this] { return !playback().IsPlaying(); });
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(950))
        << "the device is four times as fast";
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
        playback().Play(scene(), 200, 1700, speed);
        runUntil([this] { return !playback().IsPlaying(); });
        EXPECT_GE(times_.front(), 200);
        EXPECT_EQ(times_.back(), 1700);
        const double heard = static_cast<double>(platform::playedAudio().size()) / 2 / kRate;
        EXPECT_GT(heard, 1.5 / speed - 0.1);
        EXPECT_LT(heard, 1.5 / speed + 1);  // the device runs on until the last frame was shown
    }
}

TEST_F(PlaybackTest, ALoopStartsTheSoundAnewAndAnEditEndsIt) {
    playback().loops = true;
    playback().Play(scene(), 1500, 1800);
    runUntil([this] { return !times_.empty() && times_.back() == 0; });
    platform::playedAudio();
    runUntil([this] { return times_.back() > 100; });
    EXPECT_LT(heardTimes().second, 1000);
    MVEdit(session, "Правка").Change(object(0)).SetName("Звук");
    EXPECT_FALSE(playback().IsPlaying());
    platform::playedAudio();
    platform::runOnce(0.05);
    EXPECT_TRUE(platform::playedAudio().empty());
}

TEST_F(PlaybackTest, WithoutADeviceTheClockLeads) {
    platform::setAudioClock({.unplugged = true});
    const auto start = std::chrono::steady_clock::now();
    playback().Play(scene(), 0, 300);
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
