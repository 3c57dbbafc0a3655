// Images: views of pixels that others own, and copies that are ready to be drawn. [any]
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "corelib/base/result.h"
#include "platform/geometry.h"

namespace platform {

struct PixelView {
    enum Layout { Bgra, BgraPremultiplied, Bgrx, Bgr };

    uint8_t* data = nullptr;
    int width = 0, height = 0;
    ptrdiff_t stride = 0;  // bytes down to the next row; below 0 when the lowest comes first (not to paint on)
    Layout layout = BgraPremultiplied;
};

// Cheap to copy; never changes once made. May hold two sizes of the same, for 1x and 2x.
class Image {
public:
    Image();
    explicit Image(const PixelView& pixels, double scale = 1);  // copies them
    static Image load(const std::string& path);                 // with its @2x twin beside it; empty when unreadable
    void addSize(const Image& other);

    explicit operator bool() const { return impl_ != nullptr; }
    Size size() const;                            // in points
    PixelView pixels(double scale = 1) const;     // to read only; valid while the image lives
    Image scaledTo(int width, int height) const;  // smooth

    struct Impl;
    const Impl* impl() const { return impl_.get(); }

private:
    std::shared_ptr<const Impl> impl_;
};

// Image files. PNG, JPEG, GIF, BMP, TIFF, JPEG 2000, HEIF and camera raw are read; the first image in the file counts.
class ByteSource {
public:
    virtual ~ByteSource() = default;
    virtual uint64_t size() = 0;
    virtual size_t readAt(uint64_t position, void* to, size_t count) = 0;
};

class DecodeTarget {
public:
    virtual ~DecodeTarget() = default;
    virtual bool stop() { return false; }
    virtual PixelView allocate(int width, int height) = 0;  // Bgra, straight; no data: no memory
    virtual void info(int /*sourceBits*/, double /*dotsPerMetreX*/, double /*dotsPerMetreY*/) {}  // 0: not told
};
LResult decodeImage(ByteSource& source, DecodeTarget& target);

enum class FileKind { Bmp, Jpeg, Jpeg2000, Png, Tiff };
// quality: 0 to 100, or -1 for the usual one. `out` stays as it was on failure.
bool encodeImage(const PixelView& pixels, FileKind kind, int quality, double dotsPerMetre, std::string& out);

}  // namespace platform
