// Films, clips and subtitles among photos
#include <functional>

#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_exchange.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_flags.h"
#include "editor/write_value.h"
#include "effects/records/effect_types.h"
#include "model/text_object.h"
#include "project/project_items.h"
#include "tests/editor/slide_show.h"

namespace {

using testing::ElementsAre;

// Checks how slide operations (change a length, move, copy, delete, exchange a photo, add a slide)
// shift and cut the films, nested compositions, captions and sounds that lie among the photos. The
// shared show has photos a, b, c and d at 0, 4000, 8000 and 12'000 ms, with a title, a caption,
// words and a song. A test rearranges these objects, runs an operation through the task and
// session, and compares time spans or the string from times() with exact milliseconds. Objects at
// a lower index are drawn in front, so the insertion index decides which picture fades over which.
// Key times are local to an object, so they are compared apart from its place in the show.
TEST_F(SlideShow, ASmallFilmDoesntFlashOverTheSlideBehindItsShorterPhoto) {
    MVObject& speaker =
        Composition().InsertChild(0, MVVideoSource("/s.mp4", LMediaVideoFormat(kPhoto), 6500).CreateObject());
    speaker.GetTransform().GetScale().constant = {0.2, 0.2};
    // The speaker ends 2500 ms into c, which begins at 8000. With c cut to 2000, the next slide
    // begins at 10'000, so an untouched end at 10'500 would leave the speaker over d for half a
    // second. The expected end is the new cut.
    SetTimeSpan(speaker, 4000, 10'500);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 2000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("s")), (MVTimeSpan{4000, 10'000}));
}

TEST_F(SlideShow, ANestedCompositionInPlaceOfAPhotoStandsStillOnALongerSlide) {
    MVSourceComposition ball("мяч", LAspectRatio{16, 9}, 4000);
    for (const char* const photo : {"b", "d"}) {  // between others, and at the end
        MVObject& scene = Composition().InsertChild(0, ball.CreateObject());
        // The start is read before the photo is deleted, and not written as a number, because the
        // first round lengthens a slide that comes before d.
        scene.origin = find(photo)->GetStart();
        Composition().DeleteObject(*find(photo));
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("мяч"), 8000), LResult::Done);
        EXPECT_EQ(scene.duration, 8000) << photo;
        // The composition has 4000 ms of its own, but the slide was set to 8000. The object is
        // stretched to the full slide, and stillFrom marks where its own time runs out, so its
        // last picture stands for the other 4000.
        EXPECT_EQ(scene.stillFrom, 4000) << photo;
        // Removes the scene before the next round, so that SlideOf("мяч") then finds the new one.
        Composition().DeleteObject(scene);
    }
}

TEST_F(SlideShow, ANestedCompositionAtTheEndStandsStillUntilItsWordsEnd) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    MVSourceComposition ball("мяч", LAspectRatio{16, 9}, 4000);
    MVObject& scene = Composition().InsertChild(0, ball.CreateObject());
    scene.origin = 12'000;
    Composition().DeleteObject(*find("d"));
    // The cursor is a second into the last slide. The narration still counts from the start of the
    // slide: 12'000 + 6000 gives the end at 18'000, not 19'000.
    session.SetCurrentTime(13'000);
    AddMedia(MVAudioSource("/рассказ.wav", 1000, 1, 6000).CreateObject());
    EXPECT_EQ(GetTimeSpan(scene), (MVTimeSpan{12'000, 18'000}));
    // The scene moves until 16'000 in the show and stands still for the last 2000 of the words.
    EXPECT_EQ(scene.stillFrom, 4000);
}

TEST_F(SlideShow, ScenesOfACartoonEndAsTheyDidWhenAnotherSlideIsCopied) {
    Composition().RemoveChildren();
    Composition().duration = 12'000;
    MVSourceComposition step("шаг", LAspectRatio{16, 9}, 2000);
    // The later scene is appended first, so it also comes first in the string from times() below.
    for (const int64_t start : {5000, 3000}) Composition().AppendChild(step.CreateObject()).origin = start;
    Add<MVObjectShape>("мяч", 3000, 6000);
    for (const double time : {0, 3000}) find("мяч")->GetTransform().GetPosition().SetKeyAtTime({time, 0}, time);
    Add<MVObjectText>("титр", 0, 3000);
    for (const double time : {0, 1000}) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(time, time);
    // The end of the title's fade gives the start at 1000, the ball's beginning gives 3000 and its
    // end 6000. The scene that begins at 5000, while the ball is still shown, starts no slide.
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 3000, 6000));
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    // Slide 1 lasts from 1000 to 3000, so its copy adds 2000. The scenes and the ball begin at
    // 3000 or later and move by that much with their lengths kept, while the title, which is on
    // the copied slide, grows from 3000 to 5000.
    EXPECT_EQ(times(), "шаг 7000-9000 шаг 5000-7000 мяч 5000-8000 титр 0-5000 ");
}

// It ends a second before its last slide.
TEST_F(SlideShow, ASmallClipIsSeenOnItsLastSlideForAsLongAndNeverOnTheNextOne) {
    MVSourceComposition ball("мяч", LAspectRatio{16, 9}, 10'000);
    MVVideoSource film("ролик", LMediaVideoFormat(kPhoto), 10'000);
    // Both objects last from 1000 to 11'000. With c cut to 2000, the next slide begins at 10'000
    // and both end there. With a lengthened by 4000, the scene ends 4000 later, at 15'000, but the
    // film stays at 11'000, because its file has no more than 10'000 ms.
    const struct {
        const char* photo;
        double length;
        int64_t sceneEnd, filmEnd;
    } cases[] = {{"c", 2000, 10'000, 10'000}, {"a", 8000, 15'000, 11'000}};
    for (const auto& [photo, length, sceneEnd, filmEnd] : cases) {
        MVObject &scene = Composition().AppendChild(ball.CreateObject()),
                 &clip = Composition().AppendChild(film.CreateObject());
        for (MVObject* const each : {&scene, &clip}) {
            each->origin = 1000;
            each->GetTransform().GetScale().constant = {0.1, 0.1};
        }
        EXPECT_EQ(SetSlideLength(task, session, SlideOf(photo), length), LResult::Done);
        EXPECT_EQ(scene.GetEnd(), sceneEnd) << photo;
        EXPECT_EQ(clip.GetEnd(), filmEnd) << photo;
        // The two objects go before the length is reset, so the second case begins with the photos
        // alone, at their first times.
        for (MVObject* const each : {&scene, &clip}) Composition().DeleteObject(*each);
        EXPECT_EQ(SetSlideLength(task, session, SlideOf(photo), 4000), LResult::Done);
    }
}

// It begins in the middle of "b", and ends in the middle of "d".
TEST_F(SlideShow, ANestedCompositionGoesAlongWithItsPhotosLikeAFilm) {
    MVSourceComposition scene("сцена", LAspectRatio{16, 9}, 8000);
    Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&scene)).SetName("сцена");
    // The film is as long as the composition and gets the same span, so that any difference in the
    // result comes from the kind of object.
    MVVideoSource film("/film.mp4", LMediaVideoFormat(LImageFormat(PixelBGR24, 320, 180)), 8000);
    Composition().InsertChild(0, film.CreateObject()).SetName("ролик");
    for (const char* name : {"сцена", "ролик"}) SetTimeSpan(*find(name), 6000, 14'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    // A move can split an object into several, whose names begin with the old one, so parts are
    // found by prefix. The in-point is listed too: two parts may have equal times and still show
    // different stretches of the source.
    const auto listParts = [&](const std::string& name) {
        std::string parts;
        for (const MVObject& each : Composition().Objects()) {
            if (each.GetName().starts_with(name))
                parts += FormatString("%d-%d from %d ", each.GetStart(), each.GetEnd(), each.inPoint);
        }
        return parts;
    };
    // The film is the measure here: the composition must be cut at the same times and with the
    // same in-points, whatever these are.
    EXPECT_EQ(listParts("сцена"), listParts("ролик"));
}

TEST_F(SlideShow, SnowOfSeveralEqualClipsFallsOverAllPhotosWhenTheseAreMoved) {
    MVVideoSource snow("/снег.mp4", LMediaVideoFormat(kPhoto), 7000);
    // The joints at 7000 and 14'000 fall inside b and d, not on cuts between photos. A clip
    // treated as belonging to one photo would therefore be moved or split with it.
    for (const int start : {0, 7000, 14'000}) {
        for (const double place : {-0.2, 0.2}) {  // in two layers
            MVObject& clip = Composition().InsertChild(0, snow.CreateObject());
            clip.blendMode = 1;
            clip.origin = start;
            clip.GetTransform().GetPosition().constant = {place, 0};
        }
    }
    // The clips were inserted at index 0, so they are listed before the title, and the text up to
    // its name covers both layers of snow and nothing else.
    const std::string before = times().substr(0, times().find("титул"));
    // The exchange leaves the length of the show as it was, so the snow can stay exactly where it
    // is.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("b")), LResult::Done);
    EXPECT_TRUE(times().starts_with(before)) << times();
}

TEST_F(SlideShow, SnowThatFallsBeforeTheFirstPhotoLastsAsLongAsTheShow) {
    Composition().DeleteObject(*find("титул"));
    // With everything 500 later, the first photo begins at 500 while the snow inserted below
    // begins at 0. The snow thus starts outside the slides and must still be taken as lying over
    // them all.
    for (MVObject& object : Composition().Objects()) object.origin += 500;
    Composition().duration = 16'500;
    MVObject& snow =
        Composition().InsertChild(0, MVVideoSource("/снег.mp4", LMediaVideoFormat(kPhoto), 60'000).CreateObject());
    snow.GetTransform().GetScale().constant = {0.3, 0.3};
    snow.duration = 16'500;
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    // The copy of b adds 4000 to 16'500. The file is long enough for that at 60'000, so the snow
    // grows to 20'500 and its start stays at 0.
    EXPECT_EQ(GetTimeSpan(*find("снег")), (MVTimeSpan{0, 20'500})) << times();
}

TEST_F(SlideShow, AFigureWalksOverAllPhotosAsFastWhenTheseAreExchanged) {
    MVSourceComposition steps("шаги", {16, 9}, 15'000);
    MVObject& walker = Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&steps));
    MVPointParameter& way = walker.GetTransform().GetPosition();
    // The walker gets from 0 to 1.3 in 13'000 ms. A split at a cut, or a key moved along with a
    // photo, would change its pace on the way, so the end and both key times are checked.
    for (const int time : {0, 13'000}) way.SetKeyAtTime({time / 1e4, 0}, time);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(walker.GetEnd(), 15'000);
    EXPECT_THAT(way.CopyKeyTimes(), ElementsAre(0, 13'000));
}

TEST_F(SlideShow, ASmallFilmOverSeveralPhotosBeginsNoSlide) {
    const size_t slides = ListSlides(Composition()).size();
    MVVideoSource file("/s.mp4", LMediaVideoFormat(kPhoto), 9000);
    MVObject& speaker = Composition().InsertChild(0, file.CreateObject());
    speaker.GetTransform().GetScale().constant = {0.2, 0.2};
    // The speaker begins 40 ms before c. Had that counted as a start, there would be a tiny slide
    // from 7960 to 8000, and the number of slides would change.
    SetTimeSpan(speaker, 7960, 16'000);
    EXPECT_EQ(ListSlides(Composition()).size(), slides);
}

TEST_F(SlideShow, AFilmComesInAsThePhotoForWhichItIsExchanged) {
    session.showsStoryboard = true;
    // c now lasts until 13'000, a second beyond the start of d, so that d can be pushed in over
    // it.
    find("c")->duration = 5000;
    MVObject& pushed = *find("d");
    Composition().MoveInOrder({&pushed}, *find("a"), false);
    // The photo comes in from x 1.8 and rests at 0.1 after a second. Film and photo have files of
    // one size, so the exchange should hand over these keys and the scale of 2 unchanged.
    pushed.GetTransform().GetPosition().SetKeyAtTime({1.8, 0}, 0);
    pushed.GetTransform().GetPosition().SetKeyAtTime({0.1, 0}, 1000);
    pushed.GetTransform().GetScale().constant = {2, 2};
    session.SetCurrentTime(14'000);
    DeleteObjects(session, {pushed.Serial()}, "");
    // Has to follow the deletion: it finds the place that the photo left under the cursor, and the
    // exchange below fills that place.
    const auto deleted = FindDeletedPhoto(session);
    ASSERT_TRUE(deleted);
    MVEdit edit(session, "");
    const MVObject& film =
        ExchangePhoto(session, edit, *deleted, MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 9000).CreateObject());
    EXPECT_EQ(film.GetStart(), 12'000);
    EXPECT_EQ(film.duration, 9000);
    // The film keeps its own 9000 instead of the photo's 4000, so the show ends at 12'000 + 9000.
    EXPECT_EQ(Composition().duration, 21'000);
    EXPECT_EQ(film.GetTransform().GetPosition().GetValueAtTime(0).x, 1.8);
    EXPECT_EQ(film.GetTransform().GetPosition().GetValueAtTime(1000).x, 0.1) << "it lies where the photo lay";
    EXPECT_EQ(film.GetTransform().GetScale().constant.x, 2) << "files of one size";
    // The edit is ended by hand, since its variable lives to the end of the test and another edit
    // begins below.
    edit.End();
    // The caption has the span of the film, so it shows whether things on the slide shrink with
    // it: 12'000 + 5000 gives 17'000 at the end.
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

TEST_F(SlideShow, FilmsThatFadeIntoEachOtherBothDoSoForTheTypedTime) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    for (const int start : {0, 5000}) {
        // The longer path makes the two films different files, not two parts of one.
        photo_.path += '+';
        MVVideoSource file(photo_.path, LMediaVideoFormat(kPhoto), 20'000);
        MVObject& film = Composition().InsertChild(0, file.CreateObject());
        SetTimeSpan(film, start, start + 6000);
        for (const double time : {0, 1000}) film.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    Composition().duration = 11'000;
    // The second film was inserted at index 0, so Object(1) is the first one. Its fade-in from the
    // loop is replaced by a fade-out from 5000 to 6000, the same second in which the other film
    // fades in.
    MVNumberParameter& fade = Object(1).GetTransform().GetOpacity();
    fade.RemoveKeys();
    fade.SetKeyAtTime(1, 5000);
    fade.SetKeyAtTime(0, 6000);
    // Slide 1 is the fade itself. The first film still ends at 6000, so for 1600 ms the second one
    // has to begin at 4400. The keys of the fade-out must move to 4400 as well, or the two fades
    // would no longer run together.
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
        // Index 1 puts each film behind the title, and the later film in front of the earlier one,
        // over which it fades in from 4000 to 5000.
        MVObject& film = Composition().InsertChild(1, file.CreateObject());
        SetTimeSpan(film, start, start + 5000);
        for (const double time : {0, 1000}) film.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    Composition().duration = 9000;
    EXPECT_EQ(DuplicateSlide(task, session, FindSlideAtTime(ListSlides(Composition()), 4000)), LResult::Done);
    // The title begins when the fade is over, a second after its film. Its copy comes 4000 later,
    // and not 5000, because the copied film overlaps the first by the length of its fade.
    EXPECT_THAT(times(), testing::AllOf(testing::HasSubstr(" 5000-7000"), testing::HasSubstr(" 9000-11000")))
        << times();
}

TEST_F(SlideShow, TheSecondPartOfACutFilmBeginsAtOnceWhereverItIsMoved) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    std::unique_ptr<MVObject> film = MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 9000).CreateObject();
    film->SetName("фильм");
    // The first 4000 ms of the file are cut away, and with them the fade, whose keys lie at 0 and
    // 500. The flag below still says that the film fades over the last picture, so the in-point
    // has to be taken into account.
    film->inPoint = 4000;
    for (const double time : {0, 500}) film->GetTransform().GetOpacity().SetKeyAtTime(time / 500, time);
    film->GetTransform().GetOpacity().Keys()[0].flags |= kFadesOverLast;
    SetTimeSpan(Composition().InsertChild(0, std::move(film)), 12'000, 16'000);
    SetTimeSpan(*find("d"), 16'000, 20'000);
    Composition().duration = 20'000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("фильм"), SlideOf("c")), LResult::Done);
    // If the cut-off fade counted, b would be held longer under the film. Its end at 8000 is its
    // usual one.
    EXPECT_EQ(find("b")->GetEnd(), 8000) << "the film doesn't fade in over it";
}

TEST_F(SlideShow, AFilmInPlaceOfAPhotoShowsItsEndWhileTheNextOneFadesIn) {
    session.showsStoryboard = true;
    // a reaches a second past the start of b, which is the overlap for the fade of b.
    SetTimeSpan(*find("a"), 0, 5000);
    // The order matters: the cursor goes to the photo, the photo is deleted, and the gap found
    // there is filled. The edit ends with the lambda, so the deletion and the exchange are steps
    // of their own for Undo.
    const auto exchange = [this](const char* old, std::unique_ptr<MVObject> photo) {
        session.SetCurrentTime(find(old)->GetStart());
        DeleteObjects(session, {find(old)->Serial()}, "");
        MVEdit edit(session, "");
        ExchangePhoto(session, edit, *FindDeletedPhoto(session), std::move(photo)).SetName("new");
    };
    exchange("a", MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 3000).CreateObject());
    EXPECT_EQ(find("new")->duration, 3000);
    // The film has no more than 3000 ms, so the fade takes its last second and b begins at 3000 -
    // 1000.
    EXPECT_EQ(find("b")->GetStart(), 2000) << "fades in over it for a second";
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("new")->duration, 3000) << "has that second again";
    // Takes back the move alone, so the film is again the first slide with b fading in over it.
    session.Undo();
    std::unique_ptr<MVObject> photo = photo_.CreateObject();
    photo->duration = 5000;
    exchange("new", std::move(photo));
    EXPECT_EQ(find("b")->GetStart(), 5000) << "a photo lasts as long as others";
    // A photo can be held as long as needed: 5000 until b begins, and 1000 more under its fade.
    EXPECT_EQ(find("new")->duration, 6000);
}

TEST_F(SlideShow, AFilmHasItsOwnLengthBehindThePosesOfAFigure) {
    session.showsStoryboard = true;
    AddTwoPoses(*find("подпись"), 4000);
    for (const int64_t length : {9000, 1000}) {
        session.SetCurrentTime(5500);
        DeleteObjects(session, {find("b")->Serial()}, "");
        MVEdit edit(session, "");
        MVVideoSource film("/b.mp4", LMediaVideoFormat(kPhoto), length);
        // A film longer than the old photo and one shorter than it are both taken at their own
        // length. c follows at once, at 13'000 or at 5000.
        EXPECT_EQ(ExchangePhoto(session, edit, *FindDeletedPhoto(session), film.CreateObject()).duration, length);
        EXPECT_EQ(find("c")->GetStart(), 4000 + length);
        // The edit must be closed before anything is undone. Then the first Undo takes back the
        // exchange and the second one the deletion, so that b is there again for the next round.
        edit.End();
        session.Undo();
        session.Undo();
    }
}

TEST_F(SlideShow, AShorterFilmInPlaceOfTheLastPhotoFadesOutAtItsEnd) {
    session.showsStoryboard = true;
    for (const char* const name : {"слова", "песня", "титул"}) Composition().DeleteObject(*find(name));
    auto& opacity = find("d")->GetTransform().GetOpacity();
    // The comparison gives 1 at 3000 and 0 at 4000, so the photo fades out in its last second.
    for (const double time : {3000, 4000}) opacity.AddKeyAtTime(time).value = time < 4000;
    session.SetCurrentTime(find("d")->GetStart());
    DeleteObjects(session, {find("d")->Serial()}, "");
    MVEdit edit(session, "");
    MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), 3000);
    const MVObject& added = ExchangePhoto(session, edit, *FindDeletedPhoto(session), film.CreateObject());
    EXPECT_EQ(added.duration, 3000);
    // The file ends at 3000, where the photo had just begun to fade. The fade has to move forward
    // with the end and keep its length of 1000.
    EXPECT_EQ(GetFadeOut(added), 1000);
}

TEST_F(SlideShow, ATitleOfAFilmFromTheTimelineGetsNoPoses) {
    Composition().RemoveChildren();
    Composition().duration = 10'000;
    for (const int64_t start : {0, 5000}) {
        MVObject& photo = Composition().AppendChild(photo_.CreateObject());
        SetTimeSpan(photo, start, start + 5000);
        // The path changes after the first photo was made, so the second one shows another file.
        photo_.path += '+';
    }
    MVObject& title = Composition().InsertChild(0, std::make_unique<MVObjectText>("Лето"));
    SetTimeSpan(title, 0, 10'000);
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The title covers both photos, so its start is no change of the slide by itself. AddSlide
    // must not give it keys as if it were a figure with a pose on each slide.
    EXPECT_FALSE(HasSlideKeys(title)) << "a photo begins with it";
}

TEST_F(SlideShow, ASongBehindAFilmWaitsForItThoughItsOwnPhotoWasDeleted) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    const auto addSong = [&](const char* name, int64_t start, int64_t end) {
        MVObject& song = Composition().AppendChild(MVAudioSource(name, 1000, 2, 60'000).CreateObject());
        song.SetName(name);
        // The flag marks the sound as a song, so it is treated as music that belongs to slides and
        // not as narration.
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
    // The second song begins with the last photo and after the film. Once that photo is deleted,
    // the end of the film is what it has to wait for.
    addSong("second", 17'000, 22'000);
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    // PlaceNewPhoto makes room and shifts the other objects, but it doesn't insert the photo. It
    // returns the index at which that is done in the next line.
    const size_t place = PlaceNewPhoto(0);
    Composition().InsertChild(place, std::move(added_[0]));
    // The film has moved back for the new photo. A song left at its old time would begin while the
    // film is still shown.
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
    // The words last until 24'000, three seconds longer than the film.
    film.origin = words.origin = 16'000;
    session.SetCurrentTime(17'000);
    for (const int64_t length : {4000, 5000}) {  // the user may have cut it
        film.duration = length;
        MVEdit edit(session, "");
        // A caption takes its end from the picture and not from the words: 20'000 for a film cut
        // to 4000, and 21'000 for the whole one.
        EXPECT_EQ(AddObject(session, edit, std::make_unique<MVObjectText>("Свадьба")).GetEnd(), 16'000 + length);
        edit.End();
    }
    // The heading spans b and what follows, up to the end of the words. If the words held the
    // moved slide open after its film, the heading would stand over an empty picture until c
    // begins.
    Add<MVObjectText>("глава", 4000, 24'000);
    film.SetName("film");
    EXPECT_EQ(MoveSlide(task, session, SlideOf("film"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("c")->GetStart(), film.GetEnd()) << "no white below the heading" << times();
}

TEST_F(SlideShow, PhotosOverAnInterviewReturnToTheirTimesWhenItIsAsLongAsBefore) {
    session.showsStoryboard = true;
    // Once with a photo after the interview and once with the interview alone, where its end is
    // also the end of the show.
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
        // At a length of 20'000, the film ends inside the second photo (18'000 to 21'000) and
        // before the third one (24'000 to 27'000), so both have to give way and come back later.
        for (const int64_t start : {10'000, 18'000, 24'000})
            SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, start + 3000);
        Composition().InsertChild(0, std::make_unique<MVObjectText>("имя")).duration = 4000;
        const std::string before = times();
        SetObjectDuration(session, film, 20'000);
        // Makes sure that the shorter length moved something. Without this check, the test would
        // also pass if both calls did nothing.
        EXPECT_NE(times(), before);
        SetObjectDuration(session, film, 30'000);
        EXPECT_EQ(times(), before) << isAlone;
    }
}

TEST_F(SlideShow, AFilmFadesOutAlsoWhereAPhotoFadesInOverItsEnd) {
    Composition().DeleteObject(*find("c"));
    // The index is taken after the deletion of c, so the film comes directly before d in the order
    // of drawing.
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
        // The target is the index after the move. Taking c out from before d moves d down by one,
        // so the slide lands before d with one less than the index of d. Before b no correction is
        // needed, as c then moves towards the front of the show.
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf(next) - (*next == 'd')), LResult::Done);
        EXPECT_EQ(film.duration, 4000) << next;
        // Before b, the film has its own fade-out in the same second in which b fades in. Neither
        // its length nor the keys of its fade may change for that.
        EXPECT_THAT(fade.CopyKeyTimes(), testing::ElementsAre(3000, 4000)) << next;
    }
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
    // The clip has 9000 ms but is shown for 5000. It could therefore be stretched over a new photo
    // if it were taken for something that lies over the whole show.
    clip.duration = 5000;
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    const std::string before = times();
    // The added photo is deleted at once, so what remains are the changes that adding it made to
    // the other objects. There should be none: the clip and the frame belong to their own slide.
    Composition().DeleteObject(AddPhoto());
    EXPECT_EQ(times(), before);
}

// Of the inserts, one follows the other at once, and one lies over the cut between the videos.
TEST_F(SlideShow, AFilmStaysWholeBehindItsInserts) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    const auto add = [&](const char* name, int64_t start, int64_t end) {
        MVVideoSource video("/a.mp4", LMediaVideoFormat(kPhoto), 60'000);
        // Index 0 puts each new video in front, so the inserts cover the film, and Object(0) in
        // the next lines is the one just added.
        SetTimeSpan(Composition().InsertChild(0, video.CreateObject()), start, end);
        Object(0).SetName(name);
        Object(0).GetTransform().GetPosition().AddKeyAtTime(0);
    };
    add("a", 0, 12'000);
    add("b", 12'000, 16'000);
    add("c", 1000, 5000);
    add("d", 5000, 6000);
    // Slide 1 is the insert c, which grows from 4000 to 5000. The film behind it has to grow by
    // the same 1000, to 13'000, or it would run out too early after the inserts.
    EXPECT_EQ(SetSlideLength(task, session, 1, 5000), LResult::Done);
    EXPECT_EQ(find("a")->GetEnd(), 13'000);
    session.Undo();
    // This insert covers the cut at 12'000 between a and b. Deleting it must not close a gap,
    // because both videos are still there behind it.
    add("e", 10'000, 14'000);
    DeleteObjects(session, {find("e")->Serial()}, "");
    EXPECT_EQ(times(), "d 5000-6000 c 1000-5000 b 12000-16000 a 0-12000 ");
}

TEST_F(SlideShow, TheLastTitleOfAFilmStaysBeforeNewPhotos) {
    Composition().DeleteObject(*find("d"));
    opacity().DropKeys(0);
    for (const char* name : {"a", "b", "c"}) find(name)->GetTransform().GetPosition().DropKeys(0);
    MVObject& title = *find("подпись");
    // With d gone, the caption stands alone from 12'000 to 16'000 and makes the last slide by
    // itself.
    SetTimeSpan(title, 12'000, 16'000);
    for (const double time : {0, 500, 3500}) title.GetTransform().GetOpacity().AddKeyAtTime(time);
    PlaceNewPhoto();
    // The new photo begins after the caption and lasts 5000, hence 21'000. If the caption were
    // taken for one that runs along with the show, it would be stretched over the photo too.
    EXPECT_EQ(Composition().duration, 21'000);
    EXPECT_EQ(find("подпись")->GetEnd(), 16'000);
}

TEST_F(SlideShow, WhatBeganLateIsStillThereWithAShorterClip) {
    session.showsStoryboard = true;
    // Copy and Paste are run by their ids below, so the commands have to be registered first.
    session.commands.Add(ListEditCommands());
    // The caption is seen in the last second of b, from 3000 to 4000 on its slide.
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
    // The pasted clip fills the empty slide from 4000 and shortens it to 2000. At its old distance
    // from the start, the caption would begin at 7000, after the slide. It is moved into the last
    // second instead, with its length kept.
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{5000, 6000}));
}

TEST_F(SlideShow, ACaptionStaysWholeWhenItsClipWasTrimmed) {
    SetTimeSpan(*find("подпись"), 12'000, 16'000);
    // The start of an object is its origin plus its in-point, so this moves the visible start to
    // 12'800 and leaves the end at 16'000. The caption still begins at 12'000, 800 before its
    // clip.
    find("d")->inPoint += 800;  // in the timeline, its start
    find("d")->duration -= 800;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    // The 800 ms without a picture are dropped when the slide moves, and the caption loses them at
    // its start, so it has the same 3200 as the clip.
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{0, 3200}));
    EXPECT_EQ(GetTimeSpan(*find("d")), (MVTimeSpan{0, 3200}));
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("подпись 1")), (MVTimeSpan{3200, 6400}));
}

TEST_F(SlideShow, ASmallClipOnAPhotoIsPlayedAtItsPaceForAsLongAsThereIsTime) {
    session.showsStoryboard = true;
    const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
    MVObject& clip = Composition().InsertChild(0, MVVideoSource("/a.mp4", format, 4000).CreateObject());
    clip.GetTransform().GetScale().constant = {0.2, 0.2};
    const int64_t start = find("c")->GetStart();
    SetTimeSpan(clip, start, start + 4000);
    // One index serves for the whole loop, since changing the length of this slide leaves its
    // place among the others as it is.
    const size_t slide = SlideOf("c");
    std::string lengths;
    // Long and short lengths alternate, which shows that a cut clip regains its time. The file has
    // 4000 ms, so 9000 and 5000 both give 4000, while 3000 and 2000 cut it.
    for (const int length : {3000, 9000, 2000, 5000}) {
        EXPECT_EQ(SetSlideLength(task, session, slide, length), LResult::Done);
        lengths += FormatString("%d ", clip.duration);
    }
    // The slide has 5000 ms by now. At half speed the file would take 8000, so the clip is cut to
    // 5000; at normal speed it is 4000 again.
    for (const double speed : {0.5, 1.0}) {
        SetObjectSpeed(session, clip.Serial(), speed);
        lengths += FormatString("%d ", clip.duration);
    }
    EXPECT_EQ(lengths, "3000 4000 2000 4000 5000 4000 ");
}

TEST_F(SlideShow, ATransparentFilmOverPhotosIsNone) {
    session.showsStoryboard = true;
    find("a")->duration = 5000;  // until b has faded in
    const LImageFormat transparent(PixelBGRA32, 1280, 720);
    MVObject& snow =
        Composition().InsertChild(0, MVVideoSource("/снег.mov", LMediaVideoFormat(transparent), 8000).CreateObject());
    // The snow covers a and nearly the whole of b, and ends 100 ms before the cut at 8000.
    snow.duration = 7900;
    session.SetCurrentTime(6000);
    DeleteObjects(session, {snow.Serial()}, "");
    // Had the transparent film counted as the picture of a slide, deleting it would shift or
    // shorten the photos behind it. The end of a at 5000 includes the second in which b fades in.
    EXPECT_EQ(find("a")->GetEnd(), 5000) << times();
}

TEST_F(SlideShow, SubtitlesStayWithTheirPhotos) {
    auto& subtitles = Composition().InsertChild(0, std::make_unique<MVObjectText>("субтитры"));
    // One text object lies over the whole show and changes its words by keys. The operations
    // therefore have to move keys inside it, not objects.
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
    // The changes are stored as functions, so that each one runs in the loop on the same show,
    // after the previous one was undone.
    const std::function<LResult()> changes[] = {
        [&] { return DeleteSlide(task, session, 0); },    [&] { return MoveSlide(task, session, 0, 3); },
        [&] { return MoveSlide(task, session, 4, 0); },   [&] { return SetSlideLength(task, session, 0, 9000); },
        [&] { return DuplicateSlide(task, session, 1); },
    };
    for (size_t i = 0; i < std::size(changes); ++i) {
        EXPECT_EQ(changes[i](), LResult::Done);
        const auto read = [&](const char* photo, int64_t time) {
            const auto& text = *As<MVObjectText>(&Object(0));
            // Converts a time on the photo into the time of the text, so the check holds wherever
            // the photo has gone.
            return text.GetText().GetValueAtTime(text.GetLocalTime(find(photo)->GetStart() + time)).GetText();
        };
        // The first change deletes a, so it is read only where it still exists. Its time of 3999
        // is the last millisecond before the words for b would begin.
        if (find("a")) EXPECT_EQ(read("a", 3999), "a") << i;
        EXPECT_EQ(read("b", 0), "b") << i;
        // The key at 6000 is in the middle of b, so the second subtitle must keep its distance
        // from the start of the photo as well: 3999 is past its 2000.
        EXPECT_EQ(read("b", 3999), "late b") << i;
        EXPECT_EQ(read("c", 0), "c, d") << i;
        EXPECT_EQ(read("d", 0), "c, d") << i;
        session.Undo();
    }
}

TEST_F(SlideShow, ClipsInFrontOfSeveralPhotosKeepTheirLengths) {
    MVVideoSource snow("/snow.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 16'000);
    MVObject& clip = Composition().InsertChild(0, snow.CreateObject());
    // The clip covers all four photos, and a new order leaves their common length at 16'000. It
    // needs neither a cut nor a move.
    EXPECT_EQ(MoveSlide(task, session, 4, 0), LResult::Done);
    EXPECT_EQ(clip.GetStart(), 0);
    EXPECT_EQ(clip.duration, 16'000);
}

// A speaker in the corner, for example
TEST_F(SlideShow, AClipOverSeveralPhotosIsPlayedOnceAndToItsEnd) {
    MVVideoSource film("/speaker.mp4", LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 9500);
    Composition().InsertChild(0, film.CreateObject());
    // The first slide loses 1500. The speaker is not cut with it, since there is enough of the
    // show after it for the whole 9500.
    EXPECT_EQ(SetSlideLength(task, session, 0, 2500), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("speaker 0-9500"));
    session.Undo();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    // The three parts join without a gap or an overlap and last 4000, 4000 and 1500, which is the
    // whole file again.
    EXPECT_THAT(times(), testing::HasSubstr("speaker 1 4000-8000 speaker 2 8000-9500 speaker 0-4000"));
}

TEST_F(SlideShow, AShowBeginsWithItsFilmThoughTheStartOfThatWasCut) {
    for (MVObject& object : Composition().Objects()) {
        if (object.GetStart() > 0) continue;
        const bool isPhoto = object.GetName() == "a";
        object.flags |= IsSound(object) ? kIsSong : 0;
        // Cuts 3000 from the start of a, which leaves it from 3000 to 4000 with nothing before it.
        // The title and the song still begin at 0.
        object.inPoint += isPhoto ? 3000 : 0;
        object.duration -= isPhoto ? 3000 : 0;
    }
    MVKeyedValue<double>& volume = find("песня")->GetVolume();
    // The song fades out in the last second of the show, from 15'000 to 16'000.
    for (const auto& [time, value] : {std::pair{15'000, 0}, {16'000, -48}}) volume.InsertKey(value, time);
    EXPECT_EQ(starts().at(0), 3000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 5000), LResult::Done);
    // The empty 3000 at the beginning go and d gains 1000, so the show ends at 16'000 - 3000 +
    // 1000. The end of the fade has to follow it there.
    EXPECT_EQ(volume.Keys().back().time, 14'000);  // it still fades out at the end
    EXPECT_EQ(times(),
              "титул 0-14000 подпись 1500-4500 a 0-1000 b 1000-5000 c 5000-9000 d 9000-14000 слова 5000-9600 "
              "песня 0-14000 ");
}

// In the timeline, the beginning of the film was cut.
TEST_F(SlideShow, CaptionsAndWordsComeWithTheirFilmWhenTheTimeBeforeItGoes) {
    Composition().RemoveChildren();
    Composition().duration = 16'000;
    for (const char* const name : {"фото", "фильм"}) {
        // One side has to be a std::string, because comparing two character pointers would compare
        // addresses and not text.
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
    // Changing the in-point after the span was set moves the visible start from 4000 to 8000. The
    // caption and the words still begin at 4000, in the gap before the film.
    find("фильм")->inPoint = 4000;
    find("фильм")->duration = 8000;
    EXPECT_EQ(SetSlideLength(task, session, 1, 6000), LResult::Done);
    EXPECT_EQ(times(), "фото 0-4000 фильм 8000-14000 Гол 4000-14000 a 4000-7000 ") << "that time is still there";
    session.Undo();
    // The slide of the photo reaches to the film, so it lasts 8000. A length of 4000 closes the
    // gap. The film and its caption now last from 4000 to 12'000, and the words stay at the start
    // of the film instead of moving before it.
    EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
    EXPECT_EQ(times(), "фото 0-4000 фильм 4000-12000 Гол 4000-12000 a 4000-7000 ");
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    // Without the photo the film begins the show, and neither the gap nor the time of the photo
    // remains before it.
    EXPECT_EQ(times(), "фильм 0-8000 Гол 0-8000 a 0-3000 ");
}

TEST_F(SlideShow, APhotoFadesInOverTheEndOfAClipThatComesBeforeIt) {
    find("a")->duration = 5000;
    added_.push_back(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 3000).CreateObject());
    // Sets the times of the film and shifts the slides after it, and returns the index for the
    // insertion in the next line.
    const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added_, SlideOf("b"));
    const MVObject& film = Composition().InsertChild(place, std::move(added_[0]));
    EXPECT_EQ(GetTimeSpan(film), (MVTimeSpan{4000, 7000}));
    // The film lasts from 4000 to 7000. b used to fade in over the last second of a and now does
    // so over that of the film, hence 7000 - 1000.
    EXPECT_EQ(find("b")->GetStart(), 6000);
    // The film has to lie behind b, or it would hide the photo that fades in over it.
    EXPECT_LT(Composition().IndexOfChild(*find("b")), Composition().IndexOfChild(film));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(film.duration, 3000);
}

TEST_F(SlideShow, APhotoIsPushedInOverTheEndOfAClipThatComesBeforeIt) {
    // b is moved in front of everything, because a photo that is pushed in has to cover what it is
    // pushed over.
    Composition().MoveInOrder({find("b")}, Object(0), false);
    opacity().DropKeys(1000);
    // The photo slides in from the left to its place within a second. The overlap has to be found
    // from this movement, since there is no full fade any more, and the expected times equal those
    // of the test above.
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

TEST_F(SlideShow, AClipHasItsEndAgainWithoutThePhotoThatFadesInOverIt) {
    Composition().DeleteObject(*find("a"));
    // One place behind b, so that b fades in over the last second of the clip, which lasts from 0
    // to 5000.
    const size_t place = Composition().IndexOfChild(*find("b")) + 1;
    Composition().InsertChild(place, MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    Object(place).SetName("a");
    const std::string before = times();
    Add<MVObjectText>("титр", 1000, 3990);  // it ends with the slide, but for some milliseconds
    auto& captionOpacity = find("титр")->GetTransform().GetOpacity();
    for (const double time : {2490, 2990}) captionOpacity.AddKeyAtTime(time).value = time < 2990;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("a")), (MVTimeSpan{0, 5000}));
    // The caption ended at 3990, 10 ms before b came in. It counts as ending with the slide, so it
    // is extended to the regained end of the clip, and its fade moves along. The tolerance below
    // allows for those few milliseconds.
    EXPECT_EQ(find("титр")->GetEnd(), 5000);
    EXPECT_NEAR(GetFadeOut(*find("титр")), 500, 10);
    // The times to compare with were taken before this caption was added, so it has to go first.
    Composition().DeleteObject(*find("титр"));
    EXPECT_EQ(find("c")->GetStart(), 5000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(times(), before);
    session.showsStoryboard = true;
    // Once with the caption that belongs to b, which remains when the photo is deleted, and once
    // without it. The clip must get its last second back in both cases.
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

TEST_F(SlideShow, AClipHasItsEndAgainWithoutTheTitleThatComesInOverIt) {
    session.showsStoryboard = true;
    // The title comes in at 10'320 and the film ends at 11'500, so a fade of 1180 ends exactly
    // with the film. The one of 300 is over long before that.
    for (const double fade : {1180, 300}) {  // until the clip ends, or for less
        Composition().RemoveChildren();
        Composition().duration = 18'000;
        Composition().AppendChild(photo_.CreateObject()).duration = 5000;
        MVObject& film =
            Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 6500).CreateObject());
        film.origin = 5000;
        for (MVObject& picture : Composition().Objects()) picture.GetTransform().GetPosition().AddKeyAtTime(0);
        // The two parts begin together but finish fading 20 ms apart. This small difference must
        // not hide that they come in as one title.
        for (const double end : {fade, fade + 20}) {  // one fade was pasted
            MVObject& part = Composition().InsertChild(0, std::make_unique<MVObjectShape>("титр"));
            SetTimeSpan(part, 10'320, 18'000);
            part.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
            part.GetTransform().GetOpacity().SetKeyAtTime(1, end);
        }
        EXPECT_EQ(MoveSlide(task, session, SlideOf("f"), 0), LResult::Done);
        // Moved to the front, the film is no longer covered by the title and has its full 6500,
        // not the 5320 until the title began.
        EXPECT_EQ(film.duration, 6500) << times();
    }
}

TEST_F(SlideShow, AClipGetsNoLongerThanItIsUnderAFade) {
    Composition().DeleteObject(*find("a"));
    Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());  // b fades in
    // 4000 ms of this slide are seen before b comes in. The file has 5000 in all, and the last
    // 1000 are needed under the fade, so asking for more changes nothing.
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    EXPECT_EQ(find("b")->GetStart(), 4000) << "over its last second";
    EXPECT_EQ(find("a")->GetEnd(), 5000);
}

TEST_F(SlideShow, AClipIsPlayedUnderAFadeForWhichALengthWasTyped) {
    Composition().DeleteObject(*find("a"));
    Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());  // b fades in
    // In the last case, it stands still under the rest of the fade.
    for (const auto& [length, start, end] :
         {std::tuple(2000, 3000, 5000), {1500, 3500, 5000}, {1000, 4000, 5000}, {3000, 5000, 8000}}) {
        // Each length is set on the result of the one before. Up to 2000, the clip keeps its end
        // at 5000, and b begins the typed length before that. For 3000, b begins at 5000, and the
        // clip is held until 8000, when the fade is over.
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("b"), length), LResult::Done);
        EXPECT_EQ(find("b")->GetStart(), start);
        EXPECT_EQ(find("a")->GetEnd(), end);
        EXPECT_EQ(Composition().currentTime, start) << "the same slide is shown";
    }
}

TEST_F(SlideShow, SubtitlesKeepTheirTimesWhenTheirClipHasItsEndAgain) {
    Composition().DeleteObject(*find("a"));
    Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());  // b fades in
    // The second subtitle begins at 3400 and has faded in at 3800, shortly before b comes in at
    // 4000.
    for (const int64_t start : {2500, 3400}) {  // its last slide may be shorter than the fade
        Add<MVObjectText>("титр", start, 3900);
        for (const double time : {0, 400}) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(time / 400, time);
        const std::string before = times();
        EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("c")), LResult::Done);
        // Measured from the clip, since that has moved to another place in the show. The regained
        // second at its end must shift neither the subtitle nor the keys of its fade.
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
    // The subtitle fades out from 18'500 to 19'500, while the film lasts until 20'000. When b
    // follows the film, its fade takes the last second, so the two fades overlap by half a second.
    for (const double time : {3500, 4500}) fade.SetKeyAtTime((4500 - time) / 1000, time);
    // The first move puts the film before b, and the second one takes it behind c again, to its
    // old place. The subtitle must come back with its first times and keys.
    for (const char* const place : {"b", "c"})
        EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf(place)), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("титр")), (MVTimeSpan{15'000, 19'500}));
    EXPECT_THAT(fade.CopyKeyTimes(), ElementsAre(3500, 4500));
}

TEST_F(SlideShow, FadesOfASubtitleFitIntoAFasterClip) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 8000;
    MVObject& clip = Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 8000).CreateObject());
    AddPhoto();
    Add<MVObjectText>("титр", 1000, 4000);
    MVNumberParameter& fades = find("титр")->GetTransform().GetOpacity();
    // The value is 1 at 1000 and 2000 and 0 at both ends: a fade in and a fade out of a second
    // each.
    for (const double time : {0, 1000, 2000, 3000}) fades.SetKeyAtTime(time == 1000 || time == 2000, time);
    SetObjectSpeed(session, clip.Serial(), 2);
    // At double speed the subtitle has 1500 ms, less than the 2000 of its two fades. These have to
    // become shorter, and the loop below checks that they leave no slide of 300 ms or less.
    EXPECT_EQ(GetTimeSpan(*find("титр")), (MVTimeSpan{500, 2000}));
    for (const MVSlide& slide : ListSlides(Composition())) EXPECT_GT(slide.GetLength(), 300);
}

TEST_F(SlideShow, AClipIsNotPlayedBeyondItsEndThoughItsCaptionFadesOutThere) {
    Composition().DeleteObject(*find("a"));
    const size_t place = Composition().IndexOfChild(*find("b")) + 1;
    Composition().InsertChild(place, MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    Add<MVObjectText>("титр", 0, 5000);
    // The caption fades out in the last 500 ms of the file, inside the second in which b fades in
    // over the clip.
    for (const double time : {4500, 5000}) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(5000 - time, time);
    // The first move brings c directly behind the clip, and the second one restores the old order.
    // The clip must not be stretched to make room for both fades.
    for (const auto& [from, to] : {std::pair("c", "b"), {"b", "c"}}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
        EXPECT_EQ(find("a")->duration, 5000) << times();
    }
}

TEST_F(SlideShow, AClipHasItsEndAgainWithoutTheCopyThatFadedInOverIt) {
    Composition().DeleteObject(*find("b"));
    Composition().InsertChild(0, MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject()).SetName("b");
    // Brings c to the front, so that it can fade in over b, which in turn lies in front of a.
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
        // A picture that fades in takes up two slides, its fade and the rest, so the copy begins
        // two after the original. Deleting the copy has to give back the second that it covered.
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
    // d goes to the front and a to the back, so that each photo lies in front of the one over
    // which it fades.
    Composition().InsertChild(0, Composition().TakeChild(*find("d")));
    Composition().AppendChild(Composition().TakeChild(*find("a")));
    for (const char* const name : {"c", "d"}) {
        find(name)->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        find(name)->GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    const std::string before = times();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    // As the first slide, the film has nothing to fade over, but it must keep its full length so
    // that the old overlaps can return.
    EXPECT_EQ(find("c")->duration, 5000);
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("b")), LResult::Done);
    EXPECT_EQ(times(), before);
    // The fade has to survive the time in which the film was first, or it would come back with a
    // hard cut.
    EXPECT_THAT(find("c")->GetTransform().GetOpacity().CopyKeyTimes(), testing::ElementsAre(0, 1000));
}

TEST_F(SlideShow, AClipStaysCutThoughAPhotoFadedInOverItsEnd) {
    find("a")->duration = 5000;  // b fades in over it
    const size_t place = Composition().IndexOfChild(*find("c"));
    Composition().DeleteObject(*find("c"));
    MVObject& clip =
        Composition().InsertChild(place, MVVideoSource("/c.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    clip.SetName("c");
    // The file has 5000 ms, but the clip was cut to 4000. It may get back what a fade covered, yet
    // not this last second, which was cut on purpose.
    SetTimeSpan(clip, 8000, 12'000);
    // After the first move b comes behind the clip, which then ends at 8000, and fades in over its
    // last second from 7000. The second move restores the order, with b at 4000.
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
    // This film lies in front and fades out itself, from 8000 to 9000, to reveal c behind it. The
    // overlap thus belongs to the earlier picture and not to the one that follows.
    for (const double time : {0, 1000}) film.GetTransform().GetOpacity().SetKeyAtTime(1 - time / 1000, 4000 + time);
    for (const auto& [from, to] : {std::pair{"фильм", "d"}, {"фильм", "c"}}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
        // At the end of the show there is nothing to fade over, and later there is c again. The
        // length must stay at 5000 in both places, though the file has 9000.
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
    // The file has a second more than is shown. An overlap that is added and taken away again
    // could use up that second or cut another one.
    clip.duration = 6000;
    for (const char* const name : {"a", "b", "c"}) AddPhoto().SetName(name);
    for (const auto& [last, next] : {std::pair{"a", "b"}, {"b", "c"}}) {
        // Each photo lasts a second longer, and the next one fades in during that second.
        find(last)->duration += 1000;
        find(next)->GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        find(next)->GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    for (const char* const last : {"a", "b"})
        EXPECT_EQ(MoveSlide(task, session, SlideOf("0"), SlideOf(last)), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("0"), 0), LResult::Done);
    // The clip was under the fade of b, then under that of c, and is now first again. Its 6000
    // show that no round of overlaps was left in its length.
    EXPECT_EQ(clip.duration, 6000) << times();
}

TEST_F(SlideShow, AFilmWithSubtitlesThatFadeIsOnePage) {
    Composition().RemoveChildren();
    Composition().duration = 12'000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 12'000).CreateObject()).SetName("f");
    Add<MVObjectText>("титр", 1000, 5000);
    for (const double time : {0, 1000}) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    PlaceNewPhoto(0);
    // The times of the photo are set before it is inserted, so they can be read from added_. The
    // photo comes before the film and moves it as a whole: the starts and fades of subtitles are
    // no places to split it.
    EXPECT_EQ(GetTimeSpan(*added_[0]), (MVTimeSpan{0, 5000}));
    EXPECT_EQ(GetTimeSpan(*find("f")), (MVTimeSpan{5000, 17'000}));
    EXPECT_EQ(find("титр")->GetStart(), 6000);
}

TEST_F(SlideShow, DrawingsThatMoveOverAFilmHaveSlidesOfTheirOwn) {
    Composition().RemoveChildren();
    Composition().duration = 12'000;
    for (const int64_t start : {0, 4000, 8000}) {
        Add<MVObjectShape>("", start, start + 4000);
        // Each drawing grows from 1 to 2 over its whole 4000 ms. Since Add appends, start / 4000
        // is the index of the one just made.
        for (const double time : {0, 4000})
            Object(start / 4000).GetTransform().GetScale().SetKeyAtTime({1 + time / 4000, 1}, time);
    }
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 12'000).CreateObject());
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    // The film behind is continuous, but the drawings divide it into three slides. Deleting the
    // middle one leaves two, at 0 and 4000.
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000})) << times();
}

TEST_F(SlideShow, AFilmFadesOverAnotherOneThoughThatWasBehindAMagnifiedDetail) {
    Composition().RemoveChildren();
    Composition().duration = 25'000;
    // From front to back, so that b can fade in over the last second of a, from 11'000 to 12'000.
    const std::tuple<const char*, int64_t, int64_t> films[] = {
        {"c", 19'000, 25'000}, {"b", 11'000, 19'000}, {"a", 0, 12'000}};
    for (const auto& [name, start, end] : films) {
        MVVideoSource source(std::string(1, '/') + name, LMediaVideoFormat(kPhoto), end - start);
        SetTimeSpan(Composition().AppendChild(source.CreateObject()), start, end);
    }
    for (const double time : {0, 1000}) find("b")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    // The detail is a magnified, masked copy of a in front of it, and it ends at 11'000, just when
    // b begins to fade in. It must not be mistaken for the picture over which b fades.
    MVObject& detail = Composition().InsertChild(0, CloneNode(*find("a")));
    detail.duration = 11'000;
    detail.GetTransform().GetScale().constant = {2, 2};
    detail.GetMasks().AppendChild(MVMask::CreateRectangular({-0.2, -0.2, 0.4, 0.4}, ""));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    // With c between a and b, the fade of b has to lie over the last second of c.
    EXPECT_EQ(find("b")->GetStart(), find("c")->GetEnd() - 1000) << times();
}

// In the timeline, the next photo begins on a frame, and so a few milliseconds before the end of the film.
TEST_F(SlideShow, AClipThatDoesntEndOnAFrameHasItsEndAgainWithoutTheNextPhoto) {
    Composition().RemoveChildren();
    Composition().duration = 17'520;
    MVVideoSource film("/0.mp4", LMediaVideoFormat(kPhoto), 6500);
    const MVObject& clip = Composition().AppendChild(film.CreateObject());
    // The first photo begins 20 ms before the film ends at 6500. The second one is in front of it
    // and overlaps it by 1000, the length of its fade.
    for (const auto& [start, end] : {std::pair(6480, 12'520), {11'520, 17'520}})
        SetTimeSpan(Composition().InsertChild(0, photo_.CreateObject()), start, end);
    Object(0).GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    Object(0).GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    // The moves are repeated because a difference of 20 ms, gained or lost in each round, would
    // add up.
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
        EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
        EXPECT_EQ(clip.duration, 6480);
    }
}

TEST_F(SlidesTest, AWhiteSlideStaysAsLongAsTheFilmOfWhichItWasACopy) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    std::unique_ptr<MVObject> film[] = {MVVideoSource("/фильм.mp4", LMediaVideoFormat(kPhoto), 15'000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), film);
    Composition().InsertChild(0, std::move(film[0]));
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The copy is the one of the two that begins after 0. The test doesn't rely on the index at
    // which AddSlide inserted it.
    DeleteObjects(session, {Object(0).GetStart() > 0 ? Object(0).Serial() : Object(1).Serial()}, "x");
    {
        MVEdit edit(session, "x");
        AddObject(session, edit, std::make_unique<MVObjectText>("Конец"));
    }
    // The empty slide has no picture to give it a length. The text fills the 15'000 that the
    // copied film had, and the next photo follows at 30'000.
    EXPECT_EQ(GetTimeSpan(*find("Конец")), (MVTimeSpan{15'000, 30'000}));
    EXPECT_EQ(AddPhoto().GetStart(), 30'000);
}

TEST_F(SlideShow, ACaptionStaysWithItsFilmWhenTheGapBeforeThatCloses) {
    Composition().RemoveChildren();
    Composition().duration = 11'000;
    for (const MVTimeSpan& clip : {MVTimeSpan{0, 3000}, {7000, 11'000}}) {  // the beginning of the second one was cut
        MVObject& film =
            Composition().AppendChild(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 8000).CreateObject());
        // The in-point is set before the span, so that the span holds for the visible part. Set
        // afterwards, it would shift the start by 4000.
        film.inPoint = clip.start > 0 ? 4000 : 0;
        SetTimeSpan(film, RoundToInteger(clip.start), RoundToInteger(clip.end));
        // Key times are counted from the beginning of the file, so the key at the first visible
        // moment of the second film is at 4000.
        film.GetTransform().GetPosition().AddKeyAtTime(static_cast<double>(film.inPoint));
    }
    Add<MVObjectText>("подпись", 3000, 11'000);
    // The first slide reaches across the gap to 7000. With 3000 the gap is gone, the second film
    // begins at 3000, and the caption shrinks by those 4000 at its start instead of its end.
    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{3000, 7000}));
}

TEST_F(SlideShow, ASlideGetsTheLengthOfAClipThatFillsIt) {
    session.showsStoryboard = true;
    DeleteObjects(session, {find("b")->Serial()}, "");  // its caption remains
    session.SetCurrentTime(5000);
    added_.push_back(MVVideoSource("/clip.mp4", LMediaVideoFormat(kPhoto), 3000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    EXPECT_EQ(GetTimeSpan(*added_[0]), (MVTimeSpan{4000, 7000}));
    // The clip takes the start of the slide, not the cursor at 5000. Its 3000 ms replace the 4000
    // of the photo, so c begins a second earlier.
    EXPECT_EQ(find("c")->GetStart(), 7000);
}

TEST_F(SlidesTest, TheFirstOneHoldsAFilmWhosePartsEndApart) {
    Composition().RemoveChildren();
    Composition().duration = 60'000;
    // Both shapes begin at 0, but one ends at 30'000 and the other at 60'000. That end in the
    // middle must not be taken for the end of the first slide, or the new one would be put there
    // and shift the rest.
    for (const int64_t end : {30'000, 60'000})
        SetTimeSpan(Composition().AppendChild(std::make_unique<MVObjectShape>("часть")), 0, end);
    const std::string before = times();
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(times(), before);
}

// Here the picture in front is cut where a later photo comes in, so its end has to allow for the
// fade of that photo.
TEST_F(SlideShow, AnAnimationThatIsCutOffStaysUntilTheNextPhotoHasFadedIn) {
    find("c")->duration = 5000;
    for (const double time : {0, 1000}) find("d")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    MVSourceComposition balloons("шары", {16, 9}, 8000);
    // The animation ends at 12'000, exactly where d begins its fade of a second. After the slide
    // is shortened, it may end when d is fully seen, because an earlier end would show during the
    // fade.
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&balloons)), 4000, 12'000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("b") + 1, 1000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("шары")), (MVTimeSpan{4000, 11'000})) << times();
}

TEST_F(SlideShow, ADrawnSlideKeepsItsLengthThoughASmallSceneOnItGetsAnotherSpeed) {
    session.showsStoryboard = true;
    TellTale(2);
    MVSourceComposition moths("мотыльки", {16, 9}, 30'000);
    MVObject& shown = Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&moths));
    SetTimeSpan(shown, 0, 1000);
    const std::vector<double> before = starts();
    // At half speed the scene could last 2000 instead of 1000. It is a detail of a drawn slide, so
    // the slides after it must not wait for it.
    SetObjectSpeed(session, shown.Serial(), 0.5);
    EXPECT_EQ(starts(), before);
}

TEST_F(SlideShow, ACaptionOnAFilmThatFadesInStaysWithAnotherSpeed) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("b"));
    MVObject& film = Composition().AppendChild(MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject());
    film.origin = 4000;
    film.GetTransform().GetPosition().AddKeyAtTime(0);
    for (const double time : {0, 1000}) film.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    // Captions that appear when it has faded in: a short one, and one that ends with it
    SetTimeSpan(*find("подпись"), 5000, 6000);
    Composition().InsertChild(0, std::make_unique<MVObjectShape>("титры"));
    SetTimeSpan(*find("титры"), 5000, 8000);
    for (const double time : {0, 500}) find("титры")->GetTransform().GetOpacity().SetKeyAtTime(time / 500, time);
    // The fade of the film keeps its 1000 ms at either speed, so the captions still begin at 5000.
    // Their lengths follow the speed: the short one has 500 at double speed and 1000 again at the
    // normal one.
    for (const auto& [speed, length] : {std::pair(2, 500), {1, 1000}}) {
        SetObjectSpeed(session, find("b")->Serial(), speed);
        EXPECT_EQ(find("подпись")->GetStart(), 5000) << times();
        EXPECT_EQ(find("подпись")->duration, length) << times();
        EXPECT_THAT(find("титры")->GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(0, 500));
    }
}

TEST_F(SlideShow, ABlurStaysOnItsPlaceOnceItHasTheSpeedOfItsFilm) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("b"));
    MVVideoSource source("/b.mp4", LMediaVideoFormat(kPhoto), 4000);
    for (const char* const name : {"размытие", "фильм"}) {  // a part of it, and below that, all of it
        MVObject& clip = Composition().AppendChild(source.CreateObject());
        clip.SetName(name);
        // Both clips come from one file, with the same start and the same zoom from 1.5 to 1, so
        // the masked part fits exactly on the film below.
        clip.origin = 4000;
        for (const double time : {1000, 2000})
            clip.GetTransform().GetScale().SetKeyAtTime({2 - time / 2000, 2 - time / 2000}, time);
    }
    find("размытие")->GetMasks().AppendChild(MVMask::CreateRectangular({0, 0, 0.1, 0.1}, ""));
    for (const double speed : {2, 1}) {
        // The film gets its speed first, so for a moment the two differ. Once the blur has the
        // same speed, its keys must lie at 1000 and 2000 divided by that speed, which is 500 and
        // 1000 for 2. If they were adjusted twice, the blur would drift away from its place.
        for (const char* const name : {"фильм", "размытие"}) SetObjectSpeed(session, find(name)->Serial(), speed);
        EXPECT_THAT(find("размытие")->GetTransform().GetScale().CopyKeyTimes(),
                    ElementsAre(1000 / speed, 2000 / speed));
    }
}

TEST_F(SlideShow, AZoomedFilmKeepsItsStillStartWhenAnotherPhotoFadesInOverItsEnd) {
    for (const char* const name : {"a", "титул", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    MVObject& film = Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject());
    // The zoom doesn't begin with the film: for the first 1000 ms it stands still at scale 1, and
    // then it grows until the end of the file.
    for (const double time : {1000, 4000})
        film.GetTransform().GetScale().SetKeyAtTime(time > 1000 ? MVPoint{1.3, 1.3} : MVPoint{1, 1}, time);
    find("b")->duration = 5000;
    // b goes behind the others, so that c can fade in over its last second, from 8000 to 9000.
    Composition().AppendChild(Composition().TakeChild(*find("b")));
    for (const double time : {0, 1000}) find("c")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("c")->GetStart(), 3000) << times();
    // c now fades in over the film and covers its last second. The end of the zoom may be adjusted
    // to that, but the key at 1000 has to stay, or the zoom would start too early.
    EXPECT_THAT(film.GetTransform().GetScale().CopyKeyTimes(), testing::Contains(1000)) << times();
}

TEST_F(SlidesTest, ASceneLendsItsEndToWhicheverPhotoFadesInOverIt) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 5000;
    MVSourceComposition scene("", LAspectRatio{16, 9}, 5000);
    Composition().AppendChild(std::make_unique<MVObjectComposition>(&scene)).SetName("scene");
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (int i = 0; i < 2; ++i) {
        MVObject& photo = AddPhoto();
        // Starts the photo a second earlier and keeps its end, which gives it an overlap with the
        // slide before for the fade below.
        SetTimeSpan(photo, photo.GetStart() - 1000, photo.GetEnd());  // in the timeline
        for (const double time : {0, 1000}) photo.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    }
    const int64_t duration = Composition().duration;
    // Another photo now comes directly behind the scene and fades in over its end. The scene must
    // neither lose its last second nor be stretched, and since the overlaps are as many as before,
    // the length of the show stays the same.
    EXPECT_EQ(MoveSlide(task, session, ListSlides(Composition()).size() - 1, 1), LResult::Done);
    EXPECT_EQ(find("scene")->GetEnd(), 5000) << times();
    EXPECT_EQ(Composition().duration, duration);
}

}  // namespace
