// A decoded image for painting: premultiplied, and also in smaller copies, each half as large as the one before, so
// that a photo that is shown small is painted fast. Several threads may use it at once.
#pragma once

#include <array>
#include <memory>
#include <mutex>

#include "render/drawing.h"

class MVCachedImage {
public:
    explicit MVCachedImage(LImageBuffer image);  // of any type

    bool HasPixels() const { return sizes_[0].image->HasPixels(); }
    LSize GetSize() const { return sizes_[0].image->GetSize(); }
    size_t GetByteSize() const;  // including smaller copies that aren't made yet

    // `place` maps the pixels of the full size; it is changed to map those of the returned image. Unless `smooth` is
    // set, greatly enlarged pixels keep sharp edges.
    MVDrawing::Image GetFor(MVMatrix& place, double opacity, bool smooth) const;

private:
    const std::shared_ptr<const LImageBuffer>& GetHalved(size_t times) const;

    struct Size {
        std::once_flag made;
        std::shared_ptr<const LImageBuffer> image;
    };
    bool isOpaque_ = false;
    mutable std::array<Size, 8> sizes_;  // the first one is the full size
};
