/*
 * Lets a painter that needs top-down BGRA pixels draw into images of other layouts. Resync picks
 * the surface: the target itself if its layout fits, otherwise a converted copy. Flush writes that
 * copy back, and does nothing more if there is none. MakeImage makes the same choice for images
 * that are only read.
 */
#include "paint/image_painter.h"

#include <algorithm>

#include "imaging/core/pixel_view.h"

namespace {

// Conversions keep the order of rows in memory, but drawing needs the top row first.
void ReverseRows(LImageBuffer& image) {
    const size_t bytes = image.GetFormat().PlaneRowBytes(0);
    // Swaps from both ends towards the middle: of 5 rows, 0 and 4, then 1 and 3, while row 2
    // stays.
    for (int top = 0, bottom = image.GetHeight() - 1; top < bottom; ++top, --bottom) {
        std::swap_ranges(image.Row(top), image.Row(top) + bytes, image.Row(bottom));
    }
}

}  // namespace

LImagePainter::LImagePainter(LImageBuffer& target) : target_(target) { Resync(); }

void LImagePainter::Resync() {
    LImageBuffer& target = target_;
    // The context refers to the painter, and the painter to the pixels, so they go in this order.
    context_.reset();
    painter_.reset();
    copy_.Clear();
    if (!target.HasPixels()) return;
    LImageBuffer* drawn = &target;
    if (target.GetType() != PixelBGRA32 || target.GetFormat().IsBottomUp()) {
        if (!copy_.Create(LImageFormat(PixelBGRA32, target.GetWidth(), target.GetHeight(), LAlpha::Premultiplied)) ||
            !copy_.ConvertFrom(target)) {
            // context_ is still null here, so IsValid is false and Flush won't write a half-made
            // copy over the target.
            return;
        }
        if (target.GetFormat().IsBottomUp()) ReverseRows(copy_);
        drawn = &copy_;
    }
    painter_ = std::make_unique<platform::Painter>(ViewPixels(*drawn));
    if (!painter_->valid()) return;
    const platform::Rect area = {0, 0, static_cast<double>(target.GetWidth()), static_cast<double>(target.GetHeight())};
    context_ = std::make_unique<LPaintContext>(*painter_, area);
}

bool LImagePainter::Flush() {
    if (!IsValid()) return false;
    if (!copy_.HasPixels()) return true;
    const bool bottomUp = target_.GetFormat().IsBottomUp();
    if (bottomUp) ReverseRows(copy_);
    const bool done = target_.ConvertFrom(copy_);
    // Turns the copy top-down again, so that drawing can go on after the flush.
    if (bottomUp) ReverseRows(copy_);
    return done;
}

platform::Image MakeImage(const LImageBuffer& buffer, double scale) {
    if (!buffer.HasPixels()) return {};
    if (buffer.GetType() == PixelBGRA32 && !buffer.GetFormat().IsBottomUp()) {
        return platform::Image(ViewPixels(buffer), scale);
    }
    LImageBuffer copy(PixelBGRA32, buffer.GetWidth(), buffer.GetHeight());
    if (!copy.HasPixels() || !copy.ConvertFrom(buffer)) return {};
    if (buffer.GetFormat().IsBottomUp()) ReverseRows(copy);
    return platform::Image(ViewPixels(copy), scale);
}
