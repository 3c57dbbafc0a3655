/*
 * Holds one open file for each path, guarded by a mutex; dropping the entry gives up the lock.
 */
#include "project/locked_files.h"

#include <cerrno>

bool LFileLocker::Lock(const std::string& path) {
    const std::lock_guard guard(lock_);
    if (files_.contains(path)) return true;
    LFile file;
    if (!file.Open(path, LFile::Read)) return false;
    if (!file.Lock(false, 0) && errno == EWOULDBLOCK) return false;  // other errors: the file system has no locks
    // Without lock support, the file is still kept and counts as locked.
    files_.emplace(path, std::move(file));
    return true;
}

void LFileLocker::UnlockAllBut(const std::set<std::string>& paths) {
    const std::lock_guard guard(lock_);
    std::erase_if(files_, [&](const auto& file) { return !paths.contains(file.first); });
}
