// Fast Fourier transforms of one size, and helpers for effects that work on spectra. Real and imaginary parts are
// separate arrays. Only constructors allocate.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

class LFftPlan {
public:
    explicit LFftPlan(int order);  // for 2^order values, at least 4

    // Of the transform that suits a length: the smallest one of at least three quarters of it, but never below 8
    // values.
    static int OrderForLength(int64_t length);

    size_t Size() const { return size_; }

    // In place. Forward divides by the size and Inverse doesn't, so that one after the other gives the input again.
    void Forward(double* re, double* im) const;
    void Inverse(double* re, double* im) const { Transform(im, re); }

private:
    void Transform(double* re, double* im) const;

    struct Twiddle {
        double cosine, sine;
    };
    size_t size_;
    std::vector<Twiddle> twiddles_;                     // in the order in which the butterflies need them
    std::vector<std::pair<uint32_t, uint32_t>> swaps_;  // bring the result into its final order
};

using LFftWindow = std::vector<double>;
LFftWindow HannWindow(size_t size);  // periodic: one that starts where another ends adds up to 1 with it
LFftWindow SineWindow(size_t size);  // symmetric: both ends are 0

// The window times one channel of interleaved samples; the imaginary part becomes 0.
void LoadFrame(double* re, double* im, const int32_t* samples, size_t stride, std::span<const double> window);

// Between parts and magnitudes with phases in radians, to nine digits and many times as fast as the standard functions.
void ToPolar(const double* re, const double* im, double* magnitudes, double* phases, size_t size);
void FromPolar(const double* magnitudes, const double* phases, double* re, double* im, size_t size);

// Derives the upper half of a real signal's spectrum from its lower one.
void CompleteSpectrum(double* re, double* im, size_t size);

// Finds the bins that are louder than their neighbours. The next bin must be above `threshold` dB of the loudest one.
void FindSpectralPeaks(std::span<const double> magnitudes, int threshold, std::vector<int>& peaks);

// Adds whole turns, so that neighbours differ by half a turn at most. May work in place.
void UnwrapPhases(std::span<const double> phases, double* unwrapped);
