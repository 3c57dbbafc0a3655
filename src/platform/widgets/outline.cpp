/*
 * Keeps the geometry, scrolling and selection of a list or tree in step with its row source and
 * columns. Changes to columns or the font go through layOut(), changes to rows through
 * rowsChanged(), which lays out again and then reports the selection. Both rely on the order in
 * layOut(): row height first, then scroll bars and columns, then the visible size, then the
 * editor. Positions are derived from rowsArea() and the scroll offset, so hit testing and drawing
 * agree. The Qt widget supplies the scroll bars and tool tips and calls back into the state until
 * the view's destructor cuts the link.
 */
#include "platform/outline.h"

#include <QAbstractScrollArea>
#include <QHelpEvent>
#include <QScrollBar>
#include <QToolTip>
#include <algorithm>
#include <cmath>

#include "platform/widgets/outline_impl.h"
#include "platform/widgets/press.h"
#include "platform/window.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

constexpr double kAroundText = 6;
constexpr double kIndent = 16;  // of each level of a tree, the first one too
constexpr int kWheelStep = 16;  // a third of the way for one notch of the wheel

// Only the scroll bars are visible. The view draws everything else.
class ScrollBars : public QAbstractScrollArea {
public:
    explicit ScrollBars(OutlineView::State& list) : list_(&list) {
        setFrameShape(NoFrame);
        // A filled viewport would cover the rows that the view has drawn.
        viewport()->setAutoFillBackground(false);
        for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()}) bar->setSingleStep(kWheelStep);
    }
    void forget() { list_ = nullptr; }  // called when the list is deleted; Qt may need this widget a little longer

protected:
    void resizeEvent(QResizeEvent*) override {
        if (list_) list_->layOut();
    }
    void scrollContentsBy(int, int) override {
        // Nothing is moved here. The view repaints with the new offset instead.
        if (list_) list_->scrolled();
    }
    bool viewportEvent(QEvent* event) override {
        // The order matters: list_ may be null, and the cast is valid only for a tool tip event.
        // Whatever isn't handled goes on to Qt.
        return (list_ && event->type() == QEvent::ToolTip && showHiddenText(*static_cast<QHelpEvent*>(event))) ||
               QAbstractScrollArea::viewportEvent(event);
    }

private:
    // Shows the text of a cell that is too narrow for it. If false, the list's own tool tip is shown.
    bool showHiddenText(const QHelpEvent& event) {
        // Qt counts from the corner of the viewport, the list from the corner of the view. If the
        // rows start at (1, 25), the viewport's (10, 5) is the list's (11, 30). The cell goes back
        // the other way, and Qt hides the tip when the pointer leaves it.
        const Rect rows = list_->rowsArea();
        const QPointF toList(rows.x, rows.y);
        Rect cell;
        const std::string text = list_->hiddenText(fromQt(event.pos() + toList), cell);
        if (text.empty()) return false;
        QToolTip::showText(event.globalPos(), toolTipText(text), viewport(), toQt(cell).translated(-toList).toRect());
        return true;
    }

    // Null once the list is deleted, so each event handler checks it before use.
    OutlineView::State* list_;
};

}  // namespace

// Layout

OutlineView::State::State(OutlineView& list, RowSource& from)
    : owner(list),
      source(from),
      area(new ScrollBars(*this)),
      rows(from),
      scrollOn([this] {
          if (pressed.kind == Press::Range) selectTo(owner.fromScreen(pointer()));
      }),
      editSoon([this] { owner.edit(rows.indexOf(toEdit.row), toEdit.column); }) {}

// Without a header the height is 0, but the position is still right, since rowsArea() starts at
// its bottom. The 1 on each side is for the line of the frame.
Rect OutlineView::State::headerArea() const {
    const Rect frame = drawnArea(owner);
    return {frame.x + 1, frame.y + 1, frame.w - 2, header ? look::kHeight : 0};
}

// The size comes from the last layOut(), so it is out of date until that has run after a change.
Rect OutlineView::State::rowsArea() const {
    const Rect above = headerArea();
    return {above.x, above.bottom(), visible.w, visible.h};
}

// The point of the content that is shown in the top left corner of rowsArea().
Point OutlineView::State::origin() const {
    return {static_cast<double>(area->horizontalScrollBar()->value()),
            static_cast<double>(area->verticalScrollBar()->value())};
}

// Computes the layout itself, since Qt doesn't lay out hidden widgets.
void OutlineView::State::layOut() {
    const Rect frame = drawnArea(owner), above = headerArea();
    Insets& native = owner.impl().nativeInsets;
    // Puts the Qt widget inside the line of the frame and below the header, so that its viewport
    // covers the rows.
    native = {owner.insets.l + 1, above.bottom(), owner.insets.r + 1, owner.insets.b + 1};
    owner.impl().place();

    const Font font = owner.font();
    // Large fonts make the rows higher: 20.3 for ascent and descent becomes 21 + 6 = 27, if that
    // is more than look::kHeight.
    rowHeight = std::max(look::kHeight, std::ceil(font.ascent() + font.descent()) + kAroundText);
    // The room for the rows and the scroll bars together.
    const Size most{above.w, std::max(0.0, frame.bottom() - 1 - above.bottom())};
    const auto taken = [&](Qt::ScrollBarPolicy policy, bool needed) {
        const bool shows = policy == Qt::ScrollBarAlwaysOn || (policy == Qt::ScrollBarAsNeeded && needed);
        return shows ? ScrollView::scrollerWidth() : 0;
    };
    const double height = rowHeight * rows.count();
    double right = 0, below = 0;
    for (int round = 0; round < 2; ++round) {  // one scroll bar may take the room that makes the other one necessary
        // Say there is room for 300 x 200, the rows need 195, the columns 350, and a bar takes 12.
        // The first round finds only the horizontal bar necessary. The second sees 195 > 200 - 12
        // and adds the vertical one, and the columns are fitted again, to 288.
        right = taken(area->verticalScrollBarPolicy(), height > most.h - below);
        columns.fit(most.w - right);
        below = taken(area->horizontalScrollBarPolicy(), columns.width() > most.w - right);
    }
    visible = {std::max(0.0, most.w - right), std::max(0.0, most.h - below)};
    // The page step is the visible room, which reveal() reads later. The range ends where the last
    // row or column is just in full view, rounded up so that no fraction stays out of reach, and
    // it is 0 if everything fits.
    const auto set = [](QScrollBar* bar, double room, double whole) {
        bar->setPageStep(static_cast<int>(room));
        bar->setRange(0, std::max(0, static_cast<int>(std::ceil(whole - room))));
    };
    set(area->verticalScrollBar(), visible.h, height);
    set(area->horizontalScrollBar(), visible.w, columns.width());
    // Needs the new row height, columns and scroll offset, so it comes after them.
    placeEditor();
    owner.update();
}

int OutlineView::State::indexAt(Point p) const {
    const Rect area = rowsArea();
    if (!area.contains(p)) return -1;
    // With rows 24 high and scrolled by 60, a point 10 below the top is in row (10 + 60) / 24 = 2.
    // Below the last row the result is -1.
    const int index = static_cast<int>((p.y - area.y + origin().y) / rowHeight);
    return rows.has(index) ? index : -1;
}

// Looks only at the horizontal position, so callers must check the row themselves.
const OutlineColumns::Place* OutlineView::State::placeAt(Point p) const {
    return columns.at(p.x - rowsArea().x + origin().x);
}

Rect OutlineView::State::rowRect(int index) const {
    if (!rows.has(index)) return {};
    const Rect area = rowsArea();
    const Point from = origin();
    // The rectangle isn't clipped and may lie outside the visible area. It is at least as wide as
    // that area, so that a selection reaches the right edge.
    return {area.x - from.x, area.y - from.y + index * rowHeight, std::max(columns.width(), area.w), rowHeight};
}

Rect OutlineView::State::cellRect(int index, int column) const {
    const OutlineColumns::Place* const place = columns.find(column);
    if (!place || !rows.has(index)) return {};
    const Rect row = rowRect(index);
    // The indent goes to the column that is shown first, whichever that is after columns were
    // moved. At depth 1 its content starts at (1 + 1) * 16 = 32.
    const double indent = place->x == 0 && rows.isTree() ? (rows[index].depth + 1) * kIndent : 0;
    return {row.x + place->x + indent, row.y, std::max(0.0, place->width - indent), row.h};
}

// Doesn't check the index, so the row must exist. The area is 28 wide and reaches 12 into the
// cell, which makes the arrow easier to hit.
Rect OutlineView::State::arrowRect(int index) const {
    const Rect row = rowRect(index);
    return {row.x + rows[index].depth * kIndent, row.y, 2 * kIndent - 4, row.h};
}

void OutlineView::State::reveal(int index, int column) {
    const auto show = [](QScrollBar* bar, double from, double to) {
        const double room = bar->pageStep();
        // Scrolls no further than needed. With room for 100, a row from 120 to 144 moves the value
        // from 0 to 44, but from 200 back to 120. If the row is larger than the room, its start
        // wins.
        bar->setValue(static_cast<int>(std::min(from, std::max<double>(bar->value(), std::ceil(to - room)))));
    };
    if (rows.has(index)) show(area->verticalScrollBar(), index * rowHeight, (index + 1) * rowHeight);
    if (const auto* place = columns.find(column)) show(area->horizontalScrollBar(), place->x, place->right());
}

void OutlineView::State::scrolled() {
    owner.update();
    placeEditor();
}

void OutlineView::State::rowsChanged() {
    // An editor whose row is gone must be taken away first, because layOut() would try to place
    // it.
    if (editor && rows.indexOf(editor->row) < 0) takeEditor();
    layOut();
    tellSelection();
}

// The view

OutlineView::OutlineView(RowSource& source, Rect frame)
    : Control(frame), state_(std::make_unique<State>(*this, source)) {
    impl().embed(state_->area);
    impl().scrollArea = state_->area;
    impl().text = [this] { return state_->text(); };
    state_->layOut();
}

// The editor and the Qt widget may both outlive the view, so neither may keep a way back to the
// state. The cast holds because the constructor of State creates no other kind of widget.
OutlineView::~OutlineView() {
    if (state_->editor) state_->editor->ended = nullptr;
    static_cast<ScrollBars*>(state_->area)->forget();
}

void OutlineView::setColumns(std::vector<Column> columns) {
    state_->columns.set(std::move(columns));
    state_->layOut();
}

Column OutlineView::column(int column) const {
    if (!state_->columns.has(column)) return {};
    Column settings = state_->columns[column];
    // Gives the width from the layout, which may differ from the one that was set.
    settings.width = state_->columns.widthOf(column);
    return settings;
}

void OutlineView::setColumn(int column, const Column& settings) {
    if (!state_->columns.has(column)) return;
    state_->columns.set(column, settings);
    state_->layOut();
}

void OutlineView::moveColumn(int column, int place) {
    if (!state_->columns.has(column)) return;
    state_->columns.move(column, place);
    state_->layOut();
}

int OutlineView::placeOf(int column) const { return state_->columns.placeOf(column); }

void OutlineView::showHeader(bool shown) {
    state_->header = shown;
    state_->layOut();
}

// Changes only the arrow in the header. The order of the rows is up to the source.
void OutlineView::setSort(int column, bool ascending) {
    state_->sortColumn = column;
    state_->ascending = ascending;
    update();
}

void OutlineView::setSortable(bool sortable) {
    state_->sortable = sortable;
    update();
}

// Applies to later selections; the present one isn't corrected.
void OutlineView::setRules(bool many, bool maybeNone) {
    state_->many = many;
    state_->maybeNone = maybeNone;
}

// Rows

void OutlineView::reload() {
    // Keeps the view alive until the end, in case code that is told about the change releases it.
    // The same goes for the other methods that hold a reference.
    const Ref<OutlineView> held(this);
    state_->rows.reload();
    state_->rowsChanged();
}

// Repaints the whole row, whatever the column is. The set of rows isn't read again, so this
// doesn't suit added or removed rows.
void OutlineView::reload(Row row, int column) { state_->updateRow({row, column}); }

void OutlineView::removed(Row parent, int index) {
    const Ref<OutlineView> held(this);
    state_->rows.removed(parent, index);
    state_->rowsChanged();
}

void OutlineView::expand(Row row, bool expanded) {
    const Ref<OutlineView> held(this);
    // Ends the edit before rows appear or vanish and the indexes below shift.
    state_->endEdit();
    if (state_->rows.expand(row, expanded)) state_->rowsChanged();
}

bool OutlineView::expanded(Row row) const { return state_->rows.expanded(row); }
int OutlineView::rowCount() const { return state_->rows.count(); }
Row OutlineView::rowAt(int index) const { return state_->rows.has(index) ? state_->rows[index].row : nullptr; }
int OutlineView::indexOf(Row row) const { return state_->rows.indexOf(row); }
int OutlineView::indexAt(Point p) const { return state_->indexAt(p); }
Rect OutlineView::rowRect(int index) const { return state_->rowRect(index); }
Rect OutlineView::cellRect(int index, int column) const { return state_->cellRect(index, column); }
Rect OutlineView::rowsRect() const { return state_->rowsArea(); }
void OutlineView::scrollToRow(int index) { state_->reveal(index); }

std::vector<int> OutlineView::selection() const {
    std::vector<int> selected;
    for (int i = 0; i < rowCount(); ++i) {
        if (state_->rows[i].selected) selected.push_back(i);
    }
    return selected;
}

bool OutlineView::selected(int row) const { return state_->rows.has(row) && state_->rows[row].selected; }

void OutlineView::select(const std::vector<int>& wanted, bool extend) {
    const Ref<OutlineView> held(this);
    State& state = *state_;
    std::vector<bool> selected(static_cast<size_t>(rowCount()));
    // Without extending, an empty list must also clear the start for later range selections.
    if (!extend) state.rows.current = state.rows.anchor = -1;
    for (const int index : wanted) {
        if (!state.rows.has(index)) continue;
        selected[static_cast<size_t>(index)] = true;
        state.rows.current = state.rows.anchor = index;
        // If only one row may be selected, the first valid index wins and the others are ignored.
        if (!state.many) break;
    }
    // With single selection, extending by row 3 replaces the old row, while extending by nothing
    // keeps it.
    const bool keep = extend && (state.many || wanted.empty());
    state.rows.select([&](int i) { return selected[static_cast<size_t>(i)] || (keep && state.rows[i].selected); });
    state.tellSelection();
}

void OutlineView::deselect(int row) {
    const Ref<OutlineView> held(this);
    if (state_->rows.has(row)) state_->rows.setSelected(row, false);
    state_->tellSelection();
}

void OutlineView::setTypeSelect(bool on) { state_->typeSelect = on; }

void OutlineView::setFont(const Font& font) {
    Control::setFont(font);
    state_->layOut();
}

// Input and drawing

void OutlineView::draw(Painter& painter, Rect dirty) { state_->draw(painter, dirty); }
void OutlineView::frameChanged() { state_->layOut(); }
bool OutlineView::mouse(const MouseEvent& event) { return state_->mouse(event); }
bool OutlineView::key(const KeyEvent& event) { return state_->key(event); }
bool OutlineView::acceptsFocus() const { return enabled(); }
void OutlineView::focusGained() { state_->newFocus = currentMouse(); }
// A delayed edit mustn't start once the user has gone elsewhere.
void OutlineView::focusLost() { state_->editSoon.stop(); }

}  // namespace platform
