// Gaussian blur, and sharpening by it, in a time that hardly depends on the radius: boxes of growing size, stacked on
// each other, come near the curve.
#pragma once

#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

class LGaussianKernel {
public:
    // In pixels: negative radii blur, positive ones sharpen, as the effects have them. Below 6 the effect gets weaker,
    // down to none at 0. `exact`: with as many boxes as differ from each other, else with a few.
    explicit LGaussianKernel(double radius, bool exact = true);

    struct Box {
        int radius;
        float weight;  // of its average; together nearly 1
    };
    double GetRadius() const { return radius_; }
    const std::vector<Box>& GetBoxes() const { return boxes_; }  // none near radius 0

private:
    double radius_;
    std::vector<Box> boxes_;
};

// Images of BGRA32 or BGR24, the same for both; a target without pixels is given them. Colours are mixed by their
// alpha, whatever form they have. What was white comes out a little darker: the kernel cuts off fractions.
// Failed: other types, different sizes, no source or no memory.
LResult FilterGaussian32(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source,
                         const LGaussianKernel& kernel);
LResult FilterGaussian24(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source,
                         const LGaussianKernel& kernel);

// Softens the edges of what is seen, inwards alone: transparent pixels stay so. BGRA32, straight; colours are copied.
LResult BlurAlphaChannel(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source,
                         const LGaussianKernel& kernel);
