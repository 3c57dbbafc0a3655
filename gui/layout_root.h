// What a dialog asks of the table that places its controls.
#pragma once

#include "platform/geometry.h"

class LLayoutRoot {
public:
    virtual ~LLayoutRoot() = default;
    virtual platform::Size Measure() = 0;          // the least room in which all of it fits
    virtual void Layout(platform::Rect area) = 0;  // in the window's content
    virtual platform::Size GetSize() const = 0;    // what it needed in the last Layout; more than the area: too narrow
};
