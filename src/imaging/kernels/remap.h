// Effects that distort an image: each pixel is read from another place.
#pragma once

#include <functional>

#include "imaging/core/image_buffer.h"

enum class LSampling { Nearest, Bilinear };

// Returns the source position for each pixel of row `y`. Whole numbers are the centres of pixels. Positions outside of
// the source give transparent pixels.
using LPlaceRow = std::function<void(int y, float* sourceX, float* sourceY)>;

// Makes a BGRA32 image of the target's size. The source may have any type that converts to that. False if the source
// has no pixels, the target has no size, or there is no memory.
bool RemapImage(LImageBuffer& target, const LImageBuffer& source, LSampling sampling, const LPlaceRow& place);

// Fish eye: pixels are moved towards the centre, the more the farther away they are.
struct LLensDistortion {
    float strength = 0;  // negative: the centre is magnified instead
    float scale = 1;     // above 1 the image shrinks
    LSampling sampling = LSampling::Bilinear;

    // The target gets the source's size. Also false if the distortion is too strong to show anything.
    bool Apply(LImageBuffer& target, const LImageBuffer& source) const;
};

// The view of a camera in the centre of a 360-degree panorama. Angles are in degrees; at 0 and 0 it looks at the centre
// of the panorama.
struct LPanoramaView {
    int horizontal = 0, vertical = 0;
};
bool MapPanoramaView(LImageBuffer& target, const LImageBuffer& source, const LPanoramaView& view);
