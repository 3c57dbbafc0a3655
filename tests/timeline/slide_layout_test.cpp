/*
 * Tests the storyboard in two stages. The first tests ask a hand-made MVSlideLayout for slides and
 * for times to step to. The others run the control in a real window: its constructor arguments are
 * the session and a layout, the tests call its mouse and key handlers directly, and they read
 * slide positions from that same layout. Changes made to the composition after the set-up need a
 * Refresh() before the slides are used.
 */
#include "timeline/storyboard/slide_layout.h"

#include "corelib/settings/variants.h"
#include "gui/windows/window.h"
#include "tests/editor/editor_test.h"
#include "timeline/storyboard/storyboard.h"

TEST(SlideLayout, StepsGoFromSlideToSlide) {
    // Stepping back from within a slide, as from 700, leads to its own start at 400; from exactly
    // 400 it leads on to 0. At the end, 1500, a step forward stays there.
    const MVSlideLayout layout{.slides = {{0, 400}, {400, 1000}, {1000, 1500}}, .times = {0, 400, 1000}};
    const struct {
        int64_t from, next, previous;
    } steps[] = {{0, 400, 0}, {399, 400, 0}, {400, 1000, 0}, {700, 1000, 400}, {1200, 1500, 1000}, {1500, 1500, 1000}};
    for (const auto& [from, next, previous] : steps) {
        EXPECT_EQ(layout.FindNextTime(from, true), next) << from;
        EXPECT_EQ(layout.FindNextTime(from, false), previous) << from;
    }
}

TEST(SlideLayout, StepsLeadToBothEndsOfTheShow) {
    // The only time listed is 300, yet steps also reach 0 and 1000, the ends of the slide.
    const MVSlideLayout layout{.slides = {{0, 1000}}, .times = {300}};  // its photo fades in
    for (const int64_t from : {200, 300}) EXPECT_EQ(layout.FindNextTime(from, false), 0);
    EXPECT_EQ(layout.FindNextTime(300, true), 1000);
}

TEST(SlideLayout, ASlideBeginsWithTheMillisecondInWhichItsKeyLies) {
    // Time 400 is before 400.6, but it is the whole millisecond in which the second slide starts,
    // so it belongs to that slide.
    const MVSlideLayout layout{.slides = {{0, 400.6}, {400.6, 1000}, {1000, 1500}}};
    EXPECT_EQ(layout.FindSlideAtTime(400), 1);
}

// The left object is on all three slides, the right one only on the second.
class StoryBoard : public EditorSessionTest {
protected:
    struct Control : MVStoryBoard {
        using MVStoryBoard::MVStoryBoard;
        using MVStoryBoard::OnKeyDown;
        using MVStoryBoard::OnLButtonDblClk;
        using MVStoryBoard::OnLButtonDown;
        using MVStoryBoard::OnLButtonUp;
        using MVStoryBoard::OnMouseMove;
    };
    // Position keys at 0, 200 and 400 cut the 600 ms into three slides of 200 ms. The right object
    // lasts from 200 to 399 and so doesn't reach the third. Both variants are set anew for each
    // test, since one test changes the second.
    StoryBoard() {
        SetSplitVariant("MORVANEPlayselslideon", "MORVANEPlayselslideoff", true);
        SetSplitVariant("MORVANEDelslidestorybrdon", "MORVANEDelslidestorybrdoff", false);
        Composition().duration = Object(0).duration = 600;
        Composition().format.frameRate = 25;
        for (const double start : {0, 200, 400}) Object(0).GetTransform().GetPosition().SetKeyAtTime({}, start);
        Object(1).origin = 200;
        Object(1).duration = 199;
        window_.CreateNativeWindow({600, 100}, platform::Window::Titled);
        slides_.Attach(window_, 1);
        window_.SetControlRect(1, {0, 0, 600, 100});
        window_.ShowModeless(nullptr, LPlacement::OnScreen);
        slides_.Refresh();
    }
    ~StoryBoard() override { window_.DestroyWindow(); }
    void Click(int slide, platform::Point at) {
        at.x += layout_.GetSlideX(slide);
        slides_.OnLButtonDown(at);
        slides_.OnLButtonUp(at);
    }

    LWindow window_;
    MVSlideLayout layout_;
    // Declared after the layout it is given, so it is built later and destroyed earlier.
    Control slides_{session, layout_};
};

TEST_F(StoryBoard, AClickDeselectsWhatIsNotOnTheSlide) {
    Composition().SelectObjects([](const MVObject&) { return true; });
    Click(1, {5, 40});
    EXPECT_EQ(Composition().GetSelectedObjects().size(), 2U);
    Click(2, {5, 40});
    EXPECT_THAT(Composition().GetSelectedObjects(), testing::ElementsAre(&Object(0)));
}

TEST_F(StoryBoard, DeleteTakesTheSlideUnlessObjectsWereSelectedSince) {
    Click(1, {5, 40});
    Composition().SelectObject(Object(0));
    EXPECT_FALSE(slides_.OnKeyDown(LKey(LKey::Delete)));
    Click(1, {5, 40});
    EXPECT_TRUE(slides_.OnKeyDown(LKey(LKey::Delete)));
    EXPECT_EQ(Composition().duration, 400);
}

TEST_F(StoryBoard, AClickShowsWhatDeleteTakesAlsoWhileItFadesIn) {
    Composition().RemoveChildren();
    for (const int start : {0, 200}) {
        MVImageSource source("/photo.png", LImageFormat(PixelBGRA32, 1280, 720));
        MVObject& photo = Composition().AppendChild(source.CreateObject());
        photo.origin = start;
        photo.duration = 400;
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    // The second photo starts at 200 and takes another 200 ms to fade in, so it is fully visible
    // at 400. The click goes to that time, not to the start of the slide.
    MVAnimatedValue<double>& opacity = Object(1).GetTransform().GetOpacity();
    opacity.SetKeyAtTime(0, 0);
    opacity.SetKeyAtTime(1, 200);
    slides_.Refresh();
    Click(1, {5, 40});
    EXPECT_EQ(Composition().currentTime, 400);
    EXPECT_TRUE(slides_.OnKeyDown(LKey(LKey::Delete)));
    EXPECT_EQ(Composition().ListObjects().size(), 1U);
    EXPECT_EQ(Object(0).GetStart(), 0);
}

TEST_F(StoryBoard, ADoubleClickDeletesOneSlide) {
    SetSplitVariant("MORVANEDelslidestorybrdon", "MORVANEDelslidestorybrdoff", true);
    const platform::Point button{layout_.GetSlideWidth() - 10, 20};
    Click(0, button);
    // A double click arrives as press, release, double click, release. The first pair has deleted
    // a slide already; the rest must not delete the next one, so 600 shrinks by 200 just once.
    slides_.OnLButtonDblClk({layout_.GetSlideX(0) + button.x, button.y});
    slides_.OnLButtonUp({layout_.GetSlideX(0) + button.x, button.y});
    EXPECT_EQ(Composition().duration, 400);
}

// The round with Escape comes first and has to leave all as it was. In the second, the first slide
// drops in front of the third, so the right object moves from 200 to 0.
TEST_F(StoryBoard, EscapeTakesADragBack) {
    for (const bool escapes : {true, false}) {
        slides_.OnLButtonDown({layout_.GetSlideX(0) + 5, 40});
        slides_.OnMouseMove({layout_.GetSlideX(2), 40});
        if (escapes) EXPECT_TRUE(slides_.OnKeyDown(LKey(LKey::Escape)));
        slides_.OnLButtonUp({layout_.GetSlideX(2), 40});
        EXPECT_EQ(Object(1).GetStart(), escapes ? 200 : 0);
    }
    EXPECT_EQ(Composition().currentTime, 200) << "it shows the slide that was moved";
}

TEST_F(StoryBoard, ADragScrollsAtTheEnds) {
    // Adds enough slides that they no longer fit and the strip can scroll.
    for (int time = 10; time < 200; time += 10) Object(0).GetTransform().GetPosition().SetKeyAtTime({}, time);
    slides_.Refresh();
    slides_.OnLButtonDown({layout_.GetSlideX(0) + 5, 40});
    const auto holdAt = [&](double x, int first) {
        slides_.OnMouseMove({x, 40});
        // The mouse moves once and is then held, so the scrolling has to go on by itself while the
        // event loop runs, for 500 turns at most.
        for (int i = 0; i < 500 && layout_.first != first; ++i) platform::runOnce(0.01);
        EXPECT_EQ(layout_.first, first);
    };
    holdAt(layout_.width - 2, 2);
    holdAt(2, 0);
    slides_.OnLButtonUp({layout_.GetSlideX(0) + 5, 40});
}

TEST_F(StoryBoard, ASlideIsPlayedUpToItsLastFrame) {
    session.GetPlayback().onFrame = [this](int64_t time) { session.SetCurrentTime(time); };
    Click(1, {layout_.GetSlideWidth() - 44, 24});  // the second button from the right
    EXPECT_TRUE(session.GetPlayback().IsPlaying());
    for (int i = 0; i < 1000 && session.GetPlayback().IsPlaying(); ++i) platform::runOnce(0.01);
    // The slide lasts from 200 to 400, and with frames of 40 ms its last one starts at 360.
    EXPECT_EQ(Composition().currentTime, 360);
}
