/*
 * Follows a property's numbers from their text in a line to the change made by typing or dragging.
 * The first two tests check the plain conversions, and the others send edits through a session and
 * look at values, keys and undo steps. Without keys an edit changes the constant, and with keys it
 * sets one. While slides are shown, the time of the edit may move to where a slide begins, and
 * several tests settle when it does. The fixture answers questions with yes and counts them.
 */
#include <cmath>

#include "editor/messages.h"
#include "tests/editor/editor_test.h"
#include "timeline/keys/key_commands.h"
#include "timeline/rows/property_numbers.h"
#include "timeline/rows/row_commands.h"
#include "timeline/rows/value_edits.h"

using testing::ElementsAre;
using enum MVPropertyEditor;

TEST(PropertyNumbers, ShowUnitsAndSigns) {
    const auto show = [](MVPropertyEditor editor, MVAnimationBase::Range range, MVPoint value) {
        const MVPointParameter parameter(MVPropertyId::None, range, value);
        std::vector<std::string> texts;
        for (const auto& number : ListPropertyNumbers(editor, parameter, 0)) texts.push_back(number.text);
        return texts;
    };
    // The third number of a range is the factor for display, so 0.123 reads as 12.3.
    const MVAnimationBase::Range units{-10'000, 10'000, 100}, turns{-1e7, 1e7}, byte{0, 255}, one{0, 1};
    // -0.0001 would be -0.01, which rounds to zero and must not keep its sign.
    EXPECT_THAT(show(Point, units, {0.123, -0.0001}), ElementsAre("12.3", "0.0"));
    EXPECT_THAT(show(Scale, units, {0.125, 1}), ElementsAre("12.5%", "100%"));
    // 725 degrees are two turns of 360 and 5 degrees more. For -725 both numbers are negative.
    EXPECT_THAT(show(Rotation, turns, {725, 0}), ElementsAre("2x", "+5.0°"));
    EXPECT_THAT(show(Rotation, turns, {-725, 0}), ElementsAre("-2x", "-5.0°"));
    // The angle is rounded before it is divided into turns. Otherwise this would read as one turn
    // and 360.0 degrees.
    EXPECT_THAT(show(Rotation, turns, {720 - 1e-9, 0}), ElementsAre("2x", "+0.0°"));
    EXPECT_THAT(show(Percent, one, {0.5, 0}), ElementsAre("50%"));
    EXPECT_THAT(show(Volume, {-48, 12}, {0, 0}), ElementsAre("+0.00dB"));
    EXPECT_THAT(show(Volume, {-48, 12}, {-6, 0}), ElementsAre("-6.00dB"));
    // The decimals follow the range: two for 0 to 1, one for 0 to 255.
    EXPECT_THAT(show(Effect, one, {0.25, 0}), ElementsAre("0.25"));
    EXPECT_THAT(show(Effect, byte, {12, 0}), ElementsAre("12.0"));
    EXPECT_THAT(show(Fill, one, {}), ElementsAre());
}

TEST(PropertyNumbers, ChangeOneOfTwo) {
    const struct {
        MVPropertyEditor editor;
        MVPoint before;
        int index;
        double number;
        bool keepsProportions;
        MVPoint after;
    } cases[] = {
        {Point, {0.1, 0.2}, 1, 12.3, true, {0.1, 0.123}}, {Scale, {1, 2}, 0, 50, true, {0.5, 1}},
        {Scale, {1, 2}, 0, 50, false, {0.5, 2}},          {Scale, {0, 1}, 1, 30, true, {0.3, 0.3}},
        {Scale, {1, 50}, 0, 1000, true, {10, 100}},  // stopped by the end of the range
        {Rotation, {725, 0}, 0, 3, true, {1085, 0}},      {Rotation, {725, 0}, 1, 10, true, {730, 0}},
        {Rotation, {-725, 0}, 1, -10, true, {-730, 0}},   {Rotation, {720 - 1e-9, 0}, 1, 0, true, {720, 0}},
    };
    for (const auto& c : cases) {
        const MVPoint after =
            ChangePropertyNumber(c.editor, {c.editor == Rotation ? -1e7 : -100, c.editor == Rotation ? 1e7 : 100, 100},
                                 c.before, c.index, c.number, c.keepsProportions);
        EXPECT_NEAR(after.x, c.after.x, 1e-9) << c.number;
        EXPECT_NEAR(after.y, c.after.y, 1e-9) << c.number;
    }
}

class ValueEdits : public EditorSessionTest {
protected:
    MVTimelineLine LineOf(MVPropertyEditor editor, const MVAnimationBase& parameter) {
        return {{Object(0).Serial()}, 2, "", editor, parameter.Serial()};
    }
    MVTransform& Transform() { return Object(0).GetTransform(); }

    int questions_ = 0;
    // Declared after questions_, so the connection is gone before the counter that its handler
    // changes.
    LConnection answers_ = session.requests.Take<editor::AskUser>([this](const editor::AskUser& question) {
        ++questions_;
        *question.answer = true;
    });
};

TEST_F(ValueEdits, ADragIsOneStepAndSetsAKeyOnceThereAreSome) {
    const MVTimelineLine line = LineOf(Rotation, Transform().GetRotation());
    const auto drag = [&](std::initializer_list<double> ways) {
        bool wasClick = false;
        MVDragNumber gesture(session, line, 1, 100, [&] { wasClick = true; });
        // Positions count from the press at 100 and are not added up. The ways 5, 40 and 30
        // therefore end at 30 degrees, one for each unit of way.
        for (const double way : ways) gesture.Move({{100 + way, 0}});
        gesture.Finish({});
        return wasClick;
    };
    EXPECT_TRUE(drag({1, -2})) << "a click may tremble";
    EXPECT_FALSE(session.GetUndoSteps().CanUndo());

    EXPECT_FALSE(drag({5, 40, 30}));
    EXPECT_EQ(Transform().GetRotation().constant, 30);
    Transform().GetRotation().SetKeyAtTime(30, 0);
    session.SetCurrentTime(1000);
    // The drag starts from 30, the value that the only key gives at 1000, and ends at 50. It adds
    // a second key there and leaves the constant alone.
    drag({10, 20});
    ASSERT_EQ(Transform().GetRotation().Keys().size(), 2U);
    EXPECT_EQ(Transform().GetRotation().GetValueAtTime(1000), 50);
    EXPECT_TRUE(Transform().GetRotation().Keys()[1].Has(MVKey::Selected));
    EXPECT_THAT(UndoAll(), ElementsAre("Изменить параметр объекта", "Изменить параметр объекта"));
    EXPECT_EQ(Transform().GetRotation().constant, 0);
}

TEST_F(ValueEdits, ADragBeyondTheRangeIsNoStep) {
    for (const double time : {0, 2000}) Transform().GetOpacity().SetKeyAtTime(1, time);
    session.showsStoryboard = true;
    session.SetCurrentTime(1000);
    // The opacity is already 1, the end of its range. As nothing changes, there must be neither a
    // step nor a jump of the current time to the beginning of the slide.
    MVDragNumber(session, LineOf(Percent, Transform().GetOpacity()), 0, 0, {}).Move({{10, 0}});
    EXPECT_FALSE(session.GetUndoSteps().CanUndo());
    EXPECT_EQ(Composition().currentTime, 1000);
}

// While slides are shown, the change is made where the slide begins.
TEST_F(ValueEdits, ATypedNumberKeepsTheOtherOneOfTheSlide) {
    for (const double time : {0, 2000}) Transform().GetPosition().SetKeyAtTime({time / 5000, time / 5000}, time);
    session.showsStoryboard = true;
    session.SetCurrentTime(1000);
    const MVTimelineLine line = LineOf(Point, Transform().GetPosition());
    // At 1000 the position is halfway, 0.2 in both directions, but the edit is made at 0, where y
    // is 0. Taking y from the current time would write 0.2 into the first key.
    TypeNumber(session, line, 0, 30);
    EXPECT_EQ(Transform().GetPosition().GetValueAtTime(0), MVPoint(0.3, 0));
    session.SetCurrentTime(1000);
    MVDragNumber(session, line, 0, 0, {}).Move({{10, 0}});
    EXPECT_EQ(Transform().GetPosition().GetValueAtTime(0).y, 0);
}

TEST_F(ValueEdits, ANumberThatReadsLikeAnotherKeyIsEqualToThat) {
    MVPointParameter& position = Transform().GetPosition();
    position.SetKeyAtTime({0.20666, 0}, 0);
    session.SetCurrentTime(1000);
    // 0.20666 is shown as 20.7. Typing that takes the exact value of the key, not 0.207, so that
    // the object does not creep between two keys that read alike. No key reads 20.8, so it is used
    // as typed.
    for (const auto& [number, value] : {std::pair(20.7, 0.20666), {20.8, 0.208}}) {
        TypeNumber(session, LineOf(Point, position), 0, number);
        EXPECT_DOUBLE_EQ(position.GetValueAtTime(1000).x, value);
    }
    position.SetKeyAtTime({0.20712, 0}, 3000);
    session.SetCurrentTime(2500);
    // Both the key at 0 and the one at 3000 read 20.7. From 2500 the later one is 500 away and the
    // earlier one 2500.
    TypeNumber(session, LineOf(Point, position), 0, 20.7);
    EXPECT_DOUBLE_EQ(position.GetValueAtTime(2500).x, 0.20712) << "the nearer one of two";
}

TEST_F(ValueEdits, AKeyWithinASlideIsChangedItself) {
    Transform().GetPosition().AddKeyAtTime(0);
    MVNumberParameter& volume = Object(0).GetVolume();  // its keys divide no slides
    for (const double time : {0, 1000}) volume.SetKeyAtTime(0, time);
    session.showsStoryboard = true;
    session.SetCurrentTime(1000);
    // There is a key at the current time, so this one is changed and not the one where the slide
    // begins.
    TypeNumber(session, LineOf(Volume, volume), 0, -6);
    EXPECT_EQ(volume.GetValueAtTime(0), 0);
    EXPECT_EQ(volume.GetValueAtTime(1000), -6);
    session.SetCurrentTime(500);
    // No key lies at 500, so one is added there and the key at 0 keeps its value.
    TypeNumber(session, LineOf(Volume, volume), 0, -1);
    EXPECT_THAT(volume.CopyKeyTimes(), testing::ElementsAre(0, 500, 1000)) << "nor does it replace one before";
}

// Keys elsewhere would let the object move or fade on its own slide.
TEST_F(ValueEdits, AreMadeOnTheSlideOfTheObject) {
    session.showsStoryboard = true;
    Object(0).origin = 2000;
    MVPointParameter& position = Transform().GetPosition();
    position.SetKeyAtTime({}, 0);
    Object(1).GetTransform().GetPosition().SetKeyAtTime({}, 0);
    SelectForEdit(session, LineOf(Point, position));
    // The object begins at 2000, and its slide with it. The change has to hit the key at its own
    // time 0 and add no other.
    TypeNumber(session, LineOf(Point, position), 0, 30);
    EXPECT_THAT(position.CopyKeyTimes(), ElementsAre(0));
    // The current time is now 2000 before the object begins. The key must still go to the object's
    // time 0 and not to -2000.
    session.SetCurrentTime(0);
    ToggleKey(session, LineOf(Percent, Transform().GetOpacity()));
    EXPECT_THAT(Transform().GetOpacity().CopyKeyTimes(), ElementsAre(0));
}

TEST_F(ValueEdits, AChangeLaterOnOffersKeysOnce) {
    const MVTimelineLine opacity = LineOf(Percent, Transform().GetOpacity());
    TypeNumber(session, opacity, 0, 80);
    EXPECT_EQ(questions_, 0) << "it is the first moment";
    session.SetCurrentTime(1000);
    TypeNumber(session, opacity, 0, 80);
    EXPECT_EQ(questions_, 0) << "nothing has changed";
    // The first real change after the first moment asks whether to animate. With yes, the old 0.8
    // gets a key at 0 and the new 0.2 one at 1000.
    TypeNumber(session, opacity, 0, 20);
    EXPECT_EQ(questions_, 1);
    ASSERT_EQ(Transform().GetOpacity().Keys().size(), 2U);
    EXPECT_EQ(Transform().GetOpacity().GetValueAtTime(0), 0.8);
    EXPECT_EQ(Transform().GetOpacity().GetValueAtTime(1000), 0.2);
    // Another property at the same time asks no more, and without keys its constant is changed.
    TypeNumber(session, LineOf(Scale, Transform().GetScale()), 0, 50);
    EXPECT_EQ(questions_, 1);
    EXPECT_EQ(Transform().GetScale().constant, MVPoint(0.5, 0.5));
    // The changes to 80, 20 and the scale are steps. Typing 80 again was none.
    EXPECT_EQ(UndoAll().size(), 3U);
}
