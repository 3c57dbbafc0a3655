// Layered documents of photo editors: the merged image is read.
#include <algorithm>
#include <array>
#include <vector>

#include "corelib/files/bytes.h"
#include "imagecodecs/formats.h"
#include "imagecodecs/packets.h"
#include "imagecodecs/psd_layers.h"
#include "imaging/core/pixels.h"
#include "platform/ink_colours.h"

namespace {

constexpr uint32_t kLongestSide = 30000, kPaletteBytes = 768;
enum PsdMode : uint32_t { kGrey = 1, kIndexed = 2, kRgb = 3, kCmyk = 4 };
enum PsdResource : uint32_t { kChannelNames = 1006, kColorProfile = 1039, kVersion = 1057 };

struct PsdHeader {
    uint32_t channels, height, width, depth, mode;
};

bool ReadPsdHeader(LByteReader& in, PsdHeader& header) {
    const bool known = in.Big(4) == 0x38425053 && in.Big(2) == 1;  // "8BPS"
    const bool reserved = in.Big(4) != 0 || in.Big(2) != 0;
    header.channels = in.Big(2);
    header.height = in.Big(4);
    header.width = in.Big(4);
    header.depth = in.Big(2);
    header.mode = in.Big(2);
    return known && !reserved && header.channels >= 1 && header.channels <= 24 && header.height <= kLongestSide &&
           header.width <= kLongestSide && (header.depth == 8 || header.depth == 16);
}

// The number of colour channels; alpha comes after them. 0 for modes that can't be read.
uint32_t ColorChannels(const PsdHeader& header) {
    uint32_t count = 0;
    if (header.mode == kGrey || (header.mode == kIndexed && header.depth == 8 && header.channels == 1)) count = 1;
    if (header.mode == kRgb) count = 3;
    if (header.mode == kCmyk) count = 4;
    return count <= header.channels ? count : 0;
}

bool ReadPsdPalette(LByteReader& in, std::array<uint32_t, 256>& palette) {
    if (in.Big(4) != kPaletteBytes) return false;
    const uint8_t* reds = in.Bytes(kPaletteBytes);
    for (size_t i = 0; reds && i < palette.size(); ++i)
        palette[i] = MakeArgb(255, reds[i], reds[256 + i], reds[512 + i]);
    return reds;
}

// Applies the black channel of files without a profile. `left`: 255 without ink, 0 for black.
uint32_t DarkenByInk(uint32_t color, uint32_t left) {
    const auto channel = [&](int shift) { return ((color >> shift & 255) * left * 257 + 255) >> 16; };
    return MakeArgb(255, channel(16), channel(8), channel(0));
}

// Empty if there is none.
std::string_view FindResource(std::string_view resources, uint32_t number) {
    for (LByteReader in(resources); in.Left() > 0;) {
        in.Skip(4);
        const uint32_t found = in.Big(2);
        in.Skip(in.Byte() | 1u);  // its name
        const uint64_t bytes = in.Big(4);
        if (found == number) return resources.substr(resources.size() - in.Left(), bytes);
        in.Skip(bytes + bytes % 2);
    }
    return {};
}

// True if the merged image was blended with white and has alpha in an extra channel. Photo editors mark this by a
// negative number of layers.
bool IsOnWhite(std::string_view layers) {
    LByteReader in(layers);
    in.Skip(4);
    return static_cast<int16_t>(in.Big(2)) < 0;
}

// To save space, photo editors can leave out the merged image. It is only white then.
bool HasMergedImage(std::string_view resources) {
    const std::string_view version = FindResource(resources, kVersion);
    return version.size() < 5 || version[4] != 0;
}

// Removes the white background from the colours. Some programs set the mark although the image isn't on white, so this
// first checks whether a channel is darker than white allows.
void TakeOffWhite(std::span<uint32_t> colors) {
    const auto isOnWhite = [](uint32_t color) {
        const uint32_t darkest = std::min({color >> 16 & 255, color >> 8 & 255, color & 255});
        return darkest >= 255 - (color >> 24);
    };
    if (!std::all_of(colors.begin(), colors.end(), isOnWhite)) return;
    for (uint32_t& color : colors) {
        const uint32_t alpha = color >> 24;
        if (alpha == 0 || alpha == 255) continue;
        const auto channel = [&](int shift) { return ((color >> shift & 255) + alpha - 255) * 255 / alpha; };
        color = MakeArgb(alpha, channel(16), channel(8), channel(0));
    }
}

// The packed rows of all channels follow a list of their lengths. Some programs count channels that they don't write:
// then the list and the rows of the others fill the file.
uint32_t CountPackedChannels(LByteReader in, const PsdHeader& header) {
    const uint64_t left = in.Left();
    uint64_t bytes = 0;
    for (uint32_t channel = 1; channel < header.channels; ++channel) {
        for (uint32_t y = 0; y < header.height; ++y) bytes += 2 + in.Big(2);
        if (bytes == left) return channel;
    }
    return header.channels;
}

// What a file tells before the pixels of its merged image.
struct PsdDocument {
    PsdHeader header;
    std::array<uint32_t, 256> palette;
    std::string_view resources, layers;
    uint32_t colors = 0;    // the number of colour channels
    uint32_t channels = 0;  // the number of those that the image consists of: the colours, and perhaps alpha
    bool isOnWhite = false;
    bool isPacked = false;
};

bool ReadPsdDocument(std::string_view file, LByteReader& in, PsdDocument& psd) {
    const PsdHeader& header = psd.header;
    if (!ReadPsdHeader(in, psd.header)) return false;
    if (header.mode != kIndexed)
        in.Skip(in.Big(4));
    else if (!ReadPsdPalette(in, psd.palette))
        return false;
    const auto readSection = [&] {
        const uint32_t bytes = in.Big(4);
        const std::string_view section = file.substr(file.size() - in.Left(), bytes);
        in.Skip(bytes);
        return section;
    };
    psd.resources = readSection();
    psd.layers = readSection();
    const uint32_t packing = in.Big(2);
    psd.isPacked = packing == 1;
    if (psd.isPacked) in.Skip(uint64_t{2} * CountPackedChannels(in, header) * header.height);

    // Photo editors give names to the selections that they save as extra channels.
    psd.isOnWhite = IsOnWhite(psd.layers);
    const bool hasAlpha = psd.isOnWhite || FindResource(psd.resources, kChannelNames).empty();
    psd.colors = ColorChannels(header);
    psd.channels = std::min(header.channels, psd.colors + hasAlpha);
    return !in.HasFailed() && packing <= 1 && psd.colors > 0;
}

// Adds one channel to the pixels of a row.
void AddSamples(const PsdDocument& psd, uint32_t channel, const uint8_t* samples, uint32_t* row) {
    const size_t sampleBytes = psd.header.depth / 8;  // only the upper 8 of 16 bits are used
    for (size_t x = 0; x < psd.header.width; ++x) {
        const uint32_t sample = samples[x * sampleBytes];
        if (channel == psd.colors)
            row[x] = (row[x] & 0xFFFFFF) | sample << 24;
        else if (psd.header.mode == kIndexed)
            row[x] = psd.palette[sample];
        else if (psd.header.mode == kGrey)
            row[x] |= sample * 0x010101;
        else if (channel < 3)
            row[x] |= sample << (16 - 8 * channel);
        else
            row[x] = DarkenByInk(row[x], sample);
    }
}

LResult ReadMergedImage(LTaskContext& task, LByteReader& in, const PsdDocument& psd, std::string_view profile,
                        LImageBuffer& image) {
    image.Fill(0xFF000000);
    LPacketReader bytes(in, psd.isPacked ? ReadPackBits : nullptr);
    const platform::InkColours inks(psd.header.mode == kCmyk ? profile : "");
    const uint32_t width = psd.header.width, sampleBytes = psd.header.depth / 8;
    std::vector<uint8_t> line(size_t{width} * sampleBytes);
    for (uint32_t channel = 0; channel < psd.channels; ++channel) {
        LRangeTaskContext part(task, 1.0 * channel / psd.channels, 1.0 / psd.channels);
        const LResult result = ReadRows(part, image, [&](uint32_t* row) {
            if (!bytes.Read(line.data(), line.size())) return false;
            if (channel == 3 && inks) {
                inks.addBlack(line.data(), sampleBytes, reinterpret_cast<uint8_t*>(row), width);
            } else {
                AddSamples(psd, channel, line.data(), row);
            }
            return true;
        });
        if (result == LResult::Failed && channel == psd.colors) {  // the last channel wasn't written
            for (uint32_t& color : DecodedPixels(image)) color |= 0xFF000000;
            break;
        }
        if (result != LResult::Done) return result;
    }
    if (!psd.isOnWhite) MakeOpaqueUnlessAlpha(image);  // an extra channel without a name may be a selection, too
    if (psd.isOnWhite && psd.header.mode == kRgb && psd.channels > psd.colors) TakeOffWhite(DecodedPixels(image));
    return LResult::Done;
}

}  // namespace

LResult DecodePsdImage(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    LByteReader in(file);
    PsdDocument psd;
    if (!ReadPsdDocument(file, in, psd)) return LResult::Failed;
    const PsdHeader& header = psd.header;
    if (!CreateDecodedImage(image, header.width, header.height, in.Left(), psd.isPacked ? 64 : 1))
        return LResult::Failed;
    const std::string_view profile = FindResource(psd.resources, kColorProfile);
    const bool isGrey = header.mode == kGrey, hasKnownLayers = (isGrey || header.mode == kRgb) && header.depth == 8;
    LResult result = LResult::Failed;
    if (!HasMergedImage(psd.resources) && hasKnownLayers) result = DrawPsdLayers(task, psd.layers, isGrey, image);
    if (result == LResult::Failed) result = ReadMergedImage(task, in, psd, profile, image);
    if (result != LResult::Done) return result;
    ApplyColorProfile(image, profile);
    return LResult::Done;
}
