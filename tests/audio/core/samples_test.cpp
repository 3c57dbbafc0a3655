/*
 * Pins down the arithmetic on samples: peaks, mean squares, decibels, gains and the conversion to
 * and from the device's scale. The expected numbers fix how results are rounded and that they stop
 * at the limits of 32 bits instead of wrapping.
 */
#include "audio/core/samples.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

constexpr int32_t kLeast = std::numeric_limits<int32_t>::min(), kGreatest = std::numeric_limits<int32_t>::max();

TEST(Samples, PeaksAndLevelsOfAChannel) {
    const int32_t stereo[] = {5, -9, 7, 3};
    EXPECT_EQ(GetChannelPeak(0, stereo, 2, 2), 7);
    EXPECT_EQ(GetChannelPeak(1, stereo, 2, 2), 9);
    EXPECT_EQ(GetSamplePeak(stereo, 2, 2), 9);
    // The magnitude of the least value is one more than an int32_t can hold, so it is reduced to
    // the greatest.
    EXPECT_EQ(GetSamplePeak(&kLeast, 1, 1), kGreatest);

    const int32_t square[] = {kFullScale, 0, -kFullScale, 0};
    // Samples are divided by 32 before they are squared: 524288 / 32 = 16384, and its square is
    // 268435456. The silent second channel halves the mean over all samples.
    EXPECT_EQ(GetChannelMeanSquare(0, square, 2, 2), 268435456u);
    EXPECT_EQ(GetChannelMeanSquare(1, square, 2, 2), 0u);
    EXPECT_EQ(GetSampleMeanSquare(square, 2, 2), 134217728u);
    EXPECT_EQ(GetSampleMeanSquare(square, 0, 2), 0u);
    const int32_t loud[] = {4 * kFullScale, 4 * kFullScale};  // its square needs 33 bits
    EXPECT_EQ(MeanSquareToDecibels(GetSampleMeanSquare(loud, 2, 1)), 27);
}

TEST(Samples, Decibels) {
    EXPECT_EQ(PeakToDecibels(0), kSilentLevel);
    EXPECT_EQ(PeakToDecibels(131072), 0);
    EXPECT_EQ(PeakToDecibels(262144), 6);
    EXPECT_EQ(PeakToDecibels(65536), -6);
    EXPECT_EQ(MeanSquareToDecibels(0), kSilentLevel);
    EXPECT_EQ(MeanSquareToDecibels(8388626), 0);
    EXPECT_EQ(MeanSquareToDecibels(268435456), 15);

    EXPECT_EQ(DecibelsToGain(-127), 0);
    EXPECT_EQ(DecibelsToGain(0), kUnityGain);
    EXPECT_EQ(DecibelsToGain(6) >> 15, 1021);
    EXPECT_EQ(DecibelsToGain(127), kGreatest);
    // 42 dB is the highest whole level whose gain fits: 2^24 * 125.9 is just below 2^31.
    for (int decibels = -126; decibels <= 42; decibels++) EXPECT_EQ(GainToDecibels(DecibelsToGain(decibels)), decibels);
}

TEST(Samples, GainsSaturateInsteadOfWrapping) {
    int32_t samples[] = {-3, 1000, kFullScale * 4, kLeast};
    // 512 stands for a factor of 1 here, not kUnityGain. Half of -3 is rounded down to -2.
    ApplySampleGain(256, samples, 2);
    ApplySampleGain(512 * 2000, samples + 2, 2);
    EXPECT_THAT(samples, testing::ElementsAre(-2, 500, kGreatest, kLeast));

    int32_t sums[] = {5, -5, kGreatest, kLeast, kGreatest, kLeast, -1};
    const int32_t added[] = {-7, 7, 1, -1, kLeast, kLeast, kGreatest};
    AddSamples(sums, added, 7);
    EXPECT_THAT(sums, testing::ElementsAre(-2, 2, kGreatest, kLeast, -1, kLeast, kGreatest - 1));

    EXPECT_EQ(MultiplyGain(1234567, kUnityGain), 1234567);
    EXPECT_EQ(MultiplyGain(-4096, kUnityGain / 2), -2048);
    // The exact product is far below the 32-bit range, so only a wrapped result would fail.
    EXPECT_LT(MultiplyGain(kLeast, kGreatest), -2000000000);
}

TEST(Samples, DeviceSamplesNeverChangeTheirSign) {
    const int32_t device[] = {2047, 2048, kGreatest, kLeast};
    int32_t samples[4];
    DeviceToSamples(samples, device, 4);
    // Dividing by 4096 rounds to the nearest value: 2047 gives 0 and 2048 gives 1. The greatest
    // value would round up to kFullScale and is held one below it.
    EXPECT_THAT(samples, testing::ElementsAre(0, 1, kFullScale - 1, -kFullScale));

    const int32_t loud[] = {524287, 2 * kFullScale, -2 * kFullScale, kLeast};
    // 524287 * 4096 = 2147479552 is the upper limit. Twice the full scale would otherwise wrap to
    // 0.
    SamplesToDevice(samples, loud, 4);
    EXPECT_THAT(samples, testing::ElementsAre(2147479552, 2147479552, kLeast, kLeast));
}

}  // namespace
