// Files made from the media files of projects, so that these can be used fast: their sound as plain samples, their
// thumbnails, what is known of films. They are kept between runs, the latest used ones first. [any thread]
//
//   std::string sound = cache.Find(film, MVCacheKind::Sound);
//   if (sound.empty()) {
//       sound = cache.MakeCacheFileName(film, MVCacheKind::Sound);
//       if (Decode(film, sound)) cache.Add(sound);
//   }
#pragma once

#include <cstdint>
#include <list>
#include <mutex>
#include <string>

enum class MVCacheKind : int32_t { Sound, Thumbnail, MediaInfo };  // as stored

class MVManagerFileCache {
public:
    static std::string GetCacheFolder();  // of the media cache, within the one of the settings

    explicit MVManagerFileCache(std::string folder = GetCacheFolder());
    ~MVManagerFileCache();  // keeps as much as the settings say
    MVManagerFileCache(const MVManagerFileCache&) = delete;
    MVManagerFileCache& operator=(const MVManagerFileCache&) = delete;

    // "" when there is none, or when the media file has changed since.
    std::string Find(const std::string& mediaFile, MVCacheKind kind);

    // Of a new, empty file; "" when it can't be made. Ask for it before the media file is read: one that changes while
    // it is being read has to be read again.
    std::string MakeCacheFileName(const std::string& mediaFile, MVCacheKind kind);
    void Add(const std::string& cachedFile);  // once it is complete

    void Forget(const std::string& mediaFile);  // it is to be read in another way

    int ClearCache();  // deletes the files that aren't listed (any more); how many

private:
    struct Version {  // of a media file
        int64_t bytes = -1, changedAt = 0;
        bool operator==(const Version&) const = default;
    };
    struct MVCacheFile {
        std::string mediaFile, cachedFile;
        MVCacheKind kind{-1};
        Version version;
    };

    static Version VersionOf(const std::string& path);
    bool IsOurs(const std::string& path) const;  // a file directly in our folder
    void ReadIndex();
    bool WriteIndex(std::list<MVCacheFile>::const_iterator end) const;  // of the files before that one

    const std::string folder_;
    std::mutex lock_;
    std::list<MVCacheFile> files_;  // the latest used one first
    std::list<MVCacheFile> begun_;  // not complete yet
};
