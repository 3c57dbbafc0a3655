// A page of the character wizard: sliders and colours at the left, and the figure, which follows them at once.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "canvas/character/character_view.h"
#include "dialogs/wizard.h"
#include "editor_dialogs/fill/fill_button.h"

// A slider from 0 to 100 for a proportion, or a swatch for a colour.
struct LCharacterRow {
    const char* group = "";  // the caption of the frame around it and its neighbours; "": there is none
    const char* caption = "";
    LProportion proportion = LProportion::None;
    double steps = 0;  // of the slider, until the factor has grown by 1
    LCharacterColor color = LCharacterColor::Skin;
};

class LCharacterPage : public LPagedDialog {
public:
    LCharacterPage(LCharacter& character, std::span<const LCharacterRow> rows, LCharacterClip clip)
        : character_(character), rows_(rows), view_(character, clip) {}

    void Build() override;
    void OnPageEntered() override;
    void OnCommand(int id, int notifyCode) override;

private:
    bool IsShown(const LCharacterRow& row) const;
    void BuildLayout();
    void ChooseColor(size_t row);

    LCharacter& character_;
    const std::span<const LCharacterRow> rows_;
    LCharacterView view_;
    std::vector<std::unique_ptr<MVFillButton>> swatches_;  // one a row; null: it has a slider
};
