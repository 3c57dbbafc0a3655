// Dialogs that open after a click on "Другое" in the lists of sizes and frame rates. They return nothing if the user
// has cancelled.
#pragma once

#include <optional>

#include "corelib/base/geometry.h"

class LWindow;

// With `keepsRatio`, users can keep the aspect ratio of `size`. Changing one side then changes the other one, too.
std::optional<LSize> RunResolutionDialog(LWindow* owner, LSize size, bool keepsRatio);

struct LFrameRateChoice {
    double rate = 30;
    bool isConstant = false;  // if false, `rate` is the highest frame rate
};
std::optional<LFrameRateChoice> RunFrameRateDialog(LWindow* owner, double rate, bool constantOnly);
