// Saves pictures of toolbars: GALLERY=folder controls_tests --gtest_filter='Gallery*'
#include <gtest/gtest.h>

#include "controls/toolbar/status_bar.h"
#include "controls/toolbar/tabbed_toolbar.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "platform/window.h"
#include "tests/support/scratch.h"

using platform::Driver;
using platform::Point;

namespace {

// Serves both as the id given to InitTabs() and as the tag by which the driver finds the bar, so
// the clicks below depend on the two being equal.
constexpr int kBar = 2000;

constexpr LToolBar::ToolBarItem kHome[] = {
    {LToolBar::Button, 2051, 312, "Новый проект", "Создать новый проект"},
    {LToolBar::SplitButton, 2113, 313, "Открыть проект", "Открыть существующий проект"},
    {LToolBar::Button, 2002, 314, "Загрузить медиа", "Добавить источники медиафайлов"},
    {LToolBar::Separator},
    {LToolBar::ToggleButton, 2025, 316, "Новый объект", "Добавить новый объект в композицию"},
    {LToolBar::ToggleButton, 2008, 319, "Добавить текст", "Добавить в композицию новый текстовый объект"},
    {LToolBar::Separator},
    {LToolBar::Button, 2055, 320, "Фон", "Установить фон"},
    {LToolBar::DropDownButton, 2030, 322, "Эффект", "Добавить новый эффект к выбранному объекту"},
    {LToolBar::Separator},
    {LToolBar::Button, 2013, 324, "Отменить", "Отменить последнее действие"},
    {LToolBar::Button, 2014, 325, "Повторить", "Вернуть последнее действие"},
};
constexpr LToolBar::ToolBarItem kDraw[] = {
    {LToolBar::RadioButton, 2072, 468, "Карандаш", "Нарисовать карандашом произвольную фигуру"},
    {LToolBar::RadioButton, 2073, 466, "Линия", "Нарисовать линию"},
};
// These have no texts, only a command and a picture. 2013 and 2014 are also in the first tab and
// in the key map, so one command has a button in two places and a key.
constexpr LToolBar::ToolBarItem kCaption[] = {
    {LToolBar::Button, 2018, 535}, {LToolBar::Button, 2052, 534}, {LToolBar::Button, 2019, 533},
    {LToolBar::Button, 2013, 531}, {LToolBar::Button, 2014, 532},
};
// Two tabs share one list of buttons, and the last has none, so an empty row must be accepted too.
constexpr LToolBar::Tab kTabs[] = {
    {2350, "Главная", kHome},
    {2352, "Объект", kDraw},
    {2357, "Рисовать", kDraw},
    {2355, "Справка", {}},
};
constexpr LKeyToCommandMap kKeys[] = {{LKey::Command | 'Z', 2013}, {LKey::Command | LKey::Shift | 'Z', 2014}};

// Prepares a bar whose pictures show several states at once: 2025 is down, while 2014 and 2030 are
// disabled. The calls that change commands come after InitTabs() and SetCaptionButtons(), when the
// buttons are known to the bar.
struct BarWindow : LTabbedToolBarDialog {
    void Build() override {
        toolBar_.InitTabs(*this, kBar, kTabs, kKeys);
        toolBar_.SetCaptionButtons(kCaption);
        toolBar_.CheckCommand(2025, true);
        statusBar.Create(*this);
        statusBar.SetParts({300, 460, -1});
        statusBar.SetPartText(0, "Morvane v 7.55");
        statusBar.SetPartPicture(1, 533);
        statusBar.SetPartText(1, "Сохранено в 12:40");
        statusBar.SetPartCommand(1, 2019);
        statusBar.SetPartText(2, "Композиция 1");
        toolBar_.EnableCommand(2014, false);
        toolBar_.EnableCommand(2030, false);
    }
    using LTabbedToolBarDialog::toolBar_;

    LStatusBar statusBar;
};

}  // namespace

// Nothing here compares pixels: the test fails if the driven run doesn't return 0, and the
// pictures are for people to look at. The steps build on each other, since each picture shows the
// focus, pointer and size left by the steps before it.
TEST(Gallery, ToolBar) {
    const platform::App app("gallery");
    BarWindow window;
    window.CreateNativeWindow({1200, 150}, platform::Window::Titled);
    window.ShowModeless(nullptr, LPlacement::OnScreen);
    EXPECT_EQ(platform::runDriven([&](Driver& user) {
                  const auto grab = [&](const char* name) {
                      user.grab({}, GalleryPath(std::string("toolbar-") + name));
                  };
                  user.key("Tab");
                  grab("keyboard");
                  for (int i = 0; i < 5; ++i) user.key("Right");
                  grab("keyboard2");
                  // The button is held while the picture is taken; releasing it first would lose
                  // the pressed look.
                  user.press({.tag = kBar, .at = Point{30, 50}});
                  grab("pressed");
                  user.releaseButton();
                  user.moveTo({.tag = kBar, .at = Point{200, 50}});
                  grab("split");
                  // x = 380 is past the 300 of the first part, so the pointer is over part 1, the
                  // one with a picture and a command.
                  user.moveTo({.tag = kBottomBar, .at = Point{380, 12}});
                  grab("status");
                  // At a width of 420 the row no longer fits, which brings up the button of the
                  // overflow menu near the right edge, at x = 405. A press is enough to open the
                  // menu, and Escape closes it before the window is destroyed.
                  user.onMain([&] { window.SetClientSize({420, 300}); });
                  user.press({.tag = kBar, .at = Point{405, 50}});
                  grab("menu");
                  user.key("Escape");
                  user.onMain([&] { window.DestroyWindow(); });
              }),
              0);
}
