// Images of media files, made one after the other on a thread of its own, and kept. The file cache has small ones:
// photos show these until all files have an image, then sharp ones.
//
//   MVThumbnailLoader thumbnails_{session.GetFileCache(), [this](const std::string& path) { ShowThumbnail(path); }};
//   const platform::Image* image = thumbnails_.Find(path);    null: it comes later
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

    const platform::Image* Find(const std::string& path);  // an empty one: there is nothing to show
    void Forget(const std::string& path) { images_.erase(path); }
    void Clear() { images_.clear(); }

private:
    void Work(LTaskContext& task);

    MVManagerFileCache& cache_;
    const std::function<void(const std::string&)> ready_;
    std::unordered_map<std::string, platform::Image> images_;
    std::unordered_set<std::string> asked_;  // those that are on their way

    std::mutex lock_;
    std::deque<std::string> waiting_, blurred_;  // photos of which only the small image is there
    bool isWorking_ = false;                     // the thread will look at `waiting_` again
    LQueuedNotifyDataHandler notify_;
    LThread thread_;
};
