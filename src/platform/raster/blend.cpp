/*
 * Blends, mixes, averages and converts rows of 32-bit premultiplied pixels. blendRow picks the
 * path: Over runs on vectors, and a row with full opacity and no masks takes a shorter loop that
 * skips the scaling; the other modes go pixel by pixel. Vector loops either finish the last pixels
 * with the one-pixel functions or pass the number left to load and store. Averaging is the one job
 * in two stages: addRow fills sums that the caller has set to 0, and averageRow divides them.
 */
#include "platform/raster/blend.h"

#include <algorithm>
#include <cstring>

#include "corelib/base/vectorized.h"
#include "platform/raster/pixels.h"

namespace platform {

namespace {

// Copies each of eight bytes into both halves of a pixel, as multiply() needs it.
[[gnu::always_inline]] inline void spread(Pixels& parts, const uint8_t* bytes) {
    typedef uint64_t Pairs __attribute__((vector_size(32)));
    uint64_t all;
    std::memcpy(&all, bytes, sizeof all);
    // Each 64-bit lane gets two neighbouring bytes at its bottom; the next lines move the second
    // one into the upper pixel and double both. Bytes 0x12 and 0x34 give the lane 0x3412, then the
    // pixels 0x00120012 and 0x00340034.
    const Pairs pairs = (Pairs{} + all) >> Pairs{0, 16, 32, 48};
    parts = reinterpret_cast<Pixels>((pairs & 0xFF) | (pairs & 0xFF00) << 24);
    parts |= parts << 16;
}

template <class Vectors>
[[gnu::always_inline]] inline void overRow(uint32_t* to, const uint32_t* from, int count) {
    int i = 0;
    for (; i + Vectors::kCount <= count; i += Vectors::kCount) {
        typename Vectors::Pixels below, colours;
        std::memcpy(&below, to + i, sizeof below);
        std::memcpy(&colours, from + i, sizeof colours);
        over<Vectors>(below, colours);
        std::memcpy(to + i, &below, sizeof below);
    }
    for (; i < count; ++i) to[i] = over(to[i], from[i]);
}
// Call it only if HasWideVectors() returns true, as blendRow does.
L_WIDE_VECTORS void overSixteen(uint32_t* to, const uint32_t* from, int count) {
    overRow<SixteenPixels>(to, from, count);
}
L_VECTORIZED void overEight(uint32_t* to, const uint32_t* from, int count) { overRow<EightPixels>(to, from, count); }

L_VECTORIZED void overRow(uint32_t* to, const uint32_t* from, int count, uint32_t cover, const uint8_t* masks) {
    const Pixels all = Pixels{} + (cover | cover << 16);
    int i = 0;
    for (; i + kPixels <= count; i += kPixels) {
        Pixels below, colours, parts = all;
        if (masks) {
            spread(parts, masks + i);
            // Without masks, `parts` already holds the opacity, so only masks have to be combined
            // with it.
            if (cover != 255) multiply(parts, all);
        }
        std::memcpy(&below, to + i, sizeof below);
        std::memcpy(&colours, from + i, sizeof colours);
        multiply(colours, parts);
        over(below, colours);
        std::memcpy(to + i, &below, sizeof below);
    }
    for (; i < count; ++i) {
        // The same for the pixels that don't fill a vector: mask 128 with cover 128 gives 64.
        const uint32_t part = masks ? divide255(masks[i] * cover) : cover;
        to[i] = over(to[i], scaled(from[i], part));
    }
}

// For premultiplied colours. Each channel becomes t + f minus twice the smaller of f * toAlpha and
// t * fromAlpha, which is the plain distance if both are opaque: 200 and 50 give 250 - 100 = 150.
// A transparent `from` leaves `to` as it is.
uint32_t difference(uint32_t to, uint32_t from) {
    const uint32_t toAlpha = to >> 24, fromAlpha = from >> 24;
    uint32_t result = (fromAlpha + toAlpha - divide255(fromAlpha * toAlpha)) << 24;
    for (int shift = 0; shift < 24; shift += 8) {
        const uint32_t t = to >> shift & 255, f = from >> shift & 255;
        const uint32_t shared = std::min(divide255(f * toAlpha), divide255(t * fromAlpha));
        // The limit of 255 keeps a channel from carrying into its neighbour.
        result |= std::min(t + f - std::min(t + f, 2 * shared), 255u) << shift;
    }
    return result;
}

}  // namespace

void blendRow(uint32_t* to, const uint32_t* from, int count, uint8_t cover, const uint8_t* masks,
              Painter::Blend blend) {
    if (blend == Painter::Over)
        return cover != 255 || masks ? overRow(to, from, count, cover, masks)
               : HasWideVectors()    ? overSixteen(to, from, count)
                                     : overEight(to, from, count);
    for (int i = 0; i < count; ++i) {
        const uint32_t part = masks ? divide255(uint32_t(masks[i]) * cover) : cover;
        const uint32_t colour = scaled(from[i], part);
        // Copy replaces alpha too, so a transparent colour at full opacity clears the pixel, where
        // Over would keep it. The two shares add up to 255, so no channel can overflow in the sum.
        to[i] = blend == Painter::Copy ? colour + scaled(to[i], 255 - part) : difference(to[i], colour);
    }
}

L_VECTORIZED void mixRows(uint32_t* to, const uint32_t* a, const uint32_t* b, const uint32_t* parts, int count) {
    for (int i = 0; i < count; i += kPixels) {
        Pixels from, with, part;
        load(from, a + i, count - i);
        load(with, b + i, count - i);
        load(part, parts + i, count - i);
        // Shares run from 0 to 256, and 256 takes b alone. As both weights add up to 256, a total
        // is at most 255 * 256 + 128 = 65408 and fits into 16 bits.
        const Words far = reinterpret_cast<Words>(part | part << 16), near = 256 - far;
        const Words p = reinterpret_cast<Words>(from), q = reinterpret_cast<Words>(with);
        // Channels 100 and 200 with a share of 64 give (100 * 192 + 200 * 64 + 128) >> 8 = 125.
        // The odd channels stay in the upper byte, so they are masked instead of shifted.
        const Words even = ((p & 255) * near + (q & 255) * far + 128) >> 8;
        const Words odd = ((p >> 8) * near + (q >> 8) * far + 128) & 0xFF00;
        store(to + i, reinterpret_cast<Pixels>(even | odd), count - i);
    }
}

// 257 rows of 255 make 65535, the most that a sum can hold.
L_VECTORIZED void addRow(uint16_t* sums, const uint32_t* from, int count) {
    const auto* const channels = reinterpret_cast<const uint8_t*>(from);
    for (int i = 0; i < count * 4; ++i) sums[i] = static_cast<uint16_t>(sums[i] + channels[i]);
}

// `rows` must be the number of rows added to the sums, and `across` must be above 0, or the loop
// wouldn't advance.
void averageRow(uint32_t* to, const uint16_t* sums, int count, int across, int rows) {
    typedef uint16_t Sums __attribute__((vector_size(8)));
    typedef int32_t Totals __attribute__((vector_size(16)));
    typedef float Means __attribute__((vector_size(16)));
    typedef uint8_t Colour4 __attribute__((vector_size(4)));
    for (int i = 0; i < count; i += across, ++to) {
        const int length = std::min(across, count - i);
        Totals total{};
        for (int k = 0; k < length; ++k, sums += 4) {
            Sums sum;
            std::memcpy(&sum, sums, sizeof sum);
            total += __builtin_convertvector(sum, Totals);
        }
        // The divisor uses the real length, so a shorter last group isn't darkened. Adding 0.5
        // makes the conversion to integers round: a total of 403 over 4 pixels is 100.75 and
        // becomes 101.
        const Means means = __builtin_convertvector(total, Means) * (1.0f / static_cast<float>(length * rows)) + 0.5f;
        const Colour4 colour = __builtin_convertvector(__builtin_convertvector(means, Totals), Colour4);
        std::memcpy(to, &colour, sizeof colour);
    }
}

L_VECTORIZED void loadRow(uint32_t* to, const uint8_t* from, int count, PixelView::Layout layout) {
    switch (layout) {
        case PixelView::BgraPremultiplied: std::memcpy(to, from, static_cast<size_t>(count) * 4); break;
        case PixelView::Bgrx:
        case PixelView::Bgra:
            for (int i = 0; i < count; i += kPixels) {
                Pixels pixels;
                load(pixels, from + i * 4, count - i);
                // Alpha is saved before it is overwritten with 255. The multiplication then scales
                // the colours and turns that 255 back into the original alpha. Bgrx skips it and
                // stays opaque, whatever its fourth byte was.
                const Pixels alphas = pixels >> 24;
                pixels |= 0xFF000000;
                if (layout == PixelView::Bgra) multiply(pixels, alphas | alphas << 16);
                store(to + i, pixels, count - i);
            }
            break;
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
                    // Undoes the premultiplication with rounding: 64 at alpha 128 becomes (16320 +
                    // 64) / 128 = 128. Alpha 0 has no colour to recover and must not reach the
                    // division; the limit catches channels larger than their alpha.
                    to[channel] = static_cast<uint8_t>(alpha ? std::min(255u, (part * 255 + alpha / 2) / alpha) : 0);
                }
                to[3] = static_cast<uint8_t>(alpha);
            }
            break;
        case PixelView::Bgr:
            // Alpha is dropped without undoing the premultiplication, so translucent pixels look
            // as if painted on black.
            for (int i = 0; i < count; ++i, to += 3) {
                for (int channel = 0; channel < 3; ++channel)
                    to[channel] = static_cast<uint8_t>(from[i] >> 8 * channel);
            }
            break;
    }
}

}  // namespace platform
