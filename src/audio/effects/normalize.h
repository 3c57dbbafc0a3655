// Normalisation: brings a sound to a given peak level.
#pragma once

#include <string>
#include <vector>

#include "audio/core/source.h"

struct LSoundPart {
    int64_t start, end;  // frames
};

// Scales the sound so that the loudest sample in the given parts has `percent` of full scale. They are measured before
// the first Read, which takes a while for a long sound. Sounds with the same `name` are measured only once; it may be
// empty.
LSoundSource NormalizeSound(const LSoundSource& input, std::vector<LSoundPart> parts, double percent,
                            const std::string& name = {});
