// Calculates the places of cells in an icon list: group by group, in rows of equal cells that share the width.
// Painting, mouse handling and the arrow keys use them.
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
    platform::Rect GetTitle(int group) const;  // empty if the group has no title
    int ItemAt(platform::Point at) const;      // -1 if there is none
    std::vector<int> GetItemsIn(platform::Rect area) const;

    // Returns the item beside this one in its row, or in the same column of another row, also in the next group. If
    // there is none, returns the item itself.
    int GetNeighbour(int item, int right, int down) const;

private:
    struct Rows {  // the rows of a group
        int first = 0, items = 0;
        double title = 0, top = 0, bottom = 0;
    };
    const Rows& RowsOf(int item) const;

    std::vector<Rows> groups_;
    platform::Size cell_;
    int columns_ = 1;
    double height_ = 0;
};
