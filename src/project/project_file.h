// Project files (".apj"): the document, and the state of the panes.
//
//   if (!SaveProject(path, project, {.ui = &panes, .relativePaths = true})) ...    the old file is still there
//   if (LoadProject(task, path, project, {.ui = &panes}) != LResult::Done) ...     so is the open project
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/files/chunk_file.h"
#include "corelib/threads/task_context.h"
#include "model/project.h"

// The view state that is saved with a project. Before a project is replaced, also by undo, MVProject::willBeReplaced
// tells the panes to drop all references to it. Then the first two functions are called in this order.
class MVProjectUi {
public:
    virtual ~MVProjectUi() = default;

    virtual void ShowComposition(MVSourceComposition* active) = 0;  // in the timeline; null: none
    virtual void ReadTimelineField(const LChunk& field) = 0;        // called for each field that WriteTimeline wrote

    virtual void WriteTimeline(LChunkFile& file) const = 0;  // into the chunk that the caller has opened
};

// Lists of texts, as the contents of a chunk.
void WriteStringList(LChunkFile& file, const std::vector<std::string>& texts);
std::vector<std::string> ReadStringList(const LChunk& chunk);

// Prepares media files for use: decodes their sound, and makes their thumbnails.
class MVMediaPreload {
public:
    virtual ~MVMediaPreload() = default;
    // Returns the usable ones. Done, unless it was cancelled.
    virtual LResult LoadFiles(LTaskContext& task, const std::vector<std::string>& paths,
                              std::vector<std::unique_ptr<MVMediaSource>>& items) = 0;
};

struct MVSaveOptions {
    const MVProjectUi* ui = nullptr;
    bool relativePaths = false;  // so that the project can be moved together with its media files
    bool flush = true;           // waits until the disk has the file
};
struct MVLoadOptions {
    MVProjectUi* ui = nullptr;
    MVMediaPreload* media = nullptr;
    // Receives true if an old layout was converted, which older versions can't read after saving.
    bool* isOldLayout = nullptr;
    // Receives true if only parts of the file could be read: the next save must not destroy the others. Null: such
    // files aren't opened.
    bool* isDamaged = nullptr;
};

// Returns the contents of a project file, with absolute media paths; "" on failure.
std::string WriteProject(const MVProject& project, const MVProjectUi* ui = nullptr);
// The same in numbered pieces, for keeping many states of a project: a piece that is equal to the earlier one with its
// number needn't be kept again. `lengths` must be inserted afterwards. False on failure.
using MVTakePiece = std::function<void(int64_t number, const std::string& bytes)>;
[[nodiscard]] bool WriteProjectPieces(const MVProject& project, const MVProjectUi* ui, const MVTakePiece& take,
                                      std::vector<LChunkFile::Length>& lengths);
// Replaces the project by the one in `bytes`. False: they are damaged, and the project is unchanged.
[[nodiscard]] bool RestoreProject(LSharedBytes bytes, MVProject& project, MVProjectUi* ui);
// False: an existing file is unchanged.
[[nodiscard]] bool SaveProject(const std::string& path, const MVProject& project, const MVSaveOptions& options = {});
// The same, but the task can stop waiting for a slow disk. Unless the result is Done, an existing file is unchanged.
LResult SaveProject(LTaskContext& task, const std::string& path, const MVProject& project,
                    const MVSaveOptions& options = {});
// Unless the result is Done, the project is unchanged. Errors aren't shown to the user.
LResult LoadProject(LTaskContext& task, const std::string& path, MVProject& project, const MVLoadOptions& options = {});

// Returns the folder in which the project was saved, from where it may have moved; "" if the file doesn't tell it.
std::string ReadFolderOfSaving(const std::string& path);

// For changing a project beside the open one: returns the stored state of its panes, to be written back unchanged.
LResult LoadProjectKeepingUiBlock(LTaskContext& task, const std::string& path, MVProject& project,
                                  std::string& uiBlock);
[[nodiscard]] bool SaveProjectWithUiBlock(const std::string& path, const MVProject& project, std::string_view uiBlock,
                                          bool relativePaths = false);
