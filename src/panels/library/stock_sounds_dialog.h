// The stock sound library: the user listens to sounds, and can choose several before closing it.
#pragma once

#include <string>
#include <vector>

#include "audio/device/player.h"
#include "controls/painted/level_meter.h"
#include "dialogs/back_button_page.h"
#include "gui/windows/window_dialog.h"
#include "panels/library/asset_browser.h"

class LStockSoundsPage : public LBackButtonPage, private LSoundPlayerNotify {
public:
    LStockSoundsPage();
    ~LStockSoundsPage() override { DestroyWindow(); }

    std::vector<std::string> sounds;  // the paths of the chosen sounds

    bool Open() { return browser_.Open(); }
    void PlayPreview();
    void StopPreview();

    void Build() override;
    void TearDown() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;

private:
    void DownloadSelected();
    void ShowMenu();

    void OnPlayStarted() override;
    void OnPlayStopped() override;
    void OnPlayPosition(int64_t milliseconds) override;
    void OnPlayLevels(const LDBMultiChannel& levels) override;

    const LAssetLibrary library_;
    LAssetBrowser browser_;
    LLevelMeterControl levels_;
    LSoundPlayer player_{this};
};

class LStockSoundsDialog : public LWindowDialog {
public:
    ~LStockSoundsDialog() override { DestroyWindow(); }

    std::vector<std::string> Run(LWindow* owner);  // returns the paths of the chosen sounds

    void Build() override;
    void OnReady() override;
    void OnSize(platform::Size content) override;
    bool OnKeyDown(LKey key) override;
    void ShowHelp() override;

private:
    LStockSoundsPage page_;
};
