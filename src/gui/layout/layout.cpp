/*
 * Calculates the sizes and positions of items in nested tables, in three passes that must run in
 * this order. Measure finds the smallest sizes at a level, SetWidth chooses a level that fits,
 * divides the width and finds the heights for it, and Place divides the height and positions the
 * items. Measure rebuilds cells_, the list of items that take part, and the later passes work on
 * it instead of rows_. across_ and down_ keep the edges of columns and rows between the passes; a
 * table that is stacked places its items without them.
 */
#include "gui/layout/layout.h"

#include <algorithm>
#include <cmath>

#include "gui/units.h"

using platform::Rect;

namespace {

constexpr double kJustBelow = 0.0001;  // the smallest difference between two levels

struct LevelOfWidth {
    int cells;  // the first width, in character cells, that is too large for the level
    double level;
};
// The rows must be in ascending order, as the first one that fits is taken: 40 cells are too many
// for 0.3 but fewer than 61, which gives 0.6. From 126 cells on, kWidestLevel applies.
constexpr LevelOfWidth kLevels[] = {{31, 0.3}, {61, 0.6}, {101, 1.0}, {126, 1.25}};
constexpr double kWidestLevel = 1.5;

// An item without weight can't grow, so its maximumWidth is ignored and its smallest width, in
// whole points, is also its largest.
double MaximumWidth(const LLayoutSize& s) { return s.horizontalWeight ? s.maximumWidth : std::ceil(s.width); }
double MaximumHeight(const LLayoutSize& s) { return s.verticalWeight ? s.maximumHeight : std::ceil(s.height); }

double Aligned(double from, double room, double size, LLayoutSize::Align align) {
    const double left = room - size;
    // Half of the free room is rounded down, to keep centred items on whole points: a size of 41
    // in a room of 100 starts 29 after from.
    return align == LLayoutSize::Start ? from : from + (align == LLayoutSize::End ? left : std::floor(left / 2));
}

}  // namespace

double GetLayoutLevel(double width) {
    const int cells = static_cast<int>(width / kCellWidth);
    for (const LevelOfWidth& row : kLevels) {
        if (cells < row.cells) return row.level;
    }
    return kWidestLevel;
}

void LGUILayoutItem::CollectItems(int controlId, std::vector<LGUILayoutItem*>& items) {
    if (FindItem(controlId)) items.push_back(this);
}

void LGUILayoutItem::FitLevel(double width) {
    double now = GetLayoutLevel(width);
    // Measure sets both the size and, in level, the next lower level at which something changes.
    // The loop goes down from form to form until the width is enough. If level isn't below now,
    // there is no narrower form, and the item stays too wide.
    for (Measure(now); size.width > width && level < now; Measure(now)) now = level;
}

// Building

LGUILayoutTable::LGUILayoutTable(const LGUILayoutTable& other)
    : LGUILayoutItem(other),
      margins(other.margins),
      window_(other.window_),
      columns_(other.columns_),
      stackLevel_(other.stackLevel_),
      isOpen_(other.isOpen_),
      stacks_(other.stacks_) {
    // cells_ isn't copied, because it points to the items of the other table; the copy needs a
    // Measure of its own before it is placed. Items that can't be cloned are left out, and those
    // after them move up a column.
    for (const Row& row : other.rows_) {
        Row& copy = rows_.emplace_back();
        for (const auto& item : row) {
            if (auto copied = item->Clone()) copy.push_back(std::move(copied));
        }
    }
}

void LGUILayoutTable::NewRow() {
    rows_.emplace_back();
    isOpen_ = true;
}

void LGUILayoutTable::Clear() {
    rows_.clear();
    cells_.clear();
    isOpen_ = false;
}

void LGUILayoutTable::AddItem(std::unique_ptr<LGUILayoutItem> item) {
    if (!isOpen_) NewRow();
    rows_.back().push_back(std::move(item));
}

int LGUILayoutTable::GetColumnCount() const {
    int longest = 0;
    for (const Row& row : rows_) {
        int columns = 0;
        for (const auto& item : row) columns += item->size.columnSpan;
        longest = std::max(longest, columns);
    }
    return longest;
}

void LGUILayoutTable::HideColumnBelow(int column, double columnLevel) {
    // Columns that are skipped here get default entries, which don't depend on the level and stay
    // shown.
    if (columns_.size() <= static_cast<size_t>(column)) columns_.resize(static_cast<size_t>(column) + 1);
    columns_[static_cast<size_t>(column)] = {.dependsOnLevel = true, .level = columnLevel};
}

void LGUILayoutTable::StackFrom(double stackLevel) {
    stacks_ = true;
    stackLevel_ = stackLevel;
}

// Measuring

void LGUILayoutTable::Measure(double atLevel) {
    double next = atLevel;  // the next lower level at which something changes
    const auto changesAt = [&](double itemLevel) {
        // Keeps the highest level that is still below atLevel; next == atLevel means that none has
        // been found yet. At level 1.5, candidates of 0.6 and 1.0 give 1.0, so FitLevel misses no
        // form on its way down.
        if (itemLevel < atLevel && (itemLevel > next || next == atLevel)) next = itemLevel;
    };

    stacked_ = stacks_ && stackLevel_ >= atLevel;
    // A stack begins at its level itself, but a column is still shown at its own. The column's
    // change is therefore reported slightly lower, as 0.9999 for a level of 1.0; otherwise
    // FitLevel would stop there with the column still shown.
    if (stacks_ && !stacked_) changesAt(stackLevel_);
    for (Column& column : columns_) {
        if (!column.dependsOnLevel) continue;
        column.shown = atLevel >= column.level;
        if (column.shown) changesAt(column.level - kJustBelow);
    }
    for (const Row& row : rows_) {
        for (const auto& item : row) {
            if (!item->visible) continue;
            item->Measure(atLevel);
            // The item's own Measure has just updated its level, so changes deep inside nested
            // tables reach the outermost one.
            changesAt(item->level);
        }
    }
    level = next;
    // The sizes have changed, so Place must not rely on an earlier SetWidth.
    width_ = kNoWidth;
    // Needs the columns' shown flags and the items' visible flags, and must come before the
    // measuring below, which reads only cells_.
    FindCells();
    if (stacked_) {
        MeasureStackWidth();
        MeasureStackHeight();
    } else {
        MeasureColumns();
        MeasureRows();
    }
}

void LGUILayoutTable::FindCells() {
    cells_.clear();
    for (size_t row = 0; row < rows_.size(); ++row) {
        int column = 0;
        for (const auto& item : rows_[row]) {
            if (item->visible && ColumnShown(column)) cells_.push_back({item.get(), static_cast<int>(row), column});
            // Items that are left out still use up their columns, so that those after them stay
            // under the right ones.
            column += item->size.columnSpan;
        }
    }
}

bool LGUILayoutTable::ColumnShown(int column) const {
    const auto at = static_cast<size_t>(column);
    return at >= columns_.size() || columns_[at].shown;
}

void LGUILayoutTable::MeasureColumns() {
    int count = 0;
    std::vector<LLayoutAxis::Cell> columns;
    columns.reserve(cells_.size());
    for (const Cell& cell : cells_) {
        const LLayoutSize& s = cell.item->size;
        count = std::max(count, cell.column + s.columnSpan);
        columns.push_back({cell.column, s.columnSpan, std::ceil(s.width), s.horizontalWeight, s.maximumWidth});
    }
    across_.Measure(count, columns);
    size.horizontalWeight = across_.Weight();
    SetContentWidth(across_.Size(), across_.Maximum());
}

void LGUILayoutTable::MeasureRows() {
    int count = static_cast<int>(rows_.size());
    std::vector<LLayoutAxis::Cell> rows;
    rows.reserve(cells_.size());
    for (const Cell& cell : cells_) {
        const LLayoutSize& s = cell.item->size;
        // Starting from the number of rows keeps empty ones, and a span may reach past the last:
        // an item in row 2 with a rowSpan of 2 makes four rows.
        count = std::max(count, cell.row + s.rowSpan);
        rows.push_back({cell.row, s.rowSpan, std::ceil(s.height), s.verticalWeight, s.maximumHeight});
    }
    down_.Measure(count, rows);
    size.verticalWeight = down_.Weight();
    SetContentHeight(down_.Size(), down_.Maximum());
}

void LGUILayoutTable::MeasureStackWidth() {
    double width = 0, maximum = 0;
    for (const Cell& cell : cells_) {
        width = std::max(width, std::ceil(cell.item->size.width));
        maximum = std::max(maximum, MaximumWidth(cell.item->size));
    }
    size.horizontalWeight = 100;
    SetContentWidth(width, maximum);
}

void LGUILayoutTable::MeasureStackHeight() {
    double height = 0;
    for (const Cell& cell : cells_) height += std::ceil(cell.item->size.height);
    // A stack doesn't grow in height, so its largest height is its smallest one. PlaceStack can
    // therefore put the items directly below each other and has no free room to divide.
    size.verticalWeight = 0;
    SetContentHeight(height, height);
}

void LGUILayoutTable::SetContentWidth(double width, double maximum) {
    size.width = width + margins.l + margins.r;
    // Nested tables add their margins to a maximum that may already be kUnlimited; the cap keeps
    // it at that value.
    size.maximumWidth = std::min(kUnlimited, maximum + margins.l + margins.r);
}

void LGUILayoutTable::SetContentHeight(double height, double maximum) {
    size.height = height + margins.t + margins.b;
    size.maximumHeight = std::min(kUnlimited, maximum + margins.t + margins.b);
}

void LGUILayoutTable::SetWidth(double width) {
    // Must come first, as it measures again and so replaces cells_ and may change stacked_.
    // Without autoLevel, the caller must have called Measure before.
    if (autoLevel) FitLevel(width);
    const double inside = width - margins.l - margins.r;
    if (!stacked_) across_.Stretch(inside);
    for (Cell& cell : cells_) {
        const LLayoutSize& s = cell.item->size;
        // The room of an item goes from its first edge to the one after its span: in column 1 with
        // a span of 2, from edge 1 to edge 3.
        const double room = stacked_ ? inside : across_.Edge(cell.column + s.columnSpan) - across_.Edge(cell.column);
        cell.width = std::min(room, MaximumWidth(s));
        cell.item->SetWidth(cell.width);
    }
    if (stacked_) {
        // The heights are measured a second time because SetWidth may have changed them, for
        // example where a nested table has become a stack.
        MeasureStackHeight();
    } else {
        MeasureRows();
    }
    // Set last, since the Measure inside FitLevel resets it.
    width_ = width;
}

// Placing

void LGUILayoutTable::Place(Rect area) {
    // Usually, the table around has already set it, and relies on the resulting height.
    if (width_ != area.w) SetWidth(area.w);
    // A width is used for one Place only. The next one calculates it again even if the area is the
    // same, as the items may have changed in the meantime.
    width_ = kNoWidth;
    const Rect inside{area.x + margins.l, area.y + margins.t, area.w - margins.l - margins.r,
                      area.h - margins.t - margins.b};
    if (stacked_) {
        PlaceStack(inside);
    } else {
        down_.Stretch(inside.h);
        for (const Cell& cell : cells_) PlaceCell(cell, inside);
    }
    ShowColumns();
}

void LGUILayoutTable::PlaceCell(const Cell& cell, Rect area) {
    const LLayoutSize& s = cell.item->size;
    const double x = across_.Edge(cell.column), y = down_.Edge(cell.row);
    const double roomAcross = across_.Edge(cell.column + s.columnSpan) - x;
    const double roomDown = down_.Edge(cell.row + s.rowSpan) - y;
    // A row may be higher than the item can grow; the rest of the room is left to the alignment.
    // The width was limited in the same way by SetWidth.
    const double height = std::min(roomDown, MaximumHeight(s));
    cell.item->Place({Aligned(area.x + x, roomAcross, cell.width, s.horizontalAlign),
                      Aligned(area.y + y, roomDown, height, s.verticalAlign), cell.width, height});
}

void LGUILayoutTable::PlaceStack(Rect area) {
    double y = area.y;
    for (const Cell& cell : cells_) {
        const LLayoutSize& s = cell.item->size;
        const double height = std::ceil(s.height);
        cell.item->Place({Aligned(area.x, area.w, cell.width, s.horizontalAlign), y, cell.width, height});
        y += height;
    }
}

// Showing

// Shows or hides the items of columns that depend on the level.
void LGUILayoutTable::ShowColumns() {
    for (const Row& row : rows_) {
        int column = 0;
        for (const auto& item : row) {
            const auto at = static_cast<size_t>(column);
            // Touches only columns that depend on the level, so that placing a table doesn't show
            // controls that were hidden for other reasons.
            if (at < columns_.size() && columns_[at].dependsOnLevel) item->Show(columns_[at].shown && item->visible);
            column += item->size.columnSpan;
        }
    }
}

void LGUILayoutTable::Show(bool show) {
    for (const Row& row : rows_) {
        int column = 0;
        for (const auto& item : row) {
            // Showing a table doesn't bring back items that are not visible or whose column is
            // hidden at the present level.
            item->Show(show && item->visible && ColumnShown(column));
            column += item->size.columnSpan;
        }
    }
}

bool LGUILayoutTable::IsShown() const {
    for (const Row& row : rows_) {
        if (std::any_of(row.begin(), row.end(), [](const auto& item) { return item->IsShown(); })) return true;
    }
    return false;
}

// Searches rows_ and not cells_, so items that are hidden now, or not yet measured, are found too.
// The first match in the order of the rows wins, including those in nested tables.
LGUILayoutItem* LGUILayoutTable::FindItem(int controlId) {
    for (const Row& row : rows_) {
        for (const auto& item : row) {
            if (LGUILayoutItem* found = item->FindItem(controlId)) return found;
        }
    }
    return nullptr;
}

void LGUILayoutTable::CollectItems(int controlId, std::vector<LGUILayoutItem*>& items) {
    for (const Row& row : rows_) {
        for (const auto& item : row) item->CollectItems(controlId, items);
    }
}

void LGUILayoutTable::CollectIds(std::vector<int>& controlIds) const {
    for (const Row& row : rows_) {
        for (const auto& item : row) item->CollectIds(controlIds);
    }
}
