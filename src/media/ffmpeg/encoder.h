// Helpers for FFmpeg's encoders, which may return packets much later than they receive the frames.
#pragma once

#include <functional>
#include <string>

#include "media/ffmpeg/library.h"

// Returns an encoder that isn't opened yet, or null if FFmpeg doesn't have it.
LFFmpegPtr<AVCodecContext> FindEncoder(const std::string& name);

// `options` is a list such as "crf=21:preset=fast"; unknown options are errors. The container determines where the
// encoder writes its headers.
bool OpenEncoder(AVCodecContext& encoder, const std::string& options, const AVOutputFormat& container);

// Encodes a frame, and passes the finished packets to `take`. Without a frame, passes all remaining packets. Returns
// false if encoding or `take` fails.
using LTakePacket = std::function<bool(AVPacket& packet)>;
bool EncodeFrame(AVCodecContext& encoder, const AVFrame* frame, const LTakePacket& take);
