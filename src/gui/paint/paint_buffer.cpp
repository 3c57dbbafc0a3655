/*
 * Paints a window's background from a brush, a gradient or an image. Attaching registers the
 * buffer with the window's view, which then has it paint through PaintBackground; the setters
 * store new values and ask for a repaint. A custom buffer first lets the base class paint, adds
 * the drawing of the derived class and keeps the result as an image, which is reused until
 * Invalidate or a change of size or scale.
 */
#include "gui/paint/paint_buffer.h"

#include <vector>

#include "gui/windows/window.h"

using platform::Image;
using platform::Rect;
using platform::Size;

void LOffscreenPaintBuffer::AttachToWindow(LWindow& window) {
    DetachFromWindow();
    view_ = window.GetView();
    if (view_) view_->SetBackground(this);
    Invalidate();
}

void LOffscreenPaintBuffer::DetachFromWindow() {
    // Another buffer may have been attached to the view since, and its registration must stay.
    if (view_ && view_->GetBackground() == this) view_->SetBackground(nullptr);
    view_ = {};
}

void LOffscreenPaintBuffer::SetBrush(const LGuiBrush& brush) {
    brush_ = brush;
    isGradient_ = false;
    image_ = stretched_ = {};
    Invalidate();
}

void LOffscreenPaintBuffer::SetGradient(LGuiColor first, LGuiColor second, bool vertical) {
    // SetBrush comes first because it resets isGradient_. The end points stay empty here and are
    // set for the current area when painting.
    SetBrush(LinearGradientBrush({}, {}, {{first, 0}, {second, 1}}));
    isGradient_ = true;
    isVertical_ = vertical;
}

void LOffscreenPaintBuffer::SetImage(const Image& image) {
    SetBrush({.colour = {0, 0, 0, 0}});
    // Set after SetBrush, which clears the image.
    image_ = image;
}

void LOffscreenPaintBuffer::Invalidate() {
    if (view_) view_->update();
}

void LOffscreenPaintBuffer::RedrawNow() {
    Invalidate();
    if (view_) view_->displayNow();
}

void LOffscreenPaintBuffer::PaintBackground(LPaintContext& context) {
    const Rect area = context.GetArea();
    if (isGradient_) {
        brush_.from = {area.x, area.y};
        brush_.to = isVertical_ ? platform::Point{area.x, area.bottom()} : platform::Point{area.right(), area.y};
    }
    context.FillRect(brush_, area.x, area.y, area.w, area.h);
    if (!image_) return;
    const double scale = view_ && view_->window() ? view_->window()->scale() : 1;
    const int width = static_cast<int>(area.w * scale), height = static_cast<int>(area.h * scale);
    // An area of 200 by 100 points at scale 2 needs 400 by 200 pixels; the image is scaled again
    // only if stretched_ has another size.
    if (stretched_.size() != Size{static_cast<double>(width), static_cast<double>(height)}) {
        stretched_ = image_.scaledTo(width, height);
    }
    context.DrawImageScaled(stretched_, area.x, area.y, area.w, area.h);
}

void LCustomPaintBuffer::Invalidate() {
    painted_ = {};
    LOffscreenPaintBuffer::Invalidate();
}

void LCustomPaintBuffer::PaintBackground(LPaintContext& context) {
    const Rect area = context.GetArea();
    const double scale = GetView() && GetView()->window() ? GetView()->window()->scale() : 1;
    const int width = static_cast<int>(area.w * scale), height = static_cast<int>(area.h * scale);
    const platform::PixelView known = painted_.pixels();
    if (known.width != width || known.height != height || scale != scale_) {
        if (width < 1 || height < 1) return;
        std::vector<uint8_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height) * 4);
        const platform::PixelView view{pixels.data(), width, height, width * 4};
        platform::Painter painter(view);
        // The buffer is in pixels; this lets both painting steps work in points.
        painter.concat({.a = scale, .d = scale});
        LPaintContext buffer(painter, area);
        LOffscreenPaintBuffer::PaintBackground(buffer);
        PaintCustom(buffer);
        painted_ = Image(view, scale);
        scale_ = scale;
    }
    context.DrawImageScaled(painted_, area.x, area.y, area.w, area.h);
}
