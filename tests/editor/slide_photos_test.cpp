// Shows of photos: their slides, order and lengths
#include <functional>
#include <map>

#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/commands/time_commands.h"
#include "editor/messages.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_exchange.h"
#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_pages.h"
#include "editor/slides/slide_pictures.h"
#include "editor/write_value.h"
#include "effects/records/effect_types.h"
#include "effects/records/object_effects.h"
#include "model/text_object.h"
#include "project/project_items.h"
#include "tests/editor/slide_show.h"

namespace {

using testing::ElementsAre;

// A figure walks through all photos but the first, and wears a hat on the last one.
TEST_F(SlideShow, WhatIsAttachedFollowsThePartOnItsSlide) {
    // The checks in this document show the fixture's timeline: photos a, b, c and d last 4000 ms
    // each from 0 to 16'000, the title and the song span all of it, the caption is at 4500-7500
    // and the words at 8000-12'600. The fade of b starts a second slide at 5000, so a is slide 0,
    // b is 1 and 2, c is 3 and d is 4.
    MVObject &figure = *find("титул"), &hat = *find("подпись");
    // The start of an object is its origin plus its in point, so this one now begins at 4000 and
    // ends at 4000 + 12'000 = 16'000. Key times count from the origin, which is why the keys below
    // are at 4000, 8000 and 12'000, the starts of b, c and d.
    figure.inPoint = 4000;
    figure.duration = 12'000;
    for (const int slide : {1, 2, 3}) figure.GetTransform().GetPosition().SetKeyAtTime({slide * 1.0, 0}, slide * 4000);
    // The current time goes to the start of d before the hat gets its parent. The figure is at x =
    // 3 there, yet the last check wants the hat at x = 0 in the world, so it must hang on the part
    // of the figure that remains on this photo.
    hat.origin = Composition().currentTime = 12'000;
    hat.GetTransform().SetParent(&figure.GetTransform(), 0);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);  // divides the figure
    const MVObject& worn = *find("подпись");
    EXPECT_EQ(worn.GetStart(), 12'000);
    EXPECT_DOUBLE_EQ(worn.LocalToWorld({}, worn.GetLocalTime(12'000)).x, 0);
}

TEST_F(SlideShow, APhotoIsMovedWhileAnotherSlideIsShown) {
    session.showsStoryboard = true;
    // None of these times lies within b (4000-8000) or c (8000-12'000), so each write goes to a
    // photo that isn't on screen. A key at the current time would then lie outside the photo, and
    // the checks want a single one at its local time 0.
    for (const int64_t time : {0, 3000, 12'000}) {
        for (const char* const name : {"b", "c"}) {  // one fades in
            session.SetCurrentTime(time);
            MVObject& photo = *find(name);
            Composition().SelectObject(photo);
            MVPointParameter& place = photo.GetTransform().GetPosition();
            {
                // The inner block ends the edit before the checks. Undo then takes back this one
                // step, and the next combination of time and photo starts from the same show.
                MVEdit edit(session, "Изменить параметр объекта");
                WriteValue(edit, Composition(), photo, place, MVPoint{1, 2});
            }
            EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0)) << name << time;
            EXPECT_EQ(place.GetValueAtTime(0), (MVPoint{1, 2})) << name << time;
            session.Undo();
        }
    }
}

TEST_F(SlideShow, APhotoThatZoomsSlowlyNeedsNoneBehindItThoughBothTouched) {
    MVObject& photo = *find("c");
    Composition().MoveInOrder({&photo}, Object(0), false);
    // The scale grows from 1 to 1 + 2500 / 10'000 = 1.25 and never falls below its start, so the
    // photo covers what is behind it all the time.
    for (const double time : {0, 2500}) photo.GetTransform().GetScale().SetKeyAtTime({1 + time / 10'000, 1}, time);
    // This makes b end at 8100, below c, which is in front since the move in the order. After both
    // moves the overlap is expected to be gone, with b ending at 8000 exactly where c begins.
    find("b")->duration += 100;  // pulled there by eye
    // The list is built once before the first round, so SlideOf("c") in it is the original place.
    // The first round takes c to the front, the second brings it back, while the SlideOf in the
    // call below finds where it is at that moment.
    for (const size_t place : {size_t{0}, SlideOf("c")})
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), place), LResult::Done);
    EXPECT_EQ(find("c")->GetStart(), 8000);
    EXPECT_EQ(find("b")->GetEnd(), 8000);
}

TEST_F(SlideShow, AnExchangedPhotoChangesNothingElse) {
    session.showsStoryboard = true;
    // The photo a now lasts 1000 ms longer and lies below b while that fades in. The two captions
    // each span two slides, so a wrong step in the exchange would show in their times as well as
    // in those of the photos.
    find("a")->duration = 5000;
    Add<MVObjectText>("глава 1", 4000, 12'000);
    Add<MVObjectText>("глава 2", 8000, 16'000);
    Composition().bookmarks = {{.name = "глава 2", .time = 8000}};
    // The text from times() holds the names and spans of the objects, so one comparison covers
    // them all. It also means that each new photo must get the old name before it is compared.
    const std::string before = times();
    const size_t slides = ListSlides(Composition()).size();
    // There is no Undo in this loop: each exchange works on the result of the one before, and all
    // four have to leave the same times, number of slides and bookmark.
    for (const char* const name : {"b", "c", "a", "d"}) {  // fades in, has words, the first one, the last one
        // For b this is 5500, on the second of its slides, where its fade is over. The deleted
        // photo has to be found from there too, not only from its first slide.
        session.SetCurrentTime(find(name)->GetStart() + 1500);
        DeleteObjects(session, {find(name)->Serial()}, "");
        const auto deleted = FindDeletedPhoto(session);
        ASSERT_TRUE(deleted) << name;
        MVEdit edit(session, "");
        // The longer path makes each new photo a different file from those that were put in
        // before.
        photo_.path += '+';
        ExchangePhoto(session, edit, *deleted, photo_.CreateObject()).SetName(name);
        EXPECT_EQ(times(), before) << name;
        EXPECT_EQ(ListSlides(Composition()).size(), slides) << name;
        EXPECT_EQ(Composition().bookmarks[0].time, 8000);
    }
    // The new b has taken over the fade of the old one: half way through its first 1000 ms the
    // opacity is about 0.5.
    EXPECT_NEAR(opacity().GetValueAtTime(500), 0.5, 0.1);
}

TEST_F(SlideShow, ANewPhotoBetweenOthersIsBehindTheRainThatFallsOnThem) {
    MVSourceComposition rain("дождь", {16, 9}, 60'000);
    MVObject& shown = Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&rain));
    SetTimeSpan(shown, 0, 12'000);
    // PlaceNewPhoto makes room and sets the time of the new photo, but leaves the object in
    // added_. The index it returns is where the caller must insert that object among the children,
    // which the next line does.
    const size_t place = PlaceNewPhoto(SlideOf("c"));
    Composition().InsertChild(place, std::move(added_[0]));
    // A new photo lasts 5000 ms, so d begins at 12'000 + 5000 = 17'000 in a show of 21'000. The
    // rain ended where d began, and it has to end there again: 21'000 - 4000.
    EXPECT_EQ(GetTimeSpan(*find("дождь")).end, Composition().duration - 4000) << times();
}

TEST_F(SlideShow, AnAnimatedTitleOverPhotosIsStillOnTheLastOneBehindANewOne) {
    // This composition is only 12'000 ms long and is shown in full, so unlike a longer one it
    // can't simply last until 17'000 when a photo comes in between.
    MVSourceComposition title("буквы", {16, 9}, 12'000);
    MVObject& shown = Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&title));
    SetTimeSpan(shown, 0, 12'000);
    const size_t place = PlaceNewPhoto(SlideOf("c"));
    Composition().InsertChild(place, std::move(added_[0]));
    ASSERT_TRUE(find("буквы 1")) << times();
    // The new photo takes 8000-13'000 and c moves to 13'000-17'000. A second object shows the
    // title there, and its in point of 8000 makes it go on where the title was when c began
    // before, so the animation doesn't start again.
    EXPECT_EQ(GetTimeSpan(*find("буквы 1")), (MVTimeSpan{13'000, 17'000}));
    EXPECT_EQ(find("буквы 1")->inPoint, 8000);
}

TEST_F(SlideShow, ALengthChangesNothingOnTheSlidesBeforeIt) {
    Add<MVObjectShape>("круг", 8000, 12'000);
    // The key at 2500 starts another slide at 8000 + 2500 = 10'500, so that c has the slides first
    // and first + 1. The vase comes in at 9200, within the first of them.
    for (const double time : {0, 2500}) find("круг")->GetTransform().GetRotation().SetKeyAtTime(time, time);
    Add<MVObjectShape>("ваза", 9200, 12'000);
    const size_t first = SlideOf("c");
    EXPECT_EQ(SetSlideLength(task, session, first, 1500), LResult::Done);
    // The first slide shrinks from 2500 to 1500 ms, and the vase has to come earlier on it. Its
    // new start is kept here because the change of the second slide, which begins later, must not
    // move it any more.
    const int64_t start = find("ваза")->GetStart();
    EXPECT_LT(start, 9200);
    EXPECT_EQ(SetSlideLength(task, session, first + 1, 1600), LResult::Done);
    EXPECT_EQ(find("ваза")->GetStart(), start);
}

TEST_F(SlideShow, ArrowsFollowTheNewPhotoAsTheyFollowedTheOldOne) {
    session.showsStoryboard = true;
    MVTransform& old = find("b")->GetTransform();
    // The zoom is made relative to the scale that the photo has: a key holds this value at 0, and
    // another one holds twice that at 4000.
    old.GetScale().AddKeyAtTime(0);
    old.GetScale().SetKeyAtTime(old.GetScale().GetValueAtTime(0) * 2, 4000);
    Add<MVObjectShape>("стрелка", 4000, 8000);
    find("стрелка")->GetTransform().GetPosition().constant = {0.2, 0.1};
    find("стрелка")->GetTransform().SetParent(&old, 0);
    // The arrow is looked up at each call, and its tip, the point (0.1, 0), is converted with the
    // parent's place and scale at that time. The two results below are copies, taken before the
    // photo on which the arrow hangs is deleted.
    const auto getTip = [&](int64_t time) { return find("стрелка")->LocalToWorld({0.1, 0}, time); };
    // The last millisecond on which the arrow is shown is 3999, as its span ends before 4000. Both
    // ends of the zoom are compared, so a new photo that only has the first scale of the old one
    // would fail.
    const MVPoint start = getTip(0), end = getTip(3999);
    session.SetCurrentTime(5500);
    DeleteObjects(session, {find("b")->Serial()}, "");
    const auto deleted = FindDeletedPhoto(session);
    MVEdit edit(session, "");
    // The new image is 300 by 100 pixels, so its size and shape can't give the arrow the old place
    // by themselves: the tip has to stay within 1e-6 at both times.
    ExchangePhoto(session, edit, *deleted,
                  MVImageSource("/wide.png", LImageFormat(PixelBGRA32, 300, 100)).CreateObject());
    EXPECT_NEAR(getTip(0).x, start.x, 1e-6);
    EXPECT_NEAR(getTip(3999).x, end.x, 1e-6);
}

TEST_F(SlideShow, AnotherPhotoIsTriedInTheSamePlaceAfterUndo) {
    session.showsStoryboard = true;
    session.SetCurrentTime(9000);
    DeleteObjects(session, {find("c")->Serial()}, "");
    // Each round exchanges the photo and takes that back, which returns to the show without c. The
    // record of the deletion has to be found there again, not only the first time.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(FindDeletedPhoto(session)) << i;
        // This shared pointer keeps the record alive during the exchange, even if the session no
        // longer holds it afterwards. The calls that pass the dereferenced result directly rely on
        // the temporary, which lives until the end of the full expression.
        const std::shared_ptr<const MVDeletedPhoto> deleted = FindDeletedPhoto(session);
        {
            MVEdit edit(session, "");
            EXPECT_EQ(ExchangePhoto(session, edit, *deleted, photo_.CreateObject()).GetStart(), 8000);
        }
        session.Undo();
    }
    // The exchanges are undone already, so this step takes back the deletion itself. With c in the
    // show again, there must be no record of a deleted photo to offer.
    session.Undo();
    EXPECT_FALSE(FindDeletedPhoto(session)) << "it's there again";
}

TEST_F(SlideShow, AnExchangedPhotoKeepsItsLengthThoughTheOneBeforeItGetsShorter) {
    session.showsStoryboard = true;
    for (const char* const name : {"слова", "подпись"}) Composition().DeleteObject(*find(name));
    // The words for b are 5000 ms long, more than its 4000, and so b grows to 5000. Those for c
    // take 3000, which fit, and c keeps its 4000.
    for (const auto& [photo, length] : {std::pair{"b", 5000}, {"c", 3000}}) {
        session.SetCurrentTime(find(photo)->GetStart());
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0]));
    }
    EXPECT_EQ(find("b")->duration, 5000) << "until its words end";
    session.SetCurrentTime(find("b")->GetStart());
    DeleteObjects(session, {find("b")->Serial()}, "");
    {
        MVEdit edit(session, "");
        // The film is as long as the slide that it comes to. It must get all 5000 ms, not the 4000
        // that b had before its words.
        MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), 5000);
        EXPECT_EQ(ExchangePhoto(session, edit, *FindDeletedPhoto(session), film.CreateObject()).duration, 5000);
    }
    // The first Undo takes back the exchange, the second one the deletion, so b is in the show
    // with its 5000 ms when the slide of c is deleted.
    for (int i = 0; i < 2; ++i) session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    MVEdit edit(session, "");
    // The photo was deleted with its slide this time, by DeleteSlide, and that leaves a record as
    // well. Its length must be c's own 4000, neither the 3000 of its words nor the 5000 of b.
    EXPECT_EQ(ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject()).duration, 4000);
}

TEST_F(SlideShow, WhatIsBetweenTheSamePhotosStaysAsItIs) {
    Composition().MoveInOrder({find("b")}, Object(0), false);
    // The end of a and the second key of the fade both go to 4800: b comes in from 4000 to 4000 +
    // 800, and a lies below it for exactly that time.
    SetTimeSpan(*find("a"), 0, 4800);
    opacity().RetimeKey(opacity().Keys()[1], 800);
    Add<MVObjectText>("субтитр", 1500, 3500);
    // Of its 1500 ms, 500 are on a and 1000 on b, so the caption belongs to neither photo alone. A
    // photo that is added at the end of the show must not make it snap to one of them.
    SetTimeSpan(*find("подпись"), 3500, 5000);  // most of it is on b, which fades in then
    Composition().MoveInOrder({find("субтитр"), find("подпись")}, Object(0), false);
    AddPhoto();
    EXPECT_EQ(GetTimeSpan(*find("субтитр")), (MVTimeSpan{1500, 3500}));
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{3500, 5000}));
}

TEST_F(SlideShow, APhotoInPlaceOfOneOfSeveralStaysWhenAnotherOneIsAdded) {
    session.showsStoryboard = true;
    session.SetCurrentTime(9500);
    // Two photos are deleted in one step, and there is one new photo. The exchange can fill only
    // one place, and the checks want neither b nor c to return with it.
    DeleteObjects(session, {find("b")->Serial(), find("c")->Serial()}, "");
    MVEdit edit(session, "");
    ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    // The edit is ended by hand, since the checks below look at the session after it, and the
    // variable would otherwise live until the end of the test.
    edit.End();
    EXPECT_FALSE(FindDeletedPhoto(session)) << "else the next one would bring back the state without this one";
    EXPECT_FALSE(find("b") || find("c"));
}

TEST_F(SlideShow, AnExchangedPhotoKeepsWhatIsNewSinceItsSlideWasDeleted) {
    session.showsStoryboard = true;
    // The caption isn't on the slide that is deleted. It is selected so that the last check can
    // show that the exchange doesn't bring this selection back.
    Select("подпись");
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    const auto getPath = [this]() -> std::string& { return static_cast<MVMediaSource*>(find("a")->GetSource())->path; };
    // The function ignores its argument and finds the photo a by name when it is called, so it
    // changes whichever object has this name in the composition at that time.
    const auto moveFile = [=](MVProject&) { getPath() = "/found"; };
    moveFile(session.GetProject());
    // The change was made once directly and is now registered too, so that it is also applied when
    // an earlier state returns. Without that, the exchange would bring back the old path from the
    // time before the deletion.
    session.KeepThroughUndo(moveFile);
    MVEdit edit(session, "");
    ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    EXPECT_EQ(getPath(), "/found");
    EXPECT_TRUE(session.GetSelectedObjects().empty()) << "Delete would take what nobody sees";
}

TEST_F(SlideShow, AnEmptySlideStaysWhenThePhotoBeforeItIsExchanged) {
    session.showsStoryboard = true;
    // The title lies over all slides. If it stayed, the slide from which the copy is deleted below
    // would still show something and wouldn't be empty.
    Composition().DeleteObject(*find("титул"));
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    // This leaves an empty slide behind a, with no object of its own to mark it. The starts are
    // recorded with it, and deleting and exchanging the photo before it must not lose or move it.
    DeleteObjects(session, {find("a 1")->Serial()}, "");
    const std::vector<double> before = starts();
    session.SetCurrentTime(0);
    DeleteObjects(session, {find("a")->Serial()}, "");
    MVEdit edit(session, "");
    ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    EXPECT_EQ(starts(), before);
}

TEST_F(SlideShow, APhotoIsSeenInPlaceOfOneThatZoomedInLater) {
    session.showsStoryboard = true;
    opacity().RemoveKeys();
    MVPointParameter& scale = find("b")->GetTransform().GetScale();
    // The old photo has the scale 0 until 300 ms and reaches its full size at 900. A new photo
    // that only took the first value would never be seen, so the check looks at 2000 ms, when the
    // zoom is long over.
    for (const double time : {0, 300, 900}) scale.SetKeyAtTime(time < 900 ? MVPoint() : MVPoint{1, 1}, time);
    find("a")->duration = 5000;
    Composition().MoveInOrder({find("b")}, *find("a"), false);
    session.SetCurrentTime(5500);
    DeleteObjects(session, {find("b")->Serial()}, "");
    MVEdit edit(session, "");
    MVObject& photo = ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    EXPECT_GT(photo.GetTransform().GetScale().GetValueAtTime(2000).x, 0);
}

// Such as a passe-partout, beside which a drawing is seen
TEST_F(SlideShow, AnExchangedPhotoLiesInTheSameFrame) {
    session.showsStoryboard = true;
    MVObject& frame = Composition().InsertChild(0, std::make_unique<MVObjectNull>("рамка"));
    SetTimeSpan(frame, 0, 16'000);
    frame.GetTransform().GetScale().constant = {0.9, 0.9};
    frame.GetTransform().GetPosition().constant = {0.3, 0.1};
    find("b")->GetTransform().LinkParent(&frame.GetTransform());
    // The box is measured after the photo was linked, so it includes the scale of 0.9 and the
    // offset of the frame. It is a copy and stays valid when the photo is deleted.
    const MVRectangle before = FindBox(*find("b"));
    session.SetCurrentTime(6000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    MVEdit edit(session, "");
    // This image has other pixel dimensions. The new photo must still have the left and bottom
    // edges of the old one, which it only gets with both the same parent and a fitting scale.
    MVImageSource small("/klein.png", LImageFormat(PixelBGR24, 640, 360));
    const MVRectangle box = FindBox(ExchangePhoto(session, edit, *FindDeletedPhoto(session), small.CreateObject()));
    EXPECT_NEAR(box.left, before.left, 1e-6);
    EXPECT_NEAR(box.bottom, before.bottom, 1e-6);
}

TEST_F(SlideShow, APhotoIsExchangedBehindAFilmOfSnow) {
    session.showsStoryboard = true;
    // The format has an alpha channel, so photos can be seen through the film. Although it fills
    // the whole slide of b, the film must neither count as its photo nor keep the deleted one from
    // being found.
    MVVideoSource film("/snow.mov", LMediaVideoFormat(LImageFormat(PixelBGRA32, 1280, 720)), 4000);
    MVObject& snow = Composition().InsertChild(0, film.CreateObject());
    SetTimeSpan(snow, 4000, 8000);
    session.SetCurrentTime(6000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    const auto deleted = FindDeletedPhoto(session);
    ASSERT_TRUE(deleted);
    MVEdit edit(session, "");
    EXPECT_EQ(ExchangePhoto(session, edit, *deleted, photo_.CreateObject()).GetStart(), 4000);
}

TEST_F(SlideShow, ACopiedPhotoThatIsPastedInPlaceOfAnotherOneChangesNothingElse) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    Add<MVObjectText>("глава", 4000, 12'000);
    MVTransform& copied = find("c")->GetTransform();  // it was pulled over the one before
    // The copied photo begins 1000 ms before the end of b and fades in over it. These times belong
    // to its place in the show, and none of them may go along to the slide of b.
    SetTimeSpan(*find("c"), 7000, 12'000);
    for (const double time : {0, 1000}) copied.GetOpacity().SetKeyAtTime(time / 1000, time);
    copied.GetPosition().RemoveKeys();
    // The only key is at 1000 and the position is read at 0 later. A single key gives the same
    // value at all times, so 0.1 is expected there too.
    copied.GetPosition().SetKeyAtTime({0.1, 0}, 1000);
    copied.GetScale().constant = {2, 2};
    const std::string before = times();
    const std::vector<MVSlide> slides = ListSlides(Composition());
    // The session only knows the commands that were added to it, so this comes before the first
    // Run.
    session.commands.Add(ListEditCommands());
    session.SetCurrentTime(9000);
    Composition().SelectObject(*find("c"));
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(6000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    session.commands.Run(session, kCmdPaste);
    MVObject& pasted = *Composition().GetSelectedObjects().at(0);
    // The name is set back because times() lists names. After that, the whole text can be compared
    // with the one from before.
    pasted.SetName("b");
    EXPECT_EQ(times(), before);
    EXPECT_NEAR(pasted.GetTransform().GetOpacity().GetValueAtTime(500), 0.5, 0.1) << "as the old one";
    // Scale and position come from the copied photo, c, while the fade and the time come from the
    // one that was deleted. The pasted photo is thus a mixture of both.
    EXPECT_EQ(pasted.GetTransform().GetScale().GetValueAtTime(0).x, 2);
    EXPECT_EQ(pasted.GetTransform().GetPosition().GetValueAtTime(0).x, 0.1);
    EXPECT_EQ(ListSlides(Composition()).size(), slides.size());
}

TEST_F(SlideShow, APhotoThatWasCutOnItsWayZoomsOnEvenly) {
    Composition().DeleteObject(*find("слова"));
    find("d")->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    find("d")->GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    MVObject& photo = *find("c");
    photo.GetTransform().GetScale().SetKeyAtTime({1, 1}, 0);
    photo.GetTransform().GetScale().SetKeyAtTime({2, 2}, 5000);
    MVObject& rest = Composition().InsertChild(Composition().IndexOfChild(photo), CloneNode(photo));
    rest.SetName("rest");
    // The photo is cut as in the timeline: both parts keep the same origin and keys, c shows the
    // local times 0-2000 and the rest 2000-5000. On the timeline, that is 8000-10'000 and
    // 10'000-13'000, with the last 1000 ms below the fade of d.
    photo.duration = rest.inPoint = 2000;
    rest.duration = 3000;
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("rest")->GetEnd(), 12'000) << times();
    // Without d, the rest ends at 12'000 instead of 13'000, but its keys stay at 0 and 5000. It
    // therefore stops at a scale of 1 + 4000 / 5000 = 1.8 and zooms as fast as before; keys
    // squeezed into the shorter time would make it jump ahead at the cut.
    EXPECT_THAT(find("rest")->GetTransform().GetScale().CopyKeyTimes(), testing::ElementsAre(0, 5000));
}

// Such as a part of it that is blurred
TEST_F(SlideShow, APhotoWithACopyInFrontOfItHasASlide) {
    // Both objects show the same image at the same time with the same size, so each covers the
    // other completely. Neither may be taken as the reason why the other one has no slide.
    for (int i = 0; i < 2; ++i) {
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        SetTimeSpan(photo, 16'000, 20'000);
    }
    Composition().duration = 20'000;
    EXPECT_THAT(starts(), testing::Contains(16'000));
}

TEST_F(SlideShow, APhotoThatIsZoomedLaterBeginsItsSlideAtItsStart) {
    MVPointParameter& place = find("c")->GetTransform().GetPosition();
    place.RemoveKeys();
    // The keys are at 1000 and 2000 ms, which is 9000 and 10'000 in the show. The slide must still
    // start at 8000, or the first 1000 ms of the photo would stay behind when it moves.
    for (const double value : {0, 1}) place.SetKeyAtTime({value, 0}, 1000 + 1000 * value);
    EXPECT_THAT(starts(), testing::Contains(8000));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("c")), (MVTimeSpan{0, 4000})) << times();
}

TEST_F(SlidesTest, AWayStaysEvenThoughALaterSlideGetsLonger) {
    for (const size_t object : {0, 1}) {  // the second one moves for twice as long
        position(object).SetKeyAtTime({0, 0}, 0);
        // The first object arrives after 1000 ms, the second after 2000. A longer second slide
        // must not stretch the first one's way: after 250 of 1000 ms it has gone a quarter.
        position(object).SetKeyAtTime({1, 0}, 1000 * (static_cast<double>(object) + 1));
    }
    EXPECT_EQ(SetSlideLength(task, session, 1, 5000), LResult::Done);
    EXPECT_NEAR(position(0).GetValueAtTime(250).x, 0.25, 1e-9);
}

TEST_F(SlidesTest, WhatAppearsLaterOnTheOnlySlideDoesSoOnItsCopies) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    for (const int start : {0, 1000}) {
        MVObject& text = Composition().InsertChild(0, std::make_unique<MVObjectText>(start ? "Казань" : "Волга"));
        SetTimeSpan(text, start, 5000);
        // Only the first text gets a key, at the start of the slide. It then goes on over both
        // slides as one object of 10'000 ms, while the other one gets a copy.
        if (start == 0) text.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    // The copy comes 1000 ms after the start of its slide, as the original does: 5000 + 1000 =
    // 6000.
    EXPECT_EQ(times(), "Казань 1 6000-10000 Казань 1000-5000 Волга 0-10000 ");
}

// Otherwise the slide before it would go on without an image.
TEST_F(SlideShow, APhotoIsDeletedWithItsSlide) {
    session.showsStoryboard = true;
    // Without a, its time closes and what follows comes 4000 ms earlier, such as the caption at
    // 500 instead of 4500. Without b or c, other things remain on the slide, so it stays, and only
    // the photo is gone from the list. Without b there is also no slide at 5000, which its fade
    // had started.
    const struct {
        const char *photo, *times;
        std::vector<double> starts;
    } deleted[] = {
        {"a",
         "титул 0-12000 подпись 500-3500 b 0-4000 c 4000-8000 d 8000-12000 слова 4000-8600 песня 0-12000 ",
         {0, 1000, 4000, 8000}},
        // The caption and the words stay in place.
        {"b",
         "титул 0-16000 подпись 4500-7500 a 0-4000 c 8000-12000 d 12000-16000 слова 8000-12600 песня 0-16000 ",
         {0, 4000, 8000, 12'000}},
        {"c",
         "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 d 12000-16000 слова 8000-12600 песня 0-16000 ",
         {0, 4000, 5000, 8000, 12'000}},
    };
    for (const auto& [photo, left, slides] : deleted) {
        DeleteObjects(session, {find(photo)->Serial()}, "");
        EXPECT_EQ(times(), left) << photo;
        EXPECT_EQ(starts(), slides) << photo;
        session.Undo();
    }
    find("a")->duration = 3500;  // before a gap that was left in the timeline
    DeleteObjects(session, {find("a")->Serial()}, "");
    // The slide of a lasts until the next one at 4000 and not only until its photo ends at 3500,
    // so the result is the same as in the first case above.
    EXPECT_EQ(times(), deleted[0].times);
}

TEST_F(SlideShow, ANewPhotoLastsLongerThanACaptionThatTheOldOneHasLeft) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    Add<MVObjectShape>("дата", 13'000, 15'200);
    // The opacity is (2200 - 1800) / 400 = 1 at the first key and 0 at the second. The shape has
    // faded out when it ends at 15'200, and this must not become the end of the new photo.
    for (const double time : {1800, 2200})
        find("дата")->GetTransform().GetOpacity().SetKeyAtTime((2200 - time) / 400, time);
    for (const bool isUnderFade : {false, true}) {
        // In the second round, c lasts until 13'000 and fades out over the first 1000 ms of the
        // emptied slide. In the first round, the same keys lie beyond its end and have no effect.
        if (isUnderFade) find("c")->duration = 5000;
        for (const double time : {4000, 5000})
            find("c")->GetTransform().GetOpacity().SetKeyAtTime(5 - time / 1000, time);
        DeleteObjects(session, {find("d")->Serial()}, "Удалить объект");
        EditInTimeline();
        session.SetCurrentTime(12'000);
        const size_t place = PlaceNewPhoto();
        // The new photo fills the slide that d has left, from 12'000 to 16'000, and not the 5000
        // ms that a new photo gets elsewhere.
        EXPECT_EQ(GetTimeSpan(Composition().InsertChild(place, std::move(added_[0]))), (MVTimeSpan{12'000, 16'000}));
        UndoAll();
    }
}

TEST_F(SlideShow, WordsThatADeletedPhotoHasLeftHaveOneSlide) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    SetTimeSpan(*find("слова"), 12'000, 15'000);
    MVObject& last = *find("c");  // is zoomed until it has faded out over "d"
    last.duration = 5000;
    for (const double time : {4000, 5000}) last.GetTransform().GetOpacity().SetKeyAtTime(5 - time / 1000, time);
    // The last key of the zoom is at the end of the fade in the first round and 30 ms before it in
    // the second. Neither may split the slide on which only the words remain, so there are four
    // pages: three photos and the words.
    for (const double end : {5000, 4970}) {  // or until its last frame
        MVPointParameter& scale = find("c")->GetTransform().GetScale();
        scale.RemoveKeys();
        for (const double time : {0.0, end}) scale.SetKeyAtTime({1 + time / 5000, 1}, time);
        DeleteObjects(session, {find("d")->Serial()}, "Удалить объект");
        EXPECT_EQ(KeepSlides(Composition()).pages.size(), 4U) << end;
        session.Undo();
    }
}

TEST_F(SlideShow, AnEmptiedSlideStaysThoughAShortPhotoReachesOntoIt) {
    session.showsStoryboard = true;
    for (const char* const name : {"титул", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    SetTimeSpan(*find("a"), 0, 6000);
    SetTimeSpan(*find("b"), 6000, 8000);
    // The fade of b would give it a second slide. Without its keys, the pages are exactly a, b, c
    // and d.
    opacity().RemoveKeys();
    Add<MVObjectText>("остаток", 8000, 12'000);
    DeleteObjects(session, {find("c")->Serial()}, "Удалить объект");
    EXPECT_EQ(KeepSlides(Composition()).pages.size(), 4U);
    // The photo now ends at 8700, on the slide that c has left and where the text still is. These
    // 700 ms must not merge that slide with the one of b.
    find("b")->duration = 2700;
    EXPECT_EQ(KeepSlides(Composition()).pages.size(), 4U);
}

TEST_F(SlideShow, APhotoThatWasPulledShorterAtItsStartKeepsWhatIsOnIt) {
    Composition().DeleteObject(*find("титул"));
    Add<MVObjectText>("текст", 8000, 12'000);
    for (const double time : {0, 500}) find("текст")->GetTransform().GetOpacity().SetKeyAtTime(time / 500, time);
    // SetTimeSpan keeps the in point, so with 200 here and a start of 8200 below, the local time 0
    // is still at 8000. That is where the slide, its text and its words begin, and all of them are
    // expected at 0 after the move.
    find("c")->inPoint = 200;
    SetTimeSpan(*find("c"), 8200, 12'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    for (const char* const name : {"c", "текст", "слова"}) EXPECT_EQ(find(name)->GetStart(), 0) << name;
}

TEST_F(SlideShow, WordsStayOnAPulledPhotoThoughACaptionHasFlownOutBeforeIt) {
    SetTimeSpan(*find("подпись"), 4000, 8000);
    // The caption flies out during the last 600 ms before c: its position goes from 3400 / 4000 =
    // 0.85 to 1 at the end of its span.
    for (const double time : {3400, 4000})
        find("подпись")->GetTransform().GetPosition().SetKeyAtTime({time / 4000, 0}, time);
    find("c")->inPoint = 200;
    SetTimeSpan(*find("c"), 8200, 12'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    // The words began 200 ms before the visible start of the photo, at 8000 and 8200. They must
    // keep this distance at the new place instead of staying behind on the slide with the caption.
    EXPECT_EQ(find("слова")->GetStart(), find("c")->GetStart() - 200) << times();
}

TEST_F(SlideShow, APhotoWhoseStartWasPulledOverTheOneBeforeItStaysWithoutThat) {
    for (const int64_t way : {100, 400}) {
        // A negative in point shows the photo before its local time 0. With a start at 12'000 -
        // way, its slide still begins at 12'000, and the photo reaches 100 or 400 ms onto the
        // slide of c, with which it must not be deleted.
        find("d")->inPoint = -way;
        SetTimeSpan(*find("d"), 12'000 - way, 16'000);
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
        EXPECT_TRUE(find("d")) << way;
        session.Undo();
    }
}

TEST_F(SlideShow, APhotoWhoseStartWasPulledBeginsWithItsSlideBehindOthers) {
    MVObject& photo = *find("d");
    Composition().MoveInOrder({&photo}, *find("c"), false);
    SetTimeSpan(photo, 11'600, 16'000);
    photo.GetTransform().GetPosition().RemoveKeys();
    // The span begins at 11'600, so the local time 400 is at 12'000 in the show. That is where the
    // slide began before its photo was pulled to the left.
    photo.GetTransform().GetPosition().AddKeyAtTime(400);  // of its slide
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("c")), LResult::Done);
    EXPECT_THAT(starts(), testing::Contains(photo.GetStart())) << times();
}

TEST_F(SlideShow, AlsoSmallPhotosFromTheTimelineHaveSlides) {
    Composition().AppendChild(photo_.CreateObject());
    SetTimeSpan(Object(Composition().GetChildren().size() - 1), 16'000, 20'000);
    Composition().duration = 20'000;
    for (MVObject& object : Composition().Objects()) {
        // All pictures get the same small size, including the one that was just appended. The list
        // below must still have a start for each photo, with the one at 5000 coming from the fade
        // of b.
        if (IsPicture(object)) object.GetTransform().GetScale().constant = {0.3, 0.3};
    }
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000, 16'000));
}

// Such as the second photo of a collage. The time after it was left when that was moved there in the timeline.
TEST_F(SlideShow, WhatIsOnTheLastPhotoFillsItsSlideWithIt) {
    session.showsStoryboard = true;
    Add<MVObjectText>("Конец", 12'500, 16'000);
    Composition().duration = 20'000;
    // The photo d ends at 16'000 already, so going back from 20'000 only takes empty time away.
    // Neither the photo nor the text that starts 500 ms after it may be moved or cut.
    ChangeCompositionDuration(session, Composition().Serial(), 16'000);
    EXPECT_EQ(find("d")->GetEnd(), 16'000);
    EXPECT_EQ(find("Конец")->GetStart(), 12'500);
    EXPECT_EQ(find("Конец")->GetEnd(), 16'000);
}

TEST_F(SlideShow, ACaptionFillsTheGapBehindItsPhotoWithThat) {
    // The photo and the caption both end 1000 ms before the slide does. When this gets 6000 ms,
    // both must last until 8000 + 6000 = 14'000, so that the gap is closed and not just moved.
    SetTimeSpan(*find("c"), 8000, 11'000);
    Add<MVObjectText>("титр", 8000, 11'000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 6000), LResult::Done);
    for (const char* const name : {"c", "титр"}) EXPECT_EQ(find(name)->GetEnd(), 14'000) << name;
}

TEST_F(SlideShow, APhotoCanBeDroppedBetweenTheSlides) {
    // The slide with index 2 begins at 5000, within b. A photo can't come in there without cutting
    // b, so it comes after it at 8000.
    PlaceNewPhoto(2);  // in the middle of b, which has two slides
    // The new photo isn't in this list, as it is still in added_. With its 5000 ms, c and d come
    // later by that much and the title lasts until 21'000, but the song ends at 17'000, as its
    // file has no more.
    EXPECT_EQ(times(),
              "титул 0-21000 подпись 4500-7500 a 0-4000 b 4000-8000 c 13000-17000 d 17000-21000 "
              "слова 13000-17600 песня 0-17000 ");
    EXPECT_EQ(added_[0]->GetStart(), 8000);
    Composition().InsertChild(0, std::move(added_[0]));
    // The object in added_ was moved into the show on the line before, so this call prepares
    // another photo. Before the first slide, it begins at 0 and moves a to 5000.
    PlaceNewPhoto(0);
    EXPECT_EQ(added_[0]->GetStart(), 0);
    EXPECT_EQ(find("a")->GetStart(), 5000);
}

TEST_F(SlideShow, NewPhotosFillAnEmptyChapter) {
    // The bookmarks aren't in the order of their times. When the slides between them are gone,
    // their order in the list must not decide which of them stays before the new photo: b belongs
    // at 4000 and c at the start of its photo.
    Composition().bookmarks = {{"c", 8000, {}}, {"b", 4000, {}}};  // the user made the second one first
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    PlaceNewPhoto(SlideOf("c"));
    for (const LTimeLineBookmark& bookmark : Composition().bookmarks)
        EXPECT_EQ(bookmark.time, bookmark.name == "b" ? 4000 : find("c")->GetStart()) << bookmark.name;
}

TEST_F(SlideShow, BookmarksGoWithTheirSlides) {
    const auto bookmarks = [&] {
        std::vector<int64_t> times;
        for (const LTimeLineBookmark& bookmark : Composition().bookmarks) times.push_back(bookmark.time);
        return times;
    };
    // The bookmark c is 1000 ms after the start of its photo, so it goes from 9000 to 1000 when
    // that becomes the first. The bookmark b goes from 4000 to 8000, and the one at the end
    // follows only when the show gets shorter.
    Composition().bookmarks = {{"b", 4000, {}}, {"c", 9000, {}}, {"конец", 16'000, {}}};
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("a")), LResult::Done);
    EXPECT_THAT(bookmarks(), ElementsAre(8000, 1000, 16'000));
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_THAT(bookmarks(), ElementsAre(1000, 8000, 12'000));

    // Behind a film that doesn't end on a frame
    Composition().RemoveChildren();
    Composition().duration = 5012;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5012).CreateObject());
    for (const char* const name : {"a", "b"}) AddPhoto().SetName(name);
    const double rate = Composition().format.frameRate;
    // The slides begin at odd times behind such a film, while bookmarks lie on frames, so the
    // start is rounded before it is stored.
    Composition().bookmarks = {{"b", TimeOnFrame(GetTimeSpan(*find("b")).start, rate), {}}};
    // The slide goes before the film, behind it and before it again. The bookmark has to be on the
    // matching frame each time, so that rounding errors don't add up over several moves.
    for (const size_t place : {0, 2, 0}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), place), LResult::Done);
        EXPECT_EQ(bookmarks()[0], FindFrameFrom(GetTimeSpan(*find("b")).start, rate));
    }
}

// It has no keys. Nobody would see it on the slide before, with which it was deleted.
TEST_F(SlideShow, APhotoThatWasAddedInTheTimelineHasASlide) {
    session.showsStoryboard = true;
    photo_.name = "e";
    SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), 16'000, 20'000);
    Composition().duration = 20'000;
    // A photo that is smaller than the frame comes first, then one at full size. The first
    // deletion is undone but not the second, so the part below the loop works on a show without d,
    // in which e begins at 12'000.
    for (const double scale : {0.3, 1.0}) {
        find("e")->GetTransform().GetScale().constant = {scale, scale};
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
        ASSERT_TRUE(find("e")) << scale;
        EXPECT_EQ(find("e")->GetStart(), 12'000) << scale;
        if (scale < 1) session.Undo();
    }
    DeleteObjects(session, {find("a")->Serial(), find("b")->Serial(), find("c")->Serial()}, "");
    EXPECT_THAT(starts(), testing::Contains(find("e")->GetStart()));
    session.Undo();

    const std::vector<double> before = starts();
    Composition().SelectObject(*find("e"));
    session.commands.Add(ListEditCommands());
    // Without e, the words are the last thing on the timeline, and these end at 8000 + 4600 =
    // 12'600. The time marker then goes to this new end, so that the photo is pasted behind the
    // others and the slides are the same as before.
    session.commands.Run(session, kCmdCut);
    EXPECT_EQ(Composition().duration, 12'600) << "until the words end";
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(starts(), before);
}

// Its keys don't begin the slide: the start would be deleted with the photo before.
TEST_F(SlideShow, APhotoThatZoomsLaterHasASlideFromItsStart) {
    photo_.name = "e";
    SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), 16'000, 20'000);
    Composition().duration = 20'000;
    // The keys are at 18'000 and 19'000 in the show, both after the start of the photo. When d is
    // deleted, the photo must keep all of its 4000 ms and only come 4000 ms earlier.
    for (const double time : {2000, 3000}) find("e")->GetTransform().GetScale().SetKeyAtTime({time, time}, time);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("e")), MVTimeSpan(12'000, 16'000));
}

TEST_F(SlideShow, PosesInFrontOfAPhotoAreSlidesOfTheirOwn) {
    MVTransform& figure = find("подпись")->GetTransform();
    // The caption begins at 4500, so these keys are at 4500 + 1500 = 6000, where another pose
    // starts a slide on b. Position, scale and rotation all have a key at that time.
    figure.GetPosition().SetKeyAtTime({}, 1500);
    figure.GetScale().AddKeyAtTime(1500);
    figure.GetRotation().AddKeyAtTime(1500);
    ASSERT_THAT(starts(), ElementsAre(0, 4000, 5000, 6000, 8000, 12'000));
    // The slide from 6000 to 8000 is deleted, so b ends at 6000 and the later photos come 2000 ms
    // earlier: c at 6000 and d at 10'000.
    EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 6000, 10'000));
    EXPECT_EQ(find("b")->GetEnd(), 6000);
}

TEST_F(SlideShow, PosesShareTheirPhoto) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("слова"));
    AddTwoPoses(*find("подпись"), 4000);
    // The photo lasts until 9000, while c fades in over it from 8000 to 9000. Each of the
    // deletions below has to keep this overlap of 1000 ms.
    find("b")->duration = 5000;  // while the next one fades in
    MVNumberParameter& fade = find("c")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(0, 0);
    fade.SetKeyAtTime(1, 1000);
    const std::string before = times();
    // The second pose takes 2000 ms from 6000 on. Without it, c begins at 6000, and b ends at 7000
    // and not at 6000, because c still fades in over it.
    EXPECT_EQ(DeleteSlide(task, session, FindSlideAtTime(ListSlides(Composition()), 6000)), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("подпись 4000-6000 a 0-4000 c 6000-10000 b 4000-7000 "));
    session.Undo();
    // Without the first pose, the photo still fades in, and is where it was with the second one.
    find("b")->GetTransform().GetPosition().SetKeyAtTime({1, 0}, 3000);
    const MVPoint place = find("b")->GetTransform().GetPosition().GetValueAtTime(2000);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    // After the first pose is gone, the photo may begin at a local time other than 0. So the time
    // at which it is now seen first is converted, and the position and the fade are read relative
    // to that.
    const double start = find("b")->GetLocalTime(4000);
    EXPECT_EQ(find("b")->GetTransform().GetPosition().GetValueAtTime(start), place);
    EXPECT_EQ(opacity().GetValueAtTime(start + 500), 0.5);
    session.Undo();
    // With only b selected, the caption and its poses stay and the show keeps its 16'000 ms. With
    // both, the slide has nothing left and its 4000 ms go too.
    for (const std::string names : {"b", "b, подпись"}) {
        Select(names);
        session.SetCurrentTime(7000);
        session.commands.Run(session, kCmdCut);
        EXPECT_EQ(Composition().duration, names == "b" ? 16'000 : 12'000);
        // Pasting puts both at 4000 again in either case, although the time marker was at 7000
        // when they were cut. The end of b at 9000 shows that its overlap with the next photo has
        // survived as well.
        session.commands.Run(session, kCmdPaste);
        for (const char* name : {"подпись", "b"}) EXPECT_EQ(find(name)->GetStart(), 4000) << name;
        EXPECT_EQ(find("b")->GetEnd(), 9000);
        EXPECT_EQ(Composition().duration, 16'000);
        UndoAll();
        EXPECT_EQ(times(), before);
    }
}

TEST_F(SlideShow, APhotoThatIsExchangedHasOneSlideThoughOthersZoom) {
    session.showsStoryboard = true;
    Composition().MoveInOrder({find("b")}, Object(0), false);
    find("a")->duration = 5000;
    // The zoom of a ends at 1 + 5000 / 9000, about 1.56, at the same time as the fade of b did. In
    // the list below there is no slide at 5000: neither the last key of a nor the old fade may
    // start one on the new photo.
    for (const double time : {0, 5000}) find("a")->GetTransform().GetScale().SetKeyAtTime({1 + time / 9000, 1}, time);
    session.SetCurrentTime(5000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    Composition().InsertChild(PlaceNewPhoto(), std::move(added_[0]));
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 8000, 12'000}));
}

TEST_F(SlideShow, SongsGoOnFollowingTheFirstWhenTheStartCloses) {
    session.showsStoryboard = true;
    // All but the sounds come 1000 ms later, which leaves an empty start. The move closes it, so a
    // begins at 0.
    for (MVObject& object : Composition().Objects()) object.origin += IsSound(object) ? 0 : 1000;  // in the timeline
    Composition().DeleteObject(*find("слова"));
    MVObject& second = Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 17'000).CreateObject());
    SetTimeSpan(*find("песня"), 0, 9000);
    // The second song follows directly on the first one at 9000, and the show is as long as both.
    // When the pictures come earlier because the empty start is closed, the songs must not: the
    // second would overlap the first.
    SetTimeSpan(second, 9000, Composition().duration = 17'000);
    for (MVObject* const song : {find("песня"), &second}) song->flags |= kIsSong;
    EXPECT_EQ(MoveSlide(task, session, 1, 3), LResult::Done);
    EXPECT_EQ(find("a")->GetStart(), 0) << times();
    EXPECT_EQ(second.GetStart(), 9000) << times();
}

TEST_F(SlideShow, NewWordsDontFollowThoseOfSlidesThatWereCutOff) {
    find("слова")->duration = 4000;
    session.showsStoryboard = true;
    // The first recording is at 12'000, and the show is then cut to 8000, so it lies beyond the
    // end. The second one at 4000 must begin there at once, although there are still words behind
    // the end after which it could be placed.
    for (const int64_t start : {12'000, 4000}) {
        session.SetCurrentTime(start);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/голос.wav", 1000, 1, 3000).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        EXPECT_EQ(Composition().AppendChild(std::move(words[0])).GetStart(), start) << times();
        SetShowDuration(session.GetProject(), Composition(), 8000);
    }
}

TEST_F(SlideShow, AFigureIsMovedOnAllOfASlideThatACurtainDivides) {
    session.showsStoryboard = true;
    for (const bool hasKeys : {true, false}) {  // if the slide was made by "+"
        // The fox gets a single slide, which is then made longer. The curtain moves between 500
        // and 2500 ms, and these keys divide the slide, though nothing about the fox changes
        // there.
        TellTale(1);
        EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
        MVObject &figure = *find("лиса"), &curtain = Composition().InsertChild(0, std::make_unique<MVObjectShape>(""));
        // Without its keys, the fox has only a constant place. In both cases, one write at 2500
        // must set its place for the whole slide from 0 to 3900.
        if (!hasKeys) figure.GetTransform().GetPosition().DropKeys(0);
        SetTimeSpan(curtain, 0, 3000);
        curtain.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 500);
        curtain.GetTransform().GetPosition().SetKeyAtTime({2, 0}, 2500);
        session.SetCurrentTime(2500);
        MVPointParameter& place = figure.GetTransform().GetPosition();
        {
            MVEdit edit(session, "");
            // StartWriting comes before the key is set and belongs to the same edit. The result is
            // only checked after the block, when the edit has ended.
            StartWriting(edit, Composition(), figure, place);
            place.SetKeyAtTime({0.3, 0}, 2500);
        }
        for (const double time : {0, 1500, 3900}) EXPECT_NEAR(place.GetValueAtTime(time).x, 0.3, 1e-9) << time;
        EXPECT_EQ(Composition().currentTime, 2500) << "it is seen there";
    }
}

TEST_F(SlideShow, AFigureThatFliesInOnADividedSlideLandsWhereItIsDropped) {
    session.showsStoryboard = true;
    for (const bool fliesOn : {false, true}) {
        TellTale(1);
        EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
        MVPointParameter& place = find("лиса")->GetTransform().GetPosition();
        // The fox comes from x = -1 and is there after 1000 ms. In the second round, it also goes
        // on to 1 until 3500, so that the time at which it is dropped lies in the middle of a
        // movement.
        place.SetKeyAtTime({-1, 0}, 0);
        place.SetKeyAtTime({0, 0}, 1000);
        if (fliesOn) place.SetKeyAtTime({1, 0}, 3500);
        MVObject& curtain = Composition().InsertChild(0, std::make_unique<MVObjectShape>(""));
        SetTimeSpan(curtain, 0, 3000);
        curtain.GetTransform().GetOpacity().SetKeyAtTime(1, 0);
        curtain.GetTransform().GetOpacity().SetKeyAtTime(0, 2500);
        session.SetCurrentTime(2500);
        {
            MVEdit edit(session, "");
            StartWriting(edit, Composition(), *find("лиса"), place);
            place.SetKeyAtTime({0.3, 0}, 2500);
        }
        // Only the place where the fox is dropped changes. Spreading the new value over the whole
        // slide, which is right for a fox at rest, would delete the way on which it came in.
        EXPECT_NEAR(place.GetValueAtTime(2500).x, 0.3, 1e-9) << fliesOn;
        EXPECT_EQ(place.GetValueAtTime(0).x, -1) << "it still comes from there";
    }
}

TEST_F(SlideShow, AFigureGoesOnToTheNextSlideFromWhereItIsDroppedOnADividedOne) {
    session.showsStoryboard = true;
    TellTale(2, 0);
    EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
    MVObject& curtain = Composition().InsertChild(0, std::make_unique<MVObjectShape>(""));
    SetTimeSpan(curtain, 0, 3000);
    // The comparison gives the opacity 1 at 0 and 0 at 2500, so the curtain fades away and divides
    // the first slide at the time of the drop.
    for (const double time : {0, 2500}) curtain.GetTransform().GetOpacity().SetKeyAtTime(time == 0, time);
    session.SetCurrentTime(2500);
    MVPointParameter& place = find("лиса")->GetTransform().GetPosition();
    {
        MVEdit edit(session, "");
        StartWriting(edit, Composition(), *find("лиса"), place);
        place.SetKeyAtTime({0.3, 0}, 2500);
    }
    // The fox is at 0.3 during the whole first slide of 4000 ms and at 0 when the next one begins.
    // The new place must not leak into the next slide, nor may it apply only from 2500 on.
    for (const double time : {0, 1500, 2500, 4000})
        EXPECT_NEAR(place.GetValueAtTime(time).x, time < 4000 ? 0.3 : 0, 1e-9) << time;
}

// Their keys, and so their slides, still begin where they did.
TEST_F(SlideShow, PhotosWithDraggedEndsStayWhole) {
    Composition().DeleteObject(*find("слова"));
    // The three cases are a start that reaches 500 ms over b, gaps of 500 and 1000 ms around the
    // photo, and an end that reaches 700 ms over d.
    for (const auto& [start, end] :
         std::vector<std::pair<int64_t, int64_t>>{{7500, 12'000}, {8500, 11'000}, {8000, 12'700}}) {
        MVObject& photo = *find("c");
        photo.inPoint = start - photo.origin;
        photo.duration = end - start;
        EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("a")), LResult::Done);
        EXPECT_EQ(find("c")->GetStart(), start + 4000);
        // With d moved to the front, nothing comes after c. An end at 12'700 + 4000 = 16'700 would
        // lie behind the show, so it is cut to 16'000; the other ends just move along by 4000.
        EXPECT_EQ(find("c")->GetEnd(), std::min<int64_t>(end + 4000, 16'000));
        // Seven objects are left without the words, and their number stays the same: no photo may
        // be divided at the start of a slide that its dragged end crosses.
        EXPECT_EQ(Composition().GetChildren().size(), 7U);
        session.Undo();
    }
}

TEST_F(SlideShow, PhotosFillTheirSlidesWhenTheseGetAnotherLength) {
    // The photo ends at 11'000, 1000 ms before its slide does. With 5000 ms for the slide, it has
    // to last 5000 and not 4000, so the gap isn't kept.
    SetTimeSpan(*find("c"), 8000, 11'000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 5000), LResult::Done);
    EXPECT_EQ(find("c")->duration, 5000);
    session.Undo();
    session.showsStoryboard = true;
    // A length that is typed for the photo sets that of its slide, so d follows directly at 8000 +
    // 3500 = 11'500, and there is no gap any more.
    SetObjectDuration(session, find("c")->Serial(), 3500);
    EXPECT_EQ(find("c")->duration, 3500);
    EXPECT_EQ(find("d")->GetStart(), 11'500);
}

// For example, a video in slow motion
TEST_F(SlideShow, APhotoKeepsItsSlideThoughTheOneBeforeItLastsLonger) {
    // The photo c now lasts until 16'000 and lies below d, which is put in front of it. Its own
    // slide ends where d begins, so d isn't deleted with it.
    find("c")->duration = 8000;
    Composition().InsertChild(0, Composition().TakeChild(*find("d")));
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_FALSE(find("c"));
    EXPECT_TRUE(find("d"));
}

TEST_F(SlideShow, InsertsInAVideoHaveNoSlidesOfTheirOwn) {
    session.showsStoryboard = true;
    for (const char* name : {"подпись", "b", "c", "d", "слова"}) Composition().DeleteObject(*find(name));
    find("a")->duration = 16'000;
    // The later insert is added first, and each goes to the front of the order. Object(0) is
    // therefore the one at 5000 in the first deletion and the one at 10'000 in the second.
    const std::vector<int64_t> inserts{10'000, 5000};
    for (const int64_t start : inserts) {
        MVObject& insert = Composition().InsertChild(0, photo_.CreateObject());
        insert.SetName("вставка");
        SetTimeSpan(insert, start, start + 3000);
        // The zoom gives each insert keys at its start and end. Even so, deleting it must not take
        // 3000 ms from the video below, which would also shift the title and the song.
        for (const double time : {0, 3000}) insert.GetTransform().GetScale().SetKeyAtTime({1 + time, 1}, time);
    }
    for (size_t i = 0; i < inserts.size(); ++i) DeleteObjects(session, {Object(0).Serial()}, "");
    EXPECT_EQ(times(), "титул 0-16000 a 0-16000 песня 0-16000 ");
}

// Also if a sketch was drawn there, or a text was typed and deleted before.
TEST_F(SlideShow, ADrawnSlideStaysWithoutWhatWasAddedLater) {
    session.showsStoryboard = true;
    TellTale(3, 0);
    // A text comes twice, so that in the second round the slide has already lost one. The sketch
    // comes last, and as a photo in the same place it would be more likely to take the slide with
    // it.
    for (const bool isSketch : {false, false, true}) {
        session.SetCurrentTime(1000);
        MVObject* added = nullptr;
        {
            MVEdit edit(session, "");
            added = &AddObject(session, edit, isSketch ? photo_.CreateObject() : std::make_unique<MVObjectText>("Ой"));
            added->isSketch = isSketch;
        }
        DeleteObjects(session, {added->Serial()}, "");
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000)) << isSketch;
    }
}

TEST_F(SlideShow, ASketchIsNoPhoto) {
    session.showsStoryboard = true;
    // Each of the photos ends 1000 ms after the next one has begun. If the sketch at 5000 were
    // handled like a photo, deleting it could close a slide or shorten these overlaps.
    for (const char* name : {"a", "b", "c"}) find(name)->duration = 5000;  // they fade into each other
    const std::string before = times();
    session.SetCurrentTime(5000);
    MVSerial sketch = 0;
    {
        MVEdit edit(session, "");
        MVObject& added = AddObject(session, edit, photo_.CreateObject());
        added.isSketch = true;
        // The serial number is kept because the object itself is deleted below. The flag has to be
        // set within the edit, before the deletion decides what to do with the slide.
        sketch = added.Serial();
    }
    DeleteObjects(session, {sketch}, "");
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, APhotoThatZoomsInFromSmallHasASlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    MVPointParameter& scale = find("c")->GetTransform().GetScale();
    const MVPoint full = scale.constant;
    // The photo starts at a fifth of its size and fills its place after 1000 ms. Pasted at 0, it
    // has to get a slide of its own before a; if its first size counted, it would come onto the
    // slide of a.
    scale.SetKeyAtTime(full * 0.2, 0);
    scale.SetKeyAtTime(full, 1000);
    Composition().SelectObject(*find("c"));
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("c")->GetEnd(), find("a")->GetStart());
}

TEST_F(SlideShow, OnlyThePhotoOfASlideSetsItsLength) {
    session.showsStoryboard = true;
    // The caption gets two poses on c, so that this photo is on two slides. A length that is typed
    // for it has to count for both together.
    AddTwoPoses(*find("подпись"), 8000);  // on which "c" fills two slides
    MVObject& sketch = Composition().InsertChild(0, photo_.CreateObject());
    sketch.isSketch = true;
    sketch.SetName("рисунок");
    SetTimeSpan(sketch, 12'000, 16'000);
    const std::string before = times();
    // The sketch lies on the slide of d. Its new length must not change that of the slide, which
    // follows its photo alone.
    SetObjectDuration(session, sketch.Serial(), 1500);
    EXPECT_EQ(find("d")->duration, 4000);
    for (const int64_t length : {7000, 2000}) {
        // The Undo takes back the change from the round before, in the first round that of the
        // sketch. Each length thus starts from the same show, and d begins at 15'000 and at
        // 10'000.
        session.Undo();
        ASSERT_EQ(times(), before);
        SetObjectDuration(session, find("c")->Serial(), length);
        EXPECT_EQ(find("c")->duration, length);
        EXPECT_EQ(find("d")->GetStart(), 8000 + length);
    }

    for (const char* name : {"a", "b", "c"}) Composition().DeleteObject(*find(name));  // the only photo
    // With d as the only photo left, there is still one that sets the length of the slide, so the
    // sketch may not take its role.
    SetObjectDuration(session, find("рисунок")->Serial(), 1500);
    EXPECT_EQ(find("d")->duration, 4000);
}

TEST_F(SlideShow, AParentKeepsNoSlide) {
    session.showsStoryboard = true;
    // The parent is on the slide of a but shows nothing. When a is deleted, the slide closes and b
    // comes to 0, while the parent itself must remain, as other objects may hang on it.
    Add<MVObjectNull>("Родитель", 0, 4000);
    DeleteObjects(session, {find("a")->Serial()}, "");
    EXPECT_EQ(find("b")->GetStart(), 0);
    EXPECT_TRUE(find("Родитель"));
}

TEST_F(SlideShow, PhotosBehindATaleKeepToTheirSlides) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool hasSketch : {false, true}) {
        // The story has four slides of 1000 ms, and the photo d begins behind them at 4000. The
        // second round repeats everything with a sketch on the third slide.
        TellTale(4, 0);
        EXPECT_EQ(find("лиса")->GetEnd(), 4000) << "not behind the photo, where it would look out";
        MVSerial sketch = 0, words = 0;
        if (hasSketch) {
            session.SetCurrentTime(2000);
            MVEdit edit(session, "");
            MVObject& added = AddObject(session, edit, photo_.CreateObject());
            added.isSketch = true;
            added.SetName("рисунок");
            sketch = added.Serial();
        }
        MVObject& recording = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 900).CreateObject());
        recording.origin = 1000;
        words = recording.Serial();
        ASSERT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 4000));

        // The recording was only an addition to a slide on which the fox is too. Without it, the
        // five starts are the same.
        DeleteObjects(session, {words}, "");
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 4000)) << "the fox is still there";
        Composition().SelectObject(*find("d"));
        session.SetCurrentTime(4000);
        session.commands.Run(session, kCmdCut);
        EXPECT_EQ(Composition().duration, 4000);
        // The photo comes back one slide earlier than it was cut. It must begin at 3000, the start
        // of the last slide of the story, and not at the end of the show.
        session.SetCurrentTime(3000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(find("d")->GetStart(), 3000);
        if (hasSketch) DeleteObjects(session, {sketch}, "");
        // The serial numbers are collected first, since the deletion changes the list of objects
        // that this loop goes through.
        std::vector<MVSerial> foxes;
        for (const MVObject& each : Composition().Objects()) {
            if (!IsPicture(each)) foxes.push_back(each.Serial());
        }
        DeleteObjects(session, foxes, "");
        // The empty slides of the story stay at 0, 1000 and 2000. The photo takes 5000 ms from
        // 3000 on, which moves the last empty slide to 8000.
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 8000));
    }
}

TEST_F(SlideShow, APuppetMovesWithItsSlide) {
    Add<MVObjectNull>("Родитель", 4000, 8000);
    MVPointParameter& way = find("Родитель")->GetTransform().GetPosition();
    way.SetKeyAtTime({0, 0}, 0);
    way.SetKeyAtTime({1, 0}, 2000);
    // The caption only follows this parent, which shows nothing itself. When the slide with the
    // caption moves to the front, the parent and its keys must come along.
    find("подпись")->GetTransform().LinkParent(&find("Родитель")->GetTransform());
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    ASSERT_EQ(find("b")->GetStart(), 0);
    const MVObject& parent = *find("Родитель");
    // The origin of the parent changes with the move, so the last millisecond of the slide is
    // converted with it. The way takes 2000 ms, so the parent has arrived by then.
    EXPECT_EQ(way.GetValueAtTime(static_cast<double>(3999 - parent.origin)), MVPoint(1, 0));
}

TEST_F(SlideShow, AnEmptySlideStaysBesideWhatIsMoved) {
    session.showsStoryboard = true;
    TellTale(2);
    DeleteObjects(session, {find("d")->Serial()}, "");
    session.SetCurrentTime(0);
    // The fox is only deleted on the first slide, at the current time. The slide stays as an empty
    // one of 1000 ms, although nothing lies on it any more.
    DeleteObjects(session, {find("лиса")->Serial()}, "");
    ASSERT_THAT(starts(), ElementsAre(0, 1000));
    session.SetCurrentTime(Composition().duration);
    PlaceNewPhoto();  // behind the fox, which marks the empty slide
    Composition().InsertChild(0, std::move(added_[0]));
    // The second slide is the one with the fox. Its copy and its new length of 3000 ms move only
    // what comes behind, so the empty slide keeps its time from 0 to 1000.
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
    EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 4000, 5000));
}

TEST_F(SlideShow, APhotoBeginsItsPageWithASlideThatIsAMillisecondEarlier) {
    // This key begins a slide at 8000, one millisecond before c. Since b lasts until 12'000, b is
    // the photo below at exactly that time, yet the page belongs to c, which is seen for the rest
    // of it.
    find("титул")->GetTransform().GetAnchor().AddKeyAtTime(8000);
    find("b")->duration = 8000;
    find("c")->GetTransform().GetPosition().RemoveKeys();  // nor does a slide begin with it where both are there
    SetTimeSpan(*find("c"), 8001, 12'001);
    const std::vector<MVPage> pages = ListPages(Composition(), ListSlides(Composition()));
    ASSERT_EQ(pages.size(), 4U);
    EXPECT_EQ(pages[2].photo, find("c")->Serial());
}

TEST_F(SlideShow, APhotoThatWasDraggedOutOfTheShowHasNoSlide) {
    MVObject& photo = *find("a");
    photo.GetTransform().GetPosition().RemoveKeys();
    // The photo now ends at -5000 + 4000 = -1000, before the show begins, so the first slide is
    // the one of b at 4000. A move of the slides must leave the length of the photo alone; cutting
    // it at the start of the show would make it negative.
    photo.origin = -5000;
    EXPECT_EQ(starts().front(), 4000);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("c")), LResult::Done);
    EXPECT_EQ(photo.duration, 4000) << "it would be less than none";
}

TEST_F(SlideShow, ShortDrawingsInALongCompositionAreOneSlide) {
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    Add<MVObjectShape>("стена", 0, 4000);  // pasted from a slide
    Add<MVObjectShape>("дверь", 0, 4000);
    // In a composition without slides, the first call makes what is there a slide, and the second
    // one adds another. The empty time of 26'000 ms behind the drawings doesn't count, so both
    // last until the end at 2000.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), "стена 0-2000 дверь 0-2000 ");
    EXPECT_EQ(Composition().duration, 2000);
}

TEST_F(SlideShow, APhotoWithANewLengthUncoversTheNextOne) {
    // The photo ends at 15'000 and lies in front of d since the next line, so it hides most of
    // that. The new length is the one it already has, but d has to move from 12'000 to 15'000 to
    // be seen again.
    find("c")->duration = 7000;  // pulled out in the timeline
    Composition().MoveInOrder({find("c")}, Object(0), false);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 7000), LResult::Done);
    EXPECT_EQ(find("c")->duration, 7000);
    EXPECT_EQ(find("d")->GetStart(), 15'000);
    session.Undo();
    session.showsStoryboard = true;
    SetObjectDuration(session, find("c")->Serial(), 6000);
    EXPECT_EQ(find("c")->duration, 6000);
    EXPECT_EQ(find("d")->GetStart(), 14'000);
}

TEST_F(SlideShow, SlidesBehindTheLastObjectAreEmpty) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 3000;
    Add<MVObjectShape>("лиса", 0, 3000);
    // The first call makes the fox a slide, and the other three add one each. Together these are
    // the four starts that are checked below.
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(0);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("Жила-была лиса"));
    }
    // From the last slide to the first, the first visible object is deleted on each. The later
    // slides lose their fox and stay as empty ones, and the check below finds nothing visible on
    // them at all.
    for (const int64_t time : {3000, 2000, 1000, 0}) {
        session.SetCurrentTime(time);
        DeleteObjects(session, {Composition().GetVisibleObjectsAt(time).front()->Serial()}, "");
    }
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
    for (const int64_t time : {1000, 2000, 3000}) {
        // It must be possible to go to a slide behind the last object: the time may not snap back
        // to the last one on which something is seen.
        GoToTime(session, time);
        EXPECT_EQ(Composition().currentTime, time);
        EXPECT_THAT(Composition().GetVisibleObjectsAt(time), ElementsAre()) << time;
    }
}

TEST_F(SlideShow, NestedCompositionsComeOntoTheCurrentOne) {
    session.showsStoryboard = true;
    session.commands.Add(ListObjectCommands());
    const MVSerial show = Composition().Serial();
    for (const int64_t duration : {30'000, 2000}) {
        AddActiveComposition(session.GetProject(), std::make_unique<MVSourceComposition>("", LAspectRatio(), duration));
    }
    // Each new composition has become the active one, so the show is made active again. The
    // commands below insert by index, and the two new ones follow the show at 1 and 2.
    session.GetProject().activeComposition = show;
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdFirstComposition + 1);
    // At 9000 the current slide is the one of c. The composition of 30'000 ms is cut to this
    // slide, while the one of 2000 ms begins with it and ends when it is over, at 10'000.
    EXPECT_EQ(Object(0).GetStart(), 8000);
    EXPECT_EQ(Object(0).GetEnd(), 12'000);
    session.commands.Run(session, kCmdFirstComposition + 2);
    EXPECT_EQ(Object(0).GetEnd(), 10'000);
}

TEST_F(SlideShow, WhatIsTypedOrDrawnComesOntoTheCurrentOne) {
    for (const bool showsStoryboard : {false, true}) {
        session.showsStoryboard = showsStoryboard;
        session.SetCurrentTime(9000);
        MVEdit edit(session, "");
        const MVObject& text = AddObject(session, edit, std::make_unique<MVObjectText>("Лето"));
        // Without the storyboard, a new text spans the whole show, and with it only the slide at
        // the current time. An object that shows nothing lasts until the end in both cases, as it
        // may be the parent of others on all slides.
        EXPECT_EQ(text.GetStart(), showsStoryboard ? 8000 : 0);
        EXPECT_EQ(text.GetEnd(), showsStoryboard ? 12'000 : 16'000);
        EXPECT_EQ(AddObject(session, edit, std::make_unique<MVObjectNull>("Лиса")).GetEnd(), 16'000);
    }
}

TEST_F(SlideShow, CopiesOfACopyAreNumberedLikeIt) {
    // The second round copies the copy. Its name comes from the photo and the next free number, so
    // it is "b 2" and not "b 1 1".
    for (const char* photo : {"b", "b 1"}) EXPECT_EQ(DuplicateSlide(task, session, SlideOf(photo)), LResult::Done);
    EXPECT_TRUE(find("b 2"));
}

TEST_F(SlideShow, SlidesKeepTheirLengthIfWhatMovesThereGetsFaster) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    for (const char* name : {"дом", "крыша"}) Add<MVObjectShape>(name, 0, 5000);
    Composition().duration = 5000;
    AddPhoto().SetName("a");
    for (const char* name : {"дом", "a"}) {
        MVPointParameter& place = find(name)->GetTransform().GetPosition();
        place.SetKeyAtTime({1, 0}, 0);
        place.SetKeyAtTime({0, 0}, 2000);
        // At twice the speed, the last key moves from 2000 to 1000 ms. The object still lasts 5000
        // ms, so the slide doesn't get shorter, neither for a drawing nor for a photo.
        SetObjectSpeed(session, find(name)->Serial(), 2);
        EXPECT_THAT(find(name)->GetTransform().GetPosition().CopyKeyTimes(), testing::ElementsAre(0, 1000)) << name;
    }
    EXPECT_EQ(times(), "a 5000-10000 дом 0-5000 крыша 0-5000 ");
}

TEST_F(SlideShow, AFigureWithAPoseOnEachSlideMakesNoOthersIfItGetsFaster) {
    // TellTale returns the position of the fox, which has a key at the start of each slide: 0,
    // 1000 and 2000. These keys make the slides, so a change of speed that moved them would also
    // divide the show differently.
    MVPointParameter& place = TellTale(3);
    const std::vector<double> before = starts();
    SetObjectSpeed(session, find("лиса")->Serial(), 2);
    EXPECT_THAT(place.CopyKeyTimes(), testing::ElementsAre(0, 500, 1000)) << "in the timeline, all of it does";
    // The speed is set back to 1 before the storyboard is shown. There, the change applies to the
    // slide at 1000 alone, and the starts must be the same for a faster and for a slower fox.
    SetObjectSpeed(session, find("лиса")->Serial(), 1);
    session.showsStoryboard = true;
    for (const double speed : {2.0, 0.5}) {
        session.SetCurrentTime(1000);
        SetObjectSpeed(session, find("лиса")->Serial(), speed);
        EXPECT_EQ(starts(), before) << speed;
    }
}

TEST_F(SlideShow, ADrawnSlideGetsLongerWithItsFigure) {
    session.showsStoryboard = true;
    for (const bool isOnly : {true, false}) {
        Composition().RemoveChildren();
        for (const char* name : {"дом", "крыша"}) Add<MVObjectShape>(name, 0, 5000);
        Composition().duration = 5000;
        // Both branches make the drawing a slide: the first as the only one in the show, the
        // second with a photo behind it. The cast is needed because the two sides of the operator
        // must have the same type, here void.
        isOnly ? (void)AddSlide(task, session) : AddPhoto().SetName("a");
        // The length of one shape is that of its slide, so the roof, for which nothing was typed,
        // must last 9000 ms as well. The photo behind it then begins at 9000.
        SetObjectDuration(session, find("дом")->Serial(), 9000);
        EXPECT_EQ(times(), std::string(isOnly ? "" : "a 9000-14000 ") + "дом 0-9000 крыша 0-9000 ");
    }
}

TEST_F(SlideShow, ADrawingThatIsAloneOnItsSlideTakesThatAlongWhenItGetsShorter) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Add<MVObjectShape>("дом", 0, 5000);
    Composition().duration = 5000;
    AddPhoto().SetName("a");
    // The drawing gets longer and then shorter than its first 5000 ms. In both cases, the photo
    // follows directly behind it and keeps its own 5000 ms, so no gap or overlap is left.
    for (const int length : {9000, 3000}) {
        SetObjectDuration(session, find("дом")->Serial(), length);
        EXPECT_EQ(times(), FormatString("a %d-%d дом 0-%d ", length, length + 5000, length));
    }
}

TEST_F(SlideShow, ADrawnSlideGetsLongerWithAFigureThatItsCopiesShare) {
    session.showsStoryboard = true;
    TellTale(3);
    for (const int slide : {0, 1, 2}) {
        // The starts are read in each round, as the changes before have moved them: the slides
        // begin at 0, 3000 and 6000 when their turn comes.
        const std::vector<double> before = starts();
        session.SetCurrentTime(static_cast<int64_t>(before[slide]));
        // The fox is one object on all three slides, but its length on the current slide is meant
        // here, and that is still 1000 ms. Setting it to 3000 changes only this slide.
        EXPECT_EQ(GetObjectDuration(session, *find("лиса")), 1000);
        SetObjectDuration(session, find("лиса")->Serial(), 3000);
        EXPECT_EQ(starts()[slide + 1], before[slide] + 3000) << times();
    }
    EXPECT_EQ(GetTimeSpan(*find("лиса")), (MVTimeSpan{0, 9000})) << "it is still one";
}

// Otherwise it would be visible beside the new one.
TEST_F(SlideShow, ASinglePhotoIsNoBackground) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectShape>("подпись", 0, 5000);
    Composition()
        .AppendChild(MVImageSource("/sticker.png", LImageFormat(PixelBGRA32, 99, 99)).CreateObject())
        .duration = 2000;
    Composition().AppendChild(photo_.CreateObject());
    PlaceNewPhoto();
    // A photo behind everything could pass for a background and last as long as the show. Here it
    // is the only one, so it ends at 5000 and doesn't go on below the new photo; the small sticker
    // in front isn't changed either.
    EXPECT_EQ(times(), "подпись 0-5000 sticker 0-2000 d 0-5000 ");
}

// Otherwise it would cover the new slides.
TEST_F(SlideShow, WhatLiesBeyondTheEndStaysThere) {
    ChangeCompositionDuration(session, Composition().Serial(), 11'000);
    // The distance to the end of the show counts for an object beyond it, not its time. At 11'000,
    // d lies 1000 ms behind the end and has to stay there when a copy of 4000 ms makes the show
    // longer.
    const auto getDistance = [&](const char* name) { return find(name)->GetStart() - Composition().duration; };
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(Composition().duration, 15'000);
    EXPECT_EQ(getDistance("d"), 1000);

    PlaceNewPhoto();
    EXPECT_EQ(Composition().duration, 20'000);
    // The new photo of 5000 ms makes the show 20'000 long, and d begins exactly at its end. It is
    // still outside the show and keeps all of its length.
    EXPECT_EQ(getDistance("d"), 0);  // the photo before it no longer goes on beyond the end
    EXPECT_EQ(find("d")->duration, 4000);
}

// The user makes the show shorter, deletes a slide, and makes the show longer again.
TEST_F(SlideShow, WhatWasBeyondTheEndReturnsWithoutAGap) {
    session.showsStoryboard = true;
    find("песня")->duration = 9600;
    MVObject& song = Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    song.origin = 9600;
    song.duration = 6400;
    Composition().AppendChild(MVAudioSource("/конец.wav", 1000, 1, 2000).CreateObject()).origin = 13'000;
    Add<MVObjectShape>("имя", 8000, 12'000);
    using Spans = std::map<std::string, std::pair<int64_t, int64_t>>;
    // Each deletion takes 4000 ms: without a, c comes to 4000, and without c, d comes from 12'000
    // to 8000. The last sound goes from 13'000 to 9000 in both cases. These spans hold once the
    // show has its 12'000 ms again.
    const std::pair<int, Spans> deletions[] = {
        {0, {{"c", {4000, 8000}}, {"имя", {4000, 8000}}, {"d", {8000, 12'000}}, {"конец", {9000, 11'000}}}},
        {3, {{"b", {4000, 8000}}, {"d", {8000, 12'000}}, {"конец", {9000, 11'000}}}},  // of the photo that is cut
    };
    for (const auto& [slide, expected] : deletions) {
        // The show gets shorter in two steps, from 11'000, where only d is outside, to 9500, which
        // also cuts c. What was cut in the second step must not lose what is known from the first.
        for (const int64_t duration : {11'000, 9500}) {
            ChangeCompositionDuration(session, Composition().Serial(), duration);
        }
        EXPECT_EQ(DeleteSlide(task, session, slide), LResult::Done);
        ChangeCompositionDuration(session, Composition().Serial(), 12'000);
        for (const auto& [name, span] : expected) {
            const MVObject& object = *find(name);
            EXPECT_EQ(std::pair(object.GetStart(), object.GetEnd()), span) << slide << name;
        }
        EXPECT_EQ(find("вторая")->GetEnd(), 12'000) << slide;
        UndoAll();
    }
}

TEST_F(SlideShow, WhatWasCutOffOnItsWayArrivesOnALongerSlide) {
    Add<MVObjectShape>("луч", 4000, 8000);
    // The keys span 6000 ms, but the shape only lasts 4000 and so is cut off at two thirds of its
    // way.
    for (const double time : {0, 6000}) find("луч")->GetTransform().GetPosition().SetKeyAtTime({time / 6000, 0}, time);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("b"), 8000), LResult::Done);
    const MVPointParameter& way = find("луч")->GetTransform().GetPosition();
    // On the longer slide, the shape moves as fast as before: it is half way at 3000 and arrives
    // at 6000. Stretching the keys with the slide would change its speed.
    EXPECT_NEAR(way.GetValueAtTime(3000).x, 0.5, 0.01);
    EXPECT_EQ(way.GetValueAtTime(6000).x, 1);
}

TEST_F(SlideShow, SentencesAndSongsThatEndEarlierKeepTheirLengthsWithAnotherDuration) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("песня"));
    for (const bool isSong : {false, true}) {
        // The part plays the file from a given time on, so the in point is set before the span,
        // which keeps it. The file has 60'000 ms, so there would be more sound to play after each
        // part.
        const auto cut = [&](const char* name, int64_t start, int64_t from, int64_t length) {
            MVAudioSource file(isSong ? "/песня.wav" : "/речь.wav", 1000, isSong ? 2 : 1, 60'000);
            MVObject& part = Composition().AppendChild(file.CreateObject());
            part.SetName(name);
            part.inPoint = from;
            SetTimeSpan(part, start, start + length);
        };
        cut("до", isSong ? 0 : 4200, 0, 4000);
        // The two parts have a pause between them: 8200 to 12'200 for the speech and 4000 to 8000
        // for the song. It must return as it was; the first part may not grow into it when the
        // show gets longer again.
        cut("после", isSong ? 8000 : 12'200, 8000, isSong ? 8000 : 3000);
        const std::string before = times();
        for (const int64_t duration : {4000, 16'000}) {
            ChangeCompositionDuration(session, Composition().Serial(), duration);
        }
        EXPECT_EQ(times(), before) << isSong;
        for (const char* name : {"до", "после"}) Composition().DeleteObject(*find(name));
    }
}

TEST_F(SlideShow, ASongThatWasCutSinceTheShowGotShorterEndsThere) {
    session.showsStoryboard = true;
    ChangeCompositionDuration(session, Composition().Serial(), 10'000);
    // The song was cut at 10'000 with the show, and then the user's cut ends it at 6000. The later
    // end no longer counts for it, or it would sound together with the one that follows; that one
    // now lasts until the end of the show.
    find("песня")->duration = 6000;
    Composition().AppendChild(MVAudioSource("/другая.wav", 1000, 2, 60'000).CreateObject());
    SetTimeSpan(*find("другая"), 6000, 10'000);
    ChangeCompositionDuration(session, Composition().Serial(), 16'000);
    EXPECT_EQ(find("песня")->GetEnd(), 6000);
    EXPECT_EQ(find("другая")->GetEnd(), 16'000);
}

TEST_F(SlideShow, LastsAsLongAsTheUserSays) {
    session.showsStoryboard = true;
    // The last photo follows the end of the show only while that is behind its start at 12'000. At
    // 11'000 it lies outside and keeps the end it had, such as 14'000, and it gets the new end
    // when the show is longer again.
    const struct {
        int64_t duration, lastPhoto;
    } changes[] = {{20'000, 20'000}, {14'000, 14'000}, {11'000, 14'000}, {14'000, 14'000},
                   {17'000, 17'000}, {15'000, 15'000}, {11'000, 15'000}, {18'000, 18'000}};
    for (const auto& [duration, lastPhoto] : changes) {
        ChangeCompositionDuration(session, Composition().Serial(), duration);
        EXPECT_EQ(Composition().duration, duration);
        EXPECT_EQ(find("c")->GetEnd(), 12'000);
        EXPECT_EQ(find("d")->GetEnd(), lastPhoto);
        EXPECT_EQ(find("титул")->GetEnd(), duration);
        // The file of the song is 17'000 ms long, so the song ends there even in a show of 18'000
        // or 20'000 ms.
        EXPECT_EQ(find("песня")->GetEnd(), std::min<int64_t>(duration, 17'000));
    }
}

TEST_F(SlideShow, IsAsBeforeIfItWasTooShortForAWhile) {
    session.showsStoryboard = true;
    Add<MVObjectText>("дата", 0, 4000);
    const std::string before = times();
    // Each round cuts the show at another full second and makes it 16'000 ms long again. Nothing
    // is undone in between, so a loss in one round would show in all the following ones. The cuts
    // fall on starts of slides, within them and within the captions.
    for (int64_t shorter = 1000; shorter < 16'000; shorter += 1000) {
        for (const int64_t duration : {shorter, int64_t{16'000}})
            ChangeCompositionDuration(session, Composition().Serial(), duration);
        EXPECT_EQ(times(), before) << shorter;
        EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000)) << shorter;
    }
}

TEST_F(SlideShow, GetsLongerThoughSomethingWithoutLengthIsAtItsEnd) {
    session.showsStoryboard = true;
    // Its start and its end are the same, so there is no length that could be stretched or
    // compared with others. The duration must still become what was asked for.
    Add<MVObjectShape>("пусто", 16'000, 16'000);  // from a damaged file
    ChangeCompositionDuration(session, Composition().Serial(), 20'000);
    EXPECT_EQ(Composition().duration, 20'000);
}

// Otherwise the other composition would only show its start.
TEST_F(SlideShow, IsSeenUntilItsEndWhereItIsNested) {
    auto& compositions = session.GetProject().compositions;
    auto& film = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 60'000, 30));
    // The second round plays the show backwards at twice the speed. Shortening a and giving it its
    // old length again must leave the nested object at its start, with its full duration and
    // without an in point.
    for (const double speed : {1.0, -2.0}) {
        MVObject& shown = film.AppendChild(std::make_unique<MVObjectComposition>(&Composition()));
        shown.speed = speed;
        SetTimeSpan(shown, 5000, 5000 + shown.GetFullDuration());
        for (const double length : {1000, 4000}) {
            EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), length), LResult::Done);
        }
        EXPECT_EQ(shown.GetStart(), 5000) << speed;
        EXPECT_EQ(shown.duration, shown.GetFullDuration()) << speed;
        EXPECT_EQ(shown.inPoint, 0) << speed;
    }
}

// Who drags a bar out to the left in the timeline hides its beginning.
TEST_F(SlideShow, WhatBeginsBeforeItHasASlide) {
    for (const bool isPhoto : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = 4000;
        MVObject& first = isPhoto ? Composition().AppendChild(photo_.CreateObject())
                                  : Composition().AppendChild(std::make_unique<MVObjectText>());
        // The object begins 500 ms before the show. Its slide must start at 0 and not at -500, and
        // the new photo must come at 4000, where the first one ends.
        SetTimeSpan(first, -500, 4000);
        if (isPhoto) first.GetTransform().GetPosition().AddKeyAtTime(0);
        PlaceNewPhoto();
        EXPECT_THAT(starts(), ElementsAre(0));
        EXPECT_EQ(first.GetEnd(), 4000);
        EXPECT_EQ(added_[0]->GetStart(), 4000);
    }
}

// Made smaller, and put together in the timeline
TEST_F(SlideShow, PhotosOfACollageHaveOneSlide) {
    for (const char* const name : {"a", "b", "c"}) find(name)->GetTransform().GetScale().constant = {0.1, 0.1};
    // Although they are only a tenth of their size, these photos have slides of their own, and so
    // d can move before them. They begin 4000 ms later after that, which is why the times below
    // lie between 4000 and 8000.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);  // they are photos all the same
    SetTimeSpan(*find("b"), 5000, 8000);
    SetTimeSpan(*find("c"), 6000, 8000);
    find("a")->duration = 4000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_EQ(find("a")->duration, 4000) << times();
    // The three photos now share the slide from 4000 to 8000. When it moves to the front, c keeps
    // its delay of 2000 ms after a, and a isn't cut where the others appear.
    EXPECT_EQ(find("c")->GetStart(), 2000) << times();
}

TEST_F(SlideShow, UprightPhotosThatComeOneAfterTheOtherShareASlide) {
    for (const int64_t wait : {0, 500}) {
        MVImageSource upright{FormatString("/%d.png", wait), LImageFormat(PixelBGR24, 720, 1280)};
        MVObject& photo = Composition().InsertChild(0, upright.CreateObject());
        SetTimeSpan(photo, 4000 + wait, 8000);
        // One photo is in the left half and the other in the right, and the second comes 500 ms
        // later. Neither hides the other, so they make up one page, with and without b behind
        // them.
        photo.GetTransform().GetPosition().constant = {wait == 0 ? -0.5 : 0.5, 0};
    }
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 4U) << "in front of another one";
    Composition().DeleteObject(*find("b"));
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 4U);
}

// In the timeline, the first photo got a later end, which the second one hides. Another photo is needed there only if
// that comes in over it.
TEST_F(SlideShow, APhotoGoesOnBehindOneThatFliesIn) {
    for (const bool fliesIn : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = 15'000;
        for (const int64_t start : {0, 5000, 10'000}) {
            MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
            photo.SetName(FormatString("%d", start));
            // The first photo ends at 6000, but the second one begins in front of it at 5000.
            // These last 1000 ms are hidden unless the second one moves.
            SetTimeSpan(photo, start, start + (start == 0 ? 6000 : 5000));
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
        }
        if (fliesIn) find("5000")->GetTransform().GetPosition().SetKeyAtTime({0.1, 0}, 1000);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("10000"), SlideOf("5000")), LResult::Done);
        EXPECT_EQ(find("5000")->GetStart(), 10'000);
        // The photo that is now before the one flying in has to go on for 1000 ms, until that has
        // arrived, because the edge of the frame would be empty otherwise. If nothing moves, it
        // ends at 10'000, where the next begins.
        EXPECT_EQ(find("10000")->GetEnd(), fliesIn ? 11'000 : 10'000);
        EXPECT_EQ(Composition().GetVisibleObjectsAt(10'500).back(), find("5000")) << times();
    }
}

TEST_F(SlideShow, PhotosFromTheTimelineBehindDrawnSlidesHaveTheirOwn) {
    Composition().RemoveChildren();
    Add<MVObjectShape>("лиса", 0, 1000);
    // The first call makes the fox a slide and the second adds one, so the drawn slides begin at 0
    // and 1000. The photos behind them have no keys, and each has a slide only because of its
    // start.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Composition().duration = 10'000;
    for (const int64_t start : {2000, 6000})
        SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), start, start + 4000);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 6000));
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    // One drawn slide of 1000 ms is gone, so the fox ends at 1000 and both photos come 1000 ms
    // earlier.
    EXPECT_EQ(times(), "лиса 0-1000 d 1000-5000 d 5000-9000 ");
}

// In the timeline, the last photo got an earlier end, or the show got longer for its music.
TEST_F(SlideShow, EmptyTimeStaysAtTheEnd) {
    find("d")->duration = 3000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("d")), (MVTimeSpan{8000, 11'000}));
    // The photo d lasts 3000 ms and leaves c to begin at 11'000. There, c goes on until its words
    // end, which takes 4600 ms instead of its 4000.
    EXPECT_EQ(GetTimeSpan(*find("c")), (MVTimeSpan{11'000, 15'600}));
    EXPECT_EQ(Composition().duration, 16'000);
    PlaceNewPhoto();
    // A new photo comes after the 4000 ms of c, at 11'000 + 4000, and not after the empty time at
    // the end of the show.
    EXPECT_EQ(added_[0]->GetStart(), 15'000);
}

TEST_F(SlideShow, ADrawingThatMovesUntilTheLastPhotoEndsBeginsNoSlideThere) {
    Composition().DeleteObject(*find("песня"));
    Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 2, 60'000).CreateObject());
    Composition().duration = 60'000;
    // The last key is at the end of the last photo, in a show that goes on for 44'000 ms. If it
    // started a slide, the new photo would come after that and leave a gap.
    for (const double time : {0.0, 16'000.0})
        find("титул")->GetTransform().GetPosition().SetKeyAtTime({time / 16'000, 0}, time);
    PlaceNewPhoto();
    EXPECT_EQ(added_[0]->GetStart(), 16'000);
}

// The show got longer for its music. On the last slide, the user draws something instead of its photo.
TEST_F(SlideShow, ADrawingFillsTheSlideOfADeletedPhotoInALongShow) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    Composition().duration = 90'000;
    Add<MVObjectShape>("круг", 12'000, 16'000);
    DeleteObjects(session, {find("d")->Serial()}, "");
    // The slide of the deleted photo has the index 4. The circle must last as long as that slide,
    // 10'000 ms, and not as the rest of the show, which goes on until 90'000.
    EXPECT_EQ(SetSlideLength(task, session, 3 + 1, 10'000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("круг")), (MVTimeSpan{12'000, 22'000})) << times();
}

// In the timeline, its bar was stretched to the left for the fade, and perhaps that of the last photo to the right.
TEST_F(SlideShow, ACrossfadeMayBeginBeforeTheOldStartOfThePhoto) {
    DeleteObjects(session, {find("подпись")->Serial()}, "Удалить объект");
    for (const int64_t rest : {0, 1000}) {
        MVEdit edit(session, "Изменить длительность");
        // The bars are changed within an edit, so that the Undo at the end of the loop can take
        // this back. Each round needs two steps: one for the length of the slide and one for this
        // edit.
        edit.ChangeComposition();
        find("a")->duration = 4000 + rest;
        MVObject& photo = *find("b");
        photo.inPoint = -1000;
        photo.duration = 5000;
        // This takes 1000 ms off both key times. With the line below, the fade lasts from -1000 to
        // the rest, so it begins at 3000 in the show, and a is below it until it ends.
        opacity().MapKeyTimes(1000, 1);
        opacity().RetimeKey(opacity().Keys()[1], static_cast<double>(rest));
        edit.End();
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("c") - 1, 2000), LResult::Done);
        // The second slide of b gets another length, but the photo still begins at 3000 and fades
        // in at the same times: its beginning lies before its slide and must not be stretched or
        // cut.
        EXPECT_EQ(photo.GetStart(), 3000);
        EXPECT_EQ(opacity().CopyKeyTimes(), (std::vector<double>{-1000, static_cast<double>(rest)}));
        for (int i = 0; i < 2; ++i) session.Undo();
    }
}

TEST_F(SlideShow, NoDetailIsNearlyGoneWhenItsPhotoGetsShorter) {
    session.showsStoryboard = true;
    const MVSerial photo = find("c")->Serial();
    SetObjectDuration(session, photo, 15'000);
    for (const double time : {0, 5000, 10'000})
        find("c")->GetTransform().GetPosition().SetKeyAtTime({time / 20'000, 0}, time);
    SetObjectDuration(session, photo, 13'000);
    // The last detail begins 10'000 ms after the start of c and has 3000 ms left. That is enough,
    // so the others keep their times, and d follows at 8000 + 13'000.
    EXPECT_THAT(starts(), testing::IsSupersetOf({8000, 13'000, 18'000, 21'000})) << "the last one is long enough";
    session.Undo();
    SetObjectDuration(session, photo, 10'500);
    // With 10'500 ms, the last detail would have only 500. The three share the time evenly
    // instead, with 3500 ms each: 8000, 11'500 and 15'000, and then d at 18'500.
    EXPECT_THAT(starts(), testing::IsSupersetOf({8000, 11'500, 15'000, 18'500}));
}

// Who drops photos in the timeline and only pulls their starts gets these.
TEST_F(SlideShow, PhotosThatAllLastUntilTheEndMoveOneByOne) {
    const auto addPhotos = [&](int64_t duration = 30'000) {
        Composition().RemoveChildren();
        Composition().duration = duration;
        for (const char* const name : {"0", "1", "2", "3", "4"}) {
            MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
            photo.SetName(name);
            // The digit in the name gives the start: photo 3 begins at 18'000. Each one is in
            // front of those before and hides them until the end at 30'000, so what is seen
            // changes every 6000 ms.
            SetTimeSpan(photo, 6000 * (name[0] - '0'), 30'000);
        }
    };
    addPhotos();
    for (const double time : {0, 1000}) find("1")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 5U) << "others have no keys";
    addPhotos();
    for (MVObject& photo : Composition().Objects()) {  // all but the last one zoom
        MVPointParameter& scale = photo.GetTransform().GetScale();
        scale.constant = {1.8, 1.8};  // fills the frame
        if (photo.GetName() == "4") continue;
        // The scale goes from 1.8 to 1.8 * 1.6 = 2.88, so these photos are larger than the frame
        // at all times. The last one has no keys.
        for (const double time : {0, 6000}) scale.SetKeyAtTime(scale.constant * (1 + time / 10'000), time);
    }
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 5U) << "they reach beyond the frame";
    const auto listShown = [&] {
        std::string names;
        // This takes the rearmost object 3000 ms after the start of each slide. While photos still
        // last until the end below others, the first one would be found each time, so the expected
        // order also shows that they have got ends of their own.
        for (const double start : starts())
            names += Composition().GetVisibleObjectsAt(RoundToInteger(start) + 3000).back()->GetName();
        return names;
    };
    for (const int64_t duration : {30'000, 36'000}) {  // or a song goes on behind them
        addPhotos(duration);
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        // The same move is made in each round: it swaps the second and the third photo, and then
        // swaps them back. In the second pass the show is 6000 ms longer than its photos.
        for (const char* const shown : {"01234", "02134", "01234"}) {
            EXPECT_EQ(listShown(), shown);
            EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
        }
    }

    Composition().RemoveChildren();  // a film is trimmed, and there are captions
    Composition().duration = 22'000;
    for (const int64_t start : {0, 6000, 12'000, 16'000}) {
        const bool isFilm = start == 12'000;
        auto photo =
            isFilm ? MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject() : photo_.CreateObject();
        // The film ends at 16'000, where the last photo begins, while the others last until 22'000
        // behind it. The lengths on screen are 6000, 6000, 4000 and 6000.
        SetTimeSpan(Composition().InsertChild(0, std::move(photo)), start, isFilm ? 16'000 : 22'000);
    }
    Composition().InsertChild(0, std::make_unique<MVObjectText>("титр")).duration = 2500;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const std::vector<double> before = starts();
    EXPECT_EQ(before, (std::vector<double>{0, 6000, 12'000, 16'000}));
    EXPECT_EQ(MoveSlide(task, session, 0, 3), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 3, 0), LResult::Done);
    EXPECT_EQ(starts(), before);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    // Without the first photo, the others follow at 0, 6000 and 6000 + 4000: the film kept its
    // 4000 ms.
    EXPECT_EQ(starts(), (std::vector<double>{0, 6000, 10'000}));
}

TEST_F(SlideShow, APhotoThatLastedUntilTheEndBelowOthersGetsTheLengthThatIsTyped) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 18'000;
    for (const int64_t start : {0, 4000, 11'000})
        SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, 18'000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Object(2) is the photo that was inserted first. It lasts until 18'000 but is only seen for
    // 4000 ms. The typed length is the time on screen, so the next one moves from 4000 to 6000 and
    // keeps its own 7000 ms.
    SetObjectDuration(session, Object(2).Serial(), 6000);
    EXPECT_EQ(starts(), (std::vector<double>{0, 6000, 13'000}));
}

TEST_F(SlideShow, PhotosThatAllBeginAtOnceHaveSlidesWhenTheyAreSeen) {
    for (const bool isNarrow : {false, true}) {  // then all are seen at once
        Composition().RemoveChildren();
        Composition().duration = 18'000;
        // The photo with the longest time is inserted first and so lies at the back. When a
        // shorter one ends, the one behind it appears, at 6000 and at 12'000.
        for (const int64_t end : {18'000, 12'000, 6000}) {
            MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
            photo.duration = end;
            photo.GetTransform().GetScale().constant = {1.8, 1.8};  // it fills the frame
            // The widths are 1.8, 1.5 and 1.2 from the back to the front. Each photo shows beside
            // the one in front of it from the beginning, so nothing new appears later and there is
            // only one slide.
            if (isNarrow) photo.GetTransform().GetScale().constant.x = 0.9 + static_cast<double>(end) / 20'000;
        }
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        EXPECT_EQ(starts(), isNarrow ? std::vector<double>{0} : (std::vector<double>{0, 6000, 12'000}));
    }
}

TEST_F(SlideShow, PhotosThatAllLastUntilTheEndHaveLengthsOfTheirOwn) {
    session.showsStoryboard = true;
    for (const char* const name : {"титул", "подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    for (const char* const name : {"b", "c", "d"}) Composition().MoveInOrder({find(name)}, Object(0), false);
    // Each photo lasts until 16'000 below the next ones, for example 12'000 ms for b.
    for (const char* const name : {"a", "b", "c"}) find(name)->duration = 16'000 - find(name)->GetStart();
    SetObjectDuration(session, find("a")->Serial(), 6000);
    // The photo a lasts 6000 ms, of which the last 1000 are below the fade of b. That is why b
    // begins at 5000 and not at 6000, with the others 4000 ms after each other.
    EXPECT_THAT(starts(), testing::IsSupersetOf({0, 5000, 9000, 13'000})) << times();
    session.Undo();

    session.SetCurrentTime(9000);
    DeleteObjects(session, {find("c")->Serial()}, "");
    MVEdit edit(session, "");
    const MVObject& added = ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    // The new photo gets the time in which the old one was seen, from 8000 to 12'000, although
    // that lasted until 16'000 below d.
    EXPECT_EQ(GetTimeSpan(added), (MVTimeSpan{8000, 12'000}));
}

TEST_F(SlideShow, AnAddressIsOneAgainWhenTheLastPhotoReturnsBelowIt) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    Add<MVObjectText>("адрес", 16'600, 30'000);
    for (const int64_t start : {0, 10'000}) {
        photo_.path += '+';
        SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), start, start + 10'000);
    }
    for (const double time : {0, 10'000})
        Object(2).GetTransform().GetScale().SetKeyAtTime({1 + time / 20'000, 1}, time);
    // The photo below the address goes to the front and back again. The address starts in the
    // middle of this photo and goes on for 10'000 ms after it, so the first move may divide it;
    // after the second, it must be one object with its old times.
    for (const auto& [from, to] : {std::pair(1, 0), {0, 1}})
        EXPECT_EQ(MoveSlide(task, session, from, to), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("адрес")), (MVTimeSpan{16'600, 30'000})) << times();
}

TEST_F(SlideShow, APhotoIsStillSeenThroughTheNextOneOrBesideIt) {
    for (const bool isBeside : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = 24'000;
        for (const int64_t start : {0, 6000, 12'000}) {
            MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
            SetTimeSpan(photo, start, start == 0 ? 6000 : 24'000);
            photo.GetTransform().GetScale().constant = {1.8, 1.8};  // it fills the frame
        }
        MVTransform& next = Object(0).GetTransform();
        // The last photo either leaves a strip free at the sides or is half transparent. In both
        // cases the one before it can still be seen, so this one must not be cut where the last
        // one begins.
        isBeside ? next.GetScale().constant.x = 1.3 : next.GetOpacity().constant = 0.5;
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
        EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 10'000}));
        // The show becomes 2000 ms shorter, so its end is at 22'000. The photo that shows through
        // has to last about that long, with a margin of 100 ms.
        EXPECT_GT(Object(1).GetEnd(), 21'900) << isBeside;
    }
}

TEST_F(SlideShow, ABackgroundBesideUprightPhotosStaysBehindAll) {
    for (const bool hasTitle : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = 20'000;
        if (hasTitle) Add<MVObjectText>("титул", 0, 5000);
        MVImageSource upright("/upright.png", LImageFormat(PixelBGR24, 720, 1280));
        // The upright photos follow each other every 5000 ms from the start or from the end of the
        // title. They leave the sides of the frame free, where the paper behind them is seen.
        for (int start = hasTitle ? 5000 : 0; start < 20'000; start += 5000) {
            MVObject& photo = Composition().InsertChild(0, upright.CreateObject());
            SetTimeSpan(photo, start, start + 5000);
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
        }
        MVObject& paper = Composition().AppendChild(photo_.CreateObject());
        paper.GetTransform().GetScale().constant = {1.8, 1.8};
        paper.duration = 20'000;
        EXPECT_EQ(SetSlideLength(task, session, 1, 7000), LResult::Done);
        // The paper lies behind all slides and isn't the photo of one of them. When one gets 2000
        // ms longer, the paper must span the whole show again: 20'000 + 2000.
        EXPECT_EQ(GetTimeSpan(paper), (MVTimeSpan{0, 22'000})) << times();
    }
}

// Such as screenshots of windows, among photos or not
TEST_F(SlideShow, PhotosWithTransparentCornersHaveSlidesOfTheirOwn) {
    MVImageSource window("/window.png", LImageFormat(PixelBGRA32, 1280, 720));
    // The format has an alpha channel, so the image may let others through. In the first round
    // there is one such image among photos, in the second there are only these; each of them still
    // has a slide and doesn't count as something in front of the one below.
    for (const int windows : {1, 4}) {
        Composition().RemoveChildren();
        Composition().duration = 24'000;
        for (int i = 0; i < 4; ++i) {
            auto photo = i < windows ? window.CreateObject() : photo_.CreateObject();
            SetTimeSpan(Composition().InsertChild(0, std::move(photo)), 6000 * i, 24'000);
        }
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
        EXPECT_EQ(starts(), (std::vector<double>{0, 6000, 12'000}));
        // One photo goes with its slide. With three objects left, none was divided and none stayed
        // behind hidden.
        EXPECT_EQ(Composition().ListObjects().size(), 3U) << times();
    }
}

TEST_F(SlideShow, NewPhotosTakeThePlaceOfAllThatWereDeleted) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    // The show goes on without pictures for 44'000 ms. The new photos must begin at 0 and take
    // 5000 ms each, and not spread over this time.
    Composition().duration = 60'000;  // as long as its song
    EditInTimeline();
    for (const bool hasTitle : {true, false}) {
        if (!hasTitle) Composition().DeleteObject(*find("титул"));
        for (const char* const name : {"подпись", "a", "b", "c", "d"})
            DeleteObjects(session, {find(name)->Serial()}, "Удалить объект");
        added_.clear();
        for (int i = 0; i < (hasTitle ? 1 : 3); ++i) added_.push_back(photo_.CreateObject());
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added_);
        // The boolean stands for the index: the new photo comes to 1, behind the title, or to 0 if
        // there is none.
        EXPECT_EQ(place, hasTitle);
        EXPECT_EQ(added_[0]->GetStart(), 0);
        EXPECT_EQ(added_.back()->GetEnd(), hasTitle ? 5000 : 15'000);
        UndoAll();
    }
}

TEST_F(SlideShow, APhotoFillsTheSlideFromWhichACopyWasDeleted) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The copy was alone on its slide from 16'000 to 20'000. The slide stays empty and the show
    // keeps its length, and the next photo comes there instead of after it, with its own 5000 ms.
    DeleteObjects(session, {find("d 1")->Serial()}, "");
    EXPECT_EQ(Composition().duration, 20'000);
    const size_t place = PlaceNewPhoto();
    EXPECT_EQ(GetTimeSpan(Composition().InsertChild(place, std::move(added_[0]))), (MVTimeSpan{16'000, 21'000}));
    EXPECT_EQ(starts().size(), 6U);
}

TEST_F(SlideShow, EffectsStayAsFastAsTheFirstPartOfTheirPhoto) {
    MVEffect& blur = find("d")->GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    // The first parameter of the effect is used as a number. The cast isn't checked, so it depends
    // on the order of the parameters in this type of effect.
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    radius.SetKeyAtTime(5, 0);
    radius.SetKeyAtTime(0, 1000);
    Add<MVObjectShape>("луч", 12'000, 13'000);  // divides its slide
    for (const int time : {0, 1000}) find("луч")->GetTransform().GetPosition().SetKeyAtTime({time / 1e3, 0}, time);
    // The shape divides d at 13'000, and the first part shrinks from 1000 to 500 ms. The effect
    // ended together with that part, so its last key goes to 500, and moving another slide must
    // not change it again.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 500), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    EXPECT_THAT(radius.CopyKeyTimes(), ElementsAre(0, 500));
}

// On a longer one, they have their times again.
TEST_F(SlideShow, EffectsReachTheirLastKeyOnAShorterSlide) {
    MVObject& photo = *find("c");
    MVEffect& blur = photo.GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    radius.SetKeyAtTime(5, 0);
    radius.SetKeyAtTime(0, 3000);
    // The key stays at 3000 while the slide is at least that long. At 2000 it would lie beyond the
    // end, so it comes to the end of the slide, and at 5000 it has its old time again. The slides
    // are changed one after the other without Undo.
    for (const auto& [length, last] : {std::pair(3500, 3000), {3000, 3000}, {5000, 3000}, {2000, 2000}, {5000, 3000}}) {
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), length), LResult::Done);
        EXPECT_THAT(radius.CopyKeyTimes(), ElementsAre(0, last));
    }
}

TEST_F(SlideShow, EffectsHaveTheirTimesAgainThoughTheirSlideWasShortMeanwhile) {
    session.showsStoryboard = true;
    MVEffect& blur = find("d")->GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    for (const double time : {1200, 2000})
        static_cast<MVNumberParameter&>(*blur.GetChildren()[0]).SetKeyAtTime(time, time);
    // Two ways lead to the same end of d: the length of its slide, and the duration of the show.
    // The first one takes a length, so the start of 12'000 is subtracted.
    const std::function<void(int64_t)> setEnd[] = {
        [&](int64_t end) {
            EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), static_cast<double>(end - 12'000)), LResult::Done);
        },
        [&](int64_t end) { ChangeCompositionDuration(session, Composition().Serial(), end); },
    };
    // At 12'500 both keys are beyond the end, and at 14'000 the last one lies exactly on it.
    // Afterwards the end is at 15'500, and both must be at 1200 and 2000 again.
    for (const auto& [set, shorter] : {std::pair(setEnd[0], 12'500), {setEnd[0], 14'000}, {setEnd[1], 12'500}}) {
        for (const int64_t end : {shorter, 15'500}) set(end);
        // The parameter is looked up in each round, because UndoAll at the end of the loop brings
        // back an earlier state.
        const auto& radius = static_cast<MVNumberParameter&>(*find("d")->GetEffects().Effects()[0].GetChildren()[0]);
        EXPECT_THAT(radius.CopyKeyTimes(), ElementsAre(1200, 2000)) << shorter;
        EXPECT_EQ(Composition().duration, 15'500);
        UndoAll();
    }
}

TEST_F(SlideShow, APhotoThatBlursAtItsEndDoesSoWhateverItsLength) {
    MVEffect& blur = find("c")->GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    // The blur grows from 3000 to 4000 ms, until the photo ends. An effect that ends with its
    // photo keeps its distance to the end: at 7000 ms, its keys are at 6000 and 7000.
    for (const double value : {0, 1}) radius.SetKeyAtTime(value, 3000 + 1000 * value);
    for (const double length : {7000, 2500, 4000}) {
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), length), LResult::Done);
        EXPECT_THAT(radius.CopyKeyTimes(), ElementsAre(length - 1000, length));
    }
    // Both keys now have the same value, so nothing changes between them any more and the effect
    // isn't tied to the end. The keys then keep their times on the longer slide.
    radius.Keys()[0].value = 1;  // it has got blurred before, and stays so
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 7000), LResult::Done);
    EXPECT_THAT(radius.CopyKeyTimes(), ElementsAre(3000, 4000));
}

TEST_F(SlideShow, WhatGrowsOnEachOfTwoSlidesDoesSoOnceOnALongerOne) {
    Composition().RemoveChildren();
    Composition().duration = 3000;
    Add<MVObjectShape>("река", 0, 3000);
    MVEffect& blur = find("река")->GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    for (const double value : {0, 1}) radius.SetKeyAtTime(value, 2000 * value);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 1, 2500), LResult::Done);
    // The river grows on the second slide as it did on the first. That one begins at 3000, so at
    // 4000 it is half way through its 2000 ms, since the slide of 2500 is long enough for them.
    EXPECT_EQ(radius.GetValueAtTime(4000), 0.5) << "there is time enough";
    PlaceNewPhoto(1);
    Composition().InsertChild(0, std::move(added_[0]));
    EXPECT_EQ(SetSlideLength(task, session, 0, 6000), LResult::Done);
    // The first slide is now 6000 ms long, and the second one lies behind a photo. The growth that
    // belongs to the second must not happen again on the first, so the value stays 1 after 2000.
    for (const double time : {2000, 3500, 5900}) EXPECT_EQ(radius.GetValueAtTime(time), 1) << time;
}

TEST_F(SlideShow, WhatComesAndGoesOnASlideStillDoesSoOnAShorterOne) {
    Composition().RemoveChildren();
    Composition().duration = 1000;
    Add<MVObjectShape>("река", 0, 1000);
    MVEffect& blur = find("река")->GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The value rises to 1 in the middle of the slide and falls to 0 by its last millisecond. On
    // 400 ms instead of 1000, the peak comes at 500 * 0.4 = 200, with 0.5 at 100 and 300. The key
    // at 999 is why the check allows 0.02.
    for (const auto& [time, value] : {std::pair(0, 0), {500, 1}, {999, 0}}) radius.SetKeyAtTime(value, time);
    EXPECT_EQ(SetSlideLength(task, session, 0, 400), LResult::Done);
    for (const auto& [time, value] : {std::pair(100, 0.5), {200, 1}, {300, 0.5}})
        EXPECT_NEAR(radius.GetValueAtTime(time), value, 0.02) << time;
}

TEST_F(SlideShow, OtherWordsAreWrittenAfterTheSameTimeOnALongerSlide) {
    Add<MVObjectText>("цена", 12'000, 16'000);
    auto& words = static_cast<MVObjectText&>(*find("цена")).GetText();
    // AddKeyAtTime returns the key, and each one gets another text. The last is at the end of the
    // slide, and even this one stays at 4000 when the slide lasts 6000, because the words change
    // after a fixed time.
    for (const double time : {0, 2100, 4000}) words.AddKeyAtTime(time).value.SetText(std::to_string(time));
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 6000), LResult::Done);
    EXPECT_THAT(words.CopyKeyTimes(), ElementsAre(0, 2100, 4000));
}

TEST_F(SlideShow, WhatChangesBeforeTheFirstSlideStillDoesSo) {
    Composition().RemoveChildren();
    Composition().duration = 10'000;
    Add<MVObjectShape>("река", 0, 10'000);
    MVObject& river = *find("река");
    MVEffect& blur = river.GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    for (const double value : {0, 1, 2}) radius.SetKeyAtTime(value, 2000 * value);
    // The first key of the position starts the first slide, at 5000. The time before it belongs to
    // no slide, and in it the blur goes from 0 to 2.
    for (const double time : {5000, 6000, 8000, 9000}) river.GetTransform().GetPosition().SetKeyAtTime({time, 0}, time);
    const std::function<void()> changes[] = {
        [&] { (void)SetSlideLength(task, session, 1, 3000); }, [&] { (void)DuplicateSlide(task, session, 1); },
        [&] { (void)MoveSlide(task, session, 3, 1); },         [&] { (void)MoveSlide(task, session, 2, 0); },
        [&] { (void)DeleteSlide(task, session, 0); },
    };
    for (const auto& change : changes) {
        // The changes aren't undone, so each works on the result of those before. Whatever happens
        // to the slides, the blur is time / 2000 until 4000, and the first slide begins at 5000.
        change();
        for (const double time : {0, 1000, 2000, 3000, 4000}) EXPECT_EQ(radius.GetValueAtTime(time), time / 2000);
        EXPECT_EQ(starts().front(), 5000);
    }
}

// Its last key lies where its slide ends, as the time marker snaps there.
TEST_F(SlideShow, WhatMovesOverAPhotoGoesOnDoingSo) {
    session.showsStoryboard = true;
    // The lambdas find their slides when they are called, not when the list is made. This matters
    // because the order of the photos changes from one to the next.
    const std::function<void()> changes[] = {
        [&] { (void)MoveSlide(task, session, SlideOf("d"), 0); },
        [&] { (void)MoveSlide(task, session, SlideOf("d"), SlideOf("c")); },
        [&] { (void)DeleteSlide(task, session, SlideOf("c")); },
        [&] { Composition().InsertChild(PlaceNewPhoto(), std::move(added_[0])); },
    };
    MVObject &caption = *find("подпись"), &photo = *find("d");
    for (const auto& change : changes) {
        // The caption is put onto d again in each round, with new keys that last exactly as long
        // as the photo. After the change it must begin with the photo and still arrive at 0.5 at
        // its end.
        SetTimeSpan(caption, photo.GetStart(), photo.GetEnd());
        MVPointParameter& position = caption.GetTransform().GetPosition();
        position.RemoveKeys();
        position.SetKeyAtTime({0, 0}, 0);
        position.SetKeyAtTime({0.5, 0}, 4000);
        change();
        EXPECT_EQ(caption.GetStart(), photo.GetStart());
        EXPECT_EQ(position.GetValueAtTime(4000).x, 0.5);
    }
}

TEST_F(SlideShow, APhotoOnWhichSomethingMovesAndGrowsIsMovedAsAWhole) {
    MVObject& caption = *find("подпись");
    SetTimeSpan(caption, 12'000, 16'000);
    // The caption has keys at 13'000 and 15'000 for both position and scale, and so could divide
    // the slide of d into poses. The photo must move with all of its 4000 ms, and the caption with
    // it.
    for (const double time : {1000, 3000}) {
        caption.GetTransform().GetPosition().SetKeyAtTime({time / 5000, 0}, time);
        caption.GetTransform().GetScale().SetKeyAtTime({time / 3000, time / 3000}, time);
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("d")), (MVTimeSpan{0, 4000}));
    EXPECT_EQ(GetTimeSpan(caption), (MVTimeSpan{0, 4000}));
}

TEST_F(SlideShow, WhatMovesOverAllPhotosArrivesBeforeANewOne) {
    MVPointParameter& position = find("титул")->GetTransform().GetPosition();
    position.SetKeyAtTime({0, 0}, 0);
    position.SetKeyAtTime({0.3, 0}, 12'000);
    position.SetKeyAtTime({0.5, 0}, 16'000);
    PlaceNewPhoto();
    // The last key was at the end of the show, and the new photo comes right behind it. The title
    // has to be at 0.5 when that begins, and not slow down to arrive with the new end.
    EXPECT_EQ(position.GetValueAtTime(16'000).x, 0.5);
}

TEST_F(SlideShow, WhatMovesOverAPhotoGoesOnWithoutThat) {
    session.showsStoryboard = true;
    MVPointParameter& position = find("титул")->GetTransform().GetPosition();
    // The title moves over all photos at a steady speed, and its keys aren't on the starts of
    // slides. Deleting b leaves its slide in place with the caption, so no time changes and no key
    // may move.
    for (const double time : {0, 6000, 13'000}) position.SetKeyAtTime({time / 16'000, 0}, time);
    const std::vector<double> before = position.CopyKeyTimes();
    DeleteObjects(session, {find("b")->Serial()}, "x");  // its caption stays
    EXPECT_EQ(position.CopyKeyTimes(), before);
}

// It was changed on the first slide alone, and a photo comes behind that.
TEST_F(SlideShow, APartOfWhatMovesKeepsItsWayBeforeANewPhoto) {
    session.showsStoryboard = true;
    MVObject& part = *find("титул");
    part.duration = 4000;
    // The flag marks the title as one that was on all slides, though it now ends at 4000 with the
    // first photo. It therefore goes on over the new photo, but still reaches 0.5 at 4000 and not
    // later.
    part.flags |= kWasOnAll;
    part.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 0);
    part.GetTransform().GetPosition().SetKeyAtTime({0.5, 0}, 4000);
    PlaceNewPhoto(SlideOf("b"));
    EXPECT_GT(part.GetEnd(), 4000);
    EXPECT_EQ(part.GetTransform().GetPosition().GetValueAtTime(4000).x, 0.5);
}

TEST_F(SlideShow, WhatChangesAtOnceAtTheEndOfAPhotoStillDoesSoWhenThatGetsLonger) {
    session.showsStoryboard = true;
    MVNumberParameter& look = find("титул")->GetTransform().GetOpacity();
    // The title is gone for the last 30 ms of b and returns when c begins. These two keys belong
    // to the end of the photo: when this is 500 ms later, the value must still be 0 at 8470 and 1
    // at 8500.
    for (const auto& [time, value] : {std::pair{4000, 1}, {7970, 0}, {8000, 1}}) look.SetKeyAtTime(value, time);
    SetObjectDuration(session, find("b")->Serial(), 4500);
    EXPECT_EQ(find("c")->GetStart(), 8500);
    for (const auto& [time, value] : {std::pair{7970, 0}, {8470, 0}, {8500, 1}})
        EXPECT_EQ(look.GetValueAtTime(time), value) << time;
}

TEST_F(SlideShow, RainOverSeveralPhotosFallsOnWhenTheseChangePlaces) {
    MVSourceComposition rain("дождь", {16, 9}, 60'000);
    Composition().DeleteObject(*find("слова"));
    MVObject& shown = Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&rain));
    // The in point must survive the move as well: the rain goes on evenly from 400, as one object
    // over the same 12'000 ms, while the photos below it change places.
    shown.inPoint = 400;
    SetTimeSpan(shown, 4000, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(shown), (MVTimeSpan{4000, 16'000})) << times();
    EXPECT_EQ(shown.inPoint, 400);
}

TEST_F(SlideShow, AParentBeginsNoSlideBeforeWhatHangsOnIt) {
    const std::vector<double> slides = starts();
    MVObject& parent = Composition().AppendChild(std::make_unique<MVObjectNull>("родитель"));
    SetTimeSpan(parent, 8000, 16'000);
    // The key is at 6000 in the show, 2000 ms before the parent begins. No slide may start there,
    // as neither the parent nor anything on it is seen at that time.
    parent.GetTransform().GetRotation().SetKeyAtTime(1, 6000 - static_cast<double>(parent.origin));
    EXPECT_EQ(starts(), slides);
}

// Such as black areas that make each cut dark
TEST_F(SlideShow, WhatChangesShortlyBeforeAPhotoDoesSoShortlyBeforeItBehindANewOne) {
    MVNumberParameter& cover = find("титул")->GetTransform().GetOpacity();
    // The area covers the cut between b and c: it is gone at 7500, full at 8000 and gone again at
    // 8500. The peak has to follow c to its new start, with the same 500 ms before and after.
    for (const auto& [time, value] : {std::pair{7500, 0}, {8000, 1}, {8500, 0}}) cover.SetKeyAtTime(value, time);
    PlaceNewPhoto(SlideOf("c"));
    const auto start = static_cast<double>(find("c")->GetStart());
    EXPECT_GT(start, 10'000);
    // The time between 7500 and 500 ms before the cut must stay uncovered. If the keys were
    // stretched over the new photo, it would slowly get dark during all of its time.
    for (const auto& [time, value] : {std::pair{7500.0, 0}, {start - 500, 0}, {start, 1}, {start + 500, 0}})
        EXPECT_DOUBLE_EQ(cover.GetValueAtTime(time), value) << time;
}

TEST_F(SlideShow, WhatWasDeletedOnOneSlideStillArrivesBeforeANewOne) {
    session.showsStoryboard = true;
    MVPointParameter& position = find("титул")->GetTransform().GetPosition();
    position.SetKeyAtTime({0, 0}, 0);
    position.SetKeyAtTime({0.5, 0}, 16'000);
    session.SetCurrentTime(9000);
    DeleteObjects(session, {find("титул")->Serial()}, "x");  // on this slide
    // The title is cut into the parts before and after the slide of c, and the one behind it is
    // "титул 2". Its keys span the whole show, so it must still be at 0.5 at 16'000, when the new
    // photo begins.
    MVObject& rest = *find("титул 2");
    PlaceNewPhoto();
    EXPECT_EQ(rest.GetTransform().GetPosition().GetValueAtTime(static_cast<double>(rest.GetLocalTime(16'000))).x, 0.5);
}

// It had got the place that belonged to each photo, and ran back between them.
TEST_F(SlideShow, ARibbonGoesOnInOneDirectionOverAllPhotos) {
    session.showsStoryboard = true;
    const std::function<void()> changes[] = {
        [&] { (void)MoveSlide(task, session, SlideOf("d"), 0); },
        [&] { (void)DeleteSlide(task, session, SlideOf("c")); },
        [&] { Composition().InsertChild(PlaceNewPhoto(0), std::move(added_[0])); },
    };
    MVObject& ribbon = *find("титул");
    MVPointParameter& position = ribbon.GetTransform().GetPosition();
    const auto getPlace = [&](int64_t time) { return position.GetValueAtTime(ribbon.GetLocalTime(time)).x; };
    for (const auto& change : changes) {
        position.RemoveKeys();
        // The place is the square of the elapsed part: 0, 0.09, 0.3025 and 1. It always grows but
        // at different speeds, so each photo has its own part of the way.
        for (const double part : {0.0, 0.3, 0.55, 1.0}) {
            const double time = part * static_cast<double>(ribbon.duration);
            // The keys are set anew for the current length of the ribbon, which the change before
            // may have altered, and are counted from its in point.
            position.SetKeyAtTime({part * part, 0}, static_cast<double>(ribbon.inPoint) + time);
        }
        change();
        // Each second is compared with the one before it. A part of the way that moved along with
        // its photo would make the ribbon go back at some point.
        for (int64_t time = 1000; time < Composition().duration; time += 1000)
            EXPECT_GT(getPlace(time), getPlace(time - 1000)) << &change - changes << " at " << time;
        EXPECT_EQ(getPlace(Composition().duration), 1);
    }
}

TEST_F(SlideShow, AShowLastsAsLongAsItsMusicWithoutTheLastPhoto) {
    session.showsStoryboard = true;
    Composition().duration = 90'000;
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    // The music lasts until 90'000. Only the 4000 ms of the deleted slide go, whether the slide is
    // deleted or its photo, and the show doesn't end with the last photo that is left.
    EXPECT_EQ(Composition().duration, 86'000);
    session.Undo();
    session.SetCurrentTime(12'000);
    DeleteObjects(session, {find("d")->Serial()}, "");
    EXPECT_EQ(Composition().duration, 86'000);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("конец")).SetName("конец");
    }
    // The words on c end at 8000 + 4600 = 12'600. The new text begins after them, although the
    // time marker is at 12'000.
    EXPECT_EQ(find("конец")->GetStart(), 12'600) << "not on the photo before it";
}

TEST_F(SlidesTest, TheNextDetailComesWhenTheWordsBeforeItHaveEnded) {
    session.showsStoryboard = true;
    const LMediaVideoFormat format(kPhoto);
    for (const bool isFilm : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = 10'000;
        MVObject& photo = Composition().AppendChild(isFilm ? MVVideoSource("/a.mp4", format, 10'000).CreateObject()
                                                           : MVImageSource("/a.png", kPhoto).CreateObject());
        photo.duration = 10'000;
        // The keys divide the photo into two details, at 0 and at 5000.
        for (const double time : {0, 5000}) {
            photo.GetTransform().GetPosition().AddKeyAtTime(time);
            photo.GetTransform().GetScale().AddKeyAtTime(time);
        }
        AddPhoto();
        // The words for the second detail are placed first. Those for the first detail then last
        // until 7980, which is longer than its 5000 ms, so the second has to wait.
        for (const auto& [start, length] : {std::pair(5000, 3000), {0, 7980}}) {
            session.SetCurrentTime(start);
            std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
            PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
            Composition().AppendChild(std::move(words[0]));
        }
        // A still photo can wait for the words, and the 7980 ms are rounded up to a full frame at
        // 8000, so everything after moves by 3000. In the film, the details keep their times.
        const double way = isFilm ? 0 : 3000;  // whole frames; a film can't last longer
        EXPECT_EQ(starts(), (std::vector<double>{0, 5000 + way, 10'000 + way}));
        EXPECT_EQ(GetTimeSpan(Object(2)).start, 5000 + way) << times();
    }
}

TEST_F(SlidesTest, WordsStayOnADetailThatGetsShorter) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    MVObject& photo = Composition().AppendChild(MVImageSource("/картина.png", kPhoto).CreateObject());
    SetTimeSpan(photo, 0, Composition().duration = 20'000);
    for (const double time : {0, 10'000}) {
        photo.GetTransform().GetPosition().AddKeyAtTime(time);
        photo.GetTransform().GetScale().AddKeyAtTime(time);
    }
    AddPhoto();
    MVObject& words = Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 2000).CreateObject());
    // The words begin 7000 ms after the start of their detail, which is at 0 or at 10'000. At half
    // its length, that distance becomes 3500. The detail then gets its 10'000 ms back, so that the
    // second round starts from the same slides.
    for (const int64_t start : {7000, 17'000}) {  // late on the detail, which gets half as long
        words.origin = start;
        const int64_t detail = start - 7000;
        // The comparison gives the index of the slide: 0 for the first detail and 1 for the
        // second.
        EXPECT_EQ(SetSlideLength(task, session, detail > 0, 5000), LResult::Done);
        EXPECT_EQ(words.GetStart(), detail + 3500) << times();
        EXPECT_EQ(SetSlideLength(task, session, detail > 0, 10'000), LResult::Done);
    }
}

TEST_F(SlideShow, APhotoOnTheLastSlideLeavesTheTimeOfALongShowEmpty) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    Composition().duration = 90'000;
    Add<MVObjectText>("подпись d", 12'500, 14'000);
    DeleteObjects(session, {find("d")->Serial()}, "");
    session.SetCurrentTime(13'000);
    const size_t place = PlaceNewPhoto();
    // The caption is still on the slide of the deleted photo, and the time marker is on it. The
    // new photo begins with this slide at 12'000 and lasts its 5000 ms, while the rest until
    // 90'000 stays empty.
    EXPECT_EQ(GetTimeSpan(Composition().InsertChild(place, std::move(added_[0]))), (MVTimeSpan{12'000, 17'000}));
    EXPECT_EQ(Composition().duration, 90'000);
}

// In the timeline, the end of the second photo was cut.
TEST_F(SlideShow, WhatIsDrawnBehindAPhotoDoesNotHideIt) {
    session.showsStoryboard = true;
    // In the first case, b ends at 6000 and the drawing is made in the gap behind it. In the
    // second, it is made while b is seen, so it belongs to its slide. In the third, b ends at 7500
    // and leaves only 500 ms, too few for a slide of their own.
    const struct {
        int64_t duration, time;
        double start;
    } cases[] = {{2000, 7000, 6000}, {2000, 5500, 4000}, {3500, 7700, 4000}};  // the last gap is too short
    for (const auto& [duration, time, start] : cases) {
        find("b")->duration = duration;
        session.SetCurrentTime(time);
        {
            MVEdit edit(session, "");
            AddObject(session, edit, std::make_unique<MVObjectShape>("фон")).SetName("фон");
        }
        EXPECT_EQ(GetTimeSpan(*find("фон")), (MVTimeSpan{start, 8000})) << time;
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
        // Deleting the slide of b takes the drawing along unless that has its own slide in the gap
        // from 6000.
        EXPECT_EQ(find("фон") != nullptr, start == 6000) << "a slide of its own";
        session.Undo();
        session.Undo();
    }
}

// It lasts as long as its song.
TEST_F(SlideShow, TheEmptyTimeOfALongShowIsOnNoSlide) {
    find("слова")->duration = 4000;
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    Composition().duration = 90'000;
    session.SetCurrentTime(12'000);
    const auto add = [&](std::unique_ptr<MVObject> object, std::optional<size_t> next) {
        std::unique_ptr<MVObject> added[] = {std::move(object)};
        // The temporary edit lasts until the end of this statement. The object stays in the array
        // while its place is found and is inserted afterwards.
        const size_t place = PlaceOnSlides(MVEdit(session, "x").ChangeProject(), Composition(), added, next);
        Composition().InsertChild(place, std::move(added[0]));
    };
    // Each entry names the span of a photo called d after the change: after a new photo of 5000 ms
    // it begins at 17'000, words of 7000 ms make it last until 19'000, and a pasted slide of 4000
    // ms moves it to 16'000. A photo that took the empty time as part of its slide would last
    // until 90'000.
    const struct {
        const char* name;
        std::function<void()> change;
        MVTimeSpan lastPhoto;
    } changes[] = {
        {"+", [&] { (void)AddSlide(task, session); }, {12'000, 16'000}},
        {"duplicate", [&] { (void)DuplicateSlide(task, session, SlideOf("d")); }, {12'000, 16'000}},
        {"a photo between others", [&] { add(photo_.CreateObject(), SlideOf("d")); }, {17'000, 21'000}},
        {"words", [&] { add(MVAudioSource("/w.wav", 1000, 1, 7000).CreateObject(), {}); }, {12'000, 19'000}},
        {"duration", [&] { SetObjectDuration(session, find("d")->Serial(), 6000); }, {12'000, 18'000}},
        {"copy",
         [&] {
             CopyWholeSlide(session, SlideOf("d"));
             EditInTimeline();  // so that it is pasted, and not only repeated
             session.SetCurrentTime(8000);
             session.commands.Run(session, kCmdPaste);
             EXPECT_EQ(find("c")->GetStart(), 12'000);
         },
         {16'000, 20'000}},
    };
    for (const auto& [name, change, lastPhoto] : changes) {
        change();
        std::vector<MVObject*> copies = Composition().ListObjects();
        // The copies are called "d" with a number, so all objects whose name begins with this
        // letter are kept, and one of them must have the expected span.
        std::erase_if(copies, [](const MVObject* each) { return !each->GetName().starts_with("d"); });
        EXPECT_THAT(copies, testing::Contains(
                                testing::ResultOf([](const MVObject* each) { return GetTimeSpan(*each); }, lastPhoto)))
            << name << ": " << times();
        EXPECT_EQ(Composition().duration, 90'000) << name;
        UndoAll();
    }
}

// Only the music goes on there.
TEST_F(SlideShow, WhatLiesBehindTheLastSlideStaysWhenSlidesMove) {
    Composition().duration = 90'000;
    Composition().AppendChild(MVAudioSource("/гонг.wav", 1000, 1, 3000).CreateObject()).origin = 70'000;
    Add<MVObjectNull>("родитель", 50'000, 60'000);
    Composition().bookmarks.push_back({"финал", 50'000, {}});
    const std::function<LResult()> changes[] = {
        [&] { return MoveSlide(task, session, SlideOf("d"), 0); },
        [&] { return SetSlideLength(task, session, SlideOf("c"), 60'000); },
        [&] { return AddSlide(task, session); },
    };
    for (const auto& change : changes) {
        EXPECT_EQ(change(), LResult::Done);
        EXPECT_EQ(find("гонг")->GetStart(), 70'000);
        EXPECT_EQ(find("родитель")->GetStart(), 50'000);
        EXPECT_EQ(Composition().bookmarks[0].time, 50'000);
        session.Undo();
    }
}

TEST_F(SlideShow, APhotoBetweenSlidesThatShareASketchIsOneSlide) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 1000;
    Add<MVObjectShape>("лиса", 0, 1000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject& sketch = Composition().InsertChild(0, MVImageSource("/эскиз.png", kPhoto).CreateObject());
    sketch.isSketch = true;
    PutOnSlide(session, {&sketch});
    // The copy of the slide goes on showing the same fox and the same sketch. The photo that comes
    // between the two slides must neither be divided by the sketch nor take it as its own: it
    // lasts from 1000 to 6000 as one slide.
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    PlaceNewPhoto(1);
    Composition().AppendChild(std::move(added_[0]));
    EXPECT_EQ(starts(), (std::vector<double>{0, 1000, 6000})) << times();
}

TEST_F(SlideShow, ABadgeEndsWithItsPhotoThoughThatFliesIn) {
    // The badge is placed on the photo in the first two cases, and beside a narrower one in the
    // third. With -2, the photo flies in from outside the frame, so the badge isn't on it for the
    // first 500 ms.
    const struct {
        double from, width;  // of the photo
        MVPoint badge;
    } slides[] = {{0, 1, {0.4, 0.3}}, {-2, 1, {0.4, 0.3}}, {0, 0.7, {0.8, 0.4}}};  // the last one has a logo beside it
    for (const auto& [from, width, badge] : slides) {
        Composition().RemoveChildren();
        Composition().duration = 0;
        for (const char* name : {"a", "b", "c"}) AddPhoto().SetName(name);
        // The photo goes on for 1000 ms below the fade of b, so it ends after the badge does.
        // After b has been moved to the front and back, the badge must end at 5000 again and not
        // at 6000 with the photo.
        SetTimeSpan(*find("a"), 0, 6000);
        Add<MVObjectText>("имя", 5000, 10'000);  // the next photo has it at once, at the same place
        find("имя")->GetTransform().GetPosition().constant = badge;
        MVTransform& transform = find("a")->GetTransform();
        transform.GetScale().constant.x *= width;
        transform.GetPosition().SetKeyAtTime({from, 0}, 0);
        transform.GetPosition().SetKeyAtTime({}, 500);
        MVObject& small = Composition().InsertChild(0, photo_.CreateObject());
        small.duration = 5000;
        small.GetTransform().GetScale().constant = {0.1, 0.1};
        small.GetTransform().GetPosition().constant = badge;
        opacity().SetKeyAtTime(0, 0);
        opacity().SetKeyAtTime(1, 1000);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
        EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
        EXPECT_EQ(small.GetEnd(), 5000) << times();
    }
}

TEST_F(SlideShow, WhatRestsBeforeTheFirstSlideDoesSoWhateverComesThere) {
    Composition().RemoveChildren();
    Composition().duration = 10'000;
    Add<MVObjectShape>("река", 0, 10'000);
    MVObject& river = *find("река");
    MVEffect& blur = river.GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    for (const double time : {5000, 6000, 8000, 9000}) river.GetTransform().GetPosition().SetKeyAtTime({time, 0}, time);
    // The value is 1 until 7999 and 9 from 8000 on, so it jumps exactly where the slide with the
    // index 2 begins. Before the first slide at 5000 it is 1.
    for (const double time : {0, 2000, 7999, 8000}) radius.SetKeyAtTime(time < 8000 ? 1 : 9, time);
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    // The slide with the value 9 now comes first and takes 5000-6000. Before it and after it the
    // value must be 1, without a slope that reaches into the time before the slides.
    for (const double time : {4500, 5500, 6500}) EXPECT_EQ(radius.GetValueAtTime(time), time == 5500 ? 9 : 1) << time;
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    // That slide is gone again. The last one, which also had the value 9, is now at 8000-9000, and
    // all before it is at 1.
    for (const double time : {4500, 5500, 8500}) EXPECT_EQ(radius.GetValueAtTime(time), time == 8500 ? 9 : 1) << time;
}

TEST_F(SlideShow, PhotosOfACollageKeepTheirOrder) {
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* name : {"a", "b", "c", "d", "e", "f"}) AddPhoto().SetName(name);
    SetTimeSpan(*find("a"), 0, 6000);
    SetTimeSpan(*find("f"), 10'000, 15'000);
    // Each photo is put in front of those before, so the order from the front is d, b, e, c. All
    // four fade in together over a, which lasts until 6000 below them, and f is put before all of
    // them afterwards.
    for (const char* name : {"c", "e", "b", "d"}) {  // from the back to the front
        MVObject& photo = *find(name);
        SetTimeSpan(photo, 5000, 10'000);
        photo.GetTransform().GetScale().constant = {0.8, 0.8};
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
        Composition().InsertChild(0, Composition().TakeChild(photo));
    }
    Composition().InsertChild(0, Composition().TakeChild(*find("f")));
    Composition().duration = 15'000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("f"), SlideOf("c")), LResult::Done);
    std::string order;
    for (const MVObject& photo : Composition().Objects()) order += photo.GetName();
    // The photo f now comes before the collage in time. The four fade in over it, so it has to lie
    // behind them, and their own order must not change.
    EXPECT_EQ(order, "dbecfa") << "they fade in over the moved one";
}

TEST_F(SlideShow, ASmallerPhotoInFrontOfAnotherStaysOnItsSlide) {
    find("c")->duration = 8000;
    Composition().InsertChild(0, Composition().TakeChild(*find("d")));
    // At 0.7 of its size, the photo d leaves c visible around it. It is thus something on the
    // slide of c and no photo that hides it.
    find("d")->GetTransform().GetScale().constant = {0.7, 0.7};
    const std::string before = times();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_EQ(find("c")->duration, 8000) << times();
    // The photo c begins at 0 instead of 8000, so d comes 8000 ms earlier too. After the way back,
    // all times are as before.
    EXPECT_EQ(find("d")->GetStart(), 4000) << "together with it";
    EXPECT_EQ(MoveSlide(task, session, 0, starts().size() - 1), LResult::Done);
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, AShowEndsWithANewPhotoThoughWordsAreLonger) {
    session.showsStoryboard = true;
    MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 5000).CreateObject());
    words.origin = 12'000;
    // The flag marks the recording as words. These last until 17'000, while the slide that d has
    // left ends at 16'000. The new photo takes this slide, and neither the words nor its usual
    // 5000 ms make the show longer.
    words.flags |= kIsWords;
    Add<MVObjectText>("имя", 12'000, 16'000);
    DeleteObjects(session, {find("d")->Serial()}, "");
    session.SetCurrentTime(12'000);
    PlaceNewPhoto();
    EXPECT_EQ(Composition().duration, 16'000);
}

TEST_F(SlideShow, TheTimeBehindADrawnSlideIsNoPartOfIt) {
    for (const char* name : {"титул", "c", "d"}) Composition().DeleteObject(*find(name));
    Add<MVObjectShape>("луна", 8000, 12'000);
    Composition().duration = 12'000;
    // The added slide goes from 12'000 to 16'000, and the moon on it gets keys at its start and
    // its end. The show is then made 24'000 ms long.
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject& moon = *Composition().GetVisibleObjectsAt(13'000).at(0);
    for (const int64_t time : {12'000, 16'000})
        moon.GetTransform().GetRotation().SetKeyAtTime(static_cast<double>(time), moon.GetLocalTime(time));
    RememberDrawnPages(Composition(), {12'000});
    SetCompositionDuration(session.GetProject(), Composition(), 24'000);
    const auto pages = ListPages(Composition(), ListSlides(Composition()));
    // The key at 16'000 ends the drawn slide. The time after it must be a page of its own and not
    // be counted as part of the slide with the moon.
    EXPECT_EQ(pages.back().start, 16'000) << times();
}

TEST_F(SlideShow, ATitleBehindADrawnSlideKeepsItsOwn) {
    for (const char* name : {"титул", "подпись", "a", "b"}) Composition().DeleteObject(*find(name));
    Add<MVObjectText>("титр", 0, 4000);
    Add<MVObjectShape>("луна", 0, 8000);
    // This key begins the second slide, on which only the moon is left after the title has ended.
    // The pages are the title, the moon, c and d.
    find("луна")->GetTransform().GetRotation().AddKeyAtTime(4000);
    RememberDrawnPages(Composition(), {4000});
    ASSERT_EQ(KeepSlides(Composition()).CountPages(), 4U) << times();
    // The drawn slide goes before the one with the title. There must still be four pages, so the
    // two don't merge, although the moon is on both.
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    EXPECT_EQ(KeepSlides(Composition()).CountPages(), 4U) << times();
}

}  // namespace
