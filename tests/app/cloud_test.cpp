// Projects saved to a cloud storage and opened from there.
#include <filesystem>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "editor/command_ids.h"
#include "net/cloud/storage.h"
#include "project/project_items.h"
#include "tests/app/editor.h"
#include "tests/net/service_test.h"

using platform::Driver;
using testing::HasSubstr;

namespace {

constexpr int kFiles = 101;

// Runs the editor against a local server script instead of the real storage. The settings section
// goes after each test, so that nothing kept there reaches the next one.
class CloudTest : public EditorTest {
protected:
    ~CloudTest() override { DeleteSettingSection("DropboxV2"); }

    // Waits for a dialog, past those that only show progress.
    static void AwaitDialog(Driver& user, const char* title) {
        // The start of the title is enough, and without any modal window the answer is simply
        // false.
        const auto isOnTop = [&] {
            const platform::Window* const top = platform::modalWindow();
            return top && top->title().starts_with(title);
        };
        EXPECT_TRUE(user.waitFor(isOnTop));
        // One match could be momentary, so the title is awaited again once the program has
        // settled. The keys that follow then go to a dialog that stays.
        user.settle();
        EXPECT_TRUE(user.waitFor(isOnTop));
    }

    // The command is only queued on the main thread. Waiting for its dialog here lets the callers
    // type or click at once.
    void Choose(Driver& user, int command) {
        user.onMain([&] { editor_->QueueCommand(command); });
        AwaitDialog(user, "Dropbox: ");
    }

    const Service service_{"dropbox_server.py", {"DropboxApi", "DropboxContent", "DropboxSignIn"}};
};

}  // namespace

TEST_F(CloudTest, ProjectsComeBackAsCopies) {
    Run({MakeProject()}, [&](Driver& user) {
        Choose(user, kCmdSaveToDropbox);
        user.type("Моя сцена");
        user.key("Return");
        AwaitDialog(user, "Morvane");
        EXPECT_THAT(user.tree({}), HasSubstr("Успешно"));
        user.key("Return");
        EXPECT_THAT(Title(), HasSubstr("Сцена.apj")) << "it keeps its own file";

        // With its objects deleted, the open project can only get the names checked below from the
        // copy in the storage. It also has a change now, hence the question about saving.
        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
        Choose(user, kCmdOpenFromDropbox);
        EXPECT_THAT(user.tree({}), HasSubstr("Моя сцена.apj"));
        user.click({.tag = kFiles, .at = platform::Point{60, 36}}, 0, 0, 2);
        AwaitDialog(user, "Morvane");
        user.click({.tag = 3});  // "Don't save"
        EXPECT_TRUE(user.waitFor([] { return !platform::modalWindow(); }));
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
        EXPECT_THAT(Title(), HasSubstr("Без имени")) << "the next save asks where to";
    });
}

// The project was made on a computer where its photo had another path.
TEST_F(CloudTest, ProjectsFindTheMediaThatComeWithThem) {
    const std::string photo = JoinPath(folder_, "фото.png"), path = JoinPath(folder_, "Фильм.apj");
    std::filesystem::copy(JoinPath(GetResourcesFolder(), "png/312.png"), photo);
    {
        TellingTask task;
        MVManagerFileCache cache;
        MVManagerMediaFile files(cache);
        MVProject project;
        auto composition = std::make_unique<MVSourceComposition>("Фильм", LAspectRatio{16, 9}, 5000);
        composition->InsertChild(0, files.LoadFile(task, photo)->CreateObject());
        // The serial number must be read before the move on the next line, which leaves the
        // pointer null.
        project.activeComposition = composition->Serial();
        project.compositions.push_back(std::move(composition));
        ASSERT_TRUE(SaveProject(path, project));
        const std::unique_ptr<LCloudStorage> cloud = MakeDropboxStorage();
        ASSERT_EQ(ConnectCloud(task, *cloud), LResult::Done) << task.told;
        // Both files are uploaded under their bare names and so lie side by side in the storage's
        // root.
        for (const std::string& file : {photo, path})
            ASSERT_EQ(cloud->UploadFile(task, "/" + GetFileName(file), file, {}), LResult::Done);
    }
    // From here on the path stored in the project leads nowhere, and only the downloaded photo can
    // fill its place.
    std::filesystem::remove(photo);
    Run({}, [&](Driver& user) {
        const auto openBoth = [&] {
            Choose(user, kCmdOpenFromDropbox);
            user.click({.tag = kFiles, .at = platform::Point{60, 36}});
            user.key("Shift+Down");
            user.key("Return");
        };
        openBoth();
        // The names are "-" as long as no project is open, so the end of the last dialog alone
        // wouldn't be enough.
        EXPECT_TRUE(user.waitFor([&] { return !platform::modalWindow() && ObjectNames() != "-"; }));
        EXPECT_EQ(ObjectNames(), "фото") << "it isn't added a second time";
        EXPECT_TRUE(ListMissingMedia(editor_->GetProject()).empty());

        // The emptied project has an unsaved change, so this time a question comes up, and Escape
        // refuses to give the project up.
        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
        openBoth();
        AwaitDialog(user, "Morvane");
        user.key("Escape");
        EXPECT_TRUE(user.waitFor([] { return !platform::modalWindow(); }));
        EXPECT_EQ(ObjectNames(), "") << "the photo doesn't belong to the project that stayed open";
    });
}
