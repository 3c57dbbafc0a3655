#include "platform/window.h"

#include <gmock/gmock.h>

#include "platform/loop.h"
#include "platform/paint.h"
#include "platform/testing.h"
#include "platform/view.h"

using namespace platform;

namespace {

struct Pad : View {
    explicit Pad(Rect frame, int64_t id) : View(frame) { tag = id; }
    bool mouse(const MouseEvent& event) override {
        if (event.kind == MouseEvent::Down) ++presses;
        return event.kind == MouseEvent::Down || event.kind == MouseEvent::Up;
    }
    void draw(Painter& painter, Rect) override {
        ++draws;
        painter.fill(bounds(), Brush::solid({1, 0, 0}));
    }
    int presses = 0, draws = 0;
};

}  // namespace

TEST(Window, PaintsAndTakesAClick) {
    App app("test");
    const auto window = makeRef<Window>(Rect{100, 100, 300, 200}, Window::Titled);
    const auto content = makeRef<View>();
    const auto pad = makeRef<Pad>(Rect{10, 20, 50, 30}, 7);
    content->insert(pad);
    window->setContent(content);
    window->show();
    EXPECT_EQ(runDriven([](Driver& user) { user.click({.tag = 7}); }), 0);
    EXPECT_EQ(pad->presses, 1);
    EXPECT_GE(pad->draws, 1);
}
