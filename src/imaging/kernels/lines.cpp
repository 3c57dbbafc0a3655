/*
 * Runs a line filter over an image in two passes: FilterRows reads the source and writes the
 * target, then FilterColumns changes the target in place. The filter expects neighbouring lines
 * side by side in memory. Columns already lie like this, while rows are first turned into a strip
 * and turned back afterwards. ForRows hands out strips instead of rows here, and each call of the
 * work function copies the filter, so that its memory isn't shared. FilterAlphaLines takes the
 * same path with a separate image of one byte per pixel.
 */
#include "imaging/kernels/lines.h"

#include <algorithm>
#include <cassert>
#include <cstring>
#include <type_traits>
#include <vector>

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "imaging/core/plane.h"
#include "imaging/kernels/rows.h"
#include "imaging/ops/premultiplied.h"

namespace {

// Copies a square of pixels and turns its rows into columns.
template <class Pixel>
void Turn(uint8_t* to, ptrdiff_t toStride, const uint8_t* from, ptrdiff_t fromStride) {
    typedef Pixel Row __attribute__((vector_size(16)));
    // Squares have 4 pixels of 4 bytes on a side, or 16 of one byte.
    constexpr int kSize = sizeof(Row) / sizeof(Pixel);
    Row rows[kSize], mixed[kSize], left, right;
    for (int i = 0; i < kSize; ++i) {
        std::memcpy(&rows[i], from + i * fromStride, sizeof(Row));
        // The masks interleave the halves of two rows. For 4 pixels, `left` is 0, 4, 1, 5 and
        // `right` is 2, 6, 3, 7, where indices from 4 on mean the second row.
        left[i] = static_cast<Pixel>(i / 2 + i % 2 * kSize);
        right[i] = static_cast<Pixel>(left[i] + kSize / 2);
    }
    // Each round interleaves the first half of the rows with the second half. After log2(kSize)
    // rounds, 2 or 4, rows and columns have changed places.
    for (int times = 1; times < kSize; times *= 2) {
        for (int i = 0; i < kSize / 2; ++i) {
            mixed[2 * i] = ShuffleVector(rows[i], rows[i + kSize / 2], left);
            mixed[2 * i + 1] = ShuffleVector(rows[i], rows[i + kSize / 2], right);
        }
        // Each round reads all rows, so its results go to `mixed` first.
        std::copy(mixed, mixed + kSize, rows);
    }
    for (int i = 0; i < kSize; ++i) std::memcpy(to + i * toStride, &rows[i], sizeof(Row));
}

enum class Copy { ToStrip, ToRows };

// Copies pixels between rows and a strip, in which the rows lie side by side.
template <int bytes, Copy direction>
void CopyRows(uint8_t* strip, uint8_t* rows, ptrdiff_t stride, int count, int width) {
    const auto forPixels = [&](int firstRow, int firstX, int step, auto copy) {
        for (int row = firstRow; row + step <= count; row += step)
            for (int x = firstX; x + step <= width; x += step) {
                // In the strip, x selects the step of kLineBytes and the row selects the place
                // within it, so the channels of a row become separate lines.
                uint8_t* const inStrip = strip + x * kLineBytes + row * bytes;
                uint8_t* const inRow = rows + row * stride + x * bytes;
                if constexpr (direction == Copy::ToStrip)
                    copy(inStrip, kLineBytes, inRow, stride);
                else
                    copy(inRow, stride, inStrip, kLineBytes);
            }
    };
    int turnedRows = 0, turnedWidth = 0;
    // Pixels of 3 bytes don't fill a vector evenly, so they are all copied one by one below.
    if constexpr (bytes != 3) {
        constexpr int kSize = 16 / bytes;
        forPixels(0, 0, kSize, Turn<std::conditional_t<bytes == 4, uint32_t, uint8_t>>);
        turnedRows = count / kSize * kSize;
        turnedWidth = width / kSize * kSize;
    }
    const auto copyPixel = [](uint8_t* to, ptrdiff_t, const uint8_t* from, ptrdiff_t) { std::memcpy(to, from, bytes); };
    // The right edge of all rows, then the remaining rows in full width. With 16 rows of 10 pixels
    // of 4 bytes, squares cover 8 pixels and this copies the last 2. The corner that both calls
    // share is just copied twice.
    forPixels(0, turnedWidth, 1, copyPixel);
    forPixels(turnedRows, 0, 1, copyPixel);
}

bool AreEven(const LPlane& plane, int firstRow, int count, int bytes) {
    for (int y = firstRow; y < firstRow + count; ++y) {
        const uint8_t* const row = plane.Row(y);
        // Comparing the row with itself, shifted by one pixel, shows whether each pixel equals the
        // next. Rows may differ from each other, and a width of 1 compares nothing and counts as
        // even.
        if (std::memcmp(row, row + bytes, static_cast<size_t>(plane.width - 1) * bytes) != 0) return false;
    }
    return true;
}

template <int bytes>
LResult FilterRows(LTaskContext& task, const LPlane& target, const LPlane& source, const LLineFilter& filter,
                   bool evenLinesStay) {
    // 16, 21 or 64 rows. With 3 bytes, the last byte of each step belongs to no row; it is
    // filtered too, but never copied back.
    constexpr int kRows = kLineBytes / bytes;
    const auto work = [&](LRowBand& strips) {
        std::vector<uint8_t> strip(static_cast<size_t>(source.width) * kLineBytes);
        const LLineFilter own = filter;
        for (int i; strips.Next(i);) {
            const int y = i * kRows, count = std::min(kRows, source.height - y);
            // Skipping is only possible if the filter works in place. Otherwise the target would
            // lack these pixels, for example when the colours come from a premultiplied copy.
            if (evenLinesStay && target.top == source.top && AreEven(source, y, count, bytes)) continue;
            CopyRows<bytes, Copy::ToStrip>(strip.data(), source.Row(y), source.stride, count, source.width);
            own(strip.data(), kLineBytes, source.width);
            CopyRows<bytes, Copy::ToRows>(strip.data(), target.Row(y), target.stride, count, source.width);
        }
    };
    return ForRows(task, (source.height + kRows - 1) / kRows, work, 1);
}

LResult FilterColumns(LTaskContext& task, const LPlane& plane, int pixelBytes, const LLineFilter& filter) {
    // Each byte column is a line of its own, so strips may begin in the middle of a pixel.
    const int columns = plane.width * pixelBytes;
    const auto work = [&](LRowBand& strips) {
        const LLineFilter own = filter;
        for (int i; strips.Next(i);) {
            uint8_t* const start = plane.top + i * kLineBytes;
            const int count = std::min(kLineBytes, columns - i * kLineBytes);
            if (count == kLineBytes) {
                own(start, plane.stride, plane.height);
                continue;
            }
            // The filter always changes kLineBytes bytes in each step, which would reach past the
            // end of the row here. 100 pixels of 3 bytes make 300 columns, so the fifth strip has
            // only 44 and goes through a buffer.
            std::vector<uint8_t> strip(static_cast<size_t>(plane.height) * kLineBytes);
            for (int y = 0; y < plane.height; ++y) std::memcpy(&strip[y * kLineBytes], start + y * plane.stride, count);
            own(strip.data(), kLineBytes, plane.height);
            for (int y = 0; y < plane.height; ++y) std::memcpy(start + y * plane.stride, &strip[y * kLineBytes], count);
        }
    };
    return ForRows(task, (columns + kLineBytes - 1) / kLineBytes, work, 1);
}

}  // namespace

LResult FilterLines(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source, const LLineFilter& filter,
                    bool evenLinesStay) {
    assert(target.HasPixels() && target.GetSize() == source.GetSize() && target.GetType() == source.GetType());
    LImageBuffer copy;
    // `copy` may hold the pixels that `colors` points to, so it has to live until the rows are
    // filtered.
    const LImageBuffer* const colors = WithPremultipliedColors(source, copy);
    if (!colors) return LResult::NoMemory;
    const int bytes = BitsPerPixel(source.GetType()) / 8;
    const auto filterRows = bytes == 4 ? FilterRows<4> : bytes == 3 ? FilterRows<3> : FilterRows<1>;
    // Each pass reports half of the progress.
    LRangeTaskContext first(task, 0, 0.5), second(task, 0.5, 0.5);
    const LPlane plane(target);
    const LResult result = filterRows(first, plane, LPlane(*colors), filter, evenLinesStay);
    // The columns need the finished rows of the whole image, so they start only after a complete
    // first pass.
    return result == LResult::Done ? FilterColumns(second, plane, bytes, filter) : result;
}

LResult FilterAlphaLines(LTaskContext& task, LImageBuffer& image, const LLineFilter& filter) {
    assert(image.GetType() == PixelBGRA32 && !image.IsPremultiplied());
    LImageBuffer alpha(PixelIndex8, image.GetWidth(), image.GetHeight());
    if (!alpha.HasPixels()) return LResult::NoMemory;
    const auto forPixels = [&](auto action) {
        ParallelRows(image.GetHeight(), [&](int first, int last) {
            for (int y = first; y < last; ++y) {
                uint8_t *const pixels = image.Row(y), *const values = alpha.Row(y);
                // Alpha is the last of the 4 bytes of a BGRA32 pixel. The same loop serves both
                // directions; the action's reference parameter decides which side is written.
                for (int x = 0, width = image.GetWidth(); x < width; ++x) action(pixels[4 * x + 3], values[x]);
            }
        });
    };
    forPixels([](uint8_t value, uint8_t& copy) { copy = value; });
    const LResult result = FilterLines(task, alpha, alpha, filter);
    forPixels([](uint8_t& value, uint8_t filtered) { value = filtered; });
    return result;
}
