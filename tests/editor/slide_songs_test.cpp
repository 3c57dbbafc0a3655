// Music of a slide show
#include "editor/slides/slide_songs.h"

#include <functional>
#include <map>

#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_exchange.h"
#include "editor/slides/slide_volume.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "tests/editor/slide_show.h"

namespace {

using testing::ElementsAre;

// The first one plays through the film, and the second one below the title at the end.
TEST_F(SlideShow, TheSecondSongIsStillHeardWhenAFilmBecomesTheLastSlide) {
    Composition().RemoveChildren();
    Composition().duration = 16'000;
    Add<MVObjectShape>("титры", 12'000, 16'000);
    MVVideoSource film("/film.mp4", LMediaVideoFormat(kPhoto), 5000, 1000, 2, 5000);
    for (int i = 0; i < 3; ++i) {
        MVObject& photo = Composition().AppendChild(i == 2 ? film.CreateObject() : photo_.CreateObject());
        SetTimeSpan(photo, 4000 * i, 4000 * i + 4000);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    // Both files last 60,000 and are cut to their spans, so either song could play longer. The
    // second one has just the time of the title, which is slide 3.
    for (const auto& [path, start, end] : {std::tuple{"/первая.mp3", 0, 12'000}, {"/вторая.mp3", 12'000, 16'000}})
        SetTimeSpan(Composition().AppendChild(MVAudioSource(path, 1000, 2, 60'000).CreateObject()), start, end);
    // The title goes from 12,000 to 8000 and the film gets the last place. If the second song
    // followed the title, it would begin while the first one is still heard. So it keeps 12,000
    // and is now heard with the film.
    EXPECT_EQ(MoveSlide(task, session, 3, 2), LResult::Done);
    EXPECT_EQ(find("вторая")->GetStart(), 12'000) << times();
}

// It ended with the show, until that got a title at the end.
TEST_F(SlideShow, TheShortStartOfASecondSongStaysBehindTheFirstOne) {
    find("песня")->duration = 12'000;
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    // One channel and just the time of photo "d", as words on that photo would have it. But it
    // begins where the first song ends, so it mustn't go to 0 when "d" is put before "a".
    SetTimeSpan(*find("вторая"), 12'000, 16'000);
    Composition().duration = 20'000;
    Add<MVObjectText>("Конец", 16'000, 20'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("вторая")->GetStart(), 12'000);
}

TEST_F(SlideShow, MusicThatFollowsAnOpeningBeginsWithTheFirstPhoto) {
    // Makes room for an opening of 3000. The song then begins with photo "a" and not with the
    // show.
    for (MVObject& object : Composition().Objects()) object.origin += 3000;
    Composition().duration = 19'000;
    Add<MVObjectText>("Начало", 0, 3000);
    const int64_t length = find("песня")->duration;
    // Other photos come to the front, but the first of them still begins at 3000. The song belongs
    // to that moment and not to "a", so neither its start nor its length changes.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(find("песня")->GetStart(), 3000);
    EXPECT_EQ(find("песня")->duration, length);
    // The opening grows by 2000, and the photos and the song begin at 5000 instead of 3000.
    // Without the opening, both begin at 0.
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    EXPECT_EQ(find("песня")->GetStart(), 5000);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(find("песня")->GetStart(), 0);
}

// It began with the first photo, but for a slip of the mouse.
TEST_F(SlideShow, ASongIsHeardFromItsStartWithoutTheTitleBeforeIt) {
    for (MVObject& object : Composition().Objects()) object.origin += 5000;
    Composition().duration = 21'000;
    Add<MVObjectText>("Начало", 0, 5000);
    // This is 2000 before photo "a", which now begins at 5000. When the opening goes, a mere shift
    // by 5000 would put the song at -2000 and cut off its first notes, so it has to begin at 0.
    find("песня")->origin = 3000;
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(find("песня")->GetStart(), 0);
}

TEST_F(SlideShow, SongsStayTogetherIfWordsBeginWhereOneEnds) {
    find("песня")->duration = 8000;
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    // The songs overlap from 7500 to 8000, and "слова" begins at 8000, exactly where the first
    // song ends. The second song still has to be known as the one that follows, and keep its place
    // when "d" goes to the front.
    SetTimeSpan(*find("вторая"), 7500, 16'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("вторая")->GetStart(), 7500);
}

TEST_F(SlideShow, WhatWasRecordedForTheFirstOfTwoPhotosIsNoMusic) {
    // Puts a voice of 8000 at the cursor. The last argument of PlaceOnSlides is true here and for
    // the tale in a later test, but not for music. The voice is appended, so it comes behind the
    // photos in times().
    const auto record = [&](int64_t time) {
        session.SetCurrentTime(time);
        added_.clear();
        added_.push_back(MVAudioSource("/голос.wav", 1000, 1, 8000).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_, {}, true);
        Composition().AppendChild(std::move(added_[0])).SetName("голос");
    };
    for (const bool isFirst : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        if (isFirst) record(0);  // before there are slides
        for (int i = 0; i < 2; ++i) {
            PlaceNewPhoto();
            Composition().InsertChild(i, std::move(added_[0]));
        }
        if (!isFirst) record(0);
        // The photos were inserted at 0 and 1, so Object(1) is the second one in both rounds. A
        // new photo lasts 5000, but a voice of 8000 makes it last as long. So the second photo
        // begins at 8000, and the second voice with it.
        record(Object(1).GetStart());
        EXPECT_EQ(times(), "d 0-8000 d 8000-16000 голос 0-8000 голос 8000-16000 ") << "two voices at once";
    }
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 3; ++i) record(0);
    for (int i = 0; i < 2; ++i) {
        // Without photos, three recordings at 0 queue up one behind the other. The text is
        // compared before a photo comes, thus with none and with one in the show. Photos go to
        // index 0 to keep the voices at the end of the text.
        EXPECT_THAT(times(), testing::EndsWith("голос 0-8000 голос 8000-16000 голос 16000-24000 "));
        PlaceNewPhoto();
        Composition().InsertChild(0, std::move(added_[0]));
    }
}

TEST_F(SlideShow, WordsOnSeveralPosesAreNoSong) {
    // Poses at 8000 and 10,000 divide photo "c" into two slides of 2000, while "слова" is heard
    // over both until 12,600.
    AddTwoPoses(*find("подпись"), 8000);
    // The copy of the first pose makes "c" 6000 long, and "d" begins at 14,000. The words are
    // neither copied nor stretched.
    EXPECT_EQ(DuplicateSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("c 8000-14000 d 14000-18000 слова 8000-12600 песня"));
    // Two of the three poses go, so "c" has 2000 left and "d" begins at 10,000. The words still
    // last 4600 and reach into "d".
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("c 8000-10000 d 10000-14000 слова 8000-12600 песня"));
    // What is left of "c" takes its words along, from 8000 to 0, as a song wouldn't go.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("слова 0-4600 песня"));
}

TEST_F(SlideShow, ASongThatBeginsBehindTheWordsOnTheFirstPhotoStillDoes) {
    // Photo "a" ends at 4000, which is 500 after the start of the song. With "d" behind "a" that
    // start stays. Another 4000 before "a", or a second "a", gives 3500 + 4000 = 7500. Without
    // "a", 3500 - 4000 would lie before the show, so it is 0.
    const std::pair<std::function<LResult()>, int64_t> changes[] = {
        {[&] { return MoveSlide(task, session, SlideOf("d"), 1); }, 3500},
        {[&] { return MoveSlide(task, session, SlideOf("d"), 0); }, 7500},
        {[&] { return DuplicateSlide(task, session, 0); }, 7500},
        {[&] { return DeleteSlide(task, session, 0); }, 0},
    };
    SetTimeSpan(*find("песня"), 3500, 16'000);
    for (const auto& [change, start] : changes) {
        EXPECT_EQ(change(), LResult::Done);
        EXPECT_EQ(find("песня")->GetStart(), start);
        // The span of the song was set outside an edit and outlasts this, so each case begins with
        // 3500.
        UndoAll();
    }
}

// In the timeline, its middle was cut out, so that it isn't heard together with the film on slide "c".
TEST_F(SlideShow, ASongMakesRoomForAFilmThatMoves) {
    for (const char* const name : {"c", "песня"}) Composition().DeleteObject(*find(name));
    MVObject& film = Composition().AppendChild(MVVideoSource("/c.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject());
    film.origin = 8000;
    film.GetTransform().GetPosition().AddKeyAtTime(0);
    MVObject& song = Composition().AppendChild(MVAudioSource("/s.wav", 1000, 2, 60'000).CreateObject());
    song.duration = 8000;
    MVObject& rest = Composition().AppendChild(CloneNode(song));
    // An object starts at its origin plus inPoint, here 0 + 12,000. So the rest is heard when it
    // would have been without the cut, and the 4000 of the file that belong to the film are left
    // out.
    rest.inPoint = 12'000;
    rest.duration = 4000;
    // With 4000, the rest is as short as words; the flag says that it is a song.
    rest.flags |= kIsSong;
    // Except in the last case, the gap between the parts is the time of the film, or of both films
    // if it was copied. Without "a" it is shown from 4000 to 8000 and the show ends at 12,000;
    // with 2000 for "a", from 6000 to 10,000. Where a lambda has two commands, the comma drops the
    // first result and returns the second.
    const std::pair<std::function<LResult()>, const char*> changes[] = {
        {[&] { return DeleteSlide(task, session, 0); }, "s 0-4000 s 8000-12000 "},
        {[&] { return DuplicateSlide(task, session, 0); }, "s 0-12000 s 16000-20000 "},
        {[&] { return SetSlideLength(task, session, 0, 2000); }, "s 0-6000 s 10000-14000 "},
        {[&] { return (void)DeleteSlide(task, session, 0), DuplicateSlide(task, session, 0); },
         "s 0-8000 s 12000-16000 "},
        {[&] { return MoveSlide(task, session, 0, SlideOf("c")); }, "s 0-4000 s 8000-16000 "},
        {[&] { return (void)DuplicateSlide(task, session, 4), MoveSlide(task, session, 4, SlideOf("c")); },
         "s 0-12000 s 16000-20000 "},
        {[&] { return DuplicateSlide(task, session, SlideOf("c")); }, "s 0-8000 s 16000-20000 "},
        {[&] { return (void)MoveSlide(task, session, SlideOf("c"), 0), MoveSlide(task, session, 0, SlideOf("b")); },
         "s 0-8000 s 12000-16000 "},
        {[&] { return (void)DuplicateSlide(task, session, 0), MoveSlide(task, session, SlideOf("c"), 1); },
         "s 0-4000 s 8000-20000 "},
        // No time is left for its start.
        {[&] { return MoveSlide(task, session, SlideOf("c"), 0); }, "s 0-8000 s 12000-16000 "},
    };
    for (const auto& [change, expected] : changes) {
        EXPECT_EQ(change(), LResult::Done);
        EXPECT_THAT(times(), testing::EndsWith(expected));
        UndoAll();
    }
}

// Photos a, c and e, and the films b and d. The parts of the song are as short as words.
TEST_F(SlideShow, ASongThatWasCutForTwoFilmsIsntHeardOverThem) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 25'000;
    for (int i = 0; i < 5; ++i) {
        photo_.path = photo_.name = std::string(1, static_cast<char>('a' + i));
        MVVideoSource film("/" + photo_.name + ".mp4", LMediaVideoFormat(kPhoto), 5000);
        // Odd indexes are films, so the song has gaps from 5000 to 10,000 and from 15,000 to
        // 20,000.
        MVObject& photo = Composition().AppendChild(i % 2 ? film.CreateObject() : photo_.CreateObject());
        SetTimeSpan(photo, 5000 * i, 5000 * i + 5000);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    for (int i = 0; i < 3; ++i) {
        MVObject& part = Composition().AppendChild(MVAudioSource("/s.wav", 1000, 2, 60'000).CreateObject());
        // The file goes on where it stopped before a film: the second part plays from its 5000 and
        // the third from its 10,000.
        part.inPoint = 5000 * i;
        SetTimeSpan(part, 10'000 * i, 10'000 * i + 5000);
    }
    // The command is an argument, so it has run before times() is read in here. After the one Undo
    // below, each move starts from the order that the last one left.
    const auto change = [&](LResult result, const char* expected) {
        EXPECT_EQ(result, LResult::Done);
        EXPECT_THAT(times(), testing::EndsWith(expected));
    };
    // Photo "c" is 3000 longer. Its part of the song grows to 8000, and the last part begins 3000
    // later, behind film "d".
    change(SetSlideLength(task, session, 2, 8000), "s 0-5000 s 10000-18000 s 23000-28000 ");
    session.Undo();
    // The films are side by side from 10,000 to 20,000. The middle part has no photo left and
    // shrinks to 1 ms at their border. It doesn't disappear, so the next move can give it its 5000
    // again.
    change(MoveSlide(task, session, 1, 2), "s 0-10000 s 15000-15001 s 20000-25000 ");  // no time is left between them
    change(MoveSlide(task, session, 2, 1), "s 0-5000 s 10000-15000 s 20000-25000 ");
    // The order is now a, c, d, e, b. Film "d" is shown from 10,000 to 15,000 and film "b" at the
    // end, until 25,000. No photo comes behind that, so the last part is kept beyond the end.
    change(MoveSlide(task, session, 1, 4), "s 0-10000 s 15000-20000 s 25000-30000 ");  // waits for more photos
    change(MoveSlide(task, session, 4, 1), "s 0-5000 s 10000-15000 s 20000-25000 ");
}

TEST_F(SlideShow, ANewSongBeginsBehindTheFilmForWhichTheLastOneWasCut) {
    Composition().RemoveChildren();
    std::vector<std::unique_ptr<MVObject>> added;
    for (int i = 0; i < 6; ++i) added.push_back(photo_.CreateObject());
    added[4] = MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 8000).CreateObject();
    // Leaves a song of 60,000 in `added`. So the first call adds the pictures, and each later one
    // adds a song.
    const auto add = [&] {
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added);
        for (auto& object : added) Composition().InsertChild(place, std::move(object));
        added.clear();
        added.push_back(MVAudioSource("/s.wav", 1000, 2, 60'000).CreateObject());
    };
    for (int i = 0; i < 2; ++i) add();
    // Four photos of 5000 come before the film, which lasts from 20,000 to 28,000. With this cut
    // the film has no music, so the next song doesn't begin at 20,000 but takes the last photo,
    // from 28,000 to 33,000.
    find("s")->duration = 20'000;  // in the timeline
    add();
    EXPECT_THAT(times(), testing::StartsWith("s 0-20000 s 28000-33000 "));
}

// The show was made shorter, and then got another song.
TEST_F(SlideShow, ASongThatWaitsBehindTheEndFollowsTheNewOne) {
    for (const int64_t start : {0, 20'000}) {
        MVObject& song = Composition().AppendChild(MVAudioSource("/s.wav", 1000, 2, 60'000).CreateObject());
        // The first one fills the show of 16,000, and the other one lies behind the end, from
        // 20,000 to 24,000.
        SetTimeSpan(song, start, start > 0 ? 24'000 : 16'000);
        song.flags |= kIsSong;
    }
    // The show grows by 10,000 to 26,000. The first song goes on until 20,000, and the one that
    // waited lasts from there to the end, with neither a pause nor an overlap.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 14'000), LResult::Done);
    EXPECT_THAT(times(), testing::EndsWith("s 0-20000 s 20000-26000 "));
}

TEST_F(SlideShow, WhatIsLeftOfASongIsntDeletedWithItsPhoto) {
    // Now "b" begins at 24,000, "c" at 28,000 and "d" at 32,000.
    EXPECT_EQ(SetSlideLength(task, session, 0, 24'000), LResult::Done);
    MVObject& song = Composition().AppendChild(MVAudioSource("/s.wav", 1000, 2, 60'000).CreateObject());
    song.duration = 24'000;
    MVObject& rest = Composition().AppendChild(CloneNode(song));
    rest.inPoint = 28'000;
    // The rest is heard from 28,000 to 32,000, exactly while "c" is shown, as words on it would
    // be. When "c" goes, "d" moves to that time and the rest stays below it, so the expected
    // numbers are those from before.
    rest.duration = 4000;
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_THAT(times(), testing::EndsWith("s 0-24000 s 28000-32000 "));
}

// Old records have one channel, too.
TEST_F(SlideShow, ASongThatBeganWithTheTitleStaysAtTheStart) {
    for (const char* name : {"подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    for (MVObject& object : Composition().Objects()) object.origin += 4000;
    Composition().duration = 20'000;
    Add<MVObjectText>("Начало", 0, 4000);
    // It has one channel and lasts from the title to the end. The first move below puts "a" before
    // the title, and the second one puts the title back. The song follows neither of them, as it
    // begins with the show.
    Composition().AppendChild(MVAudioSource("/романс.wav", 1000, 1, 90'000).CreateObject()).duration = 20'000;
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
        EXPECT_EQ(find("романс")->GetStart(), 0);
    }
}

// A new composition is shorter than the show.
TEST_F(SlideShow, ASongEndsBeforeTheLastPhotoAlsoInACopyOfTheShow) {
    session.showsStoryboard = true;
    // Run looks a command up by its number, so the edit commands have to be added before they are
    // used.
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 0;
    for (int i = 0; i < 8; ++i) AddPhoto();
    MVObject& song = Composition().AppendChild(MVAudioSource("/s.wav", 1000, 2, 100'000).CreateObject());
    song.flags |= kIsSong;
    // Eight photos of 5000 make 40,000, so the song ends where the last photo begins.
    song.duration = 35'000;
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdCopy);
    // The new composition becomes the active one, into which is pasted. It grows to 40,000 then.
    // The song may neither be cut to the shorter length from before nor be stretched to the new
    // end.
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().duration, 40'000);
    EXPECT_EQ(find("s")->duration, 35'000);
}

TEST_F(SlideShow, ASongOnAShorterSlideDoesntWaitForTheWordsBeforeIt) {
    Composition().DeleteObject(*find("песня"));
    // Photo "d" lasts 16,000 here, and the one behind it ends at 33,000. The words below last from
    // 12,000 to 20,000, and the song begins 500 after them.
    SetTimeSpan(*find("d"), 12'000, 28'000);
    Composition().duration = 28'000;
    AddPhoto();
    MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 8000).CreateObject());
    words.origin = 12'000;
    words.flags |= kIsWords;
    MVObject& song = Composition().AppendChild(MVAudioSource("/s.wav", 1000, 2, 100'000).CreateObject());
    SetTimeSpan(song, 20'500, 33'000);
    // With 6000, "d" ends at 18,000, before its words do. The song may then begin under their end
    // instead of waiting until 20,000. When exactly it begins is left open.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 6000), LResult::Done);
    EXPECT_LT(song.GetStart(), words.GetEnd());
}

TEST_F(SlideShow, ATaleOverAllPhotosStaysThereWithMusicBelowIt) {
    for (const bool isMusicFirst : {true, false}) {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        for (int i = 0; i < 8; ++i) AddPhoto();
        // The place of a sound can depend on those that are there already, so both orders are
        // tried.
        for (const bool isMusic : {isMusicFirst, !isMusicFirst}) {
            session.SetCurrentTime(0);
            const auto channels = static_cast<uint8_t>(isMusic ? 2 : 1);
            std::unique_ptr<MVObject> sound[] = {
                MVAudioSource(isMusic ? "/песня.wav" : "/рассказ.wav", 1000, channels, isMusic ? 90'000 : 25'000)
                    .CreateObject()};
            PlaceOnSlides(session.GetProject(), Composition(), sound, {}, !isMusic);
            Composition().AppendChild(std::move(sound[0]));
        }
        // The first photo goes to index 3 and is deleted there, which leaves seven photos or
        // 35,000. The tale of 25,000 began with that photo, but may neither move nor go with it.
        // The music ends with the show.
        EXPECT_EQ(MoveSlide(task, session, 0, 3), LResult::Done);
        EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
        EXPECT_EQ(GetTimeSpan(*find("рассказ")), (MVTimeSpan{0, 25'000}));
        EXPECT_EQ(GetTimeSpan(*find("песня")), (MVTimeSpan{0, 35'000}));
        // Four photos are left. They would take 20,000, but the tale keeps the show at 25,000.
        for (int i = 0; i < 3; ++i) EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
        EXPECT_EQ(Composition().duration, 25'000) << "all of it is still heard";
    }
}

TEST_F(SlideShow, ASongIsForAllPhotosThoughALongClipIsShown) {
    added_.push_back(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 90'000).CreateObject());
    const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added_);
    // The cursor is put on the film, which lasts from 16,000 to 106,000.
    session.SetCurrentTime(Composition().InsertChild(place, std::move(added_[0])).GetStart());
    Composition().DeleteObject(*find("песня"));
    // The song has to begin with the show and not on the slide at the cursor, though that is long
    // enough for most of it. Its 120,000 don't make the show longer.
    added_[0] = MVAudioSource("/новая.wav", 1000, 2, 120'000).CreateObject();
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    EXPECT_EQ(added_[0]->GetStart(), 0);
    EXPECT_EQ(Composition().duration, 106'000);
}

TEST_F(SlideShow, ASongForTheFirstChapterEndsWhereTheNextOneBegins) {
    // Photos "a" and "b" have no music now. The new song gets just this gap of its 60,000, so that
    // the two aren't heard together.
    find("песня")->origin = 8000;
    find("песня")->duration = 8000;
    std::unique_ptr<MVObject> song[] = {MVAudioSource("/новая.wav", 1000, 2, 60'000).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), song);
    EXPECT_EQ(GetTimeSpan(*song[0]), (MVTimeSpan{0, 8000}));
}

TEST_F(SlideShow, NewSongsBeginAfterTheLastOne) {
    // If the old song ends at 9000, the new ones follow there and 7000 of the show are left for
    // them. At 15,500 just 500 would be left, so they begin at 0. The second new one comes 60,000
    // after the first in both cases, beyond the end of the show.
    const struct { int64_t lastEnd, start; } songs[] = {{9000, 9000}, {15'500, 0}};
    for (const auto& [lastEnd, start] : songs) {
        find("песня")->duration = lastEnd;
        added_.clear();
        for (int i = 0; i < 2; ++i) added_.push_back(MVAudioSource("/new.wav", 1000, 1, 60'000).CreateObject());
        // The songs are placed but not inserted, so the second case finds the old song alone
        // again.
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        EXPECT_EQ(added_[0]->GetStart(), start);
        EXPECT_EQ(added_[1]->GetStart(), start + 60'000);
        EXPECT_EQ(find("песня")->GetEnd(), lastEnd);
    }
}

// A greeting, and songs that were added before the photos
TEST_F(SlideShow, SongsWaitForTheSlidesUnderWhichTheyWillBeHeard) {
    const auto addSound = [&](const char* name, int channels, int64_t length) {
        added_.clear();
        added_.push_back(MVAudioSource("/a.wav", 1000, static_cast<uint8_t>(channels), length).CreateObject());
        added_[0]->SetName(name);
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        Composition().AppendChild(std::move(added_[0]));
    };
    session.showsStoryboard = true;
    for (const bool hasSlide : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        // One channel and 7600: this is the greeting, which stays at 0 while the first song is
        // heard.
        addSound("голос", 1, 7600);
        if (hasSlide) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        addSound("первая", 2, 25'000);
        addSound("вторая", 2, 60'000);
        addSound("третья", 2, 60'000);
        // The third song was placed behind the second one, at 25,000 + 60,000. Now it has to
        // follow the first one, at 25,000.
        DeleteObjects(session, {find("вторая")->Serial()}, "");
        // Six photos of 5000 take at least 30,000, so there is a photo at 25,000, where the third
        // song begins.
        for (int i = 0; i < 6; ++i) {
            const size_t place = PlaceNewPhoto();
            Composition().InsertChild(place, std::move(added_[0]));
        }
        EXPECT_EQ(find("голос")->GetStart(), 0);
        EXPECT_EQ(GetTimeSpan(*find("первая")), (MVTimeSpan{0, 25'000}));
        EXPECT_EQ(find("третья")->GetStart(), 25'000) << times();
    }
}

TEST_F(SlideShow, AGreetingOfTwoChannelsIsHeardWithTheSong) {
    for (const bool isFirst : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = kNewDuration;
        // `isFirst` is about the greeting. Both sounds have two channels, so their lengths have to
        // tell them apart: 11,000 for the greeting and 60,000 for the song.
        for (const bool isSong : {!isFirst, isFirst}) {
            added_.clear();
            added_.push_back(MVAudioSource("/a.wav", 1000, 2, isSong ? 60'000 : 11'000).CreateObject());
            PlaceOnSlides(session.GetProject(), Composition(), added_);
            EXPECT_EQ(Composition().AppendChild(std::move(added_[0])).GetStart(), 0) << isFirst << isSong;
        }
    }
}

TEST_F(SlideShow, ANewSongFollowsOneThatWasReplacedByAShorterFile) {
    // The file is shorter now, but its object still lasts 16,000. The next song has to begin where
    // the sound ends and not where the object does.
    static_cast<MVAudioSource*>(find("песня")->GetSource())->duration = 9000;
    added_.push_back(MVAudioSource("/new.wav", 1000, 1, 60'000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    EXPECT_EQ(added_[0]->GetStart(), 9000);
}

TEST_F(SlideShow, ANewSongTakesThePlaceOfADeletedOne) {
    Composition().RemoveChildren();
    // Each song is inserted at 0, so the last one of the list becomes Object(0) and the first one
    // comes behind the others.
    const auto add = [&](std::initializer_list<int64_t> songs) {
        added_.clear();
        for (const int64_t length : songs) added_.push_back(MVAudioSource("/a.wav", 1000, 2, length).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        for (auto& song : added_) Composition().InsertChild(0, std::move(song));
    };
    for (int i = 0; i < 30; ++i) {
        PlaceNewPhoto();
        Composition().AppendChild(std::move(added_[0]));
    }
    // In a show of 30 * 5000 = 150,000, the songs begin at 0, 70,000 and 135,000. Object(1) is the
    // second one, and without it there is a gap of 65,000.
    add({70'000, 65'000, 60'000});
    Composition().DeleteObject(Object(1));
    // The song of 68,000 goes into the gap and is cut to 65,000. The one of 40,000 finds no other
    // gap.
    add({68'000, 40'000});
    EXPECT_EQ(GetTimeSpan(Object(1)), (MVTimeSpan{70'000, 135'000}));
    EXPECT_EQ(Object(0).GetStart(), Object(2).GetEnd()) << "behind the last one";

    while (IsSound(Object(0))) Composition().DeleteObject(Object(0));
    // The first of these is Object(1). When it is deleted, there is a gap from 0 to 60,000.
    add({60'000, 50'000});
    Composition().DeleteObject(Object(1));
    // This one takes 35,000 of the gap. The 25,000 that are left are too little for the song of
    // 120,000, so that follows the last one at 60,000 + 50,000 = 110,000.
    add({35'000});
    add({120'000});
    EXPECT_EQ(Object(0).GetStart(), 110'000) << "most of it wouldn't be heard between them";
}

TEST_F(SlideShow, ASongStaysWithoutTheFirstPhoto) {
    for (const char* const name : {"песня", "слова"}) Composition().DeleteObject(*find(name));
    for (const int64_t length : {21'000, 60'000})
        added_.push_back(MVAudioSource("/new.wav", 1000, 1, length).CreateObject());
    // The songs begin at 0 and 21,000. The second one is thus beyond the show of 16,000.
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    for (auto& song : added_) Composition().AppendChild(std::move(song));
    // Now it ends before the second photo does, as words may.
    EXPECT_EQ(SetSlideLength(task, session, 0, 20'000), LResult::Done);
    // The first song began with "a" and ended 1000 after it, much as words on "a" would. It may
    // not go with the photo. The photos that are left take 12,000, but the second song still waits
    // at 21,000.
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("new 0-21000 new 21000-"));
}

TEST_F(SlideShow, ANewSongGoesOnWithMusicThatEndsEarly) {
    Composition().duration = 200'000;
    // The cursor is on photo "b", which begins at 4000: the speech below has to start with that.
    Composition().currentTime = 5000;
    find("d")->duration = 188'000;
    static_cast<MVAudioSource*>(find("песня")->GetSource())->duration = find("песня")->duration = 160'000;
    const struct {
        int64_t length, start;
    } sounds[] = {{70'000, 160'000}, {30'000, 4000}};  // the second one is a speech
    // With 70,000 the sound is a song and follows the music at 160,000, though just 40,000 of it
    // fit into the show. The first sound isn't inserted, so it doesn't influence the second.
    for (const auto& [length, start] : sounds) {
        added_.clear();
        added_.push_back(MVAudioSource("/new.wav", 1000, 1, length).CreateObject());
        PlaceOnSlides(session.GetProject(), Composition(), added_);
        EXPECT_EQ(added_[0]->GetStart(), start);
    }
}

TEST_F(SlideShow, SongsWaitUntilTheShowIsLongEnough) {
    Composition().DeleteObject(*find("песня"));
    // Photo "c" now lasts until 20,000 and "d" until 24,000. The second song begins on "d" if the
    // first one takes 21,000, and far behind the end if it takes 60,000.
    EXPECT_EQ(SetSlideLength(task, session, 3, 12'000), LResult::Done);
    for (const int64_t length : {21'000, 60'000}) {  // the second song begins on the last slide, or after it
        added_.clear();
        for (int i = 0; i < 3; ++i) added_.push_back(MVAudioSource("/new.wav", 1000, 1, length).CreateObject());
        {
            // The edit ends with this block, before the slide commands make their own. It lets
            // UndoAll remove the songs before the next length is tried.
            MVEdit edit(session, "Добавить файлы");
            PlaceOnSlides(edit.ChangeProject(), Composition(), added_);
            for (auto& song : added_) Composition().AppendChild(std::move(song));
        }
        const auto expectOrder = [&](int step) {
            // The songs were appended, so they are the last three children whatever happens to the
            // photos. Song i has to begin at i * length, such as 0, 21,000 and 42,000.
            const auto songs = Composition().ListObjects() | std::views::drop(Composition().GetChildren().size() - 3);
            for (int i = 0; i < 3; ++i) EXPECT_EQ(songs[i]->GetStart(), i * length) << length << ' ' << step;
        };
        expectOrder(0);
        PlaceNewPhoto();
        expectOrder(1);
        (void)MoveSlide(task, session, 3, 0);
        expectOrder(2);
        (void)DeleteSlide(task, session, 1);
        expectOrder(3);
        session.showsStoryboard = true;
        // First the show is shorter than one song, and then longer than the three together, which
        // take at most 180,000. The songs may not be cut for the short show, as they would have to
        // be restored later.
        for (const int64_t duration : {8000, 200'000}) {
            ChangeCompositionDuration(session, Composition().Serial(), duration);
        }
        for (const MVObject& object : Composition().Objects()) {
            if (object.GetName() == "new") EXPECT_EQ(object.duration, length);
        }
        UndoAll();
    }
}

// After Ctrl+A, a drag on the canvas moves all objects.
TEST_F(SlideShow, ASongThatWasDraggedWithThePhotosDividesNone) {
    const std::vector<double> before = starts();
    // On a drawing, a position key at 2000 begins a slide. A sound has a position too but isn't
    // seen, so its key mustn't divide photo "a".
    find("песня")->GetTransform().GetPosition().SetKeyAtTime({0.1, 0}, 2000);
    EXPECT_EQ(starts(), before);
}

// The user drags it back later.
TEST_F(SlideShow, ASongThatWasDraggedBeyondTheEndStaysWholeWhenAPhotoMoves) {
    Composition().DeleteObject(*find("песня"));
    Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 2, 60'000).CreateObject());
    // The song lasts 5000 beyond the show. When "d" and "c" change places the show is as long as
    // before, so the song is neither cut at 16,000 nor put back to 0.
    SetTimeSpan(*find("песня"), 5000, 21'000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("c")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("песня")), (MVTimeSpan{5000, 21'000}));
}

TEST_F(SlideShow, SongsFollowEachOther) {
    constexpr int64_t kFirstEnd = 9500;
    for (const bool isCut : {true, false}) {
        // Songs are joined in two ways: the same file is cut in two at 9500, or another file
        // begins 500 before the first one ends.
        const int64_t secondStart = isCut ? kFirstEnd : kFirstEnd - 500;  // while the first one fades out
        Object(7).duration = kFirstEnd;
        MVAudioSource song(isCut ? "/песня.wav" : "/вторая.wav", 1000, 1, 60'000);
        MVObject& second = Composition().AppendChild(song.CreateObject());
        second.inPoint = isCut ? kFirstEnd : 0;
        // The start is origin + inPoint, so the second half of the cut file gets 9500 - 9500 = 0
        // and plays on without a jump.
        second.origin = secondStart - second.inPoint;
        second.duration = 16'000 - secondStart;
        const auto add = [&] {
            MVEdit edit(session, "Добавить файл");
            // Called for its effect: the project is changed through the fixture below, and Undo
            // has to be able to take that back.
            edit.ChangeProject();
            const size_t place = PlaceNewPhoto();
            Composition().InsertChild(place, std::move(added_[0]));
        };
        // Whatever happens to the photos, the first song ends at 9500, the second one keeps its
        // start, and it ends with the show.
        const std::function<void()> changes[] = {
            [&] { (void)MoveSlide(task, session, 3, 0); },
            [&] { (void)DeleteSlide(task, session, 3); },
            [&] { (void)DuplicateSlide(task, session, 0); },
            add,
            [&] {
                for (int i = 0; i < 3; ++i) (void)DeleteSlide(task, session, 0);
                add();  // the show is still shorter than the first song
                (void)DuplicateSlide(task, session, 0);
            },
        };
        for (size_t i = 0; i < std::size(changes); ++i) {
            changes[i]();
            // New photos are inserted before the sounds, so these are still the last two children.
            const auto sounds = Composition().ListObjects() | std::views::drop(Composition().GetChildren().size() - 2);
            EXPECT_EQ(sounds[0]->GetEnd(), kFirstEnd) << i;
            EXPECT_EQ(sounds[1]->GetStart(), secondStart) << i;
            EXPECT_EQ(sounds[1]->GetEnd(), Composition().duration) << i;
            UndoAll();
        }
        // The second song was appended outside an edit and is still there after UndoAll. The next
        // round appends its own.
        Composition().DeleteObject(Object(8));
    }
}

// The summer begins with the sixth photo, after a pause.
TEST_F(SlideShow, SongsOfSeasonsAreNeverHeardTogether) {
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 10; ++i) AddPhoto();
    Composition().AppendChild(MVAudioSource("/весна.wav", 1000, 2, 23'000).CreateObject());
    // The spring ends at 23,000, and the summer begins with photo 5 at 5 * 5000 = 25,000.
    Composition().AppendChild(MVAudioSource("/лето.wav", 1000, 2, 22'000).CreateObject()).origin = 25'000;
    // The summer goes along when the photos before it take more or less time: 4000 more give
    // 29,000, and another photo gives 30,000. With 4000 less it would begin at 21,000, and with
    // one photo less at 20,000. The spring is still heard then, so it waits until 23,000.
    const struct {
        std::function<LResult()> change;
        int64_t start;
    } cases[] = {
        {[&] { return SetSlideLength(task, session, 1, 9000); }, 29'000},
        {[&] { return SetSlideLength(task, session, 1, 1000); }, 23'000},  // when the spring has ended
        {[&] { return DeleteSlide(task, session, 1); }, 23'000},
        {[&] { return MoveSlide(task, session, 0, 7); }, 23'000},
        {[&] { return MoveSlide(task, session, 7, 0); }, 30'000},
        {[&] { return MoveSlide(task, session, 5, 1); }, 25'000},  // its first photo is moved without it
        {[&] { return MoveSlide(task, session, 5, 8); }, 25'000},
    };
    for (const auto& [change, start] : cases) {
        EXPECT_EQ(change(), LResult::Done);
        EXPECT_EQ(find("весна")->GetEnd(), 23'000);
        EXPECT_EQ(find("лето")->GetStart(), start) << times();
        session.Undo();
    }
}

TEST_F(SlideShow, ASongThatBeginsWithAChapterGoesAlongWithIt) {
    for (const double begin : {8000, 12'000}) {
        Composition().DeleteObject(*find("песня"));
        for (const char* const file : {"/песня.wav", "/вторая.wav"})
            Composition().AppendChild(MVAudioSource(file, 1000, 2, 60'000).CreateObject());
        // The songs meet where "c" or "d" begins. SetTimeSpan gets whole milliseconds, while the
        // spans below are compared as doubles, hence the rounding.
        SetTimeSpan(*find("песня"), 0, RoundToInteger(begin));  // the user has cut it off there
        SetTimeSpan(*find("вторая"), RoundToInteger(begin), 16'000);
        // The second number is how far the border moves. From 8000 it goes to 4000 without "a", to
        // 10,000 if "a" lasts 6000 and to 12,000 with a second "b". It stays if "a" and "b" change
        // places, as "c" then begins at the same time.
        const std::pair<std::function<LResult()>, double> changes[] = {
            {[&] { return DeleteSlide(task, session, SlideOf("a")); }, -4000},
            {[&] { return SetSlideLength(task, session, SlideOf("a"), 6000); }, 2000},
            {[&] { return DuplicateSlide(task, session, SlideOf("b")); }, 4000},
            {[&] { return MoveSlide(task, session, SlideOf("b"), SlideOf("a")); }, 0},
        };
        for (const auto& [change, way] : changes) {
            EXPECT_EQ(change(), LResult::Done);
            const auto end = static_cast<double>(Composition().duration);
            EXPECT_EQ(GetTimeSpan(*find("песня")), (MVTimeSpan{0, begin + way})) << times();
            EXPECT_EQ(GetTimeSpan(*find("вторая")), (MVTimeSpan{begin + way, end})) << times();
            session.Undo();
        }
        Composition().DeleteObject(*find("вторая"));
    }
}

TEST_F(SlideShow, PhotosComeToTwoSongsThatWereCut) {
    Composition().RemoveChildren();
    for (const char* const file : {"/песня.wav", "/вторая.wav"})
        Composition().AppendChild(MVAudioSource(file, 1000, 2, 60'000).CreateObject());
    // Both files last 60,000, so either of them could fill the show alone. The cuts at 10,000 have
    // to stay when the first photo comes.
    SetTimeSpan(*find("песня"), 0, 10'000);
    SetTimeSpan(*find("вторая"), 10'000, 16'000);
    AddPhoto();
    EXPECT_EQ(find("песня")->GetEnd(), 10'000);
    EXPECT_EQ(find("вторая")->GetStart(), 10'000);
}

// Who replaces the music of a film listens to the new song first. But the second of two songs has its own slides.
TEST_F(SlideShow, ANewSongTakesThePlaceOfTheFirstOne) {
    session.showsStoryboard = true;
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 2, 60'000).CreateObject());
    // From 8000 on, the second song has two photos and keeps its place. From 12,000 it has just
    // the last one, and from 16,000 none. In these two cases it takes the place of the deleted
    // song and begins at 0.
    const struct {
        int64_t start, end, newStart;
    } places[] = {{8000, 16'000, 8000}, {12'000, 16'000, 0}, {16'000, 19'000, 0}};
    for (const auto& [start, end, newStart] : places) {  // the last one is behind the end, which has cut it
        // The first song ends where the second one begins. Undo brings it back for the next case.
        find("песня")->duration = start;
        SetTimeSpan(*find("вторая"), start, end);
        DeleteObjects(session, {find("песня")->Serial()}, "");
        EXPECT_EQ(GetTimeSpan(*find("вторая")), (MVTimeSpan{static_cast<double>(newStart), 16'000}));
        session.Undo();
    }
}

TEST_F(SlideShow, TheSongThatIsLeftLastsUntilTheEnd) {
    session.showsStoryboard = true;
    find("песня")->duration = 16'000;
    // The songs wait one behind the other, from 16,000 to 19,000 and from 19,000 to 22,000.
    for (const auto& [file, start] : {std::pair("/вторая.wav", 16'000), {"/третья.wav", 19'000}}) {
        MVObject& song = Composition().AppendChild(MVAudioSource(file, 1000, 2, 60'000).CreateObject());
        SetTimeSpan(song, start, start + 3000);  // behind the end, which has cut it
    }
    // The songs before and behind "вторая" go in one command. It was silent behind the end, and
    // now it fills the show from 0 on.
    DeleteObjects(session, {find("песня")->Serial(), find("третья")->Serial()}, "");
    EXPECT_EQ(GetTimeSpan(*find("вторая")), (MVTimeSpan{0, 16'000}));
}

// Alone, it would be taken for words of the last photo.
TEST_F(SlideShow, ASongIsNotDeletedWithTheOneBeforeItAndTheLastPhoto) {
    session.showsStoryboard = true;
    Object(7).duration = 13'000;
    MVObject& second = Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    // One channel and a start on "d", as words on that photo would have it, but also 500 before
    // the first song ends at 13,000.
    SetTimeSpan(second, 12'500, 17'000);
    // Photo and first song go at once, so the second one has to be recognized by the show from
    // before: afterwards there is no song left that it could follow.
    DeleteObjects(session, {find("песня")->Serial(), find("d")->Serial()}, "");
    EXPECT_NE(find("вторая"), nullptr);
}

TEST_F(SlideShow, SongsFollowEachOtherBelowALongSpeech) {
    SetTimeSpan(*find("песня"), 0, 9000);
    // The speech lasts from 7000 to 16,500, across the border between the songs at 9000.
    Composition().AppendChild(MVAudioSource("/речь.wav", 1000, 1, 9500).CreateObject()).origin = 7000;
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 9000).CreateObject()).origin = 9000;
    // The second song has one channel and is even shorter than the speech. It begins where the
    // first song ends, though, so it stays at 9000 when the photos behind "b" come earlier.
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
    EXPECT_EQ(find("вторая")->GetStart(), 9000);
}

TEST_F(SlideShow, WordsOnAShortLastSlideAreNoSong) {
    session.showsStoryboard = true;
    MVObject& words = Composition().AppendChild(MVAudioSource("/конец.wav", 1000, 1, 3500).CreateObject());
    // The words end at 15,500. With 1000 for "d", the show ends at 13,000 and they reach 2500
    // beyond it, much as a song does that was cut by the end.
    words.origin = 12'000;
    SetObjectDuration(session, find("d")->Serial(), 1000);
    // The words may not be cut to the short show here. Nor may the music stop for them when "d"
    // has its 4000 again.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("a")), LResult::Done);
    EXPECT_EQ(words.duration, 3500);
    SetObjectDuration(session, find("d")->Serial(), 4000);
    EXPECT_EQ(find("песня")->GetEnd(), 16'000);
}

TEST_F(SlideShow, SongsFollowEachOtherBeyondTheEnd) {
    Object(7).duration = 13'000;  // until the last slide
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    // The second song follows at once, or begins 500 before the first one ends.
    for (const int64_t start : {13'000, 12'500}) {
        Object(8).origin = start;
        // The show is now 12,000 long, shorter than the first song alone. Both songs keep their
        // times beyond the end, so they still follow each other if photos come later.
        EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
        EXPECT_EQ(find("песня")->GetEnd(), 13'000);
        EXPECT_EQ(find("вторая")->GetStart(), start);
        session.Undo();
    }
}

// Meanwhile, it lies behind the end like a second song.
TEST_F(SlideShow, MusicGoesOnThoughANoiseWasCutOffFromTheLastSlide) {
    Composition().AppendChild(MVAudioSource("/слова о d.wav", 1000, 1, 2000).CreateObject()).origin = 12'000;
    // It has two channels as music does, but lasts just 500.
    Composition().AppendChild(MVAudioSource("/щелчок.wav", 1000, 2, 500).CreateObject()).origin = 14'000;
    // With 1500 for "d", the click at 14,000 lies behind the end. It may not be taken for the next
    // song then, or the music would end there when "d" lasts 4000 again.
    for (const double length : {1500, 4000})
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), length), LResult::Done);
    EXPECT_EQ(find("песня")->GetEnd(), 16'000);
}

TEST_F(SlideShow, ANoiseGoesAlongWithItsHiddenSlide) {
    session.showsStoryboard = true;
    Composition().AppendChild(MVAudioSource("/щелчок.wav", 1000, 2, 500).CreateObject()).origin = 14'000;
    // Hides the photos from "b" on. The click comes 2000 after the start of "d", and has to keep
    // that distance when the copy of "a" moves both of them beyond the end.
    ChangeCompositionDuration(session, Composition().Serial(), 4000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(find("щелчок")->GetStart(), find("d")->GetStart() + 2000) << times();
    EXPECT_EQ(find("песня")->GetEnd(), Composition().duration) << "and not where the click was";
}

// Their parts are as short as words.
TEST_F(SlideShow, TwoSongsUnderAShortShowStayWhenItsPhotosMove) {
    Composition().DeleteObject(*find("песня"));
    for (const char* const file : {"/первая.mp3", "/вторая.mp3"})
        Composition().AppendChild(MVAudioSource(file, 1000, 2, 180'000).CreateObject());
    // The files last 180,000, but 7000 and 9000 of them are heard. They meet while "b" is shown,
    // so no photo begins there.
    SetTimeSpan(*find("первая"), 0, 7000);
    SetTimeSpan(*find("вторая"), 7000, 16'000);
    // The show stays 16,000 long, so nothing changes for the songs. Without "c" it is 4000
    // shorter, and that is taken from the end of the second song, which is then at 12,000.
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("c")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("первая")), (MVTimeSpan{0, 7000}));
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("вторая")), (MVTimeSpan{7000, 12'000}));
}

TEST_F(SlideShow, MusicFadesOutAtTheEndOfTheShow) {
    // Object(7) is "песня". From 14,000 to 16,000 its volume falls to -48: that is its fade out.
    for (const auto& [time, volume] :
         std::map<int, double>{{0, -20}, {1000, 0}, {11'500, -5}, {14'000, 0}, {16'000, -48}})
        Object(7).GetVolume().SetKeyAtTime(volume, time);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    // The show ends at 12,000, so the fade now has its keys at 10,000 and 12,000. The key at
    // 11,500 stays, and so does the one at 14,000 behind the end.
    EXPECT_THAT(find("песня")->GetVolume().CopyKeyTimes(), ElementsAre(0, 1000, 10'000, 11'500, 12'000, 14'000));
    session.Undo();
    PlaceNewPhoto();
    // The photo makes the show longer than the file of the song, which has 17,000. So the fade
    // ends with the sound and not with the show, at 15,000 and 17,000.
    EXPECT_THAT(find("песня")->GetVolume().CopyKeyTimes(), ElementsAre(0, 1000, 11'500, 14'000, 15'000, 17'000));
}

TEST_F(SlideShow, MusicThatIsLowerUnderWordsAtTheEndKeepsItsKeys) {
    // In its last 300 the music goes from -6 down to -18, so it gets lower but not silent.
    for (const auto& [time, volume] : std::map<int, double>{{11'500, -18}, {12'000, -6}, {15'700, -6}, {16'000, -18}})
        Object(7).GetVolume().SetKeyAtTime(volume, time);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    // This isn't taken for a fade out: no key moves to the new end at 12,000, and none is added
    // there.
    EXPECT_THAT(find("песня")->GetVolume().CopyKeyTimes(), ElementsAre(11'500, 12'000, 15'700, 16'000));
}

TEST_F(SlideShow, MusicThatIsLowerUnderWordsFadesOutFromThatInAShorterShow) {
    MVNumberParameter& volume = find("песня")->GetVolume();
    // The music is at -18 until 13,000, returns to -6 and fades out from there.
    for (const auto& [time, value] : std::map<int, double>{{6000, -18}, {13'000, -18}, {14'000, -6}, {16'000, -48}})
        volume.SetKeyAtTime(value, time);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    // The fade moves to the time from 10,000 to 12,000, where the music is still at -18. It has to
    // begin there with -18 and not jump up to the -6 from which it fell before.
    for (const double time : {7000, 10'000}) EXPECT_EQ(volume.GetValueAtTime(time), -18) << time;
    EXPECT_EQ(volume.GetValueAtTime(12'000), -48);
}

TEST_F(SlideShow, MusicIsLowerUnderWordsAgainWhenAShorterShowGetsLonger) {
    session.showsStoryboard = true;
    MVNumberParameter& volume = find("песня")->GetVolume();
    const std::map<int, double> keys = {{2000, 0},     {3000, -18},   {5000, -18}, {6000, 0},
                                        {11'000, -12}, {12'000, -12}, {14'000, 0}, {16'000, -48}};
    for (const auto& [time, value] : keys) volume.SetKeyAtTime(value, time);
    // The shorter shows end during the low parts or the rises behind them, and then the show grows
    // until it is as long as at first.
    for (const int64_t duration : {14'500, 13'000, 7000, 4000, 8000, 13'500, 16'000}) {
        ChangeCompositionDuration(session, Composition().Serial(), duration);
        EXPECT_EQ(volume.GetValueAtTime(static_cast<double>(duration)), -48) << duration;
        // The song has to be silent at its old end too, even when that is beyond the show.
        EXPECT_EQ(volume.GetValueAtTime(16'000), -48) << duration;
        for (const auto& [time, value] : keys) {
            // The fade takes the last 2000. In a show of 7000, the keys up to 5000 have to keep
            // their values.
            if (time <= duration - 2000) EXPECT_NEAR(volume.GetValueAtTime(time), value, 1e-6) << duration;
        }
    }
    // Back at 16,000, no key of a shorter fade may be left over.
    EXPECT_EQ(volume.Keys().size(), keys.size());
}

TEST_F(SlideShow, MusicIsLoudAgainBehindWordsThoughAShorterShowFadedOutThere) {
    session.showsStoryboard = true;
    MVNumberParameter& volume = find("песня")->GetVolume();
    Composition().DeleteObject(*find("d"));  // a film comes there
    SetTimeSpan(Composition().InsertChild(2, MVVideoSource("/d.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject()),
                12'000, 16'000);
    find("d")->GetTransform().GetPosition().AddKeyAtTime(0);
    // The words end at 11,000, and the music is back at 0 by 11,300, before the film begins.
    SetTimeSpan(*find("слова"), 8000, 11'000);
    for (const auto& [time, value] :
         std::map<int, double>{{7700, 0}, {8000, -18}, {11'000, -18}, {11'300, 0}, {14'000, 0}, {16'000, -48}})
        volume.SetKeyAtTime(value, time);
    for (const int64_t duration : {13'200, 16'000}) {
        // For 13,200 the fade begins at 11,200, while the music is still rising. In the longer
        // show it has to reach 0 again and not stay at the volume that it had at that moment.
        ChangeCompositionDuration(session, Composition().Serial(), duration);
        // Without the history, the longer show can't be taken from an earlier state and has to be
        // worked out from the keys.
        session.KeepSlideHistory({});
    }
    for (const double time : {12'000, 14'000}) EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(time), 0) << time;
}

TEST_F(SlideShow, MusicStaysLowUnderWordsAfterThoseBeforeWereDeleted) {
    session.showsStoryboard = true;
    Composition().AppendChild(MVAudioSource("/первые.wav", 1000, 1, 4000).CreateObject()).origin = 4000;
    SetTimeSpan(*find("слова"), 8000, 11'000);
    // A single low part serves two sounds: "первые" from 4000 to 8000, and "слова" from 8000 to
    // 11,000.
    for (const auto& [time, value] : std::map<int, double>{{3700, 0}, {4000, -18}, {11'000, -18}, {11'300, 0}})
        find("песня")->GetVolume().SetKeyAtTime(value, time);
    DeleteObjects(session, {find("первые")->Serial()}, "x");
    // Without "первые", the low part has to shrink to "слова". It goes along with photo "c" to
    // 4000 when "a" is put at the end.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("d")), LResult::Done);
    const MVNumberParameter& volume = find("песня")->GetVolume();
    // The words last 3000, so this is their middle, and 3000 later is 1500 behind their end.
    const double middle = GetTimeSpan(*find("слова")).start + 1500;
    EXPECT_EQ(volume.GetValueAtTime(middle), -18) << times();
    EXPECT_EQ(volume.GetValueAtTime(middle + 3000), 0) << times();
}

TEST_F(SlideShow, MusicThatRisesUnderTheLastWordsStaysLowUnderOthers) {
    session.showsStoryboard = true;
    Composition().AppendChild(MVAudioSource("/первые.wav", 1000, 1, 2000).CreateObject()).origin = 5000;
    SetTimeSpan(*find("слова"), 8000, 11'000);
    // The music is low from 5000 to 10,000, under "первые" and under "слова". But it rises 1000
    // before "слова" ends at 11,000.
    for (const auto& [time, value] : std::map<int, double>{{4700, 0}, {5000, -18}, {10'000, -18}, {10'300, 0}})
        find("песня")->GetVolume().SetKeyAtTime(value, time);
    // With "b" at the end, the two no longer share a low part. The early rise belongs to "слова",
    // so the music is loud 500 before that ends. Under "первые" it was low throughout, and has to
    // be so even 50 before the end.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
    const MVNumberParameter& volume = find("песня")->GetVolume();
    EXPECT_EQ(volume.GetValueAtTime(GetTimeSpan(*find("первые")).end - 50), -18) << times();
    EXPECT_EQ(volume.GetValueAtTime(GetTimeSpan(*find("слова")).end - 500), 0) << times();
}

TEST_F(SlideShow, MusicThatBeganLowStaysSoUnderTheWordsThatAreLeft) {
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));
    // The words follow each other on "a", from 0 to 3000 and from 3000 to 6000. The music begins
    // low, so no key shows where it went down for them.
    for (const char* const name : {"раз", "два"}) Say(name, "a", 3000);
    for (const auto& [time, value] : std::map<int, double>{{0, -18}, {6000, -18}, {6300, 0}})
        find("песня")->GetVolume().SetKeyAtTime(value, time);
    // The half of the low part that belonged to "раз" goes. For "два", the music has to go down at
    // the new place, although it had no step down before.
    DeleteObjects(session, {find("раз")->Serial()}, "x");
    EXPECT_EQ(MoveSlide(task, session, SlideOf("a"), SlideOf("d")), LResult::Done);
    EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(GetTimeSpan(*find("два")).start + 1500), -18) << times();
}

TEST_F(SlideShow, MusicThatBeganLowIsLoudBehindTheFilmThatIsLeft) {
    session.showsStoryboard = true;
    for (const char* const name : {"слова", "a", "b"}) Composition().DeleteObject(*find(name));
    for (const char* const name : {"a", "b"}) {
        const std::string file = FormatString("/%s.mp4", name);
        MVObject& film = Composition().AppendChild(MVVideoSource(file, LMediaVideoFormat(kPhoto), 4000).CreateObject());
        // Film "b" follows "a" at 4000, and the low part below covers both until 8000.
        film.origin = *name == 'a' ? 0 : 4000;
        film.GetTransform().GetPosition().AddKeyAtTime(0);
    }
    for (const auto& [time, value] : std::map<int, double>{{0, -18}, {8000, -18}, {8300, 0}})
        find("песня")->GetVolume().SetKeyAtTime(value, time);
    // Film "b" moves to the start and lasts until 4000. So half of the low part goes with "a": the
    // music is low at 2000 and back at 0 by 6000.
    DeleteObjects(session, {find("a")->Serial()}, "x");
    const MVNumberParameter& volume = find("песня")->GetVolume();
    EXPECT_EQ(volume.GetValueAtTime(2000), -18) << times();
    EXPECT_EQ(volume.GetValueAtTime(6000), 0) << times();
}

TEST_F(SlideShow, AQuietBeginningStaysThoughSomebodySpeaksThen) {
    session.showsStoryboard = true;
    SetTimeSpan(*find("слова"), 4500, 7000);
    // The music is low from 0 to 12,000, much longer than the words from 4500 to 7000. So it isn't
    // low for their sake, and stays so when they go to the end with "b".
    for (const auto& [time, value] : std::map<int, double>{{0, -18}, {12'000, -18}, {12'300, 0}})
        find("песня")->GetVolume().SetKeyAtTime(value, time);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), SlideOf("d")), LResult::Done);
    for (const double time : {1000, 11'000}) EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(time), -18) << times();
}

TEST_F(SlideShow, MusicReturnsMoreQuietlyBehindTheLastWordsBeforeItFadesOut) {
    session.showsStoryboard = true;
    SetTimeSpan(*find("слова"), 8000, 11'000);
    // Behind the words, the music rises to -6 and not to 0, and begins at once to fade out from
    // there.
    for (const auto& [time, value] :
         std::map<int, double>{{7700, 0}, {8000, -18}, {11'000, -18}, {11'300, -6}, {16'000, -48}})
        find("песня")->GetVolume().SetKeyAtTime(value, time);
    // With 500 more for "a", the words end at 11,500 and the rise at 11,800. It has to reach the
    // same -6 there.
    EXPECT_EQ(SetSlideLength(task, session, 0, 4500), LResult::Done);
    EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(11'800), -6);
}

TEST_F(SlideShow, MusicThatReturnsMoreQuietlyBehindWordsDoesSoOnTheirPhotoAlone) {
    SetTimeSpan(*find("слова"), 12'000, 15'000);
    MVNumberParameter& volume = find("песня")->GetVolume();
    // From 15,300 on, the music stays at -12. No later key tells where that ends, so it has to be
    // known from photo "d".
    for (const auto& [time, value] : std::map<int, double>{{11'700, 0}, {12'000, -18}, {15'000, -18}, {15'300, -12}})
        volume.SetKeyAtTime(value, time);
    const auto expect = [&](const std::map<int, double>& values) {
        for (const auto& [time, value] : values)
            EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(time), value) << time;
    };
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), 0), LResult::Done);
    // At the front, "d" has its -12 until it ends at 4000. The photos behind it had loud music
    // before and still do, although the last key was at -12.
    expect({{2000, -18}, {3300, -12}, {4500, 0}, {9000, 0}, {16'000, 0}});
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    // Photo "d" is still the last one but begins at 8000, so the -12 hold from 11,300 to the end
    // at 12,000.
    expect({{7700, 0}, {11'000, -18}, {11'300, -12}, {12'000, -12}});
}

// On the last photo, or from the moment when a jingle is heard on that
TEST_F(SlideShow, MusicThatStaysLowForTheLastPhotoGoesAlongWithIt) {
    Composition().DeleteObject(*find("слова"));
    MVSourceComposition card("заставка", LAspectRatio{16, 9}, 4000);
    card.AppendChild(MVAudioSource("/jingle.wav", 1000, 2, 3000).CreateObject());
    // At 14,500 the music goes down in the middle of "d". At 12,500 it does so shortly after the
    // card with the jingle has begun, which is shown together with "d".
    for (const int64_t start : {14'500, 12'500}) {
        if (start < 13'000) SetTimeSpan(Composition().InsertChild(0, card.CreateObject()), 12'000, 16'000);
        MVNumberParameter& volume = find("песня")->GetVolume();
        // The keys were set outside an edit, so Undo leaves those of the first round.
        volume.ReplaceKeys({});
        volume.SetKeyAtTime(0, static_cast<double>(start));
        volume.SetKeyAtTime(-14, static_cast<double>(start) + 500);
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
        // Without "c", photo "d" begins 4000 earlier and the step down goes with it, such as from
        // 14,500 to 10,500. No rise follows, so the music has to be at -14 until the new end.
        for (const auto& [time, value] :
             std::map<int64_t, double>{{start - 4000, 0}, {start - 3500, -14}, {12'000, -14}})
            EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(static_cast<double>(time)), value) << start << times();
        session.Undo();
    }
}

TEST_F(SlideShow, MusicThatStaysQuieterFromADrawnSlideOnIsLoudOnNewOnesBeforeThat) {
    Composition().RemoveChildren();
    Composition().duration = 4000;
    Add<MVObjectShape>("лодка", 0, 4000);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Makes three slides of 4000, so the show lasts 12,000.
    for (size_t slide = 0; slide < 3; ++slide) EXPECT_EQ(SetSlideLength(task, session, slide, 4000), LResult::Done);
    Composition().AppendChild(MVAudioSource("песня", 1000, 2, 60'000).CreateObject()).duration = 12'000;
    // The music is loud on slide 0, at -18 on slide 1, and at -8 from slide 2 on.
    for (const auto& [time, value] : std::map<double, double>{{3700, 0}, {4000, -18}, {8000, -18}, {8300, -8}})
        find("песня")->GetVolume().SetKeyAtTime(value, time);
    // The copy of slide 0 has to be as loud as that. So the step down comes 4000 later, and the -8
    // begin behind 12,000 and don't spread to the new slide.
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    for (const auto& [time, value] : std::map<double, double>{{7700, 0}, {8000, -18}, {12'000, -18}, {12'300, -8}})
        EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(time), value) << time;
}

TEST_F(SlideShow, MusicThatStaysQuieterBehindWordsDoesSoWhenSlidesComeAndGo) {
    // The words end at 12,600, and from 12,900 on the music stays at -8 instead of returning to 0.
    const std::map<int64_t, double> keys{{7700, 0}, {8000, -18}, {12'600, -18}, {12'900, -8}};
    for (const bool isCopied : {true, false}) {
        find("песня")->GetVolume().ReplaceKeys({});
        for (const auto& [time, value] : keys)
            find("песня")->GetVolume().SetKeyAtTime(value, static_cast<double>(time));
        if (isCopied) {
            // The words now begin at 12,000, so the step down begins 300 before that, at 11,700.
            EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
            EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(11'700), 0) << "until the words begin";
            EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
        } else {
            // Either way the photos end up as they began, so the volume has to be that from
            // before, and the next round needs no Undo.
            for (const double length : {6500, 4000}) EXPECT_EQ(SetSlideLength(task, session, 0, length), LResult::Done);
        }
        for (const auto& [time, value] : keys)
            EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(static_cast<double>(time)), value) << time << isCopied;
        EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(15'900), -8) << isCopied;
    }
}

// It needn't get silent for that.
TEST_F(SlideShow, MusicThatFadesOutUnderTheLastPhotoStaysWhenThatIsMoved) {
    Composition().DeleteObject(*find("слова"));
    // The music begins to fall 1000 after the start of "d" and ends at -25.
    for (const auto& [time, value] : std::map<double, double>{{13'000, 0}, {14'000, -12}, {15'200, -25}})
        find("песня")->GetVolume().SetKeyAtTime(value, time);
    // The fade belongs to the end of the show and not to "d". At the front, that photo has loud
    // music, and the fade is now heard while "c" is shown, which has become the last one.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("d"), SlideOf("a")), LResult::Done);
    for (const auto& [time, value] : std::map<double, double>{{3500, 0}, {13'000, 0}, {16'000, -25}})
        EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(time), value) << time;
}

// The music gets quieter on the photo before.
TEST_F(SlideShow, MusicThatWasLoweredForWordsIsSoInAnEarlierOrderOfThePhotos) {
    find("слова")->duration = 3000;
    for (const auto& [time, value] : {std::pair{15'000, 0}, {15'950, -48}})
        find("песня")->GetVolume().InsertKey(value, time);
    // These are the free functions, which keep the slide history. After two moves, the session
    // knows the order with "c" before "b" and the usual one.
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    // Without "c", the slides of "b" would come right before "d", so index SlideOf("d") - 1 puts
    // "c" between them again.
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("c"), SlideOf("d") - 1), LResult::Done);
    ASSERT_EQ(find("слова")->GetStart(), 8000) << times();
    {
        // The volume is changed between the moves, in a block that ends the edit before the next
        // command.
        MVEdit edit(session, "Громкость");
        MVKeyedValue<double>& volume = edit.Change(*find("песня")).GetVolume();
        for (const auto& [time, value] : std::map<double, double>{{7500, 0}, {8000, -20}, {11'000, -20}, {11'500, 0}})
            volume.InsertKey(value, time);
    }
    // This order is known, but from a time when the music wasn't lowered yet. The low part may not
    // get lost with the return: it goes along with "c" from 8000 to 4000, and its first key from
    // 7500 to 3500.
    EXPECT_EQ(::MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    for (const auto& [time, value] :
         std::map<double, double>{{3500, 0}, {4000, -20}, {7000, -20}, {7500, 0}, {8000, 0}})
        EXPECT_NEAR(find("песня")->GetVolume().GetValueAtTime(time), value, 0.01) << time;
}

// It begins shortly before its photo "c".
TEST_F(SlideShow, ACaptionHasItsTimeInAnEarlierOrderThoughMusicWasLowered) {
    // The caption begins on "b", 500 before "c", and lasts until 11,000.
    SetTimeSpan(*find("подпись"), 7500, 11'000);
    find("слова")->duration = 3000;
    for (const auto& [time, value] : {std::pair{15'000, 0}, {15'950, -48}})
        find("песня")->GetVolume().InsertKey(value, time);
    const size_t place = SlideOf("c");
    // With "c" at the front, photo "a" is shown from 4000 to 8000.
    EXPECT_EQ(::MoveSlide(task, session, place, 0), LResult::Done);
    {
        MVEdit edit(session, "Громкость");
        MVKeyedValue<double>& volume = edit.Change(*find("песня")).GetVolume();
        // This low part lies on "a", not on the photo that was moved.
        for (const auto& [time, value] : std::map<double, double>{{3500, 0}, {4000, -20}, {6000, -20}, {6500, 0}})
            volume.InsertKey(value, time);
    }
    // The first order returns, and the caption has to be at exactly 7500 again. The low part goes
    // with "a", 4000 earlier: the -20 last from 0 to 2000, and the music is loud by 2500.
    EXPECT_EQ(::MoveSlide(task, session, 0, place), LResult::Done);
    EXPECT_EQ(find("подпись")->GetStart(), 7500) << times();
    for (const auto& [time, value] : std::map<double, double>{{0, -20}, {2000, -20}, {2500, 0}, {12'000, 0}})
        EXPECT_NEAR(find("песня")->GetVolume().GetValueAtTime(time), value, 0.01) << time;
}

// The photo "c" comes with words of 4.6 s.
TEST_F(SlideShow, MusicIsLowerUnderWordsWhereverTheseAreMoved) {
    session.showsStoryboard = true;
    const auto getVolume = [&](double time) { return find("песня")->GetVolume().GetValueAtTime(time); };
    session.commands.Add(ListEditCommands());
    const auto cutAndPaste = [&] {
        EXPECT_EQ(CutWholeSlide(task, session, SlideOf("c")), LResult::Done);
        session.ForgetCut();  // something else was changed
        session.SetCurrentTime(0);
        session.commands.Run(session, kCmdPaste);
        return LResult::Done;
    };
    // There is one character per second, and "_" means that the music is low. The words of 4600
    // cover five of them, as they are still heard at 4500. With a second "c", the song goes on
    // until its file ends at 17,000, so 15 characters are compared.
    const std::pair<std::function<LResult()>, const char*> changes[] = {
        {cutAndPaste, "_____*********"},
        {[&] { return MoveSlide(task, session, SlideOf("c"), 0); }, "_____*********"},
        {[&] { return DeleteSlide(task, session, SlideOf("a")); }, "****_____*"},
        {[&] { return DeleteSlide(task, session, SlideOf("c")); }, "**********"},
        {[&] { return DuplicateSlide(task, session, SlideOf("c")); }, "********_______"},
        {[&] { return MoveSlide(task, session, SlideOf("b"), 0); }, "********_____*"},
    };
    for (const bool fadesOut : {false, true}) {
        for (const auto& [time, value] :
             std::map<int, double>{{7000, 0}, {8000, -18}, {12'600, -18}, {13'000, 0}, {14'000, 0}, {16'000, -48}}) {
            // The second round adds a fade out over the last 2000 to the keys of the first.
            if (time < 14'000 || fadesOut) find("песня")->GetVolume().SetKeyAtTime(value, time);
        }
        for (const auto& [change, lowerSeconds] : changes) {
            EXPECT_EQ(change(), LResult::Done);
            std::string seconds;
            // Looks at the middle of each second. The last 2000 are left out, since a fade there
            // would count as low.
            for (double time = 500; time < static_cast<double>(find("песня")->GetEnd() - 2000); time += 1000)
                seconds += getVolume(time) < -17 ? '_' : '*';
            EXPECT_EQ(seconds, lowerSeconds) << times();
            // The fade has to end with the song in each case, also when the words have moved or
            // the show has another length.
            if (fadesOut) EXPECT_EQ(getVolume(static_cast<double>(find("песня")->GetEnd())), -48);
            while (session.GetUndoSteps().CanUndo()) session.Undo();
        }
    }
}

TEST_F(SlideShow, MusicIsLowerUnderWordsThatWereCopiedAsObjects) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("слова"));
    const struct {
        int command;
        const char* names;
        bool isElsewhere;  // in another film, where the music is louder
    } cases[] = {
        {kCmdCopy, "раз"}, {kCmdCopy, "раз, c"}, {kCmdCopy, "раз", true}, {kCmdCut, "раз"}, {kCmdCut, "раз", true}};
    for (const auto& [command, names, isElsewhere] : cases) {
        // The words last from 8000 to 10,500.
        Say("раз", "c", 2500);
        // The music goes down by 15, from -3 to -18. This difference has to go along with the
        // words and not the -18: in the other film the music is at 0, so it has to be at -15
        // there.
        for (const auto& [time, value] : std::map<int, double>{{7800, -3}, {8000, -18}, {10'500, -18}, {10'700, -3}})
            find("песня")->GetVolume().SetKeyAtTime(value, time);
        Select(names);
        session.commands.Run(session, command);
        if (isElsewhere) {
            AddComposition(session, MakeComposition(session.GetProject()));
            // Three photos take 15,000, so the cursor at 13,000 is on the last one.
            for (int i = 0; i < 3; ++i) AddPhoto();
            AddMedia(MVAudioSource("/песня.wav", 1000, 2, 70'000).CreateObject());
        }
        session.SetCurrentTime(13'000);
        session.commands.Run(session, kCmdPaste);
        // The pasted words are what is selected now. After a copy their name wouldn't do, as the
        // old ones are still there.
        const auto start = static_cast<double>(session.GetSelectedObjects().at(0)->GetStart());
        const double loud = isElsewhere ? 0 : -3;
        const MVNumberParameter& volume = find("песня")->GetVolume();
        EXPECT_EQ(volume.GetValueAtTime(start - 500), loud) << command << " " << names << ": " << times();
        EXPECT_EQ(volume.GetValueAtTime(start + 1000), loud - 15) << command << " " << names << ": " << times();
        while (session.GetUndoSteps().CanUndo()) session.Undo();
    }
}

TEST_F(SlideShow, TheSeaBesideTheMusicStaysLoudUnderWordsAlsoInAnotherFilm) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // The sea has two channels and lasts as long as the song, but its volume has no keys.
    Composition().AppendChild(MVAudioSource("/море.wav", 1000, 2, 90'000).CreateObject()).duration = 16'000;
    for (const auto& [time, value] : std::map<int, double>{{7700, 0}, {8000, -18}, {12'600, -18}, {12'900, 0}})
        find("песня")->GetVolume().SetKeyAtTime(value, time);
    // Everything is copied into an empty composition. The low part has to stay with the sound that
    // had it, though the sea is heard under the same words.
    Composition().SelectObjects([](const MVObject&) { return true; });
    session.commands.Run(session, kCmdCopy);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(10'000), -18) << times();
    EXPECT_EQ(find("море")->GetVolume().GetValueAtTime(10'000), 0) << times();
}

TEST_F(SlideShow, MusicIsLowerUnderPastedWordsThatHaveWaitedForAFade) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("слова"));
    // Photo "a" becomes the last child and gets 1000 longer, so it is still shown while "b" fades
    // in.
    Composition().AppendChild(Composition().TakeChild(*find("a")));
    find("a")->duration = 5000;  // "b" fades in over it, while somebody still speaks about it
    // The second words are added at 5500 and begin at 5000, when "a" has ended and not yet when
    // "b" begins.
    for (const auto& [file, time] : {std::pair("/первые.wav", 0), {"/вторые.wav", 5500}}) {
        session.SetCurrentTime(time);
        AddMedia(MVAudioSource(file, 1000, 1, time > 0 ? 2000 : 4000).CreateObject());
    }
    ASSERT_EQ(find("вторые")->GetStart(), 5000);
    for (const auto& [time, value] : std::map<int, double>{{4800, 0}, {5000, -18}, {7000, -18}, {7200, 0}})
        find("песня")->GetVolume().SetKeyAtTime(value, time);
    CopyWholeSlide(session, SlideOf("b"));
    session.ForgetCut();  // something else was changed
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    // The old words and the pasted ones have the same name, and both are looked at. In each case
    // the music has to be low from the time when the words really begin, which needn't be the
    // start of their slide.
    for (const MVObject& words : Composition().Objects()) {
        if (words.GetName() != "вторые") continue;
        const double middle = GetTimeSpan(words).start + 1000;
        EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(middle), -18) << middle << ": " << times();
    }
}

TEST_F(SlideShow, MusicIsLowerUnderAFilmAndItsWordsWhenTheseMove) {
    Composition().DeleteObject(*find("b"));
    SetTimeSpan(Composition().InsertChild(2, MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject()),
                4000, 8000);
    find("b")->GetTransform().GetPosition().AddKeyAtTime(0);
    MVNumberParameter& volume = find("песня")->GetVolume();
    // One low part covers the film from 4000 to 8000 and the words that follow it until 12,600.
    for (const auto& [time, value] : std::map<int, double>{{3500, 0}, {4000, -18}, {12'600, -18}, {13'000, 0}})
        volume.SetKeyAtTime(value, time);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    // The four keys come 4000 earlier. The first one is then at -500, before the song, and is
    // kept: so the music begins at -18 as the film does.
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(-500, 0, 8600, 9000)) << times();
}

TEST_F(SlideShow, MusicStaysLowForASentenceIntoWhichTheNextOneReaches) {
    MVObject& next = Composition().AppendChild(MVAudioSource("/ответ.wav", 1000, 1, 2000).CreateObject());
    next.origin = 11'500;  // beside the end of "слова"
    MVNumberParameter& volume = find("песня")->GetVolume();
    for (const auto& [time, value] : std::map<int, double>{{7600, 0}, {8000, -18}, {12'600, -18}, {13'000, 0}})
        volume.SetKeyAtTime(value, time);
    // Photo "c" stays at 8000 in both steps: first "b" and "a" change places before it, and then
    // "d" goes behind it. So the keys stay too. The music rises when "слова" ends at 12,600, and
    // doesn't wait for "ответ", which ends at 13,500.
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(7600, 8000, 12'600, 13'000)) << times();
}

TEST_F(SlideShow, MusicIsLowerUnderWordsAlsoWhereItHasGotQuieterBefore) {
    MVNumberParameter& volume = find("песня")->GetVolume();
    // The music is at -7 before the words and after them, so they take it down by 11 and not by
    // 18.
    for (const auto& [time, value] :
         std::map<int, double>{{4000, 0}, {4500, -7}, {7500, -7}, {8000, -18}, {12'600, -18}, {13'000, -7}})
        volume.SetKeyAtTime(value, time);
    // With 2000 more for "a", the words begin at 10,000. The keys around them come 2000 later and
    // still begin and end with -7.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 6000), LResult::Done);
    for (const auto& [time, value] : std::map<int, double>{{9500, -7}, {10'000, -18}, {14'600, -18}, {15'000, -7}})
        EXPECT_EQ(volume.GetValueAtTime(time), value) << time;
}

TEST_F(SlideShow, MusicIsLowerOnItsPhotoAlsoWhileThatWaitsForOtherWords) {
    Composition().DeleteObject(*find("слова"));
    MVNumberParameter& volume = find("песня")->GetVolume();
    // Nothing is spoken here, but the low part lies within photo "c".
    for (const auto& [time, value] : std::map<int, double>{{8500, 0}, {9000, -18}, {11'000, -18}, {11'400, 0}})
        volume.SetKeyAtTime(value, time);
    // Photo "c" begins 1000 earlier, and the keys go along. When it then gets longer at its end,
    // they keep their distance from its start.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 3000), LResult::Done);
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(7500, 8000, 10'000, 10'400));
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 6000), LResult::Done);
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(7500, 8000, 10'000, 10'400));
}

TEST_F(SlideShow, MusicIsLowerOnItsDrawnSlideWhereverThatIsMoved) {
    for (const char* const name : {"a", "b", "c", "d", "слова", "титул"}) Composition().DeleteObject(*find(name));
    Add<MVObjectShape>("лиса", 0, 16'000);
    // Another position at each of these times divides one drawing into four slides. There is no
    // photo to which a low part could belong.
    for (const double time : {0, 4000, 8000, 12'000})
        find("лиса")->GetTransform().GetPosition().SetKeyAtTime({time / 1e5, 0}, time);
    SetTimeSpan(*find("подпись"), 4000, 8000);
    MVNumberParameter& volume = find("песня")->GetVolume();
    // The low part lies within slide 1, from 4000 to 8000, like the caption.
    for (const auto& [time, value] : std::map<int, double>{{4500, 0}, {5000, -18}, {7000, -18}, {7400, 0}})
        volume.SetKeyAtTime(value, time);
    // Slide 1 now begins at 8000, so its keys come 4000 later. The copy of it below gets four keys
    // of its own, another 4000 later.
    EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(8500, 9000, 11'000, 11'400));
    EXPECT_EQ(DuplicateSlide(task, session, 2), LResult::Done);
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(8500, 9000, 11'000, 11'400, 12'500, 13'000, 15'000, 15'400));
    // Slide 4 has no low part, so the two on slides 2 and 3 stay with their eight keys.
    EXPECT_EQ(DeleteSlide(task, session, 4), LResult::Done);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(volume.CopyKeyTimes().size(), 8) << "the new slide has nothing to be heard yet";
}

TEST_F(SlideShow, MusicIsLowerUntilSlowerWordsEnd) {
    session.showsStoryboard = true;
    MVNumberParameter& volume = find("песня")->GetVolume();
    for (const auto& [time, value] : std::map<int, double>{{7500, 0}, {8000, -18}, {12'600, -18}, {13'000, 0}})
        volume.SetKeyAtTime(value, time);
    // The words last 4600 / 0.8 = 5750 now and end at 8000 + 5750 = 13,750. The music begins to
    // rise there and still takes 400 for it, while the step down stays at 8000.
    SetObjectSpeed(session, find("слова")->Serial(), 0.8);
    EXPECT_EQ(find("слова")->GetEnd(), 13'750);
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(7500, 8000, 13'750, 14'150));
}

TEST_F(SlideShow, MusicThatStaysLowBehindWordsStillDoesWhenTheseGetSlower) {
    session.showsStoryboard = true;
    MVNumberParameter& volume = find("песня")->GetVolume();
    // The music goes down when the words begin and doesn't rise again.
    for (const auto& [time, value] : {std::pair{7500, 0}, {8000, -18}}) volume.SetKeyAtTime(value, time);
    // The words get longer, from 4600 to about 5111. But no key stands at their end that could
    // follow them, and none may be added.
    SetObjectSpeed(session, find("слова")->Serial(), 0.9);
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(7500, 8000));
}

TEST_F(SlideShow, MusicIsStillLowerUnderTheLastWordsOfALongerShow) {
    // The words begin with "d" and last until 16,600, longer than the show. So the music fades out
    // under them, from -18 at 14,500.
    find("слова")->origin = 12'000;
    MVNumberParameter& volume = find("песня")->GetVolume();
    for (const auto& [time, value] : std::map<int, double>{{11'500, 0}, {12'000, -18}, {14'500, -18}, {16'000, -48}})
        volume.SetKeyAtTime(value, time);
    // The show lasts 22,000 and then 20,000, longer than the song. The words begin at 10,000 after
    // the second change, and the step down comes 2000 earlier with them.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 10'000), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 2000), LResult::Done);
    for (const auto& [time, value] : std::map<int, double>{{9500, 0}, {10'000, -18}, {14'000, -18}})
        EXPECT_EQ(volume.GetValueAtTime(time), value) << time;
    // 1000 + 4000 + 4000 + 7000 make 16,000 again, but the words now last from 9000 to 13,600. The
    // music may not rise for the short time between their end and the fade.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("a"), 1000), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 7000), LResult::Done);
    EXPECT_EQ(volume.GetValueAtTime(14'400), -18) << "it stays low until it fades out";
    EXPECT_EQ(volume.GetValueAtTime(16'000), -48);
}

TEST_F(SlideShow, MusicFadesInAsBeforeThoughTheShowWasShortMeanwhile) {
    MVNumberParameter& volume = find("песня")->GetVolume();
    // The song fades in over 2000 and out over 3000.
    for (const double time : {0, 2000, 13'000, 16'000}) volume.SetKeyAtTime(time == 0 || time > 13'000 ? -48 : 0, time);
    // Photo "b" goes with both of its slides at once, so three commands leave "d" alone. Its 4000
    // are too short for both fades, which take 5000.
    for (int i = 0; i < 3; ++i) EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(Composition().duration, 4000);
    for (int i = 0; i < 2; ++i) Composition().InsertChild(PlaceNewPhoto(), std::move(added_[0]));
    // Two new photos make the show 14,000 long. The fade in is as it was, and the fade out takes
    // 3000 again and ends with the show.
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(0, 2000, 11'000, 14'000));
}

// Who types 20 s for a film begins with 2.
TEST_F(SlideShow, MusicIsHeardAgainThoughTheShowWasShorterThanItsFades) {
    session.showsStoryboard = true;
    for (const double time : {0, 2000, 13'000, 16'000})
        find("песня")->GetVolume().SetKeyAtTime(time == 0 || time > 13'000 ? -48 : 0, time);
    // In 2000 there is room for the fade in and none for the fade out. With 16,000 both have to be
    // back, on the same four keys, and the music between them has to be at 0.
    for (const int64_t duration : {2000, 16'000}) ChangeCompositionDuration(session, Composition().Serial(), duration);
    const MVNumberParameter& volume = find("песня")->GetVolume();
    EXPECT_EQ(volume.GetValueAtTime(8000), 0);
    EXPECT_THAT(volume.CopyKeyTimes(), ElementsAre(0, 2000, 13'000, 16'000));
}

// Another song follows it when the show is longer.
TEST_F(SlideShow, TheSongThatIsHeardAtTheEndFadesOut) {
    session.showsStoryboard = true;
    for (const double time : {14'000, 16'000}) find("песня")->GetVolume().SetKeyAtTime(time < 16'000 ? 0 : -48, time);
    find("песня")->duration = 17'000;
    Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject()).origin = 17'000;
    // The keys count from the start of the song, so a time of the show is converted first: 18,000
    // is 1000 in the second song, which begins at 17,000.
    const auto getVolume = [&](const char* song, int64_t time) {
        return find(song)->GetVolume().GetValueAtTime(find(song)->GetLocalTime(time));
    };
    // Up to 17,000 the show ends with the first song, and beyond that with the second. The fade
    // has to be on the one that is heard last, and the first song has to stay loud until 17,000 if
    // the other follows.
    for (const int64_t duration : {16'500, 11'000, 30'000, 15'000, 20'000}) {
        ChangeCompositionDuration(session, Composition().Serial(), duration);
        const char* const last = duration > 17'000 ? "вторая" : "песня";
        EXPECT_EQ(getVolume(last, duration - 2000), 0) << duration;
        EXPECT_EQ(getVolume(last, duration), -48) << duration;
        if (duration > 17'000) EXPECT_EQ(getVolume("песня", 17'000), 0) << duration;
    }
    // 20,000 - 4000 = 16,000, so the first song is the last one again and needs the fade.
    EXPECT_EQ(DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    EXPECT_EQ(getVolume("песня", Composition().duration), -48) << times();
    // Hardly anything of the second one is heard: it doesn't begin aloud.
    ChangeCompositionDuration(session, Composition().Serial(), 17'300);
    // Just 300 of the second song are left in this show. So the first one has already faded out
    // when that begins, and it is below -30 at its start.
    EXPECT_EQ(getVolume("песня", 17'000), -48);
    EXPECT_LT(getVolume("вторая", 17'000), -30);
    // Now 8000 of the second song are heard, so the first one may end at full volume.
    ChangeCompositionDuration(session, Composition().Serial(), 25'000);
    EXPECT_EQ(getVolume("песня", 17'000), 0);
}

TEST_F(SlideShow, ASecondSongFadesOutAgainAfterItWaitedBehindTheShow) {
    MVObject& song = Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 2, 60'000).CreateObject());
    SetTimeSpan(song, 17'000, 20'000);
    // The keys count from the start of the song: it lasts 3000 and fades out in the last 2000.
    for (const double time : {1000, 3000}) song.GetVolume().SetKeyAtTime(time < 3000 ? 0 : -48, time);
    // Taken before the song is made longer, as the fade has to be found at its old end.
    const MVTimeSpan before = GetTimeSpan(song);
    Composition().duration = 30'000;
    SetTimeSpan(song, 17'000, 30'000);
    // The song waited behind a show of 16,000 and now plays for 13,000. The fade still takes 2000
    // and ends with the song, at 11,000 and 13,000 of its own time.
    KeepFadeOut(Composition(), song, before, 16'000);
    EXPECT_THAT(song.GetVolume().CopyKeyTimes(), ElementsAre(11'000, 13'000));
}

TEST_F(SlideShow, ASecondSongStillFadesOutAtTheEndWithoutTheFirstOne) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 7; ++i) AddPhoto();
    // Seven photos take 35,000. The first song ends at 28,000, and the second one gets the 7000
    // that are left of the show.
    for (const int64_t length : {28'000, 75'000}) {
        std::unique_ptr<MVObject> song[] = {
            MVAudioSource(length < 30'000 ? "/первая.wav" : "/вторая.wav", 1000, 2, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), song);
        Composition().AppendChild(std::move(song[0]));
    }
    MVObject& song = *find("вторая");
    // The fade takes the last 3000 of these 7000.
    for (const double time : {4000, 7000}) song.GetVolume().SetKeyAtTime(time < 7000 ? 0 : -48, time);
    // Alone, the second song begins at 0 and plays for 35,000. The fade has to go to its new end
    // and still take 3000.
    DeleteObjects(session, {find("первая")->Serial()}, "x");
    EXPECT_EQ(GetTimeSpan(song), (MVTimeSpan{0, 35'000}));
    EXPECT_THAT(song.GetVolume().CopyKeyTimes(), ElementsAre(32'000, 35'000));
}

TEST_F(SlideShow, ASecondSongStillEndsWithTheLastPhotoIfBothAreHidden) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 7; ++i) AddPhoto();
    for (const char* const file : {"/первая.wav", "/вторая.wav"}) {
        // The second song could last until 56,000, but ends with the photos at 35,000.
        std::unique_ptr<MVObject> song[] = {MVAudioSource(file, 1000, 2, 28'000).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), song);
        Composition().AppendChild(std::move(song[0]));
    }
    // The second song and the last photo are hidden now, as both begin after 22,000.
    ChangeCompositionDuration(session, Composition().Serial(), 22'000);
    // Without one photo, the whole show would end at 30,000. The hidden song keeps its start at
    // 28,000 and has to end there too, and not at the end of what is visible.
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("вторая")), (MVTimeSpan{28'000, 30'000}));
}

TEST_F(SlideShow, ASongThatWasCutInTheTimelineFadesOutWithNewPhotos) {
    MVObject& song = *find("песня");
    // The song is cut right where its fade begins, so the keys for that lie at the end and behind
    // it.
    song.GetVolume().SetKeyAtTime(0, 14'000);
    song.GetVolume().SetKeyAtTime(-48, 16'000);
    Composition().duration = song.duration = 14'000;
    // With the new photo the song can play on until its file ends at 17,000. The old fade goes
    // there with its length of 2000.
    PlaceNewPhoto();
    EXPECT_THAT(song.GetVolume().CopyKeyTimes(), ElementsAre(15'000, 17'000));  // it has no more to play
}

// The old fade lies behind the new end, or is cut off there.
TEST_F(SlideShow, ASongThatGotANewFadeInAShorterShowStillFadesOutAtTheEnd) {
    MVKeyedValue<double>& volume = find("песня")->GetVolume();
    // With 11,500, the old fade begins at 9500, within the show of 10,000 and during the new fade.
    // With 16,000, it lies wholly behind that.
    for (const double oldEnd : {16'000, 11'500}) {
        volume.ReplaceKeys({});
        volume.SetKeyAtTime(0, oldEnd - 2000);
        volume.SetKeyAtTime(-48, oldEnd);
        ChangeCompositionDuration(session, Composition().Serial(), 10'000);
        volume.SetKeyAtTime(0, 8000);
        volume.SetKeyAtTime(-48, 10'000);
        // The end of the show is another one after each step, and the fade has to follow it with
        // its 2000. No key of the old fade may make the music quieter before that. The last length
        // is the one that "a" had at first, so both rounds begin alike.
        for (const double length : {5000, 3000, 10'000, 4000}) {
            EXPECT_EQ(SetSlideLength(task, session, 0, length), LResult::Done);
            const auto end = static_cast<double>(Composition().duration);
            EXPECT_EQ(volume.GetValueAtTime(end - 2000), 0) << length;
            EXPECT_EQ(volume.GetValueAtTime(end), -48) << length;
        }
    }
}

// It may begin right behind the new one, and the next length may be that of the show.
TEST_F(SlideShow, AnOldFadeOfAShorterShowIsNeverHeardAgain) {
    // The first number is the length for which a new fade is made, and the second one is chosen
    // afterwards. With 0, the first slide gets 1000 longer instead.
    for (const auto& [end, typed] : {std::pair(13'500, 0), {10'000, 9000}, {10'000, 13'000}, {13'500, 15'000}}) {
        for (const int each : {16'000, end}) {
            // The first pass makes the old fade, from 14,000 to 16,000, in the whole show. The
            // second one shortens the show and makes another, such as from 11,500 to 13,500, just
            // 500 before the old one.
            if (each == end) ChangeCompositionDuration(session, Composition().Serial(), end);
            find("песня")->GetVolume().SetKeyAtTime(0, each - 2000);
            find("песня")->GetVolume().SetKeyAtTime(-48, each);
        }
        if (typed > 0) ChangeShowDuration(session, typed, "x");
        if (typed == 0) EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
        const auto now = static_cast<double>(Composition().duration);
        EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(now - 2000), 0) << end << ' ' << typed;
        EXPECT_EQ(find("песня")->GetVolume().GetValueAtTime(now), -48) << end << ' ' << typed;
        UndoAll();
        // The old fade was made before the first edit, so UndoAll leaves it there.
        find("песня")->GetVolume().ReplaceKeys({});
    }
}

// In the timeline, the show got as long as its song, and so did the slide of its only photo.
TEST_F(SlideShow, ASongStaysWithoutTheLongFirstPhoto) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    PlaceNewPhoto();
    // The photo and the song of one channel both last from 0 to 90,000, as a photo and the words
    // on it might.
    Composition().InsertChild(0, std::move(added_[0])).duration = 90'000;
    Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 1, 90'000).CreateObject());
    Composition().duration = 90'000;
    for (int i = 0; i < 3; ++i) {
        const size_t place = PlaceNewPhoto();
        Composition().InsertChild(place, std::move(added_[0]));
    }
    // Three photos of 5000 are left. The song may not be deleted like words on the first one, and
    // has to begin with the show.
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    ASSERT_TRUE(find("песня")) << times();
    EXPECT_EQ(find("песня")->GetStart(), 0);
}

// With a longer one, the show has got longer than its photo.
TEST_F(SlideShow, ASongThatWasCutOffIsNotRepeatedWithTheOnlyPhoto) {
    Composition().RemoveChildren();
    Composition().duration = 60'000;
    Composition().AppendChild(photo_.CreateObject());
    find("d")->GetTransform().GetPosition().AddKeyAtTime(0);
    // Both files last 60,000. The first sound is cut to 5000, which is as short as words on the
    // photo.
    for (const int64_t length : {5000, 60'000})
        Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 1, 60'000).CreateObject()).duration = length;
    // Words on a photo are copied with it, but a song isn't, even if little of it is heard. So
    // there are still two sounds.
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(std::ranges::count_if(Composition().Objects(), IsSound), 2);
}

TEST_F(SlideShow, AChapterIsPastedWithItsOwnSong) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // Needed for the way back, as each new composition becomes the active one.
    const MVSerial first = Composition().Serial();
    const auto add = [&](std::unique_ptr<MVObject> object) {
        std::unique_ptr<MVObject> added[] = {std::move(object)};
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added);
        Composition().InsertChild(place, std::move(added[0]));
    };
    for (const int photos : {2, 3}) {
        // The song of the chapter is as long as its photos, or longer and then cut at their end.
        for (const int64_t length : {5000 * photos, 90'000}) {
            const int64_t end = 16'000 + 5000 * photos;
            AddComposition(session, MakeComposition(session.GetProject()));
            for (int i = 0; i < photos; ++i) add(photo_.CreateObject());
            add(MVAudioSource("/вторая.wav", 1000, 2, length).CreateObject());
            add(MVAudioSource("/голос.wav", 1000, 1, 2000).CreateObject());
            for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
            ChangeActiveComposition(session, first, "");
            // At the end, the chapter adds 5000 per photo, so two photos give 26,000. The old song
            // stops at 16,000 though its file has another 1000, and the song of the chapter is
            // heard from there to the end.
            session.SetCurrentTime(Composition().duration);
            session.commands.Run(session, kCmdPaste);
            EXPECT_EQ(Composition().duration, end);
            EXPECT_EQ(GetTimeSpan(*find("песня")), (MVTimeSpan{0, 16'000})) << times();
            EXPECT_EQ(GetTimeSpan(*find("вторая")), (MVTimeSpan{16'000, static_cast<double>(end)})) << times();
            session.Undo();
            // The cursor is on "c", so the chapter comes before that, at 8000. The old song plays
            // on through it, until its file ends at 17,000. So the song of the chapter is left
            // out, while the voice comes along.
            session.SetCurrentTime(9000);
            session.commands.Run(session, kCmdPaste);
            EXPECT_EQ(find("песня")->GetEnd(), 17'000) << "it goes on behind the chapter";
            EXPECT_FALSE(find("вторая")) << "two songs at once";
            EXPECT_EQ(find("голос")->GetStart(), 8000);
            session.Undo();
        }
    }
}

// Two sentences, of which the first one is said over three photos
TEST_F(SlideShow, SentencesThatWereSeparatedStaySoWhenMusicIsAdded) {
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 5; ++i) {
        const size_t place = PlaceNewPhoto();
        Composition().InsertChild(place, std::move(added_[0])).SetName(std::string(1, static_cast<char>('1' + i)));
    }
    // The first sentence ends at 11,000 on the third photo, and the second one begins with the
    // fourth, at 15,000.
    for (const auto& [name, start, length] : {std::tuple("first", 0, 11'000), {"second", 15'000, 3000}}) {
        MVObject& words = Composition().AppendChild(MVAudioSource(name, 1000, 1, length).CreateObject());
        words.SetName(name);
        words.flags |= kIsWords;
        words.origin = start;
    }
    // With 500 for the third photo, the fourth begins at 10,500, and without the third one at
    // 10,000. Both times the first sentence is still heard, so the second one has to wait until
    // 11,000.
    EXPECT_EQ(SetSlideLength(task, session, 2, 500), LResult::Done);
    EXPECT_GE(find("second")->GetStart(), find("first")->GetEnd()) << times();
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    EXPECT_GE(find("second")->GetStart(), find("first")->GetEnd()) << times();
    // This is the last photo, behind both sentences. They may not overlap when it gets longer
    // either.
    EXPECT_EQ(SetSlideLength(task, session, 3, 6000), LResult::Done);
    EXPECT_GE(find("second")->GetStart(), find("first")->GetEnd()) << times();
}

TEST_F(SlideShow, MusicIsOnlyLowUnderWordsThatWereMovedFromSongToSong) {
    Composition().DeleteObject(*find("слова"));
    SetTimeSpan(*find("песня"), 0, 9000);
    Composition().AppendChild(MVAudioSource("/песня 2.wav", 1000, 2, 60'000).CreateObject());
    SetTimeSpan(*find("песня 2"), 9000, 16'000);
    const std::map<std::string, int64_t> words{{"песня", 500}, {"песня 2", 12'500}};  // on "a" and "d"
    for (const auto& [song, start] : words) {
        SetTimeSpan(Composition().AppendChild(MVAudioSource("/речь.wav", 1000, 1, 1500).CreateObject()), start,
                    start + 1500);
        // The keys count from the start of the song. The words at 12,500 are thus at 12,500 - 9000
        // = 3500 in the second song.
        const auto from = static_cast<double>(start - find(song)->GetStart());
        for (const auto& [time, value] : std::map<int, double>{{-300, 0}, {0, -18}, {1500, -18}, {1800, 0}})
            find(song)->GetVolume().SetKeyAtTime(value, from + time);
    }
    const auto list = [&](const auto& isThen) {
        std::string seconds;
        // The words begin and end at multiples of 500 here, so these times are 250 beside that. A
        // rise or fall of 300 is already back at -3 there and counts as loud.
        for (int64_t time = 250; time < 16'000; time += 500) seconds += isThen(time) ? '_' : '*';
        return seconds;
    };
    // First "d" takes its words from the second song to the first. Then "a" comes to 8000, with
    // words across the border at 9000, so both songs have to be low for a part of them. Then "d"
    // goes back to the end.
    for (const auto& [slide, place] : {std::pair("d", 0), {"a", 3}, {"d", 4}}) {
        EXPECT_EQ(MoveSlide(task, session, SlideOf(slide), static_cast<size_t>(place)), LResult::Done);
        const std::string low = list([&](int64_t time) {
            const MVObject& song = *find(time < 9000 ? "песня" : "песня 2");
            return song.GetVolume().GetValueAtTime(song.GetLocalTime(time)) < -17;
        });
        const std::string spoken = list([&](int64_t time) {
            return std::ranges::any_of(Composition().Objects(), [&](const MVObject& object) {
                return object.GetName().starts_with("речь") && Composition().IsObjectThere(object, time);
            });
        });
        // The music has to be low exactly while somebody speaks, and no low part may be left where
        // the words were before.
        EXPECT_EQ(low, spoken) << times();
    }
}

}  // namespace
