// ADPCM codecs. They store the difference between successive samples, in steps that adapt to the sound.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "audio/files/block_codec.h"
#include "audio/files/readers.h"

namespace {

// IMA ADPCM as used in WAVE files: each block begins with a complete sample.
class LImaAdpcmCodec : public LBlockCodec {
public:
    // A run-up of 0 means that a seek decodes no earlier blocks: each block carries its own first
    // sample and step index, so it can be decoded alone.
    explicit LImaAdpcmCodec(size_t blockBytes) : LBlockCodec(blockBytes, 0) {}

    // The header yields one sample and each byte after it two, so the count is 1 + 2 * (bytes -
    // 4). A block of 256 bytes gives 505 samples. A block too short for its header gives 0, and
    // LBlockReader then doesn't call Decode, which reads the header without a check.
    int64_t SamplesIn(size_t bytes) const override { return bytes < kHeaderBytes ? 0 : int64_t(bytes) * 2 - 7; }

    void Decode(std::span<const uint8_t> bytes, int32_t* samples) override {
        int32_t value = int16_t(bytes[0] | bytes[1] << 8);
        // The index comes from the file, so it is limited to 88 to stay inside kSteps.
        int index = std::min<int>(bytes[2], std::size(kSteps) - 1);
        *samples++ = value * 16;
        for (const uint8_t pair : bytes.subspan(kHeaderBytes)) {
            // The low half of a byte holds the earlier sample. LVoxCodec uses the opposite order.
            for (const int code : {pair & 15, pair >> 4}) {
                const int step = kSteps[index];
                // The three low bits of the code add a whole, a half and a quarter step to an
                // eighth of a step. Each part is rounded down by itself: step 7 with code 7 gives
                // 0 + 7 + 3 + 1 = 11. A single multiplication would round differently, and since
                // each sample builds on the last, the error would add up.
                const int change =
                    (step >> 3) + (code & 4 ? step : 0) + (code & 2 ? step >> 1 : 0) + (code & 1 ? step >> 2 : 0);
                value = std::clamp(code & 8 ? value - change : value + change, -32768, 32767);
                index = std::clamp<int>(index + kIndexChanges[code & 7], 0, std::size(kSteps) - 1);
                *samples++ = value * 16;
            }
        }
    }

private:
    static constexpr size_t kHeaderBytes = 4;
    static constexpr int kIndexChanges[8] = {-1, -1, -1, -1, 2, 4, 6, 8};
    static constexpr int kSteps[89] = {
        7,    8,     9,     10,    11,    12,    13,    14,    16,    17,    19,    21,    23,    25,    28,
        31,   34,    37,    41,    45,    50,    55,    60,    66,    73,    80,    88,    97,    107,   118,
        130,  143,   157,   173,   190,   209,   230,   253,   279,   307,   337,   371,   408,   449,   494,
        544,  598,   658,   724,   796,   876,   963,   1060,  1166,  1282,  1411,  1552,  1707,  1878,  2066,
        2272, 2499,  2749,  3024,  3327,  3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845,  8630,
        9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767,
    };
};

// Dialogic ADPCM, used by telephone systems. It is a single sequence of codes that can only be decoded from its start.
class LVoxCodec : public LBlockCodec {
public:
    // The codes have no blocks of their own, so 4096 is just the amount read at a time. kFromStart
    // makes every seek begin again at block 0.
    LVoxCodec() : LBlockCodec(4096, kFromStart) {}

    int64_t SamplesIn(size_t bytes) const override { return int64_t(bytes) * 2; }

    void Decode(std::span<const uint8_t> bytes, int32_t* samples) override {
        for (const uint8_t pair : bytes) {
            for (const int code : {pair >> 4, pair & 15}) {
                const int change = (2 * (code & 7) + 1) * 32 * kSteps[index_];
                // The term value_ / 64 slowly pulls the signal back to zero. It also replaces a
                // clamp: the largest change is 15 * 32 * 1552 = 744960, so the value stays near 64
                // times that at most, about 47.7 million, which fits in 32 bits.
                value_ += (code & 8 ? -change : change) - value_ / 64;
                index_ = std::clamp<int>(index_ + kIndexChanges[code & 7], 0, std::size(kSteps) - 1);
                *samples++ = value_;
            }
        }
    }
    // Decode carries both values from one block to the next, so they must be cleared before
    // decoding starts again at block 0.
    void Restart() override { value_ = index_ = 0; }

private:
    static constexpr int kIndexChanges[8] = {-1, -1, -1, -1, 2, 4, 6, 8};
    static constexpr int kSteps[49] = {
        16,  17,  19,  21,  23,  25,  28,  31,  34,  37,  41,   45,   50,   55,   60,   66,  73,
        80,  88,  97,  107, 118, 130, 143, 157, 173, 190, 209,  230,  253,  279,  307,  337, 371,
        408, 449, 494, 544, 598, 658, 724, 796, 876, 963, 1060, 1166, 1282, 1411, 1552,
    };

    int32_t value_ = 0;
    int index_ = 0;
};

}  // namespace

LSoundSource OpenImaAdpcmReader(LFile file, uint64_t bytes, int32_t sampleRate, int channels, size_t blockBytes) {
    if (channels != 1) return MakeFailedSoundSource(LSoundStatus::UnknownCompression);
    // At least 4 bytes are needed for a block to hold one sample; LBlockReader::Seek divides by
    // the number of samples in a block.
    return OpenBlockData(std::move(file), bytes, sampleRate, kPeak16Bit,
                         std::make_unique<LImaAdpcmCodec>(std::clamp<size_t>(blockBytes, 4, 32768)));
}

LSoundSource OpenVoxReader(LFile file, int32_t sampleRate) {
    return OpenBlockData(std::move(file), UINT64_MAX, sampleRate, kUnknownPeak, std::make_unique<LVoxCodec>());
}
