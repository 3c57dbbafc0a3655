// Delete, Cut, Copy and Paste act on what was selected last.
#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/commands/selection_commands.h"
#include "editor/commands/time_commands.h"
#include "editor/messages.h"
#include "editor/write_value.h"
#include "effects/records/object_effects.h"
#include "model/shape_object.h"
#include "model/text_object.h"
#include "tests/editor/editor_test.h"

// These tests check which thing Delete, Cut, Copy and Paste act on when objects, keys, effects,
// masks or vertices were selected one after the other. The fixture registers the effects and two
// lists of commands, so that a test can go through the session's commands or call functions like
// RemoveSelected directly. A test typically selects something, runs a command and compares the
// names of the objects or the times of the keys. Objects are addressed by their index in the
// current composition, and the tests share the session's selection, its clipboard and its undo
// steps between their own commands, so the order of the calls matters.
class SelectionTest : public EditorSessionTest {
protected:
    SelectionTest() {
        RegisterEffects();
        session.commands.Add(ListEditCommands());
        session.commands.Add(ListObjectCommands());
    }

    // The index is looked up at each call, so 0 means another object as soon as something is put
    // in front or removed.
    MVPointParameter& Position(int object) { return Object(object).GetTransform().GetPosition(); }

    // Moves the object, whose position has keys. The new key is selected then.
    void Move(int object, MVPoint place) {
        // The edit is local, so it has ended before the test selects something else.
        MVEdit edit(session, "Переместить");
        WriteValue(edit, Composition(), Object(object), Position(object), place);
    }
};

TEST_F(SelectionTest, KeysThatWereChangedBeforeAreSafe) {
    // The serial finds the object again after a new parent has shifted the indices, or after the
    // object was deleted.
    const MVSerial moved = Object(0).Serial();
    const auto runOnSecond = [&](int command) {
        Composition().SelectObject(Object(1));
        session.commands.Run(session, command);
    };
    const LConnection taken = session.requests.Take<editor::ShowPartValues>([](const auto&) {});
    // Each way selects something else after the key was changed. The key must lose its selection
    // by that alone, without a call that deselects keys.
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"a new object", [&] { session.commands.Run(session, kCmdParentObject); }},
        {"an effect", [&] { runOnSecond(kCmdFirstVideoEffect); }},
        {"a mask", [&] { runOnSecond(kCmdNewMask); }},
        {"one of several objects", [&] { Composition().SelectObjects([](const MVObject&) { return true; }); }},
    };
    for (const auto& [name, select] : ways) {
        SCOPED_TRACE(name);
        Position(0).SetKeyAtTime({}, 0);
        session.SetCurrentTime(1000);
        // The object has a key at 0 and the time is 1000, so this writes a second key. It makes
        // two in all, the number expected below.
        Move(0, {1, 1});
        ASSERT_TRUE(Composition().HasSelectedKeys());
        select();
        EXPECT_FALSE(Composition().HasSelectedKeys());
        RemoveSelected(session);
        const MVObject* const object = session.FindObject(moved);
        // When several objects are selected, the whole object may go. If it is still there, both
        // keys must be, too.
        EXPECT_TRUE(!object || object->GetTransform().GetPosition().Keys().size() == 2);
        // Brings back what was removed, so that the next way finds the two objects again.
        UndoAll();
    }
}

TEST_F(SelectionTest, KeysBehindTheEndGoWithTheLastOneThatCanBeSeen) {
    Composition().duration = Object(0).duration = 4000;
    // The places are 0, 0.4 and 1. Only the last key, at 5000, lies behind the end at 4000.
    for (const double time : {0, 2000, 5000}) Position(0).SetKeyAtTime({time / 5000, 0}, time);
    // Each pass removes the first key. After the first one, those at 2000 and 5000 are left. The
    // second one selects only that at 2000, but the one at 5000 goes as well, as nobody could see
    // it to select it.
    for (const size_t left : {2, 0}) {
        Composition().DeselectAllKeys();
        Position(0).Keys()[0].Set(MVKey::Selected);
        RemoveSelected(session);
        EXPECT_EQ(Position(0).Keys().size(), left);
    }
    // 2000 / 5000 is 0.4, the value of the last visible key. Taking it from the key at 5000 would
    // give 1, and the object would jump to a place it never had within its duration.
    EXPECT_EQ(Position(0).constant, MVPoint(0.4, 0)) << "where it is seen";
}

TEST_F(SelectionTest, KeysBehindTheEndReturnWithThoseThatWereCut) {
    Composition().duration = Object(0).duration = 4000;
    for (const double time : {2000, 5000}) Position(0).SetKeyAtTime({time / 5000, 0}, time);
    Composition().SelectObject(Object(0));
    // Only the key at 2000 is selected. That at 5000 has to come along by itself.
    Position(0).Keys()[0].Set(MVKey::Selected);
    Composition().KeepObjects();
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdPaste);
    // The first key is pasted at the current time and the other keeps its distance of 3000: 1000 +
    // 3000 = 4000.
    EXPECT_THAT(Position(0).CopyKeyTimes(), testing::ElementsAre(1000, 4000));
}

TEST_F(SelectionTest, WhatIsEditedIsCopiedWhole) {
    {
        MVEdit edit(session, "Добавить текст");
        auto text = std::make_unique<MVObjectText>("Титр");
        text->GetText().constant.SetText("Конец");
        // The text is selected for editing its letters, not as an object. After the mode has
        // ended, Copy must still take the whole object and not only the word in it.
        Composition().SelectObject(AddObject(session, edit, std::move(text)), MVSelectionMode::Text);
    }
    EndEditMode(session);
    session.commands.Run(session, kCmdCopy);
    // Three copies and the original make four titles, and the new ones lie in front of the older
    // objects.
    for (int i = 0; i < 3; ++i) session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Names(), "Титр, Титр, Титр, Титр, левый, правый");

    session.commands.Run(session, kCmdCut);
    // The cut left three titles, so index 4 is now the last object, "правый". Selecting it must
    // not empty the clipboard.
    Composition().SelectObject(Object(4));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Names(), "Титр, Титр, Титр, Титр, левый, правый") << "it isn't lost";
}

TEST_F(SelectionTest, LockedObjectsStayOut) {
    Object(1).flags = MVObject::Locked;
    session.commands.Run(session, kCmdSelectAll);
    EXPECT_FALSE(Object(1).selected);
    EXPECT_FALSE(session.commands.IsEnabled(session, kCmdSelectAll)) << "all others are selected";

    // A selected key would normally be what Delete takes. Selecting all again has to put the
    // object in its place, otherwise only this key would go.
    Position(0).SetKeyAtTime({}, 0).Set(MVKey::Selected);
    session.commands.Run(session, kCmdSelectAll);
    RemoveSelected(session);
    EXPECT_EQ(Names(), "правый") << "the object, and not only its key";
}

TEST_F(SelectionTest, DeleteTakesTheKeyOfAGradientAlone) {
    auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("Круг"));
    shape.fillKind = MVObjectShape::Gradient;
    Composition().SelectObject(shape);
    // The object was selected first and the key after it, so the key alone is to be deleted.
    shape.GetGradient().SetKeyAtTime({}, 0).Set(MVKey::Selected);
    RemoveSelected(session);
    EXPECT_EQ(Names(), "левый, правый, Круг");
    EXPECT_FALSE(shape.GetGradient().HasKeys());
}

TEST_F(SelectionTest, KeysOfAChangedFillNeedNoSelectedObject) {
    auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("Круг"));
    Composition().SelectObject(shape, MVSelectionMode::Fill);
    // The shape is open for its fill here and isn't selected as an object, so the commands must
    // find the key through the edited part.
    shape.GetFillColor().SetKeyAtTime({}, 0).Set(MVKey::Selected);
    session.commands.Run(session, kCmdCopy);
    Composition().currentTime = 1000;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(shape.GetFillColor().CopyKeyTimes(), (std::vector<double>{0, 1000}));
    // The pasted key at 1000 is the selected one now. The copied key at 0 must have lost its
    // selection, or it would go, too.
    session.commands.Run(session, kCmdDelete);
    EXPECT_EQ(shape.GetFillColor().CopyKeyTimes(), std::vector<double>{0});
}

TEST_F(SelectionTest, CutVerticesReturnToTheirPath) {
    auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("Круг"));
    MVVertexPath& path = shape.GetVertexPath();
    path.SetRectangle(0, 0, 1, 1);
    const auto getCorner = [&](size_t index, double time) { return path.GetVertexPoint(index, time); };
    for (const bool hasKeys : {false, true}) {
        // The selected key competes with the selected vertex: Cut has to take the vertex and leave
        // the key.
        if (hasKeys) path.AddKeyAtTime(1000).Set(MVKey::Selected);  // like that of a vertex that was moved
        // The second corner is at (5, 0) in this key only, which shows whether a cut vertex keeps
        // its own place in each key.
        if (hasKeys) path.AddKeyAtTime(2000).value[1].point = {5, 0};
        Composition().SelectObject(shape, MVSelectionMode::Vertices);
        path.SelectAllVertices(false);
        path.SelectVertex(1);
        session.commands.Run(session, kCmdCut);
        EXPECT_EQ(path.GetVertexCount(), 3U);
        path.SelectAllVertices(false);
        // With the second corner gone, index 2 is the former fourth one at (0, 1). After the paste
        // it has index 3 again.
        path.SelectVertex(2);
        path.MoveSelectedVertices({0, 7}, 1000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(getCorner(1, 1000), MVPoint(1, 0));
        EXPECT_EQ(getCorner(1, 2000), MVPoint(hasKeys ? 5 : 1, 0));
        // The first pass moves this corner from 1 to 8, the second one from 8 to 15. Paste must
        // put back the missing vertex only, and not the old places of the others.
        EXPECT_EQ(getCorner(3, 1000), MVPoint(0, hasKeys ? 15 : 8)) << "moved since then";
        // The vertex is in the path already, so another paste adds neither a fifth vertex nor a
        // new object.
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(path.GetVertexCount(), 4U);
        EXPECT_EQ(Names(), "левый, правый, Круг");
    }
}

TEST_F(SelectionTest, CutObjectsGetNoOtherParentAfterUndo) {
    for (int twice = 0; twice < 2; ++twice) session.commands.Run(session, kCmdParentObject);
    {
        MVEdit edit(session, "Назначить родительский объект");
        // Two parents were put in front, so index 2 is "левый" and index 0 is one of the new
        // parents.
        edit.Change(Object(2)).GetTransform().SetParent(&Object(0).GetTransform(), 0);
    }
    Composition().SelectObject(Object(2));
    session.commands.Run(session, kCmdCut);
    // Takes back the cut, the link and both parents. The clipboard still holds an object that was
    // linked to one of them.
    UndoAll();
    // This new parent resembles the one that was undone, but the pasted object must not be
    // attached to it.
    session.commands.Run(session, kCmdParentObject);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Names(), "левый, Родитель, левый, правый");
    EXPECT_EQ(Composition().FindParentObject(Object(0)), nullptr) << "that one was undone";
}

TEST_F(SelectionTest, ObjectsTurnedTogetherStaySelected) {
    // The rotation has a key already, so turning at time 0 sets another one. Both objects are
    // still meant by Delete, not that key.
    Object(0).GetTransform().GetRotation().SetKeyAtTime(0, 1000);
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdRotateRight);
    RemoveSelected(session);
    EXPECT_EQ(Names(), "") << "not only the key that was set";
}

TEST_F(SelectionTest, DeleteTakesOneEffectAfterTheOther) {
    const LConnection taken = session.requests.Take<editor::ShowPartValues>([](const auto&) {});
    Composition().SelectObject(Object(0));
    const auto countEffects = [&] { return Object(0).GetEffects().GetChildren().size(); };
    // The ids of the effects follow each other, so adding i gives three of them.
    for (int i = 0; i < 3; ++i) session.commands.Run(session, kCmdFirstVideoEffect + i);
    for (size_t left = 3; left > 0; --left) {
        EXPECT_EQ(countEffects(), left);
        RemoveSelected(session);
    }
    EXPECT_EQ(countEffects(), 0U);
    // With the last effect gone nothing is selected for these commands, although the object still
    // exists. Pressing Delete once too often must not remove it.
    for (const int command : {kCmdDelete, kCmdCut}) {
        EXPECT_FALSE(session.commands.IsEnabled(session, command)) << "the object would be next";
    }
    RemoveSelected(session);
    EXPECT_EQ(Names(), "левый, правый");

    // Selecting the object again is what makes it a target of Cut.
    Composition().SelectObject(Object(0));
    session.commands.Run(session, kCmdCut);
    EXPECT_EQ(Names(), "правый");
    Composition().SelectObject(Object(0));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Names(), "левый, правый") << "no empty list of effects was copied instead";
}

TEST_F(SelectionTest, DeleteDoesntGoOnToTheObject) {
    const LConnection taken = session.requests.Take<editor::ShowPartValues>([](const auto&) {});
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"a key", [&] { Position(0).SetKeyAtTime({}, 0).Set(MVKey::Selected); }},
        {"an effect", [&] { session.commands.Run(session, kCmdFirstVideoEffect); }},
        {"a mask", [&] { session.commands.Run(session, kCmdNewMask); }},
        {"the vertices of a mask",
         [&] {
             session.commands.Run(session, kCmdNewMask);
             Object(0).GetMasks().Masks()[0].GetVertexPath().SelectAllVertices(true);
         }},
    };
    for (const auto& [name, add] : ways) {
        Composition().SelectObject(Object(0));
        // Each way adds to the same object, which was selected just before, so what it adds was
        // selected last.
        add();
        session.commands.Run(session, kCmdDelete);
        EXPECT_FALSE(session.commands.IsEnabled(session, kCmdDelete)) << name;
        // Undo brings back the part together with its selection, so Delete is possible again. Redo
        // must restore the state in which it isn't.
        session.Undo();
        EXPECT_TRUE(session.commands.IsEnabled(session, kCmdDelete)) << name;
        session.Redo();
        EXPECT_FALSE(session.commands.IsEnabled(session, kCmdDelete)) << name;
    }
}

TEST_F(SelectionTest, DeleteLeavesAnEffectOrMaskWhoseValueWasTyped) {
    const LConnection taken = session.requests.Take<editor::ShowPartValues>([](const auto&) {});
    // A braced list needs elements of one type, which int{} gives however the ids are declared.
    for (const int command : {int{kCmdFirstVideoEffect}, int{kCmdNewMask}}) {
        Composition().SelectObject(Object(0));
        session.commands.Run(session, command);
        const MVModelNode& part = *Composition().GetEditedPart();
        const MVSelectionMode mode = Composition().GetSelectionMode();
        // Selects the first value inside the effect or mask, as if someone was typing there.
        // Delete then belongs to the value, and its owner has to stay.
        Composition().SelectPart(Object(0), mode, part.GetChildren()[0].get());
        EXPECT_FALSE(session.commands.IsEnabled(session, kCmdDelete));
        RemoveSelected(session);
        EXPECT_TRUE(Composition().GetEditedPart());
        EndEditMode(session);
        // Escape was rather for the value of the effect, but masks are open on the canvas until then.
        EXPECT_EQ(session.commands.IsEnabled(session, kCmdDelete), mode == MVSelectionMode::Masks);
        Composition().SelectPart(Object(0), mode);  // its own row
        RemoveSelected(session);
        EXPECT_FALSE(Composition().GetEditedPart());
    }
    EXPECT_EQ(Names(), "левый, правый");
}

TEST_F(SelectionTest, AfterTheWayThroughAnotherCompositionObjectsAreSafe) {
    const LConnection taken = session.requests.Take<editor::ShowPartValues>([](const auto&) {});
    // The first pass has the object itself as the last selection, the second one an effect on it.
    for (const int command : {int{kCmdCopy}, int{kCmdFirstVideoEffect}}) {
        Composition().SelectObject(Object(0));
        session.commands.Run(session, command);
        CopyComposition(session);
        while (Composition().GetSelectedObjects().empty()) ShowNextComposition(session);
        // The way round ends in a composition whose objects are still marked as selected. That
        // mark alone must not make them a target of Delete.
        RemoveSelected(session);
        EXPECT_EQ(Names(), "левый, правый");
    }
    Composition().SelectObject(Object(0));
    CopyComposition(session);
    // Leaving a composition by deleting it has to protect the objects of the next one in the same
    // way.
    DeleteComposition(session);
    RemoveSelected(session);
    EXPECT_EQ(Names(), "левый, правый");
}

TEST_F(SelectionTest, AfterAClickOnABookmarkKeysAreSafe) {
    Composition().SelectObject(Object(0));
    Position(0).SetKeyAtTime({}, 0).Set(MVKey::Selected);
    // Keeps both the selected key and the object from the next deletion, though neither is
    // deselected by hand.
    KeepSelected(session);
    RemoveSelected(session);
    EXPECT_TRUE(Position(0).HasKeys());
    EXPECT_EQ(Names(), "левый, правый");

    Composition().SelectObject(Object(0), MVSelectionMode::Vertices);
    MVVertexPath& path = Composition().GetEditedShape()->GetVertexPath();
    // The same must hold for a key of the path while its vertices are edited.
    path.AddKeyAtTime(0).Set(MVKey::Selected);
    KeepSelected(session);
    RemoveSelected(session);
    EXPECT_TRUE(path.HasKeys());
}

TEST_F(SelectionTest, WhatWasPastedIsSelected) {
    Composition().SelectObject(Object(0));
    Position(0).SetKeyAtTime({}, 0).Set(MVKey::Selected);
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Position(0).CopyKeyTimes(), (std::vector<double>{0, 1000}));
    // Only the pasted key goes. If the copied one were still selected, none would be left; if the
    // object were the target, it would be gone.
    RemoveSelected(session);
    EXPECT_EQ(Position(0).CopyKeyTimes(), std::vector<double>{0});
}
