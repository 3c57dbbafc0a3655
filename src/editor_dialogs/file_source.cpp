/*
 * Describes a media source in one line of text, and runs a modal dialog that shows this text and
 * lets the user pick another file. The dialog takes all its texts from the source in its
 * constructor and works with strings from then on. Its state is the path, which starts as the
 * source's own and is replaced by each file the user picks. ShowPath compares the two and shows
 * either the details or a note. The chosen path is returned only after OK and only if it differs,
 * so that loading the file is left to the caller.
 */
#include "editor_dialogs/file_source.h"

#include "corelib/files/path.h"
#include "corelib/os/help.h"
#include "corelib/settings/usage.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/message_box.h"
#include "editor_dialogs/inline_value_edit.h"
#include "editor_dialogs/media_file_types.h"
#include "gui/windows/dialog.h"
#include "platform/look.h"

namespace {

enum Control { kPathLabel = 100, kPath, kChange, kFormatLabel, kFormat, kDurationLabel, kDuration, kNote };

constexpr double kWidth = 600, kRowHeight = platform::look::kHeight;

std::string DescribeSound(const MVAudioSource& sound) {
    return FormatString("%d Гц, %d каналов", sound.sampleRate, sound.channels);
}

// The test for packed RGB comes first and covers several pixel types under one name, so the bit
// depth doesn't appear in the text.
const char* NameOfPixels(LPixelType type) {
    if (IsPackedRgb(type)) return "RGB";
    return type == PixelYUYV422 ? "YUV" : type == PixelYUV420P ? "IYUV" : "Unsupported";
}

std::string DescribeVideo(const MVVideoSource& video) {
    const LMediaVideoFormat& format = video.format;
    const LAspectRatio aspect = LAspectRatio::FromImageFormat(format);
    std::string text = FormatString("%d x %d", format.GetWidth(), format.GetHeight());
    // A ratio with a side of zero or less is left out together with its brackets. With 16:9, a
    // film of 1280 x 720 gives "1280 x 720 [16:9]".
    if (aspect.width > 0 && aspect.height > 0) text += FormatString(" [%i:%i]", aspect.width, aspect.height);
    text += FormatString(", %.2lf fps, %s", format.frameRate, NameOfPixels(format.GetType()));
    // A video without sound has a null pointer here, and its text then ends after the pixel
    // format.
    return video.sound ? text + "; " + DescribeSound(*video.sound) : text;
}

class LFileSourceDialog : public LDialog {
public:
    explicit LFileSourceDialog(const MVMediaSource& source)
        : path(source.path),
          own_(source.path),
          format_(DescribeMediaFormat(source)),
          duration_(source.Type() == MVNodeType::ImageItem ? "" : FormatMillisecondsText(source.duration)) {}

    std::string path;
    // An exact comparison: a path that differs only in letter case counts as another file. If the
    // user goes back to the original file, this is false again and the details reappear.
    bool IsOther() const { return path != own_; }

protected:
    void Build() override;
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override { OpenHelpTopic("filesource"); }

private:
    void ShowPath();
    void ChooseFile();

    const std::string own_, format_, duration_;  // for images the duration is ""
    // Not owned. They point into the table that Build passes to SetLayout, and are set before the
    // first ShowPath, which uses them without a null check.
    LGUILayoutItem *formatRow_ = nullptr, *durationRow_ = nullptr, *noteRow_ = nullptr;  // rows of the layout
};

void LFileSourceDialog::Build() {
    CreateStaticText(kPathLabel, "Путь файла:");
    CreateStaticText(kPath, "", {.cut = LStaticTextFormat::CutMiddle});
    CreateButton(kChange, "Изменить...");
    CreateStaticText(kFormatLabel, "Формат:");
    CreateStaticText(kFormat, format_, {.cut = LStaticTextFormat::CutEnd});
    CreateStaticText(kDurationLabel, "Длительность:");
    CreateStaticText(kDuration, duration_);
    CreateStaticText(kNote, "Файл был изменен. Нажмите OK, чтобы загрузить новый файл и применить изменения.");
    CreateOkCancelButtons();

    // The rows are separate tables, so they don't share columns. Giving each label the width of
    // the longest caption makes the texts start at the same place.
    const LLayoutSize label{GetControlTextWidth(kDurationLabel), kRowHeight, 0, 0};
    const LLayoutSize text{.height = kRowHeight, .verticalWeight = 0};
    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    rows.AddTable({.verticalWeight = 0})
        .AddLayoutItemsWithGaps(
            {{kPathLabel, label}, {kPath, text}, {kChange, {GetButtonWidth(kChange), kRowHeight, 0, 0}}});
    // Returns the table of the row, so that ShowPath can hide a label and its text together.
    const auto addRow = [&](int labelId, int textId) {
        LGUILayoutTable& row = rows.AddTable({.verticalWeight = 0});
        row.AddLayoutItemsWithGaps({{labelId, label}, {textId, text}});
        return &row;
    };
    formatRow_ = addRow(kFormatLabel, kFormat);
    durationRow_ = addRow(kDurationLabel, kDuration);
    noteRow_ = &rows.AddControl(kNote, text);
    rows.AddSpacer({});
    table->AddDialogButtons({.help = true});
    // Must follow the assignment of the three rows. It comes before SetLayout, so that the rows
    // which start hidden are already marked when the layout is installed.
    ShowPath();
    SetLayout(std::move(table));
    CenterOnParent();
}

// Information about the new file is available only after it is loaded.
void LFileSourceDialog::ShowPath() {
    SetStaticText(kPath, path);
    SetToolTip(kPath, path);
    // An image with its own path shows only the format, because its duration is empty. A video
    // shows format and duration. After another file is chosen, both give way to the note.
    const std::pair<LGUILayoutItem*, bool> rows[] = {
        {formatRow_, !IsOther()}, {durationRow_, !IsOther() && !duration_.empty()}, {noteRow_, IsOther()}};
    for (const auto& [row, isVisible] : rows) {
        row->visible = isVisible;
        row->Show(isVisible);
    }
    // In Build there is no layout yet, and setting the flags is enough. Later calls have to
    // measure again, because the set of visible rows has changed.
    if (!GetLayout()) return;
    GetLayout()->Measure(kFullLayout);
    Relayout();
}

void LFileSourceDialog::OnCommand(int id, int notifyCode) {
    if (id != kChange) return LDialog::OnCommand(id, notifyCode);
    ChooseFile();
}

void LFileSourceDialog::ChooseFile() {
    // The id is kept in a local variable because this dialog can be closed while the file panel is
    // open. After the panel returns, members may be used only if FindWindow still finds the id, so
    // that check comes before anything else.
    const LWindowId self = Id();
    LFilePanel panel{.title = "Выберите файл", .folder = GetParentFolder(path), .types = GetMediaFileTypes()};
    std::string chosen;
    if (!ShowOpenFileDialog(this, panel, chosen) || !FindWindow(self)) return;
    // The old path stays in place if the chosen file doesn't exist, and the dialog remains open.
    if (!FileExists(chosen)) return ShowMessage(this, "Файл не существует");
    if (EqualNoCase(PathExtension(chosen), ".jp2")) IncrementUsageCounter("jpchangefile");
    path = chosen;
    ShowPath();
}

}  // namespace

// The casts rely on Type() matching the real class of the object. Every type other than audio and
// video is described by its image format, for example "800 x 600, 24 bpp".
std::string DescribeMediaFormat(const MVMediaSource& source) {
    switch (source.Type()) {
        case MVNodeType::AudioItem: return DescribeSound(static_cast<const MVAudioSource&>(source));
        case MVNodeType::VideoItem: return DescribeVideo(static_cast<const MVVideoSource&>(source));
        default: {
            const LImageFormat& image = source.format;
            return FormatString("%d x %d, %d bpp", image.GetWidth(), image.GetHeight(), BitsPerPixel(image.GetType()));
        }
    }
}

std::optional<std::string> RunFileSourceDialog(LWindow* owner, const std::string& objectName,
                                               const MVMediaSource& source) {
    LFileSourceDialog dialog(source);
    const std::string title = FormatString("Источник файла: %s", objectName);
    const bool accepted = dialog.RunModal(owner, {.width = kWidth, .title = title});
    // Cancelling and pressing OK with the same path both return nothing, so the caller can't tell
    // them apart.
    return accepted && dialog.IsOther() ? std::optional(dialog.path) : std::nullopt;
}
