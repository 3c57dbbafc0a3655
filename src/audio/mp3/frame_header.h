// The four bytes that each frame of an MP3 stream begins with.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

struct LMp3FrameHeader {
    enum ChannelMode { Stereo, JointStereo, TwoChannels, Mono };

    int version = 0;    // 0: MPEG-1, 1: MPEG-2, 2: MPEG-2.5; the sample rate is halved as often
    int rateIndex = 0;  // 0 to 2
    int bitrate = 0;    // per second; 0: free format, the frames tell their length by where the next one starts
    bool hasChecksum = false, isPadded = false;
    ChannelMode mode = Stereo;
    bool hasMidSide = false, hasIntensity = false;  // of joint stereo

    int SampleRate() const;
    int Channels() const { return mode == Mono ? 1 : 2; }
    int Granules() const { return version == 0 ? 2 : 1; }
    int Samples() const { return 576 * Granules(); }  // of each channel

    // All of the frame. `freeBytes` is the length of one without padding in free format.
    size_t FrameBytes(size_t freeBytes) const;
    size_t SideInfoStart() const { return hasChecksum ? 6 : 4; }
    size_t SideInfoBytes() const;

    // Whether both can belong to one stream, which may change between one channel and two.
    bool Matches(const LMp3FrameHeader& other) const {
        return version == other.version && rateIndex == other.rateIndex && (bitrate == 0) == (other.bitrate == 0);
    }
};

constexpr size_t kMp3HeaderBytes = 4;
std::optional<LMp3FrameHeader> ReadMp3FrameHeader(std::span<const uint8_t> bytes);
