// Image files: chooses the decoder, and passes the pixels to the caller.
#include <QBuffer>
#include <QColorSpace>
#include <QColorTransform>
#include <QImageReader>
#include <QImageWriter>
#include <algorithm>
#include <cstring>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/codecs/codecs.h"
#include "platform/raster/image_impl.h"
#include "platform/smaller_image.h"
#include "platform/strong_colours.h"

namespace platform {

namespace {

constexpr uint64_t kLargestFile = uint64_t(2) << 30;
// Pixels to convert at once. Between two parts, the caller can stop. Qt would convert larger parts on several threads,
// and wait forever if the system can't start any.
constexpr int kPixelsAtOnce = 1 << 16;
constexpr size_t kFirstPngChunk = 8;  // its place in the file
constexpr uint32_t kFirstTurned = 5;  // orientations from here on exchange width and height
constexpr int kUsualJpegQuality = 90;
constexpr int kPngCompression = 45;  // zlib's level 4: half the time of its usual 6, for 6 % more bytes

LResult decodePng(FileBytes, Decoded&);
LResult decodeGif(FileBytes, Decoded&);
LResult decodeJpeg(FileBytes, Decoded&);

struct Signature {
    size_t at;
    std::string_view bytes;
    const char* format;  // Qt's name of the format; null if `decode` reads it
    LResult (*decode)(FileBytes, Decoded&);
};
constexpr std::string_view kHeifBrands[] = {"heic", "heix", "heim", "heis", "hevc", "hevx", "mif1", "msf1", "avif"};
const Signature kSignatures[] = {
    {0, "\x89PNG\r\n\x1A\n", nullptr, decodePng},
    {0, "\xFF\xD8\xFF", nullptr, decodeJpeg},
    {0, "GIF8", nullptr, decodeGif},
    {0, "BM", "bmp", nullptr},
    {0, std::string_view("II*\0", 4), "tiff", nullptr},
    {0, std::string_view("MM\0*", 4), "tiff", nullptr},
    {0, std::string_view("II+\0", 4), nullptr, decodeTiff},  // BigTIFF
    {0, std::string_view("MM\0+", 4), nullptr, decodeTiff},
    {0, "icns", "icns", nullptr},
    {4, "jP  \r\n\x87\n", nullptr, decodeJpeg2000},
    {0, "\xFF\x4F\xFF\x51", nullptr, decodeJpeg2000},
};

bool holds(FileBytes file, size_t at, std::string_view bytes) {
    return file.size() >= at + bytes.size() && std::memcmp(file.data() + at, bytes.data(), bytes.size()) == 0;
}

int bitsOf(const QImage& image) {
    const QPixelFormat format = image.pixelFormat();
    const bool unused = format.alphaUsage() == QPixelFormat::IgnoresAlpha && image.depth() >= 32;
    return unused ? image.depth() / 4 * 3 : image.depth();
}

// Lets the JPEG decoder compute a half, a quarter or an eighth of the rows and columns, if that is enough.
void readSmaller(QImageReader& reader, bool isTurned, Decoded& to) {
    if (to.shown.isEmpty()) return;
    const QSize whole = reader.size(), shown = isTurned ? to.shown.transposed() : to.shown;
    int halvings = 0;
    const auto smaller = [&](int times) { return QSize(whole.width() >> times, whole.height() >> times); };
    while (halvings < 3 && smaller(halvings + 1).expandedTo(shown) == smaller(halvings + 1)) ++halvings;
    if (halvings == 0) return;
    reader.setScaledSize(smaller(halvings));
    to.whole = isTurned ? whole.transposed() : whole;
}

// With `isCutOff`, the image may end before its last row.
LResult decodeByQt(FileBytes file, const char* format, Decoded& to, bool isCutOff = false) {
    static const bool limited = [] {
        QImageReader::setAllocationLimit(static_cast<int>(kLargestPixelBytes >> 20));
        return true;
    }();
    (void)limited;
    QByteArray bytes = QByteArray::fromRawData(reinterpret_cast<const char*>(file.data()), qsizetype(file.size()));
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer, format);
    reader.setAutoDetectImageFormat(false);
    const QSize size = reader.size().expandedTo({0, 0});  // -1 if the format doesn't tell it in advance
    const uint64_t pixels = static_cast<uint64_t>(size.width()) * static_cast<uint64_t>(size.height());
    if (!mayHold(file, pixels)) return LResult::Failed;
    if (!hasMemoryForImage(pixels)) return LResult::NoMemory;
    const uint32_t orientation = orientationOf(file);
    if (format == std::string_view("jpeg")) readSmaller(reader, orientation >= kFirstTurned, to);
    if (!reader.read(&to.image)) {
        if (!isCutOff || to.image.isNull()) return LResult::Failed;
        // The image holds all rows up to the end of the file, and then any bytes. Qt reads them once more, into the
        // same image, which is empty now.
        if (to.image.format() == QImage::Format_RGBX64)
            to.image.fill(Qt::black);  // the fourth channel mustn't be 0
        else
            to.image.fill(0);
        buffer.seek(0);
        QImageReader(&buffer, format).read(&to.image);
    }
    to.bits = bitsOf(to.image);
    to.density = densityOf(file);
    standUpright(to, orientation);
    return LResult::Done;
}

uint32_t numberAt(FileBytes file, size_t at, int bytes) {
    uint32_t value = 0;
    while (bytes-- > 0) value = value << 8 | file[at++];
    return value;
}

enum class PngEnd { Whole, CutOff, Damaged };

// Qt reserves memory for the length that a chunk claims to have, which may be 2 GB in a damaged file. It doesn't do so
// for pixels, and if the file ends there, it was only cut off.
PngEnd findEnd(FileBytes file) {
    constexpr size_t header = 8, checksum = 4;
    bool hasPixels = false;
    for (size_t at = kFirstPngChunk; at + header <= file.size(); at += header + numberAt(file, at, 4) + checksum) {
        if (holds(file, at + 4, "IEND")) return PngEnd::Whole;
        const bool isPixels = holds(file, at + 4, "IDAT");
        hasPixels |= isPixels;
        if (numberAt(file, at, 4) > file.size() - at - header && !isPixels) return PngEnd::Damaged;
    }
    return hasPixels ? PngEnd::CutOff : PngEnd::Damaged;
}

// If a PNG file with 16 bits a channel, and without alpha, marks one colour as transparent, Qt reads beyond the ends of
// rows. So Qt gets the file without this mark, and the colour becomes transparent afterwards.
LResult decodePng(FileBytes file, Decoded& to) {
    constexpr size_t depthAt = 24, kindAt = 25;
    constexpr uint8_t grey = 0, colour = 2;
    const PngEnd end = findEnd(file);
    if (end == PngEnd::Damaged) return LResult::Failed;
    const auto decode = [&](FileBytes bytes) { return decodeByQt(bytes, "png", to, end == PngEnd::CutOff); };
    if (file.size() <= kindAt || file[depthAt] != 16 || (file[kindAt] != colour && file[kindAt] != grey)) {
        return decode(file);
    }
    size_t at = kFirstPngChunk, length = 0;
    for (; at + 12 <= file.size(); at += length) {
        length = size_t{numberAt(file, at, 4)} + 12;
        if (length > file.size() - at || holds(file, at + 4, "IDAT")) return decode(file);
        if (holds(file, at + 4, "tRNS")) break;
    }
    const bool isGrey = file[kindAt] == grey;
    if (at + 12 > file.size() || length < (isGrey ? 14u : 18u)) return decode(file);
    uint16_t mark[3];
    for (size_t i = 0; i < 3; ++i) mark[i] = static_cast<uint16_t>(numberAt(file, at + 8 + (isGrey ? 0 : 2 * i), 2));

    std::vector<uint8_t> rest(file.begin(), file.begin() + static_cast<ptrdiff_t>(at));
    rest.insert(rest.end(), file.begin() + static_cast<ptrdiff_t>(at + length), file.end());
    if (const LResult result = decode(rest); result != LResult::Done) return result;
    to.image.convertTo(QImage::Format_RGBA64);
    if (to.image.isNull()) return LResult::NoMemory;
    for (int y = 0; y < to.image.height(); ++y) {
        auto* pixel = reinterpret_cast<uint16_t*>(to.image.scanLine(y));
        for (int x = 0; x < to.image.width(); ++x, pixel += 4) {
            if (std::equal(mark, mark + 3, pixel)) pixel[3] = 0;
        }
    }
    return LResult::Done;
}

LResult decodeJpeg(FileBytes file, Decoded& to) {
    const LResult result = decodeInks(file, to);
    return result == LResult::Failed ? decodeByQt(file, "jpeg", to) : result;
}

// The place of a GIF file's first frame, which may be smaller than the image.
std::optional<QRect> firstFrameOf(FileBytes file) {
    constexpr size_t flagsAt = 10, screenEnd = 13;
    constexpr uint8_t extension = 0x21, frame = 0x2C;
    const auto byte = [&](size_t at) { return at < file.size() ? file[at] : uint8_t(0); };
    const auto number = [&](size_t at) { return byte(at) | byte(at + 1) << 8; };
    size_t at = screenEnd;
    if (byte(flagsAt) & 0x80) at += size_t{6} << (byte(flagsAt) & 7);  // skips the palette
    while (byte(at) == extension) {
        for (at += 2; byte(at) != 0; at += byte(at) + 1u) {
        }
        ++at;
    }
    if (byte(at) != frame) return {};
    return QRect(number(at + 1), number(at + 3), number(at + 5), number(at + 7));
}

// If the first frame doesn't cover the whole image, Qt shows the file's background colour there. Here, as in other
// programs, these pixels are transparent.
LResult decodeGif(FileBytes file, Decoded& to) {
    constexpr size_t widthAt = 6, heightAt = 8;
    const std::optional<QRect> covered = firstFrameOf(file);
    if (!covered) return decodeByQt(file, "gif", to);
    // Qt enlarges images to the end of their first frame, but doesn't count this in the size that it reports.
    const auto side = [&](size_t at, int end) { return std::max<uint64_t>(file[at] | file[at + 1] << 8, end); };
    const uint64_t width = side(widthAt, covered->right() + 1), height = side(heightAt, covered->bottom() + 1);
    if (!mayHold(file, width * height)) return LResult::Failed;
    if (const LResult result = decodeByQt(file, "gif", to); result != LResult::Done) return result;
    const QRect screen = to.image.rect();
    if (covered->contains(screen)) return LResult::Done;
    to.image.convertTo(QImage::Format_ARGB32);
    if (to.image.isNull()) return LResult::NoMemory;
    const QRect seen = covered->intersected(screen);
    for (int y = 0; y < screen.height(); ++y) {
        auto* const row = reinterpret_cast<QRgb*>(to.image.scanLine(y));
        const bool isFree = seen.isEmpty() || y < seen.top() || y > seen.bottom();
        std::fill(row, row + (isFree ? screen.width() : seen.left()), 0);
        if (!isFree) std::fill(row + seen.right() + 1, row + screen.width(), 0);
    }
    return LResult::Done;
}

// Returns nothing for usual colours.
std::optional<QColorTransform> fromStrongColours(const QColorSpace& space) {
    const QColorSpace::Primaries primaries = space.primaries();
    if (!space.isValid() || primaries == QColorSpace::Primaries::SRgb) return {};
    const QColorTransform colours = space.transformationToColorSpace(QColorSpace::SRgb);
    if (primaries != QColorSpace::Primaries::Custom) return colours;
    // Screenshots may contain the profile of their screen. Most screens differ too little to be seen.
    constexpr qsizetype kindAt = 16;  // in a profile
    if (!space.iccProfile().mid(kindAt).startsWith("RGB ")) return {};
    constexpr int visible = 10;
    constexpr QRgb samples[] = {qRgb(200, 60, 60), qRgb(60, 200, 60), qRgb(60, 60, 200), qRgb(128, 128, 128)};
    const bool isOther = std::ranges::any_of(samples, [&](QRgb stored) {
        const QRgb shown = colours.map(stored);
        return std::max({std::abs(qRed(shown) - qRed(stored)), std::abs(qGreen(shown) - qGreen(stored)),
                         std::abs(qBlue(shown) - qBlue(stored))}) > visible;
    });
    return isOther ? std::optional(colours) : std::nullopt;
}

// Some PNG files contain amounts of light, which would be shown much too dark.
bool makeColours(QImage& image) {
    const float gamma = image.colorSpace().gamma();  // about 2 for colours, and 1 for light; 0 if it is unknown
    if (gamma <= 0 || gamma > 1.4F) return true;
    image.convertTo(image.depth() > 32 ? QImage::Format_RGBA64 : QImage::Format_ARGB32);
    image.convertToColorSpace(QColorSpace::SRgb);
    return !image.isNull();
}

// For images without a density, Qt writes that of a usual screen. This removes it.
void removeDensity(std::string& file, FileKind kind) {
    const auto put = [&](size_t at, std::string_view bytes) {
        if (at + bytes.size() <= file.size()) file.replace(at, bytes.size(), bytes);
    };
    if (kind == FileKind::Bmp) put(38, std::string_view("\0\0\0\0\0\0\0\0", 8));
    if (kind == FileKind::Jpeg && file.substr(6, 4) == "JFIF") put(13, std::string_view("\0\0\1\0\1", 5));
    if (kind == FileKind::Png) {
        constexpr size_t chunk = 21, nameAt = 4;
        const size_t name = file.find("pHYs");
        if (name < file.find("IDAT")) file.erase(name - nameAt, chunk);
    }
    if (kind == FileKind::Tiff) {  // sets "no unit": the two numbers only describe the shape of a pixel
        const std::string_view entry("\x28\x01\3\0\1\0\0\0\2\0", 10);
        const size_t at = file.rfind(entry);
        if (at != file.npos) file[at + 8] = '\1';
    }
}

}  // namespace

void standUpright(Decoded& decoded, uint32_t orientation) {
    if (orientation < 2 || orientation > 8) return;
    constexpr int turns[] = {0, 0, 0, 2, 2, 3, 1, 1, 3};  // quarter turns to the right
    const bool mirrored = orientation == 2 || orientation == 4 || orientation == 5 || orientation == 7;
    const QColorSpace colours = decoded.image.colorSpace();  // Qt forgets it
    if (mirrored) decoded.image = decoded.image.mirrored(true, false);
    decoded.image = decoded.image.transformed(QTransform().rotate(90 * turns[orientation]));
    decoded.image.setColorSpace(colours);
    if (turns[orientation] % 2) std::swap(decoded.density.x, decoded.density.y);
}

LResult decodeFile(FileBytes file, DecodeTarget* stop, Decoded& to) {
    for (const Signature& s : kSignatures) {
        if (!holds(file, s.at, s.bytes)) continue;
        if (s.decode) return s.decode(file, to);
        if (s.format == std::string_view("tiff")) {
            if (!isFinishedTiff(file) && isCameraRaw(file)) break;
#ifdef HAVE_LIBTIFF
            return decodeTiff(file, to);  // Qt reserves memory for any number of samples
#endif
        }
        return decodeByQt(file, s.format, to);
    }
    if (holds(file, 4, "ftyp")) {
        for (const std::string_view brand : kHeifBrands) {
            if (holds(file, 8, brand)) return decodeHeif(file, to);
        }
    }
    return decodeRaw(file, stop, to);
}

LResult decodeImage(std::string_view file, DecodeTarget& target) {
    LSize whole;
    return decodeSmallerImage(file, target, {}, whole);
}

LResult decodeSmallerImage(std::string_view file, DecodeTarget& target, LSize shown, LSize& whole) {
    if (target.stop()) return LResult::Cancelled;
    if (file.empty() || file.size() > kLargestFile) return LResult::Failed;
    Decoded decoded;
    decoded.shown = {shown.width, shown.height};
    const LResult result = decodeFile({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, &target, decoded);
    if (result != LResult::Done) return result;
    if (target.stop()) return LResult::Cancelled;

    QImage& image = decoded.image;
    if (image.isNull() || !makeColours(image)) return LResult::NoMemory;  // null: no memory for rotating a photo
    if (decoded.whole.isEmpty()) decoded.whole = image.size();
    whole = {decoded.whole.width(), decoded.whole.height()};
    const PixelView to = target.allocate(image.width(), image.height());
    if (!to.data) return LResult::NoMemory;
    const int rowsAtOnce = std::max(1, kPixelsAtOnce / image.width());
    const std::optional<QColorTransform> colours = fromStrongColours(image.colorSpace());
    for (int y = 0; y < image.height(); y += rowsAtOnce) {
        if (target.stop()) return LResult::Cancelled;
        const int rows = std::min(rowsAtOnce, image.height() - y);
        QImage part = image.copy(0, y, image.width(), rows).convertToFormat(QImage::Format_ARGB32);
        if (part.isNull()) return LResult::NoMemory;
        if (colours) part.applyColorTransform(*colours);
        for (int row = 0; row < rows; ++row) {
            std::memcpy(to.data + (y + row) * to.stride, part.constScanLine(row), static_cast<size_t>(to.width) * 4);
        }
    }
    target.info(decoded.bits, decoded.density.x, decoded.density.y);
    return LResult::Done;
}

void convertStrongColours(const PixelView& pixels, std::string_view profile) {
    const QByteArray bytes(profile.data(), static_cast<qsizetype>(profile.size()));
    const std::optional<QColorTransform> colours = fromStrongColours(QColorSpace::fromIccProfile(bytes));
    const int rowsAtOnce = std::max(1, kPixelsAtOnce / std::max(1, pixels.width));
    for (int y = 0; colours && y < pixels.height; y += rowsAtOnce) {
        const int rows = std::min(rowsAtOnce, pixels.height - y);
        QImage(pixels.data + y * pixels.stride, pixels.width, rows, pixels.stride, QImage::Format_ARGB32)
            .applyColorTransform(*colours);
    }
}

bool encodeImage(const PixelView& pixels, FileKind kind, int quality, double dotsPerMetre, std::string& out) {
    if (kind == FileKind::Jpeg2000) return encodeJpeg2000(pixels, quality, dotsPerMetre, out);

    PixelView view = pixels;
    const bool opaque = kind == FileKind::Bmp || kind == FileKind::Jpeg;
    // Ignores alpha instead of mixing the colours with it.
    if (opaque && view.layout == PixelView::Bgra) view.layout = PixelView::Bgrx;
    QImage image = toQt(view);
    if (image.isNull()) return false;
    const int dots = static_cast<int>(std::clamp(dotsPerMetre, 0.0, 1e9) + 0.5);
    image.setDotsPerMeterX(dots);
    image.setDotsPerMeterY(dots);

    if (kind == FileKind::Jpeg) {
        quality = quality < 0 ? kUsualJpegQuality : std::min(quality, 100);
        if (encodeJpeg(image, quality, dots, out)) return true;
    }

    constexpr const char* formats[] = {"bmp", "jpeg", nullptr, "png", "tiff"};
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    QImageWriter writer(&buffer, formats[static_cast<int>(kind)]);
    if (kind == FileKind::Jpeg) writer.setQuality(quality);
    if (kind == FileKind::Png) writer.setCompression(kPngCompression);
    if (kind == FileKind::Tiff) writer.setCompression(1);  // LZW
    if (!writer.write(image)) return false;
    out.assign(buffer.data().constData(), static_cast<size_t>(buffer.data().size()));
    if (!dots) removeDensity(out, kind);
    return true;
}

}  // namespace platform
