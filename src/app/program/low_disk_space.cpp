/*
 * Shows the ways out of a full disk and carries out the chosen one. HandleLowDiskSpace doesn't
 * save anything itself: its answer tells the caller whether to try again, ask for another place or
 * give up. The dialog returns after steps that leave the decision open.
 */
#include "app/program/low_disk_space.h"

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/usage.h"
#include "dialogs/command_link_dialog.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "gui/system_services.h"
#include "platform/desktop.h"

namespace {

constexpr char kFeature[] = "LowDiskSpc";
constexpr int64_t kOldFiles = 30 * 24 * 3600;  // in seconds

// The dialog returns these numbers and not positions, so the choices can be listed in another
// order than here.
enum Choice { kEmptyTrash = 300, kOtherPlace, kOpenDisk, kTryAgain, kDeleteTemporaryFiles, kGiveUp };

bool EmptyTrash(LWindow& window) {
    // The task reports no progress of its own, so the bar is indeterminate. Anything but Done,
    // such as a cancelled task, counts as failure.
    return RunTask(&window, {.title = "Очищение корзины"}, [](LTaskContext& task) {
               task.BeginIndeterminateProgress();
               task.SetStatusLine("Ожидание завершения очищения корзины...");
               return platform::emptyTrash() ? LResult::Done : LResult::Failed;
           }) == LResult::Done;
}

}  // namespace

LLowDiskAnswer HandleLowDiskSpace(LWindow& window, const std::string& folder, const std::string& message,
                                  const std::string& detail) {
    // Only two paths lead to another round: refusing to empty the trash, and opening the disk,
    // after which the user needs the dialog again to go on.
    for (;;) {
        LCommandLinkDialog dialog{
            .title = "Мало места на диске",
            .message = message,
            .detail = detail,
            .choices = {{kEmptyTrash, "Очистите корзину и попробуйте снова",
                         "Освободите место, очистив корзину, и попробуйте снова"},
                        {kDeleteTemporaryFiles, "Удалить временные файлы и повторить попытку",
                         "Освободите место на диске, удалив временные файлы и повторите попытку"},
                        {kOtherPlace, "Выберите другое место",
                         "Выберите другой диск, например, USB устройство, на котором достаточно свободного места."},
                        {kOpenDisk, "Открыть жесткий диск", "Удалить файлы вручную и освободить место"},
                        {kTryAgain, "Попробовать снова", "Освободить место вручную и попробовать снова"},
                        {kGiveUp, "Отмена", "Закрыть это окно и не сохранять"}},
            .defaultChoice = kTryAgain,
            .showsCancel = false};
        switch (dialog.DoModal(&window)) {
            case kEmptyTrash:
                if (!ConfirmBox(&window, "Файлы в корзине будут удалены безвозвратно", "Очистить корзину?", "Очистить"))
                    break;
                // Only a success is counted, but the caller is told to try again in both cases.
                if (EmptyTrash(window)) IncrementUsageCounter(kFeature);
                RecordLastFailure(kFeature, "EmptyRecycleBin");
                return LLowDiskAnswer::TryAgain;
            case kDeleteTemporaryFiles:
                (void)RunTask(&window, {.title = "Удаление временных файлов"}, [](LTaskContext& task) {
                    // Only files in the caches folder older than 30 days are deleted. The result
                    // is ignored, since even a partial deletion may have freed enough space.
                    return DeleteFilesOlderThan(task, GetCachesFolder(), kOldFiles);
                });
                IncrementUsageCounter(kFeature);
                return LLowDiskAnswer::TryAgain;
            case kOtherPlace: return LLowDiskAnswer::ChooseOtherPlace;
            // This `break` leaves the switch and not the loop, so the dialog appears again.
            case kOpenDisk: RevealInFinder(GetTopFolder(folder)); break;
            case kTryAgain: return LLowDiskAnswer::TryAgain;
            // Also covers a result that matches no choice, so an unexpected end of the dialog
            // never leads to another attempt.
            default: RecordLastFailure(kFeature, "NoFreeSpace"); return LLowDiskAnswer::GiveUp;
        }
    }
}
