// The implementation of OutlineView. Only the scroll bars are Qt's. The view itself lays out and draws the rows, and
// handles input.
#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "platform/look.h"
#include "platform/loop.h"
#include "platform/textcontrols.h"
#include "platform/widgets/outline_model.h"

class QAbstractScrollArea;

namespace platform {

// The text field over a cell that is being edited.
class CellEditor : public TextField {
public:
    CellEditor(Row of, int in, std::string text) : row(of), column(in), before(std::move(text)) { setText(before); }

    const Row row;
    const int column;
    const std::string before;
    bool cancelled = false;
    std::function<void()> ended;

protected:
    void editEnded(EditEnd) override;
    bool key(const KeyEvent& event) override;
};

// The places of a cell's parts. A part that the cell doesn't have is empty.
struct CellParts {
    CellParts(const Column& column, const Cell& cell, Rect area);
    bool isOnControl(Point p) const;  // also slightly outside

    Rect control;  // the check box, button or menu
    Rect image, text;
};

struct OutlineView::State {
    State(OutlineView& list, RowSource& source);

    // Layout, in outline.cpp. All places are in points of the view.
    void layOut();
    Rect headerArea() const;
    Rect rowsArea() const;  // the visible area of the rows, without the scroll bars
    Point origin() const;   // how far the rows are scrolled
    int indexAt(Point p) const;
    const OutlineColumns::Place* placeAt(Point p) const;  // null if `p` is to the right of all columns
    Rect rowRect(int index) const;
    Rect cellRect(int index, int column) const;  // in a tree, without the room for the arrow
    Rect arrowRect(int index) const;
    void reveal(int index, int column = -1);
    void scrolled();
    void rowsChanged();

    struct Spot {  // a cell
        Row row = nullptr;
        int column = -1;
        explicit operator bool() const { return column >= 0; }
        bool operator==(const Spot&) const = default;
    };

    // Drawing, in outline_draw.cpp
    void draw(Painter& painter, Rect dirty);
    void drawHeader(Painter& painter);
    void drawRow(Painter& painter, int index);
    void drawCell(Painter& painter, int index, int column, bool strong);
    Colour signColour(bool strong) const;
    void updateRow(const Spot& spot);
    bool isStrong() const;  // true if the list has the keyboard
    Image dragImage(const std::vector<Row>& dragged) const;
    std::string text() const;  // the text of the visible rows, for tests
    // The text of the cell at `p`, if it is too long to be shown completely.
    std::string hiddenText(Point p, Rect& cell) const;

    // Mouse and keys, in outline_input.cpp
    struct Press {
        enum Kind { None, Done, Rows, Range, Control, Title, Divider } kind = None;
        Spot cell;
        Point at;
        double width = 0;      // the width of the column before it is resized
        bool narrows = false;  // if true, the release selects only this row, unless the press became a drag
        bool edits = false;
    };
    bool mouse(const MouseEvent& event);
    bool press(const MouseEvent& event, Point at);
    void pressHeader(Point at);
    void pressRow(int index, unsigned mods);
    void drag(Point at);
    void dragRows(Point at);
    void selectTo(Point at);
    void release(Point at);
    void hover(Point at);
    Spot controlAt(Point p) const;
    int dividerAt(Point p) const;  // the column that is resized by a drag from `p`; -1 if none

    bool key(const KeyEvent& event);
    bool move(int to, unsigned mods);
    bool moveAcross(bool right);
    bool typed(const std::string& text);
    std::vector<int> controlColumns() const;
    std::string nameOf(int index) const;  // the first text in the row

    void choose(int index, unsigned mods);
    void tellSelection();
    void expand(int index, bool expanded);
    void operate(const Spot& cell);  // does the same as a click on the control of the cell
    void openMenu(const Spot& cell);

    // Editing a cell, in outline_edit.cpp
    bool isEditable(int column) const;
    void edit(int index, int column);
    void placeEditor();
    void endEdit();  // ends the edit as when the focus leaves the field
    Ref<CellEditor> takeEditor();

    OutlineView& owner;
    RowSource& source;
    QAbstractScrollArea* const area;
    OutlineRows rows;
    OutlineColumns columns;
    bool header = true, sortable = false, many = false, maybeNone = true, typeSelect = true;
    int sortColumn = -1;
    bool ascending = true;
    Size visible;  // the size of the visible area of the rows
    double rowHeight = 0;

    Press pressed;
    Spot hovered, held;      // the control under the pointer, and the pressed one
    bool onDivider = false;  // true if the pointer is on a divider between columns
    bool newFocus = false;   // true if the current press has brought the focus; such a press doesn't start an edit
    int keyColumn = -1;      // the column of the control that the arrow keys have chosen; -1 if none
    std::string typing;
    std::chrono::steady_clock::time_point lastTyped;
    Timer scrollOn, editSoon;
    Spot toEdit;

    Ref<CellEditor> editor;
    Ref<View> editorClip;  // limits the editor to the visible area of the rows
};

}  // namespace platform
