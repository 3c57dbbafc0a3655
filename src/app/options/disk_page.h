// The options that have to do with the disk: where media files are kept ready for use, how many of them stay, and where
// converted videos go.
#pragma once

#include <functional>

#include "dialogs/property_sheet.h"

class LOptionsDiskPage : public LDialogPage {
public:
    std::function<int()> clearCache;  // deletes the files that nobody uses, and counts them

    void Build() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    bool OnOK() override;
    void ShowHelp() override;

private:
    void ChooseFolder(int field, const char* title);
};
