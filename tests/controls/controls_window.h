// A window for testing controls. Each test builds its content, and the window records the commands.
#pragma once

#include <functional>
#include <vector>

#include <gmock/gmock.h>

#include "gui/windows/dialog.h"
#include "platform/loop.h"
#include "platform/testing.h"

class ControlsWindow : public LDialog {
public:
    void Build() override {
        if (build) build();
    }
    void OnCommand(int id, int notifyCode) override {
        // Recorded before the callback runs, since that may destroy the window. kCommandReady
        // stays out of the log but still reaches the callback and the base class.
        if (id != kCommandReady) commands.push_back(id);
        if (command) command(id);
        LDialog::OnCommand(id, notifyCode);
    }
    std::vector<int> TakeCommands() { return std::exchange(commands, {}); }

    std::function<void()> build;
    std::function<void(int id)> command;
    std::vector<int> commands;
};

class ControlsTest : public testing::Test {
protected:
    // Shows the window and runs the script.
    void Drive(const std::function<void(platform::Driver&)>& script) {
        // The script runs between showing and destroying the window. The log is cleared after
        // settle, so commands sent while the window opens are not counted.
        EXPECT_EQ(platform::runDriven([&](platform::Driver& user) {
                      user.onMain([&] {
                          window.CreateNativeWindow(size, platform::Window::Titled);
                          window.ShowModeless(nullptr, LPlacement::OnScreen);
                      });
                      user.settle();
                      window.commands.clear();
                      script(user);
                      user.onMain([&] { window.DestroyWindow(); });
                  }),
                  0);
    }

    // The app is declared before the window, so it is built first and destroyed last.
    platform::App app{"test"};
    platform::Size size{500, 400};
    ControlsWindow window;
};
