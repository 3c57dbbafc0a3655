// Encodes frames into packets.
#pragma once

#include "media/ffmpeg/encoder.h"
#include "media/source.h"
#include "media/video_plan.h"

class LFFmpegVideoEncoder {
public:
    // Uses the graphics card if the user wants it and it supports the codec.
    LFFmpegVideoEncoder(const LVideoEncoding& encoding, const AVOutputFormat& container);

    LMediaStatus GetStatus() const { return status_; }
    const AVCodecContext& Context() const { return *encoder_; }

    // Frames may be a few pixels larger: encoders want even sides. Transparent places become black where the codec
    // knows no alpha. A key frame is one that players can start at.
    bool Encode(const LImageBuffer& image, int64_t number, bool isKey, const LTakePacket& take);
    bool Finish(const LTakePacket& take) { return Encode(nullptr, take); }

    // In the first of two passes no packets are made. Finish then starts the second pass, with the same video.
    bool IsInFirstPass() const { return isInFirstPass_; }
    bool BeginToEncode();

private:
    bool OpenHardware(const LVideoEncoding& encoding, const AVOutputFormat& container);
    bool Open(const LVideoEncoding& encoding, const AVOutputFormat& container);
    bool Encode(const AVFrame* frame, const LTakePacket& take);
    bool FillFrame(const LImageBuffer& image);
    bool RenewFrame();
    bool ConvertIntoFrame(const LImageBuffer& image);
    bool ScaleIntoFrame(const LImageBuffer& image);

    LMediaStatus status_ = LMediaStatus::Failed;
    const LVideoEncoding encoding_;
    const AVOutputFormat& container_;
    bool isInFirstPass_ = false;
    std::string statistics_;  // from the first pass
    LFFmpegPtr<AVCodecContext> encoder_;
    LFFmpegPtr<AVFrame> frame_;
    LFFmpegPtr<SwsContext> scaler_;     // for pixel types that imaging/ doesn't support
    LImageBuffer upright_, overBlack_;  // buffers for conversion
};
