// Images of half the size, and back: the first and the last step of a wide blur. Both soften the image as a Gauss
// curve with kHalvingVariance would, in pixels of the larger one.
#pragma once

#include <memory>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

constexpr double kHalvingVariance = 0.75;

// Channels in steps of a sixteenth, so that a blurred image is rounded to bytes only once, at the very end.
class LFineImage {
public:
    static constexpr int kOne = 16;

    LFineImage(LSize size, int channels);
    bool HasPixels() const { return values_ != nullptr; }

    const LSize size;
    const int channels;
    const ptrdiff_t stride;  // values from row to row: whole blocks of 32, which may be written to the end
    uint16_t* Row(int y) { return static_cast<uint16_t*>(values_.get()) + y * stride; }
    const uint16_t* Row(int y) const { return const_cast<LFineImage*>(this)->Row(y); }

private:
    const std::shared_ptr<void> values_;
};

// Pixels of 1, 3 or 4 bytes. Their channels are independent: colours have to be premultiplied or opaque. Odd sides are
// rounded up. The new rows are whole blocks of 32 bytes, too.
LResult HalveImage(LTaskContext& task, LImageBuffer& half, const LImageBuffer& image);

// Into an image of the size that HalveImage had.
LResult DoubleImage(LTaskContext& task, LImageBuffer& image, const LFineImage& half);
LResult DoubleImage(LTaskContext& task, LFineImage& image, const LFineImage& half);
