/*
 * Lets ReceivePromisedFiles work on scratch folders with one file each, and checks its result, the
 * paths that it returns and what is left on the disk. A test hands a folder to Receive together
 * with a script that answers the questions. Repeated calls with the same folder show what is
 * remembered from the first answer.
 */
#include "dialogs/promised_files.h"

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using testing::ElementsAre;

namespace {

// The buttons of the question, numbered from 1 in their order.
enum Button { kCopy = 1, kCancel, kOtherFolder };
constexpr int kAccept = 1;  // of the folder panel

class PromisedFilesDialogTest : public DialogsTest {
protected:
    // The default script answers nothing, so calls without one expect that no question appears.
    LResult Receive(
        const std::string& folder, const std::function<void(Driver&)>& script = [](Driver&) {}) {
        LResult result = LResult::Failed;
        Drive([&] { result = ReceivePromisedFiles(&owner, folder, paths); }, script);
        return result;
    }
    static std::string FolderWithFile() {
        const std::string folder = ScratchFolder();
        EXPECT_TRUE(WriteWholeFile(JoinPath(folder, "Закат.png"), "x"));
        return folder;
    }
    // Waits for the closing message before it clicks, because the files are handled between the
    // answer and this message.
    static void CloseLastMessage(Driver& user) {
        EXPECT_TRUE(user.waitFor([&] { return platform::modalWindow()->title() == "Morvane"; }));
        user.click({.tag = kCancel});
    }

    std::vector<std::string> paths;
};

}  // namespace

TEST_F(PromisedFilesDialogTest, NothingIsLeftAfterCancel) {
    const std::string from = FolderWithFile();
    EXPECT_EQ(Receive(from, [](Driver& user) { user.key("Escape"); }), LResult::Cancelled);
    // Cancelling removes the folder itself and not just the file in it.
    EXPECT_FALSE(FileExists(from));
    // The folder is gone by now, so there is nothing to ask about.
    EXPECT_EQ(Receive(from), LResult::Failed) << "without another question";
}

// Only the accepted panel changes the folder: otherwise, the files stay where the question says.
TEST_F(PromisedFilesDialogTest, StayOrMove) {
    const std::string first = FolderWithFile(), second = FolderWithFile(), other = ScratchFolder();
    // The panel offers this folder, so accepting it unchanged moves the files there.
    WriteSetting("Settings", "PasteboardPromisedFilesDestinationFolder", other);
    // Cancelling the panel leads back to the question, which still has to be answered with kCopy.
    const auto stay = [](Driver& user) {
        user.click({.tag = kOtherFolder});
        user.key("Escape");
        user.click({.tag = kCopy});
        CloseLastMessage(user);
    };
    // Accepting the panel answers the question, too: no click on kCopy follows.
    const auto move = [](Driver& user) {
        user.click({.tag = kOtherFolder});
        user.click({.tag = kAccept});
        CloseLastMessage(user);
    };
    EXPECT_EQ(Receive(first, stay), LResult::Done);
    EXPECT_THAT(paths, ElementsAre(JoinPath(first, "Закат.png")));
    EXPECT_EQ(Receive(second, move), LResult::Done);
    EXPECT_THAT(paths, ElementsAre(JoinPath(other, "Закат.png")));
    // The answer for this folder is remembered. The path is replaced and not added a second time.
    EXPECT_EQ(Receive(second), LResult::Done) << "without another question";
    EXPECT_THAT(paths, ElementsAre(JoinPath(other, "Закат.png")));
}
