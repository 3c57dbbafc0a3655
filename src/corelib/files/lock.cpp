#include "corelib/files/lock.h"

#include <cerrno>
#include <limits>

#include <sys/stat.h>
#include <unistd.h>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"

namespace {

// False if the disk doesn't support locks.
bool IsLockedElsewhere(LFile& file, bool wantsToWrite) {
    return file.IsOpen() && !file.Lock(wantsToWrite, 0) && errno == EWOULDBLOCK;
}

// False if the last owner of the lock has deleted the file since it was opened.
bool IsStillAt(const std::string& path, const LFile& file) {
    struct stat opened, there;
    return fstat(file.Descriptor(), &opened) == 0 && stat(path.c_str(), &there) == 0 && opened.st_ino == there.st_ino;
}

}  // namespace

bool IsFileLocked(const std::string& path) {
    LFile file;
    file.Open(path, LFile::Read);
    return IsLockedElsewhere(file, true);
}

bool IsFileBeingWritten(const std::string& path) {
    LFile file;
    file.Open(path, LFile::Read);
    return IsLockedElsewhere(file, false);
}

bool IsFolderWritable(const std::string& folder) {
    LSaveFile probe;  // if the program is killed now, the next save cleans up
    return probe.Open(JoinPath(folder, "probe"));
}

bool LLockFile::Acquire(const std::string& path) {
    Release();
    const std::string lockPath = ChangeFileExtension(path, ".lck");
    do {
        if (!file_.Open(lockPath, LFile::Update)) return true;
        if (IsLockedElsewhere(file_, true)) {
            file_.Close();
            return false;
        }
    } while (!IsStillAt(lockPath, file_));
    path_ = lockPath;
    return true;
}

void LLockFile::Release() {
    if (file_.IsOpen()) unlink(path_.c_str());
    file_.Close();
}

LFolderLock::LFolderLock(const std::string& folder, int timeoutMs) {
    if (file_.Open(JoinPath(folder, ".lock"), LFile::Update, 0600)) file_.Lock(true, timeoutMs);
}

LInterProcessLock::LInterProcessLock(const std::string& name) {
    constexpr int kForEver = std::numeric_limits<int>::max();
    if (file_.Open(JoinPath(GetRuntimeFolder(), name, ".lock"), LFile::Update, 0600)) file_.Lock(true, kForEver);
}
