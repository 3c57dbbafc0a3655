/*
 * Adds a list of rows to a text field, opened with the arrow or the down key, and completes typed
 * text from those rows. ComboBox::List owns the rows and connects the field with a pop-up that
 * exists while the list is open. The pop-up takes the mouse and keyboard input, handles the keys
 * that move or choose, and passes the others on to the field, whose completion in turn moves the
 * chosen row. Picking a row fills the field, closes the list and then reports the pick. Hiding the
 * pop-up also leads to List::close(), which pairs willOpen() with willClose().
 */
#include <QCoreApplication>
#include <QFrame>
#include <QKeyEvent>
#include <QListWidget>
#include <QPainter>
#include <QPointer>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <algorithm>
#include <cmath>
#include <map>

#include "platform/look.h"
#include "platform/widgets/look_style.h"
#include "platform/widgets/textfield_impl.h"
#include "platform/windows/app_impl.h"
#include "platform/windows/menu_impl.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"
#include "platform/windows/window_impl.h"

namespace platform {

namespace {

constexpr int kArrowZone = 20;
// kMostRows limits the height of the list and is also the step of the page keys.
constexpr int kRowHeight = 24, kSeparatorHeight = 9, kMostRows = 12;
constexpr int kFrame = 1, kMargin = 4;  // around the rows
constexpr int kTextSide = 6;            // between the ends of a row and its text
constexpr int kImageSize = 16;          // the largest size; if one row has an image, all rows keep this room free
constexpr int kWidest = 400;
constexpr double kRowRadius = 4;
constexpr uint8_t kDownKey = 125;

struct RowImages {
    Image usual, whileChosen;
};

class RowPainter : public QStyledItemDelegate {
public:
    std::map<int, RowImages> images;

    void paint(QPainter* native, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        OurPainter painter(native);
        const Rect row = fromQt(QRectF(option.rect));
        Rect text{row.x + kTextSide, row.y, row.w - 2 * kTextSide, row.h};
        // Separators are the rows without the enabled flag, which fill() takes from them. In a
        // height of 9, the line is at 4, with 4 free above and below it.
        if (!(index.flags() & Qt::ItemIsEnabled))
            return painter.fill({text.x, row.y + std::floor(row.h / 2), text.w, 1}, Brush::solid(look::kLine));
        const bool chosen = option.state & QStyle::State_Selected;
        if (chosen) painter.fill(look::rounded(row, kRowRadius), true, Brush::solid(look::kAccent));
        const auto image = images.find(index.row());
        if (image != images.end()) {
            const RowImages& both = image->second;
            const Image& shown = chosen && both.whileChosen ? both.whileChosen : both.usual;
            // Images shrink to fit but don't grow. One of 32 by 16 gets scale 0.5 and becomes 16
            // by 8, so it starts 8 below the top of a row of 24.
            const double scale = std::min({1.0, kImageSize / shown.size().w, kImageSize / shown.size().h});
            const Size size{shown.size().w * scale, shown.size().h * scale};
            painter.draw(shown, {text.x + std::floor((kImageSize - size.w) / 2),
                                 row.y + std::floor((row.h - size.h) / 2), size.w, size.h});
        }
        text.x += imageRoom();
        text.w -= imageRoom();
        look::drawText(painter, fromQt(index.data().toString()), text, {}, chosen ? look::kControl : look::kText);
    }
    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex& index) const override {
        // Width 0 keeps separators from affecting the width of the list.
        if (!(index.flags() & Qt::ItemIsEnabled)) return {0, kSeparatorHeight};
        const double text = TextLayout(fromQt(index.data().toString())).used().w;
        // Rounded up, so that the text isn't cut: a width of 50.3 gives 51 + 12 = 63, or 85 if the
        // list has images.
        return {static_cast<int>(std::ceil(text)) + 2 * kTextSide + imageRoom(), kRowHeight};
    }

private:
    int imageRoom() const { return images.empty() ? 0 : kImageSize + kTextSide; }
};

// A class of its own because setViewportMargins() is protected in Qt. The list takes no focus, so
// keys stay with the pop-up, and mouse tracking reports moves without a held button, which lets
// the chosen row follow the pointer.
class RowList : public QListWidget {
public:
    explicit RowList(QWidget* parent) : QListWidget(parent) {
        setFrameShape(NoFrame);
        setFocusPolicy(Qt::NoFocus);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setViewportMargins(kMargin, kMargin, kMargin, kMargin);
        viewport()->setMouseTracking(true);
    }
};

// The list below the field: a pop-up window like those of menus, which gets all input while it is open.
class Popup : public QFrame {
public:
    Popup(const View& view, QRect field)
        : QFrame(view.window()->impl().widget, Qt::Popup), view_(view), field_(field), list_(new RowList(this)) {
        list_->setItemDelegate(&painter_);
        list_->viewport()->installEventFilter(this);
        QPalette white = palette();
        white.setColor(QPalette::Window, toQt(look::kControl));
        setPalette(white);
    }

    // These are called without a check, so they have to be set before the pop-up is shown or
    // hidden.
    std::function<void(int row)> picked;
    std::function<void(QKeyEvent&)> typed;
    std::function<void()> closed;

    // The images have to be in place before place() measures the rows, since sizeHint() makes room
    // for them. Choosing comes last, when the list has its size and can scroll to the row.
    void fill(const QStringList& rows, const std::map<int, RowImages>& images, int current) {
        list_->clear();
        painter_.images = images;
        list_->addItems(rows);
        for (int i = 0; i < rows.size(); ++i) {
            if (rows[i] == ComboBox::kSeparator) list_->item(i)->setFlags(Qt::NoItemFlags);
        }
        place();
        choose(current);
    }

    // With -1, no row stays chosen; complete() uses this when nothing matches.
    void choose(int row) {
        list_->setCurrentRow(row);
        list_->scrollToItem(list_->item(row));
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter native(this);
        OurPainter painter(&native);
        look::drawOutline(painter, fromQt(QRectF(rect())), look::kOutline, 1, 0);
    }

    void resizeEvent(QResizeEvent*) override { list_->setGeometry(rect().adjusted(kFrame, kFrame, -kFrame, -kFrame)); }

    void hideEvent(QHideEvent* event) override {
        QFrame::hideEvent(event);
        // Covers every way of hiding, so Escape and a press outside need no more than hide().
        closed();
    }

    void keyPressEvent(QKeyEvent* event) override {
        switch (event->key()) {
            case Qt::Key_Up: step(-1); break;
            case Qt::Key_Down: step(1); break;
            case Qt::Key_PageUp: step(-kMostRows); break;
            case Qt::Key_PageDown: step(kMostRows); break;
            case Qt::Key_Return:
            case Qt::Key_Enter: pick(list_->currentRow()); break;
            case Qt::Key_Escape: hide(); break;
            // The pop-up has the keyboard, so this is how one can go on typing in the field while
            // the list is open.
            default: typed(*event);
        }
    }

    // If the mouse button is still down after the press on the arrow, its release chooses a row, as in menus.
    bool eventFilter(QObject*, QEvent* event) override { return follow(event); }
    bool event(QEvent* event) override { return follow(event) || QFrame::event(event); }

private:
    // Events come from the viewport and from the pop-up itself, so positions are compared in
    // screen coordinates. Returning true keeps the list's own mouse handling out.
    bool follow(QEvent* event) {
        const auto type = event->type();
        if (type != QEvent::MouseButtonPress && type != QEvent::MouseMove && type != QEvent::MouseButtonRelease)
            return false;
        const QPoint at = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
        const QListWidgetItem* const under = list_->itemAt(list_->viewport()->mapFromGlobal(at));
        const int row = under && under->flags() & Qt::ItemIsEnabled ? list_->row(under) : -1;
        if (type == QEvent::MouseButtonPress) {
            if (!geometry().contains(at)) {
                // Otherwise, this press on the arrow would open the list again.
                setAttribute(Qt::WA_NoMouseReplay, field_.contains(at));
                hide();
            }
        } else if (type == QEvent::MouseMove) {
            if (row >= 0) list_->setCurrentRow(row);
        } else {
            // Off the rows and on separators, `row` is -1 and pick() does nothing. So the release
            // of the click that opened the list leaves it open if the pointer is still on the
            // arrow.
            pick(row);
        }
        return true;
    }

    void pick(int row) {
        if (row >= 0) picked(row);
    }

    // Moves to the nearest row that can be chosen, but not beyond the ends.
    void step(int by) {
        const int last = list_->count() - 1, way = by < 0 ? -1 : 1;
        int row = std::clamp(list_->currentRow() + by, 0, last);
        const auto isLine = [&] { return !(list_->item(row)->flags() & Qt::ItemIsEnabled); };
        while (isLine() && row + way >= 0 && row + way <= last) row += way;
        if (!isLine()) choose(row);
    }

    void place() {
        // Three plain rows give 10 + 3 * 24 = 82. Rows beyond the twelfth add no height but a
        // scroll bar, whose width is then added below.
        int height = 2 * (kFrame + kMargin);
        for (int i = 0; i < std::min(kMostRows, list_->count()); ++i) height += list_->sizeHintForRow(i);
        const int scroller = list_->count() > kMostRows ? list_->verticalScrollBar()->sizeHint().width() : 0;
        const int width = list_->sizeHintForColumn(0) + 2 * (kFrame + kMargin) + scroller;
        // kWidest limits what the rows ask for, but not the field: rows of 520 give 400 under a
        // field of 150, and 450 under one of 450.
        const int own = std::max(field_.width(), std::min(width, kWidest));
        setGeometry(placeForPopUp(view_, field_, {own, height}));
    }

    const View& view_;
    const QRect field_;  // in screen coordinates
    RowList* const list_;
    RowPainter painter_;
};

}  // namespace

struct ComboBox::List {
    explicit List(ComboBox& box) : combo(box) {}

    void open();
    void close();
    void pick(int row);
    void complete(FieldContent& typed);
    // Ignores upper and lower case; a row with exactly this text comes first.
    int startingWith(const QString& text) const;

    ComboBox& combo;
    QStringList rows;
    std::map<int, RowImages> images;
    int row = -1;  // the row that was chosen last, since several rows can have the same text
    // Becomes null by itself if Qt deletes the pop-up, for example together with its parent
    // window.
    QPointer<Popup> popup;
};

int ComboBox::List::startingWith(const QString& text) const {
    int found = -1;
    for (int i = 0; i < rows.size(); ++i) {
        if (rows[i] == kSeparator || !rows[i].startsWith(text, Qt::CaseInsensitive)) continue;
        // The row starts with the text and has its length, so it is the whole text. With the rows
        // `Arial Black` and `Arial`, `ari` gives 0 and `arial` gives 1.
        if (rows[i].size() == text.size()) return i;
        if (found < 0) found = i;
    }
    return found;
}

void ComboBox::List::complete(FieldContent& typed) {
    const auto length = static_cast<int>(typed.text.size());
    // Completes when the caret is at the end and nothing is selected. Empty text is excluded
    // because it would match the first row that is no separator.
    const int found = length && typed.selection == Range{length, 0} ? startingWith(typed.text) : -1;
    if (popup) popup->choose(found);
    // Takes over the spelling of the row and selects the added part, so that further typing
    // replaces it. `ar` becomes `Arial` with the selection {2, 3}.
    if (found >= 0) typed = {rows[found], {length, static_cast<int>(rows[found].size()) - length}};
}

void ComboBox::List::open() {
    // Keeps the box alive if willOpen() or willClose() drops the last other reference to it.
    const Ref<ComboBox> held(&combo);
    if (popup || !combo.enabled()) return;
    // Comes before the rows are looked at, so an override can still fill them. If the list then
    // can't open, willClose() follows at once.
    combo.willOpen();
    const Window* const window = combo.window();
    if (!window || rows.isEmpty()) return combo.willClose();

    const Rect body{combo.insets.l, combo.insets.t, combo.bounds().w - combo.insets.l - combo.insets.r,
                    combo.bounds().h - combo.insets.t - combo.insets.b};
    const QPoint corner = toQtScreen(combo.toScreen({body.x, body.y})).toPoint();
    popup = new Popup(combo, {corner, QSizeF(body.w, body.h).toSize()});
    popup->picked = [this](int picked) { pick(picked); };
    popup->typed = [this](QKeyEvent& event) { QCoreApplication::sendEvent(combo.state().line, &event); };
    popup->closed = [this] { close(); };
    popup->fill(rows, images, combo.row());
    popup->show();
}

void ComboBox::List::close() {
    Popup* const open = popup;
    if (!open) return;
    const Ref<ComboBox> held(&combo);
    // Cleared before bury() and willClose(), so if hiding the pop-up calls closed() again, the
    // second call finds null and returns.
    popup = nullptr;
    bury(open);
    combo.willClose();
}

void ComboBox::List::pick(int picked) {
    const Ref<ComboBox> held(&combo);
    TextField::State& field = combo.state();
    // Taken before the text changes, so the pick goes into the field's history as one step from
    // the old content to the new.
    const FieldContent before = field.content();
    row = picked;
    field.show({rows[row], {0, static_cast<int>(rows[row].size())}});
    field.history.add(before, field.content(), FieldHistory::Other);
    close();
    // Comes last, when the text, row() and the closed list already show the new state.
    combo.rowPicked();
}

ComboBox::ComboBox(Rect frame) : TextField(frame), list_(std::make_unique<List>(*this)) {
    insets = {0, 0, 3, 3};
    state().complete = [this](FieldContent& typed) { list_->complete(typed); };
    // The constructor of TextField can't reach this override, so the room for the arrow is set
    // here.
    ComboBox::frameChanged();
}

ComboBox::~ComboBox() {
    if (list_->popup) {
        // The old function points to the List, which goes away with this box; a later hide must
        // not call it.
        list_->popup->closed = [] {};
        bury(list_->popup);
    }
}

// Images belong to row numbers, so they are dropped with the old rows and have to be set again
// afterwards. An open list is refilled at once.
void ComboBox::setRows(std::vector<std::string> rows) {
    list_->rows.clear();
    list_->images.clear();
    for (const std::string& row : rows) list_->rows << toQt(row);
    if (list_->popup) list_->popup->fill(list_->rows, list_->images, row());
}

void ComboBox::setRowImage(int row, const Image& image, const Image& whileChosen) {
    if (!image) return;
    list_->images[row] = {image, whileChosen};
    if (list_->popup) list_->popup->fill(list_->rows, list_->images, this->row());
}

int ComboBox::row() const {
    const QString text = state().line->text();
    const QStringList& rows = list_->rows;
    // The remembered row counts while its text is still in the field. With `Auto`, `Thin`, `Auto`
    // and row 2 picked, this gives 2, where a search would give 0. After other text is typed, the
    // search decides, with -1 for no match.
    const bool same = list_->row >= 0 && list_->row < rows.size() && rows[list_->row] == text;
    return same ? list_->row : static_cast<int>(rows.indexOf(text));
}

// A row out of range clears the text and the remembered row.
void ComboBox::setRow(int row) {
    const bool exists = row >= 0 && row < list_->rows.size();
    list_->row = exists ? row : -1;
    setText(exists ? fromQt(list_->rows[row]) : "");
}

bool ComboBox::listOpen() const { return list_->popup; }

void ComboBox::focusLost() {
    list_->close();
    TextField::focusLost();
}

void ComboBox::frameChanged() {
    // The right inset is the arrow zone instead of insets.r, so the native line doesn't cover the
    // arrow.
    impl().nativeInsets = {insets.l, insets.t, kArrowZone, insets.b};
    impl().place();
}

void ComboBox::draw(Painter& painter, Rect dirty) {
    TextField::draw(painter, dirty);
    const double bottom = bounds().h - insets.b;
    look::drawChevron(painter, {bounds().w - insets.r - 12, std::round((insets.t + bottom) / 2)}, look::Direction::Down,
                      enabled() ? look::kGlyph : look::kDisabledText);
}

bool ComboBox::mouse(const MouseEvent& event) {
    // If the text can't be edited, a press anywhere in the field opens the list.
    const bool onArrow = fromWindow(event.window).x > bounds().w - kArrowZone || !state().editable;
    if (event.kind != MouseEvent::Down || event.button != 0 || !onArrow) return false;
    list_->open();
    return true;
}

bool ComboBox::key(const KeyEvent& event) {
    // Option and caps lock are allowed along with the key; with any other modifier the key isn't
    // handled here.
    if (event.kind != KeyEvent::Down || event.code != kDownKey || event.mods & ~(Option | CapsLock)) return false;
    list_->open();
    return true;
}

}  // namespace platform
