#include "audio/effects/equalizer.h"

#include <algorithm>
#include <cmath>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/effects/fft.h"
#include "corelib/base/vectorized.h"

namespace {

constexpr int kBins = 2049;
constexpr double kGreatestGain = 127;  // in dB; limits the points and bands from files

// The filter's impulse response has kTaps frames, with the centre at index kCentre.
constexpr int kCentre = 2047, kTaps = 2 * kCentre + 1;
constexpr int kBlock = 4096;
constexpr int kOrder = 13;  // of the transform, which contains a block and half of the taps on both sides

double ToPercent(double decibels) { return 100 * std::pow(10, decibels / 20); }
double LimitGain(double gain) { return std::clamp(gain, -kGreatestGain, kGreatestGain); }

std::vector<double> ResponseOfBands(std::span<const LEqualizerBand> bands, int32_t sampleRate) {
    std::vector<double> response(kBins);
    for (const LEqualizerBand& band : bands) {
        // Each band has the shape of a bell. Its width at half height is the centre frequency divided by the quality.
        const double width = std::max(band.frequency / std::max(double(band.quality), 0.01), 1.0);
        const double narrowness = 4 * std::log(2.0) / (width * width);
        for (int bin = 0; bin < kBins; bin++) {
            const double distance = double(bin) / (2 * kBins) * sampleRate - band.frequency;
            response[bin] += LimitGain(band.gain) * std::exp(-distance * distance * narrowness);
        }
    }
    for (double& gain : response) gain = ToPercent(LimitGain(gain));
    return response;
}

std::vector<double> ResponseOfPoints(std::span<const LEqualizerPoint> points, int32_t sampleRate) {
    const auto level = [](const LEqualizerPoint& point) { return ToPercent(LimitGain(point.gain)); };
    const auto binAt = [&](double frequency) { return int(std::clamp(frequency * 2 / sampleRate * kBins, 0.0, 1e9)); };
    std::vector<double> response(kBins, level(points.front()));
    for (size_t i = 1; i < points.size(); i++) {
        const int start = binAt(points[i - 1].frequency - 10), end = binAt(points[i].frequency);
        const double from = level(points[i - 1]), to = level(points[i]);
        for (int bin = start; bin < kBins; bin++)
            response[bin] = bin < end ? from + (to - from) * (bin - start) / (end - start) : to;
    }
    return response;
}

// Multiplies two spectra, and stores the result in the first one.
L_VECTORIZED void Multiply(double* __restrict re, double* __restrict im, const double* __restrict otherRe,
                           const double* __restrict otherIm, size_t size) {
    for (size_t i = 0; i < size; i++) {
        const double product = re[i] * otherRe[i] - im[i] * otherIm[i];
        im[i] = re[i] * otherIm[i] + im[i] * otherRe[i];
        re[i] = product;
    }
}

class LSoundCurveFilterSource : public LSoundBlockProcessor {
public:
    LSoundCurveFilterSource(const LSoundSource& input, std::span<const double> response)
        : LSoundBlockProcessor(input, kBlock, 1, 1), plan_(kOrder) {
        SetPeak(std::max(GetPeak(), kUnknownPeak));
        for (auto* values : {&filterRe_, &filterIm_, &re_, &im_}) values->resize(plan_.Size());

        // The response has no phases, so its impulse lies at 0. The second loop moves it to the middle of the taps.
        const LFftPlan clickPlan(12);
        const auto size = int(clickPlan.Size());
        std::vector<double> click(size), zero(size);
        for (int bin = 0; bin < size; bin++) click[bin] = response[std::min(std::min(bin, size - bin), kCentre)] / 100;
        clickPlan.Forward(click.data(), zero.data());
        for (int i = 0; i < kTaps; i++) filterRe_[i] = click[(i + size - kCentre) % size] * double(plan_.Size());
        plan_.Forward(filterRe_.data(), filterIm_.data());
    }

private:
    void ProcessBlock(int32_t* samples) override {
        const int channels = GetChannels();
        // Transforms two channels at once, one as real and one as imaginary part. The filter is real, so they remain
        // separate.
        for (int channel = 0; channel < channels; channel += 2) {
            const bool isPair = channel + 1 < channels;
            Load(channel, re_);
            if (isPair)
                Load(channel + 1, im_);
            else
                std::ranges::fill(im_, 0.0);
            plan_.Forward(re_.data(), im_.data());
            Multiply(re_.data(), im_.data(), filterRe_.data(), filterIm_.data(), plan_.Size());
            plan_.Inverse(re_.data(), im_.data());
            for (int i = 0; i < kBlock; i++) {
                samples[i * channels + channel] = ToSample(re_[2 * kCentre + i]);
                if (isPair) samples[i * channels + channel + 1] = ToSample(im_[2 * kCentre + i]);
            }
        }
    }

    // Copies the current block of a channel, with the surrounding samples that the filter needs.
    void Load(int channel, std::vector<double>& values) const {
        const int channels = GetChannels();
        const auto copy = [&](int offset, int first, int count, int place) {
            const int32_t* const block = Block(offset) + channel;
            for (int i = 0; i < count; i++) values[place + i] = block[(first + i) * channels];
        };
        copy(-1, kBlock - kCentre, kCentre, 0);
        copy(0, 0, kBlock, kCentre);
        copy(1, 0, kCentre, kCentre + kBlock);
        std::fill(values.begin() + kBlock + 2 * kCentre, values.end(), 0.0);
    }

    static int32_t ToSample(double value) { return SaturateSample(std::llrint(std::clamp(value, -1e10, 1e10))); }

    const LFftPlan plan_;
    std::vector<double> filterRe_, filterIm_;  // the spectrum of the filter
    std::vector<double> re_, im_;
};

}  // namespace

std::vector<int> GetDefaultEqualizerBands(int count) {
    std::vector<int> centres;
    const float step = std::pow(2.0f, 10.0f / static_cast<float>(count));
    for (float edge = 20; std::ssize(centres) < count; edge *= step) {
        centres.push_back(static_cast<int>((edge + edge * step) / 2));
    }
    return centres;
}

std::vector<double> BuildEqualizerResponse(std::span<const LEqualizerPoint> points,
                                           std::span<const LEqualizerBand> bands, int32_t sampleRate) {
    if (sampleRate <= 0) sampleRate = 44100;
    points = points.first(std::min<size_t>(points.size(), kMostEqualizerPoints));
    bands = bands.first(std::min<size_t>(bands.size(), kMostEqualizerBands));
    if (bands.size() > 2) return ResponseOfBands(bands, sampleRate);
    if (!points.empty()) return ResponseOfPoints(points, sampleRate);
    return std::vector<double>(kBins, 100);
}

LSoundSource LSoundEqualizerEffect::Apply(const LSoundSource& input) const {
    return MakeCounted<LSoundCurveFilterSource>(input, response_);
}
