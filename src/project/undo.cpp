#include "project/undo.h"

#include <cerrno>
#include <iterator>
#include <map>
#include <utility>

#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"

namespace {

constexpr char kShownName[] = "shown";  // a file with the number of the present snapshot, when it isn't the last one
constexpr char kSaved[] = "saved";      // its contents when there is nothing to recover

std::string SnapshotPath(const std::string& folder, size_t number) {
    return JoinPath(folder, FormatString("%03d", number), ".apj");
}

std::string Caption(const char* withAction, const char* without, const std::string* action) {
    return action && !action->empty() ? FormatString(withAction, *action) : without;
}

// The last one before a gap. The first ones may have made room on a full disk.
std::string FindLastSnapshot(const std::string& folder) {
    std::map<int64_t, std::string> snapshots;
    for (LDirectoryIterator entry(folder, "*.apj"); entry.Next();) {
        if (const auto number = ParseNumber(FileTitle(entry.Name()))) {
            snapshots.emplace(static_cast<int64_t>(*number), entry.Path());
        }
    }
    auto last = snapshots.begin();
    if (last == snapshots.end()) return "";
    for (auto next = std::next(last); next != snapshots.end() && next->first == last->first + 1; ++next) last = next;
    return last->second;
}

}  // namespace

std::string MVManagerUndo::GetSnapshotFolder() { return MakeAppDataSubfolder("autosave"); }

std::string MVManagerUndo::FindLatestSnapshot(const std::string& folder) {
    const auto shown = ReadWholeFile(JoinPath(folder, kShownName));
    if (shown == kSaved) return "";
    const std::string path = shown ? SnapshotPath(folder, static_cast<size_t>(ParseInt64(*shown))) : std::string();
    return !path.empty() && FileExists(path) ? path : FindLastSnapshot(folder);
}

MVManagerUndo::MVManagerUndo(std::string folder) : folder_(std::move(folder)) {}

MVManagerUndo::~MVManagerUndo() {
    FinishWriting();
    DeleteFolderFiles(folder_);
}

void MVManagerUndo::Reset() {
    FinishWriting();
    DeleteFolderFiles(folder_);
    CreateFolderTree(folder_, 0700);
    position_ = count_ = oldest_ = 0;
    actions_.clear();
    last_ = {};
    folderIsOurs_ = true;
}

bool MVManagerUndo::PushSnapshot(const std::string& action, const MVProject& project, const MVProjectUi* ui) {
    if (!Save(position_, project, ui)) return false;
    actions_.resize(position_);
    actions_.push_back(action);
    count_ = ++position_;
    return true;
}

bool MVManagerUndo::KeepState(const MVProject& project, const MVProjectUi* ui) {
    std::string bytes = WriteProject(project, ui);
    FinishWriting();
    if (position_ > oldest_ && last_.number + 1 == position_ && last_.isWritten && last_.bytes == bytes) {
        count_ = position_--;
        actions_.pop_back();
        return false;
    }
    count_ = position_;
    last_ = {position_, std::move(bytes)};
    const auto write = [this](LTaskContext&) { last_.isWritten = Write(last_); };
    if (!writer_.StartThread(write)) write(writer_);
    return true;
}

void MVManagerUndo::ProjectSaved() {
    FinishWriting();
    WriteWholeFile(JoinPath(folder_, kShownName), kSaved, 0600, false);
}

void MVManagerUndo::FinishWriting() { writer_.StopAndWait(); }  // the writer doesn't ask whether to stop

bool MVManagerUndo::Undo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui) {
    if (!CanUndo()) return false;
    if (position_ + 1 >= count_) {
        // At least the user's view of it has changed since it was written.
        if (!Save(position_, project, ui) && !IsPresentWritten()) return false;
        count_ = position_ + 1;
    }
    return Reload(position_ - 1, project, clipboard, ui);
}

bool MVManagerUndo::Redo(MVProject& project, MVClipboard& clipboard, MVProjectUi* ui) {
    return CanRedo() && Reload(position_ + 1, project, clipboard, ui);
}

std::string MVManagerUndo::GetUndoCaption() const {
    return Caption("Отменить: %s", "Отменить", CanUndo() ? &actions_[position_ - 1] : nullptr);
}

std::string MVManagerUndo::GetRedoCaption() const {
    return Caption("Вернуть: %s", "Повторить", CanRedo() ? &actions_[position_] : nullptr);
}

bool MVManagerUndo::Save(size_t number, const MVProject& project, const MVProjectUi* ui) {
    State state = {number, WriteProject(project, ui), true};
    FinishWriting();
    if (last_.isWritten && last_.number == number && last_.bytes == state.bytes) return true;
    if (!Write(state)) return false;
    last_ = std::move(state);
    return true;
}

bool MVManagerUndo::Write(const State& state) {
    while (state.bytes.empty() || !WriteWholeFile(SnapshotPath(folder_, state.number), state.bytes, -1, false)) {
        const int error = state.bytes.empty() ? ENOMEM : errno;
        const bool isFull = error == ENOSPC || error == EDQUOT;
        if (!isFull || oldest_ + 1 >= state.number) {  // the last step stays: it can be undone and recovered
            if (!std::exchange(isFailing_, true)) TellFailure(error);
            return false;
        }
        unlink(SnapshotPath(folder_, oldest_++).c_str());
    }
    isFailing_ = false;
    if (!std::exchange(folderIsOurs_, true)) DeleteOlderRun(state.number);
    // What comes after it was undone and is given up. Upwards, so that a crash in between leaves none of it to be
    // found.
    for (size_t next = state.number + 1; unlink(SnapshotPath(folder_, next).c_str()) == 0;) ++next;
    unlink(JoinPath(folder_, kShownName).c_str());
    return true;
}

void MVManagerUndo::TellFailure(int error) {
    const char* const reason = error == ENOSPC || error == EDQUOT ? "на диске не осталось места"
                               : error == EACCES || error == EPERM || error == EROFS ? "в папку программы нельзя писать"
                               : error == ENOMEM ? "не хватает памяти"
                                                 : "диск не принимает данные";
    mainThread_.PostNotifyData([this, message = FormatString("Восстановление после сбоя отключено: %s", reason)] {
        if (recoveryFails) recoveryFails(message);
    });
}

// Some of its snapshots might otherwise follow the new one. Until the last has gone, the mark keeps them from being
// taken for the present one.
void MVManagerUndo::DeleteOlderRun(size_t newSnapshot) {
    WriteWholeFile(JoinPath(folder_, kShownName), FormatString("%d", newSnapshot), 0600, false);
    const std::string kept = GetFileName(SnapshotPath(folder_, newSnapshot));
    for (LDirectoryIterator entry(folder_); entry.Next();) {
        if (entry.Name() != kept && entry.Name() != kShownName) unlink(entry.Path().c_str());
    }
}

bool MVManagerUndo::Reload(size_t number, MVProject& project, MVClipboard& clipboard, MVProjectUi* ui) {
    FinishWriting();
    LPlainTaskContext task;
    if (LoadProject(task, SnapshotPath(folder_, number), project, {.ui = ui}) != LResult::Done) return false;
    clipboard.RestoreCompositionLinks(project);
    position_ = number;
    last_ = {};
    WriteWholeFile(JoinPath(folder_, kShownName), FormatString("%d", number), 0600, false);
    return true;
}
