#include "canvas/bars/time_fields.h"

#include <gtest/gtest.h>

#include "corelib/settings/variants.h"
#include "editor/messages.h"
#include "platform/testing.h"
#include "tests/support/drive_window.h"

namespace {

constexpr int kTime = 1004;

struct Bar : LWindow {
    void Build() override {
        times.Create();
        SetControlRect(kTime, {0, 0, 100, 30});
    }
    void OnCommand(int id, int) override { times.OnCommand(id); }

    MVEditorSession session;
    MVTimeFields times{*this, session};
};

}  // namespace

TEST(TimeFields, TheButtonShowsTheTimeAfterItWasPressed) {
    const platform::App app("canvas_tests");
    SetSplitVariant("MORVANECursordurationframeratelocon", "MORVANECursordurationframeratelocoff", false);
    Bar bar;
    bar.session.CreateProject();
    const auto answer =
        bar.session.requests.Take<editor::AskForTime>([&](const auto&) { bar.session.SetCurrentTime(2000); });
    bar.CreateNativeWindow({300, 100}, platform::Window::Titled);
    bar.ShowModeless(nullptr, LPlacement::OnScreen);
    DriveWindow(bar, [&](platform::Driver& user) {
        user.click({.tag = kTime});
        user.onMain([&] { bar.times.Update(); });
        EXPECT_EQ(bar.GetLabelText(kTime), "00:00:02.00");
    });
}
