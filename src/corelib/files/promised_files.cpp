/*
 * Watches a folder until a round brings no new or larger file and at least the promised number is
 * there, then moves the files if there is a destination. SizeOfArrived decides whether a file
 * counts yet, and LookAround compares its size with the one seen before. The map of sizes that
 * MovePromisedFiles holds carries this from round to round, and finally lists the paths to move.
 */
#include "corelib/files/promised_files.h"

#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <map>
#include <optional>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "corelib/files/copy.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/descriptor.h"
#include "corelib/text/format.h"

namespace {

constexpr uint32_t kRoundMs = 1000;

// Returns nothing while the file is still empty, or locked by the program that writes it.
std::optional<int64_t> SizeOfArrived(const std::string& path) {
    // Without O_NONBLOCK, opening a named pipe could wait forever.
    const LDescriptor file(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    struct stat info;
    // The shared lock is refused while a writer holds an exclusive one.
    if (!file || flock(file.Get(), LOCK_SH | LOCK_NB) != 0 || fstat(file.Get(), &info) != 0) return {};
    if (S_ISREG(info.st_mode) && info.st_size == 0) return {};
    return info.st_size;
}

// Returns true if a file has arrived or grown since the last call.
bool LookAround(LTaskContext& task, const std::string& folder, std::map<std::string, int64_t>& sizes) {
    bool changed = false;
    for (LDirectoryIterator entry(folder); entry.Next();) {
        const std::optional<int64_t> size = SizeOfArrived(entry.Path());
        if (!size) continue;
        const auto [known, isNew] = sizes.try_emplace(entry.Path(), *size);
        if (isNew) task.SetStatusLine(entry.Name(), 1);
        changed |= isNew || *size > known->second;
        known->second = *size;
    }
    return changed;
}

bool MoveFile(const std::string& from, const std::string& to) {
    if (rename(from.c_str(), to.c_str()) == 0) return true;
    // rename can't cross file systems and reports EXDEV then, so the file is copied, and the
    // original is deleted only after that succeeded.
    return errno == EXDEV && ReplaceFileSafely(from, to) && unlink(from.c_str()) == 0;
}

std::string MoveInto(LTaskContext& task, const std::string& path, const std::string& folder) {
    const std::string name = GetFileName(path);
    task.SetStatusLine(name, 1);
    const std::string to = MakeUniquePath(folder, FileTitle(name), PathExtension(name));
    if (GetFileName(to) != name)
        task.SetStatus(FormatString("\"%s\" уже существует в этой папке. Он будет переименован в \"%s\"", name, to));
    if (MoveFile(path, to)) return to;
    task.SetStatus(FormatString("Не удалось перенести \"%s\" в \"%s\"", path, to));
    return path;
}

}  // namespace

LResult MovePromisedFiles(LTaskContext& task, const LPromisedFiles& promised, std::vector<std::string>& paths) {
    paths.clear();
    task.SetStatusLine("Ожидание завершения копирования файлов...");
    std::map<std::string, int64_t> sizes;
    bool stopped = task.ShouldStop();
    // LookAround must come first, so that it runs in each round. If two files are promised and
    // come in rounds 1 and 2, round 3 ends the wait at the earliest, provided that nothing has
    // grown.
    while (!stopped && (LookAround(task, promised.folder, sizes) || sizes.size() < promised.count)) {
        // The newest file may still be growing and isn't counted: 3 known files of 4 promised give
        // 0.5.
        if (sizes.size() > 1)
            task.SetProgress(static_cast<double>(sizes.size() - 1) / static_cast<double>(promised.count));
        stopped = task.Sleep(kRoundMs);
    }
    if (stopped) {
        DeleteFolderTree(promised.folder);
        return LResult::Cancelled;
    }

    const bool moves = !promised.destination.empty();
    if (moves) task.SetStatusLine("Перенос файлов...");
    for (const auto& [path, size] : sizes) paths.push_back(moves ? MoveInto(task, path, promised.destination) : path);
    // rmdir removes only an empty folder, so files that couldn't be moved survive.
    if (moves) rmdir(promised.folder.c_str());
    return LResult::Done;
}
