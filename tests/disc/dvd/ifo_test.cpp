/*
 * Writes the IFO files of discs whose videos exist only as numbers, then checks them with lsdvd
 * and by reading single fields. SetVideo() fills in the units, cells and sizes that an encoder
 * would have left in a title, WriteAll() writes the files, and ReadNumber() fetches a field from
 * one of them. No VOB file is needed for this.
 */
#include <algorithm>
#include <filesystem>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "disc/dvd/authoring.h"
#include "tests/support/scratch.h"

using namespace testing;
namespace fs = std::filesystem;

namespace {

// Gives the title a video of `units` units, each of ten sectors and 0.6 s. A new cell starts at each unit in `cells`.
void SetVideo(LDvdVtsWriter& title, int units, std::initializer_list<int> cells) {
    // Times are in 1/90000 s: the units last 0.6 s, and the first begins at 0.54 s instead of 0,
    // so a length is right only if it is taken as a difference.
    constexpr int64_t kFirstTime = 48'600, kUnit = 54'000;
    constexpr uint32_t kSectors = 10;
    int cell = 0;
    for (int i = 0; i < units; ++i) {
        // Cells are numbered from 1 if unit 0 is listed. With {0, 9, 33}, units 0 to 8 are cell 1,
        // units 9 to 32 cell 2, and unit 33 cell 3.
        cell += static_cast<int>(std::ranges::count(cells, i));
        const int64_t start = kFirstTime + i * kUnit;
        title.units.push_back(
            {.sector = kSectors * static_cast<uint32_t>(i), .start = start, .end = start + kUnit, .cell = cell});
    }
    title.vobBytes = uint64_t{kSectors} * title.units.size() * kVobPack;
    title.hasAudio = true;
}

class DvdIfo : public Test {
protected:
    DvdIfo() { fs::create_directory(folder); }

    // Titles count from 1. Their files are written first and the disc's own file last; the first
    // failure ends it.
    bool WriteAll(int titles) {
        for (int i = 1; i <= titles; ++i)
            if (!dvd.GetTitle(i).WriteIfo(folder)) return false;
        return dvd.WriteIfo(folder);
    }
    // Numbers in IFO files are big-endian. A missing file reads as empty text, for which substr()
    // throws at offsets above 0, so the test can't pass by mistake.
    uint32_t ReadNumber(const std::string& file, size_t at, int bytes = 4) const {
        return LByteReader(ReadWholeFile(folder + "/" + file).value_or("").substr(at)).Big(bytes);
    }

    LDvdVmgWriter dvd;
    const std::string root = ScratchFolder(), folder = root + "/VIDEO_TS";
};

}  // namespace

TEST_F(DvdIfo, TellsPlayersLengthChaptersAndShape) {
    // The shape follows from the pixels: 720 * 16/15 = 768 to 576 is 4:3, while 720 * 64/45 = 1024
    // to 576 is 16:9. The NTSC rows work the same way with 480 lines.
    const struct {
        int height;
        LRational pixel;
        double rate;
        const char* expected;
    } kRows[] = {
        {576, {16, 15}, 25, "FPS: 25.00, Format: PAL, Aspect ratio: 4/3, Width: 720, Height: 576"},
        {576, {64, 45}, 25, "FPS: 25.00, Format: PAL, Aspect ratio: 16/9, Width: 720, Height: 576"},
        {480, {8, 9}, 30'000.0 / 1001, "FPS: 29.97, Format: NTSC, Aspect ratio: 4/3, Width: 720, Height: 480"},
        {480, {32, 27}, 30'000.0 / 1001, "FPS: 29.97, Format: NTSC, Aspect ratio: 16/9, Width: 720, Height: 480"},
    };
    int number = 0;
    for (const auto& row : kRows) {
        LDvdVtsWriter& title = dvd.GetTitle(++number);
        // 34 units of 0.6 s are the 20.4 s expected below, and the second chapter has units 9 to
        // 32, which are 24 * 0.6 = 14.4 s.
        SetVideo(title, 34, {0, 9, 33});
        title.format = LMediaVideoFormat(LImageFormat(PixelYUV420P, 720, row.height), row.rate);
        title.format.SetPixelAspect(row.pixel);
    }
    SetVideo(dvd.GetTitle(++number), 1, {0});
    ASSERT_TRUE(WriteAll(number));
    const std::string disc = RunTool("lsdvd -x -c '" + root + "' 2>&1");
    for (const auto& row : kRows) EXPECT_THAT(disc, HasSubstr(row.expected));
    EXPECT_THAT(disc, HasSubstr("Title: 02, Length: 00:00:20.400 Chapters: 03, Cells: 03, Audio streams: 01"));
    EXPECT_THAT(disc, HasSubstr("Chapter: 02, Length: 00:00:14.400, Start Cell: 02"));
    EXPECT_THAT(disc, HasSubstr("Title: 05, Length: 00:00:00.600 Chapters: 01"));
    EXPECT_THAT(disc, HasSubstr("108080 eb8080 108080")) << "the colours black and white";
    EXPECT_THAT(disc, Not(HasSubstr("***  ")));
}

// Players find titles by sector. A title set consists of its IFO file, its videos and a copy of the IFO file.
TEST_F(DvdIfo, CountsTheSectorsOfTitles) {
    SetVideo(dvd.GetTitle(1), 3, {0});
    SetVideo(dvd.GetTitle(2), 5000, {0});
    SetVideo(dvd.GetTitle(3), 1, {0});
    ASSERT_TRUE(WriteAll(3));
    // Byte offsets in the files. The title list lies in the second sector behind a header of 8
    // bytes; its entries take 12 bytes and end with the title's sector.
    constexpr size_t kTitleList = 2048 + 8, kTitle = 12, kSector = 8, kLastSector = 12, kVideo = 0xC4;
    const auto sectors = [&](const std::string& file) {
        return static_cast<uint32_t>(fs::file_size(folder + "/" + file) / 2048);
    };
    // Only the IFO file and its copy come before the first title set, as this disc has no menus.
    // The field holds the number of the last sector, hence the + 1 to get a count.
    uint32_t sector = 2 * sectors("VIDEO_TS.IFO");
    EXPECT_EQ(ReadNumber("VIDEO_TS.IFO", kLastSector) + 1, sector);
    for (int i = 1; i <= 3; ++i) {
        const std::string file = "VTS_0" + std::to_string(i) + "_0.IFO";
        EXPECT_EQ(ReadNumber("VIDEO_TS.IFO", kTitleList + static_cast<size_t>(i - 1) * kTitle + kSector), sector);
        EXPECT_EQ(ReadNumber(file, kVideo), sectors(file));
        sector += ReadNumber(file, kLastSector) + 1;
        EXPECT_EQ(ReadNumber(file, kLastSector) + 1,
                  2 * sectors(file) + static_cast<uint32_t>(dvd.GetTitle(i).vobBytes / 2048));
    }
}

TEST_F(DvdIfo, TellsWhenAFileIsLost) {
    SetVideo(dvd.GetTitle(1), 3, {0});
    // A folder with something in it takes the name of the copy, so no file can be written there,
    // even though the IFO file itself can.
    fs::create_directories(folder + "/VTS_01_0.BUP/x");
    EXPECT_FALSE(dvd.GetTitle(1).WriteIfo(folder)) << "the copy";
    // Two sectors are too few: the title list alone reaches into the second sector, and the copy
    // needs as many again.
    const FullDisk disk(4096);
    EXPECT_FALSE(dvd.WriteIfo(folder));
}
