/*
 * Turns images into compressed video packets with an FFmpeg encoder, which may be a hardware one.
 * Opening copies the plan's settings into the encoder context, and may first try hardware
 * replacements with a test frame. Each image then goes through FillFrame, which brings it into the
 * encoder's size and pixel format in newly allocated memory, and the packets go to the caller's
 * function. With two passes, the first only collects statistics, and the encoder must be finished
 * and opened again before the same images are sent a second time.
 */
#include "media/ffmpeg/video_encoder.h"

#include <algorithm>

#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "imaging/convert/yuv.h"
#include "imaging/ops/mirror.h"
#include "imaging/ops/premultiplied.h"
#include "media/ffmpeg/mpeg4_colors.h"
#include "media/ffmpeg/picture.h"
#include "media/output/output_limits.h"

namespace {

constexpr int kBestQuality = 4;

// A pixel format given by name wins over the type of the image format. FillFrame also calls this
// without a name, to learn which FFmpeg format matches the image type itself.
AVPixelFormat PixelFormatOf(const LVideoEncoding& encoding) {
    if (!encoding.pixelFormat.empty()) return ffmpeg.av_get_pix_fmt(encoding.pixelFormat.c_str());
    switch (encoding.format.GetType()) {
        case PixelYUVJ420P: return AV_PIX_FMT_YUVJ420P;
        case PixelRGBA32: return AV_PIX_FMT_RGBA;
        default: return AV_PIX_FMT_YUV420P;
    }
}

// True if the encoder doesn't tell the colour matrix of a large video.
bool LacksColors(const AVCodecContext& encoder) {
    return encoder.codec_id == AV_CODEC_ID_MPEG4 && encoder.colorspace == AVCOL_SPC_BT709;
}

// Hardware encoders that can replace libx264 and libx265, with their options.
constexpr struct {
    const char *suffix, *pixelFormat;
    const char* quality;  // null if the encoder only supports bit rates
} kHardware[] = {{"_nvenc", "yuv420p", "rc=vbr:cq=%d"}, {"_qsv", "nv12", "global_quality=%d"}, {"_v4l2m2m", "yuv420p"}};

bool IsHardwareWanted(const LVideoEncoding& encoding) {
    const bool exists = encoding.encoder == "libx264" || encoding.encoder == "libx265";
    return exists && ReadSettingInt("Settings", "HardwareEncoder", 0) != 0;
}

void SetUp(AVCodecContext& encoder, const LVideoEncoding& encoding) {
    const LMediaVideoFormat& format = encoding.format;
    encoder.width = format.GetWidth();
    encoder.height = format.GetHeight();
    encoder.pix_fmt = PixelFormatOf(encoding);
    // The inverse of the frame rate, so a timestamp is simply the number of a frame. For
    // 30000/1001 frames per second, the time base is 1001/30000.
    encoder.time_base = {encoding.frameRate.denominator, encoding.frameRate.numerator};
    encoder.framerate = {encoding.frameRate.numerator, encoding.frameRate.denominator};
    encoder.sample_aspect_ratio = {format.GetPixelAspect().numerator, format.GetPixelAspect().denominator};
    if (format.GetType() != PixelRGBA32) {
        const bool isBt709 = UsesBt709(format.GetSize()) && !HasFixedColorMatrix(encoder.codec_id);
        encoder.colorspace = isBt709 ? AVCOL_SPC_BT709 : AVCOL_SPC_SMPTE170M;
        encoder.color_range = format.GetType() == PixelYUVJ420P ? AVCOL_RANGE_JPEG : AVCOL_RANGE_MPEG;
        // Those of screens. Browsers ignore a matrix without them, and guess it from the height.
        encoder.color_primaries = AVCOL_PRI_BT709;
        encoder.color_trc = AVCOL_TRC_BT709;
    }
    // Theora files only tell their matrix together with the primary colours.
    if (encoding.encoder == "libtheora") encoder.color_primaries = AVCOL_PRI_BT470BG;
    // Any other length, such as an empty tag, leaves codec_tag at its default.
    if (encoding.tag.size() == 4)
        encoder.codec_tag = MKTAG(encoding.tag[0], encoding.tag[1], encoding.tag[2], encoding.tag[3]);
    if (encoding.quantiser > 0) {
        encoder.flags |= AV_CODEC_FLAG_QSCALE;
        // FFmpeg measures quality in lambda units, 118 for each step of the quantiser, so a
        // quantiser of 3 becomes 354.
        encoder.global_quality = static_cast<int>(encoding.quantiser * FF_QP2LAMBDA);
    }
    if (encoding.bitrate > 0) {
        // The plan counts in thousands of bits. The factor has 64 bits, so that the product can't
        // overflow an int.
        encoder.bit_rate = encoding.bitrate * int64_t{1000};
        encoder.rc_max_rate = encoding.peakBitrate * int64_t{1000};
        encoder.rc_buffer_size = encoding.buffer * 1000;
        // The encoder rejects a tolerance that is smaller than the average size of a frame.
        const int64_t frameBits = encoder.bit_rate * encoder.time_base.num / encoder.time_base.den + 1;
        // The 1 added above makes up for the integer division. With 1000 kbit/s at 25 frames per
        // second, a frame has 1,000,000 / 25 + 1 = 40,001 bits, which only matters if the peak
        // rate is lower than that.
        encoder.bit_rate_tolerance = static_cast<int>(std::max(encoder.rc_max_rate, frameBits));
    }
    if (encoding.keyFrameInterval > 0) encoder.gop_size = encoding.keyFrameInterval;
    // Top field first, which must agree with the flags that RenewFrame sets on each frame.
    if (encoding.isInterlaced) {
        encoder.flags |= AV_CODEC_FLAG_INTERLACED_DCT | AV_CODEC_FLAG_INTERLACED_ME;
        encoder.field_order = AV_FIELD_TT;
    }
    // A value of 0 turns B-frames off, while a missing value keeps the encoder's default.
    if (encoding.betweenFrames) encoder.max_b_frames = *encoding.betweenFrames;
    encoder.thread_count = encoding.threads;
}

// Returns a view of the image's pixels, without copying them.
LImageBuffer TopLeftPart(const LImageBuffer& image, LSize size) {
    // The strides stay those of the whole image, so rows still line up when it is wider than the
    // part. The size isn't checked here, so the caller must do this, and the view must not outlive
    // the image.
    LImageFormat format = image.GetFormat();
    format.SetSize(size);
    format.SetStrides(image.GetStride(0), image.GetStride(1), image.GetStride(2));
    uint8_t* planes[3];
    for (int plane = 0; plane < 3; ++plane) planes[plane] = const_cast<uint8_t*>(image.Row(0, plane));
    LImageBuffer part;
    part.AttachStore(format, planes);
    return part;
}

}  // namespace

LFFmpegVideoEncoder::LFFmpegVideoEncoder(const LVideoEncoding& encoding, const AVOutputFormat& container)
    : encoding_(encoding),
      container_(container),
      isInFirstPass_(encoding.hasTwoPasses),
      frame_(ffmpeg.av_frame_alloc()) {
    if (OpenHardware(encoding, container) || Open(encoding, container)) status_ = LMediaStatus::Working;
}

// Replaces the current encoder. The status becomes NoComponent if there is no such encoder and
// Failed otherwise, even on success; the constructor sets it to Working afterwards.
bool LFFmpegVideoEncoder::Open(const LVideoEncoding& encoding, const AVOutputFormat& container) {
    encoder_ = FindEncoder(encoding.encoder);
    status_ = encoder_ ? LMediaStatus::Failed : LMediaStatus::NoComponent;
    if (!encoder_ || !frame_) return false;
    SetUp(*encoder_, encoding);
    if (encoding.hasTwoPasses) encoder_->flags |= isInFirstPass_ ? AV_CODEC_FLAG_PASS1 : AV_CODEC_FLAG_PASS2;
    // The encoder gets a pointer into the string, not a copy. In the second pass nothing is
    // appended to it any more, so the pointer stays valid.
    encoder_->stats_in = statistics_.data();
    std::string options = encoding.options;
    // Options are separated by colons: "preset=slow" with a factor of 20 becomes
    // "preset=slow:crf=20".
    if (encoding.rateFactor > 0) options += FormatString("%scrf=%d", options.empty() ? "" : ":", encoding.rateFactor);
    return OpenEncoder(*encoder_, options, container) && (!LacksColors(*encoder_) || AddMpeg4Colors(*encoder_));
}

// Also encodes a test frame, because many drivers only fail at this point.
bool LFFmpegVideoEncoder::OpenHardware(const LVideoEncoding& software, const AVOutputFormat& container) {
    if (!IsHardwareWanted(software)) return false;
    LImageBuffer grey(PixelBGRA32, encoding_.format.GetWidth(), encoding_.format.GetHeight());
    grey.Fill(0xFF808080);
    // The order is the order of preference, since the first encoder that passes the test is used.
    for (const auto& [suffix, pixelFormat, quality] : kHardware) {
        LVideoEncoding encoding = software;
        encoding.encoder = (software.encoder == "libx264" ? "h264" : "hevc") + std::string(suffix);
        encoding.pixelFormat = pixelFormat;
        // The factor is set to 0 so that Open doesn't add a crf option. The encoder's own quality
        // option replaces the software options: 23 gives "rc=vbr:cq=23" for the first entry.
        if (const int factor = std::exchange(encoding.rateFactor, 0); factor > 0 && quality) {
            encoding.options = FormatString(quality, factor);
        } else if (factor > 0) {
            LVideoBitrate rate;
            EstimateVideoBitrate(LCodec::Vp8, encoding_.format.GetSize(), kBestQuality, software.format.frameRate,
                                 rate);
            encoding.bitrate = rate.average;
            encoding.peakBitrate = encoding.buffer = rate.peak;
        }
        bool hasPacket = false;
        const auto take = [&](AVPacket&) { return hasPacket = true; };
        // An encoder may hold back the frame until Finish, so the packet is only checked after
        // that. In a first pass no packets reach this function, so plans with two passes stay with
        // the software encoder.
        if (Open(encoding, container) && Encode(grey, 0, false, take) && Finish(take) && hasPacket)
            // Opened again, since the first encoder was finished after the test frame.
            return Open(encoding, container);
    }
    return false;
}

bool LFFmpegVideoEncoder::Encode(const LImageBuffer& image, int64_t number, bool isKey, const LTakePacket& take) {
    if (!FillFrame(image)) return false;
    frame_->pts = number;
    // RenewFrame has reset the picture type, so for other frames the encoder decides.
    if (isKey) frame_->pict_type = AV_PICTURE_TYPE_I;
    frame_->quality = encoder_->global_quality;  // without this, the encoder would use the frame's default of 0
    return Encode(frame_.get(), take);
}

bool LFFmpegVideoEncoder::Encode(const AVFrame* frame, const LTakePacket& take) {
    if (LacksColors(*encoder_)) {
        return EncodeFrame(*encoder_, frame, [&](AVPacket& packet) {
            return AddMpeg4Colors(packet, encoder_->colorspace) && take(packet);
        });
    }
    if (!isInFirstPass_) return EncodeFrame(*encoder_, frame, take);
    // Packets of the first pass are dropped and only their statistics are kept. The caller's
    // function isn't called here, so it may be empty.
    return EncodeFrame(*encoder_, frame, [this](AVPacket&) {
        if (encoder_->stats_out) statistics_ += encoder_->stats_out;
        return true;
    });
}

bool LFFmpegVideoEncoder::BeginToEncode() {
    // Must come before Open, which chooses the flag of the pass by it.
    isInFirstPass_ = false;
    return Open(encoding_, container_);
}

bool LFFmpegVideoEncoder::FillFrame(const LImageBuffer& image) {
    if (!RenewFrame()) return false;
    const LImageBuffer* source = &image;
    if (image.GetFormat().IsBottomUp()) {
        if (!upright_.Create(image.GetFormat()) ||
            ConvertImagePixels(LMirror::Vertical, upright_, image) != LResult::Done)
            return false;
        source = &upright_;
    }
    // Multiplying colours by their alpha is the same as drawing them over black: white at half
    // opacity becomes a medium grey.
    if (!HasAlpha(encoding_.format.GetType())) source = WithPremultipliedColors(*source, overBlack_);
    // Covers a failed conversion as well as images that are too small, which TopLeftPart would
    // read beyond their end.
    if (!source || source->GetWidth() < frame_->width || source->GetHeight() < frame_->height) return false;

    const LImageBuffer part = TopLeftPart(*source, encoding_.format.GetSize());
    const bool isOurType = frame_->format == PixelFormatOf({.format = encoding_.format});
    // If a codec can't use BT.709 at a size that calls for it, SetUp has chosen SMPTE 170M. Such
    // videos go through ScaleIntoFrame, which follows the matrix of the encoder.
    const bool isOurMatrix = !UsesBt709(encoding_.format.GetSize()) || !HasFixedColorMatrix(encoder_->codec_id);
    return isOurType && isOurMatrix ? ConvertIntoFrame(part) : ScaleIntoFrame(part);
}

// Allocates new memory for each frame, since the encoder may still use the last one.
bool LFFmpegVideoEncoder::RenewFrame() {
    // Only gives up our reference; the encoder keeps its own for as long as it needs the pixels.
    // This also resets the timestamp and the picture type.
    ffmpeg.av_frame_unref(frame_.get());
    frame_->format = encoder_->pix_fmt;
    frame_->width = encoder_->width;
    frame_->height = encoder_->height;
    frame_->colorspace = encoder_->colorspace;
    frame_->color_range = encoder_->color_range;
    frame_->sample_aspect_ratio = encoder_->sample_aspect_ratio;
    frame_->interlaced_frame = frame_->top_field_first = encoding_.isInterlaced;
    // Needs the format and size set above. FFmpeg chooses the alignment, so rows may be longer
    // than the width.
    return ffmpeg.av_frame_get_buffer(frame_.get(), 0) >= 0;
}

bool LFFmpegVideoEncoder::ConvertIntoFrame(const LImageBuffer& image) {
    LImageFormat format(encoding_.format.GetType(), frame_->width, frame_->height);
    format.SetStrides(static_cast<size_t>(frame_->linesize[0]), static_cast<size_t>(frame_->linesize[1]),
                      static_cast<size_t>(frame_->linesize[2]));
    // Wraps the memory of the frame, so the conversion writes straight into it.
    LImageBuffer target;
    target.AttachStore(format, {frame_->data[0], frame_->data[1], frame_->data[2]});
    return target.ConvertFrom(image);
}

bool LFFmpegVideoEncoder::ScaleIntoFrame(const LImageBuffer& image) {
    LImageBuffer rgb(PixelBGRA32, image.GetWidth(), image.GetHeight());
    if (!rgb.HasPixels() || !rgb.ConvertFrom(image)) return false;
    // Takes over the old context and either reuses it or frees it, hence the release. The size
    // stays the same, so only the pixel format changes.
    scaler_.reset(ffmpeg.sws_getCachedContext(scaler_.release(), frame_->width, frame_->height, AV_PIX_FMT_BGRA,
                                              frame_->width, frame_->height, encoder_->pix_fmt, SWS_BICUBIC, nullptr,
                                              nullptr, nullptr));
    if (!scaler_) return false;
    const int* const colors = ffmpeg.sws_getCoefficients(encoder_->colorspace);
    // Without this, swscale would use its default matrix, which is wrong for BT.709. The source
    // has the full range and the result the limited one; 1 << 16 stands for an unchanged contrast
    // and saturation.
    ffmpeg.sws_setColorspaceDetails(scaler_.get(), colors, 1, colors, 0, 0, 1 << 16, 1 << 16);
    const uint8_t* const planes[] = {rgb.Row(0)};
    const int strides[] = {static_cast<int>(rgb.GetStride())};
    return ffmpeg.sws_scale(scaler_.get(), planes, strides, 0, frame_->height, frame_->data, frame_->linesize) ==
           frame_->height;
}
