// A sound made as loud as it can get without being cut.
#pragma once

#include "audio/core/source.h"

// Its loudest sample between the two frames becomes `percent` of what a file of 16 bits holds. What is between them is
// read once, before the first samples are given.
LSoundSource NormalizeSound(const LSoundSource& input, int64_t start, int64_t end, double percent);
