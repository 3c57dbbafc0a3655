/*
 * Wraps Qt's editor for date and time, with its pop-up calendar, in a control whose value is in
 * Unix seconds. The control embeds the widget in its view; font and enabled state go to the base
 * class first and then to the widget. A change in the widget reaches changed() through a signal,
 * which setValue() blocks, so a value set by the program isn't reported. The calendar paints its
 * frame and its days itself, in the colours of the look.
 */
#include <QCalendarWidget>
#include <QDateTimeEdit>
#include <QKeyEvent>
#include <QLayout>
#include <QLineEdit>
#include <QPainter>
#include <QSignalBlocker>
#include <QTextCharFormat>
#include <QToolButton>
#include <QWheelEvent>

#include "platform/controls.h"
#include "platform/look.h"
#include "platform/raster/image_impl.h"
#include "platform/widgets/editing.h"
#include "platform/widgets/look_style.h"
#include "platform/window.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"

namespace platform {

namespace {

QIcon chevron(look::Direction direction) {
    return iconOf(look::icon([=](Painter& painter) { look::drawChevron(painter, {8, 8}, direction, look::kGlyph); }));
}

class Calendar : public QCalendarWidget {
public:
    Calendar() {
        setVerticalHeaderFormat(NoVerticalHeader);
        QTextCharFormat quiet;
        quiet.setForeground(toQt(look::kQuietText));
        quiet.setBackground(toQt(look::kControl));
        setHeaderTextFormat(quiet);
        // Empty formats remove Qt's red from Saturday and Sunday, whose names in the header would
        // otherwise keep it.
        for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday}) setWeekdayTextFormat(day, {});
        layout()->setContentsMargins(kAround, kAround, kAround, kAround);

        // QCalendarWidget has no accessors for its navigation bar and buttons, so they are found
        // by the object names that Qt gives them. The lines below depend on these names.
        auto* const bar = findChild<QWidget*>("qt_calendar_navigationbar");
        bar->setBackgroundRole(QPalette::Base);
        for (auto* button : bar->findChildren<QToolButton*>()) {
            button->setPalette(palette());  // Qt gives the buttons the text colour of selections
            button->setCursor(Qt::ArrowCursor);
        }
        findChild<QToolButton*>("qt_calendar_prevmonth")->setIcon(chevron(look::Direction::Left));
        findChild<QToolButton*>("qt_calendar_nextmonth")->setIcon(chevron(look::Direction::Right));
    }

    QSize minimumSizeHint() const override {  // Qt doesn't add the margins
        return QCalendarWidget::minimumSizeHint() + QSize(2 * kAround, 2 * kAround);
    }
    QSize sizeHint() const override { return minimumSizeHint(); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter native(this);
        OurPainter painter(&native);
        const Rect all = fromQt(QRectF(rect()));
        painter.fill(all, Brush::solid(look::kControl));
        look::drawOutline(painter, all, look::kOutline, 1, 0);
    }

    // Draws the day from scratch instead of calling Qt's version. The selected day takes
    // precedence over today: it gets the filled mark and no outline.
    void paintCell(QPainter* native, const QRect& area, QDate date) const override {
        const Rect cell = fromQt(QRectF(area));
        const bool chosen = date == selectedDate(), inMonth = date.month() == monthShown();
        OurPainter painter(native);
        painter.fill(cell, Brush::solid(look::kControl));
        // The mark is 2 smaller at the left and right and 1 at the top and bottom, which leaves a
        // gap between the marks of adjacent days.
        const Rect mark{cell.x + 2, cell.y + 1, cell.w - 4, cell.h - 2};
        if (chosen) {
            painter.fill(look::rounded(mark), true, Brush::solid(look::kAccent));
        } else if (date == QDate::currentDate()) {
            look::drawOutline(painter, mark, look::kAccentLight);
        }
        look::drawText(painter, std::to_string(date.day()), cell, {},
                       chosen    ? look::kControl
                       : inMonth ? look::kText
                                 : look::kDisabledText,
                       TextBox::Centre);
    }

private:
    static constexpr int kAround = 8;
};

class DateWidget : public QDateTimeEdit {
public:
    DateWidget() {
        setCalendarPopup(true);
        setDisplayFormat("dd.MM.yyyy HH:mm");
        setDateTime(QDateTime::currentDateTime());
        QPalette clear = lineEdit()->palette();
        clear.setColor(QPalette::Base, Qt::transparent);  // the background is drawn by the frame around it
        lineEdit()->setPalette(clear);
    }

protected:
    // Tab moves from the day to the month and so on, and then out of the field. Qt would start again at the first part.
    bool focusNextPrevChild(bool next) override {
        // The format has five sections, so Tab leaves the field from index 4, the minutes, and
        // Shift+Tab from index 0, the day.
        const bool isLast = currentSectionIndex() == (next ? sectionCount() - 1 : 0);
        return !isLast && QDateTimeEdit::focusNextPrevChild(next);
    }
    void keyPressEvent(QKeyEvent* event) override {
        // QWidget::event() calls focusNextPrevChild() for Tab first, and the key comes here if
        // that returned false. Ignoring it hands it on to the parent.
        if (event->key() == Qt::Key_Tab || event->key() == Qt::Key_Backtab) return event->ignore();
        QDateTimeEdit::keyPressEvent(event);
    }
    void mousePressEvent(QMouseEvent* event) override {
        // The calendar is created only when it is needed, since this is slow.
        if (!std::exchange(hasCalendar_, true)) setCalendarWidget(new Calendar);
        QDateTimeEdit::mousePressEvent(event);
    }
    // Changes the date only if the field has the focus. Otherwise, scrolling a dialog would change it, too.
    void wheelEvent(QWheelEvent* event) override {
        if (hasFocus()) {
            QDateTimeEdit::wheelEvent(event);
        } else {
            event->ignore();
        }
    }

private:
    bool hasCalendar_ = false;
};

}  // namespace

struct DateField::State {
    // State doesn't delete the widget; the constructor of the field hands it to embed().
    DateWidget* const widget = new DateWidget;
};

DateField::DateField(Rect frame) : Control(frame), state_(std::make_unique<State>()) {
    DateWidget* const widget = state_->widget;
    impl().embed(widget);
    impl().text = [widget] { return fromQt(widget->text()); };
    // The temporary Ref lasts until changed() returns, so the field isn't destroyed halfway if a
    // handler gives up the last other reference.
    QObject::connect(widget, &QDateTimeEdit::dateTimeChanged, [this] { Ref<DateField>(this)->changed(); });
}

// The connected function holds a bare pointer to the field, so the connection has to end before
// the field does.
DateField::~DateField() { state_->widget->disconnect(); }

int64_t DateField::value() const { return state_->widget->dateTime().toSecsSinceEpoch(); }
void DateField::setValue(int64_t unixSeconds) {
    const QSignalBlocker quiet(state_->widget);
    state_->widget->setDateTime(QDateTime::fromSecsSinceEpoch(unixSeconds));
}

void DateField::setFont(const Font& font) {
    Control::setFont(font);
    state_->widget->setFont(editing::widgetFont(font));
}

void DateField::setEnabled(bool enabled) {
    Control::setEnabled(enabled);
    state_->widget->setEnabled(enabled);
}

Size DateField::naturalSize() const { return {static_cast<double>(state_->widget->sizeHint().width()), look::kHeight}; }

bool DateField::acceptsFocus() const { return enabled(); }

}  // namespace platform
