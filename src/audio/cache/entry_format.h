// The names and contents of the files of a cache entry.
#pragma once

#include <cstdint>
#include <string_view>

// The extensions of the three files: samples in the same form as in memory; the highest and lowest value of each
// channel for every 256 frames; and a chunk file with the description.
constexpr std::string_view kCacheSamples = ".aud", kCacheWaveform = ".grf", kCacheInfo = ".audinfo";

constexpr uint32_t kCacheInfoDocument = 43;
enum LCacheInfoTag : uint16_t {
    kCacheSampleRate = 16,
    kCacheChannels = 17,
    kCacheSourceFile = 80,  // a container for each file from which the entry was made
    kCacheSourcePath = 81,
    kCacheSourceTime = 82,
    kCacheSourceBytes = 83,
    kCacheSourceTime64 = 86,
};
