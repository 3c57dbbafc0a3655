// How a project file refers to its media files, and how they are found again.
//
// Paths of used files count from the folder of the project, so that all can be moved together. The media bin lists its
// files with absolute paths. Where one of the two leads nowhere after a move, the other one may tell the way.
#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>

#include <sys/stat.h>

#include "model/project.h"

class MVMediaPaths {
public:
    explicit MVMediaPaths(const std::string& project);  // the path of its file

    const std::string& GetFolder() const { return named_; }
    std::string GetStored(const std::string& file) const;
    // Files beside the project come first, then those where they were when it was saved. `saved` is its folder at that
    // time, the same in all calls; "" if it isn't known. [any thread]
    std::string GetFile(const std::string& stored, const std::string& saved) const;

    // Call it for a project that was read with GetFile. It finds the files of the media bin, and if the project's file
    // doesn't tell the `folder`, since an older version has written it, also those that are used.
    void FindMoved(MVProject& project, const std::optional<std::string>& folder) const;

private:
    // True if the project's file has left its old folder to the media: files beside it may only have the same names.
    // Copies of whole folders leave the same project there, perhaps edited since then, and may have newer media.
    bool HasMovedAlone(const std::string& saved) const;

    const std::string folder_;  // of the project, with links resolved
    const std::string own_;     // the program's own folder, which doesn't move with projects
    std::string named_;         // the same as `folder_`, perhaps with links, as the user names it
    const std::string name_;    // of the project's file
    struct stat info_ {};       // about it
    mutable std::once_flag hasAsked_;
    mutable bool hasMovedAlone_ = false;
};

// For an open project whose folder was renamed. `before` and `now` are paths of its file. Returns a function that gives
// the project, or an older state of it, the new paths; null if nothing has moved.
std::function<void(MVProject&)> FindMovedMedia(const MVProject& project, const std::string& before,
                                               const std::string& now);
