// How many seconds of stereo sound each effect processes in one second.
#include <benchmark/benchmark.h>

#include "audio/effects/effects.h"
#include "audio/effects/envelope.h"
#include "audio/effects/equalizer.h"
#include "audio/effects/speed.h"
#include "audio/effects/surround.h"
#include "tests/audio/sounds.h"

namespace {

constexpr int kRate = 44100;

// Repeats one second of two tones and noise, which costs nothing.
class Loop : public LSoundSourceBase {
public:
    // Holds one block more than a second, so a read that starts at the last frame of the second
    // still finds its samples in one piece. This holds for reads of up to kSoundBlock frames.
    Loop() : LSoundSourceBase(kRate, 2, kPeak16Bit), samples_(Tone(440, kRate + kSoundBlock, kRate, 2, 150000)) {
        const Samples other = Tone(3100, kRate + kSoundBlock, kRate, 2, 60000);
        const Samples noise = Noise(kRate + kSoundBlock, 2, 9000);
        // Both tones have a whole number of periods in a second, so they go on smoothly where the
        // sound repeats.
        for (size_t i = 0; i < samples_.size(); i++) samples_[i] += other[i] + noise[i];
    }

    void Read(int32_t* samples, int64_t frames) override {
        // Adding kRate keeps the index in range for negative positions too: -1 becomes frame
        // 44099. The factor 2 stands for the two interleaved channels.
        std::copy_n(&samples_[(position_ % kRate + kRate) % kRate * 2], frames * 2, samples);
        position_ += frames;
    }
    int64_t GetPosition() const override { return position_; }
    // 100,000 seconds, more than a day, so that measuring stays far from the end. The number of
    // frames, 4,410,000,000, needs 64 bits.
    int64_t GetLength() const override { return int64_t{kRate} * 100000; }
    void SetPosition(int64_t frame) override { position_ = frame; }

private:
    Samples samples_;
    int64_t position_ = 0;
};

// Puts the effect on top of a fresh Loop and pulls block after block through it. Creating the
// effect isn't timed; work that it puts off until the first read is.
void Play(benchmark::State& state, LSoundSource (*apply)(const LSoundSource&)) {
    const LSoundSource sound = apply(MakeCounted<Loop>());
    // Sized by the channels of the result, which an effect may change, and not by the two of the
    // source.
    Samples samples(kSoundBlock * sound->GetChannels());
    int64_t frames = 0;
    for (auto _ : state) {
        sound->Read(samples.data(), kSoundBlock);
        // Keeps the compiler from dropping the work because nobody reads the samples.
        benchmark::DoNotOptimize(samples.data());
        frames += kSoundBlock;
    }
    // Frames by rate are seconds of sound, and kIsRate divides them by the time measured: 10
    // seconds of sound in 0.1 seconds give 100.
    state.counters["times_real_time"] = benchmark::Counter(double(frames) / kRate, benchmark::Counter::kIsRate);
}

// The expression sees the source as sound. It is variadic so that commas outside parentheses can't
// split it, and the lambda captures nothing, so it converts to the function pointer that Play
// takes.
#define EFFECT(name, ...) \
    BENCHMARK_CAPTURE(Play, name, [](const LSoundSource& sound) -> LSoundSource { return __VA_ARGS__; })

EFFECT(Amplify, LSoundAmplifyEffect(80).Apply(sound));
// The second point is far away, so the level goes on changing while it is measured instead of soon
// resting at its end. The panning below does the same.
EFFECT(Envelope, MakeCounted<LSoundEnvelopeSource>(sound, std::vector<LSoundEnvelopePoint>{{0, 0}, {100000000, -1}}));
EFFECT(Pan, MakeCounted<LSoundPanSource>(sound, std::vector<LSoundPanningPoint>{{0, -1}, {100000000, 1}}));
EFFECT(Echo, LSoundEchoEffect().Apply(sound));
EFFECT(Reverb, LSoundReverbEffect().Apply(sound));
EFFECT(Chorus, LSoundChorusEffect().Apply(sound));
EFFECT(Flanger, LSoundFlangerEffect().Apply(sound));
EFFECT(Compressor, LSoundCompressorEffect().Apply(sound));
EFFECT(Distortion, LSoundDistortionEffect().Apply(sound));
EFFECT(LowPass, LSoundLowPassEffect().Apply(sound));
EFFECT(HighPass, LSoundHighPassEffect(200).Apply(sound));
EFFECT(NoiseRemoval, LSoundNoiseRemovalEffect(-20).Apply(sound));
EFFECT(Equalizer, LSoundEqualizerEffect(BuildEqualizerResponse({}, {}, kRate)).Apply(sound));
EFFECT(Surround, LSoundSurroundEffect({{-0.5, 0.5}, {0.5, 0.5}}, std::vector<LSpeaker>(6)).Apply(sound));
EFFECT(Backwards, ReverseSound(sound));
// Reverses the output of the echo, not its input, so this measures both effects together.
EFFECT(EchoBackwards, ReverseSound(LSoundEchoEffect().Apply(sound)));
EFFECT(TimeStretch, StretchTime(sound, 1.25));
EFFECT(TimeStretchTwice, StretchTime(sound, 2));
EFFECT(GrainStretch, StretchGrains(sound, 10));
// The same factor as in TimeStretch, so the two can be compared.
EFFECT(Varispeed, ApplyVarispeed(sound, 1.25));

}  // namespace
