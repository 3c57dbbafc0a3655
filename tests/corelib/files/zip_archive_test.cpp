/*
 * Python's zipfile builds the archives from a generated script, and ExtractZipArchive unpacks them
 * into a scratch folder. One test checks names, contents and the executable bit, the other that
 * entries pointing outside the target fail the whole extraction.
 */
#include "corelib/files/zip_archive.h"

#include <map>

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "tests/support/scratch.h"

namespace {

// Maps the path of each archive to a Python list of (name, contents, mode). One call makes all archives, since starting
// Python is slow.
void MakeArchives(const std::map<std::string, std::string>& archives) {
    std::string script = "import zipfile\nfor path, entries in (";
    // The path is escaped because it may hold quotes, while the entries are Python text already.
    // The comma after each pair keeps the outer brackets a tuple even when there is a single
    // archive.
    for (const auto& [path, entries] : archives) AppendFormat(script, "(\"%J\", %s), ", path, entries);
    // The upper 16 bits of external_attr hold the Unix mode: 0o100755 gives an executable file,
    // 0o120777 a symbolic link whose contents are its target.
    script +=
        "):\n"
        "    with zipfile.ZipFile(path, 'w', zipfile.ZIP_DEFLATED) as archive:\n"
        "        for name, contents, mode in entries:\n"
        "            entry = zipfile.ZipInfo(name)\n"
        "            entry.external_attr = mode << 16\n"
        "            archive.writestr(entry, contents)\n";
    const std::string path = ScratchFolder() + "/make.py";
    ASSERT_TRUE(WriteWholeFile(path, script));
    RunTool("python3 " + path);
}

}  // namespace

TEST(ZipArchive, UnpacksOverWhatIsThere) {
    const std::string folder = ScratchFolder();
    // The name holds characters that shells and wildcards treat specially; extraction must take
    // them literally.
    const std::string archive = folder + "/-o $(id) [1] \"б\".zip";
    MakeArchives({{archive, "[('a b/ü.txt', 'new', 0o100644), ('tool', 'x', 0o100755)]"}});
    const std::string out = folder + "/out 'put'";
    CreateFolderTree(out + "/a b");
    EXPECT_TRUE(WriteWholeFile(out + "/a b/ü.txt", "old"));
    LPlainTaskContext task;
    EXPECT_EQ(ExtractZipArchive(task, archive, out), LResult::Done);
    EXPECT_EQ(ReadWholeFile(out + "/a b/ü.txt"), "new");
    EXPECT_EQ(access((out + "/tool").c_str(), X_OK), 0);

    EXPECT_TRUE(WriteWholeFile(archive, "no archive"));
    EXPECT_EQ(ExtractZipArchive(task, archive, out), LResult::Failed);
    EXPECT_EQ(ExtractZipArchive(task, folder + "/missing.zip", out), LResult::Failed);
}

TEST(ZipArchive, RefusesToLeaveTheFolder) {
    const std::string folder = ScratchFolder();
    const std::string outside = folder + "/outside";
    CreateFolderTree(outside);
    const std::map<std::string, std::string> cases = {
        {folder + "/up.zip", "[('good', 'x', 0o100644), ('../outside/evil', 'x', 0o100644)]"},
        {folder + "/within.zip", "[('a/../../outside/evil', 'x', 0o100644)]"},
        {folder + "/root.zip", "[('" + outside + "/evil', 'x', 0o100644)]"},
        {folder + "/link.zip", "[('link', '" + outside + "', 0o120777), ('link/evil', 'x', 0o100644)]"},
    };
    MakeArchives(cases);
    for (const auto& [archive, entries] : cases) {
        LPlainTaskContext task;
        EXPECT_EQ(ExtractZipArchive(task, archive, folder + "/in"), LResult::Failed) << entries;
        EXPECT_FALSE(LDirectoryIterator(outside).Next()) << entries;
        // Nothing may remain even of up.zip, whose first entry is harmless by itself. This also
        // lets the next case start without the folder.
        EXPECT_FALSE(FileExists(folder + "/in")) << entries;
    }
}
