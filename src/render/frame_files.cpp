#include "render/frame_files.h"

#include <algorithm>

#include "imaging/files/image_file.h"
#include "media/nodes.h"
#include "project/media_backend.h"

bool MVFrameFiles::Find(const MVFilePicture& file, std::shared_ptr<const MVPicture>& picture) {
    if (const auto* const known = cache_.FindPicture(file.path, file.time)) {
        picture = *known;
        return true;
    }
    if (file.isVideo && !videos_.contains(file.path)) videos_[file.path] = cache_.TakeVideo(file.path);
    return false;
}

std::shared_ptr<const MVPicture> MVFrameFiles::Read(const MVFilePicture& file) {
    const auto known = std::ranges::find(pictures_, file, [](const auto& entry) { return entry.first; });
    if (known != pictures_.end()) return known->second;
    auto picture = std::make_shared<const MVPicture>(Decode(file));
    if (!picture->HasPixels()) picture = nullptr;
    pictures_.emplace_back(file, picture);
    return picture;
}

LImageBuffer MVFrameFiles::Decode(const MVFilePicture& file) {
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
    for (auto& [file, picture] : pictures_) cache_.StorePicture(file.path, file.time, std::move(picture));
    for (auto& [path, video] : videos_) {
        if (video && !video->IsFailed()) cache_.StoreVideo(path, std::move(video));
    }
}
