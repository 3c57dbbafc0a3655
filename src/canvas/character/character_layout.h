// A character's parts as they are seen: the preview paints them, and the composition gets its objects from them.
#pragma once

#include <vector>

#include "canvas/character/character.h"
#include "paint/path_builder.h"

struct LPlacedPart {
    LCharacterPart part;
    std::optional<LCharacterPart> carrier;  // the nearest that this figure has
    LCharacterColor color;
    LPathPoint joint;
    std::vector<LPathPoint> outline;  // a start, then triples of two controls and an end; closed
};

// From the back to the front, in the units of the drawings: the feet stand on kCharacterGround.
std::vector<LPlacedPart> LayOutCharacter(const LCharacter& character);
