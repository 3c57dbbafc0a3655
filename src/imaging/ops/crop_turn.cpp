/*
 * Rotates an image by quarter turns and copies a rectangle of the result, plane by plane, without
 * moving the source's pixels first. Turn describes a rotated plane merely by a first pixel and two
 * steps, and CopyPart walks along these steps. CropTurnImage checks the input, creates the target
 * if it has no pixels, and finds the part of each plane that both images have.
 */
#include "imaging/ops/crop_turn.h"

#include <cstring>

#include "corelib/threads/parallel.h"
#include "imaging/core/plane.h"
#include "imaging/ops/premultiplied.h"

namespace {

constexpr int kBlock = 16;  // pixels in the side of a block, whose rows stay in the cache while columns are read

// A rotated plane: its first pixel, and the distances to the next pixel and row.
struct Turned {
    const uint8_t* origin;
    ptrdiff_t stepX, stepY;
    int width, height;
};

// Angles are clockwise. For 90, the result starts at the source's lower left pixel: a step to the
// right goes up one source row, and a step down goes one pixel to the right.
Turned Turn(const LPlane& plane, int bytes, int angle) {
    // Relies on the order in which LPlane declares its members.
    const auto [width, height, stride, top] = plane;
    const ptrdiff_t right = (width - 1) * bytes, down = (height - 1) * stride;
    switch (angle) {
        case 90: return {top + down, -stride, bytes, height, width};
        case 180: return {top + right + down, -bytes, -stride, width, height};
        case 270: return {top + right, stride, -bytes, height, width};
        default: return {top, bytes, stride, width, height};
    }
}

// Copies a part of the rotated plane.
template <int bytes>
void CopyPart(const Turned& from, const LRectangle& part, uint8_t* to, ptrdiff_t toStride) {
    const uint8_t* const start = from.origin + part.left * from.stepX + part.top * from.stepY;
    const int width = part.Width();
    ParallelRows(part.Height(), [&](int first, int last) {
        // Neighbours in the result are neighbours in memory, so whole rows can be copied at once.
        if (from.stepX == bytes) {
            for (int y = first; y < last; ++y)
                std::memcpy(to + y * toStride, start + y * from.stepY, static_cast<size_t>(width) * bytes);
            return;
        }
        for (int top = first; top < last; top += kBlock)
            for (int left = 0; left < width; left += kBlock)
                for (int y = top; y < std::min(top + kBlock, last); ++y) {
                    uint8_t* const row = to + y * toStride;
                    for (int x = left; x < std::min(left + kBlock, width); ++x)
                        std::memcpy(row + x * bytes, start + x * from.stepX + y * from.stepY, bytes);
                }
    });
}

int PixelBytes(LPixelType type, int plane) {
    // The second plane holds pairs of chroma bytes, which must move together.
    if (type == PixelNV12) return plane + 1;
    return IsPackedRgb(type) ? BitsPerPixel(type) / 8 : IsPlanarYuv(type) ? 1 : 0;
}

}  // namespace

LResult CropTurnImage(LImageBuffer& to, const LImageBuffer& from, const LRectangle& area, int angle) {
    // A size of 0 bytes marks types that can't be rotated here.
    if (!from.HasPixels() || PixelBytes(from.GetType(), 0) == 0 || angle % 90 != 0 || angle < 0 || angle > 270)
        return LResult::Failed;
    // A new target gets the size of the area. One that has pixels keeps its size, and the area
    // then only gives the position.
    if (!to.HasPixels()) {
        LImageFormat format = from.GetFormat();
        format.SetSize({area.Width(), area.Height()});
        if (format.GetType() == PixelNV12) format.AlignStrides(4);
        if (!to.Create(format)) return LResult::Failed;
    }
    // Bytes are copied as they are, so the types must match.
    if (to.GetType() != from.GetType()) return LResult::Failed;

    const bool sideways = angle % 180 != 0;
    // The area is measured in the rotated image, so its bounds are swapped for 90 and 270.
    const LRectangle whole = {0, 0, sideways ? from.GetHeight() : from.GetWidth(),
                              sideways ? from.GetWidth() : from.GetHeight()};
    const LRectangle wanted = {area.left, area.top, area.left + to.GetWidth(), area.top + to.GetHeight()};
    // Pixels outside of the source are never copied and would keep old content. If there are none,
    // erasing is needless because everything is overwritten.
    if (whole.Intersected(wanted) != wanted) to.Erase();
    for (int plane = 0; plane < to.GetFormat().PlaneCount(); ++plane) {
        const int bytes = PixelBytes(to.GetType(), plane), shift = plane > 0 ? 1 : 0;
        const LPlane target(to, plane);
        const Turned turned = Turn(LPlane(from, plane), bytes, angle);
        // Later planes have half the resolution, so a left of 10 becomes 5 there.
        const int left = area.left >> shift, top = area.top >> shift;
        const LRectangle part = LRectangle{0, 0, turned.width, turned.height}.Intersected(
            {left, top, left + target.width, top + target.height});
        if (part.IsEmpty()) continue;
        // If the area starts outside, the copy starts further inside the target: with left = -4
        // the part begins at 0, which is column 4.
        uint8_t* const corner = target.Row(part.top - top) + (part.left - left) * bytes;
        // A size known at compile time lets the memcpy for single pixels become a plain move.
        const auto copy = bytes == 1 ? CopyPart<1> : bytes == 2 ? CopyPart<2> : bytes == 3 ? CopyPart<3> : CopyPart<4>;
        copy(turned, part, corner, target.stride);
    }
    // The colours were copied unchanged, so the target must take over how they relate to alpha.
    AdoptAlpha(to, from.IsPremultiplied() ? LAlpha::Premultiplied : LAlpha::Straight);
    return LResult::Done;
}
