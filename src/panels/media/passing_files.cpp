#include "panels/media/passing_files.h"

#include <algorithm>

#include "corelib/files/copy.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "dialogs/wait_dialog.h"
#include "project/app_settings.h"

void CopyPassingFiles(const MVEditorSession& session, LWindow& window, std::vector<std::string>& paths) {
    const std::string& project = session.GetPath();
    const std::string folder = project.empty() ? GetProjectsFolder() : GetParentFolder(project);
    // Nothing is won if the project itself may vanish.
    if (std::ranges::none_of(paths, MayVanish) || MayVanish(folder + "/")) return;
    const auto copyAll = [&](LTaskContext& task) {
        for (std::string& path : paths) {
            if (!MayVanish(path)) continue;
            std::string copy = JoinPath(folder, GetFileName(path));
            if (FileExists(copy)) copy = MakeUniquePath(folder, FileTitle(path), PathExtension(path));
            const LResult result = CopyFileWithProgress(task, path, copy);
            if (result == LResult::Cancelled) return result;
            if (result == LResult::Done) path = copy;
        }
        return LResult::Done;
    };
    const LWaitOptions options{.title = "Добавление файлов в проект", .delay = kWaitDelay};
    if (RunTask(&window, options, copyAll) != LResult::Done) paths.clear();
}
