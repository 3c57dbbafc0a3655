// Balloons, snowflakes and snow: where each of them is at a time.
//
// Nothing is remembered from one frame to the next. Each frame makes all particles anew, from random numbers with a
// fixed seed: so a time always shows the same ones, whatever was shown before.
#pragma once

#include <vector>

#include "corelib/base/color.h"
#include "corelib/base/geometry.h"
#include "effects/records/params.h"
#include "media/source.h"

struct MVParticle {
    int sprite = 0;   // the number of its image
    LPoint place;     // of its middle
    float angle = 0;  // degrees, clockwise
    float scale = 1, opacity = 1;
    LGuiColor color = {255, 255, 255};  // what white becomes

    int64_t birth = 0, life = 0;  // milliseconds; it crosses the image meanwhile
};

class MVParticleEmitter {
public:
    // `sprites`: the size in which each image is painted at a scale of 1. Nothing is born at `duration` or later.
    MVParticleEmitter(const MVEffectParams& params, LSize frame, std::vector<LSize> sprites,
                      int64_t duration = kUnknownDuration)
        : params_(params), frame_(frame), sprites_(std::move(sprites)), duration_(duration) {}

    std::vector<MVParticle> Regenerate(int64_t time) const;  // all that live, the oldest first

private:
    const MVEffectParams& params_;
    const LSize frame_;
    const std::vector<LSize> sprites_;
    const int64_t duration_;
};
