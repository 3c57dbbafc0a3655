#include "media/subpicture.h"

#include "corelib/files/bytes.h"

namespace {

constexpr size_t kHeader = 4, kMostBytes = 0xFFFF;

// Run-length encodes the lines of an image. A run of equal pixels takes one to four half bytes, and each line begins at
// a whole byte.
class LineCoder {
public:
    explicit LineCoder(std::string& to) : to_(to) {}

    void Line(const uint8_t* pixels, int width) {
        constexpr int kLongest = 255, kLongestOfThree = 63;
        for (int x = 0; x < width;) {
            int end = x + 1;
            while (end < width && pixels[end] == pixels[x]) ++end;
            const uint32_t color = 3 - (pixels[x] & 3U);
            if (end == width && end - x > kLongestOfThree) {  // a special code for the rest of the line
                HalfBytes(color, 4);
                break;
            }
            end = std::min(end, x + kLongest);
            const uint32_t code = static_cast<uint32_t>(end - x) << 2 | color;
            HalfBytes(code, code < 0x10 ? 1 : code < 0x40 ? 2 : code < 0x100 ? 3 : 4);
            x = end;
        }
        hasHalf_ = false;
    }

private:
    void HalfBytes(uint32_t value, int count) {
        while (count-- > 0) {
            const uint32_t half = value >> 4 * count & 15;
            if (hasHalf_) {
                to_.back() = static_cast<char>(to_.back() | half);
            } else {
                to_ += static_cast<char>(half << 4);
            }
            hasHalf_ = !hasHalf_;
        }
    }

    std::string& to_;
    bool hasHalf_ = false;
};

void AppendRange(std::string& to, int first, int count) {  // writes the first and the last position with 12 bits each
    AppendBig(to, static_cast<uint32_t>(first << 12 | (first + count - 1)), 3);
}

}  // namespace

std::string EncodeSubpictureUnit(const LImageBuffer& image, LPoint position, int64_t duration) {
    if (!image.HasPixels() || image.GetType() != PixelIndex8) return {};
    const int width = image.GetWidth(), height = image.GetHeight();
    std::string unit(kHeader, '\0');
    size_t fields[2] = {};
    LineCoder coder(unit);
    for (int field = 0; field < 2; ++field) {
        fields[field] = unit.size();
        for (int y = field; y < height; y += 2) coder.Line(image.Row(y), width);
    }

    enum Command : uint8_t { kForcedStart, kStart, kStop, kColors, kContrasts, kArea, kFields, kEnd = 0xFF };
    constexpr uint32_t kPalette = 0x0123, kAllButFirst = 0x0FFF;  // four bits for each colour
    constexpr uint32_t kFirstCommands = 24;                       // the size of the first commands, in bytes
    const bool isVisible = duration > 0;
    const auto commands = static_cast<uint32_t>(unit.size());
    AppendBig(unit, 0, 2);  // the delay before these commands
    // The position of the next commands. If there are none, it is the position of these commands.
    AppendBig(unit, commands + (isVisible ? kFirstCommands : 0), 2);
    AppendBig(unit, isVisible ? kStart : kForcedStart, 1);
    AppendBig(unit, kColors << 16 | (isVisible ? kPalette : 0), 3);
    AppendBig(unit, kContrasts << 16 | (isVisible ? kAllButFirst : 0), 3);
    AppendBig(unit, kArea, 1);
    AppendRange(unit, position.x, width);
    AppendRange(unit, position.y, height);
    AppendBig(unit, kFields, 1);
    for (const size_t field : fields) AppendBig(unit, static_cast<uint32_t>(field), 2);
    AppendBig(unit, kEnd, 1);
    if (isVisible) {
        const int64_t delay = duration * 90 / 1024;
        AppendBig(unit, static_cast<uint32_t>(std::min<int64_t>(delay, 0xFFFF)), 2);
        AppendBig(unit, commands + kFirstCommands, 2);
        AppendBig(unit, kStop << 8 | kEnd, 2);
    }
    if (unit.size() % 2) AppendBig(unit, kEnd, 1);
    if (unit.size() > kMostBytes) return {};

    std::string header;
    AppendBig(header, static_cast<uint32_t>(unit.size()), 2);
    AppendBig(header, commands, 2);
    unit.replace(0, kHeader, header);
    return unit;
}
