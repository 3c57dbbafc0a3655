// Images of early paint programs: run lengths, with a line for each colour.
#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "corelib/files/bytes.h"
#include "imagecodecs/formats.h"
#include "imagecodecs/packets.h"
#include "imaging/files/pcx_packer.h"

namespace {

constexpr double kInch = 0.0254;  // in metres
constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;
// A byte with both top bits set starts a run and holds its length in the other six. The palette
// mark stands before the 256 colours at the end.
constexpr int kRunMark = 0xC0, kPaletteMark = 12;
constexpr int kShifts[] = {16, 8, 0, 24};  // of red, green, blue and alpha

struct PcxHeader {
    int width, height, bits, planes, lineBytes;  // bits of a pixel in each plane
    uint32_t dotsPerInchX, dotsPerInchY;
    bool packed;
    std::array<uint32_t, 16> palette;  // of pixels with less than 8 bits

    int PixelBits() const { return bits * planes; }
};

// Takes the 128 bytes of the header, so that `in` then stands at the first pixels. Returns false
// for sizes and depths that the row loop of DecodePcxImage can't handle.
bool ReadPcxHeader(LByteReader& in, PcxHeader& header) {
    in.Skip(1);
    const int version = in.Byte();
    header.packed = in.Byte() != 0;
    header.bits = in.Byte();
    const auto number = [&] { return static_cast<int>(in.Little(2)); };
    const int left = number(), top = number(), right = number(), bottom = number();
    // Both edges belong to the image: 0 to 319 makes 320 columns.
    header.width = right - left + 1;
    header.height = bottom - top + 1;
    header.dotsPerInchX = in.Little(2);
    header.dotsPerInchY = in.Little(2);
    for (uint32_t& color : header.palette) color = 0xFF000000 | in.Big(3);
    in.Skip(1);
    header.planes = in.Byte();
    header.lineBytes = number();
    in.Skip(60);
    // Set bits are white, except in files whose palette says the contrary. Many programs leave it empty.
    if (header.PixelBits() == 1 && (header.palette[0] != kWhite || header.palette[1] != kBlack))
        header.palette = {kBlack, kWhite};
    const int bits = header.PixelBits();
    // The last condition keeps the row loop inside its line buffer: 10 pixels of 1 bit need (10 +
    // 7) / 8 = 2 bytes.
    return !in.HasFailed() && version <= 5 && version != 1 && header.width > 0 && header.height > 0 &&
           (bits == 1 || bits == 2 || bits == 4 || (bits == 3 && header.bits == 1) ||
            (header.bits == 8 && (bits == 8 || bits == 24 || bits == 32))) &&
           header.lineBytes >= (header.width * header.bits + 7) / 8;
}

// A byte below 0xC0 stays in the reader, as a packet of one byte to copy. Otherwise, 0xC5 0x07
// gives five times 7. A run of length 0 still takes its value byte, and LPacketReader then asks
// for the next packet.
LPacket ReadPcxPacket(LByteReader& in, size_t) {
    if (in.Peek() < kRunMark) return {1};
    const size_t count = in.Byte() & 0x3F;
    return {count, in.Bytes(1)};
}

// Reads the palette after the pixels, and replaces their indices by colours.
bool ApplyPcxPalette(LByteReader& in, LImageBuffer& image) {
    // Some programs write more pixels than the image has. The palette ends the file.
    constexpr size_t paletteBytes = 1 + 3 * 256;
    if (in.Peek() != kPaletteMark && in.Left() > paletteBytes) in.Skip(in.Left() - paletteBytes);
    if (in.Byte() != kPaletteMark) return false;
    std::array<uint32_t, 256> palette;
    for (uint32_t& color : palette) color = 0xFF000000 | in.Big(3);
    // The rows hold indices with opaque alpha, which the mask takes off.
    for (uint32_t& pixel : DecodedPixels(image)) pixel = palette[pixel & 255];
    return !in.HasFailed();
}

}  // namespace

LResult DecodePcxImage(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    LByteReader in(file);
    PcxHeader header;
    if (!ReadPcxHeader(in, header)) return LResult::Failed;
    const auto width = static_cast<uint64_t>(header.width), height = static_cast<uint64_t>(header.height);
    // The two bytes of a run give at most 63 bytes. With 1 bit these are 504 pixels, or 252 for
    // each byte of the file, which 256 covers. With 8 bits it is 31.5, which 32 covers.
    if (!CreateDecodedImage(image, width, height, in.Left(), header.bits < 8 ? 256 : 32)) return LResult::Failed;
    const uint32_t x = header.dotsPerInchX, y = header.dotsPerInchY;
    image.SetResolution(static_cast<uint32_t>(x / kInch), static_cast<uint32_t>(y / kInch));
    // More dots in an inch mean narrower pixels, so the ratio is turned round: 100 across and 50
    // down give 50:100, half as wide as high.
    image.SetPixelAspect({static_cast<int>(y), static_cast<int>(x)});

    // One reader serves the whole image, because a run may go on in the next plane or row.
    LPacketReader bytes(in, header.packed ? ReadPcxPacket : nullptr);
    std::vector<uint8_t> line(static_cast<size_t>(header.lineBytes));
    const LResult result = ReadRows(task, image, [&](uint32_t* row) {
        // The planes are added by OR. Images with 32 bits bring their own alpha; the others must
        // start opaque.
        std::fill_n(row, header.width, header.PixelBits() == 32 ? 0 : 0xFF000000);
        for (int plane = 0; plane < header.planes; ++plane) {
            if (!bytes.Read(line.data(), line.size())) return false;
            // Up to 8 bits, the planes together form an index, with the lowest bits in the first:
            // 1, 0, 1, 0 in four planes give 5.
            const int shift = header.PixelBits() > 8 ? kShifts[plane] : header.bits * plane;
            for (int x = 0; x < header.width; ++x) {
                const int bit = x * header.bits;
                // The leftmost pixel has the highest bits. With 2 bits, x = 5 starts at bit 10:
                // byte 1, shifted by 8 - 2 - 2 = 4.
                const int value = line[static_cast<size_t>(bit / 8)] >> (8 - header.bits - bit % 8);
                row[x] |= static_cast<uint32_t>(value & ((1 << header.bits) - 1)) << shift;
            }
        }
        if (header.bits < 8) {
            for (int x = 0; x < header.width; ++x) row[x] = header.palette[row[x] & 15];
        }
        return true;
    });
    if (result != LResult::Done) return result;
    // A run that goes beyond the last line doesn't fit the size in the header.
    if (bytes.HasMore()) return LResult::Failed;
    return header.PixelBits() != 8 || ApplyPcxPalette(in, image) ? result : LResult::Failed;
}

LResult EncodePcx(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings&, std::string& file) {
    const int width = image.GetWidth(), height = image.GetHeight(), lineBytes = width + width % 2;
    // Both go into two bytes, but the height is stored less 1, so it may be 65536.
    if (lineBytes > 65535 || height > 65536) return LResult::Failed;
    const LRational aspect = image.GetFormat().GetPixelAspect();
    const double dotsPerInch = image.GetFormat().GetResolutionY() * kInch;
    const auto number = [&](double value) {
        AppendLittle(file, static_cast<uint32_t>(std::lround(std::min(value, 65535.0))), 2);
    };

    file += "\x0A\x05\x01\x08";  // version 5: runs, 8 bits a pixel and plane
    AppendLittle(file, 0, 4);
    number(width - 1);
    number(height - 1);
    number(dotsPerInch / aspect.ToDouble());
    number(dotsPerInch);
    file.append(49, '\0');
    file += '\3';  // planes
    number(lineBytes);
    number(1);  // in colour
    file.append(58, '\0');

    LPcxRunPacker packer;
    return WriteRows(task, image, [&](const uint32_t* row) {
        for (int shift = 16; shift >= 0; shift -= 8) {
            packer.Reset();
            for (int x = 0; x < width; ++x) packer.Put(static_cast<uint8_t>(row[x] >> shift));
            const std::vector<uint8_t>& packed = packer.Flush();
            file.append(packed.begin(), packed.end());
            // Fills the line up to the even `lineBytes`. A zero is below kRunMark, so it needs no
            // run.
            if (width % 2) file += '\0';
        }
    });
}
