/*
 * Scales images by picking the nearest pixels or by smooth resampling. The functions that take a
 * size create a new image, fill it and move it to the target, while ScaleImage writes into the
 * pixels the target already has. Smooth scaling prepares the source for the resampler, which knows
 * only planes of byte channels: it widens 16-bit pixels, premultiplies transparent ones, and
 * converts the result back.
 */
#include "imaging/ops/scale.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "corelib/threads/parallel.h"
#include "imaging/ops/premultiplied.h"
#include "imaging/ops/resample.h"

namespace {

// Both sides use the smaller of the two scales, so neither exceeds the box. `rounding` is added
// before the fraction is cut off: 400 x 250 within 100 x 100 gives 62.5 for the height, which
// becomes 63 with 0.5 and 62 with 0.
LSize FittedSize(LSize source, LSize box, double rounding) {
    if (source.width <= 0 || source.height <= 0) return {};
    const double scale =
        std::min(static_cast<double>(box.width) / source.width, static_cast<double>(box.height) / source.height);
    LSize size = {static_cast<int>(source.width * scale + rounding),
                  static_cast<int>(source.height * scale + rounding)};
    // Both lines can apply: if 100 x 50 shrinks to 0 x 0, the first one makes it 1 x 0 and the
    // second one 2 x 1.
    if (size.width == 0) size = {1, source.height / source.width};
    if (size.height == 0) size = {source.width / source.height, 1};
    return size;
}

template <int bytes>
void CopyNearest(LImageBuffer& target, const LImageBuffer& source) {
    // Takes the source pixel under the middle of each target pixel. From 4 to 2 pixels this picks
    // 1 and 3; from 2 to 4 it picks 0, 0, 1, 1. The result stays below `from`, as the middle lies
    // before the end.
    const auto positions = [](int from, int to) {
        std::vector<int> result(to);
        for (int i = 0; i < to; ++i) result[i] = static_cast<int>((i + 0.5) * from / to);
        return result;
    };
    const std::vector<int> columns = positions(source.GetWidth(), target.GetWidth());
    const std::vector<int> rows = positions(source.GetHeight(), target.GetHeight());
    ParallelRows(target.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            const uint8_t* const from = source.Row(rows[y]);
            uint8_t* const to = target.Row(y);
            for (int x = 0; x < target.GetWidth(); ++x) std::memcpy(to + x * bytes, from + columns[x] * bytes, bytes);
        }
    });
}

bool ScaleNearest(LImageBuffer& target, const LImageBuffer& source) {
    // Types other than packed RGB become 0 here, so that they reach the default case even if their
    // pixels have 16, 24 or 32 bits.
    switch (IsPackedRgb(source.GetType()) ? BitsPerPixel(source.GetType()) : 0) {
        case 16: CopyNearest<2>(target, source); return true;
        case 24: CopyNearest<3>(target, source); return true;
        case 32: CopyNearest<4>(target, source); return true;
        default: return false;
    }
}

LResult ScaleSmoothly(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source) {
    const LPixelType type = source.GetType();
    if (!source.HasPixels() || target.GetType() != type || !(IsPackedRgb(type) || IsPlanarYuv(type)))
        return LResult::Failed;
    if (!target.HasPixels() && !target.Create(target.GetFormat())) return LResult::NoMemory;
    if (target.GetSize() == source.GetSize() && target.GetFormat().IsBottomUp() == source.GetFormat().IsBottomUp())
        return target.CopyPixels(source) ? LResult::Done : LResult::Failed;

    // Channels of these pixels don't fill whole bytes, so they can't be weighted bytewise. The
    // call below repeats this function just once, because its images have 32 bits.
    if (BitsPerPixel(type) == 16) {
        LImageBuffer wideSource(PixelBGRA32, source.GetWidth(), source.GetHeight());
        LImageBuffer wideTarget(PixelBGRA32, target.GetWidth(), target.GetHeight());
        if (!wideSource.ConvertFrom(source)) return LResult::NoMemory;
        const LResult result = ScaleSmoothly(task, wideTarget, wideSource);
        return result == LResult::Done && !target.ConvertFrom(wideTarget) ? LResult::Failed : result;
    }
    LImageBuffer copy;
    // Opaque colours are the same in both forms, so they need neither a copy nor a conversion
    // afterwards.
    const bool opaque = IsOpaque(source);
    const LImageBuffer* const from = opaque ? &source : WithPremultipliedColors(source, copy);
    if (!from) return LResult::NoMemory;
    const int channels = IsPlanarYuv(type) ? 1 : BitsPerPixel(type) / 8;
    // Each plane is scaled from its own size to its own size, which also suits colour planes
    // smaller than the first one.
    for (int plane = 0; plane < target.GetFormat().PlaneCount(); ++plane) {
        const LResult result = ResamplePlane(task, LPlane(target, plane), LPlane(*from, plane), channels);
        // Part of the target may be written by now. ScaleInto drops such an image, but a caller of
        // ScaleImage keeps it.
        if (result != LResult::Done) return result;
    }
    // Until here the target holds premultiplied colours, whatever its format says. Bicubic weights
    // may also have pushed colours above alpha.
    if (!opaque) AdoptOvershotAlpha(target);
    return LResult::Done;
}

LResult ScaleInto(LTaskContext& task, const LImageBuffer& source, LImageBuffer& target, LSize size, LScaleMode mode) {
    LImageFormat format = source.GetFormat();
    format.SetSize(size);
    LImageBuffer scaled(format);  // the target may be the source
    LResult result = LResult::Failed;
    if (scaled.HasPixels() && mode == LScaleMode::Smooth)
        result = ScaleSmoothly(task, scaled, source);
    else if (scaled.HasPixels() && ScaleNearest(scaled, source))
        result = LResult::Done;
    // Moving the cleared image also removes what the target held before, so no old picture passes
    // for the result.
    if (result != LResult::Done) scaled.Clear();
    target = std::move(scaled);
    return result;
}

}  // namespace

bool ScaleImage(LImageBuffer& target, const LImageBuffer& source) {
    LPlainTaskContext task;
    return ScaleSmoothly(task, target, source) == LResult::Done;
}

bool ScaleTo(const LImageBuffer& source, LImageBuffer& target, LSize size, bool keepAspect, LScaleMode mode) {
    LPlainTaskContext task;
    if (keepAspect) size = FittedSize(source.GetSize(), size, 0.5);
    return ScaleInto(task, source, target, size, mode) == LResult::Done;
}

bool ScaleImageRect(const LImageBuffer& source, const LRectangle& area, LImageBuffer& target, LSize size,
                    bool keepAspect, LScaleMode mode) {
    LPlainTaskContext task;
    return ScaleImageRectWithTask(task, source, area, target, size, keepAspect, mode) == LResult::Done;
}

LResult ScaleImageRectWithTask(LTaskContext& task, const LImageBuffer& source, const LRectangle& area,
                               LImageBuffer& target, LSize size, bool keepAspect, LScaleMode mode) {
    if (keepAspect) size = FittedSize({area.Width(), area.Height()}, size, 0);
    // Clipping comes before Part, so that it gets a rectangle within the source.
    const LRectangle inside = area.Intersected({0, 0, source.GetWidth(), source.GetHeight()});
    return ScaleInto(task, source.Part(inside), target, size, mode);
}
