// A decoded image for painting: premultiplied, and also in smaller copies, each half as large as the one before, so
// that a photo that is shown small is painted fast.
#pragma once

#include <array>
#include <memory>

#include "render/drawing.h"

class MVCachedImage {
public:
    explicit MVCachedImage(LImageBuffer image);  // of any type

    bool HasPixels() const { return sizes_[0]->HasPixels(); }
    LSize GetSize() const { return sizes_[0]->GetSize(); }
    size_t GetByteSize() const;  // including smaller copies that aren't made yet

    // `place` maps the pixels of the full size; it is changed to map those of the returned image. Unless `smooth` is
    // set, greatly enlarged pixels keep sharp edges.
    MVDrawing::Image GetFor(MVMatrix& place, double opacity, bool smooth) const;

private:
    const std::shared_ptr<const LImageBuffer>& GetHalved(size_t times) const;

    bool isOpaque_ = false;
    mutable std::array<std::shared_ptr<const LImageBuffer>, 8> sizes_;  // null: not made yet
};
