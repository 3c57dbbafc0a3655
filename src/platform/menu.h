// Menus: data that the platform shows as a bar, a pop-up or a pull-down list. Main thread only.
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
    std::string family;  // of the title's letters; none: as all menus have them
    int64_t tag = -1;
    Image image;
    bool enabled = true, hidden = false, on = false;

    // The shortcut: a character or a key code. It calls `action` while currentKey() is the key.
    char16_t key = 0;
    uint8_t keyCode = 0xFF;
    unsigned keyMods = 0;
    std::string keyText;  // how it is shown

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
    void changed();  // call it after editing items

    static Ref<MenuItem> separator();
    Menu* parent() const { return parent_.get(); }
    Size size() const;  // as it will show
    Ref<Menu> copy() const;

    std::function<void(Menu&)> willOpen;  // may still fill the menu
    std::function<void(Menu&)> didClose;

    // Blocks until the menu is gone; true when something was chosen. The order is didClose, action, return.
    bool popUp(Point topLeftOnScreen, View& forView);

    Signal<> edited;  // what `changed` tells

private:
    Weak<Menu> parent_;
};

bool isMenuOpen();  // any menu, or the list of a combo box

}  // namespace platform
