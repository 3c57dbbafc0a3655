#include "corelib/files/zip_archive.h"

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "tests/support/scratch.h"

namespace {

// Entries: Python's list of (name, contents, mode).
void makeArchive(const std::string& path, const std::string& entries) {
    const std::string script = path + ".py";
    ASSERT_TRUE(WriteWholeFile(script,
                               "import sys, zipfile\n"
                               "with zipfile.ZipFile(sys.argv[1], 'w', zipfile.ZIP_DEFLATED) as archive:\n"
                               "    for name, contents, mode in " +
                                   entries +
                                   ":\n"
                                   "        entry = zipfile.ZipInfo(name)\n"
                                   "        entry.external_attr = mode << 16\n"
                                   "        archive.writestr(entry, contents)\n"));
    RunTool("python3 '" + script + "' '" + path + "'");
}

}  // namespace

TEST(ZipArchive, UnpacksOverWhatIsThere) {
    const std::string folder = ScratchFolder();
    const std::string archive = folder + "/-o $(id) [1] \"б\".zip";
    makeArchive(archive, "[('a b/ü.txt', 'new', 0o100644), ('tool', 'x', 0o100755)]");
    const std::string out = folder + "/out 'put'";
    CreateFolderTree(out + "/a b");
    WriteWholeFile(out + "/a b/ü.txt", "old");
    LPlainTaskContext task;
    EXPECT_EQ(ExtractZipArchive(task, archive, out), LResult::Done);
    EXPECT_EQ(ReadWholeFile(out + "/a b/ü.txt"), "new");
    EXPECT_EQ(access((out + "/tool").c_str(), X_OK), 0);

    WriteWholeFile(archive, "no archive");
    EXPECT_EQ(ExtractZipArchive(task, archive, out), LResult::Failed);
    EXPECT_EQ(ExtractZipArchive(task, folder + "/missing.zip", out), LResult::Failed);
}

TEST(ZipArchive, RefusesToLeaveTheFolder) {
    const std::string folder = ScratchFolder();
    const std::string outside = folder + "/outside";
    CreateFolderTree(outside);
    const std::string cases[] = {
        "[('good', 'x', 0o100644), ('../outside/evil', 'x', 0o100644)]",
        "[('a/../../outside/evil', 'x', 0o100644)]",
        "[('" + outside + "/evil', 'x', 0o100644)]",
        "[('link', '" + outside + "', 0o120777), ('link/evil', 'x', 0o100644)]",
    };
    for (const std::string& entries : cases) {
        makeArchive(folder + "/evil.zip", entries);
        LPlainTaskContext task;
        EXPECT_EQ(ExtractZipArchive(task, folder + "/evil.zip", folder + "/in"), LResult::Failed) << entries;
        EXPECT_FALSE(LDirectoryIterator(outside).Next()) << entries;
        EXPECT_FALSE(FileExists(folder + "/in")) << entries;
    }
}
