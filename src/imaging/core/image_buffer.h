// An image: its format and its pixels.
//
//     LImageBuffer image(PixelBGRA32, 640, 480);
//     if (!image.HasPixels()) return LResult::NoMemory;
//     image.Erase();
//     for (int y = 0; y < image.GetHeight(); ++y) image.Row<uint32_t>(y)[0] = 0xFFFF0000;
#pragma once

#include <memory>
#include <utility>

#include "imaging/core/image_format.h"

class LImageBuffer {
public:
    LImageBuffer() = default;
    explicit LImageBuffer(const LImageFormat& format) { Create(format); }  // check HasPixels afterwards
    LImageBuffer(LPixelType type, int width, int height, LAlpha alpha = LAlpha::Straight)
        : LImageBuffer(LImageFormat(type, width, height, alpha)) {}

    // Moving empties the other buffer. There is no copy constructor, since copying pixels takes time: use CopyFrom.
    LImageBuffer(LImageBuffer&& other) noexcept { Swap(other); }
    LImageBuffer& operator=(LImageBuffer&& other) noexcept {
        LImageBuffer taken(std::move(other));
        Swap(taken);
        return *this;
    }
    void Swap(LImageBuffer& other) noexcept;

    // Allocates memory for the format, but doesn't initialise the pixels. Memory of about the right size is used again.
    // Returns false and leaves the buffer empty if the format isn't valid, needs 4 GB or more, or there is no memory.
    bool Create(const LImageFormat& format);
    bool Create(LPixelType type, int width, int height) { return Create(LImageFormat(type, width, height)); }

    // Uses pixels in memory of somebody else, such as a decoder's frame, without copying them. The buffer keeps `owner`
    // as long as it uses the memory. Without an owner, the memory has to outlive the buffer. If only the first plane is
    // given, the others follow it in memory.
    void AttachStore(const LImageFormat& format, uint8_t* pixels, std::shared_ptr<void> owner = nullptr);
    void AttachStore(const LImageFormat& format, uint8_t* const (&planes)[3], std::shared_ptr<void> owner = nullptr);

    // Keeps the pixels if type, size and strides stay the same. Otherwise the buffer has no pixels until Create or
    // ConvertFrom is called.
    void Reformat(const LImageFormat& format);
    void ReleaseStore();  // keeps the format
    void Clear() { *this = LImageBuffer(); }

    bool HasPixels() const { return planes_[0] != nullptr; }
    const LImageFormat& GetFormat() const { return format_; }
    LPixelType GetType() const { return format_.GetType(); }
    int GetWidth() const { return format_.GetWidth(); }
    int GetHeight() const { return format_.GetHeight(); }
    LSize GetSize() const { return format_.GetSize(); }
    size_t GetStride(int plane = 0) const { return format_.GetStride(plane); }
    bool IsPremultiplied() const { return format_.IsPremultiplied(); }
    void SetResolution(uint32_t x, uint32_t y) { format_.SetResolution(x, y); }
    void SetPixelAspect(LRational aspect) { format_.SetPixelAspect(aspect); }

    // Rows are numbered in the order of memory: row 0 of a bottom-up image is its lowest one.
    template <class T = uint8_t>
    T* Row(int y, int plane = 0) {
        return reinterpret_cast<T*>(planes_[plane] + static_cast<size_t>(y) * format_.GetStride(plane));
    }
    template <class T = uint8_t>
    const T* Row(int y, int plane = 0) const {
        return reinterpret_cast<const T*>(planes_[plane] + static_cast<size_t>(y) * format_.GetStride(plane));
    }

    // Returns a rectangle as an image that shares the memory of this buffer, which has to outlive it. Rows are numbered
    // in the order of memory. The result is empty for YUV and 4-bit types, and if the rectangle isn't completely inside
    // the image.
    LImageBuffer Part(const LRectangle& area);
    const LImageBuffer Part(const LRectangle& area) const;

    void Erase();              // sets all pixels to 0, or to black for YUV types
    void Fill(uint32_t argb);  // `argb` is straight, also if the image is premultiplied

    bool CopyFrom(const LImageBuffer& other);    // copies format and pixels; false without pixels or memory
    bool CopyPixels(const LImageBuffer& other);  // false if type or size differ

    // Converts the pixels of another image to the type, strides and form of alpha of this buffer. Allocates memory if
    // this buffer has no pixels. False if the sizes differ, the types can't be converted, or there is no memory. Rows
    // keep their order in memory, even if only one of the images is bottom-up.
    bool ConvertFrom(const LImageBuffer& other);

    // Only these two change the form of alpha. They do nothing for types without an alpha channel.
    void Premultiply();
    void Unpremultiply();

private:
    void SetPlanes(uint8_t* pixels);
    void RestoreAlpha(LAlpha held);  // converts pixels in the form `held` to the buffer's own form

    LImageFormat format_;
    uint8_t* planes_[3] = {};
    std::shared_ptr<void> owner_;
    size_t capacity_ = 0;  // bytes that Create has allocated; 0 if the memory belongs to somebody else
};
