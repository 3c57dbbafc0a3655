// Decodes the frames of an MPEG Layer III stream in sequence.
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
    // `frame` is the whole frame with its header. Stores header.Samples() samples for each channel, interleaved. The
    // data of a frame may begin in earlier frames. If these weren't decoded, returns false, and the samples only
    // contain the end of the earlier sound.
    bool DecodeFrame(const LMp3FrameHeader& header, std::span<const uint8_t> frame, int32_t* samples);
    void Reset();  // call it if the next frame doesn't follow the last one

private:
    static constexpr int kMaxBands = 39;

    // The coding of one granule of one channel.
    struct Granule {
        size_t bits = 0;  // the size of the scales and the lines
        int pairs = 0;    // the number of pairs of lines; lines after them have values of at most 1
        int gain = 0, scaleFormat = 0;
        LMp3BlockType blockType = kMp3NormalBlock;
        bool isMixed = false;
        // The code tables for three regions of pairs, and the line at which each region ends.
        int tables[3] = {}, regionEnds[3] = {};
        int windowGains[3] = {};
        bool hasPretab = false, hasLargeScales = false, usesTableB = false;
        uint8_t reusedScales = 0;  // one bit for each group of scales that is the same as in the first granule

        LMp3DecoderTables::Layout Layout() const {
            if (blockType != kMp3ShortBlocks) return LMp3DecoderTables::Normal;
            return isMixed ? LMp3DecoderTables::Mixed : LMp3DecoderTables::Short;
        }
    };
    struct Scales {
        std::array<uint8_t, kMaxBands> values{};
        std::array<uint8_t, kMaxBands> noPosition{};  // the position value that turns off intensity stereo for the band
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

    std::vector<uint8_t> mainData_;  // the data of the last frame, after the bytes that were kept from earlier ones
    std::array<Scales, 2> scales_;
    std::array<LMp3Spectrum, 2> spectra_;
    std::array<LMp3Synthesis, 2> synthesis_;
};
