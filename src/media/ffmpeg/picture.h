// Decoded pictures into ours: upright, in a type that the kernels know, with the right colours.
#pragma once

#include "imaging/core/image_buffer.h"
#include "media/ffmpeg/library.h"

// How a phone was held. First turned upside down, then clockwise.
struct LOrientation {
    bool flipped = false;
    int angle = 0;  // a multiple of 90
};
LOrientation GetOrientation(const AVStream& stream);

class LPictureConverter {
public:
    // All pictures become like the first one, whatever comes later.
    void Start(const AVFrame& first, LRational pixelAspect, LOrientation orientation);
    const LImageFormat& GetFormat() const { return upright_; }

    bool Convert(const AVFrame& frame, LImageBuffer& image);

private:
    bool ConvertLying(const AVFrame& frame, LImageBuffer& image);
    bool Rescale(const AVFrame& frame, LImageBuffer& image);

    LImageFormat lying_, upright_;
    LOrientation orientation_;
    LFFmpegPtr<SwsContext> scaler_;
    LImageBuffer turned_;  // memory that is used again
};
