// What the storyboard remembers of the slides that it has made: drawn ones keep apart from photos, and photos keep
// theirs
#include "corelib/text/format.h"
#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_objects.h"
#include "editor/slides/slides.h"
#include "model/source_object.h"
#include "tests/editor/editor_test.h"

namespace {

// 1280 by 720 is 16:9, the ratio that the nested scene has in the test about the ground of a
// title. Tests that want a photo to leave part of the frame free scale the object down, for
// example to 0.1, instead of taking another format.
const LImageFormat kPhoto(PixelBGRA32, 1280, 720);

// The tests build a show with AddSlides and DropPhoto, change it with Delete or a slide command,
// and compare the text that Look returns. DropPhoto writes to the model directly, whereas Delete
// goes through the command DeleteObjects. That command heeds session.showsStoryboard, which some
// tests switch off for a while to act as the timeline does.
class SlideMarksTest : public EditorSessionTest {
protected:
    // The names matter, as Look and Delete know objects only by them. Object(0) is the front one,
    // so a slide with both reads "b a". The show of 3000 is undivided at first. The first AddSlide
    // turns what is there into a slide of 1000, so that AddSlides(3) leaves three slides, not
    // four.
    SlideMarksTest() {
        session.showsStoryboard = true;
        Composition().duration = 3000;
        Object(0).SetName("a");
        Object(1).SetName("b");
    }
    // The picture is appended, and so lies behind the figures. Its length is taken from the
    // composition at the time of the call, which is why the test adds it before the slides are
    // made.
    void AddBackground() {
        MVObject& picture = Composition().AppendChild(MVImageSource("/a.png", kPhoto).CreateObject());
        picture.SetName("meadow");
        picture.duration = Composition().duration;
    }
    void AddSlides(int count) {
        for (int i = 0; i < count; ++i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
    }
    // PlaceOnSlides has to see the photos while they are still outside the composition: it gives
    // them their times and returns the child index for them. All go in at that same index, so a
    // later name ends up in front of an earlier one. With nextSlide, the first photo becomes the
    // slide of that index. Without it, the current time and slides that lack a photo decide.
    void DropPhotos(const std::vector<const char*>& names, std::optional<size_t> nextSlide = {}) {
        std::vector<std::unique_ptr<MVObject>> photos;
        for (const char* const name : names) {
            photos.push_back(MVImageSource(name, kPhoto).CreateObject());
            photos.back()->SetName(name);
        }
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), photos, nextSlide);
        for (auto& photo : photos) Composition().InsertChild(place, std::move(photo));
    }
    void DropPhoto(const char* name, std::optional<size_t> nextSlide = {}) { DropPhotos({name}, nextSlide); }
    // Deletes what has such a name on the slide; "" stands for all that is there.
    void Delete(size_t slide, const std::string& name = "") {
        // The current time stays on this slide afterwards, and a following DropPhoto without an
        // index depends on it. One test even calls Delete with a name that nothing has, just to
        // get there. Names are matched by their beginning, so that "q" would also take away "q 1".
        session.SetCurrentTime(std::llround(ListSlides(Composition())[slide].start));
        std::vector<MVSerial> deleted;
        for (const MVObject* const each : Composition().GetVisibleObjectsAt(Composition().currentTime)) {
            if (each->GetName().starts_with(name)) deleted.push_back(each->Serial());
        }
        DeleteObjects(session, deleted, "");
    }
    // What is seen on each slide, from back to front: the first words of the names
    std::string Look() {
        // A slide is judged by its start alone: what appears later on it is missing here. A name
        // without a space is taken whole, since find then returns npos. A copy such as "a 1" reads
        // "a", and an empty slide leaves just its bar.
        std::string look;
        for (const MVSlide& slide : ListSlides(Composition())) {
            for (const MVObject* const each : Composition().GetVisibleObjectsAt(std::llround(slide.start)))
                look += each->GetName().substr(0, each->GetName().find(' ')) + " ";
            look += "| ";
        }
        return look;
    }
    LPlainTaskContext task;
};

// The background is removed from slide 1 only, and must stay away there and remain on the others
// while photos come in. The photo at index 2 moves the later drawn slides up by one, so Delete(3)
// then means the slide that was the third drawn one.
TEST_F(SlideMarksTest, DrawnSlidesKeepTheirBackgroundsWhenPhotosAreAdded) {
    AddBackground();
    AddSlides(4);
    Delete(1, "meadow");
    DropPhoto("end");
    EXPECT_EQ(Look(), "meadow b a | b a | meadow b a | meadow b a | end | ");
    DropPhoto("photo", 2);
    EXPECT_EQ(Look(), "meadow b a | b a | photo | meadow b a | meadow b a | end | ");
    Delete(3, "a");
    EXPECT_EQ(Look(), "meadow b a | b a | photo | meadow b | meadow b a | end | ");
}

TEST_F(SlideMarksTest, DrawnSlidesStayWhenTheirFiguresAreDeletedInTheTimeline) {
    AddSlides(3);
    // One text for every second, without keys: 0-1000, 1000-2000 and 2000-3000. They are appended
    // behind the figures, so Object(0) and Object(1) are still the figures that go through all
    // slides. When these are deleted, three slides must remain nonetheless.
    for (int64_t slide = 0; slide < 3; ++slide) {
        MVObject& text = Composition().AppendChild(std::make_unique<MVObjectShape>(FormatString("text%d", slide)));
        SetTimeSpan(text, 1000 * slide, 1000 * slide + 1000);
    }
    session.showsStoryboard = false;
    DeleteObjects(session, {Object(0).Serial(), Object(1).Serial()}, "");
    EXPECT_EQ(Look(), "text0 | text1 | text2 | ");
}

TEST_F(SlideMarksTest, DrawnSlidesStayWhenTheyAreEmptiedBesidePhotos) {
    AddSlides(4);
    DropPhoto("photo", 2);
    session.showsStoryboard = false;
    Delete(4, "b");
    session.showsStoryboard = true;
    // The photo is slide 2 here, between two drawn slides on either side. The order of the
    // deletions doesn't matter for the indices, because an emptied drawn slide stays in the list.
    // Slide 4 keeps "a", as only "b" was deleted there.
    for (const size_t slide : {1, 0, 3}) Delete(slide);
    EXPECT_EQ(Look(), "| | photo | | a | ");
    Delete(2);
    EXPECT_EQ(Look(), "| | | a | ") << "only photos take their slides along";
    session.SetCurrentTime(Composition().duration);
    DropPhoto("end");
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(Look(), "| | a | end | ");
}

// The speech lasts from 0 to 14,000 under three photos of 5000, so it is heard on all of them.
// Slide 1 is copied first and leaves one sound. Then slide 0, where the speech begins, brings a
// second one. In the other order, the count for slide 1 would include the copy.
TEST_F(SlideMarksTest, ASpeechIsOnlyCopiedWithTheSlideOnWhichItBegins) {
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    for (const char* name : {"p", "q", "r"}) DropPhoto(name);
    MVObject& speech = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 14'000).CreateObject());
    speech.flags |= kIsWords;
    for (const size_t slide : {1, 0}) {
        CopyWholeSlide(session, slide);
        EditInTimeline();
        session.SetCurrentTime(Composition().duration);
        session.commands.Run(session, kCmdPaste);
        EXPECT_EQ(std::ranges::count_if(Composition().Objects(), IsSound), slide == 0 ? 2 : 1);
    }
}

TEST_F(SlideMarksTest, WordsBeyondTheEndArentCopiedWithTheLastSlide) {
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    for (const char* name : {"p", "q"}) DropPhoto(name);
    MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 2000).CreateObject());
    // Two photos make 10,000, so the words begin at 5000, and the show is then cut to that same
    // time. They start exactly where slide 0 ends, which no longer counts as on it. The count of 1
    // also shows that the cut has kept them beyond the end.
    words.origin = Composition().duration - 5000;
    words.flags |= kIsWords;
    SetShowDuration(session.GetProject(), Composition(), words.origin);
    CopyWholeSlide(session, 0);
    EditInTimeline();
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(std::ranges::count_if(Composition().Objects(), IsSound), 1);
}

TEST_F(SlideMarksTest, SlidesStayThoughOnlyWordsAreLeft) {
    AddSlides(1);
    DropPhoto("photo");
    // The drawn slide lasts until 1000, where the photo begins, so each slide gets words of its
    // own. They are shorter than a second and can't be seen. Without them, the slide of the photo
    // would go with it.
    for (const int time : {0, 1000}) {
        MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 900).CreateObject());
        words.origin = time;
    }
    Delete(0);
    Delete(1);
    EXPECT_EQ(ListSlides(Composition()).size(), 2U);
}

TEST_F(SlideMarksTest, DrawnSlidesStayBehindAPhotoThatFadesOutOverThem) {
    AddSlides(3);
    DropPhoto("photo", 1);
    MVObject& photo = *Composition().ListObjects().at(0);
    ASSERT_EQ(photo.GetName(), "photo");
    // The photo lies from 1000 to 6000 and now ends at 6400. Its keys at 4900 and 5400 are local
    // times, so it fades from 5900 to 6400, over the start of the next drawn slide. Look therefore
    // names it three times, yet MoveSlide and DeleteSlide treat these parts as one photo.
    photo.duration += 400;
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 4900);
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 5400);
    Delete(4);  // without the photo
    EXPECT_EQ(Look(), "b a | photo | photo | photo | | b a | ");
    EXPECT_EQ(MoveSlide(task, session, 5, 0), LResult::Done);
    EXPECT_EQ(Look(), "b a | b a | photo | photo | photo | | ");
    EXPECT_EQ(DeleteSlide(task, session, 2), LResult::Done);
    EXPECT_EQ(Look(), "b a | b a | | ");
}

TEST_F(SlideMarksTest, ANewPhotoFillsTheCopyOfASlideThatFadesOut) {
    Composition().RemoveChildren();
    for (const char* name : {"p", "q"}) DropPhoto(name);
    MVObject& photo = *Composition().GetVisibleObjectsAt(0).at(0);
    // The first photo goes on until 6000 and fades over the second one, which starts at 5000. Its
    // copy takes over this fade. Once the copy is deleted, "new" has to fill that place below the
    // end of the first photo: Look shows "new p" during the fade, then "new" alone.
    photo.duration = 6000;
    photo.GetTransform().GetOpacity().SetKeyAtTime(1, 5000);
    photo.GetTransform().GetOpacity().SetKeyAtTime(0, 6000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    DeleteObjects(session, {Composition().GetVisibleObjectsAt(9000).at(0)->Serial()}, "");
    session.SetCurrentTime(5000);
    DropPhoto("new");
    EXPECT_EQ(Look(), "p | new p | new | q | ");
}

TEST_F(SlideMarksTest, DrawnSlidesComeBackWhenAShowGetsLongAgain) {
    AddSlides(2);
    DropPhoto("photo", 0);
    // The photo lasts until 5000 and the drawn slides follow until 7000. A length of 3700 ends
    // within the photo and hides both of them. With 7000 they must be back, the first again at
    // 5000 and not at 3700.
    for (const int duration : {3700, 7000}) SetShowDuration(session.GetProject(), Composition(), duration);
    EXPECT_EQ(Look(), "photo | b a | b a | ");
    EXPECT_EQ(ListSlides(Composition()).at(1).start, 5000);
}

TEST_F(SlideMarksTest, DrawnSlidesComeBackBehindAPhotoThatWasAddedMeanwhile) {
    AddSlides(4);
    DropPhoto("photo");
    // Four drawn slides and a photo last 9000. Cut to 2000, the show keeps two slides, and "new"
    // comes behind these. The 14,000 are the old 9000 and the 5000 of "new", so the hidden slides
    // return behind it and the photo lies from 9000 on.
    SetShowDuration(session.GetProject(), Composition(), 2000);
    session.SetCurrentTime(0);
    DropPhoto("new");
    SetShowDuration(session.GetProject(), Composition(), 14'000);
    EXPECT_EQ(Look(), "b a | b a | new | b a | b a | photo | ");
    EXPECT_EQ(Composition().GetVisibleObjectsAt(9500).size(), 1U) << "the photo follows them";
}

TEST_F(SlideMarksTest, AnEmptySlideComesBackThoughTheShowWasEditedMeanwhile) {
    Composition().RemoveChildren();
    for (const char* name : {"p", "q", "r"}) DropPhoto(name);
    AddSlides(1);
    Delete(3);
    // The cut at 9000 lies within "q", and hides "r" and the emptied drawn slide at the end. The
    // move of "p" then happens without them. When the show gets long again, both must return in
    // their order, the empty one still as a slide.
    SetShowDuration(session.GetProject(), Composition(), 9000);
    EXPECT_EQ(MoveSlide(task, session, 0, 1), LResult::Done);
    SetShowDuration(session.GetProject(), Composition(), 20'000);
    EXPECT_EQ(Look(), "q | p | r | | ");
}

TEST_F(SlideMarksTest, TheOnlySlideStaysWithoutItsPhoto) {
    for (const bool hasText : {true, false}) {
        Composition().RemoveChildren();
        DropPhoto("photo");
        MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 4000).CreateObject());
        words.flags |= kIsWords;
        if (hasText) {
            MVEdit edit(session, "");
            AddObject(session, edit, std::make_unique<MVObjectShape>("")).SetName("text");
        }
        Delete(0, "photo");
        EXPECT_EQ(Look(), hasText ? "text | " : "| ");
    }
}

TEST_F(SlideMarksTest, HiddenSlidesDoNotDivideANewPhoto) {
    AddSlides(3);
    // The starts of the hidden slides, at 1000 and 2000, lie where the new photo comes. If they
    // still counted, it would be seen in several parts. Look must name it once.
    SetShowDuration(session.GetProject(), Composition(), 1000);
    DropPhoto("photo");
    EXPECT_EQ(Look(), "b a | photo | ");
}

TEST_F(SlideMarksTest, TheOnlyPhotoGoesWithItsSlide) {
    AddSlides(1);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(Names(), "a, b") << "drawings stay";
    Composition().RemoveChildren();
    DropPhoto("photo");
    Composition().InsertChild(0, std::make_unique<MVObjectShape>("title")).duration = 5000;
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    EXPECT_EQ(Names(), "");
    DropPhoto("new");
    EXPECT_EQ(Look(), "new | ");
    EXPECT_EQ(Composition().duration, 5000);
}

TEST_F(SlideMarksTest, PhotosBeyondTheEndStayWithoutTheOnlySlide) {
    Composition().RemoveChildren();
    for (const char* name : {"p", "q", "r"}) DropPhoto(name);
    SetShowDuration(session.GetProject(), Composition(), 5000);
    EXPECT_EQ(DeleteSlide(task, session, 0), LResult::Done);
    DropPhoto("new");
    SetShowDuration(session.GetProject(), Composition(), 15'000);
    EXPECT_EQ(Look(), "new | q | r | ");
}

TEST_F(SlideMarksTest, ANewPhotoFillsASlideThatHasLostItsOwn) {
    Composition().RemoveChildren();
    for (const char* name : {"p", "q", "r"}) DropPhoto(name);
    session.SetCurrentTime(5000);
    {
        // The edit ends with these braces, before Delete starts the next command. The title comes
        // onto the second photo's slide because the current time is 5000, and keeps this slide in
        // being when "q" is gone.
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectShape>("")).SetName("title");
    }
    Delete(1, "q");
    // An explicit index inserts a slide, so "row" doesn't fill the one beside the title. At the
    // end of the show, "late" doesn't either. Only at 10,000, the start of the title's slide, does
    // the new photo go behind the title. After that, no slide lacks a photo and "end" is appended.
    DropPhoto("row", 1);
    EXPECT_EQ(Look(), "p | row | title | r | ");
    session.SetCurrentTime(Composition().duration);
    DropPhoto("late");
    EXPECT_EQ(Look(), "p | row | title | r | late | ");
    EXPECT_EQ(DeleteSlide(task, session, 4), LResult::Done);
    session.SetCurrentTime(10'000);
    DropPhoto("new");
    EXPECT_EQ(Look(), "p | row | new title | r | ");
    DropPhoto("end");
    EXPECT_EQ(Look(), "p | row | new title | r | end | ");
}

TEST_F(SlideMarksTest, TheFirstPhotoFillsAnEmptySlideBehindOneThatFades) {
    AddSlides(3);
    Delete(2);
    // A lone key at 300 lies inside a slide and not at its start, and must not confuse the search
    // for the empty one. No empty entry is left in the expected text, so the photo has taken the
    // emptied slide instead of a new one behind it.
    for (MVObject& left : Composition().Objects()) left.GetTransform().GetOpacity().SetKeyAtTime(0.5, 300);
    DropPhoto("new");
    EXPECT_EQ(Look(), "b a | b a | b a | new | ");
}

TEST_F(SlideMarksTest, PhotosThatComeTogetherFillTheSlidesThatHaveLostTheirs) {
    Composition().RemoveChildren();
    for (const char* name : {"p", "q", "r"}) {
        DropPhoto(name);
        session.SetCurrentTime(Composition().duration - 1);
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectShape>("")).SetName("on-" + std::string(name));
    }
    for (const size_t slide : {0, 1}) Delete(slide, slide == 0 ? "p" : "q");
    // Two slides lack a photo and three photos come: these stay together behind the last slide.
    // Further down, three slides lack one and four come: then x, y and z fill them and "end"
    // follows. The slides 5, 4 and 3 are deleted from the back so that the smaller indices stay
    // valid.
    DropPhotos({"x", "y", "z"});
    EXPECT_EQ(Look(), "on-p | on-q | r on-r | x | y | z | ") << "they follow each other";
    for (const size_t slide : {5, 4, 3}) EXPECT_EQ(DeleteSlide(task, session, slide), LResult::Done);
    Delete(2, "r");
    Delete(1, "none");
    DropPhotos({"x", "y", "z", "end"});
    EXPECT_EQ(Look(), "x on-p | y on-q | z on-r | end | ");
}

TEST_F(SlideMarksTest, ANewPhotoFillsTheSlideWhoseOwnWasDeletedInTheTimeline) {
    AddSlides(1);  // a title, which needs no photo
    for (const char* name : {"p", "q"}) {
        DropPhoto(name);
        session.SetCurrentTime(Composition().duration - 1);
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectShape>("")).SetName("on-" + std::string(name));
    }
    session.showsStoryboard = false;
    Delete(1, "p");
    session.showsStoryboard = true;
    DropPhoto("new");
    EXPECT_EQ(Look(), "b a | new on-p | q on-q | ");
    session.SetCurrentTime(0);
    // The current time is on the drawn title slide, which never had a photo. So it isn't filled,
    // and "end" goes behind the last slide.
    DropPhoto("end");
    EXPECT_EQ(Look(), "b a | new on-p | q on-q | end | ");
    for (const size_t slide : {3, 0}) EXPECT_EQ(DeleteSlide(task, session, slide), LResult::Done);
    session.showsStoryboard = false;
    MVObject& logo = Composition().InsertChild(0, MVImageSource("logo", kPhoto).CreateObject());
    logo.SetName("logo");
    logo.GetTransform().GetScale().constant = {0.1, 0.1};
    logo.duration = Composition().duration;
    // The logo lies at index 0 and the texts follow it, so 3 and 4 are the two photos, as the next
    // line confirms: both slides still show their text and the logo, though neither has a photo.
    DeleteObjects(session, {Object(3).Serial(), Object(4).Serial()}, "");
    session.showsStoryboard = true;
    EXPECT_EQ(Look(), "on-p logo | on-q logo | ") << "without any photo";
    MVObject& sign = Composition().InsertChild(0, std::make_unique<MVObjectShape>("fin"));
    SetTimeSpan(sign, Composition().duration, Composition().duration + 4000);
    Composition().duration = sign.GetEnd();
    EXPECT_EQ(Look(), "on-p logo | on-q logo | fin | ");
}

TEST_F(SlideMarksTest, ANewPhotoComesBehindATextThatTookThePlaceOfTheOldOne) {
    AddSlides(1);
    DropPhoto("p");
    MVObject& words = Composition().AppendChild(MVAudioSource("/w.wav", 1000, 1, 2000).CreateObject());
    words.origin = 1000;
    words.flags |= kIsWords;
    Delete(1, "p");
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectShape>("")).SetName("title");
    }
    DropPhoto("new");
    EXPECT_EQ(Look(), "b a | new title | ");
}

TEST_F(SlideMarksTest, ANewPhotoIsNotHiddenBehindTheGroundOfATitle) {
    for (const bool isNested : {false, true}) {
        Composition().RemoveChildren();
        for (const char* name : {"p", "q"}) DropPhoto(name);
        session.SetCurrentTime(5000);
        auto ground = std::make_unique<MVObjectShape>("");
        // The rectangle reaches from -1 to 1 and from -0.6 to 0.6. Its height is 0.6 of its width,
        // a little more than the 9/16 = 0.5625 of the frame, so a photo behind it would not be
        // seen. The photo must get a slide of its own instead.
        ground->GetVertexPath().SetRectangle(-1, -0.6, 2, 1.2);
        MVSourceComposition scene("scene", LAspectRatio{16, 9}, 8000);
        {
            MVEdit edit(session, "");
            std::unique_ptr<MVObject> title = std::move(ground);
            if (isNested) {
                scene.AppendChild(std::move(title));
                title = std::make_unique<MVObjectComposition>(&scene);
                title->GetTransform().GetScale().constant = {2, 2};  // it fills the frame
            }
            AddObject(session, edit, std::move(title)).SetName("ground");
        }
        Delete(1, "q");
        DropPhoto("new");
        EXPECT_EQ(Look(), "p | ground | new | ") << isNested;
        // The nested title points to the scene, which lives only for this pass of the loop. It has
        // to leave the composition before the scene goes out of scope.
        Composition().RemoveChildren();
    }
}

TEST_F(SlideMarksTest, WhatAppearsLaterOnAPageWithoutItsPhotoBelongsToThat) {
    Composition().RemoveChildren();
    for (const char* name : {"p", "q", "r"}) DropPhoto(name);
    session.SetCurrentTime(5000);
    {
        MVEdit edit(session, "");
        AddObject(session, edit, std::make_unique<MVObjectShape>("")).SetName("heading");
    }
    Delete(1, "q");
    MVObject& added = Composition().InsertChild(0, MVImageSource("/s.png", kPhoto).CreateObject());  // in the timeline
    added.SetName("small");
    added.GetTransform().GetScale().constant = {0.2, 0.2};
    // The small picture comes 1000 after the start of the heading's slide, which lasts from 5000
    // to 10,000. Look therefore lists this slide in two parts. A single move must take both to the
    // front.
    SetTimeSpan(added, 6000, 10'000);
    EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
    EXPECT_EQ(Look(), "heading | heading small | p | r | ");
}

TEST_F(SlideMarksTest, PhotosFillTheirSlidesHoweverSmallTheyGet) {
    Composition().RemoveChildren();
    for (const char* name : {"p", "q", "r"}) DropPhoto(name);
    for (MVObject& photo : Composition().Objects()) photo.GetTransform().GetScale().constant = {0.3, 0.3};
    EXPECT_EQ(DuplicateSlide(task, session, 1), LResult::Done);
    Delete(1, "q");
    EXPECT_EQ(Look(), "p | q | r | ") << "the photo has taken its slide along";
    // In the timeline, the last one is put onto the first one.
    MVObject& last = *Composition().GetVisibleObjectsAt(12'000).at(0);
    MVObject& first = *Composition().GetVisibleObjectsAt(0).at(0);
    first.GetTransform().GetScale().constant = {1, 1};
    // The last photo now lies over the first one from 1000 to 5000. Deleting it there must take
    // neither time nor a slide from the first one, which keeps its 5000.
    SetTimeSpan(last, 1000, 5000);
    Delete(1, "r");
    EXPECT_EQ(Look(), "p | q | ");
    EXPECT_EQ(first.duration, 5000);
}

TEST_F(SlideMarksTest, ASlideIsCopiedToAnotherCompositionWithAParentThatHasNoChildren) {
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    for (const char* const name : {"p", "q"}) DropPhoto(name);
    Composition().InsertChild(0, std::make_unique<MVObjectNull>("")).duration = Composition().duration;
    CopyWholeSlide(session, 0);
    AddComposition(session, MakeComposition(session.GetProject()));
    session.commands.Run(session, kCmdPaste);
    EXPECT_EQ(ListSlides(Composition()), (std::vector<MVSlide>{{0, 5000}}));
}

TEST_F(SlideMarksTest, SmallPhotosKeepTheirSlidesInOtherCompositions) {
    session.commands.Add(ListEditCommands());
    Composition().RemoveChildren();
    for (const char* const name : {"p", "q"}) DropPhoto(name);
    for (MVObject& photo : Composition().Objects()) photo.GetTransform().GetScale().constant = {0.1, 0.1};
    const MVSerial first = Composition().Serial();
    // At a scale of 0.1 the photos look like logos. That they still count as photos is seen when
    // one is deleted, as its slide goes with it: "q | " remains of the two, and nothing of the
    // single one. Both the copy of a composition and a pasted slide must carry this along.
    for (const bool isCopied : {true, false}) {
        ChangeActiveComposition(session, first, "");
        if (isCopied) {
            CopyComposition(session);
        } else {
            CopyWholeSlide(session, 1);
            AddComposition(session, MakeComposition(session.GetProject()));
            session.commands.Run(session, kCmdPaste);
        }
        EXPECT_EQ(Look(), isCopied ? "p | q | " : "q | ");
        Delete(0);
        EXPECT_EQ(Look(), isCopied ? "q | " : "");
    }
}

}  // namespace
