// Normalisation: brings a sound to a given peak level.
#pragma once

#include <string>

#include "audio/core/source.h"

// Scales the sound so that the loudest sample between the frames `start` and `end` has `percent` of full scale. This
// part is measured before the first Read, which takes a while for a long sound. Sounds with the same `name` are
// measured only once; it may be empty.
LSoundSource NormalizeSound(const LSoundSource& input, int64_t start, int64_t end, double percent,
                            const std::string& name = {});
