/*
 * Checks, with a scripted pointer in a real window, that a hot rectangle over a control sends one
 * command when the pointer enters it and another when it is clicked.
 */
#include "gui/input/hot_rect_list.h"

#include <gmock/gmock.h>

#include "gui/windows/window.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "tests/support/drive_window.h"

using platform::Driver;
using platform::Point;
using platform::Rect;
using testing::ElementsAre;

namespace {

struct TestWindow : LWindow {
    TestWindow() { CreateNativeWindow({300, 100}, platform::Window::Titled); }
    ~TestWindow() override { DestroyWindow(); }
    void OnCommand(int id, int) override {
        if (id < 100) commands.push_back(id);
    }
    std::vector<int> commands;
};

void Drive(TestWindow& window, const std::function<void(Driver&)>& script) {
    window.ShowModeless(nullptr, LPlacement::OnScreen);
    DriveWindow(window, script);
}

}  // namespace

TEST(HotRectList, MakesLinksOfPictures) {
    const platform::App app("test");
    TestWindow window;
    window.AddControl(1, platform::makeRef<platform::View>());
    window.SetControlRect(1, {0, 0, 100, 100});
    LHotRectList links(window);
    links.Add(1, 11, 12);
    Drive(window, [&](Driver& user) {
        user.moveTo({.at = Point{200, 50}});
        user.moveTo({.tag = 1});
        user.click({.tag = 1, .at = Point{5, 5}});
        user.click({.at = Point{200, 50}});
        user.moveTo({.tag = 1});
    });
    // Entering sends 12 and clicking sends 11. The click at 200, 50 is outside the control and
    // sends nothing, but it takes the pointer out, so that going back in sends 12 again.
    EXPECT_THAT(window.commands, ElementsAre(12, 11, 12));
}
