/*
 * Checks how dragging keys and handles in the curve editor changes an object's animation, and what
 * it leaves in the undo history. Some tests go through the fixture's Drag, which turns offsets in
 * time and value into pointer positions on a plane and feeds them to one gesture. The others drive
 * MVKeyDrag directly inside an open MVEdit. In both, keys are selected before the drag object is
 * built, and each position counts from the start of the drag, not from the previous position. Key
 * times are relative to the object's origin, while frames and limits belong to the composition.
 */
#include "timeline/curves/curve_drag.h"

#include <random>

#include "model/time_math.h"
#include "tests/editor/editor_test.h"

using testing::ElementsAre;

class CurveDrag : public EditorSessionTest {
protected:
    // At 25 frames per second a frame lasts exactly 40 ms, so expected key times are whole
    // numbers. Scale starts without keys, so tests can index the ones they insert.
    CurveDrag() {
        Scale().RemoveKeys();
        Composition().format.frameRate = 25;
    }

    MVPointParameter& Scale() { return Object(0).GetTransform().GetScale(); }
    MVNumberParameter& Rotation() { return Object(0).GetTransform().GetRotation(); }
    MVCurvePlane Plane(double minimum, double maximum) { return {time_, Object(0).origin, 100, {minimum, maximum}}; }
    // Drags the mark through several positions. They are offsets from its start, in milliseconds and value units.
    void Drag(const MVAnimationBase& parameter, const MVCurvePlane& plane, const MVCurveMark& mark,
              std::initializer_list<MVPoint> ways, uint32_t modifiers = 0) {
        // The press is at the plane's zero point, so a way of {110, 0.6} means 110 ms later and
        // 0.6 higher than the mark, wherever the mark itself lies.
        const platform::Point at{plane.ToX(0), plane.ToY(0)};
        // One gesture lives for the whole call, so all its moves together make one undo step.
        MVCurveDrag gesture(session, Object(0), parameter, plane, mark, at);
        for (const MVPoint way : ways) gesture.Move({{plane.ToX(way.x), plane.ToY(way.y)}, modifiers});
    }

    // 1000 units of width show 5000 ms, so one unit across is 5 ms.
    const MVTimeScale time_{.width = 1000, .start = 0, .end = 5000, .extent = 5000};
};

TEST_F(CurveDrag, KeysStayOnFramesInTheirObjectAndInRange) {
    MVNumberParameter& opacity = Object(0).GetTransform().GetOpacity();
    opacity.InsertKey(0.5, 0);
    opacity.InsertKey(0.5, 1000).Set(MVKey::Selected);
    opacity.InsertKey(0.25, 2000).Set(MVKey::Selected);
    // The mark holds the key's id, not its index. It stays valid when a later drag removes the key
    // at 0 and this one becomes the first.
    const MVCurveMark mark{.key = opacity.Keys()[1].id};
    // Only the last way counts: 1000 + 110 = 1110 ms goes to the nearest frame at 1120, and the
    // other selected key moves by the same 120 ms. The values are limited one by one: 0.5 + 0.6
    // stops at 1, while 0.25 + 0.6 gives 0.85.
    Drag(opacity, Plane(0, 1), mark, {{300, 0.3}, {4500, 0.9}, {110, 0.6}});
    EXPECT_THAT(opacity.CopyKeyTimes(), ElementsAre(0, 1120, 2120));
    EXPECT_EQ(opacity.Keys()[1].value, 1);
    EXPECT_NEAR(opacity.Keys()[2].value, 0.85, 1e-9);
    // The first selected key stops at 0 and replaces the unselected key there, so two keys remain.
    Drag(opacity, Plane(0, 1), mark, {{-3000, 0}});
    EXPECT_THAT(opacity.CopyKeyTimes(), ElementsAre(0, 1000)) << "they keep their distance at the start";
    Drag(opacity, Plane(0, 1), mark, {{500, 0}, {0, 0}});
    // The composition now ends at 3000 in the object's time, which is where the last key has to
    // stop.
    Object(0).origin = Composition().duration - 3000;
    Drag(opacity, Plane(0, 1), mark, {{9000, 0}});
    EXPECT_THAT(opacity.CopyKeyTimes(), ElementsAre(2000, 3000)) << "nor do they leave the composition";
    EXPECT_THAT(UndoAll(), testing::Each("Переместить выбранные ключи анимации"));
}

TEST_F(CurveDrag, ALockedScaleKeepsItsProportions) {
    const struct {
        MVPoint before;
        double change;
        MVPoint after;
    } cases[] = {{{1, 0.5}, 0.2, {1.2, 0.6}}, {{0, 0.5}, 0.2, {0.2, 0.2}}};
    for (const auto& c : cases) {
        Scale().RemoveKeys();
        MVAnimationKey<MVPoint>& key = Scale().InsertKey(c.before, 1000);
        key.Set(MVKey::Selected);
        // The detour by 1 shows that the proportions come from the values at the start, not from
        // those of the previous move.
        Drag(Scale(), Plane(0, 2), {.key = key.id}, {{0, 1}, {0, c.change}});
        EXPECT_NEAR(Scale().Keys()[0].value.x, c.after.x, 1e-9);
        EXPECT_NEAR(Scale().Keys()[0].value.y, c.after.y, 1e-9);
    }
}

TEST_F(CurveDrag, HandlesEndAtTheNeighbourAndSnap) {
    Rotation().InsertKey(0, 0).next = {400, 0};
    Rotation().InsertKey(90, 1000);
    const MVCurveMark mark{MVCurveMark::NextHandle, Rotation().Keys()[0].id};
    const MVCurvePlane plane = Plane(0, 100);
    const auto& handle = Rotation().Keys()[0].next;
    // The handle would reach 400 + 2000 = 2400 ms, past the next key, so it ends at that key's
    // 1000.
    Drag(Rotation(), plane, mark, {{2000, 50}});
    EXPECT_EQ(handle.time, 1000);
    EXPECT_NEAR(handle.value, 50, 1e-9);
    // This leads to 100 ms and a value of 5, flat enough for Shift to set the value to 0.
    Drag(Rotation(), plane, mark, {{-900, -45}}, LKey::Shift);
    EXPECT_NEAR(handle.time, 100, 1e-9);
    EXPECT_EQ(handle.value, 0) << "nearly level";
    // From 100 ms and 0 this leads to 30 ms and 30, steep enough for Shift to set the time to 0.
    Drag(Rotation(), plane, mark, {{-70, 30}}, LKey::Shift);
    EXPECT_EQ(handle.time, 0) << "nearly upright";
    EXPECT_NEAR(handle.value, 30, 1e-9);
    EXPECT_THAT(UndoAll(), testing::AllOf(testing::SizeIs(3), testing::Each("Переместить контрольную точку")));
}

// Random drags must never make a curve run backwards in time.
TEST_F(CurveDrag, TheWayBetweenKeysStaysAFunctionOfTime) {
    // The fixed seed makes a failure repeatable; the round number in the messages tells where it
    // happened.
    std::mt19937 random(1);
    const auto any = [&](int most) { return static_cast<int>(random() % static_cast<unsigned>(most)); };
    for (int time = 0; time < 5000; time += 1000) {
        Rotation().UpdateKeyHandles(Rotation().InsertKey(any(100), time));
        Rotation().SetEaseHandles(Rotation().Keys().back());
    }
    for (int i = 0; i < 60; ++i) {
        // The number of keys is read anew each round, because a dragged key can replace others.
        auto& key = Rotation().Keys()[static_cast<size_t>(any(static_cast<int>(Rotation().Keys().size())))];
        // The dragged key is always selected, and each other key with a chance of one in four, so
        // groups with gaps between them occur too.
        for (MVKey& other : Rotation().Keys()) other.Set(MVKey::Selected, &other == &key || any(4) == 0);
        const MVCurveMark mark{static_cast<MVCurveMark::Part>(any(3)), key.id};
        Drag(Rotation(), Plane(0, 100), mark,
             {{any(4000) - 2000.0, any(200) - 100.0}, {any(4000) - 2000.0, any(200) - 100.0}});
        const auto keys = Rotation().Keys();
        for (size_t k = 1; k < keys.size(); ++k) {
            const double length = keys[k].time - keys[k - 1].time;
            ASSERT_GE(length, 0);
            // Handle times are relative to their own key. While both handles of a segment stay
            // between its two keys, time can't turn back along the curve.
            ASSERT_TRUE(keys[k - 1].next.time >= 0 && keys[k - 1].next.time <= length) << i;
            ASSERT_TRUE(keys[k].previous.time <= 0 && keys[k].previous.time >= -length) << i;
        }
    }
}

TEST_F(CurveDrag, KeysStayOnTheFramesOfTheComposition) {
    Composition().format.frameRate = 29.97;
    Object(0).origin = 500;
    MVNumberParameter& rotation = Object(0).GetTransform().GetRotation();
    rotation.SetKeyAtTime(1, 0).Set(MVKey::Selected);
    const MVKeyDrag keys(session);
    MVEdit edit(session, "Переместить ключи анимации");
    const auto moved = [&](double offset) {
        keys.To(edit, offset);
        return rotation.Keys()[0].time;
    };
    EXPECT_EQ(moved(1000), 1001) << "the start of frame 30";
    // In composition time the target is 500 - 800 = -300, so the key stops at 0, which is -500 for
    // the object.
    EXPECT_EQ(moved(-800), -500) << "where the composition starts";
    const double end = static_cast<double>(Composition().duration) - 500;
    EXPECT_THAT(moved(100'000), testing::AllOf(testing::Gt(end - 34), testing::Le(end))) << "in the last frame";
    Object(0).origin = 490;  // between two frames, as after a change of speed
    // Rounding happens in composition time and with the current origin: 490 + 1000 = 1490 is
    // nearest to the frame at 1501. Rounding the object's own time would miss that frame.
    EXPECT_EQ(moved(1000), 1501 - 490) << "also the start of a frame";
}

TEST_F(CurveDrag, ChangesAtOnceStaySo) {
    Composition().format.frameRate = 30;
    for (int64_t frame = 0; frame < 30; frame += 3) {
        Rotation().InsertKey(frame % 2, static_cast<double>(TimeOfFrame(frame, 30))).Set(MVKey::Selected);
        // Each value is held until 1 ms before the next one begins, for example 0 from 0 to 99 and
        // 1 from 100. If every key were rounded to a frame by itself, the pair at 99 and 100 would
        // fall together and the jump would be lost.
        Rotation().InsertKey(frame % 2, static_cast<double>(TimeOfFrame(frame + 3, 30)) - 1).Set(MVKey::Selected);
    }
    const MVKeyDrag keys(session);
    MVEdit edit(session, "Переместить ключи анимации");
    // 300 ms is exactly nine frames, while 1217 ms lies between two frames and needs rounding.
    for (const double offset : {300, 1217}) {
        keys.To(edit, offset);
        const int64_t first = FrameAt(Rotation().Keys()[0].time, 30);
        for (int64_t frame = 0; frame < 30; ++frame) {
            const auto time = static_cast<double>(TimeOfFrame(first + frame, 30));
            // The comparison is exact, so even a slight blend between two values at the start of a
            // frame fails.
            ASSERT_EQ(Rotation().GetValueAtTime(time), frame / 3 % 2) << frame << " from " << first;
        }
    }
}

TEST_F(CurveDrag, KeysBeforeTheObjectKeepTheirDistances) {
    Object(0).origin = 2000;
    for (const double time : {-1000.0, -400.0}) Rotation().InsertKey(0, time).Set(MVKey::Selected);
    // The keys begin at 1000 and 1600 in the composition, before the object's start at 2000. The
    // later one stops at the composition's end and the other stays 600 ms before it.
    Drag(Rotation(), Plane(0, 1), {.key = Rotation().Keys()[0].id}, {{90'000, 0}});
    const double end = static_cast<double>(Composition().duration) - 2000;
    EXPECT_THAT(Rotation().CopyKeyTimes(), ElementsAre(end - 600, end));
}

TEST_F(CurveDrag, AKeyReplacesTheOneOnWhichItIsDropped) {
    for (const double time : {0.0, 1000.0, 1999.0, 3000.0}) Rotation().InsertKey(time, time);
    Rotation().Keys()[1].Set(MVKey::Selected);
    const MVKeyDrag keys(session);
    MVEdit edit(session, "Переместить ключи анимации");
    // The key lands on 2000, and the one at 1999 gives way although their times differ by 1 ms.
    // Otherwise the curve would jump there.
    keys.To(edit, 1000);
    EXPECT_THAT(Rotation().CopyKeyTimes(), ElementsAre(0, 2000, 3000));
    EXPECT_EQ(Rotation().GetValueAtTime(2000), 1000);
}

TEST_F(CurveDrag, KeysThatComeBackLeaveNoTrace) {
    for (const size_t i : {0, 1}) {
        MVNumberParameter& rotation = Object(i).GetTransform().GetRotation();
        // 1001.5 is not on a frame, so a return that rounded the time would be noticed.
        for (const double time : {0.0, 1001.5, 2000.0}) rotation.InsertKey(time, time);
        rotation.SetEaseHandles(rotation.Keys()[0]);
        rotation.Keys()[1].Set(MVKey::Selected);
    }
    const double eased = Rotation().Keys()[0].next.time;
    const MVKeyDrag keys(session);
    {
        MVEdit edit(session, "Переместить ключи анимации");
        // The offsets run from -1400 to 1486, which takes the key past both neighbours, at 0 and
        // at 2000. Those must be back when it returns.
        for (int i = 0; i < 100; ++i) keys.To(edit, i * 37 % 2900 - 1400);
        EXPECT_NE(Rotation().Keys()[1].time, 1001.5);
        // Offset 0 has to restore the exact times and handles. The edit closes at the end of this
        // block with nothing changed, so no undo step may remain.
        keys.To(edit, 0);
    }
    EXPECT_THAT(Rotation().CopyKeyTimes(), ElementsAre(0, 1001.5, 2000));
    EXPECT_EQ(Rotation().Keys()[0].next.time, eased) << "it was pushed together on the way";
    EXPECT_TRUE(UndoAll().empty());
}
