// The clipart library: the user browses it and chooses an image. Downloaded images are kept.
#pragma once

#include <string>

#include "gui/windows/window_dialog.h"
#include "panels/library/asset_browser.h"
#include "panels/library/download_preview.h"

class LClipartDialog : public LWindowDialog {
public:
    LClipartDialog();
    ~LClipartDialog() override { DestroyWindow(); }

    bool Run(LWindow* owner);  // false if the user has chosen no image
    std::string picture;       // the path of the chosen image

    void Build() override;
    void OnReady() override;
    void TearDown() override { browser_.SaveSelection(); }
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override;
    void Layout(platform::Rect area) override;

private:
    void ShowPreview();
    void DownloadSelected();

    const LAssetLibrary library_ = GetClipartLibrary();
    LAssetBrowser browser_;
    LDownloadProgressControl preview_;
};
