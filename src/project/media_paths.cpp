#include "project/media_paths.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <vector>

#include <sys/stat.h>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/threads/detached_work.h"
#include "platform/text.h"
#include "project/project_file.h"
#include "project/project_items.h"

namespace {

std::string ResolveLinks(const std::string& path) {
    std::error_code error;
    const std::filesystem::path resolved = std::filesystem::weakly_canonical(path, error);
    return error ? path : resolved.string();
}

// The path as the disk has it; "" if the file is missing. Names that come from a Mac may write "й" as two characters.
std::string FindFile(const std::string& path) {
    if (FileExists(path)) return path;
    const bool isPlain = std::ranges::all_of(path, [](char c) { return c >= 0; });
    const std::string folder = isPlain ? "" : FindFile(GetParentFolder(path));
    if (folder.empty()) return "";
    const std::string name = platform::composed(GetFileName(path));
    for (LDirectoryIterator entry(folder); entry.Next();) {
        if (platform::composed(entry.Name()) == name) return entry.Path();
    }
    return "";
}

// True if `file` is another one than `before`, which was there when the project was `saved`.
bool IsNamesake(const std::string& file, const std::string& before, time_t saved) {
    struct stat now, old;
    return stat(file.c_str(), &now) == 0 && stat(before.c_str(), &old) == 0 && now.st_size != old.st_size &&
           old.st_ctime <= saved;
}

// The path of a file that has the same place relative to the folder `to` as `path` has to `from`.
std::string Transfer(const std::string& path, const std::string& from, const std::string& to) {
    return ResolveRelativePath(to, MakeRelativePath(from, path));
}

bool IsSavedElsewhere(const std::string& project) {
    return FileExists(project) && ReadFolderOfSaving(project) != GetParentFolder(project);
}

using NewPaths = std::map<std::string, std::string>;  // by the old ones, for files and folders

// Finds the files that have moved along when the folder of a project was renamed. `before` and `now` are paths of the
// project's file.
NewPaths FindMovedFiles(const std::vector<std::string>& files, const std::string& before, const std::string& now) {
    const std::string from = GetParentFolder(before), to = GetParentFolder(now);
    // Unless the project's file has moved along, files beside the new one are others with the same names. The user may
    // have renamed it, too, and replaces it now. If it was saved there, it is another one.
    if (FileExists(before) || !(IsSavedElsewhere(Transfer(before, from, to)) || IsSavedElsewhere(now))) return {};
    NewPaths moved;
    bool hasFound = false;
    for (const std::string& file : files) {
        const std::filesystem::path old = file, place = Transfer(file, from, to);
        if (FileExists(old)) continue;
        const bool isThere = FileExists(place);
        hasFound |= isThere;
        moved[old] = isThere ? place : old;  // a copy of the folder may lack what was added later
        // Older states of the project may use other files of this folder.
        if (isThere && !FileExists(old.parent_path())) moved[old.parent_path()] = place.parent_path();
    }
    return hasFound ? moved : NewPaths();
}

std::string GetNewPath(const std::string& file, const NewPaths& moved) {
    for (std::filesystem::path old = file; old.has_relative_path(); old = old.parent_path()) {
        const auto found = moved.find(old);
        if (found == moved.end()) continue;
        return FileExists(file) ? file : found->second + file.substr(old.native().size());
    }
    return file;
}

// The folder in which the project was saved: where files of the bin have the paths that objects store. "" if no file
// tells it. `folder` is where the project is now.
std::string FindFolderOfSaving(const MVProject& project, const std::string& folder) {
    std::set<std::string> used;
    for (const MVMediaSource* item : CollectMediaItems(project)) used.insert(MakeRelativePath(folder, item->path));

    // The number of files for each possible folder. Files outside it leave some of its last names open; folders with
    // fewer such names come first.
    std::map<std::pair<size_t, std::string>, int> votes;
    for (std::string_view path : used) {
        std::string open;
        for (; path.starts_with("../"); path.remove_prefix(3)) open += "/?";
        for (const std::string& file : project.mediaBin.GetPaths()) {
            if (!file.ends_with(path) || !file.ends_with("/" + std::string(path))) continue;
            ++votes[{open.size(), file.substr(0, file.size() - path.size() - 1) + open}];
        }
    }
    std::pair<int, std::string> best;  // of nested folders, the outer one
    bool isClear = true;
    for (const auto& [place, count] : votes) {
        if (place.first != votes.begin()->first.first || count < best.first) continue;
        isClear = count > best.first || (isClear && place.second.starts_with(best.second + "/"));
        if (count > best.first) best = {count, place.second};
    }
    return isClear ? best.second : "";
}

}  // namespace

MVMediaPaths::MVMediaPaths(const std::string& project)
    : folder_(GetParentFolder(ResolveLinks(project))), own_(GetAppDataFolder()), name_(GetFileName(project)) {
    named_ = GetParentFolder(project);
    if (ResolveLinks(named_) != folder_) named_ = folder_;
    if (stat(project.c_str(), &info_) != 0) info_ = {};
}

std::string MVMediaPaths::GetStored(const std::string& file) const {
    if (file.starts_with(own_ + "/")) return file;
    if (folder_ == named_ || file.starts_with(folder_ + "/")) return MakeRelativePath(folder_, file);
    if (file.starts_with(named_ + "/")) return MakeRelativePath(named_, file);
    return MakeRelativePath(folder_, JoinPath(ResolveLinks(GetParentFolder(file)), GetFileName(file)));
}

bool MVMediaPaths::HasMovedAlone(const std::string& saved) const {
    constexpr int kLongestMs = 2000;  // the old disk may need a second to wake up, or be gone
    std::call_once(hasAsked_, [&] {
        const auto isLeft = [saved, name = name_, own = info_] {
            struct stat other;
            for (LDirectoryIterator entry(saved, "*.apj"); entry.Next();) {
                if (entry.Name() == name || stat(entry.Path().c_str(), &other) != 0) return false;
                if (other.st_size == own.st_size || other.st_mtime > own.st_mtime) return false;
            }
            return IsFolder(saved);
        };
        hasMovedAlone_ = AskDetached<bool>(kLongestMs, isLeft).value_or(false);
    });
    return hasMovedAlone_;
}

std::string MVMediaPaths::GetFile(const std::string& stored, const std::string& saved) const {
    if (stored.empty()) return stored;
    const std::string file = ResolveRelativePath(folder_, stored);
    if (saved.empty() || saved == named_) return file;
    const std::string before = ResolveRelativePath(saved, stored);
    if (HasMovedAlone(saved) && IsNamesake(file, before, info_.st_mtime)) return before;
    const std::string sketch = Transfer(file, saved, folder_);  // if the home folder has moved
    for (const std::string& path : {file, before, sketch}) {
        if (std::string found = FindFile(path); !found.empty()) return found;
    }
    // What isn't beside the project may be on a disk that isn't there now.
    return stored.starts_with("../") ? before : file;
}

void MVMediaPaths::FindMoved(MVProject& project, const std::optional<std::string>& folder) const {
    const std::string saved = folder ? *folder : FindFolderOfSaving(project, folder_);
    if (saved.empty() || saved == folder_ || saved == named_) return;
    if (!folder) {
        for (MVMediaSource* item : CollectMediaItems(project)) {
            if (item->path.empty()) continue;  // the file was cut off before it
            SetMediaPath(*item, GetFile(MakeRelativePath(folder_, item->path), saved));
        }
    }
    project.mediaBin.MapPaths([&](const std::string& file) { return GetFile(MakeRelativePath(saved, file), saved); });
}

std::function<void(MVProject&)> FindMovedMedia(const MVProject& project, const std::string& before,
                                               const std::string& now) {
    if (before.empty() || GetParentFolder(before) == GetParentFolder(now)) return {};
    std::vector<std::string> files = project.mediaBin.GetPaths();
    files.push_back(before);
    for (const MVMediaSource* item : CollectMediaItems(project)) files.push_back(item->path);
    // The old folder's disk may be gone, and the project is being saved elsewhere because of that.
    constexpr int kLongestMs = 3000;
    const auto moved = AskDetached<NewPaths>(kLongestMs, [=] { return FindMovedFiles(files, before, now); });
    if (!moved || moved->empty()) return {};
    return [moved = *moved](MVProject& state) {
        MapMediaPaths(state, [&](const std::string& file) { return GetNewPath(file, moved); });
    };
}
