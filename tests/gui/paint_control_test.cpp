/*
 * Tests painted controls with scripted mouse and keyboard input, and by the pixels that they leave
 * in a grab of their window. The fixture puts two Recorder controls side by side in one window.
 * They and the window write what they hear to the shared log_, so one list shows the order of
 * events across them. Drive empties that list before it runs a script, and the tests compare it
 * afterwards. Further tests cover capture, focus, dimming, clipping and scaling, and controls that
 * go before their window or outlive it.
 */
#include "gui/paint/paint_control.h"

#include <gmock/gmock.h>

#include "corelib/text/format.h"
#include "gui/windows/window.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "tests/support/drive_window.h"
#include "tests/support/scratch.h"

using platform::Driver;
using platform::Point;
using platform::Rect;
using testing::ElementsAre;

namespace {

using Log = std::vector<std::string>;

// Records the events that it gets.
struct Recorder : LPaintControl {
    Recorder(Log& events, const char* controlName) : log(events), name(controlName) {}

    void Say(const std::string& what) { log.push_back(std::string(name) + ' ' + what); }
    // %g prints whole coordinates without decimals, so the expected entries read "down 5 6".
    void Say(const char* what, Point at) { Say(FormatString("%s %g %g", what, at.x, at.y)); }

    // Fills the whole area with red, the colour that the pixel tests look for.
    void Paint(LPaintContext& context) override {
        const Rect area = context.GetArea();
        context.FillRect(LGuiColor{255, 0, 0}, area.x, area.y, area.w, area.h);
    }
    void OnSize(platform::Size size) override { Say("size", {size.w, size.h}); }
    void OnMouseEnter() override { Say("enter"); }
    void OnMouseLeave() override { Say("leave"); }
    void OnMouseMove(Point at) override { Say("move", at); }
    void OnLButtonDown(Point at) override {
        Say("down", at);
        if (captures) SetCapture();
        // Runs after the press is logged and the capture is taken, so a test's own action sees the
        // control in that state.
        if (onPress) onPress();
    }
    void OnLButtonDblClk(Point at) override { Say("double", at); }
    void OnLButtonUp(Point at) override {
        Say("up", at);
        if (captures) ReleaseMouseCapture();
    }
    void OnRButtonDown(Point at) override { Say("right down", at); }
    void OnRButtonUp(Point at) override { Say("right up", at); }
    void OnMButtonDown(Point at) override { Say("middle down", at); }
    void OnMButtonUp(Point at) override { Say("middle up", at); }
    // The comma operator logs first, then gives true as the result of the handler.
    bool OnMouseWheel(Point, int delta) override { return Say(FormatString("wheel %d", delta)), true; }
    bool OnMouseHWheel(Point, int delta) override { return Say(FormatString("sideways %d", delta)), true; }
    void OnCaptureLost() override { Say("capture lost"); }
    // Returns whether the control used the key. Only T counts as used. Another key goes on to
    // OnChar if it types something, and then to the window if that isn't used either.
    bool OnKeyDown(LKey key) override { return Say("key " + key.GetName()), key == LKey('T'); }
    bool OnKeyRepeat(LKey key) override { return Say("repeat " + key.GetName()), true; }
    bool OnKeyUp(LKey key) override { return Say("key up " + key.GetName()), true; }
    // Uses just this letter. After another one the window still gets the key.
    bool OnChar(const std::string& text) override { return Say("typed " + text), text == "ф"; }

    // Refers to a log owned elsewhere, which has to outlive the control.
    Log& log;
    const char* const name;
    // When set, a press takes the mouse capture and the release gives it back.
    bool captures = false;
    std::function<void()> onPress;
};

struct TestWindow : LWindow {
    explicit TestWindow(Log& events) : log(events) {}
    // Sees only what the focused control left unused, so an entry here proves that the key was
    // passed on.
    bool OnKeyDown(LKey key) override { return log.push_back("window key " + key.GetName()), true; }
    Log& log;
};

class PaintControlTest : public testing::Test {
protected:
    PaintControlTest() {
        window_.CreateNativeWindow({300, 100}, platform::Window::Titled);
        // The ids given here are also the tags by which the scripts find the controls.
        left_.Attach(window_, 1);
        right_.Attach(window_, 2);
        // The controls start 100 apart, so the point (1, 1) of the right one is (101, 1) for the
        // left one.
        window_.SetControlRect(1, {10, 10, 80, 80});
        window_.SetControlRect(2, {110, 10, 80, 80});
        window_.ShowModeless(nullptr, LPlacement::OnScreen);
    }
    // Members go in reverse order, so the controls would be destroyed before window_. This ends
    // the native window while they still exist.
    ~PaintControlTest() override { window_.DestroyWindow(); }

    void Drive(const std::function<void(Driver&)>& script) {
        // Drops what the setup logged, such as the first sizes.
        log_.clear();
        DriveWindow(window_, script);
    }

    // Declared first and so destroyed last, since the window and both controls hold references to
    // it.
    Log log_;
    platform::App app_{"test"};
    TestWindow window_{log_};
    Recorder left_{log_, "left"}, right_{log_, "right"};
};

}  // namespace

TEST_F(PaintControlTest, MouseScript) {
    // These come from SetControlRect in the constructor, before a script has run.
    EXPECT_THAT(log_, ElementsAre("left size 80 80", "right size 80 80"));
    Drive([](Driver& user) {
        user.press({.tag = 1, .at = Point{5, 6}});
        user.moveTo({.tag = 1, .at = Point{7, 8}});
        // The button is still down, so the right control hears nothing yet, and the left one gets
        // no move because it has no capture. The release still goes to the left one, as "up 101
        // 1", and only then come leave and enter.
        user.moveTo({.tag = 2, .at = Point{1, 1}});
        user.releaseButton();
        // Two clicks in a row: the second press arrives as a double click instead of a down, and
        // both have their own up.
        user.click({.tag = 2, .at = Point{1, 2}}, 0, 0, 2);
        user.click({.tag = 2, .at = Point{1, 2}}, 1);
        user.click({.tag = 2, .at = Point{1, 2}}, 2);
        // A left click with this modifier arrives as a right click.
        user.click({.tag = 2, .at = Point{40, 2}}, 0, platform::ControlKey);
        // Without a point the pointer goes to the middle of the control, which logs a move to 40
        // 40 first. One step of the wheel is logged as 8, with its sign.
        user.wheel({.tag = 2}, 0, -1);
        user.wheel({.tag = 2}, 1, 0);
    });
    EXPECT_THAT(log_, ElementsAre("left enter", "left move 5 6", "left down 5 6", "left move 7 8", "left up 101 1",
                                  "left leave", "right enter", "right move 1 2", "right down 1 2", "right up 1 2",
                                  "right double 1 2", "right up 1 2", "right right down 1 2", "right right up 1 2",
                                  "right middle down 1 2", "right middle up 1 2", "right move 40 2",
                                  "right right down 40 2", "right right up 40 2", "right move 40 40", "right wheel -8",
                                  "right sideways 8", "right leave"))
        << "who presses a button stays inside until the release, and hears of no place outside";
}

TEST_F(PaintControlTest, SuperDuringADragChangesNoButton) {
    struct Handler : LMouseHandler {
        bool OnLButtonUp(Point) override { return true; }
    } handler;
    handler.Attach(window_);
    handler.HandleMouse({.kind = platform::MouseEvent::Down});
    // The press came without the modifier that makes a right click, so the release still belongs
    // to the left button. The true that HandleMouse returns comes from OnLButtonUp, the one
    // handler overridden here.
    EXPECT_TRUE(handler.HandleMouse({.kind = platform::MouseEvent::Up, .mods = platform::ControlKey}));
}

TEST_F(PaintControlTest, CaptureBringsAllMoves) {
    left_.captures = true;
    Drive([&](Driver& user) {
        user.press({.tag = 1, .at = Point{5, 6}});
        // With the capture, the left control hears this move too, as 100 0 in its own coordinates.
        // MouseScript shows the same path without it.
        user.moveTo({.tag = 2, .at = Point{0, 0}});
        EXPECT_TRUE(left_.HasCapture());
        user.releaseButton();
        EXPECT_FALSE(left_.HasCapture());
        user.press({.tag = 1, .at = Point{5, 6}});
        // Hiding the control during a press ends its capture. It hears of the loss and then of the
        // leave, and the release that follows gives it no up.
        user.onMain([&] { window_.ShowControl(1, false); });
        user.releaseButton();
    });
    EXPECT_THAT(log_, ElementsAre("left enter", "left move 5 6", "left down 5 6", "left move 100 0", "left up 100 0",
                                  "left leave", "right enter", "right leave", "left enter", "left move 5 6",
                                  "left down 5 6", "left capture lost", "left leave"));
}

TEST_F(PaintControlTest, AClickElsewhereGivesItNoKeyboard) {
    left_.onPress = [this] {  // as when a click opens a window with such controls
        platform::Window& native = *window_.GetNativeWindow();
        // Clears the focus and then moves it on as Tab does. The window holds nothing but painted
        // controls, so the focus must stay empty, even in the middle of a press on one of them.
        native.setFocus(nullptr);
        native.moveFocus(true);
        EXPECT_FALSE(native.focus());
    };
    Drive([](Driver& user) { user.click({.tag = 1}); });
}

// Painted controls take the focus by click, not by Tab. The window gets the keys that they don't use. Letters are
// those of the keys, whatever the layout types.
TEST_F(PaintControlTest, KeysScript) {
    Drive([&](Driver& user) {
        user.key("Tab");
        EXPECT_FALSE(window_.GetNativeWindow()->focus());
        user.click({.tag = 1});
        // Drops the entries of the click, which was needed to give the control the focus.
        log_.clear();
        user.key("t");
        user.key("Ctrl+Я");
        user.key("ф");
        user.key("ы");
        // Marks the end of the typing. What is logged later, as when the pointer leaves, is cut
        // off below.
        log_.push_back("end");
    });
    log_.erase(std::find(log_.begin(), log_.end(), "end"), log_.end());
    // T is used at once, so it types nothing and the window doesn't hear of it. Ctrl is a key of
    // its own, pressed before Z and released after it. The key A types ф, which the control uses.
    // The key S types ы, which it doesn't, so the window gets S after the typed letter.
    EXPECT_THAT(log_,
                ElementsAre("left key T", "left key up T", "left key Ctrl", "window key Ctrl", "left key Ctrl+Z",
                            "window key Ctrl+Z", "left key up Ctrl+Z", "left key up Ctrl", "left key A", "left typed ф",
                            "left key up A", "left key S", "left typed ы", "window key S", "left key up S"));
}

namespace {

// Cuts the coordinates to whole pixels and reads the bytes as blue, green, red, alpha. The alpha
// is part of the result, so a comparison checks it as well.
LGuiColorAlpha PixelOf(const platform::Image& picture, double x, double y) {
    const platform::PixelView pixels = picture.pixels();
    const uint8_t* at = pixels.data + static_cast<int>(y) * pixels.stride + static_cast<int>(x) * 4;
    return {at[2], at[1], at[0], at[3]};
}

}  // namespace

TEST_F(PaintControlTest, IsDimmedWhileItIsDisabled) {
    const std::string path = ScratchFolder() + "/window.png";
    platform::Image picture, dimmed;
    Drive([&](Driver& user) {
        user.grab({}, path);
        picture = platform::Image::load(path);
        user.onMain([&] { left_.Enable(false); });
        user.grab({}, path);
        dimmed = platform::Image::load(path);
        user.click({.tag = 1});
    });
    // The point (1, 1) lies outside both controls and shows the bare window.
    const LGuiColorAlpha red{255, 0, 0}, ground = PixelOf(picture, 1, 1);
    EXPECT_EQ(PixelOf(picture, 50, 50), red);
    // Red has no green in it, so the green found here comes from the window behind. At half
    // strength, a ground of 236 would give 118, and 1 is allowed for rounding.
    EXPECT_NEAR(PixelOf(dimmed, 50, 50).green, ground.green / 2, 1);
    EXPECT_THAT(log_, ElementsAre()) << "disabled, it hears nothing";
}

// A click may close the panel that contains the control. More events follow, since the pointer leaves.
TEST_F(PaintControlTest, MayGoInItsOwnHandler) {
    struct Brief : Recorder {
        using Recorder::Recorder;
        // Destroys the control while its handler runs, so no member may be used after this call.
        void OnLButtonUp(Point) override { gone(); }
        std::function<void()> gone;
    };
    auto brief = std::make_unique<Brief>(log_, "brief");
    brief->gone = [&] { brief = nullptr; };
    brief->Attach(window_, 3);
    window_.SetControlRect(3, {200, 10, 80, 80});
    Drive([](Driver& user) {
        user.press({.tag = 3});
        // Leaves with the button held, so that the release still goes to brief. The other
        // control's enter and leave then follow when brief no longer exists.
        user.moveTo({.tag = 1});
        user.releaseButton();
    });
    EXPECT_EQ(brief, nullptr);
    EXPECT_THAT(log_, ElementsAre("brief enter", "brief move 40 40", "brief down 40 40", "left enter", "left leave"));
}

// The dialog's caller can still read the control's values.
TEST_F(PaintControlTest, OutlivesItsWindow) {
    window_.DestroyWindow();
    // The view goes with the window, but the size stays readable.
    EXPECT_EQ(left_.GetView(), nullptr);
    EXPECT_EQ(left_.GetWidth(), 80);
    // This call and the next must cope with there being no view.
    left_.Invalidate();
    left_.PostCommand(1);
    // The same objects serve again: a new native window first, then a new attach.
    window_.CreateNativeWindow({300, 100}, platform::Window::Titled);
    left_.Attach(window_, 1);
    EXPECT_EQ(left_.GetWindow(), &window_);
    {
        // Its destructor has to take it out of the window, or FindControl would return a dangling
        // pointer.
        Recorder short_(log_, "short");
        short_.Attach(window_, 3);
    }
    EXPECT_EQ(window_.FindControl(3), nullptr);
}

TEST_F(PaintControlTest, ShowsOnlyWhatLiesInItsShape) {
    const std::string path = ScratchFolder() + "/window.png";
    const LGuiColorAlpha red{255, 0, 0}, blue{0, 0, 255};
    left_.SetCornerRadius(20);
    // The polygon is in the control's own coordinates and keeps the upper left triangle. (115, 15)
    // is its point (5, 5), which is inside, and (185, 85) is (75, 75), beyond the diagonal where x
    // + y = 80.
    right_.SetClipPolygon({{0, 0}, {80, 0}, {0, 80}});
    Drive([&](Driver& user) {
        user.grab({}, path);
        const platform::Image shapes = platform::Image::load(path);
        const LGuiColorAlpha ground = PixelOf(shapes, 1, 1);
        EXPECT_EQ(PixelOf(shapes, 11, 11), ground);
        // Away from the rounded corners, red starts at row 11, one below the top of the control's
        // rectangle.
        EXPECT_EQ(PixelOf(shapes, 50, 10), ground);
        EXPECT_EQ(PixelOf(shapes, 50, 11), red);
        EXPECT_EQ(PixelOf(shapes, 115, 15), red);
        EXPECT_EQ(PixelOf(shapes, 185, 85), ground);

        // One blue pixel, as blue, green, red, alpha, which has to cover the whole control.
        uint8_t pixel[4] = {255, 0, 0, 255};
        user.onMain([&] {
            // An empty polygon lifts the clipping, so the point that was cut off before must now
            // show the image.
            right_.SetClipPolygon({});
            right_.ShowImage(platform::Image({pixel, 1, 1, sizeof pixel}));
            left_.dimsWhenDisabled = false;
            left_.Enable(false);
        });
        user.grab({}, path);
        const platform::Image image = platform::Image::load(path);
        EXPECT_EQ(PixelOf(image, 185, 85), blue);
        EXPECT_EQ(PixelOf(image, 50, 50), red) << "disabled, but not dimmed";
    });
}

TEST_F(PaintControlTest, LeavesTheMouseToWhatItLiesOn) {
    struct Commands : Recorder {
        using Recorder::Recorder;
        void OnCommand(int id, int notifyCode) override { Say(FormatString("command %d %d", id, notifyCode)); }
    } glass(log_, "glass");
    glass.ignoresMouse = true;
    glass.Attach(window_, 3);
    window_.SetControlRect(3, {200, 10, 80, 80});
    Drive([&](Driver& user) {
        user.click({.tag = 3});
        user.wheel({.tag = 3}, 0, 1);
        // The queued command must reach OnCommand before the script's end. The click and the wheel
        // step before it leave no entry.
        user.onMain([&] { glass.QueueCommand(7, 2); });
    });
    EXPECT_THAT(log_, ElementsAre("glass command 7 2"));
}

TEST_F(PaintControlTest, DrawsInUnitsOfItsOwn) {
    // The using declarations make these members public, so that the test can call them directly.
    struct Units : Recorder {
        using LPaintControl::ScaleToSize;
        using Recorder::Recorder, LPaintControl::GetPixelSize, LPaintControl::ScaleToDevicePixels;
    } control(log_, "units");
    control.Attach(window_, 3);
    window_.SetControlRect(3, {200, 10, 80, 40});
    // The control is 80 by 40. When the shape isn't kept, each axis scales by itself: 160 units
    // over 80 make a pixel 2 wide, and 20 over 40 make it 0.5 high. The painter's image is a
    // single pixel, which then holds the whole 160 by 20. A given width of 0 leaves the scale at
    // 1.
    const struct {
        platform::Size given;
        bool keepShape;
        platform::Size design, pixels;  // the size of a pixel
    } cases[] = {
        {{160, 20}, false, {2, 0.5}, {160, 20}},
        {{160, 20}, true, {4, 4}, {20, 20}},
        {{0, 20}, false, {1, 1}, {1, 1}},
    };
    for (const auto& c : cases) {
        uint8_t pixel[4];
        platform::Painter painter({pixel, 1, 1, sizeof pixel});
        LPaintContext context(painter, {0, 0, 1, 1});
        control.ScaleToSize(context, c.given, c.keepShape);
        EXPECT_EQ(control.GetPixelSize(context), c.design);
        // Without this the second scale would add to the first.
        context.ResetTransform();
        control.ScaleToDevicePixels(context, c.given, c.keepShape);
        EXPECT_EQ(control.GetPixelSize(context), c.pixels);
    }
}
