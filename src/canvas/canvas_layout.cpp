/*
 * Works out where a composition lies on the canvas and how large an image is needed for its
 * visible part. GetRenderArea starts from the matrix of GetViewMatrix, rounds the frame to screen
 * pixels, cuts it to the canvas and derives both of its matrices from the rounded result.
 */
#include "canvas/canvas_layout.h"

#include <algorithm>
#include <cmath>

#include "model/time_math.h"

using platform::Rect;
using platform::Size;

MVMatrix GetViewMatrix(const MVSourceComposition& composition, Size canvas) {
    const double aspect = composition.GetAspect();
    if (canvas.w <= 0 || canvas.h <= 0 || !(aspect > kTolerance)) return {};
    // Points per composition unit; the composition is 1 unit high and `aspect` units wide. With an
    // aspect of 2, a canvas of 400 x 300 gives min(300, 200) = 200, so it covers 400 x 200 points.
    const double unit = std::min(canvas.h, canvas.w / aspect) * composition.viewZoom;
    return {.a = unit,
            .d = unit,
            .tx = canvas.w / 2 + composition.viewOffset.x,
            .ty = canvas.h / 2 + composition.viewOffset.y};
}

MVRenderArea GetRenderArea(const MVSourceComposition& composition, Size canvas, double scale) {
    const MVMatrix view = GetViewMatrix(composition, canvas);
    if (view == MVMatrix()) return {};
    const double aspect = composition.GetAspect();
    const MVRectangle exact = TransformLine(view, {-aspect / 2, -0.5, aspect / 2, 0.5});

    // At a scale of 2, 10.3 points become 20.6, then 21 pixels, which is 10.5 points.
    const auto onPixel = [=](double points) { return std::round(points * scale) / scale; };
    const double left = onPixel(exact.left), top = onPixel(exact.top);
    const Rect frame = {left, top, std::max(onPixel(exact.right) - left, 1 / scale),
                        std::max(onPixel(exact.bottom) - top, 1 / scale)};
    const Rect place = {std::max(left, 0.0), std::max(top, 0.0),
                        std::min(frame.right(), canvas.w) - std::max(left, 0.0),
                        std::min(frame.bottom(), canvas.h) - std::max(top, 0.0)};
    if (place.empty()) return {.frame = frame};

    const double quality = std::clamp(composition.previewQuality, 0.01, 1.0) * scale;
    const LSize size = {std::max(1, static_cast<int>(std::lround(place.w * quality))),
                        std::max(1, static_cast<int>(std::lround(place.h * quality)))};
    const MVMatrix toPoints = {
        .a = frame.w / aspect, .d = frame.h, .tx = frame.x + frame.w / 2, .ty = frame.y + frame.h / 2};
    // Taken from the rounded size, not from `quality`, so that the image covers `place` exactly.
    const double across = size.width / place.w, down = size.height / place.h;
    const MVMatrix toPixels =
        toPoints * MVMatrix{.a = across, .d = down, .tx = -place.x * across, .ty = -place.y * down};
    return {frame, place, size, toPoints, toPixels};
}
