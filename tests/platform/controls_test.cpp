// Pull-down lists, sliders, bars, tabs and dates.
#include "platform/controls.h"

#include <gmock/gmock.h>

#include "platform/windows/loop_impl.h"
#include "tests/platform/recorder.h"

using namespace platform;
using testing::ElementsAre;

namespace {

struct List : PullDown {
    explicit List(Log& log) : PullDown({10, 10, 120, 24}), log(log) {
        tag = 1;
        menu = makeRef<Menu>();
        for (const char* title : {"one", "two", "three"}) {
            menu->items.push_back(makeRef<MenuItem>());
            menu->items.back()->title = title;
        }
    }
    // Each entry includes the item chosen at that moment. "closed two" before "picked two" thus
    // proves that the choice has already changed when the list closes.
    void note(const std::string& what) { log.push_back(what + " " + (chosen() ? chosen()->title : "-")); }
    void willOpen() override { note("opens"); }
    void didClose() override { note("closed"); }
    void picked() override { note("picked"); }
    Log& log;
};

// Counts the calls of changed(), which shows that setters are silent while the user's changes are
// reported.
template <class Base>
struct Counted : Base {
    explicit Counted(Rect frame) : Base(frame) { this->tag = 1; }
    void changed() override { ++changes; }
    int changes = 0;
};

struct TestSlider : Counted<Slider> {
    using Counted::Counted;
    void trackingEnded() override { ++ends; }
    int ends = 0;
};

struct TestStepper : Stepper {
    explicit TestStepper(Rect frame) : Stepper(frame) { tag = 1; }
    void stepped() override { values.push_back(value()); }
    std::vector<double> values;
};

struct Tabs : TabView {
    explicit Tabs(Log& log) : TabView(TabView::Tabs, {0, 0, 300, 200}), log(log) { tag = 1; }
    bool shouldSelect(int index) override { return index != forbidden; }
    // label() is empty for an index without a tab, so the log has "from  to a" when nothing was
    // selected before.
    void willSelect(int index) override { log.push_back("from " + label(selected()) + " to " + label(index)); }
    void didSelect(int index) override { log.push_back("at " + label(index)); }
    Log& log;
    // The index of a tab that refuses to be selected; -1 forbids none.
    int forbidden = -1;
};

struct Controls : testing::Test {
    template <class T>
    Ref<T> add(const Ref<T>& control) {
        window->content()->insert(control);
        return control;
    }
    void drive(const std::function<void(Driver&)>& script) {
        window->show();
        EXPECT_EQ(runDriven(script), 0);
    }

    App app{"test"};
    Log log;
    const Ref<TestWindow> window = makeRef<TestWindow>();
};

}  // namespace

TEST_F(Controls, PullDownListsTellOfTheNewItemWhenTheyClose) {
    const Ref<List> list = add(makeRef<List>(log));
    // Choosing from code logs nothing: the first entry is the "opens one" of the click below.
    list->choose(list->menu->items[0].get());
    drive([](Driver& user) {
        user.click({.tag = 1});
        user.pick("two");
        user.key("Space");
        user.key("Down");  // continues from the chosen item
        user.key("Return");
        user.key("Down");
        // Escape closes the list without "picked", and the choice stays at "three".
        user.key("Escape");
    });
    EXPECT_THAT(log, ElementsAre("opens one", "closed two", "picked two", "opens two", "closed three", "picked three",
                                 "opens three", "closed three"));
    EXPECT_TRUE(list->menu->items[2]->on);
    EXPECT_FALSE(list->menu->items[0]->on);
}

TEST_F(Controls, APressOnTheOpenListClosesIt) {
    add(makeRef<List>(log));
    drive([](Driver& user) {
        user.click({.tag = 1});
        // The press must not close the list and then open it again at once, which would add a
        // second "opens".
        user.click({.tag = 1});
    });
    EXPECT_THAT(log, ElementsAre("opens -", "closed -"));
}

TEST_F(Controls, ListsOpenOverModalWindows) {
    add(makeRef<List>(log));
    EXPECT_EQ(runDriven([&](Driver& user) {
                  // runModal() returns when the window is done, so it is posted to let the script
                  // go on. The window is not shown by drive() here.
                  post([&] { runModal(*window); });
                  user.settle();
                  user.click({.tag = 1});
                  user.pick("three");
              }),
              0);
    EXPECT_THAT(log, ElementsAre("opens -", "closed three", "picked three"));
}

TEST_F(Controls, SlidersFollowThePointerAndTheKeys) {
    const Ref<TestSlider> slider = add(makeRef<TestSlider>(Rect{10, 10, 216, 17}));
    slider->max = 100;
    slider->setValue(50);
    const Rect knob = slider->knob();
    // Away from the middle of the knob: pressing it there must not make it jump to the pointer.
    const Point onKnob{knob.x + 3, knob.y + 8};
    drive([&](Driver& user) {
        user.click({.tag = 1, .at = onKnob});
        user.onMain([&] {
            EXPECT_EQ(slider->changes, 0);
            EXPECT_EQ(slider->ends, 1);
        });
        user.drag({.tag = 1, .at = onKnob}, {.tag = 1, .at = Point{onKnob.x + 50, 0}});
        user.onMain([&] {
            // 50 points change the value by 25, so the knob travels 200 points over the range of
            // 100. That is the length of 216 less the knob itself.
            EXPECT_EQ(slider->value(), 75);
            EXPECT_EQ(slider->changes, 5);
            EXPECT_EQ(slider->ends, 2);
        });
        user.click({.tag = 1, .at = Point{8, 8}});
        user.onMain([&] { EXPECT_EQ(slider->value(), 0); });
        // Left takes back what Right added, so the 12 checked below is one small step plus one
        // page.
        for (const char* key : {"Up", "Right", "Left", "PageUp"}) user.key(key);
    });
    EXPECT_EQ(slider->value(), 12);

    // The direction follows from the frame, which is now higher than it is wide.
    slider->setFrame({10, 10, 17, 216});  // a vertical slider has its minimum at the bottom
    slider->setValue(0);
    EXPECT_EQ(slider->knob().bottom(), 216);
}

TEST_F(Controls, ScrollBarsMoveByKnobPageAndWheel) {
    const auto bar = add(makeRef<Counted<ScrollBar>>(Rect{10, 10, 15, 180}));
    bar->set(0, 0.5);
    // Half of the content is visible, so the knob takes 90 of the 180 points and has 90 left to
    // move in. The drag by 45 points gives 45 / 90 = 0.5.
    drive([&](Driver& user) {
        user.drag({.tag = 1, .at = Point{7, 10}}, {.tag = 1, .at = Point{7, 55}});
        user.onMain([&] { EXPECT_EQ(bar->value(), 0.5); });
        user.press({.tag = 1, .at = Point{7, 175}});
        user.onMain([&] { EXPECT_EQ(bar->value(), 1); });
        user.releaseButton();
        user.wheel({.tag = 1}, 0, 1);
        user.onMain([&] { EXPECT_EQ(bar->value(), 0.8); });
        user.onMain([&] { bar->set(0, 1); });  // everything is visible
        // There is nowhere to scroll, so this press changes nothing.
        user.press({.tag = 1, .at = Point{7, 175}});
    });
    EXPECT_EQ(bar->value(), 0);
    // Five for the moves of the drag, one for the page and one for the wheel. The calls of set()
    // aren't counted.
    EXPECT_EQ(bar->changes, 7);
}

TEST_F(Controls, SteppersRepeatWithinTheirRange) {
    const auto stepper = add(makeRef<TestStepper>(Rect{10, 10, 16, 22}));
    stepper->max = 3;
    // Above the maximum, so the value becomes 3.
    stepper->setValue(7);
    EXPECT_EQ(stepper->value(), 3);
    drive([&](Driver& user) {
        // The upper half steps up, but the value is already at its maximum, so stepped() isn't
        // called.
        user.click({.tag = 1, .at = Point{8, 4}});
        user.click({.tag = 1, .at = Point{8, 18}});
        // One click has already led from 3 to 2. Holding the button repeats the step until 0,
        // where it stops without further calls.
        user.press({.tag = 1, .at = Point{8, 18}});
        EXPECT_TRUE(user.waitFor([&] { return stepper->value() == 0; }));
    });
    EXPECT_THAT(stepper->values, ElementsAre(2, 1, 0));
}

TEST_F(Controls, TabsAskAndTellInOrder) {
    const Ref<Tabs> tabs = add(makeRef<Tabs>(log));
    // An index that is too high appends the tab. The first tab is selected as soon as it is
    // inserted, and the later ones don't change that.
    for (const char* label : {"a", "c"}) tabs->insert(9, label, makeRef<View>());
    tabs->insert(1, "x", makeRef<View>());
    tabs->setLabel(1, "b");
    EXPECT_THAT(log, ElementsAre("from  to a", "at a"));
    EXPECT_EQ(tabs->page(0)->frame(), tabs->contentRect());
    EXPECT_TRUE(tabs->page(1)->hidden());

    log.clear();
    tabs->forbidden = 2;
    // A tab is 24 points wider than its label. The clicks below land 5 points into the second and
    // the third tab.
    const double tabA = tabs->labelWidth(0) + 24, tabB = tabs->labelWidth(1) + 24;
    drive([&](Driver& user) {
        user.click({.tag = 1, .at = Point{tabs->insets.l + tabA + 5, 20}});
        // The third tab is forbidden: shouldSelect() refuses before willSelect() is called, so
        // nothing is logged. The same goes for Right, which would lead there from "b".
        user.click({.tag = 1, .at = Point{tabs->insets.l + tabA + tabB + 5, 20}});
        user.key("Right");
        user.key("Left");
    });
    EXPECT_THAT(log, ElementsAre("from a to b", "at b", "from b to a", "at a"));
    EXPECT_TRUE(tabs->page(1)->hidden());
    EXPECT_FALSE(tabs->page(0)->hidden());

    log.clear();
    tabs->forbidden = -1;
    tabs->select(7);  // too high, so the last tab is selected
    tabs->removeAt(0);
    // After the removal of "a", "c" is at index 1. It is selected, so "b" takes over, and as "c"
    // is already gone by then, the log has no name after "from".
    tabs->removeAt(1);
    EXPECT_THAT(log, ElementsAre("from a to c", "at c", "from  to b", "at b"));
    tabs->removeAt(0);
    EXPECT_EQ(tabs->selected(), -1);
}

TEST_F(Controls, DatesChangeByTheUserAlone) {
    const auto date = add(makeRef<Counted<DateField>>(Rect{10, 10, 150, 24}));
    date->setValue(1700000000);
    EXPECT_EQ(date->value(), 1700000000);
    EXPECT_EQ(date->changes, 0);
    drive([&](Driver& user) {
        user.onMain([&] { window->setFocus(date.get()); });
        user.key("Up");
        // 86400 seconds are one day: the keyboard starts at the day.
        user.onMain([&] { EXPECT_EQ(date->value(), 1700000000 + 86400); });
        user.type("7");
    });
    // One change for Up and one for the typed digit; setValue() adds none.
    EXPECT_EQ(date->changes, 2);
}

TEST_F(Controls, ABusyBarMovesWhileItIsSeen) {
    const auto bar = add(makeRef<ProgressBar>(Rect{10, 10, 100, 6}));
    bar->setBusy(true);
    drive([&](Driver& user) {
        EXPECT_TRUE(user.waitFor([] { return loop::armedTimers() > 0; }));
        user.onMain([&] {
            bar->setHidden(true);
            // The count covers the timers of the whole loop. It must be 0 as soon as the bar is
            // hidden, not some time later.
            EXPECT_EQ(loop::armedTimers(), 0);
        });
    });
}
