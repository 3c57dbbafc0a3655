// Creates thumbnails of media files and finds the lengths of videos in a background thread, and keeps both.
//
//   MVThumbnailLoader thumbnails_{session.GetFileCache(), [this](const std::string& path) { ShowPreview(path); }};
//   const MVMediaPreview* preview = thumbnails_.Find(path);    null while it isn't ready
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

struct MVMediaPreview {
    platform::Image image;  // empty if the file has none
    int64_t duration = 0;   // of a video, in milliseconds
};

class MVThumbnailLoader {
public:
    MVThumbnailLoader(MVManagerFileCache& cache, std::function<void(const std::string& path)> ready);

    const MVMediaPreview* Find(const std::string& path);
    void Forget(const std::string& path) { previews_.erase(path); }
    void Clear() { previews_.clear(); }

private:
    void Work(LTaskContext& task);

    MVManagerFileCache& cache_;
    const std::function<void(const std::string&)> ready_;
    std::unordered_map<std::string, MVMediaPreview> previews_;
    std::unordered_set<std::string> asked_;  // files whose previews are being created

    std::mutex lock_;
    std::deque<std::string> waiting_;
    bool isWorking_ = false;  // true while the thread will still check `waiting_`
    LQueuedNotifyDataHandler notify_;
    LThread thread_;
};
