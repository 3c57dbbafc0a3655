// Effects that bend an image: each pixel is fetched from somewhere else.
#pragma once

#include <functional>

#include "imaging/core/image_buffer.h"

enum class LSampling { Nearest, Bilinear };

// Says for the pixels of row `y` where they come from: whole numbers are the middles of pixels, and what lies outside
// of the source is transparent.
using LPlaceRow = std::function<void(int y, float* sourceX, float* sourceY)>;

// The target is BGRA32 or has yet to be made; its size counts. The source may have any type that converts to it.
// False without a source, a size or memory.
bool RemapImage(LImageBuffer& target, const LImageBuffer& source, LSampling sampling, const LPlaceRow& place);

// Fish eye: the farther from the middle, the more is drawn towards it.
struct LLensDistortion {
    float strength = 0;  // negative: the middle is magnified instead
    float scale = 1;     // above 1 the image shrinks
    LSampling sampling = LSampling::Bilinear;

    // The target gets the source's size. False also when the distortion is too strong to tell anything.
    bool Apply(LImageBuffer& target, const LImageBuffer& source) const;
};

// What a camera sees that stands in the middle of a 360-degree panorama. Angles in degrees; the image's middle shows
// the panorama's at 0 and 0.
struct LPanoramaView {
    int horizontal = 0, vertical = 0;
};
bool MapPanoramaView(LImageBuffer& target, const LImageBuffer& source, const LPanoramaView& view);
