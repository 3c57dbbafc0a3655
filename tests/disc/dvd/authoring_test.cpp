/*
 * Authors DVDs from generated pictures and tones and checks them from outside: lsdvd, 7z and
 * isoinfo read the files, and Player runs the disc through libdvdnav. The Dvd fixture has one
 * LDvdVmgWriter, which writes VIDEO_TS into one scratch folder and the image into another. Tests
 * add clips with AddVideo, and menus where they need them, before they call Run, and some run the
 * same writer again after a change. DvdFaults holds the runs that must fail or stop without
 * leaving an image.
 */
#include "disc/dvd/authoring.h"

#include <filesystem>

#include <dvdnav/dvdnav.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/settings/settings.h"
#include "platform/loop.h"
#include "tests/audio/sounds.h"
#include "tests/support/scratch.h"
#include "tests/support/stopped_task.h"

using namespace testing;
namespace fs = std::filesystem;

namespace {

constexpr char kProfile[] = "DvdTest";

LImageBuffer MakeImage(uint32_t color) {
    LImageBuffer image(PixelBGRA32, 768, 576);
    image.Fill(color);
    return image;
}

// Gets brighter with every frame.
class Video : public LMediaSource {
public:
    explicit Video(int64_t length) : image_(MakeImage(0xFF000000)) {
        format_ = LMediaVideoFormat(image_.GetFormat(), 25);
        duration_ = length;
    }
    bool ReadFrame(LTaskContext&, LVideoFrame& frame, uint32_t) override {
        if (IsAtEnd()) return false;
        // Only the lowest byte changes, which is blue in BGRA. It starts again from 0 after 256
        // pictures, at 10'240 ms.
        image_.Fill(0xFF000000 | static_cast<uint32_t>(time_ / kFrame % 256));
        frame.time = time_;
        frame.duration = kFrame;
        time_ += kFrame;
        return frame.image.CopyFrom(image_);
    }
    bool Seek(int64_t time) override {
        // Goes to the start of the picture that is shown at `time`: 5030 becomes 5000.
        time_ = time / kFrame * kFrame;
        return true;
    }
    bool IsAtEnd() const override { return time_ >= duration_; }

private:
    static constexpr int64_t kFrame = 40;
    LImageBuffer image_;
    int64_t time_ = 0;
};

// Plays a disc with libdvdnav, without any input from a viewer, and lists the menus and chapters that it reaches.
class Player {
public:
    explicit Player(const std::string& image) {
        // An error that libdvdnav only logs could go unnoticed in the list of chapters, so it
        // fails the test here.
        constexpr dvdnav_logger_cb kLog = {[](void*, dvdnav_logger_level_t level, const char* format, va_list) {
            EXPECT_NE(level, DVDNAV_LOGGER_LEVEL_ERROR) << format;
        }};
        EXPECT_EQ(dvdnav_open2(&player_, nullptr, &kLog, image.c_str()), DVDNAV_STATUS_OK);
        dvdnav_set_readahead_flag(player_, 0);
    }
    ~Player() { dvdnav_close(player_); }

    // Ends when the disc stops, waits for the viewer, or has played `most` chapters.
    std::string Play(int most = 50) {
        std::string visited;
        uint8_t block[DVD_VIDEO_LB_LEN];
        for (int event = 0, length = 0; dvdnav_get_next_block(player_, block, &event, &length) == DVDNAV_STATUS_OK;) {
            switch (event) {
                // libdvdnav repeats this event until it is told to go on.
                case DVDNAV_WAIT: dvdnav_wait_skip(player_); break;
                case DVDNAV_STOP: return visited + "stop";
                // The still isn't skipped, so the player remains in the menu: Press can act on it,
                // and the next Play goes on from there.
                case DVDNAV_STILL_FRAME: return visited + "still";
                case DVDNAV_CELL_CHANGE: {
                    int title = 0, chapter = 0;
                    dvdnav_current_title_info(player_, &title, &chapter);
                    // Menus are reported as title 0, chapter 0, hence the "0.0" in the expected
                    // lists.
                    visited += std::to_string(title) + "." + std::to_string(chapter) + " ";
                    // Ends the playing of a looped disc, which never stops by itself.
                    if (--most == 0) return visited;
                    break;
                }
                default: break;
            }
        }
        // An error while reading becomes part of the list, so a comparison shows it.
        return visited + dvdnav_err_to_string(player_);
    }
    bool ShowMenu() { return dvdnav_menu_call(player_, DVD_MENU_Root) == DVDNAV_STATUS_OK; }
    // Taken from the navigation pack that was read last, so Play must have reached the menu
    // before.
    int CountButtons() const { return dvdnav_get_current_nav_pci(player_)->hli.hl_gi.btn_ns; }
    int GetButton() const {
        int button = 0;
        dvdnav_get_current_highlight(player_, &button);
        return button;
    }
    bool Press(int button) {
        return dvdnav_button_select_and_activate(player_, dvdnav_get_current_nav_pci(player_), button) ==
               DVDNAV_STATUS_OK;
    }

private:
    dvdnav_t* player_ = nullptr;
};

class Dvd : public Test {
protected:
    Dvd() {
        WriteSetting(kProfile, "VOB_PAL", "1");
        WriteSetting(kProfile, "VOB_AverageBitrate", "1000");
        dvd.outputFolder = root;
        dvd.profile = kProfile;
        dvd.imagePath = ScratchFolder() + "/video.iso";
    }

    // Appends a clip, so a second call for the same title makes it longer and replaces nothing.
    void AddVideo(int title, int64_t length, std::initializer_list<int64_t> marks = {}) {
        LDiscClip clip;
        clip.video = MakeCounted<Video>(length);
        // 48 samples for each millisecond make the sound as long as the video: 1000 ms are 48'000
        // samples.
        clip.sound = MakeSound(Tone(440, length * 48, 48'000), 48'000);
        for (const int64_t mark : marks) clip.chapters.Insert(mark);
        dvd.GetTitle(title).clips.push_back(std::move(clip));
    }

    const platform::App app{"disc_tests"};
    LPlainTaskContext task;
    LDvdVmgWriter dvd;
    const std::string root = ScratchFolder(), folder = root + "/VIDEO_TS";
};

class DvdFaults : public Dvd {};

}  // namespace

TEST_F(Dvd, HoldsAVideoWithItsChapters) {
    AddVideo(1, 20'000, {0, 5000, 19'900});
    ASSERT_EQ(dvd.Run(task), LResult::Done) << dvd.error;
    for (const std::string& disc : {root, dvd.imagePath}) {
        const std::string content = RunTool("lsdvd -c '" + disc + "' 2>/dev/null");
        EXPECT_THAT(content, HasSubstr("Title: 01, Length: 00:00:20.000 Chapters: 03, Cells: 03"));
        EXPECT_THAT(content, HasSubstr("Chapter: 01, Length: 00:00:05.000"));
        // The mark at 19'900 falls inside a picture and moves to the next one, at 19'920. That
        // leaves 14'920 ms for chapter 2 and two pictures for chapter 3.
        EXPECT_THAT(content, HasSubstr("Chapter: 02, Length: 00:00:14.920"));
    }
    EXPECT_EQ(Player(dvd.imagePath).Play(), "1.1 1.2 1.3 stop");
    const std::string copy = ScratchFolder();
    EXPECT_THAT(RunTool("7z x -y -o'" + copy + "' '" + dvd.imagePath + "' 2>&1"), Not(HasSubstr("WARNING")));
    // diff returns an error code when it finds differences; with `|| true` only its output counts,
    // which must be empty.
    EXPECT_EQ(RunTool("diff -r '" + root + "' '" + copy + "' 2>&1 || true"), "");
}

// The map of a title's units leads to its navigation packs, and to no other ones.
TEST_F(Dvd, KnowsItsNavigationPacks) {
    AddVideo(1, 4000);
    dvd.mode = LDiscAuthoringProject::Mode::Author;
    ASSERT_EQ(dvd.Run(task), LResult::Done) << dvd.error;
    const std::string video = ReadWholeFile(folder + "/VTS_01_1.VOB").value_or("");
    const std::string ifo = ReadWholeFile(folder + "/VTS_01_0.IFO").value_or("");
    std::vector<uint32_t> packs, map;
    constexpr size_t kSystemHeader = 14, kMapSector = 0xE4;
    // A navigation pack has a system header right after its pack header of 14 bytes, and the start
    // code of that ends in 0xBB. `i` is the sector within the VOB, the unit that the map uses too.
    for (uint32_t i = 0; i < video.size() / kVobPack; ++i)
        if (video[i * kVobPack + kSystemHeader + 3] == '\xBB') packs.push_back(i);
    // The IFO tells in which of its sectors the map begins; times kVobPack, that is an offset in
    // bytes.
    LByteReader reader(std::string_view(ifo).substr(LByteReader(ifo.substr(kMapSector)).Big(4) * kVobPack));
    // The map begins with the index of its last byte, and those 4 bytes are no entry: 43 would
    // mean 44 / 4 - 1 = 10 entries.
    map.resize((reader.Big(4) + 1) / 4 - 1);
    for (uint32_t& sector : map) sector = reader.Big(4);
    EXPECT_GT(packs.size(), 5u);
    EXPECT_EQ(map, packs);
}

// Some players find files by the sector numbers in IFO files, not by name.
TEST_F(Dvd, HasItsFilesWherePlayersCountThem) {
    for (int i = 1; i <= 2; ++i) AddVideo(i, 500);
    ASSERT_EQ(dvd.Run(task), LResult::Done) << dvd.error;
    const std::string list = RunTool("isoinfo -l -i '" + dvd.imagePath + "'");
    const auto sectorOf = [&](const std::string& name) {
        // isoinfo prints the sector in brackets before the name, so this takes the nearest bracket
        // to the left of it. atoi skips the spaces inside.
        const size_t start = list.rfind('[', list.find(name + ";1")) + 1;
        return static_cast<uint32_t>(std::atoi(list.c_str() + start));
    };
    const auto numberAt = [&](const std::string& file, size_t at) {
        return LByteReader(ReadWholeFile(folder + "/" + file).value_or("").substr(at)).Big(4);
    };
    constexpr size_t kLastSector = 0x0C, kLastIfoSector = 0x1C, kFirstTitle = 0x810, kSecondTitle = 0x81C;
    const uint32_t disc = sectorOf("VIDEO_TS.IFO");
    // The IFO counts the sectors of title sets from its own first sector, not from the start of
    // the image.
    EXPECT_EQ(disc + numberAt("VIDEO_TS.IFO", kFirstTitle), sectorOf("VTS_01_0.IFO"));
    EXPECT_EQ(disc + numberAt("VIDEO_TS.IFO", kSecondTitle), sectorOf("VTS_02_0.IFO"));
    for (const std::string name : {"VIDEO_TS", "VTS_01_0", "VTS_02_0"}) {
        // The backup is as long as the IFO and ends the set. If the set's last sector is 99 and
        // the IFO's is 9, the backup starts at 99 - 9 = 90.
        EXPECT_EQ(
            sectorOf(name + ".IFO") + numberAt(name + ".IFO", kLastSector) - numberAt(name + ".IFO", kLastIfoSector),
            sectorOf(name + ".BUP"));
    }
}

TEST_F(Dvd, PlaysOneTitleAfterTheOther) {
    for (int i = 1; i <= 3; ++i) AddVideo(i, 1000);
    WriteSetting("Settings", "LoopedDVD", "");
    ASSERT_EQ(dvd.Run(task), LResult::Done) << dvd.error;
    EXPECT_EQ(Player(dvd.imagePath).Play(), "1.1 2.1 3.1 stop");

    WriteSetting("Settings", "LoopedDVD", "1");
    const LResult again = dvd.Run(task);
    // Done before the check below, which may leave the test early and would then keep the disc
    // looped for the tests that follow.
    DeleteSetting("Settings", "LoopedDVD");
    ASSERT_EQ(again, LResult::Done) << dvd.error;
    // Seven chapters are two full rounds and the start of a third.
    EXPECT_EQ(Player(dvd.imagePath).Play(7), "1.1 2.1 3.1 1.1 2.1 3.1 1.1 ");

    LDvdVmgWriter copy;
    copy.CopyTitlesFrom(dvd);
    // The copy knows how long the encoded titles are, yet doesn't count as using them.
    EXPECT_EQ(copy.GetTitle(3).encodedLength, 1000);
    EXPECT_FALSE(copy.GetTitle(3).IsInUse());
}

TEST_F(Dvd, ClearsItsFolderOfOldFiles) {
    fs::create_directory(folder);
    // The old DVD files must not get onto the disc, not even the one in small letters. The notes
    // don't get there either, but they stay in the folder.
    for (const char* name : {"/VTS_07_1.VOB", "/video_ts.ifo", "/notes.txt"})
        ASSERT_TRUE(WriteWholeFile(folder + name, "old"));
    AddVideo(1, 500);
    dvd.mode = LDiscAuthoringProject::Mode::Author;
    ASSERT_EQ(dvd.Run(task), LResult::Done) << dvd.error;
    std::vector<std::string> onDisc;
    for (const auto& file : (*dvd.compilation.Root().children.find("VIDEO_TS"))->children) onDisc.push_back(file->name);
    EXPECT_THAT(onDisc, ElementsAre("VIDEO_TS.BUP", "VIDEO_TS.IFO", "VTS_01_0.BUP", "VTS_01_0.IFO", "VTS_01_1.VOB"));
    EXPECT_TRUE(fs::exists(folder + "/notes.txt"));
}

TEST_F(Dvd, HasMenusThatLeadToItsTitles) {
    // `defaultButton` counts from 1, as libdvdnav does, while the deque counts from 0.
    const auto addMenu = [](LDvdVtsWriter& set, int defaultButton) -> std::deque<LDvdMenuButton>& {
        LDvdMenuPgc& menu = set.AddMenu();
        menu.background = MakeImage(0xFF804020);
        menu.AddButton({100, 200, 300, 250}, "Смотреть");
        menu.AddButton({100, 300, 300, 350}, "Меню");
        menu.buttons[static_cast<size_t>(defaultButton) - 1].isDefault = true;
        return menu.buttons;
    };
    for (int i = 1; i <= 2; ++i) AddVideo(i, 2000, {0, 1000});
    auto& first = addMenu(dvd.GetMenuDomain(), 1);  // two menus of the disc, which share a file
    first[0].targetTitle = first[0].targetChapter = 1;
    first[1].targetMenu = 2;
    auto& second = addMenu(dvd.GetMenuDomain(), 2);
    // With no chapter given, the title plays from its first one.
    second[0].targetTitle = 2;
    second[1].targetMenu = 1;
    auto& ofTitle = addMenu(dvd.GetTitle(2), 2);
    // With no title given, the chapter is one of the title that has the menu.
    ofTitle[0].targetChapter = 2;
    ofTitle[1].targetTitle = 2;
    // Makes 42 buttons with the two before, more than the 36 that a DVD menu can hold.
    for (int i = 0; i < 40; ++i) dvd.GetTitle(2).menus[0].AddButton({10 * i, 400, 10 * i + 8, 420});
    ASSERT_EQ(dvd.Run(task), LResult::Done) << dvd.error;

    Player player(dvd.imagePath);
    EXPECT_EQ(player.Play(), "0.0 still");
    EXPECT_EQ(player.GetButton(), 1);
    ASSERT_TRUE(player.Press(2));
    EXPECT_EQ(player.Play(), "0.0 still");
    EXPECT_EQ(player.GetButton(), 2) << "of the second menu";
    ASSERT_TRUE(player.Press(1));
    // Stops at the first chapter, so that the title is still playing when its menu is called.
    EXPECT_EQ(player.Play(1), "2.1 ");
    ASSERT_TRUE(player.ShowMenu());
    EXPECT_THAT(player.Play(), EndsWith("still"));
    EXPECT_EQ(player.CountButtons(), 36) << "no more have room";
    ASSERT_TRUE(player.Press(1));
    EXPECT_EQ(player.Play(), "2.2 stop");

    // A new player begins at the first menu again. From there title 1 runs on into title 2.
    Player other(dvd.imagePath);
    other.Play();
    ASSERT_TRUE(other.Press(1));
    EXPECT_EQ(other.Play(), "1.1 1.2 2.1 2.2 stop");
}

TEST_F(DvdFaults, AreNeverASuccess) {
    EXPECT_EQ(dvd.Run(task), LResult::Failed) << "no title";
    AddVideo(1, 1000);
    AddVideo(2, 1000);
    // Leaves the clip with only a path that can't be opened.
    dvd.GetTitle(2).clips[0].video = nullptr;
    dvd.GetTitle(2).clips[0].path = "/nowhere/video.mp4";
    EXPECT_EQ(dvd.Run(task), LResult::Failed) << "no video";
    dvd.GetTitle(2).clips.clear();
    EXPECT_EQ(dvd.Run(task), LResult::Failed) << "no clip";
    EXPECT_EQ(dvd.status.code, LBurnCode::DvdAuthoringFailed);
    // Makes the title whole again, since the sizes below come from a run that succeeded.
    AddVideo(2, 1000);
    ASSERT_EQ(dvd.Run(task), LResult::Done) << dvd.error;

    const uintmax_t video = fs::file_size(folder + "/VTS_01_1.VOB"), image = fs::file_size(dvd.imagePath);
    // The image of the good run could otherwise be taken for one that a failed run left behind.
    fs::remove(dvd.imagePath);
    // The last two are one byte short of what the VOB and the image need, so nearly everything
    // fits before the failure.
    for (const uintmax_t room : {uintmax_t{1000}, uintmax_t{3000}, video - 1, image - 1}) {
        const FullDisk disk(room);
        EXPECT_EQ(dvd.Run(task), LResult::Failed) << room;
        EXPECT_FALSE(fs::exists(dvd.imagePath)) << room;
    }
}

TEST_F(DvdFaults, IncludeBeingCancelledAtAnyStage) {
    AddVideo(1, 1000);
    LDvdMenuPgc& menu = dvd.GetMenuDomain().AddMenu();
    menu.background = MakeImage(0xFF804020);
    menu.AddButton({100, 200, 300, 250}).targetTitle = 1;
    int stops = 0;
    // The stop comes after 0, 1, 2, 3, 5, 7, 10, 14 and more calls, until a run gets through
    // without one. All runs share a writer, so a cancelled run must leave it fit for the next.
    for (int calls = 0;; calls += 1 + calls / 3, ++stops) {
        StoppedTask stopping(calls);
        const LResult result = dvd.Run(stopping);
        if (!stopping.WasStopped()) {
            EXPECT_EQ(result, LResult::Done) << dvd.error;
            break;
        }
        EXPECT_EQ(result, LResult::Cancelled) << calls;
        EXPECT_FALSE(fs::exists(dvd.imagePath)) << calls;
    }
    // Shows that the writer asks often enough to be stopped at many different points.
    EXPECT_GT(stops, 10);
}
