#pragma once

#include <optional>

#include "imaging/core/image_format.h"

class LWindow;

// Asks for a custom ratio. It is returned as typed: 32 : 18 isn't reduced.
std::optional<LAspectRatio> RunCustomAspectRatioDialog(LWindow* owner, LAspectRatio ratio);
