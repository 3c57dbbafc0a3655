// Cutting, copying and pasting in the storyboard
#include <map>
#include <set>

#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/commands/time_commands.h"
#include "editor/slides/slide_clipboard.h"
#include "model/text_object.h"
#include "project/project_items.h"
#include "tests/editor/slide_show.h"

namespace {

using testing::ElementsAre;
using testing::Pair;

// The expected texts further down show the layout with which these tests start: photos a to d of
// 4000 each, подпись at 4500-7500, слова at 8000-12600, and титул and песня over the whole 16,000.
// The caption begins 500 after its slide and lasts 3000. Pasted at 9000, it comes to 8500, so the
// start of the slide counts and not the current time.
TEST_F(SlideShow, ACaptionIsPastedOntoTheCurrentSlide) {
    session.showsStoryboard = true;
    Composition().SelectObject(*find("подпись"));
    session.GetClipboard().Copy(&Composition());
    const struct {
        int64_t time;
        double start, end;
    } places[] = {{12'000, 12'500, 15'500}, {9000, 8500, 11'500}, {5000, 4500, 7500}};
    for (const auto& [time, start, end] : places) {
        session.SetCurrentTime(time);
        session.GetClipboard().Paste(&Composition());
        EXPECT_EQ(GetTimeSpan(*session.GetSelectedObjects().at(0)), (MVTimeSpan{start, end}));
    }
}

TEST_F(SlidesTest, ACutPhotoReturnsInFrontOfADrawnSlideBehindOneThatHadSeveral) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(Object(1));
    Composition().duration = 10'000;
    SetTimeSpan(Object(0), 0, 10'000);
    // The keys divide the figure's 10,000 into drawn slides that start at 0, 3000, 6000 and 8000.
    // The photo appended behind it lies from 2000 to 5000, across such a border. The cut photo,
    // which lasts 5000, must return at 6000 as a whole and so end at 11,000.
    for (const double time : {0, 3000, 6000, 8000}) position(0).SetKeyAtTime({time / 10'000, 0}, time);
    SetTimeSpan(Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject()), 2000, 5000);
    AddMedia(MVImageSource("/b.png", kPhoto).CreateObject());
    EXPECT_EQ(CutWholeSlide(task, session, ListSlides(Composition()).size() - 1), LResult::Done);
    session.SetCurrentTime(6000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().GetVisibleObjectsAt(6000).at(0)->GetEnd(), 11'000) << times();
}

TEST_F(SlideShow, AFigureBeginsEachSlideWhereItDidAlsoBesideAPastedOne) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // Builds a new show of 4000 for each case. The second figure has a key in every second, so
    // there are four slides even where the first one rests. Without slide history and without the
    // remembered cut, the command has to insert the slide anew instead of restoring the state
    // before the cut.
    const auto paste = [&](const std::vector<double>& places, size_t slide, int64_t time) {
        Composition().RemoveChildren();
        Composition().duration = 4000;
        for (const char* const name : {"фигура", "часы"}) Add<MVObjectShape>(name, 0, 4000);
        for (size_t i = 0; i < places.size(); ++i) position(0).SetKeyAtTime({places[i], 0}, 1000.0 * i);
        for (const double time : {0, 1000, 2000, 3000}) position(1).SetKeyAtTime({0, time / 10'000}, time);
        session.KeepSlideHistory({});
        EXPECT_EQ(CutWholeSlide(task, session, slide), LResult::Done);
        session.ForgetCut();
        session.SetCurrentTime(time);
        session.commands.Run(session, kCmdPaste);
    };
    const auto listPlaces = [&] {
        std::vector<double> places;
        for (const double start : starts()) {
            // One millisecond behind the start, so that the sample lies on the slide that begins
            // there. Copies have a number behind their name, hence the comparison of the beginning
            // only.
            const auto time = static_cast<int64_t>(start) + 1;
            for (MVObject* const each : Composition().GetVisibleObjectsAt(time)) {
                if (!each->GetName().starts_with("фигура")) continue;
                places.push_back(each->GetTransform().GetPosition().GetValueAtTime(each->GetLocalTime(time)).x);
            }
        }
        return places;
    };
    const auto areNear = testing::DoubleNear(0.01);
    // The last slide, at 0.5, is cut and pasted as the second one: -0.6, 0.5, 0, 0. Without the
    // first slide, 0.5, 0, 0 remain.
    paste({-0.6, 0, 0, 0.5}, 3, 1000);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_THAT(listPlaces(), testing::Pointwise(areNear, {0.5, 0.0, 0.0}));
    // The third slide returns to its own place, so the row is unchanged: -0.6, 0, 0, 0.5. With
    // slide 1 doubled there are three zeros, and one of these is then moved behind the 0.5.
    paste({-0.6, 0, 0, 0.5}, 2, 2000);
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(MoveSlide(task, session, 1, 4), LResult::Done);
    EXPECT_THAT(listPlaces(), testing::Pointwise(areNear, {-0.6, 0.0, 0.0, 0.5, 0.0}));
    // Keys exist only at 0 and 1000, so the figure stays at 0.2 on the last three slides without
    // keys of its own there. The slide with -0.6 must not change that when it is moved from the
    // front to the end.
    paste({-0.6, 0.2}, 0, 0);  // it rests on the others
    EXPECT_EQ(MoveSlide(task, session, 0, 3), LResult::Done);
    EXPECT_THAT(listPlaces(), testing::Pointwise(areNear, {0.2, 0.2, 0.2, -0.6}));
}

TEST_F(SlideShow, AFilmThatIsCopiedWithALaterPhotoStaysCut) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* name : {"титул", "подпись", "слова", "песня", "a"}) Composition().DeleteObject(*find(name));
    // The source has 9000, but the film shows only 5000 of them. Nothing fades over the end of its
    // copy, as "c" is pasted as its neighbour, so a film that were extended would betray itself by
    // its length. Both pasted photos have to last 5000.
    MVObject& film = Composition().AppendChild(MVVideoSource("/b.mp4", LMediaVideoFormat(kPhoto), 9000).CreateObject());
    film.SetName("фильм");
    film.duration = 5000;  // "b" fades in over its end, and "c" over that of "b"
    SetTimeSpan(*find("c"), 7000, 12'000);
    for (const double time : {0, 1000}) find("c")->GetTransform().GetOpacity().SetKeyAtTime(time / 1000, time);
    Select("фильм, c");
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    for (const MVObject* const pasted : Composition().GetSelectedObjects())
        EXPECT_EQ(pasted->duration, 5000) << times();
}

TEST_F(SlideShow, ACopyOfWhatWasCutOffDoesntLeadBehindTheEnd) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectText>("конец", 13'000, 15'000);
    // The cut at 9000 hides "конец" and the rest of the words, yet both can be selected by name
    // and copied. Pasting moves the current time to what was pasted, and it must not land behind
    // the end of the show.
    SetShowDuration(session.GetProject(), Composition(), 9000);
    session.SetCurrentTime(8500);
    Select("слова, конец");
    session.commands.Run(session, kCmdCopy);
    session.commands.Run(session, kCmdPaste);
    EXPECT_LT(Composition().currentTime, Composition().duration) << times();
}

TEST_F(SlideShow, CaptionsOfSeveralSlidesLastUntilTheEndOfAnother) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The last slide now goes from 12,000 to 32,000. Each of the two texts ended together with its
    // own photo, at 4000 and at 8000. That is what the copies keep: they go on until 32,000
    // instead of lasting 3000 again.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 20'000), LResult::Done);
    Add<MVObjectText>("один", 1000, 4000);
    Add<MVObjectText>("два", 5000, 8000);
    Select("один, два");
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(find("d")->GetStart());
    session.commands.Run(session, kCmdPaste);
    for (const MVObject* const pasted : Composition().GetSelectedObjects())
        EXPECT_EQ(pasted->GetEnd(), find("d")->GetEnd()) << times();
}

TEST_F(SlideShow, AStarTwinklesAsBeforeOnAShorterSlide) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The star lasts 30,000, and the slide onto which it is pasted 4000. It is cut at the end of
    // the slide, but its rhythm stays: the second key still lies at 1000. If the keys were
    // squeezed into the slide, it would come at about 133.
    Add<MVObjectShape>("звезда", 0, 30'000);
    MVNumberParameter& opacity = find("звезда")->GetTransform().GetOpacity();
    for (int i = 0; i < 30; ++i) opacity.SetKeyAtTime(i % 2 ? 0.15 : 1, 1000 * i);
    Select("звезда");
    session.commands.Run(session, kCmdCopy);
    Composition().DeleteObject(*find("звезда"));
    session.SetCurrentTime(find("d")->GetStart());
    session.commands.Run(session, kCmdPaste);
    MVObject& pasted = *Composition().GetSelectedObjects().at(0);
    EXPECT_EQ(pasted.GetEnd(), find("d")->GetEnd());
    EXPECT_EQ(pasted.GetTransform().GetOpacity().CopyKeyTimes().at(1), 1000);
}

TEST_F(SlideShow, ABadgeThatWasPulledSomewhatTooFarLastsUntilTheEndOfALongerSlide) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 6000), LResult::Done);
    // The badge ends 80 behind its slide, which must still count as lasting until the end. With a
    // plain offset of 2000 and its length of 2080 it would end at 16,080. The slide of "d" ends at
    // 18,000, and so must the copy.
    SetTimeSpan(*find("подпись"), 6000, 8080);
    Select("подпись");
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(find("d")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().GetSelectedObjects().at(0)->GetEnd(), find("d")->GetEnd()) << times();
}

TEST_F(SlideShow, ACaptionOfAPhotoThatFadesInIsPastedWithTheNextPhoto) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The photo starts at 3000 and the caption at 4000, when the fade is over. Seen from the
    // photo, the caption is 1000 late, but from its slide it isn't. The photo "d" doesn't fade in,
    // so the copy begins with it at 12,000 and not at 13,000.
    SetTimeSpan(*find("b"), 3000, 8000);  // it has faded in at 4 s
    SetTimeSpan(*find("подпись"), 4000, 8000);
    Select("подпись");
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(find("d")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects().at(0)), (MVTimeSpan{12'000, 16'000})) << times();
}

TEST_F(SlideShow, APastedCaptionWaitsForTheOneThatStaysWhileAPhotoFadesIn) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // With its fade of a second, "b" is there at 3950, while the old caption stays until 4000. A
    // pasted caption has to begin at 4000, where the old one ends, and not 50 earlier.
    SetTimeSpan(*find("b"), 2950, 8000);  // pulled there by eye
    SetTimeSpan(*find("a"), 0, 3950);     // came in place of another photo, which had lasted for the whole second
    SetTimeSpan(*find("подпись"), 0, 4000);
    Add<MVObjectText>("имя", 8000, 12'000);
    find("d")->GetTransform().GetScale().constant = {0.1, 0.1};  // was a photo of its own
    // The same place is expected for a plain name, for the shrunken photo and for a name that
    // fades in. The keys for the last case, opacity 0 at 0 and 1 at 500, are set only after Undo,
    // so that they belong to the show itself and are found by the next pass.
    for (const char* const name : {"имя", "d", "имя"}) {
        Select(name);
        session.commands.Run(session, kCmdCopy);
        session.SetCurrentTime(5000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects().at(0)), (MVTimeSpan{4000, 8000})) << times();
        session.Undo();
        for (int i = 0; i < 2; ++i) find("имя")->GetTransform().GetOpacity().SetKeyAtTime(i, 500 * i);
    }
}

TEST_F(SlideShow, APastedCaptionStaysInPlaceAtTheNextEdit) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    SetTimeSpan(*find("подпись"), 5000, 8000);
    EXPECT_EQ(MoveSlide(task, session, SlideOf("b"), 0), LResult::Done);  // where the caption no longer waits
    // The value serves as the time as well: opacity 0 at 0 and 1 at 1000. So "d" now fades in from
    // 11,000 to 12,000, and the caption is pasted at 12,000, the end of the fade. It must begin
    // with the photo all the same.
    for (const double value : {0, 1}) find("d")->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    SetTimeSpan(*find("d"), 11'000, 16'000);
    Select("подпись");
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(12'000);
    session.commands.Run(session, kCmdPaste);
    const MVObject& pasted = *Composition().GetSelectedObjects().at(0);
    EXPECT_EQ(pasted.GetStart(), find("d")->GetStart());
    // The new length of the first slide moves everything behind it. The caption and "d" are
    // compared with each other, not with a number, so the check holds for whatever shift results
    // and fails if only one of them moves.
    EXPECT_EQ(SetSlideLength(task, session, 0, 6000), LResult::Done);
    EXPECT_EQ(pasted.GetStart(), find("d")->GetStart());
}

TEST_F(SlideShow, CaptionsArePastedTogetherThoughOneHasWaitedForItsPhoto) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    SetTimeSpan(*find("b"), 3000, 8000);
    SetTimeSpan(*find("c"), 7000, 12'000);
    for (const double value : {0, 1}) find("c")->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    // The later photos go in front of the others, which lets each fade in over the one before. One
    // caption waits for "b" until 4000, the strip begins with it at 3000. They belong to the same
    // slide, so on "c" both must start at 8000, without that second between them.
    Composition().MoveInOrder({find("c"), find("b")}, Object(0), false);
    SetTimeSpan(*find("подпись"), 4000, 8000);
    Add<MVObjectText>("полоса", 3000, 8000);
    Select("подпись, полоса");
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(8000);
    session.commands.Run(session, kCmdPaste);
    for (const MVObject* const pasted : Composition().GetSelectedObjects())
        EXPECT_EQ(pasted->GetStart(), 8000) << times();
}

TEST_F(SlideShow, CaptionsThatAppearInTurnDoSoWhereTheyArePasted) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // Two lines on one slide, the second 200 later. This small delay is meant, unlike one that
    // comes from a fade, and must be kept: 12,000 and 12,200. A set drops equal values, so two
    // lines that started together would leave one element and fail the comparison.
    for (const int64_t start : {8000, 8200}) Add<MVObjectText>("строка", start, 11'000);
    Select("строка");
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(12'000);
    session.commands.Run(session, kCmdPaste);
    std::set<int64_t> pasted;
    for (const MVObject* const each : Composition().GetSelectedObjects()) pasted.insert(each->GetStart());
    EXPECT_THAT(pasted, testing::ElementsAre(12'000, 12'200));
}

TEST_F(SlideShow, APastedCaptionEndsWhereThatOfTheNextPhotoBegins) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Add<MVObjectText>("имя", 8000, 12'000);
    for (const int64_t fade : {1000, 200}) {
        // The second opacity key is moved, so that the fade lasts 1000 and then 200. The photo and
        // its caption start that much before 4000, at 3000 and 3800. The name pasted onto "a" has
        // to end there, so that the two texts don't overlap during the fade.
        opacity().RetimeKey(opacity().Keys()[1], static_cast<double>(fade));
        for (const char* const name : {"b", "подпись"}) SetTimeSpan(*find(name), 4000 - fade, 8000);
        Select("имя");
        session.commands.Run(session, kCmdCopy);
        session.SetCurrentTime(0);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(Composition().GetSelectedObjects().at(0)->GetEnd(), 4000 - fade) << times();
        session.Undo();
    }
}

TEST_F(SlideShow, ACaptionFromTheEndOfItsPhotoIsPastedOntoAShorterOneUnderAFade) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    SetTimeSpan(*find("b"), 3000, 6000);
    SetTimeSpan(*find("c"), 6000, 12'000);
    SetTimeSpan(*find("подпись"), 0, 4000);
    // The name begins 5000 after its photo, but "b" lasts only from 3000 to 6000. The distance
    // from the end is kept instead: it ended 500 before its slide did not, but with a length of
    // 500 it still fits in front of 6000, and so lies at 5500-6000.
    Add<MVObjectText>("имя", 11'000, 11'500);
    Select("имя");
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects().at(0)), (MVTimeSpan{5500, 6000})) << times();
}

// A new parent lasts for the whole show.
TEST_F(SlideShow, ACaptionIsPastedWithItsParentOntoTheCurrentSlide) {
    session.showsStoryboard = true;
    // The parent has no picture and lasts for the whole show, the caption linked to it only from
    // 4500 to 7500. The long parent must not decide where the pair goes: the first of the pasted
    // objects may not start before the slide at 12,000.
    MVObject& parent = Composition().AppendChild(std::make_unique<MVObjectNull>("Родитель"));
    parent.duration = Composition().duration;
    find("подпись")->GetTransform().LinkParent(&parent.GetTransform());
    Composition().SelectObjects([&](const MVObject& each) { return &each == &parent || &each == find("подпись"); });
    session.GetClipboard().Copy(&Composition());
    session.SetCurrentTime(12'000);
    session.GetClipboard().Paste(&Composition());
    EXPECT_GE(Composition().GetSelectedObjects().at(0)->GetStart(), 12'000);
}

TEST_F(SlideShow, ALogoOfAnotherFilmIsNoCaptionOfThePastedPhoto) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    opacity().SetKeyAtTime(0, 0);
    opacity().SetKeyAtTime(1, 1000);
    find("a")->duration = 5000;
    for (const char* name : {"титул", "подпись"}) Composition().DeleteObject(*find(name));
    MVObject& logo = Composition().InsertChild(0, MVImageSource("/logo.png", kPhoto).CreateObject());
    logo.duration = 16'000;
    logo.GetTransform().GetScale().constant = {0.1, 0.1};
    // The logo lasts for the whole film and comes along with the slide of "b", which fades in over
    // "a". In the other film, the photo before the pasted one has to go on for the 1000 of that
    // fade, and the price on it too. The logo must not be taken for a caption that forbids this.
    CopyWholeSlide(session, SlideOf("b"));
    AddComposition(session, MakeComposition(session.GetProject()));
    for (const char* name : {"x", "y"}) AddPhoto().SetName(name);
    Composition().InsertChild(0, std::make_unique<MVObjectText>("цена")).duration = find("x")->duration;
    session.SetCurrentTime(find("y")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("x")->GetEnd(), find("b")->GetStart() + 1000) << times();
    EXPECT_EQ(find("цена")->GetEnd(), find("x")->GetEnd()) << times();
}

TEST_F(SlideShow, AHeadingComesWithItsOwnSlidesToAnotherFilm) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* name : {"титул", "подпись", "слова", "песня"}) Composition().DeleteObject(*find(name));
    Add<MVObjectText>("первая", 0, 8000);
    Add<MVObjectText>("вторая", 8000, 16'000);
    // The texts have to differ in what they say and not just by name, as both headings meet again
    // in the other film.
    for (const char* name : {"первая", "вторая"}) As<MVObjectText>(find(name))->GetText().constant.SetText(name);
    const MVSerial film = Composition().Serial();
    // In the first pass the heading covers a and b, in the second one also c. The photos are
    // copied one at a time, so the heading arrives in pieces. In the new film these have to form
    // one heading again, from 0 to 8000 or to 12,000.
    for (const int64_t end : {8000, 12'000}) {
        session.GetProject().activeComposition = film;
        SetTimeSpan(*find("первая"), 0, end);
        SetTimeSpan(*find("вторая"), end, 16'000);
        AddComposition(session, MakeComposition(session.GetProject()));
        const MVSerial copy = Composition().Serial();
        for (const char* const photo : {"a", "b", "c"}) {
            session.GetProject().activeComposition = film;
            CopyWholeSlide(session, SlideOf(photo));
            session.GetProject().activeComposition = copy;
            session.SetCurrentTime(Composition().duration);
            session.commands.Run(session, kCmdPaste);
        }
        EXPECT_EQ(find("первая")->GetEnd(), end) << times();
    }
}

TEST_F(SlideShow, WhatGlidesOverAllPhotosKeepsItsPartOfTheWayInAnotherFilm) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectShape>("лодка", 0, 16'000);
    for (const double time : {0, 16'000})
        find("лодка")->GetTransform().GetPosition().SetKeyAtTime({time / 16'000, 0}, time);
    CopyWholeSlide(session, SlideOf("b"));
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    MVObject& boat = *find("лодка");
    // On the slide of "b" the boat is on its way from 4000/16,000 = 0.25 to nearly 0.5. In the new
    // film the slide begins at 0, and the boat must still be at 0.25 then, and at 0.375 after
    // 2000. It must not sail the whole way in 4000.
    for (const int64_t time : {0, 2000, 3999}) {
        const double before = static_cast<double>(4000 + time) / 16'000;
        EXPECT_NEAR(boat.GetTransform().GetPosition().GetValueAtTime(boat.GetLocalTime(time)).x, before, 0.001);
    }
}

// Who animates up to the end of a film sets the last key on its last frame.
TEST_F(SlidesTest, ASlideOfASingleFrameCanBePastedIntoAnotherFilm) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // The show lasts 3000, so the slide that begins with the key at 2966 has 34 left, about one
    // frame at 30 per second. It must arrive with just this length instead of being dropped as
    // empty or rounded to nothing.
    for (const double time : {0, 2966}) position(0).AddKeyAtTime(time);
    CopyWholeSlide(session, 1);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(Object(0)), (MVTimeSpan{0, 34}));
}

TEST_F(SlideShow, WhatLiesOverACopyOfTheFilmLiesOverSlidesFromThatToo) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectShape>("дождь", 0, 16'000);
    find("дождь")->flags |= MVObject::Locked;  // it isn't copied with the slide
    // The words now last from 8000 to 15,000, longer than their slide. Still, the show grows by
    // the 4000 of the photo, from 16,000 to 20,000. The title comes with the slide and the locked
    // rain doesn't, but both have to cover the whole new length without a gap.
    find("слова")->duration = 7000;
    const MVSerial film = Composition().Serial();
    CopyComposition(session);
    const MVSerial copy = Composition().Serial();
    session.GetProject().activeComposition = film;
    CopyWholeSlide(session, SlideOf("c"));  // with its words
    // The edit is a temporary, which ends with this statement. So the change of the active
    // composition is a step of its own, completed before the paste begins.
    MVEdit(session, "").ChangeProject().activeComposition = copy;
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().duration, 20'000);
    for (const char* const name : {"титул", "дождь"})
        EXPECT_EQ(GetTimeSpan(*find(name)), (MVTimeSpan{0, static_cast<double>(Composition().duration)})) << times();
}

TEST_F(SlideShow, APhotoThatIsPartlySeenOverAnotherOneIsNoSlideOnTheCopy) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    MVObject& now = Composition().InsertChild(0, MVImageSource("/now.png", kPhoto).CreateObject());
    SetTimeSpan(now, 13'000, 16'000);
    // The picture is four times as large as the frame, but the mask leaves only a part of it, so
    // "d" can still be seen around it. It is therefore an addition to that slide. Pasting the
    // slide may bring one new slide, and not a second one for this picture.
    now.GetTransform().GetScale().constant = {4, 4};
    now.GetMasks().AppendChild(MVMask::CreateRectangular({-0.4, -0.4, 0.4, 0.4}, ""));
    const size_t slides = ListSlides(Composition()).size();
    CopyWholeSlide(session, SlideOf("d"));
    MVEdit(session, "").Change(*find("d")).blendMode = 1;  // so that the original isn't duplicated
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(ListSlides(Composition()).size(), slides + 1);
}

TEST_F(SlideShow, WhatLiesOverTheWholeFilmLiesOverDrawnSlidesFromAnotherOneToo) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    CopyComposition(session);  // its title remembers where it comes from
    const MVSerial film = Composition().Serial();
    // The source is another film with a drawn key, and its slide is pasted into a copy of the show
    // at 5000. The title of that copy must run on over the drawn slide too, from 0 to the new end.
    AddComposition(session, std::make_unique<MVSourceComposition>("другой", LAspectRatio{16, 9}, 5000));
    Add<MVObjectShape>("ключ", 0, 5000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    CopyWholeSlide(session, 0);
    MVEdit(session, "").ChangeProject().activeComposition = film;
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdPaste);
    ASSERT_TRUE(find("ключ"));
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, static_cast<double>(Composition().duration)})) << times();
}

TEST_F(SlideShow, AFigureAlsoMovesOnFromSlideToSlideWhereTheseAreCopied) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool hasParent : {false, true}) {
        TellTale(2);
        PlaceNewPhoto();
        Composition().InsertChild(0, std::move(added_[0]));
        MVObject& parent = Composition().AppendChild(std::make_unique<MVObjectNull>("Родитель"));
        SetTimeSpan(parent, 0, find("лиса")->GetEnd());
        if (hasParent) find("лиса")->GetTransform().LinkParent(&parent.GetTransform());
        // The two scenes are pasted one after the other in front of the last photo. The first
        // lands at 7000-8000. Halfway through, at 7500, the fox must be at 0.05: it moves on
        // towards its next place as in the opening, and doesn't rest where it was at the start. A
        // parent must not change this.
        for (const size_t slide : {0, 1}) {
            CopyWholeSlide(session, slide);
            session.SetCurrentTime(Composition().duration - 5000);  // between the photos
            session.commands.Run(session, kCmdPaste);
        }
        const MVObject& copy = *find("лиса 1");
        EXPECT_EQ(GetTimeSpan(copy), (MVTimeSpan{7000, 8000}));
        EXPECT_NEAR(copy.GetTransform().GetPosition().GetValueAtTime(copy.GetLocalTime(7500)).x, 0.05, 1e-9)
            << hasParent;
    }
}

TEST_F(SlideShow, ABoatSailsOnlyItsPartOfTheWayOnACopiedSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    TellTale(3, 0);
    PlaceNewPhoto();
    Composition().InsertChild(0, std::move(added_[0]));
    MVObject& boat = Composition().InsertChild(0, std::make_unique<MVObjectShape>("лодка"));
    boat.duration = 3000;
    // The boat needs 2500 for the way from 0 to 1. The second scene begins at 1000, so there it is
    // at 1000/2500 = 0.4. The copy is asked just behind its inPoint, and must show that part of
    // the way and not the start.
    boat.GetTransform().GetPosition().SetKeyAtTime({0, 0}, 0);
    boat.GetTransform().GetPosition().SetKeyAtTime({1, 0}, 2500);
    CopyWholeSlide(session, 1);
    session.SetCurrentTime(Composition().duration - 5000);  // between the photos
    session.commands.Run(session, kCmdPaste);
    ASSERT_NE(find("лодка 1"), nullptr);
    EXPECT_NEAR(find("лодка 1")->GetTransform().GetPosition().GetValueAtTime(find("лодка 1")->inPoint + 1.0).x, 0.4,
                0.01);
}

TEST_F(SlideShow, ABoatSailsTheSamePartOfItsWayOnEachDrawnSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    TellTale(3, 0);
    Add<MVObjectShape>("лодка", 0, 3000);
    // The boat's place equals the time, so that every number in the table tells from which moment
    // of the show it comes: 500 is the middle of the first scene, 1500 that of the second and 2500
    // that of the third.
    for (const double time : {0, 3000}) find("лодка")->GetTransform().GetPosition().SetKeyAtTime({time, 0}, time);
    const struct {
        std::function<LResult()> change;
        std::vector<double> places;  // in the middle of each slide
    } changes[] = {
        {[&] { return DuplicateSlide(task, session, 2); }, {500, 1500, 2500, 2500}},
        {[&] { return DuplicateSlide(task, session, 1); }, {500, 1500, 1500, 2500}},
        {[&] { return MoveSlide(task, session, 0, 2); }, {1500, 2500, 500}},
        {[&] {
             // Pasting at 2000 puts the copy of the first scene in front of the third one, hence
             // 500, 1500, 500, 2500. Run returns whether the command was carried out, which is
             // turned into a result so that all changes can be called alike.
             CopyWholeSlide(session, 0);
             session.SetCurrentTime(2000);
             return session.commands.Run(session, kCmdPaste) ? LResult::Done : LResult::Failed;
         },
         {500, 1500, 500, 2500}},
        {[&] {
             EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
             return MoveSlide(task, session, 0, 3);
         },
         {500, 1500, 2500, 500}},
        {[&] {
             // Two moves in a row, each from the front to the third place: 1500, 2500, 500 after
             // the first, then 2500, 500, 1500. The second one works on a boat that has already
             // been rearranged.
             EXPECT_EQ(MoveSlide(task, session, 0, 2), LResult::Done);
             return MoveSlide(task, session, 0, 2);
         },
         {2500, 500, 1500}},
        {[&] {
             EXPECT_EQ(MoveSlide(task, session, 0, 2), LResult::Done);
             return DuplicateSlide(task, session, 0);
         },
         {1500, 1500, 2500, 500}},
    };
    // The number of undo steps is the mark to which each case returns. Changes consist of one or
    // two commands, so a fixed number of calls to Undo would not do.
    const size_t steps = session.GetUndoSteps().CountSteps();
    for (const auto& [change, places] : changes) {
        EXPECT_EQ(change(), LResult::Done);
        EXPECT_EQ(ListSlides(Composition()).size(), places.size() + 1) << "with the photo";
        for (size_t i = 0; i < places.size(); ++i) {
            MVObject& boat = *find("лодка");
            const double time = boat.GetLocalTime(static_cast<int64_t>(1000 * i + 500));
            EXPECT_NEAR(boat.GetTransform().GetPosition().GetValueAtTime(time).x, places[i], 2) << i;
        }
        while (session.GetUndoSteps().CountSteps() > steps) session.Undo();
    }
}

TEST_F(SlideShow, ABoatStillSailsOnADrawnSlideThatBecomesTheLastOne) {
    TellTale(3, 0);
    Composition().DeleteObject(Object(0));  // the photo
    Composition().duration = 3000;
    Add<MVObjectShape>("лодка", 0, 3000);
    MVPointParameter& position = find("лодка")->GetTransform().GetPosition();
    for (const double time : {0, 3000}) position.SetKeyAtTime({time, 0}, time);
    // The first scene comes to the end, where no other slide follows. At 2100 the boat must be at
    // 100 and at 2900 at 900, as in its first second. It may not stand still for want of a next
    // key. The tolerance of 2 allows for small shifts of the keys.
    EXPECT_EQ(MoveSlide(task, session, 0, 2), LResult::Done);
    for (const int64_t time : {100, 500, 900}) {
        const MVObject& boat = *Composition().GetVisibleObjectsAt(2000 + time).at(0);
        const double x = boat.GetTransform().GetPosition().GetValueAtTime(boat.GetLocalTime(2000 + time)).x;
        EXPECT_NEAR(x, static_cast<double>(time), 2) << times();
    }
}

TEST_F(SlideShow, ATitleOverAllPhotosIsPastedOntoTheCurrentSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // The title lies over all four photos, but it is copied, deleted and pasted while the slide at
    // 8000 is shown. What is pasted belongs to that slide alone, 8000-12,000, and doesn't cover
    // the show again.
    session.SetCurrentTime(9000);
    Composition().SelectObject(*find("титул"));
    for (const int command : {kCmdCopy, kCmdDelete, kCmdPaste}) session.commands.Run(session, command);
    EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects().at(0)), (MVTimeSpan{8000, 12'000}));
    // A part of it lies over the last two photos.
    UndoAll();
    SetTimeSpan(*find("титул"), 8000, 16'000);
    Composition().SelectObject(*find("титул"));
    // Copied on one slide and pasted on another. Of the title over the last two photos, one
    // slide's worth arrives: 4000-8000, not the 8000 that it lasts.
    for (const auto& [time, command] : {std::pair(9000, kCmdCopy), {5000, kCmdPaste}}) {
        session.SetCurrentTime(time);
        session.commands.Run(session, command);
    }
    EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects().at(0)), (MVTimeSpan{4000, 8000}));
}

TEST_F(SlideShow, ACaptionAlsoFadesOutOnAnotherSlide) {
    session.showsStoryboard = true;
    SetObjectDuration(session, find("c")->Serial(), 8000);
    MVObject& caption = *find("подпись");
    SetTimeSpan(caption, 8000, 16'000);
    MVNumberParameter& fade = caption.GetTransform().GetOpacity();
    // The opacity is 0 at both ends and 1 at 1000 and 7000: the remainder of the division by 8000
    // is 0 for the first and the last key. So the caption fades in and out within a second each,
    // on a slide of 8000.
    for (const int time : {0, 1000, 7000, 8000}) fade.SetKeyAtTime(time % 8000 ? 1 : 0, time);
    Composition().SelectObject(caption);
    session.GetClipboard().Copy(&Composition());
    session.SetCurrentTime(17'000);
    session.GetClipboard().Paste(&Composition());
    EXPECT_EQ(Object(0).GetStart(), 16'000);
    EXPECT_EQ(Object(0).duration, 4000);
    // The slide at 16,000 is half as long. The keys of the fade-in keep their distance from the
    // start, and those of the fade-out theirs from the end: 7000 and 8000 become 3000 and 4000.
    // Scaling all of them would have made the fades twice as fast.
    EXPECT_THAT(Object(0).GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(0, 1000, 3000, 4000));

    session.GetClipboard().Copy(&Composition());
    session.SetCurrentTime(9000);
    session.GetClipboard().Paste(&Composition());
    const MVObject& longer = *session.GetSelectedObjects().at(0);
    EXPECT_EQ(longer.GetEnd(), 16'000);
    // The shortened copy goes back onto the long slide, and the fade-out moves to the end again.
    // The way there and back must lead to the original times.
    EXPECT_THAT(longer.GetTransform().GetOpacity().CopyKeyTimes(), ElementsAre(0, 1000, 7000, 8000));
}

TEST_F(SlideShow, ACaptionFollowsItsPhotoOnlyOnTheSameSlide) {
    session.showsStoryboard = true;
    find("подпись")->GetTransform().SetParent(&find("b")->GetTransform(), 0);
    Composition().SelectObject(*find("подпись"));
    // The caption is the child of its photo. Pasted at 5000, it finds "b" there and is linked to
    // it again. On the slide at 9000, a link to a photo that isn't shown would make it follow
    // something unseen, so there it must have no parent.
    session.GetClipboard().CopyForCut(&Composition());
    Composition().DeleteSelectedObjects();
    for (const int64_t time : {5000, 9000}) {
        session.SetCurrentTime(time);
        session.GetClipboard().Paste(&Composition());
        EXPECT_EQ(Composition().FindParentObject(Object(0)), time == 5000 ? find("b") : nullptr);
    }
}

TEST_F(SlideShow, APhotoThatWasCutTakesNothingOfTheOneBeforeIt) {
    MVObject& photo = *find("c");
    photo.GetTransform().GetPosition().SetKeyAtTime({1, 0}, 3500);
    photo.inPoint = 2000;
    // An object starts at origin plus inPoint, so 6000 + 2000 leaves the photo at 8000. Its local
    // zero, however, lies on the slide before, together with whatever keys are there. Moving the
    // photo must exchange the two slides without taking a part of "b" along.
    photo.origin = 6000;
    EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), SlideOf("b")), LResult::Done);
    EXPECT_THAT(times(), testing::HasSubstr("b 8000-12000 c 4000-8000 "));
}

// All slides share one text, which says something else on each.
TEST_F(SlideShow, APhotoTakesNoneOfTheTextsBehindIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool hasWords : {false, true}) {
        Composition().RemoveChildren();
        Composition().duration = 5000;
        Add<MVObjectText>("Вопрос", 0, 5000);
        // The first call turns the text into the first slide, so there are four slides of 1000.
        // The photo is laid over the second one. When it is cut, the text below still has its
        // slide. Pasted at 3000, the photo gets a fifth slide, and deleting slide 1 leaves four.
        for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        MVObject& photo = Composition().InsertChild(0, photo_.CreateObject());
        SetTimeSpan(photo, 1000, 2000);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
        if (hasWords) Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 1000).CreateObject()).origin = 1000;
        Composition().SelectObject(photo);
        session.commands.Run(session, kCmdCut);
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
        session.SetCurrentTime(3000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000, 4000));
        EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
        EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3000));
    }
}

TEST_F(SlidesTest, AnAnimationIsPastedAtItsOwnSpeedOntoAMuchShorterDrawnSlide) {
    session.commands.Add(ListEditCommands());
    const MVSerial show = Composition().Serial();
    AddComposition(session, std::make_unique<MVSourceComposition>("мяч", LAspectRatio{16, 9}, 12'000));
    MVObject& ball = Composition().AppendChild(std::make_unique<MVObjectShape>("мяч"));
    ball.duration = 12'000;
    // The ball's place is its time in seconds, so at 900 it must be at 0.9. Squeezing 12,000 into
    // the slide of 1000 would bring it much farther. The shadow appears only between 3100 and
    // 3600, and so is still invisible at 900.
    for (const double time : {0, 5000, 10'000}) ball.GetTransform().GetPosition().SetKeyAtTime({time / 1000, 0}, time);
    MVObject& shadow = Composition().AppendChild(std::make_unique<MVObjectShape>("тень"));
    shadow.duration = 12'000;
    for (const double time : {3100, 3600}) shadow.GetTransform().GetOpacity().SetKeyAtTime(time > 3100, time);
    Select("мяч, тень");
    session.commands.Run(session, kCmdCopy);
    session.GetProject().activeComposition = show;
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    // The slide is first confirmed at its length of 1000 and then made three times as long. The
    // ball's length follows, but its speed doesn't, and the starts of the other two slides move
    // along: 3000 and 4000.
    for (const int64_t length : {1000, 3000}) {
        EXPECT_EQ(SetSlideLength(task, session, 0, static_cast<double>(length)), LResult::Done);
        const auto first = static_cast<double>(length);
        EXPECT_THAT(starts(), ElementsAre(0, first, first + 1000));
        EXPECT_EQ(find("мяч")->duration, length);
        EXPECT_NEAR(find("мяч")->GetTransform().GetPosition().GetValueAtTime(900).x, 0.9, 0.01);
        EXPECT_EQ(find("тень")->GetTransform().GetOpacity().GetValueAtTime(900), 0) << "it appears later";
    }
}

TEST_F(SlidesTest, TheRestOfAPastedAnimationDividesNoOtherSlides) {
    session.commands.Add(ListEditCommands());
    const MVSerial show = Composition().Serial();
    AddComposition(session, std::make_unique<MVSourceComposition>("птица", LAspectRatio{16, 9}, 8000));
    MVObject& bird = Composition().AppendChild(std::make_unique<MVObjectShape>("птица"));
    MVObject& wing = Composition().AppendChild(std::make_unique<MVObjectShape>("крыло"));
    wing.GetTransform().LinkParent(&bird.GetTransform());
    // The keys at 2500 and 8000 lie behind the slide of 1000 onto which the bird is pasted. If
    // they were kept as starts of slides, the one at 2500 would divide the third slide. The wing
    // hangs on the bird and is pasted with it.
    for (const double time : {0, 2500, 8000}) bird.GetTransform().GetPosition().SetKeyAtTime({time / 1000, 0}, time);
    for (MVObject* const object : {&bird, &wing}) object->duration = 8000;
    Select("птица, крыло");
    session.commands.Run(session, kCmdCopy);
    session.GetProject().activeComposition = show;
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
}

TEST_F(SlideShow, WhatWasCutReturnsAsItWasThoughBookmarksHaveChanged) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectText>("Глава", 4000, 12'000);
    const LGuiColor red(200, 0, 0);
    Composition().bookmarks = {{"b", 4500, red}, {"c", 8000, red}, {"d", 12'000, red}};
    const std::string before = times();
    for (const bool isSlide : {true, false}) {
        session.SetCurrentTime(5000);
        Composition().SelectObject(*find("b"));
        if (isSlide) EXPECT_EQ(CutWholeSlide(task, session, SlideOf("b")), LResult::Done);
        if (!isSlide) session.commands.Run(session, kCmdCut);
        {
            MVEdit edit(session, "x");
            std::vector<LTimeLineBookmark>& bookmarks = edit.ChangeComposition(MVChange::View).bookmarks;
            std::erase_if(bookmarks, [](const LTimeLineBookmark& each) { return each.name == "c"; });
            // Between cut and paste, one bookmark is deleted and another one added 1000 behind the
            // start of "d". When the slide returns, "d" moves back to 12,000 and the new bookmark
            // with it to 13,000. The one on the cut slide is at 4500 again, and the deleted one
            // stays away.
            bookmarks.push_back({"новая", find("d")->GetStart() + 1000, red});
        }
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), before);
        std::map<std::string, int64_t> places;
        for (const LTimeLineBookmark& each : Composition().bookmarks) places[each.name] = each.time;
        EXPECT_THAT(places, ElementsAre(Pair("b", 4500), Pair("d", 12'000), Pair("новая", 13'000)));
        UndoAll();
    }
}

// They can't be seen on the slide that the text leaves, and users delete that.
TEST_F(SlideShow, WordsFollowATextThatWasAloneOnItsSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool hasPhoto : {true, false}) {
        Composition().RemoveChildren();
        Composition().duration = 16'000;
        // Three texts follow each other without photos. The anchor key at the start of each one is
        // what makes a slide begin there. The words start at 4000 together with "y".
        for (const auto& [name, start] : {std::pair("x", 0), {"y", 4000}, {"z", 8000}}) {
            Add<MVObjectText>(name, start, start + 4000);
            find(name)->GetTransform().GetAnchor().AddKeyAtTime(0);
        }
        Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 3000).CreateObject()).origin = 4000;
        if (hasPhoto) {
            MVObject& photo = Composition().AppendChild(photo_.CreateObject());
            photo.origin = 12'000;
            photo.duration = 4000;
            photo.GetTransform().GetPosition().AddKeyAtTime(0);
        }
        Composition().SelectObject(*find("y"));
        session.commands.Run(session, kCmdCut);
        session.SetCurrentTime(8000);
        session.commands.Run(session, kCmdPaste);
        // With a photo in the show, the slide that "y" leaves is closed: "z" moves to 4000 and "d"
        // to 8000, and "y" lands on "z". Without one, the slide stays and nothing moves up, so "y"
        // comes to 8000 and lasts until the end at 16,000. In both cases the words begin with "y".
        EXPECT_EQ(times(), hasPhoto ? "y 4000-8000 слова 4000-7000 x 0-4000 z 4000-8000 d 8000-12000 "
                                    : "y 8000-16000 слова 8000-11000 x 0-4000 z 8000-12000 ");
    }
}

// The words of the first one are also heard on the next slide, and the second one has no keys.
TEST_F(SlideShow, TitlesWithoutAPhotoArePastedElsewhereAfterAnotherEdit) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* name : {"b", "c", "титул", "подпись", "песня", "слова"}) Composition().DeleteObject(*find(name));
    Composition().duration = 20'000;
    Add<MVObjectText>("Начало", 4000, 12'000);
    Add<MVObjectText>("Конец", 16'000, 20'000);
    Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 9000).CreateObject()).origin = 4000;
    for (const char* name : {"Начало", "Конец"}) {
        Composition().SelectObject(*find(name));
        session.commands.Run(session, kCmdCut);
        // This edit happens between cut and paste, so the text can't simply return with everything
        // as it was: it has to be pasted as something new.
        EditInTimeline();
        session.SetCurrentTime(find("d")->GetStart());
        session.commands.Run(session, kCmdPaste);
    }
    // The first title covered 8000 and now has the 4000 of the slide with "d", from 8000 to
    // 12,000. Its words aren't shortened. They begin with it and last their full 9000, until
    // 17,000, beyond the photo.
    EXPECT_EQ(times(), "Начало 8000-12000 w 8000-17000 Конец 4000-8000 a 0-4000 d 8000-12000 ");
}

TEST_F(SlideShow, ASketchIsPastedLikeACaption) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const MVPointParameter& place = TellTale(3);
    session.SetCurrentTime(0);
    {
        MVEdit edit(session, "");
        // A photo that is marked as a sketch is treated as an addition to the scene and gets no
        // slide. Pasted at 1000, it starts with the second scene, and the fox still has its place
        // (0, 0) on the first one.
        AddObject(session, edit, photo_.CreateObject()).isSketch = true;
    }
    session.commands.Run(session, kCmdCut);
    EditInTimeline();  // so that it is pasted, and not only returned
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(session.GetSelectedObjects().at(0)->GetStart(), 1000);
    EXPECT_EQ(place.GetValueAtTime(0), MVPoint(0, 0)) << "the scene that it has left stays";
}

TEST_F(SlideShow, APhotoReturnsToACaptionWithKeys) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetTimeSpan(*find("подпись"), 4000, 8000);
    MVTransform& caption = find("подпись")->GetTransform();
    // The caption has keys for three properties at its start. When the photo is cut, the caption
    // keeps the slide. The photo must come back behind it, and those keys may not be read as the
    // start of a further slide: all starts are as before.
    caption.GetPosition().AddKeyAtTime(0);
    caption.GetScale().AddKeyAtTime(0);
    caption.GetRotation().AddKeyAtTime(0);
    const std::vector<double> before = starts();
    Composition().SelectObject(*find("b"));
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdCut);
    EditInTimeline();
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(starts(), before);
}

TEST_F(SlideShow, ACaptionEndsWithAnotherPhotoThatIsPastedBehindIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetTimeSpan(*find("подпись"), 4000, 8000);
    // Without the photo and the words, the caption alone holds the slide from 4000 to 8000. Two
    // photos are then pasted there. The first one, shortened to 2000, fills this slide, and the
    // caption has to end together with it. The second photo must not count for it.
    DeleteObjects(session, {find("b")->Serial(), find("слова")->Serial()}, "");
    SetObjectDuration(session, find("c")->Serial(), 2000);
    Select("c, d");
    session.commands.Run(session, kCmdCut);
    EditInTimeline();
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), GetTimeSpan(*find("c")));
}

TEST_F(SlideShow, AtTheEndObjectsArePastedOntoTheLastSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().SelectObject(*find("подпись"));
    session.commands.Run(session, kCmdCopy);
    // At the very end, no slide contains the current time. The last one is meant then: it begins
    // at 12,000, and the caption keeps its distance of 500.
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(session.GetSelectedObjects().at(0)->GetStart(), 12'500);
}

TEST_F(SlideShow, WordsThatComeAlongWithTheirTextAreNotSelected) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // Without "c", its words remain under the heading and follow it when it is cut and pasted on
    // the first slide. They come along unasked, so the selection names the heading alone.
    // Otherwise the next command, such as a deletion, would also act on the words.
    DeleteObjects(session, {find("c")->Serial()}, "");
    Add<MVObjectText>("Глава", 8000, 12'000);
    Composition().SelectObject(*find("Глава"));
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("слова")->GetStart(), 0);
    EXPECT_THAT(session.GetSelectedObjects(), ElementsAre(find("Глава")));
}

TEST_F(SlideShow, HiddenSlidesArentCopiedWithTheOthers) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // Photos c and d are beyond the new end, but still exist in the composition. Select all, copy
    // and paste must take the visible half only: 8000, and no "c" in the new film.
    SetShowDuration(session.GetProject(), Composition(), 8000);
    for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().duration, 8000);
    EXPECT_EQ(find("c"), nullptr);
}

TEST_F(SlideShow, ANewCompositionLastsAsLongAsWhatIsPastedIntoIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    TellTale(3);
    // Without its photo, the show consists of three scenes of 1000. An empty composition gives up
    // its own length for that of the pasted scenes, so it lasts 3000 and has no empty rest that
    // would count as a slide.
    DeleteObjects(session, {find("d")->Serial()}, "");
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdCopy);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().duration, 3000);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
}

TEST_F(SlideShow, WhatLiesOverPhotosIsntDoubledWhenASlideComesBackFromAnotherComposition) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const MVSerial film = Composition().Serial();
    CopyWholeSlide(session, 1);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    // The slide goes to a new composition, is copied again there and returns to the film. After
    // two copies, the title still has to be recognized as the one that lies over all photos. It
    // covers the returning slide as well instead of a second title.
    CopyWholeSlide(session, 0);
    ChangeActiveComposition(session, film);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(std::ranges::count(Composition().ListObjects(), "титул", &MVObject::GetName), 1);
}

// The first slide begins with the first key.
TEST_F(SlideShow, WhatRestsBeforeTheFirstSlideIsStillOnOneThatWasCutAndPasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 6000;
    Add<MVObjectShape>("лиса", 0, 6000);
    for (const int time : {1000, 3000, 4500})
        find("лиса")->GetTransform().GetPosition().SetKeyAtTime({time * 1e-4, 0}, time);
    // The keys lie at 1000, 3000 and 4500, so index 2 is the slide from 4500 to 6000. When it has
    // been cut and pasted, the show lasts 6000 again. At 5000, one fox may be seen, not also the
    // one that rests there from earlier.
    EXPECT_EQ(CutWholeSlide(task, session, 2), LResult::Done);
    EditInTimeline();
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().duration, 6000);
    EXPECT_EQ(Composition().GetVisibleObjectsAt(5000).size(), 1U);
}

TEST_F(SlideShow, AFigureGoesOnGlidingWhenItsSlidesAreCopiedToAnotherCompositionAndBack) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 1000;
    Add<MVObjectShape>("лиса", 0, 1000);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // The fox glides from its first place to 0.4 during the first slide, so halfway, at 500, it is
    // near 0.2. This middle is measured because the start alone would not reveal a fox that has
    // lost its goal.
    find("лиса")->GetTransform().GetPosition().SetKeyAtTime({0.4, 0}, 1000);
    const MVSerial film = Composition().Serial();
    AddComposition(session, MakeComposition(session.GetProject()));
    const MVSerial other = Composition().Serial();
    const auto getPlace = [&] {
        const MVObject& fox = *Composition().GetVisibleObjectsAt(500).at(0);
        return fox.GetTransform().GetPosition().GetValueAtTime(fox.GetLocalTime(500)).x;
    };
    const auto copy = [&](MVSerial from, size_t slide, MVSerial to, int64_t time) {
        ChangeActiveComposition(session, from);
        CopyWholeSlide(session, slide);
        ChangeActiveComposition(session, to);
        session.SetCurrentTime(time);
        session.commands.Run(session, kCmdPaste);
    };
    // Both slides are copied, since the place on the second one is the goal of the movement on the
    // first. Then the first slide goes back in front of the original, whose own first slide is
    // deleted. The fox must still be under way at 500.
    for (const size_t slide : {0, 1}) copy(film, slide, other, 1000 * static_cast<int64_t>(slide));
    EXPECT_NEAR(getPlace(), 0.2, 0.05);
    copy(other, 0, film, 0);
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_NEAR(getPlace(), 0.2, 0.05);
}

TEST_F(SlidesTest, ADrawingDoesntTurnIntoItsCopyFromTheTimeline) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    DeleteObjects(session, {find("левый")->Serial()}, "");
    MVObject& drawing = *find("левый 1");  // on the first slide
    const MVPoint place = drawing.GetTransform().GetPosition().GetValueAtTime(900);
    session.showsStoryboard = false;
    Composition().SelectObject(drawing);
    for (const int command : {kCmdCopy, kCmdPaste}) session.commands.Run(session, command);
    MVObject& copy = *Composition().GetSelectedObjects().at(0);
    SetTimeSpan(copy, 1000, 2000);
    // The copy lies on the second slide at another place, in the timeline. Since the figure was
    // deleted on that slide, the drawing could take the copy for its own continuation and glide to
    // 0.5. Its place shortly before the end of its slide, at 900, must not change.
    copy.GetTransform().GetPosition().MapValues([](const MVPoint&) { return MVPoint{0.5, 0}; }, std::identity());
    session.showsStoryboard = true;
    EditInTimeline();
    EXPECT_EQ(drawing.GetTransform().GetPosition().GetValueAtTime(900), place);
}

TEST_F(SlideShow, AHeadingIsntDoubledByAPhotoFromAnotherVersion) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetTimeSpan(*find("подпись"), 4000, 12'000);  // on b and c
    const MVSerial film = Composition().Serial();
    for (const bool isWhole : {true, false}) {
        CopyComposition(session);
        const MVSerial version = Composition().Serial();
        ChangeActiveComposition(session, film);
        EXPECT_EQ(MoveSlide(task, session, SlideOf("c"), 0), LResult::Done);
        // Everything seen at 0 is selected, which is the moved photo with its part of the heading.
        // The film is copied before the move, and in that copy the heading covers both photos.
        // Pasted there at 9000, the slide must show the heading once, whether it was copied as a
        // slide or as a selection.
        Composition().SelectObjects([&](const MVObject& each) { return Composition().IsObjectThere(each, 0); });
        isWhole ? CopyWholeSlide(session, 0) : void(session.commands.Run(session, kCmdCopy));
        ChangeActiveComposition(session, version);
        session.SetCurrentTime(9000);
        session.commands.Run(session, kCmdPaste);
        const auto isHeading = [](const MVObject* each) { return each->GetName().starts_with("подпись"); };
        EXPECT_EQ(std::ranges::count_if(Composition().GetVisibleObjectsAt(9000), isHeading), 1) << isWhole;
        UndoAll();
    }
}

TEST_F(SlideShow, AChapterFromTheTimelineKeepsTheSlideOfItsHeading) {
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 3000;
    Add<MVObjectShape>("глава", 0, 3000);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const char* const name : {"b", "c"}) AddPhoto().SetName(name);
    // The chapter has a drawn slide with its heading, followed by two photos. It is copied while
    // the timeline is shown and pasted in the storyboard. The heading has no photo, yet its slide
    // must arrive with its length, or the photos would move up.
    const std::string before = times();
    session.commands.Run(session, kCmdSelectAll);
    session.commands.Run(session, kCmdCopy);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.showsStoryboard = true;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before);
}

// A photo that is pasted there gets a slide of its own.
TEST_F(SlideShow, ASceneWhoseTextWasMovedIsNoEmptySlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    TellTale(4);
    session.SetCurrentTime(1000);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("Ночь"));
    }
    // The text is taken from the second scene and put on the first. The scene at 1000 still has
    // its fox and so isn't empty. The photo, pasted there, gets 5000 of its own in front of it:
    // the next scenes start at 6000, 7000 and 8000.
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    Composition().SelectObject(*find("d"));
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 6000, 7000, 8000));
}

TEST_F(SlideShow, ATextIsPastedOntoWhatWillBeTheFirstSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().SelectObject(*find("подпись"));
    session.commands.Run(session, kCmdCopy);
    AddComposition(session, MakeComposition(session.GetProject()));
    Add<MVObjectText>("Привет", 0, 30'000);
    session.commands.Run(session, kCmdPaste);
    // In a composition without slides, the pasted caption lasts for the whole 30,000, though it
    // had only 3000 before.
    EXPECT_EQ(times(), "подпись 0-30000 Привет 0-30000 ");
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Composition().SelectObject(*find("Привет"));
    // The three scenes last 3000. The text over all of them is copied on the third one and pasted
    // on the first, where it now gets that slide only: 0-1000.
    for (const auto& [time, command] : {std::pair(2000, kCmdCopy), {0, kCmdPaste}}) {
        session.SetCurrentTime(time);
        session.commands.Run(session, command);
    }
    EXPECT_EQ(times(), "Привет 0-1000 подпись 0-3000 Привет 0-3000 ") << "now there are slides";
}

TEST_F(SlideShow, ATextFillsTheSlideOntoWhichItIsPasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectShape>("рамка", 0, 5000);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Add<MVObjectText>("Привет", 2000, 3000);
    Composition().SelectObject(*find("Привет"));
    session.commands.Run(session, kCmdCopy);
    for (const size_t slide : {0, 3}) {  // at the time at which the text was copied, or behind it
        // The text filled its slide of 1000 from start to end, so its copy has to fill one of
        // 4000. The first pass lengthens a slide in front of the text and the second the last one.
        EXPECT_EQ(SetSlideLength(task, session, slide, 4000), LResult::Done);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects()[0]), ListSlides(Composition())[slide]);
    }
}

TEST_F(SlideShow, ACountdownKeepsItsOrderOnAnotherSlide) {
    session.showsStoryboard = true;
    Add<MVObjectText>("2", 2000, 3000);
    Add<MVObjectText>("1", 3000, 4000);
    for (const int64_t length : {4000, 2000}) {
        EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), static_cast<double>(length)), LResult::Done);
        Composition().SelectObjects(
            [](const MVObject& each) { return each.GetName() == "1" || each.GetName() == "2"; });
        session.GetClipboard().Copy(&Composition());
        session.SetCurrentTime(find("d")->GetStart());
        session.GetClipboard().Paste(&Composition());
        for (const MVObject* const number : Composition().GetSelectedObjects()) {
            // The numbers share the slide in quarters. On the first photo "2" had the third
            // quarter and "1" the fourth. On a slide of 4000 these are 14,000-15,000 and
            // 15,000-16,000. On one of 2000 each number lasts 500: 13,000-13,500 and
            // 13,500-14,000.
            const int64_t end = find("d")->GetStart() + (number->GetName() == "2" ? 3 : 4) * length / 4;
            EXPECT_EQ(GetTimeSpan(*number),
                      (MVTimeSpan{static_cast<double>(end - length / 4), static_cast<double>(end)}));
        }
        session.Undo();
    }
}

TEST_F(SlideShow, ALogoThatWasMadeSmallerIsPastedOntoAPhoto) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetObjectDuration(session, find("c")->Serial(), 2000);
    // At a tenth of its size, the photo is seen as a logo, even though it had a slide of its own.
    // Both a copy and the cut original must come onto the photo "c" and last as long as that, from
    // 8000 to 10,000, without moving it.
    find("d")->GetTransform().GetScale().constant = {0.1, 0.1};
    Composition().SelectObject(*find("d"));
    for (const unsigned command : {kCmdCopy, kCmdCut}) {
        session.SetCurrentTime(10'000);
        session.commands.Run(session, command);
        session.SetCurrentTime(8000);  // which is shown anyway after the cut
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(Composition().GetSelectedObjects()[0]->GetStart(), 8000);
        EXPECT_EQ(Composition().GetSelectedObjects()[0]->GetEnd(), 10'000);
        EXPECT_EQ(find("c")->GetStart(), 8000);
        Composition().SelectObject(*find("d"));
    }
}

TEST_F(SlideShow, WordsFollowAPhotoThatIsCutAndPasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const auto& [time, times_] :
         {std::pair(0, "a 4000-8000 b 8000-12000 c 0-4000 d 12000-16000 слова 0-4600 "),
          {16'000, "a 0-4000 b 4000-8000 c 12000-16600 d 8000-12000 слова 12000-16600 "}}) {
        Composition().SelectObject(*find("c"));
        session.commands.Run(session, kCmdCut);
        session.SetCurrentTime(time);
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(times(), testing::HasSubstr(times_));
        session.Undo();
        session.Undo();
    }
}

TEST_F(SlideShow, WordsOfADrawingAreHeardToTheirEndOnTheLastSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 5000;
    Add<MVObjectText>("Привет", 0, 5000);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    MVObject& words = Composition().AppendChild(MVAudioSource("/слова.wav", 1000, 1, 2000).CreateObject());
    words.origin = 1000;
    words.flags |= kIsWords;
    Composition().SelectObject(*find("Привет"));
    // Three scenes last 3000, and the words of the second one take 2000. On the last scene they
    // begin at 2000 and need until 4000. The show is made longer for them, as there is no next
    // slide under which they could go on.
    for (const auto& [time, command] : {std::pair(1000, kCmdCut), {2000, kCmdPaste}}) {
        session.SetCurrentTime(time);
        session.commands.Run(session, command);
    }
    EXPECT_EQ(find("слова")->GetEnd(), 4000);
    EXPECT_EQ(Composition().duration, 4000);
}

TEST_F(SlideShow, APastedSentenceIsHeardAsIfItWereRecordedThere) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // Places the sentence as the recording of words does, at the current slide, before it becomes
    // part of the composition. The last argument of PlaceOnSlides is set here, in contrast to the
    // calls for photos and songs in this file.
    const auto say = [&](const char* name, int64_t length) {
        MVEdit edit(session, "");
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/a.wav", 1000, 1, length).CreateObject()};
        words[0]->SetName(name);
        PlaceOnSlides(edit.ChangeProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0]));
    };
    DeleteObjects(session, {find("слова")->Serial()}, "");
    session.SetCurrentTime(0);
    say("раз", 3000);
    say("два", 3000);
    session.SetCurrentTime(find("d")->GetStart());
    say("три", 3000);
    Composition().SelectObject(*find("два"));
    session.commands.Run(session, kCmdCut);
    EditInTimeline();
    // The current time is still at the start of "d", where a sentence of 3000 lies. The pasted one
    // must wait for its end and not sound at the same time. The photo is the last one, so the show
    // ends with this second sentence.
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("два")->GetStart(), find("три")->GetEnd()) << times();
    EXPECT_EQ(Composition().duration, find("два")->GetEnd());
}

TEST_F(SlideShow, AQuestionStillComesWhenItsWordsHaveEndedOnAnotherSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("песня"));
    // The slide of "c" now goes from 8000 to 15,000: 4600 for the words and 2400 for the question,
    // which follows them at 12,600.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 7000), LResult::Done);
    find("слова")->flags |= kIsWords;
    Add<MVObjectText>("Кто?", 12'600, 15'000);
    for (const bool hasWords : {false, true}) {
        if (hasWords)
            Composition().AppendChild(MVAudioSource("/a.wav", 1000, 1, 3000).CreateObject()).flags |= kIsWords;
        Select("слова, Кто?");
        session.SetCurrentTime(13'000);
        session.commands.Run(session, kCmdCut);
        session.SetCurrentTime(0);
        session.commands.Run(session, kCmdPaste);
        // On the first photo, the words begin at 0, or at 3000 if others are heard there until
        // then. The question follows at 4600 or 7600 and keeps its 2400, so the photo has to last
        // 7000 or 10,000. The slide of "d" keeps its 4000.
        EXPECT_EQ(find("слова")->GetStart(), hasWords ? 3000 : 0);
        EXPECT_EQ(find("Кто?")->GetStart(), find("слова")->GetEnd());
        EXPECT_EQ(find("Кто?")->duration, 2400);
        EXPECT_EQ(find("a")->GetEnd(), find("Кто?")->GetEnd()) << times();
        EXPECT_EQ(find("d")->duration, 4000);
        EXPECT_TRUE(Composition().IsObjectThere(*find("Кто?"), Composition().currentTime));
        session.Undo();
        session.Undo();
    }
}

TEST_F(SlideShow, WordsFollowAPhotoThatIsPastedAgainAfterUndo) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().SelectObject(*find("c"));
    session.commands.Run(session, kCmdCut);
    for (const auto& [time, times_] :
         {std::pair(4000, "a 0-4000 b 8000-12000 c 4000-8000 d 12000-16000 слова 4000-8600 "),
          {0, "a 4000-8000 b 8000-12000 c 0-4000 d 12000-16000 слова 0-4600 "}}) {
        // After Undo, the same cut photo can be pasted again elsewhere, and its words must follow
        // each time, though the first paste had already moved them once. Pasted at 4000, they last
        // until 8600.
        session.SetCurrentTime(time);
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(times(), testing::HasSubstr(times_));
        session.Undo();
    }
    // Now the slides have been exchanged before the photo is pasted for the third time. It comes
    // between "b" and "a", and its words are again at its start, which is 4000.
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("a 8000-12000 c 4000-8000 слова 4000-8600 b 0-4000 d 12000-16000 "));
}

TEST_F(SlideShow, APhotoWhosePastingWasUndoneComesToTheCompositionThatIsShown) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const MVSerial first = Composition().Serial();
    AddComposition(session, MakeComposition(session.GetProject()));
    const MVSerial second = Composition().Serial();
    ChangeActiveComposition(session, first);
    Composition().SelectObject(*find("c"));
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    // Undo takes back the paste in the first composition, but what was cut is still in the
    // clipboard. The second composition is shown when it is pasted again. The photo has to come
    // there and must not switch back to the first one.
    session.Undo();
    ChangeActiveComposition(session, second);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().Serial(), second);
    EXPECT_FALSE(Composition().GetChildren().empty());
}

TEST_F(SlideShow, WordsFollowTheirPhotoFromASlideThatACaptionKeeps) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool isDeleted : {false, true}) {
        // The caption now lies on the slide of "c", which therefore stays when the photo is cut.
        // The words stay there too, and must still follow when the photo is pasted at the front of
        // the rearranged show.
        find("подпись")->origin = 8500;  // stays on the slide
        Composition().SelectObject(*find("c"));
        session.commands.Run(session, kCmdCut);
        if (isDeleted) EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
        EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
        session.SetCurrentTime(0);
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(times(), testing::HasSubstr("a 8000-12000 c 0-4000 слова 0-4600 b 4000-8000 "));
        // The caption's slide still takes 4000 in the first pass, and "d" begins at 16,000. In the
        // second pass slide 3 has been deleted, so it begins at 12,000. The loop below undoes
        // until "c" is at 8000 again. Its first condition has to come first, because find returns
        // null while the photo is cut.
        EXPECT_EQ(find("d")->GetStart(), isDeleted ? 12'000 : 16'000);
        while (!find("c") || find("c")->GetStart() != 8000) session.Undo();
    }
}

// Users add one sound, like applause, to several photos.
TEST_F(SlideShow, ASoundReturnsWithItsPhotoThoughAnotherOneHasTheSameSound) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // A second object with the same source lies at the start, so the name and the sound can't tell
    // which of them belongs to the photo. The first one, at 0-4600, has to stay where it is.
    Composition().InsertChild(0, MVAudioSource("/слова.wav", 1000, 1, 4600).CreateObject());
    for (const bool isDeleted : {false, true}) {
        Composition().SelectObject(*find("c"));
        session.commands.Run(session, kCmdCut);
        if (isDeleted) EXPECT_EQ(DeleteSlide(task, session, 3), LResult::Done);
        session.SetCurrentTime(4000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(times(), testing::StartsWith("слова 0-4600 "));
        // The first photo lasts 4600, as long as the sound on it, and so the pasted one begins at
        // 4600. The sound of its own starts with it and ends at 9200.
        EXPECT_THAT(times(), testing::HasSubstr("c 4600-8600 "));
        EXPECT_THAT(times(), testing::HasSubstr("слова 4600-9200 "));
        session.Undo();
        session.showsStoryboard = false;
        // Pasted in the timeline, the photo also returns, and the number of sounds must be two
        // again, neither one lost nor a third one added.
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(std::ranges::count(Composition().ListObjects(), "слова", &MVObject::GetName), 2);
        session.showsStoryboard = true;
        session.Undo();
        while (!find("c")) session.Undo();
    }
}

TEST_F(SlideShow, WordsOfTheOnlyPhotoAreNotDoubled) {
    session.commands.Add(ListEditCommands());
    for (const char* name : {"a", "b", "d"}) Composition().DeleteObject(*find(name));
    for (const bool showsStoryboard : {false, true}) {
        session.showsStoryboard = true;
        Composition().SelectObject(*find("c"));
        session.commands.Run(session, kCmdCut);
        session.showsStoryboard = showsStoryboard;
        // The time differs by one from that of the cut, so the paste can't rely on an unchanged
        // time. Whether the photo returns in the timeline or in the storyboard, its words, which
        // may have stayed in the show, must be there once.
        ++Composition().currentTime;
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(std::ranges::count(Composition().ListObjects(), "слова", &MVObject::GetName), 1);
    }
}

TEST_F(SlideShow, TitleSlidesWithoutAPhotoAreCopiedWithTheShow) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // Copies everything, empties the composition and pastes it back. What a title slide without a
    // photo needs in order to keep its length must therefore be in the copy, as nothing else is
    // left that could tell it.
    const auto copyAll = [&] {
        Composition().SelectObjects([](const MVObject&) { return true; });
        session.commands.Run(session, kCmdCopy);
        Composition().RemoveChildren();
        session.commands.Run(session, kCmdPaste);
    };
    DeleteObjects(session, {find("b")->Serial()}, "");
    copyAll();
    EXPECT_THAT(times(), testing::HasSubstr("подпись 4500-7500 a 0-4000 c 8000-12000 d 12000-16000 "));
    DeleteObjects(session, {find("a")->Serial()}, "");
    // Without "a", the slide of the caption comes first. The caption still begins 500 after the
    // start of this slide, and "c" follows at 4000. This pause has to survive the copy.
    EXPECT_THAT(times(), testing::HasSubstr("подпись 500-3500 c 4000-8000 d 8000-12000 "));
    copyAll();
    EXPECT_THAT(times(), testing::HasSubstr("подпись 500-3500 c 4000-8000 d 8000-12000 "));
    // With the key that marks the start of the slide gone, the pause of 500 before the caption has
    // nothing to hold it. The copy then begins with the caption itself, and everything is 500
    // earlier: "c" at 3500 instead of 4000.
    find("подпись")->GetTransform().GetAnchor().DropKeys(0);  // as before the first slide of a film
    copyAll();
    EXPECT_THAT(times(), testing::HasSubstr("подпись 0-3000 c 3500-7500 d 7500-11500 "));
}

// Before the first photo, there is an opening, perhaps with a title.
TEST_F(SlideShow, ATitleOverAllPhotosHasNoGapAtAPastedOne) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // The whole show is moved by 5000, which leaves an opening in front of the first photo. The
    // title begins at 5000 with the photos. Doubling "b" makes it end at 25,000, one slide later,
    // as a single object and still not over the opening. A new photo adds its own 5000, hence
    // 26,000.
    for (MVObject& object : Composition().Objects()) object.origin += 5000;
    Composition().duration += 5000;
    for (const bool hasTitle : {false, true}) {
        if (hasTitle) Add<MVObjectText>("Начало", 0, 5000);
        Composition().SelectObject(*find("b"));
        session.commands.Run(session, kCmdCopy);
        session.SetCurrentTime(find("d")->GetStart());
        session.commands.Run(session, kCmdPaste);
        EXPECT_THAT(times(), testing::HasSubstr("титул 5000-25000 ")) << hasTitle;
        session.Undo();
    }
    PlaceNewPhoto();
    EXPECT_THAT(times(), testing::HasSubstr("титул 5000-26000 "));
}

TEST_F(SlideShow, ATitleThatFollowsAPhotoIsCutAndPastedWithIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("b"));
    SetTimeSpan(*find("подпись"), 4000, 8000);
    // The caption holds the second slide alone, as "b" is gone. Cutting it together with "a"
    // removes both slides, so "c" starts at 0. Pasting brings both back, the caption again behind
    // the photo and not on it.
    Select("a, подпись");
    session.commands.Run(session, kCmdCut);
    EXPECT_THAT(times(), testing::HasSubstr("c 0-4000 d 4000-8000 "));
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("подпись 4000-8000 a 0-4000 c 8000-12000 d 12000-16000 "));
}

TEST_F(SlideShow, WhatIsPastedAtOnceReturnsAsItWas) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const std::string before = times();
    for (const std::string cut : {"b", "cd", "a, c, песня", "титул, d"}) {
        // Chooses the time at which each case is cut: the start of "d" if the list ends with it,
        // otherwise that of the first object named. So the cut happens on a slide that it affects.
        session.SetCurrentTime(find(std::string(1, cut.back() == 'd' ? 'd' : cut[0]))->GetStart());
        Select(cut);
        session.commands.Run(session, kCmdCut);
        const std::string between = times();
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), before) << cut;
        // The first paste after a cut restores the show as it was. A second one adds a copy, so
        // the result has to differ. The three undo steps after that go back over both pastes to
        // the state after the cut, and then before it.
        session.commands.Run(session, kCmdPaste);
        EXPECT_NE(times(), before) << "once more";
        session.Undo();
        session.Undo();
        EXPECT_EQ(times(), between) << cut;
        session.Undo();
    }
    Composition().SelectObject(*find("b"));
    session.SetCurrentTime(find("b")->GetStart());
    session.commands.Run(session, kCmdCut);
    // Between cut and paste comes a click on another object, and further down an edit that sets a
    // name to what it already was. Neither may keep the photo from returning exactly to its place.
    MVEdit(session, "").ChangeSelection().SelectObject(*find("c"));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before) << "after a click on something";
    session.Undo();
    session.Undo();
    MVEdit(session, "").Change(*find("титул")).SetName("титул");
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before) << "after a change";
    session.Undo();
    Composition().SelectObject(*find("титул"));
    // Copying the title replaces what was cut. The paste must then bring the title, and not give
    // back the photo of the earlier cut.
    session.commands.Run(session, kCmdCopy);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("b"), nullptr) << "something else was copied since then";
}

TEST_F(SlideShow, WhatIsOnAllSlidesReturnsBehindThePhotos) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    MVObject& background = Composition().AppendChild(std::make_unique<MVObjectShape>("фон"));
    SetTimeSpan(background, 0, 16'000);
    const std::string before = times();
    Composition().SelectObject(background);
    // The details of the selection say that the background was chosen as a whole and not just on
    // the slide that is shown. So it is cut from all slides and returns to all of them, at the
    // back, though it is pasted on another slide. The current time stays there.
    Composition().selectionDetails |= MVSourceComposition::AllChosen;
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before);
    EXPECT_EQ(Composition().currentTime, 9000);
}

// Where it was, the next photo is now.
TEST_F(SlideShow, WhatWasCutReturnsToItsPlaceInTheTimeline) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const std::string before = times();
    Composition().SelectObject(*find("c"));
    session.commands.Run(session, kCmdCut);
    // The cut has closed the slide of "c", and "d" has moved up to its time, or the words still
    // hold the place. Pasted in the timeline, the photo must again find its slide, and not lie
    // over what is there now.
    session.showsStoryboard = false;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, WhatWasCutCanBePastedIntoAnotherComposition) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().SelectObject(*find("a"));
    session.commands.Run(session, kCmdCut);
    // The new composition doesn't have the photos among which the cut one lay. The memory of that
    // place must not lead back to the first film, and just the photo itself may be pasted.
    AddComposition(session, std::make_unique<MVSourceComposition>("", LAspectRatio{16, 9}, 30'000));
    session.commands.Run(session, kCmdPaste);
    ASSERT_EQ(session.GetComposition()->GetChildren().size(), 1U);
    EXPECT_EQ(session.GetComposition()->ListObjects()[0]->GetName(), "a");
}

// Otherwise a photo would leave its time empty, and cover another one.
TEST_F(SlideShow, PhotosAreCutAndPastedWithTheirSlides) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const struct {
        // Each row has the photo to cut, the photo at whose start it is pasted, and the expected
        // layouts after cut and paste. A null in the second column means that the time is just
        // moved by one, as a small step on the same slide should still bring the photo back.
        const char *photo, *at, *cut, *pasted;
    } moves[] = {
        {"a", "b", "титул 0-12000 подпись 500-3500 b 0-4000 c 4000-8000 d 8000-12000 слова 4000-8600 песня 0-12000 ",
         "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 слова 8000-12600 "
         "песня 0-16000 "},
        {"a", "d", "титул 0-12000 подпись 500-3500 b 0-4000 c 4000-8000 d 8000-12000 слова 4000-8600 песня 0-12000 ",
         "титул 0-16000 подпись 500-3500 a 8000-12000 b 0-4000 c 4000-8000 d 12000-16000 слова 4000-8600 "
         "песня 0-16000 "},
        {"c", nullptr,  // its words stay there
         "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 d 12000-16000 слова 8000-12600 песня 0-16000 ",
         "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 слова 8000-12600 "
         "песня 0-16000 "},
        {"d", nullptr,
         "титул 0-12600 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-12600 слова 8000-12600 песня 0-12600 ",
         "титул 0-16000 подпись 4500-7500 a 0-4000 b 4000-8000 c 8000-12000 d 12000-16000 слова 8000-12600 "
         "песня 0-16000 "},
    };
    for (const auto& [photo, at, cut, pasted] : moves) {
        Composition().currentTime = find(photo)->GetStart();
        Composition().SelectObject(*find(photo));
        session.commands.Run(session, kCmdCut);
        EXPECT_EQ(times(), cut);
        session.SetCurrentTime(at ? find(at)->GetStart() : Composition().currentTime + 1);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), pasted);
        EXPECT_EQ(Composition().currentTime, find(photo)->GetStart());
        // The cut and the paste are one undo step each, with all moves of other objects included.
        // The names come with the latest step first.
        EXPECT_THAT(UndoAll(), ElementsAre("Вставить объекты", "Удалить объекты"));
    }
}

// What was left has become shorter in between.
TEST_F(SlideShow, WhatIsPastedElsewhereShortensNothing) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectShape>("дата", 0, 8000);
    const struct {
        std::string cut;
        int64_t pastedAt;
        // Three parts of the layout that must be found after the paste. The title "дата" lies over
        // the first two photos, so cutting one of these shortens it for a while.
        const char* then[3];
    } moves[] = {
        {"b, подпись", 0, {"дата 0-8000", "b 0-4000", "a 4000-8000"}},
        {"a", 9000, {"дата 0-4000", "a 8000-12000", "дата 1 8000-12000"}},
        {"abcd", 5000, {"дата 0-8000", "подпись 4500-7500", "d 12000-16000"}},
        {"b", 6000, {"дата 0-8000", "подпись 4500-7500", "b 4000-8000"}},
        {"b", 9000, {"дата 0-8000", "подпись 4500-7500", "b 4000-8000"}},
    };
    for (const auto& [cut, pastedAt, then] : moves) {
        session.SetCurrentTime(pastedAt + 2000);
        Select(cut);
        session.commands.Run(session, kCmdCut);
        session.SetCurrentTime(pastedAt);
        session.commands.Run(session, kCmdPaste);
        for (const char* each : then) EXPECT_THAT(times(), testing::HasSubstr(each)) << cut;
        EXPECT_THAT(UndoAll(), ElementsAre("Вставить объекты", "Удалить объекты"));
    }
}

TEST_F(SlideShow, ThePlaceOfACutPhotoIsShown) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const struct {
        const char* photo;
        // After the cut, the time has to show where the photo was. For "a", the next photo takes
        // its place at 0, but it fades in for 1000, so 1000 is shown. The time 6500 lies on a
        // later slide and moves up by 4000 to 2500. A time in front of the cut photo stays, as
        // 3000 does for "d".
        int64_t time, timeAfterCut;  // the next photo may have to fade in first
    } cuts[] = {{"a", 3500, 1000}, {"a", 6500, 2500}, {"c", 9000, 8000}, {"d", 15'000, 12'000}, {"d", 3000, 3000}};
    Composition().DeleteObject(*find("слова"));
    for (const auto& [photo, time, timeAfterCut] : cuts) {
        const int64_t start = find(photo)->GetStart();
        session.SetCurrentTime(time);
        Composition().SelectObject(*find(photo));
        session.commands.Run(session, kCmdCut);
        EXPECT_EQ(Composition().currentTime, timeAfterCut);
        session.commands.Run(session, kCmdPaste);
        // Only if the current time was on the photo does it return to its own place. In the other
        // cases, the time was on another slide and the paste may go there.
        if (time >= start && time < start + 4000) EXPECT_EQ(find(photo)->GetStart(), start) << photo;
        UndoAll();
    }
}

TEST_F(SlideShow, OnlySomeOfThePhotosHaveLeftACaption) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const std::string before = times();
    for (const std::string photos : {"ab", "bc", "cd", "abcd"}) {
        // Every photo of the group is the current one once, as the time of the cut could decide to
        // which slide the others return. "b" leaves a caption behind and "c" its words, while "a"
        // and "d" leave nothing, so some slides stay and others are closed.
        for (const char photo : photos) {
            session.SetCurrentTime(find(std::string(1, photo))->GetStart() + 2000);
            Select(photos);
            session.commands.Run(session, kCmdCut);
            session.commands.Run(session, kCmdPaste);
            std::string found;
            for (const char* name : {"a", "b", "c", "d", "подпись", "слова"})
                found += FormatString("%d ", find(name)->GetStart());
            EXPECT_EQ(found, "0 4000 8000 12000 4500 8000 ") << photos << ", " << photo;
            UndoAll();
            // The following pass builds on a restored show. An assertion stops here, as all
            // further comparisons would fail for the same reason.
            ASSERT_EQ(times(), before);
        }
    }
}

TEST_F(SlideShow, ACopyTakesNoEmptySlideBesideIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    DeleteObjects(session, {find("b")->Serial()}, "");  // its caption remains
    Composition().SelectObject(*find("c"));             // without its words
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdCopy);
    session.commands.Run(session, kCmdPaste);
    // The slide at 4000 has lost its photo and has only a caption. A copy of "c" that is pasted
    // beside it must not fill it: the caption stays at 4500, and the copy gets 4000 of its own,
    // which moves "d" from 12,000 to 16,000.
    EXPECT_EQ(find("подпись")->GetStart(), 4500);
    EXPECT_EQ(find("d")->GetStart(), 16'000);
}

TEST_F(SlideShow, APhotoThatIsMovedToAnEmptySlideFillsIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool leavesCaption : {false, true}) {
        if (leavesCaption) Add<MVObjectText>("дата", 12'500, 14'000);
        for (const int64_t length : {2500, 6000}) {
            DeleteObjects(session, {find("b")->Serial()}, "Удалить объект");  // its caption remains
            SetObjectDuration(session, find("d")->Serial(), length);
            Composition().SelectObject(*find("d"));
            session.SetCurrentTime(13'000);
            session.commands.Run(session, kCmdCut);
            session.SetCurrentTime(4000);
            session.commands.Run(session, kCmdPaste);
            // The photo lasts 2500 or 6000, but on the empty slide at 4000 it takes over the 4000
            // of that slide. So "c" stays at 8000 in both cases.
            EXPECT_THAT(times(), testing::HasSubstr("подпись 4500-7500 d 4000-8000 "));
            EXPECT_EQ(find("c")->GetStart(), 8000) << "the slide keeps its length";
            // If a caption stays behind on the photo's old slide, this keeps its length, and the
            // show ends at 12,000 + 2500 or + 6000. Otherwise the slide vanishes, and the end is
            // that of the words, 12,600.
            EXPECT_EQ(Composition().duration, leavesCaption ? 12'000 + length : 12'600);
            UndoAll();
        }
    }
}

TEST_F(SlideShow, APhotoReturnsToItsSlideAfterThatWasChanged) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* const other : {"титул", "подпись"}) Composition().DeleteObject(*find(other));
    session.SetCurrentTime(find("c")->GetStart());
    Composition().SelectObject(*find("c"));
    session.commands.Run(session, kCmdCut);  // its words remain
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("a")).MVObject::SetName("текст");
    }
    // The slide of the cut photo has a text and words now, another length and no neighbours any
    // more, so it is also the first one. It must still be recognized. The photo then takes its
    // 3000 instead of its own 4000 and comes behind the text.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("текст"), 3000), LResult::Done);
    for (const char* const other : {"a", "b", "d"})
        EXPECT_EQ(DeleteSlide(task, session, SlideOf(other)), LResult::Done);
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::StartsWith("текст 0-3000 c 0-3000 ")) << "behind the text, and as long as the slide";
}

TEST_F(SlideShow, WordsFollowOthersOnTheSlideOntoWhichTheirTitleIsPasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 2000;
    Add<MVObjectText>("титул", 0, 2000);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Later slide first: the words of 1500 are longer than a scene of 1000, and placing them on
    // the first scene moves the second one. The title is then cut at the time 0 and pasted on the
    // second scene, where its words have to wait until the others have ended.
    for (const int64_t start : {1000, 0}) {
        session.SetCurrentTime(start);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/a.wav", 1000, 1, 1500).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0])).SetName(start ? "второй" : "первый");
    }
    Composition().SelectObject(Object(0));
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(1500);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("первый")->GetStart(), find("второй")->GetEnd()) << times();
}

TEST_F(SlideShow, SlidesFromAnotherVersionOfTheFilmBringNoSecondLogo) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const MVSerial film = Composition().Serial();
    for (const auto& [isText, areAll] : {std::pair(false, false), {false, true}, {true, false}, {true, true}}) {
        // The film is used four times, with a picture or a text as the logo, and with one slide or
        // all of them copied. The logo of the last pass is removed first, so that the count below
        // concerns this pass only.
        if (MVObject* const other = find("лого")) Composition().DeleteObject(*other);
        MVObject& logo = Composition().InsertChild(
            0, isText ? std::make_unique<MVObjectText>("лого") : MVImageSource("/logo.png", kPhoto).CreateObject());
        logo.SetName("лого");
        logo.GetTransform().GetScale().constant = {0.1, 0.1};
        logo.duration = Composition().duration;
        CopyWholeSlide(session, SlideOf("c"));
        if (areAll) {
            session.commands.Run(session, kCmdSelectAll);
            session.commands.Run(session, kCmdCopy);
        }
        // The copy of the film has the same logo over all of its slides. What is pasted there at 0
        // brings the logo of the film along, which must merge with the one that is there and reach
        // the new end.
        CopyComposition(session);
        session.SetCurrentTime(0);
        session.commands.Run(session, kCmdPaste);
        const auto isLogo = [](const MVObject& each) { return each.GetName().starts_with("лого"); };
        EXPECT_EQ(std::ranges::count_if(Composition().Objects(), isLogo), 1) << times();
        EXPECT_EQ(find("лого")->GetEnd(), Composition().duration);
        ChangeActiveComposition(session, film, "");
    }
}

TEST_F(SlideShow, AHeadingIsThereOnceOnASlideThatReturnsFromAShortVersion) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const MVSerial film = Composition().Serial();
    Add<MVObjectText>("глава", 0, 16'000);
    CopyWholeSlide(session, 0);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    // The short film has a single slide, so there the heading isn't longer than the photo and
    // looks like a caption of it. Back in the long film, it must still be known as the heading
    // that lies over all slides.
    CopyWholeSlide(session, 0);
    ChangeActiveComposition(session, film, "");
    session.SetCurrentTime(8000);
    session.commands.Run(session, kCmdPaste);
    const auto isHeading = [](const MVObject& each) { return each.GetName().starts_with("глава"); };
    EXPECT_EQ(std::ranges::count_if(Composition().Objects(), isHeading), 1) << times();
}

TEST_F(SlideShow, NothingComesBeforeASlideWhoseCaptionHasAnEarlierKey) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    MVNumberParameter& price = find("подпись")->GetTransform().GetOpacity();
    SetTimeSpan(*find("подпись"), 5000, 8000);
    // The first key lies 1000 before the caption begins, at 4000 in the show. The values are 0, 0
    // and 1. In a new film, this early key must not claim time in front of the photo, which has to
    // begin at 0.
    for (const double time : {-1000, 0, 1000}) price.SetKeyAtTime(time > 0, time);
    find("b")->GetTransform().GetOpacity().Keys()[0].flags |= kFadesOverLast;
    CopyWholeSlide(session, SlideOf("b"));
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("b")->GetStart(), 0) << times();
}

TEST_F(SlideShow, AHeadingOverSeveralPhotosTakesInASlideThatReturns) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    session.SetCurrentTime(13'000);
    // The title is deleted on the last slide only and then covers a, b and c. The slide of "c"
    // returns between a and b or behind them, in the same film or in a copy of it. The title must
    // go on over it in one piece.
    DeleteObjects(session, {find("титул")->Serial()}, "");
    for (const bool isOtherVersion : {false, true}) {
        if (isOtherVersion) {
            CopyWholeSlide(session, SlideOf("c"));
            CopyComposition(session);
            EXPECT_EQ(DeleteSlide(task, session, SlideOf("c")), LResult::Done);
        } else {
            EXPECT_EQ(CutWholeSlide(task, session, SlideOf("c")), LResult::Done);
        }
        session.ForgetCut();  // as after another edit
        session.SetCurrentTime(5000);
        session.commands.Run(session, kCmdPaste);
        const auto isTitle = [](const MVObject& each) { return each.GetName().starts_with("титул"); };
        EXPECT_EQ(std::ranges::count_if(Composition().Objects(), isTitle), 1) << times();
    }
}

TEST_F(SlideShow, ACaptionStaysForTheFadeOfTheNextPhotoWhereverItIsPasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* const name : {"слова", "подпись"}) Composition().DeleteObject(*find(name));
    // The photo "c" now lasts until 13,000, while "d" fades in over it, and so does the name on
    // it. The first photo also lasts 5000, because of the fade of "b". So the name gets 0-5000
    // there, until the end of that fade and not of the slide.
    for (const char* const name : {"a", "c"}) find(name)->duration += 1000;
    for (const double value : {0, 1}) find("d")->GetTransform().GetOpacity().SetKeyAtTime(value, 1000 * value);
    Add<MVObjectText>("Коля", 8000, 13'000);
    Select("Коля");
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("Коля")), (MVTimeSpan{0, 5000}));

    // Under a heading that goes on over the next photo, too
    Add<MVObjectText>("глава", 8000, 16'000);
    find("глава")->GetTransform().GetPosition().constant = {0, 0.4};
    Add<MVObjectText>("Петя", 8000, 13'000);
    // First "d" and then "c" go to the front, which gives the order c, d, a, b. "c" lies at 0-5000
    // and "d" fades in from 4000. The name goes on until 5000 with its photo, and the heading over
    // both photos ends at 8000.
    for (const char* const name : {"d", "c"}) EXPECT_EQ(MoveSlide(task, session, SlideOf(name), 0), LResult::Done);
    EXPECT_EQ(GetTimeSpan(*find("Петя")), (MVTimeSpan{0, 5000}));
    EXPECT_EQ(GetTimeSpan(*find("глава")), (MVTimeSpan{0, 8000}));
}

TEST_F(SlideShow, AChapterMovesWithItsHeadingIfAllOfItIsSelected) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("слова"));
    Add<MVObjectText>("глава", 8000, 16'000);
    // The heading and both of its photos are selected, so the whole chapter is cut and half of the
    // show remains. Pasted at the front, the heading must again span both photos. It must not be
    // reduced to the first slide like a single caption.
    Select("глава, c, d");
    session.SetCurrentTime(8000);
    session.commands.Run(session, kCmdCut);
    EXPECT_EQ(Composition().duration, 8000);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("глава")), (MVTimeSpan{0, 8000})) << times();
    EXPECT_EQ(find("c")->GetStart(), 0);
}

TEST_F(SlideShow, AHeadingIsWholeAgainWhenItsPhotosWereCutAndPasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetTimeSpan(*find("титул"), 0, 8000);
    // The title covers a and b. Each pass takes the first slide to the end, which gives b, c, d, a
    // and then c, d, a, b. In between, the title is in two places, at both ends of the show. At
    // last, both parts are neighbours again and have to be one title.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(CutWholeSlide(task, session, 0), LResult::Done);
        session.SetCurrentTime(Composition().duration);
        session.commands.Run(session, kCmdPaste);
    }
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{8000, 16'000})) << times();
}

TEST_F(SlideShow, APastedPhotoFadesInOverTheLastOneThoughGroundsLieBehindIt) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    find("a")->duration = 5000;
    for (const char* const name : {"земля", "небо"}) {
        auto ground = std::make_unique<MVObjectShape>(name);
        ground->GetVertexPath().SetRectangle(-2, -2, 4, 4);
        SetTimeSpan(*ground, 4000, 8000);
        // Both grounds are large enough to hide everything behind them, and lie behind "b" but in
        // front of nothing that should be seen during its fade. A higher index is farther back. If
        // they got in front of "a" in the new film, they would hide its last 1000, over which "b"
        // fades in.
        Composition().InsertChild(Composition().IndexOfChild(*find("b")) + 1, std::move(ground));
    }
    const MVSerial film = Composition().Serial();
    AddComposition(session, MakeComposition(session.GetProject()));
    const MVSerial copy = Composition().Serial();
    for (const size_t slide : {0, 1}) {
        ChangeActiveComposition(session, film, "");
        CopyWholeSlide(session, slide);
        ChangeActiveComposition(session, copy, "");
        session.commands.Run(session, kCmdPaste);
    }
    for (const char* const name : {"земля", "небо"})
        EXPECT_GT(Composition().IndexOfChild(*find(name)), Composition().IndexOfChild(*find("a"))) << times();
}

TEST_F(SlideShow, AShowThatIsPastedBehindItselfLacksItsLogoOnTheSameSlides) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 3; ++i) AddPhoto();
    Composition().InsertChild(0, std::make_unique<MVObjectShape>("знак")).duration = Composition().duration;
    session.SetCurrentTime(0);
    // The sign is removed from the first slide only, as the current time is 0. Copying all and
    // pasting it at the end gives six slides. The counts 1, 2, 2 must repeat: the sign may not be
    // extended over the fourth slide, the copy of the one without it.
    DeleteObjects(session, {find("знак")->Serial()}, "");
    for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    std::vector<size_t> seen;
    for (const double start : starts()) seen.push_back(Composition().GetVisibleObjectsAt(std::llround(start)).size());
    EXPECT_THAT(seen, testing::ElementsAre(1, 2, 2, 1, 2, 2));
}

TEST_F(SlideShow, SongsOfAShowThatIsPastedBehindPhotosFollowEachOther) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    for (int i = 0; i < 10; ++i) AddPhoto();
    for (const int start : {0, 32'000}) {
        MVObject& song = Composition().AppendChild(MVAudioSource("/song.wav", 1000, 2, 32'000).CreateObject());
        // The second song would last 32,000 from 32,000 on, but is cut at the end of the ten
        // photos, at 50,000. In the other film, three photos come before the pasted ones. The
        // first song starts under these, at 0, and the second right after it, without a gap or an
        // overlap.
        SetTimeSpan(song, start, std::min(start + 32'000, 50'000));
        song.flags |= kIsSong;
    }
    for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
    AddComposition(session, MakeComposition(session.GetProject()));
    for (int i = 0; i < 3; ++i) AddPhoto();
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    std::vector<int64_t> songs;
    for (const MVObject& each : Composition().Objects()) {
        if (IsSound(each)) songs.push_back(each.GetStart());
    }
    EXPECT_THAT(songs, testing::UnorderedElementsAre(0, 32'000));
}

TEST_F(SlideShow, TheSongOfTheOnlyPhotoIsNotCopiedWithIt) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    AddPhoto();
    added_.push_back(MVAudioSource("/song.wav", 1000, 2, 60'000).CreateObject());
    // PlaceOnSlides is evaluated on the list that still owns the song, and works on the object
    // itself, which stays the same when its pointer is moved away. The song of 60,000 is music for
    // the show and not a part of the single photo, so a copy of the photo goes on with it.
    Composition().InsertChild(PlaceOnSlides(session.GetProject(), Composition(), added_), std::move(added_[0]));
    for (const int command : {kCmdSelectAll, kCmdCopy, kCmdPaste}) session.commands.Run(session, command);
    EXPECT_EQ(std::ranges::count_if(Composition().Objects(), IsSound), 1);
    EXPECT_EQ(starts(), (std::vector<double>{0, 5000}));
}

TEST_F(SlideShow, ASongIsPastedIntoAnotherFilmAsIfItWereDropped) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("песня"));
    added_.push_back(MVAudioSource("/песня.wav", 1000, 2, 90'000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    Composition().SelectObject(Composition().AppendChild(std::move(added_[0])));
    session.commands.Run(session, kCmdCopy);
    AddComposition(session, MakeComposition(session.GetProject()));
    for (int i = 0; i < 6; ++i) {
        const size_t place = PlaceNewPhoto();
        // The current time is set to each new photo, as if the user had just added it, and ends on
        // the sixth one. The song must begin at 0 nevertheless and be as long as the six photos,
        // 30,000 of its 90,000. The length that it had in the first film doesn't count.
        session.SetCurrentTime(Composition().InsertChild(place, std::move(added_[0])).GetStart());
    }
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("песня")), (MVTimeSpan{0, 30'000}));
}

TEST_F(SlideShow, ACaptionLastsAsLongAsAFilmThatIsPastedUnderIt) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetTimeSpan(*find("подпись"), 4500, 8000);
    added_.push_back(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 14'000).CreateObject());
    const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added_);
    Composition().SelectObject(Composition().InsertChild(place, std::move(added_[0])));
    session.commands.Run(session, kCmdCopy);
    // Now the caption holds the slide alone until the film of 14,000 is pasted there at 4000. It
    // lasted until the end of its slide, and so has to last until that of the film, 18,000, while
    // its start stays at 4500.
    DeleteObjects(session, {find("b")->Serial()}, "");
    session.SetCurrentTime(4000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("подпись")), (MVTimeSpan{4500, 18'000})) << times();
}

TEST_F(SlideShow, WordsFollowThoseOnTheSlideThatTheirPhotoFills) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* const photo : {"a", "d"}) {
        session.SetCurrentTime(find(photo)->GetStart());
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/a.wav", 1000, 1, 1500).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0])).SetName(std::string("голос ") + photo);
    }
    DeleteObjects(session, {find("a")->Serial()}, "");
    Composition().SelectObject(*find("d"));
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("d")->GetStart(), 0);
    EXPECT_EQ(find("голос a")->GetStart(), 0);
    // The slide of "a" still has its words from 0 to 1500 after its photo was deleted. The photo
    // "d" fills this slide and brings its own words, which have to wait for the others.
    EXPECT_EQ(find("голос d")->GetStart(), 1500);
}

TEST_F(SlideShow, APhotoFillsTheEmptySlideBehindItsOwn) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectText>("дата", 8000, 12'000);
    DeleteObjects(session, {find("c")->Serial()}, "");
    Composition().SelectObject(*find("b"));
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdCut);
    // Cutting "b" leaves a slide with a caption, directly in front of another one without a photo.
    // The current time chooses the latter. So the photo must not return to its own slide, and the
    // caption stays there at 4500.
    session.SetCurrentTime(8000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("b")->GetStart(), 8000);
    EXPECT_EQ(find("подпись")->GetStart(), 4500);
}

TEST_F(SlideShow, ACaptionEndsWithTheClipThatReplacesItsPhoto) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    SetTimeSpan(*find("подпись"), 4000, 8000);
    DeleteObjects(session, {find("b")->Serial()}, "");
    // The clip lasts 3000, and unlike a photo it can't be made longer to fill the slide of 4000.
    // So the slide is shortened: the caption ends at 7000 and "c" follows there.
    added_.push_back(MVVideoSource("/clip.mp4", LMediaVideoFormat(kPhoto), 3000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    MVObject& clip = Composition().InsertChild(2, std::move(added_[0]));
    Composition().SelectObject(clip);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(4000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("подпись 4000-7000 clip 4000-7000 "));
    EXPECT_EQ(find("c")->GetStart(), 7000);
}

TEST_F(SlideShow, ATitleOverSeveralPhotosStaysIfOneIsReplaced) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectShape>("дата", 1000, 11'000);
    DeleteObjects(session, {find("b")->Serial()}, "");  // its caption remains
    Composition().SelectObject(*find("d"));
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(4000);
    session.commands.Run(session, kCmdPaste);
    // The title may have been divided by the change, so the parts are added up. From 1000 to
    // 11,000, no time may be lost or gained when a copy of "d" fills the empty slide in the
    // middle.
    int64_t seen = 0;
    for (const MVObject& object : Composition().Objects())
        seen += object.GetName().starts_with("дата") ? object.duration : 0;
    EXPECT_EQ(seen, 10'000);
}

TEST_F(SlideShow, OnlyThePhotoThatReturnsFillsItsSlide) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // "a" lasts 7000, and nothing of it remains after the cut, while the slide of "b" is kept by
    // the caption. Both are pasted at the front: "a" with its own 7000 and "b" on the slide with
    // the caption, 7000-11,000. The length of that slide must not be applied to both.
    SetObjectDuration(session, find("a")->Serial(), 7000);
    Select("a, b");
    session.commands.Run(session, kCmdCut);
    EditInTimeline();
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    for (const char* object : {"a 0-7000", "b 7000-11000"}) EXPECT_THAT(times(), testing::HasSubstr(object));
}

TEST_F(SlideShow, SeveralPhotosReturnToTheirCaptions) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectShape>("дата", 8000, 12'000);
    const auto cutAndPaste = [&](const std::string& names) {
        Composition().currentTime = 4000;
        Select(names);
        session.commands.Run(session, kCmdCut);
        ++Composition().currentTime;
        session.commands.Run(session, kCmdPaste);
    };
    const auto getStarts = [&] {
        std::string text;
        for (const char* name : {"a", "b", "c", "d", "дата"}) text += FormatString("%d ", find(name)->GetStart());
        return text;
    };
    // Two slides have lost their photos and keep a caption or a title. Each photo has to find its
    // own one, so that the starts are the old ones.
    cutAndPaste("bc");
    EXPECT_EQ(getStarts(), "0 4000 8000 12000 8000 ") << "not both on one slide";
    UndoAll();
    // In these cases, a photo is cut together with something from a later slide. When the show is
    // shorter, a plain distance between the two could place the second thing behind the end, where
    // it would never be seen or heard.
    cutAndPaste("a, дата");
    EXPECT_LT(find("дата")->GetStart(), Composition().duration);
    UndoAll();
    cutAndPaste("ab, слова");
    EXPECT_LT(find("слова")->GetStart(), Composition().duration);
    UndoAll();
    cutAndPaste("c, песня");
    EXPECT_THAT(times(), testing::HasSubstr("песня 0-17000"));
}

TEST_F(SlideShow, ATitleStaysIfAllPhotosBehindItAreCut) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    const struct {
        const char* cut;
        int64_t start;
        const char* title;
    } cases[] = {{"c, d, слова", 9000, "дата 9000-15000"},
                 {"b, c", 5000, "дата 5000-11000"}};  // a caption and words stay on their slides, too
    for (const auto& [cut, start, title] : cases) {
        Add<MVObjectShape>("дата", start, start + 6000);
        session.SetCurrentTime(start);
        Select(cut);
        session.commands.Run(session, kCmdCut);
        // The title begins and ends within slides: 1000 after the start of the first one and 1000
        // before the end of the other. After the cut it keeps these slides in being, so that the
        // photos can return behind it.
        EXPECT_THAT(times(), testing::HasSubstr(title));
        session.commands.Run(session, kCmdPaste);
        for (const char* each : {title, "b 4000-8000", "c 8000-12000", "d 12000-16000"})
            EXPECT_THAT(times(), testing::HasSubstr(each));
        // Anchor keys serve to mark slides that have no photo. Once the photos are back, these
        // mark the slides themselves, and no such key may remain on the title.
        EXPECT_FALSE(find("дата")->GetTransform().GetAnchor().HasKeys()) << "its slides have photos again";
        UndoAll();
        Composition().DeleteObject(*find("дата"));
    }
}

TEST_F(SlideShow, ATitleStaysWholeIfThePhotosBehindItReturnLater) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* name : {"подпись", "слова"}) Composition().DeleteObject(*find(name));
    Add<MVObjectShape>("дата", 4000, 12'000);
    Select("b, c");
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdCut);
    // After another edit, the two photos are pasted and not just restored. They have to return
    // behind the title, which may be neither divided between them nor made longer than its 8000.
    EditInTimeline();
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("дата")->duration, 8000);
}

TEST_F(SlideShow, CopiesOnASlideForgetWhereTheyWere) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Add<MVObjectShape>("дата", 12'500, 14'000);
    for (const std::string name : {"дата", "d"}) {
        Select("дата, " + name);
        session.commands.Run(session, kCmdCopy);
        session.commands.Run(session, kCmdPaste);
        for (const MVObject& object : Composition().Objects())
            EXPECT_EQ(object.flags & ~kHasPoses, 0U) << object.GetName();
    }
}

TEST_F(SlideShow, TitleAndMusicGoOnIfAllOfItIsPasted) {
    session.showsStoryboard = true;
    SetTimeSpan(*find("песня"), 0, 13'000);
    // The second song has 60,000 but is heard for the last 3000 of the show only. When all is
    // pasted behind, it goes on over the copies. There must not be a second one.
    MVObject& last = Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    SetTimeSpan(last, 13'000, 16'000);
    Composition().SelectObjects([](const MVObject&) { return true; });
    session.GetClipboard().Copy(&Composition());
    session.GetClipboard().Paste(&Composition());
    EXPECT_EQ(std::ranges::count(Composition().ListObjects(), "вторая", &MVObject::GetName), 1);
    session.Undo();
    Composition().DeleteObject(*find("вторая"));
    SetTimeSpan(*find("песня"), 0, 16'000);

    Composition().SelectObjects([](const MVObject&) { return true; });
    session.GetClipboard().Copy(&Composition());
    session.GetClipboard().Paste(&Composition());
    const std::vector<MVObject*> objects = Composition().ListObjects();
    EXPECT_EQ(std::ranges::count(objects, "слова", &MVObject::GetName), 2);
    for (const char* name : {"титул", "песня"}) EXPECT_EQ(std::ranges::count(objects, name, &MVObject::GetName), 1);
    // The doubled show lasts 32,000 and the title covers all of it. The song can't do the same:
    // its source ends after 17,000. The words belong to a photo and are therefore there twice.
    EXPECT_EQ(find("титул")->GetEnd(), 32'000);
    EXPECT_EQ(find("песня")->GetEnd(), 17'000);

    session.Undo();
    // The clipboard still has the title and the song of four photos, while the show has three now.
    // The lengths no longer agree, but both must be recognized all the same.
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    session.GetClipboard().Paste(&Composition());
    for (const char* name : {"титул", "песня"}) {
        EXPECT_EQ(std::ranges::count(Composition().ListObjects(), name, &MVObject::GetName), 1) << "in a shorter show";
    }

    UndoAll();
    Composition().DeleteObject(*find("песня"));
    Composition().AppendChild(MVAudioSource("/песня.wav", 1000, 1, 17'000).CreateObject());
    session.GetClipboard().Paste(&Composition());
    EXPECT_EQ(std::ranges::count(Composition().ListObjects(), "песня", &MVObject::GetName), 2) << "it is another one";
}

TEST_F(SlideShow, TitleAndMusicAreNotDoubledIfAllOfItIsPastedTwice) {
    session.showsStoryboard = true;
    Composition().SelectObjects([](const MVObject&) { return true; });
    session.GetClipboard().Copy(&Composition());
    // The first paste comes into an empty composition and creates the title and the song. The
    // second one has to find these, although they are copies and not the objects that were copied.
    Composition().RemoveChildren();
    for (int i = 0; i < 2; ++i) session.GetClipboard().Paste(&Composition());
    for (const char* name : {"титул", "песня"}) {
        EXPECT_EQ(std::ranges::count(Composition().ListObjects(), name, &MVObject::GetName), 1);
    }
}

TEST_F(SlideShow, PhotosArePastedIntoAnotherShow) {
    session.showsStoryboard = true;
    Composition().SelectObject(*find("c"));
    session.GetClipboard().Copy(&Composition());
    AddActiveComposition(session.GetProject(), std::make_unique<MVSourceComposition>("", LAspectRatio{16, 9}, 30'000));
    session.SetCurrentTime(9000);
    for (int i = 0; i < 2; ++i) session.GetClipboard().Paste(&Composition());
    // The later copy has come in front of the one that is shown, or behind it, but in the list the
    // photo at 4000 comes first. Neither leaves a gap, and the length of 30,000 that the empty
    // composition had is replaced by that of the two photos.
    EXPECT_EQ(times(), "c 4000-8000 c 0-4000 ");
    EXPECT_EQ(Composition().duration, 8000);
}

// With the title that lies over all photos, and without their music
TEST_F(SlideShow, AWholeSlideIsPastedIntoAnotherComposition) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    const MVSerial first = Composition().Serial();
    for (const bool isCut : {false, true}) {
        isCut ? void(CutWholeSlide(task, session, SlideOf("c"))) : CopyWholeSlide(session, SlideOf("c"));
        AddComposition(session, MakeComposition(session.GetProject()));
        for (int i = 0; i < 2; ++i) session.commands.Run(session, kCmdPaste);
        // The words last 600 longer than the photo, so each slide gets 4600 in this film: the
        // photos end with their words instead of being 4000 long. The title is there once over
        // both, while the music has not come along.
        EXPECT_EQ(times(), "титул 0-9200 c 4600-9200 слова 4600-9200 c 0-4600 слова 0-4600 ");
        EXPECT_EQ(Composition().duration, 9200) << "until the words end";
        ChangeActiveComposition(session, first, "");
    }
}

// With a key, it would begin a slide when the photo fades in.
TEST_F(SlideShow, AHeadingOfDrawnSlidesBecomesACaptionOnAPhoto) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = kNewDuration;
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectText>("титул"));
    }
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    // Two drawn slides have made the title a heading with keys, one for every slide. The copy is
    // for a photo, which needs no such marks. A key that were left would divide its slide.
    for (const char* const name : {"a", "b"}) AddPhoto().SetName(name);
    session.SetCurrentTime(0);
    Select("титул");
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(find("b")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_FALSE(HasSlideKeys(*Composition().GetSelectedObjects().at(0)));
}

TEST_F(SlideShow, ACopyOfTheShowKnowsTheTitleOnSlidesOfTheOriginal) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    const MVSerial first = Composition().Serial();
    for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
    AddComposition(session, MakeComposition(session.GetProject()));
    const MVSerial second = Composition().Serial();
    // The second composition got its title by pasting, so it isn't the object of the first one.
    // When a single slide comes from the first one later, the two titles must still be known as
    // the same.
    session.commands.Run(session, kCmdPaste);
    ChangeActiveComposition(session, first);
    CopyWholeSlide(session, SlideOf("a"));
    ChangeActiveComposition(session, second);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(std::ranges::count(Composition().ListObjects(), "титул", &MVObject::GetName), 1) << times();
}

TEST_F(SlideShow, APhotoFromAnotherFilmGetsTheLogoThoughTheClosingTitleLacksIt) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The title ends at 12,000, before "d". A photo of 5000 from another film is pasted at 6000,
    // on the slide of "b", in the middle of those that have the title. It gets the title too,
    // which now lasts until 17,000.
    find("титул")->duration = 12'000;
    const MVSerial film = Composition().Serial();
    AddComposition(session, MakeComposition(session.GetProject()));
    AddPhoto().SetName("e");
    AddPhoto();
    CopyWholeSlide(session, 0);
    ChangeActiveComposition(session, film);
    session.SetCurrentTime(find("b")->GetStart() + 2000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, 17'000})) << times();
}

TEST_F(SlideShow, WhatIsCopiedTogetherWithAPhotoComesOntoThatAlone) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    session.SetCurrentTime(find("c")->GetStart() + 1);
    // Title and photo were selected together, so they belong together when they are pasted. The
    // new film already has two photos, and the title must not cover these, only the slide that it
    // came with.
    Select("титул, c");
    session.commands.Run(session, kCmdCopy);
    AddComposition(session, MakeComposition(session.GetProject()));
    for (int i = 0; i < 2; ++i) AddPhoto();
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("титул")), GetTimeSpan(*find("c"))) << times();
}

TEST_F(SlideShow, ADrawnSlideFromAnotherFilmGetsTheLogoOfThisOne) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    const MVSerial film = Composition().Serial();
    for (const bool hasLogo : {false, true}) {  // in another version, also one of its own
        CopyComposition(session);
        // In the first pass, the other film has no title, and the drawn key comes alone. In the
        // second one, it brings a title of its own. Both times the title of this film has to lie
        // over the new slide and the whole show, and no "титул 1" may remain.
        if (!hasLogo) Composition().DeleteObject(*find("титул"));
        Add<MVObjectShape>("ключ", 16'000, 20'000);
        for (const double time : {0, 1000}) find("ключ")->GetTransform().GetRotation().SetKeyAtTime(time, time);
        Composition().duration = 20'000;
        if (hasLogo) find("титул")->duration = 20'000;
        CopyWholeSlide(session, SlideOf("ключ"));
        ChangeActiveComposition(session, film);
        session.SetCurrentTime(find("c")->GetStart() + 1);
        session.commands.Run(session, kCmdPaste);
        EXPECT_GT(find("c")->GetStart(), find("ключ")->GetStart()) << times();
        const auto end = static_cast<double>(Composition().duration);
        EXPECT_EQ(GetTimeSpan(*find("титул")), (MVTimeSpan{0, end})) << times();
        EXPECT_FALSE(find("титул 1")) << times();
        session.Undo();
    }
}

TEST_F(SlideShow, ALogoGoesOnOverACutSlideThatReturnsBeforeAnotherCaption) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    SetTimeSpan(*find("титул"), 8000, 16'000);
    for (const char* const name : {"c", "d"}) {  // crossfades
        MVObject& photo = *find(name);
        // Each of the last two photos starts 1000 earlier and fades in over the one before. So "c"
        // lies at 7000-12,000 and "d" from 11,000 on.
        SetTimeSpan(photo, photo.GetStart() - 1000, photo.GetEnd());
        for (int i = 0; i < 2; ++i) photo.GetTransform().GetOpacity().SetKeyAtTime(i, 1000 * i);
    }
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("d")), LResult::Done);
    EditInTimeline();
    Add<MVObjectText>("имя", 7000, 11'000);
    session.SetCurrentTime(find("c")->GetStart() + 2000);
    session.commands.Run(session, kCmdPaste);
    // The name on "c" doesn't belong to the pasted slide, and the title may be divided there. What
    // counts is that its parts join: one ends at 12,000 and the next begins at 12,000, so that the
    // logo doesn't blink.
    for (const char* const part : {"титул 7000-12000", "титул 12000-"}) EXPECT_THAT(times(), testing::HasSubstr(part));
}

TEST_F(SlideShow, ATextIsPastedToTheTimeThatItHadOnItsSlide) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Add<MVObjectText>("один", 3000, 4000);
    Select("один");
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(12'000);
    session.commands.Run(session, kCmdPaste);
    // The text covered the last 1000 of its slide, and does so on the other one. As it can't be
    // seen at the start of that slide, the current time moves from 12,000 to 15,000.
    EXPECT_THAT(times(), testing::HasSubstr("один 15000-16000"));
    EXPECT_EQ(Composition().currentTime, 15'000) << "it is shown";
}

// Its end was cut off in the timeline, which has left a gap. That isn't pasted.
TEST_F(SlideShow, TheCaptionOfAShortenedPhotoEndsWithItsCopy) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    find("d")->duration = 3000;
    Composition().duration = 20'000;
    Add<MVObjectText>("текст", 12'000, 16'000);
    // The photo ends at 15,000 and the text at 16,000, where the next picture begins, so for 1000
    // the text stands alone. On the copied slide, the photo's 3000 count, and the text must not
    // stand out behind it.
    Composition().InsertChild(0, MVImageSource("/e.png", kPhoto).CreateObject()).origin = 16'000;
    CopyWholeSlide(session, SlideOf("d"));
    EditInTimeline();
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("d 0-3000"));
    EXPECT_THAT(times(), testing::HasSubstr("текст 0-3000"));
}

TEST_F(SlideShow, APhotoIsPastedBeforeTheOpeningWithTheLogoOfAllPhotos) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("a"));
    Add<MVObjectText>("Начало", 0, 4000);
    find("Начало")->GetTransform().GetAnchor().AddKeyAtTime(0);
    SetTimeSpan(*find("титул"), 4000, 16'000);
    CopyWholeSlide(session, SlideOf("c"));
    // A photo is pasted in front of the opening, which itself has no logo. The title is therefore
    // needed in two parts: on the new photo at 0-4000, and on the old ones, which have moved by
    // 4000 to 8000-20,000. The opening between them stays without it.
    EditInTimeline();
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("титул 0-4000")) << "and not on the opening";
    EXPECT_THAT(times(), testing::HasSubstr("титул 8000-20000"));
}

TEST_F(SlideShow, ASpeechBeginsAgainWithItsSlideOnlyInFrontOfTheNextOne) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The speech begins with "a" but lasts 11,000, until far into the third slide. After the cut
    // it stays in the show. If the slide returns to the front, both begin at 0. If it is pasted in
    // front of "d", the photo goes to 8000, but the speech stays at 0 for the photos that are
    // under it.
    MVObject& speech = Composition().AppendChild(MVAudioSource("/речь.wav", 1000, 1, 11'000).CreateObject());
    speech.flags |= kIsWords;
    for (const char* const name : {"слова", "песня"}) Composition().DeleteObject(*find(name));
    for (const char* const next : {"b", "d"}) {
        EXPECT_EQ(CutWholeSlide(task, session, SlideOf("a")), LResult::Done);
        EditInTimeline();
        session.SetCurrentTime(find(next)->GetStart());
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(find("речь")->GetStart(), 0) << times();
        EXPECT_EQ(find("a")->GetStart(), *next == 'b' ? 0 : 8000);
        EXPECT_EQ(std::ranges::count_if(Composition().Objects(), IsSound), 1);
        UndoAll();
    }
}

TEST_F(SlideShow, ASlideIsPastedInThePlaceOfTheLastOneThatWasDeleted) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (const bool isClicked : {false, true}) {
        CopyWholeSlide(session, SlideOf("a"));
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("d")), LResult::Done);
        // Without a click, the current time is where the deleted last slide was, and the copy
        // takes its place at 12,000. A click on the slide that is now the last means something
        // else: the copy comes in front of that, at 8000.
        if (isClicked) session.SetCurrentTime(find("c")->GetStart());
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(Composition().currentTime, isClicked ? 8000 : 12'000) << times();
        UndoAll();
    }
}

TEST_F(SlideShow, SlidesThatAreFetchedOneByOneKeepTheirOrder) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    const MVSerial first = Composition().Serial();
    AddComposition(session, MakeComposition(session.GetProject()));
    const MVSerial second = Composition().Serial();
    for (const char* name : {"a", "b", "d"}) {
        ChangeActiveComposition(session, first);
        *name == 'b' ? CopyWholeSlide(session, SlideOf(name)) : void(CutWholeSlide(task, session, SlideOf(name)));
        ChangeActiveComposition(session, second);
        // The current time isn't set here. What is fetched has to come behind what was pasted just
        // before, as users expect who collect slides one at a time. One of them is copied instead
        // of cut, which must make no difference.
        session.commands.Run(session, kCmdPaste);
    }
    const auto order = [&] {
        std::vector<MVObject*> photos{find("a"), find("b"), find("d")};
        return std::ranges::is_sorted(photos, {}, &MVObject::GetStart);
    };
    EXPECT_TRUE(order()) << times();
    // Later ones come in front of the slide that the user clicks, also if that is still shown.
    for (const char* next : {"d", "b"}) {
        ChangeActiveComposition(session, first);
        CopyWholeSlide(session, SlideOf("c"));
        ChangeActiveComposition(session, second);
        // The click is made explicitly, even on a slide that is shown already. From then on, the
        // pasted slide has to come in front of that one, and not behind the last pasted one.
        GoToTime(session, find(next)->GetStart());
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(find("c")->GetEnd(), find(next)->GetStart()) << times();
        EXPECT_TRUE(order()) << times();
        session.Undo();
    }
}

TEST_F(SlidesTest, AFigureIsPastedWithItsPoseThoughAPhotoIsBehindOthers) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        // The figure is 0.1 farther on each slide, so the row of places shows the order of the
        // slides. The photo lies behind the last two of them. The second slide is cut and pasted
        // at its old place, and must keep its 0.1 and leave the others as they are.
        position(0).SetKeyAtTime({0.1 * i, 0}, 1000 * i);
    }
    SetTimeSpan(Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject()), 2000, 4000);
    EXPECT_EQ(CutWholeSlide(task, session, 1), LResult::Done);
    EditInTimeline();
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdPaste);
    std::string places;
    for (int64_t time = 0; time < Composition().duration; time += 1000) {
        for (const MVObject* const object : Composition().GetVisibleObjectsAt(time)) {
            if (object->GetName().starts_with("левый"))
                places += FormatString("%.1f ", object->LocalToWorld({}, object->GetLocalTime(time)).x);
        }
    }
    EXPECT_EQ(places, "0.0 0.1 0.2 0.3 ");
}

TEST_F(SlidesTest, AFigureFromTheTimelineMakesNoSlidesWhereItIsPasted) {
    session.commands.Add(ListEditCommands());
    for (int i = 0; i < 4; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Composition().SelectObject(Object(0));
    // In the timeline, the figure is copied as a whole, with its keys for four slides. The
    // storyboard puts it onto the first slide. If those keys were kept as marks, they would divide
    // this slide or others.
    session.commands.Run(session, kCmdCopy);
    session.showsStoryboard = true;
    const std::vector<double> before = starts();
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(starts(), before);
}

TEST_F(SlideShow, ACaptionThatFadesInLateDoesSoOnAShorterSlideToo) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* const name : {"слова", "подпись"}) Composition().DeleteObject(*find(name));
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("c"), 2000), LResult::Done);
    const size_t count = starts().size();
    for (const std::vector<double>& times : {std::vector<double>{500, 2400}, {1000, 3000}, {0, 1800, 3000, 4000}}) {
        Add<MVObjectText>("надпись", 0, 4000);
        MVNumberParameter& opacity = find("надпись")->GetTransform().GetOpacity();
        // The keys with index 1 and 2 have the opacity 1, the others 0. So the first two captions
        // fade in late, by 500-2400 or 1000-3000, and the third one also fades out, from 3000 to
        // 4000.
        for (size_t i = 0; i < times.size(); ++i) opacity.SetKeyAtTime(i == 1 || i == 2, times[i]);
        Select("надпись");
        session.commands.Run(session, kCmdCopy);
        Composition().DeleteObject(*find("надпись"));
        session.SetCurrentTime(find("c")->GetStart());
        session.commands.Run(session, kCmdPaste);
        const auto keys = find("надпись")->GetTransform().GetOpacity().Keys();
        // The slide of "c" lasts 2000 and the caption 4000, so its keys have to move together. At
        // least 500 must remain between neighbours, or a fade would turn into a jump. The last one
        // may not lie behind the end of the slide.
        for (size_t i = 1; i < keys.size(); ++i) EXPECT_GE(keys[i].time, keys[i - 1].time + 500);
        EXPECT_LE(keys.back().time, 2000);
        Composition().DeleteObject(*find("надпись"));
        EXPECT_EQ(starts().size(), count);
    }
}

TEST_F(SlideShow, ANestedCompositionLastsAsLongAsTheSlideOntoWhichItIsPasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    auto& compositions = session.GetProject().compositions;
    // The nested composition has 30,000 to show, so a longer slide can be filled. The badge
    // covered its slide of 4000 completely and has to cover the one of 8000 too.
    auto& nested = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 30'000, 30));
    MVObject& badge = Composition().InsertChild(0, std::make_unique<MVObjectComposition>(&nested));
    badge.GetTransform().GetScale().constant = {0.2, 0.2};
    badge.duration = 4000;
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 8000), LResult::Done);
    Composition().SelectObject(badge);
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(find("d")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().GetSelectedObjects().at(0)->duration, 8000) << times();
}

TEST_F(SlideShow, APartOfAFilmIsPastedIntoAnEmptyComposition) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    Composition().duration = 8000;
    Add<MVObjectText>("титр", 1000, 5000);
    // The keys lie at 0, 1333, 2667 and 4000 with the values 0, 1, 1 and 0, which is a fade in and
    // out within the title's 1000-5000. They divide the film behind it into several slides, of
    // which one is copied. The film itself has to be in that part.
    for (int i = 0; i < 4; ++i) find("титр")->GetTransform().GetOpacity().SetKeyAtTime(i % 3 > 0, 4000.0 / 3 * i);
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 8000).CreateObject()).SetName("f");
    CopyWholeSlide(session, 1);
    Composition().RemoveChildren();
    session.commands.Run(session, kCmdPaste);
    EXPECT_TRUE(find("f")) << times();
}

TEST_F(SlideShow, AGroupFromTheTimelineIsPastedOntoOneSlide) {
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("титул"));
    Add<MVObjectNull>("группа", 0, 30'000);
    Add<MVObjectShape>("ракета", 0, 30'000);
    find("ракета")->GetTransform().LinkParent(&find("группа")->GetTransform());
    Composition().AppendChild(MVAudioSource("/звук.wav", 1000, 2, 2000).CreateObject());
    // The group has no end of its own, as it lasts 30,000 in the timeline, much longer than any
    // slide. In the storyboard, it gets the slide that is shown. The sound of 2000 is pasted along
    // with it and also begins at 12,000, not where it was.
    Select("группа, ракета, звук");
    session.commands.Run(session, kCmdCopy);
    DeleteSelectedObjects(session, "");
    session.showsStoryboard = true;
    session.SetCurrentTime(12'000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("группа")->GetStart(), 12'000);
    EXPECT_EQ(GetTimeSpan(*find("ракета")), (MVTimeSpan{12'000, 16'000}));
    EXPECT_EQ(find("звук")->GetStart(), 12'000);
}

TEST_F(SlideShow, AGroupFromAnotherFilmComesAndGoesOnTheSlideWhereItIsPasted) {
    session.commands.Add(ListEditCommands());
    const MVSerial film = Composition().Serial();
    AddComposition(session, MakeComposition(session.GetProject()));
    Composition().duration = 20'000;
    Add<MVObjectShape>("карусель", 0, 20'000);
    Add<MVObjectShape>("утро", 0, 10'000);
    Add<MVObjectShape>("вечер", 10'000, 20'000);
    // The rotation key lies 5000 after the start of the evening, halfway through it. The whole
    // group of 20,000 is reduced to a slide of 4000, a fifth. So morning and evening get 2000
    // each, and the key moves to 1000.
    find("вечер")->GetTransform().GetRotation().SetKeyAtTime(1, 5000);
    Select("карусель, утро, вечер");
    session.commands.Run(session, kCmdCopy);
    session.GetProject().activeComposition = film;
    session.showsStoryboard = true;
    session.SetCurrentTime(12'000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("карусель")), (MVTimeSpan{12'000, 16'000}));
    EXPECT_EQ(GetTimeSpan(*find("утро")), (MVTimeSpan{12'000, 14'000}));
    EXPECT_EQ(GetTimeSpan(*find("вечер")), (MVTimeSpan{14'000, 16'000}));
    EXPECT_EQ(find("вечер")->GetTransform().GetRotation().Keys()[0].time, 1000);
}

TEST_F(SlideShow, ARibbonFromAnotherFilmRollsUpAtTheEndOfItsSlide) {
    session.commands.Add(ListEditCommands());
    const MVSerial film = Composition().Serial();
    AddComposition(session, MakeComposition(session.GetProject()));
    Composition().duration = 3000;
    Add<MVObjectShape>("лента", 0, 3000);
    As<MVObjectShape>(find("лента"))->GetVertexPath().SetRectangle(-0.2, 0, 0.4, 0.1);
    MVPointParameter& size = find("лента")->GetTransform().GetScale();
    size.SetKeyAtTime({1, 1}, 2500);
    size.SetKeyAtTime({1, 0.03}, 2960);
    Select("лента");
    session.commands.Run(session, kCmdCopy);
    session.GetProject().activeComposition = film;
    session.showsStoryboard = true;
    session.SetCurrentTime(12'000);
    session.commands.Run(session, kCmdPaste);
    // The ribbon lasted 3000 and gets a slide of 4000. Its keys were 500 and 40 before the end,
    // and that is kept: 3500 and 3960. If they stayed at 2500 and 2960, it would be gone for the
    // last second.
    EXPECT_THAT(find("лента")->GetTransform().GetScale().CopyKeyTimes(), ElementsAre(3500, 3960));
}

TEST_F(SlideShow, ACaptionFromAnotherFilmKeepsItsDistanceFromTheStartOfItsSlide) {
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("титул"));
    Add<MVObjectText>("имя", 13'000, 15'000);  // on the last slide
    const MVSerial film = Composition().Serial();
    for (const bool isStoryboard : {false, true}) {
        session.GetProject().activeComposition = film;
        session.showsStoryboard = isStoryboard;
        session.SetCurrentTime(14'000);
        Select("имя");
        session.commands.Run(session, kCmdCopy);
        AddComposition(session, MakeComposition(session.GetProject()));  // of 5 s
        session.showsStoryboard = true;
        AddPhoto();
        session.SetCurrentTime(100);
        session.commands.Run(session, kCmdPaste);
        // The name came 1000 after the start of its slide at 12,000 and lasted 2000. This distance
        // counts in the new film too, whether the copy was made in the timeline or in the
        // storyboard. The current time of 100 merely chooses the slide.
        EXPECT_EQ(GetTimeSpan(*find("имя")), (MVTimeSpan{1000, 3000}));
    }
}

TEST_F(SlideShow, AnOpeningIsCopiedWithoutATitleThatBeginsWithThePhotos) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    TellTale(2);
    PlaceNewPhoto();
    Composition().InsertChild(0, std::move(added_[0]));
    // The title begins at 2000 with the first photo and lies over all of them. The first scene
    // ends long before, so the title must not come along as something that covers the whole show.
    Add<MVObjectText>("титул", 2000, Composition().duration);
    CopyWholeSlide(session, 0);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), "лиса 0-1000 ");
}

TEST_F(SlideShow, AnOpeningIsCopiedWithAPhotoThatFadesInOverIt) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Add<MVObjectText>("титул", 0, 5000);
    Composition().duration = 5000;
    AddPhoto().SetName("b");
    // The photo starts at 4000, while the opening lasts until 5000, and its opacity rises during
    // that second. Copying all of it must keep this overlap: the photo may not be moved behind the
    // title.
    SetTimeSpan(*find("b"), 4000, 10'000);
    opacity().SetKeyAtTime(0, 0);
    opacity().SetKeyAtTime(1, 1000);
    const std::string before = times();
    Composition().SelectObjects([](const MVObject&) { return true; });
    session.commands.Run(session, kCmdCopy);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, AnOpeningStaysWithoutTheLogoOfThePhotosWhenItIsPastedBeforeThem) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Add<MVObjectText>("начало", 0, 5000);
    Composition().duration = 5000;
    for (const char* name : {"a", "b"}) AddPhoto().SetName(name);
    // The sign lies over the two photos only, from 5000 to 15,000. The opening is pasted back in
    // front of them at 0. It must not get the sign, which has to begin at 5000 again.
    SetTimeSpan(Composition().InsertChild(0, std::make_unique<MVObjectShape>("знак")), 5000, 15'000);
    CopyWholeSlide(session, 0);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, 0, 5000), LResult::Done);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("знак 5000-15000 "));
}

TEST_F(SlideShow, TheFirstPhotoOfANewFilmIsNoBackgroundThoughItIsPastedWithLongWords) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Add<MVObjectShape>("полоса", 8000, 12'000);
    CopyWholeSlide(session, SlideOf("c"));
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    // The words last longer than the photo, and the photo is the only one in its new film, so it
    // covers all of it like a background would. A background would be stretched over a doubled
    // slide. That there is a "c 1" shows that it was doubled as a photo.
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_TRUE(find("c 1")) << times();
}

TEST_F(SlideShow, TheTitleOfALongerFilmStaysWithItsPhotosElsewhere) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().SelectObjects([](const MVObject& object) { return !IsSound(object); });
    session.commands.Run(session, kCmdCopy);
    AddComposition(session, MakeComposition(session.GetProject()));
    for (const char* name : {"x", "y"}) AddPhoto().SetName(name);
    // The photos are pasted between two others. The title has covered the whole first film and
    // comes with its photos, but it must stay with them, from the start of "a" to the end of "d",
    // without reaching over "x" or "y".
    session.SetCurrentTime(find("y")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("титул")->GetStart(), find("a")->GetStart()) << times();
    EXPECT_EQ(find("титул")->GetEnd(), find("d")->GetEnd()) << times();
}

TEST_F(SlideShow, APhotoWithoutTheTitleReturnsWithoutItAfterAnotherEdit) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The title begins at 4000, so the first photo has none. Another slide gets a new length after
    // the cut, which prevents a plain return. The photo is inserted at 0, and the title has to
    // start right behind it and not be pulled to the front.
    SetTimeSpan(*find("титул"), 4000, 16'000);
    EXPECT_EQ(CutWholeSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 5000), LResult::Done);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("титул")->GetStart(), find("a")->GetEnd()) << times();
}

TEST_F(SlideShow, SentencesThatOutlastTheirPhotoStillFollowEachOtherInACopyOfTheShow) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    MVObject& next = Composition().AppendChild(MVAudioSource("/дальше.wav", 1000, 1, 2000).CreateObject());
    next.origin = find("слова")->GetEnd();
    // The second sentence is marked as following the first, which ends at 12,600, when the next
    // photo is already shown. Copied by slides alone, they would belong to "c" and "d", and could
    // overlap or get a gap. They have to touch in the copy as well.
    next.flags |= kIsWords | kFollowsWords;
    find("слова")->flags |= kIsWords;
    Composition().SelectObjects([](const MVObject&) { return true; });
    session.commands.Run(session, kCmdCopy);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("дальше")->GetStart(), find("слова")->GetEnd()) << times();
}

TEST_F(SlideShow, APhotoThatIsPastedBehindTheLastFilmFadesInOverItsEnd) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    find("a")->duration = 5000;  // while "b" fades in
    CopyWholeSlide(session, SlideOf("b"));
    Composition().RemoveChildren();
    Composition().duration = 0;
    added_.push_back(MVVideoSource("/film.mp4", LMediaVideoFormat(kPhoto), 7000).CreateObject());
    PlaceOnSlides(session.GetProject(), Composition(), added_);
    Composition().AppendChild(std::move(added_[0])).SetName("f");
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    // The film has 7000 to show and can't go on while the photo fades in. So the photo has to
    // start earlier, at 6000, and fades in over the last 1000 of the film. In front of another
    // photo, that one would be made longer instead.
    EXPECT_EQ(find("f")->GetEnd(), 7000) << times();
    EXPECT_EQ(find("b")->GetStart(), 6000) << times();
}

TEST_F(SlideShow, WordsThatGoOnOverTheNextPhotoAreMovedThereByCutAndPaste) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The words last from 8000 to 12,600 and so are heard for 600 on the slide of "d" already.
    // That must not count as being there: cut and pasted on "d", they begin with it at 12,000.
    find("слова")->flags |= kIsWords;  // for "c", and longer
    Select("слова");
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(find("d")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("слова")->GetStart(), find("d")->GetStart()) << times();
}

TEST_F(SlideShow, PhotosWithCaptionsArePastedBesideSlidesThatHaveLostTheirs) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (const char* name : {"c", "d"}) {  // a price list in their place
        const MVTimeSpan span = GetTimeSpan(*find(name));
        Add<MVObjectText>("цены", static_cast<int64_t>(span.start), static_cast<int64_t>(span.end));
    }
    Select("a, b, подпись");
    session.commands.Run(session, kCmdCopy);
    DeleteObjects(session, {find("c")->Serial(), find("d")->Serial()}, "");
    session.SetCurrentTime(8000);
    // Measured after the deletion and before the paste. The two slides with prices have no photo
    // and would offer themselves to be filled. The pasted photos bring a caption of their own,
    // however, and therefore get two new slides of 4000.
    const int64_t before = Composition().duration;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().duration, before + 8000) << times();
}

TEST_F(SlideShow, APoseOnTheFirstPhotoReturnsToItsPlace) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    AddTwoPoses(*find("подпись"), 0);
    const std::string before = times();
    // The slide with the poses is the first one. It is pasted at the start of the show and then at
    // 2000, which lies on what has moved up there. Either way it returns to its place, and the
    // current time stays as it was set.
    for (const int64_t time : {0, 2000}) {
        EXPECT_EQ(CutWholeSlide(task, session, 0), LResult::Done);
        session.SetCurrentTime(time);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(times(), before);
        EXPECT_EQ(Composition().currentTime, time);
        session.Undo();
        session.Undo();
    }
}

// Where the last photo ends, the End key stops.
TEST_F(SlideShow, ASlideIsPastedBehindAPhotoThatEndsBeforeTheShow) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    find("d")->duration = 3000;
    for (const bool isEdited : {false, true}) {
        CopyWholeSlide(session, SlideOf("a"));
        if (isEdited) EditInTimeline();
        // The last photo ends at 15,000, but the show only at 16,000. This time lies behind all
        // photos, so the slide is wanted behind the last one. It must start at 15,000 without the
        // gap, and "d" may not move.
        session.SetCurrentTime(15'000);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(find("d")->GetStart(), 12'000) << isEdited;
        EXPECT_EQ(Composition().GetVisibleObjectsAt(15'000)[0]->GetName()[0], 'a') << isEdited;
        session.Undo();
    }
}

TEST_F(SlideShow, TheLastPhotoReturnsToTheEndThoughItFadesIn) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    MVNumberParameter& opacity = find("d")->GetTransform().GetOpacity();
    // The keys make "d" fade in for 1000 at its start, which divides it into a part with the fade
    // and one without. It is cut as a whole and has to come back to the end, and not in front of
    // the slide that is shown then.
    for (const int value : {0, 1}) opacity.SetKeyAtTime(value, 1000 * value);
    const std::string before = times();
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("d")), LResult::Done);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before);
}

TEST_F(SlidesTest, TheOnlyOneIsCutWithItsWords) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    {
        MVEdit edit(session, "");
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/a.wav", 1000, 1, 2000).CreateObject()};
        words[0]->SetName("слова");
        // The words of 2000 are longer than the drawn slide of 1000, which is made as long as they
        // are. Though it is the only slide, cutting must put the figures and the words into the
        // clipboard. Both then last from 0 to 2000 in the new composition.
        PlaceOnSlides(edit.ChangeProject(), Composition(), words);
        Composition().AppendChild(std::move(words[0]));
    }
    EXPECT_EQ(CutWholeSlide(task, session, 0), LResult::Done);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), "левый 0-2000 правый 0-2000 слова 0-2000 ");
}

TEST_F(SlideShow, AnotherSlideIsPastedThoughUndoHasCutTheFirstOneAgain) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("a")), LResult::Done);
    session.commands.Run(session, kCmdPaste);
    CopyWholeSlide(session, SlideOf("d"));
    // This undoes the paste of "a", so that this slide counts as cut again. But "d" was copied
    // since then, and that is what the next command has to paste: it lands at 0, and the show is
    // 12,000 + 4000 long.
    session.Undo();
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("d")->GetStart(), 0);
    EXPECT_EQ(Composition().duration, 16'000);
}

TEST_F(SlidesTest, AnAnswerThatComesLaterDividesNoSlideWhereItIsPasted) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const size_t slide : {0, 2}) EXPECT_EQ(SetSlideLength(task, session, slide, 5000), LResult::Done);
    const std::vector<double> slides = starts();
    MVObject& answer = Composition().InsertChild(0, std::make_unique<MVObjectText>("ответ"));
    SetTimeSpan(answer, Composition().duration - 500, Composition().duration);
    // The slides start at 0, 5000 and 6000 and the show ends at 11,000, so the answer begins at
    // 10,500. Its key marks the start of its slide and lies 4500 before the answer itself. Pasted
    // on the slide of 1000, such a key would fall into another slide, which it must not divide.
    answer.GetTransform().GetAnchor().AddKeyAtTime(slides[2] - static_cast<double>(answer.origin));
    EXPECT_EQ(starts(), slides);
    Composition().SelectObject(answer);
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(static_cast<int64_t>(slides[1]));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(starts(), slides) << times();
}

TEST_F(SlidesTest, OfADrawnShowArePastedIntoAnotherOne) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    const auto addSlides = [&](std::initializer_list<const char*> letters) {
        for (const char* letter : letters) {
            EXPECT_EQ(AddSlide(task, session), LResult::Done);
            MVEdit edit(session, "");
            AddObject(session, edit, std::make_unique<MVObjectText>(letter)).SetName(letter);
        }
    };
    const auto read = [&] {
        std::string text;
        for (const double start : starts()) {
            // A new slide takes over the texts of the one before, so the slides read a, ab, abc.
            // The text objects alone are read, as the figures are on all slides.
            for (const MVObject* each : Composition().GetVisibleObjectsAt(std::llround(start))) {
                if (As<MVObjectText>(each)) text += each->GetName()[0];
            }
            text += ' ';
        }
        return text;
    };
    addSlides({"a", "b", "c"});
    for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
    AddActiveComposition(session.GetProject(), std::make_unique<MVSourceComposition>("", LAspectRatio{16, 9}, 30'000));
    Composition().AppendChild(std::make_unique<MVObjectShape>("лиса"));
    addSlides({"d", "e"});
    session.commands.Run(session, kCmdPaste);
    // The slides are pasted in front of the current one, between d and de. The letter d must not
    // be added to them, nor may theirs spread to the slide behind: each keeps what it showed at
    // home.
    EXPECT_EQ(read(), "d a ab abc de ");
    EXPECT_EQ(Composition().duration, 5000);

    Composition().RemoveChildren();
    // An empty composition of 1000. Its own second may not remain as an empty slide, so the result
    // has the length of the three pasted ones.
    Composition().duration = 1000;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(read(), "a ab abc ");
    EXPECT_EQ(Composition().duration, 3000);
}

TEST_F(SlidesTest, ADrawingIsPastedWithItsBackgroundInFrontOfTheCurrentOne) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(Object(1));
    Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject()).duration = 3000;
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(AddSlide(task, session), LResult::Done);
        // The figure is at 0, 0.1 and 0.2 on the three slides, and the background at 0 on all of
        // them. In the text below, every slide therefore has a pair, first the background and then
        // the figure.
        position(0).SetKeyAtTime({0.1 * i, 0}, 1000 * i);
    }
    Composition().SelectObjects([](const MVObject&) { return true; });
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdPaste);
    std::string places;
    for (int64_t time = 0; time < Composition().duration; time += 1000) {
        for (MVObject* const object : Composition().GetVisibleObjectsAt(time))
            places += FormatString("%.1f ", object->LocalToWorld({0, 0}, object->GetLocalTime(time)).x);
        places += "| ";
    }
    EXPECT_EQ(places, "0.0 0.0 | 0.0 0.2 | 0.0 0.1 | | ");
}

// What lies over all of them comes along as a whole.
TEST_F(SlidesTest, ADrawingIsPastedOntoTheCurrentOneTogetherWithALogo) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    Composition().InsertChild(0, std::make_unique<MVObjectShape>("лого")).duration = 3000;
    session.SetCurrentTime(1000);
    // The selection has the logo, which lies over the whole show, and a figure from the current
    // slide. The figure is pasted with the length of one slide, 2000-3000, while the logo's copy
    // gets 0-3000 like its original.
    Composition().SelectObjects([](const MVObject& object) { return object.GetName() != "правый"; });
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(2000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), "лого 0-3000 левый 2000-3000 лого 0-3000 левый 0-3000 правый 0-3000 ");
}

TEST_F(SlidesTest, WhatWasCopiedBeforeTheFirstOneIsPastedOntoTheCurrentOne) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().SelectObject(Object(0));
    session.commands.Run(session, kCmdCopy);
    // When the figure was copied, the show had no slides yet, so the clipboard can't tell from
    // which one it came. It still has to be limited to the slide that is shown when it is pasted,
    // 1000-2000.
    for (int i = 0; i < 3; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    session.SetCurrentTime(1000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*Composition().GetSelectedObjects().at(0)), (MVTimeSpan{1000, 2000}));
}

TEST_F(SlideShow, AClipIsCutWithWordsThatBeginBehindItsEnd) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    const auto add = [&](std::unique_ptr<MVObject> object, const char* name) {
        MVEdit edit(session, "");
        std::unique_ptr<MVObject> added[] = {std::move(object)};
        added[0]->SetName(name);
        const size_t place = PlaceOnSlides(edit.ChangeProject(), Composition(), added);
        Composition().InsertChild(place, std::move(added[0]));
    };
    const LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1280, 720));
    add(MVVideoSource("/e.mp4", format, 4000).CreateObject(), "e");
    session.SetCurrentTime(find("e")->GetStart());
    add(MVAudioSource("/a.wav", 1000, 1, 4500).CreateObject(), "раз");
    // The clip lasts 4000 and its first sentence 4500, so the second sentence starts when the clip
    // is over. It belongs to the clip's slide nonetheless. It has to vanish with the cut and
    // arrive in the new composition together with the other two.
    add(MVAudioSource("/b.wav", 1000, 1, 3000).CreateObject(), "и раз");
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("e")), LResult::Done);
    EXPECT_FALSE(find("и раз"));
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    for (const char* const name : {"e", "раз", "и раз"}) EXPECT_TRUE(find(name)) << times();
}

TEST_F(SlideShow, AFadeOverThePhotoBeforeIsSeenElsewhere) {
    MVObject& photo = *find("c");  // in the timeline, its bar got a start before its slide
    // The photo now starts at 7000, but its position key at the local time 1000 marks 8000 as the
    // start of its slide. In between, its opacity rises from 0 to 1 over the end of the photo
    // before.
    photo.origin = 7000;
    photo.duration = 5000;
    MVTransform& transform = photo.GetTransform();
    transform.GetPosition().RemoveKeys();
    transform.GetPosition().AddKeyAtTime(1000);
    transform.GetOpacity().SetKeyAtTime(0, 0);
    transform.GetOpacity().SetKeyAtTime(1, 1000);
    (void)MoveSlide(task, session, 4, 1);
    EXPECT_EQ(find("c")->GetStart(), 4000);
    // At its new place, the photo before it has to last 1000 longer, until 5000, and lie behind
    // the moved one. With a smaller index, "c" is in front. Otherwise the fade would be hidden, or
    // show the empty background.
    EXPECT_EQ(find("a")->GetEnd(), 5000);
    EXPECT_LT(Composition().IndexOfChild(*find("c")), Composition().IndexOfChild(*find("a")));
}

TEST_F(SlideShow, AFilmThatWasFirstFadesInOverAPhotoThatIsPastedBeforeIt) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 13'000;
    const auto add = [&](std::unique_ptr<MVObject> object, const char* name, int64_t start) {
        MVObject& photo = Composition().InsertChild(0, std::move(object));
        photo.SetName(name);
        SetTimeSpan(photo, start, start + 5000);
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
        // The first photo has nothing over which it could fade, so it gets no opacity keys. The
        // others start 1000 before the end of the one in front of them.
        if (start == 0) return;
        photo.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        photo.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    };
    add(photo_.CreateObject(), "a", 0);
    add(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject(), "f", 4000);
    add(photo_.CreateObject(), "b", 8000);
    const MVSerial first = Composition().Serial();
    AddComposition(session, MakeComposition(session.GetProject()));
    const MVSerial second = Composition().Serial();
    // The slides are fetched in reverse and each is pasted at the very start. For a time, the film
    // is the first slide and has nothing to fade over. When "a" is pasted before it, the fade must
    // be there again, with the opacity 0 at its start.
    for (const char* name : {"b", "f", "a"}) {
        ChangeActiveComposition(session, first);
        CopyWholeSlide(session, SlideOf(name));
        ChangeActiveComposition(session, second);
        GoToTime(session, 0);
        session.commands.Run(session, kCmdPaste);
    }
    EXPECT_EQ(find("f")->GetTransform().GetOpacity().GetValueAtTime(0), 0) << times();
}

TEST_F(SlideShow, ASlideThatZoomsUntilItsEndLastsAsLongAsItsWordsElsewhere) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 10'000;
    for (const char* name : {"a", "b"}) AddPhoto().SetName(name);
    SetTimeSpan(*find("a"), 0, 5000);
    SetTimeSpan(*find("b"), 5000, 10'000);
    MVPointParameter& size = find("a")->GetTransform().GetScale();
    size.SetKeyAtTime({1, 1}, 0);
    // This last key lies exactly at the end of the photo. The voice needs 5700, so the slide gets
    // longer in the new composition, and the key would then lie 700 before the end. It must not
    // begin a second slide there.
    size.SetKeyAtTime({2, 2}, 5000);
    session.SetCurrentTime(0);
    std::unique_ptr<MVObject> words[] = {MVAudioSource("/голос.wav", 1000, 1, 5700).CreateObject()};
    PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
    Composition().AppendChild(std::move(words[0]));
    CopyWholeSlide(session, 0);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(starts(), (std::vector<double>{0})) << times();
    EXPECT_EQ(find("a")->GetEnd(), 5700) << times();
}

// As on the slide that was copied, they go on below the next photo.
TEST_F(SlideShow, WordsThatAreLongerThanTheirFilmLeaveNoGapElsewhere) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().RemoveChildren();
    Composition().duration = 10'000;
    Composition().AppendChild(MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject()).SetName("f");
    AddPhoto().SetName("a");
    Add<MVObjectText>("подпись", 0, 5000);
    // The words outlast the film by 2800. The film can't be stretched to cover them, and waiting
    // for their end would leave a gap. So the photo follows the film at 5000, the caption ends
    // there, and the words go on below the photo.
    Composition().AppendChild(MVAudioSource("/голос.wav", 1000, 1, 7800).CreateObject()).flags |= kIsWords;
    const MVSerial first = Composition().Serial();
    AddComposition(session, MakeComposition(session.GetProject()));
    const MVSerial second = Composition().Serial();
    for (const char* name : {"f", "a"}) {
        ChangeActiveComposition(session, first);
        CopyWholeSlide(session, SlideOf(name));
        ChangeActiveComposition(session, second);
        session.commands.Run(session, kCmdPaste);
    }
    EXPECT_EQ(find("подпись")->GetEnd(), 5000) << times();
    EXPECT_EQ(find("a")->GetStart(), 5000) << times();
}

TEST_F(SlideShow, AnOpeningThatFadesInStaysOneSlideElsewhere) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    TellTale(1);
    MVNumberParameter& opacity = find("лиса")->GetTransform().GetOpacity();
    opacity.SetKeyAtTime(0, 0);
    // The fox becomes visible within 400. On a slide that is pasted behind others, this key could
    // be taken for the start of another one. Deleting the last slide has to take away the whole
    // 1000, and not just the part after the fade.
    opacity.SetKeyAtTime(1, 400);
    CopyWholeSlide(session, 0);
    EditInTimeline();  // it doesn't simply return
    session.SetCurrentTime(Composition().duration);
    session.commands.Run(session, kCmdPaste);
    const int64_t duration = Composition().duration;
    EXPECT_EQ(DeleteSlide(task, session, ListSlides(Composition()).size() - 1), LResult::Done);
    EXPECT_EQ(Composition().duration, duration - 1000) << times();
}

TEST_F(SlideShow, AnOpeningThatFadesInIsOneSlideWhenPhotosCome) {
    session.showsStoryboard = true;
    TellTale(1);
    Composition().DeleteObject(*find("d"));  // the photo
    Composition().duration = 1000;
    MVNumberParameter& opacity = find("лиса")->GetTransform().GetOpacity();
    opacity.SetKeyAtTime(0, 0);
    opacity.SetKeyAtTime(1, 400);
    AddPhoto().SetName("a");
    // If the fade of the opening divided it, moving slide 0 behind the photo would leave the rest
    // in front. The photo starts at 0, so the opening has moved as a whole.
    EXPECT_EQ(MoveSlide(task, session, 0, SlideOf("a")), LResult::Done);
    EXPECT_EQ(find("a")->GetStart(), 0) << times();
}

// Its key still lies at its old start.
TEST_F(SlideShow, ACaptionThatIsLongerThanItsPhotoComesInFrontOfATitle) {
    session.commands.Add(ListEditCommands());
    Composition().DeleteObject(*find("титул"));
    Composition().DeleteObject(*find("a"));
    Add<MVObjectText>("титр", 0, 4000);
    find("титр")->GetTransform().GetPosition().AddKeyAtTime(0);
    // The caption begins 1000 after its photo and ends 1000 behind it. The pair is copied in the
    // timeline and pasted where a title and the former place of "a" form the first slide. Both
    // must end with that slide, at 4000.
    SetTimeSpan(*find("подпись"), 9000, 13'000);
    Select("подпись, c");
    session.commands.Run(session, kCmdCopy);
    session.showsStoryboard = true;
    session.SetCurrentTime(100);
    session.commands.Run(session, kCmdPaste);
    for (const MVObject* const pasted : Composition().GetSelectedObjects())
        EXPECT_EQ(pasted->GetEnd(), 4000) << pasted->GetName();
}

TEST_F(SlideShow, AParentIsPastedWithItsSlideThoughNothingMovesWithItThere) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    // The parent has no children here, and can't be seen. It shares the span of "b", 4000-8000,
    // and was copied with it. Both have to start together at 8000.
    Add<MVObjectNull>("родитель", 4000, 8000);
    Select("родитель, b");
    session.commands.Run(session, kCmdCopy);
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdPaste);
    for (const MVObject* const pasted : Composition().GetSelectedObjects())
        EXPECT_EQ(pasted->GetStart(), 8000) << pasted->GetName();
}

TEST_F(SlideShow, APhotoThatWasPulledOverTheLastOneIsCopiedFromTheTimelineAsASlide) {
    session.commands.Add(ListEditCommands());
    find("b")->origin = 3000;
    // The key at the local time 1000 still marks 4000 as the start of the photo's slide, while the
    // photo itself starts at 3000. The timeline copies it with its 5000. In the storyboard it
    // becomes a slide of that length, so the show lasts 16,000 + 5000.
    find("b")->GetTransform().GetPosition().Keys()[0].time = 1000;
    find("b")->duration = 5000;
    Composition().SelectObject(*find("b"));
    session.commands.Run(session, kCmdCopy);
    session.showsStoryboard = true;
    session.SetCurrentTime(8000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Composition().duration, 21'000) << times();
}

TEST_F(SlidesTest, AreAllCopiedFromTheTimelineToo) {
    session.commands.Add(ListEditCommands());
    for (int i = 0; i < 2; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    for (const int command : {kCmdSelectAll, kCmdCopy}) session.commands.Run(session, command);
    AddComposition(session, MakeComposition(session.GetProject()));
    Composition().duration = 1000;
    AddPhoto();
    session.showsStoryboard = true;
    // Two drawn slides were copied in the timeline, into a show with an opening of 1000 and a
    // photo. They arrive as slides of 1000 each, in front of the photo: the photo starts at 2000
    // at the latest.
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000));
}

TEST_F(SlideShow, APhotoFromTheTimelineFadesInOverItsNewNeighbour) {
    session.commands.Add(ListEditCommands());
    for (const double time : {0, 1000}) opacity().SetKeyAtTime(time / 1000, time);
    find("a")->duration = 5000;
    Composition().SelectObject(*find("b"));
    session.commands.Run(session, kCmdCopy);
    session.showsStoryboard = true;
    session.SetCurrentTime(12'000);
    session.commands.Run(session, kCmdPaste);
    // The photo "b" fades in for 1000 and is pasted behind "c". This has to go on for the length
    // of the fade, from 12,000 to 13,000, as "a" did in its old place. In the clipboard, the
    // timeline leaves no slide for it, so the fade is found in the keys.
    EXPECT_EQ(find("c")->GetEnd(), 13'000) << times();
}

// A copy that faded in again would do so over the background, as the film has nothing more to show.
TEST_F(SlideShow, AFadeThatWasCutOffStaysAway) {
    Composition().RemoveChildren();
    AddPhoto().SetName("a");
    SetTimeSpan(*find("a"), 0, 6000);
    Composition().duration = 8000;
    MVObject& film =
        Composition().InsertChild(0, MVVideoSource("/f.mp4", LMediaVideoFormat(kPhoto), 4000).CreateObject());
    // The film starts at 4000 + 1000 = 5000. The first 1000 of its source, in which its opacity
    // rises, are cut off. It shows the remaining 3000 until its source ends at 4000, and so has
    // nothing left with which it could overlap another photo.
    film.inPoint = 1000;
    film.origin = 4000;
    film.duration = 3000;
    film.GetTransform().GetPosition().AddKeyAtTime(0);
    film.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
    film.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    const MVObject& copy = Object(0);
    EXPECT_EQ(copy.GetStart(), 8000) << times();
    // The opacity at the inPoint is what is seen first of the copy. It must be 1: restoring the
    // old fade would need the film's hidden second.
    EXPECT_EQ(copy.GetTransform().GetOpacity().GetValueAtTime(static_cast<double>(copy.inPoint)), 1);
}

TEST_F(SlideShow, ASlideIsCopiedWholeThoughAPhotoLiesOverItsStart) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Composition().DeleteObject(*find("слова"));  // for them, the slide would last as long
    MVObject& small = Composition().InsertChild(0, MVImageSource("/мелочь.png", kPhoto).CreateObject());
    // The small picture covers the photo from 8000 to 10,500, so only the rest of "c" can be seen
    // for itself. The slide is copied with all of its 4000, and not from 10,500 on.
    SetTimeSpan(small, 8000, 10'500);
    CopyWholeSlide(session, SlideOf("c"));
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(GetTimeSpan(*find("c")), (MVTimeSpan{0, 4000})) << times();
}

TEST_F(SlideShow, TheFirstSlideMovesThoughItBeganLater) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The show now begins with an empty 1000. "a" is cut there, and "b" takes its place at
    // 1000-5000. Pasted before "c", the photo must start at 5000, so the empty beginning may
    // neither vanish nor move along.
    for (MVObject& object : Composition().Objects()) object.origin += 1000;
    Composition().duration += 1000;
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("a")), LResult::Done);
    session.SetCurrentTime(find("c")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("a")->GetStart(), 5000) << times();
}

TEST_F(SlideShow, ACutSlideReturnsThoughASpeechHasMadeAnotherOneLonger) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // First 1500 of words at 8000, then a speech of 8500 from the start, which is longer than two
    // slides. The second one can change the lengths of the slides and the place of the first
    // words, so the layout is noted only after both. "b" is cut and has to restore exactly this.
    for (const auto& [time, length] : {std::pair(8000, 1500), {0, 8500}}) {
        session.SetCurrentTime(time);
        std::unique_ptr<MVObject> words[] = {MVAudioSource("/речь.wav", 1000, 1, length).CreateObject()};
        PlaceOnSlides(session.GetProject(), Composition(), words, {}, true);
        Composition().AppendChild(std::move(words[0]));
    }
    const std::string before = times();
    EXPECT_EQ(CutWholeSlide(task, session, SlideOf("b")), LResult::Done);
    session.SetCurrentTime(find("c")->GetStart());
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(times(), before);
}

TEST_F(SlideShow, APhotoOfASingleFrameReturns) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The slide gets a length of 33, about one frame at 30 per second. Cut and pasted, it has to
    // return with that length and not be dropped as too short. The page count of 5 includes the
    // new slide after the four photos.
    EXPECT_EQ(SetSlideLength(task, session, SlideOf("d"), 33), LResult::Done);
    Composition().SelectObject(*find("d"));
    session.commands.Run(session, kCmdCut);
    EXPECT_FALSE(find("d"));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("d")->GetStart(), 12'000) << times();
    EXPECT_EQ(find("d")->duration, 33);
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(KeepSlides(Composition()).pages.size(), 5U) << "a copy of it is a page, too";
}

TEST_F(SlideShow, ACaptionIsPastedWithThePhotoThatBeginsSoon) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // The caption starts 300 before "c", on the end of the slide before, but belongs to "c". The
    // cut photos come back as neighbours: "c" at 4000, so the caption lies at 3700-7000 with the
    // same lead and its length of 3300.
    SetTimeSpan(*find("подпись"), 7700, 11'000);
    Select("ac, подпись");
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdCut);
    ++Composition().currentTime;
    session.commands.Run(session, kCmdPaste);
    for (const char* object : {"a 0-4000", "c 4000-8000", "подпись 3700-7000"})
        EXPECT_THAT(times(), testing::HasSubstr(object));
}

// Otherwise it would lie on the slide before, or be cut off at the start of the show.
TEST_F(SlideShow, ACaptionOfAnotherPhotoIsPastedWithTheOneThatWasCut) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    SetTimeSpan(*find("подпись"), 500, 4500);
    Select("подпись, b");
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    // The caption belongs to "a", which has moved to 4000 when "b" is pasted at the front. It
    // follows its own photo and starts at 4500, the old distance of 500. After another edit, it
    // can't be returned that way and goes onto the pasted photo, with exactly its span.
    for (const char* object : {"b 0-4000", "подпись 4500-8"}) EXPECT_THAT(times(), testing::HasSubstr(object));
    session.Undo();
    EditInTimeline();  // then it can't return to its own photo
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    for (const char* object : {"b 0-4000", "подпись 0-4000"}) EXPECT_THAT(times(), testing::HasSubstr(object));
    UndoAll();
    for (const char* name : {"титул", "подпись", "c", "d", "слова"}) Composition().DeleteObject(*find(name));
    // Two photos are left, with music for both. The photo "b" is cut together with this music.
    // When they are pasted, the music must again begin at 0 and last 8000. It must not start with
    // the photo that came with it.
    Composition().duration = find("песня")->duration = 8000;
    Composition().SelectObjects([](const MVObject& object) { return object.GetName() != "a"; });
    session.commands.Run(session, kCmdCut);
    EditInTimeline();
    session.commands.Run(session, kCmdPaste);
    EXPECT_THAT(times(), testing::HasSubstr("песня 0-8000")) << "music for both";
}

// They are as long as music, and began after the end of what the cut has left.
TEST_F(SlideShow, LongWordsArePastedWhereTheyAreHeard) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // Both the source and the object get the new length, as the object can't show more than its
    // source has. With 9000, the words are longer than two slides and could pass for music.
    static_cast<MVAudioSource*>(find("слова")->GetSource())->duration = find("слова")->duration = 9000;
    Select("a, b, слова, подпись");
    session.commands.Run(session, kCmdCut);
    EditInTimeline();
    session.commands.Run(session, kCmdPaste);
    // After the cut, the photos c and d are left, which last 8000. The words must start within the
    // pasted part or at its end at the latest, where their photo is, and not behind the show.
    EXPECT_LT(find("слова")->GetStart(), 8000);
}

TEST_F(SlideShow, WhatBeginsBesideItsSlideReturns) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    MVObject& photo = *find("c");  // was dragged over the one before it
    // An inPoint of -600 starts the photo at 7400, and its length of 4600 keeps its end at 12,000.
    // The words start 100 before the slide. Both lie a little on the slide before, and must return
    // there to the same times instead of being aligned.
    photo.inPoint = -600;
    photo.duration = 4600;
    find("слова")->origin = 7900;
    Composition().SelectObject(photo);
    session.SetCurrentTime(9000);
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    for (const char* object : {"c 7400-12000", "d 12000-16000", "слова 7900-12500"})
        EXPECT_THAT(times(), testing::HasSubstr(object));

    session.showsStoryboard = false;
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(Object(0).flags, 0U) << "a copy in the timeline has no slide to remember";
}

// It was chosen in the list of objects, while another slide was shown.
TEST_F(SlideShow, APhotoThatReturnsToItsSlideIsShown) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    session.SetCurrentTime(0);
    Composition().SelectObject(*find("b"));
    session.commands.Run(session, kCmdCut);
    // The current time lies on the slide of "b", which its caption has kept after the cut, but may
    // not be a time at which the returning photo is seen. After the paste, the photo must be
    // visible at the current time.
    session.SetCurrentTime(5000);
    session.commands.Run(session, kCmdPaste);
    EXPECT_TRUE(Composition().IsObjectThere(*find("b"), Composition().currentTime));
}

TEST_F(SlideShow, ASongIsPastedToTheStartOfTheSlide) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    // Two songs share the show: the first until 9500, the second from there to the end. The second
    // one is cut and pasted on the first slide. Music that is pasted starts with the slide that is
    // shown, so it has to begin at 0, though the first song is there too.
    find("песня")->duration = 9500;
    MVObject& song = Composition().AppendChild(MVAudioSource("/вторая.wav", 1000, 1, 60'000).CreateObject());
    SetTimeSpan(song, 9500, 16'000);
    Composition().SelectObject(song);
    session.commands.Run(session, kCmdCut);
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("вторая")->GetStart(), 0);
}

// With the pasted photo, there are three for a moment, which would make words of the song.
TEST_F(SlideShow, ASongStaysIfOneOfTwoPhotosReturns) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (const char* name : {"c", "d", "титул", "слова"}) Composition().DeleteObject(*find(name));
    SetTimeSpan(*find("подпись"), 500, 3500);
    // The song ends at 6500, in the second of two photos. Without "a", it is longer than the
    // remaining photo, and while "a" comes back, the number of photos differs from both states. In
    // none of them may it be taken for words that belong to a photo and vanish.
    SetTimeSpan(*find("песня"), 0, 6500);
    Composition().duration = 8000;
    Composition().SelectObject(*find("a"));
    const std::string before = times();
    session.commands.Run(session, kCmdCut);
    session.commands.Run(session, kCmdPaste);
    EXPECT_TRUE(find("песня")) << before << times();
}

TEST_F(SlideShow, WhatHadASlideWithoutAPhotoGetsItAgain) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (const char* name : {"c", "слова"}) Composition().DeleteObject(*find(name));
    auto& compositions = session.GetProject().compositions;
    auto& nested = *compositions.emplace_back(std::make_unique<MVSourceComposition>("", LAspectRatio(), 4000, 30));
    std::unique_ptr<MVObject> scenes[] = {std::make_unique<MVObjectComposition>(&nested),
                                          std::make_unique<MVObjectText>("")};
    for (auto& added : scenes) {
        MVObject& scene = Composition().InsertChild(0, std::move(added));
        scene.MVObject::SetName("сцена");
        SetTimeSpan(scene, 8000, 12'000);
        // The key at its start gives the scene a slide of its own, in the gap at 8000-12,000 that
        // "c" has left. It has no photo, once as a nested composition and once as a text.
        scene.GetTransform().GetPosition().AddKeyAtTime(0);
        for (const std::string names : {"сцена", "сцена, d"}) {
            Select(names);
            session.SetCurrentTime(9000);
            session.commands.Run(session, kCmdCut);
            // Cutting the scene removes its 4000 from the 16,000. Together with "d", 8000 go away.
            // After the paste, the scene has its slide again and "d" is behind it, at 12,000.
            EXPECT_EQ(Composition().duration, names == "сцена" ? 12'000 : 8000);
            session.commands.Run(session, kCmdPaste);
            EXPECT_EQ(find("сцена")->GetStart(), 8000) << names;
            EXPECT_EQ(find("d")->GetStart(), 12'000) << names;
        }
        Composition().DeleteObject(*find("сцена"));
    }
}

TEST_F(SlideShow, AFigureStillWalksWithItsParentOnAPastedPhoto) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    for (const bool isShared : {false, true}) {  // with a caption of another photo
        Add<MVObjectNull>("родитель", 0, 16'000);
        Add<MVObjectShape>("фигура", 8000, 12'000);
        Add<MVObjectText>("другая", 12'000, 16'000);
        MVTransform& parent = find("родитель")->GetTransform();
        for (const double x : {0, 1}) parent.GetPosition().SetKeyAtTime({x, 0}, 8500 + 3000 * x);
        for (const char* const name : {"фигура", "другая"}) {
            // The comparison looks at the first byte of each name only. In UTF-8 it is D1 for the
            // one and D0 for the other, so it holds for the second name alone. In the first pass,
            // therefore, just the figure is linked to the parent.
            if (isShared || *name != *"другая") find(name)->GetTransform().LinkParent(&parent);
        }
        const auto getPlace = [&](int64_t time) {
            return find("фигура")->LocalToWorld({}, find("фигура")->GetLocalTime(time)).x;
        };
        // The parent moves by 1 between 8500 and 11,500, and the figure with it. Both places are
        // compared with the one before the cut. If the parent lost its keys or they were moved, or
        // the figure lost its parent, one of them would differ.
        const double first = getPlace(8500);
        Select("c");
        session.SetCurrentTime(9000);
        session.commands.Run(session, kCmdCut);
        session.ForgetCut();  // as after another edit
        session.commands.Run(session, kCmdPaste);
        EXPECT_DOUBLE_EQ(getPlace(8500), first) << isShared << times();
        EXPECT_DOUBLE_EQ(getPlace(11'500), first + 1) << isShared << times();
        UndoAll();
        for (const char* const name : {"родитель", "фигура", "другая"}) Composition().DeleteObject(*find(name));
    }
}

// Such as prices
TEST_F(SlideShow, ATextOverAllPhotosSaysOnAPastedSlideWhatItSaidThere) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    Add<MVObjectText>("цена", 0, 16'000);
    MVTextParameter& text = As<MVObjectText>(find("цена"))->GetText();
    for (const char* const photo : {"a", "b", "c", "d"}) {
        MVString words = text.GetValueAtTime(0);
        words.SetText(photo);
        // A key at the start of each photo changes the text to the photo's name. This makes it
        // visible which part of the heading lies over a photo after slides have been moved.
        text.SetKeyAtTime(words, static_cast<double>(find(photo)->GetStart()));
    }
    // The slide of "b" is pasted near the end, at the start and behind the last photo. The middle
    // of each slide is read, 2000 after its start. Everywhere the text must name the photo that is
    // shown, so the key of "b" has to travel with it and the others have to stay with theirs.
    for (const int64_t time : {13'000, 0, 16'000}) {
        EXPECT_EQ(CutWholeSlide(task, session, SlideOf("b")), LResult::Done);
        session.ForgetCut();  // as after another edit
        session.KeepSlideHistory({});
        session.SetCurrentTime(time);
        session.commands.Run(session, kCmdPaste);
        const MVObjectText& heading = *As<MVObjectText>(Composition().ListObjects().back());
        for (const char* const photo : {"a", "b", "c", "d"}) {
            const double middle = heading.GetLocalTime(find(photo)->GetStart() + 2000);
            EXPECT_EQ(heading.GetText().GetValueAtTime(middle).GetText(), photo) << time;
        }
        UndoAll();
    }
}

TEST_F(SlideShow, ATitleOfANewFilmIsAsShortBesidePastedSlidesAsBesidePhotos) {
    session.commands.Add(ListEditCommands());
    session.showsStoryboard = true;
    CopyWholeSlide(session, SlideOf("a"));
    AddComposition(session, std::make_unique<MVSourceComposition>("", LAspectRatio{16, 9}, kNewDuration));
    // The title lasts as long as a new composition does by default, which is just an unset length
    // and no decision by the user. When a slide comes behind it, the title gets 5000 like a photo,
    // and the show lasts 5000 + 4000.
    Add<MVObjectText>("Начало", 0, kNewDuration);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("Начало")->duration, 5000);
    EXPECT_EQ(Composition().duration, 9000);
}

// Titles last until the end of the composition, and others appear when the photos are gone.
TEST_F(SlideShow, KeepsWhatFollowsThePhotosIfAllIsCutAndPasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().duration = 30'000;
    // The photos end at 16,000, but the show goes on until 30,000. The title stays until then, and
    // another one appears at 20,000 and goes at 25,000. If only slides with photos were restored,
    // this ending would be lost or moved.
    find("титул")->duration = 30'000;
    Add<MVObjectShape>("конец", 20'000, 25'000);
    const std::string before = times();
    for (const bool hasOwnSlide : {false, true}) {  // the title, after the photos
        // The key at 16,000 starts a further slide where the last photo ends. The layout has to be
        // the same with and without it.
        if (hasOwnSlide) find("титул")->GetTransform().GetPosition().AddKeyAtTime(16'000);
        for (const int command : {kCmdSelectAll, kCmdCut, kCmdPaste}) session.commands.Run(session, command);
        EXPECT_EQ(times(), before);
        EXPECT_EQ(Composition().duration, 30'000);
        UndoAll();
    }
}

// Into the original, the next photo fades.
TEST_F(SlideShow, ACopiedClipHasItsEndAndACopiedCaptionEndsWithItsPhoto) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const bool isClip : {false, true}) {
        Composition().DeleteObject(*find("a"));
        const size_t place = Composition().IndexOfChild(*find("b")) + 1;
        std::unique_ptr<MVObject> photo =
            isClip ? MVVideoSource("/a.mp4", LMediaVideoFormat(kPhoto), 5000).CreateObject() : photo_.CreateObject();
        photo->duration = 5000;
        Composition().InsertChild(place, std::move(photo)).SetName("a");
        Add<MVObjectText>("титр", 0, 5000);
        Select("a, титр");
        session.commands.Run(session, kCmdCopy);
        session.SetCurrentTime(find("d")->GetStart());
        session.commands.Run(session, kCmdPaste);
        const std::vector<MVObject*> pasted = Composition().GetSelectedObjects();
        ASSERT_EQ(pasted.size(), 2);
        // The clip and the photo last 5000 at their old place, where "b" fades in over the last
        // second. A photo can do without this extra time and gets 4000, as does the title on it. A
        // clip would lose its end, so it keeps 5000, and the title lasts as long.
        for (const MVObject* const each : pasted) EXPECT_EQ(each->duration, isClip ? 5000 : 4000) << times();
        session.Undo();
        Composition().DeleteObject(*find("титр"));
    }
}

TEST_F(SlideShow, ASlideThatWasCutReturnsAfterTypedLengths) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().AppendChild(Composition().TakeChild(*find("a")));
    find("a")->duration = 5000;  // "b" fades in over it. Without it, that doesn't fade, and so is a single slide
    MVNumberParameter& volume = find("песня")->GetVolume();
    Composition().AppendChild(MVAudioSource("/речь.wav", 1000, 1, 2000).CreateObject()).origin = 1000;  // about "a"
    // The volume falls from 0 to -18 between 500 and 1000, stays there for the 2000 of the speech,
    // and is back at 0 at 3500. The speech starts at 1000, so this dip surrounds it.
    for (const auto& [time, value] : {std::pair(500, 0), {1000, -18}, {3000, -18}, {3500, 0}})
        volume.SetKeyAtTime(value, time);
    for (const std::vector<double>& lengths : {std::vector{5000.}, {5000., 6000.}}) {
        EXPECT_EQ(CutWholeSlide(task, session, SlideOf("a")), LResult::Done);
        for (const double length : lengths)
            EXPECT_EQ(::SetSlideLength(task, session, SlideOf("b"), length), LResult::Done);
        session.SetCurrentTime(find("c")->GetStart());
        session.commands.Run(session, kCmdPaste);
        // The slide of "b" gets one or two new lengths before "a" is pasted behind it, so "a"
        // starts at the last of them, at 5000 or 6000. The speech must have moved with it, and
        // 1000 after its start the song must still be quiet: the dip in its volume has to follow.
        EXPECT_EQ(find("a")->GetStart(), lengths.back()) << times();
        const MVObject &song = *find("песня"), &speech = *find("речь");
        EXPECT_EQ(song.GetVolume().GetValueAtTime(static_cast<double>(speech.GetStart() + 1000)), -18) << times();
        UndoAll();
    }
}

TEST_F(SlideShow, ACopiedSlideIsPastedAlsoIfItNoLongerFadesIn) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    Composition().AppendChild(Composition().TakeChild(*find("a")));
    find("a")->duration = 5000;  // "b" fades in over it, and so is two slides
    // While it fades in, "b" counts as a slide, and the rest of it as the next one, which is
    // copied here. Without "a" there is nothing to fade over, and "b" is a single slide. The old
    // index would then mean "c", so what is pasted has to be found by the photo.
    CopyWholeSlide(session, SlideOf("b") + 1);
    EXPECT_EQ(::DeleteSlide(task, session, SlideOf("a")), LResult::Done);
    session.commands.Run(session, kCmdPaste);
    EXPECT_TRUE(find("b 1")) << times();
    EXPECT_FALSE(find("c 1")) << times();
}

TEST_F(SlideShow, PhotosWhoseStartsWerePulledHaveSlidesWherePasted) {
    session.showsStoryboard = true;
    session.commands.Add(ListEditCommands());
    for (const char* const name : {"c", "d"}) {
        MVObject& photo = *find(name);
        // The start is pulled by 800: the photo begins at 8800 and ends at 12,000, with 3200 left.
        // Its slide still begins at 8000, so there is a gap of 800 in front of it.
        photo.inPoint = 800;
        photo.duration -= 800;
    }
    Select("c, d");
    session.commands.Run(session, kCmdCut);
    EditInTimeline();
    session.SetCurrentTime(0);
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(find("c")->GetStart(), 0) << times();
    EXPECT_EQ(find("d")->GetStart(), 4000) << times();  // behind the same gap
}

}  // namespace
