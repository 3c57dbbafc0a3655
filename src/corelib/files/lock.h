// Lets several processes agree on who may use a file. The locks are advisory: only programs that check them are
// affected.
#pragma once

#include <string>

#include "corelib/files/file.h"

bool IsFileLocked(const std::string& path);        // true if another process uses the file
bool IsFileBeingWritten(const std::string& path);  // true if another process has locked the file exclusively
bool IsFolderWritable(const std::string& folder);  // tries it with a temporary file

// A lock that one process holds while this object exists. It reserves a name such as "Temp1".
class LLockFile {
public:
    LLockFile() = default;
    LLockFile(const LLockFile&) = delete;
    LLockFile& operator=(const LLockFile&) = delete;
    ~LLockFile() { Release(); }

    // Locks the path with the extension ".lck". Returns false only if another process has the lock; returns true in
    // folders that don't support locks.
    bool Acquire(const std::string& path);
    void Release();

private:
    std::string path_;
    LFile file_;
};

// Protects a file while it is read, changed and written back, against other processes and threads. After `timeoutMs` it
// continues without the lock, since a process that hangs must not block the others forever.
class LFolderLock {
public:
    explicit LFolderLock(const std::string& folder, int timeoutMs = 10'000);

private:
    LFile file_;
};

// For work that only one process of this user may do at a time. Waits until the others are done or have ended.
class LInterProcessLock {
public:
    explicit LInterProcessLock(const std::string& name);

private:
    LFile file_;
};
