// Windows and screens. Screen coordinates start at the top left of the first screen. Main thread only.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/events.h"
#include "platform/geometry.h"
#include "platform/image.h"
#include "platform/object.h"

namespace platform {

class Menu;
class View;

struct Screen {
    int id = 0;
    Rect frame, visible;  // `visible` excludes panels and docks of the desktop
    double scale = 1;
    bool mirror = false;
};
std::vector<Screen> screens();
Screen mainScreen();                     // the screen of the window that has the keyboard
Image captureScreen(int id, Rect area);  // `area` is in points of that screen

class Window : public Object {
public:
    enum Style : unsigned {
        Plain = 0,
        Titled = 1,
        Closable = 2,
        Minimisable = 4,
        Resizable = 8,  // can also be maximised
        NoZoom = 16     // a resizable window can't be maximised
    };
    enum class Kind {
        Window,
        Panel,  // above our other windows; stays visible while another program is active
        Tip,    // above all windows; never gets input or the focus
    };
    enum class Level { Normal, Floating, Modal, PopUp };

    Window(Rect content, unsigned style, Kind kind = Kind::Window);  // hidden until show()

    void setContent(Ref<View> content);
    View* content() const;
    void setMenuBar(Ref<Menu> menu);
    void setTitle(std::string title);
    std::string title() const;
    void setModified(bool modified);

    // The frame includes the title bar. If setFrame changes the size, it calls the content's frameChanged() and then
    // resized() before it returns.
    Rect frame() const;
    void setFrame(Rect outer);
    Rect contentFor(Rect outer) const;
    void setMinSize(Size size);

    unsigned style() const;
    void setStyle(unsigned style);
    Level level() const;
    // Set Modal before the window is first shown, otherwise a modal run has to hide it for a moment.
    void setLevel(Level level);
    void setEnabled(bool enabled);
    bool enabled() const;

    void show(bool activate = true);
    void orderOut();
    void toFront();
    void close();  // also removes the children and the content

    // A child stays above its parent, moves with it, and still takes input while the parent is modal.
    void addChild(Window& child);
    void removeChild(Window& child);
    std::vector<Window*> children() const;

    bool isVisible() const;
    bool isKey() const;
    bool isMain() const;
    bool isMinimised() const;
    bool isZoomed() const;
    bool isFullScreen() const;
    void minimise(bool on);
    void zoom();
    void setFullScreen(bool on);
    double scale() const;
    int screenId() const;

    // The view that has the focus gets the keys. setFocus returns false if the old view refuses to lose it. Otherwise
    // it ends an edit in the old view, which may run commands, and then gives the focus to the new view. null can't be
    // refused. An edit goes on if the window loses the keyboard, or if a menu or an alert opens.
    View* focus() const;
    bool setFocus(View* view);
    void moveFocus(bool forward);

    void setBackground(Colour colour);
    void setTransparent(bool transparent);

    Signal<> willClose, willMinimise, lostKey;
    Signal<> resizeStarted, resizeEnded;  // by the user; resizeEnded comes 200 ms after the last step
    Signal<double, double> scaleChanged;  // the old and the new scale

    struct Impl;
    Impl& impl() const { return *impl_; }

protected:
    ~Window() override;

    virtual bool shouldClose() { return true; }  // called when the user closes the window; false keeps it open
    virtual void becameKey() {}
    virtual void resignedKey() {}  // called before becameKey() of the other window
    virtual void restored() {}
    virtual bool shouldZoom() { return true; }  // called by zoom(), but not for the button in the title bar
    // Called at each step while the user resizes the window; returns the frame to use.
    virtual Rect willResize(Rect /*from*/, Rect to) { return to; }
    virtual void resized() {}
    virtual void exposedChanged(bool) {}

    virtual bool key(const KeyEvent&) { return false; }
    virtual bool keyEquivalent(const KeyEvent&) { return false; }
    virtual void escape() {}

private:
    std::unique_ptr<Impl> impl_;
};

}  // namespace platform
