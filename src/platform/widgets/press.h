// Follows the mouse, for controls that draw themselves.
#pragma once

#include "platform/controls.h"
#include "platform/look.h"

namespace platform {

struct Press {
    enum Step { Nothing, Began, Moved, Ended };

    bool over = false;  // true if the pointer is over the control; not updated during a press on another view
    bool held = false;  // true if the left button was pressed on the control and is still down

    // Call it for each mouse event; tells what the event means to the control. Each press begins and ends exactly once.
    // If the release is lost, since a drag has started or the control was hidden, the next event ends the press.
    Step follow(View& control, const MouseEvent& event);

    look::State state(const Control& control) const;
};

// True if the mouse button was released over the control.
bool isClick(const View& control, const MouseEvent& event);

Rect drawnArea(const Control& control);  // the bounds without the insets

}  // namespace platform
