// Creates thumbnails of media files in a background thread, and keeps them. Photos first show the small image of the
// file cache; when every file has an image, sharper ones follow.
//
//   MVThumbnailLoader thumbnails_{session.GetFileCache(), [this](const std::string& path) { ShowThumbnail(path); }};
//   const platform::Image* image = thumbnails_.Find(path);    null while it isn't ready
#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "platform/image.h"
#include "project/file_cache.h"

class MVThumbnailLoader {
public:
    MVThumbnailLoader(MVManagerFileCache& cache, std::function<void(const std::string& path)> ready);

    const platform::Image* Find(const std::string& path);  // an empty image if the file has none
    void Forget(const std::string& path) { images_.erase(path); }
    void Clear() { images_.clear(); }

private:
    void Work(LTaskContext& task);

    MVManagerFileCache& cache_;
    const std::function<void(const std::string&)> ready_;
    std::unordered_map<std::string, platform::Image> images_;
    std::unordered_set<std::string> asked_;  // files whose thumbnails are being created

    std::mutex lock_;
    std::deque<std::string> waiting_, blurred_;  // `blurred_`: photos that have only their small image so far
    bool isWorking_ = false;                     // true while the thread will still check `waiting_`
    LQueuedNotifyDataHandler notify_;
    LThread thread_;
};
