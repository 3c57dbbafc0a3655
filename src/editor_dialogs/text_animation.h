// Asks how a new text is animated, and for how long.
#pragma once

#include <cstdint>
#include <optional>

class LWindow;

struct MVTextAnimationChoice {
    enum Kind { Typewriter, Motion, Wave };

    int kind = Typewriter;
    int64_t duration = 3000;       // milliseconds
    bool fitsComposition = false;  // the composition becomes as long as this, and none of its objects stays longer
};
std::optional<MVTextAnimationChoice> RunTextAnimationDialog(LWindow* owner, int64_t compositionDuration);
