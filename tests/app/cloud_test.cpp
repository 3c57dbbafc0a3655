// Projects saved to a cloud storage and opened from there.
#include "corelib/settings/settings.h"
#include "editor/command_ids.h"
#include "tests/app/editor.h"
#include "tests/net/service_test.h"

using platform::Driver;
using testing::HasSubstr;

using CloudTest = EditorTest;

TEST_F(CloudTest, ProjectsComeBackAsCopies) {
    const Service service("dropbox_server.py", {"DropboxApi", "DropboxContent", "DropboxSignIn"});
    Run({MakeProject()}, [&](Driver& user) {
        // Waits for a dialog, past those that only show progress.
        const auto awaitDialog = [&](const char* title) {
            const auto isOnTop = [&] {
                const platform::Window* const top = platform::modalWindow();
                return top && top->title().starts_with(title);
            };
            EXPECT_TRUE(user.waitFor(isOnTop));
            user.settle();
            EXPECT_TRUE(user.waitFor(isOnTop));
        };
        const auto run = [&](int command) {
            user.onMain([&] { editor_->QueueCommand(command); });
            awaitDialog("Dropbox: ");
        };
        run(kCmdSaveToDropbox);
        user.type("Моя сцена");
        user.key("Return");
        awaitDialog("Morvane");
        EXPECT_THAT(user.tree({}), HasSubstr("Успешно"));
        user.key("Return");
        EXPECT_THAT(Title(), HasSubstr("Сцена.apj")) << "it keeps its own file";

        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
        run(kCmdOpenFromDropbox);
        EXPECT_THAT(user.tree({}), HasSubstr("Моя сцена.apj"));
        user.click({.tag = 101, .at = platform::Point{60, 36}}, 0, 0, 2);
        awaitDialog("Morvane");
        user.click({.tag = 3});  // "Don't save"
        EXPECT_TRUE(user.waitFor([] { return !platform::modalWindow(); }));
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
        EXPECT_THAT(Title(), HasSubstr("Без имени")) << "the next save asks where to";
    });
    DeleteSettingSection("DropboxV2");
}
