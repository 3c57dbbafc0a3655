// Effects that cover the edges of an image. Images are straight; those of packed RGB types keep their type, others
// become BGRA32.
#pragma once

#include "corelib/base/color.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

enum class LBorderShape { Rectangle = 1, RoundedRectangle = 2, Circle = 3, Diamond = 4 };

struct LBorderMask {
    LGuiColor color;
    LBorderShape shape = LBorderShape::Rectangle;
    double width = 0;  // relative to the shorter side of the image, up to 0.5

    LResult Apply(LTaskContext& task, LImageBuffer& image) const;  // paints everything outside the shape
};

struct LVignetteSettings {
    LGuiColor color;
    double size = 0;  // how far it reaches into the image: 0 to 0.5
    double strength = 1;
};
LResult VignetteImage(LTaskContext& task, LImageBuffer& image, const LVignetteSettings& settings);

// Covers everything outside of an ellipse of light.
struct LSpotlight {
    LGuiColor color;
    double x = 0, y = 0;            // distance from the centre of the image, in percent of its width and height
    double radius = 50;             // in percent of the image's shorter side
    double wide = 100, high = 100;  // axes of the ellipse, 1 to 100 percent of the radius
    double strength = 1;            // how quickly it gets dark outside
    double opacity = 1;             // 0 to 1

    LResult Apply(LTaskContext& task, LImageBuffer& image) const;
};
