// After a sign-in the browser starts the program with an address as its argument.
#include <memory>

#include "app/program/hand_over.h"
#include "dialogs/wait_dialog.h"
#include "net/auth/redirect.h"
#include "tests/app/editor.h"
#include "tests/app/running_program.h"

using SignInTest = EditorTest;

// Real second processes hand both addresses over to the listener in this one, and the dialog takes
// only the one for testauth.
TEST_F(SignInTest, ALaterStartBringsTheAnswerIntoTheOpenDialog) {
    Run({}, [&](platform::Driver& user) {
        std::unique_ptr<LHandOverListener> listener;
        std::string answer;
        bool isWaiting = false, isOver = false;
        user.onMain([&] {
            const auto take = [&](const LArguments& arguments) { return editor_->HandOverArguments(arguments); };
            listener = std::make_unique<LHandOverListener>(take);
            // RunTask returns only when the dialog is over, so it is posted to let onMain return
            // before that.
            platform::post([&] {
                (void)RunTask(editor_, {.title = "Авторизация"}, [&](LTaskContext& task) {
                    LRedirectWaiter waiter("testauth");
                    isWaiting = true;
                    return waiter.Wait(task, answer);
                });
                isOver = true;
            });
        });
        EXPECT_TRUE(user.waitFor([&] { return isWaiting; }));
        // The first address names another receiver and must leave the dialog open, which the check
        // at the start of the second pass shows. The second keeps its quotes and -create as part
        // of the answer.
        for (const char* address :
             {"tessaly.morvane:otherauth?a", "tessaly.morvane://testauth/?code=1 \"2\" -create x.apj"}) {
            EXPECT_FALSE(isOver);
            EXPECT_EQ(RunningProgram({address}).Wait(), 0);
        }
        EXPECT_TRUE(user.waitFor([&] { return isOver; }));
        EXPECT_EQ(answer, "testauth/?code=1 \"2\" -create x.apj");
        EXPECT_THAT(Title(), testing::HasSubstr("Без имени")) << "it is no document";
        user.onMain([&] { listener = nullptr; });
    });
}
