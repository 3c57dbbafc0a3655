#include "project/backup.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <map>

#include <fcntl.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include "audio/files/imports.h"
#include "corelib/files/copy.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/settings/variants.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "corelib/threads/detached_work.h"
#include "corelib/threads/failure.h"
#include "project/project_items.h"

namespace {

// Shares of the whole progress.
constexpr double kSaved = 0.1, kLoaded = 0.2, kChecked = 0.3, kCopied = 0.9;
constexpr int kMostNamesakes = 999;

using Copies = std::map<std::string, std::string>;  // from source to destination

uint64_t GetSize(const std::string& path) {  // of a file, or of everything in a folder
    std::error_code error;
    if (!IsFolder(path)) {
        const uintmax_t size = std::filesystem::file_size(path, error);
        return error ? 0 : size;
    }
    uint64_t size = 0;
    for (LDirectoryIterator entry(path); entry.Next();) size += entry.IsLink() ? 0 : GetSize(entry.Path());
    return size;
}

bool HasRoomFor(const std::string& folder, uint64_t bytes) {
    struct statvfs volume;
    return statvfs(folder.c_str(), &volume) == 0 && uint64_t{volume.f_frsize} * volume.f_bavail > bytes;
}

// The folder with the sound of a multitrack project, which refers to it by name; "" for other files.
std::string GetSoundFolder(const std::string& media) {
    const std::string folder = EqualNoCase(PathExtension(media), ".aup") ? FindMultitrackFolder(media) : "";
    return IsFolder(folder) ? folder : "";
}

// USB sticks refuse these characters.
std::string MakePortable(std::string name) {
    std::ranges::replace_if(
        name, [](char c) { return (c >= 0 && c < ' ') || strchr(R"(\:*?"<>|)", c); }, '_');
    return name;
}

// "Море.mp4", or "Море - 1.mp4" if the first one exists; "" if there are too many.
std::string FindFreePath(const std::string& folder, const std::string& source) {
    const std::string title = MakePortable(FileTitle(source)), extension = MakePortable(PathExtension(source));
    std::string path = JoinPath(folder, title, extension);
    for (int i = 1; FileExists(path); ++i) {
        if (i > kMostNamesakes) return "";
        path = JoinPath(folder, FormatString("%s - %i", title, i), extension);
    }
    return path;
}

LResult CopyFiles(LTaskContext& task, const std::string& folder, Copies& copies) {
    const double share = (kCopied - kChecked) / static_cast<double>(copies.size());
    double done = kChecked;
    for (auto& [source, copy] : copies) {
        if (task.ShouldStop()) return LResult::Cancelled;
        task.SetStatusLine(FormatString("Резервное копирование: %s", FileTitle(source)));
        LRangeTaskContext copying(task, done, share);
        const LResult result = CopyMediaFile(copying, source, folder, copy);
        if (result == LResult::Cancelled) return result;
        if (result != LResult::Done)
            return Fail(task, FormatString("Не удается скопировать файл %s в резервную папку", source));
        done += share;
    }
    return LResult::Done;
}

// The copies may still be on their way to a slow disk, such as a USB stick that is pulled out as soon as we are done.
LResult FinishWriting(LTaskContext& task, const std::string& folder) {
    return RunDetached(task, [folder](const std::atomic<bool>&) {
        const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        const bool isDone = descriptor >= 0 && syncfs(descriptor) == 0;
        close(descriptor);
        return isDone;
    });
}

}  // namespace

LResult CopyMediaFile(LTaskContext& task, const std::string& source, const std::string& folder, std::string& copy) {
    std::string place = folder;
    if (const std::string sound = GetSoundFolder(source); !sound.empty()) {
        if (FileExists(JoinPath(place, GetFileName(sound)))) place = FindFreePath(folder, FileTitle(source));
        if (place.empty() || !CopyFolderTree(sound, JoinPath(place, GetFileName(sound)))) return LResult::Failed;
    }
    copy = FindFreePath(place, source);
    return copy.empty() ? LResult::Failed : CopyFileWithProgress(task, source, copy);
}

LResult BackupProject(LTaskContext& task, const MVProject& project, const MVProjectUi* ui, const std::string& folder,
                      const std::string& title) {
    task.SetStatusLine("Подготовка файла проекта к резервному копированию...");
    const std::string path = JoinPath(folder, MakePortable(title), ".apj");
    const std::string notSaved = FormatString("Не удается сохранить файл проекта %s.", path);
    if (!SaveProject(path, project, {.ui = ui})) return Fail(task, notSaved);
    task.SetProgress(kSaved);

    // Works on a copy from here on: the open project keeps its media paths, and events may change it meanwhile.
    MVProject copy;
    std::string uiBlock;
    LRangeTaskContext loading(task, kSaved, kLoaded - kSaved);
    const LResult loaded = LoadProjectKeepingUiBlock(loading, path, copy, uiBlock);
    if (loaded == LResult::Cancelled) return loaded;
    if (loaded != LResult::Done) {
        return Fail(task, FormatString("Не удается открыть файл проекта в резервной папке %s.", path));
    }

    task.SetStatusLine("", 1);
    task.SetStatusLine("Проверка файлов проекта...");
    Copies copies;
    uint64_t needed = 2 * GetSize(path);  // it will be saved again beside the old file
    const auto add = [&](const std::string& media) {
        if (copies.try_emplace(media).second) needed += GetSize(media) + GetSize(GetSoundFolder(media));
    };
    for (const MVMediaSource* item : CollectMediaItems(copy)) add(item->path);
    if (IsVariantOn("Mediabin")) {  // else users can't see which other files it lists, perhaps those of other people
        for (const std::string& media : copy.mediaBin.GetPaths()) {
            if (FileExists(media)) add(media);  // the project can do without others
        }
    }
    if (!HasRoomFor(folder, needed)) {
        return Fail(task, "Недостаточно свободного места на выбранном диске для резервного копирования этого проекта.");
    }
    task.SetProgress(kChecked);

    if (const LResult result = CopyFiles(task, folder, copies); result != LResult::Done) return result;
    task.SetStatusLine("", 1);
    MapMediaPaths(copy, [&](const std::string& media) {
        const auto found = copies.find(media);
        return found == copies.end() ? media : found->second;
    });
    if (task.ShouldStop()) return LResult::Cancelled;
    task.SetProgress(kCopied);
    task.SetStatusLine("Резервное копирование файла проекта");
    if (!SaveProjectWithUiBlock(path, copy, uiBlock, true)) return Fail(task, notSaved);
    const LResult written = FinishWriting(task, folder);
    if (written == LResult::Failed) return Fail(task, FormatString("Диск не принимает данные:\n%s", folder));
    if (written == LResult::Cancelled) return written;
    task.SetProgress(1);
    task.SetStatusLine("Резервное копирование завершено");
    return LResult::Done;
}
