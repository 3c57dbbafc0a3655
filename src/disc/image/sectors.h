// Helpers for building sectors of an image in memory.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>

#include "disc/image/compilation.h"

// Grows the image by whole sectors filled with zeros and never shrinks it, so the parts may be put
// in any order.
inline void PutAtSector(std::string& image, uint32_t sector, std::string_view bytes) {
    const size_t at = size_t{sector} * kDiscSector;
    if (image.size() < at + bytes.size()) image.resize(ToSectors(at + bytes.size()) * kDiscSector);
    std::ranges::copy(bytes, image.begin() + static_cast<ptrdiff_t>(at));
}

inline void PadToSector(std::string& bytes) { bytes.resize(ToSectors(bytes.size()) * kDiscSector); }

// The unit must not be 0, and the sum must fit in 32 bits.
constexpr uint32_t RoundUp(uint32_t value, uint32_t unit) { return (value + unit - 1) / unit * unit; }
