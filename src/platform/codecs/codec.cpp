// Picture files: which decoder reads them, and how their pixels reach the caller.
#include <QBuffer>
#include <QImageReader>
#include <QImageWriter>
#include <algorithm>
#include <cstring>
#include <memory>
#include <new>
#include <string_view>

#include "platform/codecs/codecs.h"
#include "platform/raster/image_impl.h"

namespace platform {

namespace {

constexpr uint64_t kLargestFile = uint64_t(2) << 30;
constexpr int kLargestMegabytes = 4096;  // of the pixels of one picture; a damaged header may claim any size
constexpr int kRowsAtOnce = 64;          // between two questions whether to stop
constexpr int kUsualJpegQuality = 90;
constexpr int kPngCompression = 45;  // zlib's level 4: half the time of its usual 6, for 6 % more bytes

struct Signature {
    size_t at;
    std::string_view bytes;
    const char* format;  // Qt's name; null: not Qt's
    LResult (*decode)(FileBytes, Decoded&);
};
constexpr std::string_view kHeifBrands[] = {"heic", "heix", "heim", "heis", "hevc", "hevx", "mif1", "msf1", "avif"};
const Signature kSignatures[] = {
    {0, "\x89PNG\r\n\x1A\n", "png", nullptr},
    {0, "\xFF\xD8\xFF", "jpeg", nullptr},
    {0, "GIF8", "gif", nullptr},
    {0, "BM", "bmp", nullptr},
    {0, std::string_view("II*\0", 4), "tiff", nullptr},
    {0, std::string_view("MM\0*", 4), "tiff", nullptr},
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

LResult decodeByQt(FileBytes file, const char* format, Decoded& to) {
    static const bool limited = [] {
        QImageReader::setAllocationLimit(kLargestMegabytes);
        return true;
    }();
    (void)limited;
    QByteArray bytes = QByteArray::fromRawData(reinterpret_cast<const char*>(file.data()), qsizetype(file.size()));
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer, format);
    reader.setAutoDetectImageFormat(false);
    if (!reader.read(&to.image)) return LResult::Failed;
    to.bits = bitsOf(to.image);
    to.density = densityOf(file);
    return LResult::Done;
}

}  // namespace

LResult decodePicture(FileBytes file, DecodeTarget* stop, Decoded& to) {
    for (const Signature& s : kSignatures) {
        if (!holds(file, s.at, s.bytes)) continue;
        if (s.decode) return s.decode(file, to);
        if (std::string_view(s.format) == "tiff" && isCameraRaw(file)) break;
        return decodeByQt(file, s.format, to);
    }
    if (holds(file, 4, "ftyp")) {
        for (const std::string_view brand : kHeifBrands) {
            if (holds(file, 8, brand)) return decodeHeif(file, to);
        }
    }
    return decodeRaw(file, stop, to);
}

LResult decodeImage(ByteSource& source, DecodeTarget& target) {
    if (target.stop()) return LResult::Cancelled;
    const uint64_t size = source.size();
    if (size == 0 || size > kLargestFile) return LResult::Failed;
    const std::unique_ptr<uint8_t[]> bytes(new (std::nothrow) uint8_t[size]);
    if (!bytes) return LResult::NoMemory;
    const size_t got = source.readAt(0, bytes.get(), size);

    Decoded decoded;
    const LResult result = decodePicture({bytes.get(), std::min<size_t>(got, size)}, &target, decoded);
    if (result != LResult::Done) return result;
    if (target.stop()) return LResult::Cancelled;

    const QImage& image = decoded.image;
    const PixelView to = target.allocate(image.width(), image.height());
    if (!to.data) return LResult::NoMemory;
    for (int y = 0; y < image.height(); y += kRowsAtOnce) {
        if (target.stop()) return LResult::Cancelled;
        const int rows = std::min(kRowsAtOnce, image.height() - y);
        const QImage part = image.copy(0, y, image.width(), rows).convertToFormat(QImage::Format_ARGB32);
        if (part.isNull()) return LResult::NoMemory;
        for (int row = 0; row < rows; ++row) {
            std::memcpy(to.data + (y + row) * to.stride, part.constScanLine(row), static_cast<size_t>(to.width) * 4);
        }
    }
    target.info(decoded.bits, decoded.density.x, decoded.density.y);
    return LResult::Done;
}

bool encodeImage(const PixelView& pixels, FileKind kind, int quality, double dotsPerMetre, std::string& out) {
    if (kind == FileKind::Jpeg2000) return encodeJpeg2000(pixels, quality, dotsPerMetre, out);

    PixelView view = pixels;
    const bool opaque = kind == FileKind::Bmp || kind == FileKind::Jpeg;
    if (opaque && view.layout == PixelView::Bgra) view.layout = PixelView::Bgrx;  // the colours as they are
    QImage image = toQt(view);
    if (image.isNull()) return false;
    const int dots = static_cast<int>(std::clamp(dotsPerMetre, 0.0, 1e9) + 0.5);
    image.setDotsPerMeterX(dots);
    image.setDotsPerMeterY(dots);

    constexpr const char* formats[] = {"bmp", "jpeg", nullptr, "png", "tiff"};
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    QImageWriter writer(&buffer, formats[static_cast<int>(kind)]);
    if (kind == FileKind::Jpeg) writer.setQuality(quality < 0 ? kUsualJpegQuality : std::min(quality, 100));
    if (kind == FileKind::Png) writer.setCompression(kPngCompression);
    if (kind == FileKind::Tiff) writer.setCompression(1);  // LZW
    if (!writer.write(image)) return false;
    out.assign(buffer.data().constData(), static_cast<size_t>(buffer.data().size()));
    return true;
}

}  // namespace platform
