// Locks files while the program uses them, so that other programs that respect locks don't change them. [any thread]
#pragma once

#include <map>
#include <mutex>
#include <set>
#include <string>

#include "corelib/files/file.h"

class LFileLocker {
public:
    bool Lock(const std::string& path);  // false: it can't be read, or another program is writing it
    void UnlockAll() { UnlockAllBut({}); }
    void UnlockAllBut(const std::set<std::string>& paths);

private:
    std::mutex lock_;
    std::map<std::string, LFile> files_;
};
