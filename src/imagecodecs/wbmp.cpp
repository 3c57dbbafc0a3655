// Black and white images for early mobile phones. Set bits are white.
#include <algorithm>
#include <cmath>
#include <random>

#include "corelib/files/bytes.h"
#include "imagecodecs/formats.h"

namespace {

// Numbers have seven bits in each byte, the highest first. The top bit is set in all bytes but the last.
uint64_t ReadWbmpInteger(LByteReader& in) {
    uint64_t value = 0;
    uint8_t byte;
    do {
        byte = in.Byte();
        value = value << 7 | (byte & 0x7F);
    } while (byte & 0x80 && value >> 32 == 0);
    return value;
}

void AppendWbmpInteger(std::string& to, uint64_t value) {
    int groups = 1;
    while (value >> 7 * groups != 0) ++groups;
    while (groups-- > 0) to += static_cast<char>((value >> 7 * groups & 0x7F) | (groups > 0 ? 0x80 : 0));
}

// Greys become patterns of black and white. Each pixel randomly follows a regular pattern, or a random threshold.
bool IsWhite(uint32_t color, int64_t index, std::minstd_rand& random) {
    const double light = (0.3 * (color >> 16 & 255) + 0.59 * (color >> 8 & 255) + 0.11 * (color & 255)) / 255;
    if (light <= 0.1 || light >= 0.9) return light > 0.5;
    if (random() % 2 == 0) return light > 0.25 + random() % 1000 / 999.0 * 0.5;
    const double white = std::max(1.0, light / (1 - light)), black = std::max(1.0, (1 - light) / light);
    return std::fmod(static_cast<double>(index), white + black) < white;
}

}  // namespace

LResult DecodeWbmpImage(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    LByteReader in(file);
    if (ReadWbmpInteger(in) != 0 || in.Byte() != 0) return LResult::Failed;
    const uint64_t width = ReadWbmpInteger(in), height = ReadWbmpInteger(in);
    if (!CreateDecodedImage(image, width, height, in.Left(), 8)) return LResult::Failed;

    return ReadRows(task, image, [&](uint32_t* row) {
        const uint8_t* bits = in.Bytes((width + 7) / 8);
        if (bits) BitsToRow(bits, row, image.GetWidth(), 0xFF000000, 0xFFFFFFFF);
        return bits != nullptr;
    });
}

LResult EncodeWbmp(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings&, std::string& file) {
    file += '\0';  // the type, and its fixed header
    file += '\0';
    AppendWbmpInteger(file, static_cast<uint64_t>(image.GetWidth()));
    AppendWbmpInteger(file, static_cast<uint64_t>(image.GetHeight()));
    int64_t done = 0;
    std::minstd_rand random;  // the same image always makes the same file
    return WriteRows(task, image, [&](const uint32_t* row) {
        AppendBits(file, image.GetWidth(), [&](int x) { return IsWhite(row[x], done + x, random); });
        done += image.GetWidth();
    });
}
