/*
 * Checks how dragging a bar on the timeline changes the inPoint, origin and duration of objects,
 * where an object starts at origin plus inPoint. The BarTiming tests call the arithmetic for a
 * single bar directly, with fixed cases and with seeded random ones. BarParts and Snapping cover
 * which part of a bar a press hits and how far ends are pulled to targets. The BarDrag tests run
 * whole drags on a session: a drag is made with a scale, the held object, a part, the pressed x
 * and the snap times, and then gets one or more Move calls. Their x values are points of the
 * scale, so the same way means different times at different scales.
 */
#include "timeline/rows/bar_drag.h"

#include <random>
#include <utility>

#include "editor/slides/slide_objects.h"
#include "editor/slides/slide_pages.h"
#include "editor/slides/slide_scenes.h"
#include "editor/slides/slides.h"
#include "model/project_item.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "tests/editor/editor_test.h"
#include "timeline/rows/row_painter.h"

using testing::ElementsAre;

// A timing is listed as inPoint, origin, duration, so the clip runs from 1400 to 3400 ms. Pulling
// its start by -900 stops after 400, where the inPoint reaches 0, and the duration grows to 2400.
// Pulling its end by 9000 stops at 3600, as 400 + 3600 is the whole media. Media by 900 also stops
// at 400, and the origin takes up what the inPoint loses, so the bar stays in place.
TEST(BarTiming, FollowsTheDrag) {
    constexpr MVDraggedBar clip{.timing = {400, 1000, 2000}, .isClip = true, .mediaLength = 4000};
    // Not a clip: trimming its start moves the origin and leaves the inPoint at 0, and no media
    // length limits it.
    constexpr MVDraggedBar shape{.timing = {0, 1000, 2000}};
    const struct {
        MVDraggedBar bar;
        MVBarPart part;
        int64_t offset;
        MVObjectTiming expected;
    } cases[] = {
        {clip, MVBarPart::Bar, 200, {400, 1200, 2000}},      {clip, MVBarPart::Start, 200, {600, 1000, 1800}},
        {clip, MVBarPart::Start, -900, {0, 1000, 2400}},     {clip, MVBarPart::Start, 9000, {2360, 1000, 40}},
        {clip, MVBarPart::End, 9000, {400, 1000, 3600}},     {clip, MVBarPart::Media, 900, {0, 1400, 2000}},
        {clip, MVBarPart::Media, -9000, {2000, -600, 2000}}, {shape, MVBarPart::Start, 200, {0, 1200, 1800}},
        {shape, MVBarPart::Start, -200, {0, 800, 2200}},     {shape, MVBarPart::End, -9000, {0, 1000, 40}},
    };
    for (const auto& c : cases) {
        // At 25 frames a second, the shortest bar is one frame of 40 ms, which is what remains in
        // the cases with a way of 9000 or -9000 towards the other end.
        const MVObjectTiming timing = ComputeDraggedTiming(c.bar, c.part, c.offset, 25);
        EXPECT_EQ(timing, c.expected) << static_cast<int>(c.part) << " by " << c.offset << ": " << timing.inPoint
                                      << ", " << timing.origin << ", " << timing.duration;
    }
}

TEST(BarTiming, SomethingOfTheObjectAlwaysStays) {
    // The fixed seed makes a failure repeatable.
    std::mt19937 random(1);
    const auto any = [&](int most) { return static_cast<int64_t>(random() % static_cast<unsigned>(most)); };
    for (int i = 0; i < 20'000; ++i) {
        const MVObjectTiming timing{any(5000), any(9000) - 3000, 1 + any(9000)};
        // The media is at least as long as the part in use, with 0, 500 or 1000 ms left behind it,
        // so that clips without any reserve come up too.
        const MVDraggedBar bar{
            .timing = timing, .isClip = any(2) == 1, .mediaLength = timing.inPoint + timing.duration + any(3) * 500};
        const auto part = static_cast<MVBarPart>(any(4));
        const MVObjectTiming now = ComputeDraggedTiming(bar, part, any(30'000) - 15'000, 30);
        // A frame at 30 a second is 33.3 ms. Durations begin at 1 ms here, so even a bar that was
        // shorter than a frame has to come out with at least 33.
        ASSERT_GE(now.duration, 33);
        ASSERT_TRUE(!bar.isClip || now.inPoint >= 0);
    }
}

TEST(BarTiming, OnlyTheDraggedEndMoves) {
    std::mt19937 random(1);
    const auto any = [&](int most) { return static_cast<int64_t>(random() % static_cast<unsigned>(most)); };
    for (const double rate : {24000 / 1001.0, 25.0, 30000 / 1001.0, 30.0, 60000 / 1001.0}) {
        for (int i = 0; i < 2000; ++i) {
            // At least two frames, so that an end can move without reaching the limit of one frame
            // at once.
            const int64_t first = any(500), frames = 2 + any(200), inPoint = any(3000);
            const int64_t start = TimeOfFrame(first, rate), end = TimeOfFrame(first + frames, rate);
            // The origin is chosen so that origin plus inPoint gives the start, which lies on a
            // frame like the end.
            const MVDraggedBar bar{.timing = {inPoint, start - inPoint, end - start},
                                   .isClip = any(2) == 1,
                                   .mediaLength = inPoint + end - start + any(3000)};
            const auto part = static_cast<MVBarPart>(any(4));
            int64_t offset = any(8000) - 4000;
            // A moved bar gets an offset that leads to a frame. Other parts get any offset, as the
            // calculation has to find the frame itself.
            if (part == MVBarPart::Bar) offset = TimeOnFrame(static_cast<double>(start + offset), rate) - start;
            const MVObjectTiming now = ComputeDraggedTiming(bar, part, offset, rate);
            // Compared in frames, because the same number of frames can differ by a millisecond:
            // at 30 a second, a frame takes 33 or 34 whole milliseconds.
            const int64_t length = FrameAt(static_cast<double>(now.duration), rate);
            if (part == MVBarPart::Bar) ASSERT_EQ(length, frames);
            // The end that isn't held must stay to the millisecond. Shifting the media holds both
            // ends, so it appears in this check and in the next one.
            if (part == MVBarPart::Start || part == MVBarPart::Media) ASSERT_EQ(now.GetStart() + now.duration, end);
            if (part == MVBarPart::End || part == MVBarPart::Media) ASSERT_EQ(now.GetStart(), start);
            if (bar.isClip) ASSERT_LE(now.inPoint + now.duration, bar.mediaLength);
        }
    }
}

TEST(BarTiming, PartsOfAClipStillContinueEachOther) {
    for (int64_t cut = 1; cut < 60; ++cut) {
        const int64_t start = TimeOfFrame(cut, 30);
        for (int64_t frames = 1; frames < 30; ++frames) {
            // The second part of a clip that was cut at a frame: its inPoint is the time of the
            // cut, and its origin is that of the uncut clip.
            const MVDraggedBar part{.timing = {start, 0, 1000}, .isClip = true, .mediaLength = 9000};
            const MVObjectTiming moved = ComputeDraggedTiming(part, MVBarPart::Bar, TimeOfFrame(frames, 30), 30);
            // Parts continue each other when their origins are equal, so the origin has to land
            // exactly on the time of the moved frames. The start must be on a frame as well. Two
            // rounded times needn't add up to the rounded sum, so the inPoint may have to take the
            // odd millisecond.
            ASSERT_EQ(moved.origin, TimeOfFrame(frames, 30));
            ASSERT_EQ(moved.GetStart(), TimeOfFrame(cut + frames, 30));
        }
    }
}

// Whichever of them is held, and so however long the way is in whole milliseconds
TEST(BarTiming, ClipsBeginWithTheSamePictureAfterManyMoves) {
    // Starts at 0, as the origin cancels the inPoint.
    MVDraggedBar bar{.timing = {333, -333, 1000}, .isClip = true, .mediaLength = 9000};
    // The way alternates between 1433 and 1432 ms, both close to 43 frames (1433.3 ms). Simply
    // added, 60 moves would give 85,950 ms. Landing on a frame each time gives 60 * 43 frames,
    // which is 86,000 ms.
    for (int i = 0; i < 60; ++i) bar.timing = ComputeDraggedTiming(bar, MVBarPart::Bar, 1433 - i % 2, 30);
    EXPECT_EQ(bar.timing.GetStart(), TimeOfFrame(60 * 43, 30));
    // Corrections of a millisecond must not add up over the moves, or the clip would begin with
    // another picture.
    EXPECT_NEAR(static_cast<double>(bar.timing.inPoint), 333, 1);
}

// Otherwise, the background would flash up between the clip and the one before it.
TEST(BarTiming, AWholeClipBeginsOnAFrameAgain) {
    for (int64_t cut = 1; cut < 20; ++cut) {
        for (int64_t frames = 1; frames < 20; ++frames) {
            // The clip begins at 100 ms, which is frame 3, and uses its whole media.
            MVDraggedBar clip{.timing = {0, 100, 1000}, .isClip = true, .mediaLength = 1000};
            const auto drag = [&](MVBarPart part, int64_t offset) {
                // The result is kept in the clip, so each drag goes on from the one before.
                clip.timing = ComputeDraggedTiming(clip, part, offset, 30);
            };
            // With cut and frames both 1, the start is trimmed to frame 4, the bar is moved to
            // frame 5, and the start is then pulled out as far as the media allows, which leads
            // back to frame 4.
            drag(MVBarPart::Start, TimeOfFrame(3 + cut, 30) - 100);
            drag(MVBarPart::Bar, TimeOfFrame(3 + cut + frames, 30) - clip.timing.GetStart());
            drag(MVBarPart::Start, -9000);
            EXPECT_EQ(clip.timing.GetStart(), TimeOfFrame(3 + frames, 30)) << cut;
            EXPECT_EQ(clip.timing.inPoint, 0);
            // The media is 1000 ms long. The clip may lose a little to begin on a frame, but can't
            // gain any.
            EXPECT_LE(clip.timing.duration, 1000);
        }
    }
}

TEST(BarParts, ShortBarsCanBeGrabbed) {
    // The first two numbers are the ends of the bar, the last two how far its media reaches. The
    // narrow bar has no media beyond its ends, the wide one has 50 points on both sides.
    constexpr MVBarExtent narrow{100, 110, 100, 110}, wide{100, 200, 50, 250};
    const struct {
        MVBarExtent bar;
        double x;
        std::optional<MVBarPart> expected;
    } cases[] = {
        {narrow, 94, {}},
        {narrow, 96, MVBarPart::Start},
        {narrow, 102, MVBarPart::Start},
        {narrow, 103, MVBarPart::Bar},
        {narrow, 107, MVBarPart::Bar},
        {narrow, 108, MVBarPart::End},
        {narrow, 114, MVBarPart::End},
        {wide, 104, MVBarPart::Start},
        {wide, 105, MVBarPart::Bar},
        {wide, 196, MVBarPart::End},
        {wide, 210, MVBarPart::Media},
    };
    // An end can also be grabbed from just outside: 96 hits the narrow bar, 94 doesn't. Inside,
    // the zones of the ends shrink with the bar, so that 103 to 107 is left for moving it, while
    // the wide bar still gives 104 to its start. Beyond the end of the wide bar, 210 hits the
    // media.
    for (const auto& c : cases) EXPECT_EQ(HitBarPart(c.bar, c.x), c.expected) << c.x;
}

TEST(Snapping, KeepsWhatFitsExactly) {
    const int64_t ends[] = {5000, 9000}, targets[] = {5233, 5000, 9100};
    // 5000 already lies on a target, so nothing moves, though 9000 has a target just 100 away.
    EXPECT_EQ(FindSnapOffset(ends, targets, 300), 0);
    // With one end and one target, 5233 - 5000 = 233 is within 300 but not within 200.
    EXPECT_EQ(FindSnapOffset({ends, 1}, {targets, 1}, 300), 233);
    EXPECT_EQ(FindSnapOffset({ends, 1}, {targets, 1}, 200), std::nullopt);
}

using BarDrag = EditorSessionTest;

TEST_F(BarDrag, BeginsAwayFromThePressAndStaysInTheComposition) {
    // 3000 points for 30,000 ms: one point is 10 ms.
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    MVObject& object = Object(0);
    object.selected = true;
    const int64_t start = object.GetStart();
    MVBarDrag drag(session, scale, object.Serial(), MVBarPart::Bar, 500, {});
    // Three points are too few to begin a drag, ten are enough. Once it has begun, going back to
    // 502 still moves the bar instead of counting as a press.
    drag.Move({{503, 0}});
    EXPECT_EQ(object.GetStart(), start);
    drag.Move({{510, 0}});
    EXPECT_EQ(object.GetStart(), start + 100);
    drag.Move({{502, 0}});
    EXPECT_NE(object.GetStart(), start + 100) << "from then on each point counts";
    // Turns the object's times back into points and asks which part a press would hit. It must be
    // the bar, so enough of it has to stay within the composition.
    const auto canComeBack = [&](double pressedX) {  // a press there must not trim the bar
        const MVBarExtent bar{scale.ToX(static_cast<double>(object.GetStart())),
                              scale.ToX(static_cast<double>(object.GetEnd()))};
        return HitBarPart(bar, pressedX) == MVBarPart::Bar;
    };
    drag.Move({{-90'000, 0}});
    EXPECT_TRUE(canComeBack(2));
    drag.Move({{90'000, 0}});
    EXPECT_TRUE(canComeBack(scale.ToX(static_cast<double>(Composition().duration)) - 2));
}

TEST_F(BarDrag, ARowOfClipsMovesByTheLengthOfOne) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    Composition().duration = 30'000;
    for (int i = 0; i < 2; ++i) {
        Object(i).origin = 10'000 * (i + 1);
        Object(i).inPoint = 0;
        Object(i).duration = 10'000;
        Object(i).selected = true;
    }
    // The temporary drag is destroyed at the end of this statement, so it is over before the
    // checks. The way is 1000 points, or 10,000 ms, the length of one clip.
    MVBarDrag(session, scale, Object(0).Serial(), MVBarPart::Bar, 1500, {}).Move({{2500, 0}});
    EXPECT_EQ(Object(0).GetStart(), 20'000);
    // The composition ends at 30,000, so the second clip has no visible part left. That must not
    // stop the first one.
    EXPECT_EQ(Object(1).GetStart(), 30'000) << "just outside";
}

TEST_F(BarDrag, UnseenBarsGoAlong) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    // One bar begins where the composition ends, the other ends where it begins. Neither can be
    // seen, so neither may limit the move of 20 points.
    for (const int64_t start : {Composition().duration, -Object(1).duration}) {
        Object(0).origin = 0;
        Object(1).origin = start;
        Composition().SelectObjects([](const MVObject&) { return true; });
        MVBarDrag(session, scale, Object(0).Serial(), MVBarPart::Bar, 500, {}).Move({{520, 0}});
        EXPECT_EQ(Object(0).GetStart(), 200);
        EXPECT_EQ(Object(1).GetStart(), start + 200);
    }
}

TEST_F(BarDrag, ABarNearTheEndDoesntHoldOthersBack) {
    // At 100 ms a point, the second bar begins just 10 points before the end of the composition. A
    // limit that kept a fixed number of its points visible could stop the move by 500 ms.
    const MVTimeScale scale{.width = 300, .start = 0, .end = 30'000, .extent = 30'000};
    const int64_t start = Composition().duration - 1000;
    Object(0).origin = 0;
    Object(1).origin = start;
    Composition().SelectObjects([](const MVObject&) { return true; });
    MVBarDrag(session, scale, Object(0).Serial(), MVBarPart::Bar, 50, {}).Move({{55, 0}});
    EXPECT_EQ(Object(0).GetStart(), 500);
    EXPECT_EQ(Object(1).GetStart(), start + 500);
}

TEST_F(BarDrag, TrimmingLeavesAFrameInTheComposition) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    MVObject& object = Object(0);
    object.selected = true;
    // Sets the object's span and drags one part of it from 500 by the given number of points.
    const auto trim = [&](int64_t start, int64_t end, MVBarPart part, double way) {
        object.origin = start;
        object.duration = end - start;
        MVBarDrag(session, scale, object.Serial(), part, 500, {}).Move({{500 + way, 0}});
    };
    const int64_t duration = Composition().duration;
    // 400 points are 4000 ms, so the end would go from 2000 to -2000, before the composition
    // begins. The other case takes the start past the composition's end in the same way.
    trim(-3000, 2000, MVBarPart::End, -400);
    EXPECT_GT(object.GetEnd(), 0);
    EXPECT_EQ(object.GetStart(), -3000);
    trim(duration - 2000, duration + 3000, MVBarPart::Start, 400);
    EXPECT_LT(object.GetStart(), duration);
    EXPECT_EQ(object.GetEnd(), duration + 3000);
}

TEST_F(BarDrag, LimbsStayOnTheirBody) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    MVTransform& body = Object(0).GetTransform();
    body.GetPosition().SetKeyAtTime({0, 0}, 0);
    body.GetPosition().SetKeyAtTime({1, 0}, 4000);
    Object(1).GetTransform().LinkParent(&body);
    Object(1).GetTransform().GetRotation().SetKeyAtTime(90, 500);
    // Where an object is in the world at 3000 ms of the composition, converted to its own time
    // first.
    const auto getPlace = [&](size_t i) { return Object(i).LocalToWorld({}, Object(i).GetLocalTime(3000)).x; };
    const double before = getPlace(1) - getPlace(0);
    // Each round selects and moves one of the two by 1000 ms, and the distance between them has to
    // stay the same although the other isn't selected.
    for (const auto& [dragged, part] :
         {std::pair(0, MVBarPart::Start), {1, MVBarPart::Start}, {0, MVBarPart::Bar}, {1, MVBarPart::Bar}}) {
        MVObject& object = Object(static_cast<size_t>(dragged));
        const int64_t start = object.GetStart();
        Composition().SelectObject(object);
        MVBarDrag(session, scale, object.Serial(), part, 0, {}).Move({{scale.ToX(1000), 0}});
        EXPECT_EQ(object.GetStart(), start + 1000);
        EXPECT_DOUBLE_EQ(getPlace(1) - getPlace(0), before) << dragged;
    }
    // Trimming the body's start left its motion in place, and moving its bar delayed it by 1000
    // ms. At 3000 ms it has thus done 2000 of its 4000 ms.
    EXPECT_DOUBLE_EQ(getPlace(0), 0.5) << "its motion began a second later";
    EXPECT_THAT(Object(1).GetTransform().GetRotation().CollectKeyMilliseconds(Object(1).origin), ElementsAre(1500));
}

TEST_F(BarDrag, MovesAllSelectedObjectsAsOneStep) {
    MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    for (MVObject& object : Composition().Objects()) object.selected = true;
    Object(1).GetTransform().GetRotation().SetKeyAtTime(10, 500).Set(MVKey::Selected);
    {
        // The block ends the drag before the checks and the undo.
        MVBarDrag drag(session, scale, Object(0).Serial(), MVBarPart::Start, 0, {1000});
        // The last point decides: 95 is 950 ms, and the snap time of 1000 is near enough. The way
        // over 3000 ms must leave nothing behind.
        for (const double x : {30.0, 300.0, 95.0}) drag.Move({{x, 0}});
    }
    EXPECT_FALSE(Composition().HasSelectedKeys()) << "Delete is then for the objects";
    EXPECT_EQ(Object(0).GetStart(), 1000) << "it snapped";
    EXPECT_EQ(Object(1).GetStart(), 1000);
    // Key times count from the origin, which is now 1000, so -500 is still 500 ms in the
    // composition.
    EXPECT_EQ(Object(1).GetTransform().GetRotation().Keys()[0].time, -500) << "where it was in the composition";
    EXPECT_THAT(UndoAll(), ElementsAre("Изменить длительность объекта"));
    EXPECT_EQ(Object(0).GetStart(), 0);
}

// Otherwise a slide would begin within another clip, and moving it would cut that one.
TEST_F(BarDrag, TrimmedClipsStayWholeSlides) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    Composition().RemoveChildren();
    std::vector<std::unique_ptr<MVObject>> clips;
    for (const char* path : {"/a.mp4", "/b.mp4"}) {
        clips.push_back(MVVideoSource(path, LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 4000).CreateObject());
    }
    PlaceOnSlides(session.GetProject(), Composition(), clips);
    for (auto& clip : clips) Composition().AppendChild(std::move(clip));
    // Each call is a drag of its own, with 10 ms a point.
    const auto drag = [&](size_t clip, MVBarPart part, double way) {
        Composition().SelectObject(Object(clip));
        MVBarDrag(session, scale, Object(clip).Serial(), part, 500, {}).Move({{500 + way, 0}});
    };
    // The first clip ends at 3000 instead of 4000, then its media is shifted by 500. The second
    // goes from 4000 to 6000, back to 5500, and as a bar to 3000, where the first one ends. Its
    // inPoint goes from 2000 to 1500 and, with the media, to 500.
    drag(0, MVBarPart::End, -100);
    drag(0, MVBarPart::Media, -50);
    drag(1, MVBarPart::Start, 200);
    drag(1, MVBarPart::Start, -50);
    drag(1, MVBarPart::Bar, -250);
    drag(1, MVBarPart::Media, 100);
    EXPECT_EQ(Object(0).inPoint, 500);
    EXPECT_EQ(Object(1).inPoint, 500);
    // Read with an origin of 0, the key times are the clip's own, so the key has followed the
    // inPoint to 500.
    EXPECT_THAT(Object(0).GetTransform().GetPosition().CollectKeyMilliseconds(0), ElementsAre(500)) << "at its start";
    EXPECT_THAT(ListSlides(Composition()), ElementsAre(MVSlide{0, 3000}, MVSlide{3000, 8000}));
    // Playing backwards turns the media around, but must not move the beginnings of the slides.
    for (const size_t clip : {0, 1}) SetObjectSpeed(session, Object(clip).Serial(), -1);
    EXPECT_THAT(ListSlides(Composition()), ElementsAre(MVSlide{0, 3000}, MVSlide{3000, 8000})) << "backwards";
}

TEST_F(BarDrag, WhatIsTrimmedToASlideThatBeginsBetweenFramesBeginsWithIt) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    Composition().format.frameRate = 30;
    SetTimeSpan(Object(1), 1667, 5000);  // the frame begins at 1666 ms
    Composition().SelectObject(Object(0));
    // The pointer is at 1666 ms and there are no snap times. The start has to find the other
    // object's 1667 by itself, or there would be a slide of one millisecond.
    MVBarDrag(session, scale, Object(0).Serial(), MVBarPart::Start, 0, {}).Move({{166.6, 0}});
    EXPECT_EQ(Object(0).GetStart(), 1667);
}

TEST_F(BarDrag, ACaptionThatComesLaterDoesntDivideItsSlide) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    // Gives both captions a key at the start of the slide.
    for (MVObject& object : Composition().Objects()) object.GetTransform().GetAnchor().AddKeyAtTime(0);
    Composition().SelectObject(Object(0));
    MVBarDrag(session, scale, Object(0).Serial(), MVBarPart::Bar, 50, {}).Move({{150, 0}});
    EXPECT_EQ(Object(0).GetStart(), 1000);
    // The key of the moved caption must not begin a slide of its own at 1000.
    EXPECT_EQ(ListSlides(Composition()).size(), 1U);
    Object(1).GetTransform().GetAnchor().AddKeyAtTime(5000);  // begins another slide
    // Another 500 points take the caption from 1000 to 6000, past the beginning of the second
    // slide.
    MVBarDrag(session, scale, Object(0).Serial(), MVBarPart::Bar, 150, {}).Move({{650, 0}});
    EXPECT_EQ(GetSlideStart(Object(0)), 5000) << "belongs to that now";
}

TEST_F(BarDrag, TheFirstKeyOfAMovementComesLaterWithItsObject) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    for (MVObject& object : Composition().Objects()) object.GetTransform().GetPosition().AddKeyAtTime(0);
    Composition().SelectObject(Object(0));
    MVBarDrag(session, scale, Object(0).Serial(), MVBarPart::Bar, 50, {}).Move({{150, 0}});
    MVPointParameter& position = Object(0).GetTransform().GetPosition();
    // The key's time counts from the origin, so the sum is its time in the composition.
    EXPECT_EQ(static_cast<double>(Object(0).origin) + position.Keys()[0].time, 1000);
}

TEST_F(BarDrag, PartsStayTogetherAtAnotherFrameRate) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    Composition().duration = 30'000;
    std::mt19937 random(1);
    const auto any = [&](unsigned most) { return static_cast<int64_t>(random() % most); };
    MVObject &first = Object(0), &second = Object(1);
    first.selected = second.selected = true;
    for (const double rate : {24000 / 1001.0, 25.0, 60000 / 1001.0}) {
        Composition().format.frameRate = rate;
        for (int i = 0; i < 200; ++i) {  // cut at 30 frames a second
            first.origin = TimeOfFrame(any(60), 30);
            // The second part begins at least 11 frames after the first, so the first always has a
            // length.
            second.origin = TimeOfFrame(70 + any(60), 30);
            first.duration = second.origin - first.origin;
            second.duration = 2000;
            // Moves by 10 to 909 points. Both sides of the cut lie between frames at these rates,
            // and rounding them separately could open a gap or an overlap.
            MVBarDrag(session, scale, first.Serial(), MVBarPart::Bar, 500, {}).Move({{510.0 + any(900), 0}});
            ASSERT_EQ(first.GetEnd(), second.GetStart()) << rate;
        }
    }
}

TEST_F(BarDrag, KeysStayOnTheirFrames) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    MVObject& object = Object(0);
    MVNumberParameter& opacity = object.GetTransform().GetOpacity();
    object.selected = true;
    for (int64_t frame = 0; frame < 90; ++frame) {
        // The value changes on every frame, so a key that is late by a single millisecond would
        // show the value of the frame before.
        opacity.SetKeyAtTime(frame % 2, static_cast<double>(TimeOfFrame(frame, 30)));
    }
    for (const double x : {7, 23, 50, 111}) {
        MVBarDrag(session, scale, object.Serial(), MVBarPart::Bar, 0, {}).Move({{x, 0}});
        // The drags add up, so the first frame is taken from where the object is now.
        const int64_t first = FrameAt(static_cast<double>(object.GetStart()), 30);
        for (int64_t frame = 0; frame < 90; ++frame) {
            ASSERT_EQ(opacity.GetValueAtTime(object.GetLocalTime(TimeOfFrame(first + frame, 30))), frame % 2) << frame;
        }
    }
}

// A text that is typed anew on each slide would be seen whole for a frame.
TEST_F(BarDrag, ChangesAtOnceStaySo) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    const MVVideoSource source("/шаги.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 64, 36)), 4000);
    MVObject& object = Composition().AppendChild(std::make_unique<MVObjectVideo>(source));
    Composition().SelectObject(object);
    MVNumberParameter& look = object.GetTransform().GetOpacity();
    object.origin = TimeOfFrame(1, 30);
    for (int64_t frame = 0; frame < 90; frame += 7) {
        // A pair of keys holds a value for seven frames, up to a millisecond before the next pair
        // begins. Moving the two by different roundings would show a value in between.
        look.SetKeyAtTime(frame % 2, object.GetLocalTime(TimeOfFrame(frame + 1, 30)));
        look.SetKeyAtTime(frame % 2, object.GetLocalTime(TimeOfFrame(frame + 8, 30) - 1));
    }
    const auto expectLooks = [&](int64_t length) {
        // Counted from the origin, not from the start, as the inPoint isn't 0 in the last part of
        // the test.
        const int64_t first = FrameAt(static_cast<double>(object.origin), 30);
        for (int64_t frame = 0; frame < 90; ++frame) {
            // A length of 2 means that each frame of the clip is seen for two frames, as at half
            // speed.
            const int64_t time = TimeOfFrame(first + frame * length, 30);
            ASSERT_EQ(look.GetValueAtTime(object.GetLocalTime(time)), frame / 7 % 2) << frame << " from " << first;
        }
    };
    for (const double x : {7, 4, 50, -31}) {
        MVBarDrag(session, scale, object.Serial(), MVBarPart::Bar, 100, {}).Move({{100 + x, 0}});
        expectLooks(1);
    }
    SetObjectSpeed(session, object.Serial(), 0.5);
    expectLooks(2);

    SetObjectSpeed(session, object.Serial(), 1);
    // The media needs room on both sides before it can be shifted.
    object.inPoint = object.duration = 1000;
    for (const double x : {-7, 4, -23}) {
        MVBarDrag(session, scale, object.Serial(), MVBarPart::Media, 100, {}).Move({{100 + x, 0}});
        expectLooks(1);
    }
}

TEST_F(BarDrag, AClipThatWasFasterForAWhileStillReachesTheNextOneOrTheEnd) {
    MVVideoSource video("/a.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 20'000);
    MVSourceComposition scene("", {16, 9}, 20'000);
    const int64_t duration = Composition().duration;
    for (MVProjectItem* const source : std::initializer_list<MVProjectItem*>{&video, &scene}) {
        MVObject &clip = Composition().AppendChild(source->CreateObject()),
                 &next = Composition().AppendChild(source->CreateObject());
        // Neither number can be divided by 3, so at triple speed the clip doesn't end on a frame:
        // 83 / 3 is a little below 28, 85 / 3 a little above. Back at normal speed, that rounding
        // must not remain as a gap or an overlap.
        for (const int64_t frames : {83, 85}) {
            clip.duration = next.origin = TimeOfFrame(frames, Composition().format.frameRate);
            for (const double speed : {3, 1}) SetObjectSpeed(session, clip.Serial(), speed);
            EXPECT_EQ(clip.GetEnd(), next.GetStart()) << frames;
        }
        // The composition now ends where the next clip began, and that clip is moved out of the
        // way, so the end of the composition is what has to be reached.
        Composition().duration = std::exchange(next.origin, 20'000);
        for (const double speed : {3, 1}) SetObjectSpeed(session, clip.Serial(), speed);
        EXPECT_EQ(clip.GetEnd(), Composition().duration);
        Composition().duration = duration;
        // Both clips go, so that the nested composition is tested under the same conditions as the
        // video.
        for (const MVObject* const each : {&clip, &next}) Composition().DeleteObject(*each);
    }
}

TEST_F(BarDrag, AVoiceThatWasFasterForAWhileEndsWithTheSameWord) {
    // 441,000 samples at 44,100 a second are 10 s, so there is more sound behind the 1000 ms in
    // use. At eight times the speed these are 125 ms, and a length rounded to frames would come
    // back with more or fewer words.
    MVAudioSource record("/a.wav", 44100, 1, 441'000);
    MVObject& voice = Composition().AppendChild(record.CreateObject());
    voice.duration = 1000;
    for (const double speed : {8, 1}) SetObjectSpeed(session, voice.Serial(), speed);
    EXPECT_EQ(voice.duration, 1000);
}

TEST_F(BarDrag, ABarThatComesBackLeavesNoTrace) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    MVObject& object = Object(0);
    object.selected = true;
    object.origin = 1010;  // between two frames
    object.duration = 1015;
    for (const MVBarPart part : {MVBarPart::Bar, MVBarPart::Start, MVBarPart::End}) {
        MVBarDrag drag(session, scale, object.Serial(), part, 100, {});
        // Goes 500 ms away and back to the pressed point. Times between frames must then be
        // restored as they were, not moved to the nearest frame.
        for (const double x : {150, 100}) drag.Move({{x, 0}});
        EXPECT_EQ(object.origin, 1010);
        EXPECT_EQ(object.duration, 1015);
    }
}

TEST_F(BarDrag, OnlyTheDraggedEndSnaps) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    MVObject& object = Object(0);
    object.selected = true;
    const int64_t start = object.GetStart();
    // The snap time is 80 ms behind the end, which doesn't move in this drag. If it were
    // considered, the start would miss its 1000 ms.
    MVBarDrag drag(session, scale, object.Serial(), MVBarPart::Start, 0, {object.GetEnd() + 80});
    drag.Move({{100, 0}});
    EXPECT_EQ(object.GetStart(), start + 1000);
}

TEST_F(BarDrag, AnotherPartOfAClipFadesLikeTheOneBefore) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    MVObject& clip = Composition().AppendChild(
        MVVideoSource("/f.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 1280, 720)), 9000).CreateObject());
    clip.duration = 5000;
    MVNumberParameter &opacity = clip.GetTransform().GetOpacity(), &volume = clip.GetVolume();
    // Fades in over the first second, while the volume fades out over the last one.
    for (const int time : {0, 1000}) opacity.SetKeyAtTime(time / 1000, time);
    for (const int time : {4000, 5000}) volume.SetKeyAtTime(time > 4000 ? -96 : 0, time);
    clip.GetTransform().GetRotation().SetKeyAtTime(1, 2000);  // goes along with its picture
    Composition().SelectObject(clip);
    // 300 points to the left shift the media by 3000 ms, so the clip shows 3000 to 8000 of its own
    // time. The fades go with the ends of the bar, to 3000 and 7000, while the rotation stays with
    // the picture at 2000.
    MVBarDrag(session, scale, clip.Serial(), MVBarPart::Media, 700, {}).Move({{400, 0}});
    EXPECT_EQ(clip.inPoint, 3000);
    EXPECT_THAT(opacity.CopyKeyTimes(), testing::ElementsAre(3000, 4000));
    EXPECT_THAT(volume.CopyKeyTimes(), testing::ElementsAre(7000, 8000));
    EXPECT_THAT(clip.GetTransform().GetRotation().CopyKeyTimes(), testing::ElementsAre(2000));
}

// In the storyboard, its last picture stands still until its words end.
TEST_F(BarDrag, AClipIsPlayedUntilItsNewEnd) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    MVObject& clip = Composition().AppendChild(
        MVVideoSource("/f.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 1280, 720)), 9000).CreateObject());
    clip.duration = 7000;
    // The clip is 7000 ms long, but plays for 5000 and then stands still.
    clip.stillFrom = 5000;
    Composition().SelectObject(clip);
    MVBarDrag(session, scale, clip.Serial(), MVBarPart::Media, 700, {}).Move({{600, 0}});
    EXPECT_EQ(clip.inPoint, 1000);
    EXPECT_EQ(clip.GetPlayedDuration(), 5000) << "it is paused at another picture then";
    MVBarDrag end(session, scale, clip.Serial(), MVBarPart::End, 700, {});
    // All three points belong to one drag. Pulled out to 8000, the clip is played to its end. Back
    // at 6000, it has to stand still after 5000 again, so the pause must not be lost on the way.
    // At 4000 it ends before the pause.
    for (const auto& [x, played] : {std::pair(800, 8000), {600, 5000}, {400, 4000}}) {
        end.Move({{static_cast<double>(x), 0}});
        EXPECT_EQ(clip.GetPlayedDuration(), played) << x;
    }
}

// After words of an odd length, slides begin between frames. Each would show the one before it until its first frame.
TEST_F(BarDrag, ABarThatMeetsTheNextOneBetweenFramesEndsThere) {
    const MVTimeScale scale{.width = 3000, .start = 0, .end = 30'000, .extent = 30'000};
    Object(0).origin = 10'521;
    Object(1).origin = 5521;
    Object(1).duration = 5000;
    Composition().SelectObject(Object(1));
    // Takes the end 1000 ms back, away from the beginning of the other object.
    MVBarDrag(session, scale, Object(1).Serial(), MVBarPart::End, 1052, {}).Move({{952, 0}});
    EXPECT_LT(Object(1).GetEnd(), 10'000);
    // 99 points lead to about 10,511. The end must reach 10,521, not the nearest frame.
    MVBarDrag(session, scale, Object(1).Serial(), MVBarPart::End, 952, {10'521}).Move({{1051, 0}});
    EXPECT_EQ(Object(1).GetEnd(), 10'521);
    MVObject& sound = Composition().AppendChild(MVAudioSource("/a.wav", 1000, 1, 9000).CreateObject());
    sound.origin = 5521;
    sound.duration = 4000;
    Composition().SelectObject(sound);
    // 101 points lead to about 10,531, beyond the beginning of the other object, and a sound may
    // stay there.
    MVBarDrag(session, scale, sound.Serial(), MVBarPart::End, 952, {}).Move({{1053, 0}});
    EXPECT_GT(sound.GetEnd(), 10'521) << "it is never seen";
}

TEST_F(BarDrag, SnapsToEndsInsteadOfTheKeysBesideThem) {
    // One point is 120 ms here.
    const MVTimeScale scale{.width = 1000, .start = 0, .end = 120'000, .extent = 120'000};
    MVObject& object = Object(0);
    object.selected = true;
    // The pointer is nearer to the key on the last frame of another object than to that object's end.
    for (const auto& [x, start] : {std::pair{41.3, 5000}, {80.3, 10'000}}) {
        // The bar is held at its start, so the pointer shows where that would go: 41.3 is 4956 ms,
        // nearer to the key at 4960 than to the end at 5000. The ends are passed first and the
        // keys second. At 80.3, or 9636 ms, no end is near, so the key at 10,000 is taken.
        MVBarDrag drag(session, scale, object.Serial(), MVBarPart::Bar, scale.ToX(object.GetStart()), {5000},
                       {4960, 10'000});
        drag.Move({{x, 0}});
        EXPECT_EQ(object.GetStart(), start);
    }
}

TEST_F(BarDrag, ClipsMeetClipsInsteadOfTheTitlesBesideThem) {
    const MVTimeScale scale{.width = 1000, .start = 0, .end = 40'000, .extent = 40'000};  // a frame is 1 point
    Composition().format.frameRate = 25;
    const auto add = [&](std::unique_ptr<MVObject> object, int64_t start, int64_t end) -> MVObject& {
        SetTimeSpan(*object, start, end);
        return Composition().AppendChild(std::move(object));
    };
    const LImageFormat format(PixelBGRA32, 1280, 720);
    add(MVVideoSource("/a.mp4", LMediaVideoFormat(format), 5000).CreateObject(), 0, 5000);
    MVObject& clip = add(MVImageSource("/b.png", format).CreateObject(), 8000, 12'000);
    // 5040 is nearer to some of the pointers than the clip's end at 5000. With the start at 5080,
    // the end of the moved bar would even fit 9080 exactly.
    const std::vector<int64_t> snapTimes = {0, 5000, 5040, 9080};  // titles begin at the last two
    Composition().SelectObject(clip);
    for (const int64_t pointer : {4960, 5000, 5040, 5080}) {
        for (const MVBarPart part : {MVBarPart::Bar, MVBarPart::Start}) {
            // The drag before has moved the clip, so it is put back first.
            SetTimeSpan(clip, 8000, 12'000);
            MVBarDrag drag(session, scale, clip.Serial(), part, scale.ToX(8000), snapTimes);
            drag.Move({{scale.ToX(static_cast<double>(pointer)), 0}});
            EXPECT_EQ(clip.GetStart(), 5000) << pointer;
        }
    }
    // A cut can still be moved by a frame, to the current time.
    SetTimeSpan(clip, 5000, 12'000);
    MVBarDrag drag(session, scale, clip.Serial(), MVBarPart::Start, scale.ToX(5000), {0, 5000, 5080});
    // Going far away first begins the drag, as the two points to 5080 might not be enough for
    // that.
    drag.Move({{scale.ToX(6000), 0}});
    drag.Move({{scale.ToX(5080), 0}});
    EXPECT_EQ(clip.GetStart(), 5080);
}

TEST_F(BarDrag, ClipsThatMoveTogetherLeaveNoGapBeforeTheFirstOne) {
    const MVTimeScale scale{.width = 1000, .start = 0, .end = 40'000, .extent = 40'000};  // a frame is 1 point
    Composition().format.frameRate = 25;
    std::vector<MVObject*> clips;
    for (const int64_t start : {0, 8000, 11'000}) {
        const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
        clips.push_back(&Composition().AppendChild(MVVideoSource("/a.mp4", format, 3000).CreateObject()));
        clips.back()->origin = start;
    }
    Composition().SelectObjects([&](const MVObject& object) { return &object == clips[1] || &object == clips[2]; });
    // The last clip is held 1000 ms behind its start. A pointer at 7040 would put it at 6040 and
    // the one before it at 3040. Closing that gap depends on the clip that isn't held.
    MVBarDrag drag(session, scale, clips[2]->Serial(), MVBarPart::Bar, scale.ToX(12'000), {0, 3000});
    for (const double pointer : {7040, 7240}) {
        drag.Move({{scale.ToX(pointer), 0}});
        EXPECT_EQ(clips[1]->GetStart(), 3000) << pointer;
        EXPECT_EQ(clips[2]->GetStart(), 6000) << pointer;
    }
}

// A drawn slide and a photo. The second text begins later, so that it also comes close to the end of the film.
TEST_F(BarDrag, SlidesThatMoveTogetherMeetAClipWhicheverBarIsHeld) {
    const MVTimeScale scale{.width = 1000, .start = 0, .end = 40'000, .extent = 40'000};  // a frame is 1 point
    Composition().format.frameRate = 25;
    Composition().RemoveChildren();
    const auto add = [&](std::unique_ptr<MVObject> object, int64_t start, int64_t end) {
        SetTimeSpan(*object, start, end);
        Composition().AppendChild(std::move(object));
    };
    const LImageFormat format(PixelBGRA32, 1280, 720);
    add(MVVideoSource("/a.mp4", LMediaVideoFormat(format), 6000).CreateObject(), 0, 6000);
    add(std::make_unique<MVObjectShape>(), 12'000, 17'000);
    add(std::make_unique<MVObjectText>(), 12'000, 17'000);
    add(std::make_unique<MVObjectText>(), 12'240, 17'000);
    add(MVImageSource("/b.png", format).CreateObject(), 17'000, 22'000);
    // Selects everything but the video at the beginning.
    Composition().SelectObjects([](const MVObject& object) { return object.GetStart() > 0; });
    for (const size_t held : {1, 2, 3, 4}) {
        for (const double beside : {-5, -3, 3, 5}) {
            MVBarDrag drag(session, scale, Object(held).Serial(), MVBarPart::Bar, 500, {0, 6000});
            // 150 points to the left are 6000 ms, so the shape would just meet the video's end,
            // give or take 200 ms. At -5 it would begin at 5800 and the later text at 6040. The
            // text is nearer to 6000, but the slide has to join with its shape.
            drag.Move({{350 + beside, 0}});
            EXPECT_EQ(Object(1).GetStart(), 6000) << held << " by " << beside;
            // Back to the pressed point, so that the next round begins with the same times.
            drag.Move({{500, 0}});
        }
    }
}

// A title ends 120 ms behind its clip. A part that was moved away with its own title comes back.
TEST_F(BarDrag, ClipsMeetWithoutAGapThoughTheirTitlesWouldLeaveOne) {
    const MVTimeScale scale{.width = 1000, .start = 0, .end = 180'000, .extent = 180'000};
    Composition().format.frameRate = 25;
    std::vector<MVObject*> clips;
    for (const int64_t start : {0, 30'000}) {
        const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
        clips.push_back(&Composition().AppendChild(MVVideoSource("/a.mp4", format, 10'000).CreateObject()));
        clips.back()->origin = start;
        SetTimeSpan(Composition().AppendChild(std::make_unique<MVObjectText>()), start, start + 10'120);
    }
    // Takes the second clip together with its title.
    Composition().SelectObjects([](const MVObject& object) { return object.GetStart() == 30'000; });
    MVBarDrag drag(session, scale, clips[1]->Serial(), MVBarPart::Bar, scale.ToX(35'000), {0, 10'000, 10'120});
    // The clip is held 5000 ms behind its start, so the pointers ask for 9960, 10,080 and 10,200.
    // The last two are nearer to the end of the first title at 10,120, which would leave a gap of
    // 120 ms between the clips.
    for (const double pointer : {14'960, 15'080, 15'200}) {
        drag.Move({{scale.ToX(pointer), 0}});
        EXPECT_EQ(clips[1]->GetStart(), 10'000) << pointer;
    }
}

// The part has nearly the length of the first one, so that its end also comes close to the second one.
TEST_F(BarDrag, AClipComesToTheStartThoughItsEndIsBesideAnotherOne) {
    const MVTimeScale scale{.width = 1000, .start = 0, .end = 180'000, .extent = 180'000};
    Composition().format.frameRate = 25;
    std::vector<MVObject*> clips;
    for (const auto& [start, length] : {std::pair{0, 12'160}, {12'160, 20'000}, {90'000, 12'000}}) {
        const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
        clips.push_back(&Composition().AppendChild(MVVideoSource("/a.mp4", format, length).CreateObject()));
        clips.back()->origin = start;
    }
    Composition().SelectObject(*clips[2]);
    MVBarDrag drag(session, scale, clips[2]->Serial(), MVBarPart::Bar, scale.ToX(95'000), {0, 12'160, 32'160});
    // Held 5000 ms behind its start, the clip would begin at -1400, 0 or 160. At 160 its end would
    // fit 12,160 exactly, but that would leave a gap at the beginning, so its start takes
    // precedence.
    for (const double pointer : {3600, 5000, 5160}) {
        drag.Move({{scale.ToX(pointer), 0}});
        EXPECT_EQ(clips[2]->GetStart(), 0) << pointer;
    }
}
