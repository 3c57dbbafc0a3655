#pragma once

#include <optional>

#include "model/project.h"

class LWindow;

// Asks which composition is to be shown in the active one. Those that would then contain themselves aren't offered.
std::optional<MVSerial> RunCompositionListDialog(LWindow* owner, const MVProject& project);
