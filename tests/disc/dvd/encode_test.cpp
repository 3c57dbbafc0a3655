/*
 * Encodes short generated clips into DVD title sets and checks the files, the table of video units
 * and the error texts. EncodeTitleSet() writes the VOB files and fills in the title; CellStarts()
 * then turns its units into times that can be compared with the chapters of the clips. Menus go
 * through RenderMenu() before the title set is encoded.
 */
#include "disc/dvd/encode.h"

#include <sstream>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/settings/settings.h"
#include "disc/dvd/authoring.h"
#include "disc/dvd/menus.h"
#include "platform/loop.h"
#include "tests/media/videos.h"
#include "tests/support/scratch.h"

using namespace testing;

namespace {

constexpr char kProfile[] = "DvdEncodingTest";

class DvdEncoding : public Test {
protected:
    DvdEncoding() { WriteSetting(kProfile, "VOB_PAL", "1"); }

    static LDiscClip MakeClip(std::initializer_list<int64_t> chapters) {
        LDiscClip clip;
        clip.video = MakeCounted<NumberedVideo>(kSize);
        clip.sound = LSoundSource(MakeCounted<Clicks>());
        for (const int64_t time : chapters) clip.chapters.Insert(time);
        return clip;
    }
    // Unit times run at 90 kHz, so 90 ticks are a millisecond. They are counted from the first
    // unit, whose own time need not be 0. Only a change of the cell number adds an entry, and an
    // empty table gives an empty list.
    std::vector<int64_t> CellStarts(const LVobuTable& units) const {
        std::vector<int64_t> starts;
        for (size_t i = 0; i < units.size(); ++i)
            if (i == 0 || units[i].cell != units[i - 1].cell) starts.push_back((units[i].start - units[0].start) / 90);
        return starts;
    }

    const platform::App app{"disc_tests"};
    const std::string folder = ScratchFolder();
    LPlainTaskContext task;
    std::string error;
};

}  // namespace

TEST_F(DvdEncoding, JoinsTheClipsOfATitle) {
    WriteSetting(kProfile, "VOB_TwoPass", "1");
    LDvdVtsWriter title(3);
    title.clips.push_back(MakeClip({0, 1000}));
    title.clips.push_back(MakeClip({2010}));
    ASSERT_EQ(EncodeTitleSet(task, title, folder, kProfile, error), LResult::Done);
    // The profile is shared with the tests below, which don't ask for two passes.
    DeleteSetting(kProfile, "VOB_TwoPass");
    EXPECT_EQ(title.encodedLength, 2 * kLength);
    EXPECT_EQ(title.clips[1].start, kLength);
    // The 150 frames counted below are 3000 ms a clip at PAL's 25 frames a second. The second
    // clip's chapter at 2010 thus lies at 5010, between the frames at 5000 and 5040, and its cell
    // begins with the later one. That clip has no chapter at 0, so no cell starts at 3000.
    EXPECT_THAT(CellStarts(title.units), ElementsAre(0, 1000, 5040));
    EXPECT_EQ(title.format.GetSize(), (LSize{720, 576}));
    EXPECT_EQ(title.format.GetPixelAspect(), (LRational{16, 15}));
    EXPECT_EQ(ReadSetting(kProfile, "VOB_VOBNumber"), "3");

    const std::string path = folder + "/VTS_03_1.VOB";
    EXPECT_EQ(title.vobBytes, ReadWholeFile(path).value_or("").size());
    EXPECT_FALSE(ReadWholeFile(folder + "/VTS_03_0.VOB"));
    EXPECT_EQ(RunTool("ffprobe -v error -count_frames -show_entries stream=codec_name,nb_read_frames -of csv=p=0 "
                      "-select_streams v " +
                      path),
              "mpeg2video,150,\n\n");

    // Reading the encoded files again gives the same cells.
    const LVobuTable units = std::exchange(title.units, {});
    title.isEncoded = true;
    title.chapters = LChapterList();
    ASSERT_EQ(EncodeTitleSet(task, title, folder, kProfile, error), LResult::Done);
    EXPECT_EQ(CellStarts(title.units), CellStarts(units));
}

// All menus lie in one file, but each is a video of its own.
TEST_F(DvdEncoding, KeepsMenusApart) {
    LDvdVtsWriter title(1);
    title.clips.push_back(MakeClip({}));
    for (int i = 0; i < 3; ++i) {
        LDvdMenuPgc& menu = title.AddMenu();
        menu.background = LImageBuffer(PixelBGRA32, 768, 576);
        menu.background.Fill(0xFF204060 + 50 * static_cast<uint32_t>(i));
        menu.AddButton({100, 100, 300, 150 + 50 * i});
        ASSERT_EQ(RenderMenu(task, menu, kProfile), LResult::Done);
    }
    ASSERT_EQ(EncodeTitleSet(task, title, folder, kProfile, error), LResult::Done);
    EXPECT_THAT(CellStarts(title.units), ElementsAre(0));
    // Where the next menu must begin: the sum of the bytes of the menus before it, and after the
    // last one the size of the whole file.
    uint64_t end = 0;
    for (const LDvdMenuPgc& menu : title.menus) {
        ASSERT_EQ(menu.units.size(), 1u);
        EXPECT_EQ(menu.units[0].fileOffset, end);
        end += menu.vobBytes;
    }
    EXPECT_EQ(end, GetMenuVobSize(folder, 1));
    EXPECT_EQ(title.menus[2].start, 1000);
}

TEST_F(DvdEncoding, FailsWithItsClips) {
    LDvdVtsWriter title(1);
    title.clips.push_back(MakeClip({}));
    title.clips.emplace_back().path = "/nowhere/video.mp4";
    EXPECT_EQ(EncodeTitleSet(task, title, folder, kProfile, error), LResult::Failed);
    EXPECT_EQ(error, "Ошибка при кодировании видео");
    EXPECT_EQ(GetTitleVobSize(folder, 1), 0u);
    {
        const FullDisk disk(3 * kVobPack);
        // The clip that can't be opened is now passed over, so that the lack of space is what
        // makes this call fail. Once `disk` is gone, the same title can be encoded.
        title.skipsUnopened = true;
        EXPECT_EQ(EncodeTitleSet(task, title, folder, kProfile, error), LResult::Failed);
        EXPECT_EQ(error, "Недостаточно места на диске, чтобы закодировать файл");
    }
    EXPECT_EQ(EncodeTitleSet(task, title, folder, kProfile, error), LResult::Done);
}
