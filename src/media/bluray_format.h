// Common parts of the files on Blu-ray discs: big-endian numbers, blocks that begin with their length, and the codes
// for streams.
#pragma once

#include <cmath>
#include <initializer_list>
#include <string>
#include <string_view>

#include "corelib/files/bytes.h"

class LBlurayBlock {
public:
    LBlurayBlock& Add(std::initializer_list<uint32_t> values, int bytes) {
        for (const uint32_t value : values) AppendBig(bytes_, value, bytes);
        return *this;
    }
    LBlurayBlock& Add(std::string_view text) {
        bytes_ += text;
        return *this;
    }
    LBlurayBlock& Zeros(size_t count) {
        bytes_.append(count, '\0');
        return *this;
    }

    const std::string& Bytes() const { return bytes_; }
    std::string WithLength() const {
        std::string block;
        AppendBig(block, static_cast<uint32_t>(bytes_.size()), 4);
        return block + bytes_;
    }

private:
    std::string bytes_;
};

constexpr uint32_t kBlurayVideoId = 0x1011, kBluraySoundId = 0x1100;  // all our streams use these ids
constexpr uint32_t kBlurayH264 = 0x1B, kBlurayPcm = 0x80;             // the codecs of these streams
constexpr uint32_t kBlurayStereo48 = 0x31;                            // the code for two channels at 48 kHz

// Returns the code for the frame size and rate. The frames have 1080 rows; from 25 frames a second on, they are
// interlaced.
inline uint32_t GetBlurayPictureCode(double frameRate) {
    const auto isRate = [frameRate](double rate) { return std::abs(frameRate - rate) < 0.001; };
    const uint32_t rate = isRate(24000 / 1001.0) ? 1 : isRate(25) ? 3 : isRate(30000 / 1001.0) ? 4 : 0;
    return (frameRate < 24.999 ? 6 : 4) << 4 | rate;
}
