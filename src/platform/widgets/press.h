// How controls that draw themselves follow the pointer.
#pragma once

#include "platform/controls.h"
#include "platform/look.h"

namespace platform {

struct Press {
    enum Step { Nothing, Began, Moved, Ended };

    bool over = false;  // the pointer; during a press elsewhere nobody tells
    bool held = false;  // the left button went down here

    // What the event means to the control. Every press ends once, also when its release is lost: a drag took over, or
    // the control was hidden.
    Step follow(View& control, const MouseEvent& event);

    look::State state(const Control& control) const;
};

// Released over the control.
bool isClick(const View& control, const MouseEvent& event);

Rect drawnArea(const Control& control);  // the bounds without the insets

}  // namespace platform
