// Converts YUV to the packed types on processors with AVX2, since every video frame needs that.
#pragma once

#include "imaging/convert/yuv.h"

// Converts the first pixels, with the same results as YuvToPacked, which converts the rest. Returns their number, which
// is 0 on other processors.
int WideYuvToPacked(const LYuvMatrix& matrix, const uint8_t* luma, const uint8_t* cb, const uint8_t* cr,
                    LPixelType type, uint8_t* row, int count);
