// The page of the export wizard for discs: what the disc is called, which drive writes it, or where its image goes. The
// film of a data disc is set up on the video page below.
#pragma once

#include "disc/burner/drive_list.h"
#include "export/pages/export_page.h"
#include "export/pages/video_page.h"

class LDiscExportPage : public LExportPage {
public:
    explicit LDiscExportPage(const MVExportContext& context);

    void Build() override;
    void TearDown() override { video_.DestroyWindow(); }
    void OnPageEntered() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    void BuildLayout();
    void DetectRecorders();
    void ShowDrives();
    int GetDrive() const;  // kNoDrive: an image is made
    void SetFolder(const std::string& folder);
    void ChooseImagePath();
    std::string GetName() const;
    bool CheckName();

    LVideoFileExportPage video_;
    std::vector<LDiscDriveRecord> drives_;
    bool hasDetected_ = false;
    std::string folder_;
};
