// Images: a PixelView refers to pixels that somebody else owns, while an Image has its own copy, ready to be drawn.
// Callable from any thread.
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
    // Bytes from one row to the row below; negative if the lowest row comes first, which painters don't support.
    ptrdiff_t stride = 0;
    Layout layout = BgraPremultiplied;
};

// Copying an Image is cheap, since copies share their pixels. It can hold the same image in several sizes, for screens
// with different scales.
class Image {
public:
    Image();
    explicit Image(const PixelView& pixels, double scale = 1);  // copies the pixels
    // Also loads "name@2x.png" and "name@3x.png" for "name.png", if they exist; empty if the file can't be read.
    static Image load(const std::string& path);
    void addSize(const Image& other);

    explicit operator bool() const { return impl_ != nullptr; }
    Size size() const;                            // in points
    PixelView pixels(double scale = 1) const;     // read-only; valid as long as the image exists
    Image scaledTo(int width, int height) const;  // with smooth interpolation

    struct Impl;
    const Impl* impl() const { return impl_.get(); }

private:
    std::shared_ptr<const Impl> impl_;
};

// Image files. PNG, JPEG, GIF, BMP, TIFF, JPEG 2000, HEIF and camera raw can be read. If a file holds several images,
// only the main one is read, which is usually the first.
class DecodeTarget {
public:
    virtual ~DecodeTarget() = default;
    virtual bool stop() { return false; }
    // Bgra, not premultiplied; a view without data if there is no memory.
    virtual PixelView allocate(int width, int height) = 0;
    // Values are 0 if the file doesn't contain them.
    virtual void info(int /*sourceBits*/, double /*dotsPerMetreX*/, double /*dotsPerMetreY*/) {}
};
LResult decodeImage(std::string_view file, DecodeTarget& target);

enum class FileKind { Bmp, Jpeg, Jpeg2000, Png, Tiff };
// `quality` goes from 0 to 100; -1 is the usual quality. On failure, `out` doesn't change.
bool encodeImage(const PixelView& pixels, FileKind kind, int quality, double dotsPerMetre, std::string& out);

}  // namespace platform
