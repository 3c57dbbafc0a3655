// Decodes FLAC frames in memory.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "corelib/files/bit_reader.h"

struct LFlacStreamInfo {
    int sampleRate = 0, channels = 0, bits = 0;  // `bits` of each sample
    int64_t length = 0;
    int blockSize = 0;  // the number of frames in the first block
};

struct LFlacFrameHeader {
    enum Stereo { Independent, LeftSide, RightSide, MiddleSide };

    size_t bytes = 0;   // the size of this header
    int64_t start = 0;  // the position of the first sample in the stream
    int blockSize = 0;
    int sampleRate = 0, channels = 0, bits = 0;
    Stereo stereo = Independent;

    // The greatest possible size of the frame. Encoders store samples uncompressed if compression would need more
    // bytes.
    size_t MostBytes() const { return size_t(blockSize) * size_t(channels) * size_t(bits / 8 + 2) + 1024; }
};
constexpr size_t kMostFlacHeaderBytes = 16;
// Returns nothing if the bytes aren't a valid frame header of the given stream. Set info.channels to 0 if the stream
// isn't known yet.
std::optional<LFlacFrameHeader> ReadFlacFrameHeader(const LFlacStreamInfo& info, std::span<const uint8_t> bytes);

class LFlacDecoder {
public:
    // `frame` must start at the header. Stores header.blockSize samples for each channel, interleaved, and moves the
    // start of `frame` after the decoded bytes. Returns false if the frame is damaged or incomplete.
    bool DecodeFrame(const LFlacFrameHeader& header, std::span<const uint8_t>& frame, std::vector<int32_t>& samples);

private:
    template <class Sample>
    using Channels = std::vector<std::vector<Sample>>;

    template <class Sample>
    static bool DecodeChannels(const LFlacFrameHeader& header, std::span<const uint8_t>& frame,
                               Channels<Sample>& channels, std::vector<int32_t>& samples);

    Channels<int32_t> channels_;
    Channels<int64_t> wideChannels_;  // for 32-bit sound, since the difference of two channels has 33 bits
};
