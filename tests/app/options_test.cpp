/*
 * Drives the options dialog through its three tabs and checks what reaches the settings. The first
 * run changes fields on all tabs, tries a cache folder that can't be used, corrects it and
 * accepts. Nothing may be stored until the whole dialog is valid. The second run accepts the
 * dialog unchanged and expects no hint about a restart and no altered setting.
 */
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "project/app_settings.h"
#include "tests/app/editor.h"
#include "tests/support/scratch.h"

using platform::Driver;
using testing::HasSubstr;
using testing::Not;

namespace {

constexpr int kSmoothPreview = 25613, kGridCell = 25618, kWelcome = 25621;
constexpr int kEject = 26604, kCacheFolder = 27604, kKeepsCache = 27610, kVideoFolder = 27616;
constexpr int kTabs = 1;

// The fields already hold text, so it is selected first and the typing replaces it.
void Replace(Driver& user, int field, const std::string& text) {
    user.click({.tag = field});
    user.key("Ctrl+A");
    user.type(text);
}

using Options = EditorTest;

}  // namespace

TEST_F(Options, AreStoredAndShownAgain) {
    const std::string folder = JoinPath(folder_, "Новая папка");
    Run({}, [&](Driver& user) {
        user.key("Ctrl+,");
        user.grab({}, GalleryPath("options-general"));
        Replace(user, kGridCell, "20");
        user.click({.tag = kSmoothPreview});
        user.click({.tag = kWelcome});
        // The tabs are one control with one tag, so a tab is chosen by the place of the click.
        user.click({.tag = kTabs, .at = platform::Point{130, 20}});
        user.grab({}, GalleryPath("options-export"));
        user.click({.tag = kEject});
        user.click({.tag = kTabs, .at = platform::Point{200, 20}});
        user.grab({}, GalleryPath("options-disk"));
        user.click({.tag = kKeepsCache});
        Replace(user, kVideoFolder, folder);
        // Folders can't be made under /proc, so the first Return must leave the dialog open with
        // its complaint.
        Replace(user, kCacheFolder, "/proc/cache");
        user.key("Return");
        EXPECT_THAT(user.tree({}), HasSubstr("Папка кэша")) << "it can't be written to";
        EXPECT_EQ(ReadSetting("Settings", "DefaultCacheFolder"), "");
        EXPECT_EQ(ReadSetting("Settings", "SnappingGridCellSize"), "") << "the user can still cancel";
        Replace(user, kCacheFolder, folder);
        user.key("Return");
        EXPECT_THAT(user.tree({}), HasSubstr("после перезапуска"));
        user.key("Return");
        EXPECT_THAT(user.tree({}), Not(HasSubstr("Папка кэша")));
    });
    EXPECT_EQ(ReadSettingInt("Settings", "SnappingGridCellSize", 0), 20);
    EXPECT_EQ(ReadSetting("Settings", "InterpolationModePreview"), "1");
    EXPECT_EQ(ReadSetting("Settings", "EnableWelcomeDialog"), "1");
    EXPECT_EQ(ReadSetting("CDRecorder", "CDLoadEject"), "0");
    EXPECT_EQ(ReadSetting("CDRecorder", "EraseCDRW"), "0");
    EXPECT_EQ(ReadSetting("Settings", "KeptCacheSize"), "0");
    EXPECT_EQ(GetDefaultCacheFolder(), folder);
    EXPECT_EQ(GetConvertedVideoFolder(), folder);
    // Changed behind the dialog's back before the second run, which must not treat it as the
    // user's change.
    WriteSetting("Settings", "EnableWelcomeDialog", "0");
    Run({}, [&](Driver& user) {
        user.key("Ctrl+,");
        user.key("Return");
        EXPECT_THAT(user.tree({}), Not(HasSubstr("после перезапуска"))) << "nothing was changed";
    });
    EXPECT_EQ(ReadSetting("Settings", "KeptCacheSize"), "0");
}
