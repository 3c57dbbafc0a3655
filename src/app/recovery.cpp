#include "app/recovery.h"

#include <algorithm>
#include <cstdio>
#include <utility>
#include <vector>

#include "app/recent_files.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/dates.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"

namespace {

constexpr int kAskAgain = 3;  // the answer if the user presses Escape

constexpr std::string_view kStash = "stashed autosave";

// True if the project's file was saved after the snapshot, or by somebody else after it was opened or saved here: then
// the snapshot folder was made. The clocks of network disks may differ a little from ours.
bool IsSavedLater(const std::string& project, const std::string& snapshot) {
    constexpr LDateTime kTolerance = 5;
    const auto saved = AskForTimeOfChange(project);
    const LDateTime opened = GetTimeOfBirth(GetParentFolder(snapshot));
    return saved > GetTimeOfChange(snapshot) || (opened && saved > opened + kTolerance);
}

// Earlier versions of the program have kept the snapshot without its folder.
std::string FindStashedSnapshot(const std::string& stash) {
    return IsFolder(stash) ? MVManagerUndo::FindLatestSnapshot(stash) : stash;
}

// Lists the snapshots that the user has put off until the next start.
std::vector<std::string> ListStashes() {
    std::vector<std::string> stashes;
    for (LDirectoryIterator entry(GetAppDataFolder(), "stashed autosave*"); entry.Next();) {
        if (!FindStashedSnapshot(entry.Path()).empty()) stashes.push_back(entry.Path());
    }
    return stashes;
}

}  // namespace

void MVRecovery::Attach(MVEditorSession& session) {
    session_ = &session;
    recording_ = session.willRecord.Connect([this] { Postpone(); });
}

bool MVRecovery::RecoverAutosavedProject() {
    if (!std::exchange(isPending_, false)) return false;
    if (MVManagerUndo::FindLatestSnapshot().empty()) RestoreStashedAutosave();  // the last run may have been killed
    const std::string snapshot = MVManagerUndo::FindLatestSnapshot();
    if (snapshot.empty()) return false;
    projectPath_ = MVManagerUndo::GetProjectPath(snapshot);
    hasNewerFile_ = IsSavedLater(projectPath_, snapshot);
    LMessageBox question{.message = "Morvane Редактор анимации",
                         .detail = FormatString("Найден автоматически сохраненный проект.\nПоследнее изменение "
                                                "проекта: %s\nЗагрузить его сейчас?",
                                                FormatDateTime(GetTimeOfChange(snapshot))),
                         .buttons = {"Загрузить", "Отменить"},
                         .escapeButton = kAskAgain};
    if (hasNewerFile_) {  // the user has put this question off, and then gone on with the saved project
        AppendFormat(question.detail, "\n\nФайл «%s» был сохранен позже. Он останется без изменений.",
                     GetFileName(projectPath_));
        projectPath_.clear();
    }
    const int answer = question.DoModal(&window_);
    const bool isUnwanted =
        answer == 2 && ConfirmBox(&window_, "Изменения, которых нет в файле проекта, будут потеряны.",
                                  "Удалить автоматически сохраненный проект?", "Удалить", "Оставить");
    // Asks again at the next start. Escape may have been meant for an earlier question.
    if (answer != 1 && !isUnwanted) StashLastAutosave();
    if (answer != 1) return false;
    const LResult result = RunTask(&window_, {.title = "Загрузка проекта...", .delay = kWaitDelay},
                                   [&](LTaskContext& task) { return session_->RecoverProject(task, snapshot); });
    if (result != LResult::Done) StashLastAutosave();  // otherwise the next edit or the end of the program deletes it
    if (result == LResult::Failed) ShowError(&window_, "Не удалось загрузить файл проекта");
    return result == LResult::Done;
}

void MVRecovery::Postpone() {
    if (std::exchange(isPending_, false)) StashLastAutosave();
}

void MVRecovery::StashLastAutosave() {
    if (MVManagerUndo::FindLatestSnapshot().empty()) return;
    rename(MVManagerUndo::GetSnapshotFolder().c_str(), MakeUniquePath(GetAppDataFolder(), kStash, {}).c_str());
    MVManagerUndo::GetSnapshotFolder();  // creates a new one
}

void MVRecovery::RestoreStashedAutosave() {
    if (!MVManagerUndo::FindLatestSnapshot().empty()) return;
    const auto getTime = [](const std::string& stash) { return GetTimeOfChange(FindStashedSnapshot(stash)); };
    const std::vector<std::string> stashes = ListStashes();
    const auto latest = std::ranges::max_element(stashes, {}, getTime);
    if (latest == stashes.end()) return;
    DeleteFolderFiles(MVManagerUndo::GetSnapshotFolder());  // a killed run may have left something unfinished
    const std::string folder = MVManagerUndo::GetSnapshotFolder();
    rename(latest->c_str(), (IsFolder(*latest) ? folder : folder + "/000.apj").c_str());
}
