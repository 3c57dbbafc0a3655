/*
 * Lists the timeline's lines for a composition and a set of unfolded rows, and finds the node that
 * a row stands for. No session is needed, as both functions work on the model alone.
 */
#include "timeline/rows/lines.h"

#include <gmock/gmock.h>

#include "effects/records/object_effects.h"
#include "model/text_object.h"

using testing::ElementsAre;

TEST(TimelineLines, FollowWhatIsUnfolded) {
    RegisterEffects();
    MVSourceComposition composition("Сцена");
    MVObject& text = composition.AppendChild(std::make_unique<MVObjectText>("Титр"));
    composition.AppendChild(std::make_unique<MVObjectNull>("Родитель"));
    text.GetEffects().AppendChild(CloneEffectParams(EffectPixelate));
    const MVMask& mask = text.GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, "Маска 1"));

    MVUnfoldedRows unfolded;
    const auto captions = [&] {
        std::vector<std::string> captions;
        for (const MVTimelineLine& line : ListTimelineLines(composition, unfolded)) {
            // Indents a caption by its level, so that one comparison covers order and nesting.
            // Objects have level 1 and get no space.
            captions.push_back(std::string(static_cast<size_t>(line.level - 1), ' ') + line.caption);
        }
        return captions;
    };
    EXPECT_THAT(captions(), ElementsAre("Титр", "Родитель"));
    // The object, its group of masks and the single mask are unfolded separately. The group of
    // effects is not, so its line appears without the pixelate effect below it.
    unfolded.insert({text.Serial()});
    unfolded.insert({text.Serial(), MVRowId::Masks});
    unfolded.insert({text.Serial(), MVRowId::Mask, mask.Serial()});
    EXPECT_THAT(captions(),
                ElementsAre("Титр", " Привязка", " Позиция", " Масштаб", " Вращение", " Прозрачность",
                            " Текст источника", " Цвет", " Контур", " Толщина", " Эффекты", " Маски", "  Маска 1",
                            "   Путь", "   Перо", "   Прозрачность", "   Развернуть", "Родитель"));

    EXPECT_EQ(FindRowNode(composition, {text.Serial(), MVRowId::Mask, mask.Serial()}), &mask);
    // A row whose part or object does not exist gives null, as can happen to a row that was kept
    // after its node was removed.
    EXPECT_EQ(FindRowNode(composition, {text.Serial(), MVRowId::Effect, 1}), nullptr);
    EXPECT_EQ(FindRowNode(composition, {-5}), nullptr);
}
