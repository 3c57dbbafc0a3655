#include "render/frame_files.h"

#include <algorithm>

#include "imaging/files/image_file.h"
#include "media/nodes.h"
#include "project/media_backend.h"

bool MVFrameFiles::Find(const MVFileImage& file, std::shared_ptr<const MVCachedImage>& image) {
    if (const auto* const known = cache_.FindImage(file.path, file.time)) {
        image = *known;
        return true;
    }
    if (file.isVideo && !videos_.contains(file.path)) videos_[file.path] = cache_.TakeMediaSource(file.path);
    return false;
}

std::shared_ptr<const MVCachedImage> MVFrameFiles::Read(const MVFileImage& file) {
    const auto known = std::ranges::find(images_, file, [](const auto& entry) { return entry.first; });
    if (known != images_.end()) return known->second;
    auto image = std::make_shared<const MVCachedImage>(Decode(file));
    if (!image->HasPixels()) image = nullptr;
    images_.emplace_back(file, image);
    return image;
}

LImageBuffer MVFrameFiles::Decode(const MVFileImage& file) {
    if (!file.isVideo) {
        LImageBuffer image;
        LoadImageFile(image, file.path);
        return image;
    }
    LMediaSourceRef& video = videos_[file.path];
    if (!video || video->IsFailed()) {
        video = MakePixelFormatNode(CreateBackwardNode(GetMediaBackend().OpenVideo(file.path)), PixelBGRA32);
    }
    LPlainTaskContext task;  // never stops: an interrupted video would count as unreadable
    LVideoFrame frame;
    if (video->IsFailed() || !video->Seek(file.time) || !video->ReadFrame(task, frame)) return {};
    return std::move(frame.image);
}

void MVFrameFiles::Keep() {
    for (auto& [file, image] : images_) cache_.StoreImage(file.path, file.time, std::move(image));
    for (auto& [path, video] : videos_) {
        if (video && !video->IsFailed()) cache_.StoreMediaSource(path, std::move(video));
    }
}
