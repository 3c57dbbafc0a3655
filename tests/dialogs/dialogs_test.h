// Runs a dialog on the main thread while a script plays the user.
#pragma once

#include <functional>

#include <gmock/gmock.h>

#include "gui/windows/dialog.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "tests/support/scratch.h"

class DialogsTest : public testing::Test {
protected:
    // `dialog` runs in a window that owns it, as from one of its commands; the script begins when something modal
    // shows.
    void Drive(const std::function<void()>& dialog, const std::function<void(platform::Driver&)>& script) {
        bool over = false;
        EXPECT_EQ(platform::runDriven([&](platform::Driver& user) {
                      user.onMain([&] {
                          owner.CreateNativeWindow({800, 600}, platform::Window::Titled);
                          owner.ShowModeless(nullptr, LPlacement::OnScreen);
                          platform::post([&] {
                              dialog();
                              over = true;
                          });
                      });
                      EXPECT_TRUE(user.waitFor([&] { return platform::modalWindow() || over; }));
                      script(user);
                      EXPECT_TRUE(user.waitFor([&] { return over; }));
                      user.onMain([&] { owner.DestroyWindow(); });
                  }),
                  0);
    }

    platform::App app{"test"};
    LWindow owner;
};
