#include "panels/media/passing_files.h"

#include <algorithm>
#include <memory>
#include <set>

#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "dialogs/wait_dialog.h"
#include "project/app_settings.h"
#include "project/backup.h"
#include "project/project_items.h"

namespace {

// Changes the paths of those that were copied. False if the user cancels.
bool CopyTo(const std::string& folder, LWindow& window, std::vector<std::string>& paths) {
    // Nothing is won if the project itself may vanish.
    if (std::ranges::none_of(paths, MayVanish) || MayVanish(folder + "/")) return true;
    const auto copyAll = [&](LTaskContext& task) {
        for (std::string& path : paths) {
            if (!MayVanish(path) || !FileExists(path)) continue;
            std::string copy;
            LResult result = CopyMediaFile(task, path, folder, copy);
            if (result == LResult::Failed) {  // the folder may be write-protected, or on a disk that is full or gone
                const std::string other = MakeTemporaryFolder(MakeAppDataSubfolder("Dropped"));
                result = CopyMediaFile(task, path, other, copy);
            }
            if (result == LResult::Cancelled) return result;
            if (result == LResult::Done) path = copy;
        }
        return LResult::Done;
    };
    return RunTask(&window, {.title = "Добавление файлов в проект", .delay = kWaitDelay}, copyAll) == LResult::Done;
}

}  // namespace

void CopyPassingFiles(const MVEditorSession& session, LWindow& window, std::vector<std::string>& paths) {
    const std::string& project = session.GetPath();
    if (!CopyTo(project.empty() ? GetProjectsFolder() : GetParentFolder(project), window, paths)) paths.clear();
}

bool KeepPassingFiles(MVEditorSession& session, LWindow& window, const std::string& folder) {
    const std::vector<std::string>& bin = session.GetProject().mediaBin.GetPaths();
    std::set<std::string> passing(bin.begin(), bin.end());
    for (const MVMediaSource* item : CollectMediaItems(session.GetProject())) passing.insert(item->path);
    std::erase_if(passing, [](const std::string& path) { return !MayVanish(path); });
    const std::vector<std::string> before(passing.begin(), passing.end());
    std::vector<std::string> now = before;
    if (!CopyTo(folder, window, now)) return false;
    if (now == before) return true;

    const auto replace = [before, now](MVProject& state) {
        MapMediaPaths(state, [&](const std::string& path) {
            const auto place = std::ranges::find(before, path) - before.begin();
            return place < std::ssize(before) ? now[static_cast<size_t>(place)] : path;
        });
    };
    replace(session.GetProject());
    session.KeepThroughUndo(replace);
    const auto load = [&](LTaskContext& task) {  // makes the thumbnails
        std::vector<std::unique_ptr<MVMediaSource>> items;
        return session.GetMediaFiles().LoadFiles(task, now, items);
    };
    (void)RunTask(&window, {.title = "Загрузка файлов", .delay = kWaitDelay}, load);
    session.Notify({MVChange::Structure});
    return true;
}
