/*
 * Places dialog controls in their windows and wraps, frames or exchanges the items that hold them.
 * A wrapper passes Measure, SetWidth and Place, in this order, down to the items it owns and
 * copies their sizes into its own for the surrounding table. At the end a control item hands its
 * rectangle to the window by id; without a window it does nothing. A level choice may have the
 * same ids in both forms, and it places only the form that its last Measure picked.
 */
#include "gui/layout/layout_items.h"

#include <algorithm>
#include <cmath>

#include "gui/commands.h"
#include "gui/units.h"
#include "gui/windows/window_controls.h"

using platform::Rect;

namespace {

constexpr double kJustAbove = 0.0001;  // the smallest difference between two levels

constexpr double kColumnGap = UnitX(1.25);
constexpr double kFieldHeight = UnitY(1.29);  // with arrows beside it

// Margins inside a group box.
constexpr double kBoxIndent = UnitX(1.75), kBoxTop = UnitY(1.29), kBoxBottom = UnitY(0.82);

constexpr double kDialogWidth = UnitX(60);  // the least width of the button row in its wide form
constexpr double kNarrowDialog = 0.3;       // at this level and below, the buttons share the whole width

}  // namespace

// Controls

void LGUILayoutControlItem::Place(Rect area) {
    if (window_) window_->SetControlRect(id_, area);
}

void LGUILayoutControlItem::Show(bool show) {
    if (window_) window_->ShowControl(id_, show);
}

// Walks up to the topmost view, so a control inside a hidden view counts as hidden too. The last
// line is reached only if there is no window or no control with this id.
bool LGUILayoutControlItem::IsShown() const {
    const platform::View* view = window_ ? window_->FindControl(id_) : nullptr;
    for (; view; view = view->parent()) {
        if (view->hidden()) return false;
        if (!view->parent()) return true;
    }
    return false;
}

void LGUILayoutLineItem::Place(Rect area) { LGUILayoutControlItem::Place({area.x, area.y + 1, area.w, kButtonHeight}); }

void LGUILayoutControlPairItem::Place(Rect area) {
    LGUILayoutControlItem::Place({area.x, area.y, area.w, kFieldHeight});
}

void LGUILayoutControlPairItem::Show(bool show) {
    if (window_) window_->ShowControlRange(id_, id_ + 1, show);
}

bool LGUILayoutControlPairItem::IsShown() const {
    return LGUILayoutControlItem::IsShown() && LGUILayoutControlItem(window_, id_ + 1, size).IsShown();
}

// Aligned items

LGUILayoutAlignItem::LGUILayoutAlignItem(const LGUILayoutAlignItem& other)
    : LGUILayoutItem(other),
      keepsOwnWidth(other.keepsOwnWidth),
      keepsOwnHeight(other.keepsOwnHeight),
      item_(other.item_->Clone()) {}

// The weights aren't copied, so the cell can grow while the item inside doesn't. A hidden item
// counts as 0.
void LGUILayoutAlignItem::TakeSize() {
    if (!keepsOwnWidth) size.width = item_->visible ? item_->size.width : 0;
    if (!keepsOwnHeight) size.height = item_->visible ? item_->size.height : 0;
}

void LGUILayoutAlignItem::Measure(double atLevel) {
    if (item_->visible) item_->Measure(atLevel);
    TakeSize();
    level = item_->level;
}

void LGUILayoutAlignItem::SetWidth(double width) {
    // Without a weight, an item 120 wide gets 120 of a cell's 300, but 80 if the cell has only 80.
    // Its height can depend on the width, so the size is taken again afterwards.
    item_->SetWidth(item_->size.horizontalWeight ? width : std::min(width, item_->size.width));
    TakeSize();
}

void LGUILayoutAlignItem::Place(Rect area) {
    const LLayoutSize& own = item_->size;
    // With 101 points for an item of 40, 61 are left: End moves it by 61, Centre by 30 to stay on
    // whole points, and other values by 0.
    const auto align = [](double& from, double& length, double size, LLayoutSize::Align how) {
        const double left = length - size;
        from += how == LLayoutSize::End ? left : how == LLayoutSize::Centre ? std::floor(left / 2) : 0;
        length = size;
    };
    if (!own.horizontalWeight) align(area.x, area.w, own.width, own.horizontalAlign);
    if (!own.verticalWeight) align(area.y, area.h, own.height, own.verticalAlign);
    item_->Place(area);
}

// Functions of LGUILayoutTable

LGUILayoutItem& LGUILayoutTable::AddControl(int id, const LLayoutSize& itemSize) {
    return Add(std::make_unique<LGUILayoutControlItem>(window_, id, itemSize));
}

void LGUILayoutTable::AddSpacer(const LLayoutSize& itemSize) { Add(std::make_unique<LGUILayoutSpacer>(itemSize)); }

void LGUILayoutTable::AddGapRow() {
    NewRow();
    AddSpacer({.height = kRowGap, .verticalWeight = 0});
    CloseRow();
}

// A gap is a cell of its own, so three items with gaps take five cells. The one spacer between two
// items holds the gaps of both directions.
void LGUILayoutTable::AddLayoutItemsWithGaps(std::vector<std::unique_ptr<LGUILayoutItem>> items, Gaps gaps) {
    for (auto& item : items) {
        const bool isFirst = &item == &items.front();
        if (!isFirst && (gaps.across || gaps.down)) {
            AddSpacer({gaps.across ? kColumnGap : 0, gaps.down ? kRowGap : 0, 0, 0});
        }
        AddItem(std::move(item));
    }
}

void LGUILayoutTable::AddLayoutItemsWithGaps(std::initializer_list<ControlCell> controls) {
    std::vector<std::unique_ptr<LGUILayoutItem>> items;
    for (const auto& [id, itemSize] : controls) {
        items.push_back(std::make_unique<LGUILayoutControlItem>(window_, id, itemSize));
    }
    AddLayoutItemsWithGaps(std::move(items), {});
}

void LGUILayoutTable::AddLayoutControlPair(const ControlCell& first, const ControlCell& second, Gaps gaps) {
    std::vector<std::unique_ptr<LGUILayoutItem>> items;
    for (const ControlCell* cell : {&first, &second}) {
        items.push_back(std::make_unique<LGUILayoutControlItem>(window_, cell->id, cell->size));
    }
    AddLayoutItemsWithGaps(std::move(items), gaps);
}

LGUILayoutTable& LGUILayoutTable::AddTable(const LLayoutSize& itemSize) {
    return Add(std::make_unique<LGUILayoutTable>(window_, itemSize));
}

LGUILayoutTable& LGUILayoutTable::AddHBox(const LLayoutSize& itemSize) {
    return Add(std::make_unique<LGUILayoutHBox>(window_, itemSize));
}

LGUILayoutTable& LGUILayoutTable::AddChildBox(const LLayoutSize& itemSize) {
    return Add(std::make_unique<LGUILayoutVBox>(window_, itemSize));
}

LGUILayoutTable& LGUILayoutTable::AddGroupBox(int groupBox) {
    return Add(std::make_unique<LBoxLayout>(window_, groupBox));
}

// Help is on the left. Cancel and OK are on the right; in a narrow dialog, they share the whole width.
void LGUILayoutTable::AddDialogButtons(Buttons buttons) {
    if (!window_) return;
    const auto widthOf = [&](int id) { return std::max(kButtonMinWidth, window_->GetButtonWidth(id)); };
    std::vector<int> ids;
    if (buttons.extra) ids.push_back(buttons.extra);
    if (buttons.cancel) ids.push_back(kCommandCancel);
    if (buttons.ok) ids.push_back(kCommandOK);
    const auto addButtons = [&](LGUILayoutTable& row, bool stretched) {
        for (const int id : ids) {
            if (id != ids.front()) row.AddSpacer({kButtonGap, 0, 0, 0});
            // Stretched buttons start at width 0 with equal weights, so two of them get half of
            // the free room each.
            row.AddControl(id, {stretched ? 0 : widthOf(id), kButtonHeight, stretched ? 100 : 0, 0});
        }
    };

    auto wide = std::make_unique<LGUILayoutHBox>(window_), narrow = std::make_unique<LGUILayoutHBox>(window_);
    // What the spacer needs to bring the wide row, margins included, to kDialogWidth. Two buttons
    // of 80 take 160 and one kButtonGap from it. Very wide buttons can make it negative, hence the
    // limit of 0 below.
    double left = kDialogWidth - 2 * kDialogMargin;
    if (buttons.help) {
        wide->AddControl(kCommandHelp, {kButtonHeight, kButtonHeight, 0, 0});
        narrow->AddControl(kCommandHelp, {kButtonHeight, kButtonHeight, 0, 0});
        narrow->AddSpacer({kButtonGap, 0, 0, 0});
        left -= kButtonHeight;
    }
    for (const int id : ids) left -= widthOf(id) + (id != ids.front() ? kButtonGap : 0);
    wide->AddSpacer({.width = std::max(0.0, left), .verticalWeight = 0});
    addButtons(*wide, false);
    addButtons(*narrow, true);

    // Counted before the new row starts, so the buttons span the columns that exist by now; an
    // empty table counts as one.
    const int columns = std::max(1, GetColumnCount());
    NewRow();
    LGUILayoutTable& frame = AddTable({.columnSpan = columns});
    frame.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, kButtonRowMargin};
    frame.Add(std::make_unique<LGUILayoutLevelChoice>(kNarrowDialog, std::move(wide), std::move(narrow)));
    CloseRow();
}

// Framed groups

LBoxLayout::LBoxLayout(LWindowControls* window, int groupBox) : LGUILayoutTable(window), groupBox_(groupBox) {
    margins = {kBoxIndent, kBoxTop, kBoxIndent, kBoxBottom};
}

void LBoxLayout::Place(Rect area) {
    if (GetWindow()) GetWindow()->SetControlRect(groupBox_, area);
    LGUILayoutTable::Place(area);
}

void LBoxLayout::Show(bool show) {
    if (GetWindow()) GetWindow()->ShowControl(groupBox_, show);
    LGUILayoutTable::Show(show);
}

void LBoxLayout::CollectIds(std::vector<int>& controlIds) const {
    // The frame has no item of its own, so its id is added here.
    controlIds.push_back(groupBox_);
    LGUILayoutTable::CollectIds(controlIds);
}

// Two forms

LGUILayoutLevelChoice::LGUILayoutLevelChoice(double threshold, std::unique_ptr<LGUILayoutItem> wide,
                                             std::unique_ptr<LGUILayoutItem> narrow)
    : LGUILayoutLevelChoice(threshold) {
    SetWide(std::move(wide));
    SetNarrow(std::move(narrow));
}

LGUILayoutLevelChoice::LGUILayoutLevelChoice(const LGUILayoutLevelChoice& other)
    : LGUILayoutItem(other), threshold_(other.threshold_) {
    // The setters turn autoLevel off in the clones. The chosen form isn't copied: the copy is wide
    // until its own Measure.
    if (other.wide_) SetWide(other.wide_->Clone());
    if (other.narrow_) SetNarrow(other.narrow_->Clone());
}

void LGUILayoutLevelChoice::Take(std::unique_ptr<LGUILayoutItem>& place, std::unique_ptr<LGUILayoutItem> item) {
    // Keeps the first item; a later one is destroyed on return.
    if (place || !item) return;
    item->autoLevel = false;  // the choice sets the item's level
    place = std::move(item);
}

LGUILayoutTable& LGUILayoutLevelChoice::AddNarrowHBox(LWindowControls* window) {
    auto box = std::make_unique<LGUILayoutHBox>(window);
    LGUILayoutTable& added = *box;
    SetNarrow(std::move(box));
    return added;
}

LGUILayoutItem* LGUILayoutLevelChoice::Chosen() const {
    return !wide_ || !narrow_ ? nullptr : isNarrow_ ? narrow_.get() : wide_.get();
}

void LGUILayoutLevelChoice::Measure(double atLevel) {
    isNarrow_ = threshold_ >= atLevel;
    // Makes the next Place call SetWidth even at an unchanged width, since the new form can need
    // another height.
    width_ = -1;
    if (!Chosen()) return;
    LGUILayoutItem& chosen = *Chosen();
    chosen.Measure(atLevel);
    const LLayoutSize taken = chosen.visible ? chosen.size : LLayoutSize{0, 0, 0, 0};
    size.width = taken.width;
    size.height = taken.height;
    size.horizontalWeight = taken.horizontalWeight;
    size.verticalWeight = taken.verticalWeight;
    // The level reported is the next one down at which the contents change. Measured at 1 with a
    // threshold of 0.3, a wide form whose level is 0.6 gives 0.6; one with 0.1 gives 0.3, where
    // the narrow form takes over.
    const bool changesBefore = chosen.level < atLevel && chosen.level > threshold_;
    level = isNarrow_ || changesBefore ? std::min(atLevel, chosen.level) : threshold_;
}

void LGUILayoutLevelChoice::SetWidth(double width) {
    if (!Chosen()) return;
    // Chosen() is asked anew after FitLevel, as a Measure can switch the form. As a form of
    // another choice or in a collapsing pair, autoLevel is off and the level comes from outside.
    if (autoLevel) FitLevel(width);
    Chosen()->SetWidth(width);
    size.height = Chosen()->visible ? Chosen()->size.height : 0;
    width_ = width;
}

void LGUILayoutLevelChoice::Place(Rect area) {
    // Skips a SetWidth that has just run for this width. The mark is then cleared, so a second
    // Place without it fits the form again.
    if (width_ != area.w) SetWidth(area.w);
    width_ = -1;
    if (Chosen()) Chosen()->Place(area);
}

void LGUILayoutLevelChoice::Show(bool show) {
    if (Chosen()) Chosen()->Show(show);
}

LGUILayoutItem* LGUILayoutLevelChoice::FindItem(int controlId) {
    if (!Chosen()) return nullptr;
    LGUILayoutItem* const found = Chosen()->FindItem(controlId);
    // The chosen form comes first: if both contain the control, its item is the one in use.
    return found ? found : (isNarrow_ ? wide_ : narrow_)->FindItem(controlId);
}

void LGUILayoutLevelChoice::CollectItems(int controlId, std::vector<LGUILayoutItem*>& items) {
    for (LGUILayoutItem* const form : {wide_.get(), narrow_.get()}) {
        if (form) form->CollectItems(controlId, items);
    }
}

// An id that is in both forms is added twice, like that of OK in a button row.
void LGUILayoutLevelChoice::CollectIds(std::vector<int>& controlIds) const {
    for (LGUILayoutItem* const form : {wide_.get(), narrow_.get()}) {
        if (form) form->CollectIds(controlIds);
    }
}

LGUILayoutCollapsingPair::LGUILayoutCollapsingPair(double threshold, std::unique_ptr<LGUILayoutItem> first,
                                                   std::unique_ptr<LGUILayoutItem> second, bool keepSecond)
    : LGUILayoutHBox(nullptr) {
    // Has to come before the moves, which empty both pointers.
    first->autoLevel = second->autoLevel = false;
    Add(std::move(first));
    Add(std::move(second));
    // The level itself isn't below, so a threshold of 0.3 is passed as 0.3001 to hide the column
    // at 0.3 too.
    HideColumnBelow(keepSecond ? 0 : 1, threshold + kJustAbove);
}
