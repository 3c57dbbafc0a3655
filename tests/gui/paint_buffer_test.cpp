/*
 * Tests the paint buffers that fill a window's background, by reading back the pixels that the
 * window shows. The fixture opens a window of 100 by 60. Drive runs a script against it, Look
 * grabs it to a PNG and loads that into picture_, and At reads a point of the picture taken last.
 * So a script has to call Look after a change before it asks At, and it changes a buffer through
 * onMain.
 */
#include "gui/paint/paint_buffer.h"

#include <gtest/gtest.h>

#include "gui/windows/window.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "tests/support/drive_window.h"
#include "tests/support/scratch.h"

using platform::Driver;

namespace {

// Counts its drawings, so that a test can tell a kept one from a new one. The blue square spans 10
// to 30 both ways: (20, 20) lies in it, (40, 20) shows the background.
struct Custom : LCustomPaintBuffer {
    void PaintCustom(LPaintContext& context) override {
        ++times;
        context.FillRect(LGuiColor{0, 0, 255}, 10, 10, 20, 20);
    }
    int times = 0;
};

class PaintBufferTest : public testing::Test {
protected:
    PaintBufferTest() {
        window_.CreateNativeWindow({100, 60}, platform::Window::Titled);
        window_.ShowModeless(nullptr, LPlacement::OnScreen);
    }

    void Look(Driver& user) {
        const std::string path = ScratchFolder() + "/window.png";
        user.grab({}, path);
        picture_ = platform::Image::load(path);
    }
    LGuiColor At(int x, int y) const {
        const platform::PixelView pixels = picture_.pixels();
        // Rows are stride bytes apart, and a pixel is stored as blue, green, red, alpha, hence the
        // reversed indices below.
        const uint8_t* at = pixels.data + y * pixels.stride + x * 4;
        return {at[2], at[1], at[0]};
    }
    void Drive(const std::function<void(Driver&)>& script) { DriveWindow(window_, script); }

    platform::App app_{"test"};
    LWindow window_;
    platform::Image picture_;
};

constexpr LGuiColor kRed{255, 0, 0}, kGreen{0, 255, 0}, kBlue{0, 0, 255}, kBlack{}, kWhite{255, 255, 255};

}  // namespace

TEST_F(PaintBufferTest, EachKind) {
    Drive([&](Driver& user) {
        Look(user);
        // The look without a buffer, which must come back after the detach.
        const LGuiColor systems = At(50, 30);
        {
            LOffscreenPaintBuffer buffer;
            user.onMain([&] {
                buffer.SetBackgroundColor(kRed);
                buffer.AttachToWindow(window_);
            });
            Look(user);
            EXPECT_EQ(At(50, 30), kRed);

            user.onMain([&] { buffer.SetGradient(kBlack, kWhite, true); });
            Look(user);
            EXPECT_LT(At(50, 0).red, 10);
            EXPECT_GT(At(50, 59).red, 245);
            EXPECT_EQ(At(0, 30), At(99, 30));
            user.onMain([&] { buffer.SetGradient(kBlack, kWhite, false); });
            Look(user);
            EXPECT_LT(At(0, 30).red, 10);
            EXPECT_GT(At(99, 30).red, 245);

            // One pixel has to fill the whole window, so two opposite corners are checked.
            uint32_t green = 0xFF00FF00;
            user.onMain([&] { buffer.SetImage(platform::Image({reinterpret_cast<uint8_t*>(&green), 1, 1, 4})); });
            Look(user);
            EXPECT_EQ(At(0, 0), kGreen);
            EXPECT_EQ(At(99, 59), kGreen);
            user.onMain([&] { buffer.DetachFromWindow(); });
        }
        Look(user);
        EXPECT_EQ(At(50, 30), systems);
    });
}

TEST_F(PaintBufferTest, CustomDrawingIsKept) {
    Custom buffer;
    buffer.SetBackgroundColor(kRed);
    buffer.AttachToWindow(window_);
    Drive([&](Driver& user) {
        Look(user);
        // Nothing changed since the first grab, so this one must reuse the drawing and leave the
        // count at 1.
        Look(user);
        EXPECT_EQ(buffer.times, 1);
        EXPECT_EQ(At(20, 20), kBlue);
        EXPECT_EQ(At(40, 20), kRed);
        user.onMain([&] { buffer.Invalidate(); });
        Look(user);
        EXPECT_EQ(buffer.times, 2);
    });
}
