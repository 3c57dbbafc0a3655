#pragma once

#include <optional>

#include "corelib/base/color.h"

class LWindow;

// The colour dialog: the user adjusts channels, uses the palette, or picks a colour from the screen. A colour that the
// user doesn't change is returned exactly as it was.
std::optional<LGuiColorAlpha> RunColorPickerDialog(LWindow* owner, LGuiColorAlpha color, bool withAlpha = false);
