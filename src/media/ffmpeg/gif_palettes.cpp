/*
 * Moves the palette of a GIF header into the images that have none of their own. The header comes
 * only with some packets, so its palette is kept in the object for later calls. The edits are made
 * on a copy of the bytes, which replaces the packet's data at the end.
 */
#include "media/ffmpeg/gif_palettes.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr size_t kHeaderBytes = 13, kFlagsInHeader = 10;  // the palette follows
constexpr size_t kImageBytes = 10, kFlagsInImage = 9;
constexpr uint8_t kHasPalette = 0x80, kPaletteSize = 7;
constexpr char kExtension = 0x21, kImage = 0x2C;

// The lowest three bits n mean 2 << n colours of 3 bytes: n = 7 gives 6 << 7 = 768 bytes.
size_t PaletteBytes(char flags) { return flags & kHasPalette ? size_t{6} << (flags & kPaletteSize) : 0; }

// The place of the image in the packet; npos if there is none.
size_t FindImage(std::string_view bytes, size_t at) {
    while (at < bytes.size() && bytes[at] == kExtension) {
        // Skips the two bytes that start an extension, then its blocks, which begin with their
        // length; length 0 ends them. Without the cast, lengths above 127 could be negative.
        for (at += 2; at < bytes.size() && bytes[at] != 0; at += static_cast<uint8_t>(bytes[at]) + size_t{1}) {
        }
        ++at;
    }
    return at + kImageBytes <= bytes.size() && bytes[at] == kImage ? at : std::string_view::npos;
}

}  // namespace

void LGifPalettes::Separate(AVPacket& packet) {
    std::string bytes(reinterpret_cast<const char*>(packet.data), static_cast<size_t>(packet.size));
    size_t at = 0;
    if (bytes.starts_with("GIF8") && bytes.size() >= kHeaderBytes) {
        at = kHeaderBytes;
        shared_ = bytes.substr(at, PaletteBytes(bytes[kFlagsInHeader]));
        bytes.erase(at, shared_.size());
        bytes[kFlagsInHeader] = static_cast<char>(bytes[kFlagsInHeader] & ~kHasPalette);
    }
    at = FindImage(bytes, at);
    if (at == std::string::npos || shared_.empty()) return;
    char& flags = bytes[at + kFlagsInImage];
    if (!(flags & kHasPalette)) {
        int size = 0;
        while (size_t{6} << size < shared_.size()) ++size;
        flags = static_cast<char>((flags & ~kPaletteSize) | kHasPalette | size);
        bytes.insert(at + kImageBytes, shared_);
    }
    const int added = std::max(static_cast<int>(bytes.size()) - packet.size, 0);
    if (ffmpeg.av_grow_packet(&packet, added) < 0) return;
    // If the image had its own palette, the packet gets shorter by the header's, and the rest is
    // zeroed.
    std::fill(std::ranges::copy(bytes, packet.data).out, packet.data + packet.size, 0);
    packet.size = static_cast<int>(bytes.size());
}
