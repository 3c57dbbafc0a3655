/*
 * Records from clock-driven devices into memory and checks the sound as well as the order of the
 * notifications. The fixture is the recorder's listener: its callbacks put words into `events_`
 * and the time into `position_`, while a MemoryWriter takes the samples. Nothing proceeds unless
 * the event loop runs, so after Start a test waits with RunUntil, or uses Record for both steps.
 */
#include "audio/record/recorder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "corelib/settings/settings.h"
#include "platform/loop.h"
#include "tests/audio/sounds.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int kRate = 44100;
constexpr double kPitch = 441,
                 kLevel = kFullScale / 2.0;  // of the first channel; the second one has twice the frequency

class MemoryWriter : public LSoundWriter {
public:
    using LSoundWriter::LSoundWriter;
    // A frame takes one value per channel. The block that reaches `room` is still stored in full
    // before the writer fails, so there may be more frames than `room`.
    void Write(const int32_t* from, int64_t frames) override {
        samples.insert(samples.end(), from, from + frames * GetChannels());
        framesWritten_ += frames;
        if (framesWritten_ >= room) SetFailed();
    }
    void Truncate(int64_t frames) override {
        framesWritten_ = frames;
        samples.resize(static_cast<size_t>(frames * GetChannels()));
    }
    Samples samples;
    // In frames: more than six hours at 44100 Hz, so a test that wants a full disk has to lower
    // it.
    int64_t room = 1'000'000'000;
};

// The devices run twenty times as fast as real time.
class SoundRecorderTest : public testing::Test, protected LSoundRecorderNotify {
protected:
    SoundRecorderTest() { platform::setAudioClock({.speed = 20}); }
    ~SoundRecorderTest() override { platform::setAudioClock({}); }

    void OnRecordingStarted() override { events_.push_back("started"); }
    void OnWaitingForSound() override { events_.push_back("waiting"); }
    void OnRecordingStopped() override { events_.push_back("stopped"); }
    void OnRecordPosition(int64_t milliseconds) override { position_ = milliseconds; }

    // Gives up after 3000 turns, so a condition that never comes true fails the test instead of
    // hanging it. The condition is evaluated once more at the end and must not have side effects.
    void RunUntil(const std::function<bool()>& condition) {
        for (int i = 0; i < 3000 && !condition(); i++) platform::runOnce(0.01);
        EXPECT_TRUE(condition());
    }
    void Record(int64_t milliseconds, const LCountedPtr<MemoryWriter>& writer) {
        // A failed ASSERT leaves only this helper; the calling test goes on.
        ASSERT_TRUE(recorder_.Start(writer, {.timeLimit = milliseconds}));
        RunUntil([this] { return !recorder_.IsRunning(); });
    }

    const platform::App app_{"audio_tests"};
    std::vector<std::string> events_;
    int64_t position_ = 0;
    // Declared last and thus destroyed first, while the members that the callbacks write to still
    // exist.
    LSoundRecorder recorder_{this};
};

}  // namespace

TEST_F(SoundRecorderTest, RecordsTheChosenChannelUntilTheTimeIsOver) {
    // `left` and `right` are the tones expected in the stereo file. One input channel is recorded
    // to both sides, except for channel 0 of the line, which gives both of its channels.
    const struct {
        const char* device;
        int channel;
        double left, right;
        LdB gain = 0;
    } cases[] = {
        {"clock-microphone", 0, kPitch, kPitch},
        {"clock-line", 0, kPitch, 2 * kPitch},
        {"clock-line", 1, 2 * kPitch, 2 * kPitch},
        {"Line in", 1, 2 * kPitch, 2 * kPitch, -6},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.device << ", " << c.channel);
        events_.clear();
        SetInputChannelGain("clock-line", 1, c.gain);
        recorder_.device = ParseRecordDevice(c.device, c.channel);
        const auto writer = MakeCounted<MemoryWriter>(kRate, 2);
        Record(1000, writer);
        EXPECT_THAT(events_, ElementsAre("waiting", "started", "stopped"));
        EXPECT_NEAR(double(writer->GetFramesWritten()), kRate, kRate / 5);
        // That is 22050 stereo frames, or 220.5 periods of 441 Hz. Over whole half periods,
        // ToneLevel doesn't depend on where the recording began.
        writer->samples.resize(kRate);
        // -6 dB is a factor of 0.501, which is within the tolerance of 2 percent.
        const double expected = kLevel * (c.gain ? 0.5 : 1);
        EXPECT_NEAR(ToneLevel(writer->samples, c.left, kRate, 2, 0) / expected, 1, 0.02);
        EXPECT_NEAR(ToneLevel(writer->samples, c.right, kRate, 2, 1) / expected, 1, 0.02);
    }
    SetInputChannelGain("clock-line", 1, 0);
}

TEST_F(SoundRecorderTest, PausesInSilenceAndTrimsIt) {
    const auto writer = MakeCounted<MemoryWriter>(kRate, 1);
    ASSERT_TRUE(recorder_.Start(writer, {.threshold = -20, .silenceLimit = 2000}));
    RunUntil([this] { return position_ > 1000; });
    // The device falls silent. The speed is given again, since a field left out would return to
    // its default.
    platform::setAudioClock({.speed = 20, .unplugged = true});
    RunUntil([this] { return events_.size() == 3; });
    EXPECT_THAT(events_, ElementsAre("waiting", "started", "waiting"));
    // Taken before Stop, which does the trimming while the setting is on.
    const int64_t all = writer->GetFramesWritten();
    WriteSetting("Recorder", "Autotrim", "1");
    recorder_.Stop();
    WriteSetting("Recorder", "Autotrim", "0");
    EXPECT_EQ(events_.back(), "stopped");
    const auto lastHeard =
        std::find_if(writer->samples.rbegin(), writer->samples.rend(), [](int32_t s) { return s != 0; });
    // In mono a sample is a frame, so between 0.34 and 0.56 seconds of silence remain at the end.
    EXPECT_NEAR(double(lastHeard - writer->samples.rbegin()), 0.45 * kRate, 0.11 * kRate);
    EXPECT_GT(all, writer->GetFramesWritten() + kRate);
}

TEST_F(SoundRecorderTest, EndsWhenTheDiskIsFullAndStartsOnlyWithADevice) {
    const auto writer = MakeCounted<MemoryWriter>(kRate, 1);
    writer->room = kRate / 2;
    // With a time limit of 0, the full writer is what ends the recording.
    Record(0, writer);
    EXPECT_THAT(events_, ElementsAre("waiting", "started", "stopped"));
    EXPECT_FALSE(writer->Finish());
    events_.clear();
    EXPECT_FALSE(recorder_.Start(writer, {})) << "has failed";
    platform::setAudioClock({.unplugged = true});
    EXPECT_FALSE(recorder_.Start(MakeCounted<MemoryWriter>(kRate, 1), {}));
    EXPECT_EQ(GetDefaultInputDevice(), LSoundRecordDevice());
    EXPECT_THAT(events_, IsEmpty());
}

TEST_F(SoundRecorderTest, DevicesAndChannelsHaveNames) {
    EXPECT_THAT(EnumerateInputDevices(), ElementsAre("Microphone", "Line in"));
    EXPECT_THAT(ListInputChannels(0), ElementsAre("Voice"));
    EXPECT_THAT(ListInputChannels(1), ElementsAre("Канал 1", "Канал 2"));
    EXPECT_THAT(ListInputChannels(2), IsEmpty());
    // The device has two channels, so 7 falls back to channel 0; an unknown name gives the empty
    // device.
    EXPECT_EQ(ParseRecordDevice("Line in", 7), (LSoundRecordDevice{1, 0, true}));
    EXPECT_EQ(ParseRecordDevice("gone", 1), LSoundRecordDevice());
}
