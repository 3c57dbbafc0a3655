// Shows of photos, with their fades, captions and titles
#include <functional>
#include <map>

#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/commands/slide_clipboard.h"
#include "editor/commands/slide_exchange.h"
#include "editor/commands/slide_fades.h"
#include "editor/commands/slide_flags.h"
#include "editor/commands/time_commands.h"
#include "editor/messages.h"
#include "editor/write_value.h"
#include "effects/records/effect_types.h"
#include "effects/records/object_effects.h"
#include "model/text_object.h"
#include "project/project_items.h"
#include "tests/editor/slide_show.h"

namespace {

using testing::ElementsAre;

TEST_F(SlideShow, KeepsFadesCaptionsAndWords) {
    const std::string before = times();
    ASSERT_EQ(before,
              "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 "
              "слова 8000-12600 песня 0-16000 ");
    ASSERT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000));
    const struct {
        std::function<LResult()> change;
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
    for (size_t i = 0; i < std::size(changes); ++i) {
        EXPECT_EQ(changes[i].change(), LResult::Done);
        EXPECT_EQ(times(), changes[i].times) << i;
        EXPECT_EQ(opacity().GetValueAtTime(500), 0.5) << i;
        EXPECT_EQ(opacity().GetValueAtTime(3000), 1) << i;
        if (times() != before) session.Undo();
        ASSERT_EQ(times(), before);
    }
}

// A figure walks through all photos but the first, and wears a hat on the last one.
TEST_F(SlideShow, WhatIsAttachedFollowsThePartOnItsSlide) {
    MVObject &figure = *find("титул"), &hat = *find("подпись");
    figure.inPoint = 4000;
    figure.duration = 12'000;
    for (const int slide : {1, 2, 3}) figure.GetTransform().GetPosition().SetKeyAtTime({slide * 1.0, 0}, slide * 4000);
    hat.origin = Composition().currentTime = 12'000;
    hat.GetTransform().SetParent(&figure.GetTransform(), 0);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);  // divides the figure
    const MVObject& worn = *find("подпись");
    EXPECT_EQ(worn.GetStart(), 12'000);
    EXPECT_DOUBLE_EQ(worn.LocalToWorld({}, worn.GetLocalTime(12'000)).x, 0);
}

TEST_F(SlideShow, AFrameOverAllPhotosStaysOneThing) {
    session.showsStoryboard = true;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVEdit(session, "").KeepOnSlide(*find("титул"));  // before a new colour, for example
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 20'000}));
}

TEST_F(SlideShow, ATitleStaysInPlaceWithoutWhatMovedIt) {
    SetTimeSpan(*find("подпись"), 300, 4000);  // somewhat later than its slide
    for (const char* name : {"a", "подпись"}) {
        MVObject& title = *find("титул");
        MVTransform& parent = find(name)->GetTransform();
        for (const int x : {0, 1}) parent.GetPosition().SetKeyAtTime({1.0 * x, 0}, x * 3000);
        title.GetTransform().SetParent(&parent, 0);
        EXPECT_EQ(title.LocalToWorld({}, 5000).x, 1);
        EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
        EXPECT_EQ(title.LocalToWorld({}, 1000).x, 1) << name;
        session.Undo();
    }
}

// Otherwise the user would click the photo before it, and the new one would move while it fades in.
TEST_F(SlideShow, ACopyThatFadesInIsSeenAndMovedAsAWhole) {
    session.showsStoryboard = true;
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    MVObject& copy = *find("b 1");
    EXPECT_EQ(Composition().currentTime, copy.GetStart() + 1000);
    Composition().SelectObject(copy);
    MVPointParameter& place = copy.GetTransform().GetPosition();
    {
        MVEdit edit(session, "Переместить объект");
        WriteValue(edit, Composition(), copy, place, MVPoint{1, 2});
    }
    EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0));
    EXPECT_EQ(place.GetValueAtTime(0), (MVPoint{1, 2}));
}

TEST_F(SlideShow, APhotoIsMovedWhileAnotherSlideIsShown) {
    session.showsStoryboard = true;
    for (const int64_t time : {0, 3000, 12'000}) {
        for (const char* const name : {"b", "c"}) {  // one fades in
            session.SetCurrentTime(time);
            MVObject& photo = *find(name);
            Composition().SelectObject(photo);
            MVPointParameter& place = photo.GetTransform().GetPosition();
            {
                MVEdit edit(session, "Изменить параметр объекта");
                WriteValue(edit, Composition(), photo, place, MVPoint{1, 2});
            }
            EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0)) << name << time;
            EXPECT_EQ(place.GetValueAtTime(0), (MVPoint{1, 2})) << name << time;
            session.Undo();
        }
    }
}

TEST_F(SlideShow, APhotoThatComesInWhileItFadesInGoesOnDoingSo) {
    session.showsStoryboard = true;
    MVObject& photo = *find("b");
    MVPointParameter& place = photo.GetTransform().GetPosition();
    for (const double time : {0, 1000}) place.SetKeyAtTime({time - 1000, 0}, time);
    Composition().SelectObject(photo);
    session.SetCurrentTime(photo.GetStart());
    MVEdit(session, "Изменить режим смешивания").Change(photo).blendMode = 1;
    EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0, 1000));
}

TEST_F(SlideShow, APhotoThatIsPushedInOverAnotherNeedsOneBehindItElsewhere) {
    MVObject& photo = *find("c");
    Composition().MoveInOrder({&photo}, Object(0), false);
    for (const double time : {0, 1000}) photo.GetTransform().GetPosition().SetKeyAtTime({time - 1000, 0}, time);
    find("b")->duration += 1000;
    for (const char* const place : {"a", "b"})
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf(place)), LResult::Done);
    EXPECT_EQ(find("c")->GetStart(), 8000);
    EXPECT_EQ(find("b")->GetEnd(), 9000);
}

TEST_F(SlideShow, APhotoThatIsPushedInIsSeenAfterThat) {
    MVObject& photo = *find("b");
    Composition().MoveInOrder({&photo}, Object(0), false);
    opacity().DropKeys(1000);
    for (const double time : {0, 1000}) photo.GetTransform().GetPosition().SetKeyAtTime({time - 1000, 0}, time);
    find("a")->duration += 1000;
    Add<MVObjectShape>("знак", 5000, 16'000);
    EXPECT_EQ(FindSeenTime(Composition(), 4000), 5000);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("знак 5000-20000")) << "as if it had faded in";
}

TEST_F(SlideShow, APhotoThatZoomsSlowlyNeedsNoneBehindItThoughBothTouched) {
    MVObject& photo = *find("c");
    Composition().MoveInOrder({&photo}, Object(0), false);
    for (const double time : {0, 2500}) photo.GetTransform().GetScale().SetKeyAtTime({1 + time / 10'000, 1}, time);
    find("b")->duration += 100;  // pulled there by eye
    for (const size_t place : {size_t{0}, SlideOf("c")})
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), place), LResult::Done);
    EXPECT_EQ(find("c")->GetStart(), 8000);
    EXPECT_EQ(find("b")->GetEnd(), 8000);
}

TEST_F(SlideShow, ALogoThatBeginsWhenItsPhotoHasFadedInStaysWholeWhenThatIsCopied) {
    Add<MVObjectShape>("знак", 5000, 16'000);
    find("b")->GetTransform().GetOpacity().Keys()[0].flags |= kFadesOverLast;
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
    for (const auto& [photo, next] : {std::pair("b", "a"), {"c", "b"}})
        EXPECT_EQ(MoveSlide(task, session, SlideOf(photo), SlideOf(next)), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("знак 1 0-4000 знак 4000-8000"));
}

TEST_F(SlideShow, ALogoIsChangedAsAWholeThoughAnotherSlideLiesBetweenItsParts) {
    session.showsStoryboard = true;
    Add<MVObjectText>("знак", 4000, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    MVObject& part = *find("знак");
    Composition().SelectObject(part);
    MVEdit(session, "").Change(part).GetTransform().GetScale().constant = {2, 2};
    const auto getParts = [&] {
        std::vector<MVObject*> parts = Composition().ListObjects();
        std::erase_if(parts, [](const MVObject* each) { return !each->GetName().starts_with("знак"); });
        return parts;
    };
    ASSERT_EQ(getParts().size(), 2U) << times();
    for (const MVObject* const each : getParts())
        EXPECT_EQ(each->GetTransform().GetScale().constant, MVPoint(2, 2)) << each->GetName();
    const auto taken = session.requests.Take<editor::ShowPartValues>([](const auto&) {});
    session.commands.Add(ListObjectCommands());
    session.commands.Run(session, kCmdFirstVideoEffect);
    for (const MVObject* const each : getParts()) EXPECT_FALSE(each->GetEffects().GetChildren().empty());
    MVEdit(session, "").Change(part).GetTransform().GetScale().constant = {3, 3};
    for (const MVObject* const each : getParts())
        EXPECT_EQ(each->GetTransform().GetScale().constant, MVPoint(3, 3)) << "though only one has a selected effect";
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 1, SlideOf("d")), LResult::Done);
    MVEdit(session, "").Change(*getParts()[0]).GetTransform().GetScale().constant = {4, 4};
    for (const MVObject* const each : getParts())
        EXPECT_EQ(each->GetTransform().GetScale().constant, MVPoint(4, 4)) << "also on copied slides" << times();
    // Another text is only for its own slides.
    auto& text = static_cast<MVObjectText&>(*getParts()[0]);
    Composition().SelectObject(text);
    MVEdit(session, "").Change(text).GetText().constant.SetText("Глава 2");
    EXPECT_NE(static_cast<MVObjectText&>(*getParts()[1]).GetText().constant, text.GetText().constant);
}

TEST_F(SlideShow, ARulerStaysOneThingWithTheDigitsThatAreAttachedToIt) {
    session.showsStoryboard = true;
    Add<MVObjectText>("цифры", 4000, 12'000);
    Add<MVObjectShape>("линейка", 4000, 12'000);
    find("цифры")->GetTransform().SetParent(&find("линейка")->GetTransform(), 0);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    ASSERT_TRUE(find("линейка 1")) << times();
    MVEdit(session, "").Change(*find("линейка")).GetTransform().GetScale().constant = {2, 2};
    EXPECT_EQ(find("линейка 1")->GetTransform().GetScale().constant, MVPoint(2, 2));
    for (const char* digits : {"цифры", "цифры 1"})
        EXPECT_EQ(Composition().FindParentObject(*find(digits))->GetStart(), find(digits)->GetStart()) << digits;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("цифры 4000-12000 линейка 4000-12000"));
    EXPECT_EQ(Composition().FindParentObject(*find("цифры")), find("линейка"));
}

TEST_F(SlideShow, AHeadingBecomesWholeAgainThoughPhotosFadeInOverItsParts) {
    Composition().RemoveChildren();
    Composition().duration = 0;
    const std::vector<std::string> names{"a", "b", "c", "d", "e"};
    for (const std::string& name : names) {
        const size_t place = PlaceNewPhoto();
        Composition().InsertChild(place, std::move(added_[0])).SetName(name);
    }
    for (size_t i = 1; i < names.size(); ++i) {  // pulled in the timeline
        MVObject& photo = *find(names[i]);
        SetTimeSpan(photo, photo.GetStart() - 1000, photo.GetEnd());
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
        Composition().MoveInOrder({&photo}, Object(0), false);
    }
    Composition().InsertChild(2, std::make_unique<MVObjectText>("глава")).duration = 14'000;  // behind the next photo
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("e")), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("глава 0-14000"));
}

TEST_F(SlideShow, AHeadingThatStaysForTheNextFadeBecomesWholeAgain) {
    for (const char* const name : {"титул", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    for (const char* const name : {"a", "b"}) find(name)->duration += 1000;
    for (const double value : {0, 1}) find("c")->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    Add<MVObjectText>("зал", 0, 9000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("зал")), (MVTimeSpan{0, 9000})) << times();
}

TEST_F(SlideShow, AHeadingStaysUntilTheNextPhotoHasFadedInWhicheverPhotoIsItsLast) {
    for (const char* const name : {"титул", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    for (const char* const name : {"a", "c"}) find(name)->duration += 1000;
    for (const double value : {0, 1}) find("d")->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    Add<MVObjectText>("зал", 0, 13'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("a")->GetStart(), 8000);
    EXPECT_EQ(find("зал")->GetEnd(), 13'000);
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
            photo.inPoint = areParts ? 6000 * i + 1000 : 0;
            SetTimeSpan(photo, 5000 * i, 5000 * (i + 1));
        }
        MVObject& next = *find("d");
        next.inPoint -= areParts ? 1000 : 0;
        SetTimeSpan(next, 14'000, 20'000);
        const auto start = static_cast<double>(next.inPoint);
        for (const double time : {0, 1000}) next.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, start + time);
        Add<MVObjectShape>("мозаика", 0, areParts ? 5000 : 10'000);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("b")), LResult::Done);
        const int64_t fade = areParts ? 4000 : 5000;  // films keep their ends
        EXPECT_EQ(find("d")->GetStart(), fade);
        EXPECT_EQ(find("мозаика")->GetEnd(), fade + 1000) << times();
    }
}

TEST_F(SlideShow, HeadingsDontLieOnEachOtherWhenThePhotoBetweenThemGoes) {
    session.showsStoryboard = true;
    for (const char* const name : {"титул", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    for (const char* const name : {"a", "b", "c"}) find(name)->duration += 1000;
    for (const char* const name : {"c", "d"}) {
        for (const double value : {0, 1}) find(name)->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    }
    Add<MVObjectText>("весна", 0, 8000);
    Add<MVObjectText>("лето", 8000, 16'000);
    DeleteObjects(session, {find("c")->Serial()}, "");
    EXPECT_EQ(find("весна")->GetEnd(), 8000);
    EXPECT_EQ(GetTimeSpan(*find("лето")), (MVTimeSpan{8000, 12'000}));
}

TEST_F(SlideShow, ALogoIsChangedAsAWholeThoughSlidesBeginWithItsKeys) {
    session.showsStoryboard = true;
    Add<MVObjectText>("знак", 0, 16'000);
    for (const double start : {0, 4000, 8000, 12'000}) find("знак")->GetTransform().GetAnchor().AddKeyAtTime(start);
    session.SetCurrentTime(8000);
    DeleteObjects(session, {find("знак")->Serial()}, "");
    Composition().SelectObject(*find("знак 1"));
    MVEdit(session, "").Change(*find("знак 1")).GetTransform().GetScale().constant = {2, 2};
    EXPECT_EQ(find("знак 2")->GetTransform().GetScale().constant, MVPoint(2, 2));
}

TEST_F(SlideShow, ALogoIsChangedAsAWholeThoughOneOfItsPartsWaitsForAFade) {
    session.showsStoryboard = true;
    find("b")->GetTransform().GetOpacity().Keys()[0].flags |= kFadesOverLast;
    Add<MVObjectText>("знак", 5000, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    Composition().SelectObject(*find("знак"));
    MVEdit(session, "").Change(*find("знак")).GetTransform().GetScale().constant = {2, 2};
    EXPECT_EQ(find("знак 1")->GetTransform().GetScale().constant, MVPoint(2, 2));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("a")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("знак 5000-16000"));
}

TEST_F(SlideShow, ABarIsAlsoChangedOnADrawnSlideThatBeginsWithOneOfItsParts) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    session.SetCurrentTime(14'000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    DeleteObjects(session, {Composition().GetVisibleObjectsAt(Composition().currentTime).at(0)->Serial()}, "");
    Add<MVObjectText>("вопрос", 16'000, Composition().duration);
    Add<MVObjectShape>("плашка", 4000, Composition().duration);
    const auto move = [&](const char* photo, size_t to) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(photo), to), LResult::Done);
    };
    move("d", 0);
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
    session.Undo();
    const LConnection listening = session.changed.Connect([](const MVChange&) { ADD_FAILURE() << "nothing changes"; });
    edit.End();
}

TEST_F(SlideShow, PartsOfALogoKeepTheirOwnFadesWhicheverIsChanged) {
    session.showsStoryboard = true;
    Add<MVObjectText>("знак", 4000, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    for (const auto& [name, fade] : {std::pair("знак", 1500), {"знак 1", 500}}) {  // pulled in the timeline
        MVObject& part = *find(name);
        MVNumberParameter& opacity = part.GetTransform().GetOpacity();
        const auto end = static_cast<double>(part.inPoint + part.duration);
        for (const double value : {1, 0}) opacity.SetKeyAtTime(value, end - fade * value);
    }
    Composition().SelectObject(*find("знак 1"));
    MVEdit(session, "").Change(*find("знак 1")).blendMode = 1;
    EXPECT_EQ(GetFadeOut(*find("знак")), 1500);
    EXPECT_EQ(find("знак")->blendMode, 1);
}

TEST_F(SlideShow, ACaptionThatCameAfterAPushedPhotoBeginsWithTheOneInItsPlace) {
    session.showsStoryboard = true;
    MVObject& photo = *find("c");
    Composition().MoveInOrder({&photo}, Object(0), false);
    for (const double time : {0, 1000}) photo.GetTransform().GetPosition().SetKeyAtTime({time - 1000, 0}, time);
    find("b")->duration += 1000;
    Add<MVObjectText>("имя", 9000, 12'000);
    session.SetCurrentTime(9000);
    DeleteObjects(session, {photo.Serial()}, "");
    PlaceNewPhoto();
    EXPECT_EQ(find("имя")->GetStart(), added_[0]->GetStart()) << times();
}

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
        SetTimeSpan(photo, photo.GetStart() - 1000, photo.GetEnd());
        for (const double value : {0, 1}) photo.GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    }
    Composition().MoveInOrder({title}, Object(0), false);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    EXPECT_EQ(Object(0).GetName(), "c") << times();
    EXPECT_EQ(Object(1).GetName(), "b");
}

TEST_F(SlideShow, APriceThatAppearsAfterItsNameDoesSoWhereThePhotoIsThereAtOnce) {
    find("b")->GetTransform().GetOpacity().Keys()[0].flags |= kFadesOverLast;
    Add<MVObjectText>("имя", 4000, 8000);
    Add<MVObjectText>("цена", 5000, 8000);  // just when the photo has faded in
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(find("имя")->GetStart(), 0);
    EXPECT_EQ(find("цена")->GetStart(), 1000);
}

TEST_F(SlideShow, AnExchangedPhotoChangesNothingElse) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    Add<MVObjectText>("глава 1", 4000, 12'000);
    Add<MVObjectText>("глава 2", 8000, 16'000);
    Composition().bookmarks = {{.name = "глава 2", .time = 8000}};
    const std::string before = times();
    const size_t slides = ListSlides(Composition()).size();
    for (const char* const name : {"b", "c", "a", "d"}) {  // fades in, has words, the first one, the last one
        session.SetCurrentTime(find(name)->GetStart() + 1500);
        DeleteObjects(session, {find(name)->Serial()}, "");
        const auto deleted = FindDeletedPhoto(session);
        ASSERT_TRUE(deleted) << name;
        MVEdit edit(session, "");
        photo_.path += '+';
        ExchangePhoto(session, edit, *deleted, photo_.CreateObject()).SetName(name);
        EXPECT_EQ(times(), before) << name;
        EXPECT_EQ(ListSlides(Composition()).size(), slides) << name;
        EXPECT_EQ(Composition().bookmarks[0].time, 8000);
    }
    EXPECT_NEAR(opacity().GetValueAtTime(500), 0.5, 0.1);
}

// A price that changes over a row of photos
TEST_F(SlideShow, PhotosKeepTheTextThatIsReadOnThem) {
    Composition().DeleteObject(*find("титул"));
    Add<MVObjectText>("цена", 0, 16'000);
    auto& text = static_cast<MVObjectText&>(*find("цена"));
    text.GetText().constant.SetText("1");
    text.GetText().AddKeyAtTime(0);
    text.GetText().AddKeyAtTime(8000);
    text.GetText().Keys()[1].value.SetText("2");
    const auto read = [&](const char* photo) {
        return text.GetText().GetValueAtTime(text.GetLocalTime(find(photo)->GetStart() + 2000)).GetText();
    };
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(read("b") + read("c") + read("d"), "122") << "it fades in";
    const size_t place = PlaceNewPhoto(0);
    Composition().InsertChild(place, std::move(added_[0])).SetName("new");
    EXPECT_EQ(read("new") + read("a"), "11");
}

TEST_F(SlideShow, ANewPhotoBetweenOthersIsBehindTheRainThatFallsOnThem) {
    MVSourceComposition rain("дождь", {16, 9}, 60'000);
    MVObject& shown = Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&rain));
    SetTimeSpan(shown, 0, 12'000);
    const size_t place = PlaceNewPhoto(SlideOf("c"));
    Composition().InsertChild(place, std::move(added_[0]));
    EXPECT_EQ(GetTimeSpan(*find("дождь")).end, Composition().duration - 4000) << times();
}

TEST_F(SlideShow, ASmallFilmDoesntFlashOverTheSlideBehindItsShorterPhoto) {
    MVObject& speaker =
        Composition().InsertChild(0, MVVideoSource("/s.mp4", LMediaVideoFormat(kPhoto), 6500).CreateObject());
    speaker.GetTransform().GetScale().constant = {0.2, 0.2};
    SetTimeSpan(speaker, 4000, 10'500);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 2000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("s")), (MVTimeSpan{4000, 10'000}));
}

TEST_F(SlideShow, MasksComeAndGoNoFrameLateThoughTheirSlideBeganBetweenTwo) {
    Composition().format.frameRate = 25;
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 2667), LResult::Done);  // a film at another speed
    Add<MVObjectShape>("пароль", 8000, 9000);                                     // 33 frames after the first one of c
    Add<MVObjectShape>("имя", 9000, 10'667);
    const auto expectAt = [&](int64_t start) {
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

// It begins in the middle of "b", and ends in the middle of "d".
TEST_F(SlideShow, ANestedCompositionGoesAlongWithItsPhotosLikeAFilm) {
    MVSourceComposition scene("сцена", LAspectRatio{16, 9}, 8000);
    Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&scene)).SetName("сцена");
    MVVideoSource film("/film.mp4", LMediaVideoFormat(LImageFormat(PixelBGR24, 320, 180)), 8000);
    Composition().InsertChild(0, film.CreateObject()).SetName("ролик");
    for (const char* name : {"сцена", "ролик"}) SetTimeSpan(*find(name), 6000, 14'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    const auto listParts = [&](const std::string& name) {
        std::string parts;
        for (const MVObject& each : Composition().Objects()) {
            if (each.GetName().starts_with(name))
                parts += FormatString("%d-%d from %d ", each.GetStart(), each.GetEnd(), each.inPoint);
        }
        return parts;
    };
    EXPECT_EQ(listParts("сцена"), listParts("ролик"));
}

TEST_F(SlideShow, ASmallFilmOverSeveralPhotosBeginsNoSlide) {
    const size_t slides = ListSlides(Composition()).size();
    MVVideoSource file("/s.mp4", LMediaVideoFormat(kPhoto), 9000);
    MVObject& speaker = Composition().InsertChild(0, file.CreateObject());
    speaker.GetTransform().GetScale().constant = {0.2, 0.2};
    SetTimeSpan(speaker, 7960, 16'000);
    EXPECT_EQ(ListSlides(Composition()).size(), slides);
}

TEST_F(SlideShow, ACaptionGetsNoMoreKeysWhenItsPhotoGetsAnotherLength) {
    Add<MVObjectText>("имя", 9000, 11'000);
    MVNumberParameter& fade = find("имя")->GetTransform().GetOpacity();
    for (const double time : {0, 300, 1700, 2000}) fade.SetKeyAtTime(time == 300 || time == 1700, time);
    session.showsStoryboard = true;
    for (const int64_t length : {3000, 4000, 3000}) SetObjectDuration(session, find("c")->Serial(), length);
    EXPECT_EQ(find("имя")->GetTransform().GetOpacity().Keys().size(), 4);
}

// Smoke, a texture that is seen through, and another picture on one half of the photo
TEST_F(SlideShow, WhatLiesOverAPhotoHasNoSlideThoughBothFade) {
    MVObject& photo = *find("b");  // was pulled over the end of a, and c over its own
    SetTimeSpan(photo, 4000, 9000);
    photo.GetTransform().GetPosition().ReplaceKeys({});
    photo.GetTransform().GetPosition().AddKeyAtTime(1000);
    for (const double time : {0, 1000}) find("c")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    for (int kind = 0; kind < 3; ++kind) {
        const LImageFormat format = kind == 0 ? LImageFormat(PixelBGRA32, 1600, 900) : kPhoto;
        MVObject& overlay = Composition().InsertChild(0, MVImageSource("/over.png", format).CreateObject());
        overlay.GetTransform().GetScale().constant = {4, 4};
        SetTimeSpan(overlay, 4000, 8000);
        MVNumberParameter& fades = overlay.GetTransform().GetOpacity();
        for (const double time : {0, 1000, 3000, 4000}) fades.SetKeyAtTime(time == 1000 || time == 3000, time);
        if (kind == 1) overlay.blendMode = 1;
        if (kind == 2) overlay.GetMasks().AppendChild(MVMask::CreateRectangular({0, -1, 1, 1}, ""));
        EXPECT_EQ(KeepSlides(Composition()).pages[1].photo, photo.Serial()) << kind;
        Composition().DeleteObject(overlay);
    }
}

TEST_F(SlideShow, ALengthChangesNothingOnTheSlidesBeforeIt) {
    Add<MVObjectShape>("круг", 8000, 12'000);
    for (const double time : {0, 2500}) find("круг")->GetTransform().GetRotation().SetKeyAtTime(time, time);
    Add<MVObjectShape>("ваза", 9200, 12'000);
    const size_t first = SlideOf("c");
    EXPECT_EQ(SetSlideLength(task, session, first, 1500), LResult::Done);
    const int64_t start = find("ваза")->GetStart();
    EXPECT_LT(start, 9200);
    EXPECT_EQ(SetSlideLength(task, session, first + 1, 1600), LResult::Done);
    EXPECT_EQ(find("ваза")->GetStart(), start);
}

TEST_F(SlideShow, ArrowsFollowTheNewPhotoAsTheyFollowedTheOldOne) {
    session.showsStoryboard = true;
    MVTransform& old = find("b")->GetTransform();
    old.GetScale().AddKeyAtTime(0);
    old.GetScale().SetKeyAtTime(old.GetScale().GetValueAtTime(0) * 2, 4000);
    Add<MVObjectShape>("стрелка", 4000, 8000);
    find("стрелка")->GetTransform().GetPosition().constant = {0.2, 0.1};
    find("стрелка")->GetTransform().SetParent(&old, 0);
    const auto getTip = [&](int64_t time) { return find("стрелка")->LocalToWorld({0.1, 0}, time); };
    const MVPoint start = getTip(0), end = getTip(3999);
    session.SetCurrentTime(5500);
    DeleteObjects(session, {find("b")->Serial()}, "");
    const auto deleted = FindDeletedPhoto(session);
    MVEdit edit(session, "");
    ExchangePhoto(session, edit, *deleted,
                  MVImageSource("/wide.png", LImageFormat(PixelBGRA32, 300, 100)).CreateObject());
    EXPECT_NEAR(getTip(0).x, start.x, 1e-6);
    EXPECT_NEAR(getTip(3999).x, end.x, 1e-6);
}

TEST_F(SlideShow, AnotherPhotoIsTriedInTheSamePlaceAfterUndo) {
    session.showsStoryboard = true;
    session.SetCurrentTime(9000);
    DeleteObjects(session, {find("c")->Serial()}, "");
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(FindDeletedPhoto(session)) << i;
        const std::shared_ptr<const MVDeletedPhoto> deleted = FindDeletedPhoto(session);
        {
            MVEdit edit(session, "");
            EXPECT_EQ(ExchangePhoto(session, edit, *deleted, photo_.CreateObject()).GetStart(), 8000);
        }
        session.Undo();
    }
    session.Undo();
    EXPECT_FALSE(FindDeletedPhoto(session)) << "it's there again";
}

TEST_F(SlideShow, CaptionsPassIntoEachOtherWhenACopiedPhotoIsExchanged) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    SetTimeSpan(*find("подпись"), 5000, 8000);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    const int64_t start = find("b 1")->GetStart();
    const auto expectWait = [&] {
        EXPECT_EQ(find("подпись")->GetEnd(), start + 1000) << times();
        EXPECT_EQ(find("подпись 1")->GetStart(), start + 1000) << times();
    };
    {
        MVEdit edit(session, "");
        ReplaceFile(session, edit, *find("b 1"), photo_);
    }
    expectWait();
    session.Undo();
    session.SetCurrentTime(start + 1500);
    DeleteObjects(session, {find("b 1")->Serial()}, "");
    MVEdit edit(session, "");
    EXPECT_EQ(ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject()).GetStart(), start);
    expectWait();
}

TEST_F(SlideShow, AnExchangedPhotoKeepsItsLengthThoughTheOneBeforeItGetsShorter) {
    session.showsStoryboard = true;
    for (const char* const name : {"слова", "подпись"}) Composition().DeleteObject(*find(name));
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
        MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), 5000);
        EXPECT_EQ(ExchangePhoto(session, edit, *FindDeletedPhoto(session), film.CreateObject()).duration, 5000);
    }
    for (int i = 0; i < 2; ++i) session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    MVEdit edit(session, "");
    EXPECT_EQ(ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject()).duration, 4000);
}

TEST_F(SlideShow, APhotoMovesAwayOnlyWhileTheNextOneIsPushedIn) {
    find("a")->duration = 5000;  // while "b" fades in
    MVObject &pushed = *find("c"), &next = *find("d");
    pushed.duration = 5000;
    Composition().MoveInOrder({&next}, pushed, false);
    MVPointParameter &place = pushed.GetTransform().GetPosition(), &nextPlace = next.GetTransform().GetPosition();
    place.SetKeyAtTime({0, 0}, 4000);
    place.SetKeyAtTime({-1.8, 0}, 5000);
    nextPlace.SetKeyAtTime({1.8, 0}, 0);
    nextPlace.SetKeyAtTime({0, 0}, 1000);
    const auto getEnd = [&] { return place.GetValueAtTime(static_cast<double>(pushed.inPoint + pushed.duration)).x; };
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);  // "b" fades in over it now
    EXPECT_EQ(pushed.GetEnd(), find("b")->GetStart() + 1000) << times();
    EXPECT_EQ(getEnd(), 0);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(getEnd(), -1.8);

    // One that has only moved until then rests, and keeps its pace.
    place.RemoveKey(place.Keys().back());
    place.Keys().back().flags &= ~kLeavesForNext;
    place.SetKeyAtTime({0.2, 0}, 4000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(place.Keys().back().time, 4000);
}

TEST_F(SlideShow, APhotoThatFadesOutOverAnEarlierStartOfTheNextOneDoesSoElsewhere) {
    MVObject &last = *find("a"), &next = *find("b");
    last.GetTransform().GetOpacity().SetKeyAtTime(1, 3000);
    last.GetTransform().GetOpacity().SetKeyAtTime(0, 4000);
    next.GetTransform().GetOpacity().RemoveKeys();
    next.GetTransform().GetPosition().Keys()[0].time = 1000;  // its slide still begins there
    next.origin -= 1000;
    next.duration += 1000;
    const std::string before = times();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c") - 1), LResult::Done);
    EXPECT_EQ(last.GetEnd(), find("c")->GetStart() + 1000) << times();
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000, 8000, 9000, 12'000}));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), 0), LResult::Done);
    EXPECT_EQ(times(), before);
}

// At this rate, times of frames are no whole milliseconds.
TEST_F(SlideShow, APushedPhotoArrivesTogetherWithTheNextOne) {
    Composition().RemoveChildren();
    Composition().format.frameRate = 29.97;
    Composition().duration = 20'010;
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
    position(1).SetKeyAtTime({0, 0}, 4004);
    position(1).SetKeyAtTime({-1.8, 0}, 5505);
    position(0).SetKeyAtTime({1.8, 0}, 0);
    position(0).SetKeyAtTime({0, 0}, 1501);
    const std::vector<double> before = starts();
    EXPECT_EQ(MoveSlide(task, session, 3, 1), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 1, 3), LResult::Done);
    EXPECT_EQ(starts().size(), before.size()) << testing::PrintToString(starts());
}

TEST_F(SlideShow, ALogoStaysWhenTheSlideBetweenItsPartsIsExchanged) {
    session.showsStoryboard = true;
    Add<MVObjectText>("знак", 4000, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    MVEdit edit(session, "");
    ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    EXPECT_THAT(times(), testing::AllOf(testing::HasSubstr("0-4000 "), testing::HasSubstr("8000-16000 ")));
}

TEST_F(SlideShow, AFilmComesInAsThePhotoForWhichItIsExchanged) {
    session.showsStoryboard = true;
    find("c")->duration = 5000;
    MVObject& pushed = *find("d");
    Composition().MoveInOrder({&pushed}, *find("a"), false);
    pushed.GetTransform().GetPosition().SetKeyAtTime({1.8, 0}, 0);
    pushed.GetTransform().GetPosition().SetKeyAtTime({0.1, 0}, 1000);
    pushed.GetTransform().GetScale().constant = {2, 2};
    session.SetCurrentTime(14'000);
    DeleteObjects(session, {pushed.Serial()}, "");
    const auto deleted = FindDeletedPhoto(session);
    ASSERT_TRUE(deleted);
    MVEdit edit(session, "");
    const MVObject& film =
        ExchangePhoto(session, edit, *deleted, MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 9000).CreateObject());
    EXPECT_EQ(film.GetStart(), 12'000);
    EXPECT_EQ(film.duration, 9000);
    EXPECT_EQ(Composition().duration, 21'000);
    EXPECT_EQ(film.GetTransform().GetPosition().GetValueAtTime(0).x, 1.8);
    EXPECT_EQ(film.GetTransform().GetPosition().GetValueAtTime(1000).x, 0.1) << "it lies where the photo lay";
    EXPECT_EQ(film.GetTransform().GetScale().constant.x, 2) << "files of one size";
    edit.End();
    Add<MVObjectText>("имя", 12'000, 21'000);
    session.SetCurrentTime(14'000);
    DeleteObjects(session, {film.Serial()}, "");
    std::unique_ptr<MVObject> photo = photo_.CreateObject();
    photo->duration = 5000;
    MVEdit next(session, "");
    EXPECT_EQ(ExchangePhoto(session, next, *FindDeletedPhoto(session), std::move(photo)).duration, 5000)
        << "the length of a film is none of a photo";
    EXPECT_EQ(find("имя")->GetEnd(), 17'000);
}

TEST_F(SlideShow, WhatIsBetweenTheSamePhotosStaysAsItIs) {
    Composition().MoveInOrder({find("b")}, Object(0), false);
    SetTimeSpan(*find("a"), 0, 4800);
    opacity().RetimeKey(opacity().Keys()[1], 800);
    Add<MVObjectText>("субтитр", 1500, 3500);
    SetTimeSpan(*find("подпись"), 3500, 5000);  // most of it is on b, which fades in then
    Composition().MoveInOrder({find("субтитр"), find("подпись")}, Object(0), false);
    AddPhoto();
    EXPECT_EQ(GetTimeSpan(*find("субтитр")), (MVTimeSpan{1500, 3500}));
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{3500, 5000}));
}

TEST_F(SlideShow, FilmsThatFadeIntoEachOtherBothDoSoForTheTypedTime) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    for (const int start : {0, 5000}) {
        photo_.path += '+';
        MVVideoSource file(photo_.path, LMediaVideoFormat(kPhoto), 20'000);
        MVObject& film = Composition().InsertChild(0, file.CreateObject());
        SetTimeSpan(film, start, start + 6000);
        for (const double time : {0, 1000}) film.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    Composition().duration = 11'000;
    MVNumberParameter& fade = Object(1).GetTransform().GetOpacity();
    fade.RemoveKeys();
    fade.SetKeyAtTime(1, 5000);
    fade.SetKeyAtTime(0, 6000);
    EXPECT_EQ(SetSlideLength(task, session, 1, 1600), LResult::Done);
    EXPECT_EQ(starts(), (std::vector<double>{0, 4400, 6000}));
    EXPECT_THAT(fade.CopyKeyTimes(), testing::ElementsAre(4400, 6000));
}

TEST_F(SlideShow, TheTitleOfACopiedFilmWaitsForItsFadeToo) {
    Composition().RemoveChildren();
    Add<MVObjectText>("титул", 5000, 7000);
    for (const int start : {0, 4000}) {
        photo_.path += '+';
        MVVideoSource file(photo_.path, LMediaVideoFormat(kPhoto), 20'000);
        MVObject& film = Composition().InsertChild(1, file.CreateObject());
        SetTimeSpan(film, start, start + 5000);
        for (const double time : {0, 1000}) film.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    Composition().duration = 9000;
    EXPECT_EQ(DuplicateSlide(task, session, FindSlideAtTime(ListSlides(Composition()), 4000)), LResult::Done);
    EXPECT_THAT(times(), testing::AllOf(testing::HasSubstr(" 5000-7000"), testing::HasSubstr(" 9000-11000")))
        << times();
}

TEST_F(SlideShow, TheSecondPartOfACutFilmBeginsAtOnceWhereverItIsMoved) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    std::unique_ptr<MVObject> film = MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 9000).CreateObject();
    film->SetName("фильм");
    film->inPoint = 4000;
    for (const double time : {0, 500}) film->GetTransform().GetOpacity().SetKeyAtTime(time / 500, time);
    film->GetTransform().GetOpacity().Keys()[0].flags |= kFadesOverLast;
    SetTimeSpan(Composition().InsertChild(0, std::move(film)), 12'000, 16'000);
    SetTimeSpan(*find("d"), 16'000, 20'000);
    Composition().duration = 20'000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("фильм"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("b")->GetEnd(), 8000) << "the film doesn't fade in over it";
}

TEST_F(SlideShow, AFilmInPlaceOfAPhotoShowsItsEndWhileTheNextOneFadesIn) {
    session.showsStoryboard = true;
    SetTimeSpan(*find("a"), 0, 5000);
    const auto exchange = [this](const char* old, std::unique_ptr<MVObject> photo) {
        session.SetCurrentTime(find(old)->GetStart());
        DeleteObjects(session, {find(old)->Serial()}, "");
        MVEdit edit(session, "");
        ExchangePhoto(session, edit, *FindDeletedPhoto(session), std::move(photo)).SetName("new");
    };
    exchange("a", MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 3000).CreateObject());
    EXPECT_EQ(find("new")->duration, 3000);
    EXPECT_EQ(find("b")->GetStart(), 2000) << "fades in over it for a second";
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("new")->duration, 3000) << "has that second again";
    session.Undo();
    std::unique_ptr<MVObject> photo = photo_.CreateObject();
    photo->duration = 5000;
    exchange("new", std::move(photo));
    EXPECT_EQ(find("b")->GetStart(), 5000) << "a photo lasts as long as others";
    EXPECT_EQ(find("new")->duration, 6000);
}

TEST_F(SlideShow, APhotoInPlaceOfOneOfSeveralStaysWhenAnotherOneIsAdded) {
    session.showsStoryboard = true;
    session.SetCurrentTime(9500);
    DeleteObjects(session, {find("b")->Serial(), find("c")->Serial()}, "");
    MVEdit edit(session, "");
    ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    edit.End();
    EXPECT_FALSE(FindDeletedPhoto(session)) << "else the next one would bring back the state without this one";
    EXPECT_FALSE(find("b") || find("c"));
}

TEST_F(SlideShow, AnExchangedPhotoKeepsWhatIsNewSinceItsSlideWasDeleted) {
    session.showsStoryboard = true;
    Select("подпись");
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    const auto getPath = [this]() -> std::string& { return static_cast<MVMediaSource*>(find("a")->GetSource())->path; };
    const auto moveFile = [=](MVProject&) { getPath() = "/found"; };
    moveFile(session.GetProject());
    session.KeepThroughUndo(moveFile);
    MVEdit edit(session, "");
    ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    EXPECT_EQ(getPath(), "/found");
    EXPECT_TRUE(session.GetSelectedObjects().empty()) << "Delete would take what nobody sees";
}

TEST_F(SlideShow, AnEmptySlideStaysWhenThePhotoBeforeItIsExchanged) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    DeleteObjects(session, {find("a 1")->Serial()}, "");
    const std::vector<double> before = starts();
    session.SetCurrentTime(0);
    DeleteObjects(session, {find("a")->Serial()}, "");
    MVEdit edit(session, "");
    ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    EXPECT_EQ(starts(), before);
}

TEST_F(SlideShow, AFilmHasItsOwnLengthBehindThePosesOfAFigure) {
    session.showsStoryboard = true;
    AddTwoPoses(*find("подпись"), 4000);
    for (const int64_t length : {9000, 1000}) {
        session.SetCurrentTime(5500);
        DeleteObjects(session, {find("b")->Serial()}, "");
        MVEdit edit(session, "");
        MVVideoSource film("/b.mp4", LMediaVideoFormat(kPhoto), length);
        EXPECT_EQ(ExchangePhoto(session, edit, *FindDeletedPhoto(session), film.CreateObject()).duration, length);
        EXPECT_EQ(find("c")->GetStart(), 4000 + length);
        edit.End();
        session.Undo();
        session.Undo();
    }
}

TEST_F(SlideShow, AShorterFilmInPlaceOfTheLastPhotoFadesOutAtItsEnd) {
    session.showsStoryboard = true;
    for (const char* const name : {"слова", "песня", "титул"}) Composition().DeleteObject(*find(name));
    auto& opacity = find("d")->GetTransform().GetOpacity();
    for (const double time : {3000, 4000}) opacity.AddKeyAtTime(time).value = time < 4000;
    session.SetCurrentTime(find("d")->GetStart());
    DeleteObjects(session, {find("d")->Serial()}, "");
    MVEdit edit(session, "");
    MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), 3000);
    const MVObject& added = ExchangePhoto(session, edit, *FindDeletedPhoto(session), film.CreateObject());
    EXPECT_EQ(added.duration, 3000);
    EXPECT_EQ(GetFadeOut(added), 1000);
}

TEST_F(SlideShow, APhotoIsSeenInPlaceOfOneThatZoomedInLater) {
    session.showsStoryboard = true;
    opacity().RemoveKeys();
    MVPointParameter& scale = find("b")->GetTransform().GetScale();
    for (const double time : {0, 300, 900}) scale.SetKeyAtTime(time < 900 ? MVPoint() : MVPoint{1, 1}, time);
    find("a")->duration = 5000;
    Composition().MoveInOrder({find("b")}, *find("a"), false);
    session.SetCurrentTime(5500);
    DeleteObjects(session, {find("b")->Serial()}, "");
    MVEdit edit(session, "");
    MVObject& photo = ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    EXPECT_GT(photo.GetTransform().GetScale().GetValueAtTime(2000).x, 0);
}

TEST_F(SlideShow, ACopiedPhotoThatIsPastedInPlaceOfAnotherOneChangesNothingElse) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    Add<MVObjectText>("глава", 4000, 12'000);
    MVTransform& copied = find("c")->GetTransform();  // it was pulled over the one before
    SetTimeSpan(*find("c"), 7000, 12'000);
    for (const double time : {0, 1000}) copied.GetOpacity().SetKeyAtTime(time / 1000, time);
    copied.GetPosition().RemoveKeys();
    copied.GetPosition().SetKeyAtTime({0.1, 0}, 1000);
    copied.GetScale().constant = {2, 2};
    const std::string before = times();
    const std::vector<MVSlide> slides = ListSlides(Composition());
    session.commands.Add(ListEditCommands());
    session.SetCurrentTime(9000);
    Composition().SelectObject(*find("c"));
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(6000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    session.commands.Run(session, kCmdPaste);
    MVObject& pasted = *Composition().GetSelectedObjects().at(0);
    pasted.SetName("b");
    EXPECT_EQ(times(), before);
    EXPECT_NEAR(pasted.GetTransform().GetOpacity().GetValueAtTime(500), 0.5, 0.1) << "as the old one";
    EXPECT_EQ(pasted.GetTransform().GetScale().GetValueAtTime(0).x, 2);
    EXPECT_EQ(pasted.GetTransform().GetPosition().GetValueAtTime(0).x, 0.1);
    EXPECT_EQ(ListSlides(Composition()).size(), slides.size());
}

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
    session.SetCurrentTime(14'000);
    DeleteObjects(session, {pushed.Serial()}, "");
    session.commands.Run(session, kCmdPaste);
    const MVTransform& pasted = session.GetSelectedObjects().at(0)->GetTransform();
    EXPECT_DOUBLE_EQ(pasted.GetPosition().GetValueAtTime(0).x, 1.9);
    EXPECT_DOUBLE_EQ(pasted.GetPosition().GetValueAtTime(1000).x, 0.1);
}

TEST_F(SlideShow, AClosingTitleIsOneSlideAfterItWasMovedInTheTimeline) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 2; ++i) Composition().InsertChild(PlaceNewPhoto(), std::move(added_[0]));
    session.SetCurrentTime(Composition().duration - 1);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject& last = Object(1);
    DeleteObjects(session, {Composition().GetVisibleObjectsAt(Composition().currentTime).at(0)->Serial()}, "");
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("Конец"));
    }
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
    for (const double time : {0.0, static_cast<double>(photo.duration)})
        photo.GetTransform().GetScale().SetKeyAtTime({1 + time / 10'000, 1}, time);
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    Composition().duration += 2000;
    photo.duration += 2000;
    find("титул")->origin += 2000;
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 2U) << times();
}

TEST_F(SlideShow, ATitleOfAFilmFromTheTimelineGetsNoPoses) {
    Composition().RemoveChildren();
    Composition().duration = 10'000;
    for (const int64_t start : {0, 5000}) {
        MVObject& photo = Composition().AppendChild(photo_.CreateObject());
        SetTimeSpan(photo, start, start + 5000);
        photo_.path += '+';
    }
    MVObject& title = Composition().InsertChild(0, std::make_unique<MVObjectText>("Лето"));
    SetTimeSpan(title, 0, 10'000);
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_FALSE(HasSlideKeys(title)) << "a photo begins with it";
}

TEST_F(SlideShow, ASongBehindAFilmWaitsForItThoughItsOwnPhotoWasDeleted) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    const auto addSong = [&](const char* name, int64_t start, int64_t end) {
        MVObject& song = Composition().AppendChild(MVAudioSource(name, 1000, 2, 60'000).CreateObject());
        song.SetName(name);
        song.flags |= kIsSong;
        SetTimeSpan(song, start, end);
    };
    const auto add = [&](MVMediaSource&& source, int64_t start, int64_t end) -> MVObject& {
        MVObject& added = Composition().InsertChild(0, source.CreateObject());
        SetTimeSpan(added, start, end);
        added.GetTransform().GetPosition().AddKeyAtTime(0);
        return added;
    };
    Composition().duration = 22'000;
    add(MVImageSource("/first.png", kPhoto), 0, 10'000);
    add(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 7000), 10'000, 17'000).SetName("film");
    add(MVImageSource("/last.png", kPhoto), 17'000, 22'000).SetName("last");
    addSong("first", 0, 10'000);
    addSong("second", 17'000, 22'000);
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    const size_t place = PlaceNewPhoto(0);
    Composition().InsertChild(place, std::move(added_[0]));
    EXPECT_GE(find("second")->GetStart(), find("film")->GetEnd()) << times();
}

TEST_F(SlideShow, ACaptionOnANarratedFilmEndsWithIt) {
    session.showsStoryboard = true;
    Composition().duration = 24'000;  // the last photo becomes a film of 5 s, with 8 s of words
    Composition().DeleteObject(*find("d"));
    MVObject& film =
        Composition().AppendChild(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    film.GetTransform().GetPosition().AddKeyAtTime(0);
    MVObject& words = Composition().AppendChild(MVAudioSource("/words.wav", 1000, 1, 8000).CreateObject());
    words.flags |= kIsWords;
    film.origin = words.origin = 16'000;
    session.SetCurrentTime(17'000);
    for (const int64_t length : {4000, 5000}) {  // the user may have cut it
        film.duration = length;
        MVEdit edit(session, "");
        EXPECT_EQ(AddObject(session, edit, std::make_unique<MVObjectText>("Свадьба")).GetEnd(), 16'000 + length);
        edit.End();
    }
    Add<MVObjectText>("глава", 4000, 24'000);
    film.SetName("film");
    EXPECT_EQ(MoveSlide(task, session, SlideOf("film"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("c")->GetStart(), film.GetEnd()) << "no white below the heading" << times();
}

TEST_F(SlideShow, ATitleStaysForThePhotoThatNowFadesInOverItThoughThatHasAName) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("титул"));
    }
    for (const int64_t start : {4000, 9000}) {
        const size_t place = PlaceNewPhoto();
        MVObject& photo = Composition().InsertChild(place, std::move(added_[0]));
        SetTimeSpan(photo, start, start + 6000);
        for (const double time : {0, 1000}) photo.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    Add<MVObjectText>("Анна", 9000, 15'000);
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    EXPECT_EQ(find("титул")->GetEnd(), 5000) << times();
}

TEST_F(SlideShow, ANameStaysUntilTheNextPhotoIsThereThoughATitleLiesOverAll) {
    session.showsStoryboard = true;
    find("c")->duration = 5000;
    MVNumberParameter& fade = find("d")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(0, 0);
    fade.SetKeyAtTime(1, 1000);
    Add<MVObjectText>("Мурка", 8000, 13'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("c")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("Мурка")).end, 13'000) << times();
}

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
    EXPECT_EQ(SetSlideLength(task, session, 3, 6000), LResult::Done);
    EXPECT_EQ(times(),
              "second 5000-10000 last 16000-21000 d 16000-21000 c 10000-16000 b 4000-10000 first 0-5000 a 0-5000 ");
    session.Undo();
    fadeIn("c", 9000, 15'000);
    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);
    EXPECT_EQ(times(),
              "last 14000-19000 d 14000-19000 c 8000-14000 second 4000-9000 b 3000-9000 first 0-4000 a 0-4000 ");
    session.Undo();
    const size_t place = PlaceNewPhoto(SlideOf("c"));
    Composition().InsertChild(place, std::move(added_[0])).SetName("new");
    EXPECT_THAT(times(), testing::ContainsRegex("c .*new .*b .*first .*a ")) << "it may fade in there later";
}

TEST_F(SlideShow, APhotoIsZoomedUntilItsEndThoughALongerFadeFollows) {
    find("a")->duration = 5000;
    find("a")->GetTransform().GetScale().SetKeyAtTime({1, 1}, 0);
    find("a")->GetTransform().GetScale().SetKeyAtTime({2, 2}, 5000);
    find("b")->duration = 5500;
    find("c")->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    find("c")->GetTransform().GetOpacity().SetKeyAtTime(1, 1500);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("a")->GetEnd(), 5500) << times();
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 5500, 8000}));
}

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
    EXPECT_THAT(zoom.CopyKeyTimes(), testing::ElementsAre(0, 5000)) << "it doesn't stand still while b fades in";
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), starts().size() - 1), LResult::Done);
    EXPECT_THAT(zoom.CopyKeyTimes(), testing::ElementsAre(0, 4000));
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
    photo.duration = rest.inPoint = 2000;
    rest.duration = 3000;
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("rest")->GetEnd(), 12'000) << times();
    EXPECT_THAT(find("rest")->GetTransform().GetScale().CopyKeyTimes(), testing::ElementsAre(0, 5000));
}

TEST_F(SlideShow, APhotoThatFadesOutDoesSoInFrontOfAnyOther) {
    find("a")->duration = 5000;  // b fades in over it
    MVNumberParameter& fade = find("c")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 3000);
    fade.SetKeyAtTime(0, 4000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_THAT(fade.CopyKeyTimes(), testing::ElementsAre(4000, 5000)) << "while b fades in";
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d") - 1), LResult::Done);
    EXPECT_THAT(fade.CopyKeyTimes(), testing::ElementsAre(3000, 4000)) << "d would cover it";
}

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
    EXPECT_EQ(fade.GetValueAtTime(4500), 0.5);
}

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
    EXPECT_THAT(caption.GetTransform().GetPosition().CopyKeyTimes(), testing::ElementsAre(200, 1200));
}

TEST_F(SlideShow, PhotosOverAnInterviewReturnToTheirTimesWhenItIsAsLongAsBefore) {
    session.showsStoryboard = true;
    for (const bool isAlone : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = isAlone ? 30'000 : 34'000;
        const MVSerial film =
            Composition()
                .AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 30'000).CreateObject())
                .Serial();
        if (!isAlone) {
            Composition().AppendChild(photo_.CreateObject()).SetName("b");
            SetTimeSpan(*find("b"), 30'000, 34'000);
        }
        for (const int64_t start : {10'000, 18'000, 24'000})
            SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, start + 3000);
        Composition().InsertChild(0, std::make_unique<MVObjectText>("имя")).duration = 4000;
        const std::string before = times();
        SetObjectDuration(session, film, 20'000);
        EXPECT_NE(times(), before);
        SetObjectDuration(session, film, 30'000);
        EXPECT_EQ(times(), before) << isAlone;
    }
}

TEST_F(SlideShow, APhotoThatWasCutUnderTheNextOnesFadeIsWholeAgainWhenThatIsMoved) {
    MVObject& photo = *find("a");
    MVObject& end = Composition().InsertChild(Composition().IndexOfChild(photo), CloneNode(photo));
    end.SetName("конец");
    photo.duration = end.inPoint = 4500;
    end.duration = 500;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("конец"), nullptr) << times();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("a")->GetEnd(), 5000) << times();
}

TEST_F(SlideShow, AFrameEndsWhereTheNextPhotoHasItsOwn) {
    find("a")->duration += 1000;
    for (const int64_t start : {0, 4000}) {
        auto frame = std::make_unique<MVObjectShape>(start == 0 ? "рамка" : "следующая");
        frame->fillKind = MVObjectShape::None;
        SetTimeSpan(Composition().InsertChild(0, std::move(frame)), start, start + 4000);
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    EXPECT_EQ(find("рамка")->GetEnd(), find("следующая")->GetStart());
}

// Such as one that grows over a map
TEST_F(SlideShow, AWayKeepsItsPaceThoughTheNextPhotoFadesInOverIt) {
    find("a")->duration += 1000;
    Add<MVObjectShape>("путь", 8000, 12'000);
    for (const double x : {0, 1}) As<MVObjectShape>(find("путь"))->GetVertexPath().AddVertex({x, 0});
    MVPointParameter& place = find("путь")->GetTransform().GetPosition();
    for (const double time : {0, 1000, 2000, 3000}) place.SetKeyAtTime({time / 10'000, 0}, time);
    MVNumberParameter& turn = find("путь")->GetTransform().GetRotation();
    for (const double time : {0, 3967}) turn.SetKeyAtTime(time, time);  // until the last frame, like a hand of a clock
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("путь")->GetEnd(), find("b")->GetStart() + 1000) << times();
    EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0, 1000, 2000, 3000));
    EXPECT_THAT(turn.CopyKeyTimes(), ElementsAre(0, 3967));
}

TEST_F(SlideShow, WhiteBetweenTwoPhotosStaysThoughTheSecondOneCameInWithAnother) {
    Composition().DeleteObject(*find("слова"));
    opacity().RemoveKeys();
    find("a")->duration = 5000;
    for (const double time : {0, 1000}) {
        find("a")->GetTransform().GetOpacity().SetKeyAtTime(1 - time / 1000, 4000 + time);
        opacity().SetKeyAtTime(1 - time / 1000, 3500 + time / 2);
        find("c")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("b")->duration, 4000) << times();
}

TEST_F(SlideShow, AFilmFadesOutAlsoWhereAPhotoFadesInOverItsEnd) {
    Composition().DeleteObject(*find("c"));
    const size_t place = Composition().IndexOfChild(*find("d"));
    MVObject& film =
        Composition().InsertChild(place, MVVideoSource("/c.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject());
    film.origin = 8000;
    film.SetName("c");
    find("a")->duration = 5000;  // b fades in over it
    MVNumberParameter& fade = film.GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 3000);
    fade.SetKeyAtTime(0, 4000);
    for (const char* const next : {"b", "d"}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf(next) - (*next == 'd')), LResult::Done);
        EXPECT_EQ(film.duration, 4000) << next;
        EXPECT_THAT(fade.CopyKeyTimes(), testing::ElementsAre(3000, 4000)) << next;
    }
}

TEST_F(SlideShow, APhotoThatBeginsBetweenTwoFramesHasOneSlideForItsFade) {
    Composition().format.frameRate = 29.97;
    find("a")->duration = 5005;
    MVNumberParameter& opacity = find("b")->GetTransform().GetOpacity();
    opacity.Keys()[1].time = 1005;
    for (const double frame : {4, -29}) {
        find("b")->GetTransform().GetPosition().Keys()[0].time = 0;
        opacity.Keys()[0].time = frame;
        EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 5005, 8000, 12'000}));
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("a")), LResult::Done);
        EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 5005, 8000, 12'000}));
        EXPECT_EQ(opacity.GetValueAtTime(static_cast<double>(find("b")->inPoint)), 0);
    }
    find("c")->GetTransform().GetScale().SetKeyAtTime({2, 2}, 12);  // a zoom begins there
    EXPECT_EQ(starts().size(), 5) << testing::PrintToString(starts());
}

TEST_F(SlideShow, APhotoThatWasPulledOverAnotherOneByEyeHasOneSlideBehindItsFade) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    MVPointParameter& place = find("b")->GetTransform().GetPosition();
    place.RemoveKeys();
    for (const double time : {934, 1066}) {  // with which its slide began before
        place.RemoveKeys();
        place.AddKeyAtTime(time);
        EXPECT_EQ(ListSlides(Composition()).size(), 5U);
    }
    EXPECT_EQ(SetSlideLength(task, session, 2, 8000), LResult::Done);
    EXPECT_EQ(ListSlides(Composition()).size(), 5U);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(ListSlides(Composition()).size(), 4U) << "nothing fades there";
}

TEST_F(SlideShow, WhiteBetweenTwoPhotosReturnsWithTheFirstOne) {
    for (const char* name : {"титул", "подпись", "слова", "d"}) Composition().DeleteObject(*find(name));
    session.showsStoryboard = true;
    Composition().duration = 12'000;
    find("a")->GetTransform().GetOpacity().SetKeyAtTime(1, 3500);
    find("a")->GetTransform().GetOpacity().SetKeyAtTime(0, 4000);
    SetTimeSpan(*find("b"), 4000, 9000);
    for (const double time : {0, 1000}) find("c")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    for (const char* const place : {"c", "b"})
        EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf(place)), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("a")), (MVTimeSpan{0, 4000})) << "b doesn't fade in over it";
}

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
    EXPECT_FALSE(logo.GetTransform().GetPosition().HasKeys()) << "it would glide when it is moved";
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
    for (const double value : {0, 1}) line.GetTransform().GetPosition().SetKeyAtTime({value, 0}, value * end);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(line.GetTransform().GetPosition().Keys().size(), 2U);
}

// Such as a part of it that is blurred
TEST_F(SlideShow, APhotoWithACopyInFrontOfItHasASlide) {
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
    for (const double value : {0, 1}) place.SetKeyAtTime({value, 0}, 1000 + 1000 * value);
    EXPECT_THAT(starts(), testing::Contains(8000));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("c")), (MVTimeSpan{0, 4000})) << times();
}

TEST_F(SlidesTest, AWayStaysEvenThoughALaterSlideGetsLonger) {
    for (const size_t object : {0, 1}) {  // the second one moves for twice as long
        position(object).SetKeyAtTime({0, 0}, 0);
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
        if (start == 0) text.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(times(), "Казань 1 6000-10000 Казань 1000-5000 Волга 0-10000 ");
}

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
    session.SetCurrentTime(photo.GetStart() + 1000);
    MVEdit(session, "Добавить ключ анимации").Change(photo).GetTransform().GetPosition().AddKeyAtTime(1000);
    EXPECT_THAT(place.CopyKeyTimes(), ElementsAre(0, 1000));
}

// Otherwise the slide before it would go on without an image.
TEST_F(SlideShow, APhotoIsDeletedWithItsSlide) {
    session.showsStoryboard = true;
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
    EXPECT_EQ(times(), deleted[0].times);
}

// Otherwise it would be deleted together with the slide before it.
TEST_F(SlideShow, ATitleKeepsTheSlideWhoseCaptionIsDeletedAfterThePhoto) {
    for (const bool isOpen : {true, false}) {
        session.showsStoryboard = true;
        DeleteObjects(session, {find("b")->Serial()}, "Удалить объект");
        Add<MVObjectText>("Конец первой части", 4000, 8000);
        session.showsStoryboard = isOpen;
        DeleteObjects(session, {find("подпись")->Serial()}, "Удалить объект");
        EXPECT_THAT(starts(), ElementsAre(0, 4000, 8000, 12'000));
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
        EXPECT_TRUE(find("Конец первой части"));
        UndoAll();
    }
}

// It has no keys, as it was added in the timeline. It would be deleted, or moved, with the last photo.
TEST_F(SlideShow, TheTitleAfterTheLastPhotoHasASlide) {
    Composition().duration = 20'000;
    for (const int64_t start : {16'000, 15'500}) {  // the photo may also fade out over it
        Add<MVObjectText>("Конец", start, 20'000);
        Add<MVObjectText>("автор", 18'000, 20'000);
        ASSERT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000, start));
        EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("c")), LResult::Done);
        EXPECT_EQ(find("Конец")->GetStart(), start);
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
        ASSERT_TRUE(find("Конец"));
        EXPECT_EQ(find("автор")->GetEnd(), Composition().duration);
        EXPECT_FALSE(find("Конец")->GetTransform().GetPosition().HasKeys()) << "it would float when it is moved later";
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
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("автор")), LResult::Done);
    EXPECT_FALSE(find("автор"));
    ASSERT_TRUE(find("Конец"));
    EXPECT_EQ(find("Конец")->GetStart(), 12'000);
}

TEST_F(SlideShow, AlsoSmallPhotosFromTheTimelineHaveSlides) {
    Composition().AppendChild(photo_.CreateObject());
    SetTimeSpan(Object(Composition().GetChildren().size() - 1), 16'000, 20'000);
    Composition().duration = 20'000;
    for (MVObject& object : Composition().Objects()) {
        if (IsPicture(object)) object.GetTransform().GetScale().constant = {0.3, 0.3};
    }
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000, 16'000));
}

TEST_F(SlideShow, ATitleHasNoSlideAnymoreWhenItIsMovedOntoAPhoto) {
    Composition().duration = 20'000;
    Add<MVObjectText>("Конец", 16'000, 20'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    SetTimeSpan(*find("Конец"), 13'000, 15'500);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 4000, 8000, 12'000));
}

// Such as the second photo of a collage. The time after it was left when that was moved there in the timeline.
TEST_F(SlideShow, WhatIsOnTheLastPhotoFillsItsSlideWithIt) {
    session.showsStoryboard = true;
    Add<MVObjectText>("Конец", 12'500, 16'000);
    Composition().duration = 20'000;
    ChangeCompositionDuration(session, Composition().Serial(), 16'000);
    EXPECT_EQ(find("d")->GetEnd(), 16'000);
    EXPECT_EQ(find("Конец")->GetStart(), 12'500);
    EXPECT_EQ(find("Конец")->GetEnd(), 16'000);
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
    EXPECT_EQ(find("титул")->GetStart(), 8000);
    session.Undo();
    SetObjectDuration(session, find("титул")->Serial(), 12'000);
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
    EXPECT_EQ(Composition().GetSelectedObjects().at(0)->GetStart(), 8000);
}

TEST_F(SlideShow, TheCaptionOfTheOnlyPhotoAfterAnOpeningStaysOnIt) {
    for (const char* const name : {"b", "c", "d", "титул"}) Composition().DeleteObject(*find(name));
    SetTimeSpan(*find("a"), 3000, 8000);
    Composition().duration = 8000;
    Add<MVObjectText>("Начало", 0, 3000);
    PlaceNewPhoto();
    EXPECT_EQ(find("подпись")->GetEnd(), 7500);
}

TEST_F(SlideShow, APhotoCanBeDroppedBetweenTheSlides) {
    PlaceNewPhoto(2);  // in the middle of b, which has two slides
    EXPECT_EQ(times(),
              "титул 0-21000 подпись 4500-7500 a 0-4000 b 4000-8000 c 13000-17000 d 17000-21000 "
              "слова 13000-17600 песня 0-17000 ");
    EXPECT_EQ(added_[0]->GetStart(), 8000);
    Composition().InsertChild(0, std::move(added_[0]));
    PlaceNewPhoto(0);
    EXPECT_EQ(added_[0]->GetStart(), 0);
    EXPECT_EQ(find("a")->GetStart(), 5000);
}

TEST_F(SlideShow, NewPhotosFillAnEmptyChapter) {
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
    Composition().bookmarks = {{"b", TimeOnFrame(GetTimeSpan(*find("b")).start, rate), {}}};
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
    for (const double time : {2000, 3000}) find("e")->GetTransform().GetScale().SetKeyAtTime({time, time}, time);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("e")), MVTimeSpan(12'000, 16'000));
}

TEST_F(SlideShow, PosesInFrontOfAPhotoAreSlidesOfTheirOwn) {
    MVTransform& figure = find("подпись")->GetTransform();
    figure.GetPosition().SetKeyAtTime({}, 1500);
    figure.GetScale().AddKeyAtTime(1500);
    figure.GetRotation().AddKeyAtTime(1500);
    ASSERT_THAT(starts(), ElementsAre(0, 4000, 5000, 6000, 8000, 12'000));
    EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 6000, 10'000));
    EXPECT_EQ(find("b")->GetEnd(), 6000);
}

TEST_F(SlideShow, PosesShareTheirPhoto) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("слова"));
    AddTwoPoses(*find("подпись"), 4000);
    find("b")->duration = 5000;  // while the next one fades in
    MVNumberParameter& fade = find("c")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(0, 0);
    fade.SetKeyAtTime(1, 1000);
    const std::string before = times();
    EXPECT_EQ(DeleteSlide(task, session, FindSlideAtTime(ListSlides(Composition()), 6000)), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("подпись 4000-6000 a 0-4000 c 6000-10000 b 4000-7000 "));
    session.Undo();
    // Without the first pose, the photo still fades in, and is where it was with the second one.
    find("b")->GetTransform().GetPosition().SetKeyAtTime({1, 0}, 3000);
    const MVPoint place = find("b")->GetTransform().GetPosition().GetValueAtTime(2000);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    const double start = find("b")->GetLocalTime(4000);
    EXPECT_EQ(find("b")->GetTransform().GetPosition().GetValueAtTime(start), place);
    EXPECT_EQ(opacity().GetValueAtTime(start + 500), 0.5);
    session.Undo();
    for (const std::string names : {"b", "b, подпись"}) {
        Select(names);
        session.SetCurrentTime(7000);
        session.commands.Run(session, kCmdCut);
        EXPECT_EQ(Composition().duration, names == "b" ? 16'000 : 12'000);
        session.commands.Run(session, kCmdPaste);
        for (const char* name : {"подпись", "b"}) EXPECT_EQ(find(name)->GetStart(), 4000) << name;
        EXPECT_EQ(find("b")->GetEnd(), 9000);
        EXPECT_EQ(Composition().duration, 16'000);
        UndoAll();
        EXPECT_EQ(times(), before);
    }
}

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
    for (const int start : {0, 10'000}) {  // each slide has the same logo
        MVObject& logo = Composition().InsertChild(0, MVImageSource("/logo.png", kPhoto).CreateObject());
        SetTimeSpan(logo, start, start + 5000);
        logo.GetTransform().GetScale().constant = {0.1, 0.1};
    }
    for (const double end : {6000, 5000, 6000}) {
        EXPECT_EQ(MoveSlide(task, session, 1, 3), LResult::Done);
        for (const char* name : {"стрелка", "Лето"}) EXPECT_EQ(GetTimeSpan(*find(name)), (MVTimeSpan{0, end}));
        session.Undo();
        if (end == 5000) {
            find("Осень")->GetTransform().GetPosition().constant = {0, 0.4};  // at another place
        } else {
            Add<MVObjectText>("Осень", 10'000, 15'000);
        }
    }
}

TEST_F(SlideShow, CaptionsStayOffEachOtherWhenAPhotoIsExchanged) {
    session.showsStoryboard = true;
    Composition().MoveInOrder({find("b")}, Object(0), false);
    find("a")->duration = 5066;  // pulled there by eye
    Add<MVObjectText>("первый", 0, 4000);
    Add<MVObjectText>("второй", 4000, 8000);
    for (const char* const photo : {"a", "b"}) {
        DeleteObjects(session, {find(photo)->Serial()}, "");
        PlaceNewPhoto();
        EXPECT_EQ(find("первый")->GetEnd(), find("второй")->GetStart()) << times();
        session.Undo();
        find("a")->duration = 5000;
        SetTimeSpan(*find("первый"), 0, 5066);
        SetTimeSpan(*find("второй"), 5066, 8000);
        session.SetCurrentTime(4000);
    }
}

TEST_F(SlideShow, APhotoThatIsExchangedHasOneSlideThoughOthersZoom) {
    session.showsStoryboard = true;
    Composition().MoveInOrder({find("b")}, Object(0), false);
    find("a")->duration = 5000;
    for (const double time : {0, 5000}) find("a")->GetTransform().GetScale().SetKeyAtTime({1 + time / 9000, 1}, time);
    session.SetCurrentTime(5000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    Composition().InsertChild(PlaceNewPhoto(), std::move(added_[0]));
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 8000, 12'000}));
}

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
            way->fillKind = MVObjectShape::None;
            AddObject(session, edit, std::move(way));
        }
        EXPECT_EQ(find("путь")->GetEnd(), 5000) << "it hides no caption";
        session.Undo();
        Add<MVObjectText>("копия", 4000, 9000);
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
        Add<MVObjectText>("третий", start, 13'000);
        write("третий");
        EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
        EXPECT_EQ(find("первый")->GetEnd(), end);
        session.Undo();
        Composition().DeleteObject(*find("третий"));
    }
    Composition().DeleteObject(*find("первый"));
    const std::string before = times();
    EXPECT_EQ(DuplicateSlide(task, session, 2), LResult::Done);
    EXPECT_EQ(find("второй")->GetEnd(), find("второй 1")->GetStart()) << "the copy has another text soon";
    EXPECT_EQ(DeleteSlide(task, session, 4), LResult::Done);
    EXPECT_EQ(times(), before);
    EXPECT_EQ(SetSlideLength(task, session, 4, 2000), LResult::Done);
    EXPECT_EQ(find("второй")->GetEnd(), 10'000) << "as long as the photo";
}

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
        if (!isFirst) {
            EXPECT_EQ(AddSlide(task, session), LResult::Done);
            DeleteObjects(session, {find("b 1")->Serial()}, "");
            draw();
        }
        find("a")->duration += 1000;
        MVNumberParameter& opacity = find("b")->GetTransform().GetOpacity();
        opacity.SetKeyAtTime(0, 0);
        opacity.SetKeyAtTime(1, 1000);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), isFirst ? 1 : 3), LResult::Done);
        const MVObject &ground = *find("земля"), &photo = *find("b");
        EXPECT_EQ(ground.GetEnd(), photo.GetStart() + 1000);
        EXPECT_LT(Composition().IndexOfChild(photo), Composition().IndexOfChild(ground));
        EXPECT_LT(Composition().IndexOfChild(heading), Composition().IndexOfChild(photo)) << "it is still seen there";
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
    EXPECT_EQ(find("титул")->GetEnd(), 3000);
}

TEST_F(SlideShow, AClosingTitleIsCopiedToASlideOfItsOwnThoughAPhotoReachesOverIt) {
    Composition().RemoveChildren();
    Composition().duration = 8000;
    Add<MVObjectText>("титул", 5000, 8000);
    SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), 0, 5500);
    position(1).AddKeyAtTime(0);
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000, 8000})) << times();
}

TEST_F(SlideShow, AClosingTitleKeepsItsSlideIfWordsForTheDeletedPhotoReachOverIt) {
    session.showsStoryboard = true;
    for (const char* const name : {"титул", "подпись", "песня", "d"}) Composition().DeleteObject(*find(name));
    Add<MVObjectText>("конец", 12'000, 16'000);
    find("слова")->flags |= kIsWords;
    session.SetCurrentTime(8000);
    DeleteObjects(session, {find("c")->Serial()}, "");
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 5000, 8000, 12'000}));
}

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
    Composition().duration = 12'000;           // as long as a song
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 7000, 8000}));
}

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

TEST_F(SlideShow, ATitleBetweenPhotosHasASlideThoughTheOpeningIsSeenOverAll) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Add<MVObjectShape>("знак", 0, 5000);
    Composition().duration = 5000;
    for (const char* name : {"a", "b"}) AddPhoto().SetName(name);
    EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
    find("знак")->duration = Composition().duration = 18'000;  // in the timeline
    find("b")->origin += 4000;
    Add<MVObjectText>("титул", 9000, 13'000);
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 9000, 13'000}));
}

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
    photo.origin -= 1000;
    photo.duration += 1000;
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("карта")->GetEnd(), find("b")->GetStart()) << times();
    EXPECT_EQ(find("b")->GetEnd(), find("a")->GetStart() + 1000) << times();
    EXPECT_FALSE(find("карта 1")) << "it goes on only on its own slide";

    CopyWholeSlide(session, SlideOf("a"));
    AddComposition(session, MakeComposition(session.GetProject()));
    draw("остров");
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("остров")->GetEnd(), find("a")->GetStart() + 1000) << times();
}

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
    EXPECT_GT(photo.GetEnd(), find("b")->GetStart()) << "it still fades out";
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
    for (const char* place : {"a", "b"}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf("титул"), SlideOf(place)), LResult::Done);
        EXPECT_FALSE(isOnOpening()) << times();
        AddPhoto();  // gets the heading, too
        EXPECT_EQ(MoveSlide(task, session, SlideOf("титул"), 0), LResult::Done);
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
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    for (int i = 0; i < 2; ++i) {
        const size_t place = PlaceNewPhoto(SlideOf("b"));
        const MVTimeSpan photo = GetTimeSpan(Composition().InsertChild(place, std::move(added_[0])));
        EXPECT_EQ(std::ranges::count_if(Composition().Objects(),
                                        [&](const MVObject& each) {
                                            return each.GetName().starts_with("знак") &&
                                                   GetSharedTime(GetTimeSpan(each), photo) > 0;
                                        }),
                  1)
            << times();
    }
}

TEST_F(SlideShow, ACaptionFollowsThatOfThePhotoOverWhichItsOwnFadesIn) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    MVObject& photo = *find("c");  // in the timeline, it begins earlier; the caption of "b" is still there
    SetTimeSpan(photo, 7000, 12'000);
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    MVEdit edit(session, "");
    for (const auto& [time, start] : {std::pair(7200, 7000.0), {9000, 7500.0}}) {  // while both are there, and later
        session.SetCurrentTime(time);
        MVObject& added = AddObject(session, edit, std::make_unique<MVObjectText>("ещё"));
        EXPECT_EQ(GetTimeSpan(added), (MVTimeSpan{start, 12'000}));
        Composition().DeleteObject(added);
    }
}

TEST_F(SlideShow, AWhiteSlideOverWhichAPhotoFadesOutIsOnePage) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    DeleteObjects(session, {find("d 1")->Serial()}, "");
    find("d")->duration += 1000;
    find("d")->GetTransform().GetOpacity().SetKeyAtTime(1, 4000);
    find("d")->GetTransform().GetOpacity().SetKeyAtTime(0, 5000);
    const std::vector<MVSlide> slides = ListSlides(Composition());
    EXPECT_EQ(slides.back().start, 17'000);
    EXPECT_EQ(GetTimeSpan(*find("d")).start, ListPages(Composition(), slides).rbegin()[1].start);
}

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

// It appears there when the photo before it has faded out.
TEST_F(SlideShow, ACopiedSlideIsOneThoughItsTextAppearsLater) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    DeleteObjects(session, {find("d 1")->Serial()}, "");
    const std::vector<double> before = starts();
    Add<MVObjectText>("имена", static_cast<int64_t>(before.back()) + 1000, Composition().duration);
    find("имена")->GetTransform().GetAnchor().AddKeyAtTime(-1000).flags |= kBeginsDrawnPage;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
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

TEST_F(SlideShow, APhotoFillsAWhiteSlideUnderAHeadingOfSeveralPhotos) {
    session.showsStoryboard = true;
    SetTimeSpan(*find("титул"), 0, 12'000);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("a")), LResult::Done);
    DeleteObjects(session, {find("a 1")->Serial()}, "");
    const size_t place = PlaceNewPhoto();
    EXPECT_EQ(GetTimeSpan(Composition().InsertChild(place, std::move(added_[0]))), (MVTimeSpan{4000, 9000})) << times();
}

TEST_F(SlideShow, SongsGoOnFollowingTheFirstWhenTheStartCloses) {
    session.showsStoryboard = true;
    for (MVObject& object : Composition().Objects()) object.origin += IsSound(object) ? 0 : 1000;  // in the timeline
    Composition().DeleteObject(*find("слова"));
    MVObject& second = Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 17'000).CreateObject());
    SetTimeSpan(*find("песня"), 0, 9000);
    SetTimeSpan(second, 9000, Composition().duration = 17'000);
    for (MVObject* const song : {find("песня"), &second}) song->flags |= kIsSong;
    EXPECT_EQ(MoveSlide(task, session, 1, 3), LResult::Done);
    EXPECT_EQ(find("a")->GetStart(), 0) << times();
    EXPECT_EQ(second.GetStart(), 9000) << times();
}

TEST_F(SlideShow, AClipOnACopiedSlideIsNotOnNewPhotos) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    AddPhoto();
    Add<MVObjectShape>("рамка", 0, 5000);
    find("рамка")->GetTransform().GetScale().AddKeyAtTime(0);
    MVObject& clip =
        Composition().InsertChild(0, MVVideoSource("/clip.mp4", LMediaVideoFormat(kPhoto), 9000).CreateObject());
    clip.GetTransform().GetScale().constant = {0.1, 0.1};
    clip.duration = 5000;
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    const std::string before = times();
    Composition().DeleteObject(AddPhoto());
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, ALogoOverAllPhotosReturnsInSeveralSteps) {
    session.showsStoryboard = true;
    for (const int64_t duration : {4000, 8000, 12'000, 16'000})
        SetShowDuration(session.GetProject(), Composition(), duration);
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 16'000})) << times();
}

TEST_F(SlideShow, NewWordsDontFollowThoseOfSlidesThatWereCutOff) {
    find("слова")->duration = 4000;
    session.showsStoryboard = true;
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
        TellTale(1);
        EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
        MVObject &figure = *find("лиса"), &curtain = Composition().InsertChild(0, std::make_unique<MVObjectShape>(""));
        if (!hasKeys) figure.GetTransform().GetPosition().DropKeys(0);
        SetTimeSpan(curtain, 0, 3000);
        curtain.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 500);
        curtain.GetTransform().GetPosition().SetKeyAtTime({2, 0}, 2500);
        session.SetCurrentTime(2500);
        MVPointParameter& place = figure.GetTransform().GetPosition();
        {
            MVEdit edit(session, "");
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
        EXPECT_NEAR(place.GetValueAtTime(2500).x, 0.3, 1e-9) << fliesOn;
        EXPECT_EQ(place.GetValueAtTime(0).x, -1) << "it still comes from there";
    }
}

TEST_F(SlideShow, APhotoWhoseFadeWasCutOffEndsWithItsSlide) {
    session.showsStoryboard = true;
    MVNumberParameter& opacity = find("d")->GetTransform().GetOpacity();
    opacity.SetKeyAtTime(1, 3000);
    opacity.SetKeyAtTime(0.2, 3500);
    opacity.SetKeyAtTime(0, 4000);
    for (const auto& [length, fade] : {std::pair(2000, 0), {3200, 800}}) {  // without the fade, and with its start
        find("d")->duration = length;                                       // in the timeline
        Composition().duration = 12'000 + length;
        MVObject& next = AddPhoto();
        EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
        EXPECT_EQ(find("d")->GetEnd(), next.GetStart() + fade) << times();
        Composition().DeleteObject(next);
    }
}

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
    SetShowDuration(session.GetProject(), Composition(), 11'000);
    EXPECT_EQ(find("земля")->GetEnd(), 11'000) << "a closing title lasts until the end";
    SetTimeSpan(*find("дом"), 5000, 11'000);

    MVObject& photo = *find("a");
    photo.duration += 1000;
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 5000);
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 6000);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("дом")), LResult::Done);
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000, 6000, 11'000})) << times();
}

TEST_F(SlidesTest, AShortTitleOnTheFirstSlideIsRepeatedOnItsCopy) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    SetTimeSpan(Object(0), 0, 3000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const auto& [time, count] : {std::pair(4000, 1U), {6000, 2U}, {9000, 1U}})
        EXPECT_EQ(Composition().GetVisibleObjectsAt(time).size(), count) << time;
}

TEST_F(SlidesTest, AFigureThatFadesInDoesSoOnACopyOfItsSlide) {
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    AddPhoto();
    MVNumberParameter& opacity = Object(1).GetTransform().GetOpacity();
    opacity.SetKeyAtTime(0, 0);
    opacity.SetKeyAtTime(1, 500);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    for (const int64_t time : {900, 1900, 2900}) {
        const auto isSeen = [&](const MVObject* each) {
            return each->GetTransform().GetOpacity().GetValueAtTime(each->GetLocalTime(time)) > 0.99;
        };
        EXPECT_EQ(std::ranges::count_if(Composition().GetVisibleObjectsAt(time), isSeen), 2) << time;
    }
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
            SetTimeSpan(photo, kStarts[i], kStarts[i + 1] + (i < 2 ? 1000 : 0));
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
            MVNumberParameter& opacity = photo.GetTransform().GetOpacity();
            const auto end = static_cast<double>(photo.duration);
            if (i > 0) opacity.SetKeyAtTime(0, 0), opacity.SetKeyAtTime(1, 1000);
            if (i < 2) opacity.SetKeyAtTime(1, end - 1000), opacity.SetKeyAtTime(0, end);
        }
        Composition().duration = 10'000;
    }
};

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

    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 3000), LResult::Done);
    for (const int64_t time : {8000, 9500, 11'000}) {
        EXPECT_NEAR(getOpacity("b", time) + getOpacity("c", time), 1, 1e-6) << time;
    }

    SetObjectDuration(session, find("b")->Serial(), 2000);
    EXPECT_EQ(find("c")->GetStart(), 5000) << "not at once, though the fade lasts longer";

    // The photo before it ends earlier than a short one.
    SetObjectDuration(session, find("c")->Serial(), 1000);
    const std::string before = times();
    for (int i = 0; i < 2; ++i) EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(times(), before);
}

TEST_F(FadingShow, FadesLongerThanTheFirstPoseOfAFigure) {
    MVObject& figure = Composition().InsertChild(0, std::make_unique<MVObjectShape>("фигура"));
    SetTimeSpan(figure, 4000, 6000);
    for (const double time : {0, 600, 1300}) {
        figure.GetTransform().GetPosition().AddKeyAtTime(time);
        figure.GetTransform().GetScale().AddKeyAtTime(time);
        figure.GetTransform().GetRotation().AddKeyAtTime(time);
    }
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 5000), LResult::Done);
    EXPECT_EQ(find("a")->GetEnd(), 6000);
}

TEST_F(FadingShow, ANestedCompositionReturnsLikeAPhoto) {
    session.commands.Add(ListEditCommands());
    auto& compositions = session.GetProject().compositions;
    auto& inner = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 3000, 30));
    MVObject& photo = *find("b");
    MVObject& nested = Composition().InsertChild(1, std::make_unique<MVObjectComposition>(&inner));
    SetTimeSpan(nested, photo.GetStart(), photo.GetEnd());
    nested.GetTransform().GetPosition().AddKeyAtTime(0);
    for (const auto& key : photo.GetTransform().GetOpacity().Keys())
        nested.GetTransform().GetOpacity().SetKeyAtTime(key.value, key.time);
    Composition().DeleteObject(photo);
    nested.SetName("b");
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectShape>("подпись")), 1000, 3000);
    const std::string before = times();
    for (const char* name : {"b", "a"}) {
        session.SetCurrentTime(find(name)->GetStart() + 500);
        Composition().SelectObject(*find(name));
        session.commands.Run(session, kCmdCut);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), before) << name;
    }
}

TEST_F(SlideShow, ATitleStaysWholeIfAPhotoFadesOutInFrontOfIt) {
    Composition().DeleteObject(*find("d"));
    MVObject& title = *find("подпись");
    SetTimeSpan(title, 12'000, 16'000);
    title.GetTransform().GetPosition().AddKeyAtTime(0);
    MVObject& photo = *find("c");
    photo.duration = 5000;
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 4000);
    Composition().InsertChild(0, MVImageSource("/logo.png", kPhoto).CreateObject()).duration = 16'000;
    for (const int end : {5001, 4900}) {  // set by eye
        find("c")->GetTransform().GetOpacity().SetKeyAtTime(0, end);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
        EXPECT_THAT(times(), testing::HasSubstr("подпись 12000-16000 a 0-4000 b 8000-12000 c 4000-9000 "));
        session.Undo();
    }
}

// Their keys, and so their slides, still begin where they did.
TEST_F(SlideShow, PhotosWithDraggedEndsStayWhole) {
    Composition().DeleteObject(*find("слова"));
    for (const auto& [start, end] :
         std::vector<std::pair<int64_t, int64_t>>{{7500, 12'000}, {8500, 11'000}, {8000, 12'700}}) {
        MVObject& photo = *find("c");
        photo.inPoint = start - photo.origin;
        photo.duration = end - start;
        EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("a")), LResult::Done);
        EXPECT_EQ(find("c")->GetStart(), start + 4000);
        EXPECT_EQ(find("c")->GetEnd(), std::min<int64_t>(end + 4000, 16'000));
        EXPECT_EQ(Composition().GetChildren().size(), 7U);
        session.Undo();
    }
}

TEST_F(SlideShow, PhotosFillTheirSlidesWhenTheseGetAnotherLength) {
    SetTimeSpan(*find("c"), 8000, 11'000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 5000), LResult::Done);
    EXPECT_EQ(find("c")->duration, 5000);
    session.Undo();
    session.showsStoryboard = true;
    SetObjectDuration(session, find("c")->Serial(), 3500);
    EXPECT_EQ(find("c")->duration, 3500);
    EXPECT_EQ(find("d")->GetStart(), 11'500);
}

// For example, a video in slow motion
TEST_F(SlideShow, APhotoKeepsItsSlideThoughTheOneBeforeItLastsLonger) {
    find("c")->duration = 8000;
    Composition().InsertChild(0, Composition().TakeChild(*find("d")));
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_FALSE(find("c"));
    EXPECT_TRUE(find("d"));
}

// Of the inserts, one follows the other at once, and one lies over the cut between the videos.
TEST_F(SlideShow, AFilmStaysWholeBehindItsInserts) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    const auto add = [&](const char* name, int64_t start, int64_t end) {
        MVVideoSource video("/a.mp4", LMediaVideoFormat(kPhoto), 60'000);
        SetTimeSpan(Composition().InsertChild(0, video.CreateObject()), start, end);
        Object(0).SetName(name);
        Object(0).GetTransform().GetPosition().AddKeyAtTime(0);
    };
    add("a", 0, 12'000);
    add("b", 12'000, 16'000);
    add("c", 1000, 5000);
    add("d", 5000, 6000);
    EXPECT_EQ(SetSlideLength(task, session, 1, 5000), LResult::Done);
    EXPECT_EQ(find("a")->GetEnd(), 13'000);
    session.Undo();
    add("e", 10'000, 14'000);
    DeleteObjects(session, {find("e")->Serial()}, "");
    EXPECT_EQ(times(), "d 5000-6000 c 1000-5000 b 12000-16000 a 0-12000 ");
}

TEST_F(SlideShow, InsertsInAVideoHaveNoSlidesOfTheirOwn) {
    session.showsStoryboard = true;
    for (const char* name : {"подпись", "b", "c", "d", "слова"}) Composition().DeleteObject(*find(name));
    find("a")->duration = 16'000;
    const std::vector<int64_t> inserts{10'000, 5000};
    for (const int64_t start : inserts) {
        MVObject& insert = Composition().InsertChild(0, photo_.CreateObject());
        insert.SetName("вставка");
        SetTimeSpan(insert, start, start + 3000);
        for (const double time : {0, 3000}) insert.GetTransform().GetScale().SetKeyAtTime({1 + time, 1}, time);
    }
    for (size_t i = 0; i < inserts.size(); ++i) DeleteObjects(session, {Object(0).Serial()}, "");
    EXPECT_EQ(times(), "титул 0-16000 a 0-16000 песня 0-16000 ");
}

TEST_F(SlideShow, APhotoThatZoomsUntilItsLastFrameStaysWhole) {
    Composition().format.frameRate = 30;
    MVPointParameter& zoom = find("c")->GetTransform().GetScale();
    zoom.SetKeyAtTime({1, 1}, 0);
    zoom.SetKeyAtTime({2, 2}, 3967);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("a")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("a 4000-8000 b 8000-12000 c 0-4000 d 12000-16000 "));
    EXPECT_THAT(zoom.CopyKeyTimes(), ElementsAre(0, 3967));
}

// The photo fades in for a second.
TEST_F(SlideShow, AShortPhotoKeepsItsFadeIfItWasLongForAWhile) {
    session.showsStoryboard = true;
    for (const int64_t duration : {2000, 6000, 2000}) SetObjectDuration(session, find("b")->Serial(), duration);
    EXPECT_THAT(opacity().CopyKeyTimes(), ElementsAre(0, 1000));
}

// Only the title makes slides, and it is there on all of them.
TEST_F(SlideShow, AnOpeningIsCopiedWithoutTheSlidesOfPhotosThatFollowIt) {
    Composition().RemoveChildren();
    Add<MVObjectText>("Анна и Иван", 0, 16'000);
    for (int i = 0; i < 3; ++i) added_.push_back(photo_.CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    for (auto& photo : added_) Composition().AppendChild(std::move(photo));
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 16'000, 32'000, 37'000, 42'000));
}

TEST_F(SlideShow, TheLastTitleOfAFilmStaysBeforeNewPhotos) {
    Composition().DeleteObject(*find("d"));
    opacity().DropKeys(0);
    for (const char* name : {"a", "b", "c"}) find(name)->GetTransform().GetPosition().DropKeys(0);
    MVObject& title = *find("подпись");
    SetTimeSpan(title, 12'000, 16'000);
    for (const double time : {0, 500, 3500}) title.GetTransform().GetOpacity().AddKeyAtTime(time);
    PlaceNewPhoto();
    EXPECT_EQ(Composition().duration, 21'000);
    EXPECT_EQ(find("подпись")->GetEnd(), 16'000);
}

TEST_F(SlideShow, ASlideWithAMovedFigureStaysWithoutItsCaption) {
    session.showsStoryboard = true;
    TellTale(4);
    Add<MVObjectText>("Привет", 2000, 3000);
    DeleteObjects(session, {find("Привет")->Serial()}, "");
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 4000));

    session.commands.Add(ListEditCommands());
    Add<MVObjectText>("Привет", 2000, 3000);
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 1000).CreateObject()).origin = 2000;
    Composition().SelectObject(*find("Привет"));
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("Привет")->GetStart(), 0);
    EXPECT_EQ(find("w")->GetStart(), 2000) << "the figure speaks";
}

// Also if a sketch was drawn there, or a text was typed and deleted before.
TEST_F(SlideShow, ADrawnSlideStaysWithoutWhatWasAddedLater) {
    session.showsStoryboard = true;
    TellTale(3, 0);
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
    for (const char* name : {"a", "b", "c"}) find(name)->duration = 5000;  // they fade into each other
    const std::string before = times();
    session.SetCurrentTime(5000);
    MVSerial sketch = 0;
    {
        MVEdit edit(session, "");
        MVObject& added = AddObject(session, edit, photo_.CreateObject());
        added.isSketch = true;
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
    AddTwoPoses(*find("подпись"), 8000);  // on which "c" fills two slides
    MVObject& sketch = Composition().InsertChild(0, photo_.CreateObject());
    sketch.isSketch = true;
    sketch.SetName("рисунок");
    SetTimeSpan(sketch, 12'000, 16'000);
    const std::string before = times();
    SetObjectDuration(session, sketch.Serial(), 1500);
    EXPECT_EQ(find("d")->duration, 4000);
    for (const int64_t length : {7000, 2000}) {
        session.Undo();
        ASSERT_EQ(times(), before);
        SetObjectDuration(session, find("c")->Serial(), length);
        EXPECT_EQ(find("c")->duration, length);
        EXPECT_EQ(find("d")->GetStart(), 8000 + length);
    }

    for (const char* name : {"a", "b", "c"}) Composition().DeleteObject(*find(name));  // the only photo
    SetObjectDuration(session, find("рисунок")->Serial(), 1500);
    EXPECT_EQ(find("d")->duration, 4000);
}

TEST_F(SlideShow, AParentKeepsNoSlide) {
    session.showsStoryboard = true;
    Add<MVObjectNull>("Родитель", 0, 4000);
    DeleteObjects(session, {find("a")->Serial()}, "");
    EXPECT_EQ(find("b")->GetStart(), 0);
    EXPECT_TRUE(find("Родитель"));
}

TEST_F(SlideShow, ALogoBeyondTheEndIsNoPhoto) {
    MVObject& logo = Composition().InsertChild(0, photo_.CreateObject());
    logo.SetName("логотип");
    SetTimeSpan(logo, 13'000, 17'000);
    logo.GetTransform().GetScale().constant = {0.1, 0.1};
    SetShowDuration(session.GetProject(), Composition(), 20'000);
    EXPECT_EQ(find("d")->GetEnd(), 20'000);
}

TEST_F(SlideShow, PhotosBehindATaleKeepToTheirSlides) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool hasSketch : {false, true}) {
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

        DeleteObjects(session, {words}, "");
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 4000)) << "the fox is still there";
        Composition().SelectObject(*find("d"));
        session.SetCurrentTime(4000);
        session.commands.Run(session, kCmdCut);
        EXPECT_EQ(Composition().duration, 4000);
        session.SetCurrentTime(3000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(find("d")->GetStart(), 3000);
        if (hasSketch) DeleteObjects(session, {sketch}, "");
        std::vector<MVSerial> foxes;
        for (const MVObject& each : Composition().Objects()) {
            if (!IsPicture(each)) foxes.push_back(each.Serial());
        }
        DeleteObjects(session, foxes, "");
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 8000));
    }
}

TEST_F(SlideShow, APuppetMovesWithItsSlide) {
    Add<MVObjectNull>("Родитель", 4000, 8000);
    MVPointParameter& way = find("Родитель")->GetTransform().GetPosition();
    way.SetKeyAtTime({0, 0}, 0);
    way.SetKeyAtTime({1, 0}, 2000);
    find("подпись")->GetTransform().LinkParent(&find("Родитель")->GetTransform());
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    ASSERT_EQ(find("b")->GetStart(), 0);
    const MVObject& parent = *find("Родитель");
    EXPECT_EQ(way.GetValueAtTime(static_cast<double>(3999 - parent.origin)), MVPoint(1, 0));
}

TEST_F(SlideShow, AnEmptySlideStaysBesideWhatIsMoved) {
    session.showsStoryboard = true;
    TellTale(2);
    DeleteObjects(session, {find("d")->Serial()}, "");
    session.SetCurrentTime(0);
    DeleteObjects(session, {find("лиса")->Serial()}, "");
    ASSERT_THAT(starts(), ElementsAre(0, 1000));
    session.SetCurrentTime(Composition().duration);
    PlaceNewPhoto();  // behind the fox, which marks the empty slide
    Composition().InsertChild(0, std::move(added_[0]));
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
    EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 4000, 5000));
}

TEST_F(SlideShow, WhatBeganLateIsStillThereWithAShorterClip) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetTimeSpan(*find("подпись"), 7000, 8000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    MVVideoSource video("/a.mp4", LMediaVideoFormat(kPhoto), 2000);
    MVObject& clip = Composition().AppendChild(video.CreateObject());
    SetTimeSpan(clip, 16'000, 18'000);
    clip.GetTransform().GetPosition().AddKeyAtTime(0);
    Composition().duration = 18'000;
    Composition().SelectObject(clip);
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{5000, 6000}));
}

TEST_F(SlideShow, AnOpeningInANewCompositionLastsAsLongAsAPhoto) {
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
    EXPECT_EQ(find("Отсчет")->GetEnd(), 10'000) << "as long as it changes";
}

TEST_F(SlideShow, ACaptionStaysWholeWhenItsClipWasTrimmed) {
    SetTimeSpan(*find("подпись"), 12'000, 16'000);
    find("d")->inPoint += 800;  // in the timeline, its start
    find("d")->duration -= 800;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{0, 3200}));
    EXPECT_EQ(GetTimeSpan(*find("d")), (MVTimeSpan{0, 3200}));
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("подпись 1")), (MVTimeSpan{3200, 6400}));
}

TEST_F(SlideShow, TheTimeBehindAFadedPhotoIsDeletedAlone) {
    for (const double end : {3900, 4000, 4001}) {  // the last one is rounded
        SetTimeSpan(*find("d"), 12'000, 16'000);
        Composition().duration = 20'000;
        MVNumberParameter& fade = find("d")->GetTransform().GetOpacity();
        fade.RemoveKeys();
        fade.SetKeyAtTime(1, 2000);
        fade.SetKeyAtTime(0, end);
        ASSERT_EQ(starts().back(), std::min(12'000 + end, 16'000.0));
        SetShowDuration(session.GetProject(), Composition(), 16'000);
        EXPECT_EQ(find("d")->GetEnd(), 16'000);
        EXPECT_EQ(fade.Keys()[0].time, 2000);
        Composition().duration = 20'000;
        EXPECT_EQ(SetSlideLength(task, session, starts().size() - 1, 1000), LResult::Done);
        EXPECT_NEAR(find("титул")->GetEnd(), 16'000, 100) << "it still ends with the photo";
        EXPECT_EQ(DeleteSlide(task, session, starts().size() - 1), LResult::Done);
        EXPECT_EQ(find("d")->GetStart(), 12'000);
        EXPECT_EQ(Composition().duration, std::min(12'000 + end, 16'000.0));
        EXPECT_GE(find("титул")->GetEnd(), Composition().duration);
        SetTimeSpan(*find("титул"), 0, 16'000);
        EXPECT_EQ(fade.Keys().size(), 2U);
    }
}

TEST_F(SlideShow, AFadeThatEndsBetweenMillisecondsIsntCutOff) {
    MVNumberParameter& fade = find("d")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 3000);
    fade.SetKeyAtTime(0, 4000.3);
    AddPhoto();
    EXPECT_EQ(GetTimeSpan(*find("d")), (MVTimeSpan{12'000, 16'000}));
}

TEST_F(SlideShow, APhotoBeginsItsPageWithASlideThatIsAMillisecondEarlier) {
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
    photo.origin = -5000;
    EXPECT_EQ(starts().front(), 4000);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("c")), LResult::Done);
    EXPECT_EQ(photo.duration, 4000) << "it would be less than none";
}

TEST_F(SlideShow, TheTimeBehindACaptionWithoutItsPhotoIsDeletedAlone) {
    session.showsStoryboard = true;
    Add<MVObjectText>("меню", 12'000, 16'000);
    DeleteObjects(session, {find("d")->Serial()}, "x");
    MVObject& line = *find("титул");  // runs over all slides, and then stands still
    for (const double time : {0, 16'000}) line.GetTransform().GetPosition().SetKeyAtTime({time / 16'000, 0}, time);
    Composition().duration = line.duration = 19'000;
    ASSERT_EQ(starts().back(), 16'000);
    EXPECT_EQ(DeleteSlide(task, session, starts().size() - 1), LResult::Done);
    EXPECT_TRUE(find("меню"));
    EXPECT_EQ(Composition().duration, 16'000);
}

TEST_F(SlideShow, ShortDrawingsInALongCompositionAreOneSlide) {
    Composition().RemoveChildren();
    Composition().duration = 30'000;
    Add<MVObjectShape>("стена", 0, 4000);  // pasted from a slide
    Add<MVObjectShape>("дверь", 0, 4000);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), "стена 0-2000 дверь 0-2000 ");
    EXPECT_EQ(Composition().duration, 2000);
}

TEST_F(SlideShow, APhotoWithANewLengthUncoversTheNextOne) {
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
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(0);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("Жила-была лиса"));
    }
    for (const int64_t time : {3000, 2000, 1000, 0}) {
        session.SetCurrentTime(time);
        DeleteObjects(session, {Composition().GetVisibleObjectsAt(time).front()->Serial()}, "");
    }
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
    for (const int64_t time : {1000, 2000, 3000}) {
        GoToTime(session, time);
        EXPECT_EQ(Composition().currentTime, time);
        EXPECT_THAT(Composition().GetVisibleObjectsAt(time), ElementsAre()) << time;
    }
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
    EXPECT_EQ(Composition().GetChildren().size(), 3U) << "each slide has its own";
    session.SetCurrentTime(0);
    DeleteObjects(session, {Object(0).Serial()}, "");
    EXPECT_EQ(Composition().GetChildren().size(), 2U);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 7000));
}

TEST_F(SlideShow, NestedCompositionsComeOntoTheCurrentOne) {
    session.showsStoryboard = true;
    session.commands.Add(ListObjectCommands());
    const MVSerial show = Composition().Serial();
    for (const int64_t duration : {30'000, 2000}) {
        AddActiveComposition(session.GetProject(), std::make_unique<MVSourceComposition>("", LAspectRatio(), duration));
    }
    session.GetProject().activeComposition = show;
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdFirstComposition + 1);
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
        EXPECT_EQ(text.GetStart(), showsStoryboard ? 8000 : 0);
        EXPECT_EQ(text.GetEnd(), showsStoryboard ? 12'000 : 16'000);
        EXPECT_EQ(AddObject(session, edit, std::make_unique<MVObjectNull>("Лиса")).GetEnd(), 16'000);
    }
}

TEST_F(SlideShow, NewPhotosComeBehindTheTitle) {
    Composition().InsertChild(0, Composition().TakeChild(*find("подпись")));
    EXPECT_EQ(PlaceNewPhoto(), 5U);
    EXPECT_EQ(added_[0]->GetStart(), 16'000);
    EXPECT_EQ(times(),
              "подпись 4500-7500 титул 0-21000 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 "
              "слова 8000-12600 песня 0-17000 ");
}

TEST_F(SlideShow, ANewPhotoComesBehindATitleThoughAnotherOneCoversThat) {
    SetTimeSpan(*find("титул"), 0, 12'000);
    Composition().MoveInOrder({find("d")}, Object(0), false);
    EXPECT_EQ(PlaceNewPhoto(SlideOf("b")), Composition().IndexOfChild(*find("a")));
}

TEST_F(SlideShow, ANewPhotoComesBehindATitleThoughAPictureLiesInFrontOfThat) {
    photo_.path = "/рамка.png";
    SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), 4000, 8000);
    EXPECT_EQ(PlaceNewPhoto(SlideOf("c")), Composition().IndexOfChild(*find("b")));
}

TEST_F(SlideShow, ASlideGoesWithAllThatIsOnItThoughTheOneBeforeHasTheSameFrame) {
    session.showsStoryboard = true;
    photo_.path = "/рамка.png";
    for (const int64_t start : {4000, 8000})
        SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, start + 4000);
    DeleteObjects(session, {Object(0).Serial(), find("c")->Serial(), find("слова")->Serial()}, "");
    EXPECT_EQ(Composition().duration, 12'000) << times();
}

TEST_F(SlideShow, CopiesOfACopyAreNumberedLikeIt) {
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
        SetObjectSpeed(session, find(name)->Serial(), 2);
        EXPECT_THAT(find(name)->GetTransform().GetPosition().CopyKeyTimes(), testing::ElementsAre(0, 1000)) << name;
    }
    EXPECT_EQ(times(), "a 5000-10000 дом 0-5000 крыша 0-5000 ");
}

TEST_F(SlideShow, AFigureWithAPoseOnEachSlideMakesNoOthersIfItGetsFaster) {
    MVPointParameter& place = TellTale(3);
    const std::vector<double> before = starts();
    SetObjectSpeed(session, find("лиса")->Serial(), 2);
    EXPECT_THAT(place.CopyKeyTimes(), testing::ElementsAre(0, 500, 1000)) << "in the timeline, all of it does";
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
        isOnly ? (void)AddSlide(task, session) : AddPhoto().SetName("a");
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
    for (const int length : {9000, 3000}) {
        SetObjectDuration(session, find("дом")->Serial(), length);
        EXPECT_EQ(times(), FormatString("a %d-%d дом 0-%d ", length, length + 5000, length));
    }
}

TEST_F(SlideShow, ADrawnSlideGetsLongerWithAFigureThatItsCopiesShare) {
    session.showsStoryboard = true;
    TellTale(3);
    for (const int slide : {0, 1, 2}) {
        const std::vector<double> before = starts();
        session.SetCurrentTime(static_cast<int64_t>(before[slide]));
        EXPECT_EQ(GetObjectDuration(session, *find("лиса")), 1000);
        SetObjectDuration(session, find("лиса")->Serial(), 3000);
        EXPECT_EQ(starts()[slide + 1], before[slide] + 3000) << times();
    }
    EXPECT_EQ(GetTimeSpan(*find("лиса")), (MVTimeSpan{0, 9000})) << "it is still one";
}

TEST_F(SlideShow, CaptionsOfSeveralSlidesAreChangedWhereOneIsSeen) {
    session.showsStoryboard = true;
    Add<MVObjectText>("имя", 10'500, 12'000);
    Add<MVObjectText>("дата", 13'000, 16'000);
    for (const char* first : {"подпись", "имя", "дата"}) {
        Select("подпись, имя, дата");
        session.SetCurrentTime(11'000);
        MVEdit(session, "").GoToStartOfSlide(*find(first));
        EXPECT_EQ(Composition().currentTime, 10'500) << first;
    }
}

TEST_F(SlideShow, ASlowCaptionEndsWithItsPhoto) {
    session.showsStoryboard = true;
    session.SetCurrentTime(5000);
    SetObjectSpeed(session, find("подпись")->Serial(), 0.5);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{4500, 8000}));
}

TEST_F(SlideShow, ASmallClipOnAPhotoIsPlayedAtItsPaceForAsLongAsThereIsTime) {
    session.showsStoryboard = true;
    const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
    MVObject& clip = Composition().InsertChild(0, MVVideoSource("/a.mp4", format, 4000).CreateObject());
    clip.GetTransform().GetScale().constant = {0.2, 0.2};
    const int64_t start = find("c")->GetStart();
    SetTimeSpan(clip, start, start + 4000);
    const size_t slide = SlideOf("c");
    std::string lengths;
    for (const int length : {3000, 9000, 2000, 5000}) {
        EXPECT_EQ(SetSlideLength(task, session, slide, length), LResult::Done);
        lengths += FormatString("%d ", clip.duration);
    }
    for (const double speed : {0.5, 1.0}) {
        SetObjectSpeed(session, clip.Serial(), speed);
        lengths += FormatString("%d ", clip.duration);
    }
    EXPECT_EQ(lengths, "3000 4000 2000 4000 5000 4000 ");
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
    EXPECT_EQ(times(), "подпись 0-5000 sticker 0-2000 d 0-5000 ");
}

TEST_F(SlideShow, ACaptionStaysAwayFromTheStartOfAPhoto) {
    find("подпись")->origin = 9000;  // until the end of the next photo
    find("подпись")->duration = 7000;
    EXPECT_EQ(MoveSlide(task, session, 4, 3), LResult::Done);
    EXPECT_EQ(times(),
              "титул 0-16600 подпись 1 13000-16600 подпись 8000-12000 a 0-4000 b 4000-8000 c 12000-16600 d 8000-12000 "
              "слова 12000-16600 песня 0-16600 ");
}

TEST_F(SlideShow, ATransparentFilmOverPhotosIsNone) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;  // until b has faded in
    const LImageFormat transparent(PixelBGRA32, 1280, 720);
    MVObject& snow =
        Composition().InsertChild(0, MVVideoSource("/снег.mov", LMediaVideoFormat(transparent), 8000).CreateObject());
    snow.duration = 7900;
    session.SetCurrentTime(6000);
    DeleteObjects(session, {snow.Serial()}, "");
    EXPECT_EQ(find("a")->GetEnd(), 5000) << times();
}

TEST_F(SlideShow, ATextOverPhotosChangesWhenTheNextOneHasFadedIn) {
    session.showsStoryboard = true;
    for (const char* const name : {"титул", "подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    for (const char* const name : {"c", "d"}) {  // as b does
        MVObject& photo = *find(name);
        for (const double time : {0, 1000}) photo.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    Add<MVObjectText>("цена", 5000, 16'000);
    auto& text = static_cast<MVObjectText*>(find("цена"))->GetText();
    for (const int time : {0, 4000, 8000}) text.AddKeyAtTime(time).value.SetText(std::to_string(time));
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c") + 1), LResult::Done);
    const MVObjectText& price = *static_cast<MVObjectText*>(find("цена"));
    const auto getPrice = [&](double time) {
        return price.GetText().GetValueAtTime(time - static_cast<double>(price.origin)).GetText();
    };
    EXPECT_EQ(getPrice(find("d")->GetStart() + 500), "0");
    EXPECT_EQ(getPrice(find("d")->GetStart() + 1000), "8000");
}

TEST_F(SlideShow, SubtitlesStayWithTheirPhotos) {
    auto& subtitles = Composition().InsertChild(0, std::make_unique<MVObjectText>("субтитры"));
    subtitles.duration = 16'000;
    const auto show = [&](const char* letters, double time) {
        MVString text;
        text.SetText(letters);
        subtitles.GetText().SetKeyAtTime(text, time);
    };
    show("a", 0);
    show("b", 4000);
    show("late b", 6000);
    show("c, d", 8000);
    const std::function<LResult()> changes[] = {
        [&] { return DeleteSlide(task, session, 0); },    [&] { return MoveSlide(task, session, 0, 3); },
        [&] { return MoveSlide(task, session, 4, 0); },   [&] { return SetSlideLength(task, session, 0, 9000); },
        [&] { return DuplicateSlide(task, session, 1); },
    };
    for (size_t i = 0; i < std::size(changes); ++i) {
        EXPECT_EQ(changes[i](), LResult::Done);
        const auto read = [&](const char* photo, int64_t time) {
            const auto& text = *As<MVObjectText>(&Object(0));
            return text.GetText().GetValueAtTime(text.GetLocalTime(find(photo)->GetStart() + time)).GetText();
        };
        if (find("a")) EXPECT_EQ(read("a", 3999), "a") << i;
        EXPECT_EQ(read("b", 0), "b") << i;
        EXPECT_EQ(read("b", 3999), "late b") << i;
        EXPECT_EQ(read("c", 0), "c, d") << i;
        EXPECT_EQ(read("d", 0), "c, d") << i;
        session.Undo();
    }
}

TEST_F(SlideShow, APhotoThatWasCutByTheEndCoversNoOther) {
    SetShowDuration(session.GetProject(), Composition(), 9000);
    ASSERT_EQ(find("c")->GetEnd(), 12'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("c")->duration, find("a")->GetStart());
}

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

TEST_F(SlideShow, AHeadingOverAllPhotosBeginsWithTheSameSlideOfTheFirstOne) {
    for (const double time : {0, 1500}) find("a")->GetTransform().GetRotation().SetKeyAtTime(time, time);
    MVObject& heading = *find("титул");
    SetTimeSpan(heading, 1500, 16'000);
    for (const double time : {0, 500}) heading.GetTransform().GetOpacity().SetKeyAtTime(time / 500, time);
    EXPECT_EQ(SetSlideLength(task, session, 0, 2500), LResult::Done);
    EXPECT_EQ(GetTimeSpan(heading), (MVTimeSpan{2500, 17'000}));
    EXPECT_NEAR(heading.GetTransform().GetOpacity().GetValueAtTime(heading.GetLocalTime(2750)), 0.5, 1e-9);
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 12'000})) << "the next photo had it from the start";
}

TEST_F(SlideShow, AHeadingOverAllPhotosEndsWithTheSameSlideOfTheLastOne) {
    for (const double time : {0, 2500}) find("d")->GetTransform().GetRotation().SetKeyAtTime(time, time);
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
        SetTimeSpan(photo, start, start == 0 ? 4800 : start + 6000);
    }
    Add<MVObjectShape>("лист", 12'000, 18'000);
    AddTwoPoses(*find("лист"), 12'000);
    EXPECT_THAT(starts(), testing::ElementsAre(4500, 4700, 6300, 12'000, 14'000));
    EXPECT_EQ(SetSlideLength(task, session, 2, 7000), LResult::Done);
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
    EXPECT_EQ(find("подпись")->GetEnd(), 7000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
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
    EXPECT_FALSE(title.GetTransform().GetPosition().HasKeys());
}

TEST_F(SlideShow, TitlesThatEndSomewhatEarlierLastAsLongAgainAsTheLastPhoto) {
    auto& title = Composition().InsertChild(0, std::make_unique<MVObjectText>("Лето"));
    title.duration = 14'700;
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

TEST_F(SlideShow, ClipsInFrontOfSeveralPhotosKeepTheirLengths) {
    MVVideoSource snow("/snow.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 16'000);
    MVObject& clip = Composition().InsertChild(0, snow.CreateObject());
    EXPECT_EQ(MoveSlide(task, session, 4, 0), LResult::Done);
    EXPECT_EQ(clip.GetStart(), 0);
    EXPECT_EQ(clip.duration, 16'000);
}

// A speaker in the corner, for example
TEST_F(SlideShow, AClipOverSeveralPhotosIsPlayedOnceAndToItsEnd) {
    MVVideoSource film("/speaker.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 9500);
    Composition().InsertChild(0, film.CreateObject());
    EXPECT_EQ(SetSlideLength(task, session, 0, 2500), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("speaker 0-9500"));
    session.Undo();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("speaker 1 4000-8000 speaker 2 8000-9500 speaker 0-4000"));
}

// Otherwise it would cover the new slides.
TEST_F(SlideShow, WhatLiesBeyondTheEndStaysThere) {
    ChangeCompositionDuration(session, Composition().Serial(), 11'000);
    const auto getDistance = [&](const char* name) { return find(name)->GetStart() - Composition().duration; };
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(Composition().duration, 15'000);
    EXPECT_EQ(getDistance("d"), 1000);

    PlaceNewPhoto();
    EXPECT_EQ(Composition().duration, 20'000);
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
    const std::pair<int, Spans> deletions[] = {
        {0, {{"c", {4000, 8000}}, {"имя", {4000, 8000}}, {"d", {8000, 12'000}}, {"конец", {9000, 11'000}}}},
        {3, {{"b", {4000, 8000}}, {"d", {8000, 12'000}}, {"конец", {9000, 11'000}}}},  // of the photo that is cut
    };
    for (const auto& [slide, expected] : deletions) {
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
    for (const double time : {0, 6000}) find("луч")->GetTransform().GetPosition().SetKeyAtTime({time / 6000, 0}, time);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("b"), 8000), LResult::Done);
    const MVPointParameter& way = find("луч")->GetTransform().GetPosition();
    EXPECT_NEAR(way.GetValueAtTime(3000).x, 0.5, 0.01);
    EXPECT_EQ(way.GetValueAtTime(6000).x, 1);
}

TEST_F(SlideShow, SentencesAndSongsThatEndEarlierKeepTheirLengthsWithAnotherDuration) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("песня"));
    for (const bool isSong : {false, true}) {
        const auto cut = [&](const char* name, int64_t start, int64_t from, int64_t length) {
            MVAudioSource file(isSong ? "/песня.wav" : "/речь.wav", 1000, isSong ? 2 : 1, 60'000);
            MVObject& part = Composition().AppendChild(file.CreateObject());
            part.SetName(name);
            part.inPoint = from;
            SetTimeSpan(part, start, start + length);
        };
        cut("до", isSong ? 0 : 4200, 0, 4000);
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
    find("песня")->duration = 6000;
    Composition().AppendChild(MVAudioSource("/другая.wav", 1000, 2, 60'000).CreateObject());
    SetTimeSpan(*find("другая"), 6000, 10'000);
    ChangeCompositionDuration(session, Composition().Serial(), 16'000);
    EXPECT_EQ(find("песня")->GetEnd(), 6000);
    EXPECT_EQ(find("другая")->GetEnd(), 16'000);
}

TEST_F(SlideShow, LastsAsLongAsTheUserSays) {
    session.showsStoryboard = true;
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
        EXPECT_EQ(find("песня")->GetEnd(), std::min<int64_t>(duration, 17'000));
    }
}

TEST_F(SlideShow, IsAsBeforeIfItWasTooShortForAWhile) {
    session.showsStoryboard = true;
    Add<MVObjectText>("дата", 0, 4000);
    const std::string before = times();
    for (int64_t shorter = 1000; shorter < 16'000; shorter += 1000) {
        for (const int64_t duration : {shorter, int64_t{16'000}})
            ChangeCompositionDuration(session, Composition().Serial(), duration);
        EXPECT_EQ(times(), before) << shorter;
        EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000)) << shorter;
    }
}

TEST_F(SlideShow, GetsLongerThoughSomethingWithoutLengthIsAtItsEnd) {
    session.showsStoryboard = true;
    Add<MVObjectShape>("пусто", 16'000, 16'000);  // from a damaged file
    ChangeCompositionDuration(session, Composition().Serial(), 20'000);
    EXPECT_EQ(Composition().duration, 20'000);
}

// Who drags its ends by eye may go somewhat beyond the photo.
TEST_F(SlideShow, ACaptionStaysWithThePhotoThatItMostlyCovers) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    SetTimeSpan(*find("подпись"), 3700, 8400);
    for (const bool withCaption : {false, true}) {
        session.SetCurrentTime(4000);
        Select(withCaption ? "b, подпись" : "b");
        session.commands.Run(session, kCmdCut);
        session.commands.Run(session, kCmdPaste);
        for (const char* name : {"b 4000-8000", "подпись 3700-8400"}) EXPECT_THAT(times(), testing::HasSubstr(name));
        UndoAll();
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("b")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("подпись 7700-12400 "));
    EXPECT_EQ(find("подпись 1"), nullptr);
}

// Otherwise the other composition would only show its start.
TEST_F(SlideShow, IsSeenUntilItsEndWhereItIsNested) {
    auto& compositions = session.GetProject().compositions;
    auto& film = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 60'000, 30));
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
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);  // they are photos all the same
    SetTimeSpan(*find("b"), 5000, 8000);
    SetTimeSpan(*find("c"), 6000, 8000);
    find("a")->duration = 4000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_EQ(find("a")->duration, 4000) << times();
    EXPECT_EQ(find("c")->GetStart(), 2000) << times();
}

TEST_F(SlideShow, UprightPhotosThatComeOneAfterTheOtherShareASlide) {
    for (const int64_t wait : {0, 500}) {
        MVImageSource upright{FormatString("/%d.png", wait), LImageFormat(PixelBGR24, 720, 1280)};
        MVObject& photo = Composition().InsertChild(0, upright.CreateObject());
        SetTimeSpan(photo, 4000 + wait, 8000);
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
            SetTimeSpan(photo, start, start + (start == 0 ? 6000 : 5000));
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
        }
        if (fliesIn) find("5000")->GetTransform().GetPosition().SetKeyAtTime({0.1, 0}, 1000);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("10000"), SlideOf("5000")), LResult::Done);
        EXPECT_EQ(find("5000")->GetStart(), 10'000);
        EXPECT_EQ(find("10000")->GetEnd(), fliesIn ? 11'000 : 10'000);
        EXPECT_EQ(Composition().GetVisibleObjectsAt(10'500).back(), find("5000")) << times();
    }
}

TEST_F(SlideShow, PhotosFromTheTimelineBehindDrawnSlidesHaveTheirOwn) {
    Composition().RemoveChildren();
    Add<MVObjectShape>("лиса", 0, 1000);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Composition().duration = 10'000;
    for (const int64_t start : {2000, 6000})
        SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), start, start + 4000);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 6000));
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(times(), "лиса 0-1000 d 1000-5000 d 5000-9000 ");
}

// Music may last longer than all photos.
TEST_F(SlideShow, ALogoOverAllPhotosIsAlsoOnNewOnesInALongerShow) {
    Composition().duration = 60'000;
    const size_t place = PlaceNewPhoto(SlideOf("c"));
    Composition().InsertChild(place, std::move(added_[0]));
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 21'000})) << times();
    PlaceNewPhoto();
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
    for (const char* const name : {"d", "дата"}) EXPECT_EQ(GetTimeSpan(*find(name)), (MVTimeSpan{0, 5000})) << times();
}

// In the timeline, the last photo got an earlier end, or the show got longer for its music.
TEST_F(SlideShow, EmptyTimeStaysAtTheEnd) {
    find("d")->duration = 3000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("d")), (MVTimeSpan{8000, 11'000}));
    EXPECT_EQ(GetTimeSpan(*find("c")), (MVTimeSpan{11'000, 15'600}));
    EXPECT_EQ(Composition().duration, 16'000);
    PlaceNewPhoto();
    EXPECT_EQ(added_[0]->GetStart(), 15'000);
}

TEST_F(SlideShow, ADrawingThatMovesUntilTheLastPhotoEndsBeginsNoSlideThere) {
    Composition().DeleteObject(*find("песня"));
    Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 2, 60'000).CreateObject());
    Composition().duration = 60'000;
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
    EXPECT_EQ(SetSlideLength(task, session, 3 + 1, 10'000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("круг")), (MVTimeSpan{12'000, 22'000})) << times();
}

TEST_F(SlideShow, ATitleMayEndSomewhatBehindTheLastPhotoOfALongShow) {
    Composition().duration = 60'000;
    for (const auto& [end, newEnd] : {std::pair{17'000, 20'000}, {40'000, 40'000}, {60'000, 60'000}}) {
        find("титул")->duration = end;
        EditInTimeline();
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        EXPECT_EQ(find("d 1")->GetStart(), 16'000) << "no white moment before it";
        EXPECT_EQ(find("титул")->GetEnd(), newEnd);
        session.Undo();
    }
}

TEST_F(SlideShow, AShowBeginsWithItsFilmThoughTheStartOfThatWasCut) {
    for (MVObject& object : Composition().Objects()) {
        if (object.GetStart() > 0) continue;
        const bool isPhoto = object.GetName() == "a";
        object.flags |= IsSound(object) ? kIsSong : 0;
        object.inPoint += isPhoto ? 3000 : 0;
        object.duration -= isPhoto ? 3000 : 0;
    }
    EXPECT_EQ(starts().at(0), 3000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 5000), LResult::Done);
    EXPECT_EQ(times(),
              "титул 0-14000 подпись 1500-4500 a 0-1000 b 1000-5000 c 5000-9000 d 9000-14000 слова 5000-9600 "
              "песня 0-14000 ");
}

TEST_F(SlideShow, ATitleLastsForItsLongerSlideBelowALogo) {
    for (MVObject& object : Composition().Objects()) object.origin += 4000;
    Composition().duration = 20'000;
    SetTimeSpan(*find("титул"), 0, 20'000);
    Add<MVObjectText>("имя", 0, 3000);  // the first photo was dragged away from it somewhat
    EXPECT_EQ(SetSlideLength(task, session, 0, 6000), LResult::Done);
    EXPECT_EQ(find("имя")->GetEnd(), 6000) << times();
}

TEST_F(SlideShow, PhotosStayBehindATitleThatIsSeenOverAllOfThem) {
    for (MVObject& object : Composition().Objects()) object.origin += object.GetName() == "титул" ? 0 : 3000;
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 5000), LResult::Done);
    EXPECT_EQ(find("a")->GetStart(), 3000) << times();
}

TEST_F(SlideShow, ChaptersAndFadesComeAlongWhenTheWhiteStartGoes) {
    for (const char* name : {"подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    find("a")->inPoint = 3000;
    find("a")->duration = 1000;
    MVNumberParameter& fade = find("титул")->GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 15'000);
    fade.SetKeyAtTime(0, 16'000);
    Composition().bookmarks = {{.name = "c", .time = 8000}};
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("титул")->GetEnd(), 13'000);
    EXPECT_EQ(static_cast<double>(find("титул")->origin) + fade.Keys().back().time, 13'000);
    EXPECT_EQ(Composition().bookmarks[0].time, find("c")->GetStart());
}

// In the timeline, the beginning of the film was cut.
TEST_F(SlideShow, CaptionsAndWordsComeWithTheirFilmWhenTheTimeBeforeItGoes) {
    Composition().RemoveChildren();
    Composition().duration = 16'000;
    for (const char* const name : {"фото", "фильм"}) {
        const bool isFilm = name == std::string("фильм");
        Composition().AppendChild(isFilm ? MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 12'000).CreateObject()
                                         : photo_.CreateObject());
        MVObject& photo = Object(Composition().GetChildren().size() - 1);
        photo.SetName(name);
        SetTimeSpan(photo, isFilm ? 4000 : 0, isFilm ? 16'000 : 4000);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    Add<MVObjectText>("Гол", 4000, 16'000);
    MVObject& words = Composition().AppendChild(MVAudioSource("/a.wav", 1000, 1, 3000).CreateObject());
    words.origin = 4000;
    words.flags |= kIsWords;
    find("фильм")->inPoint = 4000;
    find("фильм")->duration = 8000;
    EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
    EXPECT_EQ(times(), "фото 0-4000 фильм 4000-12000 Гол 4000-12000 a 4000-7000 ");
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(times(), "фильм 0-8000 Гол 0-8000 a 0-3000 ");
}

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

// In the timeline, its bar was stretched to the left for the fade, and perhaps that of the last photo to the right.
TEST_F(SlideShow, ACrossfadeMayBeginBeforeTheOldStartOfThePhoto) {
    DeleteObjects(session, {find("подпись")->Serial()}, "Удалить объект");
    for (const int64_t rest : {0, 1000}) {
        MVEdit edit(session, "Изменить длительность");
        edit.ChangeComposition();
        find("a")->duration = 4000 + rest;
        MVObject& photo = *find("b");
        photo.inPoint = -1000;
        photo.duration = 5000;
        opacity().MapKeyTimes(1000, 1);
        opacity().RetimeKey(opacity().Keys()[1], static_cast<double>(rest));
        edit.End();
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("c") - 1, 2000), LResult::Done);
        EXPECT_EQ(photo.GetStart(), 3000);
        EXPECT_EQ(opacity().CopyKeyTimes(), (std::vector<double>{-1000, static_cast<double>(rest)}));
        for (int i = 0; i < 2; ++i) session.Undo();
    }
}

TEST_F(SlideShow, APhotoFadesInOverThePictureThatHidesTheLastOne) {
    find("a")->duration = 5000;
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
            edit.End();
            DeleteObjects(session, {find("b")->Serial()}, "Удалить объект");
            EXPECT_EQ(GetTimeSpan(ground), (MVTimeSpan{4000, 8000}));
            session.showsStoryboard = false;
        }
        UndoAll();
    }
}

TEST_F(SlideShow, APhotoFadesInOverTheEndOfAClipThatComesBeforeIt) {
    find("a")->duration = 5000;
    added_.push_back(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 3000).CreateObject());
    const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added_, SlideOf("b"));
    const MVObject& film = Composition().InsertChild(place, std::move(added_[0]));
    EXPECT_EQ(GetTimeSpan(film), (MVTimeSpan{4000, 7000}));
    EXPECT_EQ(find("b")->GetStart(), 6000);
    EXPECT_LT(Composition().IndexOfChild(*find("b")), Composition().IndexOfChild(film));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(film.duration, 3000);
}

TEST_F(SlideShow, APhotoIsPushedInOverTheEndOfAClipThatComesBeforeIt) {
    Composition().MoveInOrder({find("b")}, Object(0), false);
    opacity().DropKeys(1000);
    for (const double time : {0, 1000}) find("b")->GetTransform().GetPosition().SetKeyAtTime({time - 1000, 0}, time);
    find("a")->duration = 5000;
    added_.push_back(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 3000).CreateObject());
    const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added_, SlideOf("b"));
    const MVObject& film = Composition().InsertChild(place, std::move(added_[0]));
    EXPECT_EQ(GetTimeSpan(film), (MVTimeSpan{4000, 7000}));
    EXPECT_EQ(find("b")->GetStart(), 6000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(film.duration, 3000);
}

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

TEST_F(SlideShow, AClipHasItsEndAgainWithoutThePhotoThatFadesInOverIt) {
    Composition().DeleteObject(*find("a"));
    const size_t place = Composition().IndexOfChild(*find("b")) + 1;
    Composition().InsertChild(place, MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    Object(place).SetName("a");
    const std::string before = times();
    Add<MVObjectText>("титр", 1000, 3990);  // it ends with the slide, but for some milliseconds
    auto& captionOpacity = find("титр")->GetTransform().GetOpacity();
    for (const double time : {2490, 2990}) captionOpacity.AddKeyAtTime(time).value = time < 2990;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("a")), (MVTimeSpan{0, 5000}));
    EXPECT_EQ(find("титр")->GetEnd(), 5000);
    EXPECT_NEAR(GetFadeOut(*find("титр")), 500, 10);
    Composition().DeleteObject(*find("титр"));
    EXPECT_EQ(find("c")->GetStart(), 5000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(times(), before);
    session.showsStoryboard = true;
    for (const bool hasCaption : {true, false}) {
        DeleteObjects(session, {find("b")->Serial()}, "");
        EXPECT_EQ(GetTimeSpan(*find("a")), (MVTimeSpan{0, 5000})) << hasCaption;
        session.Undo();
        if (hasCaption) Composition().DeleteObject(*find("подпись"));
    }
    session.commands.Add(ListEditCommands());
    CopyWholeSlide(session, SlideOf("b"));
    session.SetCurrentTime(find("d")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("a")), (MVTimeSpan{0, 5000})) << "though the photo was copied to another one";
}

TEST_F(SlideShow, AClipHasItsEndAgainWithoutTheTitleThatFadesInOverIt) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 18'000;
    Composition().AppendChild(photo_.CreateObject()).duration = 5000;
    MVObject& film = Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 6500).CreateObject());
    film.origin = 5000;
    for (MVObject& picture : Composition().Objects()) picture.GetTransform().GetPosition().AddKeyAtTime(0);
    for (const int64_t end : {11'500, 11'520}) {  // one fade was pasted
        MVObject& part = Composition().InsertChild(0, std::make_unique<MVObjectShape>("титр"));
        SetTimeSpan(part, 10'320, 18'000);
        part.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        part.GetTransform().GetOpacity().SetKeyAtTime(1, static_cast<double>(end - 10'320));
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("f"), 0), LResult::Done);
    EXPECT_EQ(film.duration, 6500) << times();
}

TEST_F(SlideShow, AClipGetsNoLongerThanItIsUnderAFade) {
    Composition().DeleteObject(*find("a"));
    Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());  // b fades in
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    EXPECT_EQ(find("b")->GetStart(), 4000) << "over its last second";
    EXPECT_EQ(find("a")->GetEnd(), 5000);
}

TEST_F(SlideShow, AClipIsPlayedUnderAFadeForWhichALengthWasTyped) {
    Composition().DeleteObject(*find("a"));
    Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());  // b fades in
    for (const auto& [length, start] : {std::pair(2000, 3000), {1500, 3500}, {1000, 4000}}) {
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("b"), length), LResult::Done);
        EXPECT_EQ(find("b")->GetStart(), start);
        EXPECT_EQ(find("a")->GetEnd(), 5000);
        EXPECT_EQ(Composition().currentTime, start) << "the same slide is shown";
    }
}

TEST_F(SlideShow, SubtitlesKeepTheirTimesWhenTheirClipHasItsEndAgain) {
    Composition().DeleteObject(*find("a"));
    Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());  // b fades in
    for (const int64_t start : {2500, 3400}) {  // its last slide may be shorter than the fade
        Add<MVObjectText>("титр", start, 3900);
        for (const double time : {0, 400}) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(time / 400, time);
        const std::string before = times();
        EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("c")), LResult::Done);
        EXPECT_EQ(find("титр")->GetStart() - find("a")->GetStart(), start);
        EXPECT_THAT(find("титр")->GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(0, 400));
        EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), 0), LResult::Done);
        EXPECT_EQ(times(), before);
        Composition().DeleteObject(*find("титр"));
    }
}

TEST_F(SlideShow, ASubtitleAtTheEndOfAClipKeepsItsFadeThoughThatIsUnderAnotherOne) {
    find("a")->duration = 5000;  // b fades in over its end
    Composition().DeleteObject(*find("d"));
    Composition().AppendChild(MVVideoSource("/d.mp4", LMediaVideoFormat(kPhoto), 8000).CreateObject()).origin = 12'000;
    Composition().duration = 20'000;
    Add<MVObjectText>("титр", 15'000, 19'500);
    MVNumberParameter& fade = find("титр")->GetTransform().GetOpacity();
    for (const double time : {3500, 4500}) fade.SetKeyAtTime((4500 - time) / 1000, time);
    for (const char* const place : {"b", "c"})
        EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf(place)), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("титр")), (MVTimeSpan{15'000, 19'500}));
    EXPECT_THAT(fade.CopyKeyTimes(), ElementsAre(3500, 4500));
}

TEST_F(SlideShow, NoDetailIsNearlyGoneWhenItsPhotoGetsShorter) {
    session.showsStoryboard = true;
    const MVSerial photo = find("c")->Serial();
    SetObjectDuration(session, photo, 15'000);
    for (const double time : {0, 5000, 10'000})
        find("c")->GetTransform().GetPosition().SetKeyAtTime({time / 20'000, 0}, time);
    SetObjectDuration(session, photo, 13'000);
    EXPECT_THAT(starts(), testing::IsSupersetOf({8000, 13'000, 18'000, 21'000})) << "the last one is long enough";
    session.Undo();
    SetObjectDuration(session, photo, 10'500);
    EXPECT_THAT(starts(), testing::IsSupersetOf({8000, 11'500, 15'000, 18'500}));
}

TEST_F(SlideShow, FadesOfASubtitleFitIntoAFasterClip) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 8000;
    MVObject& clip = Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 8000).CreateObject());
    AddPhoto();
    Add<MVObjectText>("титр", 1000, 4000);
    MVNumberParameter& fades = find("титр")->GetTransform().GetOpacity();
    for (const double time : {0, 1000, 2000, 3000}) fades.SetKeyAtTime(time == 1000 || time == 2000, time);
    SetObjectSpeed(session, clip.Serial(), 2);
    EXPECT_EQ(GetTimeSpan(*find("титр")), (MVTimeSpan{500, 2000}));
    for (const MVSlide& slide : ListSlides(Composition())) EXPECT_GT(slide.GetLength(), 300);
}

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
    for (const size_t place : {2, 0}) EXPECT_EQ(MoveSlide(task, session, SlideOf("f"), place), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("титр")), (MVTimeSpan{7000, 12'000})) << times();
}

TEST_F(SlideShow, ACaptionThatEndsBesideAFadeStillFadesOutThere) {
    Composition().DeleteObject(*find("подпись"));
    find("a")->duration = 5000;
    Add<MVObjectText>("титр", 1000, 5200);
    MVNumberParameter& opacity = find("титр")->GetTransform().GetOpacity();
    for (const double value : {1, 0}) opacity.SetKeyAtTime(value, 4200 - 1000 * value);
    for (const auto& [from, to, end] : {std::tuple("b", "c", 4200), {"b", "c", 5200}}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
        EXPECT_EQ(find("титр")->GetEnd(), end) << times();
        EXPECT_EQ(opacity.Keys().back().time, end - 1000);
    }
}

// Behind two photos, on a slide that was made without one. It was pulled to the left, to fade in over the second photo.
class TitleOverLastSlide : public SlideShow {
protected:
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
    size_t SlideAt(double time) { return FindSlideAtTime(ListSlides(Composition()), time); }
};

TEST_F(TitleOverLastSlide, ItsCopyGoesWithItsOwnSlide) {
    EXPECT_EQ(DuplicateSlide(task, session, SlideAt(10'000)), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideAt(15'000), SlideAt(5000)), LResult::Done);
    EXPECT_EQ(times(), "титул 1 4000-10000 титул 14000-20000 d 0-5000 d 10000-15000 ");
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, SlideAt(15'000)), LResult::Done);
    EXPECT_EQ(times(), "титул 9000-15000 d 0-5000 d 5000-10000 ");
}

TEST_F(TitleOverLastSlide, FadesInOverACaption) {
    Add<MVObjectText>("подпись", 500, 5000);
    EXPECT_EQ(MoveSlide(task, session, SlideAt(0), SlideAt(5000)), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{9000, 15'000})) << times();
}

TEST_F(TitleOverLastSlide, FadesInAgainAfterItWasTheFirstOne) {
    for (const bool hasText : {false, true}) {
        if (hasText) Add<MVObjectText>("текст", 10'000, 15'000);
        const std::string before = times();
        const auto getFirstOpacity = [&] {
            const MVObject& title = *find("титул");
            return title.GetTransform().GetOpacity().GetValueAtTime(static_cast<double>(title.inPoint));
        };
        EXPECT_EQ(MoveSlide(task, session, SlideAt(10'000), 0), LResult::Done);
        EXPECT_EQ(getFirstOpacity(), 1);
        EXPECT_EQ(MoveSlide(task, session, 0, SlideAt(10'000)), LResult::Done);
        EXPECT_EQ(getFirstOpacity(), 0);
        EXPECT_EQ(times(), before);
    }
}

TEST_F(SlideShow, AClipIsNotPlayedBeyondItsEndThoughItsCaptionFadesOutThere) {
    Composition().DeleteObject(*find("a"));
    const size_t place = Composition().IndexOfChild(*find("b")) + 1;
    Composition().InsertChild(place, MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    Add<MVObjectText>("титр", 0, 5000);
    for (const double time : {4500, 5000}) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(5000 - time, time);
    for (const auto& [from, to] : {std::pair("c", "b"), {"b", "c"}}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
        EXPECT_EQ(find("a")->duration, 5000) << times();
    }
}

TEST_F(SlideShow, AClipHasItsEndAgainWithoutTheCopyThatFadedInOverIt) {
    Composition().DeleteObject(*find("b"));
    Composition().InsertChild(0, MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject()).SetName("b");
    Composition().InsertChild(0, Composition().TakeChild(*find("c")));
    find("b")->origin = 4000;
    find("a")->duration = 5000;
    for (const char* const name : {"b", "c"}) {
        find(name)->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        find(name)->GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    const std::string before = times();
    for (const char* const name : {"b", "c"}) {
        EXPECT_EQ(DuplicateSlide(task, session, SlideOf(name)), LResult::Done);
        EXPECT_EQ(DeleteSlide(task, session, SlideOf(name) + 2), LResult::Done);
        EXPECT_EQ(times(), before) << name;
    }
}

TEST_F(SlideShow, AClipThatWasTheFirstSlideFadesInAgainAndKeepsItsCaption) {
    Composition().DeleteObject(*find("c"));
    Composition().InsertChild(0, MVVideoSource("/c.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    Object(0).SetName("c");
    Object(0).origin = 8000;
    find("b")->duration = 5000;
    SetTimeSpan(*find("подпись"), 9500, 11'000);
    Composition().InsertChild(0, Composition().TakeChild(*find("d")));
    Composition().AppendChild(Composition().TakeChild(*find("a")));
    for (const char* const name : {"c", "d"}) {
        find(name)->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        find(name)->GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    const std::string before = times();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_EQ(find("c")->duration, 5000);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("b")), LResult::Done);
    EXPECT_EQ(times(), before);
    EXPECT_THAT(find("c")->GetTransform().GetOpacity().CopyKeyTimes(), testing::ElementsAre(0, 1000));
}

TEST_F(SlideShow, AClipStaysCutThoughAPhotoFadedInOverItsEnd) {
    find("a")->duration = 5000;  // b fades in over it
    const size_t place = Composition().IndexOfChild(*find("c"));
    Composition().DeleteObject(*find("c"));
    MVObject& clip =
        Composition().InsertChild(place, MVVideoSource("/c.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    clip.SetName("c");
    SetTimeSpan(clip, 8000, 12'000);
    for (const int64_t start : {7000, 4000}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
        EXPECT_EQ(clip.duration, 4000);
        EXPECT_EQ(find("b")->GetStart(), start);
    }
}

TEST_F(SlideShow, AFilmThatFadesOutOverTheNextPhotoKeepsItsEndWithoutThat) {
    session.showsStoryboard = true;
    for (const char* name : {"титул", "подпись", "слова", "b"}) Composition().DeleteObject(*find(name));
    MVObject& film =
        Composition().InsertChild(0, MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 9000).CreateObject());
    film.SetName("фильм");
    SetTimeSpan(film, 4000, 9000);
    for (const double time : {0, 1000}) film.GetTransform().GetOpacity().SetKeyAtTime(1 - time / 1000, 4000 + time);
    for (const auto& [from, to] : {std::pair{"фильм", "d"}, {"фильм", "c"}}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
        EXPECT_EQ(film.duration, 5000) << times();
    }
    EXPECT_EQ(find("c")->GetStart(), 8000) << "it fades out over that again";
    EXPECT_EQ(film.GetTransform().GetOpacity().GetValueAtTime(5000), 0);
}

TEST_F(SlideShow, ACutClipLosesNothingElseBetweenPhotosThatFadeIn) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 6000;
    MVObject& clip = Composition().AppendChild(MVVideoSource("/0.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject());
    clip.duration = 6000;
    for (const char* const name : {"a", "b", "c"}) AddPhoto().SetName(name);
    for (const auto& [last, next] : {std::pair{"a", "b"}, {"b", "c"}}) {
        find(last)->duration += 1000;
        find(next)->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        find(next)->GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    for (const char* const last : {"a", "b"})
        EXPECT_EQ(MoveSlide(task, session, SlideOf("0"), SlideOf(last)), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("0"), 0), LResult::Done);
    EXPECT_EQ(clip.duration, 6000) << times();
}

// Who drops photos in the timeline and only pulls their starts gets these.
TEST_F(SlideShow, PhotosThatAllLastUntilTheEndMoveOneByOne) {
    const auto addPhotos = [&](int64_t duration = 30'000) {
        Composition().RemoveChildren();
        Composition().duration = duration;
        for (const char* const name : {"0", "1", "2", "3", "4"}) {
            MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
            photo.SetName(name);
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
        for (const double time : {0, 6000}) scale.SetKeyAtTime(scale.constant * (1 + time / 10'000), time);
    }
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 5U) << "they reach beyond the frame";
    const auto listShown = [&] {
        std::string names;
        for (const double start : starts())
            names += Composition().GetVisibleObjectsAt(RoundToInteger(start) + 3000).back()->GetName();
        return names;
    };
    for (const int64_t duration : {30'000, 36'000}) {  // or a song goes on behind them
        addPhotos(duration);
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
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
    EXPECT_EQ(starts(), (std::vector<double>{0, 6000, 10'000}));
}

TEST_F(SlideShow, AHeadingStaysOnPhotosThatLastUntilTheEndBelowOthers) {
    for (const auto& [first, deleted] : {std::pair(5000, 2), {0, 0}}) {
        Composition().RemoveChildren();
        Composition().duration = 20'000;
        for (const int64_t start : {0, 5000, 10'000, 15'000})
            SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, 20'000);
        Add<MVObjectText>("титр", first, first + 10'000);
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        EXPECT_EQ(DeleteSlide(task, session, static_cast<size_t>(deleted)), LResult::Done);
        ASSERT_TRUE(find("титр"));
        EXPECT_EQ(GetTimeSpan(*find("титр")), MVTimeSpan(first, first + 5000));
    }
}

TEST_F(SlideShow, PhotosHaveSlidesThoughOnlyATitleFades) {
    Composition().RemoveChildren();
    Composition().duration = 15'000;
    for (const int64_t start : {0, 5000, 10'000})
        SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, start + 5000);
    Add<MVObjectText>("титр", 0, 4000);
    for (const double time : {0, 1000}) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 3U);
    for (int i = 0; i < 2; ++i) Composition().DeleteObject(Object(0));
    find("титр")->origin = 5000;
    Composition().duration = 9000;
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 2U) << "a photo, and the title behind it";
}

TEST_F(SlideShow, APhotoThatLastedUntilTheEndBelowOthersGetsTheLengthThatIsTyped) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 18'000;
    for (const int64_t start : {0, 4000, 11'000})
        SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, 18'000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    SetObjectDuration(session, Object(2).Serial(), 6000);
    EXPECT_EQ(starts(), (std::vector<double>{0, 6000, 13'000}));
}

TEST_F(SlideShow, PhotosThatAllBeginAtOnceHaveSlidesWhenTheyAreSeen) {
    for (const bool isNarrow : {false, true}) {  // then all are seen at once
        Composition().RemoveChildren();
        Composition().duration = 18'000;
        for (const int64_t end : {18'000, 12'000, 6000}) {
            MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
            photo.duration = end;
            photo.GetTransform().GetScale().constant = {1.8, 1.8};  // it fills the frame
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
    for (const char* const name : {"a", "b", "c"}) find(name)->duration = 16'000 - find(name)->GetStart();
    SetObjectDuration(session, find("a")->Serial(), 6000);
    EXPECT_THAT(starts(), testing::IsSupersetOf({0, 5000, 9000, 13'000})) << times();
    session.Undo();

    session.SetCurrentTime(9000);
    DeleteObjects(session, {find("c")->Serial()}, "");
    MVEdit edit(session, "");
    const MVObject& added = ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject());
    EXPECT_EQ(GetTimeSpan(added), (MVTimeSpan{8000, 12'000}));
}

TEST_F(SlideShow, ATitleThatMovesLaterBeginsItsSlideAtOnce) {
    Add<MVObjectText>("конец", 16'000, 26'000);
    Composition().duration = 26'000;
    for (const double time : {4000, 8000})
        find("конец")->GetTransform().GetPosition().SetKeyAtTime({time / 1e4, 0}, time);
    EXPECT_THAT(starts(), testing::Contains(16'000));
}

TEST_F(SlideShow, AFilmWithSubtitlesThatFadeIsOnePage) {
    Composition().RemoveChildren();
    Composition().duration = 12'000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 12'000).CreateObject()).SetName("f");
    Add<MVObjectText>("титр", 1000, 5000);
    for (const double time : {0, 1000}) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    PlaceNewPhoto(0);
    EXPECT_EQ(GetTimeSpan(*added_[0]), (MVTimeSpan{0, 5000}));
    EXPECT_EQ(GetTimeSpan(*find("f")), (MVTimeSpan{5000, 17'000}));
    EXPECT_EQ(find("титр")->GetStart(), 6000);
}

TEST_F(SlideShow, DrawingsThatMoveOverAFilmHaveSlidesOfTheirOwn) {
    Composition().RemoveChildren();
    Composition().duration = 12'000;
    for (const int64_t start : {0, 4000, 8000}) {
        Add<MVObjectShape>("", start, start + 4000);
        for (const double time : {0, 4000})
            Object(start / 4000).GetTransform().GetScale().SetKeyAtTime({1 + time / 4000, 1}, time);
    }
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 12'000).CreateObject());
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000})) << times();
}

TEST_F(SlideShow, ACaptionThatBeginsBeforeTheLastPhotoStillFadesIn) {
    Add<MVObjectText>("дата", 11'600, 15'000);
    MVNumberParameter& fade = find("дата")->GetTransform().GetOpacity();
    for (const double time : {0, 1000}) fade.SetKeyAtTime(time / 1000, time);
    AddPhoto();
    EXPECT_EQ(find("дата")->GetStart(), 11'600);
    EXPECT_EQ(fade.GetValueAtTime(static_cast<double>(find("дата")->inPoint)), 0);
}

TEST_F(SlideShow, AFilmFadesOverAnotherOneThoughThatWasBehindAMagnifiedDetail) {
    Composition().RemoveChildren();
    Composition().duration = 25'000;
    const std::tuple<const char*, int64_t, int64_t> films[] = {
        {"c", 19'000, 25'000}, {"b", 11'000, 19'000}, {"a", 0, 12'000}};
    for (const auto& [name, start, end] : films) {
        MVVideoSource source(std::string(1, '/') + name, LMediaVideoFormat(kPhoto), end - start);
        SetTimeSpan(Composition().AppendChild(source.CreateObject()), start, end);
    }
    for (const double time : {0, 1000}) find("b")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    MVObject& detail = Composition().InsertChild(0, CloneNode(*find("a")));
    detail.duration = 11'000;
    detail.GetTransform().GetScale().constant = {2, 2};
    detail.GetMasks().AppendChild(MVMask::CreateRectangular({-0.2, -0.2, 0.4, 0.4}, ""));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("b")->GetStart(), find("c")->GetEnd() - 1000) << times();
}

TEST_F(SlideShow, ACaptionThatBeginsBeforeItsPhotoWaitsForOthers) {
    Add<MVObjectText>("раз", 2000, 4000);
    Add<MVObjectText>("два", 11'000, 16'000);  // of the last photo
    const std::pair<int, double> fades[] = {{0, 0}, {1000, 1}, {4000, 1}, {5000, 0}};
    for (const auto& [time, value] : fades) find("два")->GetTransform().GetOpacity().SetKeyAtTime(value, time);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("раз")), (MVTimeSpan{10'000, 12'000})) << times();
    const MVObject& later = *find("два");
    EXPECT_EQ(later.GetStart(), 12'000);
    for (const int64_t time : {later.inPoint, later.inPoint + later.duration})
        EXPECT_EQ(later.GetTransform().GetOpacity().GetValueAtTime(static_cast<double>(time)), 0);
}

// Its bar was dragged there by eye.
TEST_F(SlideShow, APhotoThatBeginsBeforeItsFadeDoesSoOnItsNewPage) {
    MVObject& photo = *find("d");
    SetTimeSpan(photo, 11'440, 16'000);
    photo.GetTransform().GetPosition().Keys()[0].time = 560;
    for (const double value : {0, 1}) photo.GetTransform().GetOpacity().SetKeyAtTime(value, 60 + 500 * value);
    Add<MVObjectText>("раз", 0, 4000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d") + 1, 1), LResult::Done);
    EXPECT_EQ(find("d")->GetStart(), 3940) << times();
    EXPECT_EQ(Composition().currentTime, 4500);
}

TEST_F(SlideShow, PhotosThatEndAFrameEarlyLeaveNoSlide) {
    find("c")->duration = 3970;
    for (const double time : {0, 3970}) find("c")->GetTransform().GetScale().SetKeyAtTime({1 + time / 4000, 1}, time);
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000));
}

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

TEST_F(SlideShow, AHeadingThatReachesIntoAPhotoKeepsItsEnd) {
    Add<MVObjectText>("глава", 0, 9700);  // two photos, and the start of the third one
    for (const auto& [from, to] : {std::pair("b", "c"), {"b", "c"}})
        EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("глава")), (MVTimeSpan{0, 9700})) << times();
}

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
    for (const auto& [from, to] : {std::pair(1, 0), {0, 1}})
        EXPECT_EQ(MoveSlide(task, session, from, to), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("адрес")), (MVTimeSpan{16'600, 30'000})) << times();
}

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

TEST_F(SlideShow, PhotosOfAnAlbumHaveSlidesThoughOnlyOneFadesIn) {
    Composition().RemoveChildren();
    Composition().duration = 20'000;
    for (const auto& [start, end] :
         {std::pair(0, 20'000), {0, 6000}, {5000, 11'000}, {11'000, 16'000}, {16'000, 20'000}}) {
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        SetTimeSpan(photo, start, end);
        if (end - start == 20'000) photo.GetTransform().GetScale().constant = {1.8, 1.8};  // the background
    }
    for (const double time : {0, 1000}) Object(2).GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    EXPECT_EQ(ListPages(Composition(), ListSlides(Composition())).size(), 4U);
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
        isBeside ? next.GetScale().constant.x = 1.3 : next.GetOpacity().constant = 0.5;
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
        EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 10'000}));
        EXPECT_GT(Object(1).GetEnd(), 21'900) << isBeside;
    }
}

TEST_F(SlideShow, APhotoGoesOnBehindATransparentFrame) {
    Composition().RemoveChildren();
    Composition().duration = 16'000;
    const MVImageSource frame("/frame.png", LImageFormat(PixelBGRA32, 1280, 720));
    for (const auto& [start, end] : {std::pair(0, 6000), {6000, 16'000}, {10'000, 16'000}}) {
        MVObject& photo = Composition().InsertChild(
            0, start == 10'000 ? MVImageSource(frame, MVCopy::New).CreateObject() : photo_.CreateObject());
        photo.SetName(std::to_string(start / 1000));
        SetTimeSpan(photo, start, end);
    }
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    EXPECT_EQ(times(), "10 4000-10000 0 10000-16000 6 0-10000 ");
}

// Such as screenshots of windows, among photos or not
TEST_F(SlideShow, PhotosWithTransparentCornersHaveSlidesOfTheirOwn) {
    MVImageSource window("/window.png", LImageFormat(PixelBGRA32, 1280, 720));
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
        EXPECT_EQ(Composition().ListObjects().size(), 3U) << times();
    }
}

// In the timeline, the next photo begins on a frame, and so a few milliseconds before the end of the film.
TEST_F(SlideShow, AClipThatDoesntEndOnAFrameHasItsEndAgainWithoutTheNextPhoto) {
    Composition().RemoveChildren();
    Composition().duration = 17'520;
    MVVideoSource film("/0.mp4", LMediaVideoFormat(kPhoto), 6500);
    const MVObject& clip = Composition().AppendChild(film.CreateObject());
    for (const auto& [start, end] : {std::pair(6480, 12'520), {11'520, 17'520}})
        SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, end);
    Object(0).GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    Object(0).GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
        EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
        EXPECT_EQ(clip.duration, 6480);
    }
}

TEST_F(SlideShow, NewPhotosTakeThePlaceOfAllThatWereDeleted) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    Composition().duration = 60'000;  // as long as its song
    EditInTimeline();
    for (const bool hasTitle : {true, false}) {
        if (!hasTitle) Composition().DeleteObject(*find("титул"));
        for (const char* const name : {"подпись", "a", "b", "c", "d"})
            DeleteObjects(session, {find(name)->Serial()}, "Удалить объект");
        added_.clear();
        for (int i = 0; i < (hasTitle ? 1 : 3); ++i) added_.push_back(photo_.CreateObject());
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added_);
        EXPECT_EQ(place, hasTitle);
        EXPECT_EQ(added_[0]->GetStart(), 0);
        EXPECT_EQ(added_.back()->GetEnd(), hasTitle ? 5000 : 15'000);
        UndoAll();
    }
}

TEST_F(SlideShow, ANewPhotoLiesBehindTheTitleThoughAllOthersWereDeleted) {
    session.showsStoryboard = true;
    for (const char* const name : {"a", "b", "c", "d"}) {  // words keep their slides
        Composition().AppendChild(MVAudioSource("/a.wav", 1000, 1, 2000).CreateObject()).flags |= kIsWords;
        Object(Composition().GetChildren().size() - 1).origin = find(name)->GetStart();
    }
    for (const char* const name : {"подпись", "a", "b", "c", "d"}) DeleteObjects(session, {find(name)->Serial()}, "");
    session.SetCurrentTime(4000);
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
    EXPECT_EQ(Composition().duration, duration);
    for (const char* const name : {"b", "подпись"}) DeleteObjects(session, {find(name)->Serial()}, "");
    EXPECT_EQ(Composition().duration, duration - 4000);
}

TEST_F(SlideShow, APhotoFillsTheSlideFromWhichACopyWasDeleted) {
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    DeleteObjects(session, {find("d 1")->Serial()}, "");
    EXPECT_EQ(Composition().duration, 20'000);
    const size_t place = PlaceNewPhoto();
    EXPECT_EQ(GetTimeSpan(Composition().InsertChild(place, std::move(added_[0]))), (MVTimeSpan{16'000, 21'000}));
    EXPECT_EQ(starts().size(), 6U);
}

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
    EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects().at(0)), (MVTimeSpan{28'000, 44'000}));
}

TEST_F(SlideShow, AWhiteSlideAtTheEndOfALongShowIsNoLongerThanAPhoto) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    Composition().DeleteObject(*find("песня"));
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
        EXPECT_EQ(GetTimeSpan(Composition().InsertChild(place, std::move(added_[0]))), (MVTimeSpan{21'000, 26'000}));
        EXPECT_EQ(Composition().duration, song);
        UndoAll();
        Composition().DeleteObject(*find("песня"));
    }
}

TEST_F(SlideShow, ATitleThatFadesInIsStillSeenWithoutTheOnlyPhotoOrSlide) {
    session.showsStoryboard = true;
    for (const bool hasPhoto : {true, false}) {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        const MVSerial photo = hasPhoto ? AddPhoto().Serial() : 0;
        Add<MVObjectText>("титул", 0, Composition().duration);
        if (!hasPhoto) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        MVNumberParameter& opacity = find("титул")->GetTransform().GetOpacity();
        for (const double value : {0, 1}) opacity.SetKeyAtTime(value, 100 * value);
        hasPhoto ? DeleteObjects(session, {photo}, "") : void(DeleteSlide(task, session, 0));
        EXPECT_EQ(opacity.GetValueAtTime(100), 1);
        EXPECT_EQ(opacity.GetValueAtTime(0), hasPhoto ? 0 : 1) << "without slides, it has no keys";
    }
}

TEST_F(SlideShow, EffectsReachTheirLastKeyOnAShorterSlide) {
    MVObject& photo = *find("c");
    MVEffect& blur = photo.GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    radius.SetKeyAtTime(5, 0);
    radius.SetKeyAtTime(0, 3000);
    for (const auto& [length, last] : {std::pair(3500, 3000), {2000, 2000}, {5000, 2000}}) {
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), length), LResult::Done);
        EXPECT_THAT(radius.CopyKeyTimes(), ElementsAre(0, last));
    }
}

TEST_F(SlideShow, APhotoThatBlursAtItsEndDoesSoWhateverItsLength) {
    MVEffect& blur = find("c")->GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    for (const double value : {0, 1}) radius.SetKeyAtTime(value, 3000 + 1000 * value);
    for (const double length : {7000, 2500, 4000}) {
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), length), LResult::Done);
        EXPECT_THAT(radius.CopyKeyTimes(), ElementsAre(length - 1000, length));
    }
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
    EXPECT_EQ(radius.GetValueAtTime(4000), 0.5) << "there is time enough";
    PlaceNewPhoto(1);
    Composition().InsertChild(0, std::move(added_[0]));
    EXPECT_EQ(SetSlideLength(task, session, 0, 6000), LResult::Done);
    for (const double time : {2000, 3500, 5900}) EXPECT_EQ(radius.GetValueAtTime(time), 1) << time;
}

TEST_F(SlideShow, WhatComesAndGoesOnASlideStillDoesSoOnAShorterOne) {
    Composition().RemoveChildren();
    Composition().duration = 1000;
    Add<MVObjectShape>("река", 0, 1000);
    MVEffect& blur = find("река")->GetEffects().AppendChild(CloneEffectParams(EffectBlurSharpen));
    auto& radius = static_cast<MVNumberParameter&>(*blur.GetChildren()[0]);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const auto& [time, value] : {std::pair(0, 0), {500, 1}, {999, 0}}) radius.SetKeyAtTime(value, time);
    EXPECT_EQ(SetSlideLength(task, session, 0, 400), LResult::Done);
    for (const auto& [time, value] : {std::pair(100, 0.5), {200, 1}, {300, 0.5}})
        EXPECT_NEAR(radius.GetValueAtTime(time), value, 0.02) << time;
}

TEST_F(SlideShow, OtherWordsAreWrittenAfterTheSameTimeOnALongerSlide) {
    Add<MVObjectText>("цена", 12'000, 16'000);
    auto& words = static_cast<MVObjectText&>(*find("цена")).GetText();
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
    for (const double time : {5000, 6000, 8000, 9000}) river.GetTransform().GetPosition().SetKeyAtTime({time, 0}, time);
    const std::function<void()> changes[] = {
        [&] { (void)SetSlideLength(task, session, 1, 3000); }, [&] { (void)DuplicateSlide(task, session, 1); },
        [&] { (void)MoveSlide(task, session, 3, 1); },         [&] { (void)MoveSlide(task, session, 2, 0); },
        [&] { (void)DeleteSlide(task, session, 0); },
    };
    for (const auto& change : changes) {
        change();
        for (const double time : {0, 1000, 2000, 3000, 4000}) EXPECT_EQ(radius.GetValueAtTime(time), time / 2000);
        EXPECT_EQ(starts().front(), 5000);
    }
}

// Its last key lies where its slide ends, as the time marker snaps there.
TEST_F(SlideShow, WhatMovesOverAPhotoGoesOnDoingSo) {
    session.showsStoryboard = true;
    const std::function<void()> changes[] = {
        [&] { (void)MoveSlide(task, session, SlideOf("d"), 0); },
        [&] { (void)MoveSlide(task, session, SlideOf("d"), SlideOf("c")); },
        [&] { (void)DeleteSlide(task, session, SlideOf("c")); },
        [&] { Composition().InsertChild(PlaceNewPhoto(), std::move(added_[0])); },
    };
    MVObject &caption = *find("подпись"), &photo = *find("d");
    for (const auto& change : changes) {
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
    EXPECT_EQ(position.GetValueAtTime(16'000).x, 0.5);
}

TEST_F(SlideShow, WhatMovesOverAPhotoGoesOnWithoutThat) {
    session.showsStoryboard = true;
    MVPointParameter& position = find("титул")->GetTransform().GetPosition();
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
    part.flags |= kWasOnAll;
    part.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 0);
    part.GetTransform().GetPosition().SetKeyAtTime({0.5, 0}, 4000);
    PlaceNewPhoto(SlideOf("b"));
    EXPECT_GT(part.GetEnd(), 4000);
    EXPECT_EQ(part.GetTransform().GetPosition().GetValueAtTime(4000).x, 0.5);
}

TEST_F(SlideShow, ATitleThatMovesInANewCompositionIsAsShortBeforePhotosAsOneThatRests) {
    for (const int64_t lastKey : {0, 3000, 8000}) {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        Add<MVObjectText>("титул", 0, kNewDuration);
        for (const int64_t time : {int64_t{0}, lastKey})
            find("титул")->GetTransform().GetPosition().SetKeyAtTime({0, time / 10'000.0}, static_cast<double>(time));
        Composition().InsertChild(PlaceNewPhoto(), std::move(added_[0]));
        EXPECT_EQ(find("титул")->GetEnd(), std::max<int64_t>(lastKey + 1000, 5000));
        EXPECT_EQ(Object(0).GetStart(), find("титул")->GetEnd()) << times();
    }
}

TEST_F(SlideShow, WhatChangesAtOnceAtTheEndOfAPhotoStillDoesSoWhenThatGetsLonger) {
    session.showsStoryboard = true;
    MVNumberParameter& look = find("титул")->GetTransform().GetOpacity();
    for (const auto& [time, value] : {std::pair{4000, 1}, {7970, 0}, {8000, 1}}) look.SetKeyAtTime(value, time);
    SetObjectDuration(session, find("b")->Serial(), 4500);
    EXPECT_EQ(find("c")->GetStart(), 8500);
    for (const auto& [time, value] : {std::pair{7970, 0}, {8470, 0}, {8500, 1}})
        EXPECT_EQ(look.GetValueAtTime(time), value) << time;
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
    EXPECT_THAT(starts(), testing::ElementsAre(0, 6000, 12'000)) << times();
}

TEST_F(SlideShow, RainOverSeveralPhotosFallsOnWhenTheseChangePlaces) {
    MVSourceComposition rain("дождь", {16, 9}, 60'000);
    Composition().DeleteObject(*find("слова"));
    MVObject& shown = Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&rain));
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
    parent.GetTransform().GetRotation().SetKeyAtTime(1, 6000 - static_cast<double>(parent.origin));
    EXPECT_EQ(starts(), slides);
}

// Such as black areas that make each cut dark
TEST_F(SlideShow, WhatChangesShortlyBeforeAPhotoDoesSoShortlyBeforeItBehindANewOne) {
    MVNumberParameter& cover = find("титул")->GetTransform().GetOpacity();
    for (const auto& [time, value] : {std::pair{7500, 0}, {8000, 1}, {8500, 0}}) cover.SetKeyAtTime(value, time);
    PlaceNewPhoto(SlideOf("c"));
    const auto start = static_cast<double>(find("c")->GetStart());
    EXPECT_GT(start, 10'000);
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
    MVObject& rest = *find("титул 2");
    PlaceNewPhoto();
    EXPECT_EQ(rest.GetTransform().GetPosition().GetValueAtTime(static_cast<double>(rest.GetLocalTime(16'000))).x, 0.5);
}

TEST_F(SlidesTest, AWhiteSlideStaysAsLongAsTheFilmOfWhichItWasACopy) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    std::unique_ptr<MVObject> film[] = {MVVideoSource("/фильм.mp4", LMediaVideoFormat(kPhoto), 15'000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), film);
    Composition().InsertChild(0, std::move(film[0]));
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    DeleteObjects(session, {Object(0).GetStart() > 0 ? Object(0).Serial() : Object(1).Serial()}, "x");
    {
        MVEdit edit(session, "x");
        AddObject(session, edit, std::make_unique<MVObjectText>("Конец"));
    }
    EXPECT_EQ(GetTimeSpan(*find("Конец")), (MVTimeSpan{15'000, 30'000}));
    EXPECT_EQ(AddPhoto().GetStart(), 30'000);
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
        for (const double part : {0.0, 0.3, 0.55, 1.0}) {
            const double time = part * static_cast<double>(ribbon.duration);
            position.SetKeyAtTime({part * part, 0}, static_cast<double>(ribbon.inPoint) + time);
        }
        change();
        for (int64_t time = 1000; time < Composition().duration; time += 1000)
            EXPECT_GT(getPlace(time), getPlace(time - 1000)) << &change - changes << " at " << time;
        EXPECT_EQ(getPlace(Composition().duration), 1);
    }
}

TEST_F(SlideShow, ATextOverSeveralPhotosIsAlsoOnThoseThatComeBetweenThem) {
    SetTimeSpan(*find("подпись"), 4000, 12'000);  // on b and c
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
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 6000})) << times();
}

TEST_F(SlideShow, AShowLastsAsLongAsItsMusicWithoutTheLastPhoto) {
    session.showsStoryboard = true;
    Composition().duration = 90'000;
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_EQ(Composition().duration, 86'000);
    session.Undo();
    session.SetCurrentTime(12'000);
    DeleteObjects(session, {find("d")->Serial()}, "");
    EXPECT_EQ(Composition().duration, 86'000);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("конец")).SetName("конец");
    }
    EXPECT_EQ(find("конец")->GetStart(), 12'600) << "not on the photo before it";
}

TEST_F(SlideShow, ATextLastsAsLongAsTheSlideThatIsSeen) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    const auto type = [&](int64_t time) {
        session.SetCurrentTime(time);
        MVEdit edit(session, "Добавить текст");
        return GetTimeSpan(AddObject(session, edit, std::make_unique<MVObjectText>("Лето")));
    };
    find("a")->duration = 3500;  // in the timeline, a moment was left behind it
    EXPECT_EQ(type(3900), (MVTimeSpan{0, 4000}));
    Composition().duration = 90'000;  // at the last end, the last photo is still shown
    EXPECT_EQ(type(16'000), (MVTimeSpan{12'000, 16'000}));
    find("песня")->duration = 90'000;
    EXPECT_EQ(type(90'000), (MVTimeSpan{16'000, 90'000}));
    UndoAll();
    Composition().duration = 16'000;
    Add<MVObjectText>("подпись d", 12'500, 14'000);
    DeleteObjects(session, {find("d")->Serial()}, "");
    EXPECT_EQ(type(13'000), (MVTimeSpan{12'000, 16'000}));
}

TEST_F(SlidesTest, CaptionsAndWordsAreForTheDetailThatIsShown) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    MVTransform& camera =
        Composition().AppendChild(MVImageSource("/картина.png", kPhoto).CreateObject()).GetTransform();
    SetTimeSpan(Object(0), 0, Composition().duration = 30'000);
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
        EXPECT_EQ(Composition().AppendChild(std::move(words[0])).GetStart(), start);
    }
    for (const double length : {12'000, 10'000}) {  // they go along if an earlier detail gets another length
        EXPECT_EQ(SetSlideLength(task, session, 0, length), LResult::Done);
        std::vector<double> words;
        for (const MVObject& each : Composition().Objects()) {
            if (IsSound(each)) words.push_back(GetTimeSpan(each).start);
        }
        EXPECT_THAT(words, testing::UnorderedElementsAre(length, length + 10'000));
    }
    session.commands.Add(ListEditCommands());
    session.SetCurrentTime(10'000);
    const auto captions = Composition().GetVisibleObjectsAt(10'000);
    Composition().SelectObject(*captions.back());
    ASSERT_EQ(captions.back()->Type(), MVNodeType::TextObject);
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
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000, 15'000, 25'000}));
    camera.GetOpacity().SetKeyAtTime(0, 0);  // a fade is no detail
    camera.GetOpacity().SetKeyAtTime(1, 1000);
    session.SetCurrentTime(15'000);
    MVEdit edit(session, "x");
    EXPECT_EQ(GetTimeSpan(AddObject(session, edit, std::make_unique<MVObjectText>("лицо"))),
              (MVTimeSpan{15'000, 25'000}));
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
        for (const double time : {0, 5000}) {
            photo.GetTransform().GetPosition().AddKeyAtTime(time);
            photo.GetTransform().GetScale().AddKeyAtTime(time);
        }
        AddPhoto();
        for (const auto& [start, length] : {std::pair(5000, 3000), {0, 7980}}) {
            session.SetCurrentTime(start);
            std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
            PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
            Composition().AppendChild(std::move(words[0]));
        }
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
    for (const int64_t start : {7000, 17'000}) {  // late on the detail, which gets half as long
        words.origin = start;
        const int64_t detail = start - 7000;
        EXPECT_EQ(SetSlideLength(task, session, detail > 0, 5000), LResult::Done);
        EXPECT_EQ(words.GetStart(), detail + 3500) << times();
        EXPECT_EQ(SetSlideLength(task, session, detail > 0, 10'000), LResult::Done);
    }
}

TEST_F(SlideShow, ACaptionStaysWithItsFilmWhenTheGapBeforeThatCloses) {
    Composition().RemoveChildren();
    Composition().duration = 11'000;
    for (const MVTimeSpan& clip : {MVTimeSpan{0, 3000}, {7000, 11'000}}) {  // the beginning of the second one was cut
        MVObject& film =
            Composition().AppendChild(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 8000).CreateObject());
        film.inPoint = clip.start > 0 ? 4000 : 0;
        SetTimeSpan(film, RoundToInteger(clip.start), RoundToInteger(clip.end));
        film.GetTransform().GetPosition().AddKeyAtTime(static_cast<double>(film.inPoint));
    }
    Add<MVObjectText>("подпись", 3000, 11'000);
    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{3000, 7000}));
}

TEST_F(SlideShow, APhotoOnTheLastSlideLeavesTheTimeOfALongShowEmpty) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    Composition().duration = 90'000;
    Add<MVObjectText>("подпись d", 12'500, 14'000);
    DeleteObjects(session, {find("d")->Serial()}, "");
    session.SetCurrentTime(13'000);
    const size_t place = PlaceNewPhoto();
    EXPECT_EQ(GetTimeSpan(Composition().InsertChild(place, std::move(added_[0]))), (MVTimeSpan{12'000, 17'000}));
    EXPECT_EQ(Composition().duration, 90'000);
}

TEST_F(SlideShow, ASlideGetsTheLengthOfAClipThatFillsIt) {
    session.showsStoryboard = true;
    DeleteObjects(session, {find("b")->Serial()}, "");  // its caption remains
    session.SetCurrentTime(5000);
    added_.push_back(MVVideoSource("/clip.mp4", LMediaVideoFormat(kPhoto), 3000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    EXPECT_EQ(GetTimeSpan(*added_[0]), (MVTimeSpan{4000, 7000}));
    EXPECT_EQ(find("c")->GetStart(), 7000);
}

// In the timeline, the end of the second photo was cut.
TEST_F(SlideShow, WhatIsDrawnBehindAPhotoDoesNotHideIt) {
    session.showsStoryboard = true;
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
        const size_t place = PlaceOnSlides(MVEdit(session, "x").ChangeProject(), Composition(), added, next);
        Composition().InsertChild(place, std::move(added[0]));
    };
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
        std::erase_if(copies, [](const MVObject* each) { return !each->GetName().starts_with("d"); });
        EXPECT_THAT(copies, testing::Contains(
                                testing::ResultOf([](const MVObject* each) { return GetTimeSpan(*each); }, lastPhoto)))
            << name << ": " << times();
        EXPECT_EQ(Composition().duration, 90'000) << name;
        UndoAll();
    }
}

TEST_F(SlideShow, AnOpeningIsShortThoughASongWasAddedBeforeThePhotos) {
    for (const int64_t length : {30'000, 60'000}) {  // typed before the song, or behind it
        Composition().RemoveChildren();
        Composition().duration = 60'000;
        Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 1, 60'000).CreateObject());
        Add<MVObjectText>("Начало", 0, length);
        PlaceNewPhoto();
        EXPECT_EQ(find("Начало")->duration, 5000);
        EXPECT_EQ(added_[0]->GetStart(), 5000);
    }
}

TEST_F(SlidesTest, TheFirstOneHoldsAFilmWhosePartsEndApart) {
    Composition().RemoveChildren();
    Composition().duration = 60'000;
    for (const int64_t end : {30'000, 60'000})
        SetTimeSpan(Composition().AppendChild(std::make_unique<MVObjectShape>("часть")), 0, end);
    const std::string before = times();
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, PhotosFollowANestedOpeningAtOnce) {
    auto& compositions = session.GetProject().compositions;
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
    find("ползет")->GetTransform().GetPosition().AddKeyAtTime(500);
    drop(2);
    EXPECT_EQ(MoveSlide(task, session, 0, 2), LResult::Done);
    drop(4);
    for (const char* const badge : {"знак", "ползет"})
        EXPECT_EQ(GetTimeSpan(*find(badge)), (MVTimeSpan{0, 31'000})) << times();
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
    EXPECT_EQ(GetTimeSpan(*find("дата")), (MVTimeSpan{2500, 7500})) << times();
}

TEST_F(SlideShow, ACaptionGoesWithTheFirstPhotoThoughThatBeginsLater) {
    find("a")->origin = 300;  // dragged in the timeline
    Add<MVObjectText>("дата", 0, 4000);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_FALSE(find("дата")) << times();
}

TEST_F(SlideShow, ACaptionEndsWithItsPhotoThoughTheNextOneHidesAnother) {
    opacity().ReplaceKeys({});
    find("a")->duration += 1000;  // behind the second photo
    Add<MVObjectText>("дата", 8000, 12'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("b")->GetStart(), 8000);
    EXPECT_EQ(find("дата")->GetEnd(), 8000);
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
    EXPECT_EQ(times(), "b 0-6000 c 6000-12000 a 12000-16000 ");
}

}  // namespace

// It did so over the photo before it. The drawing on both slides is divided for that.
TEST_F(SlideShow, APhotoFadesInOverTheFirstOfTwoDrawnSlides) {
    TellTale(2);
    const int64_t end = find("d")->GetEnd();
    MVObject& photo = AddPhoto();
    photo.SetName("e");
    photo.origin = end - 500;
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 500);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("e"), 1), LResult::Done);
    const int64_t start = find("e")->GetStart();
    EXPECT_EQ(GetTimeSpan(*find("лиса")), (MVTimeSpan{0, static_cast<double>(start + 500)})) << times();
    find("лиса")->duration += 30;  // less than a frame
    EXPECT_EQ(MoveSlide(task, session, SlideOf("e"), 0), LResult::Done);
    EXPECT_EQ(find("лиса")->duration, 1000) << times();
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
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    PlaceNewPhoto(1);
    Composition().AppendChild(std::move(added_[0]));
    EXPECT_EQ(starts(), (std::vector<double>{0, 1000, 6000})) << times();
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

TEST_F(SlideShow, ABlackCoverBetweenPhotosIsNotOverANewOne) {
    Add<MVObjectShape>("чёрный", 11'500, 12'500);
    PlaceNewPhoto(SlideOf("d"));
    Composition().AppendChild(std::move(added_[0])).SetName("e");
    EXPECT_EQ(find("чёрный")->GetEnd(), find("e")->GetStart()) << times();
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("e")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("чёрный")), (MVTimeSpan{11'500, 12'500})) << "whole again";
}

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
    for (const char* name : {"b", "c"})
        EXPECT_LT(Composition().IndexOfChild(*find(name)), Composition().IndexOfChild(*find("d"))) << name;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    for (const char* name : {"b", "c"})
        EXPECT_EQ(find(name)->GetTransform().GetOpacity().GetValueAtTime(0), 1) << "no photo is before them";
}

TEST_F(SlideShow, SmallPhotosSideBySideStayUntilTheNextOneHasFadedIn) {
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* name : {"a", "b", "c"}) AddPhoto().SetName(name);
    Composition().InsertChild(0, photo_.CreateObject()).SetName("рядом");  // it never had a slide
    for (const char* name : {"a", "рядом"}) {
        SetTimeSpan(*find(name), 0, 6000);
        MVTransform& transform = find(name)->GetTransform();
        transform.GetScale().constant = {0.3, 0.3};
        transform.GetPosition().SetKeyAtTime({*name == 'a' ? -0.4 : 0.4, 0}, 0);
    }
    Composition().duration = 15'000;
    opacity().SetKeyAtTime(0, 0);
    opacity().SetKeyAtTime(1, 1000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    for (const char* name : {"a", "рядом"}) {
        EXPECT_EQ(find(name)->GetEnd(), find("b")->GetStart() + 1000) << times();
        EXPECT_GT(Composition().IndexOfChild(*find(name)), Composition().IndexOfChild(*find("b")));
    }
}

TEST_F(SlideShow, ACaptionThatHasFadedOutWithItsPhotoDoesSoBeforeOtherCaptions) {
    for (const char* name : {"c", "d"}) {
        MVNumberParameter& fade = find(name)->GetTransform().GetOpacity();
        fade.SetKeyAtTime(0, 0);
        fade.SetKeyAtTime(1, 1000);
    }
    for (const char* name : {"b", "c"}) find(name)->duration += 1000;
    SetTimeSpan(*find("подпись"), 4500, 9000);  // until "c" has faded in
    MVNumberParameter& seen = find("подпись")->GetTransform().GetOpacity();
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
    find("титул")->GetTransform().GetPosition().constant = {-0.6, -0.3};
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    const auto place = [&](const char* name) { return Composition().IndexOfChild(*find(name)); };
    EXPECT_EQ(find("значок")->GetEnd(), find("b")->GetStart() + 1000) << times();
    EXPECT_LT(place("b"), place("значок"));
    EXPECT_LT(place("титул"), place("b"));
    EXPECT_LT(place("подпись"), place("b"));
}

TEST_F(SlideShow, ABadgeEndsWithItsPhotoThoughThatFliesIn) {
    const struct {
        double from, width;  // of the photo
        MVPoint badge;
    } slides[] = {{0, 1, {0.4, 0.3}}, {-2, 1, {0.4, 0.3}}, {0, 0.7, {0.8, 0.4}}};  // the last one has a logo beside it
    for (const auto& [from, width, badge] : slides) {
        Composition().RemoveChildren();
        Composition().duration = 0;
        for (const char* name : {"a", "b", "c"}) AddPhoto().SetName(name);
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
    for (const double time : {0, 2000, 7999, 8000}) radius.SetKeyAtTime(time < 8000 ? 1 : 9, time);
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    for (const double time : {4500, 5500, 6500}) EXPECT_EQ(radius.GetValueAtTime(time), time == 5500 ? 9 : 1) << time;
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    for (const double time : {4500, 5500, 8500}) EXPECT_EQ(radius.GetValueAtTime(time), time == 8500 ? 9 : 1) << time;
}

TEST_F(SlideShow, ATextSaysTheSameOnTheFirstSlideThoughItOnlyHasKeysOnLaterOnes) {
    TellTale(3);
    Add<MVObjectText>("текст", 0, 3000);
    MVTextParameter& text = static_cast<MVObjectText*>(find("текст"))->GetText();
    for (const double time : {1000, 2000}) {
        MVString letter;
        letter.SetText(time == 1000 ? "а" : "б");
        text.SetKeyAtTime(letter, time);
    }
    EXPECT_EQ(MoveSlide(task, session, 2, 1), LResult::Done);
    EXPECT_EQ(text.GetValueAtTime(500).GetText(), "а");
    EXPECT_EQ(text.GetValueAtTime(1500).GetText(), "б");
}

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

TEST_F(SlideShow, PhotosOfACollageKeepTheirOrder) {
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* name : {"a", "b", "c", "d", "e", "f"}) AddPhoto().SetName(name);
    SetTimeSpan(*find("a"), 0, 6000);
    SetTimeSpan(*find("f"), 10'000, 15'000);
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
    EXPECT_EQ(order, "dbecfa") << "they fade in over the moved one";
}

TEST_F(SlideShow, ASmallerPhotoInFrontOfAnotherStaysOnItsSlide) {
    find("c")->duration = 8000;
    Composition().InsertChild(0, Composition().TakeChild(*find("d")));
    find("d")->GetTransform().GetScale().constant = {0.7, 0.7};
    const std::string before = times();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_EQ(find("c")->duration, 8000) << times();
    EXPECT_EQ(find("d")->GetStart(), 4000) << "together with it";
    EXPECT_EQ(MoveSlide(task, session, 0, starts().size() - 1), LResult::Done);
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, CaptionsKeepTheTimesThatTheUserGaveThemOnAShorterSlide) {
    Composition().DeleteObject(*find("титул"));
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 8000), LResult::Done);
    for (const int64_t start : {12'500, 15'000, 17'500}) Add<MVObjectText>("надпись", start, start + 2500);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 3000), LResult::Done);
    Composition().ListObjects().back()->origin -= 500;
    const auto getCaptions = [&] { return times().substr(times().find("надпись")); };
    const std::string before = getCaptions();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_EQ(getCaptions(), before);
}

TEST_F(SlideShow, CaptionsThatFadeOutHaveTheirTimesAgainWhenTheirPhotoIsAsLongAsBefore) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("титул"));
    SetObjectDuration(session, find("d")->Serial(), 7000);
    for (const int64_t start : {13'000, 15'000}) {
        Add<MVObjectText>("надпись", start, start + 3000);
        MVNumberParameter& opacity = Composition().ListObjects().back()->GetTransform().GetOpacity();
        for (const double time : {0, 300, 2700, 3000}) opacity.SetKeyAtTime(time == 300 || time == 2700, time);
    }
    const std::string before = times();
    for (const int64_t length : {6000, 4000}) {
        SetObjectDuration(session, find("d")->Serial(), length);
        SetObjectDuration(session, find("d")->Serial(), 7000);
        EXPECT_EQ(times(), before) << length;
    }
}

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
    SetTimeSpan(*find("подпись"), 5000, 7000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{0, 3000})) << "also if it ends earlier";
}

TEST_F(SlideShow, CaptionsOfTheOnlyPhotoWaitForItsFadeAgainBehindOthers) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    for (const char* const name : {"титул", "песня", "слова"}) Composition().DeleteObject(*find(name));
    Composition().InsertChild(0, MVImageSource("/значок.png", {PixelBGRA32, 100, 100}).CreateObject());
    find("значок")->GetTransform().GetScale().constant = {0.1, 0.1};
    const std::vector<std::string> captions{"подпись", "значок"};
    for (const std::string& name : captions) SetTimeSpan(*find(name), 5000, 8000);
    for (const char* const photo : {"a", "c", "d"})
        EXPECT_EQ(DeleteSlide(task, session, SlideOf(photo)), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    for (const std::string& name : captions) EXPECT_EQ(find(name)->GetStart(), 0);
    AddPhoto();
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    for (const std::string& name : captions) EXPECT_EQ(find(name)->GetStart(), find("b")->GetStart() + 1000) << name;
}

TEST_F(SlideShow, ACaptionThatNoLongerWaitsStillFadesOutAtItsEnd) {
    find("a")->duration = 5000;
    MVObject& caption = *find("подпись");
    SetTimeSpan(caption, 5000, 8000);
    MVNumberParameter& fade = caption.GetTransform().GetOpacity();
    fade.SetKeyAtTime(1, 2500);
    fade.SetKeyAtTime(0, 3000);
    for (const int64_t length : {4000, 3000}) {
        EXPECT_EQ(length < 4000 ? MoveSlide(task, session, 0, SlideOf("a")) : MoveSlide(task, session, SlideOf("b"), 0),
                  LResult::Done);
        EXPECT_EQ(caption.duration, length);
        EXPECT_EQ(fade.CopyKeyTimes(), (std::vector<double>{length - 500.0, length + 0.0}));
    }
}

TEST_F(SlideShow, ACaptionThatWaitsForAFadeStillBlinksInTime) {
    find("a")->duration = 5000;
    MVObject& caption = *find("подпись");
    SetTimeSpan(caption, 5000, 8000);
    MVNumberParameter& opacity = caption.GetTransform().GetOpacity();
    for (int i = 0; i < 5; ++i) opacity.SetKeyAtTime(i % 2 ? 0 : 1, 500 * i);
    for (const char* const to : {"a", "a"}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf(to)), LResult::Done);
        EXPECT_THAT(opacity.CopyKeyTimes(), ElementsAre(0, 500, 1000, 1500, 2000)) << times();
    }
}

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

TEST_F(SlideShow, ACaptionDoesntWaitOnASlideThatIsTooShort) {
    find("a")->duration = 5000;
    SetTimeSpan(*find("подпись"), 5000, 8000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 900), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("подпись")->duration, 900) << times();
}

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

TEST_F(SlideShow, ANewPhotoReplacesOneThatWasDeletedWhileTheNextOneFadedIn) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    session.SetCurrentTime(4000);
    DeleteObjects(session, {find("a")->Serial()}, "");
    EXPECT_EQ(FindPlaceOfDeleted(session), 0U);
}

TEST_F(SlideShow, ALogoFromTheSecondSlideOnBecomesWholeAgain) {
    session.showsStoryboard = true;
    MVObject& logo = Composition().InsertChild(0, MVImageSource("/logo.png", kPhoto).CreateObject());
    logo.SetName("лого");
    logo.GetTransform().GetScale().constant = {0.2, 0.2};
    SetTimeSpan(logo, 4000, 16'000);
    const std::string before = times();
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("c")), LResult::Done);
    EXPECT_NE(find("лого 1"), nullptr) << times();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), 0), LResult::Done);
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, AShowEndsWithANewPhotoThoughWordsAreLonger) {
    session.showsStoryboard = true;
    MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 5000).CreateObject());
    words.origin = 12'000;
    words.flags |= kIsWords;
    Add<MVObjectText>("имя", 12'000, 16'000);
    DeleteObjects(session, {find("d")->Serial()}, "");
    session.SetCurrentTime(12'000);
    PlaceNewPhoto();
    EXPECT_EQ(Composition().duration, 16'000);
}

TEST_F(SlideShow, ANewPhotoComesBeforeTheOneWhoseSlideIsBehindItsFade) {
    find("a")->duration = 5000;
    const std::vector<double> slides = starts();
    ASSERT_EQ(slides[2], 5000) << "where b has faded in";
    PlaceNewPhoto(2);
    EXPECT_EQ(added_[0]->GetStart(), 4000);
}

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

TEST_F(SlideShow, TheCaptionOfADeletedPhotoNoLongerWaitsForItsFade) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    SetTimeSpan(*find("подпись"), 5000, 8000);
    session.SetCurrentTime(6000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{4000, 8000})) << times();
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 8000, 12'000}));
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
    EXPECT_EQ(find("имя")->GetStart() - film.GetStart(), 800);
}

TEST_F(SlideShow, ALogoStillGrowsOnItsPhotoThoughThatIsNoLongerTheLastOne) {
    MVPointParameter& size = find("титул")->GetTransform().GetScale();
    for (const double time : {13'000, 14'000}) size.SetKeyAtTime({time / 10'000, 1}, time);
    AddPhoto();
    EXPECT_THAT(size.CopyKeyTimes(), testing::ElementsAre(13'000, 14'000));
}
