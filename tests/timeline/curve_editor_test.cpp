/*
 * Clicks into the curve editor have to move the current time, and add or select a key of the
 * chosen property. The fixture turns a time into a point, then presses and releases there through
 * handlers that Control makes public. Key times are counted from the object's origin, while the
 * current time and the snap times are counted in the composition.
 */
#include "timeline/curves/curve_editor.h"

#include "tests/editor/editor_test.h"

using testing::ElementsAre;

class CurveEditor : public EditorSessionTest {
protected:
    struct Control : MVCurveEditor {
        using MVCurveEditor::MVCurveEditor;
        using MVCurveEditor::OnLButtonDown;
        using MVCurveEditor::OnLButtonUp;
    };
    void Click(int64_t time) {
        const platform::Point at{MVCurvePlane::kLeft + scale_.ToX(static_cast<double>(time)), 0};
        curves_.OnLButtonDown(at);
        curves_.OnLButtonUp(at);
    }
    MVNumberParameter& Rotation() { return Object(0).GetTransform().GetRotation(); }

    // Declared before curves_, whose constructor takes it. With 5 ms to a unit of width, 4500
    // still lies on the scale after a test has cut the composition to 4000.
    MVTimeScale scale_{.width = 1000, .start = 0, .end = 5000, .extent = 5000};
    Control curves_{session, scale_};
};

TEST_F(CurveEditor, AClickBesideTheTrackStaysInTheComposition) {
    Composition().duration = 4000;
    Composition().SelectObject(Object(0));
    Composition().SetEditedProperty(&Rotation());
    Click(4500);
    EXPECT_EQ(Composition().currentTime, 4000);
    Click(-200);
    EXPECT_EQ(Composition().currentTime, 0);
    EXPECT_THAT(Rotation().CopyKeyTimes(), ElementsAre(0, 4000));
}

TEST_F(CurveEditor, AClickAddsAKeyWhereThereIsNone) {
    Click(1000);
    EXPECT_FALSE(Rotation().HasKeys()) << "no property is chosen";
    Composition().SelectObject(Object(0));
    Composition().SetEditedProperty(&Rotation());
    Object(0).origin = 500;
    // 1010 goes back to the frame at 1000, and less the origin of 500 the key is at 500.
    Click(1010);
    EXPECT_THAT(Rotation().CopyKeyTimes(), ElementsAre(500)) << "on a frame, counted from its object";
    EXPECT_EQ(Composition().currentTime, 1000);
    Click(3000);
    Click(1000);
    EXPECT_TRUE(Rotation().Keys()[0].Has(MVKey::Selected) && !Rotation().Keys()[1].Has(MVKey::Selected));
    EXPECT_THAT(curves_.CollectSnapTimes(), testing::IsSupersetOf({1000, 3000, 500}));

    Rotation().allowsKeys = false;
    Click(2000);
    EXPECT_EQ(Rotation().Keys().size(), 2U);
    Rotation().allowsKeys = true;
    Object(0).flags |= MVObject::Locked;
    Click(2000);
    EXPECT_EQ(Rotation().Keys().size(), 2U);
    // Newest first. The clicks without a chosen property, without allowed keys and on a locked
    // object have left no step.
    EXPECT_THAT(UndoAll(), ElementsAre("Выбрать ключ анимации", "Добавить ключ анимации", "Добавить ключ анимации"));
}

TEST_F(CurveEditor, ShowsThePropertyOfAnySelectedObject) {
    Composition().SelectObjects([](const MVObject&) { return true; });
    MVPointParameter& scale = Object(1).GetTransform().GetScale();
    Composition().SetEditedProperty(&scale);
    Click(1000);
    EXPECT_THAT(scale.CopyKeyTimes(), ElementsAre(1000));
}
