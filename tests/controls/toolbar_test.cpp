/*
 * Drives a real toolbar in a window with mouse and keys, and checks which commands it sends and
 * which buttons stay down. The fixture stores a build function that fills the bar; Drive() then
 * runs a script against the result, so a test must change the width or the build function before
 * that call. Clicks go to places computed by At() or to fixed points in the strip. TakeCommands()
 * returns what was sent since it was last called, so each expectation covers just the steps after
 * the previous one.
 */
#include "controls/toolbar/sharing.h"
#include "controls/toolbar/tabbed_toolbar.h"
#include "tests/controls/controls_window.h"

using platform::Driver;
using platform::Point;
using platform::Rect;
using testing::ElementsAre;

namespace {

// kRecent is in neither tab: it is what the arrow of kOpen sends. kUndo is in both tabs.
enum Id { kBar = 500, kNew = 1, kOpen, kRecent, kGrid, kEffect, kUndo, kPencil, kLine, kHomeTab = 50, kDrawTab };

constexpr LToolBar::ToolBarItem kHome[] = {
    {LToolBar::Button, kNew, 0, "Новый", "Создать новый проект"},
    {LToolBar::SplitButton, kOpen, 0, "Открыть"},
    {LToolBar::ToggleButton, kGrid, 0, "Сетка"},
    {LToolBar::Separator},
    {LToolBar::DropDownButton, kEffect, 0, "Эффект"},
    {LToolBar::Button, kUndo, 0, "Отменить"},
};
constexpr LToolBar::ToolBarItem kDraw[] = {
    {LToolBar::RadioButton, kPencil, 0, "Карандаш"},
    {LToolBar::RadioButton, kLine, 0, "Линия"},
    {LToolBar::Button, kUndo, 0, "Отменить"},
};
constexpr LToolBar::Tab kTabs[] = {{kHomeTab, "Главная", kHome}, {kDrawTab, "Рисовать", kDraw}};

class ToolBarTest : public ControlsTest {
protected:
    // The lambda reads the width when the window is built, not here, so a test can still set
    // another one in its first line.
    ToolBarTest() {
        window.build = [this] {
            bar.InitTabs(window, kBar, kTabs);
            bar.SetDropDownCommand(kOpen, kRecent);
            window.SetControlRect(kBar, {0, 0, width, bar.GetNaturalHeight()});
        };
    }

    // A point on a button; `across` is the part of its width from the left.
    platform::Target At(int command, double across = 0.5) {
        // Both rectangles are in screen coordinates, and the difference makes the point relative
        // to the bar. For a split button 0.2 falls on the main part and 0.95 on the arrow. The
        // place is worked out at the call, so a target kept from before a layout change may be
        // stale.
        const Rect button = bar.GetCommandRect(command), whole = bar.GetScreenRect();
        return {.tag = kBar, .at = Point{button.x - whole.x + across * button.w, button.y - whole.y + 20}};
    }

    double width = 900;
    LTabbedToolBar bar;
};

}  // namespace

// A plain button sends its command on release, and only if the pointer is still on it. An arrow,
// and the whole of a drop-down button, send theirs on the press.
TEST_F(ToolBarTest, WhatPressesSend) {
    Drive([&](Driver& user) {
        user.click(At(kNew));
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kNew));
        user.press(At(kNew));
        user.moveTo(At(kUndo));
        user.releaseButton();
        EXPECT_THAT(window.TakeCommands(), ElementsAre()) << "let go elsewhere";

        user.click(At(kOpen, 0.2));
        user.press(At(kOpen, 0.95));
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kOpen, kRecent)) << "the arrow doesn't wait for the release";
        user.releaseButton();
        user.press(At(kEffect, 0.2));
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kEffect));
        user.releaseButton();

        user.click(At(kGrid));
        EXPECT_TRUE(bar.IsCommandChecked(kGrid));
        // The last argument makes it a double click. One click and two more give three commands,
        // and the button goes down, up and down again.
        user.click(At(kGrid), 0, 0, 2);
        EXPECT_TRUE(bar.IsCommandChecked(kGrid)) << "a double click flips it twice";
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kGrid, kGrid, kGrid));

        user.onMain([&] {
            for (const int command : {kNew, kOpen, kGrid, kEffect}) bar.EnableCommand(command, false);
        });
        for (const int command : {kNew, kOpen, kGrid, kEffect}) user.click(At(command));
        // kRecent itself was never disabled; disabling kOpen silences its arrow as well.
        user.click(At(kOpen, 0.95));
        EXPECT_THAT(window.TakeCommands(), ElementsAre());
        EXPECT_FALSE(bar.IsCommandEnabled(kNew));
        EXPECT_TRUE(bar.IsCommandEnabled(kUndo));
    });
}

// Combines staying down with an arrow. The main part of a toggle or radio button changes its state
// at once, the arrow sends its own command and leaves the state alone, and a drop-down toggle
// waits for CheckCommand().
TEST_F(ToolBarTest, ButtonsThatStayDownMayHaveArrows) {
    enum { kLoop = 1, kLoopMenu, kBrush, kEraser, kView };
    constexpr LToolBar::ToolBarItem kItems[] = {{LToolBar::ToggleSplitButton, kLoop, 0, "По кругу"},
                                                {LToolBar::RadioSplitButton, kBrush, 0, "Кисть"},
                                                {LToolBar::RadioButton, kEraser, 0, "Ластик"},
                                                {LToolBar::ToggleDropDownButton, kView, 0, "Вид"}};
    // Replaces the function set by the fixture, since this bar has one row and no tabs. The local
    // ids hide those of the file.
    window.build = [&] {
        bar.InitSingle(window, kBar, kItems);
        bar.SetDropDownCommand(kLoop, kLoopMenu);
        window.SetControlRect(kBar, {0, 0, width, bar.GetNaturalHeight()});
    };
    Drive([&](Driver& user) {
        user.click(At(kLoop, 0.2));
        EXPECT_TRUE(bar.IsCommandChecked(kLoop));
        user.click(At(kLoop, 0.95));
        EXPECT_TRUE(bar.IsCommandChecked(kLoop));
        user.click(At(kBrush, 0.2));
        // A radio button with an arrow and one without belong to the same group, so pressing one
        // releases the other.
        user.click(At(kEraser));
        EXPECT_FALSE(bar.IsCommandChecked(kBrush));
        user.click(At(kView, 0.2));
        EXPECT_FALSE(bar.IsCommandChecked(kView)) << "until the program says so";
        user.onMain([&] { bar.CheckCommand(kView, true); });
        EXPECT_TRUE(bar.IsCommandChecked(kView));
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kLoop, kLoopMenu, kBrush, kEraser, kView));
    });
}

// GetCommandRect() is used to see what is shown: it is empty for a button of a tab that isn't
// chosen, and for a hidden one.
TEST_F(ToolBarTest, TabsAndTheirRadioButtons) {
    Drive([&](Driver& user) {
        EXPECT_TRUE(bar.GetCommandRect(kPencil).empty());
        // y = 10 is in the strip of tabs, above the buttons, and x = 130 is on the second tab.
        user.click({.tag = kBar, .at = Point{130, 10}});
        user.click({.tag = kBar, .at = Point{130, 10}});
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kDrawTab)) << "it is chosen once";
        user.click(At(kPencil));
        user.click(At(kLine));
        EXPECT_FALSE(bar.IsCommandChecked(kPencil));
        // Unchecking the radio button that is down does nothing; it comes up when another one is
        // checked, by a click or by the program.
        user.onMain([&] { bar.CheckCommand(kLine, false); });
        EXPECT_TRUE(bar.IsCommandChecked(kLine)) << "one is always down";
        user.onMain([&] { bar.CheckCommand(kPencil, true); });
        EXPECT_FALSE(bar.IsCommandChecked(kLine));

        // The hidden tab is the chosen one, so the bar has to switch to a tab that is left.
        user.onMain([&] { bar.HideTab(kDrawTab); });
        EXPECT_TRUE(bar.GetCommandRect(kPencil).empty());
        EXPECT_FALSE(bar.GetCommandRect(kNew).empty()) << "another one takes its place";
        // With a tab given, the command is hidden there alone. The second tab has no kNew, so the
        // button of the first one stays; the call without a tab removes it.
        user.onMain([&] { bar.HideCommand(kNew, true, kDrawTab); });
        EXPECT_FALSE(bar.GetCommandRect(kNew).empty());
        user.onMain([&] { bar.HideCommand(kNew); });
        EXPECT_TRUE(bar.GetCommandRect(kNew).empty());
    });
}

// Hiding a command affects the row and leaves the caption button, while disabling it affects both.
TEST_F(ToolBarTest, CaptionButtonsStandBeforeTheTabs) {
    Drive([&](Driver& user) {
        const platform::Target undo{.tag = kBar, .at = Point{16, 12}};
        user.onMain([&] {
            bar.SetCaptionButtons({{{LToolBar::Button, kUndo, 531}}});
            bar.HideCommand(kUndo);
        });
        user.click(undo);
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kUndo)) << "hidden in the row alone";
        user.onMain([&] { bar.EnableCommand(kUndo, false); });
        user.click(undo);
        // The second tab is found at x = 130 without caption buttons; one such button moves it by
        // 32, to 162.
        user.click({.tag = kBar, .at = Point{162, 10}});
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kDrawTab)) << "the tabs make room";
        // The new list replaces the old one. A command known from the caption alone counts as
        // enabled.
        user.onMain([&] { bar.SetCaptionButtons({{{LToolBar::Button, kRecent, 534}}}); });
        EXPECT_TRUE(bar.IsCommandEnabled(kRecent)) << "though no tab has it";
    });
}

TEST_F(ToolBarTest, MenuOfWhatDoesNotFit) {
    width = 160;
    Drive([&](Driver& user) {
        const platform::Target more{.tag = kBar, .at = Point{150, 50}};
        // Commands that were moved to the menu report the rectangle of the button that opens it,
        // so equal rectangles show that both are in there.
        EXPECT_EQ(bar.GetCommandRect(kGrid), bar.GetCommandRect(kUndo)) << "the button of the menu";
        user.press(more);
        user.pick("Сетка");
        EXPECT_TRUE(bar.IsCommandChecked(kGrid)) << "as if its button was pressed";
        user.press(more);
        // The entry with the dots stands for the arrow of the split button and sends kRecent, not
        // kOpen.
        user.pick("Открыть...");
        // Moving through the menu with a disabled entry in it and leaving by Escape must send
        // nothing, so the list below ends with kRecent.
        user.onMain([&] { bar.EnableCommand(kUndo, false); });
        user.press(more);
        user.key("End");  // skips a separator
        user.key("Up");
        user.key("Escape");
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kGrid, kRecent));
    });
}

// Tab puts the focus on the first tab of the strip, and the arrows move it without choosing
// anything; Return or Space chooses.
TEST_F(ToolBarTest, ByKeyboard) {
    Drive([&](Driver& user) {
        user.onMain([&] { bar.EnableCommand(kNew, false); });
        user.key("Space");
        EXPECT_THAT(window.TakeCommands(), ElementsAre()) << "no keys before Tab brings them";
        user.key("Tab");
        user.key("Right");
        user.key("Return");
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kDrawTab));
        user.key("Home");
        user.key("Space");
        // The first step goes to the second tab, the next one on to the buttons. kNew is disabled,
        // so the focus lands on kOpen, where Space acts as the main part and Down as the arrow.
        user.key("Right");
        user.key("Right");
        user.key("Space");
        user.key("Down");
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kHomeTab, kOpen, kRecent)) << "past the disabled one";
    });
}

TEST_F(ToolBarTest, IconsForSharing) {
    width = 480;
    // The window passes its commands to the handler for sharing, which hides and shows the icons
    // of this bar.
    window.command = [&](int command) { HandleShareCommand(command, bar, {}); };
    Drive([&](Driver& user) {
        const platform::Target linkedIn{.tag = kBar, .at = Point{width - 32, 12}};
        user.press(linkedIn);
        // The neighbouring icon is 20 to the left. Letting go there must send neither command.
        user.moveTo({.tag = kBar, .at = Point{width - 52, 12}});
        user.releaseButton();
        EXPECT_THAT(window.TakeCommands(), ElementsAre());
        user.click(linkedIn, 1);
        user.pick("Настройки обмена/Спрятать иконки обмена");
        // With the icons hidden the same point sends nothing, so 9301, from the menu, is the one
        // command. The menu still opens there, or the icons couldn't be brought back.
        user.click(linkedIn);
        EXPECT_THAT(window.TakeCommands(), ElementsAre(9301));
        user.click(linkedIn, 1);
        user.pick("Настройки обмена/Показать иконки обмена");
        // Without the handler the next click is just recorded, and 9316 isn't acted upon.
        user.onMain([&] { window.command = {}; });
        user.click(linkedIn);
        EXPECT_THAT(window.TakeCommands(), ElementsAre(9302, 9316));
    });
}
