// Draws into an image in memory, on any thread. 32-bit images are drawn into directly. Other types are drawn through a
// copy, which is converted back at Flush and in the destructor.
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

    // False if the image has no pixels, or if there is no memory for the copy.
    bool IsValid() const { return context_ != nullptr; }
    LPaintContext& Context() { return *context_; }
    LPaintContext* operator->() { return context_.get(); }

    bool Flush();
    // Call it after the target got new memory or another size. Drops what wasn't flushed. Drawing without it would
    // write into freed memory.
    void Resync();

private:
    LImageBuffer& target_;
    LImageBuffer copy_;  // empty if the target is drawn into directly
    std::unique_ptr<platform::Painter> painter_;
    std::unique_ptr<LPaintContext> context_;
};

// Makes an image for LPaintContext::DrawImage. Empty if the buffer has no pixels.
platform::Image MakeImage(const LImageBuffer& buffer, double scale = 1);
