/*
 * Finds the media files of a project that no longer exist and asks the user for folders until all
 * are found or the user skips the rest. In each round, FindMissingMedia lists the missing paths
 * anew, searches the chosen folder with FindMovedMedia and lets RelinkMedia write the new paths
 * into the project. Files found in one round thus drop out of the next, and the rest can be sought
 * in another folder.
 */
#include "app/missing_media.h"

#include <algorithm>

#include "corelib/files/path.h"
#include "dialogs/file_panels.h"
#include "dialogs/message_box.h"
#include "project/project_items.h"

namespace {

constexpr size_t kMostShown = 8;

std::string Describe(const std::vector<std::string>& paths) {
    std::string text = "Не найдены медиафайлы проекта:\n";
    for (size_t i = 0; i < std::min(paths.size(), kMostShown); ++i) text += "\n" + paths[i];
    return text + (paths.size() > kMostShown ? "\n..." : "");
}

}  // namespace

std::vector<std::string> ListMissingMedia(const MVProject& project) {
    std::vector<std::string> missing;
    for (const MVMediaSource* item : CollectMediaItems(project)) {
        // Looks for duplicates first, so a missing file that many objects share is checked on the
        // disk only once.
        if (std::ranges::find(missing, item->path) == missing.end() && !FileExists(item->path)) {
            missing.push_back(item->path);
        }
    }
    return missing;
}

std::map<std::string, std::string> FindMovedMedia(const std::vector<std::string>& missing, const std::string& folder) {
    // `missing` must not be empty. The slash keeps "/a/bc/x" from matching the folder "/a/b". If
    // the first path is "/a/b/x" and the new folder is "/n", then "/a/b/c/y" is sought at
    // "/n/c/y".
    const std::string before = GetParentFolder(missing.front()) + "/";
    std::map<std::string, std::string> found;
    for (const std::string& path : missing) {
        if (!path.starts_with(before)) continue;
        const std::string moved = JoinPath(folder, path.substr(before.size()));
        if (FileExists(moved)) found[path] = moved;
    }
    // Those from elsewhere may have been gathered there, too, as far as their names tell them apart.
    std::map<std::string, int> names;
    for (const std::string& path : missing) ++names[GetFileName(path)];
    for (const std::string& path : missing) {
        const std::string moved = JoinPath(folder, GetFileName(path));
        // Two missing files with the same name would both end up at one file, so such names are
        // left out. emplace keeps a path that the first pass has found.
        if (names[GetFileName(path)] == 1 && FileExists(moved)) found.emplace(path, moved);
    }
    return found;
}

void RelinkMedia(MVProject& project, const std::map<std::string, std::string>& newPaths) {
    const auto relink = [&](MVMediaSource& item) {
        if (const auto found = newPaths.find(item.path); found != newPaths.end()) item.path = found->second;
    };
    for (MVMediaSource* item : CollectMediaItems(project)) {
        relink(*item);
        if (item->Type() != MVNodeType::VideoItem) continue;
        // The sound of a video holds a path of its own, which would otherwise still name the old
        // place.
        if (MVAudioSource* sound = static_cast<MVVideoSource*>(item)->sound.get()) relink(*sound);
    }
}

bool FindMissingMedia(LWindow& window, MVProject& project) {
    bool changed = false;
    for (;;) {
        const std::vector<std::string> missing = ListMissingMedia(project);
        if (missing.empty()) return changed;
        LMessageBox question{.message = "Файлы с ошибками",
                             .detail = Describe(missing),
                             .buttons = {"Указать папку...", "Пропустить"},
                             .style = LMessageBox::Warning};
        if (question.DoModal(&window) != 1) return changed;
        std::string folder = GetParentFolder(missing.front());
        // Cancelling the panel leads back to the question, not out of the loop.
        if (!ShowChooseFolderPanel(&window, {}, folder)) continue;
        const std::map<std::string, std::string> found = FindMovedMedia(missing, folder);
        RelinkMedia(project, found);
        changed |= !found.empty();
    }
}
