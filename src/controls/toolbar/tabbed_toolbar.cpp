/*
 * Turns constant tables of buttons into the bar's own items and carries out the operations by
 * which a window changes them. Init builds the tabs and then attaches the view. Operations for a
 * command find the items by its number and change their fields. No position is stored: GetLayout
 * measures the current items and computes the areas anew when one is needed. Items and areas have
 * the same order, so one index serves for both. The spots under the mouse or pressed hold such
 * indexes, so ShowTab resets them.
 */
#include "controls/toolbar/tabbed_toolbar.h"

#include <algorithm>

#include "controls/toolbar/sharing.h"
#include "gui/paint/picture_ids.h"
#include "gui/windows/window.h"

using platform::Point;
using platform::Rect;

namespace {

constexpr double kLabelSize = 12;
constexpr double kItemMinimum = 64;
constexpr double kItemPadding = 8;  // at each side of a label

// Init appends this to the items of each tab, also in a bar without a tab strip. If the table
// contains a Space, this button comes after it and so belongs to the group at the right end.
constexpr LToolBar::ToolBarItem kEndOfEveryTab{LToolBar::Button, 98, LPicture::OtherPrograms, "Программы Tessaly",
                                               "Посмотреть, какие еще продукты производит Tessaly"};

// The layout knows only three kinds. Whatever isn't a separator or a space gets the width that
// GetLayout measured; for those two, that width is ignored.
LToolBarContents::Item::Kind PlaceOf(LToolBar::Kind kind) {
    if (kind == LToolBar::Separator) return LToolBarContents::Item::Separator;
    return kind == LToolBar::Space ? LToolBarContents::Item::Space : LToolBarContents::Item::Button;
}

}  // namespace

LTabbedToolBar::Item::Item(const LToolBar::ToolBarItem& row)
    : kind(row.kind),
      command(row.command),
      image(row.image),
      label(row.label, LGuiFont::System(kLabelSize)),
      toolTip(row.toolTip) {}

LTabbedToolBar::LTabbedToolBar()
    : openedEnds_([this] {
          // Runs when the time that OpenMenu started is over, and lets the button look normal
          // again.
          opened_ = {};
          Invalidate();
      }) {
    isTabStop_ = true;
}
LTabbedToolBar::~LTabbedToolBar() = default;

void LTabbedToolBar::InitTabs(LWindow& window, int id, std::span<const LToolBar::Tab> tabs, LShortcuts shortcuts) {
    hasTabStrip_ = true;
    Init(window, id, tabs, shortcuts);
}

void LTabbedToolBar::InitSingle(LWindow& window, int id, std::span<const LToolBar::ToolBarItem> items,
                                LShortcuts shortcuts) {
    hasTabStrip_ = false;
    // This local tab only has to last for the call, because Init makes its own tabs and items from
    // it.
    const LToolBar::Tab only{.items = items};
    Init(window, id, {&only, 1}, shortcuts);
}

void LTabbedToolBar::Init(LWindow& window, int id, std::span<const LToolBar::Tab> tabs, LShortcuts shortcuts) {
    shortcuts_ = shortcuts;
    current_ = 0;
    tabs_.clear();
    for (const LToolBar::Tab& tab : tabs) {
        Tab& made = tabs_.emplace_back(tab.id, tab.title);
        for (const LToolBar::ToolBarItem& item : tab.items) made.items.emplace_back(item);
        made.items.emplace_back(kEndOfEveryTab);
    }
    // Comes last, so the items are complete by the time a view exists. GetNaturalHeight and
    // GetCommandRect take the view as the sign that the bar is ready.
    Attach(window, id);
}

void LTabbedToolBar::SetCaptionButtons(std::span<const LToolBar::ToolBarItem> items) {
    // Replaces the earlier caption buttons. They are kept in a Tab of their own, so the code for
    // items works on them unchanged, and their radio buttons form a separate group.
    caption_.items = std::vector<Item>(items.begin(), items.end());
    Invalidate();
}

double LTabbedToolBar::GetNaturalHeight() const {
    if (!GetView()) return 0;
    return kToolBarRowHeight + (hasTabStrip_ ? kToolBarTabStripHeight : 0);
}

std::span<LTabbedToolBar::Item> LTabbedToolBar::GetItems() {
    return current_ < tabs_.size() ? std::span(tabs_[current_].items) : std::span<Item>();
}

// The index isn't checked, so the spot must come from the current layout. For an arrow this
// returns the whole split button. The pointer is valid only until the items are replaced.
LTabbedToolBar::Item* LTabbedToolBar::GetItem(Spot spot) {
    if (spot.part == Spot::OnCaptionButton) return &caption_.items[spot.index];
    return spot.part == Spot::OnItem || spot.part == Spot::OnArrow ? &GetItems()[spot.index] : nullptr;
}

LToolBarLayout LTabbedToolBar::GetLayout() const {
    LToolBarContents contents{.hasTabStrip = hasTabStrip_, .captionButtons = static_cast<int>(caption_.items.size())};
    for (const Tab& tab : tabs_) contents.tabs.push_back({tab.title.GetWidth(), tab.hidden});
    for (const Item& item : GetItems()) {
        // A label of 40 points needs 56 with its padding and gets the minimum of 64; one of 60
        // points gets 76. An arrow is added after that, so it never takes room from the label.
        const double width = std::max(kItemMinimum, item.label.GetWidth() + 2 * kItemPadding);
        const double arrow = HasArrow(item.kind) ? kToolBarArrowWidth : 0;
        contents.items.push_back({PlaceOf(item.kind), width + arrow, item.hidden});
    }
    contents.shareIcons = wantsShareIcons_ ? static_cast<int>(kShareIcons.size()) : 0;
    return LayOutToolBar(contents, GetWidth());
}

// Buttons by their command

const LTabbedToolBar::Item* LTabbedToolBar::FindItem(int command) const {
    const auto findOn = [=](const Tab& tab) {
        const auto found = std::ranges::find(tab.items, command, &Item::command);
        // Command 0 finds nothing, since separators and spaces have it by default.
        return command && found != tab.items.end() ? &*found : nullptr;
    };
    for (const Tab& tab : tabs_) {
        if (const Item* item = findOn(tab)) return item;
    }
    return findOn(caption_);
}

// Calls `change` for each item with the command, together with its tab, which SetChecked needs to
// find the other radio buttons. Unlike FindItem, it doesn't stop at the first one.
template <class Change>
void LTabbedToolBar::ChangeItems(int command, Change change) {
    const auto changeOn = [&](Tab& tab) {
        for (Item& item : tab.items) {
            if (command && item.command == command) change(tab, item);
        }
    };
    changeOn(caption_);
    for (Tab& tab : tabs_) changeOn(tab);
}

// Finds the index from the item's address, so `item` must be the element itself and not a copy. An
// item on a tab that isn't shown matches neither list, and nothing is repainted for it.
void LTabbedToolBar::InvalidateItem(const Item& item) {
    const auto invalidateIn = [&](Spot::Part part, std::span<const Item> items) {
        const auto index = static_cast<size_t>(&item - items.data());
        if (&item >= items.data() && index < items.size()) Invalidate(GetSpotRect(GetLayout(), {part, index}));
    };
    invalidateIn(Spot::OnCaptionButton, caption_.items);
    invalidateIn(Spot::OnItem, GetItems());
}

void LTabbedToolBar::EnableCommand(int command, bool enable) {
    ChangeItems(command, [=, this](Tab&, Item& item) {
        // The old `disabled` equals `enable` exactly when the state changes: enabling a disabled
        // button compares true with true. Windows can thus repeat the call without causing
        // repaints.
        if (std::exchange(item.disabled, !enable) == enable) InvalidateItem(item);
    });
}

bool LTabbedToolBar::IsCommandEnabled(int command) const {
    const Item* const item = FindItem(command);
    return item && !item->disabled;
}

void LTabbedToolBar::CheckCommand(int command, bool checked) {
    ChangeItems(command, [=, this](Tab& tab, Item& item) {
        // Unchecking a radio button is ignored here, because it would leave its group without a
        // checked one.
        const bool isRadio = LToolBar::IsRadio(item.kind);
        if (LToolBar::IsToggle(item.kind) || (isRadio && checked)) SetChecked(tab, item, checked);
    });
}

bool LTabbedToolBar::IsCommandChecked(int command) const {
    const Item* const item = FindItem(command);
    return item && item->checked;
}

void LTabbedToolBar::SetChecked(Tab& tab, Item& item, bool checked) {
    const auto set = [this](Item& changed, bool now) {
        if (std::exchange(changed.checked, now) != now) InvalidateItem(changed);
    };
    // A radio button first clears all radio buttons of its tab, itself included, and is then set
    // again. Toggle buttons skip this and change alone.
    for (Item& other : tab.items) {
        if (LToolBar::IsRadio(item.kind) && LToolBar::IsRadio(other.kind)) set(other, false);
    }
    set(item, checked);
}

void LTabbedToolBar::SetCommandIcon(int command, int image) {
    ChangeItems(command, [=, this](Tab&, Item& item) {
        if (std::exchange(item.image, image) == image) return;
        // Both pictures belong to the old number. Without this, the bar would go on painting them.
        item.picture = item.greyed = std::nullopt;
        InvalidateItem(item);
    });
}

void LTabbedToolBar::SetCommandTooltip(int command, const std::string& text) {
    ChangeItems(command, [&](Tab&, Item& item) { item.toolTip = text; });
}

void LTabbedToolBar::SetDropDownCommand(int command, int dropDownCommand) {
    // Until this is called the command is 0, and OpenMenu posts nothing for the arrow.
    ChangeItems(command, [=](Tab&, Item& item) { item.dropDownCommand = dropDownCommand; });
}

void LTabbedToolBar::HideCommand(int command, bool hide, int tabId) {
    ChangeItems(command, [=, this](Tab& tab, Item& item) {
        if (&tab != &caption_ && (!tabId || tab.id == tabId)) item.hidden = hide;
    });
    // The other buttons move to fill the gap or make room, so the whole bar is repainted.
    Invalidate();
}

// Only changes what is shown and tells the window nothing; ChooseTab adds the command. The
// keyboard's focus_ may stay, since GetFocus replaces it if it no longer fits.
void LTabbedToolBar::ShowTab(size_t index) {
    current_ = index;
    hovered_ = pressed_ = opened_ = {};
    Invalidate();
}

void LTabbedToolBar::HideTab(int tabId) {
    for (Tab& tab : tabs_) tab.hidden |= tab.id == tabId;
    const auto isShown = [](const Tab& tab) { return !tab.hidden; };
    if (current_ < tabs_.size() && tabs_[current_].hidden) {
        const auto at = tabs_.begin() + static_cast<ptrdiff_t>(current_);
        // Prefers the next visible tab to the right, and otherwise takes the nearest one to the
        // left. If none is left, current_ stays as it is.
        const auto next = std::find_if(at, tabs_.end(), isShown);
        const auto before = std::find_if(std::make_reverse_iterator(at), tabs_.rend(), isShown);
        if (next != tabs_.end()) {
            ShowTab(static_cast<size_t>(next - tabs_.begin()));
        } else if (before != tabs_.rend()) {
            // A reverse iterator is one step off: if tab 2 is hidden and tab 1 is found, rend() -
            // before is 2, and 1 less gives the index.
            ShowTab(static_cast<size_t>(tabs_.rend() - before) - 1);
        }
    }
    Invalidate();
}

Rect LTabbedToolBar::GetCommandRect(int command) const {
    const LToolBarLayout layout = GetLayout();
    const std::span<const Item> items = GetItems();
    for (size_t i = 0; i < items.size() && GetView(); ++i) {
        if (!command || items[i].command != command || items[i].hidden) continue;
        // An item that isn't hidden but has no area is in the menu.
        const Rect area = layout.items[i].empty() ? layout.menuButton : layout.items[i];
        const Point corner = GetView()->toScreen({area.x, area.y});
        return {corner.x, corner.y, area.w, area.h};
    }
    return {};
}

void LTabbedToolBar::ShowCommandHint(int command, const std::string& text) {
    const Rect button = GetCommandRect(command);
    // A key may have sent a command whose button is on another tab.
    const platform::Point at =
        button.empty() ? platform::pointer() : platform::Point{button.x + button.w / 2, button.bottom()};
    GetWindow()->ShowWindowBubbleTip(text, at);
}

void LTabbedToolBar::ShowShareIcons(bool show) {
    // This is only a wish. The layout leaves the icons out if the tabs need the room, or if there
    // is no tab strip.
    wantsShareIcons_ = show;
    Invalidate();
}

// The dialog

double LTabbedToolBarDialog::PlaceToolbar(double width) {
    const double height = toolBar_.GetNaturalHeight();
    // Without a view the height is 0, and there is no frame to set.
    if (height > 0) toolBar_.GetView()->setFrame({0, 0, width, height});
    return height;
}
