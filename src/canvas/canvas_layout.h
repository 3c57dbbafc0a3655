// The position of a composition on the canvas. Painting, mouse handling and overlays all use it.
//
// At a zoom of 1 the composition fits into the canvas. Zooming keeps its centre in place, and the offset of the view
// moves it.
#pragma once

#include "corelib/base/geometry.h"
#include "model/composition.h"
#include "platform/geometry.h"

// Maps composition units to points of the canvas. The identity if there is nothing to show.
MVMatrix GetViewMatrix(const MVSourceComposition& composition, platform::Size canvas);

// The visible part of the composition, which has to be rendered. Its edges are on whole pixels of the screen.
struct MVRenderArea {
    platform::Rect frame;  // the whole composition, in points of the canvas
    platform::Rect place;  // the visible part; may be empty
    LSize size;            // of the rendered image, in pixels; smaller than on the screen if the quality is below 1
    MVMatrix toPoints;     // maps composition units; differs from the view matrix by less than a pixel
    MVMatrix toPixels;     // maps composition units to pixels of the image

    bool operator==(const MVRenderArea&) const = default;
};
MVRenderArea GetRenderArea(const MVSourceComposition& composition, platform::Size canvas, double scale);
