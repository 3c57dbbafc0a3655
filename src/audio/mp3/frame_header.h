// The header of four bytes with which each frame of an MP3 stream begins.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

struct LMp3FrameHeader {
    enum ChannelMode { Stereo, JointStereo, TwoChannels, Mono };

    int version = 0;    // 0: MPEG-1, 1: MPEG-2, 2: MPEG-2.5; each version has half the sample rates of the previous one
    int rateIndex = 0;  // 0 to 2
    int bitrate = 0;    // in bits per second; 0 is free format: the length of a frame is the distance to the next one
    bool hasChecksum = false, isPadded = false;
    ChannelMode mode = Stereo;
    bool hasMidSide = false, hasIntensity = false;  // the kinds of joint stereo that are used

    int SampleRate() const;
    int Channels() const { return mode == Mono ? 1 : 2; }
    int Granules() const { return version == 0 ? 2 : 1; }
    int Samples() const { return 576 * Granules(); }  // for each channel

    // The size of the whole frame. In free format, `freeBytes` is the size of a frame without padding.
    size_t FrameBytes(size_t freeBytes) const;
    size_t SideInfoStart() const { return hasChecksum ? 6 : 4; }
    size_t SideInfoBytes() const;

    // True if both headers can belong to the same stream. The number of channels may change within a stream.
    bool Matches(const LMp3FrameHeader& other) const {
        return version == other.version && rateIndex == other.rateIndex && (bitrate == 0) == (other.bitrate == 0);
    }
};

constexpr size_t kMp3HeaderBytes = 4;
std::optional<LMp3FrameHeader> ReadMp3FrameHeader(std::span<const uint8_t> bytes);
