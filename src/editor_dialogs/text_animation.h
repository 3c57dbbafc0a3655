// Asks for the animation of a new text, and for its duration.
#pragma once

#include <cstdint>
#include <optional>

class LWindow;

struct MVTextAnimationChoice {
    enum Kind { Typewriter, Motion, Wave };

    int kind = Typewriter;
    int64_t duration = 3000;       // in milliseconds
    bool fitsComposition = false;  // true: the composition gets this duration, and longer objects are cut
};
std::optional<MVTextAnimationChoice> RunTextAnimationDialog(LWindow* owner, int64_t compositionDuration);
