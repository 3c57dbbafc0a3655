// The second half of MPEG Layer III decoding: converts the lines of a spectrum to samples.
#pragma once

#include <array>
#include <cstdint>

constexpr int kMp3Lines = 576, kMp3Subbands = 32, kMp3Slots = kMp3Lines / kMp3Subbands;

enum LMp3BlockType : uint8_t { kMp3NormalBlock, kMp3StartBlock, kMp3ShortBlocks, kMp3StopBlock };

// One granule of one channel. In short blocks, the lines of the three windows alternate.
struct LMp3Spectrum {
    alignas(32) std::array<float, kMp3Lines> lines;
    int usedLines = 0;  // all lines from this index on are 0
    LMp3BlockType blockType = kMp3NormalBlock;
    int normalSubbands = 0;  // in a mixed block, the number of lowest subbands with the window of a normal block
};

// The filters of one channel. They keep the state from earlier granules.
class LMp3Synthesis {
public:
    void Reset() { *this = {}; }

    // Produces one sample for each line; `stride` is the distance between samples.
    void AddGranule(LMp3Spectrum& spectrum, int32_t* samples, int stride);

private:
    static constexpr int kMemory = 15;  // the number of earlier slots that still affect the output

    alignas(32) std::array<float, kMp3Subbands * 24> overlap_{};
    alignas(32) std::array<float, (kMemory + kMp3Slots) * 64> slots_{};
};
