/*
 * Leads the user through four pages that all work on one local character, and adds it to the
 * session only if the wizard is confirmed. The first page replaces the character as a whole, and
 * the pages after it adjust the same object through their references. What these offer is data:
 * each gets a table of rows and the part of the figure to preview.
 */
#include "canvas/character/character_wizard.h"

#include "canvas/character/character_objects.h"
#include "canvas/character/character_page.h"
#include "editor/command_ids.h"
#include "gui/layout/layout.h"

namespace {

constexpr platform::Size kPageSize{UnitX(106), UnitY(30)};

// Rows of one group stand next to each other because they share a frame. A larger number of steps
// makes a slider finer: over its 100 steps, 400 changes the factor by 0.25, and 75 by about 1.33.
constexpr LCharacterRow kFace[] = {
    {"Голова", "Размер", LProportion::HeadSize, 300},     {"Рот", "Размер", LProportion::MouthSize, 75},
    {"Рот", "Позиция", LProportion::MouthPosition, 400},  {"Нос", "Размер", LProportion::NoseSize, 70},
    {"Нос", "Позиция", LProportion::NosePosition, 200},   {"Глаза", "Размер", LProportion::EyeSize, 100},
    {"Глаза", "Позиция", LProportion::EyePosition, 150},  {"Глаза", "Интервал", LProportion::EyeSpacing, 200},
    {"Брови", "Размер", LProportion::BrowSize, 100},      {"Брови", "Позиция", LProportion::BrowPosition, 200},
    {"Брови", "Интервал", LProportion::BrowSpacing, 150},
};
constexpr LCharacterRow kBody[] = {
    {"Тело", "Полнота", LProportion::BodyFullness, 300}, {"Тело", "Рост", LProportion::BodyHeight, 800},
    {"Руки", "Полнота", LProportion::ArmsFullness, 300}, {"Руки", "Длина", LProportion::ArmsLength, 350},
    {"Ноги", "Полнота", LProportion::LegsFullness, 300}, {"Ноги", "Длина", LProportion::LegsLength, 650},
};
// Colour rows leave the proportion at None and the steps at 0, and have no frame.
constexpr LCharacterRow kStyle[] = {
    {.caption = "Цвет кожи", .color = LCharacterColor::Skin},
    {.caption = "Цвет волос", .color = LCharacterColor::Hair},
    {.caption = "Цвет волос затылка", .color = LCharacterColor::BackHair},
    {.caption = "Цвет глаз", .color = LCharacterColor::Eyes},
    {.caption = "Цвет бровей", .color = LCharacterColor::Brows},
    {.caption = "Цвет рубашки", .color = LCharacterColor::Shirt},
    {.caption = "Цвет брюк", .color = LCharacterColor::Trousers},
    {.caption = "Цвет обуви", .color = LCharacterColor::Shoes},
};

// Chooses the body. The shared character is not touched until OnOK, so moving between the two
// figures costs nothing.
class ChoicePage : public LPagedDialog {
public:
    explicit ChoicePage(LCharacter& character) : character_(character) {}

    void Build() override {
        // The layout names the control by its id, so the preview is attached under that id first.
        preview_.Attach(*this, kPreview);
        auto table = std::make_unique<LGUILayoutTable>(this);
        table->AddControl(kPreview, {});
        SetLayout(std::move(table));
    }
    // So that the arrow keys work at once.
    void OnPageEntered() override { GetNativeWindow()->setFocus(preview_.GetView()); }
    bool OnOK() override {
        // Starts from a fresh character, so this also discards what other pages have set.
        // Assigning to the same object keeps their references valid.
        character_ = LCharacter(preview_.GetChoice());
        return true;
    }

private:
    enum { kPreview = 100 };
    LCharacter& character_;
    MVCharacterPreview preview_;
};

void BuildCharacter(MVEditorSession& session, LWindow& window) {
    // The order of these declarations matters: the character must outlive the pages that refer to
    // it, and the pages the wizard that shows them.
    LCharacter character;
    ChoicePage choice(character);
    LCharacterPage face(character, kFace, LCharacterClip::Head), body(character, kBody, LCharacterClip::Figure),
        style(character, kStyle, LCharacterClip::Figure);
    LWizard wizard;
    wizard.finishText = "Создать";
    wizard.placementSection = "CharacterAnimationDialog";
    wizard.AddPage(choice, kPageSize, "Выбрать своего персонажа");
    wizard.AddPage(face, kPageSize, "Лицо");
    wizard.AddPage(body, kPageSize, "Тело");
    wizard.AddPage(style, kPageSize, "Стиль");
    if (wizard.DoModal(&window, "Анимация персонажей")) AddCharacter(session, character);
}

}  // namespace

std::vector<MVCommand> ListCharacterCommands(LWindow& window) {
    // The window is captured by reference and must still exist whenever the command runs.
    return {{.id = kCmdCharacter, .run = [&window](MVEditorSession& session) { BuildCharacter(session, window); }}};
}
