// Decodes FLAC frames out of memory.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "corelib/files/bit_reader.h"

struct LFlacStreamInfo {
    int sampleRate = 0, channels = 0, bits = 0;  // of each sample
    int64_t length = 0;
    int blockSize = 0;  // of the first block
};

struct LFlacFrameHeader {
    enum Stereo { Independent, LeftSide, RightSide, MiddleSide };

    size_t bytes = 0;   // of the header itself
    int64_t start = 0;  // of its samples in the stream
    int blockSize = 0;
    int sampleRate = 0, channels = 0, bits = 0;
    Stereo stereo = Independent;

    // Of the frame: encoders store samples as they are before coding makes them any longer.
    size_t MostBytes() const { return size_t(blockSize) * size_t(channels) * size_t(bits / 8 + 2) + 1024; }
};
constexpr size_t kMostFlacHeaderBytes = 16;
// Nothing when this is no header of a frame of that stream, or a damaged one. A stream that isn't known yet has no
// channels.
std::optional<LFlacFrameHeader> ReadFlacFrameHeader(const LFlacStreamInfo& info, std::span<const uint8_t> bytes);

class LFlacDecoder {
public:
    // `frame` starts at the header. Gives header.blockSize samples for each channel, interleaved, and moves `frame`
    // behind what it has read. False: it is damaged or cut.
    bool DecodeFrame(const LFlacFrameHeader& header, std::span<const uint8_t>& frame, std::vector<int32_t>& samples);

private:
    template <class Sample>
    using Channels = std::vector<std::vector<Sample>>;

    template <class Sample>
    static bool DecodeChannels(const LFlacFrameHeader& header, std::span<const uint8_t>& frame,
                               Channels<Sample>& channels, std::vector<int32_t>& samples);

    Channels<int32_t> channels_;
    Channels<int64_t> wideChannels_;  // the difference of two channels of 32 bits has 33
};
