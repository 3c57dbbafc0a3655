// A rectangular part of a window that draws itself and takes input. Main thread only.
//
// Derive a class and override the virtual functions below. While one of them runs, the view and its window aren't
// deleted: so the command of a button may close the button's own window.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/events.h"
#include "platform/geometry.h"
#include "platform/object.h"

namespace platform {

class Cursor;
class Painter;
class Window;
struct DragInfo;

class View : public Object {
public:
    explicit View(Rect frame = {});

    int64_t tag = 0;  // a number by which the owner and tests can find the view

    View* parent() const;
    Window* window() const;
    std::vector<View*> children() const;           // from bottom to top
    void insert(Ref<View> child, int index = -1);  // -1 puts it on top; a view that is already a child only moves
    void remove();                                 // removes the view from its parent

    // setFrame calls frameChanged() before it returns, also for hidden views and outside of windows, but only if the
    // frame has changed. frame() returns exactly what was set.
    Rect frame() const;
    void setFrame(Rect frame);
    Rect bounds() const;
    Rect visibleRect() const;
    void tellFrameChanged();  // calls frameChanged() although the frame is the same, after a change of scale

    enum Stretch { None = 0, Width = 1, Height = 2, KeepRight = 4 };
    unsigned stretch = None;  // how the frame follows the parent's size

    bool hidden() const;
    void setHidden(bool hidden);
    bool shown() const;  // true if the window is visible, and neither the view nor one of its parents is hidden
    virtual bool enabled() const;
    virtual void setEnabled(bool enabled);
    bool opaque() const;
    void setOpaque(bool opaque);  // set it if draw() always fills the whole view

    void update();  // repaints the view soon
    void update(Rect area);
    void displayNow();  // repaints before it returns, also if called from mouse()

    Point toWindow(Point p) const;
    Point fromWindow(Point p) const;
    Point toScreen(Point p) const;
    Point fromScreen(Point p) const;
    Rect alignToPixels(Rect r) const;

    void setToolTip(std::string text);
    void setCursor(const Cursor* cursor);  // null for the cursor of the parent
    void acceptDrops(std::vector<std::string> formats);

    View* nextKeyView = nullptr;  // gets the focus after Tab; null for the next view in tree order

    struct Impl;
    Impl& impl() const { return *impl_; }

protected:
    ~View() override;

    // The painter has its origin at the view's top left, and draws only inside the view. `dirty` contains all areas
    // that have to be repainted.
    virtual void draw(Painter& painter, Rect dirty);
    virtual void frameChanged() {}
    virtual void shownChanged(bool) {}  // also called when a parent or the window is shown or hidden

    virtual bool mouse(const MouseEvent&) { return false; }
    virtual bool key(const KeyEvent&) { return false; }
    virtual bool keyEquivalent(const KeyEvent&) { return false; }
    virtual void captureLost() {}

    virtual bool acceptsFocus() const { return false; }
    virtual void focusGained() {}
    virtual bool mayLoseFocus() { return true; }
    virtual void focusLost() {}

    // While something is dragged over the view, these are called in this order: dragEntered, dragMoved (again and
    // again, even if the pointer rests), dragLeft or drop, dragEnded.
    virtual int dragEntered(const DragInfo&) { return 0; }  // returns 1 to accept the drop as a copy, 0 to refuse it
    virtual int dragMoved(const DragInfo&) { return 0; }
    virtual void dragLeft() {}
    virtual bool drop(const DragInfo&) { return false; }
    virtual void dragEnded() {}

private:
    std::unique_ptr<Impl> impl_;
};

// True if the view should look focused: its window has the keyboard, and the focus didn't come by a mouse click.
bool showsFocus(const View& view);

// Shows a part of a larger view, with scroll bars beside it.
class ScrollView : public View {
public:
    explicit ScrollView(Rect frame = {});

    void setDocument(Ref<View> document);  // a document smaller than the visible area is stretched
    View* document() const;
    void setScrollers(bool horizontal, bool vertical, bool autoHide);
    bool scrollerShown(bool vertical) const;
    static double scrollerWidth();

    Size visibleSize() const;
    Point origin() const;  // the point of the document at the top left of the visible area
    void scrollTo(Point origin);

    bool enabled() const override;  // the same as for the document
    void setEnabled(bool enabled) override;

protected:
    ~ScrollView() override;
    virtual void scrolled() {}  // called after scrolling or a change of the visible size, also by the program
    void frameChanged() override;
    bool mouse(const MouseEvent& event) override;

private:
    struct Scroll;
    std::unique_ptr<Scroll> scroll_;
};

}  // namespace platform
