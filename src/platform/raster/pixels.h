// Vectors of eight pixels, for loops over rows. The compiler uses whatever vector registers the processor has. Colours
// are 0xAARRGGBB, premultiplied.
#pragma once

#include <cstdint>
#include <cstring>

namespace platform {

typedef uint32_t Pixels __attribute__((vector_size(32)));
typedef uint16_t Words __attribute__((vector_size(32)));
constexpr int kPixels = 8;

// `left` is the number of pixels up to the end of the row, which may be less than eight.
[[gnu::always_inline]] inline void load(Pixels& pixels, const void* from, int left) {
    if (left >= kPixels) {
        std::memcpy(&pixels, from, sizeof pixels);
    } else {
        pixels = Pixels{};
        std::memcpy(&pixels, from, sizeof(uint32_t) * static_cast<size_t>(left));
    }
}
[[gnu::always_inline]] inline void store(uint32_t* to, const Pixels& pixels, int left) {
    if (left >= kPixels) {
        std::memcpy(to, &pixels, sizeof pixels);
    } else {
        std::memcpy(to, &pixels, sizeof(uint32_t) * static_cast<size_t>(left));
    }
}

// Multiplies every channel by part / 255. `parts` has the part of each pixel twice: in its lower and in its upper half.
[[gnu::always_inline]] inline void multiply(Pixels& colours, const Pixels& parts) {
    Words even = (reinterpret_cast<Words>(colours) & 255) * reinterpret_cast<Words>(parts) + 128;
    Words odd = (reinterpret_cast<Words>(colours) >> 8) * reinterpret_cast<Words>(parts) + 128;
    even = (even + (even >> 8)) >> 8;
    odd = (odd + (odd >> 8)) & 0xFF00;
    colours = reinterpret_cast<Pixels>(even | odd);
}

[[gnu::always_inline]] inline void over(Pixels& to, const Pixels& from) {
    const Pixels rest = 255 - (from >> 24);
    multiply(to, rest | rest << 16);
    to += from;
}

}  // namespace platform
