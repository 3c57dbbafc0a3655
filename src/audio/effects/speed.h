// Plays a sound faster, slower or backwards. Positions and lengths of the returned sources count output frames.
#pragma once

#include "audio/core/source.h"

double ValidSpeed(double speed);  // returns 1 if `speed` is 0 or not a finite number

// Keeps the pitch. A negative speed plays the sound backwards.
LSoundSource ApplySpeedChange(const LSoundSource& source, double speed);

// The pitch changes with the speed, as on a tape. The slowest speed is 0.01.
LSoundSource ApplyVarispeed(const LSoundSource& source, double speed);

LSoundSource ReverseSound(const LSoundSource& source);  // starts at the end of the sound

// ApplySpeedChange uses these two: StretchTime up to kFastestStretch, and StretchGrains for higher speeds.
constexpr double kFastestStretch = 8;
LSoundSource StretchTime(const LSoundSource& source, double speed);
LSoundSource StretchGrains(const LSoundSource& source, double speed);
