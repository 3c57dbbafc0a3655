/*
 * Unpacks the four bytes of a frame header, rejects those that can't begin a Layer III frame, and
 * derives sample rate and sizes from the stored indices.
 */
#include "audio/mp3/frame_header.h"

namespace {

constexpr int kSampleRates[] = {44100, 48000, 32000};
constexpr int kKilobits[2][15] = {
    {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320},
    {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160},
};

}  // namespace

int LMp3FrameHeader::SampleRate() const { return kSampleRates[rateIndex] >> version; }

size_t LMp3FrameHeader::FrameBytes(size_t freeBytes) const {
    // At 128000 bits per second and 44100 Hz, this is 144 * 128000 / 44100 = 417 bytes, rounded
    // down; padding makes it 418.
    const size_t bytes = bitrate ? size_t(Samples() / 8 * bitrate / SampleRate()) : freeBytes;
    return bytes + isPadded;
}

size_t LMp3FrameHeader::SideInfoBytes() const {
    if (version == 0) return mode == Mono ? 17 : 32;
    return mode == Mono ? 9 : 17;
}

std::optional<LMp3FrameHeader> ReadMp3FrameHeader(std::span<const uint8_t> bytes) {
    // The mask tests three more sync bits and the layer, which must be 01 for Layer III. The
    // version bits between them are left out.
    if (bytes.size() < kMp3HeaderBytes || bytes[0] != 0xFF || (bytes[1] & 0xE6) != 0xE2) return {};
    const int version = bytes[1] >> 3 & 3, bitrate = bytes[2] >> 4, rate = bytes[2] >> 2 & 3;
    if (version == 1 || bitrate == 15 || rate == 3) return {};

    LMp3FrameHeader header;
    header.version = version == 3 ? 0 : version == 2 ? 1 : 2;
    header.rateIndex = rate;
    header.bitrate = kKilobits[header.version > 0][bitrate] * 1000;
    header.hasChecksum = !(bytes[1] & 1);
    header.isPadded = bytes[2] & 2;
    header.mode = LMp3FrameHeader::ChannelMode(bytes[3] >> 6);
    const bool isJoint = header.mode == LMp3FrameHeader::JointStereo;
    // These bits only have a meaning in joint stereo.
    header.hasMidSide = isJoint && (bytes[3] & 0x20);
    header.hasIntensity = isJoint && (bytes[3] & 0x10);
    return header;
}
