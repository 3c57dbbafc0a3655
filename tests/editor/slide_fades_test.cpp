// Photos that fade into each other, or are pushed in
#include "editor/slides/slide_fades.h"

#include <functional>

#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/messages.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_exchange.h"
#include "editor/slides/slide_flags.h"
#include "editor/write_value.h"
#include "effects/records/effect_types.h"
#include "model/text_object.h"
#include "project/project_items.h"
#include "tests/editor/slide_show.h"

namespace {

using testing::ElementsAre;

// Runs nine changes on one show and undoes each, so every row of the table starts from the same
// four photos. In the expected strings, a name is followed by its start and end in milliseconds;
// the names "a" to "d" are photos, and the others lie over them or are heard. A copy gets the name
// of its original with " 1" behind it.
TEST_F(SlideShow, KeepsFadesCaptionsAndWords) {
    const std::string before = times();
    ASSERT_EQ(before,
              "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 "
              "слова 8000-12600 песня 0-16000 ");
    // Four photos give five starts, because "b" fades in from 4000 to 5000 and gets a second slide
    // where it is wholly there. The slide numbers below count that one too: 1 and 2 both belong to
    // "b", 3 is "c" and 4 is "d".
    ASSERT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000));
    const struct {
        std::function<LResult()> change;
        // The whole show as times() prints it, in the order of the objects. A row therefore also
        // fails if a change puts an object in front of another one, not only if a time is wrong.
        // In the row that moves slide 3 to 4, "c" lasts 4600 instead of 4000, as the words on it
        // do, and the show grows to 16600.
        const char* times;
    } changes[] = {
        {[&] { return MoveSlide(task, session, 2, 0); },
         "титул 0-16000 подпись 500-3500 a 4000-8000 b 0-4000 c 8000-12000 d 12000-16000 слова 8000-12600 "
         "песня 0-16000 "},
        {[&] { return MoveSlide(task, session, 0, 1); },
         "титул 0-16000 подпись 500-3500 a 4000-8000 b 0-4000 c 8000-12000 d 12000-16000 слова 8000-12600 "
         "песня 0-16000 "},
        {[&] { return MoveSlide(task, session, 1, 2); }, before.c_str()},
        {[&] { return MoveSlide(task, session, 3, 0); },
         "титул 0-16000 подпись 8500-11500 a 4000-8000 b 8000-12000 c 0-4000 d 12000-16000 слова 0-4600 "
         "песня 0-16000 "},
        {[&] { return MoveSlide(task, session, 3, 4); },
         "титул 0-16600 подпись 4500-7500 a 0-4000 b 4000-8000 c 12000-16600 d 8000-12000 слова 12000-16600 "
         "песня 0-16600 "},
        {[&] { return DeleteSlide(task, session, 0); },
         "титул 0-12000 подпись 500-3500 b 0-4000 c 4000-8000 d 8000-12000 слова 4000-8600 песня 0-12000 "},
        {[&] { return DeleteSlide(task, session, 3); },
         "титул 0-12000 подпись 4500-7500 a 0-4000 b 4000-8000 d 8000-12000 песня 0-12000 "},
        {[&] { return DuplicateSlide(task, session, 0); },
         "титул 0-20000 подпись 8500-11500 a 1 4000-8000 a 0-4000 b 8000-12000 c 12000-16000 d 16000-20000 "
         "слова 12000-16600 песня 0-17000 "},
        {[&] { return SetSlideLength(task, session, 3, 2000); },
         "титул 0-14000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-10000 d 10000-14000 слова 8000-12600 "
         "песня 0-14000 "},
    };
    // The rows share one session, so each has to leave the show as it found it. The assertion at
    // the end of the loop stops the test at the first row that doesn't, since the rows after it
    // would report misleading times.
    for (size_t i = 0; i < std::size(changes); ++i) {
        EXPECT_EQ(changes[i].change(), LResult::Done);
        EXPECT_EQ(times(), changes[i].times) << i;
        // Keys are in the time of the photo itself, so the fade is looked for at the same two
        // times wherever "b" went: half seen after 500, wholly seen after 3000. This also holds in
        // the rows that make "b" the first photo, as its first key has no kFadesOverLast here.
        EXPECT_EQ(opacity().GetValueAtTime(500), 0.5) << i;
        EXPECT_EQ(opacity().GetValueAtTime(3000), 1) << i;
        // Moving slide 1 to 2 stays within the two slides of "b" and changes nothing, so there is
        // nothing of that row to undo.
        if (times() != before) session.Undo();
        ASSERT_EQ(times(), before);
    }
}

// Otherwise the user would click the photo before it, and the new one would move while it fades in.
TEST_F(SlideShow, ACopyThatFadesInIsSeenAndMovedAsAWhole) {
    session.showsStoryboard = true;
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    MVObject& copy = *find("b 1");
    // The copy begins to fade in at its start and is there 1000 later. The current time has to be
    // set to that later moment, as a click at the start would still meet the photo before it.
    EXPECT_EQ(Composition().currentTime, copy.GetStart() + 1000);
    Composition().SelectObject(copy);
    MVPointParameter& place = copy.GetTransform().GetPosition();
    {
        MVEdit edit(session, "Переместить объект");
        // The current time is 1000 after the start of the copy, but the new place must go into the
        // key at 0. A second key at 1000 would make the copy glide from its old place to {1, 2}
        // while it fades in.
        WriteValue(edit, Composition(), copy, place, MVPoint{1, 2});
    }
    EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0));
    EXPECT_EQ(place.GetValueAtTime(0), (MVPoint{1, 2}));
}

// The counterpart of a still photo that is moved as a whole: here the photo really moves during
// its fade, from the key at 0 to the one at 1000. An edit of something else, the blend mode, must
// not take the two keys for one pose and join them.
TEST_F(SlideShow, APhotoThatComesInWhileItFadesInGoesOnDoingSo) {
    session.showsStoryboard = true;
    MVObject& photo = *find("b");
    MVPointParameter& place = photo.GetTransform().GetPosition();
    for (const double time : {0, 1000}) place.SetKeyAtTime({time - 1000, 0}, time);
    Composition().SelectObject(photo);
    session.SetCurrentTime(photo.GetStart());
    // The edit is a temporary object, so it is over at the end of this statement, and what an edit
    // does to the keys when it ends has been done before the next line looks at them.
    MVEdit(session, "Изменить режим смешивания").Change(photo).blendMode = 1;
    EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0, 1000));
}

// "c" slides in from the side over the end of "b", for which "b" lasts 1000 longer. Wherever "c"
// is put, the photo that is then before it has to last longer in the same way, and "b" has to get
// its extra second back when "c" returns.
TEST_F(SlideShow, APhotoThatIsPushedInOverAnotherNeedsOneBehindItElsewhere) {
    MVObject& photo = *find("c");
    // An object with a lower index is drawn in front of those with higher ones. A photo that is
    // pushed in has to be in front of the one that it covers, or its movement would be hidden
    // behind that.
    Composition().MoveInOrder({&photo}, Object(0), false);
    for (const double time : {0, 1000}) photo.GetTransform().GetPosition().SetKeyAtTime({time - 1000, 0}, time);
    find("b")->duration += 1000;
    // The first move makes "c" the first photo, the second one puts it behind "b" again. So the
    // order is a, b, c, d as before, with "c" from 8000 and "b" until 9000, a second beneath the
    // push.
    for (const char* const place : {"a", "b"})
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf(place)), LResult::Done);
    EXPECT_EQ(find("c")->GetStart(), 8000);
    EXPECT_EQ(find("b")->GetEnd(), 9000);
}

TEST_F(SlideShow, APhotoThatIsPushedInIsSeenAfterThat) {
    MVObject& photo = *find("b");
    Composition().MoveInOrder({&photo}, Object(0), false);
    // The fade of "b" is taken away here, so that its movement alone decides when it counts as
    // seen.
    opacity().DropKeys(1000);
    for (const double time : {0, 1000}) photo.GetTransform().GetPosition().SetKeyAtTime({time - 1000, 0}, time);
    find("a")->duration += 1000;
    Add<MVObjectShape>("знак", 5000, 16'000);
    // The slide of "b" begins at 4000, but its movement lasts until 5000, and that is the moment
    // at which the photo is in its place. The shape starts exactly there, so it begins with the
    // photo as far as a viewer can tell.
    EXPECT_EQ(FindSeenTime(Composition(), 4000), 5000);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    // The copy makes the show 4000 longer, and the shape grows by the same amount in one piece. If
    // its start at 5000 were taken for the middle of the slide, it would be divided between the
    // photo and its copy.
    EXPECT_THAT(times(), testing::HasSubstr("знак 5000-20000")) << "as if it had faded in";
}

// The logo starts at 5000, where "b" has faded in, and lasts until the end. It has to be
// recognized as lying on all of "b" in spite of the second that it misses, or else copying that
// slide would leave a hole in it.
TEST_F(SlideShow, ALogoThatBeginsWhenItsPhotoHasFadedInStaysWholeWhenThatIsCopied) {
    Add<MVObjectShape>("знак", 5000, 16'000);
    // The flag marks a fade that belongs to the change from the last photo. Such a fade is put
    // before the start of the photo when there is no photo before it, and comes back with one.
    find("b")->GetTransform().GetOpacity().Keys()[0].flags |= kFadesOverLast;
    // The first round gives the logo a fade of its own, 0 at 0 and 1 at 500; the second one has
    // none. Both must lead to the same single logo from 5000 to 20000.
    for (const bool fadesIn : {true, false}) {
        MVNumberParameter& look = find("знак")->GetTransform().GetOpacity();
        for (int i = 0; fadesIn && i < 2; ++i) look.SetKeyAtTime(i, 500 * i);
        EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
        EXPECT_THAT(times(), testing::HasSubstr("знак 5000-20000"));
        session.Undo();
        find("знак")->GetTransform().GetOpacity().RemoveKeys();
    }
    // It doesn't wait where the photo is there at once, or fades in over another part of it.
    for (const int64_t start : {0, 5000}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("a")), LResult::Done);
        EXPECT_EQ(find("знак")->GetStart(), start) << times();
    }
    MVNumberParameter& fade = find("c")->GetTransform().GetOpacity();
    for (const double value : {0, 1}) fade.SetKeyAtTime(value, 1000 * value);
    fade.Keys()[0].flags |= kFadesOverLast;
    // After both moves the order is c, b, a, d. The logo lay on "b", "c" and "d" but not on "a",
    // so it is divided. Its part on "b" starts at 4000 and not at 5000, because "c" before it has
    // the logo too, and waiting would make it blink.
    for (const auto& [photo, next] : {std::pair("b", "a"), {"c", "b"}})
        EXPECT_EQ(MoveSlide(task, session, SlideOf(photo), SlideOf(next)), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("знак 1 0-4000 знак 4000-8000"));
}

// One heading spans several photos and lies between them in depth: in front of some, behind those
// that fade in later. Moving a photo out of its range and back may cut it into parts, and these
// have to be joined again at the end.
TEST_F(SlideShow, AHeadingBecomesWholeAgainThoughPhotosFadeInOverItsParts) {
    Composition().RemoveChildren();
    Composition().duration = 0;
    const std::vector<std::string> names{"a", "b", "c", "d", "e"};
    for (const std::string& name : names) {
        // PlaceNewPhoto makes room in the show and returns the index at which the photo belongs,
        // but leaves the photo itself in added_[0]. The caller has to insert it there, and can do
        // so once, as it is moved out.
        const size_t place = PlaceNewPhoto();
        Composition().InsertChild(place, std::move(added_[0])).SetName(name);
    }
    for (size_t i = 1; i < names.size(); ++i) {  // pulled in the timeline
        MVObject& photo = *find(names[i]);
        // The start is pulled back by 1000 and the end stays, so each photo from the second one on
        // overlaps the one before it by the length of its fade. As each is also brought to the
        // front, the last photo ends up at index 0.
        SetTimeSpan(photo, photo.GetStart() - 1000, photo.GetEnd());
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
        Composition().MoveInOrder({&photo}, Object(0), false);
    }
    // The photos last 5000 each, so with the earlier starts "d" begins at 14000. The heading ends
    // there, and at index 2 it is behind "e" and "d" but in front of "c", "b" and "a".
    Composition().InsertChild(2, std::make_unique<MVObjectText>("глава")).duration = 14'000;  // behind the next photo
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("e")), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("глава 0-14000"));
}

// The heading lasts until 9000, a second longer than the slides of "a" and "b", because "c" fades
// in over it from 8000. That second belongs to the fade, so it has to follow the end of the
// heading wherever "c" goes.
TEST_F(SlideShow, AHeadingThatStaysForTheNextFadeBecomesWholeAgain) {
    for (const char* const name : {"титул", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    for (const char* const name : {"a", "b"}) find(name)->duration += 1000;
    for (const double value : {0, 1}) find("c")->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    Add<MVObjectText>("зал", 0, 9000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    // The same call as before, but now "c" is before "b", so it moves back behind it. The two
    // calls cancel each other out, and the heading must have its exact times again.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("зал")), (MVTimeSpan{0, 9000})) << times();
}

// The heading covers "a", "b" and "c", and "d" fades in over its last second. Moving "a" behind
// "c" changes which photo is the last one below the heading, but the slides that it covers stay
// the same, so it must still reach 13000.
TEST_F(SlideShow, AHeadingStaysUntilTheNextPhotoHasFadedInWhicheverPhotoIsItsLast) {
    for (const char* const name : {"титул", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    for (const char* const name : {"a", "c"}) find(name)->duration += 1000;
    for (const double value : {0, 1}) find("d")->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    Add<MVObjectText>("зал", 0, 13'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("a")->GetStart(), 8000);
    EXPECT_EQ(find("зал")->GetEnd(), 13'000);
}

// As the first photo, "b" has nothing to fade in over. Its keys are not deleted but moved before
// its start: from 0 and 1000 to -1000 and 0, so that it is wholly seen from its first moment and
// can get its fade back later.
TEST_F(SlideShow, APhotoThatWasMovedToTheStartMayFadeInThere) {
    MVNumberParameter& fade = opacity();
    fade.Keys()[0].flags |= kFadesOverLast;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_THAT(fade.CopyKeyTimes(), testing::ElementsAre(-1000, 0));
    // This changes the fade by hand while "b" is the first photo. From then on the keys are the
    // user's own, and moving two other photos must not put them back before the start.
    fade.MapKeyTimes(-1000, 2);  // in the timeline
    const std::vector<double> slow = fade.CopyKeyTimes();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(fade.CopyKeyTimes(), slow);
}

// Without "a" and what lies over it, nothing is seen before "b" any more. Then the next change of
// the slides, though it concerns "c" and "d", has to treat "b" like the first photo and move its
// fade to -1000 and 0.
TEST_F(SlideShow, ThePhotoBehindADeletedStartIsThereAtOnce) {
    opacity().Keys()[0].flags |= kFadesOverLast;
    for (const char* const name : {"титул", "подпись", "песня", "a"}) Composition().DeleteObject(*find(name));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    EXPECT_THAT(opacity().CopyKeyTimes(), ElementsAre(-1000, 0)) << times();
}

// A heading over "a", "b" and "c" fades out during its last second. When "d" comes between "b" and
// "c", the heading is divided, and its first part must get a fade-out at its own end instead of
// being cut off.
TEST_F(SlideShow, APartOfAHeadingFadesOutTogetherWithItsPhoto) {
    for (const char* const name : {"титул", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    for (const char* const name : {"a", "b", "c"}) find(name)->duration += 1000;
    for (const double value : {0, 1}) {
        for (const char* const name : {"c", "d"})
            find(name)->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    }
    // In the first round the fade-out runs from 11000 to 12000, before "d" appears, in the second
    // one from 12000 to 13000, while "d" fades in. Both must give the same result, a part that
    // fades out from 8000 to 9000, while "d" fades in behind "b".
    for (const int end : {12'000, 13'000}) {  // when the next photo begins to fade in, or is there
        {
            MVEdit edit(session, "x");
            edit.ChangeComposition();
            Add<MVObjectText>("зал", 0, end);
            for (const double value : {1, 0})
                find("зал")->GetTransform().GetOpacity().SetKeyAtTime(value, end - 1000 * value);
        }
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
        const MVObject& part = *find("зал");
        EXPECT_THAT(part.GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(8000, 9000)) << end << times();
        EXPECT_EQ(part.GetEnd(), 9000);
        // One step takes back the move, the other one the edit that added the heading, so that the
        // next round can add it with another end.
        session.Undo();
        session.Undo();
    }
}

// Such as a hidden number
TEST_F(SlideShow, WhatCoversAPictureStaysUntilTheNextOneHasFadedIn) {
    for (const bool areParts : {false, true}) {  // of one film
        Composition().RemoveChildren();
        Composition().duration = 20'000;
        for (int i = 0; i < 4; ++i) {
            photo_.path = photo_.name = std::string(1, static_cast<char>('a' + i));
            MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), 30'000);
            MVObject& photo = Composition().AppendChild(areParts ? film.CreateObject() : photo_.CreateObject());
            photo.SetName(photo_.name);
            // Each part of the film starts 1000 behind the end of the one before: at 1000, 7000,
            // 13000 and 19000 of the file. The film goes on beyond each cut, so the parts can't be
            // mistaken for one uncut piece.
            photo.inPoint = areParts ? 6000 * i + 1000 : 0;
            SetTimeSpan(photo, 5000 * i, 5000 * (i + 1));
        }
        MVObject& next = *find("d");
        next.inPoint -= areParts ? 1000 : 0;
        SetTimeSpan(next, 14'000, 20'000);
        // The time of keys counts from the start of the source, not from where the object begins
        // in the show. For the last part of the film, which was pulled to 18000 in the file, the
        // fade therefore lies at 18000 and 19000.
        const auto start = static_cast<double>(next.inPoint);
        for (const double time : {0, 1000}) next.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, start + time);
        Add<MVObjectShape>("мозаика", 0, areParts ? 5000 : 10'000);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("b")), LResult::Done);
        // A photo before the fade is made longer, so "d" starts at 5000 and the cover ends at
        // 6000. A part of a film keeps its end at 5000, so "d" has to start at 4000, and the cover
        // ends at 5000. Either way the cover stays for the whole fade.
        const int64_t fade = areParts ? 4000 : 5000;  // films keep their ends
        EXPECT_EQ(find("d")->GetStart(), fade);
        EXPECT_EQ(find("мозаика")->GetEnd(), fade + 1000) << times();
    }
}

// Moving "b" to the start divides the logo into two parts, which the storyboard still shows as one
// thing. So a change of one part has to reach the other one, though they don't begin at the same
// point of their slides.
TEST_F(SlideShow, ALogoIsChangedAsAWholeThoughOneOfItsPartsWaitsForAFade) {
    session.showsStoryboard = true;
    find("b")->GetTransform().GetOpacity().Keys()[0].flags |= kFadesOverLast;
    Add<MVObjectText>("знак", 5000, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    Composition().SelectObject(*find("знак"));
    // The edit ends with this statement, and with that the other part takes over the new scale. If
    // the parts differed in scale, they could not be joined to one logo from 5000 to 16000 after
    // the move back.
    MVEdit(session, "").Change(*find("знак")).GetTransform().GetScale().constant = {2, 2};
    EXPECT_EQ(find("знак 1")->GetTransform().GetScale().constant, MVPoint(2, 2));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("a")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("знак 5000-16000"));
}

// Parts of one logo share their looks but not their fades. The two fade-outs are made different,
// 1500 and 500, and then the part with the short one is changed: the other part must take over the
// blend mode and keep its 1500.
TEST_F(SlideShow, PartsOfALogoKeepTheirOwnFadesWhicheverIsChanged) {
    session.showsStoryboard = true;
    Add<MVObjectText>("знак", 4000, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    for (const auto& [name, fade] : {std::pair("знак", 1500), {"знак 1", 500}}) {  // pulled in the timeline
        MVObject& part = *find(name);
        MVNumberParameter& opacity = part.GetTransform().GetOpacity();
        // The end is the start in the source plus the length, which is the end in the time of the
        // keys. The value 1 goes to that end minus the fade, and 0 to the end itself.
        const auto end = static_cast<double>(part.inPoint + part.duration);
        for (const double value : {1, 0}) opacity.SetKeyAtTime(value, end - fade * value);
    }
    Composition().SelectObject(*find("знак 1"));
    MVEdit(session, "").Change(*find("знак 1")).blendMode = 1;
    EXPECT_EQ(GetFadeOut(*find("знак")), 1500);
    EXPECT_EQ(find("знак")->blendMode, 1);
}

// "c" is pushed in over "b" from 8000 to 9000, and the name appears when that is over. The photo
// that replaces "c" is not pushed in, so the name has nothing to wait for and must begin together
// with it.
TEST_F(SlideShow, ACaptionThatCameAfterAPushedPhotoBeginsWithTheOneInItsPlace) {
    session.showsStoryboard = true;
    MVObject& photo = *find("c");
    Composition().MoveInOrder({&photo}, Object(0), false);
    for (const double time : {0, 1000}) photo.GetTransform().GetPosition().SetKeyAtTime({time - 1000, 0}, time);
    find("b")->duration += 1000;
    Add<MVObjectText>("имя", 9000, 12'000);
    // DeleteObjects leaves the slide empty, and the current time within it tells PlaceNewPhoto
    // which place to fill. So the time has to be set before both calls.
    session.SetCurrentTime(9000);
    DeleteObjects(session, {photo.Serial()}, "");
    PlaceNewPhoto();
    EXPECT_EQ(find("имя")->GetStart(), added_[0]->GetStart()) << times();
}

// The title is a slide of its own, drawn before any photo, and is put in front of all objects
// here. When "a" goes, "b" has to fade in over the title instead, and can only do so from in front
// of it.
TEST_F(SlideShow, PhotosGoOnFadingInOverOneThatNowFollowsADrawnSlide) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    MVObject* title = nullptr;
    {
        MVEdit edit(session, "");
        title = &AddObject(session, edit, std::make_unique<MVObjectText>("титул"));
    }
    for (const char* const name : {"a", "b", "c"}) AddPhoto().SetName(name);
    for (const auto& [name, last] : {std::pair("b", "a"), {"c", "b"}}) {
        MVObject& photo = *find(name);
        Composition().MoveInOrder({&photo}, *find(last), false);
        // Both photos start 1000 earlier, so they overlap the one before them by the length of
        // their fades. Each also lies directly in front of that one, or its fade would not be
        // seen.
        SetTimeSpan(photo, photo.GetStart() - 1000, photo.GetEnd());
        for (const double value : {0, 1}) photo.GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    }
    Composition().MoveInOrder({title}, Object(0), false);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    // The order from the front has to be "c", "b" and then the title: each fades in over what
    // comes before it, though the title was at index 0 when the slide was deleted.
    EXPECT_EQ(Object(0).GetName(), "c") << times();
    EXPECT_EQ(Object(1).GetName(), "b");
}

// Smoke, a texture that is seen through, and another picture on one half of the photo
TEST_F(SlideShow, WhatLiesOverAPhotoHasNoSlideThoughBothFade) {
    MVObject& photo = *find("b");  // was pulled over the end of a, and c over its own
    SetTimeSpan(photo, 4000, 9000);
    photo.GetTransform().GetPosition().ReplaceKeys({});
    photo.GetTransform().GetPosition().AddKeyAtTime(1000);
    for (const double time : {0, 1000}) find("c")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    for (int kind = 0; kind < 3; ++kind) {
        // The first kind has a pixel format with an alpha channel, and may thus be seen through.
        // The other two have the format of a photo, so only their blend mode or their mask shows
        // that they don't cover what is behind them.
        const LImageFormat format = kind == 0 ? LImageFormat(PixelBGRA32, 1600, 900) : kPhoto;
        MVObject& overlay = Composition().InsertChild(0, MVImageSource("/over.png", format).CreateObject());
        overlay.GetTransform().GetScale().constant = {4, 4};
        SetTimeSpan(overlay, 4000, 8000);
        MVNumberParameter& fades = overlay.GetTransform().GetOpacity();
        // The comparison gives 1 at 1000 and 3000 and 0 at 0 and 4000: the overlay fades in for a
        // second, stays for two and fades out for one, over exactly the 4000 that it lasts.
        for (const double time : {0, 1000, 3000, 4000}) fades.SetKeyAtTime(time == 1000 || time == 3000, time);
        if (kind == 1) overlay.blendMode = 1;
        if (kind == 2) overlay.GetMasks().AppendChild(MVMask::CreateRectangular({0, -1, 1, 1}, ""));
        EXPECT_EQ(KeepSlides(Composition()).pages[1].photo, photo.Serial()) << kind;
        Composition().DeleteObject(overlay);
    }
}

// The title is the only slide without a photo, and is short: with its fades of 500 it is wholly
// seen for 2000. The photos move in over 1200, so one that is pushed in over the title after the
// move could take its page away.
TEST_F(SlideShow, ATitleKeepsItsSlideAmongPhotosThatArePushedIn) {
    Composition().RemoveChildren();
    Composition().duration = 15'000;
    Add<MVObjectText>("титул", 0, 3000);
    MVNumberParameter& seen = find("титул")->GetTransform().GetOpacity();
    for (const auto& [opacity, time] : {std::pair(0, 0), {1, 500}, {1, 2500}, {0, 3000}})
        seen.SetKeyAtTime(opacity, time);
    for (int i = 0; i < 4; ++i) {
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        // The photos start at 3000, 6000, 9000 and 12000 and last 4200 each, so each is still
        // there for the 1200 in which the next one comes in from the right. The last one reaches
        // beyond the end of the show at 15000.
        SetTimeSpan(photo, 3000 * (i + 1), 3000 * (i + 2) + 1200);
        photo.GetTransform().GetPosition().SetKeyAtTime({2, 0}, 0);
        photo.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 1200);
    }
    const std::vector<MVPage> pages = KeepSlides(Composition()).pages;
    // The title goes to the first slide of the fourth page, which may have more than one slide
    // because of the push. Counting pages and not slides keeps the test independent of how many
    // there are.
    EXPECT_EQ(MoveSlide(task, session, 0, pages[3].slides.first), LResult::Done);
    EXPECT_EQ(KeepSlides(Composition()).pages.size(), pages.size()) << times();
}

// Photos that fade out and in at the same time are only right as pairs. When "a" and "b" change
// places, the start and the end of the show cut such pairs apart, and a photo that fades without a
// partner would show the white ground.
TEST_F(SlideShow, NothingWhiteIsSeenBeforeAPhotoThatWasTheFirstOne) {
    for (const char* const name : {"a", "b", "c", "d"}) {  // each fades out while the next one fades in
        MVObject& photo = *find(name);
        MVNumberParameter& seen = photo.GetTransform().GetOpacity();
        seen.RemoveKeys();
        if (photo.GetStart() > 0) {
            seen.SetKeyAtTime(0, 0);
            seen.SetKeyAtTime(1, 800);
        }
        // "d" is last, so it only gets its fade-in. The end is compared before the length is
        // changed, as the other photos are made 800 longer below.
        if (photo.GetEnd() == 16'000) break;
        photo.duration = 4800;
        seen.SetKeyAtTime(1, 4000);
        seen.SetKeyAtTime(0, 4800);
    }
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("b")), LResult::Done);
    MVObject& first = *find("b");
    EXPECT_EQ(first.GetEnd(), find("a")->GetStart() + 800) << times();
    // "b" has to be wholly seen at the moment when "a" begins, and gone 800 later. If it kept a
    // fade made for another length, it would already be transparent before "a" comes.
    EXPECT_EQ(first.GetTransform().GetOpacity().GetValueAtTime(first.GetLocalTime(find("a")->GetStart())), 1);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    MVObject& last = *find("c");
    // "c" faded out over "d" and is the last photo now. One millisecond before the end of the show
    // it must still be wholly seen, as nothing fades in to take its place.
    EXPECT_EQ(last.GetTransform().GetOpacity().GetValueAtTime(last.GetLocalTime(15'999)), 1) << "others may follow";
}

// The same with films, whose keys are in the time of the file and whose files end with the fade:
// 4800 for the first two. At the end of the show the fade-out can't be seen, but it has to come
// back once another film follows.
TEST_F(SlideShow, ACrossfadeOfAFilmWaitsAtTheEndOfTheShow) {
    Composition().RemoveChildren();
    for (int i = 0; i < 3; ++i) {  // each fades out while the next one fades in
        const std::string file = FormatString("/%d.mp4", i);
        MVObject& film = Composition().AppendChild(
            MVVideoSource(file, LMediaVideoFormat(kPhoto), i < 2 ? 4800 : 4000).CreateObject());
        film.origin = 4000 * i;
        MVNumberParameter& seen = film.GetTransform().GetOpacity();
        for (const double time : {0, 800}) {
            // From the second film on, 0 at 0 and 1 at 800, and for the first two 1 at 4000 and 0
            // at 4800. With starts at 0, 4000 and 8000, each fade-out coincides with the next
            // fade-in.
            if (i > 0) seen.SetKeyAtTime(time / 800, time);
            if (i < 2) seen.SetKeyAtTime(1 - time / 800, 4000 + time);
        }
    }
    Composition().duration = 12'000;
    // The first move makes the second film the last one, the next call moves it back before the
    // other. The expected opacity at its end is therefore 1 and then 0.
    for (const bool isLast : {true, false}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf("1"), SlideOf("2")), LResult::Done);
        const MVObject& film = *find("1");
        const double end = film.GetLocalTime(film.GetEnd() - 1);
        // The value is read one millisecond before the end. In a fade of 800 it is still 1/800 =
        // 0.00125 there and not 0, which is why a small difference is allowed.
        EXPECT_NEAR(film.GetTransform().GetOpacity().GetValueAtTime(end), isLast, 0.01) << times();
    }
}

// The title lasts 2000, and so does the fade-out of "b". When "b" comes first and fades out over
// the title, that could take up all of the title's time, and its page would be gone.
TEST_F(SlideShow, AShortTitleIsSeenBehindAPhotoThatFadesOutSlowly) {
    for (const char* name : {"титул", "подпись", "слова", "a"}) Composition().DeleteObject(*find(name));
    Add<MVObjectText>("титул", 0, 2000);
    SetTimeSpan(*find("b"), 2000, 10'000);  // fades out over "c"
    opacity().RemoveKeys();
    // The expression gives 1 at 6000 and 0 at 8000. As "b" starts at 2000, it fades out from 8000
    // to 10000 of the show, while "c" is already there behind it.
    for (const double time : {6000, 8000}) opacity().SetKeyAtTime(4 - time / 2000, time);
    const size_t count = KeepSlides(Composition()).pages.size();
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("b")), LResult::Done);
    EXPECT_EQ(KeepSlides(Composition()).pages.size(), count) << times();
}

// "c" leaves to the left at the same pace as "d" comes in from the right, so the two look like one
// strip. If another photo that fades in follows "c", this leaving has to be put aside, or "c"
// would slide out beneath the fade.
TEST_F(SlideShow, APhotoMovesAwayOnlyWhileTheNextOneIsPushedIn) {
    find("a")->duration = 5000;  // while "b" fades in
    MVObject &pushed = *find("c"), &next = *find("d");
    pushed.duration = 5000;
    Composition().MoveInOrder({&next}, pushed, false);
    MVPointParameter &place = pushed.GetTransform().GetPosition(), &nextPlace = next.GetTransform().GetPosition();
    place.SetKeyAtTime({0, 0}, 4000);
    // "c" leaves by 1.8 in the second in which "d" comes in by 1.8, from 12000 to 13000 of the
    // show. The keys of "d" lie at 0 and 1000 and those of "c" at 4000 and 5000, as each counts
    // from its own start.
    place.SetKeyAtTime({-1.8, 0}, 5000);
    nextPlace.SetKeyAtTime({1.8, 0}, 0);
    nextPlace.SetKeyAtTime({0, 0}, 1000);
    // Reads where "c" is at its very end, the moment at which it has left the frame if it makes
    // room for the next photo. It is a function, as the length and the keys of "c" change with
    // each move.
    const auto getEnd = [&] { return place.GetValueAtTime(static_cast<double>(pushed.inPoint + pushed.duration)).x; };
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);  // "b" fades in over it now
    EXPECT_EQ(pushed.GetEnd(), find("b")->GetStart() + 1000) << times();
    EXPECT_EQ(getEnd(), 0);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    // "d" follows "c" again, so the movement that was put aside has to return in full, with the
    // same -1.8 and not just any value.
    EXPECT_EQ(getEnd(), -1.8);

    // One that has only moved until then rests, and keeps its pace.
    place.RemoveKey(place.Keys().back());
    // Without the flag, the last key is an ordinary movement that ends at 4000. When "b" fades in
    // over "c", which then lasts until 5000, this key must stay at 4000: the photo rests for the
    // last second instead of moving more slowly.
    place.Keys().back().flags &= ~kLeavesForNext;
    place.SetKeyAtTime({0.2, 0}, 4000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(place.Keys().back().time, 4000);
}

// "b" already starts at 3000, behind "a", which fades out over it until 4000. The overlap comes
// from the early start of "b" and not from a longer "a". After the move "a" has to fade out over
// "c", which has no such early start.
TEST_F(SlideShow, APhotoThatFadesOutOverAnEarlierStartOfTheNextOneDoesSoElsewhere) {
    MVObject &last = *find("a"), &next = *find("b");
    last.GetTransform().GetOpacity().SetKeyAtTime(1, 3000);
    last.GetTransform().GetOpacity().SetKeyAtTime(0, 4000);
    next.GetTransform().GetOpacity().RemoveKeys();
    next.GetTransform().GetPosition().Keys()[0].time = 1000;  // its slide still begins there
    next.origin -= 1000;
    next.duration += 1000;
    const std::string before = times();
    // The target is the slide right before that of "c", so the order becomes b, a, c, d. "b" lasts
    // from 0 to 5000, "a" from 5000 to 9000 and "c" from 8000, which leaves "a" its last second to
    // fade out over "c".
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c") - 1), LResult::Done);
    EXPECT_EQ(last.GetEnd(), find("c")->GetStart() + 1000) << times();
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000, 8000, 9000, 12'000}));
    // Moving "a" to the start again has to give back the early start of "b", so the whole show is
    // compared and not just the two photos.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), 0), LResult::Done);
    EXPECT_EQ(times(), before);
}

// At this rate, times of frames are no whole milliseconds.
TEST_F(SlideShow, APushedPhotoArrivesTogetherWithTheNextOne) {
    Composition().RemoveChildren();
    Composition().format.frameRate = 29.97;
    Composition().duration = 20'010;
    // Later photos are inserted at index 0, so Object(3) is the first and Object(0) the last one.
    // Each start lies before the end of the last photo by one transition: 5005 - 3999 = 1006,
    // 10010 - 9500 = 510 and 15005 - 13504 = 1501.
    const MVTimeSpan spans[] = {{0, 5005}, {3999, 10'010}, {9500, 15'005}, {13'504, 20'010}};
    for (const MVTimeSpan& span : spans) {
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        SetTimeSpan(photo, RoundToInteger(span.start), RoundToInteger(span.end));
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    for (const auto& [photo, fade] : {std::pair{2, 1006}, {1, 510}}) {
        Object(photo).GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        Object(photo).GetTransform().GetOpacity().SetKeyAtTime(1, fade);
    }
    // The third photo starts at 9500, so these keys are at 13504 and 15005 of the show, exactly
    // where the last photo starts and where it has arrived.
    position(1).SetKeyAtTime({0, 0}, 4004);
    position(1).SetKeyAtTime({-1.8, 0}, 5505);
    position(0).SetKeyAtTime({1.8, 0}, 0);
    position(0).SetKeyAtTime({0, 0}, 1501);
    const std::vector<double> before = starts();
    EXPECT_EQ(MoveSlide(task, session, 3, 1), LResult::Done);
    // The second call takes back the first one. Times may come out a little differently after the
    // rounding, so only the number of slides is compared: one more would mean that the push and
    // the leaving no longer end together.
    EXPECT_EQ(MoveSlide(task, session, 1, 3), LResult::Done);
    EXPECT_EQ(starts().size(), before.size()) << testing::PrintToString(starts());
}

// The pasted copy of "a" takes the place of "d" and comes in as that did. The movement has to be
// added to the place of the copy, since "a" stands at 0.1 and not in the middle.
TEST_F(SlideShow, ACopiedPhotoIsPushedInToItsOwnPlace) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    find("a")->GetTransform().GetPosition().SetKeyAtTime({0.1, 0}, 0);
    find("c")->duration = 5000;
    MVObject& pushed = *find("d");
    Composition().MoveInOrder({&pushed}, *find("a"), false);
    for (const double time : {0, 1000})
        pushed.GetTransform().GetPosition().SetKeyAtTime({1.8 - time / 1000 * 1.8, 0}, time);
    Composition().SelectObject(*find("a"));
    session.commands.Run(session, kCmdCopy);
    // The time lies within the slide of "d", which is empty after the deletion, so this is where
    // the copy goes.
    session.SetCurrentTime(14'000);
    DeleteObjects(session, {pushed.Serial()}, "");
    session.commands.Run(session, kCmdPaste);
    const MVTransform& pasted = session.GetSelectedObjects().at(0)->GetTransform();
    // The old photo came from 1.8 to 0, which was its own place. The copy comes from 0.1 + 1.8 =
    // 1.9 to 0.1. Copied without the shift, the keys would move it to the middle.
    EXPECT_DOUBLE_EQ(pasted.GetPosition().GetValueAtTime(0).x, 1.9);
    EXPECT_DOUBLE_EQ(pasted.GetPosition().GetValueAtTime(1000).x, 0.1);
}

// A caption usually makes room when the next photo brings one of its own. A title that is a slide
// itself has to stay all the same, as the photo fades in over it and there would be white behind
// that.
TEST_F(SlideShow, ATitleStaysForThePhotoThatNowFadesInOverItThoughThatHasAName) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("титул"));
    }
    // The photos last from 4000 to 10000 and from 9000 to 15000, and each fades in for a second
    // over what is before it. Slide 2, which is deleted below, starts at 5000, where the first
    // photo has faded in.
    for (const int64_t start : {4000, 9000}) {
        const size_t place = PlaceNewPhoto();
        MVObject& photo = Composition().InsertChild(place, std::move(added_[0]));
        SetTimeSpan(photo, start, start + 6000);
        for (const double time : {0, 1000}) photo.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    Add<MVObjectText>("Анна", 9000, 15'000);
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    // The second photo starts at 4000 now and has faded in at 5000. The title has to last until
    // then, although the name on that photo belongs to the same time.
    EXPECT_EQ(find("титул")->GetEnd(), 5000) << times();
}

// Captions lie in front of their own photos but behind a photo that fades in over them. The fade
// of one photo thus changes the order of many objects, and the photos that come later must stay in
// front of it.
TEST_F(SlideShow, LaterPhotosStayInFrontOfOneThatFadesInOverCaptions) {
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    session.showsStoryboard = true;
    for (const char* name : {"a", "b", "c", "d"}) {
        const size_t place = PlaceNewPhoto();
        Composition().InsertChild(place, std::move(added_[0])).SetName(name);
    }
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectText>("last")), 15'000, 20'000);
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectText>("first")), 0, 5000);
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectText>("second")), 5000, 10'000);
    const auto fadeIn = [&](const char* name, int64_t start, int64_t end) {
        SetTimeSpan(*find(name), start, end);
        for (const double time : {0, 1000}) find(name)->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    };
    fadeIn("b", 4000, 10'000);
    // The starts are 0, 4000, 5000, 10000 and 15000, so slide 3 is "c". It gets 6000 long, and "d"
    // moves to 16000 together with its caption "last".
    EXPECT_EQ(SetSlideLength(task, session, 3, 6000), LResult::Done);
    EXPECT_EQ(times(),
              "second 5000-10000 last 16000-21000 d 16000-21000 c 10000-16000 b 4000-10000 first 0-5000 a 0-5000 ");
    session.Undo();
    // Undo takes back the new length, but not the fade of "b", which was set before it. So two
    // photos fade in now, and each caption has to be right behind the photo that follows its own.
    fadeIn("c", 9000, 15'000);
    // The slide of "a" lasts 3000, and "a" itself until 4000, as "b" takes another second to fade
    // in over it. The same goes for "first", and all later objects come 1000 earlier.
    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);
    EXPECT_EQ(times(),
              "last 14000-19000 d 14000-19000 c 8000-14000 second 4000-9000 b 3000-9000 first 0-4000 a 0-4000 ");
    session.Undo();
    const size_t place = PlaceNewPhoto(SlideOf("c"));
    Composition().InsertChild(place, std::move(added_[0])).SetName("new");
    EXPECT_THAT(times(), testing::ContainsRegex("c .*new .*b .*first .*a ")) << "it may fade in there later";
}

// A zoom that lasts as long as its photo has to go on if the photo gets longer for a fade. If it
// stopped at 5000, the photo would stand still while "c" appears, and another slide would begin
// there.
TEST_F(SlideShow, APhotoIsZoomedUntilItsEndThoughALongerFadeFollows) {
    find("a")->duration = 5000;
    find("a")->GetTransform().GetScale().SetKeyAtTime({1, 1}, 0);
    find("a")->GetTransform().GetScale().SetKeyAtTime({2, 2}, 5000);
    find("b")->duration = 5500;
    find("c")->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    find("c")->GetTransform().GetOpacity().SetKeyAtTime(1, 1500);
    // Without "b", the next photo is "c", which fades in for 1500 and starts at 4000. So "a" lasts
    // until 5500, 500 longer than for the fade of "b". No start at 5000 may be among the slides,
    // where the zoom ended before.
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("a")->GetEnd(), 5500) << times();
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 5500, 8000}));
}

// "d" is last and zooms until its end at 4000. Before another photo it has to stay for the fade of
// that, and the zoom has to take up the longer time too. At the end of the show both get as short
// as they were.
TEST_F(SlideShow, TheLastPhotoChangesUntilItsEndAlsoWhereTheNextOneFadesIn) {
    find("a")->duration = 5000;
    find("b")->duration = 5000;
    find("c")->duration = 5000;
    for (const char* const name : {"c", "d"}) {
        find(name)->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        find(name)->GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    MVPointParameter& zoom = find("d")->GetTransform().GetScale();
    zoom.SetKeyAtTime({1, 1}, 0);
    zoom.SetKeyAtTime({2, 2}, 4000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("d")->duration, 5000);
    // The last key goes from 4000 to 5000, and in between the zoom gets slower. This differs from
    // a movement that ends before the photo does, which keeps its pace.
    EXPECT_THAT(zoom.CopyKeyTimes(), testing::ElementsAre(0, 5000)) << "it doesn't stand still while b fades in";
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), starts().size() - 1), LResult::Done);
    EXPECT_THAT(zoom.CopyKeyTimes(), testing::ElementsAre(0, 4000));
}

// A photo that fades out during its own time needs something behind it to be seen through it.
// Which second is the right one depends on the next photo: the one after the cut if that photo
// fades in, or the last one before the cut if it doesn't.
TEST_F(SlideShow, APhotoThatFadesOutDoesSoInFrontOfAnyOther) {
    find("a")->duration = 5000;  // b fades in over it
    MVNumberParameter& fade = find("c")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 3000);
    fade.SetKeyAtTime(0, 4000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    // "b" follows and fades in, so "c" lasts 5000 and its keys move from 3000 and 4000 to 4000 and
    // 5000.
    EXPECT_THAT(fade.CopyKeyTimes(), testing::ElementsAre(4000, 5000)) << "while b fades in";
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d") - 1), LResult::Done);
    EXPECT_THAT(fade.CopyKeyTimes(), testing::ElementsAre(3000, 4000)) << "d would cover it";
}

// "c" fades out over "d" in its fifth second. As the last photo it is cut to 4000, which takes the
// time for the fade away. The keys have to survive that, so that the fade is there again when
// another photo follows.
TEST_F(SlideShow, APhotoThatHasFadedOutOverTheNextOneDoesSoAgainAfterItWasLast) {
    Composition().DeleteObject(*find("слова"));
    find("c")->duration = 5000;
    MVNumberParameter& fade = find("c")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 4000);
    fade.SetKeyAtTime(0, 5000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    EXPECT_EQ(find("c")->duration, 4000);
    EXPECT_EQ(MoveSlide(task, session, 0, starts().size() - 1), LResult::Done);
    EXPECT_EQ(find("c")->duration, 5000);
    // Half seen in the middle of 4000 to 5000: the length alone could be right with a fade that
    // was moved or lost.
    EXPECT_EQ(fade.GetValueAtTime(4500), 0.5);
}

// "a" fades out over "b", which has no fade-in of its own. While "b" is elsewhere, "c" fades in
// over "a", so two fades meet in the same second. When "b" returns, the fade-out of "a" must still
// be its own, with the longer time that it needs.
TEST_F(SlideShow, APhotoKeepsItsFadeOverTheNextOneThoughAnotherFadedInOverIt) {
    Composition().DeleteObject(*find("слова"));
    opacity().RemoveKeys();
    for (const char* const name : {"a", "b"}) find(name)->duration = 5000;
    for (const double time : {0, 1000}) {
        find("a")->GetTransform().GetOpacity().SetKeyAtTime(1 - time / 1000, 4000 + time);
        find("c")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    Composition().MoveInOrder({find("c")}, Object(0), false);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("a")->duration, 5000) << times();
}

// The caption appears when "b" has faded in and ends a second before the photo does. As the first
// photo "b" doesn't fade, so the caption gets the second in which it waited: it lasts 3000 instead
// of 2000, and its end keeps its distance from that of the photo.
TEST_F(SlideShow, ACaptionFliesInForAsLongThoughItNoLongerWaitsForAFade) {
    Composition().DeleteObject(*find("слова"));
    find("a")->duration = 5000;
    Composition().MoveInOrder({find("b")}, Object(0), false);
    MVObject& caption = *find("подпись");
    SetTimeSpan(caption, 5000, 7000);
    for (const double x : {0, 1}) As<MVObjectShape>(&caption)->GetVertexPath().AddVertex({x, 0});
    caption.GetTransform().GetPosition().SetKeyAtTime({1, 0}, 200);
    caption.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 1200);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(caption), (MVTimeSpan{0, 3000})) << times();
    // The flight takes from 200 to 1200 after the caption appears. It must not be stretched with
    // the caption, nor moved by the second that was added at its start.
    EXPECT_THAT(caption.GetTransform().GetPosition().CopyKeyTimes(), testing::ElementsAre(200, 1200));
}

// "a" is cut in two at 4500, in the middle of the second in which "b" fades in over it. The second
// half only serves that fade, so it has to go when "b" moves away, and the first one has to fill
// the time alone when "b" returns.
TEST_F(SlideShow, APhotoThatWasCutUnderTheNextOnesFadeIsWholeAgainWhenThatIsMoved) {
    MVObject& photo = *find("a");
    MVObject& end = Composition().InsertChild(Composition().IndexOfChild(photo), CloneNode(photo));
    end.SetName("конец");
    // The clone has the same origin, so raising its start in the source to 4500 makes it begin at
    // 4500 of the show. With a length of 500 it continues the first half without a gap, until
    // 5000.
    photo.duration = end.inPoint = 4500;
    end.duration = 500;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("конец"), nullptr) << times();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("a")->GetEnd(), 5000) << times();
}

// Such as one that grows over a map
TEST_F(SlideShow, AWayKeepsItsPaceThoughTheNextPhotoFadesInOverIt) {
    find("a")->duration += 1000;
    Add<MVObjectShape>("путь", 8000, 12'000);
    for (const double x : {0, 1}) As<MVObjectShape>(find("путь"))->GetVertexPath().AddVertex({x, 0});
    MVPointParameter& place = find("путь")->GetTransform().GetPosition();
    for (const double time : {0, 1000, 2000, 3000}) place.SetKeyAtTime({time / 10'000, 0}, time);
    MVNumberParameter& turn = find("путь")->GetTransform().GetRotation();
    // A frame lasts about 33 ms at 30 frames per second, so 3967 is the last one before the end at
    // 4000. The turn goes on until then, and may neither be stretched to 5000 nor count as one
    // that stops early.
    for (const double time : {0, 3967}) turn.SetKeyAtTime(time, time);  // until the last frame, like a hand of a clock
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("путь")->GetEnd(), find("b")->GetStart() + 1000) << times();
    EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0, 1000, 2000, 3000));
    EXPECT_THAT(turn.CopyKeyTimes(), ElementsAre(0, 3967));
}

// "b" fades to white within its own 4000, and "c" fades in from white after that: the two don't
// overlap. When "b" leaves and comes back, the fades must not be taken for a crossfade, for which
// "b" would get 1000 longer.
TEST_F(SlideShow, WhiteBetweenTwoPhotosStaysThoughTheSecondOneCameInWithAnother) {
    Composition().DeleteObject(*find("слова"));
    opacity().RemoveKeys();
    find("a")->duration = 5000;
    for (const double time : {0, 1000}) {
        find("a")->GetTransform().GetOpacity().SetKeyAtTime(1 - time / 1000, 4000 + time);
        // "b" fades out from 3500 to 4000 of its own time, in half the time of the other fades,
        // and is gone when its slide ends.
        opacity().SetKeyAtTime(1 - time / 1000, 3500 + time / 2);
        find("c")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("b")->duration, 4000) << times();
}

// The end of "a", the start of "b" and the keys of the fade all differ by some milliseconds, as
// rounding to frames leaves them. They have to count as the same moments, or each difference would
// give another slide.
TEST_F(SlideShow, APhotoThatBeginsBetweenTwoFramesHasOneSlideForItsFade) {
    Composition().format.frameRate = 29.97;
    find("a")->duration = 5005;
    MVNumberParameter& opacity = find("b")->GetTransform().GetOpacity();
    opacity.Keys()[1].time = 1005;
    // The first key lies 4 ms behind the start of the photo or 29 ms before it, both less than a
    // frame of about 33 ms. In either round the photo must have one slide at 4000 and one at 5005.
    for (const double frame : {4, -29}) {
        find("b")->GetTransform().GetPosition().Keys()[0].time = 0;
        opacity.Keys()[0].time = frame;
        EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 5005, 8000, 12'000}));
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("a")), LResult::Done);
        EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 5005, 8000, 12'000}));
        // After the two moves the photo has to start unseen. If the first key had stayed 29 ms
        // before the start, the photo would flash up slightly in its first frame.
        EXPECT_EQ(opacity.GetValueAtTime(static_cast<double>(find("b")->inPoint)), 0);
    }
    // A zoom that begins 12 ms behind the start of "c" is within its first frame. It begins with
    // the slide, so there are still five.
    find("c")->GetTransform().GetScale().SetKeyAtTime({2, 2}, 12);  // a zoom begins there
    EXPECT_EQ(starts().size(), 5) << testing::PrintToString(starts());
}

// A position key can begin a slide. Here it lies 66 ms before or behind the end of the fade at
// 1000, so there are two reasons for a slide at nearly the same moment, and they must lead to a
// single one.
TEST_F(SlideShow, APhotoThatWasPulledOverAnotherOneByEyeHasOneSlideBehindItsFade) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    MVPointParameter& place = find("b")->GetTransform().GetPosition();
    place.RemoveKeys();
    for (const double time : {934, 1066}) {  // with which its slide began before
        // The keys are removed each time, so that the second round has its key at 1066 alone and
        // not the one at 934 too.
        place.RemoveKeys();
        place.AddKeyAtTime(time);
        EXPECT_EQ(ListSlides(Composition()).size(), 5U);
    }
    EXPECT_EQ(SetSlideLength(task, session, 2, 8000), LResult::Done);
    EXPECT_EQ(ListSlides(Composition()).size(), 5U);
    // As the first photo "b" is there at once, so the slide that began where the fade ended has no
    // reason any more. Four slides are left, one for each photo.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(ListSlides(Composition()).size(), 4U) << "nothing fades there";
}

// "a" fades to white before "b" appears, and "b" itself fades in. After "a" was elsewhere and is
// first again, it has to end at 4000: lasting longer would put it under the fade of "b", and the
// white between them would be gone.
TEST_F(SlideShow, WhiteBetweenTwoPhotosReturnsWithTheFirstOne) {
    for (const char* name : {"титул", "подпись", "слова", "d"}) Composition().DeleteObject(*find(name));
    session.showsStoryboard = true;
    Composition().duration = 12'000;
    find("a")->GetTransform().GetOpacity().SetKeyAtTime(1, 3500);
    find("a")->GetTransform().GetOpacity().SetKeyAtTime(0, 4000);
    SetTimeSpan(*find("b"), 4000, 9000);
    for (const double time : {0, 1000}) find("c")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    // "a" first goes behind "c" and then back to the start. On the way, the photo before or after
    // it is one that fades, which is where it could get an extra second.
    for (const char* const place : {"c", "b"})
        EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf(place)), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("a")), (MVTimeSpan{0, 4000})) << "b doesn't fade in over it";
}

// The logo is a small photo over all drawn slides, and its fade-in lasts 500. That fade must not
// be treated as one between photos, for which the titles on the drawn slides would have to last
// longer.
TEST_F(SlideShow, ALogoThatFadesOverDrawnSlidesLeavesThemWhole) {
    Composition().RemoveChildren();
    Composition().duration = 2000;
    Add<MVObjectShape>("лиса", 0, 2000);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject& logo = Composition().InsertChild(0, photo_.CreateObject());
    SetTimeSpan(logo, 0, Composition().duration);
    logo.GetTransform().GetScale().constant = {0.1, 0.1};
    logo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    logo.GetTransform().GetOpacity().SetKeyAtTime(1, 500);
    Add<MVObjectText>("титр", 0, 1000);
    EXPECT_EQ(MoveSlide(task, session, 0, starts().size() - 1), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("титр")).GetLength(), 1000) << times();
    // The slides below the logo change their order, but the logo has no reason to get position
    // keys. With several of them, moving it on one slide would only change one key.
    EXPECT_FALSE(logo.GetTransform().GetPosition().HasKeys()) << "it would glide when it is moved";
}

// "a" ends 66 ms after "b" has faded in. When "b" gets longer, neither this small difference nor
// the new length may stretch the fade: it still takes a second.
TEST_F(SlideShow, AFadeStaysAsShortThoughThePhotoBehindItLastsLonger) {
    session.showsStoryboard = true;
    Composition().MoveInOrder({find("b")}, Object(0), false);
    find("a")->duration = 5066;  // pulled there by eye
    SetObjectDuration(session, find("b")->Serial(), 7000);
    EXPECT_EQ(find("b")->duration, 7000);
    EXPECT_THAT(opacity().CopyKeyTimes(), ElementsAre(0, 1000));
}

// It doesn't move the photo, but begins a movement.
TEST_F(SlideShow, AKeyThatIsAddedWhereAFadeEndsStays) {
    session.showsStoryboard = true;
    MVObject& photo = *find("b");
    MVPointParameter& place = photo.GetTransform().GetPosition();
    Composition().SelectObject(photo);
    // The time is exactly where the fade ends. This is also where a change of the place goes into
    // the key at 0, so only the added key itself tells the two cases apart.
    session.SetCurrentTime(photo.GetStart() + 1000);
    MVEdit(session, "Добавить ключ анимации").Change(photo).GetTransform().GetPosition().AddKeyAtTime(1000);
    EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0, 1000));
}

// "d" doesn't fade in but is uncovered by a mask, whose opacity goes from 1 to 0 in 2000. Behind
// it "c" is still seen, until 14000. When "d" is shortened and deleted, "c" must not go with it as
// if both were one slide.
TEST_F(SlideShow, APhotoThatAMaskOpensKeepsItsSlideThoughItGetsShort) {
    for (const char* name : {"титул", "слова", "песня"}) Composition().DeleteObject(*find(name));
    find("c")->duration = 6000;  // below the next one
    Composition().MoveInOrder({find("d")}, *find("c"), false);
    MVMask& mask = find("d")->GetMasks().AppendChild(MVMask::CreateRectangular({-1, -1, 1, 1}, ""));
    mask.GetOpacity().SetKeyAtTime(1, 0);
    mask.GetOpacity().SetKeyAtTime(0, 2000);
    // With 3500 the photo is wholly open for only 1500, less than the mask takes to open. It still
    // has to keep a slide of its own, so that the next call deletes this photo alone.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 3500), LResult::Done);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_NE(find("c"), nullptr) << times();
}

// Here the shape of the mask changes and not its opacity: from a strip a tenth of the frame wide
// at the left edge to the whole frame within 2000. At the start "c" fills nearly the entire frame
// behind "d", but the slide belongs to "d".
TEST_F(SlideShow, APhotoOfWhichAMaskOnlyShowsAStripAtFirstHasItsOwnSlide) {
    find("c")->duration = 6000;  // below the next one
    Composition().MoveInOrder({find("d")}, *find("c"), false);
    MVVertexPath& path =
        find("d")->GetMasks().AppendChild(MVMask::CreateRectangular({-1, -1, -0.8, 1}, "")).GetVertexPath();
    path.AddKeyAtTime(0);
    path.AddKeyAtTime(2000);
    // Both keys get the path of the strip when they are added. Replacing the second one by the
    // path of a full rectangle makes the mask open, point by point.
    path.Keys()[1].value = MVMask::CreateRectangular({-1, -1, 1, 1}, "")->GetVertexPath().constant;
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_NE(find("c"), nullptr) << times();
}

// The circle belongs to the photo that starts at 10000. When this is put before the one that fades
// in, the circle has to stay until it is covered, though the photo that covers it comes with a
// small picture. That small picture is no caption that takes the place of the circle.
TEST_F(SlideShow, ADrawingStaysOnItsFadingPhotoThoughTheNextOneBringsASmallScene) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 15'000;
    for (const int start : {0, 4000, 10'000}) {  // the second one fades in over the first one
        photo_.path = photo_.name = std::to_string(start);
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        SetTimeSpan(photo, start, start == 4000 ? 10'000 : start + 5000);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    for (const int opacity : {0, 1}) find("4000")->GetTransform().GetOpacity().SetKeyAtTime(opacity, 1000 * opacity);
    auto circle = std::make_unique<MVObjectShape>("круг");
    circle->GetVertexPath().SetEllipse({0, 0}, 0.1, 0.1);
    SetTimeSpan(Composition().InsertChild(0, std::move(circle)), 10'000, 15'000);
    auto& compositions = session.GetProject().compositions;
    compositions.push_back(std::make_unique<MVSourceComposition>("сцена", LAspectRatio{16, 9}, 6000));
    // The small picture is an image in the first round and a composition within this one in the
    // second. The result must be the same, as both are just something small on the photo that
    // fades in.
    for (const bool isNested : {false, true}) {
        std::unique_ptr<MVObject> scene = MVImageSource("/small.png", kPhoto).CreateObject();
        if (isNested) scene = std::make_unique<MVObjectComposition>(compositions.back().get());
        MVObject& small = Composition().InsertChild(0, std::move(scene));
        SetTimeSpan(small, 4000, 10'000);
        small.GetTransform().GetScale().constant = {0.3, 0.3};
        EXPECT_EQ(MoveSlide(task, session, SlideOf("10000"), SlideOf("4000")), LResult::Done);
        EXPECT_EQ(find("10000")->GetEnd(), 10'000) << times();
        EXPECT_EQ(find("круг")->GetEnd(), 10'000) << times();
        session.Undo();
        // Undo has put the slides back, and the small picture at index 0 is removed, so that the
        // next round has only its own.
        Composition().DeleteObject(Object(0));
    }
}

// A caption normally lasts until the next photo has covered it. If that photo has a caption at the
// same place, the two would be read through each other, so the old one has to go when the new
// photo begins.
TEST_F(SlideShow, CaptionsStayWhileTheNextPhotoFadesInUnlessItHasOthersThere) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    for (const int start : {0, 5000, 10'000}) {
        photo_.path += '+';
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        SetTimeSpan(photo, start, start + (start == 5000 ? 6000 : 5000));
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
        if (start < 10'000) continue;
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    Composition().duration = 15'000;
    Add<MVObjectShape>("стрелка", 0, 5000);
    Add<MVObjectText>("Лето", 0, 5000);
    Add<MVObjectShape>("луч", 0, 5000);  // from the top to the bottom: it is no caption
    static_cast<MVObjectShape*>(find("луч"))->GetVertexPath().SetRectangle(-0.2, -0.6, 0.4, 1.2);
    // The logo is there for the first and the third photo, which become neighbours. It must not
    // count as another caption, or the captions would go early for something that the viewer sees
    // as unchanged.
    for (const int start : {0, 10'000}) {  // each slide has the same logo
        MVObject& logo = Composition().InsertChild(0, MVImageSource("/logo.png", kPhoto).CreateObject());
        SetTimeSpan(logo, start, start + 5000);
        logo.GetTransform().GetScale().constant = {0.1, 0.1};
    }
    // In the first round the third photo has no caption, so the others stay until 6000. In the
    // second one it has a text at the same place, and they end at 5000. In the third one that text
    // stands elsewhere and is in nobody's way, so it is 6000 again.
    for (const double end : {6000, 5000, 6000}) {
        EXPECT_EQ(MoveSlide(task, session, 1, 3), LResult::Done);
        for (const char* name : {"стрелка", "Лето"}) EXPECT_EQ(GetTimeSpan(*find(name)), (MVTimeSpan{0, end}));
        // The beam crosses the whole height of the frame, from -0.6 to 0.6. It belongs to the
        // picture and not to the words, so it stays for the fade in all three rounds, whatever
        // caption follows.
        EXPECT_EQ(find("луч")->GetEnd(), 6000);
        session.Undo();
        if (end == 5000) {
            find("Осень")->GetTransform().GetPosition().constant = {0, 0.4};  // at another place
        } else {
            Add<MVObjectText>("Осень", 10'000, 15'000);
        }
    }
    find("Осень")->GetTransform().GetPosition().constant = {0, 0};
    for (MVObject& photo : Composition().Objects()) {  // a mask opens in place of its fade
        if (!photo.GetTransform().GetOpacity().HasKeys()) continue;
        photo.GetTransform().GetOpacity().DropKeys(1000);
        MVMask& mask = photo.GetMasks().AppendChild(MVMask::CreateRectangular({-1, -1, 1, 1}, ""));
        // While its opacity is 1 the mask hides the photo, and at 0 the photo is wholly seen. With
        // the keys at 0 and 1000 the mask takes exactly the time of the fade that it replaces.
        mask.GetOpacity().SetKeyAtTime(1, 0);
        mask.GetOpacity().SetKeyAtTime(0, 1000);
    }
    // The second photo comes first, so the one with the captions lasts from 5000 to 10000 before
    // the third photo opens over it. As that photo has a text in the same place, the captions end
    // at 10000 and don't wait another second for the mask.
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    EXPECT_EQ(find("Лето")->GetEnd(), 10'000);
}

// All three photos fade in for a second and overlap, so each of them has two slides: one where it
// begins and one where it is wholly there. Captions may begin and end at either of them, and
// adding, copying and deleting must choose the right one.
TEST_F(SlideShow, CaptionsFollowTheFadesOfTheirPhotos) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    for (const int start : {0, 4000, 8000}) {
        photo_.name = photo_.path += '+';
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        SetTimeSpan(photo, start, start + 5000);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
        for (const double time : {0, 1000}) photo.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    Composition().duration = 13'000;
    Add<MVObjectText>("второй", 5000, 9000);
    ASSERT_EQ(starts(), (std::vector<double>{0, 1000, 4000, 5000, 8000, 9000}));
    // A new text on the first photo lasts until 5000, when the second photo has covered it. In the
    // second round a text lies on that photo from 4000 on, so the new one has to end there.
    for (const int64_t end : {5000, 4000}) {  // until the next photo has faded in, or has another caption
        session.SetCurrentTime(2000);
        {
            MVEdit edit(session, "");
            AddObject(session, edit, std::make_unique<MVObjectText>("строка"));
        }
        EXPECT_EQ(find("строка")->GetEnd(), end);
        session.Undo();
        {
            MVEdit edit(session, "");
            auto way = std::make_unique<MVObjectShape>("путь");  // on a map
            // Without a fill the shape is only a line, which can't hide a text on the next photo.
            // So it stays until 5000 in both rounds, also in the one in which a text has to end at
            // 4000.
            way->fillKind = MVObjectShape::None;
            AddObject(session, edit, std::move(way));
        }
        EXPECT_EQ(find("путь")->GetEnd(), 5000) << "it hides no caption";
        session.Undo();
        Add<MVObjectText>("копия", 4000, 9000);
        // The copy still knows that its original waited for a fade of 1000. It lies from 4000 to
        // 9000 all the same, so its actual start has to decide when the caption before it ends.
        RememberWaitForFade(*find("копия"), 1000);  // where it was copied from
    }
    for (int i = 0; i < 2; ++i) Composition().DeleteObject(*find("копия"));
    const auto write = [&](const char* name) {  // or else it covers nothing
        static_cast<MVObjectText&>(*find(name)).GetText().constant.SetText(name);
    };
    Add<MVObjectText>("первый", 0, 5000);
    write("первый");
    // The last one may be there before its photo, or together with that, but for a difference that nobody sees.
    for (const auto& [start, end] : {std::pair(8000, 4000), {8940, 5000}}) {
        // After the second photo is deleted, the third one follows the first. A text that starts
        // at 8000 comes with its photo, so the first text goes at 4000. One that starts at 8940 is
        // 60 ms short of the end of the fade at 9000 and counts as waiting for it, so the first
        // one stays until 5000.
        Add<MVObjectText>("третий", start, 13'000);
        write("третий");
        EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
        EXPECT_EQ(find("первый")->GetEnd(), end);
        session.Undo();
        Composition().DeleteObject(*find("третий"));
    }
    Composition().DeleteObject(*find("первый"));
    const std::string before = times();
    // The copy of the second photo fades in over its original and has the same text. If the first
    // text stayed for the fade, both would be read at once, so it ends exactly where the second
    // one begins.
    EXPECT_EQ(DuplicateSlide(task, session, 2), LResult::Done);
    EXPECT_EQ(find("второй")->GetEnd(), find("второй 1")->GetStart()) << "the copy has another text soon";
    EXPECT_EQ(DeleteSlide(task, session, 4), LResult::Done);
    EXPECT_EQ(times(), before);
    // Slide 4 is the fade of the third photo, from 8000 to 9000. With 2000 it lasts until 10000,
    // and so do the second photo beneath it and the caption on that.
    EXPECT_EQ(SetSlideLength(task, session, 4, 2000), LResult::Done);
    EXPECT_EQ(find("второй")->GetEnd(), 10'000) << "as long as the photo";
}

// A drawn slide has no photo that could be made longer, so the drawing itself has to last until
// the photo has faded in, and has to lie behind it. The heading over both must stay in front.
TEST_F(SlideShow, ADrawnSlideStaysWhileAPhotoFadesInOverIt) {
    session.showsStoryboard = true;
    for (const bool isFirst : {true, false}) {  // or made by "+", in front of all photos
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        const auto draw = [&] {
            MVEdit edit(session, "");
            AddObject(session, edit, std::make_unique<MVObjectShape>("")).SetName("земля");
        };
        if (isFirst) draw();
        for (const char* name : {"a", "b"}) AddPhoto().SetName(name);
        MVObject& heading = Composition().InsertChild(0, std::make_unique<MVObjectText>("год"));
        SetTimeSpan(heading, find("a")->GetStart(), Composition().duration);
        // For the second case a slide is added behind the photos, its copied photo is deleted, and
        // the drawing goes onto the empty slide. It then lies in front of all photos, so the move
        // has to change the order too.
        if (!isFirst) {
            EXPECT_EQ(AddSlide(task, session), LResult::Done);
            DeleteObjects(session, {find("b 1")->Serial()}, "");
            draw();
        }
        find("a")->duration += 1000;
        MVNumberParameter& opacity = find("b")->GetTransform().GetOpacity();
        opacity.SetKeyAtTime(0, 0);
        opacity.SetKeyAtTime(1, 1000);
        // In the first case the drawing is the first slide, and "b" goes right behind it. In the
        // second one it is the last, and "b" goes to the end. In both, "b" ends up directly after
        // the drawing and fades in over it.
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), isFirst ? 1 : 3), LResult::Done);
        const MVObject &ground = *find("земля"), &photo = *find("b");
        EXPECT_EQ(ground.GetEnd(), photo.GetStart() + 1000);
        EXPECT_LT(Composition().IndexOfChild(photo), Composition().IndexOfChild(ground));
        EXPECT_LT(Composition().IndexOfChild(heading), Composition().IndexOfChild(photo)) << "it is still seen there";
    }
}

// The title overlaps the first photo by the second in which that fades in. It needs a page at 0
// though it has no photo, and each photo has one slide at its start and one where it is there:
// 3000 and 4000, 6000 and 7000.
TEST_F(SlideShow, ATitleFromTheTimelineHasASlideBesideShortPhotosThatFadeIn) {
    Composition().RemoveChildren();
    Add<MVObjectText>("титул", 0, 4000);
    for (const int start : {3000, 6000}) {
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        SetTimeSpan(photo, start, start + 3000);
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    Composition().duration = 9000;
    EXPECT_EQ(starts(), (std::vector<double>{0, 3000, 4000, 6000, 7000}));
}

// The caption lies from 6400 to 8400 over the end of the second photo, which fades out from 7000
// to 8000. Its two ends were set roughly and must not begin slides: only the start of the fade and
// the end of the photo do.
TEST_F(SlideShow, ACaptionBelongsToThePhotoThatFadesOutBehindIt) {
    Composition().RemoveChildren();
    for (const int start : {0, 4000}) {
        MVObject& photo = Composition().AppendChild(photo_.CreateObject());
        SetTimeSpan(photo, start, start + 4000);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    MVNumberParameter& fade = Object(1).GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 3000);
    fade.SetKeyAtTime(0, 4000);
    Add<MVObjectText>("подпись", 6400, 8400);  // its end was set by eye
    // The show goes on for 4000 after the last photo, so the time from 8000 on is a slide too,
    // without a picture.
    Composition().duration = 12'000;           // as long as a song
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 7000, 8000}));
}

// The map is an opening without a photo, and its text comes 500 later. Put between "a" and "b", it
// has to stay one slide from 5000 to 10000: a start at 5500, where the text appears, would divide
// it. The one at 11000 is where "b" has faded in.
TEST_F(SlideShow, AnOpeningBetweenPhotosThatFadeStaysWholeThoughItsTextAppearsLater) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Add<MVObjectShape>("карта", 0, 5000);
    Composition().duration = 5000;
    for (const char* name : {"a", "b"}) AddPhoto().SetName(name);
    find("a")->duration += 1000;
    find("b")->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    find("b")->GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectText>("год")), 500, 5000);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000, 10'000, 11'000}));
}

// A photo that faded in over a drawing has to fade in over whatever comes before it later, be it a
// photo or a drawing in another composition. The overlap must go with the photo and not stay with
// the map.
TEST_F(SlideShow, APhotoThatFadedInOverADrawnSlideDoesSoOverOthers) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 3000;
    const auto draw = [&](const char* name) {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectShape>("")).SetName(name);
    };
    draw("карта");
    for (const char* name : {"a", "b"}) AddPhoto().SetName(name);
    MVObject& photo = *find("a");  // in the timeline, it begins earlier
    // Moving the origin back and adding the same to the length leaves the end where it is. The
    // photo starts at 2000, and its keys at 0 and 1000 count from there, so it is wholly seen at
    // 3000, where the map ends.
    photo.origin -= 1000;
    photo.duration += 1000;
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("b")), LResult::Done);
    // "b" follows the map now and has no fade, so the map ends exactly where "b" starts. The
    // second that the map needed is given to "b", which lasts until "a" has faded in.
    EXPECT_EQ(find("карта")->GetEnd(), find("b")->GetStart()) << times();
    EXPECT_EQ(find("b")->GetEnd(), find("a")->GetStart() + 1000) << times();
    EXPECT_FALSE(find("карта 1")) << "it goes on only on its own slide";

    // The slide is copied into another composition, whose only slide is a drawing. Pasted at its
    // end, the photo finds something else behind it, and that has to last 1000 longer for it.
    CopyWholeSlide(session, SlideOf("a"));
    AddComposition(session, MakeComposition(session.GetProject()));
    draw("остров");
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("остров")->GetEnd(), find("a")->GetStart() + 1000) << times();
}

// "a" lasts a second longer than its slide and fades out over "b" from 6000 to 7000, and the
// caption reaches into that fade. While the map is between the two, both lie over the map. When it
// is first again, nothing of that may be left on it.
TEST_F(SlideShow, ADrawnSlideIsSeenAgainAfterAPhotoHasFadedOutOverIt) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 1000;
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectShape>("")).SetName("карта");
    }
    for (const char* name : {"a", "b"}) AddPhoto().SetName(name);
    MVObject& photo = *find("a");
    photo.duration += 1000;
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 5000);
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 6000);
    Add<MVObjectText>("подпись", 1000, 6300);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("карта"), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("карта")), (MVTimeSpan{0, 1000})) << times();
    EXPECT_FALSE(find("подпись 1")) << "it only reached onto the drawn slide while that was the next one";
    EXPECT_EQ(photo.GetStart(), 1000) << times();
    // The exact end isn't checked, only that "a" still reaches over the start of "b". Without this
    // overlap its fade-out would not be seen.
    EXPECT_GT(photo.GetEnd(), find("b")->GetStart()) << "it still fades out";
}

// The caption of "b" lasts until 7500, 500 longer than the photo "c" needs to begin. A new text on
// "c" may start with the photo or after that caption, which depends on where the user stands.
TEST_F(SlideShow, ACaptionFollowsThatOfThePhotoOverWhichItsOwnFadesIn) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    MVObject& photo = *find("c");  // in the timeline, it begins earlier; the caption of "b" is still there
    SetTimeSpan(photo, 7000, 12'000);
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    MVEdit edit(session, "");
    // At 7200 the old caption is still there, so the text must be seen beside it at once and
    // starts with the photo at 7000. At 9000 it is long gone, and the text starts where it ended,
    // at 7500. Both last until the end of "c".
    for (const auto& [time, start] : {std::pair(7200, 7000.0), {9000, 7500.0}}) {  // while both are there, and later
        session.SetCurrentTime(time);
        MVObject& added = AddObject(session, edit, std::make_unique<MVObjectText>("ещё"));
        EXPECT_EQ(GetTimeSpan(added), (MVTimeSpan{start, 12'000}));
        Composition().DeleteObject(added);
    }
}

// The keys lie at 4000 and 5000 of the photo, but it ends at 4000, so here its fade-out is not
// seen. It would only be used before another photo. A new text must not last for a fade that
// doesn't happen.
TEST_F(SlideShow, ACaptionEndsWithAPhotoThatOnlyFadesOutElsewhere) {
    session.showsStoryboard = true;
    for (const double time : {4000, 5000})  // behind its end
        find("c")->GetTransform().GetOpacity().SetKeyAtTime(5 - time / 1000, time);
    session.SetCurrentTime(9000);
    MVEdit edit(session, "Добавить текст");
    EXPECT_EQ(AddObject(session, edit, std::make_unique<MVObjectText>("ещё")).GetEnd(), 12'000);
}

// "d" fades out over an empty slide from 16000 to 17000. This gives two slides, one with the fade
// and one without a picture. They have to form one page, since the user sees a single white slide.
TEST_F(SlideShow, AWhiteSlideOverWhichAPhotoFadesOutIsOnePage) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    DeleteObjects(session, {find("d 1")->Serial()}, "");
    find("d")->duration += 1000;
    find("d")->GetTransform().GetOpacity().SetKeyAtTime(1, 4000);
    find("d")->GetTransform().GetOpacity().SetKeyAtTime(0, 5000);
    const std::vector<MVSlide> slides = ListSlides(Composition());
    EXPECT_EQ(slides.back().start, 17'000);
    // The last page is the white one, so the one before it must start where "d" does. If the fade
    // had a page of its own, the page before the last would start at 16000.
    EXPECT_EQ(GetTimeSpan(*find("d")).start, ListPages(Composition(), slides).rbegin()[1].start);
}

// The empty slide behind "d" has no object that could remember the fade. After "c" has faded in
// over "d" and "d" is last before the white again, it must have its full 5000, with the same
// fade-out.
TEST_F(SlideShow, APhotoFadesOutOverTheWhiteSlideBehindItAgainAfterOthersFadedInOverIt) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    DeleteObjects(session, {find("d 1")->Serial()}, "");
    for (const char* const name : {"b", "d"}) find(name)->duration += 1000;
    for (const double time : {0, 1000}) {
        find("c")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
        find("d")->GetTransform().GetOpacity().SetKeyAtTime(1 - time / 1000, 4000 + time);
    }
    Composition().MoveInOrder({find("c")}, Object(0), false);
    const MVTimeSpan before = GetTimeSpan(*find("d"));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("d")), before) << times();
}

// Deleting the copy leaves an empty slide from 4000 to 8000, but the title still lies over it. The
// slide has to count as empty all the same. The new photo fills it and lasts 5000, its usual
// length, instead of the 4000 of the old one.
TEST_F(SlideShow, APhotoFillsAWhiteSlideUnderAHeadingOfSeveralPhotos) {
    session.showsStoryboard = true;
    SetTimeSpan(*find("титул"), 0, 12'000);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("a")), LResult::Done);
    DeleteObjects(session, {find("a 1")->Serial()}, "");
    const size_t place = PlaceNewPhoto();
    EXPECT_EQ(GetTimeSpan(Composition().InsertChild(place, std::move(added_[0]))), (MVTimeSpan{4000, 9000})) << times();
}

// The keys describe a fade from 3000 to 4000, but the photo is cut earlier. What is left of the
// fade decides how long it may reach over the photo that follows.
TEST_F(SlideShow, APhotoWhoseFadeWasCutOffEndsWithItsSlide) {
    session.showsStoryboard = true;
    MVNumberParameter& opacity = find("d")->GetTransform().GetOpacity();
    opacity.SetKeyAtTime(1, 3000);
    opacity.SetKeyAtTime(0.2, 3500);
    opacity.SetKeyAtTime(0, 4000);
    // Cut at 2000, the photo has not begun to fade, so it ends with its slide. Cut at 3200, it is
    // already fading, and the missing 4000 - 3200 = 800 are added over the next photo, so that it
    // doesn't vanish half seen.
    for (const auto& [length, fade] : {std::pair(2000, 0), {3200, 800}}) {  // without the fade, and with its start
        find("d")->duration = length;                                       // in the timeline
        Composition().duration = 12'000 + length;
        MVObject& next = AddPhoto();
        EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
        EXPECT_EQ(find("d")->GetEnd(), next.GetStart() + fade) << times();
        Composition().DeleteObject(next);
    }
}

// A drawing of two shapes follows a photo that fades out over it. The copy has no photo in front
// of it, so it must show both shapes from its start, and the fade must not be copied as a slide.
TEST_F(SlideShow, ADrawnSlideThatIsCopiedFromUnderAFadeIsWhole) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    for (const char* name : {"земля", "дом"}) {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectShape>("")).SetName(name);
    }
    AddPhoto().SetName("a");
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    SetTimeSpan(*find("дом"), 5500, 10'000);
    // The second shape starts 500 after the first one. The longer show still has to count both as
    // one closing slide, of which the first shape lasts until the new end.
    SetShowDuration(session.GetProject(), Composition(), 11'000);
    EXPECT_EQ(find("земля")->GetEnd(), 11'000) << "a closing title lasts until the end";
    SetTimeSpan(*find("дом"), 5000, 11'000);

    MVObject& photo = *find("a");
    photo.duration += 1000;
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 5000);
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 6000);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("дом")), LResult::Done);
    // The drawing has one slide under the fade, from 5000, and one from 6000 on. Its copy starts
    // at 11000 and has just one, which shows that it is there at once.
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000, 6000, 11'000})) << times();
}

// One of the drawn figures fades in for 500. On a copy of the slide the figure has to fade in
// again, at its new start, or it would be missing on one slide or be seen at a wrong time.
TEST_F(SlidesTest, AFigureThatFadesInDoesSoOnACopyOfItsSlide) {
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    AddPhoto();
    MVNumberParameter& opacity = Object(1).GetTransform().GetOpacity();
    opacity.SetKeyAtTime(0, 0);
    opacity.SetKeyAtTime(1, 500);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    // The three times lie 100 before the end of each drawn slide, when a fade of 500 is over. The
    // local time of each object is used, so an object whose keys were not moved along would not
    // count as seen.
    for (const int64_t time : {900, 1900, 2900}) {
        const auto isSeen = [&](const MVObject* each) {
            return each->GetTransform().GetOpacity().GetValueAtTime(each->GetLocalTime(time)) > 0.99;
        };
        EXPECT_EQ(std::ranges::count_if(Composition().GetVisibleObjectsAt(time), isSeen), 2) << time;
    }
}

// In the timeline, all photos lasted until the end, each below the next one.
TEST_F(SlideShow, TheFirstPhotoIsNotSeenAgainWhereTheLastOneFadesOut) {
    for (const char* name : {"a", "b", "c", "d"}) {
        find(name)->duration = 16'000 - find(name)->GetStart();
        Composition().MoveInOrder({find(name)}, Object(0), false);
    }
    MVNumberParameter& opacity = find("d")->GetTransform().GetOpacity();
    opacity.SetKeyAtTime(1, 3000);
    opacity.SetKeyAtTime(0, 4000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 3000), LResult::Done);
    EXPECT_LE(find("a")->GetEnd(), 5000) << times();
}

// Each photo fades out while the next one fades in. The second one lasts for 2 s, with these fades for 3 s.
class FadingShow : public SlidesTest {
protected:
    FadingShow() {
        Composition().RemoveChildren();
        session.showsStoryboard = true;
        constexpr int64_t kStarts[] = {0, 4000, 6000, 10'000};
        for (int i = 0; i < 3; ++i) {
            MVObject& photo = Composition().InsertChild(0, MVImageSource("/a.png", kPhoto).CreateObject());
            photo.SetName(std::string(1, static_cast<char>('a' + i)));
            // The photos last from 0 to 5000, from 4000 to 7000 and from 6000 to 10000: each but
            // the last one is there for another second while the next one appears. Later ones are
            // inserted in front.
            SetTimeSpan(photo, kStarts[i], kStarts[i + 1] + (i < 2 ? 1000 : 0));
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
            MVNumberParameter& opacity = photo.GetTransform().GetOpacity();
            const auto end = static_cast<double>(photo.duration);
            // The fade-in and the fade-out use the same second of the show, one going up while the
            // other goes down. So the two opacities add up to 1 at each moment, which later tests
            // check.
            if (i > 0) opacity.SetKeyAtTime(0, 0), opacity.SetKeyAtTime(1, 1000);
            if (i < 2) opacity.SetKeyAtTime(1, end - 1000), opacity.SetKeyAtTime(0, end);
        }
        Composition().duration = 10'000;
    }
};

// The copy fades in over "c" from 10000 on, so "c" has to last until 11000. Once the copy is
// deleted, nobody fades in there, and "c" gets its old end back though its keys allow for more.
TEST_F(FadingShow, EndsWithItsLastPhotoThoughACopyOfThatFadedInOverIt) {
    EXPECT_EQ(DuplicateSlide(task, session, ListSlides(Composition()).size() - 1), LResult::Done);
    EXPECT_EQ(find("c")->GetEnd(), 11'000);
    DeleteObjects(session, {find("c 1")->Serial()}, "");
    EXPECT_EQ(find("c")->GetEnd(), 10'000) << "the slide behind it stays, and is empty";
    EXPECT_GT(Composition().duration, 10'000);
}

TEST_F(FadingShow, KeepsItsFadesTogether) {
    const auto getOpacity = [&](const char* name, int64_t time) {
        return find(name)->GetTransform().GetOpacity().GetValueAtTime(find(name)->GetLocalTime(time));
    };
    // A photo returns to a caption that is there mostly during the fade.
    session.commands.Add(ListEditCommands());
    // The caption starts 100 after "b" and ends 100 after the fade. It lies mostly on the second
    // in which "a" and "b" are both seen, so it's unclear to which it belongs, and cutting and
    // pasting "b" must still find the same place.
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectShape>("подпись")), 4100, 5100);
    const std::string withCaption = times();
    Composition().SelectObject(*find("b"));
    session.SetCurrentTime(5900);
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), withCaption);
    Composition().DeleteObject(*find("подпись"));

    // Only the part in which it is seen alone gets longer.
    SetObjectDuration(session, find("b")->Serial(), 5000);
    EXPECT_EQ(times(), "c 8000-12000 b 4000-9000 a 0-5000 ");
    EXPECT_EQ(getOpacity("b", 5000), 1);

    // The slide of "c" begins with its fade, so its length is that of the fade: from 8000 to
    // 11000. The fade-out of "b" must get longer in step. At the start, in the middle and at the
    // end the two opacities still have to add up to 1.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 3000), LResult::Done);
    for (const int64_t time : {8000, 9500, 11'000}) {
        EXPECT_NEAR(getOpacity("b", time) + getOpacity("c", time), 1, 1e-6) << time;
    }

    // The fade takes 3000, longer than "b" is to last. If "c" started that much before the end of
    // "b", it would do so before "b" itself. It starts 1000 after it instead, so the order of the
    // photos stays clear.
    SetObjectDuration(session, find("b")->Serial(), 2000);
    EXPECT_EQ(find("c")->GetStart(), 5000) << "not at once, though the fade lasts longer";

    // The photo before it ends earlier than a short one.
    SetObjectDuration(session, find("c")->Serial(), 1000);
    const std::string before = times();
    // The first move swaps "b" and "c", the second one swaps them back. With photos shorter than
    // their fades the overlaps have to be limited, and this must not lose the values that are
    // needed on the way back.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(times(), before);
}

// The figure on "b" takes new poses at 0, 600 and 1300, the second of them in the middle of the
// fade. The keys of a pose look like the start of a slide, but the fade of the photo must not be
// cut to the 600 of the first pose.
TEST_F(FadingShow, FadesLongerThanTheFirstPoseOfAFigure) {
    MVObject& figure = Composition().InsertChild(0, std::make_unique<MVObjectShape>("фигура"));
    SetTimeSpan(figure, 4000, 6000);
    for (const double time : {0, 600, 1300}) {
        figure.GetTransform().GetPosition().AddKeyAtTime(time);
        figure.GetTransform().GetScale().AddKeyAtTime(time);
        figure.GetTransform().GetRotation().AddKeyAtTime(time);
    }
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 5000), LResult::Done);
    // "a" lasts 5000 on its slide and another 1000 for the whole fade.
    EXPECT_EQ(find("a")->GetEnd(), 6000);
}

// A composition within this one takes over the time, the place and the fades of "b", and from then
// on also its name. It has to be treated like a photo when it is cut and pasted, as must the photo
// before it.
TEST_F(FadingShow, ANestedCompositionReturnsLikeAPhoto) {
    session.commands.Add(ListEditCommands());
    auto& compositions = session.GetProject().compositions;
    auto& inner = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 3000, 30));
    MVObject& photo = *find("b");
    MVObject& nested = Composition().InsertChild(1, std::make_unique<MVObjectComposition>(&inner));
    SetTimeSpan(nested, photo.GetStart(), photo.GetEnd());
    nested.GetTransform().GetPosition().AddKeyAtTime(0);
    // The keys are copied before the photo is deleted, as they are read from it. The name is given
    // after that, so that find("b") has just one object to find.
    for (const auto& key : photo.GetTransform().GetOpacity().Keys())
        nested.GetTransform().GetOpacity().SetKeyAtTime(key.value, key.time);
    Composition().DeleteObject(photo);
    nested.SetName("b");
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectShape>("подпись")), 1000, 3000);
    const std::string before = times();
    for (const char* name : {"b", "a"}) {
        // The time is set 500 behind the start of the object, in the middle of its fade if it has
        // one. Pasting goes by this time after the slide was emptied, and must still hit the old
        // place.
        session.SetCurrentTime(find(name)->GetStart() + 500);
        Composition().SelectObject(*find(name));
        session.commands.Run(session, kCmdCut);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), before) << name;
    }
}

// The title has a slide of its own, behind the photo "c", which fades out over its first second.
// When "c" goes elsewhere, the title must neither lose this second nor be divided by it.
TEST_F(SlideShow, ATitleStaysWholeIfAPhotoFadesOutInFrontOfIt) {
    Composition().DeleteObject(*find("d"));
    MVObject& title = *find("подпись");
    SetTimeSpan(title, 12'000, 16'000);
    title.GetTransform().GetPosition().AddKeyAtTime(0);
    MVObject& photo = *find("c");
    photo.duration = 5000;
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 4000);
    Composition().InsertChild(0, MVImageSource("/logo.png", kPhoto).CreateObject()).duration = 16'000;
    // The photo ends at 5000, and the last key lies 1 behind that or 100 before. Both have to
    // count as a fade until the end: after the move "c" lasts from 4000 to 9000 and fades over
    // "b", which starts at 8000.
    for (const int end : {5001, 4900}) {  // set by eye
        find("c")->GetTransform().GetOpacity().SetKeyAtTime(0, end);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
        EXPECT_THAT(times(), testing::HasSubstr("подпись 12000-16000 a 0-4000 b 8000-12000 c 4000-9000 "));
        session.Undo();
    }
}

// The photo fades in for a second.
TEST_F(SlideShow, AShortPhotoKeepsItsFadeIfItWasLongForAWhile) {
    session.showsStoryboard = true;
    // At 2000 the fade takes up half of the photo, at 6000 a sixth. A fade that followed the
    // length would come back changed, so after all three steps it has to be 1000 again.
    for (const int64_t duration : {2000, 6000, 2000}) SetObjectDuration(session, find("b")->Serial(), duration);
    EXPECT_THAT(opacity().CopyKeyTimes(), ElementsAre(0, 1000));
}

// "d" fades to white at its end, and the show goes on for 4000 after it. The last slide is that
// empty time. Shortening or deleting it must not touch the photo or its fade.
TEST_F(SlideShow, TheTimeBehindAFadedPhotoIsDeletedAlone) {
    for (const double end : {3900, 4000, 4001}) {  // the last one is rounded
        SetTimeSpan(*find("d"), 12'000, 16'000);
        Composition().duration = 20'000;
        MVNumberParameter& fade = find("d")->GetTransform().GetOpacity();
        fade.RemoveKeys();
        fade.SetKeyAtTime(1, 2000);
        fade.SetKeyAtTime(0, end);
        // With a fade until 3900 the empty slide starts at 15900, where the photo is no longer
        // seen, and not at its end. With 4000 and 4001 it starts at 16000, as the photo ends there
        // whatever its keys say.
        ASSERT_EQ(starts().back(), std::min(12'000 + end, 16'000.0));
        SetShowDuration(session.GetProject(), Composition(), 16'000);
        EXPECT_EQ(find("d")->GetEnd(), 16'000);
        EXPECT_EQ(fade.Keys()[0].time, 2000);
        Composition().duration = 20'000;
        EXPECT_EQ(SetSlideLength(task, session, starts().size() - 1, 1000), LResult::Done);
        // The title ended with the photo at 16000, but the empty slide may begin at 15900. So a
        // difference of 100 is allowed: the title must not be drawn out over the empty time or cut
        // with it.
        EXPECT_NEAR(find("титул")->GetEnd(), 16'000, 100) << "it still ends with the photo";
        EXPECT_EQ(DeleteSlide(task, session, starts().size() - 1), LResult::Done);
        EXPECT_EQ(find("d")->GetStart(), 12'000);
        EXPECT_EQ(Composition().duration, std::min(12'000 + end, 16'000.0));
        EXPECT_GE(find("титул")->GetEnd(), Composition().duration);
        // Each round needs the title as at the start, since the deletion may have shortened it to
        // the 15900 of the first round.
        SetTimeSpan(*find("титул"), 0, 16'000);
        EXPECT_EQ(fade.Keys().size(), 2U);
    }
}

// The fade ends 0.3 ms behind the photo, which no one can see. If this counted as a fade that was
// cut off, "d" would be made longer and lie over the new photo.
TEST_F(SlideShow, AFadeThatEndsBetweenMillisecondsIsntCutOff) {
    MVNumberParameter& fade = find("d")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 3000);
    fade.SetKeyAtTime(0, 4000.3);
    AddPhoto();
    EXPECT_EQ(GetTimeSpan(*find("d")), (MVTimeSpan{12'000, 16'000}));
}

// The title covers the first three photos, and "d" lies in front of it. A new photo before "b" has
// to go below the title, so it gets the index of "a" and is inserted right in front of that, and
// not in front of "d".
TEST_F(SlideShow, ANewPhotoComesBehindATitleThoughAnotherOneCoversThat) {
    SetTimeSpan(*find("титул"), 0, 12'000);
    Composition().MoveInOrder({find("d")}, Object(0), false);
    EXPECT_EQ(PlaceNewPhoto(SlideOf("b")), Composition().IndexOfChild(*find("a")));
}

// One text object changes its words with each photo. Its keys have to be treated like slides: when
// a photo is deleted, the words on it go too, and the next change still waits until the new photo
// has faded in.
TEST_F(SlideShow, ATextOverPhotosChangesWhenTheNextOneHasFadedIn) {
    session.showsStoryboard = true;
    for (const char* const name : {"титул", "подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    for (const char* const name : {"c", "d"}) {  // as b does
        MVObject& photo = *find(name);
        for (const double time : {0, 1000}) photo.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    Add<MVObjectText>("цена", 5000, 16'000);
    auto& text = static_cast<MVObjectText*>(find("цена"))->GetText();
    // The text starts at 5000, so the keys lie at 5000, 9000 and 13000 of the show, each 1000
    // behind the start of a photo. The words "4000" thus belong to "c".
    for (const int time : {0, 4000, 8000}) text.AddKeyAtTime(time).value.SetText(std::to_string(time));
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c") + 1), LResult::Done);
    const MVObjectText& price = *static_cast<MVObjectText*>(find("цена"));
    const auto getPrice = [&](double time) {
        return price.GetText().GetValueAtTime(time - static_cast<double>(price.origin)).GetText();
    };
    // "d" follows "b" now. In the middle of its fade the words of "b" are still there, and when it
    // is over, those of "d". The words of "c" must not appear in between.
    EXPECT_EQ(getPrice(find("d")->GetStart() + 500), "0");
    EXPECT_EQ(getPrice(find("d")->GetStart() + 1000), "8000");
}

// The show ends at 9000, but "c" keeps its end at 12000, so most of it lies behind the end. When
// it becomes the first photo, it must end where "a" starts, and not lie over it with the part that
// wasn't shown.
TEST_F(SlideShow, APhotoThatWasCutByTheEndCoversNoOther) {
    SetShowDuration(session.GetProject(), Composition(), 9000);
    ASSERT_EQ(find("c")->GetEnd(), 12'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("c")->duration, find("a")->GetStart());
}

// A title that fades in and out has to do so at both ends after any change of the slides below it.
// If it is divided, each part needs its own fades.
TEST_F(SlideShow, TitlesFadeWhereTheyBeginAndEnd) {
    const auto move = [&](const char* from, const char* to) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
    };
    const struct {
        int64_t start, end;
        std::function<void()> change;
        const char* times;
    } titles[] = {
        {500, 15'500, [&] { move("a", "c"); }, "500-15500 "},
        {500, 15'500, [&] { (void)DuplicateSlide(task, session, SlideOf("a")); }, "500-19500 "},
        {500, 15'500, [&] { (void)DeleteSlide(task, session, SlideOf("a")); }, "500-11500 "},
        {500, 15'500, [&] { MVEdit(session, "").ChangeProject(), PlaceNewPhoto(); }, "500-20500 "},
        {4000, 12'000, [&] { move("b", "c"); }, "4000-12000 "},
        {4000, 12'000, [&] { move("a", "b"); }, "8000-12000 0-4000 "},
    };
    for (const auto& [start, end, change, expected] : titles) {
        MVObject& title = *find("титул");
        title.origin = start;
        title.duration = end - start;
        const auto length = static_cast<double>(title.duration);
        title.GetTransform().GetOpacity().RemoveKeys();
        for (const double time : {0.0, length}) title.GetTransform().GetOpacity().SetKeyAtTime(0, time);
        for (const double time : {1000.0, length - 1000}) title.GetTransform().GetOpacity().SetKeyAtTime(1, time);
        change();
        std::string found;
        for (MVObject& part : Composition().Objects()) {
            if (!part.GetName().starts_with("титул")) continue;
            found += FormatString("%d-%d ", part.GetStart(), part.GetEnd());
            for (int64_t time = part.GetStart(); time <= part.GetEnd(); time += 500) {
                // The distance to the nearer end gives the expected opacity. With a fade of 1000
                // it is 0 at the end itself, 0.5 after 500 and 1 from 1000 on. This is checked for
                // each part, so it doesn't matter how a title was divided.
                const auto toEdge = static_cast<double>(std::min(time - part.GetStart(), part.GetEnd() - time));
                EXPECT_EQ(part.GetTransform().GetOpacity().GetValueAtTime(part.GetLocalTime(time)),
                          std::min(toEdge / 1000, 1.0))
                    << expected << time;
            }
        }
        EXPECT_EQ(found, expected);
        session.Undo();
    }
}

// Who drags its ends by eye may go somewhat beyond the photo.
TEST_F(SlideShow, ACaptionStaysWithThePhotoThatItMostlyCovers) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    SetTimeSpan(*find("подпись"), 3700, 8400);
    // With the caption selected, it is cut and pasted together with the photo, otherwise it stays
    // and waits for the photo. Both ways have to give the old times, including the overlaps.
    for (const bool withCaption : {false, true}) {
        session.SetCurrentTime(4000);
        Select(withCaption ? "b, подпись" : "b");
        session.commands.Run(session, kCmdCut);
        session.commands.Run(session, kCmdPaste);
        for (const char* name : {"b 4000-8000", "подпись 3700-8400"}) EXPECT_THAT(times(), testing::HasSubstr(name));
        UndoAll();
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("b")), LResult::Done);
    // "b" starts at 8000 after the move, so the caption lasts from 7700 to 12400: everything moved
    // by 4000.
    EXPECT_THAT(times(), testing::HasSubstr("подпись 7700-12400 "));
    EXPECT_EQ(find("подпись 1"), nullptr);
}

// "a" starts at 3000, and before it there is only white. When "b" becomes the first photo, this
// time is gone, and the show gets 3000 shorter. Everything that is tied to a later time has to
// move with it.
TEST_F(SlideShow, ChaptersAndFadesComeAlongWhenTheWhiteStartGoes) {
    for (const char* name : {"подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    // Raising the start in the source while the origin stays at 0 makes the photo begin at 3000.
    // With a length of 1000 it still ends at 4000, where "b" starts.
    find("a")->inPoint = 3000;
    find("a")->duration = 1000;
    MVNumberParameter& fade = find("титул")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 15'000);
    fade.SetKeyAtTime(0, 16'000);
    Composition().bookmarks = {{.name = "c", .time = 8000}};
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("титул")->GetEnd(), 13'000);
    // The keys count from the origin of the title, so the sum is the end of its fade in the show.
    // It has to be the new end at 13000, or the title would vanish without fading.
    EXPECT_EQ(static_cast<double>(find("титул")->origin) + fade.Keys().back().time, 13'000);
    // The chapter was at 8000, where "c" began, and has to be there again after the move. It is
    // compared with the start of "c", as this is what the chapter stands for.
    EXPECT_EQ(Composition().bookmarks[0].time, find("c")->GetStart());
}

// The first photo fades in over the title, which is a second longer for that. If the second photo,
// which doesn't fade, comes right after the title instead, the title has to end with its slide at
// 5000.
TEST_F(SlideShow, APhotoFadesInOverATitle) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    Add<MVObjectText>("начало", 0, kNewDuration);
    for (int i = 0; i < 2; ++i) {
        const size_t place = PlaceNewPhoto();
        Composition().InsertChild(place, std::move(added_[0])).SetName(i ? "второе" : "первое");
    }
    find("начало")->duration = 6000;
    MVNumberParameter& opacity = find("первое")->GetTransform().GetOpacity();
    opacity.SetKeyAtTime(0, 0);
    opacity.SetKeyAtTime(1, 1000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("второе"), 4000), LResult::Done);
    EXPECT_EQ(find("начало")->GetEnd(), 6000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("второе"), SlideOf("первое")), LResult::Done);
    EXPECT_EQ(find("начало")->GetEnd(), 5000);
}

// The slide of "c" has another picture that covers it. When "b" fades in after it, it does so over
// this picture, which has to last a second longer just like a photo, and "b" has to be in front of
// it.
TEST_F(SlideShow, APhotoFadesInOverThePictureThatHidesTheLastOne) {
    find("a")->duration = 5000;
    // In the first round the picture lies behind the title, in the second one in front of
    // everything. The title must be in front of "b" in both. In the second one it was hidden by
    // the picture, so the order of those two isn't checked.
    for (const bool hidesTitle : {false, true}) {
        EditInTimeline();
        MVObject& ground = Composition().InsertChild(hidesTitle ? 0 : 1, photo_.CreateObject());
        ground.SetName("земля");
        SetTimeSpan(ground, 8000, 12'000);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
        EXPECT_EQ(GetTimeSpan(ground), (MVTimeSpan{4000, 9000}));
        EXPECT_EQ(find("b")->GetStart(), 8000);
        const auto place = [&](const char* name) { return Composition().IndexOfChild(*find(name)); };
        EXPECT_LT(place("титул"), place("b"));
        if (!hidesTitle) {
            EXPECT_LT(place("b"), place("земля"));
            // Without that photo, nothing fades in over it, though the page stays.
            session.showsStoryboard = true;
            session.SetCurrentTime(10'000);
            MVEdit edit(session, "Подписать");
            AddObject(session, edit, std::make_unique<MVObjectText>("подпись b"));
            // The edit is ended by hand, as the object lives until the end of the block, and the
            // deletion after it is a change of its own.
            edit.End();
            DeleteObjects(session, {find("b")->Serial()}, "Удалить объект");
            // The caption that was just added keeps the page of "b" alive, but an empty page
            // doesn't fade in. So the picture gives back the second that it had for the fade, and
            // ends at 8000.
            EXPECT_EQ(GetTimeSpan(ground), (MVTimeSpan{4000, 8000}));
            session.showsStoryboard = false;
        }
        UndoAll();
    }
}

// "a" fades out until 5000 and was pulled to 5500, so for its last 500 it is there unseen.
// Changing the length of another slide must not take this for a fade that has to be stretched
// until the end of the photo.
TEST_F(SlideShow, AFadeKeepsItsLengthThoughItsPhotoWasDraggedBeyondIt) {
    MVObject& photo = *find("a");
    MVNumberParameter& fade = photo.GetTransform().GetOpacity();
    photo.duration = 5500;
    fade.SetKeyAtTime(1, 4000);
    fade.SetKeyAtTime(0, 5000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("b") + 1, 6000), LResult::Done);
    EXPECT_EQ(photo.duration, 5500);
    EXPECT_THAT(fade.CopyKeyTimes(), testing::ElementsAre(4000, 5000));
}

// The title follows a film with a hard cut, so its own fade-in comes from white. When the film
// moves behind it and back again, the title must not begin earlier in order to fade in over the
// film: its time stays 7000 to 12000.
TEST_F(SlideShow, ATitleThatFadesInBehindAHardCutDoesSoAloneAgain) {
    Composition().RemoveChildren();
    Composition().duration = 17'000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject());
    Add<MVObjectText>("титр", 7000, 12'000);
    MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
    SetTimeSpan(photo, 11'000, 17'000);
    for (MVObject* const each : {find("титр"), &photo}) {
        for (const double value : {0, 1}) each->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    }
    // The film is found by the name that comes from its file. It first goes to slide 2 and then to
    // the start again, which should leave all times as they were.
    for (const size_t place : {2, 0}) EXPECT_EQ(MoveSlide(task, session, SlideOf("f"), place), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("титр")), (MVTimeSpan{7000, 12'000})) << times();
}

// The caption of "a" lasts 200 beyond the fade of "b", and fades out at its own end. Without the
// fade of "b" it gets 1000 shorter, and with it as long as before. Its keys have to follow both
// times.
TEST_F(SlideShow, ACaptionThatEndsBesideAFadeStillFadesOutThere) {
    Composition().DeleteObject(*find("подпись"));
    find("a")->duration = 5000;
    Add<MVObjectText>("титр", 1000, 5200);
    MVNumberParameter& opacity = find("титр")->GetTransform().GetOpacity();
    for (const double value : {1, 0}) opacity.SetKeyAtTime(value, 4200 - 1000 * value);
    for (const auto& [from, to, end] : {std::tuple("b", "c", 4200), {"b", "c", 5200}}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
        EXPECT_EQ(find("титр")->GetEnd(), end) << times();
        // The caption starts at 1000, so the last key in its own time is its end in the show minus
        // 1000: 3200 and then 4200.
        EXPECT_EQ(opacity.Keys().back().time, end - 1000);
    }
}

// Photos without any keys are recognized as slides by their edges. A title that fades in brings
// keys into the show, and these must not lead to the title being counted while the photos are not.
TEST_F(SlideShow, PhotosHaveSlidesThoughOnlyATitleFades) {
    Composition().RemoveChildren();
    Composition().duration = 15'000;
    for (const int64_t start : {0, 5000, 10'000})
        SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, start + 5000);
    Add<MVObjectText>("титр", 0, 4000);
    for (const double time : {0, 1000}) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 3U);
    // The two objects in front are the later photos, so the one from 0 to 5000 is left. The title
    // then goes to 5000, where no photo is, and has a page of its own.
    for (int i = 0; i < 2; ++i) Composition().DeleteObject(Object(0));
    find("титр")->origin = 5000;
    Composition().duration = 9000;
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 2U) << "a photo, and the title behind it";
}

// The date starts 400 before "d" and fades in from there. A new photo at the end must not move its
// start to that of "d", nor cut the first 400 off its fade: it still has to begin unseen.
TEST_F(SlideShow, ACaptionThatBeginsBeforeTheLastPhotoStillFadesIn) {
    Add<MVObjectText>("дата", 11'600, 15'000);
    MVNumberParameter& fade = find("дата")->GetTransform().GetOpacity();
    for (const double time : {0, 1000}) fade.SetKeyAtTime(time / 1000, time);
    AddPhoto();
    EXPECT_EQ(find("дата")->GetStart(), 11'600);
    EXPECT_EQ(fade.GetValueAtTime(static_cast<double>(find("дата")->inPoint)), 0);
}

// Its bar was dragged there by eye.
TEST_F(SlideShow, APhotoThatBeginsBeforeItsFadeDoesSoOnItsNewPage) {
    MVObject& photo = *find("d");
    SetTimeSpan(photo, 11'440, 16'000);
    photo.GetTransform().GetPosition().Keys()[0].time = 560;
    for (const double value : {0, 1}) photo.GetTransform().GetOpacity().SetKeyAtTime(value, 60 + 500 * value);
    Add<MVObjectText>("раз", 0, 4000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d") + 1, 1), LResult::Done);
    // The fade has to begin at 4000, where "a" ends, so the photo starts 60 before that. The new
    // current time is 3940 + 560 = 4500, when the photo is wholly seen.
    EXPECT_EQ(find("d")->GetStart(), 3940) << times();
    EXPECT_EQ(Composition().currentTime, 4500);
}

// The fade of the caption is the only one in the show. When it is deleted, the last keys go with
// it, and the two photos, which have none, must still have one slide each.
TEST_F(SlideShow, PhotosKeepTheirSlidesWithoutTheOnlyCaptionThatFaded) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 10'000;
    for (const int64_t start : {0, 5000}) {
        SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, start + 5000);
        photo_.path += '+';
    }
    Add<MVObjectText>("дата", 1000, 4000);
    for (const double time : {0, 1000}) find("дата")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    DeleteObjects(session, {find("дата")->Serial()}, "");
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000}));
}

// Three photos overlap: one from 0 to 10000, one after it, and a hidden one in front that ends at
// 5000. If the hidden one counted as a cover, adding a slide would shorten the visible photo
// behind it.
TEST_F(SlideShow, AHiddenPhotoCoversNone) {
    Composition().RemoveChildren();
    Composition().duration = 20'000;
    for (const int64_t start : {0, 10'000, 0}) {
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        photo_.path += '+';
        photo.origin = start;
        photo.duration = 10'000;
    }
    Object(0).duration = 5000;
    Object(0).flags |= MVObject::Hidden;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(GetTimeSpan(Object(2)), (MVTimeSpan{0, 10'000})) << "the one behind it";
}

// Both photos fade in, the first one over the title and the second one over the first. When the
// title comes between them, it takes over the role of a picture over which is faded, and it still
// needs a page of its own.
TEST_F(SlideShow, ATitleThatFadesInOverAPhotoHasASlide) {
    Composition().RemoveChildren();
    Composition().duration = 15'000;
    Add<MVObjectText>("титул", 0, 4000);
    for (const int64_t start : {3000, 9000}) SetTimeSpan(AddPhoto(), start, start + 6000);
    for (const size_t index : {0, 1}) {
        for (const double value : {0, 1}) Object(index).GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    }
    const auto pages = [&] { return ListPages(Composition(), ListSlides(Composition())).size(); };
    EXPECT_EQ(pages(), 3U);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    EXPECT_EQ(pages(), 3U) << times();
}

// One large photo lies behind all others for the whole show and is their background. It must not
// get a page, but each of the four in front needs one, though only the second of them has keys.
TEST_F(SlideShow, PhotosOfAnAlbumHaveSlidesThoughOnlyOneFadesIn) {
    Composition().RemoveChildren();
    Composition().duration = 20'000;
    for (const auto& [start, end] :
         {std::pair(0, 20'000), {0, 6000}, {5000, 11'000}, {11'000, 16'000}, {16'000, 20'000}}) {
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        SetTimeSpan(photo, start, end);
        if (end - start == 20'000) photo.GetTransform().GetScale().constant = {1.8, 1.8};  // the background
    }
    // The photos were inserted in front of each other, so Object(0) is the last one and Object(2)
    // the one that starts at 5000. It overlaps the photo before it by the 1000 of this fade.
    for (const double time : {0, 1000}) Object(2).GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 4U);
}

// The copied slide is emptied object by object, and then a photo is to fill it. The name before it
// fades out until 4000, exactly where the empty slide starts, which must not make the slide start
// elsewhere.
TEST_F(SlideShow, APhotoFillsTheSlideOfADeletedCopyThoughACaptionFadesOutBeforeIt) {
    session.showsStoryboard = true;
    Add<MVObjectText>("имя", 0, 4000);
    MVNumberParameter& fade = find("имя")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 3500);
    fade.SetKeyAtTime(0, 4000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    for (const char* const name : {"имя 1", "a 1"}) DeleteObjects(session, {find(name)->Serial()}, "");
    PlaceNewPhoto();
    EXPECT_EQ(GetTimeSpan(*added_[0]), (MVTimeSpan{4000, 9000})) << times();
}

// The song lasts much longer than the photos, so an empty slide after the last photo could reach
// until its end. A text or a photo that is put there has to get the 5000 of a new slide instead.
TEST_F(SlideShow, AWhiteSlideAtTheEndOfALongShowIsNoLongerThanAPhoto) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    Composition().DeleteObject(*find("песня"));
    // With 60000 there is a lot of time left behind the new slide, with 27000 just 1000 after the
    // next photo at 26000. In both cases the show has to stay as long as the song.
    for (const int64_t song : {60'000, 27'000}) {
        Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 2, song).CreateObject());
        Composition().duration = song;
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        DeleteObjects(session, {find("d 1")->Serial()}, "x");
        {
            MVEdit edit(session, "x");
            AddObject(session, edit, std::make_unique<MVObjectText>("Конец"));
        }
        EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects().at(0)), (MVTimeSpan{16'000, 21'000}));
        const size_t place = PlaceNewPhoto();
        // The text has made the slide from 16000 to 21000 its own, so the photo doesn't go beneath
        // it but gets the 5000 after it.
        EXPECT_EQ(GetTimeSpan(Composition().InsertChild(place, std::move(added_[0]))), (MVTimeSpan{21'000, 26'000}));
        EXPECT_EQ(Composition().duration, song);
        UndoAll();
        Composition().DeleteObject(*find("песня"));
    }
}

// When nothing is left but the title, there may be no slide to which its fade belongs. It still
// has to be wholly seen after 100, and must not be left with keys that hide it.
TEST_F(SlideShow, ATitleThatFadesInIsStillSeenWithoutTheOnlyPhotoOrSlide) {
    session.showsStoryboard = true;
    for (const bool hasPhoto : {true, false}) {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        const MVSerial photo = hasPhoto ? AddPhoto().Serial() : 0;
        Add<MVObjectText>("титул", 0, Composition().duration);
        // Without a photo, the title alone is copied to a second slide. Deleting the first one
        // leaves a show that is no longer divided into slides, in which the title has lost its
        // keys and is seen from the first moment.
        if (!hasPhoto) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        MVNumberParameter& opacity = find("титул")->GetTransform().GetOpacity();
        for (const double value : {0, 1}) opacity.SetKeyAtTime(value, 100 * value);
        // Both sides of the conditional operator need the same type, so the result of DeleteSlide
        // is turned into void, as DeleteObjects gives none.
        hasPhoto ? DeleteObjects(session, {photo}, "") : void(DeleteSlide(task, session, 0));
        EXPECT_EQ(opacity.GetValueAtTime(100), 1);
        EXPECT_EQ(opacity.GetValueAtTime(0), hasPhoto ? 0 : 1) << "without slides, it has no keys";
    }
}

// The end of its own film's words is heard below the next film.
TEST_F(SlideShow, AVoiceThatFadesInDoesntMakeACrossfade) {
    Composition().RemoveChildren();
    for (const auto& [start, end] : {std::pair{0, 7400}, {6000, 15'000}, {15'000, 21'000}}) {
        MVObject& film = Composition().InsertChild(
            0, MVVideoSource(FormatString("/%d.mp4", start), LMediaVideoFormat(kPhoto), end - start).CreateObject());
        film.GetTransform().GetPosition().AddKeyAtTime(0);
        SetTimeSpan(film, start, end);
    }
    Composition().duration = 21'000;
    for (int i = 0; i < 2; ++i) Object(1).GetVolume().SetKeyAtTime(i, 1000 * i);
    EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
    // The order of the last two films is changed. The third one lasts 6000 and comes first, so the
    // other starts at 12000. There is no start where a fade would end.
    EXPECT_THAT(starts(), testing::ElementsAre(0, 6000, 12'000)) << times();
}

// The photo below them, which lasts until the end, ends where they cover it.
TEST_F(SlideShow, AGapOfSomeFramesBetweenPhotosInFrontOfAnotherOneIsNeverWhite) {
    for (const char* const name : {"титул", "подпись", "слова", "песня", "d"}) Composition().DeleteObject(*find(name));
    opacity().RemoveKeys();
    Composition().MoveInOrder({find("a")}, *find("c"), true);
    SetTimeSpan(*find("a"), 0, 16'000);
    SetTimeSpan(*find("b"), 4000, 9920);
    SetTimeSpan(*find("c"), 10'000, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    // "a" was seen alone for its first 4000 and gets just that time at the end. Its full 16000
    // would have made the show longer.
    EXPECT_EQ(times(), "b 0-6000 c 6000-12000 a 12000-16000 ");
}

// It did so over the photo before it. The drawing on both slides is divided for that.
TEST_F(SlideShow, APhotoFadesInOverTheFirstOfTwoDrawnSlides) {
    TellTale(2);
    const int64_t end = find("d")->GetEnd();
    MVObject& photo = AddPhoto();
    photo.SetName("e");
    // Only the origin changes, so the photo keeps its length and starts 500 before the end of "d",
    // for as long as it fades in.
    photo.origin = end - 500;
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 500);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("e"), 1), LResult::Done);
    const int64_t start = find("e")->GetStart();
    EXPECT_EQ(GetTimeSpan(*find("лиса")), (MVTimeSpan{0, static_cast<double>(start + 500)})) << times();
    find("лиса")->duration += 30;  // less than a frame
    EXPECT_EQ(MoveSlide(task, session, SlideOf("e"), 0), LResult::Done);
    // The photo goes to the start, so nothing fades in over the drawing any more. The extra 500
    // have to go, and so do the 30 that were added by hand, which are too few to mean anything.
    EXPECT_EQ(find("лиса")->duration, 1000) << times();
}

// It comes in from the side, which is no cover that appears at once.
TEST_F(SlideShow, APhotoIsPushedInOverTheOneBeforeWhateverItsLength) {
    opacity().DropKeys(1000);
    find("a")->duration = 5000;
    Composition().MoveInOrder({find("b")}, *find("a"), false);
    MVPointParameter& place = find("b")->GetTransform().GetPosition();
    place.SetKeyAtTime({2, 0}, 0);
    place.SetKeyAtTime({0, 0}, 1000);
    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);
    EXPECT_EQ(find("b")->GetStart(), 3000) << times();
    EXPECT_EQ(find("a")->GetEnd(), 4000) << "while the next one comes in";
}

// A black shape hides the cut between "c" and "d" for 500 on either side. A new photo between the
// two would get it over its start, so it has to end where the new photo begins.
TEST_F(SlideShow, ABlackCoverBetweenPhotosIsNotOverANewOne) {
    Add<MVObjectShape>("чёрный", 11'500, 12'500);
    PlaceNewPhoto(SlideOf("d"));
    Composition().AppendChild(std::move(added_[0])).SetName("e");
    EXPECT_EQ(find("чёрный")->GetEnd(), find("e")->GetStart()) << times();
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("e")), LResult::Done);
    // After the photo is deleted, "c" and "d" are neighbours again. The half that was cut off has
    // to return, so that the cut is hidden from both sides.
    EXPECT_EQ(GetTimeSpan(*find("чёрный")), (MVTimeSpan{11'500, 12'500})) << "whole again";
}

// "b" and "c" start at the same time, one in each half of the frame, and fade in at once. They
// share a slide, so what applies to the fade of one has to be done for the other too.
TEST_F(SlideShow, PhotosSideBySideFadeInTogether) {
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* name : {"a", "b", "c", "d"}) AddPhoto().SetName(name);
    SetTimeSpan(*find("a"), 0, 6000);
    for (const char* name : {"b", "c"}) {  // in one half of the frame each
        MVTransform& transform = find(name)->GetTransform();
        SetTimeSpan(*find(name), 5000, 10'000);
        transform.GetScale().constant = {0.8, 0.8};
        transform.GetOpacity().SetKeyAtTime(0, 0);
        transform.GetOpacity().SetKeyAtTime(1, 1000);
    }
    SetTimeSpan(*find("d"), 10'000, 15'000);
    Composition().duration = 15'000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("c")), LResult::Done);
    // "d" comes before the pair, and both fade in over it, so both need to be in front of it. If
    // one stayed behind, that half would appear suddenly when "d" ends.
    for (const char* name : {"b", "c"})
        EXPECT_LT(Composition().IndexOfChild(*find(name)), Composition().IndexOfChild(*find("d"))) << name;
    // The pair is first now. With nothing before them, both must be wholly seen at 0, though the
    // slide is found by only one of them.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    for (const char* name : {"b", "c"})
        EXPECT_EQ(find(name)->GetTransform().GetOpacity().GetValueAtTime(0), 1) << "no photo is before them";
}

// Two small photos stand side by side on the first slide, and "b" fades in over both. The second
// of them was added by hand and isn't known as a photo of a slide. It still has to stay as long as
// its neighbour and lie behind "b".
TEST_F(SlideShow, SmallPhotosSideBySideStayUntilTheNextOneHasFadedIn) {
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* name : {"a", "b", "c"}) AddPhoto().SetName(name);
    Composition().InsertChild(0, photo_.CreateObject()).SetName("рядом");  // it never had a slide
    for (const char* name : {"a", "рядом"}) {
        SetTimeSpan(*find(name), 0, 6000);
        MVTransform& transform = find(name)->GetTransform();
        transform.GetScale().constant = {0.3, 0.3};
        // The comparison looks at the first character of the name, which puts "a" to the left and
        // the other photo to the right.
        transform.GetPosition().SetKeyAtTime({*name == 'a' ? -0.4 : 0.4, 0}, 0);
    }
    Composition().duration = 15'000;
    opacity().SetKeyAtTime(0, 0);
    opacity().SetKeyAtTime(1, 1000);
    // The photo "b" goes to the start and back behind the pair. While it is first, the pair has
    // nothing to wait for and may end earlier, so the second move has to restore the extra 1000
    // for both.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    for (const char* name : {"a", "рядом"}) {
        EXPECT_EQ(find(name)->GetEnd(), find("b")->GetStart() + 1000) << times();
        EXPECT_GT(Composition().IndexOfChild(*find(name)), Composition().IndexOfChild(*find("b")));
    }
}

// A sharp picture lies in front of its larger blurred copy, and the two make up one photo. It
// could be mistaken for a caption on "a", which would go early because "c" has a caption. Then
// only the blurred copy would be left during the fade.
TEST_F(SlideShow, APictureInFrontOfItsBlurredCopyStaysForTheFadeThoughACaptionFollows) {
    for (const char* name : {"b", "c", "d"}) {
        MVObject& photo = *find(name);
        // Taking the photo out and inserting it at 0 brings it to the front. As this is done in
        // the order of the show, later photos end up in front of earlier ones, and each fades in
        // over the one before.
        Composition().InsertChild(0, Composition().TakeChild(photo));
        for (const double value : {0, 1}) photo.GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    }
    for (const char* name : {"a", "b", "c"}) find(name)->duration = 5000;
    Composition().InsertChild(Composition().IndexOfChild(*find("a")), photo_.CreateObject()).SetName("резкая");
    find("резкая")->duration = 5000;
    find("резкая")->GetTransform().GetScale().constant = {0.8, 0.8};
    SetTimeSpan(*find("подпись"), 8000, 12'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("резкая")->GetEnd(), find("a")->GetEnd()) << times();
}

// The caption lasts until 9000 but is already gone at 8000, when "c" begins to fade in. After the
// move "d" follows "b" with a caption of its own. The old one can't disturb that, so its fade must
// stay at 2500 and 3500 and not be pulled forward.
TEST_F(SlideShow, ACaptionThatHasFadedOutWithItsPhotoDoesSoBeforeOtherCaptions) {
    for (const char* name : {"c", "d"}) {
        MVNumberParameter& fade = find(name)->GetTransform().GetOpacity();
        fade.SetKeyAtTime(0, 0);
        fade.SetKeyAtTime(1, 1000);
    }
    for (const char* name : {"b", "c"}) find(name)->duration += 1000;
    SetTimeSpan(*find("подпись"), 4500, 9000);  // until "c" has faded in
    MVNumberParameter& seen = find("подпись")->GetTransform().GetOpacity();
    // The caption starts at 4500, so these keys are at 7000 and 8000 of the show, the last second
    // before the next photo appears.
    seen.SetKeyAtTime(1, 2500);
    seen.SetKeyAtTime(0, 3500);
    Add<MVObjectShape>("другая", 12'000, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    EXPECT_THAT(seen.CopyKeyTimes(), ElementsAre(2500, 3500));
}

// Users who add it after a logo over all photos have it in front of that.
TEST_F(SlideShow, APhotoFadesInOverASmallPictureInFrontOfALogo) {
    Composition().InsertChild(0, photo_.CreateObject()).SetName("значок");
    SetTimeSpan(*find("значок"), 8000, 12'000);
    find("a")->duration += 1000;
    MVTransform& transform = find("значок")->GetTransform();
    transform.GetScale().constant = {0.2, 0.2};
    transform.GetPosition().constant = {0.6, 0.3};
    // The title is moved to the opposite corner, so that it and the small picture don't touch.
    // Changing their order is then not visible.
    find("титул")->GetTransform().GetPosition().constant = {-0.6, -0.3};
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    const auto place = [&](const char* name) { return Composition().IndexOfChild(*find(name)); };
    EXPECT_EQ(find("значок")->GetEnd(), find("b")->GetStart() + 1000) << times();
    EXPECT_LT(place("b"), place("значок"));
    EXPECT_LT(place("титул"), place("b"));
    EXPECT_LT(place("подпись"), place("b"));
}

// Its fade-out was cut off, for example by a film that was dropped behind it.
TEST_F(SlideShow, APhotoStillEndsWithAHardCutWhenTheOneBeforeItGoes) {
    MVNumberParameter& fade = find("c")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 4000);
    fade.SetKeyAtTime(0, 5000);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("c")->GetEnd(), find("d")->GetStart()) << times();
}

// It begins in the middle of "a", and ends in the middle of "b".
TEST_F(SlideShow, WhatLiesOverHalvesOfTwoPhotosIsSeenWhereverTheseFade) {
    for (const char* name : {"a", "b", "c", "d"}) {
        MVObject& photo = *find(name);
        Composition().InsertChild(0, Composition().TakeChild(photo));
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    for (const char* name : {"a", "b", "c"}) find(name)->duration = 5000;
    const auto place = [&](const char* name) { return Composition().IndexOfChild(*find(name)); };
    MVObject& bubbles = Composition().InsertChild(place("b"), std::make_unique<MVObjectShape>("пузыри"));
    SetTimeSpan(bubbles, 2500, 6500);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    // "d" is first, and "a" and "b" follow it. The bubbles lie on both and have to be in front of
    // both, also where "b" fades in over "a".
    for (const char* name : {"a", "b"}) EXPECT_LT(place("пузыри"), place(name));
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    // "d" comes between "a" and "b" and fades in over the first half of the bubbles. That part
    // stays until "d" has covered it, like the photo "a" itself.
    EXPECT_EQ(find("пузыри")->GetEnd(), find("d")->GetStart() + 1000) << times();
    UndoAll();
    // Now they end at 5500, just 500 after "b" has faded in, so they mostly belong to "a". What
    // they reach over now is "d", and they have to stay in front of that.
    SetTimeSpan(*find("пузыри"), 2500, 5500);  // it only reaches over "b"
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("b")), LResult::Done);
    EXPECT_LT(place("пузыри"), place("d")) << times();
}

// A new caption must not simply go to the front: the next photo fades in over it and has to be in
// front. The same applies to a pasted caption, and to one of an older project that lies in front
// of everything.
TEST_F(SlideShow, TheNextPhotoFadesInOverANewCaption) {
    for (const char* name : {"титул", "подпись"}) Composition().DeleteObject(*find(name));
    for (const char* name : {"b", "c", "d"}) {
        MVObject& photo = *find(name);
        Composition().InsertChild(0, Composition().TakeChild(photo));
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    for (const char* name : {"a", "b", "c"}) find(name)->duration = 5000;
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectText>("о d")), 12'000, 16'000);
    MVObject& logo = Composition().InsertChild(0, MVImageSource("/логотип.png", kPhoto).CreateObject());
    logo.duration = 16'000;
    logo.GetTransform().GetScale().constant = {0.1, 0.1};
    logo.GetTransform().GetPosition().constant = {0.7, -0.4};
    const auto place = [&](const char* name) { return Composition().IndexOfChild(*find(name)); };
    session.showsStoryboard = true;
    {
        MVEdit edit(session, "Текст");
        AddObject(session, edit, std::make_unique<MVObjectText>("об a"));
    }
    // The text is added at the start, on "a". It lasts until "b" has faded in at 5000 and lies
    // between the two photos, though other objects are in front of them.
    EXPECT_EQ(GetTimeSpan(*find("об a")), (MVTimeSpan{0, 5000}));
    EXPECT_LT(place("b"), place("об a"));
    EXPECT_LT(place("об a"), place("a"));

    session.commands.Add(ListEditCommands());
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(6000);
    session.commands.Run(session, kCmdPaste);
    const MVObject& copy = *session.GetSelectedObjects().at(0);
    // At 6000 the photo is "b", wholly there from 5000 on, and "c" has covered it at 9000. The
    // copy takes this time and not that of its original, and it lies behind "c".
    EXPECT_EQ(GetTimeSpan(copy), (MVTimeSpan{5000, 9000})) << times();
    EXPECT_LT(place("c"), Composition().IndexOfChild(copy));
    session.Undo();

    // Here the caption is put in front of all objects, where the next photo can't cover it. The
    // move has to put it behind "c", over which it would otherwise be seen until the end of the
    // fade.
    Composition().InsertChild(0, Composition().TakeChild(*find("об a")));  // older projects
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("об a")->GetEnd(), find("c")->GetStart() + 1000) << times();
    EXPECT_LT(place("c"), place("об a"));
    // The caption of "d" was in front of its photo and has to stay there, though others had to go
    // behind theirs.
    EXPECT_LT(place("о d"), place("d"));
}

// The caption of "a" goes when the next photo has another one at its place. The heading that comes
// with "d" stands at -0.4, away from the caption, so the caption stays for the whole fade until
// 5000.
TEST_F(SlideShow, ACaptionFadesOutWithItsPhotoBesideAHeading) {
    for (const char* name : {"b", "c", "d"}) {
        MVObject& photo = *find(name);
        Composition().InsertChild(0, Composition().TakeChild(photo));
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    for (const char* name : {"a", "b", "c"}) find(name)->duration = 5000;
    SetTimeSpan(*find("подпись"), 0, 5000);
    SetTimeSpan(*find("титул"), 8000, 16'000);  // of the last two photos
    find("титул")->GetTransform().GetPosition().constant = {0, -0.4};
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("d")->GetStart(), 4000) << times();
    EXPECT_EQ(find("подпись")->GetEnd(), 5000) << times();
}

// Each photo is linked to the frame, so they move with it, and the frame lies in front of them. A
// name on "b" lies in front of the frame. Changing the length of "d" has to leave it there, though
// a caption otherwise goes behind the photo that fades in over it.
TEST_F(SlideShow, ANameStaysInFrontOfPhotosThatAreAttachedToAFrame) {
    MVObject& frame = *find("титул");
    frame.GetTransform().GetPosition().constant = {0, -0.4};
    for (const char* name : {"a", "b", "c", "d"}) {
        MVObject& photo = *find(name);
        Composition().InsertChild(2, Composition().TakeChild(photo));
        photo.GetTransform().LinkParent(&frame.GetTransform());
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
        // The three photos before the last one get another second for the fade of the next one.
        // "d" ends with the show at 16000 and stays as it is.
        if (photo.GetEnd() < 16'000) photo.duration = 5000;
    }
    Composition().InsertChild(0, Composition().TakeChild(*find("подпись")));
    SetTimeSpan(*find("подпись"), 5000, 9000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 6000), LResult::Done);
    EXPECT_EQ(Composition().IndexOfChild(*find("подпись")), 0) << times();
}

// Two captions follow each other on "d" and overlap by a second. When the photo gets shorter they
// have to give way, and when it is as long as before, both need their old times and the old
// distance between them.
TEST_F(SlideShow, CaptionsThatFadeOutHaveTheirTimesAgainWhenTheirPhotoIsAsLongAsBefore) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    SetObjectDuration(session, find("d")->Serial(), 7000);
    for (const int64_t start : {13'000, 15'000}) {
        Add<MVObjectText>("надпись", start, start + 3000);
        MVNumberParameter& opacity = Composition().ListObjects().back()->GetTransform().GetOpacity();
        // The value is 1 at 300 and 2700 and 0 at both ends, so each caption fades in and out for
        // 300.
        for (const double time : {0, 300, 2700, 3000}) opacity.SetKeyAtTime(time == 300 || time == 2700, time);
    }
    const std::string before = times();
    // With 6000 the photo ends at 18000, just where the second caption does. With 4000 it ends at
    // 16000, so the second one loses 2000 of its 3000. Both cases have to be restored in full.
    for (const int64_t length : {6000, 4000}) {
        SetObjectDuration(session, find("d")->Serial(), length);
        SetObjectDuration(session, find("d")->Serial(), 7000);
        EXPECT_EQ(times(), before) << length;
    }
}

// The caption starts at 5000, where its photo has faded in. How long it waits depends on the place
// of the photo: not at all as the first one, 1000 behind another photo, and not at all behind a
// copy of the same photo, where the fade changes nothing that is seen.
TEST_F(SlideShow, CaptionsWaitForTheFadeOfTheirPhotoOnlyWhereItHasOne) {
    find("a")->duration = 5000;
    SetTimeSpan(*find("подпись"), 5000, 8000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{0, 4000})) << "the first photo is there at once";
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{5000, 8000}));
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("подпись 1")->GetStart(), 8000) << "over the same photo";
    UndoAll();
    // The caption ends 1000 before the photo does and keeps this distance: from 0 to 3000 on a
    // photo that lasts until 4000. It gets the second in which it waited, as in the case before.
    SetTimeSpan(*find("подпись"), 5000, 7000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{0, 3000})) << "also if it ends earlier";
    UndoAll();
    // The note lies over the end of "a" and the start of "b", so it is there while "b" fades in.
    // The caption of "b" must still be seen as waiting, and start at 0 when the photo does.
    Add<MVObjectShape>("нота", 3000, 6000);  // over the end of the photo before, too
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(find("подпись")->GetStart(), 0) << times();
}

// A copy of a photo is normally not seen to fade in, as it has the same picture before it. Here a
// black shape covers the end of "d", so the copy does fade in from black, and its caption has to
// wait 1000 until 17000.
TEST_F(SlideShow, TheCaptionOfACopyWaitsForItsFadeIfThePhotoBeforeGetsDark) {
    find("c")->duration = 5000;
    for (const double value : {0, 1}) find("d")->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    SetTimeSpan(*find("подпись"), 13'000, 16'000);
    Add<MVObjectShape>("чёрный", 14'500, 16'000);
    static_cast<MVObjectShape*>(find("чёрный"))->GetVertexPath().SetRectangle(-1, -0.6, 2, 1.2);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("подпись 1")->GetStart(), 17'000) << times();
}

// The two captions waited for the fade of "b". As the only photo it has none, so they start at 0.
// The wait has to be remembered through several deletions and a change of length, to be used again
// when another photo comes before it.
TEST_F(SlideShow, CaptionsOfTheOnlyPhotoWaitForItsFadeAgainBehindOthers) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    for (const char* const name : {"титул", "песня", "слова"}) Composition().DeleteObject(*find(name));
    Composition().InsertChild(0, MVImageSource("/значок.png", {PixelBGRA32, 100, 100}).CreateObject());
    find("значок")->GetTransform().GetScale().constant = {0.1, 0.1};
    const std::vector<std::string> captions{"подпись", "значок"};
    for (const std::string& name : captions) SetTimeSpan(*find(name), 5000, 8000);
    // The other three photos go one by one, so "b" is in turn the first photo, the first of two
    // and the only one.
    for (const char* const photo : {"a", "c", "d"})
        EXPECT_EQ(DeleteSlide(task, session, SlideOf(photo)), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    for (const std::string& name : captions) EXPECT_EQ(find(name)->GetStart(), 0);
    // The new photo is added at the end and then moved to the start. With that, "b" has a photo
    // before it again, and both captions have to start 1000 after it.
    AddPhoto();
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    for (const std::string& name : captions) EXPECT_EQ(find(name)->GetStart(), find("b")->GetStart() + 1000) << name;
}

// The caption gets 1000 longer when it needn't wait and that much shorter when it has to. Its
// fade-out covers the last 500 and has to move with its end, so that it is neither cut off nor
// over too early.
TEST_F(SlideShow, ACaptionThatNoLongerWaitsStillFadesOutAtItsEnd) {
    find("a")->duration = 5000;
    MVObject& caption = *find("подпись");
    SetTimeSpan(caption, 5000, 8000);
    MVNumberParameter& fade = caption.GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 2500);
    fade.SetKeyAtTime(0, 3000);
    for (const int64_t length : {4000, 3000}) {
        // The first round makes "b" the first photo, and the caption gets the whole 4000 with keys
        // at 3500 and 4000. The second one moves it behind "a" again, which gives 3000 with 2500
        // and 3000.
        EXPECT_EQ(length < 4000 ? MoveSlide(task, session, 0, SlideOf("a")) : MoveSlide(task, session, SlideOf("b"), 0),
                  LResult::Done);
        EXPECT_EQ(caption.duration, length);
        EXPECT_EQ(fade.CopyKeyTimes(), (std::vector<double>{length - 500.0, length + 0.0}));
    }
}

// The caption blinks twice with steps of 500. Moving its start by 1000 for the fade must leave
// these steps alone: the keys stay at the same times after the start of the caption, in both
// directions.
TEST_F(SlideShow, ACaptionThatWaitsForAFadeStillBlinksInTime) {
    find("a")->duration = 5000;
    MVObject& caption = *find("подпись");
    SetTimeSpan(caption, 5000, 8000);
    MVNumberParameter& opacity = caption.GetTransform().GetOpacity();
    for (int i = 0; i < 5; ++i) opacity.SetKeyAtTime(i % 2 ? 0 : 1, 500 * i);
    // The same move is made twice: the first one puts "b" before "a", the second one behind it
    // again.
    for (const char* const to : {"a", "a"}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf(to)), LResult::Done);
        EXPECT_THAT(opacity.CopyKeyTimes(), ElementsAre(0, 500, 1000, 1500, 2000)) << times();
    }
}

// The caption of "a" stays for the fade of "b" and fades out shortly before its own end, from 4500
// to 4900. Without that fade it ends at 4000, and the keys have to be at 3500 and 3900, with the
// same distances of 500 and 100 from the end.
TEST_F(SlideShow, ACaptionThatStayedForAFadeStillFadesOutWithoutThat) {
    find("a")->duration = 5000;
    MVObject& caption = *find("подпись");
    SetTimeSpan(caption, 0, 5000);
    MVNumberParameter& fade = caption.GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 4500);
    fade.SetKeyAtTime(0, 4900);
    for (const auto& [to, length] : {std::pair("d", 4000), {"c", 5000}}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf(to)), LResult::Done);
        EXPECT_EQ(caption.duration, length);
        EXPECT_EQ(fade.CopyKeyTimes(), (std::vector<double>{length - 500.0, length - 100.0}));
    }
}

// The badge on "a" lasts until "b" has faded in at 5000. The photo that replaces "b" may come
// without a fade, so "a" may end earlier, and the badge must not be left over on the new photo.
TEST_F(SlideShow, ABadgeEndsWithItsPhotoWhenTheNextOneThatFadedInIsReplaced) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    SetTimeSpan(*find("b"), 4000, 9000);
    SetTimeSpan(*find("подпись"), 5000, 9000);
    Add<MVObjectText>("8 лет", 2000, 5000);
    session.SetCurrentTime(6000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    PlaceNewPhoto();
    EXPECT_LE(find("8 лет")->GetEnd(), find("a")->GetEnd()) << times();
}

// At 4000 two photos are there: "a" in its last second and "b", which just begins. The time alone
// would point to the slide of "b", but the deleted photo was "a", so the new one has to go to
// slide 0.
TEST_F(SlideShow, ANewPhotoReplacesOneThatWasDeletedWhileTheNextOneFadedIn) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    session.SetCurrentTime(4000);
    DeleteObjects(session, {find("a")->Serial()}, "");
    EXPECT_EQ(FindPlaceOfDeleted(session), 0U);
}

// Slide 2 is the second one of "b", which starts at 5000. A new photo can't be put between the
// fade of a photo and the photo itself, so it has to start at 4000, before "b" as a whole.
TEST_F(SlideShow, ANewPhotoComesBeforeTheOneWhoseSlideIsBehindItsFade) {
    find("a")->duration = 5000;
    const std::vector<double> slides = starts();
    ASSERT_EQ(slides[2], 5000) << "where b has faded in";
    PlaceNewPhoto(2);
    EXPECT_EQ(added_[0]->GetStart(), 4000);
}

// Each photo lasts 2500 and starts 1500 after the one before, so it overlaps both neighbours by
// 1000. "b" is small, and it is there without a fade only from 2500 to 3000. These 500 have to be
// enough for a page.
TEST_F(SlideShow, ASmallPhotoKeepsItsShortSlideBetweenFades) {
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* name : {"a", "b", "c"}) AddPhoto().SetName(name);
    int64_t start = 0;
    for (const char* name : {"a", "b", "c"}) {
        SetTimeSpan(*find(name), start, start + 2500);
        MVTransform& transform = find(name)->GetTransform();
        transform.GetOpacity().SetKeyAtTime(0, 0);
        transform.GetOpacity().SetKeyAtTime(1, 1000);
        start += 1500;
    }
    find("b")->GetTransform().GetScale().constant = {0.4, 0.4};
    Composition().duration = 5500;
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 3U);
}

// Without its photo the slide stays, as the caption is still on it, but nothing fades in there. So
// the caption starts with the slide at 4000, and the slide that began at 5000 is gone.
TEST_F(SlideShow, TheCaptionOfADeletedPhotoNoLongerWaitsForItsFade) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    SetTimeSpan(*find("подпись"), 5000, 8000);
    session.SetCurrentTime(6000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{4000, 8000})) << times();
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 8000, 12'000}));
}

// The title ends 7 ms behind the show and fades out for a second there. It has to count as one
// that lasts until the end, and be drawn out with the new photo. It keeps its 7 ms: the end is
// 21007, and the slide with its fade starts at 20007.
TEST_F(SlideShow, ATitleThatEndsAMomentBehindTheShowFadesOutWithTheNewEnd) {
    MVObject& title = *find("титул");
    title.duration += 7;
    title.GetTransform().GetOpacity().SetKeyAtTime(1, 15'007);
    title.GetTransform().GetOpacity().SetKeyAtTime(0, 16'007);
    AddPhoto();
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000, 16'000, 20'007));
}

// A caption can be gone before its time is over. When its slide is copied, the fade has to keep
// its place in the show on the original, and the same place on the copy, even if the caption
// itself gets another start or end there.
TEST_F(SlideShow, ACaptionThatFadesOutBeforeItsEndStillDoesSoIfItsSlideIsCopied) {
    find("b")->duration = find("c")->duration = 5000;
    for (const char* const name : {"c", "d"}) {
        for (const double value : {0, 1}) find(name)->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    }
    const struct {
        const char* photo;
        MVTimeSpan time, fade;
        const char* caption;
        MVTimeSpan expected;
    } cases[] = {
        {"b", {4000, 9000}, {7500, 8000}, "подпись", {7500, 8000}},                // until the next photo has faded in
        {"d", {13'000, 16'000}, {14'500, 15'000}, "подпись 1", {18'500, 19'000}},  // appears earlier on the copy
    };
    for (const auto& test : cases) {
        MVObject& caption = *find("подпись");
        SetTimeSpan(caption, static_cast<int64_t>(test.time.start), static_cast<int64_t>(test.time.end));
        MVNumberParameter& opacity = caption.GetTransform().GetOpacity();
        opacity.RemoveKeys();
        opacity.SetKeyAtTime(1, test.fade.start - test.time.start);
        opacity.SetKeyAtTime(0, test.fade.end - test.time.start);
        EXPECT_EQ(DuplicateSlide(task, session, SlideOf(test.photo)), LResult::Done);
        const MVObject& found = *find(test.caption);
        std::vector<double> times = found.GetTransform().GetOpacity().CopyKeyTimes();
        // The keys are turned into times of the show. A caption that starts earlier on the copy
        // has its keys at other local times, but they must be at the same moments for the viewer.
        for (double& time : times) time += static_cast<double>(found.origin);
        EXPECT_THAT(times, ElementsAre(test.expected.start, test.expected.end)) << this->times();
        session.Undo();
    }
}

// Its last slide also had another length for a moment.
TEST_F(SlideShow, APhotoFadesInForAsLongAsBeforeThoughTheShowWasShort) {
    session.showsStoryboard = true;
    for (const double value : {0, 1}) find("d")->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    for (const double length : {2000, 3000})
        EXPECT_EQ(::SetSlideLength(task, session, starts().size() - 1, length), LResult::Done);
    for (const int64_t duration : {12'500, 15'000})
        ChangeCompositionDuration(session, Composition().Serial(), duration);
    EXPECT_THAT(find("d")->GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(0, 1000));
}

// On the longer slide, it was faded out before its end, and began a slide there.
TEST_F(SlideShow, ACaptionWhoseFadeIsCutOffIsAsBeforeWhenTheShowWasLonger) {
    session.showsStoryboard = true;
    Add<MVObjectText>("титр", 12'300, 16'000);
    const std::map<int, double> fades = {{0, 0}, {500, 1}, {3500, 1}, {4000, 0}};
    for (const auto& [time, value] : fades) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(value, time);
    for (const int64_t duration : {21'000, 16'000})
        ChangeCompositionDuration(session, Composition().Serial(), duration);
    EXPECT_THAT(find("титр")->GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(0, 500, 3500, 4000));
}

// The name moves out of the frame from 3900 to 4500, partly under the fade of "b". The photo gets
// 4000 longer, so the movement has to come 4000 later, from 7900 to 8500. It still takes 600 and
// isn't slowed down by the longer slide.
TEST_F(SlideShow, ACaptionThatLeavesUnderTheNextPhotosFadeIsAsFastOnALongerSlide) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;  // until b has faded in
    Add<MVObjectText>("имя", 0, 4500);
    MVPointParameter& position = find("имя")->GetTransform().GetPosition();
    position.SetKeyAtTime({0, 0}, 3900);
    position.SetKeyAtTime({2, 0}, 4500);
    SetObjectDuration(session, find("a")->Serial(), 9000);
    EXPECT_EQ(position.CopyKeyTimes(), (std::vector<double>{7900, 8500}));
}

}  // namespace
