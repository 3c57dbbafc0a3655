/*
 * Puts a Qt date and time editor inside a control. DateField keeps no value of its own: reads,
 * font and enabled state go to the widget, and the user's edits come back through dateTimeChanged
 * to changed().
 */
#include <QCalendarWidget>
#include <QDateTimeEdit>
#include <QLineEdit>
#include <QSignalBlocker>
#include <QWheelEvent>

#include "platform/controls.h"
#include "platform/src/editing.h"
#include "platform/src/look.h"
#include "platform/src/qt_types.h"
#include "platform/src/view_impl.h"
#include "platform/window.h"

namespace platform {

namespace {

class DateWidget : public QDateTimeEdit {
public:
    DateWidget() {
        setCalendarPopup(true);
        setDisplayFormat("dd.MM.yyyy HH:mm");
        setDateTime(QDateTime::currentDateTime());
        QPalette clear = lineEdit()->palette();
        clear.setColor(QPalette::Base, Qt::transparent);  // the frame around it has the colour of the state
        lineEdit()->setPalette(clear);
    }

protected:
    void wheelEvent(QWheelEvent* event) override {  // else a dialog that scrolls under the pointer changes dates
        if (hasFocus()) {
            QDateTimeEdit::wheelEvent(event);
        } else {
            // An ignored event goes on to the parent widget, which can then scroll.
            event->ignore();
        }
    }
};

}  // namespace

struct DateField::State {
    DateWidget* const widget = new DateWidget;
};

DateField::DateField(Rect frame) : Control(frame), state_(std::make_unique<State>()) {
    DateWidget* const widget = state_->widget;
    impl().embed(widget);
    impl().text = [widget] { return fromQt(widget->text()); };
    // The connection has no context object that would end it, and the lambda holds this, so the
    // destructor has to cut it.
    QObject::connect(widget, &QDateTimeEdit::dateTimeChanged, [this] { Ref<DateField>(this)->changed(); });
}

DateField::~DateField() { state_->widget->disconnect(); }

// Whole seconds since 1970 in UTC, although the field shows local time and stops at minutes.
int64_t DateField::value() const { return state_->widget->dateTime().toSecsSinceEpoch(); }
void DateField::setValue(int64_t unixSeconds) {
    // Without this, a value set by the program would reach changed() like an edit by the user.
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
