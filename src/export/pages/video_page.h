// The panel for the video's encoding: a template, or format, size and frame rate. It is part of several pages. The
// settings change only with ValidateAndStore.
//
//   LVideoFileExportPage video(settings, source, kComputerPresets);
//   video.CreateAndFit(*this);
//   video.SelectTemplate(settings.computer.preset);
//   video.SetFreeSpace("/home", 12'000);
//   ...
//   return video.ValidateAndStore(settings.computer.preset);  // in the page's OnOK
#pragma once

#include <optional>
#include <string>

#include "export/pages/video_page_formats.h"
#include "export/settings/export_settings.h"
#include "gui/paint/paint_control.h"
#include "gui/windows/embedded_window.h"

struct MVExportSource;

// Tells the surrounding page about a new file extension.
struct LVideoFormatChosen {
    std::string extension;  // ".mp4"
};

// A small preview of a video fitted into another aspect ratio.
class LWidescreenPreview : public LPaintControl {
public:
    void SetMode(int resizeType);

protected:
    void Paint(LPaintContext& context) override;

private:
    int mode_ = 0;
};

class LVideoFileExportPage : public LEmbeddedWindow {
public:
    // The settings and the source outlive it. The list of presets also decides on the sizes that are offered.
    LVideoFileExportPage(MVExportSettings& settings, const MVExportSource& source, std::string presetList);

    void SelectTemplate(const std::string& presetId);
    bool ValidateAndStore(std::string& presetId);  // false: the user has been told why
    void SetFreeSpace(const std::string& volume, int64_t megabytes);
    std::string GetFreeSpaceText() const;  // "12.0Гб свободно на /home"
    std::string GetFormatText() const;     // ".mp4"

    // For aligning the labels of the surrounding page.
    double GetLabelColumnWidth() const { return labelWidth_; }
    void SetLabelColumnWidth(double width);

    void Build() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;

private:
    void BuildLayout();
    void ShowSettings();
    void ShowSizesAndRates();

    bool IsCustom() const;   // no standard template is selected
    void SettingsChanged();  // the user has changed a setting
    void LoadTemplate();
    void ChooseSize();
    void ChooseRate();
    void EditEncoder();

    MVExportSettings& export_;
    const MVExportSource& source_;
    const std::string presetList_;
    const bool isPortable_;

    LOutputSettings settings_;  // what the page shows
    bool isCustomUnsaved_ = false;
    std::vector<LVideoFileFormat> formats_;
    std::vector<LSizeItem> sizes_;
    std::vector<LFrameRateItem> rates_;

    LWidescreenPreview preview_;
    double labelWidth_ = 0;
    double megabytes_ = 0;
    std::optional<int64_t> freeMegabytes_;
    std::string volume_;
};
