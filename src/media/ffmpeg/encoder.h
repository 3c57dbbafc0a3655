// An encoder of FFmpeg's: frames go in, and packets come out, some of them much later.
#pragma once

#include <functional>
#include <string>

#include "media/ffmpeg/library.h"

// The encoder ready to be set up; null when this FFmpeg lacks it.
LFFmpegPtr<AVCodecContext> FindEncoder(const std::string& name);

// With options such as "crf=21:preset=fast", which it has to know. Needs `container` for what goes into its header.
bool OpenEncoder(AVCodecContext& encoder, const std::string& options, const AVOutputFormat& container);

// Gives the frame to the encoder, and to `take` what is ready; without a frame all that is left. False when either of
// them fails.
using LTakePacket = std::function<bool(AVPacket& packet)>;
bool EncodeFrame(AVCodecContext& encoder, const AVFrame* frame, const LTakePacket& take);
