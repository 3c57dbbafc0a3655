#pragma once

#include <optional>

#include "corelib/base/color.h"

class LWindow;

// The dialog for colours that are chosen with care: by their channels, from a palette of the user's own, or from
// anywhere on the screen. A colour that isn't touched comes back as it was.
std::optional<LGuiColorAlpha> RunColorPickerDialog(LWindow* owner, LGuiColorAlpha color, bool withAlpha = false);
