// Converts uncompressed samples from and to their form in files, and decodes the one-byte codes of telephony (A-law,
// µ-law).
#pragma once

#include <cstdint>

// "Big" formats are big-endian, all others are little-endian.
enum class LPcmFormat : uint8_t {
    Int8,
    UInt8,
    Int16,
    Int16Big,
    Int24,
    Int24Big,
    Int32,
    Int32Big,
    Float32,
    Float32Big,
    Float64Big,
    ALaw,
    MuLaw,
    Samples,  // the same form as in memory, for files of the cache
};

int GetPcmSampleSize(LPcmFormat format);  // in bytes
int32_t GetPcmPeak(LPcmFormat format);    // the value for LSoundSourceBase::GetPeak

void PcmToSamples(LPcmFormat format, int32_t* samples, const void* data, int64_t count);
void ExpandALaw(int32_t* samples, const uint8_t* codes, int64_t count);
void ExpandMuLaw(int32_t* samples, const uint8_t* codes, int64_t count);

// Samples above full scale are clipped.
void SamplesToPcm16(int16_t* data, const int32_t* samples, int64_t count);
void SamplesToPcmU8(uint8_t* data, const int32_t* samples, int64_t count);
// 1 is full scale; louder samples aren't clipped.
void SamplesToFloat(float* data, const int32_t* samples, int64_t count);
