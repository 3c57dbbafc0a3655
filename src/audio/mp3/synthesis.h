// The second half of MPEG Layer III decoding: from the lines of a spectrum to samples.
#pragma once

#include <array>
#include <cstdint>

constexpr int kMp3Lines = 576, kMp3Subbands = 32, kMp3Slots = kMp3Lines / kMp3Subbands;

enum LMp3BlockType : uint8_t { kMp3NormalBlock, kMp3StartBlock, kMp3ShortBlocks, kMp3StopBlock };

// One granule of one channel. Of short blocks, the lines of the three windows alternate.
struct LMp3Spectrum {
    alignas(32) std::array<float, kMp3Lines> lines;
    int usedLines = 0;  // those from here on are 0
    LMp3BlockType blockType = kMp3NormalBlock;
    int normalSubbands = 0;  // at the bottom of a mixed block, where it has normal ones
};

// The filters of one channel, which remember what was before.
class LMp3Synthesis {
public:
    void Reset() { *this = {}; }

    // As many samples as there are lines, `stride` apart.
    void AddGranule(LMp3Spectrum& spectrum, int32_t* samples, int stride);

private:
    static constexpr int kMemory = 15;  // slots that are still heard

    alignas(32) std::array<float, kMp3Subbands * 24> overlap_{};
    alignas(32) std::array<float, (kMemory + kMp3Slots) * 64> slots_{};
};
