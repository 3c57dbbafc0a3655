// Chorus and flanger: add copies of the sound whose delays vary periodically.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/effects/effects.h"
#include "corelib/base/geometry.h"

namespace {

constexpr double kLongestDelay = 100;  // in milliseconds

// Presets list their values in the order of the parameters, and Value counts them in the same
// order, so the gain is Value(0) here but Value(3) in the flanger.
constexpr LSoundEffectTable kChorusTable = {
    "Хор",
    4,
    {{"Процент усиления", "%", LSoundParamKind::Int32, 1, 100, 70},
     {"Время задержки", "ms", LSoundParamKind::Int32, 10, kLongestDelay, 40},
     {"Частота модуляции", "Гц", LSoundParamKind::Double, 0, 2, 0.5, 0.01},
     {"Глубина модуляции", "%", LSoundParamKind::Int32, 0, 30, 5}},
    {{"Сильный", {80, 40, 0.5, 5}}, {"Средний", {80, 65, 0.5, 5}}, {"Мягкий", {50, 40, 0.5, 5}}},
    {{8192, LChunkKind::Int32, 1},
     {8193, LChunkKind::Float, 2},
     {8194, LChunkKind::Int32, 3},
     {8195, LChunkKind::Int32, 0}}};

constexpr LSoundEffectTable kFlangerTable = {
    "Фланжер",
    7,
    {{"Задержка", "ms", LSoundParamKind::Int32, 0, kLongestDelay, 5},
     {"Частота модуляции", "Гц", LSoundParamKind::Double, 0, 10, 0.5, 0.01},
     {"Глубина модуляции", "%", LSoundParamKind::Int32, 0, 100, 70},
     {"Усиление", "%", LSoundParamKind::Int32, 0, 100, 60}},
    {{"Сильный", {5, 0.5, 70, 100}}, {"Средний", {5, 0.5, 70, 90}}, {"Мягкий", {5, 0.5, 70, 50}}},
    {{8192, LChunkKind::Int32, 0},
     {8193, LChunkKind::Float, 1},
     {8194, LChunkKind::Int32, 2},
     {8195, LChunkKind::Int32, 3}}};

// A delayed copy of the sound.
struct Voice {
    double hertz;     // the frequency at which the delay varies
    double gains[2];  // for even and odd channels
};

// Keeps recent input in a ring and adds copies of it to the sound, each read at a delay that
// follows a sine. The ring must reach back by the longest delay, one more frame for interpolation,
// and the current frame, hence the 2 in its size. At 44100 Hz, 40 ms and a depth of 5% give a
// delay of 1764 frames, a depth of 88 and a ring of 1854.
class LSoundSwingingDelay : public LSoundProcessor {
public:
    // The members are initialised in the order of their declaration, and each size depends on the
    // ones before it. Fractions of a millisecond or of a percent are dropped.
    LSoundSwingingDelay(const LSoundSource& input, double milliseconds, double depthPercent, std::vector<Voice> voices)
        : LSoundProcessor(input),
          delay_(MillisecondsToSamples(int64_t(std::clamp(milliseconds, 0.0, kLongestDelay)), GetSampleRate())),
          depth_(int64_t(std::clamp(depthPercent, 0.0, 100.0)) * delay_ / 100),
          ringFrames_(delay_ + depth_ + 2),
          ring_(ringFrames_ * GetChannels()),
          voices_(std::move(voices)) {
        // The copies add to the sound, so the input's peak no longer holds.
        SetPeak(std::max(GetPeak(), kUnknownPeak));
    }

private:
    void Process(int32_t* samples, int64_t frames) override {
        const int channels = GetChannels();
        for (int64_t i = 0; i < frames; i++, samples += channels) {
            // Stored before the copies are added to `samples`, so the ring holds only input and
            // the copies aren't repeated in turn. It also makes a delay of 0 read the current
            // frame.
            std::copy_n(samples, channels, &ring_[place_ * channels]);
            for (const Voice& voice : voices_) {
                // The delay depends only on the position, so the result is the same wherever playback starts.
                const double turns = voice.hertz * double(BlockStart() + i) / GetSampleRate();
                // The depth is at most the delay, so the result can't fall below 0, which would be
                // a frame not read yet.
                const double delay = double(delay_) + double(depth_) * std::sin(2 * std::numbers::pi * turns);
                const auto whole = int64_t(delay);
                const double part = delay - double(whole);
                const int32_t* const later = Delayed(whole);
                const int32_t* const earlier = Delayed(whole + 1);
                for (int channel = 0; channel < channels; channel++) {
                    // Interpolates between two neighbouring frames, since jumps between whole
                    // delays would be audible. A delay of 100.25 takes three quarters of the frame
                    // 100 back and one quarter of the frame 101 back.
                    const double copy = later[channel] * (1 - part) + earlier[channel] * part;
                    samples[channel] = SaturateSample(samples[channel] + int64_t(copy * voice.gains[channel % 2]));
                }
            }
            place_ = place_ + 1 == ringFrames_ ? 0 : place_ + 1;
        }
    }

    // `frames` must be from 0 to `ringFrames_` - 1, so one correction is enough: 30 frames before
    // place 10 in a ring of 1854 is place 1834.
    const int32_t* Delayed(int64_t frames) const {
        const int64_t place = place_ - frames;
        return &ring_[(place < 0 ? place + ringFrames_ : place) * GetChannels()];
    }

    // Removes sound from before the restart. `place_` can stay, since in an empty ring each place
    // is equal.
    void Restart() override { std::ranges::fill(ring_, 0); }
    int64_t Memory() const override { return ringFrames_; }
    // After Restart, it takes this many frames until the ring holds only real input again.
    int64_t RunUp() const override { return Memory(); }

    const int64_t delay_, depth_;  // in frames
    const int64_t ringFrames_;
    std::vector<int32_t> ring_;  // the most recent input
    int64_t place_ = 0;
    const std::vector<Voice> voices_;
};

}  // namespace

// The arguments are put into the order of the table, where the gain comes first.
LSoundChorusEffect::LSoundChorusEffect(double delayMilliseconds, double hertz, double depthPercent, double gainPercent)
    : LSoundTableEffect(kChorusTable, {gainPercent, delayMilliseconds, hertz, depthPercent}) {}

LSoundSource LSoundChorusEffect::Apply(const LSoundSource& input) const {
    const double gain = Value(0) / 100, hertz = Value(2);
    // The voices swing at different speeds, for example 0.375 and 0.625 Hz for 0.5 Hz, so they
    // drift against each other. Each is twice as loud on one side, which widens stereo sound; a
    // mono sound uses only the first gain of each.
    const std::vector<Voice> voices = {{hertz * 0.75, {gain, gain / 2}}, {hertz * 1.25, {gain / 2, gain}}};
    return MakeCounted<LSoundSwingingDelay>(input, Value(1), Value(3), voices);
}

LSoundFlangerEffect::LSoundFlangerEffect(double delayMilliseconds, double hertz, double depthPercent,
                                         double gainPercent)
    : LSoundTableEffect(kFlangerTable, {delayMilliseconds, hertz, depthPercent, gainPercent}) {}

LSoundSource LSoundFlangerEffect::Apply(const LSoundSource& input) const {
    const double gain = Value(3) / 100;
    // A single voice, equal on both sides. At 48000 Hz, 5 ms and a depth of 70% make its delay
    // swing between 72 and 408 frames.
    return MakeCounted<LSoundSwingingDelay>(input, Value(0), Value(2), std::vector<Voice>{{Value(1), {gain, gain}}});
}
