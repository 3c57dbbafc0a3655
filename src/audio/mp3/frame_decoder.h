// Decodes the frames of an MPEG Layer III stream, one after the other.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "audio/mp3/frame_header.h"
#include "audio/mp3/synthesis.h"
#include "audio/mp3/tables.h"
#include "corelib/files/bit_reader.h"

class LMp3FrameDecoder {
public:
    // `frame` is all of it, with its header. Gives header.Samples() for each channel, interleaved. A frame may begin in
    // the ones before it: false when those weren't decoded, and then only their sound fades away.
    bool DecodeFrame(const LMp3FrameHeader& header, std::span<const uint8_t> frame, int32_t* samples);
    void Reset();  // the next frame doesn't follow the last one

private:
    static constexpr int kMaxBands = 39;

    // How a granule of one channel is coded.
    struct Granule {
        size_t bits = 0;  // of scales and lines
        int pairs = 0;    // of lines, before those that are at most 1
        int gain = 0, scaleFormat = 0;
        LMp3BlockType blockType = kMp3NormalBlock;
        bool isMixed = false;
        int tables[3] = {}, regionEnds[3] = {};  // of the pairs, in lines
        int windowGains[3] = {};
        bool hasPretab = false, hasLargeScales = false, usesTableB = false;
        uint8_t reusedScales = 0;  // a bit for each group that is that of the first granule

        LMp3DecoderTables::Layout Layout() const {
            if (blockType != kMp3ShortBlocks) return LMp3DecoderTables::Normal;
            return isMixed ? LMp3DecoderTables::Mixed : LMp3DecoderTables::Short;
        }
    };
    struct Scales {
        std::array<uint8_t, kMaxBands> values{};
        std::array<uint8_t, kMaxBands> noPosition{};  // the value that means no place between the speakers
    };

    bool AddMainData(size_t earlierBytes, std::span<const uint8_t> data);
    static const LMp3Bands& GetBands(const LMp3FrameHeader& header, const Granule& granule);
    static Granule ReadGranule(const LMp3FrameHeader& header, LBitReader& bits);
    static void ReadScales(const LMp3FrameHeader& header, Granule& granule, bool isPosition, LBitReader& bits,
                           Scales& scales);
    static int SplitScaleFormat(Granule& granule, bool isPosition, int (&sizes)[4]);
    static void ReadLines(const Granule& granule, LBitReader& bits, size_t endBit, LMp3Spectrum& spectrum);
    static void ScaleLines(const LMp3FrameHeader& header, const Granule& granule, const Scales& scales,
                           LMp3Spectrum& spectrum);
    void ProcessStereo(const LMp3FrameHeader& header, const Granule& granule);

    std::vector<uint8_t> mainData_;  // of the last frame, behind what it kept of earlier ones
    std::array<Scales, 2> scales_;
    std::array<LMp3Spectrum, 2> spectra_;
    std::array<LMp3Synthesis, 2> synthesis_;
};
