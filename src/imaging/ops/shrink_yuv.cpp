/*
 * Brings the three planes of a YUV image to the target size one by one, and converts them to BGRA
 * only at the end. Planes much larger than the target are halved repeatedly by plain averages
 * before the weighted resampling. An empty buffer is the sign of failure that the helpers pass up
 * to the caller.
 */
#include "imaging/ops/shrink_yuv.h"

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "imaging/convert/rows.h"
#include "imaging/ops/resample.h"

namespace {

L_VECTORIZED void AverageRows(const uint8_t* __restrict upper, const uint8_t* __restrict lower, uint8_t* __restrict to,
                              int count) {
    for (int x = 0; x < count; ++x) {
        // Adding 2 rounds to the nearest: samples 1, 2, 2, 2 give 9 >> 2 = 2.
        to[x] = static_cast<uint8_t>((upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1] + 2) >> 2);
    }
}

// Replaces blocks of 2 x 2 samples by their average. An odd row or column at the end is left out.
LImageBuffer Halved(const LPlane& from) {
    LImageBuffer half(PixelIndex8, from.width / 2, from.height / 2);
    if (!half.HasPixels()) return half;
    ParallelRows(half.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            AverageRows(from.Row(2 * y), from.Row(2 * y + 1), half.Row(y), half.GetWidth());
        }
    });
    return half;
}

// Averages large planes first, which is much faster than the weights of ResamplePlane, and then shrinks them to a half
// or a bit less.
LImageBuffer Shrunk(const LPlane& from, LSize size) {
    // Halving repeats while both sides allow it: for a target of 240 x 135, a plane of 1920 x 1080
    // becomes 960 x 540, then 480 x 270, and is resampled from there.
    if (from.width >= 4 * size.width - 3 && from.height >= 4 * size.height - 3) {
        const LImageBuffer half = Halved(from);
        return half.HasPixels() ? Shrunk(LPlane(half), size) : LImageBuffer();
    }
    LPlainTaskContext task;
    LImageBuffer to(PixelIndex8, size.width, size.height);
    if (to.HasPixels() && ResamplePlane(task, LPlane(to), from, 1) != LResult::Done) to.Clear();
    return to;
}

}  // namespace

bool ShrinkYuvToBgra(const LImageBuffer& source, LImageBuffer& target, LSize size) {
    target.Clear();
    if (!source.HasPixels() || !IsPlanarYuv(source.GetType())) return false;
    LImageBuffer shrunk[3];
    LPlane planes[] = {LPlane(source, 0), LPlane(source, 1), LPlane(source, 2)};
    for (int i = 0; i < 3; ++i) {
        // At half size, the colour planes of a 4:2:0 image can fit already, and are then read
        // straight from the source.
        if (planes[i].width == size.width && planes[i].height == size.height) continue;
        shrunk[i] = Shrunk(planes[i], size);
        if (!shrunk[i].HasPixels()) return false;
        // The plane only refers to the pixels, so `shrunk` has to live until the conversion ends.
        planes[i] = LPlane(shrunk[i]);
    }
    if (!target.Create(PixelBGRA32, size.width, size.height)) return false;
    const LYuvMatrix& matrix = YuvMatrixOf(source.GetFormat());
    ParallelRows(size.height, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            FullYuvToWords(matrix, planes[0].Row(y), planes[1].Row(y), planes[2].Row(y), target.Row<uint32_t>(y),
                           size.width);
        }
    });
    return true;
}
