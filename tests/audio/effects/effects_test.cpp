// The effects, applied to tones and clicks.
#include "audio/effects/effects.h"

#include <algorithm>
#include <cmath>
#include <thread>

#include <gmock/gmock.h>

#include "audio/core/samples.h"
#include "audio/effects/envelope.h"
#include "audio/effects/normalize.h"
#include "tests/audio/sounds.h"

namespace {

using testing::Each;
using testing::ElementsAre;

constexpr int kRate = 44100;

// A single sample, at frame 0.
Samples Click(int32_t height, int64_t frames, int channels = 1) {
    // Everything after frame 0 is silent, so whatever sounds later was added by the effect.
    Samples samples(frames * channels);
    std::fill_n(samples.begin(), channels, height);
    return samples;
}

Samples Applied(const LSoundEffect& effect, const Samples& samples, int channels = 1, int32_t sampleRate = kRate) {
    // Reads exactly as many frames as went in. A tail that an effect adds after the end of its
    // input is not seen.
    return ReadSamples(effect.Apply(MakeSound(samples, sampleRate, channels)), std::ssize(samples) / channels);
}

// Counts samples, not frames, so for more than one channel both numbers must be multiplied by the
// channels.
Samples Slice(const Samples& samples, int64_t first, int64_t count) {
    return Samples(samples.begin() + first, samples.begin() + first + count);
}

// The loudness of a tone after the effect, in dB, once it has settled.
double Response(const LSoundEffect& effect, double hertz, double level = 200000) {
    // Only the second of the two seconds is measured, when filters and gains have settled. The
    // result is relative to the level that went in: it is the gain of the effect, not its output
    // level.
    const Samples samples = Applied(effect, Tone(hertz, 2 * kRate, kRate, 1, level));
    return 20 * std::log10(ToneLevel(Slice(samples, kRate, kRate), hertz) / level);
}

TEST(Amplify, MultipliesAndLetsNothingWrap) {
    EXPECT_THAT(Applied(LSoundAmplifyEffect(25), {1000, -1000}), ElementsAre(250, -250));
    EXPECT_THAT(Applied(LSoundAmplifyEffect(300), {1000, -1000}), ElementsAre(3000, -3000));
    // Four times 2^30 is 2^32, which must end at the limits of 32 bits.
    EXPECT_THAT(Applied(LSoundAmplifyEffect(400), {1 << 30, -(1 << 30)}), ElementsAre(2147483647, -2147483647 - 1));
}

TEST(Envelope, FadesBetweenItsPoints) {
    // The points are given in the wrong order on purpose. The fade must still run from 1000 to
    // 2000 ms.
    const LSoundSource source = MakeCounted<LSoundEnvelopeSource>(
        MakeSound(Samples(3 * kRate, 100000)), std::vector<LSoundEnvelopePoint>{{2000, -1}, {1000, 0}});
    const Samples samples = ReadSamples(source, 3 * kRate);
    EXPECT_THAT(Slice(samples, 0, kRate + 1), Each(100000));
    // A quarter of the way from full level to silence leaves three quarters of 100000.
    EXPECT_NEAR(samples[kRate + kRate / 4], 75000, 2);
    EXPECT_NEAR(samples[2 * kRate - 1], 0, 5);
    // The last point doesn't hold its value: after it the sound is back at its full level.
    EXPECT_THAT(Slice(samples, 2 * kRate, kRate), Each(100000));

    EXPECT_EQ(EnvelopeGain(0.5), 33474947);  // 6 dB
    // The middle of a fade to -1 is not -24 dB but half the level, as the next test shows with
    // 50000. So a fade interpolates the gains of its points and not the values given for them.
    EXPECT_EQ(EnvelopeGain(-0.5), DecibelsToGain(-24));
}

TEST(Envelope, ReachesTheEndOfALongFade) {
    // The gain of a fade over ten minutes changes by less than its smallest step from frame to frame.
    const LSoundSource source = MakeCounted<LSoundEnvelopeSource>(
        MakeSound(Samples(600 * 8000, 100000), 8000), std::vector<LSoundEnvelopePoint>{{0, 0}, {600000, -1}});
    // After a seek the gain must follow from the position alone, without the frames before it
    // having been read.
    source->SetPosition(300 * 8000);
    EXPECT_NEAR(ReadSamples(source, 1)[0], 50000, 1);
    source->SetPosition(599 * 8000);
    // One second of 600 is left, and 100000 / 600 is about 167.
    EXPECT_NEAR(ReadSamples(source, 1)[0], 167, 3);
}

TEST(Pan, TurnsTheOtherSideDown) {
    const auto panned = [](double pan) {
        // The mono input comes out as two channels, so reading one frame gives two samples. Both
        // points have the same value, which keeps the pan constant.
        return ReadSamples(MakeCounted<LSoundPanSource>(MakeSound(Samples(2000, 100000)),
                                                        std::vector<LSoundPanningPoint>{{0, pan}, {1000, pan}}),
                           1);
    };
    EXPECT_THAT(panned(0), ElementsAre(100000, 100000));
    // -1 silences the first channel and 1 the second. The opposite one always keeps its full
    // level.
    EXPECT_THAT(panned(-1), ElementsAre(0, 100000));
    EXPECT_THAT(panned(1), ElementsAre(100000, 0));
    EXPECT_THAT(panned(-0.5), ElementsAre(testing::AllOf(testing::Ge(50190), testing::Le(50200)), 100000));
}

TEST(Echo, RepeatsMoreAndMoreQuietly) {
    const Samples samples = Applied(LSoundEchoEffect(50, 100), Click(1000, 20000, 2), 2);
    // 100 ms are 4410 frames, and each frame has two samples.
    const int64_t delay = 2 * 4410;
    for (const int64_t channel : {0, 1})
        for (const auto& [repeat, height] : {std::pair(0, 1000), {1, 500}, {2, 250}, {3, 125}})
            EXPECT_EQ(samples[repeat * delay + channel], height);
    // The click and its repeats at frames 4410, 8820, 13230 and 17640 fit into 20000 frames: five
    // frames of two samples.
    EXPECT_EQ(std::ranges::count_if(samples, [](int32_t sample) { return sample != 0; }), 10);

    // The loudest result is limited and doesn't overflow.
    const Samples loud = Applied(LSoundEchoEffect(99, 1), Samples(50000, 1 << 28));
    // With 99 % of each repeat kept, the sum passes 2^31 after about eight of them. A wrapped sum
    // would be negative.
    EXPECT_GT(*std::ranges::min_element(loud), 0);
}

TEST(Reverb, IsATailThatDecays) {
    const auto energy = [](const Samples& samples, int64_t first) {
        double sum = 0;
        // Sums the squares over 4410 samples, a tenth of a second, so that single reflections
        // hardly matter.
        for (const int32_t sample : Slice(samples, first, 4410)) sum += double(sample) * sample;
        return sum;
    };
    const Samples bathroom = Applied(LSoundReverbEffect(250, 50), Click(400000, kRate));
    const Samples hangar = Applied(LSoundReverbEffect(4000, 50), Click(400000, kRate));
    // The direct sound comes out at twice its height with the default levels.
    EXPECT_EQ(bathroom[0], 800000);
    EXPECT_THAT(Slice(bathroom, 1, 1000), Each(0));  // silent until the nearest wall reflects the sound
    EXPECT_GT(energy(bathroom, 2000), 1e6);
    EXPECT_LT(energy(bathroom, 30000), energy(bathroom, 2000) / 1000);
    EXPECT_GT(energy(hangar, 30000), energy(bathroom, 30000) * 100);

    const Samples dry = Applied(LSoundReverbEffect(250, 50, -127, -6), Click(400000, kRate));
    // -127 dB takes the reverb away and -6 dB is a factor of 0.50119, applied to the doubled
    // click: 800000 * 0.50119 = 400950.
    EXPECT_NEAR(dry[0], 400950, 1);
    EXPECT_THAT(Slice(dry, 1, kRate - 1), Each(0));

    // Stored projects may hold longer decays than the dialog allows.
    const Samples endless = Applied(LSoundReverbEffect(5000, 0), Click(400000, 10 * kRate));
    // Compares the tenth of a second after 9 s with the one after 1 s. Feedback that didn't lose
    // energy would fail here.
    EXPECT_LT(energy(endless, 9 * kRate), energy(endless, kRate));
}

TEST(Chorus, AddsTwoCopies) {
    const Samples samples = Applied(LSoundChorusEffect(40, 0.5, 0, 100), Click(1000, 3000, 2), 2);
    EXPECT_EQ(samples[0], 1000);
    // 40 ms are 1764 frames. Both copies fall on the same frame with these settings and add up to
    // 1500.
    EXPECT_EQ(samples[2 * 1764], 1500);
    EXPECT_EQ(samples[2 * 1764 + 1], 1500);
    // Only the click and the joined copies are not zero, each in two channels.
    EXPECT_EQ(std::ranges::count(samples, 0), 6000 - 4);
}

TEST(Flanger, SweepsItsDelay) {
    // Clicks every 100 ms. The copy of each one comes 10 ms later, varying by up to 5 ms.
    Samples clicks(kRate);
    for (int i = 0; i < kRate; i += kRate / 10) clicks[i] = 100000;
    const Samples samples = Applied(LSoundFlangerEffect(10, 1, 50, 100), clicks);
    for (int i = 0; i < 10; i++) {
        const auto click = samples.begin() + i * (kRate / 10);
        // The search starts after the click itself and ends before the next one. The copy comes at
        // most 661 frames later, well within the 4410 between clicks.
        const auto copy = std::max_element(click + 1, click + kRate / 10);
        const double time = double(i) / 10 + 0.01;
        // The sweep takes one second, and its phase counts at the time the copy arrives. For the
        // click at 0.2 s that is 0.21 s, so the delay is about 441 + 213 = 654 frames.
        EXPECT_NEAR(double(copy - click), 441 + 220 * std::sin(2 * 3.14159 * time), 8) << i;
        EXPECT_GE(*copy, 45000);
    }
}

TEST(Flanger, TakesSettingsBeyondAllRanges) {
    // Huge and negative settings have to be brought into range before they are used as delays, or
    // reading would reach outside the stored sound.
    EXPECT_EQ(Applied(LSoundFlangerEffect(1e9, 1e300, 1e9, 1e9), Noise(20000, 3), 3).size(), 60000);
    EXPECT_EQ(Applied(LSoundFlangerEffect(-1e9, -5, -1e9, -1e9), Noise(20000, 3), 3).size(), 60000);
}

TEST(Compressor, LevelsLoudSounds) {
    // Levels count as in the player's meter, where this tone shows about 0 dB.
    const double zeroDecibels = std::sqrt(8388626.0 * 2) * 32;
    const auto response = [&](const LSoundEffect& effect, double decibels) {
        // Takes the input level in dB and returns the change in dB, so the output level is the sum
        // of both.
        return Response(effect, 1000, zeroDecibels * std::pow(10, decibels / 20));
    };
    const LSoundCompressorEffect limit(-10, 0, 100, 4);
    // A tone at 10 dB comes out at 4 dB, while one at 0 dB passes unchanged.
    EXPECT_NEAR(response(limit, 10), -6, 0.3);
    EXPECT_NEAR(response(limit, 0), 0, 0.1);

    const LSoundCompressorEffect compressor(-20, 0.5, 45, 0);  // halves what exceeds the threshold
    // The outputs are -20, -5 and 0 dB. Between the last two, 10 dB more at the input give only 5
    // dB more at the output.
    EXPECT_NEAR(response(compressor, -30), 10, 0.3);
    EXPECT_NEAR(response(compressor, -10), 5, 0.3);
    EXPECT_NEAR(response(compressor, 0), 0, 0.3);

    // Gains for quiet passages are limited to 32 bits.
    EXPECT_NEAR(response(LSoundCompressorEffect(), -40), 42, 0.5);
}

TEST(Compressor, RecoversAfterALoudPassage) {
    Samples sound = Tone(1000, kRate, kRate, 1, 500000);
    const Samples quiet = Tone(1000, 3 * kRate, kRate, 1, 20000);
    sound.insert(sound.end(), quiet.begin(), quiet.end());
    // One loud second is followed by three quiet ones, so the times below tell how far the gain
    // has recovered.
    const Samples samples = Applied(LSoundCompressorEffect(0, 0, 45, 0), sound);
    const auto level = [&](double second) {
        return ToneLevel(Slice(samples, int64_t(second * kRate), kRate / 10), 1000);
    };
    EXPECT_LT(level(0.8), 200000);
    EXPECT_LT(level(1), 10000);  // the gain is still reduced
    EXPECT_LT(level(1), level(1.2));
    // Two seconds after the loud part the quiet tone has its own level again.
    EXPECT_NEAR(level(3), 20000, 200);
}

TEST(Distortion, BendsTheWave) {
    // The threshold of 0 dB is 131072, which stays as it is. At 50 % the result is halfway between
    // the input and the bent wave: 262144 and 131072 give 196608. Negative halves are rounded
    // down, hence -21791.
    EXPECT_THAT(Applied(LSoundDistortionEffect(50, 0), {16384, 65536, 131072, 262144, -16384}),
                ElementsAre(21790, 72745, 131072, 196608, -21791));
    // At 100 % nothing gets past the threshold: -20 dB is a tenth of 131072, about 13107.
    EXPECT_THAT(Applied(LSoundDistortionEffect(100, -20), {13107, 500000, -500000}), ElementsAre(13105, 13105, -13105));
    const Samples noise = Noise(1000);
    EXPECT_EQ(Applied(LSoundDistortionEffect(0, -20), noise), noise);
    // Distortion adds overtones.
    const Samples tone = Applied(LSoundDistortionEffect(100, -20), Tone(441, kRate));
    EXPECT_GT(ToneLevel(tone, 3 * 441), 3000);
    // The curve bends both halves of the wave alike, and such a curve adds only odd multiples of
    // the tone. The double frequency must therefore be nearly absent.
    EXPECT_LT(ToneLevel(tone, 2 * 441), 30);
}

TEST(LowPass, TakesAwayHighTones) {
    const LSoundLowPassEffect filter(1000);
    EXPECT_NEAR(Response(filter, 50), 0, 0.1);
    EXPECT_NEAR(Response(filter, 1000), -3, 0.3);
    // Two octaves above the limit cost 12 dB, so the slope is 6 dB per octave.
    EXPECT_NEAR(Response(filter, 4000), -12, 0.6);
    const Samples step = Applied(LSoundLowPassEffect(1600), Samples(1000, 1000));
    // The first step is 1 - exp(-2 * pi * 1600 / 44100), about 0.204 of the input. After that the
    // output only rises and reaches 1000 exactly, without overshooting or stopping short.
    EXPECT_EQ(step[0], 204);
    EXPECT_TRUE(std::ranges::is_sorted(step));
    EXPECT_EQ(step.back(), 1000);
}

TEST(HighPass, TakesAwayLowTones) {
    const LSoundHighPassEffect filter(1000);
    EXPECT_NEAR(Response(filter, 10000), 0, 0.1);
    EXPECT_NEAR(Response(filter, 1000), -3, 0.3);
    // Two octaves below the limit cost 24 dB, twice the slope of the low pass.
    EXPECT_NEAR(Response(filter, 250), -24, 0.5);

    // The lowest frequencies need the highest precision. 0 means 10 Hz.
    for (const int hertz : {1, 0, 30}) {
        const Samples samples = Applied(LSoundHighPassEffect(hertz), Tone(1000, 4 * kRate));
        double sum = 0;
        for (const int32_t sample : Slice(samples, 3 * kRate, kRate)) sum += sample;
        // The mean over the last of four seconds shows a constant offset, which rounding errors in
        // the filter's state could build up.
        EXPECT_NEAR(sum / kRate, 0, 50) << hertz;
        EXPECT_NEAR(ToneLevel(Slice(samples, 3 * kRate, kRate), 1000), 200000, 200) << hertz;
    }
    // A constant input is the lowest tone of all and must have faded away after two seconds.
    EXPECT_NEAR(Applied(LSoundHighPassEffect(0), Samples(2 * kRate, 100000)).back(), 0, 1);
}

TEST(NoiseRemoval, ClosesTheBandsThatHoldOnlyNoise) {
    const LSoundNoiseRemovalEffect effect(-20);  // bands below a peak of about 13107 are closed
    // The noise stays below 5000 in total, so no band can reach the threshold and the output is
    // exactly zero.
    EXPECT_THAT(Applied(effect, Noise(kRate, 1, 5000)), Each(0));

    // A loud tone keeps its own band open, while the hiss above it is removed.
    Samples sound = Tone(700, 2 * kRate, kRate, 1, 400000);
    const Samples hiss = Tone(9000, 2 * kRate, kRate, 1, 5000);
    std::ranges::transform(sound, hiss, sound.begin(), std::plus());
    // The first second is left out, while the bands are still opening and closing.
    const Samples samples = Slice(Applied(effect, sound), kRate, kRate);
    EXPECT_GT(ToneLevel(samples, 700), 250000);
    EXPECT_LT(ToneLevel(samples, 9000), 2500);

    // The lowest level still has a valid factor.
    EXPECT_GT(ToneLevel(Applied(LSoundNoiseRemovalEffect(-127), Tone(700, kRate)), 700), 150000);
}

// Measuring a long sound takes several steps, between which the player's thread does other work.
TEST(Normalize, MeasuresASoundInStepsAndOnlyOnce) {
    class SlowSound : public MemorySound {
    public:
        using MemorySound::MemorySound;
        void Read(int32_t* samples, int64_t frames) override {
            // The delay makes the measuring last longer than one step. From memory alone it might
            // be done at once.
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
            MemorySound::Read(samples, frames);
        }
    };
    constexpr int64_t length = 30 * kSoundBlock;
    // The end is given in milliseconds, and the division rounds down. One more makes sure that the
    // last frames are included.
    const auto all = std::make_shared<LSoundParts>(std::vector{LSoundPart{0, 1000 * length / kRate + 1}});
    const auto make = [&] { return NormalizeSound(MakeCounted<SlowSound>(Tone(500, length)), all, 50, "a sound"); };
    // Both sounds are made before either is measured. What they share is the list of parts.
    const LSoundSource sound = make(), other = make();
    sound->SetPosition(1000);
    // Starts at 1 to count the last call too, the one that returns true and ends the loop.
    int steps = 1;
    while (!sound->Prepare()) ++steps;
    EXPECT_GT(steps, 2);
    // Measuring reads the source from elsewhere, but the listener's position must not move.
    EXPECT_EQ(sound->GetPosition(), 1000);
    // 50 means that the loudest sample is brought to half of the 16-bit peak.
    EXPECT_NEAR(ToneLevel(ReadSamples(sound, kRate), 500), kPeak16Bit / 2, 1000);
    // The first call succeeds, although this sound is as slow as the other: the measured result is
    // used again.
    EXPECT_TRUE(other->Prepare());
}

}  // namespace
