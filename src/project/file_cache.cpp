/*
 * Keeps files made from media files in one folder, with an index that lets later runs find them
 * again. MakeCacheFileName notes a new file in begun_, the caller fills it, and Add moves its
 * entry to files_, where Find can see it. files_ runs from the most to the least recently used,
 * which decides what the destructor keeps. An entry also holds the size and modification time of
 * its media, so that Find drops it after the media has changed. The public methods take lock_ to
 * use the two lists; the private helpers rely on their callers for that.
 */
#include "project/file_cache.h"

#include <algorithm>

#include <sys/stat.h>
#include <unistd.h>

#include "corelib/files/chunk_file.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/settings/settings.h"
#include "project/app_settings.h"

namespace {

constexpr uint32_t kDocumentKind = 0xFFFFFFFF;
constexpr uint16_t kFormat = 1;
constexpr std::string_view kIndexName = "cachelist.sdf";
// The order has to match the values of MVCacheKind, which MakeCacheFileName uses as the index.
constexpr std::string_view kExtensions[] = {".wav", ".png", ".sdf", ".png"};  // by kind

// These numbers are stored in the index file, so changing one would make the entries of earlier
// runs unreadable.
enum Tag : uint16_t {
    kFile = 1,
    kMediaFile = 2,
    kCachedFile = 3,
    kKind = 4,
    kMediaBytes = 5,
    kMediaChangedAt = 6,
};

}  // namespace

std::string MVManagerFileCache::GetCacheFolder() { return JoinPath(GetDefaultCacheFolder(), "MorvaneCache"); }

MVManagerFileCache::MVManagerFileCache(std::string folder) : folder_(std::move(folder)) {
    CreateFolderTree(folder_, 0700);
    ReadIndex();
}

MVManagerFileCache::~MVManagerFileCache() {
    // Files that were begun but never added become unlisted this way, and DeleteUnlisted removes
    // them below.
    begun_.clear();
    // The files of missing media stay, up to the limit, since the media may be on a disk that comes back.
    files_.remove_if([](const MVCacheFile& file) { return !FileExists(file.cachedFile); });
    const int megabytes = ReadSettingInt("Settings", "KeptCacheSize", kUsualCacheMegabytes);
    int64_t bytes = 0;
    // Finds the first file with which the total reaches the limit; it goes, along with all the
    // less recently used ones after it. With a limit of 1000 and files of 600, 300 and 200
    // megabytes, the totals are 600, 900 and 1100, so the third is dropped.
    const auto end = std::ranges::find_if(files_, [&](const MVCacheFile& file) {
        bytes += VersionOf(file.cachedFile).bytes;
        return bytes >> 20 >= megabytes;
    });
    // The shortened index is written first: if that fails, no file is deleted.
    if (!WriteIndex(end)) return;
    files_.erase(end, files_.end());
    DeleteUnlisted();
}

std::string MVManagerFileCache::Find(const std::string& mediaFile, MVCacheKind kind) {
    const Version version = VersionOf(mediaFile);
    const std::lock_guard guard(lock_);
    auto found = std::ranges::find_if(
        files_, [&](const MVCacheFile& file) { return file.kind == kind && file.mediaFile == mediaFile; });
    if (found == files_.end() && kind != MVCacheKind::MediaInfo) {           // that one contains the path
        // A match needs the same kind, size, time and file name, and the old path must be gone, or
        // else a copy of the media would take the entry from its original. The entry then gets the
        // new path, so the next search finds it directly.
        found = std::ranges::find_if(files_, [&](const MVCacheFile& file) {  // its folder may have been renamed
            return file.kind == kind && file.version == version &&
                   GetFileName(file.mediaFile) == GetFileName(mediaFile) && !FileExists(file.mediaFile);
        });
        if (found != files_.end()) found->mediaFile = mediaFile;
    }
    if (found == files_.end()) return "";
    const bool hasChanged = version.bytes >= 0 && version != found->version;  // a missing file may come back
    if (hasChanged || !FileExists(found->cachedFile)) {
        unlink(found->cachedFile.c_str());
        files_.erase(found);
        return "";
    }
    // Moves the entry to the front as the most recently used, without copying it.
    files_.splice(files_.begin(), files_, found);
    return found->cachedFile;
}

// Returns an empty string if no file could be created or `make` failed. The lock isn't held while
// `make` runs, so other threads can use the cache during slow work.
std::string MVManagerFileCache::FindOrMake(const std::string& mediaFile, MVCacheKind kind, const Make& make) {
    std::string file = Find(mediaFile, kind);
    if (!file.empty()) return file;
    file = MakeCacheFileName(mediaFile, kind);
    if (file.empty()) return file;
    if (!make(file)) {
        unlink(file.c_str());
        return {};
    }
    Add(file);
    return file;
}

std::string MVManagerFileCache::MakeCacheFileName(const std::string& mediaFile, MVCacheKind kind) {
    CreateFolderTree(folder_, 0700);  // again, since the user may have cleaned up the disk
    const std::string path = MakeTemporaryFile(kExtensions[static_cast<int>(kind)], folder_);
    // Taken before the file is filled: if the media changes during the work, the entry holds the
    // old version and Find rejects it later.
    const Version version = VersionOf(mediaFile);
    const std::lock_guard guard(lock_);
    // While it is in begun_, ClearCache spares the unfinished file, and Find doesn't return it.
    if (!path.empty()) begun_.push_front({mediaFile, path, kind, version});
    return path;
}

void MVManagerFileCache::Add(const std::string& cachedFile) {
    const std::lock_guard guard(lock_);
    const auto file = std::ranges::find(begun_, cachedFile, &MVCacheFile::cachedFile);
    if (file != begun_.end()) files_.splice(files_.begin(), begun_, file);

    // If the program is killed, files that aren't in the index are lost.
    constexpr std::chrono::seconds kPause(1);
    const auto now = std::chrono::steady_clock::now();
    // Writes at most about once a second. After a write at 0 s, an Add at 0.4 s leaves the index
    // alone, and one at 1.2 s writes both entries. A failed write doesn't move indexed_, so the
    // next Add tries again.
    if (now - indexed_ >= kPause && WriteIndex(files_.end())) indexed_ = now;
}

// Removes the entries of every kind for this media. An entry stays if its file can't be deleted.
// The index isn't rewritten here, but ReadIndex skips files that are gone.
void MVManagerFileCache::Forget(const std::string& mediaFile) {
    const std::lock_guard guard(lock_);
    std::erase_if(files_, [&](const MVCacheFile& file) {
        return file.mediaFile == mediaFile && unlink(file.cachedFile.c_str()) == 0;
    });
}

// Unlike the destructor, this drops the files of missing media and ignores the size limit. Returns
// the number of deleted files, 0 if the index couldn't be written.
int MVManagerFileCache::ClearCache() {
    const std::lock_guard guard(lock_);
    files_.remove_if([](const MVCacheFile& file) { return !FileExists(file.mediaFile); });
    return WriteIndex(files_.end()) ? DeleteUnlisted() : 0;
}

int MVManagerFileCache::DeleteUnlisted() const {
    int deleted = 0;
    for (LDirectoryIterator entry(folder_); entry.Next();) {
        if (entry.IsFolder() || !IsOurs(entry.Path())) continue;
        const auto isListed = [&](const std::list<MVCacheFile>& files) {
            return std::ranges::find(files, entry.Path(), &MVCacheFile::cachedFile) != files.end();
        };
        if (!isListed(files_) && !isListed(begun_) && unlink(entry.Path().c_str()) == 0) ++deleted;
    }
    return deleted;
}

MVManagerFileCache::Version MVManagerFileCache::VersionOf(const std::string& path) {
    struct stat info;
    if (stat(path.c_str(), &info) != 0) return {};
    // Seconds and nanoseconds become one number: 5 s and 20 ns give 5000000020.
    return {info.st_size, info.st_mtim.tv_sec * int64_t{1'000'000'000} + info.st_mtim.tv_nsec};
}

bool MVManagerFileCache::IsOurs(const std::string& path) const {
    const std::string name = GetFileName(path);
    // Rebuilding the path from the bare name rules out other folders: with the folder /c, the path
    // /c/sub/a.wav gives /c/a.wav, which differs. Excluding the index keeps DeleteUnlisted from
    // removing it.
    return name != kIndexName && path == JoinPath(folder_, name);
}

void MVManagerFileCache::ReadIndex() {
    LChunkReader index;
    if (!index.Load(JoinPath(folder_, kIndexName), kDocumentKind)) return;
    for (const LChunk& record : index.Root()) {
        if (record.tag != kFile) continue;
        MVCacheFile file;
        for (const LChunk& field : record) {
            switch (field.tag) {
                case kMediaFile: file.mediaFile = field.Text(); break;
                case kCachedFile: file.cachedFile = field.Text(); break;
                case kKind: file.kind = static_cast<MVCacheKind>(field.Integer()); break;
                case kMediaBytes: file.version.bytes = field.Integer(); break;
                case kMediaChangedAt: file.version.changedAt = field.Integer(); break;
            }
        }
        // The index may be damaged or forged, and its files are deleted some day: accept only our own.
        const bool isKnown = file.kind >= MVCacheKind::Sound && IsOurs(file.cachedFile);
        // Appending keeps the order of the index, and with it the order of last use.
        if (isKnown && FileExists(file.cachedFile)) files_.push_back(std::move(file));
    }
}

// Writes the entries before `end`, in order of use. Files in begun_ are left out, as they may be
// incomplete.
bool MVManagerFileCache::WriteIndex(std::list<MVCacheFile>::const_iterator end) const {
    LChunkFile index(kDocumentKind, kFormat);
    for (auto file = files_.begin(); file != end; ++file) {
        index.WriteContainer(kFile, [&] {
            index.WriteString(kMediaFile, file->mediaFile);
            index.WriteString(kCachedFile, file->cachedFile);
            index.WriteInt32(kKind, static_cast<int32_t>(file->kind));
            index.WriteInt64(kMediaBytes, file->version.bytes);
            index.WriteInt64(kMediaChangedAt, file->version.changedAt);
        });
    }
    return WriteWholeFile(JoinPath(folder_, kIndexName), index.Finish(), 0600, false);
}
