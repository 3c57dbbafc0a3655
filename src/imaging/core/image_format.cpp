/*
 * Computes how an image lies in memory. The type and width give the bytes of a row, these give the
 * usual strides, and strides and plane heights give the offsets and the total size. Changing the
 * type or size sets the usual strides again, so special strides have to be set afterwards. Strides
 * are stored unchecked, and IsValid finds those that are too short.
 */
#include "imaging/core/image_format.h"

#include <algorithm>
#include <bit>

namespace {

// Indexed by LPixelType, so the order has to follow the enum. A type without an entry would get 0
// bits, which IsValid rejects.
constexpr int kBits[kPixelTypes] = {32, 24, 16, 16, 16, 32, 24, 16, 12, 12, 12, 4, 8};
constexpr int64_t kLongestSide = 1'000'000;  // damaged files can give pixels any shape

// Adds up to the next multiple, then clears the low bits: 9 becomes 12 for 4. The mask works only
// for powers of two.
size_t RoundUp(size_t value, size_t powerOfTwo) { return (value + powerOfTwo - 1) & ~(powerOfTwo - 1); }

}  // namespace

int BitsPerPixel(LPixelType type) { return type >= 0 && type < kPixelTypes ? kBits[type] : 0; }
bool HasAlpha(LPixelType type) { return type == PixelBGRA32 || type == PixelARGB1555 || type == PixelRGBA32; }
bool IsPackedRgb(LPixelType type) { return type >= PixelBGRA32 && type <= PixelRGB24; }
bool IsPlanarYuv(LPixelType type) { return type == PixelYUV420P || type == PixelYUVJ420P; }

LImageFormat::LImageFormat(LPixelType type, int width, int height, LAlpha alpha)
    : type_(type), width_(width), height_(height), alpha_(HasAlpha(type) ? alpha : LAlpha::Straight) {
    // Reads the type and width, so they have to be set before. NV12 keeps strides of 0 here and
    // isn't valid until they are given.
    SetStrides(0);
}

LImageFormat LImageFormat::WithType(LPixelType type) const {
    LImageFormat format = *this;
    format.type_ = type;
    format.alpha_ = LAlpha::Straight;
    format.SetStrides(0);
    return format;
}

void LImageFormat::SetSize(LSize size) {
    width_ = size.width;
    height_ = size.height;
    SetStrides(0);
}

bool LImageFormat::IsValid() const {
    if (BitsPerPixel(type_) == 0 || width_ <= 0 || height_ <= 0) return false;
    for (int plane = 0; plane < PlaneCount(); ++plane)
        if (strides_[plane] < PlaneRowBytes(plane)) return false;
    return true;
}

void LImageFormat::SetPixelAspect(LRational aspect) {
    if (aspect.numerator <= 0 || aspect.denominator <= 0) return;
    aspect.Reduce();
    pixelAspect_ = aspect;
}

void LImageFormat::ApplyPixelAspect() {
    const auto [across, down] = pixelAspect_;
    if (across == down) return;
    // Only one side grows: 720 x 576 with pixels of 16:15 becomes 768 x 576. The product needs 64
    // bits, and fractions are cut off.
    const int64_t width = across > down ? int64_t{width_} * across / down : width_;
    const int64_t height = across > down ? height_ : int64_t{height_} * down / across;
    // If a side would become too long, the size stays, but the pixels count as square from here
    // on.
    if (std::max(width, height) <= kLongestSide) SetSize({static_cast<int>(width), static_cast<int>(height)});
    pixelAspect_ = {1, 1};
}

int LImageFormat::PlaneCount() const { return IsPlanarYuv(type_) ? 3 : type_ == PixelNV12 ? 2 : 1; }

// Chroma rows are rounded up, so 5 luma rows have 3. Adding 1 before halving could overflow for
// the largest height.
int LImageFormat::PlaneHeight(int plane) const { return plane == 0 ? height_ : height_ / 2 + height_ % 2; }

size_t LImageFormat::PlaneRowBytes(int plane) const {
    if (width_ <= 0) return 0;
    // An odd last column still needs its own chroma: width 5 makes 3 pairs, which is 3 bytes per
    // chroma row in YUV420P, 6 in NV12, and 12 for a whole YUYV422 row.
    const auto width = static_cast<size_t>(width_), pairs = (width + 1) / 2;
    if (PlaneCount() > 1) return plane == 0 ? width : type_ == PixelNV12 ? pairs * 2 : pairs;
    if (type_ == PixelYUYV422) return pairs * 4;
    return (width * static_cast<size_t>(BitsPerPixel(type_)) + 7) / 8;
}

// Sums up the planes before this one, so PlaneCount() as argument gives the total size. YUV420P of
// 640 x 480 has its planes at 0, 307200 and 384000, and ends at 460800.
size_t LImageFormat::PlaneOffset(int plane) const {
    size_t offset = 0;
    for (int i = 0; i < plane; ++i) {
        // A negative height would turn into a huge unsigned number.
        auto rows = static_cast<size_t>(std::max(0, PlaneHeight(i)));
        if (type_ == PixelNV12 && i == 0) rows += rows % 2;  // the pairs begin behind an even number of luma rows
        offset += rows * strides_[i];
    }
    return offset;
}

void LImageFormat::SetStrides(size_t stride, size_t strideU, size_t strideV) {
    const auto orUsual = [&](size_t given, int plane) {
        if (given != 0 || type_ == PixelNV12) return given;
        return IsPlanarYuv(type_) ? PlaneRowBytes(plane) : RoundUp(PlaneRowBytes(plane), 4);
    };
    strides_[0] = orUsual(stride, 0);
    strides_[1] = PlaneCount() > 1 ? orUsual(strideU, 1) : 0;
    strides_[2] = PlaneCount() > 2 ? orUsual(strideV, 2) : 0;
}

void LImageFormat::AlignStrides(size_t alignment) {
    // 24 becomes 32, and 0 becomes 1, which means no padding. The mask in RoundUp depends on this.
    alignment = std::bit_ceil(alignment);
    for (int plane = 0; plane < PlaneCount(); ++plane) strides_[plane] = RoundUp(PlaneRowBytes(plane), alignment);
}

LAspectRatio LAspectRatio::FromImageFormat(const LImageFormat& format) {
    LRational ratio = {format.GetWidth(), format.GetHeight()};
    if (ratio.numerator <= 0 || ratio.denominator <= 0) return {};
    // 720 x 576 with pixels of 16:15 gives 11520:8640, which is 4:3.
    ratio = ratio.Multiply(format.GetPixelAspect());
    return {ratio.numerator, ratio.denominator};
}
