#pragma once

#include <optional>

#include "editor_dialogs/fill/fill_button.h"

// Asks how a shape is filled, beside the pointer. What isn't touched comes back as it was.
std::optional<MVFill> RunFillDialog(LWindow* owner, const MVFill& fill);
