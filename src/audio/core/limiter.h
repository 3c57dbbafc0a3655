// Keeps a sound at or below a level. The gain falls before a loud passage, and rises smoothly after it.
#pragma once

#include "audio/core/effect.h"

class LSoundLimiterEffect : public LSoundEffect {
public:
    explicit LSoundLimiterEffect(int32_t level = kPeak16Bit) : level_(level) {}
    // Returns the input itself if it can't exceed the level.
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    const int32_t level_;
};
