// Balloons, snowflakes and snow: where each of them is at a time.
//
// Nothing is kept from one frame to the next. All particles are computed again for each frame, from random numbers with
// a fixed seed, so a frame always looks the same, whatever was shown before.
#pragma once

#include <vector>

#include "corelib/base/color.h"
#include "corelib/base/geometry.h"
#include "effects/records/params.h"
#include "media/source.h"

struct MVParticle {
    int sprite = 0;   // the index of its image
    LPoint place;     // of its centre
    float angle = 0;  // degrees, clockwise
    float scale = 1, opacity = 1;
    LGuiColor color = {255, 255, 255};  // replaces white in the sprite

    int64_t birth = 0, life = 0;  // in milliseconds; during its life it crosses the image
};

class MVParticleEmitter {
public:
    // `sprites`: the size of each sprite at a scale of 1. No particles are born at `duration` or later.
    MVParticleEmitter(const MVEffectParams& params, LSize frame, std::vector<LSize> sprites,
                      int64_t duration = kUnknownDuration)
        : params_(params), frame_(frame), sprites_(std::move(sprites)), duration_(duration) {}

    std::vector<MVParticle> Regenerate(int64_t time) const;  // the particles alive at that time, the oldest first

private:
    const MVEffectParams& params_;
    const LSize frame_;
    const std::vector<LSize> sprites_;
    const int64_t duration_;
};
