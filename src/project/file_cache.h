// Files derived from the media files of projects: sound as plain samples, thumbnails, facts about videos. They are kept
// between runs, up to a limit, the most recently used ones first. [any thread]
//
//   const std::string sound = cache.FindOrMake(
//       video, MVCacheKind::Sound, [&](const std::string& made) { return Decode(video, made); });
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <list>
#include <mutex>
#include <string>

enum class MVCacheKind : int32_t { Sound, Thumbnail, MediaInfo, LargeThumbnail };  // as stored

class MVManagerFileCache {
public:
    static std::string GetCacheFolder();  // a folder within the one of the settings

    explicit MVManagerFileCache(std::string folder = GetCacheFolder());
    ~MVManagerFileCache();  // deletes the least recently used files beyond the limit, and what killed runs have left
    MVManagerFileCache(const MVManagerFileCache&) = delete;
    MVManagerFileCache& operator=(const MVManagerFileCache&) = delete;

    // "" if there is none, or if the media file has changed since.
    std::string Find(const std::string& mediaFile, MVCacheKind kind);
    // If there is none, `make` writes it; "" if that fails.
    using Make = std::function<bool(const std::string& cachedFile)>;
    std::string FindOrMake(const std::string& mediaFile, MVCacheKind kind, const Make& make);

    // Creates an empty file; "" on failure. Call it before reading the media file, so that changes during the reading
    // are noticed.
    std::string MakeCacheFileName(const std::string& mediaFile, MVCacheKind kind);
    void Add(const std::string& cachedFile);  // after it is complete

    void Forget(const std::string& mediaFile);  // it is to be read in another way

    struct Version {  // of a media file; differs after every change, and is empty for a missing file
        int64_t bytes = -1, changedAt = 0;
        bool operator==(const Version&) const = default;
    };
    static Version VersionOf(const std::string& path);

    int ClearCache();  // deletes files of media that are gone, and files that aren't in the index; returns their number

private:
    struct MVCacheFile {
        std::string mediaFile, cachedFile;
        MVCacheKind kind{-1};
        Version version;
    };

    bool IsOurs(const std::string& path) const;  // true for files directly in the cache folder
    int DeleteUnlisted() const;
    void ReadIndex();
    bool WriteIndex(std::list<MVCacheFile>::const_iterator end) const;  // lists the files before `end`

    const std::string folder_;
    std::mutex lock_;
    std::list<MVCacheFile> files_;                   // the most recently used one first
    std::list<MVCacheFile> begun_;                   // not complete yet
    std::chrono::steady_clock::time_point indexed_;  // when the index was last written
};
