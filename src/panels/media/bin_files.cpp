#include "panels/media/bin_files.h"

#include <algorithm>

#include "corelib/files/path.h"
#include "imaging/files/image_file.h"
#include "media/open.h"
#include "project/media_files.h"

namespace {

enum Field : uint16_t { kFiles = 181 };

}  // namespace

MVMediaKind GetMediaKind(const std::string& path) {
    if (IsAudioExtension(path)) return MVMediaKind::Sound;
    if (FileTypeFromExtension(PathExtension(path))) return MVMediaKind::Photo;
    return IsVideoExtension(path) ? MVMediaKind::Video : MVMediaKind::Unknown;
}

const char* GetMediaKindName(MVMediaKind kind) {
    return kind == MVMediaKind::Sound ? "Аудио" : kind == MVMediaKind::Photo ? "Фото" : "Видео";
}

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

void MVMediaBinFiles::WriteState(LChunkFile& file) const {
    file.WriteContainer(kFiles, [&] { WriteStringList(file, paths_); });
}

void MVMediaBinFiles::ReadStateField(const LChunk& field) {
    if (field.tag != kFiles) return;
    paths_.clear();
    for (const std::string& path : ReadStringList(field)) Add(path);
}
