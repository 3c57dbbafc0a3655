// The project files that were opened or saved most recently, the latest first. They are stored in the settings.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "corelib/text/dates.h"

class LRecentFileList {
public:
    static constexpr size_t kMost = 10;

    std::vector<std::string> GetFiles() const;
    void AddRecentFile(const std::string& path);  // a file that is already listed moves to the front
    void RemoveRecentFile(size_t index);
    void Clear() { Store({}); }

    std::function<void()> onChange;

private:
    void Store(const std::vector<std::string>& files);
};

LDateTime GetTimeOfChange(const std::string& path);  // 0 if the file isn't accessible
LDateTime GetTimeOfBirth(const std::string& path);   // 0 if the disk doesn't know it
// The time of change of files that may be on a disk in a network. Nothing if the disk doesn't answer soon.
std::optional<LDateTime> AskForTimeOfChange(const std::string& path);
