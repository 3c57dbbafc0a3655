// The page for the background in the composition's properties.
#pragma once

#include "dialogs/property_sheet.h"
#include "editor_dialogs/composition/composition_dialog.h"
#include "editor_dialogs/fill/fill_editor.h"

class LCompositionBackgroundPage : public LDialogPage {
public:
    explicit LCompositionBackgroundPage(MVCompositionSettings& settings)
        : LDialogPage(false, true), settings_(settings), fill_(settings.background), image_(settings.backgroundImage) {}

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
    std::shared_ptr<const MVEmbeddedImage> image_;  // the image of the pattern; may be null
    MVImagePreview preview_;
    bool isMissing_ = false;  // true if the chosen template can't be loaded
    int shownTemplate_ = -1;  // the template that was selected when the page opened
};
