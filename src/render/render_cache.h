// The cache of renderers: media files with their decoded images, and objects with their effects. If it is full, the
// least recently used entries are removed. Only the videos of the current frame may exceed the limit: opening them
// again for each frame would take the same memory and much longer. The renderers of an export share one, on one thread.
#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <variant>

#include "render/media_file.h"
#include "render/object_render.h"

class MVManagerRenderCache {
public:
    explicit MVManagerRenderCache(size_t limit) : limit_(limit) {}  // in bytes

    void BeginFrame();  // entries that are used from now on stay until the next frame
    void Clear() { *this = MVManagerRenderCache(limit_); }

    uint64_t GetFrame() const { return frameStart_; }  // a number for MVMediaFile::Ask

    std::shared_ptr<MVMediaFile> GetFile(const std::string& path, bool isVideo);
    void StoreFile(const std::shared_ptr<MVMediaFile>& file);  // call it after the file was read

    const MVObjectRender* FindEffectRender(const MVObjectPlace& place);  // null: not found; valid until the next call
    void StoreEffectRender(const MVObjectPlace& place, MVObjectRender render);
    void InvalidateEffectRenders(MVSerial object);  // also of objects that show it; 0: of all objects

    bool MakeRoom(size_t bytes);                     // false: the current frame uses all of it
    bool IsTooSmall() const { return isTooSmall_; }  // for the results of the last frame
    bool IsTooSmallFor(MVSerial object) const { return unkept_.contains(object); }  // with its effects
    size_t GetByteSize() const { return held_; }
    size_t GetLimit() const { return limit_; }

private:
    struct Key {
        std::string file;  // or
        MVObjectPlace place;
        bool isVideo = false;  // some files can be shown as a photo, too
        auto operator<=>(const Key&) const = default;
    };
    struct Entry {
        std::variant<std::shared_ptr<MVMediaFile>, MVObjectRender> content;
        size_t bytes = 0;
        uint64_t usedAt = 0;
    };

    template <class Content>
    Content* Find(const Key& key);
    void Use(Entry& entry);
    void Store(Key key, Entry entry);
    void Remove(std::map<Key, Entry>::iterator entry);
    void DropUnused();  // in the current frame

    std::map<Key, Entry> entries_;
    size_t limit_;
    std::set<MVSerial> unkept_;          // objects whose images didn't fit in the last frame
    size_t held_ = 0, usedInFrame_ = 0;  // bytes
    uint64_t uses_ = 1, frameStart_ = 1;
    bool isTooSmall_ = false;
};
