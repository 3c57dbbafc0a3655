// A rectangle of a window that draws itself and takes input. Main thread only.
//
// Derive and override the callbacks. While one runs, the view and its window stay alive, whatever the handler does: a
// command may destroy the window of its own button.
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

    int64_t tag = 0;  // the owner's name for this view; tests find it by it

    View* parent() const;
    Window* window() const;
    std::vector<View*> children() const;           // the first lies at the bottom
    void insert(Ref<View> child, int index = -1);  // -1: on top; an own child only moves
    void remove();                                 // from its parent

    // A handler of frameChanged runs before setFrame returns, also while hidden or outside a window, but not when
    // nothing changed. The frame is given back exactly as it was set.
    Rect frame() const;
    void setFrame(Rect frame);
    Rect bounds() const;
    Rect visibleRect() const;
    void tellFrameChanged();  // by hand, after a change of scale

    enum Stretch { None = 0, Width = 1, Height = 2, KeepRight = 4 };
    unsigned stretch = None;  // how the frame follows the parent's size

    bool hidden() const;
    void setHidden(bool hidden);
    bool shown() const;  // in a visible window, and no ancestor is hidden
    virtual bool enabled() const;
    virtual void setEnabled(bool enabled);
    bool opaque() const;
    void setOpaque(bool opaque);  // draws every point of its bounds

    void update();  // has it painted soon
    void update(Rect area);
    void displayNow();  // painted before it returns, also within a mouse callback

    Point toWindow(Point p) const;
    Point fromWindow(Point p) const;
    Point toScreen(Point p) const;
    Point fromScreen(Point p) const;
    Rect alignToPixels(Rect r) const;

    void setToolTip(std::string text);
    void setCursor(const Cursor* cursor);  // null: the parent's
    void acceptDrops(std::vector<std::string> formats);

    View* nextKeyView = nullptr;  // where Tab goes; null: in tree order

    struct Impl;
    Impl& impl() const { return *impl_; }

protected:
    ~View() override;

    // The origin is the view's top left, the clip its bounds. One call a pass, with all dirty areas joined.
    virtual void draw(Painter& painter, Rect dirty);
    virtual void frameChanged() {}
    virtual void shownChanged(bool) {}  // also when an ancestor's state did it

    virtual bool mouse(const MouseEvent&) { return false; }
    virtual bool key(const KeyEvent&) { return false; }
    virtual bool keyEquivalent(const KeyEvent&) { return false; }
    virtual void captureLost() {}

    virtual bool acceptsFocus() const { return false; }
    virtual void focusGained() {}
    virtual bool mayLoseFocus() { return true; }
    virtual void focusLost() {}

    // Entered, moved ..., then either left or drop, last ended. Moved repeats while the pointer rests.
    virtual int dragEntered(const DragInfo&) { return 0; }  // 0 refuses, 1 copies
    virtual int dragMoved(const DragInfo&) { return 0; }
    virtual void dragLeft() {}
    virtual bool drop(const DragInfo&) { return false; }
    virtual void dragEnded() {}

private:
    std::unique_ptr<Impl> impl_;
};

// Whether the focus is to be seen on the view: the window has the keys, and no click has brought the focus here.
bool showsFocus(const View& view);

// Shows a part of a larger view. Its scrollers take room, always the same.
class ScrollView : public View {
public:
    explicit ScrollView(Rect frame = {});

    void setDocument(Ref<View> document);  // never smaller than what is visible
    View* document() const;
    void setScrollers(bool horizontal, bool vertical, bool autoHide);
    bool scrollerShown(bool vertical) const;
    static double scrollerWidth();

    Size visibleSize() const;
    Point origin() const;  // the document's point at the top left
    void scrollTo(Point origin);

    bool enabled() const override;  // as the document is
    void setEnabled(bool enabled) override;

protected:
    ~ScrollView() override;
    virtual void scrolled() {}  // after every move and every change of the visible size, the program's own, too
    void frameChanged() override;
    bool mouse(const MouseEvent& event) override;

private:
    struct Scroll;
    std::unique_ptr<Scroll> scroll_;
};

}  // namespace platform
