// Runs a dialog on the main thread while a script acts as the user.
#pragma once

#include <functional>

#include <gmock/gmock.h>

#include "gui/windows/dialog.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "tests/support/scratch.h"

class DialogsTest : public testing::Test {
protected:
    // Runs `dialog` as a command of a window would. The script begins when a modal window opens.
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
