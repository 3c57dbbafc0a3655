// Films for the renderer. Decoding them is the business of media/; the program sets the back end at its start.
#pragma once

#include <string>

#include "media/source.h"

class MVMediaBackend {
public:
    virtual ~MVMediaBackend() = default;
    virtual LMediaSourceRef OpenVideo(const std::string& path) = 0;  // a failed one when it can't be read
};

MVMediaBackend& GetMediaBackend();  // until one is set, no film can be read
void SetMediaBackend(MVMediaBackend* backend);
