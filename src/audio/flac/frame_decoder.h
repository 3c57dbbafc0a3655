// Decodes FLAC frames out of memory.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "corelib/files/bit_reader.h"

struct LFlacStreamInfo {
    int sampleRate = 0, channels = 0, bits = 0;  // of each sample
    int64_t length = 0;                          // 0: not known
    int blockSize = 0;                           // of the first block
};

struct LFlacFrameHeader {
    enum Stereo { Independent, LeftSide, RightSide, MiddleSide };

    size_t bytes = 0;   // of the header itself
    int64_t start = 0;  // of its samples in the stream
    int blockSize = 0, bits = 0;
    Stereo stereo = Independent;
};
constexpr size_t kMostFlacHeaderBytes = 16;
// Nothing when this is no header of a frame of that stream, or a damaged one.
std::optional<LFlacFrameHeader> ReadFlacFrameHeader(const LFlacStreamInfo& info, std::span<const uint8_t> bytes);

class LFlacDecoder {
public:
    explicit LFlacDecoder(const LFlacStreamInfo& info) : info_(info), channels_(info.channels) {}

    enum class Outcome { Done, Damaged, NeedsMore };
    // `frame` starts at the header. Gives header.blockSize samples for each channel, interleaved, and moves `frame`
    // behind what it has read.
    Outcome DecodeFrame(const LFlacFrameHeader& header, std::span<const uint8_t>& frame, std::vector<int32_t>& samples);

private:
    bool ReadSubframe(LBitReader& bits, int sampleBits, std::vector<int32_t>& samples);
    bool ReadPredicted(LBitReader& bits, int sampleBits, int order, bool isFixed, std::vector<int32_t>& samples);
    static bool ReadResidual(LBitReader& bits, int order, std::vector<int32_t>& samples);

    const LFlacStreamInfo info_;
    std::vector<std::vector<int32_t>> channels_;
};
