// Fast Fourier transforms, and helpers for effects that work on spectra. Real and imaginary parts are in separate
// arrays. Only constructors allocate memory.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

class LFftPlan {
public:
    explicit LFftPlan(int order);  // for 2^order values, at least 4

    // Returns the order of the transform for blocks of `length` values: the smallest size that is at least 8 and at
    // least three quarters of the length.
    static int OrderForLength(int64_t length);

    size_t Size() const { return size_; }

    // Both work in place. Forward divides by the size and Inverse doesn't, so that both together return the original
    // values.
    void Forward(double* re, double* im) const;
    void Inverse(double* re, double* im) const { Transform(im, re); }

private:
    void Transform(double* re, double* im) const;

    struct Twiddle {
        double cosine, sine;
    };
    size_t size_;
    std::vector<Twiddle> twiddles_;                     // in the order in which the butterflies use them
    std::vector<std::pair<uint32_t, uint32_t>> swaps_;  // pairs to exchange, so that the result is in order
};

using LFftWindow = std::vector<double>;
LFftWindow HannWindow(size_t size);  // periodic: windows that overlap by half add up to 1
LFftWindow SineWindow(size_t size);  // symmetric: 0 at both ends

// Multiplies one channel of interleaved samples by the window, and sets the imaginary part to 0.
void LoadFrame(double* re, double* im, const int32_t* samples, size_t stride, std::span<const double> window);

// These convert complex numbers to magnitudes and phases (in radians), and back. They are accurate to nine digits, and
// many times as fast as the standard functions.
void ToPolar(const double* re, const double* im, double* magnitudes, double* phases, size_t size);
void FromPolar(const double* magnitudes, const double* phases, double* re, double* im, size_t size);

// Computes the upper half of the spectrum of a real signal from its lower half.
void CompleteSpectrum(double* re, double* im, size_t size);

// Finds the bins that are louder than their neighbours. A peak counts if the bin after it is above `threshold` dB,
// relative to the loudest bin.
void FindSpectralPeaks(std::span<const double> magnitudes, int threshold, std::vector<int>& peaks);

// Adds whole turns to the phases, so that neighbours differ by at most half a turn. Can work in place.
void UnwrapPhases(std::span<const double> phases, double* unwrapped);
