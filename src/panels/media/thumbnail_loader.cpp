/*
 * Makes previews of media files on a background thread and hands them to the thread that asks for
 * them. Find returns a finished preview, or queues the path and starts the thread if it isn't
 * working. Work takes paths from the queue one by one and posts each result back, where it is
 * stored and `ready_` is called. The lock guards just the queue and `isWorking_`; the previews and
 * the set of asked paths are left to the asking thread.
 */
#include "panels/media/thumbnail_loader.h"

#include "imaging/files/image_file.h"
#include "media/open.h"
#include "paint/image_painter.h"
#include "panels/media/bin_files.h"
#include "project/thumbnails.h"

namespace {

std::string GetPhotoThumbnail(MVManagerFileCache& cache, const std::string& path) {
    // The lambda runs if the cache has no large thumbnail yet, and writes one to the path it is
    // given.
    return cache.FindOrMake(path, MVCacheKind::LargeThumbnail, [&](const std::string& made) {
        LImageBuffer photo;
        LSize whole;
        LPlainTaskContext task;
        return LoadSmallerImageFile(task, photo, path, kLargeThumbnailSize, whole) == LResult::Done &&
               SaveThumbnail(MakeLargeThumbnail(photo), made);
    });
}

LImageBuffer GetThumbnail(LTaskContext& task, MVManagerFileCache& cache, const std::string& path) {
    const MVMediaKind kind = GetMediaKind(path);
    const std::string file =
        kind == MVMediaKind::Photo ? GetPhotoThumbnail(cache, path) : cache.Find(path, MVCacheKind::Thumbnail);
    LImageBuffer image;
    // A cached file that can't be read counts as missing, so a video then gets a new thumbnail and
    // other files get an empty image.
    if (!file.empty() && LoadImageFile(image, file)) return image;
    // A sound gets its image when it is first used.
    return kind == MVMediaKind::Video ? MakeVideoThumbnail(task, OpenMediaSource(path)) : LImageBuffer();
}

int64_t GetVideoDuration(MVManagerFileCache& cache, const std::string& path) {
    LMediaInfoRecord info;  // known of loaded files; some videos must be read completely to find their length
    const std::string known = cache.Find(path, MVCacheKind::MediaInfo);
    // A cached length of 0 counts as unknown, and the file is probed instead.
    const bool isKnown = !known.empty() && ReadMediaInfo(known, info) && info.duration > 0;
    return isKnown ? info.duration : ProbeMediaDurationMs(path);
}

}  // namespace

MVThumbnailLoader::MVThumbnailLoader(MVManagerFileCache& cache, std::function<void(const std::string& path)> ready)
    : cache_(cache), ready_(std::move(ready)) {}

const MVMediaPreview* MVThumbnailLoader::Find(const std::string& path) {
    if (const auto found = previews_.find(path); found != previews_.end()) return &found->second;
    // A path that is already queued or in work isn't queued again, however often a repaint asks
    // for it.
    if (!asked_.insert(path).second) return nullptr;
    const std::lock_guard guard(lock_);
    waiting_.push_back(path);
    if (!isWorking_) {
        // Waiting here while holding the lock can't block: Work clears `isWorking_` under the same
        // lock and needs it no more before it returns.
        thread_.StopAndWait();  // the thread has finished its work
        isWorking_ = thread_.StartThread([this](LTaskContext& task) { Work(task); }, LThreadPriority::Background);
    }
    return nullptr;
}

void MVThumbnailLoader::Work(LTaskContext& task) {
    while (!task.ShouldStop()) {
        std::string path;
        {
            const std::lock_guard guard(lock_);
            // Set under the lock together with the look at the queue. Otherwise a path could be
            // queued just as the thread ends, and nobody would take it.
            isWorking_ = !waiting_.empty();
            if (!isWorking_) return;
            path = std::move(waiting_.front());
            waiting_.pop_front();
        }
        MVMediaPreview preview;
        const LImageBuffer image = GetThumbnail(task, cache_, path);
        // The second argument tells how many times wider the image is than a plain thumbnail: 2
        // for one of twice that width.
        if (image.HasPixels()) preview.image = MakeImage(image, image.GetWidth() / kThumbnailSize.width);
        if (GetMediaKind(path) == MVMediaKind::Video) preview.duration = GetVideoDuration(cache_, path);
        // A preview is stored even if it has no image, so Find returns it and a file without a
        // picture isn't tried again and again.
        notify_.PostNotifyData([this, path, preview] {
            previews_[path] = preview;
            asked_.erase(path);
            ready_(path);
        });
    }
}
