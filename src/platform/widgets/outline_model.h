// The state of a list or tree, without its window: the shown rows, the selection, and the widths and order of the
// columns.
#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "platform/outline.h"

namespace platform {

// The rows whose parents are all expanded, from top to bottom.
class OutlineRows {
public:
    struct Entry {
        Row row;
        int depth;
        bool canExpand, selected = false;
    };

    explicit OutlineRows(RowSource& source) : source_(source) {}

    int count() const { return static_cast<int>(entries_.size()); }
    bool has(int index) const { return index >= 0 && index < count(); }
    const Entry& operator[](int index) const { return entries_[static_cast<size_t>(index)]; }
    int indexOf(Row row) const;     // -1 if the row isn't shown
    int parentOf(int index) const;  // -1 if the parent is the root
    bool isTree() const { return isTree_; }

    void reload();
    void removed(Row parent, int index);
    bool expand(Row row, bool expanded);  // false if nothing has changed
    bool expanded(Row row) const { return expanded_.contains(row); }

    template <class Wanted>
    void select(Wanted wanted) {  // `wanted` is called with the index of each row
        for (int i = 0; i < count(); ++i) setSelected(i, wanted(i));
    }
    void setSelected(int index, bool selected);
    int selectedCount() const;

    bool selectionChanged = false;  // set by all functions above; whoever reports the change resets it
    int current = -1;               // the row from which the arrow keys move; -1 if none
    int anchor = -1;                // where a selection with Shift starts; -1 if none

private:
    void add(Row parent, int depth, std::vector<Entry>& into) const;
    void findExpanded(Row parent, std::unordered_set<Row>& into) const;
    int endOf(int index) const;  // the index after the last row inside the row at `index`
    void replace(int from, int to, const std::vector<Entry>& with);

    RowSource& source_;
    std::vector<Entry> entries_;
    std::unordered_set<Row> expanded_;
    bool isTree_ = false;
    mutable int found_ = 0;  // the result of the last search, since the next row is usually near it
};

// Widths are those of the contents. Between two columns there is a gap of this width, and half of it at both ends.
constexpr double kColumnGap = 12;

class OutlineColumns {
public:
    struct Place {
        int column;
        double x, width;  // includes the gap
        double right() const { return x + width; }
    };

    bool has(int column) const { return column >= 0 && column < static_cast<int>(columns_.size()); }
    const Column& operator[](int column) const { return columns_[static_cast<size_t>(column)]; }
    void set(std::vector<Column> columns);
    void set(int column, const Column& settings);
    void move(int column, int place);
    int placeOf(int column) const;
    double widthOf(int column) const;       // the width that is shown
    void resize(int column, double width);  // for the user: doesn't change other columns

    // Lays out the columns in the width `room`. If it differs from the total width for which the columns were set up,
    // the columns that stretch share the difference.
    void fit(double room);
    const std::vector<Place>& places() const { return places_; }  // of the visible columns, from left to right
    const Place* find(int column) const;                          // null if the column is hidden
    const Place* at(double x) const;
    double width() const { return places_.empty() ? 0 : places_.back().right(); }

private:
    std::vector<Column> columns_;
    std::vector<int> order_;
    std::vector<Place> places_;
    // The `room` for which the widths were chosen; if empty, the columns that stretch fill the room.
    std::optional<double> meantFor_;
    double room_ = 0;
};

}  // namespace platform
