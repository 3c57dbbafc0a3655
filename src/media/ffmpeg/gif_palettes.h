// Where nothing is drawn, GIF animations are transparent in browsers. FFmpeg shows their background colour instead, but
// only if the images share a palette.
#pragma once

#include <string>

#include "media/ffmpeg/library.h"

class LGifPalettes {
public:
    // Gives the image in the packet its own copy of the shared palette. Call it for all packets, in their order.
    // Without memory, the packet doesn't change.
    void Separate(AVPacket& packet);

private:
    std::string shared_;
};
