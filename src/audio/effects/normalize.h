// Normalisation: brings a sound to a given peak level.
#pragma once

#include "audio/core/source.h"

// The loudest sample between the two frames becomes `percent` of full scale. This part of the sound is read once,
// before the first samples are returned.
LSoundSource NormalizeSound(const LSoundSource& input, int64_t start, int64_t end, double percent);
