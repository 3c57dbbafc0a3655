// Where the renderer gets its films from: their files, unless a test sets something else.
#pragma once

#include <string>

#include "media/source.h"

class MVMediaBackend {
public:
    virtual ~MVMediaBackend() = default;
    virtual LMediaSourceRef OpenVideo(const std::string& path) = 0;  // a failed one when it can't be read
};

MVMediaBackend& GetMediaBackend();
void SetMediaBackend(MVMediaBackend* backend);  // null: files again
