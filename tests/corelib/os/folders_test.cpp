/*
 * Compares the folders that corelib reports with the expected places under the user's home and
 * checks that the program's own ones have mode 0700. The environment and user-dirs.dirs are
 * changed to see how the answers follow them.
 */
#include "corelib/os/folders.h"

#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"

TEST(Folders, OursAreForTheUserAlone) {
    const std::string home = GetUserFolder(LUserFolder::Home);
    EXPECT_EQ(GetCachesFolder(), home + "/.cache/morvane");
    EXPECT_EQ(MakeAppDataSubfolder("Shared"), home + "/.local/share/morvane/Shared");
    EXPECT_EQ(GetSettingsFolder(), home + "/.config/morvane");
    for (const std::string& folder : {GetCachesFolder(), GetAppDataFolder(), GetSettingsFolder(), GetRuntimeFolder()}) {
        struct stat info;
        ASSERT_EQ(stat(folder.c_str(), &info), 0) << folder;
        EXPECT_EQ(info.st_mode & 0777, 0700u) << folder;
    }
}

TEST(Folders, RuntimeFolderWithoutASession) {
    const char* const before = getenv("XDG_RUNTIME_DIR");
    // A copy is needed since setenv may invalidate the pointer from getenv; afterwards the pointer
    // only tells whether the variable was set.
    const std::string kept = before ? before : "";
    // No folder can be made under /proc, so the fallback in the caches must be used.
    setenv("XDG_RUNTIME_DIR", "/proc/none", 1);
    EXPECT_EQ(GetRuntimeFolder(), GetCachesFolder() + "/run");
    before ? setenv("XDG_RUNTIME_DIR", kept.c_str(), 1) : unsetenv("XDG_RUNTIME_DIR");
}

TEST(Folders, AsTheDesktopHasThem) {
    const std::string home = GetUserFolder(LUserFolder::Home);
    EXPECT_EQ(GetUserFolder(LUserFolder::Movies), home + "/Videos");
    ASSERT_TRUE(WriteWholeFile(GetParentFolder(GetSettingsFolder()) + "/user-dirs.dirs",
                               "# comment\nXDG_MUSIC_DIR=\"$HOME/Музыка\"\n XDG_VIDEOS_DIR=\"" + home + "/v\"\n"));
    // $HOME is replaced by the home folder, and the blank before the next name is ignored.
    EXPECT_EQ(GetUserFolder(LUserFolder::Music), home + "/Музыка");
    EXPECT_EQ(GetUserFolder(LUserFolder::Movies), home + "/v");
    EXPECT_FALSE(IsFolder(home + "/v")) << "it may lie on a disk that isn't there now";
}
