// The artwork of the character wizard: the figures as drawn, before the user changes anything.
#pragma once

#include <optional>
#include <span>

#include "canvas/character/character.h"
#include "platform/geometry.h"

// Outlines are path data of one closed figure, a move and curves. All of a figure lies on one sheet, so that the paths
// can be pasted into a drawing program and back: x runs from the middle of the body, y down to the ground.
struct LCharacterDrawing {
    LCharacterPart part;
    platform::Point joint;  // where it is fixed to the part that carries it, and around which it turns
    const char* outline;
    std::optional<LCharacterColor> color = {};  // where it differs from that of other figures
};

inline constexpr double kCharacterGround = 1400;

std::span<const LCharacterDrawing> GetCharacterDrawings(LCharacterBody body);  // from the back to the front
