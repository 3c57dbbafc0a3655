// FFmpeg's libraries. They are loaded on first use, so that the program also starts without them.
//
//   if (!LoadFFmpeg()) return GetNullMediaSource();
//   const LFFmpegPtr<AVFrame> frame(ffmpeg.av_frame_alloc());
//
// `ffmpeg` has a member with the same name for each function (functions.h lists them). Macros and inline functions of
// FFmpeg's headers can't be used if they call such a function, as av_err2str does.
#pragma once

#include <memory>
#include <string>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/channel_layout.h>
#include <libavutil/display.h>
#include <libavutil/imgutils.h>
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include "media/ffmpeg/functions.h"

struct LFFmpegLibrary {
#define F(name) decltype(&::name) name;
    FFMPEG_AVUTIL(F) FFMPEG_SWRESAMPLE(F) FFMPEG_SWSCALE(F) FFMPEG_AVCODEC(F) FFMPEG_AVFORMAT(F)
#undef F
};
extern const LFFmpegLibrary& ffmpeg;  // can be used after LoadFFmpeg has returned true

bool LoadFFmpeg();  // can be called on any thread; fast after the first call

// Deletes FFmpeg's objects. Input and output files need other functions.
struct LFFmpegDelete {
    void operator()(AVFrame* frame) const { ffmpeg.av_frame_free(&frame); }
    void operator()(AVPacket* packet) const { ffmpeg.av_packet_free(&packet); }
    void operator()(AVCodecContext* codec) const { ffmpeg.avcodec_free_context(&codec); }
    void operator()(SwsContext* scaler) const { ffmpeg.sws_freeContext(scaler); }
    void operator()(SwrContext* resampler) const { ffmpeg.swr_free(&resampler); }
};
template <class T>
using LFFmpegPtr = std::unique_ptr<T, LFFmpegDelete>;

std::string DescribeFFmpegError(int error);
