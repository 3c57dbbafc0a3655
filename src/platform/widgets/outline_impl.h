// A list's native side. Qt brings the scroll bars alone; the rows are laid out, drawn and handled here.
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

// The text field over a cell that is edited.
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

// Where the parts of a cell are; empty: it has none.
struct CellParts {
    CellParts(const Column& column, const Cell& cell, Rect area);
    bool isOnControl(Point p) const;  // or as good as

    Rect control;  // the check box, button or menu
    Rect image, text;
};

struct OutlineView::State {
    State(OutlineView& list, RowSource& source);

    // Layout: all places are in the view. outline.cpp
    void layOut();
    Rect headerArea() const;
    Rect rowsArea() const;  // without the scroll bars
    Point origin() const;   // the rows' point at its top left
    int indexAt(Point p) const;
    const OutlineColumns::Place* placeAt(Point p) const;  // null: right of all columns
    Rect rowRect(int index) const;
    Rect cellRect(int index, int column) const;  // behind the arrow of a tree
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

    // Drawing: outline_draw.cpp
    void draw(Painter& painter, Rect dirty);
    void drawHeader(Painter& painter);
    void drawRow(Painter& painter, int index);
    void drawCell(Painter& painter, int index, int column, bool strong);
    Colour signColour(bool strong) const;
    void updateRow(const Spot& spot);
    bool isStrong() const;  // has the keyboard
    Image dragImage(const std::vector<Row>& dragged) const;
    std::string text() const;                           // of the rows that show
    std::string hiddenText(Point p, Rect& cell) const;  // of the cell there, if it ends in dots

    // Mouse and keys: outline_input.cpp
    struct Press {
        enum Kind { None, Done, Rows, Range, Control, Title, Divider } kind = None;
        Spot cell;
        Point at;
        double width = 0;      // that the column had
        bool narrows = false;  // the selection to this row, unless the press drags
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
    int dividerAt(Point p) const;  // the column that it sizes; -1: none

    bool key(const KeyEvent& event);
    bool move(int to, unsigned mods);
    bool moveAcross(bool right);
    bool typed(const std::string& text);
    std::vector<int> controlColumns() const;
    std::string nameOf(int index) const;  // the first text in the row

    void choose(int index, unsigned mods);
    void tellSelection();
    void expand(int index, bool expanded);
    void operate(const Spot& cell);  // as a click on its control does
    void openMenu(const Spot& cell);

    // Editing in a cell: outline_edit.cpp
    bool isEditable(int column) const;
    void edit(int index, int column);
    void placeEditor();
    void endEdit();  // as leaving the field does
    Ref<CellEditor> takeEditor();

    OutlineView& owner;
    RowSource& source;
    QAbstractScrollArea* const area;
    OutlineRows rows;
    OutlineColumns columns;
    bool header = true, sortable = false, many = false, maybeNone = true, typeSelect = true;
    int sortColumn = -1;
    bool ascending = true;
    Size visible;  // of the rows
    double rowHeight = 0;

    Press pressed;
    Spot hovered, held;      // controls under the pointer and under a press
    bool onDivider = false;  // the pointer
    bool newFocus = false;   // a press that brings it doesn't edit
    int keyColumn = -1;      // chosen by the arrow keys
    std::string typing;
    std::chrono::steady_clock::time_point lastTyped;
    Timer scrollOn, editSoon;
    Spot toEdit;

    Ref<CellEditor> editor;
    Ref<View> editorClip;  // what shows of it
};

}  // namespace platform
