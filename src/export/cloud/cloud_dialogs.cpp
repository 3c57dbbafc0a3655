/*
 * Shows the folders of a cloud storage as a tree, with the files of the selected folder beside it.
 * A change of folder goes through OnCommand to ListSelectedFolder, which asks the storage in a
 * task, keeps the answer in entries_ and lets ShowFolder adapt the tree and the list to it. The
 * selected files and the question about replacing a file are both worked out from entries_, so it
 * has to belong to the folder that is selected. The open dialog returns entries, while the save
 * dialog builds a path from the listed folder and a cleaned name.
 */
#include "export/cloud/cloud_dialogs.h"

#include <algorithm>

#include "controls/lists/list_view.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "gui/paint/picture_ids.h"

namespace {

enum Control {
    kFiles = 101,
    kFolders,
    kFormat = 201,
    kName,
    kNameLabel,
    kFormatLabel,
    // Commands of the lists.
    kFileChosen = 1001,
    kFileSelected,
    kFolderSelected = 1004,
};

constexpr char kPlacement[] = "Settings", kRoot[] = "/";
constexpr char kSection[] = "Cloud", kFormatKey[] = "FileFormat";
constexpr platform::Size kSize{UnitX(100), UnitY(25)}, kMinimumSize{UnitX(85), UnitY(25)};

// Climbs to the item without a parent, which counts as "/" whatever its text, and joins the names
// on the way back: "Videos" below the root gives "/Videos".
std::string PathOf(const LListItem& item) { return item.parent ? JoinPath(PathOf(*item.parent), item.Text()) : kRoot; }

}  // namespace

// Browsing

bool LCloudBrowseDialog::Run(LWindow* owner) {
    using platform::Window;
    CreateNativeWindow(kSize, Window::Titled | Window::Closable | Window::Resizable);
    SetMinimumSize(kMinimumSize);
    return DoModal(owner, LPlacement::OnOwner);
}

void LCloudBrowseDialog::Build() {
    SetTitle(title_);
    CreateTreeView(kFolders);
    SetTreeViewImages(kFolders, {LPicture::SmallOpenProject});
    SetControlCommandId(kFolders, kFolderSelected, LControlEvent::SelectionChange);
    // SelectsSeveral is asked here, once, so multipleSelection of an open dialog must be set
    // before Run.
    CreateListView(kFiles,
                   {{.title = "Имя файла", .width = 25, .stretches = true},
                    {.title = "Размер", .width = 10, .align = LStaticTextFormat::Right}},
                   {.singleSelection = !SelectsSeveral()});
    SetListViewImages(kFiles, {LPicture::SmallNewProject});
    SetToolTip(kFiles, "Файлы уже в облаке");
    SetControlCommandId(kFiles, kFileChosen, LControlEvent::DoubleClick);
    SetControlCommandId(kFiles, kFileSelected, LControlEvent::SelectionChange);
    CreateOkCancelButtons(false);
    SetButtonText(kCommandOK, "Загрузить");

    auto table = std::make_unique<LGUILayoutTable>(this);
    LGUILayoutTable& rows = table->AddChildBox();
    rows.margins = {kDialogMargin, kButtonRowMargin, kDialogMargin, 0};
    LGUILayoutTable& lists = rows.AddTable();
    lists.AddControl(kFolders, {.horizontalWeight = 60});
    lists.AddSpacer({.width = kButtonGap, .horizontalWeight = 0});
    lists.AddControl(kFiles, {.horizontalWeight = 100});
    // A derived dialog creates its own controls here and adds their rows below the lists, before
    // the layout is put to use.
    BuildFields(rows);
    table->AddDialogButtons({});
    SetLayout(std::move(table));
    // Without a saved width, the dialog keeps the size that Run gave it. The open and the save
    // dialog share one saved placement.
    if (SettingExists(kPlacement, "Width")) RestorePlacement(kPlacement, kSize, kMinimumSize);
}

void LCloudBrowseDialog::OnReady() {
    LListItem* const root = AddTreeItem(kFolders, nullptr, kRoot, 0, 0);
    SelectTreeItem(kFolders, root);
}

void LCloudBrowseDialog::TearDown() { SavePlacement(kPlacement); }

void LCloudBrowseDialog::OnCommand(int id, int notifyCode) {
    switch (id) {
        case kFolderSelected: (void)ListSelectedFolder(); return;
        case kFileSelected: return FileSelected();
        case kFileChosen:
            // A double click beside the files selects nothing and must not close the dialog. The
            // command is queued, so OnOK doesn't run inside the list's notification.
            if (!GetSelectedFiles().empty()) QueueCommand(kCommandOK);
            return;
        default: return LDialog::OnCommand(id, notifyCode);
    }
}

bool LCloudBrowseDialog::ListSelectedFolder() {
    const LListItem* const selected = GetSelectedTreeItem(kFolders);
    if (!selected) return false;
    const std::string folder = PathOf(*selected);
    std::vector<RemoteEntry> entries;
    const LWindowId self = Id();
    const LResult result =
        RunTask(this, {.title = "Получение информации о файле...", .delay = kWaitDelay}, [&](LTaskContext& task) {
            task.SetStatusLine(folder == kRoot ? folder : GetFileName(folder));
            return cloud_.ListFolder(task, folder, entries);
        });
    LListItem* const item = GetSelectedTreeItem(kFolders);
    // Another folder may have been selected during the task. An answer for the earlier one is
    // dropped, or its files would appear under the wrong folder.
    if (!FindWindow(self) || !item || PathOf(*item) != folder) return false;
    isListed_ = result == LResult::Done;
    // A folder that couldn't be listed is shown as empty, also if the task had already added some
    // entries. isListed_ tells it apart from a folder that really is empty.
    if (!isListed_) entries.clear();
    entries_ = std::move(entries);
    folder_ = folder;
    ShowFolder(*item);
    // Comes last, when the members and controls already agree. Results other than Failed, such as
    // a cancelled task, show no message.
    if (result == LResult::Failed && !cloud_.LastError().empty()) ShowError(this, cloud_.LastError());
    return result == LResult::Done;
}

// Changes only what differs, so that subfolders which still exist keep their items. If the tree
// has A and B and the storage now lists B and C, A is deleted, B stays with everything below it,
// and C is added.
void LCloudBrowseDialog::ShowFolder(LListItem& item) {
    const auto find = [&](const LListItem& child) {
        return std::ranges::find_if(
            entries_, [&](const RemoteEntry& entry) { return entry.isFolder && entry.name == child.Text(); });
    };
    // Collected first, because deleting an item while walking through item.items would disturb the
    // loop.
    std::vector<LListItem*> gone;
    for (const auto& child : item.items) {
        if (find(*child) == entries_.end()) gone.push_back(child.get());
    }
    for (LListItem* const child : gone) DeleteTreeItem(kFolders, child);

    DeleteAllListViewRows(kFiles);
    for (const RemoteEntry& entry : entries_) {
        if (!entry.isFolder) {
            // The serial goes with the row and leads back to its entry when the rows have been
            // sorted.
            AddListViewRow(kFiles, {entry.name, FormatString("%d kB", entry.size / 1024)}, entry.serial, 0);
        } else if (std::ranges::none_of(item.items, [&](const auto& child) { return child->Text() == entry.name; })) {
            AddTreeItem(kFolders, &item, entry.name, entry.serial, 0);
        }
    }
    GetListView(kFiles)->SortRows();
    if (!item.items.empty()) ExpandTreeItem(kFolders, &item);
}

std::vector<RemoteEntry> LCloudBrowseDialog::GetSelectedFiles() const {
    std::vector<RemoteEntry> files;
    for (const int row : GetSelectedListRows(kFiles)) {
        // Looks for the serial and not for the row number, since SortRows gives the rows another
        // order than entries_. The results are copies and stay valid when another folder is
        // listed.
        const auto file = std::ranges::find(entries_, GetListViewItemData(kFiles, row), &RemoteEntry::serial);
        if (file != entries_.end()) files.push_back(*file);
    }
    return files;
}

// Also false if the folder couldn't be listed, because entries_ is empty then; ask IsListed first.
bool LCloudBrowseDialog::HasFile(const std::string& name) const {
    return std::ranges::any_of(
        entries_, [&](const RemoteEntry& entry) { return !entry.isFolder && EqualNoCase(entry.name, name); });
}

// Opening

void LCloudOpenDialog::UpdateControls() { EnableControl(kCommandOK, !GetSelectedFiles().empty()); }

bool LCloudOpenDialog::OnKeyDown(LKey key) {
    if (!multipleSelection || key != LKey(LKey::Command | 'A')) return LCloudBrowseDialog::OnKeyDown(key);
    SelectAllListViewRows(kFiles);
    return true;
}

bool LCloudOpenDialog::OnOK() {
    chosen = GetSelectedFiles();
    return !chosen.empty();
}

// Saving

void LCloudSaveDialog::BuildFields(LGUILayoutTable& rows) {
    CreateStaticText(kNameLabel, "Имя файла:");
    CreateEdit(kName);
    SetControlText(kName, defaultName);
    SetDefaultControl(kName);
    for (const int id : {kNameLabel, kName}) SetToolTip(id, "Пожалуйста, укажите имя файла, который хотите загрузить.");
    CreateStaticText(kFormatLabel, "Формат:");
    CreatePullDownList(kFormat);
    AddPullDownItems(kFormat, extensions_);
    // The remembered extension is selected by its text, so the list has to be filled before.
    SelectPullDownText(kFormat, ReadSetting(kSection, kFormatKey));

    // Both labels get the width of the wider one, so that the two fields begin at the same
    // position.
    const LLayoutSize label{std::max(GetControlTextWidth(kNameLabel), GetControlTextWidth(kFormatLabel)), kButtonHeight,
                            0, 0};
    const LLayoutSize field{.height = kButtonHeight, .verticalWeight = 0};
    for (const auto& [labelId, id] : {std::pair(kNameLabel, kName), std::pair(kFormatLabel, kFormat)}) {
        rows.AddSpacer({.height = kRowGap, .verticalWeight = 0});
        rows.AddTable({.verticalWeight = 0}).AddLayoutItemsWithGaps({{labelId, label}, {id, field}});
    }
}

void LCloudSaveDialog::UpdateControls() { EnableControl(kCommandOK, !GetEditText(kName).empty()); }

void LCloudSaveDialog::OnCommand(int id, int notifyCode) {
    if (id == kFormat) return ChangeFormat();
    LCloudBrowseDialog::OnCommand(id, notifyCode);
}

void LCloudSaveDialog::FileSelected() {
    const std::vector<RemoteEntry> selected = GetSelectedFiles();
    // The extension is left out, so the chosen format decides: a click on "Intro.apj" fills in
    // "Intro". If the selection is cleared, the typed name stays.
    if (!selected.empty()) SetControlText(kName, FileTitle(selected[0].name));
}

std::string LCloudSaveDialog::CleanName() {
    std::string name = SanitizeFileName(GetEditText(kName));
    // Written back, so that the user sees the name that will really be used.
    SetControlText(kName, name);
    return name;
}

bool LCloudSaveDialog::IsAccepted(const std::string& extension) const {
    return std::ranges::any_of(extensions_, [&](const std::string& one) { return EqualNoCase(one, extension); });
}

void LCloudSaveDialog::ChangeFormat() {
    const std::string name = CleanName();
    if (name.empty()) return;
    const std::string extension = PathExtension(name);
    // Only an extension from extensions_ is exchanged. With ".apj" and ".zip" allowed and ".zip"
    // chosen, "Demo.apj" becomes "Demo.zip", but "Lesson 1.2" becomes "Lesson 1.2.zip".
    const std::string title = IsAccepted(extension) ? name.substr(0, name.size() - extension.size()) : name;
    SetControlText(kName, title + GetPullDownText(kFormat));
}

bool LCloudSaveDialog::OnOK() {
    std::string name = CleanName();
    // The button is enabled by the text as typed, of which cleaning may leave nothing.
    if (name.empty()) {
        LMessageBox{.message = "Правильного имени не предоставлено.",
                    .detail = "Пожалуйста, введите нормальное имя для сохраняемого файла"}
            .DoModal(this);
        return false;
    }
    const std::string format = GetPullDownText(kFormat);
    // An accepted extension that was typed wins over the list; the setting still remembers the
    // format of the list.
    if (!IsAccepted(PathExtension(name))) name += format;
    if (!IsListed() && !ListSelectedFolder()) return false;  // otherwise, a file could be replaced without a question
    // Must follow the addition of the extension, as the full name is compared. It stays true if
    // the user then refuses, so it counts only after Run has succeeded.
    replaces = HasFile(name);
    if (replaces && !ConfirmBox(this, "Если заменить его, прежнее содержимое будет потеряно.",
                                FormatString("Файл «%s» уже существует", name), "Заменить")) {
        return false;
    }
    path = JoinPath(GetFolder(), name);
    WriteSetting(kSection, kFormatKey, format);
    return true;
}
