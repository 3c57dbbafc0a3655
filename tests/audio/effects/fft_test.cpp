/*
 * Checks the Fourier transform and the helpers for spectra against sums, library functions and
 * values worked out by hand. The transform works in place on separate arrays of real and imaginary
 * parts. Forward divides by the size and Inverse doesn't, so one after the other restores the
 * input.
 */
#include "audio/effects/fft.h"

#include <cmath>
#include <numbers>
#include <random>

#include <gmock/gmock.h>

namespace {

using std::numbers::pi;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

std::vector<double> Random(size_t size, int seed) {
    std::mt19937 random(seed);
    std::vector<double> values(size);
    for (double& value : values) value = std::uniform_real_distribution(-1.0, 1.0)(random);
    return values;
}

TEST(Fft, AgreesWithTheSumItStandsFor) {
    for (const int order : {2, 3, 6}) {
        const LFftPlan plan(order);
        const size_t size = plan.Size();
        // Different seeds, so that mixing up the two parts would show.
        const std::vector<double> inputRe = Random(size, 1), inputIm = Random(size, 2);
        std::vector<double> re = inputRe, im = inputIm;
        plan.Forward(re.data(), im.data());
        for (size_t k = 0; k < size; k++) {
            double sumRe = 0, sumIm = 0;
            for (size_t m = 0; m < size; m++) {
                // The definition itself: bin k sums input[m] * e^(-2 * pi * i * k * m / size).
                const double angle = -2 * pi * double(k * m) / double(size);
                sumRe += inputRe[m] * std::cos(angle) - inputIm[m] * std::sin(angle);
                sumIm += inputRe[m] * std::sin(angle) + inputIm[m] * std::cos(angle);
            }
            EXPECT_NEAR(re[k], sumRe / double(size), 1e-12) << order;
            EXPECT_NEAR(im[k], sumIm / double(size), 1e-12) << order;
        }
        plan.Inverse(re.data(), im.data());
        EXPECT_THAT(re, Pointwise(DoubleNear(1e-12), inputRe));
        EXPECT_THAT(im, Pointwise(DoubleNear(1e-12), inputIm));
    }
}

TEST(Fft, SizesAndWindows) {
    EXPECT_EQ(LFftPlan::OrderForLength(1000), 10);
    // A length of 4 gets order 3, thus 8 points, although 2^2 would hold it.
    EXPECT_EQ(LFftPlan::OrderForLength(4), 3);
    // The Hann window is periodic: the zero that would close it is left out. The sine window below
    // has both its zeros.
    EXPECT_THAT(HannWindow(4), Pointwise(DoubleNear(1e-12), {0.0, 0.5, 1.0, 0.5}));
    EXPECT_THAT(SineWindow(3), Pointwise(DoubleNear(1e-12), {0.0, 1.0, 0.0}));
}

TEST(Fft, PeaksAndPhases) {
    std::vector<int> peaks;
    // The result replaces what the vector held: the 1 found here is gone after the next call.
    FindSpectralPeaks(std::vector<double>{1, 3, 2, 1}, -60, peaks);
    EXPECT_THAT(peaks, ElementsAre(1));
    // The position of a flat peak is its end. The last peak is too faint beside the one before it.
    const std::vector<double> magnitudes = {0, 5, 5, 1, 100, 50, 0, 0.5, 0.4};
    // The limit is relative to other peaks: 0.5 beside 100 is -46 dB, which fails at -41 and
    // passes at -60.
    FindSpectralPeaks(magnitudes, -41, peaks);
    EXPECT_THAT(peaks, ElementsAre(2, 4));
    FindSpectralPeaks(magnitudes, -60, peaks);
    EXPECT_THAT(peaks, ElementsAre(2, 4, 7));
    FindSpectralPeaks(std::vector<double>(9), -60, peaks);
    EXPECT_THAT(peaks, ElementsAre());

    std::vector<double> phases = {3, -3, -1, 2, -2};
    // Works in place. From 3 to -3 is a step of -6, beyond -pi, so a turn is added from there on;
    // the step from 2 to -2 adds a second one.
    UnwrapPhases(phases, phases.data());
    EXPECT_THAT(phases, Pointwise(DoubleNear(1e-12), {3.0, 2 * pi - 3, 2 * pi - 1, 2 * pi + 2, 4 * pi - 2}));
}

TEST(Fft, ARealSignalNeedsHalfItsSpectrum) {
    const LFftPlan plan(4);
    const std::vector<int32_t> samples = {9, 1, 9, -4, 9, 3, 9, 8, 9, 2, 9, -7, 9, 5, 9, 0,
                                          9, 6, 9, 1,  9, 1, 9, 2, 9, 3, 9, 5,  9, 8, 9, 13};
    const LFftWindow window(16, 2);
    std::vector<double> re(16), im(16, 7);
    // Starts at the second of two interleaved channels. Its second sample, -4, is loaded as -8;
    // the first channel would give 18.
    LoadFrame(re.data(), im.data(), samples.data() + 1, 2, window);
    const std::vector<double> loaded = re;
    EXPECT_EQ(loaded[1], -8);
    plan.Forward(re.data(), im.data());
    // Bins 0 to 8 are enough for 16 real samples. CompleteSpectrum must replace the 99s with the
    // conjugates of bins 7 to 1, or the inverse would differ.
    std::fill(re.begin() + 9, re.end(), 99);
    std::fill(im.begin() + 9, im.end(), 99);
    CompleteSpectrum(re.data(), im.data(), 16);
    plan.Inverse(re.data(), im.data());
    EXPECT_THAT(re, Pointwise(DoubleNear(1e-9), loaded));
}

TEST(Fft, PolarFormThereAndBack) {
    std::vector<double> re = Random(1000, 3), im = Random(1000, 4), magnitudes(1000), phases(1000);
    // The origin, the axes, a diagonal and parts of very different size, where a quotient of the
    // two could fail or lose the quadrant.
    const double special[][2] = {{0, 0}, {1, 0}, {-1, 0}, {0, 1}, {0, -1}, {3, 3}, {-1e-200, 1e9}, {1e9, -1e-9}};
    for (int i = 0; i < std::ssize(special); i++) re[i] = special[i][0], im[i] = special[i][1];
    ToPolar(re.data(), im.data(), magnitudes.data(), phases.data(), 1000);
    for (int i = 0; i < 1000; i++) {
        EXPECT_NEAR(phases[i], std::atan2(im[i], re[i]), 1e-8) << re[i] << ", " << im[i];
        EXPECT_DOUBLE_EQ(magnitudes[i], std::hypot(re[i], im[i]));
        // Adds up to 500 whole turns, which FromPolar must take without losing precision.
        phases[i] += (i - 500) * 2 * pi;
    }
    std::vector<double> backRe(1000), backIm(1000);
    FromPolar(magnitudes.data(), phases.data(), backRe.data(), backIm.data(), 1000);
    for (int i = 0; i < 1000; i++) {
        // The tolerance grows with the magnitude, so the point at the origin must come back as
        // exactly 0.
        EXPECT_NEAR(backRe[i], re[i], 1e-8 * magnitudes[i]);
        EXPECT_NEAR(backIm[i], im[i], 1e-8 * magnitudes[i]);
    }
}

}  // namespace
