// The images of media files in a frame. Cached ones are found while the composition is read. The others are read from
// the disk before the frame is painted, and then cached.
#pragma once

#include <map>
#include <mutex>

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

    // On any number of threads, which decode different files at once.
    std::shared_ptr<const MVCachedImage> Read(const MVFileImage& file);

    void Keep();  // on the main thread

private:
    struct File {
        std::mutex reading;
        LMediaSourceRef video;                                           // null: not open yet
        std::map<int64_t, std::shared_ptr<const MVCachedImage>> images;  // by their time
    };
    static LImageBuffer Decode(const MVFileImage& file, LMediaSourceRef& video);

    MVManagerRenderCache& cache_;
    std::map<std::string, File> files_;  // those to be read
};
