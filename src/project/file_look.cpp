/*
 * Reads file versions on a worker thread and delivers them on the main thread, where the flags
 * change without a lock.
 */
#include "project/file_look.h"

#include <utility>

std::vector<MVFileLook::File> MVFileLook::LookNow(LTaskContext& task, const std::vector<std::string>& paths) {
    std::vector<File> files;
    for (const std::string& path : paths) {
        if (task.ShouldStop()) break;
        files.push_back({path, MVManagerFileCache::VersionOf(path)});
    }
    return files;
}

void MVFileLook::Start(std::vector<std::string> paths) {
    if (isLooking_) {
        // Only the newest waiting request survives: if B and then C arrive during A, C replaces B.
        looksAgain_ = true;
        next_ = std::move(paths);
        return;
    }
    thread_.StopAndWait();  // it has finished its work
    isLooking_ = thread_.StartThread([this, paths = std::move(paths)](LTaskContext& task) {
        mainThread_.PostNotifyData([this, files = LookNow(task, paths)] {
            isLooking_ = false;
            // This comes before done_, so a Start made inside done_ waits its turn.
            if (std::exchange(looksAgain_, false)) Start(std::move(next_));
            done_(files);
        });
    });
}
