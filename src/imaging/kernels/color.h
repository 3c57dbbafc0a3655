// Effects that mix the channels of each pixel. Images are straight; those of packed RGB types keep their type, others
// become BGRA32. Alpha doesn't change.
#pragma once

#include <cstdint>

#include "corelib/base/color.h"
#include "imaging/kernels/tables.h"

struct LColorMatrix {
    uint8_t weights[3][3] = {
        {255, 0, 0}, {0, 255, 0}, {0, 0, 255}};  // shares of each old channel in the new ones, in 1/256

    static LColorMatrix ForHue(int degrees);  // for 120, red becomes green, and green becomes blue
    LResult Apply(LTaskContext& task, LImageBuffer& image) const;
};

// `amount`: 0 to 1.
LResult FilterGrayscaleMix(LTaskContext& task, LImageBuffer& image, double amount);
LResult SepiaImage(LTaskContext& task, LImageBuffer& image, double amount);

// Multiplies the distance of the channels from their mean by a factor.
LResult SaturateImage(LTaskContext& task, LImageBuffer& image, double factor);

// Of a straight BGRA32 image, weighted by alpha, and rounded up: nothing is brighter in an image of one color.
int GetMeanLuma(const LImageBuffer& image);

// Pixels brighter than the threshold become `light`, others `dark`.
LResult TwoToneImage(LTaskContext& task, LImageBuffer& image, int threshold, LGuiColor dark, LGuiColor light);

// Applies the tones of old film. With `monochrome`, the table is applied to the brightness, otherwise to each channel.
LResult ApplyToneTable(LTaskContext& task, LImageBuffer& image, const LColorTable& table, bool monochrome);

// Multiplies alpha by factor / 255, but no colours.
LResult ApplyAlphaFactor(LTaskContext& task, LImageBuffer& image, int factor);
