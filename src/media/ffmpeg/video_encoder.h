// Encodes frames into packets.
#pragma once

#include "media/ffmpeg/encoder.h"
#include "media/output/video_plan.h"
#include "media/source.h"

class LFFmpegVideoEncoder {
public:
    // Uses a hardware encoder if the user has enabled this and the codec is supported.
    LFFmpegVideoEncoder(const LVideoEncoding& encoding, const AVOutputFormat& container);

    LMediaStatus GetStatus() const { return status_; }
    const AVCodecContext& Context() const { return *encoder_; }

    // The image may be a few pixels larger than the video, since encoders need even sizes. If the codec doesn't support
    // alpha, transparent pixels become black. If `isKey` is true, players can start at this frame.
    bool Encode(const LImageBuffer& image, int64_t number, bool isKey, const LTakePacket& take);
    bool Finish(const LTakePacket& take) { return Encode(nullptr, take); }

    // With two passes, the first one produces no packets. After its Finish, call BeginToEncode and encode the same
    // video again.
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
    std::string statistics_;  // the result of the first pass
    LFFmpegPtr<AVCodecContext> encoder_;
    LFFmpegPtr<AVFrame> frame_;
    LFFmpegPtr<SwsContext> scaler_;     // for pixel types that imaging/ doesn't support
    LImageBuffer upright_, overBlack_;  // buffers for conversions
};
