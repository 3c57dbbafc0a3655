#include "platform/events.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMenuBar>
#include <QMouseEvent>
#include <QPointer>
#include <QStyleHints>
#include <QWheelEvent>
#include <QWindow>
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "platform/menu.h"
#include "platform/windows/app_impl.h"
#include "platform/windows/cursor_impl.h"
#include "platform/windows/drag.h"
#include "platform/windows/input.h"
#include "platform/windows/loop_impl.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"
#include "platform/windows/window_impl.h"

namespace platform {

struct EventFilter::Impl {
    std::function<bool(const MouseEvent&)> mouse;
    std::function<bool(const KeyEvent&)> key;
    bool alive = true;
};

namespace {

constexpr int kButtons = 3;
constexpr double kClickDistance = 5;  // the largest distance between the presses of a double click, in points
constexpr int kNotch = 120;           // Qt's number for one notch of the wheel
constexpr uint8_t kNoKey = 0xFF;
constexpr int kNoButton = -1;
constexpr qint64 kGlance = 1000;               // in milliseconds; then users have seen what is selected
constexpr quint64 kLongestRepeatDelay = 2000;  // in milliseconds; the longest that desktops let users choose

struct {
    const MouseEvent* mouse = nullptr;  // the event that is being handled
    const KeyEvent* key = nullptr;
    std::vector<std::shared_ptr<EventFilter::Impl>> filters;

    Weak<View> capture;
    Weak<View> pressed[kButtons];     // for each button: the view that gets the drags and the release
    std::vector<Weak<View>> hovered;  // the views that got Enter, and no Exit yet

    Point pointer;        // on the screen
    Point inWindow;       // in the native window, which includes the menu bar
    bool inside = false;  // true if the pointer is over one of our windows; elsewhere, we get no events
    unsigned held = 0, mods = 0;
    uint8_t keyHeld = kNoKey;
    std::array<quint64, 256> keysDown{};  // for each scan code: the time of the last press; 0 if the key is up
    const QKeyEvent* repeat = nullptr;    // the latest key press, if it is a repeat of a held key
    QPointer<QObject> keyPressedIn;       // the native window that got the first press of the held key
    int clicks = 0, clickButton = 0;
    Point clickAt;
    double clickTime = 0;
    Weak<Window> clickedIn;  // the window that got the last press
    Weak<View> clickedOn;    // the view under the first press of the last click or double click
    QElapsedTimer menuLeft;  // runs since the last press, if that was beside a menu
    // False after the press was handled, since Qt sends the second press of a double click twice.
    bool newPress = false;
    bool menuPressTaken = false;  // true if a view has handled the right press; Qt mustn't open its context menu then
} state;

// Sets the event that is being handled, as long as this object exists. Afterwards, that is again the event which has
// started a nested loop.
class Current {
public:
    explicit Current(const MouseEvent& event) { state.mouse = &event, state.key = nullptr; }
    explicit Current(const KeyEvent& event) { state.mouse = nullptr, state.key = &event; }
    ~Current() { state.mouse = mouseBefore_, state.key = keyBefore_; }
    Current(const Current&) = delete;
    Current& operator=(const Current&) = delete;

private:
    const MouseEvent* const mouseBefore_ = state.mouse;
    const KeyEvent* const keyBefore_ = state.key;
};

int buttonOf(Qt::MouseButton button) { return button == Qt::LeftButton ? 0 : button == Qt::RightButton ? 1 : 2; }

unsigned heldOf(Qt::MouseButtons buttons) {
    return (buttons & Qt::LeftButton ? 1u : 0) | (buttons & Qt::RightButton ? 2u : 0) |
           (buttons & ~(Qt::LeftButton | Qt::RightButton) ? 4u : 0);
}

int lowestHeld() { return state.held & 1 ? 0 : state.held & 2 ? 1 : 2; }

template <class Event>
bool filtersTake(const Event& event, std::function<bool(const Event&)> EventFilter::Impl::*ask) {
    for (const auto& filter : std::vector(state.filters)) {
        if (filter->alive && (*filter).*ask && ((*filter).*ask)(event)) return true;
    }
    return false;
}

// The Qt event from which ours was made, and the widget to which it was sent. Embedded widgets, such as text fields,
// get it through pass().
struct Native {
    QWidget& widget;
    QEvent& event;
    bool passed = false;

    bool isIn(const View& view) const { return view.impl().native && viewOf(&widget) == &view; }
    bool pass() {
        passed = true;
        event.accept();
        return deliver(&widget, &event) && event.isAccepted();
    }
};

// Offers the event to the view, then to its parents, until one handles it. `begun` is true for drags and releases:
// views that got the press also get these if they have been disabled since.
bool offer(View* view, const MouseEvent& event, Native& native, bool begun) {
    const Ref<Window> window(event.target);
    for (Ref<View> at(view); at; at = at->parent()) {
        if (!begun && !at->enabled()) continue;
        if (at->impl().mouse(event)) return true;
        if (native.isIn(*at) && native.pass()) return true;
        if (!at->window()) return true;  // the handler has closed the window
    }
    return false;
}

void offerAlone(View& view, MouseEvent event) {
    event.target = view.window();
    if (!event.target) return;
    const Point at = view.toWindow(view.fromScreen(event.screen));
    event.window = at;
    view.impl().mouse(event);
}

View* contentAt(const Window& window, Point p) { return window.content() ? viewAt(*window.content(), p) : nullptr; }

// Sends Enter and Exit events. During a press or a capture, only the view that was pressed, or holds the capture, gets
// them; all others get theirs afterwards.
void hover(View* at, const MouseEvent& event) {
    View* const only = state.capture ? state.capture.get() : state.held ? state.pressed[lowestHeld()].get() : nullptr;
    const bool frozen = state.capture || state.held;
    std::vector<Ref<View>> now, left, entered;
    for (View* view = at; view; view = view->parent()) now.emplace_back(view);

    std::vector<Weak<View>> stay;
    for (const Weak<View>& view : state.hovered) {
        if (!view) continue;
        const bool over = std::any_of(now.begin(), now.end(), [&](const Ref<View>& v) { return v == view.get(); });
        if (over || (frozen && view.get() != only)) {
            stay.push_back(view);
        } else {
            left.emplace_back(view.get());
        }
    }
    for (size_t i = now.size(); i-- > 0;) {
        const bool known =
            std::any_of(stay.begin(), stay.end(), [&](const Weak<View>& v) { return now[i] == v.get(); });
        if (known || (frozen && now[i] != only)) continue;
        stay.emplace_back(now[i]);
        entered.push_back(now[i]);
    }
    state.hovered = std::move(stay);
    if (!entered.empty()) input::viewEntered();

    MouseEvent told = event;
    const auto tell = [&](MouseEvent::Kind kind, View& view) {
        told.kind = kind;
        const Current current(told);
        if (!filtersTake(told, &EventFilter::Impl::mouse)) offerAlone(view, told);
    };
    for (size_t i = left.size(); i-- > 0;) tell(MouseEvent::Exit, *left[i]);
    for (const Ref<View>& view : entered) tell(MouseEvent::Enter, *view);
}

void press(Window& window, const MouseEvent& event, Native& native) {
    View* const hit = contentAt(window, event.window);
    if (!hit) return;
    Weak<View>& pressed = state.pressed[event.button];
    pressed = hit;
    if (event.button != 2 && hit->enabled() && hit->impl().acceptsFocus() && window.setFocus(hit))
        window.impl().focusClicked = true;
    // A change of focus ends an edit, which runs commands. They may have removed the view, or opened a dialog that got
    // the release.
    if (pressed.get() != hit || !buttonHeld(event.button)) {
        pressed = {};
        return;
    }
    const bool taken = offer(hit, event, native, false);
    if (event.button == 1) state.menuPressTaken = taken;
}

// If the release of a button went to another window, sends it to the pressed view now. Otherwise, the view would wait
// for it forever.
void endLostPresses(const MouseEvent& event) {
    for (int button = 0; button < kButtons; ++button) {
        if (state.held & 1u << button || (event.kind == MouseEvent::Up && event.button == button)) continue;
        const Ref<View> view(std::exchange(state.pressed[button], {}).get());
        if (!view) continue;
        MouseEvent up = event;
        up.kind = MouseEvent::Up;
        up.button = button;
        offerAlone(*view, up);
    }
}

void handleMouse(Window& window, MouseEvent event, Native& native) {
    endLostPresses(event);
    const Ref<View> pressed(state.pressed[event.button].get());
    if (event.kind == MouseEvent::Up) state.pressed[event.button] = {};
    const Current current(event);
    if (filtersTake(event, &EventFilter::Impl::mouse)) return;

    View* const under = contentAt(window, event.window);
    if (event.kind == MouseEvent::Move || event.kind == MouseEvent::Drag) hover(under, event);
    const bool redirected = event.kind == MouseEvent::Move || (event.kind != MouseEvent::Wheel && event.button != 2);
    if (const Ref<View> holder(state.capture.get()); holder && redirected) {
        offerAlone(*holder, event);
    } else if (event.kind == MouseEvent::Down) {
        press(window, event, native);
    } else if (event.kind == MouseEvent::Move || event.kind == MouseEvent::Wheel) {
        offer(contentAt(window, event.window), event, native, false);
    } else if (pressed) {
        offer(pressed.get(), event, native, true);
    }
    if (event.kind == MouseEvent::Up && !state.held) hover(contentAt(window, event.window), event);
}

// Positions come from the event of the native window. Those of the widget's event can't be used, since Qt changes them
// while it looks for the widget.
MouseEvent mouseEvent(Window& window, MouseEvent::Kind kind) {
    MouseEvent event;
    event.kind = kind;
    const Point origin = window.impl().contentOrigin();
    event.window = {state.inWindow.x - origin.x, state.inWindow.y - origin.y};
    event.screen = state.pointer;
    event.mods = state.mods;
    event.held = state.held;
    event.target = &window;
    return event;
}

bool isMenuBar(const QWidget& widget, const Window& window) {
    return &widget != window.impl().widget && !viewOf(&widget);
}

// A press beside a menu only closes it, and the next one is a new click. But the two presses of a double click are
// meant for the same thing: the second one neither chooses from a menu that the first one has opened, nor presses what
// lay behind an item. Returns true if the menu mustn't get the press.
bool takePressInMenu(bool isOnItem, bool isFirst) {
    if (!isOnItem) {
        state.clickButton = kNoButton;
        state.menuLeft.start();
        return false;
    }
    if (state.clicks > 1 && state.clickedIn) return true;
    if (isFirst) state.clickedIn = {};
    return false;
}

// After a tap on Alt, the menu bar has the keyboard. A click beside it takes it away, which Qt does only if a widget
// gets its own focus.
void leaveMenuBar() {
    auto* const bar = qobject_cast<QMenuBar*>(QApplication::focusWidget());
    if (!bar || !bar->activeAction()) return;
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    QCoreApplication::sendEvent(bar, &escape);
}

bool mouse(QWidget& widget, QMouseEvent& native) {
    Window* const window = Window::Impl::of(&widget);
    if (!window) {  // a menu or panel of Qt
        const bool isPress = native.type() == QEvent::MouseButtonPress;
        return (isPress || native.type() == QEvent::MouseButtonDblClick) &&
               takePressInMenu(widget.rect().contains(native.pos()), isPress);
    }
    const Ref<Window> held(window);
    MouseEvent event = mouseEvent(*window, state.held ? MouseEvent::Drag : MouseEvent::Move);
    if (native.type() == QEvent::MouseMove) {
        event.button = state.held ? lowestHeld() : 0;
    } else {
        event.kind = native.type() == QEvent::MouseButtonRelease ? MouseEvent::Up : MouseEvent::Down;
        event.button = buttonOf(native.button());
        event.clicks = state.clicks;
    }
    if (isMenuBar(widget, *window)) {
        hover(nullptr, mouseEvent(*window, MouseEvent::Move));
        const Current current(event);
        return filtersTake(event, &EventFilter::Impl::mouse);
    }
    if (event.kind == MouseEvent::Down) {
        if (!std::exchange(state.newPress, false)) return true;
        state.menuLeft.invalidate();
        // The first press of a double click may have closed its window, or led to the next page of a wizard. The second
        // one isn't meant for what is there now.
        if (event.clicks == 1) state.clickedOn = contentAt(*window, event.window);
        const bool isHidden = state.clickedOn && !state.clickedOn->shown();
        const bool wasMeantForOther = event.clicks > 1 && (state.clickedIn.get() != window || isHidden);
        state.clickedIn = window;
        if (wasMeantForOther) return true;
        leaveMenuBar();
    }
    if (!window->enabled()) return true;
    Native through{widget, native};
    handleMouse(*window, event, through);
    if (event.kind == MouseEvent::Move && !through.passed) return false;  // Qt needs the event for tool tips
    return true;
}

bool wheel(QWidget& widget, QWheelEvent& native) {
    Window* const window = Window::Impl::of(&widget);
    if (!window) return false;
    const Ref<Window> held(window);
    if (!window->enabled()) return true;
    MouseEvent event = mouseEvent(*window, MouseEvent::Wheel);
    const QPoint angle = native.angleDelta();
    // Under X11, pixelDelta() isn't a real distance.
    const bool points = !native.pixelDelta().isNull() && QGuiApplication::platformName() != "xcb";
    event.precise = points || angle.x() % kNotch || angle.y() % kNotch;
    const QPointF notches = QPointF(angle) / kNotch;
    const QPointF delta = points          ? QPointF(native.pixelDelta())
                          : event.precise ? notches * input::kPointsPerNotch
                                          : notches;
    event.dx = delta.x();
    event.dy = delta.y();
    if (event.mods & Shift && event.dx == 0) std::swap(event.dx, event.dy);  // most mice have one wheel
    Native through{widget, native};
    handleMouse(*window, event, through);
    return true;
}

// Keys

bool pressDefault(View& view, const KeyEvent& event) {
    if (!view.shown() || !view.enabled()) return false;
    if (view.impl().unusedKey && view.impl().unusedKey(event)) return true;
    for (View* child : view.children()) {
        if (pressDefault(*child, event)) return true;
    }
    return false;
}

// Runs a shortcut of this window's menu bar. If the window has none, its parents' menu bar is used, otherwise that of
// the window used last.
bool menuTakes(Window& window, const KeyEvent& event) {
    for (Window* at = &window; at; at = at->impl().parent.get()) {
        if (at->impl().shortcuts) return at->impl().shortcuts(event);
    }
    const auto& all = Window::Impl::all();
    const auto found =
        std::find_if(all.rbegin(), all.rend(), [](Window* w) { return w->impl().shortcuts && w->isVisible(); });
    return found != all.rend() && (*found)->impl().shortcuts(event);
}

void handleKey(Window& window, const KeyEvent& event, Native& native) {
    const Current current(event);
    if (filtersTake(event, &EventFilter::Impl::key) || !window.enabled()) return;

    const Ref<View> focus(window.focus());
    // A text field gets such keys before the menu.
    const bool isTyping = !(event.mods & (Command | Option | ControlKey));
    if (event.kind == KeyEvent::Down) {
        if (window.impl().keyEquivalent(event)) return;
        for (Ref<View> at(focus); at; at = at->parent()) {
            if (at->enabled() && at->impl().keyEquivalent(event)) return;
        }
        if (!isTyping && menuTakes(window, event)) return;
    }
    for (Ref<View> at(focus); at; at = at->parent()) {
        if (!at->enabled()) continue;
        if (at->impl().key(event)) return;
        if (native.isIn(*at) && native.pass()) return;
    }
    // Other menu bars don't get such keys: Escape has to close a panel, even if it is a shortcut in the main window.
    const auto& ownMenu = window.impl().shortcuts;
    if (isTyping && event.kind == KeyEvent::Down && ownMenu && ownMenu(event)) return;
    if (window.impl().key(event) || event.kind != KeyEvent::Down) return;

    switch (event.code) {
        case input::Return:
        case input::Enter:
        case input::Escape:
            if (event.mods & ~CapsLock || event.repeat) break;
            if (window.content() && pressDefault(*window.content(), event)) break;
            if (event.code == input::Escape) window.impl().escape();
            break;
        case input::Tab:
            if (!(event.mods & ~(CapsLock | Shift))) window.moveFocus(!(event.mods & Shift));
            break;
        default: break;
    }
}

bool key(QWidget& widget, QKeyEvent& native) {
    Window* const window = Window::Impl::of(&widget);
    if (!window) return false;
    const auto* const bar = qobject_cast<const QMenuBar*>(&widget);
    // After it was used, the menu bar keeps Qt's focus, but keys are for the window again.
    if (isMenuBar(widget, *window) && !(bar && !bar->activeAction())) return false;
    if (native.type() == QEvent::KeyRelease && native.isAutoRepeat()) return true;
    // If a key has closed a dialog and is still held, its repeats mustn't close the window behind the dialog, too.
    const bool isRepeat = state.repeat == &native;
    if (isRepeat && state.keyPressedIn != widget.window()->windowHandle()) return true;
    const Ref<Window> held(window);
    KeyEvent event = input::keyEvent(native);
    event.repeat = isRepeat;
    event.target = window;
    Native through{widget, native};
    handleKey(*window, event, through);
    return true;
}

// Events of native windows: they also come while a menu is open or a window is blocked.

void watchKey(const QKeyEvent& native) {
    const KeyEvent event = input::keyEvent(native);
    state.mods = event.mods;
    if (event.kind == KeyEvent::Down) {
        state.keyHeld = event.code;
        if (!state.repeat) state.clickButton = kNoButton;  // after Delete, the next click is for something else
    } else if (event.kind == KeyEvent::Up && event.code == state.keyHeld && !native.isAutoRepeat()) {
        state.keyHeld = kNoKey;
    }
}

// X11 doesn't mark repeats of a held key, but sends no release before them. So a second press without a release is a
// repeat. If it comes after a long pause, another program got the release, and it is a new press.
void watchRepeats(QObject* window, const QKeyEvent& native) {
    const bool isPress = native.type() == QEvent::KeyPress;
    quint64& down = state.keysDown[native.nativeScanCode() % state.keysDown.size()];
    const quint32 code = native.nativeScanCode();
    const quint64 release = input::lastRelease(code);  // it may already be known when the last repeats arrive
    const bool wasReleased = release >= down && release <= native.timestamp();
    const bool isHeld = !isWayland() && code && down && !wasReleased && native.timestamp() - down < kLongestRepeatDelay;
    down = isPress ? native.timestamp() : 0;
    state.repeat = isPress && (isHeld || native.isAutoRepeat()) ? &native : nullptr;
    if (isPress && !state.repeat) state.keyPressedIn = window;
}

// No window gets the release of a key while the keyboard passes from a closed window to the next one.
void forgetReleasedKeys() {
    const std::bitset<256> held = input::heldKeys();
    for (size_t code = 0; code < state.keysDown.size(); ++code) {
        if (!held[code]) state.keysDown[code] = 0;
    }
}

void countClicks(const QSinglePointEvent& event) {
    const int button = buttonOf(event.button());
    const double now = static_cast<double>(event.timestamp()) / 1000;
    const bool again = button == state.clickButton && now - state.clickTime <= doubleClickTime() &&
                       std::abs(state.pointer.x - state.clickAt.x) <= kClickDistance &&
                       std::abs(state.pointer.y - state.clickAt.y) <= kClickDistance;
    state.clicks = again ? state.clicks + 1 : 1;
    state.clickButton = button;
    state.clickAt = state.pointer;
    state.clickTime = now;
    state.newPress = true;
}

void watch(QObject* window, QEvent* event) {
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseMove:
        case QEvent::Wheel: {
            const auto* mouse = static_cast<QSinglePointEvent*>(event);
            state.pointer = fromQtScreen(mouse->globalPosition());
            state.inWindow = fromQt(mouse->scenePosition());
            state.inside = true;
            state.held = heldOf(mouse->buttons());
            state.mods = input::modifiers(static_cast<int>(mouse->modifiers())) | (state.mods & CapsLock);
            if (event->type() == QEvent::MouseButtonPress) countClicks(*mouse);
            break;
        }
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
            watchRepeats(window, *static_cast<QKeyEvent*>(event));
            watchKey(*static_cast<QKeyEvent*>(event));
            break;
        case QEvent::FocusIn: forgetReleasedKeys(); break;
        case QEvent::FocusOut: state.keyHeld = kNoKey; break;  // another program gets the release
        case QEvent::Leave:
            state.inside = false;
            if (Window* left = Window::Impl::of(window)) {
                hover(nullptr, mouseEvent(*left, MouseEvent::Move));
            }
            break;
        case QEvent::Expose:
            if (Window* shown = Window::Impl::of(window)) {
                shown->impl().setExposed(static_cast<QWindow*>(window)->isExposed());
            }
            break;
        default: break;
    }
}

}  // namespace

bool input::filter(QObject* receiver, QEvent* event) {
    if (receiver->isWindowType()) {
        watch(receiver, event);
        return takeDrag(receiver, *event);
    }
    if (!receiver->isWidgetType()) return false;
    auto& widget = *static_cast<QWidget*>(receiver);
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove: return loop::discarding() || mouse(widget, *static_cast<QMouseEvent*>(event));
        case QEvent::Wheel: return loop::discarding() || wheel(widget, *static_cast<QWheelEvent*>(event));
        case QEvent::KeyPress:
        case QEvent::KeyRelease: return loop::discarding() || key(widget, *static_cast<QKeyEvent*>(event));
        case QEvent::ContextMenu: return state.menuPressTaken && Window::Impl::of(&widget);
        default: return false;
    }
}

void input::releaseCapture() {
    const Ref<View> holder(std::exchange(state.capture, {}).get());
    if (holder) holder->impl().captureLost();
}

void input::endPresses() {
    for (Weak<View>& pressed : state.pressed) pressed = {};
    releaseCapture();
}

void input::forget(View& view) {
    const View::Impl& impl = view.impl();
    for (Weak<View>& pressed : state.pressed) {
        if (impl.isOrHolds(pressed.get())) pressed = {};
    }
    if (impl.isOrHolds(state.capture.get())) releaseCapture();
    for (const Weak<View>& hovered : std::vector(state.hovered)) {
        if (!impl.isOrHolds(hovered.get())) continue;
        std::erase_if(state.hovered, [&](const Weak<View>& other) { return other.get() == hovered.get(); });
        MouseEvent away;
        away.kind = MouseEvent::Exit;
        away.screen = state.pointer;
        offerAlone(*hovered.get(), away);
    }
    Window* const window = view.window();
    if (window && impl.isOrHolds(window->focus())) window->setFocus(nullptr);
}

// The header's functions

input::WithoutMouse::WithoutMouse() : before_(std::exchange(state.mouse, nullptr)) {}
input::WithoutMouse::~WithoutMouse() { state.mouse = before_; }

const MouseEvent* currentMouse() { return state.mouse; }
const KeyEvent* currentKey() { return state.key; }

EventFilter::EventFilter(std::function<bool(const MouseEvent&)> mouse, std::function<bool(const KeyEvent&)> key)
    : impl_(std::make_shared<Impl>(std::move(mouse), std::move(key))) {
    state.filters.push_back(impl_);
}

EventFilter::~EventFilter() {
    impl_->alive = false;
    std::erase(state.filters, impl_);
}

void capture::take(View& view) {
    if (holder() == &view) return;
    input::releaseCapture();
    state.capture = &view;
}
View* capture::holder() { return state.capture.get(); }
void capture::release() { state.capture = {}; }

unsigned modifiersNow() { return state.mods; }
uint8_t keyHeld() { return state.keyHeld; }
bool isMenuJustLeft() { return state.menuLeft.isValid() && !state.menuLeft.hasExpired(kGlance); }
bool buttonHeld(int button) { return state.held & 1u << button; }
Point pointer() { return state.inside ? state.pointer : fromQtScreen(QCursor::pos()); }
double doubleClickTime() { return QGuiApplication::styleHints()->mouseDoubleClickInterval() / 1000.0; }

}  // namespace platform
