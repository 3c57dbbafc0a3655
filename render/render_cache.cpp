/*
 * Keeps pictures of files, open films and rendered effects in one map with a common limit in
 * bytes. Every use gives an entry a new, higher number, and the entry with the lowest goes first
 * when room is needed. What the current frame has used is counted separately and isn't thrown out
 * for something new. BeginFrame has to come before each frame, or the entries of earlier ones
 * would stay protected.
 */
#include "render/render_cache.h"

#include <algorithm>
#include <chrono>

#include "imaging/files/image_file.h"
#include "media/nodes.h"
#include "render/media_backend.h"

namespace {

constexpr int64_t kRetryAfter = 1000;  // milliseconds, for files that couldn't be read

int64_t now() {
    using namespace std::chrono;
    // The steady clock doesn't jump when the system's time is set, so the wait before a retry
    // stays right.
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

}  // namespace

void MVManagerRenderCache::BeginFrame() {
    // Divides the uses into old and new: if `uses_` was 41, the frame starts at 42, and its first
    // use gets 43.
    frameStart_ = ++uses_;
    usedInFrame_ = 0;
}

void MVManagerRenderCache::Use(Entry& entry) {
    // Counts an entry only at its first use in the frame.
    if (entry.usedAt < frameStart_) usedInFrame_ += entry.bytes;
    entry.usedAt = ++uses_;
}

template <class Content>
Content* MVManagerRenderCache::Find(const Key& key) {
    // Finding counts as use. The content must have the type that belongs to the key, or std::get
    // throws. The pointer holds until the entry is removed.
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
    // The first test keeps `limit_ - bytes` from wrapping. With a limit of 100 and 30 wanted, 80
    // used in this frame leave no room, and nothing is removed. With 60 used, old entries go until
    // at most 70 are held, which ends before the frame's own are reached.
    if (bytes > limit_ || usedInFrame_ > limit_ - bytes) return false;
    while (held_ > limit_ - bytes) {
        Remove(std::ranges::min_element(entries_, {}, [](const auto& entry) { return entry.second.usedAt; }));
    }
    return true;
}

void MVManagerRenderCache::Store(Key key, Entry entry) {
    const auto old = entries_.find(key);
    // Goes first, so that its bytes aren't counted beside the new ones. If there is no room then,
    // nothing is kept under this key.
    if (old != entries_.end()) Remove(old);
    if (!MakeRoom(entry.bytes)) return;
    held_ += entry.bytes;
    Use(entries_.emplace(std::move(key), std::move(entry)).first->second);
}

template <class Read>
std::shared_ptr<const MVPicture> MVManagerRenderCache::GetPicture(const std::string& path, int64_t time, Read read) {
    const Key key = {.file = path};
    const auto* const known = Find<FilePicture>(key);
    // A failed read is kept too, as a null picture. If it failed at 5000, callers get null until
    // 5999, and at 6000 the file is tried again.
    if (known && known->time == time && (known->picture || now() - known->triedAt < kRetryAfter)) return known->picture;

    // `known` must not be used from here on: reading a film may store an entry and remove others.
    auto picture = std::make_shared<const MVPicture>(read());
    if (!picture->HasPixels()) picture = nullptr;
    Store(key, {.content = FilePicture{picture, time, now()}, .bytes = picture ? picture->GetByteSize() : 0});
    return picture;
}

std::shared_ptr<const MVPicture> MVManagerRenderCache::GetImageFrame(const std::string& path) {
    return GetPicture(path, 0, [&] {
        LImageBuffer image;
        LoadImageFile(image, path);
        return image;
    });
}

std::shared_ptr<const MVPicture> MVManagerRenderCache::GetVideoFrame(const std::string& path, int64_t time) {
    return GetPicture(path, time, [&] { return ReadVideoFrame(path, time); });
}

LImageBuffer MVManagerRenderCache::ReadVideoFrame(const std::string& path, int64_t time) {
    const Key key = {.file = path, .isFilm = true};
    LMediaSourceRef film;
    if (const auto* const open = Find<LMediaSourceRef>(key)) film = *open;
    if (!film || film->IsFailed()) {
        film = MakePixelFormatNode(GetMediaBackend().OpenVideo(path), PixelBGRA32);
        if (film->IsFailed()) return {};
        // If there is no room for it, the film still serves this frame through `film` and is
        // opened again for the next.
        Store(key, {.content = film, .bytes = 3 * film->GetFormat().GetByteSize()});
    }
    LPlainTaskContext task;  // one that turns the event loop could change the scene that is being drawn
    LVideoFrame frame;
    if (!film->Seek(time) || !film->ReadFrame(task, frame)) return {};
    return std::move(frame.image);
}

const MVObjectRender* MVManagerRenderCache::FindEffectRender(const MVObjectPlace& place) {
    return Find<MVObjectRender>({.place = place});
}

void MVManagerRenderCache::StoreEffectRender(const MVObjectPlace& place, MVObjectRender render) {
    // Must be read before `render` is moved away.
    const size_t bytes = render.image->GetFormat().GetByteSize();
    Store({.place = place}, {.content = std::move(render), .bytes = bytes});
}

void MVManagerRenderCache::InvalidateEffectRenders(MVSerial object) {
    for (auto& [key, entry] : entries_) {
        auto* const render = std::get_if<MVObjectRender>(&entry.content);
        // The pictures stay, since FinishObject can show them until new ones are ready. Renders of
        // compositions are marked for any object, as it may be inside them; 0 marks all.
        if (render && (object == 0 || object == key.place.object || render->isComposition)) render->isValid = false;
    }
}
