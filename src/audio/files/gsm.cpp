// GSM 06.10, the speech codec of mobile telephones, in separate files and in WAVE files.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "audio/files/block_codec.h"
#include "audio/files/readers.h"
#include "corelib/files/bit_reader.h"

namespace {

// The longest lag is 120 samples, so that many old samples must stay in front of the 160 new ones.
constexpr int kFrameSamples = 160, kMemory = 120;
// This is 32767 * 32, because Filter multiplies its samples by 32.
constexpr int32_t kGsmPeak = 0xFFFE0;

// The numbers as stored, not yet scaled. One frame takes 260 bits: 36 for the filter and 56 for
// each of the four parts.
struct GsmFrame {
    std::array<int, 8> filter;
    struct Part {  // 40 samples
        int lag, gain, grid, level;
        std::array<int, 13> pulses;
    };
    std::array<Part, 4> parts;
};

// `read` is a function that returns the next bits; its argument is their number.
template <class Read>
GsmFrame ReadFrame(Read read) {
    constexpr int filterBits[8] = {6, 6, 5, 5, 4, 4, 3, 3};
    GsmFrame frame;
    for (int i = 0; i < 8; i++) frame.filter[size_t(i)] = read(filterBits[i]);
    for (auto& part : frame.parts) {
        part.lag = read(7);
        part.gain = read(2);
        part.grid = read(2);
        part.level = read(6);
        for (int& pulse : part.pulses) pulse = read(3);
    }
    return frame;
}

// All sums overflow at 16 bits, as the codec requires.
class LGsmDecoder {
public:
    void DecodeFrame(const GsmFrame& frame, int32_t* samples) {
        // A part may repeat samples that the part before it has just made, so their order matters.
        for (int i = 0; i < 4; i++) AddPart(frame.parts[size_t(i)], &residual_[size_t(kMemory + 40 * i)]);

        std::array<int16_t, 8> now;
        // Scales the stored numbers to ratios. For example, 63 in the first place gives 31 * 512 *
        // 32768 / 20480 = 25395.
        for (size_t i = 0; i < 8; i++)
            now[i] = int16_t(((frame.filter[i] + kLeast[i]) * 512 - kOffsets[i]) * 32768 / kScales[i]);
        // The filter changes gradually from that of the last frame to that of this one.
        for (int start = 0; start < kFrameSamples;) {
            constexpr int ends[4] = {13, 27, 40, kFrameSamples};
            const int stretch = start == 0 ? 0 : start == 13 ? 1 : start == 27 ? 2 : 3;
            std::array<int16_t, 8> filter;
            for (size_t i = 0; i < 8; i++) filter[i] = Reflection(Glide(stretch, last_[i], now[i]));
            for (; start < ends[stretch]; start++) *samples++ = Filter(filter, residual_[size_t(kMemory + start)]);
        }
        last_ = now;
        // The newest 120 samples become the history of the next frame, so this must come after the
        // filtering.
        std::copy(residual_.end() - kMemory, residual_.end(), residual_.begin());
    }

private:
    static constexpr int kLeast[8] = {-32, -32, -16, -16, -8, -8, -4, -4};
    static constexpr int kOffsets[8] = {0, 0, 2048, -2560, 94, -1792, -341, -1144};
    static constexpr int kScales[8] = {20480, 20480, 20480, 20480, 13964, 15360, 8534, 9036};

    // Repeats earlier samples at a distance of `lag_`, and adds the pulses.
    void AddPart(const GsmFrame::Part& part, int16_t* residual) {
        constexpr int gains[4] = {3277, 11469, 21299, 32767};
        constexpr int levels[8] = {18432, 20480, 22528, 24576, 26624, 28672, 30720, 32768};
        // Other lags are ignored and the previous one stays. With at least 40, a part reads only
        // samples before its own start; with at most 120, the first part stays inside residual_.
        if (part.lag >= 40 && part.lag <= kMemory) lag_ = part.lag;
        for (int i = 0; i < 40; i++) residual[i] = int16_t((gains[part.gain] * residual[i - lag_] + 16384) >> 15);

        // The level is a small floating-point number. Level 20 has exponent 1 and mantissa 12,
        // which becomes 4, so the factor is (26624 >> 5) - 1 = 831. Level 3 grows to 15 with
        // exponent -2, so the factor is (32768 >> 8) - 1 = 127.
        int exponent = part.level > 15 ? (part.level >> 3) - 1 : 0;
        int mantissa = part.level - 8 * exponent;
        if (mantissa == 0) {
            exponent = -4;
            mantissa = 7;
        } else {
            for (; mantissa <= 7; exponent--) mantissa = 2 * mantissa + 1;
            mantissa -= 8;
        }
        const int factor = (levels[mantissa] >> (6 - exponent)) - 1;
        for (int i = 0; i < 13; i++) {
            int16_t& sample = residual[part.grid + 3 * i];
            // The pulses 0 to 7 become odd multiples of 4096, from -28672 to 28672, so none is
            // zero. With the factor 831, pulse 7 adds 727.
            sample = int16_t(sample + (((part.pulses[size_t(i)] * 8192 - 28672) * factor + 16384) >> 15));
        }
    }

    // Moves a ratio from `last` to `now` in quarters. From 8000 to 4000, the stretches give 7000,
    // 6000, 5000 and 4000.
    static int16_t Glide(int stretch, int last, int now) {
        switch (stretch) {
            case 0: return int16_t((last >> 1) + ((last + now) >> 2));
            case 1: return int16_t((last >> 1) + (now >> 1));
            case 2: return int16_t((now >> 1) + ((last + now) >> 2));
            default: return int16_t(now);
        }
    }

    // Approximates a curve by three straight lines that meet at 11059 and 20070. The largest ratio
    // from DecodeFrame, 26214, gives 32665, which still fits into 16 bits.
    static int16_t Reflection(int16_t ratio) {
        const int size = std::abs(ratio);
        const int value = size < 11059 ? 2 * size : size < 20070 ? size + 11059 : size / 4 + 26112;
        return int16_t(ratio < 0 ? -value : value);
    }

    int32_t Filter(const std::array<int16_t, 8>& filter, int16_t residual) {
        int16_t value = residual;
        // Runs from the last stage to the first, so that memory_[i] still holds the value of the
        // previous sample when it is read.
        for (size_t i = 8; i-- > 0;) {
            value = int16_t(value - ((filter[i] * memory_[i] + 16384) >> 15));
            memory_[i + 1] = int16_t(memory_[i] + ((filter[i] * value + 16384) >> 15));
        }
        memory_[0] = value;
        // Each output keeps 880 / 1024 of the one before. The sum can grow far beyond 16 bits, so
        // the product needs 64 bits.
        return deemphasis_ = 32 * value + int32_t((880 * int64_t{deemphasis_} + 512) >> 10);
    }

    std::array<int16_t, 8> last_{};  // the logarithmic area ratios of the last frame
    std::array<int16_t, kMemory + kFrameSamples> residual_{};
    std::array<int16_t, 9> memory_{};
    int lag_ = 40;
    int32_t deemphasis_ = 0;
};

class LGsmCodec : public LBlockCodec {
public:
    explicit LGsmCodec(bool isPaired) : LBlockCodec(isPaired ? 65 : 33, 50) {}

    int64_t SamplesIn(size_t bytes) const override {
        return bytes < BlockBytes() ? 0 : BlockBytes() == 65 ? 2 * kFrameSamples : kFrameSamples;
    }

    void Decode(std::span<const uint8_t> bytes, int32_t* samples) override {
        if (bytes.size() == 33) {
            LBitReader bits(bytes.data(), bytes.size());
            bits.Read(4);  // skips the signature
            decoder_.DecodeFrame(ReadFrame([&](int count) { return int(bits.Read(unsigned(count))); }), samples);
            return;
        }
        // Two frames take 520 bits, exactly 65 bytes. The position runs on across both, as the
        // second frame starts in the middle of byte 32.
        size_t at = 0;  // WAVE files store the lowest bits first
        for (int frame = 0; frame < 2; frame++) {
            const auto read = [&](int count) {
                int value = 0;
                for (int i = 0; i < count; i++, at++) value |= (bytes[at / 8] >> at % 8 & 1) << i;
                return value;
            };
            decoder_.DecodeFrame(ReadFrame(read), samples + frame * kFrameSamples);
        }
    }
    // Clears the history, the lag and the filters, so the next frame is decoded as if it were the
    // first.
    void Restart() override { decoder_ = {}; }

private:
    LGsmDecoder decoder_;
};

}  // namespace

LSoundSource OpenGsmReader(const std::string& path) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    return OpenBlockData(std::move(file), UINT64_MAX, 8000, kGsmPeak, std::make_unique<LGsmCodec>(false));
}

LSoundSource OpenGsmWaveReader(LFile file, uint64_t bytes, int32_t sampleRate) {
    return OpenBlockData(std::move(file), bytes, sampleRate, kGsmPeak, std::make_unique<LGsmCodec>(true));
}
