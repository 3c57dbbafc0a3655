// A list's native side. Qt brings the scroll bars alone; the rows are drawn and handled here.
#pragma once

#include <optional>
#include <string>

#include "platform/loop.h"
#include "platform/src/look.h"
#include "platform/src/outline_model.h"

class QAbstractScrollArea;

namespace platform {

struct OutlineView::State {
    State(OutlineView& list, RowSource& source);

    // Where things are, in the view.
    void layOut();
    Rect frameArea() const;  // without the insets
    Rect headerArea() const;
    Rect rowsArea() const;  // without the scroll bars
    Point origin() const;   // the rows' point at its top left
    double rowHeight() const;
    int indexAt(Point p) const;
    int columnAt(double x) const;  // -1: none
    Rect rowRect(int index) const;
    Rect cellRect(int index, int column) const;
    bool isFirst(int column) const;  // the one that shows the tree

    // Drawing
    void draw(Painter& painter, Rect dirty);
    void drawHeader(Painter& painter);
    void drawRow(Painter& painter, int index);
    void drawCell(Painter& painter, int index, int column, Colour text);
    void updateRow(int index);
    bool isStrong() const;     // has the keyboard
    std::string text() const;  // of the rows that show

    // What the user does
    bool mouse(const MouseEvent& event);
    bool key(const KeyEvent& event);
    void choose(int index, unsigned mods);
    void tellSelection();
    void reveal(int index);

    OutlineView& owner;
    RowSource& source;
    QAbstractScrollArea* const area;
    OutlineRows rows;
    OutlineColumns columns;
    bool header = true, sortable = true, many = false, maybeNone = true, typeSelect = true;
    int sortColumn = -1;
    bool ascending = true;
    Size visible;  // of the rows
};

}  // namespace platform
