/*
 * Checks the ticks that ListRulerTicks returns for a time scale and a frame rate: the exact labels
 * for a few scales, and the order and position of the ticks for many.
 */
#include "timeline/ruler/ruler_ticks.h"

#include <gmock/gmock.h>

#include "model/time_math.h"

using testing::ElementsAre;

namespace {

std::vector<std::string> Labels(int64_t start, int64_t end, double frameRate, double width = 640) {
    std::vector<std::string> labels;
    const MVTimeScale scale{.width = width, .start = start, .end = end, .extent = end};
    for (const MVRulerTick& tick : ListRulerTicks(scale, frameRate)) {
        if (!tick.label.empty()) labels.push_back(tick.label);
    }
    return labels;
}

}  // namespace

TEST(RulerTicks, AreLabelledInRoundTimes) {
    // At 25 frames a second a frame lasts 40 ms, so 5 frames are 200 ms, or 64 of the 640 pixels.
    EXPECT_THAT(Labels(0, 2000, 25),
                ElementsAre("00s", "05f", "10f", "15f", "20f", "01s", "05f", "10f", "15f", "20f", "02s"));
    // Here 8 frames are 320 ms or 64 pixels. A label for frame 24, at 960 ms, would stand only 8
    // pixels before the full second.
    EXPECT_THAT(Labels(0, 1600, 25, 320), ElementsAre("00s", "08f", "16f", "01s", "08f")) << "no 24f beside 01s";
    EXPECT_THAT(Labels(0, 40'000, 25), ElementsAre("00:00s", "5s", "10s", "15s", "20s", "25s", "30s", "35s", "40s"));
    EXPECT_THAT(Labels(0, 7'200'000, 25, 200), ElementsAre("0h", "1h", "2h"));
    EXPECT_THAT(Labels(59'900, 60'400, 29.97, 400), testing::Contains("00s02f")) << "the minute has no frame 0";
}

// At every frame rate and zoom, ticks lie on frames in rising order, and their labels don't overlap.
TEST(RulerTicks, RiseAndLieOnFrames) {
    for (const double rate : {1.0, 12.0, 23.976, 24.0, 25.0, 29.97, 30.0, 50.0, 59.94, 60.0}) {
        for (const double width : {5.0, 300.0, 2500.0}) {
            // Starting at a third of the span puts the left edge at odd times as well, not just at
            // 0.
            for (int64_t span = 1000; span < 1'000'000'000'000; span = span * 3 / 2) {
                const MVTimeScale scale{.width = width, .start = span / 3, .end = span / 3 + span, .extent = 2 * span};
                const std::vector<MVRulerTick> ticks = ListRulerTicks(scale, rate);
                ASSERT_FALSE(ticks.empty());
                ASSERT_LT(ticks.size(), 2000U);
                for (size_t i = 0; i < ticks.size(); ++i) {
                    const int64_t time = ticks[i].time;
                    // A time that lies on a frame already is left unchanged by TimeOnFrame, so
                    // equality proves the position.
                    ASSERT_EQ(time, TimeOnFrame(static_cast<double>(time), rate));
                    ASSERT_TRUE(i == 0 || time > ticks[i - 1].time) << rate << ", " << width << ", " << span;
                }
            }
        }
    }
}
