// The page of the export wizard that asks for the video's name and folder, with the video page below.
#pragma once

#include "export/pages/export_page.h"
#include "export/pages/video_page.h"

class LFileExportPage : public LExportWizardPage {
public:
    LFileExportPage(const MVExportContext& context, MVDestination destination, MVExportSettings::File& file);

    bool IsPageEnabled() override { return context_.settings.destination == destination_; }
    void Build() override;
    void TearDown() override { video_.DestroyWindow(); }
    void OnCommand(int id, int notifyCode) override;
    bool OnMessage(const LWindowMessage& message) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    void BuildLayout();
    void SetFolder(const std::string& folder);
    void SetExtension(const std::string& extension);
    void ChoosePath();
    std::string GetName() const;  // with the extension
    std::string GetPath() const { return folder_ + "/" + GetName(); }
    bool CheckName();
    bool CheckPath(const std::string& path);
    void ShowWhatIsThere();

    const MVDestination destination_;
    MVExportSettings::File& file_;
    LVideoFileExportPage video_;
    std::string folder_, extension_;
    std::string wantedName_, freeName_;  // freeName_ was proposed since wantedName_ is taken
    std::string replaced_;               // the file that the user agrees to replace
};
