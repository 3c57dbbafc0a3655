// Sound that plays faster, slower or backwards. Positions and lengths are those of what is heard.
#pragma once

#include "audio/core/source.h"

double ValidSpeed(double speed);  // 1 for what can't be one: 0, and what isn't a number

// Keeps the pitch. Below 0 the sound is played backwards.
LSoundSource ApplySpeedChange(const LSoundSource& source, double speed);

// The pitch follows the speed, as on a tape. Less than 0.1 counts as that.
LSoundSource ApplyVarispeed(const LSoundSource& source, double speed);

LSoundSource ReverseSound(const LSoundSource& source);  // starts at its end

// What ApplySpeedChange is made of: overlapping windows, and short grains for what is faster than they can be.
constexpr double kFastestStretch = 8;
LSoundSource StretchTime(const LSoundSource& source, double speed);
LSoundSource StretchGrains(const LSoundSource& source, double speed);
