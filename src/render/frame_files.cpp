#include "render/frame_files.h"

#include "imaging/files/image_file.h"
#include "media/nodes.h"
#include "project/media_backend.h"

bool MVFrameFiles::Find(const MVFileImage& file, std::shared_ptr<const MVCachedImage>& image) {
    if (const auto* const known = cache_.FindImage(file.path, file.time)) {
        image = *known;
        return true;
    }
    const auto [added, isNew] = files_.try_emplace(file.path);
    if (isNew && file.isVideo) added->second.video = cache_.TakeMediaSource(file.path);
    return false;
}

std::shared_ptr<const MVCachedImage> MVFrameFiles::Read(const MVFileImage& file) {
    File& source = files_.at(file.path);
    std::lock_guard guard(source.reading);
    const auto [added, isNew] = source.images.try_emplace(file.time);
    if (isNew) {
        auto image = std::make_shared<const MVCachedImage>(Decode(file, source.video));
        if (image->HasPixels()) added->second = std::move(image);
    }
    return added->second;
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
