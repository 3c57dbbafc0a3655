// The parts of a character in their final places. The preview paints them, and the composition's objects are made from
// them.
#pragma once

#include <vector>

#include "canvas/character/character.h"
#include "paint/path_builder.h"

struct LPlacedPart {
    LCharacterPart part;
    std::optional<LCharacterPart> carrier;  // the nearest carrier that the figure has
    LCharacterColor color;
    platform::Point joint;
    std::vector<platform::Point> outline;  // closed: a start point, then groups of two control points and an end point
};

// Returns the parts from back to front, in the coordinates of the drawings. The feet are at kCharacterGround.
std::vector<LPlacedPart> LayOutCharacter(const LCharacter& character);
