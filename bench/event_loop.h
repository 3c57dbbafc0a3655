#pragma once

#include "platform/loop.h"

// Shows what a change did to the windows, as the event loop does between two events of the user.
inline void HandleEvents() {
    while (platform::runOnce(0) == platform::Pass::Handled) {
    }
}
