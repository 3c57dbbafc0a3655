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
    double width = 0;  // to the shorter side of the image, up to a half

    LResult Apply(LTaskContext& task, LImageBuffer& image) const;  // paints all that lies outside the shape
};

struct LVignetteSettings {
    LGuiColor color;
    double size = 0;  // how far it reaches in: 0 to a half
    double strength = 1;
};
LResult VignetteImage(LTaskContext& task, LImageBuffer& image, const LVignetteSettings& settings);

// Covers what lies outside of an ellipse of light.
struct LSpotlight {
    LGuiColor color;
    double x = 0, y = 0;            // of its middle from that of the image, in percent of width and height
    double radius = 50;             // in percent of the image's shorter side ...
    double wide = 100, high = 100;  // ... and what part of it the ellipse has, 1 to 100
    double strength = 1;            // how soon it gets dark beyond the edge
    double opacity = 1;             // 0 to 1

    LResult Apply(LTaskContext& task, LImageBuffer& image) const;
};
