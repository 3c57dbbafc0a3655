/*
 * Checks the geometry behind the curve view without an editor session. Keys of a parameter are
 * read into curves, whose values give the visible range, and that range gives the grid lines and
 * their labels. Keys and handles become marks on a plane, among which the one under a point is
 * looked up.
 */
#include "timeline/curves/curves.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

MVCurves MakeCurves(std::initializer_list<double> values) {
    MVNumberParameter parameter;
    double time = 0;
    // The time grows before it is used, so the first key is at 1000 and the second at 2000.
    for (const double value : values) parameter.InsertKey(value, time += 1000);
    return ReadCurves(parameter);
}

}  // namespace

TEST(Curves, EverythingFitsIntoTheView) {
    const struct {
        std::initializer_list<double> values;
        double minimum, maximum;
    } cases[] = {{{5, 5}, 4.4, 5.6}, {{0, 10}, -1, 11}, {{1, 1 + 1e-6}, 0.99994, 1.00006}};
    for (const auto& c : cases) {
        const MVValueRange range = FitValues(MakeCurves(c.values));
        EXPECT_NEAR(range.minimum, c.minimum, 1e-6);
        EXPECT_NEAR(range.maximum, c.maximum, 1e-6);
    }
    MVNumberParameter wild;
    // Handles are offsets from their key. They reach 0 - 7 = -7 here and 10 + 20 = 30 at the other
    // key, a span of 37 with a margin of 3.7.
    wild.InsertKey(0, 0).next = {100, -7};
    wild.InsertKey(10, 1000).previous = {-100, 20};
    EXPECT_NEAR(FitValues(ReadCurves(wild)).minimum, -7 - 3.7, 1e-9) << "handles show, too";
}

TEST(Curves, GridHasRoundValues) {
    const auto labels = [](MVValueRange range, double height, double displayScale = 1) {
        std::vector<std::string> labels;
        for (const double value : ListGridValues(range, height)) labels.push_back(FormatGridValue(value, displayScale));
        return labels;
    };
    EXPECT_THAT(labels({-1, 11}, 90), ElementsAre("0", "5", "10"));
    EXPECT_THAT(labels({-0.1, 1.1}, 90, 100), ElementsAre("0", "50", "100"));
    EXPECT_THAT(labels({10, 14}, 70), ElementsAre("10", "12.5"));
    EXPECT_THAT(labels({0, 1}, 29), ElementsAre());
    for (const double far : {1e12, 1e300, -1e17}) {  // numbers so large that adding a step may not change them
        // Near 1e17 neighbouring doubles are 16 apart, so half a unit added at either side would
        // be lost and leave an empty range.
        const MVValueRange range = FitValues(MakeCurves({far}));
        EXPECT_GT(range.maximum, range.minimum);
        EXPECT_LE(ListGridValues(range, 300).size(), 11U);
    }
}

TEST(Curves, TheNearestMarkIsFound) {
    const std::vector<MVCurveMark> marks{{.key = 1, .at = {50, 20}}, {.key = 2, .at = {54, 20}}};
    const auto find = [&](platform::Point at) {
        const MVCurveMark* const mark = FindMark(marks, at);
        // The keys are numbered from 1 so that 0 can mean that no mark was hit.
        return mark ? mark->key : 0;
    };
    EXPECT_EQ(find({51, 20}), 1U);
    EXPECT_EQ(find({53, 20}), 2U);
    EXPECT_EQ(find({57, 23}), 2U) << "the corner of its mark";
    EXPECT_EQ(find({60, 20}), 0U);
}

TEST(Curves, HandlesAreFoundBesideSelectedKeys) {
    MVPointParameter parameter;
    parameter.InsertKey({0, 10}, 0).next = {500, {0, 0}};
    parameter.InsertKey({10, 0}, 1000).previous = {-500, {0, 0}};
    parameter.InsertKey({10, 0}, 2000).Set(MVKey::Selected);
    const MVTimeScale scale{.width = 100, .start = 0, .end = 4000, .extent = 4000};
    const MVCurvePlane plane{scale, 1000, 200, {0, 10}};
    const auto find = [&](double time, double value) {
        const std::vector<MVCurveMark> marks = ListCurveMarks(ReadCurves(parameter), plane);
        // The point is 2 beside the mark, so a hit does not need the exact place. The result holds
        // the channel in its tens, 0 for x and 1 for y, and the part in its ones.
        const MVCurveMark* const mark = FindMark(marks, {plane.ToX(time) + 2, plane.ToY(value)});
        return mark ? mark->channel * 10 + mark->part : -1;
    };
    EXPECT_EQ(find(0, 0), MVCurveMark::Key);
    EXPECT_EQ(find(0, 10), 10 + MVCurveMark::Key) << "the curve of y";
    EXPECT_EQ(find(2000, 10), MVCurveMark::Key);
    parameter.Keys()[2].value.y = 10;
    EXPECT_EQ(find(2000, 10), 10 + MVCurveMark::Key) << "the curve on top";
    parameter.Keys()[2].value.y = 0;
    EXPECT_EQ(find(500, 0), -1) << "neither end is selected";
    parameter.Keys()[1].Set(MVKey::Selected);
    // The handles of both ends show once one end is selected. At 500 the next handle of x and the
    // previous handle of y share the value 0, and y wins.
    EXPECT_EQ(find(500, 0), 10 + MVCurveMark::PreviousHandle) << "again that on top";
    EXPECT_EQ(find(500, 10), 10 + MVCurveMark::NextHandle) << "the earlier key comes first";
    EXPECT_EQ(find(1500, 10), -1) << "a straight way has no handles";
    EXPECT_NEAR(plane.ToTime(plane.ToX(500)), 500, 1);
    EXPECT_NEAR(plane.ToValue(plane.ToY(7)), 7, 1e-9);
}
