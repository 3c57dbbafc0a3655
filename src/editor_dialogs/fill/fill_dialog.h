#pragma once

#include <optional>

#include "editor_dialogs/fill/fill_button.h"

// Asks beside the pointer how to fill a shape. Returns the same fill if the user changes nothing.
std::optional<MVFill> RunFillDialog(LWindow* owner, const MVFill& fill);
