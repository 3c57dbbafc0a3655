// Vectors of pixels, for loops over rows. Colours are 0xAARRGGBB, premultiplied.
#pragma once

#include <cstdint>
#include <cstring>

namespace platform {

// The compiler uses whatever vector registers the processor has.
struct EightPixels {
    static constexpr int kCount = 8;
    typedef uint32_t Pixels __attribute__((vector_size(32)));
    typedef uint16_t Words __attribute__((vector_size(32)));
    typedef int32_t Ints __attribute__((vector_size(32)));
    typedef float Floats __attribute__((vector_size(32)));
};

struct SixteenPixels {  // for L_WIDE_VECTORS
    static constexpr int kCount = 16;
    typedef uint32_t Pixels __attribute__((vector_size(64)));
    typedef uint16_t Words __attribute__((vector_size(64)));
    typedef int32_t Ints __attribute__((vector_size(64)));
    typedef float Floats __attribute__((vector_size(64)));
};

using Pixels = EightPixels::Pixels;
using Words = EightPixels::Words;
constexpr int kPixels = EightPixels::kCount;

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
template <class Vectors = EightPixels>
[[gnu::always_inline]] inline void multiply(typename Vectors::Pixels& colours, const typename Vectors::Pixels& parts) {
    using Words = typename Vectors::Words;
    Words even = (reinterpret_cast<Words>(colours) & 255) * reinterpret_cast<Words>(parts) + 128;
    Words odd = (reinterpret_cast<Words>(colours) >> 8) * reinterpret_cast<Words>(parts) + 128;
    even = (even + (even >> 8)) >> 8;
    odd = (odd + (odd >> 8)) & 0xFF00;
    colours = reinterpret_cast<typename Vectors::Pixels>(even | odd);
}

template <class Vectors = EightPixels>
[[gnu::always_inline]] inline void over(typename Vectors::Pixels& to, const typename Vectors::Pixels& from) {
    const typename Vectors::Pixels rest = 255 - (from >> 24);
    multiply<Vectors>(to, rest | rest << 16);
    to += from;
}

}  // namespace platform
