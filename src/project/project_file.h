// Project files (".apj"): the document, together with how the panes show it.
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

// The panes, as far as project files know of them. Before another project takes the place of theirs, which undo does,
// too, they hear MVProject::willBeReplaced and let go of the old one; then all of this is called, in this order.
class MVProjectUi {
public:
    virtual ~MVProjectUi() = default;

    virtual void ShowComposition(MVSourceComposition* active) = 0;  // in the timeline; null: none
    virtual void ReadTimelineField(const LChunk& field) = 0;        // as WriteTimeline wrote them, one by one
    virtual void ReadMediaBinField(const LChunk& field) = 0;
    virtual void Refresh(MVSourceComposition* active) = 0;  // all panes

    // Both write into a chunk that the caller has opened.
    virtual void WriteTimeline(LChunkFile& file) const = 0;
    virtual void WriteMediaBin(LChunkFile& file) const = 0;
};

// For lists of texts in there, the contents of a chunk.
void WriteStringList(LChunkFile& file, const std::vector<std::string>& texts);
std::vector<std::string> ReadStringList(const LChunk& chunk);

// Makes a media file ready for use: decodes its sound, draws its thumbnail.
class MVMediaPreload {
public:
    virtual ~MVMediaPreload() = default;
    virtual void Load(LTaskContext& task, const std::string& path) = 0;  // also says what is wrong with the file
};

struct MVSaveOptions {
    const MVProjectUi* ui = nullptr;
    bool relativePaths = false;  // media files are found again when they are moved together with the project
    bool flush = true;           // false: doesn't wait for the disk
};
struct MVLoadOptions {
    MVProjectUi* ui = nullptr;
    MVMediaPreload* media = nullptr;
    bool translateNames = false;  // of a sample project
    bool* isOldLayout = nullptr;  // gets whether it was converted: once it is saved, older versions can't read it
};

// The bytes of such a file, with media files by their full paths; "" when the project can't be written.
std::string WriteProject(const MVProject& project, const MVProjectUi* ui = nullptr);
// The same in pieces, for keeping many states of a project: a piece that is equal to the one that had its number
// before needn't be kept again. Some lengths are to be put in afterwards. False: the project can't be written.
using MVTakePiece = std::function<void(int64_t number, const std::string& bytes)>;
[[nodiscard]] bool WriteProjectPieces(const MVProject& project, const MVProjectUi* ui, const MVTakePiece& take,
                                      std::vector<LChunkFile::Length>& lengths);
// What these bytes hold takes the place of the project. False: they are damaged, and the project is as it was.
[[nodiscard]] bool RestoreProject(LSharedBytes bytes, MVProject& project, MVProjectUi* ui);
// False: the file is as it was, or still isn't there.
[[nodiscard]] bool SaveProject(const std::string& path, const MVProject& project, const MVSaveOptions& options = {});
// Unless it is done, the project is as it was. Nobody is told why.
LResult LoadProject(LTaskContext& task, const std::string& path, MVProject& project, const MVLoadOptions& options = {});

// For a project that is changed beside the open one: the state of its panes is kept as it was stored.
LResult LoadProjectKeepingUiBlock(LTaskContext& task, const std::string& path, MVProject& project,
                                  std::string& uiBlock);
[[nodiscard]] bool SaveProjectWithUiBlock(const std::string& path, const MVProject& project, std::string_view uiBlock,
                                          bool relativePaths = false);
