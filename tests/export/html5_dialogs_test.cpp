/*
 * Operates the dialogs of the HTML5 export with clicks and keys, and checks what they leave in
 * MVHtml5ExportSettings or return. Each test passes Drive the call that opens a dialog and a
 * script that plays the user, which finds controls by their tags. The script has to close the
 * dialog, with Return or Escape, before the results can be checked.
 */
#include "corelib/settings/settings.h"
#include "export/html5/settings_dialog.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using testing::HasSubstr;
using testing::Not;

namespace {

constexpr int kFolder = 30601, kSize = 30605, kOtherSize = 30607, kLoops = 30610, kSaveVideo = 31605,
              kPressToPlay = 31607;

using Html5DialogsTest = DialogsTest;

}  // namespace

TEST_F(Html5DialogsTest, SizesFollowTheComposition) {
    // A preset size gives way to one that fits the composition: 1024 x 576 becomes 1024 x 768 at
    // 4:3. A custom size is kept unless it was stored for another aspect. Then its longer side
    // stays: 728 x 90 at 1.5 gives 728 / 1.5 = 485, and 1200 x 800 at 9:16 gives 1200 * 9 / 16 =
    // 675 by 1200.
    const struct {
        double aspect;
        LSize stored, chosen;
        const char* shown;
        // The aspect that the stored size was made for, or 0 if none is known. 1.7778 has to pass
        // for 16 / 9, so the comparison can't be exact.
        double storedAspect = 0;
    } cases[] = {
        {16 / 9.0, {1024, 576}, {1024, 576}, "1024 x 576 - Обычный"},
        {4 / 3.0, {1024, 576}, {1024, 768}, "1024 x 768 - Обычный"},
        {0.5, {120, 240}, {120, 240}, "120 x 240 - Очень низкий"},
        {9 / 16.0, {1024, 576}, {432, 768}, "432 x 768 - Обычный"},
        {16 / 9.0, {432, 768}, {1024, 576}, "1024 x 576 - Обычный"},
        {9 / 16.0, {1080, 1920}, {1080, 1920}, "1080 x 1920 - Custom"},
        {16 / 9.0, {1000, 500}, {1000, 500}, "1000 x 500 - Custom"},
        {16 / 9.0, {1000, 500}, {1000, 500}, "1000 x 500 - Custom", 1.7778},
        {1.5, {728, 90}, {728, 485}, "728 x 485 - Custom", 8.0889},
        {9 / 16.0, {1200, 800}, {675, 1200}, "675 x 1200 - Custom", 1.5},
    };
    for (const auto& [aspect, stored, chosen, shown, storedAspect] : cases) {
        MVHtml5ExportSettings settings;
        settings.Load();
        // The dialog refuses a folder that can't be created, and Return would then not close it.
        settings.folder = ScratchFolder();
        settings.canvas = stored;
        settings.aspect = storedAspect;
        Drive([&] { EXPECT_TRUE(ShowHtml5ExportSettings(&owner, settings, aspect)); },
              [&](Driver& user) {
                  EXPECT_THAT(user.tree({.tag = kSize}), HasSubstr(shown));
                  user.key("Return");
              });
        EXPECT_EQ(settings.canvas, chosen);
    }
}

TEST_F(Html5DialogsTest, ATypedSizeIsKeptBesideAPresetOfTheSameWidth) {
    constexpr int kHeight = 106, kKeepRatio = 111;
    MVHtml5ExportSettings settings;
    settings.Load();
    settings.folder = ScratchFolder();
    settings.canvas = {1280, 720};
    Drive([&] { EXPECT_TRUE(ShowHtml5ExportSettings(&owner, settings, 16 / 9.0)); },
          [](Driver& user) {
              user.click({.tag = kOtherSize});
              // Turns off the fixed ratio before the height is typed; otherwise 500 would pull the
              // width along to about 889.
              user.click({.tag = kKeepRatio, .at = platform::Point{8, 10}});
              user.click({.tag = kHeight});
              user.key("Ctrl+A");
              user.type("500");
              // The first Return closes the dialog for the size, the second one the settings.
              user.key("Return");
              user.key("Return");
          });
    EXPECT_EQ(settings.canvas, (LSize{1280, 500}));
}

TEST_F(Html5DialogsTest, SettingsAreRemembered) {
    MVHtml5ExportSettings settings;
    settings.Load();
    // The clicks below flip both of these boxes, so the test depends on how they start out.
    EXPECT_FALSE(settings.saveVideo);
    EXPECT_TRUE(settings.usePressToPlay);
    settings.folder = "/proc/missing";
    const std::string folder = ScratchFolder() + "/новая";
    Drive([&] { EXPECT_TRUE(ShowHtml5ExportSettings(&owner, settings, 1)); },
          [&](Driver& user) {
              user.key("Return");  // refused: it can't be created
              user.click({.tag = kFolder});
              user.key("Ctrl+A");
              user.type(folder);
              user.click({.tag = kLoops});
              user.key("Ctrl+A");
              user.type("3");
              user.click({.tag = 1, .at = platform::Point{150, 10}});  // opens the second tab
              user.click({.tag = kSaveVideo});
              user.click({.tag = kPressToPlay});
              user.grab({}, GalleryPath("html5_advanced"));
              user.key("Return");
          });
    // Nothing here calls a save, so the dialog itself must have stored the settings when it was
    // accepted.
    MVHtml5ExportSettings again;
    again.Load();
    EXPECT_EQ(again.folder, folder);
    EXPECT_EQ(again.loopCount, 3);
    EXPECT_TRUE(again.saveVideo);
    EXPECT_TRUE(again.cacheUnsafeFonts);
    EXPECT_FALSE(again.usePressToPlay);
}

TEST_F(Html5DialogsTest, TheReportListsProblems) {
    const MVHtml5ExportProblem problem = {"Клип", MVNodeType::VideoObject, true, "Видео экспорт отключен"};
    for (const bool hasProblems : {true, false}) {
        std::vector<MVHtml5ExportProblem> problems;
        if (hasProblems) problems.push_back(problem);
        Drive([&] { EXPECT_EQ(ShowHtml5ExportReport(&owner, "/tmp/page", problems), hasProblems); },
              [&](Driver& user) {
                  EXPECT_EQ(user.tree({}).find("Пропущен") != std::string::npos, hasProblems);
                  user.grab({}, GalleryPath(hasProblems ? "html5_report" : "html5_report_empty"));
                  user.key(hasProblems ? "Return" : "Escape");
              });
    }
}
