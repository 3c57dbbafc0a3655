/*
 * Opens a dialog with recording overrides and checks its layout, its remembered place and its
 * result. Open leads to OnReady, which calls ready; that callback takes the measurements that need
 * an open window and then has to call Cancel, after which the test compares what was stored.
 */
#include "gui/windows/window_dialog.h"

#include <gtest/gtest.h>

#include "corelib/settings/settings.h"
#include "gui/event_pump.h"
#include "platform/loop.h"

using platform::makeRef;
using platform::Rect;
using platform::Size;

namespace {

struct Browser : LWindowDialog {
    void Build() override { AddControl(kBottomBar, makeRef<platform::View>()); }
    void OnReady() override { ready(); }
    double PlaceToolbar(double width) override { return toolbarWidth = width, 40; }
    void Layout(Rect area) override { laidOut = area; }
    using LWindowDialog::panel_;

    bool Open() { return OpenAsWindow(nullptr, "BrowserTest", {60, 20}, {40, 10}); }

    std::function<void()> ready = [this] { Cancel(); };
    double toolbarWidth = 0;
    Rect laidOut;
};

}  // namespace

TEST(WindowDialog, LaysOutBetweenItsBars) {
    const platform::App app("test");
    Browser browser;
    Rect bar;
    browser.ready = [&] {
        bar = browser.GetControlRect(kBottomBar);
        browser.Cancel();
    };
    browser.Open();
    EXPECT_EQ(browser.toolbarWidth, 60 * kCellWidth);
    // The 20 rows are 340 high. The toolbar's 40, as returned by PlaceToolbar, go off at the top
    // and the bottom bar's 30 at the bottom, which leaves 270 from 40 on.
    EXPECT_EQ(browser.laidOut, (Rect{0, 40, 480, 340 - 40 - 30}));
    EXPECT_EQ(bar, (Rect{0, 310, 480, 30}));
}

// The window opens centred the first time, then at its last place, and never smaller than its minimum.
TEST(WindowDialog, OpensWhereItWas) {
    const platform::App app("test");
    // A place kept from an earlier run would stop the first opening from being centred.
    DeleteSettingSection("BrowserTest");
    Browser browser;
    Rect frames[3];
    for (Rect& frame : frames) {
        browser.ready = [&] {
            frame = browser.GetWindowRect();
            EXPECT_FALSE(browser.Open()) << "it is open";
            // The size changes after the frame was read, so only the corners of the first two
            // frames are compared below.
            browser.SetClientSize({500, 300});
            browser.Cancel();
        };
        browser.Open();
    }
    const Rect screen = platform::mainScreen().visible;
    EXPECT_NEAR(frames[0].x + frames[0].w / 2, screen.w / 2, 1);
    EXPECT_EQ(frames[1].x, frames[0].x);
    EXPECT_EQ(frames[1].y, frames[0].y);
    EXPECT_EQ(frames[2], frames[1]);
    // 10 is less than the minimum of 40 cells that Open passes, so the minimum wins.
    WriteSetting("BrowserTest", "Width", "10");
    browser.ready = [&] {
        EXPECT_EQ(browser.GetSize().w, 40 * kCellWidth);
        browser.Cancel();
    };
    browser.Open();
}

TEST(WindowDialog, CancelledPanelsCount) {
    const platform::App app("test");
    Browser browser;
    for (const bool panel : {false, true}) {
        browser.panel_ = panel;
        EXPECT_EQ(browser.Open(), panel);
    }
}
