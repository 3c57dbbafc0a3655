#include "platform/window.h"

#include <QCloseEvent>
#include <QEvent>
#include <QGuiApplication>
#include <QPalette>
#include <QResizeEvent>
#include <QScreen>
#include <QWindow>
#include <algorithm>
#include <cmath>

#include <qpa/qplatformnativeinterface.h>

#include "platform/windows/app_impl.h"
#include "platform/windows/input.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"
#include "platform/windows/window_impl.h"

namespace platform {

namespace {

constexpr double kResizeOver = 0.2;  // seconds after the last step

std::vector<Window*> windows;  // in the order in which they last had the keyboard; the latest is at the end
Window* keyed = nullptr;       // the key window: it has the keyboard
Window* lastMain = nullptr;
Weak<Window> awaited;  // the last window that has requested the keyboard
// Gets the keyboard after the key window was closed, even if the desktop first chooses another window.
Weak<Window> heir;
QMargins titledMargins;  // the size of title bars and borders, as known from other windows

QSize roundedSize(Size s) { return {std::max(1, qRound(s.w)), std::max(1, qRound(s.h))}; }

// True if the desktop can show transparent windows. Otherwise, their transparent parts are black.
bool areWindowsBlended() {
    if (QGuiApplication::platformName() != "xcb") return true;
    QPlatformNativeInterface& qt = *QGuiApplication::platformNativeInterface();
    return qt.nativeResourceForScreen("compositingEnabled", QGuiApplication::primaryScreen());
}

// For desktops that can't show transparent windows: gives the window a shape without its transparent parts.
void cutOutTransparentParts(QWidget& widget) {
    QImage seen(widget.size(), QImage::Format_ARGB32_Premultiplied);
    seen.fill(Qt::transparent);
    widget.render(&seen, {}, {}, QWidget::DrawChildren | QWidget::IgnoreMask);  // without the mask of an earlier text
    std::vector<QRect> runs;
    for (int y = 0; y < seen.height(); ++y) {
        for (int x = 0, end = 0; x < seen.width(); x = end + 1) {
            for (end = x; end < seen.width() && qAlpha(seen.pixel(end, y)) > 127; ++end) continue;
            if (end > x) runs.emplace_back(x, y, end - x, 1);
        }
    }
    QRegion shape;
    shape.setRects(runs.data(), static_cast<int>(runs.size()));
    widget.setMask(shape);
}

// The window used last that takes input.
Window* topWindow(const Window* except) {
    const auto found = std::find_if(windows.rbegin(), windows.rend(), [except](const Window* other) {
        return other != except && other->isVisible() && other->enabled() && !other->impl().blocked &&
               other->impl().kind != Window::Kind::Tip;
    });
    return found == windows.rend() ? nullptr : *found;
}

}  // namespace

bool isWayland() { return QGuiApplication::platformName().startsWith("wayland"); }

Window* keyWindow() { return keyed; }
Weak<Window>& awaitedKeyWindow() { return awaited; }

// Events from Qt

void WindowWidget::resizeEvent(QResizeEvent* event) {
    if (!window) return;
    const Ref<Window> held(window);
    if (event->spontaneous()) window->impl().resizedByUser();
    if (window) window->impl().layOut();
    if (window && windowHandle()) window->impl().placed = windowHandle()->geometry();
}

void WindowWidget::moveEvent(QMoveEvent* event) {
    if (!window || !isVisible() || !window->impl().exposed) return;
    QRect& placed = window->impl().placed;
    if (placed.size() == windowHandle()->size()) placed.moveTopLeft(windowHandle()->position());
    const QPoint by = event->pos() - event->oldPos();
    for (Window* child : window->children()) {
        const QWindow* const native = child->impl().widget->windowHandle();
        if (child->isVisible() && !native->parent()) child->impl().moveTo(child->impl().onScreen().translated(by));
    }
}

void WindowWidget::showEvent(QShowEvent* event) {
    if (!window || event->spontaneous() || isWayland()) return;
    const bool fillsScreen = windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen);
    if (!fillsScreen && !window->impl().appearing) window->impl().appearing = geometry();
}

void WindowWidget::closeEvent(QCloseEvent* event) {
    event->ignore();  // we close the window ourselves
    if (window) window->impl().closeAsked();
}

void WindowWidget::changeEvent(QEvent* event) {
    QWidget::changeEvent(event);
    if (window && event->type() == QEvent::WindowStateChange) window->impl().stateChanged();
}

bool WindowWidget::event(QEvent* event) {
    if (window) {
        switch (event->type()) {
            case QEvent::WindowBlocked: window->impl().blocked = true; break;
            case QEvent::WindowUnblocked: window->impl().blocked = false; break;
            case QEvent::ScreenChangeInternal: window->impl().checkScale(); break;
            default: break;
        }
    }
    return QWidget::event(event);
}

void setKeyWindow(const QObject* nativeWindow) {
    const auto* native = static_cast<const QWindow*>(nativeWindow);
    if (native && (native->type() == Qt::Popup || native->type() == Qt::ToolTip))
        return;  // an open menu doesn't change the key window
    Window* now = Window::Impl::of(nativeWindow);
    if (now && !now->enabled()) now = nullptr;
    if (now == keyed) return;

    const Ref<Window> before(keyed), after(now), wanted(now ? std::exchange(heir, {}).get() : nullptr);
    keyed = now;
    if (now) {
        windows.erase(std::find(windows.begin(), windows.end(), now));
        windows.push_back(now);
        if (now->impl().kind == Window::Kind::Window) lastMain = now;
    }
    if (before) before->impl().setKey(false);
    if (after && keyed == after.get()) after->impl().setKey(true);
    if (wanted && wanted != after && wanted == awaited.get() && wanted->isVisible()) wanted->impl().activate();
}

// The Qt side

Window::Impl::Impl(Window& window, unsigned s, Kind k)
    : owner(window), kind(k), style(s), resizeOver([this] {
          resizing = false;
          owner.resizeEnded.Notify();
      }) {
    widget = new WindowWidget(window, flags());
    if (kind == Kind::Tip) widget->setAttribute(Qt::WA_TransparentForMouseEvents);
    windows.insert(windows.begin(), &window);
}

Window* Window::Impl::of(const QWidget* widget) {
    const auto* found = widget ? dynamic_cast<const WindowWidget*>(widget->window()) : nullptr;
    return found ? found->window : nullptr;
}

Window* Window::Impl::of(const QObject* nativeWindow) {
    for (Window* window : windows) {
        if (nativeWindow && window->impl().widget->windowHandle() == nativeWindow) return window;
    }
    return nullptr;
}

const std::vector<Window*>& Window::Impl::all() { return windows; }

Point Window::Impl::contentOrigin() const { return {0, bar ? static_cast<double>(bar->height()) : 0}; }

// Under Wayland, a program can't find out where its windows are. Qt assumes different places for widgets and for native
// windows. Menus and the mouse use those of native windows.
QRect Window::Impl::onScreen() const {
    if (appearing) return *appearing;
    const QWindow* const native = widget->windowHandle();
    return native && isWayland() ? QRect(native->mapToGlobal(QPoint()), widget->size()) : widget->geometry();
}

void Window::Impl::moveTo(const QRect& inner) {
    widget->setGeometry(inner);
    if (appearing) appearing = widget->geometry();
}

void Window::Impl::settle() {
    if (!appearing) return;
    QRect inner = *std::exchange(appearing, std::nullopt);
    if (style & Resizable) inner.setSize(widget->size());  // some window managers choose the size themselves
    widget->setGeometry(inner);
    layOut();
}

Point Window::Impl::contentOnScreen() const {
    const Point origin = contentOrigin();
    return fromQtScreen(QPointF(onScreen().topLeft()) + toQt(origin));
}

Qt::WindowFlags Window::Impl::flags() const {
    // Tips stay on top anyway. But without the hint, Qt makes a second X11 window when the tip is shown, and forgets
    // to let clicks pass through that one.
    if (kind == Kind::Tip)
        return Qt::ToolTip | Qt::WindowStaysOnTopHint | Qt::WindowTransparentForInput | Qt::WindowDoesNotAcceptFocus;
    Qt::WindowFlags flags = Qt::CustomizeWindowHint;
    flags |= kind == Kind::Panel || level == Level::Floating ? Qt::Tool
             : level == Level::Modal                         ? Qt::Dialog
                                                             : Qt::Window;
    if (level == Level::PopUp) flags |= Qt::WindowStaysOnTopHint;
    if (!enabled) flags |= Qt::WindowDoesNotAcceptFocus;
    if (!(style & Titled)) return flags | Qt::FramelessWindowHint;
    flags |= Qt::WindowTitleHint | Qt::WindowSystemMenuHint;
    if (style & Closable) flags |= Qt::WindowCloseButtonHint;
    if (style & Minimisable) flags |= Qt::WindowMinimizeButtonHint;
    if (style & Resizable && !(style & NoZoom)) flags |= Qt::WindowMaximizeButtonHint;
    return flags;
}

QMargins Window::Impl::margins() const {
    if (kind == Kind::Tip) return {};  // some desktops report a frame although tips have none
    // QWidget::frameGeometry() can't be used: it may keep a wrong value from the time when the frame was added.
    const auto around = [](const QWidget& widget) {
        const QMargins known = widget.windowHandle() ? widget.windowHandle()->frameMargins() : QMargins();
        return std::min({known.left(), known.top(), known.right(), known.bottom()}) < 0 ? QMargins() : known;
    };
    const QMargins own = appearing ? QMargins() : around(*widget);  // they can still change while the window appears
    if (!(style & Titled) || fullScreen || !own.isNull()) return own;
    for (const Window* other : windows) {
        const QMargins known = other->style() & Titled ? around(*other->impl().widget) : QMargins();
        if (!known.isNull()) titledMargins = known;
    }
    return titledMargins;
}

// Changes the flags of the native window, since QWidget::setWindowFlags() would hide it.
void Window::Impl::applyFlags() {
    if (QWindow* native = widget->windowHandle()) {
        widget->overrideWindowFlags(flags());
        native->setFlags(flags());
    } else {
        const QRect inner = widget->geometry();
        widget->setWindowFlags(flags());
        widget->setGeometry(inner);  // otherwise, Qt would use this place for the title bar
    }
}

void Window::Impl::applySizeLimits() {
    const int above = qRound(contentOrigin().y);
    if (style & Resizable || !(style & Titled)) {
        widget->setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
        widget->setMinimumSize(qRound(minSize.w), qRound(minSize.h) + above);
    } else {
        widget->setFixedSize(roundedSize({size.w, size.h + above}));
    }
}

void Window::Impl::setBar(QWidget* row) {
    const Point before = contentOrigin();
    if (bar) bury(bar);
    bar = row;
    if (bar) {
        bar->setParent(widget);
        bar->setFocusPolicy(Qt::NoFocus);
        bar->resize(qRound(size.w), bar->sizeHint().height());
        bar->show();
    }
    applySizeLimits();
    QRect inner = onScreen();
    inner.setSize(roundedSize({size.w, size.h + contentOrigin().y}));
    if (!widget->isVisible()) inner.translate(0, qRound(before.y - contentOrigin().y));  // the content stays in place
    moveTo(inner);
    if (content) content->impl().place();
    layOut();
}

void Window::Impl::layOut() {
    const QSize whole = onScreen().size();
    const Size now{static_cast<double>(whole.width()), whole.height() - contentOrigin().y};
    if (bar) bar->setGeometry(0, 0, whole.width(), bar->height());
    if (now == size) return;
    size = now;
    if (content) content->setFrame({0, 0, now.w, now.h});
    owner.resized();
}

void Window::Impl::resizedByUser() {
    if (!exposed) return;  // this is the first size, chosen by the window manager
    if (!resizing) {
        resizing = true;
        owner.resizeStarted.Notify();
    }
    resizeOver.start(kResizeOver);
    const QRect now = widget->windowHandle()->geometry();  // the widget gets its new place only with a later event
    const Rect asked = outerFrame(now), wanted = owner.willResize(outerFrame(std::exchange(placed, now)), asked);
    if (wanted != asked) owner.setFrame(wanted);
}

void Window::Impl::stateChanged() {
    const Ref<Window> held(&owner);
    appearing.reset();
    zoomed = widget->isMaximized();
    fullScreen = widget->isFullScreen();
    if (const bool now = widget->isMinimized(); now != minimised) {
        minimised = now;
        if (now) {
            owner.willMinimise.Notify();
        } else {
            owner.restored();
        }
    }
}

void Window::Impl::setExposed(bool on) {
    checkScale();
    if (exposed == on) return;
    if (on) settle();
    exposed = on;
    Ref<Window>(&owner)->exposedChanged(on);
}

void Window::Impl::checkScale() {
    const double now = widget->devicePixelRatio(), before = std::exchange(scale, now);
    if (now != before) Ref<Window>(&owner)->scaleChanged.Notify(before, now);
}

void Window::Impl::activate() {
    widget->raise();
    for (Window* child : owner.children()) {
        if (child->isVisible()) child->impl().widget->raise();
    }
    if (!enabled || kind == Kind::Tip) return;
    awaited = &owner;
    widget->activateWindow();
}

// Some desktops keep a window above another one only if it belongs to that one.
void Window::Impl::standAbove(Window* below) {
    for (Window* window : {&owner, below}) {
        if (window && !window->impl().widget->windowHandle()) window->impl().widget->create();
    }
    QWindow* const native = widget->windowHandle();
    QWindow* const owning = below ? below->impl().widget->windowHandle() : nullptr;
    if (!native) return;
    if (kind != Kind::Tip || !isWayland()) return native->setTransientParent(owning);
    // Under Wayland, a tip can only be moved if it is a part of another window.
    const Rect place = owner.frame();
    native->setParent(owning);
    owner.setFrame(place);
}

void Window::Impl::closeAsked() {
    const Ref<Window> held(&owner);
    if (enabled && owner.shouldClose()) owner.close();
}

void Window::Impl::setKey(bool on) {
    if (focus) focus->update();
    if (on) {
        owner.becameKey();
    } else {
        // The other window may have become key by the press that began its capture.
        const View* const holder = capture::holder();
        if (holder && holder->window() == &owner) input::releaseCapture();
        owner.resignedKey();
        owner.lostKey.Notify();
    }
}

// The window

Window::Window(Rect content, unsigned style, Kind kind) : impl_(std::make_unique<Impl>(*this, style, kind)) {
    impl_->size = {std::max(1.0, std::round(content.w)), std::max(1.0, std::round(content.h))};
    impl_->widget->setGeometry(QRect(toQtScreen({content.x, content.y}).toPoint(), roundedSize(impl_->size)));
    impl_->applySizeLimits();
    impl_->scale = impl_->widget->devicePixelRatio();
}

Window::~Window() {
    for (Window* child : children()) removeChild(*child);
    impl_->widget->window = nullptr;
    if (impl_->content) {
        impl_->content->impl().window = nullptr;
        impl_->content->impl().widget->setParent(nullptr);
    }
    std::erase(windows, this);
    if (keyed == this) keyed = nullptr;
    if (lastMain == this) lastMain = nullptr;
    bury(impl_->widget);
}

void Window::setContent(Ref<View> content) {
    const Ref<Window> held(this);
    if (const Ref<View> old = impl_->content) {
        if (old == content) return;
        input::forget(*old);
        if (impl_->content != old) return;  // the end of an edit has run a command that has already removed the content
        impl_->content = nullptr;
        old->impl().window = nullptr;
        old->impl().widget->setParent(nullptr);
        old->impl().tellShown(false);
    }
    if (!content) return;
    content->remove();
    impl_->content = content;
    View::Impl& view = content->impl();
    view.window = this;
    view.widget->setParent(impl_->widget);
    content->setFrame({0, 0, impl_->size.w, impl_->size.h});
    view.place();
    view.widget->setVisible(!view.hidden);
    view.tellShown(isVisible());
}

View* Window::content() const { return impl_->content.get(); }

void Window::setTitle(std::string title) {
    // In a window title, Qt replaces "[*]" by the mark for changed documents, and "[*][*]" by "[*]".
    impl_->widget->setWindowTitle(toQt(title).replace("[*]", "[*][*]") + "[*]");
    impl_->title = std::move(title);
}

std::string Window::title() const { return impl_->title; }
void Window::setModified(bool modified) { impl_->widget->setWindowModified(modified); }

// Frames

Rect Window::Impl::outerFrame(const QRect& inner) const {
    const QRect outer = inner.marginsAdded(margins());
    const Point at = fromQtScreen(outer.topLeft());
    return {at.x, at.y, static_cast<double>(outer.width()), static_cast<double>(outer.height())};
}

// Under Wayland, programs can't move their windows. If the user drags the window by its content, the desktop has to
// move it.
bool Window::Impl::isDraggedByDesktop(Rect outer) const {
    const View* const dragged = isWayland() ? capture::holder() : nullptr;
    if (!dragged || dragged->window() != &owner || !buttonHeld(0)) return false;
    const Rect now = owner.frame();
    return now.w == outer.w && now.h == outer.h && widget->windowHandle()->startSystemMove();
}

Rect Window::frame() const { return impl_->outerFrame(impl_->onScreen()); }

void Window::setFrame(Rect outer) {
    const Ref<Window> held(this);
    if (impl_->isDraggedByDesktop(outer)) return;
    const QRect rounded(toQtScreen({outer.x, outer.y}).toPoint(), roundedSize({outer.w, outer.h}));
    QRect inner = rounded.marginsRemoved(impl_->margins());
    const QWindow* const native = impl_->widget->windowHandle();
    if (native && native->parent()) inner.translate(-native->parent()->mapToGlobal(QPoint()));
    const bool fixed = impl_->widget->minimumSize() == impl_->widget->maximumSize();
    if (fixed) impl_->widget->setFixedSize(inner.size().expandedTo({1, 1}));
    impl_->moveTo(QRect(inner.topLeft(), inner.size().expandedTo({1, 1})));
    impl_->layOut();  // Qt would tell a hidden window only later
}

Rect Window::contentFor(Rect outer) const {
    const QMargins m = impl_->margins();
    const double top = m.top() + impl_->contentOrigin().y;
    return {outer.x + m.left(), outer.y + top, outer.w - m.left() - m.right(), outer.h - top - m.bottom()};
}

void Window::setMinSize(Size size) {
    impl_->minSize = size;
    impl_->applySizeLimits();
}

// Kind and states

unsigned Window::style() const { return impl_->style; }
void Window::setStyle(unsigned style) {
    impl_->style = style;
    impl_->applyFlags();
    impl_->applySizeLimits();
}

Window::Level Window::level() const { return impl_->level; }
void Window::setLevel(Level level) {
    impl_->level = level;
    impl_->applyFlags();
    if (!impl_->widget->isVisible()) {
        impl_->widget->setWindowModality(level == Level::Modal ? Qt::ApplicationModal : Qt::NonModal);
    }
}

bool Window::enabled() const { return impl_->enabled; }
void Window::setEnabled(bool enabled) {
    if (enabled == impl_->enabled) return;
    impl_->enabled = enabled;
    impl_->applyFlags();
    setKeyWindow(QGuiApplication::focusWindow());  // needed because Qt reports only changes
}

void Window::setBackground(Colour colour) {
    QPalette palette = impl_->widget->palette();
    palette.setColor(QPalette::Window, toQt(colour));
    impl_->widget->setPalette(palette);
}

void Window::setTransparent(bool transparent) {
    const bool isBlended = transparent && areWindowsBlended();
    impl_->widget->setAttribute(Qt::WA_TranslucentBackground, isBlended);
    impl_->widget->setAttribute(Qt::WA_NoSystemBackground, isBlended);
}

// On and off the screen

void Window::show(bool activate) {
    const Ref<Window> held(this);
    impl_->closed = false;
    impl_->widget->setAttribute(Qt::WA_ShowWithoutActivating, !activate || impl_->kind == Kind::Tip);
    if (impl_->minimised) minimise(false);
    if (impl_->kind == Kind::Tip && !areWindowsBlended()) cutOutTransparentParts(*impl_->widget);
    Window* const below = impl_->level == Level::Modal && !impl_->parent ? topWindow(this) : nullptr;
    if (below) impl_->standAbove(below);
    // Under Wayland, the desktop places the windows. A window that has to cover the screen must be a full-screen
    // window.
    const QRect screen = impl_->widget->screen()->geometry();
    if (isWayland() && !(impl_->style & Titled) && impl_->widget->geometry() == screen) setFullScreen(true);
    impl_->widget->show();
    if (activate) impl_->activate();
    if (impl_->content) impl_->content->impl().tellShown(true);
}

void Window::toFront() { impl_->widget->raise(); }

void Window::orderOut() {
    if (!impl_->widget->isVisible()) return;
    const Ref<Window> held(this);
    impl_->modalCode.reset();
    for (Window* child : children()) child->orderOut();
    const bool wasKey = keyed == this || heir.get() == this;  // the heir may close before the keyboard has arrived
    impl_->widget->hide();
    impl_->exposed = false;
    if (impl_->content) impl_->content->impl().tellShown(false);
    if (!wasKey || (keyed && keyed != this)) return;

    // Some desktops don't give the keyboard back to another of our windows.
    heir = impl_->parent && impl_->parent->isVisible() ? impl_->parent.get() : topWindow(this);
    if (heir) {
        heir->impl_->activate();
    } else {
        setKeyWindow(nullptr);
    }
}

void Window::close() {
    if (impl_->closed) return;
    const Ref<Window> held(this);
    impl_->closed = true;
    willClose.Notify();
    for (Window* child : children()) removeChild(*child);
    orderOut();
    setContent(nullptr);
    if (impl_->parent) impl_->parent->removeChild(*this);
    if (impl_->kind == Kind::Window && impl_->level != Level::Modal) windowClosed();
}

void Window::addChild(Window& child) {
    if (child.impl_->parent.get() == this || &child == this) return;
    if (child.impl_->parent) child.impl_->parent->removeChild(child);
    child.impl_->parent = this;
    impl_->children.emplace_back(&child);
    child.impl_->standAbove(this);
    if (!child.isVisible()) return;
    if (child.impl_->blocked) {  // Qt checks the owner only when a window is shown
        child.impl_->widget->hide();
        child.impl_->widget->show();
    }
    child.toFront();
}

void Window::removeChild(Window& child) {
    if (child.impl_->parent.get() != this) return;
    child.impl_->parent = {};
    std::erase_if(impl_->children, [&](const Weak<Window>& other) { return !other || other.get() == &child; });
    child.impl_->standAbove(nullptr);
}

std::vector<Window*> Window::children() const {
    std::vector<Window*> list;
    for (const Weak<Window>& child : impl_->children) {
        if (child) list.push_back(child.get());
    }
    return list;
}

bool Window::isVisible() const { return impl_->widget->isVisible() && !impl_->minimised; }
bool Window::isKey() const { return keyed == this; }
bool Window::isMain() const { return keyed && lastMain == this; }
bool Window::isMinimised() const { return impl_->minimised; }
bool Window::isZoomed() const { return impl_->zoomed; }
bool Window::isFullScreen() const { return impl_->fullScreen; }
double Window::scale() const { return impl_->widget->devicePixelRatio(); }

void Window::minimise(bool on) {
    const Qt::WindowStates states = impl_->widget->windowState();
    impl_->widget->setWindowState(on ? states | Qt::WindowMinimized : states & ~Qt::WindowMinimized);
}

void Window::zoom() {
    const Ref<Window> held(this);
    if (!shouldZoom()) return;
    impl_->widget->setWindowState(impl_->widget->windowState() ^ Qt::WindowMaximized);
}

void Window::setFullScreen(bool on) {
    const Qt::WindowStates states = impl_->widget->windowState();
    impl_->widget->setWindowState(on ? states | Qt::WindowFullScreen : states & ~Qt::WindowFullScreen);
}

}  // namespace platform
