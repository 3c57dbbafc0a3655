// The panels of the disc page for encoding the video of a video disc.
#pragma once

#include <functional>

#include "export/pages/export_page.h"
#include "platform/look.h"

inline constexpr double kDiscRowHeight = platform::look::kHeight;  // the same as on the disc page

class LDvdDiscSettingsPanel : public LExportPanel {
public:
    static constexpr int kRows = 3;

    explicit LDvdDiscSettingsPanel(const MVExportSettings::DiscVideo& video) : video_(video) {}

    MVExportSettings::DiscVideo GetVideo() const;
    double GetLabelColumnWidth() const;
    void BuildLayout(double labelWidth);

    void Build() override;
    void OnCommand(int id, int notifyCode) override;

    std::function<void()> changed;  // called after the user has changed the bit rates

private:
    MVExportSettings::DiscVideo video_;
};

class LBlurayDiscSettingsPanel : public LExportPanel {
public:
    static constexpr int kRows = 1;

    LBlurayDiscSettingsPanel();

    const LOutputSettings& GetOutput() const { return output_; }
    void BuildLayout(double labelWidth);

    void Build() override;
    void OnCommand(int id, int notifyCode) override;

    std::function<void()> changed;  // called after the user has changed the bit rates

private:
    LOutputSettings output_;
};

// Edits the bit rates of a DVD. False if the user has cancelled; `video` is unchanged then.
bool EditDvdBitrates(LWindow* owner, MVExportSettings::DiscVideo& video);
