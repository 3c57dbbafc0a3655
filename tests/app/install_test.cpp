// Installs the program, and offers versions in other languages.
#include "app/install/install.h"

#include <filesystem>
#include <thread>

#include "app/install/language_page.h"
#include "app/program/run_marker.h"
#include "corelib/files/copy.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/desktop_entry.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "gui/system_services.h"
#include "platform/digest.h"
#include "tests/app/editor.h"
#include "tests/app/running_program.h"
#include "tests/net/server.h"
#include "tests/support/scratch.h"

using platform::Driver;
using testing::HasSubstr;

namespace {

// Waits up to 3000 times 10 ms, about 30 seconds, and returns early once the condition holds. The
// condition is asked once more at the end, so it must stay true after it has come true.
bool WaitFor(const std::function<bool()>& condition) {
    for (int i = 0; i < 3000 && !condition(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return condition();
}

constexpr int kOtherLanguage = 1002, kRussian = 1003;  // buttons on the page

// Programs are installed into this home folder, which is empty at first.
class Install : public EditorTest {
protected:
    // The old HOME is copied into a string before setenv replaces it; it must be set, as a null
    // pointer can't become a string. The base constructor wrote its settings before the change, so
    // the welcome dialog is switched off again for the new home.
    Install() : home_(ScratchFolder()), usualHome_(getenv("HOME")) {
        setenv("HOME", home_.c_str(), 1);
        WriteSetting("Settings", "EnableWelcomeDialog", "0");
    }
    // The environment belongs to the whole process, so later tests would otherwise see the scratch
    // home and the language that LanguageTest sets.
    ~Install() override {
        setenv("HOME", usualHome_.c_str(), 1);
        unsetenv("LANG");
    }

    // A missing file reads as "none". Its four characters also fail the checks for a size of 100,
    // so a missing program counts as not installed.
    std::string Installed(const std::string& file) {
        return ReadWholeFile(JoinPath(JoinPath(GetApplicationsFolder(), "morvane"), file)).value_or("none");
    }

    const std::string home_, usualHome_;
};

// A download server with a German version: a script that writes a file.
class LanguageTest : public Install {
protected:
    LanguageTest() {
        setenv("LANG", "de_DE.UTF-8", 1);
        WriteSetting("ServiceHosts", "MakerDownloads", server_.Host());
        const std::string folder = ScratchFolder(), zip = JoinPath(folder, "a.zip");
        // The script stands in for the program: the file "started" in the home folder proves that
        // it was unpacked and run.
        EXPECT_TRUE(WriteWholeFile(JoinPath(folder, "morvane"), "#!/bin/sh\ntouch \"$HOME/started\"\n"));
        RunTool("python3 -m zipfile -c " + zip + " " + JoinPath(folder, "morvane"));
        // The checksum is taken from the very archive that the server sends, so the download is
        // accepted unless a test changes this setting.
        WriteSetting("ServiceCredentials", "MorvaneChecksum_de", platform::sha256OfFile(zip));
        const std::string bytes = ReadWholeFile(zip).value_or("");
        server_.Reply("/components/de/morvane-language.zip",
                      FormatString("HTTP/1.1 200 OK\r\nContent-Length: %d\r\n\r\n", bytes.size()) + bytes);
    }

    // Shows the page and runs the script. True if the user chose another language.
    bool Offer(const std::function<void(Driver&)>& script) {
        bool isOtherChosen = false;
        EXPECT_EQ(platform::runDriven([&](Driver& user) {
                      bool isOver = false;
                      user.onMain([&] {
                          // OfferOtherLanguage returns only when the page is done. Posting it lets
                          // onMain return, so that the script can use the page meanwhile.
                          platform::post([&] {
                              isOtherChosen = OfferOtherLanguage();
                              isOver = true;
                          });
                      });
                      script(user);
                      // The posted task writes to local variables of this function, so the end of
                      // the page is awaited before they go away.
                      EXPECT_TRUE(user.waitFor([&] { return isOver; }));
                  }),
                  0);
        return isOtherChosen;
    }

    const RawServer server_;
};

}  // namespace

TEST_F(Install, CopiesItselfAndStartsTheCopy) {
    const std::string video = MakeProject(), program = JoinPath(GetApplicationsFolder(), "morvane/morvane");
    const auto install = [&] {
        RunningProgram installer({"-installer", video});
        EXPECT_EQ(installer.Wait(), 0);
        // The stub written below has 10 bytes. If it is still there, the installer kept it, and
        // there is no real copy to talk to.
        if (Installed("morvane").size() < 100) return;
        EXPECT_THAT(installer.Do("tree"), HasSubstr("LWindowView")) << "the copy answers now";
        installer.Tell("quit");
        // Getting the marker means that the copy has let go of it, so the next installation
        // doesn't meet a running program.
        RunMarker marker;
        EXPECT_TRUE(WaitFor([&] { return marker.Acquire(); }));
    };
    install();
    EXPECT_EQ(Installed("resources/version.txt"), "7.55\n");
    // The argument has a space in it and must still come out as a single one.
    EXPECT_EQ(ReadStartCommand(FindDesktopEntry("morvane"), {"a b"}), (LCommand{program, "a b"}));
    EXPECT_THAT(
        ReadWholeFile(JoinPath(GetSettingsFolder(), "morvane.settings")).value_or(""),
        AllOf(HasSubstr("=" + video), HasSubstr("/CurrentVersion=7.55"), HasSubstr("/ContinueInstallAtExit=0")));

    // A newer version stays, an older one is replaced.
    for (const auto& [version, isReplaced] : {std::pair{"7.100", false}, {"7.6", true}}) {
        // The parts of a version count as whole numbers. 7.100 is newer than 7.55 because 100 >
        // 55, although it sorts earlier as text; 7.6 is older because 6 < 55, although it is
        // larger as a decimal.
        EXPECT_TRUE(WriteWholeFile(JoinPath(GetApplicationsFolder(), "morvane/resources/version.txt"), version));
        // The short stub takes the program's place, so the size tells afterwards whether it was
        // replaced.
        EXPECT_TRUE(WriteWholeFile(program, "#!/bin/sh\n", 0755));
        install();
        EXPECT_EQ(Installed("morvane").size() > 100, isReplaced) << version;
    }
}

TEST_F(Install, RemembersVersions) {
    EXPECT_TRUE(NeedsInstallationStep());
    // Sets up the traces of an earlier version. The step must move its number to PreviousVersion
    // and keep the date of the first installation.
    WriteSetting("Settings", "CurrentVersion", "7.50");
    WriteSetting("Settings", "InstallDateFirst", "1000");
    WriteSetting("Software", "SVar", "drawn");
    EXPECT_TRUE(RunFirstRunInstallation());
    EXPECT_FALSE(NeedsInstallationStep());
    EXPECT_EQ(ReadSetting("Settings", "PreviousVersion"), "7.50");
    EXPECT_EQ(ReadSetting("Settings", "InstallDateFirst"), "1000");
    EXPECT_FALSE(SettingExists("Settings", "OSCheckRequired")) << "only where it is new";
    EXPECT_FALSE(SettingExists("Software", "SVar"));
    // The version is up to date by now, so this shows that a missing shared folder alone calls for
    // the step again.
    DeleteFolderTree(JoinPath(MakeAppDataSubfolder("Shared"), "Web"));
    EXPECT_TRUE(NeedsInstallationStep());
}

TEST_F(Install, SharedFilesOfTheUserStay) {
    const std::string source = JoinPath(home_, "new"), target = JoinPath(home_, "shared/deep");
    for (const std::string& folder : {source, target}) {
        CreateFolderTree(JoinPath(folder, "Web"));
        for (const char* file : {"s.css", "Web/s.css", "Web/mine.txt"}) {
            // Each file holds the name of its top folder, "new" or "deep", so its text tells later
            // which tree it came from.
            EXPECT_TRUE(WriteWholeFile(JoinPath(folder, file), GetFileName(folder)));
        }
    }
    EXPECT_TRUE(WriteWholeFile(JoinPath(source, "added"), "new"));
    EXPECT_TRUE(CopyInstallTree(source, target));
    // Web/mine.txt is in both trees, yet the target's text must stay. The style sheets are
    // overwritten at both levels, and a file that only the source has is added.
    for (const auto& [file, text] :
         {std::pair{"s.css", "new"}, {"Web/s.css", "new"}, {"Web/mine.txt", "deep"}, {"added", "new"}}) {
        EXPECT_EQ(ReadWholeFile(JoinPath(target, file)), text) << file;
    }
    EXPECT_FALSE(CopyInstallTree(JoinPath(home_, "none"), target));
}

TEST_F(LanguageTest, GetsTheOtherBuildAndStartsIt) {
    EXPECT_TRUE(Offer([](Driver& user) {
        user.grab({}, GalleryPath("language"));
        user.click({.tag = kOtherLanguage});
    }));
    // The downloaded program runs as a process of its own, so its file may appear only after the
    // page has closed.
    EXPECT_TRUE(WaitFor([&] { return FileExists(JoinPath(home_, "started")); }));
}

TEST_F(LanguageTest, StartsNothingThatItDoesntKnow) {
    WriteSetting("ServiceCredentials", "MorvaneChecksum_de", std::string(64, '0'));
    EXPECT_FALSE(Offer([](Driver& user) {
        user.click({.tag = kOtherLanguage});
        // Return closes the error message. The first Escape then asks whether to cancel, the
        // second one takes that question back, and the page is still there for the choice of
        // Russian, which makes Offer return false.
        EXPECT_TRUE(user.waitFor([&] { return user.tree({}).find("Не удалось загрузить") != std::string::npos; }));
        user.key("Return");
        user.key("Escape");
        EXPECT_THAT(user.tree({}), HasSubstr("Это отменит вашу Morvane установку."));
        user.key("Escape");
        user.click({.tag = kRussian});
    }));
    EXPECT_FALSE(LDirectoryIterator(GetApplicationsFolder()).Next());

    DeleteSetting("ServiceCredentials", "MorvaneChecksum_de");
    // Called without an event loop or a driver: with no checksum stored for the language, it must
    // return before it shows a page.
    EXPECT_FALSE(OfferOtherLanguage()) << "nothing to ask about";
}

TEST(LanguageBuilds, AreOfferedInTheUsersLanguage) {
    // The code can differ from the language, as with "ja" and "jp", and upper case is accepted. An
    // empty code means that no build is offered.
    const std::pair<const char*, const char*> cases[] = {{"ja", "jp"}, {"DE", "de"}, {"en", "en"}, {"ru", ""},
                                                         {"pt", ""},   {"zh", ""},   {"sv", ""},   {"", ""}};
    for (const auto& [language, code] : cases) {
        const LLanguageBuild* const build = FindLanguageBuild(language);
        EXPECT_STREQ(build ? build->code : "", code) << language;
    }
}
