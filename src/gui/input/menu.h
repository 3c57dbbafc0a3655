// The menu bar, and menus that open at the pointer.
//
//   LMenu menu;
//   menu.Add("Переименовать...", [=, this] { Rename(serial); });
//   menu.AddSeparator();
//   menu.Add("Удалить", [=, this] { Delete(serial); }).enabled = !isLocked;
//   menu.ShowPopupMenuAtMouse(*this);
//
// Items for what the program also offers on toolbars or by keys have a command instead: AddItem and FillFromTable. Such
// an item sends its command to the window of the menu, or to OnCommand of the painted control that has opened it.
// Operations for a command also find its items in submenus, and do nothing if there is none.
//
// Copies refer to the same menu. Titles may contain any character. Main thread only.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "gui/keys.h"
#include "platform/image.h"
#include "platform/menu.h"

class LPaintControl;
class LWindow;

// Menus as tables: OpenSubmenu("Файл"), the rows of that submenu, then kCloseSubmenu.
struct MenuTableRow {
    int command = 0;  // a negative number shows the command without an image
    const char* title = nullptr;
    int image = 0;  // the number of a picture; items with a shortcut don't show it
};
inline constexpr int kSubmenuCommand = -1;
inline constexpr MenuTableRow kMenuSeparator{}, kCloseSubmenu{kSubmenuCommand};
constexpr MenuTableRow OpenSubmenu(const char* title) { return {kSubmenuCommand, title}; }

class LMenu {
public:
    explicit LMenu(LShortcuts shortcuts = {});  // the shortcuts are shown beside the items
    explicit LMenu(platform::Ref<platform::Menu> menu, LShortcuts shortcuts = {});

    // An item that runs `action`, unless the window or control of the menu is gone by then. Anything else that `action`
    // uses may be gone, too: so it keeps the serial numbers of objects, not their addresses.
    platform::MenuItem& Add(std::string_view title, std::function<void()> action, LKey key = {});
    void AddItem(int command, std::string_view title, const platform::Image& image = {});
    void AddItemWithShortcut(int command, std::string_view title, LKey key);  // without a key, the same as AddItem
    void AddSeparator();
    void AddSubmenu(const LMenu& submenu, std::string_view title);
    void FillFromTable(std::span<const MenuTableRow> rows);  // replaces submenus with the same title

    void InsertItemBefore(int before, int command, std::string_view title);
    void InsertItemAfter(int after, int command, std::string_view title);
    void InsertSeparatorBefore(int before);
    void RemoveItem(int command);
    void SetSubmenu(int command, const LMenu& submenu);  // the command's item opens the submenu
    void Clear();

    void EnableItem(int command, bool enable);
    void ShowItem(int command, bool show);
    void CheckItem(int command, bool check);
    void CheckRadioItem(int first, int last, int chosen);  // marks only one of the commands
    void SetItemTitle(int command, std::string_view title);
    void SetItemShortcut(int command, LKey key);
    void SetItemImage(int command, const platform::Image& image);
    void SetItemToolTip(int command, std::string_view text);

    platform::MenuItem* FindItem(int command) const;  // the first item of the command; null if there is none
    // Doesn't search other submenus; null if there is none.
    platform::Ref<platform::Menu> FindSubmenu(std::string_view title) const;
    const platform::Ref<platform::Menu>& Native() const { return menu_; }

    // These return when the menu is closed. The chosen item has run before, so windows may be closed, too.
    void TrackPopup(LWindow& window, platform::Point topLeftOnScreen) const;
    void TrackPopup(LPaintControl& control, platform::Point topLeftOnScreen) const;
    void ShowPopupMenuAtMouse(LWindow& window, bool alignRight = false) const;
    void ShowPopupMenuAtMouse(LPaintControl& control, bool alignRight = false) const;

private:
    void Append(const platform::Ref<platform::MenuItem>& item);
    void RemoveSubmenu(std::string_view title);

    platform::Ref<platform::Menu> menu_;
    LShortcuts shortcuts_;
};

// Sets the window that gets the menu's commands. Before a submenu opens, the window also gets `openingCommand`, and can
// update titles and marks. 0 sends nothing.
void SetMenuWindow(const LMenu& menu, LWindow& window, int openingCommand = 0);
