// The page of the export wizard for discs: the disc's name, and the drive or the image file. The video's encoding is
// set below: on the video page for data discs, on a separate panel for video discs.
#pragma once

#include <array>

#include "disc/burner/drive_list.h"
#include "export/pages/disc_panels.h"
#include "export/pages/video_page.h"

class LDiscExportPage : public LExportWizardPage {
public:
    explicit LDiscExportPage(const MVExportContext& context);

    void Build() override;
    void TearDown() override;
    void OnPageEntered() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    std::array<LExportPanel*, 3> ListPanels() { return {&video_, &dvd_, &bluray_}; }
    LExportPanel& GetPanel();  // the panel for the chosen kind of disc
    void BuildLayout();
    double GetMegabytes() const;  // for video discs only
    void ShowVideoSize();
    void DetectRecorders();
    void ShowDrives();
    int GetDrive() const;  // kNoDrive if an image file is written
    void SetFolder(const std::string& folder);
    void ChooseImagePath();
    void ProposeName(const std::string& name);
    std::string GetName() const;
    bool CheckName();
    bool StoreVideo();

    LVideoFileExportPage video_;
    LDvdDiscSettingsPanel dvd_;
    LBlurayDiscSettingsPanel bluray_;
    std::vector<LDiscDriveRecord> drives_;
    bool hasDetected_ = false;
    std::string folder_;
};
