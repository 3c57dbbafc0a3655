// The page of the export wizard for all services that take videos: it shows the panel of the one that is chosen.
#pragma once

#include <map>
#include <memory>

#include "export/pages/upload_panel.h"

class LUploadExportPage : public LExportPage {
public:
    explicit LUploadExportPage(const MVExportContext& context) : LExportPage(context, MVExportStep::Upload) {}

    void OnPageEntered() override;
    void TearDown() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    LUploadPanel* FindPanel() const;  // of the chosen service; null: not created yet

    std::map<MVDestination, std::unique_ptr<LUploadPanel>> panels_;
};
