// An image: a format and the memory of its pixels, which belongs to one buffer at a time.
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
    explicit LImageBuffer(const LImageFormat& format) { Create(format); }  // ask HasPixels
    LImageBuffer(LPixelType type, int width, int height, LAlpha alpha = LAlpha::Straight)
        : LImageBuffer(LImageFormat(type, width, height, alpha)) {}

    // Moving leaves the source empty; copying has to be asked for, as it copies the pixels.
    LImageBuffer(LImageBuffer&& other) noexcept { Swap(other); }
    LImageBuffer& operator=(LImageBuffer&& other) noexcept {
        LImageBuffer taken(std::move(other));
        Swap(taken);
        return *this;
    }
    void Swap(LImageBuffer& other) noexcept;

    // Makes room for the format; what the pixels then hold is undefined. Memory of about the right size is used again.
    // False, and the buffer is empty, when the format isn't valid, takes 4 GB or more, or there is no memory.
    bool Create(const LImageFormat& format);
    bool Create(LPixelType type, int width, int height) { return Create(LImageFormat(type, width, height)); }

    // Shows pixels that lie in memory of somebody else, such as a decoder's frame, and keeps `owner` until it lets go
    // of them. Without an owner the memory has to outlive the buffer. Planes left out follow the first one.
    void AttachStore(const LImageFormat& format, uint8_t* pixels, std::shared_ptr<void> owner = nullptr);
    void AttachStore(const LImageFormat& format, uint8_t* const (&planes)[3], std::shared_ptr<void> owner = nullptr);

    // The pixels stay when type, size and strides do; else the buffer has none until Create or ConvertFrom.
    void Reformat(const LImageFormat& format);
    void ReleaseStore();  // the format stays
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

    // Rows count as they lie in memory: the first one of a bottom-up image is its lowest.
    template <class T = uint8_t>
    T* Row(int y, int plane = 0) {
        return reinterpret_cast<T*>(planes_[plane] + static_cast<size_t>(y) * format_.GetStride(plane));
    }
    template <class T = uint8_t>
    const T* Row(int y, int plane = 0) const {
        return reinterpret_cast<const T*>(planes_[plane] + static_cast<size_t>(y) * format_.GetStride(plane));
    }

    // A rectangle as an image of its own in the same memory, which this buffer has to keep meanwhile. Rows count as in
    // memory. Empty for YUV and 4-bit types, and when it reaches out of the image.
    LImageBuffer Part(const LRectangle& area);
    const LImageBuffer Part(const LRectangle& area) const;

    void Erase();              // to zero bytes; planar types to black
    void Fill(uint32_t argb);  // straight, whatever the buffer holds

    bool CopyFrom(const LImageBuffer& other);    // format and pixels; false without pixels or memory
    bool CopyPixels(const LImageBuffer& other);  // of the same type and size, else false

    // Takes over the other's pixels in this buffer's own type, strides and form of alpha. False, also for lack of a way
    // between the types, and when the sizes differ. Rows are paired as they lie in memory.
    bool ConvertFrom(const LImageBuffer& other);

    // Nothing else changes the form of alpha. Without an alpha channel they do nothing.
    void Premultiply();
    void Unpremultiply();

private:
    void SetPlanes(uint8_t* pixels);
    void RestoreAlpha(LAlpha held);  // the pixels were written in this form: back to the buffer's own

    LImageFormat format_;
    uint8_t* planes_[3] = {};
    std::shared_ptr<void> owner_;
    size_t capacity_ = 0;  // of memory that Create made; 0: somebody else's
};
