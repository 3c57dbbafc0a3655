// The page of the composition's properties with its name, shape and times.
#pragma once

#include <array>
#include <optional>

#include "dialogs/property_sheet.h"
#include "editor_dialogs/composition/composition_dialog.h"

// "16:10", "16 : 10" or the text of a preset; nothing for all else.
std::optional<LAspectRatio> ParseAspectRatio(std::string text);

class LCompositionVideoPage : public LDialogPage {
public:
    explicit LCompositionVideoPage(MVCompositionSettings& settings) : settings_(settings) {}

    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    using Duration = std::array<int, 4>;  // as its fields show it

    void FillRatios();
    void AskForRatio();
    void ShowDuration();
    void BuildLayout();
    Duration ReadDuration() const;
    int64_t ToMilliseconds(const Duration& duration, double frameRate) const;

    MVCompositionSettings& settings_;
    std::string ratioText_;  // restored when the dialog for another one is cancelled

    // At the beginning. What still shows the same has not been edited.
    std::string shownName_, shownRatio_;
    double shownRate_ = 0;
    Duration shownDuration_{};
};
