/*
 * Picks the matrix by pixel count and range: exactly 1280 x 720 already uses BT.709, and YUVJ420P
 * gets full range.
 */
#include "imaging/convert/yuv.h"

bool UsesBt709(LSize size) { return int64_t{size.width} * size.height >= 1280 * 720; }

const LYuvMatrix& YuvMatrixOf(const LImageFormat& format) {
    if (format.GetType() == PixelYUVJ420P) return UsesBt709(format.GetSize()) ? kFullBt709 : kFullBt601;
    return UsesBt709(format.GetSize()) ? kBt709 : kBt601;
}
