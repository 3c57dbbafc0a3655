// Titles, headings, captions and logos over photos
#include <functional>

#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/messages.h"
#include "editor/slides/slide_exchange.h"
#include "editor/slides/slide_flags.h"
#include "editor/write_value.h"
#include "effects/records/effect_types.h"
#include "model/text_object.h"
#include "project/project_items.h"
#include "tests/editor/slide_show.h"

namespace {

using testing::ElementsAre;

// It lies over the end of one photo, and over the next one, which has words.
TEST_F(SlideShow, AHeadingOverADeletedPhotoLeavesTheOneBeforeItWhole) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // Both commands take "d" away, but they are checked differently. After a cut, pasting must
    // bring back the exact listing from before. After a delete, the slide of "c" is copied, which
    // would show if the heading had left a cut in that photo.
    for (const int command : {kCmdDelete, kCmdCut}) {
        // The second pass starts again from an empty composition, as the first one has left a
        // changed film behind.
        Composition().RemoveChildren();
        Composition().duration = 16'000;
        Add<MVObjectShape>("глава", 10'500, 14'500);
        // The loop value is both the opacity and a factor for its time: 0 at 0 and 1 at 500. Key
        // times count from the start of the object, so the heading fades in from 10'500 to 11'000
        // in the film.
        for (const double shown : {0, 1}) find("глава")->GetTransform().GetOpacity().SetKeyAtTime(shown, 500 * shown);
        for (int i = 0; i < 4; ++i) {
            // The four photos share one source, so path and name are set anew before an object is
            // made of it. Otherwise find() and times() could not tell "a" to "d" apart.
            photo_.path = photo_.name = std::string(1, static_cast<char>('a' + i));
            MVObject& photo = Composition().AppendChild(photo_.CreateObject());
            SetTimeSpan(photo, 4000 * i, 4000 * i + 4000);
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
        }
        // These 3600 ms of sound start with "d" and end at 15'600, before the photo does. They
        // have to come back with the paste as well.
        Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 3600).CreateObject()).origin = 12'000;
        session.KeepSlideHistory({});
        const std::string before = times();
        // One millisecond behind the cut at 12'000, so that the current time lies within "d" and
        // not on the border with "c".
        session.SetCurrentTime(12'001);
        Select("d");
        session.commands.Run(session, command);
        if (command == kCmdCut) {
            // This is an edit between cut and paste, which the paste has to cope with. The name is
            // then set back directly, because the listing contains names and is compared with the
            // one from before.
            RenameObject(session, find("a")->Serial(), "море");
            find("море")->SetName("a");
            session.commands.Run(session, kCmdPaste);
            EXPECT_EQ(times(), before);
        } else {
            EXPECT_EQ(DuplicateSlide(task, session, SlideOf("c")), LResult::Done);
            EXPECT_EQ(find("c")->duration, 4000) << times();
        }
    }
}

// It was drawn while the film was longer.
TEST_F(SlideShow, ATitleThatReachesBeyondTheEndLeavesWhenItDidAlsoBeforeANewPhoto) {
    Composition().RemoveChildren();
    Composition().duration = 7000;
    // The title ends at 8000 though the film ends at 7000. Its last key is 6000 after its start,
    // at 1000 + 6000 = 7000, so it has just moved out when the old film ends.
    Add<MVObjectShape>("титул", 1000, 8000);
    MVPointParameter& place = find("титул")->GetTransform().GetPosition();
    for (const auto& [time, x] : {std::pair{0, -1.0}, {500, 0.0}, {5000, 0.0}, {6000, 1.0}})
        place.SetKeyAtTime({x, 0}, time);
    AddPhoto();
    // The new photo takes 7000 to 12'000. The title is cut to the old end instead of reaching 1000
    // ms into the photo, and as its start stays, its four keys keep their local times.
    EXPECT_EQ(times(), "photo 7000-12000 титул 1000-7000 ");
    EXPECT_THAT(find("титул")->GetTransform().GetPosition().CopyKeyTimes(), testing::ElementsAre(0, 500, 5000, 6000));
}

TEST_F(SlideShow, AFrameOverAllPhotosStaysOneThing) {
    session.showsStoryboard = true;
    // The last argument is the index that the slide has afterwards. Moving forward therefore puts
    // it behind the slide that was there: "a" goes to the index of "b", which gives b, a, c, d.
    // Moving back puts it in front of that slide.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVEdit(session, "").KeepOnSlide(*find("титул"));  // before a new colour, for example
    // Four photos of 4000 and the added slide make 20'000. A part cut out of the frame by the
    // move, by the new slide or by KeepOnSlide would show here as a shorter span.
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 20'000}));
}

// Steps that repeat, for example, were pasted from a longer film.
TEST_F(SlideShow, WhatMovesBehindTheEndOfTheFilmDoesSoOnNewPhotos) {
    const std::function<void()> changes[] = {
        [&] { AddPhoto(); },
        [&] { EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done); },
        [&] { EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done); },
    };
    // The setup is an edit of its own in an inner block, so that it has ended before the change is
    // made. That gives two steps to undo at the end of each pass.
    for (const auto& change : changes) {
        {
            MVEdit edit(session, "x");
            edit.ChangeComposition();
            Add<MVObjectText>("волна", 0, 30'000);
            auto& wave = static_cast<MVObjectText&>(*find("волна"));
            // x is the film time in seconds, so a position tells which moment of the movement is
            // seen. The photos end at 16'000, so the keys at 18'000 and 22'000 lie behind them.
            for (const int time : {14'000, 18'000, 22'000}) {
                wave.GetTransform().GetPosition().SetKeyAtTime({time / 1000.0, 0}, time);
                wave.GetText().AddKeyAtTime(time);
            }
        }
        const int64_t before = Composition().duration;
        MVEdit edit(session, "x");
        edit.ChangeComposition();
        change();
        // End is called here because the edit's scope reaches beyond the two Undo calls below,
        // which need it to be finished.
        edit.End();
        // How far the steps behind the end have moved. A new photo goes into time that the wave
        // already covers, so nothing shifts. For the other changes it is the difference in length:
        // 0 after the move, and -4000 after the deletion.
        const int64_t way = &change == changes ? 0 : Composition().duration - before;
        auto& wave = static_cast<MVObjectText&>(*find("волна"));
        EXPECT_GE(wave.GetEnd(), 30'000 + way);
        // Halfway between the keys at 18'000 and 22'000 the wave is at x = 20. After the deletion
        // the same place is expected at 20'000 - 4000 = 16'000, where the shorter film goes on.
        EXPECT_EQ(wave.LocalToWorld({}, wave.GetLocalTime(20'000 + way)).x, 20);
        EXPECT_TRUE(wave.GetText().FindKeyAtTime(static_cast<double>(wave.GetLocalTime(22'000 + way))));
        session.Undo();
        session.Undo();
    }
}

// A plane appears on the second photo, and leaves on the last one.
TEST_F(SlideShow, WhatFliesOverPhotosDoesSoInOneGo) {
    session.showsStoryboard = true;
    // The plane rests at x = 5 until 5000, flies to 14 until 14'000 and rests again. Its keys lie
    // on "b", "c" and "d", so a changed order or number of photos concerns the middle of one
    // flight.
    Add<MVObjectShape>("самолёт", 0, 16'000);
    for (const int time : {5000, 10'000, 14'000})
        find("самолёт")->GetTransform().GetPosition().SetKeyAtTime({time / 1000.0, 0}, time);
    const auto getWay = [&] {  // every two seconds
        std::vector<double> way;
        for (int64_t time = 0; time < Composition().duration; time += 2000) {
            const MVObject& plane = *find("самолёт");
            // Rounding to a tenth makes it possible to compare the list with plain literals such
            // as 6.9, though the positions are interpolated.
            way.push_back(std::round(plane.LocalToWorld({}, plane.GetLocalTime(time)).x * 10) / 10);
        }
        return way;
    };
    // Before a change, the places are 5, 5, 5, 6, 8, 10, 12 and 14. Moving a photo must give just
    // these again: the flight doesn't follow the order of the photos.
    const std::vector<double> before = getWay();
    const struct {
        std::function<LResult()> change;
        std::vector<double> way;
    } changes[] = {
        {[&] { return MoveSlide(task, session, SlideOf("c"), SlideOf("b")); }, before},
        {[&] { return MoveSlide(task, session, SlideOf("c"), 0); }, before},
        {[&] { return DeleteSlide(task, session, SlideOf("c")); }, {5, 5, 5, 7, 10, 13}},
        {[&] { return DuplicateSlide(task, session, SlideOf("c")); },
         {5, 5, 5, 5.5, 6.9, 8.4, 9.8, 11.3, 12.7, 14, 14}},
    };
    // After the deletion the plane gains 3 in two seconds instead of 2. The three photos below the
    // flight have become two, and with times behind 4000 pressed to 2/3, the key at 5000 comes to
    // 4667 and the one at 14'000 to 10'667. On the copied slide it is slower, with about 1.45 in
    // two seconds, and it also ends at 14.
    for (const auto& [change, way] : changes) {
        EXPECT_EQ(change(), LResult::Done);
        EXPECT_EQ(getWay(), way);
        session.Undo();
    }
}

TEST_F(SlideShow, WhatMovesOnceDoesSoOnItsOwnPhoto) {
    // In the first row the circle moves from 3500 to 4000, at the end of "a", so the photos that
    // followed "a" keep showing it at 1. In the second row it moves at the start of "d". When "d"
    // becomes the first slide, the circle must be back at 0 for the photos behind it.
    const struct {
        int start;  // when it begins to move
        const char *moved, *target;
        const char* places;  // on a, b, c and d, before and after
    } ways[] = {{3500, "c", "b", "0 1 1 1"}, {12'500, "d", "a", "0 0 0 1"}};
    opacity().DropKeys(1000);  // photos follow each other at once
    for (const auto& [start, moved, target, places] : ways) {
        {
            MVEdit edit(session, "x");
            edit.ChangeComposition();
            Add<MVObjectShape>("круг", 0, 16'000);
            MVPointParameter& place = find("круг")->GetTransform().GetPosition();
            // x is the value and the factor for the time, so the movement takes 500 ms from the
            // start. UpdateKeyHandles gets what SetKeyAtTime returns for the key that was just
            // set.
            for (const double x : {0, 1}) place.UpdateKeyHandles(place.SetKeyAtTime({x, 0}, start + 500 * x));
        }
        EXPECT_EQ(MoveSlide(task, session, SlideOf(moved), SlideOf(target)), LResult::Done);
        std::string now;
        for (const char* const photo : {"a", "b", "c", "d"}) {
            const MVObject& circle = *find("круг");
            // The circle is looked at 3000 ms into each photo, when either movement is over: the
            // later one ends 1000 ms after the start of "d". The photos are asked in the order of
            // their names, wherever they are now, so the text can be compared with the one in the
            // table.
            const int64_t time = find(photo)->GetStart() + 3000;
            now += FormatString(now.empty() ? "%g" : " %g", circle.LocalToWorld({}, circle.GetLocalTime(time)).x);
        }
        EXPECT_EQ(now, places) << start;
        // One step is the move, and the other one is the edit that added the circle.
        session.Undo();
        session.Undo();
    }
}

// A note flies over the cut between two photos.
TEST_F(SlideShow, AShortFlightGoesAlongWithOnePhoto) {
    opacity().DropKeys(1000);
    // The note flies for 3000 ms over the cut at 12'000, half of it on "c" and half on "d".
    Add<MVObjectShape>("нота", 10'500, 13'500);
    for (const int time : {0, 3000}) find("нота")->GetTransform().GetPosition().SetKeyAtTime({1.0 * time, 0}, time);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    // "c" starts 8000 earlier than before, and so does the note: 10'500 - 8000 = 2500. It keeps
    // its length of 3000, and now flies over the cut between "c" and "a".
    EXPECT_EQ(GetTimeSpan(*find("нота")), (MVTimeSpan{2500, 5500})) << times();
    // The eight objects of the show and the note. A tenth one would mean that the note was divided
    // at the cut.
    EXPECT_EQ(Composition().ListObjects().size(), 9U) << times();
}

// Something sways to a song, which goes on as before.
TEST_F(SlideShow, WhatMovesInARhythmKeepsItWhenPhotosComeAndGo) {
    Add<MVObjectShape>("маятник", 0, 16'000);
    // The pendulum changes between 0 and 1 every 800 ms. A photo lasts 4000, which is five beats,
    // an odd number. If the keys just moved along with the photos, 0 and 1 would be exchanged from
    // there on.
    for (int i = 0; i < 20; ++i) find("маятник")->GetTransform().GetRotation().SetKeyAtTime(i % 2, 800.0 * i);
    const std::function<void()> changes[] = {
        [&] { EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done); },
        [&] { EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done); },
        [&] { AddMedia(MVImageSource("/e.png", kPhoto).CreateObject(), 1); },
    };
    for (const auto& change : changes) {
        change();
        const MVObject& pendulum = *find("маятник");
        // The loop runs to the new end of the film, so the beat must also go on where a new photo
        // has made it longer than the twenty keys, which end at 15'200.
        for (int i = 0; 800 * i < Composition().duration; ++i) {
            const auto time = static_cast<double>(pendulum.GetLocalTime(800 * i));
            EXPECT_EQ(pendulum.GetTransform().GetRotation().GetValueAtTime(time), i % 2) << i;
        }
        session.Undo();
    }
}

// Both objects lie over the whole film, but what they show belongs to single photos. After the
// move the order is a, d, b, c, and each photo must still have the arrow and the sign that it had
// before.
TEST_F(SlideShow, WhatPointsAtSomethingOnEachPhotoDoesSoInAnyOrder) {
    Add<MVObjectShape>("стрелка", 0, 16'000);  // rests on each photo, and moves between them
    Add<MVObjectShape>("знак", 0, 16'000);     // grows all the time, but isn't there on the third photo
    MVPointParameter& place = find("стрелка")->GetTransform().GetPosition();
    MVTransform& sign = find("знак")->GetTransform();
    for (int photo = 0; photo < 4; ++photo) {
        // The arrow has the number of the photo as its x and keeps it from 200 to 3800. The
        // remaining 400 ms around a cut are the way to the next photo.
        for (const double time : {200, 3800}) place.SetKeyAtTime({1.0 * photo, 0}, 4000 * photo + time);
    }
    for (const double time : {0, 16'000}) sign.GetScale().SetKeyAtTime({1 + time / 16'000, 1}, time);
    // The opacity changes from 1 to 0 within 40 ms before "c" begins, and back within 40 ms before
    // it ends. The comparison gives 1 for the two outer times and 0 for the inner ones.
    for (const double time : {7960, 8000, 11'960, 12'000})
        sign.GetOpacity().SetKeyAtTime(time == 7960 || time == 12'000, time);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("b")), LResult::Done);
    for (const char* const photo : {"a", "b", "c", "d"}) {
        const auto middle = static_cast<double>(find(photo)->GetStart() + 2000);
        // The letter gives the expected place: 'a' - 'a' = 0 up to 'd' - 'a' = 3, the same numbers
        // that the keys were made with.
        EXPECT_EQ(find("стрелка")->GetTransform().GetPosition().GetValueAtTime(middle).x, photo[0] - 'a') << photo;
        EXPECT_EQ(find("знак")->GetTransform().GetOpacity().GetValueAtTime(middle), photo[0] != 'c') << photo;
    }
}

// The title is attached to something on the first slide, once to the photo and once to its
// caption. Both go with that slide, but the place that the title had through them must remain.
TEST_F(SlideShow, ATitleStaysInPlaceWithoutWhatMovedIt) {
    SetTimeSpan(*find("подпись"), 300, 4000);  // somewhat later than its slide
    for (const char* name : {"a", "подпись"}) {
        MVObject& title = *find("титул");
        MVTransform& parent = find(name)->GetTransform();
        for (const int x : {0, 1}) parent.GetPosition().SetKeyAtTime({1.0 * x, 0}, x * 3000);
        title.GetTransform().SetParent(&parent, 0);
        // The parent reaches x = 1 at 3000 and stays there, so the title is at 1 as well. What was
        // seen at 5000 is seen at 1000 when the first 4000 ms are gone, and there the title is
        // checked again without its parent.
        EXPECT_EQ(title.LocalToWorld({}, 5000).x, 1);
        EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
        EXPECT_EQ(title.LocalToWorld({}, 1000).x, 1) << name;
        session.Undo();
    }
}

TEST_F(SlideShow, ALogoIsChangedAsAWholeThoughAnotherSlideLiesBetweenItsParts) {
    session.showsStoryboard = true;
    Add<MVObjectText>("знак", 4000, 16'000);
    // "b" takes the logo with it to the front, and "a", which had none, comes to lie between. The
    // logo then needs two parts, from 0 to 4000 and from 8000 to 16'000.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    MVObject& part = *find("знак");
    Composition().SelectObject(part);
    // The temporary edit ends with the statement, so the change has already been passed on to the
    // other part when the parts are compared below.
    MVEdit(session, "").Change(part).GetTransform().GetScale().constant = {2, 2};
    const auto getParts = [&] {
        std::vector<MVObject*> parts = Composition().ListObjects();
        // Parts are recognized by the start of their name, as further ones have a number behind
        // it, such as "знак 1".
        std::erase_if(parts, [](const MVObject* each) { return !each->GetName().starts_with("знак"); });
        return parts;
    };
    // An assertion that stops the test, because the code below takes the parts at index 0 and 1.
    ASSERT_EQ(getParts().size(), 2U) << times();
    for (const MVObject* const each : getParts())
        EXPECT_EQ(each->GetTransform().GetScale().constant, MVPoint(2, 2)) << each->GetName();
    const auto taken = session.requests.Take<editor::ShowPartValues>([](const auto&) {});
    session.commands.Add(ListObjectCommands());
    // A command that works on the selection has to reach the other part as well, though it isn't
    // selected.
    session.commands.Run(session, kCmdFirstVideoEffect);
    for (const MVObject* const each : getParts()) EXPECT_FALSE(each->GetEffects().GetChildren().empty());
    MVEdit(session, "").Change(part).GetTransform().GetScale().constant = {3, 3};
    for (const MVObject* const each : getParts())
        EXPECT_EQ(each->GetTransform().GetScale().constant, MVPoint(3, 3)) << "though only one has a selected effect";
    // The copy brings another piece of the logo, and the move puts other slides between the
    // pieces. They must still be known as one logo, so the list is made anew before the next
    // change.
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 1, SlideOf("d")), LResult::Done);
    MVEdit(session, "").Change(*getParts()[0]).GetTransform().GetScale().constant = {4, 4};
    for (const MVObject* const each : getParts())
        EXPECT_EQ(each->GetTransform().GetScale().constant, MVPoint(4, 4)) << "also on copied slides" << times();
    // Another text is only for its own slides.
    auto& text = static_cast<MVObjectText&>(*getParts()[0]);
    Composition().SelectObject(text);
    MVEdit(session, "").Change(text).GetText().constant.SetText("Глава 2");
    // Scale and effects are shared by the parts, but words are not: what is typed on one slide
    // leaves the other part with its old text.
    EXPECT_NE(static_cast<MVObjectText&>(*getParts()[1]).GetText().constant, text.GetText().constant);
}

TEST_F(SlideShow, ARulerStaysOneThingWithTheDigitsThatAreAttachedToIt) {
    session.showsStoryboard = true;
    Add<MVObjectText>("цифры", 4000, 12'000);
    Add<MVObjectShape>("линейка", 4000, 12'000);
    // The digits are a child of the ruler. When both are divided, each piece of the digits needs
    // the piece of the ruler on its own slide as its parent, not the one on another slide.
    find("цифры")->GetTransform().SetParent(&find("линейка")->GetTransform(), 0);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    ASSERT_TRUE(find("линейка 1")) << times();
    MVEdit(session, "").Change(*find("линейка")).GetTransform().GetScale().constant = {2, 2};
    EXPECT_EQ(find("линейка 1")->GetTransform().GetScale().constant, MVPoint(2, 2));
    for (const char* digits : {"цифры", "цифры 1"})
        EXPECT_EQ(Composition().FindParentObject(*find(digits))->GetStart(), find(digits)->GetStart()) << digits;
    // Before this move the order is b, a, c, d. "b" goes behind "c", so the two slides with the
    // ruler are neighbours again and the pieces join to one span of 8000, with the digits attached
    // to the one ruler.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("цифры 4000-12000 линейка 4000-12000"));
    EXPECT_EQ(Composition().FindParentObject(*find("цифры")), find("линейка"));
}

TEST_F(SlideShow, HeadingsDontLieOnEachOtherWhenThePhotoBetweenThemGoes) {
    session.showsStoryboard = true;
    for (const char* const name : {"титул", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    // Now each of the three photos lasts 1000 ms into the next one. Together with the fades of "c"
    // and "d" this makes overlaps, in which a heading could wrongly be made longer.
    for (const char* const name : {"a", "b", "c"}) find(name)->duration += 1000;
    for (const char* const name : {"c", "d"}) {
        for (const double value : {0, 1}) find(name)->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    }
    Add<MVObjectText>("весна", 0, 8000);
    Add<MVObjectText>("лето", 8000, 16'000);
    DeleteObjects(session, {find("c")->Serial()}, "");
    // "b" is seen until 9000 while "d" fades in from 8000. The first heading must not last as long
    // as the photo below it, because the second one begins at 8000. That one loses the 4000 ms of
    // "c".
    EXPECT_EQ(find("весна")->GetEnd(), 8000);
    EXPECT_EQ(GetTimeSpan(*find("лето")), (MVTimeSpan{8000, 12'000}));
}

TEST_F(SlideShow, ALogoIsChangedAsAWholeThoughSlidesBeginWithItsKeys) {
    session.showsStoryboard = true;
    Add<MVObjectText>("знак", 0, 16'000);
    // The keys lie exactly where the slides begin, so the pieces of the logo start with keys.
    for (const double start : {0, 4000, 8000, 12'000}) find("знак")->GetTransform().GetAnchor().AddKeyAtTime(start);
    session.SetCurrentTime(8000);
    // The logo is deleted while the slide at 8000 is shown, which leaves it on the others. The two
    // pieces that are used below must still count as one logo.
    DeleteObjects(session, {find("знак")->Serial()}, "");
    Composition().SelectObject(*find("знак 1"));
    MVEdit(session, "").Change(*find("знак 1")).GetTransform().GetScale().constant = {2, 2};
    EXPECT_EQ(find("знак 2")->GetTransform().GetScale().constant, MVPoint(2, 2));
}

TEST_F(SlideShow, ABarIsAlsoChangedOnADrawnSlideThatBeginsWithOneOfItsParts) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    session.SetCurrentTime(14'000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Takes away the first object that is visible on the added slide, so that a slide without a
    // photo remains. It relies on the current time lying there after AddSlide.
    DeleteObjects(session, {Composition().GetVisibleObjectsAt(Composition().currentTime).at(0)->Serial()}, "");
    Add<MVObjectText>("вопрос", 16'000, Composition().duration);
    // The bar begins with "b" and reaches over the drawn slide. When "d" goes to the front and
    // returns, the bar is divided and joined, and one of its parts may begin just where the drawn
    // slide does.
    Add<MVObjectShape>("плашка", 4000, Composition().duration);
    const auto move = [&](const char* photo, size_t to) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(photo), to), LResult::Done);
    };
    move("d", 0);
    // Counted after the first move, to be compared at the end: a part of the bar that takes the
    // place of the drawn slide's start must not make that slide vanish.
    const size_t slides = ListSlides(Composition()).size();
    move("d", SlideOf("c"));
    Composition().SelectObject(*find("плашка"));
    MVEdit(session, "").Change(*find("плашка")).GetTransform().GetScale().constant = {2, 2};
    for (const MVObject& each : Composition().Objects()) {
        if (each.GetName().starts_with("плашка"))
            EXPECT_EQ(each.GetTransform().GetScale().GetValueAtTime(0), MVPoint(2, 2)) << each.GetName() << times();
    }
    EXPECT_EQ(ListSlides(Composition()).size(), slides) << "the drawn one is still there";
}

TEST_F(SlideShow, ALogoStaysAsItIsIfItsChangeIsUndoneOnTheWay) {
    session.showsStoryboard = true;
    Add<MVObjectText>("знак", 4000, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    Composition().SelectObject(*find("знак"));
    MVEdit edit(session, "");
    edit.Change(*find("знак")).GetTransform().GetScale().constant = {2, 2};
    // Undone while the edit is still open. The edit then has nothing left to pass on to the other
    // part of the logo.
    session.Undo();
    // Connected behind Undo, which may report a change itself. From here on a report can only come
    // from End, and it makes the test fail.
    const LConnection listening = session.changed.Connect([](const MVChange&) { ADD_FAILURE() << "nothing changes"; });
    edit.End();
}

TEST_F(SlideShow, APriceThatAppearsAfterItsNameDoesSoWhereThePhotoIsThereAtOnce) {
    find("b")->GetTransform().GetOpacity().Keys()[0].flags |= kFadesOverLast;
    Add<MVObjectText>("имя", 4000, 8000);
    Add<MVObjectText>("цена", 5000, 8000);  // just when the photo has faded in
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(find("имя")->GetStart(), 0);
    // The price keeps its distance to the name, 5000 - 4000 = 1000. The first slide has no photo
    // before it to fade over, but that must not pull the price to the start.
    EXPECT_EQ(find("цена")->GetStart(), 1000);
}

// A price that changes over a row of photos
TEST_F(SlideShow, PhotosKeepTheTextThatIsReadOnThem) {
    Composition().DeleteObject(*find("титул"));
    Add<MVObjectText>("цена", 0, 16'000);
    auto& text = static_cast<MVObjectText&>(*find("цена"));
    // The price is "1" until 8000 and "2" after that, so it says "1" on "a" and "b", and "2" on
    // "c" and "d".
    text.GetText().constant.SetText("1");
    text.GetText().AddKeyAtTime(0);
    text.GetText().AddKeyAtTime(8000);
    text.GetText().Keys()[1].value.SetText("2");
    const auto read = [&](const char* photo) {
        // Reads the text 2000 ms into a photo, when a fade at its start is over. The photo is
        // looked up with each call, so the same lambda serves before and after a move.
        return text.GetText().GetValueAtTime(text.GetLocalTime(find(photo)->GetStart() + 2000)).GetText();
    };
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    // The order is now a, c, b, d, so in the film the text is read as 1, 2, 1, 2. Asked by photo,
    // "b" still has "1", and "c" and "d" have "2".
    EXPECT_EQ(read("b") + read("c") + read("d"), "122") << "it fades in";
    const size_t place = PlaceNewPhoto(0);
    // PlaceNewPhoto makes room and leaves the new photo in added_[0], but puts it nowhere itself.
    // The index that it returns is where the photo has to be inserted. Here it is the new first
    // slide, and shows the same price as "a".
    Composition().InsertChild(place, std::move(added_[0])).SetName("new");
    EXPECT_EQ(read("new") + read("a"), "11");
}

TEST_F(SlideShow, MasksComeAndGoNoFrameLateThoughTheirSlideBeganBetweenTwo) {
    // One frame lasts 40 ms. With 2667 ms for "a", the slide of "c" begins at 6667, which is no
    // multiple of 40, so times on it can't be carried over to another slide without rounding.
    Composition().format.frameRate = 25;
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 2667), LResult::Done);  // a film at another speed
    Add<MVObjectShape>("пароль", 8000, 9000);                                     // 33 frames after the first one of c
    Add<MVObjectShape>("имя", 9000, 10'667);
    const auto expectAt = [&](int64_t start) {
        // 8000 - 6667 = 1333 ms are 33 frames and a bit, and 9000 - 6667 = 2333 ms are 58 frames
        // and a bit. On a slide that begins with a frame they must be 33 * 40 = 1320 and 58 * 40 =
        // 2320. The two masks use the same border, so neither a gap nor a common frame appears.
        EXPECT_EQ(find("пароль")->GetStart(), start + 33 * 40);
        EXPECT_EQ(find("пароль")->GetEnd(), start + 58 * 40);  // not seen together with the next one
        EXPECT_EQ(find("имя")->GetStart(), start + 58 * 40);
    };
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    expectAt(0);
    session.Undo();
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 4000), LResult::Done);
    expectAt(8000);
}

TEST_F(SlideShow, ACaptionGetsNoMoreKeysWhenItsPhotoGetsAnotherLength) {
    Add<MVObjectText>("имя", 9000, 11'000);
    MVNumberParameter& fade = find("имя")->GetTransform().GetOpacity();
    // The name fades in within 300 ms and fades out within its last 300.
    for (const double time : {0, 300, 1700, 2000}) fade.SetKeyAtTime(time == 300 || time == 1700, time);
    session.showsStoryboard = true;
    // Shorter, back, and shorter again. If a change of length added keys to hold the fades, they
    // would pile up here.
    for (const int64_t length : {3000, 4000, 3000}) SetObjectDuration(session, find("c")->Serial(), length);
    EXPECT_EQ(find("имя")->GetTransform().GetOpacity().Keys().size(), 4);
}

TEST_F(SlideShow, CaptionsPassIntoEachOtherWhenACopiedPhotoIsExchanged) {
    session.showsStoryboard = true;
    // "a" now lasts 1000 ms into "b", and the caption begins at 5000, when "b" has faded in. The
    // copy of "b" needs the same wait: its caption starts 1000 ms after it, and the one before
    // stays until then.
    find("a")->duration = 5000;
    SetTimeSpan(*find("подпись"), 5000, 8000);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    const int64_t start = find("b 1")->GetStart();
    const auto expectWait = [&] {
        EXPECT_EQ(find("подпись")->GetEnd(), start + 1000) << times();
        EXPECT_EQ(find("подпись 1")->GetStart(), start + 1000) << times();
    };
    {
        // The inner block ends the edit before the captions are compared and the step is undone.
        MVEdit edit(session, "");
        ReplaceFile(session, edit, *find("b 1"), photo_);
    }
    expectWait();
    session.Undo();
    // 1500 is behind the fade, so this is the part of the slide on which the caption is seen.
    session.SetCurrentTime(start + 1500);
    DeleteObjects(session, {find("b 1")->Serial()}, "");
    MVEdit edit(session, "");
    // The second way to exchange a photo: it was deleted before, and the new one takes its place.
    // FindDeletedPhoto is dereferenced at once, so the deletion above has to come first. The
    // expected captions are those of the first way.
    EXPECT_EQ(ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject()).GetStart(), start);
    expectWait();
}

TEST_F(SlideShow, ALogoStaysWhenTheSlideBetweenItsPartsIsExchanged) {
    session.showsStoryboard = true;
    Add<MVObjectText>("знак", 4000, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    // With "a" gone, the logo's slides b, c and d follow each other. When a photo comes back
    // between "b" and "c", the logo must leave it free again.
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    MVEdit edit(session, "");
    ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    // No photo lasts for 8000, so the second span can only be the later part of the logo, on "c"
    // and "d". The first one is the slide of "b" at the front.
    EXPECT_THAT(times(), testing::AllOf(testing::HasSubstr("0-4000 "), testing::HasSubstr("8000-16000 ")));
}

TEST_F(SlideShow, AClosingTitleIsOneSlideAfterItWasMovedInTheTimeline) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 2; ++i) Composition().InsertChild(PlaceNewPhoto(), std::move(added_[0]));
    session.SetCurrentTime(Composition().duration - 1);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The reference is taken before the deletion below, which changes the indices.
    MVObject& last = Object(1);
    DeleteObjects(session, {Composition().GetVisibleObjectsAt(Composition().currentTime).at(0)->Serial()}, "");
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("Конец"));
    }
    // As if dragged in the timeline: the photo ends 1500 ms earlier, and the title begins 1500 ms
    // earlier. The place that was marked for the added slide now lies within the title, but there
    // are still three slides, two photos and the title.
    last.duration -= 1500;
    find("Конец")->origin -= 1500;
    EXPECT_EQ(ListSlides(Composition()).size(), 3U) << times();
}

TEST_F(SlideShow, AZoomThatEndsBeforeATitleDividesNoPhotoThatGetsLongerInTheTimeline) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("титул"));
    }
    MVObject& photo = Composition().InsertChild(PlaceNewPhoto(), std::move(added_[0]));
    // The zoom runs from the first moment of the photo to its last one.
    for (const double time : {0.0, static_cast<double>(photo.duration)})
        photo.GetTransform().GetScale().SetKeyAtTime({1 + time / 10'000, 1}, time);
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    // The photo gets 2000 ms longer and the title makes room for it, but the keys stay. The zoom
    // now ends 2000 ms before the photo does, and that moment must not count as the start of
    // another page: one photo and one title are two pages.
    Composition().duration += 2000;
    photo.duration += 2000;
    find("титул")->origin += 2000;
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 2U) << times();
}

TEST_F(SlideShow, ANameStaysUntilTheNextPhotoIsThereThoughATitleLiesOverAll) {
    session.showsStoryboard = true;
    // "c" lasts until 13'000 and "d" fades in over its last 1000 ms. The name stays for that time,
    // too.
    find("c")->duration = 5000;
    MVNumberParameter& fade = find("d")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(0, 0);
    fade.SetKeyAtTime(1, 1000);
    Add<MVObjectText>("Мурка", 8000, 13'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    // Behind the first move "d" comes first and "c" last, with nothing to fade over it. The second
    // one restores the order, and the name must then reach into the fade again instead of ending
    // at 12'000.
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("c")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("Мурка")).end, 13'000) << times();
}

TEST_F(SlideShow, AFrameEndsWhereTheNextPhotoHasItsOwn) {
    // "a" is seen 1000 ms longer, below the start of "b". Its frame could be made as long as the
    // photo, but would then be seen together with the next frame.
    find("a")->duration += 1000;
    for (const int64_t start : {0, 4000}) {
        auto frame = std::make_unique<MVObjectShape>(start == 0 ? "рамка" : "следующая");
        // Without a filling the shapes hide nothing of the photos, though they are inserted in
        // front of them.
        frame->fillKind = MVObjectShape::None;
        SetTimeSpan(Composition().InsertChild(0, std::move(frame)), start, start + 4000);
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    EXPECT_EQ(find("рамка")->GetEnd(), find("следующая")->GetStart());
}

TEST_F(SlideShow, ALineOfTextRunsEvenlyOverDrawnSlidesAndPhotos) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("титул"));
    }
    for (const char* const name : {"a", "b", "c"}) AddPhoto().SetName(name);
    const auto end = static_cast<double>(Composition().duration);
    MVObject& line = Composition().InsertChild(0, std::make_unique<MVObjectText>("строка"));
    SetTimeSpan(line, 0, Composition().duration);
    // One even movement from the first moment to the last. A move that kept the line's place on
    // each slide would need more keys and make it jump or change its speed.
    for (const double value : {0, 1}) line.GetTransform().GetPosition().SetKeyAtTime({value, 0}, value * end);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(line.GetTransform().GetPosition().Keys().size(), 2U);
}

// Otherwise it would be deleted together with the slide before it.
TEST_F(SlideShow, ATitleKeepsTheSlideWhoseCaptionIsDeletedAfterThePhoto) {
    for (const bool isOpen : {true, false}) {
        // Set again for each pass, as the photo is deleted with the storyboard open in both. The
        // pass decides only how the caption is deleted.
        session.showsStoryboard = true;
        DeleteObjects(session, {find("b")->Serial()}, "Удалить объект");
        Add<MVObjectText>("Конец первой части", 4000, 8000);
        session.showsStoryboard = isOpen;
        DeleteObjects(session, {find("подпись")->Serial()}, "Удалить объект");
        // The slide at 4000 remains for the heading. There is no start at 5000 any more, as that
        // was the end of the deleted photo's fade.
        EXPECT_THAT(starts(), ElementsAre(0, 4000, 8000, 12'000));
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
        EXPECT_TRUE(find("Конец первой части"));
        UndoAll();
    }
}

TEST_F(SlidesTest, ScenesOfTheTimelineStayWholeWithoutTheOnlyPhoto) {
    Composition().RemoveChildren();
    Composition().duration = 18'000;
    for (const int64_t start : {0, 6000}) {
        auto& dot = Composition().AppendChild(std::make_unique<MVObjectShape>(start == 0 ? "а" : "б"));
        SetTimeSpan(dot, start, start + 6000);
        // The keys at 1000 and 2000 divide a dot's 6000 ms into three slides. Those of "а" begin
        // at 0, 1000 and 2000, and those of "б" at 6000, 7000 and 8000, so the photo is slide 6.
        for (const double time : {1000, 2000}) dot.GetFillColor().SetKeyAtTime({time / 2000, 0, 0}, time);
    }
    SetTimeSpan(Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject()), 12'000, 18'000);
    EXPECT_EQ(DeleteSlide(task, session, 6), LResult::Done);
    // Slide 4 is the middle one of "б". The whole scene goes to the front with it, so both dots
    // keep their 6000 ms in one piece.
    EXPECT_EQ(MoveSlide(task, session, 4, 0), LResult::Done);
    EXPECT_EQ(times(), "а 6000-12000 б 0-6000 ");
}

// It has no keys, as it was added in the timeline. It would be deleted, or moved, with the last photo.
TEST_F(SlideShow, TheTitleAfterTheLastPhotoHasASlide) {
    Composition().duration = 20'000;
    for (const int64_t start : {16'000, 15'500}) {  // the photo may also fade out over it
        Add<MVObjectText>("Конец", start, 20'000);
        Add<MVObjectText>("автор", 18'000, 20'000);
        // 5000 is where "b" has faded in. The last start is that of the title, even when it begins
        // 500 ms before the photo below it ends. The later line at 18'000 makes no slide of its
        // own.
        ASSERT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000, start));
        EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("c")), LResult::Done);
        EXPECT_EQ(find("Конец")->GetStart(), start);
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
        ASSERT_TRUE(find("Конец"));
        EXPECT_EQ(find("автор")->GetEnd(), Composition().duration);
        EXPECT_FALSE(find("Конец")->GetTransform().GetPosition().HasKeys()) << "it would float when it is moved later";
        // This takes back the move and the deletion. The two texts were added without an edit, so
        // they are still there and are deleted by hand before the next pass.
        UndoAll();
        for (const char* name : {"Конец", "автор"}) Composition().DeleteObject(*find(name));
    }
}

TEST_F(SlideShow, TheTitleBehindASlideThatHasLostItsPhotoKeepsItsOwn) {
    session.showsStoryboard = true;
    Composition().duration = 20'000;
    Add<MVObjectText>("автор", 12'500, 15'500);
    Add<MVObjectText>("Конец", 16'000, 20'000);
    find("Конец")->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    find("Конец")->GetTransform().GetOpacity().SetKeyAtTime(1, 500);
    DeleteObjects(session, {find("d")->Serial()}, "Удалить объект");
    // The slide of "d" still exists after the photo is gone, as its caption is there. It has to be
    // deleted without the title that follows it.
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("автор")), LResult::Done);
    EXPECT_FALSE(find("автор"));
    ASSERT_TRUE(find("Конец"));
    // 16'000 less the 4000 of the deleted slide.
    EXPECT_EQ(find("Конец")->GetStart(), 12'000);
}

TEST_F(SlideShow, ATitleHasNoSlideAnymoreWhenItIsMovedOntoAPhoto) {
    Composition().duration = 20'000;
    Add<MVObjectText>("Конец", 16'000, 20'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    SetTimeSpan(*find("Конец"), 13'000, 15'500);
    // The order is b, c, a, d, so the end of the fade of "b" is at 1000. 16'000 isn't among the
    // starts: the title was pulled onto "d", though the film still lasts until 20'000.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 4000, 8000, 12'000));
}

// Shows that got shorter cut off most of it.
TEST_F(SlideShow, ACaptionThatEndsAfterTheShowHasNoSlide) {
    const std::vector<double> before = starts();
    Add<MVObjectText>("Конец", 15'000, 25'000);
    EXPECT_EQ(starts(), before);
}

TEST_F(SlideShow, ATitleThatGetsShorterStaysOnItsSlide) {
    session.showsStoryboard = true;
    session.SetCurrentTime(9000);
    SetObjectDuration(session, find("титул")->Serial(), 4000);
    // With 4000 ms from its old start, the title would be gone at 9000, where the user looks. It
    // goes to the slide that is shown.
    EXPECT_EQ(find("титул")->GetStart(), 8000);
    session.Undo();
    SetObjectDuration(session, find("титул")->Serial(), 12'000);
    // 12'000 ms from the old start still reach over 9000, so here there is no reason to move it.
    EXPECT_EQ(find("титул")->GetStart(), 0);
    EXPECT_EQ(find("титул")->GetEnd(), 12'000);
}

TEST_F(SlideShow, TheCopyOfATitleSlideIsACaption) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().duration = 20'000;
    Add<MVObjectText>("Конец", 16'000, 20'000);
    const std::vector<double> before = starts();
    Composition().SelectObject(*find("Конец"));
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(starts(), before);
    // What was pasted is selected afterwards. It begins with the slide that is shown at 9000, not
    // at that time, and adds no slide to the list.
    EXPECT_EQ(Composition().GetSelectedObjects().at(0)->GetStart(), 8000);
}

TEST_F(SlideShow, TheCaptionOfTheOnlyPhotoAfterAnOpeningStaysOnIt) {
    for (const char* const name : {"b", "c", "d", "титул"}) Composition().DeleteObject(*find(name));
    // The only photo begins behind an opening of 3000 ms and ends with the film at 8000. Its
    // caption is seen from 4500 to 7500.
    SetTimeSpan(*find("a"), 3000, 8000);
    Composition().duration = 8000;
    Add<MVObjectText>("Начало", 0, 3000);
    PlaceNewPhoto();
    // The caption of a single photo could be taken for a title over all photos, and be prolonged
    // for the new one. Its end must not change.
    EXPECT_EQ(find("подпись")->GetEnd(), 7500);
}

TEST_F(SlideShow, CaptionsStayOffEachOtherWhenAPhotoIsExchanged) {
    session.showsStoryboard = true;
    Composition().MoveInOrder({find("b")}, Object(0), false);
    // The photo ends 66 ms behind the fade of "b", and the texts meet at 4000, where "b" begins.
    find("a")->duration = 5066;  // pulled there by eye
    Add<MVObjectText>("первый", 0, 4000);
    Add<MVObjectText>("второй", 4000, 8000);
    for (const char* const photo : {"a", "b"}) {
        DeleteObjects(session, {find(photo)->Serial()}, "");
        PlaceNewPhoto();
        EXPECT_EQ(find("первый")->GetEnd(), find("второй")->GetStart()) << times();
        session.Undo();
        // The second pass has it the other way round: the photo ends exactly at 5000, and the
        // texts meet 66 ms later. In both passes one text must end where the other one starts.
        find("a")->duration = 5000;
        SetTimeSpan(*find("первый"), 0, 5066);
        SetTimeSpan(*find("второй"), 5066, 8000);
        session.SetCurrentTime(4000);
    }
}

TEST_F(SlideShow, AShortTitleStaysShortOnAnOpeningThatGetsLonger) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectText>("титул", 0, 2000);
    Add<MVObjectShape>("земля", 0, 5000);
    AddPhoto();
    EXPECT_EQ(SetSlideLength(task, session, 0, 7500), LResult::Done);
    EXPECT_EQ(find("земля")->GetEnd(), 7500);
    // The opening gets 1.5 times as long, and so does the title: 2000 * 7500 / 5000 = 3000. It
    // isn't stretched to the end like the shape that fills the slide.
    EXPECT_EQ(find("титул")->GetEnd(), 3000);
}

TEST_F(SlideShow, AClosingTitleIsCopiedToASlideOfItsOwnThoughAPhotoReachesOverIt) {
    Composition().RemoveChildren();
    Composition().duration = 8000;
    Add<MVObjectText>("титул", 5000, 8000);
    // The photo lasts 500 ms into the title's slide, from 5000 to 5500.
    SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), 0, 5500);
    position(1).AddKeyAtTime(0);
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    // The copy has the 3000 ms of the title's slide and begins at 8000. The photo that reaches
    // over its start adds no slide.
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000, 8000})) << times();
}

TEST_F(SlideShow, AClosingTitleKeepsItsSlideIfWordsForTheDeletedPhotoReachOverIt) {
    session.showsStoryboard = true;
    for (const char* const name : {"титул", "подпись", "песня", "d"}) Composition().DeleteObject(*find(name));
    Add<MVObjectText>("конец", 12'000, 16'000);
    // As words they keep their slide when the photo on it is deleted. They begin at 8000 and last
    // until 12'600, so they also lie over the first 600 ms of the closing title, which must keep
    // its start at 12'000.
    find("слова")->flags |= kIsWords;
    session.SetCurrentTime(8000);
    DeleteObjects(session, {find("c")->Serial()}, "");
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 5000, 8000, 12'000}));
}

TEST_F(SlideShow, ATitleBetweenPhotosHasASlideThoughTheOpeningIsSeenOverAll) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Add<MVObjectShape>("знак", 0, 5000);
    Composition().duration = 5000;
    for (const char* name : {"a", "b"}) AddPhoto().SetName(name);
    EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
    // The photos are now at 4000 and 9000, each 5000 long. Here the opening shape is made to last
    // over the whole film, and "b" goes to 13'000, which leaves a gap of 4000 for the title. The
    // shape lies there too, but that must not hide the title's slide.
    find("знак")->duration = Composition().duration = 18'000;  // in the timeline
    find("b")->origin += 4000;
    Add<MVObjectText>("титул", 9000, 13'000);
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 9000, 13'000}));
}

TEST_F(SlideShow, AHeadingOverPhotosLeavesTheOpeningThatComesBetweenThem) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("титул")).MVObject::SetName("титул");
    }
    for (const char* name : {"a", "b"}) AddPhoto().SetName(name);
    Add<MVObjectText>("год", 5000, 15'000);
    const auto isOnOpening = [&] {
        return std::ranges::any_of(Composition().Objects(), [&](const MVObject& each) {
            return each.GetName().starts_with("год") &&
                   GetSharedTime(GetTimeSpan(each), GetTimeSpan(*find("титул"))) > 0;
        });
    };
    // The opening comes to lie behind "a" first, and behind both photos of the heading in the
    // second pass. The heading must leave it free in either place, and be one again when the
    // opening returns to the front.
    for (const char* place : {"a", "b"}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf("титул"), SlideOf(place)), LResult::Done);
        EXPECT_FALSE(isOnOpening()) << times();
        AddPhoto();  // gets the heading, too
        EXPECT_EQ(MoveSlide(task, session, SlideOf("титул"), 0), LResult::Done);
        // The length of the film is converted, since an integer variable can't initialize a double
        // within braces.
        EXPECT_EQ(GetTimeSpan(*find("год")), (MVTimeSpan{5000, static_cast<double>(Composition().duration)}))
            << times();
    }
}

TEST_F(SlideShow, ANewPhotoBehindAnOpeningHasTheLogoOfThePhotosOnce) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Add<MVObjectText>("титул", 0, 5000);
    Composition().duration = 5000;
    for (const char* name : {"a", "b", "c"}) AddPhoto().SetName(name);
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectShape>("знак")), 5000, 20'000);
    // The order is a, title, b, c, so the logo is divided around the title. The new photo then
    // comes between the title and "b", beside the start of the logo's second part.
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    for (int i = 0; i < 2; ++i) {
        const size_t place = PlaceNewPhoto(SlideOf("b"));
        const MVTimeSpan photo = GetTimeSpan(Composition().InsertChild(place, std::move(added_[0])));
        // Counts the parts of the logo that are seen together with the new photo. 0 would mean
        // that it was left out, and 2 that both a prolonged part and a copy lie over it. In the
        // second pass the photo before it is a new one, too.
        EXPECT_EQ(std::ranges::count_if(Composition().Objects(),
                                        [&](const MVObject& each) {
                                            return each.GetName().starts_with("знак") &&
                                                   GetSharedTime(GetTimeSpan(each), photo) > 0;
                                        }),
                  1)
            << times();
    }
}

// It appears there when the photo before it has faded out.
TEST_F(SlideShow, ACopiedSlideIsOneThoughItsTextAppearsLater) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    DeleteObjects(session, {find("d 1")->Serial()}, "");
    const std::vector<double> before = starts();
    Add<MVObjectText>("имена", static_cast<int64_t>(before.back()) + 1000, Composition().duration);
    // The text begins 1000 ms behind the start of its slide. The key at -1000 in its own time lies
    // at that start and carries the flag, so the slide and the text belong together.
    find("имена")->GetTransform().GetAnchor().AddKeyAtTime(-1000).flags |= kBeginsDrawnPage;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // One copy, one more start. Two would mean that the empty first second and the text were
    // counted as separate slides.
    EXPECT_EQ(starts().size(), before.size() + 1) << times();
}

TEST_F(SlidesTest, AClosingTitleOnSeveralSlidesLastsUntilTheEnd) {
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const MVObject& photo = AddPhoto();
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    EXPECT_EQ(photo.GetStart(), 0) << times();
    SetShowDuration(session.GetProject(), Composition(), 12'000);
    EXPECT_EQ(find("левый")->GetEnd(), 12'000) << times();
}

TEST_F(SlideShow, ALogoOverAllPhotosReturnsInSeveralSteps) {
    session.showsStoryboard = true;
    // The first step cuts the show down to the first photo, and the following ones bring back 4000
    // ms at a time. The title must grow with each step and still be a single object.
    for (const int64_t duration : {4000, 8000, 12'000, 16'000})
        SetShowDuration(session.GetProject(), Composition(), duration);
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 16'000})) << times();
}

TEST_F(SlidesTest, AShortTitleOnTheFirstSlideIsRepeatedOnItsCopy) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    SetTimeSpan(Object(0), 0, 3000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The slide of 5000 is copied to 5000 to 10'000, and the title with its 3000 ms to 5000 to
    // 8000. So one object is left at 4000, both are there at 6000, and one again at 9000.
    for (const auto& [time, count] : {std::pair(4000, 1U), {6000, 2U}, {9000, 1U}})
        EXPECT_EQ(Composition().GetVisibleObjectsAt(time).size(), count) << time;
}

TEST_F(SlideShow, APhotoThatZoomsUntilItsLastFrameStaysWhole) {
    Composition().format.frameRate = 30;
    MVPointParameter& zoom = find("c")->GetTransform().GetScale();
    zoom.SetKeyAtTime({1, 1}, 0);
    // At 30 frames per second the last frame of a photo of 4000 ms begins at about 3967. This key
    // is therefore the end of the zoom, not the start of another slide in the last 33 ms.
    zoom.SetKeyAtTime({2, 2}, 3967);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("a")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("a 4000-8000 b 8000-12000 c 0-4000 d 12000-16000 "));
    EXPECT_THAT(zoom.CopyKeyTimes(), ElementsAre(0, 3967));
}

// Only the title makes slides, and it is there on all of them.
TEST_F(SlideShow, AnOpeningIsCopiedWithoutTheSlidesOfPhotosThatFollowIt) {
    Composition().RemoveChildren();
    Add<MVObjectText>("Анна и Иван", 0, 16'000);
    for (int i = 0; i < 3; ++i) added_.push_back(photo_.CreateObject());
    // PlaceOnSlides gives the photos their times behind the title, while the objects still belong
    // to added_. They are handed over to the composition afterwards.
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    for (auto& photo : added_) Composition().AppendChild(std::move(photo));
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    // The copy of the opening takes 16'000 to 32'000, and the three photos follow with 5000 each.
    // The title's end must not make it last over them.
    EXPECT_THAT(starts(), ElementsAre(0, 16'000, 32'000, 37'000, 42'000));
}

TEST_F(SlideShow, ASlideWithAMovedFigureStaysWithoutItsCaption) {
    session.showsStoryboard = true;
    TellTale(4);
    Add<MVObjectText>("Привет", 2000, 3000);
    DeleteObjects(session, {find("Привет")->Serial()}, "");
    // The figure's own poses begin these slides, so the caption's deletion leaves the list as it
    // is.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 4000));

    session.commands.Add(ListEditCommands());
    Add<MVObjectText>("Привет", 2000, 3000);
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 1000).CreateObject()).origin = 2000;
    Composition().SelectObject(*find("Привет"));
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("Привет")->GetStart(), 0);
    // The words last as long as the slide at 2000. They aren't cut together with the selected
    // caption, and stay with the figure when that is pasted at 0.
    EXPECT_EQ(find("w")->GetStart(), 2000) << "the figure speaks";
}

TEST_F(SlideShow, ALogoBeyondTheEndIsNoPhoto) {
    MVObject& logo = Composition().InsertChild(0, photo_.CreateObject());
    logo.SetName("логотип");
    SetTimeSpan(logo, 13'000, 17'000);
    // Small, and in front of the photos. It ends at 17'000, behind the last photo, so it could be
    // taken for the last one when the show gets longer. It is "d" that must be stretched from
    // 16'000 to 20'000.
    logo.GetTransform().GetScale().constant = {0.1, 0.1};
    SetShowDuration(session.GetProject(), Composition(), 20'000);
    EXPECT_EQ(find("d")->GetEnd(), 20'000);
}

TEST_F(SlideShow, AnOpeningInANewCompositionLastsAsLongAsAPhoto) {
    // A text that fills a film of 30'000 is shortened to 5000 for the first photo. One that fills
    // 20'000 keeps that length, and the photo begins behind it.
    for (const auto& [duration, length] : {std::pair(30'000, 5000), {20'000, 20'000}}) {
        Composition().RemoveChildren();
        Composition().duration = duration;
        Add<MVObjectText>("Начало", 0, duration);
        PlaceNewPhoto();
        EXPECT_EQ(find("Начало")->GetEnd(), length);
        EXPECT_EQ(added_[0]->GetStart(), length);
    }
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    Add<MVObjectText>("Начало", 0, 30'000);
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 12'000).CreateObject());
    PlaceNewPhoto();
    EXPECT_EQ(find("Начало")->GetEnd(), 12'000) << "as long as its words";
    for (const auto& [sound, length] : {std::pair(70'000, 5000), {6000, 6000}}) {
        Composition().RemoveChildren();
        Composition().duration = 30'000;
        Add<MVObjectText>("Начало", 0, 30'000);
        // The sound takes the place of the photo that the last PlaceNewPhoto left in added_[0].
        // 70'000 ms are longer than the film and don't set the length of the opening, while 6000
        // do.
        added_[0] = MVAudioSource("/a.wav", 1000, 1, sound).CreateObject();
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        Composition().AppendChild(std::move(added_[0]));
        EXPECT_EQ(Composition().duration, length) << "also with music or words alone";
        PlaceNewPhoto();
        EXPECT_EQ(find("Начало")->GetEnd(), length);
    }
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    Add<MVObjectText>("Отсчет", 0, 30'000);
    for (int i = 0; i < 10; ++i) static_cast<MVObjectText&>(Object(0)).GetText().AddKeyAtTime(1000 * i);
    Composition().AppendChild(MVAudioSource("/song.wav", 1000, 1, 25'000).CreateObject());
    PlaceNewPhoto();
    // The last of the ten keys is at 9000, one second before the expected end, so the last number
    // is shown as long as the others. The song of 25'000 doesn't prolong it.
    EXPECT_EQ(find("Отсчет")->GetEnd(), 10'000) << "as long as it changes";
}

TEST_F(SlideShow, TheTimeBehindACaptionWithoutItsPhotoIsDeletedAlone) {
    session.showsStoryboard = true;
    Add<MVObjectText>("меню", 12'000, 16'000);
    DeleteObjects(session, {find("d")->Serial()}, "x");
    MVObject& line = *find("титул");  // runs over all slides, and then stands still
    for (const double time : {0, 16'000}) line.GetTransform().GetPosition().SetKeyAtTime({time / 16'000, 0}, time);
    // The film gets a rest of 3000 ms behind the caption's slide, in which the line stands still.
    // The line is made as long as the film, so it is there as well.
    Composition().duration = line.duration = 19'000;
    ASSERT_EQ(starts().back(), 16'000);
    // Deleting the last slide takes just these 3000 ms. The caption before it has no photo either,
    // but belongs to another slide.
    EXPECT_EQ(DeleteSlide(task, session, starts().size() - 1), LResult::Done);
    EXPECT_TRUE(find("меню"));
    EXPECT_EQ(Composition().duration, 16'000);
}

TEST_F(SlideShow, TheFirstPhotoIsCopiedWithItsCaptions) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    PlaceNewPhoto();
    auto& photo = static_cast<MVObject&>(Composition().AppendChild(std::move(added_[0])));
    photo.GetTransform().GetScale().AddKeyAtTime(0);  // as after "add the first slide"
    Add<MVObjectText>("цена", 500, 5000);
    Add<MVObjectShape>("ценник", 0, 5000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Both slides have 5000 ms. The caption begins 500 ms late on the first one, and its copy does
    // so at 5500. Each copy lies directly in front of its original, so they cover each other in
    // the same order as before.
    EXPECT_EQ(times(), "d 1 5000-10000 d 0-5000 цена 1 5500-10000 цена 500-5000 ценник 1 5000-10000 ценник 0-5000 ");
}

TEST_F(SlideShow, TheSlidesBeforeThePhotosStayWithoutTheirText) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectText>("Начало", 0, 5000);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (int i = 0; i < 2; ++i) {
        PlaceNewPhoto();
        Composition().AppendChild(std::move(added_[0]));
    }
    DeleteObjects(session, {find("Начало")->Serial()}, "");
    // The two photos and one more object: a slide that loses its text doesn't take away that of
    // the other.
    EXPECT_EQ(Composition().GetChildren().size(), 3U) << "each slide has its own";
    session.SetCurrentTime(0);
    DeleteObjects(session, {Object(0).Serial()}, "");
    EXPECT_EQ(Composition().GetChildren().size(), 2U);
    // The two objects that are left are the photos at 2000 and 7000. The starts at 0 and 1000
    // belong to slides on which nothing is left.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 7000));
}

TEST_F(SlideShow, NewPhotosComeBehindTheTitle) {
    // The caption is put in front of the title, so the title isn't the first child any more.
    Composition().InsertChild(0, Composition().TakeChild(*find("подпись")));
    // The children are the caption, the title, a, b, c and d, so index 5 is directly in front of
    // "d" and behind the title. The new photo isn't in the listing below, as it is still in
    // added_, but the title already lasts for it: 16'000 + 5000.
    EXPECT_EQ(PlaceNewPhoto(), 5U);
    EXPECT_EQ(added_[0]->GetStart(), 16'000);
    EXPECT_EQ(times(),
              "подпись 4500-7500 титул 0-21000 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 "
              "слова 8000-12600 песня 0-17000 ");
}

TEST_F(SlideShow, ANewPhotoComesBehindATitleThoughAPictureLiesInFrontOfThat) {
    photo_.path = "/рамка.png";
    SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), 4000, 8000);
    // The picture on "b" lies in front of the title. The new photo must not be sorted in beside
    // it, as that would hide the title, but directly in front of "b".
    EXPECT_EQ(PlaceNewPhoto(SlideOf("c")), Composition().IndexOfChild(*find("b")));
}

TEST_F(SlideShow, ASlideGoesWithAllThatIsOnItThoughTheOneBeforeHasTheSameFrame) {
    session.showsStoryboard = true;
    photo_.path = "/рамка.png";
    // Both frames are inserted at index 0, so the later one, on "c", is Object(0) below.
    for (const int64_t start : {4000, 8000})
        SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, start + 4000);
    DeleteObjects(session, {Object(0).Serial(), find("c")->Serial(), find("слова")->Serial()}, "");
    // The frame, the photo and its words are deleted in one go, so nothing is left on the slide
    // and its 4000 ms go, too. The same picture on the slide before isn't a reason to keep it.
    EXPECT_EQ(Composition().duration, 12'000) << times();
}

TEST_F(SlideShow, CaptionsOfSeveralSlidesAreChangedWhereOneIsSeen) {
    session.showsStoryboard = true;
    Add<MVObjectText>("имя", 10'500, 12'000);
    Add<MVObjectText>("дата", 13'000, 16'000);
    for (const char* first : {"подпись", "имя", "дата"}) {
        Select("подпись, имя, дата");
        session.SetCurrentTime(11'000);
        // The time goes to the start of the selected caption that is seen at 11'000, which is the
        // one from 10'500, no matter which of the three is passed.
        MVEdit(session, "").GoToStartOfSlide(*find(first));
        EXPECT_EQ(Composition().currentTime, 10'500) << first;
    }
}

TEST_F(SlideShow, ASlowCaptionEndsWithItsPhoto) {
    session.showsStoryboard = true;
    session.SetCurrentTime(5000);
    SetObjectSpeed(session, find("подпись")->Serial(), 0.5);
    // At half speed the caption needs 6000 ms instead of 3000 and would last until 10'500. It is
    // cut where "b" ends.
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{4500, 8000}));
}

TEST_F(SlideShow, ACaptionStaysAwayFromTheStartOfAPhoto) {
    find("подпись")->origin = 9000;  // until the end of the next photo
    find("подпись")->duration = 7000;
    // "b" has two slides because of its fade, so "c" is slide 3 and "d" is slide 4. They change
    // places.
    EXPECT_EQ(MoveSlide(task, session, 4, 3), LResult::Done);
    // The caption lay over all of "d" and over "c" but for its first second. Now it is divided:
    // "d" has it from the start, and on "c" it begins at 12'000 + 1000. "c" lasts for 4600 ms at
    // the end of the film, as long as its words.
    EXPECT_EQ(times(),
              "титул 0-16600 подпись 1 13000-16600 подпись 8000-12000 a 0-4000 b 4000-8000 c 12000-16600 d 8000-12000 "
              "слова 12000-16600 песня 0-16600 ");
}

TEST_F(SlideShow, AHeadingOverAllPhotosBeginsWithTheSameSlideOfTheFirstOne) {
    // The key at 1500 divides "a" into two slides, and the heading begins with the second one.
    for (const double time : {0, 1500}) find("a")->GetTransform().GetRotation().SetKeyAtTime(time, time);
    MVObject& heading = *find("титул");
    SetTimeSpan(heading, 1500, 16'000);
    for (const double time : {0, 500}) heading.GetTransform().GetOpacity().SetKeyAtTime(time / 500, time);
    EXPECT_EQ(SetSlideLength(task, session, 0, 2500), LResult::Done);
    // The heading moves with its slide, from 1500 to 2500. Its fade isn't stretched: at 2750, half
    // of the 500 ms are over.
    EXPECT_EQ(GetTimeSpan(heading), (MVTimeSpan{2500, 17'000}));
    EXPECT_NEAR(heading.GetTransform().GetOpacity().GetValueAtTime(heading.GetLocalTime(2750)), 0.5, 1e-9);
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    // The whole photo goes, not just its first 1500 ms, so the film is 4000 shorter. The late
    // start of the heading was a matter of "a" alone.
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 12'000})) << "the next photo had it from the start";
}

TEST_F(SlideShow, AHeadingOverAllPhotosEndsWithTheSameSlideOfTheLastOne) {
    for (const double time : {0, 2500}) find("d")->GetTransform().GetRotation().SetKeyAtTime(time, time);
    // The heading ends at 14'500, where the second slide of "d" begins. That slide gets longer,
    // but the heading isn't seen on it and must not follow.
    find("титул")->duration = 14'500;
    EXPECT_EQ(SetSlideLength(task, session, starts().size() - 1, 5000), LResult::Done);
    EXPECT_EQ(find("титул")->GetEnd(), 14'500) << times();
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("титул")->GetEnd(), find("c")->GetEnd()) << "the photo before had it until its end";
}

TEST_F(SlideShow, ALogoThatEndsLongBeforeTheLastPhotoLastsForAShorterOneBehindIt) {
    Composition().duration = 20'000;
    find("d")->duration = 8000;
    // The title ends 3500 ms before the last photo does, at 20'000. The new photo takes 20'000 to
    // 25'000, and the title counts as one over all photos and lasts to its end.
    find("титул")->duration = 16'500;
    MVEdit(session, "").ChangeProject();
    PlaceNewPhoto();
    EXPECT_EQ(find("титул")->GetEnd(), 25'000);
}

// Small photos without keys are seen beside it.
TEST_F(SlideShow, ANameThatEndsBeforeItsSlideDoesNotFillThatAmongSmallPhotos) {
    Composition().RemoveChildren();
    Composition().duration = 18'000;
    Add<MVObjectShape>("имя", 4500, 6700);
    for (const double time : {0, 200, 1800})
        find("имя")->GetTransform().GetOpacity().SetKeyAtTime(time > 0 ? 1 : 0, time);
    for (const int64_t start : {0, 4800, 12'000}) {
        MVObject& photo = Composition().AppendChild(photo_.CreateObject());
        if (start < 12'000) photo.GetTransform().GetScale().constant = {0.4, 0.4};
        // The small photos take 0 to 4800 and 4800 to 10'800, and the large one begins at 12'000.
        SetTimeSpan(photo, start, start == 0 ? 4800 : start + 6000);
    }
    Add<MVObjectShape>("лист", 12'000, 18'000);
    AddTwoPoses(*find("лист"), 12'000);
    // The keys of the name, which starts at 4500, give 4700 and 6300. The small photos begin no
    // slides.
    EXPECT_THAT(starts(), testing::ElementsAre(4500, 4700, 6300, 12'000, 14'000));
    EXPECT_EQ(SetSlideLength(task, session, 2, 7000), LResult::Done);
    // Slide 2 runs from 6300 to 12'000, but the name is there for its first 400 ms alone. When the
    // slide gets longer, the name may grow a little, but not fill it.
    EXPECT_LT(find("имя")->GetEnd(), 7000);
}

TEST_F(SlideShow, ACaptionOfTwoPhotosDoesNotGoOn) {
    Composition().RemoveChildren();
    PlaceNewPhoto();
    Composition().AppendChild(std::move(added_[0]));
    PlaceNewPhoto();
    Composition().AppendChild(std::move(added_[0]));
    Add<MVObjectShape>("подпись", 3000, 7000);
    PlaceNewPhoto();
    // The caption ends within the second photo, so it belongs to these two and not to all. A third
    // photo leaves its end alone.
    EXPECT_EQ(find("подпись")->GetEnd(), 7000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    // The first photo's copy takes 5000 to 10'000. The caption begins 3000 ms into each of them,
    // so it is divided there: 3000 to 5000, and from 5000 + 3000 = 8000 over the copy until 7000 +
    // 5000 = 12'000 on the photo behind it.
    EXPECT_EQ(find("подпись")->GetEnd(), 5000);
    EXPECT_EQ(find("подпись 1")->GetStart(), 8000);
    EXPECT_EQ(find("подпись 1")->GetEnd(), 12'000);
}

TEST_F(SlideShow, ATitleCanStillBeMovedOnAllOfThem) {
    auto& title = Composition().InsertChild(0, std::make_unique<MVObjectText>("Лето"));
    title.duration = 16'000;
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(title.GetEnd(), 20'000);
    // Keys for the position would fix the title to places at certain times, and dragging it would
    // then change it on one slide instead of everywhere.
    EXPECT_FALSE(title.GetTransform().GetPosition().HasKeys());
}

TEST_F(SlideShow, TitlesThatEndSomewhatEarlierLastAsLongAgainAsTheLastPhoto) {
    auto& title = Composition().InsertChild(0, std::make_unique<MVObjectText>("Лето"));
    title.duration = 14'700;
    // The title ends 2700 ms into "d", which becomes shorter than that and then gets its old
    // length back. The title must follow it back instead of staying at its shortened end.
    for (const int length : {1000, 4000}) EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), length), LResult::Done);
    EXPECT_GT(title.GetEnd(), 14'000);
}

// It would divide the first one, which was cut off there.
TEST_F(SlideShow, TitlesThatFlyInOverTwoPhotosBeginNoSlide) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Add<MVObjectText>("Лето", 1000, 8000);
    find("Лето")->GetTransform().GetPosition().SetKeyAtTime({1, 0}, 0);
    find("Лето")->GetTransform().GetPosition().SetKeyAtTime({0, 0}, 700);
    session.SetCurrentTime(6000);
    Composition().SelectObject(*find("b"));
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("a")->GetEnd(), 4000);
    EXPECT_EQ(find("b")->GetStart(), 4000);
}

// Music may last longer than all photos.
TEST_F(SlideShow, ALogoOverAllPhotosIsAlsoOnNewOnesInALongerShow) {
    Composition().duration = 60'000;
    const size_t place = PlaceNewPhoto(SlideOf("c"));
    Composition().InsertChild(place, std::move(added_[0]));
    // The new photo comes before "c" and makes the photos end at 21'000. The title follows them,
    // not the film, which is 60'000 long.
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 21'000})) << times();
    PlaceNewPhoto();
    // The second photo is still in added_, but has its times already, so they can be compared with
    // the title's.
    EXPECT_EQ(find("титул")->GetEnd(), added_[0]->GetEnd()) << times();
}

// The show got longer for its music. Then the only slide was copied, and got shorter.
TEST_F(SlideShow, ACaptionLastsAsLongAsItsPhotoInALongShow) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    const size_t place = PlaceNewPhoto();
    Composition().InsertChild(place, std::move(added_[0]));
    Add<MVObjectText>("дата", 0, Composition().duration);
    Composition().duration = 90'000;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    // The caption must follow its photo down to 5000, though both belonged to a film of 90'000
    // when the slide was copied.
    for (const char* const name : {"d", "дата"}) EXPECT_EQ(GetTimeSpan(*find(name)), (MVTimeSpan{0, 5000})) << times();
}

TEST_F(SlideShow, ATitleMayEndSomewhatBehindTheLastPhotoOfALongShow) {
    Composition().duration = 60'000;
    // The photos end at 16'000 and the added slide lasts until 20'000. A title that ends 1000 ms
    // behind the photos is prolonged to the new end. Those until 40'000 or 60'000 already cover
    // the new slide and stay.
    for (const auto& [end, newEnd] : {std::pair{17'000, 20'000}, {40'000, 40'000}, {60'000, 60'000}}) {
        find("титул")->duration = end;
        EditInTimeline();
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        EXPECT_EQ(find("d 1")->GetStart(), 16'000) << "no white moment before it";
        EXPECT_EQ(find("титул")->GetEnd(), newEnd);
        session.Undo();
    }
}

TEST_F(SlideShow, ATitleLastsForItsLongerSlideBelowALogo) {
    // Everything moves back by 4000, which leaves an opening without a photo. The title is then
    // stretched over the whole film, so it is the logo of this test.
    for (MVObject& object : Composition().Objects()) object.origin += 4000;
    Composition().duration = 20'000;
    SetTimeSpan(*find("титул"), 0, 20'000);
    Add<MVObjectText>("имя", 0, 3000);  // the first photo was dragged away from it somewhat
    EXPECT_EQ(SetSlideLength(task, session, 0, 6000), LResult::Done);
    // The name ended 1000 ms before its slide did. It is taken to fill the slide and lasts for all
    // of its 6000 ms, not for 4500 as it would in proportion.
    EXPECT_EQ(find("имя")->GetEnd(), 6000) << times();
}

TEST_F(SlideShow, PhotosStayBehindATitleThatIsSeenOverAllOfThem) {
    for (MVObject& object : Composition().Objects()) object.origin += object.GetName() == "титул" ? 0 : 3000;
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 5000), LResult::Done);
    // The first 3000 ms show the title alone. A longer last slide is no reason to close that gap
    // and pull the photos to the start.
    EXPECT_EQ(find("a")->GetStart(), 3000) << times();
}

// Behind two photos, on a slide that was made without one. It was pulled to the left, to fade in over the second photo.
class TitleOverLastSlide : public SlideShow {
protected:
    // The title begins at 9000 and has faded in at 10'000, where the second photo ends. The
    // flagged key at 1000 in its own time marks that moment as the start of its slide, so the
    // title begins 1000 ms before the slide it belongs to.
    TitleOverLastSlide() {
        Composition().RemoveChildren();
        Composition().duration = 15'000;
        Add<MVObjectShape>("титул", 9000, 15'000);
        MVTransform& title = find("титул")->GetTransform();
        title.GetAnchor().AddKeyAtTime(1000).flags |= kBeginsDrawnPage;
        for (const double value : {0, 1}) title.GetOpacity().SetKeyAtTime(value, 1000 * value);
        for (const int64_t start : {0, 5000}) {
            MVObject& photo = Composition().AppendChild(photo_.CreateObject());
            SetTimeSpan(photo, start, start + 5000);
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
        }
    }
    // Finds slides by time, because both photos have the same name here.
    size_t SlideAt(double time) { return FindSlideAtTime(ListSlides(Composition()), time); }
};

TEST_F(TitleOverLastSlide, ItsCopyGoesWithItsOwnSlide) {
    EXPECT_EQ(DuplicateSlide(task, session, SlideAt(10'000)), LResult::Done);
    // The copy's slide goes from 15'000 to 5000, between the photos. Either title still begins
    // 1000 ms before its slide, at 4000 and at 14'000, to fade in over the photo in front of it.
    EXPECT_EQ(MoveSlide(task, session, SlideAt(15'000), SlideAt(5000)), LResult::Done);
    EXPECT_EQ(times(), "титул 1 4000-10000 титул 14000-20000 d 0-5000 d 10000-15000 ");
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, SlideAt(15'000)), LResult::Done);
    EXPECT_EQ(times(), "титул 9000-15000 d 0-5000 d 5000-10000 ");
}

TEST_F(TitleOverLastSlide, FadesInOverACaption) {
    Add<MVObjectText>("подпись", 500, 5000);
    // The photos change places, so the caption comes to the second one and lasts until 10'000. The
    // title keeps its early start though they are seen together for 1000 ms.
    EXPECT_EQ(MoveSlide(task, session, SlideAt(0), SlideAt(5000)), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{9000, 15'000})) << times();
}

TEST_F(TitleOverLastSlide, FadesInAgainAfterItWasTheFirstOne) {
    for (const bool hasText : {false, true}) {
        if (hasText) Add<MVObjectText>("текст", 10'000, 15'000);
        const std::string before = times();
        const auto getFirstOpacity = [&] {
            const MVObject& title = *find("титул");
            // inPoint is the title's own time at its first moment, so this is the opacity with
            // which it appears.
            return title.GetTransform().GetOpacity().GetValueAtTime(static_cast<double>(title.inPoint));
        };
        EXPECT_EQ(MoveSlide(task, session, SlideAt(10'000), 0), LResult::Done);
        // As the first slide it has nothing to fade in over, so it is there at once. Back behind
        // the photos it must start with 0 again, at the time it had before.
        EXPECT_EQ(getFirstOpacity(), 1);
        EXPECT_EQ(MoveSlide(task, session, 0, SlideAt(10'000)), LResult::Done);
        EXPECT_EQ(getFirstOpacity(), 0);
        EXPECT_EQ(times(), before);
    }
}

TEST_F(SlideShow, AHeadingStaysOnPhotosThatLastUntilTheEndBelowOthers) {
    for (const auto& [first, deleted] : {std::pair(5000, 2), {0, 0}}) {
        Composition().RemoveChildren();
        Composition().duration = 20'000;
        for (const int64_t start : {0, 5000, 10'000, 15'000})
            SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, 20'000);
        Add<MVObjectText>("титр", first, first + 10'000);
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        // The heading covers two photos. In the first row slide 2, from 10'000 to 15'000, is
        // deleted and the heading stays on the one at 5000. In the second row the first slide goes
        // and the heading stays on the one that moves up to 0.
        EXPECT_EQ(DeleteSlide(task, session, static_cast<size_t>(deleted)), LResult::Done);
        ASSERT_TRUE(find("титр"));
        EXPECT_EQ(GetTimeSpan(*find("титр")), MVTimeSpan(first, first + 5000));
    }
}

TEST_F(SlideShow, ATitleThatMovesLaterBeginsItsSlideAtOnce) {
    Add<MVObjectText>("конец", 16'000, 26'000);
    Composition().duration = 26'000;
    // The title begins to move 4000 ms after its start, at 20'000 in the film. Its slide must
    // begin at 16'000 all the same, not with the first key.
    for (const double time : {4000, 8000})
        find("конец")->GetTransform().GetPosition().SetKeyAtTime({time / 1e4, 0}, time);
    EXPECT_THAT(starts(), testing::Contains(16'000));
}

TEST_F(SlideShow, ACaptionThatBeginsBeforeItsPhotoWaitsForOthers) {
    Add<MVObjectText>("раз", 2000, 4000);
    Add<MVObjectText>("два", 11'000, 16'000);  // of the last photo
    // It appears over the last second of "c" and fades out in its own last second, both within
    // 1000 ms.
    const std::pair<int, double> fades[] = {{0, 0}, {1000, 1}, {4000, 1}, {5000, 0}};
    for (const auto& [time, value] : fades) find("два")->GetTransform().GetOpacity().SetKeyAtTime(value, time);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    // The order is b, c, a, d. The first caption covers the second half of "a", which is now 8000
    // to 12'000. The other one would begin at 11'000, on top of it, so it starts 1000 ms later,
    // with "d".
    EXPECT_EQ(GetTimeSpan(*find("раз")), (MVTimeSpan{10'000, 12'000})) << times();
    const MVObject& later = *find("два");
    EXPECT_EQ(later.GetStart(), 12'000);
    for (const int64_t time : {later.inPoint, later.inPoint + later.duration})
        EXPECT_EQ(later.GetTransform().GetOpacity().GetValueAtTime(static_cast<double>(time)), 0);
}

TEST_F(SlideShow, PhotosThatEndAFrameEarlyLeaveNoSlide) {
    // "c" ends 30 ms before "d" begins, and its zoom ends there with a key. Neither that key nor
    // the gap may add a start between 8000 and 12'000.
    find("c")->duration = 3970;
    for (const double time : {0, 3970}) find("c")->GetTransform().GetScale().SetKeyAtTime({1 + time / 4000, 1}, time);
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000));
}

TEST_F(SlideShow, AHeadingThatReachesIntoAPhotoKeepsItsEnd) {
    Add<MVObjectText>("глава", 0, 9700);  // two photos, and the start of the third one
    for (const auto& [from, to] : {std::pair("b", "c"), {"b", "c"}})
        EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("глава")), (MVTimeSpan{0, 9700})) << times();
}

TEST_F(SlideShow, ATextOverTwoPhotosStaysWhenANewOneBetweenThemGoes) {
    for (const char* const name : {"b", "c", "d"}) {
        MVObject& photo = *find(name);
        // Each photo is put in front of the ones before it, so that it fades in over them.
        Composition().InsertChild(0, Composition().TakeChild(photo));
        for (const double value : {0, 1}) photo.GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    }
    for (const char* const name : {"a", "b", "c"}) find(name)->duration = 5000;
    Add<MVObjectText>("глава", 3000, 6000);
    // Another path, so the new photo differs from those that are there.
    photo_.path += '+';
    AddMedia(photo_.CreateObject(), SlideOf("b"));
    // The new photo brings 5000 ms between "a" and "b", on both of which the text is seen. It
    // lasts over the new one, until 6000 + 5000.
    EXPECT_EQ(GetTimeSpan(*find("глава")), (MVTimeSpan{3000, 11'000})) << times();
    // The slide just before "b" is that of the new photo.
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b") - 1), LResult::Done);
    ASSERT_TRUE(find("глава")) << times();
    EXPECT_EQ(GetTimeSpan(*find("глава")), (MVTimeSpan{3000, 6000})) << times();
}

TEST_F(SlideShow, APhotoGoesOnBehindATransparentFrame) {
    Composition().RemoveChildren();
    Composition().duration = 16'000;
    // An image with transparency and the size of a whole picture. It lies in front of photo "6"
    // from 10'000 on, but that photo is still seen through it.
    const MVImageSource frame("/frame.png", LImageFormat(PixelBGRA32, 1280, 720));
    for (const auto& [start, end] : {std::pair(0, 6000), {6000, 16'000}, {10'000, 16'000}}) {
        MVObject& photo = Composition().InsertChild(
            0, start == 10'000 ? MVImageSource(frame, MVCopy::New).CreateObject() : photo_.CreateObject());
        photo.SetName(std::to_string(start / 1000));
        SetTimeSpan(photo, start, end);
    }
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    // Photo "6" comes first and keeps its 10'000 ms. The frame begins 4000 ms after it, as before,
    // instead of ending the photo there.
    EXPECT_EQ(times(), "10 4000-10000 0 10000-16000 6 0-10000 ");
}

// Saved as an image of the frame's size, for example
TEST_F(SlideShow, ATransparentLogoOverAllLeavesAPhotoBetweenLongTitlesItsSlide) {
    for (const LPixelType format : {PixelBGR24, PixelBGRA32}) {
        Composition().RemoveChildren();
        Composition().duration = 16'000;
        Add<MVObjectText>("титул", 0, 6000);
        Add<MVObjectText>("конец", 10'000, 16'000);
        MVImageSource photo("/photo.png", LImageFormat(format, 1280, 720));
        SetTimeSpan(Composition().AppendChild(photo.CreateObject()), 6000, 10'000);
        MVImageSource logo("/logo.png", LImageFormat(PixelBGRA32, 1280, 720));
        SetTimeSpan(Composition().InsertChild(0, logo.CreateObject()), 0, 16'000);
        Composition().InsertChild(PlaceNewPhoto(1), std::move(added_[0]));
        EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
        // The new photo takes 6000 to 11'000, and slide 2, the old photo, goes. The film is 16'000
        // + 5000 - 4000 = 17'000 long, and the logo covers all of it in one piece, whether the
        // photo itself could be transparent or not.
        EXPECT_EQ(times(), "logo 0-17000 титул 0-6000 конец 11000-17000 d 6000-11000 ") << format;
    }
}

TEST_F(SlideShow, ANewPhotoLiesBehindTheTitleThoughAllOthersWereDeleted) {
    session.showsStoryboard = true;
    for (const char* const name : {"a", "b", "c", "d"}) {  // words keep their slides
        Composition().AppendChild(MVAudioSource("/a.wav", 1000, 1, 2000).CreateObject()).flags |= kIsWords;
        // The sound was just appended, so it is the last child. It begins with its photo.
        Object(Composition().GetChildren().size() - 1).origin = find(name)->GetStart();
    }
    for (const char* const name : {"подпись", "a", "b", "c", "d"}) DeleteObjects(session, {find(name)->Serial()}, "");
    session.SetCurrentTime(4000);
    // A higher index lies further behind. There is no other photo left to sort the new one beside,
    // so the title is the one thing that shows where it belongs.
    EXPECT_GT(PlaceNewPhoto(), Composition().IndexOfChild(*find("титул")));
    EXPECT_EQ(added_[0]->GetStart(), 4000);
}

TEST_F(SlideShow, OnlyACopiedSlideStaysWithoutItsPhotoAndItsCaption) {
    session.showsStoryboard = true;
    auto* const caption = As<MVObjectShape>(find("подпись"));
    caption->GetVertexPath().SetEllipse({0, 0}, 0.1, 0.1);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    const int64_t duration = Composition().duration;
    for (const char* const name : {"b 1", "подпись 1"}) DeleteObjects(session, {find(name)->Serial()}, "");
    // The copied slide stays as an empty one when its photo and its caption are deleted. The
    // original slide vanishes with its content below, and the film loses 4000 ms.
    EXPECT_EQ(Composition().duration, duration);
    for (const char* const name : {"b", "подпись"}) DeleteObjects(session, {find(name)->Serial()}, "");
    EXPECT_EQ(Composition().duration, duration - 4000);
}

TEST_F(SlideShow, AClosingTitleLastsAsLongAsTheSlideThatWasMadeForIt) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 16'000), LResult::Done);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    DeleteObjects(session, {find("d 1")->Serial()}, "");
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("Конец"));
    }
    // "d" lasts from 12'000 to 28'000, and its copy from 28'000 to 44'000. The text is as long as
    // the slide that was left empty, not as long as a usual new one.
    EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects().at(0)), (MVTimeSpan{28'000, 44'000}));
}

TEST_F(SlideShow, ATitleThatMovesInANewCompositionIsAsShortBeforePhotosAsOneThatRests) {
    for (const int64_t lastKey : {0, 3000, 8000}) {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        Add<MVObjectText>("титул", 0, kNewDuration);
        // With 0 as the last key, both calls set the same moment, so the title rests. The other
        // two move until 3000 or 8000.
        for (const int64_t time : {int64_t{0}, lastKey})
            find("титул")->GetTransform().GetPosition().SetKeyAtTime({0, time / 10'000.0}, static_cast<double>(time));
        Composition().InsertChild(PlaceNewPhoto(), std::move(added_[0]));
        // The title stays for one second behind its last key, but at least for 5000 ms. That gives
        // 5000, 5000 and 9000, and the photo follows at once.
        EXPECT_EQ(find("титул")->GetEnd(), std::max<int64_t>(lastKey + 1000, 5000));
        EXPECT_EQ(Object(0).GetStart(), find("титул")->GetEnd()) << times();
    }
}

TEST_F(SlideShow, ATextOverSeveralPhotosIsAlsoOnThoseThatComeBetweenThem) {
    SetTimeSpan(*find("подпись"), 4000, 12'000);  // on b and c
    // The first photo comes between "b" and "c", so the caption is on it and ends 5000 later, at
    // 17'000. The second one comes before "b", in front of the caption, which is therefore moved
    // by 5000 but not prolonged.
    const std::pair<const char*, MVTimeSpan> photos[] = {{"c", {4000, 17'000}}, {"b", {9000, 22'000}}};
    for (const auto& [next, expected] : photos) {
        const size_t place = PlaceNewPhoto(SlideOf(next));
        Composition().InsertChild(place, std::move(added_[0]));
        EXPECT_EQ(GetTimeSpan(*find("подпись")), expected) << "after a photo came in front of " << next;
    }
}

TEST_F(SlideShow, ATitleOverAllPhotosStaysOneThoughASingleOneIsLeft) {
    for (const char* photo : {"d", "c", "b"}) EXPECT_EQ(DeleteSlide(task, session, SlideOf(photo)), LResult::Done);
    EXPECT_EQ(find("титул")->GetEnd(), 4000);
    const size_t place = PlaceNewPhoto();
    Composition().InsertChild(place, std::move(added_[0]));
    // One photo of 4000 is left below the title, which might then pass for its caption. It is
    // still a title over all photos, and lasts for the 5000 ms of the new one.
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 9000}));
}

TEST_F(SlideShow, ATitleOverDrawnSlidesAndAPhotoIsOnThePhotoThatReplacesIt) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectShape>("лиса", 0, 5000);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const bool isFirst : {true, false}) {
        const size_t place = PlaceNewPhoto();
        Composition().InsertChild(place, std::move(added_[0]));
        // In the first pass the photo gets a title over everything and is then deleted. The second
        // photo replaces it and stays, so the pass ends here.
        if (!isFirst) break;
        SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectText>("титул")), 0, Composition().duration);
        EXPECT_EQ(DeleteSlide(task, session, ListSlides(Composition()).size() - 1), LResult::Done);
    }
    EXPECT_EQ(find("титул")->GetEnd(), Composition().duration);
}

TEST_F(SlideShow, ATitleThatBeginsBeforeThePhotosStaysWholeThoughASingleOneIsLeft) {
    find("a")->origin = 2000;
    find("a")->duration = 2000;
    for (const char* photo : {"a", "b", "c"}) EXPECT_EQ(DeleteSlide(task, session, SlideOf(photo)), LResult::Done);
    // The title was there for 2000 ms before the first photo, and these remain. With the 4000 ms
    // of "d" they make 6000.
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 6000})) << times();
}

TEST_F(SlideShow, ATextLastsAsLongAsTheSlideThatIsSeen) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    // Adds a text at the given time, as if the user had typed it there, and returns the span that
    // it gets.
    const auto type = [&](int64_t time) {
        session.SetCurrentTime(time);
        MVEdit edit(session, "Добавить текст");
        return GetTimeSpan(AddObject(session, edit, std::make_unique<MVObjectText>("Лето")));
    };
    find("a")->duration = 3500;  // in the timeline, a moment was left behind it
    // 3900 lies in the gap that "a" leaves before "b". The text belongs to the slide of "a" and
    // lasts until the next one begins, not just until the photo ends.
    EXPECT_EQ(type(3900), (MVTimeSpan{0, 4000}));
    Composition().duration = 90'000;  // at the last end, the last photo is still shown
    // At the very end of the last photo that photo still counts as shown, though the film goes on.
    // Once a song fills the rest, the time behind the photos is a slide of its own.
    EXPECT_EQ(type(16'000), (MVTimeSpan{12'000, 16'000}));
    find("песня")->duration = 90'000;
    EXPECT_EQ(type(90'000), (MVTimeSpan{16'000, 90'000}));
    UndoAll();
    Composition().duration = 16'000;
    Add<MVObjectText>("подпись d", 12'500, 14'000);
    DeleteObjects(session, {find("d")->Serial()}, "");
    // "d" is gone and a caption from 12'500 to 14'000 is left. The new text gets the whole slide,
    // not the span of that caption.
    EXPECT_EQ(type(13'000), (MVTimeSpan{12'000, 16'000}));
}

TEST_F(SlidesTest, CaptionsAndWordsAreForTheDetailThatIsShown) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    MVTransform& camera =
        Composition().AppendChild(MVImageSource("/картина.png", kPhoto).CreateObject()).GetTransform();
    SetTimeSpan(Object(0), 0, Composition().duration = 30'000);
    // The positions divide the painting into three details of 10'000 ms each, like slides within
    // one photo.
    for (const double time : {0, 10'000, 20'000}) {
        camera.GetPosition().AddKeyAtTime(time);
        if (time < 20'000) camera.GetScale().AddKeyAtTime(time);  // the last two are as large
    }
    AddPhoto();
    for (const int64_t start : {20'000, 10'000}) {
        session.SetCurrentTime(start);
        MVEdit edit(session, "x");
        EXPECT_EQ(GetTimeSpan(AddObject(session, edit, std::make_unique<MVObjectText>("рука"))),
                  (MVTimeSpan{static_cast<double>(start), static_cast<double>(start) + 10'000}));
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/голос.wav", 1000, 1, 3000).CreateObject()};
        PlaceOnSlides(edit.ChangeProject(), Composition(), words);
        // The words for a detail begin with it, not with the photo, which starts at 0.
        EXPECT_EQ(Composition().AppendChild(std::move(words[0])).GetStart(), start);
    }
    for (const double length : {12'000, 10'000}) {  // they go along if an earlier detail gets another length
        EXPECT_EQ(SetSlideLength(task, session, 0, length), LResult::Done);
        std::vector<double> words;
        for (const MVObject& each : Composition().Objects()) {
            if (IsSound(each)) words.push_back(GetTimeSpan(each).start);
        }
        // The first detail sets when the second one begins, and the third one follows 10'000
        // later. The order doesn't matter, as the sounds were added from the back to the front.
        EXPECT_THAT(words, testing::UnorderedElementsAre(length, length + 10'000));
    }
    session.commands.Add(ListEditCommands());
    session.SetCurrentTime(10'000);
    const auto captions = Composition().GetVisibleObjectsAt(10'000);
    Composition().SelectObject(*captions.back());
    ASSERT_EQ(captions.back()->Type(), MVNodeType::TextObject);
    // The copy is made on the second detail. Then the time goes to 20'000, so the paste happens on
    // the third one, and the caption must get its span.
    for (const int command : {kCmdCopy, kCmdPaste}) {
        session.commands.Run(session, command);
        session.SetCurrentTime(20'000);
    }
    EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects().at(0)), (MVTimeSpan{20'000, 30'000}));
    // The last words need more time. The others stay with their details.
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/голос.wav", 1000, 1, 12'000).CreateObject()};
    words[0]->SetName("долго");
    session.SetCurrentTime(20'000);
    PlaceOnSlides(session.GetProject(), Composition(), words);
    Composition().AppendChild(std::move(words[0]));
    EXPECT_EQ(MoveSlide(task, session, 3, 0), LResult::Done);
    // The last photo is now the first slide with 5000 ms, and the details begin behind it, still
    // 10'000 apart.
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000, 15'000, 25'000}));
    camera.GetOpacity().SetKeyAtTime(0, 0);  // a fade is no detail
    camera.GetOpacity().SetKeyAtTime(1, 1000);
    session.SetCurrentTime(15'000);
    MVEdit edit(session, "x");
    EXPECT_EQ(GetTimeSpan(AddObject(session, edit, std::make_unique<MVObjectText>("лицо"))),
              (MVTimeSpan{15'000, 25'000}));
}

TEST_F(SlideShow, AnOpeningIsShortThoughASongWasAddedBeforeThePhotos) {
    for (const int64_t length : {30'000, 60'000}) {  // typed before the song, or behind it
        Composition().RemoveChildren();
        Composition().duration = 60'000;
        Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 1, 60'000).CreateObject());
        // A text of 30'000 was typed before the film got as long as its song, and one of 60'000
        // after that. Neither length was chosen for an opening, so both become 5000.
        Add<MVObjectText>("Начало", 0, length);
        PlaceNewPhoto();
        EXPECT_EQ(find("Начало")->duration, 5000);
        EXPECT_EQ(added_[0]->GetStart(), 5000);
    }
}

TEST_F(SlideShow, PhotosFollowANestedOpeningAtOnce) {
    auto& compositions = session.GetProject().compositions;
    // The project owns the nested composition, and the object in the show refers to it. Its 7000
    // ms are the length of the opening, and the first photo begins there instead of after a usual
    // title.
    auto& opening = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 7000, 30));
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    Composition().AppendChild(opening.CreateObject());
    PlaceNewPhoto();
    EXPECT_EQ(added_[0]->GetStart(), 7000);
}

TEST_F(SlideShow, ABadgeIsOnNewPhotosThoughADrawnTitleWasMoved) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    Add<MVObjectShape>("заставка", 0, kNewDuration);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    const auto drop = [&](std::optional<size_t> next) {
        const size_t place = PlaceNewPhoto(next);
        Composition().InsertChild(place, std::move(added_[0]));
    };
    for (int i = 0; i < 4; ++i) drop({});
    for (const char* const badge : {"знак", "ползет"}) Add<MVObjectShape>(badge, 0, Composition().duration);
    // The second badge has a key, so it moves or may move, while the first one rests. Both must be
    // prolonged in the same way.
    find("ползет")->GetTransform().GetPosition().AddKeyAtTime(500);
    drop(2);
    EXPECT_EQ(MoveSlide(task, session, 0, 2), LResult::Done);
    drop(4);
    for (const char* const badge : {"знак", "ползет"})
        EXPECT_EQ(GetTimeSpan(*find(badge)), (MVTimeSpan{0, 31'000})) << times();
}

TEST_F(SlideShow, ACaptionStaysWithItsPhotoBehindADrawnSlide) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Add<MVObjectShape>("лиса", 0, 1000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);
    for (int i = 0; i < 2; ++i) {
        const size_t place = PlaceNewPhoto();
        Composition().InsertChild(place, std::move(added_[0])).SetName(i == 0 ? "e" : "f");
    }
    Add<MVObjectText>("дата", 2500, 7500);  // it begins with its photo but for a slip of the mouse
    DeleteObjects(session, {find("e")->Serial()}, "");
    // The date is left on the slide of the deleted photo and keeps it. It must not be cut where
    // the drawn slide ends, though it begins a little before that.
    EXPECT_EQ(GetTimeSpan(*find("дата")), (MVTimeSpan{2500, 7500})) << times();
}

TEST_F(SlideShow, ACaptionGoesWithTheFirstPhotoThoughThatBeginsLater) {
    find("a")->origin = 300;  // dragged in the timeline
    Add<MVObjectText>("дата", 0, 4000);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    // The photo begins 300 ms after its caption, at 300, but they share the first slide and go
    // together.
    EXPECT_FALSE(find("дата")) << times();
}

TEST_F(SlideShow, ACaptionEndsWithItsPhotoThoughTheNextOneHidesAnother) {
    opacity().ReplaceKeys({});
    // "a" is seen no longer, as "b" lies in front of it without a fade. Its hidden last second
    // must not be taken for a passage in which a caption waits.
    find("a")->duration += 1000;  // behind the second photo
    Add<MVObjectText>("дата", 8000, 12'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("b")->GetStart(), 8000);
    // The order is a, c, b, d. "c" now ends at 8000, where "b" starts, and so does the date that
    // belongs to it.
    EXPECT_EQ(find("дата")->GetEnd(), 8000);
}

TEST_F(SlideShow, ATextSaysTheSameOnTheFirstSlideThoughItOnlyHasKeysOnLaterOnes) {
    TellTale(3);
    Add<MVObjectText>("текст", 0, 3000);
    MVTextParameter& text = static_cast<MVObjectText*>(find("текст"))->GetText();
    // The text has no key for the first slide, so until 1000 it shows the value of its first key,
    // "а". On the last slide it is "б".
    for (const double time : {1000, 2000}) {
        MVString letter;
        letter.SetText(time == 1000 ? "а" : "б");
        text.SetKeyAtTime(letter, time);
    }
    EXPECT_EQ(MoveSlide(task, session, 2, 1), LResult::Done);
    // The last slide is now the second one. At 500 the text still says "а", though the key that it
    // came from has moved, and at 1500 it says "б".
    EXPECT_EQ(text.GetValueAtTime(500).GetText(), "а");
    EXPECT_EQ(text.GetValueAtTime(1500).GetText(), "б");
}

TEST_F(SlideShow, CaptionsKeepTheTimesThatTheUserGaveThemOnAShorterSlide) {
    Composition().DeleteObject(*find("титул"));
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 8000), LResult::Done);
    // Three captions of 2500 ms follow each other up to 20'000, where the long "d" ends. They are
    // pressed together when it is shortened to 3000.
    for (const int64_t start : {12'500, 15'000, 17'500}) Add<MVObjectText>("надпись", start, start + 2500);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 3000), LResult::Done);
    // New objects are appended, so the last one is the third caption. It is pulled 500 ms to the
    // left by hand, over the one before it.
    Composition().ListObjects().back()->origin -= 500;
    const auto getCaptions = [&] { return times().substr(times().find("надпись")); };
    const std::string before = getCaptions();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    // "c" goes to the front, but "d" still begins at 12'000, so its captions have no reason to
    // change. The overlap that the user made must not be put right.
    EXPECT_EQ(getCaptions(), before);
}

TEST_F(SlideShow, TheCaptionOfAPhotoThatIsHardlySeenWithoutFadesGoesAlong) {
    // "b" fades in until 5000, and "c" begins to cover it at 5400. It is seen without a fade for
    // 400 ms.
    SetTimeSpan(*find("b"), 4000, 6400);
    SetTimeSpan(*find("c"), 5400, 12'000);
    SetTimeSpan(*find("подпись"), 5000, 6400);
    MVNumberParameter& fade = find("c")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(0, 0);
    fade.SetKeyAtTime(1, 1000);
    // The slide behind the fade of "b" is moved, which takes the whole photo along, and the
    // caption must go with it in spite of the short time.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b") + 1, 0), LResult::Done);
    EXPECT_EQ(find("подпись")->GetEnd(), find("b")->GetEnd()) << times();
}

TEST_F(SlideShow, ACaptionDoesntWaitOnASlideThatIsTooShort) {
    find("a")->duration = 5000;
    SetTimeSpan(*find("подпись"), 5000, 8000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 900), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    // On its old slide the caption waited 1000 ms for the fade of "b". The slide now has 900 ms in
    // all, so such a wait would leave nothing of it, and it lasts for the whole slide.
    EXPECT_EQ(find("подпись")->duration, 900) << times();
}

TEST_F(SlideShow, ALogoFromTheSecondSlideOnBecomesWholeAgain) {
    session.showsStoryboard = true;
    MVObject& logo = Composition().InsertChild(0, MVImageSource("/logo.png", kPhoto).CreateObject());
    logo.SetName("лого");
    logo.GetTransform().GetScale().constant = {0.2, 0.2};
    SetTimeSpan(logo, 4000, 16'000);
    const std::string before = times();
    // "a" goes behind "c", which gives b, c, a, d. The logo isn't on "a", so it is divided into
    // two parts around it. When "a" returns to the front, the listing must be the same as before,
    // with one logo.
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("c")), LResult::Done);
    EXPECT_NE(find("лого 1"), nullptr) << times();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), 0), LResult::Done);
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, ACaptionKeepsTheStartThatWasTypedForIt) {
    for (const char* name : {"титул", "подпись", "c", "слова", "песня"}) Composition().DeleteObject(*find(name));
    MVObject& film = Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject());
    film.origin = 8000;
    film.GetTransform().GetPosition().AddKeyAtTime(0);
    Add<MVObjectText>("имя", 9600, 11'000);
    for (const int opacity : {0, 1}) find("имя")->GetTransform().GetOpacity().SetKeyAtTime(opacity, 500 * opacity);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("f"), 800), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("b")), LResult::Done);
    // Measured from the start of the film clip, so the result doesn't depend on where the slides
    // before it have gone.
    EXPECT_EQ(find("имя")->GetStart() - film.GetStart(), 800);
}

TEST_F(SlideShow, ALogoStillGrowsOnItsPhotoThoughThatIsNoLongerTheLastOne) {
    MVPointParameter& size = find("титул")->GetTransform().GetScale();
    // The title begins at 0, so its key times are film times: it grows from 13'000 to 14'000,
    // while "d" is seen. The new photo comes behind, and the keys must not be moved to it as the
    // new last photo.
    for (const double time : {13'000, 14'000}) size.SetKeyAtTime({time / 10'000, 1}, time);
    AddPhoto();
    EXPECT_THAT(size.CopyKeyTimes(), testing::ElementsAre(13'000, 14'000));
}

TEST_F(SlideShow, ACaptionThatReachedOverTheNextPhotoDoesntReachOverTheClosingTitle) {
    for (const char* name : {"титул", "подпись", "c", "d"}) Composition().DeleteObject(*find(name));
    find("a")->duration = 5000;
    Add<MVObjectText>("титр", 1000, 5700);
    Add<MVObjectText>("конец", 8000, 12'000);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    // The caption reached 1700 ms into "b". With "b" gone, the closing title begins at 8000 - 4000
    // = 4000, and the caption ends there rather than lie over it.
    EXPECT_EQ(GetTimeSpan(*find("титр")), (MVTimeSpan{1000, 4000})) << times();
}

TEST_F(SlideShow, AllLettersAppearThatWereStillTypedWhileTheNextPhotoFadedIn) {
    find("a")->duration = 5000;
    find("a")->GetTransform().GetPosition().SetKeyAtTime({0.1, 0}, 2000);
    Add<MVObjectText>("титр", 3000, 5000);
    // The return type is written out so that the lambda returns a reference. Without it the
    // parameter would be copied. It looks the text up with each call, as a change may put another
    // object in its place.
    const auto getProgress = [&]() -> MVNumberParameter& {
        return static_cast<MVObjectText*>(find("титр"))->GetTextAnimParam(MVPropertyId::TextAnimation);
    };
    static_cast<MVObjectText*>(find("титр"))->animationMode = MVTextAnimation::Typewriter;
    // The letters appear during the whole 2000 ms of the text. The last ones come between 4000 and
    // 5000, when "b" already fades in.
    for (const double time : {0, 2000}) getProgress().SetKeyAtTime(time / 2000, time);
    const std::function<LResult()> changes[] = {
        [&] { return SetSlideLength(task, session, 0, 1000); },
        [&] { return DeleteSlide(task, session, SlideOf("b")); },
        [&] { return MoveSlide(task, session, SlideOf("a"), SlideOf("d")); },
    };
    for (const auto& change : changes) {
        EXPECT_EQ(change(), LResult::Done);
        const MVObject& title = *find("титр");
        // Whatever shortens the text, the typing must be complete when it ends, not cut off with
        // the time that was lost.
        EXPECT_NEAR(getProgress().GetValueAtTime(title.GetLocalTime(title.GetEnd())), 1, 0.01) << times();
        session.Undo();
    }
}

TEST_F(SlideShow, APhotoThatWasMovedFromItsHeadingTakesItsSlideAlong) {
    session.showsStoryboard = true;
    for (const char* const name : {"титул", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    Add<MVObjectShape>("заголовок", 4000, 12'000);  // on "b" and "c"
    Composition().InsertChild(0, Composition().TakeChild(*find("заголовок")));
    // "c" goes behind "d", so the heading is divided: one part on "b", and one on the last slide.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    EXPECT_TRUE(find("заголовок 1")) << times();
    session.SetCurrentTime(find("c")->GetStart() + 1000);
    DeleteObjects(session, {find("c")->Serial()}, "x");
    // The part of the heading over "c" doesn't keep the slide alive, so the 4000 ms go with the
    // photo. The heading over "b" must survive that.
    EXPECT_EQ(Composition().duration, 12'000) << times();
    EXPECT_TRUE(find("заголовок") || find("заголовок 1")) << times();
}

TEST_F(SlideShow, AHeadingIsAlsoOnAShortPhotoThatMostlyFadesIn) {
    for (const char* name : {"титул", "слова"}) Composition().DeleteObject(*find(name));
    Composition().duration = 14'000;
    find("c")->duration = 5100;
    find("d")->duration = 2000;
    // "d" lasts for 2000 ms and needs 1100 of them to fade in, while "c" is still seen below it
    // until 13'100. More than half of its slide is shared with the photo before.
    for (const double time : {0, 1100}) find("d")->GetTransform().GetOpacity().SetKeyAtTime(time / 1100, time);
    Add<MVObjectText>("заголовок", 8000, 14'000);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("d")), LResult::Done);
    // The copy adds 2000 ms, and the heading covers "c", "d" and the copy in one piece. It must
    // not be taken for a caption of "c" that just lasts into the fade.
    EXPECT_EQ(GetTimeSpan(*find("заголовок")), (MVTimeSpan{8000, 16'000})) << times();
}

}  // namespace
