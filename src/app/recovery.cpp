// What a crash left behind: the snapshots of the undo manager are the user's last states.
#include <filesystem>

#include <unistd.h>

#include "app/main_window.h"
#include "corelib/files/copy.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/dates.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"

using namespace std::chrono_literals;

namespace {

enum Timer { kRecoveryTimer = 5 };

// It outlasts another crash, too.
std::string GetStashPath() { return JoinPath(GetAppDataFolder(), "stashed autosave.apj"); }

std::string TimeOfChange(const std::string& path) {
    std::error_code error;
    const auto time = std::filesystem::last_write_time(path, error);
    if (error) return "";
    const auto seconds = std::chrono::file_clock::to_sys(time).time_since_epoch();
    return FormatDateTime(std::chrono::duration_cast<std::chrono::seconds>(seconds).count());
}

}  // namespace

// Asks once the user looks at the window.
void MainDialog::OnActivate() {
    if (recoveryPending_) SetTimer(kRecoveryTimer, 0);
}

void MainDialog::OnTimer(int id) {
    if (id == kRecoveryTimer) RecoverAutosavedProject();
}

void MainDialog::RecoverAutosavedProject() {
    if (!recoveryPending_ || !IsActive()) return;
    recoveryPending_ = false;
    const std::string snapshot = MVManagerUndo::FindLatestSnapshot();
    if (snapshot.empty()) return;
    LMessageBox question{.message = "Morvane Редактор анимации",
                         .detail = FormatString("Найден автоматически сохраненный проект.\nПоследнее изменение "
                                                "проекта: %s\nЗагрузить его сейчас?",
                                                TimeOfChange(snapshot)),
                         .buttons = {"Загрузить", "Отменить"}};
    if (question.DoModal(this) != 1) return;
    const LResult result = RunTask(this, {.title = "Загрузка проекта...", .delay = 300ms}, [&](LTaskContext& task) {
        return LoadProject(task, snapshot, project_, {.ui = &controls_});
    });
    if (result == LResult::Failed) ShowError(this, "Не удалось загрузить файл проекта");
    if (result != LResult::Done) return;
    SetModified(true);
    ProjectChanged();
}

void MainDialog::PostponeRecovery() {
    if (std::exchange(recoveryPending_, false)) StashLastAutosave();
}

void MainDialog::StashLastAutosave() {
    const std::string snapshot = MVManagerUndo::FindLatestSnapshot();
    if (!snapshot.empty()) ReplaceFileSafely(snapshot, GetStashPath());
}

void MainDialog::RestoreStashedAutosave() {
    const std::string stash = GetStashPath();
    if (!FileExists(stash)) return;
    if (ReplaceFileSafely(stash, JoinPath(MVManagerUndo::GetSnapshotFolder(), "000.apj"))) unlink(stash.c_str());
}
