// The renderer's cache of decoded images, open videos, and objects with their effects. If it is full, the least
// recently used entries are removed.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <variant>

#include "media/source.h"
#include "render/cached_image.h"
#include "render/object_render.h"

class MVManagerRenderCache {
public:
    explicit MVManagerRenderCache(size_t limit) : limit_(limit) {}  // in bytes

    void BeginFrame();  // entries that are used from now on stay until the next frame
    void Clear() { *this = MVManagerRenderCache(limit_); }

    // Images of files. Null: it must be read. A pointer to null: reading failed a moment ago.
    const std::shared_ptr<const MVCachedImage>* FindImage(const std::string& path, int64_t time);
    void StoreImage(const std::string& path, int64_t time, std::shared_ptr<const MVCachedImage> image);
    LMediaSourceRef TakeMediaSource(const std::string& path);  // null: the video isn't open
    void StoreMediaSource(const std::string& path, LMediaSourceRef video);

    const MVObjectRender* FindEffectRender(const MVObjectPlace& place);  // null: not found; valid until the next call
    void StoreEffectRender(const MVObjectPlace& place, MVObjectRender render);
    void InvalidateEffectRenders(MVSerial object);  // also of objects that show it; 0: of all objects

    bool MakeRoom(size_t bytes);                     // false: the current frame uses all of it
    bool IsTooSmall() const { return isTooSmall_; }  // for the results of the last frame
    bool IsTooSmallFor(MVSerial object) const { return unkept_.contains(object); }  // with its effects
    size_t GetFreeBytes() const { return limit_ - usedInFrame_; }                   // not used by the current frame
    size_t GetByteSize() const { return held_; }
    size_t GetLimit() const { return limit_; }

private:
    struct Key {
        std::string file;  // or
        MVObjectPlace place;
        bool isVideo = false;  // the entry is the open video, not an image
        auto operator<=>(const Key&) const = default;
    };
    struct DecodedImage {
        std::shared_ptr<const MVCachedImage> image;  // null: it can't be read
        int64_t time = 0;                            // in the video
        int64_t triedAt = 0;                         // system time
    };
    struct Entry {
        std::variant<DecodedImage, LMediaSourceRef, MVObjectRender> content;
        size_t bytes = 0;
        uint64_t usedAt = 0;
    };

    template <class Content>
    Content* Find(const Key& key);
    void Use(Entry& entry);
    void Store(Key key, Entry entry);
    void Remove(std::map<Key, Entry>::iterator entry);

    std::map<Key, Entry> entries_;
    size_t limit_;
    std::set<MVSerial> unkept_;          // objects whose images didn't fit in the last frame
    size_t held_ = 0, usedInFrame_ = 0;  // bytes
    uint64_t uses_ = 1, frameStart_ = 1;
    bool isTooSmall_ = false;
};
