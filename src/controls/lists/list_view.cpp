/*
 * Keeps rows as LListItem objects in items_ and mirrors them in a native list. A row number is an
 * index into items_, while a native Row points to the item itself. Methods that exchange row
 * numbers with the native list, such as SelectRow(), first call ShowAdded(); larger changes, such
 * as sorting, end in ShowItems(). Native events arrive in the overrides, which update the item
 * where needed and then call the owner's callback. The functions of LWindowControls at the end
 * find a list by its id, and do nothing or return a neutral value without one.
 */
#include "controls/lists/list_view.h"

#include <algorithm>

#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "gui/units.h"
#include "paint/paint_context.h"
#include "platform/panels.h"

using platform::Column;
using platform::Point;
using platform::Rect;
using platform::Row;

namespace {

constexpr double kGap = 12;  // between two columns, in addition to their widths
constexpr double kCheckBoxes = 20;
constexpr double kDefaultTextTop = 20, kDefaultTextSize = 14;
constexpr double kBackgroundOpacity = 0.6;
constexpr const char* kWidthKey = "ColumnWidth%d";

Column ToNativeColumn(const LListColumn& column) {
    // Indexed by column.cell, so the order here must match the values of that type.
    constexpr Column::CellKind kKinds[] = {Column::Text, Column::PullDown, Column::Push};
    const double width = UnitX(column.width);
    // A column can shrink by kGap, but its minimum is at least kGap: a width of 100 gives 88, and
    // 20 gives 12.
    return {.cell = kKinds[column.cell],
            .title = column.title,
            .align = column.align,
            .width = width,
            .minWidth = std::max(kGap, width - kGap),
            .stretches = column.stretches,
            .editable = column.editable};
}

int CompareByName(const LListItem& a, const LListItem& b, int column) {
    return platform::collate(a.Text(column), b.Text(column), true, false);
}

}  // namespace

LListView::LListView(const std::vector<LListColumn>& columns, const LListFlags& flags)
    : compare(CompareByName), columnCount_(static_cast<int>(columns.size())) {
    std::vector<Column> all;
    for (const LListColumn& column : columns) all.push_back(ToNativeColumn(column));
    // The check boxes are added last and then moved to the front, so the owner's columns keep
    // their indices. With three columns, the check boxes have index 3 but place 0, and
    // columnCount_ stays 3.
    if (flags.checkBoxes) {
        all.push_back({.cell = Column::Check,
                       .width = kCheckBoxes,
                       .minWidth = kCheckBoxes,
                       .maxWidth = kCheckBoxes,
                       .userSized = false});
    }
    setColumns(std::move(all));
    if (flags.checkBoxes) moveColumn(columnCount_, 0);
    setSortable(flags.sortable);
    setRules(!flags.singleSelection, !flags.keepsSelection);
}

LListView::~LListView() = default;

// Rows

int LListView::AddRow(std::vector<std::string> texts, int64_t data, int image) {
    return InsertRow(GetRowCount(), std::move(texts), data, image);
}

int LListView::InsertRow(int row, std::vector<std::string> texts, int64_t data, int image) {
    // Numbers out of range go to the nearest end: 50 in a list of three rows becomes 3, which is
    // also returned.
    row = std::clamp(row, 0, GetRowCount());
    // Gives the row one text per column: missing ones are empty, extra ones are dropped.
    // editEnded() and menuPicked() index the texts without a check and rely on this.
    texts.resize(static_cast<size_t>(columnCount_));
    auto item = std::make_unique<LListItem>();
    item->texts = std::move(texts);
    item->data = data;
    item->image = image;
    Insert(nullptr, static_cast<size_t>(row), std::move(item));
    return row;
}

LListItem* LListView::GetRow(int row) const {
    return row >= 0 && row < GetRowCount() ? items_[static_cast<size_t>(row)].get() : nullptr;
}

int LListView::FindRow(const std::function<bool(const LListItem&)>& wanted, int from) const {
    // To go on after a match, pass the last result plus 1 as `from`. Negative values start at 0.
    for (int row = std::max(0, from); row < GetRowCount(); ++row) {
        if (wanted(*GetRow(row))) return row;
    }
    return -1;
}

void LListView::DeleteRow(int row) {
    if (!GetRow(row)) return;
    // Comes first, so that the native list has the same rows as items_ when removed() reports the
    // number.
    ShowAdded();
    // Holds the item until the method ends, since the native list may still use its Row during
    // removed().
    const std::unique_ptr<LListItem> deleted = std::move(items_[static_cast<size_t>(row)]);
    items_.erase(items_.begin() + row);
    removed(nullptr, row);
}

void LListView::DeleteRows(const std::vector<int>& rows) {
    // A handler that runs during ShowItems() could release the list; this reference keeps it until
    // isDeleting_ has been written.
    const platform::Ref<LListView> alive(this);
    // Keeps the items alive until the native list has been filled anew.
    Items deleted;
    for (const int row : rows) {
        // Moving an item leaves null in its place, so the other numbers in `rows` stay valid: 1
        // and 3 of A, B, C, D leave A, null, C, null, and then A, C. GetRow() gives null for
        // emptied and unknown rows, so duplicates are skipped.
        if (GetRow(row)) deleted.push_back(std::move(items_[static_cast<size_t>(row)]));
    }
    std::erase(items_, nullptr);
    isDeleting_ = true;
    ShowItems();
    isDeleting_ = false;
}

int LListView::RowOf(Row row) {
    // Sorting and deleting change a row's number but not its Row, so events look the number up
    // when they arrive.
    ShowAdded();
    return indexOf(row);
}

// Selection

void LListView::SelectRow(int row) {
    ShowAdded();
    scrollToRow(row);
    select({row}, false);
}

void LListView::SetRowSelected(int row, bool selected) {
    ShowAdded();
    if (selected) {
        // true extends the selection, while false, as in SelectRow(), replaces it.
        select({row}, true);
    } else {
        deselect(row);
    }
}

void LListView::SelectAll() {
    ShowAdded();
    std::vector<int> rows(items_.size());
    for (size_t i = 0; i < rows.size(); ++i) rows[i] = static_cast<int>(i);
    select(rows, false);
}

std::vector<int> LListView::GetSelectedRows() {
    ShowAdded();
    return selection();
}

bool LListView::IsRowSelected(int row) {
    ShowAdded();
    return selected(row);
}

void LListView::selectionChanged() {
    // isDeleting_ is only set while DeleteRows() refills the list; a selection that becomes empty
    // through this isn't reported.
    if (!isDeleting_ || !selection().empty()) LOutlineView::selectionChanged();
}

void LListView::ScrollRows(int count) {
    ShowAdded();
    const Rect shown = rowsRect();
    // The bottom edge is exclusive, hence the 1. If rows 10 to 19 are shown, a count of 5 scrolls
    // to row 24, and -5 to row 5. If no row reaches the bottom, `last` is -1 and there is nothing
    // to scroll down to.
    const int last = indexAt({shown.x, shown.bottom() - 1});
    if (count < 0) {
        scrollToRow(std::max(0, indexAt({shown.x, shown.y}) + count));
    } else if (last >= 0) {
        scrollToRow(std::min(GetRowCount() - 1, last + count));
    }
}

// Order

void LListView::SortRows(int column, bool ascending) {
    // Remembered for SortRows() without arguments. InsertRow() doesn't compare, so rows added
    // later need another call to get into order.
    sortColumn_ = column;
    isAscending_ = ascending;
    setSort(column, ascending);
    std::stable_sort(items_.begin(), items_.end(), [&](const auto& a, const auto& b) {
        // Descending order swaps the arguments instead of reversing the result, so equal rows keep
        // their earlier order. Sorting by column 2 and then by column 0 thus leaves ties in the
        // order of column 2. `compare` must be consistent and return 0 for equal rows.
        return (ascending ? compare(*a, *b, column) : compare(*b, *a, column)) < 0;
    });
    ShowItems();
}

// Columns

void LListView::ShowColumn(int index, bool show) {
    // Works on a copy of all settings and writes it back, so the width, title and other settings
    // stay as they are.
    Column settings = column(index);
    settings.hidden = !show;
    setColumn(index, settings);
}

void LListView::SetColumnTitle(int index, const std::string& title) {
    Column settings = column(index);
    settings.title = title;
    setColumn(index, settings);
}

std::vector<int> LListView::GetShownColumns() const {
    std::vector<int> shown;
    // Stops before the check boxes, whose index is columnCount_.
    for (int i = 0; i < columnCount_; ++i) {
        if (!column(i).hidden) shown.push_back(i);
    }
    // Sorts by place on the screen, which differs from the index once columns have been moved.
    std::sort(shown.begin(), shown.end(), [this](int a, int b) { return placeOf(a) < placeOf(b); });
    return shown;
}

void LListView::SaveColumnWidths(const std::string& section) const {
    LParamMap widths;
    int number = 0;
    // The keys count places, not indices: if column 2 stands before column 0 and column 1 is
    // hidden, ColumnWidth1 belongs to column 2 and ColumnWidth2 to column 0. The widths therefore
    // only fit if the same columns are shown in the same order when they are loaded.
    for (const int index : GetShownColumns())
        widths.Set(FormatString(kWidthKey, ++number), FormatString("%.16f", column(index).width));
    WriteSettings(section, widths);
}

void LListView::LoadColumnWidths(const std::string& section) {
    int number = 0;
    for (const int index : GetShownColumns()) {
        Column settings = column(index);
        const double width = ReadSettingDouble(section, FormatString(kWidthKey, ++number), settings.width);
        // A stored width below the minimum is raised to it: 50 with a minimum of 88 gives 88.
        settings.width = std::max(settings.minWidth, width);
        setColumn(index, settings);
    }
}

// Cells

void LListView::editBegan(Row row, int column) {
    if (onEditBegan) onEditBegan(RowOf(row), column);
}

void LListView::editEnded(Row row, int column, const std::string& text) {
    static_cast<LListItem*>(row)->texts[static_cast<size_t>(column)] = text;
    if (onEdited) onEdited(RowOf(row), column);
}

void LListView::fillMenu(Row row, int column, platform::Menu& menu) {
    if (!menuFor) return;
    for (std::string& title : menuFor(RowOf(row), column)) {
        const auto item = platform::makeRef<platform::MenuItem>();
        item->title = std::move(title);
        // The size before adding gives the tags 0, 1, 2 in a menu that was empty. menuPicked()
        // hands the tag to onItemChosen as the number of the item.
        item->tag = static_cast<int64_t>(menu.items.size());
        menu.items.push_back(item);
    }
}

void LListView::menuPicked(Row row, int column, platform::MenuItem& item) {
    const int index = RowOf(row);
    if (index < 0) return;  // deleted while the menu was open
    GetRow(index)->texts[static_cast<size_t>(column)] = item.title;
    if (onItemChosen) onItemChosen(index, column, static_cast<int>(item.tag));
}

void LListView::pushed(Row row, int column) {
    if (onButtonPressed) onButtonPressed(RowOf(row), column);
}

// Rows that are dragged within the list

bool LListView::dragRows(const std::vector<Row>& rows, std::vector<platform::DragItem>& out) {
    if (!onRowsDropped) return LOutlineView::dragRows(rows, out);
    out.emplace_back();  // an empty item, since the rows are only dragged within the list
    if (onRowDragBegan) onRowDragBegan();
    return true;
}

void LListView::dragRowsMoved(Point screen) {
    // Converts from the screen to the list and then to the window, whose coordinates the callbacks
    // expect.
    if (onRowsMoved) onRowsMoved(toWindow(fromScreen(screen)));
}

void LListView::dragRowsEnded(Point screen, int) {
    if (!onRowsDropped || platform::buttonHeld(0)) return;  // Escape has ended the drag
    const Point at = fromScreen(screen);
    // `outside` is only used if no row is under the pointer: above the rows it is 0, elsewhere the
    // end, so 8 in a list of eight rows. The list doesn't move the rows itself; that is left to
    // onRowsDropped.
    const int row = indexAt(at), outside = at.y < rowsRect().y ? 0 : GetRowCount();
    onRowsDropped(row < 0 ? outside : row, toWindow(at));
}

// Appearance

void LListView::SetDefaultText(const std::string& text) {
    defaultText_ = text;
    update();
}

void LListView::SetBackgroundImage(const platform::Image& image) {
    backgroundImage_ = image;
    update();
}

void LListView::drawBehind(platform::Painter& painter, Rect visible) {
    if (!items_.empty()) return;
    LPaintContext context(painter, visible);
    context.SetFont(LGuiFont(platform::Font::label(kDefaultTextSize)));
    context.SetTextColor(FromNativeColor(platform::systemColour(platform::SystemColour::DarkShadow)));
    // The text keeps kGap free on both sides, so an area 400 wide leaves 376 for it.
    context.DrawTextFormatted(defaultText_, {.align = LDrawTextFormat::Centre, .wrap = true}, visible.x + kGap,
                              visible.y + kDefaultTextTop, visible.w - 2 * kGap, visible.h - kDefaultTextTop);
}

void LListView::drawAbove(platform::Painter& painter, Rect visible) {
    if (!backgroundImage_) return;
    const platform::Size size = backgroundImage_.size();
    // Aligns the lower right corners of image and visible area: 200 wide in an area from 0 to 800,
    // the image starts at 600. If it is larger than the area, its left or upper part is cut off.
    LPaintContext(painter, visible)
        .DrawImage(backgroundImage_, visible.right() - size.w, visible.bottom() - size.h, kBackgroundOpacity);
}

// Functions of LWindowControls

void LWindowControls::CreateListView(int id, const std::vector<LListColumn>& columns, const LListFlags& flags,
                                     Rect at) {
    AddControl(id, platform::makeRef<LListView>(columns, flags), at);
}

LListView* LWindowControls::GetListView(int id) const { return FindControl<LListView>(id); }

void LWindowControls::SetListViewDefaultText(int id, const std::string& text) {
    if (LListView* list = GetListView(id)) list->SetDefaultText(text);
}

void LWindowControls::SetListViewImages(int id, const std::vector<int>& pictures) {
    if (LListView* list = GetListView(id)) list->SetImages(pictures);
}

int LWindowControls::AddListViewRow(int id, std::vector<std::string> texts, int64_t data, int image) {
    LListView* const list = GetListView(id);
    return list ? list->AddRow(std::move(texts), data, image) : -1;
}

void LWindowControls::SetListItemText(int id, int row, int column, const std::string& text) {
    LListView* const list = GetListView(id);
    LListItem* const item = list ? list->GetRow(row) : nullptr;
    // The column comes from the caller here, not from the native list, so it has to be checked
    // before indexing.
    if (!item || column < 0 || column >= static_cast<int>(item->texts.size())) return;
    item->texts[static_cast<size_t>(column)] = text;
    // The item is plain data, so the list must be told to draw it again.
    list->update();
}

std::string LWindowControls::GetListItemText(int id, int row, int column) const {
    const LListView* const list = GetListView(id);
    const LListItem* const item = list ? list->GetRow(row) : nullptr;
    // An empty result can mean an empty cell, a missing row or a missing list.
    return item ? item->Text(column) : std::string();
}

int64_t LWindowControls::GetListViewItemData(int id, int row) const {
    const LListView* const list = GetListView(id);
    const LListItem* const item = list ? list->GetRow(row) : nullptr;
    return item ? item->data : 0;
}

int LWindowControls::GetListViewRowCount(int id) const {
    const LListView* const list = GetListView(id);
    return list ? list->GetRowCount() : 0;
}

void LWindowControls::DeleteListViewRow(int id, int row) {
    if (LListView* list = GetListView(id)) list->DeleteRow(row);
}

void LWindowControls::DeleteAllListViewRows(int id) {
    if (LListView* list = GetListView(id)) list->DeleteAllItems();
}

void LWindowControls::SelectListRow(int id, int row) {
    if (LListView* list = GetListView(id)) list->SelectRow(row);
}

void LWindowControls::SetListViewRowSelected(int id, int row, bool select) {
    if (LListView* list = GetListView(id)) list->SetRowSelected(row, select);
}

void LWindowControls::SelectAllListViewRows(int id) {
    if (LListView* list = GetListView(id)) list->SelectAll();
}

int LWindowControls::GetListViewSelection(int id) const {
    const std::vector<int> rows = GetSelectedListRows(id);
    // Without a list the vector is empty too, so -1 covers both cases. With several selected rows,
    // only the first one is returned.
    return rows.empty() ? -1 : rows.front();
}

std::vector<int> LWindowControls::GetSelectedListRows(int id) const {
    LListView* const list = GetListView(id);
    return list ? list->GetSelectedRows() : std::vector<int>();
}

bool LWindowControls::IsListViewRowSelected(int id, int row) const {
    LListView* const list = GetListView(id);
    return list && list->IsRowSelected(row);
}
