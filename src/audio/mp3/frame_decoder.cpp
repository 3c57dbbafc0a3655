/*
 * Turns a frame into samples in a fixed chain for each granule: the side information gives the
 * coding of each channel, scales and coded lines are read from mainData_, the lines are multiplied
 * by their gains, stereo is resolved across both channels, and each channel's filters write the
 * samples. mainData_ carries bytes from frame to frame and synthesis_ carries sound, so frames
 * must come in stream order. scales_ must survive from the first granule of a frame to the second,
 * which may reuse parts of it.
 */
#include "audio/mp3/frame_decoder.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "audio/mp3/tables.h"

namespace {

// The largest distance that the 9 bits at the start of the side information can express.
constexpr size_t kMostEarlierBytes = 511;
constexpr int kNoPosition = 7;  // for MPEG-1
constexpr uint8_t kPretab[22] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 3, 3, 3, 2, 0};
// Bits per scale in MPEG-1, indexed by scaleFormat. The first row is for groups 0 and 1, the
// second for groups 2 and 3. Format 10 gives 2 and 3 bits, so a normal block has 11 * 2 + 10 * 3 =
// 52 bits of scales.
constexpr int kScaleBits[2][16] = {{0, 0, 0, 0, 3, 1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4},
                                   {0, 1, 2, 3, 0, 1, 2, 3, 1, 2, 3, 1, 2, 3, 2, 3}};

// The number of scales with the same number of bits in MPEG-2, for each form of the scales and each layout of the
// bands.
constexpr uint8_t kScaleGroups[6][3][4] = {
    {{6, 5, 5, 5}, {9, 9, 9, 9}, {6, 9, 9, 9}},       {{6, 5, 7, 3}, {9, 9, 12, 6}, {6, 9, 12, 6}},
    {{11, 10, 0, 0}, {18, 18, 0, 0}, {15, 18, 0, 0}}, {{7, 7, 7, 0}, {12, 12, 12, 0}, {6, 15, 12, 0}},
    {{6, 6, 6, 3}, {12, 9, 9, 6}, {6, 12, 9, 6}},     {{8, 8, 5, 0}, {15, 12, 9, 0}, {6, 18, 9, 0}},
};

// The share of the left channel that each speaker plays.
struct Place {
    float left = 1, right = 1;
};
Place PlaceOf(int version, bool isFine, int position) {
    if (version == 0) {
        // The tangent has no finite value here, so the left speaker gets everything. Position 3
        // has the ratio 1 and gives each speaker half.
        if (position == 6) return {1, 0};
        const double ratio = std::tan(position * std::numbers::pi / 12);
        return {float(ratio / (1 + ratio)), float(1 / (1 + ratio))};
    }
    // Odd positions lower the left speaker and even ones the right, by one more step for every two
    // positions. Position 3 with coarse steps gives 2^-1 = 0.5 on the left and 1 on the right;
    // position 0 leaves both at 1.
    const int steps = (position + 1) / 2;
    const auto quieter = float(std::exp2(steps * (isFine ? -0.25 : -0.5)));
    return position % 2 ? Place{quieter, 1} : Place{1, quieter};
}

void MixMidSide(float* left, float* right, int count) {
    constexpr float half = std::numbers::sqrt2_v<float> / 2;
    for (int i = 0; i < count; i++) {
        // Both inputs are read before either is overwritten, because the result replaces them in
        // place. The factor sqrt(1/2) keeps the total energy of the two channels.
        const float middle = left[i] * half, side = right[i] * half;
        left[i] = middle + side;
        right[i] = middle - side;
    }
}

// The lines of short blocks are stored by band and window, but the filters need the lines of the three windows to
// alternate.
void InterleaveWindows(const LMp3Bands& bands, LMp3Spectrum& spectrum) {
    float ordered[kMp3Lines];
    int start = std::accumulate(&bands.widths[0], &bands.widths[bands.normal], 0);
    // Lines before this belong to the normal bands of a mixed block. They keep their order and
    // aren't set in `ordered`, so the copy must start here.
    const int first = start;
    for (int band = bands.normal; band < bands.count; band += 3) {
        const int width = bands.widths[band];
        for (int window = 0; window < 3; window++)
            for (int i = 0; i < width; i++)
                ordered[start + 3 * i + window] = spectrum.lines[start + window * width + i];
        start += 3 * width;
    }
    std::copy(ordered + first, ordered + kMp3Lines, &spectrum.lines[first]);
    // Interleaving can move lines past the old end, so that count no longer holds.
    spectrum.usedLines = kMp3Lines;
}

int CountNormalSubbands(const LMp3FrameHeader& header) {  // of a mixed block
    const LMp3Bands& bands = LMp3DecoderTables::Get().Bands(header)[LMp3DecoderTables::Mixed];
    return std::accumulate(&bands.widths[0], &bands.widths[bands.normal], 0) / kMp3Slots;
}

}  // namespace

bool LMp3FrameDecoder::DecodeFrame(const LMp3FrameHeader& header, std::span<const uint8_t> frame, int32_t* samples) {
    const size_t sideStart = header.SideInfoStart(), sideBytes = header.SideInfoBytes();
    if (frame.size() < sideStart + sideBytes) return false;
    const int channels = header.Channels();
    LBitReader side(frame.data() + sideStart, sideBytes);
    const size_t earlierBytes = side.Read(header.version == 0 ? 9 : 8);
    uint32_t reused = 0;
    if (header.version == 0) {
        side.Skip(channels == 1 ? 5 : 3);
        reused = side.Read(4 * channels);
    } else {
        side.Skip(channels);
    }

    // The data is added even if this frame can't use it, since later frames may refer back to it.
    const bool isWhole = AddMainData(earlierBytes, frame.subspan(sideStart + sideBytes));
    // Counts back from the end of the buffer. With 511 bytes kept, 400 new ones and earlierBytes =
    // 100, the data starts at 911 - 400 - 100 = 411.
    const size_t start = isWhole ? mainData_.size() - (frame.size() - sideStart - sideBytes) - earlierBytes : 0;
    LBitReader bits(mainData_.data(), mainData_.size());
    size_t next = start * 8;
    for (int number = 0; number < header.Granules(); number++) {
        Granule granules[2];
        for (int channel = 0; channel < channels; channel++) {
            Granule& granule = granules[channel];
            granule = ReadGranule(header, side);
            // The first channel has the higher four bits: with two channels, 0xA5 gives 10 to the
            // left and 5 to the right. The first granule keeps 0, because it has nothing in this
            // frame to reuse.
            if (number > 0) granule.reusedScales = uint8_t(reused >> 4 * (channels - 1 - channel) & 15);
            LMp3Spectrum& spectrum = spectra_[channel];
            spectrum.blockType = granule.blockType;
            spectrum.usedLines = 0;
            if (!isWhole) continue;
            // Each part starts where the declared size of the previous one ends, not where reading
            // stopped, so padding is skipped and a misread part doesn't shift the next one.
            bits.SeekBit(next);
            next += granule.bits;
            // This must come before ScaleLines, not only for the scales: in MPEG-2 it can also set
            // hasPretab in the granule.
            ReadScales(header, granule, channel == 1 && header.hasIntensity, bits, scales_[channel]);
            ReadLines(granule, bits, next, spectrum);
            ScaleLines(header, granule, scales_[channel], spectrum);
        }
        // Stereo is handled while the lines are still stored by band and window, as the scales
        // are. Interleaving has to wait until after it.
        if (isWhole && (header.hasMidSide || header.hasIntensity)) ProcessStereo(header, granules[1]);
        for (int channel = 0; channel < channels; channel++) {
            LMp3Spectrum& spectrum = spectra_[channel];
            const bool isShort = spectrum.blockType == kMp3ShortBlocks;
            if (isShort && spectrum.usedLines > 0) InterleaveWindows(GetBands(header, granules[channel]), spectrum);
            spectrum.normalSubbands = granules[channel].isMixed ? CountNormalSubbands(header) : 0;
            // Also called for an empty spectrum, so that the end of the earlier sound is still
            // output when the frame's data is incomplete.
            synthesis_[channel].AddGranule(spectrum, samples + channel, channels);
        }
        samples += kMp3Lines * channels;
    }
    return isWhole;
}

void LMp3FrameDecoder::Reset() {
    // Only bytes and filter state refer to earlier frames. The scales need no clearing, because
    // the first granule of a frame reuses none.
    mainData_.clear();
    for (LMp3Synthesis& synthesis : synthesis_) synthesis.Reset();
}

// Returns false if the frame needs data of earlier frames that is missing.
bool LMp3FrameDecoder::AddMainData(size_t earlierBytes, std::span<const uint8_t> data) {
    const size_t kept = std::min(mainData_.size(), kMostEarlierBytes);
    mainData_.erase(mainData_.begin(), mainData_.end() - ptrdiff_t(kept));
    mainData_.insert(mainData_.end(), data.begin(), data.end());
    return earlierBytes <= kept;
}

const LMp3Bands& LMp3FrameDecoder::GetBands(const LMp3FrameHeader& header, const Granule& granule) {
    return LMp3DecoderTables::Get().Bands(header)[granule.Layout()];
}

LMp3FrameDecoder::Granule LMp3FrameDecoder::ReadGranule(const LMp3FrameHeader& header, LBitReader& bits) {
    const auto& bands = LMp3DecoderTables::Get().Bands(header);
    const auto linesOf = [&](int count) {
        // The two region lengths can add up to 16 + 8 = 24 bands, but a normal block has only 22.
        const auto& widths = bands[LMp3DecoderTables::Normal].widths;
        return std::accumulate(&widths[0], &widths[std::min(count, 22)], 0);
    };

    Granule granule;
    granule.bits = bits.Read(12);
    // Nine bits can hold up to 511, but there are only 288 pairs, and ReadLines relies on this
    // limit to stay within the array.
    granule.pairs = std::min(int(bits.Read(9)), kMp3Lines / 2);
    granule.gain = int(bits.Read(8)) - 210;
    granule.scaleFormat = int(bits.Read(header.version == 0 ? 4 : 9));
    if (bits.Read(1)) {
        granule.blockType = LMp3BlockType(bits.Read(2));
        granule.isMixed = bits.Read(1);
        for (int i = 0; i < 2; i++) granule.tables[i] = int(bits.Read(5));
        for (int& gain : granule.windowGains) gain = int(bits.Read(3)) * 8;
        const bool isShort = granule.blockType == kMp3ShortBlocks;
        granule.regionEnds[0] = isShort ? 9 * bands[LMp3DecoderTables::Short].widths[0] : linesOf(8);
        // Only two tables are stored in this case. The second region takes all remaining lines,
        // which leaves the third one empty.
        granule.regionEnds[1] = kMp3Lines;
    } else {
        for (int& table : granule.tables) table = int(bits.Read(5));
        const int first = int(bits.Read(4)) + 1, second = int(bits.Read(3)) + 1;
        granule.regionEnds[0] = linesOf(first);
        granule.regionEnds[1] = linesOf(first + second);
    }
    granule.regionEnds[2] = kMp3Lines;
    // MPEG-2 has no such bit, so it must not be read there. SplitScaleFormat sets the flag
    // instead.
    granule.hasPretab = header.version == 0 && bits.Read(1);
    granule.hasLargeScales = bits.Read(1);
    granule.usesTableB = bits.Read(1);
    return granule;
}

void LMp3FrameDecoder::ReadScales(const LMp3FrameHeader& header, Granule& granule, bool isPosition, LBitReader& bits,
                                  Scales& scales) {
    int groups[4], sizes[4];
    const int layout = granule.Layout();
    if (header.version == 0) {
        constexpr int counts[3][4] = {{6, 5, 5, 5}, {9, 9, 9, 9}, {8, 9, 9, 9}};
        for (int i = 0; i < 4; i++) {
            groups[i] = counts[layout][i];
            sizes[i] = kScaleBits[i / 2][granule.scaleFormat];
        }
    } else {
        const int row = SplitScaleFormat(granule, isPosition, sizes);
        std::copy_n(kScaleGroups[row][layout], 4, groups);
    }

    int band = 0;
    for (int group = 0; group < 4; group++) {
        // Group 0 has the highest of the four bits. A reused group takes no bits from the stream
        // and keeps the values of the previous granule. Short and mixed blocks ignore the flags.
        const bool isReused = layout == LMp3DecoderTables::Normal && granule.reusedScales & (8 >> group);
        // In MPEG-2, the largest value that fits turns intensity off, such as 7 for 3 bits. A
        // group with 0 bits can't express that, so it gets 255, which its values don't reach.
        const int none = header.version == 0 ? kNoPosition : sizes[group] ? (1 << sizes[group]) - 1 : 255;
        for (const int end = band + groups[group]; band < end; band++) {
            if (!isReused) scales.values[band] = uint8_t(bits.Read(unsigned(sizes[group])));
            scales.noPosition[band] = uint8_t(none);
        }
    }
    // The last band has no stored scale, or three bands with short windows. Clearing the rest also
    // removes values left by a block with another layout.
    std::fill(scales.values.begin() + band, scales.values.end(), 0);
}

// MPEG-2 stores the four sizes as one number, in one of six ways. Returns the index of the way that was used.
int LMp3FrameDecoder::SplitScaleFormat(Granule& granule, bool isPosition, int (&sizes)[4]) {
    const auto split = [&](int a, int b, int c, int d) {
        const int all[] = {a, b, c, d};
        std::copy_n(all, 4, sizes);
    };
    int format = granule.scaleFormat;
    if (!isPosition) {
        // The sizes are digits of a mixed-radix number: 350 gives 350 / 80 = 4, 21 % 5 = 1, 87 % 4
        // = 3 and 350 % 4 = 2. Later forms do the same after subtracting the range of the forms
        // before them.
        if (format < 400) return split(format / 80, format / 16 % 5, format / 4 % 4, format % 4), 0;
        format -= 400;
        if (format < 100) return split(format / 20, format / 4 % 5, format % 4, 0), 1;
        format -= 100;
        granule.hasPretab = true;
        return split(format / 3, format % 3, 0, 0), 2;
    }
    // The lowest bit isn't part of the sizes; ProcessStereo uses it to choose the step of the
    // positions. A format of 401 becomes 200, then 20 in the second form, with the sizes 1, 1 and
    // 0.
    format /= 2;
    if (format < 180) return split(format / 36, format % 36 / 6, format % 6, 0), 3;
    format -= 180;
    if (format < 64) return split(format / 16, format / 4 % 4, format % 4, 0), 4;
    format -= 64;
    return split(format / 3, format % 3, 0, 0), 5;
}

void LMp3FrameDecoder::ReadLines(const Granule& granule, LBitReader& bits, size_t endBit, LMp3Spectrum& spectrum) {
    const LMp3DecoderTables& tables = LMp3DecoderTables::Get();
    float* const lines = spectrum.lines.data();
    int line = 0;
    const auto add = [&](int value) {
        const float power = tables.powers[size_t(value)];
        // A sign bit follows only values other than 0, so reading one for a zero would shift
        // everything after it.
        lines[line++] = value && bits.Read(1) ? -power : power;
    };
    for (int region = 0; region < 3; region++) {
        const int end = std::min(granule.regionEnds[region], granule.pairs * 2);
        const auto& [codes, extraBits] = tables.codings[granule.tables[region]];
        if (codes.IsEmpty()) {
            for (; line < end; line++) lines[line] = 0;
        }
        while (line < end) {
            const int pair = codes.Read(bits);
            for (int value : {pair >> 4, pair & 15}) {
                // 15 means that more bits follow, if the table has them. They come before the sign
                // of this value and before anything of the second value, so the two values must be
                // finished one after the other.
                if (value == 15 && extraBits) value += int(bits.Read(unsigned(extraBits)));
                add(value);
            }
        }
    }
    while (line <= kMp3Lines - 4 && bits.BitPosition() < endBit) {
        // Table B is a plain four-bit number with inverted bits: 0110 becomes 9, so the first and
        // last of the four lines are set.
        const int values = granule.usesTableB ? 15 - int(bits.Read(4)) : tables.quadruples.Read(bits);
        for (int bit = 8; bit > 0; bit /= 2) add((values & bit) != 0);
        if (bits.BitPosition() > endBit) line -= 4;  // these values were read from padding
    }
    spectrum.usedLines = line;
    // Also clears values that were just taken back. ScaleLines and ProcessStereo rely on zeros
    // after usedLines.
    std::fill(spectrum.lines.begin() + line, spectrum.lines.end(), 0);
}

void LMp3FrameDecoder::ScaleLines(const LMp3FrameHeader& header, const Granule& granule, const Scales& scales,
                                  LMp3Spectrum& spectrum) {
    const auto& gains = LMp3DecoderTables::Get().gains;
    const LMp3Bands& bands = GetBands(header, granule);
    const int step = granule.hasLargeScales ? 4 : 2;
    float* line = spectrum.lines.data();
    const float* const end = line + spectrum.usedLines;
    // The end is checked only between bands. The last band may run past it, where multiplying
    // zeros changes nothing.
    for (int band = 0; band < bands.count && line < end; band++) {
        const bool isNormal = band < bands.normal;
        const int scale = scales.values[band] + (granule.hasPretab && isNormal ? kPretab[band] : 0);
        const int windowGain = isNormal ? 0 : granule.windowGains[(band - bands.normal) % 3];
        // All reductions are in units of the gain table. A stored gain of 180 is -30; a scale of 3
        // with a pretab of 2 and large steps lowers it by 5 * 4 to -50. Subtracting kLeastGain
        // turns this into an index.
        const float gain = gains[size_t(granule.gain - windowGain - scale * step - LMp3DecoderTables::kLeastGain)];
        for (int i = 0; i < bands.widths[band]; i++) *line++ *= gain;
    }
}

// In intensity stereo, higher bands are stored only in the left channel. These are the bands above the last one in
// which the right channel has any lines. For them, the scales of the right channel tell the position of the sound.
void LMp3FrameDecoder::ProcessStereo(const LMp3FrameHeader& header, const Granule& granule) {
    LMp3Spectrum &left = spectra_[0], &right = spectra_[1];
    const int used = std::max(left.usedLines, right.usedLines);
    // Mixing can fill lines in either channel up to the longer of the two, so both need the same
    // end.
    left.usedLines = right.usedLines = used;
    if (!header.hasIntensity) return MixMidSide(left.lines.data(), right.lines.data(), used);

    const LMp3Bands& bands = GetBands(header, granule);
    const auto windowOf = [&](int band) { return band < bands.normal ? 0 : (band - bands.normal) % 3; };
    int last[3] = {-1, -1, -1}, start = 0;
    for (int band = 0; band < bands.count; start += bands.widths[band++]) {
        const float* const lines = &right.lines[start];
        if (std::any_of(lines, lines + bands.widths[band], [](float line) { return line != 0; }))
            last[windowOf(band)] = band;
    }
    const int lastOfAll = std::max({last[0], last[1], last[2]});

    start = 0;
    for (int band = 0; band < bands.count; start += bands.widths[band++]) {
        const auto isEmpty = [&](int other) {
            // Windows are judged separately. In a short block with last = {12, 4, -1}, band 7
            // belongs to window 1 and is empty, while band 6 of window 0 isn't. Normal bands of a
            // mixed block must lie above the last used band of all windows.
            return other > (other < bands.normal ? lastOfAll : last[windowOf(other)]);
        };
        int scale = band, position = header.version == 0 ? 3 : 0;  // the position in the middle
        const int windows = band < bands.normal ? 1 : 3;
        if (band + windows >= bands.count) scale -= windows;  // the last band has no scale, and uses the one before it
        // If the right channel has lines in that band, its value is an ordinary scale and not a
        // position, so the middle is kept.
        if (isEmpty(scale)) position = scales_[1].values[scale];
        const bool isPlaced = isEmpty(band) && (!isEmpty(scale) || position != scales_[1].noPosition[scale]);
        if (isPlaced) {
            const Place place = PlaceOf(header.version, !(granule.scaleFormat & 1), position);
            for (int i = start; i < start + bands.widths[band]; i++) {
                // The right channel is derived from the unscaled left one, so it must be set
                // first.
                right.lines[i] = left.lines[i] * place.right;
                left.lines[i] *= place.left;
            }
        } else if (header.hasMidSide) {
            MixMidSide(&left.lines[start], &right.lines[start], bands.widths[band]);
        }
    }
}
