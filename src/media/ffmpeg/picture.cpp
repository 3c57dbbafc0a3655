/*
 * Turns decoded frames into image buffers and works out from the stream how they must be turned.
 * Start fixes two formats from the first frame: the one in which frames are stored, and the one
 * after turning, which callers see. For each frame, Convert then tries the cheapest way first:
 * sharing the frame's memory, copying its planes, or running the scaler. Mirroring and turning
 * come last. Start has to run before Convert, because every step compares with or fills the stored
 * format.
 */
#include "media/ffmpeg/picture.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>
#include <memory>

#include "imaging/convert/yuv.h"
#include "imaging/ops/crop_turn.h"
#include "imaging/ops/mirror.h"
#include "media/ffmpeg/high_range.h"

namespace {

bool IsFullRange(const AVFrame& frame) {
    // The J format implies full range by itself, so it counts even if the frame's range field is
    // unset.
    return frame.color_range == AVCOL_RANGE_JPEG || frame.format == AV_PIX_FMT_YUVJ420P;
}

// Returns the colour matrix of the frame, or the usual one for its size if none is given.
int ColorsOf(const AVFrame& frame) {
    // RGB names no YUV matrix, so it is handled like a missing one.
    if (frame.colorspace != AVCOL_SPC_UNSPECIFIED && frame.colorspace != AVCOL_SPC_RGB) return frame.colorspace;
    return UsesBt709({frame.width, frame.height}) ? AVCOL_SPC_BT709 : AVCOL_SPC_SMPTE170M;
}

bool HasUsualColors(const AVFrame& frame) {
    const int colors = ColorsOf(frame);
    // SMPTE170M and BT470BG are two names for the same BT.601 coefficients, so small frames may
    // carry either.
    return UsesBt709({frame.width, frame.height}) ? colors == AVCOL_SPC_BT709
                                                  : colors == AVCOL_SPC_SMPTE170M || colors == AVCOL_SPC_BT470BG;
}

bool HasBytes(const AVFrame& frame) {
    return frame.format == AV_PIX_FMT_YUV420P || frame.format == AV_PIX_FMT_YUVJ420P;
}

// Returns the pixel type for showing the frame. Those of 10 bits keep their planes, too, since planes are shrunk
// faster.
LPixelType TypeOf(const AVFrame& frame) {
    const bool isYuv420 = HasBytes(frame) || frame.format == AV_PIX_FMT_YUV420P10;
    // A planar image carries no note of its matrix or high range here, so frames that differ from
    // the usual go to BGRA, where Rescale has already applied the colours.
    if (!isYuv420 || !HasUsualColors(frame) || HasHighRange(frame)) return PixelBGRA32;
    return IsFullRange(frame) ? PixelYUVJ420P : PixelYUV420P;
}

AVPixelFormat FormatOf(LPixelType type) {
    return type == PixelBGRA32 ? AV_PIX_FMT_BGRA : type == PixelYUVJ420P ? AV_PIX_FMT_YUVJ420P : AV_PIX_FMT_YUV420P;
}

}  // namespace

LOrientation GetOrientation(const AVStream& stream) {
    size_t size = 0;
    const uint8_t* const data = ffmpeg.av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, &size);
    int32_t matrix[9];
    if (!data || size < sizeof(matrix)) return {};
    std::memcpy(matrix, data, sizeof(matrix));
    // FFmpeg gives the angle counterclockwise, hence the minus sign. It is NaN for a matrix that
    // can't be inverted, which counts as upright.
    const double angle = -ffmpeg.av_display_rotation_get(matrix);
    if (!std::isfinite(angle)) return {};
    // A negative determinant of the 2x2 part means that the picture is mirrored. The factor 1.0
    // makes the products doubles, as those of 32-bit integers could overflow.
    const double area = 1.0 * matrix[0] * matrix[4] - 1.0 * matrix[1] * matrix[3];
    // Rounds to quarter turns and keeps the result from 0 to 270. For -90, lround gives -1, then
    // (-1 + 4) % 4 = 3, so the angle is 270.
    return {area < 0, (static_cast<int>(std::lround(angle / 90)) + 4) % 4 * 90};
}

bool HasFixedColorMatrix(AVCodecID codec) {
    constexpr AVCodecID kOldCodecs[] = {AV_CODEC_ID_MPEG1VIDEO, AV_CODEC_ID_H263, AV_CODEC_ID_FLV1,
                                        AV_CODEC_ID_RV10,       AV_CODEC_ID_RV20, AV_CODEC_ID_WMV1,
                                        AV_CODEC_ID_WMV2,       AV_CODEC_ID_VP8,  AV_CODEC_ID_THEORA};
    return std::ranges::find(kOldCodecs, codec) != std::end(kOldCodecs);
}

void LPictureConverter::Start(const AVFrame& first, LRational pixelAspect, LOrientation orientation) {
    orientation_ = orientation;
    lying_ = LImageFormat(TypeOf(first), first.width, first.height);
    // Needed because the scaler writes whole blocks of pixels.
    if (lying_.GetType() == PixelBGRA32) lying_.AlignStrides(64);
    upright_ = lying_;
    // A quarter turn swaps width and height, and with them the two sides of a pixel: 720x576
    // becomes 576x720.
    if (orientation.angle % 180 != 0) {
        upright_.SetSize({first.height, first.width});
        std::swap(pixelAspect.numerator, pixelAspect.denominator);
    }
    upright_.SetPixelAspect(pixelAspect);
}

bool LPictureConverter::Convert(const AVFrame& frame, LImageBuffer& image) {
    if (orientation_.angle == 0) {
        if (!Share(frame, image) && !ConvertLying(frame, image)) return false;
    } else {
        image.ReleaseStore();
        if (!ConvertLying(frame, turned_) ||
            CropTurnImage(image, turned_, {0, 0, upright_.GetWidth(), upright_.GetHeight()}, orientation_.angle) !=
                LResult::Done)
            return false;
    }
    // The aspect is stored in upright_ alone, so images made with lying_ have to get it here.
    image.SetPixelAspect(upright_.GetPixelAspect());
    return true;
}

// True if the planes can be taken as they are. Frames of 10 bits fail at HasBytes even if the
// target is planar, and comparing the types also catches a change of range or matrix within the
// stream.
bool LPictureConverter::HasOurFormat(const AVFrame& frame) const {
    return lying_.GetType() != PixelBGRA32 && HasBytes(frame) && TypeOf(frame) == lying_.GetType() &&
           frame.width == lying_.GetWidth() && frame.height == lying_.GetHeight();
}

bool LPictureConverter::Share(const AVFrame& frame, LImageBuffer& image) const {
    // Flipping works in place and would write into the decoder's memory, so flipped frames are
    // copied. A negative stride means that rows are stored bottom-up, which the unsigned strides
    // of the format can't express.
    if (!sharesFrames_ || orientation_.flipped || !HasOurFormat(frame) || frame.linesize[0] < 0) return false;
    const std::shared_ptr<AVFrame> held(ffmpeg.av_frame_alloc(), LFFmpegDelete());
    // The image receives this new reference along with the plane pointers. If it can't be made,
    // Convert falls back to copying.
    if (!held || ffmpeg.av_frame_ref(held.get(), &frame) < 0) return false;
    LImageFormat format = lying_;
    format.SetStrides(static_cast<size_t>(frame.linesize[0]), static_cast<size_t>(frame.linesize[1]),
                      static_cast<size_t>(frame.linesize[2]));
    image.AttachStore(format, {frame.data[0], frame.data[1], frame.data[2]}, held);
    return true;
}

bool LPictureConverter::ConvertLying(const AVFrame& frame, LImageBuffer& image) {
    if (!image.Create(lying_)) return false;
    if (!HasOurFormat(frame)) {
        if (!Rescale(frame, image)) return false;
    } else {
        for (int plane = 0; plane < lying_.PlaneCount(); ++plane) {
            const uint8_t* from = frame.data[plane];
            // Rows are copied singly because the strides of frame and image may differ.
            for (int y = 0; y < lying_.PlaneHeight(plane); ++y, from += frame.linesize[plane])
                std::memcpy(image.Row(y, plane), from, lying_.PlaneRowBytes(plane));
        }
    }
    // Flipping comes before the rotation in Convert, in the order that LOrientation demands.
    return !orientation_.flipped || MirrorInPlaceByMode(LMirror::Vertical, image) == LResult::Done;
}

bool LPictureConverter::Rescale(const AVFrame& frame, LImageBuffer& image) {
    const auto format = static_cast<AVPixelFormat>(frame.format);
    // Errors grow when a high range is converted. Bicubic scaling would take twice as long then.
    const int how = HasHighRange(frame) ? SWS_BILINEAR | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT : SWS_BICUBIC;
    // This call takes over the old context and returns it if size, format and flags still fit, or
    // else frees it and makes another. So scaler_ must release it first, and is empty after a
    // failure.
    scaler_.reset(ffmpeg.sws_getCachedContext(scaler_.release(), frame.width, frame.height, format, image.GetWidth(),
                                              image.GetHeight(), FormatOf(image.GetType()), how, nullptr, nullptr,
                                              nullptr));
    if (!scaler_) return false;
    const int colors = ColorsOf(frame);
    const int* const usual = ffmpeg.sws_getCoefficients(UsesBt709(image.GetSize()) ? SWS_CS_ITU709 : SWS_CS_ITU601);
    // Set for each frame, since the matrix or range can change without a new context. The target
    // has full range unless it is PixelYUV420P. Brightness is 0, and 1 << 16 stands for 1.0 in
    // contrast and saturation.
    ffmpeg.sws_setColorspaceDetails(scaler_.get(), ffmpeg.sws_getCoefficients(colors), IsFullRange(frame), usual,
                                    image.GetType() != PixelYUV420P, 0, 1 << 16, 1 << 16);
    // The scaler expects four entries; those without a plane stay null.
    uint8_t* targets[4] = {};
    int strides[4] = {};
    for (int plane = 0; plane < image.GetFormat().PlaneCount(); ++plane) {
        targets[plane] = image.Row(0, plane);
        strides[plane] = static_cast<int>(image.GetStride(plane));
    }
    const int height = ffmpeg.sws_scale(scaler_.get(), frame.data, frame.linesize, 0, frame.height, targets, strides);
    if (HasHighRange(frame) && image.GetType() == PixelBGRA32) ConvertToUsualRange(image, frame);
    return height == image.GetHeight();
}
