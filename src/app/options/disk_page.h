// The page with options for the disk: the folder and the size of the media cache, and the folder for converted videos.
#pragma once

#include <functional>

#include "dialogs/property_sheet.h"

class LOptionsDiskPage : public LDialogPage {
public:
    std::function<int()> clearCache;  // deletes unused files from the media cache, and returns their number

    void Build() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    bool IsValid() override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    void ChooseFolder(int field, const char* title);
};
