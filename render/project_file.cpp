/*
 * Saves a project as a file of tagged chunks and loads it again: a version text, the project
 * record and, if wanted, the state of the panes. A save is put together in memory and goes to the
 * disk in its last step. A load reads into a project of its own and replaces the caller's only
 * when nothing can fail or be cancelled any more. The panes come after that, because they need the
 * new active composition. Both refuse a file on which somebody else holds a lock.
 */
#include "render/project_file.h"

#include <cerrno>
#include <set>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/settings/variants.h"
#include "model/project_io.h"
#include "render/project_items.h"
#include "render/sample_names.h"

namespace {

constexpr uint32_t kDocumentKind = 25;
// LoadProject accepts files with this number or a lower one and refuses higher ones.
constexpr uint16_t kFormat = 4;
constexpr std::string_view kVersion = "7.55";

// These numbers stand in saved files. If one changed, LoadProject would pass over that record in
// files saved before.
enum Tag : uint16_t {
    kVersionText = 1,
    kProject = 6,
    kUiState = 101,
    // In the state of the panes.
    kTimeline = 145,
    kMediaBin = 180,
};

// Where there are no locks, nobody writes.
bool isBeingWritten(const std::string& path) {
    // A file that can't be opened, such as one that doesn't exist yet, counts as free. `errno` has
    // to be read straight after the failed lock, before another call changes it.
    LFile file;
    return file.Open(path, LFile::Read) && !file.Lock(false, 0) && errno == EWOULDBLOCK;
}

// Asked when writing and when reading: while it is off, the pane's state isn't saved, and a saved
// one is skipped.
bool hasMediaBin() { return IsSplitVariantOn("MORVANEMediabinon", "MORVANEMediabinoff"); }

void writeUiState(LChunkFile& file, const MVProjectUi& ui) {
    file.WriteContainer(kTimeline, [&] { ui.WriteTimeline(file); });
    if (hasMediaBin()) file.WriteContainer(kMediaBin, [&] { ui.WriteMediaBin(file); });
}

void readUiState(const LChunk& state, MVProjectUi& ui, MVSourceComposition* active) {
    ui.ShowComposition(active);
    for (const LChunk& pane : state) {
        if (pane.tag == kTimeline) {
            for (const LChunk& field : pane) ui.ReadTimelineField(field);
        } else if (pane.tag == kMediaBin && hasMediaBin()) {
            for (const LChunk& field : pane) ui.ReadMediaBinField(field);
        }
    }
    ui.Refresh(active);
}

LResult preloadMedia(LTaskContext& task, const MVProject& project, MVMediaPreload& media) {
    std::set<std::string> loaded;
    for (const MVMediaSource* item : CollectMediaItems(project)) {
        // Several items may use one file; it is loaded for the first of them only.
        if (!loaded.insert(item->path).second) continue;
        media.Load(task, item->path);
        if (task.ShouldStop()) return LResult::Cancelled;
    }
    return LResult::Done;
}

}  // namespace

bool SaveProject(const std::string& path, const MVProject& project, const MVSaveOptions& options) {
    static size_t lastSize = 0;  // the next one is hardly larger
    LChunkFile file(kDocumentKind, kFormat);
    // Only a hint that saves growing: after a file of 800 KB, 900 KB are reserved.
    file.Reserve(lastSize + lastSize / 8);
    file.WriteString(kVersionText, kVersion);
    MVModelWriter writer{file, options.relativePaths ? GetParentFolder(path) : std::string()};
    bool written = false;
    file.WriteContainer(kProject, [&] { written = WriteProjectRecord(writer, project); });
    if (options.ui) file.WriteContainer(kUiState, [&] { writeUiState(file, *options.ui); });
    // The same form in which LoadProject hands out `uiBlock`: the contents of the record, without
    // its tag.
    if (!options.uiBlock.empty()) file.WriteBytes(kUiState, options.uiBlock, LChunkKind::Container);
    lastSize = file.Finish().size();
    // The order matters: a record that failed or a locked file ends it before anything on the disk
    // is touched.
    return written && !isBeingWritten(path) && file.Save(path, options.flush);
}

LResult LoadProject(LTaskContext& task, const std::string& path, MVProject& project, const MVLoadOptions& options) {
    task.SetStatusLine("Загрузка проекта...");
    LChunkReader file;
    if (isBeingWritten(path) || !file.Load(path, kDocumentKind) || file.FormatWord() > kFormat) return LResult::Failed;

    LChunk projectRecord, uiState;
    // The records may come in any order, unknown tags are ignored, and of several with one tag the
    // last one counts. An empty version text makes the load fail, a missing one doesn't.
    for (const LChunk& record : file.Root()) {
        if (record.tag == kProject) projectRecord = record;
        if (record.tag == kUiState) uiState = record;
        if (record.tag == kVersionText && record.data.empty()) return LResult::Failed;
    }
    if (!projectRecord.tag) return LResult::Failed;
    if (task.ShouldStop()) return LResult::Cancelled;

    task.SetStatusLine("Чтение проекта", 1);
    MVModelReader reader{.folder = GetParentFolder(path)};
    MVProject read;
    ReadProjectRecord(reader, projectRecord, read);
    if (!file.IsWhole()) return LResult::Failed;  // the next save would destroy what wasn't read
    if (options.translateNames) TranslateSampleNames(read);
    // Before the project is replaced, so that cancelling here leaves the caller's project as it
    // was.
    if (options.media) {
        if (const LResult result = preloadMedia(task, read, *options.media); result != LResult::Done) return result;
    }

    task.SetStatusLine("Чтение состояния UI", 1);
    project.ReplaceWith(read);
    if (options.uiBlock) *options.uiBlock = uiState.data;
    // Takes the composition from `project` after the replacement, not from `read`.
    if (options.ui) readUiState(uiState, *options.ui, project.GetActiveComposition());
    task.SetStatusLine("Проект загружен");
    return LResult::Done;
}
