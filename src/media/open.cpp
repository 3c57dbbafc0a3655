/*
 * Opens the video and sound of a clip, and prepares videos that can't be used directly.
 * ProbeOrConvertMedia finds the file to read, converting it first if necessary, and fills a record
 * with its path, duration and format. WriteMediaInfo stores this record as tagged fields, and
 * ReadMediaInfo restores it without opening the video again. Converted files get a reserved name
 * first, so each conversion that doesn't succeed must delete its file.
 */
#include "media/open.h"

#include <algorithm>
#include <cerrno>

#include <unistd.h>

#include "corelib/files/chunk_file.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/text/strings.h"
#include "imagecodecs/moving_webp.h"
#include "media/export.h"
#include "media/stream_parts.h"

namespace {

constexpr std::string_view kNoMedia[] = {".com", ".dll", ".exe", ".pdf", ".sndproj", ".txt", ".vidproj"};

constexpr uint32_t kDocumentKind = 26;
// These numbers are stored in files, so existing ones must not change. The pixel aspect ratio
// takes two tags, 6 for the numerator and 7 for the denominator, which is why the frame rate is
// set to 8.
enum MediaInfoTag : uint16_t {
    kPath = 1,
    kDuration,
    kPixelType,
    kWidth,
    kHeight,
    kPixelAspect,
    kFrameRate = 8,
    kStreamParts
};

bool IsOtherFile(std::string_view path) {
    const std::string extension = PathExtension(path);
    return std::ranges::any_of(kNoMedia, [&](std::string_view one) { return EqualNoCase(one, extension); });
}

// Creates an empty file, since other threads may convert a video with the same name.
std::string ReservePath(const std::string& folder, const std::string& name, const std::string& extension) {
    std::string path;
    LFile file;
    // Another thread can take the name between MakeUniquePath and Open, so EEXIST leads to another
    // try. Other errors, such as a missing folder, would only repeat, so they end the loop.
    do {
        path = MakeUniquePath(folder, name, extension);
    } while (!file.Open(path, LFile::New) && errno == EEXIST);
    return path;
}

}  // namespace

void OpenClipMediaFile(const std::string& path, LMediaSourceRef& video, LSoundSource& sound) {
    LFile file;
    // Only these checks leave the caller's sources alone. A damaged file passes them and replaces
    // both.
    if (IsOtherFile(path) || !file.Open(path, LFile::Read) || file.Size() == 0) return;
    video = OpenMediaSource(path);
    sound = OpenMediaSound(path);
}

LResult ProbeOrConvertMedia(LTaskContext& task, const std::string& path, const std::string& folder,
                            const LOutputSettings& settings, LMediaInfoRecord& info) {
    info.path = path;
    if (IsMovingWebp(path)) {
        // The folder must exist first, since ReservePath creates a file in it.
        CreateFolderTree(folder);
        info.path = ReservePath(folder, FileTitle(path), ".apng");
        const LResult result = ConvertMovingWebp(task, path, info.path);
        if (result != LResult::Done) unlink(info.path.c_str());
        if (result != LResult::Done) return result;
    }
    LMediaSourceRef video = OpenMediaSource(info.path);
    if (video->IsFailed()) {
        // Deletes only the converted copy, never the user's own file.
        if (info.path != path) unlink(info.path.c_str());  // the image is damaged
        return LResult::Failed;
    }
    if (!video->CanSeek()) {
        CreateFolderTree(folder);
        const std::string converted = ReservePath(folder, FileTitle(path), GetOutputExtension(settings));
        LExportSession session;
        session.video = video;
        LResult result = LResult::Failed;
        if (BuildAudioConversionChain(task, session, OpenMediaSound(path), converted, settings))
            result = EncodePump(task, session);
        // Also removes the empty reserved file if the conversion didn't even begin.
        if (result != LResult::Done) unlink(converted.c_str());
        if (result == LResult::Cancelled) return result;
        // Without the converted copy, seeking is slower, but works.
        video = OpenMediaSource(result == LResult::Done ? converted : path);
        if (video->IsFailed()) {
            unlink(converted.c_str());  // it holds no frame
            return LResult::Failed;
        }
        // Set only now that the copy has been opened. If the conversion failed, the path stays as
        // it was.
        if (result == LResult::Done) info.path = converted;
    }
    info.duration = video->GetDuration();
    info.format = video->GetFormat();
    return LResult::Done;
}

bool ReadMediaInfo(const std::string& file, LMediaInfoRecord& info) {
    LChunkReader reader;
    if (!reader.Load(file, kDocumentKind)) return false;
    // The type, size and aspect ratio are collected first, since the format can only be built when
    // all fields have been read.
    int type = PixelNone;
    LSize size;
    LRational aspect;
    std::string_view parts;
    info = {};
    for (const LChunk& field : reader.Root()) {
        const int number = static_cast<int>(field.Integer());
        switch (field.tag) {
            case kPath: info.path = field.Text(); break;
            case kDuration: info.duration = field.Integer(); break;
            case kPixelType: type = number; break;
            case kWidth: size.width = number; break;
            case kHeight: size.height = number; break;
            case kPixelAspect: aspect.numerator = number; break;
            case kPixelAspect + 1: aspect.denominator = number; break;
            case kFrameRate: info.format.frameRate = info.format.variableRate = field.Number(); break;
            // Only a view into the data of `reader`, so it must be used before `reader` is gone.
            case kStreamParts: parts = field.data; break;
        }
    }
    // The type is checked before the cast to LPixelType. A frame rate of 0 must not get through,
    // as frame times are calculated by dividing by it.
    if (type < 0 || type >= kPixelTypes || info.format.frameRate <= 0) return false;
    static_cast<LImageFormat&>(info.format) = LImageFormat(static_cast<LPixelType>(type), size.width, size.height);
    info.format.SetPixelAspect(aspect);
    // If the converted copy has been deleted meanwhile, the record is useless. On failure, `info`
    // may already be partly filled.
    if (!reader.IsWhole() || !info.format.IsValid() || !FileExists(info.path)) return false;
    if (!parts.empty()) SetStreamParts(info.path, parts);
    return true;
}

bool WriteMediaInfo(const std::string& file, const LMediaInfoRecord& info) {
    LChunkFile chunks(kDocumentKind, 1);
    chunks.WriteString(kPath, info.path);
    chunks.WriteInt64(kDuration, info.duration);
    chunks.WriteInt32(kPixelType, info.format.GetType());
    chunks.WriteInt32(kWidth, info.format.GetWidth());
    chunks.WriteInt32(kHeight, info.format.GetHeight());
    chunks.WriteInt32(kPixelAspect, info.format.GetPixelAspect().numerator);
    chunks.WriteInt32(kPixelAspect + 1, info.format.GetPixelAspect().denominator);
    chunks.WriteDouble(kFrameRate, info.format.frameRate);
    chunks.WriteBytes(kStreamParts, GetStreamParts(info.path));
    return chunks.Save(file, false);
}
