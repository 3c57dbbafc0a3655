#include "timeline/layer_panel.h"

#include "editor/command_ids.h"
#include "editor/commands/object_commands.h"
#include "effects/records/object_effects.h"
#include "tests/editor/editor_test.h"

using LayerPanel = EditorSessionTest;

TEST_F(LayerPanel, ShowsTheValuesOfAnAddedEffect) {
    RegisterEffects();
    session.commands.Add(ListObjectCommands());
    MVTimeScale scale;
    MVPanelComposition rows(session, scale);
    scene().SelectObject(object(1));
    for (const int effect : {EffectSepia, EffectPixelate}) session.commands.Run(session, kCmdVideoEffectBase + effect);

    std::vector<std::string> captions;
    for (const MVTimelineLine& line : rows.GetLines()) {
        if (line.row.kind != MVRowId::Object) captions.push_back(line.caption);
    }
    EXPECT_THAT(captions, testing::ElementsAre("Эффекты", "Сепия", "Интенсивность", "Пикселизация", "Размер пикселя"));
    EXPECT_EQ(scene().GetSelectedProperty(), &object(1).GetEffects().Effects()[1]);
}
