/*
 * Tests playback and recording, mostly on simulated devices and at the end on the real library
 * with a dummy driver. Callbacks deliver or receive the samples, and the tests compare what was
 * played, heard or counted. With a manual clock, sound advances only by advanceAudio, so results
 * are exact to the frame; otherwise it runs on by itself, and the tests wait with eventually. A
 * stream needs its format or an open device before it starts, and keeps that format while it runs.
 */
#include "platform/audio.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <mutex>
#include <thread>

#include <gmock/gmock.h>

#include "platform/audio/audio_systems.h"

using namespace platform;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Resets the simulated sound devices after each test.
class ClockAudioTest : public testing::Test {
protected:
    ~ClockAudioTest() override {
        setAudioClock({});
        // Reading the played samples also removes them, so the next test starts with none.
        playedAudio();
    }
    AudioSystem& system_ = clockAudio();
};

// Returns samples that count up from 1 in each channel: 1, 101, 2, 102 ...
std::function<int64_t(int32_t*, int64_t)> counting(int channels, int64_t frames) {
    // The position is part of the lambda and goes on from call to call. At the end it returns
    // fewer frames than asked for: with two frames in all, the first call returns 2 and the next
    // 0.
    return [=, at = int64_t{0}](int32_t* to, int64_t asked) mutable {
        const int64_t count = std::min(asked, frames - at);
        for (int64_t i = 0; i < count; ++i) {
            ++at;
            for (int c = 0; c < channels; ++c) *to++ = static_cast<int32_t>(at + 100 * c);
        }
        return count;
    };
}

bool eventually(const std::function<bool()>& condition) {
    // Waits for at least 30 seconds before it gives up, so a slow machine doesn't fail the test.
    for (int i = 0; i < 30000 && !condition(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return condition();
}

}  // namespace

TEST_F(ClockAudioTest, PlaysTheChosenChannels) {
    EXPECT_EQ(&audio(), &system_) << "what tests run with";
    setAudioClock({.manual = true});
    const auto output = system_.openOutput("clock-headphones");
    ASSERT_TRUE(output);
    const struct {
        int channels, left, right;
        std::vector<int32_t> played;
    } cases[] = {
        {1, 0, 0, {1, 1, 2, 2}},
        {2, 0, 1, {1, 101, 2, 102}},
        {6, 5, 2, {501, 201, 502, 202}},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(output->setFormat(48000, c.channels, c.left, c.right));
        output->setCallback(counting(c.channels, 2));
        output->start();
        EXPECT_FALSE(output->setFormat(44100, 2, 0, 1)) << "running";
        // Far more time than two frames need. What follows the end of the sound must not appear
        // among the played samples.
        advanceAudio(2000);
        output->stop();
        advanceAudio(10);
        EXPECT_EQ(playedAudio(), c.played) << c.channels;
    }
    // Two channels have the numbers 0 and 1, so there is no channel 2. A rate of zero is refused
    // as well.
    EXPECT_FALSE(output->setFormat(48000, 2, 0, 2));
    EXPECT_FALSE(output->setFormat(0, 2, 0, 1));
}

TEST_F(ClockAudioTest, KeepsThePace) {
    setAudioClock({.speed = 10});
    const auto output = system_.openOutput("");
    ASSERT_TRUE(output && output->setFormat(44100, 2, 0, 1));
    // Atomic, because the callback counts while the test reads.
    std::atomic<int64_t> asked = 0;
    output->setCallback([&](int32_t*, int64_t frames) {
        asked += frames;
        return frames;
    });
    const auto start = std::chrono::steady_clock::now();
    output->start();
    EXPECT_TRUE(eventually([&] { return asked > 44100; }));
    EXPECT_TRUE(eventually([&] { return output->pending() > 0; }));
    output->stop();
    // After stop, the callback must not be asked again, though the frames it has already delivered
    // are still played.
    const int64_t atStop = asked;
    const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
    // 44100 frames are one second of sound, or 0.1 seconds at tenfold speed. The limit is a little
    // lower, as some of it is asked for in advance.
    EXPECT_GT(took.count(), 0.09);
    EXPECT_TRUE(eventually([&] { return output->pending() == 0; })) << "what was handed over is heard out";
    EXPECT_EQ(asked, atStop);
}

// After the device has vanished, playback and its clock continue without sound. New players find no device.
TEST_F(ClockAudioTest, SurvivesAVanishedDevice) {
    setAudioClock({.manual = true});
    const auto output = system_.openOutput("clock-speakers");
    const auto input = system_.openInput("clock-microphone");
    int64_t played = 0;
    std::vector<int32_t> heard;
    output->setCallback([&](int32_t* to, int64_t frames) {
        // A frame has two samples here, one for each side.
        std::fill_n(to, 2 * frames, 7);
        played += frames;
        return frames;
    });
    input->setCallback([&](const int32_t* from, int64_t frames) { heard.assign(from, from + frames); });
    EXPECT_FALSE(input->start()) << "not open yet";
    ASSERT_EQ(input->open(44100, 1, 0, 512), 512);
    output->start();
    input->start();
    advanceAudio(1);
    EXPECT_THAT(playedAudio(), ElementsAre(7, 7));

    // Unplugs the devices while both streams are running.
    setAudioClock({.manual = true, .unplugged = true});
    advanceAudio(3);
    // One frame before and three after the loss: the callback is still asked as if the device were
    // there.
    EXPECT_EQ(played, 4);
    EXPECT_THAT(playedAudio(), IsEmpty());
    // The input goes on too, but delivers silence.
    EXPECT_THAT(heard, ElementsAre(0, 0, 0));
    EXPECT_THAT(system_.outputs(), IsEmpty());
    EXPECT_THAT(system_.inputs(), IsEmpty());
    EXPECT_EQ(system_.defaultOutput(), "");
    EXPECT_FALSE(system_.openOutput(""));
    EXPECT_FALSE(system_.openInput("clock-microphone"));
}

TEST_F(ClockAudioTest, RecordsTheChosenChannel) {
    setAudioClock({.manual = true});
    const auto input = system_.openInput("clock-line");
    std::vector<int32_t> heard;
    input->setCallback([&](const int32_t* from, int64_t frames) { heard.assign(from, from + frames); });
    // The low tone thus has a period of 100 frames, and the tone on the other channel is twice as
    // high.
    const int quarter = 25;  // a quarter period of the low tone, in frames
    for (const int first : {0, 1}) {
        ASSERT_EQ(input->open(44100, 1, first, 512), 512);
        input->start();
        // The first sample is at the start of the wave, so the one after a quarter period is
        // number 26. There the low tone is at its peak, 1 << 30, and the high one, after half a
        // period, is back at zero.
        advanceAudio(quarter + 1);
        input->stop();
        ASSERT_THAT(heard, SizeIs(quarter + 1));
        EXPECT_NEAR(heard.back(), first ? 0 : 1 << 30, 1000) << "a quarter of one tone is half of the other";
    }
}

// Uses the library for real devices with its dummy driver.
TEST(SdlAudio, PlaysAndRecords) {
    // Has to be set before the library starts its audio, since it chooses the driver then.
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    AudioSystem& system = sdlAudio();
    ASSERT_THAT(system.outputs(), SizeIs(1));
    const auto output = system.openOutput(system.defaultOutput());
    ASSERT_TRUE(output);
    EXPECT_FALSE(output->start()) << "no format yet";
    ASSERT_TRUE(output->setFormat(22050, 1, 0, 0));
    std::atomic<int64_t> played = 0, recorded = 0;
    // The comma adds to the count first and then returns the frames, as if the buffer had been
    // filled.
    output->setCallback([&](int32_t*, int64_t frames) { return played += frames, frames; });
    ASSERT_TRUE(output->start());
    EXPECT_FALSE(output->setFormat(44100, 1, 0, 0)) << "running";
    // More than three full blocks show that the callback is asked again and again, not just once
    // at the start.
    EXPECT_TRUE(eventually([&] { return played > 3 * output->maxBlock(); }));
    EXPECT_GT(output->pending(), 0);
    output->stop();
    const int64_t atStop = played;

    const auto input = system.openInput("");
    ASSERT_TRUE(input);
    // The wanted block of 4410 frames becomes 4096, the next lower power of two.
    EXPECT_EQ(input->open(44100, 2, 1, 4410), 4096);
    input->setCallback([&](const int32_t*, int64_t frames) { recorded += frames; });
    EXPECT_TRUE(input->start());
    EXPECT_TRUE(eventually([&] { return recorded >= 4096; }));
    // The output stays stopped while the input records.
    EXPECT_EQ(played, atStop);
    EXPECT_FALSE(system.openOutput("no such device"));
}
