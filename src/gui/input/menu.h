// Menus of commands: the menu bar, and those that open at the pointer. A chosen item sends its command to the window
// that the menu is for, or calls OnCommand of the painted control that showed it.
//
//   LMenu menu(kShortcuts);
//   menu.AddItem(kRename, "Переименовать");
//   menu.AddSeparator();
//   menu.AddItem(kDelete, "Удалить");
//   menu.ShowPopupMenuAtMouse(*this);
//
// Copies are handles of the same menu. What names a command means its items in submenus, too; without such an item it
// does nothing. Titles are shown as they are. Main thread only.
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

// Menus as data: the rows from OpenSubmenu("Файл") to kCloseSubmenu lie in a menu of that title.
struct MenuTableRow {
    int command = 0;  // -n is command n without a picture
    const char* title = nullptr;
    int image = 0;  // the number of a picture; shortcuts come before it
};
inline constexpr int kSubmenuCommand = -1;
inline constexpr MenuTableRow kMenuSeparator{}, kCloseSubmenu{kSubmenuCommand};
constexpr MenuTableRow OpenSubmenu(const char* title) { return {kSubmenuCommand, title}; }

class LMenu {
public:
    explicit LMenu(LShortcuts shortcuts = {});  // items show the keys of their commands, and answer to them
    explicit LMenu(platform::Ref<platform::Menu> menu, LShortcuts shortcuts = {});

    void AddItem(int command, std::string_view title, const platform::Image& image = {});
    void AddItemWithShortcut(int command, std::string_view title, LKey key);  // none: as AddItem has it
    void AddSeparator();
    void AddSubmenu(const LMenu& submenu, std::string_view title);
    void FillFromTable(std::span<const MenuTableRow> rows);  // submenus replace those with their title

    void InsertItemBefore(int before, int command, std::string_view title);
    void InsertItemAfter(int after, int command, std::string_view title);
    void InsertSeparatorBefore(int before);
    void RemoveItem(int command);
    void SetSubmenu(int command, const LMenu& submenu);  // the item opens it from now on
    void Clear();

    void EnableItem(int command, bool enable);
    void ShowItem(int command, bool show);
    void CheckItem(int command, bool check);
    void CheckRadioItem(int first, int last, int chosen);  // a mark at one of the commands, none at the others
    void SetItemTitle(int command, std::string_view title);
    void SetItemShortcut(int command, LKey key);
    void SetItemImage(int command, const platform::Image& image);
    void SetItemToolTip(int command, std::string_view text);

    platform::MenuItem* FindItem(int command) const;                          // the first one; null: none
    platform::Ref<platform::Menu> FindSubmenu(std::string_view title) const;  // of the menu itself; null: none
    const platform::Ref<platform::Menu>& Native() const { return menu_; }

    // These open it and return when it has gone. The command has been sent by then, and anything may have happened.
    void TrackPopup(LWindow& window, platform::Point topLeftOnScreen) const;
    void TrackPopup(LPaintControl& control, platform::Point topLeftOnScreen) const;
    void ShowPopupMenuAtMouse(LWindow& window, bool alignRight = false) const;
    void ShowPopupMenuAtMouse(LPaintControl& control, bool alignRight = false) const;
    int ChooseAtMouse(LPaintControl& control) const;  // the command, which is sent to nobody; 0: none

private:
    void Append(const platform::Ref<platform::MenuItem>& item);
    void RemoveSubmenu(std::string_view title);

    platform::Ref<platform::Menu> menu_;
    LShortcuts shortcuts_;
};

// The commands of this menu go to the window. Before one of its submenus opens, the window gets `openingCommand`, so
// that it can bring titles and marks up to date. 0: it gets none.
void SetMenuWindow(const LMenu& menu, LWindow& window, int openingCommand = 0);
