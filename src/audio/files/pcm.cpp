/*
 * Converts samples between their form in files and the 32-bit integers used in memory, where a
 * 16-bit value is stored times 16. PcmToSamples takes the format as an index into kFormats and
 * calls the function of that row. The conversions pass a small function for one value to
 * ConvertAll, which walks through the bytes; only samples already in the form of the memory are
 * copied as a whole. A-law and µ-law codes are looked up in tables computed at compile time.
 */
#include "audio/files/pcm.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "audio/core/samples.h"
#include "audio/core/source.h"
#include "corelib/base/vectorized.h"

namespace {

constexpr int32_t kFloatPeak = 1048744;  // floating-point samples may exceed full scale
// The loudest A-law code gives (0xF0 + 0x108) << 6 = 32256, and times 16 this is 0x7E000. The
// greatest µ-law value is a little lower: 32124 * 16 = 513984.
constexpr int32_t kLawPeak = 0x7E000;

// Converts an array of stored values. `convert` is inlined, so that the compiler can use wide registers for the loop.
template <class Stored, class Convert>
inline void ConvertAll(int32_t* samples, const void* data, int64_t count, Convert convert) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    for (int64_t i = 0; i < count; i++) {
        Stored value;
        // The data may start at any address, so each value is copied instead of being read through
        // a cast pointer.
        std::memcpy(&value, bytes + i * sizeof value, sizeof value);
        samples[i] = convert(value);
    }
}

inline int32_t FromInt32(uint32_t value) {
    // Adding 2048 rounds to the nearest step of 4096. The sum needs 64 bits, and 0x7FFFFFFF would
    // round up to 524288, hence the upper limit.
    return int32_t(std::min<int64_t>((int64_t{int32_t(value)} + 2048) >> 12, kFullScale - 1));
}

template <class Float>
inline int32_t FromFloat(Float value, Float scale, int32_t peak) {
    const Float scaled = value * scale;
    // Only a NaN differs from itself. It must not reach the cast, and neither may values out of
    // range, since converting them to an integer is undefined.
    return scaled == scaled ? int32_t(std::clamp<Float>(scaled, Float(-peak), Float(peak)))
                            : 0;  // files may contain NaNs
}

L_VECTORIZED void FromPcm8(int32_t* to, const void* data, int64_t count) {
    ConvertAll<int8_t>(to, data, count, [](int8_t value) { return value * 4096; });
}
L_VECTORIZED void FromPcmU8(int32_t* to, const void* data, int64_t count) {
    ConvertAll<uint8_t>(to, data, count, [](uint8_t value) { return value * 4096 - kFullScale; });
}
L_VECTORIZED void FromPcm16(int32_t* to, const void* data, int64_t count) {
    ConvertAll<int16_t>(to, data, count, [](int16_t value) { return value * 16; });
}
L_VECTORIZED void FromPcm16Big(int32_t* to, const void* data, int64_t count) {
    // The swap works on unsigned bits, and the cast brings back the sign: the bytes FF FE are
    // loaded as 0xFEFF, become 0xFFFE, which is -2, and give -32.
    ConvertAll<uint16_t>(to, data, count, [](uint16_t value) { return int16_t(__builtin_bswap16(value)) * 16; });
}
L_VECTORIZED void FromPcm32(int32_t* to, const void* data, int64_t count) {
    ConvertAll<uint32_t>(to, data, count, [](uint32_t value) { return FromInt32(value); });
}
L_VECTORIZED void FromPcm32Big(int32_t* to, const void* data, int64_t count) {
    ConvertAll<uint32_t>(to, data, count, [](uint32_t value) { return FromInt32(__builtin_bswap32(value)); });
}
L_VECTORIZED void FromFloat32(int32_t* to, const void* data, int64_t count) {
    ConvertAll<float>(to, data, count, [](float value) { return FromFloat(value, 524288.0f, kFloatPeak); });
}
L_VECTORIZED void FromFloat32Big(int32_t* to, const void* data, int64_t count) {
    ConvertAll<uint32_t>(to, data, count, [](uint32_t value) {
        return FromFloat(std::bit_cast<float>(__builtin_bswap32(value)), float(kPeak16Bit), kFloatPeak);
    });
}
L_VECTORIZED void FromFloat64Big(int32_t* to, const void* data, int64_t count) {
    ConvertAll<uint64_t>(to, data, count, [](uint64_t value) {
        return FromFloat(std::bit_cast<double>(__builtin_bswap64(value)), double(kPeak16Bit), kPeak16Bit);
    });
}

using Bytes3 = std::array<uint8_t, 3>;

void FromPcm24(int32_t* to, const void* data, int64_t count) {
    // The bytes go to the top of a 32-bit word, so that the shift extends the sign and drops the
    // lowest four bits. The bytes 10 00 00 give 0x1000 >> 12 = 1.
    ConvertAll<Bytes3>(to, data, count, [](Bytes3 value) {
        return int32_t(uint32_t{value[2]} << 24 | uint32_t{value[1]} << 16 | uint32_t{value[0]} << 8) >> 12;
    });
}
void FromPcm24Big(int32_t* to, const void* data, int64_t count) {
    ConvertAll<Bytes3>(to, data, count, [](Bytes3 value) {
        return int32_t(uint32_t{value[0]} << 24 | uint32_t{value[1]} << 16 | uint32_t{value[2]} << 8) >> 12;
    });
}

// In both codes, a byte contains the sign, the position of the highest bit, and the four bits after it.
constexpr int32_t ALawValue(int code) {
    // Every second bit is stored inverted. Segment 0 is linear; the others have an implied highest
    // bit (0x100), and the 8 puts the value in the middle of its step. Code 0xD5 becomes 0x80,
    // which is positive with value 8, and gives 128.
    code ^= 0x55;
    const int segment = code >> 4 & 7, low = (code & 15) << 4;
    const int value = segment == 0 ? low + 8 : (low + 0x108) << (segment - 1);
    return (code & 0x80 ? value : -value) * 16;
}
constexpr int32_t MuLawValue(int code) {
    // All bits are stored inverted, so a set sign bit now means negative. The 0x84 contains the
    // implied highest bit and is subtracted after the shift: code 0xFF gives 132 - 132 = 0, and
    // code 0x80 gives (120 + 132) * 128 - 132 = 32124.
    code = ~code;
    const int value = (((code & 15) << 3) + 0x84) << (code >> 4 & 7);
    return (code & 0x80 ? 0x84 - value : value - 0x84) * 16;
}

constexpr auto kTableOf = [](int32_t (*value)(int)) {
    std::array<int32_t, 256> table{};
    for (int code = 0; code < 256; code++) table[code] = value(code);
    return table;
};
constexpr auto kALaw = kTableOf(ALawValue), kMuLaw = kTableOf(MuLawValue);

void FromALaw(int32_t* to, const void* data, int64_t count) {
    ConvertAll<uint8_t>(to, data, count, [](uint8_t code) { return kALaw[code]; });
}
void FromMuLaw(int32_t* to, const void* data, int64_t count) {
    ConvertAll<uint8_t>(to, data, count, [](uint8_t code) { return kMuLaw[code]; });
}

void FromSamples(int32_t* to, const void* data, int64_t count) { std::memcpy(to, data, size_t(count) * sizeof *to); }

// One row for each LPcmFormat, in the same order.
constexpr struct {
    int bytes;
    int32_t peak;
    void (*toSamples)(int32_t*, const void*, int64_t);
} kFormats[] = {
    {1, kPeak16Bit, FromPcm8},       {1, kPeak16Bit, FromPcmU8},      {2, kPeak16Bit, FromPcm16},
    {2, kPeak16Bit, FromPcm16Big},   {3, kPeak16Bit, FromPcm24},      {3, kPeak16Bit, FromPcm24Big},
    {4, kPeak16Bit, FromPcm32},      {4, kPeak16Bit, FromPcm32Big},   {4, kFloatPeak, FromFloat32},
    {4, kFloatPeak, FromFloat32Big}, {8, kPeak16Bit, FromFloat64Big}, {1, kLawPeak, FromALaw},
    {1, kLawPeak, FromMuLaw},        {4, kUnknownPeak, FromSamples},
};

}  // namespace

// The format is an index without a range check, so a new LPcmFormat needs its row at the same
// position.
int GetPcmSampleSize(LPcmFormat format) { return kFormats[int(format)].bytes; }
int32_t GetPcmPeak(LPcmFormat format) { return kFormats[int(format)].peak; }

// `count` is the number of single values, not of frames: for stereo, it is twice the number of
// frames.
void PcmToSamples(LPcmFormat format, int32_t* samples, const void* data, int64_t count) {
    kFormats[int(format)].toSamples(samples, data, count);
}

void ExpandALaw(int32_t* samples, const uint8_t* codes, int64_t count) { FromALaw(samples, codes, count); }
void ExpandMuLaw(int32_t* samples, const uint8_t* codes, int64_t count) { FromMuLaw(samples, codes, count); }

L_VECTORIZED void SamplesToPcm16(int16_t* data, const int32_t* samples, int64_t count) {
    // Clipping has to come before rounding: 524280 would become (524280 + 8) >> 4 = 32768, which
    // wraps to -32768 in 16 bits.
    for (int64_t i = 0; i < count; i++) data[i] = int16_t((std::clamp(samples[i], -kFullScale, kPeak16Bit) + 8) >> 4);
}

L_VECTORIZED void SamplesToPcmU8(uint8_t* data, const int32_t* samples, int64_t count) {
    // Rounds to steps of 4096 around 128: sample 4096 gives 1 + 128 = 129. The upper limit is a
    // whole step lower, because a result of 256 would wrap to 0.
    for (int64_t i = 0; i < count; i++)
        data[i] = uint8_t(((std::clamp(samples[i], -kFullScale, kFullScale - 4096) + 2048) >> 12) + 128);
}

L_VECTORIZED void SamplesToFloat(float* data, const int32_t* samples, int64_t count) {
    for (int64_t i = 0; i < count; i++) data[i] = float(samples[i]) * (1.0f / kFullScale);
}
