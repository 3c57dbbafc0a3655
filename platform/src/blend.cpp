/*
 * Rows of 32-bit pixels, with alpha in the top byte and colours multiplied by it, are blended,
 * mixed, summed and converted here. blendRow picks its loop by blend mode, masks and cover, so
 * that plain Over does the least work per pixel. loadRow brings the other layouts into this common
 * form and storeRow takes pixels back out of it. The vector loops take pixels in pairs and finish
 * an odd last one apart, so nothing beyond count is read or written.
 */
#include "platform/src/blend.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

// Two pixels at a time, 16 bits a channel; compilers turn this into SSE or NEON.
typedef uint8_t Bytes8 __attribute__((vector_size(8)));
typedef uint16_t Words8 __attribute__((vector_size(16)));

Words8 load2(const void* from) {
    Bytes8 bytes;
    std::memcpy(&bytes, from, sizeof bytes);
    return __builtin_convertvector(bytes, Words8);
}

void store2(uint32_t* to, Words8 pixels) {
    const Bytes8 bytes = __builtin_convertvector(pixels, Bytes8);
    std::memcpy(to, &bytes, sizeof bytes);
}

// Divides by 255 with rounding and stays within 16 bits: 255 * 255 = 65025 becomes 65153, adding
// its upper byte 254 makes 65407, and the shift gives 255.
Words8 divided(Words8 product) {
    product += 128;
    return (product + (product >> 8)) >> 8;
}

Words8 alphas(Words8 pixels) { return __builtin_shufflevector(pixels, pixels, 3, 3, 3, 3, 7, 7, 7, 7); }

uint32_t over(uint32_t to, uint32_t from) { return from + scaled(to, 255 - (from >> 24)); }

// part(i): what to multiply pixels i and i + 1 with, or one alone.
template <class Part2, class Part>
void overRow(uint32_t* to, const uint32_t* from, int count, Part2 part2, Part part) {
    int i = 0;
    for (; i + 1 < count; i += 2) {
        const Words8 colours = part2(load2(from + i), i);
        // store2 keeps only the low byte of each channel, so this sum must not pass 255. That
        // holds while no colour exceeds its own alpha, because at most 255 - alpha is left of the
        // pixel below.
        store2(to + i, colours + divided(load2(to + i) * (255 - alphas(colours))));
    }
    if (i < count) to[i] = over(to[i], part(from[i], i));
}

// Alpha grows as in Over, but a colour becomes t + f - 2 * min(f * toAlpha, t * fromAlpha) / 255.
// Opaque white on opaque white gives 510 - 510 = 0, on opaque black it gives 255.
uint32_t difference(uint32_t to, uint32_t from) {
    const uint32_t toAlpha = to >> 24, fromAlpha = from >> 24;
    uint32_t result = (fromAlpha + toAlpha - divide255(fromAlpha * toAlpha)) << 24;
    for (int shift = 0; shift < 24; shift += 8) {
        const uint32_t t = to >> shift & 255, f = from >> shift & 255;
        const uint32_t shared = std::min(divide255(f * toAlpha), divide255(t * fromAlpha));
        result |= std::min(t + f - std::min(t + f, 2 * shared), 255u) << shift;
    }
    return result;
}

}  // namespace

void blendRow(uint32_t* to, const uint32_t* from, int count, uint8_t cover, const uint8_t* masks,
              Painter::Blend blend) {
    // Mask and cover multiply: a mask of 128 under a cover of 128 counts as 64 of 255.
    const auto partOf = [&](int i) { return masks ? divide255(uint32_t(masks[i]) * cover) : cover; };
    if (blend != Painter::Over) {
        for (int i = 0; i < count; ++i) {
            const uint32_t part = partOf(i), colour = scaled(from[i], part);
            // Copy moves the old pixel towards the new one by part, alpha included, so a
            // transparent source erases.
            to[i] = blend == Painter::Copy ? colour + scaled(to[i], 255 - part) : difference(to[i], colour);
        }
    } else if (masks) {
        const auto part2 = [&](Words8 colours, int i) {
            const auto a = static_cast<uint16_t>(partOf(i)), b = static_cast<uint16_t>(partOf(i + 1));
            return divided(colours * Words8{a, a, a, a, b, b, b, b});
        };
        overRow(to, from, count, part2, [&](uint32_t colour, int i) { return scaled(colour, partOf(i)); });
    } else if (cover < 255) {
        overRow(
            to, from, count, [&](Words8 colours, int) { return divided(colours * cover); },
            [&](uint32_t colour, int) { return scaled(colour, cover); });
    } else {
        overRow(
            to, from, count, [](Words8 colours, int) { return colours; }, [](uint32_t colour, int) { return colour; });
    }
}

// part counts in 256ths, from 0 (a alone) to 256 (b alone). The largest sum, 255 * 256 + 128 =
// 65408, still fits 16 bits.
void mixRows(uint32_t* to, const uint32_t* a, const uint32_t* b, int count, uint32_t part) {
    const auto far = static_cast<uint16_t>(part), near = static_cast<uint16_t>(256 - part);
    const auto mix = [=](const void* from, const void* with) {
        return (load2(from) * near + load2(with) * far + 128) >> 8;
    };
    int i = 0;
    for (; i + 1 < count; i += 2) store2(to + i, mix(a + i, b + i));
    if (i < count) {
        // load2 reads two pixels, so the last one gets a zero neighbour rather than a read past
        // the row.
        const uint32_t last[4] = {a[i], 0, b[i], 0};
        uint32_t mixed[2];
        store2(mixed, mix(last, last + 2));
        to[i] = mixed[0];
    }
}

// Adds to what sums already holds, four channels a pixel, so the caller has to clear it first. 257
// rows of 255 make 65535, the most that 16 bits take.
void addRow(uint16_t* sums, const uint32_t* from, int count) {
    const auto* const channels = reinterpret_cast<const uint8_t*>(from);
    for (int i = 0; i < count * 4; ++i) sums[i] = static_cast<uint16_t>(sums[i] + channels[i]);
}

void loadRow(uint32_t* to, const uint8_t* from, int count, PixelView::Layout layout) {
    switch (layout) {
        case PixelView::BgraPremultiplied: std::memcpy(to, from, static_cast<size_t>(count) * 4); break;
        case PixelView::Bgrx:
            std::memcpy(to, from, static_cast<size_t>(count) * 4);
            for (int i = 0; i < count; ++i) to[i] |= 0xFF000000;
            break;
        case PixelView::Bgra: {
            const Words8 opaque = {0, 0, 0, 255, 0, 0, 0, 255};
            int i = 0;
            for (; i + 1 < count; i += 2) {
                const Words8 pixels = load2(from + i * 4);
                // With its alpha lane raised to 255, a pixel times its alpha keeps that alpha, and
                // a colour of 200 at alpha 128 becomes 100.
                store2(to + i, divided((pixels | opaque) * alphas(pixels)));
            }
            if (i < count) {
                std::memcpy(to + i, from + i * 4, 4);
                to[i] = scaled(to[i] | 0xFF000000, to[i] >> 24);
            }
            break;
        }
        case PixelView::Bgr:
            for (int i = 0; i < count; ++i, from += 3) {
                to[i] = 0xFF000000 | uint32_t(from[2]) << 16 | uint32_t(from[1]) << 8 | from[0];
            }
            break;
    }
}

void storeRow(uint8_t* to, const uint32_t* from, int count, PixelView::Layout layout) {
    switch (layout) {
        case PixelView::BgraPremultiplied:
        case PixelView::Bgrx: std::memcpy(to, from, static_cast<size_t>(count) * 4); break;
        case PixelView::Bgra:
            for (int i = 0; i < count; ++i, to += 4) {
                const uint32_t alpha = from[i] >> 24;
                for (int channel = 0; channel < 3; ++channel) {
                    const uint32_t part = from[i] >> 8 * channel & 255;
                    // Dividing by alpha cannot restore what rounding took: 100 at alpha 128 gives
                    // 25564 / 128 = 199, where loadRow may have started from 200. Alpha 0 has no
                    // colour to restore and stores 0.
                    to[channel] = static_cast<uint8_t>(alpha ? std::min(255u, (part * 255 + alpha / 2) / alpha) : 0);
                }
                to[3] = static_cast<uint8_t>(alpha);
            }
            break;
        // Alpha is dropped without dividing by it, so a translucent pixel is stored as it would
        // look on black.
        case PixelView::Bgr:
            for (int i = 0; i < count; ++i, to += 3) {
                for (int channel = 0; channel < 3; ++channel)
                    to[channel] = static_cast<uint8_t>(from[i] >> 8 * channel);
            }
            break;
    }
}

}  // namespace platform
