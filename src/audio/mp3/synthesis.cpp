/*
 * Turns the 576 spectral lines of a granule into 576 samples of one channel. AddGranule runs the
 * steps in a fixed order: RemoveAliases mixes lines across subband borders, ToSubbands makes 18
 * time slots per subband, ToSlots turns the 32 subbands of each slot into 64 values, and ToSamples
 * weighs the latest 16 slots with the window. The members overlap_ and slots_ carry state from one
 * granule to the next, so each channel needs its own object and its granules in order. The
 * constant factors come from one shared Tables object.
 */
#include "audio/mp3/synthesis.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "audio/core/samples.h"
#include "audio/core/source.h"
#include "corelib/base/vectorized.h"

namespace {

using std::numbers::pi;

constexpr float kLoudest = kUnknownPeak;  // damaged frames may contain any values
// The size of overlap_ in the header spells this number out as 24, so the two must change
// together.
constexpr int kRow = 24;                  // the slots of a subband, rounded up to whole vectors
// Eight floats in 32 bytes. Arrays that are read through Vector pointers must start at a multiple
// of 32 bytes, hence the alignas on them.
typedef float Vector __attribute__((vector_size(32)));
constexpr int kLanes = 8, kRowVectors = kRow / kLanes;
#define INLINE __attribute__((always_inline)) inline

// The first half of the window of the filter bank, in 65536ths. The second half is symmetrical.
constexpr int32_t kHalfWindow[257] = {
    0,      -1,     -1,     -1,     -1,     -1,     -1,     -2,     -2,     -2,     -2,     -3,     -3,     -4,
    -4,     -5,     -5,     -6,     -7,     -7,     -8,     -9,     -10,    -11,    -13,    -14,    -16,    -17,
    -19,    -21,    -24,    -26,    -29,    -31,    -35,    -38,    -41,    -45,    -49,    -53,    -58,    -63,
    -68,    -73,    -79,    -85,    -91,    -97,    -104,   -111,   -117,   -125,   -132,   -139,   -147,   -154,
    -161,   -169,   -176,   -183,   -190,   -196,   -202,   -208,   213,    218,    222,    225,    227,    228,
    228,    227,    224,    221,    215,    208,    200,    189,    177,    163,    146,    127,    106,    83,
    57,     29,     -2,     -36,    -72,    -111,   -153,   -197,   -244,   -294,   -347,   -401,   -459,   -519,
    -581,   -645,   -711,   -779,   -848,   -919,   -991,   -1064,  -1137,  -1210,  -1283,  -1356,  -1428,  -1498,
    -1567,  -1634,  -1698,  -1759,  -1817,  -1870,  -1919,  -1962,  -2001,  -2032,  -2057,  -2075,  -2085,  -2087,
    -2080,  -2063,  2037,   2000,   1952,   1893,   1822,   1739,   1644,   1535,   1414,   1280,   1131,   970,
    794,    605,    402,    185,    -45,    -288,   -545,   -814,   -1095,  -1388,  -1692,  -2006,  -2330,  -2663,
    -3004,  -3351,  -3705,  -4063,  -4425,  -4788,  -5153,  -5517,  -5879,  -6237,  -6589,  -6935,  -7271,  -7597,
    -7910,  -8209,  -8491,  -8755,  -8998,  -9219,  -9416,  -9585,  -9727,  -9838,  -9916,  -9959,  -9966,  -9935,
    -9863,  -9750,  -9592,  -9389,  -9139,  -8840,  -8492,  -8092,  -7640,  -7134,  6574,   5959,   5288,   4561,
    3776,   2935,   2037,   1082,   70,     -998,   -2122,  -3300,  -4533,  -5818,  -7154,  -8540,  -9975,  -11455,
    -12980, -14548, -16155, -17799, -19478, -21189, -22929, -24694, -26482, -28289, -30112, -31947, -33791, -35640,
    -37489, -39336, -41176, -43006, -44821, -46617, -48390, -50137, -51853, -53534, -55178, -56778, -58333, -59838,
    -61289, -62684, -64019, -65290, -66494, -67629, -68692, -69679, -70590, -71420, -72169, -72835, -73415, -73908,
    -74313, -74630, -74856, -74992, 75038,
};

constexpr double kAntialias[] = {-0.6, -0.535, -0.33, -0.185, -0.095, -0.041, -0.0142, -0.0037};

struct Tables {
    alignas(32) float window[512];
    // The contribution of each line of a subband to the 18 slots of its granule, and to those of the next one. It
    // combines the transform, the window and, for odd subbands, the inverted sign of every other slot.
    alignas(32) float transform[2][4][kMp3Slots][2][kRow];
    float antialiasSame[8], antialiasOther[8];
    // For the transforms of 2, 4, 8, 16 and 32 values; the factors for n values start at index n / 2.
    float cosines[32];

    // The loops below fill 18 of the 24 places in a row. Clearing the table first keeps the other
    // six at 0, so the padding lanes hold zeros.
    Tables() : transform{} {
        for (int i = 0; i <= 256; i++) {
            // The factor kFullScale is part of the window, so ToSamples needs no scaling step of
            // its own.
            const float value = float(kHalfWindow[i]) / 65536 * kFullScale;
            window[i] = value;
            // The mirrored half changes sign except at multiples of 64: window[511] is -window[1],
            // but window[448] equals window[64]. Index 0 has no mirror image, since 512 is past
            // the end.
            if (i > 0) window[512 - i] = i % 64 ? -value : value;
        }
        for (int i = 0; i < 8; i++) {
            // The squares of both factors add up to 1, so each pair of lines is rotated and keeps
            // its energy. For -0.6 they are about 0.857 and -0.514.
            antialiasSame[i] = float(1 / std::hypot(1, kAntialias[i]));
            antialiasOther[i] = float(kAntialias[i] / std::hypot(1, kAntialias[i]));
        }
        // The lengths share one array without gaps: half = 1 fills index 1 with about 0.707, half
        // = 16 fills 16 to 31. Index 0 is not used.
        for (int half = 1; half < 32; half *= 2)
            for (int i = 0; i < half; i++) cosines[half + i] = float(0.5 / std::cos(pi * (i + 0.5) / (2 * half)));
        for (int type = 0; type < 4; type++) {
            for (int line = 0; line < kMp3Slots; line++) {
                for (int slot = 0; slot < 2 * kMp3Slots; slot++) {
                    const double value = type == kMp3ShortBlocks ? ShortValue(line, slot) : LongValue(type, line, slot);
                    const int half = slot / kMp3Slots, place = slot % kMp3Slots;
                    transform[0][type][line][half][place] = float(value);
                    // Both halves use the place within their granule: slot 19 is place 1 of the
                    // next granule and is inverted for odd subbands.
                    transform[1][type][line][half][place] = float(place % 2 ? -value : value);
                }
            }
        }
    }

    static double LongValue(int type, int line, int slot) {
        // The distance from the side on which the window is that of a normal block.
        const int fromEdge = type == kMp3StartBlock ? slot : 35 - slot;
        double window = std::sin(pi / 36 * (slot + 0.5));
        // In a start block, slots 0 to 17 keep the long sine, 18 to 23 are flat, 24 to 29 fall
        // along a short sine and 30 to 35 are 0. A stop block is the mirror image, so its slots 0
        // to 5 are 0.
        if (type == kMp3StartBlock || type == kMp3StopBlock) {
            if (fromEdge >= 30) window = 0;
            if (fromEdge >= 24 && fromEdge < 30) window = std::sin(pi / 12 * (fromEdge - 17.5));
            if (fromEdge >= 18 && fromEdge < 24) window = 1;
        }
        return window * std::cos(pi / 72 * (2 * slot + 19) * (2 * line + 1));
    }

    static double ShortValue(int line, int slot) {
        const int at = slot - 6 - line % 3 * 6;  // the place in the line's own window
        if (at < 0 || at >= 12) return 0;
        return std::sin(pi / 12 * (at + 0.5)) * std::cos(pi / 24 * (2 * at + 7) * (2 * (line / 3) + 1));
    }
};

const Tables& GetTables() {
    // Built during the first call and constant afterwards. The language ensures that this happens
    // once, even if several threads call at the same time.
    static const Tables tables;
    return tables;
}

void RemoveAliases(const Tables& tables, LMp3Spectrum& spectrum) {
    const int subbands = spectrum.blockType == kMp3ShortBlocks ? spectrum.normalSubbands : kMp3Subbands;
    const int used = (spectrum.usedLines + kMp3Slots - 1) / kMp3Slots;
    for (int subband = 1; subband < std::min(subbands, used + 1); subband++) {
        float* const middle = &spectrum.lines[subband * kMp3Slots];
        for (int i = 0; i < 8; i++) {
            // Both values are read before either is replaced. A border touches 8 of the 18 lines
            // on each side, so neighbouring borders never share a line and their order does not
            // matter.
            const float below = middle[-1 - i], above = middle[i];
            middle[-1 - i] = below * tables.antialiasSame[i] - above * tables.antialiasOther[i];
            middle[i] = above * tables.antialiasSame[i] + below * tables.antialiasOther[i];
        }
        if (subband == used) spectrum.usedLines = subband * kMp3Slots + 8;
    }
}

// Computes the sum of values[k] * cos(pi / Count * (k + 1/2) * i) for each i, in all lanes. It is composed of two
// transforms of half the length.
template <int Count>
INLINE void CosineTransform(const Tables& tables, Vector* values) {
    if constexpr (Count > 1) {
        constexpr int kHalf = Count / 2;
        Vector even[kHalf], odd[kHalf];
        for (int i = 0; i < kHalf; i++) {
            even[i] = values[i] + values[Count - 1 - i];
            // Dividing by twice the cosine turns each odd output into a sum of two neighbouring
            // outputs of the half transform, which the last loop adds up.
            odd[i] = (values[i] - values[Count - 1 - i]) * tables.cosines[kHalf + i];
        }
        CosineTransform<kHalf>(tables, even);
        CosineTransform<kHalf>(tables, odd);
        for (int i = 0; i < kHalf; i++) {
            values[2 * i] = even[i];
            // The output after the last one would be 0, so the last odd value stands alone. For
            // two values a and b, the results are a + b and about 0.707 * (a - b).
            values[2 * i + 1] = i + 1 < kHalf ? odd[i] + odd[i + 1] : odd[i];
        }
    }
}

// Converts the lines of each subband to 18 slots of time.
L_VECTORIZED void ToSubbands(const Tables& tables, const LMp3Spectrum& spectrum, float* overlap, float* subbands) {
    for (int subband = 0; subband < kMp3Subbands; subband++) {
        auto* const saved = reinterpret_cast<Vector*>(overlap + subband * kRow);
        auto* const out = reinterpret_cast<Vector*>(subbands + subband * kRow);
        Vector now[kRowVectors], later[kRowVectors] = {};
        // Starts with the second half of the previous granule's transform, which overlaps the
        // slots of this one.
        for (int i = 0; i < kRowVectors; i++) now[i] = saved[i];
        const int first = subband * kMp3Slots;
        // A subband without used lines still puts out what was saved, and then saves zeros.
        if (first < spectrum.usedLines) {
            const int type = subband < spectrum.normalSubbands ? kMp3NormalBlock : spectrum.blockType;
            for (int line = 0; line < kMp3Slots; line++) {
                const float value = spectrum.lines[first + line];
                const auto* const factors = reinterpret_cast<const Vector*>(tables.transform[subband % 2][type][line]);
                for (int i = 0; i < kRowVectors; i++) {
                    now[i] += value * factors[i];
                    later[i] += value * factors[kRowVectors + i];
                }
            }
        }
        for (int i = 0; i < kRowVectors; i++) {
            out[i] = now[i];
            saved[i] = later[i];
        }
    }
}

// Converts the 32 subbands of each slot to 64 values, which ToSamples multiplies by the window.
L_VECTORIZED void ToSlots(const Tables& tables, const float* subbands, float* slots) {
    for (int group = 0; group < kRowVectors; group++) {
        Vector values[kMp3Subbands];
        for (int i = 0; i < kMp3Subbands; i++)
            values[i] = *reinterpret_cast<const Vector*>(subbands + i * kRow + group * kLanes);
        CosineTransform<kMp3Subbands>(tables, values);
        // Each lane is one slot. The last group starts at slot 16 and has just two real lanes; the
        // rest is padding.
        for (int lane = 0; lane < std::min(kLanes, kMp3Slots - group * kLanes); lane++) {
            float* const slot = slots + (group * kLanes + lane) * 64;
            // Entry n of a slot is the transform at index 16 + n. Beyond 31 it follows from
            // symmetry: index 32 gives 0, 33 gives the negative of 31, and 64 the negative of 0.
            // Together the loops fill all 64 entries.
            slot[16] = 0;
            slot[48] = -values[0][lane];
            for (int i = 0; i < 16; i++) slot[i] = values[16 + i][lane];
            for (int i = 1; i < 32; i++) slot[48 - i] = -values[i][lane];
            for (int i = 1; i < 16; i++) slot[48 + i] = -values[i][lane];
        }
    }
}

L_VECTORIZED void ToSamples(const Tables& tables, const float* slots, int32_t* samples, int stride) {
    constexpr int kVectors = kMp3Subbands / kLanes;
    for (int slot = 0; slot < kMp3Slots; slot++) {
        Vector sums[kVectors] = {};
        for (int age = 0; age < 16; age++) {
            // Reaches back 15 slots, so the caller must keep that many in front of `slots`. Even
            // ages use the first 32 values of a slot, odd ages the last 32, while the window
            // advances by 32 each time.
            const auto* const values = reinterpret_cast<const Vector*>(slots + (slot - age) * 64 + age % 2 * 32);
            const auto* const window = reinterpret_cast<const Vector*>(tables.window + age * 32);
            for (int i = 0; i < kVectors; i++) sums[i] += values[i] * window[i];
        }
        float sum[kMp3Subbands];
        std::memcpy(sum, sums, sizeof sum);
        for (const float value : sum) {
            *samples = int32_t(std::clamp(value, -kLoudest, kLoudest));
            samples += stride;
        }
    }
}

}  // namespace

void LMp3Synthesis::AddGranule(LMp3Spectrum& spectrum, int32_t* samples, int stride) {
    const Tables& tables = GetTables();
    RemoveAliases(tables, spectrum);
    alignas(32) float subbands[kMp3Subbands * kRow];
    ToSubbands(tables, spectrum, overlap_.data(), subbands);
    // The new slots go behind the 15 remembered ones, where ToSamples finds them at negative
    // indices.
    float* const now = &slots_[kMemory * 64];
    ToSlots(tables, subbands, now);
    ToSamples(tables, now, samples, stride);
    // Keeps the last 15 of the 33 slots for the next granule. This must follow ToSamples, which
    // still needs the old ones.
    std::copy(slots_.end() - kMemory * 64, slots_.end(), slots_.begin());
}
