// The Qt side of a view: every view has a Qt widget. For the source files of controls.
//
// A control that draws itself needs nothing from here. A control that lets Qt do the work puts another Qt widget
// inside:
//
//   TextField::TextField(Rect frame) : Control(frame) {
//       impl().embed(new QLineEdit);
//   }
//
// The embedded widget fills the view, except for `nativeInsets`. Mouse events go to the view's own mouse() first, then
// to the widget, then to the view's parents, until one of them handles the event. Keys go the same way, if the view has
// the focus. Qt never moves the focus by itself.
#pragma once

#include <QWidget>
#include <functional>

#include "platform/view.h"

class QAbstractScrollArea;

namespace platform {

class ViewWidget : public QWidget {
public:
    explicit ViewWidget(View& owner) : view(&owner) {}
    View* view;  // null after the view was deleted; Qt may need the widget a little longer

protected:
    void paintEvent(QPaintEvent* event) override;
};

struct View::Impl {
    explicit Impl(View& view) : owner(view), widget(new ViewWidget(view)) { ++alive; }
    ~Impl() { --alive; }
    static inline int alive = 0;  // the number of views in the whole program; tests use it to find leaks

    void embed(QWidget* widget);  // takes ownership; call it before the view is shown
    Insets nativeInsets;          // call place() after a change

    // For controls.
    std::function<std::string()> text;  // returns the text of the view, for tests
    // Gets Return and Escape if nothing else has handled them; returns true if the view has.
    std::function<bool(const KeyEvent&)> unusedKey;
    std::function<void(const View& child)> childResized;  // called after the child's frameChanged
    // Set if the embedded widget scrolls its own content; a ScrollView then uses its scroll bars.
    QAbstractScrollArea* scrollArea = nullptr;

    View& owner;
    ViewWidget* widget;
    QWidget* native = nullptr;

    View* parent = nullptr;
    Window* window = nullptr;  // only set for the content of a window
    std::vector<Ref<View>> children;

    Rect frame;
    Point scroll;  // how far the children are moved to the left and up
    Point shift;   // Qt widgets lie on whole points, so a widget can begin a little before its view: by this distance
    bool hidden = false, shown = false, opaque = false;
    std::vector<std::string> dropFormats;

    bool isOrHolds(const View* view) const;
    void place();                  // moves the widgets to the view's frame
    void setScroll(Point origin);  // moves the children without calling frameChanged
    void tellShown(bool parentShown);

    // These call the view's virtual functions, for other files of platform/. The view isn't deleted while they run.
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

View* viewOf(const QWidget* widget);           // the view that contains the widget; null if there is none
View* viewAt(View& view, Point p);             // the topmost visible view at `p`; null if there is none
QString toolTipText(const std::string& text);  // escapes text that Qt would show as HTML

}  // namespace platform
