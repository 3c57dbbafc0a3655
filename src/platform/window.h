// Windows and screens. The screen space starts at the top left of the first screen. Main thread only.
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
    Rect frame, visible;  // visible: without panels and docks
    double scale = 1;
    bool mirror = false;
};
std::vector<Screen> screens();
Screen mainScreen();                     // the key window's
Image captureScreen(int id, Rect area);  // area in points of that screen

class Window : public Object {
public:
    enum Style : unsigned {
        Plain = 0,
        Titled = 1,
        Closable = 2,
        Minimisable = 4,
        Resizable = 8,  // and can fill the screen ...
        NoZoom = 16     // ... unless this says otherwise
    };
    enum class Kind {
        Window,
        Panel,  // stands above our windows only, and stays when the program loses activation
        Tip,    // above everything, transparent, without input and focus
    };
    enum class Level { Normal, Floating, Modal, PopUp };

    Window(Rect content, unsigned style, Kind kind = Kind::Window);  // hidden until show()

    void setContent(Ref<View> content);
    View* content() const;
    void setMenuBar(Ref<Menu> menu);
    void setTitle(std::string title);
    std::string title() const;
    void setModified(bool modified);

    // The frame includes the title bar. A change runs the content's frameChanged, then resized, before it returns.
    Rect frame() const;
    void setFrame(Rect outer);
    Rect contentFor(Rect outer) const;
    void setMinSize(Size size);

    unsigned style() const;
    void setStyle(unsigned style);
    Level level() const;
    void setLevel(Level level);  // Modal before the first show, else a modal run hides it and shows it again
    void setEnabled(bool enabled);
    bool enabled() const;

    void show(bool activate = true);
    void orderOut();
    void toFront();
    void close();  // detaches the children, lets the content go

    // A child stays above its parent, moves with it, and takes input while the parent is modal.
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

    // The old view may refuse; then its edit ends, its commands run, and the new one gets the focus, all before it
    // returns. null always works and commits the edit. Losing key state, a menu or a message box ends no edit.
    View* focus() const;
    bool setFocus(View* view);
    void moveFocus(bool forward);

    void setBackground(Colour colour);
    void setTransparent(bool transparent);

    Signal<> willClose, willMinimise, lostKey;
    Signal<> resizeStarted, resizeEnded;  // by the user; ended 200 ms after the last step
    Signal<double, double> scaleChanged;  // old, new

    struct Impl;
    Impl& impl() const { return *impl_; }

protected:
    ~Window() override;

    virtual bool shouldClose() { return true; }  // the close box; false keeps it open
    virtual void becameKey() {}
    virtual void resignedKey() {}  // comes before the other window's becameKey
    virtual void restored() {}
    virtual bool shouldZoom() { return true; }  // asked by zoom(); the title bar's button asks nobody
    virtual Rect willResize(Rect /*from*/, Rect to) { return to; }  // each step of the user's: it takes the answer
    virtual void resized() {}
    virtual void exposedChanged(bool) {}

    virtual bool key(const KeyEvent&) { return false; }
    virtual bool keyEquivalent(const KeyEvent&) { return false; }
    virtual void escape() {}

private:
    std::unique_ptr<Impl> impl_;
};

}  // namespace platform
