// Projects as users create, open, edit, save and close them.
#include <filesystem>
#include <fstream>
#include <thread>

#include "canvas/sketch/sketch_snapshots.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/settings/xml_settings.h"
#include "editor/command_ids.h"
#include "imaging/files/image_file.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "tests/app/editor.h"
#include "tests/app/full_project.h"

using platform::Driver;
using testing::Contains;
using testing::Field;
using testing::HasSubstr;
using testing::Not;

using ProjectTest = EditorTest;

TEST_F(ProjectTest, IsOpenedEditedAndSaved) {
    const std::string path = MakeProject();
    Run({path}, [&](Driver& user) {
        EXPECT_THAT(Title(), HasSubstr("Сцена.apj"));
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
        EXPECT_EQ(ObjectNames(), "");
        // The menu item carries the name of the step, so picking it also checks what the deletion
        // is called.
        user.pick("Редактировать/Отменить: Удалить объекты");
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
        user.key("Ctrl+Shift+Z");
        EXPECT_EQ(ObjectNames(), "");
        // Saved while the composition is empty. The undo after it brings the objects back in
        // memory, so the file and the editor differ when the run ends.
        user.key("Ctrl+S");
        user.key("Ctrl+Z");
    });
    Run({path}, [&](Driver&) { EXPECT_EQ(ObjectNames(), "") << "what was saved, and not what was undone later"; });
}

TEST_F(ProjectTest, ThoseWithSoundAreHeard) {
    const auto findMode = [this](const std::string& path) {
        // Neither expectation below uses this starting value, so a run that doesn't get as far as
        // reading the mode can't pass by chance.
        auto mode = MVPlaybackMode::ToLastKey;
        Run({path}, [&](Driver&) { mode = editor_->GetSession().GetPlayback().mode; });
        return mode;
    };
    const std::string path = JoinPath(folder_, "Со звуком.apj");
    MakeFullProject(path);
    EXPECT_EQ(findMode(path), MVPlaybackMode::RealTime);
    // Adds a composition and saves the project with it. At the next start the sound is in a
    // composition that isn't the one shown, so looking at the shown one alone would give the wrong
    // mode.
    Run({path}, [](Driver& user) {
        user.key("Ctrl+N");
        user.key("Return");
        user.key("Ctrl+S");
    });
    EXPECT_EQ(findMode(path), MVPlaybackMode::RealTime) << "while a new composition is shown";
    EXPECT_EQ(findMode(MakeProject()), MVPlaybackMode::EveryFrame);

    std::filesystem::copy_file(path, JoinPath(MVManagerUndo::GetSnapshotFolder(), "000.apj"));  // as after a crash
    Run({}, [&](Driver& user) {
        user.key("Return");
        EXPECT_EQ(editor_->GetSession().GetPlayback().mode, MVPlaybackMode::RealTime) << "when it is recovered, too";
    });
}

TEST_F(ProjectTest, DrawingsComeAsObjects) {
    // One extension is in capitals on purpose: that file must be taken for a drawing just as the
    // others are, or its message below would be a different one.
    const std::string path = MakeProject(), drawing = JoinPath(folder_, "Дом.svg"),
                      empty = JoinPath(folder_, "Нет.SVG"), broken = JoinPath(folder_, "broken.svg");
    ASSERT_TRUE(WriteWholeFile(drawing,
                               "<svg width='800' height='600'><rect width='90' height='50' fill='red'/>"
                               "<circle cx='50' cy='50' r='20'/></svg>"));
    // The first is a proper drawing with nothing to show, the second isn't a drawing at all. They
    // lead to two different messages.
    ASSERT_TRUE(WriteWholeFile(empty, "<svg/>") && WriteWholeFile(broken, "<html/>"));
    // Lets the file dialog further down find the drawing by the bare name "Дом", without a folder
    // or an extension.
    WriteSetting("Settings", "AddFilesToProjectDefaultFolder", folder_);
    Run({path}, [&](Driver& user) {
        user.dropFiles({}, {drawing});
        // The list follows the order of the children: the circle comes second in the drawing but
        // first here, and both new objects stand before the old ones.
        EXPECT_EQ(ObjectNames(), "Круг, Прямоугольник, квадрат, круг");
        // Both shapes came with one drop, so a single undo has to take them both away.
        user.pick("Редактировать/Отменить: SVG объекты добавлены");
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
        for (const auto& [file, message] :
             {std::pair{empty, "В рисунке нет ничего видимого"}, {broken, "Не удалось загрузить рисунок"}}) {
            user.dropFiles({}, {file});
            EXPECT_THAT(user.tree({}), HasSubstr(message));
            // Closes the message, which would otherwise still be open when the next file is
            // dropped.
            user.key("Return");
        }
        user.pick("Объект/Добавить Pictavo проект");
        user.type("Дом");
        user.key("Return");
        user.key("Ctrl+S");
    });
    Run({path}, [&](Driver&) { EXPECT_EQ(ObjectNames(), "Круг, Прямоугольник, квадрат, круг"); });
}

TEST_F(ProjectTest, TextsKeepTheirFonts) {
    const auto fontOfText = [](const MVProject& project) {
        // The cast isn't checked at run time. It holds because the text is the first object of the
        // first composition, as built below.
        const auto& text = static_cast<const MVObjectText&>(project.compositions[0]->Objects()[0]);
        return text.GetText().GetValueAtTime(0).GetFontName(0);
    };
    MVProject project;
    auto& composition = *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена"));
    project.activeComposition = composition.Serial();
    MVString words;
    // The name is stored under index 0, and the command selects index 0 ahead of the text that it
    // applies to.
    words.SetFontName(0, "DejaVu Serif");
    words.AddCommand(LTextFormat::Font, 0);
    words.AppendText("Привет");
    composition.AppendChild(std::make_unique<MVObjectText>("текст")).GetText().constant = words;
    const std::string path = JoinPath(folder_, "Текст.apj");
    ASSERT_TRUE(SaveProject(path, project));

    const auto expectFont = [&](const char* when) {
        // The inner lambda refers to the parameter of this function, so it must have run before
        // the function returns. That is why this waits and doesn't merely post.
        platform::postWait([&] { EXPECT_EQ(fontOfText(editor_->GetProject()), "DejaVu Serif") << when; });
    };
    Run({path}, [&](Driver& user) {
        expectFont("opened");
        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
        // Bringing a deleted text back is a second way in which its font could get lost, next to
        // loading it from the file.
        user.key("Ctrl+Z");
        expectFont("after undo");
    });
}

TEST_F(ProjectTest, ANewOneIsSavedWhereTheUserWants) {
    const std::string path = JoinPath(folder_, "Новый.apj");
    Run({}, [&](Driver& user) {
        // ObjectNames gives "-" while no project is open and an empty string for an open
        // composition without objects. The two must not be confused.
        EXPECT_EQ(ObjectNames(), "-");
        user.pick("Файл/Новый проект");
        EXPECT_EQ(ObjectNames(), "");
        EXPECT_THAT(Title(), HasSubstr("Без имени"));
        // T and a click begin a text, and its object is named after what is typed: "Ж" here and
        // "ук" after saving make "Жук". Saving in between must not end the typing.
        user.key("T");
        user.click({.tag = 100, .at = platform::Point{100, 100}});
        user.type("Ж");
        user.pick("Файл/Сохранить файл проекта как...");
        // Chosen without an extension. The title and the path checked at the end show that .apj is
        // added.
        ChooseFile(user, JoinPath(folder_, "Новый"));
        EXPECT_THAT(Title(), HasSubstr("Новый.apj"));
        // The dialog has just closed, and the focus may take a moment to return to the text. Keys
        // that are sent while the main window is still the key one would miss it.
        EXPECT_TRUE(user.waitFor([&] { return !editor_->GetNativeWindow()->isKey(); }));
        user.type("ук");
        EXPECT_EQ(ObjectNames(), "Жук") << "the user goes on writing";
    });
    EXPECT_TRUE(FileExists(path));
    EXPECT_EQ(ReadSetting("RecentFileList", "File0"), path);
}

TEST_F(ProjectTest, OutlivesTheArchiveFromWhichItWasOpened) {
    // This folder lies outside folder_, where the project is saved later, so deleting it takes
    // away whatever saving didn't bring to a new place.
    const std::string archive = JoinPath(GetParentFolder(GetCachesFolder()), ".fr-x"),
                      project = JoinPath(archive, "Сцена.apj"), photo = JoinPath(archive, "Дом.png"),
                      used = JoinPath(archive, "Сад.png"), saved = JoinPath(folder_, "Дом.apj");
    const LImageBuffer picture(PixelBGRA32, 4, 4);
    ASSERT_TRUE(CreateFolderTree(archive) && SaveImageFile(picture, photo) && SaveImageFile(picture, used));
    LPlainTaskContext task;
    MVProject content;
    ASSERT_EQ(LoadProject(task, MakeProject(), content), LResult::Done);
    // Pictures reach the project in three ways: this one is used by an object, the next stands
    // only in the media bin, and the photo is dropped in while the project is open. Each of them
    // has to outlive the folder.
    content.compositions[0]->AppendChild(MVImageSource(used, picture.GetFormat()).CreateObject());
    const std::string kept = JoinPath(archive, "только в корзине.png");
    ASSERT_TRUE(SaveImageFile(picture, kept));
    content.mediaBin.Add(kept);
    // With relative paths the project finds its pictures beside itself. Saved elsewhere, it can't
    // go on using the same paths.
    ASSERT_TRUE(SaveProject(project, content, {.relativePaths = true}));
    Run({project}, [&](Driver& user) {
        user.dropFiles({}, {photo});
        // The project has a file already, yet Ctrl+S has to ask for a place here, since that file
        // lies in a folder that won't last.
        user.key("Ctrl+S");
        EXPECT_THAT(user.tree({}), HasSubstr("\"Сцена.apj\"")) << "asks for a place";
        ChooseFile(user, saved);
    });
    // Deleted between the runs, so the second one can't fall back on the old files or on what the
    // first had in memory.
    ASSERT_TRUE(DeleteFolderTree(archive));
    Run({saved}, [&](Driver& user) {
        EXPECT_EQ(ObjectNames(), "Дом, квадрат, круг, Сад");
        EXPECT_THAT(user.tree({}), Not(HasSubstr("заменить"))) << "nothing is missing";
        EXPECT_TRUE(std::ranges::all_of(editor_->GetProject().mediaBin.GetPaths(), FileExists));
    });
}

// The choices are: save, stay, and close without saving.
TEST_F(ProjectTest, AsksBeforeChangesAreLost) {
    const std::string path = MakeProject();
    Run({path}, [&](Driver& user) {
        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
        user.key("Ctrl+Q");
        EXPECT_THAT(user.tree({}), HasSubstr("Вы хотите сохранить текущий проект?"));
        user.key("Escape");
        EXPECT_EQ(ObjectNames(), "") << "it stays open";

        user.pick("Файл/Новый проект");
        // The button with tag 3 is the third choice, closing without saving. Escape above was the
        // second, and Return in the next run is the first.
        user.click({.tag = 3});
        EXPECT_THAT(Title(), HasSubstr("Без имени"));
    });
    Run({path}, [&](Driver& user) {
        EXPECT_EQ(ObjectNames(), "квадрат, круг") << "nothing was saved";
        user.key("Ctrl+A");
        user.key("Ctrl+X");
        user.key("Ctrl+Q");
        user.key("Return");
        // One Return, for saving, is enough to close. Objects that were cut and not pasted raise
        // no question of their own on quitting, unlike when another project is opened.
        EXPECT_EQ(Title(), "closed");
    });
    Run({path}, [&](Driver&) { EXPECT_EQ(ObjectNames(), ""); });
}

// It can't be pasted there.
TEST_F(ProjectTest, AsksBeforeAnotherOneIsOpenedInPlaceOfWhatWasCut) {
    const std::string other = MakeProject("Другой.apj"), path = MakeProject();
    Run({path}, [&](Driver& user) {
        // Saving after the cut leaves no unsaved changes, so the question that follows can only be
        // about the objects that were cut.
        for (const char* const key : {"Ctrl+A", "Ctrl+X", "Ctrl+S"}) user.key(key);
        user.dropFiles({}, {other});
        EXPECT_THAT(user.tree({}), HasSubstr("Вырезанные объекты не вставлены"));
        // The default choice is to stay, as the unchanged title shows. After the paste and another
        // save, the same drop opens the other project without a question.
        user.key("Return");
        EXPECT_THAT(Title(), HasSubstr("Сцена.apj"));
        user.key("Ctrl+V");
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
        user.key("Ctrl+S");
        user.dropFiles({}, {other});
        EXPECT_THAT(Title(), HasSubstr("Другой.apj"));
    });
}

TEST_F(ProjectTest, AsksToSaveTheNameThatIsTyped) {
    const std::string path = MakeProject();
    Run({path}, [&](Driver& user) {
        user.click({.tag = 320, .at = platform::Point{40, 10}}, 0, 0, 2);  // the first name in the timeline
        user.key("Ctrl+A");
        user.type("Дом");
        // The name is still being typed when quitting is requested, and it has to be taken over as
        // a change first. Posting the request lets onMain return while the question is open, so
        // that the test can answer it.
        user.onMain([&] { platform::post([&] { editor_->QuitRequested(); }); });  // as by the window's close button
        user.settle();
        user.key("Return");
        EXPECT_EQ(Title(), "closed");
    });
    Run({path}, [&](Driver&) { EXPECT_EQ(ObjectNames(), "Дом, круг"); });
}

// The choices are: save under another name, stay, and replace the file.
TEST_F(ProjectTest, AsksBeforeTheWorkOfOthersIsReplaced) {
    const std::string path = MakeProject(), own = JoinPath(folder_, "Своя.apj");
    // Each case pairs what happens to the file behind the editor's back with the text of the
    // warning. The second sets the date to the file clock's epoch and leaves the bytes alone: a
    // date other than the expected one is enough, whether it is later or not.
    const struct {
        std::function<void()> happen;
        std::string told;
    } cases[] = {
        {[&] { EXPECT_TRUE(WriteWholeFile(path, "чужая работа")); }, "эти изменения будут потеряны"},
        {[&] { last_write_time(std::filesystem::path(path), {}); }, "эти изменения будут потеряны"},  // a wrong clock
        {[&] { std::filesystem::remove(path); }, "Файл был удален или перемещен"}};
    Run({path}, [&](Driver& user) {
        const auto isModified = [&] {
            bool modified = false;
            user.onMain([&] { modified = editor_->GetSession().IsModified(); });
            return modified;
        };
        for (const auto& c : cases) {
            user.key("Ctrl+A");
            user.key("Ctrl+Backspace");
            c.happen();
            // Empty in the last case, where the file was removed. The comparison after Escape then
            // checks that staying didn't create it again.
            const std::optional<std::string> theirs = ReadWholeFile(path);
            user.key("Ctrl+S");
            EXPECT_THAT(user.tree({}), HasSubstr(c.told));
            user.key("Escape");
            EXPECT_EQ(ReadWholeFile(path), theirs);
            EXPECT_TRUE(isModified());
            user.key("Ctrl+S");
            user.click({.tag = 3});
            EXPECT_FALSE(isModified());
            // Makes a change that can be saved without a question, because the file is now the one
            // this editor wrote. It also brings the objects back, so that the next case has
            // something to delete.
            user.key("Ctrl+Z");
            user.key("Ctrl+S");
            EXPECT_FALSE(isModified()) << "it is ours again";
        }
        EXPECT_TRUE(WriteWholeFile(path, "чужая работа"));
        // The last round ended with a saved project. Redoing the deletion makes it modified again,
        // and without that quitting wouldn't ask.
        user.key("Ctrl+Shift+Z");
        user.key("Ctrl+Q");
        user.key("Return");  // "Save"
        // The second question is about the changed file, and its default is to save under another
        // name. So the hurried answer, Return twice, doesn't replace the work of others.
        user.key("Return");
        ChooseFile(user, own);
        EXPECT_EQ(Title(), "closed");
    });
    EXPECT_EQ(ReadWholeFile(path), "чужая работа");
    EXPECT_TRUE(FileExists(own));
}

TEST_F(ProjectTest, WhatCannotBeOpenedLeavesTheOpenOneAlone) {
    const std::string good = MakeProject(), cut = JoinPath(folder_, "Обрезан.apj");
    const std::string bytes = *ReadWholeFile(good);
    // A hundred bytes are too few to hold a whole object. With more of them left, the editor would
    // offer the parts that can be read, as the next test shows.
    ASSERT_TRUE(WriteWholeFile(cut, std::string_view(bytes).substr(0, 100)));
    const std::string text = JoinPath(folder_, "Письмо.apj");
    ASSERT_TRUE(WriteWholeFile(text, "Дорогая бабушка!"));
    const std::string folder = JoinPath(folder_, "Папка.apj");
    ASSERT_TRUE(CreateFolderTree(folder));
    const struct {
        std::string path, told;
    } cases[] = {{cut, "Файл поврежден или не является проектом"},
                 {text, "Файл поврежден или не является проектом"},
                 {folder, "Файл поврежден или не является проектом"},
                 {JoinPath(folder_, "Нет.apj"), "Файл не найден"},
                 {JoinPath(folder_, "Музыка.mp3"), "Файл не найден"}};
    Run({good}, [&](Driver& user) {
        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
        for (const auto& c : cases) {
            user.dropFiles({}, {c.path});
            // A project would take the place of the open one, so the unsaved deletion is asked
            // about first. The mp3 would be added to the open project and brings no such question.
            if (c.path.ends_with(".apj")) user.click({.tag = 3});  // "Don't save"
            EXPECT_THAT(user.tree({}), HasSubstr(c.told)) << c.path;
            user.key("Return");
            EXPECT_THAT(Title(), HasSubstr("Сцена.apj"));
        }
        // Undo still works, so even after "Don't save" the open project was not let go before the
        // new one turned out to be unreadable.
        user.key("Ctrl+Z");
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
    });
}

TEST_F(ProjectTest, PartsOfADamagedOneBecomeANewOne) {
    const std::string path = MakeProject();
    // The length is given because the bytes contain zeros, at which a plain literal would end.
    // They occur in the record of each shape, so the first match belongs to "квадрат" and the
    // second to "круг".
    const std::string whole = *ReadWholeFile(path), isShape("\xEB\x03\0\0", 4);
    const size_t first = whole.find(isShape), second = whole.find(isShape, first + 1);
    ASSERT_NE(second, std::string::npos);
    std::string withoutType = whole;
    // With its mark overwritten, the first object can't be recognised and "круг" is left. Cutting
    // the file off at the second mark leaves "квадрат" instead.
    withoutType[first] = 0;
    const struct {
        std::string bytes, objects, saved;
    } cases[] = {{withoutType, "круг", "Сцена_0.apj"}, {whole.substr(0, second), "квадрат", "Сцена_1.apj"}};
    // The file saved in the first round is still there in the second, so the proposed name goes
    // from Сцена_0.apj to Сцена_1.apj.
    for (const auto& c : cases) {
        ASSERT_TRUE(WriteWholeFile(path, c.bytes));
        Run({path}, [&](Driver& user) {
            EXPECT_THAT(user.tree({}), HasSubstr("Файл проекта поврежден"));
            user.key("Return");
            EXPECT_EQ(ObjectNames(), c.objects);
            user.key("Ctrl+S");
            user.key("Return");
        });
        // The damaged file must keep its bytes: what was read from it is saved under a new name,
        // and the rest may still be of use to someone.
        EXPECT_EQ(ReadWholeFile(path), c.bytes);
        EXPECT_TRUE(FileExists(JoinPath(folder_, c.saved)));
    }
}

// A double click on the file of the open project is meant to show its window.
TEST_F(ProjectTest, OpenedOnceMoreItKeepsItsUndoSteps) {
    const std::string path = MakeProject();
    Run({path}, [&](Driver& user) {
        for (const char* const key : {"Ctrl+A", "Ctrl+Backspace", "Ctrl+S"}) user.key(key);
        // The file holds the empty composition by now. Loading it again would drop the undo steps,
        // and the Ctrl+Z below would have nothing to bring back.
        user.dropFiles({}, {path});
        user.key("Ctrl+Z");
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
    });
}

TEST_F(ProjectTest, TellsWhyItIsNotSaved) {
    Run({MakeProject()}, [&](Driver& user) {
        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
        user.key("Ctrl+Shift+S");
        // No file can be created directly in /proc, not even by root, so this fails whichever user
        // runs the tests.
        ChooseFile(user, "/proc/Сцена.apj");
        EXPECT_THAT(user.tree({}), HasSubstr("Нет прав на запись"));
        user.key("Return");
        user.key("Ctrl+Q");
        EXPECT_THAT(user.tree({}), HasSubstr("Вы хотите сохранить")) << "it counts as changed";
        user.key("Escape");
    });
}

TEST_F(ProjectTest, RecentOnesStandInTheMenu) {
    const std::string first = MakeProject("Первый.apj"), second = MakeProject("Второй.apj");
    Run({first}, [&](Driver& user) {
        user.dropFiles({}, {second});
        // Entries count from 0 with the latest first. After the drop the list is second, first, so
        // entry 1 opens the first project. That moves it to the front, and entry 1 is then the
        // second project, whose file is removed in between.
        const auto chooseSecondEntry = [&] { user.onMain([&] { editor_->QueueCommand(kCmdFirstRecentProject + 1); }); };
        chooseSecondEntry();
        user.settle();
        EXPECT_THAT(Title(), HasSubstr("Первый"));
        std::filesystem::remove(second);
        chooseSecondEntry();
        user.settle();
        EXPECT_THAT(user.tree({}), HasSubstr("Файл проекта не найден"));
        user.key("Return");
    });
    EXPECT_EQ(ReadSetting("RecentFileList", "File0"), first);
    // An entry whose file wasn't found leaves the list.
    EXPECT_EQ(ReadSetting("RecentFileList", "File1"), "");
}

// A document that the program was started with is never opened over the recovered work.
TEST_F(ProjectTest, RecoveryComesBeforeAnythingElse) {
    const std::string left = JoinPath(MVManagerUndo::GetSnapshotFolder(), "000.apj"), other = MakeProject("Другой.apj");
    // A plain copy, with no project path after its bytes, which is why the recovered project has
    // no name below. The dialog that is closed at once must leave this file for StashLastAutosave.
    std::filesystem::copy_file(MakeProject(), left);
    { const MainDialog closedBeforeItCouldAsk; }
    MVRecovery::StashLastAutosave();  // as a crashed run leaves it
    // From here on the work exists in the stash alone. An orderly start and end in between must
    // not discard it, because nobody has been asked about it yet.
    std::filesystem::remove(left);
    { const MainDialog closedAsUsual; }
    Run({other}, [&](Driver& user) {
        EXPECT_THAT(user.tree({}), HasSubstr("Найден автоматически сохраненный проект"));
        user.key("Escape");  // asks again at the next start
        EXPECT_THAT(Title(), HasSubstr("Другой.apj"));
        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
    });
    Run({other}, [&](Driver& user) {
        // Arrives while the question about the recovery is still open. The recovered work has to
        // stay, with no further dialog about the document that was handed over.
        user.onMain([&] { editor_->HandOverArguments({other}); });  // from an impatient second double click
        user.key("Return");
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
        EXPECT_THAT(Title(), HasSubstr("Без имени"));
        EXPECT_FALSE(platform::modalWindow());
    });
    EXPECT_EQ(MVManagerUndo::FindLatestSnapshot(), "") << "after an orderly end";
}

// Saving the old project doesn't decide about changes that were lost in a crash.
TEST_F(ProjectTest, WorkThatWasPutOffOutlivesTheNextSave) {
    const std::string path = MakeProject(), left = JoinPath(MVManagerUndo::GetSnapshotFolder(), "000.apj");
    // A snapshot is the bytes of the project, a zero byte and the path of the file that it belongs
    // to.
    ASSERT_TRUE(WriteWholeFile(left, *ReadWholeFile(path) + '\0' + path));
    const auto now = std::filesystem::last_write_time(left);
    // The project is two hours old and the snapshot one, so the snapshot is newer and the first
    // run gives no warning. Ctrl+S in that run then makes the project the newer of the two, and
    // the second run has to say so.
    std::filesystem::last_write_time(path, now - std::chrono::hours(2));
    std::filesystem::last_write_time(left, now - std::chrono::hours(1));
    Run({path}, [&](Driver& user) {
        EXPECT_THAT(user.tree({}), Not(HasSubstr("был сохранен позже")));
        user.key("Escape");
        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
        user.key("Ctrl+S");
    });
    Run({path}, [&](Driver& user) {
        EXPECT_THAT(user.tree({}), HasSubstr("Файл «Сцена.apj» был сохранен позже"));
        user.key("Return");
        EXPECT_EQ(ObjectNames(), "квадрат, круг");
        // The recovered state is older than the file by now, so no caption may promise the latest
        // changes.
        const auto calledLatest = Field(&platform::Caption::text, HasSubstr("с последними изменениями"));
        EXPECT_THAT(user.read({}), Not(Contains(calledLatest)));
        user.key("Ctrl+S");
        EXPECT_THAT(user.tree({}), Not(HasSubstr("\"Сцена.apj\""))) << "proposes to replace newer work";
        user.key("Escape");
    });
}

TEST_F(ProjectTest, RecoveredWorkDoesntReplaceThatOfOthers) {
    const std::string path = MakeProject(), left = JoinPath(MVManagerUndo::GetSnapshotFolder(), "000.apj");
    ASSERT_TRUE(WriteWholeFile(left, *ReadWholeFile(path) + '\0' + path));
    if (!GetTimeOfBirth(left)) GTEST_SKIP() << "this disk doesn't know when files were made";
    // The snapshot has just been written, so this is also about the time when it was made. Counted
    // from there, the project is saved at 6 seconds and the snapshot last written at 20. The last
    // write times alone would call the snapshot newer; its time of birth shows that the project
    // was saved by someone else in the meantime.
    const auto opened = std::filesystem::last_write_time(left);
    std::filesystem::last_write_time(path, opened + std::chrono::seconds(6));
    std::filesystem::last_write_time(left, opened + std::chrono::seconds(20));
    std::this_thread::sleep_for(std::chrono::seconds(1));
    // The second start judges a snapshot that the first one put off, so the times needed for the
    // warning have to survive that.
    for (int start = 0; start < 2; ++start) {
        Run({}, [&](Driver& user) {
            EXPECT_THAT(user.tree({}), HasSubstr("Файл «Сцена.apj» был сохранен позже"));
            user.key("Escape");  // asks again at the next start
        });
    }
}

TEST_F(ProjectTest, RecoveredWorkIsSavedWhereItWas) {
    const std::string path = MakeProject(), left = JoinPath(MVManagerUndo::GetSnapshotFolder(), "000.apj");
    EXPECT_TRUE(WriteWholeFile(left, *ReadWholeFile(path) + '\0' + path));
    Run({}, [&](Driver& user) {
        user.key("Return");
        user.dropFiles({}, {JoinPath(folder_, "Нет.apj")});
        // The recovered work counts as unsaved, so opening another project asks about it first,
        // even though that project then isn't found.
        user.click({.tag = 3});  // "Don't save"
        user.key("Return");      // it isn't found, so the recovered one stays open
        user.key("Ctrl+S");
        EXPECT_THAT(user.tree({}), HasSubstr("\"Сцена.apj\""));
        user.key("Escape");
        // A snapshot of recovered work must name the original file again, or after a second crash
        // the way back to it would be lost.
        user.onMain([&] { editor_->GetSession().KeepForRecovery(); });
        EXPECT_EQ(MVManagerUndo::GetProjectPath(left), path) << "for a second crash";
    });
}

TEST_F(ProjectTest, EachRecoveryThatWasPutOffIsOfferedAgain) {
    const std::string left = JoinPath(MVManagerUndo::GetSnapshotFolder(), "000.apj");
    std::set<std::string> states = {"первый сбой", "второй сбой"};
    for (const std::string& state : states) {  // as older versions leave it, with a file for each undo step
        // The file with the higher number holds the later state. "старое" must not turn up among
        // the offers.
        EXPECT_TRUE(WriteWholeFile(left, "старое") && WriteWholeFile(GetParentFolder(left) + "/001.apj", state));
        MVRecovery::StashLastAutosave();
    }
    const std::string single = "сбой прежней версии";
    EXPECT_TRUE(WriteWholeFile(GetAppDataFolder() + "/stashed autosave.apj", single));
    states.insert(single);
    std::set<std::string> offered;
    // Each round stands for one start: it restores one stashed state, notes it and clears the
    // snapshot folder for the next. Three states need three rounds, and one offered twice would
    // leave the set too small. The order in which they come doesn't matter.
    for (size_t start = 0; start < states.size(); ++start) {
        MVRecovery::RestoreStashedAutosave();
        offered.insert(ReadWholeFile(MVManagerUndo::FindLatestSnapshot()).value_or(""));
        DeleteFolderTree(GetParentFolder(left));
    }
    EXPECT_EQ(offered, states);
}

TEST_F(ProjectTest, SketchesThatWereCutOffAreOffered) {
    const LImageBuffer sketch(PixelBGRA32, 1280, 720, LAlpha::Premultiplied);
    EXPECT_TRUE(SaveImageFile(sketch, LSketchSnapshots::GetUnfinishedPath()));
    // Escape puts the question off, so no project is open and the file stays for the second round.
    // Return there turns the sketch into an object.
    for (const auto& [key, names] : {std::pair("Escape", "-"), {"Return", "Sketch_1"}}) {
        Run({}, [&](Driver& user) {
            EXPECT_THAT(user.tree({}), HasSubstr("Рисование эскиза было прервано"));
            user.key(key);
            EXPECT_EQ(ObjectNames(), names);
            // After Return the file is gone and there is nothing more to ask. What follows is for
            // the round with Escape, where a new sketch would be written to the same path.
            if (!FileExists(LSketchSnapshots::GetUnfinishedPath())) return;
            user.onMain([&] {
                for (const int command : {kCmdNewProject, kCmdSketch}) editor_->QueueCommand(command);
            });
            EXPECT_THAT(user.tree({}), HasSubstr("Рисование эскиза было прервано")) << "a new one would replace it";
            user.key("Escape");
        });
    }
    EXPECT_FALSE(FileExists(LSketchSnapshots::GetUnfinishedPath()));
}

TEST_F(ProjectTest, AnotherProgramsRequestAsksBeforeChangesAreLost) {
    const std::string path = JoinPath(folder_, "Сцена для фильма");
    Run({MakeProject()}, [&](Driver& user) {
        user.key("Ctrl+A");
        user.key("Ctrl+Backspace");
        user.onMain([&] { editor_->HandOverArguments({"-create", path}); });
        user.settle();
        // Staying must neither replace the open project nor leave an empty file at the requested
        // path.
        user.key("Escape");
        EXPECT_THAT(Title(), HasSubstr("Сцена.apj"));
        EXPECT_FALSE(FileExists(path + ".apj"));

        const std::string picture = JoinPath(GetResourcesFolder(), "png/312.png");
        user.onMain([&] { editor_->HandOverArguments({"-create", path, picture}); });
        user.settle();
        user.click({.tag = 3});
        const auto isEnd = [](const platform::Caption& caption) { return caption.text == "30s"; };
        EXPECT_TRUE(std::ranges::any_of(user.read({}), isEnd)) << "the ruler shows the whole composition";
        EXPECT_THAT(Title(), HasSubstr("Сцена для фильма.apj"));
        EXPECT_TRUE(FileExists(path + ".apj"));
        EXPECT_EQ(ObjectNames(), "312") << "made from what comes with it";
    });
}

// A second start with wrong options must not close the editor that is already running.
TEST_F(ProjectTest, WrongOptionsEndOnlyWhatWasStartedWithThem) {
    // Closes the message and returns the title after it, which tells the two cases apart: the
    // running editor still shows its project, while the one started with the wrong option has
    // closed.
    const auto confirm = [this](Driver& user) {
        EXPECT_THAT(user.tree({}), HasSubstr("недопустимая команда: --version"));
        user.key("Return");
        return Title();
    };
    Run({MakeProject()}, [&](Driver& user) {
        user.onMain([&] { editor_->HandOverArguments({"--version"}); });
        user.settle();
        EXPECT_THAT(confirm(user), HasSubstr("Сцена.apj"));
    });
    Run({"--version"}, [&](Driver& user) { EXPECT_EQ(confirm(user), "closed"); });
}

// A composition handed over by another program is returned to it as a video.
TEST_F(ProjectTest, HandedOverCompositionsAreExported) {
    const std::string path = MakeProject(), video = JoinPath(folder_, "Фильм.apng");
    // The export takes its folder and extension from this path and its name from the project:
    // Фильм.apng here becomes Сцена.apng below.
    WriteSetting("ExportDialog", "Computer_FilePath", video);
    Run({"-open", path}, [&](Driver& user) {
        user.onMain([&] {
            MVSourceComposition& composition = *editor_->GetSession().GetComposition();
            // A short, square composition keeps the export small. It is changed on the main
            // thread, before the command is queued there.
            composition.duration = 100;
            composition.aspect = {1, 1};
            editor_->QueueCommand(kCmdExportToClipvane);
        });
        user.settle();
        EXPECT_THAT(user.tree({}), HasSubstr(".apng"));
        user.key("Return");
        // The export goes on after Return, so the path has to be waited for before it can be
        // compared.
        EXPECT_TRUE(user.waitFor([&] { return !ReadXmlSetting("SharedExport", "FilePath").empty(); }));
        EXPECT_EQ(ReadXmlSetting("SharedExport", "FilePath"), JoinPath(folder_, "Сцена.apng"));
        user.key("Escape");
    });
}
