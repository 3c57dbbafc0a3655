// What a list or tree shows, without windows: the rows that can be scrolled to, the selection, and the widths and
// order of the columns.
#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "platform/outline.h"

namespace platform {

// Rows whose parents are all expanded, from the top down.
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
    int indexOf(Row row) const;     // -1: not shown
    int parentOf(int index) const;  // -1: the root
    bool isTree() const { return isTree_; }

    void reload();
    void removed(Row parent, int index);
    bool expand(Row row, bool expanded);  // false: it was so, or has nothing to show
    bool expanded(Row row) const { return expanded_.contains(row); }

    template <class Wanted>
    void select(Wanted wanted) {  // asked for every index
        for (int i = 0; i < count(); ++i) setSelected(i, wanted(i));
    }
    void setSelected(int index, bool selected);
    int selectedCount() const;

    bool selectionChanged = false;  // by anything above; whoever tells of it resets it
    int current = -1;               // where the keyboard is
    int anchor = -1;                // the other end of a range

private:
    void add(Row parent, int depth, std::vector<Entry>& into) const;
    void findExpanded(Row parent, std::unordered_set<Row>& into) const;
    int endOf(int index) const;  // behind the rows in it
    void replace(int from, int to, const std::vector<Entry>& with);

    RowSource& source_;
    std::vector<Entry> entries_;
    std::unordered_set<Row> expanded_;
    bool isTree_ = false;
    mutable int found_ = 0;  // where the last search ended: the next one mostly wants a neighbour
};

// Widths are those of the contents; kColumnGap lies between two columns, half of it at either end.
constexpr double kColumnGap = 12;

class OutlineColumns {
public:
    struct Place {
        int column;
        double x, width;  // with the gap
        double right() const { return x + width; }
    };

    bool has(int column) const { return column >= 0 && column < static_cast<int>(columns_.size()); }
    const Column& operator[](int column) const { return columns_[static_cast<size_t>(column)]; }
    void set(std::vector<Column> columns);
    void set(int column, const Column& settings);
    void move(int column, int place);
    int placeOf(int column) const;
    double widthOf(int column) const;       // as it is shown
    void resize(int column, double width);  // by the user: the others stay as they are

    // Columns that stretch share what the room has more, or less, than the widths were meant for.
    void fit(double room);
    const std::vector<Place>& places() const { return places_; }  // of those that show, from left to right
    const Place* find(int column) const;                          // null: hidden
    const Place* at(double x) const;
    double width() const { return places_.empty() ? 0 : places_.back().right(); }

private:
    std::vector<Column> columns_;
    std::vector<int> order_;
    std::vector<Place> places_;
    std::optional<double> meantFor_;  // none: the widths are to fill the room
    double room_ = 0;
};

}  // namespace platform
