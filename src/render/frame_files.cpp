#include "render/frame_files.h"

#include "imaging/files/image_file.h"
#include "media/nodes.h"
#include "project/media_backend.h"

bool MVFrameFiles::Find(const MVFileImage& file, const Choose& choose, MVDrawing::Image& image) {
    const auto* const known = cache_.FindImage(file.path, file.time);
    room_ = static_cast<int64_t>(cache_.GetFreeBytes());
    if (known) {
        if (*known) image = choose(**known);
        if (!*known || image.pixels) return true;  // otherwise the cached copies are too small
    }
    const auto [added, isNew] = files_.try_emplace(file.path);
    if (isNew && file.isVideo) added->second.video = cache_.TakeMediaSource(file.path);
    return false;
}

MVDrawing::Image MVFrameFiles::Read(const MVFileImage& file, const Choose& choose) {
    File& source = files_.at(file.path);
    std::lock_guard guard(source.reading);
    const auto [added, isNew] = source.images.try_emplace(file.time);
    MVDrawing::Image chosen;
    if (added->second) chosen = choose(*added->second);
    if (!isNew && (!added->second || chosen.pixels)) return chosen;
    auto image = std::make_shared<const MVCachedImage>(Decode(file, source.video));
    if (!image->HasPixels()) return {};
    chosen = choose(*image);
    added->second = FitInCache(std::move(image));
    return chosen;
}

// A few large photos would fill the cache, and the others would be decoded again for each frame. So images are kept
// whole only while there is room for two of them, and later ones as small as they are shown.
std::shared_ptr<const MVCachedImage> MVFrameFiles::FitInCache(std::shared_ptr<const MVCachedImage> image) {
    const auto bytes = static_cast<int64_t>(image->GetByteSize());
    if (room_.fetch_sub(bytes) >= 2 * bytes) return image;
    image = image->KeepUsedSizes();
    room_ += bytes - static_cast<int64_t>(image->GetByteSize());
    return image;
}

LImageBuffer MVFrameFiles::Decode(const MVFileImage& file, LMediaSourceRef& video) {
    if (!file.isVideo) {
        LImageBuffer image;
        LoadImageFile(image, file.path);
        return image;
    }
    if (!video || video->IsFailed()) {
        video = MakePixelFormatNode(CreateBackwardNode(GetMediaBackend().OpenVideo(file.path)), PixelBGRA32);
    }
    LPlainTaskContext task;  // never stops: an interrupted video would count as unreadable
    LVideoFrame frame;
    if (video->IsFailed() || !video->Seek(file.time) || !video->ReadFrame(task, frame)) return {};
    return std::move(frame.image);
}

void MVFrameFiles::Keep() {
    for (auto& [path, file] : files_) {
        for (auto& [time, image] : file.images) cache_.StoreImage(path, time, std::move(image));
        if (file.video && !file.video->IsFailed()) cache_.StoreMediaSource(path, std::move(file.video));
    }
}
