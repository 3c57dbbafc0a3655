// Which of several processes may use a file. Locks are advisory: they bind only those who ask.
#pragma once

#include <string>

#include "corelib/files/file.h"

bool IsFileLocked(const std::string& path);        // somebody uses it
bool IsFileBeingWritten(const std::string& path);  // by somebody who lets nobody else use it
bool IsFolderWritable(const std::string& folder);  // tried with a real file

// Held by one process at a time, for as long as it lives: reserves a name such as "Temp1" for one of them.
class LLockFile {
public:
    LLockFile() = default;
    LLockFile(const LLockFile&) = delete;
    LLockFile& operator=(const LLockFile&) = delete;
    ~LLockFile() { Release(); }

    // Takes the path's name with ".lck" for its extension. False only when another holder has it; true also in a folder
    // where no lock can be made.
    bool Acquire(const std::string& path);
    void Release();

private:
    std::string path_;
    LFile file_;
};

// Held while a file is read, changed and written back, by one process and one thread at a time. Waits for `timeoutMs`
// at most and then goes on without the lock, since a process that hangs must not stop the others for good.
class LFolderLock {
public:
    explicit LFolderLock(const std::string& folder, int timeoutMs = 10'000);

private:
    LFile file_;
};

// For what only one process of this user may do at a time. Waits until the others are done, or have died.
class LInterProcessLock {
public:
    explicit LInterProcessLock(const std::string& name);

private:
    LFile file_;
};
