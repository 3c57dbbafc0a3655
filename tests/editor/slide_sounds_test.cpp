// Words and noises of a slide show
#include <functional>

#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_drawings.h"
#include "editor/slides/slide_exchange.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_songs.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "tests/editor/slide_show.h"

namespace {

using testing::ElementsAre;

// The numbers in these tests rest on the show that the fixture sets up: photo "a" from 0, "b" from
// 4000, "c" from 8000 and "d" from 12'000 to 16'000, with "слова" at 8000-12'600 on "c" and
// "песня" below the whole show. Here "d" goes first, then one pass adds a new slide and the other
// copies "c". The undo at the end of a pass gives the second one the same show to start from.
TEST_F(SlideShow, ANewSlideHasNoWordsYetButACopyHas) {
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    for (const bool isNew : {false, true}) {
        EXPECT_EQ(isNew ? AddSlide(task, session) : DuplicateSlide(task, session, SlideOf("c")), LResult::Done);
        // The name is compared by its beginning because a copied object gets a suffix, as in
        // "слова 1". An exact match would count one sound in both passes and miss the copy.
        const auto isHeard = [](const MVObject& each) { return each.GetName().starts_with("слова"); };
        EXPECT_EQ(std::ranges::count_if(Composition().Objects(), isHeard), isNew ? 1 : 2);
        session.Undo();
    }
}

// A voice alone has to keep the slide at 4000 once its photo and its caption are gone, so four
// slides remain. Deleting slide 1 then takes that voice and closes 4000 of time: "c" comes to
// 4000, "слова" goes from 8000-12'600 to 4000-8600, and what spans the show ends at 12'000.
TEST_F(SlideShow, NewWordsKeepASlideWithoutAPhoto) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    find("подпись")->origin = 4000;
    // The deletion runs through the editor's command on a selection instead of calling
    // DeleteObject of the composition, since closing or keeping the emptied slide is the command's
    // work.
    const auto remove = [&](const char* name) {
        Composition().SelectObject(*find(name));
        session.commands.Run(session, kCmdDelete);
    };
    remove("b");
    // The voice is added after "b" is gone and before the caption goes, so that at no moment the
    // slide is without an object. In another order the slide could be closed before the words can
    // keep it.
    Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 2000).CreateObject()).origin = 4000;
    remove("подпись");
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 8000, 12'000));
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(times(), "титул 0-12000 a 0-4000 c 4000-8000 d 8000-12000 слова 4000-8600 песня 0-12000 ");
}

// Though it was made for the whole show
TEST_F(SlideShow, ASpeechOverSeveralPhotosStaysUntilTheLastOfThemIsDeleted) {
    // Eight photos of 5000 each put slides 3, 4 and 5 at 15'000-30'000. The speech lies over these
    // three at 15'000-29'000, and slide 3 is deleted three times, as the next photo moves into
    // that index each time.
    Composition().RemoveChildren();
    for (int i = 0; i < 8; ++i) {
        PlaceNewPhoto();
        Composition().InsertChild(0, std::move(added_[0]));
    }
    MVObject& speech = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 14'000).CreateObject());
    speech.flags |= kIsWords;
    SetTimeSpan(speech, 15'000, 29'000);
    const MVSerial serial = speech.Serial();
    for (int i = 0; i < 3; ++i) {
        // The speech is looked up by its serial in each pass, before the next deletion. So the
        // loop checks that it has survived one and then two deletions at its old times, and says
        // nothing of it after the third, when its last photo is gone.
        const MVObject* const left = Composition().FindObject(serial);
        ASSERT_TRUE(left) << i;
        EXPECT_EQ(GetTimeSpan(*left), (MVTimeSpan{15'000, 29'000}));
        EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
    }
}

// A speech of 12'000 lies over three photos of 5000. The copy of the first slide is put at index 1
// and deleted again. Two sounds at the end would mean that the copied speech was left behind, none
// that the original went with it.
TEST_F(SlideShow, ASpeechIsHeardOnceIfTheCopyOfItsSlideIsDeleted) {
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 3; ++i) AddPhoto();
    MVObject& speech = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 12'000).CreateObject());
    speech.flags |= kIsWords;
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(std::ranges::count_if(Composition().Objects(), IsSound), 1);
}

// The film lasts 5000 and its words 8000. As the last slide, from 5000 on, it is held until 5000 +
// 8000 = 13'000, and the caption that spans it ends there, too. Back in front, it has its own 5000
// again and the words go on over "b", so the second slide starts at 5000.
TEST_F(SlideShow, ACaptionLastsAsLongAsItsFilmWhichWaitsForWords) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectText>("подпись", 0, 5000);
    Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    AddPhoto().SetName("b");
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 8000).CreateObject()).flags |= kIsWords;
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    EXPECT_EQ(find("подпись")->GetEnd(), 13'000);
    EXPECT_EQ(Composition().duration, 13'000);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000}));
}

// The photo overlaps the film's last second, 4000-5000, while it fades in. In front it has nothing
// to fade over, and the film behind it is shown in full: 4000 + 5000 = 9000. Back behind the film,
// the overlap returns and the show lasts 8000.
TEST_F(SlideShow, AFilmThatHasItsEndAgainIsAsLongAsItsWords) {
    Composition().RemoveChildren();
    Composition().duration = 8000;
    MVObject& photo = Composition().AppendChild(photo_.CreateObject());
    SetTimeSpan(photo, 4000, 8000);
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    // Opacity rises from 0 to 1 in the first second of the photo. That second is what lies over
    // the end of the film, so the words of 5000 are as long as the film but longer than the part
    // of it that is seen alone.
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 5000).CreateObject()).flags |= kIsWords;
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    EXPECT_EQ(Composition().duration, 9000);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    EXPECT_EQ(Composition().duration, 8000);
}

// The film moves behind a photo of 5000 and lasts until its words end, at 5000 + 8000 = 13'000.
// The caption in its middle is shifted with it, 1000-3000 to 6000-8000. The one that ended with
// the film gets a new start, 9100, and still ends with it, at 13'000.
TEST_F(SlideShow, CaptionsStayWhereAFilmMovesNearItsEndThoughWordsGoOn) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectText>("имя", 1000, 3000);
    Add<MVObjectText>("конец", 4100, 5000);
    MVObject& film = Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    // Position keys divide the film into two slides. With the photo in front, they begin at 5000
    // and 9000, which is where the second and third of the three starts come from.
    for (const double time : {0, 4000}) film.GetTransform().GetPosition().AddKeyAtTime(time);
    AddPhoto().SetName("b");
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 8000).CreateObject()).flags |= kIsWords;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000, 9000}));
    EXPECT_EQ(GetTimeSpan(*find("имя")), (MVTimeSpan{6000, 8000}));
    EXPECT_EQ(GetTimeSpan(*find("конец")), (MVTimeSpan{9100, 13'000}));
    EXPECT_EQ(Composition().duration, 13'000);
}

// A row gives the song's start and length, one change, and the span it should have then. The
// song's own start decides with which slide it goes: 4000-12'000 begins with "b" and comes to
// 0-8000 when "b" is moved in front, while 0-9000 counts as music from the start and stays. Ends
// are limited by the show, as in 12'000-16'000 for the row where "b" becomes the last one.
TEST_F(SlideShow, LongSoundsStayWithTheSlideAtWhichTheyBegin) {
    const struct {
        const char* name;
        int64_t start, length;
        std::function<LResult()> change;
        int64_t newStart, newEnd;
    } sounds[] = {
        {"words for two photos", 4000, 8000, [&] { return MoveSlide(task, session, 1, 0); }, 0, 8000},
        {"long words for the first photo", 0, 7000, [&] { return MoveSlide(task, session, 0, 1); }, 4000, 11'000},
        {"from the start", 0, 9000, [&] { return MoveSlide(task, session, 0, 4); }, 0, 9000},
        {"until the end", 8000, 8000, [&] { return MoveSlide(task, session, 0, 4); }, 4000, 16'000},
        {"its photo becomes the last one", 4000, 12'000, [&] { return MoveSlide(task, session, 1, 4); }, 12'000,
         16'000},
        {"its photo is deleted", 8000, 8000, [&] { return DeleteSlide(task, session, 3); }, 8000, 12'000},
        {"so is the one before it", 8000, 8000,
         [&] {
             // Four objects are deleted at once, photos with what lies on them, so two slides
             // vanish in one step. "d" then starts at 4000 instead of 12'000, and the sound from
             // 8000 on is pulled to 4000 and ends with the show at 8000.
             std::vector<MVSerial> deleted;
             for (const char* name : {"b", "подпись", "c", "слова"}) deleted.push_back(find(name)->Serial());
             DeleteObjects(session, deleted, "");
             return LResult::Done;
         },
         4000, 8000},
    };
    // The song is found by its index only before a change, when the show is as it was set up.
    // Afterwards children may be missing in front of it, so the results are read by name.
    const auto music = [&]() -> MVObject& { return Object(7); };
    session.showsStoryboard = true;
    for (const auto& [name, start, length, change, newStart, newEnd] : sounds) {
        music().origin = start;
        music().duration = length;
        EXPECT_EQ(change(), LResult::Done);
        EXPECT_EQ(find("песня")->GetStart(), newStart) << name;
        EXPECT_EQ(find("песня")->GetEnd(), newEnd) << name;
        // The rows share one composition. Without the undo, the next row's indexes and times would
        // refer to a show that was already changed.
        session.Undo();
    }
}

// The start is that of the slide at the current time: 9000 lies on "c", so it is 8000, and 5000
// lies on "b", so it is 4000. Sounds of 21'000 and 60'000 are longer than the show of 16'000 and
// begin at 0. The duration is cut to at most 16'000.
TEST_F(SlideShow, NewWordsBeginWithTheCurrentSlide) {
    Composition().DeleteObject(*find("слова"));
    const struct {
        int64_t now, length, start;
    } sounds[] = {{9000, 3000, 8000}, {9000, 21'000, 0}, {13'000, 60'000, 0}, {5000, 11'000, 4000}, {9000, 9000, 8000}};
    for (const auto& [now, length, start] : sounds) {
        Composition().currentTime = now;
        added_.clear();
        added_.push_back(MVAudioSource("/new.wav", 1000, 1, length).CreateObject());
        // The placed sound is not appended to the composition, so the next row doesn't meet it as
        // words that are already there.
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        EXPECT_EQ(added_[0]->GetStart(), start);
        EXPECT_EQ(added_[0]->duration, std::min<int64_t>(length, 16'000));
    }
}

// One photo is held for all 26'000 of the voice. With three, "a" and "b" have 5000 each and the
// last one takes the rest, 10'000-26'000. A film of 5000 behind them starts at 15'000 and is held
// until 26'000 while it is the last. Once "d" follows, it ends at 20'000, its own length.
TEST_F(SlideShow, ATaleIsHeardToItsEndWhileItHasFewPhotos) {
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    AddPhoto().SetName("a");
    std::unique_ptr<MVObject> tale[] = {MVAudioSource("/w.wav", 1000, 1, 26'000).CreateObject()};
    // PlaceOnSlides gives an object its time span while that has no parent yet. It is moved into
    // the composition afterwards, so calls come in this order: create, place, append. The returned
    // index is used for pictures, whose place among the children matters.
    PlaceOnSlides(session.GetProject(), Composition(), tale);
    Composition().AppendChild(std::move(tale[0]));
    EXPECT_EQ(times(), "a 0-26000 w 0-26000 ");
    for (const char* const name : {"b", "c"}) AddPhoto().SetName(name);
    EXPECT_EQ(times(), "c 10000-26000 b 5000-10000 a 0-5000 w 0-26000 ");
    std::unique_ptr<MVObject> film[] = {MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject()};
    const size_t place = PlaceOnSlides(session.GetProject(), Composition(), film);
    Composition().InsertChild(place, std::move(film[0]));
    EXPECT_EQ(find("f")->GetEnd(), 26'000);
    AddPhoto().SetName("d");
    EXPECT_EQ(find("f")->GetEnd(), 20'000) << "it can't last longer in front of another";
    EXPECT_EQ(GetTimeSpan(*find("d")), (MVTimeSpan{20'000, 26'000})) << "white behind it";

    // The same voice on a single title gives another result than on a single photo: the title
    // keeps its end at 5000 and isn't stretched to 26'000.
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectText>("начало", 0, 5000);
    position(0).AddKeyAtTime(0);
    tale[0] = MVAudioSource("/w.wav", 1000, 1, 26'000).CreateObject();
    PlaceOnSlides(session.GetProject(), Composition(), tale);
    EXPECT_EQ(find("начало")->GetEnd(), 5000) << "photos will follow a title";
}

// The voice lasts 22'000 and a photo 5000. Up to four photos make 20'000 at most, so the show
// lasts 22'000. The fifth and the sixth bring it to 25'000 and 30'000. After three deletions,
// three photos are left for 15'000, and the voice again decides the end.
TEST_F(SlideShow, ANarrationFromTheTimelineIsHeardToItsEndWithFewerPhotos) {
    const auto narrate = [&](int64_t start) -> MVObject& {
        MVObject& voice = Composition().AppendChild(MVAudioSource("/рассказ.wav", 1000, 1, 22'000).CreateObject());
        voice.origin = start;
        return voice;
    };
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    const MVObject& first = narrate(0);
    for (const int64_t end : {22'000, 22'000, 22'000, 22'000, 25'000, 30'000}) {
        AddPhoto();
        EXPECT_EQ(Composition().duration, end);
    }
    for (int i = 0; i < 3; ++i) EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(GetTimeSpan(first), (MVTimeSpan{0, 22'000}));
    EXPECT_EQ(Composition().duration, 22'000);

    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 7; ++i) AddPhoto();
    // Seven photos last 35'000, and the voice starts with the third at 10'000. A deletion in front
    // pulls it 5000 forwards: it ends at 27'000 within 30'000, then at 22'000 within 25'000. With
    // four photos, 20'000 are too short and the show stays at 22'000.
    const MVObject& later = narrate(10'000);
    for (const int64_t end : {30'000, 25'000, 22'000}) {
        EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
        EXPECT_EQ(Composition().duration, end) << "it begins earlier, too";
    }
    EXPECT_EQ(GetTimeSpan(later), (MVTimeSpan{0, 22'000}));
}

// Both parts come from one recording and meet at 7000 in the show, though the recording goes on at
// 8000 in the second part. The start of an object is its origin plus its inPoint, here -1000 +
// 8000. Moving a slide must not pull the two apart or treat the missing second as a reason to
// shift one.
TEST_F(SlideShow, SoundsStayWholeThoughSomethingWasLeftOut) {
    for (const char* name : {"титул", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    MVObject& song = *find("песня");
    MVObject& rest = Composition().AppendChild(CloneNode(song));
    rest.SetName("дальше");
    song.duration = 7000;
    rest.inPoint = 8000;  // a second was left out
    rest.origin = -1000;
    rest.duration = 9000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("песня")->GetStart(), 0);
    EXPECT_EQ(find("дальше")->GetStart(), 7000);
}

// Three pieces of 3000 from one film make a scene of 9000, and a voice of 8000 goes on over their
// cuts. When the photo is moved in front, the voice has to start with the first piece, at the
// photo's end.
TEST_F(SlideShow, WordsStayWithACutFilm) {
    Composition().RemoveChildren();
    Composition().duration = 9000;
    for (int64_t i = 0; i < 3; ++i) {
        MVObject& part =
            Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 30'000).CreateObject());
        // The pieces begin at 0, 6000 and 12'000 in the film, but at 0, 3000 and 6000 in the show:
        // for i = 2, the origin of -6000 plus the inPoint of 12'000 is 6000.
        part.inPoint = 6000 * i;
        part.origin = -3000 * i;
        part.duration = 3000;
        // Key times are counted from the origin, as inPoint is. A key at the very start of the
        // piece therefore has the time inPoint and not 0.
        part.GetTransform().GetPosition().AddKeyAtTime(static_cast<double>(part.inPoint));
    }
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 8000).CreateObject());
    AddPhoto();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("photo"), 0), LResult::Done);
    EXPECT_EQ(find("w")->GetStart(), find("photo")->GetEnd()) << times();
}

// The recording lasts 18'000, but 3000 of it are used, ending where its photo does. A new photo
// behind gives room for more, and still the cut must hold. This differs from a sound that was
// shortened because the composition was empty.
TEST_F(SlideShow, WordsThatWereCutWithTheirPhotoStayCut) {
    for (const char* name : {"титул", "подпись", "слова", "песня", "b", "c", "d"})
        Composition().DeleteObject(*find(name));
    Composition().duration = 4000;
    MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 18'000).CreateObject());
    SetTimeSpan(words, 1000, 4000);
    AddPhoto();
    EXPECT_EQ(words.duration, 3000);
}

// Until they return, nothing else tells it from a narration of all photos.
TEST_F(SlideShow, ANarrationOfTheLastPhotosStaysWithThemThoughTheyWereTheFirstOnes) {
    // The voice spans "b", "c" and "d" at 4000-16'000. With "a" moved to the end, these three
    // start at 0 and so does the voice, which looks then like one that begins with the show. The
    // way back has to shift it to 4000 again.
    for (const char* name : {"титул", "подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    Composition().AppendChild(MVAudioSource("/рассказ.wav", 1000, 1, 12'000).CreateObject()).origin = 4000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("рассказ")->GetStart(), 0);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("рассказ")), (MVTimeSpan{4000, 16'000}));
}

// The title takes 0-4000 and three photos of 10'000 follow. The narration starts with "a" at 4000.
// Moving the third photo in front shifts title and narration by 10'000, to 14'000. Moving "a"
// before the title brings the narration to 0. The second and the fourth move undo the one before
// them.
TEST_F(SlideShow, ANarrationStaysBehindTheTitle) {
    Composition().RemoveChildren();
    Composition().duration = 34'000;
    Add<MVObjectText>("титул", 0, 4000);
    for (const char* const name : {"a", "b", "c"}) {
        photo_.path = photo_.name = name;
        // The span comes from the letter: "a" gives 4000-14'000, "b" 14'000-24'000 and "c"
        // 24'000-34'000, which is the duration set above.
        SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), 10'000 * (*name - 'a') + 4000,
                    10'000 * (*name - 'a') + 14'000);
    }
    Composition().AppendChild(MVAudioSource("/рассказ.wav", 1000, 1, 26'000).CreateObject()).origin = 4000;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const auto& [from, to, start] : {std::tuple(3, 0, 14'000), {0, 3, 4000}, {1, 0, 0}, {0, 1, 4000}}) {
        EXPECT_EQ(MoveSlide(task, session, from, to), LResult::Done);
        EXPECT_EQ(find("рассказ")->GetStart(), start);
    }
}

// Words of 12'000 hold a single photo of 5000, and two of them, until 12'000. Three photos last
// 15'000, longer than the words, so these no longer matter.
TEST_F(SlideShow, PhotosLastUntilWhatWasSaidBeforeThemEnds) {
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 12'000).CreateObject());
    for (const int64_t end : {12'000, 12'000, 15'000}) {
        AddPhoto();
        EXPECT_EQ(Composition().duration, end);
    }

    Composition().RemoveChildren();  // it was longer than the empty composition
    Composition().duration = kNewDuration;
    // The recording has 45'000, and its object is cut to kNewDuration because the empty
    // composition ended there. When photos come, it gets its full length back and the last photo
    // stays until 45'000.
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 45'000).CreateObject()).duration = kNewDuration;
    for (int i = 0; i < 2; ++i) AddPhoto();
    EXPECT_EQ(Composition().duration, 45'000);
    EXPECT_EQ(find("w")->duration, 45'000);
}

// The sentences end at 5000, 10'000 and 16'000, with a pause of a second before the last. Three
// photos reach 15'000 at most, so the show lasts until 16'000, and the fourth brings it to 20'000.
// The pause must not be closed by adding photos.
TEST_F(SlideShow, SentencesFromTheTimelineKeepTheirTimesWhenThereArePhotos) {
    Composition().RemoveChildren();
    Composition().duration = 20'000;
    for (const int start : {0, 5000, 11'000}) {
        // The objects take their names from the files, so times() lists them as "0", "5000" and
        // "11000", and the name in the text is the start that a sentence should keep.
        const std::string path = FormatString("/%d.wav", start);
        Composition().AppendChild(MVAudioSource(path, 1000, 1, 5000).CreateObject()).origin = start;
    }
    for (const int end : {16'000, 16'000, 16'000, 20'000}) {  // the last photo stays until all is said
        AddPhoto();
        EXPECT_EQ(Composition().duration, end);
        EXPECT_THAT(times(), testing::HasSubstr("0 0-5000 5000 5000-10000 11000 11000-16000"));
    }
}

// The flags mark these as words recorded one after another, which get a photo each. In the second
// show they end at 4000, 8000 and 12'000: two photos reach 10'000, the third sentence is being
// said then, and the show lasts until 12'000. Three photos make it 15'000.
TEST_F(SlideShow, PhotosDontWaitForSentencesThatWillGetOthers) {
    const struct {
        std::vector<int64_t> sentences, ends;  // how long they are, and the show with each new photo
    } shows[] = {
        {{5000, 5000, 5000}, {5000, 10'000, 15'000}},
        {{4000, 4000, 4000}, {5000, 12'000, 15'000}},  // only the one that is said then is heard to its end
        {{12'000, 3000}, {5000, 15'000, 15'000}},      // each has a photo
    };
    for (const auto& [sentences, ends] : shows) {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        int64_t start = 0;
        for (const int64_t length : sentences) {
            MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, length).CreateObject());
            // The first sentence has kIsWords alone, the later ones also kFollowsWords. The flags
            // have to be set before the next line, where std::exchange returns the old start as
            // origin and moves it on by the length.
            words.flags |= kIsWords | (start > 0 ? kFollowsWords : 0);
            words.origin = std::exchange(start, start + length);
        }
        for (const int64_t end : ends) {
            AddPhoto();
            EXPECT_EQ(Composition().duration, end);
        }
    }
}

// The voice ends at 14'000, before the end of the show at 16'000. Without "c" the photos would end
// at 12'000 and cut 2000 of it off, so "d", now from 8000, lasts 6000 instead of 4000.
TEST_F(SlideShow, AShortNarrationOfAllPhotosIsHeardToItsEndWithFewerOfThem) {
    for (const char* name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    Composition().AppendChild(MVAudioSource("/рассказ.wav", 1000, 1, 14'000).CreateObject());
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("рассказ")), (MVTimeSpan{0, 14'000}));
    EXPECT_EQ(GetTimeSpan(*find("d")), (MVTimeSpan{8000, 14'000}));
}

// A voice of 4000 from 1000 or 2600 on reaches over the start of "b" at 4000. Behind "b", it
// starts at 4000 + start and ends at 8000 + start, inside of "c", so "слова" waits for it until
// then. After the way back, both have their old starts.
TEST_F(SlideShow, VoicesFromTheTimelineAreNotHeardTogetherAfterAMove) {
    for (const char* name : {"титул", "подпись", "песня"}) Composition().DeleteObject(*find(name));
    MVObject& voice = Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 4000).CreateObject());
    for (const int64_t start : {1000, 2600}) {
        voice.origin = start;  // it goes on over the next photo
        EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
        EXPECT_EQ(voice.GetStart(), 4000 + start);
        EXPECT_EQ(find("слова")->GetStart(), 8000 + start);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), 0), LResult::Done);
        EXPECT_EQ(voice.GetStart(), start) << "the pause before it stays";
        EXPECT_EQ(find("слова")->GetStart(), 8000);
    }
}

// It ends in silence, over the start of the next one.
TEST_F(SlideShow, AVoiceOverTwoPhotosIsHeardAloneWhereTheyAreMovedApart) {
    for (const char* name : {"титул", "подпись", "песня"}) Composition().DeleteObject(*find(name));
    // The voice ends at 8100, 100 after "слова" begins at 8000, and that short overlap is allowed.
    // With "c" directly behind "a", "слова" would begin about 4000 into the voice, so there it has
    // to wait for its end.
    Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 8100).CreateObject()).origin = 0;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_GE(find("слова")->GetStart(), find("голос")->GetEnd()) << times();
}

// The voice lies at 4000-7900 on "b". With "b" at 3100, "c" starts at 7100 and "слова" waits until
// 7900, ending at 10'900 within "c". With 2500, "c" starts at 6500 and would end at 10'500, so it
// is held until 10'900. With 4000 nothing has to wait and both start at 8000.
TEST_F(SlideShow, AVoiceWaitsForTheOneOverAPhotoThatGetsShorter) {
    for (const char* name : {"титул", "подпись", "песня"}) Composition().DeleteObject(*find(name));
    Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 3900).CreateObject()).origin = 4000;
    find("слова")->duration = 3000;
    opacity().ReplaceKeys({});
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("b"), 3100), LResult::Done);
    EXPECT_EQ(find("слова")->GetStart(), 7900) << "there is room on its photo";
    EXPECT_EQ(GetTimeSpan(*find("c")), (MVTimeSpan{7100, 11'100}));
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("b"), 2500), LResult::Done);
    EXPECT_EQ(find("слова")->GetStart(), 7900);
    EXPECT_EQ(GetTimeSpan(*find("c")), (MVTimeSpan{6500, 10'900})) << "it lasts until they end";
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("b"), 4000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("c")), (MVTimeSpan{8000, 12'000}));
    EXPECT_EQ(find("слова")->GetStart(), 8000);
}

// "b" consists of two slides: the second in which it fades in, from 4000, and the rest. The noise
// is 500 behind the start of the rest. If the first part lasts 2500, the rest starts at 6500 and
// the noise at 7000, which is 4500 + 2500. With 1000 again, it is back at 5500.
TEST_F(SlideShow, ANoiseGoesAlongWithThePartOfItsPhotoThatComesLater) {
    Composition().AppendChild(MVAudioSource("/удар.wav", 1000, 1, 800).CreateObject()).origin = 5500;
    for (const double length : {2500, 1000}) {  // of the part before
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("b"), length), LResult::Done);
        EXPECT_EQ(find("удар")->GetStart(), 4500 + length);
    }
}

// Both were cut together in the timeline, without the pauses. One recording may be somewhat longer than the other.
TEST_F(SlideShow, TheVoiceOfAFilmIsCutWithItsParts) {
    // Film and voice have the same cuts, at 0, 10'000 and 20'000 of their files, and go side by
    // side in pieces of 5000. A voice piece is shorter or longer than its film piece by rest, so
    // with -120 and -300 neighbouring voice pieces overlap. The overlap must not make them wait
    // for each other.
    MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), 60'000);
    for (const int rest : {0, 120, -120, -300}) {
        Composition().RemoveChildren();
        MVAudioSource voice("/v.wav", 1000, 1, 60'000 - rest);
        for (const int part : {0, 1, 2}) {
            for (MVMediaSource* const source :
                 {static_cast<MVMediaSource*>(&voice), static_cast<MVMediaSource*>(&film)}) {
                MVObject& object = Composition().AppendChild(source->CreateObject());
                object.inPoint = 10'000 * part;
                // inPoint is set before the time span, because the start depends on origin and
                // inPoint together. Changing inPoint afterwards would shift the piece.
                SetTimeSpan(object, 5000 * part, 5000 * part + 5000 - (source == &voice ? rest : 0));
                if (source == &film) object.GetTransform().GetPosition().AddKeyAtTime(10'000 * part);
            }
        }
        const std::string before = times();
        EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
        // The middle slide goes from 5000 to 3000 and its voice is cut by the same 2000. For a
        // rest of 120, the voice pieces end at 4880, 7880 and 12'880. Setting 5000 again must
        // restore the text that was kept before.
        EXPECT_EQ(times(), FormatString("v 0-%d f 0-5000 v 5000-%d f 5000-8000 v 8000-%d f 8000-13000 ", 5000 - rest,
                                        8000 - rest, 13'000 - rest));
        EXPECT_EQ(SetSlideLength(task, session, 1, 5000), LResult::Done);
        EXPECT_EQ(times(), before);
    }
}

// Their ends are silent.
TEST_F(SlideShow, PartsOfAVoiceThatLastLongerThanThoseOfItsFilmStayWithThem) {
    // A voice piece lasts 5320 and reaches 320 over the next one. Children alternate, voice at
    // even indexes and its film at the following odd one, so the loop at the end compares
    // neighbours: both must still start together after the move.
    MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), 60'000);
    MVAudioSource voice("/v.wav", 1000, 1, 60'320);
    for (const size_t moved : {3, 4}) {
        Composition().RemoveChildren();
        Composition().duration = 25'000;
        for (int part = 0; part < 5; ++part) {
            for (MVMediaSource* const source :
                 {static_cast<MVMediaSource*>(&voice), static_cast<MVMediaSource*>(&film)}) {
                MVObject& object = Composition().AppendChild(source->CreateObject());
                object.inPoint = 10'000 * part;
                SetTimeSpan(object, 5000 * part, 5000 * part + 5000 + (source == &voice ? 320 : 0));
                if (source == &film) object.GetTransform().GetPosition().AddKeyAtTime(10'000 * part);
            }
        }
        EXPECT_EQ(MoveSlide(task, session, moved, 1), LResult::Done);
        for (size_t i = 0; i < 10; i += 2) EXPECT_EQ(Object(i).GetStart(), Object(i + 1).GetStart()) << times();
    }
}

// Cut into equal parts, some of them are as far from each other as those of the film.
TEST_F(SlideShow, WordsThatWereCutOffStaySoThoughTheirPartOfAFilmGetsLonger) {
    // The middle slide is typed longer, to 8000, though the voice piece on it was cut at 5000. The
    // film piece goes on to 13'000, the voice ends at 10'000 as before, and the last pair moves to
    // 13'000 together.
    for (const bool isShort : {false, true}) {
        Composition().RemoveChildren();
        MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), 60'000);
        MVAudioSource voice("/v.wav", 1000, 1, isShort ? 28'000 : 60'000);
        // A row holds the film's inPoint and then the voice's; the comparison with &voice serves
        // as the column. In the short case film and voice are 10'000 apart in all rows, as if cut
        // together. In the other one the last pair is 25'000 apart.
        const int64_t parts[][2] = {{10'000, 0}, {20'000, 10'000}, {isShort ? 30'000 : 45'000, 20'000}};
        for (int i = 0; i < 3; ++i) {
            for (MVMediaSource* const source :
                 {static_cast<MVMediaSource*>(&voice), static_cast<MVMediaSource*>(&film)}) {
                MVObject& object = Composition().AppendChild(source->CreateObject());
                object.inPoint = parts[i][source == &voice];
                SetTimeSpan(object, 5000 * i, 5000 * i + 5000);
                if (source == &film) object.GetTransform().GetPosition().AddKeyAtTime(parts[i][0]);
            }
        }
        Composition().duration = 15'000;
        EXPECT_EQ(SetSlideLength(task, session, 1, 8000), LResult::Done);
        EXPECT_EQ(times(), "v 0-5000 f 0-5000 v 5000-10000 f 5000-13000 v 13000-18000 f 13000-18000 ");
    }
}

// "b" starts at 4000, and three sentences of 4000 on it have a pause of 1000 between them. They
// fit into 15'000 but not into 8000, where the last is pushed behind. When the length is typed
// again, the pauses and starts must come back, so the text of all times is compared.
TEST_F(SlideShow, SentencesHaveTheirTimesAgainWithTheLengthOfTheirPhoto) {
    for (const char* name : {"титул", "подпись", "песня", "слова"}) Composition().DeleteObject(*find(name));
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("b"), 15'000), LResult::Done);
    for (const int64_t start : {4500, 9500, 14'500})
        Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 4000).CreateObject()).origin = start;
    const std::string before = times();
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("b"), 8000), LResult::Done);  // the last one is heard behind it
    // This call stands between the shorter and the restored length, so the old times of the
    // sentences have to outlast it.
    EditInTimeline();
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("b"), 15'000), LResult::Done);
    EXPECT_EQ(times(), before);
}

// "c" lasts from 8000 to 19'000 and "ещё" is said on it at 16'000. With 6000, "c" ends at 14'000,
// the end of the sentence before it comes at 14'700, and "ещё" is heard on "d". When "c" is moved
// in front, it must not be pulled before the start of "d".
TEST_F(SlideShow, ASentenceThatIsHeardBehindItsPhotoStaysThereIfThatIsMovedAway) {
    for (const char* name : {"титул", "подпись", "песня", "слова"}) Composition().DeleteObject(*find(name));
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 11'000), LResult::Done);
    const auto say = [&](const char* name, int64_t start, int length) {
        MVObject& voice = Composition().AppendChild(MVAudioSource(name, 1000, 1, length).CreateObject());
        voice.SetName(name);
        voice.origin = start;
    };
    say("об a", 200, 3500);
    say("о c", 8200, 6500);
    say("ещё", 16'000, 2000);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 6000), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_GE(find("ещё")->GetStart(), find("d")->GetStart()) << times();
}

// The first voice ends at 9500, on "c". "слова" has 4600 and starts at 10'000 or 10'500, so that
// it is heard longer on "d" than on "c" and isn't deleted with "c". It would shift by 4000 to 6000
// or 6500, into the first voice, and therefore starts at 9500.
TEST_F(SlideShow, AVoiceThatBeginsBeforeItsPhotoWaitsForTheLastOne) {
    for (const char* name : {"титул", "подпись", "песня"}) Composition().DeleteObject(*find(name));
    Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 4000).CreateObject()).origin = 5500;
    for (const int64_t start : {10'000, 10'500}) {  // mostly heard on the last photo
        find("слова")->origin = start;
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
        EXPECT_EQ(find("слова")->GetStart(), 9500);
        session.Undo();
    }
}

// The photo starts 200 later than the words that belong to it. Moving "d" leaves both alone.
// Moving "a" to the end must keep this distance, so the words are there 200 before their photo.
TEST_F(SlideShow, WordsGoWithTheFirstPhotoThoughThatBeginsSomewhatLater) {
    SetTimeSpan(*find("слова"), 0, 3000);
    find("a")->inPoint = 200;  // in the timeline, its start was pulled
    SetTimeSpan(*find("a"), 200, 4000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("слова")->GetStart(), 0);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("слова")->GetStart(), find("a")->GetStart() - 200);
}

// "c" now begins at 8200 and "слова" still at 8000, 200 before it. The old words must be found
// although they don't begin within the photo, as the new ones have to start at their end, 12'600.
TEST_F(SlideShow, NewWordsFollowThoseThatBeganBeforeTheirPhoto) {
    find("c")->inPoint = 200;  // in the timeline, its start was pulled
    SetTimeSpan(*find("c"), 8200, 12'000);
    Say("ещё", "c", 1000);
    EXPECT_EQ(find("ещё")->GetStart(), find("слова")->GetEnd()) << times();
}

// The voice begins at 2600, which is 1400 before "b", and ends at 7400, where "слова" starts 600
// before "c". With "b" in front, the voice can't begin before 0, so it ends at 4800 and "слова"
// waits until then. The way back needs the lost 1400 and 600 again.
TEST_F(SlideShow, AVoiceBeginsBeforeItsPhotoAgainAfterThatWasTheFirstOne) {
    for (const char* name : {"титул", "подпись", "d", "песня"}) Composition().DeleteObject(*find(name));
    Composition().duration = 12'000;
    opacity().ReplaceKeys({});
    find("слова")->origin = 7400;
    Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 4800).CreateObject()).origin = 2600;
    EXPECT_EQ(MoveSlide(task, session, 0, 2), LResult::Done);
    EXPECT_EQ(find("голос")->GetStart(), 0);
    EXPECT_EQ(find("слова")->GetStart(), 4800) << "two voices at once";
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    EXPECT_EQ(find("голос")->GetStart(), 2600);
    EXPECT_EQ(find("слова")->GetStart(), 7400);
}

// "слова" goes on over "d", and so would the original over the copy of its own slide. With 4600,
// the copy of the words has to wait. With 4100, an overlap of up to 100 is accepted. Once "c" is
// cut to 2500, the copy waits for the full end.
TEST_F(SlideShow, AVoiceIsNotHeardTogetherWithItsCopy) {
    for (const char* name : {"титул", "подпись", "песня"}) Composition().DeleteObject(*find(name));
    for (const int64_t length : {4600, 4100}) {  // the latter ends in silence, and may go on over the copy
        find("слова")->duration = length;
        EXPECT_EQ(DuplicateSlide(task, session, SlideOf("c")), LResult::Done);
        EXPECT_GE(find("слова 1")->GetStart(), find("слова")->GetEnd() - 100);
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 2500), LResult::Done);
        EXPECT_GE(find("слова 1")->GetStart(), find("слова")->GetEnd());
        UndoAll();
    }
}

// On "c" at 9000 there is a voice until 12'600 already, so new words start there and "c" is made
// longer to hold them to their end. For the photo before, it is the other way round: the new words
// come first, and "слова" has to start after them.
TEST_F(SlideShow, NewWordsFollowAVoiceFromTheTimeline) {
    session.SetCurrentTime(9000);
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, 3000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    EXPECT_EQ(words[0]->GetStart(), find("слова")->GetEnd());
    EXPECT_GE(find("c")->GetEnd(), words[0]->GetEnd());
    session.SetCurrentTime(5000);  // on the photo before
    // The first words were not appended, so replacing them removes them from the test. The second
    // check concerns "слова" and the new words of 6000 alone.
    words[0] = MVAudioSource("/w.wav", 1000, 1, 6000).CreateObject();
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    EXPECT_GE(find("слова")->GetStart(), words[0]->GetEnd());
}

// The number of channels decides how an equal sound is treated. At 7600 over two photos of 5000,
// one channel makes it a voice that follows its photo to 5000, while two channels make it music
// that stays at 0.
TEST_F(SlideShow, AVoiceHasASingleChannel) {
    const auto addPhotos = [&](int count) {
        for (int i = 0; i < count; ++i) {
            const size_t place = PlaceNewPhoto();
            Composition().InsertChild(place, std::move(added_[0]));
        }
        session.SetCurrentTime(0);
    };
    const auto addSound = [&](int channels, int64_t length) -> MVObject& {
        added_.clear();
        added_.push_back(MVAudioSource("/new.wav", 1000, static_cast<uint8_t>(channels), length).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        return Composition().AppendChild(std::move(added_[0]));
    };
    for (const int channels : {1, 2}) {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        addPhotos(2);
        // A sound is placed with the current time at 0, which addPhotos has reset. Otherwise it
        // could begin with the second photo, and the move would say nothing about the channels.
        const MVObject& sound = addSound(channels, 7600);  // on nearly both photos
        EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
        EXPECT_EQ(sound.GetStart(), channels == 1 ? 5000 : 0);

        Composition().DeleteObject(sound);
        addPhotos(6);
        for (const bool isSong : {true, false}) {
            // Something else is heard from 0 already, either a song of 90'000 or words of 3000.
            // With eight photos, 28'000 fit behind 5000, so a voice stays at the chosen slide.
            // With two channels the result is 0 in both cases.
            const MVObject& other = isSong ? addSound(2, 90'000) : addSound(1, 3000);
            session.SetCurrentTime(5000);
            const MVObject& added = addSound(channels, 28'000);
            EXPECT_EQ(added.GetStart(), channels == 1 ? 5000 : 0) << (isSong ? "with music" : "behind other words");
            Composition().DeleteObject(added);
            Composition().DeleteObject(other);
            session.SetCurrentTime(0);
        }
    }
}

// The voice starts with "b" at 4000 and ends at 15'500, within the show. Without "c" the photos
// would end at 12'000. The voice keeps its start, and the show lasts until 15'500.
TEST_F(SlideShow, AVoiceOverSeveralPhotosIsHeardToItsEndWithoutOneOfThem) {
    for (const char* name : {"подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    session.SetCurrentTime(4000);
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/голос.wav", 1000, 1, 11'500).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    Composition().AppendChild(std::move(words[0]));
    EXPECT_EQ(Composition().duration, 16'000);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("голос")->GetStart(), 4000);
    EXPECT_EQ(Composition().duration, 15'500);
}

// Two voices of 14'000 follow each other on the first slide and need 28'000, though the film under
// them has 7000 and a later one 6000. This total must hold while the film is deleted, the photo
// behind goes, another film fills the slide, and that is copied, deleted and pasted.
TEST_F(SlideShow, VoicesAreHeardToTheirEndThoughTheirFilmIsShorter) {
    const auto say = [&](int64_t length) {
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/голос.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0]));
    };
    const auto addFilm = [&](int64_t length) {
        std::unique_ptr<MVObject> film[] = {
            MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), length).CreateObject()};
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), film);
        Composition().InsertChild(place, std::move(film[0])).SetName("фильм");
    };
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    addFilm(7000);
    const size_t place = PlaceNewPhoto();
    Composition().InsertChild(place, std::move(added_[0]));
    session.SetCurrentTime(0);
    for (int i = 0; i < 2; ++i) say(14'000);
    EXPECT_EQ(Composition().duration, 28'000);

    DeleteObjects(session, {find("фильм")->Serial()}, "");
    // With the film deleted, the words alone are a slide, and the photo is the one at index 1. Its
    // deletion leaves the words as the single slide, which the next film has to fill from 0.
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    addFilm(6000);  // fills the slide on which the words are left
    EXPECT_EQ(find("фильм")->GetStart(), 0);
    EXPECT_EQ(Composition().duration, 28'000);

    session.commands.Add(ListEditCommands());
    Composition().SelectObject(*find("фильм"));
    for (const int command : {kCmdCopy, kCmdDelete, kCmdPaste}) session.commands.Run(session, command);
    EXPECT_EQ(Composition().duration, 28'000);
}

// The film has 7000 of its own, and words of 10'000 and 1000 hold it until 11'000. Its fade has to
// move to the last second there and back to 6000-7000 once a photo follows. In one pass the fade
// is made before the words, in the other between them, when the film ends at 10'000.
TEST_F(SlideShow, AFilmFadesOutAtItsEndThoughItWaitsForWords) {
    const auto fadeOut = [this] {
        const auto end = static_cast<double>(find("f")->GetEnd());
        // The two values give the times: opacity 1 is set a second before the end and opacity 0 at
        // the end.
        for (const int opacity : {1, 0})
            find("f")->GetTransform().GetOpacity().SetKeyAtTime(opacity, end - 1000 * opacity);
    };
    for (const bool fadesFirst : {true, false}) {
        Composition().RemoveChildren();
        Composition().duration = 7000;
        Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject());
        if (fadesFirst) fadeOut();
        Add<MVObjectText>("титр", 0, 7000);
        for (const int64_t length : {10'000, 1000}) {
            std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
            PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
            Composition().AppendChild(std::move(words[0]));
            if (!fadesFirst && length > 1000) fadeOut();
        }
        EXPECT_EQ(find("титр")->GetEnd(), 11'000);
        // A superset is asked for, so that further keys, such as one at the start, don't matter.
        EXPECT_THAT(find("f")->GetTransform().GetOpacity().CopyKeyTimes(), testing::IsSupersetOf({10'000.0, 11'000.0}));
        const MVObject& photo = AddPhoto();
        EXPECT_EQ(photo.GetStart(), 7000) << fadesFirst;
        EXPECT_THAT(find("f")->GetTransform().GetOpacity().CopyKeyTimes(), testing::IsSupersetOf({6000.0, 7000.0}));
        EXPECT_EQ(find("f")->GetEnd(), 7000) << fadesFirst;
        EXPECT_EQ(find("титр")->GetEnd(), 7000) << fadesFirst;
    }
}

// The words start on the second photo at 5000 and end at 13'000, so that photo lasts until then
// and the film with its own sound comes after. The copy of the first photo adds 5000 in front of
// all this, hence 18'000.
TEST_F(SlideShow, WordsEndBeforeAFilmThoughTheyAreSolo) {
    Composition().RemoveChildren();
    AddPhoto();
    AddPhoto();
    MVVideoSource source("/f.mp4", LMediaVideoFormat(kPhoto), 5000);
    // The film gets a sound of its own here. Without one, nothing would speak against words going
    // on over its start.
    source.sound = std::make_unique<MVAudioSource>("/f.mp4", 1000, 2, 5000);
    AddMedia(source.CreateObject());
    session.SetCurrentTime(6000);
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, 8000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    Composition().AppendChild(std::move(words[0])).flags |= MVObject::Solo;
    EXPECT_EQ(find("f")->GetStart(), 13'000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(find("f")->GetStart(), 18'000);
}

// Who cuts it doesn't think of them.
TEST_F(SlideShow, WordsWaitForThoseAboutAFilmThatWasCut) {
    // Words of 4000 are on the film and on the photo behind it. When the film is cut to 2000, the
    // photo comes to 2000, but the words about it wait until the others end at 4000.
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    AddPhoto();
    for (const char* const name : {"/о фильме.wav", "/о фото.wav"}) {
        MVObject& words = Composition().AppendChild(MVAudioSource(name, 1000, 1, 4000).CreateObject());
        words.flags |= kIsWords;
        words.origin = words.GetName() == "о фото" ? 5000 : 0;
    }
    EXPECT_EQ(SetSlideLength(task, session, 0, 2000), LResult::Done);
    EXPECT_EQ(find("f")->duration, 2000);
    EXPECT_EQ(find("о фото")->GetStart(), 4000);
    session.Undo();

    // Those on the film behind that wait, and so do the next ones.
    std::unique_ptr<MVObject> film = MVVideoSource("/g.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject();
    // A second film now lies between the first one and the photo, and the three have a voice each.
    // With the first at 2000, "о фото" waits on the second film until 4000 and ends at 9000. The
    // last words would start with the photo at 7000, so the wait has to be handed on to them.
    film->origin = 5000;
    film->GetTransform().GetPosition().AddKeyAtTime(0);
    find("photo")->origin = 10'000;
    Composition().duration = 15'000;
    Composition().AppendChild(std::move(film));
    MVObject& last = Composition().AppendChild(MVAudioSource("/c.wav", 1000, 1, 4000).CreateObject());
    last.flags |= kIsWords;
    last.origin = 10'000;
    find("о фото")->duration = 5000;
    EXPECT_EQ(SetSlideLength(task, session, 0, 2000), LResult::Done);
    EXPECT_GE(last.GetStart(), find("о фото")->GetEnd()) << times();
}

// Four sentences are recorded, in turns on the first and on the second film. The second one ends
// up at 5000, the start of its film, and lasts until 13'000. The fourth belongs to the same film
// and has to begin at that end, not at the start or the end of the film.
TEST_F(SlideShow, ASentenceFollowsThoseOnItsFilmThoughTheseNoLongerWait) {
    Composition().RemoveChildren();
    Composition().duration = 10'000;
    for (const int64_t start : {0, 5000})
        Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject()).origin =
            start;
    AddPhoto();
    std::vector<MVObject*> said;
    for (const auto& [time, length] : {std::pair{0, 6000}, {5000, 8000}, {0, 4000}, {5000, 1600}}) {
        session.SetCurrentTime(time);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        said.push_back(&Composition().AppendChild(std::move(words[0])));
    }
    EXPECT_EQ(said[1]->GetStart(), 5000);
    EXPECT_EQ(said[3]->GetStart(), said[1]->GetEnd());
}

// The film and its caption fade out at 6000-7000, and words of 7500 hold both for 500 more. At
// double speed the film plays for 3500 but stays until 7500 because of the words, so the fades
// have to lie at 6500-7500 in both.
TEST_F(SlideShow, AFasterFilmFadesOutAtItsEndThoughItWaitsForWords) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 7000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject());
    Add<MVObjectText>("титр", 0, 7000);
    for (const char* const name : {"f", "титр"}) {
        // One formula gives both values of the fade: 7 - 6000 / 1000 is 1 and 7 - 7000 / 1000 is
        // 0.
        for (const double time : {6000, 7000})
            find(name)->GetTransform().GetOpacity().SetKeyAtTime(7 - time / 1000, time);
    }
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, 7500).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    Composition().AppendChild(std::move(words[0]));
    SetObjectSpeed(session, find("f")->Serial(), 2);
    for (const char* const name : {"f", "титр"}) {
        EXPECT_EQ(find(name)->GetEnd(), 7500);
        EXPECT_THAT(find(name)->GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(6500, 7500)) << name;
    }
    EXPECT_EQ(find("f")->GetPlayedDuration(), 3500);
}

// The voice has a pause of 1500 behind the start of its photo at 7000. Words of 12'000 on the film
// push it to 12'000. When they are deleted it must return to 8500, pause included, and not to the
// start of the photo.
TEST_F(SlideShow, AVoiceThatHasWaitedForWordsBeginsAfterItsOwnPauseWithoutThem) {
    Composition().RemoveChildren();
    Composition().duration = 7000;
    MVObject& film = Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject());
    film.GetTransform().GetPosition().AddKeyAtTime(0);
    AddPhoto();
    MVObject& voice = Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 3000).CreateObject());
    voice.origin = 8500;
    session.showsStoryboard = true;
    session.SetCurrentTime(0);
    added_.push_back(MVAudioSource("/w.wav", 1000, 1, 12'000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_, {}, true);
    const MVSerial words = Composition().AppendChild(std::move(added_[0])).Serial();
    EXPECT_EQ(voice.GetStart(), 12'000);
    DeleteObjects(session, {words}, "");
    EXPECT_EQ(voice.GetStart(), 8500);
}

// The first words are on the photo at 7000. Then 11'000 on the film push them to 11'000-12'000.
// The third words are meant for the same photo and must line up behind them, at 12'000-15'500, so
// the next photo can't start before 15'500.
TEST_F(SlideShow, FurtherWordsWaitWithThoseOnTheirPhoto) {
    Composition().RemoveChildren();
    Composition().duration = 7000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject());
    for (int i = 0; i < 2; ++i) AddPhoto();
    std::vector<MVObject*> said;
    for (const auto& [time, length] : {std::pair{7000, 1000}, {0, 11'000}, {7000, 3500}}) {
        session.SetCurrentTime(time);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        said.push_back(&Composition().AppendChild(std::move(words[0])));
    }
    EXPECT_EQ(said[0]->GetStart(), 11'000);
    EXPECT_EQ(said[2]->GetStart(), 12'000);
    EXPECT_GE(starts()[2], 15'500) << "they are heard with it to their end";
}

// Words of 14'500 on the first film run over the second one and into the photo at 11'000, whose
// own words wait until 14'500. Narrating the short film in between as well must not change that.
TEST_F(SlideShow, WordsGoOnWaitingThoughAShortFilmBeforeThemIsNarrated) {
    Composition().RemoveChildren();
    Composition().duration = 11'000;
    for (const auto& [start, length] : {std::pair{0, 7000}, {7000, 4000}}) {
        MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), length);
        Composition().AppendChild(film.CreateObject()).origin = start;
    }
    AddPhoto();
    std::vector<MVObject*> said;
    for (const auto& [time, length] : {std::pair{0, 14'500}, {11'000, 4000}, {7000, 3000}}) {
        session.SetCurrentTime(time);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        said.push_back(&Composition().AppendChild(std::move(words[0])));
        // The check needs the second words, so it is skipped in the first pass and holds after the
        // second and after the third.
        if (said.size() > 1) EXPECT_EQ(said[1]->GetStart(), 14'500);
    }
}

// Words of 8000 hold the first photo longer, and the second photo has words from its start. These
// are then moved by 1000 to make a pause. A photo added at the end must start 5000 behind the last
// one and change neither the other starts nor the pause.
TEST_F(SlideShow, APauseBeforeWordsStaysBehindALongerPhoto) {
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (int i = 0; i < 3; ++i) AddPhoto();
    std::vector<MVObject*> said;
    for (const auto& [time, length] : {std::pair{0, 8000}, {8000, 2000}}) {
        session.SetCurrentTime(time);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        said.push_back(&Composition().AppendChild(std::move(words[0])));
    }
    said[1]->origin += 1000;
    const std::vector<double> before = starts();
    AddPhoto();
    EXPECT_THAT(starts(), testing::ElementsAreArray({before[0], before[1], before[2], before[2] + 5000}));
    EXPECT_EQ(said[1]->GetStart(), before[1] + 1000);
}

// The words were exchanged for a longer file, and kept their length until then.
TEST_F(SlideShow, ASlideWaitsForWordsThatGetALongerDuration) {
    // The words on "b" last 3000 at first, so "b" needn't wait. With 7000, "c" may not start
    // before they end. With 3000 again, "b" must have the length that was noted before.
    session.showsStoryboard = true;
    Say("раз", "b", 3000);
    Say("два", "c", 3000);
    MVObject& words = *find("раз");
    // The source gets its longer duration first. The object's duration is set to 7000 afterwards,
    // which a recording of 3000 would not have.
    static_cast<MVAudioSource*>(words.GetSource())->duration = 7000;
    const int64_t start = words.GetStart(), length = find("b")->duration;
    SetObjectDuration(session, words.Serial(), 7000);
    EXPECT_GE(find("c")->GetStart(), start + 7000) << times();
    SetObjectDuration(session, words.Serial(), 3000);
    EXPECT_EQ(find("b")->duration, length);
}

// The cuts at 4280 and 7800 are 280 behind the start of "b" and 200 before that of "c". Without
// "b", the first part still ends at 4280. The third keeps its 200 before "c" and its length of
// 4200, so it is heard at 4300-8500 and "c" starts at 4500.
TEST_F(SlideShow, SentencesThatWereCutByEarGoWithTheirPhotos) {
    for (const char* name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    for (const auto& [start, end] : {std::pair{0, 4280}, {4280, 7800}, {7800, 12'000}}) {
        MVObject& part = Composition().AppendChild(MVAudioSource("/r.wav", 1000, 1, 14'000).CreateObject());
        part.flags |= kIsWords;
        part.inPoint = start;
        part.duration = end - start;
    }
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_THAT(times(), testing::EndsWith("c 4500-8500 d 8500-12500 r 0-4280 r 4300-8500 "));
}

// They are cut from one recording. The second one is heard over three photos.
TEST_F(SlideShow, SentencesOverSeveralPhotosAreNotHeardTogetherWithoutOneOfThem) {
    // The parts last 3500, 8200 and 4300 and follow each other at once. Without "c", nothing has
    // to shift, as the long one still covers what is left. Without "b", it starts at 4000, where
    // its next photo does, and ends at 12'200, so that the last one is pushed to 12'200-16'500.
    for (const char* name : {"титул", "слова", "песня"}) Composition().DeleteObject(*find(name));
    opacity().ReplaceKeys({});
    for (const auto& [start, end] : {std::pair{0, 3500}, {3500, 11'700}, {11'700, 16'000}}) {
        MVObject& part = Composition().AppendChild(MVAudioSource("/r.wav", 1000, 1, 16'000).CreateObject());
        part.inPoint = start;
        part.duration = end - start;
    }
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_THAT(times(), testing::EndsWith("r 0-3500 r 3500-11700 r 11700-16000 "));
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);  // it is mostly heard behind that
    EXPECT_THAT(times(), testing::EndsWith("r 0-3500 r 4000-12200 r 12200-16500 "));
}

TEST_F(SlideShow, ASpeechStaysWholeThoughACoughWasCutOut) {
    for (const char* name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    // 300 of the recording are left out between the parts. The second one has the inPoint 6300 and
    // the origin -300, so it starts at 6000, directly behind the first. It lies mostly within "b",
    // and still it has to stay when "b" is deleted.
    for (const int64_t start : {0, 6300}) {  // the second part begins in the middle of "b"
        MVObject& part = Composition().AppendChild(MVAudioSource("/r.wav", 1000, 1, 14'000).CreateObject());
        part.flags |= kIsWords;
        part.inPoint = start;
        part.duration = start == 0 ? 6000 : 3000;
        part.origin = start == 0 ? 0 : 6000 - start;
    }
    // The show is remembered by its serial, since adding a composition makes the new one active.
    // Everything is pasted there first, and the times must already be the same before the original
    // is changed.
    const MVSerial show = Composition().Serial();
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("r 0-6000 r 6000-9000"));
    ChangeActiveComposition(session, show);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("r 0-6000 r 6000-9000"));
}

// The photo has words of 1010 and 1500, which wait behind 8000 on the film. The second one was
// then moved by 23. With the photo in front, they start at 0 and at 1010 + 23 = 1033, so the small
// gap isn't rounded away.
TEST_F(SlideShow, SentencesThatWaitStayTogetherThoughTheyWereDraggedToFrames) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    AddPhoto();
    std::vector<MVObject*> said;
    for (const auto& [time, length] : {std::pair{5000, 1010}, {5000, 1500}, {0, 8000}}) {
        session.SetCurrentTime(time);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        said.push_back(&Composition().AppendChild(std::move(words[0])));
    }
    said[1]->origin += 23;
    // The words are kept by serial for the checks after the undo, instead of going on with the
    // pointers to them.
    const MVSerial first = said[0]->Serial(), second = said[1]->Serial();
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    EXPECT_EQ(said[0]->GetStart(), 0);
    EXPECT_EQ(said[1]->GetStart(), 1033);
    session.Undo();
    session.showsStoryboard = true;  // without the first one, the second one waits in its place
    DeleteObjects(session, {first}, "");
    EXPECT_EQ(session.FindObject(second)->GetStart(), 8000);
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    EXPECT_EQ(session.FindObject(second)->GetStart(), 0);
}

// Words of 12'000 from 5000 on need the slide until 17'000. A film of 7000 or a photo that takes
// the place of the deleted picture must fill this whole time, or nothing would be seen behind it.
// The film itself still plays for 7000.
TEST_F(SlideShow, AllIsHeardThatIsSaidOnTheLastPhotoThoughThatIsExchanged) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* const name : {"a", "b"}) AddPhoto().SetName(name);
    session.SetCurrentTime(5000);
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, 12'000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    Composition().AppendChild(std::move(words[0]));
    // The old picture is deleted first, and FindDeletedPhoto then tells which slide is waiting for
    // a new one. The edit is a local object and is open while ExchangePhoto changes the show; the
    // span is read from the object that this returns.
    const auto exchange = [&](const char* old, std::unique_ptr<MVObject> added) {
        session.SetCurrentTime(6000);
        DeleteObjects(session, {find(old)->Serial()}, "");
        MVEdit edit(session, "");
        return GetTimeSpan(ExchangePhoto(session, edit, *FindDeletedPhoto(session), std::move(added)));
    };
    MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), 7000);
    EXPECT_EQ(exchange("b", film.CreateObject()), (MVTimeSpan{5000, 17'000}));
    EXPECT_EQ(find("f")->GetPlayedDuration(), 7000);
    EXPECT_EQ(Composition().duration, 17'000);
    // At speed 0.7, the 7000 of the film take 10'000. That still fits into the 12'000 of its
    // slide, so it plays fully instead of being cut at its old length.
    SetObjectSpeed(session, find("f")->Serial(), 0.7);
    EXPECT_EQ(find("f")->GetPlayedDuration(), 10'000) << "there is time enough";
    session.Undo();
    EXPECT_EQ(exchange("f", photo_.CreateObject()), (MVTimeSpan{5000, 17'000})) << "not white behind it";
}

// The film of 7000 is held for words of 14'000. A typed length of 20'000 gives 14'000, as more
// isn't needed, while 14'000 and 7000 are taken as typed. The film plays its 7000 in all three.
TEST_F(SlideShow, WordsThatGoOnBehindTheLastFilmDontChangeIt) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 0;
    const auto add = [&](std::unique_ptr<MVObject> object, const char* name) {
        std::unique_ptr<MVObject> added[] = {std::move(object)};
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added, {}, true);
        Composition().InsertChild(place, std::move(added[0])).SetName(name);
    };
    add(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject(), "f");
    add(MVAudioSource("/w.wav", 1000, 1, 14'000).CreateObject(), "w");
    for (const double milliseconds : {20'000, 14'000, 7000}) {  // nobody has cut the words off before the last one
        EXPECT_EQ(SetSlideLength(task, session, 0, milliseconds), LResult::Done);
        EXPECT_EQ(Composition().duration, std::min(milliseconds, 14'000.0));
        EXPECT_EQ(find("f")->GetPlayedDuration(), 7000);
    }
    session.Undo();
    // Shortening the film as an object is not the same as typing a length for its slide: it plays
    // 6000 then, but the words still hold the show until 14'000.
    SetObjectDuration(session, find("f")->Serial(), 6000);
    EXPECT_EQ(find("f")->GetPlayedDuration(), 6000);
    EXPECT_EQ(Composition().duration, 14'000) << "a shorter film cuts no words off that went on behind it";
    session.Undo();
    auto& opacity = find("f")->GetTransform().GetOpacity();
    // The fade lies in the last second before the words end: the value is 1 at 13'000 and 0 at
    // 14'000. At half speed the film itself needs 14'000, and it must fade out over the same
    // second.
    for (const double time : {13'000, 14'000}) opacity.AddKeyAtTime(time).value = time < 14'000;
    SetObjectSpeed(session, find("f")->Serial(), 0.5);  // now it lasts as long as the words
    EXPECT_EQ(find("f")->duration, 14'000);
    EXPECT_EQ(GetFadeOut(*find("f")), 1000);
}

// It was put to a moment of the picture.
TEST_F(SlideShow, NewWordsDontFollowABellInTheMiddleOfTheirPhoto) {
    // Three sounds lie at different places on the photo at 0-4000. At 1500-3100, the bell leaves
    // the new words at 0, where both are heard together. At 500-2100, they start behind it. At
    // 1500-3900, the sound reaches nearly to the end of the photo, and the words start at 3900.
    for (const char* name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    Composition().AppendChild(MVAudioSource("/bell.wav", 1000, 1, 1600).CreateObject()).origin = 1500;
    session.SetCurrentTime(0);
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, 2000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    EXPECT_EQ(words[0]->GetStart(), 0);
    EXPECT_EQ(find("bell")->GetStart(), 1500);
    find("bell")->origin = 500;  // as a voice that was put there by ear
    // The same words are placed again without having been appended, so the placing starts from
    // their old times and has to set new ones.
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    EXPECT_EQ(words[0]->GetStart(), 2100);
    Composition().DeleteObject(*find("bell"));
    Composition().AppendChild(MVAudioSource("/voice.wav", 1000, 1, 2400).CreateObject()).origin = 1500;
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    EXPECT_EQ(words[0]->GetStart(), 3900) << "a whole sentence";
}

TEST_F(SlideShow, APartOfASpeechBelongsToThePhotoThatHasFadedInThen) {
    // The second part starts at 5000, a second after "b", when "b" has faded in. So it belongs to
    // "b" and not to "a". Without "a" it keeps this distance and is heard at 1000-4000.
    for (const char* name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    for (const int64_t start : {0, 5000}) {
        MVObject& part = Composition().AppendChild(MVAudioSource("/r.wav", 1000, 1, 8000).CreateObject());
        part.flags |= kIsWords;
        SetTimeSpan(part, start, start == 0 ? 5000 : 8000);
        // SetTimeSpan is called with an inPoint of 0 here. Once inPoint is set to the start, the
        // origin has to be 0, or the part would begin at twice its start.
        part.inPoint = start;
        part.origin = 0;
    }
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("r 1000-4000"));
}

// The photo lies over the film's last second and fades in there, which gives a slide of its own.
// Index 2 is therefore the last place, though there are two pictures. Behind the photo the film
// waits for its words of 8000, and the caption must wait as long.
TEST_F(SlideShow, ACaptionEndsWithItsFilmThoughThatWaitsForWords) {
    Composition().RemoveChildren();
    Composition().duration = 10'000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    photo_.name = "b";
    MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
    SetTimeSpan(photo, 4000, 10'000);
    opacity().SetKeyAtTime(0, 0);
    opacity().SetKeyAtTime(1, 1000);
    MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 8000).CreateObject());
    words.flags |= kIsWords;
    Add<MVObjectText>("подпись", 0, 5000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("f"), 2), LResult::Done);
    EXPECT_EQ(find("подпись")->GetEnd(), find("f")->GetEnd()) << times();

    // On the only slide, too
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    // With one slide and no photo behind it, the words of 8000 hold both the film and the caption
    // that ended with it, 5000 before, until 8000.
    Add<MVObjectText>("подпись", 0, 5000);
    session.SetCurrentTime(0);
    std::unique_ptr<MVObject> added[] = {MVAudioSource("/w.wav", 1000, 1, 8000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), added, {}, true);
    EXPECT_EQ(Composition().duration, 8000);
    EXPECT_EQ(find("подпись")->GetEnd(), 8000);
}

// Words of 9000 hold "b" and those on "c" need the time behind it. Then "c" is pulled 1000 over
// the end of "b" and fades in there. When the words go, "b" must have its 4000 again, though its
// end is now hidden by another photo.
TEST_F(SlideShow, APhotoHasItsOwnLengthWithoutItsWordsThoughTheNextOneWasPulledOverItsEnd) {
    session.showsStoryboard = true;
    for (const char* const name : {"слова", "подпись"}) Composition().DeleteObject(*find(name));
    std::vector<MVSerial> added;
    for (const auto& [photo, length] : {std::pair{"b", 9000}, {"c", 3000}}) {
        session.SetCurrentTime(find(photo)->GetStart());
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        added.push_back(Composition().AppendChild(std::move(words[0])).Serial());
    }
    EXPECT_EQ(find("b")->duration, 9000);
    MVObject& next = *find("c");  // in the timeline
    SetTimeSpan(next, next.GetStart() - 1000, next.GetEnd());
    // The value serves for the time as well: opacity 0 at 0 and opacity 1 at 1000, just the second
    // by which the photo was pulled forwards.
    for (const double value : {0, 1}) next.GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    DeleteObjects(session, added, "");
    EXPECT_EQ(find("b")->duration, 4000);
}

// The caption spans "c" and fades in and out for a second each. When words hold "c" for 9000, the
// fade has to move to the new end and still last 1000. Deleting the words brings all times back.
TEST_F(SlideShow, ACaptionFadesOutAsBeforeThoughItsPhotoWaitsForWords) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    Add<MVObjectText>("дата", 8000, 12'000);
    for (const int time : {0, 1000, 3000, 4000})
        find("дата")->GetTransform().GetOpacity().SetKeyAtTime(time % 4000 > 0, time);
    const std::string before = times();
    std::vector<MVSerial> added;
    for (const auto& [photo, length] : {std::pair{"c", 9000}, {"d", 3000}}) {
        session.SetCurrentTime(find(photo)->GetStart());
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        added.push_back(Composition().AppendChild(std::move(words[0])).Serial());
    }
    EXPECT_EQ(find("c")->duration, 9000);
    EXPECT_EQ(GetFadeOut(*find("дата")), 1000);
    DeleteObjects(session, added, "");
    EXPECT_EQ(times(), before);
}

// The film starts at 6000 over the end of the photo and is fully there at 7000, where its words of
// 9000 begin. The slide is copied and then the film alone is deleted. Its words must neither go
// with it nor be cut at the length of what is left.
TEST_F(SlideShow, LongWordsStayWithoutTheirFilmWhichFadedIn) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 13'000;
    SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), 0, 7000);
    MVVideoSource source("/f.mp4", LMediaVideoFormat(kPhoto), 7000);
    MVObject& film = Composition().InsertChild(0, source.CreateObject());
    film.origin = 6000;
    for (const double time : {0, 1000}) film.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    session.SetCurrentTime(7000);
    added_.push_back(MVAudioSource("/w.wav", 1000, 1, 9000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_, {}, true);
    const MVObject& words = Composition().AppendChild(std::move(added_[0]));
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    DeleteObjects(session, {film.Serial()}, "");
    EXPECT_EQ(words.duration, 9000) << times();
}

// The caption lies at 14'500-15'500, in the middle of "d", which ends at 16'000. Words make "d"
// last 9000 instead of 4000. Unlike a caption that ends with its photo, this one must not be
// stretched.
TEST_F(SlideShow, ACaptionInTheMiddleOfAPhotoStaysWithItsWords) {
    Composition().DeleteObject(*find("слова"));
    Add<MVObjectText>("дата", 14'500, 15'500);
    // Four keys at thirds of a second give the values 0, 1, 1 and 0, so the caption fades in and
    // out within its single second.
    for (int i = 0; i < 4; ++i) find("дата")->GetTransform().GetOpacity().SetKeyAtTime(i % 3 > 0, 1000.0 / 3 * i);
    session.SetCurrentTime(12'000);
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, 9000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    EXPECT_EQ(find("d")->duration, 9000);
    EXPECT_EQ(GetTimeSpan(*find("дата")), (MVTimeSpan{14'500, 15'500}));
}

// The film of 4000 is held for 12'000 by its words. A change of speed alters how long it plays,
// 4000 / speed, but not how long it is seen. At 0.5 that is 8000, still less than 12'000.
TEST_F(SlideShow, ALastFilmThatStandsStillKeepsWhatTheUserHasSet) {
    Composition().RemoveChildren();
    Composition().duration = 9000;
    photo_.name = "a";
    Composition().AppendChild(photo_.CreateObject()).duration = 5000;
    MVObject& film = Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject());
    film.origin = 5000;
    session.showsStoryboard = true;
    session.SetCurrentTime(5000);
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, 12'000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    Composition().AppendChild(std::move(words[0]));
    EXPECT_EQ(film.duration, 12'000) << "until its words end";

    session.showsStoryboard = false;
    for (const double speed : {2.0, 1.0}) {
        SetObjectSpeed(session, film.Serial(), speed);
        EXPECT_EQ(film.duration, 12'000);
        EXPECT_EQ(film.GetPlayedDuration(), 4000 / speed);
    }
    session.showsStoryboard = true;
    // This caption begins behind the part in which the film plays. It must keep its time at all
    // speeds, since nothing in the picture moves then.
    Add<MVObjectText>("позже", 14'000, 16'000);
    for (const double speed : {0.5, 2.0, 1.0}) {
        SetObjectSpeed(session, film.Serial(), speed);
        EXPECT_EQ(GetTimeSpan(*find("позже")), (MVTimeSpan{14'000, 16'000})) << speed;
        EXPECT_EQ(film.duration, 12'000);
        EXPECT_EQ(film.GetPlayedDuration(), 4000 / speed);
    }
    Composition().DeleteObject(*find("позже"));
    // The length typed for the film's slide cuts the words at 9000. It has to survive the later
    // change of the photo before it. Typing 13'000 removes the cut, but the film is seen for
    // 12'000, as there are no words for the last second.
    EXPECT_EQ(SetSlideLength(task, session, 1, 9000), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
    EXPECT_EQ(film.duration, 9000) << "though that cuts its words off";
    EXPECT_EQ(SetSlideLength(task, session, 1, 13'000), LResult::Done);
    EXPECT_EQ(film.duration, 12'000) << "all of them are heard again";
}

// The film plays 4000 and the show is set to 15'000, so it stands still until 10'000 after its
// start. No words are involved. When the photo gets 6000 or 7000, the film moves as a whole and
// keeps these 10'000.
TEST_F(SlideShow, ALastFilmStandsStillForAsLongAsTheUserHasTyped) {
    Composition().RemoveChildren();
    Composition().duration = 9000;
    Composition().AppendChild(photo_.CreateObject()).duration = 5000;
    MVObject& film = Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject());
    film.origin = 5000;
    film.GetTransform().GetPosition().AddKeyAtTime(0);
    SetShowDuration(session.GetProject(), Composition(), 15'000);
    for (const double length : {6000, 7000}) {  // of the photo
        EXPECT_EQ(SetSlideLength(task, session, 0, length), LResult::Done);
        EXPECT_EQ(GetTimeSpan(film), (MVTimeSpan{length, length + 10'000}));
        EXPECT_EQ(film.GetPlayedDuration(), 4000);
    }
}

// It goes on for a moment over the next photo, and the words about that wait.
TEST_F(SlideShow, CaptionsAndWordsAreAsBeforeWhenANarratedFilmReturnsBesideAFade) {
    // The words are flagged as recorded ones and go on 500 behind the film, which has 7000. The
    // test runs once with the film at the start and once at 10'000, where it is the last picture
    // and is held for these 500.
    const auto addWords = [&](const char* name, int64_t start, int64_t length) {
        MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, length).CreateObject());
        words.SetName(name);
        words.origin = start;
        words.flags |= kIsWords;
    };
    for (const int64_t film : {0, 10'000}) {
        Composition().RemoveChildren();
        // The value of film serves as start and as switch. With 0 there are the film and "b",
        // until 12'000. With 10'000 there are "a" and "b" with words before it, and the show ends
        // with the film's words at 17'500.
        Composition().duration = film + (film ? 7500 : 12'000);
        photo_.path = photo_.name = "b";
        SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), film ? 4000 : 6000, film ? 10'000 : 12'000);
        opacity().SetKeyAtTime(0, 0);
        opacity().SetKeyAtTime(1, 1000);
        photo_.path = photo_.name = "a";
        if (film) SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), 0, 5000);
        if (film) addWords("о b", 5000, 4000);
        Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject()).origin =
            film;
        Add<MVObjectText>("подпись", film, film + 7000);
        addWords("о фильме", film, 7500);
        const std::string before = times();
        const size_t home = SlideOf("f");
        EXPECT_EQ(MoveSlide(task, session, home, film ? 1 : 2), LResult::Done);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("f"), home), LResult::Done);
        if (film) {
            // On its return the film is held until its words end, at 7500, though it had 7000
            // before. The exchange checks that length and puts 7000 back in one step, so that the
            // remaining times can be compared as text.
            for (const char* const name : {"f", "подпись"}) EXPECT_EQ(std::exchange(find(name)->duration, 7000), 7500);
        }
        EXPECT_EQ(times(), before);
    }
}

// Film "a" has 3000, but the words about it last 6000 and go on over the photo. Without this
// photo, film "c" comes to 3000, and the words about "c" would start there, in the middle of the
// others. They have to wait until 6000.
TEST_F(SlideShow, WordsAboutAFilmWaitThoughTheyGoOnBehindItsEnd) {
    Composition().RemoveChildren();
    Composition().duration = 18'000;
    const auto add = [&](std::unique_ptr<MVObject> object, const std::string& name, int64_t start, int64_t end) {
        MVObject& added = Composition().AppendChild(std::move(object));
        added.SetName(name);
        SetTimeSpan(added, start, end);
        // Just the pictures get a key, not the sounds.
        if (!IsSound(added)) added.GetTransform().GetPosition().AddKeyAtTime(0);
    };
    for (const auto& [name, start, end] : {std::tuple{"a", 0, 3000}, {"c", 8000, 13'000}}) {
        add(MVVideoSource(name, LMediaVideoFormat(kPhoto), end - start).CreateObject(), name, start, end);
        add(photo_.CreateObject(), "фото", end, end + 5000);
    }
    add(MVAudioSource("/a.wav", 1000, 1, 6000).CreateObject(), "о a", 0, 6000);
    add(MVAudioSource("/c.wav", 1000, 1, 3000).CreateObject(), "о c", 8000, 11'000);
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(find("о c")->GetStart(), find("о a")->GetEnd()) << times();
}

// A film can't last longer than it is, unlike a photo.
TEST_F(SlideShow, WordsWaitForThoseAboutTheFilmBefore) {
    session.showsStoryboard = true;
    // The words are recorded in both orders, as the result must not depend on which came first.
    // Those about the film last 8000 and the film 5000, so those about the photo start at 8000,
    // and the photo is held until 12'000.
    for (const std::vector<int64_t>& order : {std::vector<int64_t>{0, 5000}, {5000, 0}}) {
        Composition().RemoveChildren();
        Composition().duration = 5000;
        Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
        AddPhoto().SetName("a");
        for (const int64_t start : order) {
            session.SetCurrentTime(start);
            // The start selects the length and the name, too: 0 means the words of 8000 about the
            // film, 5000 those of 4000 about the photo.
            std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, start ? 4000 : 8000).CreateObject()};
            PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
            Composition().AppendChild(std::move(words[0])).SetName(start ? "о фото" : "о фильме");
        }
        EXPECT_EQ(GetTimeSpan(*find("о фото")), (MVTimeSpan{8000, 12'000}));
        EXPECT_EQ(find("a")->GetEnd(), 12'000);
        // From here on, the waiting has to work on objects that went through SeparateDrawings, so
        // what they remember of their own times must not be lost by that.
        SeparateDrawings(Composition().ListObjects());  // as in a copy of the show
        EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
        EXPECT_EQ(find("о фото")->GetStart(), 0);
        EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
        EXPECT_EQ(find("о фото")->GetStart(), 8000);
        // The film gets shorter than its words by 6000. The photo starts earlier, but its words
        // still start at 8000 and hold it until 12'000.
        EXPECT_EQ(SetSlideLength(task, session, 0, 2000), LResult::Done);
        EXPECT_EQ(find("о фото")->GetStart(), 8000);
        EXPECT_EQ(find("a")->GetEnd(), 12'000);
        const MVSerial aboutFilm = find("о фильме")->Serial();
        EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
        EXPECT_FALSE(find("о фильме"));
        EXPECT_EQ(find("a")->duration, 5000);
        // Two steps are taken back, the deletion of the slide and the typed length. Without the
        // words about the film, nothing makes the others wait: they start with their photo at
        // 5000, and that ends at 10'000.
        for (int i = 0; i < 2; ++i) session.Undo();
        DeleteObjects(session, {aboutFilm}, "");
        EXPECT_EQ(times(), "a 5000-10000 f 0-5000 о фото 5000-9000 ");

        session.Undo();
        session.SetCurrentTime(find("a")->GetStart());
        // The photo goes first and its words keep the slide. When the words about the film are
        // deleted as well, that slide of words has to start at 5000 again and not at the 8000 to
        // which it had been pushed.
        DeleteObjects(session, {find("a")->Serial()}, "");
        DeleteObjects(session, {aboutFilm}, "");
        EXPECT_EQ(find("о фото")->GetStart(), 5000);
        EXPECT_THAT(starts(), ElementsAre(0, 5000)) << "a slide of words begins when it did before these waited";
    }
}

TEST_F(SlideShow, TheShowLastsUntilAllWordsAboutItsLastFilmsHaveEnded) {
    const auto add = [&](std::unique_ptr<MVObject> object) {
        std::unique_ptr<MVObject> added[] = {std::move(object)};
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added, {}, true);
        Composition().InsertChild(place, std::move(added[0]));
    };
    const auto say = [&](int64_t time, int length) {
        session.SetCurrentTime(time);
        add(MVAudioSource("/w.wav", 1000, 1, length).CreateObject());
    };
    Composition().RemoveChildren();
    Composition().duration = 0;
    // A film of 4000, a photo of 5000 and a film of 3000 end at 12'000. The words of 8500 about
    // the first go on over the photo.
    add(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject());
    AddPhoto();
    add(MVVideoSource("/g.mp4", LMediaVideoFormat(kPhoto), 3000).CreateObject());
    say(0, 8500);
    say(9000, 2000);
    EXPECT_EQ(Composition().duration, 12'000);
    // With the photo in front, the first film starts at 5000 and its words end at 13'500. The 2000
    // about the last film follow, so the show lasts until 15'500. On the way back they needn't
    // wait, and the end must return to 12'000.
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    EXPECT_EQ(Composition().duration, 15'500) << "the words about the last film wait for the others";
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    EXPECT_EQ(Composition().duration, 12'000) << "white at the end";

    Composition().RemoveChildren();
    Composition().duration = 0;
    // Two films of 5000 and 3000: words of 5500 on the first push the 7000 on the second, hence
    // 12'500. Cutting the first film to 3600 doesn't change the sum of the words.
    for (const int length : {5000, 3000})
        add(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), length).CreateObject());
    say(5000, 7000);
    say(0, 5500);
    EXPECT_EQ(Composition().duration, 12'500) << "those on the last film had to wait";
    EXPECT_EQ(SetSlideLength(task, session, 0, 3600), LResult::Done);
    EXPECT_EQ(Composition().duration, 12'500) << "and still do";

    Composition().RemoveChildren();
    Composition().duration = 0;
    for (int i = 0; i < 3; ++i) add(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject());
    // The words add up along three films of 7000: 7000 and 3000 on the first, 10'000 on the
    // second, 7000 on the third make 27'000. The last recording pushes the ones behind it a second
    // time.
    for (const auto& [time, length] : {std::pair{0, 7000}, {14'000, 7000}, {7000, 10'000}, {0, 3000}})
        say(time, length);
    EXPECT_EQ(Composition().duration, 27'000) << "they have to wait longer than before";

    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 0;
    add(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject());
    say(0, 10'000);
    // Words of 10'000 at speed 1.25 take 8000. The film of 7000 is held just as long, so the show
    // must get shorter with them.
    SetObjectSpeed(session, find("w")->Serial(), 1.25);
    EXPECT_EQ(Composition().duration, 8000) << "they are faster now";
}

// The first ones of the copy end when the last ones of the film do.
TEST_F(SlideShow, AllWordsAboutACopiedFilmAreDeletedWithIt) {
    // Sentences of 3000 and 5000 hold the film of 5000 until 8000. Copying the slide and deleting
    // the copy at index 1 must remove the copied sentences and restore the held length.
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    for (const auto& [file, length] : {std::pair{"/первое.wav", 3000}, {"/второе.wav", 5000}}) {
        session.SetCurrentTime(0);
        std::unique_ptr<MVObject> words[] = {MVAudioSource(file, 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0]));
    }
    const std::string before = times();
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(times(), before);
    EXPECT_EQ(Composition().duration, 8000);
}

// The photo's words of 7500 run over the next photo, so it keeps 5000. Behind the film, from 4000,
// they have to wait until 7500. The photo's own length counts from there: 7500 + 5000 = 12'500.
TEST_F(SlideShow, APhotoWhoseWordsNoLongerWaitHasItsOwnLengthAgain) {
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* const name : {"a", "b"}) AddPhoto().SetName(name);
    std::unique_ptr<MVObject> film[] = {MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject()};
    Composition().InsertChild(PlaceOnSlides(session.GetProject(), Composition(), film), std::move(film[0]));
    for (const int64_t time : {0, 10'000}) {
        session.SetCurrentTime(time);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, 7500).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0]));
    }
    EXPECT_EQ(find("a")->duration, 5000) << "its words go on over the next one";
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("a")), (MVTimeSpan{4000, 12'500})) << "they wait for those about the film";
    // The typed 3000 are also counted from the start of the words. The wait of 3500 comes on top,
    // which gives 6500. When the film is moved away, there is no wait and the photo lasts the 3000
    // that were typed.
    EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
    EXPECT_EQ(find("a")->duration, 6500) << "3 s from when its words begin";
    EXPECT_EQ(MoveSlide(task, session, 0, 2), LResult::Done);
    EXPECT_EQ(find("a")->duration, 3000);
}

// Adds shows in which a photo and its words are named after the length of the words, so that a
// test can find both by that number.
class SpokenShow : public SlideShow {
protected:
    // Replaces the show by photos with words of the given lengths; 0 gives a photo without words.
    // A photo is added before its words, and the current time is set to its start, since that is
    // how PlaceOnSlides finds the slide. The lengths in one list should differ, because the names
    // are made from them and find() goes by name.
    void AddSpokenPhotos(std::initializer_list<int64_t> lengths) {  // of their words, which have these names
        Composition().RemoveChildren();
        Composition().duration = 0;
        for (const int64_t length : lengths) {
            AddPhoto().SetName("photo " + std::to_string(length));
            if (length == 0) continue;
            session.SetCurrentTime(find("photo " + std::to_string(length))->GetStart());
            std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
            PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
            Composition().AppendChild(std::move(words[0])).SetName("words " + std::to_string(length));
        }
    }
};

// Two slides are typed as 2000, shorter than their words. The photos start at 0, 2000 and 4000 all
// the same, while the words queue up: 0-3100, 3100-8400, 8400-10'800. The last slide can't be cut
// to 1000, as its words have no time before it to be heard in.
TEST_F(SpokenShow, ATypedLengthHoldsThoughTheWordsWaitForThoseBefore) {
    AddSpokenPhotos({3100, 5300, 2400});
    for (const size_t slide : {0, 1}) EXPECT_EQ(SetSlideLength(task, session, slide, 2000), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 2000, 4000));
    EXPECT_EQ(GetTimeSpan(*find("words 5300")), (MVTimeSpan{3100, 8400}));
    EXPECT_EQ(GetTimeSpan(*find("words 2400")), (MVTimeSpan{8400, 10'800}));
    EXPECT_EQ(SetSlideLength(task, session, 2, 1000), LResult::Done);
    EXPECT_EQ(Composition().duration, 10'800) << "the last words have no next photo to go on over";
}

// The middle photo has no words, so the first ones may run over it. With two slides of 1000, they
// end at 3100, after the third photo has started at 2000, and its words wait until then.
TEST_F(SpokenShow, ATypedLengthHoldsThoughTheNextPhotoGetsShorter) {
    AddSpokenPhotos({3100, 0, 2400});
    for (const size_t slide : {0, 1}) EXPECT_EQ(SetSlideLength(task, session, slide, 1000), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
    EXPECT_EQ(find("words 2400")->GetStart(), 3100);
}

// The photos start at 0, 3000, 6000 and 9000, and the words fall behind more and more. Those of
// 5700 begin at 5300, just 700 before the third photo, and those of 4200 at 11'000, when the
// fourth is already seen. They have to stay in the order of their photos without gaps.
TEST_F(SpokenShow, WordsThatWaitUntilJustBeforeTheNextPhotoAreStillAboutTheirOwn) {
    AddSpokenPhotos({5300, 5700, 4200, 4600});
    for (const size_t slide : {0, 1, 2}) EXPECT_EQ(SetSlideLength(task, session, slide, 3000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("words 5700")), (MVTimeSpan{5300, 11'000}));
    EXPECT_EQ(GetTimeSpan(*find("words 4200")), (MVTimeSpan{11'000, 15'200}));
    EXPECT_EQ(GetTimeSpan(*find("words 4600")), (MVTimeSpan{15'200, 19'800}));
}

// As in films: they were pulled there in the timeline.
TEST_F(SlideShow, WordsThatBeginBeforeTheirPhotoStillDo) {
    // The words begin 400 before "d". Making "a" 3000 longer shifts "d", and the same 400 must be
    // there afterwards. They are neither pushed to the start of the photo nor taken for words of
    // "c".
    MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 2000).CreateObject());
    words.flags |= kIsWords;
    words.origin = find("d")->GetStart() - 400;
    EXPECT_EQ(SetSlideLength(task, session, 0, 7000), LResult::Done);
    EXPECT_EQ(words.GetStart(), find("d")->GetStart() - 400);
}

// The narration of 16'000 runs over all photos that are added behind the film of 5000. The first
// takes 5000-16'000, but with a second one it goes back to 5000 and the last takes the rest from
// 10'000.
TEST_F(SlideShow, PhotosBehindANarratedFilmStayNoLongerThanTheyMust) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject());
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 16'000).CreateObject()).flags |= kIsWords;
    Composition().duration = 16'000;
    AddPhoto();
    EXPECT_EQ(Composition().duration, 16'000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 5000, 10'000));
    EXPECT_EQ(Composition().duration, 16'000);

    session.SetCurrentTime(5000);
    // The film's words are still heard on the photo at 5000, so new words start when those end, at
    // 16'000. The wait of 11'000 is longer than the photo itself.
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/v.wav", 1000, 1, 12'000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    EXPECT_EQ(words[0]->GetStart(), 16'000) << "however long they wait";
}

// "a" lasts until 5000 here, so "b" fades in over it from 4000, and its words start when that is
// done. In front, "b" has no fade and the words start at 0. Behind "a", they must wait for the
// second again.
TEST_F(SlideShow, WordsWaitForTheFadeOfTheirPhotoOnlyWhereItHasOne) {
    find("a")->duration = 5000;
    MVObject& words = *find("слова");
    words.flags |= kIsWords;
    SetTimeSpan(words, 5000, 8500);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(words.GetStart(), 0) << "the first photo is there at once";
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    EXPECT_EQ(words.GetStart(), 5000);
    // The copy of "b" shows the same photo, and its words line up behind the original ones, 5000 +
    // 3500 = 8500.
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("слова 1")->GetStart(), 8500) << "over the same photo, when the others have ended";
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    // The extra start at 5000 is that of the copy once it has faded in over the first "b".
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 5000, 8000, 12'000)) << "the photo is shown twice";
}

// In front of them, it is there at once, and so are its words.
TEST_F(SlideShow, WordsThatWaitForAFadeAgainAreNotHeardWithTheNextOnes) {
    // Words of 2000 are on "a" and words of 3500 on "b", which start after its fade at 5000. In
    // front, "b" has no fade. When "d" comes before it, the fade and its wait return, the words
    // about "b" end a second later, and those about "a" have to start behind them.
    find("a")->duration = 5000;
    Composition().DeleteObject(*find("слова"));
    for (const auto& [start, length] : {std::pair{0, 2000}, {5000, 3500}}) {
        MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, length).CreateObject());
        words.flags |= kIsWords;
        words.origin = start;
        words.SetName(start ? "о b" : "о a");
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(find("о a")->GetStart(), 4000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    EXPECT_GE(find("о a")->GetStart(), find("о b")->GetEnd());
}

// The copied words are moved by 1000, then the first slide and the length of the show change, and
// "c" is put between the photos. At the end, the words must start 1000 behind their photo, the
// time of its fade. Right after the first change they start with the photo itself, as there is no
// fade to wait for.
TEST_F(SlideShow, WordsRememberTheirWaitForAFadeThoughTheyWereMovedOrHidden) {
    find("a")->duration = 5000;
    find("слова")->flags |= kIsWords;
    SetTimeSpan(*find("слова"), 5000, 7500);
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("b")), LResult::Done);
    MVObject& words = *find("слова 1");
    words.origin += 1000;  // in the timeline
    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);
    EXPECT_EQ(words.GetStart(), find("b 1")->GetStart());
    // The show is shortened and made long again around a change of a slide. So what the words
    // remember has to last even while the show ends earlier than before.
    SetShowDuration(session.GetProject(), Composition(), 6500);
    EXPECT_EQ(SetSlideLength(task, session, 0, 4000), LResult::Done);
    SetShowDuration(session.GetProject(), Composition(), 20'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b 1")), LResult::Done);
    EXPECT_EQ(words.GetStart(), find("b 1")->GetStart() + 1000) << times();
}

TEST_F(SlideShow, PhotosAreOnlyLongerForTheirWordsAtTheEndOfTheShow) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* const name : {"a", "b", "c"}) AddPhoto().SetName(name);
    MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 8000).CreateObject());
    words.flags |= kIsWords;
    // At the end of the show, "a" is held for 8000 by its words. With "c" behind it, they can go
    // on over that, and "a" has its 5000 again. The third move brings back the first order.
    EXPECT_EQ(MoveSlide(task, session, 0, 2), LResult::Done);
    EXPECT_EQ(find("a")->duration, 8000);  // heard to their end
    EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
    EXPECT_EQ(find("a")->duration, 5000);
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    const MVSerial show = Composition().Serial();
    AddComposition(session, MakeComposition(session.GetProject()));
    const MVSerial shortVersion = Composition().Serial();
    // The slides are pasted into another composition one after the other. At first "a" is the last
    // one there, held for its words. When "b" follows, "a" must go back to 5000 and "b" start
    // there.
    for (const size_t slide : {0, 1}) {
        ChangeActiveComposition(session, show);
        CopyWholeSlide(session, slide);
        ChangeActiveComposition(session, shortVersion);
        session.commands.Run(session, kCmdPaste);
    }
    EXPECT_EQ(find("a")->duration, 5000);
    EXPECT_EQ(find("b")->GetStart(), 5000);

    // One that got longer for the words on the next one, which is deleted
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* const name : {"a", "b", "c"}) AddPhoto().SetName(name);
    // Words on "b" keep those on "a" from running over it, so "a" lasts 8000. Without "b", the
    // next photo is silent and "a" has 5000 again.
    for (const auto& [time, length] : {std::pair{0, 8000}, {5000, 4000}}) {
        session.SetCurrentTime(time);
        std::unique_ptr<MVObject> said[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), said, {}, true);
        Composition().AppendChild(std::move(said[0]));
    }
    EXPECT_EQ(find("a")->duration, 8000);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("a")->duration, 5000);

    // A title is moved from behind one, and back.
    Composition().RemoveChildren();
    Composition().duration = 14'000;
    // One loop makes two photos, 0-4000 and 9000-14'000, with words of 8000 and 3500: the length
    // is 8000 - start / 2. The title fills the time between them.
    for (const int64_t start : {0, 9000}) {
        MVObject& photo = Composition().AppendChild(photo_.CreateObject());
        SetTimeSpan(photo, start, start == 0 ? 4000 : 14'000);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
        photo.SetName(start == 0 ? "a" : "b");
        MVObject& said = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 8000 - start / 2).CreateObject());
        said.flags |= kIsWords;
        said.origin = start;
    }
    Add<MVObjectText>("титул", 4000, 9000);
    find("титул")->GetTransform().GetAnchor().AddKeyAtTime(0).flags |= kBeginsDrawnPage;
    // With the title at the end, the photo "b" comes directly behind "a", and its words make "a"
    // last 8000. With the title between them, the words about "a" run over that, and "a" has its
    // 4000 back.
    EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
    EXPECT_EQ(find("a")->duration, 8000) << times();
    EXPECT_EQ(MoveSlide(task, session, 2, 1), LResult::Done);
    EXPECT_EQ(find("a")->duration, 4000) << times();

    // The last one for those of an earlier photo
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* const name : {"a", "b"}) AddPhoto().SetName(name);
    session.SetCurrentTime(0);
    // Here the last photo is held for words about the one before: they end at 12'000, so "b" lasts
    // 7000 from 5000 on. Another photo at the end takes over the rest, and "b" has 5000.
    std::unique_ptr<MVObject> added[] = {MVAudioSource("/w.wav", 1000, 1, 12'000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), added, {}, true);
    Composition().AppendChild(std::move(added[0]));
    EXPECT_EQ(find("b")->duration, 7000);
    AddPhoto();
    EXPECT_EQ(find("b")->duration, 5000);
}

// Whatever was recorded, moved or deleted before
TEST_F(SlideShow, PhotosLastLongerOnlyWhileWordsNeedTheTime) {
    session.showsStoryboard = true;
    // Starts a new show with a photo of 5000 for each letter, named by it, so that the cases below
    // don't depend on each other.
    const auto begin = [&](const char* names) {
        Composition().RemoveChildren();
        Composition().duration = 0;
        for (; *names; ++names) AddPhoto().SetName(std::string(1, *names));
    };
    // Records words on the photo of that name and returns their serial, with which they can be
    // deleted later. The photo's present start is used, as earlier words may have shifted it.
    const auto say = [&](const char* photo, int64_t length) {
        session.SetCurrentTime(find(photo)->GetStart());
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        return Composition().AppendChild(std::move(words[0])).Serial();
    };
    begin("abc");
    say("a", 8000);
    const MVSerial next = say("b", 4000);
    EXPECT_EQ(find("a")->duration, 8000);
    DeleteObjects(session, {next}, "");
    EXPECT_EQ(find("a")->duration, 5000) << "its words can go on over the next one";

    // The sentences on "a" add up to 3000 + 2000 + 2000 = 7000, and "a" lasts as long, even with
    // "b" moved away, since the next photo would otherwise have the last sentence. A photo that
    // takes the place of the deleted "a" and its words has 5000.
    begin("abc");
    say("a", 3000);
    say("b", 3000);
    for (int i = 0; i < 2; ++i) say("a", 2000);
    EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
    EXPECT_EQ(find("a")->duration, 7000) << "the last sentence would be heard with another photo";
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    MVEdit exchange(session, "");
    EXPECT_EQ(ExchangePhoto(session, exchange, *FindDeletedPhoto(session), photo_.CreateObject()).duration, 5000);
    exchange.End();

    // The words on "a" take 11'000 + 4000, and "b" starts behind them. It had been held for the
    // first ones while these ran over it, and now it has its own 5000 again.
    begin("ab");
    say("a", 11'000);  // over both
    say("a", 4000);
    EXPECT_EQ(GetTimeSpan(*find("b")), (MVTimeSpan{15'000, 20'000})) << "nobody speaks anymore";

    // A slide without a photo closes the show, with a title at 15'000-20'000. Words of 12'000 on
    // "c" end at 22'000 and hold this title for 7000. With "c" in front, it has its 5000 back.
    begin("abc");
    session.SetCurrentTime(find("c")->GetStart());
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    DeleteObjects(session, {find("c 1")->Serial()}, "");
    Add<MVObjectText>("конец", 15'000, 20'000);
    say("c", 12'000);
    EXPECT_EQ(find("конец")->duration, 7000);
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    EXPECT_EQ(find("конец")->duration, 5000) << "a closing title, too";

    // Adding a photo behind doesn't take back the time that "c" has got for its words, unlike the
    // moves and deletions above.
    begin("abc");
    say("c", 9000);
    AddPhoto();
    EXPECT_EQ(find("c")->duration, 9000) << "the film is made in this order";

    // The words on "c" start at 10'000 and end at 24'000, so the last photo, from 15'000, lasts
    // 9000. With "c" in front, they end within the show and "d" has 5000.
    begin("abcd");
    say("c", 14'000);
    EXPECT_EQ(find("d")->duration, 9000);
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    EXPECT_EQ(find("d")->duration, 5000);

    // The last photo is replaced, once without and once with words of its own. The new one has to
    // take the whole time until 24'000, and also to remember that 5000 of it are its own length.
    for (const bool isSilent : {true, false}) {
        begin("abcd");
        say("c", 14'000);
        if (!isSilent) say("d", 1000);
        EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
        {
            // The edit is closed by these braces before the next slide is moved, so that the two
            // changes don't mix.
            MVEdit edit(session, "");
            ExchangePhoto(session, edit, *FindDeletedPhoto(session), photo_.CreateObject()).SetName("e");
        }
        EXPECT_EQ(GetTimeSpan(*find("e")), (MVTimeSpan{15'000, 24'000})) << "until all is said";
        EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
        EXPECT_EQ(find("e")->duration, 5000) << "as the one before it";
    }

    // The words on "a" last 12'000. Without "c" between them, "d" with its own words is the third
    // slide, so "a" gets 2000 more to let the others end there. The title at 1000-3000 doesn't
    // stretch with it, and the way back restores the text of all times.
    begin("abcdef");
    say("a", 12'000);
    say("d", 2000);
    Add<MVObjectText>("титр", 1000, 3000);
    const std::string before = times();
    EXPECT_EQ(MoveSlide(task, session, 2, 5), LResult::Done);
    EXPECT_EQ(find("a")->duration, 7000);
    EXPECT_EQ(GetTimeSpan(*find("титр")), (MVTimeSpan{1000, 3000}));
    EXPECT_EQ(MoveSlide(task, session, 5, 2), LResult::Done);
    EXPECT_EQ(times(), before);

    begin("abc");
    say("b", 5500);
    say("c", 4000);
    MVObject& photo = *find("b");
    // "b" is pulled 1000 over "a" and fades in, so its picture gets 1000 longer in front. Its keys
    // are shifted against that by -1000 to stay where they were. Moved to the start, it has its
    // own 5000 and this second, 6000 in all.
    SetTimeSpan(photo, 4000, photo.GetEnd());  // in the timeline, its start is dragged over the one before it
    photo.GetTransform().GetPosition().MapKeyTimes(-1000, 1);
    for (const double time : {0, 1000}) photo.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(photo.duration, 6000) << "with the fade";

    begin("abc");
    say("a", 6000);
    say("b", 2000);
    // This plays a change by hand in the timeline: pictures that start before 6000 get 3000 longer
    // and sounds there stay, while whatever starts later is shifted by 3000. The words had held
    // "a" for 6000, and the 9000 now count as the user's own choice, even without "b" behind it.
    for (MVObject& object : Composition().Objects()) {  // in the timeline, the first one gets longer
        object.GetStart() < 6000 ? void(object.duration += IsSound(object) ? 0 : 3000) : void(object.origin += 3000);
    }
    Composition().duration += 3000;
    EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
    EXPECT_EQ(find("a")->duration, 9000) << "as the user wants it now";

    // "b" fades in over "a", is moved in front and gets words there, when it has no fade. Moving
    // it back behind "a" and once more to the front brings the fade and takes it away, and this
    // must leave no trace in the times.
    begin("abc");
    find("a")->duration = 6000;
    for (const double time : {0, 1000}) find("b")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    say("b", 12'000);
    say("c", 3000);
    const std::string inFront = times();
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(times(), inFront) << "though it has faded in meanwhile";

    // Words of 3500 and 9500 have held the photo "b". It is deleted, and a film takes the place,
    // which gets its own length of 7000 and not the time the photo had been given.
    begin("abc");
    for (const int64_t length : {3500, 9500}) say("b", length);
    say("c", 1000);
    session.SetCurrentTime(find("b")->GetStart());
    DeleteObjects(session, {find("b")->Serial()}, "");
    MVEdit edit(session, "");
    MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), 7000);
    EXPECT_EQ(ExchangePhoto(session, edit, *FindDeletedPhoto(session), film.CreateObject()).duration, 7000);
}

// Subtitles and words lie at times of the film, so at another speed their times are divided by it:
// 6000-9000 comes to 12'000-18'000 at 0.5 and to 3000-4500 at 2. At normal speed, all must be as
// before.
TEST_F(SlideShow, SubtitlesAndWordsStayWithThePicturesOfAFilmAtAnySpeed) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 20'000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 20'000).CreateObject());
    AddPhoto();
    Add<MVObjectText>("раз", 6000, 9000);
    Add<MVObjectText>("три", 14'000, 18'000);
    MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 2000).CreateObject());
    words.flags |= kIsWords;
    words.origin = 6000;
    const std::string before = times();
    for (const double speed : {0.5, 2.0}) {
        SetObjectSpeed(session, find("f")->Serial(), speed);
        EXPECT_EQ(GetTimeSpan(*find("раз")), (MVTimeSpan{6000 / speed, 9000 / speed}));
        EXPECT_EQ(GetTimeSpan(*find("три")), (MVTimeSpan{14'000 / speed, 18'000 / speed}));
        EXPECT_EQ(words.GetStart(), 6000 / speed);
    }
    SetObjectSpeed(session, find("f")->Serial(), 1);
    EXPECT_EQ(times(), before);

    // With the film cut to 10'000, the words at 14'000 have no picture. They must not be lost or
    // left at the end, but be back at 14'000 with the full length.
    words.origin = 14'000;
    for (const double length : {10'000, 20'000}) EXPECT_EQ(SetSlideLength(task, session, 0, length), LResult::Done);
    EXPECT_EQ(words.GetStart(), 14'000) << "they return with their pictures";

    // The next photo fades in over its end.
    MVObject& photo = *find("photo");
    // The photo now covers the film's last second while it fades in. The subtitle still follows
    // the film's own time, 6000 / 2 = 3000, as if nothing lay over its end.
    SetTimeSpan(photo, photo.GetStart() - 1000, photo.GetEnd());
    for (const double time : {0, 1000}) photo.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    SetObjectSpeed(session, find("f")->Serial(), 2);
    EXPECT_EQ(GetTimeSpan(*find("раз")), (MVTimeSpan{3000, 4500}));
}

// The film is cut and restored through the length of its last slide. Subtitles that lie before the
// cut keep their times, and the last one ends with the film at most. With 20'000 again, the text
// of all times must be the same.
TEST_F(SlideShow, SubtitlesStayWithThePicturesOfAFilmOfAnyLength) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 20'000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 20'000).CreateObject());
    AddPhoto();
    Add<MVObjectText>("раз", 2000, 5000);
    Add<MVObjectText>("два", 6000, 9000);
    Add<MVObjectText>("три", 14'000, 18'000);
    MVNumberParameter& opacity = find("раз")->GetTransform().GetOpacity();  // fades out
    for (const double time : {2000, 3000}) opacity.SetKeyAtTime((3000 - time) / 1000, time);
    const std::string before = times();
    // Sets the length of the whole film, though a length can only be typed for one slide and the
    // subtitles divide the film into several. It takes the last slide before the photo and
    // subtracts what the other slides take. If that last one has 2000 of 20'000, the others have
    // 18'000, and for 18'500 it is set to 500.
    const auto setLength = [&](double length) {
        const size_t last = SlideOf("photo") - 1;
        const double others = find("f")->duration - ListSlides(Composition())[last].GetLength();
        EXPECT_EQ(SetSlideLength(task, session, last, length - others), LResult::Done);
    };
    for (const double length : {18'500, 12'000, 10'000}) {
        setLength(length);
        EXPECT_EQ(GetTimeSpan(*find("раз")), (MVTimeSpan{2000, 5000})) << length;
        EXPECT_EQ(GetTimeSpan(*find("два")), (MVTimeSpan{6000, 9000})) << length;
        // The last subtitle lies at 14'000-18'000. For 18'500 it is complete, for 12'000 and
        // 10'000 its end is the end of the film, which is before its old start.
        EXPECT_EQ(find("три")->GetEnd(), std::min(length, 18'000.0));
    }
    setLength(20'000);
    EXPECT_EQ(times(), before);

    MVObject& next = *find("photo");  // now it fades in over the end of the film, and the last subtitle
    SetTimeSpan(next, next.GetStart() - 1000, next.GetEnd());
    for (const double time : {0, 1000}) next.GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    // The photo is moved in front and back while the film is short. So the times of the subtitles
    // have to be kept over moves, too, until the film has its 20'000 again.
    for (const double length : {15'000, 7000}) {  // there, the fade is longer than the last subtitle
        setLength(length);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("photo"), 0), LResult::Done);
        EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("f")), LResult::Done);
        setLength(20'000);
        EXPECT_EQ(GetTimeSpan(*find("два")), (MVTimeSpan{6000, 9000}));
        EXPECT_EQ(GetTimeSpan(*find("три")), (MVTimeSpan{14'000, 18'000})) << length;
    }

    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);
    EXPECT_EQ(ListSlides(Composition())[0].end, 3000) << "where it begins to fade out";
}

// The subtitle ends at 3500, before the cut at 4000, and the frame that begins during it ends at
// 6200, behind the cut. Just the frame may be shortened, to 1200-4000, and with 9000 it must end
// at 6200 again.
TEST_F(SlideShow, ASubtitleKeepsItsLengthThoughWhatLiesOverItIsCutOff) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 9000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 9000).CreateObject());
    AddPhoto();
    Add<MVObjectText>("титр", 0, 3500);
    Add<MVObjectShape>("рамка", 1200, 6200);
    for (const double length : {4000, 9000}) {
        EXPECT_EQ(SetSlideLength(task, session, 0, length), LResult::Done);
        EXPECT_EQ(GetTimeSpan(*find("титр")), (MVTimeSpan{0, 3500}));
        EXPECT_EQ(GetTimeSpan(*find("рамка")), (MVTimeSpan{1200, std::min(length, 6200.0)}));
    }
}

// The film is cut to 4000, exactly where the subtitle ends with its fade. The four keys at 0,
// 1000, 2000 and 3000, counted from the start of the subtitle, must neither move nor be squeezed,
// in both directions.
TEST_F(SlideShow, SubtitlesThatFadeStayWithThePicturesOfAShorterFilm) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 9000;
    MVObject& film = Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 9000).CreateObject());
    AddPhoto();
    Add<MVObjectText>("титр", 1000, 4000);
    for (int i = 0; i < 4; ++i) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(i % 3 > 0, 1000 * i);
    for (const int64_t length : {4000, 9000}) {
        SetObjectDuration(session, film.Serial(), length);
        EXPECT_EQ(GetTimeSpan(*find("титр")), (MVTimeSpan{1000, 4000})) << length;
        EXPECT_THAT(find("титр")->GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(0, 1000, 2000, 3000));
    }
}

// The subtitle starts at 3200, 800 before the film, so it belongs to the photo's slide as well.
// Adding photos behind the film three times must not stretch it to the film's end or move it.
TEST_F(SlideShow, ASubtitleThatBeginsBeforeItsFilmKeepsItsEnd) {
    for (const char* const name : {"титул", "подпись", "b", "c", "d"}) Composition().DeleteObject(*find(name));
    SetTimeSpan(Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 6000).CreateObject()),
                4000, 10'000);
    Composition().duration = 10'000;
    Add<MVObjectText>("титр", 3200, 6500);
    for (int i = 0; i < 3; ++i) {
        AddPhoto();
        EXPECT_EQ(GetTimeSpan(*find("титр")), (MVTimeSpan{3200, 6500})) << i;
    }
}

// A recording of 46'000 is cut into three parts of 15'000, one for each photo. The moves come in
// pairs, the second of which undoes the first. After each of them the part has the same span as
// its photo, and at the end the show is as before.
TEST_F(SlideShow, EachPartOfANarrationGoesWithItsPhoto) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 45'000;
    for (int i = 0; i < 3; ++i) {
        MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 46'000).CreateObject());
        words.inPoint = 15'000 * i;
        words.SetName(FormatString("words %d", i));
        MVObject& photo = Composition().AppendChild(photo_.CreateObject());
        photo.SetName(FormatString("photo %d", i));
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
        for (MVObject* const each : {&words, &photo}) SetTimeSpan(*each, 15'000 * i, 15'000 * (i + 1));
    }
    const std::string before = times();
    for (const auto& [from, to] : {std::pair{2, 0}, {0, 2}, {1, 0}, {0, 1}}) {
        EXPECT_EQ(MoveSlide(task, session, from, to), LResult::Done);
        for (const std::string part : {"0", "1", "2"})
            EXPECT_EQ(GetTimeSpan(*find("words " + part)), GetTimeSpan(*find("photo " + part)));
    }
    EXPECT_EQ(times(), before);
}

// The voice is moved to 7200, 800 before "c". The first slide gets shorter by 1000 and then its
// old length, and the voice keeps this distance from its photo both times.
TEST_F(SlideShow, AVoiceGoesOnBeginningBeforeItsPhoto) {
    session.showsStoryboard = true;
    find("слова")->origin -= 800;
    for (const int i : {0, 1}) {
        EXPECT_EQ(SetSlideLength(task, session, 0, i == 0 ? 3000 : 4000), LResult::Done);
        EXPECT_EQ(find("слова")->GetStart(), find("c")->GetStart() - 800) << i;
    }
}

// A voice of 7000 on "a" runs over "b". With "a" at the end, from 12'000, there is no next photo,
// so the show lasts until 19'000. On the way back the last photo must give up this extra time.
TEST_F(SlideShow, AVoiceFromTheTimelineIsHeardToItsEndWithTheLastPhoto) {
    session.showsStoryboard = true;
    for (const char* const name : {"слова", "песня", "титул"}) Composition().DeleteObject(*find(name));
    Composition().AppendChild(MVAudioSource("/об a.wav", 1000, 1, 7000).CreateObject());  // goes on over b
    const std::string before = times();
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("d")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("об a")), (MVTimeSpan{12'000, 19'000}));
    EXPECT_EQ(Composition().duration, 19'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), 0), LResult::Done);
    EXPECT_EQ(times(), before);
}

// Words of 12'000 hold "a" until "b" begins with its own. Then a drawing, a zoom of the photo or a
// caption is added within this time. When "b" is deleted, these additions must keep their spans
// and keys, though "a" was made longer just for its words.
TEST_F(SlideShow, WhatWasAddedToLongWordsKeepsItsTimes) {
    session.showsStoryboard = true;
    for (const char* const addition : {"keys", "zoom", "caption"}) {
        Composition().RemoveChildren();
        Composition().duration = 0;
        for (const char* const name : {"a", "b", "c"}) AddPhoto().SetName(name);
        for (const char* const name : {"a", "b", "c"}) {
            session.SetCurrentTime(find(name)->GetStart());
            std::unique_ptr<MVObject> words[] = {
                MVAudioSource("/w.wav", 1000, 1, *name == 'a' ? 12'000 : 2000).CreateObject()};
            PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
            Composition().AppendChild(std::move(words[0]));
        }
        Add<MVObjectShape>("рот", 0, 12'000);
        MVObject& mouth = *find("рот");
        if (*addition == 'c') SetTimeSpan(mouth, 4000, 9000);
        // The first letter of the case selects the object and its keys: "zoom" puts them on the
        // photo, "keys" on the drawing. "caption" adds no keys and shortens the drawing to
        // 4000-9000 instead.
        MVPointParameter& scale = (*addition == 'z' ? *find("a") : mouth).GetTransform().GetScale();
        for (const double time : {0, 3000, 6000}) {
            if (*addition != 'c') scale.AddKeyAtTime(time);
        }
        const MVTimeSpan span = GetTimeSpan(mouth);
        const std::vector<double> keys = scale.CopyKeyTimes();
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
        EXPECT_EQ(GetTimeSpan(mouth), span) << addition;
        EXPECT_EQ(scale.CopyKeyTimes(), keys) << addition;
    }
}

// "b" fades in over "a" until 5000 and its words wait for that. Without the photo there is nothing
// to wait for, so they start with the slide at 4000, which has to remain with the words alone on
// it.
TEST_F(SlideShow, WordsThatWaitedForAPhotoKeepItsSlideWithoutThat) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("подпись"));
    find("a")->duration = 5000;
    MVObject& words = *find("слова");
    words.flags |= kIsWords;
    SetTimeSpan(words, 5000, 8000);
    session.SetCurrentTime(6000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    EXPECT_EQ(words.GetStart(), 4000);
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 8000, 12'000));
}

// A song would go on as it was.
TEST_F(SlideShow, VoicesStayWithTheirDrawnSlides) {
    // A drawing with ten keys, one each second, makes slides of 1000. Deleting the second slide
    // shifts the later voice by 1000, from 4900 to 3900. The next deletion would bring it to 2900,
    // into the first voice that ends at 3000, so it starts there.
    Composition().RemoveChildren();
    Composition().duration = 10'000;
    Add<MVObjectShape>("рыцарь", 0, 10'000);
    for (int i = 0; i < 10; ++i) position(0).SetKeyAtTime({0.1 * i, 0}, 1000 * i);
    for (const auto& [start, length] : {std::pair{300, 2700}, {4900, 5100}})
        Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, length).CreateObject()).origin = start;
    for (const char* const sounds : {"w 300-3000 w 3900-9000 ", "w 300-3000 w 3000-8100 "}) {
        EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
        EXPECT_THAT(times(), testing::EndsWith(sounds));
    }
}

// Slide 2 covers 12'000-18'000. The voice and the early shape begin 430 before it, the late one
// ends 500 behind it. Moving the slide one place forwards shifts the three as a whole by 6000, for
// example 11'570 to 5570, and cuts nothing at the borders.
TEST_F(SlideShow, WhatReachesOntoTheDrawnSlideBesideItsOwnMovesAsAWhole) {
    Composition().RemoveChildren();
    Composition().duration = 6000;
    Add<MVObjectShape>("лодка", 0, 6000);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (size_t slide = 0; slide < 4; ++slide) EXPECT_EQ(SetSlideLength(task, session, slide, 6000), LResult::Done);
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 5500).CreateObject()).origin = 11'570;
    Add<MVObjectShape>("ранняя", 11'570, 18'000);
    Add<MVObjectShape>("поздняя", 12'000, 18'500);
    find("поздняя")->GetTransform().GetOpacity().SetKeyAtTime(0, 0);  // it fades in
    find("поздняя")->GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    EXPECT_EQ(MoveSlide(task, session, 2, 1), LResult::Done);
    EXPECT_EQ(times(), "лодка 0-24000 w 5570-11070 ранняя 5570-12000 поздняя 6000-12500 ");
}

// In a show of two slides, what begins with it may be music, but a voice has a single channel.
TEST_F(SlideShow, NewWordsWaitForAVoiceFromTheTimelineAlsoOnTheSecondOfTwoSlides) {
    // The keys at 0 and 3000 make two slides, and the voice from 0 on ends at 4300, on the second.
    // New words at the current time 5000 belong to the second slide, too, but may not start at
    // 3000 with it.
    Composition().RemoveChildren();
    Composition().duration = 11'000;
    Add<MVObjectShape>("рыцарь", 0, 11'000);
    for (const double time : {0, 3000}) position(0).SetKeyAtTime({time / 10'000, 0}, time);
    const MVObject& voice = Composition().AppendChild(MVAudioSource("/a.wav", 1000, 1, 4300).CreateObject());
    session.SetCurrentTime(5000);
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/b.wav", 1000, 1, 2000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words);
    EXPECT_GE(words[0]->GetStart(), voice.GetEnd()) << "two voices at once";
}

// An arrow that grows there makes three slides of one.
TEST_F(SlideShow, WordsOnADrawnSlideDontStopWhatWasAnimatedThereInTheTimeline) {
    // The arrow's keys at 1000 and 2500 divide its slide of 14'500. Behind a slide of 1000, the
    // parts begin at 1000, 2000 and 3500. Moved back in front, they begin at 0, 1000 and 2500
    // again.
    Composition().RemoveChildren();
    Composition().duration = 1000;
    Add<MVObjectShape>("рыцарь", 0, 1000);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 14'500), LResult::Done);
    Add<MVObjectShape>("стрелка", 0, 14'500);
    for (const double time : {1000, 2500}) find("стрелка")->GetTransform().GetScale().SetKeyAtTime({time, time}, time);
    EXPECT_EQ(MoveSlide(task, session, 0, 3), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3500)) << "it is moved with all that is animated there";
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    // Words of 12'000 fit into the 14'500 of these slides, so the next one still begins there.
    // Further words of 4000 start at 12'000 and need the time until 16'000. It is the last part
    // that gets longer, while the animated ones keep their starts.
    for (const auto& [time, length, start, end] : {std::tuple{0, 12'000, 0, 14'500}, {5000, 4000, 12'000, 16'000}}) {
        session.SetCurrentTime(time);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/b.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2500, end));
        EXPECT_EQ(Composition().AppendChild(std::move(words[0])).GetStart(), start);
    }
}

// Words on "d" are there first, so those of 10'000 on "c" can't run over it. "c" lasts the full
// 10'000, and "d" just moves and keeps its 4000.
TEST_F(SlideShow, OnlyOneSlideGetsLongerForNewWords) {
    for (const char* name : {"подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    for (const auto& [start, length] : {std::pair{12'000, 1000}, {8000, 10'000}}) {
        session.SetCurrentTime(start);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/a.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0]));
    }
    EXPECT_THAT(times(), testing::HasSubstr("c 8000-18000 d 18000-22000"));
}

// People speak in films, too. But words about a film may go on with the next one: it may be a part of the same.
TEST_F(SlideShow, AGreetingOnAPhotoEndsBeforeAFilm) {
    // Two films of 6000 with sound are added behind the photos. Words of 7000 on "d" end at
    // 19'000, and the first film starts there instead of at 16'000. The next words are said on
    // that film and run 1000 over the second, which must not shift anything: the same text is
    // expected in both passes.
    for (const char* name : {"подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    for (int i = 0; i < 2; ++i) {
        added_.clear();
        added_.push_back(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 6000, 1000, 1, 6000).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        Composition().InsertChild(0, std::move(added_[0]));
    }
    for (const int64_t start : {12'000, 19'000}) {
        session.SetCurrentTime(start);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/a.wav", 1000, 1, 7000).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0]));
        EXPECT_THAT(times(), testing::StartsWith("film 25000-31000 film 19000-25000 ")) << start;
    }
}

// The film was cut from 15'000 to 7500. Words of 14'000 on it would fit into its full length, but
// it must not be made longer again for them. The photo behind keeps its start at 7500, whatever is
// recorded on either.
TEST_F(SlideShow, SeveralVoicesMakeAFilmNoLongerThanTheUserHasCutIt) {
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    added_.push_back(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 15'000).CreateObject());
    const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added_);
    Composition().InsertChild(place, std::move(added_[0]));
    EXPECT_EQ(SetSlideLength(task, session, 0, 7500), LResult::Done);
    const MVObject& photo = AddPhoto();
    for (const auto& [time, length] : {std::pair(7500, 2500), {0, 14'000}, {0, 2500}}) {
        session.SetCurrentTime(time);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/голос.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words);
        Composition().AppendChild(std::move(words[0]));
    }
    EXPECT_EQ(photo.GetStart(), 7500);
}

// Four photos of 200 each make an animation of 800. A sound of 500 lies over more than two of
// them, and one of 120 starts at 200 while the first is still heard. Neither may wait or hold a
// photo, as they would with photos of usual length.
TEST_F(SlideShow, PhotosOfAnAnimationKeepTheirLengthsWithShortSounds) {
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (size_t i = 0; i < 4; ++i) {
        AddPhoto();
        EXPECT_EQ(SetSlideLength(task, session, i, 200), LResult::Done);
    }
    for (const auto& [time, length] : {std::pair(0, 500), {200, 120}}) {
        session.SetCurrentTime(time);
        std::unique_ptr<MVObject> sound[] = {MVAudioSource("/бум.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), sound);
        EXPECT_EQ(Composition().AppendChild(std::move(sound[0])).GetStart(), time);
    }
    EXPECT_EQ(MoveSlide(task, session, 2, 3), LResult::Done);
    EXPECT_EQ(Composition().duration, 800);
}

// On a slide of 16'000 three sentences last 11'500 together, with pauses between them. That is
// more than the 9000 and 5000 that are typed, so their times can't stay. Their order must, and
// none may start before the one in front of it ends.
TEST_F(SlideShow, SentencesAreStillSaidOneAfterTheOtherOnAShorterSlide) {
    SetTimeSpan(*find("d"), 12'000, 28'000);
    Composition().duration = 28'000;
    AddPhoto();
    const struct { int64_t start, length; } sentences[] = {{12'000, 2000}, {15'500, 5500}, {22'000, 4000}};
    std::vector<MVObject*> said;
    for (const auto& [start, length] : sentences) {
        said.push_back(&Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, length).CreateObject()));
        said.back()->origin = start;
        said.back()->flags |= kIsWords | (said.size() > 1 ? kFollowsWords : 0);
    }
    for (const double length : {9000, 5000}) {
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), length), LResult::Done);
        for (size_t i = 1; i < said.size(); ++i) EXPECT_GE(said[i]->GetStart(), said[i - 1]->GetEnd()) << length;
    }
}

// "a" is cut to 1000 while "b" stays at 5000, so both sentences lie in the gap between them. When
// the slide gets 2000, "b" starts at 2000 and the gap is closed. The sentences line up from there,
// 2000-3000 and 3000-4000, instead of starting together.
TEST_F(SlideShow, SentencesBehindAShorterPhotoAreStillSaidOneAfterTheOther) {
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (const char* name : {"a", "b"}) AddPhoto().SetName(name);
    find("a")->duration = 1000;  // in the timeline
    for (const int64_t start : {1500, 2700}) {
        MVObject& sound = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 1000).CreateObject());
        sound.SetName(FormatString("%d", start));
        sound.origin = start;
    }
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 2000), LResult::Done);
    EXPECT_EQ(times(), "b 2000-7000 a 0-2000 1500 2000-3000 2700 3000-4000 ");
}

// A sound of no length starts and ends at the same time. If it were compared with itself as one
// that ends where it starts, it could push itself on and on, so the test is that the change gets
// done for words and for songs. The lengths differ so that the second pass changes something, too.
TEST_F(SlideShow, SoundsOfNoLengthDontWaitForThemselves) {  // a file may hold some
    for (const uint32_t kind : {kIsWords, kIsSong}) {
        MVObject& sound = Composition().AppendChild(MVAudioSource("/s.wav", 1000, 2, 100'000).CreateObject());
        SetTimeSpan(sound, 9000, 9001);
        sound.duration = 0;
        sound.flags |= kind;
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), kind == kIsWords ? 3000 : 2000), LResult::Done);
    }
}

// The parts are flagged as a song, but they are pieces of 3000 from one recording, a pause of 1000
// left out behind each. The last has 4000. When "d" is moved in front, its piece must go with it,
// so they are treated as sentences despite the flag.
TEST_F(SlideShow, ALongRecordingThatWasCutIntoSentencesGoesWithItsPhotos) {
    for (const char* name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    for (int i = 0; i < 4; ++i) {
        MVObject& sentence = Composition().AppendChild(MVAudioSource("/r.wav", 1000, 1, 30'000).CreateObject());
        sentence.flags |= kIsSong;
        sentence.inPoint = 4000 * i;
        sentence.duration = 3000 + (i == 3 ? 1000 : 0);
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    for (const MVObject* const sound : Composition().ListObjects()) {
        if (!IsSound(*sound)) continue;
        // The photo's name follows from the place in the recording: 0 gives "a", 4000 "b", 8000
        // "c" and 12'000 "d". This works after the move, since the inPoint doesn't change.
        const char name[] = {static_cast<char>('a' + sound->inPoint / 4000), 0};
        EXPECT_EQ(sound->GetStart(), find(name)->GetStart()) << name;
    }
}

// A verse of 7900 is shared by "a" and "b". With "a" at the end it has no photo to run over, so
// "a" lasts 7900. When "b" follows there as well, they share it again and both return to 4000.
TEST_F(SlideShow, PhotosThatShareWordsHaveTheirLengthsAgainWhenAllHaveMoved) {
    Composition().DeleteObject(*find("песня"));
    find("слова")->flags |= kIsWords;
    MVObject& verse = Composition().AppendChild(MVAudioSource("/v.wav", 1000, 1, 7900).CreateObject());
    verse.flags |= kIsWords;                // over "a" and "b"
    RememberWaitForFade(*find("a"), 1000);  // when it was a small picture on another photo
    const auto move = [&](const char* photo, size_t to) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(photo), to), LResult::Done);
    };
    move("a", ListSlides(Composition()).size() - 1);
    EXPECT_EQ(find("a")->duration, 7900) << "nobody speaks behind the end";
    move("b", ListSlides(Composition()).size() - 1);
    EXPECT_EQ(find("a")->duration, 4000);
    EXPECT_EQ(find("b")->duration, 4000);
    EXPECT_EQ(verse.GetStart(), find("a")->GetStart());
}

// The verse ends at 8250, 250 after the start of "c", and the next words follow at once. With "c"
// directly behind "a", they still start 250 behind "c", and "a" may not be stretched for that. The
// second move puts "b" back and must restore all times.
TEST_F(SlideShow, APauseBeforeWordsMakesNoPhotoLongerOnceOthersAreBetweenThem) {
    for (const char* name : {"титул", "подпись", "песня"}) Composition().DeleteObject(*find(name));
    opacity().ReplaceKeys({});
    MVObject& verse = Composition().AppendChild(MVAudioSource("/v.wav", 1000, 1, 8250).CreateObject());
    verse.flags |= kIsWords;  // over "a" and "b"
    find("слова")->flags |= kIsWords;
    find("слова")->origin = verse.GetEnd();
    const std::string before = times();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("слова")->GetStart(), find("c")->GetStart() + 250);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(times(), before);
}

// "b" is stretched to 14'000 and the figure on it has keys at 0, 2000, 4000 and 8000, so the photo
// becomes several slides. Words are on the first and the third pose. After one pose was moved to
// the end, shortening "a" by 1000 must shift the other starts by just 1000.
TEST_F(SlideShow, PosesOnAPhotoKeepTheLengthsThatTheyNeedForTheirWords) {
    for (const char* name : {"песня", "титул", "слова"}) Composition().DeleteObject(*find(name));
    opacity().DropKeys(0);
    for (const auto& [name, start] : {std::pair("b", 4000), {"c", 18'000}, {"d", 22'000}})
        SetTimeSpan(*find(name), start, start + (*name == 'b' ? 14'000 : 4000));
    Composition().duration = 26'000;
    MVObject& figure = *find("подпись");
    SetTimeSpan(figure, 4000, 18'000);
    for (const double time : {0, 2000, 4000, 8000}) {
        figure.GetTransform().GetPosition().SetKeyAtTime({time / 50'000, 0}, time);
        figure.GetTransform().GetScale().AddKeyAtTime(time);
        figure.GetTransform().GetRotation().AddKeyAtTime(time);
    }
    for (const auto& [start, length] : {std::pair(4000, 3500), {8000, 1500}}) {
        MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, length).CreateObject());
        words.origin = start;
        words.flags |= kIsWords;
    }
    EXPECT_EQ(MoveSlide(task, session, 2, 6), LResult::Done);
    std::vector<double> before = starts();
    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);
    for (size_t i = 1; i < before.size(); ++i) EXPECT_EQ(starts()[i], before[i] - 1000) << times();
}

// The first picture lasts 2'400'000, and the voice goes on 3900 longer, over "b". Both are moved
// to the end one after the other. The voice is then about as long as both pictures, but sharing it
// must not make the long one shorter than it was.
TEST_F(SlideShow, ALongFilmStaysWholeBehindOthers) {
    for (const char* name : {"песня", "титул", "подпись"}) Composition().DeleteObject(*find(name));
    constexpr int64_t kFilm = 2'400'000;
    // The others are shifted by the length that "a" gains over its former 4000, so that they still
    // follow it without a gap.
    for (const char* name : {"b", "c", "d", "слова"}) find(name)->origin += kFilm - 4000;
    find("a")->duration = kFilm;
    Composition().duration = kFilm + 12'000;
    find("слова")->flags |= kIsWords;
    Composition().AppendChild(MVAudioSource("/v.wav", 1000, 1, kFilm + 3900).CreateObject()).flags |= kIsWords;
    for (const char* name : {"a", "b"})
        EXPECT_EQ(MoveSlide(task, session, SlideOf(name), ListSlides(Composition()).size() - 1), LResult::Done);
    EXPECT_GE(find("a")->duration, kFilm);
}

// The words last 7000 + 5000 = 12'000. Typing 5000 for the first slide leaves them whole, as they
// go on over the second. Typing 3000 for the last slide means to hear less: the show ends at 5000
// + 3000 = 8000. Pasting it all elsewhere must not bring the cut words back.
TEST_F(SlideShow, OnlyTheLengthOfTheLastSlideCutsWordsOff) {
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 2; ++i) AddPhoto();
    for (const int64_t length : {7000, 5000}) {
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/голос.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words);
        Composition().AppendChild(std::move(words[0]));
    }
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    EXPECT_EQ(Composition().duration, 12'000);
    EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
    EXPECT_EQ(Composition().duration, 8000);

    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().duration, 8000) << "in a copy of the show, too";
}

// "a" has words of 12'000 and is typed as 7000. After moving it away and back, and after deleting
// "b", the next photo must still start at 7000, though the words then overlap with those of the
// next slides.
TEST_F(SlideShow, ATypedLengthThatCutsWordsOffStaysWhateverFollows) {
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (const char* const name : {"a", "b", "c", "d"}) AddPhoto().SetName(name);
    const auto addWords = [&](const char* photo, int64_t length) {
        session.SetCurrentTime(find(photo)->GetStart());
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/w.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0]));
    };
    for (const auto& [photo, length] : {std::pair("a", 12'000), {"b", 3000}, {"c", 3000}}) addWords(photo, length);
    EXPECT_EQ(SetSlideLength(task, session, 0, 7000), LResult::Done);
    const std::string before = times();
    EXPECT_EQ(MoveSlide(task, session, 0, 3), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 3, 0), LResult::Done);
    EXPECT_EQ(times(), before);
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(find("c")->GetStart(), 7000);

    // New words on "c" are another case than those that were there when the length was typed. "a"
    // now waits until its own have ended, at 12'000, and this has to outlast the moves as well.
    addWords("c", 2000);  // nobody has wanted to hear these together with others
    EXPECT_EQ(find("c")->GetStart(), 12'000);
    EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 2, 1), LResult::Done);
    EXPECT_EQ(find("c")->GetStart(), 12'000) << times();
}

// A recording with two channels is no song here, though it is longer than the show: it starts at
// 4000 or 0 with the current slide, is not cut, and the show ends with it, at 29'000 or 25'000.
TEST_F(SlideShow, ALongRecordingBeginsWithItsSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("слова"));
    Composition().DeleteObject(*find("песня"));
    for (const int64_t start : {4000, 0}) {
        session.SetCurrentTime(start);
        std::unique_ptr<MVObject> recorded[] = {MVAudioSource("/рассказ.wav", 1000, 2, 25'000).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), recorded, {}, true);
        MVObject& story = Composition().AppendChild(std::move(recorded[0]));
        EXPECT_EQ(story.GetStart(), start);
        EXPECT_EQ(story.duration, 25'000);
        EXPECT_EQ(Composition().duration, story.GetEnd()) << "all of it is heard";
        Composition().DeleteObject(story);
        // From the second pass on, a song of 90'000 is there as well, so the recording can't be
        // taken for the missing music.
        Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 2, 90'000).CreateObject());
    }
}

// A title of 4000 takes the place of "a". A recording of 25'000 starts on it and is longer than
// the whole show. The title isn't held for it, so "b" still starts at 4000, while the end of the
// show moves to 25'000.
TEST_F(SlideShow, ALongRecordingGoesOnOverThePhotosBehindATitle) {
    session.showsStoryboard = true;
    for (const char* name : {"титул", "подпись", "слова", "a"}) Composition().DeleteObject(*find(name));
    Add<MVObjectText>("начало", 0, 4000);
    find("начало")->GetTransform().GetAnchor().AddKeyAtTime(0);
    session.SetCurrentTime(0);
    std::unique_ptr<MVObject> recorded[] = {MVAudioSource("/рассказ.wav", 1000, 2, 25'000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), recorded, {}, true);
    EXPECT_EQ(find("b")->GetStart(), 4000) << "the title is as short as before";
    EXPECT_EQ(Composition().duration, 25'000);
}

// In the timeline, they were put where nothing is seen.
TEST_F(SlideShow, WordsBehindTheOnlyTitleAreStillHeard) {
    // The title ends at 3000, and the words are put behind it at 4000 or 8000, where there is no
    // picture. A fresh show is built each time, with a single title.
    const auto begin = [&](int64_t start) -> MVObject& {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        Add<MVObjectText>("начало", 0, 3000);
        MVObject& words = Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 4000).CreateObject());
        words.origin = start;
        return words;
    };
    for (const int64_t start : {4000, 8000}) {
        const MVObject& words = begin(start);
        // The first photo takes 3000-8000, or until 12'000 if the words go on so long. The second
        // one ends at 13'000 in both cases, since the first then has its 5000 again. The words
        // keep their start, though the photos come in behind them.
        for (const int64_t end : {std::max<int64_t>(start + 4000, 8000), int64_t{13'000}}) {
            const size_t place = PlaceNewPhoto();  // from 3 s on, and then from 8 s
            Composition().InsertChild(place, std::move(added_[0]));
            EXPECT_EQ(GetTimeSpan(words).start, start);
            EXPECT_EQ(Composition().duration, end);
        }
    }
    const MVObject& words = begin(8000);
    // A new slide behind the title must not pull the words forwards to it. They stay at 8000 and
    // the show lasts until they end, at 12'000.
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(words.GetStart(), 8000);
    EXPECT_EQ(Composition().duration, 12'000);
}

// The voice starts at 2000, a second before the title ends, and goes on to 10'000. Photos are
// added behind the title, from 3000 on, and the span of the voice must not be cut or shifted by
// that.
TEST_F(SlideShow, AVoiceOverTheOnlyTitleIsHeardToItsEnd) {
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    Add<MVObjectText>("начало", 0, 3000);
    MVObject& words = Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 8000).CreateObject());
    words.origin = 2000;
    for (int i = 0; i < 2; ++i) {
        const size_t place = PlaceNewPhoto();
        Composition().InsertChild(place, std::move(added_[0]));
    }
    EXPECT_EQ(GetTimeSpan(words), (MVTimeSpan{2000, 10'000}));
}

// Two slides remain, and "a" is cut to 1000. Words of 1900 on it run over into "b", so they cover
// nearly half of the show. They must still be taken for words about "a" and follow it to the
// second place, not for music that stays at 0.
TEST_F(SlideShow, NewWordsStayWithTheirPhotoThoughTheyAreLongerThanTheOnlyOtherOne) {
    for (const char* name : {"подпись", "c", "d", "слова", "песня"}) Composition().DeleteObject(*find(name));
    Composition().duration = 8000;
    session.SetCurrentTime(0);
    EXPECT_EQ(SetSlideLength(task, session, 0, 1000), LResult::Done);
    added_.push_back(MVAudioSource("/new.wav", 1000, 1, 1900).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    MVObject& words = Composition().AppendChild(std::move(added_[0]));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("b")), LResult::Done);
    EXPECT_EQ(words.GetStart(), find("a")->GetStart());
}

// A recording is cut into three parts of 5000, one on each drawn slide. With the first slide at
// 3000, the second part starts later than its slide, at the end of the first. Deleting the first
// slide must take one part, so that two are left.
TEST_F(SlidesTest, PartsOfARecordingBelongToTheirDrawnSlides) {
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const int slide : {0, 1, 2}) {
        EXPECT_EQ(SetSlideLength(task, session, slide, 5000), LResult::Done);
        MVObject& part = Composition().AppendChild(MVAudioSource("/рассказ.wav", 1000, 1, 15'000).CreateObject());
        part.inPoint = 5000 * slide;
        part.duration = 5000;
    }
    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);  // the second part waits for the first one's end
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(std::ranges::count_if(Composition().Objects(), IsSound), 2) << times();
}

// The speech begins 500 behind the start of "a" and ends at 11'500, on "c". With "d" in front, "a"
// starts at 4000 and the speech at 4500, with the same pause.
TEST_F(SlideShow, WhatIsSaidAboutThreePhotosGoesAlongWithTheFirstOne) {
    for (const char* const name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    Composition().AppendChild(MVAudioSource("/речь.wav", 1000, 1, 11'000).CreateObject()).origin = 500;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    EXPECT_EQ(find("речь")->GetStart(), 4500);
}

// The sentences follow each other at 3600, 7600 and 10'600, each 400 or so away from a photo's
// start. The part of "b" behind its fade is cut to 2000, so "c" starts at 7000. Shifting the later
// ones by 1000 would bring them into the first, so all three keep their times.
TEST_F(SlideShow, ASentenceThatBeginsBeforeItsPhotoStillComesBeforeTheNextOne) {
    for (const char* const name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    const std::pair<int64_t, int64_t> sentences[] = {{3600, 4000}, {7600, 3000}, {10'600, 1000}};
    for (const auto& [start, length] : sentences)
        Composition().AppendChild(MVAudioSource("/раз.wav", 1000, 1, length).CreateObject()).origin = start;
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("b") + 1, 2000), LResult::Done);
    EXPECT_EQ(find("c")->GetStart(), 7000);
    EXPECT_THAT(times(), testing::HasSubstr("раз 3600-7600 раз 7600-10600 раз 10600-11600"));
}

TEST_F(SlideShow, SentencesFollowEachOther) {
    DeleteObjects(session, {find("слова")->Serial(), find("подпись")->Serial()}, "");
    // Records within an edit, so that one undo takes back one sentence. The current time is a
    // second behind the start of the photo, when "b" has faded in.
    const auto say = [&](const char* photo, const char* name, int64_t length) {
        session.SetCurrentTime(find(photo)->GetStart() + 1000);
        MVEdit edit(session, "Добавить файлы");
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/a.wav", 1000, 1, length).CreateObject()};
        words[0]->SetName(name);
        PlaceOnSlides(edit.ChangeProject(), Composition(), words);
        Composition().AppendChild(std::move(words[0]));
    };
    // Compares the starts of the photos in the order "a" to "d", whatever their order in the show,
    // and looks for the sentences in the text of all times.
    const auto expectStarts = [&](std::initializer_list<int64_t> photos, const std::string& words) {
        std::vector<int64_t> found;
        for (const char* const photo : {"a", "b", "c", "d"}) found.push_back(find(photo)->GetStart());
        EXPECT_THAT(found, testing::ElementsAreArray(photos)) << times();
        EXPECT_THAT(times(), testing::HasSubstr(words));
    };
    say("a", "раз", 5500);
    expectStarts({0, 4000, 8000, 12'000}, "раз 0-5500");  // goes on under b, where nobody speaks
    say("c", "три", 2000);
    say("b", "два", 4500);
    // "a" ends at 4500 and "b" fades in over the next second, so "два" starts at 5500, just when
    // "раз" ends. It lasts until 10'000, and "c" with its words follows there.
    expectStarts({0, 4500, 10'000, 14'000}, "раз 0-5500 три 10000-12000 два 5500-10000");  // b fades in until then
    EXPECT_TRUE(Composition().IsObjectThere(*find("b"), Composition().currentTime));
    session.Undo();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    // With "c" directly behind "a", there is no fade to use, so "a" is held until "раз" ends at
    // 5500. "c" with 4000 and then "b" follow.
    expectStarts({0, 9500, 5500, 13'500}, "раз 0-5500 три 5500-7500");
    session.Undo();
    // With "a" at the end, "раз" has no photo to run over and makes the show last until 12'000 +
    // 5500 = 17'500.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("d")), LResult::Done);
    expectStarts({12'000, 0, 4000, 8000}, "раз 12000-17500");
    EXPECT_EQ(Composition().duration, 17'500) << "nothing is cut off";
    session.Undo();

    say("a", "и раз", 1500);  // on the same slide, which lasts for both
    expectStarts({0, 7000, 11'000, 15'000}, "раз 0-5500 три 11000-13000 и раз 5500-7000");
    // Whatever length is typed, longer or shorter than the 7000 of both sentences, they follow
    // each other at 5500.
    for (const double length : {12'000, 3000, 6000}) {  // nothing changes the distance between them
        EXPECT_EQ(SetSlideLength(task, session, 0, length), LResult::Done);
        EXPECT_THAT(times(), testing::HasSubstr("раз 0-5500"));
        EXPECT_THAT(times(), testing::HasSubstr("и раз 5500-7000"));
    }
    // A length that was typed stays, whatever follows.
    say("b", "два", 1000);
    EXPECT_EQ(SetSlideLength(task, session, 0, 3000), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    // "a" has the typed 3000, though it has words until 7000. "три" waits for these on "c" and
    // ends at 9000, so "c" is held from 3000 until then, and "b" starts at 9000.
    expectStarts({0, 9000, 3000, 13'000}, "раз 0-5500 три 7000-9000");
    // Three steps go back: the move, the typed length and the last sentence. Both sentences on "a"
    // are left and must be deleted with its slide.
    for (int i = 0; i < 3; ++i) session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_FALSE(find("раз") || find("и раз"));

    say("d", "раз", 5500);
    say("d", "и раз", 1500);
    // The sentences on the last slide need 5500 + 1500. A length of 6000 cuts the second one and
    // is taken as typed. With 1000 the second could not be heard at all, so the slide lasts 7000.
    for (const double length : {6000, 1000}) {  // one of them can't be heard on such a short slide
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), length), LResult::Done);
        EXPECT_EQ(find("d")->duration, length == 6000 ? 6000 : 7000);
    }
}

// Sentences of 3000 and 1500 hold "a" for 4500. Moves of other photos, there and back, must not
// bring "a" back to its own 4000. A pause of 500 between the sentences, put there by hand, makes
// it 5000 with the next change.
TEST_F(SlideShow, ASlideLastsUntilItsSentencesEndWhateverChangesLater) {
    for (const char* name : {"титул", "подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    for (const int64_t length : {3000, 1500}) {
        session.SetCurrentTime(0);
        added_.clear();
        added_.push_back(MVAudioSource("/w.wav", 1000, 1, length).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_, {}, true);
        Composition().AppendChild(std::move(added_[0]));
    }
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(find("b")->GetStart(), 4500);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    }
    Composition().ListObjects().back()->origin += 500;  // a pause between them
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("b")->GetStart(), 5000);
}

// "раз" is on the slide when its photo is cut, and "два" is recorded on the empty slide. Without
// "раз", the second sentence alone must keep the slide. So four starts remain as before.
TEST_F(SlideShow, WordsKeepAnEmptiedSlideThoughTheFirstOnesGo) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("подпись"));
    Composition().DeleteObject(*find("слова"));
    const auto say = [&](const char* name) {
        session.SetCurrentTime(4000);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/a.wav", 1000, 1, 1000).CreateObject()};
        MVEdit edit(session, "");
        edit.ChangeComposition();
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0])).SetName(name);
    };
    say("раз");
    Composition().SelectObject(*find("b"));
    session.commands.Run(session, kCmdCut);
    say("два");
    DeleteObjects(session, {find("раз")->Serial()}, "Удалить объект");
    EXPECT_THAT(starts(), ElementsAre(0, 4000, 8000, 12'000));
    session.Undo();
    session.SetCurrentTime(0);
    // The last undo brought "раз" back. Pasting the cut photo at the start takes its words there
    // and adds a slide in front, so "c" goes from 8000 to 12'000.
    session.commands.Run(session, kCmdPaste);  // takes its words along
    EXPECT_EQ(find("раз")->GetStart(), 0);
    EXPECT_EQ(find("c")->GetStart(), 12'000) << times();
}

// Three sentences of 1000 stand at 4000, 5000 and 6000. Without the first, the others move up and
// keep their order. They must also start at 0 when "b" is moved in front, and not behind the time
// of the deleted one.
TEST_F(SlideShow, WordsThatAreRecordedAnewTakeThePlaceOfTheOldOnes) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    session.SetCurrentTime(4000);
    for (const char* const name : {"раз", "два", "три"}) {
        added_.clear();
        added_.push_back(MVAudioSource("/a.wav", 1000, 1, 1000).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_, {}, true);
        Composition().AppendChild(std::move(added_[0])).SetName(name);
    }
    DeleteObjects(session, {find("раз")->Serial()}, "");
    EXPECT_THAT(times(), testing::EndsWith("два 4000-5000 три 5000-6000 "));
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_THAT(times(), testing::EndsWith("два 0-1000 три 1000-2000 "));
}

// Of several photos with a speech, only the first one is deleted.
TEST_F(SlideShow, ASpeechIsNotHeardTogetherWithOthers) {
    for (const char* name : {"подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    const auto say = [&](const char* photo, const char* name, int64_t length) {
        MVObject& words = Composition().AppendChild(MVAudioSource("/a.wav", 1000, 1, length).CreateObject());
        words.SetName(name);
        words.origin = find(photo)->GetStart();
        words.flags |= kIsWords;
    };
    // A speech of 11'000 starts with "a", and another voice is on "b" at 4000. Without "a", the
    // speech would be heard together with it, so it goes with its photo.
    say("a", "речь", 11'000);
    say("b", "реплика", 2000);  // the user has made the first slide shorter than its words
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    EXPECT_FALSE(find("речь"));
    session.Undo();
    // With the answer on "d" instead, "b" and "c" are left without other words. The speech stays,
    // now from 0, and the answer waits until 11'000, although "d" starts at 8000.
    Composition().DeleteObject(*find("реплика"));
    say("d", "ответ", 2000);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("речь")->GetStart(), 0);
    EXPECT_EQ(find("ответ")->GetStart(), 11'000);

    session.Undo();
    // The speech is no longer flagged as words, so overlapping with another voice is no reason to
    // delete it. It lies at 2000-7500, partly on "b", and has to stay there.
    find("речь")->flags &= ~kIsWords;  // from the timeline, where others may speak at the same time
    SetTimeSpan(*find("речь"), 2000, 7500);
    say("b", "реплика", 2000);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    EXPECT_TRUE(find("речь"));
}

// New slides last a second. A recorded question was taken for a song.
TEST_F(SlideShow, ASlideOfTextsLastsAsLongAsItsNewWords) {
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectText>("Вопрос", 0, 5000);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The slide at 1000 gets the 3400 of its words, so the next starts at 4400 and lasts 2600,
    // until 7000. The sound of 60'000 is far longer than the show and begins at 0 without
    // stretching a slide.
    for (const auto& [now, length, start] : {std::tuple(1000, 3400, 1000), {4400, 2600, 4400}, {4400, 60'000, 0}}) {
        Composition().currentTime = now;
        added_.clear();
        added_.push_back(MVAudioSource("/new.wav", 1000, 1, length).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        EXPECT_EQ(added_[0]->GetStart(), start);
    }
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 4400));
    EXPECT_EQ(Composition().duration, 7000);

    // A small picture lies over the whole show, at a tenth of its size. It must not be taken for a
    // photo that spans all slides, or the words of 6000 would find no separate slide at 1000 to
    // stretch.
    MVObject& logo = Composition().InsertChild(0, photo_.CreateObject());  // no photo
    logo.duration = Composition().duration;
    logo.GetTransform().GetScale().constant = {0.1, 0.1};
    Composition().currentTime = 1000;
    added_[0] = MVAudioSource("/new.wav", 1000, 1, 6000).CreateObject();
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    EXPECT_EQ(added_[0]->GetStart(), 1000);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 7000));
}

// Two sentences of 3000 come in one call and are placed one after the other, at 4000 and 7000. "b"
// lasts 6000 for both. Moving "c" in front shifts them together by 4000.
TEST_F(SlideShow, SentencesThatAreAddedTogetherFollowEachOther) {
    for (const char* const name : {"песня", "слова", "титул", "подпись"}) Composition().DeleteObject(*find(name));
    session.SetCurrentTime(find("b")->GetStart());
    for (const char* const name : {"раз", "два"}) {
        added_.push_back(MVAudioSource("/new.wav", 1000, 1, 3000).CreateObject());
        added_.back()->SetName(name);
    }
    const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added_);
    // Both are inserted at the same index, so the second stands before the first among the
    // children. The text shows "два" before "раз" for that reason, though it is heard later.
    for (auto& words : added_) Composition().InsertChild(place, std::move(words));
    EXPECT_EQ(times(), "a 0-4000 b 4000-10000 c 10000-14000 два 7000-10000 раз 4000-7000 d 14000-18000 ");
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_EQ(times(), "a 4000-8000 b 8000-14000 c 0-4000 два 11000-14000 раз 8000-11000 d 14000-18000 ");
}

// Short sounds with two channels are no words, but when they are added together they are also
// heard in turn: the first from 4000, where "b" begins, and the second 2000 later.
TEST_F(SlideShow, SignalsThatAreAddedTogetherAreHeardOnTheCurrentSlide) {
    session.SetCurrentTime(find("b")->GetStart());
    for (const int64_t length : {2000, 1000})
        added_.push_back(MVAudioSource("/new.wav", 1000, 2, length).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    EXPECT_EQ(added_[0]->GetStart(), 4000);
    EXPECT_EQ(added_[1]->GetStart(), 6000);
}

// The sound comes before the photo in the list, but both are meant for one new slide behind "d".
// It starts at 16'000 and lasts 7000 for the words instead of the 5000 of a photo.
TEST_F(SlideShow, WordsThatAreAddedWithAPhotoAreToldOnIt) {
    added_.push_back(MVAudioSource("/new.wav", 1000, 1, 7000).CreateObject());
    added_.push_back(photo_.CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    for (const auto& object : added_) {
        EXPECT_EQ(object->GetStart(), 16'000) << object->GetName();
        EXPECT_EQ(object->GetEnd(), 23'000) << "the last slide lasts until they end";
    }
}

// The deleted photo leaves a place, and two photos with words are put there at once. The returned
// index is used to insert children, so it may not be greater than their number.
TEST_F(SlideShow, PhotosThatAreAddedWithWordsInPlaceOfADeletedOneHaveAPlace) {
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) AddPhoto();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    for (int i = 0; i < 2; ++i) added_.push_back(photo_.CreateObject());
    added_.push_back(MVAudioSource("/new.wav", 1000, 1, 3000).CreateObject());
    const size_t count = Composition().ListObjects().size();
    EXPECT_LE(PlaceOnSlides(session.GetProject(), Composition(), added_, FindPlaceOfDeleted(session)), count);
}

// "слова" gets 4000, so that it ends with "c" and leaves "d" free. The new words start with "d" at
// 12'000, not at the current time, and end at 16'500. The last photo, the title and the song are
// stretched with the show.
TEST_F(SlideShow, LastsUntilTheEndOfNewWords) {
    find("слова")->duration = 4000;
    Composition().currentTime = 13'000;
    added_.push_back(MVAudioSource("/new.wav", 1000, 1, 4500).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    EXPECT_EQ(added_[0]->GetStart(), 12'000);
    for (const char* name : {"d", "титул", "песня"}) EXPECT_EQ(find(name)->GetEnd(), 16'500) << name;
    EXPECT_EQ(Composition().duration, 16'500);
}

// Otherwise, the next slides would begin between frames, and show what ends on the first one of theirs.
TEST_F(SlideShow, SlidesLastForWholeFramesWhateverTheirWords) {
    find("слова")->duration = 4000;
    Composition().currentTime = 13'000;
    added_.push_back(MVAudioSource("/new.wav", 1000, 1, 5521).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    // The words end at 17'521, which falls between two frames. The end is counted in whole frames
    // from the start of the slide at 12'000, and the 166th is the one at which the show ends.
    EXPECT_EQ(Composition().duration, 12'000 + TimeOfFrame(166, Composition().format.frameRate));
}

// At half speed, the words of 4000 take 8000 and run from "b" to the end of "c". There is room
// until the show ends at 16'000, so no slide has to get longer.
TEST_F(SlideShow, SlowWordsAreHeardToTheirEnd) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    MVObject& words = Composition().AppendChild(MVAudioSource("/b.wav", 1000, 1, 4000).CreateObject());
    words.origin = 4000;
    SetObjectSpeed(session, words.Serial(), 0.5);
    EXPECT_EQ(words.duration, 8000);
    EXPECT_EQ(Composition().duration, 16'000);
}

// "a" was typed as 3000 when nothing was said on it. The words of 4500 are recorded later, so this
// length is no wish to cut them. Without "b" behind it, "a" lasts 4500.
TEST_F(SlideShow, ATypedEndDoesntCutOffWhatWasRecordedLater) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    AddMedia(MVImageSource("/a.png", kPhoto).CreateObject());
    EXPECT_EQ(::SetSlideLength(task, session, 0, 3000), LResult::Done);
    AddMedia(MVImageSource("/b.png", kPhoto).CreateObject());
    Say("w", "a", 4500);
    EXPECT_EQ(::DeleteSlide(task, session, 1), LResult::Done);  // as before "b" was added
    EXPECT_EQ(times(), "w 0-4500 a 0-4500 ");
}

// It can stand still, unlike a film.
TEST_F(SlideShow, ANestedCompositionLastsUntilItsWordsEndAndAsLongAsWasTyped) {
    // A nested scene of 4000 has words of 5000 and is held until 9000, with the next words moved
    // along with "c". A typed 7000 holds, too, though the scene is shorter, and 1000 more for the
    // first slide just shift it to 5000-12'000.
    session.showsStoryboard = true;
    for (const char* const name : {"b", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    MVSourceComposition inner("scene", LAspectRatio{16, 9}, 4000);
    inner.AppendChild(std::make_unique<MVObjectShape>("")).duration = 4000;
    MVObject& scene = Composition().InsertChild(1, inner.CreateObject());
    SetTimeSpan(scene, 4000, 8000);
    scene.SetName("scene");
    Say("next", "c", 2000);
    Say("long", "scene", 5000);
    EXPECT_EQ(GetTimeSpan(scene), (MVTimeSpan{4000, 9000}));
    EXPECT_EQ(find("next")->GetStart(), find("c")->GetStart());
    EXPECT_EQ(SetSlideLength(task, session, 1, 7000), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(scene), (MVTimeSpan{5000, 12'000}));
}

// The composition is empty when the song comes. The picture that follows must start with it and
// not behind its 60'000.
TEST_F(SlideShow, ASoundCanBeTheFirstThingInAFilm) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    AddMedia(MVAudioSource("/song.mp3", 1000, 2, 60'000).CreateObject());
    AddMedia(MVImageSource("/a.png", kPhoto).CreateObject());
    EXPECT_EQ(find("song")->GetStart(), find("a")->GetStart());
}

// The scene contains a voice of its own, and "c" fades in over its last second, 7000-8000. So
// "next" can't start with "c" but waits until 8000. Words of 6000 then hold the scene past 9000,
// and without them it has to end at 8000 again, under the fade.
TEST_F(SlideShow, ANestedCompositionEndsBeforeTheNextWordsAndHasItsLengthBackWithoutItsOwn) {
    session.showsStoryboard = true;
    for (const char* const name : {"b", "подпись", "слова"}) Composition().DeleteObject(*find(name));
    MVSourceComposition inner("scene", LAspectRatio{16, 9}, 4000);
    inner.AppendChild(MVAudioSource("/talk.wav", 1000, 1, 4000).CreateObject());
    MVObject& scene = Composition().InsertChild(1, inner.CreateObject());
    SetTimeSpan(scene, 4000, 8000);
    SetTimeSpan(*find("c"), 7000, 12'000);
    for (const double time : {0, 1000}) find("c")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    Say("next", "c", 2000);
    EXPECT_EQ(find("next")->GetStart(), 8000);
    Say("long", "scene", 6000);
    EXPECT_GT(scene.GetEnd(), 9000);
    DeleteObjects(session, {find("long")->Serial()}, "");
    EXPECT_EQ(GetTimeSpan(scene), (MVTimeSpan{4000, 8000}));
}

// The photo "c" has words from the timeline, too.
TEST_F(SlideShow, AVoiceFromTheTimelineIsntHeardTogetherWithOthersAfterItsChange) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // The recording has 9000, but the object is cut to 4000-7000, so there is sound left for the
    // longer duration below. "слова" starts at 8000 on the next photo.
    MVObject& voice = Composition().AppendChild(MVAudioSource("/b.wav", 1000, 1, 9000).CreateObject());
    SetTimeSpan(voice, 4000, 7000);
    voice.SetName("voice");
    // Three ways lead into an overlap: at half speed and with 6000, the voice would reach 10'000,
    // and the third pastes it at the start of "c". The voice is found by name in each, because the
    // pasted one is another object than the first.
    const std::function<void()> changes[] = {
        [&] { SetObjectSpeed(session, find("voice")->Serial(), 0.5); },
        [&] { SetObjectDuration(session, find("voice")->Serial(), 6000); },
        [&] {
            Composition().SelectObject(*find("voice"));
            session.commands.Run(session, kCmdCut);
            session.SetCurrentTime(8000);
            session.commands.Run(session, kCmdPaste);
        },
    };
    for (const auto& change : changes) {
        change();
        // No time may be shared by the two voices, whichever of them had to wait. All steps are
        // then undone, however many the change took, before the next one.
        EXPECT_EQ(GetSharedTime(GetTimeSpan(*find("voice")), GetTimeSpan(*find("слова"))), 0) << times();
        while (session.GetUndoSteps().CanUndo()) session.Undo();
    }
}

// Somebody translates what is said.
TEST_F(SlideShow, VoicesAreStillHeardTogetherWhenOneOfThemGetsShorter) {
    session.showsStoryboard = true;
    // The two voices overlap at 1000-3500 on purpose. When the speaker gets 500 shorter, the
    // translator must not be taken for words that have to wait. The duration is then put back by
    // hand, so that any other shift shows in the text.
    Composition().DeleteObject(*find("слова"));
    MVObject& speaker = Composition().AppendChild(MVAudioSource("/speaker", 1000, 1, 3000).CreateObject());
    SetTimeSpan(speaker, 500, 3500);
    SetTimeSpan(Composition().AppendChild(MVAudioSource("/translator", 1000, 1, 4500).CreateObject()), 1000, 5500);
    const std::string before = times();
    SetObjectDuration(session, speaker.Serial(), 2500);
    speaker.duration = 3000;
    EXPECT_EQ(times(), before);
}

// The voices overlap at 1000-3000 when they are cut. Pasted on "c" they are 500 and 1000 behind
// its start, the same places they had on "a", and the second doesn't wait for the first.
TEST_F(SlideShow, VoicesThatAreHeardTogetherArePastedSo) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("слова"));
    SetTimeSpan(Composition().AppendChild(MVAudioSource("/x", 1000, 1, 2500).CreateObject()), 500, 3000);
    SetTimeSpan(Composition().AppendChild(MVAudioSource("/y", 1000, 1, 2500).CreateObject()), 1000, 3500);
    Select("x, y");
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(8000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("x")->GetStart(), 8500);
    EXPECT_EQ(find("y")->GetStart(), 9000);
}

// Both sentences of 4300 are recorded on "a", and the second is then dragged to the start of "b".
// From now on it belongs to "b". Changes of later slides must not bring it back behind the first
// one.
TEST_F(SlideShow, WordsStayOnTheSlideToWhichTheyWereDragged) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    for (const char* const name : {"раз", "два"}) Say(name, "a", 4300);
    SetTimeSpan(*find("два"), find("b")->GetStart(), find("b")->GetStart() + 2000);
    EXPECT_EQ(SetSlideLength(task, session, 3, 5000), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 3, 2), LResult::Done);
    EXPECT_EQ(find("два")->GetStart(), find("b")->GetStart());
}

// "a" lasts as long as its two sentences, so the second ends exactly where "b" starts, as the
// assertion makes sure. "четыре" is dragged to this moment from "c". It could be read as the next
// sentence on "a", but it must go with "b".
TEST_F(SlideShow, WordsThatWereDraggedToWhereOthersEndBelongToTheNextSlide) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    for (const char* const name : {"раз", "два"}) Say(name, "a", 2500);
    for (const char* const name : {"три", "четыре"}) Say(name, "c", 2500);
    ASSERT_EQ(find("два")->GetEnd(), find("b")->GetStart());
    SetTimeSpan(*find("четыре"), find("b")->GetStart(), find("b")->GetStart() + 2500);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("четыре")->GetStart(), find("b")->GetStart()) << times();
}

// Words of 3000 fill the first film, so the second sentence begins at 3000, with the next film. It
// was recorded on the first one, though. When the second film is moved away, it has to stay at
// 3000.
TEST_F(SlideShow, WordsStayOnTheirFilmThoughThoseBeforeThemAreAsLongAsThat) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (const char* const file : {"/f.mp4", "/g.mp4"})
        AddMedia(MVVideoSource(file, LMediaVideoFormat(kPhoto), 3000).CreateObject());
    AddPhoto();
    for (const char* const name : {"раз", "два"}) Say(name, "f", 3000);
    ASSERT_EQ(find("два")->GetStart(), find("g")->GetStart());
    EXPECT_EQ(MoveSlide(task, session, SlideOf("g"), SlideOf("photo")), LResult::Done);
    EXPECT_EQ(find("два")->GetStart(), 3000) << times();
    // The first sentence now ends at 3400, 400 into the second one. This overlap was made by hand,
    // so the second sentence keeps its start when the pictures move.
    find("раз")->origin += 400;  // the user has dragged it over the second one
    EXPECT_EQ(MoveSlide(task, session, SlideOf("photo"), SlideOf("g")), LResult::Done);
    EXPECT_EQ(find("два")->GetStart(), 3000) << times();
}

// The second film is at 4000-8000, and its words can't start before 7000, when the first ones end.
// That is nearer to its end than to its start. They still belong to it and start at 0 with it when
// it is in front.
TEST_F(SlideShow, WordsWaitForOthersUntilTheirFilmIsNearlyOver) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (const char* const file : {"/f.mp4", "/g.mp4"})
        AddMedia(MVVideoSource(file, LMediaVideoFormat(kPhoto), 4000).CreateObject());
    AddPhoto();
    Say("раз", "f", 7000);
    Say("два", "g", 5000);
    EXPECT_EQ(find("два")->GetStart(), 7000) << times();
    EXPECT_EQ(MoveSlide(task, session, SlideOf("g"), 0), LResult::Done);
    EXPECT_EQ(find("два")->GetStart(), 0) << times();
}

// They are mostly heard behind it.
TEST_F(SlideShow, WordsThatHaveWaitedForOthersGoWithTheirFilm) {
    // The second film lies at 3000-6000, and its words wait until 5500, so 1000 of their 1500 are
    // heard behind it. Cutting its slide must take them along, and after pasting they start with
    // the film, as there is nobody to wait for.
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (const char* const file : {"/f.mp4", "/g.mp4"})
        AddMedia(MVVideoSource(file, LMediaVideoFormat(kPhoto), 3000).CreateObject());
    AddPhoto();
    Say("раз", "f", 5500);
    Say("два", "g", 1500);
    ASSERT_EQ(find("два")->GetStart(), 5500);
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("g")), LResult::Done);
    EXPECT_FALSE(find("два")) << times();
    // Forgetting the cut makes the paste a plain one, not the second half of a move. The words
    // then have to come from what was copied.
    session.ForgetCut();  // something else was changed
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("два")->GetStart(), find("g")->GetStart()) << times();
}

// Those before them go on over their photo, as the user has typed a shorter length, and so they wait.
TEST_F(SlideShow, WordsStayOnTheSlideToWhichTheyWereDraggedThoughTheyWaitThere) {
    // The second sentence is dragged from "a" to "c". Once "b" is deleted and "a" has just 2000,
    // "c" starts at 2000 and the first sentence is heard until 4300. So the second one waits
    // there, directly behind the first, as if both were still on "a". Moving "c" shows to which
    // photo it belongs.
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    for (const char* const name : {"раз", "два"}) Say(name, "a", 4300);
    SetTimeSpan(*find("два"), find("c")->GetStart(), find("c")->GetStart() + 4300);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 2000), LResult::Done);
    ASSERT_EQ(find("два")->GetStart(), find("раз")->GetEnd());
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("два")->GetStart(), find("c")->GetStart()) << times();
}

// A sentence of "c" is dragged to 6500, on "b". The part of "b" behind its fade lasts 3000 from
// 5000 on. With 1000 it ends at 6000, before that moment. With 3000 again the sentence must be
// back at 6500.
TEST_F(SlideShow, WordsThatWereDraggedReturnToTheirTimeOnALongerSlide) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    for (const char* const name : {"три", "четыре"}) Say(name, "c", 1200);
    SetTimeSpan(*find("четыре"), 6500, 7700);
    for (const double length : {1000, 3000})  // of what is seen once the photo has faded in
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("b") + 1, length), LResult::Done);
    EXPECT_EQ(find("четыре")->GetStart(), 6500) << times();
}

// The first sentence is shortened by hand to 1000, another slide is changed, and it gets its 1800
// back. The second must still know that it follows the first. At half speed that one takes 3600,
// and the second starts where it ends.
TEST_F(SlideShow, WordsStillWaitForThoseThatWereShorterForAWhile) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    for (const char* const name : {"раз", "два"}) Say(name, "a", 1800);
    find("раз")->duration = 1000;
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 5000), LResult::Done);
    find("раз")->duration = 1800;
    SetObjectSpeed(session, find("раз")->Serial(), 0.5);
    EXPECT_EQ(find("два")->GetStart(), find("раз")->GetEnd()) << times();
}

// At half speed the words on "a" take 12'000, exactly the former start of the last sentence, 6000
// + 6000. The two on "b" must not change places for that: they follow at 12'000 and 18'000.
TEST_F(SlideShow, WordsStayInOrderThoughSlowerOnesEndWhereTheSecondBegins) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    Say("раз", "a", 6000);
    for (const char* const name : {"два", "три"}) Say(name, "b", 6000);
    SetObjectSpeed(session, find("раз")->Serial(), 0.5);
    EXPECT_EQ(find("два")->GetStart(), 12'000) << times();
    EXPECT_EQ(find("три")->GetStart(), 18'000) << times();
}

TEST_F(SlideShow, WordsWaitForSlowerOnes) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    // Records a sentence of 2000 at the given time and appends it. The file is named after it, so
    // find() knows it by that name.
    const auto speak = [&](const char* name, int64_t time) {
        Composition().currentTime = time;
        added_.clear();
        added_.push_back(MVAudioSource(FormatString("/%s.wav", name), 1000, 1, 2000).CreateObject());
        (void)PlaceOnSlides(session.GetProject(), Composition(), added_);
        Composition().AppendChild(std::move(added_[0]));
    };
    speak("раз", 0);
    speak("два", 0);
    speak("три", 5000);
    // The sentences on "a" take 4000 at half speed and 2000, so "b" starts at 6000. It fades in
    // for a second, and "три" waits for that until 7000.
    SetObjectSpeed(session, find("раз")->Serial(), 0.5);
    EXPECT_EQ(find("два")->GetStart(), 4000);
    EXPECT_EQ(find("три")->GetStart(), 7000) << times();
    EXPECT_EQ(find("b")->GetStart(), 6000) << "it fades in until then";
    // The time just before the end selects the last slide, however long the show is by then. At a
    // quarter of the speed, a sentence of 2000 takes 8000, and the show has to last until the
    // second one ends both times.
    speak("пять", Composition().duration - 1);
    speak("шесть", Composition().duration - 1);
    for (const char* name : {"пять", "шесть"}) {
        SetObjectSpeed(session, find(name)->Serial(), 0.25);
        EXPECT_GE(Composition().duration, find("шесть")->GetEnd()) << times();
    }
}

// The clip of 8000 gets quiet in its last second. When its slide is cut to 5000, the two volume
// keys must move to 4000 and 5000, or the sound would stop abruptly. With 8000 they go back to
// 7000 and 8000.
TEST_F(SlideShow, TheSoundOfAClipFadesOutWhereItsSlideEnds) {
    Composition().RemoveChildren();
    MVObject& clip = Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 8000).CreateObject());
    Composition().AppendChild(MVImageSource("/b.png", kPhoto).CreateObject()).origin = 8000;
    for (MVObject& each : Composition().Objects()) each.GetTransform().GetPosition().AddKeyAtTime(0);
    Composition().duration = 13'000;
    clip.GetVolume().SetKeyAtTime(0, 7000);
    clip.GetVolume().SetKeyAtTime(-48, 8000);
    for (const double length : {5000, 8000}) {
        EXPECT_EQ(SetSlideLength(task, session, 0, length), LResult::Done);
        EXPECT_THAT(clip.GetVolume().CopyKeyTimes(), ElementsAre(length - 1000, length));
    }
}

// The click of 500 belongs to the picture at 2500 of the clip, while words are said at 0-4000. At
// half speed, this picture comes at 5000. The click goes with it and isn't made to wait for the
// words, and at normal speed it is at 2500 again.
TEST_F(SlideShow, AClickStaysAtItsPictureThoughSomebodySpeaksThen) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    MVObject& clip = Composition().AppendChild(MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 8000).CreateObject());
    Composition().AppendChild(MVImageSource("/b.png", kPhoto).CreateObject()).origin = 8000;
    for (MVObject& each : Composition().Objects()) each.GetTransform().GetPosition().AddKeyAtTime(0);
    Composition().duration = 13'000;
    Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 4000).CreateObject());
    Composition().AppendChild(MVAudioSource("/щелчок.wav", 1000, 2, 500).CreateObject()).origin = 2500;
    for (const auto& [speed, time] : {std::pair(0.5, 5000), {1.0, 2500}}) {
        SetObjectSpeed(session, clip.Serial(), speed);
        EXPECT_EQ(find("щелчок")->GetStart(), time);
    }
}

// The photo behind which they were recorded was deleted in the timeline.
TEST_F(SlideShow, WordsInAGapAreStillHeardWhenItsSlideGetsAnotherLength) {
    session.showsStoryboard = true;
    // Without "d", the show goes on after 12'000 with no picture, and "слова" is put to the start
    // of that gap.
    Composition().DeleteObject(*find("d"));
    MVObject& words = *find("слова");
    words.origin = 12'000;
    words.flags |= kIsWords;
    for (const double length : {6000, 7000, 10'000}) {
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), length), LResult::Done);
        // The words begin in the middle of the slide from 8000, but at most 4000 behind its start:
        // at 11'000 for 6000, 11'500 for 7000, and 12'000 for 10'000. So part of them is heard
        // even on the shorter ones, and the show ends where the typed length says.
        EXPECT_EQ(find("слова")->GetStart(), 8000 + std::min(length / 2, 4000.0));
        EXPECT_EQ(Composition().duration, 8000 + length);
        session.Undo();
    }
}

// The slide of "c" loses its neighbour, its photo and the title, and a slide is added and deleted
// behind it. The words on it are then all that is left there. They may not go with the deleted
// slide.
TEST_F(SlideShow, WordsStayOnTheirSlideWithoutTheNextOne) {
    session.showsStoryboard = true;
    session.SetCurrentTime(12'000);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    DeleteObjects(session, {find("c")->Serial(), find("титул")->Serial()}, "");
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(DeleteSlide(task, session, ListSlides(Composition()).size() - 1), LResult::Done);
    EXPECT_TRUE(find("слова")) << times();
}

// The clip on the last slide is shorter than what was said to it.
TEST_F(SlideShow, WordsBehindTheLastClipAreHeardToTheirEnd) {
    session.showsStoryboard = true;
    // Places an object within an edit of its own, so that an undo takes back one addition, and
    // names it for find().
    const auto add = [&](std::unique_ptr<MVObject> object, const char* name) {
        std::unique_ptr<MVObject> added[] = {std::move(object)};
        MVEdit edit(session, "");
        const size_t place = PlaceOnSlides(edit.ChangeProject(), Composition(), added, {}, true);
        Composition().InsertChild(place, std::move(added[0])).SetName(name);
    };
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    add(photo_.CreateObject(), "a");
    add(MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 2000).CreateObject(), "b");
    session.SetCurrentTime(5000);
    // The clip "b" lasts 2000 from 5000 on and the words 6000, so the show ends at 11'000. The
    // changes below put slides before or behind this clip, and each must leave the words whole and
    // the show long enough for them.
    add(MVAudioSource("/голос.wav", 1000, 1, 6000).CreateObject(), "голос");
    ASSERT_EQ(Composition().duration, 11'000);
    const std::function<LResult()> changes[] = {
        [&] { return DuplicateSlide(task, session, 0); },
        [&] { return AddSlide(task, session); },
        [&] { return MoveSlide(task, session, 1, 0); },
    };
    for (const auto& change : changes) {
        EXPECT_EQ(change(), LResult::Done);
        EXPECT_EQ(find("голос")->duration, 6000);
        EXPECT_GE(Composition().duration, find("голос")->GetEnd()) << times();
        session.Undo();
    }
    session.commands.Add(ListEditCommands());
    CopyWholeSlide(session, 1);
    RenameObject(session, find("a")->Serial(), "фото");  // the slide is pasted, not repeated
    session.SetCurrentTime(0);
    // The copied clip is pasted in front, where a photo follows it. It takes its own 2000 there
    // and not the 6000 that it has on the last slide, so the photo starts at 2000 and one picture
    // ends there.
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("фото")->GetStart(), 2000) << "white behind the copy";
    const auto isCopy = [](const MVObject& object) { return IsPicture(object) && object.GetEnd() == 2000; };
    EXPECT_EQ(std::ranges::count_if(Composition().Objects(), isCopy), 1) << times();
    for (int i = 0; i < 2; ++i) session.Undo();
    DeleteObjects(session, {find("голос")->Serial()}, "");
    // Without the words, nothing holds the last clip, and the show ends with it at 5000 + 2000. In
    // the next case a song goes on until 20'000, and then the end must not move.
    EXPECT_EQ(Composition().duration, 7000) << "white at the end";
    session.Undo();
    {
        MVEdit edit(session, "");
        edit.ChangeComposition().duration = 20'000;
        Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 2, 60'000).CreateObject()).duration = 20'000;
    }
    DeleteObjects(session, {find("голос")->Serial()}, "");
    EXPECT_EQ(Composition().duration, 20'000) << "the song goes on behind the words";
    for (int i = 0; i < 2; ++i) session.Undo();
    // A typed 4000 cuts the words on the last slide. Moved in front of the photo, the clip goes
    // back to its own 2000 and doesn't keep the 4000.
    EXPECT_EQ(SetSlideLength(task, session, 1, 4000), LResult::Done);  // the user wants to hear less of them
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    EXPECT_EQ(find("b")->duration, 2000) << times();
    for (int i = 0; i < 2; ++i) session.Undo();
    {
        MVEdit edit(session, "");
        // The show and its words are stretched by hand until 14'000. A photo placed behind the
        // clip then starts at 7000 and lasts until the words end. When yet another one is placed,
        // the first has 5000 and ends at 12'000.
        edit.ChangeComposition().duration = 14'000;
        find("голос")->duration = 9000;
        PlaceNewPhoto();
    }
    EXPECT_EQ(GetTimeSpan(*added_[0]), (MVTimeSpan{7000, 14'000})) << "until all words were heard";
    Composition().InsertChild(0, std::move(added_[0])).SetName("c");
    PlaceNewPhoto();
    EXPECT_EQ(find("c")->GetEnd(), 12'000) << "they go on over the next one";
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    Add<MVObjectText>("подпись", 0, 6000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    // The clip is now the first slide and its words last 6000. The copied words have to wait until
    // then, since the original ones run on over the copy.
    EXPECT_EQ(find("голос 1")->GetStart(), 6000) << "two voices at once";
    session.Undo();
    Composition().DeleteObject(*find("подпись"));
    Composition().duration = find("голос")->duration = 9000;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    EXPECT_EQ(Composition().duration, find("голос")->GetEnd()) << times();
    for (int i = 0; i < 2; ++i) session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(times(), "");
}

// A pause between them was cut out. The first one has waited until its photo had faded in.
TEST_F(SlideShow, ATaleWithoutOneOfItsSentencesStaysWholeWhenPhotosMove) {
    for (const char* const name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    opacity().RemoveKeys();
    // The recording lasts 23'000, and what lies between 5900 and 9000 of it was left out. The
    // parts of 5900 and 10'000 follow each other at once in the show. Neither the missing piece
    // nor the cuts within the photos may pull them apart when "b" and "c" change places.
    MVAudioSource recording("/рассказ.wav", 1000, 1, 23'000);
    for (const auto& [start, end, inPoint] : {std::tuple{0, 5900, 0}, {5900, 15'900, 9000}}) {
        MVObject& part = Composition().AppendChild(recording.CreateObject());
        part.inPoint = inPoint;
        SetTimeSpan(part, start, end);
    }
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("c")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("рассказ 0-5900 рассказ 5900-15900"));
}

// "b" fades in until 5000 and the first sentence starts then, the second 2000 later at its end.
// Without "a" there is no fade, so the first starts at 0. The second has to give up the same time
// and start at 2000, without a pause of a second between them.
TEST_F(SlideShow, SentencesThatFollowEachOtherAtOnceStillDoWithoutAFade) {
    Composition().DeleteObject(*find("слова"));
    find("a")->duration = 5000;
    opacity().SetKeyAtTime(0, 0);
    opacity().SetKeyAtTime(1, 1000);
    for (const int64_t start : {0, 2000}) {
        MVObject& words = Composition().AppendChild(MVAudioSource("/речь.wav", 1000, 1, 9000).CreateObject());
        words.SetName(start == 0 ? "первая" : "вторая");
        // The second part starts at 2500 of the recording, 500 later than where the first one
        // stops. It is set before the time span, so that the span alone decides when it is heard.
        words.inPoint = start > 0 ? 2500 : 0;
        SetTimeSpan(words, 5000 + start, start > 0 ? 8000 : 7000);
    }
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("первая")->GetStart(), 0) << times();
    EXPECT_EQ(find("вторая")->GetStart(), 2000) << times();
}

TEST_F(SlideShow, TheLastFilmStandsStillUntilItsWordsEnd) {
    session.showsStoryboard = true;
    const auto add = [&](std::unique_ptr<MVObject> object, const char* name) {
        std::unique_ptr<MVObject> added[] = {std::move(object)};
        MVEdit edit(session, "");
        const size_t place = PlaceOnSlides(edit.ChangeProject(), Composition(), added, {}, true);
        Composition().InsertChild(place, std::move(added[0])).SetName(name);
    };
    // The film is shown in full, 7000, or cut by the user to 4000. stillFrom tells from when on it
    // stands still, and must be this length in both cases, not that of the file.
    for (const int64_t own : {7000, 4000}) {  // the user may have cut it
        Composition().RemoveChildren();
        Composition().duration = 0;
        session.SetCurrentTime(0);
        add(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject(), "f");
        if (own < 7000) SetObjectDuration(session, find("f")->Serial(), own);
        Add<MVObjectText>("титр", 1000, own);
        add(MVAudioSource("/w.wav", 1000, 1, 12'000).CreateObject(), "w");
        for (const int opacity : {1, 0})
            find("титр")->GetTransform().GetOpacity().SetKeyAtTime(opacity, 11'000 - 500 * opacity);
        const std::string before = times();
        EXPECT_EQ(before, "w 0-12000 f 0-12000 титр 1000-12000 ");
        EXPECT_EQ(find("f")->stillFrom, own);

        // A photo behind the film ends its waiting: film and caption end at the film's own length,
        // the fade comes along with its 500, and stillFrom is 0 again. Deleting the photo must
        // bring the waiting back with the same times.
        const MVSerial photo = AddPhoto().Serial();
        for (const char* const name : {"f", "титр"}) EXPECT_EQ(find(name)->GetEnd(), own) << name;
        EXPECT_EQ(GetFadeOut(*find("титр")), 500);
        EXPECT_EQ(find("f")->stillFrom, 0);
        DeleteObjects(session, {photo}, "");
        EXPECT_EQ(times(), before);
        EXPECT_EQ(GetFadeOut(*find("титр")), 500);

        // The show is cut to 9000, while the film stands still, and made longer again. The film
        // and its caption must reach the new end both times. Playing it backwards doesn't change
        // its length of time either.
        SetShowDuration(session.GetProject(), Composition(), 9000);
        SetShowDuration(session.GetProject(), Composition(), 12'000);
        EXPECT_EQ(times(), before) << "white at the end";
        SetObjectSpeed(session, find("f")->Serial(), -1);
        EXPECT_EQ(times(), before);
        EXPECT_EQ(find("f")->GetPlayedDuration(), own);
        // The film moves at 8000-10'000, in the time it has for the words alone. Ending it at its
        // own length would hide this movement, so it stays until 12'000 even with a photo behind
        // it.
        for (const double time : {8000, 10'000})  // it moves in the time of the words
            find("f")->GetTransform().GetPosition().SetKeyAtTime({time / 20'000, 0}, time);
        AddPhoto();
        EXPECT_EQ(find("f")->GetEnd(), 12'000) << "all is still seen that the user has made";
        session.Undo();
    }
}

// Two objects show the same film, one of them through a mask. Words of 6000 have to hold both,
// from 4000 on, or the detail would vanish or go on playing over a picture that stands still. A
// photo behind them resets both.
TEST_F(SlideShow, AMagnifiedDetailStandsStillTogetherWithItsFilm) {
    Composition().RemoveChildren();
    Composition().duration = 4000;
    MVVideoSource source("/f.mp4", LMediaVideoFormat(kPhoto), 7000);
    for (int i = 0; i < 2; ++i) Composition().AppendChild(source.CreateObject()).duration = 4000;
    Object(0).SetName("деталь");
    Object(0).GetMasks().AppendChild(MVMask::CreateRectangular({-0.2, -0.2, 0.4, 0.4}, ""));
    session.SetCurrentTime(0);
    added_.push_back(MVAudioSource("/w.wav", 1000, 1, 6000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_, {}, true);
    Composition().AppendChild(std::move(added_[0]));
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Object(i).duration, 6000);
        EXPECT_EQ(Object(i).stillFrom, 4000);
    }
    AddPhoto();
    for (const MVObject& clip : Composition().Objects()) EXPECT_EQ(clip.stillFrom, 0) << clip.GetName();
}

// The subtitle ends at 6000, when the film begins to fade out, and not with the film. Words of
// 9000 move the fade to 8000-9000, and the subtitle must end where it begins. When a photo
// follows, film and subtitle are back at 7000 and 6000.
TEST_F(SlideShow, ASubtitleThatEndsWithTheLastFilmsFadeDoesSoWhereverThatIs) {
    for (const double end : {7000, 6980}) {  // when the film has faded out; also on its last frame
        Composition().RemoveChildren();
        MVObject& film =
            Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject());
        film.GetTransform().GetPosition().AddKeyAtTime(0);
        for (const double time : {6000.0, end}) film.GetTransform().GetOpacity().SetKeyAtTime(time < end, time);
        Composition().duration = 7000;
        Add<MVObjectText>("титр", 0, 6000);
        added_.clear();
        added_.push_back(MVAudioSource("/w.wav", 1000, 1, 9000).CreateObject());
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added_, {}, true);
        Composition().InsertChild(place, std::move(added_[0]));
        EXPECT_EQ(find("титр")->GetEnd(), 8000) << "the film stands still before it fades out";
        AddPhoto();
        EXPECT_EQ(film.GetEnd(), 7000);
        EXPECT_EQ(find("титр")->GetEnd(), 6000);
    }
}

// The voice has no flag of recorded words and lasts until 17'000, 5000 behind the film. Making the
// photo 1000 longer shifts both, and the film is then held until 18'000. A typed 8000 for its
// slide counts more than the voice and ends the show at 14'000.
TEST_F(SlideShow, TheLastFilmWaitsForVoicesFromTheTimeline) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 17'000;
    photo_.path = photo_.name = "a";
    SetTimeSpan(Composition().AppendChild(photo_.CreateObject()), 0, 5000);
    MVVideoSource film("/f.mp4", LMediaVideoFormat(kPhoto), 7000);
    Composition().AppendChild(film.CreateObject()).origin = 5000;
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 12'000).CreateObject()).origin = 5000;
    for (const char* const name : {"a", "f"}) find(name)->GetTransform().GetPosition().AddKeyAtTime(0);
    EXPECT_EQ(SetSlideLength(task, session, 0, 6000), LResult::Done);
    EXPECT_EQ(times(), "a 0-6000 f 6000-18000 w 6000-18000 ");
    EXPECT_EQ(SetSlideLength(task, session, 1, 8000), LResult::Done);
    EXPECT_EQ(Composition().duration, 14'000) << "the user wants to hear less of them";
    session.Undo();
    // Without the photo, film and voice start at 0 and the film is still held for the whole
    // 12'000.
    DeleteObjects(session, {find("a")->Serial()}, "");
    EXPECT_EQ(times(), "f 0-12000 w 0-12000 ");
}

// The nested composition has 3000 and the voice beside it 4000. Making "a" 2000 longer shifts both
// to 14'000. The composition lasts until the voice ends, and stands still from its own end at 3000
// on.
TEST_F(SlideShow, ALastNestedCompositionWaitsForVoicesFromTheTimeline) {
    for (const char* name : {"титул", "подпись", "d", "слова", "песня"}) Composition().DeleteObject(*find(name));
    MVSourceComposition nested("мультик", LAspectRatio{16, 9}, 3000);
    MVObject& last = Composition().AppendChild(nested.CreateObject());
    last.origin = 12'000;
    last.GetTransform().GetPosition().AddKeyAtTime(0);
    Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 4000).CreateObject()).origin = 12'000;
    EXPECT_EQ(SetSlideLength(task, session, 0, 6000), LResult::Done);
    EXPECT_EQ(GetTimeSpan(last), (MVTimeSpan{14'000, 18'000}));
    EXPECT_EQ(last.stillFrom, 3000);
}

// The words start at 12'500, 500 behind the last photo. Another 6000 for "a" shift them with it to
// 18'500, and the show ends with them at 23'100. Making "c" longer afterwards puts the photo under
// them, so they don't move again.
TEST_F(SlideShow, WordsBehindTheLastPhotoMoveWithIt) {
    for (const char* name : {"титул", "подпись", "d", "песня"}) Composition().DeleteObject(*find(name));
    find("слова")->origin = 12'500;
    Composition().duration = 18'000;
    EXPECT_EQ(SetSlideLength(task, session, 0, 10'000), LResult::Done);
    EXPECT_EQ(find("слова")->GetStart(), 18'500);
    EXPECT_EQ(Composition().duration, 23'100);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 10'000), LResult::Done);
    EXPECT_EQ(find("слова")->GetStart(), 18'500) << "the user fills the white slide behind it";
}

// The first one goes on over the second photo.
TEST_F(SlideShow, VoicesFromTheTimelineWaitForEachOtherOnAShorterPhoto) {
    // The first voice lies at 1000-6600, over the start of "b", and the second follows at once
    // until 9600. With "b" at 3000, the second can't move forwards, though its photo ends at 7000.
    // It stays at 6600 and runs over "c", and the old length restores all times.
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 15'000;
    for (const auto& [name, start, end] : {std::tuple("a", 0, 4000), {"b", 4000, 10'000}, {"c", 10'000, 15'000}}) {
        photo_.path = photo_.name = name;
        MVObject& photo = Composition().AppendChild(photo_.CreateObject());
        SetTimeSpan(photo, start, end);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    for (const auto& [name, start, end] : {std::tuple("first", 1000, 6600), {"second", 6600, 9600}})
        Composition().AppendChild(MVAudioSource(name, 1000, 1, end - start).CreateObject()).origin = start;
    const std::string before = times();
    EXPECT_EQ(SetSlideLength(task, session, 1, 3000), LResult::Done);
    EXPECT_EQ(find("second")->GetStart(), 6600) << "two voices at once";
    EXPECT_EQ(SetSlideLength(task, session, 1, 6000), LResult::Done);
    EXPECT_EQ(times(), before);
}

// The row begins with the first key of the drawing.
TEST_F(SlideShow, SentencesKeepTheirTimesThoughOneIsSaidBeforeTheFirstSlide) {
    // The drawing has its first key at 4000, and the first sentence is said before that, from 0
    // on. Adding a slide behind must not take it for something that has to be moved to the first
    // slide, which would push the second sentence, too.
    Composition().RemoveChildren();
    Add<MVObjectShape>("луна", 0, 16'000);
    for (const double time : {4000, 8000}) find("луна")->GetTransform().GetScale().SetKeyAtTime({time, time}, time);
    for (const int64_t start : {0, 4000})
        Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 3900).CreateObject()).origin = start;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("слова 0-3900 слова 4000-7900"));
}

// Keys at 0, 4000 and 6000 make steps of a drawing. With the first step at 2000, the second
// sentence would start there, but waits until 3900 and ends at 14'900. It already ran over the
// next step before, so its own step isn't stretched until it ends.
TEST_F(SlideShow, AStepWhoseWordsGoOnOverTheNextOneDoesntLastUntilTheyEnd) {
    Composition().RemoveChildren();
    Add<MVObjectShape>("луна", 0, 16'000);
    for (const double time : {0, 4000, 6000}) find("луна")->GetTransform().GetScale().SetKeyAtTime({time, time}, time);
    for (const auto& [start, length] : {std::pair(0, 3900), {4000, 11'000}})
        Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, length).CreateObject()).origin = start;
    EXPECT_EQ(SetSlideLength(task, session, 0, 2000), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("слова 0-3900 слова 3900-14900"));
    EXPECT_LT(Composition().duration, 18'000) << times();
}

// The voice lasts 6000 but is cut at the end of the show. It starts 100 before the melody ends, or
// exactly then, as a second song would. Still it must go with "d" when a slide is added in front,
// and keep its 400 or 500 behind the start of that photo.
TEST_F(SlideShow, WordsThatTheEndOfTheShowCutsOffAreNoSongAfterTheLastOne) {
    for (const char* const name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    Composition().AppendChild(MVAudioSource("/мелодия.wav", 1000, 2, 12'500).CreateObject());
    Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 6000).CreateObject());
    for (const int64_t late : {400, 500}) {  // exactly when the song ends
        SetTimeSpan(*find("голос"), 12'000 + late, 16'000);
        EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
        EXPECT_EQ(find("голос")->GetStart() - find("d")->GetStart(), late) << times();
        session.Undo();
    }
}

// Here both sounds are flagged as songs, and the second has a single channel and starts 400 after
// the first ends. Unlike the voice above, it doesn't follow a photo when a slide is added, but
// stays at 9400.
TEST_F(SlideShow, AShortSongThatWasAddedAsMusicStaysShortlyBehindTheLastOne) {
    for (const char* const name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    Composition().AppendChild(MVAudioSource("/первая.wav", 1000, 2, 9000).CreateObject());
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 17'000).CreateObject());
    SetTimeSpan(*find("вторая"), 9400, 16'000);
    for (const char* const name : {"первая", "вторая"}) find(name)->flags |= kIsSong;
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(find("вторая")->GetStart(), 9400) << times();
}

// The song is lowered to -18 from 8000 to 12'600, just while "слова" is heard. A copied slide in
// front shifts the words by 4000, to 12'000-16'600, and the lowered part must go with them. At
// 14'000 the song is at -18, while the sea, which had no such keys, stays at 0.
TEST_F(SlideShow, OnlyTheMusicIsLowerUnderWordsAndNotTheSeaBesideIt) {
    Composition().AppendChild(MVAudioSource("/море.wav", 1000, 2, 90'000).CreateObject()).duration = 16'000;
    for (const auto& [time, volume] : {std::pair(7700, 0), {8000, -18}, {12'600, -18}, {12'900, 0}})
        find("песня")->GetVolume().SetKeyAtTime(volume, time);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(14'000), -18) << times();
    EXPECT_EQ(find("море")->GetVolume().GetValueAtTime(14'000), 0);
}

// At a quarter of the speed, the words of 3000 take 12'000. From 8000 on they go beyond "d" and
// the old end at 16'000, so the last photo has to be held for words that began on the one before
// it.
TEST_F(SlideShow, TheLastPhotoStaysUntilSlowerWordsOfAnotherOneAreSaid) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    Say("w", "c", 3000);
    SetObjectSpeed(session, find("w")->Serial(), 0.25);
    EXPECT_EQ(find("w")->duration, 12'000);
    EXPECT_GE(Composition().duration, find("w")->GetEnd()) << times();
}

}  // namespace
