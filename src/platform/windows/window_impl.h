// A window's native side.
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
    Window* window;  // null once it is gone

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

    // A row above the content: the menu bar. Owned by the window from now on.
    void setBar(QWidget* widget);
    std::function<bool(const KeyEvent&)> shortcuts;  // of the menu bar; true: the key was one

    Window& owner;
    WindowWidget* widget;
    const Kind kind;
    unsigned style;
    std::string title;
    Level level = Level::Normal;
    QWidget* bar = nullptr;
    Ref<View> content;
    Weak<View> focus;
    bool focusClicked = false;  // by a press of the mouse
    Weak<Window> parent;
    std::vector<Weak<Window>> children;
    std::optional<int> modalCode;  // what stopModal said
    Size size, minSize;            // of the content
    double scale = 1;
    bool enabled = true, closed = false, exposed = false, blocked = false;
    bool minimised = false, zoomed = false, fullScreen = false;
    bool resizing = false;  // by the user
    QRect placed;           // the widget, after the last step
    // Where the widget is to appear. Until it has, window managers also tell of places on the way there, and a frame
    // worked out from one of those would stay there.
    std::optional<QRect> appearing;
    Timer resizeOver;

    static Window* of(const QWidget* widget);  // the window of ours that it lies in, or null
    static Window* of(const QObject* nativeWindow);
    static const std::vector<Window*>& all();

    Point contentOrigin() const;      // in the widget
    QRect onScreen() const;           // the widget, where Qt believes it to be
    void moveTo(const QRect& inner);  // as onScreen has it
    void settle();                    // once it has appeared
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
    void standAbove(Window* below);  // null: of its own

    // The callbacks, for the platform's own sources.
    bool key(const KeyEvent& event) { return Ref<Window>(&owner)->key(event); }
    bool keyEquivalent(const KeyEvent& event) { return Ref<Window>(&owner)->keyEquivalent(event); }
    void escape() { Ref<Window>(&owner)->escape(); }
    void closeAsked();
    void setKey(bool on);
};

bool isWayland();  // windows don't know where they are, nor may they see the screen

Window* keyWindow();
Weak<Window>& awaitedKeyWindow();                // asked for the keys; the desktop may take its time
void setKeyWindow(const QObject* nativeWindow);  // where Qt's focus went

// The screen space starts at the top left of the first screen, Qt's own somewhere else.
QPointF toQtScreen(Point p);
Point fromQtScreen(QPointF p);

}  // namespace platform
