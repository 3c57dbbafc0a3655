// Tools and their gestures, from press to release, without a window.
#include "canvas/tools/tools.h"
#include "tests/editor/editor_test.h"

using platform::Point;
using testing::ElementsAre;

class Gestures : public EditorSessionTest {
protected:
    // With the tool that is chosen, between places in composition units.
    void Drag(MVPoint from, std::initializer_list<MVPoint> to, uint32_t modifiers = 0) {
        Press(from, modifiers);
        for (const MVPoint place : to) gesture.Move(At(place, modifiers));
        gesture.Finish(At(std::size(to) ? *(std::end(to) - 1) : from, modifiers));
    }
    void Press(MVPoint at, uint32_t modifiers = 0) {
        gesture.Start(FindTool(session.GetTool()).press(view, At(at, modifiers)));
    }
    MVPointer At(MVPoint place, uint32_t modifiers = 0) const { return {view.ToCanvas(place), modifiers}; }

    MVPoint Place(const MVObject& object) { return object.LocalToWorld({}, 0); }

    MVCanvasView view{session, {1600, 900}};
    MVGestureHolder gesture{session};
};

TEST_F(Gestures, ShapesAreDrawnOneAtATime) {
    const auto bounds = [&] {
        const MVQuad quad = object(0).GetQuadAtTime(0);
        return MVRectangle{quad.corners[0].x, quad.corners[0].y, quad.corners[2].x, quad.corners[2].y};
    };
    session.SetTool(MVTool::Rectangle);
    Drag({0.2, 0.3}, {{0.5, 0.5}, {-0.2, -0.1}});
    EXPECT_NEAR(bounds().left, -0.2, 0.005);
    EXPECT_NEAR(bounds().bottom, 0.3, 0.005);
    EXPECT_TRUE(session.GetTool() == MVTool::Select);

    session.SetTool(MVTool::Ellipse);
    Drag({0, 0}, {});
    EXPECT_NEAR(bounds().Width(), 0.25 * 16 / 9, 0.001);
    EXPECT_EQ(scene().GetSelectedObjects().size(), 1U);
    EXPECT_THAT(undoAll(), ElementsAre("Добавить эллипс", "Добавить прямоугольник"));
}

TEST_F(Gestures, ObjectsAreSelectedAndMoved) {
    // The second one belongs to the first, which is twice as large as it was, and has a key.
    MVObject &parent = object(0), &child = object(1);
    parent.GetTransform().GetScale().constant = {2, 2};
    child.GetTransform().SetParent(&parent.GetTransform(), 0);
    child.GetTransform().GetPosition().SetKeyAtTime(child.GetTransform().GetPosition().constant, 0);

    Drag({0.4, 0}, {{0.9, 0.1}, {0.3, 0.25}});
    EXPECT_TRUE(child.selected && !parent.selected);
    EXPECT_NEAR(Place(child).x, 0.3, 0.005);
    EXPECT_NEAR(Place(child).y, 0.25, 0.005);
    EXPECT_EQ(child.GetTransform().GetPosition().Keys().size(), 1U);

    Drag({-0.4, 0}, {}, LKey::Shift);
    Drag({-0.4, 0}, {{-0.4, -0.1}});
    EXPECT_NEAR(Place(parent).y, -0.1, 0.005);
    EXPECT_NEAR(Place(child).y, 0.15, 0.005) << "it comes along, and only once";
    Drag({0, 0.45}, {});
    EXPECT_TRUE(scene().GetSelectedObjects().empty());
    EXPECT_THAT(undoAll(), ElementsAre("Переместить объект", "Переместить объект")) << "clicks are no steps";
}

TEST_F(Gestures, UndoEndsThem) {
    for (const MVTool tool : {MVTool::Select, MVTool::Rectangle}) {
        session.SetTool(tool);
        Press({0.4, 0});
        gesture.Move(At({0.2, 0.2}));
        session.Undo();
        EXPECT_FALSE(gesture);
        gesture.Move(At({0, 0}));
        gesture.Finish(At({0, 0}));
        EXPECT_EQ(names(), "левый, правый");
        EXPECT_NEAR(Place(object(1)).x, 0.4, 1e-9);
        EXPECT_FALSE(session.GetUndoSteps().CanUndo());
    }
}
