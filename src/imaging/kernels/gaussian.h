// Gaussian blur, and sharpening with it. A stack of boxes of growing size approximates the curve, so the time hardly
// depends on the radius.
#pragma once

#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

class LGaussianKernel {
public:
    // In pixels: negative radii blur, positive ones sharpen, as in effects. Below 6 the effect gets weaker, down to
    // none at 0. `exact`: uses as many boxes as possible, otherwise only a few.
    explicit LGaussianKernel(double radius, bool exact = true);

    struct Box {
        int radius;
        float weight;  // for its average; all of them add up to nearly 1
    };
    double GetRadius() const { return radius_; }
    const std::vector<Box>& GetBoxes() const { return boxes_; }  // empty near radius 0

private:
    double radius_;
    std::vector<Box> boxes_;
};

// Both images have the same type and size; a target without pixels gets them. Colours are weighted by their alpha, in
// both forms. White comes out a little darker, since fractions are cut off. Fails for other types, different sizes, a
// source without pixels, or without memory.
LResult FilterGaussian32(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source,
                         const LGaussianKernel& kernel);
LResult FilterGaussian24(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source,
                         const LGaussianKernel& kernel);

// Softens edges, but only inwards: transparent pixels stay transparent. For straight BGRA32; colours are copied.
LResult BlurAlphaChannel(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source,
                         const LGaussianKernel& kernel);
