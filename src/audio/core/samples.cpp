/*
 * Measures, scales and mixes blocks of samples, and converts them from and to the format of sound
 * devices. The functions for a whole block treat interleaved channels as one row of samples, while
 * those for one channel start at its first sample and step by the number of channels; both share
 * the same loops. Results that could leave the range of their type are limited instead of wrapping
 * around.
 */
#include "audio/core/samples.h"

#include <cmath>

#include "corelib/base/vectorized.h"

namespace {

// Examines every `stride`th sample. If `stride` is a constant, the compiler can use wide registers for the loop.
inline LSampleRange Range(const int32_t* samples, int64_t count, int stride) {
    LSampleRange range;
    for (int64_t i = 0; i < count; i++) {
        range.greatest = std::max(range.greatest, samples[i * stride]);
        range.least = std::min(range.least, samples[i * stride]);
    }
    return range;
}

// Negated in 64 bits, since the least 32-bit value has no positive counterpart; its peak becomes
// 2147483647.
int32_t Peak(const LSampleRange& range) { return std::max(range.greatest, SaturateSample(-int64_t{range.least})); }

inline uint32_t MeanSquare(const int32_t* samples, int64_t count, int stride) {
    if (count <= 0) return 0;
    uint64_t sum = 0;
    for (int64_t i = 0; i < count; i++) {
        // A square is at most 2^32 after this limit, so the sum of fewer than 2^32 samples fits
        // into 64 bits.
        const int64_t value = std::clamp(samples[i * stride] >> 5, -0x10000, 0x10000);  // limited to 4 times full scale
        sum += uint64_t(value * value);
    }
    // If all samples are at the limit, the mean is 2^32, one more than the result can hold.
    return uint32_t(std::min<uint64_t>(sum / uint64_t(count), std::numeric_limits<uint32_t>::max()));
}

}  // namespace

L_VECTORIZED LSampleRange GetSampleRange(const int32_t* samples, int64_t count) { return Range(samples, count, 1); }

L_VECTORIZED LSampleRange GetChannelRange(int channel, const int32_t* samples, int64_t frames, int channels) {
    // Both branches give the same result; the first passes a constant stride for stereo.
    return channels == 2 ? Range(samples + channel, frames, 2) : Range(samples + channel, frames, channels);
}

int32_t GetSamplePeak(const int32_t* samples, int64_t frames, int channels) {
    return Peak(GetSampleRange(samples, frames * channels));
}

L_VECTORIZED uint32_t GetSampleMeanSquare(const int32_t* samples, int64_t frames, int channels) {
    return MeanSquare(samples, frames * channels, 1);
}

int32_t GetChannelPeak(int channel, const int32_t* samples, int64_t frames, int channels) {
    return Peak(GetChannelRange(channel, samples, frames, channels));
}

L_VECTORIZED uint32_t GetChannelMeanSquare(int channel, const int32_t* samples, int64_t frames, int channels) {
    return channels == 2 ? MeanSquare(samples + channel, frames, 2) : MeanSquare(samples + channel, frames, channels);
}

LdB RoundDecibels(double decibels) { return LdB(std::clamp(std::round(decibels), -127.0, 127.0)); }

// A peak of 524288 is 4 times the reference, which gives 12 dB.
LdB PeakToDecibels(int32_t peak) { return peak > 0 ? RoundDecibels(20 * std::log10(peak / 131072.0)) : kSilentLevel; }

LdB MeanSquareToDecibels(uint32_t meanSquare) {
    return meanSquare > 0 ? RoundDecibels(10 * std::log10(meanSquare / 8388626.0)) : kSilentLevel;
}

int32_t DecibelsToGain(int decibels) {
    // Must come before the table, which has no entry for -127.
    if (decibels <= kSilentLevel) return 0;
    static const auto gains = [] {
        // Covers -126 to 127 dB. Entries from 43 dB up exceed 32 bits in Q24 and are limited to
        // the greatest value, which GainToDecibels() turns into 42.
        std::array<int32_t, 254> table;  // starts at -126 dB
        for (int i = 0; i < int(table.size()); i++)
            table[i] = SaturateSample(int64_t(std::pow(10, (i - 126) / 20.0) * kUnityGain + 0.5));
        return table;
    }();
    return gains[std::min(decibels, 127) + 126];
}

LdB GainToDecibels(int32_t gain) {
    return gain > 0 ? RoundDecibels(20 * std::log10(double(gain) / kUnityGain)) : kSilentLevel;
}

// Uses only 32-bit arithmetic, since 64 bits would take twice as long. A sum has overflowed if its sign differs from
// the signs of both values.
L_VECTORIZED void AddSamples(int32_t* to, const int32_t* samples, int64_t count) {
    for (int64_t i = 0; i < count; i++) {
        const uint32_t a = uint32_t(to[i]), b = uint32_t(samples[i]), sum = a + b;
        // The shift gives 0 or -1, so the limit is the greatest value if to[i] isn't negative, and
        // the least one otherwise. On overflow both values have the same sign, so testing one is
        // enough.
        const int32_t limit = (to[i] >> 31) ^ std::numeric_limits<int32_t>::max();
        to[i] = int32_t((a ^ sum) & (b ^ sum)) < 0 ? limit : int32_t(sum);
    }
}

L_VECTORIZED void ApplySampleGain(int32_t gainQ9, int32_t* samples, int64_t count) {
    // The shift rounds down, also for negative samples: with a gain of 256, a sample of -1 stays
    // -1.
    for (int64_t i = 0; i < count; i++) samples[i] = SaturateSample((int64_t{gainQ9} * samples[i]) >> 9);
}

L_VECTORIZED void DeviceToSamples(int32_t* out, const int32_t* in, int64_t count) {
    // Adding 2048, half a step, rounds to the nearest sample. The loudest inputs would round up to
    // kFullScale, which SamplesToDevice() can't represent, so they stay one below.
    for (int64_t i = 0; i < count; i++)
        out[i] = int32_t(std::min<int64_t>((in[i] + int64_t{2048}) >> 12, kFullScale - 1));
}

L_VECTORIZED void SamplesToDevice(int32_t* out, const int32_t* in, int64_t count) {
    // The clamp must come before the multiplication: 524288 * 4096 is 2^31, which would overflow,
    // while -524288 * 4096 just fits.
    for (int64_t i = 0; i < count; i++) out[i] = std::clamp(in[i], -kFullScale, kFullScale - 1) * 4096;
}
