// Where a tip opens: sums with rectangles on the screen.
#pragma once

#include "platform/geometry.h"

// The tip's frame around its box, and where the frame touches what the tip tells of. The numbers say which part of the
// frame lies before that point: 0 0 is the top left corner, 0.5 1 the middle of the lower edge.
struct LTipPlace {
    platform::Rect frame, box;
    double across = 0, down = 0;

    platform::Point Anchor() const { return {frame.x + across * frame.w, frame.y + down * frame.h}; }
};

// `arrow`: the room between the point and the box. Below the point where that fits, else above it; at the left where
// there is no room at the right. As long as it fits, it stays on the side where it was.
LTipPlace PlaceTipAtPoint(platform::Point point, platform::Size box, double arrow, platform::Rect screen,
                          const LTipPlace* before = nullptr);

// Below the control, else above it, at its left, at its right.
LTipPlace PlaceTipAtControl(platform::Rect control, platform::Size box, double arrow, platform::Rect screen);
