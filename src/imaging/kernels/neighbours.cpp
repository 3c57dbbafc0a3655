/*
 * Computes pixels from those around them, for an edge detector and an oil paint effect.
 * DetectEdges compares the opposite sides of each pixel per channel, fills a new buffer, and moves
 * that to the target at the end. OilPaintImage keeps a copy whose alpha bytes hold the brightness,
 * and slides a Window of sums along each row of it while it writes to the image. Reading and
 * writing are kept apart in both, since a finished row would otherwise distort the results of the
 * rows near it.
 */
#include "imaging/kernels/neighbours.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "imaging/core/plane.h"
#include "imaging/kernels/rows.h"

namespace {

// `step`: values from a pixel to its neighbour.
L_VECTORIZED void DetectRow(const uint8_t* above, const uint8_t* row, const uint8_t* below, uint8_t* to, int count,
                            int step) {
    // A Sobel filter whose neighbours are `step` values away. The first and last `step` values
    // have no neighbour on one side and aren't written; the caller fills them.
    for (int i = step; i < count - step; ++i) {
        const int left = above[i - step] + 2 * row[i - step] + below[i - step];
        const int right = above[i + step] + 2 * row[i + step] + below[i + step];
        const int top = above[i - step] + 2 * above[i] + above[i + step];
        const int bottom = below[i - step] + 2 * below[i] + below[i + step];
        to[i] = static_cast<uint8_t>(std::min(std::abs(right - left) + std::abs(bottom - top), 255));
    }
}

// `part`: that of the other row, from 0 to 256.
L_VECTORIZED void MixRow(const uint8_t* __restrict other, int part, uint8_t* __restrict row, int count) {
    // Adding 128 rounds to the nearest. A part of 0 keeps the row, and 256 would give exactly the
    // other one.
    for (int i = 0; i < count; ++i) row[i] = static_cast<uint8_t>((row[i] * (256 - part) + other[i] * part + 128) >> 8);
}

void CopyAlpha(const uint8_t* from, uint8_t* to, int width) {
    for (int x = 0; x < width; ++x) to[4 * x + 3] = from[4 * x + 3];
}

constexpr uint32_t kUnseen = 0x00FFFFFF;  // marks transparent pixels; white has a brightness of 255

// The sums of neighbouring colours by their brightness, which is stored in place of alpha.
class Window {
public:
    Window() {
        // The low byte never changes afterwards, because pixels are counted in steps of 256.
        for (uint32_t i = 0; i < 256; ++i) counts_[i] = 255 - i;
    }

    void Add(uint32_t pixel) {
        counts_[pixel >> 24] += 256;
        colors_[pixel >> 24] += Unpack(pixel);
    }
    void Remove(uint32_t pixel) {
        counts_[pixel >> 24] -= 256;
        colors_[pixel >> 24] -= Unpack(pixel);
    }

    uint32_t MostFrequent() const {
        uint32_t most = 0;
        for (const uint32_t count : counts_) most = std::max(most, count);
        // One maximum yields both the count and the brightness. Three pixels of brightness 40 give
        // 3 * 256 + 215 = 983, which beats 933 for three of brightness 90; 983 & 255 is 215, and
        // 255 - 215 leads back to 40.
        const Sums& sums = colors_[255 - (most & 255)];
        // A window without visible pixels has a count of 0. Dividing by 1 then gives black.
        const uint32_t count = std::max(1u, most >> 8);
        return sums[2] / count << 16 | sums[1] / count << 8 | sums[0] / count;
    }

private:
    using Sums = uint32_t __attribute__((vector_size(16)));
    static Sums Unpack(uint32_t pixel) { return Sums{pixel, pixel >> 8, pixel >> 16, 0} & 255; }

    std::array<uint32_t, 256> counts_;  // times 256, plus 255 - brightness, so that the darkest of equal ones wins
    std::array<Sums, 256> colors_ = {};
};

// Reads rows `top` to `bottom` of the source.
[[gnu::flatten]] L_VECTORIZED void PaintRow(const LPlane& source, int top, int bottom, int reach, uint32_t* row) {
    Window window;
    const auto forColumn = [&](int x, auto change) {
        for (int y = top; y <= bottom; ++y) change(reinterpret_cast<const uint32_t*>(source.Row(y))[x]);
    };
    const auto add = [&](uint32_t pixel) {
        if (pixel != kUnseen) window.Add(pixel);
    };
    const auto remove = [&](uint32_t pixel) {
        if (pixel != kUnseen) window.Remove(pixel);
    };
    // Columns up to `reach` - 1 are added in advance. The loop then adds one column on the right
    // before it paints a pixel and removes one on the left after it, so that the window spans x -
    // reach to x + reach, cut off at the sides.
    for (int x = 0; x < std::min(reach, source.width); ++x) forColumn(x, add);
    for (int x = 0; x < source.width; ++x) {
        if (x + reach < source.width) forColumn(x + reach, add);
        // The alpha comes from the image itself, since that of the source was replaced by
        // brightness.
        row[x] = (row[x] & 0xFF000000) | window.MostFrequent();
        if (x >= reach) forColumn(x - reach, remove);
    }
}

}  // namespace

bool DetectEdges(LImageBuffer& target, const LImageBuffer& source, double distance) {
    const int width = source.GetWidth(), height = source.GetHeight(), bytes = BitsPerPixel(source.GetType()) / 8;
    // The largest reach that leaves a pixel with all its neighbours: 2 for a side of 5. For sides
    // below 3 it is 0, and no distance passes the check below.
    const int most = (std::min(width, height) - 1) / 2;
    LImageBuffer edges;  // the target may be the source
    if (!source.HasPixels() || (source.GetType() != PixelBGRA32 && source.GetType() != PixelBGR24) ||
        !(distance >= 1 && distance < most + 1) || !edges.Create(source.GetFormat()))
        return false;
    const int whole = static_cast<int>(distance);
    // Distance 1.5 mixes reach 1 and reach 2 with 128 parts of 256 each. At the largest reach the
    // fraction is dropped, because the next one wouldn't fit into the image.
    const int rest = whole < most ? static_cast<int>((distance - whole) * 256) : 0;
    const auto detect = [&](int y, int reach, uint8_t* row) {
        // Pixels at the edge are like the next one that has all its neighbours.
        const int middle = std::clamp(y, reach, height - 1 - reach);
        DetectRow(source.Row(middle - reach), source.Row(middle), source.Row(middle + reach), row, width * bytes,
                  reach * bytes);
        // Must follow DetectRow, which has just computed the two pixels that are copied outwards.
        for (int x = 0; x < reach; ++x) {
            std::memcpy(row + x * bytes, row + reach * bytes, static_cast<size_t>(bytes));
            std::memcpy(row + (width - 1 - x) * bytes, row + (width - 1 - reach) * bytes, static_cast<size_t>(bytes));
        }
    };
    ParallelRows(height, [&](int first, int last) {
        std::vector<uint8_t> wider(rest > 0 ? static_cast<size_t>(width * bytes) : 0);
        for (int y = first; y < last; ++y) {
            uint8_t* const row = edges.Row(y);
            detect(y, whole, row);
            if (rest > 0) {
                detect(y, whole + 1, wider.data());
                MixRow(wider.data(), rest, row, width * bytes);
            }
            // DetectRow treated alpha as a channel as well, so this has to come last.
            if (bytes == 4) CopyAlpha(source.Row(y), row, width);
        }
    });
    target = std::move(edges);
    return true;
}

LResult OilPaintImage(LTaskContext& task, LImageBuffer& image, int radius) {
    LImageBuffer source;
    if (!ToColors(image) || !source.CopyFrom(image)) return LResult::Failed;
    assert(!image.IsPremultiplied());
    const int width = image.GetWidth(), height = image.GetHeight(), reach = std::clamp(radius, 3, 21);

    // The brightness takes the place of alpha.
    ParallelRows(height, [&](int first, int last) {
        for (int y = first; y < last; ++y)
            for (uint32_t* pixel = source.Row<uint32_t>(y); pixel < source.Row<uint32_t>(y) + width; ++pixel) {
                const uint32_t red = *pixel >> 16 & 255, green = *pixel >> 8 & 255, blue = *pixel & 255;
                // The weights add up to 256, so the result stays within a byte and white gets
                // exactly 255.
                const uint32_t brightness = (red * 76 + green * 155 + blue * 25) >> 8;
                *pixel = *pixel >> 24 == 0 ? kUnseen : brightness << 24 | (*pixel & 0xFFFFFF);
            }
    });
    const LPlane from(source), to(image);
    return ForRows(task, height, [&](LRowBand& rows) {
        for (int y; rows.Next(y);) {
            PaintRow(from, std::max(0, y - reach), std::min(height - 1, y + reach), reach,
                     reinterpret_cast<uint32_t*>(to.Row(y)));
        }
    });
}
