/*
 * Tests the file panel the way a user works with it, on real files in a scratch folder. A test
 * sets the panel's fields, lets a script type and click while the panel runs, and then reads the
 * answer and the fields that the panel has written back. The rows come from a thread, so a script
 * has to wait for a known name after it changes the folder and before it uses the list.
 */
#include <filesystem>
#include <fstream>

#include <gmock/gmock.h>

#include "platform/loop.h"
#include "platform/panels.h"
#include "platform/testing.h"
#include "tests/support/scratch.h"

using namespace platform;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
namespace fs = std::filesystem;

namespace {

enum { Accept = 1, Cancel, List, FileName, Filter, Location, NewFolder, Places };  // the panel's tags

class FilePanelTest : public testing::Test {
protected:
    FilePanelTest() {
        // The folder holds two films, one with its extension in capitals, a text file that the
        // first filter hides, and a subfolder with a folder and a film of its own.
        fs::create_directories(folder_ / "Архив/старое");
        for (const char* name : {"Отпуск.mp4", "Титры.MOV", "заметки.txt", "Архив/Зима.mp4"})
            std::ofstream(folder_ / name) << "x";
        panel_.folder = folder_;
        // The filters are chosen by index from 0. The last one has no extensions and lets any file
        // through.
        panel_.filters = {{"Видео", {"mp4", "mov"}}, {"Картинки", {"png"}}, {"Все файлы", {}}};
    }

    // Returns 1 if the panel was accepted, 0 if it was cancelled. The script starts after the list has appeared.
    int run(std::function<void(Driver&)> script) {
        // Made anew for each run, so that a test can run the panel several times.
        const App app("test");
        // -1 while the panel is open; the script's last wait ends as soon as either answer is
        // there.
        int answer = -1;
        EXPECT_EQ(runDriven([&](Driver& user) {
                      // The panel runs until it is closed. It is posted, so that onMain returns at
                      // once and the script can go on to operate the panel.
                      user.onMain([&] { post([&] { answer = panel_.run(nullptr); }); });
                      lists(user, "Архив");
                      script(user);
                      EXPECT_TRUE(user.waitFor([&] { return answer >= 0; }));
                  }),
                  0);
        return answer;
    }

    // Reads the list again and again until the name turns up, at most 100 times, so a missing row
    // fails the test instead of hanging it.
    static void lists(Driver& user, const std::string& name) {
        std::string tree;
        for (int i = 0; i < 100 && tree.find(name) == std::string::npos; ++i) {
            // The condition is never true, so this is simply a pause.
            user.waitFor([] { return false; }, 20);  // a thread reads the list
            tree = user.tree({.tag = List});
        }
        EXPECT_THAT(tree, HasSubstr(name));
    }

    const fs::path folder_ = ScratchFolder();
    FilePanel panel_;
};

}  // namespace

TEST_F(FilePanelTest, OpensAFileInAnotherFolder) {
    EXPECT_EQ(run([&](Driver& user) {
                  // The quote after "MOV" is the end of the list's text, so nothing may follow:
                  // the text file is filtered out. The folder comes first, and the filter "mov"
                  // also matches capitals.
                  EXPECT_THAT(user.tree({.tag = List}), HasSubstr("Архив, Отпуск.mp4, Титры.MOV\""));
                  // Typing the first letters selects the row, and Return opens the folder.
                  // Backspace below goes back to the parent.
                  user.type("Арх");
                  user.key("Return");
                  lists(user, "Зима");
                  user.key("Backspace");
                  lists(user, "Отпуск");
                  user.key("Return");  // opens the folder again, which is still selected
                  lists(user, "Зима");
                  // The folder in here comes first, so the last row is the film.
                  user.key("End");
                  user.key("Return");
              }),
              1);
    EXPECT_THAT(panel_.paths, ElementsAre(folder_ / "Архив/Зима.mp4"));
    // The folder in which the file was found is written back, so the next run would start there.
    EXPECT_EQ(panel_.folder, folder_ / "Архив");
}

TEST_F(FilePanelTest, OpensAPathThatIsTyped) {
    EXPECT_EQ(run([&](Driver& user) {
                  // A text that begins with a slash is taken as a path instead of a search in the
                  // list. A folder is entered, a file is accepted at once.
                  user.type((folder_ / "Архив").string());
                  user.key("Return");
                  lists(user, "Зима");
                  user.type((folder_ / "Отпуск.mp4").string());
                  user.key("Return");
              }),
              1);
    EXPECT_THAT(panel_.paths, ElementsAre(folder_ / "Отпуск.mp4"));
}

TEST_F(FilePanelTest, OpensWhatIsSelectedAfterTyping) {
    EXPECT_EQ(run([&](Driver& user) {
                  user.key("End");
                  // This path doesn't exist. It stays in the field when the user returns to the
                  // list, and Return must then take the selected row and not the typed text.
                  user.type("~/нет");
                  user.key("Shift+Tab");
                  user.key("End");  // the same file again
                  user.key("Return");
              }),
              1);
    EXPECT_THAT(panel_.paths, ElementsAre(folder_ / "Титры.MOV"));
}

TEST_F(FilePanelTest, OffersTheFileManagersBookmarks) {
    // Needs HOME to be set and writable, because the panel looks for the bookmarks there.
    const fs::path marks = fs::path(getenv("HOME")) / ".config/gtk-3.0";
    fs::create_directories(marks);
    // Each line is an address with an optional label after a space. The server, the folder that
    // doesn't exist and the empty line must not show up among the places.
    std::ofstream(marks / "bookmarks") << "file://" << (folder_ / "Архив").string() << " Зимние фильмы\n"
                                       << "sftp://server/videos Далеко\nfile:///nowhere\n\n";
    EXPECT_EQ(run([&](Driver& user) {
                  EXPECT_THAT(user.tree({.tag = Places}), HasSubstr("Домашняя папка, Зимние фильмы, Компьютер"));
                  // This point is in the second row, the bookmark, as the list of its folder must
                  // appear next.
                  user.click({.tag = Places, .at = Point{40, 36}});
                  lists(user, "Зима");
                  user.key("Escape");
              }),
              0);
    fs::remove(marks / "bookmarks");
}

TEST_F(FilePanelTest, OpensSeveralFilesAndNoFolders) {
    panel_.mode = FilePanel::OpenMany;
    EXPECT_EQ(run([&](Driver& user) {
                  // Selects the subfolder as well, but the result holds just the two films.
                  user.key("Ctrl+A");
                  user.click({.tag = Accept});
              }),
              1);
    EXPECT_THAT(panel_.paths, ElementsAre(folder_ / "Отпуск.mp4", folder_ / "Титры.MOV"));
}

TEST_F(FilePanelTest, ACancelChangesNothing) {
    EXPECT_EQ(run([&](Driver& user) {
                  // Changes the filter and then enters a folder, so that both fields have
                  // something to lose when Escape closes the panel.
                  user.click({.tag = Filter});
                  user.key("Down");
                  user.key("Return");
                  user.type("Арх");
                  user.key("Return");
                  user.key("Escape");
              }),
              0);
    EXPECT_EQ(panel_.filter, 0);
    EXPECT_EQ(panel_.folder, folder_);
    EXPECT_TRUE(panel_.paths.empty());
}

TEST_F(FilePanelTest, SavesUnderAFullName) {
    const struct {
        const char *typed, *saved;
        int filter;
    } cases[] = {
        {"Фильм", "Фильм.mp4", 0}, {"Фильм.MOV", "Фильм.MOV", 0},           {"Обложка.png", "Обложка.png", 1},
        {"v1.2", "v1.2.mp4", 0},   {" Архив/Весна ", "Архив/Весна.mp4", 0}, {"Лето.mp4.mp4", "Лето.mp4", 0},
    };
    panel_.mode = FilePanel::Save;
    for (const auto& c : cases) {
        // Set again for each case, because an accepted run can change the panel's fields and the
        // next case would start from them.
        panel_.name = "старое.mp4";
        panel_.filter = 0;
        panel_.folder = folder_;
        EXPECT_EQ(run([&](Driver& user) {
                      // Selects the proposed name, so that typing replaces it.
                      user.key("Ctrl+A");
                      user.type(c.typed);
                      user.key("Return");
                  }),
                  1);
        EXPECT_THAT(panel_.paths, ElementsAre(folder_ / c.saved));
        EXPECT_EQ(panel_.filter, c.filter) << c.typed;
    }
}

TEST_F(FilePanelTest, AnyFileKeepsItsName) {
    panel_.mode = FilePanel::Save;
    // This filter has no extensions, so nothing is added to "Фильм". ".mp4" must not switch back
    // to the first filter either, although it belongs to it.
    panel_.filter = 2;
    for (const char* name : {"Фильм", "Фильм.mp4"}) {
        EXPECT_EQ(run([&](Driver& user) {
                      user.key("Ctrl+A");
                      user.type(name);
                      user.key("Return");
                  }),
                  1);
        EXPECT_THAT(panel_.paths, ElementsAre(folder_ / name));
        EXPECT_EQ(panel_.filter, 2);
    }
}

TEST_F(FilePanelTest, AsksBeforeItReplaces) {
    panel_.mode = FilePanel::Save;
    // Becomes "Отпуск.mp4" under the first filter, which is a file that the fixture has made. The
    // question must therefore look for the full name.
    panel_.name = "Отпуск";
    EXPECT_EQ(run([&](Driver& user) {
                  user.key("Return");
                  EXPECT_THAT(user.tree({}), HasSubstr("«Отпуск.mp4» уже существует"));
                  // Return picks the answer that does no harm and leads back to the panel. The
                  // third Return asks again.
                  user.key("Return");
                  EXPECT_THAT(user.tree({}), HasSubstr("FileView")) << "back in the panel";
                  user.key("Return");
                  // While the question is open, tag 2 is its button for replacing, not the panel's
                  // Cancel, which has the same number.
                  user.click({.tag = 2});
              }),
              1);
    EXPECT_THAT(panel_.paths, ElementsAre(folder_ / "Отпуск.mp4"));
}

TEST_F(FilePanelTest, SavesIntoTheFolderThatIsSelected) {
    panel_.mode = FilePanel::Save;
    EXPECT_EQ(run([&](Driver& user) {
                  user.type("Весна");
                  user.click({.tag = NewFolder});
                  user.key("Ctrl+A");
                  user.type("Новое");
                  user.key("Return");
                  lists(user, "Новое");
                  // The new folder is selected, so the first Accept goes into it and keeps the
                  // typed name; the second one saves there.
                  user.click({.tag = Accept});
                  // Gives the panel time to close, which would be wrong here, before the check
                  // that it is still open.
                  user.waitFor([] { return false; }, 50);
                  EXPECT_THAT(user.tree({}), HasSubstr("FileView")) << "only the folder was entered";
                  user.click({.tag = Accept});
              }),
              1);
    EXPECT_THAT(panel_.paths, ElementsAre(folder_ / "Новое/Весна.mp4"));
}

TEST_F(FilePanelTest, RefusesWhatCannotBeSaved) {
    panel_.mode = FilePanel::Save;
    EXPECT_EQ(run([&](Driver& user) {
                  EXPECT_THAT(user.tree({}), HasSubstr("\"Сохранить\""));
                  // The panel has to stay open, as the script goes on typing into it.
                  user.key("Return");  // refused: the name is empty
                  user.type("нет/Фильм");
                  user.key("Return");
                  EXPECT_THAT(user.tree({}), HasSubstr("Папка не найдена"));
                  // Closes the message. The refused name is still in the field, so Ctrl+A selects
                  // it for the next attempt.
                  user.key("Return");
                  user.key("Ctrl+A");
                  user.type("a:b");
                  user.key("Return");
                  EXPECT_THAT(user.tree({}), HasSubstr("не может содержать"));
                  user.key("Return");
                  user.key("Ctrl+A");
                  // 253 letters would fit into the usual limit of 255 bytes for a file name, but
                  // ".mp4" makes it 257.
                  user.type(std::string(253, 'a'));  // too long only together with its extension
                  user.key("Return");
                  EXPECT_THAT(user.tree({}), HasSubstr("слишком длинное"));
                  user.key("Return");
                  user.key("Escape");
              }),
              0);
}

TEST_F(FilePanelTest, ChoosesAFolderMadeOnTheSpot) {
    panel_.mode = FilePanel::Folder;
    panel_.filters.clear();
    EXPECT_EQ(run([&](Driver& user) {
                  // Files aren't listed when a folder is to be chosen.
                  EXPECT_THAT(user.tree({.tag = List}), Not(HasSubstr("Отпуск")));
                  user.click({.tag = NewFolder});
                  user.key("Ctrl+A");
                  user.type("Мои фильмы");
                  user.key("Return");
                  lists(user, "Мои фильмы");
                  // The new folder is already selected, so Return chooses it without another step.
                  user.key("Return");
              }),
              1);
    EXPECT_THAT(panel_.paths, ElementsAre(folder_ / "Мои фильмы"));
    // The folder is really on the disk, not just a name in the result.
    EXPECT_TRUE(fs::is_directory(folder_ / "Мои фильмы"));
}
