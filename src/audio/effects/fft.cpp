/*
 * Transforms blocks of complex values in place between time and frequency, and supplies the steps
 * around that: windows, loading samples, polar conversion and searching spectra. The plan's
 * constructor computes the factors and the list of exchanges once, and the transforms only read
 * them. Forward and Inverse both go through Transform, whose butterflies leave the result in
 * bit-reversed order until the exchanges sort it. The other functions share no state.
 */
#include "audio/effects/fft.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "corelib/base/vectorized.h"

namespace {

using std::numbers::pi;

constexpr int kSmallestOrder = 3;
constexpr int kQuietest = -127;  // in dB

// Mirrors the lowest `count` bits: with 3 bits, 1 (001) becomes 4 (100) and 6 (110) becomes 3
// (011). Mirroring twice gives the value back, so exchanging pairs is enough to sort the result.
size_t ReversedBits(size_t value, int count) {
    size_t reversed = 0;
    for (int i = 0; i < count; ++i) reversed |= (value >> i & 1) << (count - 1 - i);
    return reversed;
}

// Performs one stage of butterflies between the first `half` values and the next `half` values.
L_VECTORIZED void JoinHalves(double* __restrict re, double* __restrict im, size_t half, double cosine, double sine) {
    double* const lowerRe = re + half;
    double* const lowerIm = im + half;
    for (size_t i = 0; i < half; ++i) {
        const double turnedRe = lowerRe[i] * cosine + lowerIm[i] * sine;
        const double turnedIm = lowerIm[i] * cosine - lowerRe[i] * sine;
        lowerRe[i] = re[i] - turnedRe;
        lowerIm[i] = im[i] - turnedIm;
        re[i] += turnedRe;
        im[i] += turnedIm;
    }
}

}  // namespace

LFftPlan::LFftPlan(int order) : size_(size_t{1} << order) {
    twiddles_.resize(size_ / 2);
    // A factor depends only on the number of its block within a stage, so all stages read this one
    // table from its start. For order 3 the reversed values of 0, 2, 4 and 6 are 0, 2, 1 and 3,
    // which gives the angles 0, pi/2, pi/4 and 3pi/4.
    for (size_t i = 0; i < twiddles_.size(); ++i) {
        const double angle = 2 * pi * static_cast<double>(ReversedBits(2 * i, order)) / static_cast<double>(size_);
        twiddles_[i] = {std::cos(angle), std::sin(angle)};
    }
    for (size_t i = 0; i < size_; ++i) {
        const size_t other = ReversedBits(i, order);
        // Lists each pair once, since a second exchange would undo the first. For order 3 the
        // pairs are (1, 4) and (3, 6).
        if (i < other) swaps_.emplace_back(i, other);
    }
}

int LFftPlan::OrderForLength(int64_t length) {
    // A length of 1365 gives 1365 - 341 = 1024 and order 10, but 1366 gives 1025 and order 11.
    // Lengths up to 10, even 0, keep order 3.
    int order = kSmallestOrder;
    while (int64_t{1} << order < length - length / 4) ++order;
    return order;
}

void LFftPlan::Forward(double* re, double* im) const {
    Transform(re, im);
    const double scale = 1 / static_cast<double>(size_);
    for (size_t i = 0; i < size_; ++i) re[i] *= scale;
    for (size_t i = 0; i < size_; ++i) im[i] *= scale;
}

// With the two arrays exchanged by the caller, this turns the other way and so computes the
// inverse.
void LFftPlan::Transform(double* re, double* im) const {
    for (size_t half = size_ / 2; half >= 4; half /= 2) {
        const Twiddle* twiddle = twiddles_.data();
        for (size_t start = 0; start < size_; start += 2 * half, ++twiddle) {
            JoinHalves(re + start, im + start, half, twiddle->cosine, twiddle->sine);
        }
    }
    // The last two stages are combined, since their halves are too short for a loop.
    for (size_t i = 0; i < size_; i += 4) {
        const auto join = [&](size_t upper, size_t lower, const Twiddle& twiddle) {
            const double turnedRe = re[lower] * twiddle.cosine + im[lower] * twiddle.sine;
            const double turnedIm = im[lower] * twiddle.cosine - re[lower] * twiddle.sine;
            re[lower] = re[upper] - turnedRe;
            im[lower] = im[upper] - turnedIm;
            re[upper] += turnedRe;
            im[upper] += turnedIm;
        };
        // The first two joins finish the stage with halves of 2, and the last two need their
        // results. At i = 4 the factors are number 1, then 2 and 3.
        join(i, i + 2, twiddles_[i / 4]);
        join(i + 1, i + 3, twiddles_[i / 4]);
        join(i, i + 1, twiddles_[i / 2]);
        join(i + 2, i + 3, twiddles_[i / 2 + 1]);
    }
    for (const auto& [one, other] : swaps_) {
        std::swap(re[one], re[other]);
        std::swap(im[one], im[other]);
    }
}

LFftWindow HannWindow(size_t size) {
    LFftWindow window(size);
    for (size_t i = 0; i < size; ++i) {
        // Dividing by the size leaves out the closing 0, which belongs to the next period: size 4
        // gives 0, 0.5, 1, 0.5.
        window[i] = (1 - std::cos(2 * pi * static_cast<double>(i) / static_cast<double>(size))) / 2;
    }
    return window;
}

LFftWindow SineWindow(size_t size) {
    LFftWindow window(size);
    for (size_t i = 0; i < size; ++i) {
        // Equals sin(pi * i / (size - 1)). The size must not be 1, which would divide zero by
        // zero.
        window[i] = std::cos(static_cast<double>(i) * pi / static_cast<double>(size - 1) - pi / 2);
    }
    return window;
}

void LoadFrame(double* re, double* im, const int32_t* samples, size_t stride, std::span<const double> window) {
    for (size_t i = 0; i < window.size(); ++i) re[i] = window[i] * samples[i * stride];
    std::fill_n(im, window.size(), 0.0);
}

L_VECTORIZED void ToPolar(const double* __restrict re, const double* __restrict im, double* __restrict magnitudes,
                          double* __restrict phases, size_t size) {
    constexpr double kTanOfEighth = 0.41421356237309503;  // tan(pi / 8); the series converges quickly below it
    for (size_t i = 0; i < size; i++) {
        const double width = std::abs(re[i]), height = std::abs(im[i]);
        // The lower limit of the divisor gives a slope of 0, and so a phase of 0, for a zero
        // value.
        const double longer = std::max(width, height), slope = std::min(width, height) / std::max(longer, 1e-300);
        const bool isSteep = slope > kTanOfEighth;
        // Uses atan(s) = pi/4 + atan((s - 1) / (s + 1)), which keeps x within tan(pi/8) of zero.
        const double x = isSteep ? (slope - 1) / (slope + 1) : slope, xx = x * x;
        double sum = 0;
        for (int power = 19; power > 0; power -= 2) sum = 1.0 / power - xx * sum;
        double angle = x * sum + (isSteep ? pi / 4 : 0);
        // Unfolds the angle from the first eighth of a turn; the order matters. For (-1, -1) it
        // goes from pi/4 to 3pi/4 and then to -3pi/4.
        angle = height > width ? pi / 2 - angle : angle;
        angle = re[i] < 0 ? pi - angle : angle;
        phases[i] = im[i] < 0 ? -angle : angle;
        magnitudes[i] = std::sqrt(width * width + height * height);
    }
}

L_VECTORIZED void FromPolar(const double* __restrict magnitudes, const double* __restrict phases, double* __restrict re,
                            double* __restrict im, size_t size) {
    for (size_t i = 0; i < size; i++) {
        // Computes sine and cosine of half the angle by series, which are accurate within a quarter turn, and from them
        // those of the whole angle.
        const double x = (phases[i] / (2 * pi) - std::floor(phases[i] / (2 * pi) + 0.5)) * pi, xx = x * x;
        // Until x is multiplied in after the loop, `sine` holds the sine divided by x. A phase of
        // 5pi/2 is 1.25 turns, of which 0.25 remain, so x is pi/4.
        double sine = 1, cosine = 1;
        for (int power = 14; power > 0; power -= 2) {
            sine = 1 - xx * sine / (power * (power + 1));
            cosine = 1 - xx * cosine / (power * (power - 1));
        }
        sine *= x;
        re[i] = magnitudes[i] * (cosine * cosine - sine * sine);
        im[i] = magnitudes[i] * 2 * sine * cosine;
    }
}

void CompleteSpectrum(double* re, double* im, size_t size) {
    // Bins 0 and size / 2 have no partner and stay as they are. For size 8, bins 5, 6 and 7 mirror
    // 3, 2 and 1.
    for (size_t i = size / 2 + 1; i < size; ++i) {
        re[i] = re[size - i];
        im[i] = -im[size - i];
    }
}

void FindSpectralPeaks(std::span<const double> magnitudes, int threshold, std::vector<int>& peaks) {
    peaks.clear();
    if (magnitudes.size() < 3) return;
    // Levels are compared in whole dB. This is the magnitude that is rounded to the first level above the threshold.
    const double faintest =
        threshold < kQuietest ? -1 : std::ranges::max(magnitudes) * std::pow(10, (threshold + 0.5) / 20);
    double before = 0, slope = 0;
    for (size_t i = 1; i < magnitudes.size(); ++i) {
        const double next = magnitudes[i] - magnitudes[i - 1];
        // A top may be two equal bins wide, and then the second one is reported: 1, 3, 3, 2 gives
        // bin 2.
        const bool rose = slope > 0 || (slope == 0 && before > 0);
        if (i > 1 && next < 0 && rose && magnitudes[i] > faintest) peaks.push_back(static_cast<int>(i - 1));
        before = slope;
        slope = next;
    }
}

void UnwrapPhases(std::span<const double> phases, double* unwrapped) {
    double offset = 0, previous = phases.empty() ? 0 : phases[0];
    for (size_t i = 0; i < phases.size(); ++i) {
        // The phase is kept before the output is written, which allows working in place. Phases of
        // 3 and -3 differ by less than -pi, so the second becomes about 3.28.
        const double phase = phases[i];
        if (phase - previous > pi) offset -= 2 * pi;
        if (phase - previous < -pi) offset += 2 * pi;
        unwrapped[i] = phase + offset;
        previous = phase;
    }
}
