// Draws into an image in memory, on any thread. 32-bit images are drawn into as they are; others through a copy,
// which comes back at Flush and at the end.
#pragma once

#include <memory>

#include "imaging/core/image_buffer.h"
#include "paint/paint_context.h"

class LImagePainter {
public:
    explicit LImagePainter(LImageBuffer& target);
    ~LImagePainter() { Flush(); }
    LImagePainter(const LImagePainter&) = delete;
    LImagePainter& operator=(const LImagePainter&) = delete;

    bool IsValid() const { return context_ != nullptr; }  // false: no pixels, or no memory for the copy
    LPaintContext& Context() { return *context_; }
    LPaintContext* operator->() { return context_.get(); }

    bool Flush();
    // After the target has got other pixels, or another size: takes them, and forgets what wasn't flushed. Drawing into
    // the old ones would destroy memory.
    void Resync();

private:
    LImageBuffer& target_;
    LImageBuffer copy_;  // empty when the target is drawn into directly
    std::unique_ptr<platform::Painter> painter_;
    std::unique_ptr<LPaintContext> context_;
};

// An image ready to be drawn with LPaintContext::DrawImage; empty for an empty buffer.
platform::Image MakeImage(const LImageBuffer& buffer, double scale = 1);
