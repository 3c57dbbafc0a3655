/*
 * Lays out items in a table that adapts to its width. Building fills rows_; Measure then settles
 * for one level which columns show and whether the table stacks, lists the visible items in cells_
 * and works out the size. SetWidth corrects heights that depend on the width, and Place gives each
 * cell its rectangle. Place relies on the cells and axes of the last Measure; with autoLevel it
 * runs Measure and SetWidth itself, going down through the levels until the content fits.
 */
#include "gui/layout.h"

#include <algorithm>
#include <cmath>

#include "gui/units.h"

using platform::Rect;

namespace {

// A column still shows at its own level, so the next change lies this much lower.
constexpr double kJustBelow = 0.0001;  // of a level

struct LevelOfWidth {
    int cells;  // the first width, in character cells, that is too large for it
    double level;
};
constexpr LevelOfWidth kLevels[] = {{31, 0.3}, {61, 0.6}, {101, 1.0}, {126, 1.25}};
constexpr double kWidestLevel = 1.5;

// Without a weight an item does not grow beyond its own size, rounded up.
double MaximumWidth(const LLayoutSize& s) { return s.horizontalWeight ? s.maximumWidth : std::ceil(s.width); }
double MaximumHeight(const LLayoutSize& s) { return s.verticalWeight ? s.maximumHeight : std::ceil(s.height); }

// Callers cap size at room, so what is left is not negative. From 10 with room 100 and size 41,
// Start gives 10, End 69 and the centre 10 + 29 = 39.
double Aligned(double from, double room, double size, LLayoutSize::Align align) {
    const double left = room - size;
    return align == LLayoutSize::Start ? from : from + (align == LLayoutSize::End ? left : std::floor(left / 2));
}

}  // namespace

// The bounds are exclusive: 30 cells give 0.3, 31 give 0.6, and 126 or more give 1.5.
double GetLayoutLevel(double width) {
    const int cells = static_cast<int>(width / kCellWidth);
    for (const LevelOfWidth& row : kLevels) {
        if (cells < row.cells) return row.level;
    }
    return kWidestLevel;
}

// Building

void LGUILayoutTable::NewRow() {
    rows_.emplace_back();
    isOpen_ = true;
}

void LGUILayoutTable::Clear() {
    rows_.clear();
    // These point to items that rows_ owned, so they must go too. Column and stacking rules stay.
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
    if (columns_.size() <= static_cast<size_t>(column)) columns_.resize(static_cast<size_t>(column) + 1);
    columns_[static_cast<size_t>(column)] = {.dependsOnLevel = true, .level = columnLevel};
}

void LGUILayoutTable::StackFrom(double stackLevel) {
    stacks_ = true;
    stackLevel_ = stackLevel;
}

// Measuring

void LGUILayoutTable::Measure(double atLevel) {
    double next = atLevel;  // the highest one below at which something changes
    const auto changesAt = [&](double itemLevel) {
        // Keeps the highest candidate below atLevel; next == atLevel means there is none yet. At
        // 1.0, candidates 0.3 and 0.6 leave 0.6.
        if (itemLevel < atLevel && (itemLevel > next || next == atLevel)) next = itemLevel;
    };

    stacked_ = stacks_ && stackLevel_ >= atLevel;
    // Stacking sets in at stackLevel_ itself, so nothing is subtracted here.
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
            // What changes inside an item counts as a step for the table too.
            changesAt(item->level);
        }
    }
    level = next;
    FindCells();
    if (stacked_) {
        MeasureStack();
    } else {
        MeasureGrid();
    }
}

void LGUILayoutTable::FindCells() {
    cells_.clear();
    for (size_t row = 0; row < rows_.size(); ++row) {
        int column = 0;
        for (const auto& item : rows_[row]) {
            if (item->visible && ColumnShown(column)) cells_.push_back({item.get(), static_cast<int>(row), column});
            // Hidden items keep their columns, so the others do not move up: spans 1, 2 and 1
            // start at 0, 1 and 3 whether or not the second is visible. A rowSpan from the row
            // above takes no column here.
            column += item->size.columnSpan;
        }
    }
}

bool LGUILayoutTable::ColumnShown(int column) const {
    const auto at = static_cast<size_t>(column);
    return at >= columns_.size() || columns_[at].shown;
}

void LGUILayoutTable::MeasureGrid() {
    // Empty rows count, and a rowSpan may reach past the last row; columns come from visible cells
    // alone.
    int columns = 0, rows = static_cast<int>(rows_.size());
    std::vector<LLayoutAxis::Cell> across, down;
    across.reserve(cells_.size());
    down.reserve(cells_.size());
    for (const Cell& cell : cells_) {
        const LLayoutSize& s = cell.item->size;
        columns = std::max(columns, cell.column + s.columnSpan);
        rows = std::max(rows, cell.row + s.rowSpan);
        across.push_back({cell.column, s.columnSpan, std::ceil(s.width), s.horizontalWeight, s.maximumWidth});
        down.push_back({cell.row, s.rowSpan, std::ceil(s.height), s.verticalWeight, s.maximumHeight});
    }
    across_.Measure(columns, across);
    down_.Measure(rows, down);
    size.horizontalWeight = across_.Weight();
    size.verticalWeight = down_.Weight();
    SetContentSize(across_.Size(), down_.Size(), across_.Maximum(), down_.Maximum());
}

void LGUILayoutTable::MeasureStack() {
    double width = 0, height = 0, maximum = 0;
    for (const Cell& cell : cells_) {
        width = std::max(width, std::ceil(cell.item->size.width));
        height += std::ceil(cell.item->size.height);
        maximum = std::max(maximum, MaximumWidth(cell.item->size));
    }
    // A stack takes any extra width but no extra height.
    size.horizontalWeight = 100;
    size.verticalWeight = 0;
    SetContentSize(width, height, maximum, height);
}

void LGUILayoutTable::SetContentSize(double width, double height, double maximumWidth, double maximumHeight) {
    const double besides = margins.l + margins.r, above = margins.t + margins.b;
    size.width = width + besides;
    size.height = height + above;
    // The cap keeps margins from lifting an unlimited maximum above kUnlimited.
    size.maximumWidth = std::min(kUnlimited, maximumWidth + besides);
    size.maximumHeight = std::min(kUnlimited, maximumHeight + above);
}

// Needs a preceding Measure. Each item learns the width of the columns it spans and may change its
// height in response, so the row is widened afterwards, from the new height. A stack keeps its
// measured heights.
void LGUILayoutTable::SetWidth(double width) {
    if (stacked_) return;
    across_.Stretch(width - margins.l - margins.r);
    for (const Cell& cell : cells_) {
        LGUILayoutItem& item = *cell.item;
        item.SetWidth(across_.Edge(cell.column + item.size.columnSpan) - across_.Edge(cell.column));
        down_.Widen(cell.row, item.size.rowSpan, std::ceil(item.size.height));
    }
    size.height = down_.Size() + margins.t + margins.b;
}

// Placing

void LGUILayoutTable::Place(Rect area) {
    if (autoLevel) {
        double now = GetLayoutLevel(area.w);
        // Each Measure renews both size and level. If the table is too wide at 1.0 and a column
        // depends on 0.6, the next try is 0.5999, without that column. Once level equals now,
        // nothing is left to change and the loop ends, even if the table is still too wide.
        for (Measure(now); size.width > area.w && level < now; Measure(now)) now = level;
        SetWidth(area.w);
    }
    const Rect inside{area.x + margins.l, area.y + margins.t, area.w - margins.l - margins.r,
                      area.h - margins.t - margins.b};
    if (stacked_) {
        PlaceStack(inside);
    } else {
        across_.Stretch(inside.w);
        down_.Stretch(inside.h);
        for (const Cell& cell : cells_) PlaceCell(cell, inside);
    }
    ShowColumns();
}

// A span runs from the edge of its first column or row to the edge after its last. The item gets
// that room up to its maximum and is aligned in the rest.
void LGUILayoutTable::PlaceCell(const Cell& cell, Rect area) {
    const LLayoutSize& s = cell.item->size;
    const double x = across_.Edge(cell.column), y = down_.Edge(cell.row);
    const double roomAcross = across_.Edge(cell.column + s.columnSpan) - x;
    const double roomDown = down_.Edge(cell.row + s.rowSpan) - y;
    const double width = std::min(roomAcross, MaximumWidth(s)), height = std::min(roomDown, MaximumHeight(s));
    cell.item->Place({Aligned(area.x + x, roomAcross, width, s.horizontalAlign),
                      Aligned(area.y + y, roomDown, height, s.verticalAlign), width, height});
}

void LGUILayoutTable::PlaceStack(Rect area) {
    // Items follow one another at their own heights; the area's height sets no limit.
    double y = area.y;
    for (const Cell& cell : cells_) {
        const LLayoutSize& s = cell.item->size;
        const double width = std::min(area.w, MaximumWidth(s)), height = std::ceil(s.height);
        cell.item->Place({Aligned(area.x, area.w, width, s.horizontalAlign), y, width, height});
        y += height;
    }
}

// Showing

// A column that a level may hide shows or hides its items whenever the table is placed.
void LGUILayoutTable::ShowColumns() {
    for (const Row& row : rows_) {
        int column = 0;
        for (const auto& item : row) {
            const auto at = static_cast<size_t>(column);
            // Items in columns that no level governs are left alone, so placing does not undo
            // their present state.
            if (at < columns_.size() && columns_[at].dependsOnLevel) item->Show(columns_[at].shown && item->visible);
            column += item->size.columnSpan;
        }
    }
}

void LGUILayoutTable::Show(bool show) {
    for (const Row& row : rows_) {
        int column = 0;
        for (const auto& item : row) {
            // Showing the table does not bring back columns that the level has hidden.
            item->Show(show && ColumnShown(column));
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

// Asks the items in row order and returns the first match, or null.
LGUILayoutItem* LGUILayoutTable::FindItem(int controlId) {
    for (const Row& row : rows_) {
        for (const auto& item : row) {
            if (LGUILayoutItem* found = item->FindItem(controlId)) return found;
        }
    }
    return nullptr;
}
