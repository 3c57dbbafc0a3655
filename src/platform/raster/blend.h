// Blends rows of colours into pixels. Colours are 0xAARRGGBB, premultiplied.
#pragma once

#include <cstdint>

#include "platform/paint.h"

namespace platform {

constexpr uint32_t divide255(uint32_t product) {  // rounds to the nearest number; for products up to 255 x 255
    product += 128;
    return (product + (product >> 8)) >> 8;
}

// Multiplies every channel by part / 255.
constexpr uint32_t scaled(uint32_t colour, uint32_t part) {
    uint32_t even = (colour & 0xFF00FF) * part + 0x800080, odd = (colour >> 8 & 0xFF00FF) * part + 0x800080;
    even = (even + (even >> 8 & 0xFF00FF)) >> 8 & 0xFF00FF;
    odd = (odd + (odd >> 8 & 0xFF00FF)) & 0xFF00FF00;
    return even | odd;
}

constexpr uint32_t over(uint32_t to, uint32_t from) { return from + scaled(to, 255 - (from >> 24)); }

// cover: the opacity, up to 255. masks: another opacity for each pixel, or null.
void blendRow(uint32_t* to, const uint32_t* from, int count, uint8_t cover, const uint8_t* masks, Painter::Blend blend);

// Mixes the colours of a and b. parts: the share of b for each pixel, in 1/256.
void mixRows(uint32_t* to, const uint32_t* a, const uint32_t* b, const uint32_t* parts, int count);

// To average pixels, call addRow for some rows and then averageRow. addRow adds the four channels of each pixel to four
// sums, which have room for 257 rows. averageRow turns the sums of each `across` pixels into one pixel; the last one
// may have fewer.
void addRow(uint16_t* sums, const uint32_t* from, int count);
void averageRow(uint32_t* to, const uint16_t* sums, int count, int across, int rows);

constexpr int pixelBytes(PixelView::Layout layout) { return layout == PixelView::Bgr ? 3 : 4; }

// Convert pixels of any layout to colours, and back.
void loadRow(uint32_t* to, const uint8_t* from, int count, PixelView::Layout layout);
void storeRow(uint8_t* to, const uint32_t* from, int count, PixelView::Layout layout);

}  // namespace platform
