/*
 * Builds a clip information file in memory from one pass over a transport stream, and writes it in
 * a single step at the end. The pass collects a StreamContent, from which separate functions
 * derive the blocks; the block for the streams needs only the frame rate. The order of the blocks
 * is fixed, because the header lists where they start.
 */
#include "media/clip_info.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"

namespace {

constexpr size_t kPacketBytes = 192;  // of a transport stream, with its time in front
constexpr size_t kPacketsAtOnce = 8192;
constexpr int kVideoId = 0x1011, kSoundId = 0x1100, kMapId = 0x0100;

// Places where a player can start.
struct EntryPoint {
    int64_t time;     // of 90 kHz
    uint32_t packet;  // its number in the file
};

struct StreamContent {
    std::vector<EntryPoint> entries;
    int64_t firstTime = 0, lastTime = 0;  // of pictures, 90 kHz
    uint32_t packets = 0;
};

// When the picture is shown that begins in the packet.
std::optional<int64_t> PictureTime(const uint8_t* packet) {
    const uint8_t* const header = packet + 4;
    const int id = (header[1] & 0x1F) << 8 | header[2];
    const bool begins = header[1] & 0x40, hasFields = header[3] & 0x20, hasContent = header[3] & 0x10;
    // The content follows the 4 bytes of time and 4 bytes of header. If there are fields, their
    // length byte and the fields themselves come in between.
    const size_t start = hasFields ? 9 + header[4] : 8;
    if (header[0] != 0x47 || id != kVideoId || !begins || !hasContent || start + 14 > kPacketBytes) return {};
    const uint8_t* const at = packet + start;
    // Content without the start code 0, 0, 1, or without the flag for a time, gives no result, and
    // the caller skips the packet.
    if (at[0] != 0 || at[1] != 0 || at[2] != 1 || !(at[7] & 0x80)) return {};
    return int64_t{at[9] >> 1 & 7} << 30 | at[10] << 22 | (at[11] >> 1) << 15 | at[12] << 7 | at[13] >> 1;
}

bool IsEntryPoint(const uint8_t* packet) {
    // The length must be above 0, or packet[9] wouldn't be the byte with the flags. The id isn't
    // tested here, so PictureTime has to accept the packet first.
    return packet[7] & 0x20 && packet[8] > 0 && packet[9] & 0x40;  // its fields say so
}

bool ReadStream(const std::string& path, StreamContent& content) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return false;
    std::vector<uint8_t> packets(kPacketBytes * kPacketsAtOnce);
    while (const size_t count = file.ReadBytes(packets.data(), packets.size()) / kPacketBytes) {
        for (size_t i = 0; i < count; ++i, ++content.packets) {
            const uint8_t* const packet = packets.data() + i * kPacketBytes;
            const auto time = PictureTime(packet);
            if (!time) continue;
            // The number runs on across all reads, so it counts from the start of the file and not
            // of the buffer.
            if (IsEntryPoint(packet)) content.entries.push_back({*time, content.packets});
            if (content.firstTime == 0) content.firstTime = content.lastTime = *time;
            content.firstTime = std::min(content.firstTime, *time);
            content.lastTime = std::max(content.lastTime, *time);
        }
    }
    return !content.entries.empty();
}

// Collects the bytes of one block, numbers with the high byte first. The methods return the block
// itself, so that calls can be chained in the order of the file.
class Block {
public:
    Block& Add(std::initializer_list<uint32_t> values, int bytes) {
        for (const uint32_t value : values) AppendBig(bytes_, value, bytes);
        return *this;
    }
    Block& Add(std::string_view text) {
        bytes_ += text;
        return *this;
    }
    Block& Zeros(size_t count) {
        bytes_.append(count, '\0');
        return *this;
    }
    const std::string& Bytes() const { return bytes_; }
    // The length doesn't include its own 4 bytes: a block of 6 bytes becomes 10, beginning with 0,
    // 0, 0, 6.
    std::string WithLength() const {
        std::string block;
        AppendBig(block, static_cast<uint32_t>(bytes_.size()), 4);
        return block + bytes_;
    }

private:
    std::string bytes_;
};

std::string ClipBlock(const StreamContent& content) {
    // At least 1, since a stream with a single picture would otherwise cause a division by zero.
    const int64_t ticks = std::max<int64_t>(content.lastTime - content.firstTime, 1);
    const auto bytesASecond = static_cast<uint32_t>(int64_t{content.packets} * 188 * 90000 / ticks);
    Block block;
    block.Add({0}, 2).Add({1, 1}, 1).Add({0, bytesASecond, content.packets}, 4).Zeros(128);
    // 30 is the size of the rest: 1 + 4 + 25 bytes.
    return block.Add({30}, 2).Add({0x80}, 1).Add("HDMV").Zeros(25).WithLength();
}

std::string SequenceBlock(const StreamContent& content, double frameRate) {
    const int64_t end = content.lastTime + std::llround(90000 / frameRate);
    Block block;
    block.Add({0, 1}, 1).Add({0}, 4).Add({1, 0}, 1).Add({kVideoId}, 2);
    // Halving makes times of 33 bits fit into 32.
    block.Add({0, static_cast<uint32_t>(content.firstTime / 2), static_cast<uint32_t>(end / 2)}, 4);  // of 45 kHz
    return block.WithLength();
}

std::string ProgramBlock(double frameRate) {
    // The tolerance accepts a rounded 23.976 for 24000 / 1001, but keeps 24 apart, which gets the
    // code 0.
    const auto isRate = [&](double rate) { return std::abs(frameRate - rate) < 0.001; };
    const uint32_t rate = isRate(24000 / 1001.0) ? 1 : isRate(25) ? 3 : isRate(30000 / 1001.0) ? 4 : 0;
    const uint32_t format = frameRate < 24.999 ? 6 : 4;  // 1080 rows, whole or by halves
    // The size without the length byte itself. The zeros fill up the rest: 3 + 18 bytes for the
    // video, 2 + 3 + 16 for the sound. Whoever adds a value has to reduce the zeros.
    constexpr size_t kStreamBytes = 21;
    Block block;
    block.Add({0, 1}, 1).Add({0}, 4).Add({kMapId}, 2).Add({2, 0}, 1);
    block.Add({kVideoId}, 2).Add({kStreamBytes, 0x1B, format << 4 | rate, 0x30}, 1).Zeros(kStreamBytes - 3);
    block.Add({kSoundId}, 2).Add({kStreamBytes, 0x80, 0x31}, 1).Add("eng").Zeros(kStreamBytes - 5);
    return block.WithLength();
}

// Two tables: each entry of the first holds the high bits of several entries of the second.
std::string EntryBlock(const std::vector<EntryPoint>& entries) {
    Block coarse, fine;
    uint32_t coarseCount = 0;
    for (size_t i = 0; i < entries.size(); ++i) {
        const auto [time, packet] = entries[i];
        // A new coarse entry is due as soon as either part changes, because the fine entries keep
        // only the low bits of both.
        const auto high = [](const EntryPoint& entry) { return std::pair(entry.time >> 19, entry.packet >> 17); };
        if (i == 0 || high(entries[i - 1]) != high(entries[i])) {
            coarse.Add({static_cast<uint32_t>(i) << 14 | (static_cast<uint32_t>(time >> 19) & 0x3FFF), packet}, 4);
            ++coarseCount;
        }
        // 4 + 11 + 17 bits. For time 900000 and packet 200000, the fine entry holds 900000 >> 9 =
        // 1757 and 200000 - 131072 = 68928; the coarse one supplies the missing 131072. Times are
        // cut to steps of 512 ticks.
        fine.Add({1u << 28 | (static_cast<uint32_t>(time >> 9) & 0x7FF) << 17 | (packet & 0x1FFFF)}, 4);
    }
    const auto fineCount = static_cast<uint32_t>(entries.size());
    Block block;
    block.Add({1}, 2).Add({0, 1}, 1).Add({kVideoId}, 2);
    // 10 bits 0, 4 bits 1, 16 bits and 18 bits for both counts
    const uint64_t counts = uint64_t{1} << 34 | uint64_t{coarseCount} << 18 | fineCount;
    // The 48 bits are written as 2 and 4 bytes. The last number leads from its own position to the
    // fine table: its 4 bytes, then 8 for each coarse entry.
    block.Add({static_cast<uint32_t>(counts >> 32)}, 2)
        .Add({static_cast<uint32_t>(counts), 14, 4 + 8 * coarseCount}, 4);
    return block.Add(coarse.Bytes()).Add(fine.Bytes()).WithLength();
}

}  // namespace

bool WriteClipInformation(const std::string& stream, double frameRate, const std::string& path) {
    StreamContent content;
    if (!ReadStream(stream, content)) return false;
    const std::string blocks[] = {ClipBlock(content), SequenceBlock(content, frameRate), ProgramBlock(frameRate),
                                  EntryBlock(content.entries), std::string(4, '\0')};
    constexpr uint32_t kHeaderBytes = 40;
    std::string file = "HDMV0200";
    uint32_t start = kHeaderBytes;
    // `start` grows before it is written, so the list begins with the second block. The first one
    // is known to follow the header.
    for (size_t i = 0; i < 4; ++i) AppendBig(file, start += static_cast<uint32_t>(blocks[i].size()), 4);
    // Text and starts take 8 + 16 bytes; zeros fill the header up to 40, on which the starts above
    // rely.
    file.resize(kHeaderBytes);
    for (const std::string& block : blocks) file += block;
    return WriteWholeFile(path, file);
}
