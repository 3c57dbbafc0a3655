/*
 * Tests how mouse, key, focus and cursor events travel from Qt to the views. Recorder views write
 * what they hear into one log, a driver script plays the user, and the tests mostly compare the
 * log with an exact sequence. Where a detail such as a scan code or the repeat flag matters, a
 * test builds the Qt event itself and sends it to the window. The log is emptied when a script
 * starts, so what came before has to be checked before the next script.
 */
#include "platform/events.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMouseEvent>
#include <QToolTip>
#include <QWindow>

#include <gmock/gmock.h>

#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"
#include "tests/platform/recorder.h"

using namespace platform;
using testing::ElementsAre;

namespace {

class Events : public testing::Test {
protected:
    App app{"test"};
    // Stands before the window and the views, because the views are built with it.
    Log log;
    const Ref<TestWindow> window = makeRef<TestWindow>();
    const Ref<Recorder> left = window->add(log, "left", {10, 10, 50, 50}, 1);
    const Ref<Recorder> right = window->add(log, "right", {100, 10, 50, 50}, 2);

    void SetUp() override { window->show(); }

    void drive(const std::function<void(Driver&)>& script) {
        // Drops what showing the window, moving the focus or an earlier script has logged, so that
        // a list covers one script.
        log.clear();
        EXPECT_EQ(runDriven(script), 0);
    }
};

}  // namespace

TEST_F(Events, PressGoesUpUntilTakenAndItsViewHearsTheRest) {
    const auto inner = makeRef<Recorder>(log, "inner", Rect{10, 10, 10, 10}, 3);
    // A view that doesn't take the press passes it to its parent, so left hears the same down and
    // up after inner.
    inner->takes = false;
    left->insert(inner);
    drive([](Driver& user) {
        user.click({.tag = 3});
        // Dragged with button 1 from right to left. Until the release right alone gets the events,
        // even its own exit, and left hears "enter" only afterwards.
        user.drag({.tag = 2}, {.tag = 1}, 1);
    });
    EXPECT_THAT(log, ElementsAre("left: enter", "inner: enter", "inner: down1", "left: down1", "inner: up1",
                                 "left: up1", "inner: exit", "left: exit", "right: enter", "right: down1",
                                 "right: exit", "right: drag", "right: up1", "left: enter"))
        << "during a press no other view hears of the pointer";
    // The drag ends in the middle of left: 10 + 50 / 2 = 35 both ways. In right, whose corner is
    // at 100, 10, that is 35 - 100 = -65 and 35 - 10 = 25, so a pressed view must cope with
    // negative positions.
    EXPECT_EQ(right->lastMouse.window, (Point{35, 35}));
    EXPECT_EQ(right->fromWindow(right->lastMouse.window), (Point{-65, 25}));
}

TEST_F(Events, DoubleClickIsASecondPressWithCountTwo) {
    drive([](Driver& user) {
        // The digit in "down2" is the click count, not the button. The click with button 1 that
        // follows counts from one again, since the button has changed.
        user.click({.tag = 1}, 0, Shift, 2);
        user.click({.tag = 1}, 1);
    });
    EXPECT_THAT(log, ElementsAre("left: enter", "left: down1", "left: up1", "left: down2", "left: up2", "left: down1",
                                 "left: up1"));
    EXPECT_EQ(left->lastMouse.button, 1);
}

// Quick users click and press Delete again and again, while the next row moves under the pointer.
TEST_F(Events, KeySeparatesClicks) {
    // Without the key between them these two clicks could count as a double click and log "down2".
    drive([](Driver& user) {
        user.click({.tag = 1});
        user.key("Delete");
        user.click({.tag = 1});
    });
    EXPECT_THAT(log, ElementsAre("left: enter", "left: down1", "left: up1", "left: down1", "left: up1"));
}

TEST_F(Events, AClickThatClosesAMenuIsNoHalfOfADoubleClick) {
    // Opens a menu at a point of left, double-clicks the middle of left and returns a copy of the
    // log with just the presses on left. At 100, 100 the menu lies beside the click, at 10, 10
    // under it.
    const auto listPresses = [&](Point menuAt) {
        QMenu menu;
        // Keeps Qt from sending the press that closes the menu on to the widget below, so that at
        // most the second click can reach left.
        menu.setAttribute(Qt::WA_NoMouseReplay);
        menu.addAction("Копировать");
        menu.popup(toQt(left->toScreen(menuAt)).toPoint());
        drive([](Driver& user) { user.click({.tag = 1}, 0, 0, 2); });
        EXPECT_FALSE(menu.isVisible());
        std::erase_if(log, [](const std::string& line) { return !line.starts_with("left: down"); });
        return log;
    };
    // The remaining press must have the count 1, not 2: the click that closed the menu isn't its
    // first half.
    EXPECT_THAT(listPresses({100, 100}), ElementsAre("left: down1")) << "the first click was beside the menu";
    EXPECT_THAT(listPresses({10, 10}), ElementsAre()) << "the first click was on the item";
}

TEST_F(Events, ADoubleClickDoesNotHitWhatTakesThePlaceOfTheClickedView) {
    // Has the same frame as left and covers it. Its first press hides it, so the second click of
    // the pair finds left in its place.
    const auto front = window->add(log, "front", {10, 10, 50, 50}, 3);
    front->pressed = [&] { front->setHidden(true); };
    drive([](Driver& user) {
        user.click({.tag = 3}, 0, 0, 2);
        user.click({.tag = 1});
    });
    std::erase_if(log, [](const std::string& line) { return line.find("down") == std::string::npos; });
    // Three clicks, two presses: the second half of the double click reaches nobody, and the later
    // click on left counts as a first one.
    EXPECT_THAT(log, ElementsAre("front: down1", "left: down1"));
}

// If Qt doesn't see the release, it sends all moves to the pressed view until the next press.
TEST_F(Events, SwallowedReleaseLeavesNoButtonDown) {
    // Returning true swallows the event, here each release. The empty second argument means that
    // keys aren't filtered.
    EventFilter filter([](const MouseEvent& event) { return event.kind == MouseEvent::Up; }, {});
    right->logMoves = true;
    drive([](Driver& user) {
        user.click({.tag = 1});
        user.moveTo({.tag = 2});
    });
    // No "up" is logged, but the exit from left and the move in right show that left no longer
    // holds the pointer.
    EXPECT_THAT(log, ElementsAre("left: enter", "left: down1", "left: exit", "right: enter", "right: move"));
    EXPECT_FALSE(buttonHeld(0));
}

TEST_F(Events, CaptureTakesEverythingButTheMiddleButton) {
    // The capture starts inside the press and outlasts the release, so the later click on right is
    // heard by left.
    left->pressed = [&] { capture::take(*left); };
    left->logMoves = true;
    const auto other = makeRef<TestWindow>(Rect{400, 60, 100, 100});
    other->setTitle("other");
    other->add(log, "far", {0, 0, 100, 100}, 9);
    other->show(false);
    window->show();
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.click({.tag = 2});
        // Button 2 is the exception: right gets this click itself although left holds the capture.
        user.click({.tag = 2}, 2);
        user.moveTo({.window = "other", .tag = 9});
        // Giving the other window the keyboard is what ends the capture. The script waits for
        // that, or it could finish before "capture lost" is logged.
        user.onMain([&] { other->show(); });
        EXPECT_TRUE(user.waitFor([&] { return other->isKey(); }));
    });
    EXPECT_THAT(log, ElementsAre("left: enter", "left: move", "left: down1", "left: up1",  //
                                 "left: exit", "left: move", "left: down1", "left: up1",   //
                                 "right: down1", "right: up1", "left: move", "left: capture lost"))
        << "it ends when a window loses the keyboard";
    // The pointer is at 50, 50 in the other window, which is 400 + 50, 60 + 50 = 450, 110 on the
    // screen. Less the first window's corner, 50, 60, that gives 400, 50.
    EXPECT_EQ(left->lastMouse.window, (Point{400, 50})) << "in the holder's own window";
    EXPECT_EQ(capture::holder(), nullptr);
}

TEST_F(Events, TheEditEndsBeforeThePress) {
    // Right isn't focusable yet, so the second click leaves the focus where it is.
    left->focusable = true;
    drive([](Driver& user) {
        user.click({.tag = 1});
        user.click({.tag = 2});
    });
    EXPECT_EQ(window->focus(), left.get()) << "what doesn't want the keyboard leaves it";

    right->focusable = true;
    drive([](Driver& user) { user.click({.tag = 2}); });
    // The old view loses the focus before the new one gets it, and the press comes last, so its
    // handler already sees the finished edit.
    EXPECT_THAT(log, ElementsAre("left: blur", "right: focus", "right: down1", "right: up1"));

    // The edited view sends a command that removes the pressed view.
    right->edited = [&] { left->remove(); };
    drive([](Driver& user) { user.click({.tag = 1}); });
    // Left disappears while right gives up the focus. Neither the focus nor the press may reach it
    // after that, so the list ends with "gone".
    EXPECT_THAT(log, ElementsAre("right: exit", "left: enter", "right: blur", "left: exit", "left: gone"));
}

TEST_F(Events, FocusStaysWhereItIsRefusedAndWhenTheWindowLosesTheKeyboard) {
    // A stubborn view refuses to give the focus to another one, but can't refuse when the focus is
    // cleared with nullptr.
    left->focusable = right->focusable = left->stubborn = true;
    window->setFocus(left.get());
    const auto other = makeRef<TestWindow>();
    log.clear();
    EXPECT_FALSE(window->setFocus(right.get()));
    other->show();
    // The window loses the keyboard here, but its focused view must not hear a blur, as it keeps
    // the focus inside the window.
    drive([&](Driver& user) { EXPECT_TRUE(user.waitFor([&] { return other->isKey() && !window->isKey(); })); });
    EXPECT_THAT(log, ElementsAre());
    EXPECT_TRUE(window->setFocus(nullptr)) << "always works";
    EXPECT_THAT(log, ElementsAre("left: blur"));
}

TEST_F(Events, AHandlerMayDestroyItsOwnWindow) {
    // Captured by reference, so that the handler can drop the test's own reference while it runs.
    Ref<TestWindow> doomed = makeRef<TestWindow>();
    bool finished = false;
    // A weak reference, so the test doesn't itself keep the view alive and can see when it goes.
    const Weak<Recorder> button(doomed->add(log, "ok", {0, 0, 50, 50}, 5));
    button->pressed = [&] {
        doomed->close();
        doomed = nullptr;
        for (int i = 0; i < 20; ++i) runOnce(0);  // like a job that polls for events
        // The window is closed and released and the loop has turned 20 times, but the view must
        // stay until the call into it is over. After the script the weak reference has to be
        // empty.
        EXPECT_TRUE(button) << "alive until its handler has returned";
        finished = true;
    };
    doomed->show();
    drive([](Driver& user) { user.click({.tag = 5}); });
    EXPECT_TRUE(finished);
    EXPECT_FALSE(button);
}

TEST_F(Events, DiscardedInputReachesNobody) {
    log.clear();
    post([&] {
        // 20, 20 in the window and 70, 80 on the screen are the same point, inside left. The press
        // is sent from a posted job, so it comes up when the loop next turns, in discardInput.
        QMouseEvent press(QEvent::MouseButtonPress, {20, 20}, {70, 80}, Qt::LeftButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(left->impl().widget->window()->windowHandle(), &press);
    });
    discardInput();
    EXPECT_THAT(log, ElementsAre());
    // An ordinary click must work again afterwards, and with the count 1: the discarded press is
    // no first half of it.
    drive([](Driver& user) { user.click({.tag = 1}); });
    EXPECT_THAT(log, ElementsAre("left: enter", "left: down1", "left: up1"));
}

TEST_F(Events, AnOpenMenuTakesNoKeyState) {
    left->focusable = true;
    window->setFocus(left.get());
    // Waits until the window has the keyboard before losses are counted, so that a zero below says
    // something about the menu.
    EXPECT_TRUE(turnUntil([&] { return window->isKey(); }));
    int losses = 0, picks = 0;
    const Connection lost = window->lostKey.Connect([&] { ++losses; });
    QMenu menu;
    // In Qt's menu texts "&&" shows one ampersand, and what follows the tab is the shortcut. The
    // script therefore names the entry "More & more/Да".
    QObject::connect(menu.addMenu("More && more")->addAction("Да\tCtrl+D"), &QAction::triggered, [&] { ++picks; });
    menu.popup({100, 100});
    drive([](Driver& user) {
        user.pick("More & more/Да");
        // Typed after the menu has closed; left must still have the focus.
        user.key("a");
    });
    EXPECT_EQ(picks, 1);
    EXPECT_EQ(losses, 0);
    EXPECT_THAT(log, ElementsAre("left: key a"));
}

TEST_F(Events, CursorsLastUntilTheNextView) {
    // Without an override cursor the shape counts as the plain arrow.
    const auto shape = [] {
        const QCursor* cursor = QGuiApplication::overrideCursor();
        return cursor ? cursor->shape() : Qt::ArrowCursor;
    };
    left->pressed = [&] {
        Cursor::set(Cursor::Cross);
        EXPECT_EQ(shape(), Qt::CrossCursor);
        // Hiding lies on top of the cursor that was set: after unhide the cross is back, which the
        // script checks once the click is over.
        Cursor::hide();
        EXPECT_EQ(shape(), Qt::BlankCursor);
        Cursor::unhide();
    };
    const Cursor hand(Cursor::Hand);
    right->setCursor(&hand);
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.onMain([&] { EXPECT_EQ(shape(), Qt::CrossCursor); });
        user.moveTo({.tag = 2});
    });
    // Entering right removes the override; otherwise it would cover the hand that belongs to
    // right's own widget.
    EXPECT_EQ(QGuiApplication::overrideCursor(), nullptr);
    EXPECT_EQ(right->impl().widget->cursor().shape(), Qt::PointingHandCursor);
}

TEST_F(Events, ToolTipsShowPlainText) {
    // Qt shows a tip that looks like HTML as formatted text, so the brackets must reach it escaped
    // to be seen as typed.
    left->setToolTip("<b>Имя</b> файла");
    drive([](Driver& user) {
        user.moveTo({.tag = 1});
        EXPECT_TRUE(user.waitFor([] { return QToolTip::isVisible(); }));
        user.onMain([] { EXPECT_EQ(QToolTip::text().toStdString(), "&lt;b&gt;Имя&lt;/b&gt; файла"); });
    });
    // A tip that stayed open could disturb the next test.
    QToolTip::hideText();
}

// Keys

TEST_F(Events, AKeysRoad) {
    // Logs the stops of a key at the window and returns false at each, so that the key goes on to
    // the next one. Releases aren't logged, as they would mix second lines into the list.
    struct KeyWindow : TestWindow {
        explicit KeyWindow(Log& l) : log(l) {}
        bool keyEquivalent(const KeyEvent& event) override { return note("window: equivalent", event); }
        bool key(const KeyEvent& event) override { return note("window: key", event); }
        void escape() override { log.push_back("window: escape"); }
        bool note(const char* what, const KeyEvent& event) {
            if (event.kind == KeyEvent::Down) log.push_back(what);
            return false;
        }
        Log& log;
    };
    const auto typing = makeRef<KeyWindow>(log);
    const auto outer = typing->add(log, "outer", {0, 0, 100, 100}, 1);
    const auto inner = makeRef<Recorder>(log, "inner", Rect{0, 0, 50, 50}, 2);
    outer->insert(inner);
    for (const auto& view : {outer, inner}) {
        // The views refuse the key as well, so it travels the whole way up to the window.
        view->takesKeys = false;
        view->logEquivalents = true;
    }
    window->close();
    typing->show();
    typing->setFocus(inner.get());
    EventFilter filter({}, [&](const KeyEvent& event) {
        if (event.kind == KeyEvent::Down) log.push_back("filter");
        // The second key of the script, Left, has the code 123 and is swallowed here, which is why
        // the list ends with a lone "filter".
        return event.code == 123;
    });
    drive([](Driver& user) {
        user.key("Escape");
        user.key("Left");
    });
    // The filter comes first, then the shortcuts from the window down to the views, then the key
    // itself from the focused view upwards. Escape has its own call at the very end, after nobody
    // took the key.
    EXPECT_THAT(log, ElementsAre("filter", "window: equivalent", "inner: equivalent", "outer: equivalent",
                                 "inner: key ", "outer: key ", "window: key", "window: escape", "filter"));
}

// Otherwise the key that has closed a dialog would also close the window below.
TEST_F(Events, AHeldKeyRepeatsOnlyWhereItWasPressed) {
    const auto other = makeRef<TestWindow>();
    const Ref<Recorder> view = other->add(log, "other", {10, 10, 50, 50}, 3);
    for (const Ref<Recorder>& each : {left, view}) each->focusable = true;
    other->show();
    window->setFocus(left.get());
    other->setFocus(view.get());
    log.clear();
    // Pressed and repeated in the other window, then repeated in left, which must ignore it, then
    // repeated in the other window again: three of the four events arrive.
    for (const auto& [receiver, isRepeat] : {std::pair{view, false}, {view, true}, {left, true}, {view, true}}) {
        QKeyEvent event(QEvent::KeyPress, Qt::Key_W, {}, "w", isRepeat);
        QCoreApplication::sendEvent(receiver->impl().widget->window()->windowHandle(), &event);
    }
    EXPECT_THAT(log, ElementsAre("other: key w", "other: key w", "other: key w"));
}

TEST_F(Events, TabWalksThroughWhatTakesTheKeyboard) {
    const auto middle = window->add(log, "middle", {0, 100, 50, 50}, 3);
    const auto hidden = window->add(log, "hidden", {0, 100, 50, 50}, 4);
    left->focusable = right->focusable = middle->focusable = hidden->focusable = true;
    // The views refuse keys, so Tab isn't used up by the focused one and can move the focus.
    left->takesKeys = right->takesKeys = middle->takesKeys = false;
    hidden->setHidden(true);
    // Links left, middle and right into a ring. No backward links are set, yet Shift+Tab has to go
    // round the other way.
    left->nextKeyView = middle.get();
    middle->nextKeyView = right.get();
    right->nextKeyView = left.get();
    const auto walk = [&](const char* chord) {
        // A list of its own, because each call of drive empties the shared log.
        Log order;
        for (int i = 0; i < 3; ++i) {
            drive([&](Driver& user) { user.key(chord); });
            // The cast holds because the focus stays within the ring, which consists of Recorders.
            order.push_back(static_cast<Recorder*>(window->focus())->name);
        }
        return order;
    };
    window->setFocus(left.get());
    EXPECT_THAT(walk("Tab"), ElementsAre("middle", "right", "left"));
    EXPECT_THAT(walk("Shift+Tab"), ElementsAre("right", "middle", "left"));
}

TEST_F(Events, ShortcutsAreTheSameKeysUnderEveryLayout) {
    struct {
        const char* what;
        int qtKey;
        Qt::KeyboardModifiers mods;
        unsigned scan;
        const char* text;
        char16_t ch;
        int code;
        unsigned expected;
        const char* typed;
    } const cases[] = {
        {"Ctrl+C", Qt::Key_C, Qt::ControlModifier, 54, "\x03", 'C', 8, Command, ""},
        {"Alt+C, Russian", 0x421, Qt::AltModifier, 54, "с", 'C', 8, Option, "с"},
        {"Super+C, Russian", 0x421, Qt::MetaModifier, 54, "с", 'C', 8, ControlKey, "с"},
        {"Ctrl+C, Russian alone", 0x421, Qt::ControlModifier, 54, "", 'C', 8, Command, ""},
        {"without a scan code", 0x421, Qt::NoModifier, 0, "с", 'C', 8, 0, "с"},
        {"Shift+3", Qt::Key_NumberSign, Qt::ShiftModifier, 12, "#", '3', 20, Shift, "#"},
        {"Z on a German keyboard", Qt::Key_Z, Qt::NoModifier, 29, "z", 'Z', 16, 0, "z"},
        {"F2", Qt::Key_F2, Qt::NoModifier, 68, "", 0, 120, 0, ""},
        {"Return", Qt::Key_Return, Qt::NoModifier, 36, "\r", 0, 36, 0, ""},
    };
    left->focusable = true;
    window->setFocus(left.get());
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        QKeyEvent event(QEvent::KeyPress, c.qtKey, c.mods, c.scan, 0, 0, QString::fromUtf8(c.text));
        QCoreApplication::sendEvent(left->impl().widget->window(), &event);
        EXPECT_EQ(left->lastKey.ch, c.ch);
        EXPECT_EQ(left->lastKey.code, c.code);
        EXPECT_EQ(left->lastKey.mods, c.expected);
        EXPECT_EQ(left->lastKey.text, c.typed);
    }
    // The character and the key must agree in both directions: '?' is on key 44, and key 44 with
    // the first flag set gives '?'. Ж gets 0xFF instead of the key that types it on a Russian
    // keyboard.
    EXPECT_EQ(keyCodeFor(u'?'), 44);
    EXPECT_EQ(translateKey(44, true, false), u'?');
    EXPECT_EQ(translateKey(0, true, true), u'a');
    EXPECT_EQ(keyCodeFor(u'Ж'), 0xFF);
}

// Text fields and lists consist of embedded widgets.
TEST_F(Events, EmbeddedWidgetsGetWhatTheViewLeaves) {
    auto* edit = new QLineEdit;
    left->setFrame({10, 100, 200, 30});
    left->impl().embed(edit);
    // The view refuses clicks and keys, which is the condition for the embedded field to get them.
    left->takes = left->takesKeys = false;
    left->focusable = right->focusable = true;
    Log equivalents;
    // Returns false, so it just listens. It doesn't look at event.kind, and the single Ctrl+K of
    // the script is expected twice.
    EventFilter filter({}, [&](const KeyEvent& event) {
        if (event.mods == Command && event.ch == 'K') equivalents.push_back("K");
        return false;
    });
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.type("Привет, мир");
        user.key("Ctrl+K");
        // Hits the first word, "Привет". The double click selects it and Backspace removes it,
        // which leaves ", мир".
        user.click({.tag = 1, .at = Point{10, 15}}, 0, 0, 2);
        user.key("Backspace");
    });
    EXPECT_EQ(edit->text().toStdString(), ", мир") << "a double click selects the word";
    EXPECT_THAT(equivalents, ElementsAre("K", "K")) << "with the focus in a field, too";

    // Now the view keeps the keys, so "x" doesn't reach the field although it is embedded there.
    // "y" comes after the click on right, which has moved the focus away.
    left->takesKeys = true;
    drive([](Driver& user) {
        user.type("x");
        user.click({.tag = 2});
        user.type("y");
    });
    EXPECT_EQ(edit->text().toStdString(), ", мир");
    EXPECT_FALSE(edit->hasFocus());
}
