/*
 * Turns mouse presses on the rows into selection changes: mouse finds the row, choose applies the
 * modifiers, and tellSelection follows either way.
 */
#include "platform/src/outline_impl.h"

namespace platform {

void OutlineView::State::choose(int index, unsigned mods) {
    // Shift wins over Command, and without an anchor row it counts as a plain click.
    const bool range = many && mods & Shift && rows.has(rows.anchor);
    const bool flip = many && mods & Command && !range;
    if (flip) {
        const bool last = rows[index].selected && rows.selectedCount() == 1;
        if (!last || maybeNone) rows.setSelected(index, !rows[index].selected);
    } else {
        const int from = range ? std::min(rows.anchor, index) : index,
                  to = range ? std::max(rows.anchor, index) : index;
        rows.select([&](int i) { return i >= from && i <= to; });
    }
    rows.current = index;
    // A range leaves the anchor alone, so from anchor 3 a Shift click on 6 selects 3 to 6, and the
    // next on 1 selects 1 to 3.
    if (!range) rows.anchor = index;
    tellSelection();
}

bool OutlineView::State::mouse(const MouseEvent& event) {
    const Point at = owner.fromWindow(event.window);
    if (event.kind != MouseEvent::Down || !rowsArea().contains(at)) return false;
    const int index = indexAt(at);
    if (index >= 0) {
        // Other buttons keep a selection that already holds the row.
        if (event.button == 0 || !rows[index].selected) choose(index, event.button == 0 ? event.mods : 0);
    } else if (maybeNone && event.button == 0 && !(event.mods & (Shift | Command))) {
        rows.select([](int) { return false; });
        tellSelection();
    }
    return event.button == 0;
}

bool OutlineView::State::key(const KeyEvent&) { return false; }

}  // namespace platform
