/*
 * Fills a folder tree and a file list from the catalogues of an asset library, and stores and
 * restores the selection. Open loads the root and selects the stored folder; ShowFolder empties
 * the list and has Load fetch the catalogue if the selected folder has no subfolders yet. Load
 * adds both tree items and rows. The data of a tree item is an index into folders_, where 0 is the
 * root. The window may be closed while Load waits for its task, so it is checked again afterwards.
 */
#include "panels/library/asset_browser.h"

#include <algorithm>

#include "controls/lists/list_view.h"
#include "controls/lists/tree_view.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "gui/paint/picture_ids.h"

namespace {

constexpr char kFetched[] = "Загружено";

}  // namespace

bool LAssetBrowser::Open() {
    window_.SetTreeViewImages(setup_.tree, {LPicture::LibraryFolder});
    LListItem* const root = window_.AddTreeItem(setup_.tree, nullptr, setup_.root, 0, 0);
    if (!root || !Load(*root)) return false;

    // Selects the first folder if the stored one no longer exists, or if none was stored.
    LListItem* folder = FindFolder(*root, ReadSetting(setup_.section, "CurrentFolder", setup_.firstFolder));
    if (!folder && !root->items.empty()) folder = root->items.front().get();
    SelectFolder(folder ? folder : root);
    if (folder) {
        // The subfolders are in the tree only after SelectFolder has loaded their parent, so this
        // search has to come second.
        const std::string name = ReadSetting(setup_.section, "CurrentSelection", setup_.firstSubfolder);
        if (LListItem* const subfolder = FindFolder(*folder, name)) SelectFolder(subfolder);
    }
    if (!window_.IsCreated()) return false;
    window_.SelectListRow(setup_.list, ReadSettingInt(setup_.section, "CurIndex", 0));
    // The command is set last. Until then SelectFolder calls ShowFolder itself, so restoring the
    // selection does not depend on the command.
    window_.SetControlCommandId(setup_.tree, setup_.command, LControlEvent::SelectionChange);
    return true;
}

void LAssetBrowser::SelectFolder(LListItem* item) {
    window_.SelectTreeItem(setup_.tree, item);
    ShowFolder();
}

// Looks only at direct children and returns the first match, or null.
LListItem* LAssetBrowser::FindFolder(const LListItem& parent, const std::string& name) const {
    const auto found = std::ranges::find_if(parent.items, [&](const auto& item) { return item->Text() == name; });
    return found == parent.items.end() ? nullptr : found->get();
}

// A folder that has subfolders lists no files.
void LAssetBrowser::ShowFolder() {
    window_.DeleteAllListViewRows(setup_.list);
    LListItem* const item = window_.GetSelectedTreeItem(setup_.tree);
    if (!item || !item->items.empty()) return;
    if (!Load(*item)) {
        if (LTreeView* const tree = window_.GetTreeView(setup_.tree))
            tree->select({}, false);  // the next click tries again
    } else if (!item->items.empty()) {
        // Load has just found subfolders here, so the rows it added are removed again.
        window_.DeleteAllListViewRows(setup_.list);
    }
}

bool LAssetBrowser::Load(LListItem& item) {
    // This is a copy because push_back below may move the strings in folders_.
    const std::string folder = folders_[static_cast<size_t>(item.data)];
    LAssetCatalogue catalogue;
    const LResult result = RunTask(&window_, {.title = setup_.loading, .delay = kWaitDelay},
                                   [&](LTaskContext& task) { return library_.LoadCatalogue(task, folder, catalogue); });
    if (!window_.IsCreated()) return false;
    if (result == LResult::Failed) {
        ShowError(&window_,
                  "Не удалось подключиться к серверу. Пожалуйста, проверьте свое соединение с сетью Интернет и "
                  "попробуйте снова.",
                  "Ошибка соединения");
    }
    // A result other than Done or Failed ends here without a message.
    if (result != LResult::Done) return false;

    for (const std::string& name : catalogue.folders) {
        // A name that the catalogue repeats, or that an earlier load has added, gets no second
        // item.
        if (FindFolder(item, name)) continue;
        // Names are only appended, so the indexes in existing items stay valid. Two folders in the
        // root's catalogue get 1 and 2.
        folders_.push_back(JoinPath(folder, name));
        window_.AddTreeItem(setup_.tree, &item, name, std::ssize(folders_) - 1, 0);
    }
    if (!item.items.empty()) window_.ExpandTreeItem(setup_.tree, &item);

    LListView* const list = window_.GetListView(setup_.list);
    if (!list) return false;
    list->BeginUpdate();
    for (std::vector<std::string>& row : catalogue.rows) {
        const bool isFetched = library_.IsFetched(library_.GetFileName(folder, row[0]));
        // Pads short rows and cuts long ones: with 4 columns, "a,b" becomes a, b, an empty field
        // and the status. There must be at least 2 columns, or the status would replace the name
        // in the first.
        row.resize(setup_.columns);
        row.back() = isFetched ? kFetched : "";
        list->AddRow(std::move(row));
    }
    list->EndUpdate();
    list->SortRows();
    return true;
}

void LAssetBrowser::SaveSelection() const {
    WriteSetting(setup_.section, "CurIndex", FormatString("%d", window_.GetListViewSelection(setup_.list)));
    const LListItem* const item = window_.GetSelectedTreeItem(setup_.tree);
    if (!item || !item->parent) return;
    // Two levels are stored, matching the two searches in Open: a child of the root is saved as
    // CurrentFolder alone, and a folder below it as CurrentSelection with its parent as
    // CurrentFolder.
    const bool isSubfolder = item->parent->parent != nullptr;
    WriteSetting(setup_.section, "CurrentFolder", isSubfolder ? item->parent->Text() : item->Text());
    WriteSetting(setup_.section, "CurrentSelection", isSubfolder ? item->Text() : "");
}

const std::string& LAssetBrowser::GetFolder() const {
    const LListItem* const item = window_.GetSelectedTreeItem(setup_.tree);
    // Without a selection this is the root. The reference points into folders_, so it may become
    // invalid when Load adds folders.
    return folders_[item ? static_cast<size_t>(item->data) : 0];
}

std::string LAssetBrowser::GetSelectedName() const {
    return window_.GetListItemText(setup_.list, window_.GetListViewSelection(setup_.list));
}

void LAssetBrowser::SetStatus(const std::string& text) {
    window_.SetListItemText(setup_.list, window_.GetListViewSelection(setup_.list),
                            static_cast<int>(setup_.columns) - 1, text);
}
