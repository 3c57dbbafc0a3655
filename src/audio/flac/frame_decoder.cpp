/*
 * Parses FLAC frame headers and decodes frames into interleaved samples of 20 bits.
 * ReadFlacFrameHeader comes first; its result goes to DecodeFrame with the same bytes, since
 * DecodeChannels skips header.bytes to reach the first subframe. Each channel is one subframe:
 * ReadSubframe chooses the kind, ReadPredicted reads starting samples, coefficients and residuals,
 * and Predict turns the residuals into samples in place. The stereo channels are joined and the
 * samples scaled only after the checksum of the frame matches. The decoder keeps its channel
 * buffers between frames, so their memory is reused.
 */
#include "audio/flac/frame_decoder.h"

#include <algorithm>
#include <array>

namespace {

constexpr int kSampleBits = 20;  // the bits of a sample in memory
// Subframe types 32 to 63 give orders 1 to 32, so this bounds both the coefficients and the table
// of predictors.
constexpr int kLargestOrder = 32;

constexpr auto kChecksums = [] {  // for headers, computed byte by byte
    std::array<uint8_t, 256> table{};
    for (int i = 0; i < 256; i++) {
        int value = i;
        // The constant includes bit 8, which clears the bit that was shifted out, so the value
        // stays within 8 bits. For i = 1, seven shifts give 0x80, and the eighth gives 0x100 ^
        // 0x107 = 7.
        for (int bit = 0; bit < 8; bit++) value = value & 0x80 ? value << 1 ^ 0x107 : value << 1;
        table[size_t(i)] = uint8_t(value);
    }
    return table;
}();

// For the checksum of a whole frame. There are eight tables, since eight bytes are processed at once.
constexpr auto kFrameChecksums = [] {
    std::array<std::array<uint16_t, 256>, 8> tables{};
    for (int i = 0; i < 256; i++) {
        int value = i << 8;
        for (int bit = 0; bit < 8; bit++) value = value & 0x8000 ? value << 1 ^ 0x18005 : value << 1;
        tables[0][size_t(i)] = uint16_t(value);
    }
    for (size_t table = 1; table < 8; table++) {
        for (size_t i = 0; i < 256; i++) {
            const uint16_t before = tables[table - 1][i];
            // Appends a zero byte to the previous entry, so tables[n][i] is the checksum of byte i
            // followed by n zero bytes.
            tables[table][i] = uint16_t(before << 8 ^ tables[0][before >> 8]);
        }
    }
    return tables;
}();

// The bytes include the stored checksum at their end. The result is 0 if it is correct.
uint16_t GetFrameChecksum(std::span<const uint8_t> bytes) {
    const auto& tables = kFrameChecksums;
    uint16_t sum = 0;
    for (; bytes.size() >= 8; bytes = bytes.subspan(8)) {
        // The checksum is linear, so the effects of the eight bytes can be looked up separately
        // and combined with XOR. The previous 16-bit sum is mixed into the first two bytes. Byte 0
        // has seven bytes after it and therefore uses table 7.
        sum = tables[7][bytes[0] ^ sum >> 8] ^ tables[6][bytes[1] ^ (sum & 0xFF)];
        for (size_t i = 2; i < 8; i++) sum ^= tables[7 - i][bytes[i]];
    }
    // The remaining bytes, at most 7, are processed one by one.
    for (const uint8_t byte : bytes) sum = uint16_t(sum << 8 ^ tables[0][sum >> 8 ^ byte]);
    return sum;
}

// Numbers have the same form as characters in UTF-8, but can have up to 36 bits.
std::optional<int64_t> ReadNumber(LBitReader& bits) {
    const uint32_t first = bits.Read(8);
    if (first < 0x80) return first;
    // The leading ones count all bytes of the number. 0xC3 0xA9 has two, so one byte follows: 3 <<
    // 6 | 0x29 = 233. A first byte of 0x80 to 0xBF, or 0xFF, is invalid.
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

// Adds the prediction from earlier samples to each residual.
template <class Sample, int Order>
void Predict(Sample* samples, int64_t count, const int32_t* coefficients, int shift) {
    int64_t factors[Order];
    std::copy_n(coefficients, Order, factors);
    for (int64_t i = Order; i < count; i++) {
        int64_t sum = 0;
        for (int j = 0; j < Order; j++) sum += factors[j] * samples[i - 1 - j];
        // The addition is unsigned because residuals of damaged frames may overflow, which would
        // be undefined for signed numbers.
        samples[i] = Sample(uint64_t(samples[i]) + uint64_t(sum >> shift));
    }
}

template <class Sample, int... Orders>
constexpr auto MakePredictors(std::integer_sequence<int, Orders...>) {
    // The entry at index n is for order n + 1; order 0 has none.
    return std::array{Predict<Sample, Orders + 1>...};
}
template <class Sample>
constexpr auto kPredictors = MakePredictors<Sample>(std::make_integer_sequence<int, kLargestOrder>());

// The row is the order. Each continues a polynomial through the previous samples: for order 2, the
// samples 10 and 13 predict 2 * 13 - 10 = 16. Order 0 predicts 0.
constexpr int32_t kFixedCoefficients[5][4] = {{}, {1}, {2, -1}, {3, -3, 1}, {4, -6, 4, -1}};

template <class Sample>
void JoinStereo(LFlacFrameHeader::Stereo stereo, Sample* left, Sample* right, int count) {
    using Unsigned = std::make_unsigned_t<Sample>;  // values of damaged frames may overflow
    for (int i = 0; i < count; i++) {
        const Unsigned a = Unsigned(left[i]), b = Unsigned(right[i]);
        switch (stereo) {
            case LFlacFrameHeader::Independent: break;
            case LFlacFrameHeader::LeftSide: right[i] = Sample(a - b); break;
            case LFlacFrameHeader::RightSide: left[i] = Sample(a + b); break;
            case LFlacFrameHeader::MiddleSide: {
                // The stored middle lost the lowest bit of left + right, but the difference has
                // the same lowest bit. For 7 and 4 the frame has middle 5 and side 3: 5 << 1 | 1 =
                // 11, then (11 + 3) / 2 = 7 and (11 - 3) / 2 = 4.
                const Unsigned middle = a << 1 | (b & 1);
                left[i] = Sample(middle + b) >> 1;
                right[i] = Sample(middle - b) >> 1;
                break;
            }
        }
    }
}

template <class Sample>
Sample ReadSample(LBitReader& bits, int count) {
    if (count <= 32) return bits.ReadSigned(unsigned(count));
    // The high part contains the sign. It is read in its own statement, since the operands of |
    // have no fixed order of evaluation.
    const int64_t high = bits.ReadSigned(unsigned(count - 32));
    return Sample(uint64_t(high) << 32 | bits.Read(32));
}

template <class Sample>
bool ReadResidual(LBitReader& bits, int order, std::vector<Sample>& samples) {
    const uint32_t method = bits.Read(2);
    const unsigned parameterBits = method == 0 ? 4 : 5;
    const size_t partitions = size_t{1} << bits.Read(4), size = samples.size() / partitions;
    // The starting samples take their place from the first partition. With 4096 samples, 8
    // partitions and order 4 it has 508 residuals, the others 512. A partition smaller than the
    // order would end before its first residual.
    if (method > 1 || samples.size() % partitions || size < size_t(order)) return false;

    Sample* sample = samples.data() + order;
    for (size_t partition = 0; partition < partitions; partition++) {
        const Sample* const end = samples.data() + (partition + 1) * size;
        const unsigned parameter = bits.Read(parameterBits);
        // A parameter with all bits set, 15 or 31, marks residuals that are stored directly with a
        // fixed width.
        if (parameter == (1u << parameterBits) - 1) {
            const unsigned width = bits.Read(5);
            for (; sample < end; sample++) *sample = bits.ReadSigned(width);
        } else {
            for (; sample < end; sample++) {
                const uint32_t high = bits.ReadUnary();
                // The lowest bit selects the sign: 0, 1, 2, 3 mean 0, -1, 1, -2. With parameter 2,
                // a unary 1 and the low bits 3 give 1 << 2 | 3 = 7, which means -4.
                const uint32_t value = high << parameter | bits.Read(parameter);
                *sample = int32_t(value >> 1 ^ -(value & 1));
            }
        }
        // One check for each partition is enough, because the loops stop at `end` whatever the
        // bits contain.
        if (bits.HasFailed()) return false;
    }
    return true;
}

template <class Sample>
bool ReadPredicted(LBitReader& bits, int sampleBits, int order, bool isFixed, std::vector<Sample>& samples) {
    if (size_t(order) > samples.size()) return false;
    for (int i = 0; i < order; i++) samples[size_t(i)] = ReadSample<Sample>(bits, sampleBits);

    int shift = 0;
    int32_t coefficients[kLargestOrder] = {};
    if (isFixed) {
        std::copy_n(kFixedCoefficients[order], 4, coefficients);
    } else {
        const unsigned precision = bits.Read(4) + 1;
        shift = bits.ReadSigned(5);
        // A precision of 16 comes from the reserved code 15. A negative shift would be undefined
        // in Predict.
        if (precision == 16 || shift < 0) return false;
        for (int i = 0; i < order; i++) coefficients[i] = bits.ReadSigned(precision);
    }
    if (!ReadResidual(bits, order, samples)) return false;
    // For order 0 the residuals already are the samples.
    if (order > 0) kPredictors<Sample>[size_t(order - 1)](samples.data(), int64_t(samples.size()), coefficients, shift);
    return true;
}

template <class Sample>
bool ReadSubframe(LBitReader& bits, int sampleBits, std::vector<Sample>& samples) {
    if (bits.Read(1)) return false;
    const int type = int(bits.Read(6));
    // The number of lowest bits that are 0 in all samples.
    const int unused = bits.Read(1) ? int(std::min(bits.ReadUnary(), 64u)) + 1 : 0;
    sampleBits -= unused;
    // Besides rejecting damaged frames, this keeps `unused` below 33, so the shift at the end is
    // valid for 64 bits. The greatest size, 33, occurs for the difference of 32-bit channels.
    if (sampleBits < 1 || sampleBits > 33) return false;

    bool isGood = true;
    if (type == 0) {
        // Type 0 stores a single value for the whole block; type 1 stores each sample
        // uncompressed.
        std::ranges::fill(samples, ReadSample<Sample>(bits, sampleBits));
    } else if (type == 1) {
        for (Sample& sample : samples) sample = ReadSample<Sample>(bits, sampleBits);
    } else if (type >= 8 && type <= 12) {
        isGood = ReadPredicted(bits, sampleBits, type - 8, true, samples);
    } else if (type >= 32) {
        isGood = ReadPredicted(bits, sampleBits, type - 31, false, samples);
    } else {
        return false;
    }
    // Must follow the prediction, which works with the reduced samples.
    if (unused > 0)
        for (Sample& sample : samples) sample = Sample(uint64_t(sample) << unused);
    return isGood;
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
    constexpr int ratesOf[12] = {0, 88200, 176400, 192000, 8000, 16000, 22050, 24000, 32000, 44100, 48000, 96000};
    // The reserved bit is tested first, so it is read in any case and the number that follows
    // starts at a whole byte.
    if (bits.Read(1) || sizeCode == 0 || rateCode == 15 || channelCode > 10 || bitsCode == 3) return {};

    LFlacFrameHeader header;
    const auto number = ReadNumber(bits);
    if (!number) return {};
    header.bits = bitsCode ? bitsOf[bitsCode] : info.bits;
    // Codes 2 to 5 give 576, 1152, 2304 and 4608; codes from 8 on give powers of two from 256 to
    // 32768. For 6 and 7 the size follows the number, and must be read before the sample rate.
    if (sizeCode < 6) header.blockSize = sizeCode == 1 ? 192 : 144 << sizeCode;
    if (sizeCode == 6 || sizeCode == 7) header.blockSize = int(bits.Read(sizeCode == 6 ? 8 : 16)) + 1;
    if (sizeCode > 7) header.blockSize = 1 << sizeCode;
    // Codes 12, 13 and 14 store the rate in units of 1000, 1 and 10 Hz: with code 14, 4410 means
    // 44100.
    header.sampleRate = rateCode == 0    ? info.sampleRate
                        : rateCode < 12  ? ratesOf[rateCode]
                        : rateCode == 12 ? int(bits.Read(8)) * 1000
                                         : int(bits.Read(16)) * (rateCode == 14 ? 10 : 1);
    // Without a sample position, the number counts frames. The last block may be shorter, so the
    // size from the stream is preferred: frame 10 with blocks of 4096 starts at 40960, even if it
    // has only 1000 samples itself.
    header.start = countsSamples ? *number : *number * (info.blockSize ? info.blockSize : header.blockSize);
    // Codes 8, 9 and 10 become LeftSide, RightSide and MiddleSide, so the order of the enum
    // matters.
    header.stereo = channelCode < 8 ? LFlacFrameHeader::Independent : LFlacFrameHeader::Stereo(channelCode - 7);
    header.channels = channelCode < 8 ? channelCode + 1 : 2;

    uint8_t checksum = 0;
    header.bytes = bits.BitPosition() / 8 + 1;
    // The size must be checked before the loop below reads these bytes.
    if (header.bytes > bytes.size() || (info.channels && header.channels != info.channels)) return {};
    for (size_t i = 0; i < header.bytes; i++) checksum = kChecksums[checksum ^ bytes[i]];
    if (checksum != 0) return {};  // the bytes include the stored checksum
    return header;
}

template <class Sample>
bool LFlacDecoder::DecodeChannels(const LFlacFrameHeader& header, std::span<const uint8_t>& frame,
                                  Channels<Sample>& channels, std::vector<int32_t>& samples) {
    LBitReader bits(frame.data(), frame.size());
    bits.SeekBit(header.bytes * 8);
    const size_t count = size_t(header.channels), blockSize = size_t(header.blockSize);
    channels.resize(count);
    for (size_t channel = 0; channel < count; channel++) {
        // The difference needs one more bit. It is the first channel for RightSide and the second
        // for the other two modes.
        const bool isSide = header.stereo != LFlacFrameHeader::Independent &&
                            (channel == 0) == (header.stereo == LFlacFrameHeader::RightSide);
        channels[channel].resize(blockSize);
        if (!ReadSubframe(bits, header.bits + isSide, channels[channel])) return false;
    }
    // Rounds up to a whole byte and adds the 2 bytes of the checksum: 803 bits end at 101 + 2 =
    // 103.
    const size_t end = (bits.BitPosition() + 7) / 8 + 2;
    // Up to here neither `frame` nor `samples` has changed, so after a failure the caller still
    // has both as they were.
    if (end > frame.size() || GetFrameChecksum(frame.first(end)) != 0) return false;
    frame = frame.subspan(end);

    if (header.stereo != LFlacFrameHeader::Independent)
        JoinStereo(header.stereo, channels[0].data(), channels[1].data(), header.blockSize);
    samples.resize(blockSize * count);
    // At most one of these isn't 0: 16-bit samples move up by 4, 24-bit ones down by 4.
    const int up = std::max(kSampleBits - header.bits, 0), down = std::max(header.bits - kSampleBits, 0);
    for (size_t channel = 0; channel < count; channel++) {
        const Sample* const from = channels[channel].data();
        int32_t* const to = samples.data() + channel;
        for (size_t i = 0; i < blockSize; i++) to[i * count] = int32_t(uint32_t(from[i]) << up) >> down;
    }
    return true;
}

bool LFlacDecoder::DecodeFrame(const LFlacFrameHeader& header, std::span<const uint8_t>& frame,
                               std::vector<int32_t>& samples) {
    // Other frames use 32-bit buffers. Independent 32-bit channels fit into them as well, since
    // they contain no difference.
    const bool isWide = header.bits == 32 && header.stereo != LFlacFrameHeader::Independent;
    return isWide ? DecodeChannels(header, frame, wideChannels_, samples)
                  : DecodeChannels(header, frame, channels_, samples);
}
