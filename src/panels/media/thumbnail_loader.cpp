#include "panels/media/thumbnail_loader.h"

#include <unistd.h>

#include "imaging/files/image_file.h"
#include "media/open.h"
#include "paint/image_painter.h"
#include "panels/media/bin_files.h"
#include "project/thumbnails.h"

namespace {

LImageBuffer MakeThumbnail(LTaskContext& task, const std::string& path) {
    LImageBuffer image;
    switch (GetMediaKind(path)) {
        case MVMediaKind::Photo: return LoadImageFile(image, path) ? MakeImageThumbnail(image) : LImageBuffer();
        case MVMediaKind::Video: return MakeVideoThumbnail(task, OpenMediaSource(path));
        default: return {};  // a sound has one once it has been used
    }
}

LImageBuffer FindOrMakeThumbnail(LTaskContext& task, MVManagerFileCache& cache, const std::string& path) {
    LImageBuffer image;
    const std::string known = cache.Find(path, MVCacheKind::Thumbnail);
    if (!known.empty() && LoadImageFile(image, known)) return image;
    const bool isPhoto = GetMediaKind(path) == MVMediaKind::Photo;  // that of a film also shows its sound
    const std::string made = isPhoto ? cache.MakeCacheFileName(path, MVCacheKind::Thumbnail) : "";
    image = MakeThumbnail(task, path);
    if (made.empty()) return image;
    if (image.HasPixels() && SaveImageFile(image, made)) {
        cache.Add(made);
    } else {
        unlink(made.c_str());
    }
    return image;
}

}  // namespace

MVThumbnailLoader::MVThumbnailLoader(MVManagerFileCache& cache, std::function<void(const std::string& path)> ready)
    : cache_(cache), ready_(std::move(ready)) {}

const platform::Image* MVThumbnailLoader::Find(const std::string& path) {
    if (const auto found = images_.find(path); found != images_.end()) return &found->second;
    if (!asked_.insert(path).second) return nullptr;
    const std::lock_guard guard(lock_);
    waiting_.push_back(path);
    if (!isWorking_) {
        thread_.StopAndWait();  // it has nothing left to do
        isWorking_ = thread_.StartThread([this](LTaskContext& task) { Work(task); }, LThreadPriority::Background);
    }
    return nullptr;
}

void MVThumbnailLoader::Work(LTaskContext& task) {
    while (!task.ShouldStop()) {
        std::string path;
        {
            const std::lock_guard guard(lock_);
            isWorking_ = !waiting_.empty();
            if (!isWorking_) return;
            path = std::move(waiting_.front());
            waiting_.pop_front();
        }
        const LImageBuffer image = FindOrMakeThumbnail(task, cache_, path);
        const platform::Image picture = image.HasPixels() ? MakeImage(image) : platform::Image();
        notify_.PostNotifyData([this, path, picture] {
            images_[path] = picture;
            asked_.erase(path);
            ready_(path);
        });
    }
}
