/*
 * Checks changes of speed that keep the pitch, changes that shift it as a tape does, and playing
 * backwards. Each test wraps a generated sound in a source and reads it like any other, so lengths
 * and positions count frames of the result, not of the input. Most sounds are tones, whose level
 * at one frequency tells whether the pitch is right.
 */
#include "audio/effects/speed.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <gmock/gmock.h>

#include "audio/effects/effects.h"
#include "tests/audio/sounds.h"

namespace {

constexpr int kRate = 44100;

TEST(Speed, KeepsThePitch) {
    for (const double speed : {0.5, 0.77, 1.0, 1.31, 2.0, 8.0, -1.0, 10.0}) {
        SCOPED_TRACE(speed);
        // Long enough for the highest speed: at 10.0, 52920 frames remain, and 44100 are read
        // below.
        const int64_t length = 12 * kRate;
        const LSoundSource source = ApplySpeedChange(MakeSound(Tone(440, length)), speed);
        // A speed of -1.0 counts by its absolute value here.
        EXPECT_NEAR(double(source->GetLength()), double(length) / std::abs(speed), 1);

        const Samples samples = ReadSamples(source, kRate);
        const double share = std::abs(speed) > 8 ? 0.7 : 0.97;  // at such speeds the grains' phases can't match
        EXPECT_GT(ToneLevel(samples, 440), share * 200000);
        EXPECT_LT(ToneLevel(samples, 440), 1.03 * 200000);
        // The largest step between neighbouring samples of such a sine, about 12538. A larger jump
        // would be a click where two pieces meet.
        const double steepest = 200000 * 2 * std::numbers::pi * 440 / kRate;
        for (int i = 1; i < kRate; i++) ASSERT_LT(std::abs(samples[i] - samples[i - 1]), 1.2 * steepest) << i;
    }
}

TEST(Speed, PlaysEachMomentAtItsTime) {
    // A tone that begins after 4 seconds.
    Samples sound(4 * kRate);
    const Samples tone = Tone(1000, 4 * kRate);
    sound.insert(sound.end(), tone.begin(), tone.end());
    for (const double speed : {0.51, 1.0, 1.3, 3.7, 12.0}) {
        const LSoundSource source = ApplySpeedChange(MakeSound(sound), speed);
        // The frame where the tone should begin: at speed 12.0, 176400 / 12 = 14700.
        const auto start = int64_t(4 * kRate / speed);
        const Samples samples = ReadSamples(source, start + 5000);
        const auto heard = std::ranges::find_if(samples, [](int32_t sample) { return std::abs(sample) > 60000; });
        // If nothing is loud enough, heard is the end, 5000 frames after start, and this fails as
        // well.
        EXPECT_NEAR(double(heard - samples.begin()), double(start), 700) << speed;

        source->SetPosition(start + 2000);
        EXPECT_EQ(source->GetPosition(), start + 2000);
        EXPECT_GT(ToneLevel(ReadSamples(source, 2000), 1000), speed > 8 ? 50000 : 190000) << speed;
    }
}

TEST(Speed, ATapeChangesThePitch) {
    for (const double speed : {0.5, 2.0, 3.3}) {
        const LSoundSource source = ApplyVarispeed(MakeSound(Tone(440, 5 * kRate)), speed);
        EXPECT_EQ(source->GetSampleRate(), kRate);
        // The pitch moves with the length: at 3.3 the tone is heard at 1452 Hz and lasts 66818
        // frames.
        EXPECT_NEAR(double(source->GetLength()), 5 * kRate / speed, 10);
        EXPECT_NEAR(ToneLevel(ReadSamples(source, kRate), 440 * speed), 200000, 5000) << speed;
    }
    EXPECT_NEAR(double(ApplyVarispeed(MakeSound(Samples(kRate)), 0.05)->GetLength()), 20 * kRate, 20);
}

TEST(Speed, BackwardsFromTheEnd) {
    const LSoundSource source = ReverseSound(MakeSound({0, 1, 2, 3, 4, 5, 6, 7, 8, 9}));
    EXPECT_EQ(ReadSamples(source, 4), (Samples{9, 8, 7, 6}));
    EXPECT_EQ(source->GetPosition(), 4);
    EXPECT_EQ(ReadSamples(source, 8), (Samples{5, 4, 3, 2, 1, 0, 0, 0}));
    // Frame -1 lies before the start and is silent; the last sample of the input follows it.
    source->SetPosition(-1);
    EXPECT_EQ(ReadSamples(source, 3), (Samples{0, 9, 8}));
}

TEST(Speed, BackwardsWithItsEchoes) {
    const Samples noise = Noise(5 * kRate, 2);
    // An echo comes from earlier sound, which backward playing reaches only later. So the echoes
    // must be worked out forwards first.
    const LSoundEchoEffect echo(50, 400);
    Samples expected = ReadSamples(echo.Apply(MakeSound(noise, kRate, 2)), 5 * kRate);
    // Mirrors whole frames, so left and right stay in their places.
    for (int i = 0; i < 5 * kRate / 2; i++)
        std::swap_ranges(&expected[2 * i], &expected[2 * i] + 2, &expected[2 * (5 * kRate - 1 - i)]);
    const Samples samples = ReadSamples(ReverseSound(echo.Apply(MakeSound(noise, kRate, 2))), 5 * kRate);
    int32_t difference = 0;
    for (size_t i = 0; i < samples.size(); i++) difference = std::max(difference, std::abs(samples[i] - expected[i]));
    EXPECT_LE(difference, 40);
}

TEST(Speed, TakesRatesAndSpeedsThatMakeNoSense) {
    for (const int32_t rate : {1, 2, 50, 192000}) {
        // By arithmetic, 1e-9 would stretch 3000 frames to 3 * 10^12, while 1e300 leaves less than
        // one. The reads must still end and give 3000 frames of two channels.
        for (const double speed : {0.0, 1e-9, -1e-9, 1e9, std::nan(""), 1e300}) {
            const Samples noise = Noise(3000, 2);
            EXPECT_EQ(ReadSamples(ApplySpeedChange(MakeSound(noise, rate, 2), speed), 3000).size(), 6000);
            EXPECT_EQ(ReadSamples(ApplyVarispeed(MakeSound(noise, rate, 2), speed), 3000).size(), 6000);
        }
    }
}

}  // namespace
