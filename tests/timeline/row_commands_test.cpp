#include "timeline/rows/row_commands.h"

#include "effects/records/object_effects.h"
#include "tests/editor/editor_test.h"
#include "timeline/rows/line_buttons.h"

using testing::ElementsAre;

class RowCommands : public EditorSessionTest {
protected:
    RowCommands() {
        for (const char* name : {"Маска 1", "Маска 2"}) {
            object(0).GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, name));
        }
    }
    void click(const MVRowId& row) { ClickLine(session, {row}, {}); }
    MVMask& mask(size_t index) { return object(0).GetMasks().Masks()[static_cast<std::ptrdiff_t>(index)]; }
    MVRowId rowOf(MVRowId::Kind kind, int index = 0) { return {object(0).Serial(), kind, index}; }
};

TEST_F(RowCommands, AClickSelectsOneMaskOrAllOfThem) {
    click(rowOf(MVRowId::Mask, 1));
    EXPECT_TRUE(!mask(0).selected && mask(1).selected);
    EXPECT_TRUE(IsRowSelected(scene(), rowOf(MVRowId::Mask, 1)) && !IsRowSelected(scene(), rowOf(MVRowId::Masks)));
    click(rowOf(MVRowId::Mask, 1));
    mask(1).GetVertexPath().SelectAllVertices(true);
    click(rowOf(MVRowId::Mask, 1));
    EXPECT_FALSE(mask(1).GetVertexPath().HasSelectedVertices());
    click(rowOf(MVRowId::Masks));
    EXPECT_TRUE(mask(0).selected && mask(1).selected);
    click(rowOf(MVRowId::Object));
    EXPECT_TRUE(object(0).selected && scene().GetSelectionMode() == MVSelectionMode::Object) << "back from its masks";
    EXPECT_THAT(undoAll(), ElementsAre("Выбрать объект", "Выбрать маски", "Снять выделение вершины", "Выбрать маску"));
}

TEST_F(RowCommands, AnEffectGoesWhateverElseIsSelected) {
    RegisterEffects();
    for (const int id : {EffectSepia, EffectPixelate}) object(0).GetEffects().AppendChild(CloneEffectParams(id));
    object(0).GetTransform().GetRotation().InsertKey(1, 0).Set(MVKey::Selected);
    RemoveEffects(session, rowOf(MVRowId::Effect, 0));
    ASSERT_EQ(object(0).GetEffects().GetChildren().size(), 1U);
    EXPECT_EQ(object(0).GetEffects().Effects()[0].effectId, EffectPixelate);
    RemoveEffects(session, rowOf(MVRowId::Effects));
    EXPECT_TRUE(object(0).GetEffects().GetChildren().empty());
    EXPECT_TRUE(object(0).GetTransform().GetRotation().HasKeys());
    EXPECT_THAT(undoAll(), ElementsAre("Удалить эффекты", "Удалить эффект"));
}

TEST_F(RowCommands, MasksAndObjectsAreRenamed) {
    RenameRow(session, rowOf(MVRowId::Mask, 1), "Окно");
    RenameRow(session, rowOf(MVRowId::Object), "Дом");
    RenameRow(session, rowOf(MVRowId::Mask, 7), "?");
    EXPECT_EQ(mask(1).name, "Окно");
    EXPECT_EQ(object(0).GetName(), "Дом");
    EXPECT_THAT(undoAll(), ElementsAre("Переименовать объект", "Переименовать маску"));
}

TEST_F(RowCommands, WhatAnotherOnesSoloHidesCantBeHidden) {
    const MVTimelineLine first{{object(0).Serial()}}, second{{object(1).Serial()}};
    PressLineButton(session, first, MVLineSpot::SoloToggle);
    PressLineButton(session, second, MVLineSpot::VisibilityToggle);
    EXPECT_FALSE(object(1).Has(MVObject::Hidden));
    PressLineButton(session, first, MVLineSpot::VisibilityToggle);
    EXPECT_TRUE(object(0).Has(MVObject::Hidden));
    EXPECT_FALSE(object(0).Has(MVObject::Solo)) << "or nothing would be left";
    EXPECT_FALSE(IsButtonEnabled(scene(), first, MVLineSpot::SoloToggle));
}

TEST_F(RowCommands, AClickBesideANameSelectsNoProperty) {
    MVNumberParameter& rotation = object(0).GetTransform().GetRotation();
    rotation.InsertKey(1, 0).Set(MVKey::Selected);
    scene().SetEditedProperty(&rotation);
    ClickBesideName(session);
    EXPECT_FALSE(scene().HasSelectedKeys());
    EXPECT_EQ(scene().GetEditedProperty(), nullptr);
    EXPECT_THAT(undoAll(), ElementsAre("Удалить выделение ключа анимации"));
}
