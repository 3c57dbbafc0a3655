/*
 * Plays sounds on a simulated audio device and compares what the device received with what the
 * source held. The fixture is the player's listener and records its events, position and levels
 * while RunUntil() turns the event loop. playedAudio() hands over the samples played since the
 * last call, so calling it also clears them. The last test drives LSoundOutput directly, with a
 * clock that moves only on request.
 */
#include "audio/device/player.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/loop.h"
#include "tests/audio/sounds.h"

using testing::Each;
using testing::ElementsAre;
using Step = LSoundOutput::Step;

namespace {

constexpr int kRate = 44100;

// The device runs twenty times as fast as real time.
class SoundPlayerTest : public testing::Test, protected LSoundPlayerNotify {
protected:
    SoundPlayerTest() { platform::setAudioClock({.speed = 20}); }
    // The clock and the played samples are global, so they are reset for the next test.
    ~SoundPlayerTest() override {
        platform::setAudioClock({});
        platform::playedAudio();
    }

    void OnPlayStarted() override {
        events_.push_back("started");
        // Positions may only grow within one sound. A new sound starts the comparison in
        // OnPlayPosition() afresh.
        position_ = 0;
    }
    void OnPlayStopped() override {
        events_.push_back("stopped");
        // The function is taken out before it is called, so it runs once, even if it starts a
        // sound that stops later.
        if (onStopped_) std::exchange(onStopped_, nullptr)();
    }
    void OnPlayPosition(int64_t milliseconds) override {
        EXPECT_GE(milliseconds, position_);
        position_ = milliseconds;
    }
    void OnPlayLevels(const LDBMultiChannel& levels) override { loudest_ = std::max(loudest_, levels.decibels[0]); }

    void RunUntil(const std::function<bool()>& condition) {
        // The number of turns is limited, so a condition that never comes true fails the test
        // instead of hanging it.
        for (int i = 0; i < 3000 && !condition(); i++) platform::runOnce(0.01);
        EXPECT_TRUE(condition());
    }
    void RunToEnd() {
        RunUntil([this] { return !player_.IsPlaying(); });
    }

    const platform::App app_{"audio_tests"};
    std::vector<std::string> events_;
    std::function<void()> onStopped_;
    int64_t position_ = 0;
    LdB loudest_ = kSilentLevel;
    // Declared last, the player is destroyed first, while the app and the fields that its
    // notifications use still exist.
    LSoundPlayer player_{this};
};

// The samples that the device gets: two channels, at its own scale.
std::vector<int32_t> ToDevice(const Samples& samples, int channels) {
    std::vector<int32_t> device;
    for (size_t i = 0; i < samples.size(); i += channels) {
        device.push_back(samples[i] * 4096);
        // A mono sample goes to both sides. Of more than two channels only the first two are
        // heard.
        device.push_back(samples[i + (channels > 1 ? 1 : 0)] * 4096);
    }
    return device;
}

}  // namespace

TEST_F(SoundPlayerTest, PlaysToTheEndWhatTheSourceGives) {
    const struct {
        int32_t rate;
        int channels;
    } cases[] = {{22050, 1}, {44100, 2}, {29, 1}, {8000, 40}};
    for (const auto& [rate, channels] : cases) {
        SCOPED_TRACE(testing::Message() << rate << " Hz, " << channels << " channels");
        // As many frames as the rate make one second in each case, hence the final position of
        // 1000 ms. The device gets the frames one for one, even at 29 Hz.
        const Samples samples = Noise(rate, channels);
        events_.clear();
        ASSERT_TRUE(player_.Play(MakeCounted<MemorySound>(samples, rate, channels, 200000)));
        RunToEnd();
        EXPECT_THAT(events_, ElementsAre("started", "stopped"));
        EXPECT_EQ(position_, 1000);
        EXPECT_EQ(platform::playedAudio(), ToDevice(samples, channels));
    }
    EXPECT_GT(loudest_, -20);
}

TEST_F(SoundPlayerTest, StartsAtThePositionAndStopsAtOnce) {
    const LSoundSource sound = MakeSound(Tone(440, 60 * kRate));
    sound->SetPosition(10 * kRate);
    ASSERT_TRUE(player_.Play(sound));
    // The time counts from the beginning of the sound, not from where playing began.
    EXPECT_GE(player_.GetTime(), 10000);
    RunUntil([this] { return player_.GetTime() > 12000; });
    player_.Stop();
    EXPECT_LT(position_, 60000);
    // The loop doesn't run between Stop() and this line, so the notification must come from within
    // Stop().
    EXPECT_THAT(events_, ElementsAre("started", "stopped"));
    // Throws away what was played until now. Whatever appeared after this would have been left in
    // the queue.
    platform::playedAudio();
    platform::runOnce(0.05);
    EXPECT_TRUE(platform::playedAudio().empty());
}

TEST_F(SoundPlayerTest, ALoudSoundIsLimited) {
    // The tone is almost four times as high as the full scale of 524288.
    ASSERT_TRUE(player_.Play(MakeSound(Tone(440, kRate, kRate, 1, 2000000))));
    RunToEnd();
    const auto played = platform::playedAudio();
    EXPECT_EQ(played.size(), 2 * kRate);
    EXPECT_LE(GetSamplePeak(played.data(), kRate, 2), int64_t{kPeak16Bit} * 4096);
}

TEST_F(SoundPlayerTest, WhatCannotPlayStopsWhatDid) {
    const LSoundSource sound = MakeSound(Tone(440, 60 * kRate));
    ASSERT_TRUE(player_.Play(sound));
    // A failed Play() still ends the sound before it, but reports no start of its own.
    EXPECT_FALSE(player_.Play(MakeFailedSoundSource(LSoundStatus::CannotOpen)));
    EXPECT_THAT(events_, ElementsAre("started", "stopped"));
    EXPECT_FALSE(player_.IsPlaying());
    platform::setAudioClock({.unplugged = true});
    LSoundPlayer other(this);
    EXPECT_FALSE(other.Play(sound)) << "without a device";
    EXPECT_THAT(events_, ElementsAre("started", "stopped"));
}

TEST_F(SoundPlayerTest, AListenerMayStartTheNextSound) {
    onStopped_ = [this] { EXPECT_TRUE(player_.Play(MakeSound(Tone(440, kRate / 2)))); };
    ASSERT_TRUE(player_.Play(MakeSound(Tone(440, kRate / 4))));
    // Two starts and two stops. The first sound ends at 250 ms, so a position of 500 can only come
    // from the second.
    RunUntil([this] { return events_.size() == 4; });
    EXPECT_EQ(position_, 500);
    EXPECT_FALSE(player_.IsPlaying());
}

TEST_F(SoundPlayerTest, ASoundThatGrowsIsPlayedToItsRealEnd) {
    class Growing : public MemorySound {
    public:
        using MemorySound::MemorySound;
        int64_t GetLength() const override { return isGrowing ? kRate / 2 : kRate; }
        bool IsGrowing() const override { return isGrowing; }
        // Atomic because the player may read it on its own thread while the test changes it.
        std::atomic<bool> isGrowing = true;
    };
    const auto sound = MakeCounted<Growing>(Tone(440, kRate), kRate, 1, 200000);
    ASSERT_TRUE(player_.Play(sound));
    // The player has reached the end of what exists and must wait there instead of stopping.
    RunUntil([this] { return position_ == 500; });
    EXPECT_TRUE(player_.IsPlaying());
    sound->isGrowing = false;
    RunToEnd();
    EXPECT_EQ(position_, 1000);
}

TEST(SoundOutput, KeepsWhatTheDeviceNeedsWhenTheRestIsDropped) {
    platform::setAudioClock({.manual = true});
    platform::playedAudio();
    Samples samples(kRate);
    // Each frame has a value of its own, so a lost or repeated one shows up in the comparison at
    // the end.
    for (int i = 0; i < kRate; i++) samples[static_cast<size_t>(i)] = i;
    const auto sound = MakeCounted<MemorySound>(samples, kRate, 1, kRate);
    LSoundOutput output;
    ASSERT_TRUE(output.Open(sound));
    while (output.GetQueuedFrames() < 20000) EXPECT_EQ(output.Fill(), Step::Filled);
    EXPECT_EQ(output.GetPosition(), 0);
    ASSERT_TRUE(output.Start());
    platform::advanceAudio(500);
    const int64_t queued = output.GetQueuedFrames(), position = sound->GetPosition();
    output.DropQueued();
    EXPECT_EQ(output.GetQueuedFrames(), 1024);
    // The source goes back by the frames that were dropped, so that they are read again. With
    // 20000 in the queue, it would go back by 18976.
    EXPECT_EQ(sound->GetPosition(), position - (queued - 1024));
    while (output.Fill() == Step::Filled) {
    }
    // This is more time than the sound needs. The position still ends at its last frame.
    platform::advanceAudio(2 * kRate);
    EXPECT_EQ(platform::playedAudio(), ToDevice(samples, 1)) << "neither a gap nor a repetition";
    EXPECT_EQ(output.GetPosition(), kRate);
    output.Stop();
    // This test has no fixture to restore the clock.
    platform::setAudioClock({});
}
