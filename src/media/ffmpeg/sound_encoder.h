// Encodes samples into packets.
#pragma once

#include <vector>

#include "media/ffmpeg/encoder.h"
#include "media/output/video_plan.h"
#include "media/source.h"

class LAudioConverter {
public:
    LAudioConverter(const LSoundEncoding& encoding, const AVOutputFormat& container);

    LMediaStatus GetStatus() const { return status_; }
    const AVCodecContext& Context() const { return *encoder_; }

    // `frames` can be any number; packets are filled as needed.
    bool EncodeSamples(const int32_t* samples, int64_t frames, const LTakePacket& take);
    bool Finish(const LTakePacket& take);

private:
    bool EncodePending(const LTakePacket& take);
    bool FillFrame();
    bool Encode(const AVFrame* frame, const LTakePacket& take);

    LMediaStatus status_ = LMediaStatus::Failed;
    LFFmpegPtr<AVCodecContext> encoder_;
    LFFmpegPtr<AVFrame> frame_;
    size_t packetFrames_ = 0;
    std::vector<int32_t> pending_;  // samples that don't fill a packet yet
    int64_t position_ = 0;          // the position of the next packet, in frames
    // True if packets before the start are left out. The encoder's delay then fills whole packets: it begins with
    // silence.
    bool leavesOutDelay_ = false;
};
