/*
 * Asks whether promised files may be copied, then moves them in a task with a progress display and
 * offers to reveal them. The outcome is kept in `last`, so that a repeated call for the same
 * folder is answered from there without a question.
 */
#include "dialogs/promised_files.h"

#include <algorithm>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/files/promised_files.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "gui/system_services.h"

namespace {

constexpr char kSection[] = "Settings", kLastFolder[] = "PasteboardPromisedFilesDestinationFolder";
constexpr char kQuestion[] =
    "Приложение скопирует файлы в эту папку:\r\n\"%s\"\r\n\r\nНажмите \"Скопировать\", чтобы продолжить. При желании "
    "вы можете перенести их в другую папку. Нажмите \"Перенести в папку\", чтобы выбрать для этого путь.";

// The result of the last drag, for another call with the same folder.
struct {
    std::string folder;
    std::vector<std::string> received;  // empty if the user declined
} last;

// Returns false if the user doesn't want the files. `destination` stays empty if they may remain in `folder`.
bool AskForDestination(LWindow* owner, const std::string& folder, std::string& destination) {
    // The values are the numbers of the buttons in the question, from 1. Escape presses button 2,
    // so it counts as Cancel.
    enum Answer { Copy = 1, Cancel, ChooseFolder };
    LMessageBox question{.message = "Папка хранения файлов в приложении",
                         .detail = FormatString(kQuestion, folder),
                         .buttons = {"Копировать", "Отмена", "Перенести в папку..."}};
    while (true) {
        const int answer = question.DoModal(owner);
        if (answer != ChooseFolder) return answer == Copy;
        std::string chosen = ReadSetting(kSection, kLastFolder, folder);
        // Cancelling the folder panel leads back to the question, not out of it.
        if (!ShowChooseFolderPanel(owner, {.title = "Выбрать путь к папке"}, chosen)) continue;
        // Choosing the original folder is the same as Copy: `destination` stays empty, and the
        // setting isn't overwritten.
        if (chosen == folder) return true;
        WriteSetting(kSection, kLastFolder, chosen);
        destination = chosen;
        return true;
    }
}

void OfferToReveal(LWindow* owner, const std::string& path) {
    LMessageBox message{.message = "Файлы были успешно скопированы из приложения",
                        .detail = "Копирование файлов прошло успешно. Хотите открыть их в папке?",
                        .buttons = {"...", "Отмена"}};
    if (message.DoModal(owner) == 1) RevealInFinder(path);
}

}  // namespace

LResult ReceivePromisedFiles(LWindow* owner, const std::string& folder, std::vector<std::string>& paths) {
    paths.clear();
    if (folder.empty()) {
        ShowError(owner, "Приложение не передало файлы.");
        return LResult::Failed;
    }
    if (folder == last.folder) {
        // An empty list means that the first call was declined, failed or is still running. Files
        // that have been moved away since then also make the call fail.
        if (last.received.empty() || !std::ranges::all_of(last.received, FileExists)) return LResult::Failed;
        paths = last.received;
        return LResult::Done;
    }

    // This must happen before the question, whose event loop may let in another call for the same
    // folder. That call then finds an empty list and fails instead of asking a second time.
    last = {folder, {}};
    std::string destination;
    if (!AskForDestination(owner, folder, destination)) {
        DeleteFolderTree(folder);
        return LResult::Cancelled;
    }
    const LResult result = RunTask(owner, {.title = "Извлечение файлов из приложения"}, [&](LTaskContext& task) {
        task.BeginIndeterminateProgress();  // nobody tells the size of the files
        return MovePromisedFiles(task, {folder, 1, destination}, paths);
    });
    if (result != LResult::Done) return result;
    last.received = paths;
    OfferToReveal(owner, paths[0]);
    return LResult::Done;
}
