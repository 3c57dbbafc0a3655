// The page for name, aspect ratio, frame rate and duration in the composition's properties.
#pragma once

#include <array>
#include <optional>

#include "dialogs/property_sheet.h"
#include "editor_dialogs/composition/composition_dialog.h"

// Accepts "16:10", "16 : 10" and the texts of presets. Returns nothing for other texts.
std::optional<LAspectRatio> ParseAspectRatio(std::string text);

class LCompositionVideoPage : public LDialogPage {
public:
    explicit LCompositionVideoPage(MVCompositionSettings& settings) : LDialogPage(false, true), settings_(settings) {}

    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    using Duration = std::array<int, 4>;  // hours, minutes, seconds and frames, as the fields show them

    void FillRatios();
    void AskForRatio();
    void ShowDuration();
    void BuildLayout();
    Duration ReadDuration() const;
    int64_t ToMilliseconds(const Duration& duration, double frameRate) const;

    MVCompositionSettings& settings_;
    std::string ratioText_;  // restored if the user cancels the dialog for a custom ratio

    // The initial contents of the fields. Values are changed only if their field has changed.
    std::string shownName_, shownRatio_;
    double shownRate_ = 0;
    Duration shownDuration_{};
};
