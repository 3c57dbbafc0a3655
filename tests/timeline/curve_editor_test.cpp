#include "timeline/curves/curve_editor.h"

#include "tests/editor/editor_test.h"

using testing::ElementsAre;

class CurveEditor : public EditorSessionTest {
protected:
    struct Control : MVControlAnimationCurve {
        using MVControlAnimationCurve::MVControlAnimationCurve;
        using MVControlAnimationCurve::OnLButtonDown;
        using MVControlAnimationCurve::OnLButtonUp;
    };
    void click(int64_t time) {
        const platform::Point at{MVCurvePlane::kLeft + scale_.ToX(static_cast<double>(time)), 0};
        curves_.OnLButtonDown(at);
        curves_.OnLButtonUp(at);
    }
    MVNumberParameter& rotation() { return object(0).GetTransform().GetRotation(); }

    MVTimeScale scale_{.width = 1000, .start = 0, .end = 5000, .extent = 5000};
    Control curves_{session, scale_};
};

TEST_F(CurveEditor, AClickBesideTheTrackStaysInTheComposition) {
    scene().duration = 4000;
    scene().SelectObject(object(0));
    scene().SetEditedProperty(&rotation());
    click(4500);
    EXPECT_EQ(scene().currentTime, 4000);
    click(-200);
    EXPECT_EQ(scene().currentTime, 0);
    EXPECT_THAT(rotation().CopyKeyTimes(), ElementsAre(0, 4000));
}

TEST_F(CurveEditor, AClickAddsAKeyWhereThereIsNone) {
    click(1000);
    EXPECT_FALSE(rotation().HasKeys()) << "no property is chosen";
    scene().SelectObject(object(0));
    scene().SetEditedProperty(&rotation());
    object(0).origin = 500;
    click(1010);
    EXPECT_THAT(rotation().CopyKeyTimes(), ElementsAre(500)) << "on a frame, counted from its object";
    EXPECT_EQ(scene().currentTime, 1000);
    click(3000);
    click(1000);
    EXPECT_TRUE(rotation().Keys()[0].Has(MVKey::Selected) && !rotation().Keys()[1].Has(MVKey::Selected));
    EXPECT_THAT(curves_.CollectSnapTimes(), testing::IsSupersetOf({1000, 3000, 500}));

    object(0).flags |= MVObject::Locked;
    click(2000);
    EXPECT_EQ(rotation().Keys().size(), 2U);
    EXPECT_THAT(undoAll(), ElementsAre("Выбрать ключ анимации", "Добавить ключ анимации", "Добавить ключ анимации"));
}
