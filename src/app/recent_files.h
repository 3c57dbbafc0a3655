// The project files that were opened or saved last, the latest first. Kept in the settings.
#pragma once

#include <functional>
#include <string>
#include <vector>

class LRecentFileList {
public:
    static constexpr size_t kMost = 10;

    std::vector<std::string> GetFiles() const;
    void AddRecentFile(const std::string& path);  // or puts it first again
    void RemoveRecentFile(size_t index);

    std::function<void()> onChange;

private:
    void Store(const std::vector<std::string>& files);
};
