/*
 * Lets the user choose the name, folder and format of a video file. The embedded video page
 * decides the format and reports it in a message, which leads to SetExtension; there the name is
 * adapted so that it doesn't meet an existing file. Each change of name, folder or extension ends
 * in a look at the disk, which shows a notice and a check box for overwriting. Consent to
 * overwriting belongs to one path, kept in replaced_. OnOK repeats the checks, since the disk may
 * have changed, and then stores the preset and the path.
 */
#include "export/pages/file_page.h"

#include <algorithm>

#include "corelib/files/folder_tree.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/help.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "export/settings/free_names.h"
#include "gui/paint/picture_ids.h"
#include "platform/look.h"

namespace {

enum Control {
    kNameLabel = 11100,
    kName,
    kFolderLabel,
    kFolder,
    kFolderButton = 11106,
    kNotice = 11108,
    kOverwrite,
    kRemember,
};

constexpr char kHeadline[] = "Morvane", kBadName[] = "Неверное имя файла";
constexpr LGuiColor kRed{255, 0, 0};
constexpr double kRowHeight = platform::look::kHeight;

}  // namespace

// The destination must be one that FindDestination knows, because its list of presets is read
// right here.
LFileExportPage::LFileExportPage(const MVExportContext& context, MVDestination destination,
                                 MVExportSettings::File& file)
    : LExportWizardPage(context, MVExportStep::File),
      destination_(destination),
      file_(file),
      video_(context.settings, context.source, FindDestination(destination)->presetList) {}

// Building

void LFileExportPage::Build() {
    CreateStaticText(kNameLabel, "Имя файла:");
    CreateEdit(kName);
    CreateStaticText(kFolderLabel, "Сохранить в:");
    CreateHyperLink(kFolder, "");
    CreateButton(kFolderButton, "", {.image = LPicture::SmallOpenProject, .flat = true});
    CreateHyperLink(kRemember, "Запомнить");
    CreateStaticText(kNotice, "", {.cut = LStaticTextFormat::CutMiddle});
    SetStaticTextColor(kNotice, kRed);
    CreateCheckBox(kOverwrite, "Перезаписать файл");
    for (const int id : {kFolder, kFolderButton}) SetToolTip(id, "Нажмите, чтобы сделать новое сохранение в папку");
    SetToolTip(kRemember, "Нажмите, чтобы сохранить текущую папку по умолчанию");

    video_.CreateAndFit(*this);
    SetControlText(kName, FileTitle(file_.path));
    const std::string folder = GetParentFolder(file_.path);
    // The stored folder may have been deleted or be empty, so the folder for movies takes its
    // place.
    SetFolder(IsFolder(folder) ? folder : GetUserFolder(LUserFolder::Movies));
    // Must come last: the new extension starts the search for a free name, which needs the name in
    // the field and folder_.
    video_.SelectTemplate(file_.preset);  // also sets the extension
}

void LFileExportPage::BuildLayout() {
    const double labelWidth =
        std::max({GetControlTextWidth(kNameLabel), GetControlTextWidth(kFolderLabel), video_.GetLabelColumnWidth()});
    if (labelWidth > video_.GetLabelColumnWidth()) video_.SetLabelColumnWidth(labelWidth);
    const LLayoutSize label{labelWidth, kRowHeight, 0, 0}, field{.height = kRowHeight, .verticalWeight = 0},
        button{kRowHeight, kRowHeight, 0, 0};

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    // Returns the row so that the caller can add the space at its right edge.
    const auto addRow = [&](std::initializer_list<LGUILayoutTable::ControlCell> cells) -> LGUILayoutTable& {
        LGUILayoutTable& row = rows.AddTable({.verticalWeight = 0});
        row.AddLayoutItemsWithGaps(cells);
        rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
        return row;
    };
    addRow({{kNameLabel, label}, {kName, field}}).AddSpacer({kButtonGap + kRowHeight, 0, 0, 0});
    addRow({{kFolderLabel, label},
            {kFolderButton, button},
            {kFolder, field},
            {kRemember, {GetControlTextWidth(kRemember), kRowHeight, 0, 0}}})
        .AddSpacer({kButtonGap + kRowHeight, 0, 0, 0});
    LGUILayoutTable& notice = rows.AddTable({.verticalWeight = 0});
    // The notice has no label, so this space puts it below the fields.
    notice.AddSpacer({labelWidth + kButtonGap, 0, 0, 0});
    notice.AddLayoutItemsWithGaps({{kNotice, field}, {kOverwrite, {GetButtonWidth(kOverwrite), kRowHeight, 0, 0}}});
    notice.AddSpacer({kButtonGap + kRowHeight, 0, 0, 0});
    rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
    rows.Add(std::make_unique<LEmbeddedWindowItem>(video_));
    SetLayout(std::move(table));
}

// Name and folder

void LFileExportPage::SetFolder(const std::string& folder) {
    // The new folder must be set before the rest. Afterwards the link for remembering is shown
    // only if this isn't the default folder yet.
    folder_ = folder;
    SetStaticText(kFolder, folder);
    video_.SetFreeSpace(GetVolumeRoot(folder), GetFreeMegabytes(folder));
    BuildLayout();
    ShowControl(kRemember, folder != GetDefaultExportFolder());
    Relayout();
}

// If a file with the new extension exists, the name is changed.
void LFileExportPage::SetExtension(const std::string& extension) {
    // Selecting another template with the same extension must not change the name.
    if (extension.empty() || extension == extension_) return;
    std::string name = GetEditText(kName);
    // Say "Film" was wanted, but Film.mp4 exists, so the field shows a substitute. On a change to
    // ".avi" the search starts from "Film" again and keeps it if Film.avi is free. A name that the
    // user has edited differs from freeName_ and becomes the wanted one.
    if (name == freeName_) name = wantedName_;  // it may be free with this extension
    // Removes the old extension if the user has typed it. Otherwise "Film.mp4" would become
    // "Film.mp4.avi".
    if (!extension_.empty() && EqualNoCase(PathExtension(name), extension_)) name = FileTitle(name);
    extension_ = extension;
    // An invalid name stays in the field for the user to correct. The extension has changed
    // nevertheless.
    if (CheckFileNameMessage(name).empty()) {
        wantedName_ = name;
        freeName_ = FileTitle(MakeUniqueFileName(JoinPath(folder_, name), extension_));
        SetControlText(kName, freeName_);
    }
    ShowWhatIsThere();
}

std::string LFileExportPage::GetName() const {
    const std::string name(TrimWhitespace(GetEditText(kName)));
    // Adds the extension unless the user has typed it, in whatever case: "Film.MP4" stays, while
    // "Film.v2" becomes "Film.v2.mp4".
    return EqualNoCase(PathExtension(name), extension_) ? name : name + extension_;
}

void LFileExportPage::ShowWhatIsThere() {
    const std::string name = GetName(), path = GetPath();
    // The disk is asked only about valid names, and the lock is tested only for files that exist.
    const bool exists = CheckFileNameMessage(name).empty() && FileExists(path), isLocked = exists && IsFileLocked(path);
    SetStaticText(kNotice, FormatString(isLocked ? "Файл используется, его невозможно экспортировать: %s"
                                                 : "Файл уже существует: %s",
                                        name));
    ShowControl(kNotice, exists);
    ShowControl(kOverwrite, exists && !isLocked);
    // The tick holds for the path it was given for. Typing another name clears it, and coming back
    // to the first name restores it.
    SetCheck(kOverwrite, exists && path == replaced_);
    if (!exists) return;
    // A locked file can't be overwritten, so the check box is left out of the row as well as
    // hidden. It must return to the layout for the next file that isn't locked.
    GetLayout()->FindItem(kOverwrite)->visible = !isLocked;  // the notice needs its space
    Relayout();
}

// Commands and checks

void LFileExportPage::ShowHelp() { OpenHelpTopic("finalise_saving"); }

bool LFileExportPage::OnMessage(const LWindowMessage& message) {
    return message.Handle([&](const LVideoFormatChosen& chosen) { SetExtension(chosen.extension); });
}

void LFileExportPage::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kName: return ShowWhatIsThere();
        // Stores the path and not just a flag, so that the consent can't pass to another file.
        case kOverwrite: replaced_ = IsChecked(kOverwrite) ? GetPath() : ""; return;
        case kFolder:
        case kFolderButton: return ChoosePath();
        case kRemember: context_.settings.RememberDefaultFolder(folder_); return ShowControl(kRemember, false);
        default: return LExportWizardPage::OnCommand(id, notifyCode);
    }
}

bool LFileExportPage::CheckName() {
    // GetName would turn an empty field into the bare extension, so the empty text is passed on
    // instead.
    const std::string problem = CheckFileNameMessage(TrimWhitespace(GetEditText(kName)).empty() ? "" : GetName());
    if (!problem.empty()) ShowBubbleTip(kName, problem, kBadName);
    return problem.empty();
}

void LFileExportPage::ChoosePath() {
    if (!CheckName()) return;
    std::string path = GetPath();
    const LWindowId self = Id();
    const auto hasFormat = [this](const std::string& extension) { return video_.HasFormat(extension); };
    // The extension goes to the panel without its dot, so extension_ must not be empty. The user
    // can also pick the extension of another format, if the video page has it.
    if (!ShowSavePanelInFolderOf(this, path, "Выбрать путь файла", extension_.substr(1), hasFormat) ||
        !FindWindow(self))
        return;
    const std::string extension = PathExtension(path);
    // Comes before the name is set, because a new format can lead to SetExtension, which may write
    // another name into the field.
    if (!EqualNoCase(extension, extension_)) video_.SelectFormat(extension);
    // An unknown extension is kept as part of the name, and GetName then adds the real one.
    SetControlText(kName, hasFormat(extension) ? FileTitle(path) : GetFileName(path));
    replaced_ = path;  // the file panel has already asked
    SetFolder(GetParentFolder(path));
    // Needs the new folder, name and replaced_, so it comes last. The check box then appears
    // ticked if the chosen file exists.
    ShowWhatIsThere();
}

// False if the video can't be written to this path; the user has been told.
bool LFileExportPage::CheckPath(const std::string& path) {
    // A failure shows up in the next check, which also covers folders that exist but are
    // read-only.
    if (!IsFolder(folder_)) CreateFolderTree(folder_);
    if (!IsFolderWritable(folder_)) {
        ShowError(this, "Указанная папка не может быть записана в:\n" + folder_);
        return false;
    }
    if (!FileExists(path)) return true;
    // A folder of the same name can't be replaced by a file either, so it gets the same warning.
    if (IsFolder(path) || IsFileLocked(path)) {
        LMessageBox warning{.message = kHeadline,
                            .detail =
                                "Файл с таким именем уже существует и используется другой программой. "
                                "Пожалуйста, выберите другое имя файла.",
                            .style = LMessageBox::Warning};
        warning.DoModal(this);
        return false;
    }
    // With the box ticked the user has agreed already and isn't asked twice.
    return IsChecked(kOverwrite) ||
           ConfirmBox(this, "В выбранной вами папке уже есть файл. Хотите перезаписать?", kHeadline, "Перезаписать");
}

bool LFileExportPage::OnOK() {
    // The checks can open dialogs, and the page may be closed behind them. Its window is therefore
    // looked up after them and before video_ is used.
    const LWindowId self = Id();
    const std::string path = GetPath();
    if (!CheckName() || !CheckPath(path) || !FindWindow(self)) return false;
    // The path is stored only after the video page has accepted its settings, so a rejected page
    // leaves the old path in place.
    if (!video_.ValidateAndStore(file_.preset)) return false;
    file_.path = path;
    return true;
}
