// Decoders for image formats that Qt can't read, and details of other formats that Qt doesn't report.
#pragma once

#include <QImage>
#include <cstdint>
#include <span>
#include <string>

#include "corelib/os/memory.h"
#include "platform/image.h"

namespace platform {

using FileBytes = std::span<const uint8_t>;

// Small damaged files may claim to be huge images. So each decoder asks before it reserves memory for what a header
// says.
constexpr uint64_t kLargestPixelBytes = uint64_t(4) << 30;  // of one image
// Black and white PNG files hold the most pixels for their size: 8,256 in a byte. Other formats hold fewer bytes.
constexpr uint64_t kMostInByte = 10'000;
inline bool mayHold(FileBytes file, uint64_t pixelsOrBytes) { return pixelsOrBytes / kMostInByte <= file.size(); }
// `pixelBytes` is what the decoder needs for a pixel, together with the caller's copy.
inline bool hasMemoryForImage(uint64_t pixels, uint64_t pixelBytes = 8) { return HasMemoryFor(pixels * pixelBytes); }

struct Density {  // in dots per metre; 0 if the file doesn't say
    double x = 0, y = 0;
};
Density densityOf(FileBytes file);
uint32_t orientationOf(FileBytes file);  // how the camera was held, as stored in photos: from 1 (upright) to 8

struct Decoded {
    QSize shown;   // in: the size in which the image will be shown; empty: all pixels are needed
    QSize whole;   // the size of the image in the file if `image` is smaller, otherwise empty
    QImage image;  // in any format of QImage
    int bits = 0;  // for each pixel of the file
    Density density;
};
void standUpright(Decoded& decoded, uint32_t orientation);

// Each decoder fails if its library was missing at build time. decodeRaw can be stopped by `stop`.
LResult decodeJpeg2000(FileBytes file, Decoded& to);
LResult decodeHeif(FileBytes file, Decoded& to);
LResult decodeRaw(FileBytes file, DecodeTarget* stop, Decoded& to);
LResult decodeTiff(FileBytes file, Decoded& to);
LResult decodeInks(FileBytes file, Decoded& to);  // fails for JPEG files without inks, or without a profile
bool isCameraRaw(FileBytes file);                 // many raw files are TIFF files whose first image is a thumbnail
// True for TIFF files that begin with a picture in greys or inks, or with more than 8 bits. Raw files begin with a
// small colour picture or with raw pixels. The library for raw files would take such pictures for raw pixels if they
// name a camera.
bool isFinishedTiff(FileBytes file);

bool encodeJpeg(const QImage& image, int quality, int dotsPerMetre, std::string& out);
// With `quality` 100 or -1, compression is lossless.
bool encodeJpeg2000(const PixelView& pixels, int quality, double dotsPerMetre, std::string& out);

// Recognises the format by the first bytes of the file.
LResult decodeFile(FileBytes file, DecodeTarget* stop, Decoded& to);

}  // namespace platform
