/*
 * These tests play a user in the cloud's save and open dialogs, over a storage that lives in
 * memory. A test fills the storage and hands Drive two functions: one runs the modal dialog, the
 * other clicks, types and reads the window's text. Lists load behind a wait dialog, so the script
 * calls AwaitList after each step that may load one, before it touches the controls. The outcome
 * is read from the dialog's fields once Drive has returned.
 */
#include "export/cloud/cloud_dialogs.h"

#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// Tags by which the script finds the controls; kFolders is 102.
enum Control { kFiles = 101, kFolders, kName = 202 };

class FakeCloud : public LCloudStorage {
public:
    // root is the list of "/", and work that of every other path.
    std::vector<RemoteEntry> root, work;
    int failures = 0;  // the next lists fail

    LResult ListFolder(LTaskContext&, const std::string& path, std::vector<RemoteEntry>& entries) override {
        // The count is looked at before it falls, so failures = 2 makes exactly two lists fail and
        // the third succeed. The named folder fails every time.
        error_ = path == "/Нельзя" || failures > 0 ? "Нет доступа" : "";
        if (failures > 0) --failures;
        // The entries are filled in even on failure, so a caller has to go by the result.
        entries = path == "/" ? root : work;
        return error_.empty() ? LResult::Done : LResult::Failed;
    }

    LResult CheckAuthorization(LTaskContext&, LCloudAccess&, LCloudScope) override { return Lacks(); }
    LResult Authorize(LTaskContext&, LCloudScope) override { return Lacks(); }
    void SignOut() override {}
    LResult UploadFile(LTaskContext&, const std::string&, const std::string&, const LCloudUpload&) override {
        return Lacks();
    }
    LResult DownloadFile(LTaskContext&, const RemoteEntry&, const std::string&, const std::string&) override {
        return Lacks();
    }
    LResult DeleteFile(LTaskContext&, const std::string&) override { return Lacks(); }
    LResult RemoteFileExists(LTaskContext&, const std::string&, bool&) override { return Lacks(); }
};

// The path is built directly below "/", so these entries belong in the root.
RemoteEntry File(const std::string& name, uint64_t size = 0) { return {name, "/" + name, false, size, ""}; }
RemoteEntry Folder(const std::string& name) { return {name, "/" + name, true, 0, ""}; }

class CloudDialogsTest : public DialogsTest {
protected:
    // Waits until the folder is listed. Until then, a wait dialog is on top.
    static void AwaitList(Driver& user) {
        // Lets the dialog react first, so that the wait dialog can appear. Otherwise the check
        // below could see the old window on top and return too early.
        user.settle();
        const auto isOnTop = [] {
            const platform::Window* const top = platform::modalWindow();
            // With no modal window at all the answer is no, so the wait goes on until the dialog
            // itself is on top.
            return top && top->title() != "Получение информации о файле...";
        };
        EXPECT_TRUE(user.waitFor(isOnTop));
        user.settle();
    }

    FakeCloud cloud;
};

}  // namespace

TEST_F(CloudDialogsTest, FilesAreNamedWithAnAcceptedExtension) {
    cloud.root = {Folder("Work")};
    // The accepted extension is recognised in capitals and kept as typed, while a foreign one
    // stays part of the name: "video.mov" becomes "video.mov.apj". Folders and the colon are
    // dropped from "../vi:deo".
    const struct {
        const char *typed, *path;
        bool inFolder = false;
    } cases[] = {{"video", "/video.apj"},
                 {"video.APJ", "/video.APJ"},
                 {"video.mov", "/video.mov.apj"},
                 {"../vi:deo", "/video.apj"},
                 {"video", "/Work/video.apj", true}};
    for (const auto& c : cases) {
        LCloudSaveDialog dialog(cloud, {".apj"});
        bool accepted = false;
        Drive([&] { accepted = dialog.Run(&owner); },
              [&](Driver& user) {
                  AwaitList(user);
                  // The rows of the folder list are hit at y = 12 for the root, 36 for the first
                  // folder and 60 for the second.
                  if (c.inFolder) user.click({.tag = kFolders, .at = platform::Point{70, 36}});
                  AwaitList(user);
                  user.click({.tag = kName});
                  // Dots alone make no name. The dialog must say so and stay open for another try.
                  user.type("...");
                  user.key("Return");
                  EXPECT_THAT(user.tree({}), HasSubstr("Правильного имени не предоставлено."));
                  user.key("Return");
                  user.type(c.typed);
                  user.key("Return");
              });
        EXPECT_TRUE(accepted);
        EXPECT_EQ(dialog.path, c.path) << c.typed;
    }
}

TEST_F(CloudDialogsTest, AsksBeforeAFileIsReplaced) {
    cloud.root = {File("Video.apj")};
    LCloudSaveDialog dialog(cloud, {".apj"});
    Drive([&] { dialog.Run(&owner); },
          [&](Driver& user) {
              AwaitList(user);
              user.click({.tag = kName});
              user.type("video");
              user.key("Return");
              // "video" meets "Video.apj" only once the extension is added and case is ignored.
              EXPECT_THAT(user.tree({}), HasSubstr("уже существует"));
              // Return declines the replacement. The dialog stays open with "video" still in the
              // field, so adding a 2 at the end gives video2.apj.
              user.key("Return");
              user.click({.tag = kName});
              user.key("End");
              user.type("2");
              user.key("Return");
          });
    EXPECT_EQ(dialog.path, "/video2.apj");
    EXPECT_FALSE(dialog.replaces);
}

// If the list of a folder couldn't be loaded, the name may belong to an existing file.
TEST_F(CloudDialogsTest, LooksAgainBeforeSavingInAnUnknownFolder) {
    cloud.root = {File("video.apj")};
    // The first failure meets the list at the start, the second the new attempt when saving. The
    // third list succeeds and shows that the name is taken.
    cloud.failures = 2;
    LCloudSaveDialog dialog(cloud, {".apj"});
    Drive([&] { dialog.Run(&owner); },
          [&](Driver& user) {
              AwaitList(user);
              user.key("Return");
              user.click({.tag = kName});
              user.type("video");
              user.key("Return");
              AwaitList(user);
              EXPECT_THAT(user.tree({}), HasSubstr("Нет доступа"));
              // The first Return closes the message, the second tries to save again.
              user.key("Return");
              user.key("Return");
              AwaitList(user);
              EXPECT_THAT(user.tree({}), HasSubstr("уже существует"));
              // The button with tag 2 agrees to the replacement, unlike Return in the test before.
              user.click({.tag = 2});
          });
    EXPECT_EQ(dialog.path, "/video.apj");
    EXPECT_TRUE(dialog.replaces);
}

TEST_F(CloudDialogsTest, SeveralFilesAreChosenFromAFolderThatMayChange) {
    cloud.root = {Folder("Было"), Folder("Нельзя"), File("b.apj", 1023), File("a.mp4", 1024)};
    LCloudOpenDialog dialog(cloud);
    dialog.multipleSelection = true;
    Drive([&] { dialog.Run(&owner); },
          [&](Driver& user) {
              AwaitList(user);
              // Files are sorted by name, not in the order of the storage. Sizes are rounded down
              // to whole kB, so 1023 bytes show as 0 and 1024 as 1.
              EXPECT_THAT(user.tree({}), testing::AllOf(HasSubstr("a.mp4 | 1 kB, b.apj | 0 kB"), HasSubstr("Было")));
              // The folder vanishes from the storage while the dialog still shows it, so y = 60
              // still hits the second folder, the one that can't be listed.
              cloud.root.erase(cloud.root.begin());
              user.click({.tag = kFolders, .at = platform::Point{70, 60}});
              AwaitList(user);
              EXPECT_THAT(user.tree({}), HasSubstr("Нет доступа"));
              user.key("Return");
              // Going back to the root must load its list again; a remembered one would still
              // contain the deleted folder.
              user.click({.tag = kFolders, .at = platform::Point{30, 12}});
              AwaitList(user);
              EXPECT_THAT(user.tree({}), Not(HasSubstr("Было")));
              // The click brings the keyboard to the file list, so that Ctrl+A selects the files
              // there.
              user.click({.tag = kFiles, .at = platform::Point{60, 36}});
              user.key("Ctrl+A");
              user.key("Return");
          });
    std::vector<std::string> names;
    for (const RemoteEntry& entry : dialog.chosen) names.push_back(entry.name);
    EXPECT_THAT(names, ElementsAre("a.mp4", "b.apj"));
}
