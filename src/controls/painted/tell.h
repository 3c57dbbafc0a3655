// How painted controls tell their owner what the user does.
#pragma once

#include <functional>

#include "gui/paint/paint_control.h"

// False: the owner has taken the control away meanwhile.
inline bool Tell(const LPaintControl& control, std::function<void()> listener) {
    const platform::Weak<platform::View> view = control.GetView();
    if (listener) listener();
    return GetPaintControlOfView(view.get());
}
