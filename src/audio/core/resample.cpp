#include "audio/core/resample.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "audio/core/convert.h"
#include "audio/core/samples.h"
#include "corelib/base/vectorized.h"

namespace {

constexpr int kMaxPhases = 8192;  // more taps wouldn't fit into the processor's cache; the ratio is then approximated

// Expresses the ratio of the rates as a fraction of two integers.
void FindExactRatio(int32_t inputRate, int32_t outputRate, LResampleFilterTable& table) {
    const int32_t divisor = std::gcd(inputRate, outputRate);
    table.phases = outputRate / divisor;
    table.step = inputRate / divisor;
}

void FindApproximateRatio(double ratio, LResampleFilterTable& table) {
    double smallestError = ratio;
    for (int phases = 1; phases < 256 && smallestError >= 0.00001; phases++) {
        const double error = std::abs(ratio - std::floor(ratio * phases + 0.5) / phases);
        if (error >= smallestError) continue;
        smallestError = error;
        table.phases = phases;
    }
    table.step = std::max(1, int(ratio * table.phases + 0.5));
}

// The modified Bessel function of order 0 for the square root of `square`.
double Bessel(double square) {
    double sum = 1, term = 1;
    for (int k = 1; k < 7; k++) sum += term *= square / (4.0 * k * k);
    return sum;
}

}  // namespace

LResampleFilterTable BuildResampleFilter(int32_t inputRate, int32_t outputRate, int taps, bool wideMargin,
                                         bool approximateRatio) {
    LResampleFilterTable table;
    if (taps < 15 || taps % 2 == 0 || inputRate <= 0) return table;
    if (outputRate <= 0) outputRate = 44100;
    if (!approximateRatio) FindExactRatio(inputRate, outputRate, table);
    if (approximateRatio || table.phases > kMaxPhases) FindApproximateRatio(double(inputRate) / outputRate, table);

    // The filter is a sinc function, which removes frequencies above the cut-off, multiplied by a Kaiser window.
    const bool isFaster = inputRate < outputRate;
    const double ratio = double(outputRate) / inputRate;
    const double cutOff = isFaster ? 0.975 : std::max(ratio - (wideMargin ? 0.09375 : 0.046875), ratio / 2);
    const double beta = isFaster ? 5.6 : 4.538;
    const double norm = 65536 * cutOff / Bessel(beta * beta);
    const int half = taps / 2;
    for (int phase = 0; phase < table.phases; phase++)
        for (int tap = 0; tap < taps; tap++) {
            const double x = tap - half - double(phase) / table.phases;
            const double angle = cutOff * std::numbers::pi * x;
            const double window = Bessel(beta * beta * (1 - x * x / ((half + 1) * (half + 1))));
            table.taps.push_back(x == 0 ? int32_t(65536 * cutOff + 0.5)
                                        : int32_t(std::lround(window * std::sin(angle) / angle * norm)));
        }
    return table;
}

namespace {

constexpr int kTaps = 63, kHalf = kTaps / 2;
constexpr int kRow = 64;  // the taps and a final 0, so that a row fills whole vector registers
// The greatest change of the rate in one stage; larger ones would need other filters.
constexpr int32_t kMaxRise = 128, kMaxFall = 4;
constexpr int64_t kCapacity = kSoundBlock + kRow;

typedef float Floats __attribute__((vector_size(32)));
typedef float UnalignedFloats __attribute__((vector_size(32), aligned(4), may_alias));

inline const UnalignedFloats& Load(const float* values) { return *reinterpret_cast<const UnalignedFloats*>(values); }

int64_t FloorDivide(int64_t value, int64_t divisor) {
    return value / divisor - (value % divisor < 0);  // requires a positive divisor
}

// The place in the input for the next output frame: the first input frame under the taps, and the row of taps to use.
struct Window {
    int64_t start = 0;
    int phase = 0;
};

class LSoundResampler : public LSoundSourceFilter {
public:
    LSoundResampler(const LSoundSource& input, int32_t sampleRate, bool approximateRatio)
        : LSoundSourceFilter(input), block_(kSoundBlock * GetChannels()), buffer_(kCapacity * GetChannels()) {
        const auto table = BuildResampleFilter(input->GetSampleRate(), sampleRate, kTaps, false, approximateRatio);
        phases_ = table.phases;
        step_ = table.step;
        for (int phase = 0; phase < phases_; phase++) {
            for (int tap = 0; tap < kTaps; tap++) rows_.push_back(float(table.taps[phase * kTaps + tap]) / 65536);
            rows_.push_back(0);
        }
        SetSampleRate(sampleRate);
        if (input->GetPeak() <= kUnknownPeak / 2) SetPeak(input->GetPeak() * 2);

        // Reads nothing before the input's current position, since the input may not be able to seek back.
        const int64_t start = input->GetPosition();
        position_ = -ToOutput(-start);
        buffered_ = kHalf;
        window_ = WindowOf(position_);
        window_.start -= start - kHalf;
    }

    void Read(int32_t* samples, int64_t frames) override {
        while (frames > 0) {
            const int64_t count = Resample(samples, frames);
            position_ += count;
            samples += count * GetChannels();
            frames -= count;
            if (frames > 0) Refill(frames);
        }
    }

    int64_t GetPosition() const override { return position_; }

    int64_t GetLength() const override {
        const int64_t length = input_->GetLength();
        if (!input_->IsGrowing()) return ToOutput(length);
        // The frames for which all taps have input already.
        return std::max<int64_t>(ToOutput(length - kHalf - 2) - 1, 0);
    }

    void SetPosition(int64_t frame) override {
        position_ = frame;
        window_ = WindowOf(frame);
        input_->SetPosition(window_.start);
        window_.start = 0;
        buffered_ = 0;
    }

private:
    int64_t ToOutput(int64_t inputFrame) const {
        const int64_t whole = FloorDivide(inputFrame, step_);
        return whole * phases_ + (inputFrame - whole * step_) * phases_ / step_;
    }

    Window WindowOf(int64_t frame) const {
        const int64_t whole = FloorDivide(frame, phases_), part = (frame - whole * phases_) * step_;
        return {whole * step_ + part / phases_ - kHalf, int(part % phases_)};
    }

    void Refill(int64_t wantedFrames);
    int64_t Resample(int32_t* samples, int64_t frames);

    int phases_ = 1, step_ = 1;
    std::vector<float> rows_;  // kRow taps for each phase
    std::vector<int32_t> block_;

    std::vector<float> buffer_;  // the input around the window, with kCapacity frames for each channel
    int64_t buffered_ = 0;       // in frames
    Window window_;              // relative to the start of the buffer
    int64_t position_ = 0;
};

// Reads as much input as is needed for `wantedFrames` output frames, or as fits into the buffer.
void LSoundResampler::Refill(int64_t wantedFrames) {
    const int channels = GetChannels();
    const int64_t kept = buffered_ - window_.start;
    const int64_t last = (window_.phase + (std::min(wantedFrames, kSoundBlock) - 1) * step_) / phases_;
    const int64_t count = std::min({last + kTaps - kept, kSoundBlock, kCapacity - 1 - kept});
    input_->Read(block_.data(), count);
    for (int channel = 0; channel < channels; channel++) {
        float* const buffer = &buffer_[channel * kCapacity];
        std::copy_n(buffer + window_.start, kept, buffer);
        for (int64_t i = 0; i < count; i++) buffer[kept + i] = float(block_[i * channels + channel]);
    }
    buffered_ = kept + count;
    window_.start = 0;
}

// Converts frames until the buffer is used up. Returns the number of output frames.
L_VECTORIZED int64_t LSoundResampler::Resample(int32_t* samples, int64_t frames) {
    const int channels = GetChannels();
    const int wholeStep = step_ / phases_, partStep = step_ % phases_;
    Window window = window_;
    int64_t done = 0;
    for (; done < frames && window.start + kTaps <= buffered_; done++) {
        const float* const row = &rows_[size_t(window.phase) * kRow];
        for (int channel = 0; channel < channels; channel++) {
            const float* const input = &buffer_[channel * kCapacity + window.start];
            Floats even = {}, odd = {};  // two independent sums, which the processor can compute at the same time
            for (int tap = 0; tap < kRow; tap += 16) {
                even += Load(row + tap) * Load(input + tap);
                odd += Load(row + tap + 8) * Load(input + tap + 8);
            }
            const Floats sum = even + odd;
            const float total = ((sum[0] + sum[4]) + (sum[1] + sum[5])) + ((sum[2] + sum[6]) + (sum[3] + sum[7]));
            *samples++ = SaturateSample(int64_t(total < 0 ? total - 0.5f : total + 0.5f));
        }
        window.start += wholeStep;
        window.phase += partStep;
        if (window.phase >= phases_) {
            window.phase -= phases_;
            window.start++;
        }
    }
    window_ = window;
    return done;
}

}  // namespace

LSoundSource LSoundResampleEffect::Apply(const LSoundSource& input) const {
    const int32_t rate = sampleRate_ > 0 ? sampleRate_ : 44100;
    if (rate == input->GetSampleRate()) return input;
    if (!input->IsUsable()) return {};
    LSoundSource source = input;
    while (rate / source->GetSampleRate() > kMaxRise)
        source = MakeCounted<LSoundResampler>(source, source->GetSampleRate() * kMaxRise, approximateRatio_);
    if (rate < source->GetSampleRate() / kMaxFall)
        source = LSoundResampleEffect(rate * 2, approximateRatio_).Apply(source);
    return MakeCounted<LSoundResampler>(source, rate, approximateRatio_);
}
