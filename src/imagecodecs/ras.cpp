// Sun's raster files.
#include <algorithm>
#include <vector>

#include "corelib/files/bytes.h"
#include "imagecodecs/formats.h"
#include "imagecodecs/packets.h"
#include "imaging/convert/rows.h"
#include "imaging/core/pixels.h"

namespace {

constexpr uint32_t kMagic = 0x59A66A95, kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;
enum RasType : uint32_t { kOld, kStandard, kPacked, kRgb };  // pixels start with blue, except in kRgb
constexpr uint8_t kRunMark = 0x80;

struct RasHeader {
    uint32_t width, height, depth, type, mapType, mapBytes;
};

// Reads the big-endian header and lets through only what the decoder can handle. The skipped
// number is the size of the pixel data, which EncodeRas fills in but decoding does not use.
bool ReadRasHeader(LByteReader& in, RasHeader& header) {
    if (in.Big(4) != kMagic) return false;
    header.width = in.Big(4);
    header.height = in.Big(4);
    header.depth = in.Big(4);
    in.Skip(4);
    header.type = in.Big(4);
    header.mapType = in.Big(4);
    header.mapBytes = in.Big(4);
    const uint32_t depth = header.depth;
    // Only these four depths pass, so later divisions by the depth cannot meet a zero. Images with
    // 24 or 32 bits must come without a map.
    const bool mapped = depth == 1 || depth == 8, colored = depth == 24 || depth == 32;
    return header.type <= kRgb && ((mapped && header.mapType <= 1) || (colored && header.mapType == 0));
}

// A map has all red values first, then green, then blue. Without a map, set bits are black and bytes are greys.
bool ReadRasPalette(LByteReader& in, const RasHeader& header, std::vector<uint32_t>& palette) {
    // The map is read whatever its type, because the pixels start right after it.
    const uint8_t* map = in.Bytes(header.mapBytes);
    // With 768 bytes a third is 256, and colour 5 is made of the bytes 5, 261 and 517. Entries
    // from 256 on are dropped, as an index has one byte. A map of fewer than 3 bytes leaves the
    // palette empty, which fails below.
    const size_t third = header.mapBytes / 3;
    if (header.mapType == 1) {
        for (size_t i = 0; map && i < std::min<size_t>(third, 256); ++i)
            palette.push_back(MakeArgb(255, map[i], map[third + i], map[2 * third + i]));
    } else if (header.depth == 1) {
        palette = {kWhite, kBlack};
    } else {
        for (uint32_t grey = 0; grey < 256; ++grey) palette.push_back(MakeArgb(255, grey, grey, grey));
    }
    if (palette.size() == 1) palette.push_back(palette[0]);  // for both values of a bit
    return map && !palette.empty();
}

// A byte other than the mark stands for itself and stays in the reader as a raw packet of one. The
// mark followed by 0 is a single 0x80. Otherwise the count and a value follow: 80 04 FF gives five
// bytes of FF. Runs repeat bytes rather than pixels, so the pixel size is ignored.
LPacket ReadRasPacket(LByteReader& in, size_t) {
    if (in.Peek() != kRunMark) return {1};
    in.Skip(1);
    const size_t more = in.Byte();
    return {more + 1, more == 0 ? &kRunMark : in.Bytes(1)};
}

}  // namespace

LResult DecodeRasImage(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    LByteReader in(file);
    RasHeader header;
    std::vector<uint32_t> palette;
    if (!ReadRasHeader(in, header) || !ReadRasPalette(in, header, palette)) return LResult::Failed;
    const bool packed = header.type == kPacked;
    // The most pixels that one byte of the file can yield. Three packed bytes give up to 256,
    // which is 85.3 for each and is rounded up to 86. At 1 bit a pixel that is multiplied by 8. At
    // 24 and 32 bits the division gives 0, hence the lower bound of 1.
    const uint64_t pixelsPerByte = (packed ? 86 : 1) * std::max(8 / header.depth, 1u);
    if (!CreateDecodedImage(image, header.width, header.height, in.Left(), pixelsPerByte)) return LResult::Failed;

    const int width = image.GetWidth();
    // Rows are padded to 16 bits: 5 pixels of 24 bits are 120 bits, so 8 words or 16 bytes. The
    // 64-bit product keeps large widths from overflowing. pixelBytes is 0 at a depth of 1 and is
    // used only for 24 and 32 bits.
    const size_t words = (uint64_t{header.width} * header.depth + 15) / 16, pixelBytes = header.depth / 8;
    std::vector<uint8_t> line(words * 2);
    LPacketReader bytes(in, packed ? ReadRasPacket : nullptr);
    return ReadRows(task, image, [&](uint32_t* row) {
        if (!bytes.Read(line.data(), line.size())) return false;
        if (header.depth == 8) return IndicesToRow(line.data(), row, width, palette);
        if (header.depth == 1) {
            BitsToRow(line.data(), row, width, palette[0], palette[1]);
            return true;
        }
        const uint8_t* at = line.data() + pixelBytes - 3;  // 32 bits begin with an unused byte
        for (int x = 0; x < width; ++x, at += pixelBytes)
            row[x] = header.type == kRgb ? MakeArgb(255, at[0], at[1], at[2]) : MakeArgb(255, at[2], at[1], at[0]);
        return true;
    });
}

LResult EncodeRas(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings&, std::string& file) {
    const auto width = static_cast<uint32_t>(image.GetWidth()), height = static_cast<uint32_t>(image.GetHeight());
    // A width of 5 needs 15 bytes and gets 16. The type kStandard written below goes with the
    // order of blue, green, red that PackRow produces; alpha is not stored.
    std::vector<uint8_t> line((width * 3 + 1) / 2 * 2);  // padded to 16 bits
    const auto bytes = static_cast<uint32_t>(line.size()) * height;
    for (const uint32_t number : {kMagic, width, height, 24u, bytes, uint32_t{kStandard}, 0u, 0u})
        AppendBig(file, number, 4);
    return WriteRows(task, image, [&](const uint32_t* row) {
        PackRow(PixelBGR24, row, line.data(), image.GetWidth());
        file.append(line.begin(), line.end());
    });
}
