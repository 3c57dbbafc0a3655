// Keeps files open for as long as the program uses them: other programs that ask for the lock don't change them
// meanwhile. [any thread]
#pragma once

#include <map>
#include <mutex>
#include <string>

#include "corelib/files/file.h"

class LFileLocker {
public:
    bool Lock(const std::string& path);  // false: it can't be read, or another program writes it
    void UnlockAll();

private:
    std::mutex lock_;
    std::map<std::string, LFile> files_;
};
