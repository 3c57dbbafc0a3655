// The Qt side of a window. In these files, the key window is the one that has the keyboard.
#pragma once

#include <QWidget>
#include <functional>
#include <optional>

#include "platform/loop.h"
#include "platform/window.h"

namespace platform {

class WindowWidget : public QWidget {
public:
    WindowWidget(Window& owner, Qt::WindowFlags flags) : QWidget(nullptr, flags), window(&owner) {}
    using QWidget::create;
    Window* window;  // null after the window was deleted

protected:
    void resizeEvent(QResizeEvent* event) override;
    void moveEvent(QMoveEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void changeEvent(QEvent* event) override;
    bool event(QEvent* event) override;
};

struct Window::Impl {
    Impl(Window& window, unsigned style, Kind kind);

    // Sets the menu bar, a row above the content. The window takes ownership.
    void setBar(QWidget* widget);
    std::function<bool(const KeyEvent&)> shortcuts;  // runs the menu bar's shortcut for the key; false if there is none

    Window& owner;
    WindowWidget* widget;
    const Kind kind;
    unsigned style;
    std::string title;
    Level level = Level::Normal;
    QWidget* bar = nullptr;
    Ref<View> content;
    Weak<View> focus;
    bool focusClicked = false;  // true if the focus came by a mouse click
    Weak<Window> parent;
    std::vector<Weak<Window>> children;
    std::optional<int> modalCode;  // the code that was passed to stopModal
    Size size, minSize;            // of the content
    double scale = 1;
    bool enabled = true, closed = false, exposed = false, blocked = false;
    bool minimised = false, zoomed = false, fullScreen = false;
    bool resizing = false;  // true while the user resizes the window
    QRect placed;           // the place of the widget after the last step of resizing
    // The place where the window has to appear; empty after it has appeared. Until then, window managers also report
    // temporary places, and a frame that was computed from one of them would be wrong.
    std::optional<QRect> appearing;
    Timer resizeOver;

    static Window* of(const QWidget* widget);  // our window that contains the widget, or null
    static Window* of(const QObject* nativeWindow);
    static const std::vector<Window*>& all();

    Point contentOrigin() const;      // its top left in the widget
    QRect onScreen() const;           // the place of the widget, in Qt's screen coordinates
    void moveTo(const QRect& inner);  // in the same coordinates as onScreen
    void settle();                    // called when the window has appeared; puts it in its place
    Point contentOnScreen() const;
    Qt::WindowFlags flags() const;
    QMargins margins() const;  // the title bar and borders
    Rect outerFrame(const QRect& inner) const;
    bool isDraggedByDesktop(Rect outer) const;
    void applyFlags();
    void applySizeLimits();
    void layOut();
    void resizedByUser();
    void stateChanged();
    void setExposed(bool on);
    void checkScale();
    void activate();
    void standAbove(Window* below);  // keeps the window above `below`; null ends this

    // These call the window's virtual functions, for other files of platform/. The window isn't deleted while they run.
    bool key(const KeyEvent& event) { return Ref<Window>(&owner)->key(event); }
    bool keyEquivalent(const KeyEvent& event) { return Ref<Window>(&owner)->keyEquivalent(event); }
    void escape() { Ref<Window>(&owner)->escape(); }
    void closeAsked();
    void setKey(bool on);
};

bool isWayland();  // Wayland doesn't tell programs where their windows are, and doesn't let them read the screen

Window* keyWindow();
// The last window for which we have requested the keyboard; the desktop may take its time.
Weak<Window>& awaitedKeyWindow();
void setKeyWindow(const QObject* nativeWindow);  // called when Qt's focus has moved to another window

// Our screen coordinates start at the top left of the first screen. Qt's may start elsewhere.
QPointF toQtScreen(Point p);
Point fromQtScreen(QPointF p);

}  // namespace platform
