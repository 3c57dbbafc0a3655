/*
 * Puts a canvas display into a real window and checks what it paints, what lies under the pointer
 * and what the mouse does to the composition. The fixture is the window itself and owns the
 * session, whose composition the tests change directly. Pictures are read by painting the display
 * into an image in memory. Input comes from scripts passed to Drive, which hand work for the main
 * thread to onMain. Frames may be finished later than they are asked for, so tests wait for a
 * colour where they need a new one.
 */
#include "canvas/canvas_display.h"

#include <gmock/gmock.h>

#include "corelib/settings/variants.h"
#include "editor/messages.h"
#include "editor/slides/slides.h"
#include "gui/windows/window.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "paint/image_painter.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "project/media_backend.h"
#include "tests/support/drive_window.h"

using platform::Driver;
using platform::Point;

namespace {

enum ControlId { kDisplay = 1 };

struct Display : MVCanvasDisplay {
    using MVCanvasDisplay::MVCanvasDisplay;
    using MVCanvasDisplay::OnLButtonDblClk;
    void Paint(LPaintContext& context) override {
        ++paints;
        MVCanvasDisplay::Paint(context);
    }
    // Pixel() paints through this class as well and adds to the count.
    int paints = 0;
};

// A video that needs some time for each frame. All pixels of a frame have the same colour.
class SlowVideo : public LMediaSource, public MVMediaBackend {
public:
    SlowVideo() {
        format_ = LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9), 25);
        // From here on this object opens the videos, whatever their name, until its destructor
        // removes it.
        SetMediaBackend(this);
    }
    ~SlowVideo() override { SetMediaBackend(nullptr); }
    // Returns itself, so all videos share one colour, delay and hold. As a counted reference is
    // made from `this`, the object has to be created with MakeCounted.
    LMediaSourceRef OpenVideo(const std::string&) override { return this; }
    // First waits for the delay, then for as long as the test holds the frame. Without the look at
    // ShouldStop, a cancelled task would wait until the test lets go.
    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t) override {
        task.Sleep(delay);
        while (isHeld && !task.ShouldStop()) task.Sleep(1);
        frame.image.Create(format_);
        frame.image.Fill(color);
        return true;
    }
    bool Seek(int64_t) override { return true; }
    bool IsAtEnd() const override { return false; }

    // These are atomic because the test changes them while a frame may be in the making on another
    // thread.
    std::atomic<uint32_t> color = 0xFF0000FF;
    std::atomic<int> delay = 0;  // in milliseconds
    std::atomic<bool> isHeld = true;
};

class CanvasDisplay : public testing::Test, public LWindow {
protected:
    // The order counts: Composition() dereferences what the session holds, so the project comes
    // first, and the display is attached before its rectangle is set by its id.
    CanvasDisplay() {
        session.CreateProject();
        // Painted as 0xFFFF0000, the red that tests take as a sign that nothing else is there.
        Composition().backgroundColor = {1, 0, 0};
        CreateNativeWindow({320, 200}, platform::Window::Titled);
        display.Attach(*this, kDisplay);
        SetControlRect(kDisplay, {0, 0, 320, 200});
        ShowModeless(nullptr, LPlacement::OnScreen);
    }
    // The window is destroyed here, while `display` and `session` still exist; members go after
    // the body.
    ~CanvasDisplay() override { DestroyWindow(); }

    MVSourceComposition& Composition() { return *session.GetComposition(); }

    // Paints at once into a new image of the size of the view, so it also works while the window
    // is hidden. The coordinates are pixels of the view and must be inside 320 x 200.
    uint32_t Pixel(int x, int y) {
        LImageBuffer image(PixelBGRA32, 320, 200);
        display.Paint(LImagePainter(image).Context());
        return image.Row<uint32_t>(y)[x];
    }

    // Waits until the pixel has that colour.
    bool Shows(uint32_t color, int x, int y = 100) {
        // The event loop runs between the tries, so that a finished frame can arrive.
        for (int tries = 0; tries < 500; ++tries) {
            if (Pixel(x, y) == color) return true;
            platform::runOnce(0.01);
        }
        return false;
    }

    void Drive(const std::function<void(Driver&)>& script) { DriveWindow(*this, script); }

    const platform::App app{"canvas_tests"};
    MVEditorSession session;
    Display display{session};
};

}  // namespace

TEST_F(CanvasDisplay, IsPaintedOnceForEachChange) {
    Drive([&](Driver& user) {
        // On a busy machine, a frame may arrive late, which causes another paint.
        for (int tries = 0; tries < 50 && display.paints != 1; ++tries) {
            // Paints that are still due from before must be over when the count is set to zero.
            user.settle();
            display.paints = 0;
            user.onMain([&] {
                // All five calls are made in one go on the main thread, so the loop can't paint
                // between them and they have to share a paint.
                for (int i = 0; i < 5; ++i) display.Rerender();
            });
            user.settle();
            EXPECT_GT(display.paints, 0);
        }
        EXPECT_EQ(display.paints, 1);
    });
}

TEST_F(CanvasDisplay, TheWheelZoomsAroundThePointer) {
    Drive([&](Driver& user) {
        // The large steps run into the limits of the zoom; the last one goes so far down that the
        // final value is exactly the lower limit.
        for (const double notches : {1.0, 1.0, -1.0, 30.0, 200.0, -500.0}) {
            // Away from the middle at 160, 100, where zooming around the centre would give the
            // same result.
            const Point at = {70, 150};
            const MVPoint before = display.GetCanvasView().ViewToComposition(at);
            user.wheel({.tag = kDisplay, .at = at}, 0, notches);
            const MVPoint after = display.GetCanvasView().ViewToComposition(at);
            EXPECT_NEAR(before.x, after.x, 1e-9);
            EXPECT_NEAR(before.y, after.y, 1e-9);
            EXPECT_TRUE(Composition().viewZoom >= 0.015 && Composition().viewZoom <= 100) << Composition().viewZoom;
        }
        EXPECT_EQ(Composition().viewZoom, 0.015);
    });
}

TEST_F(CanvasDisplay, HighlightsWhatComesUnderTheRestingPointer) {
    // Two shapes at the same place, one after the other: the first is visible until 1000, the
    // second from then until 2000.
    for (const int64_t start : {0, 1000}) {
        auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetRectangle(0.1, 0.1, 0.3, 0.3);
        shape.inPoint = start;
        shape.duration = 1000;
    }
    const auto objects = Composition().ListObjects();
    Drive([&](Driver& user) {
        // The rectangle starts at 0.1 and is 0.3 wide, so 0.3 is inside. From here on the pointer
        // rests.
        user.moveTo({.tag = kDisplay, .at = display.GetCanvasView().CompositionToView({0.3, 0.3})});
        EXPECT_EQ(session.GetHoveredObject(), objects[0]->Serial());
        user.onMain([&] { session.SetCurrentTime(1500); });
        EXPECT_EQ(session.GetHoveredObject(), objects[1]->Serial());
        user.onMain([&] {
            // Moves the shape, about 54 pixels wide, out from under the pointer. A plain field
            // tells nobody that it changed, hence the notification.
            Composition().viewOffset = {200, 0};
            session.Notify({MVChange::View});
        });
        EXPECT_EQ(session.GetHoveredObject(), 0);
    });
}

TEST_F(CanvasDisplay, TheMiddleButtonMovesTheView) {
    Drive([&](Driver& user) {
        user.press({.tag = kDisplay, .at = Point{50, 50}}, 2);
        user.moveTo({.tag = kDisplay, .at = Point{60, 55}});
        // Above the window: a drag is followed beyond the edge.
        user.moveTo({.tag = kDisplay, .at = Point{20, -70}});
        user.releaseButton();
        user.moveTo({.tag = kDisplay, .at = Point{90, 90}});
        // Last point of the drag minus the first: 20 - 50 and -70 - 50. The step in between leaves
        // no trace, nor does the move after the release.
        EXPECT_EQ(Composition().viewOffset, (MVPoint{-30, -120}));
    });
}

TEST_F(CanvasDisplay, ADoubleClickOpensASelectedShape) {
    auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    shape.GetTransform().GetPosition().constant = {};
    shape.GetVertexPath().SetRectangle(0, 0, 0.5, 0.5);
    Drive([&](Driver& user) {
        const platform::Target place = {.tag = kDisplay, .at = display.GetCanvasView().CompositionToView({0.1, 0.1})};
        // If the double click is needed, one click leaves the object selected as a whole;
        // otherwise one click already opens its vertices. Two clicks open them either way.
        for (const bool isNeeded : {true, false}) {
            SetSplitVariant("MORVANEDoubleclicktoedittexton", "MORVANEDoubleclicktoedittextoff", isNeeded);
            // Back to the whole object, as the round before ended among the vertices.
            Composition().SelectObject(*Composition().ListObjects()[0]);
            user.click(place);
            EXPECT_EQ(Composition().GetSelectionMode() == MVSelectionMode::Vertices, !isNeeded);
            user.click(place, 0, 0, 2);
            EXPECT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Vertices);
        }

        // A drag may begin as soon as a double click.
        Composition().SelectObject(*Composition().ListObjects()[0]);
        // The handler is called directly, so no release follows it and the next move counts as a
        // drag.
        user.onMain([&] { display.OnLButtonDblClk(*place.at); });
        user.moveTo({.tag = kDisplay, .at = *place.at + Point{0, 50}});
        user.releaseButton();
        EXPECT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Object);
        // 50 pixels are about 0.28 of the composition, at 180 pixels per unit.
        EXPECT_GT(Composition().ListObjects()[0]->GetTransform().GetPosition().constant.y, 0.1);
    });
}

TEST_F(CanvasDisplay, ADoubleClickKeepsATextOpenThatWasElsewhere) {
    Composition().SelectObject(Composition().AppendChild(std::make_unique<MVObjectText>()), MVSelectionMode::Text);
    Drive([&](Driver& user) { user.onMain([&] { display.OnLButtonDblClk({5, 5}); }); });
    EXPECT_EQ(Composition().GetSelectionMode(), MVSelectionMode::Text);
}

TEST_F(CanvasDisplay, TheMenuIsThatOfTheObjectOnTop) {
    // The connection is kept in a variable so that the request has a handler while the menu is
    // open.
    const LConnection asked = session.requests.Take<editor::AskWhetherUnfolded>([](const auto&) {});
    for (const char* name : {"Фото", "Надпись"}) {
        // Index 0 is the front, so the second shape covers the first.
        auto& shape = Composition().InsertChild(0, std::make_unique<MVObjectShape>(name));
        shape.GetVertexPath().SetRectangle(-0.3, -0.3, 0.6, 0.6);
    }
    // Selects the covered shape. The menu must still act on the one in front, so that deleting
    // leaves the first.
    Composition().SelectObject(*Composition().ListObjects()[1]);
    Drive([&](Driver& user) {
        user.click({.tag = kDisplay, .at = display.GetCanvasView().CompositionToView({0.1, 0.1})}, 1);
        user.pick("Удалить");
    });
    ASSERT_EQ(Composition().ListObjects().size(), 1U);
    EXPECT_EQ(Composition().ListObjects()[0]->GetName(), "Фото");
}

TEST_F(CanvasDisplay, VerticesAreReshapedOnTheCurrentSlideAlone) {
    auto& circle = Composition().AppendChild(std::make_unique<MVObjectShape>("Круг"));
    circle.GetVertexPath().SetEllipse({0, 0}, 0.3, 0.3);
    circle.duration = Composition().duration;
    LPlainTaskContext task;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.showsStoryboard = true;
    // The edit is made at this time; the slides at 0 and 2000 must keep their curves.
    session.SetCurrentTime(1000);
    Composition().SelectObject(circle, MVSelectionMode::Vertices);
    const MVPoint vertex = *circle.GetVertexPath().GetVertexPoint(0, 0);
    Drive([&](Driver& user) {
        user.click({.tag = kDisplay, .at = display.GetCanvasView().CompositionToView(vertex)}, 1);
        user.pick("Удалить контрольные точки");
    });
    for (const int64_t time : {0, 1000, 2000}) {
        auto& shape = static_cast<MVObjectShape&>(*Composition().GetVisibleObjectsAt(time).at(0));
        // The path expects the time of the object, not that of the composition.
        const MVPathVertex first = shape.GetVertexPath().GetValueAtTime(shape.GetLocalTime(time))[0];
        // A vertex of a circle has handles away from its point. Removing the control points puts
        // them onto it, which may be seen at 1000 alone.
        EXPECT_EQ(first.after != first.point, time != 1000) << time;
    }
}

class CanvasDisplayOnSlides : public CanvasDisplay, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(, CanvasDisplayOnSlides, testing::Bool());

TEST_P(CanvasDisplayOnSlides, AShapeTurnsIntoTheNextOneThoughThatGetsAVertex) {
    auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("Капля"));
    shape.GetVertexPath().SetRectangle(-0.1, -0.1, 0.2, 0.2);
    shape.duration = Composition().duration;
    LPlainTaskContext task;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.showsStoryboard = true;
    session.SetCurrentTime(1000);
    const bool hasOtherColour = GetParam();  // then it is divided between the slides
    if (hasOtherColour) MVEdit(session, "").KeepOnSlide(shape);
    Composition().SelectObject(*Composition().GetVisibleObjectsAt(1000).at(0), MVSelectionMode::Vertices);
    // Points on the vertical middle line; y grows downwards, so 0.1 is on the lower edge of the
    // rectangle.
    const auto at = [&](double y) { return display.GetCanvasView().CompositionToView({0, y}); };
    Drive([&](Driver& user) {
        user.click({.tag = kDisplay, .at = at(0.1)}, 1);
        user.pick("Добавить вершину");
        // The new vertex is pulled from the edge to 0.3, which makes this slide's shape reach
        // lower than the one before.
        user.drag({.tag = kDisplay, .at = at(0.1)}, {.tag = kDisplay, .at = at(0.3)});
    });
    const auto getBottom = [&](int64_t time) {
        // Corner 2 is at the bottom, so its y tells how far down the shape reaches.
        return Composition().GetVisibleObjectsAt(time).at(0)->GetQuadAtTime(static_cast<double>(time)).corners[2].y;
    };
    EXPECT_NEAR(getBottom(0), 0.1, 0.01);
    // Halfway between the slides the edge is halfway between 0.1 and 0.3, though one path has four
    // vertices and the other five.
    EXPECT_NEAR(getBottom(500), 0.2, 0.05);
    EXPECT_NEAR(getBottom(1000), 0.3, 0.01);
}

TEST_F(CanvasDisplay, CornersBecomeRoundWithoutALoop) {
    SetSplitVariant("MORVANEConvertvertexon", "MORVANEConvertvertexoff", true);
    auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("Рамка"));
    MVVertexPath& path = shape.GetVertexPath();
    // An outer square with vertices 0 to 3 and an inner one with vertices 4 to 7.
    for (const double size : {0.3, 0.1}) {
        for (const MVPoint p : {MVPoint{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) path.AddVertex(p * size);
    }
    path.openPath = false;
    // The entry at index 3 closes the outer square there, so vertex 4 starts a figure of its own.
    path.figureEnds = {0, 0, 0, MVPathLayout::Closed};
    Composition().SelectObject(shape, MVSelectionMode::Vertices);
    // The handle continues the edge before the vertex by half its length. Vertex 2 at 0.3, 0.3
    // comes after 0.3, -0.3, which gives 0.3, 0.6. Vertex 4 at -0.1, -0.1 must take vertex 7 at
    // -0.1, 0.1 as the one before, not vertex 3 of the outer square, which would give 0, -0.3.
    const std::pair<size_t, MVPoint> cases[] = {{2, {0.3, 0.6}}, {4, {-0.1, -0.2}}};  // the last one begins the hole
    Drive([&](Driver& user) {
        for (const auto& [vertex, after] : cases) {
            const MVPoint at = *path.GetVertexPoint(vertex, 0);
            user.click({.tag = kDisplay, .at = display.GetCanvasView().CompositionToView(at)}, 1);
            user.pick("Конвертировать в кривую");
        }
    });
    for (const auto& [vertex, after] : cases) {
        EXPECT_NEAR(path.constant[vertex].after.x, after.x, 1e-9) << vertex;
        EXPECT_NEAR(path.constant[vertex].after.y, after.y, 1e-9) << vertex;
    }
}

TEST_F(CanvasDisplay, HitsTheSelectedObjectAndThenTheOneInFront) {
    const auto add = [&](double x, double angle = 0) -> MVObjectShape& {
        auto& shape = Composition().InsertChild(0, std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetRectangle(-0.2, -0.2, 0.4, 0.4);
        shape.GetTransform().GetPosition().constant = {x, 0};
        shape.GetTransform().GetRotation().constant = angle;
        return shape;
    };
    // The one added later is in front. `back` covers -0.2 to 0.2 and `front` -0.1 to 0.3, so both
    // are at 0, but just one is at -0.15 or 0.25.
    MVObjectShape &back = add(0), &front = add(0.1);
    const auto hit = [&](double x, double y) {
        const Point at = display.GetCanvasView().CompositionToView({x, y});
        return display.GetCanvasView().HitTestObject(at);
    };
    EXPECT_EQ(hit(0, 0), &front);
    EXPECT_EQ(hit(-0.15, 0), &back);
    EXPECT_EQ(hit(-0.25, 0), nullptr);
    // A selected object wins although it is covered.
    back.selected = true;
    EXPECT_EQ(hit(0, 0), &back);
    Composition().currentTime = 9000;
    EXPECT_EQ(hit(0, 0), &back) << "its time is over, but it is selected";
    session.showsStoryboard = true;
    EXPECT_EQ(hit(0, 0), nullptr) << "it is on another slide";
    session.showsStoryboard = false;
    // `front` is here, but its time is over and it isn't selected.
    EXPECT_EQ(hit(0.25, 0), nullptr);
    // Now `front` is visible at 9000, unlike `back`, and that counts for more than the selection.
    front.duration = 10'000;
    EXPECT_EQ(hit(0, 0), &front) << "one drags the slide that is shown, not the one before";
    Composition().currentTime = 0;
    // A locked object lets the click through even if it is selected.
    back.flags = MVObject::Locked;
    EXPECT_EQ(hit(0, 0), &front);
    // Fully transparent and not selected, so it can't be hit; the locked one behind can't either.
    front.GetTransform().GetOpacity().constant = 0;
    EXPECT_EQ(hit(0, 0), nullptr);
    back.flags = 0;
    std::swap(front.selected, back.selected);
    EXPECT_EQ(hit(0, 0), &front) << "it has a frame";
    std::swap(front.selected, back.selected);
    back.flags = MVObject::Locked;
    front.GetTransform().GetOpacity().constant = 1;
    // Without any width there is no area to hit.
    front.GetTransform().GetScale().constant = {0, 1};
    EXPECT_EQ(hit(0.1, 0), nullptr);
    front.GetTransform().GetScale().constant = {1, 1};
    MVMask& beside = front.GetMasks().AppendChild(MVMask::CreateRectangular({0.5, -1, 1, 1}, "Маска"));
    EXPECT_EQ(hit(0.4, 0), nullptr);
    beside.enabled = false;
    EXPECT_EQ(hit(0, 0), &front);
    // `front` is hidden and `back` is still locked, so neither gets in the way of the turned
    // square below.
    front.flags = MVObject::Hidden;
    EXPECT_EQ(hit(0, 0), nullptr);

    add(0, 45);
    // Half the diagonal of the square is 0.28, so when turned by 45 degrees it reaches beyond its
    // usual 0.2 here.
    EXPECT_TRUE(hit(0.25, 0));
    // Inside an unturned square, but 0.25 from the centre at right angles to a side that is only
    // 0.2 away.
    EXPECT_FALSE(hit(0.18, 0.18)) << "beside the corner of a turned one";
}

TEST_F(CanvasDisplay, ShapesAreHitWhereTheyArePainted) {
    const auto add = [&]() -> MVObjectShape& {
        return Composition().InsertChild(0, std::make_unique<MVObjectShape>("Фигура"));
    };
    MVObjectShape &photo = add(), &line = add();
    photo.GetVertexPath().SetRectangle(-0.2, -0.3, 0.4, 0.6);
    // The line runs diagonally in front of the photo, and its bounding box covers the photo
    // completely.
    for (const MVPoint end : {MVPoint{-0.4, -0.4}, {0.4, 0.4}}) line.GetVertexPath().AddVertex(end);
    line.GetVertexPath().openPath = true;
    const MVCanvasView& view = display.GetCanvasView();
    const auto hit = [&](double x, double y) { return view.HitTestObject(view.CompositionToView({x, y})); };
    EXPECT_EQ(hit(0.1, 0.1), &line);
    // Inside the box of the line but away from its stroke, so the click goes to the photo behind.
    EXPECT_EQ(hit(0.1, -0.1), &photo);
    // Also off the stroke, but beside the photo, which ends at 0.2. Then the box of the line is
    // enough.
    EXPECT_EQ(hit(0.3, 0.1), &line) << "nothing else is there";
}

TEST_F(CanvasDisplay, CharactersAreHitWhereTheyAreSeen) {
    const auto add = [&](double x) -> MVObject& {
        // The project owns the new composition through a pointer, so the reference stays valid
        // when the vector grows.
        auto& inside = *session.GetProject().compositions.emplace_back(std::make_unique<MVSourceComposition>("Герой"));
        auto& body = inside.AppendChild(std::make_unique<MVObjectShape>("Тело"));
        body.GetVertexPath().SetRectangle(x - 0.1, -0.3, 0.2, 0.6);
        return Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&inside));
    };
    MVObject &man = add(-0.4), &woman = add(0.4);
    const MVCanvasView& view = display.GetCanvasView();
    // Positions inside a character are multiplied by this to get those in the outer composition.
    const double scale = man.GetBoundsAtTime(0).height();  // of the composition
    const auto hit = [&](double x) { return view.HitTestObject(view.CompositionToView({x * scale, 0})); };
    for (const MVObject* selected : {static_cast<MVObject*>(nullptr), &man, &woman}) {
        Composition().SelectObjects([&](const MVObject& object) { return &object == selected; });
        EXPECT_EQ(hit(-0.4), &man);
        EXPECT_EQ(hit(0.4), &woman);
        // Between the bodies there is nothing to see: without a selection nothing is hit,
        // otherwise the selected one by its frame.
        EXPECT_EQ(hit(0), selected) << "only its frame is there";
    }
    // Otherwise the drag would begin inside the frame of the selected character instead of on
    // empty ground.
    Composition().ClearSelection();
    Drive([&](Driver& user) {
        const auto at = [&](double x, double y) {
            return platform::Target{.tag = kDisplay, .at = view.CompositionToView({x * scale, y * scale})};
        };
        // The area spans x from -0.6 to 0 and contains the man's body from -0.5 to -0.3. The
        // frames of both characters reach into it, so those can't be what counts.
        user.drag(at(0, -0.4), at(-0.6, 0.4));
    });
    EXPECT_TRUE(man.selected && !woman.selected) << "the area is around him";
}

TEST_F(CanvasDisplay, NullObjectsAreHitAtTheirOutlinesWhileTheseAreShown) {
    auto& cover = Composition().AppendChild(std::make_unique<MVObjectShape>("Фото"));
    cover.GetVertexPath().SetRectangle(-1, -1, 2, 2);
    cover.GetFillColor().constant = {1, 0, 0};
    auto& parent = Composition().AppendChild(std::make_unique<MVObjectNull>("Родитель"));
    // Large enough that a point on the outline and one 20 pixels below it are clearly apart.
    parent.GetTransform().GetScale().constant = {4, 4};
    parent.duration = 1000;
    const MVCanvasView& view = display.GetCanvasView();
    const MVPoint corner = parent.GetQuadAtTime(0).corners[0];
    // On the upper edge, a little to the right of the corner.
    const Point edge = view.CompositionToView(corner + MVPoint{0.1, 0});
    EXPECT_EQ(view.HitTestObject(edge), &parent);
    EXPECT_EQ(view.HitTestObject({edge.x, edge.y + 20}), &cover) << "one sees through it";
    Composition().SelectObject(cover);
    EXPECT_EQ(view.HitTestObject(edge), &cover) << "the child was selected, not its parent";
    Composition().SelectObject(parent);
    EXPECT_EQ(view.HitTestObject({edge.x, edge.y + 20}), &parent) << "now it is filled";
    Composition().ClearSelection();
    // The cover is as red as the background, so any other colour at this place is the outline.
    const auto isShown = [&] { return Pixel(static_cast<int>(edge.x), static_cast<int>(edge.y)) != 0xFFFF0000; };
    EXPECT_TRUE(isShown());
    // The parent ends at 1000, so its outline is neither painted nor hit any more.
    Composition().currentTime = 2000;
    EXPECT_EQ(view.HitTestObject(edge), &cover);
    EXPECT_FALSE(isShown());
}

TEST_F(CanvasDisplay, AVideoPlaysWithoutMarks) {
    auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    shape.GetVertexPath().SetRectangle(-0.2, -0.2, 0.4, 0.4);
    // The same red as the background: a different colour at the corner can come only from a
    // handle.
    shape.GetFillColor().constant = {1, 0, 0};
    shape.selected = true;
    ASSERT_TRUE(Shows(0xFFFF0000, 140));
    const Point corner = display.GetCanvasView().CompositionToView({-0.2, -0.2});
    const auto hasHandle = [&] { return Pixel(static_cast<int>(corner.x), static_cast<int>(corner.y)) != 0xFFFF0000; };
    EXPECT_TRUE(hasHandle());
    MVPlayback& playback = session.GetPlayback();
    // The handles stay while every frame is being rendered and vanish when playing from memory.
    for (const auto& [mode, shows] :
         {std::pair(MVPlaybackMode::EveryFrame, true), {MVPlaybackMode::FromMemory, false}}) {
        playback.mode = mode;
        playback.Play(Composition(), {.start = 0, .end = 1000});
        EXPECT_EQ(hasHandle(), shows);
    }
    playback.Stop();
    EXPECT_TRUE(hasHandle());
}

TEST_F(CanvasDisplay, PlaysOnWhileItsWindowIsHidden) {
    Drive([&](Driver& user) {
        user.onMain([&] {
            GetNativeWindow()->orderOut();  // hidden windows are never painted, nor are minimised ones
            session.GetPlayback().mode = MVPlaybackMode::EveryFrame;
            session.GetPlayback().Play(Composition(), {.start = 0, .end = 200});
        });
        // Ends only if the playback advances without being painted.
        EXPECT_TRUE(user.waitFor([&] { return !session.GetPlayback().IsPlaying(); }));
    });
}

TEST_F(CanvasDisplay, CanStayAsItLooks) {
    ASSERT_TRUE(Shows(0xFFFF0000, 160));
    display.SetLiveDrawing(false);
    // The display has to keep its last picture by itself now, as there is no project left to
    // render.
    session.CloseProject();
    EXPECT_EQ(Pixel(160, 100), 0xFFFF0000);
    display.SetLiveDrawing(true);
    EXPECT_NE(Pixel(160, 100), 0xFFFF0000);
}

// The frame of the previous key is shown half transparent.
TEST_F(CanvasDisplay, ThePreviousKeyShinesThrough) {
    auto& shape = Composition().AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    shape.GetVertexPath().SetRectangle(-0.1, -0.1, 0.2, 0.2);
    shape.GetFillColor().constant = {0, 0, 1};
    // Key times count from the origin, so the keys are at 500 and 1500 of the composition.
    shape.origin = 500;
    shape.duration = 5000;
    MVPointParameter& position = shape.GetTransform().GetPosition();
    position.SetKeyAtTime({-0.5, 0}, 0);
    position.SetKeyAtTime({0.5, 0}, 1000);
    Composition().currentTime = 1500;
    Composition().previousKeyOverlay = true;
    // A unit is 180 pixels and the origin is in the middle at 160, so 0.5 is 90 pixels away from
    // it.
    constexpr int then = 160 - 90, now = 160 + 90;
    // 0x33 is 51 of 255, a fifth. Here the current frame is blue and the previous one red; at the
    // other place it is the reverse.
    EXPECT_TRUE(Shows(0xFF3300CC, now));
    EXPECT_TRUE(Shows(0xFFCC0033, then));
    Composition().currentTime = 500;
    EXPECT_TRUE(Shows(0xFF0000FF, then)) << "there is no key before it";

    // Playing from memory needs these frames, too.
    session.GetRender().SetEffectThreads(false);
    Composition().currentTime = 1500;
    EXPECT_TRUE(Shows(0xFFCC0033, then));
    EXPECT_THAT(session.GetRender().Frames().GetTimes(Composition().Serial()), testing::Contains(1500));
    // The time stays at 1500, so a frame kept for this time alone would show the overlay again.
    Composition().previousKeyOverlay = false;
    EXPECT_TRUE(Shows(0xFFFF0000, then)) << "no cached frame with the overlay";
}

TEST_F(CanvasDisplay, SlowFramesDontHoldUpTheProgram) {
    constexpr uint32_t red = 0xFFFF0000, blue = 0xFF0000FF, green = 0xFF00FF00;
    const auto video = MakeCounted<SlowVideo>();
    MVVideoSource source("video", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9), 25), 60'000);
    // The red frame has to be there before the video is added, since it is what stays visible
    // while the video is held.
    EXPECT_TRUE(Shows(red, 160));
    auto& object = Composition().AppendChild(std::make_unique<MVObjectVideo>(source));
    // Makes the small video cover the whole composition, so that the pixel in the middle has its
    // colour.
    object.GetTransform().GetScale().constant = {100, 100};
    Drive([&](Driver& user) {
        const auto pixel = [&] {
            uint32_t color = 0;
            // If painting waited for the held video, this call would not return.
            user.onMain([&] { color = Pixel(160, 100); });
            return color;
        };
        user.onMain([&] { display.Rerender(); });
        EXPECT_EQ(pixel(), red) << "the frame before";
        video->isHeld = false;
        EXPECT_TRUE(user.waitFor([&] { return Pixel(160, 100) == blue; }));

        // Changes made meanwhile are shown as soon as possible.
        video->isHeld = true;
        video->color = green;
        // At 25 frames per second a frame lasts 40 ms, so 100 needs another one, which is held for
        // now.
        user.onMain([&] { Composition().currentTime = 100; });
        EXPECT_EQ(pixel(), blue);
        user.onMain([&] { Composition().viewOffset.x = 200; });
        // The composition now begins at x = 200, so the pixel at 160 is beside it. The view moves
        // although the new frame isn't ready.
        EXPECT_EQ(pixel(), 0xFF969696) << "it has moved at once";
        user.onMain([&] { Composition().viewOffset.x = 0; });
        video->isHeld = false;
        EXPECT_TRUE(user.waitFor([&] { return Pixel(160, 100) == green; }));

        // During playback frames are shown even if each one is late. The time never goes back, since videos are decoded
        // in another way then.
        video->color = blue;
        video->delay = 1200;
        EXPECT_TRUE(user.waitFor([&] {
            // Each try moves the time on, so a frame that took 1.2 seconds is already out of date
            // when it arrives and must be shown all the same.
            ++Composition().currentTime;
            return Pixel(160, 100) == blue;
        }));
    });
}
