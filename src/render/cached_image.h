// A decoded image for painting: premultiplied, and also in smaller copies, each half as large as the one before, so
// that a photo that is shown small is painted fast. Several threads may use it at once.
#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>

#include "render/drawing.h"

class MVCachedImage {
public:
    explicit MVCachedImage(LImageBuffer image);  // of any type

    bool HasPixels() const { return sizes_[largest_].image->HasPixels(); }
    LSize GetSize() const { return size_; }
    size_t GetByteSize() const;  // including smaller copies that aren't made yet

    // `place` maps the pixels of the full size; it is changed to map those of the returned image. Unless `smooth` is
    // set, greatly enlarged pixels keep sharp edges. Without pixels if a larger copy is needed than was kept.
    MVDrawing::Image GetFor(MVMatrix& place, double opacity, bool smooth) const;

    // The same image without the copies that are larger than those returned so far, to save memory.
    std::shared_ptr<const MVCachedImage> KeepUsedSizes() const;

private:
    MVCachedImage(const MVCachedImage& whole, size_t largest);
    const std::shared_ptr<const LImageBuffer>& GetHalved(size_t times) const;

    struct Size {
        std::once_flag made;
        std::shared_ptr<const LImageBuffer> image;
        std::atomic<bool> isUsed = false;
    };
    LSize size_;
    bool isOpaque_ = false;
    size_t largest_ = 0;                 // the first copy that is kept
    mutable std::array<Size, 8> sizes_;  // the first one is the full size
};
