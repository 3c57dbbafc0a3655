// The source of the renderer's videos: normally their files; tests can replace it.
#pragma once

#include <string>

#include "media/source.h"

class MVMediaBackend {
public:
    virtual ~MVMediaBackend() = default;
    // A failed source if it can't be read. Its frames mustn't be changed.
    virtual LMediaSourceRef OpenVideo(const std::string& path) = 0;
};

MVMediaBackend& GetMediaBackend();
void SetMediaBackend(MVMediaBackend* backend);  // null: files again
