// The page of the export wizard for numbered images: their folder, format and size.
#pragma once

#include "export/pages/export_page.h"

class LImageSequenceExportPage : public LExportWizardPage {
public:
    explicit LImageSequenceExportPage(const MVExportContext& context)
        : LExportWizardPage(context, MVExportStep::Pictures) {}

    void Build() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    void BuildLayout();
    void SelectSize(LSize size);
    void AddCustomSize(LSize size);
    void AskForSize();
    void ChooseFolder();
    bool PrepareFolder(const std::string& folder, bool& exists);  // false if the user wants another folder

    int sizeIndex_ = 0;  // the selected size; it is selected again if the user cancels "Другое"
};
