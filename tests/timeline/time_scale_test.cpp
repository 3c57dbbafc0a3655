/*
 * Checks how composition times map to points on a timeline, and how zooming and scrolling move the
 * visible part from start to end. SetDuration sets how far the view can reach, so it comes before
 * any zooming or scrolling. Exact figures cover the simple cases, random steps check the bounds,
 * and the last test lets the platform loop move the scale through MVEdgeScroll.
 */
#include "timeline/time_scale.h"

#include <random>

#include <gtest/gtest.h>

#include "model/time_math.h"
#include "timeline/edge_scroll.h"

TEST(TimeScale, LeadsFromTimesToPointsAndBack) {
    MVTimeScale scale{.width = 600};
    EXPECT_EQ(scale.ToX(500), 0) << "nothing shows yet";
    scale.SetDuration(10'000, 25);
    // Equals thirty frames: 30 * 1000 / 25 = 1200. At 30 frames a second the same sum gives the
    // 1000 that zooming in ends at in the next test.
    EXPECT_EQ(scale.leastSpan, 1200);
    EXPECT_GT(scale.extent, 10'000) << "the last key is seen as a whole";
    for (const int64_t time : {0, 1, 3333, 10'000}) {
        EXPECT_NEAR(static_cast<double>(scale.ToTime(scale.ToX(static_cast<double>(time)))), static_cast<double>(time),
                    1);
    }
    EXPECT_LT(scale.ToX(10'000), 600);
    scale.SetDuration(60'000, 25);
    EXPECT_LT(scale.ToX(60'000), 595) << "there is still room for the last key";
}

TEST(TimeScale, ShowsMoreAndLess) {
    MVTimeScale scale{.width = 600};
    scale.SetDuration(60'000, 30);
    EXPECT_FALSE(scale.ZoomOut());
    while (scale.ZoomIn(45'000)) EXPECT_TRUE(scale.start <= 45'000 && scale.end >= 45'000);
    EXPECT_EQ(scale.GetSpan(), 1000);
    EXPECT_TRUE(scale.ScrollTo(2000));
    // A tenth of the span of 1000 stays visible before the time: 2000 - 100. Likewise 3000 leads
    // to 2900 up to 3900, so 3800 needs no scrolling.
    EXPECT_EQ(scale.start, 1900);
    EXPECT_TRUE(scale.ScrollTo(3000) && !scale.ScrollTo(3800)) << "what follows is visible";
    // With true the view moves just far enough to have the time at its edge, without that margin.
    EXPECT_TRUE(scale.ScrollTo(4000, true));
    EXPECT_EQ(scale.end, 4000) << "while the mouse drags the time";
    EXPECT_TRUE(scale.ScrollByWheel(8));
    EXPECT_LT(scale.end, 4000) << "to the left";
    EXPECT_TRUE(scale.ShowAll());
    EXPECT_FALSE(scale.ShowAll());

    scale.Show(50'000, scale.extent);
    scale.SetDuration(30'000, 30);
    EXPECT_EQ(scale.end, scale.extent) << "it was at the end, and stays there";
}

// A drag asks for times while it changes objects, after which the duration is set again.
TEST(TimeScale, StaysAsItIsWhenTheDurationDoes) {
    MVTimeScale scale{.width = 600};
    scale.SetDuration(360'000, 30);
    const auto staysAsItIs = [&] {
        const MVTimeScale before = scale;
        scale.SetDuration(360'000, 30);
        return scale == before;
    };
    scale.Show(100'000, 110'000);
    EXPECT_TRUE(staysAsItIs());
    scale.ShowAll();
    EXPECT_TRUE(staysAsItIs()) << "whole";
    scale.Show(340'000, 400'000);
    scale.ZoomOut();
    EXPECT_TRUE(staysAsItIs()) << "at the end";
}

// Random zooming, scrolling and stored values always leave a part of the composition visible.
TEST(TimeScale, AlwaysShowsAPartOfWhatThereIs) {
    std::mt19937 random(1);
    const auto any = [&](int64_t most) { return static_cast<int64_t>(random()) % most; };
    for (int i = 0; i < 20'000; ++i) {
        MVTimeScale scale{.width = static_cast<double>(50 + any(4000))};
        scale.SetDuration(any(4) ? any(36'000'000) : any(3), any(5) ? 30 : 0);
        for (int step = 0; step < 8; ++step) {
            const double x = static_cast<double>(any(4000));
            const double under = static_cast<double>(scale.ToTime(x));
            const MVTimeScale before = scale;
            switch (any(6)) {
                case 0: scale.ZoomIn(any(40'000'000)); break;
                case 1: EXPECT_TRUE(scale.ZoomOut() || scale.GetSpan() >= scale.extent); break;
                // Both ends are drawn independently, so they can be reversed, equal or outside the
                // extent.
                case 2: scale.Show(any(1000) * 100'000 - 50'000'000, any(1000) * 100'000 - 50'000'000); break;
                case 3: scale.ScrollBy(any(10'000'000) - 5'000'000); break;
                case 4: scale.SetDuration(any(36'000'000), 25); break;
                default:
                    if (!scale.ZoomAt(x, static_cast<double>(any(400)) / 100 - 1)) break;
                    // At either end the view is held within the extent, which can move the time
                    // away from the pointer. Elsewhere it must stay there, give or take one point
                    // and two milliseconds: at 0.25 milliseconds a point that is 1 + 8 = 9 points.
                    if (scale.start > 0 && scale.end < scale.extent) {
                        EXPECT_NEAR(scale.ToX(under), before.ToX(under), 1 + 2 / scale.GetMillisecondsPerPoint());
                    }
            }
            ASSERT_TRUE(scale.start >= 0 && scale.start <= scale.end && scale.end <= scale.extent);
            // The extent of a very short composition can be below leastSpan, and then it is the
            // lower limit itself.
            ASSERT_GE(scale.GetSpan(), std::min(scale.extent, scale.leastSpan));
        }
    }
}

TEST(EdgeScroll, GoesOnWhileThePointerStays) {
    const platform::App app("timeline_tests");
    MVTimeScale scale{.width = 1000};
    scale.SetDuration(20'000, 30);
    scale.Show(10'000, 20'000);
    int steps = 0;
    MVEdgeScroll scroll(scale, [&] { ++steps; });
    // Runs until a pass handles nothing, so it returns only once the scrolling has stopped by
    // itself.
    const auto wait = [] {
        while (platform::runOnce(0.2) == platform::Pass::Handled) {
        }
    };
    scroll.Follow(999);
    wait();
    EXPECT_EQ(steps, 0);
    scroll.Follow(1005);
    wait();
    EXPECT_EQ(scale.end, 20'100);
    EXPECT_EQ(steps, 3) << "then there is no more";
}
