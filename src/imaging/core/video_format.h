// What the frames of a video are: their pixels, and how fast they follow each other.
#pragma once

#include "imaging/core/image_format.h"

struct LMediaVideoFormat : LImageFormat {
    double frameRate = 30;     // a second; the constant rate that stands for the video
    double variableRate = 30;  // the highest one of a video whose rate changes
    int64_t startUs = 0;       // when the first frame is shown, in the file's own time
    bool variable = false;

    LMediaVideoFormat() = default;
    explicit LMediaVideoFormat(const LImageFormat& image, double rate = 30)
        : LImageFormat(image), frameRate(rate), variableRate(rate) {}
    bool operator==(const LMediaVideoFormat&) const = default;
};
