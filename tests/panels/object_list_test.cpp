/*
 * Checks how the object list turns the tree of a composition into rows, and how clicks, drops and
 * composition commands change the editor session. ObjectListTest builds a small tree, writes rows
 * and selections as short strings, and reads them from the model again whenever it compares. The
 * tests call the command functions directly, without a window, and use the undo steps to see
 * whether a command counted as a change. Those based on EditorSessionTest work with objects and
 * slides instead, and compare what is seen at the times 0, 1000 and 2000.
 */
#include <functional>
#include <map>

#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/messages.h"
#include "editor/slides/slides.h"
#include "model/source_object.h"
#include "panels/objects/object_commands.h"
#include "panels/objects/object_rows.h"
#include "tests/editor/editor_test.h"
#include "tests/support/stopped_task.h"
#include "timeline/rows/row_drops.h"

using testing::ElementsAre;
using testing::IsEmpty;

// The tree: "а" has the children "б" and "в", "в" has "г"; "д" comes last, without parent or children.
class ObjectListTest : public EditorSessionTest {
protected:
    ObjectListTest() {
        Composition().RemoveChildren();
        // The five objects become direct children of the composition, in this order. Who belongs
        // to whom is set only below, by links between their transforms.
        for (const char* name : {"а", "б", "в", "г", "д"}) {
            auto& object = Composition().AppendChild(std::make_unique<MVObjectNull>(name));
            // The size is read after the object was added, so x runs from 0.1 for "а" to 0.5 for
            // "д". Different places let a test notice an object that jumps when its parent
            // changes.
            object.GetTransform().GetPosition().constant = {
                0.1 * static_cast<double>(Composition().GetChildren().size()), 0};
        }
        for (const auto& [child, parent] : {std::pair{"б", "а"}, {"в", "а"}, {"г", "в"}}) {
            Find(child).GetTransform().LinkParent(&Find(parent).GetTransform());
        }
    }

    // Returns the first object of that name. Names must therefore be unique in the tree, or a test
    // would look at another object than it means.
    MVObject& Find(std::string_view name) {
        for (MVObject& object : Composition().Objects()) {
            if (object.GetName() == name) return object;
        }
        // A reference can't be null, so a misspelt name ends the test with an exception.
        throw std::out_of_range(std::string(name));
    }
    // Stores serials in the order of the names given. A drag built this way can outlive its
    // objects, which the test with a deleted object needs.
    MVDraggedObjects Drag(std::initializer_list<const char*> names) {
        MVDraggedObjects dragged;
        for (const char* name : names) dragged.objects.push_back(Find(name).Serial());
        return dragged;
    }
    // Writes one dot per level before each name: "а.б.в..гд" has "а" and "д" at the top, "б" and
    // "в" below "а", and "г" below "в". Without an argument it leaves out what is folded away.
    std::string Rows(MVRowsOf which = MVRowsOf::UnfoldedObjects) {
        std::string text;
        for (const MVObjectRow& row : ListObjectRows(Composition(), which)) {
            text += std::string(static_cast<size_t>(row.level), '.') + Composition().FindObject(row.object)->GetName();
        }
        return text;
    }
    std::string Selected() {
        std::string text;
        for (const MVObject* object : Composition().GetSelectedObjects()) text += object->GetName();
        return text;
    }
    // An empty name clicks with the serial 0, which stands for a place without an object.
    void Click(const char* name, uint32_t modifiers = 0) {
        ClickObjectRow(session, *name ? Find(name).Serial() : 0, {{}, modifiers});
    }
};

TEST_F(ObjectListTest, ShowsChildrenBelowTheirParents) {
    EXPECT_EQ(Rows(), "а.б.в..гд");
    // Folding "в" hides only "г". The row of "в" itself stays.
    Find("в").flags |= MVObject::Collapsed;
    Find("д").flags |= MVObject::Collapsed;  // has no effect on an object without children
    EXPECT_EQ(Rows(), "а.б.вд");
    // "в" is still collapsed here, but AllObjects pays no attention to that.
    EXPECT_EQ(Rows(MVRowsOf::AllObjects), "а.б.в..гд");
}

TEST_F(ObjectListTest, SelectsByClicks) {
    Find("б").flags |= MVObject::Locked;
    struct Case {
        const char* name;
        uint32_t modifiers;
        const char *selected, *undoName;  // "" if no step is expected
    };
    // The steps build on each other, so their order matters. Plain clicks on "в" switch between
    // "в" with its child and "в" alone. The ranges for Shift start at "в", the last row clicked
    // without Shift, even though that click deselected it: up to "д" they take "вгд", up to "а"
    // only "ав", because "б" is locked. With Command the range is added to the selection instead
    // of replacing it.
    for (const Case& step : std::initializer_list<Case>{
             {"в", 0, "вг", "Выбрать объекты"},
             {"в", 0, "в", "Отменить выбор объектов"},
             {"в", 0, "вг", "Выбрать объекты"},
             {"в", 0, "в", "Отменить выбор объектов"},
             {"д", LKey::Command, "вд", "Выбрать объект"},
             {"в", LKey::Command, "д", "Отменить выбор объекта"},
             {"д", LKey::Shift, "вгд", "Выбрать объекты"},
             {"д", LKey::Shift, "вгд", ""},
             {"а", LKey::Shift, "ав", "Выбрать объекты"},
             {"д", LKey::Shift | LKey::Command, "авгд", "Выбрать объекты"},
             {"б", 0, "", "Снять выделение"},  // "б" is locked
             {"", 0, "", ""},
         }) {
        // Kept from before the click, since a click that changes nothing must leave the former
        // step on top.
        const std::string before = session.GetUndoSteps().GetUndoCaption();
        Click(step.name, step.modifiers);
        EXPECT_EQ(Selected(), step.selected) << step.name;
        const std::string caption = session.GetUndoSteps().GetUndoCaption();
        // An empty undoName expects the old caption. That is so when Shift selects the same range
        // again, and for a click on nothing when nothing is selected.
        EXPECT_EQ(caption, *step.undoName ? std::string("Отменить: ") + step.undoName : before) << step.name;
    }
}

TEST_F(ObjectListTest, AClickShowsTheSlideOfTheObject) {
    Find("д").origin = 2000;
    // Without the storyboard comes first, because the time isn't reset in between: the other way
    // round it would already be 2000 when it is expected to be 0.
    for (const bool showsStoryboard : {false, true}) {
        session.showsStoryboard = showsStoryboard;
        Click("д");
        EXPECT_EQ(Composition().currentTime, showsStoryboard ? 2000 : 0);
    }
}

TEST_F(ObjectListTest, DropsChangeParentsAndOrder) {
    struct Case {
        std::initializer_list<const char*> dragged;
        const char* target;
        MVObjectDrop::Place place;
        const char* rows;
    };
    // OnObject makes the target the parent, while Before and Behind make the dragged objects its
    // siblings. An empty target takes them to the top level: "г" leaves "в" but stays in front of
    // "д". Objects dragged together keep their order in the list, so {"д", "г"} arrives as "г",
    // "д". The last four cases must change nothing; an object dropped into its own descendants
    // would make the tree a ring.
    for (const Case& test : std::initializer_list<Case>{
             {{"д"}, "б", MVObjectDrop::OnObject, "а.б..д.в..г"},
             {{"в", "г"}, "д", MVObjectDrop::OnObject, "а.бд.в..г"},  // moves together with its child
             {{"г"}, "", MVObjectDrop::OnObject, "а.б.вгд"},
             {{"д"}, "а", MVObjectDrop::Before, "да.б.в..г"},
             {{"б"}, "в", MVObjectDrop::Behind, "а.в..г.бд"},
             {{"д", "г"}, "б", MVObjectDrop::Before, "а.г.д.б.в"},
             {{"г"}, "в", MVObjectDrop::OnObject, "а.б.в..гд"},  // already at this position
             {{"а"}, "г", MVObjectDrop::OnObject, "а.б.в..гд"},  // onto its own descendant
             {{"а"}, "г", MVObjectDrop::Before, "а.б.в..гд"},
             {{"в"}, "в", MVObjectDrop::OnObject, "а.б.в..гд"},
         }) {
        // World positions are noted before the drop, as an object with a new parent needs other
        // local values to stay where it is.
        std::map<std::string, double> places;
        for (const MVObject& object : Composition().Objects()) places[object.GetName()] = object.LocalToWorld({}, 0).x;
        DropObjects(session, Drag(test.dragged), {*test.target ? Find(test.target).Serial() : 0, test.place});
        EXPECT_EQ(Rows(), test.rows) << test.target;
        for (const MVObject& object : Composition().Objects()) {  // objects keep their places on the canvas
            EXPECT_NEAR(object.LocalToWorld({}, 0).x, places[object.GetName()], 1e-9);
        }
        // One operand is a std::string, so the texts are compared and not the pointers. A drop
        // that leaves the rows as they were must not leave an undo step either.
        const bool hasChanged = test.rows != std::string("а.б.в..гд");
        EXPECT_EQ(session.GetUndoSteps().CanUndo(), hasChanged) << test.target;
        // Each case expects the original tree. The check below shows that a single undo brings it
        // back.
        if (hasChanged) session.Undo();
        EXPECT_EQ(Rows(), "а.б.в..гд");
    }
}

TEST_F(ObjectListTest, ChildrenComeBeforeOrBehindOthersWithTheirParent) {
    // Reads the stacking order itself. Rows would not do, because it shows children below their
    // parent wherever they are in the stack.
    const auto listFromFrontToBack = [&] {
        std::string names;
        for (const MVObject& object : Composition().Objects()) names += object.GetName();
        return names;
    };
    DropObjects(session, Drag({"а"}), {Find("д").Serial(), MVObjectDrop::Behind});
    EXPECT_EQ(listFromFrontToBack(), "дабвг");
    // Behind "а" means behind its whole family: "д" goes behind "г" and not between "а" and "б".
    DropObjects(session, Drag({"д"}), {Find("а").Serial(), MVObjectDrop::Behind});
    EXPECT_EQ(listFromFrontToBack(), "абвгд");
    // Next to "а" there is no parent, so "г" leaves "в" and moves to the front alone.
    DropObjects(session, Drag({"г"}), {Find("а").Serial(), MVObjectDrop::Before});
    EXPECT_EQ(listFromFrontToBack(), "габвд");
}

TEST_F(ObjectListTest, TheLastRowIsBehindWhatIsAttachedToOthers) {
    Composition().MoveObjectDown(Find("г"));  // its parent, "в", is further in front
    Composition().InsertChild(0, std::make_unique<MVObjectNull>("е"));
    // The stack is now "еабвдг", yet "д" has the last row, since "г" is shown below "в". Whoever
    // drops behind the last row expects the very back, so "е" must also pass "г".
    DropObjects(session, Drag({"е"}), {Find("д").Serial(), MVObjectDrop::Behind});
    std::string names;
    for (const MVObject& object : Composition().Objects()) names += object.GetName();
    EXPECT_EQ(names, "абвдге");
}

// Undo or a deletion may come during the drag.
TEST_F(ObjectListTest, DropsOnlyWhatIsStillThere) {
    // Takes the serial while "б" still exists. The deletion below goes straight to the composition
    // and adds no undo step, so the check at the end concerns the drop alone.
    const MVDraggedObjects gone = Drag({"б"});
    Composition().DeleteObject(Find("б"));
    EXPECT_FALSE(CanDropObjects(session, gone, {}));
    DropObjects(session, gone, {Find("д").Serial()});
    EXPECT_FALSE(session.GetUndoSteps().CanUndo());
}

TEST_F(ObjectListTest, AnObjectThatStartsLaterKeepsItsPlaceInAnotherParent) {
    MVObject& late = Find("д");
    // Key times count from the start of the object: with this origin, the current time 1500 is its
    // local time 500, between the two keys.
    late.origin = 1000;
    auto& position = late.GetTransform().GetPosition();
    position.SetKeyAtTime({0, 0}, 0);
    position.SetKeyAtTime({1, 0}, 1000);
    Composition().currentTime = 1500;
    const double before = late.LocalToWorld({}, 500).x;
    DropObjects(session, Drag({"д"}), {Find("а").Serial()});
    // Local time is asked for again, so that both positions belong to the same moment of the
    // composition.
    EXPECT_NEAR(late.LocalToWorld({}, late.GetLocalTime(1500)).x, before, 1e-9);
}

TEST_F(EditorSessionTest, WhatIsPutIntoAHandStaysWhereItWasOnOtherSlides) {
    session.showsStoryboard = true;
    LPlainTaskContext task;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject &ball = Object(0), &hand = Object(1);
    // The hand moves from slide to slide: its x is 0, 0.1 and 0.2.
    for (int slide = 0; slide < 3; ++slide)
        hand.GetTransform().GetPosition().SetKeyAtTime({0.1 * slide, 0}, 1000 * slide);
    const auto expectBall = [&](const std::vector<double>& places) {
        for (size_t slide = 0; slide < 3; ++slide)
            EXPECT_NEAR(ball.LocalToWorld({}, 1000.0 * static_cast<double>(slide)).x, places[slide], 1e-9) << slide;
    };
    // The ball is at -0.4 and is put into the hand on the second slide. On the first it must stay
    // at -0.4, although the hand is elsewhere there. On the third the hand is 0.1 further than on
    // the second, so the ball is at -0.3.
    session.SetCurrentTime(1000);
    DropObjects(session, {{ball.Serial()}}, {hand.Serial()});
    expectBall({-0.4, -0.4, -0.3});  // it follows the hand from now on
    session.SetCurrentTime(2000);
    // An empty target releases the ball on the third slide. The -0.3 it owed to the hand must then
    // be its own.
    DropObjects(session, {{ball.Serial()}}, {});
    expectBall({-0.4, -0.4, -0.3});
    session.SetCurrentTime(1000);
    DropObjects(session, {{ball.Serial()}}, {hand.Serial()});
    expectBall({-0.4, -0.4, -0.3});  // where it had another place, it has that still
}

TEST_F(EditorSessionTest, AFigureOnOneSlideCarriesNothingOnTheOthers) {
    session.showsStoryboard = true;
    LPlainTaskContext task;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Serials are kept instead of references, because the objects are looked up again after the
    // edit and the drop.
    const MVSerial ball = Object(0).Serial(), figure = Object(1).Serial();
    session.SetCurrentTime(1000);
    {
        // The block closes the edit before the drop begins.
        MVEdit edit(session, "");
        edit.KeepOnSlide(*session.FindObject(figure));
    }
    DropObjects(session, {{ball}}, {figure});
    // Moves the figure by 1 after the drop, so whatever hangs on it moves as well. Handles of the
    // curve are left as they are.
    session.FindObject(figure)->GetTransform().GetPosition().MapValues([](MVPoint at) { return at + MVPoint(1, 0); },
                                                                       [](MVPoint handle) { return handle; });
    for (const int64_t time : {0, 1000, 2000}) {
        const std::vector<MVObject*> seen = Composition().GetVisibleObjectsAt(time);
        // The ball is found by its name among what is visible, so it doesn't matter whether the
        // same object shows it on each slide.
        const auto isBall = [](const MVObject* object) { return object->GetName().starts_with("левый"); };
        const auto found = std::ranges::find_if(seen, isBall);
        ASSERT_NE(found, seen.end());
        // Only on the slide of the figure is the ball carried along: -0.4 + 1 = 0.6.
        EXPECT_NEAR((*found)->LocalToWorld({}, (*found)->GetLocalTime(time)).x, time == 1000 ? 0.6 : -0.4, 1e-9)
            << time;
    }
}

// Compositions

// By the arrows, and by drags in the timeline and the object list
TEST_F(EditorSessionTest, OnlyTheCurrentSlideGetsAnotherOrder) {
    session.showsStoryboard = true;
    LPlainTaskContext task;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const MVSerial front = Object(0).Serial(), back = Object(1).Serial();
    // Three ways to bring the back object to the front, which must have the same result.
    const std::function<void()> changes[] = {
        [&] { MoveObjectInStack(session, back, true, false); },
        [&] { DropRows(session, {.nodes = {back}}, {.node = front}); },
        [&] {
            DropObjects(session, {{back}}, {front, MVObjectDrop::Before});
        },
    };
    for (const auto& change : changes) {
        session.SetCurrentTime(1000);
        change();
        for (const int64_t time : {0, 1000, 2000}) {
            // Visible objects are listed from back to front, so the last one is on top.
            const std::string& seen = Composition().GetVisibleObjectsAt(time).back()->GetName();
            // The difference of the addresses is the index of the change, which tells in a failure
            // which of the three it was.
            EXPECT_EQ(seen.starts_with("правый"), time == 1000) << &change - changes << " at " << time;
        }
        // Restores the order, or the next change would find the object in front already.
        session.Undo();
    }
}

TEST_F(ObjectListTest, ADeletedCompositionLeavesNothingBehind) {
    // Composition() means the active one and changes below, so the first is held by reference.
    MVSourceComposition& first = Composition();
    EXPECT_EQ(GetDeletionQuestion(session), "Композиция 1 не пуст.\nВы уверены, что хотите удалить ее из проекта?");
    AddComposition(session, MakeComposition(session.GetProject()));
    EXPECT_EQ(Composition().name, "Композиция 2");
    // An empty composition that is used nowhere is deleted without a question.
    EXPECT_EQ(GetDeletionQuestion(session), "");
    // The second composition now shows the first. As the object is selected, it is also copied to
    // the clipboard, which makes the two uses that the question names.
    Composition().AppendChild(std::make_unique<MVObjectComposition>(&first)).selected = true;
    session.GetClipboard().Copy(&Composition());
    ChangeActiveComposition(session, first.Serial());
    EXPECT_EQ(GetDeletionQuestion(session),
              "Композиция 1 используется в:\n1 Композиция.\n1 элемент буфера обмена.\n"
              "Вы уверены, что хотите удалить ее из проекта?");
    // Deleting the first also removes the object that shows it and the copy in the clipboard.
    DeleteComposition(session);
    EXPECT_EQ(Composition().name, "Композиция 2");
    EXPECT_TRUE(Composition().GetChildren().empty());
    EXPECT_TRUE(session.GetClipboard().IsEmpty());
    // This was the last composition, so none is active afterwards.
    DeleteComposition(session);
    EXPECT_EQ(session.GetComposition(), nullptr);
    // Captions come newest first. The object added directly and the copy to the clipboard are no
    // steps of their own.
    EXPECT_THAT(UndoAll(), ElementsAre("Удалить композицию", "Удалить композицию", "Изменить активную композицию",
                                       "Добавить новую композицию"));
    EXPECT_EQ(Rows(), "а.б.в..гд");
}

TEST_F(ObjectListTest, TheOneBeforeADeletedCompositionIsShown) {
    CopyComposition(session);
    CopyComposition(session);
    EXPECT_EQ(Composition().name, "Композиция 3");
    EXPECT_EQ(Rows(), "а.б.в..гд");
    // Makes the middle one of three active. Its deletion shows the first; when that is deleted
    // too, nothing comes before it and the remaining third is shown.
    ChangeActiveComposition(session, session.GetProject().compositions[1]->Serial());
    DeleteComposition(session);
    EXPECT_EQ(Composition().name, "Композиция 1");
    DeleteComposition(session);
    EXPECT_EQ(Composition().name, "Композиция 3");
}

TEST_F(ObjectListTest, ALargeCompositionCanBeCancelledWhileItLoads) {
    std::vector<std::string> titles;
    // Answers requests for long tasks and runs them at once with a task that is already stopped,
    // as if the user had cancelled.
    const LConnection working = session.requests.Take<editor::DoLongTask>([&](const editor::DoLongTask& request) {
        titles.push_back(request.title);
        StoppedTask task;
        request.run(task);
    });
    const MVSerial large = Composition().Serial();
    while (Composition().GetChildren().size() < 11) Composition().AppendChild(std::make_unique<MVObjectNull>("е"));
    // The cancelled copy must leave no half-filled composition, so the project still has one.
    CopyComposition(session);
    EXPECT_EQ(session.GetProject().compositions.size(), 1u);
    AddComposition(session, MakeComposition(session.GetProject()));
    // Loading is cancelled again, and the composition that was active stays so. Only the new one,
    // which is empty and needs no long task, leaves an undo step.
    ChangeActiveComposition(session, large);
    EXPECT_EQ(Composition().name, "Композиция 2");
    EXPECT_THAT(titles, ElementsAre("Загрузка композиции", "Загрузка композиции"));
    EXPECT_THAT(UndoAll(), ElementsAre("Добавить новую композицию"));
}
