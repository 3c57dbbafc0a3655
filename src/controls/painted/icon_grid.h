// Where the cells of an icon list stand: group by group, in rows of equal cells that share the width. Painting, the
// mouse and the arrow keys all ask this.
#pragma once

#include <vector>

#include "platform/geometry.h"

class LIconGrid {
public:
    struct Group {
        int items = 0;
        bool hasTitle = false;
    };

    LIconGrid() = default;
    LIconGrid(const std::vector<Group>& groups, platform::Size leastCell, double width);

    double GetHeight() const { return height_; }
    int GetColumnCount() const { return columns_; }
    platform::Rect GetCell(int item) const;    // items are counted over all groups
    platform::Rect GetTitle(int group) const;  // empty: it shows none
    int ItemAt(platform::Point at) const;      // -1: none
    std::vector<int> GetItemsIn(platform::Rect area) const;

    // From an item to the one beside it in its row, or in the same column of another row, in the next group, too. Where
    // there is none, it is the item itself.
    int GetNeighbour(int item, int right, int down) const;

private:
    struct Rows {  // of a group
        int first = 0, items = 0;
        double title = 0, top = 0, bottom = 0;
    };
    const Rows& RowsOf(int item) const;

    std::vector<Rows> groups_;
    platform::Size cell_;
    int columns_ = 1;
    double height_ = 0;
};
