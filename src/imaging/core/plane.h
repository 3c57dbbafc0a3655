// One plane of an image as it is seen: the top row first, also when the image is stored bottom-up.
#pragma once

#include "imaging/core/image_buffer.h"

struct LPlane {
    // To read only when the image is const.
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

    int width, height;  // in pixels; of chroma planes in samples or pairs of them
    ptrdiff_t stride;   // bytes down to the next row
    uint8_t* top;
};
