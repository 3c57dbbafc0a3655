#include "media/ffmpeg/hardware_decoder.h"

#include <algorithm>

#include "corelib/settings/settings.h"
#include "corelib/threads/main_thread.h"

namespace {

// Each frame has to be copied from the card, so the processor is as fast for smaller videos.
constexpr int64_t kWorthwhilePixels = 2560 * 1440;

// Codecs that define each pixel exactly, so that cards decode the same images as the processor.
constexpr AVCodecID kExactCodecs[] = {AV_CODEC_ID_H264, AV_CODEC_ID_HEVC, AV_CODEC_ID_VP9};

// How cards store frames: Cb and Cr alternate in one plane, and 10 bits are the upper ones of 16.
constexpr struct {
    AVPixelFormat decoded, onCard;
} kFormats[] = {{AV_PIX_FMT_YUV420P, AV_PIX_FMT_NV12},
                {AV_PIX_FMT_YUVJ420P, AV_PIX_FMT_NV12},
                {AV_PIX_FMT_YUV420P10, AV_PIX_FMT_P010}};

AVPixelFormat FormatOnCard(AVPixelFormat decoded) {
    const auto* const found = std::ranges::find(kFormats, decoded, [](const auto& format) { return format.decoded; });
    return found == std::end(kFormats) ? AV_PIX_FMT_NONE : found->onCard;
}

// Returns null if there is no card with a working driver.
AVBufferRef* OpenDevice() {
    AVDictionary* options = nullptr;
    ffmpeg.av_dict_set(&options, "connection_type", "drm", 0);  // without it, FFmpeg may connect to the X server
    AVBufferRef* device = nullptr;
    for (const AVHWDeviceType type : {AV_HWDEVICE_TYPE_VAAPI, AV_HWDEVICE_TYPE_CUDA}) {
        if (ffmpeg.av_hwdevice_ctx_create(&device, type, nullptr, options, 0) >= 0) break;
    }
    ffmpeg.av_dict_free(&options);
    return device;
}

template <class T>
void SplitPlanes(const AVFrame& from, const AVFrame& to, int shift) {
    const auto row = [](const AVFrame& frame, int plane, int y) {
        return reinterpret_cast<T*>(frame.data[plane] + ptrdiff_t{y} * frame.linesize[plane]);
    };
    for (int y = 0; y < to.height; ++y) {
        const T* const luma = row(from, 0, y);
        std::transform(luma, luma + to.width, row(to, 0, y), [&](T value) { return static_cast<T>(value >> shift); });
    }
    for (int y = 0; y < (to.height + 1) / 2; ++y) {
        const T* const pairs = row(from, 1, y);
        T *const cb = row(to, 1, y), *const cr = row(to, 2, y);
        for (int x = 0; x < (to.width + 1) / 2; ++x) {
            cb[x] = static_cast<T>(pairs[2 * x] >> shift);
            cr[x] = static_cast<T>(pairs[2 * x + 1] >> shift);
        }
    }
}

}  // namespace

bool UseGraphicsCard(AVCodecContext& codec) {
    if (int64_t{codec.width} * codec.height < kWorthwhilePixels || FormatOnCard(codec.pix_fmt) == AV_PIX_FMT_NONE ||
        std::ranges::find(kExactCodecs, codec.codec_id) == std::end(kExactCodecs) ||
        !ffmpeg.avcodec_get_hw_config(codec.codec, 0))
        return false;
    // Drivers may take seconds to load, and windows would freeze.
    if (IsMainThread() || ReadSettingInt("Settings", "HardwareDecoder", 0) == 0) return false;
    static AVBufferRef* const device = OpenDevice();  // never closed, since drivers may end earlier
    if (!device) return false;
    codec.hw_device_ctx = ffmpeg.av_buffer_ref(device);
    codec.thread_count = 1;  // more would only delay the frames
    return codec.hw_device_ctx;
}

bool FetchFrame(const AVCodecContext& codec, AVFrame& frame) {
    // If the card doesn't support the video's profile, FFmpeg has decoded the frame without it.
    if (!frame.hw_frames_ctx) return false;
    // FFmpeg doesn't cut off these edges if a frame is on the card.
    if (frame.crop_left > 0 || frame.crop_top > 0) return false;
    const LFFmpegPtr<AVFrame> fetched(ffmpeg.av_frame_alloc()), decoded(ffmpeg.av_frame_alloc());
    if (!fetched || !decoded || ffmpeg.av_hwframe_transfer_data(fetched.get(), &frame, 0) < 0) return false;
    if (fetched->format != FormatOnCard(codec.sw_pix_fmt)) return false;
    decoded->format = codec.sw_pix_fmt;
    decoded->width = frame.width;
    decoded->height = frame.height;
    if (ffmpeg.av_frame_get_buffer(decoded.get(), 0) < 0 || ffmpeg.av_frame_copy_props(decoded.get(), &frame) < 0)
        return false;
    if (fetched->format == AV_PIX_FMT_NV12) {
        SplitPlanes<uint8_t>(*fetched, *decoded, 0);
    } else {
        SplitPlanes<uint16_t>(*fetched, *decoded, 6);
    }
    ffmpeg.av_frame_unref(&frame);
    ffmpeg.av_frame_move_ref(&frame, decoded.get());
    return true;
}
