/*
 * Checks menus from the table that describes them to the command that reaches a window or control.
 * Some tests only fill and edit a menu and compare it with a one-line description. The others show
 * a window, let a scripted user pick items or press keys, and compare a log shared by the window,
 * its controls and the tests themselves. As everything writes to that one log, it also proves the
 * order of events, such as text being stored before a command runs.
 */
#include "gui/input/menu.h"

#include <gmock/gmock.h>

#include "corelib/text/format.h"
#include "gui/paint/paint_control.h"
#include "gui/paint/picture_ids.h"
#include "gui/windows/window.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "platform/textcontrols.h"
#include "tests/support/drive_window.h"

using platform::Driver;
using platform::Menu;
using platform::Point;
using testing::ElementsAre;

namespace {

// The logs name commands by these numbers, counted from 1, so "window 6" is kFast. A new entry in
// the middle changes what the tests expect, and the range that CheckRadioItem is given.
enum Command { kOpen = 1, kSave, kUndo, kLoop, kSlow, kFast, kPencil, kMenuOpens };

constexpr LKeyToCommandMap kShortcuts[] = {
    {LKey::Command | 'O', kOpen}, {LKey::Command | 'Z', kUndo}, {'P', kPencil}, {LKey::Command | LKey::F9, kLoop}};

// The submenus are nested by their opening and closing rows: Скорость is closed before По кругу,
// which therefore belongs to Файл again.
constexpr MenuTableRow kMenuBar[] = {
    OpenSubmenu("Файл"),   {kOpen, "Открыть..."},   {kSave, "Сохранить & закрыть"},
    kMenuSeparator,        OpenSubmenu("Скорость"), {kSlow, "Медленно"},
    {kFast, "Быстро"},     kCloseSubmenu,           {kLoop, "По кругу"},
    kCloseSubmenu,         OpenSubmenu("Правка"),   {kUndo, "Отменить"},
    {kPencil, "Карандаш"}, kCloseSubmenu,
};

// Titles and shortcuts of the items, with submenus in brackets.
std::string Describe(const Menu& menu) {
    std::string text;
    for (const auto& item : menu.items) {
        if (!text.empty()) text += ", ";
        text += item->isSeparator() ? "-" : item->title;
        if (!item->keyText.empty()) text += " " + item->keyText;
        // A star marks an item that is checked, and "off" one that is disabled.
        if (item->on) text += " *";
        if (!item->enabled) text += " off";
        if (item->submenu) text += " (" + Describe(*item->submenu) + ")";
    }
    return text;
}

struct Log : std::vector<std::string> {
    void Say(const char* who, int command) { push_back(FormatString("%s %d", who, command)); }
};

struct TestWindow : LWindow {
    explicit TestWindow(Log& events) : log(events) {}
    void OnCommand(int id, int notifyCode) override {
        // Only the commands of these tests are logged; the base class gets every id.
        if (id < 100) log.Say("window", id);
        LWindow::OnCommand(id, notifyCode);
    }
    bool OnKeyDown(LKey key) override { return HandleStandardShortcut(*this, key, kShortcuts); }
    Log& log;
};

struct Control : LPaintControl {
    explicit Control(Log& events) : log(events) {}
    void Paint(LPaintContext&) override {}
    void OnCommand(int id, int) override { log.Say("control", id); }
    Log& log;
};

class MenuTest : public testing::Test {
protected:
    MenuTest() {
        window_.CreateNativeWindow({400, 200}, platform::Window::Titled);
        window_.ShowModeless(nullptr, LPlacement::OnScreen);
    }

    void Drive(const std::function<void(Driver&)>& script) { DriveWindow(window_, script); }

    // The order of these members matters: the window keeps a reference to the log, and members are
    // destroyed in reverse, so the app goes last.
    platform::App app_{"test"};
    Log log_;
    TestWindow window_{log_};
};

}  // namespace

TEST(MenuTableTest, FillsAndIsEditedByCommand) {
    LMenu menu(kShortcuts);
    menu.FillFromTable(kMenuBar);
    // Filling the menu a second time must not double its items.
    menu.FillFromTable(kMenuBar);
    EXPECT_EQ(Describe(*menu.Native()),
              "Файл (Открыть... Ctrl+O, Сохранить & закрыть, -, Скорость (Медленно, Быстро), По кругу Ctrl+F9), "
              "Правка (Отменить Ctrl+Z, Карандаш P)");

    menu.EnableItem(kSlow, false);
    // The range from kLoop to kFast is 4 to 6 and includes kSlow. Only the last argument ends up
    // checked.
    menu.CheckRadioItem(kLoop, kFast, kFast);
    menu.RemoveItem(kOpen);
    // Now two items have the id kSave, and the new title set below reaches both of them.
    menu.InsertItemBefore(kUndo, kSave, "Сохранить");
    // An item inserted this way shows no shortcut, although the table has Ctrl+O for its command.
    menu.InsertItemAfter(kUndo, kOpen, "Открыть");
    menu.InsertSeparatorBefore(kPencil);
    menu.SetItemTitle(kSave, "Записать");
    menu.SetItemShortcut(kPencil, {});
    // An unknown id changes nothing.
    menu.SetItemTitle(77, "?");
    EXPECT_EQ(Describe(*menu.Native()),
              "Файл (Записать, -, Скорость (Медленно off, Быстро *), По кругу Ctrl+F9), "
              "Правка (Записать, Отменить Ctrl+Z, Открыть, -, Карандаш)");
    EXPECT_EQ(menu.FindItem(kOpen)->title, "Открыть");
    EXPECT_EQ(menu.FindItem(77), nullptr);
}

TEST_F(MenuTest, MenuBarAndShortcuts) {
    LMenu menu(kShortcuts);
    menu.FillFromTable(kMenuBar);
    // The window gets kMenuOpens when the menu opens, which is the 8 that comes before the picked
    // 6. It comes once, although the path leads through a submenu.
    SetMenuWindow(menu, window_, kMenuOpens);
    window_.GetNativeWindow()->setMenuBar(menu.Native());
    const auto field = platform::makeRef<platform::TextField>(platform::Rect{10, 10, 100, 24});
    window_.AddControl(10, field);
    std::string typed;
    Drive([&](Driver& user) {
        user.pick("Файл/Скорость/Быстро");
        // Я and з are on the keys of Z and P, so shortcuts work in a Russian layout too.
        user.key("Ctrl+Я");
        user.key("з");
        user.key("Ctrl+F9");
        log_.push_back("in a field");
        user.click({.tag = 10});
        // In a field, P is text and not the shortcut of kPencil, while Ctrl+O still runs its
        // command.
        user.type("pz");
        user.key("Ctrl+O");
        user.onMain([&] { typed = field->text(); });
    });
    EXPECT_EQ(typed, "pz");
    EXPECT_THAT(log_,
                ElementsAre("window 8", "window 6", "window 3", "window 7", "window 4", "in a field", "window 1"));
}

// Text that is still being typed is stored before a command runs, whether the mouse or a shortcut chose it.
TEST_F(MenuTest, CommitsWhatIsBeingTyped) {
    struct Field : platform::TextField {
        explicit Field(Log& events) : TextField({10, 10, 100, 24}), log(events) {}
        void editEnded(platform::EditEnd) override { log.push_back(text()); }
        Log& log;
    };
    LMenu menu(kShortcuts);
    menu.FillFromTable(kMenuBar);
    SetMenuWindow(menu, window_);
    window_.GetNativeWindow()->setMenuBar(menu.Native());
    window_.AddControl(10, platform::makeRef<Field>(log_));
    Drive([&](Driver& user) {
        user.click({.tag = 10});
        user.type("a");
        user.pick("Файл/Сохранить & закрыть");
        // The field keeps its "a", so the second edit ends with "ab".
        user.click({.tag = 10});
        user.type("b");
        user.key("Ctrl+O");
    });
    EXPECT_THAT(log_, ElementsAre("a", "window 2", "ab", "window 1"));
}

TEST_F(MenuTest, PopUps) {
    Control control(log_);
    control.Attach(window_, 5);
    window_.SetControlRect(5, {0, 0, 100, 100});
    LMenu menu;
    menu.AddItem(kOpen, "Открыть");
    menu.AddItem(kSave, "Сохранить");
    Drive([&](Driver& user) {
        user.moveTo({.tag = 5});
        // The menu is opened from a posted call, not within onMain itself, so that the script can
        // go on and pick from it.
        user.onMain([&] { platform::post([&] { menu.ShowPopupMenuAtMouse(window_); }); });
        user.pick("Сохранить");
        user.onMain([&] { platform::post([&] { menu.ShowPopupMenuAtMouse(control, true); }); });
        user.pick("Открыть");
        // The point is far outside the window. Escape then closes the menu without a command, so
        // the log gets no third line.
        user.onMain([&] { platform::post([&] { menu.TrackPopup(window_, {5000, 5000}); }); });
        user.key("Escape");
    });
    EXPECT_THAT(log_, ElementsAre("window 2", "control 1"));
}

TEST_F(MenuTest, ActionsRunWhileTheirControlLives) {
    auto control = std::make_unique<Control>(log_);
    control->Attach(window_, 5);
    window_.SetControlRect(5, {0, 0, 100, 100});
    LMenu menu;
    menu.Add("Назвать", [this] { log_.push_back("named"); });
    menu.Native()->didClose = [&](Menu&) { log_.push_back("closed"); };
    const auto open = [&] { menu.ShowPopupMenuAtMouse(*control); };
    Drive([&](Driver& user) {
        user.moveTo({.tag = 5});
        user.onMain([&] { platform::post(open); });
        user.pick("Назвать");
        user.onMain([&] {
            // The menu closes before the action runs, as "closed" before "named" shows. Here
            // closing destroys the control, so the second pick must not log "named" again.
            menu.Native()->didClose = [&](Menu&) { control.reset(); };
            platform::post(open);
        });
        user.pick("Назвать");
    });
    EXPECT_FALSE(control);
    EXPECT_THAT(log_, ElementsAre("closed", "named"));
}

TEST(MenuTableTest, KeysAndPicturesOfItems) {
    LMenu menu(kShortcuts);
    // An empty key means the one from the table, Ctrl+Z. The next item shows the key it is given,
    // though the table has none for kSave.
    menu.AddItemWithShortcut(kUndo, "Отменить", {});
    menu.AddItemWithShortcut(kSave, "Сохранить", LKey::Command | 'S');
    // A negative id still makes an item that is found under kFast, but without its picture.
    constexpr MenuTableRow kRows[] = {{kSlow, "Медленно", LPicture::NewProject},
                                      {-kFast, "Быстро", LPicture::NewProject}};
    menu.FillFromTable(kRows);
    EXPECT_EQ(Describe(*menu.Native()), "Отменить Ctrl+Z, Сохранить Ctrl+S, Медленно, Быстро");
    EXPECT_TRUE(menu.FindItem(kSlow)->image);
    EXPECT_FALSE(menu.FindItem(kFast)->image);
}
