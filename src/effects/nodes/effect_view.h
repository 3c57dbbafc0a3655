// How an object is seen. Effects go by it, so that they look the same at every size of the frame, at every zoom of the
// canvas, and however much of the object is in view.
#pragma once

#include "corelib/base/geometry.h"
#include "media/source.h"

struct MVEffectView {
    // The sum of its width and height in pixels, divided by 20,000. Blurs and blocks grow with it.
    double pixelScale = 0;
    // The area of the whole object, in pixels of its images, which may show only a part of it. Empty: they show all.
    LRectangle whole = {};
    double shorterSide = 0;  // of the whole object, in pixels; 0: that of its images
    double grain = 1;        // the size of the finest details that effects add, in pixels; it grows with the frame
    // A small image of the whole object, for effects that go by its colours. Null: they go by the images.
    LMediaSourceRef miniature = {};
    double miniatureScale = 1;  // its pixels for each pixel of the images
};
