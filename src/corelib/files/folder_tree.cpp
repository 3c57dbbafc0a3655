#include "corelib/files/folder_tree.h"

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <vector>

#include <sys/stat.h>
#include <unistd.h>

#include "corelib/files/copy.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/text/strings.h"

namespace fs = std::filesystem;

namespace {

// False for links to folders.
bool IsFolderItself(const std::string& path) {
    std::error_code error;
    return fs::is_directory(fs::symlink_status(path, error));
}

bool IsOlder(const std::string& path, int64_t time) {
    struct stat info;
    return lstat(path.c_str(), &info) == 0 && info.st_mtime <= time;
}

struct Entry {
    std::string name, path;
    bool isFolder, isLink;
};

std::vector<Entry> EntriesOf(const std::string& folder) {
    std::vector<Entry> entries;
    for (LDirectoryIterator entry(folder); entry.Next();) {
        entries.push_back({entry.Name(), entry.Path(), entry.IsFolder(), entry.IsLink()});
    }
    return entries;
}

bool CopyLink(const std::string& source, const std::string& destination) {
    std::error_code error;
    if (!IsFolderItself(destination)) unlink(destination.c_str());
    fs::copy_symlink(source, destination, error);
    return !error;
}

bool CopyFolder(const std::string& source, const std::string& destination, const std::string& wholeCopy) {
    if (!IsFolder(source) || (!IsFolder(destination) && !CreateFolderTree(destination))) return false;
    bool complete = true;
    for (const Entry& entry : EntriesOf(source)) {
        std::error_code error;
        // Skips the copy if it is inside the source.
        if (entry.isFolder && fs::equivalent(entry.path, wholeCopy, error)) continue;
        const std::string copy = JoinPath(destination, entry.name);
        complete &= entry.isFolder ? CopyFolder(entry.path, copy, wholeCopy)
                    : entry.isLink ? CopyLink(entry.path, copy)
                                   : ReplaceFileSafely(entry.path, copy);
    }
    return complete;
}

bool DeleteOlderThan(LTaskContext& task, const std::string& folder, int64_t time) {
    const std::vector<Entry> entries = EntriesOf(folder);
    const double share = 1.0 / static_cast<double>(std::max<size_t>(entries.size(), 1));
    double progress = 0;
    for (const auto& [name, path, isFolder, isLink] : entries) {
        if (task.ShouldStop()) return false;
        const bool isOld = IsOlder(path, time);  // checked first, since deleting files changes the time of their folder
        if (isFolder) {
            LRangeTaskContext inner(task, progress, share);
            if (!DeleteOlderThan(inner, path, time)) return false;
            if (isOld) rmdir(path.c_str());
        } else if (isOld && (isLink || !IsFileLocked(path))) {
            unlink(path.c_str());
        }
        task.SetProgress(progress += share);
    }
    return true;
}

}  // namespace

LDirectoryIterator::LDirectoryIterator(const std::string& folder, std::string_view pattern)
    : pattern_(MakeLowerCase(std::string(pattern))) {
    std::error_code error;
    next_ = fs::directory_iterator(folder, error);
}

bool LDirectoryIterator::Next() {
    while (next_ != fs::directory_iterator()) {
        entry_ = *next_;
        name_ = entry_.path().filename();
        std::error_code error;
        next_.increment(error);  // moves on now, since the caller may delete the entry
        if (pattern_.empty()) return true;
        if (!name_.starts_with("__MACOSX") && WildcardMatch(pattern_, MakeLowerCase(name_))) return true;
    }
    return false;
}

bool LDirectoryIterator::IsFolder() const {
    std::error_code error;
    return !IsLink() && entry_.is_directory(error);
}

bool LDirectoryIterator::IsLink() const {
    std::error_code error;
    return entry_.is_symlink(error);
}

bool CreateFolderTree(const std::string& folder, int permissions) {
    const auto mode = static_cast<mode_t>(permissions);
    if (mkdir(folder.c_str(), mode) == 0) return true;
    const std::string parent = GetParentFolder(folder);
    if (errno != ENOENT || parent.empty()) return false;
    if (!CreateFolderTree(parent, permissions) && !IsFolder(parent)) return false;
    // For "a/", the parent "a" is the same folder, which exists now.
    return mkdir(folder.c_str(), mode) == 0 || errno == EEXIST;
}

bool DeleteFolderTree(const std::string& folder) {
    if (!IsFolderItself(folder)) return false;
    for (LDirectoryIterator entry(folder); entry.Next();) {
        entry.IsFolder() ? DeleteFolderTree(entry.Path()) : unlink(entry.Path().c_str()) == 0;
    }
    return rmdir(folder.c_str()) == 0;
}

bool DeleteFolderFiles(const std::string& folder) {
    for (LDirectoryIterator entry(folder); entry.Next();) {
        if (!entry.IsFolder()) unlink(entry.Path().c_str());
    }
    return rmdir(folder.c_str()) == 0;
}

bool CopyFolderTree(const std::string& source, const std::string& destination) {
    return CopyFolder(source, destination, destination);
}

void MakeTreeWritable(const std::string& path) {
    struct stat info;
    if (lstat(path.c_str(), &info) != 0 || S_ISLNK(info.st_mode)) return;
    chmod(path.c_str(), (info.st_mode & 0777) | (S_ISDIR(info.st_mode) ? 0700 : 0600));
    for (const Entry& entry : EntriesOf(path)) MakeTreeWritable(entry.path);
}

LResult DeleteFilesOlderThan(LTaskContext& task, const std::string& folder, int64_t seconds) {
    if (!IsFolder(folder)) return LResult::Failed;
    task.SetStatusLine("Пожалуйста, подождите.");
    return DeleteOlderThan(task, folder, time(nullptr) - seconds) ? LResult::Done : LResult::Cancelled;
}
