/*
 * Reads the packs of a DVD title into a table of its units, and rewrites the navigation pack of
 * each unit to match that table. ScanVobFiles passes the packs to a UnitScanner, which notes where
 * units start and where their sound, video and reference pictures lie. UpdateVobNavPacks assigns
 * cells by the chapters; then, for each unit, LNavPack reads the pack, UnitDescription fills it
 * and LNavPack writes it back. The scan must come first, and the files must keep their layout in
 * between. Sectors count through all files of a title, whereas file offsets start anew in each.
 */
#include "media/nav_packs.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "corelib/files/bytes.h"
#include "corelib/files/path.h"

namespace {

constexpr int kTicksPerMs = 90;
constexpr size_t kPciBytes = 980, kDsiBytes = 1018;  // include the byte with the type of the packet
// Counts from behind the type byte, as SetDsi does, so AddPack adds 1 to find it in the payload.
constexpr size_t kCellInDsi = 27;

std::string_view AsText(std::span<const uint8_t> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Reads a time of 33 bits. It is stored in three groups, each followed by a bit of 1.
int64_t ReadTime(LByteReader reader) {
    // The groups have 3, 15 and 15 bits. The bytes 21 00 05 BF 21 (hexadecimal) give 0, 2 and
    // 24464, thus 2 * 32768 + 24464 = 90000 ticks, or one second. `reader` is a copy, so the
    // caller still has to skip these bytes.
    const int64_t high = reader.Byte() >> 1 & 7, middle = reader.Big(2) >> 1, low = reader.Big(2) >> 1;
    return high << 30 | middle << 15 | low;
}

// Returns the time in the header, or -1, and moves the reader to the payload.
int64_t ReadPacketHeader(LByteReader& reader) {
    // The top bits 10 mark a header of MPEG-2. Its third byte tells how many bytes follow,
    // including those of the time.
    if (reader.Peek() >> 6 == 2) {
        reader.Skip(1);
        const bool hasTime = reader.Byte() & 0x80;
        const size_t size = reader.Byte();
        const int64_t time = hasTime ? ReadTime(reader) : -1;
        reader.Skip(size);
        return time;
    }
    while (reader.Peek() == 0xFF) reader.Skip(1);  // from here on, the header is that of MPEG-1
    if (reader.Peek() >> 6 == 1) reader.Skip(2);
    const int times = reader.Peek() >> 4 & 3;  // 2: only a playing time, 3: also a decoding time
    const int64_t time = times >= 2 ? ReadTime(reader) : -1;
    // Each time takes 5 bytes; without any, a single byte stands in their place.
    reader.Skip(times == 3 ? 10 : times == 2 ? 5 : 1);
    return time;
}

// Reads the packs of a title and collects its units.
class UnitScanner {
public:
    UnitScanner(double frameRate, LVobuTable& units) : frameTicks_(90000 / frameRate), units_(units) {}

    void AddPack(std::span<const uint8_t> pack, int file, uint64_t offset);
    void EndUnit();

private:
    enum PictureCode : uint8_t { kPicture = 0, kSequence = 0xB3, kEnd = 0xB7, kGroup = 0xB8 };

    void AddVideo(std::span<const uint8_t> payload);
    void EndReference(uint32_t sector);

    const double frameTicks_;
    LVobuTable& units_;
    uint32_t sector_ = 0;  // the position of the next pack

    // These describe the current unit.
    std::string video_;       // the end of the previous packet, followed by the current one
    uint32_t lastVideo_ = 0;  // the distance of the last pack with video, in sectors from the start of the unit
    int pictures_ = 0;
    size_t references_ = 0;
    bool isInReference_ = false;
};

void UnitScanner::AddPack(std::span<const uint8_t> pack, int file, uint64_t offset) {
    const uint32_t sector = sector_++;
    for (size_t next = 0; const auto packet = ParseVobPack(pack, next);) {
        const std::span<const uint8_t> payload = packet->payload;
        if (packet->stream == LVobPacket::Navigation) {
            const bool isPci = payload.size() == kPciBytes && payload[0] == 0;
            if (isPci) {
                // Must come before push_back, because EndUnit completes units_.back().
                EndUnit();
                units_.push_back({.sector = sector, .file = file, .fileOffset = offset});
            } else if (!units_.empty() && payload.size() == kDsiBytes) {
                // A cell of 0 is raised to 1, the number with which FillCells starts too.
                units_.back().cell = std::max<int>(payload[1 + kCellInDsi], 1);
            }
        }
        if (units_.empty()) continue;
        LVobUnit& unit = units_.back();
        const uint32_t distance = sector - unit.sector;
        // 0 can stand for "none yet", since that is the distance of the navigation pack itself.
        if (packet->IsSound() && unit.firstAudio == 0) unit.firstAudio = distance;
        if (!packet->IsVideo()) continue;
        if (unit.firstVideo == 0) unit.firstVideo = distance;
        // A packet without a time brings -1, so the start stays open for the next video packet.
        if (unit.start < 0) unit.start = packet->time;
        AddVideo(payload);
        // Set only after AddVideo, which still needs the distance of the previous pack with video.
        lastVideo_ = distance;
    }
}

void UnitScanner::AddVideo(std::span<const uint8_t> payload) {
    constexpr std::string_view kStart("\0\0\1", 3);
    constexpr size_t kStartBytes = 6;  // a start code up to the byte with the type of the frame
    const size_t before = video_.size();
    video_ += AsText(payload);
    const uint32_t current = sector_ - 1 - units_.back().sector;
    for (size_t at = 0; (at = video_.find(kStart, at)) != video_.npos && at + kStartBytes <= video_.size(); ++at) {
        const auto code = static_cast<uint8_t>(video_[at + 3]);
        // Each of these codes ends the picture before it. Others, such as those of slices, lie
        // within a picture.
        if (code != kPicture && code != kSequence && code != kGroup && code != kEnd) continue;
        // If the code starts in the kept bytes or right at the start of this packet, the last byte
        // of the picture was in an earlier pack.
        EndReference(at > before ? current : lastVideo_);
        if (code != kPicture) continue;
        ++pictures_;
        const int kind = video_[at + 5] >> 3 & 7;
        isInReference_ = kind == 1 || kind == 2;
    }
    // Keeps 5 bytes, one fewer than the loop needs for a code. So a code that is cut off here is
    // found with the next packet, and none is counted twice.
    video_.erase(0, video_.size() - std::min(video_.size(), kStartBytes - 1));
}

void UnitScanner::EndReference(uint32_t sector) {
    if (!std::exchange(isInReference_, false) || references_ == std::size(units_.back().referenceEnds)) return;
    // Fills the later entries as well, so that a unit with few reference pictures repeats its last
    // end. A first end at 40 puts 40 everywhere; a second one at 75 then replaces all but the
    // first entry.
    std::fill(units_.back().referenceEnds + references_++, std::end(units_.back().referenceEnds), sector);
}

void UnitScanner::EndUnit() {
    if (units_.empty()) return;
    EndReference(lastVideo_);
    LVobUnit& unit = units_.back();
    // At 25 frames per second a frame lasts 3600 ticks, so 12 pictures give 43200. FillCells later
    // replaces this estimate by the start of the next unit, except in the last one.
    unit.end = unit.start + std::llround(pictures_ * frameTicks_);
    video_.clear();
    pictures_ = 0;
    references_ = 0;
}

void AddChapters(const LVobuTable& units, LChapterList& chapters) {
    // A title with a single cell gets no chapters. `units` must not be empty here.
    if (units.back().cell == 1) return;
    for (size_t i = 0; i < units.size(); ++i) {
        if (i == 0 || units[i].cell != units[i - 1].cell)
            chapters.Insert((units[i].start - units[0].start) / kTicksPerMs);
    }
}

void FillCells(LVobuTable& units, const LChapterList& chapters) {
    const std::vector<int64_t>& marks = chapters.GetTimes();
    auto mark = std::ranges::upper_bound(marks, 0);  // the first cell needs no mark
    int cell = 1;
    for (size_t i = 0; i < units.size(); ++i) {
        if (i > 0) units[i - 1].end = units[i].start;
        // A mark at 10000 ms means 900000 ticks, and the first unit that starts there or later
        // opens the new cell. A unit takes one mark at most: if two marks fall into the same unit,
        // the second opens a cell one unit later.
        if (mark != marks.end() && units[i].start - units[0].start >= *mark * kTicksPerMs) {
            ++cell;
            ++mark;
        }
        units[i].cell = cell;
    }
}

// Fills the navigation pack of a unit. The DVD format defines the offsets.
class UnitDescription {
public:
    UnitDescription(const LVobuTable& units, size_t unit, uint32_t endSector, uint32_t cellTime)
        : units_(units), unit_(units[unit]), number_(static_cast<int>(unit)), end_(endSector), cellTime_(cellTime) {}

    void Fill(LNavPack& pack) const {
        FillPci(pack);
        FillDsi(pack);
        FillNeighbours(pack);
        FillSearch(pack, 1);
        FillSearch(pack, -1);
    }

private:
    static constexpr uint32_t kHasVideo = 0x80000000, kNone = 0x3FFFFFFF;

    void FillPci(LNavPack& pack) const;
    void FillDsi(LNavPack& pack) const;
    void FillNeighbours(LNavPack& pack) const;
    void FillSearch(LNavPack& pack, int step) const;

    bool Exists(int unit) const { return unit >= 0 && unit < static_cast<int>(units_.size()); }
    bool IsInCell(int unit) const { return Exists(unit) && At(unit).cell == unit_.cell; }
    const LVobUnit& At(int unit) const { return units_[static_cast<size_t>(unit)]; }
    uint32_t PlaceOf(int unit) const {
        const uint32_t sector = At(unit).sector;
        // The distance has no sign, as the field that holds it tells the direction. Seen from
        // sector 500, units at 720 and at 280 are both 220 away.
        return kHasVideo | (sector > unit_.sector ? sector - unit_.sector : unit_.sector - sector);
    }

    const LVobuTable& units_;
    const LVobUnit& unit_;
    const int number_;
    const uint32_t end_, cellTime_;
};

void UnitDescription::FillPci(LNavPack& pack) const {
    const bool isLast = !Exists(number_ + 1);
    pack.SetPci(0, unit_.sector);
    // These fields have 32 bits, so the cast drops the highest bit of a 33-bit time.
    pack.SetPci(12, static_cast<uint32_t>(unit_.start));
    pack.SetPci(16, static_cast<uint32_t>(unit_.end));
    pack.SetPci(20, isLast ? static_cast<uint32_t>(unit_.end) : 0);
    pack.SetPci(24, cellTime_);
    pack.SetPci(98, static_cast<uint32_t>(unit_.start));  // the time from which the buttons are shown
}

void UnitDescription::FillDsi(LNavPack& pack) const {
    constexpr uint32_t kNoSound = 0x3FFF;
    pack.SetDsi(0, pack.GetClock());
    pack.SetDsi(4, unit_.sector);
    // The distance of the unit's last sector: 219 if it starts at 500 and the next one at 720.
    pack.SetDsi(8, end_ - unit_.sector - 1);
    for (size_t i = 0; i < std::size(unit_.referenceEnds); ++i) pack.SetDsi(12 + 4 * i, unit_.referenceEnds[i]);
    pack.SetDsi(24, 1, 2);
    pack.SetDsi(kCellInDsi, static_cast<uint32_t>(unit_.cell), 1);
    pack.SetDsi(28, cellTime_);
    pack.SetDsi(44, static_cast<uint32_t>(units_.front().start));
    pack.SetDsi(48, static_cast<uint32_t>(units_.back().end));
    pack.SetDsi(402, unit_.firstAudio > 0 ? std::min(unit_.firstAudio, kNoSound) : kNoSound, 2);
}

void UnitDescription::FillNeighbours(LNavPack& pack) const {
    const bool isLast = !Exists(number_ + 1), isLastInCell = !IsInCell(number_ + 1);
    const uint32_t nextVideo = isLastInCell ? kHasVideo | kNone : PlaceOf(number_ + 1);
    const uint32_t previous = Exists(number_ - 1) ? PlaceOf(number_ - 1) : kNone;
    pack.SetDsi(234, nextVideo);
    // At the end of a cell, this field keeps the video bit next to kNone; only the last unit of
    // the title stores plain kNone. The previous unit, in contrast, may belong to another cell.
    pack.SetDsi(314, isLast ? kNone : nextVideo);
    pack.SetDsi(318, previous);
    pack.SetDsi(398, previous | kHasVideo);
}

// Stores the units at which players stop during fast search.
void UnitDescription::FillSearch(LNavPack& pack, int step) const {
    constexpr double kSeconds[] = {0.5, 1, 1.5, 2, 2.5, 3, 3.5, 4, 4.5, 5, 5.5, 6, 6.5, 7, 7.5, 10, 30, 60, 120};
    constexpr size_t kForwards = 238, kBackwards = 322, kCount = std::size(kSeconds);
    const auto ticksTo = [&](int unit) { return std::abs(At(unit).start - unit_.start); };
    // Starts at the neighbour and only moves further away. As the times rise, one walk serves them
    // all.
    int found = number_ + step;
    for (size_t i = 0; i < kCount; ++i) {
        const auto ticks = static_cast<int64_t>(kSeconds[i] * 90000);
        while (IsInCell(found + step) && ticksTo(found + step) <= ticks) found += step;
        // Refuses times beyond the end of the cell. If two more units of 0.5 s follow, 0.5 s and 1
        // s lead to them, but 1.5 s gets kNone, because 135000 isn't less than 90000 + 45000.
        const bool isThere = IsInCell(found) && ticks < ticksTo(found) + At(found).end - At(found).start;
        // Forwards, the longest time comes first: 120 s at 238, 0.5 s at 310. Backwards, 0.5 s is
        // at 322 and 120 s at 394. Both tables thus fit exactly between the fields of
        // FillNeighbours.
        const size_t at = step > 0 ? kForwards + 4 * (kCount - 1 - i) : kBackwards + 4 * i;
        pack.SetDsi(at, isThere ? PlaceOf(found) : kNone);
    }
}

uint64_t GetSize(const std::string& path) {
    LFile file;
    return file.Open(path, LFile::Read) ? file.Size() : 0;
}

// Returns the sizes of the files of a title.
std::vector<uint64_t> GetSizes(const LVobFiles& files) {
    std::vector<uint64_t> sizes;
    const size_t most = files.isMenu || files.title == 0 ? 1 : kMostVobFiles;
    while (sizes.size() < most) {
        const uint64_t size = GetSize(files.GetPath(static_cast<int>(sizes.size()) + 1));
        // The first file that is absent, empty or unreadable ends the title, so entry i belongs to
        // file i + 1.
        if (size == 0) break;
        sizes.push_back(size);
    }
    return sizes;
}

bool OpenToUpdate(LFile& file, const std::string& path) {
    constexpr int kLockTimeoutMs = 1000;
    return FileExists(path) && file.Open(path, LFile::Update) && file.Lock(true, kLockTimeoutMs);
}

}  // namespace

std::optional<LVobPacket> ParseVobPack(std::span<const uint8_t> pack, size_t& offset) {
    enum Code : uint32_t { kPack = 0x1BA, kSystem, kPrivate = 0x1BD, kPadding, kLast = 0x1EF };
    LByteReader reader(AsText(pack).substr(std::min(offset, pack.size())));
    while (true) {
        const uint32_t code = reader.Big(4);
        if (code == kPack) {
            const bool isMpeg2 = reader.Peek() >> 6 == 1;
            // Behind its code, a pack header of MPEG-2 has 9 bytes and then one whose low 3 bits
            // count the stuffing. That of MPEG-1 has 8 bytes.
            reader.Skip(isMpeg2 ? 9 : 8);
            if (isMpeg2) reader.Skip(reader.Byte() & 7);
            continue;
        }
        if (code != kSystem && (code < kPrivate || code > kLast)) return {};
        const uint32_t size = reader.Big(2);
        const uint8_t* const content = reader.Bytes(size);
        if (!content) return {};
        if (code == kSystem || code == kPadding) continue;

        // The caller hands this position back to get the next packet, until none is returned.
        offset = pack.size() - reader.Left();
        LVobPacket packet = {.stream = static_cast<uint8_t>(code), .payload = {content, size}};
        // Navigation packets have no header with times; their payload begins with the type byte
        // that callers check.
        if (packet.stream == LVobPacket::Navigation) return packet;
        LByteReader header(AsText(packet.payload));
        packet.time = ReadPacketHeader(header);
        if (header.HasFailed()) return {};
        packet.payload = packet.payload.last(header.Left());
        return packet;
    }
}

bool LNavPack::Read(LFile& file, uint64_t offset) {
    offset_ = offset;
    // 0 means "not found", so a pack that lacks one of the two parts is refused below, even if an
    // earlier Read had succeeded.
    pci_ = dsi_ = 0;
    if (!file.Seek(offset) || file.ReadBytes(bytes_.data(), bytes_.size()) != bytes_.size()) return false;
    for (size_t next = 0; const auto packet = ParseVobPack(bytes_, next);) {
        if (packet->stream != LVobPacket::Navigation) continue;
        const auto content = static_cast<size_t>(packet->payload.data() - bytes_.data()) + 1;
        if (packet->payload.size() == kPciBytes && packet->payload[0] == 0) pci_ = content;
        if (packet->payload.size() == kDsiBytes && packet->payload[0] == 1) dsi_ = content;
    }
    return pci_ > 0 && dsi_ > 0;
}

// Read has moved the file position behind the pack, so this goes back to its start.
bool LNavPack::Write(LFile& file) const { return file.Seek(offset_) && file.WriteBytes(bytes_.data(), bytes_.size()); }

uint32_t LNavPack::GetClock() const {
    LByteReader reader(AsText(bytes_));
    reader.Skip(4);
    const uint64_t bits = uint64_t{reader.Big(3)} << 24 | reader.Big(3);
    // The leading bits 01 and the highest bit of the clock land above bit 31, where the cast cuts
    // them off.
    return static_cast<uint32_t>(bits >> 43 << 30 | (bits >> 27 & 0x7FFF) << 15 | (bits >> 11 & 0x7FFF));
}

// The highest byte comes first: 0x3FFF in 2 bytes is stored as 3F FF.
void LNavPack::Set(size_t at, uint32_t value, int bytes) {
    while (bytes-- > 0) bytes_[at++] = static_cast<uint8_t>(value >> 8 * bytes);
}

LResult ScanVobFiles(LTaskContext& task, const LVobFiles& files, double frameRate, LVobuTable& units,
                     LChapterList& chapters) {
    constexpr size_t kAtOnce = 512 * kVobPack;
    units.clear();
    const std::vector<uint64_t> sizes = GetSizes(files);
    const double allBytes = std::accumulate(sizes.begin(), sizes.end(), 0.0);
    double done = 0;
    UnitScanner scanner(frameRate, units);
    std::vector<uint8_t> packs(kAtOnce);
    for (size_t i = 0; i < sizes.size(); ++i) {
        LFile file;
        const int number = static_cast<int>(i) + 1;
        if (!file.Open(files.GetPath(number), LFile::Read)) return LResult::Failed;
        for (uint64_t offset = 0; offset < sizes[i]; offset += kAtOnce) {
            if (task.ShouldStop()) return LResult::Cancelled;
            const auto count = static_cast<size_t>(std::min<uint64_t>(kAtOnce, sizes[i] - offset));
            if (count % kVobPack != 0 || file.ReadBytes(packs.data(), count) != count) return LResult::Failed;
            for (size_t at = 0; at < count; at += kVobPack)
                scanner.AddPack(std::span(packs).subspan(at, kVobPack), number, offset + at);
            task.SetProgress((done += static_cast<double>(count)) / allBytes);
        }
    }
    // No navigation pack follows the last unit to close it.
    scanner.EndUnit();
    if (units.empty()) return LResult::Failed;
    AddChapters(units, chapters);
    return LResult::Done;
}

// Packs that were written before a stop or a failure keep their new content.
LResult UpdateVobNavPacks(LTaskContext& task, const LVobFiles& files, LVobuTable& units, const LChapterList& chapters,
                          double frameRate) {
    task.SetStatusLine("Обновление VOB NAV пакетов", 1);
    task.SetProgress(0);
    // Must precede the loop, since the description of a unit also depends on the cells and times
    // of its neighbours.
    FillCells(units, chapters);
    const std::vector<uint64_t> sizes = GetSizes(files);
    const auto sectors = static_cast<uint32_t>(std::accumulate(sizes.begin(), sizes.end(), uint64_t{0}) / kVobPack);
    LFile file;
    int openFile = 0;
    int64_t cellStart = 0;
    for (size_t i = 0; i < units.size(); ++i) {
        if (task.ShouldStop()) return LResult::Cancelled;
        const LVobUnit& unit = units[i];
        // File numbers start at 1, so the initial 0 makes the first unit open its file.
        if (std::exchange(openFile, unit.file) != unit.file) {
            if (file.IsOpen() && !file.Close()) return LResult::Failed;
            if (!OpenToUpdate(file, files.GetPath(unit.file))) return LResult::Failed;
        }
        LNavPack pack;
        if (!pack.Read(file, unit.fileOffset)) return LResult::Failed;
        if (i == 0 || unit.cell != units[i - 1].cell) cellStart = unit.start;
        const uint32_t end = i + 1 < units.size() ? units[i + 1].sector : sectors;
        UnitDescription(units, i, end, MakeDvdTimeCode((unit.start - cellStart) / kTicksPerMs, frameRate)).Fill(pack);
        if (!pack.Write(file)) return LResult::Failed;
        task.SetProgress(static_cast<double>(i + 1) / static_cast<double>(units.size()));
    }
    return !file.IsOpen() || file.Close() ? LResult::Done : LResult::Failed;
}
