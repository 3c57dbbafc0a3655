#include "gui/windows/embedded_window.h"

#include <gmock/gmock.h>

#include "gui/paint/paint_buffer.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "tests/support/drive_window.h"

using platform::Point;
using platform::Rect;
using platform::Size;
using testing::ElementsAre;

namespace {

constexpr double kScroller = 15;

// Fills its page, needs a given size, and records the areas that it gets.
struct Picture : LGUILayoutItem {
    Picture(Size needed, std::vector<Rect>& areas) : areas(areas) {
        size.width = needed.w;
        size.height = needed.h;
    }
    void Place(Rect area) override { areas.push_back(area); }
    void Show(bool) override {}
    bool IsShown() const override { return true; }
    std::vector<Rect>& areas;
};

struct Page : LEmbeddedWindow {
    Page(bool horizontal, bool vertical, Size needed) : LEmbeddedWindow(horizontal, vertical), needed(needed) {}
    void Build() override {
        auto table = std::make_unique<LGUILayoutTable>(this);
        table->Add(std::make_unique<Picture>(needed, areas));
        SetLayout(std::move(table));
    }
    void OnScrolled() override { ++scrolls; }
    const Size needed;
    std::vector<Rect> areas;
    int scrolls = 0;
};

class EmbeddedWindowTest : public testing::Test {
protected:
    EmbeddedWindowTest() { host_.CreateNativeWindow({400, 300}, platform::Window::Titled); }

    platform::App app_{"test"};
    LWindow host_;
};

}  // namespace

// A scroll bar takes room from the other direction. The content is never smaller than the visible area.
TEST_F(EmbeddedWindowTest, ScrollsWhatDoesNotFit) {
    const struct {
        bool horizontal, vertical;
        Size needed, visible, content;
    } cases[] = {
        {true, true, {100, 100}, {200, 150}, {200, 150}},
        {true, true, {100, 180}, {200 - kScroller, 150}, {200 - kScroller, 180}},
        {true, true, {250, 100}, {200, 150 - kScroller}, {250, 150 - kScroller}},
        {true, true, {250, 180}, {200 - kScroller, 150 - kScroller}, {250, 180}},
        {true,
         true,
         {250, 140},
         {200 - kScroller, 150 - kScroller},
         {250, 140}},  // each scroll bar makes the other one necessary
        {false, true, {250, 180}, {200 - kScroller, 150}, {200 - kScroller, 180}},
        {false, false, {250, 180}, {200, 150}, {200, 150}},
    };
    for (const auto& c : cases) {
        Page page(c.horizontal, c.vertical, c.needed);
        page.Create(host_, {200, 150});
        EXPECT_EQ(page.GetVisibleSize(), c.visible) << c.needed.w << " x " << c.needed.h;
        EXPECT_EQ(page.GetSize(), c.content) << c.needed.w << " x " << c.needed.h;
        ASSERT_FALSE(page.areas.empty());
        const Rect placed{0, 0, std::max(c.visible.w, c.needed.w), std::max(c.visible.h, c.needed.h)};
        EXPECT_EQ(page.areas.back(), placed);
        EXPECT_LE(page.areas.size(), 3U);
        page.areas.clear();
        page.MoveWindow({10, 10, 300, 250});
        EXPECT_EQ(page.GetVisibleSize(), (Size{300, 250})) << "now all of it fits";
        EXPECT_EQ(page.areas.back(), (Rect{0, 0, 300, 250}));
    }
}

// The content doesn't extend below scroll bars that are always shown.
TEST_F(EmbeddedWindowTest, AlwaysShowsItsScrollers) {
    Page page(true, true, {100, 100});
    page.SetAlwaysShowScrollers(true);
    page.Create(host_, {200, 150});
    EXPECT_EQ(page.GetVisibleSize(), (Size{200 - kScroller, 150 - kScroller}));
    EXPECT_EQ(page.GetSize(), page.GetVisibleSize());
}

TEST_F(EmbeddedWindowTest, ScrollsByProgram) {
    Page page(true, true, {400, 600});
    page.Create(host_, {200, 150});
    page.GetScrollView()->scrollTo({30, 0});
    page.scrolls = 0;
    page.SetVerticalScroll(100);
    EXPECT_EQ(page.GetScrollView()->origin(), (Point{30, 100}));
    EXPECT_EQ(page.scrolls, 1);
}

TEST_F(EmbeddedWindowTest, IsAsLargeAsItsLayoutNeeds) {
    Page page(false, false, {250, 80});
    page.CreateWithLayout(host_, {.width = 200, .height = 150});
    EXPECT_EQ(page.GetSize(), (Size{250, 150}));
    page.SetClientSize({0, 70});
    EXPECT_EQ(page.GetSize(), (Size{400, 70})) << "as wide as its host";
}

TEST_F(EmbeddedWindowTest, LetsTheBackgroundOfItsHostThrough) {
    LOffscreenPaintBuffer background;
    background.AttachToWindow(host_);
    Page page(false, false, {}), inPage(false, false, {});
    page.CreateAndFit(host_);
    inPage.CreateAndFit(page);
    EXPECT_FALSE(page.GetView()->opaque());
    EXPECT_FALSE(inPage.GetView()->opaque());
}

// A page can move to another host, and is destroyed with it.
TEST_F(EmbeddedWindowTest, MovesToAnotherHost) {
    Page page(false, true, {100, 100});
    page.CreateAndFit(host_);
    EXPECT_EQ(page.GetTopLevelWindow(), &host_);
    EXPECT_EQ(page.GetOwnerWindow(), &host_);
    const LWindowId first = page.Id();
    {
        LWindow other;
        other.CreateNativeWindow({100, 100}, platform::Window::Titled);
        page.CreateAndFit(other);
        EXPECT_TRUE(host_.GetView()->children().empty());
        EXPECT_EQ(FindWindow(first), nullptr);
        EXPECT_EQ(page.GetTopLevelWindow(), &other);
    }
    EXPECT_EQ(page.GetView(), nullptr);
}

// A field that is left reports its changes to its own page. The host may have another control with the same id.
TEST_F(EmbeddedWindowTest, CommitsItsEditsToNobodyElse) {
    struct Field : platform::View {
        bool acceptsFocus() const override { return true; }
        void focusLost() override { SendCommandToWindow(*this, 101); }
    };
    struct Host : LWindow {
        void OnCommand(int, int) override { ++commands; }
        int commands = 0;
    } host;
    host.CreateNativeWindow({400, 300}, platform::Window::Titled);
    Page page(false, true, {});
    page.CreateAndFit(host);
    const auto field = platform::makeRef<Field>();
    page.GetView()->insert(field);
    host.GetNativeWindow()->setFocus(field.get());
    page.DestroyWindow();
    EXPECT_EQ(host.GetNativeWindow()->focus(), nullptr);
    EXPECT_EQ(host.commands, 0);
}

// When a disabled window is enabled again, only those controls are enabled that were before.
TEST_F(EmbeddedWindowTest, DisablesItsControls) {
    struct Control : platform::View {
        bool enabled() const override { return on; }
        void setEnabled(bool enabled) override { on = enabled; }
        bool on = true;
    };
    Page page(false, false, {});
    page.CreateAndFit(host_);
    const auto grey = platform::makeRef<Control>(), normal = platform::makeRef<Control>();
    for (const auto& control : {grey, normal}) page.GetView()->insert(control);
    grey->on = false;
    page.SetEnabled(false);
    EXPECT_FALSE(normal->on);
    page.SetEnabled(true);
    EXPECT_TRUE(normal->on);
    EXPECT_FALSE(grey->on);
}

// A disabled page also disables the page inside it. A focused page gets keys before its host.
TEST_F(EmbeddedWindowTest, DisabledPagesTakeNoClicksAndFocusedOnesKeys) {
    int clicks = 0;
    struct Button : platform::View {
        explicit Button(int& counted) : clicks(counted) {}
        bool enabled() const override { return on; }
        void setEnabled(bool enabled) override { on = enabled; }
        bool mouse(const platform::MouseEvent& event) override {
            clicks += on && event.kind == platform::MouseEvent::Down;
            return true;
        }
        bool acceptsFocus() const override { return true; }
        bool on = true;
        int& clicks;
    };
    struct KeyPage : Page {
        using Page::Page;
        bool OnKeyDown(LKey key) override { return keys += key.GetName(), key == LKey('T'); }
        std::string keys;
    } page(false, true, {100, 600});
    host_.ShowModeless(nullptr, LPlacement::OnScreen);
    page.Create(host_, {200, 150});
    page.AddControl(1, platform::makeRef<Button>(clicks), {10, 10, 50, 50});
    DriveWindow(host_, [&](platform::Driver& user) {
        user.click({.tag = 1});
        user.key("t");
        user.key("s");
        user.onMain([&] {
            page.ShowBubbleTip(1, "подсказка");
            const LToolTip& tip = page.GetView()->bubbleTip;
            EXPECT_TRUE(tip.IsShown());
            page.SetVerticalScroll(5);
            EXPECT_FALSE(tip.IsShown()) << "it would point elsewhere";
            page.SetEnabled(false);
        });
        user.click({.tag = 1});
    });
    EXPECT_EQ(clicks, 1);
    EXPECT_EQ(page.keys, "TS");
}
