#include "timeline/storyboard/slide_layout.h"

#include <gtest/gtest.h>

TEST(SlideLayout, StepsGoFromSlideToSlide) {
    const MVSlideLayout layout{.slides = {{0, 400}, {400, 1000}, {1000, 1500}}};
    const struct {
        double from, next, previous;
    } steps[] = {{0, 400, 0}, {399, 400, 0}, {400, 1000, 0}, {700, 1000, 400}, {1200, 1500, 1000}, {1500, 1500, 1000}};
    for (const auto& [from, next, previous] : steps) {
        EXPECT_EQ(layout.FindNextStart(from, true), next) << from;
        EXPECT_EQ(layout.FindNextStart(from, false), previous) << from;
    }
}

TEST(SlideLayout, StepsPassSlidesThatStartBetweenTwoMilliseconds) {
    const MVSlideLayout layout{.slides = {{0, 400.6}, {400.6, 1000}, {1000, 1500}}};
    EXPECT_EQ(layout.FindSlideAtTime(400), 1);
    EXPECT_EQ(layout.FindNextStart(400, true), 1000);
    EXPECT_EQ(layout.FindNextStart(400, false), 0);
}
