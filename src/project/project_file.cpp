/*
 * Turns projects into chunk files and back, for the disk, for memory and for numbered pieces.
 * Writing goes through WriteRecords, which puts out the version, the project, an optional checksum
 * and the state of the panes; for the disk, SaveFile then replaces the old file in a single step
 * at the end. Reading goes through ReadRecords into a separate ProjectFile. The caller's project
 * is replaced only after that has succeeded, and only then do the panes get their state, because
 * it refers to the new compositions.
 */
#include "project/project_file.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <filesystem>
#include <optional>
#include <set>

#include <unistd.h>

#include "corelib/crypto/sha1.h"
#include "corelib/files/file.h"
#include "corelib/files/lock.h"
#include "corelib/threads/detached_work.h"
#include "model/io/bookmark_io.h"
#include "model/io/project_io.h"
#include "project/media_paths.h"
#include "project/old_layouts.h"
#include "project/project_items.h"

namespace {

constexpr uint32_t kDocumentKind = 25;
// ReadRecords refuses files with a higher format than kFormat, and converts those up to
// kLastOldLayout.
constexpr uint16_t kFormat = 4, kLastOldLayout = 2;
constexpr std::string_view kVersion = "7.55";
// The number under which WriteProjectPieces hands out what follows the last piece the model writer
// has ended.
constexpr int64_t kLastPiece = 0;
// Limits how much an existing file's size can make SaveRecords reserve: 256 MiB, with the added
// eighth 288 MiB at most.
constexpr size_t kMostReserved = 256 << 20;

enum Tag : uint16_t {
    kVersionText = 1,
    kProject = 6,
    kUiState = 101,
    kChecksum = 201,  // of the project. Older versions ignore it
    // In the state of the panes.
    kTimeline = 145,
    kRuler = 104,
    kMediaBin = 180,
    kFiles = 181,
    kFolder = 200,  // where the project was saved; "" if its paths are absolute. Older versions ignore it

    kElement = 4,  // of lists
};

// Older versions have bookmarks only in the ruler, for the active composition.
void WriteOlderBookmarks(LChunkFile& file, const MVProject& project) {
    const MVSourceComposition* const active = project.GetActiveComposition();
    if (!active || active->bookmarks.empty()) return;
    file.WriteContainer(kRuler, [&] { WriteBookmarks(file, active->bookmarks); });
}

void ReadOlderBookmarks(const LChunk& timeline, const MVProject& project) {
    MVSourceComposition* const active = project.GetActiveComposition();
    // Bookmarks that came with the composition itself take precedence; the ruler's would be added
    // to them.
    if (!active || !active->bookmarks.empty()) return;
    for (const LChunk& part : timeline) {
        if (part.tag != kRuler) continue;
        for (const LChunk& field : part) ReadBookmark(field, active->bookmarks);
    }
}

void WriteMediaBin(LChunkFile& file, const MVProject& project) {
    file.WriteContainer(kFiles, [&] { WriteStringList(file, project.mediaBin.GetPaths()); });
}

void ReadMediaBin(const LChunk& bin, MVProject& project) {
    for (const LChunk& field : bin) {
        if (field.tag != kFiles) continue;
        for (const std::string& path : ReadStringList(field)) project.mediaBin.Add(path);
    }
    // A tag of 0 means that ReadRecords found no such chunk. A bin that is there but lists no
    // files stays empty.
    if (bin.tag) return;
    // The project was saved without a bin.
    for (const MVMediaSource* item : CollectMediaItems(project)) project.mediaBin.Add(item->path);
}

void ReadUiState(const LChunk& timeline, MVProjectUi& ui, MVSourceComposition* active) {
    ui.ShowComposition(active);
    // Passes on all fields of the chunk, also the ruler that WriteOlderBookmarks has added.
    for (const LChunk& field : timeline) ui.ReadTimelineField(field);
}

// The state of the timeline: as it is now, or as it was read from a file.
struct TimelineState {
    const MVProjectUi* ui = nullptr;
    // Contents of a whole timeline chunk, used instead of `ui` unless empty. The text must live
    // until WriteRecords returns; SaveFile works on a copy of the bytes.
    std::string_view stored;
};

void WriteTimeline(LChunkFile& file, const MVProject& project, const TimelineState& state) {
    // The stored block has kept whatever ruler it was saved with, so no older bookmarks are added.
    if (!state.stored.empty()) return file.WriteRaw(state.stored.data(), state.stored.size());
    if (state.ui) state.ui->WriteTimeline(file);
    WriteOlderBookmarks(file, project);
}

void WriteUiState(LChunkFile& file, const MVProject& project, const TimelineState& timeline,
                  const std::string& folder) {
    file.WriteContainer(kUiState, [&] {
        // Written for absolute paths too: on reading, "" differs from a missing folder, for which
        // FindMoved also searches for the used files.
        file.WriteString(kFolder, folder);
        file.WriteContainer(kTimeline, [&] { WriteTimeline(file, project, timeline); });
        file.WriteContainer(kMediaBin, [&] { WriteMediaBin(file, project); });
    });
}

bool WriteRecords(MVModelWriter& writer, const MVProject& project, const TimelineState& timeline,
                  const std::string& folder = {}, bool hasChecksum = false) {
    LChunkFile& file = writer.file;
    file.WriteString(kVersionText, kVersion);
    bool written = false;
    size_t start = 0;
    file.WriteContainer(kProject, [&] {
        // Taken inside the container, after its head, so that the checksum covers exactly the
        // contents that ReadRecords sees as project.data.
        start = file.GetPiece().size();
        written = WriteProjectRecord(writer, project);
    });
    // `start` is a position in the current piece, so a checksum can't be combined with a writer
    // that ends pieces within the project. SaveRecords, the only one to ask for it, sets no
    // endPiece.
    if (hasChecksum) file.WriteBytes(kChecksum, Sha1(std::string_view(file.GetPiece()).substr(start)));
    WriteUiState(file, project, timeline, folder);
    file.Finish();
    return written;
}

// The disk may be slow, or hang. If the task stops waiting for it, the old file stays.
LResult SaveFile(LTaskContext& task, const std::string& path, const std::string& bytes, bool flush) {
    // The work may outlast this call when the task gives up, hence copies of the path and the
    // bytes instead of references.
    return RunDetached(task, [path, bytes, flush](const std::atomic<bool>& isStopped) {
        LSaveFile file;
        if (IsFileBeingWritten(path) || !file.Open(path) || !file.Write(bytes)) return false;
        // fsync reports EINVAL for files that don't support syncing. That isn't a failed write, so
        // it counts as success; other errors keep the old file.
        const bool isOnDisk = !flush || fsync(file.File().Descriptor()) == 0 || errno == EINVAL;
        // The stop is checked after the slow steps, so that a save given up during them doesn't
        // replace the file later.
        return isOnDisk && !isStopped && file.Commit(flush);
    });
}

LResult SaveRecords(LTaskContext& task, const std::string& path, const MVProject& project,
                    const TimelineState& timeline, bool relativePaths, bool flush = true) {
    LChunkFile file(kDocumentKind, kFormat);
    std::error_code error;
    const auto size = std::min<uintmax_t>(std::filesystem::file_size(path, error), kMostReserved);
    // An old file of 8 MiB reserves 9 MiB. For a new path file_size sets `error`, its result is
    // meaningless, and nothing is reserved.
    if (!error) file.Reserve(size + size / 8);  // projects hardly grow between two saves
    MVModelWriter writer{file};
    const MVMediaPaths paths(path);
    if (relativePaths) writer.storePath = [&](const std::string& media) { return paths.GetStored(media); };
    const bool isWritten = WriteRecords(writer, project, timeline, relativePaths ? paths.GetFolder() : "", true);
    // If the project couldn't be written, the disk isn't touched.
    return isWritten ? SaveFile(task, path, file.Finish(), flush) : LResult::Failed;
}

struct ProjectFile {
    LChunkReader chunks;
    MVProject project;
    LChunk timeline;  // its state
    bool isOldLayout = false, isDamaged = false;
};

// False: it isn't a project of ours. Objects keep the serial numbers of the file.
bool ReadRecords(ProjectFile& file, const MVMediaPaths* paths = nullptr) {
    if (file.chunks.FormatWord() > kFormat) return false;
    LChunk project, mediaBin, checksum;
    std::optional<std::string> folder;
    // Only gathers the chunks. WriteRecords puts the folder after the project, but readPath needs
    // it while the project is being read.
    for (const LChunk& record : file.chunks.Root()) {
        if (record.tag == kProject) project = record;
        if (record.tag == kChecksum) checksum = record;
        if (record.tag == kVersionText && record.data.empty()) return false;
        if (record.tag != kUiState) continue;
        for (const LChunk& pane : record) {
            if (pane.tag == kTimeline) file.timeline = pane;
            if (pane.tag == kMediaBin) mediaBin = pane;
            if (pane.tag == kFolder) folder = pane.Text();
        }
    }
    // A default chunk has tag 0, so this file has no project record.
    if (!project.tag) return false;

    const int32_t lastSerial = LastObjectSerial();
    MVModelReader reader;
    if (paths) reader.readPath = [&](const std::string& stored) { return paths->GetFile(stored, folder.value_or("")); };
    ReadProjectRecord(reader, project, file.project);
    SetLastObjectSerial(lastSerial);  // reading has used new ones
    // From here on the order matters: bookmarks need the active composition, a missing bin is
    // filled from the media in use, and FindMoved needs the finished bin.
    ReadOlderBookmarks(file.timeline, file.project);
    ReadMediaBin(mediaBin, file.project);
    if (paths) paths->FindMoved(file.project, folder);
    // The checksum is compared with the raw bytes, so changes made to the project since reading
    // don't count. Files without one are judged by their completeness alone.
    file.isDamaged = !file.chunks.IsWhole() || (checksum.tag && checksum.data != Sha1(project.data));
    file.isOldLayout = file.chunks.FormatWord() <= kLastOldLayout;
    if (file.isOldLayout) ConvertOldLayout(file.project);
    return true;
}

// Keeps what a damaged file still shows. False if nothing is left.
bool KeepUsableParts(MVProject& project) {
    bool hasObjects = false;
    for (const auto& composition : project.compositions) {
        // Uses the pointers from ListObjects, not Objects() itself, because DeleteObject changes
        // the latter during the loop.
        for (MVObject* const object : composition->ListObjects()) {
            const auto* const media = dynamic_cast<const MVMediaSource*>(object->GetSource());
            if (media && media->path.empty()) composition->DeleteObject(*object);  // was cut off before its path
        }
        hasObjects |= !composition->Objects().empty();
    }
    // hasObjects proves that there is a first composition, though the objects may be in another
    // one.
    if (!project.GetActiveComposition() && hasObjects)  // the file ends before it tells which one that is
        project.activeComposition = project.compositions[0]->Serial();
    return hasObjects;
}

// Asks the task only once, at the start: no events run while the project is read.
LResult ReadProject(LTaskContext& task, const std::string& path, ProjectFile& file, bool mayBeDamaged = false) {
    task.SetStatusLine("Загрузка проекта...");
    if (task.ShouldStop()) return LResult::Cancelled;
    // A file that is just being written is refused, as its contents may be incomplete.
    if (IsFileBeingWritten(path) || !file.chunks.Load(path, kDocumentKind)) return LResult::Failed;
    task.SetStatusLine("Чтение проекта", 1);
    const MVMediaPaths paths(path);
    if (!ReadRecords(file, &paths)) return LResult::Failed;
    // An intact file passes without KeepUsableParts, which deletes objects. A damaged one passes
    // only if the caller accepts that and at least one object is left.
    return !file.isDamaged || (mayBeDamaged && KeepUsableParts(file.project)) ? LResult::Done : LResult::Failed;
}

LResult PreloadMedia(LTaskContext& task, const MVProject& project, MVMediaPreload& media) {
    // The set makes sure that a file used by ten objects is loaded once; UpdateMediaFile then
    // applies the result to the project.
    std::set<std::string> paths;
    for (const MVMediaSource* item : CollectMediaItems(project)) paths.insert(item->path);
    std::vector<std::unique_ptr<MVMediaSource>> files;
    LRangeTaskContext loading(task, 0, 1);
    const LResult result = media.LoadFiles(loading, {paths.begin(), paths.end()}, files);
    if (result != LResult::Done) return result;
    // Files that LoadFiles left out as unusable get no update, and loading the project still
    // succeeds.
    for (const auto& file : files) UpdateMediaFile(project, *file);
    return result;
}

}  // namespace

void WriteStringList(LChunkFile& file, const std::vector<std::string>& texts) {
    for (const std::string& text : texts) file.WriteString(kElement, text);
}

std::vector<std::string> ReadStringList(const LChunk& chunk) {
    std::vector<std::string> texts;
    for (const LChunk& field : chunk) {
        // Elements with other tags are skipped, and an empty chunk gives an empty list.
        if (field.tag == kElement) texts.push_back(field.Text());
    }
    return texts;
}

std::string WriteProject(const MVProject& project, const MVProjectUi* ui) {
    LChunkFile file(kDocumentKind, kFormat);
    MVModelWriter writer{file};
    // No storePath is set, so paths stay absolute and the folder is "". There is no checksum
    // either, so reading checks only completeness.
    return WriteRecords(writer, project, {ui}) ? file.Finish() : std::string();
}

bool WriteProjectPieces(const MVProject& project, const MVProjectUi* ui, const MVTakePiece& take,
                        std::vector<LChunkFile::Length>& lengths) {
    LChunkFile file(kDocumentKind, kFormat);
    MVModelWriter writer{file};
    writer.endPiece = [&](int64_t number) {
        // Must come before EndPiece, after which GetPiece no longer gives this piece.
        take(number, file.GetPiece());
        file.EndPiece();
    };
    const bool written = WriteRecords(writer, project, {ui});
    // Hands out the rest, including the state of the panes. This happens after a failure too, so
    // the receiver must drop the pieces it got if the result is false.
    writer.endPiece(kLastPiece);
    // A container that is still open when a piece is handed out has no known length yet; these are
    // reported here, once everything is closed.
    lengths = file.GetMissingLengths();
    return written;
}

bool RestoreProject(LSharedBytes bytes, MVProject& project, MVProjectUi* ui) {
    ProjectFile file;
    // Reads without MVMediaPaths, so no media files are searched for, which suits the absolute
    // paths of WriteProject.
    if (!file.chunks.Open(std::move(bytes), kDocumentKind) || !ReadRecords(file) || file.isDamaged) return false;
    project.ReplaceWith(file.project);
    // Asks the replaced project for its active composition, since the timeline must not refer to
    // the temporary one in `file`.
    if (ui) ReadUiState(file.timeline, *ui, project.GetActiveComposition());
    return true;
}

bool SaveProject(const std::string& path, const MVProject& project, const MVSaveOptions& options) {
    LPlainTaskContext task;
    return SaveProject(task, path, project, options) == LResult::Done;
}

LResult SaveProject(LTaskContext& task, const std::string& path, const MVProject& project,
                    const MVSaveOptions& options) {
    return SaveRecords(task, path, project, {options.ui}, options.relativePaths, options.flush);
}

bool SaveProjectWithUiBlock(const std::string& path, const MVProject& project, std::string_view uiBlock,
                            bool relativePaths) {
    LPlainTaskContext task;
    // There are no panes here, so an empty block leaves only the older bookmarks in the timeline.
    // The flush keeps its default, and success means the disk has the file.
    return SaveRecords(task, path, project, {.stored = uiBlock}, relativePaths) == LResult::Done;
}

LResult LoadProject(LTaskContext& task, const std::string& path, MVProject& project, const MVLoadOptions& options) {
    ProjectFile file;
    // A non-null isDamaged pointer converts to true here: only a caller that can be told of the
    // damage gets a damaged project.
    const LResult read = ReadProject(task, path, file, options.isDamaged);
    if (read != LResult::Done) return read;
    if (options.media) {
        // Done before the replacement, so that cancelling it leaves the open project as it was.
        const LResult result = PreloadMedia(task, file.project, *options.media);
        if (result != LResult::Done) return result;
    }
    task.SetStatusLine("Чтение состояния UI", 1);
    project.ReplaceWith(file.project);
    // Both flags are set only on success; after a failure they keep the caller's values.
    if (options.isOldLayout) *options.isOldLayout = file.isOldLayout;
    if (options.isDamaged) *options.isDamaged = file.isDamaged;
    if (options.ui) ReadUiState(file.timeline, *options.ui, project.GetActiveComposition());
    task.SetStatusLine("Проект загружен");
    return LResult::Done;
}

std::string ReadFolderOfSaving(const std::string& path) {
    LChunkReader file;
    // Looks at the chunks alone, without building a project. An unreadable file, a missing folder
    // and absolute paths all give "".
    if (!file.Load(path, kDocumentKind)) return "";
    for (const LChunk& record : file.Root()) {
        if (record.tag != kUiState) continue;
        for (const LChunk& pane : record) {
            if (pane.tag == kFolder) return pane.Text();
        }
    }
    return "";
}

LResult LoadProjectKeepingUiBlock(LTaskContext& task, const std::string& path, MVProject& project,
                                  std::string& uiBlock) {
    ProjectFile file;
    // Damaged files fail here, so a later write can't replace one by its remains.
    if (const LResult result = ReadProject(task, path, file); result != LResult::Done) return result;
    // Taken before ReplaceWith, which can change the counter. If it was 500 and is 120 afterwards,
    // it returns to 500; if it is 900, it stays there.
    const int32_t lastSerial = LastObjectSerial();
    project.ReplaceWith(file.project);
    // So that new objects of the open project stay unique.
    SetLastObjectSerial(std::max(lastSerial, LastObjectSerial()));
    // The raw contents, without interpreting them; SaveProjectWithUiBlock writes them back through
    // TimelineState::stored.
    uiBlock = file.timeline.data;
    return LResult::Done;
}
