// The panel for exporting to a cloud storage: the encoding of the video, and its name in the storage.
#pragma once

#include <memory>

#include "export/cloud/cloud_services.h"
#include "export/pages/upload_panel.h"
#include "export/pages/video_page.h"

class LCloudUploadPanel : public LUploadPanel {
public:
    explicit LCloudUploadPanel(const MVExportContext& context);

    void Build() override;
    void TearDown() override { video_.DestroyWindow(); }
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override;

    void Entered() override { RefreshAuthorization(); }
    bool ValidateAndStore() override;

private:
    void RefreshAuthorization();
    void SignIn();
    bool IsNameFree(const std::string& name);
    void ShowFailure(LResult result);

    const MVCloudService& service_;
    MVExportSettings::Cloud& upload_;
    const std::unique_ptr<LCloudStorage> cloud_;
    LVideoFileExportPage video_;
    bool authorized_ = false;
};
