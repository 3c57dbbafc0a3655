/*
 * Drives the time, duration and frame rate controls of MVTimeFields in a small window and looks at
 * what reaches the session. The window only passes commands and keys on to the controls. A typed
 * duration becomes an undoable edit with Return, while refused texts and those left with Escape
 * change nothing. The tests set up the model directly, not through edits, so the undo list is
 * empty until the user does something.
 */
#include "canvas/bars/time_fields.h"

#include <gtest/gtest.h>

#include "corelib/settings/variants.h"
#include "editor/messages.h"
#include "model/shape_object.h"
#include "platform/testing.h"
#include "tests/support/drive_window.h"

namespace {

// These have to match the ids that Create gives to its controls, as both the layout and the clicks
// go by them.
constexpr int kTime = 1004, kDuration = 1013, kFrameRate = 1015;

struct Bar : LWindow {
    void Build() override {
        times.Create();
        SetControlRect(kTime, {0, 0, 100, 30});
        SetControlRect(kDuration, {100, 0, 100, 30});
        SetControlRect(kFrameRate, {200, 0, 100, 30});
    }
    void OnCommand(int id, int) override { times.OnCommand(id); }
    bool OnKeyDown(LKey) override {
        times.EndTyping();  // the main window does so before each command
        return true;
    }

    // Has to stay above times, which is given the session when it is constructed.
    MVEditorSession session;
    MVTimeFields times{*this, session};
};

}  // namespace

TEST(TimeFields, TheButtonShowsTheTimeAfterItWasPressed) {
    const platform::App app("canvas_tests");
    SetSplitVariant("MORVANECursordurationframeratelocon", "MORVANECursordurationframeratelocoff", false);
    Bar bar;
    bar.session.CreateProject();
    // Answers the button's request for a time by moving the session to 2000 ms, which the label
    // shows as two seconds.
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

TEST(TimeFields, RefusedTextsLeaveNothingBehind) {
    const platform::App app("canvas_tests");
    SetSplitVariant("MORVANECursordurationframeratelocon", "MORVANECursordurationframeratelocoff", true);
    Bar bar;
    bar.session.CreateProject();
    MVSourceComposition& composition = *bar.session.GetComposition();
    composition.duration = 30'000;
    composition.format.frameRate = 30;
    // As long as the composition, to see that a refused duration doesn't touch the objects either.
    composition.AppendChild(std::make_unique<MVObjectShape>("круг")).duration = 30'000;
    bar.CreateNativeWindow({300, 100}, platform::Window::Titled);
    bar.ShowModeless(nullptr, LPlacement::OnScreen);
    bar.times.Update();
    DriveWindow(bar, [&](platform::Driver& user) {
        // Refused means that the old value stays. Rounding 1,5 to whole seconds or lowering 75 to
        // an allowed rate would fail here as well.
        for (const auto& [field, text] : {std::pair(kDuration, "1,5"), std::pair(kFrameRate, "75")}) {
            user.click({.tag = field});
            user.key("Ctrl+A");
            user.type(text);
            user.key("Return");
            const MVSourceComposition& now = *bar.session.GetComposition();
            EXPECT_EQ(now.duration, 30'000) << text;
            EXPECT_EQ((*now.Objects().begin()).duration, 30'000) << text;
            EXPECT_EQ(now.format.frameRate, 30) << text;
            EXPECT_FALSE(bar.session.GetUndoSteps().CanUndo()) << text;
        }
        // The duration field accepts the same text with Return further down, so there it is Escape
        // that keeps the 12 out.
        for (const int field : {kTime, kDuration, kFrameRate}) {
            user.click({.tag = field});
            user.key("Ctrl+A");
            user.type("12");
            user.key("Escape");
            const MVSourceComposition& now = *bar.session.GetComposition();
            EXPECT_EQ(now.currentTime, 0);
            EXPECT_EQ(now.duration, 30'000);
            EXPECT_EQ(now.format.frameRate, 30);
        }
        user.click({.tag = kDuration});
        user.key("Ctrl+A");
        user.type("12");
        user.key("Return");
        EXPECT_EQ(bar.session.GetComposition()->duration, 12'000);
    });
}

TEST(TimeFields, TitlesLastAsLongAsTheSlideShow) {
    const platform::App app("canvas_tests");
    SetSplitVariant("MORVANECursordurationframeratelocon", "MORVANECursordurationframeratelocoff", true);
    Bar bar;
    bar.session.CreateProject();
    bar.session.showsStoryboard = true;
    MVSourceComposition& composition = *bar.session.GetComposition();
    composition.duration = 30'000;
    for (const char* name : {"фигура", "титул"}) {
        composition.AppendChild(std::make_unique<MVObjectShape>(name)).duration = 30'000;
    }
    auto& slides = (*composition.Objects().begin()).GetTransform().GetPosition();
    // The keys of the position are the starts of the slides. The last one, at 16 s, lies behind
    // the 12 s that are typed first, so the show is also cut before its last slide.
    for (const int time : {0, 8000, 16'000}) slides.AddKeyAtTime(time);
    bar.CreateNativeWindow({300, 100}, platform::Window::Titled);
    bar.ShowModeless(nullptr, LPlacement::OnScreen);
    bar.times.Update();
    DriveWindow(bar, [&](platform::Driver& user) {
        // Once shorter and once longer than the 30 s of the start. The second object has no keys
        // and must follow too.
        for (const int64_t seconds : {12, 40}) {
            user.click({.tag = kDuration});
            user.key("Ctrl+A");
            user.type(std::to_string(seconds));
            user.key("Return");
            for (const MVObject& object : bar.session.GetComposition()->Objects()) {
                EXPECT_EQ(object.duration, seconds * 1000) << object.GetName();
            }
        }
        // Each Return has made one step, so undo leads from 40 back to 12 and then to 30 seconds.
        for (const int64_t before : {12'000, 30'000}) {
            user.onMain([&] { bar.session.Undo(); });
            EXPECT_EQ(bar.session.GetComposition()->duration, before);
        }
    });
}
