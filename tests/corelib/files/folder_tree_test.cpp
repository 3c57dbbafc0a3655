/*
 * Tests listing, creating, copying and deleting folders, and with them safe file copies, lock
 * files and temporary files. Make and MakeOld prepare a scratch folder, the code under test
 * changes it, and Names lists what remains, which also reveals temporary files left behind.
 * Stopper stands in for the user: it cancels a task at a chosen question and records the progress
 * reported.
 */
#include "corelib/files/folder_tree.h"

#include <chrono>

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include "corelib/files/copy.h"
#include "corelib/files/lock.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "tests/support/scratch.h"

namespace fs = std::filesystem;
using testing::UnorderedElementsAre;

namespace {

// A folder that can't be opened gives an empty list just as an empty one does, so an empty result
// doesn't prove that the folder exists.
std::vector<std::string> Names(const std::string& folder, std::string_view pattern = {}) {
    std::vector<std::string> found;
    for (LDirectoryIterator entry(folder, pattern); entry.Next();) found.push_back(entry.Name());
    return found;
}

void Make(const std::string& path, std::string_view text = "x") {
    // The result is ignored because false can also mean that the folder was there already. If the
    // folder is really missing, the write below fails.
    CreateFolderTree(GetParentFolder(path));
    ASSERT_TRUE(WriteWholeFile(path, text)) << path;
}

// Two hours are 7200 seconds, well past the limit of 3600 that DeleteOldFiles uses.
void MakeOld(const std::string& path) {
    fs::last_write_time(path, fs::file_time_type::clock::now() - std::chrono::hours(2));
}

// Stops when asked for the nth time.
struct Stopper : LPlainTaskContext {
    explicit Stopper(int n) : left(n) {}
    // Counts down before comparing, so Stopper(1) stops at the first question and Stopper(3) lets
    // two pass. Once it has said stop, it keeps saying so.
    bool ShouldStop() override { return --left <= 0; }
    void SetProgress(double fraction) override { progress = fraction; }
    int left;
    double progress = 0;
};

}  // namespace

TEST(FolderTree, Entries) {
    const std::string folder = ScratchFolder();
    for (const char* name : {"a.txt", "B.TXT", ".hidden", "__MACOSX.txt", "sub/c.txt"}) Make(JoinPath(folder, name));
    EXPECT_THAT(Names(folder), UnorderedElementsAre("a.txt", "B.TXT", ".hidden", "__MACOSX.txt", "sub"));
    // A pattern ignores case, and it leaves out __MACOSX.txt although the text would match. The
    // listing without a pattern shows that file.
    EXPECT_THAT(Names(folder, "*.txt"), UnorderedElementsAre("a.txt", "B.TXT"));
    EXPECT_THAT(Names(folder + "/none"), UnorderedElementsAre());
}

TEST(FolderTree, CreateSaysWhetherItDid) {
    const std::string folder = ScratchFolder();
    EXPECT_TRUE(CreateFolderTree(folder + "/a/b/c/"));
    // False covers both "was there already" and "could not be made", so a caller can't tell these
    // apart by the result.
    EXPECT_FALSE(CreateFolderTree(folder + "/a/b/c"));
    Make(folder + "/file");
    EXPECT_FALSE(CreateFolderTree(folder + "/file/x"));
    EXPECT_FALSE(CreateFolderTree(""));
}

TEST(FolderTree, LinksDontLeadOut) {
    const std::string outside = ScratchFolder(), tree = ScratchFolder() + "/tree", copy = tree + "/copy";
    Make(outside + "/precious");
    Make(tree + "/a/b/file", "text");
    fs::create_symlink(outside, tree + "/a/link");
    // The unusual permissions serve as a marker: if MakeTreeWritable followed the link out of the
    // tree, they would change.
    fs::permissions(outside + "/precious", fs::perms::owner_read);

    EXPECT_TRUE(CopyFolderTree(tree, copy)) << "a copy inside its source ends, too";
    EXPECT_EQ(ReadWholeFile(copy + "/a/b/file"), "text");
    EXPECT_TRUE(fs::is_symlink(copy + "/a/link"));
    EXPECT_FALSE(FileExists(copy + "/copy"));
    ASSERT_TRUE(WriteWholeFile(tree + "/a/b/with\\backslash", "x"));
    // Here the target lies two levels below the source, and b must be copied without the copy
    // inside it. The backslash is an ordinary character in a Linux name and must not split it.
    EXPECT_TRUE(CopyFolderTree(tree + "/a", tree + "/a/b/copy"));
    EXPECT_THAT(Names(tree + "/a/b/copy/b"), UnorderedElementsAre("file", "with\\backslash"));
    EXPECT_TRUE(DeleteFolderTree(tree + "/a/b/copy"));

    MakeTreeWritable(tree);
    EXPECT_EQ(fs::status(outside + "/precious").permissions(), fs::perms::owner_read);

    // The link itself is deleted, as the next listing shows, while what it points to survives to
    // the end of the test.
    EXPECT_FALSE(DeleteFolderFiles(tree + "/a")) << "b is a folder";
    EXPECT_THAT(Names(tree + "/a"), UnorderedElementsAre("b"));
    EXPECT_TRUE(DeleteFolderTree(tree));
    EXPECT_FALSE(FileExists(tree));
    EXPECT_TRUE(FileExists(outside + "/precious"));
    EXPECT_FALSE(DeleteFolderTree(""));
}

TEST(FolderTree, DeleteOldFiles) {
    const std::string folder = ScratchFolder();
    for (const char* name : {"old", "young", "busy", "sub/old", "mixed/old", "mixed/young"})
        Make(JoinPath(folder, name));
    // Needs a loop of its own after all files are made, because creating a file in sub or mixed
    // sets the time of that folder to now.
    for (const char* name : {"old", "busy", "sub/old", "mixed/old", "sub", "mixed"}) MakeOld(JoinPath(folder, name));
    CreateFolderTree(folder + "/fresh");
    LFile busy;
    ASSERT_TRUE(busy.Open(folder + "/busy", LFile::Update) && busy.Lock(true, 0));

    Stopper impatient(1), patient(1000);
    EXPECT_EQ(DeleteFilesOlderThan(impatient, folder, 3600), LResult::Cancelled);
    EXPECT_EQ(DeleteFilesOlderThan(patient, folder, 3600), LResult::Done);
    // Deleting sub/old renews the time of sub, yet sub must go, so its time after the deletion
    // can't decide. The folder mixed stays because of young, fresh because it is new though empty,
    // and busy because of its lock.
    EXPECT_THAT(Names(folder), UnorderedElementsAre("young", "busy", "mixed", "fresh"));
    EXPECT_THAT(Names(folder + "/mixed"), UnorderedElementsAre("young"));
    EXPECT_NEAR(patient.progress, 1, 1e-9);
    EXPECT_EQ(DeleteFilesOlderThan(patient, "", 3600), LResult::Failed);
}

TEST(Copy, TheOldFileStaysUntilTheCopyIsWhole) {
    const std::string folder = ScratchFolder(), source = folder + "/a", target = folder + "/b";
    const std::string text(5'000'000, 'x');
    Make(source, text);
    // With a source two hours old, equal times at the end can only come from copying the time, not
    // from writing both files at once.
    MakeOld(source);
    Make(target, "old");

    // Two questions pass before the third cancels, so the copy must ask repeatedly and report
    // progress in between.
    Stopper stopper(3);
    EXPECT_EQ(CopyFileWithProgress(stopper, source, target), LResult::Cancelled);
    EXPECT_GT(stopper.progress, 0);
    EXPECT_EQ(ReadWholeFile(target), "old");
    LPlainTaskContext task;
    EXPECT_EQ(CopyFileWithProgress(task, source, source), LResult::Failed);
    EXPECT_EQ(ReadWholeFile(source), text) << "copied onto itself";
    {
        const FullDisk full(2'000'000);
        EXPECT_EQ(CopyFileWithProgress(task, source, target), LResult::Failed);
    }
    EXPECT_EQ(CopyFileWithProgress(task, source, folder + "/none/b"), LResult::Failed);
    // After a cancelled copy and several failed ones, no partial file may remain beside the two.
    EXPECT_THAT(Names(folder), UnorderedElementsAre("a", "b"));

    EXPECT_EQ(CopyFileWithProgress(task, source, target), LResult::Done);
    EXPECT_EQ(ReadWholeFile(target), text);
    EXPECT_EQ(fs::last_write_time(target), fs::last_write_time(source));
}

TEST(Copy, ReplaceKeepsWhatBelongsToTheFile) {
    const std::string folder = ScratchFolder(), source = folder + "/a", target = folder + "/b";
    Make(source);
    MakeOld(source);
    fs::permissions(source, fs::perms::owner_read);
    // Not every file system takes user attributes, so the checks below depend on this call. The
    // length 2 is that of the letter in UTF-8; the third byte of value stays zero and ends the
    // string.
    const bool hasAttributes = setxattr(source.c_str(), "user.note", "Ж", 2, 0) == 0;
    ASSERT_TRUE(ReplaceFileSafely(source, target));
    EXPECT_EQ(fs::last_write_time(target), fs::last_write_time(source));
    EXPECT_EQ(fs::status(target).permissions(), fs::perms::owner_read);
    char value[3] = {};
    if (hasAttributes) {
        EXPECT_EQ(getxattr(target.c_str(), "user.note", value, 2), 2);
        EXPECT_STREQ(value, "Ж");
    }
    EXPECT_FALSE(ReplaceFileSafely(source, source));
}

TEST(Locks, OneHolderAtATime) {
    const std::string folder = ScratchFolder(), path = folder + "/Temp1.wav";
    LLockFile first, second;
    EXPECT_TRUE(first.Acquire(path));
    // Both objects live in one process, so a lock counted per process would wrongly let the second
    // in.
    EXPECT_FALSE(second.Acquire(path));
    // The lock file takes the name of the guarded file with .lck as its extension, so Temp1.wav is
    // guarded by Temp1.lck.
    EXPECT_TRUE(IsFileLocked(folder + "/Temp1.lck"));
    EXPECT_TRUE(first.Acquire(folder + "/Temp2.wav")) << "lets go of the first";
    EXPECT_TRUE(second.Acquire(path));
    second.Release();
    first.Release();
    EXPECT_THAT(Names(folder), UnorderedElementsAre());
    EXPECT_TRUE(first.Acquire("/no/such/folder/x")) << "where nobody can lock, nobody is in the way";
    EXPECT_FALSE(IsFileLocked(path));
}

TEST(Locks, WritableFolders) {
    const std::string folder = ScratchFolder();
    EXPECT_TRUE(IsFolderWritable(folder));
    EXPECT_THAT(Names(folder), UnorderedElementsAre()) << "leaves nothing behind";
    // Not even root can create files in /proc, so the answer doesn't depend on who runs the test.
    EXPECT_FALSE(IsFolderWritable("/proc"));
    EXPECT_FALSE(IsFolderWritable(folder + "/none"));
}

TEST(Temporary, MadeForThisUser) {
    const std::string file = MakeTemporaryFile(".mp4"), folder = MakeTemporaryFolder();
    EXPECT_EQ(GetParentFolder(file), GetCachesFolder());
    EXPECT_EQ(PathExtension(file), ".mp4");
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_EQ(fs::status(folder).permissions(), fs::perms::owner_all);
    // Failure shows as an empty path, which callers have to check before using it.
    EXPECT_EQ(MakeTemporaryFile({}, "/none"), "");
}
