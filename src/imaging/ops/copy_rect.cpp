/*
 * Copies or blends a rectangle between two images. WithParts clips it against both and hands parts
 * of equal size to the actual operation: a conversion for BlitImageRect, blending for
 * CopyImageRectAnyFormat. Blending unpacks short pieces of both rows to 32-bit pixels,
 * premultiplies them where needed, draws one over the other and packs the result back into the
 * target's type.
 */
#include "imaging/ops/copy_rect.h"

#include <algorithm>

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "imaging/convert/rows.h"
#include "imaging/core/alpha.h"

namespace {

// Sets the size of three buffers on the stack, 2 KB each.
constexpr int kPiece = 512;  // pixels

LRectangle WholeOf(const LImageBuffer& image) { return {0, 0, image.GetWidth(), image.GetHeight()}; }

// Calls copy(source part, target part) with parts of the same size, unless the rectangle is outside.
template <class Copy>
bool WithParts(const LImageBuffer& source, const LRectangle& area, LImageBuffer& target, LPoint at, Copy copy) {
    if (!source.HasPixels() || !target.HasPixels()) return false;
    // Clipping happens in the source first, then in the target, and the result is moved back. From
    // a source of 100 x 100, the area 10..110 placed at x = -20 is cut to 10..100, moved to
    // -20..70 and cut to 0..70, which is 30..100 in the source.
    const int dx = at.x - area.left, dy = at.y - area.top;
    const LRectangle to = area.Intersected(WholeOf(source)).Moved(dx, dy).Intersected(WholeOf(target));
    // Nothing to copy counts as success.
    if (to.IsEmpty()) return true;
    LImageBuffer targetPart = target.Part(to);
    return copy(source.Part(to.Moved(-dx, -dy)), targetPart);
}

// Both are premultiplied.
L_VECTORIZED void DrawOver(const uint32_t* source, uint32_t* target, int count) {
    for (int i = 0; i < count; ++i) {
        const uint32_t s = source[i], t = target[i], rest = 255 - (s >> 24);
        // The packed sum can't carry into the next channel, because a premultiplied channel is at
        // most its alpha and the target's share at most `rest`. Straight colours would break this.
        target[i] = s + (DivideBy255((t >> 24) * rest) << 24 | DivideBy255((t >> 16 & 255) * rest) << 16 |
                         DivideBy255((t >> 8 & 255) * rest) << 8 | DivideBy255((t & 255) * rest));
    }
}

// Restores pixels that nothing was drawn over, since faint colours change when they are converted twice. Adds up alpha.
void FinishStraight(const uint32_t* source, const uint32_t* before, uint32_t* target, int count) {
    for (int i = 0; i < count; ++i) {
        // Alpha 64 over 128 gives 192 here, where blending would give about 160.
        const uint32_t alpha = std::min((source[i] >> 24) + (before[i] >> 24), 255u);
        // A premultiplied source pixel of 0 adds nothing, so the target's old value returns bit
        // for bit.
        target[i] = source[i] ? (target[i] & 0xFFFFFF) | alpha << 24 : before[i];
    }
}

}  // namespace

bool BlitImageRect(const LImageBuffer& source, const LRectangle& area, LImageBuffer& target, LPoint at) {
    return WithParts(source, area, target, at,
                     [](const LImageBuffer& from, LImageBuffer& to) { return to.ConvertFrom(from); });
}

bool CopyImageRectAnyFormat(const LImageBuffer& source, const LRectangle& area, LImageBuffer& target, LPoint at) {
    return WithParts(source, area, target, at, [](const LImageBuffer& from, LImageBuffer& to) {
        if (!IsPackedRgb(from.GetType()) || !IsPackedRgb(to.GetType())) return false;
        const int fromBytes = BitsPerPixel(from.GetType()) / 8, toBytes = BitsPerPixel(to.GetType()) / 8;
        // Types without alpha have nothing to multiply and skip these steps.
        const bool fromStraight = HasAlpha(from.GetType()) && !from.IsPremultiplied();
        const bool toStraight = HasAlpha(to.GetType()) && !to.IsPremultiplied();
        ParallelRows(to.GetHeight(), [&](int first, int last) {
            // Declared inside the function for a band, so that threads don't share the buffers.
            uint32_t over[kPiece], under[kPiece], before[kPiece];
            for (int y = first; y < last; ++y)
                for (int x = 0; x < to.GetWidth(); x += kPiece) {
                    const int count = std::min(kPiece, to.GetWidth() - x);
                    UnpackRow(from.GetType(), from.Row(y) + x * fromBytes, over, count);
                    UnpackRow(to.GetType(), to.Row(y) + x * toBytes, under, count);
                    if (fromStraight) PremultiplyRow(over, count);
                    if (toStraight) {
                        // Must happen before premultiplying, as FinishStraight needs the original
                        // pixels.
                        std::copy_n(under, count, before);
                        PremultiplyRow(under, count);
                    }
                    DrawOver(over, under, count);
                    if (toStraight) {
                        // Has to come before FinishStraight, which replaces the blended alpha that
                        // belongs to these colours with the sum.
                        UnpremultiplyRow(under, count);
                        FinishStraight(over, before, under, count);
                    }
                    PackRow(to.GetType(), under, to.Row(y) + x * toBytes, count);
                }
        });
        return true;
    });
}
