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

#include "export/pages/export_page.h"
#include "export/pages/video_page_formats.h"
#include "export/settings/export_settings.h"
#include "gui/paint/paint_control.h"

// Tells the surrounding page about a new file extension.
struct LVideoFormatChosen {
    std::string extension;  // for example ".mp4"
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

class LVideoFileExportPage : public LExportPanel {
public:
    // `settings` and `source` must outlive the panel. `presetList` also determines which sizes are offered.
    LVideoFileExportPage(MVExportSettings& settings, const MVExportSource& source, std::string presetList);

    bool SetPresetList(const std::string& list);  // if it returns true, the list is another one: select a template
    void SelectTemplate(const std::string& presetId);
    bool ValidateAndStore(std::string& presetId);  // false if something is wrong; the user has been told
    void SetFreeSpace(const std::string& volume, int64_t megabytes);
    std::string GetFreeSpaceText() const;  // for example "12.0Гб свободно на /home"
    // If there is little space for a video of that size, asks the user whether to make it all the same.
    bool ConfirmSpace(LWindow* owner, double megabytes) const;
    std::string GetFormatText() const;  // for example ".mp4"
    bool HasFormat(const std::string& extension) const;
    void SelectFormat(const std::string& extension);

    // These align the labels with those of the surrounding page.
    double GetLabelColumnWidth() const { return labelWidth_; }
    void SetLabelColumnWidth(double width);

    void Build() override;
    void UpdateControls() override;
    void OnCommand(int id, int notifyCode) override;

private:
    void BuildLayout();
    void ShowSettings();
    void ShowSizesAndRates();

    bool IsCustom() const;   // true if no standard template is selected
    void SettingsChanged();  // call it after the user has changed a setting
    void LoadTemplate();
    void ChooseSize();
    void ChooseRate();
    void EditEncoder();

    MVExportSettings& export_;
    const MVExportSource& source_;
    std::string presetList_;
    const bool isPortable_;

    LOutputSettings settings_;  // the settings on show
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
