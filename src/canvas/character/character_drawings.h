// The drawings of the character wizard: all figures with their original proportions.
#pragma once

#include <optional>
#include <span>

#include "canvas/character/character.h"
#include "platform/geometry.h"

// Each outline is path data of a single closed figure, with one move followed by curves. All parts of a figure use the
// same coordinates, so they can be copied into a drawing program and back. x counts from the middle of the body, y
// downwards to the ground.
struct LCharacterDrawing {
    LCharacterPart part;
    platform::Point joint;  // the point where it is attached to its carrier, and around which it turns
    const char* outline;
    std::optional<LCharacterColor> color = {};  // set if the colour differs from that of other figures
};

inline constexpr double kCharacterGround = 1400;

std::span<const LCharacterDrawing> GetCharacterDrawings(LCharacterBody body);  // ordered from back to front
