// Normalisation: brings a sound to a given peak level.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "audio/core/source.h"

struct LSoundPart {
    int64_t start, end;  // milliseconds
};

// Parts of one sound that are normalized together. Sources share them, since a cut recording can have thousands.
struct LSoundParts {
    explicit LSoundParts(std::vector<LSoundPart> all);  // they may overlap

    std::vector<LSoundPart> parts;  // in order, without overlaps
    std::string name;               // equal names mean equal parts
};

// Scales the sound so that the loudest sample in the given parts has `percent` of full scale. They are measured before
// the first Read, which takes a while for a long sound. Sounds with the same `name` and parts are measured only once;
// it may be empty.
LSoundSource NormalizeSound(const LSoundSource& input, std::shared_ptr<const LSoundParts> parts, double percent,
                            const std::string& name = {});
