// Windows that the program shows by itself: both forms of the welcome, sample projects, the help overlay.
#include <filesystem>

#include "app/start/start_screen.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/variants.h"
#include "tests/app/editor.h"
#include "tests/support/scratch.h"

using platform::Driver;
using platform::Point;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

namespace {

// Control ids of the dialog.
constexpr int kShowsAtStart = 3000, kNewProject = 3002, kOpenSample = 3005, kFiles = 3007, kOpenRecent = 3008;
constexpr int kStartScreen = 9997, kSamples = 3001;

class StartUp : public EditorTest {
protected:
    StartUp() {
        WriteSetting("Settings", "EnableWelcomeDialog", "1");
        // File0 names a file that doesn't exist and File3 a real project, with numbers 1 and 2
        // left out, so a test that opens a recent file also shows that gaps and missing files do
        // no harm.
        WriteSetting("RecentFileList", "File0", "/nowhere/gone.apj");
        WriteSetting("RecentFileList", "File3", MakeProject());
    }
    void UseStartScreen() { SetSplitVariant("MORVANENewwelcomedlgon", "MORVANENewwelcomedlgoff", true); }
};

}  // namespace

TEST_F(StartUp, DialogOpensWhatItsRowSays) {
    Run({}, [&](Driver& user) {
        // The word "Пропустить" stands for the welcome in these tests: it is in the tree while the
        // dialog is shown, and the later runs look for its absence.
        EXPECT_THAT(user.tree({}), HasSubstr("Пропустить"));
        user.grab({}, GalleryPath("welcome"));
        user.click({.tag = kFiles, .at = Point{40, 36}});
        user.click({.tag = kOpenRecent});
        EXPECT_THAT(Title(), HasSubstr("Сцена.apj"));
    });
    // A project among the arguments keeps the welcome away, although the setting still asks for
    // it.
    Run({MakeProject()}, [&](Driver& user) { EXPECT_THAT(user.tree({}), Not(HasSubstr("Пропустить"))); });
}

TEST_F(StartUp, IsOverOnceTheUserDoesntWantIt) {
    Run({}, [&](Driver& user) {
        // Nothing writes the setting again between the two runs, so the second one sees what this
        // click has left behind.
        user.click({.tag = kShowsAtStart});
        user.click({.tag = kNewProject});
        EXPECT_EQ(ObjectNames(), "");
    });
    Run({}, [&](Driver& user) { EXPECT_THAT(user.tree({}), Not(HasSubstr("Пропустить"))); });
}

TEST_F(StartUp, StartScreenDoesTheSame) {
    UseStartScreen();
    Run({}, [&](Driver& user) {
        user.grab({}, GalleryPath("start-screen"));
        user.click({.tag = kStartScreen, .at = Point{60, 200}});  // the first existing file
        EXPECT_THAT(Title(), HasSubstr("Сцена.apj"));
    });
    Run({}, [&](Driver& user) {
        user.key("Escape");
        // "-" is the answer while there is no project, and an empty text is a project without
        // objects. Escape therefore closes the screen without making a project.
        EXPECT_EQ(ObjectNames(), "-");
        user.pick("Файл/Новый проект");
        EXPECT_EQ(ObjectNames(), "");
    });
    Run({}, [&](Driver& user) {
        user.key("Down");
        user.key("Return");
        EXPECT_EQ(ObjectNames(), "") << "the first tile makes a new project";
    });
}

// When the program runs, a double click on a project starts it again, and the running program gets the path.
TEST_F(StartUp, GivesWayToADocument) {
    // The dialog must come first, because nothing in the loop turns the start screen off again.
    for (const bool isScreen : {false, true}) {
        if (isScreen) UseStartScreen();
        Run({}, [&](Driver& user) {
            user.onMain([&] { editor_->HandOverArguments({MakeProject()}); });
            EXPECT_TRUE(user.waitFor([&] { return Title().ends_with("Сцена.apj"); }));
            // The welcome has to close by itself. If it stayed open over the project, the title
            // alone wouldn't show it.
            EXPECT_FALSE(platform::modalWindow());
        });
    }
}

TEST_F(StartUp, SamplesBecomeProjectsOfTheUser) {
    Run({}, [&](Driver& user) {
        user.click({.tag = kOpenSample});
        EXPECT_TRUE(user.waitFor([&] { return user.tree({}).find(std::to_string(kSamples)) != std::string::npos; }));
        user.grab({}, GalleryPath("samples"));
        user.click({.tag = kSamples, .at = Point{400, 100}});
        EXPECT_TRUE(user.waitFor([&] { return ObjectNames().ends_with("Музыка"); }));
        // The sample arrives without a name, a path or changes, so it counts as a new project and
        // not as the sample's own file.
        EXPECT_THAT(Title(), HasSubstr("Без имени"));
        platform::postWait([&] {
            EXPECT_FALSE(editor_->GetSession().IsModified());
            EXPECT_EQ(editor_->GetSession().GetPath(), "");
        });
    });
}

TEST_F(StartUp, HelpIsShownUntilAProjectWasOpened) {
    SetSplitVariant("MORVANEHelpoverlayv3on", "MORVANEHelpoverlayv3off", true);
    // The space after the number keeps longer ids such as 25001 from matching.
    constexpr char kOverlay[] = "2500 ";
    // Does a whole run of the program. Escape closes the welcome first, and the inner variable
    // carries the answer out of the script.
    const auto isShown = [&] {
        bool isShown = false;
        Run({}, [&](Driver& user) {
            platform::postWait([&] { editor_->SetClientSize({1600, 900}); });
            user.key("Escape");
            isShown = user.tree({}).find(kOverlay) != std::string::npos;
            user.key("Space");
        });
        return isShown;
    };
    EXPECT_TRUE(isShown());
    // What is remembered between runs is that a project was opened: the run before this one had
    // none and still showed the overlay.
    Run({MakeProject()}, [](Driver&) {});
    EXPECT_FALSE(isShown());
}

TEST(StartScreenTexts, TellWhenAProjectWasChanged) {
    // Five minutes past midnight separates calendar days from hours: 23:59 is six minutes ago, yet
    // it is yesterday. As 2024 is a leap year, that day is 29 February, and the 28th already gets
    // a plain date without a time.
    const LDateTime now = MakeDateTime(2024, 3, 1, 0, 5);
    EXPECT_EQ(DescribeTimeOfChange(MakeDateTime(2024, 3, 1, 0, 1), now), "Сегодня в 00:01");
    EXPECT_EQ(DescribeTimeOfChange(MakeDateTime(2024, 2, 29, 23, 59), now), "Вчера в 23:59");
    EXPECT_EQ(DescribeTimeOfChange(MakeDateTime(2024, 2, 28, 23, 59), now), "2024-02-28");
}
