#include "project/undo.h"

#include <algorithm>

#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"

namespace {

constexpr size_t kMostSnapshots = 1'000'000;
constexpr char kShownName[] = "shown";  // a file with the number of the snapshot that was read last

std::string snapshotPath(const std::string& folder, size_t number) {
    return JoinPath(folder, FormatString("%03d", number), ".apj");
}

std::string caption(const char* withAction, const char* without, const std::string* action) {
    return action && !action->empty() ? FormatString(withAction, *action) : without;
}

}  // namespace

std::string MVManagerUndo::GetSnapshotFolder() { return MakeAppDataSubfolder("autosave"); }

std::string MVManagerUndo::FindLatestSnapshot(const std::string& folder) {
    size_t count = 0;
    while (count < kMostSnapshots && FileExists(snapshotPath(folder, count))) ++count;
    if (!count) return "";
    const auto shown = ReadWholeFile(JoinPath(folder, kShownName));
    const size_t latest = shown ? static_cast<size_t>(ParseInt64(*shown)) : count - 1;
    return snapshotPath(folder, std::min(latest, count - 1));
}

MVManagerUndo::MVManagerUndo(std::string folder) : folder_(std::move(folder)) {}

MVManagerUndo::~MVManagerUndo() { DeleteFolderFiles(folder_); }

void MVManagerUndo::Reset() {
    DeleteFolderFiles(folder_);
    CreateFolderTree(folder_, 0700);
    position_ = count_ = 0;
    actions_.clear();
}

bool MVManagerUndo::PushSnapshot(const std::string& action, const MVProject& project, const MVProjectUi* ui) {
    if (!Save(position_, project, ui)) return false;
    actions_.resize(position_);
    actions_.push_back(action);
    count_ = ++position_;
    return true;
}

bool MVManagerUndo::Undo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui) {
    if (!CanUndo()) return false;
    if (position_ == count_) {  // the last edit was never saved
        if (!Save(count_, project, ui)) return false;
        ++count_;
    }
    return Reload(position_ - 1, project, clipboard, ui);
}

bool MVManagerUndo::Redo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui) {
    return CanRedo() && Reload(position_ + 1, project, clipboard, ui);
}

std::string MVManagerUndo::GetUndoCaption() const {
    return caption("Отменить: %s", "Отменить", CanUndo() ? &actions_[position_ - 1] : nullptr);
}

std::string MVManagerUndo::GetRedoCaption() const {
    return caption("Вернуть: %s", "Повторить", CanRedo() ? &actions_[position_] : nullptr);
}

bool MVManagerUndo::Save(size_t number, const MVProject& project, const MVProjectUi* ui) {
    if (!SaveProject(snapshotPath(folder_, number), project, {.ui = ui, .flush = false})) return false;
    // What comes after it was undone and is given up. Upwards, so that a crash in between leaves none of it to be
    // found.
    for (size_t next = number + 1; unlink(snapshotPath(folder_, next).c_str()) == 0;) ++next;
    unlink(JoinPath(folder_, kShownName).c_str());
    if (count_ == 0) DeleteLeftovers();
    return true;
}

// An earlier run may have died while it deleted snapshots: some are left behind the gap, which this one will fill.
void MVManagerUndo::DeleteLeftovers() {
    const std::string first = GetFileName(snapshotPath(folder_, 0));
    for (LDirectoryIterator entry(folder_); entry.Next();) {
        if (entry.Name() != first) unlink(entry.Path().c_str());
    }
}

bool MVManagerUndo::Reload(size_t number, MVProject& project, MVClipboard& clipboard, MVProjectUi* ui) {
    LPlainTaskContext task;
    if (LoadProject(task, snapshotPath(folder_, number), project, {.ui = ui}) != LResult::Done) return false;
    clipboard.RestoreCompositionLinks(project);
    position_ = number;
    WriteWholeFile(JoinPath(folder_, kShownName), FormatString("%d", number), 0600, false);
    return true;
}
