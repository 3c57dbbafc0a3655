/*
 * Saves the project as HTML5 in a new folder and reports the result. The command stops playback,
 * lets the host prepare, asks for the settings, has changed files read again and then runs the
 * export as a task with a progress dialog. The session is asked for its composition again after
 * the host's callbacks, since they may leave it without one.
 */
#include "export/save_html5.h"

#include <ctime>

#include "corelib/files/path.h"
#include "corelib/settings/usage.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "editor/command_ids.h"
#include "editor/conditions.h"
#include "export/html5/export_html5.h"
#include "export/html5/settings_dialog.h"
#include "platform/desktop.h"

namespace {

// Returns an unused path for a folder named after the current time.
std::string FindFreeFolder(const std::string& parent) {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    // tm_year counts from 1900 and tm_mon from 0, so 124 and 0 are printed as 2024-01.
    const std::string name = FormatString("html5 %.4d-%.2d-%.2d %.2d-%.2d-%.2d", local.tm_year + 1900, local.tm_mon + 1,
                                          local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec);
    std::string folder = JoinPath(parent, name);
    // Tries the plain name first, then adds 1, 2 and so on. The folder isn't created here, so the
    // path is only known to be unused at this moment.
    for (int i = 1; FileExists(folder); ++i) folder = JoinPath(parent, FormatString("%s %d", name, i));
    return folder;
}

LResult Export(MVEditorSession& session, LWindow& window, const MVHtml5ExportSettings& settings) {
    MVHtml5ExportJob job(session.GetProject(), session.GetFileCache(), settings, FindFreeFolder(settings.folder));
    const LResult result =
        RunTask(&window, {.title = "Сохранение..."}, [&](LTaskContext& task) { return ExportHtml5(task, job); });
    // A cancelled export passes both conditions without a message.
    if (result == LResult::Failed) {
        const std::string reason = job.error.empty() ? "" : "\n" + job.error;
        ShowError(&window, "Не удалось сохранить проект как HTML5" + reason);
    }
    if (result == LResult::Done && ShowHtml5ExportReport(&window, job.folder, job.problems)) {
        platform::openUrl(JoinPath(job.folder, "index.html"));
    }
    return result;
}

void SaveHtml5Command(MVEditorSession& session, LWindow& window, const MVExportHost& host) {
    session.GetPlayback().Stop();
    if (!host.prepare() || !session.GetComposition()) return;
    MVHtml5ExportSettings settings;
    settings.Load();
    const bool accepted = ShowHtml5ExportSettings(&window, settings, session.GetComposition()->GetAspect());
    if (accepted) host.readChangedFiles();
    if (accepted && session.GetComposition() && Export(session, window, settings) == LResult::Cancelled) return;
    IncrementUsageCounter("exphtml5");
}

}  // namespace

MVCommand GetHtml5Command(LWindow& window, const MVExportHost& host) {
    // The lambda runs after this function has returned: it has its own copy of host, but window is
    // a reference and must outlive the command.
    return {.id = kCmdSaveHtml5,
            .isEnabled = HasComposition,
            .run = [&window, host](MVEditorSession& session) { SaveHtml5Command(session, window, host); },
            .texts = {.tool = "Сохранить HTML5",
                      .noProject = "Создать новый проект с помощью инструмента «Сохранить HTML5»"}};
}
