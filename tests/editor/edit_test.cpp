/*
 * Drives an editor session without a window: each test changes the project through MVEdit or a
 * command, then compares names, values and the captions of the undo steps. The fixture supplies a
 * session with the circles "левый" and "правый", which Object(0) and Object(1) find by their place
 * in the list. An edit is recorded when End() is called or when the MVEdit object goes out of
 * scope, so the inner braces and the temporaries decide where a step ends. UndoAll() empties the
 * undo stack and lists the captions with the newest first. The later tests use the same pattern
 * for keys, edit modes, the clipboard, moved files and nested compositions.
 */
#include <filesystem>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/commands/selection_commands.h"
#include "editor/messages.h"
#include "editor/pane_refresh.h"
#include "editor/typed_duration.h"
#include "editor/write_value.h"
#include "effects/records/object_effects.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "project/project_items.h"
#include "tests/editor/editor_test.h"
#include "tests/support/scratch.h"
#include "tests/support/stopped_task.h"

using testing::ElementsAre;
using testing::IsEmpty;

using MVEditTest = EditorSessionTest;

// An edit that changes nothing leaves no undo step, and one that changes a name twice leaves a
// single step. Step() between the two names does not divide it: one undo goes from "два" straight
// back to "левый".
TEST_F(MVEditTest, IsAStepOnceSomethingChanges) {
    { MVEdit edit(session, "Ничего"); }
    EXPECT_FALSE(session.GetUndoSteps().CanUndo());
    {
        MVEdit edit(session, "Назвать");
        edit.Change(Object(0)).SetName("раз");
        edit.Step();
        edit.Change(Object(0)).SetName("два");
    }
    EXPECT_EQ(Names(), "два, правый");
    EXPECT_TRUE(session.IsModified());
    EXPECT_THAT(UndoAll(), ElementsAre("Назвать"));
    EXPECT_EQ(Names(), "левый, правый");
}

// Undo doesn't bring back the paths of missing files that the user has located.
TEST_F(MVEditTest, UndoKeepsWhatIsNoStep) {
    const LImageFormat format(PixelBGRA32, 4, 4);
    // Appended behind the circles, so Object(0) is still the left one.
    Composition().AppendChild(MVImageSource("/missing.png", format).CreateObject());
    { MVEdit(session, "Назвать").Change(Object(0)).SetName("раз"); }
    const auto locate = [format](MVProject& project) {
        MVImageSource found("/found.png", format);
        ReplaceMediaFile(project, "/missing.png", found);
    };
    locate(session.GetProject());
    // The new path is first written into the open project, then the same function is handed to the
    // session. Without the second part, Undo() would return to a state from before the rename in
    // which the path is still "/missing.png".
    session.KeepThroughUndo(locate);
    session.Undo();
    EXPECT_EQ(CollectMediaItems(session.GetProject()).at(0)->path, "/found.png");
    EXPECT_EQ(Object(0).GetName(), "левый");
}

// Object(0) is the front one, so moving it forward changes nothing. Such an edit must neither add
// a step nor mark the project as modified, and it must not clear a mark that an earlier edit has
// set.
TEST_F(MVEditTest, IsNoStepWhenNothingIsDifferentAfterIt) {
    session.commands.Add(ListEditCommands());
    Composition().SelectObject(Object(0));
    // True although the order stays the same, so the result does not tell whether something has
    // moved.
    EXPECT_TRUE(ChangeStackingOrder(session, LKey::PageUp, false));
    for (const bool withinSiblings : {false, true}) {
        MoveObjectInStack(session, Object(0).Serial(), true, withinSiblings);
    }
    EXPECT_FALSE(session.GetUndoSteps().CanUndo()) << "it was in front already";
    EXPECT_FALSE(session.IsModified());
    { MVEdit(session, "Назвать").Change(Object(0)).SetName("раз"); }
    // Another move without effect, this time after a real change. Only the rename and the move
    // backward show up among the undone steps below.
    ChangeStackingOrder(session, LKey::PageUp, false);
    EXPECT_TRUE(session.IsModified());
    ChangeStackingOrder(session, LKey::PageDown, false);
    EXPECT_THAT(UndoAll(), ElementsAre("Переместить назад", "Назвать"));
    EXPECT_EQ(Names(), "левый, правый");
}

// Choosing an object and switching compositions must not throw away what can be redone. The rename
// is undone, the user selects and visits another composition, and Redo() still brings back "раз".
TEST_F(MVEditTest, LeavesWhatWasUndoneWhileTheUserLooksAround) {
    const MVSerial first = Composition().Serial();
    auto& compositions = session.GetProject().compositions;
    const MVSerial other = compositions.emplace_back(std::make_unique<MVSourceComposition>("другая"))->Serial();
    MVEdit(session, "Назвать").Change(Object(0)).SetName("раз");
    session.Undo();
    MVEdit(session, "Выбрать объект").ChangeSelection().SelectObject(Object(1));
    ChangeActiveComposition(session, other);
    EXPECT_EQ(session.GetProject().activeComposition, other);
    ChangeActiveComposition(session, first);
    session.Redo();
    EXPECT_EQ(Names(), "раз, правый");
}

// Commands and undo can interrupt a drag. Later changes of the drag become a separate undo step.
TEST_F(MVEditTest, GoesOnAsAStepOfItsOwnAfterAnother) {
    // The drag stays open across the whole test. "раз" becomes its first step, the deletion lies
    // above that, and "два" opens a further step on top.
    MVEdit drag(session, "Перетащить");
    drag.Change(Object(0)).SetName("раз");
    { MVEdit(session, "Удалить").ChangeComposition().DeleteObject(Object(1)); }
    drag.Change(Object(0)).SetName("два");
    // Takes back only "два". The name returns to "раз", and the right circle stays deleted because
    // that step lies below.
    session.Undo();
    EXPECT_EQ(Names(), "раз");
    // The step with "два" has just been undone, so this change needs a new one. That leaves three
    // steps: the drag, the deletion, and the drag again.
    drag.Change(Object(0)).SetName("три");
    drag.End();
    EXPECT_THAT(UndoAll(), ElementsAre("Перетащить", "Удалить", "Перетащить"));
    EXPECT_EQ(Names(), "левый, правый");
}

// Edits in a row with the same key become one step, which keeps the caption of the first: "аб"
// joins "а". An empty key joins nothing, "г" cannot reach past "в" to the earlier typing, and
// EndMerging() keeps "д" apart from "г" though their keys are equal.
TEST_F(MVEditTest, JoinsTheOneBeforeByItsKey) {
    const auto rename = [&](const char* name, const char* key) {
        MVEdit edit(session, name, key);
        edit.Change(Object(0)).SetName(name);
    };
    rename("а", "typing");
    rename("аб", "typing");
    rename("в", "");
    rename("г", "typing");
    session.EndMerging();
    rename("д", "typing");
    EXPECT_THAT(UndoAll(), ElementsAre("д", "г", "в", "а"));
}

// Saving in the middle of an edit must not hide what the edit changes afterwards. The drag saves
// "a" and then sets "b", so the project differs from the file again.
TEST_F(MVEditTest, ModifiesAgainWhatWasSavedMeanwhile) {
    const std::string path = testing::TempDir() + "saved_meanwhile.apj";
    MVEdit drag(session, "Переместить объект");
    drag.Change(Object(0)).SetName("a");
    drag.Step();
    ASSERT_TRUE(session.SaveProject(path));
    drag.Change(Object(0)).SetName("b");
    drag.End();
    EXPECT_TRUE(session.IsModified());
    // Both edits have the key "typing" and a save lies between them. Even if the second joins the
    // step of the first, it has to count as a change since that save.
    for (const char* const name : {"ab", "abc"}) {
        MVEdit typing(session, "Ввод текста", "typing");
        typing.Change(Object(0)).SetName(name);
        typing.End();
        EXPECT_TRUE(session.IsModified()) << name;
        ASSERT_TRUE(session.SaveProject(path));
    }
    // The folder for temporary files is shared and outlives the run, so the file is deleted here.
    std::remove(path.c_str());
}

// The text editor would open together with the project.
TEST_F(MVEditTest, TextIsNoLongerEditedInAnOpenedProject) {
    const std::string path = ScratchFolder() + "/Проект.apj";
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>("Текст"));
    // A text with content survives reopening, unlike the empty one further down.
    text.GetText().constant.SetText("Море");
    Composition().SelectObject(text, MVSelectionMode::Text);
    ASSERT_TRUE(session.SaveProject(path));
    LPlainTaskContext task;
    // Opening and recovering read the same file, and both have to leave the text mode. The text
    // itself remains selected, now as an object.
    for (const bool isRecovered : {false, true}) {
        ASSERT_EQ(isRecovered ? session.RecoverProject(task, path) : session.OpenProject(task, path), LResult::Done);
        EXPECT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Object);
        EXPECT_EQ(session.GetSelectedObjects().size(), 1u);
    }
    // An empty text that was saved while being edited is gone after opening, so the names end with
    // "Текст" and lack "Пустой".
    auto& begun = Composition().AppendChild(std::make_unique<MVObjectText>("Пустой"));
    Composition().SelectObject(begun, MVSelectionMode::Text);
    ASSERT_TRUE(session.SaveProject(path));
    ASSERT_EQ(session.OpenProject(task, path), LResult::Done);
    EXPECT_EQ(Names(), "левый, правый, Текст");
}

// Loading its media may take long, and the user may give up.
TEST_F(MVEditTest, ProjectStaysOpenUntilACopyIsLoaded) {
    const std::string path = ScratchFolder() + "/Проект.apj";
    ASSERT_TRUE(session.SaveProject(path));
    // Makes the open project differ from the file, so that the name of the first object tells
    // which of the two is open.
    MVEdit(session, "Переименовать").Change(Object(0)).SetName("новый");
    StoppedTask stopped;
    // A cancelled load must leave the open project as it was, with its unsaved rename and its
    // modified mark.
    EXPECT_EQ(session.OpenCopy(stopped, path), LResult::Cancelled);
    EXPECT_EQ(Names(), "новый, правый");
    EXPECT_TRUE(session.IsModified());
    LPlainTaskContext task;
    EXPECT_EQ(session.OpenCopy(task, path), LResult::Done);
    EXPECT_EQ(Names(), "левый, правый");
    // A copy has no path of its own, so it is not tied to the file it came from, and it starts out
    // unmodified.
    EXPECT_EQ(session.GetPath(), "");
    EXPECT_FALSE(session.IsModified());
}

// Follows one edit through both ways of listening. The signal reports each step at once, while
// MVPaneRefresh waits for the event loop and then reports a single time.
TEST_F(MVEditTest, TellsThePanes) {
    std::vector<std::tuple<int, MVSerial, bool>> heard;
    const LConnection listening = session.changed.Connect(
        [&](const MVChange& change) { heard.emplace_back(change.kind, change.object, change.isStep); });
    std::vector<std::pair<int, MVSerial>> refreshed;
    const MVPaneRefresh refresh(session,
                                [&](const MVChange& change) { refreshed.emplace_back(change.kind, change.object); });
    const MVSerial first = Object(0).Serial();
    {
        MVEdit edit(session, "Двигать");
        edit.Change(Object(0));
        edit.Step();
        // From here two objects have changed since the last step, so the next report carries 0
        // instead of a serial.
        edit.Change(Object(0));
        edit.Change(Object(1));
        edit.Step();
        // Nothing has changed since the step before, so this one is not reported. The third report
        // comes from the end of the edit, with isStep false.
        edit.Step();
    }
    EXPECT_THAT(heard, ElementsAre(std::tuple(MVChange::Object, first, true), std::tuple(MVChange::Object, 0, true),
                                   std::tuple(MVChange::Object, 0, false)));
    EXPECT_THAT(refreshed, IsEmpty());
    // The collected refresh arrives only when the loop runs. The reports named the first object
    // and then 0, so the one for them all has 0.
    platform::runOnce(1);
    EXPECT_THAT(refreshed, ElementsAre(std::pair(MVChange::Object, 0))) << "once for them all";
}

TEST_F(MVEditTest, DropsFramesThatShowTheOldState) {
    MVFrameCache& frames = session.GetRender().Frames();
    const MVSerial composition = Composition().Serial();
    // Stores a frame at time 0, makes one edit, and returns the times still in the cache. The edit
    // is passed as a temporary, so it has ended before GetTimes() is called.
    const auto change = [&](auto edited) {
        frames.Store(composition, 0, nullptr);
        edited(MVEdit(session, "Изменить"));
        return frames.GetTimes(composition);
    };
    EXPECT_THAT(change([&](MVEdit edit) { edit.Change(Object(0)); }), IsEmpty());
    EXPECT_THAT(change([](MVEdit edit) { edit.ChangeComposition(MVChange::Object); }), IsEmpty()) << "any objects";
    // A change of the view alone leaves the picture as it is, so the frame at time 0 stays.
    EXPECT_THAT(change([](MVEdit edit) { edit.ChangeComposition(MVChange::View); }), ElementsAre(0));
}

// Commands

TEST_F(MVEditTest, CommandsRunOnABareSession) {
    session.commands.Add(ListEditCommands());
    session.commands.Add(ListObjectCommands());
    std::string said;
    // Takes the hint that would otherwise be shown to the user, so the test can read its text.
    const LConnection taken =
        session.requests.Take<editor::ShowCommandHint>([&](const auto& hint) { said = hint.text; });

    // With nothing selected, the command still counts as run and says why it did nothing. It
    // leaves no undo step, so the list at the end has four captions, not five.
    EXPECT_TRUE(session.commands.Run(session, kCmdCut));
    EXPECT_EQ(said, "Вырезать нечего");
    session.commands.Run(session, kCmdSelectAll);
    // The blend modes have consecutive command IDs, so the distance from the first one is the mode
    // that is set.
    session.commands.Run(session, kCmdFirstBlending + 4);
    EXPECT_EQ(Object(0).blendMode, 4);
    session.commands.Run(session, kCmdCut);
    EXPECT_EQ(Names(), "");
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Names(), "левый, правый");
    // No command has this ID, and that is what a false result means.
    EXPECT_FALSE(session.commands.Run(session, 1));
    EXPECT_THAT(UndoAll(),
                ElementsAre("Вставить объекты", "Удалить объекты", "Изменить режим смешивания", "Выбрать все объекты"));
}

// HasNewSelection() compares the selection with the map and brings the map up to date, so a second
// call right after the first returns false. Moving the selected object from second to first place
// selects nothing else, yet it must count as new.
TEST_F(MVEditTest, PanesFollowObjectsThatMoveInTheStack) {
    std::map<MVSerial, int> known;
    Composition().SelectObject(Object(1));
    EXPECT_TRUE(HasNewSelection(session, known));
    EXPECT_FALSE(HasNewSelection(session, known));
    Composition().MoveSelectedForward();
    EXPECT_TRUE(HasNewSelection(session, known));
}

// A change of speed leaves keys between two frames.
TEST_F(MVEditTest, ANewValueReplacesTheKeyOfItsFrame) {
    MVNumberParameter& rotation = Object(0).GetTransform().GetRotation();
    // The middle key lies at 1000.4, between two whole milliseconds, while the new value is
    // written at 1000. It has to take the place of that key: a fourth key would leave the old
    // value 0.4 ms behind the new one.
    for (const double time : {0.0, 1000.4, 2000.0}) rotation.SetKeyAtTime(10, time);
    Composition().currentTime = 1000;
    {
        MVEdit edit(session, "Повернуть");
        WriteValue(edit, Composition(), Object(0), rotation, 50.0);
    }
    EXPECT_THAT(rotation.CopyKeyTimes(), ElementsAre(0, 1000, 2000));
    EXPECT_EQ(rotation.GetValueAtTime(1000), 50);
}

// A title that was added in the timeline begins a moment later than its slide, which is shown from then on.
TEST_F(MVEditTest, ANewValueDividesNoSlideThatBeginsAMomentBefore) {
    for (const size_t object : {0, 1}) {
        // Both objects have a key at 999, so a slide begins there. A key at 1000 for the first
        // object alone would cut off a slide of one millisecond.
        for (const double time : {0, 999}) Object(object).GetTransform().GetRotation().AddKeyAtTime(time);
    }
    const size_t slides = ListSlides(Composition()).size();
    Composition().currentTime = 1000;
    {
        MVEdit edit(session, "Повернуть");
        WriteValue(edit, Composition(), Object(0), Object(0).GetTransform().GetRotation(), 50.0);
    }
    EXPECT_EQ(ListSlides(Composition()).size(), slides);
    // The number of slides is unchanged, yet the value must be seen at the current time and not
    // only later.
    EXPECT_NEAR(Object(0).GetTransform().GetRotation().GetValueAtTime(1000), 50, 1e-9);
}

// The current time lies between a key that hides the object at 994 and one that shows it at 1008.
// The later key gives way to the one at 1000 although the earlier is nearer, 6 ms against 8.
// Replacing the earlier one would leave no key with 0, and the object would be visible from the
// start.
TEST_F(MVEditTest, WhatWasHiddenBeforeABeatStaysHidden) {
    MVNumberParameter& opacity = Object(0).GetTransform().GetOpacity();
    for (const auto& [time, value] : {std::pair{994.0, 0.0}, {1008.0, 1.0}}) opacity.SetKeyAtTime(value, time);
    Composition().currentTime = 1000;
    {
        MVEdit edit(session, "Показать");
        WriteValue(edit, Composition(), Object(0), opacity, 1.0);
    }
    EXPECT_THAT(opacity.CopyKeyTimes(), ElementsAre(994, 1000));
    EXPECT_EQ(opacity.GetValueAtTime(0), 0);
}

// Keys elsewhere would leave the object on the way to its new value.
TEST_F(MVEditTest, ChangesAreAnimatedOnlyWhileTheObjectIsThere) {
    MVObject& title = Object(0);
    title.inPoint = 1000;
    title.duration = 2000;
    // The object is there from 1000 to 1000 + 2000 = 3000. Its first moment does not count and its
    // last one does: 1000 gives false, 3000 true and 3001 false.
    for (const auto& [time, canAnimate] : {std::pair{500.0, false}, {1000.0, false}, {3000.0, true}, {3001.0, false}}) {
        EXPECT_EQ(CanAnimateChange(title, time), canAnimate) << time;
    }
}

// Ending the edit of a shape can centre its anchor, as the next test shows. Here the anchor lies
// 0.1 off the middle and the rotation has keys, so moving the anchor could shift the corner at
// 1000, where the shape is turned by 90 degrees.
TEST_F(MVEditTest, AnimationsStayWhenTheEditOfAShapeEnds) {
    MVObject& limb = Object(0);
    MVTransform& transform = limb.GetTransform();
    transform.GetAnchor().constant = {0.1, 0};
    transform.GetRotation().SetKeyAtTime(0, 0);
    transform.GetRotation().SetKeyAtTime(90, 1000);
    const MVPoint before = limb.GetQuadAtTime(1000).corners[0];
    Composition().SelectObject(limb, MVSelectionMode::Vertices);
    EndEditMode(session);
    EXPECT_EQ(limb.GetQuadAtTime(1000).corners[0], before);
}

TEST_F(MVEditTest, AnEditedShapeTurnsAroundItsMiddleAfterUndo) {
    const auto moveCorner = [&](const char* name) {
        MVEdit edit(session, name);
        MVPathVertex& corner = As<MVObjectShape>(&edit.Change(Object(0)))->GetVertexPath().constant[0];
        // Neither 1/3 nor 1/7 has a finite decimal or binary form, so coordinates that are rounded
        // on the way through undo differ a little from these.
        corner.point = corner.point + MVPoint{1.0 / 3, 1.0 / 7};
    };
    moveCorner("Рисование");
    Object(0).CentreAnchor(0);
    // The anchor is centred before the vertices are edited, which is the state that EndEditMode()
    // has to bring back for the changed shape.
    MVEdit(session, "Выбрать").ChangeComposition().SelectObject(Object(0), MVSelectionMode::Vertices);
    moveCorner("Сдвиг");
    moveCorner("Второй сдвиг");
    session.Undo();
    EndEditMode(session);
    EXPECT_TRUE(Object(0).IsAnchorCentred(0));

    session.Undo();
    session.Undo();
    ASSERT_FALSE(Composition().GetEditedShape());
    // The same edit again, on a shape that has come back through undo. Its anchor and corners may
    // no longer match to the last digit, and it must still pass as centred.
    MVEdit(session, "Выбрать").ChangeComposition().SelectObject(Object(0), MVSelectionMode::Vertices);
    moveCorner("Сдвиг");
    EndEditMode(session);
    EXPECT_TRUE(Object(0).IsAnchorCentred(0)) << "undo has rounded its places";
    // Goes back once more and ends the edit a second time, which must centre the anchor just the
    // same.
    session.Undo();
    EndEditMode(session);
    EXPECT_TRUE(Object(0).IsAnchorCentred(0)) << "after the end of the edit was undone";
}

TEST_F(MVEditTest, NoEmptyTextStaysWhenTypingWasUndone) {
    // Counted before the text is added, because the test expects to return to exactly this number.
    const size_t before = Composition().ListObjects().size();
    {
        MVEdit edit(session, "Добавить текст");
        MVObject& text = edit.ChangeComposition().AppendChild(std::make_unique<MVObjectText>());
        Composition().SelectObject(text, MVSelectionMode::Text);
    }
    // Looks up the edited object at each call, so no reference is held across Undo() and Redo().
    const auto getTyped = [&]() -> auto& {
        return As<MVObjectText>(Composition().GetEditedObject())->GetText().constant;
    };
    {
        MVEdit edit(session, "Ввод текста");
        edit.Change(*Composition().GetEditedObject());
        getTyped().SetText("Привет");
    }
    // Takes back only the typing. The text is empty but still there and being edited, so
    // EndEditMode() has to remove it.
    session.Undo();
    EndEditMode(session);
    EXPECT_EQ(Composition().ListObjects().size(), before);
    // Removing the empty text must not cost the typed word: redo brings back the object, its edit
    // mode and "Привет".
    session.Redo();
    ASSERT_TRUE(Composition().GetEditedObject());
    EXPECT_EQ(getTyped().GetText(), "Привет");
}

TEST_F(MVEditTest, ARowIsStillCopiedAloneAfterUndo) {
    session.commands.Add(ListEditCommands());
    MVNumberParameter& opacity = Object(0).GetTransform().GetOpacity();
    // Set without an edit, so there is no step for it and 0.4 is the value that undo returns to.
    opacity.constant = 0.4;
    // Selects just the opacity of the left circle, by the address of the parameter. After undo,
    // the selection must still mean this row and not the whole object.
    Composition().SelectPart(Object(0), MVSelectionMode::Object, &opacity);
    MVEdit(session, "Прозрачность").Change(Object(0)).GetTransform().GetOpacity().constant = 0.7;
    session.Undo();
    session.commands.Run(session, kCmdCopy);
    Composition().SelectObject(Object(1));
    // Had the whole circle been copied, a third name would appear. Instead the right circle takes
    // over the opacity, 0.4 and not the undone 0.7.
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Names(), "левый, правый");
    EXPECT_EQ(Object(1).GetTransform().GetOpacity().constant, 0.4);
}

// The folder with the project and its photo is renamed several times. Undo, redo and the clipboard
// hold states with the old paths, and each of them has to find the photo again.
TEST_F(MVEditTest, MediaInARenamedFolderAreFoundAfterUndo) {
    const std::string place = ScratchFolder();
    std::string folder = place + "/фильм";
    EXPECT_TRUE(CreateFolderTree(folder, 0700) && WriteWholeFile(folder + "/a.png", "фото"));
    EXPECT_TRUE(session.SaveProject(folder + "/a.apj"));
    MVEdit(session, "Фото").ChangeComposition().AppendChild(MVImageSource(folder + "/a.png").CreateObject());
    MVEdit(session, "Смешивание").Change(Object(0)).blendMode = 1;
    for (MVObject& object : Composition().Objects()) object.selected = true;
    // Copied while the folder is still called "фильм", and pasted only after all the renaming.
    session.GetClipboard().Copy(&Composition());
    const auto undoOrRedo = [&](auto step) {
        (session.*step)();
        EXPECT_THAT(ListMissingMedia(session.GetProject()), IsEmpty());
    };
    for (const char* const name : {"/кино", "/старое кино"}) {
        // Stores the new name in folder and returns the old one, since the next line needs both.
        const std::string before = std::exchange(folder, place + name);
        std::filesystem::rename(before, folder);
        EXPECT_TRUE(session.SaveProject(folder + "/a.apj"));
        // The first round takes back the blend mode and the second the photo. After the loop, only
        // the redo steps and the clipboard still refer to the file.
        undoOrRedo(&MVEditorSession::Undo);
    }
    std::filesystem::rename(folder, place + "/фото");  // while the project doesn't show it
    EXPECT_TRUE(session.SaveProject(place + "/фото/a.apj"));
    EXPECT_TRUE(session.SaveProject(place + "/a.apj"));  // without the media
    while (session.GetUndoSteps().CanRedo()) undoOrRedo(&MVEditorSession::Redo);
    session.GetClipboard().Paste(&Composition());
    // Two circles and the photo from redo, and the same three from the clipboard.
    EXPECT_EQ(Composition().GetChildren().size(), 6u);
    EXPECT_THAT(ListMissingMedia(session.GetProject()), IsEmpty());
}

TEST_F(MVEditTest, ANestedCompositionLastsAsLongAsItsContent) {
    session.commands.Add(ListObjectCommands());
    auto& compositions = session.GetProject().compositions;
    compositions.push_back(std::make_unique<MVSourceComposition>("прыжок", LAspectRatio{16, 9}, 2000));
    // Compositions have consecutive command IDs. Number 0 is the one that is open, so 1 is
    // "прыжок", and the new object gets its 2000 ms and the front place.
    session.commands.Run(session, kCmdFirstComposition + 1);
    EXPECT_EQ(Names(), "прыжок, левый, правый");
    EXPECT_EQ(Object(0).duration, 2000);
}

TEST_F(MVEditTest, AllThatIsPastedFromALongerCompositionIsSeen) {
    session.commands.Add(ListEditCommands());
    Object(0).duration = Object(1).duration = 5000;
    // The right circle now ends at 20,000 + 5,000 = 25,000, far behind the end of the short
    // composition of 10,000.
    Object(1).origin = 20'000;
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdCopy);
    const MVSerial longer = Composition().Serial();
    AddComposition(session, std::make_unique<MVSourceComposition>("короткая", LAspectRatio{16, 9}, 10'000));
    session.commands.Run(session, kCmdPaste);
    // Pasting has lengthened the short composition to the end of the last object.
    EXPECT_EQ(Composition().duration, 25'000);

    ChangeActiveComposition(session, longer);
    // Now the right circle begins after the end of its own composition, where it could not be seen
    // when it was copied. Pasting here must not lengthen the composition.
    Composition().duration = 10'000;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().duration, 10'000) << "nobody saw the second one here";
    // Cutting and pasting in the same composition must not lengthen it either.
    for (const unsigned command : {kCmdSelectAll, kCmdCut, kCmdPaste}) session.commands.Run(session, command);
    EXPECT_EQ(Composition().duration, 10'000);
}

TEST_F(MVEditTest, AnotherCompositionIsShownWhenADrawingHasJustBegun) {
    auto& compositions = session.GetProject().compositions;
    const MVSerial other = compositions.emplace_back(std::make_unique<MVSourceComposition>("другая"))->Serial();
    {
        MVEdit edit(session, "Первая вершина");
        edit.ChangeComposition().SelectObject(Object(0), MVSelectionMode::Vertices);
        // A path with a single vertex, as after the first click of a drawing.
        As<MVObjectShape>(&Object(0))->GetVertexPath().constant.resize(1);
    }
    MVEdit(session, "Вторая вершина").Change(Object(1)).SetName("фон");
    // Takes back the rename, which returns the session to a drawing with one vertex. Ending that
    // drawing must not prevent the switch to the other composition.
    session.Undo();
    ChangeActiveComposition(session, other);  // this takes the drawing back, too
    EXPECT_EQ(session.GetProject().activeComposition, other);
}

TEST_F(MVEditTest, ACompositionWithAnotherShapeLooksTheSameInOthers) {
    auto& film = *session.GetProject().compositions.emplace_back(std::make_unique<MVSourceComposition>("фильм"));
    MVObject& scene = film.AppendChild(std::make_unique<MVObjectComposition>(&Composition()));
    // Rotation and an anchor off the middle make a shift along either axis visible in the compared
    // points.
    scene.GetTransform().GetRotation().constant = 30;
    scene.GetTransform().GetAnchor().constant = {0.1, 0.2};
    MVObject& hat = film.AppendChild(std::make_unique<MVObjectNull>("шляпа"));
    // The hat hangs on the transform of the scene, so it would move along if the scene were
    // adjusted and the hat were not.
    hat.GetTransform().SetParent(&scene.GetTransform(), 0);
    const auto listPlaces = [&] {
        const double height = scene.GetBoundsAtTime(0).height();
        std::vector<double> places;
        // The corners of the circles are scaled by the height of the scene and taken through it
        // into the film, because the new shape may change the numbers inside while the place in
        // the film has to stay. With the two corners of the hat, that makes eight numbers.
        for (const MVPoint point : {scene.LocalToWorld(Object(0).GetQuadAtTime(0).corners[0] * height, 0),
                                    scene.LocalToWorld(Object(1).GetQuadAtTime(0).corners[2] * height, 0),
                                    hat.GetQuadAtTime(0).corners[0], hat.GetQuadAtTime(0).corners[2]}) {
            places.insert(places.end(), {point.x, point.y});
        }
        return places;
    };
    const auto before = listPlaces();
    SetCompositionAspect(session.GetProject(), Composition(), {1, 1});
    EXPECT_THAT(listPlaces(), testing::Pointwise(testing::DoubleNear(1e-9), before));
    // Puts one circle at 0.3 while the other stays at 0, so the middle of the content leaves the
    // middle of the composition. Fitting then has to shift the content as well as resize the
    // frame.
    Object(0).GetTransform().GetPosition().constant.y = 0.3;
    const auto lower = listPlaces();
    FitCompositionToObjects(session);
    EXPECT_NE(Composition().GetAspect(), 1);
    EXPECT_THAT(listPlaces(), testing::Pointwise(testing::DoubleNear(1e-9), lower));
}

TEST_F(MVEditTest, AShortDurationOnTheWayToALongOneChangesNoPartsInOtherCompositions) {
    auto& film = *session.GetProject().compositions.emplace_back(std::make_unique<MVSourceComposition>("фильм"));
    MVObject& scene = film.AppendChild(std::make_unique<MVObjectComposition>(&Composition()));
    // Played backwards, the scene shows the end of its content first. A shorter composition
    // therefore takes time from the beginning of the bar and not from its end.
    scene.speed = -1;
    scene.GetTransform().GetPosition().SetKeyAtTime({}, 500);
    const int64_t before = scene.duration;
    // Both values go through the same object, so the second has to give the result it would give
    // if 4000 had never been entered.
    MVTypedDuration typed(session);
    typed.Set(4000);
    // If the scene lasted 10,000, for example, it would now start at 6,000.
    EXPECT_EQ(scene.GetStart(), before - 4000);
    typed.Set(40'000);
    EXPECT_EQ(scene.GetStart(), 0);
    EXPECT_EQ(scene.duration, before);
    // The key has kept its time, although the bar started later than the key for a while.
    EXPECT_THAT(scene.GetTransform().GetPosition().CollectKeyMilliseconds(scene.origin), ElementsAre(500));
}

TEST_F(MVEditTest, ANestedCompositionThatWasTooShortForItsBarGetsItsEndBack) {
    const MVSerial inner = Composition().Serial();
    ChangeCompositionDuration(session, inner, 30'000);
    auto& outer = *session.GetProject().compositions.emplace_back(std::make_unique<MVSourceComposition>("фильм"));
    outer.duration = 60'000;
    MVObject& object = outer.AppendChild(Composition().CreateObject());
    // The bar shows the inner composition from 10,000 to 30,000, which is exactly its end.
    object.inPoint = 10'000;
    object.duration = 20'000;
    // Behind the point at which the bar begins, these durations leave content for 10 s, none, 5 s
    // and again 20 s. The bar must regain its full length even though it had nothing to show in
    // between.
    for (const int64_t duration : {20'000, 5000, 15'000, 30'000}) ChangeCompositionDuration(session, inner, duration);
    EXPECT_EQ(object.duration, 20'000);
}

// A scene of 3 s stands still until its words end after 6 s.
TEST_F(MVEditTest, APausedCompositionWithAnotherDurationStaysUntilItsWordsEnd) {
    // Adds a new film for each call and returns the time from which its scene stands still. The
    // duration is set back to 3000 first, because the call before has changed it.
    const auto change = [&](int64_t stillFrom, int64_t duration) {
        Composition().duration = 3000;
        auto& film = *session.GetProject().compositions.emplace_back(std::make_unique<MVSourceComposition>("фильм"));
        MVObject& scene = film.AppendChild(Composition().CreateObject());
        scene.duration = 6000;
        scene.stillFrom = stillFrom;
        SetCompositionDuration(session.GetProject(), Composition(), duration);
        EXPECT_EQ(scene.duration, 6000);
        return scene.stillFrom;
    };
    // A pause that begins at the old end, 3000, moves with the end to 2000 or 5000. At 9000 the
    // content outlasts the 6000 of the scene, so the pause is gone, which 0 stands for. A pause at
    // 1500 came before the end and stays.
    EXPECT_EQ(change(3000, 2000), 2000);
    EXPECT_EQ(change(3000, 5000), 5000);
    EXPECT_EQ(change(3000, 9000), 0) << "all of it can be seen";
    EXPECT_EQ(change(1500, 5000), 1500) << "the user has cut off the rest";
}

// Such as water in a glass. Keys of its place have automatic handles, and those of its size have none.
TEST_F(MVEditTest, WhatGrowsFromAnEdgeStaysThereThoughItRestsLater) {
    MVObject& water = Object(0);
    MVPointParameter& place = water.GetTransform().GetPosition();
    for (const double way : {0.0, 0.2}) {  // the second time, it also flies to the right, in a curve
        // The scaled radius is 0.1, 0.4 and 0.4, so the centre lies at 0.3, 0 and 0, and the lower
        // edge stays at 0.4 in each key.
        for (const auto& [time, height] : {std::pair{0, 1}, {1000, 4}, {2000, 4}}) {
            MVEdit edit(session, "");
            edit.Change(water);
            water.GetTransform().GetScale().SetKeyAtTime({1, 1.0 * height}, time);
            const double x = time > 0 ? way : 0, radius = 0.1 * height;
            // Between the keys, the edge stays only if the place moves as evenly as the size
            // grows. At 250 the size is 1.75, so the centre has to be at 0.225. A handle smoothed
            // for the rest after 1000 would break this.
            place.UpdateKeyHandles(place.SetKeyAtTime({x, 0.4 - radius}, time));
        }
        const bool isOnEdge = std::abs(water.GetQuadAtTime(250).corners[1].y - 0.4) < 0.001;
        // With a movement to the right, the smooth curve takes precedence, and the edge is
        // expected to leave its place between the keys.
        EXPECT_EQ(isOnEdge, way == 0);
    }
}

TEST_F(MVEditTest, WhatGrowsFromAnEdgeWithEasedKeysStaysThere) {
    MVObject& water = Object(0);
    MVPointParameter &place = water.GetTransform().GetPosition(), &scale = water.GetTransform().GetScale();
    MVEdit edit(session, "");
    edit.Change(water);
    for (const auto& [time, height] : {std::pair{0, 1}, {1000, 1}, {2000, 4}, {3000, 4}}) {
        // Here the size has automatic handles too, so both parameters ease in and out, and have to
        // do so alike.
        scale.SetKeyAtTime({1, 1.0 * height}, time).Set(MVKey::Automatic);
        place.SetKeyAtTime({0, 0.4 - 0.1 * height}, time);
    }
    // Automatic handles depend on the neighbouring keys, so they are updated after all the keys
    // have been set.
    for (MVPointParameter* const each : {&place, &scale}) {
        for (const MVKey& key : each->Keys()) each->UpdateKeyHandles(key);
    }
    edit.End();
    EXPECT_NEAR(water.GetQuadAtTime(1250).corners[1].y, 0.4, 0.001);
}

// Its colour has keys at 10 and 12 s, and another one at 14 s.
TEST_F(MVEditTest, AColorThatIsChosenInTheListBeforeAShapeBeginsIsSeen) {
    auto& shape = static_cast<MVObjectShape&>(Composition().AppendChild(std::make_unique<MVObjectShape>("балка")));
    // The times of keys count from the origin, so 0, 2000 and 4000 are 10, 12 and 14 s in the
    // composition. The current time of 3 s lies before the shape, where a key of its own would not
    // be seen.
    shape.origin = 10'000;
    shape.duration = 5000;
    Composition().currentTime = 3000;
    MVColorParameter& color = shape.GetFillColor();
    const MVColor blue{0, 0, 1}, red{1, 0, 0}, violet{0.5, 0, 1};
    for (const double time : {0, 2000, 4000}) color.SetKeyAtTime(time < 4000 ? blue : red, time);
    MVEdit edit(session, "");
    WriteValueOfListed(edit, Composition(), shape, color, violet);
    EXPECT_THAT(color.CopyKeyTimes(), testing::ElementsAre(0, 2000, 4000));
    // Violet replaces blue in both keys up to the first change of colour. The red key stays, and
    // no key is added for the current time.
    for (const double time : {0, 2000, 4000}) EXPECT_EQ(color.GetValueAtTime(time), time < 4000 ? violet : red);
}

TEST_F(MVEditTest, EffectsAreForThoseWhoCanHaveThem) {
    RegisterEffects();
    session.commands.Add(ListObjectCommands());
    // In front of the circles, so the sound is object 0, the left circle 1 and the right circle 2,
    // which is locked below.
    Composition().InsertChild(0, std::make_unique<MVObjectSound>(MVAudioSource("a.wav", 44100, 2, 44100)));
    for (MVObject& each : Composition().Objects()) each.selected = true;
    Object(2).flags = MVObject::Locked;
    const auto effects = [&] {
        std::vector<std::vector<int>> effects;
        for (const MVObject& each : Composition().Objects()) {
            auto& own = effects.emplace_back();
            for (const MVEffect& effect : each.GetEffects().Effects()) own.push_back(effect.effectId);
        }
        return effects;
    };
    // The ID of the effect is added to the first command of its kind. Video effects reach only the
    // left circle, because the sound has no picture and the right circle is locked. The second
    // effect joins the first.
    for (const int effect : {EffectSepia, EffectPixelate}) session.commands.Run(session, kCmdVideoEffectBase + effect);
    session.commands.Run(session, kCmdSoundEffectBase + int{EffectEcho});
    EXPECT_THAT(effects(), ElementsAre(ElementsAre(EffectEcho), ElementsAre(EffectSepia, EffectPixelate), IsEmpty()));
    // The objects that could not take an effect remain selected.
    EXPECT_EQ(session.GetSelectedObjects().size(), 3U);

    // Removes the effects of the picture and leaves the echo of the sound. Each of the four
    // commands is a step of its own.
    session.commands.Run(session, kCmdRemoveVideoEffects);
    EXPECT_THAT(effects(), ElementsAre(ElementsAre(EffectEcho), IsEmpty(), IsEmpty()));
    EXPECT_THAT(UndoAll(),
                ElementsAre("Удалить видеоэффекты", "Добавить звуковой эффект", "Добавить эффект", "Добавить эффект"));
    EXPECT_THAT(effects(), ElementsAre(IsEmpty(), IsEmpty(), IsEmpty()));
}
