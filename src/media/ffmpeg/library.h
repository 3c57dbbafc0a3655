// FFmpeg's libraries. They are loaded on first use, so the program also starts without them.
//
//   if (!LoadFFmpeg()) return GetNullMediaSource();
//   const LFFmpegPtr<AVFrame> frame(ffmpeg.av_frame_alloc());
//
// Each function is a member of `ffmpeg` under its own name (functions.h lists them). Macros and inline functions of the
// headers that call one of them don't link: av_err2str, for instance.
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
extern const LFFmpegLibrary& ffmpeg;  // usable after LoadFFmpeg has returned true

bool LoadFFmpeg();  // from any thread; fast after the first time

// Deleters for FFmpeg's objects. Input and output files are closed differently.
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
