/*
 * Clicks, drags and keys are sent to real buttons in a test window, and the order of their
 * callbacks is compared with a list. Logged writes its callbacks with its title into the log of
 * the fixture, so one list shows how several buttons interact. add() numbers the buttons from 1,
 * and the scripts find them by that tag. A test adds its buttons first, then calls drive(), which
 * shows the window and runs the script, and looks at the log at the end.
 */
#include <gmock/gmock.h>

#include "platform/controls.h"
#include "tests/platform/recorder.h"

using namespace platform;
using testing::ElementsAre;

namespace {

struct Logged : Button {
    Logged(Log& log, std::string name, Rect frame, Shape shape) : Button(frame, shape), log(log) {
        setTitle(std::move(name));
    }
    void note(const std::string& what) { log.push_back(title() + ": " + what); }
    // The state has already changed when this is called, so on() gives the new one. The line is
    // logged before the command runs, since a command may close the window.
    void clicked() override {
        note(on() ? "clicked, on" : "clicked");
        if (command) command();
    }
    void trackingEnded() override { note("ended"); }
    void arrowPressed() override { note("arrow"); }

    Log& log;
    std::function<void()> command;
};

struct Buttons : testing::Test {
    // Tags and positions both come from count: the first button has tag 1 and its top at 40, the
    // second has tag 2 and its top at 70. At a height of 24 they don't overlap.
    Ref<Logged> add(const char* name, Button::Shape shape) {
        const auto made = makeRef<Logged>(log, name, Rect{10, 10 + 30.0 * ++count, 120, 24}, shape);
        made->tag = count;
        window->content()->insert(made);
        return made;
    }
    void drive(const std::function<void(Driver&)>& script) {
        window->show();
        EXPECT_EQ(runDriven(script), 0);
    }

    App app{"test"};
    // Declared before the window, so it is destroyed after it: the buttons hold a reference to it.
    Log log;
    int count = 0;
    const Ref<TestWindow> window = makeRef<TestWindow>();
};

}  // namespace

TEST_F(Buttons, AClickEndsInsideAndAPressAnywhere) {
    add("check", Button::CheckBox);
    const Ref<Logged> flat = add("flat", Button::Flat);
    drive([&](Driver& user) {
        user.click({.tag = 1});
        user.click({.tag = 1});
        // Released over another button: the press ends without a click, and the other button isn't
        // clicked either. This gives the third "check: ended".
        user.drag({.tag = 1}, {.tag = 2});
        user.press({.tag = 2});
        user.onMain([&] {
            EXPECT_TRUE(flat->pressed());
            flat->setHidden(true);  // the button never gets the release
        });
        user.releaseButton();
        user.onMain([&] { flat->setHidden(false); });
        user.moveTo({.tag = 2});
        user.onMain([&] { EXPECT_FALSE(flat->pressed()); });
    });
    EXPECT_THAT(log, ElementsAre("check: clicked, on", "check: ended", "check: clicked", "check: ended", "check: ended",
                                 "flat: ended"));
}

TEST_F(Buttons, SettersAndDisabledButtonsAreSilent) {
    const Ref<Logged> toggle = add("toggle", Button::Toggle);
    toggle->setOn(true);
    toggle->setEnabled(false);
    // Neither press() from code nor a click of the mouse may get through to a disabled button.
    toggle->press();
    drive([](Driver& user) { user.click({.tag = 1}); });
    EXPECT_TRUE(toggle->on());
    EXPECT_THAT(log, ElementsAre());
}

TEST_F(Buttons, ACommandMayCloseTheWindow) {
    const Ref<Logged> push = add("push", Button::Push);
    // The window closes in the middle of the click. "ended" still has to follow, and the button no
    // longer has a window afterwards.
    push->command = [&] { window->close(); };
    drive([](Driver& user) { user.click({.tag = 1}); });
    EXPECT_THAT(log, ElementsAre("push: clicked", "push: ended"));
    EXPECT_EQ(push->window(), nullptr);
}

TEST_F(Buttons, OneRadioButtonOfItsSiblingsIsOn) {
    const Ref<Logged> a = add("a", Button::Radio), b = add("b", Button::Radio), c = add("c", Button::Radio);
    a->setOn(true);
    b->setEnabled(false);
    drive([&](Driver& user) {
        user.click({.tag = 3});
        // A radio button that is on stays on when it is clicked again, but it still reports the
        // click.
        user.click({.tag = 3});
        user.key("Down");  // skips b, which is disabled, and wraps around
    });
    EXPECT_TRUE(a->on());
    EXPECT_FALSE(c->on());
    EXPECT_THAT(log,
                ElementsAre("c: clicked, on", "c: ended", "c: clicked, on", "c: ended", "a: clicked, on", "a: ended"));
}

TEST_F(Buttons, RadioButtonsOfTwoGroups) {
    const Ref<Logged> a = add("a", Button::Radio), b = add("b", Button::Radio), c = add("c", Button::Radio);
    // a and b stay in the default group. Clicking b therefore turns off a but not c, and Down goes
    // from b back to a instead of on to c.
    c->group = 1;
    a->setOn(true);
    c->setOn(true);
    drive([&](Driver& user) {
        user.click({.tag = 2});
        user.key("Down");
    });
    EXPECT_TRUE(a->on());
    EXPECT_FALSE(b->on());
    EXPECT_TRUE(c->on());
}

TEST_F(Buttons, AnArrowIsPressedOnItsOwn) {
    const Ref<Logged> button = add("add", Button::Flat);
    button->hasArrow = true;
    drive([](Driver& user) {
        // The button is 120 wide and its arrow takes the last 20: x = 100 hits the arrow, x = 99
        // the button itself. The arrow reports neither a click nor an end.
        user.click({.tag = 1, .at = Point{100, 12}});
        user.click({.tag = 1, .at = Point{99, 12}});
        user.key("Down");
    });
    EXPECT_THAT(log, ElementsAre("add: arrow", "add: clicked", "add: ended", "add: arrow"));
}

// A click on a tool doesn't give it the keyboard: Space then still belongs to the window, for example to start
// playback.
TEST_F(Buttons, SpaceIsTheWindowsAfterAClickOnATool) {
    add("loop", Button::Flat);
    add("snap", Button::Toggle);
    drive([](Driver& user) {
        for (const int tag : {1, 2}) {
            user.click({.tag = tag});
            user.key("Space");
        }
        // Moves the keyboard to "loop", so that this time Space presses a button.
        user.key("Shift+Tab");
        user.key("Space");
    });
    std::erase_if(log, [](const std::string& line) { return line.ends_with("ended"); });
    EXPECT_THAT(log, ElementsAre("loop: clicked", "snap: clicked, on", "loop: clicked"));
}

// Return presses the button that was reached with the keyboard. After a click it belongs to the window again.
TEST_F(Buttons, KeysPressThem) {
    add("OK", Button::Push)->keyEquivalent = Button::Return;
    add("Cancel", Button::Push)->keyEquivalent = Button::Escape;
    add("more", Button::Push);
    drive([](Driver& user) {
        user.key("Return");
        user.key("Escape");
        user.click({.tag = 3});
        // "more" was just clicked, yet Enter presses OK, the button for Return. Space does go to
        // "more", as a push button takes the keyboard when clicked. Shift+Tab then reaches Cancel,
        // and Return presses that instead of OK.
        user.key("Enter");
        user.key("Space");
        user.key("Shift+Tab");
        user.key("Return");
    });
    std::erase_if(log, [](const std::string& line) { return line.ends_with("ended"); });
    EXPECT_THAT(log, ElementsAre("OK: clicked", "Cancel: clicked", "more: clicked", "OK: clicked", "more: clicked",
                                 "Cancel: clicked"));
}
