// Runs a script on an open window and closes everything afterwards.
#pragma once

#include <functional>

#include <gtest/gtest.h>

#include "gui/windows/window.h"
#include "platform/testing.h"

inline void DriveWindow(LWindow& window, const std::function<void(platform::Driver&)>& script) {
    EXPECT_EQ(platform::runDriven([&](platform::Driver& user) {
                  script(user);
                  user.onMain([&] { window.DestroyWindow(); });
              }),
              0);
}
