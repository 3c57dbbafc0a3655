// Normalisation: brings a sound to a given peak level.
#pragma once

#include "audio/core/source.h"

// Scales the sound so that the loudest sample between the frames `start` and `end` has `percent` of full scale. The
// first Read measures this part.
LSoundSource NormalizeSound(const LSoundSource& input, int64_t start, int64_t end, double percent);
