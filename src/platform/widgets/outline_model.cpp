/*
 * Keeps the flat list of shown rows behind a list or tree, and lays out its columns. Rows come
 * from a RowSource; which of them are expanded is kept apart in a set, from which `add` rebuilds a
 * stretch of the list, while `replace` swaps stretches and corrects the current row and the
 * anchor. Rows inside another follow it directly with a greater depth, and the index arithmetic
 * rests on that order. Column settings are separate from the places computed from them: a change
 * of widths, order or settings ends in `fit`, which lays out anew for the last room.
 */
#include "platform/widgets/outline_model.h"

#include <algorithm>
#include <cmath>

namespace platform {

// Rows

int OutlineRows::indexOf(Row row) const {
    const auto isIt = [row](const Entry& entry) { return entry.row == row; };
    // The search starts at the last hit and wraps round to the rows before it. `found_` may be out
    // of date after rows have gone, hence the limit; a wrong value costs time, not correctness.
    const auto from = entries_.begin() + std::min(found_, count());
    auto found = std::find_if(from, entries_.end(), isIt);
    if (found == entries_.end()) {
        found = std::find_if(entries_.begin(), from, isIt);
        if (found == from) return -1;
    }
    found_ = static_cast<int>(found - entries_.begin());
    return found_;
}

// Walks up to the nearest row with a smaller depth. With depths 0, 1, 2, 1, index 3 passes 2 and 1
// and gives 0; a row of depth 0 runs off the top and gives -1.
int OutlineRows::parentOf(int index) const {
    const int depth = (*this)[index].depth;
    while (index >= 0 && (*this)[index].depth >= depth) --index;
    return index;
}

int OutlineRows::endOf(int index) const {
    const int depth = (*this)[index].depth;
    do ++index;
    while (index < count() && (*this)[index].depth > depth);
    return index;
}

// Appends depth first, so that a row is followed by what it contains. A null parent means the
// root.
void OutlineRows::add(Row parent, int depth, std::vector<Entry>& into) const {
    const int rows = source_.count(parent);
    if (depth == 0) into.reserve(static_cast<size_t>(rows));
    for (int i = 0; i < rows; ++i) {
        const Row row = source_.child(parent, i);
        const bool canExpand = source_.canExpand(row);
        into.push_back({row, depth, canExpand});
        if (canExpand && expanded(row)) add(row, depth + 1, into);
    }
}

// Also searches collapsed rows, so that the rows inside look the same when they are shown again.
void OutlineRows::findExpanded(Row parent, std::unordered_set<Row>& into) const {
    for (int i = 0, rows = source_.count(parent); i < rows; ++i) {
        const Row row = source_.child(parent, i);
        if (!source_.canExpand(row)) continue;
        if (expanded(row)) into.insert(row);
        findExpanded(row, into);
    }
}

void OutlineRows::reload() {
    if (!expanded_.empty()) {  // forgets deleted rows, since new ones may get their addresses
        std::unordered_set<Row> found;
        findExpanded(nullptr, found);
        expanded_ = std::move(found);
    }
    // The indexes are about to lose their meaning, so the selection, the current row and the
    // anchor are remembered as rows.
    std::unordered_set<Row> selected;
    for (const Entry& entry : entries_) {
        if (entry.selected) selected.insert(entry.row);
    }
    const Row currentRow = has(current) ? (*this)[current].row : nullptr;
    const Row anchorRow = has(anchor) ? (*this)[anchor].row : nullptr;

    entries_.clear();
    add(nullptr, 0, entries_);
    isTree_ = std::any_of(entries_.begin(), entries_.end(), [](const Entry& entry) { return entry.canExpand; });

    size_t kept = 0;
    for (Entry& entry : entries_) {
        entry.selected = !selected.empty() && selected.contains(entry.row);
        kept += entry.selected;
    }
    // Comparing counts is enough: if three rows were selected and two are found again, the
    // selection has changed.
    selectionChanged |= kept != selected.size();
    const int last = count() - 1, now = currentRow ? indexOf(currentRow) : -1;
    // If the current row is gone, its index stays, limited to the last row, so that the arrow keys
    // go on nearby. The anchor is dropped instead.
    current = now >= 0 ? now : std::min(current, last);
    anchor = anchorRow ? indexOf(anchorRow) : -1;
}

// `index` counts direct children, so earlier siblings are skipped together with the rows shown
// inside them: with the parent at 4 and three rows inside its first child, child 1 is at 9.
void OutlineRows::removed(Row parent, int index) {
    const int above = parent ? indexOf(parent) : -1;
    if (parent && above < 0) return;
    if (!parent || expanded(parent)) {
        int at = above + 1;
        while (index-- > 0 && at < count()) at = endOf(at);
        if (at == count()) return;
        const int end = endOf(at);
        // Must come before `replace`, which drops the entries that are read here.
        for (int i = at; i < end; ++i) expanded_.erase((*this)[i].row);
        replace(at, end, {});
    }
    if (!parent || source_.canExpand(parent)) return;
    entries_[static_cast<size_t>(above)].canExpand = false;
    expanded_.erase(parent);
}

bool OutlineRows::expand(Row row, bool expand) {
    if (expand == expanded(row) || (expand && !source_.canExpand(row))) return false;
    const int index = indexOf(row);
    if (expand) {
        // Rows inside that were expanded earlier are still in the set, so `add` brings back their
        // contents too. For a row that isn't shown, the set is all that changes.
        expanded_.insert(row);
        std::vector<Entry> inside;
        if (index >= 0) add(row, (*this)[index].depth + 1, inside);
        if (index >= 0) replace(index + 1, index + 1, inside);
    } else {
        expanded_.erase(row);
        if (index < 0) return true;
        const int end = endOf(index);
        // This has to precede `replace`, which would put these indexes on the row after the
        // removed ones instead of on the collapsed row.
        for (int* place : {&current, &anchor}) {
            if (*place > index && *place < end) *place = index;
        }
        const bool any = selectedCount() > 0;
        replace(index + 1, end, {});
        // The row now represents the selected rows that it hides.
        if (any && selectedCount() == 0) setSelected(index, true);
    }
    return true;
}

// Replaces the rows from `from` up to, but not including, `to`. Indexes after them shift: removing
// rows 4 to 6 turns 9 into 6. An index among them lands on `from` or the last row, or becomes -1
// if the list is now empty.
void OutlineRows::replace(int from, int to, const std::vector<Entry>& with) {
    const auto first = entries_.begin() + from, last = entries_.begin() + to;
    selectionChanged |= std::any_of(first, last, [](const Entry& entry) { return entry.selected; });
    entries_.insert(entries_.erase(first, last), with.begin(), with.end());
    const int more = static_cast<int>(with.size()) - (to - from);
    for (int* index : {&current, &anchor}) {
        if (*index >= to)
            *index += more;
        else if (*index >= from)
            *index = std::min(from, count() - 1);
    }
}

void OutlineRows::setSelected(int index, bool selected) {
    bool& now = entries_[static_cast<size_t>(index)].selected;
    selectionChanged |= now != selected;
    now = selected;
}

int OutlineRows::selectedCount() const {
    return static_cast<int>(
        std::count_if(entries_.begin(), entries_.end(), [](const Entry& entry) { return entry.selected; }));
}

// Columns

void OutlineColumns::set(std::vector<Column> columns) {
    columns_ = std::move(columns);
    order_.resize(columns_.size());
    for (size_t i = 0; i < order_.size(); ++i) order_[i] = static_cast<int>(i);
    // Without a reference width, `fit` compares the room with the sum of the widths, so that
    // stretching columns fill it.
    meantFor_ = {};
    fit(room_);
}

void OutlineColumns::set(int column, const Column& settings) {
    Column& now = columns_[static_cast<size_t>(column)];
    // A caller may hand back the shown width, which includes the stretch. If 100 is shown as 140,
    // the 100 is kept; with `meantFor_` set, storing 140 would add the 40 again.
    const double own = now.width, shown = widthOf(column);
    if (settings.width != shown || settings.hidden != now.hidden) meantFor_ = {};
    now = settings;
    if (settings.width == shown) now.width = own;
    fit(room_);
}

// `place` is counted without the column itself but with hidden ones: moving column 0 to place 2 in
// 0, 1, 2 gives 1, 2, 0.
void OutlineColumns::move(int column, int place) {
    std::erase(order_, column);
    order_.insert(order_.begin() + std::clamp(place, 0, static_cast<int>(order_.size())), column);
    fit(room_);
}

int OutlineColumns::placeOf(int column) const {
    const auto found = std::find(order_.begin(), order_.end(), column);
    return found == order_.end() ? -1 : static_cast<int>(found - order_.begin());
}

double OutlineColumns::widthOf(int column) const {
    const Place* const place = find(column);
    return place ? place->width - kColumnGap : (*this)[column].width;
}

// Makes the shown widths the columns' own and the present room their reference, so that `fit` has
// nothing to share out and the other columns keep their size.
void OutlineColumns::resize(int column, double width) {
    for (const Place& place : places_) columns_[static_cast<size_t>(place.column)].width = widthOf(place.column);
    meantFor_ = room_;
    Column& now = columns_[static_cast<size_t>(column)];
    now.width = std::clamp(std::round(width), now.minWidth, std::max(now.minWidth, now.maxWidth));
    fit(room_);
}

void OutlineColumns::fit(double room) {
    room_ = room;
    places_.clear();
    std::vector<size_t> stretching;
    double total = 0;
    for (const int column : order_) {
        const Column& settings = (*this)[column];
        if (settings.hidden) continue;
        if (settings.stretches) stretching.push_back(places_.size());
        const double width =
            std::clamp(settings.width, settings.minWidth, std::max(settings.minWidth, settings.maxWidth));
        places_.push_back({column, 0, width + kColumnGap});
        total += width + kColumnGap;
    }

    // Columns that have reached their limit leave the rest to the others.
    double free = room > 0 ? room - meantFor_.value_or(total) : 0;
    // If 100 points are free for three columns, they get 34, 33 and 33. If the first can take just
    // 10, it leaves the list, and the remaining 24 give the others 12 each. A lack of room works
    // the same way with negative shares.
    while (!stretching.empty() && free != 0) {
        const auto count = static_cast<double>(stretching.size());
        const double share = std::trunc(free / count);
        double rest = free - share * count;  // what remains after a division into whole points
        std::erase_if(stretching, [&](size_t i) {
            Place& place = places_[i];
            const Column& settings = (*this)[place.column];
            // `exchange` gives the odd points to the first column of the round and zero to the
            // others.
            const double wanted = place.width + share + std::exchange(rest, 0);
            const double least = settings.minWidth + kColumnGap, most = std::max(least, settings.maxWidth + kColumnGap);
            const double width = std::clamp(wanted, least, most);
            free -= width - place.width;
            place.width = width;
            return width != wanted;
        });
    }
    double x = 0;
    for (Place& place : places_) x = (place.x = x) + place.width;
}

// The pointer leads into `places_`, so it is valid until the next `fit`.
const OutlineColumns::Place* OutlineColumns::find(int column) const {
    const auto found =
        std::find_if(places_.begin(), places_.end(), [column](const Place& place) { return place.column == column; });
    return found == places_.end() ? nullptr : &*found;
}

// A shared edge belongs to the column on its right. Beyond the last column the result is null.
const OutlineColumns::Place* OutlineColumns::at(double x) const {
    const auto found = std::find_if(places_.begin(), places_.end(),
                                    [x](const Place& place) { return x >= place.x && x < place.right(); });
    return found == places_.end() ? nullptr : &*found;
}

}  // namespace platform
