/*
 * Tests the functions that join, split, relate, match and invent paths, largely through tables of
 * inputs and expected results. Slash paths stand beside drive letters and backslashes, since both
 * kinds have to work. MakeRelativePath and ResolveRelativePath are run as a pair, each undoing the
 * other. Only the test of MakeUniquePath creates files, because its answer depends on which names
 * are taken.
 */
#include "corelib/files/path.h"

#include <filesystem>

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "tests/support/scratch.h"

TEST(Path, Join) {
    EXPECT_EQ(JoinPath("/a/", "b"), "/a/b");
    EXPECT_EQ(JoinPath("", "b", ".c"), "b.c");
    EXPECT_EQ(JoinPath("C:\\x", "y"), "C:\\x/y");
    // A backslash at the end already separates, so no slash is added; in the middle of the path,
    // as above, it doesn't help.
    EXPECT_EQ(JoinPath("C:\\", "y"), "C:\\y");
    const std::string longName(300, 'x');
    EXPECT_EQ(JoinPath(longName, longName), longName + "/" + longName) << "never cut";
}

TEST(Path, TakenApart) {
    // The extension starts at the last dot of the name, so dots in folders don't count, and
    // neither does a dot that begins the name. After a slash at the end the name is empty and the
    // parent is the path without that slash.
    const struct {
        const char *path, *extension, *title, *name, *parent, *top;
    } cases[] = {
        {"/a/b.c.d", ".d", "b.c", "b.c.d", "/a", "/a"},
        {"/dir.d/file", "", "file", "file", "/dir.d", "/dir.d"},
        {"/x", "", "x", "x", "/", "/x"},
        {"x", "", "x", "x", "", "x"},
        {".png", "", ".png", ".png", "", ".png"},
        {"C:\\dir\\x.y", ".y", "x", "x.y", "C:\\dir", "C:"},
        {"/media/disk/", "", "", "", "/media/disk", "/media"},
        {"", "", "", "", "", ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(PathExtension(c.path), c.extension) << c.path;
        EXPECT_EQ(FileTitle(c.path), c.title) << c.path;
        EXPECT_EQ(GetFileName(c.path), c.name) << c.path;
        EXPECT_EQ(GetParentFolder(c.path), c.parent) << c.path;
        EXPECT_EQ(GetTopFolder(c.path), c.top) << c.path;
    }
    EXPECT_EQ(ChangeFileExtension("/x.y/file", ".lck"), "/x.y/file.lck");
    EXPECT_EQ(ChangeFileExtension("a.tar.gz", ".lck"), "a.tar.lck");
}

TEST(Path, RelativeAndBack) {
    // Common parts are compared as whole names: /a/bc and /a/b share only /a, which costs two
    // steps up from /a/bc/d. In the last row b\c is a single folder name, so one step up is
    // enough.
    const struct {
        const char *base, *target, *relative;
    } cases[] = {
        {"/a/b", "/a/c/x.png", "../c/x.png"},
        {"/a/b/", "/a/b/x.png", "x.png"},
        {"/a/bc/d", "/a/b/x.png", "../../b/x.png"},
        {"/a", "/b/x", "../b/x"},
        {"/a/b/c", "/x", "../../../x"},
        {"/", "/x", "x"},
        {"/a", "/a/12:30.mp4", "./12:30.mp4"},
        {"", "/a/x", "/a/x"},
        {"/a/b\\c", "/a/x", "../x"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(MakeRelativePath(c.base, c.target), c.relative) << c.base << " " << c.target;
        EXPECT_EQ(ResolveRelativePath(c.base, c.relative), c.target) << c.base << " " << c.relative;
    }
}

TEST(Path, Resolve) {
    // A step up removes one folder: from /a/b, "./.././x" drops b and gives /a/x. Steps beyond the
    // root stay in the result, and paths that start with a drive or a host ignore the base.
    const struct {
        const char *base, *path, *resolved;
    } cases[] = {
        {"/a/b/c/", "../../x", "/a/x"},
        {"/a/b", "./.././x", "/a/x"},
        {"/a/b", ".hidden/x", "/a/b/.hidden/x"},
        {"/a", "../../x", "/../x"},
        {"/a", "\\\\host\\x", "\\\\host\\x"},
        {"/a", "D:\\x", "D:\\x"},
        {"/a", "", "/a/"},
    };
    for (const auto& c : cases) EXPECT_EQ(ResolveRelativePath(c.base, c.path), c.resolved) << c.base << " " << c.path;
    EXPECT_EQ(ResolveRelativePath("/a/b", "../x", ".png"), "/a/x.png");
}

TEST(Path, Wildcards) {
    // A question mark stands for one byte, not one letter, so a Cyrillic letter with its two bytes
    // in UTF-8 needs two of them.
    const struct {
        const char *pattern, *name;
        bool match;
    } cases[] = {
        {"*.txt", "a.txt", true},
        {"*.txt", "a.txt.bak", false},
        {"*.txt", "a.txt.txt", true},
        {"a*b*c", "axbxbxc", true},
        {"a*b*c", "axbxbx", false},
        {"?", "Ж", false},
        {"??", "Ж", true},
        {"*", "", true},
        {"", "a", false},
        {"**", "a", true},
    };
    for (const auto& c : cases) EXPECT_EQ(WildcardMatch(c.pattern, c.name), c.match) << c.pattern << " " << c.name;
    const std::string many(5000, 'a');
    // A matcher that tried every way of placing the eight letters among 5000 would practically
    // never return.
    EXPECT_FALSE(WildcardMatch("*a*a*a*a*a*a*a*a*b", many)) << "and not after a lifetime";
}

TEST(Path, FileNames) {
    EXPECT_EQ(SanitizeFileName("..a/b:c\n"), "abc");
    std::string letters;
    for (int i = 0; i < 200; ++i) letters += "Ж";
    // One byte plus 127 letters of two bytes make 255. Without the x, 255 would cut a letter in
    // half, so the limit falls to 254.
    EXPECT_EQ(SanitizeFileName("x" + letters).size(), 255u);
    EXPECT_EQ(SanitizeFileName(letters).size(), 254u) << "no half letter at the end";

    EXPECT_EQ(CheckFileNameMessage("Сцена 1.apj"), "");
    EXPECT_EQ(CheckFileNameMessage(""), "Имя файла не может быть пустым");
    EXPECT_EQ(CheckFileNameMessage(std::string(300, 'a')), "Имя файла слишком длинное");
    EXPECT_EQ(CheckFileNameMessage(".a"), "Имя файла не может начинаться с точки");
    // The name breaks two rules, which fixes the order: unprintable characters are reported before
    // forbidden ones.
    EXPECT_EQ(CheckFileNameMessage("a\tb:c"), "Имя файла не может содержать непечатных символов");
    EXPECT_EQ(CheckFileNameMessage("a/b"), "Имя файла не может содержать символы : / \\");
}

TEST(Path, UniquePathFitsTheDisk) {
    const std::string folder = ScratchFolder();
    EXPECT_EQ(MakeUniquePath(folder, "a", ".txt"), folder + "/a.txt");
    // The 300 letters exceed what a disk takes in one name, so they must be shortened until the
    // number and extension fit as well, or the write fails.
    for (const std::string& name : {std::string("a"), std::string(300, 'b')}) {
        for (int i = 0; i < 12; ++i) {
            const std::string path = MakeUniquePath(folder, name, ".txt");
            ASSERT_TRUE(WriteWholeFile(path, "x")) << path;
        }
    }
    // The first file gets no number and the second gets _0, so the twelfth is a_10.
    EXPECT_TRUE(FileExists(folder + "/a_10.txt"));
}

TEST(Path, VolumeRoot) {
    // /proc is a mount of its own, so the search upwards must stop there and not at the root.
    EXPECT_EQ(GetVolumeRoot("/proc/self/status"), "/proc");
    EXPECT_EQ(GetVolumeRoot("/no/such/file"), "/");
    EXPECT_EQ(GetVolumeRoot("D:\\video\\x.mp4"), "D:\\");
    EXPECT_EQ(GetVolumeRoot("nothing"), "");
}
