// Dialogs that open after a click on "Другое" in the lists of sizes and frame rates. They return nothing if the user
// has cancelled.
#pragma once

#include <optional>

#include "corelib/base/geometry.h"

class LWindow;

// With a `ratio` of width to height, users can keep it: changing one side then changes the other one, too.
std::optional<LSize> RunResolutionDialog(LWindow* owner, LSize size, double ratio = 0);

struct LFrameRateChoice {
    double rate = 30;
    bool isConstant = false;  // if false, `rate` is the highest frame rate
};
std::optional<LFrameRateChoice> RunFrameRateDialog(LWindow* owner, double rate, bool constantOnly);
