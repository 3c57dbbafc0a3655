// The plain images of Unix: bitmaps, greys and colours, as text (P1 to P3) or as bytes (P4 to P6).
#include <algorithm>

#include "corelib/files/bytes.h"
#include "corelib/text/format.h"
#include "imagecodecs/formats.h"
#include "imaging/convert/rows.h"

namespace {

constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;

// Also skips comments, which end with their line.
void SkipPnmWhitespace(LByteReader& in) {
    // Each byte up to the blank counts as whitespace. The checks of what is left end both loops at
    // the end of the file.
    while (in.Left() > 0 && (in.Peek() < '!' || in.Peek() == '#')) {
        if (in.Byte() != '#') continue;
        while (in.Left() > 0 && in.Byte() != '\n') {
        }
    }
}

// Returns -1 if there is no number. Limits large numbers to INT32_MAX.
int64_t ReadPnmNumber(LByteReader& in) {
    SkipPnmWhitespace(in);
    // Starting at -1 tells a missing number from a 0. For "12" it becomes 1, then 12. The byte
    // after the digits isn't taken, which ReadPnmHeader relies on.
    int64_t number = -1;
    while (in.Peek() >= '0' && in.Peek() <= '9')
        number = std::min<int64_t>(std::max<int64_t>(number, 0) * 10 + in.Byte() - '0', INT32_MAX);
    return number;
}

struct PnmHeader {
    bool text, bitmap, color;
    int64_t width, height, most;  // most: the largest value of a sample
};

bool ReadPnmHeader(LByteReader& in, PnmHeader& header) {
    if (in.Byte() != 'P') return false;
    // P1 to P6 become 0 to 5. The first three are text, and the rest of a division by 3 tells
    // bitmap, grey or colour: P6 is 5, so bytes in colour.
    const int kind = in.Byte() - '1';
    if (kind < 0 || kind > 5) return false;
    header.text = kind < 3;
    header.bitmap = kind % 3 == 0;
    header.color = kind % 3 == 2;
    header.width = ReadPnmNumber(in);
    header.height = ReadPnmNumber(in);
    header.most = header.bitmap ? 1 : ReadPnmNumber(in);
    // Exactly one byte separates the header from binary pixels. Skipping more whitespace could
    // swallow pixels with small values.
    if (!header.text && in.Byte() > ' ') return false;
    // This also refuses the -1 of missing numbers.
    return header.width > 0 && header.height > 0 && header.most > 0 && header.most <= 65535;
}

// Returns 0 to 255, or -1 if there is no sample.
int64_t ReadPnmSample(LByteReader& in, const PnmHeader& header) {
    const int64_t sample = header.text ? ReadPnmNumber(in) : in.Big(header.most > 255 ? 2 : 1);
    // Scales to 255, rounding down: 7 of at most 15 gives 7 * 255 / 15 = 119. Samples above the
    // maximum count as the maximum.
    return sample < 0 || in.HasFailed() ? -1 : std::min(sample, header.most) * 255 / header.most;
}

bool ReadPnmPixel(LByteReader& in, const PnmHeader& header, uint32_t& color) {
    if (header.bitmap) {  // text; the digits need no space between them
        SkipPnmWhitespace(in);
        const uint8_t digit = in.Byte();
        color = digit == '0' ? kWhite : kBlack;
        return digit == '0' || digit == '1';
    }
    const int64_t red = ReadPnmSample(in, header);
    const int64_t green = header.color ? ReadPnmSample(in, header) : red;
    const int64_t blue = header.color ? ReadPnmSample(in, header) : red;
    color = kBlack | static_cast<uint32_t>(red << 16 | green << 8 | blue);
    // A missing sample is -1 and spoils the colour, so the caller must not use it after false.
    return red >= 0 && green >= 0 && blue >= 0;
}

// The weights add up to 256, so the shift by 8 keeps white at 255. Alpha has no influence.
int GreyOf(uint32_t color) {
    return static_cast<int>(76 * (color >> 16 & 255) + 155 * (color >> 8 & 255) + 25 * (color & 255)) >> 8;
}

}  // namespace

LResult DecodePnmImage(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    LByteReader in(file);
    PnmHeader header;
    if (!ReadPnmHeader(in, header)) return LResult::Failed;
    const auto width = static_cast<uint64_t>(header.width), height = static_cast<uint64_t>(header.height);
    const bool bits = header.bitmap && !header.text, plainBytes = header.color && !header.text && header.most == 255;
    // A byte holds 8 pixels of a binary bitmap. In the other kinds a pixel takes at least one
    // byte, even as text.
    if (!CreateDecodedImage(image, width, height, in.Left(), bits ? 8 : 1)) return LResult::Failed;

    return ReadRows(task, image, [&](uint32_t* row) {
        if (bits || plainBytes) {
            // Rows of bits end at a whole byte: 10 pixels take 2 bytes.
            const uint8_t* bytes = in.Bytes(bits ? (width + 7) / 8 : width * 3);
            if (!bytes) return false;
            if (bits)
                BitsToRow(bytes, row, image.GetWidth(), kWhite, kBlack);
            else
                UnpackRow(PixelRGB24, bytes, row, image.GetWidth());
            return true;
        }
        // Serves as a loop that fills the row and stops at the first pixel that can't be read.
        return std::all_of(row, row + width, [&](uint32_t& color) { return ReadPnmPixel(in, header, color); });
    });
}

LResult EncodePnm(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings& settings,
                  std::string& file) {
    const int kind = std::clamp(settings.pnmType, 0, 5), width = image.GetWidth();
    const bool text = kind < 3, bitmap = kind % 3 == 0, color = kind % 3 == 2;
    AppendFormat(file, "P%d\n%d %d\n%s", kind + 1, width, image.GetHeight(), bitmap ? "" : "255\n");

    const auto put = [&](uint32_t sample) {
        if (text)
            AppendFormat(file, "%d ", sample);
        else
            file += static_cast<char>(sample);
    };
    return WriteRows(task, image, [&](const uint32_t* row) {
        // Grey values equal to the threshold become white.
        const auto isBlack = [&](int x) { return GreyOf(row[x]) < settings.pnmThreshold; };
        if (bitmap && !text) return AppendBits(file, width, isBlack);
        for (int x = 0; x < width; ++x) {
            // Only text bitmaps get here as bitmaps, and in them 1 is black.
            if (!color) put(static_cast<uint32_t>(bitmap ? isBlack(x) : GreyOf(row[x])));
            for (int shift = 16; color && shift >= 0; shift -= 8) put(row[x] >> shift & 255);
        }
        // Each sample of the row was written with a blank after it, so this replaces no digit.
        if (text) file.back() = '\n';  // in place of the last blank
    });
}
