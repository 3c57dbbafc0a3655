// Halves and doubles the size of images, as the first and last steps of a wide blur. Each step also blurs the image,
// like a Gaussian curve with the variance kHalvingVariance in pixels of the larger image.
#pragma once

#include <memory>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

constexpr double kHalvingVariance = 0.75;

// An image whose channels have 7 fraction bits. Blurred images use it while they are enlarged to full size again:
// rounded to bytes, they would lose up to half a level in each step.
class LFineImage {
public:
    static constexpr int kOne = 128;

    LFineImage(LSize size, int channels);
    bool HasPixels() const { return values_ != nullptr; }

    const LSize size;
    const int channels;
    // Number of values from one row to the next, a multiple of 32; the padding may be overwritten.
    const ptrdiff_t stride;
    uint16_t* Row(int y) { return static_cast<uint16_t*>(values_.get()) + y * stride; }
    const uint16_t* Row(int y) const { return const_cast<LFineImage*>(this)->Row(y); }

private:
    const std::shared_ptr<void> values_;
};

// For pixels of 1, 3 or 4 bytes, premultiplied or opaque. Odd sizes are rounded up. The rows of `half` are padded to
// multiples of 32 bytes.
LResult HalveImage(LTaskContext& task, LImageBuffer& half, const LImageBuffer& image);

// `image` has to have the size of the image that was halved.
LResult DoubleImage(LTaskContext& task, LImageBuffer& image, const LFineImage& half);
LResult DoubleImage(LTaskContext& task, LFineImage& image, const LFineImage& half);
