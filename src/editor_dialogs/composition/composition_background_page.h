// The page of the composition's properties with its background.
#pragma once

#include "dialogs/property_sheet.h"
#include "editor_dialogs/composition/composition_dialog.h"
#include "editor_dialogs/fill/fill_editor.h"

class LCompositionBackgroundPage : public LDialogPage {
public:
    explicit LCompositionBackgroundPage(MVCompositionSettings& settings)
        : settings_(settings), fill_(settings.background), image_(settings.backgroundImage) {}

    void Build() override;
    void OnPageEntered() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    void AddPatternTo(LGUILayoutTable& table);
    void ChoosePattern();
    void LoadTemplate();
    void ShowImage();

    MVCompositionSettings& settings_;
    MVFillEditor fill_;
    std::shared_ptr<const MVEmbeddedImage> image_;  // of the pattern; may be null
    MVImagePreview preview_;
    bool isMissing_ = false;  // the chosen template can't be had
    int shownTemplate_ = -1;  // at the beginning
};
