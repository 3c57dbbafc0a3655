// The images of media files in a frame. Cached ones are found while the composition is read. The others are read from
// the disk before the frame is painted, and then cached.
#pragma once

#include <map>

#include "render/render_cache.h"

struct MVFilePicture {
    std::string path;
    bool isVideo = false;
    int64_t time = 0;  // in the video
    bool operator==(const MVFilePicture&) const = default;
};

class MVFrameFiles {
public:
    explicit MVFrameFiles(MVManagerRenderCache& cache) : cache_(cache) {}

    // On the main thread. False: call Read later. Unreadable images are found as null.
    bool Find(const MVFilePicture& file, std::shared_ptr<const MVPicture>& picture);

    std::shared_ptr<const MVPicture> Read(const MVFilePicture& file);  // on one thread

    void Keep();  // on the main thread

private:
    LImageBuffer Decode(const MVFilePicture& file);

    MVManagerRenderCache& cache_;
    std::map<std::string, LMediaSourceRef> videos_;  // null: not open yet
    std::vector<std::pair<MVFilePicture, std::shared_ptr<const MVPicture>>> pictures_;
};
