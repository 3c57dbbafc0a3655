/*
 * Opens pop-up menus and menu bars with simulated clicks and keys, and compares the log that their
 * callbacks write. The fixture builds items and menus that log each opening, closing and action,
 * so one list shows both what happened and in which order. A test builds its menus, shows the
 * window and passes a script to runDriven, whose result must be 0; only then does it read the log.
 * Tests of pop-ups open them from the pressed callback of a view, the others hang a bar on the
 * window.
 */
#include "platform/menu.h"

#include <gmock/gmock.h>

#include "tests/platform/recorder.h"

using namespace platform;
using testing::ElementsAre;

namespace {

// The callbacks made here capture the fixture, so the menus must not be used after it. App stands
// before the window, because members are destroyed in reverse order and the window has to go
// first.
struct Menus : testing::Test {
    Ref<MenuItem> item(const std::string& title) {
        const auto made = makeRef<MenuItem>();
        made->title = title;
        // The key is asked for when the action runs. A shortcut logs "New by key", while an item
        // chosen in an open menu logs just its title, even if Return chose it.
        made->action = [this, title](MenuItem&) { log.push_back(title + (currentKey() ? " by key" : "")); };
        return made;
    }
    Ref<Menu> menu(const std::string& title, std::vector<Ref<MenuItem>> items) {
        const auto made = makeRef<Menu>();
        made->title = title;
        made->items = std::move(items);
        made->willOpen = [this](Menu& m) { log.push_back(m.title + " opens"); };
        made->didClose = [this](Menu& m) { log.push_back(m.title + " closed"); };
        return made;
    }
    // The item takes the title of its menu, and by this title the scripts find it, as in
    // "more/R&D".
    Ref<MenuItem> submenu(const Ref<Menu>& of) {
        const Ref<MenuItem> made = item(of->title);
        made->submenu = of;
        return made;
    }

    App app{"test"};
    Log log;
    const Ref<TestWindow> window = makeRef<TestWindow>();
};

}  // namespace

TEST_F(Menus, PopUpsReturnAfterTheAction) {
    // Qt takes a single & in a menu title as the mark of an access key, so a title like this one
    // needs care.
    const Ref<Menu> more = menu("more", {item("R&D")});
    const Ref<Menu> top = menu("top", {item("first"), Menu::separator(), submenu(more)});
    window->show();
    Log other;
    const auto view = window->add(other, "view", {0, 0, 100, 100}, 1);
    // popUp returns only when the menu is closed, and tells whether an item was chosen. As "R&D"
    // is logged before "chosen", the action has run by then; Escape leads to "nothing".
    view->pressed = [&] { log.push_back(top->popUp(view->toScreen({20, 20}), *view) ? "chosen" : "nothing"); };
    EXPECT_EQ(runDriven([](Driver& user) {
                  user.click({.tag = 1});
                  user.pick("more/R&D");
                  user.click({.tag = 1});
                  user.key("Escape");
              }),
              0);
    EXPECT_THAT(log, ElementsAre("top opens", "more opens", "more closed", "top closed", "R&D", "chosen", "top opens",
                                 "top closed", "nothing"));
    EXPECT_EQ(more->items[0]->menu(), more.get());
    EXPECT_EQ(more->parent(), top.get());
}

TEST_F(Menus, AClickWithATrembleChoosesNothing) {
    const Ref<Menu> cut = menu("edit", {item("cut"), item("copy")});
    window->show();
    Log other;
    const auto view = window->add(other, "view", {0, 0, 200, 200}, 1);
    view->pressed = [&] { log.push_back(cut->popUp(view->toScreen({10, 10}), *view) ? "chosen" : "nothing"); };
    // The left button makes eight steps of 1 along each axis but stays within 3 of the press, so
    // the length of the path must not count. The right button may go as far as 14 and still choose
    // nothing.
    const std::vector<double> ways[] = {{1, 2, 3, 2, 1, 2, 3, 2}, {8, 14}};  // of the left and the right button
    for (const int button : {0, 1}) {
        log.clear();
        EXPECT_EQ(runDriven([&](Driver& user) {
                      user.press({.tag = 1, .at = Point{20, 20}}, button);
                      for (const double way : ways[button]) user.moveTo({.tag = 1, .at = Point{20 + way, 20 + way}});
                      user.releaseButton();
                      // The menu must still be open after the release, so that this key is what
                      // closes it.
                      user.key("Escape");
                  }),
                  0);
        EXPECT_THAT(log, ElementsAre("edit opens", "edit closed", "nothing"));
    }
}

TEST_F(Menus, ADoubleClickOnlyOpensThem) {
    const Ref<Menu> fonts = menu("fonts", {item("Arial"), item("Lato"), item("Inter")});
    window->show();
    Log other;
    const auto view = window->add(other, "view", {0, 0, 200, 200}, 1);
    view->pressed = [&] { log.push_back(fonts->popUp(view->toScreen({0, 0}), *view) ? "chosen" : "nothing"); };
    EXPECT_EQ(runDriven([](Driver& user) {
                  // The menu opens at the corner of the view, so the second click of the pair
                  // falls on the open menu and must not choose there.
                  user.click({.tag = 1, .at = Point{20, 20}}, 0, 0, 2);
                  user.key("Escape");
              }),
              0);
    EXPECT_THAT(log, ElementsAre("fonts opens", "fonts closed", "nothing"));
}

TEST_F(Menus, TypingFindsFirstLetters) {
    const Ref<Menu> fonts = menu("fonts", {item("Nimbus Sans Narrow"), item("URW Bookman"), item("URW Gothic")});
    window->show();
    Log other;
    const auto view = window->add(other, "view", {0, 0, 100, 100}, 1);
    view->pressed = [&] { fonts->popUp(view->toScreen({20, 20}), *view); };
    EXPECT_EQ(runDriven([](Driver& user) {
                  user.click({.tag = 1});
                  // The letters and the space add up to one prefix. "urw" alone would stop at URW
                  // Bookman; only the g leads to URW Gothic.
                  user.type("urw g");
                  user.key("Return");
              }),
              0);
    EXPECT_THAT(log, testing::Contains("URW Gothic"));
}

TEST_F(Menus, BarsOpenByMouseAndByKeys) {
    const Ref<Menu> bar = menu("bar", {submenu(menu("File", {item("New"), item("Open")})), submenu(menu("Off", {})),
                                       submenu(menu("Edit", {item("Undo"), item("Redo")}))});
    bar->items[1]->enabled = false;
    window->setMenuBar(bar);
    window->show();
    bool isPressHeard = false;  // event filters must see the press that opens a menu
    const EventFilter filter(
        [&](const MouseEvent& event) {
            isPressHeard |= event.kind == MouseEvent::Down;
            return false;
        },
        {});
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.pick("Edit/Undo");
                  EXPECT_TRUE(isPressHeard);
                  // Alt goes to the bar, the first Down opens File at New, the second moves to
                  // Open.
                  for (const char* key : {"Alt", "Down", "Down", "Return"}) user.key(key);
                  user.key("Alt+A");  // no menu has this letter
                  // Right skips the disabled Off and reaches Edit, and Left skips it again on the
                  // way back to File. There the letter o finds Open.
                  for (const char* key : {"Alt", "Right", "Down", "Left", "o", "Return"}) user.key(key);
              }),
              0);
    EXPECT_THAT(log, ElementsAre("Edit opens", "Edit closed", "Undo", "File opens", "File closed", "Open", "Edit opens",
                                 "Edit closed", "File opens", "File closed", "Open"));
}

TEST_F(Menus, AClickTakesTheKeyboardFromTheBar) {
    const Ref<Menu> bar = menu("bar", {submenu(menu("File", {item("New")}))});
    window->setMenuBar(bar);
    window->show();
    Log keys;
    const auto view = window->add(keys, "view", {0, 0, 100, 100}, 1);
    view->focusable = true;
    window->setFocus(view.get());
    EXPECT_EQ(runDriven([](Driver& user) {
                  // Alt takes the keyboard to the bar and the click gives it back, so Down arrives
                  // at the view instead of opening File.
                  user.key("Alt");
                  user.click({.tag = 1});
                  user.key("Down");
              }),
              0);
    EXPECT_THAT(log, ElementsAre()) << "no menu has opened";
    EXPECT_EQ(keys.back(), "view: key ");
}

TEST_F(Menus, ShortcutsReachWhatIsEnabled) {
    const auto keyed = [this](const char* title, char16_t key, unsigned mods) {
        const Ref<MenuItem> made = item(title);
        made->key = key;
        made->keyMods = mods;
        return made;
    };
    const Ref<Menu> file = menu("File", {keyed("New", 'N', Command), keyed("Newer", 'N', Command | Shift)});
    file->items.push_back(item("Help"));
    file->items.back()->keyCode = 122;  // F1
    // Has the same shortcut as the item in Last, but sits in a disabled menu that stands first.
    // The search must pass over it and go on to "Yes".
    const Ref<Menu> off = menu("Off", {keyed("No", 'X', Command)});
    const Ref<Menu> bar =
        menu("bar", {submenu(off), submenu(file), submenu(menu("Last", {keyed("Yes", 'X', Command)}))});
    bar->items[0]->enabled = false;
    window->setMenuBar(bar);
    window->show();
    EXPECT_EQ(runDriven([&](Driver& user) {
                  // The Cyrillic letter shares its key with N on a Russian keyboard and must work
                  // like it. Shift tells Newer from New. The last two do nothing: n lacks its
                  // modifier, and F1 has one too many.
                  for (const char* keys : {"Ctrl+т", "Ctrl+Shift+N", "Ctrl+X", "F1", "n", "Ctrl+F1"}) user.key(keys);
                  user.pick("Last");
                  user.key("Escape");
                  user.key("Ctrl+N");
                  // Without the bar its shortcuts are gone too, so the F1 that follows leaves no
                  // line in the log.
                  user.onMain([&] { window->setMenuBar(nullptr); });
                  user.key("F1");
              }),
              0);
    EXPECT_THAT(log, ElementsAre("New by key", "Newer by key", "Yes by key", "Help by key", "Last opens", "Last closed",
                                 "New by key"));
}

TEST_F(Menus, CopiesStandAlone) {
    const Ref<Menu> more = menu("more", {item("a")}), top = menu("top", {submenu(more), Menu::separator()});
    top->changed();
    const Ref<Menu> copy = top->copy();
    // Goes two levels down: a copy that shared its submenu would change the title in the original
    // as well.
    copy->items[0]->submenu->items[0]->title = "b";
    EXPECT_EQ(more->items[0]->title, "a");
    EXPECT_EQ(copy->items[0]->submenu->parent(), copy.get());
    EXPECT_TRUE(copy->items[1]->isSeparator());
    EXPECT_EQ(copy->size(), top->size());
}

// The program updates items while a menu opens, and the menu bar must follow.
TEST_F(Menus, ItemsMayChangeWhileTheirMenuOpens) {
    const Ref<Menu> file = menu("File", {item("Old")}), bar = menu("bar", {submenu(file), submenu(menu("Edit", {}))});
    // Replaces the callback of the fixture, which is why the log has no "File opens". The pick
    // finds New only if the menu is read after this call, and the bar loses an item while one of
    // its menus is opening.
    file->willOpen = [&](Menu& opened) {
        opened.items = {item("New")};
        bar->items.erase(bar->items.begin() + 1);
        bar->changed();
    };
    window->setMenuBar(bar);
    window->show();
    EXPECT_EQ(runDriven([](Driver& user) { user.pick("File/New"); }), 0);
    EXPECT_THAT(log, ElementsAre("File closed", "New"));
}
