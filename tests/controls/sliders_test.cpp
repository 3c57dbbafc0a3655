// Sliders and scroll bars.
#include "controls/text/db_edit.h"
#include "controls/track_bar.h"
#include "tests/controls/controls_window.h"

using platform::Driver;
using platform::Point;
using testing::ElementsAre;

namespace {

constexpr int kBar = 1, kUpright = 2, kScroll = 3, kVolume = 4, kGain = 5, kDone = 7;

class SlidersTest : public ControlsTest {
protected:
    SlidersTest() {
        window.build = [this] {
            window.CreateTrackBar(kBar, true, {10, 10, 200, 24});
            window.CreateTrackBar(kUpright);
            window.SetTrackBarPos(kUpright, 30);
            window.SetControlRect(kUpright, {10, 50, 24, 200});
            window.CreateScrollBar(kScroll, {50, 50, 200, 15});
            window.CreateVolumeSlider(kVolume, 0, 0, {50, 100, 200, 24});
            window.CreateDBEdit(kGain, {50, 140, 200, 22});
        };
    }
};

}  // namespace

// The position counts from the top, while the value inside counts from the bottom: position 30 of
// 0 to 100 is value 70. A click at 198 of 200 is almost at the bottom and gives 100.
TEST_F(SlidersTest, AnUprightOneCountsFromItsTop) {
    Drive([&](Driver& user) {
        auto* const bar = window.FindControl<LTrackBar>(kUpright);
        EXPECT_EQ(window.GetTrackBarPos(kUpright), 30) << "set before it had its place";
        EXPECT_EQ(bar->value(), 70);
        user.click({.tag = kUpright, .at = Point{12, 198}});
        EXPECT_EQ(window.GetTrackBarPos(kUpright), 100);
        // A range of a single position pulls the bar to 5, and no key can move it.
        user.onMain([&] { window.SetTrackBarRange(kUpright, 5, 5); });
        EXPECT_EQ(window.GetTrackBarPos(kUpright), 5);
        user.key("Up");
        EXPECT_EQ(window.GetTrackBarPos(kUpright), 5);
    });
}

// The drag takes 20 steps but passes only positions 1 and 2, and each is told once. The release
// has a command of its own, kDone, which comes last.
TEST_F(SlidersTest, ADragTellsEachPositionOnce) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            window.SetTrackBarRange(kBar, 0, 2);
            window.SetControlCommandId(kBar, kDone, LControlEvent::Release);
        });
        user.drag({.tag = kBar, .at = Point{8, 12}}, {.tag = kBar, .at = Point{192, 12}}, 20);
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kBar, kBar, kDone));
        EXPECT_EQ(window.GetTrackBarPos(kBar), 2);
        user.key("Left");
        EXPECT_EQ(window.GetTrackBarPos(kBar), 1);
    });
}

TEST_F(SlidersTest, Volume) {
    Drive([&](Driver& user) {
        const auto& bar = window.FindControl<LVolumeSlider>(kVolume)->Bar();
        // The bar inside leaves 22 points on the left and 200 - 22 - 161 = 17 on the right. The
        // click at 180 is 3 points short of its end at 183 and already counts as 100.
        EXPECT_EQ(bar.frame().x, 22);
        EXPECT_EQ(bar.frame().w, 161);
        user.onMain([&] { window.SetControlCommandId(kVolume, kDone, LControlEvent::Release); });
        user.click({.tag = kVolume, .at = Point{180, 12}});
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kVolume, kDone));
        EXPECT_EQ(window.GetTrackBarPos(kVolume), 100);
    });
}

// The range is -36 to 12. A wheel step along either axis moves by 2 and a key by 1, so the value
// goes 0, -36, -34, -36, -34, -33: five changes, five commands.
TEST_F(SlidersTest, Decibels) {
    Drive([&](Driver& user) {
        EXPECT_EQ(window.GetDBEditValue(kGain), 0);
        user.click({.tag = kGain, .at = Point{0, 11}});
        EXPECT_EQ(window.GetDBEditValue(kGain), -36);
        user.wheel({.tag = kGain}, 0, 1);
        EXPECT_EQ(window.GetDBEditValue(kGain), -34);
        user.wheel({.tag = kGain}, -1, 0);
        EXPECT_EQ(window.GetDBEditValue(kGain), -36);
        user.wheel({.tag = kGain}, 1, 0);
        user.key("Right");
        EXPECT_EQ(window.GetDBEditValue(kGain), -33);
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kGain, kGain, kGain, kGain, kGain));
        // The target has no tag, so the point is the window's: 490 is well past the field, which
        // ends at 250, and the value stops at the upper limit.
        user.drag({.tag = kGain}, {.at = Point{490, 150}});
        EXPECT_EQ(window.GetDBEditValue(kGain), 12);
        user.onMain([&] {
            window.SetDBEditValue(kGain, -128);
            EXPECT_EQ(window.GetDBEditValue(kGain), -36);
            window.FindControl<LDBEdit>(kGain)->SetRange(3, 3);
        });
        EXPECT_EQ(window.GetDBEditValue(kGain), 3);
        user.wheel({.tag = kGain}, 0, 1);
        EXPECT_EQ(window.GetDBEditValue(kGain), 3);
    });
}

TEST_F(SlidersTest, ScrollBarPositions) {
    Drive([&](Driver& user) {
        // The position is held between the minimum and the maximum less the thumb: 500 becomes 100
        // - 10 = 90. A thumb as large as the range, or larger, leaves only the minimum.
        const struct {
            int minimum, maximum, thumb, set, expected;
        } rows[] = {
            {0, 100, 10, 30, 30}, {0, 100, 10, 500, 90}, {-50, 50, 20, -100, -50},        {0, 100, 100, 30, 0},
            {7, 7, 0, 30, 7},     {0, 10, 50, 3, 0},     {0, 1000000, 1, 123457, 123457},
        };
        user.onMain([&] {
            for (const auto& row : rows) {
                window.SetScrollBarRange(kScroll, row.minimum, row.maximum);
                window.SetScrollBarThumbSize(kScroll, row.thumb);
                window.SetScrollBarPos(kScroll, row.set);
                EXPECT_EQ(window.GetScrollBarPos(kScroll), row.expected) << row.maximum << ", " << row.thumb;
            }
            window.SetScrollBarRange(kScroll, 0, 100);
            window.SetScrollBarThumbSize(kScroll, 50);
            window.SetScrollBarPos(kScroll, 0);
        });
        // The thumb fills half the bar, so 190 lies past it, and the click moves on to the last
        // position, 100 - 50.
        user.click({.tag = kScroll, .at = Point{190, 7}});
        EXPECT_THAT(window.TakeCommands(), ElementsAre(kScroll));
        EXPECT_EQ(window.GetScrollBarPos(kScroll), 50);
    });
}
