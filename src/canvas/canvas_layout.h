// Where a composition lies on the canvas. Painting, the mouse and the overlays all ask here.
//
// At a zoom of 1 the composition fills the canvas along its limiting side. It grows around its own centre, and the
// offset of the view moves it.
#pragma once

#include "corelib/base/geometry.h"
#include "model/composition.h"
#include "platform/geometry.h"

// From composition units to points of the canvas. The identity when there is nothing to see.
MVMatrix GetViewMatrix(const MVSourceComposition& composition, platform::Size canvas);

// What has to be rendered: the part of the composition that shows. Its edges lie on whole pixels of the screen.
struct MVRenderArea {
    platform::Rect frame;  // the whole composition, in points of the canvas
    platform::Rect place;  // the part that shows; empty: none
    LSize size;            // of its image, in pixels: fewer than on the screen while the quality is below 1
    MVMatrix toPoints;     // from composition units; less than a pixel from the view matrix
    MVMatrix toPixels;     // of the image

    bool operator==(const MVRenderArea&) const = default;
};
MVRenderArea GetRenderArea(const MVSourceComposition& composition, platform::Size canvas, double scale);
