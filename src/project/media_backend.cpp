#include "project/media_backend.h"

namespace {

class NullBackend : public MVMediaBackend {
    LMediaSourceRef OpenVideo(const std::string&) override { return GetNullMediaSource(); }
};

MVMediaBackend* current = nullptr;

}  // namespace

MVMediaBackend& GetMediaBackend() {
    static NullBackend none;
    return current ? *current : none;
}

void SetMediaBackend(MVMediaBackend* backend) { current = backend; }
