/*
 * Checks editing in place: a field that is hidden until the edit begins and keeps the main menu
 * disabled while it lasts. The order is prepare, begin, end. Return, Tab or a click elsewhere only
 * sends the commit command, and Escape the cancel one; the owner's command handler has to end the
 * edit. The enabled flag of the menu's one item tells whether the menu is locked. Some cases
 * replace the handler, to look at the moment of the command or to keep the field open.
 */
#include "gui/input/menu_lock.h"
#include "tests/controls/controls_window.h"

using platform::Driver;
using platform::makeRef;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int kField = 1, kButton = 2, kCommit = 10, kCancel = 11;

class InPlaceEditTest : public ControlsTest {
protected:
    InPlaceEditTest() {
        menu->items = {makeRef<platform::MenuItem>()};
        SetMainMenu(menu);
        window.build = [this] {
            window.CreateEdit(kField, {}, {10, 10, 100, 24});
            window.SetControlCommandId(kField, kCommit, LControlEvent::Commit);
            window.SetControlCommandId(kField, kCancel, LControlEvent::Cancel);
            // Losing the focus sends no command of its own, so a click elsewhere can be expected
            // to give kCommit and nothing else.
            window.SetControlCommandId(kField, kNoCommand, LControlEvent::FocusLost);
            window.CreateButton(kButton, "Кнопка", {}, {10, 50, 100, 24});
            // Needs the field created above, and leaves it hidden until BeginInPlaceEdit.
            window.PrepareInPlaceEdit(kField);
        };
        window.command = [this](int id) {
            if (id == kCommit) text = window.GetEditText(kField);
            if (id == kCommit || id == kCancel) window.EndInPlaceEdit(kField);
        };
    }
    // Takes the menu out of use before the fixture's reference to it goes, so the next test does
    // not start with it.
    ~InPlaceEditTest() override { SetMainMenu(nullptr); }

    void Begin(Driver& user) {
        user.onMain([&] {
            window.SetControlText(kField, "было");
            window.BeginInPlaceEdit(kField);
            // The second call must not lock the menu twice: a single EndInPlaceEdit has to wake it
            // again. Selecting all the text then lets typing replace "было".
            window.BeginInPlaceEdit(kField);
            window.SelectAllText(kField);
        });
        EXPECT_FALSE(MenuIsAwake());
        EXPECT_TRUE(IsShown());
    }
    bool MenuIsAwake() const { return menu->items[0]->enabled; }
    bool IsShown() const { return !window.FindControl(kField)->hidden(); }

    const platform::Ref<platform::Menu> menu = makeRef<platform::Menu>();
    std::string text;
};

}  // namespace

TEST_F(InPlaceEditTest, ReturnCommitsAndEscapeCancels) {
    Drive([&](Driver& user) {
        EXPECT_FALSE(IsShown());
        Begin(user);
        user.type("стало");
        user.key("Return");
        EXPECT_EQ(text, "стало");
        EXPECT_FALSE(IsShown());
        EXPECT_TRUE(MenuIsAwake());
        EXPECT_EQ(window.TakeCommands().back(), kCommit);

        Begin(user);
        user.key("Escape");
        EXPECT_EQ(window.TakeCommands().back(), kCancel);
        EXPECT_TRUE(MenuIsAwake());
    });
}

// Otherwise Shift+Tab would go forwards if Shift is released first.
TEST_F(InPlaceEditTest, TabCommitsWhenItIsPressed) {
    bool wasPressed = false;
    window.command = [&](int id) {
        if (id != kCommit) return;
        // The handler runs while the key event is being handled, so currentKey() tells which half
        // of the keystroke sent the command.
        wasPressed = platform::currentKey()->kind == platform::KeyEvent::Down;
        window.EndInPlaceEdit(kField);
    };
    Drive([&](Driver& user) {
        Begin(user);
        user.key("Shift+Tab");
        EXPECT_TRUE(wasPressed);
        EXPECT_FALSE(IsShown());
    });
}

TEST_F(InPlaceEditTest, AClickElsewhereCommitsAndDoesNoMore) {
    Drive([&](Driver& user) {
        Begin(user);
        user.click({.tag = kField});  // inside the field: moves the caret
        EXPECT_TRUE(IsShown());
        // The press that leaves the field sends nothing yet. Its release brings kCommit without
        // kButton, so the whole click is spent on ending the edit, and it takes a second click to
        // use the button.
        user.press({.tag = kButton});
        EXPECT_THAT(window.TakeCommands(), IsEmpty());
        user.releaseButton();
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kCommit));
        user.click({.tag = kButton});
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kButton));
    });
}

// The field stays open while its owner shows a dialog.
TEST_F(InPlaceEditTest, ADialogGetsItsInput) {
    // Counts the commits, as opening the dialog must not send another one while the first is still
    // being handled.
    int asked = 0;
    window.command = [&](int id) {
        if (id != kCommit) return;
        ++asked;
        struct Question : LDialog {
            void Build() override { CreateOkButton("OK", {10, 10, 100, 24}); }
        };
        // The handler stays inside RunModal while the script clicks OK. It does not call
        // EndInPlaceEdit, so the edit goes on. The "!" typed later is added to "стало", which
        // shows that the text does not come back selected.
        if (Question().RunModal(&window, {.width = 200, .height = 100})) text = window.GetEditText(kField);
    };
    Drive([&](Driver& user) {
        Begin(user);
        user.type("стало");
        user.key("Return");
        user.click({.tag = kCommandOK});
        EXPECT_EQ(text, "стало");
        EXPECT_EQ(asked, 1);
        user.type("!");
        EXPECT_EQ(window.GetEditText(kField), "стало!") << "and goes on";
    });
}

// The menu may be disabled for another dialog. Then the end of the edit must not enable it.
TEST_F(InPlaceEditTest, OnlyItsOwnEndWakesTheMenu) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            // Locks the menu by itself until the end of this block. No edit has begun, so ending
            // and disabling one here has nothing to release.
            const LModalMenuLock dialog;
            window.EndInPlaceEdit(kField);
            window.DisableInPlaceEdit(kField);
            EXPECT_FALSE(MenuIsAwake());
        });
        EXPECT_TRUE(MenuIsAwake());
        // DisableInPlaceEdit undid the preparation, so this call neither shows the field nor locks
        // the menu.
        user.onMain([&] { window.BeginInPlaceEdit(kField); });
        EXPECT_FALSE(IsShown()) << "until it is prepared again";
        EXPECT_TRUE(MenuIsAwake());
    });
}

TEST_F(InPlaceEditTest, EndsWithItsWindow) {
    Drive([&](Driver& user) {
        Begin(user);
        // No command handler ends the edit here. The window has to give up the menu lock as it
        // goes, or the menu would stay disabled with no field left to end.
        user.onMain([&] { window.DestroyWindow(); });
        EXPECT_TRUE(MenuIsAwake());
    });
}
