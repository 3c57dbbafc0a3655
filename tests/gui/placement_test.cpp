/*
 * Tests where windows open, stay and return to. It starts with sums on plain rectangles and goes
 * on to windows on one screen or on two. Windows save their place in a section of the settings and
 * restore it from there, and several tests share the section "PlacementTest", so those that need a
 * known start delete it or its values first. A test that opens windows starts its own App before
 * them. Other tests cover screen captures, dragged edges, zooming, windows higher than the screen
 * and the scale that controls see.
 */
#include "gui/windows/placement.h"

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "gui/paint/paint_control.h"
#include "gui/windows/screens.h"
#include "gui/windows/window.h"
#include "imaging/core/image_buffer.h"
#include "platform/loop.h"
#include "platform/menu.h"
#include "platform/textcontrols.h"
#include "tests/support/scratch.h"

using platform::Rect;
using platform::Size;

namespace {

// Two screens side by side, with these scales.
std::unique_ptr<platform::App> StartOnTwoScreens(double left, double right) {
    const std::string screens = ScratchFolder() + "/screens.json";
    EXPECT_TRUE(WriteWholeFile(screens, FormatString(R"({"screens": [
        {"name": "a", "x": 0, "y": 0, "width": 1000, "height": 800, "dpr": %g},
        {"name": "b", "x": 1000, "y": 0, "width": 1000, "height": 800, "dpr": %g}]})",
                                                     left, right)));
    // The platform reads this variable when the app starts, so the file has to be written and
    // named before that. It is set back right after, and later tests get the usual screen again.
    setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + screens).c_str(), 1);
    auto app = std::make_unique<platform::App>("test");
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    return app;
}

}  // namespace

TEST(Placement, Sums) {
    // The screen spans 100 to 900 and 20 to 620. A window at 800, 500 would end at 1100, 700, so
    // it moves back to 600, 420. The owner's middle is 800, 320, which would put a window of 300
    // by 200 at 650, 220. That ends at 950, so it moves to 600. One that is too large is shrunk by
    // KeptInside, while CenteredOver keeps its size and puts it at the screen's corner.
    const Rect screen{100, 20, 800, 600};
    const struct {
        Rect window, kept, centered;  // `centered`: on an owner at the right edge of the screen
    } cases[] = {
        {{200, 100, 300, 200}, {200, 100, 300, 200}, {600, 220, 300, 200}},
        {{800, 500, 300, 200}, {600, 420, 300, 200}, {600, 220, 300, 200}},
        {{0, 0, 300, 200}, {100, 20, 300, 200}, {600, 220, 300, 200}},
        {{0, 0, 1000, 700}, {100, 20, 800, 600}, {100, 20, 1000, 700}},
    };
    for (const Rect owner{700, 120, 200, 400}; const auto& c : cases) {
        EXPECT_EQ(KeptInside(screen, c.window), c.kept);
        EXPECT_EQ(CenteredOver(owner, c.window, screen), c.centered);
    }
}

TEST(Placement, KnowsItsScreen) {
    const std::vector<platform::Screen> screens = {{.id = 0, .frame = {0, 0, 1000, 800}},
                                                   {.id = 1, .frame = {1000, 0, 1000, 1000}, .scale = 2},
                                                   {.id = 2, .frame = {0, 0, 1400, 800}, .mirror = true}};
    EXPECT_EQ(GetScreenRect(screens, 0), (Rect{0, 0, 2000, 1000})) << "but for the one that repeats another";
    // Screens count from 1, and 0 means them together. A number past the end gives an empty
    // rectangle.
    EXPECT_EQ(GetScreenRect(screens, 2), screens[1].frame);
    EXPECT_EQ(GetScreenRect(screens, 4), Rect());
    // The window lies wholly on the second screen. The mirror's frame covers 200 of its 300 points
    // too, but isn't the one found.
    EXPECT_EQ(FindScreenOf(screens, {1200, 0, 300, 300}), &screens[1]);
    EXPECT_EQ(FindScreenOf(screens, {9000, 9000, 300, 300}), nullptr);

    const platform::App app("test");
    LWindow window;
    window.CreateNativeWindow({200, 100}, platform::Window::Titled);
    const Rect before = window.GetWindowRect();
    // A place off the screen is refused, and the window stays where it was.
    window.MoveWindow({9000, 9000, 200, 100});
    EXPECT_EQ(window.GetWindowRect(), before) << "nobody would find it";
    const Rect screen = GetScreenWorkArea(nullptr);
    // With true as the last argument the window is pushed back instead. Here it would end 150 past
    // the right edge, and it must end exactly there.
    window.MoveWindow({screen.right() - 50, 10, 200, 100}, true);
    EXPECT_EQ(window.GetWindowRect().right(), screen.right());
}

TEST(Placement, CapturesAPartOfAScreen) {
    const platform::App app("test");
    // An empty buffer takes the size of the captured part. One that has a size keeps it, and its
    // pixel type as well.
    LImageBuffer image, small(PixelBGR24, 20, 10);
    EXPECT_TRUE(CaptureScreenRect(image, {10, 10, 100, 50}));
    EXPECT_EQ(image.GetSize(), (LSize{100, 50}));
    EXPECT_TRUE(CaptureScreenRect(small, {10, 10, 100, 50}));
    EXPECT_EQ(small.GetSize(), (LSize{20, 10}));
    EXPECT_EQ(small.GetType(), PixelBGR24);
    // A rectangle that misses the screen makes the capture fail.
    EXPECT_FALSE(CaptureScreenRect(image, {5000, 0, 100, 50}));
}

TEST(Placement, TellsWhichEdgeIsDragged) {
    // An edge counts as dragged when it moved and the opposite one stayed. {90, 100, 210, 200}
    // still ends at 300, so its left edge was dragged. {90, 90, 200, 200} has moved on every side
    // at the same size, so the answer is None.
    const Rect before{100, 100, 200, 200};
    const std::pair<Rect, LWindowEdge> cases[] = {
        {{90, 100, 210, 200}, LWindowEdge::Left},        {{100, 100, 210, 200}, LWindowEdge::Right},
        {{100, 90, 200, 210}, LWindowEdge::Top},         {{100, 100, 200, 190}, LWindowEdge::Bottom},
        {{90, 90, 210, 210}, LWindowEdge::TopLeft},      {{100, 100, 210, 210}, LWindowEdge::BottomRight},
        {{110, 100, 190, 210}, LWindowEdge::BottomLeft}, {{90, 90, 200, 200}, LWindowEdge::None},
    };
    for (const auto& [now, edge] : cases) EXPECT_EQ(FindDraggedEdge(before, now), edge) << now.x << ' ' << now.y;
}

// Minimising and maximising with the title bar's buttons, and the events that the window gets.
TEST(Placement, MinimizesAndZooms) {
    const platform::App app("test");
    using platform::Window;
    struct Heard : LWindow {
        void OnMinimize() override { log += "minimized "; }
        void OnRestore() override { log += "restored "; }
        // The result decides: true keeps the window as it is, false lets it zoom. Both attempts
        // are logged.
        bool OnZoom(bool zooms) override { return log += zooms ? "zoom? " : "back? ", refuses; }
        std::string log;
        bool refuses = true;
    } window;
    window.CreateNativeWindow({200, 100}, Window::Titled | Window::Resizable);
    window.EnableMinimize(true);
    window.EnableFullScreen(false);
    window.SetWindowTopMost();
    Window& native = *window.GetNativeWindow();
    // EnableMinimize adds Minimisable, and turning full screen off adds NoZoom. The calls of zoom
    // below still ask the window and can succeed.
    EXPECT_EQ(native.style(), Window::Titled | Window::Resizable | Window::Minimisable | Window::NoZoom);
    EXPECT_EQ(native.level(), Window::Level::PopUp);
    window.ShowModeless(nullptr, LPlacement::OnScreen);
    native.minimise(true);
    native.minimise(false);
    native.zoom();
    EXPECT_FALSE(native.isZoomed());
    window.refuses = false;
    native.zoom();
    EXPECT_TRUE(native.isZoomed());
    EXPECT_EQ(window.log, "minimized restored zoom? zoom? ");
}

TEST(Placement, ScrollsOnLowScreens) {
    const platform::App app("test");
    constexpr int kField = 1;
    struct High : LWindow {
        // The field lies near the bottom of a window of 5000, far below what a screen can show.
        void Build() override { AddControl(kField, platform::makeRef<platform::TextField>(Rect{10, 4900, 100, 24})); }
    } window;
    window.CreateNativeWindow({300, 5000}, platform::Window::Titled);
    window.ShowModeless(nullptr, LPlacement::OnScreen);
    window.FitWindowAndResize();  // as soon as the thickness of the frame is known
    const Rect screen = GetScreenWorkArea(nullptr);
    EXPECT_EQ(KeptInside(screen, window.GetWindowRect()), window.GetWindowRect());
    // GetSize tells the size of the content, which stays whole although the window around it was
    // cut to the screen.
    EXPECT_EQ(window.GetSize(), (Size{300, 5000}));
    platform::Window& native = *window.GetNativeWindow();
    EXPECT_EQ(GetWindowOfView(native.content()), &window);

    // Clears the focus so that the next move starts afresh and reaches the field. Its full height
    // of 24 is visible only if the content scrolled down to it.
    native.setFocus(nullptr);
    native.moveFocus(true);
    EXPECT_EQ(window.FindControl(kField)->visibleRect().h, 24) << "Tab shows what it reaches";

    // Content that grows once it scrolls must not push the window past the screen again.
    window.SetClientSize({300, 6000});
    window.FitWindowAndResize();
    EXPECT_EQ(KeptInside(screen, window.GetWindowRect()), window.GetWindowRect());
    EXPECT_EQ(window.GetSize().h, 6000);
}

TEST(Placement, StaysWhereItWasLeft) {
    const platform::App app("test");
    const Rect left{130, 90, 321, 213};
    const auto menu = platform::makeRef<platform::Menu>();
    menu->items = {platform::makeRef<platform::MenuItem>()};
    menu->items[0]->title = "Файл";
    // The first run puts the window at `left` and saves it, and the next two must find it there. A
    // title bar or menu counted wrongly would shift the place a little from run to run.
    for (int run = 0; run < 3; ++run) {
        LWindow window;
        window.CreateNativeWindow({400, 300}, platform::Window::Titled | platform::Window::Resizable);
        window.RestorePlacement("PlacementTest", {400, 300}, {100, 100});
        window.GetNativeWindow()->setMenuBar(menu);  // the main window also gets its menu late
        window.ShowModeless(nullptr, LPlacement::AsItIs);
        if (run == 0) window.MoveWindow(left);
        EXPECT_EQ(window.GetWindowRect(), left);
        window.SavePlacement("PlacementTest");
    }
}

TEST(Placement, RestoresOnlyWhatFits) {
    const platform::App app("test");
    constexpr unsigned kStyle = platform::Window::Titled | platform::Window::Resizable;
    LWindow window;
    window.CreateNativeWindow({500, 500}, kStyle);
    // The largest content that a window can have when its frame, too, has to fit into the work
    // area.
    const Rect room = window.GetNativeWindow()->contentFor(GetScreenWorkArea(nullptr));
    // Stored values and the content that they must lead to. In the second case the width of 90000
    // is cut to the room and the height of 10 is raised to the minimum of 100. In the third, x
    // moves back from 90000 to room.right() - 300, so that the window ends at the edge.
    const struct {
        const char *x, *y, *width, *height;
        Rect content;
    } cases[] = {
        {"", "", "", "", {200, 200, 400, 300}},
        {"-5000", "-1", "90000", "10", {room.x, room.y, room.w, 100}},
        {"90000", "", "300", "", {room.right() - 300, 200, 300, 300}},
    };
    for (const auto& c : cases) {
        // Otherwise values from the case before would serve for keys that this one doesn't write.
        DeleteSettingSection("PlacementTest");
        for (const auto& [key, value] : {std::pair("X", c.x), {"Y", c.y}, {"Width", c.width}, {"Height", c.height}}) {
            if (*value) WriteSetting("PlacementTest", key, value);
        }
        window.RestorePlacement("PlacementTest", {400, 300}, {100, 100});
        // The stored numbers describe the content, so the frame is taken off before the
        // comparison.
        EXPECT_EQ(window.GetNativeWindow()->contentFor(window.GetWindowRect()), c.content) << c.x;
    }
    // On a small screen the whole window stays reachable.
    window.SetMinimumSize({5000, 5000});
    // The minimum is larger than the screen here, and the screen wins.
    window.RestorePlacement("PlacementTest", {400, 300}, {5000, 5000});
    EXPECT_EQ(window.GetWindowRect(), GetScreenWorkArea(nullptr));

    // A maximised window still stores its normal place.
    WriteSetting("PlacementTest", "Maximized", "1");
    window.RestorePlacement("PlacementTest", {400, 300}, {100, 100});
    EXPECT_TRUE(window.GetNativeWindow()->isZoomed());
    window.SavePlacement("PlacementTest");
    // The third case left a width of 300 in the settings. Saving a zoomed window must not replace
    // it with the zoomed width.
    EXPECT_EQ(ReadSettingInt("PlacementTest", "Width", 0), 300);
}

// The main window returns to its screen. Dialogs open where it is, whatever their own place was.
TEST(Placement, EachWindowFindsItsScreen) {
    const auto app = StartOnTwoScreens(1, 1);
    constexpr unsigned kStyle = platform::Window::Titled | platform::Window::Resizable;
    // Opens a window as the program would: create, restore, show. AsItIs leaves the restored place
    // alone, so the result tells what RestorePlacement chose.
    const auto open = [](LWindow& window, LWindow* owner, const std::string& section) {
        window.CreateNativeWindow({400, 300}, kStyle, false, owner);
        window.RestorePlacement(section, {400, 300}, {100, 100});
        window.ShowModeless(owner, LPlacement::AsItIs);
        return window.GetWindowRect();
    };
    DeleteSettingSection("PlacementTest");
    DeleteSettingSection("DialogTest");
    LWindow main, dialog;
    // The screens meet at x = 1000, so x alone tells which one a window is on.
    EXPECT_LT(open(main, nullptr, "PlacementTest").x, 1000);
    EXPECT_LT(open(dialog, &main, "DialogTest").x, 1000);
    dialog.SavePlacement("DialogTest");
    dialog.DestroyWindow();

    main.MoveWindow({1300, 100, 400, 300});
    // The dialog's stored place is on the first screen, but its owner is now on the second and
    // decides.
    EXPECT_GT(open(dialog, &main, "DialogTest").x, 1000);
    main.SavePlacement("PlacementTest");
    main.DestroyWindow();
    EXPECT_EQ(open(main, nullptr, "PlacementTest"), (Rect{1300, 100, 400, 300}));

    // A window that was moved and maximised at once is maximised there again.
    main.MoveWindow({100, 100, 400, 300});
    main.GetNativeWindow()->zoom();
    main.SavePlacement("PlacementTest");
    main.DestroyWindow();
    EXPECT_LT(open(main, nullptr, "PlacementTest").x, 1000);
    EXPECT_TRUE(main.GetNativeWindow()->isZoomed());
}

// Most desktops have scales such as 1.25, and a window may move from one to another.
TEST(Placement, ControlsKnowTheScaleOfTheScreen) {
    struct Canvas : LPaintControl {
        void Paint(LPaintContext&) override {}
    };
    const auto app = StartOnTwoScreens(1.25, 1.5);
    LWindow window;
    window.CreateNativeWindow({400, 300}, platform::Window::Titled);
    Canvas canvas;
    canvas.Attach(window, 1);
    // Puts the window on the first screen, so that the first scale doesn't depend on where new
    // windows open.
    window.MoveWindow({100, 100, 400, 300});
    window.ShowModeless(nullptr, LPlacement::AsItIs);
    EXPECT_EQ(canvas.GetScale(), 1.25);
    // The move alone has to bring the new scale, as the control isn't attached or shown again.
    window.MoveWindow({1300, 100, 400, 300});
    EXPECT_EQ(canvas.GetScale(), 1.5);
}
