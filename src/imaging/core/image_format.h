// The format of an image: pixel type, size, alpha, shape of the pixels, and the layout of rows and planes in memory.
#pragma once

#include <cstddef>
#include <cstdint>

#include "corelib/base/geometry.h"
#include "imaging/core/rational.h"

// The numbers are stored in files and settings. The names list the bytes of a pixel in the order of memory, but the
// bits of 16-bit types from the highest to the lowest.
enum LPixelType {
    PixelNone = -1,
    PixelBGRA32 = 0,  // 0xAARRGGBB if read as a 32-bit word, the form of all single colours
    PixelBGR24 = 1,
    PixelRGB565 = 2,  // 16-bit words, blue in the low bits
    PixelARGB1555 = 3,
    PixelRGB555 = 4,  // bit 15 is unused, and conversions don't change it
    PixelRGBA32 = 5,
    PixelRGB24 = 6,
    PixelYUYV422 = 7,   // Y0 Cb Y1 Cr for two pixels, 16 to 235; see convert/yuv.h for the colour matrix
    PixelYUV420P = 8,   // planes of Y, Cb and Cr; chroma has half the width and height; 16 to 235
    PixelYUVJ420P = 9,  // like YUV420P, but 0 to 255
    PixelNV12 = 10,     // a plane of Y and a plane of Cb Cr pairs
    PixelIndex4 = 11,
    PixelIndex8 = 12,  // a palette index, or a single channel
};
constexpr int kPixelTypes = 13;

int BitsPerPixel(LPixelType type);  // 12 for planar types
bool HasAlpha(LPixelType type);     // BGRA32, ARGB1555 and RGBA32
bool IsPackedRgb(LPixelType type);  // from BGRA32 to RGB24
bool IsPlanarYuv(LPixelType type);  // YUV420P and YUVJ420P, which have three planes

// Whether the colours of an image have been multiplied by their alpha. Files, decoded frames, effect inputs and outputs
// are straight; the renderer's layers and targets are premultiplied.
enum class LAlpha : uint8_t { Straight, Premultiplied };

class LImageFormat {
public:
    LImageFormat() = default;  // empty
    LImageFormat(LPixelType type, int width, int height, LAlpha alpha = LAlpha::Straight);

    LImageFormat WithType(LPixelType type) const;  // a copy with another type, usual strides and straight alpha

    LPixelType GetType() const { return type_; }
    int GetWidth() const { return width_; }
    int GetHeight() const { return height_; }
    LSize GetSize() const { return {width_, height_}; }
    void SetSize(LSize size);                                                 // also sets the usual strides
    bool IsPremultiplied() const { return alpha_ == LAlpha::Premultiplied; }  // always false without an alpha channel

    bool IsValid() const;  // true if it has a type, a size and sufficient strides
    bool SameType(const LImageFormat& other) const { return type_ == other.type_; }
    bool SameSize(const LImageFormat& other) const { return width_ == other.width_ && height_ == other.height_; }

    // Bottom-up: the first row in memory is the image's lowest one.
    bool IsBottomUp() const { return bottomUp_; }
    void SetBottomUp(bool bottomUp) { bottomUp_ = bottomUp; }

    // In dots per metre; 0 if unknown.
    uint32_t GetResolutionX() const { return resolutionX_; }
    uint32_t GetResolutionY() const { return resolutionY_; }
    void SetResolution(uint32_t x, uint32_t y) { resolutionX_ = x, resolutionY_ = y; }

    // The width of a pixel divided by its height.
    LRational GetPixelAspect() const { return pixelAspect_; }
    void SetPixelAspect(LRational aspect);  // ignored unless both parts are positive
    bool HasSquarePixels() const { return pixelAspect_.numerator == pixelAspect_.denominator; }
    void ApplyPixelAspect();  // enlarges the image so that its pixels are square; also sets the usual strides

    // Plane 0 is the only one or holds luma. Planes 1 and 2 hold chroma; plane 1 of NV12 holds pairs of both.
    int PlaneCount() const;
    int PlaneHeight(int plane) const;       // number of rows
    size_t PlaneRowBytes(int plane) const;  // without the padding at the end of a row
    size_t GetStride(int plane = 0) const { return strides_[plane]; }
    size_t PlaneOffset(int plane) const;  // if the planes follow each other in memory
    size_t GetByteSize() const { return PlaneOffset(PlaneCount()); }

    // 0 means the usual stride: rows are padded to multiples of 4 bytes, but not in planar types. NV12 has no usual
    // strides: set both.
    void SetStrides(size_t stride, size_t strideU = 0, size_t strideV = 0);
    // Pads rows to multiples of `alignment`, which is rounded up to a power of two.
    void AlignStrides(size_t alignment);

    bool operator==(const LImageFormat&) const = default;

private:
    friend class LImageBuffer;  // the only class that changes alpha_, since it converts the pixels, too

    LPixelType type_ = PixelNone;
    int width_ = 0, height_ = 0;
    LAlpha alpha_ = LAlpha::Straight;
    bool bottomUp_ = false;
    LRational pixelAspect_ = {1, 1};
    uint32_t resolutionX_ = 0, resolutionY_ = 0;
    size_t strides_[3] = {};
};

// The proportions of an image on the screen, such as 16:9, in lowest terms. 0:0 if the image has no size.
struct LAspectRatio {
    int width = 0, height = 0;

    static LAspectRatio FromImageFormat(const LImageFormat& format);
    bool operator==(const LAspectRatio&) const = default;
};
