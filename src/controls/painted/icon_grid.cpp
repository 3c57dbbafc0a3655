/*
 * Computes the columns, the cell size and the vertical extent of each group once, in the
 * constructor, and answers all questions from these numbers. Items are numbered through all
 * groups, and RowsOf() finds the group of a number. GetItemsIn() does the search for areas, and
 * ItemAt() uses it for a point. When the width or the items change, a new grid has to be made.
 */
#include "controls/painted/icon_grid.h"

#include <algorithm>
#include <cmath>

using platform::Point;
using platform::Rect;

namespace {

constexpr double kMargin = 8;  // around all cells, and above titles
constexpr double kTitleHeight = 24;

}  // namespace

LIconGrid::LIconGrid(const std::vector<Group>& groups, platform::Size leastCell, double width) : cell_(leastCell) {
    const double room = width - 2 * kMargin;
    if (cell_.w > 0 && room > cell_.w) columns_ = static_cast<int>(room / cell_.w);
    // Shares the width equally: with a width of 416 and cells of at least 96, the room of 400
    // holds 4 columns of 100. If not even one cell fits, a single column shrinks to the room.
    if (room > 0) cell_.w = std::floor(room / columns_);
    double y = kMargin;
    int first = 0;
    for (const Group& group : groups) {
        Rows rows{.first = first, .items = group.items, .title = y, .top = y};
        if (group.items > 0) {
            if (group.hasTitle) rows.top += kTitleHeight;
            // Rounds up to full rows. Five items in 4 columns with height 100 and a title: title
            // at 8, top at 32, two rows, bottom at 232, next group at 240.
            rows.bottom = rows.top + (group.items + columns_ - 1) / columns_ * cell_.h;
            y = rows.bottom + kMargin;
        } else {
            // An empty group takes no height, and its title is empty even if it should have one.
            rows.bottom = y;
        }
        groups_.push_back(rows);
        first += group.items;
    }
    height_ = y;
}

const LIconGrid::Rows& LIconGrid::RowsOf(int item) const {
    // The item must exist, as the result isn't checked. Empty groups are passed over, since they
    // end where they begin.
    return *std::ranges::find_if(groups_, [=](const Rows& rows) { return item < rows.first + rows.items; });
}

Rect LIconGrid::GetCell(int item) const {
    const Rows& rows = RowsOf(item);
    const int at = item - rows.first;
    return {kMargin + at % columns_ * cell_.w, rows.top + at / columns_ * cell_.h, cell_.w, cell_.h};
}

Rect LIconGrid::GetTitle(int group) const {
    const Rows& rows = groups_[static_cast<size_t>(group)];
    return {kMargin, rows.title, columns_ * cell_.w, rows.top - rows.title};
}

std::vector<int> LIconGrid::GetItemsIn(Rect area) const {
    // Filled in ascending order, which callers rely on for searching and for the first and last
    // item.
    std::vector<int> found;
    const auto index = [](double from, double length) {
        constexpr double kFar = 1e9;  // keeps numbers small enough for an int, even if the cells have nearly no size
        return length > 0 ? static_cast<int>(std::clamp(std::floor(from / length), -kFar, kFar)) : 0;
    };
    for (const Rows& rows : groups_) {
        if (rows.items == 0 || area.bottom() <= rows.top || area.y >= rows.bottom) continue;
        // The small amount keeps out a row that the area only touches: 200 / 100 would give row 2,
        // but slightly less gives row 1.
        const int lastRow = index(std::min(area.bottom(), rows.bottom) - rows.top - 1e-6, cell_.h);
        const int firstColumn = std::max(0, index(area.x - kMargin, cell_.w));
        const int lastColumn = std::min(columns_ - 1, index(area.right() - kMargin - 1e-6, cell_.w));
        for (int row = index(std::max(area.y - rows.top, 0.0), cell_.h); row <= lastRow; ++row) {
            for (int column = firstColumn; column <= lastColumn; ++column) {
                // The last row of a group may be partly empty.
                if (const int at = row * columns_ + column; at < rows.items) found.push_back(rows.first + at);
            }
        }
    }
    return found;
}

int LIconGrid::ItemAt(Point at) const {
    const std::vector<int> found = GetItemsIn({at.x, at.y, 0.001, 0.001});
    return found.empty() ? -1 : found.front();
}

int LIconGrid::GetNeighbour(int item, int right, int down) const {
    const Rows* rows = &RowsOf(item);
    // Left and right stop at the ends of a row and don't wrap.
    const int at = item - rows->first, column = std::clamp(at % columns_ + right, 0, columns_ - 1);
    int row = at / columns_ + down;
    const auto lastRow = [&] { return (rows->items - 1) / columns_; };
    while (row < 0 || row > lastRow()) {
        const bool isUp = row < 0;
        const Rows* next = rows;
        do {
            // No group with items follows in this direction, so the item stays.
            if (next == (isUp ? &groups_.front() : &groups_.back())) return item;
            next += isUp ? -1 : 1;
        } while (next->items == 0);
        // Going down subtracts the rows of the group being left, so this comes before the change
        // of group. Going up adds those of the group being entered, after it: row -1 becomes row 2
        // in a group of three rows.
        if (!isUp) row -= lastRow() + 1;
        rows = next;
        if (isUp) row += lastRow() + 1;
    }
    // A short last row gives its last item: column 3 of row 1 would be 7, but with 6 items it is
    // 5.
    return rows->first + std::min(row * columns_ + column, rows->items - 1);
}
