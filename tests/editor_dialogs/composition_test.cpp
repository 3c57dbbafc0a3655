/*
 * Drives the composition properties dialog with simulated clicks and keys and compares the
 * settings it returns with those it was given. Edit runs the dialog inside Drive, and the script
 * passed to it has to close the dialog itself: Return gives back settings, and Escape gives
 * nullopt. Settings are copied out of a composition, edited, and reach the composition again only
 * through ApplyTo. The ratio parser and the background templates are also called directly. Stored
 * settings and the library downloader are shared by the whole process, so tests that depend on
 * them set them first.
 */
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/os/folders.h"
#include "corelib/os/library_files.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/variants.h"
#include "editor_dialogs/composition/composition_dialog.h"
#include "editor_dialogs/composition/composition_video_page.h"
#include "editor_dialogs/fill/background_templates.h"
#include "imagecodecs/codecs.h"
#include "model/editor_presets.h"
#include "project/project_file.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using platform::Point;

namespace {

// The two pages reuse numbers: 107 is the ratio on one and the button for no background on the
// other. A tag is therefore right only while its own page is open.
enum Control { kName = 101, kRatio = 107, kRate, kHours = 209, kSeconds = 215 };
enum BackgroundControl { kNone = 107, kSolid, kPattern = 120, kTemplate };

class CompositionTest : public DialogsTest {
protected:
    CompositionTest() {
        // A static local is set once in a process, so the codecs are registered a single time
        // however many tests build this fixture. The comma gives the void call a value to store.
        static const bool registered = (RegisterImageCodecs(), true);
        (void)registered;
        // The entry for a ratio of one's own is switched on for every test here. The list of
        // recent ratios is emptied because one test expects exactly one entry in it.
        SetSplitVariant("MORVANECustomaspectratioon", "MORVANECustomaspectratiooff", true);
        DeleteSettingSection("RecentAspectRatiosList");
    }

    // The result stays empty when the dialog is cancelled, which lets callers tell a cancelled
    // dialog from one accepted without changes.
    std::optional<MVCompositionSettings> Edit(const MVCompositionSettings& settings,
                                              const std::function<void(Driver&)>& script,
                                              MVCompositionPage page = MVCompositionPage::Video) {
        std::optional<MVCompositionSettings> edited;
        Drive([&] { edited = RunCompositionPropertiesDialog(&owner, settings, page); }, script);
        return edited;
    }
};

void PressReturn(Driver& user) { user.key("Return"); }

// Selecting everything first makes the typed text replace the old content instead of being
// inserted into it.
void TypeInto(Driver& user, int id, const std::string& text) {
    user.click({.tag = id, .at = Point{20, 10}});
    user.key("Ctrl+A");
    user.type(text);
}

// Each call writes to the same path, so the bytes must be read before the next save. A file that
// can't be read gives an empty string.
std::string BytesOf(const MVProject& project) {
    const std::string path = ScratchFolder() + "/project.apj";
    EXPECT_TRUE(SaveProject(path, project));
    return ReadWholeFile(path).value_or("");
}

}  // namespace

TEST_F(CompositionTest, OddValuesComeBackUntouched) {
    MVProject project;
    // These ratios would suffer from being tidied up: 32:18 would shrink to 16:9, and 0:0 is one
    // that the parser refuses. The size before each push_back runs from 0 to 3 and serves as the
    // background kind.
    for (const LAspectRatio aspect : {LAspectRatio{32, 18}, {3, 2}, {1, 2147483647}, {0, 0}}) {
        auto composition = std::make_unique<MVSourceComposition>("  Сцена\n1 ", aspect, 12'503, 23.976);
        composition->backgroundColor = {1.0 / 3, 0.5, 2};
        composition->background =
            static_cast<int32_t>(project.compositions.size());  // one composition for each of the four kinds
        // The image is set for all four kinds, so data that the chosen kind doesn't use has to
        // survive as well.
        composition->SetBackgroundImage(LImageBuffer(PixelBGRA32, 2, 2));
        project.compositions.push_back(std::move(composition));
    }
    // A typed rate is brought down to 60, but a stored 240 must stay as long as nobody edits it.
    project.compositions[1]->format.frameRate = 240;
    // 2^45 milliseconds is far beyond 32 bits, so a narrower number anywhere on the way would
    // change the saved file.
    project.compositions[2]->duration = int64_t{1} << 45;
    const std::string before = BytesOf(project);
    for (const auto& composition : project.compositions) {
        const MVCompositionSettings settings(*composition);
        const auto seeBothPages = [](Driver& user) {
            user.click({.tag = 1, .at = Point{90, 14}});
            PressReturn(user);
        };
        const std::optional<MVCompositionSettings> edited = Edit(settings, seeBothPages);
        ASSERT_TRUE(edited);
        EXPECT_EQ(*edited, settings);
        // Applying unchanged settings must write nothing new. The saved bytes are compared at the
        // end, which also covers parts of a composition that the settings don't hold.
        edited->ApplyTo(*composition);
    }
    EXPECT_EQ(BytesOf(project), before);
}

TEST_F(CompositionTest, AllOfItCanBeChanged) {
    const MVSourceComposition composition("Сцена", {16, 9}, 5000, 30);
    // Each typed value is put in order on the way out: the blanks around the name go, 32:20 is
    // divided by 4 to give 8:5, and 120 frames are limited to 60. Replacing the 5 seconds by 7
    // gives 7000 milliseconds.
    const std::optional<MVCompositionSettings> edited = Edit(MVCompositionSettings(composition), [](Driver& user) {
        TypeInto(user, kName, "  Титры ");
        TypeInto(user, kRatio, "32 : 20");
        TypeInto(user, kRate, "120");
        TypeInto(user, kSeconds, "7");
        PressReturn(user);
    });
    ASSERT_TRUE(edited);
    EXPECT_EQ(edited->name, "Титры");
    EXPECT_EQ(edited->aspect, (LAspectRatio{8, 5}));
    EXPECT_EQ(edited->frameRate, 60);
    EXPECT_EQ(edited->duration, 7000);
    // The list is loaded afresh from the settings, where the dialog has put the ratio in its
    // reduced form.
    RecentAspectRatioList recent;
    recent.Load();
    EXPECT_THAT(recent.GetRatios(), testing::ElementsAre(LAspectRatio{8, 5}));
}

TEST_F(CompositionTest, AnotherFrameRateKeepsTheLength) {
    // At 30 frames a second, 5500 ms are 165 frames. If the dialog kept that count at 60 frames,
    // only 2750 ms would be left.
    const MVSourceComposition composition("Сцена", {16, 9}, 5500, 30);
    const std::optional<MVCompositionSettings> edited = Edit(MVCompositionSettings(composition), [](Driver& user) {
        TypeInto(user, kRate, "60");
        PressReturn(user);
    });
    ASSERT_TRUE(edited);
    EXPECT_EQ(edited->frameRate, 60);
    EXPECT_EQ(edited->duration, 5500);
}

// Invalid values are reported and not stored, even if the user then cancels.
TEST_F(CompositionTest, WhatIsWrongIsSaidAndNothingStored) {
    const MVSourceComposition composition("Сцена", {16, 9}, 5000, 30);
    const MVCompositionSettings settings(composition);
    // The good new name goes in first, so a dialog that stored fields one by one before finding
    // the bad one would be caught. For kName itself, the second text simply replaces the first.
    const auto giveUp = [](int id, const char* text) {
        return [=](Driver& user) {
            TypeInto(user, kName, "Другая");
            TypeInto(user, id, text);
            PressReturn(user);
            // The message must already be there when Return has been handled, because the wait is
            // given no time.
            EXPECT_TRUE(user.waitFor([] { return platform::modalWindow() != nullptr; }, 0)) << text;
            user.key("Escape");
        };
    };
    EXPECT_EQ(Edit(settings, giveUp(kName, "   ")), std::nullopt);
    EXPECT_EQ(Edit(settings, giveUp(kRatio, "17")), std::nullopt);
    EXPECT_EQ(Edit(settings, giveUp(kRatio, "0:9")), std::nullopt);
    EXPECT_EQ(Edit(settings, giveUp(kSeconds, "0")), std::nullopt);
}

TEST(AspectRatioText, Forms) {
    // Both sides must be from 1 to 2147483647; larger numbers are refused and don't wrap round.
    // Blanks around the colon are allowed. The 16:9 label may follow its ratio, but "16:10 wide"
    // is refused. Nothing is reduced at this stage: 16:10 stays 16:10.
    const struct {
        const char* text;
        std::optional<LAspectRatio> ratio;
    } cases[] = {
        {"16 : 10", LAspectRatio{16, 10}},
        {" 16:10", LAspectRatio{16, 10}},
        {"16 : 9 широкоэкранное ТВ", LAspectRatio{16, 9}},
        {"2147483647:1", LAspectRatio{2147483647, 1}},
        {"16", {}},
        {"16:10:9", {}},
        {"0:9", {}},
        {"9:0", {}},
        {"abc:10", {}},
        {"16:10 wide", {}},
        {"-16:10", {}},
        {"2147483648:1", {}},
        {"99999999999999999999999:1", {}},
        {"", {}},
    };
    for (const auto& [text, ratio] : cases) EXPECT_EQ(ParseAspectRatio(text), ratio) << text;
}

TEST_F(CompositionTest, ARatioOfOnesOwn) {
    const MVSourceComposition composition("Сцена", {3, 2}, 5000, 30);
    // An empty answer means leaving the inner question with Escape. Otherwise the two sides are
    // typed with Tab between them, and the first Return closes the inner question. The last Return
    // is for the properties dialog in both cases.
    const auto choose = [](const char* answer) {
        return [=](Driver& user) {
            user.click({.tag = kRatio, .at = Point{20, 10}});
            user.key("Ctrl+A");
            user.type("Другое");
            if (*answer) {
                user.type(answer);
                user.key("Tab");
                user.type("7");
                PressReturn(user);
            } else {
                user.key("Escape");
            }
            PressReturn(user);
        };
    };
    EXPECT_EQ(Edit(MVCompositionSettings(composition), choose("5"))->aspect, (LAspectRatio{5, 7}));
    EXPECT_EQ(Edit(MVCompositionSettings(composition), choose(""))->aspect, (LAspectRatio{3, 2}))
        << "the former choice comes back";
}

// Backgrounds

TEST_F(CompositionTest, EveryTemplateIsThere) {
    // std::ssize is signed like i, so the comparison doesn't mix signed and unsigned numbers.
    for (int i = 0; i < std::ssize(GetBackgroundTemplateNames()); ++i) {
        LImageBuffer image;
        EXPECT_TRUE(LoadBackgroundTemplate(nullptr, i, image)) << i;
        EXPECT_EQ(image.GetWidth(), 1920) << i;
    }
    LImageBuffer none;
    // An index before or after the list gives false and must not read outside it.
    EXPECT_FALSE(LoadBackgroundTemplate(nullptr, 24, none));
    EXPECT_FALSE(LoadBackgroundTemplate(nullptr, -1, none));
}

TEST_F(CompositionTest, ATemplateThatCannotBeHadKeepsTheSheetOpen) {
    const MVSourceComposition composition("Сцена", {16, 9}, 5000, 30);
    const MVCompositionSettings settings(composition);
    const auto choosePattern = [](Driver& user) {
        user.click({.tag = kPattern, .at = Point{8, 12}});
        PressReturn(user);
    };
    // Choosing the pattern without picking a template is enough to get a picture. Its width of
    // 1920 shows that it was loaded and not merely named.
    const std::optional<MVCompositionSettings> edited = Edit(settings, choosePattern, MVCompositionPage::Background);
    ASSERT_TRUE(edited);
    EXPECT_EQ(edited->background.kind, MVSourceComposition::Image);
    ASSERT_TRUE(edited->backgroundImage);
    EXPECT_EQ(edited->backgroundImage->GetPixels().GetWidth(), 1920);

    WriteSetting("ServiceHosts", "Library", "example.invalid");
    std::string asked;
    // The stub notes the address and fails. It holds a reference to the local variable asked, so
    // it has to be taken out again before this test returns.
    SetLibraryDownloader([&](LTaskContext&, const std::string& url, const std::string&) {
        asked = url;
        return LResult::Failed;
    });
    // A template fetched by the first half may be lying in this folder. While it is there, the
    // dialog could open it without asking the downloader.
    DeleteFolderTree(MakeAppDataSubfolder("Backgrounds"));
    // After the message, the same sheet is still used to go back to the plain colour and accept. A
    // dialog that had closed on the failure would not return settings equal to the first ones.
    const auto giveUp = [&](Driver& user) {
        choosePattern(user);
        EXPECT_TRUE(user.waitFor([] { return platform::modalWindow() != nullptr; }, 0));
        user.click({.tag = kSolid, .at = Point{8, 12}});
        PressReturn(user);
    };
    EXPECT_EQ(Edit(settings, giveUp, MVCompositionPage::Background), settings);
    EXPECT_EQ(asked, "http://example.invalid/components/compositionbackgrounds/bokeh_blue.jpg");
    SetLibraryDownloader({});
    DeleteSetting("ServiceHosts", "Library");
}
