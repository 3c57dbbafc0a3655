// One plane of an image, with the rows in their visible order: row 0 is at the top, also in bottom-up images.
#pragma once

#include "imaging/core/image_buffer.h"

struct LPlane {
    // Don't write to the plane if the image is const.
    explicit LPlane(const LImageBuffer& image, int plane = 0)
        : width(plane == 0 ? image.GetWidth() : (image.GetWidth() + 1) / 2),
          height(image.GetFormat().PlaneHeight(plane)),
          stride(static_cast<ptrdiff_t>(image.GetStride(plane))),
          top(const_cast<uint8_t*>(image.Row(0, plane))) {
        if (!image.GetFormat().IsBottomUp()) return;
        top += (height - 1) * stride;
        stride = -stride;
    }

    uint8_t* Row(int y) const { return top + y * stride; }

    int width, height;  // in pixels; for chroma planes in samples, or in pairs of samples for NV12
    ptrdiff_t stride;   // in bytes, from a row to the one below it; negative for bottom-up images
    uint8_t* top;
};
