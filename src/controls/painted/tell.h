// Calls the event handlers of painted controls.
#pragma once

#include <functional>

#include "gui/paint/paint_control.h"

// Returns false if the owner has detached the control in the meantime.
inline bool Tell(const LPaintControl& control, std::function<void()> listener) {
    const platform::Weak<platform::View> view = control.GetView();
    if (listener) listener();
    return GetPaintControlOfView(view.get());
}
