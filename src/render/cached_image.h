// A decoded image for painting: premultiplied, in its full size and in smaller copies. From the right copy, a photo
// that is shown small is painted fast, and stays evenly sharp while it shrinks. Copies are made when they are needed.
// Several threads may use the image at once.
#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>

#include "render/drawing.h"

class MVCachedImage {
public:
    // An image of any type. If it was decoded to a smaller size, `whole` is the size of the photo.
    explicit MVCachedImage(LImageBuffer image, LSize whole = {});

    // The size in which a photo has to be decoded for this.
    static LSize GetNeededSize(LSize shown);
    // Makes the copy for showing the whole image in this size, and drops larger ones. Call it before other threads use
    // it.
    void KeepFor(LSize shown);

    bool HasPixels() const { return planes_.HasPixels() || copies_[largest_].image; }
    LSize GetSize() const { return size_; }
    size_t GetByteSize() const { return bytes_; }  // of the copies made so far
    bool IsLargeEnough(LSize shown) const;         // false: the image would look blurred in this size

    // `place` maps the pixels of the full size; it is changed to map those of the returned image. Unless `smooth` is
    // set, greatly enlarged pixels keep sharp edges.
    MVDrawing::Image GetFor(MVMatrix& place, double opacity, bool smooth) const;

private:
    using Pixels = std::shared_ptr<const LImageBuffer>;
    struct Copy {
        std::once_flag made;
        Pixels image;
    };
    // Copies are numbered by their size, which halves with every fourth one.
    size_t ChooseCopy(double scale) const;
    size_t ChooseCopy(LSize shown) const;
    LSize SizeOf(size_t copy) const;
    const Pixels& GetCopy(size_t number) const;
    void MakeCopy(size_t number) const;

    LSize size_;
    bool isOpaque_ = false;
    LImageBuffer planes_;  // the YUV image from which copies are made; other types are converted at once
    size_t largest_ = 0;   // the first copy that is kept; full size, a half, a quarter...
    mutable std::array<Copy, 29> copies_;  // the first one has the full size
    mutable std::atomic<size_t> bytes_ = 0;
};
