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
    for (const char* text : {"example.org/a?b=c", "https://example.org", "/tmp/Мой фильм.mp4"})
        EXPECT_TRUE(openUrl(text));
    EXPECT_FALSE(openUrl(""));
    setUrlOpener(nullptr);
    EXPECT_THAT(opened, ElementsAre("http://example.org/a?b=c", "https://example.org", "/tmp/Мой фильм.mp4"));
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
    EXPECT_TRUE(setAutostart(program, false));
    unsetenv("XDG_CONFIG_HOME");
}

TEST(Desktop, OpensLinksWithTheProgram) {
    const std::string home = ScratchFolder();
    setenv("XDG_CONFIG_HOME", home.c_str(), 1);
    setenv("XDG_DATA_HOME", home.c_str(), 1);
    const std::string list = home + "/mimeapps.list", others = "[Added Associations]\na=b\n[Default Applications]\n";
    WriteWholeFile(list, others + "text/html=browser.desktop");
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(openLinksWith("/opt/100% mine/morvane", "our.scheme"));
    EXPECT_EQ(ReadWholeFile(list),
              others + "x-scheme-handler/our.scheme=morvane-links.desktop\ntext/html=browser.desktop\n");
    EXPECT_THAT(ReadWholeFile(home + "/applications/morvane-links.desktop").value_or(""),
                testing::HasSubstr("\nExec=\"/opt/100%% mine/morvane\" %u\n"));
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
    fs::create_directory_symlink(root / "kept", trash / "files/link");

    EXPECT_TRUE(emptyTrashFolder(trash));
    EXPECT_TRUE(fs::is_empty(trash / "files"));
    EXPECT_TRUE(fs::is_empty(trash / "info"));
    EXPECT_TRUE(fs::exists(root / "kept/photo"));

    fs::remove(trash / "files");
    fs::create_directory_symlink(root / "kept", trash / "files");
    EXPECT_TRUE(emptyTrashFolder(trash));
    EXPECT_TRUE(fs::exists(root / "kept/photo"));
}
