// The media files that the user has collected for a project, in the order in which they were added.
#pragma once

#include <functional>
#include <string>
#include <vector>

class MVMediaBinFiles {
public:
    const std::vector<std::string>& GetPaths() const { return paths_; }
    bool Contains(const std::string& path) const;

    void Add(const std::string& path);            // does nothing if the file is in the list already
    void Remove(const std::vector<int>& places);  // `places` are indexes in any order; invalid ones are ignored
    void MapPaths(const std::function<std::string(const std::string& path)>& map);  // for files that have moved

private:
    std::vector<std::string> paths_;
};
