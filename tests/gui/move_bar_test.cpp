/*
 * Checks where a bar between two panes may stand and how it follows the mouse. The first test
 * places a bar without a window and sets limits, ratios and least room by hand. The second drags
 * one in a real window, once for each direction, where the window places the bar whenever its size
 * changes.
 */
#include "gui/input/move_bar.h"

#include <gtest/gtest.h>

#include "gui/windows/window.h"
#include "platform/loop.h"
#include "platform/testing.h"

using platform::Point;
using platform::Rect;

namespace {

struct Panes : LWindow {
    explicit Panes(LMoveBar::Direction direction) : bar(direction) {}
    void Build() override { bar.Attach(*this, 1); }
    void OnSize(platform::Size size) override { bar.Place({0, 20, size.w, size.h - 20}); }
    LMoveBar bar;
};

}  // namespace

TEST(MoveBarTest, StaysWithinItsLimits) {
    LMoveBar bar(LMoveBar::BetweenLeftAndRight);
    bar.Place({0, 0, 1000, 10});
    const struct {
        double minimum, maximum, ratio, position;
    } cases[] = {{0.05, 0.95, 0, 150}, {0.05, 0.95, 1, 850}, {0.2, 0.6, 0.5, 500}, {0.2, 0.6, 0.61, 600}};
    for (const auto& c : cases) {
        bar.SetLimits(c.minimum, c.maximum);
        bar.SetRatio(c.ratio);
        EXPECT_EQ(bar.GetPosition(), c.position);
    }
    bar.SetLeastRoom(550, 0);
    bar.SetRatio(0.2);
    EXPECT_EQ(bar.GetPosition(), 550);
    // Both sides cannot have their room: 550 + 492 and the bar's 8 points make 1050. At 500 the
    // second side gets its 492. The ratio that was asked for is kept.
    bar.SetLeastRoom(550, 492);
    EXPECT_EQ(bar.GetPosition(), 500);
    EXPECT_EQ(bar.GetRatio(), 0.2) << "for a larger window";
}

TEST(MoveBarTest, FollowsThePointer) {
    for (const bool vertical : {false, true}) {
        const platform::App app("test");
        Panes panes(vertical ? LMoveBar::BetweenLeftAndRight : LMoveBar::BetweenTopAndBottom);
        panes.CreateNativeWindow({200, 220}, platform::Window::Titled);
        panes.bar.SetRatio(0.5);
        panes.ShowModeless(nullptr, LPlacement::OnScreen);
        // The bar's area begins at y = 20 and is 200 long, so the middle is at x = 100 or y = 120.
        // Positions are counted from the start of that area.
        const Rect middle = vertical ? Rect{100, 20, 8, 200} : Rect{0, 120, 200, 8};
        EXPECT_EQ(panes.GetControlRect(1), middle);
        EXPECT_EQ(platform::runDriven([&](platform::Driver& user) {
                      user.press({.tag = 1, .at = Point{3, 3}});
                      user.moveTo({.tag = 1, .at = Point{23, 23}});
                      // The pointer moved by 20 from where it took hold, so the bar goes from 100
                      // to 120 and does not jump to the pointer.
                      EXPECT_EQ(panes.bar.GetPosition(), 120);
                      user.moveTo({.tag = 1, .at = Point{-500, -500}});
                      user.releaseButton();
                      EXPECT_EQ(panes.bar.GetPosition(), 30);
                      user.moveTo({.tag = 1, .at = Point{100, 100}});
                      EXPECT_EQ(panes.bar.GetPosition(), 30);
                      user.onMain([&] { panes.DestroyWindow(); });
                  }),
                  0);
    }
}
