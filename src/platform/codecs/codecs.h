// The kinds of image that Qt doesn't read, and what it doesn't tell of the others.
#pragma once

#include <QImage>
#include <cstdint>
#include <span>
#include <string>

#include "platform/image.h"

namespace platform {

using FileBytes = std::span<const uint8_t>;

constexpr uint64_t kLargestPixelBytes = uint64_t(4) << 30;  // of one image; a damaged header may claim any size

struct Density {  // dots per metre; 0: the file doesn't say
    double x = 0, y = 0;
};
Density densityOf(FileBytes file);
uint32_t orientationOf(FileBytes file);  // how the camera was held, 1 to 8; 1: upright

struct Decoded {
    QImage image;  // of any format
    int bits = 0;  // of a pixel in the file
    Density density;
};
void standUpright(Decoded& decoded, uint32_t orientation);

// Each fails when its library wasn't there at build time. stop: asked where the library lets us.
LResult decodeJpeg2000(FileBytes file, Decoded& to);
LResult decodeHeif(FileBytes file, Decoded& to);
LResult decodeRaw(FileBytes file, DecodeTarget* stop, Decoded& to);
LResult decodeTiff(FileBytes file, Decoded& to);
bool isCameraRaw(FileBytes file);  // many are TIFF files whose first image is a thumbnail

bool encodeJpeg(const QImage& image, int quality, int dotsPerMetre, std::string& out);
// quality: 100 and -1 lose nothing.
bool encodeJpeg2000(const PixelView& pixels, int quality, double dotsPerMetre, std::string& out);

// Any file, by its first bytes.
LResult decodeFile(FileBytes file, DecodeTarget* stop, Decoded& to);

}  // namespace platform
