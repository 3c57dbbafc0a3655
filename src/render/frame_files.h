// The pictures of files that a frame shows. What the cache has is taken from it while the scene is read; the rest is
// read from the disk when the frame is painted, and then kept for the next ones.
#pragma once

#include <map>

#include "render/render_cache.h"

struct MVFilePicture {
    std::string path;
    bool isFilm = false;
    int64_t time = 0;  // in the film
    bool operator==(const MVFilePicture&) const = default;
};

class MVFrameFiles {
public:
    explicit MVFrameFiles(MVManagerRenderCache& cache) : cache_(cache) {}

    // On the main thread. False: it must be read. A picture that can't be is known, too, as null.
    bool Find(const MVFilePicture& file, std::shared_ptr<const MVPicture>& picture);

    std::shared_ptr<const MVPicture> Read(const MVFilePicture& file);  // on one thread

    void Keep();  // on the main thread

private:
    LImageBuffer Decode(const MVFilePicture& file);

    MVManagerRenderCache& cache_;
    std::map<std::string, LMediaSourceRef> films_;  // null: not open yet
    std::vector<std::pair<MVFilePicture, std::shared_ptr<const MVPicture>>> pictures_;
};
