/*
 * Mirrors images plane by plane, in parallel over bands of rows. A vertical mirror swaps rows
 * between the upper and lower half, a horizontal one reverses the pixels within each row. The
 * copying function checks type and mode, copies the pixels, and has the in-place function work on
 * the copy.
 */
#include "imaging/ops/mirror.h"

#include <algorithm>

#include "corelib/threads/parallel.h"

namespace {

// An array of bytes has no padding, so a pointer to it advances by exactly one pixel, even with 3
// bytes.
template <int bytes>
struct PixelBytes {
    uint8_t values[bytes];
};

template <int bytes>
void ReverseRow(uint8_t* row, int width) {
    auto* const pixels = reinterpret_cast<PixelBytes<bytes>*>(row);
    std::reverse(pixels, pixels + width);
}

bool IsMirrorType(LPixelType type) { return IsPackedRgb(type) || IsPlanarYuv(type); }

}  // namespace

LResult MirrorInPlaceByMode(LMirror mode, LImageBuffer& image) {
    if (!image.HasPixels() || !IsMirrorType(image.GetType())) return LResult::Failed;
    const int bits = BitsPerPixel(image.GetType());
    const auto reverse = bits == 32   ? ReverseRow<4>
                         : bits == 24 ? ReverseRow<3>
                         : bits == 16 ? ReverseRow<2>
                                      : ReverseRow<1>;
    for (int plane = 0; plane < image.GetFormat().PlaneCount(); ++plane) {
        const int height = image.GetFormat().PlaneHeight(plane);
        const auto bytes = image.GetFormat().PlaneRowBytes(plane);
        const int width = plane > 0 ? static_cast<int>(bytes) : image.GetWidth();
        // Each swap settles two rows: of 5 rows, 0 swaps with 4 and 1 with 3, while row 2 stays.
        // No row belongs to two swaps, so bands don't disturb each other.
        if (mode == LMirror::Vertical || mode == LMirror::Both)
            ParallelRows(height / 2, [&](int first, int last) {
                for (int y = first; y < last; ++y)
                    std::swap_ranges(image.Row(y, plane), image.Row(y, plane) + bytes,
                                     image.Row(height - 1 - y, plane));
            });
        if (mode == LMirror::Horizontal || mode == LMirror::Both)
            ParallelRows(height, [&](int first, int last) {
                for (int y = first; y < last; ++y) reverse(image.Row(y, plane), width);
            });
    }
    return LResult::Done;
}

LResult ConvertImagePixels(LMirror mode, LImageBuffer& to, const LImageBuffer& from) {
    const bool onlyVertical = IsPlanarYuv(from.GetType());
    // The copy comes last in the condition, so a refused type or mode leaves the target as it was.
    if (!IsMirrorType(from.GetType()) || (onlyVertical && mode == LMirror::Horizontal) || !to.CopyPixels(from))
        return LResult::Failed;
    if (!onlyVertical || mode != LMirror::Both) return MirrorInPlaceByMode(mode, to);
    (void)MirrorInPlaceByMode(LMirror::Vertical, to);
    return LResult::Failed;
}
