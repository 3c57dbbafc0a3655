// A decoded picture as painters want it: its colours multiplied by their alpha, and for small places also at halves of
// its size, so that a photo isn't read as a whole for each frame.
#pragma once

#include <array>
#include <memory>

#include "render/drawing.h"

class MVPicture {
public:
    explicit MVPicture(LImageBuffer image);  // of any type

    bool HasPixels() const { return sizes_[0]->HasPixels(); }
    LSize GetSize() const { return sizes_[0]->GetSize(); }
    size_t GetByteSize() const;  // with all that it may come to hold

    // `place` leads from the pixels of its full size, and then from those of the picture that is given back. Unless it
    // is to be smooth, much enlarged pixels keep their edges.
    MVDrawing::Picture GetFor(MVMatrix& place, double opacity, bool smooth) const;

private:
    const std::shared_ptr<const LImageBuffer>& GetHalved(size_t times) const;

    bool isOpaque_ = false;
    mutable std::array<std::shared_ptr<const LImageBuffer>, 8> sizes_;  // null: not asked for yet
};
