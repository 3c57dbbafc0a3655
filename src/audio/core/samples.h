// Arithmetic on blocks of samples: peaks, levels, gains, and the conversion for sound devices. Nothing here allocates
// or locks, so all of it may run on the device's thread.
//
// See MillisecondsToSamples and UnitsToMilliseconds (corelib/base/geometry.h) for times.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>

constexpr int32_t kFullScale = 1 << 19;

constexpr int32_t SaturateSample(int64_t value) {
    return int32_t(
        std::clamp<int64_t>(value, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
}

struct LSampleRange {
    int32_t least = 0, greatest = 0;  // always includes 0
};
LSampleRange GetSampleRange(const int32_t* samples, int64_t count);
LSampleRange GetChannelRange(int channel, const int32_t* samples, int64_t frames, int channels);

// `samples` holds `frames` frames of `channels` interleaved channels.
int32_t GetSamplePeak(const int32_t* samples, int64_t frames, int channels);         // the greatest absolute value
uint32_t GetSampleMeanSquare(const int32_t* samples, int64_t frames, int channels);  // computed from samples / 32
int32_t GetChannelPeak(int channel, const int32_t* samples, int64_t frames, int channels);
uint32_t GetChannelMeanSquare(int channel, const int32_t* samples, int64_t frames, int channels);

// A level in whole decibels. Silence is -127.
using LdB = int8_t;
constexpr LdB kSilentLevel = -127;

LdB PeakToDecibels(int32_t peak);               // for the recorder's meter: 0 dB is a quarter of full scale
LdB MeanSquareToDecibels(uint32_t meanSquare);  // for the player's meter: a full-scale square wave has 15 dB
LdB RoundDecibels(double decibels);             // rounds halves away from zero; limited to -127 to 127

// The levels of all channels of a block.
struct LDBMultiChannel {
    uint8_t channels = 0;
    std::array<LdB, 256> decibels{};
};

// Gains are fixed-point numbers: in Q24, 2^24 leaves a sample unchanged; in Q9, 512 does.
constexpr int32_t kUnityGain = 1 << 24;

int32_t DecibelsToGain(int decibels);  // in Q24; 0 for -127 dB and below
LdB GainToDecibels(int32_t gain);      // the inverse of DecibelsToGain

// Multiplies a sample by a Q24 gain. All code uses this function, so that the same gain always gives the same sample.
// The product of the low 12 bits of both is left out. Samples are limited to 32 times full scale, so the result always
// fits into 32 bits, which keeps loops over blocks fast.
inline int32_t MultiplyGain(int32_t sample, int32_t gain) {
    sample = std::clamp(sample, -(1 << 24), (1 << 24) - 1);
    const int32_t gainHigh = gain >> 12, gainLow = gain & 0xFFF, high = sample >> 12, low = sample & 0xFFF;
    return high * gainHigh + ((low * gainHigh) >> 12) + ((high * gainLow) >> 12);
}

void AddSamples(int32_t* to, const int32_t* samples, int64_t count);  // saturates on overflow
void ApplySampleGain(int32_t gainQ9, int32_t* samples, int64_t count);

// Sound devices have a full scale of 2^31. Louder samples are clipped to it.
void DeviceToSamples(int32_t* out, const int32_t* in, int64_t count);
void SamplesToDevice(int32_t* out, const int32_t* in, int64_t count);
