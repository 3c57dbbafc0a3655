/*
 * Shows windows on a running event loop and checks their frames, keyboard focus, closing, modality
 * and quitting, and the driver that clicks in them. Many tests make an App first, then a Log, then
 * windows and views that append strings to that log, so the order of callbacks can be compared.
 * Changes that arrive later are awaited with turnUntil, which turns the loop until a condition
 * holds. Under runDriven, a lambda plays the user through a Driver while the loop runs, and
 * reaches windows through onMain or post. Its result is 0 if there was nothing to complain about.
 */
#include "platform/window.h"

#include <QMoveEvent>
#include <QWindow>
#include <clocale>
#include <cstdlib>
#include <thread>

#include <gmock/gmock.h>

#include "platform/windows/window_impl.h"
#include "tests/platform/recorder.h"
#include "tests/support/scratch.h"

using namespace platform;
using testing::ElementsAre;

namespace {

// Logs changes of the keyboard focus under the window's name, but only counts resizes, so that
// comparisons of the whole log don't depend on them. The comma expression in shouldClose logs the
// question and then refuses.
struct LoudWindow : TestWindow {
    LoudWindow(Log& log, std::string name) : log(log), name(std::move(name)) {}
    void becameKey() override { log.push_back(name + " key"); }
    void resignedKey() override { log.push_back(name + " not key"); }
    void resized() override { ++resizes; }
    bool shouldClose() override { return log.push_back(name + " may close?"), false; }

    // A reference, so the Log must be declared before the windows: locals are destroyed in reverse
    // order.
    Log& log;
    const std::string name;
    int resizes = 0;
};

}  // namespace

TEST(Window, FramesAreExactAndToldAtOnce) {
    App app("test");
    Log log;
    const auto window = makeRef<LoudWindow>(log, "window");
    const auto view = makeRef<Recorder>(log, "content");
    window->setContent(view);
    // The view was made without a frame, so this size comes from the window's content area.
    EXPECT_EQ(view->frame(), (Rect{0, 0, 300, 200}));
    log.clear();
    // Runs once hidden and once shown. The sides differ, 250 and then 150, so that the second
    // setFrame is a real change too.
    for (const bool shown : {false, true}) {
        if (shown) window->show();
        const double side = shown ? 150 : 250;
        window->setFrame({20, 30, side, side});
        EXPECT_THAT(log, testing::Contains("content: frame"));
        // No turn of the loop lies between setFrame and this check, so resized() must be called
        // directly. The exchange sets the count back to 0, and in the second pass the 1 therefore
        // also shows that show() itself reported no resize.
        EXPECT_EQ(std::exchange(window->resizes, 0), 1);
        EXPECT_EQ(window->frame(), (Rect{20, 30, side, side}));
        const Rect inside = window->contentFor(window->frame());
        EXPECT_EQ(view->frame(), (Rect{0, 0, inside.w, inside.h}));
        EXPECT_EQ(view->toScreen({}), (Point{inside.x, inside.y}));
        log.clear();
    }
}

TEST(Window, ShowsWhereItWasPut) {
    App app("test");
    const auto show = [](Window& window) {
        window.show();
        // The window may get the keyboard focus before it knows the size of its title bar.
        EXPECT_TRUE(turnUntil([&] { return window.isKey() && window.contentFor(window.frame()) != window.frame(); }));
    };
    const auto first = makeRef<TestWindow>();
    show(*first);
    const Rect frame{50, 60, 300, 200};
    // The level is set before the window is shown, and each window lives for one pass, so no level
    // can disturb the next.
    for (const Window::Level level : {Window::Level::Normal, Window::Level::Modal, Window::Level::Floating}) {
        const auto window = makeRef<TestWindow>();
        window->setFrame(frame);
        window->setLevel(level);
        show(*window);
        EXPECT_EQ(window->frame(), frame);
    }
}

// While a window appears, window managers may move it temporarily. Qt reports these positions, too.
TEST(Window, StaysWhereItWasPutWhileItAppears) {
    App app("test");
    // Both have the same corner, so the move to (0, 0) below fits neither of them.
    const Rect frame{50, 60, 300, 200}, larger{50, 60, 320, 220};
    const auto window = makeRef<Window>(frame, Window::Plain);
    const auto tellOfPlaceOnTheWay = [&] {
        // The first point is the new position, the second the old one. sendEvent delivers the
        // event before it returns, and windowHandle() needs the native window, so show() must come
        // first.
        QMoveEvent move({0, 0}, {50, 60});
        QCoreApplication::sendEvent(window->impl().widget->windowHandle(), &move);
    };
    window->show();
    tellOfPlaceOnTheWay();
    EXPECT_EQ(window->frame(), frame);
    // A second frame while the window is still appearing: the newer one must win over the reported
    // position as well.
    window->setFrame(larger);
    tellOfPlaceOnTheWay();
    EXPECT_TRUE(turnUntil([&] { return window->impl().exposed && window->frame() == larger; }));
}

TEST(Window, KeyWindowsChangeInOrder) {
    App app("test");
    Log log;
    const auto first = makeRef<LoudWindow>(log, "first"), second = makeRef<LoudWindow>(log, "second");
    const Connection lost = first->lostKey.Connect([&] { log.push_back("signal"); });
    first->show();
    // Without this wait, the second window could take the keyboard before the first ever had it,
    // and the log would lack "first key".
    EXPECT_TRUE(turnUntil([&] { return first->isKey(); }));
    second->show();
    EXPECT_TRUE(turnUntil([&] { return second->isKey(); }));
    second->orderOut();
    EXPECT_TRUE(turnUntil([&] { return first->isKey(); })) << "the keyboard goes back";
    for (const bool enabled : {false, true}) {
        first->setEnabled(enabled);
        // There is no turnUntil here: disabling takes the keyboard away at once, and enabling
        // gives it back at once.
        EXPECT_EQ(first->isKey(), enabled);
    }
    // The signal comes after resignedKey(). It appears twice because the first window loses the
    // keyboard twice, to the second window and by being disabled. The second window's loss has no
    // signal, since nothing is connected there.
    EXPECT_THAT(log, ElementsAre("first key", "first not key", "signal", "second key", "second not key", "first key",
                                 "first not key", "signal", "first key"));
}

// Pop-up windows close when the user turns to another window.
TEST(Window, GoesWhenItLosesTheKeys) {
    struct PopUp : TestWindow {
        void resignedKey() override { gone(); }
        std::function<void()> gone;
    };
    App app("test");
    const auto main = makeRef<TestWindow>();
    main->show();
    ASSERT_TRUE(turnUntil([&] { return main->isKey(); }));
    Ref<PopUp> popUp = makeRef<PopUp>();
    // Doesn't keep the window alive, so it can tell when the last reference is gone. The
    // conditions below ask it instead of popUp, which becomes null on the way.
    const Weak<PopUp> watched = popUp;
    // Closes the window and drops the test's reference while the window's own resignedKey() is
    // still running, which is the order of events that this test is about.
    popUp->gone = [&] {
        popUp->close();
        popUp = nullptr;
    };
    popUp->show();
    ASSERT_TRUE(turnUntil([&] { return watched->isKey(); }));
    main->show();
    EXPECT_TRUE(turnUntil([&] { return !watched && main->isKey(); }));
}

TEST(Window, ClosesWithItsChildrenDetached) {
    App app("test");
    Log log;
    const auto window = makeRef<TestWindow>(), child = makeRef<TestWindow>();
    const auto view = window->add(log, "view", {0, 0, 10, 10}, 1);
    window->addChild(*child);
    window->show();
    child->show();
    window->setFocus(view.get());
    // Showing and focusing have already logged lines, which would spoil the exact comparison
    // below.
    log.clear();
    const Connection closing = window->willClose.Connect([&] { log.push_back("closing"); });
    window->close();
    // The signal comes while the content is still there, then the view learns that it is gone, and
    // its loss of focus comes last.
    EXPECT_THAT(log, ElementsAre("closing", "view: gone", "view: blur"));
    // The child is detached, not closed with its parent.
    EXPECT_TRUE(child->isVisible());
    EXPECT_EQ(window->content(), nullptr);
    EXPECT_THAT(window->children(), ElementsAre());
}

TEST(Window, States) {
    struct StateWindow : TestWindow {
        explicit StateWindow(Log& l) : log(l) {}
        void restored() override { log.push_back("restored"); }
        bool shouldZoom() override { return log.push_back("zoom?"), mayZoom; }
        Log& log;
        bool mayZoom = false;
    };
    App app("test");
    Log log;
    const auto window = makeRef<StateWindow>(log);
    const Connection minimises = window->willMinimise.Connect([&] { log.push_back("minimises"); });
    window->show();
    ASSERT_TRUE(turnUntil([&] { return window->isKey(); }));

    window->setFullScreen(true);
    EXPECT_TRUE(turnUntil([&] { return window->content()->frame().w == mainScreen().frame.w; }));
    window->setFullScreen(false);
    // 300 is the width that the window had before it filled the screen.
    EXPECT_TRUE(turnUntil([&] { return window->content()->frame().w == 300; }));
    // mayZoom is still false, so the window is asked and stays as it was.
    window->zoom();
    EXPECT_FALSE(window->isZoomed());
    window->mayZoom = true;
    window->zoom();
    EXPECT_TRUE(window->isZoomed());
    // Zooming back asks as well, which makes the third "zoom?" in the log.
    window->zoom();
    window->minimise(true);
    EXPECT_FALSE(window->isVisible());
    // Activating the program brings the minimised window back, and restored() tells of it.
    app.activate();
    EXPECT_TRUE(window->isVisible());
    // Full screen leaves no line: it neither asks shouldZoom() nor counts as minimising or
    // restoring.
    EXPECT_THAT(log, ElementsAre("zoom?", "zoom?", "zoom?", "minimises", "restored"));
}

TEST(Window, ChildrenMoveAlongAndTipsTakeNothing) {
    App app("test");
    const auto window = makeRef<TestWindow>(), child = makeRef<TestWindow>();
    const auto tip = makeRef<Window>(Rect{60, 70, 50, 20}, Window::Plain, Window::Kind::Tip);
    window->show();
    child->show();
    tip->show();
    window->addChild(*child);
    EXPECT_TRUE(turnUntil([&] { return child->isKey(); }));
    EXPECT_EQ(runDriven([](Driver&) {}), 0);  // waits until all windows are on the screen
    EXPECT_FALSE(tip->isKey());
    // Read only now, when the windows have reached their places. A late move would otherwise be
    // mistaken for the child following its parent.
    const Rect before = child->frame(), at = window->frame();
    window->setFrame({at.x + 30, at.y + 40, at.w, at.h});
    EXPECT_TRUE(turnUntil([&] { return child->frame() == Rect{before.x + 30, before.y + 40, before.w, before.h}; }));
}

TEST(App, EndsWithItsLastWindowUnlessTheUserMinds) {
    App app("test");
    const auto window = makeRef<TestWindow>(), dialog = makeRef<TestWindow>();
    int asked = 0;
    // Refuses the first time and agrees the second. Closing the window asks nothing, as the dialog
    // is open; closing the dialog asks and is refused; showing and closing the window again asks
    // once more, and run() returns.
    app.mayQuit = [&](QuitCause) { return ++asked == 2; };
    window->show();
    dialog->show();
    post([&] { window->close(); });
    Timer later([&] {
        EXPECT_EQ(asked, 0) << "one is still open";
        dialog->close();
        // The inner post runs in a later turn, so the loop can deal with the refusal before the
        // window appears again.
        post([&] { post([&] { window->show(), window->close(); }); });
    });
    later.start(0.02);
    app.run();
    EXPECT_EQ(asked, 2);
}

TEST(App, NumbersKeepTheirPoint) {
    const RussianLocale russian;
    // LC_ALL overrides the other locale variables. It must be set before the App is made, and may
    // go afterwards, since the locale is then already chosen.
    setenv("LC_ALL", "ru_RU.UTF-8", 1);
    App app("test");  // Qt sets the user's locale
    unsetenv("LC_ALL");
    // Proves that the Russian locale is in use. Without it, the check of the point would also pass
    // in the plain C locale, as Russian numbers have a comma.
    EXPECT_STREQ(setlocale(LC_CTYPE, nullptr), "ru_RU.UTF-8");
    EXPECT_STREQ(localeconv()->decimal_point, ".");
}

// Qt reads the modality and the owner of a window only when the window is shown.
TEST(Modal, OnlyTheWindowAndItsChildrenTakeInput) {
    App app("test");
    Log log;
    const auto main = makeRef<TestWindow>(), dialog = makeRef<TestWindow>(), tool = makeRef<TestWindow>();
    int64_t tag = 0;
    // The name serves as title, by which the driver finds the window, and as prefix of the view's
    // log lines. The tags become 1, 2 and 3.
    for (const auto& [window, name] : {std::pair(main, "main"), {dialog, "dialog"}, {tool, "tool"}}) {
        window->setTitle(name);
        window->add(log, name, {0, 0, 50, 50}, ++tag);
        window->show();
    }
    const auto clickAll = [](Driver& user) {
        user.click({.window = "main", .tag = 1});
        user.click({.window = "dialog", .tag = 2});
        user.click({.window = "tool", .tag = 3});
    };
    // Empties the log and keeps the names of the views that were pressed: "dialog: down1" becomes
    // "dialog". Each call therefore tells only of the clicks since the last one.
    const auto pressed = [&] {
        Log names;
        for (const std::string& line : std::exchange(log, {})) {
            if (line.ends_with(": down1")) names.push_back(line.substr(0, line.find(':')));
        }
        return names;
    };
    const bool wasVisible = dialog->isVisible();
    EXPECT_EQ(runDriven([&](Driver& user) {
                  // runModal returns only after stopModal, with the number given there, so it is
                  // posted and the driver can go on clicking.
                  post([&] { EXPECT_EQ(runModal(*dialog), 7); });
                  EXPECT_TRUE(user.waitFor([&] { return modalWindow() == dialog.get(); }));
                  clickAll(user);
                  EXPECT_THAT(pressed(), ElementsAre("dialog"));
                  // The tool is already visible when it becomes a child, so it must start to take
                  // input without being shown again.
                  user.onMain([&] { dialog->addChild(*tool); });
                  clickAll(user);
                  EXPECT_THAT(pressed(), ElementsAre("dialog", "tool"));
                  user.onMain([&] { stopModal(*dialog, 7); });
                  user.settle();
                  clickAll(user);
                  EXPECT_THAT(pressed(), ElementsAre("main", "dialog", "tool"));
              }),
              0);
    EXPECT_EQ(dialog->isVisible(), wasVisible);

    {
        // Modal for as long as this object lives. pass() handles what is waiting and returns,
        // where runModal would stay.
        ModalSession session(*dialog);
        post([&] { log.push_back("call"); });
        session.pass();
        EXPECT_EQ(log.back(), "call");
        EXPECT_EQ(modalWindow(), dialog.get());
    }
    EXPECT_EQ(modalWindow(), nullptr);
}

TEST(Driver, WorksInsideDialogsAndReportsWhatIsLeft) {
    App app("test");
    Log log;
    const auto window = makeRef<TestWindow>();
    // The handler stays inside runModal until "ok" is pressed, so the driver's next steps happen
    // while this press is still being handled.
    window->add(log, "open", {0, 0, 50, 50}, 1)->pressed = [&] {
        const auto dialog = makeRef<TestWindow>();
        dialog->setTitle("Вопрос");
        dialog->setLevel(Window::Level::Modal);
        dialog->add(log, "ok", {0, 0, 50, 50}, 2)->pressed = [&] { stopModal(*modalWindow(), 1); };
        runModal(*dialog);
        log.push_back("closed");
        dialog->close();
    };
    window->show();
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.click({.tag = 1});
                  EXPECT_THAT(user.tree({}), testing::HasSubstr("2 Recorder (0, 0, 50, 50)"));
                  user.click({.window = "Вопрос", .tag = 2});
                  EXPECT_TRUE(user.waitFor([&] { return window->isKey(); })) << "the keyboard goes back";
              }),
              0);
    EXPECT_THAT(log, testing::Contains("closed"));

    Ref<View> kept;
    testing::internal::CaptureStderr();
    // Two complaints, but the result is 1, so it isn't a count. The failed click doesn't end the
    // lambda either: the view made after it is reported as left, because kept outlives the run.
    EXPECT_EQ(runDriven([&](Driver& user) {
                  user.click({.tag = 99});
                  user.onMain([&] { kept = makeRef<View>(); });
              }),
              1);
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_THAT(said, testing::HasSubstr("there is no view 99"));
    EXPECT_THAT(said, testing::HasSubstr("a view is left"));
}

TEST(Driver, TakesCommandsFromAShell) {
    const std::string fifo = ScratchFolder() + "/drive";
    setenv("PLATFORM_DRIVE", fifo.c_str(), 1);
    App app("test");
    Log log;
    const auto window = makeRef<TestWindow>();
    window->add(log, "view", {0, 0, 50, 50}, 12);
    window->show();
    startShellDriver();
    std::string answers;
    // app.run() occupies this thread until the shell sends "quit", so the shell needs its own. The
    // answers may be read only after join().
    std::thread shell([&] {
        // Cuts the path at its last slash to get the folder. The script opens drive.out once and
        // keeps it open, then writes one command at a time to drive and reads one line in return.
        answers = RunTool("cd " + fifo.substr(0, fifo.rfind('/')) +
                          R"( && exec 3< drive.out && ask() { echo "$1" > drive; read -r a <&3; echo "$a"; }
            ask 'click "" 12'; ask 'click "" 13'; ask 'nonsense'; ask 'shot '"$PWD"/picture.png; test -s picture.png; ask quit)");
    });
    app.run();
    shell.join();
    // One line for each command: 12 exists, 13 doesn't, and "nonsense" gets a description of the
    // commands, of which only the start is compared. The last two are for the picture and for
    // quitting.
    EXPECT_THAT(answers,
                testing::StartsWith("ok\nfailed: there is no view 13 in window \"\"\nfailed: click WINDOW ID"));
    EXPECT_THAT(answers, testing::EndsWith("\nok\nok\n"));
    EXPECT_THAT(log, testing::Contains("view: down1"));
}
