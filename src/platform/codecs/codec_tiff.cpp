#include "platform/codecs/codecs.h"

#ifdef HAVE_LIBTIFF

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

#include <tiffio.h>

namespace platform {

namespace {

struct Source {
    FileBytes file;
    size_t at = 0;
};

tmsize_t readSource(thandle_t handle, void* to, tmsize_t count) {
    auto& source = *static_cast<Source*>(handle);
    const size_t left = source.file.size() - std::min(source.at, source.file.size());
    const size_t size = std::min(left, static_cast<size_t>(count));
    if (size) std::memcpy(to, source.file.data() + source.at, size);
    source.at += size;
    return static_cast<tmsize_t>(size);
}

toff_t seekSource(thandle_t handle, toff_t offset, int from) {
    auto& source = *static_cast<Source*>(handle);
    source.at = offset + (from == SEEK_CUR ? source.at : from == SEEK_END ? source.file.size() : 0);
    return source.at;
}

struct Close {
    void operator()(TIFF* file) const { TIFFClose(file); }
};

// The library itself knows only inks of 8 bits. They stand side by side in each row.
bool readDeepInks(TIFF* file, QImage& to) {
    uint16_t planes = 0;
    TIFFGetFieldDefaulted(file, TIFFTAG_PLANARCONFIG, &planes);
    uint16_t inks = 0;
    TIFFGetFieldDefaulted(file, TIFFTAG_SAMPLESPERPIXEL, &inks);
    if (TIFFIsTiled(file) || planes != PLANARCONFIG_CONTIG || inks < 4) return false;
    std::vector<uint16_t> row(static_cast<size_t>(TIFFScanlineSize64(file)) / 2 + 1);
    for (int y = 0; y < to.height(); ++y) {
        if (TIFFReadScanline(file, row.data(), static_cast<uint32_t>(y), 0) < 0) return false;
        const uint16_t* pixel = row.data();
        uint8_t* out = to.scanLine(y);
        for (int x = 0; x < to.width(); ++x, pixel += inks, out += 4) {
            const auto light = [&](int ink) {
                return static_cast<uint8_t>((65535ull - pixel[ink]) * (65535ull - pixel[3]) / 65535 / 257);
            };
            for (int i = 0; i < 3; ++i) out[i] = light(i);
            out[3] = 255;
        }
    }
    return true;
}

}  // namespace

LResult decodeTiff(FileBytes bytes, Decoded& to) {
    static const bool quiet = [] {
        TIFFSetErrorHandler(nullptr);
        TIFFSetWarningHandler(nullptr);
        return true;
    }();
    (void)quiet;
    Source source{bytes};
    const auto writeNothing = [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; };
    const auto close = [](thandle_t) { return 0; };
    const auto size = [](thandle_t handle) -> toff_t { return static_cast<Source*>(handle)->file.size(); };
    const std::unique_ptr<TIFF, Close> file(
        TIFFClientOpen("", "rm", &source, readSource, writeNothing, seekSource, close, size, nullptr, nullptr));
    if (!file) return LResult::Failed;

    uint32_t width = 0, height = 0;
    uint16_t bits = 0, samples = 0, kind = 0;
    TIFFGetField(file.get(), TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(file.get(), TIFFTAG_IMAGELENGTH, &height);
    TIFFGetFieldDefaulted(file.get(), TIFFTAG_BITSPERSAMPLE, &bits);
    TIFFGetFieldDefaulted(file.get(), TIFFTAG_SAMPLESPERPIXEL, &samples);
    TIFFGetField(file.get(), TIFFTAG_PHOTOMETRIC, &kind);
    constexpr uint32_t longestSide = 1 << 16;
    if (!width || !height || width > longestSide || height > longestSide ||
        uint64_t{width} * height * 4 > kLargestPixelBytes) {
        return LResult::Failed;
    }
    QImage image(static_cast<int>(width), static_cast<int>(height), QImage::Format_RGBA8888_Premultiplied);
    if (image.isNull()) return LResult::NoMemory;
    auto* const pixels = reinterpret_cast<uint32_t*>(image.bits());
    const bool done = kind == PHOTOMETRIC_SEPARATED && bits == 16
                          ? readDeepInks(file.get(), image)
                          : TIFFReadRGBAImageOriented(file.get(), width, height, pixels, ORIENTATION_TOPLEFT, 1) != 0;
    if (!done) return LResult::Failed;
    to.image = std::move(image);
    to.bits = bits * samples;
    to.density = densityOf(bytes);
    return LResult::Done;
}

}  // namespace platform

#else

namespace platform {

LResult decodeTiff(FileBytes, Decoded&) { return LResult::Failed; }

}  // namespace platform

#endif
