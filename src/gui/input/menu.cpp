/*
 * Builds native menus, edits their items by command, and routes a chosen item to its receiver.
 * Opening a pop-up records its window or control in `popup`; the item's action takes that record,
 * and without one, a command item goes up through the parent menus to the window id stored by
 * SetMenuWindow. Receivers are kept as ids or weak references and looked up when needed, since
 * typing, commands and actions may close them. Most edits walk the menu tree through ForEachItem
 * and then tell the menu that holds the item that it has changed.
 */
#include "gui/input/menu.h"

#include <algorithm>
#include <cstdlib>

#include "gui/paint/paint_control.h"
#include "gui/paint/pictures.h"
#include "gui/windows/window.h"

using platform::Menu;
using platform::MenuItem;
using platform::Point;
using platform::Rect;
using platform::Ref;

namespace {

constexpr double kScreenMargin = 10;  // around pop-ups

// Its address is the key; the value is never read.
const char windowKey = 0;  // in the bags of menus: the id of their window

// The window or control for which the pop-up is open.
struct PopupTarget {
    // At most one of `window` and `control` is set. With neither, the item was not chosen from an
    // open pop-up, and its menu tells the window.
    LWindowId window = 0;
    bool isControl = false;
    platform::Weak<platform::View> control;
} popup;

// Submenus hold no id of their own, so the search climbs until a menu has one. The nearest id
// wins, and a stored 0 counts as none.
LWindow* WindowOf(const Menu* menu) {
    for (; menu; menu = menu->parent()) {
        if (const int64_t id = menu->word(&windowKey)) return FindWindow(static_cast<LWindowId>(id));
    }
    return nullptr;
}

// Stores what is being typed in the window. Null if the window is gone, perhaps because of that.
LWindow* EndTypingIn(LWindow* window) {
    // The id is taken first, because ending the typing may destroy the window and leave the
    // pointer dangling.
    const LWindowId id = window ? window->Id() : 0;
    if (window && window->GetNativeWindow()) EndTyping(*window->GetNativeWindow());
    window = FindWindow(id);
    return window && window->IsCreated() ? window : nullptr;
}

// The action of items that have a command. A pop-up's target goes before the window stored in the
// menu.
void SendCommandOf(MenuItem& item) {
    const auto command = static_cast<int>(item.tag);
    const PopupTarget target = std::exchange(popup, {});  // the command may open other menus
    if (target.isControl) {
        if (LPaintControl* control = GetPaintControlOfView(target.control.get())) control->OnCommand(command, 0);
        return;
    }
    LWindow* const window = EndTypingIn(target.window ? FindWindow(target.window) : WindowOf(item.menu()));
    if (!window) return;
    // Shortcuts are handled like all other keys, since some commands go on while a key is held.
    const platform::KeyEvent* const key = platform::currentKey();
    // The command is sent directly only if no key is being handled or the window doesn't use that
    // key. Doing both would run it twice.
    if (!key || !window->HandleKey(*key)) window->SendCommand(command);
}

// Runs the action of an item made by Add. A target that was recorded but is gone cancels it; with
// no target at all, the action still runs. Typing is stored first, so the action sees the new
// text.
void RunAction(const std::function<void()>& action) {
    const PopupTarget target = std::exchange(popup, {});
    if (target.isControl && !GetPaintControlOfView(target.control.get())) return;
    if (target.window && !EndTypingIn(FindWindow(target.window))) return;
    action();
    // Looked up again, since the action may have closed the window.
    LWindow* const window = FindWindow(target.window);
    if (window && window->IsCreated() && window->IsVisible()) window->UpdateControls();  // as after a command
}

Ref<MenuItem> MakeItem(int command, std::string_view title) {
    const auto item = platform::makeRef<MenuItem>();
    item->title = title;
    item->tag = command;
    // Submenu items have the command -1 and get no action: they only open their submenu.
    if (command >= 0) item->action = SendCommandOf;
    return item;
}

// The key to match comes from GetPressedKey, but the text beside the item is the name of the key
// as given. Without a special key, `keyCode` returns to its default, which clears an earlier
// shortcut.
void SetShortcut(MenuItem& item, LKey key) {
    const LKey pressed = GetPressedKey(key);
    item.key = pressed.Character();
    item.keyCode = pressed.SpecialKey() ? pressed.SpecialKey() : MenuItem().keyCode;
    item.keyMods = ToNativeModifiers(pressed.Modifiers());
    item.keyText = key.GetName();
}

// Calls `found` for each item of the command, with its menu and index, until it returns false. An item comes before
// those of its submenu.
template <class Found>
bool ForEachItem(Menu& menu, int command, Found found) {
    for (size_t i = 0; i < menu.items.size(); ++i) {
        // A counted reference keeps the item alive while `found` changes the menu.
        const Ref<MenuItem> item = menu.items[i];
        if (item->tag == command && !item->isSeparator() && !found(menu, i)) return false;
        if (item->submenu && !ForEachItem(*item->submenu, command, found)) return false;
    }
    return true;
}

// `edit` returns true if it has changed the item.
template <class Edit>
void EditItems(Menu& menu, int command, Edit edit) {
    ForEachItem(menu, command, [&](Menu& holder, size_t at) {
        if (edit(*holder.items[at])) holder.changed();
        return true;
    });
}

template <class Value>
void SetOfItems(Menu& menu, int command, Value MenuItem::*member, const Value& value) {
    // Unequal old and new values count as a change, so setting the same value again doesn't notify
    // the menu.
    EditItems(menu, command, [&](MenuItem& item) { return std::exchange(item.*member, value) != value; });
}

// Inserts at the first match only: offset 0 puts the item before it, 1 after it.
void InsertBeside(Menu& menu, int command, size_t offset, const Ref<MenuItem>& added) {
    ForEachItem(menu, command, [&](Menu& holder, size_t at) {
        holder.items.insert(holder.items.begin() + static_cast<ptrdiff_t>(at + offset), added);
        holder.changed();
        // The walk must stop here. With offset 0 the match moves from index 2 to 3, where the loop
        // would find it again and insert without end.
        return false;
    });
}

// Moves the menu so that it fits on the screen that contains the point.
Point PlaceOf(const Menu& menu, Point wanted) {
    const std::vector<platform::Screen> screens = platform::screens();
    const auto found = std::find_if(screens.begin(), screens.end(),
                                    [=](const platform::Screen& s) { return s.frame.contains(wanted); });
    // A point outside all screens falls back to the main one.
    const Rect screen = (found == screens.end() ? platform::mainScreen() : *found).frame;
    const platform::Size size = menu.size();
    const auto held = [](double at, double length, double from, double to) {
        // The lower limit is applied last, so a menu too large for the screen keeps its top left
        // visible. On a screen from 0 to 1000, a menu of 200 wanted at 900 goes to 790; one of
        // 1200 goes to 10.
        return std::max(from + kScreenMargin, std::min(at, to - kScreenMargin - length));
    };
    return {held(wanted.x, size.w, screen.x, screen.right()), held(wanted.y, size.h, screen.y, screen.bottom())};
}

void OpenFor(const PopupTarget& target, const Ref<Menu>& menu, Point topLeft, platform::View& view) {
    // The outer target is put back after closing. If nothing was chosen, `popup` still holds this
    // target, and a later command from the menu bar would go to it.
    const PopupTarget outer = std::exchange(popup, target);
    menu->popUp(PlaceOf(*menu, topLeft), view);
    popup = outer;
}

Point PlaceAtMouse(const Menu& menu, bool alignRight) {
    const Point at = platform::pointer();
    // With the pointer at x 500 and a width of 180, the left edge is at 320. PlaceOf may still
    // move it.
    return alignRight ? Point{at.x - menu.size().w, at.y} : at;
}

}  // namespace

LMenu::LMenu(LShortcuts shortcuts) : LMenu(platform::makeRef<Menu>(), shortcuts) {}
LMenu::LMenu(Ref<Menu> menu, LShortcuts shortcuts) : menu_(std::move(menu)), shortcuts_(shortcuts) {}

// Building

void LMenu::Append(const Ref<MenuItem>& item) {
    menu_->items.push_back(item);
    menu_->changed();
}

MenuItem& LMenu::Add(std::string_view title, std::function<void()> action, LKey key) {
    const Ref<MenuItem> item = platform::makeRef<MenuItem>();
    item->title = title;
    item->action = [action = std::move(action)](MenuItem&) { RunAction(action); };
    SetShortcut(*item, key);
    Append(item);
    // The menu holds the item, so the reference is good while the item stays in it.
    return *item;
}

void LMenu::AddItem(int command, std::string_view title, const platform::Image& image) {
    const Ref<MenuItem> item = MakeItem(command, title);
    item->image = image;
    SetShortcut(*item, FindKeyOfCommand(shortcuts_, command));
    Append(item);
}

void LMenu::AddItemWithShortcut(int command, std::string_view title, LKey key) {
    const Ref<MenuItem> item = MakeItem(command, title);
    SetShortcut(*item, key.code ? key : FindKeyOfCommand(shortcuts_, command));
    Append(item);
}

void LMenu::AddSeparator() { Append(Menu::separator()); }

void LMenu::AddSubmenu(const LMenu& submenu, std::string_view title) {
    const Ref<MenuItem> item = MakeItem(kSubmenuCommand, title);
    // The native menu is shared, not copied: items added through `submenu` later appear here too.
    item->submenu = submenu.menu_;
    submenu.menu_->title = item->title;
    Append(item);
}

void LMenu::FillFromTable(std::span<const MenuTableRow> rows) {
    // A stack of the submenus being filled, with this menu at the bottom. The copies share their
    // native menus, so rows added through them reach the real ones.
    std::vector<LMenu> open{*this};
    for (const MenuTableRow& row : rows) {
        LMenu& menu = open.back();
        if (row.command == kSubmenuCommand && row.title) {
            menu.RemoveSubmenu(row.title);
            const LMenu submenu(shortcuts_);
            menu.AddSubmenu(submenu, row.title);
            // Must come last in this branch, as growing the vector can invalidate `menu`.
            open.push_back(submenu);
        } else if (row.command == kSubmenuCommand) {
            // The bottom entry stays, so an extra closing row does nothing.
            if (open.size() > 1) open.pop_back();
        } else if (!row.title) {
            menu.AddSeparator();
        } else {
            const int command = std::abs(row.command);
            // Rows {57, "A", 4} and {-57, "A", 4} both add command 57, but only the first can show
            // picture 4, and only if 57 has no shortcut.
            const bool showsImage = row.command > 0 && row.image > 0 && !FindKeyOfCommand(shortcuts_, command).code;
            menu.AddItem(command, row.title, showsImage ? LoadResourceImage(row.image) : platform::Image());
        }
    }
}

void LMenu::InsertItemBefore(int before, int command, std::string_view title) {
    InsertBeside(*menu_, before, 0, MakeItem(command, title));
}

void LMenu::InsertItemAfter(int after, int command, std::string_view title) {
    InsertBeside(*menu_, after, 1, MakeItem(command, title));
}

void LMenu::InsertSeparatorBefore(int before) { InsertBeside(*menu_, before, 0, Menu::separator()); }

void LMenu::RemoveItem(int command) {
    std::erase_if(menu_->items,
                  [=](const Ref<MenuItem>& item) { return item->tag == command && !item->isSeparator(); });
    for (const Ref<MenuItem>& item : menu_->items) {
        // The temporary wrapper refers to the same submenu, so the removal reaches it at every
        // depth.
        if (item->submenu) LMenu(item->submenu).RemoveItem(command);
    }
    menu_->changed();
}

void LMenu::RemoveSubmenu(std::string_view title) {
    const Ref<Menu> old = FindSubmenu(title);
    // Without the test of `old`, a title that isn't found would match the null submenu of each
    // plain item and remove them all. The menu isn't notified here; FillFromTable appends right
    // afterwards, which does it.
    std::erase_if(menu_->items, [&](const Ref<MenuItem>& item) { return old && item->submenu == old; });
}

void LMenu::SetSubmenu(int command, const LMenu& submenu) {
    ForEachItem(*menu_, command, [&](Menu& holder, size_t at) {
        // A menu has a single parent, through which its items find their window. One that already
        // hangs elsewhere is therefore copied.
        holder.items[at]->submenu = submenu.menu_->parent() ? submenu.menu_->copy() : submenu.menu_;
        holder.changed();
        return false;
    });
}

void LMenu::Clear() {
    menu_->items.clear();
    menu_->changed();
}

// Items by their command

void LMenu::EnableItem(int command, bool enable) { SetOfItems(*menu_, command, &MenuItem::enabled, enable); }

void LMenu::ShowItem(int command, bool show) { SetOfItems(*menu_, command, &MenuItem::hidden, !show); }

void LMenu::CheckItem(int command, bool check) { SetOfItems(*menu_, command, &MenuItem::on, check); }

// Both ends are included. A `chosen` outside the range clears all the marks.
void LMenu::CheckRadioItem(int first, int last, int chosen) {
    for (int command = first; command <= last; ++command) CheckItem(command, command == chosen);
}

void LMenu::SetItemTitle(int command, std::string_view title) {
    // The template deduces one type from member and value, so the text must be a std::string
    // already.
    SetOfItems(*menu_, command, &MenuItem::title, std::string(title));
}

void LMenu::SetItemShortcut(int command, LKey key) {
    // Reports a change every time, without comparing the old key.
    EditItems(*menu_, command, [=](MenuItem& item) { return SetShortcut(item, key), true; });
}

void LMenu::SetItemImage(int command, const platform::Image& image) {
    EditItems(*menu_, command, [&](MenuItem& item) { return item.image = image, true; });
}

void LMenu::SetItemToolTip(int command, std::string_view text) {
    SetOfItems(*menu_, command, &MenuItem::toolTip, std::string(text));
}

MenuItem* LMenu::FindItem(int command) const {
    MenuItem* found = nullptr;
    ForEachItem(*menu_, command, [&](Menu& holder, size_t at) {
        found = holder.items[at].get();
        return false;
    });
    return found;
}

Ref<Menu> LMenu::FindSubmenu(std::string_view title) const {
    for (const Ref<MenuItem>& item : menu_->items) {
        if (item->submenu && item->title == title) return item->submenu;
    }
    return nullptr;
}

// Showing

void LMenu::TrackPopup(LWindow& window, Point topLeftOnScreen) const {
    // A window that isn't created has no place to open from, so nothing happens.
    if (window.IsCreated()) OpenFor({.window = window.Id()}, menu_, topLeftOnScreen, *window.GetView());
}

void LMenu::TrackPopup(LPaintControl& control, Point topLeftOnScreen) const {
    platform::View* const view = control.GetView();
    if (view) OpenFor({.isControl = true, .control = view}, menu_, topLeftOnScreen, *view);
}

void LMenu::ShowPopupMenuAtMouse(LWindow& window, bool alignRight) const {
    TrackPopup(window, PlaceAtMouse(*menu_, alignRight));
}
void LMenu::ShowPopupMenuAtMouse(LPaintControl& control, bool alignRight) const {
    TrackPopup(control, PlaceAtMouse(*menu_, alignRight));
}

// Call it once the submenus are in place: only those directly in the menu at this moment get the
// opening command.
void SetMenuWindow(const LMenu& menu, LWindow& window, int openingCommand) {
    const LWindowId id = window.Id();
    menu.Native()->setWord(&windowKey, static_cast<int64_t>(id));
    for (const Ref<MenuItem>& item : menu.Native()->items) {
        if (!item->submenu || !openingCommand) continue;
        item->submenu->willOpen = [=](Menu&) {
            // The id is captured instead of the window, as the menu may outlive it.
            if (LWindow* owner = FindWindow(id)) owner->SendCommand(openingCommand);
        };
    }
}
