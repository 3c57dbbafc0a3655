// Lists and trees. The caller owns the rows and describes them in a RowSource. A column keeps its number when columns
// are moved or hidden. Row numbers count only rows whose parents are all expanded. Main thread only.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/clipboard.h"
#include "platform/controls.h"

namespace platform {

using Row = void*;  // points to the caller's own object; null for the root

struct Column {
    enum CellKind { Text, Check, PullDown, Push };

    CellKind cell = Text;
    std::string title;
    int align = TextBox::Left;
    double width = 100, minWidth = 10, maxWidth = 10000;  // without the gap of 12 points between columns
    bool userSized = true, stretches = false, hidden = false, editable = false;
};

struct Cell {
    std::string text;
    Image image, selectedImage;
    std::optional<Colour> colour;
    bool checked = false, checkShown = true;
};

// The list calls these functions whenever it draws. So call OutlineView::removed or reload at once when rows are
// deleted.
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
    Column column(int column) const;  // with the current width, which the user can change
    void setColumn(int column, const Column& settings);
    void moveColumn(int column, int place);
    int placeOf(int column) const;
    void showHeader(bool shown);
    void setSort(int column, bool ascending);  // shows the arrow in the header; the caller has to sort the rows
    void setSortable(bool sortable);
    void setRules(bool manySelected, bool maybeNone);

    void reload();  // keeps selected and expanded rows, which are recognised by their addresses
    void reload(Row row, int column);
    void removed(Row parent, int index);  // call it directly after removing a row from the source
    void expand(Row row, bool expanded);
    bool expanded(Row row) const;

    int rowCount() const;
    Row rowAt(int index) const;
    int indexOf(Row row) const;  // -1 if the row isn't shown
    int indexAt(Point p) const;
    Rect rowRect(int index) const;
    Rect cellRect(int index, int column) const;
    Rect rowsRect() const;  // the visible area of the rows, without the header and the scroll bars
    void scrollToRow(int index);

    std::vector<int> selection() const;
    bool selected(int row) const;
    void select(const std::vector<int>& rows, bool extend);
    void deselect(int row);

    void edit(int row, int column);  // also if users can't edit the column
    bool editing() const;
    void setTypeSelect(bool on);  // if on, typing selects the row that begins with the typed text

    void setFont(const Font& font) override;

    struct State;

protected:
    ~OutlineView() override;
    virtual void selectionChanged() {}  // called once for each change, also for changes by the program and by `reload`
    virtual void sortChanged(int /*column*/, bool /*ascending*/) {}
    virtual void expandedChanged(Row, bool) {}
    virtual void checked(Row, int /*column*/, bool) {}
    virtual void pushed(Row, int /*column*/) {}
    virtual void fillMenu(Row, int /*column*/, Menu&) {}
    virtual void menuPicked(Row, int /*column*/, MenuItem&) {}
    virtual void editBegan(Row, int /*column*/) {}
    virtual void editEnded(Row, int /*column*/, const std::string& /*text*/) {}  // after Escape, `text` is the old one
    virtual void drawBehind(Painter&, Rect /*visible*/) {}
    virtual void drawAbove(Painter&, Rect /*visible*/) {}

    // Called when the user starts to drag rows. To let the list run the drag, add items to `out` and return true. If
    // you have already run startDrag in this function, leave `out` empty and return true. If false, the drag selects
    // rows.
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
