// Dialogs behind "Другое" in the lists of sizes and frame rates. None: the user has cancelled.
#pragma once

#include <optional>

#include "corelib/base/geometry.h"

class LWindow;

// With keepsRatio the shape of the given size can be kept: each side then follows the other.
std::optional<LSize> RunResolutionDialog(LWindow* owner, LSize size, bool keepsRatio);

struct LFrameRateChoice {
    double rate = 30;
    bool isConstant = false;  // else it is the highest
};
std::optional<LFrameRateChoice> RunFrameRateDialog(LWindow* owner, double rate, bool constantOnly);
