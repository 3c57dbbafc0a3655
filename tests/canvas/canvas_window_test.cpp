#include "canvas/canvas_window.h"

#include <gmock/gmock.h>

#include "corelib/settings/settings.h"
#include "editor/messages.h"
#include "model/shape_object.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "tests/support/drive_window.h"

using platform::Driver;
using testing::ElementsAre;

namespace {

enum ControlId { kDisplay = 100, kAspect = 1000, kQuality, kTimecode = 1004, kGrid, kZoomText = 1008, kZoomSlider };

// The main window, as far as the canvas knows it.
struct Editor : LWindow {
    Editor() {
        project.compositions.push_back(std::make_unique<MVSourceComposition>("Сцена", LAspectRatio{16, 9}));
        project.activeComposition = Scene().Serial();
    }
    void Build() override { canvas.CreateAndFit(*this); }
    void TearDown() override { canvas.DestroyWindow(); }
    void OnSize(platform::Size size) override { canvas.MoveWindow({0, 0, size.w, size.h}); }
    bool OnMessage(const LWindowMessage& message) override {
        return message.Handle([&](const editor::RecordUndoStep& step) { log.push_back(step.name); },
                              [&](const editor::EditStepDone&) { canvas.RefreshCanvas(); },
                              [&](const editor::ProjectChanged&) { canvas.RefreshCanvas(); },
                              [&](const editor::ObjectsAdded&) { canvas.RefreshCanvas(); },
                              [&](const editor::ObjectPicked& picked) {
                                  log.push_back(Scene().FindObject(picked.object) ? "picked" : "none");
                              },
                              [&](const editor::AddFile& file) { log.push_back(file.path); });
    }
    MVSourceComposition& Scene() { return *project.compositions.front(); }
    LWindow& Bar() { return *GetWindowOfView(canvas.GetView()->children().back()); }

    std::vector<std::string> log;
    MVProject project;
    MVManagerRender render;
    MVCanvas canvas{project, render};
};

class CanvasWindow : public testing::Test {
protected:
    CanvasWindow() {
        editor.CreateNativeWindow({800, 500}, platform::Window::Titled);
        editor.ShowModeless(nullptr, LPlacement::OnScreen);
    }
    void Drive(const std::function<void(Driver&)>& script) { DriveWindow(editor, script); }

    platform::Target At(double x, double y) {  // in composition units
        const platform::Rect frame = editor.canvas.FindControl(kDisplay)->frame();
        const MVPoint point = GetViewMatrix(editor.Scene(), {frame.w, frame.h}).Map({x, y});
        return {.tag = kDisplay, .at = platform::Point{point.x, point.y}};
    }

    const platform::App app{"canvas_tests"};
    Editor editor;
};

}  // namespace

TEST_F(CanvasWindow, ItsBarShowsTheZoom) {
    const struct {
        double zoom;
        const char* text;
        int position;
    } cases[] = {{1, "100%", 7},      {0.333, "33.3%", 5}, {0.2, "20.0%", 4},
                 {0.015, "1.50%", 0}, {1.129, "112%", 8},  {100, "10000%", 14}};
    for (const auto& c : cases) {
        editor.Scene().viewZoom = c.zoom;
        editor.canvas.RefreshCanvas();
        EXPECT_EQ(editor.Bar().GetLabelText(kZoomText), c.text);
        EXPECT_EQ(editor.Bar().GetTrackBarPos(kZoomSlider), c.position) << c.zoom;
    }
    editor.Scene().currentTime = 61'500;
    editor.Scene().format.frameRate = 25;
    editor.Scene().previewQuality = 0.3;  // not offered any more
    editor.canvas.RefreshCanvas();
    EXPECT_EQ(editor.Bar().GetLabelText(kTimecode), "00:01:01.13");
    EXPECT_EQ(editor.Bar().GetLabelText(kQuality), "Полный Качество");
    EXPECT_EQ(editor.Scene().previewQuality, 1);
    EXPECT_EQ(editor.Bar().GetLabelText(kAspect), "16 : 9");
}

TEST_F(CanvasWindow, ItsBarChangesTheView) {
    Drive([&](Driver& user) {
        user.click({.tag = kQuality});
        user.pick("Половина Качество");
        EXPECT_EQ(editor.Scene().previewQuality, 0.5);
        user.click({.tag = kAspect});
        user.pick("4 : 3");
        EXPECT_EQ(editor.Scene().aspect, (LAspectRatio{4, 3}));
        user.click({.tag = kAspect});
        user.pick("4 : 3");
        EXPECT_THAT(editor.log, ElementsAre("Изменить качество предварительного просмотра композиции",
                                            "Изменить соотношение сторон композиции"));

        editor.Scene().viewOffset = {30, 30};
        user.click({.tag = kZoomSlider});
        user.key("Right");
        EXPECT_EQ(editor.Scene().viewZoom, 2);
        EXPECT_EQ(editor.Scene().viewOffset, MVPoint());
        user.click({.tag = kGrid});
        EXPECT_TRUE(ReadSettingBool("Settings", "EnableCanvasGrid", false));
        user.click({.tag = kGrid});
        EXPECT_FALSE(ReadSettingBool("Settings", "EnableCanvasGrid", true));
    });
}

TEST_F(CanvasWindow, TakesFiles) {
    Drive([&](Driver& user) {
        user.dropFiles({.tag = kDisplay}, {"/б.png", "/a.png"});
        EXPECT_THAT(editor.log, ElementsAre("/a.png", "/б.png"));
    });
}

TEST_F(CanvasWindow, ShapesAreDrawn) {
    MVSourceComposition& scene = editor.Scene();
    const auto bounds = [&] {
        const MVQuad quad = scene.ListObjects()[0]->GetQuadAtTime(0);
        return MVRectangle{quad.corners[0].x, quad.corners[0].y, quad.corners[2].x, quad.corners[2].y};
    };
    Drive([&](Driver& user) {
        editor.canvas.SetTool(MVCanvasTool::Rectangle);
        user.drag(At(0.2, 0.3), At(-0.2, -0.1));
        EXPECT_NEAR(bounds().left, -0.2, 0.005);
        EXPECT_NEAR(bounds().bottom, 0.3, 0.005);
        EXPECT_TRUE(editor.canvas.GetTool() == MVCanvasTool::Select) << "one shape at a time";

        editor.canvas.SetTool(MVCanvasTool::Ellipse);
        user.click(At(0, 0));
        EXPECT_NEAR(bounds().Width(), 0.25 * 16 / 9, 0.001);
        EXPECT_THAT(editor.log, ElementsAre("Добавить прямоугольник", "Добавить эллипс"));
        EXPECT_EQ(scene.GetSelectedObjects().size(), 1U);
    });
}

TEST_F(CanvasWindow, ObjectsAreSelectedAndMoved) {
    MVSourceComposition& scene = editor.Scene();
    for (const double x : {-0.4, 0.4}) {  // the second one belongs to the first, which is twice as large as it was
        auto& shape = scene.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetRectangle(-0.1, -0.1, 0.2, 0.2);
        shape.GetTransform().GetPosition().constant = {x, 0};
    }
    MVObject &parent = *scene.ListObjects()[0], &child = *scene.ListObjects()[1];
    parent.GetTransform().GetScale().constant = {2, 2};
    child.GetTransform().SetParent(&parent.GetTransform(), 0);
    child.GetTransform().GetPosition().SetKeyAtTime(child.GetTransform().GetPosition().constant, 0);
    const auto place = [](const MVObject& object) { return object.LocalToWorld({}, 0); };

    Drive([&](Driver& user) {
        user.drag(At(0.4, 0), At(0.3, 0.25));
        EXPECT_TRUE(child.selected && !parent.selected);
        EXPECT_NEAR(place(child).x, 0.3, 0.005);
        EXPECT_NEAR(place(child).y, 0.25, 0.005);
        EXPECT_EQ(child.GetTransform().GetPosition().Keys().size(), 1U);
        EXPECT_THAT(editor.log, ElementsAre("picked", "Переместить объект"));

        user.click(At(-0.4, 0), 0, platform::Shift);
        user.drag(At(-0.4, 0), At(-0.4, -0.1));
        EXPECT_NEAR(place(parent).y, -0.1, 0.005);
        EXPECT_NEAR(place(child).y, 0.15, 0.005) << "it comes along, and only once";
        user.click(At(0, 0.45));
        EXPECT_TRUE(scene.GetSelectedObjects().empty());
    });
}
