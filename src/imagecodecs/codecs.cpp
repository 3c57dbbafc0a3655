/*
 * Lists the kinds of image file together with the functions that read and write them, and hands
 * the whole table over in one call.
 */
#include "imagecodecs/codecs.h"

#include "imagecodecs/formats.h"

namespace {

// Extensions are separated by spaces, and then come the decoder and the encoder. A null pointer
// marks a missing direction: SVG is only written, raw photos are only read. JPEG alone has a
// further decoder for smaller images.
constexpr LImageCodec kCodecs[] = {
    {"BMP", "bmp dib", DecodeBmpImage, EncodeBmp},
    {"GIF", "gif", DecodeImageData, EncodeGif},
    {"", "avif heic heif", DecodeImageData, nullptr},
    {"JPEG", "jpg jpeg jpe jfif", DecodeImageData, EncodeJpeg, DecodeSmallerImageData},
    {"JPEG 2000", "jp2 jpf j2k j2c jpc jpx", DecodeImageData, EncodeJpeg2000},
    {"PCX", "pcx", DecodePcxImage, EncodePcx},
    {"PNG", "png", DecodeImageData, EncodePng},
    {"PNM", "pnm pbm pgm ppm", DecodePnmImage, EncodePnm},
    {"PSD", "psd", DecodePsdImage, EncodePsd},
    {"RAS", "ras im1 im8 im24 im32 sun", DecodeRasImage, EncodeRas},
    {"RAW", "dng raw cr2 crw erf raf dcr kdc mos mrw nef nrw orf rw2 pef ptx srw arw srf sr2", DecodeRawImage, nullptr},
    {"", "svg", nullptr, EncodeSvg},
    {"TGA", "tga", DecodeTgaImage, EncodeTga},
    {"TIFF", "tif tiff", DecodeImageData, EncodeTiff},
    {"WBMP", "wbmp", DecodeWbmpImage, EncodeWbmp},
    {"", "webp", DecodeWebpImage, EncodeWebp},
};

}  // namespace

void RegisterImageCodecs() { SetImageCodecs(kCodecs); }
