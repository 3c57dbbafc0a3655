// Dialogs for choosing a composition, an animation or a file.
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "editor_dialogs/composition/composition_list.h"
#include "editor_dialogs/file_source.h"
#include "editor_dialogs/missing_files.h"
#include "editor_dialogs/text_animation.h"
#include "model/source_object.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using platform::Point;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::Pair;

namespace {

constexpr int kList = 103;

void PressReturn(Driver& user) { user.key("Return"); }

// Chooses a row of the file panel's list after waiting for the folder to be read.
void ChooseRow(Driver& user, const std::string& name, int row) {
    // The name only shows that the folder has been read; the row is picked by number, so callers
    // must know the order of entries. After 200 short pauses the clicks go ahead even if the name
    // has not appeared.
    constexpr int kRows = 3;
    for (int i = 0; i < 200 && user.tree({.tag = kRows}).find(name) == std::string::npos; ++i) {
        user.waitFor([] { return false; }, 20);
    }
    // The click lands on the first row and each Down moves one further: with a.mov, b.wav, c.png
    // and x.mov listed, row 3 is x.mov.
    user.click({.tag = kRows, .at = Point{30, 40}});
    for (int i = 0; i < row; ++i) user.key("Down");
    user.key("Return");
}

using ChoicesTest = DialogsTest;

}  // namespace

// Compositions

TEST_F(ChoicesTest, CompositionsThatCanBeShownInTheActiveOne) {
    MVProject project;
    for (const char* name : {"Активная", "Внешняя", "Титры", "Финал"}) {
        project.compositions.push_back(std::make_unique<MVSourceComposition>(name));
    }
    const auto& all = project.compositions;
    project.activeComposition = all[0]->Serial();
    // The second composition now contains the active one, so showing it there would make a loop.
    // That leaves all[2] and all[3] as the rows of the list.
    all[1]->InsertChild(0, std::make_unique<MVObjectComposition>(all[0].get()));

    std::optional<MVSerial> chosen;
    const auto run = [&] { chosen = RunCompositionListDialog(&owner, project); };
    Drive(run, [](Driver& user) {
        const std::string shown = user.tree({});
        EXPECT_THAT(shown, HasSubstr("Титры"));
        EXPECT_THAT(shown, Not(HasSubstr("Внешняя")));
        EXPECT_THAT(shown, Not(HasSubstr("Активная")));
        PressReturn(user);  // nothing is selected
        // These keys count only if the Return above left the dialog open. The first Down selects
        // all[2], the second all[3].
        user.key("Down");
        user.key("Down");
        PressReturn(user);
    });
    EXPECT_EQ(chosen, all[3]->Serial());
    Drive(run, [](Driver& user) { user.click({.tag = kList, .at = Point{40, 40}}, 0, 0, 2); });
    EXPECT_EQ(chosen, all[2]->Serial());

    // With just the active composition left, the list is empty and OK has nothing to return, so
    // Escape ends the dialog. The run assigns chosen anew, so the earlier serial cannot remain in
    // it.
    project.compositions.resize(1);
    Drive(run, [](Driver& user) {
        user.click({.tag = kCommandOK});
        user.key("Escape");
    });
    EXPECT_EQ(chosen, std::nullopt);
}

// Text animations

TEST_F(ChoicesTest, TextAnimationsAndTheirLength) {
    constexpr int kPreview = 3005, kFitAnimation = 200, kFitComposition = 201;
    // Lengths are typed in seconds and returned in milliseconds: 0.1 gives 100. The dialog is
    // opened with 4000, so 5 seconds is too long and brings up a question; one answer cuts the
    // animation to 4000, the other keeps 5000 and sets fitsComposition.
    const struct {
        const char* typed;
        std::function<void(Driver&)> answer;
        int64_t duration;
        bool fitsComposition;
    } cases[] = {
        {"3", {}, 3000, false},
        {"0.1", {}, 100, false},
        {"5", [](Driver& user) { user.click({.tag = kFitAnimation}); }, 4000, false},
        {"5", [](Driver& user) { user.click({.tag = kFitComposition}); }, 5000, true},
    };
    for (const auto& c : cases) {
        std::optional<MVTextAnimationChoice> chosen;
        Drive([&] { chosen = RunTextAnimationDialog(&owner, 4000); },
              [&](Driver& user) {
                  user.key("Tab");
                  user.type("0.09");
                  PressReturn(user);  // an invalid length
                  // The refused 0.09 is still in the field and must be selected for the new text
                  // to replace it.
                  user.key("Ctrl+A");
                  user.type(c.typed);
                  user.click({.tag = kPreview});
                  PressReturn(user);
                  // The cases that fit have no question to answer, and calling their empty
                  // std::function would throw.
                  if (c.answer) c.answer(user);
              });
        // Stops on an empty result, because the lines below dereference it.
        ASSERT_TRUE(chosen) << c.typed;
        EXPECT_EQ(chosen->kind, MVTextAnimationChoice::Motion);
        EXPECT_EQ(chosen->duration, c.duration);
        EXPECT_EQ(chosen->fitsComposition, c.fitsComposition);
    }
}

// Files

TEST(MediaFormat, Texts) {
    // 1920 and 1080 share the divisor 120, which gives 16:9.
    MVVideoSource video("a.mp4", LMediaVideoFormat(LImageFormat(PixelYUV420P, 1920, 1080), 29.97), 1000);
    EXPECT_EQ(DescribeMediaFormat(video), "1920 x 1080 [16:9], 29.97 fps, IYUV");
    video.sound = std::make_unique<MVAudioSource>("a.mp4", 48'000, 2, 48'000);
    EXPECT_EQ(DescribeMediaFormat(video), "1920 x 1080 [16:9], 29.97 fps, IYUV; 48000 Гц, 2 каналов");
    // RGB565 takes 5 + 6 + 5 = 16 bits a pixel.
    EXPECT_EQ(DescribeMediaFormat(MVImageSource("a.png", LImageFormat(PixelRGB565, 40, 30))), "40 x 30, 16 bpp");
}

TEST_F(ChoicesTest, AnotherFileForAnObject) {
    constexpr int kChange = 102;
    const std::string folder = ScratchFolder();
    for (const char* name : {"a.png", "b.png"}) EXPECT_TRUE(WriteWholeFile(JoinPath(folder, name), "x"));
    const MVImageSource photo(JoinPath(folder, "a.png"), LImageFormat(PixelBGRA32, 4, 3));
    const auto choose = [&](int row) {
        std::optional<std::string> chosen;
        Drive([&] { chosen = RunFileSourceDialog(&owner, "Море", photo); },
              [&](Driver& user) {
                  user.click({.tag = kChange});
                  ChooseRow(user, "b.png", row);
                  user.click({.tag = kCommandOK});
              });
        return chosen;
    };
    // Row 0 is a.png, the file that photo already uses, so confirming it counts as no change.
    EXPECT_EQ(choose(0), std::nullopt) << "the same one again";
    EXPECT_EQ(choose(1), JoinPath(folder, "b.png"));
}

TEST_F(ChoicesTest, FilesThatWereMovedTogether) {
    constexpr int kMissingList = 101;
    const std::string before = ScratchFolder(), now = JoinPath(before, "now");
    ASSERT_TRUE(CreateFolderTree(now));
    // No missing file is called x.mov, and d.png, missing below, is not in the new folder, so no
    // question about it comes up.
    for (const char* name : {"a.mov", "b.wav", "c.png", "x.mov"}) EXPECT_TRUE(WriteWholeFile(JoinPath(now, name), "x"));
    std::vector<std::string> missing;
    for (const char* name : {"a.mov", "b.wav", "c.png", "d.png"}) missing.push_back(JoinPath(before, name));
    const auto run = [&](int row, const std::function<void(Driver&)>& answer) {
        std::optional<std::map<std::string, std::string>> replacements;
        Drive([&] { replacements = RunMissingFilesDialog(&owner, missing); },
              [&](Driver& user) {
                  // The double click on the first missing file opens the file panel. The first
                  // ChooseRow then enters the new folder and the second picks the replacement for
                  // a.mov.
                  user.click({.tag = kMissingList, .at = Point{40, 40}}, 0, 0, 2);
                  ChooseRow(user, "now", 0);
                  ChooseRow(user, "x.mov", row);
                  answer(user);
                  user.click({.tag = kCommandOK});
              });
        return replacements.value_or(std::map<std::string, std::string>());
    };
    const auto moved = [&](int file, const char* name) {
        return Pair(missing[static_cast<size_t>(file)], JoinPath(now, name));
    };
    EXPECT_THAT(run(3, [](Driver&) {}), ElementsAre(moved(0, "x.mov"))) << "another name: no questions";
    // Finding a.mov under its own name makes the dialog ask about the others in list order: tag 1
    // accepts b.wav, tag 2 declines c.png.
    const auto replaceFirst = [](Driver& user) {
        user.click({.tag = 1});
        user.click({.tag = 2});
    };
    EXPECT_THAT(run(0, replaceFirst), ElementsAre(moved(0, "a.mov"), moved(1, "b.wav")));
    // After "All", the answer applies to all remaining files.
    const auto replaceOthers = [](Driver& user) {
        // With the box ticked, tag 2 still declines b.wav, the file being asked about, while c.png
        // after it is replaced without a second question.
        user.click({.tag = 4, .at = Point{8, 10}});
        user.click({.tag = 2});
    };
    EXPECT_THAT(run(0, replaceOthers), ElementsAre(moved(0, "a.mov"), moved(2, "c.png")));

    // A missing file from another folder has the same name as one that was moved.
    missing.insert(missing.begin() + 1, "/elsewhere/b.wav");
    const auto replaceAll = [](Driver& user) {
        user.click({.tag = 4, .at = Point{8, 10}});
        user.click({.tag = 1});
    };
    // The insertion moved b.wav to index 2 and c.png to 3. Index 1 stays unreplaced although the
    // new folder holds a b.wav, because its old folder differs from that of a.mov.
    EXPECT_THAT(run(0, replaceAll), ElementsAre(moved(0, "a.mov"), moved(2, "b.wav"), moved(3, "c.png")));
}
