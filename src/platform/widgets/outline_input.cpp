/*
 * Turns mouse and key events into changes of the selection, the tree, the sort order, column
 * widths and cell controls. A press sorts itself into a kind kept in `pressed`, drags act by that
 * kind and may change it, and the release takes it away and finishes the job. Mouse and keys share
 * the current row, the anchor and `choose`, so Shift extends the same range from either. The
 * owner's handlers may change the rows, so steps that span several events or calls keep a Row and
 * look its index up again.
 */
#include <algorithm>
#include <cmath>

#include "platform/widgets/outline_impl.h"
#include "platform/windows/input.h"
#include "platform/windows/menu_impl.h"

namespace platform {

namespace {

constexpr double kDragDistance = 5;  // a press becomes a drag after so many points
// Counts to both sides of the divider, so the strip that can be grabbed is 8 points wide.
constexpr double kDividerReach = 4;
constexpr double kScrollPause = 0.05;  // seconds for each row, while the mouse is held beyond the edge
constexpr auto kTypingPause = std::chrono::seconds(1);

}  // namespace

// Selection and tree

void OutlineView::State::tellSelection() {
    // The flag is cleared before the owner hears of the change, so a handler that gets back here
    // doesn't report the same change twice.
    if (!std::exchange(rows.selectionChanged, false)) return;
    owner.update();
    owner.selectionChanged();
}

// Selects the row. With Shift, selects all rows up to it; with Command, adds or removes it.
void OutlineView::State::choose(int index, unsigned mods) {
    // Without a valid anchor, Shift counts for nothing and the row is chosen alone. With Shift and
    // Command together, the range wins.
    const bool range = many && mods & Shift && rows.has(rows.anchor);
    if (many && mods & Command && !range) {
        // Command can't remove the last selected row of a list that must have a selection.
        const bool last = rows[index].selected && rows.selectedCount() == 1;
        if (!last || maybeNone) rows.setSelected(index, !rows[index].selected);
    } else {
        // With the anchor at 5 and `index` 2, rows 2 to 5 are selected. Without a range both ends
        // are `index`, which leaves a single row.
        const int other = range ? rows.anchor : index;
        rows.select([=](int i) { return i >= std::min(index, other) && i <= std::max(index, other); });
    }
    rows.current = index;
    // The anchor stays put during a range, so that the next Shift starts from the same row: from
    // anchor 5, Shift to 8 and then to 3 selects 3 to 5, not 3 to 8.
    if (!range) rows.anchor = index;
    tellSelection();
}

// Does nothing if the model reports no change. The layout is brought up to date before the owner
// is told, so its handler finds the new places.
void OutlineView::State::expand(int index, bool expanded) {
    const Row row = rows[index].row;
    if (!rows.expand(row, expanded)) return;
    layOut();
    owner.expandedChanged(row, expanded);
    tellSelection();
}

// Controls in cells

OutlineView::State::Spot OutlineView::State::controlAt(Point p) const {
    const int index = indexAt(p);
    const OutlineColumns::Place* const place = placeAt(p);
    if (index < 0 || !place || columns[place->column].cell == Column::Text) return {};
    const Spot spot{rows[index].row, place->column};
    const CellParts parts(columns[spot.column], source.cell(spot.row, spot.column), cellRect(index, spot.column));
    return parts.isOnControl(p) ? spot : Spot();
}

// A check box isn't changed here: the owner gets the opposite of the state that the source reports
// now. A cell that shows no check box is left alone.
void OutlineView::State::operate(const Spot& cell) {
    switch (columns[cell.column].cell) {
        case Column::Check: {
            const Cell now = source.cell(cell.row, cell.column);
            if (now.checkShown) owner.checked(cell.row, cell.column, !now.checked);
            break;
        }
        case Column::Push: owner.pushed(cell.row, cell.column); break;
        case Column::PullDown: openMenu(cell); break;
        case Column::Text: break;
    }
    owner.update();
}

void OutlineView::State::openMenu(const Spot& cell) {
    const auto menu = makeRef<Menu>();
    owner.fillMenu(cell.row, cell.column, *menu);
    // Looked up only after the owner has filled the menu, as its code may have changed the rows.
    // If the row is gone, no menu opens.
    const int index = rows.indexOf(cell.row);
    if (menu->items.empty() || index < 0) return;
    const std::string now = source.cell(cell.row, cell.column).text;
    // Marks the item whose title is the text of the cell, and keeps the marks that the owner has
    // set.
    for (const Ref<MenuItem>& item : menu->items) item->on = item->on || item->title == now;

    // The control counts as pressed for as long as the menu is open.
    held = cell;
    owner.update();
    const Ref<MenuItem> chosen = chooseBeside(*menu, cellRect(index, cell.column), owner);
    held = {};
    if (!chosen) return;
    callAction(chosen);
    owner.menuPicked(cell.row, cell.column, *chosen);
}

// The mouse

bool OutlineView::State::mouse(const MouseEvent& event) {
    // Handlers of the owner may let go of the list, so this keeps it until the event is dealt
    // with.
    const Ref<OutlineView> alive(&owner);
    const Point at = owner.fromWindow(event.window);
    // Read before the switch because `release` clears the press. The Up that ends a press of ours
    // still returns true.
    const bool isMine = pressed.kind != Press::None;
    switch (event.kind) {
        case MouseEvent::Down: return press(event, at);
        case MouseEvent::Drag: drag(at); break;
        case MouseEvent::Up:
            if (event.button == 0) release(at);
            break;
        case MouseEvent::Enter:
        case MouseEvent::Move: hover(at); return false;
        case MouseEvent::Exit: hover({-1, -1}); return false;
        case MouseEvent::Wheel: return false;
    }
    return isMine;
}

bool OutlineView::State::press(const MouseEvent& event, Point at) {
    const bool selecting = event.mods & (Shift | Command), isNewFocus = std::exchange(newFocus, false);
    const int index = indexAt(at);
    // Resets everything left from the last press. The kind stays None for other buttons and the
    // scroll bars, so their drags and releases aren't taken.
    pressed = {.at = at};
    // A second press within the double-click time thus calls off the edit that the first release
    // has scheduled.
    editSoon.stop();
    keyColumn = -1;
    if (event.button != 0) {
        if (event.button == 1 && index >= 0 && !rows[index].selected) choose(index, 0);  // for its context menu
        return false;
    }
    const bool onHeader = headerArea().contains(at);
    if (!onHeader && !rowsArea().contains(at)) return false;  // the scroll bars
    // Done means that the press is taken but drag and release have nothing more to do. The cases
    // below replace it where they have.
    pressed.kind = Press::Done;
    if (onHeader) {
        pressHeader(at);
        return true;
    }
    if (index < 0) {
        if (!selecting && maybeNone) rows.select([](int) { return false; });
        tellSelection();
        return true;
    }

    const Spot control = controlAt(at);
    const Column::CellKind kind = control ? columns[control.column].cell : Column::Text;
    if (rows[index].canExpand && arrowRect(index).contains(at)) {
        expand(index, !rows.expanded(rows[index].row));
    } else if (kind == Column::PullDown) {
        // The menu opens on the press itself. The kind remains Done, so the release doesn't
        // operate the control again.
        openMenu(control);
    } else if (kind == Column::Check || (kind == Column::Push && !selecting)) {
        // Check boxes and buttons wait for the release. A button pressed with Shift or Command
        // goes to `pressRow` instead, so it can take part in selecting.
        pressed.kind = Press::Control;
        pressed.cell = held = control;
        updateRow(held);
    } else {
        pressRow(index, event.mods);
        // `pressRow` decides whether the cell can be edited. Here a double click and a press that
        // brought the focus are ruled out.
        pressed.edits = pressed.edits && event.clicks == 1 && !isNewFocus;
    }
    return true;
}

void OutlineView::State::pressHeader(Point at) {
    const OutlineColumns::Place* const place = placeAt(at);
    const int divider = dividerAt(at);
    // The divider is tested first, since its reach extends over the titles on both sides.
    if (divider >= 0) {
        pressed.kind = Press::Divider;
        pressed.cell.column = divider;
        pressed.width = owner.column(divider).width;
    } else if (sortable && place && !columns[place->column].title.empty()) {
        pressed.kind = Press::Title;
        pressed.cell.column = place->column;
        owner.update(headerArea());
    }
}

// If the row is already selected, the selection doesn't change before the release, since the press may drag all
// selected rows.
void OutlineView::State::pressRow(int index, unsigned mods) {
    // Uses the place of the press, not of the pointer, because `drag` also calls this after the
    // pointer has left a button.
    const OutlineColumns::Place* const place = placeAt(pressed.at);
    pressed.kind = Press::Rows;
    pressed.cell = {rows[index].row, place ? place->column : -1};
    // Returns with `narrows` and `edits` still false, so the click that selects a row doesn't
    // start an edit. That takes another click, on the row once it is the only one selected.
    if (!rows[index].selected || mods & (Shift | Command)) return choose(index, mods);
    pressed.narrows = rows.selectedCount() > 1;
    pressed.edits = !pressed.narrows && place && isEditable(place->column);
    rows.current = rows.anchor = index;
}

void OutlineView::State::drag(Point at) {
    switch (pressed.kind) {
        case Press::Rows:
            // A move by 3 and 4 points is exactly 5 and still a click; 4 and 4 is about 5.7 and
            // becomes a drag.
            if (std::hypot(at.x - pressed.at.x, at.y - pressed.at.y) > kDragDistance) dragRows(at);
            break;
        case Press::Range: selectTo(at); break;
        case Press::Control: {
            // Empty while the pointer is off the pressed control. A check box is held again when
            // the pointer returns; a button isn't, as its press has become one of the row.
            const Spot now = controlAt(at) == pressed.cell ? pressed.cell : Spot();
            if (now == held) break;
            held = now;
            updateRow(pressed.cell);
            const int index = rows.indexOf(pressed.cell.row);
            // When the mouse leaves the button, the press selects or drags the row instead.
            if (index >= 0 && columns[pressed.cell.column].cell == Column::Push) pressRow(index, 0);
            break;
        }
        case Press::Divider:
            // Counts from the width and place at the press, so rounding or limits in earlier steps
            // don't add up. A column of 80 pressed at 200 and dragged to 230 is asked to be 110
            // wide.
            columns.resize(pressed.cell.column, pressed.width + at.x - pressed.at.x);
            layOut();
            break;
        case Press::Title:
        case Press::Done:
        case Press::None: break;
    }
}

void OutlineView::State::dragRows(Point at) {
    std::vector<Row> dragged;
    for (const int index : owner.selection()) dragged.push_back(rows[index].row);
    const bool isSelected = std::find(dragged.begin(), dragged.end(), pressed.cell.row) != dragged.end();
    std::vector<DragItem> items;
    // The pressed row may be unselected, for example after Command removed it. Then the rest of
    // the press does nothing.
    if (!isSelected) {
        pressed.kind = Press::Done;
        return;
    }
    // If the owner doesn't want the rows dragged, the same movement selects a range from here on.
    if (!owner.dragRows(dragged, items)) {
        pressed.kind = Press::Range;
        return selectTo(at);
    }
    // Cleared before the drag starts, so that no later event is handled as part of this press.
    pressed = {};
    if (items.empty()) return;
    Point last = currentMouse()->screen;
    const int operation = startDrag(owner, std::move(items), dragImage(dragged), {-12, -12}, [&](Point screen) {
        last = screen;
        owner.dragRowsMoved(screen);
    });
    owner.dragRowsEnded(last, operation);
}

void OutlineView::State::selectTo(Point at) {
    const Ref<OutlineView> alive(&owner);
    if (!rows.count()) return;
    const Rect area = rowsArea();
    // With rows of 20 points, an area that starts at 30 and a scroll of 40, a pointer at 75 gives
    // 85 / 20 = 4.25, which is row 4. The value is clamped before the cast, so a pointer far
    // outside gives the first or last row.
    const double row = std::floor((at.y - area.y + origin().y) / rowHeight);
    const int index = static_cast<int>(std::clamp(row, 0.0, rows.count() - 1.0));
    if (at.y < area.y || at.y >= area.bottom()) scrollOn.start(kScrollPause);
    reveal(index);
    // Shift keeps the anchor of the press. In a list without multiple selection, the single
    // selected row follows the pointer.
    if (index != rows.current) choose(index, Shift);
}

void OutlineView::State::release(Point at) {
    scrollOn.stop();
    // Both are taken out first, so handlers called below find no press in progress.
    const Press ended = std::exchange(pressed, {});
    const Spot control = std::exchange(held, {});
    const OutlineColumns::Place* const place = placeAt(at);
    const int index = rows.indexOf(ended.cell.row);
    switch (ended.kind) {
        case Press::Rows:
            if (index >= 0 && ended.narrows) choose(index, 0);
            if (index >= 0 && ended.edits) {
                toEdit = ended.cell;
                // Waits to see whether a second click follows, which would make this a double
                // click.
                editSoon.start(doubleClickTime());
            }
            break;
        case Press::Control:
            // `control` is empty if the pointer was off the control at the end, which cancels the
            // click.
            if (index >= 0 && control) operate(control);
            break;
        case Press::Title:
            owner.update(headerArea());
            if (!headerArea().contains(at) || !place || place->column != ended.cell.column) break;
            // A new column starts ascending, and another click on the same title turns the order
            // round.
            ascending = sortColumn != place->column || !ascending;
            sortColumn = place->column;
            owner.sortChanged(sortColumn, ascending);
            break;
        case Press::Range:
        case Press::Divider:
        case Press::Done:
        case Press::None: break;
    }
}

void OutlineView::State::hover(Point at) {
    if (const Spot now = controlAt(at); now != hovered) {
        // Repaints the row that loses the highlight and then the one that gets it. Either spot may
        // be empty.
        updateRow(std::exchange(hovered, now));
        updateRow(hovered);
    }
    const bool divides = dividerAt(at) >= 0;
    if (divides == std::exchange(onDivider, divides)) return;
    const Cursor sides(Cursor::LeftRight);
    owner.setCursor(divides ? &sides : nullptr);
}

int OutlineView::State::dividerAt(Point p) const {
    if (!headerArea().contains(p)) return -1;
    // Column places don't move when the list scrolls, so the scroll is added: with the area at 0
    // and a scroll of 50, a pointer at 73 is at 123 and reaches a divider at 120.
    const double x = p.x - rowsArea().x + origin().x;
    for (const OutlineColumns::Place& place : columns.places()) {
        if (columns[place.column].userSized && std::abs(place.right() - x) <= kDividerReach) return place.column;
    }
    return -1;
}

// Keys

bool OutlineView::State::key(const KeyEvent& event) {
    const unsigned mods = event.mods & ~CapsLock;
    if (event.kind != KeyEvent::Down || editor || !rows.count()) return false;
    const Ref<OutlineView> alive(&owner);
    editSoon.stop();
    if (event.ch == 'A' && mods == Command && many) {
        rows.select([](int) { return true; });
        tellSelection();
        return true;
    }
    // Keys with other modifiers are left to whoever handles them next.
    if (mods & ~Shift) return false;

    const int at = rows.current, last = rows.count() - 1;
    // One row less than fits, so that a row stays in sight as a landmark: 200 points with rows of
    // 20 give 9. It is at least 1, or the keys would do nothing in a very low list.
    const int page = std::max(1, static_cast<int>(visible.h / rowHeight) - 1);
    switch (event.code) {
        // Without a current row, Up starts at the last row, while Down gets from -1 to the first.
        case input::Up: return move(at < 0 ? last : at - 1, mods);
        case input::Down: return move(at + 1, mods);
        case input::PageUp: return move(at - page, mods);
        case input::PageDown: return move(at + page, mods);
        case input::Home: return move(0, mods);
        case input::End: return move(last, mods);
        case input::Left: return moveAcross(false);
        case input::Right: return moveAcross(true);
        case input::F2:
            for (const OutlineColumns::Place& place : columns.places()) {
                if (at < 0 || !isEditable(place.column)) continue;
                edit(at, place.column);
                return true;
            }
            return false;
        default: break;
    }
    // Comes before Space is treated as a click, so that a space within a typed name continues the
    // search.
    if (typed(event.text)) return true;
    const std::vector<int> all = controlColumns();
    if (event.code != input::Space || at < 0 || all.empty()) return false;
    const bool chosen = std::find(all.begin(), all.end(), keyColumn) != all.end();
    operate({rows[at].row, chosen ? keyColumn : all.front()});
    return true;
}

// Needs at least one row, which `key` checks. A step past either end stops at the end, and the key
// still counts as handled.
bool OutlineView::State::move(int to, unsigned mods) {
    choose(std::clamp(to, 0, rows.count() - 1), mods);
    reveal(rows.current);
    return true;
}

// In a tree, expands or collapses a row, or moves to its parent or first child. In a list, moves from control to
// control.
bool OutlineView::State::moveAcross(bool right) {
    const int at = rows.current;
    if (at < 0) return false;
    if (rows.isTree()) {
        const bool canExpand = rows[at].canExpand, open = canExpand && rows.expanded(rows[at].row);
        // Right opens a closed row and Left closes an open one. Otherwise Right steps to the next
        // row only if that is a child of this one, so a row without children stays current.
        if (canExpand && open != right) {
            expand(at, right);
        } else if (const int to = right ? at + 1 : rows.parentOf(at);
                   rows.has(to) && (!right || rows.parentOf(to) == at)) {
            move(to, 0);
        }
        return true;
    }

    const std::vector<int> all = controlColumns();
    // A single control needs no choice, as Space falls back to the first one.
    if (all.size() < 2) return false;
    const auto now = std::find(all.begin(), all.end(), keyColumn);
    // The first press of either arrow picks the first control. Later ones stop at the ends instead
    // of wrapping.
    if (now == all.end()) {
        keyColumn = all.front();
    } else if (right ? now + 1 != all.end() : now != all.begin()) {
        keyColumn = right ? now[1] : now[-1];
    }
    updateRow({rows[at].row, keyColumn});
    return true;
}

std::vector<int> OutlineView::State::controlColumns() const {
    std::vector<int> found;
    for (const OutlineColumns::Place& place : columns.places()) {
        if (columns[place.column].cell != Column::Text) found.push_back(place.column);
    }
    return found;
}

// Selects the next row that starts with the text that was typed without a pause.
bool OutlineView::State::typed(const std::string& text) {
    const auto now = std::chrono::steady_clock::now();
    const bool isFirst = now - lastTyped > kTypingPause;
    // Leaves out control characters and Delete. The cast matters where char is signed: bytes of
    // non-ASCII letters would be negative and fail the test.
    const bool isLetter = !text.empty() && static_cast<unsigned char>(text[0]) >= ' ' && text[0] != '\x7f';
    if (!typeSelect || !isLetter || (isFirst && text == " ")) return false;
    if (isFirst) typing.clear();
    typing += lower(text);
    lastTyped = now;

    // A new search begins below the current row, so the same letter after a pause finds the next
    // match. A continued one begins at the current row, which stays chosen while it still fits the
    // longer text.
    const int count = rows.count(), from = std::max(0, rows.current + isFirst);
    for (int i = 0; i < count; ++i) {
        // Wraps round, so every row is tried once: from 4 of 5 rows the order is 4, 0, 1, 2, 3.
        const int index = (from + i) % count;
        if (lower(nameOf(index)).starts_with(typing)) return move(index, 0);
    }
    // Text without a match is still taken and kept, so further letters add to it until a pause.
    return true;
}

// Skips columns without text, such as one with bare check boxes. The result is empty if no column
// has text.
std::string OutlineView::State::nameOf(int index) const {
    if (!rows.has(index)) return {};
    for (const OutlineColumns::Place& place : columns.places()) {
        if (std::string text = source.cell(rows[index].row, place.column).text; !text.empty()) return text;
    }
    return {};
}

}  // namespace platform
