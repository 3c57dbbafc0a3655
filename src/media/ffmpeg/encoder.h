// Helpers for FFmpeg's encoders. They may return packets much later than the frames went in.
#pragma once

#include <functional>
#include <string>

#include "media/ffmpeg/library.h"

// An encoder, not opened yet; null if this FFmpeg lacks it.
LFFmpegPtr<AVCodecContext> FindEncoder(const std::string& name);

// Fails on unknown options in lists such as "crf=21:preset=fast". The container decides where headers go.
bool OpenEncoder(AVCodecContext& encoder, const std::string& options, const AVOutputFormat& container);

// Encodes a frame and passes finished packets to `take`; without a frame, all that remain. False if either of them
// fails.
using LTakePacket = std::function<bool(AVPacket& packet)>;
bool EncodeFrame(AVCodecContext& encoder, const AVFrame* frame, const LTakePacket& take);
