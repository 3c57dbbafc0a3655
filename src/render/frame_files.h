// The images of media files in a frame. Cached ones are found while the composition is read. The others are read from
// the disk before the frame is painted, and then cached.
#pragma once

#include <map>

#include "render/render_cache.h"

struct MVFileImage {
    std::string path;
    bool isVideo = false;
    int64_t time = 0;  // in the video
    bool operator==(const MVFileImage&) const = default;
};

class MVFrameFiles {
public:
    explicit MVFrameFiles(MVManagerRenderCache& cache) : cache_(cache) {}

    // On the main thread. False: call Read later. Unreadable images are found as null.
    bool Find(const MVFileImage& file, std::shared_ptr<const MVCachedImage>& image);

    std::shared_ptr<const MVCachedImage> Read(const MVFileImage& file);  // on one thread

    void Keep();  // on the main thread

private:
    LImageBuffer Decode(const MVFileImage& file);

    MVManagerRenderCache& cache_;
    std::map<std::string, LMediaSourceRef> videos_;  // null: not open yet
    std::vector<std::pair<MVFileImage, std::shared_ptr<const MVCachedImage>>> images_;
};
