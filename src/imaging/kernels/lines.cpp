#include "imaging/kernels/lines.h"

#include <algorithm>
#include <cassert>
#include <cstring>
#include <vector>

#include "imaging/core/plane.h"
#include "imaging/kernels/rows.h"
#include "imaging/ops/premultiplied.h"

namespace {

// A plane as lines, which are its rows or its columns.
struct Way {
    uint8_t* start;
    int lines, length;
    ptrdiff_t toNextLine, along;
};

Way RowsOf(const LPlane& plane, int pixel, int firstByte) {
    return {plane.top + firstByte, plane.height, plane.width, plane.stride, pixel};
}

Way ColumnsOf(const LPlane& plane, int pixel, int firstByte) {
    return {plane.top + firstByte, plane.width, plane.height, pixel, plane.stride};
}

// Calls `copy(strip, plane, bytes)` for all pixels of neighbouring lines. If there aren't enough of them, the last one
// is repeated, so that the compiler knows their number.
template <int bytes, class Copy>
void ForStrip(Way way, int firstLine, uint8_t* strip, Copy copy) {
    constexpr int kBeside = kLineBytes / bytes;
    if (way.toNextLine == bytes && firstLine + kBeside <= way.lines) {  // neighbouring columns already lie side by side
        for (int i = 0; i < way.length; ++i, strip += kLineBytes)
            copy(strip, way.start + firstLine * bytes + i * way.along,
                 std::integral_constant<size_t, kBeside * bytes>());
        return;
    }
    uint8_t* starts[kBeside];
    for (int line = 0; line < kBeside; ++line)
        starts[line] = way.start + std::min(firstLine + line, way.lines - 1) * way.toNextLine;
    for (int i = 0; i < way.length; ++i, strip += kLineBytes)
        for (int line = 0; line < kBeside; ++line)
            copy(strip + line * bytes, starts[line] + i * way.along, std::integral_constant<size_t, bytes>());
}

template <int bytes>
LResult FilterAlong(LTaskContext& task, const Way& to, const Way& from, const LLineFilter& filter) {
    constexpr int kBeside = kLineBytes / bytes;
    const auto work = [&](LRowBand& strips) {
        std::vector<uint8_t> strip(static_cast<size_t>(from.length) * kLineBytes);
        const LLineFilter own = filter;
        for (int i; strips.Next(i);) {
            ForStrip<bytes>(from, i * kBeside, strip.data(), [](uint8_t* values, const uint8_t* pixels, auto count) {
                std::memcpy(values, pixels, count);
            });
            own(strip.data(), from.length);
            ForStrip<bytes>(to, i * kBeside, strip.data(), [](const uint8_t* values, uint8_t* pixels, auto count) {
                std::memcpy(pixels, values, count);
            });
        }
    };
    return ForRows(task, (from.lines + kBeside - 1) / kBeside, work, 1);
}

template <int bytes>
LResult FilterBothWays(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source, int firstByte,
                       const LLineFilter& filter) {
    const int pixel = BitsPerPixel(source.GetType()) / 8;
    const LPlane to(target), from(source);
    LRangeTaskContext first(task, 0, 0.5), second(task, 0.5, 0.5);
    const LResult result =
        FilterAlong<bytes>(first, RowsOf(to, pixel, firstByte), RowsOf(from, pixel, firstByte), filter);
    if (result != LResult::Done) return result;
    const Way columns = ColumnsOf(to, pixel, firstByte);
    return FilterAlong<bytes>(second, columns, columns, filter);
}

}  // namespace

LResult FilterLines(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source, const LLineFilter& filter) {
    assert(target.HasPixels() && target.GetSize() == source.GetSize() && target.GetType() == source.GetType());
    LImageBuffer copy;
    const LImageBuffer* const colors = WithPremultipliedColors(source, copy);
    if (!colors) return LResult::NoMemory;
    const int bytes = BitsPerPixel(source.GetType()) / 8;
    const auto run = bytes == 4 ? FilterBothWays<4> : bytes == 3 ? FilterBothWays<3> : FilterBothWays<1>;
    const LResult result = run(task, target, *colors, 0, filter);
    AdoptOvershotAlpha(target);
    return result;
}

LResult FilterRows(LTaskContext& task, LImageBuffer& image, const LLineFilter& filter) {
    const int bytes = BitsPerPixel(image.GetType()) / 8;
    const Way rows = RowsOf(LPlane(image), bytes, 0);
    const auto run = bytes == 4 ? FilterAlong<4> : bytes == 3 ? FilterAlong<3> : FilterAlong<1>;
    return run(task, rows, rows, filter);
}

LResult FilterAlphaLines(LTaskContext& task, LImageBuffer& image, const LLineFilter& filter) {
    assert(image.GetType() == PixelBGRA32 && !image.IsPremultiplied());
    return FilterBothWays<1>(task, image, image, 3, filter);
}
