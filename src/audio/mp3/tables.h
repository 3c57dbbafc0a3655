// The tables of the first half of MPEG Layer III decoding.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "audio/mp3/frame_header.h"
#include "corelib/files/bit_reader.h"

// Finds which value a code stands for, in one or two steps.
class LMp3CodeTable {
public:
    LMp3CodeTable() = default;
    explicit LMp3CodeTable(std::span<const uint16_t> codes);  // as in huffman_codes.h

    bool IsEmpty() const { return entries_.empty(); }  // all lines are 0, without any bits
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
        uint16_t value = 0;  // or where the second step starts
        uint8_t length = 0;
        uint8_t moreBits = 0;  // of the second step
    };
    std::vector<Entry> entries_;
};

// Lines that share a scale, in the order in which they are stored: those of short blocks window by window.
struct LMp3Bands {
    int count = 0;
    int normal = 0;  // the first ones belong to normal blocks
    std::array<uint8_t, 39> widths{};
};

struct LMp3DecoderTables {
    static const LMp3DecoderTables& Get();

    static constexpr int kMaxValue = 15 + (1 << 13) - 1;
    std::array<float, kMaxValue + 1> powers;  // to 4/3
    static constexpr int kLeastGain = -420, kGreatestGain = 50;
    std::array<float, kGreatestGain - kLeastGain + 1> gains;  // 2^(i/4) from the least one on

    struct Coding {
        LMp3CodeTable codes;
        int extraBits = 0;  // of the value 15
    };
    std::array<Coding, 32> codings;
    LMp3CodeTable quadruples;

    enum Layout { Normal, Short, Mixed };
    std::array<std::array<LMp3Bands, 3>, 9> bands;  // by sample rate, from MPEG-1 to 2.5, and layout

    const std::array<LMp3Bands, 3>& Bands(const LMp3FrameHeader& header) const {
        return bands[header.version * 3 + header.rateIndex];
    }

private:
    LMp3DecoderTables();
};
