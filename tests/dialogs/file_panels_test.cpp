/*
 * Drives the file, folder and colour panels as a user would and checks what they hand back. Drive
 * runs the panel from its first lambda while the second types and clicks; resulting paths are
 * compared after it returns, when the panel is closed. A path goes in as the suggestion and comes
 * out as the choice, and a cancelled panel must leave it alone.
 */
#include "dialogs/file_panels.h"

#include <filesystem>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

constexpr int kAccept = 1, kList = 3, kFilter = 5;  // the panel's tags

class FilePanelsTest : public DialogsTest {
protected:
    static void Type(Driver& user, const std::string& name) {
        // Selects the suggested name, so that typing replaces it instead of adding to it.
        user.key("Ctrl+A");
        user.type(name);
        user.key("Return");
    }

    // Waits until the folder has been read, since a thread does it.
    static void SelectAll(Driver& user, const std::string& name) {
        // Up to 100 looks at the list, 20 ms apart. The predicate is never true, so waitFor serves
        // as a pause. `name` should be a file that the filter lets through, or the whole time is
        // spent.
        for (int i = 0; i < 100 && user.tree({.tag = kList}).find(name) == std::string::npos; ++i)
            user.waitFor([] { return false; }, 20);
        // The click moves the focus into the list; without it Ctrl+A would go to whatever had the
        // focus before.
        user.click({.tag = kList, .at = platform::Point{30, 40}});
        user.key("Ctrl+A");
    }

    const std::string folder = ScratchFolder();
};

}  // namespace

// Files with very long paths are saved where the user wants them, and only one question is asked before a file is
// replaced.
TEST_F(FilePanelsTest, SavesAnywhere) {
    std::string deep = folder, letters;
    // 100 letters of two bytes make a folder name of 200 bytes, and three levels make a path of
    // more than 600.
    for (int i = 0; i < 100; ++i) letters += "Ю";
    for (int i = 0; i < 3; ++i) deep = JoinPath(deep, letters);
    ASSERT_TRUE(CreateFolderTree(deep));
    ASSERT_TRUE(WriteWholeFile(JoinPath(deep, "Фильм.mov"), "старый"));

    // The pattern ends with a semicolon and the extension has a dot and capitals; the panel must
    // cope with both.
    LFilePanel panel{.folder = deep, .types = {{"Видео", "*.mp4;*.mov;"}}, .extension = ".MOV"};
    // The folder of this path is not used, since panel.folder names another. Its name is kept,
    // with .avi replaced by the panel's extension.
    std::string path = "/снято/Черновик.avi";
    bool accepted = false;
    Drive([&] { accepted = ShowSavePanel(&owner, panel, path); },
          [&](Driver& user) {
              EXPECT_THAT(user.tree({}), HasSubstr("Черновик.MOV"));
              Type(user, "Фильм.mov");
              EXPECT_THAT(user.tree({}), HasSubstr("уже существует"));
              // Confirms the replacement. The script ends here, so a second question would keep
              // the dialog open and fail the test.
              user.click({.tag = 2});
          });
    EXPECT_TRUE(accepted);
    EXPECT_EQ(path, JoinPath(deep, "Фильм.mov"));
    EXPECT_EQ(panel.folder, deep);
    // Types are counted from 1.
    EXPECT_EQ(panel.selectedType, 1);

    // A name typed without an extension gets .mov, and no question is asked.
    Drive([&] { accepted = ShowSavePanel(&owner, panel, path); }, [&](Driver& user) { Type(user, "Другой"); });
    EXPECT_EQ(path, JoinPath(deep, "Другой.mov"));
}

// If no type adds an extension, the user is asked.
TEST_F(FilePanelsTest, AsksAboutTheExtension) {
    // "Диск.ISO" passes without a question because case is ignored. A null `saved` means that the
    // user cancels and the call returns false.
    const struct {
        const char* typed;
        const char* question;  // null: no question expected
        int button;            // 1: choose again, 2: cancel, 3: go on
        const char* saved;
    } cases[] = {
        {"Диск.ISO", nullptr, 0, "Диск.ISO"},
        {"Диск", "нет расширения", 3, "Диск"},
        {"Диск", "нет расширения", 2, nullptr},
        {"Диск", "нет расширения", 1, "Другой.iso"},
        {"Диск.img", "\".img\" хотя по умолчанию обычно \"iso\"", 3, "Диск.img"},
    };
    for (const auto& c : cases) {
        // Set anew for each case, so that after a cancel the old "x" can be recognised.
        std::string path = JoinPath(folder, "x");
        Drive([&] { EXPECT_EQ(ShowSavePanelInFolderOf(&owner, path, "Путь файла", "iso"), c.saved != nullptr); },
              [&](Driver& user) {
                  Type(user, c.typed);
                  if (!c.question) return;
                  EXPECT_THAT(user.tree({}), HasSubstr(c.question));
                  user.click({.tag = c.button});
                  // Button 1 leads back to the panel, which must still accept a name.
                  if (c.button == 1) Type(user, "Другой.iso");
              });
        EXPECT_EQ(path, JoinPath(folder, c.saved ? c.saved : "x"));
    }
    std::string path = JoinPath(folder, "x");
    // With this callback given, "Урок 1.2" is saved as typed and without a question, though ".2"
    // is not the usual extension.
    const auto accepts = [](const std::string&) { return false; };
    Drive([&] { EXPECT_TRUE(ShowSavePanelInFolderOf(&owner, path, "Путь файла", "iso", accepts)); },
          [&](Driver& user) { Type(user, "Урок 1.2"); });
    EXPECT_EQ(path, JoinPath(folder, "Урок 1.2"));
}

TEST_F(FilePanelsTest, OpensFilesOfTheUsualType) {
    for (const char* name : {"а.mp4", "б.PNG", "в.png", "г.txt"})
        EXPECT_TRUE(WriteWholeFile(JoinPath(folder, name), "x"));
    // The extension selects the type at the start: "png" is found in the second pattern list, so
    // "Картинки" is shown and selectedType becomes 2.
    LFilePanel panel{.title = "Добавить",
                     .folder = folder,
                     .types = {{"Видео", "*.mp4"}, {"Картинки", "*.jpg;*.png"}, {"Все файлы", "*.*"}},
                     .extension = "png"};
    std::vector<std::string> paths;
    Drive([&] { EXPECT_TRUE(ShowOpenPanel(&owner, panel, paths)); },
          [&](Driver& user) {
              EXPECT_THAT(user.tree({.tag = kFilter}), HasSubstr("Картинки"));
              // Ctrl+A takes what the filter shows, so а.mp4 and г.txt stay out while б.PNG is
              // matched despite its capitals.
              SelectAll(user, "в.png");
              user.click({.tag = kAccept});
          });
    EXPECT_THAT(paths, ElementsAre(JoinPath(folder, "б.PNG"), JoinPath(folder, "в.png")));
    EXPECT_EQ(panel.selectedType, 2);

    // The third type shows г.txt as well, so there is a selection for Escape to discard.
    panel.selectedType = 3;
    std::string path = "прежний";
    Drive([&] { EXPECT_FALSE(ShowOpenFileDialog(&owner, panel, path)); },
          [&](Driver& user) {
              SelectAll(user, "г.txt");
              user.key("Escape");
          });
    EXPECT_EQ(path, "прежний");
}

TEST_F(FilePanelsTest, FoldersAndColours) {
    std::string chosen = folder;
    // The start folder doesn't exist, so accepting at once must give the folder passed in
    // `chosen`.
    Drive([&] { EXPECT_TRUE(ShowChooseFolderPanel(&owner, {.startFolder = "/нет такой"}, chosen)); },
          [&](Driver& user) { user.click({.tag = kAccept}); });
    EXPECT_EQ(chosen, folder);

    // Accepted untouched, the colour must come back without rounding errors.
    LGuiColor color{51, 102, 204};
    Drive([&] { EXPECT_TRUE(ChooseColor(&owner, color)); }, [&](Driver& user) { user.key("Return"); });
    EXPECT_EQ(color, (LGuiColor{51, 102, 204}));
    Drive([&] { EXPECT_FALSE(ChooseColor(&owner, color)); }, [&](Driver& user) { user.key("Escape"); });
}
