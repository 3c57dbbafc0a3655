// The commands of the storyboard, on drawn slides and films
#include <functional>
#include <random>

#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_flags.h"
#include "editor/write_value.h"
#include "effects/records/effect_types.h"
#include "effects/records/object_effects.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "project/project_items.h"
#include "tests/editor/slide_show.h"

namespace {

using testing::ElementsAre;

// Keys of position and opacity alike begin slides, and keys at the same time make one slide: both
// positions at 500 give the single start 500, and the opacity at 1200 gives the next. A key at
// 3000, where the show ends, or at 6000, behind it, begins nothing, so the second slide runs to
// the end at 3000. The time before the first key belongs to no slide.
TEST_F(SlidesTest, BeginWhereTheLookOfAnObjectHasKeys) {
    position(0).SetKeyAtTime({}, 500);
    position(1).SetKeyAtTime({}, 500);
    Object(1).GetTransform().GetOpacity().SetKeyAtTime(1, 1200);
    position(1).SetKeyAtTime({}, 3000);
    position(1).SetKeyAtTime({}, 6000);
    EXPECT_THAT(ListSlides(Composition()), ElementsAre(MVSlide{500, 1200}, MVSlide{1200, 3000}));
}

// The fade would last 1000 ms, but the time that is asked for has to lie in front of the next
// page. That one starts at 466.7, which counts as 466 in whole milliseconds, so the answer is the
// millisecond before it, 465, and not 1000.
TEST(SlidePages, AreSeenBeforeTheNextOneBeginsThoughTheyFadeInForLonger) {
    MVPage page{{0, 466.7}, {0, 1}};
    page.seen = 1000;
    EXPECT_EQ(page.FindSeenTime(0), 465) << "the next one is shown from 466 on";
}

// The four lengths are parts of one page, and a new total has to be shared out among them. The
// part in front of firstSeen is the fade, which should keep its length while the others share the
// rest.
TEST(SlidePages, FadeInForAsLongWhenTheyGetMuchShorter) {
    MVNewPage page{.source = 0, .lengths = {1000, 1000, 2000, 5000}, .main = 3, .firstSeen = 1};
    page.SetLength(3000);
    // The fade keeps its 1000 ms of the 3000. The other 2000 are divided as before in the ratio
    // 1000 to 2000 to 5000, so one eighth of them is 250, then 500 and 1250. The sum is 3000
    // again.
    EXPECT_THAT(page.lengths, ElementsAre(1000, 250, 500, 1250));
    page.SetLength(900);
    // A fade of 1000 ms doesn't fit into 900, so here it shrinks with the rest. All four parts are
    // multiplied by 900 / 3000 = 0.3: 1000 becomes 300, 250 becomes 75, 500 becomes 150 and 1250
    // becomes 375.
    EXPECT_THAT(page.lengths, ElementsAre(300, 75, 150, 375)) << "there is no time for that";
}

// The drawing has no keys at first, so there are no slides, though the show lasts 3000 ms. The
// first call makes one slide of 1000 ms out of what is there, and shortens both the show and the
// object to it. The second call appends a copy, which makes 2000 ms with starts at 0 and 1000.
TEST_F(SlidesTest, TheFirstOneLastsASecondAndTheNextOnesAreCopies) {
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(Composition().duration, 1000);
    EXPECT_EQ(Object(0).duration, 1000);
    EXPECT_TRUE(Object(1).GetTransform().GetOpacity().HasKeys());
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000));
    EXPECT_EQ(Composition().duration, 2000);
    // UndoAll returns the captions of the steps it has undone. Two calls have to leave exactly two
    // steps, so that the user undoes a slide as a whole and not key by key. After that the show is
    // as long as before, and has no slides.
    EXPECT_THAT(UndoAll(), ElementsAre("Добавить ключ анимации", "Добавить ключ анимации"));
    EXPECT_EQ(Composition().duration, 3000);
    EXPECT_TRUE(starts().empty());
}

// Five poses 6000 ms apart make slides of 6000 ms, and a photo follows them at 30,000. Deleting
// the second slide may take away its own 6000 ms and nothing else, which leaves 35,000 - 6000 =
// 29,000.
TEST_F(SlidesTest, OneOfALongDrawnFilmIsDeletedAloneThoughAPhotoFollows) {
    Object(0).duration = Object(1).duration = 30'000;
    // The places differ from key to key, from 0 to 0.24, so the film really moves from slide to
    // slide.
    for (const int time : {0, 6000, 12'000, 18'000, 24'000}) position(0).SetKeyAtTime({time / 1e5, 0}, time);
    Composition().duration = 35'000;
    MVObject& photo = Composition().AppendChild(MVImageSource("/photo.png", kPhoto).CreateObject());
    SetTimeSpan(photo, 30'000, 35'000);  // in the timeline
    // A single key at the photo's own start is enough to begin a slide with it.
    photo.GetTransform().GetPosition().AddKeyAtTime(0);
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(Composition().duration, 29'000);
}

// The left object appears at 1000 and fades in until 1500, as its keys are counted from its own
// start. So the slides begin at 0, 1000 and 1500.
TEST_F(SlidesTest, TheCopyOfOneBehindAFadeShowsWhatHasFadedIn) {
    position(1).SetKeyAtTime({}, 0);
    SetTimeSpan(Object(0), 1000, 3000);
    MVNumberParameter& opacity = Object(0).GetTransform().GetOpacity();
    opacity.SetKeyAtTime(0, 0);
    opacity.SetKeyAtTime(1, 500);
    // The last slide, from 1500 on, gets longer and now ends at 4000, where the copy has to begin.
    EXPECT_EQ(SetSlideLength(task, session, 2, 2500), LResult::Done);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // There is one new start for the copy, at 4000. If the copy repeated the fade as well, another
    // slide would begin where that fade ends. It shows the object as it is after the fade instead.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 1500, 4000));
}

// The shape appears 1000 ms after the beginning of the show and ends 4000 ms before its end. Each
// call has to add exactly one slide all the same: a late start that was copied along could
// otherwise count as a slide of its own, and the number would run ahead of the calls.
TEST_F(SlidesTest, AreCopiedWithWhatAppearsLater) {
    Composition().RemoveChildren();
    Composition().duration = 20'000;
    SetTimeSpan(Composition().AppendChild(std::make_unique<MVObjectShape>("луна")), 1000, 16'000);
    for (const size_t count : {1, 2, 3}) {
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        EXPECT_EQ(starts().size(), count);
    }
}

// The video is 3500 ms long, but has a key at 8700, far behind its end. Duplicating the slide
// moves keys in time, and those behind the end have to move with the others, or a moved one could
// get past them. A parameter whose keys are out of order can't be evaluated by searching for the
// neighbours of a time.
TEST_F(SlidesTest, KeysBehindTheEndOfAFilmStayInOrderOnShorterSlides) {
    Composition().RemoveChildren();
    Composition().duration = 14'000;
    MVVideoSource source("/film.mp4", LMediaVideoFormat(kPhoto), 3500);
    MVPointParameter& place = Composition().AppendChild(source.CreateObject()).GetTransform().GetPosition();
    for (const double time : {0, 8700}) place.AddKeyAtTime(time);
    Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 14'000).CreateObject()).flags |= kIsWords;
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_TRUE(std::ranges::is_sorted(place.CopyKeyTimes())) << testing::PrintToString(place.CopyKeyTimes());
}

// Three slides of 1000 ms get a text each: a on the first, b on the second and c on the third. The
// texts have to follow their slides when one gets longer and another is moved.
TEST_F(SlidesTest, OfALessonKeepTheirTexts) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    const auto addText = [&](const char* name, int64_t time) {
        auto& text = Composition().AppendChild(std::make_unique<MVObjectText>(name));
        text.SetName(name);
        text.duration = Composition().duration;
        session.SetCurrentTime(time);
        // The text is added with the length of the whole show from 0 on. With the storyboard
        // shown, a new duration applies to it on the slide at the current time, so that the text
        // ends up on that slide: b from 1000 and c from 2000.
        if (time > 0) SetObjectDuration(session, text.Serial(), 1000);
    };
    addText("a", 0);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The slides that were added after it have made the first text longer. It is cut back to the
    // first slide here, before the others get their own texts.
    find("a")->duration = 1000;
    addText("b", 1000);
    addText("c", 2000);

    EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    // With 3000 ms for the second slide, b lies at 1000-4000 and c at 4000-5000. Then the third
    // slide goes to the front: c begins at 0, a moves to 1000, and b, which is still 3000 ms long,
    // to 2000. The order of the objects in the composition stays a, b, c.
    EXPECT_EQ(times(), "a 1000-2000 b 2000-5000 c 0-1000 ");
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 5000));
    DeleteObjects(session, {find("a")->Serial()}, "");
    // A slide that loses its text stays there. The starts are the same as before, although a was
    // what had been written on the slide at 1000.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 5000));
}

// The fox is on three slides of 10,000 ms each, and two subtitles lie on the second of them, at
// 10,000-14,000 and 14,000-18,000. Another length of that slide may not stretch or shift them as
// long as they fit.
TEST_F(SlidesTest, SubtitlesKeepTheirTimesOnALongerOne) {
    Composition().RemoveChildren();
    Composition().duration = 1000;
    Composition().AppendChild(std::make_unique<MVObjectShape>("лиса")).duration = 1000;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (size_t i = 0; i < 3; ++i) EXPECT_EQ(SetSlideLength(task, session, i, 10'000), LResult::Done);
    for (const auto& [name, start] : {std::pair("раз", 10'000), {"два", 14'000}}) {
        MVObject& text = Composition().AppendChild(std::make_unique<MVObjectText>(name));
        text.SetName(name);
        SetTimeSpan(text, start, start + 4000);
    }
    // The subtitles need 8000 ms of the slide. At 20,000 and 8500 they fit and keep their times.
    // At 5000 they don't, so nothing is expected of them there, but the step is needed: the
    // following 10,000 has to bring back the original times after they have been squeezed. The fox
    // ends at 20,000 + length, because the two other slides have 10,000 each.
    for (const double length : {20'000, 8500, 5000, 10'000}) {
        EXPECT_EQ(SetSlideLength(task, session, 1, length), LResult::Done);
        if (length > 8000)
            EXPECT_EQ(times(), FormatString("лиса 0-%g раз 10000-14000 два 14000-18000 ", 20'000 + length));
    }
}

// Two scenes of a film lie in the show with a gap from 1000 to 2000 between them. The first call
// copies nothing here and leaves all times as they are. It turns the film into slides that begin
// with the scenes, at 0 and 2000.
TEST_F(SlidesTest, TheFirstOneHoldsAWholeFilm) {
    Composition().RemoveChildren();
    for (const int64_t start : {0, 2000}) {
        MVVideoSource video("/a.mp4", LMediaVideoFormat(kPhoto), 60'000);
        MVObject& scene = Composition().AppendChild(video.CreateObject());
        SetTimeSpan(scene, start, start + 1000);
    }
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), "a 0-1000 a 2000-3000 ");
    EXPECT_EQ(Composition().duration, 3000);
    EXPECT_THAT(starts(), ElementsAre(0, 2000));
    // The start of a scene is marked by a key at its inPoint, the first moment of its source that
    // is seen, because keys are counted in the time of the object and not in that of the show.
    EXPECT_THAT(position(1).CopyKeyTimes(), ElementsAre(Object(1).inPoint));

    // Adding a photo instead has to make the same slides of the film, 0 and 2000, and then append
    // the photo at 3000, the old end of the show.
    session.Undo();
    AddPhoto();
    EXPECT_THAT(starts(), ElementsAre(0, 2000, 3000));
}

// The composition still has the duration of a new one, which says nothing about its content. The
// first slide or photo has to set it by the video: 20,000 ms, and with a photo of 5000 ms behind
// it 25,000.
TEST_F(SlidesTest, OfANewCompositionLastAsLongAsItsFilm) {
    for (const bool isPhoto : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 20'000).CreateObject());
        // The casts to void are needed because both branches of a conditional expression must have
        // a common type, and the two calls return different ones.
        isPhoto ? void(AddPhoto()) : void(AddSlide(task, session));
        EXPECT_EQ(Composition().duration, isPhoto ? 25'000 : 20'000);
    }
}

// Otherwise they would float to their new places when they are moved later.
TEST_F(SlidesTest, GiveNoKeysToTheScenesOfAFilm) {
    // The two drawings appear one after the other, with a gap between 1000 and 2000. The first
    // call takes the film as one slide from 0 to 3000, and the second appends a copy of all of it
    // at 3000.
    SetTimeSpan(Object(0), 0, 1000);
    SetTimeSpan(Object(1), 2000, 3000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0));
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 3000));
    // The copies keep their distance to the start of their slide: the left one goes from 0 to
    // 3000, and the right one from 2000 to 5000. They are objects of their own, so nothing has to
    // be animated to make them appear again.
    EXPECT_EQ(times(), "левый 1 3000-4000 левый 0-1000 правый 1 5000-6000 правый 2000-3000 ");
    for (MVObject& scene : Composition().Objects()) EXPECT_FALSE(scene.GetTransform().GetPosition().HasKeys());
}

// The film is made a slide first, and then the show gets 1000 ms longer. The scenes may not be
// stretched or shifted to fill it, or they would no longer fit a sound that runs along with them.
// The additional time is left at the end.
TEST_F(SlidesTest, KeepScenesInTimeWithTheirSoundIfTheFilmGetsLonger) {
    session.showsStoryboard = true;
    SetTimeSpan(Object(0), 0, 1000);
    SetTimeSpan(Object(1), 2000, 3000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    ChangeCompositionDuration(session, Composition().Serial(), 4000);
    EXPECT_EQ(times(), "левый 0-1000 правый 2000-3000 ");
    EXPECT_EQ(Composition().duration, 4000);
}

// At the boundary of 1000 ms only one object has a key. The other one is moving from 0 to 3.
TEST_F(SlidesTest, KeepWhatObjectsLookLikeAtTheirBoundaries) {
    position(0).SetKeyAtTime({0, 0}, 0);
    position(0).SetKeyAtTime({3, 0}, 2999);
    position(1).SetKeyAtTime({}, 1000);
    // The slides begin at 0, 1000 and 2999. The first one is repeated, which puts its copy at 1000
    // and moves everything behind it by 1000 ms, to 2000 and 3999.
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3999));
    EXPECT_EQ(Composition().duration, 4000);
    // The copy begins as the original does, with x = 0, so the object jumps back there. At 2000 it
    // continues where it was at the old boundary: 3 * 1000 / 2999 = 1.0003, hence the tolerance of
    // 1e-3. The last pose, 3, is reached at 3999, where its key is now.
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(1000).x, 0);
    EXPECT_NEAR(position(0).GetValueAtTime(2000).x, 1, 1e-3);
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(3999).x, 3);
}

// Keys on short slides aren't taken for the fade of a title that lasts for all of them.
TEST_F(SlidesTest, KeepTheirPosesIfTheyAreMovedAwayAndBack) {
    // The first slide lasts 300 ms and the second one 1000. Moving the second to the front gives
    // 0-1000 and 1000-1300, and moving it back has to give the starts 0 and 300 again.
    Composition().duration = 1300;
    for (MVObject& object : Composition().Objects()) SetTimeSpan(object, 0, 1300);
    position(0).SetKeyAtTime({1, 0}, 0);
    position(0).SetKeyAtTime({2, 0}, 300);
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 300));
    // The poses are read through GetLocalTime, so the check holds whatever origin and inPoint the
    // two moves have left to the object.
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(Object(0).GetLocalTime(0)).x, 1);
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(Object(0).GetLocalTime(300)).x, 2);
}

// Only the captions of photos may end somewhat later than what they belong to.
TEST_F(SlidesTest, RepeatWhatEndsInTheirMiddle) {
    // The keys make three slides of 1000 ms. The right object goes from the middle of the second
    // one into the third, where it ends at 2400.
    SetTimeSpan(Object(0), 0, 3000);
    SetTimeSpan(Object(1), 1700, 2400);
    for (const double start : {0, 1000, 2000}) position(0).SetKeyAtTime({start, 0}, Object(0).GetLocalTime(start));
    EXPECT_EQ(DuplicateSlide(task, session, 2), LResult::Done);
    // The third slide, 2000-3000, is repeated at 3000. What it shows of the right object is
    // 2000-2400, so a copy gets 3000-3400 while the original stays at 1700-2400. The left object
    // is seen on all slides and simply gets longer, to 4000.
    EXPECT_EQ(times(), "левый 0-4000 правый 1 3000-3400 правый 1700-2400 ");
}

// The slides begin at 0, 566.67 and 1666.67. When the show gets a new duration, the lengths of the
// slides are added up to it, and the fractions may not add a millisecond or take one away: it must
// be 4000 exactly.
TEST_F(SlidesTest, KeepTheirLengthsBetweenMilliseconds) {
    session.showsStoryboard = true;
    for (const double time : {0.0, 1700 / 3.0, 5000 / 3.0}) position(0).SetKeyAtTime({}, time);
    ChangeCompositionDuration(session, Composition().Serial(), 4000);
    EXPECT_EQ(Composition().duration, 4000);
}

// The task context says from the start that the user wants to stop. The command has to return
// Cancelled and leave objects, slides and duration untouched, so it may not write anything before
// it knows that it will be finished.
TEST_F(SlidesTest, StayAsTheyWereIfTheUserCancels) {
    struct : LPlainTaskContext {
        bool ShouldStop() override { return true; }
    } cancelled;
    position(0).SetKeyAtTime({}, 0);
    position(1).SetKeyAtTime({}, 1000);
    const std::string before = times();
    EXPECT_EQ(SetSlideLength(cancelled, session, 0, 500), LResult::Cancelled);
    EXPECT_EQ(times(), before);
    EXPECT_THAT(starts(), ElementsAre(0, 1000));
    EXPECT_EQ(Composition().duration, 3000);
}

// Slides of pictures are rearranged here with two songs under them. The pictures have to go with
// their slides, whereas the songs stay where they are in the show.
TEST_F(SlidesTest, TakeTheirPicturesAlong) {
    Composition().RemoveChildren();
    const auto add = [&](const std::vector<const char*>& names) {
        std::vector<std::unique_ptr<MVObject>> objects;
        for (const char* name : names) {
            auto& picture = objects.emplace_back(std::make_unique<MVObjectShape>(name));
            // The circle has a radius of 0.1 and the frame a height of 1. PlaceOnSlides scales the
            // picture to fill that height: 0.1 * 5 = 0.5, half of the frame.
            static_cast<MVObjectShape&>(*picture).GetVertexPath().SetEllipse({0, 0}, 0.1, 0.1);
        }
        objects.push_back(MVAudioSource("/песня.wav", 1000, 2, 17'000).CreateObject());
        MVEdit edit(session, "Добавить файл в проект");
        // The objects get their times and sizes here, while they are still in the vector. They are
        // handed over to the composition only after that, since the moved pointers in the vector
        // are empty then.
        PlaceOnSlides(edit.ChangeProject(), Composition(), objects);
        for (auto& object : objects) Composition().AppendChild(std::move(object));
    };
    add({"a", "b"});
    // The song has 17,000 ms, but is cut where the two pictures of 5000 ms each end.
    EXPECT_EQ(times(), "a 0-5000 b 5000-10000 песня 0-10000 ");
    EXPECT_EQ(Object(1).GetTransform().GetScale().constant.x, 5) << "as high as the frame";
    add({"c", "d"});
    const std::string before = times();
    // With two more pictures, the show lasts 20,000 ms. The first song can now be heard in full,
    // until 17,000, and the second one follows it for the remaining 3000 ms.
    EXPECT_EQ(before, "a 0-5000 b 5000-10000 песня 0-17000 c 10000-15000 d 15000-20000 песня 17000-20000 ");

    // In each case the pictures change their times while the first song keeps 0-17,000. Where the
    // show gets shorter, the songs may reach over its end: with 1000 ms for the first slide it
    // lasts 16,000 ms, and the second song lies behind that. Where a slide is repeated, the
    // picture itself gets 5000 ms longer, and the second song follows the new end at 25,000.
    const struct {
        std::function<LResult()> change;
        const char* times;
    } changes[] = {
        {[&] { return MoveSlide(task, session, 2, 0); },
         "a 5000-10000 b 10000-15000 песня 0-17000 c 0-5000 d 15000-20000 песня 17000-20000 "},
        {[&] { return MoveSlide(task, session, 3, 2); },
         "a 0-5000 b 5000-10000 песня 0-17000 c 15000-20000 d 10000-15000 песня 17000-20000 "},
        {[&] { return SetSlideLength(task, session, 0, 1000); },
         "a 0-1000 b 1000-6000 песня 0-17000 c 6000-11000 d 11000-16000 песня 17000-20000 "},
        {[&] { return DuplicateSlide(task, session, 1); },
         "a 0-5000 b 5000-15000 песня 0-17000 c 15000-20000 d 20000-25000 песня 17000-25000 "},
        {[&] { return DeleteSlide(task, session, 1); },
         "a 0-5000 песня 0-17000 c 5000-10000 d 10000-15000 песня 17000-20000 "},
    };
    for (const auto& each : changes) {
        EXPECT_EQ(each.change(), LResult::Done);
        EXPECT_EQ(times(), each.times);
        // Songs that reach further don't count for the length of the show: it ends with its last
        // slide.
        EXPECT_EQ(static_cast<int64_t>(ListSlides(Composition()).back().end), Composition().duration);
        session.Undo();
        EXPECT_EQ(times(), before);
    }
}

// The right object has been dragged to the second slide, but begins a frame early.
TEST_F(SlidesTest, DoNotShareAnObjectForAFrame) {
    // The left object makes three slides of 1000 ms. The right one lies at 966-1966, so it belongs
    // to the second slide in spite of the 34 ms, about one frame at 30 frames per second, by which
    // it begins too early.
    Composition().format.frameRate = 30;
    for (const double start : {0, 1000, 2000}) position(0).SetKeyAtTime({}, start);
    Object(0).duration = 3000;
    Object(1).origin = 966;
    Object(1).duration = 1000;
    EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
    // Moved behind the third slide, the second one begins at 2000, and the object exactly with it.
    // No remainder of 34 ms may stay on the first slide.
    EXPECT_EQ(Object(1).GetStart(), 2000);
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    // Deleting the slide removes the object altogether, and with it the one frame on the slide
    // before. Otherwise it would flash up there.
    EXPECT_EQ(Names(), "левый");
}

// The dot begins 20 ms before the second slide, and has keys at 980 + 60 = 1040 and 980 + 500 =
// 1480. It is taken for something that appears with that slide, so no slide begins at 980.
TEST_F(SlidesTest, TakeAlongWhatBeginsAFrameBesideThem) {
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject& dot = Composition().InsertChild(0, std::make_unique<MVObjectShape>("точка"));
    SetTimeSpan(dot, 980, 2000);
    for (const double time : {60, 500}) dot.GetTransform().GetScale().SetKeyAtTime({time, time}, time);
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    // All that was between 1000 and 2000 has gone to the front, so the keys at 1040 and 1480 are
    // now at 40 and 480. What was on the first slide begins at 1000, and the third slide stays at
    // 2000.
    EXPECT_THAT(starts(), ElementsAre(0, 40, 480, 1000, 2000));
}

// The first key is at 1000, so the time before it is no slide and can't be moved or deleted with
// one. The right object begins there and reaches into the first slide until 1500, and words are
// spoken there as well.
TEST_F(SlidesTest, LeaveWhatLiesBeforeTheFirstOne) {
    for (const double start : {1000, 2000}) position(0).SetKeyAtTime({}, start);
    Object(0).duration = 3000;
    SetTimeSpan(Object(1), 0, 1500);
    Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 700).CreateObject());
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    // The first slide, 1000-2000, changes places with the one at 2000. It takes along the 500 ms
    // of the right object that lie on it, as a new object at 2000-2500, while the part before the
    // slides stays at 0-1000.
    EXPECT_EQ(times(), "левый 0-3000 правый 1 2000-2500 правый 0-1000 слова 0-700 ");
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    // When the slide is deleted, that same part of 500 ms goes with it. The words and the first
    // 1000 ms of the object remain, and the left object loses the 1000 ms of the slide.
    EXPECT_EQ(times(), "левый 0-2000 правый 0-1000 слова 0-700 ");
}

// The current time, 1400, lies within the second slide. With the storyboard shown, a change there
// is meant for the whole slide: it is written into the key at 1000 instead of making a new one at
// 1400, which would divide the slide.
TEST_F(SlidesTest, GetTheChangesThatAreMadeInTheirMiddle) {
    for (const double start : {0, 1000, 2000}) position(0).SetKeyAtTime({}, start);
    session.showsStoryboard = true;
    session.SetCurrentTime(1400);
    {
        MVEdit edit(session, "Переместить объект");
        WriteValue(edit, Composition(), Object(0), position(0), MVPoint{1, 2});
    }
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
    EXPECT_EQ(position(0).GetValueAtTime(1000), (MVPoint{1, 2}));
}

// Each photo appears in front of the end of the one before it.
TEST_F(SlidesTest, PhotosGoOnFadingIntoEachOther) {
    // Four photos of 5000 ms begin 4000 ms apart, so each overlaps the next by 1000 ms, in which
    // that one fades in. The slides therefore begin at 0, 4000, 5000, 8000, 9000, 12,000 and
    // 13,000: odd indices are fades, and the even index after one is the same photo when it is
    // fully seen.
    Composition().RemoveChildren();
    session.showsStoryboard = true;
    for (const char* name : {"a", "b", "c", "d"}) {
        // Index 0 is in front. A later photo has to be there to cover the one before it while it
        // fades in.
        MVObject& photo = Composition().InsertChild(0, MVImageSource(name, kPhoto).CreateObject());
        // The photo has been inserted already and is counted in the size, hence the - 1: the first
        // one gets 0 and the fourth 12,000.
        photo.origin = 4000 * static_cast<int64_t>(Composition().GetChildren().size() - 1);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
        if (photo.origin == 0) continue;
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    Composition().duration = 17'000;
    const std::string before = times();
    ASSERT_EQ(before, "d 12000-17000 c 8000-13000 b 4000-9000 a 0-5000 ");
    // The indices count fades as slides, so 3 to 1 means c to the place of b. Photos have to
    // change places with their fades and overlaps. When a slide gets longer, what follows moves:
    // 2000 ms instead of 1000 for the fade of c shift d from 12,000 to 13,000, and b lasts until
    // 10,000 to lie under the whole fade. With 8000 ms for b instead of 5000, c and d move by
    // 3000.
    const struct {
        std::function<void()> change;
        const char* times;
    } changes[] = {
        {[&] { (void)MoveSlide(task, session, 3, 1); }, "d 12000-17000 b 8000-13000 c 4000-9000 a 0-5000 "},
        {[&] { (void)MoveSlide(task, session, 0, 1); }, "d 12000-17000 c 8000-13000 a 4000-9000 b 0-4000 "},
        {[&] { (void)MoveSlide(task, session, 5, 3); }, "c 13000-17000 d 8000-14000 b 4000-9000 a 0-5000 "},
        {[&] { (void)DeleteSlide(task, session, 1); }, "d 8000-13000 c 4000-9000 a 0-5000 "},
        {[&] { (void)SetSlideLength(task, session, 3, 2000); }, "d 13000-18000 c 8000-14000 b 4000-10000 a 0-5000 "},
        {[&] { SetObjectDuration(session, find("b")->Serial(), 8000); },
         "d 15000-20000 c 11000-16000 b 4000-12000 a 0-5000 "},
    };
    for (const auto& [change, expected] : changes) {
        change();
        EXPECT_EQ(times(), expected);
        session.Undo();
        EXPECT_EQ(times(), before);
    }
    // The copies of all photos are pasted at the end of the show. They lie 17,000 ms later,
    // overlap each other as the originals do, and come in front of them.
    Composition().SelectObjects([](const MVObject&) { return true; });
    session.GetClipboard().Copy(&Composition());
    session.SetCurrentTime(17'000);
    session.GetClipboard().Paste(&Composition());
    EXPECT_EQ(times(), "d 29000-34000 c 25000-30000 b 21000-26000 a 17000-22000 " + before);
    session.Undo();
    // Cut and pasted into the same place, a photo is there as before.
    session.commands.Add(ListEditCommands());
    const auto cutAndPaste = [&](const char* photo) {
        Composition().SelectObject(*find(photo));
        // The time is put at the photo's start before the cut, so that the paste goes to the place
        // that the photo has left.
        Composition().currentTime = find(photo)->GetStart();
        session.commands.Run(session, kCmdCut);
        session.commands.Run(session, kCmdPaste);
        const std::string pasted = times();
        // Cutting and pasting are two steps, so two undos restore the show for the next check.
        session.Undo();
        session.Undo();
        return pasted;
    };
    // The photos before and behind the gap have to get their overlap back, also for the first
    // photo, which has no fade of its own.
    for (const char* photo : {"a", "b", "c"}) EXPECT_EQ(cutAndPaste(photo), before);
    // So it is if its caption has kept the slide, on which the photo before it is still fading.
    MVObject& caption = Composition().InsertChild(0, std::make_unique<MVObjectShape>("подпись"));
    // The caption lies on the slide of b. It isn't selected, so it remains when the photo is cut,
    // and the time of the slide remains with it.
    SetTimeSpan(caption, 5500, 7500);
    EXPECT_EQ(cutAndPaste("b"), "подпись 5500-7500 " + before);
    // An arrow that flies in beside the caption begins no slide of its own then.
    MVObject& arrow = Composition().InsertChild(0, std::make_unique<MVObjectShape>("стрелка"));
    // The keys of the arrow lie at 5000 and 5600. The first coincides with the end of the fade of
    // b, and the second lies within its slide.
    SetTimeSpan(arrow, 5000, 7000);
    arrow.GetTransform().GetPosition().SetKeyAtTime({1, 0}, 0);
    arrow.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 600);
    EXPECT_EQ(cutAndPaste("b"), "стрелка 5000-7000 подпись 5500-7500 " + before);
    for (const char* name : {"стрелка", "подпись"}) Composition().DeleteObject(*find(name));
    // Who sets the keys of a fade by eye may be some frames early.
    for (const char* name : {"b", "c", "d"}) find(name)->GetTransform().GetOpacity().SetKeyAtTime(0, -100);
    (void)MoveSlide(task, session, SlideOf("c"), SlideOf("b"));
    // Photos and overlaps end up as in the first of the changes above, though the value 0 is now
    // also set 100 ms before the start of each fading photo.
    EXPECT_EQ(times(), changes[0].times);
    session.Undo();
    // This key lies at 4000 + 3900 = 7900, shortly before c begins to fade in at 8000.
    find("b")->GetTransform().GetPosition().SetKeyAtTime({1, 0}, 3900);
    EXPECT_EQ(cutAndPaste("b"), before) << "also while it moves";
    // This key lies 3000 ms before c begins, at 5000 in the show, where b has just faded in. The
    // object isn't seen then, so it may not make a slide there or hinder the paste.
    find("c")->GetTransform().GetAnchor().AddKeyAtTime(-3000);
    EXPECT_EQ(cutAndPaste("c"), before) << "also with keys from before its start";
    // The words for the next photo are still heard, and not behind the music.
    Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 1, 60'000).CreateObject()).duration = 17'000;
    MVObject& words = Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 3000).CreateObject());
    words.origin = 8000;
    // Words and photo are cut together, although the words begin at 8000, when the next photo
    // comes. They are compared by address, since find would go by name.
    Composition().SelectObjects([&](const MVObject& object) { return &object == &words || &object == find("b"); });
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    // The song makes the composition's content last until 17,000. If the words were queued up
    // behind it as behind other sounds, they would start at the end of the show or later, and
    // nobody would hear them.
    EXPECT_LT(find("слова")->GetStart(), Composition().duration);
}

// For example, to be rid of the path that is shown when something was dragged
TEST_F(SlidesTest, StayApartIfAKeyIsDeleted) {
    // Three equal slides are made, and then the key that marks the start of the second one is
    // removed from the left object. The slide still has to be known as such, because the right
    // object has a key there.
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    position(0).RemoveKey(position(0).Keys()[1]);
    session.SetCurrentTime(1000);
    // The current time is on the second slide, so the left object is deleted on it alone. It is
    // divided into 0-1000 and 2000-3000 rather than vanishing from the whole show.
    DeleteObjects(session, {Object(0).Serial()}, "");
    EXPECT_EQ(times(), "левый 1 0-1000 левый 2 2000-3000 правый 0-3000 ");

    session.Undo();
    AddPhoto();
    session.SetCurrentTime(1000);
    // The same again with a photo behind the slides. The copy of the photo's entry in the text
    // depends on the photo, so the check is for the part that concerns the drawings.
    DeleteObjects(session, {find("левый")->Serial()}, "");
    EXPECT_THAT(times(), testing::HasSubstr("левый 1 0-1000 левый 2 2000-3000 правый 0-3000 "));
}

// Poses behind the end come back when the show gets longer again, but not on other slides.
TEST_F(SlidesTest, GetNoKeysFromBehindTheEnd) {
    // The third slide has a pose at 2000, but the show is cut at 1750, in the middle of the second
    // slide. That pose lies behind the end from then on.
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    position(0).SetKeyAtTime({1, 0}, 2000);
    SetShowDuration(session.GetProject(), Composition(), 1750);
    session.SetCurrentTime(0);
    DeleteObjects(session, {Object(0).Serial()}, "");
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The new slide begins at 1750 and covers the time 2000. If the hidden pose counted there, it
    // would begin a fourth slide at 2000.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 1750));
}

// A drawing with keys would float from one slide to the next.
TEST_F(SlidesTest, ANewLengthAddsNoKeysToADrawingOnTheOnlyPhoto) {
    // The photo has the only key, at 0, and covers the two drawings' whole time. A new length must
    // change durations without writing keys into the drawings.
    MVObject& photo = Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject());
    photo.duration = Composition().duration;
    photo.GetTransform().GetPosition().AddKeyAtTime(0);
    EXPECT_EQ(SetSlideLength(task, session, 0, 2000), LResult::Done);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Since the drawings still have no keys, the next slide can be made of copies: three objects
    // and a copy of each are six. Had the drawings got keys, they would have been made longer
    // instead, and the count would be smaller.
    EXPECT_EQ(Composition().GetChildren().size(), 6U) << "copies of all";
}

// The typing takes from 0 to 3000 and so goes on over the start of the second slide at 2000. It
// belongs to the whole show, not to one slide.
TEST_F(SlidesTest, ATitleThatIsTypedOverTwoSlidesIsThereOnANewOne) {
    session.showsStoryboard = true;
    Composition().duration = 10'000;
    for (const double time : {0, 2000}) position(0).SetKeyAtTime({time / 10'000, 0}, time);
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>());
    text.duration = 10'000;
    text.animationMode = MVTextAnimation::Typewriter;
    MVNumberParameter& progress = text.GetTextAnimParam(MVPropertyId::TextAnimation);
    for (const double time : {0, 3000}) progress.SetKeyAtTime(time / 3000, time);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The typing itself is as before: half of the letters at 1500.
    EXPECT_EQ(progress.GetValueAtTime(1500), 0.5);
    // The new slide begins at 10,000. At its start and within it, the progress is still 1, because
    // the text doesn't begin to be typed again there.
    for (const double time : {3000, 10'000, 10'500}) EXPECT_EQ(progress.GetValueAtTime(time), 1) << time;
}

// Unlike a title over several slides, a text on a single slide has its animation within that
// slide, so a copy of the slide has to type the text again.
TEST_F(SlidesTest, AllLettersOfAnAnimatedTextAppearOnEach) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>());
    text.duration = 30'000;
    text.animationMode = MVTextAnimation::Typewriter;
    MVNumberParameter& progress = text.GetTextAnimParam(MVPropertyId::TextAnimation);
    progress.SetKeyAtTime(0, 0);
    progress.SetKeyAtTime(1, 3000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The typing needs 3000 ms, and 1000 are added to them, so the first slide is 4000 long
    // instead of the usual 1000.
    EXPECT_EQ(Composition().duration, 4000) << "the text is typed as it was, and then read";
    // With 1000 ms, the slide is shorter than the typing. The animation has to be squeezed into
    // it, or the last letters would not appear.
    EXPECT_EQ(SetSlideLength(task, session, 0, 1000), LResult::Done);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The text may be one object over all slides or several, so the one that is seen at the time
    // is asked, in its own local time.
    const auto getProgress = [&](int64_t time) {
        auto& seen = static_cast<MVObjectText&>(*Composition().GetVisibleObjectsAt(time).at(0));
        return seen.GetTextAnimParam(MVPropertyId::TextAnimation).GetValueAtTime(seen.GetLocalTime(time));
    };
    // The first round tests one text with keys for all slides. In the second, KeepOnSlide has
    // separated the text on the slide at 1000 from the others. Both have to look the same.
    for (const bool isDivided : {false, true}) {
        session.SetCurrentTime(1000);
        MVEdit edit(session, "");
        if (isDivided) edit.KeepOnSlide(*Composition().GetVisibleObjectsAt(1000).at(0));
        // On each of the three slides, the progress runs from 0 at its start over half at 500 to
        // nearly 1 at 990. The tolerance covers what a few milliseconds change.
        for (int i = 0; i < 3; ++i) {
            EXPECT_NEAR(getProgress(1000 * i), 0, 0.01) << i;
            EXPECT_NEAR(getProgress(1000 * i + 500), 0.5, 0.02) << i;
            EXPECT_NEAR(getProgress(1000 * i + 990), 1, 0.02) << i;
        }
        if (isDivided) continue;
        EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
        // Without the third slide, the two others still type their text at the same pace.
        for (const int64_t time : {500, 1500}) EXPECT_NEAR(getProgress(time), 0.5, 0.02) << time;
        session.Undo();
        EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
        // The second slide now lasts from 1000 to 4000. The typing isn't stretched with it: all
        // letters are there at 2000, after the same 1000 ms, and stay until the next slide begins
        // from 0 at 4000.
        for (const int64_t time : {2000, 3000, 3990}) EXPECT_NEAR(getProgress(time), 1, 0.02) << time;
        EXPECT_NEAR(getProgress(4000), 0, 0.01);
        session.Undo();
    }
}

// The show lasts 30,000 ms, the nested composition has only 8000, and the sketch lies over all of
// it. Each slide that is made of this has to show both objects at its start, so the shorter one
// may not run out on the later slides.
TEST_F(SlidesTest, ASketchStaysOnItsSlideThoughANestedCompositionIsShorter) {
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    MVSourceComposition scene("", {16, 9}, 8000);
    Composition().AppendChild(scene.CreateObject());
    MVObject& sketch = Composition().AppendChild(MVImageSource("", kPhoto).CreateObject());
    sketch.isSketch = true;
    sketch.duration = 30'000;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Starts can lie between milliseconds, whereas objects are looked up at whole ones.
    for (const double start : starts())
        EXPECT_EQ(Composition().GetVisibleObjectsAt(std::llround(start)).size(), 2U) << times();
}

// The last of three slides is moved to the front, and the text on it is changed there.
TEST_F(SlidesTest, ATextBesideASketchIsChangedOnItsSlideAlone) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().AppendChild(std::make_unique<MVObjectText>("слово"));
    Composition().AppendChild(MVImageSource("", kPhoto).CreateObject()).isSketch = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    {
        MVEdit edit(session, "x");
        MVObject& text = *Composition().GetVisibleObjectsAt(0)[1];
        // KeepOnSlide comes before Change: it separates the text on this slide from what is seen
        // on the others. Without it, the change would reach every slide that shares the object.
        edit.KeepOnSlide(text);
        edit.Change(text).blendMode = 1;
    }
    // The mark is counted over all objects: exactly one may have it.
    EXPECT_EQ(std::ranges::count(Composition().ListObjects(), 1, &MVObject::blendMode), 1) << times();
}

// The text is typed within 1200 ms. Two slides are made, the second is deleted, and then the show
// is set to 5000 ms, so the remaining slide also covers the time that the deleted one had.
TEST_F(SlidesTest, AnAnimatedTextAppearsOnceThoughItsSlideTakesTheTimeOfADeletedOne) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    auto& text = Composition().AppendChild(std::make_unique<MVObjectText>());
    text.duration = 5000;
    text.animationMode = MVTextAnimation::Typewriter;
    MVNumberParameter& progress = text.GetTextAnimParam(MVPropertyId::TextAnimation);
    for (const double value : {0, 1}) progress.SetKeyAtTime(value, 1200 * value);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    SetShowDuration(session.GetProject(), Composition(), 5000);
    // Keys that the deleted slide left behind would make the progress drop below 1 later, and the
    // text would be typed again. At 2300 and 4900 it must still be complete, as at 1200.
    for (const double time : {1200, 2300, 4900}) EXPECT_EQ(progress.GetValueAtTime(time), 1) << time;
}

// A title lies over three photos and fades in at the beginning of the show within 500 ms. It
// belongs to the show, so its fade has to stay at the beginning even if another slide goes there.
TEST_F(SlidesTest, ATitleStaysSeenAfterItHasFadedIn) {
    Composition().RemoveChildren();
    std::vector<std::unique_ptr<MVObject>> photos;
    for (int i = 0; i < 3; ++i) photos.push_back(MVImageSource("/a.png", kPhoto).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), photos);
    for (auto& photo : photos) Composition().AppendChild(std::move(photo));
    MVObject& title = Composition().InsertChild(0, std::make_unique<MVObjectShape>("название"));
    SetTimeSpan(title, 0, Composition().duration);
    MVNumberParameter& opacity = title.GetTransform().GetOpacity();
    opacity.SetKeyAtTime(0, 0);
    opacity.SetKeyAtTime(1, 500);
    // The end of the fade begins a slide, too, so the last index is taken from the list and not
    // from the number of photos.
    const size_t last = ListSlides(Composition()).size() - 1;
    EXPECT_EQ(SetSlideLength(task, session, last - 1, 4000), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, last, 0), LResult::Done);
    const auto expectSeen = [&] {
        // The check starts at 600, after the fade has ended, and goes through the show in steps of
        // 100. If the fade had gone along with a slide, the title would be invisible somewhere in
        // between.
        for (int64_t time = 600; time < Composition().duration; time += 100) {
            EXPECT_EQ(opacity.GetValueAtTime(title.GetLocalTime(time)), 1) << time;
        }
    };
    expectSeen();
    // Also if the fade lasts longer than the first slide.
    opacity.RemoveKeys();
    EXPECT_EQ(SetSlideLength(task, session, 0, 400), LResult::Done);
    // The keys are counted from inPoint, because the moves before may have left a title that
    // doesn't begin at local time 0. The fade now ends 100 ms behind the first slide, which lasts
    // 400, so it is divided by a boundary when that slide moves to the end.
    opacity.SetKeyAtTime(0, static_cast<double>(title.inPoint));
    opacity.SetKeyAtTime(1, static_cast<double>(title.inPoint) + 500);
    EXPECT_EQ(MoveSlide(task, session, 0, ListSlides(Composition()).size() - 1), LResult::Done);
    expectSeen();
}

// Each photo has a caption and words, and every second one a fade. Whatever is done to the slides, all of that stays
// with its photo, and the photos follow each other without a gap.
TEST_F(SlidesTest, KeepEverythingThatBelongsToAPhoto) {
    // The test runs 150 random commands and checks the rules after each of them. The generator has
    // a fixed seed, and std::mt19937 gives the same numbers everywhere, so a failure can be
    // repeated by its step, which is printed with each check.
    Composition().RemoveChildren();
    session.showsStoryboard = true;
    std::mt19937 random(7);
    // The count may not be 0, because of the remainder.
    const auto any = [&](size_t count) { return random() % count; };
    // The number is not taken back by an undo, so the name of a photo is not used again for
    // another one.
    int last = 0;
    const auto addPhoto = [&] {
        const std::string name = std::to_string(++last);
        std::vector<std::unique_ptr<MVObject>> added;
        added.push_back(MVImageSource(name + ".png", kPhoto).CreateObject());
        MVObject& photo = *added[0];
        MVEdit edit(session, "Добавить файл в проект");
        // PlaceOnSlides gives the photo its time and returns the index at which it belongs among
        // the children. The start is read after that, and the reference stays valid when the
        // pointer is moved into the composition.
        const size_t place = PlaceOnSlides(edit.ChangeProject(), Composition(), added);
        if (last % 2 == 0) {
            photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
            photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
        }
        const int64_t start = photo.GetStart();
        Composition().InsertChild(place, std::move(added[0]));
        // The caption is inserted at the same index and thereby pushes the photo back by one, so
        // it lies in front of it. From 500 to 4500 ms after the photo's start, it is within the
        // photo's 5000 ms.
        MVObject& caption = Composition().InsertChild(place, std::make_unique<MVObjectShape>("подпись " + name));
        caption.origin = start + 500;
        caption.duration = 4000;
        MVObject& words =
            Composition().AppendChild(MVAudioSource("слова " + name + ".wav", 1000, 1, 4600).CreateObject());
        // The words last 4600 ms, so they fit into a photo of 5000, but reach beyond one of 4000
        // by 600. That is why those of the next photo may have to wait.
        words.origin = start;
    };
    for (int i = 0; i < 12; ++i) addPhoto();
    Composition().AppendChild(MVAudioSource("песня.wav", 1000, 1, 600'000).CreateObject()).duration =
        Composition().duration;
    Composition().InsertChild(0, std::make_unique<MVObjectShape>("титул")).duration = Composition().duration;

    const auto isPhoto = [](const MVObject& object) { return object.Type() == MVNodeType::ImageObject; };
    const auto photosInOrder = [&] {
        std::vector<MVObject*> photos;
        for (MVObject& object : Composition().Objects()) {
            if (isPhoto(object)) photos.push_back(&object);
        }
        std::ranges::sort(photos, {}, &MVObject::GetStart);
        return photos;
    };
    for (int step = 0; step < 150; ++step) {
        // The list is read anew in each step, as indices of slides change with each command.
        const std::vector<MVSlide> slides = ListSlides(Composition());
        const size_t slide = any(slides.size());
        const size_t what = any(10);
        // Half of the steps are moves. If a photo can't be added because there have been 60, or a
        // slide not be deleted because only four photos are left, the step goes on to the last
        // branch and becomes an undo, which is redone half of the time.
        if (what < 5) {
            (void)MoveSlide(task, session, slide, any(slides.size()));
        } else if (what == 5 && last < 60) {
            addPhoto();
        } else if (what == 6 && photosInOrder().size() > 4) {
            (void)DeleteSlide(task, session, slide);
        } else if (what == 7) {
            (void)SetSlideLength(task, session, slide, 4000.0 + static_cast<double>(any(6000)));
        } else if (what == 8) {
            SetObjectDuration(session, photosInOrder()[any(photosInOrder().size())]->Serial(),
                              4000 + static_cast<int64_t>(any(6000)));
        } else {
            session.Undo();
            if (any(2)) session.Redo();
        }
        // The end of each photo is the expected start of the next, beginning with 0. This excludes
        // gaps as well as overlaps, and after the loop it is the expected end of the show.
        int64_t time = 0;
        for (MVObject* const photo : photosInOrder()) {
            const std::string& name = photo->GetName();
            const MVObject* const caption = find("подпись " + name);
            const MVObject* const words = find("слова " + name);
            ASSERT_TRUE(caption && words) << step << " " << name;
            ASSERT_EQ(photo->GetStart(), time) << step << " " << name;
            time = photo->GetEnd();
            ASSERT_GE(caption->GetStart(), photo->GetStart()) << step << " " << name;
            ASSERT_LE(caption->GetEnd(), photo->GetEnd()) << step << " " << name;
            // A caption may get shorter with its photo, but must not shrink to a moment.
            ASSERT_GE(caption->duration, photo->duration / 3) << step << " " << name;
            const int64_t wait = words->GetStart() - photo->GetStart();
            ASSERT_TRUE(wait >= 0 && wait <= 600) << step << " " << name;  // for those of a photo that lasts for 4 s
            ASSERT_EQ(words->duration, 4600) << step << " " << name;
            MVNumberParameter& opacity = photo->GetTransform().GetOpacity();
            const double first = static_cast<double>(photo->inPoint),
                         end = first + static_cast<double>(photo->duration);
            // The names are numbers: the even photos got a fade and are invisible at first, so the
            // value is 0 for them and 1 for the odd ones. At the last millisecond, all are fully
            // seen.
            ASSERT_EQ(opacity.GetValueAtTime(first), std::stoi(name) % 2) << step << " " << name;
            ASSERT_EQ(opacity.GetValueAtTime(end - 1), 1) << step << " " << name;
        }
        ASSERT_EQ(Composition().duration, time) << step;
        // Title and song have no photo of their own and have to cover the show to its end,
        // whatever its length is now.
        ASSERT_EQ(find("титул")->GetEnd(), time) << step;
        ASSERT_EQ(find("песня")->GetEnd(), time) << step;
        // Three objects for each photo, and title and song. A larger number would mean that
        // something was divided and not joined again, and a smaller one that something got lost.
        ASSERT_EQ(Composition().GetChildren().size(), photosInOrder().size() * 3 + 2) << step;
    }
}

// In the timeline, the show got as long as a song.
TEST_F(SlidesTest, FillTheirNewLengthInAMuchLongerShow) {
    // The two slides take 2000 ms, but the show was extended to 90,000 with a sign that is seen
    // all the time. A text is then added on the second slide.
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Composition().duration = 90'000;
    Composition().AppendChild(std::make_unique<MVObjectShape>("знак")).duration = 90'000;
    session.SetCurrentTime(1000);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("a")).SetName("a");
    }
    // The second slide is to last 5000 ms from 1000 on, so everything ends at 6000. The long rest
    // of the show is dropped, and the text, the drawings and the sign all fill the slide to its
    // new end.
    EXPECT_EQ(SetSlideLength(task, session, 1, 5000), LResult::Done);
    EXPECT_EQ(times(), "a 1000-6000 левый 0-6000 правый 0-6000 знак 0-6000 ");
}

// The only slide ends at 1000, while the show goes on to 60,000. What is typed at 20,000, where
// there is no slide, begins a new one directly behind the last, at 1000, and not where the cursor
// was.
TEST_F(SlidesTest, BeginWithWhatIsTypedBehindTheLastOne) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Composition().duration = 60'000;  // with a song
    session.SetCurrentTime(20'000);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("a")).SetName("a");
    }
    EXPECT_THAT(starts(), ElementsAre(0, 1000));
    EXPECT_EQ(SetSlideLength(task, session, 1, 2000), LResult::Done);
    // The new slide has only the text: the drawings end at 1000 with theirs, and only the text
    // follows the new length to 3000.
    EXPECT_EQ(times(), "a 1000-3000 левый 0-1000 правый 0-1000 ");
}

// The keys of position, scale and rotation at 1500 divide the video into two slides. The first one
// gets 1000 ms longer and then as short as before. The video has no more than 4000 ms, so it can't
// follow the longer slide, but afterwards it must reach its end at 4000 again.
TEST_F(SlidesTest, AVideoWithPosesKeepsItsEnd) {
    Composition().RemoveChildren();
    MVObject& video =
        Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject());
    Composition().duration = 4000;
    for (const double time : {0, 1500}) {
        video.GetTransform().GetPosition().AddKeyAtTime(time);
        video.GetTransform().GetScale().AddKeyAtTime(time);
        video.GetTransform().GetRotation().AddKeyAtTime(time);
    }
    EXPECT_EQ(SetSlideLength(task, session, 0, 2500), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 1500), LResult::Done);
    EXPECT_EQ(times(), "a 0-4000 ");
}

// In the timeline, the next photo has got away from the clip.
TEST_F(SlidesTest, AFadeGetsNoLongerThanItsClipBeforeAGap) {
    // The clip lasts 5000 ms and fades in during the first 1000. Then nothing is seen until the
    // photo at 12,000. So the slides begin at 0, 1000 and 12,000, and the second one contains the
    // gap.
    Composition().RemoveChildren();
    Composition().duration = 16'000;
    MVObject& clip = Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    clip.GetTransform().GetPosition().AddKeyAtTime(0);
    clip.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    clip.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    MVObject& photo = Composition().AppendChild(MVImageSource("/b.png", kPhoto).CreateObject());
    photo.GetTransform().GetPosition().AddKeyAtTime(0);
    SetTimeSpan(photo, 12'000, 16'000);
    EXPECT_EQ(SetSlideLength(task, session, 0, 2000), LResult::Done);
    // The command is done, but the fade stays at 1000 ms, and so do the starts behind it.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 12'000));
    EXPECT_EQ(SetSlideLength(task, session, 0, 500), LResult::Done);
    // A shorter fade is possible. It takes away 500 ms, and the photo comes 500 ms earlier.
    EXPECT_THAT(starts(), ElementsAre(0, 500, 11'500));
    EXPECT_EQ(SetSlideLength(task, session, 1, 8000), LResult::Done);
    // For 8000 ms there isn't enough of the clip, so its slide ends where the clip does, at 5000,
    // and the photo follows there without the gap.
    EXPECT_THAT(starts(), ElementsAre(0, 500, 5000));
}

// Two videos of 4000 ms make a slide each. When one is played at another speed, its slide has to
// last as long as the video does then, and the following slide has to move.
TEST_F(SlidesTest, LastAsLongAsTheirVideos) {
    Composition().RemoveChildren();
    session.showsStoryboard = true;
    std::vector<std::unique_ptr<MVObject>> videos;
    for (const char* path : {"/a.mp4", "/b.mp4"}) {
        videos.push_back(MVVideoSource(path, LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 4000).CreateObject());
    }
    PlaceOnSlides(session.GetProject(), Composition(), videos);
    for (auto& video : videos) Composition().AppendChild(std::move(video));
    const auto all = [&] {
        std::string text;
        for (const MVSlide& slide : ListSlides(Composition())) text += FormatString("%g-%g ", slide.start, slide.end);
        return text + times();
    };
    const std::string before = all();
    EXPECT_EQ(before, "0-4000 4000-8000 a 0-4000 b 4000-8000 ");
    // A slide gets the length 4000 / speed, without regard to the sign: 2000 at double speed, 8000
    // backwards at half speed, 1000 at four times the speed. The other video keeps its 4000 ms.
    const struct {
        size_t video;
        double speed;
        const char* times;
    } changes[] = {
        {0, 2, "0-2000 2000-6000 a 0-2000 b 2000-6000 "},
        {0, -0.5, "0-8000 8000-12000 a 0-8000 b 8000-12000 "},
        {1, 4, "0-4000 4000-5000 a 0-4000 b 4000-5000 "},
    };
    for (const auto& [video, speed, expected] : changes) {
        SetObjectSpeed(session, Object(video).Serial(), speed);
        EXPECT_EQ(all(), expected);
        EXPECT_THAT(session.GetUndoSteps().GetUndoCaption(), testing::EndsWith("Изменить скорость объекта"));
        session.Undo();
        EXPECT_EQ(all(), before);
    }
    SetObjectDuration(session, Object(0).Serial(), 1500);
    // A shorter duration shortens the slide as well. The 9000 that are asked for next are more
    // than the video has, so the slide gets 4000, and everything is as in the beginning.
    EXPECT_EQ(all(), "0-1500 1500-5500 a 0-1500 b 1500-5500 ");
    EXPECT_EQ(SetSlideLength(task, session, 0, 9000), LResult::Done);
    EXPECT_EQ(all(), before) << "there is no more of the video";
    session.Undo();
    session.Undo();

    // A fade keeps its length, too.
    MVNumberParameter& opacity = Object(0).GetTransform().GetOpacity();
    opacity.SetKeyAtTime(0, 0);
    opacity.SetKeyAtTime(1, 1000);
    opacity.SetEaseHandles(opacity.Keys()[0]);
    // The value at 300 ms stands for the shape of the fade. If the fade were stretched with the
    // video, or lost its handles, the value would be another one.
    const double eased = opacity.GetValueAtTime(300);
    for (const double speed : {0.1, -0.5, 0.5}) {
        SetObjectSpeed(session, Object(0).Serial(), speed);
        EXPECT_NEAR(Object(0).GetTransform().GetOpacity().GetValueAtTime(300), eased, 1e-6) << speed;
        // The fade still ends at 1000, although the video now lasts 8000 ms.
        if (speed == 0.5) EXPECT_EQ(all(), "0-1000 1000-8000 8000-12000 a 0-8000 b 8000-12000 ");
        session.Undo();
    }

    MVPointParameter& scale = Object(0).GetTransform().GetScale();
    // Poses, unlike the fade, belong to what the video shows at that moment, so their keys move
    // with the speed: 2500 lies at 5000 at half speed and at 1250 at double speed. The speeds
    // follow each other without an undo, so nothing may get lost on the way.
    for (const double time : {0, 2500, 3000}) scale.AddKeyAtTime(time);
    for (const double speed : {0.5, 1.0, 2.0, 1.0}) {
        SetObjectSpeed(session, Object(0).Serial(), speed);
        EXPECT_THAT(scale.CopyKeyTimes(), testing::ElementsAre(0, 2500 / speed, 3000 / speed));
    }
    scale.RemoveKeys();

    // The background of several slides doesn't change them.
    MVVideoSource background("/c.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 8000);
    Composition().AppendChild(background.CreateObject());
    SetObjectSpeed(session, Object(2).Serial(), 2);
    // The third video lies behind both slides. At double speed it ends at 4000, but the slides
    // stay as they are. The start at 1000 is the end of the fade from above.
    EXPECT_EQ(all(), "0-1000 1000-4000 4000-8000 a 0-4000 b 4000-8000 c 0-4000 ");
}

// The clip shows its source from 20,000 to 30,000, but begins at -22,000 + 20,000 = -2000. The
// show is 3000 ms long, so only 22,000 to 25,000 of the source can be seen.
TEST_F(SlidesTest, OnlyWhatIsSeenOfAClipTurnsAround) {
    MVVideoSource video("/a.mp4", LMediaVideoFormat(kPhoto), 60'000);
    MVObject& clip = Composition().AppendChild(video.CreateObject());
    clip.inPoint = 20'000;
    clip.duration = 10'000;
    clip.origin = -22'000;  // from its 22nd second to its 25th, the composition shows it
    SetObjectSpeed(session, clip.Serial(), -1);
    EXPECT_EQ(clip.GetStart(), 0);
    // Played backwards, the source is counted from its other end. The seen part ends at 25,000, so
    // it begins 60,000 - 25,000 = 35,000 ms from there, and lasts the same 3000 ms. If the whole
    // clip were turned around, other pictures would be seen.
    EXPECT_EQ(clip.inPoint, 60'000 - 25'000);
    EXPECT_EQ(clip.duration, 3000);

    MVObject& shape = Object(0);
    for (const double speed : {-0.5, 1.0}) SetObjectSpeed(session, shape.Serial(), speed);
    // The shape is 5000 ms long and reaches 2000 ms over the end of the show. Turning it around
    // takes only the seen part, so the rest has to be remembered to come back at normal speed.
    EXPECT_EQ(GetTimeSpan(shape), (MVTimeSpan{0, 5000})) << "all of it is there again";
}

// Until then it shows its last frame.
TEST_F(SlidesTest, LastAsLongAsBeforeIfAFileIsReplacedByAShorterVideo) {
    // Two photos of 5000 ms follow each other, and the first is replaced by a video that has only
    // 3000. The object keeps its 5000 ms.
    Composition().RemoveChildren();
    MVVideoSource video("/a.mp4", LMediaVideoFormat(kPhoto), 3000);
    for (const int64_t start : {0, 5000}) {
        MVObject& photo = Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject());
        photo.origin = start;
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    Composition().duration = 10'000;
    ReplaceSourceKeepingProperties(Composition(), Object(0), video);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    // The object with the video goes to 5000-10,000 with its whole duration, and the other photo
    // takes its place at 0. If the video counted with its 3000 ms, a gap would come up.
    EXPECT_EQ(times(), "a 5000-10000 a 0-5000 ");
}

// In the timeline, each photo may get a fade over the one before it.
TEST_F(SlidesTest, KeepLaterPhotosInFront) {
    Composition().RemoveChildren();
    session.showsStoryboard = true;
    // Each photo is added in front of those before it, so the order in the list is d, c, b, a.
    for (const char* name : {"a", "b", "c", "d"}) AddPhoto().SetName(name);
    const struct {
        size_t from, to;
        const char* times;
    } moves[] = {{0, 1, "d 15000-20000 c 10000-15000 a 5000-10000 b 0-5000 "},
                 {3, 0, "c 15000-20000 a 10000-15000 b 5000-10000 d 0-5000 "},
                 {0, 3, "d 15000-20000 c 10000-15000 a 5000-10000 b 0-5000 "}};
    // The moves build on each other, without an undo in between. After each of them, the photos
    // are sorted by time from the front to the back: when a and b have changed places in time, a
    // also lies in front of b.
    for (const auto& [from, to, expected] : moves) {
        EXPECT_EQ(MoveSlide(task, session, from, to), LResult::Done);
        EXPECT_EQ(times(), expected);
    }
    // They pass no drawing on another photo: it could be hidden by what is added later.
    SetTimeSpan(Composition().InsertChild(2, std::make_unique<MVObjectShape>("frame")), 6000, 9000);
    EXPECT_EQ(MoveSlide(task, session, 0, 3), LResult::Done);
    // The photo b goes from the first to the last place. It would have to come to the front for a
    // later fade, but the frame is in the way, so it remains the last in the list. The frame moves
    // with its photo, from 6000 to 1000.
    EXPECT_EQ(times(), "d 10000-15000 c 5000-10000 frame 1000-4000 a 0-5000 b 15000-20000 ");
}

// A show may last longer than the clip at its end, for example as long as its music.
TEST_F(SlidesTest, LeaveAGapAtTheEndOfTheShow) {
    // A photo and a video of 4000 ms each are followed by 7000 ms in which nothing is seen, as the
    // show is set to 15,000. The last slide includes this gap.
    Composition().RemoveChildren();
    const auto addAtEnd = [&](auto source) {
        std::unique_ptr<MVObject> added[] = {source.CreateObject()};
        added[0]->duration = 4000;
        PlaceOnSlides(session.GetProject(), Composition(), added);
        Composition().AppendChild(std::move(added[0]));
    };
    addAtEnd(MVImageSource("/a.png", kPhoto));
    addAtEnd(MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 4000));
    ChangeCompositionDuration(session, Composition().Serial(), 15'000);
    ASSERT_EQ(times(), "a 0-4000 b 4000-8000 ");
    // Moving leaves the gap at the end, and so the duration. A copy of the last slide repeats the
    // 4000 ms of the video and uses up a part of the gap, so the show gets no longer. But a length
    // that is set for the last slide is meant for all of it: with 4000 or 3000 ms from 4000 on,
    // the gap is gone, and the show ends at 8000 or 7000.
    const struct {
        std::function<LResult()> change;
        const char* times;
        int64_t duration;
    } changes[] = {
        {[&] { return MoveSlide(task, session, 1, 0); }, "a 4000-8000 b 0-4000 ", 15'000},
        {[&] { return MoveSlide(task, session, 0, 1); }, "a 4000-8000 b 0-4000 ", 15'000},
        {[&] { return DuplicateSlide(task, session, 1); }, "a 0-4000 b 1 8000-12000 b 4000-8000 ", 15'000},
        {[&] { return SetSlideLength(task, session, 1, 4000); }, "a 0-4000 b 4000-8000 ", 8000},
        {[&] { return SetSlideLength(task, session, 1, 3000); }, "a 0-4000 b 4000-7000 ", 7000},
    };
    for (const auto& each : changes) {
        EXPECT_EQ(each.change(), LResult::Done);
        EXPECT_EQ(times(), each.times);
        EXPECT_EQ(Composition().duration, each.duration);
        session.Undo();
    }
    addAtEnd(MVImageSource("/c.png", kPhoto));
    // A new photo begins directly behind the video at 8000, and not behind the gap at 15,000.
    EXPECT_EQ(times(), "a 0-4000 b 4000-8000 c 8000-12000 ");
}

// The source has 4000 ms, so the object can't simply last for two slides as a drawing could. The
// copy is an object of its own, which plays the video from the beginning.
TEST_F(SlidesTest, ShowAVideoTwiceIfItIsDuplicated) {
    Composition().RemoveChildren();
    std::vector<std::unique_ptr<MVObject>> video;
    video.push_back(MVVideoSource("/a.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 4000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), video);
    Composition().AppendChild(std::move(video[0]));
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), "a 1 4000-8000 a 0-4000 ");
}

TEST_F(SlidesTest, KeepLimbsOnTheirBody) {
    // The body is at another place on each of three slides, and the limb is attached to its
    // transform. The limb has no keys of its own and appears with the second slide, as its start
    // is its inPoint of 1000.
    position(0).SetKeyAtTime({0, 0}, 0);
    position(0).SetKeyAtTime({1, 0}, 1000);
    position(0).SetKeyAtTime({0, 1}, 2000);
    for (MVObject& object : Composition().Objects()) object.duration = 3000;
    Object(1).GetTransform().SetParent(&Object(0).GetTransform(), 0);
    Object(1).inPoint = 1000;  // it begins with the second slide
    Object(1).duration = 2000;
    // The way from the body to the limb is measured in world coordinates, each in the local time
    // of its object. It tells whether they stay together, wherever the body is.
    const auto getWay = [&](int64_t time) {
        const auto place = [&](size_t i) { return Object(i).LocalToWorld({}, Object(i).GetLocalTime(time)); };
        return place(1) - place(0);
    };
    const MVPoint before = getWay(1500);
    EXPECT_EQ(SetSlideLength(task, session, 0, 1700), LResult::Done);
    // The first slide gets 700 ms longer, so the second one and the limb begin at 1700.
    EXPECT_EQ(Object(1).GetStart(), 1700);
    // The times lie in the second and third slide of the show, which now ends at 3700. The way is
    // the same while the body moves and while it rests.
    for (const int64_t time : {1800, 2200, 3600}) {
        EXPECT_NEAR(getWay(time).x, before.x, 1e-9) << time;
        EXPECT_NEAR(getWay(time).y, before.y, 1e-9) << time;
    }
}

TEST_F(SlidesTest, AHatStaysOnItsHeadWhileTheirSlideIsHidden) {
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The figure gets another place on each slide, 0, 0.1 and 0.2, so an error in its time would
    // show in the place of what is attached to it.
    for (int i = 0; i < 3; ++i) position(0).SetKeyAtTime({0.1 * i, 0}, 1000 * i);
    {
        MVEdit edit(session, "x");
        MVObject& hat = AddObject(session, edit, std::make_unique<MVObjectShape>("шляпа"));
        AttachObject(session, edit, hat, &find("левый")->GetTransform());
    }
    // The slides from 1000 on are hidden behind the end and come back. Hat and figure may be
    // divided and joined on the way, but the hat has to keep its parent, and be at the origin of
    // the world at 2000.
    for (const int64_t duration : {1000, 3000}) ChangeShowDuration(session, duration, "x");
    EXPECT_EQ(find("шляпа")->LocalToWorld({}, find("шляпа")->GetLocalTime(2000)), MVPoint()) << times();
}

// With 2000 ms, the third slide is hidden behind the end. The first is cut, and then the figure is
// moved on the one that is left, which also affects what the hidden slide is compared with.
TEST_F(SlidesTest, ACutOneReturnsThoughAFigureHasLeftHiddenSlidesSinceThen) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    ChangeShowDuration(session, 2000, "x");
    EXPECT_EQ(CutWholeSlide(task, session, 0), LResult::Done);
    {
        MVEdit edit(session, "x");
        WriteValue(edit, Composition(), Object(0), position(0), MVPoint{0.2, 0});
    }
    session.commands.Run(session, kCmdPaste);
    // The pasted slide and the one that remained make two again. The hidden one may not turn up
    // with the paste, nor prevent it.
    EXPECT_EQ(starts(), (std::vector<double>{0, 1000})) << times();
}

TEST_F(SlidesTest, FiguresLastUntilTheEndAgainThoughTheirSlideWasHidden) {
    session.showsStoryboard = true;
    // In the timeline, one of them was made to move somewhat later, or the last keys of their places were deleted.
    for (const double pace : {1.1, 0.0}) {
        // The show gets slides of 1000, 1000 and 2000 ms, so it ends at 4000. It is cut to 1000,
        // in front of the second slide, and made 4000 long again.
        for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        EXPECT_EQ(SetSlideLength(task, session, 2, 2000), LResult::Done);
        for (int i = 0; i < 3; ++i) position(0).SetKeyAtTime({0.1 * i, 0}, 1000 * i);
        // In the first round, the keys of the right figure lie at 1.1 times their time, so that of
        // the third slide is at 2200 instead of 2000. The two figures no longer change together.
        if (pace > 0) position(1).MapKeyTimes(0, pace);
        for (const size_t figure : {0, 1}) {
            // In the second round, neither figure has a key where the third slide begins. The
            // result is dereferenced without a check: both figures have a key at 2000 from the
            // slides made above.
            if (pace == 0) position(figure).RemoveKey(*position(figure).FindKeyAtTime(2000));
        }
        for (const int64_t duration : {1000, 4000}) ChangeShowDuration(session, duration, "x");
        // Shortly before the end, both figures have to be seen. An error would let one of them end
        // where a key is or was.
        EXPECT_EQ(Composition().GetVisibleObjectsAt(3900).size(), 2U) << pace << ": " << times();
        UndoAll();
    }
}

// The second slide lasts from 1000 to 5000, and its caption ends at 2500. When the slide is hidden
// and shown again, the figures must not take over the end of the caption.
TEST_F(SlidesTest, AFigureStaysBehindACaptionThoughTheirSlideWasHidden) {
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 1, 4000), LResult::Done);
    position(0).SetKeyAtTime({0.2, 0}, 1000);
    SetTimeSpan(Composition().AppendChild(std::make_unique<MVObjectText>("x")), 1000, 2500);
    for (const int64_t duration : {1000, 5000}) ChangeShowDuration(session, duration, "x");
    // At 4900 the caption is gone, so the two are the figures.
    EXPECT_EQ(Composition().GetVisibleObjectsAt(4900).size(), 2U) << times();
}

// The show changes its length twice: first while the sketch is on the only slide, and then after
// the slides have been rearranged. Each time, what is hidden has to come back with the right
// slide.
TEST_F(SlidesTest, ASketchStaysOnItsSlideThoughItWasTheOnlyOneWhenTheShowWasShorter) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    MVSourceComposition scene("", {16, 9}, 8000);
    Composition().AppendChild(scene.CreateObject());
    Composition().AppendChild(MVImageSource("", kPhoto).CreateObject()).isSketch = true;
    Object(1).duration = 30'000;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const int64_t duration : {6000, 30'000}) ChangeShowDuration(session, duration, "x");
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    const int64_t end = Composition().duration;
    // The show is cut to a third and then set to the length it had, so that the slides behind that
    // are hidden and return.
    for (const int64_t duration : {end / 3, end}) ChangeShowDuration(session, duration, "x");
    // The last slide still has both the nested composition and the sketch. If the sketch had been
    // stretched or cut with another slide, there would be one object.
    EXPECT_EQ(Composition().GetVisibleObjectsAt(std::llround(starts().back())).size(), 2U) << times();
}

// Both figures are deleted on the first slide, which stays as an empty one, and a photo is put
// behind it. A parent then comes into the show, which is not seen itself and may not change the
// slides.
TEST_F(SlidesTest, AnEmptyOneStaysWhenAParentIsAddedBehindAPhoto) {
    session.commands.Add(ListEditCommands());
    session.commands.Add(ListObjectCommands());
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(0);
    DeleteObjects(session, {Object(0).Serial(), Object(1).Serial()}, "x");
    AddMedia(MVImageSource("/a.png", kPhoto).CreateObject(), 1);
    const std::vector<double> before = starts();
    // The end itself belongs to no slide, so the time is set to the last millisecond.
    session.SetCurrentTime(Composition().duration - 1);
    session.commands.Run(session, kCmdParentObject);
    EXPECT_EQ(starts(), before) << times();
    CopyWholeSlide(session, 0);
    session.SetCurrentTime(Composition().duration - 1);
    // The copied slide shall be pasted as something new, and not as the return of a slide that was
    // cut.
    session.ForgetCut();
    session.commands.Run(session, kCmdPaste);
    // The empty slide is pasted at the end, where the parent reaches. Dividing the parent would
    // give a second one with a number behind its name.
    EXPECT_FALSE(find("Родитель 1")) << "it stays whole: " << times();
}

// The figures last until 2000, and so reach 1000 ms into the first photo, which lasts from 1000 to
// 6000.
TEST_F(SlidesTest, APhotoFillsNoTitleThatReachesOverTheNextPhoto) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const char* const photo : {"/a.png", "/b.png"}) {
        AddMedia(MVImageSource(photo, kPhoto).CreateObject());
        // The ends are set again after each photo, since adding one may have changed the figures.
        // The second photo is then added while they end within the first.
        for (const char* const title : {"левый", "правый"}) find(title)->duration = 2000;
    }
    // There are starts for the drawing and the two photos, and none at 2000, where the figures
    // end.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 6000)) << times();
}

// The drawing takes 1000 ms and the photos 5000 each, so the show ends at 11,000. The left figure
// reaches to 4000, into the first photo.
TEST_F(SlidesTest, ATitleStillEndsWithinAPhotoThatWasCutOff) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const char* const photo : {"/a.png", "/b.png"}) AddMedia(MVImageSource(photo, kPhoto).CreateObject());
    find("левый")->duration = 4000;
    // With 3000 ms, the end of the photo and that of the figure are both cut off. When the show is
    // as long as before, the figure has to end at 4000 again, and neither at 3000 nor with its
    // photo at 6000.
    for (const int64_t duration : {3000, 11'000}) ChangeShowDuration(session, duration, "x");
    EXPECT_EQ(find("левый")->GetEnd(), 4000) << times();
}

TEST_F(SlideShow, DurationsThatWereTypedOnTheWayLeaveNoTrace) {
    // The show is 16,000 ms long. The last photo now ends at 13,500, and the caption lies within
    // it, so there is a gap at the end that the new duration cuts into.
    session.showsStoryboard = true;
    find("d")->duration = 1500;
    SetTimeSpan(*find("подпись"), 12'500, 13'000);
    const std::string before = times();
    ::ChangeShowDuration(session, 14'500, "x");
    const std::string shorter = times();
    session.Undo();
    // Whoever types a number passes through others, here 3000 and 20,000. The result for 14,500
    // has to be the same as when it was set directly, so each duration is worked out from the show
    // as it was and not from the last result. The leading :: names the global function even if the
    // fixture has a member of that name.
    for (const int64_t duration : {3000, 20'000, 14'500}) ::ChangeShowDuration(session, duration, "x");
    EXPECT_EQ(times(), shorter);
    ::ChangeShowDuration(session, 16'000, "x");
    EXPECT_EQ(times(), before);
    session.Undo();
    // The undo has to lead back to the state at 14,500, although the show remembers the longer
    // one.
    EXPECT_EQ(times(), shorter);
}

// Two drawn slides of 1000 ms are followed by photos at 2000-7000 and 7000-12,000, and the fox
// lies over the second slide and both photos.
TEST_F(SlidesTest, AFigureStaysOverAllPhotosThoughTheyWereHidden) {
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const char* const photo : {"/a.png", "/b.png"}) AddMedia(MVImageSource(photo, kPhoto).CreateObject());
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectShape>("лиса")), 1000, 12'000);
    // At 3600, the first photo is cut in its middle and the second is hidden. The fox is cut there
    // as well, and has to return to the end of the last photo, not only to that of the first.
    for (const int64_t duration : {3600, 12'000}) ChangeShowDuration(session, duration, "x");
    EXPECT_EQ(find("лиса")->GetEnd(), 12'000) << times();
}

// The parent has been added to the drawing and may reach over what follows. The video is put in
// front of the photo, at the second place, and lasts 6000 ms.
TEST_F(SlidesTest, AParentDividesNoFilmThatIsAdded) {
    session.commands.Add(ListObjectCommands());
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.commands.Run(session, kCmdParentObject);
    AddMedia(MVImageSource("/a.png", kPhoto).CreateObject());
    AddMedia(MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 6000).CreateObject(), 1);
    // The video begins at 1000 and the photo follows at 7000. No slide may begin within the video
    // because of an end or a key of the parent.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 7000)) << times();
}

TEST_F(SlidesTest, APhotoFollowsATextThatWentOnToAnotherPlaceAtOnce) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().AppendChild(std::make_unique<MVObjectText>("x"));
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The text is at another place on the first slide only, so it changes its place at once when
    // the second begins.
    position(0).SetKeyAtTime({0.3, 0}, 0);
    AddPhoto();
    // The first of the three slides with the text becomes the last of them, in front of the photo
    // at 3000. The show still has 3 * 1000 + 5000 = 8000 ms.
    EXPECT_EQ(MoveSlide(task, session, 0, 2), LResult::Done);
    for (const int64_t duration : {2000, 8000}) ChangeShowDuration(session, duration, "x");
    AddMedia(MVImageSource("/a.png", kPhoto).CreateObject(), 2);
    // The third slide was hidden and has returned. The new photo goes to the third place,
    // 2000-7000, the last slide with the text follows at 7000, and the first photo at 8000.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 7000, 8000)) << times();
}

// At 1.25 times the speed, the keys would lie at 0, 506.4, 507.2 and 1600. They are rounded, and
// the neighbours 633 and 634 still have to be two keys afterwards.
TEST_F(SlidesTest, WhatIsPlayedFasterHasItsKeysOnWholeMilliseconds) {
    MVNumberParameter& look = Object(0).GetTransform().GetRotation();
    for (const double time : {0, 633, 634, 2000}) look.SetKeyAtTime(time, time);
    SetObjectSpeed(session, Object(0).Serial(), 1.25);
    EXPECT_THAT(look.CopyKeyTimes(), ElementsAre(0, 506, 507, 1600));
}

// A jump is made of two keys one millisecond apart: the value is 1 until 999 and 2 from 1000 on.
// At four times the speed they would lie at 249.75 and 250, and both would be rounded to 250. If
// they became one key, the jump would be a slow change after the return to normal speed.
TEST_F(SlidesTest, WhatChangesAtOnceStillDoesSoThenAtOtherSpeeds) {
    MVNumberParameter& look = Object(0).GetTransform().GetRotation();
    for (const double time : {0, 999, 1000}) look.SetKeyAtTime(time < 1000 ? 1 : 2, time);
    for (const double speed : {4.0, 1.0}) SetObjectSpeed(session, Object(0).Serial(), speed);
    EXPECT_EQ(look.GetValueAtTime(1000), 2);
    Object(0).inPoint = 1000;  // it was cut there
    SetObjectSpeed(session, Object(0).Serial(), 1.25);
    // The object now begins exactly with the jump. At 1.25, this start lies at 800 instead of
    // 1000, and rounding may not bring a moment of the old look back behind it.
    EXPECT_EQ(look.GetValueAtTime(static_cast<double>(Object(0).inPoint) + 1), 2);
}

// Otherwise, masks would leave what they follow in a video.
TEST_F(SlidesTest, WithoutThemAnimationsShowTheSameFramesBackwards) {
    constexpr int kFrames = 90;
    // Frame 89 begins at about 2967 ms, so both durations show all 90 frames, but 2990 ends in the
    // middle of the last one. Turning the object around by its end alone would shift all frames by
    // a part of a frame.
    for (const int64_t duration : {3000, 2990}) {  // it may end between two frames
        Composition().RemoveChildren();
        MVObjectText& text = Composition().AppendChild(std::make_unique<MVObjectText>("", MVPoint()));
        MVNumberParameter& rotation = text.GetTransform().GetRotation();
        text.duration = duration;
        for (int i = 0; i < kFrames; ++i) {
            const auto time = static_cast<double>(TimeOfFrame(i, 30));
            // Rotation and text both tell the number of their frame, so the checks can read which
            // frame is shown.
            rotation.SetKeyAtTime(i, time);
            text.GetText().AddKeyAtTime(time).value.SetText(std::to_string(i));
        }
        // The object is turned around and back again, so the second round also shows whether
        // anything was lost by the first.
        for (const double speed : {-1, 1}) {
            SetObjectSpeed(session, text.Serial(), speed);
            for (int i = 0; i < kFrames; ++i) {
                const auto time = static_cast<double>(TimeOfFrame(i, 30));
                // Backwards, frame 0 shows frame 89 and so on. The rotation lies between keys and
                // may differ a little, but the text changes at its keys, and a single millisecond
                // would show the wrong number.
                const int shown = speed < 0 ? kFrames - 1 - i : i;
                EXPECT_NEAR(rotation.GetValueAtTime(time), shown, 0.05) << duration;
                EXPECT_EQ(text.GetText().GetValueAtTime(time).GetText(), std::to_string(shown)) << duration;
            }
        }
    }
}

TEST_F(SlidesTest, WithoutThemLooksStillChangeAtOnceBackwards) {
    constexpr int kFrames = 60, kLength = 7;
    // At 30 frames per second, frames begin at 0, 33.3, 66.7 ms, and these times are rounded.
    // Starting at six different frames tries the ways in which the rounding can fall.
    for (int first = 0; first < 6; ++first) {
        const auto timeOf = [=](int frame) { return TimeOfFrame(first + frame, 30); };
        MVObject& text = Composition().AppendChild(std::make_unique<MVObjectText>("", MVPoint()));
        text.origin = timeOf(0);
        text.duration = timeOf(kFrames) - text.origin;
        MVNumberParameter& look = text.GetTransform().GetRotation();
        for (int frame = 0; frame < kFrames; frame += kLength) {
            // Each look is held for 7 frames by two keys with the same value, the second one a
            // millisecond before the next look begins. The last look begins with frame 56, and its
            // second key lies behind the end, at frame 63.
            look.SetKeyAtTime(frame, text.GetLocalTime(timeOf(frame)));
            look.SetKeyAtTime(frame, text.GetLocalTime(timeOf(frame + kLength) - 1));
        }
        for (const double speed : {-1, 1, -1}) {
            SetObjectSpeed(session, text.Serial(), speed);
            for (int frame = 0; frame < kFrames; ++frame) {
                const int shown = speed < 0 ? kFrames - 1 - frame : frame;
                // The integer division finds the first frame of the look that is shown: backwards,
                // frame 0 shows 59, which is 59 / 7 * 7 = 56, and frame 4 shows 55, which is 49.
                // The values must be exact, so no frame may fall between the two keys of a jump.
                EXPECT_EQ(look.GetValueAtTime(text.GetLocalTime(timeOf(frame))), shown / kLength * kLength) << first;
            }
        }
    }
}

TEST_F(SlidesTest, StillBeginWithKeysThatAShorterBarLacks) {
    Composition().RemoveChildren();
    // The photos last 5000 ms each and begin at 0, 5000, 10,000 and 15,000.
    for (int i = 0; i < 4; ++i) AddPhoto();
    MVObject& bar = Composition().InsertChild(0, std::make_unique<MVObjectShape>(""));
    for (const double time : {1000, 9000}) bar.GetTransform().GetPosition().SetKeyAtTime({time, 0}, time);
    // With an inPoint equal to its start, the local time of the bar is the time of the show. Its
    // key at 1000 lies before it is seen, from 2500 on.
    bar.inPoint = 2500;
    SetTimeSpan(bar, 2500, 10'000);
    const std::vector<double> before = starts();
    // The slide at 1000 is there although the bar doesn't show this key. It divides the first
    // photo, and that at 9000 the second.
    EXPECT_THAT(before, ElementsAre(0, 1000, 5000, 9000, 10'000, 15'000));
    // The last two slides are both 5000 ms long, so the starts are the same after they have
    // changed places.
    EXPECT_EQ(MoveSlide(task, session, 5, 4), LResult::Done);
    EXPECT_EQ(starts(), before);
    EXPECT_EQ(MoveSlide(task, session, 5, 2), LResult::Done);  // the bar is divided
    EXPECT_EQ(MoveSlide(task, session, 1, 4), LResult::Done);
    // After two more moves, in which the bar is taken apart, the slides again begin at the same
    // times. The key from before the start of the bar may not get lost with a part of it.
    EXPECT_EQ(starts(), before);
}

// Both figures have keys for the same three slides, but the right one ends at 500, so that its
// later keys are hidden.
TEST_F(SlidesTest, DontBeginWithKeysThatAShorterBarHides) {
    for (const size_t figure : {0, 1}) {
        for (const double time : {0, 1000, 2000}) position(figure).SetKeyAtTime({time / 10'000, 0}, time);
    }
    Object(1).duration = 500;
    EXPECT_EQ(SetSlideLength(task, session, 1, 300), LResult::Done);
    // The second slide is 700 ms shorter, and the third begins at 1300 instead of 2000. If the
    // hidden keys of the right figure stayed at 2000, another slide would begin there, as the show
    // now lasts until 2300.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 1300));
}

// Keys at 506.4 and 1600.1 don't lie on whole milliseconds, while starts and durations of objects
// do. Each of the two texts makes three slides, so there are six.
TEST_F(SlidesTest, MayBeginBetweenTwoMilliseconds) {
    Composition().RemoveChildren();
    Composition().duration = 9000;
    for (const int64_t start : {0, 4000}) {
        MVObject& text = Composition().AppendChild(std::make_unique<MVObjectText>(""));
        SetTimeSpan(text, start, start + 4000);
        for (const double time : {0.0, 506.4, 1600.1}) {
            text.GetTransform().GetPosition().SetKeyAtTime({time, 0}, time);
            text.GetTransform().GetOpacity().SetKeyAtTime(time / 2000, time);
        }
    }
    const size_t all = starts().size();
    EXPECT_EQ(MoveSlide(task, session, 4, 1), LResult::Done);
    // Rounding a boundary to one side for the object and to the other for the key would leave a
    // sliver of a slide, and the number would grow.
    EXPECT_EQ(starts().size(), all);
    // The condition lowers the count after comparing it, so with six slides the loop runs for 5,
    // 4, 3, 2 and 1. The first slide is deleted each time, and one remains in the end.
    for (size_t count = all; count-- > 1;) {
        EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
        EXPECT_EQ(starts().size(), count);
    }
}

TEST_F(SlidesTest, LeadToEachOtherAgainWhereTheyMeet) {
    session.showsStoryboard = true;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject& square = Composition().AppendChild(std::make_unique<MVObjectShape>(""));
    const std::vector<double> before = starts();
    // The square appears with the third slide and lasts to the end.
    SetTimeSpan(square, std::llround(before[2]), Composition().duration);
    square.flags |= kHasPoses;
    MVPointParameter& scale = square.GetTransform().GetScale();
    // The scale is 1 on the third slide and 2 on the fourth.
    for (const size_t slide : {2, 3}) scale.SetKeyAtTime({slide - 1.0, 1}, square.GetLocalTime(before[slide]));
    // After the first move, the second slide, without the square, lies between the two that have
    // it. The second move brings these together again, at 1000 and 2000.
    for (const size_t slide : {2, 3}) EXPECT_EQ(MoveSlide(task, session, slide, slide - 1), LResult::Done);
    // At the end of the square, the scale has to be 2. If each part only held its own look, the
    // object would no longer go from one to the other.
    EXPECT_EQ(scale.GetValueAtTime(static_cast<double>(square.inPoint + square.duration)).x, 2) << times();
}

// In the timeline, a ball was animated that waits, and jumps at 2 s.
TEST_F(SlidesTest, ABallThatWaitsStillDoesSoWhenItsJumpIsDeleted) {
    session.showsStoryboard = true;
    // The place is 0 at 0, 500 and 2000, and 1 at 2500. So the ball waits until 2000 and then goes
    // over to its new place, and the slides begin at these four times.
    for (const double time : {0, 500, 2000, 2500}) position(0).SetKeyAtTime({time > 2000 ? 1.0 : 0, 0}, time);
    // The slide from 2000 to 2500, on which the ball moves, is deleted. The next slide, with the
    // ball at its new place, takes its start at 2000.
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    EXPECT_THAT(starts(), testing::ElementsAre(0, 500, 2000));
    // Without the movement, the ball has to rest until the very end of its slide and be at the new
    // place at 2000. If only the keys were removed, it would glide there from 500 on.
    EXPECT_EQ(position(0).GetValueAtTime(1990).x, 0);
    EXPECT_EQ(position(0).GetValueAtTime(2000).x, 1);
    EXPECT_FALSE(Object(0).GetTransform().GetScale().HasKeys()) << "it was never changed";
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    // Without the first 500 ms, the change lies at 1500. Shortly before it, the ball still waits.
    EXPECT_EQ(position(0).GetValueAtTime(1490).x, 0);
}

// The drawing turns until 2000, and stays so until 4000. The second slide is the one on which it
// rests.
TEST_F(SlidesTest, KeepTheirPaceIfTheNextOneIsDeleted) {
    Composition().RemoveChildren();
    Composition().duration = 6000;
    MVObject& drawing = Composition().AppendChild(std::make_unique<MVObjectShape>(""));
    drawing.duration = 6000;
    MVNumberParameter& rotation = drawing.GetTransform().GetRotation();
    for (const double time : {0, 2000, 4000}) rotation.SetKeyAtTime(std::min(time, 2000.0), time);
    // The handle reaches 1500 ms back from the key and is level, so the drawing turns faster at
    // first. At 1000 it has got beyond 1100, where a steady movement would be at 1000. The
    // Automatic flag is cleared, as the handle is set by hand.
    rotation.Keys()[1].previous = {-1500, 0};  // it slows down
    rotation.Keys()[1].Set(MVKey::Automatic, false);
    const double middle = rotation.GetValueAtTime(1000);
    EXPECT_GT(middle, 1100);
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    // Deleting what follows may not change how the drawing gets there. The key at the end of the
    // first slide and its handle have to survive, although they lie on the boundary to the deleted
    // one.
    EXPECT_EQ(rotation.GetValueAtTime(1000), middle);
}

TEST_F(SlidesTest, BeginWithPhotosThoughAParentMoves) {
    Composition().RemoveChildren();
    Composition().duration = 10'000;
    // The later photo is added first, so the order of the list isn't that of the times.
    for (const int64_t start : {5000, 0})
        SetTimeSpan(Composition().AppendChild(MVImageSource("/photo.png", kPhoto).CreateObject()), start, start + 5000);
    MVTransform& parent = Composition().AppendChild(std::make_unique<MVObjectNull>("")).GetTransform();
    // The parent, which shows no picture itself, moves during the first second. Its key at 1000
    // lies in the middle of the first photo.
    for (const double time : {0, 1000}) {
        parent.GetScale().SetKeyAtTime({1 + time, 1}, time);
        parent.GetRotation().SetKeyAtTime(time, time);
    }
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    // The first slide is the whole first photo of 5000 ms. If the key of the parent began a slide,
    // only 1000 ms would be deleted, and 9000 would remain.
    EXPECT_EQ(Composition().duration, 5000);
}

TEST_F(SlidesTest, DontBeginWithASmallPhotoAmongDrawings) {
    Composition().RemoveChildren();
    Composition().duration = 9000;
    MVObject& photo = Composition().InsertChild(0, MVImageSource("/photo.png", kPhoto).CreateObject());
    // At a fifth of its size, the photo is a part of the drawing and not the picture of a slide.
    photo.GetTransform().GetScale().constant = {0.2, 0.2};
    SetTimeSpan(photo, 4000, 9000);
    MVObject& drawing = Composition().AppendChild(std::make_unique<MVObjectShape>(""));
    for (const double time : {0, 3000, 6000}) drawing.GetTransform().GetPosition().SetKeyAtTime({time, 0}, time);
    drawing.duration = 9000;
    EXPECT_EQ(DuplicateSlide(task, session, 2), LResult::Done);
    // The third slide is that from 6000 to 9000, which is repeated. If the photo began one at
    // 4000, the index 2 would mean another slide, and 4000 would be among the starts.
    EXPECT_THAT(starts(), ElementsAre(0, 3000, 6000, 9000));
}

// The right figure makes the first slide, and the left one turns from 0 to 90 degrees while it is
// seen, from 1000 to 2000.
TEST_F(SlidesTest, BeginWithWhatTurnsBackwards) {
    position(1).SetKeyAtTime({}, 0);
    SetTimeSpan(Object(0), 1000, 2000);
    MVNumberParameter& rotation = Object(0).GetTransform().GetRotation();
    for (const int time : {0, 1000}) rotation.SetKeyAtTime(0.09 * time, static_cast<double>(Object(0).inPoint + time));
    SetObjectSpeed(session, Object(0).Serial(), -1);  // its keys lie a frame earlier
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
    // The slide of the turning figure becomes four times as long, from 1000 to 5000. The keys that
    // lie slightly beside its boundaries have to be counted as lying on them, or they would make
    // slides of a frame.
    EXPECT_EQ(SetSlideLength(task, session, 1, 4000), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 5000));
    // At 3000, in the middle of the slide, half of the 90 degrees are reached. The frame by which
    // the keys are off allows for a difference of 2.
    EXPECT_NEAR(rotation.GetValueAtTime(Object(0).GetLocalTime(3000)), 45, 2);
}

// Its beginning was cut in the timeline.
TEST_F(SlidesTest, DontBeginWithKeysBeforeANestedCompositionIsSeen) {
    MVSourceComposition bird("птица", LAspectRatio{16, 9}, 10'000);
    MVObject& nested = Composition().AppendChild(std::make_unique<MVObjectComposition>(&bird));
    // With an origin of 0, the object begins at its inPoint, 1500, and its local time is that of
    // the show.
    nested.inPoint = 1500;
    nested.duration = 1500;
    for (const double time : {0, 1000, 2000}) nested.GetTransform().GetPosition().SetKeyAtTime({time, 0}, time);
    // It begins a slide where it appears, and another at its key at 2000. Those at 0 and 1000 lie
    // before it is seen and don't count.
    EXPECT_THAT(starts(), ElementsAre(1500, 2000));
    // The object points to the composition above, which is destroyed at the end of this test,
    // before the composition of the fixture. So it is removed first.
    Composition().DeleteObject(nested);
}

// Slides may begin a moment before a frame.
TEST_F(SlidesTest, WhatGetsSlowerStillBeginsWithItsSlide) {
    session.showsStoryboard = true;
    Composition().duration = 5000;
    // The second slide begins at 1032, just before frame 31, which is at 1033.3.
    for (const double time : {0, 1032}) Object(0).GetTransform().GetRotation().AddKeyAtTime(time);
    SetTimeSpan(Object(1), 1032, 5000);
    for (const double time : {0, 1000}) Object(1).GetTransform().GetRotation().AddKeyAtTime(time);
    SetObjectSpeed(session, Object(1).Serial(), 0.5);
    // At half speed, the second key lies about 2000 ms behind the object's start, at frame 91,
    // which is at 3033. The start itself has to stay at 1032, together with the key of the other
    // object. If it went to the frame as well, there would be two slides one millisecond apart.
    EXPECT_THAT(starts(), testing::ElementsAre(0, 1032, 3033));
}

TEST_F(SlidesTest, ClipsEndOnAFrameAtAnySpeed) {
    const auto make = [&](int64_t length) -> MVObject& {
        MVVideoSource source("/a.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), length);
        return Composition().AppendChild(source.CreateObject());
    };
    // One clip shows a part of a long video, the other one all of a short video.
    MVObject &part = make(60'000), &whole = make(1010);
    part.duration = 2000;
    for (const MVObject* clip : {&part, &whole}) SetObjectSpeed(session, clip->Serial(), 0.37);
    // 2000 / 0.37 = 5405 ms would end within frame 162. As there is more of the video, the clip is
    // cut to whole frames: 162 / 30 s = 5400 ms.
    EXPECT_EQ(part.duration, 5400) << "162.16 frames of 30 a second";
    // 1010 / 0.37 = 2729.7, which is only rounded to a millisecond. Cut to whole frames, the clip
    // would lose the end of its video.
    EXPECT_EQ(whole.duration, 2730) << "81.9 frames, and then there is no more of it";

    auto& compositions = session.GetProject().compositions;
    auto& step = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 3000, 30));
    MVObject& dancer = Composition().AppendChild(std::make_unique<MVObjectComposition>(&step));
    dancer.duration = 3000;
    SetObjectSpeed(session, dancer.Serial(), 1.1);
    // 3000 / 1.1 = 2727 ms is cut to 81 frames, which is 2700. A nested composition is cut even if
    // it is shown as a whole, unlike a video. At normal speed, it has to get back its full 3000
    // ms.
    EXPECT_EQ(dancer.duration, 2700) << "81.8 frames: the last one would be seen through the next step";
    SetObjectSpeed(session, dancer.Serial(), 1);
    EXPECT_EQ(dancer.duration, 3000);

    for (MVObject* object : {&whole, &dancer}) {
        object->speed = 1;
        object->duration = 6000;  // the source has become shorter
        // Both objects last longer than their sources here. 6000 / 1.1 = 5454.5 is just rounded,
        // with no regard to frames.
        SetObjectSpeed(session, object->Serial(), 1.1);
        EXPECT_EQ(object->duration, 5455);
    }
}

// After any operations on random slides, each slide still looks the same.
TEST_F(SlidesTest, AreRearrangedWithoutLosingAnything) {
    // The seed is fixed, so each round can be repeated. Its number decides which of the four
    // commands is tested.
    std::mt19937 random(5);
    for (int round = 0; round < 60; ++round) {
        for (size_t i = 0; i < 2; ++i) {
            Object(i).duration = 3000;
            // The objects are used again in each round, so duration and keys of the last one are
            // replaced.
            position(i).RemoveKeys();
            for (int key = 0; key < 4; ++key) {
                const double x = random() % 100 / 10.0, time = static_cast<double>(random() % 2900);
                // Handles are calculated for each new key, so the curves between the keys are
                // smooth and not straight. This makes the comparison in the middle of the slides a
                // strict one.
                position(i).UpdateKeyHandles(position(i).SetKeyAtTime({x, 0}, time));
            }
        }
        Composition().duration = 3000;
        // x of both objects at the start, the length of the slide, and x in its middle
        std::vector<std::array<double, 5>> expected;
        const auto read = [&] {
            std::vector<std::array<double, 5>> slides;
            for (const MVSlide& slide : ListSlides(Composition())) {
                const auto getX = [&](size_t i, double time) { return position(i).GetValueAtTime(time).x; };
                const double middle = std::midpoint(slide.start, slide.end);
                slides.push_back(
                    {getX(0, slide.start), getX(1, slide.start), slide.GetLength(), getX(0, middle), getX(1, middle)});
            }
            return slides;
        };
        expected = read();
        const size_t slides = expected.size(), from = random() % slides, to = random() % slides;
        const auto at = expected.begin() + static_cast<ptrdiff_t>(from);
        // This is a copy, because inserting into the vector or erasing from it makes the iterator
        // and what it points to unusable.
        const auto slide = *at;
        switch (round % 4) {
            case 0:
                // Repeated slides are equal, so it doesn't matter that the copy is inserted before
                // the original.
                expected.insert(at, slide);
                EXPECT_EQ(DuplicateSlide(task, session, from), LResult::Done);
                break;
            case 1:
                expected.erase(at);
                EXPECT_EQ(DeleteSlide(task, session, from), LResult::Done);
                break;
            case 2:
                expected.erase(at);
                // The index to counts in the list without the moved slide. In the same way the
                // command puts a slide at its final place: moved from 0 to 2, it is the third one
                // afterwards.
                expected.insert(expected.begin() + static_cast<ptrdiff_t>(to), slide);
                // Moving a slide to its own place isn't done and has to be reported as such.
                EXPECT_EQ(MoveSlide(task, session, from, to) == LResult::Done, from != to);
                break;
            default: (*at)[2] = 777; EXPECT_EQ(SetSlideLength(task, session, from, 777), LResult::Done);
        }
        const auto found = read();
        ASSERT_EQ(found.size(), expected.size()) << round;
        // With a new length, the order of the slides is unchanged, so their middles must look the
        // same, too. In the other cases, a slide may lead to another one than before, so only its
        // start and length are compared.
        const size_t count = round % 4 == 3 ? 5 : 3;  // in another order, they move on to other slides
        for (size_t i = 0; i < found.size(); ++i) {
            for (size_t j = 0; j < count; ++j) EXPECT_NEAR(found[i][j], expected[i][j], 1e-9) << round << " " << i;
        }
    }
}

TEST_F(SlideShow, ADrawnOneIsCopiedThoughItsTitleAppearsBeforeTheFirst) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 4000;
    // The fox appears at 1000, and its keys lie at 1000, 2000 and 3000 in the show. The title is
    // there from 0 on, before the first slide, and ends at 3200, within the last one.
    Add<MVObjectShape>("лиса", 1000, 4000);
    for (const double time : {0, 1000, 2000}) find("лиса")->GetTransform().GetPosition().AddKeyAtTime(time);
    Add<MVObjectText>("титул", 0, 3200);
    // The photo is reduced to a tenth, so it counts as a part of the drawing.
    Composition().AppendChild(photo_.CreateObject()).GetTransform().GetScale().constant = {0.1, 0.1};
    CopyWholeSlide(session, 1);
    session.SetCurrentTime(4000);
    session.commands.Run(session, kCmdPaste);
    // The second slide, 2000-3000, is pasted at the end as one slide of 1000 ms. Neither the start
    // of the title nor its end makes another one.
    EXPECT_THAT(starts(), ElementsAre(1000, 2000, 3000, 4000));
    EXPECT_EQ(Composition().duration, 5000);
}

TEST_F(SlidesTest, APoseThatChangedStaysOnItsSlideWhenAnotherOneReturns) {
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The place is written for the slide at the given time, in an edit of its own.
    const auto place = [&](int64_t time, double x) {
        session.SetCurrentTime(time);
        MVEdit edit(session, "");
        WriteValue(edit, Composition(), Object(0), position(0), MVPoint{x, 0});
    };
    for (int i = 0; i < 3; ++i) place(1000 * i, 0.1 * i);
    // The figure is at 0, 0.1 and 0.2 on the slides. After this move, the order is 0, 0.2, 0.1.
    EXPECT_EQ(::MoveSlide(task, session, 1, 2), LResult::Done);
    // The slide that is now at 1000 had 0.2 and gets 0.5.
    place(1000, 0.5);
    EXPECT_EQ(::MoveSlide(task, session, 2, 1), LResult::Done);
    std::vector<double> places;
    for (const int64_t time : {0, 1000, 2000})
        places.push_back(position(0).GetValueAtTime(Object(0).GetLocalTime(time)).x);
    // The slide with 0.1 goes back. The remembered state may bring back the old arrangement, but
    // not the 0.2 that has been changed since then.
    EXPECT_THAT(places, testing::ElementsAre(0, 0.1, 0.5));

    // A copied one still glides when another has changed.
    session.commands.Add(ListEditCommands());
    CopyWholeSlide(session, 1);
    place(0, 0.3);
    session.SetCurrentTime(2000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(ListSlides(Composition()).size(), 4U);
    // The pasted slide is covered by longer objects with more keys, and not by copies: there are
    // still the two figures. So the figure moves on between the slides.
    EXPECT_EQ(Composition().ListObjects().size(), 2U) << times();
}

TEST_F(SlideShow, SlidesThatReturnLeaveNoTrace) {
    Add<MVObjectText>("заметка", 3000, 9000);  // from one photo to the third: it belongs to none
    Add<MVObjectText>("вторая", 7800, 12'300);
    Composition().AppendChild(MVAudioSource("/дальше.wav", 1000, 1, 3000).CreateObject()).origin = 7000;
    const std::string before = times();
    // The photos are a, b, c and d. Slides are addressed by their photo, as the indices change
    // with each move.
    const auto move = [&](const char* photo, size_t to) {
        EXPECT_EQ(::MoveSlide(task, session, SlideOf(photo), to), LResult::Done);
    };
    move("b", SlideOf("d"));
    EXPECT_NE(times(), before);
    // After the first move, b is behind d. Moving it to the place of c puts it where it was. Note,
    // title and captions were divided or shifted on the way, and have to be whole again.
    move("b", SlideOf("c"));
    EXPECT_EQ(times(), before);

    EXPECT_EQ(::DuplicateSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_EQ(::SetSlideLength(task, session, 0, 7000), LResult::Done);
    // The copy is deleted while the first slide is longer than before, so the steps aren't undone
    // in reverse order. Still nothing may remain of them.
    EXPECT_EQ(::DeleteSlide(task, session, SlideOf("c 1")), LResult::Done);
    EXPECT_EQ(::SetSlideLength(task, session, 0, 4000), LResult::Done);
    EXPECT_EQ(times(), before);

    session.showsStoryboard = true;
    move("b", SlideOf("d"));
    for (const char* const name : {"титул", "подпись"}) {
        MVEdit edit(session, "");
        // These objects are changed while b is elsewhere. The old arrangement has to come back
        // with the new look.
        edit.Change(*find(name)).blendMode = 1;
    }
    move("b", SlideOf("c"));
    EXPECT_EQ(times(), before);
    for (const char* const name : {"титул", "подпись"}) EXPECT_EQ(find(name)->blendMode, 1);

    session.commands.Add(ListEditCommands());
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("c")), LResult::Done);
    // The edit is a temporary object, so it ends with this statement, before the paste.
    MVEdit(session, "").Change(*find("титул")).blendMode = 2;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before);
    EXPECT_EQ(find("титул")->blendMode, 2);

    for (const char* const next : {"b", "d"}) {  // elsewhere, and back
        EXPECT_EQ(CutWholeSlide(task, session, SlideOf("c")), LResult::Done);
        session.SetCurrentTime(find(next)->GetStart());
        session.commands.Run(session, kCmdPaste);
        // In the first round, the slide is pasted in front of b, and the show differs. In the
        // second, it is cut there and pasted in front of d, its old place, and everything has to
        // be as before.
        EXPECT_EQ(times() == before, *next == 'd');
    }
}

TEST_F(SlideShow, WhatWasPutInFrontStaysThereWhenASlideReturns) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("c")), LResult::Done);
    {
        MVEdit edit(session, "x");
        MVSourceComposition& composition = edit.ChangeComposition();
        // While the slide is cut, the caption is put in front of everything, at index 0. The paste
        // may bring back the slide, but not the old order of the objects.
        composition.InsertChild(0, composition.TakeChild(*find("подпись")));
    }
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::StartsWith("подпись")) << times();
}

TEST_F(SlidesTest, WhatTurnsRoundAndBackHasItsEndBeyondTheCompositionAgain) {
    MVSourceComposition scene("сцена", {16, 9}, 9000);
    // The nested composition lasts 9000 ms and the show 3000, so most of it lies beyond the end.
    Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&scene)).duration = 9000;
    for (const char* const name : {"сцена", "левый"}) {
        MVObject& object = *find(name);
        const int64_t duration = object.duration;
        // Turning around takes only what is seen, so the rest has to be remembered through several
        // changes of speed and direction.
        for (const double speed : {0.5, -0.5, -0.8, 0.8, 1.0}) SetObjectSpeed(session, object.Serial(), speed);
        // The tolerance of 40 ms is a little more than a frame, to which the ends may be rounded
        // at some of the speeds.
        EXPECT_NEAR(static_cast<double>(object.duration), static_cast<double>(duration), 40) << name;
        SetObjectSpeed(session, object.Serial(), 0.5);
        SetObjectSpeed(session, object.Serial(), -0.5);
        // Now the duration is set by hand after the object was turned. It replaces the remembered
        // one: turning the object back may not make it longer again.
        object.duration = 1000;  // by the user
        SetObjectSpeed(session, object.Serial(), 0.5);
        EXPECT_EQ(object.duration, 1000) << name;
    }
}

TEST_F(SlidesTest, WhatWasDrawnOrDeletedOnOneSlideStaysSoWhenTheOtherReturns) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const size_t slides = ListSlides(Composition()).size();
    EXPECT_EQ(slides, 2U);
    EXPECT_EQ(CutWholeSlide(task, session, 1), LResult::Done);
    // The second slide is cut, and on the remaining one the left figure is deleted and a new one
    // drawn.
    DeleteObjects(session, {find("левый")->Serial()}, "x");
    {
        MVEdit edit(session, "x");
        AddObject(session, edit, std::make_unique<MVObjectShape>("новый"));
    }
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    ASSERT_EQ(ListSlides(Composition()).size(), slides);
    const MVSlide second = ListSlides(Composition())[1];
    // The new figure was drawn on the first slide and ends where the second begins. The left one
    // was deleted on the first only, so it returns with the second slide and is seen exactly
    // there.
    EXPECT_EQ(GetTimeSpan(*find("новый")).end, second.start) << times();
    EXPECT_EQ(GetTimeSpan(*find("левый")), (MVTimeSpan{second.start, second.end})) << times();
}

TEST_F(SlidesTest, AFigureThatIsDeletedOnOneSlideStaysOnTheOneThatReturns) {
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    AddPhoto();
    EXPECT_EQ(::MoveSlide(task, session, 0, 2), LResult::Done);  // behind the photo
    // The first slide is behind the photo, so the second one is now at 0, and one of its two
    // figures is deleted.
    DeleteObjects(session, {Composition().GetVisibleObjectsAt(0)[0]->Serial()}, "x");
    EXPECT_EQ(::MoveSlide(task, session, 2, 0), LResult::Done);
    // The slide that comes back from behind the photo still has both figures, though it once
    // shared the objects with the other one.
    EXPECT_EQ(Composition().GetVisibleObjectsAt(0).size(), 2U) << times();
}

TEST_F(SlidesTest, ACutOneReturnsThoughAnotherOneWasDeletedSinceTheFilmWasShorter) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (int i = 0; i < 3; ++i) position(0).SetKeyAtTime({0.1 * i, 0}, 1000 * i);
    // The slide with the place 0.1 is cut, which leaves two slides of 1000 ms with 0 and 0.2.
    EXPECT_EQ(CutWholeSlide(task, session, 1), LResult::Done);
    // The show is cut to the middle of the first slide and restored, and then its second slide is
    // deleted. The cut slide is older than all of this.
    for (const int64_t duration : {500, 2000}) ChangeShowDuration(session, duration, "x");
    EXPECT_EQ(::DeleteSlide(task, session, 1), LResult::Done);
    session.commands.Run(session, kCmdPaste);
    // The pasted slide comes first, with its own place of 0.1.
    EXPECT_EQ(position(0).GetValueAtTime(0), MVPoint(0.1, 0)) << times();
}

TEST_F(SlideShow, SlidesStillReturnAfterUndo) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The title moves from the third photo into the fourth. Its key times are part of the
    // description, since spans alone wouldn't show a key that got lost or shifted.
    find("титул")->GetTransform().GetPosition().SetKeyAtTime({0, 0}, 9000);
    find("титул")->GetTransform().GetPosition().SetKeyAtTime({1, 0}, 13'000);
    const auto describe = [&] {
        std::string text = times();
        for (const double time : find("титул")->GetTransform().GetPosition().CopyKeyTimes())
            text += FormatString("%d ", time);
        return text;
    };
    const std::string before = describe();
    const auto changeAndUndo = [&] {
        // Two commands and two undos leave the show as it was, but go through other states. What
        // is remembered for the return of c must still be valid afterwards.
        EXPECT_EQ(::DuplicateSlide(task, session, 0), LResult::Done);
        DeleteObjects(session, {find("подпись")->Serial()}, "x");
        session.Undo();
        session.Undo();
    };
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    changeAndUndo();
    // The photo was at the front and goes directly behind b again, its old place.
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("c"), SlideOf("b") + 1), LResult::Done);
    EXPECT_EQ(describe(), before);

    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("c")), LResult::Done);
    changeAndUndo();
    session.SetCurrentTime(find("d")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(describe(), before);
}

TEST_F(SlideShow, APhotoThatIsAsLongAsBeforeLeavesNoTrace) {
    session.showsStoryboard = true;
    MVObject& title = *find("титул");
    SetTimeSpan(title, 500, 15'500);
    MVNumberParameter& look = title.GetTransform().GetOpacity();
    // The title fades in from 500 to 1000 and out from 15,000 to 15,500. The times are those of
    // the show, so the origin is subtracted to get those of the object.
    for (const auto& [time, value] : {std::pair{500, 0}, {1000, 1}, {15'000, 1}, {15'500, 0}})
        look.SetKeyAtTime(value, time - title.origin);
    const std::string before = times();
    const std::vector<double> keys = look.CopyKeyTimes();
    for (const int64_t duration : {2000, 7000, 4000}) {
        SetObjectDuration(session, find("d")->Serial(), duration);
        // At 2000 and 7000 the title's end moves with the show, and at 4000, the old duration of
        // d, everything has to match again, including the keys of both fades.
        EXPECT_EQ(times() == before, duration == 4000) << times();
    }
    EXPECT_EQ(find("титул")->GetTransform().GetOpacity().CopyKeyTimes(), keys);
}

TEST_F(SlideShow, SlidesReturnWithWhatHasChangedSinceThen) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    MVObject& title = *find("титул");  // moves within the second photo, and rests
    // The keys lie within b, which is seen from 4000 to 8000. At its boundaries, the title rests.
    title.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 5000);
    title.GetTransform().GetPosition().SetKeyAtTime({1, 0}, 7000);
    // Each of these changes is made while a slide is away. The result has to be the same as if the
    // slide had been there all the time.
    const std::function<void()> changes[] = {
        [&] {
            session.SetCurrentTime(500);
            MVEdit edit(session, "x");
            AddObject(session, edit, std::make_unique<MVObjectText>("новая"));
        },
        [&] { DeleteObjects(session, {find("подпись")->Serial()}, "x"); },
        [&] { EXPECT_EQ(::SetSlideLength(task, session, 0, 6000), LResult::Done); },
        [&] {  // this photo has rested until now
            MVEdit edit(session, "x");
            MVPointParameter& place = edit.Change(*find("b")).GetTransform().GetPosition();
            for (const int time : {1, 2}) place.UpdateKeyHandles(place.SetKeyAtTime({time - 1.0, 0}, 1000 * time));
        },
        [&] { AddMedia(MVImageSource("/новое.png", kPhoto).CreateObject(), SlideOf("a")); },
        [&] { AddMedia(MVImageSource("/новое.png", kPhoto).CreateObject()); },
        [&] {
            session.SetCurrentTime(500);
            AddMedia(MVAudioSource("/новое.wav", 1000, 1, 6000).CreateObject());
        },
        [&] { AddMedia(MVAudioSource("/новая песня.wav", 1000, 2, 100'000).CreateObject()); },
    };
    // The title's place and that of b are read every 500 ms as well, because the spans don't tell
    // how they move.
    const auto describe = [&] {
        std::string text = times();
        for (const char* const name : {"титул", "b"}) {
            const MVPointParameter& place = find(name)->GetTransform().GetPosition();
            for (int time = 0; time < 8000; time += 500) text += FormatString("%.1f ", place.GetValueAtTime(time).x);
        }
        return text;
    };
    for (const auto& change : changes) {
        // First the change is made alone, which gives the description that is wanted, and then
        // undone.
        change();
        const std::string wanted = describe();
        UndoAll();

        EXPECT_EQ(CutWholeSlide(task, session, SlideOf("c")), LResult::Done);
        change();
        session.SetCurrentTime(find("d")->GetStart());
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(describe(), wanted);
        UndoAll();

        // This call is its own reverse: the first time, c goes behind d, and the second time, when
        // d comes first, it goes back in front of it.
        EXPECT_EQ(::MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
        change();
        EXPECT_EQ(::MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
        EXPECT_EQ(describe(), wanted);
        UndoAll();
        // The array is contiguous, so addresses can be compared. The first four changes go on to
        // the last check.
        if (&change > &changes[3]) continue;  // the names of copies differ then

        // Here the order is turned around: a slide that is copied before the change and pasted
        // after it has to give the same show as one that is duplicated after the change.
        change();
        EXPECT_EQ(::DuplicateSlide(task, session, SlideOf("c")), LResult::Done);
        const std::string repeated = describe();
        UndoAll();
        CopyWholeSlide(session, SlideOf("c"));
        change();
        session.SetCurrentTime(find("d")->GetStart());
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(describe(), repeated);
        UndoAll();
    }
}

// In the timeline, the user drags the recording below its bar, which stays where it is.
TEST_F(SlideShow, SlidesReturnWithTheWordsThatWereChosenMeanwhile) {
    session.showsStoryboard = true;
    find("слова")->duration = 3000;
    // The first photo goes to the end, so the words for the third one are heard 4000 ms earlier.
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("a"), SlideOf("d")), LResult::Done);
    session.showsStoryboard = false;
    {
        MVEdit edit(session, "x");
        MVObject& words = edit.Change(*find("слова"));
        // Moving the origin back and the inPoint forward by the same 1000 ms leaves the start,
        // their sum, where it is. Another part of the recording is heard there.
        words.origin -= 1000;
        words.inPoint += 1000;
    }
    session.showsStoryboard = true;
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("a"), 0), LResult::Done);
    // The words return to 8000 with their slide, and the part that was chosen in the meantime
    // stays chosen.
    EXPECT_EQ(find("слова")->GetStart(), 8000);
    EXPECT_EQ(find("слова")->inPoint, 1000);
}

TEST_F(SlideShow, WhatWasTypedWhileASlideWasAwayStaysInFront) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    for (const char* const name : {"a", "b", "c", "d"}) {
        auto photo = MVImageSource(std::string("/") + name, kPhoto).CreateObject();
        photo->SetName(name);
        AddMedia(std::move(photo));
    }
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
    // The text is typed over d while b is behind it.
    session.SetCurrentTime(find("d")->GetStart());
    {
        MVEdit edit(session, "x");
        AddObject(session, edit, std::make_unique<MVObjectText>("новая"));
    }
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    // A lower index is in front. When b returns to its place, the photos are put in order again,
    // and d may not get in front of the new text.
    EXPECT_LT(Composition().IndexOfChild(*find("новая")), Composition().IndexOfChild(*find("d"))) << times();
}

// It comes in on the second photo, and leaves on the third one.
TEST_F(SlideShow, AWindowOverTwoPhotosIsWholeAgain) {
    session.showsStoryboard = true;
    Add<MVObjectShape>("окно", 6000, 10'000);
    MVPointParameter& place = find("окно")->GetTransform().GetPosition();
    // The x is 1 at 0 and 4000, where the window is outside, and 0 at 500 and 3500. In the show it
    // comes in at 6000-6500, on b, and leaves at 9500-10,000, on c.
    for (const int time : {0, 500, 3500, 4000}) place.SetKeyAtTime({time % 4000 == 0 ? 1.0 : 0.0, 0}, time);
    const std::string before = times();
    const std::vector<double> keys = place.CopyKeyTimes();
    const auto expectWhole = [&](const char* when) {
        EXPECT_EQ(times(), before) << when;
        EXPECT_EQ(find("окно")->GetTransform().GetPosition().CopyKeyTimes(), keys) << when;
        UndoAll();
    };
    // The new photo comes between the two over which the window lies, and divides it. Once the
    // photo is deleted, the parts have to be joined with the original keys.
    AddMedia(MVImageSource("/новое.png", kPhoto).CreateObject(), SlideOf("c"));
    EXPECT_EQ(::DeleteSlide(task, session, SlideOf("новое")), LResult::Done);
    expectWhole("a new photo was deleted");

    const auto goAwayAndBack = [&](const std::function<void()>& change) {
        EXPECT_EQ(::MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
        change();
        EXPECT_EQ(::MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    };
    goAwayAndBack([&] {
        // One part gets an effect while the two are separated. This doesn't keep them from being
        // one window again.
        MVEdit(session, "x").Change(*find("окно")).GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    });
    expectWhole("it got an effect");
    goAwayAndBack([&] { DeleteObjects(session, {find("окно")->Serial()}, "x"); });
    // Deleting it at this point removes the part on the current slide only, so the other has to
    // survive the return.
    EXPECT_THAT(times(), testing::HasSubstr("окно")) << "it is still on the other one";
    UndoAll();
}

TEST_F(SlideShow, APhotoInPlaceOfACutOneDoesNotGetItsHeading) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The heading lies over b and c. When b is cut, its part of the heading goes with it.
    Add<MVObjectText>("имя", 4000, 12'000);
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("b")), LResult::Done);
    AddMedia(MVImageSource("/новое.png", kPhoto).CreateObject(), SlideOf("c"));
    session.SetCurrentTime(find("новое")->GetStart());
    // The slide returns in front of the new photo, which now lies between b and c.
    session.commands.Run(session, kCmdPaste);
    // The heading may be joined only if its parts meet. Here they don't, so nothing of it may be
    // seen 2000 ms into the new photo.
    for (const MVObject* const object : Composition().GetVisibleObjectsAt(find("новое")->GetStart() + 2000))
        EXPECT_FALSE(object->GetName().starts_with("имя")) << times();
}

TEST_F(SlideShow, ANewCaptionFadesUnderTheNextPhotoThoughAHeadingLiesOverBoth) {
    session.showsStoryboard = true;
    find("a")->duration += 1000;  // until the second one has faded in
    Composition().DeleteObject(*find("подпись"));
    static_cast<MVObjectShape&>(*find("титул")).GetVertexPath().SetRectangle(0, -0.5, 0.2, 0.1);
    // The second photo is put next to the first in the list, so that it can cover it while it
    // fades in.
    Composition().MoveInOrder({find("b")}, *find("a"), false);
    session.SetCurrentTime(1000);
    {
        MVEdit edit(session, "x");
        // The caption is drawn on the first photo only, whereas the title goes on over the second.
        auto& caption = static_cast<MVObjectShape&>(AddObject(session, edit, std::make_unique<MVObjectShape>("новая")));
        caption.GetVertexPath().SetRectangle(0, 0, 0.2, 0.1);
    }
    // The length of the last slide has nothing to do with the caption. The command is there to
    // have the slides arranged once.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 5000), LResult::Done);
    const auto place = [&](const char* name) { return Composition().IndexOfChild(*find(name)); };
    EXPECT_LT(place("титул"), place("b"));
    // From front to back, the order is title, second photo, new caption. The photo thus fades in
    // over the caption as over the first photo, and the heading stays visible over both.
    EXPECT_LT(place("b"), place("новая")) << times();
}

TEST_F(SlideShow, TheNextPhotoFadesInFromTheDark) {
    find("a")->duration += 1000;  // until the second one has faded in
    Add<MVObjectShape>("темнота", 14'000, 16'000);
    auto& darkness = static_cast<MVObjectShape&>(*find("темнота"));
    // The rectangle is larger than the frame on all sides, 2 by 1.2 against 16/9 by 1, and is
    // filled, so it hides everything. It lies over the second half of d, until the show ends.
    darkness.GetVertexPath().SetRectangle(-1, -0.6, 2, 1.2);
    darkness.fillKind = MVObjectShape::Solid;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
    // The order is now a, c, d, b, so the last photo begins at 12,000.
    EXPECT_EQ(find("b")->GetStart(), 12'000);
    // The darkness ends with d no longer at the end of the show. It goes on for 1000 ms under the
    // fade of the next photo, which would otherwise appear over nothing at all.
    EXPECT_EQ(find("темнота")->GetEnd(), 13'000);
}

// The nested composition lies over the first two photos of 4000 ms each. With 2000 ms for the
// first, both end at 6000, and so does it, without reaching into the third photo.
TEST_F(SlideShow, ANestedCompositionEndsWithItsPhotos) {
    MVSourceComposition stars("звезды", LAspectRatio{16, 9}, 8000);
    SetTimeSpan(Composition().AppendChild(std::make_unique<MVObjectComposition>(&stars)), 0, 8000);
    const MVObject& object = Composition().Objects().back();
    EXPECT_EQ(SetSlideLength(task, session, 0, 2000), LResult::Done);
    EXPECT_EQ(object.GetEnd(), 6000);
}

TEST_F(SlideShow, SlidesReturnFromOtherCompositions) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Add<MVObjectShape>("линия", 0, 16'000);  // grows from photo to photo
    MVPointParameter& size = find("линия")->GetTransform().GetScale();
    // The integer division gives 1 at 3000, 2 at 4000 and 7000, and 3 at 8000. So the line grows
    // in the last second of each of the first two photos, and rests in between.
    for (const int time : {3000, 4000, 7000, 8000}) size.SetKeyAtTime({time / 4000 + 1.0, 1}, time);
    const std::string before = times();
    const std::vector<double> keys = size.CopyKeyTimes();
    const MVSerial home = Composition().Serial();
    // The first case changes nothing and can be compared with the original. The others change the
    // caption while its slide is in another composition.
    const std::function<void()> changes[] = {
        [] {},
        [&] { MVEdit(session, "x").Change(*find("подпись")).GetTransform().GetOpacity().constant = 0.5; },
        [&] { MVEdit(session, "x").Change(*find("подпись")).flags |= MVObject::Hidden; },
    };
    for (const auto& change : changes) {
        EXPECT_EQ(CutWholeSlide(task, session, SlideOf("b")), LResult::Done);
        // The time after the cut is where the slide was. It is set again before the last paste, as
        // the other composition has a time of its own.
        const int64_t time = Composition().currentTime;
        AddComposition(session, MakeComposition(session.GetProject()));
        session.commands.Run(session, kCmdPaste);
        change();
        const double opacity = find("подпись")->GetTransform().GetOpacity().constant;
        const uint32_t hidden = find("подпись")->flags & MVObject::Hidden;
        EXPECT_EQ(CutWholeSlide(task, session, SlideOf("b")), LResult::Done);
        ChangeActiveComposition(session, home);
        session.SetCurrentTime(time);
        session.commands.Run(session, kCmdPaste);
        // What was changed in the other composition comes back with the slide, instead of the
        // caption as it was remembered here.
        EXPECT_EQ(find("подпись")->GetTransform().GetOpacity().constant, opacity);
        EXPECT_EQ(find("подпись")->flags & MVObject::Hidden, hidden);
        if (&change == &changes[0]) {
            EXPECT_EQ(times(), before);
            // Also the keys of the line have to be the same, which was cut with the slide and
            // divided between two compositions on the way.
            EXPECT_EQ(find("линия")->GetTransform().GetScale().CopyKeyTimes(), keys);
        }
        UndoAll();
    }
}

TEST_F(SlideShow, SlidesOfAnotherCompositionAreNotTakenForThoseThatWereThere) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    const MVSerial home = Composition().Serial();
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("b")), LResult::Done);
    AddComposition(session, MakeComposition(session.GetProject()));
    AddMedia(MVImageSource("/новое.png", kPhoto).CreateObject());
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("b")), LResult::Done);
    // Two slides are cut one after the other in the other composition: first b, which came from
    // here, and then the new photo, which didn't.
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("новое")), LResult::Done);
    ChangeActiveComposition(session, home);
    session.commands.Run(session, kCmdPaste);
    // The last one cut is the one to paste. The gap that b has left here is no reason to bring
    // back b instead.
    EXPECT_TRUE(find("новое") && !find("b")) << times();
}

TEST_F(SlideShow, ACutSlideCanBePastedInTheTimelineAfterEdits) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("c")), LResult::Done);
    // After the cut, another photo is edited, and then the paste is made in the timeline and not
    // in the storyboard. The photo has to come back there, too, and the edit has to stay.
    MVEdit(session, "x").Change(*find("a")).GetTransform().GetOpacity().constant = 0.5;
    session.showsStoryboard = false;
    session.commands.Run(session, kCmdPaste);
    EXPECT_NE(find("c"), nullptr);
    EXPECT_EQ(find("a")->GetTransform().GetOpacity().constant, 0.5);
}

TEST_F(SlideShow, WhatUndoHasBroughtBackStaysWhenACutReturns) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Select("c");
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    {
        MVEdit edit(session, "x");
        AddObject(session, edit, std::make_unique<MVObjectText>("новая"));
    }
    // The text is made after the cut, deleted, and brought back by an undo. It may not be taken
    // for deleted when the slide is pasted.
    DeleteObjects(session, {find("новая")->Serial()}, "x");
    session.Undo();
    session.SetCurrentTime(find("d")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_TRUE(find("новая")) << times();
}

TEST_F(SlideShow, ATitleThatWasDeletedElsewhereReturnsWithItsSlide) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The title lies over the last two photos. With c, the part on its slide is cut.
    SetTimeSpan(*find("титул"), 8000, 16'000);
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("c")), LResult::Done);
    session.SetCurrentTime(find("d")->GetStart());
    // The rest of the title is deleted on d. This concerns only what could be seen at that time,
    // so the part of the cut slide is pasted again.
    DeleteObjects(session, {find("титул")->Serial()}, "x");
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("титул")) << times();
}

TEST_F(SlideShow, AWayStaysAsSmoothAsItWasMadeSinceThen) {
    session.showsStoryboard = true;
    MVPointParameter& place = find("титул")->GetTransform().GetPosition();
    // The x equals the time, so without easing it would be 5000 at 5000.
    for (const double time : {4000, 8000}) place.SetKeyAtTime({time, 0}, time);
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    const auto getPlace = [&] { return find("титул")->GetTransform().GetPosition().GetValueAtTime(5000).x; };
    {
        MVPointParameter& changed = MVEdit(session, "x").Change(*find("титул")).GetTransform().GetPosition();
        // While c is away, the keys of the title get handles that make it start slowly, and so it
        // is still below 4900 at that time.
        for (const MVKey& key : changed.Keys()) changed.SetEaseHandles(key);
    }
    const double before = getPlace();
    EXPECT_LT(before, 4900);
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    // When the slide returns, the way has to keep the new handles. With the remembered ones, it
    // would be 5000 again.
    EXPECT_NEAR(getPlace(), before, 1);
}

TEST_F(SlideShow, WordsWaitForThoseOfASlideThatReturns) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("c")), LResult::Done);
    session.SetCurrentTime(find("d")->GetStart());
    {
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/новые.wav", 1000, 1, 2000).CreateObject()};
        MVEdit edit(session, "x");
        edit.ChangeComposition();
        // The recording is placed on d, from the current time on, while c is cut.
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0]));
    }
    session.commands.Run(session, kCmdPaste);
    // The photo d begins at 12,000 again, but the words of c are still heard for 600 ms then. The
    // new ones wait until those have ended, so that nobody speaks at the same time.
    EXPECT_EQ(find("новые")->GetStart(), 12'600) << times();
}

TEST_F(SlideShow, WhatWasTypedOnALongerSlideEndsWithIt) {
    session.showsStoryboard = true;
    // The text is typed while the slide is longer or shorter than its original 4000 ms. When that
    // length is set again, the state from before the text is remembered, but the text has to end
    // with the slide and not with the 6000 or 2000 it was made for.
    for (const double length : {6000, 2000}) {
        EXPECT_EQ(::SetSlideLength(task, session, 0, length), LResult::Done);
        session.SetCurrentTime(0);
        {
            MVEdit edit(session, "x");
            AddObject(session, edit, std::make_unique<MVObjectText>("новая"));
        }
        EXPECT_EQ(::SetSlideLength(task, session, 0, 4000), LResult::Done);
        EXPECT_EQ(find("новая")->GetEnd(), 4000);
        UndoAll();
    }
}

TEST_F(SlideShow, ANestedCompositionReturnsThoughACutWasPastedSinceThen) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The project owns the nested composition, and the object in the show refers to it and lies
    // over all photos.
    auto& rain = session.GetProject().compositions.emplace_back(MakeComposition(session.GetProject()));
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectComposition>(rain.get())), 0, 16'000);
    for (const bool isAgain : {false, true}) {
        EXPECT_EQ(CutWholeSlide(task, session, SlideOf("d")), LResult::Done);
        session.SetCurrentTime(find("b")->GetStart());
        session.commands.Run(session, kCmdPaste);
        // In the first round, the slide is moved back to the end after the paste. In the second,
        // it stays in front of b.
        if (!isAgain) EXPECT_EQ(::MoveSlide(task, session, SlideOf("d"), starts().size() - 1), LResult::Done);
    }
    // The object is divided and restored several times. In the end, it must still have the
    // composition that it shows.
    EXPECT_TRUE(Object(0).GetSource());
}

TEST_F(SlideShow, ANestedCompositionThatWasMadeShorterOrSmallerStaysSoWhenSlidesReturn) {
    session.showsStoryboard = true;
    const MVSerial show = Composition().Serial();
    auto& rain = session.GetProject().compositions.emplace_back(MakeComposition(session.GetProject()));
    auto& drop = rain->AppendChild(std::make_unique<MVObjectShape>("капля"));
    // The rectangle is half as wide and half as high as a frame of 16/9 by 1, with its middle at
    // the origin.
    drop.GetVertexPath().SetRectangle(-4.0 / 9, -0.25, 8.0 / 9, 0.5);  // half as large, of the same shape
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectComposition>(rain.get())), 0, 3000);
    // The nested composition is opened and changed while c is behind d. When c returns, the show
    // may not restore the size or duration that the object had before.
    const auto changeNested = [&](const auto& change) {
        EXPECT_EQ(::MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
        ChangeActiveComposition(session, session.GetProject().compositions[1]->Serial());
        change();
        ChangeActiveComposition(session, show);
        EXPECT_EQ(::MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    };
    changeNested([&] { FitCompositionToObjects(session); });
    // The nested composition gets half as large, to fit the drop. The object gets the scale 0.5,
    // so that the drop looks as large as before.
    EXPECT_NEAR(Object(0).GetTransform().GetScale().constant.x, 0.5, 0.01);
    changeNested([&] { ChangeCompositionDuration(session, Composition().Serial(), 2000); });
    // The object had 3000 ms, but there are only 2000 of its composition now.
    EXPECT_EQ(Object(0).duration, 2000);
}

TEST_F(SlideShow, AHeadingReturnsWholeThoughItsPartsWereChanged) {
    session.showsStoryboard = true;
    Add<MVObjectText>("имя", 4000, 12'000);
    Add<MVObjectText>("вторая", 7800, 12'300);
    const std::string before = times();
    // The heading lies over b and c and is divided when b moves away. One round changes the first
    // part and the other the second, and each time the whole has to get the change.
    for (const char* const part : {"имя", "имя 1"}) {
        EXPECT_EQ(::MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
        // The value is one more than the last, so the second round can't pass with what is left
        // from the first.
        const int32_t look = find("имя")->blendMode + 1;
        MVEdit(session, "").Change(*find(part)).blendMode = look;
        EXPECT_EQ(::MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
        EXPECT_EQ(times(), before);
        EXPECT_EQ(find("имя")->blendMode, look);
    }
}

// The first page begins with it, as with a photo.
TEST_F(SlideShow, ADrawingIsChangedAsAWholeThoughAPhotoHasDividedIt) {
    session.showsStoryboard = true;
    // Of the photos, only c remains. The drawing lies before it, with a new text from 4000 on.
    for (const char* name : {"титул", "a", "b", "d"}) Composition().DeleteObject(*find(name));
    Add<MVObjectShape>("земля", 0, 8000);
    Add<MVObjectText>("шаг", 4000, 8000);
    find("шаг")->GetTransform().GetAnchor().AddKeyAtTime(0);
    // The drawing is remembered as having a page that begins at 4000, so a slide can be put in
    // there.
    RememberDrawnPages(Composition(), {4000});
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 1), LResult::Done);
    // The photo comes between the two pages and divides the ground into two objects. The assertion
    // stops the test if it doesn't, because the second one is used below.
    ASSERT_TRUE(find("земля 1")) << times();
    MVEdit(session, "").Change(*find("земля")).blendMode = 1;
    EXPECT_EQ(find("земля 1")->blendMode, 1);
}

TEST_F(SlideShow, WhatWasMovedOnASlideStaysThereWhenAllReturn) {
    session.showsStoryboard = true;
    // The caption begins at 4500, and goes to 5500 with its slide when the first one gets 1000 ms
    // longer.
    EXPECT_EQ(::SetSlideLength(task, session, 0, 5000), LResult::Done);
    // The user moves it by another 1000, to 6500. With the old length of the first slide, it is at
    // 5500, as its distance to its slide is kept.
    MVEdit(session, "").Change(*find("подпись")).origin += 1000;
    EXPECT_EQ(::SetSlideLength(task, session, 0, 4000), LResult::Done);
    // Another length for the last slide and the return to the old one bring back a remembered
    // state. That may not contain the caption's first place, 4500.
    for (const double length : {6000, 4000}) {
        EXPECT_EQ(::SetSlideLength(task, session, SlideOf("d"), length), LResult::Done);
        EXPECT_EQ(find("подпись")->GetStart(), 5500);
    }
}

TEST_F(SlideShow, ACopyStaysAsItIsWhenTheChangedSlideIsDeleted) {
    session.showsStoryboard = true;
    EXPECT_EQ(::DuplicateSlide(task, session, SlideOf("c")), LResult::Done);
    // The original is changed after it was copied. Deleting it leaves the copy, which must not
    // take over the change as the remaining part of the same photo.
    MVEdit(session, "").Change(*find("c")).blendMode = 1;
    EXPECT_EQ(::DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    for (const MVObject& each : Composition().Objects()) EXPECT_EQ(each.blendMode, 0) << each.GetName();
}

// In the timeline, only one of them is changed.
TEST_F(SlideShow, EachPartOfAHeadingKeepsItsTextWhenSlidesReturn) {
    session.showsStoryboard = true;
    Add<MVObjectText>("имя", 4000, 12'000);
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
    session.showsStoryboard = false;
    // The storyboard is switched off for this change, so it applies to one part of the divided
    // heading and not to both.
    MVEdit(session, "").Change(*find("имя")).blendMode = 1;
    session.showsStoryboard = true;
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    // The parts look different now. Joining them would lose one of the looks, so the second one
    // stays an object of its own when the slides meet again.
    EXPECT_TRUE(find("имя 1")) << times();
}

TEST_F(SlideShow, AHeadingIsChangedAsAWholeThoughItWasDividedBefore) {
    session.showsStoryboard = true;
    Add<MVObjectText>("имя", 4000, 12'000);
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
    // The heading was divided and is whole again at this point.
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    MVEdit(session, "").Change(*find("имя")).blendMode = 1;
    // It is changed as a whole and then divided once more. The second part must be made from the
    // changed heading, and not be taken from the first division.
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("имя 1")->blendMode, 1) << times();
}

// The words of a picture card, and their translation, which appears together with them
// "+" has made the last one, and the photo before it remembers that it begins there.
TEST_F(SlideShow, AnotherSpeedOfAPhotoDividesNoSlide) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Title and song would reach over the new slide and are removed. Then the copy of the last
    // photo is deleted as well, so the new slide is empty.
    for (const char* const name : {"титул", "песня"}) Composition().DeleteObject(*find(name));
    DeleteObjects(session, {find("d 1")->Serial()}, "");
    const std::vector<double> before = starts();
    SetObjectSpeed(session, find("d")->Serial(), 2);
    // A photo looks the same at any speed. Its remembered start of the next slide must not be
    // recalculated like a key, or another slide would begin within it.
    EXPECT_EQ(starts(), before);
}

TEST_F(SlideShow, WhatAppearsEarlierOnAShorterSlideHasItsOwnTimeAgainWhenThatGetsLonger) {
    Composition().DeleteObject(*find("подпись"));
    // The last slide lasts from 12,000 to 24,000, and the two texts appear 4000 and 8000 ms after
    // its start.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 12'000), LResult::Done);
    Add<MVObjectText>("строка", 16'000, 20'000);
    Add<MVObjectText>("последняя", 20'000, 24'000);
    // At 6000, the last text can't appear at its own time, and at 4000 neither can, so they come
    // earlier. With 12,000 again, both have to return to 16,000 and 20,000, and not to times that
    // are calculated from the squeezed ones.
    for (const double length : {6000, 4000, 12'000})
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), length), LResult::Done);
    EXPECT_NEAR(static_cast<double>(find("строка")->GetStart()), 16'000, 1);
    EXPECT_EQ(find("последняя")->GetStart(), 20'000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 6000), LResult::Done);
    // The user sets a time while the slide is short. This is now the text's own time, so the
    // longer slide leaves it at 16,000 instead of restoring 20,000.
    SetTimeSpan(*find("последняя"), 16'000, 18'000);  // as the user wants it now
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 12'000), LResult::Done);
    EXPECT_EQ(find("последняя")->GetStart(), 16'000);
}

TEST_F(SlideShow, WhatAppearsWithinASlideDoesSoAfterTheSameTime) {
    session.showsStoryboard = true;
    // The photo b is seen from 4000 to 8000. One text appears 2000 ms after its start and stays to
    // its end, the other is there from its start to 6000.
    SetTimeSpan(*find("подпись"), 6000, 8000);
    Add<MVObjectText>("надпись", 4000, 6000);
    for (const auto& [length, end] : {std::pair{7000, 11'000}, {3500, 7500}, {4000, 8000}}) {
        // The first 1000 ms of the photo are the slide before, with its fade, so its whole length
        // is 1000 more than that of this slide.
        EXPECT_EQ(SetSlideLength(task, session, 2, length - 1000), LResult::Done);
        // The caption appears at 6000 whatever the length is, and follows the end of the photo:
        // 4000 + 7000 = 11,000.
        EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{6000, static_cast<double>(end)})) << length;
        EXPECT_EQ(GetTimeSpan(*find("надпись")), (MVTimeSpan{4000, 6000})) << length;
    }
    EXPECT_EQ(SetSlideLength(task, session, 2, 1950), LResult::Done);
    // The slide lasts from 5000 to 6950 now. From 6000 on, 950 ms would be left for the caption,
    // which is less than half of the 1950. It appears just 25 ms earlier, at 5975, so that a
    // slightly shorter slide makes no sudden difference.
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{5975, 6950})) << "not much earlier at once";
}

TEST_F(SlidesTest, ADrawingMayEndAFrameBehindItsLastKey) {
    Composition().RemoveChildren();
    Composition().format.frameRate = 30;
    Composition().duration = 30'000;
    // The first drawing has its last key at 9467, one frame of 33 ms before its end at 9500. The
    // second one begins at 3000, so its keys lie at 3000, 5000 and 7000 in the show.
    for (const auto& [name, start, end, keys] :
         {std::tuple{"a", 0, 9500, std::vector<double>{2000, 8000, 9467}}, {"b", 3000, 7000, {0, 2000, 4000}}}) {
        MVObject& object = Composition().AppendChild(std::make_unique<MVObjectShape>(name));
        SetTimeSpan(object, start, end);
        for (const double time : keys) object.GetTransform().GetPosition().SetKeyAtTime({time / 10'000, 0}, time);
    }
    // The slides begin at 2000, 3000, 5000, 7000, 8000 and 9467. The third, 5000-7000, gets twice
    // as long, so everything behind it moves by 2000 ms.
    EXPECT_EQ(SetSlideLength(task, session, 2, 4000), LResult::Done);
    EXPECT_EQ(starts(), (std::vector<double>{2000, 3000, 5000, 9000, 10'000, 11'467}));
    // The first drawing ends at 11,500, still one frame behind its last key, now at 11,467. That
    // frame is neither cut off nor stretched to the end of the show.
    EXPECT_EQ(times(), "a 0-11500 b 3000-9000 ");
}

}  // namespace
