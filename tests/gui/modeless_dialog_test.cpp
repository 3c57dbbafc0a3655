/*
 * Checks how long a modeless dialog lives beside its owner. One created as floating stays open
 * while the user works in the owner and ends with Escape. One created as a popup ends by itself
 * when the owner is activated, closes, is minimised or starts to be resized, unless automatic
 * closing is turned off. The dialog keeps the code it ended with, so the tests can tell a
 * cancelled dialog from one that never ended.
 */
#include "gui/windows/modeless_dialog.h"

#include <gmock/gmock.h>

#include "platform/loop.h"
#include "platform/testing.h"

using platform::Driver;

namespace {

struct Popup : LModelessDialog {
    void Build() override {
        SetTitle("popup");
        SetClientSize({120, 80});
    }
    void EndDialog(int code) override {
        // Stored in the test's own member, so that it can still be read after the window is gone.
        ended = code;
        LModelessDialog::EndDialog(code);
    }
    int ended = 0;
};

class ModelessDialogTest : public testing::Test {
protected:
    ModelessDialogTest() {
        owner_.CreateNativeWindow({400, 300}, platform::Window::Titled | platform::Window::Resizable);
        owner_.SetTitle("owner");
        owner_.ShowWindow(true);
    }

    platform::App app_{"test"};
    LWindow owner_;
    Popup popup_;
};

}  // namespace

TEST_F(ModelessDialogTest, FloatsUntilItIsClosed) {
    ASSERT_TRUE(popup_.CreateFloating(owner_));
    EXPECT_FALSE(popup_.IsVisible()) << "its caller shows it, in its place";
    EXPECT_EQ(platform::runDriven([&](Driver& user) {
                  user.onMain([&] {
                      popup_.MoveWindow({500, 300, 120, 80});
                      popup_.ShowWindow(true);
                  });
                  user.settle();  // the desktop needs time to give it the keyboard
                  user.onMain([&] { owner_.ShowWindow(true); });
                  EXPECT_TRUE(user.waitFor([&] { return owner_.IsActive(); }));
                  EXPECT_TRUE(popup_.IsVisible()) << "the user goes on in the owner";
                  user.onMain([&] { popup_.ShowWindow(true); });
                  EXPECT_TRUE(user.waitFor([&] { return popup_.IsActive(); }));
                  user.key("Escape");
                  EXPECT_FALSE(popup_.IsCreated());
                  EXPECT_EQ(popup_.ended, kCommandCancel);
                  user.onMain([&] { owner_.DestroyWindow(); });
              }),
              0);
}

TEST_F(ModelessDialogTest, ClosesItself) {
    // Apart from the first, these only send the owner's notification. The owner itself stays open,
    // so the same window serves all the rounds.
    const std::pair<const char*, std::function<void()>> reasons[] = {
        {"the user turns to another window", [&] { owner_.ShowWindow(true); }},
        {"the owner goes", [&] { owner_.GetNativeWindow()->willClose.Notify(); }},
        {"the owner is minimised", [&] { owner_.GetNativeWindow()->willMinimise.Notify(); }},
        {"the user resizes the owner", [&] { owner_.GetNativeWindow()->resizeStarted.Notify(); }},
    };
    const auto script = [&](Driver& user) {
        // The second round is the counterpart: the same events must leave the dialog open and its
        // code at 0.
        for (const bool autoClose : {true, false}) {
            for (const auto& [reason, happens] : reasons) {
                user.onMain([&] {
                    popup_.CreatePopup(owner_);
                    popup_.ShowWindow(true);
                });
                user.settle();
                user.onMain([&] {
                    popup_.SetAutoClose(autoClose);
                    // The dialog object is used again in each round, so the code of the last one
                    // must be cleared before the event.
                    popup_.ended = 0;
                    happens();
                });
                user.settle();
                EXPECT_EQ(popup_.IsCreated(), !autoClose) << reason;
                EXPECT_EQ(popup_.ended, autoClose ? kCommandCancel : 0) << reason;
                // Needed for the rounds without automatic closing, where the dialog is still open
                // and would be in the way of the next CreatePopup.
                user.onMain([&] { popup_.DestroyWindow(); });
            }
        }
        user.onMain([&] { owner_.DestroyWindow(); });
    };
    EXPECT_EQ(platform::runDriven(script), 0);
}
