// The formats of image files, and what their readers and writers share. Readers make BGRA32 images, straight, the
// top row first.
#pragma once

#include <functional>
#include <span>

#include "imaging/files/image_file.h"

LDecodeImage DecodeBmpImage, DecodePcxImage, DecodePnmImage, DecodePsdImage, DecodeRasImage, DecodeTgaImage,
    DecodeWbmpImage;
LDecodeImage DecodeWebpImage;  // runs the program dwebp
// These use the desktop's libraries. Raw images are photos as cameras store them.
LDecodeImage DecodeImageData, DecodeRawImage;

LDecodeSmallerImage DecodeSmallerImageData;

LEncodeImage EncodeBmp, EncodeGif, EncodePcx, EncodePnm, EncodePsd, EncodeRas, EncodeSvg, EncodeTga, EncodeWbmp;
LEncodeImage EncodeWebp;                                         // runs the program cwebp
LEncodeImage EncodeJpeg, EncodeJpeg2000, EncodePng, EncodeTiff;  // use the desktop's libraries

// Allocates an image with the size that a file gives. False if the size can't be right, since the rest of the file is
// too short for it: `pixelsPerByte` is the largest number of pixels that a byte can stand for.
bool CreateDecodedImage(LImageBuffer& image, uint64_t width, uint64_t height, uint64_t bytesLeft,
                        uint64_t pixelsPerByte = 1);

std::span<uint32_t> DecodedPixels(LImageBuffer& image);  // all pixels, row after row
void MakeOpaqueUnlessAlpha(LImageBuffer& image);         // does so only if all pixels are transparent

// `profile` is the ICC profile of the file, which tells what its colours mean. It may be empty.
void ApplyColorProfile(LImageBuffer& image, std::string_view profile);

// These go through an image row by row, from the top or from the bottom. They report progress, and stop if the task is
// cancelled. Colours are 0xAARRGGBB.
LResult ReadRows(LTaskContext& task, LImageBuffer& image, const std::function<bool(uint32_t* row)>& read,
                 bool upwards = false);  // fails when `read` does
LResult WriteRows(LTaskContext& task, const LImageBuffer& image, const std::function<void(const uint32_t* row)>& write,
                  bool upwards = false);

// These convert rows of single bits. The first pixel of a byte is in its highest bit.
void BitsToRow(const uint8_t* bits, uint32_t* row, int width, uint32_t clear, uint32_t set);
void AppendBits(std::string& to, int width, const std::function<bool(int x)>& isSet);

// False if the palette has no colour for an index.
bool IndicesToRow(const uint8_t* indices, uint32_t* row, int width, std::span<const uint32_t> palette);
