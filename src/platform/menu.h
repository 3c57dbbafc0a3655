// The data of menus, which can be shown as a menu bar, a context menu or a pull-down list. Main thread only.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/geometry.h"
#include "platform/image.h"
#include "platform/object.h"

namespace platform {

class Menu;
class View;

struct MenuItem : Object {
    std::string title, toolTip;
    std::string family;  // font family of the title; empty for the usual font
    int64_t tag = -1;
    Image image;
    bool enabled = true, hidden = false, on = false;

    // The shortcut: a character or, if `key` is 0, a key code. It calls `action`; meanwhile, currentKey() returns the
    // key event.
    char16_t key = 0;
    uint8_t keyCode = 0xFF;
    unsigned keyMods = 0;
    std::string keyText;  // the shortcut as the menu shows it

    Ref<Menu> submenu;
    std::function<void(MenuItem&)> action;

    Menu* menu() const { return menu_.get(); }
    bool isSeparator() const { return separator_; }

private:
    friend class Menu;
    Weak<Menu> menu_;
    bool separator_ = false;
};

class Menu : public Object {
public:
    std::string title;
    std::vector<Ref<MenuItem>> items;
    void changed();  // call it after changing items

    static Ref<MenuItem> separator();
    Menu* parent() const { return parent_.get(); }
    Size size() const;  // the size on the screen
    Ref<Menu> copy() const;

    std::function<void(Menu&)> willOpen;  // may change the items
    std::function<void(Menu&)> didClose;

    // Shows the menu, and returns after it was closed: true if an item was chosen. Calls didClose first, then the
    // item's action.
    bool popUp(Point topLeftOnScreen, View& forView);

    Signal<> edited;  // notified by changed()

private:
    Weak<Menu> parent_;
};

bool isMenuOpen();  // true if any menu, or the list of a combo box, is open
// True for a moment after a press that only closed a menu: the user may think that it has selected something.
bool isMenuJustLeft();

}  // namespace platform
