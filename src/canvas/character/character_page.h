// A page of the character wizard: sliders and colours on the left, and a preview that changes immediately.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "canvas/character/character_view.h"
#include "dialogs/wizard.h"
#include "editor_dialogs/fill/fill_button.h"

// A slider from 0 to 100 for a proportion, or a colour button.
struct LCharacterRow {
    const char* group = "";  // title of the frame around this row and its neighbours; "" for none
    const char* caption = "";
    LProportion proportion = LProportion::None;
    double steps = 0;  // by how many steps of the slider the factor increases by 1
    LCharacterColor color = LCharacterColor::Skin;
};

class LCharacterPage : public LPagedDialog {
public:
    LCharacterPage(LCharacter& character, std::span<const LCharacterRow> rows, LCharacterClip clip)
        : LPagedDialog(false, true), character_(character), rows_(rows), view_(character, clip) {}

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
    std::vector<std::unique_ptr<MVFillButton>> swatches_;  // one for each row; null for sliders
};
