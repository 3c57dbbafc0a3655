// The images of media files in a frame. Cached ones are found while the composition is read. The others are read from
// the disk before the frame is painted, and then cached.
#pragma once

#include <atomic>
#include <functional>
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

    // Calls GetFor of the image, and returns the result.
    using Choose = std::function<MVDrawing::Image(const MVCachedImage& image)>;

    // On the main thread. False: call Read later. Unreadable images are found without pixels.
    bool Find(const MVFileImage& file, const Choose& choose, MVDrawing::Image& image);

    // On any number of threads, which decode different files at once. Without pixels if the file is unreadable.
    MVDrawing::Image Read(const MVFileImage& file, const Choose& choose);

    void Keep();  // on the main thread

private:
    struct File {
        std::mutex reading;
        LMediaSourceRef video;                                           // null: not open yet
        std::map<int64_t, std::shared_ptr<const MVCachedImage>> images;  // by their time
    };
    static LImageBuffer Decode(const MVFileImage& file, LMediaSourceRef& video);
    std::shared_ptr<const MVCachedImage> FitInCache(std::shared_ptr<const MVCachedImage> image);

    MVManagerRenderCache& cache_;
    std::map<std::string, File> files_;  // those to be read
    std::atomic<int64_t> room_ = 0;      // bytes of the cache that the frame doesn't use yet
};
