/*
 * Copies media files that may vanish into a folder that lasts and puts the new paths in place of
 * the old ones. Both public functions go through CopyTo, which runs the copying as a task with a
 * wait dialog and rewrites a list of paths in place. CopyPassingFiles does this for paths that
 * aren't in the project yet, while KeepPassingFiles gathers the paths from the project itself and
 * then changes them there and in its undo states.
 */
#include "panels/media/passing_files.h"

#include <algorithm>
#include <map>
#include <memory>
#include <set>

#include <unistd.h>

#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/text/format.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "project/app_settings.h"
#include "project/backup.h"
#include "project/project_items.h"

namespace {

// If the folder is write-protected, or on a disk that is full or gone, the copy comes to the program's own files.
LResult CopyFileTo(LTaskContext& task, const std::string& path, const std::string& folder, std::string& copy) {
    LResult result = CopyMediaFile(task, path, folder, copy);
    // A cancel is passed on like a success, so only a failure leads to the second try.
    if (result != LResult::Failed) return result;
    const std::string other = MakeTemporaryFolder(MakeAppDataSubfolder("Dropped"));
    result = CopyMediaFile(task, path, other, copy);
    // The folder was made just for this copy. rmdir removes nothing but an empty folder.
    if (result != LResult::Done) rmdir(other.c_str());
    return result;
}

// Changes the paths of those that were copied. False if the user cancels.
bool CopyTo(const std::string& folder, LWindow& window, std::vector<std::string>& paths) {
    // Nothing is won if the project itself may vanish.
    if (std::ranges::none_of(paths, MayVanish) || MayVanish(folder + "/")) return true;
    std::vector<std::string> copies, failed;
    const auto copyAll = [&](LTaskContext& task) {
        for (std::string& path : paths) {
            // Files that will stay, or that are gone already, keep their paths and don't count as
            // failures.
            if (!MayVanish(path) || !FileExists(path)) continue;
            std::string copy;
            const LResult result = CopyFileTo(task, path, folder, copy);
            if (result == LResult::Cancelled) return result;
            // The path changes in place, so the list keeps its length and order. KeepPassingFiles
            // relies on that.
            if (result == LResult::Done) copies.push_back(path = copy);
            if (result == LResult::Failed) failed.push_back(path);
        }
        return LResult::Done;
    };
    const LWaitOptions adding{.title = "Добавление файлов в проект", .delay = kWaitDelay};
    if (RunTask(&window, adding, copyAll) != LResult::Done) {
        // After a cancel, `paths` still names these deleted copies, so the callers must not use
        // it: one clears it, the other drops its list.
        for (const std::string& copy : copies) unlink(copy.c_str());
        return false;
    }
    // A failure doesn't stop the others: the file keeps its old path, and the result is still
    // true.
    if (!failed.empty()) {
        ShowError(&window, FormatString("Не удалось скопировать файлы в папку проекта (%d). Там, где они лежат сейчас, "
                                        "они могут исчезнуть:\n%s",
                                        failed.size(), GetParentFolder(failed[0])));
    }
    return true;
}

}  // namespace

void CopyPassingFiles(const MVEditorSession& session, LWindow& window, std::vector<std::string>& paths) {
    // The path is empty until the project has been saved, so the copies then go to the general
    // folder for projects.
    const std::string& project = session.GetPath();
    if (!CopyTo(project.empty() ? GetProjectsFolder() : GetParentFolder(project), window, paths)) paths.clear();
}

bool KeepPassingFiles(MVEditorSession& session, LWindow& window, const std::string& folder) {
    const std::vector<std::string>& bin = session.GetProject().mediaBin.GetPaths();
    // A set, so that a file that is in the bin and also used by several objects is copied once.
    std::set<std::string> passing(bin.begin(), bin.end());
    for (const MVMediaSource* item : CollectMediaItems(session.GetProject())) passing.insert(item->path);
    std::erase_if(passing, [](const std::string& path) { return !MayVanish(path); });
    const std::vector<std::string> before(passing.begin(), passing.end());
    std::vector<std::string> now = before;
    if (!CopyTo(folder, window, now)) return false;
    if (now == before) return true;

    // Both lists run in parallel. If `before` is {a, b} and only b was copied, to c, this maps a
    // to a and b to c.
    std::map<std::string, std::string> copies;
    for (size_t i = 0; i < now.size(); ++i) copies[before[i]] = now[i];
    // Holds the map by value, as KeepThroughUndo gets this function too and may need it after the
    // local map is gone.
    const auto replace = [copies](MVProject& state) {
        MapMediaPaths(state, [&](const std::string& path) {
            const auto copy = copies.find(path);
            return copy == copies.end() ? path : copy->second;
        });
    };
    replace(session.GetProject());
    // Without this, an undo would bring back the old paths.
    session.KeepThroughUndo(replace);
    const auto load = [&](LTaskContext& task) {  // makes the thumbnails
        std::vector<std::unique_ptr<MVMediaSource>> items;
        return session.GetMediaFiles().LoadFiles(task, now, items);
    };
    (void)RunTask(&window, {.title = "Загрузка файлов", .delay = kWaitDelay}, load);
    session.Notify({MVChange::Structure});
    return true;
}
