// Menus of commands: the menu bar, and those that open at the pointer. A chosen item sends its command to the window
// that the menu is for, or calls OnCommand of the painted control that showed it.
//
//   LMenu menu(kMainShortcuts);
//   menu.AddItem(kRename, "Переименовать");
//   menu.AddSeparator();
//   menu.AddItem(kDelete, "Удалить");
//   menu.ShowAtMouse(*this);
//
// Operations on a command reach its items in submenus, too; without such an item they do nothing. In titles, "&&" is
// an "&", a single one isn't shown, and neither is what follows a tab. Main thread only.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "gui/keys.h"
#include "platform/image.h"
#include "platform/menu.h"

class LPaintControl;
class LWindow;

// Menus as data. Rows from LSubmenuRow to kEndOfSubmenu lie in a menu of that title.
struct MenuTableRow {
    int command = 0;
    const char* title = nullptr;  // null: a separator, or the end of a submenu
    int image = 0;                // the number of a picture, shown when the command has no shortcut
};
inline constexpr int kSubmenuCommand = -1;
inline constexpr MenuTableRow kMenuSeparator{};
inline constexpr MenuTableRow kEndOfSubmenu{kSubmenuCommand};
constexpr MenuTableRow LSubmenuRow(const char* title) { return {kSubmenuCommand, title}; }

class LMenu {
public:
    explicit LMenu(LShortcuts shortcuts = {}, std::string_view title = {});  // items show the shortcuts, and obey them
    explicit LMenu(platform::Ref<platform::Menu> menu, LShortcuts shortcuts = {}) : menu_(menu), shortcuts_(shortcuts) {}

    const platform::Ref<platform::Menu>& Native() const { return menu_; }

    // Building. A row may be edited through the result until the menu opens.
    platform::MenuItem& AddItem(int command, std::string_view title, const platform::Image& image = {});
    platform::MenuItem& AddItemWithShortcut(int command, std::string_view title, LKey key);
    void AddSeparator();
    void AddSubmenu(const LMenu& submenu, std::string_view title);
    void FillFromTable(std::span<const MenuTableRow> rows);  // replaces submenus that have the same title
    void Clear();

    void InsertItemBefore(int before, int command, std::string_view title);
    void InsertItemAfter(int after, int command, std::string_view title);
    void InsertSeparatorBefore(int before);
    void RemoveItem(int command);
    bool SetSubmenu(int command, const LMenu& submenu);  // the item opens it from now on

    void EnableItem(int command, bool enable);
    void ShowItem(int command, bool show);
    void CheckItem(int command, bool check);
    void CheckRadioItem(int first, int last, int chosen);
    void SetItemTitle(int command, std::string_view title);
    void SetItemShortcut(int command, LKey key);
    void SetItemImage(int command, const platform::Image& image);
    void SetItemToolTip(int command, std::string_view text);

    platform::MenuItem* FindItem(int command) const;  // the first one; null: none
    LMenu FindSubmenu(std::string_view title) const;  // of the menu itself; without a Native: none

    // Opens it and returns when it has gone: the command has been sent by then, and anything may have happened. It
    // stays 10 points inside the screen.
    void Show(LWindow& target, platform::Point topLeftOnScreen) const;
    void Show(LPaintControl& target, platform::Point topLeftOnScreen) const;
    void ShowAtMouse(LWindow& target, bool alignRight = false) const;
    void ShowAtMouse(LPaintControl& target, bool alignRight = false) const;

private:
    template <class Edit>
    void EditItems(int command, Edit edit);

    platform::Ref<platform::Menu> menu_;
    LShortcuts shortcuts_;
};

// The program's menu bar. Its commands go to `window`, which hears of `openingCommand` before a menu opens, so that it
// can bring check marks up to date. 0: it doesn't.
void SetMainMenu(LWindow& window, const LMenu& menu, int openingCommand = 0);
LMenu GetMainMenu();

std::string StripMenuAccelerators(std::string_view title);
