// The commands that controls send to their window, by mouse and by keyboard.
#include "controls/lists/tab_view.h"
#include "controls/text/edit_view.h"
#include "platform/clipboard.h"
#include "tests/controls/controls_window.h"

using platform::Driver;
using platform::Point;
using platform::Rect;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// These numbers are the control ids, the driver's tags and the commands that controls send unless
// told otherwise. kArrow has no tag of its own in the scripts: it is reached through the right end
// of kButton.
enum Id { kButton = 1, kArrow, kCheck, kFirst, kSecond, kList, kCombo, kSlider, kField, kLink, kText, kLast };

class CommandsTest : public ControlsTest {
protected:
    // Only stores the closure. The controls are made when the window calls Build, so a test can
    // still put other content in window.build before Drive. ByKeyboard walks the controls in the
    // order in which they are created here.
    CommandsTest() {
        window.build = [this] {
            // Rows are 24 high and 30 apart, so row 3 starts at y 100. They end at x 210, which
            // leaves room for the text view at 230.
            const auto row = [](int number) { return Rect{10, 10 + 30.0 * number, 200, 24}; };
            window.CreateDropDownButton(kButton, kArrow, "Добавить", {}, row(0));
            window.CreateCheckBox(kCheck, "Сетка", row(1));
            window.CreateRadioButton(kFirst, "Слева", row(2));
            window.CreateRadioButton(kSecond, "Справа", row(3));
            window.CreatePullDownList(kList, row(4));
            window.AddPullDownItems(kList, {"Один", "Два"});
            window.CreateComboBox(kCombo, row(5));
            window.AddComboItems(kCombo, {"10", "20"});
            window.CreateTrackBar(kSlider, false, row(6));
            window.CreateEdit(kField, {}, row(7));
            window.CreateHyperLink(kLink, "Подробнее", {}, row(8));
            window.CreateEditView(kText, {}, {230, 10, 200, 100});
        };
    }
};

}  // namespace

TEST_F(CommandsTest, ByMouse) {
    Drive([&](Driver& user) {
        // Takes the log and empties it, so each step answers for its own commands only.
        const auto expect = [&](std::vector<int> commands, const char* what) {
            EXPECT_EQ(window.TakeCommands(), commands) << what;
        };
        user.click({.tag = kButton, .at = Point{50, 12}});
        expect({kButton}, "a button");
        user.click({.tag = kButton, .at = Point{195, 12}});
        expect({kArrow}, "its arrow");
        // Pressed on one control and released over another: neither of them sends anything.
        user.drag({.tag = kButton, .at = Point{50, 12}}, {.tag = kCheck});
        expect({}, "let go elsewhere");
        user.click({.tag = kCheck});
        expect({kCheck}, "a check box");
        user.click({.tag = kSecond});
        expect({kSecond}, "a radio button");
        user.click({.tag = kList});
        user.key("Down");
        user.key("Return");
        expect({kList}, "a list");
        // The right end opens the list. Choosing an item leaves the combo box with the focus,
        // which is why the press on the slider yields a second kCombo before kSlider.
        user.click({.tag = kCombo, .at = Point{195, 12}});
        user.key("Down");
        user.key("Return");
        expect({kCombo}, "a combo box");
        user.click({.tag = kSlider, .at = Point{150, 12}});
        expect({kCombo, kSlider}, "a slider, and the end of typing before it");
        user.click({.tag = kField});
        user.type("ab");
        // This point lies outside all controls. The two letters give one command each, and leaving
        // the field gives the third.
        user.click({.at = Point{480, 380}});
        expect({kField, kField, kField}, "a field, until something else is pressed");
        user.click({.tag = kLink, .at = Point{20, 10}});
        expect({kLink}, "a link");
        user.click({.tag = kText});
        user.type("a");
        expect({kText}, "a text");
    });
    EXPECT_EQ(window.GetView(), nullptr);
}

// The window opens with the focus on the button, so Space and Down give kButton and kArrow. Each
// Tab then moves on by one control, with the two radio buttons as a single stop where Down picks
// the second. The combo box and the field appear twice, once for the change and once for being
// left. At the end Shift+Tab goes back from the text to the link, which Return follows.
TEST_F(CommandsTest, ByKeyboard) {
    std::vector<int> commands;
    Drive([&](Driver& user) {
        for (const char* key : {"Space", "Down", "Tab", "Space", "Tab", "Down", "Tab", "Space", "Down", "Return", "Tab",
                                "Down", "Down", "Return", "Tab", "Right", "Tab"})
            user.key(key);
        user.type("a");
        for (const char* key : {"Tab", "Space", "Tab"}) user.key(key);
        user.type("a");
        user.key("Shift+Tab");
        user.key("Return");
        // Taken before Drive destroys the window, so nothing sent while closing can get into the
        // list.
        commands = window.TakeCommands();
    });
    EXPECT_THAT(commands, ElementsAre(kButton, kArrow, kCheck, kSecond, kList, kCombo, kCombo, kSlider, kField, kField,
                                      kLink, kText, kLink));
}

// Commands stand for what the user does. A program that sets a value in answer to a command would
// otherwise receive another one.
TEST_F(CommandsTest, WhatTheProgramSetsSendsNothing) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            window.SetCheck(kSecond, true);
            window.SetPullDownSelection(kList, 1);
            window.SetComboSelection(kCombo, 1);
            window.SetTrackBarPos(kSlider, 50);
            window.SetControlText(kField, "text");
            window.SetControlText(kText, "text");
        });
        EXPECT_THAT(window.TakeCommands(), IsEmpty());
    });
}

TEST_F(CommandsTest, OtherEventsOnRequest) {
    // Numbers above those of the enum, so that a command sent under a control's own id would show
    // up as a difference.
    constexpr int kPress = 101, kRelease = 102, kOpen = 103, kClose = 104, kFocus = 105, kRight = 106, kEnter = 107;
    Drive([&](Driver& user) {
        user.onMain([&] {
            window.SetControlCommandId(kCheck, kPress, LControlEvent::Press);
            window.SetControlCommandId(kCheck, kRelease, LControlEvent::Release);
            window.SetControlCommandId(kList, kOpen, LControlEvent::MenuOpen);
            window.SetControlCommandId(kList, kClose, LControlEvent::MenuClose);
            window.SetControlCommandId(kField, kFocus, LControlEvent::FocusLost);
            window.SetControlCommandId(kField, kRight, LControlEvent::RightClick);
            window.SetControlCommandId(kField, kEnter, LControlEvent::Commit);
            window.SetControlCommandId(kSlider, kRelease, LControlEvent::Release);
        });
        // Press and release are both told by the control where the drag began, even though the
        // button comes up over another one. As this is no click, kCheck itself is absent.
        user.drag({.tag = kCheck}, {.tag = kSecond});
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kPress, kRelease));
        // Escape closes the menu without a choice, so kList is not sent.
        user.click({.tag = kList});
        user.key("Escape");
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kOpen, kClose));
        user.click({.tag = kField}, 1);
        // With a default button in place, Return has two possible takers. The field's Commit comes
        // first and uses it up. kFocus follows at once, and comes again when the slider is
        // pressed.
        user.onMain([&] { window.SetDefaultButton(kButton); });
        user.key("Return");
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kRight, kEnter, kFocus)) << "and nothing of the default button";
        user.click({.tag = kSlider, .at = Point{8, 12}});  // on the knob, which therefore stays in place
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kFocus, kRelease));
    });
}

// A command may close the window that contains its control.
TEST_F(CommandsTest, EndOfTheWindow) {
    // Each round builds the window anew in the same ControlsWindow object, which belongs to the
    // fixture and outlives its native window. Drive calls DestroyWindow once more at the end of
    // the script, so that call also has to work on a closed window.
    for (const int id : {kButton, kCheck, kSecond, kList, kCombo, kSlider, kField, kLink, kText}) {
        window.command = [&](int command) {
            if (command == id) window.DestroyWindow();
        };
        Drive([&](Driver& user) {
            user.click({.tag = id, .at = Point{id == kCombo ? 195.0 : 50.0, 12}});
            // A click only opens these two; the command comes with the choice of an item. The
            // fields below likewise send theirs only for a typed letter.
            if (id == kList || id == kCombo) {
                user.key("Down");
                user.key("Return");
            }
            if (id == kField || id == kText) user.type("a");
            EXPECT_EQ(window.GetView(), nullptr) << id;
        });
    }
}

TEST_F(CommandsTest, TabsTellBeforeAndAfter) {
    constexpr int kTabs = 50, kBefore = 51, kAfter = 52;
    window.build = [&] {
        LTabView* const tabs = window.CreateTabView(kTabs, {10, 10, 300, 200});
        tabs->AddTab("Видео");
        tabs->AddTab("Звук");
        window.SetControlCommandId(kTabs, kBefore, LControlEvent::Press);
        // Without an event the number replaces the usual command, the one sent after the change.
        // kTabs itself is therefore not expected.
        window.SetControlCommandId(kTabs, kAfter);
    };
    Drive([&](Driver& user) {
        user.click({.tag = kTabs, .at = Point{90, 20}});
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kBefore, kAfter));
        // There are two tabs, so 7 is brought down to the last one, which the click has already
        // shown.
        user.onMain([&] { window.FindControl<LTabView>(kTabs)->select(7); });
        EXPECT_THAT(window.TakeCommands(), IsEmpty()) << "the last one shows already";
    });
}

TEST_F(CommandsTest, WhereTheKeyboardBegins) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            window.SetDefaultControl(kButton);
            // The later call wins, and the focus moves at once.
            window.SetDefaultControl(kCheck);
        });
        EXPECT_EQ(window.GetNativeWindow()->focus(), window.FindControl(kCheck));
        user.key("Space");
        EXPECT_TRUE(window.IsChecked(kCheck));
        user.onMain([&] { window.SetDefaultControl(kField); });
        // The focus is in the field, yet Return goes to the button, although no default button was
        // set here.
        user.key("Return");
        EXPECT_TRUE(window.IsChecked(kCheck)) << "Return is the button's";
        // Contains, because the log still holds what the earlier steps sent.
        EXPECT_THAT(window.TakeCommands(), testing::Contains(kButton));
    });
}

// An extra number comes first and the button's own follows, unlike the tab view above, which sends
// only the replacement.
TEST_F(CommandsTest, AButtonTellsItsOwnNumberToo) {
    constexpr int kOther = 101;
    Drive([&](Driver& user) {
        user.onMain([&] { window.SetControlCommandId(kButton, kOther); });
        user.click({.tag = kButton, .at = Point{50, 12}});
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kOther, kButton));
    });
}

// Once the Paste event has a number, the field inserts nothing by itself and leaves the clipboard
// to whoever handles the command.
TEST_F(CommandsTest, FieldsAskBeforeTheyTakeTheClipboard) {
    constexpr int kPaste = 101;
    Drive([&](Driver& user) {
        user.onMain([&] {
            platform::setClipboardText("text");
            window.SetControlCommandId(kField, kPaste, LControlEvent::Paste);
        });
        user.click({.tag = kField});
        user.key("Ctrl+V");
        EXPECT_EQ(window.GetEditText(kField), "");
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kPaste));
    });
}
