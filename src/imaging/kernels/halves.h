// Images of half the size, and back: the first and the last step of a wide blur. Both soften the image as a Gauss
// curve with kHalvingVariance would, in pixels of the larger one.
#pragma once

#include <memory>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

constexpr double kHalvingVariance = 0.75;

// Channels with 4 fraction bits, for blurred images on the way back to full size. Rounded to bytes, they would lose up
// to half a level each time.
class LFineImage {
public:
    static constexpr int kOne = 16;

    LFineImage(LSize size, int channels);
    bool HasPixels() const { return values_ != nullptr; }

    const LSize size;
    const int channels;
    const ptrdiff_t stride;  // values from one row to the next: whole blocks of 32, which may be overwritten
    uint16_t* Row(int y) { return static_cast<uint16_t*>(values_.get()) + y * stride; }
    const uint16_t* Row(int y) const { return const_cast<LFineImage*>(this)->Row(y); }

private:
    const std::shared_ptr<void> values_;
};

// For pixels of 1, 3 or 4 bytes, premultiplied or opaque. Odd sizes are rounded up. Rows of the new image take whole
// blocks of 32 bytes, too.
LResult HalveImage(LTaskContext& task, LImageBuffer& half, const LImageBuffer& image);

// `image` has the size of the one that was halved.
LResult DoubleImage(LTaskContext& task, LImageBuffer& image, const LFineImage& half);
LResult DoubleImage(LTaskContext& task, LFineImage& image, const LFineImage& half);
