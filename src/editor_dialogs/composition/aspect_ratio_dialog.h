#pragma once

#include <optional>

#include "imaging/core/image_format.h"

class LWindow;

// A ratio of the user's own, as it was typed: 32 : 18 isn't reduced.
std::optional<LAspectRatio> RunCustomAspectRatioDialog(LWindow* owner, LAspectRatio ratio);
