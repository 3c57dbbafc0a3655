#include "imaging/ops/shrink_yuv.h"

#include <vector>

#include "corelib/threads/parallel.h"
#include "imaging/convert/rows.h"
#include "imaging/ops/resample.h"

bool ShrinkYuvToBgra(const LImageBuffer& source, LImageBuffer& target, LSize size) {
    target.Clear();
    if (!source.HasPixels() || !IsPlanarYuv(source.GetType())) return false;
    LPlainTaskContext task;
    LImageBuffer scaled[3];
    std::vector<LPlane> planes;
    for (int i = 0; i < 3; ++i) {
        planes.emplace_back(source, i);
        if (planes[i].width == size.width && planes[i].height == size.height) continue;
        if (!scaled[i].Create(PixelIndex8, size.width, size.height) ||
            ResamplePlane(task, LPlane(scaled[i]), planes[i], 1) != LResult::Done)
            return false;
        planes[i] = LPlane(scaled[i]);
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
