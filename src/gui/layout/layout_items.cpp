#include "gui/layout/layout_items.h"

#include <algorithm>

#include "gui/commands.h"
#include "gui/units.h"
#include "gui/windows/window_controls.h"

using platform::Rect;

namespace {

constexpr double kJustAbove = 0.0001;  // of a level

constexpr double kRowGap = UnitY(0.59), kColumnGap = UnitX(1.25);

// Of a group box.
constexpr double kBoxIndent = UnitX(1.75), kBoxTop = UnitY(1.29), kBoxBottom = UnitY(0.82);

constexpr double kDialogWidth = UnitX(60);  // at least, where the buttons aren't squeezed
constexpr double kNarrowDialog = 0.3;       // the level at which they share what room there is

}  // namespace

// Controls

void LGUILayoutControlItem::Place(Rect area) {
    if (window_) window_->SetControlRect(id_, area);
}

void LGUILayoutControlItem::Show(bool show) {
    if (window_) window_->ShowControl(id_, show);
}

bool LGUILayoutControlItem::IsShown() const {
    const platform::View* view = window_ ? window_->FindControl(id_) : nullptr;
    for (; view; view = view->parent()) {
        if (view->hidden()) return false;
        if (!view->parent()) return true;
    }
    return false;
}

// Tables' own

LGUILayoutItem& LGUILayoutTable::AddControl(int id, const LLayoutSize& itemSize) {
    return Add(std::make_unique<LGUILayoutControlItem>(window_, id, itemSize));
}

void LGUILayoutTable::AddSpacer(const LLayoutSize& itemSize) { Add(std::make_unique<LGUILayoutSpacer>(itemSize)); }

void LGUILayoutTable::AddGapRow() {
    NewRow();
    AddSpacer({.height = kRowGap, .verticalWeight = 0});
    CloseRow();
}

void LGUILayoutTable::AddLayoutItemsWithGaps(std::initializer_list<ControlCell> controls) {
    for (const ControlCell& control : controls) {
        if (&control != controls.begin()) AddSpacer({kColumnGap, 0, 0, 0});
        AddControl(control.id, control.size);
    }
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

// Help at the left; Cancel and OK at the right, or side by side over the whole width of a narrow dialog.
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
            row.AddControl(id, {stretched ? 0 : widthOf(id), kButtonHeight, stretched ? 100 : 0, 0});
        }
    };

    auto wide = std::make_unique<LGUILayoutHBox>(window_), narrow = std::make_unique<LGUILayoutHBox>(window_);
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

// Two forms

void LGUILayoutLevelChoice::Measure(double atLevel) {
    isNarrow_ = threshold_ >= atLevel;
    LGUILayoutItem& chosen = Chosen();
    chosen.Measure(atLevel);
    size.width = chosen.size.width;
    size.height = chosen.size.height;
    size.horizontalWeight = chosen.size.horizontalWeight;
    size.verticalWeight = chosen.size.verticalWeight;
    const bool changesBefore = chosen.level < atLevel && chosen.level > threshold_;
    level = isNarrow_ || changesBefore ? std::min(atLevel, chosen.level) : threshold_;
}

void LGUILayoutLevelChoice::SetWidth(double width) {
    Chosen().SetWidth(width);
    size.height = Chosen().size.height;
}

LGUILayoutItem* LGUILayoutLevelChoice::FindItem(int controlId) {
    LGUILayoutItem* const found = Chosen().FindItem(controlId);
    return found ? found : (isNarrow_ ? wide_ : narrow_)->FindItem(controlId);
}

LGUILayoutCollapsingPair::LGUILayoutCollapsingPair(double threshold, std::unique_ptr<LGUILayoutItem> first,
                                                   std::unique_ptr<LGUILayoutItem> second, bool keepSecond)
    : LGUILayoutHBox(nullptr) {
    Add(std::move(first));
    Add(std::move(second));
    HideColumnBelow(keepSecond ? 0 : 1, threshold + kJustAbove);
}
