/*
 * Lets the user choose how the video of a DVD or Blu-ray video disc is encoded. Both panels keep
 * their own copy of the settings, which the disc page reads back with GetVideo or GetOutput, so
 * nothing reaches the export until that page stores it. The bit rates are edited in dialogs, and a
 * confirmed dialog calls `changed`, which must be set by then. The DVD panel's radio buttons are
 * read only when GetVideo is called.
 */
#include "export/pages/disc_panels.h"

#include <algorithm>

#include "corelib/os/help.h"
#include "dialogs/settings_dialog.h"
#include "export/encoders/encoder_settings.h"

namespace {

// Both panels use kCustom. They are separate windows, and each handles the commands of its own
// button.
enum Control {
    kSystemLabel = 11308,
    kNtsc,
    kPal,
    kHelp,
    kShapeLabel,
    kNormal,
    kWide,
    kCustom,
};

constexpr int kSystemArticle = 10231;
constexpr char kCustomText[] = "Специальное...";

// Adds the button for custom settings below the other fields.
void AddCustomButton(LWindowControls& window, LGUILayoutTable& rows, double labelWidth) {
    LGUILayoutTable& row = rows.AddTable({.verticalWeight = 0});
    // An empty label cell, so that the button starts where the fields above it do.
    row.AddSpacer({labelWidth + kButtonGap, kDiscRowHeight, 0, 0});
    row.AddControl(kCustom, {window.GetButtonWidth(kCustom), kDiscRowHeight, 0, 0});
    row.AddSpacer({.verticalWeight = 0});
    // Takes up the remaining height and keeps the rows at the top.
    rows.AddSpacer({});
}

}  // namespace

// DVD

void LDvdDiscSettingsPanel::Build() {
    CreateStaticText(kSystemLabel, "Видео формат:");
    // Each group starts anew, so that choosing NTSC or PAL doesn't clear the choice of the shape.
    BeginRadioGroup();
    CreateRadioButton(kNtsc, "NTSC");
    CreateRadioButton(kPal, "PAL");
    CreateHyperLink(kHelp, "Справка");
    CreateStaticText(kShapeLabel, "Соотношение сторон:");
    BeginRadioGroup();
    CreateRadioButton(kNormal, "Нормальное (4:3)");
    CreateRadioButton(kWide, "Широкоформатное (16:9)");
    CreateButton(kCustom, kCustomText);
    SetToolTip(kCustom, "Нажмите, чтобы изменить настройки битрейта DVD");
    // One button per group must be checked from the start, because GetVideo takes an unchecked
    // kNtsc as PAL and an unchecked kWide as 4:3.
    SetCheck(video_.ntsc ? kNtsc : kPal, true);
    SetCheck(video_.wideScreen ? kWide : kNormal, true);
}

double LDvdDiscSettingsPanel::GetLabelColumnWidth() const {
    return std::max(GetControlTextWidth(kSystemLabel), GetControlTextWidth(kShapeLabel));
}

// The page passes the width of its own label column, which is at least GetLabelColumnWidth(). The
// rows built here must match kRows, from which the page computes the panel's height.
void LDvdDiscSettingsPanel::BuildLayout(double labelWidth) {
    const LLayoutSize label{labelWidth, kDiscRowHeight, 0, 0}, rest{.height = kDiscRowHeight, .verticalWeight = 0};
    // NTSC and 4:3 share a column as wide as the wider of them, so that PAL and 16:9 start at the
    // same place.
    const double firstWidth = std::max(GetButtonWidth(kNtsc), GetButtonWidth(kNormal));
    const LLayoutSize first{firstWidth, kDiscRowHeight, 0, 0};

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    const auto addRow = [&](std::initializer_list<LGUILayoutTable::ControlCell> cells) {
        rows.AddTable({.verticalWeight = 0}).AddLayoutItemsWithGaps(cells);
        rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    };
    addRow(
        {{kSystemLabel, label}, {kNtsc, first}, {kPal, {GetButtonWidth(kPal), kDiscRowHeight, 0, 0}}, {kHelp, rest}});
    addRow({{kShapeLabel, label}, {kNormal, first}, {kWide, rest}});
    AddCustomButton(*this, rows, labelWidth);
    SetLayout(std::move(table));
}

void LDvdDiscSettingsPanel::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kHelp: return OpenKnowledgeBaseArticle(kSystemArticle);
        case kCustom:
            // Only the bit rates affect the estimated size, so the radio buttons need no call of
            // `changed`.
            if (EditDvdBitrates(this, video_)) changed();
            return;
        default: return LEmbeddedWindow::OnCommand(id, notifyCode);
    }
}

// Joins the bit rates in video_ with the current state of the radio buttons, which is not kept in
// video_. The controls must exist by then.
MVExportSettings::DiscVideo LDvdDiscSettingsPanel::GetVideo() const {
    MVExportSettings::DiscVideo video = video_;
    video.ntsc = IsChecked(kNtsc);
    video.wideScreen = IsChecked(kWide);
    return video;
}

bool EditDvdBitrates(LWindow* owner, MVExportSettings::DiscVideo& video) {
    constexpr int kHighest = 9000;
    // The dialog works on this copy, so cancelling leaves `video` untouched.
    MVExportSettings::DiscVideo edited = video;
    // Looks at the copy each time it is asked, so the fields for manual rates can follow the
    // current mode.
    const auto isManual = [&edited] { return !edited.autoBitrate; };
    const std::vector<int> proposals = {9000, 4000, 2520, 1150};
    LSettingsDialog dialog;
    dialog.title = "Настройки DVD битрейта";
    dialog.openHelp = [] { OpenHelpTopic("dvdbitratesettings"); };
    // The first two rows are one choice: both refer to autoBitrate, with 1 for automatic and 0 for
    // manual.
    dialog.rows = {
        {.control = LSettingsRow::Radio,
         .values = {edited.autoBitrate},
         .choices = {{"Вычислить битрейт автоматически для размещения видео на DVD", {1}}}},
        {.control = LSettingsRow::Radio,
         .values = {edited.autoBitrate},
         .choices = {{"Настройка битрейта вручную", {0}}}},
        {.control = LSettingsRow::Group, .caption = "Видео битрейт"},
        {.control = LSettingsRow::Combo,
         .caption = "Средний битрейт (кбит в секунду):",
         .number = &edited.averageBitrate,
         .proposals = proposals,
         .isEnabled = isManual},
        {.control = LSettingsRow::Combo,
         .caption = "Максимальный битрейт (кбит в секунду):",
         .number = &edited.maxBitrate,
         .proposals = proposals,
         .isEnabled = isManual},
        {.control = LSettingsRow::Group},
        {.caption = "Аудио битрейт (кбит в секунду):",
         .values = {edited.audioBitrate},
         .choices = ListNumbers({96, 112, 128, 160, 192, 224, 256, 320, 384})},
    };
    if (!dialog.Run(owner)) return false;
    // The maximum is limited first because it is the upper bound of the average. With 12000 and
    // 9500 entered, both become 9000. A maximum of 0 becomes 1, which keeps the range of the
    // second clamp valid.
    edited.maxBitrate = std::clamp(edited.maxBitrate, 1, kHighest);
    edited.averageBitrate = std::clamp(edited.averageBitrate, 1, edited.maxBitrate);
    video = edited;
    return true;
}

// Blu-ray

// Begins with the default settings, and the frame rate of the last disc.
LBlurayDiscSettingsPanel::LBlurayDiscSettingsPanel() {
    // A temporary object with default settings, used only to apply the Blu-ray preset to output_.
    // The user's export settings play no part here.
    MVExportSettings usual;
    usual.destination = MVDestination::BlurayVideo;
    output_.profile = kOutputProfile;
    // The call needs a format to fill, but only output_ is kept.
    LMediaVideoFormat format;
    usual.ApplyDestinationPreset(output_, format);
}

void LBlurayDiscSettingsPanel::Build() {
    CreateButton(kCustom, kCustomText);
    SetToolTip(kCustom, "Нажмите, чтобы изменить настройки кодирования Blu-ray видео");
}

void LBlurayDiscSettingsPanel::BuildLayout(double labelWidth) {
    auto table = std::make_unique<LGUILayoutTable>(this);
    AddCustomButton(*this, table->AddChildBox(), labelWidth);
    SetLayout(std::move(table));
}

void LBlurayDiscSettingsPanel::OnCommand(int id, int notifyCode) {
    if (id != kCustom) return LEmbeddedWindow::OnCommand(id, notifyCode);
    // The dialog edits output_ directly. The page sees the new values through GetOutput, which
    // returns a reference to it.
    if (ShowEncoderSettingsDialog(this, output_)) changed();
}
