// Makes the colour of a green screen transparent.
#pragma once

#include <cstdint>

#include "corelib/base/color.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

enum class LKeyDistance { Color = 0, Chroma = 1, Automatic = 2 };  // Automatic: chroma, or colour if the key is grey

class LColorKey {
public:
    // Colours become transparent up to the lower tolerance, translucent up to the higher one, and stay beyond. Both are
    // 0 to 255, in any order.
    LColorKey(LGuiColor key, int tolerance, int otherTolerance, LKeyDistance distance = LKeyDistance::Automatic);

    uint32_t ApplyPixel(uint32_t pixel) const;
    void ApplyRow(uint32_t* pixels, int count) const;

private:
    template <bool byChroma>
    uint32_t Apply(uint32_t pixel) const;

    int red_, green_, blue_;
    int cb_, cr_;
    bool byChroma_;
    int lower_, upper_;  // squared distances
};

inline constexpr double kSoftestKey = 0.15;  // of the image's shorter side

// The image becomes BGRA32 and straight. `softness` is how far the edges fade inwards: at 1 by kSoftestKey.
LResult ChromaKeyImage(LTaskContext& task, LImageBuffer& image, const LColorKey& key, double softness = 0);
