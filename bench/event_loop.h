#pragma once

#include "platform/loop.h"

// Handles all waiting events, which also paints what has changed.
inline void HandleEvents() {
    while (platform::runOnce(0) == platform::Pass::Handled) {
    }
}
