/*
 * Calculates wrapped angles, sizes fitted into boxes, and conversions between milliseconds and
 * counts at a given rate.
 */
#include "corelib/base/geometry.h"

int WrapAngle360(int degrees) {
    const int rest = degrees % 360;
    return rest < 0 ? rest + 360 : rest;
}

void FitSizeKeepingAspectF(double width, double height, double boxWidth, double boxHeight, double& outWidth,
                           double& outHeight) {
    outWidth = outHeight = 0;
    if (width == 0 || height == 0 || boxWidth == 0 || boxHeight == 0) return;
    const double shape = width / height;
    // The wider shape is limited by the box's width: 400 x 100 in a box of 200 x 200 becomes 200 x
    // 50.
    if (shape >= boxWidth / boxHeight) {
        outWidth = boxWidth;
        outHeight = boxWidth / shape;
    } else {
        outHeight = boxHeight;
        outWidth = shape * boxHeight;
    }
}

LSize FitSizeKeepingAspect(LSize size, LSize box) {
    double width, height;
    FitSizeKeepingAspectF(size.width, size.height, box.width, box.height, width, height);
    if (width == 0) return {};
    return {std::max(1, static_cast<int>(width + 0.5)), std::max(1, static_cast<int>(height + 0.5))};
}

int64_t UnitsToMilliseconds(int64_t count, int64_t rate) {
    // Whole seconds are converted apart from the rest, which keeps the products small: 100000
    // units at 44100 give 2000 + 267 ms.
    return rate > 0 ? count / rate * 1000 + count % rate * 1000 / rate : 0;
}

int64_t MillisecondsToSamples(int64_t milliseconds, int64_t rate) {
    return milliseconds / 1000 * rate + milliseconds % 1000 * rate / 1000;
}
