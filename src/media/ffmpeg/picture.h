// Converts decoded frames to image buffers with the right orientation, a supported pixel type and the right colours.
#pragma once

#include "imaging/core/image_buffer.h"
#include "media/ffmpeg/library.h"

// How the camera was held. To correct it, the frame is first flipped, then rotated clockwise.
struct LOrientation {
    bool flipped = false;
    int angle = 0;  // a multiple of 90
};
LOrientation GetOrientation(const AVStream& stream);

// Codecs from before high definition always have the colour matrix of BT.601, also for large images.
bool HasFixedColorMatrix(AVCodecID codec);

class LPictureConverter {
public:
    // `sharesFrames`: images may use the memory of the frames, and mustn't be changed.
    explicit LPictureConverter(bool sharesFrames = false) : sharesFrames_(sharesFrames) {}

    // All frames are converted to the size and type of the first one, even if the stream changes.
    void Start(const AVFrame& first, LRational pixelAspect, LOrientation orientation);
    const LImageFormat& GetFormat() const { return upright_; }

    bool Convert(const AVFrame& frame, LImageBuffer& image);

private:
    bool HasOurFormat(const AVFrame& frame) const;  // false: it must be converted
    bool Share(const AVFrame& frame, LImageBuffer& image) const;
    bool ConvertLying(const AVFrame& frame, LImageBuffer& image);
    bool Rescale(const AVFrame& frame, LImageBuffer& image);

    const bool sharesFrames_;
    LImageFormat lying_, upright_;
    LOrientation orientation_;
    LFFmpegPtr<SwsContext> scaler_;
    LImageBuffer turned_;  // a member only to reuse its memory
};
