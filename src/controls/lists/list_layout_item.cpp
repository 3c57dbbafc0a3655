/*
 * Adapts a list to its place: columns are shown or hidden by the level that Measure() stored last,
 * and widths survive resizing.
 */
#include "controls/lists/list_layout_item.h"

#include "controls/lists/list_view.h"

void LListViewLayoutItem::Place(platform::Rect area) {
    LListView* const list = window_ ? window_->GetListView(id_) : nullptr;
    if (!list) return;
    for (const Rule& rule : rules_) list->ShowColumn(rule.column, rule.level < level_);
    const bool keepsWidths = !widthsSection.empty() && window_->GetControlRect(id_) != area;
    // Runs after the rules, so that saving and loading number the same visible columns.
    if (keepsWidths) list->SaveColumnWidths(widthsSection);
    LGUILayoutControlItem::Place(area);
    if (keepsWidths) list->LoadColumnWidths(widthsSection);
}
