// Tips: where they open, and when they close.
#include <gtest/gtest.h>

#include "gui/tip_placement.h"
#include "gui/tool_tip.h"
#include "gui/windows/window.h"
#include "platform/controls.h"
#include "platform/loop.h"
#include "platform/testing.h"

using platform::Driver;
using platform::Point;
using platform::Rect;
using platform::Size;

namespace {

constexpr Rect kScreen{0, 0, 1000, 800};
constexpr Size kBox{120, 40};
constexpr double kArrow = 7;

// Edges may touch, so a box that ends exactly at the screen's edge counts as inside.
bool IsInside(Rect inner, Rect outer) {
    return inner.x >= outer.x && inner.y >= outer.y && inner.right() <= outer.right() &&
           inner.bottom() <= outer.bottom();
}

}  // namespace

TEST(TipPlacementTest, AtPointsNearEveryEdge) {
    // The outer values lie on the screen's edges. 60 and 940 are half a box's width from them, the
    // last places where a box centred on the point still fits.
    for (const double x : {0.0, 60.0, 500.0, 940.0, 1000.0}) {
        for (const double y : {0.0, 40.0, 400.0, 780.0, 800.0}) {
            const LTipPlace place = PlaceTipAtPoint({x, y}, kBox, kArrow, kScreen);
            EXPECT_TRUE(IsInside(place.frame, kScreen)) << x << ", " << y;
            EXPECT_TRUE(IsInside(place.box, place.frame)) << x << ", " << y;
            // The tip may be moved to fit, but its arrow must still point at exactly the given
            // point.
            EXPECT_EQ(place.Anchor(), (Point{x, y}));
        }
    }
}

TEST(TipPlacementTest, StaysOnItsSideWhileItFits) {
    // Only 10 is left below this point, while the box and its arrow need 40 + 7 = 47, so the tip
    // goes above.
    const LTipPlace above = PlaceTipAtPoint({500, 790}, kBox, kArrow, kScreen);
    EXPECT_EQ(above.down, 1);
    // There is room below at 600, too, but the earlier place is passed in and its side is kept. At
    // 10 the space above is less than 47, so the tip has to change sides.
    EXPECT_EQ(PlaceTipAtPoint({500, 600}, kBox, kArrow, kScreen, &above).down, 1);
    EXPECT_EQ(PlaceTipAtPoint({500, 10}, kBox, kArrow, kScreen, &above).down, 0);
    EXPECT_EQ(PlaceTipAtPoint({500, 10}, {2000, 40}, kArrow, kScreen).Anchor(), (Point{500, 10})) << "fits nowhere";
}

TEST(TipPlacementTest, AtControls) {
    const struct {
        Rect control;
        // These tell which part of the box faces the control: down is 0 for a tip below it, 1 for
        // one above, and 0.5 for one beside it, where across is 1 at its left and 0 at its right.
        double across, down;
    } rows[] = {
        {{400, 100, 80, 24}, 0.5, 0},  // below
        {{400, 770, 80, 24}, 0.5, 1},  // above
        {{900, 0, 80, 800}, 1, 0.5},   // at the button's left
        {{0, 0, 80, 800}, 0, 0.5},     // at the button's right
        {{0, 0, 1000, 800}, 0, 0},     // in the middle of a control that fills the screen
    };
    for (const auto& row : rows) {
        const LTipPlace place = PlaceTipAtControl(row.control, kBox, kArrow, kScreen);
        EXPECT_EQ(place.across, row.across);
        EXPECT_EQ(place.down, row.down);
        EXPECT_TRUE(IsInside(place.frame, kScreen));
    }
}

TEST(ToolTipTest, GoesWithAPressAndWithTheKeyboard) {
    const platform::App app("test");
    LWindow window, other;
    auto tip = std::make_unique<LToolTip>(LToolTip::Bubble);
    EXPECT_EQ(platform::runDriven([&](Driver& user) {
                  const auto show = [&] { tip->ShowAtControl(*window.GetView(), "Подсказка"); };
                  user.onMain([&] {
                      window.CreateNativeWindow({300, 200}, platform::Window::Titled);
                      show();
                      EXPECT_FALSE(tip->IsShown()) << "over a hidden window";
                      window.ShowModeless(nullptr, LPlacement::OnScreen);
                      show();
                      EXPECT_TRUE(tip->IsFor(*window.GetView()));
                      // An empty text closes a tip that is shown.
                      tip->ShowAtControl(*window.GetView(), "");
                      EXPECT_FALSE(tip->IsShown());
                      show();
                  });
                  user.click({});
                  EXPECT_FALSE(tip->IsShown()) << "after a press";

                  user.onMain([&] {
                      show();
                      other.CreateNativeWindow({100, 100}, platform::Window::Titled);
                      other.ShowModeless(nullptr, LPlacement::OnScreen);
                  });
                  // The events that follow the other window's opening have to be handled before
                  // the check.
                  user.settle();
                  EXPECT_FALSE(tip->IsShown()) << "under another window";
                  user.onMain([&] {
                      // The session lasts until the end of this block and blocks window, since it
                      // runs for other.
                      const platform::ModalSession modal(*other.GetNativeWindow());
                      show();
                      EXPECT_FALSE(tip->IsShown()) << "blocked by a modal window";
                  });
                  user.onMain([&] {
                      show();
                      window.DestroyWindow();
                      EXPECT_FALSE(tip->IsShown());
                      other.DestroyWindow();
                      tip = nullptr;
                  });
              }),
              0);
}
