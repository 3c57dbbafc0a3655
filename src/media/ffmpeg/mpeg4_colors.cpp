#include "media/ffmpeg/mpeg4_colors.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr int kAddedBytes = 4;
constexpr uint8_t kWithColors = 0x1D;  // the last byte of the header if the colours follow

// Returns the place for the colours, or 0 if there is no header.
int FindPlace(const uint8_t* data, int size) {
    constexpr std::string_view kStart("\0\0\1\xB5", 4);
    constexpr int kFarthest = 64, kHeader = 6;
    const std::string_view begin(reinterpret_cast<const char*>(data), static_cast<size_t>(std::min(size, kFarthest)));
    const size_t start = begin.find(kStart);
    return start != std::string_view::npos && start + kHeader <= begin.size() ? static_cast<int>(start) + kHeader : 0;
}

// `data` has room for the added bytes behind `size`.
void Insert(uint8_t* data, int size, int place, AVColorSpace colors) {
    std::copy_backward(data + place, data + size, data + size + kAddedBytes);
    data[place - 1] = kWithColors;
    // The primary colours and the transfer function have the same numbers as the matrix.
    const auto number = static_cast<uint32_t>(colors);
    const uint32_t bits = 1u << 30 | number << 22 | number << 14 | number << 6 | 0x1F;
    for (int i = 0; i < kAddedBytes; ++i) data[place + i] = static_cast<uint8_t>(bits >> (24 - 8 * i));
}

}  // namespace

bool AddMpeg4Colors(AVCodecContext& encoder) {
    const int size = encoder.extradata_size, place = FindPlace(encoder.extradata, size);
    if (place == 0) return true;
    auto* const data =
        static_cast<uint8_t*>(ffmpeg.av_malloc(static_cast<size_t>(size) + kAddedBytes + AV_INPUT_BUFFER_PADDING_SIZE));
    if (!data) return false;
    std::fill_n(std::copy_n(encoder.extradata, size, data), kAddedBytes + AV_INPUT_BUFFER_PADDING_SIZE, 0);
    Insert(data, size, place, encoder.colorspace);
    ffmpeg.av_freep(static_cast<void*>(&encoder.extradata));
    encoder.extradata = data;
    encoder.extradata_size = size + kAddedBytes;
    return true;
}

bool AddMpeg4Colors(AVPacket& packet, AVColorSpace colors) {
    const int size = packet.size, place = FindPlace(packet.data, size);
    if (place == 0) return true;
    if (ffmpeg.av_grow_packet(&packet, kAddedBytes) < 0) return false;
    Insert(packet.data, size, place, colors);
    return true;
}
