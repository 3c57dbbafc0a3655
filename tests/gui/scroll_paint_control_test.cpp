/*
 * Tests a control that scrolls over content larger than itself, where areas and mouse positions
 * count from the top of the whole content and not of the visible part. List turns its clicks into
 * row numbers and keeps what it was told last. The single test is one long script: a step starts
 * from the place to which the step before it scrolled, so their order matters.
 */
#include "gui/paint/scroll_paint_control.h"

#include <gtest/gtest.h>

#include "gui/windows/window.h"
#include "platform/loop.h"
#include "platform/testing.h"

using platform::Point;
using platform::Rect;

namespace {

// A list with rows of 20 points, as wide as the control.
struct List : LScrollPaintControl {
    List() : LScrollPaintControl(false, true) {}
    void Paint(LPaintContext&) override { painted = GetDirtyArea(); }
    // With 50 rows the content is 1000 high, of which the window shows 100.
    void OnSize(platform::Size size) override { SetContentSize({size.w, 20.0 * rows}); }
    void OnLButtonDown(Point at) override { clicked = static_cast<int>(at.y / 20); }
    void OnMouseMove(Point at) override { hovered = at; }
    void OnScroll() override { ++scrolls; }
    int rows = 50, clicked = -1, scrolls = 0;
    Point hovered;
    Rect painted;
};

}  // namespace

TEST(ScrollPaintControlTest, CountsFromTheTopOfTheWhole) {
    const platform::App app("test");
    LWindow window;
    window.CreateNativeWindow({200, 100}, platform::Window::Titled);
    List list;
    list.Attach(window, 1);
    window.SetControlRect(1, {0, 0, 200, 100});
    window.ShowModeless(nullptr, LPlacement::OnScreen);
    // The content is higher than the control, so a scroller takes part of the width.
    const double width = 200 - platform::ScrollView::scrollerWidth();
    EXPECT_EQ(list.GetVisibleArea(), (Rect{0, 0, width, 100}));
    EXPECT_EQ(platform::runDriven([&](platform::Driver& user) {
                  // The row ends at 420, and the shortest way to show it puts the top at 420 - 100
                  // = 320.
                  user.onMain([&] { list.ScrollIntoView({0, 400, 10, 20}); });
                  EXPECT_EQ(list.GetVisibleArea(), (Rect{0, 320, width, 100}));
                  user.settle();
                  EXPECT_EQ(list.painted, list.GetVisibleArea());
                  // 30 below the visible top is 350 in the content, and 350 / 20 gives row 17.
                  user.click({.tag = 1, .at = Point{10, 30}});
                  EXPECT_EQ(list.clicked, 17);
                  // The second area spans 410 to 430 and shows only down to 420, which is enough
                  // to stay.
                  user.onMain([&] { list.ScrollToAny(std::vector<Rect>{{0, 0, 1, 20}, {0, 410, 1, 20}}); });
                  EXPECT_EQ(list.GetVisibleArea().y, 320) << "one of them shows";
                  // Neither area shows, so it scrolls to the first, which ends at 520: 520 - 100 =
                  // 420.
                  user.onMain([&] { list.ScrollToAny(std::vector<Rect>{{0, 500, 1, 20}, {0, 0, 1, 20}}); });
                  EXPECT_EQ(list.GetVisibleArea().y, 420) << "the first one";
                  const int before = list.scrolls;
                  user.wheel({.tag = 1}, 0, 1);
                  EXPECT_LT(list.GetVisibleArea().y, 420);
                  EXPECT_EQ(list.scrolls, before + 1);
                  EXPECT_TRUE(list.GetVisibleArea().contains(list.hovered)) << "other rows lie under the pointer";
                  user.onMain([&] {
                      // Two rows fit, so the place returns to the top and the scroller gives its
                      // width back.
                      list.rows = 2;
                      list.SetContentSize({100, 40});
                  });
                  EXPECT_EQ(list.GetVisibleArea(), (Rect{0, 0, 200, 100}));
                  user.onMain([&] { window.DestroyWindow(); });
              }),
              0);
    EXPECT_EQ(list.GetVisibleArea(), Rect());
}
