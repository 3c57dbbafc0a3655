/*
 * Reads a transport stream once from start to end, notes the entry points, the time span of the
 * video and the number of packets, and turns these into the blocks of a clip information file.
 * ReadStream has to finish first, since the blocks for the clip, the sequence and the entries use
 * what it collected. If it fails or is cancelled, the output file isn't touched.
 */
#include "media/bluray_clip_info.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "corelib/files/file.h"
#include "media/bluray_format.h"

namespace {

constexpr size_t kPacketBytes = 192;  // a packet of a transport stream, with a time stamp before it
constexpr size_t kPacketsAtOnce = 8192;
constexpr uint32_t kMapId = 0x0100;

// A point at which playback can start.
struct EntryPoint {
    int64_t time;     // in 1/90000 s
    uint32_t packet;  // the index of the packet in the file
};

struct StreamContent {
    std::vector<EntryPoint> entries;
    int64_t firstTime = 0, lastTime = 0;  // the times of the first and last frame, in 1/90000 s
    uint32_t packets = 0;
};

// Returns the time of the frame that begins in the packet.
std::optional<int64_t> PictureTime(const uint8_t* packet) {
    const uint8_t* const header = packet + 4;
    const uint32_t id = (header[1] & 0x1F) << 8 | header[2];
    const bool begins = header[1] & 0x40, hasFields = header[3] & 0x20, hasContent = header[3] & 0x10;
    // Counted from the time stamp: 4 + 4 bytes, and with extra fields also their length byte and
    // that length. A length of 7 puts the content at 16.
    const size_t start = hasFields ? 9 + header[4] : 8;
    // The last condition keeps at[13] inside the packet.
    if (header[0] != 0x47 || id != kBlurayVideoId || !begins || !hasContent || start + 14 > kPacketBytes) return {};
    const uint8_t* const at = packet + start;
    if (at[0] != 0 || at[1] != 0 || at[2] != 1 || !(at[7] & 0x80)) return {};
    // The 33 bits come in pieces of 3, 8, 7, 8 and 7, and the shifts drop the marker bits between
    // them. The hexadecimal bytes 21 00 05 BF 21 give 65536 + 24448 + 16 = 90000, which is one
    // second.
    return int64_t{at[9] >> 1 & 7} << 30 | at[10] << 22 | (at[11] >> 1) << 15 | at[12] << 7 | at[13] >> 1;
}

bool IsEntryPoint(const uint8_t* packet) {
    const bool hasFlags = packet[7] & 0x20 && packet[8] > 0;
    return hasFlags && packet[9] & 0x40;  // the flag "random access"
}

LResult ReadStream(LTaskContext& task, const std::string& path, StreamContent& content) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return LResult::Failed;
    std::vector<uint8_t> packets(kPacketBytes * kPacketsAtOnce);
    // An incomplete packet at the end of the file is dropped by the division, and a count of zero
    // ends the loop.
    while (const size_t count = file.ReadBytes(packets.data(), packets.size()) / kPacketBytes) {
        if (task.ShouldStop()) return LResult::Cancelled;
        for (size_t i = 0; i < count; ++i, ++content.packets) {
            const uint8_t* const packet = packets.data() + i * kPacketBytes;
            const auto time = PictureTime(packet);
            if (!time) continue;
            if (IsEntryPoint(packet)) content.entries.push_back({*time, content.packets});
            if (content.firstTime == 0) content.firstTime = content.lastTime = *time;
            // Frames are stored in decoding order, so their times can go back, and both ends need
            // a comparison with each frame.
            content.firstTime = std::min(content.firstTime, *time);
            content.lastTime = std::max(content.lastTime, *time);
        }
    }
    return content.entries.empty() ? LResult::Failed : LResult::Done;
}

std::string ClipBlock(const StreamContent& content) {
    const int64_t ticks = std::max<int64_t>(content.lastTime - content.firstTime, 1);
    // The time stamps don't count, hence 188 bytes instead of 192. For example, 1000000 packets in
    // 900000 ticks, or 10 s, give 18800000 bytes a second.
    const auto bytesASecond = static_cast<uint32_t>(int64_t{content.packets} * 188 * 90000 / ticks);
    LBlurayBlock block;
    block.Add({0}, 2).Add({1, 1}, 1).Add({0, bytesASecond, content.packets}, 4).Zeros(128);
    return block.Add({30}, 2).Add({0x80}, 1).Add("HDMV").Zeros(25).WithLength();
}

std::string SequenceBlock(const StreamContent& content, double frameRate) {
    // The last time is the start of a frame, so the duration of one frame is added: 3600 ticks at
    // 25 frames a second. The rate must not be zero.
    const int64_t end = content.lastTime + std::llround(90000 / frameRate);
    LBlurayBlock block;
    block.Add({0, 1}, 1).Add({0}, 4).Add({1, 0}, 1).Add({kBlurayVideoId}, 2);
    block.Add({0, static_cast<uint32_t>(content.firstTime / 2), static_cast<uint32_t>(end / 2)}, 4);  // in 1/45000 s
    return block.WithLength();
}

std::string ProgramBlock(double frameRate) {
    constexpr size_t kStreamBytes = 21;
    LBlurayBlock block;
    block.Add({0, 1}, 1).Add({0}, 4).Add({kMapId}, 2).Add({2, 0}, 1);
    block.Add({kBlurayVideoId}, 2)
        .Add({kStreamBytes, kBlurayH264, GetBlurayPictureCode(frameRate), 0x30}, 1)
        .Zeros(kStreamBytes - 3);
    block.Add({kBluraySoundId}, 2)
        .Add({kStreamBytes, kBlurayPcm, kBlurayStereo48}, 1)
        .Add("eng")
        .Zeros(kStreamBytes - 5);
    return block.WithLength();
}

// Writes two tables. Each entry of the first one contains the high bits for several entries of the second one.
std::string EntryBlock(const std::vector<EntryPoint>& entries) {
    LBlurayBlock coarse, fine;
    uint32_t coarseCount = 0;
    for (size_t i = 0; i < entries.size(); ++i) {
        const auto [time, packet] = entries[i];
        const auto high = [](const EntryPoint& entry) { return std::pair(entry.time >> 19, entry.packet >> 17); };
        if (i == 0 || high(entries[i - 1]) != high(entries[i])) {
            // The upper 18 bits hold the index of the first fine entry that belongs to this one,
            // the lower 14 bits hold the time from bit 19 on. The packet follows in full.
            coarse.Add({static_cast<uint32_t>(i) << 14 | (static_cast<uint32_t>(time >> 19) & 0x3FFF), packet}, 4);
            ++coarseCount;
        }
        fine.Add({1u << 28 | (static_cast<uint32_t>(time >> 9) & 0x7FF) << 17 | (packet & 0x1FFFF)}, 4);
    }
    const auto fineCount = static_cast<uint32_t>(entries.size());
    LBlurayBlock block;
    block.Add({1}, 2).Add({0, 1}, 1).Add({kBlurayVideoId}, 2);
    // 10 bits with 0, 4 bits with 1, then both counts with 16 and 18 bits.
    const uint64_t counts = uint64_t{1} << 34 | uint64_t{coarseCount} << 18 | fineCount;
    // 14 is the distance from the bytes 0, 1 above to the first table: 2 + 2 + 6 + 4. The last
    // number is the distance from itself to the second table, so 3 coarse entries of 8 bytes give
    // 28.
    block.Add({static_cast<uint32_t>(counts >> 32)}, 2)
        .Add({static_cast<uint32_t>(counts), 14, 4 + 8 * coarseCount}, 4);
    return block.Add(coarse.Bytes()).Add(fine.Bytes()).WithLength();
}

}  // namespace

LResult WriteClipInformation(LTaskContext& task, const std::string& stream, double frameRate, const std::string& path) {
    StreamContent content;
    const LResult read = ReadStream(task, stream, content);
    if (read != LResult::Done) return read;
    const std::string blocks[] = {ClipBlock(content), SequenceBlock(content, frameRate), ProgramBlock(frameRate),
                                  EntryBlock(content.entries), std::string(4, '\0')};
    constexpr uint32_t kHeaderBytes = 40;
    std::string file = "HDMV0200";
    uint32_t start = kHeaderBytes;
    // The first block begins right after the header, so only the starts of the other four are
    // written.
    for (size_t i = 0; i < 4; ++i) AppendBig(file, start += static_cast<uint32_t>(blocks[i].size()), 4);
    file.resize(kHeaderBytes);
    for (const std::string& block : blocks) file += block;
    return WriteWholeFile(path, file) ? LResult::Done : LResult::Failed;
}
