// Targa images: with a palette, colours or greys, packed or not, starting at any corner.
#include <algorithm>
#include <unordered_set>
#include <vector>

#include "corelib/files/bytes.h"
#include "imagecodecs/formats.h"
#include "imagecodecs/packets.h"
#include "imaging/convert/rows.h"
#include "imaging/core/pixels.h"

namespace {

enum TgaType { kMapped = 1, kColored = 2, kGrey = 3, kPacked = 8 };  // kPacked is added to the other types
enum TgaDescriptor { kAlphaBits = 0x0F, kFromRight = 0x10, kFromTop = 0x20 };
constexpr int kLongestPacket = 128, kRepeated = 0x80;
constexpr size_t kMostColors = 256;

struct TgaHeader {
    int mapType, type, mapFirst, mapLength, mapBits, width, height, bits, descriptor;
    bool packed;
};

bool IsColorSize(int bits) { return bits == 15 || bits == 16 || bits == 24 || bits == 32; }

bool ReadTgaHeader(LByteReader& in, TgaHeader& header) {
    const auto number = [&](int bytes) { return static_cast<int>(in.Little(bytes)); };
    const int idBytes = number(1);
    header.mapType = number(1);
    const int type = number(1);
    // The low three bits are the kind of image and the next one tells whether it is packed: 10 is
    // 8 + 2, packed colours.
    header.type = type & 7;
    header.packed = type & kPacked;
    header.mapFirst = number(2);
    header.mapLength = number(2);
    header.mapBits = number(1);
    in.Skip(4);
    header.width = number(2);
    header.height = number(2);
    header.bits = number(1);
    header.descriptor = number(1);
    // The text of idBytes lies between the header and the map, so it is skipped only after all
    // fields are read.
    in.Skip(static_cast<uint64_t>(idBytes));
    // Types above 15 are refused here because the mask above drops their higher bits: 18 would
    // pass as 2.
    if (in.HasFailed() || type > 15 || header.width == 0 || header.height == 0) return false;
    if (header.mapType > 1 || (header.mapType == 0 && header.mapLength > 0)) return false;

    const int alphaBits = header.descriptor & kAlphaBits;
    switch (header.type) {
        // The first index must lie below the length, which keeps the subtraction in ReadTgaPalette
        // above 0. It also rejects mapped images without a map, whose length is 0.
        case kMapped: return header.bits == 8 && header.mapFirst < header.mapLength && IsColorSize(header.mapBits);
        case kColored: return IsColorSize(header.bits) && (header.bits < 32 || alphaBits == 0 || alphaBits == 8);
        case kGrey: return header.bits == 8 || header.bits == 16;
        default: return false;
    }
}

// 15 and 16 bits hold five bits a channel, with blue lowest. The top bit is ignored and the
// colours become opaque.
void UnpackTgaColors(int bits, const uint8_t* from, uint32_t* colors, int count) {
    if (bits >= 24) return UnpackRow(bits == 24 ? PixelBGR24 : PixelBGRA32, from, colors, count);
    // Repeats the upper bits at the bottom so that the full range is reached: 31 becomes 248 + 7 =
    // 255, 16 becomes 128 + 4 = 132, and 0 stays 0.
    const auto widen = [](int value) { return static_cast<uint32_t>(value << 3 | value >> 2); };
    for (int i = 0; i < count; ++i, from += 2) {
        const int word = from[0] | from[1] << 8;
        colors[i] = MakeArgb(255, widen(word >> 10 & 31), widen(word >> 5 & 31), widen(word & 31));
    }
}

// The length of the map includes entries before the first index, which have no colour.
bool ReadTgaPalette(LByteReader& in, const TgaHeader& header, std::vector<uint32_t>& palette) {
    const auto entryBytes = static_cast<size_t>(header.mapBits + 7) / 8;
    // A map may also come with other kinds of images. It is read all the same, to get to the
    // pixels behind it.
    const uint8_t* map = in.Bytes(static_cast<size_t>(header.mapLength) * entryBytes);
    if (!map || header.type != kMapped) return map;
    const auto first = static_cast<size_t>(header.mapFirst), length = static_cast<size_t>(header.mapLength);
    // Index 0 of the pixels thus means the entry at mapFirst. More than 256 entries are of no use,
    // since an index has one byte.
    palette.resize(std::min(length - first, kMostColors));
    UnpackTgaColors(header.mapBits, map + first * entryBytes, palette.data(), static_cast<int>(palette.size()));
    return true;
}

// The low seven bits hold the number of pixels less one, the top bit marks a repeated pixel. 0x83
// is one pixel shown four times, 0x03 is four pixels in a row.
LPacket ReadTgaPacket(LByteReader& in, size_t pixelBytes) {
    const int mark = in.Byte();
    const size_t bytes = static_cast<size_t>(mark % kRepeated + 1) * pixelBytes;
    return {bytes, mark & kRepeated ? in.Bytes(pixelBytes) : nullptr};
}

bool UnpackTgaRow(const TgaHeader& header, const std::vector<uint32_t>& palette, const uint8_t* line, uint32_t* row) {
    if (header.type == kMapped) return IndicesToRow(line, row, header.width, palette);
    if (header.type == kColored) {
        UnpackTgaColors(header.bits, line, row, header.width);
        // If the descriptor declares no alpha bits, the fourth byte of a pixel means nothing and
        // must not make the image transparent.
        const bool opaque = (header.descriptor & kAlphaBits) == 0;
        for (int x = 0; opaque && x < header.width; ++x) row[x] |= 0xFF000000;
        return true;
    }
    const int bytes = header.bits / 8;  // a second byte is alpha
    for (int x = 0; x < header.width; ++x, line += bytes)
        row[x] = MakeArgb(bytes == 2 ? line[1] : 255, line[0], line[0], line[0]);
    return true;
}

struct TgaColors {
    bool grey = true, alpha = false;
    std::vector<uint32_t> palette;  // sorted; empty when there are too many
};

// Goes through the image once to learn what EncodeTga has to choose from: whether it is all grey,
// whether it has transparency, and its colours if there are at most 256.
LResult AnalyseTgaColours(LTaskContext& task, const LImageBuffer& image, TgaColors& colors) {
    std::unordered_set<uint32_t> seen;
    uint32_t last = 0;
    const LResult result = WriteRows(task, image, [&](const uint32_t* row) {
        for (int x = 0; x < image.GetWidth(); ++x) {
            const uint32_t color = row[x];
            // Neighbours are often equal, so this saves most lookups in flat areas. The set is
            // checked as well because `last` starts as 0, which may be the colour of the first
            // pixel.
            if (color == last && !seen.empty()) continue;
            last = color;
            // Grey means that the lowest byte, repeated three times, gives the colour again: 0x5A
            // makes 0x5A5A5A.
            colors.grey = colors.grey && (color & 0xFFFFFF) == (color & 255) * 0x010101;
            colors.alpha = colors.alpha || color < 0xFF000000;
            // The set stops growing at 257 colours, which is enough to show that a palette will
            // not do.
            if (seen.size() <= kMostColors) seen.insert(color);
        }
    });
    if (seen.size() <= kMostColors) colors.palette.assign(seen.begin(), seen.end());
    // EncodeTga finds the index of a colour by binary search, which needs this order.
    std::sort(colors.palette.begin(), colors.palette.end());
    return result;
}

// Returns the number of pixels for the next packet. Three or more equal pixels become a repeated one.
int ScanTgaPacket(const uint32_t* row, int count, bool& repeated) {
    count = std::min(count, kLongestPacket);
    int raw = 0;
    while (raw < count && (raw + 2 >= count || row[raw] != row[raw + 1] || row[raw] != row[raw + 2])) ++raw;
    repeated = raw == 0;
    if (!repeated) return raw;
    return static_cast<int>(std::find_if(row, row + count, [&](uint32_t color) { return color != row[0]; }) - row);
}

}  // namespace

LResult DecodeTgaImage(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    LByteReader in(file);
    TgaHeader header;
    std::vector<uint32_t> palette;
    if (!ReadTgaHeader(in, header) || !ReadTgaPalette(in, header, palette)) return LResult::Failed;
    const auto width = static_cast<uint64_t>(header.width), height = static_cast<uint64_t>(header.height);
    // A packed pixel of one byte takes two bytes with its mark and yields up to 128 pixels, so 64
    // for each byte. Larger pixels yield less.
    if (!CreateDecodedImage(image, width, height, in.Left(), header.packed ? 64 : 1)) return LResult::Failed;

    const size_t pixelBytes = static_cast<size_t>(header.bits + 7) / 8;
    // One reader serves all rows, because packets in a file may run past the end of a row.
    LPacketReader pixels(in, header.packed ? ReadTgaPacket : nullptr, pixelBytes);
    std::vector<uint8_t> line(width * pixelBytes);
    const auto read = [&](uint32_t* row) {
        if (!pixels.Read(line.data(), line.size()) || !UnpackTgaRow(header, palette, line.data(), row)) return false;
        if (header.descriptor & kFromRight) std::reverse(row, row + width);
        return true;
    };
    // Without kFromTop the file starts with the bottom row, and the last argument has the rows
    // filled in from there.
    return ReadRows(task, image, read, !(header.descriptor & kFromTop));
}

// Writes a palette, colours or greys: the smallest of them, and packed if that is even smaller.
LResult EncodeTga(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings&, std::string& file) {
    // The header has two bytes for each side.
    if (image.GetWidth() > 65535 || image.GetHeight() > 65535) return LResult::Failed;
    TgaColors colors;
    LRangeTaskContext analysing(task, 0, 0.3), writing(task, 0.3, 0.7);
    LResult result = AnalyseTgaColours(analysing, image, colors);
    if (result != LResult::Done) return result;

    const auto& [grey, alpha, palette] = colors;
    const auto pixels = static_cast<uint64_t>(image.GetWidth()) * static_cast<uint64_t>(image.GetHeight());
    const int colorBytes = alpha ? 4 : 3;
    const uint64_t asColors = pixels * static_cast<uint64_t>(colorBytes);
    // For 100 x 100 pixels in 10 opaque colours this is 10000 + 30 bytes against 30000. Without a
    // palette the extra 1 makes indices lose, so kMapped is not chosen with an empty one.
    const uint64_t asIndices =
        palette.empty() ? asColors + 1 : pixels + palette.size() * static_cast<uint64_t>(colorBytes);
    // Greys with alpha would have 16 bits, which ImageMagick and FFmpeg take for colours.
    const int type = grey && !alpha ? kGrey : asColors < asIndices ? kColored : kMapped;

    // The search always finds the exact colour, as the palette was made from the same pixels. For
    // greys the lowest byte is enough, since all three channels are equal.
    const auto put = [&](std::string& to, uint32_t color) {
        if (type == kMapped)
            to += static_cast<char>(std::lower_bound(palette.begin(), palette.end(), color) - palette.begin());
        else
            AppendLittle(to, color, type == kGrey ? 1 : colorBytes);
    };
    // Both forms are made in the same pass, and the shorter one is taken afterwards. If they are
    // equally long, the plain one wins.
    std::string plain, packed;
    result = WriteRows(writing, image, [&](const uint32_t* row) {
        for (int x = 0; x < image.GetWidth(); ++x) put(plain, row[x]);
        // Packets end with the row here, as the scan gets only the pixels that are left in it.
        for (int x = 0, count; x < image.GetWidth(); x += count) {
            bool repeated;
            count = ScanTgaPacket(row + x, image.GetWidth() - x, repeated);
            // Three equal pixels give the mark 2 + 128 = 0x82 and a single colour after it.
            packed += static_cast<char>(count - 1 + (repeated ? kRepeated : 0));
            for (int i = 0; i < (repeated ? 1 : count); ++i) put(packed, row[x + i]);
        }
    });

    const bool isPacked = packed.size() < plain.size();
    // The calls below have to keep the order and sizes of the fields in ReadTgaHeader.
    const auto number = [&](int value, int bytes) { AppendLittle(file, static_cast<uint32_t>(value), bytes); };
    number(0, 1);
    number(type == kMapped, 1);
    number(type + (isPacked ? kPacked : 0), 1);
    number(0, 2);
    number(type == kMapped ? static_cast<int>(palette.size()) : 0, 2);
    number(type == kMapped ? colorBytes * 8 : 0, 1);
    number(0, 4);
    number(image.GetWidth(), 2);
    number(image.GetHeight(), 2);
    number(type == kColored ? colorBytes * 8 : 8, 1);
    // The rows were collected from the top down, which kFromTop declares. The 8 is the number of
    // alpha bits, without which UnpackTgaRow would make the pixels opaque.
    number(kFromTop + (alpha ? 8 : 0), 1);
    if (type == kMapped)
        for (const uint32_t color : palette) AppendLittle(file, color, colorBytes);
    file += isPacked ? packed : plain;
    return result;
}
