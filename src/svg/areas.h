// Joins areas, such as clip paths inside each other, or the white and black parts of a mask.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

#include "paint/path_builder.h"
#include "platform/areas.h"

void RenewSvgJoins();  // call it at the start of a drawing, whose joins may only take a certain time together

// `join`: platform::unite, subtract or intersect. Nothing if it would take too long.
std::optional<LPathBuilder> JoinSvgAreas(platform::Path (*join)(platform::Area, platform::Area), const LPathBuilder& a,
                                         const LPathBuilder& b);

constexpr platform::Bounds kNoSvgBox = {HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};  // contains nothing
inline platform::Bounds UniteSvgBoxes(const platform::Bounds& a, const platform::Bounds& b) {
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}
inline platform::Bounds IntersectSvgBoxes(const platform::Bounds& a, const platform::Bounds& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}
