#include "gui/windows/placement.h"

#include <gtest/gtest.h>

#include "corelib/settings/settings.h"
#include "gui/windows/window.h"
#include "platform/loop.h"
#include "platform/menu.h"

using platform::Rect;
using platform::Size;

TEST(Placement, Sums) {
    const Rect screen{100, 20, 800, 600};
    const struct {
        Rect window, kept, centered;  // centred on an owner at the screen's right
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

TEST(Placement, StaysWhereItWasLeft) {
    const platform::App app("test");
    const Rect left{130, 90, 321, 213};
    const auto menu = platform::makeRef<platform::Menu>();
    menu->items = {platform::makeRef<platform::MenuItem>()};
    menu->items[0]->title = "Файл";
    for (int run = 0; run < 3; ++run) {
        LWindow window;
        window.CreateNativeWindow({400, 300}, platform::Window::Titled | platform::Window::Resizable);
        window.RestorePlacement("PlacementTest", {400, 300}, {100, 100});
        window.GetNativeWindow()->setMenuBar(menu);  // as the program's own, which is built late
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
    const Rect room = window.GetNativeWindow()->contentFor(GetScreenWorkArea(nullptr));
    const struct {
        const char *x, *y, *width, *height;
        Rect content;
    } cases[] = {
        {"", "", "", "", {200, 200, 400, 300}},
        {"-5000", "-1", "90000", "10", {room.x, room.y, room.w, 100}},
        {"90000", "", "300", "", {room.right() - 300, 200, 300, 300}},
    };
    for (const auto& c : cases) {
        DeleteSettingSection("PlacementTest");
        for (const auto& [key, value] : {std::pair("X", c.x), {"Y", c.y}, {"Width", c.width}, {"Height", c.height}}) {
            if (*value) WriteSetting("PlacementTest", key, value);
        }
        window.RestorePlacement("PlacementTest", {400, 300}, {100, 100});
        EXPECT_EQ(window.GetNativeWindow()->contentFor(window.GetWindowRect()), c.content) << c.x;
    }
    // Nothing is out of reach on a small screen.
    window.SetMinimumSize({5000, 5000});
    window.RestorePlacement("PlacementTest", {400, 300}, {5000, 5000});
    EXPECT_EQ(window.GetWindowRect(), GetScreenWorkArea(nullptr));

    // Zoomed, it still knows its place.
    WriteSetting("PlacementTest", "Maximized", "1");
    window.RestorePlacement("PlacementTest", {400, 300}, {100, 100});
    EXPECT_TRUE(window.GetNativeWindow()->isZoomed());
    window.SavePlacement("PlacementTest");
    EXPECT_EQ(ReadSettingInt("PlacementTest", "Width", 0), 300);
}
