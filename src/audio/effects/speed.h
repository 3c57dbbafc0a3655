// Plays a sound faster, slower or backwards. Positions and lengths are those of the output.
#pragma once

#include "audio/core/source.h"

double ValidSpeed(double speed);  // gives 1 for 0 and for NaN

// Keeps the pitch. Below 0 the sound is played backwards.
LSoundSource ApplySpeedChange(const LSoundSource& source, double speed);

// The pitch follows the speed, as on a tape. Less than 0.1 counts as that.
LSoundSource ApplyVarispeed(const LSoundSource& source, double speed);

LSoundSource ReverseSound(const LSoundSource& source);  // starts at its end

// The parts of ApplySpeedChange: overlapping windows, and short grains for speeds above their limit.
constexpr double kFastestStretch = 8;
LSoundSource StretchTime(const LSoundSource& source, double speed);
LSoundSource StretchGrains(const LSoundSource& source, double speed);
