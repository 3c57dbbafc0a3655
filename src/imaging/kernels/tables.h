// Effects that change each channel of a colour on its own: all are tables of 256 values. Images are straight; those
// of packed RGB types keep their type, others become BGRA32. Alpha stays.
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

LColorTable MakeToneTable(double exponent);  // exposure: above 1 it brightens, below it darkens
// The same for images of every type, which they keep: of YUV ones the luma alone changes.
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

// Stretches each channel over all values; about 1 % of the pixels may lie beyond either end.
LResult AutoLevelsImage(LTaskContext& task, LImageBuffer& image);

// How many pixels have each value, and the value at which their sum reaches `pixels`: counted from below (255 when it
// never does) and from above (0).
using LHistogram = std::array<uint32_t, 256>;
int HistogramLowIndex(const LHistogram& histogram, uint32_t pixels);
int HistogramHighIndex(const LHistogram& histogram, uint32_t pixels);
