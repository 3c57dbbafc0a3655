// Looks at files in a thread, since files on network disks may take long to answer.
//
//   MVFileLook look_{[this](const std::vector<MVFileLook::File>& files) { ... }};    the last member
//   look_.Start(paths);
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "project/file_cache.h"

class MVFileLook {
public:
    struct File {
        std::string path;
        MVManagerFileCache::Version version;  // empty if the file is missing
    };
    static std::vector<File> LookNow(LTaskContext& task, const std::vector<std::string>& paths);  // in this thread

    explicit MVFileLook(std::function<void(const std::vector<File>& files)> done) : done_(std::move(done)) {}

    // Calls `done` later on the main thread. While it is still looking at earlier files, these come next.
    void Start(std::vector<std::string> paths);

private:
    const std::function<void(const std::vector<File>&)> done_;
    bool isLooking_ = false, looksAgain_ = false;
    std::vector<std::string> next_;
    LQueuedNotifyDataHandler mainThread_;
    LThread thread_;
};
