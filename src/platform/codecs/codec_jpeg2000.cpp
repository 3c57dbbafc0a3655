/*
 * Reads and writes JPEG 2000 images with OpenJPEG, which reaches the bytes in memory through
 * callbacks that keep a position in them. Decoding checks the header's size before it decodes,
 * then brings each channel to one byte for each pixel, row by row, and joins the channels to
 * ARGB32. Encoding splits the pixels into channels, compresses them to a JP2 file and adds the
 * density to the finished bytes. Without the library, both fail.
 */
#include "platform/codecs/codecs.h"

#ifdef HAVE_LIBOPENJP2

#include <algorithm>
#include <bit>
#include <climits>
#include <cmath>
#include <cstring>
#include <memory>
#include <thread>
#include <vector>

#include <openjpeg.h>

#include "platform/raster/image_impl.h"

namespace platform {

namespace {

constexpr uint64_t kMostPixels = uint64_t(1) << 29;  // a damaged header may claim any size
// The signal-to-noise ratio in decibels for quality 0, and what each step adds.
constexpr float kWorstQuality = 25, kQualityStep = 0.25F;

using Stream = std::unique_ptr<opj_stream_t, decltype(&opj_stream_destroy)>;
using Codec = std::unique_ptr<opj_codec_t, decltype(&opj_destroy_codec)>;
using ImagePointer = std::unique_ptr<opj_image_t, decltype(&opj_image_destroy)>;

// The callbacks keep `at` between 0 and the file's size, so the size minus `at` can't wrap around.
struct Reading {
    FileBytes file;
    size_t at = 0;
};

// The stream keeps a pointer to `reading`, which has to outlive it.
Stream reader(Reading& reading) {
    Stream stream(opj_stream_default_create(OPJ_TRUE), opj_stream_destroy);
    opj_stream_set_user_data(stream.get(), &reading, nullptr);
    opj_stream_set_user_data_length(stream.get(), reading.file.size());
    opj_stream_set_read_function(stream.get(), [](void* to, OPJ_SIZE_T count, void* data) -> OPJ_SIZE_T {
        auto& from = *static_cast<Reading*>(data);
        count = std::min(count, from.file.size() - from.at);
        // The library takes -1, not 0, as the end of the data.
        if (!count) return static_cast<OPJ_SIZE_T>(-1);
        std::memcpy(to, from.file.data() + from.at, count);
        from.at += count;
        return count;
    });
    opj_stream_set_skip_function(stream.get(), [](OPJ_OFF_T count, void* data) -> OPJ_OFF_T {
        auto& from = *static_cast<Reading*>(data);
        const auto left = static_cast<OPJ_OFF_T>(from.file.size() - from.at);
        // A negative count goes back. The result is the distance really moved, which is shorter at
        // either end of the file.
        count = std::clamp(count, -static_cast<OPJ_OFF_T>(from.at), left);
        from.at += static_cast<size_t>(count);
        return count;
    });
    opj_stream_set_seek_function(stream.get(), [](OPJ_OFF_T to, void* data) -> OPJ_BOOL {
        auto& from = *static_cast<Reading*>(data);
        // A position right at the end is valid; the next read then reports the end.
        if (to < 0 || static_cast<uint64_t>(to) > from.file.size()) return OPJ_FALSE;
        from.at = static_cast<size_t>(to);
        return OPJ_TRUE;
    });
    return stream;
}

// The library goes back to fill in lengths that it learns late, so `at` can be before the end of
// `bytes`.
struct Writing {
    std::string bytes;
    size_t at = 0;
};

Stream writer(Writing& writing) {
    Stream stream(opj_stream_default_create(OPJ_FALSE), opj_stream_destroy);
    opj_stream_set_user_data(stream.get(), &writing, nullptr);
    opj_stream_set_write_function(stream.get(), [](void* from, OPJ_SIZE_T count, void* data) -> OPJ_SIZE_T {
        auto& to = *static_cast<Writing*>(data);
        // Grows only for what goes beyond the end: with 10 bytes, writing 4 at position 8 gives 12
        // and replaces the last two.
        if (to.bytes.size() < to.at + count) to.bytes.resize(to.at + count);
        std::memcpy(to.bytes.data() + to.at, from, count);
        to.at += count;
        return count;
    });
    opj_stream_set_skip_function(stream.get(), [](OPJ_OFF_T count, void* data) -> OPJ_OFF_T {
        // This can move beyond the end. The next write then fills the gap with zeros as it
        // resizes.
        static_cast<Writing*>(data)->at += static_cast<size_t>(count);
        return count;
    });
    opj_stream_set_seek_function(stream.get(), [](OPJ_OFF_T to, void* data) -> OPJ_BOOL {
        static_cast<Writing*>(data)->at = static_cast<size_t>(to);
        return OPJ_TRUE;
    });
    return stream;
}

// Rounds to the nearest byte, as the cast drops the fraction: 99.6 becomes 100.1 and then 100.
uint8_t clamped(double value) { return static_cast<uint8_t>(std::clamp(value + 0.5, 0.0, 255.0)); }

// Reads a row of one channel as bytes, one for each pixel of the image. Channels can have fewer pixels, and any depth.
void readRow(const opj_image_t& image, const opj_image_comp_t& part, int y, std::vector<uint8_t>& to) {
    const int64_t across = std::max<int64_t>(1, part.dx), down = std::max<int64_t>(1, part.dy);
    const int64_t left = image.x0, top = image.y0, width = part.w;
    // Maps the image's row to one of the channel, which has its own origin and spacing. With
    // `down` 2 and both origins 0, row 5 uses row 2. Rows outside the channel repeat its edge. The
    // channel mustn't be empty, or the limits would be in the wrong order; decodeJpeg2000 checks
    // this.
    const int64_t row = std::clamp<int64_t>((y + top) / down - part.y0, 0, part.h - 1);
    const OPJ_INT32* from = part.data + row * width;
    // Unsigned 8-bit channels with a value for each pixel need no scaling. They are still clamped,
    // because the library stores them as 32-bit integers.
    if (across == 1 && part.prec == 8 && !part.sgnd && left == part.x0 && width >= std::ssize(to)) {
        for (uint8_t& value : to) value = static_cast<uint8_t>(std::clamp(*from++, 0, 255));
        return;
    }
    // Signed samples are shifted to start at 0. With 8 bits, -128 becomes 0 and 127 becomes 255;
    // with 12 unsigned bits, 4095 becomes 255.
    const double lowest = part.sgnd ? -std::ldexp(1, static_cast<int>(part.prec) - 1) : 0;
    const double scale = 255 / (std::ldexp(1, static_cast<int>(part.prec)) - 1);
    for (int64_t x = 0; x < std::ssize(to); ++x) {
        const int64_t column = std::clamp<int64_t>((x + left) / across - part.x0, 0, width - 1);
        to[static_cast<size_t>(x)] = clamped((from[column] - lowest) * scale);
    }
}

// Adds the density to the file, at the end of the header box, since the library doesn't write it.
void insertDensity(std::string& file, double dotsPerMetre) {
    const auto number = [&](size_t at) {
        uint32_t value = 0;
        // Numbers in the file have their highest byte first. Without the cast, a char above 127
        // could be negative and set the higher bits.
        for (size_t i = 0; i < 4; ++i) value = value << 8 | static_cast<uint8_t>(file[at + i]);
        return value;
    };
    const auto text = [](uint32_t value, int bytes) {
        std::string result;
        while (bytes--) result += static_cast<char>(value >> 8 * bytes);
        return result;
    };
    size_t header = 0;
    // Each box starts with its length and its type, of 4 bytes each. A step of at least 8 bytes
    // keeps the loop moving if a length is 0 or 1.
    while (header + 8 <= file.size() && file.compare(header + 4, 4, "jp2h") != 0)
        header += std::max(8u, number(header));
    if (header + 8 > file.size()) return;
    const uint32_t length = number(header);
    // A density is a fraction of two 16-bit numbers, here with 1 below: 2834.6 is stored as
    // 2835/1. Larger values stop at 65535.
    const std::string dots = text(static_cast<uint32_t>(std::min(dotsPerMetre + 0.5, 65535.0)), 2) + text(1, 2);
    // The inner box has 8 bytes of length and type, two densities of 4 bytes and two zero
    // exponents of a byte each, so 18. The outer box adds its own 8 bytes, which gives 26.
    const std::string box = text(26, 4) + "res " + text(18, 4) + "resc" + dots + dots + text(0, 2);
    file.insert(header + length, box);
    // The header box has to include the new one: a length of 45 becomes 71.
    file.replace(header, 4, text(length + static_cast<uint32_t>(box.size()), 4));
}

}  // namespace

LResult decodeJpeg2000(FileBytes file, Decoded& to) {
    Reading reading{file};
    const Stream stream = reader(reading);
    // A JP2 file starts with the 4-byte length of a small box, so its first byte is 0. A bare
    // codestream starts with 0xFF.
    const bool boxed = file.size() > 4 && file[0] == 0;
    const Codec codec(opj_create_decompress(boxed ? OPJ_CODEC_JP2 : OPJ_CODEC_J2K), opj_destroy_codec);
    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    opj_image_t* made = nullptr;
    bool started = opj_setup_decoder(codec.get(), &parameters);
    // The library works without threads if the system can't start any.
    opj_codec_set_threads(codec.get(), static_cast<int>(std::thread::hardware_concurrency()));
    started = started && opj_read_header(stream.get(), codec.get(), &made);
    // Takes ownership before the checks, so an image is also freed if the header turns out to be
    // bad.
    const ImagePointer image(made, opj_image_destroy);
    if (!started || !image || image->x1 <= image->x0 || image->y1 <= image->y0) return LResult::Failed;
    const uint64_t width = image->x1 - image->x0, height = image->y1 - image->y0;
    if (width * height > kMostPixels || width > INT_MAX || height > INT_MAX) return LResult::Failed;
    // Comes before opj_decode, which allocates the samples. The library holds each one as 32 bits,
    // so three channels count as 8 + 12 = 20 bytes for each pixel.
    if (!hasMemoryForImage(width * height, 8 + image->numcomps * sizeof(OPJ_INT32))) return LResult::NoMemory;
    if (!opj_decode(codec.get(), stream.get(), image.get()) || !opj_end_decompress(codec.get(), stream.get())) {
        return LResult::Failed;
    }

    const size_t count = std::min<size_t>(image->numcomps, 4);
    for (size_t i = 0; i < count; ++i) {
        const opj_image_comp_t& part = image->comps[i];
        // readRow relies on these checks: it needs samples, at least one row and column, and a
        // depth that it can scale.
        if (!part.data || !part.w || !part.h || part.prec < 1 || part.prec > 31) return LResult::Failed;
        to.bits += static_cast<int>(part.prec);
    }
    if (count == 0) return LResult::Failed;
    // One channel is grey, two are grey and alpha, three are colours, and four are colours and
    // alpha. Further channels are ignored.
    const bool grey = count < 3, alpha = count % 2 == 0;
    // Only colour differences are stored at half the resolution.
    const bool halved = !grey && image->comps[1].dx > image->comps[0].dx;
    const bool differences = !grey && (image->color_space == OPJ_CLRSPC_SYCC || halved);

    to.density = densityOf(file);
    to.image = QImage(static_cast<int>(width), static_cast<int>(height), QImage::Format_ARGB32);
    if (to.image.isNull()) return LResult::NoMemory;
    std::vector<std::vector<uint8_t>> channels(count, std::vector<uint8_t>(width));
    // A grey image uses its first channel for all three colours, so the loop below needs no case
    // for it.
    const auto &first = channels[0], &green = channels[grey ? 0 : 1], &blue = channels[grey ? 0 : 2];
    for (int y = 0; y < to.image.height(); ++y) {
        for (size_t i = 0; i < count; ++i) readRow(*image, image->comps[i], y, channels[i]);
        uint8_t* pixel = to.image.scanLine(y);
        for (size_t x = 0; x < width; ++x, pixel += 4) {
            if (differences) {
                // 128 stands for no difference. With a brightness of 100, `cb` 0 and `cr` 100, red
                // is 100 + 140.2, so 240.
                const double cb = green[x] - 128, cr = blue[x] - 128;
                pixel[0] = clamped(first[x] + 1.772 * cb);
                pixel[1] = clamped(first[x] - 0.344136 * cb - 0.714136 * cr);
                pixel[2] = clamped(first[x] + 1.402 * cr);
            } else {
                pixel[0] = blue[x];
                pixel[1] = green[x];
                pixel[2] = first[x];
            }
            pixel[3] = alpha ? channels.back()[x] : 255;
        }
    }
    return LResult::Done;
}

bool encodeJpeg2000(const PixelView& pixels, int quality, double dotsPerMetre, std::string& out) {
    const bool alpha = pixels.layout == PixelView::Bgra || pixels.layout == PixelView::BgraPremultiplied;
    const QImage from = toQt(pixels).convertToFormat(alpha ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    if (from.isNull()) return false;
    const auto width = static_cast<OPJ_UINT32>(from.width()), height = static_cast<OPJ_UINT32>(from.height());
    opj_image_cmptparm_t parts[4] = {};
    for (opj_image_cmptparm_t& part : parts) {
        part.dx = part.dy = 1;
        part.w = width;
        part.h = height;
        part.prec = 8;
    }
    const ImagePointer image(opj_image_create(alpha ? 4 : 3, parts, OPJ_CLRSPC_SRGB), opj_image_destroy);
    if (!image) return false;
    // opj_image_create sets up the channels but not the area of the image, which starts at 0, 0.
    image->x1 = width;
    image->y1 = height;
    if (alpha) image->comps[3].alpha = 1;
    constexpr int bytes[] = {2, 1, 0, 3};  // the place of red, green, blue and alpha in a pixel
    for (OPJ_UINT32 part = 0; part < image->numcomps; ++part) {
        // The channel's rows follow each other without gaps, so `to` just runs on, while each row
        // of the QImage has to be looked up.
        OPJ_INT32* to = image->comps[part].data;
        for (int y = 0; y < from.height(); ++y) {
            const uint8_t* pixel = from.constScanLine(y) + bytes[part];
            for (int x = 0; x < from.width(); ++x, pixel += 4) *to++ = *pixel;
        }
    }

    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    parameters.tcp_numlayers = 1;
    parameters.tcp_mct = 1;
    // Quality 80 asks for 25 + 80 * 0.25 = 45 decibels. 100 and more, or a negative value, store
    // the image without loss.
    if (quality >= 0 && quality < 100) {
        parameters.irreversible = 1;
        parameters.cp_fixed_quality = 1;
        parameters.tcp_distoratio[0] = kWorstQuality + static_cast<float>(quality) * kQualityStep;
    } else {
        parameters.cp_disto_alloc = 1;
    }
    // Each further resolution halves the sides, and the library refuses more than the image has
    // room for. A shorter side of 5 allows 3.
    const int halvings = std::bit_width(std::min(width, height));
    parameters.numresolution = std::min(parameters.numresolution, halvings);

    const Codec codec(opj_create_compress(OPJ_CODEC_JP2), opj_destroy_codec);
    Writing writing;
    // Declared after `writing`, so the stream is gone before the bytes that it points to.
    const Stream stream = writer(writing);
    if (!opj_setup_encoder(codec.get(), &parameters, image.get()) ||
        !opj_start_compress(codec.get(), image.get(), stream.get()) || !opj_encode(codec.get(), stream.get()) ||
        !opj_end_compress(codec.get(), stream.get())) {
        return false;
    }
    if (dotsPerMetre > 0) insertDensity(writing.bytes, dotsPerMetre);
    out = std::move(writing.bytes);
    return true;
}

}  // namespace platform

#else

namespace platform {

LResult decodeJpeg2000(FileBytes, Decoded&) { return LResult::Failed; }
bool encodeJpeg2000(const PixelView&, int, double, std::string&) { return false; }

}  // namespace platform

#endif
