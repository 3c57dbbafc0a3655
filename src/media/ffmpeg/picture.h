// Converts decoded frames into image buffers: upright, in a supported pixel type, with the right colours.
#pragma once

#include "imaging/core/image_buffer.h"
#include "media/ffmpeg/library.h"

// The orientation of the camera. The frame is first flipped, then rotated clockwise.
struct LOrientation {
    bool flipped = false;
    int angle = 0;  // a multiple of 90
};
LOrientation GetOrientation(const AVStream& stream);

class LPictureConverter {
public:
    // All frames get the size and type of the first one, even if the stream changes.
    void Start(const AVFrame& first, LRational pixelAspect, LOrientation orientation);
    const LImageFormat& GetFormat() const { return upright_; }

    bool Convert(const AVFrame& frame, LImageBuffer& image);

private:
    bool ConvertLying(const AVFrame& frame, LImageBuffer& image);
    bool Rescale(const AVFrame& frame, LImageBuffer& image);

    LImageFormat lying_, upright_;
    LOrientation orientation_;
    LFFmpegPtr<SwsContext> scaler_;
    LImageBuffer turned_;  // kept to reuse its memory
};
