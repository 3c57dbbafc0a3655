// What the pixels of an image are: type, size, alpha, shape, and how rows and planes lie in memory.
#pragma once

#include <cstddef>
#include <cstdint>

#include "corelib/base/geometry.h"
#include "imaging/core/rational.h"

// The numbers stand in files and settings. Bytes and bits are listed as they lie in memory, lowest first.
enum LPixelType {
    PixelNone = -1,
    PixelBGRA32 = 0,  // a little-endian word of it reads 0xAARRGGBB, the form of all single colours
    PixelBGR24 = 1,
    PixelRGB565 = 2,  // 16-bit words, blue in the low bits
    PixelARGB1555 = 3,
    PixelRGB555 = 4,  // bit 15 carries nothing and is left alone
    PixelRGBA32 = 5,
    PixelRGB24 = 6,
    PixelYUYV422 = 7,   // Y0 Cb Y1 Cr for two pixels; 16 to 235. Whether BT.601 or BT.709: convert/yuv.h
    PixelYUV420P = 8,   // planes of Y, Cb and Cr, chroma half as wide and high; 16 to 235
    PixelYUVJ420P = 9,  // the same from 0 to 255
    PixelNV12 = 10,     // a plane of Y, one of Cb Cr pairs
    PixelIndex4 = 11,
    PixelIndex8 = 12,  // a palette index, or one channel
};
constexpr int kPixelTypes = 13;

int BitsPerPixel(LPixelType type);  // 12 for planar types
bool HasAlpha(LPixelType type);     // 0, 3 and 5
bool IsPackedRgb(LPixelType type);  // 0 to 6
bool IsPlanarYuv(LPixelType type);  // 8 and 9: three planes

// Whether the colour of a translucent pixel was multiplied by its alpha. Files, decoded frames, effect inputs and
// outputs are straight; the renderer's layers and targets are premultiplied.
enum class LAlpha : uint8_t { Straight, Premultiplied };

class LImageFormat {
public:
    LImageFormat() = default;  // empty
    LImageFormat(LPixelType type, int width, int height, LAlpha alpha = LAlpha::Straight);

    LImageFormat WithType(LPixelType type) const;  // the same image with usual strides; straight

    LPixelType GetType() const { return type_; }
    int GetWidth() const { return width_; }
    int GetHeight() const { return height_; }
    LSize GetSize() const { return {width_, height_}; }
    void SetSize(LSize size);                                                 // the strides follow
    bool IsPremultiplied() const { return alpha_ == LAlpha::Premultiplied; }  // never without an alpha channel

    bool IsValid() const;  // has a type, a size, and strides that hold its rows
    bool SameType(const LImageFormat& other) const { return type_ == other.type_; }
    bool SameSize(const LImageFormat& other) const { return width_ == other.width_ && height_ == other.height_; }

    // Bottom-up: the first row in memory is the image's lowest one.
    bool IsBottomUp() const { return bottomUp_; }
    void SetBottomUp(bool bottomUp) { bottomUp_ = bottomUp; }

    // Dots per metre; 0: not known.
    uint32_t GetResolutionX() const { return resolutionX_; }
    uint32_t GetResolutionY() const { return resolutionY_; }
    void SetResolution(uint32_t x, uint32_t y) { resolutionX_ = x, resolutionY_ = y; }

    // How wide a pixel is to its height.
    LRational GetPixelAspect() const { return pixelAspect_; }
    void SetPixelAspect(LRational aspect);  // ignored unless both parts are positive
    bool HasSquarePixels() const { return pixelAspect_.numerator == pixelAspect_.denominator; }
    void ApplyPixelAspect();  // to square pixels, by changing the size; the strides follow

    // Planes: 0 is the only one, or luma; 1 and 2 are chroma (NV12: 1 holds the pairs).
    int PlaneCount() const;
    int PlaneHeight(int plane) const;       // rows
    size_t PlaneRowBytes(int plane) const;  // of pixels, without the padding up to the stride
    size_t GetStride(int plane = 0) const { return strides_[plane]; }
    size_t PlaneOffset(int plane) const;  // when the planes follow each other in memory
    size_t GetByteSize() const { return PlaneOffset(PlaneCount()); }

    // 0 stands for the usual stride: rows of multiples of 4 bytes, planar ones without padding. NV12 has none: its
    // producer sets both.
    void SetStrides(size_t stride, size_t strideU = 0, size_t strideV = 0);
    void AlignStrides(size_t alignment);  // to the next power of two

    bool operator==(const LImageFormat&) const = default;

private:
    friend class LImageBuffer;  // alone changes alpha_, together with the pixels

    LPixelType type_ = PixelNone;
    int width_ = 0, height_ = 0;
    LAlpha alpha_ = LAlpha::Straight;
    bool bottomUp_ = false;
    LRational pixelAspect_ = {1, 1};
    uint32_t resolutionX_ = 0, resolutionY_ = 0;
    size_t strides_[3] = {};
};

// How an image is meant to look on the screen: 16:9. In lowest terms; 0:0 when it has no size.
struct LAspectRatio {
    int width = 0, height = 0;

    static LAspectRatio FromImageFormat(const LImageFormat& format);
    bool operator==(const LAspectRatio&) const = default;
};
