/*
 * Reads what the headers of image files say about density, about the orientation of photos, and
 * about whether a TIFF file holds a finished picture. findChunk and findSegment locate a named
 * part of a PNG or JPEG file. exifOf uses both to get the camera's data, which is then read like a
 * TIFF file. A part that isn't found is an empty span, from which Numbers reads zeros, so the
 * callers need few checks of their own.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>

#include "platform/codecs/codecs.h"

namespace platform {

namespace {

constexpr double kInch = 0.0254, kCentimetre = 0.01;

// Reads numbers at positions that the file itself contains, and which can be wrong. Numbers outside of the file are 0.
class Numbers {
public:
    Numbers(FileBytes bytes, bool bigEndian) : bytes_(bytes), bigEndian_(bigEndian) {}

    // The most significant byte is taken first. In a little-endian file that is the last one: the
    // bytes 2C 01 give 0x012C = 300.
    uint32_t at(size_t position, int size) const {
        if (position > bytes_.size() || bytes_.size() - position < static_cast<size_t>(size)) return 0;
        uint32_t value = 0;
        for (int i = 0; i < size; ++i)
            value = value << 8 | bytes_[position + static_cast<size_t>(bigEndian_ ? i : size - 1 - i)];
        return value;
    }
    size_t size() const { return bytes_.size(); }

private:
    FileBytes bytes_;
    bool bigEndian_;
};

bool startsWith(FileBytes bytes, std::string_view text) {
    return bytes.size() >= text.size() && std::memcmp(bytes.data(), text.data(), text.size()) == 0;
}

// Returns the content of a chunk of a PNG file; empty if there is no such chunk.
FileBytes findChunk(FileBytes file, std::string_view name) {
    const Numbers numbers(file, true);
    for (size_t at = 8; at + 12 <= file.size();) {
        const size_t length = numbers.at(at, 4);
        // A length that is too large is cut to the rest of the file. The loop's condition ensures
        // that `at` + 8 is inside of it.
        if (startsWith(file.subspan(at + 4), name)) return file.subspan(at + 8, std::min(length, file.size() - at - 8));
        at += 12 + length;
    }
    return {};
}

// Finds a segment before the pixels of a JPEG file. Returns everything from its name to the end of the file; empty if
// there is no such segment.
FileBytes findSegment(FileBytes file, std::string_view name) {
    const Numbers numbers(file, true);
    for (size_t at = 2; at + 4 <= file.size() && file[at] == 0xFF && file[at + 1] != 0xDA;) {
        if (startsWith(file.subspan(at + 4), name)) return file.subspan(at + 4);
        // The length includes its own 2 bytes, but not the 2 of the marker. Smaller values count
        // as 2, so the walk always gets past the length field.
        at += 2 + std::max<size_t>(2, numbers.at(at + 2, 2));
    }
    return {};
}

// Returns what the camera has stored about a photo. It has the structure of a TIFF file.
FileBytes exifOf(FileBytes file) {
    constexpr std::string_view name("Exif\0\0", 6);
    if (startsWith(file, "\x89PNG")) return findChunk(file, "eXIf");
    const FileBytes segment = startsWith(file, "\xFF\xD8") ? findSegment(file, name) : FileBytes();
    // Positions inside the TIFF structure count from the byte after the name.
    return segment.empty() ? segment : segment.subspan(name.size());
}

Density ofPng(FileBytes file) {
    const FileBytes chunk = findChunk(file, "pHYs");
    const Numbers numbers(chunk, true);
    // The unit follows two numbers of 4 bytes. It also reads as 0 if the chunk is missing.
    if (numbers.at(8, 1) != 1) return {};  // only the shape of a pixel, without a unit
    return {double(numbers.at(0, 4)), double(numbers.at(4, 4))};
}

Density ofBmp(FileBytes file) {
    const Numbers numbers(file, false);
    const auto dots = [&](size_t at) { return std::max(0.0, double(static_cast<int32_t>(numbers.at(at, 4)))); };
    return numbers.at(14, 4) >= 40 ? Density{dots(38), dots(42)} : Density();
}

Density ofTiff(FileBytes file) {
    const Numbers numbers(file, startsWith(file, "MM"));
    const size_t folder = numbers.at(4, 4);
    Density density;
    double unit = kInch;
    // A folder begins with a count of 2 bytes. Each entry has 12: the tag at 0, the type at 2, the
    // count of values at 4, and at 8 the value or its position. If the folder is outside of the
    // file, its count reads as 0 and the loop doesn't run.
    for (size_t entry = folder + 2, end = entry + 12 * size_t(numbers.at(folder, 2)); entry < end; entry += 12) {
        const auto ratio = [&] {
            const size_t at = numbers.at(entry + 8, 4);
            const uint32_t below = numbers.at(at + 4, 4);
            return below ? double(numbers.at(at, 4)) / below : 0;
        };
        switch (numbers.at(entry, 2)) {
            case 282: density.x = ratio(); break;
            case 283: density.y = ratio(); break;
            case 296: {
                const uint32_t kind = numbers.at(entry + 8, 2);
                if (kind != 2 && kind != 3) return {};  // only the shape of a pixel, without a unit
                unit = kind == 3 ? kCentimetre : kInch;
                break;
            }
        }
    }
    return {density.x / unit, density.y / unit};
}

Density ofJpeg(FileBytes file) {
    const FileBytes jfif = findSegment(file, std::string_view("JFIF\0", 5));
    const Numbers numbers(jfif, true);
    // The name takes 5 bytes and the version 2, so the unit is at 7. It is 0 if the segment is
    // missing or gives only a shape; then the Exif data is tried.
    const uint32_t kind = numbers.at(7, 1);
    if (kind == 0) return ofTiff(exifOf(file));
    const double unit = kind == 1 ? kInch : kCentimetre;
    return {numbers.at(8, 2) / unit, numbers.at(10, 2) / unit};
}

Density ofJpeg2000(FileBytes file) {
    const std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
    // Only the part before the pixels is searched, since compressed data could contain the same
    // letters by chance.
    const size_t at = text.substr(0, text.find("jp2c")).find("resc");
    if (at == std::string_view::npos) return {};
    const Numbers numbers(file, true);
    const auto ratio = [&](size_t number, size_t exponent) {
        const uint32_t below = numbers.at(number + 2, 2);
        const double power = std::pow(10, static_cast<int8_t>(numbers.at(exponent, 1)));
        return below ? numbers.at(number, 2) * power / below : 0;
    };
    return {ratio(at + 8, at + 13), ratio(at + 4, at + 12)};
}

}  // namespace

uint32_t orientationOf(FileBytes file) {
    const FileBytes exif = exifOf(file);
    const Numbers numbers(exif, startsWith(exif, "MM"));
    const size_t folder = numbers.at(4, 4);
    constexpr uint32_t orientation = 274, isShort = 3;
    for (size_t entry = folder + 2, end = entry + 12 * size_t(numbers.at(folder, 2)); entry < end; entry += 12) {
        // A short fills only the first 2 of the 4 bytes. Read as 4 bytes in a big-endian file, 6
        // would become 6 << 16 = 393216.
        if (numbers.at(entry, 2) == orientation)
            return numbers.at(entry + 8, numbers.at(entry + 2, 2) == isShort ? 2 : 4);
    }
    return 1;
}

// Relies on the ascending order of tags in TIFF folders: 254 can reject the picture first, and 258
// has set isDeep before 262 decides.
bool isFinishedTiff(FileBytes file) {
    constexpr uint32_t isReduced = 254, sampleBits = 258, photometric = 262, colour = 2, colourDifferences = 6,
                       lastUsual = 10;
    const Numbers numbers(file, startsWith(file, "MM"));
    const size_t folder = numbers.at(4, 4);
    bool isDeep = false;  // thumbnails aren't
    for (size_t entry = folder + 2, end = entry + 12 * size_t(numbers.at(folder, 2)); entry < end; entry += 12) {
        const size_t value = entry + 8;
        switch (numbers.at(entry, 2)) {
            case isReduced:
                if (numbers.at(value, 4) & 1) return false;
                break;
            case sampleBits:  // more than two numbers are stored elsewhere
                // Two numbers of 2 bytes fit into the entry. For three, such as 16, 16, 16, it
                // holds their position instead. Only the first number is compared.
                isDeep = numbers.at(numbers.at(entry + 4, 4) > 2 ? numbers.at(value, 4) : value, 2) > 8;
                break;
            case photometric: {
                const uint32_t kind = numbers.at(value, 2);
                // A grey picture (kind 1) is accepted with 8 bits, but colour (kind 2) only with
                // more. Kinds above 10 are rejected.
                return kind == colour || kind == colourDifferences ? isDeep : kind <= lastUsual;
            }
        }
    }
    return false;
}

Density densityOf(FileBytes file) {
    if (startsWith(file, "\x89PNG")) return ofPng(file);
    if (startsWith(file, "BM")) return ofBmp(file);
    if (startsWith(file, "\xFF\xD8")) return ofJpeg(file);
    if (startsWith(file, "II") || startsWith(file, "MM")) return ofTiff(file);
    return ofJpeg2000(file);
}

}  // namespace platform
