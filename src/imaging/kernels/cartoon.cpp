/*
 * Flattens an image to a small palette and darkens it along its edges. `Apply` first derives two
 * things from the unchanged picture: a grey map of edge strengths, taken from a blurred copy, and
 * the palette. A last pass over the rows then writes the result in place, in pieces of up to
 * kPiece pixels: `ChooseColors` fills a buffer with palette colours, and `DrawOutlines` subtracts
 * the edge strengths from them.
 */
#include "imaging/kernels/cartoon.h"

#include <algorithm>
#include <climits>

#include "corelib/base/vectorized.h"
#include "imaging/files/palette.h"
#include "imaging/kernels/color.h"
#include "imaging/kernels/gaussian.h"
#include "imaging/kernels/neighbours.h"
#include "imaging/kernels/rows.h"

namespace {

constexpr int kPiece = 256;  // pixels whose distances fit the first-level cache

// Chooses the nearest colour for each pixel.
L_VECTORIZED void ChooseColors(const LGuiColor* colors, size_t count, const uint32_t* pixels, uint32_t* chosen,
                               int width) {
    int distances[kPiece];
    // Real distances are at most 3 * 255 * 255 = 195075, so the first colour replaces whatever
    // `chosen` held. `width` mustn't exceed kPiece.
    std::fill_n(distances, width, INT_MAX);
    for (size_t i = 0; i < count; ++i) {
        const int red = colors[i].red, green = colors[i].green, blue = colors[i].blue;
        const auto color = static_cast<uint32_t>(red << 16 | green << 8 | blue);
        for (int x = 0; x < width; ++x) {
            const int r = static_cast<int>(pixels[x] >> 16 & 255) - red,
                      g = static_cast<int>(pixels[x] >> 8 & 255) - green, b = static_cast<int>(pixels[x] & 255) - blue;
            const int distance = r * r + g * g + b * b;
            // Has to come before the minimum is updated, or it would never be true. On a tie, the
            // earlier palette entry stays.
            chosen[x] = distance < distances[x] ? color : chosen[x];
            distances[x] = std::min(distance, distances[x]);
        }
    }
}

// `edges`: grey pixels of three bytes.
void DrawOutlines(const uint8_t* edges, int threshold, const uint32_t* colors, uint32_t* pixels, int width) {
    for (int x = 0; x < width; ++x) {
        // With a threshold of 58, an edge of 57 changes nothing, while one of 100 turns a channel
        // of 180 into 80 and one of 60 into 0.
        const uint32_t dark = edges[3 * x] < threshold ? 0 : edges[3 * x];
        uint32_t pixel = pixels[x] & 0xFF000000;
        for (int shift = 0; shift < 24; shift += 8) {
            const uint32_t channel = colors[x] >> shift & 255;
            pixel |= (channel > dark ? channel - dark : 0) << shift;
        }
        pixels[x] = pixel;
    }
}

}  // namespace

LResult LCartoon::Apply(LTaskContext& task, LImageBuffer& image) const {
    if (!ToColors(image)) return LResult::Failed;
    const int width = image.GetWidth(), height = image.GetHeight();
    LImageBuffer edges(image.GetFormat().WithType(PixelBGR24)), soft;
    if (!edges.HasPixels() || !edges.ConvertFrom(image)) return LResult::Failed;
    LResult result = FilterGaussian24(task, soft, edges, LGaussianKernel(-blurRadius));
    if (result != LResult::Done) return result;
    if (!DetectEdges(edges, soft)) edges.Erase();  // the image is too small for edges
    // Makes the three bytes of an edge pixel equal, so that `DrawOutlines` can read just the
    // first.
    result = FilterGrayscaleMix(task, edges, 1);

    LImagePalette palette;
    if (result == LResult::Done)
        result = GeneratePalette(task, image, std::clamp(colors, 1, 64), palette, LPaletteMethod::MedianCut, true);
    if (result != LResult::Done || palette.entries.empty()) return result;
    return ForRows(task, height, [&](LRowBand& rows) {
        uint32_t chosen[kPiece] = {};
        for (int y; rows.Next(y);)
            for (int x = 0; x < width; x += kPiece) {
                const int count = std::min(kPiece, width - x);
                uint32_t* const pixels = image.Row<uint32_t>(y) + x;
                ChooseColors(palette.entries.data(), palette.entries.size(), pixels, chosen, count);
                DrawOutlines(edges.Row(y) + 3 * x, edgeThreshold, chosen, pixels, count);
            }
    });
}
