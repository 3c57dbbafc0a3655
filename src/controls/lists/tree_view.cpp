/*
 * Makes a tree with a single column and no header out of LOutlineView. AddItem() finds the sorted
 * place among the siblings, and InsertItem() creates the item and widens the column for its depth.
 * Since new items reach the view later, methods that work with its rows call ShowAdded() first.
 * The functions of LWindowControls look up the tree by its id and do nothing without one.
 */
#include "controls/lists/tree_view.h"

#include <algorithm>

#include "platform/text.h"

using platform::Column;
using platform::Rect;

namespace {

constexpr double kLeastWidth = 120, kIndent = 16;  // in deep trees, the column is wider and can be scrolled

int CountItems(const std::vector<std::unique_ptr<LListItem>>& items) {
    int count = static_cast<int>(items.size());
    // Adds the items of all levels: an item with two children, one of which has a child of its
    // own, counts as 1 + 2 + 1 = 4.
    for (const auto& item : items) count += CountItems(item->items);
    return count;
}

}  // namespace

LTreeView::LTreeView(const LTreeFlags& flags) {
    setColumns({{.cell = flags.checkBoxes ? Column::Check : Column::Text,
                 .minWidth = kLeastWidth,
                 .stretches = true,
                 .editable = flags.editable}});
    showHeader(false);
    setRules(false, true);
}

LTreeView::~LTreeView() = default;

LListItem* LTreeView::AddItem(LListItem* parent, const std::string& text, int64_t data, int image) {
    const Items& siblings = ItemsOf(parent);
    // The search needs siblings that are already in this order, so mixing in InsertItem() at other
    // places makes the result unreliable. An item with an equal name goes after the existing ones.
    const auto next = std::upper_bound(siblings.begin(), siblings.end(), text,
                                       [](const std::string& name, const std::unique_ptr<LListItem>& other) {
                                           return platform::collate(name, other->Text(), true, false) < 0;
                                       });
    return InsertItem(parent, static_cast<size_t>(next - siblings.begin()), text, data, image);
}

LListItem* LTreeView::InsertItem(LListItem* parent, size_t index, const std::string& text, int64_t data, int image) {
    auto made = std::make_unique<LListItem>();
    // Stays valid after the move below, as only the pointer changes hands.
    LListItem& item = *made;
    item.texts = {text};
    item.data = data;
    item.image = image;
    // An index past the end appends the item.
    Insert(parent, std::min(index, ItemsOf(parent).size()), std::move(made));

    double width = kLeastWidth;
    // Each level around the item adds an indent: on the third level, two parents give 120 + 2 * 16
    // = 152.
    for (; parent; parent = parent->parent) width += kIndent;
    // The least width only grows, and deleting deep items doesn't reduce it.
    if (Column settings = column(0); settings.minWidth < width) {
        settings.minWidth = width;
        setColumn(0, settings);
    }
    return &item;
}

void LTreeView::DeleteItem(LListItem& item) {
    Items& siblings = ItemsOf(item.parent);
    // The item must belong to this tree, since the result is used without a check.
    const auto at = std::find_if(siblings.begin(), siblings.end(), [&](const auto& one) { return one.get() == &item; });
    // Keeps the item and everything in it until the reload is over, while the view may still use
    // their rows.
    const std::unique_ptr<LListItem> deleted = std::move(*at);
    siblings.erase(at);
    ShowItems();
}

int LTreeView::GetItemCount() const { return CountItems(items_); }

void LTreeView::ExpandItem(LListItem& item, bool expanded) {
    // The view must know the row before it can expand it.
    ShowAdded();
    expand(&item, expanded);
}

void LTreeView::SelectItem(LListItem& item) {
    ShowAdded();
    // Goes from the parent outwards to the top level, so that no collapsed item hides the row.
    for (LListItem* around = item.parent; around; around = around->parent) expand(around, true);
    // Asked only now, because expanding items above moves the row down.
    const int row = indexOf(&item);
    scrollToRow(row);
    select({row}, false);
}

LListItem* LTreeView::GetSelectedItem() {
    // A pending reload could change the rows, so it happens before their numbers are read.
    ShowAdded();
    const std::vector<int> rows = selection();
    return rows.empty() ? nullptr : static_cast<LListItem*>(rowAt(rows.front()));
}

void LTreeView::editEnded(platform::Row row, int, const std::string& text) {
    LListItem& item = *static_cast<LListItem*>(row);
    // Replaces all texts, which is enough for a tree with one column, and comes before onEdited,
    // whose handler reads the new name.
    item.texts = {text};
    if (onEdited) onEdited(item);
}

// Functions of LWindowControls

void LWindowControls::CreateTreeView(int id, const LTreeFlags& flags, Rect at) {
    AddControl(id, platform::makeRef<LTreeView>(flags), at);
}

LTreeView* LWindowControls::GetTreeView(int id) const { return FindControl<LTreeView>(id); }

void LWindowControls::SetTreeViewImages(int id, const std::vector<int>& pictures) {
    if (LTreeView* tree = GetTreeView(id)) tree->SetImages(pictures);
}

LListItem* LWindowControls::AddTreeItem(int id, LListItem* parent, const std::string& text, int64_t data, int image) {
    LTreeView* const tree = GetTreeView(id);
    return tree ? tree->AddItem(parent, text, data, image) : nullptr;
}

bool LWindowControls::DeleteTreeItem(int id, LListItem* item) {
    LTreeView* const tree = GetTreeView(id);
    if (!tree || !item) return false;
    tree->DeleteItem(*item);
    // Tells that there was a tree and an item, both of which are checked above.
    return true;
}

void LWindowControls::DeleteAllTreeItems(int id) {
    if (LTreeView* tree = GetTreeView(id)) tree->DeleteAllItems();
}

int LWindowControls::GetTreeItemCount(int id) const {
    const LTreeView* const tree = GetTreeView(id);
    // A missing tree gives 0, the same as an empty one.
    return tree ? tree->GetItemCount() : 0;
}

LListItem* LWindowControls::GetTreeViewRoot(int id) const {
    const LTreeView* const tree = GetTreeView(id);
    // The first item on the top level; it can have siblings there.
    return tree ? tree->GetFirstItem() : nullptr;
}

LListItem* LWindowControls::GetSelectedTreeItem(int id) const {
    LTreeView* const tree = GetTreeView(id);
    // Can reload the tree, although this function is const.
    return tree ? tree->GetSelectedItem() : nullptr;
}

void LWindowControls::SelectTreeItem(int id, LListItem* item) {
    LTreeView* const tree = GetTreeView(id);
    if (tree && item) tree->SelectItem(*item);
}

void LWindowControls::ExpandTreeItem(int id, LListItem* item) {
    LTreeView* const tree = GetTreeView(id);
    if (tree && item) tree->ExpandItem(*item);
}
