#include "gui/input/drag.h"

#include <gmock/gmock.h>

#include "corelib/text/format.h"
#include "gui/paint/paint_control.h"
#include "gui/windows/window.h"
#include "platform/loop.h"
#include "platform/testing.h"

using platform::Point;
using testing::ElementsAre;

namespace {

struct DraggedObject {
    std::vector<int> serials;
};
struct DraggedEffect {};

struct Source : LPaintControl {
    void Paint(LPaintContext&) override {}
    void OnMouseMove(Point) override {
        if (!platform::buttonHeld(0)) return;
        dropped = dragsEffect ? StartDrag(*GetView(), DraggedEffect()) : StartDrag(*GetView(), DraggedObject{{7, 9}});
    }
    bool dragsEffect = false, dropped = false;
};

struct Canvas : LPaintControl {
    void Paint(LPaintContext&) override {}
};

}  // namespace

TEST(DragTest, GoesToTheInnermostThatTakesIt) {
    const platform::App app("test");
    LWindow window;
    window.CreateNativeWindow({300, 100}, platform::Window::Titled);
    Source source;
    Canvas canvas;
    source.Attach(window, 1);
    canvas.Attach(window, 2);
    window.SetControlRect(1, {0, 0, 100, 100});
    window.SetControlRect(2, {100, 0, 200, 100});

    std::vector<std::string> log;
    LDropTarget inWindow, onCanvas;
    inWindow.AcceptFiles(
        [&](const std::vector<std::string>& paths, Point) { log.insert(log.end(), paths.begin(), paths.end()); },
        [&](Point) {
            if (log.back() != "files over") log.push_back("files over");
        });
    inWindow.AttachToWindow(window);
    const auto describe = [](const DraggedObject& drag, Point at) {
        return FormatString("object %d at %g", drag.serials.at(1), at.x);
    };
    std::string over;
    onCanvas.Accept<DraggedObject>([&](const DraggedObject& drag, Point at) { log.push_back(describe(drag, at)); },
                                   [&](const DraggedObject& drag, Point at) { over = describe(drag, at); });
    onCanvas.onEnter = [&](Point) { log.push_back("entered"); };
    onCanvas.onLeave = [&] { log.push_back("left"); };
    onCanvas.AttachToControl(window, 2);

    window.ShowModeless(nullptr, LPlacement::OnScreen);
    EXPECT_EQ(platform::runDriven([&](platform::Driver& user) {
                  user.drag({.tag = 1}, {.tag = 2, .at = Point{20, 50}});
                  EXPECT_TRUE(source.dropped);
                  user.press({.tag = 1});
                  user.moveTo({.tag = 1, .at = Point{60, 50}});
                  user.moveTo({.tag = 2});
                  EXPECT_EQ(over, "object 9 at 100");
                  user.moveTo({.tag = 1});
                  user.releaseButton();
                  EXPECT_FALSE(source.dropped);
                  source.dragsEffect = true;
                  user.drag({.tag = 1}, {.tag = 2});
                  EXPECT_FALSE(source.dropped);
                  user.dropFiles({.tag = 2}, {"/b10", "/A", "/b9"});
                  user.onMain([&] { onCanvas.DetachAll(); });
                  source.dragsEffect = false;
                  user.drag({.tag = 1}, {.tag = 2});
                  user.onMain([&] { window.DestroyWindow(); });
              }),
              0);
    EXPECT_THAT(log, ElementsAre("entered", "object 9 at 20", "entered", "left", "files over", "/A", "/b9", "/b10"));
}
