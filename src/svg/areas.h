// Joins areas, such as clip paths inside each other, or the white and black parts of a mask.
#pragma once

#include <optional>

#include "paint/path_builder.h"
#include "platform/areas.h"

void RenewSvgJoins();  // call it at the start of a drawing, whose joins may only take a certain time together

// `join`: platform::unite, subtract or intersect. Nothing if it would take too long.
std::optional<LPathBuilder> JoinSvgAreas(platform::Path (*join)(platform::Area, platform::Area), const LPathBuilder& a,
                                         const LPathBuilder& b);
