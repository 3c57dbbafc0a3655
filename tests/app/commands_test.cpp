// The commands of the editor: how they change a project, and when they are enabled.
#include <thread>

#include "app/command_tables.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "tests/app/editor.h"

using platform::Driver;
using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::Not;

// Sends commands and keys to a running editor and compares what comes of them. Send acts on the
// main thread and returns once the program has settled, so a check can follow directly. Saved
// turns the whole project into bytes, and two equal results mean that the project is in the same
// state.
class CommandsTest : public EditorTest {
protected:
    void Send(Driver& user, int command) {
        user.onMain([=, this] { editor_->SendCommand(command); });
        user.settle();
    }
    std::string Saved(Driver& user) {
        std::string bytes;
        user.onMain([&] {
            const std::string path = JoinPath(folder_, "Состояние.apj");
            const int32_t last = LastObjectSerial();  // undo doesn't take serial numbers back
            // A fixed number keeps the counter from making two saves of the same state differ. The
            // real one is put back afterwards, so that new objects don't get numbers that are
            // already taken.
            SetLastObjectSerial(1000);
            EXPECT_TRUE(SaveProject(path, editor_->GetProject()));
            SetLastObjectSerial(last);
            bytes = *ReadWholeFile(path);
        });
        return bytes;
    }
};

TEST_F(CommandsTest, CanBeGivenWhenTheyMakeSense) {
    // The order matters, because the levels are compared as numbers and each includes those before
    // it. Never comes after every level that is checked, so its commands are expected to be
    // disabled throughout.
    enum Least { NoProject, Composition, Object, Effect, Never };  // what must exist before a command is enabled
    struct Row {
        int command;
        Least least;
    };
    constexpr Row rows[] = {{kCmdNewProject, NoProject},
                            {kCmdLoadMedia, NoProject},
                            {kCmdSaveProjectAs, Composition},
                            {kCmdRectangle, Composition},
                            {kCmdSelectTool, Composition},
                            {kCmdSaveVideo, Composition},
                            {kCmdSaveProject, Object},
                            {kCmdUndo, Object},
                            {kCmdCut, Object},
                            {kCmdNewMask, Object},
                            {kCmdPlay, Object},
                            {kCmdFirstVideoEffect, Object},
                            {kCmdRemoveVideoEffects, Effect},
                            {kCmdPaste, Never},
                            {kCmdRedo, Never},
                            {kCmdFirstSoundEffect, Never}};
    Run({}, [&](Driver& user) {
        const auto check = [&](Least now) {
            const std::set<int> enabled = EnabledCommands();
            // At the level Object (2), kCmdCut needs 2 and must be enabled, while
            // kCmdRemoveVideoEffects needs 3 and must not be.
            for (const Row& row : rows) EXPECT_EQ(enabled.contains(row.command), now >= row.least) << row.command;
        };
        check(NoProject);
        Send(user, kCmdNewProject);
        check(Composition);
        // The new object is also selected, which commands such as kCmdCut need, and adding it
        // gives kCmdUndo a step to take back.
        Send(user, kCmdParentObject);
        check(Object);
        Send(user, kCmdFirstVideoEffect);
        check(Effect);

        Send(user, kCmdStop);  // selects the object instead of its effect
        Send(user, kCmdCut);
        // The only object is now on the clipboard and nothing is left to cut. Undo brings the
        // object back but doesn't empty the clipboard, so afterwards both kCmdRedo and kCmdPaste
        // are possible.
        EXPECT_THAT(EnabledCommands(), AllOf(Contains(int{kCmdPaste}), Not(Contains(int{kCmdCut}))));
        Send(user, kCmdUndo);
        EXPECT_THAT(EnabledCommands(), IsSupersetOf({kCmdRedo, kCmdPaste}));
    });
}

TEST_F(CommandsTest, AllHaveSomebodyWhoRunsThem) {
    // A set, because the same command may be offered by the menu, a button and a key.
    std::set<int> offered{kCmdOpenProjectMenu};  // the arrow beside a button sends this command
    for (const MenuTableRow& row : MenuBarTable) offered.insert(row.command);
    for (const LToolBar::ToolBarItem& button : ToolBarButtons) offered.insert(button.command);
    for (const LKeyToCommandMap& key : MainWindowKeyTable) offered.insert(key.command);
    Editor editor;
    for (const int command : offered) {
        // Rows whose command is zero or negative are passed over.
        if (command > 0) EXPECT_TRUE(editor.GetSession().commands.Find(command)) << command;
    }
}

TEST_F(CommandsTest, NoneIsDisabledWhateverIsSelected) {
    std::set<int> enabled{kCmdExportToClipvane, kCmdCharacter};  // only some users see these
    Run({}, [&](Driver& user) {
        Send(user, kCmdNewProject);
        user.onMain([&] {
            MVSourceComposition& composition = *editor_->GetSession().GetComposition();
            composition.AppendChild(std::make_unique<MVObjectShape>("круг"));
            // The circle alone wouldn't do, as the sound effects need an object with sound.
            composition.AppendChild(std::make_unique<MVObjectSound>(MVAudioSource("шум.wav", 44100, 2, 44100)));
        });
        // A command passes if it is enabled after at least one of these steps. The copy near the
        // end is for kCmdPaste, and the undo after it is for kCmdRedo.
        for (const int command :
             std::initializer_list<int>{kCmdStop, kCmdSelectAll, kCmdFirstVideoEffect, kCmdFirstSoundEffect,
                                        kCmdNewMask, kCmdStop, kCmdCopy, kCmdUndo}) {
            Send(user, command);
            enabled.merge(EnabledCommands());
        }
    });
    for (const MenuTableRow& row : MenuBarTable) {
        if (row.command > 0)
            EXPECT_TRUE(enabled.contains(row.command)) << row.title << ": let the test select what it needs";
    }
}

// The pencil's panel takes the keyboard focus when it opens.
TEST_F(CommandsTest, KeysWorkBesideThePanelOfATool) {
    Run({MakeProject()}, [&](Driver& user) {
        // A shape has no named tool of its own: its MVTool has the number of the command that
        // draws it.
        for (const auto& [key, tool] :
             {std::pair{"P", MVTool::Pencil}, {"L", MVTool::Line}, {"A", MVTool{kCmdRectangle}}}) {
            user.key(key);
            user.onMain([&] { EXPECT_EQ(editor_->GetSession().GetTool(), tool) << key; });
        }
        const auto expectTool = [&](MVTool tool) {
            user.onMain([&] { EXPECT_EQ(editor_->GetSession().GetTool(), tool); });
        };
        // The same key has two effects: it ends the rectangle tool, but leaves the pencil in use
        // while going to the start.
        user.key("Home");
        expectTool(MVTool::Select);  // the rectangle is finished
        user.key("P");
        user.key("Home");
        expectTool(MVTool::Pencil);
        user.key("Escape");
        expectTool(MVTool::Select);
        const auto selectFirst = [&] {
            MVSourceComposition& composition = *editor_->GetSession().GetComposition();
            composition.SelectObject(*composition.ListObjects().front());
        };
        user.onMain(selectFirst);
        user.key("F");
        user.onMain(selectFirst);  // as by filling it
        const std::string objects = ObjectNames();
        user.key("Delete");
        EXPECT_EQ(ObjectNames(), objects) << "it is for the colours of the gradient";
        // Copying leaves the tool as it is, while adding an effect goes back to selecting.
        user.key("E");
        Send(user, kCmdCopy);
        expectTool(MVTool::Eraser);
        Send(user, kCmdFirstVideoEffect);
        expectTool(MVTool::Select);
        user.key("P");
        // While a tool is in use, this key only puts the tool away. The window must still be there
        // afterwards.
        user.key("Ctrl+W");
        expectTool(MVTool::Select);
        EXPECT_NE(Title(), "closed");
    });
}

// Each command makes one step, and undo and redo pass through the same states.
TEST_F(CommandsTest, CanAllBeUndoneAndRedone) {
    Run({MakeProject()}, [&](Driver& user) {
        // The first state is the one before any command, so the 15 commands make 16 states.
        // States[i] is what the project looks like after i commands.
        std::vector<std::string> states{Saved(user)};
        for (const int command :
             std::initializer_list<int>{kCmdSelectAll, kCmdRotateRight, kCmdFirstBlending + 4, kCmdFirstVideoEffect,
                                        kCmdNewMask, kCmdStop, kCmdCut, kCmdPaste, kCmdParentObject, kCmdRotateLeft,
                                        kCmdDelete, kCmdSelectAll, kCmdRemoveMasks, kCmdRemoveAllEffects, kCmdDelete}) {
            Send(user, command);
            states.push_back(Saved(user));
            // A command that changed nothing would make no step, and every comparison after it in
            // the undo loop would be off by one. Selecting counts as a change, too.
            EXPECT_NE(states.back(), states[states.size() - 2]) << command;
        }
        // Starts at 15 and decreases before the body runs, so the states 14 to 0 are compared. The
        // last state is what the project has already.
        for (size_t i = states.size() - 1; i-- > 0;) {
            Send(user, kCmdUndo);
            // Compared inside EXPECT_TRUE, so that a failure doesn't print two whole project
            // files.
            EXPECT_TRUE(Saved(user) == states[i]) << "after undo, state " << i;
        }
        for (size_t i = 1; i < states.size(); ++i) {
            Send(user, kCmdRedo);
            EXPECT_TRUE(Saved(user) == states[i]) << "after redo, state " << i;
        }
    });
}

// A drag that continues after undo must not change the restored project.
TEST_F(CommandsTest, UndoEndsWhatTheMouseIsDoing) {
    const auto at = [](double x, double y) { return platform::Target{.tag = 100, .at = platform::Point{x, y}}; };
    Run({MakeProject()}, [&](Driver& user) {
        Send(user, kCmdRectangle);
        // The drags below begin at (350, 150), the middle of this rectangle, so the select tool
        // has something to take hold of there.
        user.drag(at(300, 100), at(400, 200));
        const std::string before = Saved(user);
        for (const auto& [command, key] : {std::pair{kCmdSelectTool, "Ctrl+Z"},
                                           {kCmdRectangle, "Ctrl+Z"},
                                           {kCmdSelectTool, "Escape"},
                                           {kCmdRectangle, "Escape"}}) {
            Send(user, command);
            user.press(at(350, 150));
            user.moveTo(at(250, 50));
            EXPECT_NE(Saved(user), before);
            user.key(key);
            // The button is still down here. If the key had not ended the drag, this movement
            // would change the project again.
            user.moveTo(at(200, 200));
            user.releaseButton();
            EXPECT_TRUE(Saved(user) == before) << command << ", " << key;
        }
        Send(user, kCmdSelectTool);
        const std::string names = ObjectNames();
        user.onMain([&] {
            MVSourceComposition& composition = *editor_->GetSession().GetComposition();
            composition.SelectObject(*composition.ListObjects().front(), MVSelectionMode::Vertices);
        });
        // A drag from an empty place selects an area and changes no object. Escape must therefore
        // end it without undoing the rectangle, and without leaving the mode in which the vertices
        // are edited.
        user.press(at(10, 10));
        user.moveTo(at(30, 40));
        user.key("Escape");
        user.releaseButton();
        EXPECT_EQ(ObjectNames(), names) << "selecting an area is no step that Escape could undo";
        user.onMain([&] {
            EXPECT_TRUE(editor_->GetSession().GetComposition()->GetEditedShape())
                << "the path isn't left by it, either";
        });
    });
}

// A drag that continues would bring back deleted keys, and change the object at another time, too.
TEST_F(CommandsTest, DeletionAndJumpsInTimeEndADrag) {
    const std::string path = MakeProject();
    MVProject project;
    LPlainTaskContext task;
    ASSERT_EQ(LoadProject(task, path, project), LResult::Done);
    MVSourceComposition& stored = *project.compositions[0];
    // The project opens at 2000 ms and has position keys at 0 and at 2000. The drag changes the
    // later key, so damage to the earlier one shows that the drag went on after a jump to the
    // start.
    stored.currentTime = 2000;
    for (MVObject& object : stored.Objects()) {
        for (const double time : {0., 2000.}) object.GetTransform().GetPosition().AddKeyAtTime(time);
    }
    ASSERT_TRUE(SaveProject(path, project));
    const auto at = [](double x, double y) { return platform::Target{.tag = 320, .at = platform::Point{x, y}}; };
    for (const char* key : {"Delete", "Home"}) {
        Run({path}, [&](Driver& user) {
            const auto getPosition = [&]() -> MVPointParameter& {
                return editor_->GetSession().GetComposition()->ListObjects()[0]->GetTransform().GetPosition();
            };
            MVPoint before;
            user.onMain([&] { before = getPosition().GetValueAtTime(0); });
            user.click(at(13, 10));  // unfolds the first object
            user.press(at(255, 50));
            user.moveTo(at(275, 50));
            // Makes sure that the drag does something at all. Otherwise, the checks after the key
            // would pass without proving anything.
            user.onMain([&] { EXPECT_FALSE(getPosition().GetValueAtTime(2000) == before); });
            user.key(key);
            user.moveTo(at(295, 50));
            user.releaseButton();
            user.onMain([&] {
                // Delete removes the key at 2000 and leaves the one at 0, while Home keeps both.
                // In either case the movement after it must not add a key or change the value at
                // 0.
                EXPECT_EQ(getPosition().KeyList().size(), std::string(key) == "Delete" ? 1U : 2U);
                EXPECT_TRUE(getPosition().GetValueAtTime(0) == before) << key;
            });
        });
    }
}

TEST_F(CommandsTest, EscapeTakesBackOnlyTheDrag) {
    Run({MakeProject()}, [&](Driver& user) {
        MVEditorSession& session = editor_->GetSession();
        // Lives outside the lambdas, because the edit has to stay open from one call on the main
        // thread to the next.
        std::optional<MVEdit> drag;
        user.onMain([&] {
            MVSourceComposition& composition = *session.GetComposition();
            drag.emplace(session, "Переименовать").Change(*composition.ListObjects()[0]).SetName("ромб");
            drag->Step();
        });
        user.settle();
        user.onMain([&] {
            // The edit ends and the command follows in the same call, with no chance for the
            // program to handle anything in between. The command must already see that there is no
            // drag to take back.
            drag.reset();
            editor_->SendCommand(kCmdStop);
        });
        EXPECT_THAT(ObjectNames(), HasSubstr("ромб")) << "this drag had already ended";

        Send(user, kCmdText);
        const auto at = [this](double x, double y) {
            return platform::Target{.window = Title(), .tag = 100, .at = platform::Point{x, y}};
        };
        user.click(at(100, 100));
        user.type("Привет");
        // Taken after the typing, so that equality at the end means that only the movement was
        // undone and not the text.
        const std::string before = Saved(user);
        user.press(at(108, 112));
        user.moveTo(at(150, 150));
        EXPECT_TRUE(Saved(user) != before);
        user.onMain([&] { session.Notify({MVChange::View}); });  // as when the user zooms meanwhile
        user.settle();
        Send(user, kCmdStop);
        user.releaseButton();
        EXPECT_TRUE(Saved(user) == before) << "the text that was typed earlier stays";
    });
}

TEST_F(CommandsTest, WhileAPathIsDrawnItsLastVertexIsDeleted) {
    Run({MakeProject()}, [&](Driver& user) {
        user.key("K");
        // Four clicks, at (200, 100), (250, 125), (300, 150) and (350, 175), make four vertices.
        // Each of the two keys below removes one, which leaves 2, and pasting makes it 3 again.
        for (const double x : {200., 250., 300., 350.}) user.click({.tag = 100, .at = platform::Point{x, x / 2}});
        for (const char* key : {"Delete", "Ctrl+X"}) user.key(key);
        user.onMain([&] {
            MVObjectShape* const drawn = editor_->GetSession().GetComposition()->GetEditedShape();
            // Returns from the lambda only. It keeps the next line from using a null pointer, but
            // the test goes on.
            ASSERT_TRUE(drawn);
            EXPECT_EQ(drawn->GetVertexPath().GetVertexCount(), 2U);
        });
        user.key("Ctrl+V");
        user.onMain([&] {
            MVObjectShape* const drawn = editor_->GetSession().GetComposition()->GetEditedShape();
            EXPECT_TRUE(drawn && drawn->GetVertexPath().GetVertexCount() == 3) << "the drawing goes on";
        });
    });
}

TEST_F(CommandsTest, KeysMoveTheSelectedObjectsInTheStack) {
    Run({MakeProject()}, [&](Driver& user) {
        user.pick("Объект/Добавить родительский объект");
        EXPECT_EQ(ObjectNames(), "Родитель, квадрат, круг");
        // The new parent object is the selected one. The key alone moves it by one place, and with
        // Shift it goes all the way to the bottom or the top.
        user.key("PageDown");
        EXPECT_EQ(ObjectNames(), "квадрат, Родитель, круг");
        user.key("Shift+PageDown");
        EXPECT_EQ(ObjectNames(), "квадрат, круг, Родитель");
        user.key("Shift+PageUp");
        EXPECT_EQ(ObjectNames(), "Родитель, квадрат, круг");

        // Saving leaves nothing to save, so the command is disabled until the next change.
        user.key("Ctrl+S");
        EXPECT_FALSE(EnabledCommands().contains(kCmdSaveProject));
        user.key("Left");
        EXPECT_TRUE(EnabledCommands().contains(kCmdSaveProject)) << "moving them is a change like any other";
    });
}

TEST_F(CommandsTest, GoThroughTime) {
    const auto time = [this] {
        // No time in a project is negative, so a value that was never read can't be taken for a
        // right one.
        int64_t now = -1;
        platform::postWait([&] { now = editor_->GetProject().GetActiveComposition()->currentTime; });
        return now;
    };
    Run({MakeProject()}, [&](Driver& user) {  // 5 seconds at 30 frames a second
        // A frame lasts 33.3 ms and the times are cut to whole milliseconds: 33, 66, 100. Stepping
        // beyond either end stays at 5000 or 0. No object is selected here, so these keys move
        // through time and not the objects.
        for (const auto& [key, expected] : std::initializer_list<std::pair<const char*, int64_t>>{{"PageDown", 33},
                                                                                                  {"PageDown", 66},
                                                                                                  {"Right", 100},
                                                                                                  {"Left", 66},
                                                                                                  {"PageUp", 33},
                                                                                                  {"End", 5000},
                                                                                                  {"PageDown", 5000},
                                                                                                  {"Home", 0},
                                                                                                  {"PageUp", 0}}) {
            user.key(key);
            EXPECT_EQ(time(), expected) << key;
        }
        user.key("Space");
        EXPECT_TRUE(user.waitFor([&] { return editor_->GetProject().GetActiveComposition()->currentTime > 100; }));
        user.key("Escape");
        const int64_t stopped = time();
        // Long enough for about three frames, which a playback that hadn't stopped would show.
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        EXPECT_EQ(time(), stopped);
    });
}

TEST_F(CommandsTest, RenamesTheSelectedObject) {
    Run({}, [&](Driver& user) {
        user.key("Ctrl+Alt+N");
        Send(user, kCmdParentObject);
        user.key("F2");
        user.key("Ctrl+A");
        // A name of blanks counts as empty and is refused with a message. The Return after it
        // closes only that message, and the dialog still takes another name.
        user.type("   ");
        user.key("Return");
        EXPECT_THAT(user.tree({}), HasSubstr("Имя объекта не может быть пустым"));
        user.key("Return");
        user.key("Ctrl+A");
        // The blanks before the name are dropped.
        user.type("  Центр");
        user.key("Return");
        EXPECT_EQ(ObjectNames(), "Центр");

        Send(user, kCmdParentObject);
        user.onMain([&] {
            MVSourceComposition& composition = *editor_->GetProject().GetActiveComposition();
            // New objects are put on top, so the one named before is now at index 1 and becomes
            // the child of the new one.
            composition.ListObjects()[1]->GetTransform().SetParent(&composition.ListObjects()[0]->GetTransform(), 0);
        });
        user.key("Ctrl+A");  // a parent and its child
        user.key("F2");
        user.key("Ctrl+A");
        // With both selected, only the parent gets the name and the child keeps its own.
        user.type("Рама");
        user.key("Return");
        EXPECT_EQ(ObjectNames(), "Рама, Центр");
    });
}

TEST_F(CommandsTest, ATooEarlyToolOffersAProject) {
    Run({}, [&](Driver& user) {
        // Without a project, these two keys do nothing and ask nothing, unlike the tool after
        // them.
        user.key("Escape");
        user.key("Ctrl+C");
        EXPECT_EQ(ObjectNames(), "-");
        user.key("Ctrl+A");
        EXPECT_THAT(user.tree({}), HasSubstr("чтобы использовать инструмент «Выбрать все»"));
        user.key("Return");
        // Accepting the offer opens an empty project: the names are now "" and no longer "-".
        EXPECT_EQ(ObjectNames(), "");
    });
}
