// Lists and trees. The caller owns the rows and answers for them through RowSource. Column numbers are data columns,
// whatever their place or visibility; row numbers count the rows that can be scrolled to. Main thread only.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/clipboard.h"
#include "platform/controls.h"

namespace platform {

using Row = void*;  // the caller's own object; null: the root

struct Column {
    enum CellKind { Text, Check, PullDown, Push };

    CellKind cell = Text;
    std::string title;
    int align = TextBox::Left;
    double width = 100, minWidth = 10, maxWidth = 10000;  // of the contents; 12 points more lie between columns
    bool userSized = true, stretches = false, hidden = false, editable = false;
};

struct Cell {
    std::string text;
    Image image, selectedImage;
    std::optional<Colour> colour;
    bool checked = false, checkShown = true;
};

// Asked whenever the list draws: tell it at once of rows that are gone.
class RowSource {
public:
    virtual ~RowSource() = default;
    virtual int count(Row parent) = 0;
    virtual Row child(Row parent, int index) = 0;
    virtual bool canExpand(Row) { return false; }
    virtual Cell cell(Row row, int column) = 0;
    virtual std::optional<Colour> background(Row) { return {}; }
};

class OutlineView : public Control {
public:
    explicit OutlineView(RowSource& source, Rect frame = {});

    void setColumns(std::vector<Column> columns);
    Column column(int column) const;  // with the width that the user gave it
    void setColumn(int column, const Column& settings);
    void moveColumn(int column, int place);
    int placeOf(int column) const;
    void showHeader(bool shown);
    void setSort(int column, bool ascending);  // the arrow in the header; the caller sorts
    void setSortable(bool sortable);
    void setRules(bool manySelected, bool maybeNone);

    void reload();  // keeps what is selected and expanded; a row is known by its address
    void reload(Row row, int column);
    void removed(Row parent, int index);  // before the next question about that parent
    void expand(Row row, bool expanded);
    bool expanded(Row row) const;

    int rowCount() const;
    Row rowAt(int index) const;
    int indexOf(Row row) const;  // -1: not shown
    int indexAt(Point p) const;
    Rect rowRect(int index) const;
    Rect cellRect(int index, int column) const;
    Rect rowsRect() const;  // where rows show: below the header, beside the scroll bars
    void scrollToRow(int index);

    std::vector<int> selection() const;
    bool selected(int row) const;
    void select(const std::vector<int>& rows, bool extend);
    void deselect(int row);

    void edit(int row, int column);  // whether the column is editable or not
    bool editing() const;
    void setTypeSelect(bool on);  // typing jumps to the row that starts so

    void setFont(const Font& font) override;

    struct State;

protected:
    ~OutlineView() override;
    virtual void selectionChanged() {}  // once a change, the program's own and those of reload, too
    virtual void sortChanged(int /*column*/, bool /*ascending*/) {}
    virtual void expandedChanged(Row, bool) {}
    virtual void checked(Row, int /*column*/, bool) {}
    virtual void pushed(Row, int /*column*/) {}
    virtual void fillMenu(Row, int /*column*/, Menu&) {}
    virtual void menuPicked(Row, int /*column*/, MenuItem&) {}
    virtual void editBegan(Row, int /*column*/) {}
    virtual void editEnded(Row, int /*column*/, const std::string& /*text*/) {}  // after Escape the old one
    virtual void drawBehind(Painter&, Rect /*visible*/) {}
    virtual void drawAbove(Painter&, Rect /*visible*/) {}

    // False: the press selects what it passes. True and nothing in `out`: they have been dragged, by a startDrag in it.
    virtual bool dragRows(const std::vector<Row>&, std::vector<DragItem>& /*out*/) { return false; }
    virtual void dragRowsMoved(Point /*screen*/) {}
    virtual void dragRowsEnded(Point /*screen*/, int /*operation*/) {}

    void draw(Painter& painter, Rect dirty) override;
    void frameChanged() override;
    bool mouse(const MouseEvent& event) override;
    bool key(const KeyEvent& event) override;
    bool acceptsFocus() const override;
    void focusGained() override;
    void focusLost() override;

private:
    std::unique_ptr<State> state_;
};

}  // namespace platform
