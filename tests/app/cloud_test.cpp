// Projects go to a cloud and come back.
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
        const auto await = [&](const char* title) {
            EXPECT_TRUE(user.waitFor([&] {
                const platform::Window* const top = platform::modalWindow();
                return top && top->title().starts_with(title);
            }));
            user.settle();
            EXPECT_TRUE(user.waitFor([&] { return platform::modalWindow()->title().starts_with(title); }));
        };
        const auto run = [&](int command) {
            user.onMain([&] { editor_->QueueCommand(command); });
            await("Dropbox: ");
        };
        run(kCmdSaveToDropbox);
        user.type("Моя сцена");
        user.key("Return");
        EXPECT_THAT(user.tree({}), HasSubstr("Успешно"));
        user.key("Return");
        EXPECT_THAT(Title(), HasSubstr("Сцена.apj")) << "it keeps its own file";

        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
        run(kCmdOpenFromDropbox);
        EXPECT_THAT(user.tree({}), HasSubstr("Моя сцена.apj"));
        user.click({.tag = 101, .at = platform::Point{60, 36}}, 0, 0, 2);
        EXPECT_TRUE(user.waitFor([] {  // the download is over
            const platform::Window* const top = platform::modalWindow();
            return top && !top->title().starts_with("Скачивание") && !top->title().starts_with("Dropbox: ");
        }));
        user.click({.tag = 3});  // without saving
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
        EXPECT_THAT(Title(), HasSubstr("Без имени")) << "the next save asks where to";
    });
    DeleteSettingSection("DropboxV2");
}
