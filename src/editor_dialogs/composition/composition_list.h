#pragma once

#include <optional>

#include "model/project.h"

class LWindow;

// Asks which composition to nest in the active one. Compositions that would then contain themselves aren't offered.
std::optional<MVSerial> RunCompositionListDialog(LWindow* owner, const MVProject& project);
