// The tables of the first half of MPEG Layer III decoding.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "audio/mp3/frame_header.h"
#include "corelib/files/bit_reader.h"

// Decodes a Huffman code in one or two look-ups.
class LMp3CodeTable {
public:
    LMp3CodeTable() = default;
    explicit LMp3CodeTable(std::span<const uint16_t> codes);  // in the form of huffman_codes.h

    // True for the table without codes, which means that all lines are 0.
    bool IsEmpty() const { return entries_.empty(); }
    int Read(LBitReader& bits) const {
        const uint32_t next = bits.Peek(kLongest);
        Entry entry = entries_[next >> (kLongest - kFirstBits)];
        if (entry.moreBits) {
            const uint32_t rest = next & ((1 << (kLongest - kFirstBits)) - 1);
            entry = entries_[entry.value + (rest >> (kLongest - kFirstBits - entry.moreBits))];
        }
        bits.Skip(entry.length);
        return entry.value;
    }

private:
    static constexpr int kLongest = 19, kFirstBits = 8;

    struct Entry {
        uint16_t value = 0;  // the decoded value, or the index at which the second look-up starts
        uint8_t length = 0;
        uint8_t moreBits = 0;  // the number of bits for the second look-up; 0 if none is needed
    };
    std::vector<Entry> entries_;
};

// The bands of lines that share a scale, in stored order. The bands of short blocks are stored window by window.
struct LMp3Bands {
    int count = 0;
    int normal = 0;  // the number of first bands that belong to normal blocks
    std::array<uint8_t, 39> widths{};
};

struct LMp3DecoderTables {
    static const LMp3DecoderTables& Get();

    static constexpr int kMaxValue = 15 + (1 << 13) - 1;
    std::array<float, kMaxValue + 1> powers;  // each value to the power of 4/3
    static constexpr int kLeastGain = -420, kGreatestGain = 50;
    std::array<float, kGreatestGain - kLeastGain + 1> gains;  // 2^(i/4), starting with i = kLeastGain

    struct Coding {
        LMp3CodeTable codes;
        int extraBits = 0;  // the size of a number that follows the value 15 and is added to it
    };
    std::array<Coding, 32> codings;
    LMp3CodeTable quadruples;

    enum Layout { Normal, Short, Mixed };
    std::array<std::array<LMp3Bands, 3>, 9> bands;  // by sample rate (from MPEG-1 to MPEG-2.5) and layout

    const std::array<LMp3Bands, 3>& Bands(const LMp3FrameHeader& header) const {
        return bands[header.version * 3 + header.rateIndex];
    }

private:
    LMp3DecoderTables();
};
