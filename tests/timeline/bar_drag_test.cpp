#include "timeline/rows/bar_drag.h"

#include <random>

#include "tests/editor/editor_test.h"

using testing::ElementsAre;

TEST(BarTiming, FollowsTheDrag) {
    constexpr MVDraggedBar clip{.timing = {400, 1000, 2000}, .isClip = true, .mediaLength = 4000};
    constexpr MVDraggedBar shape{.timing = {0, 1000, 2000}};
    const struct {
        MVDraggedBar bar;
        MVBarPart part;
        int64_t offset;
        MVObjectTiming expected;
    } cases[] = {
        {clip, MVBarPart::Bar, 200, {400, 1200, 2000}},      {clip, MVBarPart::Start, 200, {600, 1000, 1800}},
        {clip, MVBarPart::Start, -900, {0, 1000, 2400}},     {clip, MVBarPart::Start, 9000, {2360, 1000, 40}},
        {clip, MVBarPart::End, 9000, {400, 1000, 3600}},     {clip, MVBarPart::Media, 900, {0, 1400, 2000}},
        {clip, MVBarPart::Media, -9000, {2000, -600, 2000}}, {shape, MVBarPart::Start, 200, {0, 1200, 1800}},
        {shape, MVBarPart::Start, -200, {0, 800, 2200}},     {shape, MVBarPart::End, -9000, {0, 1000, 40}},
    };
    for (const auto& c : cases) {
        const MVObjectTiming timing = ComputeDraggedTiming(c.bar, c.part, c.offset, 25);
        EXPECT_EQ(timing, c.expected) << static_cast<int>(c.part) << " by " << c.offset << ": " << timing.inPoint
                                      << ", " << timing.origin << ", " << timing.duration;
    }
}

TEST(BarTiming, SomethingOfTheObjectAlwaysStays) {
    std::mt19937 random(1);
    const auto any = [&](int most) { return static_cast<int64_t>(random() % static_cast<unsigned>(most)); };
    for (int i = 0; i < 20'000; ++i) {
        const MVObjectTiming timing{any(5000), any(9000) - 3000, 1 + any(9000)};
        const MVDraggedBar bar{
            .timing = timing, .isClip = any(2) == 1, .mediaLength = timing.inPoint + timing.duration + any(3) * 500};
        const auto part = static_cast<MVBarPart>(any(4));
        const MVObjectTiming now = ComputeDraggedTiming(bar, part, any(30'000) - 15'000, 30);
        ASSERT_GE(now.duration, 33);
        ASSERT_TRUE(!bar.isClip || now.inPoint >= 0);
    }
}

using BarDrag = EditorSessionTest;

TEST_F(BarDrag, MovesAllSelectedObjectsAsOneStep) {
    MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    for (MVObject& object : Composition().Objects()) object.selected = true;
    Object(1).GetTransform().GetRotation().SetKeyAtTime(10, 500);
    {
        MVBarDrag drag(session, scale, Object(0).Serial(), MVBarPart::Start, 0, {1000});
        for (const double x : {30.0, 300.0, 95.0}) drag.Move({{x, 0}});
    }
    EXPECT_EQ(Object(0).GetStart(), 1000) << "it snapped";
    EXPECT_EQ(Object(1).GetStart(), 1000);
    EXPECT_EQ(Object(1).GetTransform().GetRotation().Keys()[0].time, -500) << "where it was in the composition";
    EXPECT_THAT(UndoAll(), ElementsAre("Изменить длительность объекта"));
    EXPECT_EQ(Object(0).GetStart(), 0);
}

TEST_F(BarDrag, OnlyTheDraggedEndSnaps) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    MVObject& object = Object(0);
    object.selected = true;
    const int64_t start = object.GetStart();
    MVBarDrag drag(session, scale, object.Serial(), MVBarPart::Start, 0, {object.GetEnd() + 80});
    drag.Move({{100, 0}});
    EXPECT_EQ(object.GetStart(), start + 1000);
}
