/*
 * Plays the user of a Qt program for a script that runs on a thread of its own. The methods for
 * input post work to the main loop, where the target is looked up and events are given to Qt, and
 * then call settle() to wait until the loop is quiet. Reports such as tree() and read() run on the
 * main thread while the script waits for the result. The buttons, modifiers and place of the
 * simulated mouse live in `hand`, which belongs to the main thread. runDriven() ties this
 * together: it runs the loop, ends it after the script, and turns failures and leftovers into an
 * exit code.
 */
#ifdef PLATFORM_DRIVER

#include "platform/testing.h"

#include <QApplication>
#include <QDropEvent>
#include <QListWidget>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>
#include <QPointer>
#include <QUrl>
#include <QWheelEvent>
#include <QWindow>
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <memory>
#include <thread>
#include <typeinfo>

#include <cxxabi.h>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"
#include "platform/raster/painter_impl.h"
#include "platform/windows/loop_impl.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"
#include "platform/windows/window_impl.h"

// Qt's own functions for tests. They use the same queue as events from the desktop.
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* window, const QPointF& local, const QPointF& global,
                                      Qt::MouseButtons held, Qt::MouseButton button, QEvent::Type type,
                                      Qt::KeyboardModifiers mods, int timestamp);
Q_GUI_EXPORT bool qt_handleKeyEvent(QWindow* window, QEvent::Type type, int key, Qt::KeyboardModifiers mods,
                                    const QString& text, bool autoRepeat, ushort count);

namespace platform {

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// The index is the button number that click() and press() take.
constexpr Qt::MouseButton kButtons[] = {Qt::LeftButton, Qt::RightButton, Qt::MiddleButton};
constexpr int kBetweenClicks = 2000;  // in milliseconds, so that two clicks of a script never become a double click
// When this has passed, settle() returns without reporting a failure.
constexpr auto kPatience = 5s;        // some desktops never give a window the keyboard
// Counts rounds of settle(), not milliseconds. A round sleeps for at least 1 ms.
constexpr int kQuietAfterActivation = 20;  // others move the keyboard several times while windows open and close

// The state of the simulated mouse and keyboard. Main thread only.
struct {
    Qt::MouseButtons held;
    // Changed by the strokes of modifier keys, and by click() for the length of one click.
    Qt::KeyboardModifiers mods;
    QPointer<QWindow> window;   // the window under the pointer
    QPointer<QWindow> pressed;  // gets the drags and the release, as on every desktop
    QPointF place;              // in `window`
    // The time stamp for Qt, which tells double clicks by it. It is advanced by hand and doesn't
    // follow the clock.
    int time = kBetweenClicks;
} hand;

// The view and the place that a Target describes. Main thread only.
struct Spot {
    Window* owner = nullptr;
    View* view = nullptr;
    // Input is posted and may run after the window has been deleted; the pointer is null then, and
    // mouse() does nothing.
    QPointer<QWindow> window;
    QPointF local;
};

Window* findWindow(const std::string& title) {
    // Without a title, a modal dialog comes first, then the window that has the keyboard, then the
    // last visible one in the list. A title is looked up among the visible windows, without regard
    // to dialogs.
    if (title.empty() && modalWindow()) return modalWindow();
    if (title.empty() && keyWindow()) return keyWindow();
    const auto& all = Window::Impl::all();
    const auto found = std::find_if(all.rbegin(), all.rend(), [&](const Window* window) {
        return window->isVisible() && (title.empty() || window->title() == title);
    });
    return found == all.rend() ? nullptr : *found;
}

View* findView(View* view, int64_t tag) {
    // A hidden view hides its whole subtree from the search. The view is null for a missing
    // content or child.
    if (!view || view->hidden()) return nullptr;
    // Tag 0 stands for the view itself, so a target without a tag means the whole content. If
    // several views share a tag, the first in depth-first order is found.
    if (!tag || view->tag == tag) return view;
    for (View* child : view->children()) {
        if (View* found = findView(child, tag)) return found;
    }
    return nullptr;
}

std::optional<Spot> find(const Target& target) {
    Spot spot;
    spot.owner = findWindow(target.window);
    spot.view = spot.owner ? findView(spot.owner->content(), target.tag) : nullptr;
    if (!spot.view) return {};
    const Rect bounds = spot.view->bounds();
    // Without a place, the centre is meant: for a view of 80 by 20, that is 40, 10 in the view.
    const Point at = spot.view->toWindow(target.at.value_or(Point{bounds.w / 2, bounds.h / 2}));
    spot.window = spot.owner->impl().widget->windowHandle();
    // toWindow() counts from the corner of the content, but Qt's events count from the corner of
    // the window's widget, hence the added origin.
    spot.local = toQt(at) + toQt(spot.owner->impl().contentOrigin());
    return spot;
}

// The mouse

void mouse(QWindow* window, QPointF local, QEvent::Type type, Qt::MouseButton button = Qt::NoButton) {
    if (!window) return;
    hand.window = window;
    hand.place = local;
    hand.time += 10;
    const QPointF global = local + window->position();
    if (type == QEvent::MouseButtonPress) {
        hand.held |= button;
        // The first button decides. A second one that goes down meanwhile doesn't change the
        // receiver.
        if (!hand.pressed) hand.pressed = window;
    }
    // Chosen before `pressed` is cleared below, so that the last release still reaches the window
    // of the press.
    QWindow* const receiver = hand.pressed ? hand.pressed.data() : window;
    // Qt expects the button state after the change: a press includes its button, a release
    // doesn't.
    if (type == QEvent::MouseButtonRelease) hand.held &= ~button;
    if (!hand.held) hand.pressed = nullptr;
    // The place is converted for the receiver: 5, 5 in a window at 300, 100 is 305, 105 on the
    // screen, and 205, 5 in a receiver at 100, 100.
    qt_handleMouseEvent(receiver, global - receiver->position(), global, hand.held, button, type, hand.mods, hand.time);
}

void releaseAll() {
    for (const Qt::MouseButton button : kButtons) {
        // Released where the pointer was last. Without a held button, nothing is sent.
        if (hand.held & button) mouse(hand.window, hand.place, QEvent::MouseButtonRelease, button);
    }
}

// Posts each press and release separately: if a press opens a dialog, the release has to come anyway.
void clickAt(QPointer<QWindow> window, QPointF local, Qt::MouseButton button, int count = 1) {
    // Separates this click from the one before. Within a double click, the two presses are only 20
    // ms apart, since mouse() adds 10 for each event.
    hand.time += kBetweenClicks;
    mouse(window, local, QEvent::MouseMove);
    for (int i = 0; i < count; ++i) {
        post([=] { mouse(window, local, QEvent::MouseButtonPress, button); });
        post([=] { mouse(window, local, QEvent::MouseButtonRelease, button); });
    }
}

Qt::KeyboardModifiers toQtMods(unsigned mods) {
    Qt::KeyboardModifiers result;
    // CapsLock has no counterpart among Qt's modifiers and is dropped.
    result.setFlag(Qt::ControlModifier, mods & Command);
    result.setFlag(Qt::ShiftModifier, mods & Shift);
    result.setFlag(Qt::AltModifier, mods & Option);
    result.setFlag(Qt::MetaModifier, mods & ControlKey);
    return result;
}

// The keyboard

struct Keystroke {
    int key = 0;
    QString text;
};

struct NamedKey {
    const char* name;
    int key;
    const char* text = "";
    // Set for keys that change `hand.mods` while they are down; strike() looks for it.
    Qt::KeyboardModifier modifier = Qt::NoModifier;
};
// The names are compared exactly, including upper and lower case.
constexpr NamedKey kNamedKeys[] = {
    {"Ctrl", Qt::Key_Control, "", Qt::ControlModifier},
    {"Shift", Qt::Key_Shift, "", Qt::ShiftModifier},
    {"Alt", Qt::Key_Alt, "", Qt::AltModifier},
    {"Super", Qt::Key_Meta, "", Qt::MetaModifier},
    {"Return", Qt::Key_Return, "\r"},
    {"Enter", Qt::Key_Enter, "\r"},
    {"Tab", Qt::Key_Tab, "\t"},
    {"Space", Qt::Key_Space, " "},
    {"Escape", Qt::Key_Escape},
    {"Backspace", Qt::Key_Backspace},
    {"Delete", Qt::Key_Delete},
    {"Insert", Qt::Key_Insert},
    {"Left", Qt::Key_Left},
    {"Right", Qt::Key_Right},
    {"Up", Qt::Key_Up},
    {"Down", Qt::Key_Down},
    {"Home", Qt::Key_Home},
    {"End", Qt::Key_End},
    {"PageUp", Qt::Key_PageUp},
    {"PageDown", Qt::Key_PageDown},
    {"Menu", Qt::Key_Menu},
};

Keystroke strokeOf(std::string_view name) {
    for (const NamedKey& named : kNamedKeys) {
        if (name == named.name) return {named.key, named.text};
    }
    // Qt numbers the function keys in sequence, so F5 is Key_F1 - 1 + 5. A lone "F" is the letter.
    if (name.size() > 1 && name[0] == 'F') return {Qt::Key_F1 - 1 + static_cast<int>(ParseInt64(name.substr(1))), {}};
    const QString text = toQt(name);
    // Qt's code for a Latin letter is its upper-case character: "z" gives the key Z with the text
    // "z".
    return {text.isEmpty() ? 0 : text.at(0).toUpper().unicode(), text};
}

void strike(QEvent::Type type, const Keystroke& stroke) {
    // Chosen when the stroke arrives, not when it is posted, so a key follows the focus into a
    // window that an earlier key has opened. An open pop-up goes before the focus window.
    QWindow* window = QGuiApplication::focusWindow();
    if (const QWidget* popUp = QApplication::activePopupWidget()) window = popUp->windowHandle();
    // The window manager hasn't given the keyboard to a window yet, or there is none.
    if (!window || !window->isVisible()) {
        if (const Window* found = findWindow({})) window = found->impl().widget->windowHandle();
    }
    if (!window) return;
    const Qt::KeyboardModifiers before = hand.mods;  // the event of a modifier key contains the state before it
    const auto* own = std::find_if(std::begin(kNamedKeys), std::end(kNamedKeys), [&](const NamedKey& named) {
        return named.modifier != Qt::NoModifier && named.key == stroke.key;
    });
    // In Ctrl+S, the press of Ctrl is sent without the modifier; the press of S and the release of
    // Ctrl carry it.
    if (own != std::end(kNamedKeys)) hand.mods.setFlag(own->modifier, type == QEvent::KeyPress);
    qt_handleKeyEvent(window, type, stroke.key, before, stroke.text, false, 1);
}

void typeKey(const Keystroke& stroke) {
    // Press and release are posted apart for the same reason as in clickAt().
    post([=] { strike(QEvent::KeyPress, stroke); });
    post([=] { strike(QEvent::KeyRelease, stroke); });
}

// Menus, as Qt shows them

struct Menu {
    struct Item {
        std::string title;
        QRect place;
    };

    // The places of the items are in the coordinates of this widget.
    QWidget* widget = nullptr;
    std::vector<Item> items;  // without submenus
};

// A template, because QMenu and QMenuBar each have their own actionGeometry().
void listActions(Menu& menu, const auto& widget) {
    for (QAction* action : widget.actions()) {
        // The part after the tab is the shortcut.
        QString text = action->text().section('\t', 0, 0);
        // "&Save && Quit" becomes "Save & Quit": the double sign is put aside as \1, so that
        // removing the mnemonic signs doesn't take it.
        text.replace("&&", "\1").remove('&').replace('\1', '&');
        // Separators without a text are left out.
        if (!text.isEmpty()) menu.items.push_back({fromQt(text), widget.actionGeometry(action)});
    }
}

// The open one, or the menu bar
Menu findMenu() {
    Menu menu{.widget = QApplication::activePopupWidget()};
    if (const auto* open = qobject_cast<QMenu*>(menu.widget)) {
        listActions(menu, *open);
    } else if (auto* list = menu.widget ? menu.widget->findChild<QListWidget*>() : nullptr) {  // of a combo box
        // visualItemRect() counts from the viewport, not from the list.
        menu.widget = list->viewport();
        for (int i = 0; i < list->count(); ++i) {
            menu.items.push_back({fromQt(list->item(i)->text()), list->visualItemRect(list->item(i))});
        }
    } else {
        // A dialog without a menu bar uses that of the nearest parent that has one.
        for (Window* window = findWindow({}); window && !menu.widget; window = window->impl().parent.get()) {
            menu.widget = window->impl().bar;
        }
        for (Window* window : Window::Impl::all()) {  // the user can also click into the menu bar of another window
            if (!menu.widget && !modalWindow() && window->isVisible()) menu.widget = window->impl().bar;
        }
        // If no bar was found, the cast gives null and the list stays empty; clickMenu() then
        // reports the failure.
        if (const auto* bar = qobject_cast<QMenuBar*>(menu.widget)) listActions(menu, *bar);
    }
    return menu;
}

// Clicks the first item on that way, whose title may contain slashes, too, and returns the rest of the way.
std::string clickMenu(const std::string& way, std::string& failure) {
    const Menu menu = findMenu();
    for (const auto& [title, place] : menu.items) {
        // The slash on both sides makes whole titles match: "Open" doesn't match "Open recent/A",
        // but "Input/Output" matches "Input/Output/Mute". Items with an empty rectangle have no
        // place to click.
        if (!(way + '/').starts_with(title + '/') || place.isEmpty()) continue;
        clickAt(menu.widget->window()->windowHandle(), menu.widget->mapTo(menu.widget->window(), place.center()),
                Qt::LeftButton);
        // "File/Save" leaves "Save", from position 5. For "Save" alone, min() gives 4 instead of
        // 5, since substr() throws beyond the end; the empty rest ends the loop in pick().
        return way.substr(std::min(title.size() + 1, way.size()));
    }
    failure = FormatString("no menu item \"%s\"; there are:", way);
    for (const Menu::Item& item : menu.items) failure += " \"" + item.title + '"';
    return {};
}

// Reports

std::string className(const View& view) {
    int status = 0;
    // __cxa_demangle() allocates with malloc(), so the name has to be released with free().
    const std::unique_ptr<char, void (*)(void*)> name(
        abi::__cxa_demangle(typeid(view).name(), nullptr, nullptr, &status), std::free);
    const std::string full = name ? name.get() : typeid(view).name();
    // "platform::Button" gives "Button". Without a colon, npos + 1 is 0 and the whole name
    // remains.
    return full.substr(full.rfind(':') + 1);
}

void describe(const View& view, size_t depth, std::string& into) {
    const Rect r = view.frame();
    // A child of the root gives a line such as: two spaces, then 7 Button (10, 20, 80, 24)
    // disabled "OK". Hidden children are listed as well, unlike in readControls().
    AppendFormat(into, "%s%d %s (%g, %g, %g, %g)", std::string(depth * 2, ' '), view.tag, className(view), r.x, r.y,
                 r.w, r.h);
    if (view.hidden()) into += " hidden";
    if (!view.enabled()) into += " disabled";
    if (view.window() && view.window()->focus() == &view) into += " focus";
    if (view.impl().text) AppendFormat(into, " \"%s\"", view.impl().text());
    into += '\n';
    for (const View* child : view.children()) describe(*child, depth + 1, into);
}

// Adds the texts of controls, also those that Qt draws, and their tool tips.
void readControls(const View& view, std::vector<Caption>& into) {
    if (view.hidden()) return;
    const Point corner = view.toWindow({});
    const Rect place{corner.x, corner.y, view.bounds().w, view.bounds().h};
    // The function `text` may be unset, and calling it then would throw. The place is the whole
    // view, not just the letters.
    if (const std::string text = view.impl().text ? view.impl().text() : ""; !text.empty())
        into.push_back({text, place});
    const QString tip = view.impl().widget->toolTip();
    if (!tip.isEmpty()) into.push_back({fromQt(tip), place});
    for (const View* child : view.children()) readControls(*child, into);
}

std::string nameOf(const Target& target) { return FormatString("view %d in window \"%s\"", target.tag, target.window); }

// Filled in when an object is made, so one made before the script and one after it can be
// compared.
struct Counts {
    std::vector<Window*> windows = Window::Impl::all();
    int views = View::Impl::alive, timers = loop::armedTimers();
};

void closeAllBut(const std::vector<Window*>& stay) {
    // Goes through a copy, since closing changes the list itself.
    for (Window* window : std::vector(Window::Impl::all())) {
        const auto& all = Window::Impl::all();  // closing a window may have deleted others
        // The pointer may be stale, so it is only compared until it is known to be in the current
        // list.
        const bool open = std::find(all.begin(), all.end(), window) != all.end();
        if (open && std::find(stay.begin(), stay.end(), window) == stay.end()) window->close();
    }
}

// Posts the input and doesn't wait for it: it may open a modal dialog, in which the script goes on.
void at(Driver& driver, const Target& target, std::function<void(const Spot&)> act) {
    // The target and the action are copied, because at() returns before this runs. The driver is
    // held by reference and has to live until then.
    post([&driver, target, act = std::move(act)] {
        if (const auto spot = find(target)) {
            act(*spot);
        } else {
            driver.fail("there is no " + nameOf(target));
        }
    });
}

// If onMain() has shown a window, waits until it has the keyboard.
void settleActivation(Driver& driver) {
    bool asked = false;
    // Keys go to the window that has the keyboard when they arrive. Without the wait, the first
    // ones could go to the window before.
    postWait([&] { asked = awaitedKeyWindow().get(); });
    if (asked) driver.settle();
}

}  // namespace

void Driver::click(const Target& target, int button, unsigned mods, int count) {
    at(*this, target, [=](const Spot& spot) {
        // Adds to the modifiers that are already held, and keeps the old state for later.
        const auto before = std::exchange(hand.mods, hand.mods | toQtMods(mods));
        clickAt(spot.window, spot.local, kButtons[button], count);
        // Posted, so that it runs after the presses and releases that clickAt() has posted.
        // Restored at once, the modifiers would be gone before the press.
        post([before] { hand.mods = before; });
    });
    settle();
}

void Driver::press(const Target& target, int button) {
    at(*this, target, [=](const Spot& spot) {
        hand.time += kBetweenClicks;
        mouse(spot.window, spot.local, QEvent::MouseMove);
        // The button stays down until releaseButton(), or until runDriven() cleans up.
        mouse(spot.window, spot.local, QEvent::MouseButtonPress, kButtons[button]);
    });
    settle();
}

void Driver::moveTo(const Target& target) {
    // If a button is down, this is a drag and goes to the window of the press.
    at(*this, target, [](const Spot& spot) { mouse(spot.window, spot.local, QEvent::MouseMove); });
    settle();
}

void Driver::releaseButton() {
    post(releaseAll);
    settle();
}

void Driver::drag(const Target& from, const Target& to, int steps) {
    press(from);
    for (int i = 1; i <= steps; ++i) {
        // The target is looked up again in each step, so the drag follows a view that moves
        // meanwhile.
        at(*this, to, [=](const Spot& spot) {
            if (!hand.window) return;
            // The target may be in another window, so its place is converted to the window that
            // the pointer is in.
            const QPointF end = spot.local + spot.window->position() - hand.window->position();
            // Goes the remaining way divided by the remaining steps. From 0 to 100 in 4 steps,
            // that is 100/4, 75/3, 50/2 and 25/1, so the last step ends exactly on the target.
            mouse(hand.window, hand.place + (end - hand.place) / (steps - i + 1), QEvent::MouseMove);
        });
        settle();
    }
    releaseButton();
}

void Driver::wheel(const Target& target, double dx, double dy, bool precise) {
    at(*this, target, [=](const Spot& spot) {
        mouse(spot.window, spot.local, QEvent::MouseMove);
        const QPointF delta(dx, dy);
        // Qt counts 120 for one notch, so a dy of -3 becomes -360. The distance in pixels is
        // filled in only for precise scrolling.
        QWheelEvent event(spot.local, spot.local + spot.window->position(), precise ? delta.toPoint() : QPoint(),
                          (delta * 120).toPoint(), hand.held, hand.mods, Qt::NoScrollPhase, false);
        // Sent directly, since qt_handleMouseEvent() has no parameter for a wheel distance.
        QCoreApplication::sendEvent(spot.window, &event);
    });
    settle();
}

void Driver::key(const std::string& chord) {
    settleActivation(*this);
    std::vector<Keystroke> held;
    std::string_view rest = chord;
    // The search starts at 1, so that a plus sign can be the key itself: "Ctrl++" holds Ctrl and
    // leaves "+".
    while (rest.size() > 1 && rest.find('+', 1) != std::string_view::npos) {
        held.push_back(strokeOf(TakeUntil(rest, "+")));
        rest.remove_prefix(1);
    }
    for (const Keystroke& modifier : held) post([=] { strike(QEvent::KeyPress, modifier); });
    typeKey(strokeOf(rest));
    // Releases in reverse order, as a hand would. The condition tests i before lowering it, so the
    // loop also ends properly at 0 and with nothing held.
    for (size_t i = held.size(); i-- > 0;) post([modifier = held[i]] { strike(QEvent::KeyRelease, modifier); });
    settle();
}

void Driver::type(const std::string& text) {
    settleActivation(*this);
    // Goes by whole code points, so a character that takes two UTF-16 units stays one stroke.
    for (const char32_t c : toQt(text).toUcs4()) {
        // Shift isn't pressed for capitals: "A" and "a" are the same key with different texts.
        typeKey(c == '\n' ? strokeOf("Return")
                          : Keystroke{static_cast<int>(QChar::toUpper(c)), QString::fromUcs4(&c, 1)});
    }
    settle();
}

void Driver::pick(const std::string& menuPath) {
    for (std::string rest = menuPath; !rest.empty();) {
        std::string failure;
        // Waits only for the search. The click itself is posted, so a dialog that it opens doesn't
        // block this call.
        postWait([&] { rest = clickMenu(rest, failure); });
        if (!failure.empty()) fail(failure);
        // Lets the submenu open, since the next round looks for its item in the open menu. After a
        // failure, the rest is empty and the loop ends.
        settle();
    }
}

void Driver::dropFiles(const Target& target, const std::vector<std::string>& paths) {
    at(*this, target, [=](const Spot& spot) {
        // May live on the stack, because sendEvent() returns only after the event is handled.
        QMimeData data;
        QList<QUrl> urls;
        for (const std::string& path : paths) urls << QUrl::fromLocalFile(toQt(path));
        data.setUrls(urls);
        const QPoint place = spot.local.toPoint();
        QDragEnterEvent enter(place, Qt::CopyAction, &data, Qt::LeftButton, hand.mods);
        QCoreApplication::sendEvent(spot.window, &enter);
        QDragMoveEvent move(place, Qt::CopyAction, &data, Qt::LeftButton, hand.mods);
        QCoreApplication::sendEvent(spot.window, &move);
        // A drop follows only if the window has accepted the move. Otherwise the drag leaves, and
        // no failure is noted.
        if (move.isAccepted()) {
            QDropEvent drop(spot.local, Qt::CopyAction, &data, Qt::LeftButton, hand.mods);
            QCoreApplication::sendEvent(spot.window, &drop);
        } else {
            QDragLeaveEvent leave;
            QCoreApplication::sendEvent(spot.window, &leave);
        }
    });
    settle();
}

void Driver::settle() {
    const auto start = Clock::now();
    int needed = 2;  // how many times in a row nothing may happen
    // A program that keeps its loop busy, for instance with an animation, makes this last for the
    // whole of kPatience.
    for (int quiet = 0; quiet < needed && Clock::now() < start + kPatience;) {
        uint64_t before = 0, after = 0;
        postWait([&] { before = loop::events(); });
        std::this_thread::sleep_for(1ms);  // gives other processes, such as the desktop, time to answer
        bool waits = false;
        postWait([&] {
            after = loop::events();
            const Window* asked = awaitedKeyWindow().get();
            // Holds the count at 0 while the awaited window is visible but doesn't have the
            // keyboard yet.
            waits = asked && asked->isVisible() && !asked->isKey();
            if (waits || (asked && QGuiApplication::platformName() == "xcb")) needed = kQuietAfterActivation;
        });
        // Counts of 40 and then 41 mean a quiet round; 42 means that something else happened, and
        // the count starts again.
        quiet = after - before == 1 && !waits ? quiet + 1 : 0;  // the second postWait counts as one event
    }
    // Forgets the window even if it never got the keyboard, so that the next call doesn't wait for
    // it again.
    postWait([] { awaitedKeyWindow() = {}; });
}

bool Driver::waitFor(const std::function<bool()>& condition, int ms) {
    const auto end = Clock::now() + std::chrono::milliseconds(ms);
    // The pause comes after the check, so the condition is tested at least once, even if ms is 0.
    for (bool met = false;; std::this_thread::sleep_for(2ms)) {
        postWait([&] { met = condition(); });
        if (met || Clock::now() > end) return met;
    }
}

// Returns when the call has ended, so a call that runs a modal dialog holds up the script until
// the dialog closes.
void Driver::onMain(const std::function<void()>& call) { postWait(call); }

std::string Driver::tree(const Target& target) {
    std::string result;
    postWait([&] {
        // A target that isn't found gives an empty text, not a failure.
        if (const auto spot = find(target)) describe(*spot->view, 0, result);
    });
    return result;
}

std::vector<Caption> Driver::read(const Target& target) {
    std::vector<Caption> captions;
    postWait([&] {
        const auto spot = find(target);
        if (!spot) return;
        QWidget* const widget = spot->view->impl().widget;
        const double scale = widget->devicePixelRatio();
        const Point corner = spot->view->toWindow({});
        const Painter::Impl::Reader reader = [&](const QString& text, Rect at) {
            // The reader gets device pixels: at a scale of 2, an x of 100 is 50 in the view. The
            // corner then makes it a place in the window.
            captions.push_back(
                {fromQt(text), {corner.x + at.x / scale, corner.y + at.y / scale, at.w / scale, at.h / scale}});
        };
        Painter::Impl::reader = &reader;
        // Taking a picture makes the views paint, and the painter reports its texts to the reader
        // meanwhile. The picture isn't used.
        widget->grab();
        // The reader is a local object, so the shared pointer to it must not outlast this call.
        Painter::Impl::reader = nullptr;
        readControls(*spot->view, captions);
        for (Caption& caption : captions) {
            const Rect& at = caption.place;
            // Asks the view at the centre of the text, which may be a child of the one that was
            // read. Where there is none, the text counts as disabled.
            const View* const view = viewAt(*spot->owner->content(), {at.x + at.w / 2, at.y + at.h / 2});
            caption.enabled = view && view->enabled();
        }
    });
    return captions;
}

bool Driver::grab(const Target& target, const std::string& pngPath) {
    bool written = false;
    postWait([&] {
        const auto spot = find(target);
        if (!spot) return fail("there is no " + nameOf(target) + " to take a picture of");
        QWidget* const whole = spot->owner->impl().widget;
        // Without a tag, the picture shows the whole window, including its menu bar, and not just
        // the content.
        const QWidget* const part = target.tag ? spot->view->impl().widget : whole;
        written = whole->grab(QRect(part->mapTo(whole, QPoint()), part->size())).save(toQt(pngPath), "PNG");
    });
    return written;
}

void Driver::fail(const std::string& why) {
    // Called from both threads, so the text is added on the main thread.
    postWait([&] {
        std::fprintf(stderr, "driver: %s\n", why.c_str());
        failures_ += why + '\n';
    });
}

std::string Driver::takeFailures() { return std::exchange(failures_, {}); }

int runDriven(std::function<void(Driver&)> script) {
    std::optional<App> own;
    // Uses the App that exists already, or makes one that lasts until this function returns.
    if (!app()) own.emplace("driven");
    // The script may go on without windows.
    const auto quitRule = std::exchange(app()->quitAfterLastWindow, [] { return false; });
    // Windows that are open now stay open at the end and don't count as left over.
    const Counts before;
    Driver driver;
    std::thread user([&] {
        // Lets the events of the start pass before the script begins.
        driver.settle();
        script(driver);
        driver.settle();
        post([&] {
            // The script may have ended with a button down.
            releaseAll();
            closeAllBut(before.windows);
            app()->quit();
        });
    });
    app()->run();
    // The thread uses the locals of this function by reference, so it has to end before they do.
    user.join();
    app()->quitAfterLastWindow = quitRule;

    const Counts after;
    // Only an increase is a failure; the script may close what was there before.
    if (after.windows.size() > before.windows.size()) driver.fail("a window is left");
    if (after.views > before.views) driver.fail("a view is left");
    if (after.timers > before.timers) driver.fail("a timer is left");
    // The reasons have already been printed by fail(), so the exit code is enough here.
    return driver.takeFailures().empty() ? 0 : 1;
}

}  // namespace platform

#endif
