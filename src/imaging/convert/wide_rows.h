// YUV to the packed types for processors with AVX2: every frame of a video takes this way before it is seen.
#pragma once

#include "imaging/convert/yuv.h"

// Does as many pixels as fit its steps, with the very results of YuvToPacked, which does the rest. Returns how many;
// 0 on other processors.
int WideYuvToPacked(const LYuvMatrix& matrix, const uint8_t* luma, const uint8_t* cb, const uint8_t* cr,
                    LPixelType type, uint8_t* row, int count);
