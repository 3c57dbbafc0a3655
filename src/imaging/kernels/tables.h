// Effects that change each channel independently, with tables of 256 values. Images are straight; those of packed RGB
// types keep their type, others become BGRA32. Alpha doesn't change.
#pragma once

#include <array>
#include <cstdint>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

using LColorTable = std::array<uint8_t, 256>;

LResult FilterApplyLut(LTaskContext& task, LImageBuffer& image, const LColorTable& table);
LResult FilterApplyLut(LTaskContext& task, LImageBuffer& image, const LColorTable& red, const LColorTable& green,
                       const LColorTable& blue);

LColorTable MakeToneTable(double exponent);  // exposure: brighter above 1, darker below
// Changes the exposure of any image. The type stays; for YUV types only luma changes.
LResult ApplyExposure(LTaskContext& task, LImageBuffer& image, double exponent);

struct LColorLevels {
    int brightness = 0;  // added to each channel
    int contrast = 0;    // in percent: -100 makes everything grey
    double gamma = 1;

    LColorTable MakeTable() const;
    bool operator==(const LColorLevels&) const = default;
};

LResult InvertImage(LTaskContext& task, LImageBuffer& image, double amount);         // 0 to 1
LResult PosterizeImage(LTaskContext& task, LImageBuffer& image, double amount = 1);  // four values of each channel

// Stretches each channel to the full range. About 1 % of the pixels are cut off at both ends.
LResult AutoLevelsImage(LTaskContext& task, LImageBuffer& image);

// The number of pixels with each value. The functions return the value at which their sum reaches `pixels`, counted
// from below (255 if it never does) or from above (0).
using LHistogram = std::array<uint32_t, 256>;
int HistogramLowIndex(const LHistogram& histogram, uint32_t pixels);
int HistogramHighIndex(const LHistogram& histogram, uint32_t pixels);
