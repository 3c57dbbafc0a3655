// Tells a drag from a click with a tremble: a drag begins once the pointer has moved far enough from the press. From
// then on each point counts.
#pragma once

#include <cmath>

#include "platform/geometry.h"

class MVDragStart {
public:
    explicit MVDragStart(platform::Point pressedAt) : pressedAt_(pressedAt) {}

    bool HasBegun(platform::Point at) {
        constexpr double kDragDistance = 4;
        hasBegun_ = hasBegun_ || std::hypot(at.x - pressedAt_.x, at.y - pressedAt_.y) >= kDragDistance;
        return hasBegun_;
    }

private:
    const platform::Point pressedAt_;
    bool hasBegun_ = false;
};
