/*
 * Converts an animated WebP into an animated PNG. Each frame is decoded and encoded as a PNG of
 * its own, from which only the compressed pixels are taken and wrapped into new chunks. The first
 * frame also provides the image header. The result is collected in memory and saved at the end, so
 * a failed or cancelled conversion writes nothing.
 */
#include "imagecodecs/moving_webp.h"

#include <algorithm>
#include <array>

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "imagecodecs/formats.h"
#include "imagecodecs/webp_frames.h"

namespace {

constexpr std::string_view kPngStart = "\x89PNG\r\n\x1A\n";
constexpr uint32_t kShortestMs = 11, kUsualMs = 100;  // browsers show shorter frames for a tenth of a second
constexpr uint32_t kLongestMs = 0xFFFF;               // in a PNG file

// The CRC-32 that PNG requires, one byte at a time. The table holds the effect of each byte value
// and is built at the first call.
uint32_t GetChecksum(std::string_view bytes) {
    static const auto table = [] {
        std::array<uint32_t, 256> made;
        for (uint32_t i = 0; i < made.size(); ++i) {
            made[i] = i;
            for (int bit = 0; bit < 8; ++bit) made[i] = made[i] >> 1 ^ (made[i] & 1 ? 0xEDB88320 : 0);
        }
        return made;
    }();
    uint32_t sum = 0xFFFFFFFF;
    for (const char byte : bytes) sum = table[(sum ^ static_cast<uint8_t>(byte)) & 255] ^ sum >> 8;
    return ~sum;
}

void AppendChunk(std::string& png, const std::string& nameAndContent) {
    // The length leaves out the 4 bytes of the name, while the checksum covers them. The argument
    // must therefore have at least these 4 bytes.
    AppendBig(png, static_cast<uint32_t>(nameAndContent.size() - 4), 4);
    png += nameAndContent;
    AppendBig(png, GetChecksum(nameAndContent), 4);
}

// The content of all chunks with that name.
std::string JoinChunks(std::string_view png, std::string_view name) {
    std::string joined;
    LByteReader chunks(png);
    // `chunk` starts at the name, after the length has been read. The skip covers the content, the
    // name and the checksum, and is computed in 64 bits so that a huge length can't wrap around.
    // Pixels may be spread over several chunks that form a single stream, hence the joining.
    for (chunks.Skip(kPngStart.size()); chunks.Left() > 8;) {
        const uint32_t bytes = chunks.Big(4);
        const std::string_view chunk = png.substr(png.size() - chunks.Left());
        if (chunk.starts_with(name)) joined += chunk.substr(4, bytes);
        chunks.Skip(uint64_t{bytes} + 8);
    }
    return joined;
}

// Both formats place, mix and clear frames in the same way.
std::string DescribeFrame(const LWebpFrame& frame, uint32_t number, const LImageBuffer& image, bool isFirst) {
    std::string text = "fcTL";
    AppendBig(text, number, 4);
    AppendBig(text, static_cast<uint32_t>(image.GetWidth()), 4);
    AppendBig(text, static_cast<uint32_t>(image.GetHeight()), 4);
    // The first image is already the complete picture, so it is placed at the corner and replaces
    // what is below, whatever its frame says.
    AppendBig(text, isFirst ? 0 : frame.x, 4);
    AppendBig(text, isFirst ? 0 : frame.y, 4);
    // Numerator and denominator of a duration in seconds. With 1000 below, the number above is in
    // milliseconds: 5 becomes 100, and 70000 becomes 65535.
    AppendBig(text, frame.milliseconds < kShortestMs ? kUsualMs : std::min(frame.milliseconds, kLongestMs), 2);
    AppendBig(text, 1000, 2);
    AppendBig(text, frame.isCleared, 1);
    AppendBig(text, frame.isMixed && !isFirst, 1);
    return text;
}

}  // namespace

bool IsMovingWebp(const std::string& path) {
    constexpr size_t startBytes = 21, flagsAt = 20;
    constexpr char moves = 2;
    LFile file;
    std::string start(startBytes, '\0');
    // The flags follow 12 bytes of file header and 8 of chunk header. A file with fewer than 21
    // bytes counts as not moving.
    return file.Open(path, LFile::Read) && file.ReadBytes(start.data(), startBytes) == startBytes &&
           start.starts_with("RIFF") && start.substr(8, 8) == "WEBPVP8X" && start[flagsAt] & moves;
}

LResult ConvertMovingWebp(LTaskContext& task, const std::string& path, const std::string& apng) {
    const std::optional<std::string> file = ReadWholeFile(path);
    const std::vector<LWebpFrame> frames = file ? ListWebpFrames(*file) : std::vector<LWebpFrame>();
    // Also catches a file that can't be read, whose list is empty, so `file` has a value from here
    // on.
    if (frames.size() < 2) return LResult::Failed;
    std::string made(kPngStart);
    uint32_t number = 0;
    for (size_t i = 0; i < frames.size(); ++i) {
        LRangeTaskContext part(task, static_cast<double>(i) / static_cast<double>(frames.size()),
                               1.0 / static_cast<double>(frames.size()));
        LImageBuffer image;
        std::string png;
        // The first image covers the whole animation.
        LResult result = i == 0 ? DecodeWebpImage(part, *file, image) : DecodeWebpFrame(part, frames[i], image);
        if (result == LResult::Done) result = EncodePng(part, image, {}, png);
        if (result != LResult::Done) return result;
        if (i == 0) {
            AppendChunk(made, "IHDR" + JoinChunks(png, "IHDR"));
            std::string count = "acTL";
            AppendBig(count, static_cast<uint32_t>(frames.size()), 4);
            // Zero repetitions stand for an endless loop.
            AppendBig(count, 0, 4);
            AppendChunk(made, count);
        }
        // Descriptions and later pixels share one sequence of numbers: 0 for the first frame, 1
        // and 2 for the second, 3 and 4 for the third. The pixels of the first frame go into an
        // ordinary IDAT without a number, so viewers that don't know animations show it as a still
        // image.
        AppendChunk(made, DescribeFrame(frames[i], number++, image, i == 0));
        std::string pixels = i == 0 ? "IDAT" : "fdAT";
        if (i > 0) AppendBig(pixels, number++, 4);
        AppendChunk(made, pixels + JoinChunks(png, "IDAT"));
    }
    AppendChunk(made, "IEND");
    return WriteWholeFile(apng, made) ? LResult::Done : LResult::Failed;
}
