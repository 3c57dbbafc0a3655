#include "corelib/os/components.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <functional>
#include <mutex>
#include <string_view>
#include <vector>

#include <dlfcn.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include "corelib/files/copy.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/files/zip_archive.h"
#include "corelib/os/folders.h"
#include "corelib/text/strings.h"

namespace {

struct Component {
    std::string_view id;
    bool isLibrary;
    std::array<std::string_view, 2> files;  // FindComponent returns the first one
};
constexpr Component kComponents[] = {
    {"ffmpeg-tool", false, {"ffmpeg"}},
    {"lame", true, {"libmp3lame.so.0"}},
    {"webp", false, {"dwebp", "cwebp"}},
};

Component ComponentOf(const std::string& id) {
    for (const Component& component : kComponents) {
        if (component.id == id) return component;
    }
    return {id, false, {id}};
}

// The library stays loaded, since the caller is about to use it.
bool IsLibrary(const std::string& name) { return dlopen(name.c_str(), RTLD_LAZY | RTLD_LOCAL) != nullptr; }

// Tools that every user may change aren't safe to run.
bool IsTool(const std::string& path) {
    struct stat info;
    return stat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode) && !(info.st_mode & S_IWOTH) &&
           access(path.c_str(), X_OK) == 0;
}

std::vector<std::string> FoldersOf(const std::string& id) {
    std::vector<std::string> folders = {JoinPath(GetComponentsFolder(), id)};
    const char* path = getenv("PATH");
    for (std::string_view rest = path ? path : ""; !rest.empty(); rest.remove_prefix(!rest.empty())) {
        const std::string_view folder = TakeUntil(rest, ":");
        if (folder.starts_with('/')) folders.emplace_back(folder);
    }
    return folders;
}

bool CopyInto(LTaskContext& task, const std::string& source, const std::string& folder, const std::string& id) {
    if (IsFolder(source)) return CopyFolderTree(source, folder);
    if (EqualNoCase(PathExtension(source), ".zip")) return ExtractZipArchive(task, source, folder) == LResult::Done;
    return ReplaceFileSafely(source, JoinPath(folder, id));
}

struct Notice {
    std::string licence, credits;
};
std::mutex noticesLock;
std::vector<Notice>& Notices() {
    static std::vector<Notice> all;
    return all;
}

void Join(std::string& text, const std::string& more) {
    if (more.empty()) return;
    if (!text.empty()) text += "\r\n\r\n===================\r\n\r\n";
    text += more;
}

}  // namespace

std::string FindComponent(const std::string& id) {
    const Component component = ComponentOf(id);
    const std::string first(component.files[0]);
    const auto hasAll = [&](const std::function<bool(const std::string& file)>& isThere) {
        return std::all_of(component.files.begin(), component.files.end(),
                           [&](std::string_view file) { return file.empty() || isThere(std::string(file)); });
    };
    if (component.isLibrary) return hasAll(IsLibrary) ? first : std::string();
    for (const std::string& folder : FoldersOf(id)) {
        if (hasAll([&](const std::string& file) { return IsTool(JoinPath(folder, file)); }))
            return JoinPath(folder, first);
    }
    return {};
}

std::string GetComponentsFolder() { return MakeAppDataSubfolder("Components"); }
std::string GetBundledComponentsFolder() { return JoinPath(GetResourcesFolder(), "components"); }

void InstallBundledComponents(LTaskContext& task, const std::string& bundled) {
    if (!LDirectoryIterator(bundled).Next()) return;
    const LInterProcessLock lock("components");
    for (LDirectoryIterator entry(bundled); entry.Next() && !task.ShouldStop();) {
        const std::string id = FileTitle(entry.Name());
        if (!FindComponent(id).empty()) continue;
        // The component is copied to a temporary folder first, so that nobody finds an incomplete one.
        const std::string half = MakeTemporaryFolder(GetComponentsFolder());
        const std::string place = JoinPath(GetComponentsFolder(), id);
        bool installed = CopyInto(task, entry.Path(), half, id);
        if (installed) {
            DeleteFolderTree(place);  // may hold a damaged component
            installed = rename(half.c_str(), place.c_str()) == 0;
        }
        if (!installed) DeleteFolderTree(half);
    }
}

void RegisterNotice(const std::string& licence, const std::string& credits) {
    std::lock_guard guard(noticesLock);
    Notices().push_back({licence, credits});
}

void JoinNotices(std::string& licences, std::string& credits) {
    std::lock_guard guard(noticesLock);
    for (auto notice = Notices().rbegin(); notice != Notices().rend(); ++notice) {
        Join(licences, notice->licence);
        Join(credits, notice->credits);
    }
}
