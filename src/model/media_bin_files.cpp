#include "model/media_bin_files.h"

#include <algorithm>

bool MVMediaBinFiles::Contains(const std::string& path) const {
    return std::ranges::find(paths_, path) != paths_.end();
}

void MVMediaBinFiles::Add(const std::string& path) {
    if (!path.empty() && !Contains(path)) paths_.push_back(path);
}

void MVMediaBinFiles::Remove(const std::vector<int>& places) {
    int place = 0;
    std::erase_if(paths_, [&](const std::string&) { return std::ranges::find(places, place++) != places.end(); });
}

void MVMediaBinFiles::Replace(const std::string& path, const std::string& by) {
    const bool isNew = !Contains(by);
    const auto place = std::ranges::find(paths_, path);
    if (place == paths_.end()) return;
    if (isNew) {
        *place = by;
    } else {
        paths_.erase(place);
    }
}
