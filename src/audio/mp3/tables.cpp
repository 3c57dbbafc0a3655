/*
 * Expands compact constants into the look-up tables for decoding spectra: code tables, powers,
 * gains and the widths of the scale bands. The constructor of LMp3DecoderTables builds everything
 * once, during the first call of Get, and callers then share the constant result. LMp3CodeTable
 * turns an ordered list of code lengths and values into entries that its Read method finds by the
 * next bits, while MakeBands derives three band layouts for each sample rate.
 */
#include "audio/mp3/tables.h"

#include <algorithm>
#include <cmath>

#include "audio/mp3/huffman_codes.h"

namespace {

// The limits of the 22 bands of a normal block, one row per sample rate, in the order that
// LMp3DecoderTables::Bands computes. No band may be wider than 255 lines, since the widths are
// stored in 8 bits.
constexpr uint16_t kNormalBands[9][23] = {
    {0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 52, 62, 74, 90, 110, 134, 162, 196, 238, 288, 342, 418, 576},
    {0, 4, 8, 12, 16, 20, 24, 30, 36, 42, 50, 60, 72, 88, 106, 128, 156, 190, 230, 276, 330, 384, 576},
    {0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 54, 66, 82, 102, 126, 156, 194, 240, 296, 364, 448, 550, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 114, 136, 162, 194, 232, 278, 332, 394, 464, 540, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0, 12, 24, 36, 48, 60, 72, 88, 108, 132, 160, 192, 232, 280, 336, 400, 476, 566, 568, 570, 572, 574, 576},
};
constexpr uint8_t kShortBands[9][14] = {
    // The limits of the bands in one window.
    {0, 4, 8, 12, 16, 22, 30, 40, 52, 66, 84, 106, 136, 192},
    {0, 4, 8, 12, 16, 22, 28, 38, 50, 64, 80, 100, 126, 192},
    {0, 4, 8, 12, 16, 22, 30, 42, 58, 78, 104, 138, 180, 192},
    {0, 4, 8, 12, 18, 24, 32, 42, 56, 74, 100, 132, 174, 192},
    {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 136, 180, 192},
    {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192},
    {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192},
    {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192},
    {0, 8, 16, 24, 36, 52, 72, 96, 124, 160, 162, 164, 166, 192},
};
// The limit at this index is 12 lines per window in most rows, so the normal bands cover 3 * 12 =
// 36 lines. That product must also be a limit in the same row of kNormalBands.
constexpr int kFirstShortOfMixed = 3;  // in mixed blocks, normal bands replace the short ones before this one

// Tables 0, 4 and 14 are absent, so their codings stay empty. Check IsEmpty before calling Read,
// which would otherwise index an empty vector.
constexpr struct {
    int first, last;  // the numbers of the code tables that use these codes
    std::span<const uint16_t> codes;
} kCodes[] = {
    {1, 1, kMp3Codes1},    {2, 2, kMp3Codes2},    {3, 3, kMp3Codes3},    {5, 5, kMp3Codes5},    {6, 6, kMp3Codes6},
    {7, 7, kMp3Codes7},    {8, 8, kMp3Codes8},    {9, 9, kMp3Codes9},    {10, 10, kMp3Codes10}, {11, 11, kMp3Codes11},
    {12, 12, kMp3Codes12}, {13, 13, kMp3Codes13}, {15, 15, kMp3Codes15}, {16, 23, kMp3Codes16}, {24, 31, kMp3Codes24},
};
constexpr int kExtraBits[] = {1, 2, 3, 4, 6, 8, 10, 13, 4, 5, 6, 7, 8, 9, 11, 13};  // for the tables from 16 on

std::array<LMp3Bands, 3> MakeBands(const uint16_t* normal, const uint8_t* shorts) {
    std::array<LMp3Bands, 3> layouts;
    const auto addNormal = [&](LMp3Bands& bands, int end) {
        // The count doubles as the index of the next limit, so the layout must still be empty
        // here.
        for (; normal[bands.count] < end; bands.count++)
            bands.widths[bands.count] = uint8_t(normal[bands.count + 1] - normal[bands.count]);
        bands.normal = bands.count;
    };
    const auto addShort = [&](LMp3Bands& bands, int first) {
        // Each band is stored three times in a row, once per window. All 13 bands give 39 widths,
        // exactly the size of the array.
        for (int band = first; band < 13; band++)
            for (int window = 0; window < 3; window++)
                bands.widths[bands.count++] = uint8_t(shorts[band + 1] - shorts[band]);
    };
    addNormal(layouts[LMp3DecoderTables::Normal], 576);
    addShort(layouts[LMp3DecoderTables::Short], 0);
    addNormal(layouts[LMp3DecoderTables::Mixed], 3 * shorts[kFirstShortOfMixed]);
    addShort(layouts[LMp3DecoderTables::Mixed], kFirstShortOfMixed);
    return layouts;
}

}  // namespace

LMp3CodeTable::LMp3CodeTable(std::span<const uint16_t> codes) : entries_(1 << kFirstBits) {
    constexpr int kRestBits = kLongest - kFirstBits;
    // The list holds no code bits. Each code starts where the previous one ends, so the order of
    // the list determines the codes.
    uint32_t next = 0;  // the current code, extended with zeros to the longest length
    for (size_t i = 0; i < codes.size(); i++) {
        const Entry entry{uint16_t(codes[i] & 0xFF), uint8_t(codes[i] >> 8)};
        const uint32_t end = next + (1u << (kLongest - entry.length));
        if (entry.length <= kFirstBits) {
            // A short code fills every entry that starts with it: one of 3 bits takes 32 of the
            // 256. The end is computed as a pointer because it may lie just past the last entry.
            std::fill(&entries_[next >> kRestBits], &entries_[0] + (end >> kRestBits), entry);
        } else {
            Entry& first = entries_[next >> kRestBits];
            if (!first.moreBits) {  // the longest code with the same first bits determines the size
                int longest = 0;
                uint32_t other = next;
                for (size_t j = i; j < codes.size() && other >> kRestBits == next >> kRestBits; j++) {
                    longest = std::max(longest, codes[j] >> 8);
                    other += 1u << (kLongest - (codes[j] >> 8));
                }
                // The link stores the present size as the start of the second part, so it must be
                // written before the resize, which may move the entries and invalidate `first`.
                first = {uint16_t(entries_.size()), 0, uint8_t(longest - kFirstBits)};
                entries_.resize(entries_.size() + (size_t{1} << (longest - kFirstBits)));
            }
            const Entry link = entries_[next >> kRestBits];
            const int unused = kRestBits - link.moreBits;
            const uint32_t mask = (1u << kRestBits) - 1;
            // Codes shorter than the longest of their group repeat. If the longest has 10 bits, a
            // code of 9 bits fills two of the four entries. Each keeps its full length, so Read
            // skips the first 8 bits too.
            for (uint32_t at = next; at < end; at += 1u << unused)
                entries_[link.value + ((at & mask) >> unused)] = entry;
        }
        next = end;
    }
}

LMp3DecoderTables::LMp3DecoderTables() {
    for (int i = 0; i <= kMaxValue; i++) powers[i] = float(std::pow(i, 4.0 / 3));
    // The index is shifted by kLeastGain: gains[420] is 1 and gains[424] is 2.
    for (int i = kLeastGain; i <= kGreatestGain; i++) gains[i - kLeastGain] = float(std::exp2(i / 4.0));
    for (const auto& [first, last, codes] : kCodes)
        for (int table = first; table <= last; table++)
            codings[table] = {LMp3CodeTable(codes), table < 16 ? 0 : kExtraBits[table - 16]};
    quadruples = LMp3CodeTable(kMp3Quadruples);
    for (int rate = 0; rate < 9; rate++) bands[rate] = MakeBands(kNormalBands[rate], kShortBands[rate]);
}

const LMp3DecoderTables& LMp3DecoderTables::Get() {
    static const LMp3DecoderTables tables;
    return tables;
}
