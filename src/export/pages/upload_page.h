// The page of the export wizard for uploads. It shows the panel of the chosen service.
#pragma once

#include <map>
#include <memory>

#include "export/pages/upload_panel.h"

class LUploadExportPage : public LExportWizardPage {
public:
    explicit LUploadExportPage(const MVExportContext& context) : LExportWizardPage(context, MVExportStep::Upload) {}

    void OnPageEntered() override;
    void TearDown() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    LUploadPanel* FindPanel() const;  // the panel of the chosen service; null if it isn't created yet

    std::map<MVDestination, std::unique_ptr<LUploadPanel>> panels_;
};
