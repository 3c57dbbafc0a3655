// The page of the export wizard for numbered images: their folder, format and size.
#pragma once

#include "export/pages/export_page.h"

class LImageSequenceExportPage : public LExportPage {
public:
    explicit LImageSequenceExportPage(const MVExportContext& context) : LExportPage(context, MVExportStep::Pictures) {}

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
    bool PrepareFolder(const std::string& folder, bool& exists);  // false: the user wants another one

    int sizeIndex_ = 0;  // the selected one, to go back to after "Другое" was cancelled
};
