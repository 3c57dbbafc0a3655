/*
 * Decodes TIFF files from memory with libtiff. samplesOf finds out what each sample of a pixel
 * means. If it knows, readSamples goes through the rows or tiles, and applyBlock unpacks them to
 * bytes and puts one sample after another into the image. Otherwise, the library makes the whole
 * image itself. Both ways keep the file's own orientation, and decodeTiff turns the image at the
 * end. Without the library, decoding fails.
 */
#include "platform/codecs/codecs.h"

#ifdef HAVE_LIBTIFF

#include <QColorSpace>
#include <algorithm>
#include <array>
#include <cstring>
#include <memory>
#include <vector>

#include <QFloat16>
#include <tiffio.h>

#include "platform/ink_colours.h"

namespace platform {

namespace {

// `at` may be beyond the end, since seekSource accepts any position.
struct Source {
    FileBytes file;
    size_t at = 0;
};

tmsize_t readSource(thandle_t handle, void* to, tmsize_t count) {
    auto& source = *static_cast<Source*>(handle);
    // Beyond the end, nothing is left. Without the inner limit, the difference would wrap around
    // to a huge number.
    const size_t left = source.file.size() - std::min(source.at, source.file.size());
    const size_t size = std::min(left, static_cast<size_t>(count));
    if (size) std::memcpy(to, source.file.data() + source.at, size);
    source.at += size;
    return static_cast<tmsize_t>(size);
}

toff_t seekSource(thandle_t handle, toff_t offset, int from) {
    auto& source = *static_cast<Source*>(handle);
    // Offsets are unsigned, but a negative one still works: -4 from the end wraps around in the
    // sum and lands 4 bytes before it.
    source.at = offset + (from == SEEK_CUR ? source.at : from == SEEK_END ? source.file.size() : 0);
    return source.at;
}

struct Close {
    void operator()(TIFF* file) const { TIFFClose(file); }
};

// What a sample means for its pixel. Colour and Ink are followed by two more roles each: for red, green and blue, or
// for their inks.
enum Role { Grey, ReversedGrey, Colour, Ink = Colour + 3, Black = Ink + 3, Index, Alpha };

struct Samples {
    uint16_t bits = 0, count = 0, photometric = 0, format = 0;
    bool separate = false;    // true if each sample has its own plane
    std::vector<Role> roles;  // of the samples that we use; empty if the library has to decode them

    size_t inPlane() const { return separate ? 1 : count; }  // the number of samples side by side
    // Rounds up to whole bytes, as each row starts at a new byte: 10 samples of 1 bit take 2
    // bytes.
    size_t bytesOf(size_t samples) const { return (samples * bits + 7) / 8; }
};

// Leaves `roles` empty for each format that unpack or apply can't handle, so decodeTiff lets the
// library decode it.
Samples samplesOf(TIFF* file) {
    Samples samples;
    uint16_t planes = 0, extras = 0, compression = 0;
    const uint16_t* kinds = nullptr;
    TIFFGetFieldDefaulted(file, TIFFTAG_BITSPERSAMPLE, &samples.bits);
    TIFFGetFieldDefaulted(file, TIFFTAG_SAMPLESPERPIXEL, &samples.count);
    TIFFGetFieldDefaulted(file, TIFFTAG_SAMPLEFORMAT, &samples.format);
    TIFFGetFieldDefaulted(file, TIFFTAG_PLANARCONFIG, &planes);
    TIFFGetFieldDefaulted(file, TIFFTAG_EXTRASAMPLES, &extras, &kinds);
    TIFFGetFieldDefaulted(file, TIFFTAG_COMPRESSION, &compression);
    TIFFGetField(file, TIFFTAG_PHOTOMETRIC, &samples.photometric);
    samples.separate = planes == PLANARCONFIG_SEPARATE;
    // The library can turn these into RGB as it reads them. This has to be set before readSamples
    // asks for the size of a block, which depends on it.
    if (samples.photometric == PHOTOMETRIC_YCBCR && compression == COMPRESSION_JPEG && !samples.separate) {
        TIFFSetField(file, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        samples.photometric = PHOTOMETRIC_RGB;
    }
    const bool isFraction =
        samples.format == SAMPLEFORMAT_IEEEFP && (samples.bits == 16 || samples.bits == 32 || samples.bits == 64);
    const bool isWhole = samples.format == SAMPLEFORMAT_UINT && (samples.bits <= 16 || samples.bits == 32);
    if (!isFraction && !isWhole) return samples;

    auto& roles = samples.roles;
    switch (samples.photometric) {
        case PHOTOMETRIC_MINISWHITE: roles = {ReversedGrey}; break;
        case PHOTOMETRIC_MINISBLACK: roles = {Grey}; break;
        case PHOTOMETRIC_RGB: roles = {Colour, Role(Colour + 1), Role(Colour + 2)}; break;
        case PHOTOMETRIC_SEPARATED: roles = {Ink, Role(Ink + 1), Role(Ink + 2), Black}; break;
        case PHOTOMETRIC_PALETTE:
            // The palette has room for 256 colours.
            if (isWhole && samples.bits <= 8) roles = {Index};
            break;
        default: break;
    }
    if (samples.count < roles.size()) roles.clear();
    // The first extra sample counts as alpha: RGB with four samples gets four roles. Further ones
    // have no role, and applyBlock skips them. Alpha has to be last, as a palette colour replaces
    // the whole pixel.
    if (!roles.empty() && samples.count > roles.size() && extras > 0) roles.push_back(Alpha);
    return samples;
}

uint8_t byteOf(double fraction) {  // 0 if it isn't a number
    // The comparison is false for NaN. 0.5 becomes 127.5 + 0.5, so 128, and values above 1 become
    // 255.
    return fraction > 0 ? static_cast<uint8_t>(std::min(fraction, 1.0) * 255 + 0.5) : 0;
}

uint8_t narrow(uint32_t value) {  // 65535 becomes 255
    value += 128;
    // Divides by 257 with rounding: 65535 + 128 is 65663, minus 256 is 65407, and its high byte is
    // 255.
    return static_cast<uint8_t>((value - (value >> 8)) >> 8);
}

// Converts samples of any size to bytes. Palette indices stay as they are.
void unpack(const Samples& samples, const uint8_t* from, size_t count, uint8_t* to) {
    // `type` sets the size of a sample and also holds each value. The bytes may not be aligned for
    // it, so they are copied instead of cast.
    const auto each = [&](auto type, auto convert) {
        for (size_t i = 0; i < count; ++i) {
            std::memcpy(&type, from + i * sizeof(type), sizeof(type));
            to[i] = convert(type);
        }
    };
    const int bits = samples.bits;
    if (bits == 8) {
        std::memcpy(to, from, count);
    } else if (samples.format == SAMPLEFORMAT_IEEEFP) {
        if (bits == 16) each(qfloat16(), [](qfloat16 value) { return byteOf(float(value)); });
        if (bits == 32) each(float(), byteOf);
        if (bits == 64) each(double(), byteOf);
    } else if (bits == 16) {
        each(uint16_t(), narrow);
    } else if (bits == 32) {
        // The highest of the four bytes is precise enough.
        each(uint32_t(), [](uint32_t value) { return static_cast<uint8_t>(value >> 24); });
    } else {
        // Here samples have fewer than 16 bits and may cross bytes. `most` is the highest value,
        // such as 15 for 4 bits.
        const uint32_t most = (1u << bits) - 1;
        const bool isIndex = samples.roles.front() == Index;
        uint32_t held = 0;
        int left = 0;  // the number of unused bits in `held`
        for (size_t i = 0; i < count; ++i) {
            // Adds bytes at the low end until there are enough bits for a sample. Used bits stay
            // above and are masked out below. `held` starts empty in each call, so a call has to
            // begin with a new row.
            for (; left < bits; left += 8) held = held << 8 | *from++;
            left -= bits;
            const uint32_t value = held >> left & most;
            // Scales to the full range with rounding: 5 of 15 becomes (1275 + 7) / 15 = 85. An
            // index has to stay as it is to find its colour.
            to[i] = static_cast<uint8_t>(isIndex ? value : (value * 255 + most / 2) / most);
        }
    }
}

// Puts one of the samples into all pixels of a row. Samples have to come in the order of their roles.
void apply(Role role, const uint8_t* from, size_t step, const QRgb* palette, int count, QRgb* to) {
    const auto each = [&](auto change) {
        for (int x = 0; x < count; ++x, from += step) change(reinterpret_cast<uint8_t*>(to + x), *from);
    };
    // Gives a * b / 255, rounded, without a division: 255 * 255 gives 255, and 0 gives 0.
    const auto multiplied = [](uint32_t a, uint32_t b) { return static_cast<uint8_t>((a * b * 257 + 32768) >> 16); };
    switch (role) {
        case Grey: return each([](uint8_t* pixel, uint8_t value) { pixel[0] = pixel[1] = pixel[2] = value; });
        case ReversedGrey: return each([](uint8_t* pixel, uint8_t value) { pixel[0] = pixel[1] = pixel[2] = ~value; });
        case Black:
            // Darkens what the other inks have left, so they have to be in the pixel already. No
            // black keeps the colour, and 255 makes it 0.
            return each([&](uint8_t* pixel, uint8_t value) {
                for (int i = 0; i < 3; ++i) pixel[i] = multiplied(pixel[i], 255u - value);
            });
        case Index: return each([&](uint8_t* pixel, uint8_t value) { std::memcpy(pixel, palette + value, 4); });
        case Alpha: return each([](uint8_t* pixel, uint8_t value) { pixel[3] = value; });
        default: break;
    }
    // Pixels are stored as blue, green, red and alpha, so the first ink changes byte 2, red, and
    // the third one byte 0. Full ink leaves none of its colour. Black has returned above, so `at`
    // can't be negative.
    if (role >= Ink) return each([at = Ink + 2 - role](uint8_t* pixel, uint8_t value) { pixel[at] = ~value; });
    each([at = Colour + 2 - role](uint8_t* pixel, uint8_t value) { pixel[at] = value; });
}

// What the file tells about the meaning of its samples.
struct Colours {
    std::array<QRgb, 256> palette;
    InkColours inks;
};

// The text belongs to `file` and is valid until that is closed. It's empty if there is no profile.
std::string_view profileOf(TIFF* file) {
    uint32_t bytes = 0;
    const char* profile = nullptr;
    return TIFFGetField(file, TIFFTAG_ICCPROFILE, &bytes, &profile) ? std::string_view(profile, bytes) : "";
}

std::array<QRgb, 256> paletteOf(TIFF* file, int bits) {
    std::array<QRgb, 256> palette;
    palette.fill(qRgb(0, 0, 0));
    uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
    // The library gives 2 to the power of `bits` entries for each colour, so more than 8 bits
    // wouldn't fit. Indices without an entry stay black.
    if (bits > 8 || !TIFFGetField(file, TIFFTAG_COLORMAP, &red, &green, &blue)) return palette;
    for (size_t i = 0; i < size_t{1} << bits; ++i) palette[i] = qRgb(narrow(red[i]), narrow(green[i]), narrow(blue[i]));
    return palette;
}

// A row or a tile.
struct Block {
    // In pixels of the image. The size stays the same for all blocks, also where a tile extends
    // beyond the image.
    uint32_t left, top, width, height;
    std::vector<uint8_t> bytes;
};

bool readBlock(TIFF* file, size_t plane, Block& block) {
    const auto sample = static_cast<uint16_t>(plane);
    // Rows ignore `left`, which stays 0 for them, as a row is as wide as the image.
    return TIFFIsTiled(file) ? TIFFReadTile(file, block.bytes.data(), block.left, block.top, 0, sample) >= 0
                             : TIFFReadScanline(file, block.bytes.data(), block.top, sample) >= 0;
}

// The last tiles may extend beyond the image.
void applyBlock(const Samples& samples, size_t plane, const Block& block, const Colours& colours, QImage& to) {
    // The bytes of a row depend on the full width of the block, even if fewer pixels are used.
    const size_t together = samples.inPlane(), count = block.width * together, rowBytes = samples.bytesOf(count);
    // With a width of 300 and tiles of 256, the second tile starts at 256 and fills 44 pixels.
    // `left` and `top` have to be inside the image, or the difference would wrap around.
    const auto pixels = static_cast<int>(std::min(block.width, static_cast<uint32_t>(to.width()) - block.left)),
               rows = static_cast<int>(std::min(block.height, static_cast<uint32_t>(to.height()) - block.top));
    std::vector<uint8_t> values(count);
    for (int y = 0; y < rows; ++y) {
        unpack(samples, block.bytes.data() + static_cast<size_t>(y) * rowBytes, count, values.data());
        auto* const row = reinterpret_cast<QRgb*>(to.scanLine(static_cast<int>(block.top) + y)) + block.left;
        // Makes the pixels opaque for images without alpha. Later planes add to what the earlier
        // ones have put there, so they mustn't clear it.
        if (plane == 0) std::fill_n(row, pixels, qRgb(0, 0, 0));
        // If samples are side by side, `plane` is 0 and `i` picks the role. If they are separate,
        // `i` is 0 and `plane` picks it.
        for (size_t i = 0; i < together && plane + i < samples.roles.size(); ++i) {
            const Role role = samples.roles[plane + i];
            if (role != Black || !colours.inks) {
                apply(role, values.data() + i, together, colours.palette.data(), pixels, row);
                continue;
            }
            // The row already has the three other inks inverted by apply, so black is inverted to
            // match them. This changes just the black samples and leaves alpha as it is.
            for (size_t at = i; at < count; at += together) values[at] = static_cast<uint8_t>(~values[at]);
            colours.inks.addBlack(&values[i], together, reinterpret_cast<uint8_t*>(row), static_cast<size_t>(pixels));
        }
    }
}

// If each sample has its own plane, all blocks are read once for each plane.
bool readSamples(TIFF* file, const Samples& samples, QImage& to) {
    const bool isPrint = samples.photometric == PHOTOMETRIC_SEPARATED;
    const Colours colours = {paletteOf(file, samples.bits), InkColours(isPrint ? profileOf(file) : "")};
    const bool tiled = TIFFIsTiled(file);
    const auto right = static_cast<uint32_t>(to.width()), bottom = static_cast<uint32_t>(to.height());
    // Without tiles, a block is a single row of the image.
    Block block{0, 0, right, 1, {}};
    if (tiled && (!TIFFGetField(file, TIFFTAG_TILEWIDTH, &block.width) ||
                  !TIFFGetField(file, TIFFTAG_TILELENGTH, &block.height) || !block.width || !block.height))
        return false;
    const auto bytes = static_cast<uint64_t>(tiled ? TIFFTileSize64(file) : TIFFScanlineSize64(file));
    // What applyBlock reads from a block. The library may calculate a smaller size, and then its
    // block wouldn't be enough.
    const uint64_t needed = uint64_t{samples.bytesOf(block.width * samples.inPlane())} * block.height;
    // Rounds up in both directions: a width of 300 with tiles of 256 gives 299 / 256 + 1 = 2.
    const uint64_t blocks = uint64_t{(right - 1) / block.width + 1} * ((bottom - 1) / block.height + 1);
    const FileBytes source = static_cast<Source*>(TIFFClientdata(file))->file;
    // A blank row of a fax takes a single bit, so TIFF files may hold eight times more than others.
    if (bytes < needed || !mayHold(source, bytes * blocks / 8) || !HasMemoryFor(bytes * 2)) return false;
    block.bytes.resize(bytes);

    // Planes after the last role aren't read.
    const size_t planes = samples.separate ? samples.roles.size() : 1;
    for (size_t plane = 0; plane < planes; ++plane) {
        // Goes from top to bottom within a plane, since the library can't jump freely between
        // compressed rows.
        for (block.top = 0; block.top < bottom; block.top += block.height) {
            for (block.left = 0; block.left < right; block.left += block.width) {
                if (!readBlock(file, plane, block)) return false;
                applyBlock(samples, plane, block, colours, to);
            }
        }
    }
    return true;
}

// True if the colours are premultiplied. This depends on the first sample that isn't a colour.
bool isMultiplied(TIFF* file) {
    uint16_t extras = 0;
    const uint16_t* kinds = nullptr;
    TIFFGetFieldDefaulted(file, TIFFTAG_EXTRASAMPLES, &extras, &kinds);
    // `kinds` is valid only if there are extra samples, so the count is checked first.
    return extras > 0 && kinds[0] == EXTRASAMPLE_ASSOCALPHA;
}

}  // namespace

LResult decodeTiff(FileBytes bytes, Decoded& to) {
    // The handlers apply to the whole process. A static value sets them once, even if several
    // threads decode at the same time.
    static const bool quiet = [] {
        TIFFSetErrorHandler(nullptr);
        TIFFSetWarningHandler(nullptr);
        return true;
    }();
    (void)quiet;
    // Declared before `file`, which uses it until it's closed.
    Source source{bytes};
    const auto writeNothing = [](thandle_t, void*, tmsize_t) -> tmsize_t { return 0; };
    const auto close = [](thandle_t) { return 0; };
    const auto size = [](thandle_t handle) -> toff_t { return static_cast<Source*>(handle)->file.size(); };
    // The "m" turns off memory mapping, so the last two callbacks can be null and the library
    // reads through readSource.
    const std::unique_ptr<TIFF, Close> file(
        TIFFClientOpen("", "rm", &source, readSource, writeNothing, seekSource, close, size, nullptr, nullptr));
    if (!file) return LResult::Failed;

    uint32_t width = 0, height = 0;
    uint16_t orientation = 0;
    TIFFGetField(file.get(), TIFFTAG_IMAGEWIDTH, &width);
    TIFFGetField(file.get(), TIFFTAG_IMAGELENGTH, &height);
    TIFFGetFieldDefaulted(file.get(), TIFFTAG_ORIENTATION, &orientation);
    constexpr uint32_t longestSide = 1 << 16;
    // The sides are limited before they are cast to int, and the product is calculated with 64
    // bits, so it can't overflow.
    if (!width || !height || width > longestSide || height > longestSide ||
        uint64_t{width} * height * 4 > kLargestPixelBytes) {
        return LResult::Failed;
    }
    if (!hasMemoryForImage(uint64_t{width} * height)) return LResult::NoMemory;
    // Comes before the image is made, because the roles decide its format: the library's own
    // decoder writes red first and premultiplies, while apply writes blue first and leaves alpha
    // as stored.
    const Samples samples = samplesOf(file.get());
    const auto multiplied = isMultiplied(file.get()) ? QImage::Format_ARGB32_Premultiplied : QImage::Format_ARGB32;
    QImage image(static_cast<int>(width), static_cast<int>(height),
                 samples.roles.empty() ? QImage::Format_RGBA8888_Premultiplied : multiplied);
    if (image.isNull()) return LResult::NoMemory;
    bool done;
    if (!samples.roles.empty()) {
        done = readSamples(file.get(), samples, image);
    } else {  // if asked for the file's own orientation, the library doesn't rotate the image
        // The library writes rows without gaps. This fits, since rows with 4 bytes for each pixel
        // need no padding.
        auto* const pixels = reinterpret_cast<uint32_t*>(image.bits());
        done = TIFFReadRGBAImageOriented(file.get(), width, height, pixels, orientation, 1) != 0;
    }
    if (!done) return LResult::Failed;
    const std::string_view profile = profileOf(file.get());
    if (!profile.empty())
        image.setColorSpace(QColorSpace::fromIccProfile({profile.data(), static_cast<qsizetype>(profile.size())}));
    to.image = std::move(image);
    // Counts all samples of the file, also those without a role: four samples of 16 bits give 64.
    to.bits = samples.bits * samples.count;
    to.density = densityOf(bytes);
    standUpright(to, orientation);
    return LResult::Done;
}

}  // namespace platform

#else

namespace platform {

LResult decodeTiff(FileBytes, Decoded&) { return LResult::Failed; }

}  // namespace platform

#endif
