// The files of a cache entry.
#pragma once

#include <cstdint>
#include <string_view>

// Samples as they are in memory; the highest and lowest values of each channel in spans of 256 frames; and a chunk file
// that tells the format.
constexpr std::string_view kCacheSamples = ".aud", kCacheWaveform = ".grf", kCacheInfo = ".audinfo";

constexpr uint32_t kCacheInfoDocument = 43;
enum LCacheInfoTag : uint16_t {
    kCacheSampleRate = 16,
    kCacheChannels = 17,
    kCacheSourceFile = 80,  // a container, for each file that the entry was made from
    kCacheSourcePath = 81,
    kCacheSourceTime = 82,
    kCacheSourceBytes = 83,
    kCacheSourceTime64 = 86,
};
