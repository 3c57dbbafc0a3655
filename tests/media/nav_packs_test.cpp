/*
 * Checks the code that scans the VOB files of a DVD for their units and fills in the navigation
 * pack at the start of each unit. Made-up titles, whose timing and sectors follow a simple rule,
 * let the tests compute what the packs must hold; a video from FFmpeg shows that the scan finds
 * real units. Data goes from the files to a table of units, from there together with the chapters
 * into the packs, and back through a second scan. Offsets into a pack are relative to the two
 * content areas, kPci and kDsi.
 */
#include "media/nav_packs.h"

#include <cmath>
#include <random>
#include <sstream>

#include <gmock/gmock.h>

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "tests/support/scratch.h"
#include "tests/support/videos.h"

namespace {

LPlainTaskContext task;

constexpr size_t kPci = 45, kDsi = 1031;  // offsets of their content in a pack
// All 30 bits that hold a distance are set, which means that there is no such place. The two bits
// above them are flags.
constexpr uint32_t kNone = 0x3FFFFFFF;

// Builds a pack whose lengths fit exactly. The pack header takes 14 bytes and the system header 4
// + 2 + 18, so the first packet starts at 38 = kPci - 7: four bytes of start code, two of length
// and one number. Its 980 bytes after the length run from 44 to 1024 = kDsi - 7, and the 1018 of
// the second from 1030 to 2048. The resizes fill the gaps with zeros.
std::string EmptyNavPack() {
    std::string pack;
    AppendBig(pack, 0x1BA, 4);
    // The length is given because the text contains zero bytes, at which it would otherwise end.
    pack += std::string("\x44\0\4\0\4\1\1\x89\xC3\xF8", 10);
    AppendBig(pack, 0x1BB, 4);
    AppendBig(pack, 18, 2);
    pack.resize(kPci - 7);
    AppendBig(pack, 0x1BF, 4);
    AppendBig(pack, 980, 2);
    pack.resize(kDsi - 7);
    AppendBig(pack, 0x1BF, 4);
    AppendBig(pack, 1018, 2);
    AppendBig(pack, 1, 1);
    pack.resize(kVobPack);
    return pack;
}

// Units of 15 frames and 40 sectors. The files contain only navigation packs.
struct MadeUpTitle {
    // Sectors count on through both files, while offsets start anew in the second. With 170 units
    // in the first file, unit 170 has sector 6800 but offset 0 in file 2. A unit lasts 54000 ticks
    // of 90 kHz, which is 0.6 s or 15 frames at 25 a second.
    explicit MadeUpTitle(int count, int inFirstFile) {
        constexpr uint32_t kSectors = 40;
        for (int i = 0; i < count; ++i) {
            const bool isFirst = i < inFirstFile;
            const uint64_t offset =
                uint64_t{kVobPack} * kSectors * static_cast<uint32_t>(isFirst ? i : i - inFirstFile);
            units.push_back({.sector = static_cast<uint32_t>(i) * kSectors,
                             .file = isFirst ? 1 : 2,
                             .fileOffset = offset,
                             .start = 48600 + i * int64_t{54000},
                             .end = 48600 + (i + 1) * int64_t{54000},
                             .firstVideo = 1,
                             .firstAudio = 3});
            // The truncation makes the file longer than what was written, so that it covers all 40
            // sectors of the unit although just the first has contents.
            LFile file;
            EXPECT_TRUE(file.Open(files.GetPath(units.back().file), LFile::Update) && file.Seek(offset) &&
                        file.WriteText(EmptyNavPack()) && file.Truncate(offset + kSectors * kVobPack));
        }
    }
    std::string PackOf(const LVobUnit& unit) const {
        std::string pack(kVobPack, '\0');
        LFile file;
        EXPECT_TRUE(file.Open(files.GetPath(unit.file), LFile::Read) && file.Seek(unit.fileOffset));
        EXPECT_EQ(file.ReadBytes(pack.data(), pack.size()), pack.size());
        return pack;
    }

    LVobFiles files = {ScratchFolder(), 1};
    LVobuTable units;
};

uint32_t Read(const std::string& pack, size_t at, int bytes = 4) {
    return LByteReader(std::string_view(pack).substr(at)).Big(bytes);
}

}  // namespace

// A player that searches must stay within its cell and land near the wanted time.
TEST(NavPacks, LeadToTheirNeighbours) {
    MadeUpTitle title(300, 170);
    LChapterList chapters;
    // Units begin at multiples of 600 ms. The chapter at 60 s coincides with unit 100; the one at
    // 150.5 s falls into unit 250 and so starts its cell at unit 251, at 150.6 s.
    for (const int64_t time : {0, 60'000, 150'500}) chapters.Insert(time);
    ASSERT_EQ(UpdateVobNavPacks(task, title.files, title.units, chapters, 25), LResult::Done);
    EXPECT_EQ(title.units[99].cell, 1);
    EXPECT_EQ(title.units[100].cell, 2);
    EXPECT_EQ(title.units[250].cell, 2);
    EXPECT_EQ(title.units[251].cell, 3);

    // The distances in the order in which the forward table stores them, from offset 238 to 310.
    // The backward table mirrors it: 0.5 s is at 322 and 120 s at 394. The direct neighbours lie
    // between the two, at 314 and 318.
    const double seconds[] = {120, 60, 30, 10, 7.5, 7, 6.5, 6, 5.5, 5, 4.5, 4, 3.5, 3, 2.5, 2, 1.5, 1, 0.5};
    for (size_t i = 0; i < title.units.size(); ++i) {
        SCOPED_TRACE(i);
        const LVobUnit& unit = title.units[i];
        const std::string pack = title.PackOf(unit);
        EXPECT_EQ(Read(pack, kPci), unit.sector);
        EXPECT_EQ(Read(pack, kPci + 12), unit.start);
        EXPECT_EQ(Read(pack, kPci + 16), unit.end);
        EXPECT_EQ(Read(pack, kDsi + 8), 39u);
        EXPECT_EQ(Read(pack, kDsi + 27, 1), static_cast<uint32_t>(unit.cell));
        EXPECT_EQ(Read(pack, kDsi + 402, 2), 3u);

        // Checks one entry of a search table. From unit 10, at 6 s, 7.5 s ahead means 13.5 s; a
        // stored distance of 480 sectors is 12 units, so unit 22 at 13.2 s, which is near enough.
        // An entry without a place is right if the time is still in this unit or outside its cell,
        // as with 0.5 s from the start of unit 10.
        const auto expectAt = [&](size_t at, double wanted) {
            const double time = static_cast<double>(i) * 0.6 + wanted;
            const auto isInCell = [&](double index) {
                return index >= 0 && index < 300 && title.units[static_cast<size_t>(index)].cell == unit.cell;
            };
            const uint32_t place = Read(pack, kDsi + at);
            if (place == kNone) {
                // The small addition keeps a quotient such as 21.9999999 from being rounded down
                // to the wrong unit.
                const double other = std::floor(time / 0.6 + 1e-6);
                EXPECT_FALSE(other != static_cast<double>(i) && isInCell(other)) << wanted;
                return;
            }
            const double found = static_cast<double>(i) + std::copysign((place & kNone) / 40, wanted);
            EXPECT_TRUE(isInCell(found)) << wanted;
            EXPECT_NEAR(found * 0.6, time, 0.6) << wanted;
        };
        for (size_t j = 0; j < std::size(seconds); ++j) {
            expectAt(238 + 4 * j, seconds[j]);
            expectAt(322 + 4 * (std::size(seconds) - 1 - j), -seconds[j]);
        }
        // The test for the last unit comes first, so the table isn't read beyond its end.
        const bool isLast = i == 299, isLastInCell = isLast || title.units[i + 1].cell != unit.cell;
        // 0x28 is 40 sectors, with the top flag set. At the end of a cell the flag stays but the
        // distance is missing. The way back has no such case: unit 100 still points to unit 99 in
        // the cell before.
        EXPECT_EQ(Read(pack, kDsi + 314), isLast ? kNone : isLastInCell ? 0xBFFFFFFF : 0x80000028);
        EXPECT_EQ(Read(pack, kDsi + 318), i == 0 ? kNone : 0x80000028);
    }
    // The 0.2 s are 5 frames at 25 a second; the 0x40 in the last byte marks that rate.
    EXPECT_EQ(Read(title.PackOf(title.units[102]), kPci + 24), 0x00000145u);  // 1.2 s into the second cell

    // A second run over finished packs must give the same bytes.
    const auto before = ReadWholeFile(title.files.GetPath(2));
    ASSERT_EQ(UpdateVobNavPacks(task, title.files, title.units, chapters, 25), LResult::Done);
    EXPECT_EQ(ReadWholeFile(title.files.GetPath(2)), before);
}

// If some packs can't be written, the result is a failure.
TEST(NavPacks, FailWithoutTheirFiles) {
    MadeUpTitle title(4, 2);
    // The file is too short for its second unit, and its first has zeros instead of a navigation
    // pack.
    ASSERT_TRUE(WriteWholeFile(title.files.GetPath(2), std::string(3000, '\0')));
    EXPECT_EQ(UpdateVobNavPacks(task, title.files, title.units, LChapterList(), 25), LResult::Failed);
    ASSERT_EQ(remove(title.files.GetPath(2).c_str()), 0);
    EXPECT_EQ(UpdateVobNavPacks(task, title.files, title.units, LChapterList(), 25), LResult::Failed);
    // The failed update must not have created the file again.
    EXPECT_FALSE(ReadWholeFile(title.files.GetPath(2)));
}

// The units of a video written by FFmpeg must begin at the key frames that ffprobe finds.
TEST(VobScan, FindsWhatIsThere) {
    const LVobFiles files = {ScratchFolder(), 3};
    const std::string path = files.GetPath(1);
    RunTool("ffmpeg -v error -f lavfi -i mandelbrot=s=720x576:r=25 -f lavfi -i sine -t 4 -target pal-dvd " + path);
    LVobuTable units;
    LChapterList chapters;
    ASSERT_EQ(ScanVobFiles(task, files, 25, units, chapters), LResult::Done);
    EXPECT_TRUE(chapters.IsEmpty());

    std::istringstream packets(ProbeVideo(path, "packet=pts,pos,flags", "-select_streams v"));
    std::vector<int64_t> starts, sectors, expectedStarts, expectedSectors;
    for (std::string packet; std::getline(packets, packet);) {
        if (packet.find('K') == packet.npos) continue;
        expectedStarts.push_back(std::atoll(packet.c_str()));
        // A unit starts with its navigation pack, one sector before the pack of its key frame.
        // This agrees with firstVideo being 1.
        expectedSectors.push_back(std::atoll(packet.c_str() + packet.find(',') + 1) / kVobPack - 1);
    }
    for (const LVobUnit& unit : units) {
        starts.push_back(unit.start);
        sectors.push_back(unit.sector);
        EXPECT_EQ(unit.firstVideo, 1u);
        EXPECT_GT(unit.firstAudio, 0u);
        EXPECT_TRUE(std::ranges::is_sorted(unit.referenceEnds)) << unit.sector;
    }
    EXPECT_EQ(starts, expectedStarts);
    EXPECT_EQ(sectors, expectedSectors);

    chapters.Insert(0);
    chapters.Insert(1500);
    ASSERT_EQ(UpdateVobNavPacks(task, files, units, chapters, 25), LResult::Done);
    LVobuTable again;
    LChapterList found;
    ASSERT_EQ(ScanVobFiles(task, files, 25, again, found), LResult::Done);
    // A chapter can begin only with a unit, so 1500 comes back as 1800, the next start at 0.6 s a
    // unit.
    EXPECT_THAT(found.GetTimes(), testing::ElementsAre(0, 1800));
}

// Damaged packs must not lead to reading beyond their end.
TEST(VobScan, TakesDamagedPacks) {
    std::mt19937 random(1);
    const std::string whole = EmptyNavPack();
    int found = 0;
    for (int i = 0; i < 20'000; ++i) {
        const size_t size = random() % (kVobPack + 1);
        std::vector<uint8_t> pack(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(size));
        // Two of the four changes hit the first 50 bytes, where the headers are. An empty pack is
        // skipped, as there is nothing to change and the remainder would divide by zero.
        for (int change = 0; change < 4 && size > 0; ++change)
            pack[random() % std::min<size_t>(size, change < 2 ? 50 : kVobPack)] = static_cast<uint8_t>(random());
        size_t offset = 0, last = 0;
        while (const auto packet = ParseVobPack(pack, offset)) {
            // The offset has to grow with each packet, or this loop might not end.
            ASSERT_GT(offset, last);
            ASSERT_LE(packet->payload.data() + packet->payload.size(), pack.data() + size);
            last = offset;
            ++found;
        }
    }
    // Makes sure that enough packets were still readable for the checks above to mean something.
    EXPECT_GT(found, 1000);
}
