// A view's native side: one Qt widget, for the sources that build controls.
//
// A control that draws itself needs nothing from here. One that lets Qt do the work puts Qt's widget into itself:
//
//   TextField::TextField(Rect frame) : Control(frame) {
//       impl().embed(new QLineEdit);
//   }
//
// The widget fills the view but `nativeInsets`. Mouse events go to the view's own mouse() first, then to the widget;
// it has the keyboard while the view has the focus, and gets the keys that the view's key() leaves. Qt itself never
// moves the focus. What the widget ignores goes on to the view's parents.
#pragma once

#include <QWidget>
#include <functional>

#include "platform/view.h"

class QAbstractScrollArea;

namespace platform {

class ViewWidget : public QWidget {
public:
    explicit ViewWidget(View& owner) : view(&owner) {}
    View* view;  // null once it is gone: Qt may need the widget a little longer

protected:
    void paintEvent(QPaintEvent* event) override;
};

struct View::Impl {
    explicit Impl(View& view) : owner(view), widget(new ViewWidget(view)) { ++alive; }
    ~Impl() { --alive; }
    static inline int alive = 0;  // in the whole program; tests look for leaks

    void embed(QWidget* widget);  // owned from now on; before the view is shown
    Insets nativeInsets;          // call place() after a change

    // For controls.
    std::function<std::string()> text;                    // what a test reads off the view
    std::function<bool(const KeyEvent&)> unusedKey;       // Return and Escape that nobody took: true presses the button
    std::function<void(const View& child)> childResized;  // after the child's frameChanged
    QAbstractScrollArea* scrollArea = nullptr;            // the embedded widget scrolls itself, also as a document

    View& owner;
    ViewWidget* widget;
    QWidget* native = nullptr;

    View* parent = nullptr;
    Window* window = nullptr;  // of a content view alone
    std::vector<Ref<View>> children;

    Rect frame;
    Point scroll;  // the children's origin in this view
    Point shift;   // of the view's origin in its widget, which covers the frame outwards to whole points
    bool hidden = false, shown = false, opaque = false;
    std::vector<std::string> dropFormats;

    bool isOrHolds(const View* view) const;
    void place();                  // puts the widgets where the frame says
    void setScroll(Point origin);  // moves the children, without a frameChanged
    void tellShown(bool parentShown);

    // The callbacks, for the platform's own sources. The view lives on while they run.
    void draw(Painter& painter, Rect dirty) { owner.draw(painter, dirty); }
    bool mouse(const MouseEvent& event) { return Ref<View>(&owner)->mouse(event); }
    bool key(const KeyEvent& event) { return Ref<View>(&owner)->key(event); }
    bool keyEquivalent(const KeyEvent& event) { return Ref<View>(&owner)->keyEquivalent(event); }
    void captureLost() { Ref<View>(&owner)->captureLost(); }
    bool acceptsFocus() { return Ref<View>(&owner)->acceptsFocus(); }
    void focusGained() { Ref<View>(&owner)->focusGained(); }
    bool mayLoseFocus() { return Ref<View>(&owner)->mayLoseFocus(); }
    void focusLost() { Ref<View>(&owner)->focusLost(); }
    int dragEntered(const DragInfo& drag) { return Ref<View>(&owner)->dragEntered(drag); }
    int dragMoved(const DragInfo& drag) { return Ref<View>(&owner)->dragMoved(drag); }
    void dragLeft() { Ref<View>(&owner)->dragLeft(); }
    bool drop(const DragInfo& drag) { return Ref<View>(&owner)->drop(drag); }
    void dragEnded() { Ref<View>(&owner)->dragEnded(); }
};

View* viewOf(const QWidget* widget);           // the view that the widget is, or belongs to; null: none
View* viewAt(View& view, Point p);             // the topmost one that is shown there
QString toolTipText(const std::string& text);  // where Qt would take it for HTML

}  // namespace platform
