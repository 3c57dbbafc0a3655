// Input for the toolbar, and the menu of the buttons that don't fit.
#include <algorithm>

#include "controls/toolbar/sharing.h"
#include "controls/toolbar/tabbed_toolbar.h"
#include "corelib/text/format.h"
#include "gui/windows/window.h"

using platform::Point;
using platform::Rect;

namespace {

constexpr double kPressedFor = 0.3;  // seconds that a button looks pressed after it opened its menu
constexpr double kTabSlop = 8;       // in points; a release this close to a tab still counts

// An empty text stays empty even if there is a key, so a button without a tooltip doesn't show a
// bare key name.
std::string WithKey(const std::string& text, LKey key) {
    return text.empty() || key == LKey() ? text : FormatString("%s (%s)", text, key.GetName());
}

}  // namespace

// Returns an empty rectangle if the part is no longer visible.
Rect LTabbedToolBar::GetSpotRect(const LToolBarLayout& layout, Spot spot) {
    // A stored spot can be older than the layout. For example, the sharing icons disappear when
    // the window gets narrow, and their indexes are then out of range.
    const auto at = [&](const std::vector<Rect>& areas) {
        return spot.index < areas.size() ? areas[spot.index] : Rect();
    };
    switch (spot.part) {
        case Spot::OnCaptionButton: return at(layout.captionButtons);
        case Spot::OnTab: return at(layout.tabs);
        case Spot::OnItem:
        // The arrow has no area of its own, so the whole split button is repainted with it.
        case Spot::OnArrow: return at(layout.items);
        case Spot::OnMenuButton: return layout.menuButton;
        case Spot::OnShareIcon: return at(layout.shareIcons);
        case Spot::OnHelp: return layout.help;
        case Spot::Nothing: break;
    }
    return {};
}

// Disabled buttons are found too, so they still show their tooltips; Press is what turns them
// down.
LTabbedToolBar::Spot LTabbedToolBar::HitTest(Point at) const {
    const LToolBarLayout layout = GetLayout();
    const auto find = [&](Spot::Part part, const std::vector<Rect>& areas) -> Spot {
        const auto found =
            std::find_if(areas.begin(), areas.end(), [&](const Rect& area) { return area.contains(at); });
        return found == areas.end() ? Spot() : Spot{part, static_cast<size_t>(found - areas.begin())};
    };
    // In a very narrow window areas can overlap. Help then wins, followed by the menu button.
    if (layout.help.contains(at)) return {Spot::OnHelp};
    if (layout.menuButton.contains(at)) return {Spot::OnMenuButton};
    for (const Spot spot : {find(Spot::OnCaptionButton, layout.captionButtons), find(Spot::OnTab, layout.tabs),
                            find(Spot::OnShareIcon, layout.shareIcons)}) {
        if (spot.part) return spot;
    }
    Spot spot = find(Spot::OnItem, layout.items);
    if (!spot.part) return {};
    const Item& item = GetItems()[spot.index];
    // A separator has an area in the layout but can't be hovered or pressed.
    if (item.kind == LToolBar::Separator) return {};
    const bool isOnArrow = at.x >= layout.items[spot.index].right() - kToolBarArrowWidth;
    // Only split buttons are divided in two. A drop-down button also has an arrow, but it opens
    // its menu from any point, so it stays OnItem.
    if (LToolBar::IsSplit(item.kind) && isOnArrow) spot.part = Spot::OnArrow;
    return spot;
}

std::string LTabbedToolBar::GetToolTip(Spot spot) const {
    // The arrow of a split button shows the same text and key as the button itself.
    if (const Item* item = GetItem(spot)) return WithKey(item->toolTip, FindKeyOfCommand(shortcuts_, item->command));
    switch (spot.part) {
        case Spot::OnMenuButton: return "Показать скрытые опции";
        case Spot::OnShareIcon: return kShareIcons[spot.index].title;
        case Spot::OnHelp: return WithKey("Показать справочную документацию", LKey::F1);
        default: return {};
    }
}

void LTabbedToolBar::SetHovered(Spot spot) {
    const Spot before = std::exchange(hovered_, spot);
    // The mouse moves far more often than it changes parts, so this saves most of the repaints and
    // tooltip updates.
    if (before == spot) return;
    const LToolBarLayout layout = GetLayout();
    Invalidate(GetSpotRect(layout, before));
    Invalidate(GetSpotRect(layout, spot));
    if (GetView()) GetView()->setToolTip(GetToolTip(spot));
}

void LTabbedToolBar::OnMouseMove(Point at) { SetHovered(HitTest(at)); }
void LTabbedToolBar::OnMouseLeave() { SetHovered({}); }
void LTabbedToolBar::OnLButtonDown(Point at) {
    SetHovered(HitTest(at));
    // Press uses the spot that SetHovered has just stored, so a click counts where it happens even
    // if no move came before it.
    Press(hovered_);
}

// Parts with a menu act at once. The others are only remembered here, and OnLButtonUp decides
// whether they are chosen; the capture is there to bring that release to the bar even from
// outside.
void LTabbedToolBar::Press(Spot spot) {
    if (!spot.part || IsDisabled(spot)) return;
    if (OpensMenu(spot)) return OpenMenu(spot);
    pressed_ = spot;
    SetCapture();
    Invalidate(GetSpotRect(GetLayout(), spot));
}

bool LTabbedToolBar::IsDisabled(Spot spot) const {
    // A disabled split button blocks its arrow too, because GetItem returns the same item for
    // both. Tabs, icons and the menu button have no item and are never disabled.
    const Item* const item = GetItem(spot);
    return item && item->disabled;
}

bool LTabbedToolBar::OpensMenu(Spot spot) const {
    const bool isDropDown = spot.part == Spot::OnItem && LToolBar::IsDropDown(GetItems()[spot.index].kind);
    return isDropDown || spot.part == Spot::OnArrow || spot.part == Spot::OnMenuButton;
}

// Caption buttons don't get here, since OpensMenu is false for them; the index therefore always
// refers to the chosen tab. The button's checked state isn't touched.
void LTabbedToolBar::OpenMenu(Spot spot) {
    if (spot.part == Spot::OnMenuButton) return ShowHiddenItems();
    const Item& item = GetItems()[spot.index];
    const int command = spot.part == Spot::OnArrow ? item.dropDownCommand : item.command;
    // No release is awaited, so pressed_ stays empty and the timer ends the pressed look instead.
    opened_ = spot;
    openedEnds_.start(kPressedFor);
    Invalidate(GetSpotRect(GetLayout(), spot));
    if (command > 0) PostCommand(command);  // the window opens the menu
}

void LTabbedToolBar::OnShow(bool visible) {
    if (visible) return;
    // A bar that is hidden while a button looks pressed must not come back that way.
    openedEnds_.stop();
    opened_ = {};
}

void LTabbedToolBar::OnLButtonUp(Point at) {
    // Taken out before the capture is released, because OnCaptureLost clears pressed_.
    const Spot pressed = std::exchange(pressed_, {});
    ReleaseMouseCapture();
    if (!pressed.part) return;
    const Rect area = GetSpotRect(GetLayout(), pressed);
    Invalidate(area);
    // A tab from x = 100 to 180 accepts a release from 92 to 188, and likewise above and below.
    const Rect around{area.x - kTabSlop, area.y - kTabSlop, area.w + 2 * kTabSlop, area.h + 2 * kTabSlop};
    if (pressed.part == Spot::OnTab && around.contains(at)) return ChooseTab(pressed.index);
    // Other parts need the release on exactly the same spot. Pressing a split button and releasing
    // on its arrow does nothing.
    if (HitTest(at) == pressed) Choose(pressed);
}

void LTabbedToolBar::Choose(Spot spot) {
    switch (spot.part) {
        case Spot::OnTab: return ChooseTab(spot.index);
        case Spot::OnCaptionButton: return ChooseItem(caption_, *GetItem(spot));
        case Spot::OnItem: return ChooseItem(tabs_[current_], *GetItem(spot));
        case Spot::OnShareIcon: return PostCommand(kShareIcons[spot.index].command);
        case Spot::OnHelp: return GetWindow()->ShowHelp();
        // Arrows and the menu button end here without effect; they are handled by OpenMenu.
        default: return;
    }
}

// The press is dropped without choosing anything.
void LTabbedToolBar::OnCaptureLost() {
    pressed_ = {};
    Invalidate();
}

void LTabbedToolBar::ChooseTab(size_t index) {
    if (index == current_) return;
    // The bar has already switched when the window gets the command, so calls such as
    // GetCommandRect refer to the new tab.
    ShowTab(index);
    GetWindow()->SendCommand(tabs_[index].id);
}

// Both clicks and the menu of hidden buttons end here. The state is changed before the command is
// posted. A radio button that is already down stays down, but its command is posted again.
void LTabbedToolBar::ChooseItem(Tab& tab, Item& item) {
    const bool checksItself = !LToolBar::IsDropDown(item.kind);
    if (checksItself && LToolBar::IsToggle(item.kind)) SetChecked(tab, item, !item.checked);
    if (checksItself && LToolBar::IsRadio(item.kind)) SetChecked(tab, item, true);
    // The window may ignore the further clicks of a double click.
    const platform::MouseEvent* const mouse = platform::currentMouse();
    // Without a mouse event, as may be the case for a key, this is a plain Action.
    const LControlEvent event = mouse && mouse->clicks > 1 ? LControlEvent::DoubleClick : LControlEvent::Action;
    // A button without a command still changes its state, but the window hears nothing.
    if (item.command > 0) PostCommand(item.command, static_cast<int>(event));
}

// The keyboard: Tab gives the toolbar the focus, the arrow keys move it, and Space and Return press a button.

std::vector<LTabbedToolBar::Spot> LTabbedToolBar::GetKeySpots() const {
    const LToolBarLayout layout = GetLayout();
    std::vector<Spot> spots;
    const auto add = [&](Spot::Part part, const std::vector<Rect>& areas) {
        for (size_t i = 0; i < areas.size(); ++i) {
            if (!areas[i].empty()) spots.push_back({part, i});
        }
    };
    add(Spot::OnCaptionButton, layout.captionButtons);
    add(Spot::OnTab, layout.tabs);
    add(Spot::OnItem, layout.items);
    std::erase_if(spots, [&](Spot spot) {
        const Item* const item = GetItem(spot);
        return item && (item->kind == LToolBar::Separator || item->disabled);
    });
    if (!layout.menuButton.empty()) spots.push_back({Spot::OnMenuButton});
    add(Spot::OnShareIcon, layout.shareIcons);
    // Help is added without a condition, so the list is never empty. GetFocus and OnKeyDown rely
    // on that.
    spots.push_back({Spot::OnHelp});
    return spots;
}

LTabbedToolBar::Spot LTabbedToolBar::GetFocus() const {
    const std::vector<Spot> spots = GetKeySpots();
    // The stored part may have been disabled, hidden or left behind on another tab. The first part
    // then takes over, as it does before any key was pressed.
    return std::find(spots.begin(), spots.end(), focus_) == spots.end() ? spots.front() : focus_;
}

bool LTabbedToolBar::OnKeyDown(LKey key) {
    if (!ShowsFocus()) return false;  // after a click, keys are for the window
    // Makes sure that focus_ is in the list, so the search below always finds it.
    focus_ = GetFocus();
    const std::vector<Spot> spots = GetKeySpots();
    const ptrdiff_t last = std::ssize(spots) - 1, at = std::find(spots.begin(), spots.end(), focus_) - spots.begin();
    const auto go = [&](ptrdiff_t to) {
        // The focus stops at both ends and doesn't wrap around: with 5 parts, Right on index 4
        // asks for 5 and stays at 4.
        focus_ = spots[static_cast<size_t>(std::clamp<ptrdiff_t>(to, 0, last))];
        Invalidate();
        return true;
    };
    switch (key.code) {
        case LKey::Left: return go(at - 1);
        case LKey::Right: return go(at + 1);
        case LKey::Home: return go(0);
        case LKey::End: return go(last);
        case LKey::Down:
            // Opens the arrow's menu, while Space and Return press the main part of a split
            // button.
            if (focus_.part == Spot::OnItem && LToolBar::IsSplit(GetItems()[focus_.index].kind)) {
                OpenMenu({Spot::OnArrow, focus_.index});
            } else if (OpensMenu(focus_)) {
                OpenMenu(focus_);
            }
            // Down counts as handled even if the part has no menu, so it isn't passed on.
            return true;
        case LKey::Return:
        case LKey::Enter:
        // Chooses directly, without pressed_ or the capture. A disabled button can't have the
        // focus, so there is no check here.
        case ' ': OpensMenu(focus_) ? OpenMenu(focus_) : Choose(focus_); return true;
        default: return false;
    }
}

// Menus

void LTabbedToolBar::ShowHiddenItems() {
    const LToolBarLayout layout = GetLayout();
    const std::span<const Item> items = GetItems();
    LMenu menu;
    bool isEmpty = true, isSeparated = false;
    for (size_t i = 0; i < items.size(); ++i) {
        const Item& item = items[i];
        if (!layout.items[i].empty() || item.hidden) continue;
        if (item.kind == LToolBar::Separator || item.kind == LToolBar::Space) {
            // Only remembers the separator, and the next button adds it. There is thus none at the
            // start or the end, and several in a row become one: separator, A, separator,
            // separator, B gives A, separator, B.
            isSeparated = !isEmpty;
            continue;
        }
        if (std::exchange(isSeparated, false)) menu.AddSeparator();
        // One row can't stand for both halves of a split button, so it stands for the arrow, and
        // the dots show that more follows.
        const bool opensMenu = LToolBar::IsSplit(item.kind);
        const int command = opensMenu ? item.dropDownCommand : item.command;
        menu.AddItemWithShortcut(command, item.label.GetText() + (opensMenu ? "..." : ""),
                                 FindKeyOfCommand(shortcuts_, item.command));
        menu.CheckItem(command, item.checked);
        menu.EnableItem(command, !item.disabled);
        isEmpty = false;
    }

    opened_ = {Spot::OnMenuButton};
    // A drop-down button opened shortly before may have left the timer running, which would clear
    // the pressed look while this menu is open.
    openedEnds_.stop();
    Invalidate(layout.menuButton);
    // The window may remove the bar while the menu is open. This local weak reference can be
    // tested afterwards without using a member of the bar.
    const platform::Weak<platform::View> view = GetView();
    const Point corner = view->toScreen({layout.menuButton.right(), layout.menuButton.bottom()});
    // Aligns the right edges: if the button ends at x = 900 and the menu is 220 wide, the menu
    // starts at 680.
    menu.TrackPopup(*this, {corner.x - menu.Native()->size().w, corner.y});
    if (!GetPaintControlOfView(view.get())) return;  // the bar was removed in the meantime
    opened_ = {};
    Invalidate();
}

void LTabbedToolBar::OnRButtonDown(Point at) {
    // The menu for sharing belongs to the free part of the tab strip and the icons in it, not to
    // the tabs or the row of buttons.
    if (!hasTabStrip_ || at.y >= kToolBarTabStripHeight || HitTest(at).part == Spot::OnTab) return;
    GetView()->setToolTip({});
    // Passes on whether the icons are really visible, which wantsShareIcons_ alone can't tell,
    // since they may lack room.
    MakeShareMenu(!GetLayout().shareIcons.empty()).ShowPopupMenuAtMouse(*this);
}

void LTabbedToolBar::OnCommand(int command, int) {
    for (Item& item : GetItems()) {
        // A button chosen in the menu acts as if it had been clicked, so toggle and radio buttons
        // change their state. Commands of no button on this tab, such as those of most arrows, go
        // to the window unchanged.
        if (item.command == command) return ChooseItem(tabs_[current_], item);
    }
    PostCommand(command);
}
