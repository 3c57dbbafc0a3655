/*
 * Drives controls with a simulated user and checks the commands, callbacks and repaints that
 * follow. A test keeps its control on the stack, fills it in window.build, and hands Drive a
 * script that clicks, drags and types at given points. Changes made in the middle of a script go
 * through onMain. TakeCommands returns the commands since the last call and empties the list. The
 * points to click follow from the rectangles and sizes set in build, so the two have to be changed
 * together.
 */
#include "controls/help_overlay.h"
#include "controls/painted/level_meter.h"
#include "controls/painted/marker_bar.h"
#include "controls/painted/tab_bar.h"
#include "controls/painted/two_point_picker.h"
#include "controls/toolbar/status_bar.h"
#include "tests/controls/controls_window.h"

using platform::Driver;
using platform::Point;
using platform::Rect;
using testing::ElementsAre;

namespace {

constexpr int kControl = 5;

class PaintedTest : public ControlsTest {
protected:
    void Show(LPaintControl& control, Rect at) {
        control.Attach(window, kControl);
        window.SetControlRect(kControl, at);
    }
    static platform::Target At(double x, double y) { return {.tag = kControl, .at = Point{x, y}}; }
};

// Notes the area of the latest paint. Each paint overwrites it, so a test has to clear it first to
// tell whether a paint took place at all.
struct Meter : LLevelMeterControl {
    void Paint(LPaintContext& context) override {
        LLevelMeterControl::Paint(context);
        painted = GetDirtyArea();
    }
    Rect painted;
};

}  // namespace

// Tabs

enum TabCommand { kSelecting = 20, kSelected, kClose, kMenu };

TEST_F(PaintedTest, TabsTellWhatTheUserWants) {
    LTabBar tabs;
    window.build = [&] {
        Show(tabs, {0, 0, 450, 30});
        tabs.tabWidth = 100;
        tabs.hasCloseBoxes = tabs.middleClickCloses = true;
        tabs.selectingCommand = kSelecting;
        tabs.selectedCommand = kSelected;
        tabs.closeCommand = kClose;
        tabs.menuCommand = kMenu;
        for (const char* name : {"Один", "Два", "Три"}) tabs.AddTab({.name = name});
        tabs.SelectTab(0);
    };
    std::vector<int> selected;
    window.command = [&](int) { selected.push_back(tabs.GetSelectedIndex()); };
    const auto closeBox = [](int tab) { return At(100 * tab + 90, 14); };
    Drive([&](Driver& user) {
        selected.clear();
        user.click(At(150, 14));
        user.click(At(150, 14));
        // Two clicks on tab 1 give one pair of commands, since the second click finds it selected
        // already. The index is still 0 at kSelecting and 1 at kSelected.
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kSelecting, kSelected));
        EXPECT_THAT(selected, ElementsAre(0, 1));

        user.press(closeBox(2));
        user.moveTo(closeBox(0));
        user.releaseButton();
        EXPECT_THAT(window.TakeCommands(), ElementsAre()) << "let go on another one";
        user.click(closeBox(2));
        EXPECT_EQ(tabs.GetCommandTab(), 2);
        user.click(At(50, 14), 2);
        EXPECT_EQ(tabs.GetCommandTab(), 0);
        user.click(At(150, 14), 1);
        EXPECT_EQ(tabs.GetCommandTab(), 1);
        // A close command only asks: the bar keeps its three tabs until RemoveTab is called, and
        // neither closing nor the menu moves the selection.
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kClose, kClose, kMenu));
        EXPECT_EQ(tabs.GetSelectedIndex(), 1);

        user.onMain([&] { tabs.RemoveTab(0); });
        EXPECT_EQ(tabs.GetTab(tabs.GetSelectedIndex()).name, "Два");
        user.key("Tab");
        user.key("Right");
        user.key("Right");
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kSelecting, kSelected));
        // Removing the selected tab at the end selects the one before it; an empty bar reports -1.
        user.onMain([&] { tabs.RemoveTab(1); });
        EXPECT_EQ(tabs.GetSelectedIndex(), 0);
        user.onMain([&] { tabs.RemoveTab(0); });
        EXPECT_EQ(tabs.GetSelectedIndex(), -1);
    });
}

TEST_F(PaintedTest, TabsSlideUntilOneIsWhole) {
    LTabBar tabs;
    window.build = [&] {
        Show(tabs, {0, 0, 248, 30});  // 200 points between the arrows
        tabs.tabWidth = 70;
        for (int i = 0; i < 10; ++i) tabs.AddTab({.name = std::to_string(i)});
        tabs.SelectTab(0);
    };
    Drive([&](Driver& user) {
        const auto tabAt = [&](double x) {
            user.click(At(x, 10));
            return tabs.GetSelectedIndex();
        };
        user.click(At(240, 10));  // the tabs stop on a whole tab after the slide
        // The arrows take 24 points each, so tabs show from 24 to 224. A whole tab at the right
        // arrow covers 154 to 224: 223 - 69 = 154 is still in it, 223 - 71 = 152 is in its
        // neighbour.
        const int last = tabAt(223);
        EXPECT_EQ(tabAt(223 - 69), last) << "the last one ends at the arrow";
        EXPECT_EQ(tabAt(223 - 71), last - 1);

        user.onMain([&] { tabs.SelectTab(9); });
        EXPECT_EQ(tabAt(223), 9);
        EXPECT_EQ(tabAt(154), 9) << "and no further";
        user.onMain([&] { window.SetControlRect(kControl, {0, 0, 148, 30}); });
        EXPECT_EQ(tabAt(120), 9) << "the selected one stays in sight";
    });
}

// Level meter

TEST_F(PaintedTest, MeterPaintsOnlyWhatChanged) {
    Meter meter;
    window.build = [&] { Show(meter, {0, 0, 480, 40}); };
    Drive([&](Driver& user) {
        const auto paintedFor = [&](std::vector<int8_t> levels) {
            // An empty rectangle afterwards means that nothing was painted. The paint comes after
            // SetLevels, so settle has to run before the result is read.
            meter.painted = {};
            user.onMain([&] { meter.SetLevels(levels); });
            user.settle();
            return meter.painted;
        };
        EXPECT_EQ(paintedFor({-28, -18}), (Rect{0, 0, 480, 40}));
        EXPECT_EQ(paintedFor({-28, -18}), Rect());
        // Each of the two levels has a row 20 high. The second rises from -18 to -8, and only the
        // stretch from 160 to 320 of its row is repainted.
        EXPECT_EQ(paintedFor({-28, -8}), (Rect{160, 20, 160, 20}));
        EXPECT_EQ(paintedFor({-128, 127}), (Rect{0, 20, 480, 20})) << "beyond both ends";
        EXPECT_EQ(paintedFor({}), (Rect{0, 0, 480, 40}));
    });
}

// Gradients

TEST_F(PaintedTest, PointsSnapToTheGridOnBothAxes) {
    LTwoPointPicker picker;
    std::string told;
    window.build = [&] {
        Show(picker, {0, 0, 212, 212});  // 200 points between the margins of 6
        picker.SetPoints({0, 0}, {1, 1});
        picker.onDragStart = [&] { told += '('; };
        picker.onChange = [&] { told += '.'; };
        picker.onDragEnd = [&] { told += ')'; };
    };
    Drive([&](Driver& user) {
        // Presses where the end point is now, so a drag starts on it wherever the last one left
        // it.
        const auto dragEndTo = [&](double x, double y) {
            const Point end = picker.GetEnd();
            user.press(At(6 + end.x * 200, 6 + end.y * 200));
            user.moveTo(At(6 + x, 6 + y));
            user.releaseButton();
            return picker.GetEnd();
        };
        // 108 / 200 = 0.54 and 94 / 200 = 0.47 both lie near 0.5, so the point snaps. With 0.54
        // and 0.3 only x is near, and the point stays where it is.
        EXPECT_EQ(dragEndTo(108, 94), (Point{0.5, 0.5}));
        EXPECT_EQ(dragEndTo(108, 60), (Point{0.54, 0.3})) << "near on one axis only";
        EXPECT_EQ(dragEndTo(500, 105), (Point{1, 0.5})) << "from outside, too";
        EXPECT_EQ(told, "(.)(.)(.)");
        user.click(At(60, 150));
        EXPECT_EQ(told.size(), 9U) << "beside both";

        // The margins alone need 12 points, so 5 leave no span to turn a position into a fraction.
        user.onMain([&] { window.SetControlRect(kControl, {0, 0, 5, 5}); });
        user.drag(At(4, 4), At(1, 1));
        EXPECT_EQ(picker.GetStart(), (Point{0, 0})) << "no room to divide by";

        // The two lie 8 points apart, at 40 and 48 past the margin, and the press is exactly on
        // the end.
        user.onMain([&] {
            window.SetControlRect(kControl, {0, 0, 212, 212});
            picker.SetPoints({0.2, 0.3}, {0.24, 0.3});
        });
        user.drag(At(6 + 48, 6 + 60), At(6 + 140, 6 + 60));
        EXPECT_EQ(picker.GetEnd(), (Point{0.7, 0.3})) << "not the start, which is near, too";
    });
}

TEST_F(PaintedTest, MarkersStayInOrder) {
    LMarkerBarControl bar;
    window.build = [&] {
        Show(bar, {0, 0, 50, 216});  // 200 points between the margins of 8
        bar.SetMarkers({{1, {1, 0, 0}}, {0.25, {2, 0, 0}}, {0.25, {3, 0, 0}}});
        bar.newColor = {9, 0, 0};
    };
    // The red part serves as a marker's name, so the order can be read off.
    const auto colors = [&] {
        std::vector<int> reds;
        for (const LMarkerBarMarker& marker : bar.GetMarkers()) reds.push_back(marker.color.red);
        return reds;
    };
    Drive([&](Driver& user) {
        // Sorted by position; the two at 0.25 keep the order they were given in.
        EXPECT_THAT(colors(), ElementsAre(2, 3, 1));
        // A click at x = 10 falls on the bar and adds a marker at (108 - 8) / 200 = 0.5, while x =
        // 45 falls on the markers.
        user.click(At(10, 108));
        EXPECT_THAT(colors(), ElementsAre(2, 3, 9, 1));
        EXPECT_EQ(bar.GetMarkers()[2].position, 0.5);
        user.drag(At(45, 108), At(45, -30));
        EXPECT_THAT(colors(), ElementsAre(9, 2, 3, 1));
        EXPECT_EQ(bar.GetSelectedMarker(), 0) << "it took the selection along";
        for (int i = 0; i < 4; ++i) user.click(At(45, 8), 1);
        user.click(At(45, 58), 1);
        user.click(At(45, 58), 1);
        user.click(At(45, 208), 1);
        EXPECT_THAT(colors(), ElementsAre(1)) << "the last one stays";
        for (int i = 0; i < 20; ++i) user.click(At(10, 10 + 9 * i));
        EXPECT_EQ(bar.GetMarkers().size(), LMarkerBarControl::kMaximumMarkers);
    });
}

// Status bar

TEST_F(PaintedTest, ARemovedMarkerLeavesTheSelectionAlone) {
    LMarkerBarControl bar;
    window.build = [&] {
        Show(bar, {0, 0, 60, 216});
        bar.SetMarkers({{0, {1, 0, 0}}, {0.25, {2, 0, 0}}, {0.5, {3, 0, 0}}, {1, {4, 0, 0}}});
    };
    const auto selected = [&] { return bar.GetMarkers()[static_cast<size_t>(bar.GetSelectedMarker())].color.red; };
    Drive([&](Driver& user) {
        user.click(At(55, 108), 1);
        EXPECT_EQ(bar.GetMarkers().size(), 3U);
        EXPECT_EQ(selected(), 1);
        user.click(At(55, 208));
        // Takes away a marker above the selected one, whose index drops from 2 to 1 while the
        // selection stays on the same marker.
        user.click(At(55, 58), 1);
        EXPECT_EQ(selected(), 4);
        user.click(At(55, 208), 1);
        EXPECT_EQ(selected(), 1) << "it was the selected one";
        user.click(At(55, 8), 1);
        EXPECT_EQ(bar.GetMarkers().size(), 1U) << "the last one stays";
    });
}

TEST_F(PaintedTest, TheMarkerOnTopIsHit) {
    LMarkerBarControl bar;
    window.build = [&] {
        Show(bar, {0, 0, 60, 216});
        bar.SetMarkers({{0.5, {1, 0, 0}}, {0.51, {2, 0, 0}}, {0.52, {3, 0, 0}}, {1, {4, 0, 0}}});
    };
    Drive([&](Driver& user) {
        user.click(At(55, 208));
        // The first three markers lie at 108, 110 and 112, so a click at 110 can mean any of them.
        // The last in order wins unless another of them is selected.
        user.click(At(55, 110), 1);
        ASSERT_EQ(bar.GetMarkers().size(), 3U);
        EXPECT_EQ(bar.GetMarkers()[1].color.red, 2) << "the third one was there";
        // 103 is within reach of the first marker alone, so this selects it and gives it
        // precedence at 110.
        user.click(At(55, 103));
        user.click(At(55, 110), 1);
        ASSERT_EQ(bar.GetMarkers().size(), 2U);
        EXPECT_EQ(bar.GetMarkers()[0].color.red, 2) << "the selected one was there";
    });
}

TEST_F(PaintedTest, StatusPartsSendTheirCommands) {
    LStatusBar bar;
    window.build = [&] {
        bar.Create(window);
        window.SetControlRect(kBottomBar, {0, 0, 500, 30});
        // These are right edges. 200 lies left of 250, so part 2 has no width, and -1 reaches to
        // the end of the bar: 251 and 499 are both in part 3.
        bar.SetParts({100, 250, 200, -1});
        for (int i = 0; i < 5; ++i) bar.SetPartCommand(i, 10 + i);
        // A command of 0 keeps the part silent, so the clicks at 101 and 249 send nothing. Command
        // 14 above and the text for part 8 name parts that don't exist.
        bar.SetPartCommand(1, 0);
        bar.SetPartText(8, "нет такой");
    };
    Drive([&](Driver& user) {
        for (const double x : {99, 101, 249, 251, 499}) user.click({.tag = kBottomBar, .at = Point{x, 10}});
        EXPECT_THAT(window.TakeCommands(), ElementsAre(10, 13, 13));
    });
}

// Help

TEST_F(PaintedTest, HelpLiesOverTheWindowUntilAClickOrAKey) {
    constexpr int kButton = 7, kClosed = 8;
    constexpr LHelpTip kTips[] = {{"Кнопка", 0.1, 0.1}};
    LHelpOverlay help;
    help.closeCommand = kClosed;
    window.build = [&] {
        window.CreateButton(kButton, "OK", {}, {10, 10, 100, 24});
        window.SetDefaultButton(kButton);
    };
    Drive([&](Driver& user) {
        const std::function<void()> ends[] = {
            [&] {
                // This point is on the button, yet the click only closes the help and doesn't
                // reach what lies below.
                user.click({.at = Point{50, 20}});
            },
            [&] { user.key("Return"); },
            [&] { user.onMain([&] { window.GetNativeWindow()->lostKey.Notify(); }); },
        };
        for (const auto& end : ends) {
            user.onMain([&] { help.ShowOver(window, kTips); });
            EXPECT_TRUE(help.IsShown());
            window.TakeCommands();
            end();
            EXPECT_FALSE(help.IsShown());
            user.settle();
            EXPECT_THAT(window.TakeCommands(), ElementsAre(kClosed));
            EXPECT_THAT(window.TakeCommands(), ElementsAre());
        }
        user.key("Return");
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kButton));
    });
}
