/*
 * Asks for a JPEG quality from 0 to 100 with a track bar, and changes the caller's number only
 * when the user confirms.
 */
#include "dialogs/jpeg_quality.h"

#include <algorithm>

#include "corelib/os/help.h"
#include "gui/windows/dialog.h"

namespace {

enum Id { kLabel = 10002, kLow, kQuality, kHigh };

constexpr double kWidth = 440, kRowHeight = 24;

class LJpegQualityDialog : public LDialog {
public:
    explicit LJpegQualityDialog(int& quality) : quality_(quality) {}

protected:
    void Build() override;
    bool OnOK() override;
    void ShowHelp() override { OpenHelpTopic("imageencodesettings_jpeg"); }

private:
    // The caller's variable, which has to outlive the dialog. OnOK alone writes to it.
    int& quality_;
};

void LJpegQualityDialog::Build() {
    CreateStaticText(kLabel, "Качество:");
    CreateStaticText(kLow, "Низкое");
    CreateTrackBar(kQuality, true);
    // Set before the position, which is counted on this scale.
    SetTrackBarRange(kQuality, 0, 100);
    SetTrackBarPos(kQuality, quality_);
    CreateStaticText(kHigh, "Высокое");
    CreateOkCancelButtons();
    SetButtonText(kCommandOK, "Сохранить");

    // Each label is as wide as its text and one row high. The track bar is given no width here.
    const auto text = [this](int id) { return LLayoutSize{GetControlTextWidth(id), kRowHeight, 0, 0}; };
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddTable();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, kRowGap};
    rows.AddLayoutItemsWithGaps({{kLabel, text(kLabel)},
                                 {kLow, text(kLow)},
                                 {kQuality, {.height = kRowHeight, .verticalWeight = 0}},
                                 {kHigh, text(kHigh)}});
    table->AddDialogButtons({.help = true});
    SetLayout(std::move(table));
    CenterOnParent();
}

bool LJpegQualityDialog::OnOK() {
    // Keeps the result in range whatever the track bar reports: 120 would become 100.
    quality_ = std::clamp(GetTrackBarPos(kQuality), 0, 100);
    return true;
}

}  // namespace

bool EditJpegQuality(LWindow* owner, int& quality) {
    // The temporary dialog lives until RunModal has returned, so OnOK can still write through its
    // reference.
    return LJpegQualityDialog(quality).RunModal(owner, {.width = kWidth, .title = "Настройки сжатия JPEG"});
}
