/*
 * Returns the backend that was set, or else a file reader created on first use.
 */
#include "project/media_backend.h"

#include "media/open.h"

namespace {

class FileBackend : public MVMediaBackend {
    LMediaSourceRef OpenVideo(const std::string& path) override { return OpenMediaSource(path, true); }
};

MVMediaBackend* current = nullptr;

}  // namespace

MVMediaBackend& GetMediaBackend() {
    static FileBackend files;
    return current ? *current : files;
}

// Only the pointer is kept, so the caller's object must outlive its use.
void SetMediaBackend(MVMediaBackend* backend) { current = backend; }
