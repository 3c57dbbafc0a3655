/*
 * Authors small Blu-ray discs from still pictures and short clips, then lets ffprobe, bd_info,
 * bd_list_titles and bd_splice read the streams and the image. The fixture points the project of
 * one request at a scratch folder; a test fills its titles, calls AuthorDisc, and looks at the
 * result, the project's status and error, and the files left behind. Runs that fail or are
 * cancelled must leave no image. The playlist file is also compared byte by byte, without
 * authoring a disc.
 */
#include "disc/bluray/authoring.h"

#include <filesystem>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "disc/authoring/author_disc.h"
#include "disc/bluray/playlist.h"
#include "imagecodecs/codecs.h"
#include "media/nodes.h"
#include "media/output/output_settings.h"
#include "tests/support/scratch.h"
#include "tests/support/videos.h"

using namespace testing;
namespace fs = std::filesystem;

namespace {

constexpr char kProfile[] = "BlurayTest";

// The picture gets its rate from MapFrameRate, so a test can feed in 24 or 30 frames per second
// and see which rate the disc ends up with.
LMediaSourceRef MakeStill(double frameRate, int64_t duration) {
    LImageBuffer image(PixelBGRA32, 192, 108);
    image.Fill(0xFFFF0000);
    return MapFrameRate(MakeStillImageSource(std::move(image), duration), frameRate);
}

// Stops at the first status line that begins with `line`.
class StoppingTask : public LPlainTaskContext {
public:
    explicit StoppingTask(std::string line) : line_(std::move(line)) {}
    bool ShouldStop() override { return stopped_; }
    // Once set, the flag stays set, so later status lines can't undo the stop before the job asks
    // ShouldStop.
    void SetStatusLine(const std::string& text, unsigned) override { stopped_ |= text.starts_with(line_); }

private:
    const std::string line_;
    bool stopped_ = false;
};

class BlurayDisc : public Test {
protected:
    BlurayDisc() {
        project.outputFolder = folder + "/files";
        project.imagePath = folder + "/disc.iso";
        project.profile = kProfile;
        project.compilation.SetLabel("MORE");
    }

    const std::string folder = ScratchFolder();
    LPlainTaskContext task;
    LDiscAuthoringRequest request{LDiscType::BlurayVideo};
    // Refers into `request`, so it must be declared after it. AuthorDisc works on this same
    // project, which is how the tests see its status and error.
    LDiscAuthoringProject& project = *request.project;
};

}  // namespace

TEST(BlurayPlaylist, HasTheBytesThatPlayersRead) {
    const std::string path = ScratchFolder() + "/00000.mpls";
    ASSERT_TRUE(WriteMoviePlaylist({{60'000, 25, {0}}}, path));
    const std::string bytes = ReadWholeFile(path).value_or("");
    std::string hex;
    for (const char byte : bytes) hex += FormatString("%02x", static_cast<uint8_t>(byte));
    const std::string zeros(40, '0');
    // Times count a 45 kHz clock from 600 s: 600 * 45'000 is 0x019bfcc0, and 660 * 45'000 is
    // 0x01c52fa0, the end of the 60 s item. The two offsets near the top follow from the sizes: 40
    // + 18 bytes put the list of items at 0x3a, and its 4 + 0x58 bytes put the marks at 0x96. A
    // field that grows changes the lengths around it and the offsets after it.
    EXPECT_EQ(hex,
              "4d504c5330313030"
              "0000003a"
              "00000096"
              "00000000" +
                  zeros +
                  "0000000e"
                  "0001"
                  "0000"
                  "0000000000000000"
                  "2000"
                  "00000058"
                  "0000"
                  "0001"
                  "0000"
                  "0050"
                  "3030303031"
                  "4d325453"
                  "000100"
                  "019bfcc0"
                  "01c52fa0"
                  "0000000000000000"
                  "00000000"
                  "002e"
                  "0000"
                  "0101"
                  "00000000000000000000"
                  "0901"
                  "1011"
                  "000000000000"
                  "051b43000000"
                  "0901"
                  "1100"
                  "000000000000"
                  "058031656e67"
                  "00000010"
                  "0001"
                  "0001"
                  "0000"
                  "019bfcc0"
                  "ffff"
                  "00000000");
    // A playlist without items is refused. The next call repeats the valid item, so that only the
    // absent folder can make it fail.
    EXPECT_FALSE(WriteMoviePlaylist({}, path));
    EXPECT_FALSE(WriteMoviePlaylist({{60'000, 25, {0}}}, "/nowhere/00000.mpls"));
}

TEST_F(BlurayDisc, PlaysAllClipsOneAfterTheOther) {
    LDiscClip first{.video = MakeStill(24, 400)};
    for (const int64_t mark : {0, 200, 390, 5000}) first.chapters.Insert(mark);  // no picture follows the last two
    AddClipToTitle(project.GetTitle(1), "One", std::move(first));
    AddClipToTitle(project.GetTitle(1), "One", {.path = TestVideo("for_disc.mp4", "-t 0.3")});
    // Titles 2 to 4 stay empty, and after authoring this one is title 2, which the loop below
    // relies on.
    AddClipToTitle(project.GetTitle(5), "Two", {.video = MakeStill(30, 200)});
    ASSERT_EQ(AuthorDisc(task, request), LResult::Done) << project.error;

    EXPECT_EQ(ReadWholeFile(project.outputFolder + "/titles.txt"), "2\nOne\nTwo\n");
    int64_t length = 0;
    int number = 0;
    for (const int title : {1, 2}) {
        for (const LDiscClip& clip : project.GetTitle(title).clips) {
            const std::string stream = FormatString("%s/%05d.m2ts", project.outputFolder, ++number);
            // Each stream starts where the one before it ended, at 600 s plus the milliseconds so
            // far: after 400 ms that is 600.400000. The three digits are enough only while the sum
            // stays below 1000.
            const std::string start = FormatString("600.%03d000\n", length),
                              rate = title == 1 ? "25/1," : "30000/1001,";
            // ffprobe prints a line for the video, with its rate and start, and then one for the
            // sound, with 0/0 and the same start.
            EXPECT_THAT(
                RunTool("ffprobe -v warning -show_entries stream=r_frame_rate,start_time -of csv=p=0 " + stream),
                StartsWith(rate + start + "0/0," + start));
            length += clip.duration;
        }
    }
    // About 400, 300 and 200 ms, with some room for rounding to whole pictures. It would also fail
    // if title 2 had no clips.
    EXPECT_NEAR(static_cast<double>(length), 900, 60);
    LOutputSettings settings;
    settings.SelectProfile(LOutputKind::M2ts, kProfile);
    // The offset kept in the stored profile ends as the sum of all clips.
    EXPECT_EQ(settings.m2ts.ptsOffset, length);

    const std::string image = " " + project.imagePath, played = folder + "/played.m2ts";
    EXPECT_THAT(RunTool("bd_info" + image + " 2>&1"),
                AllOf(HasSubstr("First Play supported: yes"), HasSubstr("HDMV titles         : 1")));
    // Four chapters: the marks at 0 and 200 of the first clip, and the start of each of the other
    // two clips.
    EXPECT_THAT(RunTool("bd_list_titles -a" + image + " 2>&1"),
                HasSubstr("chapters:   4 angles:  1 clips:   3 (playlist: 00000.mpls) V:1 A:1 "));
    RunTool("bd_splice -p 0" + image + " " + played + " 2>&1");
    EXPECT_THAT(
        RunTool("ffprobe -v error -show_entries stream=codec_name,width,height,sample_rate,channels -of csv=p=0 " +
                played),
        StartsWith("h264,1920,1080\npcm_bluray,48000,2\n"));
}

TEST_F(BlurayDisc, BeginsChaptersWhereTheyAreMarked) {
    LDiscClip clip{.video = MakeStill(25, 1500)};
    for (const int64_t mark : {0, 700}) clip.chapters.Insert(mark);
    AddClipToTitle(project.GetTitle(1), "One", std::move(clip));
    ASSERT_EQ(AuthorDisc(task, request), LResult::Done) << project.error;
    const std::string chapter = folder + "/chapter.m2ts";
    RunTool("bd_splice -p 0 -c 2 " + project.imagePath + " " + chapter + " 2>&1");
    // 700 ms falls inside the picture that lasts from 680 to 720, so the chapter begins with the
    // next one, at 600 s + 720 ms.
    EXPECT_THAT(ProbeVideo(chapter, "stream=start_time", "-select_streams v"), StartsWith("600.720000\n"));
}

TEST_F(BlurayDisc, IsNoneAfterAFailure) {
    const struct {
        const char* name;
        std::function<void()> spoil;
        const char* error;
    } kRows[] = {
        {"no video", [&] { project.GetTitle(1).clips.clear(); }, "Не удалось создать Blu-ray файлы"},
        {"a video that can't be read", [&] { project.GetTitle(1).clips[0] = {.path = "/nowhere.mp4"}; },
         BurnErrorText(LBurnCode::BlurayAuthoringFailed)},
        {"no folder", [&] { project.outputFolder = ""; }, BurnErrorText(LBurnCode::BlurayAuthoringFailed)},
    };
    for (const auto& row : kRows) {
        SCOPED_TRACE(row.name);
        // Undoes what the previous row spoilt, so that each row has just its own fault.
        project.outputFolder = folder + "/files";
        project.GetTitle(1).clips.clear();
        AddClipToTitle(project.GetTitle(1), "", {.video = MakeStill(24, 200)});
        row.spoil();
        EXPECT_EQ(AuthorDisc(task, request), LResult::Failed);
        EXPECT_EQ(project.status.code, LBurnCode::BlurayAuthoringFailed);
        EXPECT_EQ(project.error, row.error);
        EXPECT_FALSE(fs::exists(project.imagePath));
    }
}

TEST_F(BlurayDisc, TellsOfAFullDisk) {
    const SmallDisk disk(100'000);
    if (!disk.IsThere()) GTEST_SKIP() << "only root can make one";
    // Only the image goes to the small disk here, so it is the writing of the image that runs out
    // of room. The unfinished image must be gone afterwards.
    project.imagePath = disk.Folder() + "/disc.iso";
    AddClipToTitle(project.GetTitle(1), "", {.video = MakeStill(24, 200)});
    EXPECT_EQ(AuthorDisc(task, request), LResult::Failed);
    EXPECT_EQ(project.status.code, LBurnCode::NoSpace);
    EXPECT_TRUE(fs::is_empty(disk.Folder()));

    // Now the encoded files go there too, and the clip is longer, so the room already runs out
    // while encoding, which has an error text of its own.
    project.outputFolder = disk.Folder() + "/files";
    project.GetTitle(1).clips[0].video = MakeStill(24, 800);
    EXPECT_EQ(AuthorDisc(task, request), LResult::Failed);
    EXPECT_EQ(project.error, "Недостаточно места на диске, чтобы закодировать файл");
}

TEST_F(BlurayDisc, CanBeCancelledAtEveryStep) {
    RegisterImageCodecs();
    // Gives the job a menu page, for the sake of the menu step in the list below.
    dynamic_cast<LBlurayAuthoringJob&>(project).menu.AddBluRayMenuPage();
    for (const char* const step : {"Авторизация", "Кодирование", "Сбор", "Создание системы меню", "Идет запись"}) {
        SCOPED_TRACE(step);
        StoppingTask stopping(step);
        project.GetTitle(1).clips.clear();
        AddClipToTitle(project.GetTitle(1), "", {.video = MakeStill(24, 100)});
        // If a status line never came up, nothing would stop the run and it would end as Done, so
        // this also proves that each step is reached.
        EXPECT_EQ(AuthorDisc(stopping, request), LResult::Cancelled);
        EXPECT_EQ(project.error, "");
        EXPECT_FALSE(fs::exists(project.imagePath));
    }
}

TEST(DiscAuthoring, KnowsOnlyVideoDiscs) {
    LPlainTaskContext task;
    EXPECT_EQ(AuthorDisc(task, LDiscAuthoringRequest(LDiscType::JolietDvd)), LResult::Failed);
}
