/*
 * Tests how addresses are opened, how the program enters itself into the desktop's settings and
 * how the trash is emptied. An opener function takes the place of the real one, and scratch
 * folders take the place of the user's. The opener and the environment variables belong to the
 * whole process, so the tests that set them reset them at their end.
 */
#include "platform/desktop.h"

#include <filesystem>
#include <fstream>

#include <gmock/gmock.h>
#include <stdlib.h>

#include "corelib/files/file.h"
#include "platform/system/trash.h"
#include "tests/support/scratch.h"

using namespace platform;
using testing::ElementsAre;
namespace fs = std::filesystem;

TEST(Desktop, OpensAddressesAndPaths) {
    std::vector<std::string> opened;
    setUrlOpener([&](const std::string& address) {
        opened.push_back(address);
        return true;
    });
    for (const char* text :
         {"example.org/a?b=c", "https://example.org", "/tmp/Мой фильм.mp4", "file:///tmp/Video #1 100%?/index.html"})
        EXPECT_TRUE(openUrl(text));
    EXPECT_FALSE(openUrl(""));
    setUrlOpener(nullptr);
    EXPECT_THAT(opened, ElementsAre("http://example.org/a?b=c", "https://example.org", "/tmp/Мой фильм.mp4",
                                    "/tmp/Video #1 100%?/index.html"));
}

TEST(Desktop, Autostart) {
    const std::string settings = ScratchFolder();
    setenv("XDG_CONFIG_HOME", settings.c_str(), 1);
    const std::string program = "/opt/my \"100%\" $program\\morvane";
    const std::string file = settings + "/autostart/morvane.desktop";

    EXPECT_FALSE(isAutostart(program));
    EXPECT_TRUE(setAutostart(program, true));
    EXPECT_TRUE(isAutostart(program));
    EXPECT_FALSE(isAutostart("/opt/other/morvane"));
    EXPECT_THAT(*ReadWholeFile(file), testing::HasSubstr(R"(Exec="/opt/my \\"100%%\\" \\$program\\\\morvane")"
                                                         "\n"));

    std::ofstream(file, std::ios::app) << "Hidden=true\n";
    EXPECT_FALSE(isAutostart(program)) << "switched off by the user";
    EXPECT_TRUE(setAutostart(program, true));
    EXPECT_TRUE(isAutostart(program));
    EXPECT_TRUE(setAutostart(program, false));
    EXPECT_FALSE(fs::exists(file));
    // Switching it off again succeeds even though the file no longer exists.
    EXPECT_TRUE(setAutostart(program, false));
    unsetenv("XDG_CONFIG_HOME");
}

TEST(Desktop, AddsTheProgram) {
    const std::string home = ScratchFolder();
    setenv("XDG_CONFIG_HOME", home.c_str(), 1);
    setenv("XDG_DATA_HOME", home.c_str(), 1);
    const std::string list = home + "/mimeapps.list", others = "[Added Associations]\na=b\n[Default Applications]\n";
    // The user has already chosen another program for the projects, and that choice has to
    // survive.
    const std::string mine = "application/x-morvane-project=other.desktop\n";
    EXPECT_TRUE(WriteWholeFile(list, others + mine + "text/html=browser.desktop"));
    // Returns the lines from Exec up to Icon. An empty output of the validator means that it has
    // no complaints.
    const auto startLine = [&] {
        const std::string entry = home + "/applications/morvane.desktop";
        EXPECT_EQ(RunTool("desktop-file-validate " + entry), "");
        const std::string text = ReadWholeFile(entry).value_or("");
        return text.substr(text.find("Exec"), text.find("\nIcon") - text.find("Exec"));
    };
    const std::string first = home + "/100% $mine", second = home + "/second";
    EXPECT_TRUE(WriteWholeFile(first, ""));
    EXPECT_TRUE(addToDesktop(first));
    // The new line goes right below the heading of its group, and the last line gets the line
    // break it lacked.
    EXPECT_EQ(ReadWholeFile(list),
              others + "x-scheme-handler/tessaly.morvane=morvane.desktop\n" + mine + "text/html=browser.desktop\n");

    // No file is ever created at second. An entry whose program still exists is kept unless the
    // call insists, as the next one does, while an entry whose program is missing is replaced.
    EXPECT_TRUE(addToDesktop(second));
    EXPECT_EQ(startLine(), "Exec=\"" + home + "/100%% \\\\$mine\" %U\nTryExec=" + first)
        << "the first one is still there";
    EXPECT_TRUE(addToDesktop(second, true));
    EXPECT_EQ(startLine(), "Exec=" + second + " %U\nTryExec=" + second);
    EXPECT_TRUE(addToDesktop(first));
    EXPECT_EQ(startLine(), "Exec=\"" + home + "/100%% \\\\$mine\" %U\nTryExec=" + first) << "the second one has gone";
    unsetenv("XDG_CONFIG_HOME");
    unsetenv("XDG_DATA_HOME");
}

TEST(Desktop, EmptiesTheTrashAndNothingElse) {
    const fs::path root = ScratchFolder(), trash = root / "Trash";
    fs::create_directories(trash / "files/folder/deeper");
    fs::create_directories(trash / "info");
    fs::create_directory(root / "kept");
    for (const char* name : {"kept/photo", "Trash/files/folder/deeper/a", "Trash/info/folder.trashinfo"})
        std::ofstream(root / name) << "x";
    // A link in the trash must be removed itself, without touching the folder it leads to.
    fs::create_directory_symlink(root / "kept", trash / "files/link");

    EXPECT_TRUE(emptyTrashFolder(trash));
    EXPECT_TRUE(fs::is_empty(trash / "files"));
    EXPECT_TRUE(fs::is_empty(trash / "info"));
    EXPECT_TRUE(fs::exists(root / "kept/photo"));

    fs::remove(trash / "files");
    // Here the trash's own folder is a link. It must not be followed, or the photo would be
    // deleted.
    fs::create_directory_symlink(root / "kept", trash / "files");
    EXPECT_TRUE(emptyTrashFolder(trash));
    EXPECT_TRUE(fs::exists(root / "kept/photo"));
}
