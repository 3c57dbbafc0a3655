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
    if (file.isFilm && !films_.contains(file.path)) films_[file.path] = cache_.TakeFilm(file.path);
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
    if (!file.isFilm) {
        LImageBuffer image;
        LoadImageFile(image, file.path);
        return image;
    }
    LMediaSourceRef& film = films_[file.path];
    if (!film || film->IsFailed()) {
        film = MakePixelFormatNode(CreateBackwardNode(GetMediaBackend().OpenVideo(file.path)), PixelBGRA32);
    }
    LPlainTaskContext task;  // never stops: an interrupted film would count as unreadable
    LVideoFrame frame;
    if (film->IsFailed() || !film->Seek(file.time) || !film->ReadFrame(task, frame)) return {};
    return std::move(frame.image);
}

void MVFrameFiles::Keep() {
    for (auto& [file, picture] : pictures_) cache_.StorePicture(file.path, file.time, std::move(picture));
    for (auto& [path, film] : films_) {
        if (film && !film->IsFailed()) cache_.StoreFilm(path, std::move(film));
    }
}
