/*
 * Keeps files and effect images within a limit of bytes. The counter uses_ serves as a clock: an
 * entry whose usedAt is at least frameStart_ belongs to the current frame. Store and Remove keep
 * held_ equal to the bytes of all entries, and usedInFrame_ to those of the current frame.
 */
#include "render/render_cache.h"

#include <algorithm>

void MVManagerRenderCache::BeginFrame() {
    frameStart_ = ++uses_;
    usedInFrame_ = 0;
    isTooSmall_ = false;
    unkept_.clear();
}

void MVManagerRenderCache::Use(Entry& entry) {
    // The bytes count once for each frame, however often the entry is used. A new entry has usedAt
    // 0, so it is counted as well.
    if (entry.usedAt < frameStart_) usedInFrame_ += entry.bytes;
    entry.usedAt = ++uses_;
}

template <class Content>
Content* MVManagerRenderCache::Find(const Key& key) {
    const auto found = entries_.find(key);
    if (found == entries_.end()) return nullptr;
    Use(found->second);
    return &std::get<Content>(found->second.content);
}

void MVManagerRenderCache::Remove(std::map<Key, Entry>::iterator entry) {
    held_ -= entry->second.bytes;
    if (entry->second.usedAt >= frameStart_) usedInFrame_ -= entry->second.bytes;
    entries_.erase(entry);
}

bool MVManagerRenderCache::MakeRoom(size_t bytes) {
    // The first test keeps `limit_ - bytes` from wrapping around. With a limit of 100 and 40 used
    // in this frame, 60 more bytes fit but 61 don't. Since the frame's entries are the newest, the
    // loop ends before it reaches them.
    if (bytes > limit_ || usedInFrame_ > limit_ - bytes) return false;
    while (held_ > limit_ - bytes) {
        Remove(std::ranges::min_element(entries_, {}, [](const auto& entry) { return entry.second.usedAt; }));
    }
    return true;
}

void MVManagerRenderCache::DropUnused() {
    for (auto next = entries_.begin(); next != entries_.end();) {
        const auto entry = next++;
        if (entry->second.usedAt < frameStart_) Remove(entry);
    }
}

void MVManagerRenderCache::Store(Key key, Entry entry) {
    const auto old = entries_.find(key);
    // The old entry goes first, or its bytes would take room from its own replacement.
    if (old != entries_.end()) Remove(old);
    const bool fits = MakeRoom(entry.bytes);
    if (!fits && key.isVideo) {
        DropUnused();
    } else if (!fits) {
        isTooSmall_ = true;
        if (key.place.object) unkept_.insert(key.place.object);
        return;
    }
    held_ += entry.bytes;
    Use(entries_.emplace(std::move(key), std::move(entry)).first->second);
}

std::shared_ptr<MVMediaFile> MVManagerRenderCache::GetFile(const std::string& path, bool isVideo) {
    if (const auto* const known = Find<std::shared_ptr<MVMediaFile>>({.file = path, .isVideo = isVideo})) return *known;
    auto file = std::make_shared<MVMediaFile>(path, isVideo);
    // The size is still 0 here; StoreFile replaces the entry once the file was read.
    Store({.file = path, .isVideo = isVideo}, {.content = file});
    return file;
}

void MVManagerRenderCache::StoreFile(const std::shared_ptr<MVMediaFile>& file) {
    file->DropOldImages();
    Store({.file = file->GetPath(), .isVideo = file->IsVideo()}, {.content = file, .bytes = file->GetByteSize()});
}

const MVObjectRender* MVManagerRenderCache::FindEffectRender(const MVObjectPlace& place) {
    return Find<MVObjectRender>({.place = place});
}

void MVManagerRenderCache::StoreEffectRender(const MVObjectPlace& place, MVObjectRender render) {
    const size_t bytes = render.image->GetFormat().GetByteSize();
    Store({.place = place}, {.content = std::move(render), .bytes = bytes});
}

void MVManagerRenderCache::InvalidateEffectRenders(MVSerial object) {
    for (auto& [key, entry] : entries_) {
        auto* const render = std::get_if<MVObjectRender>(&entry.content);
        // The image stays, since it can be shown until a new one is ready. Compositions are marked
        // whatever object changed.
        if (render && (object == 0 || object == key.place.object || render->isComposition)) render->isValid = false;
    }
}
