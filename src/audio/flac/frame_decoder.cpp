#include "audio/flac/frame_decoder.h"

#include <algorithm>
#include <array>

#include "corelib/base/vectorized.h"

namespace {

constexpr int kSampleBits = 20;  // of our samples
constexpr int kLargestOrder = 32;

constexpr auto kChecksums = [] {  // of a header, by byte
    std::array<uint8_t, 256> table{};
    for (int i = 0; i < 256; i++) {
        int value = i;
        for (int bit = 0; bit < 8; bit++) value = value & 0x80 ? value << 1 ^ 0x107 : value << 1;
        table[size_t(i)] = uint8_t(value);
    }
    return table;
}();

// Numbers are written like characters in UTF-8, but up to 36 bits.
std::optional<int64_t> ReadNumber(LBitReader& bits) {
    const uint32_t first = bits.Read(8);
    if (first < 0x80) return first;
    const int more = std::countl_one(uint8_t(first)) - 1;
    if (more < 1 || more > 6) return {};
    int64_t number = first & (0x3F >> more);
    for (int i = 0; i < more; i++) {
        const uint32_t next = bits.Read(8);
        if (next >> 6 != 2) return {};
        number = number << 6 | (next & 0x3F);
    }
    return number;
}

// Adds to each residual what its predecessors let expect.
template <int Order>
void Predict(int32_t* samples, int64_t count, const int32_t* coefficients, int shift) {
    int64_t factors[Order];
    std::copy_n(coefficients, Order, factors);
    for (int64_t i = Order; i < count; i++) {
        int64_t sum = 0;
        for (int j = 0; j < Order; j++) sum += factors[j] * samples[i - 1 - j];
        samples[i] = int32_t(uint32_t(samples[i]) + uint32_t(sum >> shift));
    }
}

template <int... Orders>
constexpr auto MakePredictors(std::integer_sequence<int, Orders...>) {
    return std::array{Predict<Orders + 1>...};
}
constexpr auto kPredictors = MakePredictors(std::make_integer_sequence<int, kLargestOrder>());

constexpr int32_t kFixedCoefficients[5][4] = {{}, {1}, {2, -1}, {3, -3, 1}, {4, -6, 4, -1}};

void JoinStereo(LFlacFrameHeader::Stereo stereo, int32_t* left, int32_t* right, int count) {
    for (int i = 0; i < count; i++) {
        const uint32_t a = uint32_t(left[i]), b = uint32_t(right[i]);
        switch (stereo) {
            case LFlacFrameHeader::Independent: break;
            case LFlacFrameHeader::LeftSide: right[i] = int32_t(a - b); break;
            case LFlacFrameHeader::RightSide: left[i] = int32_t(a + b); break;
            case LFlacFrameHeader::MiddleSide: {
                const uint32_t middle = a << 1 | (b & 1);
                left[i] = int32_t(middle + b) >> 1;
                right[i] = int32_t(middle - b) >> 1;
                break;
            }
        }
    }
}

}  // namespace

std::optional<LFlacFrameHeader> ReadFlacFrameHeader(const LFlacStreamInfo& info, std::span<const uint8_t> bytes) {
    if (bytes.size() < 6 || bytes[0] != 0xFF || (bytes[1] & 0xFE) != 0xF8) return {};
    LBitReader bits(bytes.data(), bytes.size());
    bits.Read(15);
    const bool countsSamples = bits.Read(1);
    const int sizeCode = int(bits.Read(4)), rateCode = int(bits.Read(4)), channelCode = int(bits.Read(4));
    const int bitsCode = int(bits.Read(3));
    constexpr int bitsOf[8] = {0, 8, 12, 0, 16, 20, 24, 32};
    if (bits.Read(1) || sizeCode == 0 || rateCode == 15 || channelCode > 10 || bitsCode == 3) return {};

    LFlacFrameHeader header;
    const auto number = ReadNumber(bits);
    if (!number) return {};
    header.bits = bitsCode ? bitsOf[bitsCode] : info.bits;
    if (sizeCode < 6) header.blockSize = sizeCode == 1 ? 192 : 144 << sizeCode;
    if (sizeCode == 6 || sizeCode == 7) header.blockSize = int(bits.Read(sizeCode == 6 ? 8 : 16)) + 1;
    if (sizeCode > 7) header.blockSize = 1 << sizeCode;
    if (rateCode > 11) bits.Read(rateCode == 12 ? 8 : 16);
    header.start = countsSamples ? *number : *number * (info.blockSize ? info.blockSize : header.blockSize);
    header.stereo = channelCode < 8 ? LFlacFrameHeader::Independent : LFlacFrameHeader::Stereo(channelCode - 7);
    const int channels = channelCode < 8 ? channelCode + 1 : 2;

    uint8_t checksum = 0;
    header.bytes = bits.BitPosition() / 8 + 1;
    if (header.bytes > bytes.size() || channels != info.channels) return {};
    for (size_t i = 0; i < header.bytes; i++) checksum = kChecksums[checksum ^ bytes[i]];
    if (checksum != 0) return {};  // with its own checksum at the end
    return header;
}

LFlacDecoder::Outcome LFlacDecoder::DecodeFrame(const LFlacFrameHeader& header, std::span<const uint8_t>& frame,
                                                std::vector<int32_t>& samples) {
    LBitReader bits(frame.data(), frame.size());
    bits.SeekBit(header.bytes * 8);
    for (size_t channel = 0; channel < channels_.size(); channel++) {
        const bool isSide = header.stereo != LFlacFrameHeader::Independent &&
                            (channel == 0) == (header.stereo == LFlacFrameHeader::RightSide);
        channels_[channel].resize(size_t(header.blockSize));
        const bool isGood = ReadSubframe(bits, header.bits + isSide, channels_[channel]);
        if (bits.HasFailed()) return Outcome::NeedsMore;
        if (!isGood) return Outcome::Damaged;
    }
    const size_t end = (bits.BitPosition() + 7) / 8 + 2;
    if (end > frame.size()) return Outcome::NeedsMore;
    frame = frame.subspan(end);

    if (header.stereo != LFlacFrameHeader::Independent)
        JoinStereo(header.stereo, channels_[0].data(), channels_[1].data(), header.blockSize);
    const size_t count = channels_.size();
    samples.resize(size_t(header.blockSize) * count);
    const int up = std::max(kSampleBits - header.bits, 0), down = std::max(header.bits - kSampleBits, 0);
    for (size_t channel = 0; channel < count; channel++) {
        const int32_t* const from = channels_[channel].data();
        int32_t* const to = samples.data() + channel;
        for (size_t i = 0; i < size_t(header.blockSize); i++) to[i * count] = int32_t(uint32_t(from[i]) << up) >> down;
    }
    return Outcome::Done;
}

bool LFlacDecoder::ReadSubframe(LBitReader& bits, int sampleBits, std::vector<int32_t>& samples) {
    if (bits.Read(1)) return false;
    const int type = int(bits.Read(6));
    const int unused = bits.Read(1) ? int(std::min(bits.ReadUnary(), 64u)) + 1 : 0;  // low bits that are all zeros
    sampleBits -= unused;
    if (sampleBits < 1 || sampleBits > 32) return false;

    bool isGood = true;
    if (type == 0) {
        std::ranges::fill(samples, bits.ReadSigned(unsigned(sampleBits)));
    } else if (type == 1) {
        for (int32_t& sample : samples) sample = bits.ReadSigned(unsigned(sampleBits));
    } else if (type >= 8 && type <= 12) {
        isGood = ReadPredicted(bits, sampleBits, type - 8, true, samples);
    } else if (type >= 32) {
        isGood = ReadPredicted(bits, sampleBits, type - 31, false, samples);
    } else {
        return false;
    }
    if (unused > 0)
        for (int32_t& sample : samples) sample = int32_t(uint32_t(sample) << unused);
    return isGood;
}

bool LFlacDecoder::ReadPredicted(LBitReader& bits, int sampleBits, int order, bool isFixed,
                                 std::vector<int32_t>& samples) {
    if (size_t(order) > samples.size()) return false;
    for (int i = 0; i < order; i++) samples[size_t(i)] = bits.ReadSigned(unsigned(sampleBits));

    int shift = 0;
    int32_t coefficients[kLargestOrder] = {};
    if (isFixed) {
        std::copy_n(kFixedCoefficients[order], 4, coefficients);
    } else {
        const unsigned precision = bits.Read(4) + 1;
        shift = bits.ReadSigned(5);
        if (precision == 16 || shift < 0) return false;
        for (int i = 0; i < order; i++) coefficients[i] = bits.ReadSigned(precision);
    }
    if (!ReadResidual(bits, order, samples)) return false;
    if (order > 0) kPredictors[size_t(order - 1)](samples.data(), int64_t(samples.size()), coefficients, shift);
    return true;
}

bool LFlacDecoder::ReadResidual(LBitReader& bits, int order, std::vector<int32_t>& samples) {
    const uint32_t method = bits.Read(2);
    const unsigned parameterBits = method == 0 ? 4 : 5;
    const size_t partitions = size_t{1} << bits.Read(4), size = samples.size() / partitions;
    if (method > 1 || samples.size() % partitions || size < size_t(order)) return false;

    int32_t* sample = samples.data() + order;
    for (size_t partition = 0; partition < partitions; partition++) {
        const int32_t* const end = samples.data() + (partition + 1) * size;
        const unsigned parameter = bits.Read(parameterBits);
        if (parameter == (1u << parameterBits) - 1) {
            const unsigned width = bits.Read(5);
            for (; sample < end; sample++) *sample = bits.ReadSigned(width);
        } else {
            for (; sample < end; sample++) {
                const uint32_t high = bits.ReadUnary();
                const uint32_t value = high << parameter | bits.Read(parameter);
                *sample = int32_t(value >> 1 ^ -(value & 1));
            }
        }
        if (bits.HasFailed()) return false;
    }
    return true;
}
