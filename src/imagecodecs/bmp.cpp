// Windows bitmaps: with a palette, run lengths, masks, or 16 to 32 bits in a pixel.
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "corelib/files/bytes.h"
#include "imagecodecs/formats.h"
#include "imaging/convert/rows.h"
#include "imaging/core/alpha.h"
#include "imaging/core/pixels.h"
#include "imaging/ops/argb.h"

namespace {

constexpr uint32_t kMagic = 0x4D42;  // "BM"
// ReadBmpInfoHeader tells the kinds of header apart by their size in bytes. Three masks of 4 bytes
// turn 40 into 52, and the alpha mask makes it 56.
constexpr uint32_t kCoreHeaderBytes = 12, kHeaderBytes = 40, kMaskedHeaderBytes = 52, kAlphaHeaderBytes = 56;
constexpr uint32_t kFullHeaderBytes = 124, kSrgb = 0x73524742;
// The order is the same as in BmpHeader::masks, so the two arrays can be compared as a whole, and
// EncodeBmp can write this one straight into its header.
constexpr std::array<uint32_t, 4> kUsualMasks = {0x00FF0000, 0x0000FF00, 0x000000FF, 0xFF000000};  // of BGRA32
constexpr uint64_t kMostInRun = 1 << 12;  // pixels for a byte: empty lines take two bytes
// The values are those of the packing field in the file, which is compared with them directly, so
// their order must not change.
enum BmpPacking : uint32_t { kPlain, kRuns8, kRuns4, kMasks };

struct BmpHeader {
    uint32_t bytes, bits, packing = kPlain, colors = 0, dotsX = 0, dotsY = 0;  // dots per metre
    int32_t width, height;                                                     // negative if the top row comes first
    std::array<uint32_t, 4> masks = {};                                        // red, green, blue, alpha
};

// Starts behind the 14 bytes of the file header. Besides reading, it evens out the variants, so
// that later code finds masks for 16 bits and a number of colours even if the file gives none.
// Several fields of the header stay unset if this returns false early.
bool ReadBmpInfoHeader(LByteReader& in, BmpHeader& header) {
    header.bytes = in.Little(4);
    const bool core = header.bytes == kCoreHeaderBytes;
    if (!core && header.bytes < kHeaderBytes) return false;
    header.width = static_cast<int32_t>(in.Little(core ? 2 : 4));
    header.height = static_cast<int32_t>(in.Little(core ? 2 : 4));
    in.Skip(2);
    header.bits = in.Little(2);
    if (!core) {
        header.packing = in.Little(4);
        in.Skip(4);
        header.dotsX = in.Little(4);
        header.dotsY = in.Little(4);
        header.colors = in.Little(4);
        in.Skip(4);
        // Later headers include the masks; they follow the first kind of header.
        const bool behind = header.bytes == kHeaderBytes && header.packing == kMasks;
        uint32_t read = kHeaderBytes;
        // Masks are read in two cases: they are part of a header of at least 52 bytes, or they
        // stand behind one of 40 bytes whose packing asks for them.
        if (behind || header.bytes >= kMaskedHeaderBytes) {
            for (size_t i = 0; i < 3; ++i) header.masks[i] = in.Little(4);
            read = kMaskedHeaderBytes;
        }
        if (header.bytes >= kAlphaHeaderBytes) {
            header.masks[3] = in.Little(4);
            read = kAlphaHeaderBytes;
        }
        // Goes to the end of longer headers: with 124 bytes, 56 are read and 68 skipped. Masks
        // behind a header of 40 bytes set `read` to 52, and the unsigned difference would wrap
        // around, hence the condition.
        if (!behind) in.Skip(header.bytes - read);
    }
    // These masks describe plain BGRA, so UnpackRow can convert the whole row instead of taking
    // each pixel apart. This must come before the next line, which replaces the masks of plain
    // images.
    if (header.packing == kMasks && header.bits == 32 && header.masks == kUsualMasks) header.packing = kPlain;
    // Five bits for each colour. The fourth mask becomes 0, which UnpackBmpColors takes as opaque.
    if (header.packing == kPlain) header.masks = {0x7C00, 0x03E0, 0x001F};  // of 16 bits
    // A count of 0 stands for the full palette, such as 16 colours for 4 bits.
    if (header.colors == 0 && header.bits <= 8) header.colors = 1u << header.bits;
    return !in.HasFailed();
}

// Must pass before the palette is allocated and the height is negated: it limits the palette to
// 256 colours, and excludes INT32_MIN, which has no positive counterpart for std::abs.
bool IsKnownKind(const BmpHeader& header) {
    if (header.width <= 0 || header.height == 0 || header.height == INT32_MIN || header.colors > 256) return false;
    constexpr uint32_t sizes[] = {1, 2, 4, 8, 16, 24, 32};
    if (header.packing == kPlain) return std::find(std::begin(sizes), std::end(sizes), header.bits) != std::end(sizes);
    if (header.packing == kRuns8 || header.packing == kRuns4)
        return header.bits == (header.packing == kRuns8 ? 8 : 4) && header.height > 0;
    // Bits in `taken` may not occur in a further mask. With 16 bits in a pixel, the upper half is
    // taken from the start, so a mask such as 0x00010000 is refused. The masks 0xF800, 0x07E0 and
    // 0x001F pass, and so does an alpha mask of 0.
    uint32_t taken = header.bits == 16 ? 0xFFFF0000 : 0;
    for (const uint32_t mask : header.masks) {
        if (mask & taken) return false;
        taken |= mask;
    }
    return header.packing == kMasks && (header.bits == 16 || header.bits == 32);
}

// Entries are blue, green, red, and in all but the oldest headers a fourth byte, which is
// overwritten with full alpha. The bytes 10 20 30 (hexadecimal) become 0xFF302010. Read errors are
// left to the caller, who asks HasFailed afterwards.
std::vector<uint32_t> ReadBmpPalette(LByteReader& in, const BmpHeader& header) {
    std::vector<uint32_t> palette(header.colors);
    const int bytes = header.bytes == kCoreHeaderBytes ? 3 : 4;
    for (uint32_t& color : palette) color = in.Little(bytes) | 0xFF000000;
    return palette;
}

// Unpacks runs and single indices, line by line. Lines may end early, and a mark can skip pixels and lines: all these
// pixels have index 0. What is too long for its line is left out.
class BmpRuns {
public:
    BmpRuns(LByteReader& in, bool halfBytes) : in_(in), halfBytes_(halfBytes) {}

    // Must be called once for each line in file order, since skipped lines and a start column
    // carry over from one call to the next. The line is cleared first because the caller reuses
    // the same vector.
    void ReadLine(std::vector<uint8_t>& line) {
        std::ranges::fill(line, 0);
        if (emptyLines_ > 0) {
            --emptyLines_;
            return;
        }
        // Taking the start column also resets it, so that it holds for one line only.
        for (size_t at = std::exchange(start_, 0);;) {
            const size_t count = in_.Byte();
            const uint8_t value = in_.Byte();
            if (in_.HasFailed() || (count == 0 && value == kEndOfImage)) {
                // From here on, each call gives a line of zeros. A file that is cut off therefore
                // yields the pixels read so far instead of an error.
                emptyLines_ = SIZE_MAX;
                return;
            }
            if (count > 0) {
                // With step 0, each pixel looks at the same byte. In half bytes, a count of 5 and
                // the value 0x12 give the indices 1, 2, 1, 2, 1.
                ReadRun(count, &value, 0, line, at);
            } else if (value > kSkip) {
                // Single indices are padded to an even number of bytes. Five half bytes take 3
                // bytes and one of padding; the padding must be consumed too, or the next mark
                // would be read from the wrong place.
                const size_t size = halfBytes_ ? (value + 1u) / 2 : value;
                if (const uint8_t* const bytes = in_.Bytes(size + size % 2)) ReadRun(value, bytes, 1, line, at);
            } else if (value == kEndOfLine) {
                return;
            } else {
                // A skip has a distance to the right and one in lines. If the latter is 0, reading
                // goes on in the same line.
                at += in_.Byte();
                const size_t lines = in_.Byte();
                if (lines == 0) continue;
                start_ = at;
                // Returning already ends the current line, hence one less. After a skip of 3
                // lines, two empty ones follow, and the third starts at column `at`.
                emptyLines_ = lines - 1;
                return;
            }
        }
    }

private:
    enum Mark : uint8_t { kEndOfLine, kEndOfImage, kSkip };  // after a count of 0

    // `step` is 0 if all pixels come from the first byte.
    void ReadRun(size_t count, const uint8_t* bytes, size_t step, std::vector<uint8_t>& line, size_t& at) const {
        for (size_t i = 0; i < count; ++i, ++at) {
            const uint8_t byte = bytes[(halfBytes_ ? i / 2 : i) * step];
            // The column advances even beyond the end of the line, where nothing is stored. Half
            // bytes alternate by their place in the run, not by column, so a run that starts in an
            // odd column still begins with the upper half.
            if (at < line.size()) line[at] = !halfBytes_ ? byte : i % 2 == 0 ? byte >> 4 : byte & 15;
        }
    }

    LByteReader& in_;
    const bool halfBytes_;
    size_t start_ = 0;       // of the next line that isn't empty
    size_t emptyLines_ = 0;  // to come
};

void UnpackBmpIndices(const uint8_t* bytes, uint32_t bits, std::vector<uint8_t>& line) {
    for (size_t i = 0; i < line.size(); ++i) {
        const size_t bit = i * bits;
        // The first pixel is in the highest bits. With 1 bit, pixel 10 is in byte 1, shifted right
        // by 8 - 1 - 2 = 5. An index can't straddle two bytes, as `bits` is 1, 2, 4 or 8 here.
        line[i] = static_cast<uint8_t>(bytes[bit / 8] >> (8 - bits - bit % 8) & ((1 << bits) - 1));
    }
}

void UnpackBmpColors(const BmpHeader& header, const uint8_t* bytes, uint32_t* row) {
    if (header.packing == kPlain && header.bits >= 24)
        return UnpackRow(header.bits == 24 ? PixelBGR24 : PixelBGRA32, bytes, row, header.width);
    // What remains are 16 bits, plain or with masks, and 32 bits with unusual masks.
    const auto& [red, green, blue, alpha] = header.masks;
    for (int x = 0; x < header.width; ++x, bytes += header.bits / 8) {
        const uint32_t low = bytes[0] | bytes[1] << 8;
        // Bytes 2 and 3 are touched only for 32 bits; with 16 they belong to the next pixel, or
        // lie behind the row.
        const uint32_t value = header.bits == 16 ? low : low | static_cast<uint32_t>(bytes[2] | bytes[3] << 8) << 16;
        row[x] = MakeArgb(alpha ? ExtractMaskedChannel(alpha, value) : 255, ExtractMaskedChannel(red, value),
                          ExtractMaskedChannel(green, value), ExtractMaskedChannel(blue, value));
    }
}

// Mixes a straight colour with the background by its alpha. A channel of 200 with alpha 128 over
// 100 gives (200 * 128 + 100 * 127) / 255, about 150. The two weights add up to 255, so no channel
// can overflow.
uint32_t Flatten(uint32_t color, LGuiColor background) {
    const uint32_t alpha = color >> 24;
    const auto channel = [&](int shift, uint32_t under) {
        return DivideBy255((color >> shift & 255) * alpha + under * (255 - alpha));
    };
    return MakeArgb(255, channel(16, background.red), channel(8, background.green), channel(0, background.blue));
}

}  // namespace

// Goes from the headers to the palette, then to the pixels, and lets ReadRows fetch one row at a
// time through `read`. Each step relies on the reader standing where the previous one left it.
LResult DecodeBmpImage(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    LByteReader in(file);
    if (in.Little(2) != kMagic) return LResult::Failed;
    in.Skip(8);
    const size_t pixelsAt = in.Little(4);
    BmpHeader header;
    if (!ReadBmpInfoHeader(in, header) || !IsKnownKind(header)) return LResult::Failed;
    task.SetStatusLine("Декодирование образа DIB", 1);
    // The oldest headers don't tell the number of colours. The pixels follow the last one.
    const size_t paletteAt = file.size() - in.Left();
    // The gap before the pixels limits the palette. If 48 bytes lie between header and pixels,
    // there are 16 colours of 3 bytes, even if 8 bits would allow 256.
    if (header.bytes == kCoreHeaderBytes && pixelsAt > paletteAt)
        header.colors = static_cast<uint32_t>(std::min<size_t>(header.colors, (pixelsAt - paletteAt) / 3));
    const std::vector<uint32_t> palette = ReadBmpPalette(in, header);
    const size_t at = file.size() - in.Left();
    // An offset of 0 means that the pixels directly follow the palette. An offset inside the
    // headers or the palette is refused, which also keeps the next subtraction from wrapping
    // around.
    if (in.HasFailed() || (pixelsAt != 0 && pixelsAt < at)) return LResult::Failed;
    if (pixelsAt != 0) in.Skip(pixelsAt - at);

    const bool upwards = header.height > 0, packed = header.packing == kRuns8 || header.packing == kRuns4;
    const auto width = static_cast<uint64_t>(header.width), height = static_cast<uint64_t>(std::abs(header.height));
    // Plain rows hold at most 8 pixels in a byte. The limit of 16 leaves room for files that are
    // cut off, whose missing rows `read` fills with black.
    if (!CreateDecodedImage(image, width, height, in.Left(), packed ? kMostInRun : 16)) return LResult::Failed;
    image.SetResolution(header.dotsX, header.dotsY);
    image.SetPixelAspect({static_cast<int>(header.dotsY), static_cast<int>(header.dotsX)});

    // Rows are padded to a multiple of 4 bytes: 5 pixels of 24 bits need 15 bytes and take 16.
    const uint64_t rowBytes = (width * header.bits + 31) / 32 * 4;
    std::vector<uint8_t> line(width);
    BmpRuns runs(in, header.packing == kRuns4);
    const auto read = [&](uint32_t* row) {
        if (packed) {
            runs.ReadLine(line);
        } else {
            const uint8_t* bytes = in.Bytes(rowBytes);
            // Returning true keeps the rows that were read, since ReadRows would give up the image
            // on false.
            if (!bytes) {  // cut off: the rest of the image is black
                std::fill_n(row, width, 0xFF000000);
                return true;
            }
            if (header.bits > 8) {
                UnpackBmpColors(header, bytes, row);
                return true;
            }
            UnpackBmpIndices(bytes, header.bits, line);
        }
        return IndicesToRow(line.data(), row, header.width, palette);
    };
    const LResult result = ReadRows(task, image, read, upwards);
    if (result == LResult::Done && header.bits == 32)
        MakeOpaqueUnlessAlpha(image);  // many programs don't use the fourth byte
    return result;
}

LResult EncodeBmp(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings& settings,
                  std::string& file) {
    // With alpha, the file gets the long header with masks and 32 bits. Without it, pixels are
    // flattened onto the chosen background and stored in 24 bits behind the short header.
    const bool alpha = settings.bmpHasAlpha;
    const auto width = static_cast<uint32_t>(image.GetWidth()), height = static_cast<uint32_t>(image.GetHeight());
    const uint32_t bits = alpha ? 32 : 24, headerBytes = alpha ? kFullHeaderBytes : kHeaderBytes;
    const uint32_t rowBytes = (width * bits + 31) / 32 * 4, pixelsAt = 14 + headerBytes;
    const LImageFormat& format = image.GetFormat();
    // The inverse of what DecodeBmpImage does with the aspect: 2000 dots per metre vertically and
    // an aspect of 0.5 give 4000 horizontally.
    const auto dotsX = static_cast<uint32_t>(std::lround(format.GetResolutionY() / format.GetPixelAspect().ToDouble()));

    const auto number = [&](uint32_t value, int bytes = 4) { AppendLittle(file, value, bytes); };
    number(kMagic, 2);
    number(pixelsAt + rowBytes * height);
    number(0);
    number(pixelsAt);
    number(headerBytes);
    number(width);
    // A positive height announces the bottom row first, which must agree with the direction given
    // to WriteRows below.
    number(height);
    number(1, 2);
    number(bits, 2);
    number(alpha ? kMasks : kPlain);
    number(rowBytes * height);
    number(dotsX);
    number(format.GetResolutionY());
    number(0);
    number(0);
    if (alpha) {
        for (const uint32_t mask : kUsualMasks) number(mask);
        number(kSrgb);
        // Fills the header up to its announced size: 40 bytes, 16 of masks, 4 for the colour space
        // and these 64 make 124.
        file.append(64, '\0');  // for other colour spaces
    }

    task.SetStatusLine("Кодирование образа DIB", 1);
    // Includes the padding at the end of a row, so appending the whole vector keeps rows at
    // multiples of 4 bytes.
    std::vector<uint8_t> line(rowBytes);
    std::vector<uint32_t> flat(width);
    const auto write = [&](const uint32_t* row) {
        if (!alpha) {
            std::transform(row, row + width, flat.begin(),
                           [&](uint32_t color) { return Flatten(color, settings.bmpBackground); });
            row = flat.data();
        }
        PackRow(alpha ? PixelBGRA32 : PixelBGR24, row, line.data(), image.GetWidth());
        file.append(line.begin(), line.end());
    };
    return WriteRows(task, image, write, true);
}
