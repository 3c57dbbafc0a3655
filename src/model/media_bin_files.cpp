/*
 * Keeps a list of paths free of empty and repeated entries, also in MapPaths, which refills it
 * through Add.
 */
#include "model/media_bin_files.h"

#include <algorithm>
#include <utility>

bool MVMediaBinFiles::Contains(const std::string& path) const {
    return std::ranges::find(paths_, path) != paths_.end();
}

void MVMediaBinFiles::Add(const std::string& path) {
    if (!path.empty() && !Contains(path)) paths_.push_back(path);
}

void MVMediaBinFiles::Remove(const std::vector<int>& places) {
    int place = 0;
    // Places count in the list before the removal: {2, 0} leaves b of a, b, c.
    std::erase_if(paths_, [&](const std::string&) { return std::ranges::find(places, place++) != places.end(); });
}

void MVMediaBinFiles::MapPaths(const std::function<std::string(const std::string& path)>& map) {
    for (const std::string& path : std::exchange(paths_, {})) Add(map(path));
}
