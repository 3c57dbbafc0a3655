// Calculates where tips open on the screen.
#pragma once

#include "platform/geometry.h"

// The frame of a tip, the box with its text, and the point of the frame that touches the explained object. That point
// is given as parts of the frame's size: 0 0 is the top left corner, 0.5 1 the middle of the lower edge.
struct LTipPlace {
    platform::Rect frame, box;
    double across = 0, down = 0;

    platform::Point Anchor() const { return {frame.x + across * frame.w, frame.y + down * frame.h}; }
};

// Places the tip below the point, or above if there is no room; to the left if there is no room on the right. `arrow`
// is the distance between point and box. `before` is the old place: the tip stays on that side of the point as long as
// it fits.
LTipPlace PlaceTipAtPoint(platform::Point point, platform::Size box, double arrow, platform::Rect screen,
                          const LTipPlace* before = nullptr);

// Places the tip below the control. If it doesn't fit there: above, to the left, or to the right.
LTipPlace PlaceTipAtControl(platform::Rect control, platform::Size box, double arrow, platform::Rect screen);
