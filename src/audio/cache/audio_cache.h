// A cache of decoded sound on disk, for clips of imported projects, which take long to decode. The sound of
// media files lies in the media cache (project/file_cache.h).
//
//   LAudioCacheEntryRef entry = cache.AllocateEntry();
//   LSoundWriterRef writer = MakeAudioCacheWriter(sound->GetSampleRate(), sound->GetChannels(), entry);
//   ...
//   LSoundSource cached = OpenAudioCacheEntry(entry, clipGain);
//
// An entry has three files: its samples, a summary for waveforms, and a description.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <set>
#include <string>

#include "audio/core/samples.h"
#include "audio/core/source.h"
#include "audio/core/writer.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

class LAudioCache;

// A reference to an entry of the cache. The entry's files are deleted with the last reference. The cache must outlive
// its entries.
class LAudioCacheEntry : public LCounted {
public:
    LAudioCacheEntry(LAudioCache& cache, uint16_t number) : cache_(cache), number_(number) {}
    ~LAudioCacheEntry() override;

    std::string GetFileName(std::string_view extension) const;

private:
    LAudioCache& cache_;
    const uint16_t number_;
};
using LAudioCacheEntryRef = LCountedPtr<LAudioCacheEntry>;  // null if there is no entry

// All operations can be called on any thread.
class LAudioCache {
public:
    static constexpr uint16_t kLastEntry = 65533;

    static LAudioCache& Get();  // the program's cache, in a folder of its own

    explicit LAudioCache(std::string folder) : folder_(std::move(folder)) {}
    LAudioCache(const LAudioCache&) = delete;
    LAudioCache& operator=(const LAudioCache&) = delete;

    LAudioCacheEntryRef AllocateEntry();  // null if the cache has too many entries
    void CleanUpUnused();                 // deletes entries of earlier runs, and no other files

private:
    friend class LAudioCacheEntry;

    std::string GetEntryFileName(uint16_t number, std::string_view extension) const;
    void Release(uint16_t number);
    void DeleteEntryFiles(uint16_t number);
    std::set<uint16_t> FindFiles(std::string_view extension) const;
    LAudioCacheEntryRef TakeFreeEntry();

    const std::string folder_;
    std::mutex lock_;
    std::set<uint16_t> used_;                     // entries with references
    std::optional<std::set<uint16_t>> existing_;  // entries with files; listed when the first entry is allocated
};

struct LAudioCacheInfo {
    int32_t sampleRate = 0;
    int channels = 0;
};
std::optional<LAudioCacheInfo> ReadEntryInfo(const std::string& path);  // `path` is that of the description

LSoundWriterRef MakeAudioCacheWriter(int32_t sampleRate, int channels, const LAudioCacheEntryRef& entry);

// A `gain` of 2^24 leaves the sound unchanged.
LSoundSource OpenAudioCacheEntry(const LAudioCacheEntryRef& entry, int32_t gain = kUnityGain);
LSoundSource OpenAudioCacheFile(const std::string& path);  // opens any ".aud" file that has its description beside it

// A piece of a track. A clip without an entry is a gap.
struct LAudioClip {
    LAudioCacheEntryRef entry;
    int64_t length = 0;  // in frames
    int32_t gain = kUnityGain;
    int64_t offset = 0;  // the frame of the entry at which the clip starts
};

// Renders the sound into the cache. Fails if this would leave the disk nearly full.
LResult CacheSoundSource(LTaskContext& task, const LSoundSource& source, const LAudioCacheEntryRef& entry);
LResult CacheClip(LTaskContext& task, const LSoundSource& source, LAudioClip& clip,
                  LAudioCache& cache = LAudioCache::Get());
