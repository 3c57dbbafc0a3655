// Creates project items from media files. Slow work is done once for each file, and its results are kept in the file
// cache: sound as plain samples, the thumbnail, and facts about a video.
//
//   MVManagerMediaFile files(cache);
//   std::vector<std::unique_ptr<MVMediaSource>> items;
//   const LResult result = files.LoadFiles(task, paths, items);
//   for (const auto& [path, reason] : files.GetReport()) ...     these can't be used
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "audio/core/source.h"
#include "model/project_item.h"
#include "project/file_cache.h"
#include "project/locked_files.h"
#include "project/project_file.h"

class MVManagerMediaFile : public MVMediaPreload {
public:
    explicit MVManagerMediaFile(MVManagerFileCache& cache) : cache_(cache) {}

    // Returns the usable ones, in the order of their paths. Done, unless it was cancelled.
    LResult LoadFiles(LTaskContext& task, const std::vector<std::string>& paths,
                      std::vector<std::unique_ptr<MVMediaSource>>& items) override;
    // Null: see the report.
    std::unique_ptr<MVMediaSource> LoadFile(LTaskContext& task, const std::string& path);

    // Returns true if another program has saved the file since it was loaded here, or since the last call. `now` is its
    // current version. `used`: all files of the project, sorted by path. Under another path, the file may have been
    // loaded before its folder was renamed.
    bool HasChanged(const std::string& path, const MVManagerFileCache::Version& now,
                    const std::vector<std::string>& used);

    // The reasons why files can't be used, by path.
    const std::map<std::string, std::string>& GetReport() const { return report_; }
    void Forget(const std::string& path) { cache_.Forget(path); }  // it is to be read in another way
    void ClearReport() { report_.clear(); }
    void UnlockUnused(const MVProject& project);  // files whose objects were deleted may be replaced by an export
    void Clear();                                 // after the project was closed; unlocks its files

private:
    // Returns an image if there is only one frame.
    std::unique_ptr<MVMediaSource> LoadVideo(LTaskContext& task, const std::string& path);
    std::unique_ptr<MVMediaSource> LoadAudio(LTaskContext& task, const std::string& path);
    // `keepsInfo`: in the cache, unless it has that of a video already.
    std::unique_ptr<MVMediaSource> LoadImage(LTaskContext& task, const std::string& path, bool keepsInfo = false);

    using OpenSoundFunction = LSoundSource (*)(LTaskContext& task, const std::string& path);
    LSoundSource CacheSound(LTaskContext& task, const std::string& path, OpenSoundFunction open);

    MVManagerFileCache& cache_;
    LFileLocker locker_;
    std::mutex lock_;  // for the members below, since several threads load files
    std::map<std::string, std::string> report_;
    std::map<std::string, MVManagerFileCache::Version> versions_;  // when they were loaded
};
