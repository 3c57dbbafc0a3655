/*
 * Finds the density of an image from the headers of its file, without decoding pixels. densityOf
 * picks a reader by the first bytes; the reader walks to the stored numbers and converts them to
 * dots per metre. The numbers are fetched through Numbers, so a wrong position or a cut file gives
 * 0 instead of a read past the end.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>

#include "platform/codecs/codecs.h"

namespace platform {

namespace {

// Dividing by these turns dots per unit into dots per metre: 300 per inch are 300 / 0.0254 =
// 11811.
constexpr double kInch = 0.0254, kCentimetre = 0.01;

// Numbers at places that the file itself names: outside of it they are 0.
class Numbers {
public:
    Numbers(FileBytes bytes, bool bigEndian) : bytes_(bytes), bigEndian_(bigEndian) {}

    // The position is compared first, because the subtraction would wrap around for one past the
    // end. `size` can be at most 4, as the result has 32 bits.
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

// After a signature of 8 bytes, each chunk has a length, a name, the content and a checksum. Only
// the content is counted in the length, so a step is 12 + length. pHYs has to come before the
// pixels in IDAT, where the search ends.
Density ofPng(FileBytes file) {
    const Numbers numbers(file, true);
    for (size_t at = 8; at + 12 <= file.size();) {
        const uint32_t length = numbers.at(at, 4);
        const FileBytes chunk = file.subspan(at + 4);
        if (startsWith(chunk, "IDAT")) break;
        if (startsWith(chunk, "pHYs")) {
            if (numbers.at(at + 16, 1) != 1) break;  // only a shape, no size
            return {double(numbers.at(at + 8, 4)), double(numbers.at(at + 12, 4))};
        }
        at += 12 + size_t(length);
    }
    return {};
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
                if (kind != 2 && kind != 3) return {};  // only a shape, no size
                unit = kind == 3 ? kCentimetre : kInch;
                break;
            }
        }
    }
    // The unit is applied last, because its entry, 296, comes after those of the ratios. Without
    // that entry, inches are assumed.
    return {density.x / unit, density.y / unit};
}

Density ofJpeg(FileBytes file) {
    const Numbers numbers(file, true);
    for (size_t at = 2; at + 4 <= file.size() && file[at] == 0xFF && file[at + 1] != 0xDA;) {
        const FileBytes segment = file.subspan(at + 4);
        // If JFIF has no unit, the walk goes on, and an Exif segment can still give the density.
        if (startsWith(segment, std::string_view("JFIF\0", 5)) && numbers.at(at + 11, 1)) {
            const double unit = numbers.at(at + 11, 1) == 1 ? kInch : kCentimetre;
            return {numbers.at(at + 12, 2) / unit, numbers.at(at + 14, 2) / unit};
        }
        if (startsWith(segment, std::string_view("Exif\0\0", 6))) return ofTiff(segment.subspan(6));
        at += 2 + std::max<size_t>(2, numbers.at(at + 2, 2));
    }
    return {};
}

Density ofJpeg2000(FileBytes file) {
    const std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
    const size_t at = text.substr(0, text.find("jp2c")).find("resc");
    if (at == std::string_view::npos) return {};
    const Numbers numbers(file, true);
    const auto ratio = [&](size_t number, size_t exponent) {
        const uint32_t below = numbers.at(number + 2, 2);
        const double power = std::pow(10, static_cast<int8_t>(numbers.at(exponent, 1)));
        return below ? numbers.at(number, 2) * power / below : 0;
    };
    // The vertical ratio is stored before the horizontal one, and both exponents follow. For
    // example, 300 / 254 with exponent 4 gives 11811 dots per metre.
    return {ratio(at + 8, at + 13), ratio(at + 4, at + 12)};
}

}  // namespace

Density densityOf(FileBytes file) {
    if (startsWith(file, "\x89PNG")) return ofPng(file);
    if (startsWith(file, "BM")) return ofBmp(file);
    if (startsWith(file, "\xFF\xD8")) return ofJpeg(file);
    if (startsWith(file, "II") || startsWith(file, "MM")) return ofTiff(file);
    return ofJpeg2000(file);
}

}  // namespace platform
