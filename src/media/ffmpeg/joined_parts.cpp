/*
 * Finds where the clock of an MPEG file jumps, and gives each section between jumps a delay that
 * makes the times continuous. A lookup first asks a cache that is shared by the whole process and
 * guarded by a mutex. Without an entry for the file's current size and change time, a few probes
 * decide whether the file must be read completely. The result is stored even if it is null, so a
 * file with one part isn't examined again. The finished tables are searched by byte for a delay
 * and by time for an entry point, and can be exported and put back into the cache.
 */
#include "media/ffmpeg/joined_parts.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <mutex>
#include <optional>
#include <span>
#include <unordered_map>

#include "media/stream_parts.h"

namespace {

constexpr int64_t kSecond = AV_TIME_BASE;
constexpr int64_t kLongestGap = 10 * kSecond;  // longer gaps aren't caused by bad reception
// Keeps the table of entry points short in files with very frequent key frames.
constexpr int64_t kBetweenEntries = kSecond / 2;
constexpr int64_t kProbes = 64, kSmallFile = 16 << 20;  // `kSmallFile` is in bytes

// Steps from -1 s to 10 s count as continuous, so slight overlaps and short dropouts don't start a
// new part.
bool IsJump(int64_t step) { return step < -kSecond || step > kLongestGap; }

// Uses the times of one stream, since other streams may belong to other programmes with separate clocks.
const AVStream* FindLeadingStream(AVFormatContext& file) {
    const AVStream* const video = FindStream(file, AVMEDIA_TYPE_VIDEO);
    return video ? video : FindStream(file, AVMEDIA_TYPE_AUDIO);
}

// Returns the time of the stream's next packet that has one, or nothing if there is none before byte `end`.
std::optional<int64_t> ReadTime(AVFormatContext& file, const AVStream& stream, int64_t end, AVPacket& packet) {
    std::optional<int64_t> time;
    for (bool isOver = false; !time && !isOver && ffmpeg.av_read_frame(&file, &packet) >= 0;) {
        // The packet that reaches `end` is still examined before the loop stops. Packets without a
        // position have -1 and never stop it.
        isOver = packet.pos >= end;
        if (packet.stream_index == stream.index && packet.dts != AV_NOPTS_VALUE)
            time = ToMicroseconds(packet.dts, stream.time_base);
        ffmpeg.av_packet_unref(&packet);
    }
    return time;
}

// Compares the times at only a few positions, since such files may have many gigabytes.
bool MayBeJoined(const std::string& path) {
    const LInputFile file = OpenInputFile(path);
    const LFFmpegPtr<AVPacket> packet(ffmpeg.av_packet_alloc());
    const AVStream* const stream = file ? FindLeadingStream(*file) : nullptr;
    if (!stream || !packet) return false;
    const int64_t bytes = ffmpeg.avio_size(file->pb);
    // True sends the file to Measure, which reads all of it. A negative size, which reports an
    // error, takes this path too.
    if (bytes < kSmallFile) return true;
    std::vector<int64_t> times;
    for (int64_t i = 0; i < kProbes; ++i) {
        const int64_t start = bytes / kProbes * i, end = start + bytes / kProbes;
        // Seeks by byte, since a time can be ambiguous where the clock begins again.
        if (ffmpeg.av_seek_frame(file.get(), -1, start, AVSEEK_FLAG_BYTE) < 0) return false;
        if (const auto time = ReadTime(*file, *stream, end, *packet)) times.push_back(*time);
    }
    if (times.empty()) return false;
    const auto [least, greatest] = std::ranges::minmax(times);
    // The average step between probes, which widens the limit for forward jumps. If the times span
    // 6400 s, it is 100 s, and only steps above 10 + 4 * 100 = 410 s are suspicious. Backward
    // steps need no such allowance: more than one second suffices.
    const int64_t usual = (greatest - least) / kProbes;
    return std::ranges::adjacent_find(times, [&](int64_t time, int64_t next) {
               return next < time - kSecond || next > time + kLongestGap + 4 * usual;
           }) != times.end();
}

struct FileVersion {
    explicit FileVersion(const std::string& path) {
        // With an error code, both calls return fixed values on failure instead of throwing.
        std::error_code error;
        bytes = std::filesystem::file_size(path, error);
        changedAt = std::filesystem::last_write_time(path, error);
    }
    bool operator==(const FileVersion&) const = default;

    uintmax_t bytes = 0;
    std::filesystem::file_time_type changedAt;
};

// Results are remembered, since several decoders open the same file.
class KnownFiles {
public:
    static KnownFiles& Get() {
        static KnownFiles instance;
        return instance;
    }

    struct File {
        FileVersion version;
        std::shared_ptr<const LJoinedParts> parts;  // null: there is only one
    };
    // Nothing means that the file is unknown or has changed; an entry with null `parts` means that
    // it is known to have one part.
    std::optional<File> Find(const std::string& path) {
        // Reads from the disk before locking, so that other threads needn't wait for it.
        const FileVersion version(path);
        const std::lock_guard guard(lock_);
        const auto file = files_.find(path);
        return file != files_.end() && file->second.version == version ? std::optional(file->second) : std::nullopt;
    }
    void Add(const std::string& path, File file) {
        const std::lock_guard guard(lock_);
        files_.insert_or_assign(path, std::move(file));
    }

private:
    std::mutex lock_;
    std::unordered_map<std::string, File> files_;
};

}  // namespace

// An empty result means unknown. A file with one part yields the header of an empty table, 24
// bytes, so that the two cases stay distinct.
std::string GetStreamParts(const std::string& path) {
    const auto known = KnownFiles::Get().Find(path);
    if (!known) return "";
    return known->parts ? known->parts->Write() : LJoinedParts().Write();
}

// The entry gets the file's present version, so `parts` must have been obtained from the same
// contents.
void SetStreamParts(const std::string& path, std::string_view parts) {
    const auto read = std::make_shared<LJoinedParts>();
    if (read->Read(parts)) KnownFiles::Get().Add(path, {FileVersion(path), read->HasSeveral() ? read : nullptr});
}

std::shared_ptr<const LJoinedParts> LJoinedParts::Find(const std::string& path, const AVFormatContext& file) {
    const std::string_view format = file.iformat->name;
    if (format != "mpeg" && format != "mpegts") return nullptr;
    if (const auto known = KnownFiles::Get().Find(path)) return known->parts;
    // Taken before measuring: if the file changes meanwhile, the entry won't match at the next
    // lookup and the file is measured again. The lock isn't held here, so two threads may measure
    // the same file; the later result replaces the earlier one.
    const FileVersion version(path);
    auto parts = std::make_shared<LJoinedParts>();
    if (!MayBeJoined(path) || !parts->Measure(path)) parts = nullptr;
    KnownFiles::Get().Add(path, {version, parts});
    return parts;
}

// The span, the number of parts, the parts, the entry points: all as 64 bits, in this machine's order.
std::string LJoinedParts::Write() const {
    // The count in the third number tells Read where the parts end. Two parts and three entry
    // points give 3 + 4 + 6 = 13 numbers, or 104 bytes.
    std::vector<int64_t> numbers = {span_.start, span_.end, std::ssize(parts_)};
    for (const Part& part : parts_) numbers.insert(numbers.end(), {part.place, part.delay});
    for (const EntryPoint& entry : entries_) numbers.insert(numbers.end(), {entry.time, entry.place});
    return {reinterpret_cast<const char*>(numbers.data()), numbers.size() * sizeof(int64_t)};
}

// Appends to the tables, so it must be called on a new object. Only the length of the header is
// checked; an incomplete number or pair at the end is ignored.
bool LJoinedParts::Read(std::string_view bytes) {
    constexpr int64_t kHeader = 3;
    std::vector<int64_t> numbers(bytes.size() / sizeof(int64_t));
    if (std::ssize(numbers) < kHeader) return false;
    // Copied, because the bytes of a string view needn't be aligned for 64-bit numbers.
    std::memcpy(numbers.data(), bytes.data(), numbers.size() * sizeof(int64_t));
    span_ = {numbers[0], numbers[1]};
    const std::span<const int64_t> pairs = std::span(numbers).subspan(kHeader);
    for (size_t i = 0; i + 1 < pairs.size(); i += 2) {
        if (std::ssize(parts_) < numbers[2]) {
            parts_.push_back({pairs[i], pairs[i + 1]});
        } else {
            entries_.push_back({pairs[i], pairs[i + 1]});
        }
    }
    return true;
}

int64_t LJoinedParts::GetDelay(int64_t place) const {
    // Finds the last part that starts at or before `place`, which requires ascending places. With
    // parts at bytes 0 and 5000, byte 4999 belongs to the first and byte 5000 to the second.
    const auto after = std::ranges::upper_bound(parts_, place, {}, &Part::place);
    return after == parts_.begin() ? 0 : (after - 1)->delay;
}

int64_t LJoinedParts::FindPlaceBefore(int64_t time) const {
    // Measure adds only entries later than the last one, so the times ascend. Before the first
    // entry, decoding starts at byte 0.
    const auto after = std::ranges::upper_bound(entries_, time, {}, &EntryPoint::time);
    return after == entries_.begin() ? 0 : (after - 1)->place;
}

// Returns false if the file has only one part.
bool LJoinedParts::Measure(const std::string& path) {
    struct Stream {
        int64_t place = 0;           // the position of the last packet that has one
        std::optional<int64_t> end;  // the end time of the last packet
    };
    const LInputFile file = OpenInputFile(path);
    const LFFmpegPtr<AVPacket> packet(ffmpeg.av_packet_alloc());
    const AVStream* const leading = file ? FindLeadingStream(*file) : nullptr;
    if (!leading || !packet) return false;
    std::vector<Stream> streams;
    parts_ = {{0, 0}};
    // Reversed limits, so that the first packet sets both.
    span_ = {INT64_MAX, INT64_MIN};
    // Releasing the packet in the loop header also covers `continue`.
    for (; ffmpeg.av_read_frame(file.get(), packet.get()) >= 0; ffmpeg.av_packet_unref(packet.get())) {
        const AVStream& from = *file->streams[packet->stream_index];
        const AVMediaType type = from.codecpar->codec_type;
        if (packet->dts == AV_NOPTS_VALUE || (type != AVMEDIA_TYPE_VIDEO && type != AVMEDIA_TYPE_AUDIO)) continue;
        // FFmpeg may discover further streams while it reads these formats.
        streams.resize(file->nb_streams);
        Stream& stream = streams[static_cast<size_t>(packet->stream_index)];
        if (packet->pos >= 0) stream.place = packet->pos;

        const int64_t time = ToMicroseconds(packet->dts, from.time_base);
        const int64_t shown = packet->pts == AV_NOPTS_VALUE ? time : ToMicroseconds(packet->pts, from.time_base);
        const int64_t duration = ToMicroseconds(packet->duration, from.time_base);
        // Chosen by position and not by the latest part, since packets of different streams aren't
        // read strictly in the order of their bytes.
        int64_t delay = GetDelay(stream.place);
        // Each stream is compared with its own previous end. If video ended at 100 s and its next
        // packet, at byte 5000, has time 0, the step is -100 s. A part is then added at byte 5000
        // with a delay of 100 s.
        if (stream.end && IsJump(time + delay - *stream.end)) {
            // Continues the example: a sound packet with time 0 at byte 4900 comes later and still
            // gets delay 0. With the new delay it follows its stream's end at 100 s, so the part's
            // start moves back to 4900.
            if (!IsJump(time + parts_.back().delay - *stream.end)) {
                // A packet of another stream was read earlier, although it lies after this one.
                parts_.back().place = stream.place;
            } else if (stream.place > parts_.back().place) {
                // Places the packet at the end of everything seen so far, in whichever stream that
                // was.
                parts_.push_back({stream.place, span_.end - shown});
            }
            delay = parts_.back().delay;
        }
        // Continuity is judged by decoding times, which don't go back and forth as display times
        // do when frames are reordered. The span and the entry points use display times.
        stream.end = time + delay + duration;
        span_ = {std::min(span_.start, shown + delay), std::max(span_.end, shown + delay + duration)};
        // An entry point needs a key frame, where decoding can start, and a known byte.
        const bool isEntry = &from == leading && packet->flags & AV_PKT_FLAG_KEY && packet->pos >= 0;
        if (isEntry && (entries_.empty() || shown + delay > entries_.back().time + kBetweenEntries))
            entries_.push_back({shown + delay, packet->pos});
    }
    return HasSeveral();
}
