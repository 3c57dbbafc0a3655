// The format of a video: the format of its frames, and the frame rate.
#pragma once

#include "imaging/core/image_format.h"

struct LMediaVideoFormat : LImageFormat {
    double frameRate = 30;     // in frames per second; approximates the video if its rate varies
    double variableRate = 30;  // the highest rate if it varies, otherwise the same
    int64_t startUs = 0;       // the time stamp of the first frame in the file, in microseconds
    bool variable = false;

    LMediaVideoFormat() = default;
    explicit LMediaVideoFormat(const LImageFormat& image, double rate = 30)
        : LImageFormat(image), frameRate(rate), variableRate(rate) {}
    bool operator==(const LMediaVideoFormat&) const = default;
};
