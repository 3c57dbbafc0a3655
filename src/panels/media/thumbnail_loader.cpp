#include "panels/media/thumbnail_loader.h"

#include <unistd.h>

#include "imaging/files/image_file.h"
#include "media/open.h"
#include "paint/image_painter.h"
#include "panels/media/bin_files.h"
#include "project/thumbnails.h"

namespace {

LImageBuffer FindThumbnail(MVManagerFileCache& cache, const std::string& path) {
    LImageBuffer image;
    const std::string known = cache.Find(path, MVCacheKind::Thumbnail);
    return !known.empty() && LoadImageFile(image, known) ? std::move(image) : LImageBuffer();
}

void KeepThumbnail(MVManagerFileCache& cache, const std::string& path, const LImageBuffer& image) {
    const std::string made = cache.MakeCacheFileName(path, MVCacheKind::Thumbnail);
    if (made.empty()) return;
    if (SaveImageFile(image, made)) {
        cache.Add(made);
    } else {
        unlink(made.c_str());
    }
}

// Returns a sharp image if it is made from the file itself, not from the cache.
LImageBuffer MakeThumbnail(LTaskContext& task, MVManagerFileCache& cache, const std::string& path) {
    LImageBuffer photo;
    switch (GetMediaKind(path)) {
        case MVMediaKind::Photo:
            if (!LoadImageFile(photo, path)) return {};
            if (cache.Find(path, MVCacheKind::Thumbnail).empty()) KeepThumbnail(cache, path, MakeImageThumbnail(photo));
            return MakeLargeThumbnail(photo);
        case MVMediaKind::Video: return MakeVideoThumbnail(task, OpenMediaSource(path));
        default: return {};  // a sound gets its image when it is first used
    }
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
        thread_.StopAndWait();  // the thread has finished its work
        isWorking_ = thread_.StartThread([this](LTaskContext& task) { Work(task); }, LThreadPriority::Background);
    }
    return nullptr;
}

void MVThumbnailLoader::Work(LTaskContext& task) {
    while (!task.ShouldStop()) {
        std::string path;
        bool isBlurred = false;
        {
            const std::lock_guard guard(lock_);
            isBlurred = waiting_.empty();
            std::deque<std::string>& next = isBlurred ? blurred_ : waiting_;
            isWorking_ = !next.empty();
            if (!isWorking_) return;
            path = std::move(next.front());
            next.pop_front();
        }
        LImageBuffer image = isBlurred ? LImageBuffer() : FindThumbnail(cache_, path);
        if (!image.HasPixels()) {
            image = MakeThumbnail(task, cache_, path);
            if (isBlurred && !image.HasPixels()) continue;  // the file no longer exists
        } else if (GetMediaKind(path) == MVMediaKind::Photo) {
            const std::lock_guard guard(lock_);
            blurred_.push_back(path);
        }
        const platform::Image picture =
            image.HasPixels() ? MakeImage(image, image.GetWidth() / kThumbnailSize.width) : platform::Image();
        notify_.PostNotifyData([this, path, picture] {
            images_[path] = picture;
            asked_.erase(path);
            ready_(path);
        });
    }
}
