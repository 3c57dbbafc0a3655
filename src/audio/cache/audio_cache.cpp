/*
 * Hands out numbered entries and keeps track of which numbers are taken. One set holds the numbers
 * that have a reference, the other those that have files or were handed out, and one mutex guards
 * both. An allocation claims the lowest number that is in neither set. When the last reference
 * goes, the entry releases its number, and its files are deleted unless its description names an
 * unchanged source file.
 */
#include "audio/cache/audio_cache.h"

#include <charconv>
#include <cstdio>

#include <sys/stat.h>

#include "audio/cache/entry_format.h"
#include "corelib/files/chunk_file.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"

namespace {

// In milliseconds; writing a description takes less, so after this time it is read without the lock.
constexpr int kLockMs = 3000;

// Accepts only names of cache entries: "17", but not "017", "notes" or "99999".
std::optional<uint16_t> EntryNumber(const std::string& title) {
    uint16_t number = 0;
    const char* const end = title.data() + title.size();
    const auto [stop, error] = std::from_chars(title.data(), end, number);
    // "99999" doesn't fit into 16 bits and gives an error, "17a" stops before the end, and "65534"
    // is above the last entry.
    if (error != std::errc() || stop != end || number > LAudioCache::kLastEntry) return {};
    // "017" is read as 17, but 17 is written back as "17", so the name is refused. Otherwise two
    // names could stand for one entry.
    if (std::to_string(number) != title) return {};
    return number;
}

bool LoadInfo(const std::string& path, LChunkReader& reader) {
    LFile lock;
    if (!lock.Open(path, LFile::Read)) return false;
    lock.Lock(false, kLockMs);
    return reader.Load(path, kCacheInfoDocument);
}

// True if the entry names the file that it was made from, and this file hasn't changed.
bool HasSourceFile(const std::string& infoPath) {
    // One matching record is enough. Size and time must both agree with the file on disk, and a
    // file that no longer exists doesn't count.
    LChunkReader reader;
    if (!LoadInfo(infoPath, reader)) return false;
    for (const LChunk& record : reader.Root()) {
        if (record.tag != kCacheSourceFile) continue;
        std::string path;
        int64_t bytes = 0, time = 0;
        for (const LChunk& field : record) {
            if (field.tag == kCacheSourcePath) path = field.Text();
            if (field.tag == kCacheSourceBytes) bytes = field.Integer();
            if (field.tag == kCacheSourceTime || field.tag == kCacheSourceTime64) time = field.Integer();
        }
        struct stat file;
        if (stat(path.c_str(), &file) == 0 && file.st_size == bytes && file.st_mtime == time) return true;
    }
    return false;
}

}  // namespace

// Takes the cache's mutex and reads the description from disk, so the last reference must not be
// dropped while that mutex is held.
LAudioCacheEntry::~LAudioCacheEntry() { cache_.Release(number_); }

std::string LAudioCacheEntry::GetFileName(std::string_view extension) const {
    return cache_.GetEntryFileName(number_, extension);
}

LAudioCache& LAudioCache::Get() {
    // Never destroyed, since sounds may outlive static objects.
    static auto* const cache = new LAudioCache(JoinPath(GetCachesFolder(), "Audio"));
    return *cache;
}

// Files of earlier runs are cleaned up only when the numbers run out. Each step locks the mutex
// for itself, since it isn't recursive. The result is null if the second attempt finds no number
// either.
LAudioCacheEntryRef LAudioCache::AllocateEntry() {
    if (LAudioCacheEntryRef entry = TakeFreeEntry()) return entry;
    CleanUpUnused();
    return TakeFreeEntry();
}

LAudioCacheEntryRef LAudioCache::TakeFreeEntry() {
    CreateFolderTree(folder_, 0700);  // each time, since the user may clean up the disk
    const std::scoped_lock guard(lock_);
    if (!existing_) existing_ = FindFiles(kCacheSamples);
    for (int number = 0; number <= kLastEntry; number++) {
        // The insertion both tests and claims the number. With files for 0 and 1, and 2 in use,
        // the entry gets number 3, even before a file for it exists.
        if (used_.contains(uint16_t(number)) || !existing_->insert(uint16_t(number)).second) continue;
        used_.insert(uint16_t(number));
        return MakeCounted<LAudioCacheEntry>(*this, uint16_t(number));
    }
    return {};
}

void LAudioCache::CleanUpUnused() {
    const std::scoped_lock guard(lock_);
    // All three extensions are searched, since a summary or description may be left without its
    // samples. The lock is looked up on the samples file, whichever file was found.
    for (const std::string_view extension : {kCacheSamples, kCacheWaveform, kCacheInfo})
        for (const uint16_t number : FindFiles(extension))
            if (!used_.contains(number) && !IsFileLocked(GetEntryFileName(number, kCacheSamples)))
                DeleteEntryFiles(number);
    existing_ = FindFiles(kCacheSamples);
    // Entries in use may not have written their samples yet, so the folder alone doesn't show that
    // their numbers are taken.
    existing_->insert(used_.begin(), used_.end());
}

std::string LAudioCache::GetEntryFileName(uint16_t number, std::string_view extension) const {
    return JoinPath(folder_, std::to_string(number), extension);
}

void LAudioCache::Release(uint16_t number) {
    const std::scoped_lock guard(lock_);
    used_.erase(number);
    // A kept entry stays in `existing_`, so its number isn't handed out again before a cleanup
    // deletes its files.
    if (HasSourceFile(GetEntryFileName(number, kCacheInfo))) return;
    DeleteEntryFiles(number);
    existing_->erase(number);
}

// The callers hold the mutex. Files that don't exist are passed over.
void LAudioCache::DeleteEntryFiles(uint16_t number) {
    for (const std::string_view extension : {kCacheSamples, kCacheWaveform, kCacheInfo})
        std::remove(GetEntryFileName(number, extension).c_str());
}

std::set<uint16_t> LAudioCache::FindFiles(std::string_view extension) const {
    std::set<uint16_t> numbers;
    for (LDirectoryIterator file(folder_, "*" + std::string(extension)); file.Next();)
        if (const auto number = EntryNumber(FileTitle(file.Name()))) numbers.insert(*number);
    return numbers;
}

std::optional<LAudioCacheInfo> ReadEntryInfo(const std::string& path) {
    LChunkReader reader;
    if (!LoadInfo(path, reader)) return {};
    LAudioCacheInfo info;
    for (const LChunk& chunk : reader.Root()) {
        if (chunk.tag == kCacheSampleRate) info.sampleRate = int32_t(chunk.Integer());
        if (chunk.tag == kCacheChannels) info.channels = uint8_t(chunk.Integer());
    }
    // A missing tag leaves its value at 0, so an incomplete description gives no result.
    if (info.sampleRate <= 0 || info.channels == 0) return {};
    return info;
}
