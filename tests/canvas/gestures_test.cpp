// Tools and gestures from press to release, tested without a window.
#include <cmath>

#include "canvas/edited_paths.h"
#include "canvas/gestures/transform_objects.h"
#include "canvas/handles.h"
#include "canvas/motion_path.h"
#include "canvas/snapping.h"
#include "canvas/tools/select_tool.h"
#include "canvas/tools/text_tool.h"
#include "canvas/tools/tools.h"
#include "canvas/tools/unfinished_object.h"
#include "corelib/settings/variants.h"
#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/messages.h"
#include "editor/slides/slides.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "tests/editor/editor_test.h"

using platform::Point;
using testing::ElementsAre;

// Base of these tests. Drag plays a whole gesture, while Press leaves one open, so that a test can
// cancel it, end it for a command, undo or zoom halfway. The tests rely on the two objects of the
// session: Object(0) is a circle around (-0.4, 0) and Object(1) one around (0.4, 0), both with a
// radius of 0.1. A new drawing becomes Object(0) and moves the others up by one index, so a
// reference and an index can mean different objects afterwards.
class Gestures : public EditorSessionTest {
protected:
    // GoogleTest builds a new fixture for each test, so each of them starts with this variant
    // switched off, whatever an earlier test did.
    Gestures() { SetSplitVariant("MORVANEDoubleclicktoedittexton", "MORVANEDoubleclicktoedittextoff", false); }

    // Drags with the current tool. Positions are in composition units.
    void Drag(MVPoint from, std::initializer_list<MVPoint> to, uint32_t modifiers = 0) {
        // An empty list makes a click: no move is sent, and the button is released where it was
        // pressed. Otherwise each place is moved to, and the release repeats the last one.
        Press(from, modifiers);
        for (const MVPoint place : to) gesture.Move(At(place, modifiers));
        gesture.Finish(At(std::size(to) ? *(std::end(to) - 1) : from, modifiers));
    }
    // The tool is looked up at the moment of the press, so SetTool has to come first. The holder
    // keeps the gesture open until Finish, Cancel or EndForCommand, or until something like an
    // undo ends it.
    void Press(MVPoint at, uint32_t modifiers = 0) {
        gesture.Start(FindTool(session.GetTool()).press(view, At(at, modifiers)));
    }
    // The conversion uses the view as it is now. After zooming or panning, the same composition
    // place gives another pointer position, so pointers mustn't be kept across such a change.
    MVPointer At(MVPoint place, uint32_t modifiers = 0) const { return {view.CompositionToView(place), modifiers}; }

    // Gives the world place of the object's local origin at its own time 0, not at the current
    // time. Tests of animated objects use this to look at the start of a motion while the session
    // shows a later moment.
    MVPoint Place(const MVObject& object) { return object.LocalToWorld({}, 0); }

    // It stands before the holder because members are destroyed in reverse order: a gesture that
    // is still open was started with this view and has to go first.
    MVCanvasView view{session, {1600, 900}};
    MVGestureHolder gesture{session};
};

TEST_F(Gestures, ShapesAreDrawnOneAtATime) {
    // Corner 0 is the upper left one and corner 2 the lower right one, with y growing downwards,
    // so these two are enough for a rectangle that isn't turned. The lambda reads Object(0) anew
    // each time, which is the latest drawing.
    const auto bounds = [&] {
        const MVQuad quad = Object(0).GetQuadAtTime(0);
        return MVRectangle{quad.corners[0].x, quad.corners[0].y, quad.corners[2].x, quad.corners[2].y};
    };
    session.SetTool(MVTool{kCmdRectangle});
    // The mouse passes through the lower right and ends at the upper left of the start. Only the
    // start and the last place count: x runs from -0.2 to 0.2 and y from -0.1 to 0.3, with the
    // edges in order although the drag went backwards.
    Drag({0.2, 0.3}, {{0.5, 0.5}, {-0.2, -0.1}});
    EXPECT_NEAR(bounds().left, -0.2, 0.005);
    EXPECT_NEAR(bounds().bottom, 0.3, 0.005);
    EXPECT_TRUE(session.GetTool() == MVTool::Select);

    // The tool is set again because it returns to Select after one drawing.
    session.SetTool(MVTool{kCmdRectangle});
    // The mouse went 0.3 to the left but only 0.1 down. With Shift the longer way counts for both
    // sides, so the square reaches from y 0 to 0.3, past the mouse.
    Drag({0.2, 0}, {{-0.1, 0.1}}, LKey::Shift);
    EXPECT_NEAR(bounds().left, -0.1, 0.005) << "a square, on the side of the mouse";
    EXPECT_NEAR(bounds().bottom, 0.3, 0.005);

    session.SetTool(MVTool{kCmdEllipse});
    Drag({0, 0}, {{0.002, 0.002}});  // a click with a tremble
    // A way of 0.002 is too short for a drag, so the ellipse gets a size of its own instead of
    // that of the tremble: 0.25 * 16 / 9 is a width of about 0.444.
    EXPECT_NEAR(bounds().width(), 0.25 * 16 / 9, 0.001);
    EXPECT_EQ(Composition().GetSelectedObjects().size(), 1U);
    // The latest step comes first. There are three drawings and three steps, so selecting the new
    // object and changing the tool add none.
    EXPECT_THAT(UndoAll(), ElementsAre("Добавить эллипс", "Добавить прямоугольник", "Добавить прямоугольник"));
}

// Delete may be pressed before the mouse is released.
TEST_F(Gestures, CommandsApplyToWhatIsBeingClicked) {
    // Both circles lie at one place with the front one on top. A press there is undecided: a drag
    // would move what is selected, while a click selects the front one.
    MVObject &front = Object(0), &covered = Object(1);
    front.GetTransform().GetPosition().constant = covered.GetTransform().GetPosition().constant;
    for (const bool areBothSelected : {true, false}) {
        Composition().SelectObjects([&](const MVObject& object) { return areBothSelected || &object == &covered; });
        // Cancel must drop the press without deciding it. If it acted like a release, the front
        // object would be selected alone and the covered one would lose its selection.
        Press(Place(front));
        gesture.Cancel();
        EXPECT_TRUE(covered.selected) << "Escape selects nothing";
        Press(Place(front));
        // This decides an open press as a click before a command runs, so the command finds the
        // front object selected alone, whether both were selected before or only the covered one.
        gesture.EndForCommand(At(Place(front)));
        EXPECT_TRUE(front.selected && !covered.selected) << areBothSelected;
    }
    const MVPoint empty{0.8, 0.45};
    Press(empty);
    // The same rule for an empty place: the press becomes a click beside everything, which clears
    // the selection. A command that follows then finds nothing selected.
    gesture.EndForCommand(At(empty));
    EXPECT_FALSE(front.selected) << "a click beside all objects";
}

// The space bar may still be held from stopping playback.
TEST_F(Gestures, WithTheSpaceBarClicksSelectAndDragsMoveTheView) {
    const MVPointer clicked = At(Place(Object(0)));
    Composition().SelectObject(Object(1));
    gesture.Start(PressWithSpaceBar(view, clicked));
    // Without a move the press counts as a click, even with the space bar down: it selects
    // Object(0) and leaves the offset of the view at zero.
    gesture.EndForCommand(clicked);
    EXPECT_TRUE(Object(0).selected && !Object(1).selected);
    EXPECT_TRUE(Composition().viewOffset == MVPoint());

    // This press is on Object(1) and would select it if it ended as a click. Since the mouse moves
    // on to Object(0), it pans the view and the earlier selection stays.
    gesture.Start(PressWithSpaceBar(view, At(Place(Object(1)))));
    gesture.Move(clicked);
    gesture.Finish(clicked);
    EXPECT_TRUE(Object(0).selected && !Object(1).selected);
    EXPECT_FALSE(Composition().viewOffset == MVPoint());
}

TEST_F(Gestures, ObjectsAreSelectedAndMoved) {
    // The second object is a child of the first, which has twice the size, and has a key.
    MVObject &parent = Object(0), &child = Object(1);
    parent.GetTransform().GetScale().constant = {2, 2};
    // SetParent keeps the child where it is seen, so it can still be gripped at (0.4, 0) although
    // its parent has twice the size. Its position is now counted in the parent's units, and a drag
    // has to convert the way of the mouse.
    child.GetTransform().SetParent(&parent.GetTransform(), 0);
    child.GetTransform().GetPosition().SetKeyAtTime(child.GetTransform().GetPosition().constant, 0);

    // The object wasn't selected before, so one drag both selects and moves it. The place in
    // between must leave no trace: only the way from the press to the last place counts.
    Drag({0.4, 0}, {{0.9, 0.1}, {0.3, 0.25}});
    EXPECT_TRUE(child.selected && !parent.selected);
    EXPECT_NEAR(Place(child).x, 0.3, 0.005);
    EXPECT_NEAR(Place(child).y, 0.25, 0.005);
    // The drag happens at time 0, where the position already has a key. That key is changed and no
    // second one is set.
    EXPECT_EQ(child.GetTransform().GetPosition().Keys().size(), 1U);

    // Shift adds the parent to the selection, so parent and child are both selected for the next
    // drag.
    Drag({-0.4, 0}, {}, LKey::Shift);
    Drag({-0.4, 0}, {{-0.4, -0.1}});
    EXPECT_NEAR(Place(parent).y, -0.1, 0.005);
    // The child was at 0.25 and goes up by 0.1 with its parent. If it were also moved as a
    // selected object, it would end at 0.05.
    EXPECT_NEAR(Place(child).y, 0.15, 0.005) << "it comes along, and only once";
    Drag({0, 0.45}, {});
    EXPECT_TRUE(Composition().GetSelectedObjects().empty());
    // Six gestures ran, but only the two that moved something left a step. Selecting, adding with
    // Shift and clicking on empty ground leave none.
    EXPECT_THAT(UndoAll(), ElementsAre("Переместить объект", "Переместить объект")) << "clicks are no steps";
}

TEST_F(Gestures, PartsOfASelectedFigureAreDraggedTogetherAndTurnedAlone) {
    MVObject &figure = Object(0), &part = Object(1);
    part.GetTransform().SetParent(&figure.GetTransform(), 0);
    figure.selected = part.selected = true;
    // With its parent selected too, the part offers no handle at its corner, so a press there goes
    // to the whole figure instead of scaling the part.
    EXPECT_FALSE(HitTestHandle(view, PlaceHandle(view, {&part, 0}), false)) << "a drag there moves the figure";

    // Command turns what is under the mouse around its centre at (0.4, 0). The pointer goes from
    // the right of it to below it, which is a quarter turn, so 90 degrees. The part is then
    // selected alone, and the figure keeps its angle.
    Drag({0.45, 0}, {{0.4, 0.05}}, LKey::Command);
    EXPECT_TRUE(part.selected && !figure.selected);
    EXPECT_NEAR(part.GetTransform().GetRotation().constant, 90, 0.5);
    EXPECT_EQ(figure.GetTransform().GetRotation().constant, 0);
}

TEST_F(Gestures, AClickSelectsTheObjectOnTop) {
    MVObject &front = Object(0), &back = Object(1);
    front.GetTransform().GetPosition().constant = {0.4, 0};
    Composition().SelectObject(back);
    // The front circle covers the selected one completely. The press can't tell yet what is meant:
    // this drag takes the selected object, while the click further down takes the one on top.
    Drag({0.4, 0}, {{0.4, 0.1}});
    EXPECT_NEAR(Place(back).y, 0.1, 0.005) << "a drag moves what was selected";
    session.Undo();
    Drag({0.4, 0}, {}, LKey::Shift);
    // Both objects are looked up again after the undo instead of using the references from before
    // it.
    EXPECT_TRUE(Object(0).selected && Object(1).selected);
    Composition().SelectObject(Object(1));
    Drag({0.4, 0}, {});
    EXPECT_TRUE(Object(0).selected && !Object(1).selected);

    // The point (0.455, 0.075) is 0.093 from the centre of Object(1), so inside its circle. From
    // the centre of Object(0) at 0.55 it is 0.121 away, outside the circle but inside its square
    // frame. A click must go by what is painted, even where a selected object has its frame.
    Object(0).GetTransform().GetPosition().constant = {0.55, 0};
    Composition().SelectObjects([](const MVObject&) { return true; });
    Drag({0.455, 0.075}, {});
    EXPECT_TRUE(Object(1).selected && !Object(0).selected) << "only the frame of the other one is there";
    Object(0).GetTransform().GetPosition().constant = {0.4, 0};

    // Object(1) now reaches from -0.1 to 0.9 and lies like a background under the small circle.
    // Here the drag takes the small one, unlike above, where both had the same size. Otherwise
    // nothing on a large selected object could be dragged.
    Object(1).GetTransform().GetScale().constant = {5, 5};
    Composition().SelectObject(Object(1));
    Drag({0.4, 0}, {{0.4, 0.1}});
    EXPECT_NEAR(Place(Object(0)).y, 0.1, 0.005) << "it lies on the selected photo";
    EXPECT_EQ(Place(Object(1)).y, 0);
    Composition().SelectObject(Object(1));
    session.SetTool(MVTool::Eraser);
    // The small circle is now at (0.4, 0.1), right under the eraser, but the large one is
    // selected. The eraser keeps to the selected object if that is under it.
    Drag({0.4, 0.1}, {});
    EXPECT_FALSE(Object(1).erasedDiscs.empty()) << "the eraser was taken for the photo";
}

TEST_F(Gestures, ThickLinesAreHitWhereTheyArePainted) {
    auto& line = static_cast<MVObjectShape&>(Object(0));
    MVObject& ground = Object(1);
    // The ground is ten times as large and lies behind all the tested points, so a miss of the
    // line gives the ground and not null.
    ground.GetTransform().GetScale().constant = {10, 10};
    // An open line from -0.2 to 0.2 with a width of 0.1 and no fill, so it is painted 0.05 to each
    // side and around its ends. All cases below are measured from these numbers.
    line.GetVertexPath().constant = {MakeCorner({-0.2, 0}), MakeCorner({0.2, 0})};
    line.GetVertexPath().openPath = true;
    line.GetStrokeWidth().constant = 0.1;
    line.fillKind = MVObjectShape::None;
    line.GetTransform().GetPosition().constant = {};
    // Scale stretches the stroke as well. With {1, 3} it reaches 0.15 up and down, so 0.14 is a
    // hit. With {3, 1} it still reaches only 0.05 there, so 0.07 is a miss, while its end lies at
    // 0.6 + 0.15 = 0.75, so 0.72 is a hit. The point {0.24, 0.04} is 0.057 from the end and just
    // outside the round cap.
    const struct {
        MVPoint scale, at;
        bool isHit;
    } cases[] = {
        {{1, 1}, {0.24, 0}, true},      // its ends are round
        {{1, 1}, {0.24, 0.04}, false},  // and not square
        {{1, 3}, {0, 0.14}, true},      // a stretched line is thicker
        {{3, 1}, {0, 0.07}, false},     // or longer
        {{3, 1}, {0.72, 0}, true},
    };
    for (const auto& c : cases) {
        line.GetTransform().GetScale().constant = c.scale;
        EXPECT_EQ(view.FindClickedObject(At(c.at).at), c.isHit ? &line : &ground) << c.at.x << ", " << c.at.y;
    }
}

TEST_F(Gestures, AClickBesideAMaskIsForWhatShowsThere) {
    MVObject &portrait = Object(0), &ground = Object(1);
    ground.GetTransform().GetScale().constant = {10, 10};
    static_cast<MVObjectShape&>(portrait).GetVertexPath().SetRectangle(-0.1, -0.1, 0.2, 0.2);
    MVMask& mask = portrait.GetMasks().AppendChild(std::make_unique<MVMask>());
    mask.GetVertexPath().SetEllipse({}, 0.1, 0.1);
    const MVPoint centre = Place(portrait);
    EXPECT_EQ(view.FindClickedObject(At(centre).at), &portrait);
    // The point is inside the square of the portrait but 0.127 from its centre, outside the round
    // mask. Nothing of the portrait shows there, so the click goes through to the ground.
    EXPECT_EQ(view.FindClickedObject(At(centre + MVPoint{0.09, 0.09}).at), &ground);
    // A negative expansion draws the opening of the mask together. The centre still belongs to the
    // portrait, but 0.07 beside it the ground is hit.
    mask.GetExpansion().constant = -100;  // it is only open in the middle
    EXPECT_EQ(view.FindClickedObject(At(centre).at), &portrait);
    EXPECT_EQ(view.FindClickedObject(At(centre + MVPoint{0.07, 0}).at), &ground);
    // A mask without opacity shows nothing of the portrait, so that even its centre belongs to the
    // ground.
    mask.GetOpacity().constant = 0;
    EXPECT_EQ(view.FindClickedObject(At(centre).at), &ground);
    // A mask that is switched off must not count at all. The corner that was cut away first is
    // part of the portrait again, although the opacity of the mask is still 0.
    mask.enabled = false;
    EXPECT_EQ(view.FindClickedObject(At(centre + MVPoint{0.09, 0.09}).at), &portrait);
}

TEST_F(Gestures, ErasedPartsLeaveClicksToWhatIsBehind) {
    MVObject& ground = Object(1);
    ground.GetTransform().GetScale().constant = {10, 10};
    MVImageSource photo("photo.png", LImageFormat(PixelBGRA32, 640, 360));
    // The elements are evaluated from left to right, so the first address is taken before the
    // photo is inserted and becomes Object(0) itself. The references to the shape and the ground
    // stay with their objects while the indexes move.
    MVObject* const objects[] = {&Object(0), &Composition().InsertChild(0, photo.CreateObject())};
    for (MVObject* const object : objects) {
        Composition().SelectObject(*object);
        session.SetTool(MVTool::Eraser);
        session.toolSettings.brush.size = 20;
        const MVPoint centre = Place(*object);
        // A click wipes a single disc. With a brush of 20 its edge lies between 0.035 and 0.045
        // from the centre, for a shape as well as for a photo, although the two count the radius
        // in different units.
        Drag(centre, {});
        EXPECT_EQ(view.FindClickedObject(At(centre + MVPoint{0.035, 0}).at), &ground);
        EXPECT_EQ(view.FindClickedObject(At(centre + MVPoint{0.045, 0}).at), object);
        // With the ground hidden, nothing else lies under the hole. The erased object is then
        // still found, since otherwise an object that is wiped away completely could no longer be
        // clicked.
        ground.flags |= MVObject::Hidden;
        EXPECT_EQ(view.FindClickedObject(At(centre).at), object) << "nothing else is there";
        ground.flags = 0;
    }
}

TEST_F(Gestures, AfterAClickDeleteTakesTheObject) {
    Composition().SelectObject(Object(0));
    // The selected key would be the first thing that Delete takes. The click on the object has to
    // turn Delete back to the object, although that was selected already.
    Object(0).GetTransform().GetOpacity().SetKeyAtTime(1, 0).Set(MVKey::Selected);
    Drag({-0.4, 0}, {});
    RemoveSelected(session);
    EXPECT_EQ(Composition().ListObjects().size(), 1U);
}

TEST_F(Gestures, DeleteDoesntGoOnFromAPartToItsObject) {
    session.commands.Add(ListEditCommands());
    MVPointParameter& position = Object(0).GetTransform().GetPosition();
    // The keys lie at time 0 and at 0.3 * 5000 = 1500. The second place, (0, 0.3), is away from
    // both objects, so that a later click there can only mean the key.
    for (const MVPoint place : {MVPoint{-0.4, 0}, MVPoint{0, 0.3}}) position.SetKeyAtTime(place, place.y * 5000);
    const auto clickWith = [&](MVTool tool) {
        // The inner function outlives the call of clickWith, so the tool is captured by value. A
        // reference would point to a parameter that is gone when the loop below calls it.
        return [=, this] {
            Composition().SelectObject(Object(1));
            session.SetTool(tool);
            Drag({0.4, 0}, {});
            EXPECT_TRUE(Object(1).selected);
            session.SetTool(MVTool::Select);
        };
    };
    // Each entry leaves an object that is still selected, but with attention on a part of it that
    // is now gone or empty. Delete must be off then, or a second press would remove the whole
    // object. All entries run in one session, so each selects what it needs first.
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"an erased part", clickWith(MVTool::Eraser)},
        {"a new fill", clickWith(MVTool::Fill)},
        {"a click beside the vertices",
         [&] {
             StartEditing(session, Object(1));
             // Opening the path alone doesn't turn Delete off, as no vertex is chosen yet. Only
             // the click beside the vertices below says that the user is busy with them.
             EXPECT_TRUE(session.commands.IsEnabled(session, kCmdDelete)) << "the object was clicked last";
             Drag({0, 0.45}, {});
         }},
        {"an area without vertices that was added to the selection",
         [&] {
             StartEditing(session, Object(1));
             // The area holds no vertex, and Shift keeps the former selection, which is empty as
             // well. So nothing is added, and Delete must not fall back to the shape.
             Drag({0, 0.4}, {{0, 0.45}}, LKey::Shift);
         }},
        {"another tool",
         [&] {
             StartEditing(session, Object(1));
             LeaveEditMode(session);
         }},
        {"a second click on an object with a mask",
         [&] {
             Object(0).GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, "Маска"));
             StartEditing(session, Object(0));
         }},
        {"a click beside an edited text",
         [&] {
             // The text is appended at the end, so Object(0) and Object(1) keep their meaning for
             // the entries that follow.
             auto& text = Composition().AppendChild(std::make_unique<MVObjectText>("Титр"));
             text.GetText().constant.SetText("Конец");
             Composition().SelectObject(text, MVSelectionMode::Text);
             Drag({0, 0.45}, {});
             EXPECT_TRUE(text.selected);
         }},
        {"a deleted key of the motion path",
         [&] {
             Composition().SelectObject(Object(0));
             // The click hits the second key of the motion path, and the removal takes that key
             // only. Pressing Delete once more must not take the object.
             Drag({0, 0.3}, {});
             RemoveSelected(session);
         }},
        {"an undone drawing",
         [&] {
             Composition().SelectObject(Object(1));
             session.SetTool(MVTool::Polyline);
             Drag({0, 0.45}, {});
             // The undo removes the new shape again. Delete must not go over to an object that was
             // selected before the drawing.
             session.Undo();
         }},
    };
    for (const auto& [name, lose] : ways) {
        lose();
        EXPECT_FALSE(session.commands.IsEnabled(session, kCmdDelete)) << name;
    }
}

TEST_F(Gestures, DeleteTakesAnObjectThatWasChangedAsAWhole) {
    for (const auto& group : {ListEditCommands(), ListObjectCommands()}) session.commands.Add(group);
    // The commands may ask for a part's values to be shown. The empty handler takes these
    // requests, and the connection is kept in a variable so that it stays in place for the whole
    // test.
    const auto taken = session.requests.Take<editor::ShowPartValues>([](const auto&) {});
    // The opposite of the test before: these changes concern the object as a whole. Though a
    // single value of it was selected last, Delete is for the object afterwards.
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"moved by a key", [&] { NudgeSelection(view, 1, 0); }},
        {"turned by a key", [&] { session.commands.Run(session, kCmdRotateLeft); }},
        {"rid of a new mask",
         [&] {
             Composition().SelectObject(Object(0));
             session.commands.Run(session, kCmdNewMask);
             session.Undo();
         }},
    };
    for (const auto& [name, change] : ways) {
        // The scale is selected as a part before each change, so every entry has to turn Delete
        // back to the object by itself.
        Composition().SelectPart(Object(0), MVSelectionMode::Object, &Object(0).GetTransform().GetScale());
        change();
        EXPECT_TRUE(session.commands.IsEnabled(session, kCmdDelete)) << name;
    }

    Composition().SelectPart(Object(0), MVSelectionMode::Object);
    // Here a key is selected when the arrow key is pressed, so the object isn't taken as what was
    // meant. When the selection of keys is cleared later, Delete has to stay off instead of
    // falling back to the object.
    Object(0).GetTransform().GetScale().SetKeyAtTime({}, 0).Set(MVKey::Selected);
    NudgeSelection(view, 1, 0);
    Composition().DeselectAllKeys();  // as if their rows were hidden
    EXPECT_FALSE(session.commands.IsEnabled(session, kCmdDelete)) << "it was rather the key that should be moved";
}

TEST_F(Gestures, ArrowsMoveOnlyWhatIsSeen) {
    Composition().SelectObject(Object(0));
    // The time is past the end of the object, so it isn't painted, but as the selected one it
    // keeps its frame and can be moved.
    session.SetCurrentTime(Object(0).GetEnd() + 1000);
    EXPECT_TRUE(NudgeSelection(view, 1, 0)) << "its frame is still shown";
    Object(0).flags |= MVObject::Hidden;
    EXPECT_FALSE(NudgeSelection(view, 1, 0));
    // Only the first nudge left a step. The refused one on the hidden object must return false and
    // record nothing.
    EXPECT_EQ(UndoAll().size(), 1U);
}

TEST_F(Gestures, CursorsNeedNoProject) {
    session.CloseProject();
    // There is nothing to compare here. Each tool has to choose its cursor without touching the
    // composition, which is gone after CloseProject, both with and without Command.
    for (const MVToolRow& row : GetTools()) {
        for (const uint32_t modifiers : {0U, uint32_t{LKey::Command}}) row.getCursor(view, {{5, 5}, modifiers});
    }
}

TEST_F(Gestures, UndoEndsThem) {
    // One tool moves an existing object, the other creates one. For both, the undo must take back
    // what the open gesture has done so far and end it.
    for (const MVTool tool : {MVTool::Select, MVTool{kCmdRectangle}}) {
        session.SetTool(tool);
        Press({0.4, 0});
        gesture.Move(At({0.2, 0.2}));
        session.Undo();
        EXPECT_FALSE(gesture);
        // The mouse button is still down after the undo, so more events arrive. They have to do
        // nothing in an empty holder: no shape appears, nothing moves and no step is added.
        gesture.Move(At({0, 0}));
        gesture.Finish(At({0, 0}));
        EXPECT_EQ(Names(), "левый, правый");
        EXPECT_NEAR(Place(Object(1)).x, 0.4, 1e-9);
        EXPECT_FALSE(session.GetUndoSteps().CanUndo());
    }
}

TEST_F(Gestures, ZoomingDoesntMoveWhatIsDragged) {
    const auto expectAt = [&](MVPoint dragged, double x) { EXPECT_NEAR(dragged.x, x, 0.005); };
    // The view is zoomed between two moves with the button down. Each pointer is computed right
    // before its use, so it belongs to the scale of that moment. A gesture that kept its start in
    // view coordinates would jump after the zoom.
    const auto drag = [&](MVPoint from, double x) {
        Press(from);
        gesture.Move(At({0, 0.1}));
        view.ZoomAt(At({0, 0.1}).at, 8);
        gesture.Move(At({x, 0.1}));
        gesture.Finish(At({x, 0.1}));
    };
    drag({0.4, 0}, 0.2);
    expectAt(Place(Object(1)), 0.2);
    StartEditing(session, Object(1));
    // The same for a vertex. Vertex 1 of the circle lies at (0.1, 0) in the object, which now
    // stands at (0.2, 0.1), and the view is still zoomed from the first drag.
    drag(Object(1).LocalToWorld({0.1, 0}, 0), -0.3);
    expectAt(Object(1).LocalToWorld(static_cast<MVObjectShape&>(Object(1)).GetVertexPath().constant[1].point, 0), -0.3);
}

TEST_F(Gestures, HandlesScaleAroundTheOneOpposite) {
    struct Case {
        int grip;
        MVPoint to;  // in multiples of the frame's size, measured from the opposite handle
        uint32_t modifiers;
        MVPoint scale;
    };
    // A turned object with its anchor beside the centre doesn't keep its opposite handle in place
    // by itself when it is scaled. The position has to be corrected as well, which the checks of
    // the pivot show.
    Object(1).GetTransform().GetRotation().constant = 30;
    Object(1).GetTransform().GetAnchor().constant = {0.05, -0.02};
    Composition().SelectObject(Object(1));
    // Without Shift the scale follows the mouse, also through zero: -0.5 flips the object. With
    // Shift the larger factor counts for both directions, so {2, 3} gives 3 and 3, and pulling
    // only the height to 2 gives a width of 2 as well.
    for (const Case& c : {Case{2, {2, 3}, 0, {2, 3}}, Case{0, {-0.5, 2}, 0, {-0.5, 2}}, Case{4, {2, 7}, 0, {2, 1}},
                          Case{2, {2, 3}, LKey::Shift, {3, 3}}, Case{7, {1, 2}, LKey::Shift, {2, 2}}}) {
        const MVObject& circle = Object(1);
        const MVQuad frame = circle.GetQuadAtTime(0);
        const MVPoint handle = GetFramePoint(frame, c.grip), pivot = GetFramePoint(frame, OppositeGrip(c.grip));
        // These vectors lead from the opposite handle towards the gripped one, along the turned
        // frame. The sign changes for the handles on the other side, so a positive multiple always
        // means the side on which the handle was.
        const MVPoint across = (frame.corners[3] - frame.corners[0]) * (c.grip == 0 || c.grip == 4 ? -1 : 1);
        const MVPoint down = (frame.corners[1] - frame.corners[0]) * (c.grip == 0 || c.grip == 7 ? -1 : 1);
        // Grips 4 and 7 lie in the middle of an edge and change one direction only, so the other
        // part of the way is left out. That is why the 7 in the case of grip 4 has no effect, and
        // its expected height stays 1.
        Drag(handle, {pivot + across * c.to.x * (c.grip == 7 ? 0 : 1) + down * c.to.y * (c.grip == 4 ? 0 : 1)},
             c.modifiers);
        const MVPoint scale = circle.GetTransform().GetScale().constant;
        EXPECT_NEAR(scale.x, c.scale.x, 0.03) << c.grip;
        EXPECT_NEAR(scale.y, c.scale.y, 0.03) << c.grip;
        const MVPoint now = GetFramePoint(circle.GetQuadAtTime(0), OppositeGrip(c.grip));
        EXPECT_NEAR(now.x, pivot.x, 1e-6) << c.grip;
        EXPECT_NEAR(now.y, pivot.y, 1e-6) << c.grip;
        // Each case starts from the original size, so the drag is taken back and the circle is
        // looked up again in the next round.
        session.Undo();
    }
}

TEST_F(Gestures, PathsAreDrawnPointByPoint) {
    struct Case {
        MVTool tool;
        size_t vertices;  // after three clicks and a fourth one on the first vertex
        int32_t fill;
        bool isCurved;
    };
    // Closing differs by tool. Freeform and Bezier join back to the first vertex and get a fill,
    // so three vertices remain. The polyline sets a fourth one on the first and stays an unfilled
    // line.
    for (const Case& c :
         {Case{MVTool::Freeform, 3, MVObjectShape::Solid, false}, Case{MVTool::Polyline, 4, MVObjectShape::None, false},
          Case{MVTool::Bezier, 3, MVObjectShape::Solid, true}}) {
        session.SetTool(c.tool);
        for (const MVPoint place : {MVPoint{-0.2, 0.2}, MVPoint{0.2, 0.2}, MVPoint{0, 0.4}}) Drag(place, {});
        auto& shape = dynamic_cast<MVObjectShape&>(Object(0));
        // Only the Bezier tool gives a clicked vertex handles. The other two make plain corners.
        EXPECT_EQ(shape.GetVertexPath().HasHandles(1), c.isCurved);
        session.Undo();
        // The undo takes back the third click alone and leaves a drawing that goes on. After the
        // redo, the next click must still belong to the same shape.
        EXPECT_EQ(dynamic_cast<MVObjectShape&>(Object(0)).GetVertexPath().GetVertexCount(), 2U) << "a step a vertex";
        session.Redo();
        // The first vertex is 0.009 away, which is near enough to close the path. The drawing is
        // then finished, and the object is selected as a whole instead of its vertices.
        Drag({-0.191, 0.2}, {});  // in the circle around it
        const auto& drawn = dynamic_cast<MVObjectShape&>(Object(0));
        EXPECT_EQ(drawn.GetVertexPath().GetVertexCount(), c.vertices);
        EXPECT_EQ(drawn.fillKind, c.fill);
        EXPECT_TRUE(drawn.selected);
        EXPECT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Object);
    }
}

TEST_F(Gestures, CurvesCanBeCorrectedWhileTheyAreDrawn) {
    session.SetTool(MVTool::Bezier);
    Drag({-0.2, 0.2}, {});
    // The press sets the vertex and the drag pulls its handle out to (0.3, 0.2). The next two
    // drags start on that handle and on the vertex, so they must move these instead of adding
    // vertices.
    Drag({0.2, 0.2}, {{0.3, 0.2}});
    Drag({0.3, 0.2}, {{0.3, 0.3}});  // the end of its handle
    Drag({0.2, 0.2}, {{0.2, 0.1}});
    auto& shape = dynamic_cast<MVObjectShape&>(Object(0));
    const MVVertices vertices = shape.GetVertexPath().GetValueAtTime(0);
    ASSERT_EQ(vertices.size(), 2U);
    EXPECT_NEAR(shape.LocalToWorld(vertices[1].point, 0).y, 0.1, 0.005);
    // The handle was pulled down to 0.3 and then went up by 0.1 together with its vertex, which
    // gives 0.2.
    EXPECT_NEAR(shape.LocalToWorld(vertices[1].after, 0).y, 0.2, 0.005);
    Drag({0, 0.4}, {});
    EXPECT_EQ(shape.GetVertexPath().GetVertexCount(), 3U) << "the tool goes on";
}

TEST_F(Gestures, ADoubleClickAddsOneVertexToAPolyline) {
    session.SetTool(MVTool::Polyline);
    const MVPoint first{-0.2, 0.2}, corner{0.2, 0.2}, end{0, 0.4};
    // Every place is clicked twice in a row. A second click on the latest vertex adds nothing, so
    // six clicks make three vertices.
    for (const MVPoint place : {first, first, corner, corner, end, end}) Drag(place, {});
    EXPECT_EQ(dynamic_cast<MVObjectShape&>(Object(0)).GetVertexPath().GetVertexCount(), 3U);
    // The corner is an existing vertex but not the latest one, so this click is a real step of the
    // line and adds a fourth vertex at the same place.
    Drag(corner, {});
    EXPECT_EQ(dynamic_cast<MVObjectShape&>(Object(0)).GetVertexPath().GetVertexCount(), 4U) << "it leads back there";
}

TEST_F(Gestures, TheCornerAtWhichAPolylineEndsIsMovedAsOne) {
    session.SetTool(MVTool::Polyline);
    const MVPoint first{-0.2, 0.2};
    // The fourth click closes the line with a vertex of its own, so vertices 0 and 3 lie at one
    // place.
    for (const MVPoint place : {first, {0.2, 0.2}, {0, 0.4}, first}) Drag(place, {});
    auto& shape = dynamic_cast<MVObjectShape&>(Object(0));
    Composition().SelectObject(shape, MVSelectionMode::Vertices);
    const MVVertexPath& path = shape.GetVertexPath();
    const MVPoint before = *path.GetVertexPoint(0, 0);
    Drag(first, {{-0.1, 0.3}});
    EXPECT_NE(path.GetVertexPoint(0, 0), before);
    // The drag has to take both vertices along, or the corner would come apart.
    EXPECT_EQ(path.GetVertexPoint(0, 0), path.GetVertexPoint(3, 0));
    Press({-0.1, 0.3});
    gesture.Move(At({0, 0}));
    gesture.Cancel();
    // The pair moves together, but only the pressed one may be selected when the gesture is given
    // up. One of the two flags is therefore set and the other isn't.
    EXPECT_NE(path.IsVertexSelected(0), path.IsVertexSelected(3)) << "Delete is only for the pressed one";
}

TEST_F(Gestures, DrawingsEndWhenSomethingElseIsSelected) {
    // This helper follows the session and clears away drawings that were left unfinished. It has
    // to live as long as the test, or nothing would react to the notifications below.
    const MVUnfinishedObject drawing(session);
    session.commands.Add(ListToolCommands());
    session.commands.Run(session, kCmdPolyline);
    for (const MVPoint place : {MVPoint{-0.2, 0.2}, MVPoint{0.2, 0.2}, MVPoint{0, 0.4}}) Drag(place, {});
    // Choosing the same tool again ends the drawing. The finished shape gets its anchor in the
    // middle, and the tool stays active for a new one.
    session.commands.Run(session, kCmdPolyline);
    MVObject& drawn = Object(0);
    EXPECT_TRUE(drawn.IsAnchorCentred(0));
    Drag({0.5, 0.4}, {});
    EXPECT_EQ(Names(), "Форма 2, Форма 1, левый, правый") << "the same tool begins another shape";

    Composition().SelectObject(drawn);
    // The test changes the selection directly, so it also sends the message on which the
    // unfinished drawing is dropped. The single vertex of the second shape goes, while the
    // finished first one remains.
    session.Notify({MVChange::Selection});
    EXPECT_EQ(Names(), "Форма 1, левый, правый") << "nobody would see a single vertex";

    session.SetTool(MVTool::Text);
    Drag({0.5, 0.4}, {});
    EXPECT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Text);
    Composition().SelectObject(drawn);
    session.Notify({MVChange::Selection});
    EXPECT_EQ(Names(), "Форма 1, левый, правый") << "nor a text without letters";
    EXPECT_TRUE(session.GetTool() == MVTool::Select);

    session.commands.Run(session, kCmdPolyline);
    for (const MVPoint place : {MVPoint{-0.2, 0.2}, MVPoint{0.2, 0.2}}) Drag(place, {});
    // Opening the path of another shape while a polyline is being drawn has to put the tool down.
    StartEditing(session, drawn);
    EXPECT_TRUE(session.GetTool() == MVTool::Select) << "the next click would add a vertex to the other shape";
}

TEST_F(Gestures, TheNearestVertexIsTaken) {
    auto& shape = dynamic_cast<MVObjectShape&>(Object(1));
    // The square is only 0.004 wide, so a press on one corner is close to all four. The test asks
    // for each corner in turn, so neither the first nor the last one in the list may win by its
    // order.
    shape.GetVertexPath().SetRectangle(0, 0, 0.004, 0.004);  // all within reach of each other
    StartEditing(session, shape);
    for (size_t i = 0; i < 4; ++i) {
        const MVPoint corner = shape.LocalToWorld(*shape.GetVertexPath().GetVertexPoint(i, 0), 0);
        EXPECT_EQ(HitTestVertices(view, view.CompositionToView(corner)).vertex, i);
    }
}

TEST_F(Gestures, PencilStrokesAndLines) {
    session.SetTool(MVTool::Line);
    // A line knows only its two ends. The detour through (0.1, 0.3) adds no vertex, and the width
    // is the 0.5 between the ends plus about 0.01 for the stroke.
    Drag({0, 0.1}, {{0.1, 0.3}, {0.5, 0.1}});
    const auto& line = dynamic_cast<MVObjectShape&>(Object(0));
    EXPECT_EQ(line.GetVertexPath().GetVertexCount(), 2U);
    EXPECT_NEAR(line.GetBoundsAtTime(0).width(), 0.51, 0.01) << "with the width of the line";
    session.SetTool(MVTool::Line);
    // Unlike a rectangle or an ellipse, a line or a pencil stroke gets no default size after a
    // mere click. Nothing may be left in the list of objects.
    Drag({0, 0.1}, {{0.002, 0.1}});
    session.SetTool(MVTool::Pencil);
    Drag({0, 0.1}, {});
    EXPECT_EQ(Names(), "Линия 1, левый, правый") << "a click draws nothing";
}

TEST_F(Gestures, OnlyWhatShowsCanBeGripped) {
    MVPointParameter& position = Object(1).GetTransform().GetPosition();
    // The only key lies at the same place as the object. At time 1000 the press there has to mean
    // the object, so the drag sets a second key. Taking the key instead would change the place at
    // time 0.
    position.SetKeyAtTime(position.constant, 0);
    Composition().SelectObject(Object(1));
    session.SetCurrentTime(1000);
    Drag({0.4, 0}, {{0.2, 0}});
    EXPECT_EQ(position.Keys().size(), 2U) << "the first key was hit instead, though there is no way yet";

    // A grandchild moves once, even if its parent is selected, too.
    auto& last = Composition().AppendChild(std::make_unique<MVObjectNull>("последний"));
    Object(0).GetTransform().SetParent(&Object(1).GetTransform(), 1000);
    last.GetTransform().SetParent(&Object(0).GetTransform(), 1000);
    // The chain is Object(1), then Object(0), then the last object, and only its two ends are
    // selected. The last one is carried along already, so their distance must not change although
    // the link between them isn't selected.
    const double distance = last.LocalToWorld({}, 1000).x - Object(1).LocalToWorld({}, 1000).x;
    Object(1).selected = last.selected = true;
    Drag({0.2, 0}, {{0.3, 0}});
    EXPECT_NEAR(last.LocalToWorld({}, 1000).x - Object(1).LocalToWorld({}, 1000).x, distance, 1e-6);
}

TEST_F(Gestures, AClickOpensThePathOfASelectedShape) {
    auto& shape = dynamic_cast<MVObjectShape&>(Object(1));
    // In world units the square reaches from (0.4, 0) to (0.6, 0.2), so both clicks go to its
    // middle and away from its corners.
    shape.GetVertexPath().SetRectangle(0, 0, 0.2, 0.2);
    Drag({0.5, 0.1}, {});
    EXPECT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Object) << "the first one selects it";
    Drag({0.5, 0.1}, {});
    ASSERT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Vertices);

    const MVVertexPath& path = shape.GetVertexPath();
    const MVPoint corner = path.GetVertexPoint(0, 0).value();
    // The first corner goes from (0.4, 0) to (0.35, -0.1). In the object that is an x of -0.05,
    // and the opposite corner must keep its 0.2.
    Drag(shape.LocalToWorld(corner, 0), {{0.3, -0.1}, {0.35, -0.1}});
    EXPECT_NEAR(path.GetVertexPoint(0, 0)->x, -0.05, 0.003);
    EXPECT_NEAR(path.GetVertexPoint(2, 0)->x, 0.2, 1e-9) << "the others stay";
    // With Command the drag pulls handles out of the corner and leaves the corner itself where it
    // is. The next click, beside everything, drops the selected vertices.
    Drag({0.35, -0.1}, {{0.35, -0.2}}, LKey::Command);
    EXPECT_TRUE(path.HasHandles(0));
    Drag({0.1, -0.2}, {});
    EXPECT_FALSE(path.HasSelectedVertices());

    Drag({0.35, -0.1}, {});
    const MVPoint place = Place(shape), before = *path.GetVertexPoint(0, 0);
    // The arrow key moves the selected vertex and not the object. Nine points are 9 / 900 = 0.01
    // composition units, and the place of the shape stays exactly the same.
    EXPECT_TRUE(NudgeSelection(view, 9, 0));
    EXPECT_NEAR(path.GetVertexPoint(0, 0)->x - before.x, 0.01, 1e-9);
    EXPECT_EQ(Place(shape), place);

    // While a vertex is selected, the removal takes that vertex alone: three remain, and the shape
    // is still in the list.
    RemoveSelected(session);
    EXPECT_EQ(path.GetVertexCount(), 3U);
    EXPECT_EQ(Names(), "левый, правый");
    // The way of 0.002 is still a click. It leaves the open path and selects the other object
    // without moving it.
    Drag({-0.4, 0}, {{-0.398, 0}});
    EXPECT_TRUE(Object(0).selected && !shape.selected) << "a click on another object means that one";
}

TEST_F(Gestures, ATremblingHandMovesNoVertex) {
    auto& shape = static_cast<MVObjectShape&>(Object(1));
    shape.GetVertexPath().SetRectangle(0, 0, 0.2, 0.2);
    StartEditing(session, shape);
    const MVPoint corner = shape.LocalToWorld({}, 0);
    const auto get = [&] { return shape.LocalToWorld(*shape.GetVertexPath().GetVertexPoint(0, 0), 0); };
    Drag(corner, {corner + MVPoint{0.002, 0}});
    // The comparison is exact: below the threshold of a drag, nothing may be written at all, not
    // even a rounded value.
    EXPECT_EQ(get(), corner);
    // Once the mouse has gone far, the threshold no longer applies. The vertex follows it back to
    // the start instead of stopping a little beside it.
    Drag(corner, {{0.2, 0}, corner});
    EXPECT_NEAR(get().x, corner.x, 1e-9) << "back where it was";
}

TEST_F(Gestures, VerticesOfALaterKeyCanBeMoved) {
    auto& shape = static_cast<MVObjectShape&>(Object(1));
    MVVertexPath& path = shape.GetVertexPath();
    path.SetRectangle(0, 0, 0.2, 0.2);
    MVVertices more = path.constant;
    // The key at 1000 has a fifth vertex that the key at 0 lacks. An index taken from the first
    // key or from the constant would not reach it.
    more.push_back({{-0.1, 0.1}, {-0.1, 0.1}, {-0.1, 0.1}});
    path.SetKeyAtTime(path.constant, 0);
    path.SetKeyAtTime(more, 1000);
    session.SetCurrentTime(1000);
    StartEditing(session, shape);
    Drag({0.3, 0.1}, {{0.2, 0.1}});
    // The vertex was at 0.4 - 0.1 = 0.3 in the world and is dragged to 0.2, so it lies at -0.2 in
    // the object.
    EXPECT_NEAR(path.GetVertexPoint(4, 1000)->x, -0.2, 0.003);
    RemoveSelected(session);
    // Removing it changes the path at 1000 from five vertices to four. Both keys have to stay,
    // since only a vertex was selected.
    EXPECT_EQ(path.GetValueAtTime(1000).size(), 4U);
    EXPECT_EQ(path.Keys().size(), 2U);
}

TEST_F(Gestures, HandlesBendLines) {
    session.SetTool(MVTool::Polyline);
    Drag({-0.2, 0.2}, {});
    // Dragging after the press bends the line that is being drawn. A straight one would only be as
    // high as its stroke.
    Drag({0.2, 0.2}, {{0.2, 0.3}});
    auto& drawn = static_cast<MVObjectShape&>(Object(0));
    EXPECT_GT(drawn.GetBoundsAtTime(0).height(), 0.02) << "while it is drawn";
    EndEditMode(session);

    // A closed line, as older projects have it. The last vertex lies on the first.
    MVVertexPath& path = drawn.GetVertexPath();
    path.SetRectangle(-0.1, 0.1, 0.2, 0.2);
    path.flatLayout = true;
    // This makes five vertices, the last of which repeats the first at (-0.1, 0.1). Pulling a
    // handle there has to treat both as one corner, so four vertices remain and the outline bulges
    // to the left.
    path.AddVertex({-0.1, 0.1});
    session.SetTool(MVTool::Select);
    StartEditing(session, drawn);
    const MVRectangle before = drawn.GetBoundsAtTime(0);
    const MVPoint corner = drawn.LocalToWorld({-0.1, 0.1}, 0);
    Drag(corner, {corner + MVPoint{-0.1, 0.1}}, LKey::Command);
    EXPECT_LT(drawn.GetBoundsAtTime(0).left, before.left - 0.01);
    EXPECT_EQ(path.GetVertexCount(), 4U);
}

TEST_F(Gestures, VerticesOfMasksFollowTheArrowKeys) {
    MVVertexPath& path =
        Object(1).GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 0.1, 0.1}, "")).GetVertexPath();
    StartEditing(session, Object(1));
    // The path of the mask is open, but without a chosen vertex the arrow keys have nothing to
    // move and must not move the object instead.
    EXPECT_FALSE(NudgeSelection(view, 9, 0)) << "no vertex is chosen";
    // The area starts in the middle of the mask and reaches beyond its corner at (0.4, 0). The
    // opposite corner at (0.5, 0.1) stays outside and unselected.
    Drag({0.45, 0.05}, {{0.3, -0.1}});
    EXPECT_TRUE(path.IsVertexSelected(0) && !path.IsVertexSelected(2));
    session.showsStoryboard = true;  // where arrows lead from slide to slide if nothing is selected
    EXPECT_TRUE(NudgeSelection(view, 9, 0));
    EXPECT_NEAR(path.GetVertexPoint(0, 0)->x, 0.01, 1e-9);
}

TEST_F(Gestures, AllKeysMoveOfWhatIsSelectedButNotThere) {
    session.commands.Add(ListObjectCommands());
    MVTransform& later = Object(1).GetTransform();
    // The second object begins at 5000, so it isn't there at the current time 0 but is selected
    // all the same. A change can't be written at the present moment for it, so all its keys are
    // changed by the same amount.
    Object(1).origin = 5000;
    for (const double time : {0, 2000}) {
        // At its local time 2000 this gives a place of (0.4, 0), an angle of 20 degrees and a
        // scale of 1. The values below follow from these numbers.
        later.GetPosition().SetKeyAtTime({time / 5000, 0}, time);
        later.GetRotation().SetKeyAtTime(time / 100, time);
        later.GetScale().SetKeyAtTime({time / 2000, time / 2000}, time);
    }
    Composition().SelectObjects([](const MVObject&) { return true; });
    // Both keys go down by 0.2, the way from the press to the last place, and not by the sum of
    // the steps.
    Drag({-0.4, 0}, {{-0.4, 0.1}, {-0.4, 0.2}});
    const MVQuad frame = Object(0).GetQuadAtTime(0);
    // The corner is pulled to twice the size of the frame. Scales are multiplied and not added to:
    // 1 becomes 2, while 0 stays 0.
    Drag(frame.corners[2], {frame.corners[0] + (frame.corners[2] - frame.corners[0]) * 2});
    session.commands.Run(session, kCmdRotateRight);
    EXPECT_EQ(later.GetPosition().Keys().size(), 2U) << "nobody would see another one";
    EXPECT_NEAR(later.GetPosition().GetValueAtTime(0).y, 0.2, 0.005);
    EXPECT_NEAR(later.GetPosition().GetValueAtTime(2000).x, 0.4, 1e-4);
    EXPECT_NEAR(later.GetPosition().GetValueAtTime(2000).y, 0.2, 0.005);
    // The command turns by 5 degrees, and the last key goes from 20 to 25.
    EXPECT_EQ(later.GetRotation().GetValueAtTime(2000), 25);
    EXPECT_EQ(later.GetScale().Keys().size(), 2U);
    EXPECT_NEAR(later.GetScale().GetValueAtTime(2000).x, 2, 0.02);
    EXPECT_EQ(later.GetScale().GetValueAtTime(0), MVPoint()) << "it still grows from nothing";

    // Only the keyed part of the parameter is replaced by an empty one, so the keys are gone.
    // Scaling from a corner also moves an object, and that must now change the plain value instead
    // of creating keys.
    static_cast<MVPointParameter::Keyed&>(later.GetPosition()) = {};
    const MVQuad larger = Object(0).GetQuadAtTime(0);
    Drag(larger.corners[2], {larger.corners[0] + (larger.corners[2] - larger.corners[0]) * 0.5});
    EXPECT_FALSE(later.GetPosition().HasKeys()) << "a later move would be animated";

    later.GetPosition().AddKeyAtTime(0);
    Composition().SelectObject(Object(1));
    EXPECT_TRUE(NudgeSelection(view, 0, 9));
    EXPECT_EQ(later.GetPosition().Keys().size(), 1U) << "also if only that one is selected";
}

// A song is shown line by line. Those that haven't come in yet are still outside, or have no letters.
TEST_F(Gestures, LinesOfTextStayInLineWhenTheyAreScaledTogether) {
    // Makes a line that always has the same text and place, so that differences can only come from
    // its animation and its start.
    const auto add = [&](MVTextAnimation::Mode mode, int64_t start) -> MVObjectText& {
        auto& line = Composition().AppendChild(std::make_unique<MVObjectText>("строка", MVPoint{-0.3, 0.1}));
        line.GetText().constant.SetText("Строка");
        line.animationMode = mode;
        line.origin = start;
        return line;
    };
    MVObjectText& first = add(MVTextAnimation::None, 0);
    MVObjectText &gliding = add(MVTextAnimation::Motion, 5000), &typed = add(MVTextAnimation::Typewriter, 5000);
    gliding.GetTextAnimParam(MVPropertyId::TextMotionEnd).constant = 100;
    // The two progress values run in opposite directions: the gliding line arrives at 0, the typed
    // one is complete at 1. Both are therefore finished at their local time 1000, which is when
    // they are compared.
    for (const double end : {0, 1}) {
        gliding.GetTextAnimParam(MVPropertyId::TextAnimation).SetKeyAtTime(1 - end, end * 1000);
        typed.GetTextAnimParam(MVPropertyId::TextAnimation).SetKeyAtTime(end, end * 1000);
    }
    Composition().SelectObjects([](const MVObject& object) { return object.Type() == MVNodeType::TextObject; });
    const MVQuad frame = first.GetQuadAtTime(0);
    // The first corner is pulled to the middle of the frame, so all lines become half as large. At
    // this moment the other two have not begun, and their present outlines can't serve to place
    // them.
    Drag(frame.corners[0], {frame.corners[0] + (frame.corners[2] - frame.corners[0]) * 0.5});
    EXPECT_GT(first.GetQuadAtTime(0).corners[0].x, frame.corners[0].x + 0.05);
    for (const MVObjectText* line : {&gliding, &typed}) {
        for (const int corner : {0, 2}) {
            // The finished lines must cover the first one exactly. Both corners are compared
            // because a wrong size could leave one of them in place.
            const MVPoint off = line->GetQuadAtTime(1000).corners[corner] - first.GetQuadAtTime(0).corners[corner];
            EXPECT_NEAR(std::hypot(off.x, off.y), 0, 1e-6) << line->animationMode << corner;
        }
    }
}

// While slides are shown, the change is made where the slide begins.
TEST_F(Gestures, WhatMovesOnASlideIsMovedFromItsStart) {
    session.commands.Add(ListObjectCommands());
    MVTransform& transform = Object(1).GetTransform();
    for (const double time : {0, 2000}) {
        transform.GetPosition().SetKeyAtTime({0, time / 5000}, time);
        transform.GetRotation().SetKeyAtTime(time / 100, time);
    }
    Composition().SelectObject(Object(1));
    session.showsStoryboard = true;
    // A change jumps back to the start of the slide, so the time is set to the middle again before
    // each of the next steps.
    session.SetCurrentTime(1000);
    EXPECT_TRUE(NudgeSelection(view, 9, 0));
    // At 1000 the object is at a y of 0.2, halfway to 0.4. The nudge must add to the place at the
    // start. Writing the place that was seen would make the slide begin at 0.2.
    EXPECT_EQ(transform.GetPosition().GetValueAtTime(0).y, 0);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdRotateRight);
    // Likewise for the angle: 0 + 5 at the start, and not the 10 of the middle plus 5.
    EXPECT_EQ(transform.GetRotation().GetValueAtTime(0), 5);
    session.SetCurrentTime(1000);
    const MVPoint at = Place(Object(1)), now = transform.GetPosition().GetValueAtTime(1000);
    // The press is where the object is seen at 1000, but Place measures at time 0. The start has
    // to move by the way of the mouse alone, without the distance that the object covers until
    // then.
    Drag(now, {now + MVPoint{0.2, 0}});
    EXPECT_NEAR(Place(Object(1)).x, at.x + 0.2, 0.005);
    EXPECT_NEAR(Place(Object(1)).y, at.y, 0.005);
    session.SetCurrentTime(1000);
    const MVPoint corner = GetFrame(view, Object(1)).corners[2];
    // The corner is dragged away and back. If the gesture measured from the place at the start of
    // the slide, the jump in time would count as a pull and change the scale.
    Drag(corner, {corner + MVPoint{0.02, 0}, corner});
    EXPECT_NEAR(transform.GetScale().constant.y, 1, 0.01);

    Composition().SelectObjects([](const MVObject&) { return true; });
    // The other selected object now begins within the motion or after its end. Neither may make
    // the nudge set a third key in the middle.
    for (const int64_t start : {3000, 500}) {
        Object(0).origin = start;  // in front of the other one
        session.SetCurrentTime(1000);
        EXPECT_TRUE(NudgeSelection(view, 9, 0));
        EXPECT_EQ(transform.GetPosition().Keys().size(), 2U) << "the slide isn't divided";
    }
}

TEST_F(Gestures, NothingMovesWhenOnlyItsAnchorIsDragged) {
    LPlainTaskContext task;
    session.showsStoryboard = true;
    Composition().DeleteObject(Object(0));
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    DeleteObjects(session, {Object(0).Serial()}, "");
    session.SetCurrentTime(0);
    Composition().SelectObject(Object(0));
    const MVPoint place = Place(Object(0));
    // With Command the anchor is moved, and the position is corrected to make up for it. This has
    // to hold for the whole slide, so the place is compared at its start, in its middle and just
    // before its end.
    Drag(place, {place + MVPoint{0.05, 0.05}}, LKey::Command);
    EXPECT_NEAR(Object(0).GetTransform().GetAnchor().GetValueAtTime(0).x, 0.05, 0.005);
    for (const double time : {0, 500, 999}) EXPECT_NEAR(Object(0).LocalToWorld({}, time).x, place.x, 1e-9) << time;
}

// After its length was changed, a slide may begin a little later than the frame that shows it first.
TEST_F(Gestures, WhatIsSeenBeforeItsSlideIsMovedOnIt) {
    MVObject& photo = Object(1);
    Object(0).duration = 2000;
    photo.origin = 2002;
    // With keys, a change of position depends on the time at which it is made, which is the point
    // of this test.
    for (MVObject* object : {&Object(0), &photo}) object->GetTransform().GetPosition().AddKeyAtTime(0);
    session.showsStoryboard = true;
    session.SetCurrentTime(2000);
    const MVPoint place = Place(photo);
    Drag(place, {place + MVPoint{0.3, 0}});
    // The view shows the photo at 2000, though it begins at 2002. The drag goes to its real start,
    // so the change is made at a time when the photo exists.
    EXPECT_EQ(Composition().currentTime, 2002);
    EXPECT_NEAR(Place(photo).x, place.x + 0.3, 0.005);
}

TEST_F(Gestures, HandlesOfWhatMovesOnASlideFollowTheMouse) {
    auto& shape = static_cast<MVObjectShape&>(Object(0));
    for (const double time : {0, 2000}) shape.GetTransform().GetPosition().SetKeyAtTime({0, time / 5000}, time);
    shape.GetVertexPath().AddKeyAtTime(0);
    session.showsStoryboard = true;
    session.SetCurrentTime(1000);
    StartEditing(session, shape);
    const MVPoint vertex = *shape.GetVertexPath().GetVertexPoint(1, 0), place = shape.LocalToWorld(vertex, 1000);
    // The shape is seen 0.2 lower at 1000 than at the start, to which the gesture jumps. The
    // handle has to come out as the pure way of the mouse, (0.1, 0). Otherwise these 0.2 would
    // appear in its y.
    Drag(place, {place + MVPoint{0.1, 0}}, LKey::Command);
    EXPECT_EQ(Composition().currentTime, 0);
    const MVPoint handle = shape.GetVertexPath().GetValueAtTime(0)[1].after - vertex;
    EXPECT_NEAR(handle.x, 0.1, 1e-6);
    EXPECT_NEAR(handle.y, 0, 1e-6);

    session.SetCurrentTime(1000);
    session.SetTool(MVTool::Bezier);
    // The new vertex is set while the time jumps in the same way. Its handle has a length of 0.05
    // to the right, and the path keeps the one key that it had.
    Drag({0.3, 0.3}, {{0.35, 0.3}});
    EXPECT_EQ(shape.GetVertexPath().Keys().size(), 1U) << "the slide isn't divided";
    const MVPathVertex added = shape.GetVertexPath().GetValueAtTime(0).back();
    EXPECT_NEAR(added.after.x - added.point.x, 0.05, 1e-6);
    EXPECT_NEAR(added.after.y, added.point.y, 1e-6);
}

// These changes set no key that would divide the slide.
TEST_F(Gestures, OtherChangesStayInTheMiddleOfASlide) {
    session.commands.Add(ListObjectCommands());
    auto& shape = static_cast<MVObjectShape&>(Object(0));
    for (const double time : {0, 2000}) shape.GetTransform().GetPosition().SetKeyAtTime({0, time / 5000}, time);
    MVMask& mask = shape.GetMasks().AppendChild(MVMask::CreateRectangular({-0.2, -0.2, 0.2, 0.2}, ""));
    for (const double time : {0, 1000}) mask.GetVertexPath().AddKeyAtTime(time);
    session.showsStoryboard = true;
    session.SetCurrentTime(1000);
    Composition().SelectObject(shape);
    // Blending is a value without keys, so the command has no reason to go to the start of the
    // slide. The same holds for the fill below.
    session.commands.Run(session, kCmdFirstBlending + 1);
    EXPECT_EQ(Composition().currentTime, 1000);
    session.toolSettings.fillKind = MVObjectShape::Gradient;
    session.SetTool(MVTool::Fill);
    Drag(shape.LocalToWorld({}, 1000), {});
    EXPECT_EQ(shape.fillKind, MVObjectShape::Gradient);
    EXPECT_EQ(Composition().currentTime, 1000);

    Composition().SelectObject(shape, MVSelectionMode::Vertices);
    session.SetTool(MVTool::Bezier);
    // The path has no keys, so one vertex serves all times. It has to be placed for the object as
    // it is seen at 1000, and is therefore also checked at that time.
    Drag({0.3, 0.3}, {});
    const MVVertexPath& path = shape.GetVertexPath();
    const MVPoint added = shape.LocalToWorld(*path.GetVertexPoint(path.GetVertexCount() - 1, 0), 1000);
    EXPECT_NEAR(added.x, 0.3, 1e-6);
    EXPECT_NEAR(added.y, 0.3, 1e-6);
    session.SetTool(MVTool::Select);

    Composition().SelectObject(shape, MVSelectionMode::Masks);
    mask.selected = true;
    const auto corner = [&](double time) { return *mask.GetVertexPath().GetVertexPoint(0, time); };
    const MVPoint before = corner(0), place = shape.LocalToWorld(before, 1000);
    // The mask has a key at the current time, so this one is changed where it is. Nothing jumps to
    // the start, and the key at 0 keeps its corner.
    Drag(place, {place + MVPoint{0.1, 0}});
    EXPECT_EQ(corner(0), before) << "the key at the current time follows";
    EXPECT_NEAR(corner(1000).x, before.x + 0.1, 1e-6);
}

TEST_F(Gestures, WhatMovesOnASlideSnapsByItsPlaceAtTheStart) {
    MVPointParameter& position = Object(1).GetTransform().GetPosition();
    for (const double time : {0, 2000}) position.SetKeyAtTime({0, time / 8000}, time);
    // The distance between the objects is measured at time 0. At 1000 the moving one is seen 0.125
    // lower, where it would not line up with the other.
    const MVPoint way = Place(Object(0)) - Place(Object(1));
    session.showsStoryboard = true;
    session.SetCurrentTime(1000);
    const MVPoint pressed = position.GetValueAtTime(1000);
    // The mouse misses the exact distance by 0.003 and 0.002. Snapping has to remove this rest by
    // comparing the place at the start of the slide, so that both objects end at the same point
    // there.
    Drag(pressed, {pressed + way + MVPoint{0.003, 0.002}});
    EXPECT_EQ(Composition().currentTime, 0);
    EXPECT_NEAR(Place(Object(1)).x, Place(Object(0)).x, 1e-6);
    EXPECT_NEAR(Place(Object(1)).y, Place(Object(0)).y, 1e-6);
}

TEST_F(Gestures, AClickOnOneOfSeveralVerticesSelectsItAlone) {
    auto& shape = static_cast<MVObjectShape&>(Object(0));
    MVVertexPath& path = shape.GetVertexPath();
    StartEditing(session, shape);
    const MVPoint corner = shape.LocalToWorld(*path.GetVertexPoint(1, 0), 0);
    path.SelectAllVertices(true);
    // The press on one of the selected vertices must keep all of them selected, since a drag may
    // follow. Only a release without a drag reduces the selection to the pressed one.
    Drag(corner, {corner + MVPoint{0.1, 0}});
    EXPECT_TRUE(path.IsVertexSelected(0)) << "a drag moves them all";
    Drag(corner + MVPoint{0.1, 0}, {});
    EXPECT_TRUE(path.IsVertexSelected(1) && !path.IsVertexSelected(0));
    path.SelectAllVertices(true);
    Press(corner + MVPoint{0.1, 0});
    gesture.EndForCommand(At(corner + MVPoint{0.1, 0}));
    EXPECT_FALSE(path.IsVertexSelected(0)) << "a command before the release is for the clicked one, too";
}

TEST_F(Gestures, EndingAnEditAfterUndoKeepsLaterSteps) {
    StartEditing(session, Object(0));
    EndEditMode(session);
    Drag({0.4, 0}, {{0.4, 0.2}});
    // The first undo takes back the move, the second one returns to the open path. The edit is
    // thus open again, with steps ahead that can be redone.
    session.Undo();
    session.Undo();
    ASSERT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Vertices);
    // Leaving the path must not record a new step here, since that would discard the steps ahead.
    // The two calls of Redo then bring the move back.
    EndEditMode(session);
    EXPECT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Object);
    session.Redo();
    session.Redo();
    EXPECT_NEAR(Place(Object(1)).y, 0.2, 0.005);
}

TEST_F(Gestures, ADrawingGivenUpAfterUndoTakesNothingElseBack) {
    session.SetTool(MVTool::Polyline);
    // One click makes a shape with a single vertex, which is too little to keep. It is still
    // unfinished while the object next to it gets its two names.
    Drag({0, 0.4}, {});
    for (const char* name : {"a", "b"}) RenameObject(session, Object(1).Serial(), name);
    session.Undo();
    // Giving the drawing up must remove only the shape. Taking back the latest step instead would
    // also remove the name "a", which was given after the drawing.
    EndEditMode(session);
    EXPECT_EQ(Names(), "a, правый");
    // The step of the second name still lies ahead and restores its own state, in which the
    // unfinished shape was present.
    session.Redo();
    EXPECT_EQ(Names(), "Форма 1, b, правый");
}

TEST_F(Gestures, TheEraserWipesAtWhatIsUnderIt) {
    session.commands.Add(ListToolCommands());
    EXPECT_EQ(session.commands.GetDisabledReason(session, kCmdFill), "Select a shape object to use the fill tool");
    Composition().SelectObject(Object(0));
    session.commands.Run(session, kCmdEraser);
    // Object(0) is selected but not under the mouse, so the eraser goes over to what it touches
    // and selects that.
    Drag({0.4, 0}, {{0.42, 0}});
    EXPECT_TRUE(Object(0).erasedDiscs.empty());
    EXPECT_FALSE(Object(1).erasedDiscs.empty());
    EXPECT_TRUE(Object(1).selected && !Object(0).selected);
    // The press is on empty ground. The tool is put down at once, and passing over Object(1) later
    // in the same drag wipes nothing.
    Drag({0, 0}, {{0.4, 0}});
    EXPECT_TRUE(session.GetTool() == MVTool::Select) << "there was nothing to wipe at";

    Object(0).GetTransform().GetPosition().constant = {0.4, 0};
    // Object(0) now lies in front at the same place and is selected, but it ends at 1000. At 2000
    // neither tool may work on it.
    Object(0).duration = 1000;
    Composition().SelectObject(Object(0));
    session.SetCurrentTime(2000);
    const size_t discs = Object(1).erasedDiscs.size();
    session.SetTool(MVTool::Restore);
    Drag({0.4, 0}, {{0.42, 0}});
    EXPECT_EQ(Object(1).erasedDiscs.size(), discs);
    session.SetTool(MVTool::Eraser);
    Drag({0.4, 0}, {{0.42, 0}});
    EXPECT_TRUE(Object(0).erasedDiscs.empty()) << "it isn't seen at this time";
    EXPECT_GT(Object(1).erasedDiscs.size(), discs);
    // Only the first and the last stroke left a step. The one beside everything and the one with
    // the restoring tool changed nothing that could be undone.
    EXPECT_THAT(UndoAll(), ElementsAre("Стирание объекта", "Стирание объекта"));
}

TEST_F(Gestures, TheEraserFollowsTheMouseOnWhatMovesOnASlide) {
    MVPointParameter& position = Object(1).GetTransform().GetPosition();
    for (const double time : {0, 2000}) position.SetKeyAtTime({0, time / 10'000}, time);
    session.showsStoryboard = true;
    session.SetCurrentTime(1000);
    session.SetTool(MVTool::Eraser);
    // At 1000 the object is at a y of 0.1, where the stroke runs. The discs are kept in the
    // object's own units, so the stroke goes through its middle with a y of 0, even if the time
    // jumps to the start of the slide.
    Drag({0, 0.1}, {{0.02, 0.1}});
    ASSERT_GT(Object(1).erasedDiscs.size(), 1U);
    EXPECT_NEAR(Object(1).erasedDiscs.back().centre.y, 0, 1e-6);
}

TEST_F(Gestures, TheEraserLeavesCopiedSlidesAsTheyAre) {
    Composition().duration = 5000;
    LPlainTaskContext task;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.showsStoryboard = true;
    session.SetCurrentTime(1000);
    Composition().SelectObject(Object(1));
    session.SetTool(MVTool::Eraser);
    Drag({0.4, 0}, {{0.42, 0}});
    for (const int64_t time : {0, 1000, 2000}) {
        const auto isErased = [](const MVObject* object) { return !object->erasedDiscs.empty(); };
        // The comparison gives 1 for the slide at 1000 and 0 for the others, so exactly one object
        // is erased there and its copies before and after it are untouched.
        EXPECT_EQ(std::ranges::count_if(Composition().GetVisibleObjectsAt(time), isErased), time == 1000) << time;
    }
}

TEST_F(Gestures, VerticesChangeOnTheCurrentSlideAlone) {
    LPlainTaskContext task;
    Composition().duration = 5000;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.showsStoryboard = true;
    // Counts the vertices of the frontmost object on a slide. It is looked up by time because each
    // slide shows a copy of its own.
    const auto countAt = [&](int64_t time) {
        auto& shape = static_cast<MVObjectShape&>(*Composition().GetVisibleObjectsAt(time)[0]);
        return shape.GetVertexPath().GetVertexCount();
    };
    const size_t count = countAt(0);
    session.SetCurrentTime(1000);
    StartEditing(session, *Composition().GetVisibleObjectsAt(1000)[0]);
    Composition().GetEditedShape()->GetVertexPath().SelectVertex(0);
    // First a vertex is removed on the second slide, then one is added on the third. The path on
    // the first slide is compared after both, as it must share nothing with the copies.
    RemoveSelected(session);
    EXPECT_EQ(countAt(0), count);
    EXPECT_EQ(countAt(1000), count - 1);
    session.SetCurrentTime(2000);
    StartEditing(session, *Composition().GetVisibleObjectsAt(2000)[0]);
    session.SetTool(MVTool::Freeform);
    Drag({0, 0.3}, {});
    EXPECT_EQ(countAt(0), count);
    EXPECT_EQ(countAt(2000), count + 1);
}

TEST_F(Gestures, ThinErasersWipeWithoutGaps) {
    Composition().AppendChild(MVImageSource("", LImageFormat(PixelBGRA32, 4000, 3000)).CreateObject());
    session.SetTool(MVTool::Eraser);
    session.toolSettings.brush.size = 1;
    // Photos count the radius in pixels of their file.
    const struct {
        size_t object;
        MVPoint from;
        double radius;
    } kCases[] = {{1, {0.36, 0}, 0.001}, {2, {0, 0.2}, 0.008}};
    for (const auto& [index, from, radius] : kCases) {
        // The index 2 is the photo appended above. Its stroke starts at (0, 0.2), away from the
        // two circles, so that the photo is what the eraser finds.
        MVObject& object = Object(index);
        object.GetTransform().GetScale().constant = {2, 2};
        Drag(from, {from + MVPoint{0.08, 0}});
        ASSERT_GT(object.erasedDiscs.size(), 1U);
        EXPECT_NEAR(object.erasedDiscs[0].radius, radius, 1e-6) << "as large as the cursor";
        for (size_t i = 1; i < object.erasedDiscs.size(); ++i) {
            // Discs must overlap to leave no gaps. The smaller radius is 0.001, so centres that
            // are less than 0.001 apart still cover the line between them well.
            ASSERT_LT(object.erasedDiscs[i].centre.x - object.erasedDiscs[i - 1].centre.x, 0.001);
        }
    }
}

TEST_F(Gestures, EachToolKeepsItsBrush) {
    // Reads the size after the change of tool, so it shows what SetTool has put into the shared
    // settings.
    const auto brush = [this](MVTool tool) {
        session.SetTool(tool);
        return session.toolSettings.brush.size;
    };
    EXPECT_EQ(brush(MVTool::Eraser), 10);
    session.toolSettings.brush.size = 60;
    EXPECT_EQ(brush(MVTool::Restore), 60) << "this is part of the eraser";
    EXPECT_EQ(brush(MVTool::Pencil), 10);
    EXPECT_EQ(brush(MVTool::Select), 10);
    // The 60 must survive the change to the pencil and to Select, which both have their own 10.
    EXPECT_EQ(brush(MVTool::Eraser), 60);
}

TEST_F(Gestures, TheFillToolChangesAnimatedColors) {
    auto& shape = static_cast<MVObjectShape&>(Object(1));
    // A color with keys hides its constant, so filling has to change the key at the current time.
    // A new constant alone would not be seen.
    shape.GetFillColor().SetKeyAtTime({1, 0, 0}, 0);
    session.toolSettings.fillColor = {0, 0, 1};
    session.SetTool(MVTool::Fill);
    Drag({0.4, 0}, {});
    EXPECT_EQ(shape.GetFillColor().GetValueAtTime(0), (MVColor{0, 0, 1}));
    EXPECT_EQ(shape.GetFillColor().Keys().size(), 1U);
}

TEST_F(Gestures, TheFillToolChangesTheObjectOnTop) {
    Object(0).GetTransform().GetPosition().constant = {0.4, 0};
    Object(0).GetTransform().GetOpacity().constant = 0.5;
    Composition().SelectObject(Object(1));
    session.toolSettings.fillColor = {0, 0, 1};
    session.SetTool(MVTool::Fill);
    Drag({0.4, 0}, {});
    // The tool changes the color and nothing else. The object on top is half transparent, and
    // stays so, but still counts as the one that was clicked, although the other is selected.
    EXPECT_EQ(Object(0).GetTransform().GetOpacity().constant, 0.5);
    EXPECT_EQ(static_cast<MVObjectShape&>(Object(0)).GetFillColor().constant, (MVColor{0, 0, 1}));

    // The square of a character's parent is in front of its body.
    auto& parent = Composition().InsertChild(0, std::make_unique<MVObjectNull>("Персонаж"));
    parent.GetTransform().GetPosition().constant = {0.4, 0};
    session.toolSettings.fillColor = {1, 0, 0};
    Drag({0.4, 0}, {});
    EXPECT_EQ(static_cast<MVObjectShape&>(Object(1)).GetFillColor().constant, (MVColor{1, 0, 0}));
}

TEST_F(Gestures, TheFillToolFillsAnOutlineOverAPicture) {
    Composition().AppendChild(MVImageSource("", LImageFormat(PixelBGRA32, 1600, 900)).CreateObject());
    auto& outline = static_cast<MVObjectShape&>(Object(1));
    // An outline without a fill is hollow in its middle, and the picture shows there. A picture
    // can't take a fill color, so the outline around the click is what is meant.
    outline.fillKind = MVObjectShape::None;
    session.SetTool(MVTool::Fill);
    Drag({0.4, 0}, {});
    EXPECT_EQ(outline.fillKind, MVObjectShape::Solid);
}

TEST_F(Gestures, TheFillToolFillsARingButNoFrameOverAnotherShape) {
    auto& outline = static_cast<MVObjectShape&>(Object(0));
    outline.GetTransform().GetPosition().constant = {0.4, 0};
    // At 0.5 the outline lies inside the other circle, with a radius of 0.05 against 0.1, and is
    // filled like a ring. At 2 it surrounds the circle like a frame, and the click in its middle
    // means the circle, so it stays hollow.
    for (const double size : {0.5, 2.0}) {
        outline.fillKind = MVObjectShape::None;
        outline.GetTransform().GetScale().constant = {size, size};
        session.SetTool(MVTool::Fill);
        Drag({0.4, 0}, {});
        EXPECT_EQ(outline.fillKind, size < 1 ? MVObjectShape::Solid : MVObjectShape::None);
    }
}

TEST_F(Gestures, SmallObjectsThatLieSideBySideAreDraggedTogether) {
    // One point of the view in composition units, so that the distance of the objects is given as
    // it looks on the screen.
    const double point = 1 / view.GetMatrix().a;
    for (const size_t index : {0, 1}) {
        MVTransform& transform = Object(index).GetTransform();
        // The circles become 0.002 by 0.006, so small that their handles lie outside them, and at
        // 18 points apart the handles of one reach the middle of the other.
        transform.GetScale().constant = {0.01, 0.03};
        transform.GetPosition().constant = {static_cast<double>(index) * 18 * point, 0};
    }
    Composition().SelectObjects([](const MVObject&) { return true; });
    // The press is on the middle of one selected object, which has to count more than the
    // neighbour's handle. Both then move, and their scales show that no handle was pulled.
    Drag({0, 0}, {{0, 0.1}});  // a handle of the other one is there
    for (const size_t index : {0, 1}) {
        EXPECT_NEAR(Place(Object(index)).y, 0.1, 0.005);
        EXPECT_EQ(Object(index).GetTransform().GetScale().constant, (MVPoint{0.01, 0.03}));
    }
}

TEST_F(Gestures, SmallObjectsCanBeDraggedBetweenTheirHandles) {
    MVTransform& transform = Object(1).GetTransform();
    // The list holds a small object, lines of either direction and one without any height. With
    // both angles each line is tried flat and upright.
    for (const MVPoint scale : {MVPoint{0.05, 0.02}, {1, 0.001}, {0.001, 1}, {1, 0}}) {
        for (const double angle : {0, 90}) {
            transform.GetScale().constant = scale;
            transform.GetRotation().constant = angle;
            transform.GetPosition().constant = {0.4, 0};
            // The selection is cleared so that the click has to find the object by itself, and not
            // by the frame from the round before.
            Composition().ClearSelection();
            Drag({0.403, 0.003}, {});                                 // thin lines can be clicked beside them
            if (scale.y == 0) Composition().SelectObject(Object(1));  // nothing is drawn there, but its frame is
            EXPECT_TRUE(Object(1).selected) << scale.x << " " << scale.y << " " << angle;
            Drag({0.4, 0}, {{0.4, 0.1}});
            EXPECT_NEAR(Place(Object(1)).y, 0.1, 0.005) << scale.x << " " << scale.y << " " << angle;
            // The comparison is exact. If a handle near the middle had been taken, the scale would
            // have changed instead of the place.
            EXPECT_EQ(transform.GetScale().constant, scale);
        }
    }
}

TEST_F(Gestures, ObjectsTurnWithThePointer) {
    Composition().SelectObject(Object(1));
    const auto rotation = [&] { return Object(1).GetTransform().GetRotation().constant; };
    const MVPoint handle = view.ViewToComposition(PlaceHandle(view, {&Object(1), MVHandle::Turn}));
    // The handle for turning stands above the object, and the mouse takes it to the right of the
    // centre, which is a quarter turn.
    Drag(handle, {{0.6, 0}});
    EXPECT_NEAR(rotation(), 90, 0.5);
    // Starting on the right, the pointer passes below, left, above and right again, and ends
    // below. Each step is a quarter, so 5 * 90 = 450 degrees are added. Looking only at the last
    // direction would give 90.
    Drag({0.45, 0}, {{0.4, 0.05}, {0.35, 0}, {0.4, -0.05}, {0.45, 0}, {0.4, 0.05}}, LKey::Command);
    EXPECT_NEAR(rotation(), 90 + 450, 1) << "all the way round, and not back";
    EXPECT_THAT(UndoAll(), ElementsAre("Повернуть объект", "Повернуть объект"));
}

// The object is at its last key's position. A drag must add a key at the current time instead of moving that one.
TEST_F(Gestures, AnObjectThatRestsGetsAnotherKey) {
    MVObject& object = *Composition().ListObjects().front();
    MVPointParameter& position = object.GetTransform().GetPosition();
    position.SetKeyAtTime({0, 0}, 0);
    position.SetKeyAtTime({0.3, 0.2}, 1000);
    Composition().SelectObject(object);
    Composition().currentTime = 2000;
    // The object rests at the place of its last key, 1000 ms after it. The press has to take the
    // object, which adds a third key at 2000.
    Drag({0.3, 0.2}, {{0.2, 0.2}, {0.1, 0.2}});
    ASSERT_EQ(position.Keys().size(), 3U);
    EXPECT_EQ(position.Keys()[1].value, MVPoint(0.3, 0.2));
}

TEST_F(Gestures, TheMiddleOfAnObjectIsTheObject) {
    // The first object rests between two keys, with handles that reach only in time.
    MVPointParameter &position = Object(0).GetTransform().GetPosition(),
                     &other = Object(1).GetTransform().GetPosition();
    const MVPoint place = position.constant;
    for (const double time : {0, 1000}) position.SetKeyAtTime(place, time).Set(MVKey::Selected);
    // These handles lie at no distance from the key, only at another time. They are drawn nowhere
    // and must not be gripped instead of the object.
    position.Keys()[0].next.time = 300;
    position.Keys()[1].previous.time = -300;
    other.SetKeyAtTime(other.constant, 0);
    Object(0).selected = Object(1).selected = true;
    session.SetCurrentTime(2000);
    Drag(place, {place + MVPoint(0, 0.1)});
    // The drag at 2000 sets a third key. If one of the selected keys had been moved, the place at
    // 500 would have changed as well.
    EXPECT_EQ(position.Keys().size(), 3U);
    EXPECT_NEAR(position.GetValueAtTime(500).y, place.y, 0.005) << "the earlier motion stays";

    session.SetCurrentTime(1000);
    const double before = other.GetValueAtTime(1000).y;
    // Now the current time is exactly that of a key, which is then changed. The second object has
    // no key at this time but has to move by the same 0.1.
    Drag(place, {place + MVPoint(0, 0.1)});
    EXPECT_NEAR(position.GetValueAtTime(1000).y, place.y + 0.1, 0.005);
    EXPECT_NEAR(other.GetValueAtTime(1000).y, before + 0.1, 0.005) << "both move, at a key, too";
}

TEST_F(Gestures, KeysUnderTheirObjectArentHit) {
    MVPointParameter& position = Object(1).GetTransform().GetPosition();
    Composition().SelectObject(Object(1));
    // The current time is whole while the key isn't, so the two differ by 0.6 ms. The object is
    // already a tiny way past the key, which still has to count as lying under it.
    position.SetKeyAtTime({}, 1000.4);  // after a change of speed
    position.SetKeyAtTime({0.5, 0}, 5000);
    session.SetCurrentTime(1001);
    EXPECT_FALSE(HitTestMotionPath(view, At({}).at));
    for (double x = 0.007; x < 0.5; x += 0.007) {  // between equal keys, the place is rounded
        for (const double time : {1000.4, 5000.0}) position.SetKeyAtTime({x, 0}, time);
        EXPECT_FALSE(HitTestMotionPath(view, At({x, 0}).at)) << x;
    }
}

TEST_F(Gestures, TheNearestHandleIsHit) {
    const double points = 1.0 / 900;
    Object(0).GetTransform().GetPosition().constant = {};
    // The centres are 7 points apart, so a press on either one is within reach of both. The
    // nearest has to win, for the middle as well as for a corner.
    Object(1).GetTransform().GetPosition().constant = {7 * points, 0};
    Object(0).selected = Object(1).selected = true;
    for (const int index : {0, 1}) {
        MVObject& object = Object(index);
        const MVPoint middle = object.GetTransform().GetPosition().constant;
        EXPECT_EQ(HitTestHandle(view, At(middle).at, true).object, &object);
        EXPECT_EQ(HitTestHandle(view, At(middle + MVPoint{0.1, 0.1}).at, false).object, &object);
    }
    Object(0).duration = Object(1).duration = 1000;
    // This object keeps the composition long enough for the time 2000, when the two selected ones
    // have ended. Their handles are not shown then and can't be hit.
    Composition().AppendChild(std::make_unique<MVObjectNull>("позже"));
    session.SetCurrentTime(2000);
    EXPECT_FALSE(HitTestHandle(view, At({0.1, 0.1}).at, false)) << "what is seen there now isn't selected";
}

TEST_F(Gestures, AnObjectIsDraggedTwiceByItsMiddle) {
    MVPointParameter& position = Object(0).GetTransform().GetPosition();
    Composition().SelectObject(Object(0));
    position.SetKeyAtTime({}, 0);
    session.SetCurrentTime(1000);
    // This sets a key at 1000, only 0.02 from the one at time 0. The second press is again on the
    // object's middle and must move it, and with it the key at 1000, up to the end of the drag.
    Drag({}, {{0.02, 0}});
    Drag({0.02, 0}, {{0.3, 0.2}});
    EXPECT_NEAR(position.GetValueAtTime(1000).y, 0.2, 0.005) << "not the handle of its new key, which is close";
}

TEST_F(Gestures, TheNearestVisibleKeyIsHit) {
    MVObject &moving = Object(0), &other = Object(1);  // the first one moves to the other
    MVPointParameter& position = moving.GetTransform().GetPosition();
    const double points = 1.0 / 900;
    const MVPoint goal = other.GetTransform().GetPosition().constant;
    for (const MVPoint place : {MVPoint(), {4 * points, 0}, goal}) {
        // The time follows from the number of keys before the call, so the three keys lie at 0,
        // 1000 and 2000.
        position.SetKeyAtTime(place, 1000.0 * static_cast<double>(position.Keys().size()));
    }
    position.SetKeyAtTime({0, 0.3}, 3000);
    session.SetCurrentTime(3000);
    Composition().SelectObject(moving);
    const auto hit = [&](MVPoint at) { return HitTestMotionPath(view, At(at).at).key; };
    // The first two keys are only 4 points apart, so both are within reach of the press. The
    // nearer one counts.
    EXPECT_EQ(hit({4 * points, 0}), position.Keys()[1].id) << "not the one beside it";
    EXPECT_EQ(hit(goal), position.Keys()[2].id);
    other.selected = true;
    // With the other object selected too, a press on it means the object, and the key below gives
    // way. The result 0 stands for no key.
    EXPECT_EQ(hit(goal), 0) << "a drag moves both objects";
    other.selected = false;

    session.SetCurrentTime(1000);
    // The point is 0.03 from the centre of the circle at this time, so it lies on the object
    // itself. A key there can be hit normally, but not on a slide, while the key at (0, 0.3)
    // outside the object stays within reach.
    const MVPoint inside{4 * points, 0.03};
    position.SetKeyAtTime(inside, 2000);
    EXPECT_EQ(hit(inside), position.Keys()[2].id);
    session.showsStoryboard = true;
    EXPECT_EQ(hit(inside), 0) << "a drag inside the object is for the slide that is shown";
    EXPECT_EQ(hit({0, 0.3}), position.Keys()[3].id);
    session.showsStoryboard = false;

    session.SetTool(MVTool::Pencil);
    EXPECT_EQ(hit({}), 0) << "the path is hidden";
    session.SetTool(MVTool::Select);
    // During playback neither the path nor the frame is shown, so both the key and the corner of
    // the object must be out of reach.
    session.GetPlayback().mode = MVPlaybackMode::RealTime;
    session.GetPlayback().Play(Composition(), {.start = 0, .end = 1000});
    EXPECT_EQ(hit({}), 0);
    EXPECT_FALSE(HitTestHandle(view, At(goal + MVPoint{0.1, 0.1}).at, false));
}

TEST_F(Gestures, TextsMoveByTheirTemplates) {
    const auto add = [&](int kind, int64_t duration, bool fits) {
        // Adds a text and returns it. It is inserted in front, so it is Object(0), and it would be
        // null if that weren't a text.
        AddAnimatedText(session, {0.1, 0.2}, {.kind = kind, .duration = duration, .fitsComposition = fits});
        return As<MVObjectText>(&Object(0));
    };
    struct Case {
        int kind;
        MVTextAnimation::Mode mode;
        double first, last;
    };
    // The direction of the progress depends on the kind: typewriter and wave run from 0 to 1,
    // motion from 1 to 0. A wrong direction would let the text disappear instead of coming in.
    for (const Case& c : {Case{MVTextAnimationChoice::Typewriter, MVTextAnimation::Typewriter, 0, 1},
                          Case{MVTextAnimationChoice::Motion, MVTextAnimation::Motion, 1, 0},
                          Case{MVTextAnimationChoice::Wave, MVTextAnimation::Wave, 0, 1}}) {
        MVObjectText* const text = add(c.kind, 2000, false);
        ASSERT_TRUE(text);
        EXPECT_EQ(text->animationMode, c.mode);
        const MVNumberParameter& progress = text->GetTextAnimParam(MVPropertyId::TextAnimation);
        EXPECT_EQ(progress.GetValueAtTime(0), c.first);
        EXPECT_EQ(progress.GetValueAtTime(2000), c.last);
        EXPECT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Text);
    }
    EXPECT_EQ(add(MVTextAnimationChoice::Wave, 90'000, true)->duration, 90'000);
    EXPECT_THAT(UndoAll(), testing::AllOf(testing::SizeIs(4), testing::Each("Добавить анимированный текст")));
    // The text may last longer than the composition, which isn't lengthened for it.
    EXPECT_LT(Composition().duration, 90'000);

    session.showsStoryboard = true;
    const auto addToSlide = [&](int64_t length) {
        // The keys at 0 and 1000 put a motion into the first slide. It must not decide how long
        // the text lasts.
        for (const double slide : {0, 1000}) Object(0).GetTransform().GetPosition().AddKeyAtTime(slide);
        const MVObjectText* const text = add(MVTextAnimationChoice::Typewriter, 3000, false);
        EXPECT_EQ(text->duration, length);
        const auto& progress = text->GetTextAnimParam(MVPropertyId::TextAnimation);
        EXPECT_EQ(progress.GetValueAtTime(static_cast<double>(length)), 1) << "all letters";
    };
    addToSlide(3000);
    session.Undo();
    MVImageSource photo("/a.png", LImageFormat(PixelBGRA32, 1280, 720));
    // A photo of 1000 ms limits the slide, so the text that asks for 3000 gets only 1000. Its
    // letters have to be complete by then, which the check at the end of its length shows.
    Composition().AppendChild(photo.CreateObject()).duration = 1000;
    addToSlide(1000);
}

TEST_F(Gestures, ASlideThatGetsLongerForATextShowsTheRestToItsEnd) {
    session.showsStoryboard = true;
    LPlainTaskContext task;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    AddAnimatedText(session, {}, {.duration = 3000, .fitsComposition = true});
    // The text needs 3000 ms, so its slide grows, and everything else on it has to last as long.
    // Otherwise the text would stand alone at the end.
    for (const MVObject& object : Composition().Objects()) EXPECT_EQ(object.GetEnd(), 3000) << object.GetName();
}

// Extreme sizes and scales must give finite numbers, and nothing may jump.
TEST_F(Gestures, OddObjectsAreEditedLikeOthers) {
    struct Case {
        const char* what;
        void (*prepare)(MVObject& object, MVObject& parent);
    };
    // The parent is turned and scaled unevenly, with a mirrored width, before the object is
    // attached. The way of the mouse then has to be turned back through all of this.
    const auto belongTo = [](MVObject& object, MVObject& parent) {
        parent.GetTransform().GetRotation().constant = 30;
        parent.GetTransform().GetScale().constant = {-2, 0.5};
        object.GetTransform().SetParent(&parent.GetTransform(), 0);
    };
    for (const Case& c : {Case{"parented", belongTo},
                          Case{"flipped",
                               [](MVObject&o, MVObject&) {
                                   o.GetTransform().GetScale().constant = {-1, 1};
                               }},
                          Case{"late", [](MVObject&o, MVObject&) { o.origin = 2000; }},
                          Case{"nothing", [](MVObject&o, MVObject&) { o.GetTransform().GetScale().constant = {}; }}}) {
        MVObject &odd = Object(1), &parent = Object(0);
        c.prepare(odd, parent);
        session.SetCurrentTime(odd.origin);
        Composition().SelectObject(odd);
        // Takes the place at the current time, converted to the object's own time. Place would use
        // time 0, and the late object starts at 2000.
        const auto place = [&] { return odd.LocalToWorld({}, odd.GetLocalTime(Composition().currentTime)); };
        const auto check = [&](const char* doing) {
            for (const MVPoint corner : odd.GetQuadAtTime(odd.GetLocalTime(Composition().currentTime)).corners) {
                EXPECT_TRUE(std::isfinite(corner.x) && std::isfinite(corner.y)) << c.what << ", " << doing;
            }
        };
        const MVPoint before = place();
        session.SetTool(MVTool::Select);
        // The gesture is made directly, since an object with a scale of 0 has nothing painted that
        // a press could hit.
        gesture.Start(std::make_unique<MVMoveObjects>(view, view.CompositionToView(before), odd, &odd));
        gesture.Move(At(before + MVPoint{0.1, 0.05}, LKey::Shift));
        // The move has Shift and the release has not. The object must end at the full way of 0.1
        // and 0.05, so the modifiers at the release decide.
        gesture.Finish(At(before + MVPoint{0.1, 0.05}));
        EXPECT_NEAR(place().x, before.x + 0.1, 0.003) << c.what;
        EXPECT_NEAR(place().y, before.y + 0.05, 0.003) << c.what;
        check("moved");
        for (int grip = 0; grip <= MVHandle::Turn; ++grip) {
            const Point at = PlaceHandle(view, {&odd, grip});
            const MVPoint anchor = place();
            // The anchor can only be gripped with Command, the other handles without it. The mouse
            // goes away and returns to the start, so the object must come back to its place
            // however odd its scale is.
            gesture.Start(PressWithSelectTool(view, {at, grip == MVHandle::Anchor ? LKey::Command : 0U}));
            gesture.Move({{at.x + 30, at.y - 20}});
            gesture.Move({at});
            gesture.Finish({at});
            check("gripped");
            EXPECT_NEAR(place().x, anchor.x, 0.01) << c.what << grip;
        }
        for (const MVTool tool : {MVTool::Eraser, MVTool::Restore, MVTool::Fill}) {
            session.SetTool(tool);
            // A stroke over an object without any size must not divide by that size, or its
            // corners would no longer be finite.
            Drag(place(), {place() + MVPoint{0.02, 0.02}});
            check("painted");
        }
        while (session.GetUndoSteps().CanUndo()) session.Undo();
    }
}

TEST_F(Gestures, TheAnchorMovesUnderTheObject) {
    MVTransform& transform = Object(1).GetTransform();
    transform.GetScale().constant = {2, 1};
    Composition().SelectObject(Object(1));
    const MVQuad before = Object(1).GetQuadAtTime(0);
    Drag({0.4, 0}, {{0.5, 0.05}}, LKey::Command);
    // The mouse goes 0.1 to the right, but the object is scaled to twice its width, so the anchor
    // moves by 0.05 in its own units. The position makes up for it, and the corner stays.
    EXPECT_NEAR(transform.GetAnchor().constant.x, 0.05, 0.002);
    EXPECT_NEAR(Object(1).GetQuadAtTime(0).corners[2].x, before.corners[2].x, 1e-9);
}

TEST_F(Gestures, AnAreaSelectsWhatItTouches) {
    // The area ends at 0.35, and the circle begins at 0.3. Touching is enough, it need not lie
    // inside completely.
    Drag({0.1, 0.3}, {{0.35, -0.3}});
    EXPECT_TRUE(Object(1).selected && !Object(0).selected);
    Drag({-0.2, 0.3}, {{-0.35, -0.3}}, LKey::Shift);
    EXPECT_TRUE(Object(1).selected && Object(0).selected);
    // The area first touches the object and then shrinks away from it. Without Shift the old
    // selection doesn't count either, so nothing remains.
    Drag({0.1, 0.3}, {{0.35, -0.3}, {0.2, 0.2}});
    EXPECT_TRUE(Composition().GetSelectedObjects().empty());

    Object(0).GetTransform().GetPosition().constant = {-1.2, 0};  // out of sight
    // The area reaches to -2 and covers the object at -1.2, but that lies beyond the edge of the
    // picture and must not be selected unseen.
    Drag({0, 0.3}, {{-2, -0.3}});
    EXPECT_TRUE(Composition().GetSelectedObjects().empty());

    StartEditing(session, Object(1));
    const MVVertexPath& path = static_cast<MVObjectShape&>(Object(1)).GetVertexPath();
    Drag({0.2, 0.2}, {{0.6, -0.2}, {0.6, 0.05}});
    // At first the area covers all four vertices. Pulled back to a y of 0.05 to 0.2, it holds only
    // the lowest one at (0.4, 0.1), which has the index 2.
    EXPECT_THAT(path.GetSelection(), ElementsAre(0, 0, 1, 0)) << "it lets go what it has left";
    Drag({0.2, 0.2}, {{0.35, -0.2}});
    EXPECT_THAT(path.GetSelection(), ElementsAre(0, 0, 0, 1)) << "another one begins anew";
}

TEST_F(Gestures, NoAnimationIsOfferedForACaptionWhosePhotoHasJustFadedIn) {
    int questions = 0;
    const LConnection asked = session.requests.Take<editor::AskUser>([&](const editor::AskUser&) { ++questions; });
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 8000;
    for (const char* name : {"a", "b"}) {
        MVImageSource photo(name, LImageFormat(PixelBGR24, 1600, 900));
        // Each photo goes in front, so Object(0) is "b", which follows "a" at 4000.
        MVObject& shown = Composition().InsertChild(0, photo.CreateObject());
        shown.duration = 4000;
        if (*name == 'b') shown.origin = 4000;
    }
    // The photo fades in during its first 1000 ms. The current time below, 5000, is the moment at
    // which this ends, and the caption is dragged there.
    for (const double time : {0, 1000}) Object(0).GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    MVObject& caption = Composition().InsertChild(0, std::make_unique<MVObjectShape>("титр"));
    // The caption lasts as long as its photo, from 4000 to 8000, so 5000 is not its first moment.
    // Still nobody may be asked whether to animate it.
    caption.origin = caption.duration = 4000;
    static_cast<MVObjectShape&>(caption).GetVertexPath().SetRectangle(-0.1, -0.1, 0.2, 0.2);
    session.SetCurrentTime(5000);
    Drag({0, 0}, {{0.3, 0.2}});
    EXPECT_EQ(questions, 0);
    EXPECT_NEAR(Place(caption).y, 0.2, 0.002);
}

TEST_F(Gestures, AnimationIsOfferedOnceAndThenFollowsTheKeys) {
    int questions = 0;
    // This handler stands for a user who agrees. The connection has to be kept, or the questions
    // would no longer arrive here.
    const LConnection asked = session.requests.Take<editor::AskUser>([&](const editor::AskUser& question) {
        ++questions;
        *question.answer = true;
    });
    Drag({0.4, 0}, {{0.3, 0.2}});
    EXPECT_EQ(questions, 0) << "at the first moment";
    session.SetCurrentTime(1000);
    Drag({0.3, 0.2}, {{0.6, 0.2}});
    // This drags another object at the same time. The answer from the drag before holds for it, so
    // no second question comes.
    Drag({-0.4, 0}, {{-0.5, 0}});
    EXPECT_EQ(questions, 1);

    Composition().SelectObject(Object(1));
    const MVPointParameter& position = Object(1).GetTransform().GetPosition();
    // Agreeing gives two keys: the old place at 0 and the new one at 1000. Without the first one,
    // the object would stand at the new place from the beginning.
    ASSERT_EQ(position.Keys().size(), 2U);
    Drag(position.Keys()[0].value, {{0, 0.4}});
    EXPECT_NEAR(position.GetValueAtTime(0).y, 0.4, 0.002) << "a key is moved on the way that they make";
    EXPECT_NEAR(position.GetValueAtTime(1000).x, 0.6, 0.002);

    // The motion path follows the handles of its keys.
    const MVPointParameter::Key& first = position.Keys()[0];
    const MVPoint handle = first.value + first.next.value;
    ASSERT_NE(handle, first.value);
    Drag(handle, {{0, -0.2}});
    // A handle is kept relative to its key. The mouse ends at a y of -0.2 and the key is at 0.4,
    // so -0.6 is stored.
    EXPECT_NEAR(position.Keys()[0].next.value.y, -0.6, 0.003);
    EXPECT_LT(position.GetValueAtTime(500).y, 0.2);
}

TEST_F(Gestures, NoAnimationIsOfferedForWhatHasJustEnded) {
    int questions = 0;
    const LConnection asked = session.requests.Take<editor::AskUser>([&](const editor::AskUser&) { ++questions; });
    // One object ends at the very moment at which the other begins. Both are selected and moved,
    // but at a start or an end there is nothing to animate between.
    Object(0).duration = Object(1).origin = 1000;
    session.SetCurrentTime(1000);
    Composition().SelectObjects([](const MVObject&) { return true; });
    Drag({0.4, 0}, {{0.3, 0.2}});
    EXPECT_EQ(questions, 0);
    EXPECT_NEAR(Place(Object(0)).y, 0.2, 0.002);
}

TEST(SnapToQuads, FindsCornersThenEdges) {
    const MVQuad box(MVRectangle{0, 0, 1, 1});
    // The last value is the reach of the snapping. The result is the way by which the points
    // should be moved, and it is zero if nothing is near enough.
    const auto snap = [&](std::vector<MVPoint> points) { return SnapToQuads(points, {&box, 1}, 0.1); };
    EXPECT_EQ(snap({{0.05, -0.05}, {0.5, 0.01}}), (MVPoint{-0.05, 0.05})) << "a corner, though an edge is nearer";
    EXPECT_EQ(snap({{0.5, 0.0625}}), (MVPoint{0, -0.0625}));
    EXPECT_EQ(snap({{0.5, 0.5}}), MVPoint());
    // Each point is near another edge: one is 0.0625 below the upper edge, the other 0.0625 left
    // of the right one. The two corrections are independent and combine to a single move.
    const MVPoint both = snap({{0.5, 0.0625}, {0.9375, 0.5}});
    EXPECT_NEAR(both.x, 0.0625, 1e-9) << "each on an edge of its own";
    EXPECT_NEAR(both.y, -0.0625, 1e-9);
}

TEST_F(Gestures, ScalingAMovingObjectLetsNothingDrift) {
    MVObject& circle = Object(1);
    MVPointParameter& position = circle.GetTransform().GetPosition();
    position.AddKeyAtTime(0).value = {-0.5, 0};
    for (const double time : {500, 900}) position.AddKeyAtTime(time).value = {0.1, 0};
    Composition().SelectObject(circle);
    // The scale has no keys, so scaling at 700 changes the size at all times. To keep the opposite
    // edge in place, every position key has to be corrected, not only the place at the current
    // time.
    session.SetCurrentTime(700);
    const auto getLeft = [&](double time) { return GetFramePoint(circle.GetQuadAtTime(time), OppositeGrip(4)).x; };
    const std::vector<double> before = {getLeft(0), getLeft(600), getLeft(700)};
    // The handler leaves the answer as it is, which declines the animation.
    const LConnection asked = session.requests.Take<editor::AskUser>([](const editor::AskUser&) {});  // "Не включать"
    const MVPoint handle = GetFramePoint(circle.GetQuadAtTime(700), 4);
    Drag(handle, {handle + MVPoint{0.2, 0}});
    EXPECT_NE(circle.GetTransform().GetScale().constant.x, 1);
    // The times cover the start, a rest between two keys and the current moment. At none of them
    // may the fixed edge move.
    EXPECT_THAT((std::vector{getLeft(0), getLeft(600), getLeft(700)}),
                testing::Pointwise(testing::DoubleNear(1e-6), before));
}

TEST_F(Gestures, ScalingAnEasedObjectLeavesItsFlight) {
    MVTransform& circle = Object(1).GetTransform();
    for (const double time : {0, 1000}) circle.GetPosition().SetKeyAtTime({time / 1000 - 0.5, 0}, time);
    // Easing makes the values between the keys depend on the handles too. A new key in the middle
    // of the flight would change them, even at times when the size doesn't change.
    for (MVKey& key : circle.GetPosition().KeyList()) circle.GetPosition().SetEaseHandles(key);
    // The scale has its first key at 400. At 200 and 300 the drag at 1000 can't have changed the
    // size, so the place must be the same as before, too.
    for (const double time : {400, 1000}) circle.GetScale().SetKeyAtTime({time / 1000, time / 1000}, time);
    const std::vector before = {circle.GetPosition().GetValueAtTime(200).x, circle.GetPosition().GetValueAtTime(300).x};
    Composition().SelectObject(Object(1));
    session.SetCurrentTime(1000);
    const MVPoint handle = GetFramePoint(Object(1).GetQuadAtTime(1000), 2);
    Drag(handle, {handle + MVPoint{0.1, 0.1}});
    EXPECT_NEAR(circle.GetPosition().GetValueAtTime(200).x, before[0], 1e-6);
    EXPECT_NEAR(circle.GetPosition().GetValueAtTime(300).x, before[1], 1e-6);
}

TEST_F(Gestures, ARollingObjectStaysWhereScalingLeavesIt) {
    MVObject& circle = Object(1);
    for (const double time : {0, 1000}) {
        circle.GetTransform().GetPosition().SetKeyAtTime({time / 2000, 0}, time);
        // One full turn in 1000 ms, so the object is turned by 180 degrees at 500. Corrections
        // that suit other angles must not spoil the place at this moment.
        circle.GetTransform().GetRotation().SetKeyAtTime(time * 0.36, time);
    }
    Composition().SelectObject(circle);
    session.SetCurrentTime(500);
    const LConnection asked = session.requests.Take<editor::AskUser>([](const editor::AskUser&) {});  // "Не включать"
    const MVQuad before = circle.GetQuadAtTime(500);
    // The corner is pulled outwards by the whole diagonal, which doubles the frame while the
    // opposite corner stays.
    const MVPoint pulled = before.corners[0] + (before.corners[0] - before.corners[2]);
    Drag(before.corners[0], {pulled});
    const MVQuad after = circle.GetQuadAtTime(500);
    EXPECT_NEAR(after.corners[0].x, pulled.x, 0.005);
    EXPECT_NEAR(after.corners[2].x, before.corners[2].x, 0.005);
    EXPECT_NEAR(after.corners[2].y, before.corners[2].y, 0.005);
}

TEST_F(Gestures, ChangesAtOneTimeLeaveTheOthersAlone) {
    // Looked up at each call, since the test undoes steps in between and goes on with the same
    // object.
    const auto transform = [&]() -> MVTransform& { return Object(1).GetTransform(); };
    const auto getCorner = [&] { return Object(1).GetQuadAtTime(0).corners[0]; };
    Composition().SelectObject(Object(1));
    transform().GetScale().SetKeyAtTime({1, 1}, 0);
    transform().GetScale().SetKeyAtTime({2, 2}, 1000);
    session.SetCurrentTime(1000);
    const MVPoint before = getCorner();
    // At 1000 the frame reaches from (0.2, -0.2) to (0.6, 0.2). Pulling its corner to (0.8, 0.4)
    // makes it 0.6 wide instead of 0.4, so the scale goes from 2 to 3.
    Drag(GetFramePoint(Object(1).GetQuadAtTime(1000), 2), {{0.8, 0.4}});
    // The scale has keys, so only the size at 1000 changes. The move that keeps the opposite
    // corner in place has to be limited to that time as well, or the first frame would shift.
    EXPECT_EQ(getCorner(), before) << "the handle also moves the object";
    EXPECT_GT(transform().GetScale().GetValueAtTime(1000).x, 2.5);
    session.Undo();
    EXPECT_FALSE(transform().GetPosition().HasKeys());

    transform().GetPosition().SetKeyAtTime({0.4, 0}, 0);
    transform().GetPosition().SetKeyAtTime({0.4, 0}, 1000);
    Drag({0.4, 0}, {{0.5, 0}}, LKey::Command);
    // The position has keys, so the anchor gets keys too: one keeps the old value at the start,
    // the other holds the new one at 1000. A constant anchor would move the object at time 0.
    EXPECT_EQ(transform().GetAnchor().Keys().size(), 2U);
    EXPECT_EQ(getCorner(), before);
    session.Undo();
    EXPECT_FALSE(transform().GetAnchor().HasKeys());
}
