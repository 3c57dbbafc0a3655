// Small shows with something in them that is easily overlooked when their slides change
#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "model/text_object.h"
#include "tests/editor/slide_show.h"

namespace {

// These tests build small shows from photos, films, texts, drawn figures and sounds, change their
// slides and compare where each object begins and ends afterwards. The helpers put objects into
// the composition in the order of the calls, and Begin empties it first, so that many shows can
// follow each other in one test. Most shows are rows of a table with a description, a function
// that builds and changes the show, and the expected names and times in the order of the children.
// The later tests look at what such a list can't show, such as keys, places and what covers what.
class SlideCasesTest : public SlidesTest {
protected:
    SlideCasesTest() {
        session.showsStoryboard = true;
        session.commands.Add(ListEditCommands());
    }
    void Begin(int64_t duration) {
        // Forgets what was remembered about the slides of the show before. Otherwise a length or
        // time from there could come back in this one.
        session.KeepSlideHistory({});
        Composition().RemoveChildren();
        Composition().duration = duration;
        session.SetCurrentTime(0);
    }
    // The object goes to the end of the children, so what is put first lies in front of what
    // follows. The reference lets a caller set flags or keys afterwards.
    MVObject& Put(std::unique_ptr<MVObject> object, const char* name, int64_t start, int64_t end) {
        object->SetName(name);
        SetTimeSpan(*object, start, end);
        return Composition().AppendChild(std::move(object));
    }
    MVObject& Photo(const char* name, int64_t start, int64_t end) {
        MVObject& photo = Put(MVImageSource(name, kPhoto).CreateObject(), name, start, end);
        // This key is taken away again by Small, and where a photo isn't to be a slide of its own.
        photo.GetTransform().GetPosition().AddKeyAtTime(0);
        return photo;
    }
    void Film(const char* name, int64_t start, int64_t end, int64_t inPoint = 0) {  // a part of one and the same
        std::unique_ptr<MVObject> film = MVVideoSource("film", LMediaVideoFormat(kPhoto), 60'000).CreateObject();
        film->inPoint = inPoint;
        // Keys are in the time of the film, which starts with its in point. A part from 10'000 on
        // has its key there, at the moment it appears.
        film->GetTransform().GetPosition().AddKeyAtTime(static_cast<double>(inPoint));
        Put(std::move(film), name, start, end);
    }
    MVObject& Text(const char* name, int64_t start, int64_t end) {
        return Put(std::make_unique<MVObjectText>(name), name, start, end);
    }
    // With another place on each slide
    MVObject& Figure(const char* name, int64_t start, int64_t end, const std::vector<double>& slides) {
        MVObject& figure = Put(std::make_unique<MVObjectShape>(name), name, start, end);
        // The place is derived from the time, 4000 giving 0.04, so no two keys are alike. An empty
        // list leaves the figure without keys.
        for (const double time : slides) figure.GetTransform().GetPosition().SetKeyAtTime({time / 1e5, 0}, time);
        return figure;
    }
    MVObject& Sound(const char* name, int channels, int64_t length, int64_t start, int64_t end, int64_t inPoint = 0) {
        // The length is that of the whole recording, while start and end are the part that is
        // heard. The rest is what a sound can still be extended by.
        std::unique_ptr<MVObject> sound = MVAudioSource(name, 1000, channels, length).CreateObject();
        sound->inPoint = inPoint;
        return Put(std::move(sound), name, start, end);
    }
    void FadeIn(MVObject& object) {
        // Times count from the start of the object: one that begins at 4000 is fully visible at
        // 5000.
        object.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
        object.GetTransform().GetOpacity().SetKeyAtTime(1, 1000);
    }
    void Small(MVObject& picture, double x = 0) {
        picture.GetTransform().GetPosition().RemoveKeys();
        // The keys have to go first, since the place is now given by the constant.
        picture.GetTransform().GetPosition().constant = {x, 0};
        picture.GetTransform().GetScale().constant = {0.1, 0.1};
    }
    void Move(const char* photo, const char* place) {
        // Both names are turned into slide numbers before anything moves, so the photo gets the
        // number that the other one had.
        EXPECT_EQ(MoveSlide(task, session, SlideOf(photo), SlideOf(place)), LResult::Done);
    }
    void SetLength(size_t slide, double length) {
        EXPECT_EQ(SetSlideLength(task, session, slide, length), LResult::Done);
    }
};

TEST_F(SlideCasesTest, RareThingsStayInPlace) {
    const struct {
        const char* about;
        std::function<void()> show;
        const char* expected;
    } cases[] = {
        {"A new photo fills the gap behind the last one, though others wait behind the end.",
         [&] {
             // The gap from 8000 to 12'000 is shorter than the 5000 a new photo gets. It ends at
             // 13'000, exactly where the hidden one begins, which stays.
             Begin(12'000);
             Photo("a", 0, 4000), Photo("b", 4000, 8000), Photo("hidden", 13'000, 17'000);
             AddPhoto();
         },
         "a 0-4000 b 4000-8000 photo 8000-13000 hidden 13000-17000 "},
        {"Words about a film that was made faster keep their new time on it when it gets shorter, and longer again.",
         [&] {
             Begin(16'000);
             Film("film", 0, 10'000), Photo("a", 10'000, 16'000);
             Sound("words", 1, 1000, 6000, 7000).flags |= kIsWords;
             // At double speed the film lasts 5000, and the words begin at 6000 / 2 = 3000. Their
             // own length of 1000 stays. The lengths set next must not shift them from there.
             SetObjectSpeed(session, find("film")->Serial(), 2);
             SetLength(0, 4000), SetLength(0, 5000);
         },
         "film 0-5000 a 5000-11000 words 3000-4000 "},
        {"A badge on the only drawn slide comes after the same time when that is long enough again.",
         [&] {
             Begin(6000);
             Small(Photo("badge", 3000, 6000)), Figure("fox", 0, 6000, {0});
             // At 2000 the slide ends before the badge would begin. Its start at 3000 has to be
             // remembered until the slide is long enough again.
             SetLength(0, 2000), SetLength(0, 6000);
         },
         "badge 3000-6000 fox 0-6000 "},
        {"A photo that fills a white slide among others is no longer than that, though a song goes on behind them.",
         [&] {
             Begin(30'000);
             Photo("a", 0, 4000), Photo("b", 4000, 8000), Photo("c", 8000, 12'000), Text("text", 4000, 8000);
             DeleteObjects(session, {find("b")->Serial()}, "");
             // Lies in the white slide from 4000 to 8000 that the deleted photo left. The new one
             // gets these 4000 and not the usual 5000.
             session.SetCurrentTime(5000);
             AddPhoto();
         },
         "photo 4000-8000 a 0-4000 c 8000-12000 text 4000-8000 "},
        {"A heading that begins in the gap behind the first photo belongs to the next ones.",
         [&] {
             Begin(18'000);
             Photo("a", 0, 2000), Photo("b", 6000, 10'000), Photo("c", 10'000, 14'000), Photo("d", 14'000, 18'000);
             // Begins at 2500, between the end of the first photo at 2000 and the next one at
             // 6000. After the move it begins with the photo that is now at 6000.
             Text("heading", 2500, 18'000);
             Move("d", "b");
         },
         "a 0-2000 b 10000-14000 c 14000-18000 d 6000-10000 heading 6000-18000 "},
        {"The ground behind a photo goes along when that comes behind another one.",
         [&] {
             Begin(12'000);
             for (MVObject* const photo : {&Photo("a", 0, 5000), &Photo("b", 4000, 9000)}) {
                 // Each photo fades out in its last 1000, while the next one is there already: the
                 // second begins at 4000, the third at 8000. The overlap has to survive the
                 // exchange.
                 photo->GetTransform().GetOpacity().SetKeyAtTime(1, 4000);
                 photo->GetTransform().GetOpacity().SetKeyAtTime(0, 5000);
             }
             auto& ground = static_cast<MVObjectShape&>(Figure("ground", 0, 5000, {}));
             ground.GetVertexPath().SetRectangle(-2, -2, 4, 4);
             // Puts the ground next to the first photo in the order. It must have the same times
             // as that photo after the move, 4000 to 9000.
             Composition().MoveInOrder({&ground}, *find("a"), true);
             Photo("c", 8000, 12'000);
             Move("b", "a");
         },
         "b 0-5000 a 4000-9000 ground 4000-9000 c 8000-12000 "},
        {"A slide closes with its title, though there was another parent on the one before.",
         [&] {
             Begin(12'000);
             Photo("a", 0, 4000), Figure("title", 4000, 8000, {0}), Photo("b", 8000, 12'000);
             Put(std::make_unique<MVObjectNull>(""), "parent", 0, 4000);
             Put(std::make_unique<MVObjectNull>(""), "other", 4000, 8000);
             session.SetCurrentTime(4000);
             // With both gone, nothing is left on the slide from 4000 to 8000. The last photo
             // moves up to 4000, and the remaining parent reaches to the new end at 8000.
             Select("title, other");
             session.commands.Run(session, kCmdDelete);
         },
         "a 0-4000 b 4000-8000 parent 0-8000 "},
        {"What is said about both parts of a film goes along with the first one.",
         [&] {
             Begin(12'000);
             Film("first", 0, 3000), Film("second", 3000, 9000, 10'000);
             // The words cover 3000 of the first part and 6000 of the second. They go with the
             // first, which must then last 9000 itself: from 6000 to 15'000.
             Sound("words", 1, 9000, 0, 9000);
             Move("second", "first");
         },
         "first 6000-15000 second 0-6000 words 6000-15000 "},
        {"A long narration goes on over new photos, though little of it was heard until then.",
         [&] {
             Begin(15'000);
             Photo("a", 0, 5000), Photo("b", 5000, 15'000);
             // Only 10'000 of 100'000 are heard so far, so there is enough left to go on under the
             // photo that is added from 15'000 to 20'000.
             Sound("narration", 1, 100'000, 5000, 15'000).flags |= kIsSong;
             AddPhoto();
         },
         "a 0-5000 photo 15000-20000 b 5000-15000 narration 5000-20000 "},
        {"Parts of a narration over several drawn slides stay when these change places.",
         [&] {
             Begin(12'000);
             Figure("fox", 0, 12'000, {0, 2000, 4000, 6000, 8000, 10'000});
             // The slides are 2000 long, and each part of the voice runs over more than two of
             // them. Neither belongs to a single slide, so both keep their times.
             Sound("voice", 1, 60'000, 300, 5000);
             Sound("voice", 1, 60'000, 5300, 10'000, 7000);
             EXPECT_EQ(MoveSlide(task, session, 5, 0), LResult::Done);
         },
         "fox 0-12000 voice 300-5000 voice 5300-10000 "},
        {"They aren't heard together, either, if one of them goes along with its slide.",
         [&] {
             Begin(24'000);
             Figure("fox", 0, 24'000, {0, 6000, 12'000, 18'000});
             Sound("voice", 1, 50'000, 0, 14'000);
             // This part belongs to the last slide, which moves to 6000. The first part is heard
             // until 14'000, so this one waits until then and ends at 20'000. The slide lasts
             // 14'000 instead of 6000, and the show grows from 24'000 to 32'000.
             Sound("voice", 1, 50'000, 18'000, 24'000, 15'000);
             EXPECT_EQ(MoveSlide(task, session, 3, 1), LResult::Done);
         },
         "fox 0-32000 voice 0-14000 voice 14000-20000 "},
        {"The last drawn slide stays until its words from the timeline end.",
         [&] {
             Begin(18'000);
             // The voice is longer than its slide of 6000. In the last place, from 12'000 on,
             // nothing follows that it could run into, so the slide gets its 7400 and the show
             // ends at 19'400.
             Figure("fox", 0, 18'000, {0, 6000, 12'000}), Sound("voice", 1, 7400, 6000, 13'400);
             EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
         },
         "fox 0-19400 voice 12000-19400 "},
        {"A drawn slide also waits with short words from the timeline until the sentence before has ended.",
         [&] {
             Begin(9000);
             Figure("fox", 0, 9000, {0, 3000, 6000});
             // The slide with the short words comes to 3000, but the sentence ends at 3500. The
             // words wait these 500, and the show gets as much longer, 9500.
             Sound("sentence", 1, 3500, 0, 3500), Sound("short", 1, 1000, 6000, 7000);
             EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
         },
         "fox 0-9500 sentence 0-3500 short 3500-4500 "},
        {"Two sentences on the last drawn slide, for which a shorter length was typed, are heard with it elsewhere, "
         "too.",
         [&] {
             Begin(11'000);
             Figure("fox", 0, 11'000, {0, 5000}), Text("letter", 5000, 11'000);
             Sound("first", 1, 3000, 5000, 8000).flags |= kIsWords;
             Sound("second", 1, 3000, 8000, 11'000).flags |= kIsWords | kFollowsWords;
             // The typed 3000 has room for one of the two sentences only. In its new place the
             // slide lasts 6000, 3000 for each, and the whole show 11'000 as before.
             SetLength(1, 3000);
             EXPECT_EQ(MoveSlide(task, session, 1, 0), LResult::Done);
         },
         "fox 0-11000 letter 0-6000 first 0-3000 second 3000-6000 "},
        {"A text that ended before its drawn slide, and gets longer than that, doesn't cover the next one.",
         [&] {
             Begin(12'000);
             Figure("fox", 0, 12'000, {0, 4000, 8000});
             // The text would end at 9000, 1000 after its slide. The slide gets longer by that,
             // and so does the figure, from 12'000 to 13'000.
             SetObjectDuration(session, Text("text", 4000, 7000).Serial(), 5000);
         },
         "fox 0-13000 text 4000-9000 "},
        {"Over a film, it does: that would end before the show.",
         [&] {
             Begin(12'000);
             // The film starts at 48'000 of 60'000, so exactly the 12'000 of the show are left. A
             // longer slide would have no picture at its end, and the text covers the next one
             // instead.
             Film("film", 0, 12'000, 48'000), Figure("fox", 0, 12'000, {0, 4000, 8000});
             SetObjectDuration(session, Text("text", 4000, 7000).Serial(), 5000);
         },
         "film 0-12000 fox 0-12000 text 4000-9000 "},
        {"Two songs follow each other below a show that begins with drawn slides, whatever is moved there.",
         [&] {
             Begin(16'000);
             Figure("fox", 0, 8000, {0, 4000}), Photo("a", 8000, 12'000), Photo("b", 12'000, 16'000);
             Sound("one", 2, 100'000, 0, 4000), Sound("two", 2, 90'000, 4000, 16'000);
             // The figure counts as two slides, so number 2 is the first photo. The change of
             // songs at 4000 stays, though another slide begins there now.
             EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
         },
         "fox 4000-12000 a 0-4000 b 12000-16000 one 0-4000 two 4000-16000 "},
        {"Music of its own goes along with a title, and the song below the photos begins with the first of them.",
         [&] {
             Begin(17'000);
             Text("title", 0, 5000), Photo("a", 5000, 9000), Photo("b", 9000, 13'000), Photo("c", 13'000, 17'000);
             Sound("own", 2, 30'000, 0, 5000), Sound("song", 2, 100'000, 5000, 17'000);
             // The title takes its own music along to 8000. The other song began at 5000 with the
             // first photo, which is now at 0, so it covers all 17'000.
             EXPECT_EQ(MoveSlide(task, session, 0, 2), LResult::Done);
         },
         "title 8000-13000 a 0-4000 b 4000-8000 c 13000-17000 own 8000-13000 song 0-17000 "},
        {"A part of a narration goes along with its photo, though it begins where a song ends.",
         [&] {
             Begin(12'000);
             Photo("a", 0, 4000), Photo("b", 4000, 8000), Photo("c", 8000, 12'000);
             Sound("one", 2, 100'000, 0, 4000), Sound("two", 2, 90'000, 4000, 12'000);
             // The second part of the voice begins at 4000 like the second song, but only the
             // voice moves with the photo to 8000.
             Sound("voice", 1, 60'000, 0, 3000), Sound("voice", 1, 60'000, 4000, 7000, 3000);
             Move("b", "c");
         },
         "a 0-4000 b 8000-12000 c 4000-8000 one 0-4000 two 4000-12000 voice 0-3000 voice 8000-11000 "},
        {"A title that becomes the last slide stays until its words from the timeline end.",
         [&] {
             Begin(12'000);
             Photo("a", 0, 4000), Photo("b", 8000, 12'000);
             Text("title", 4000, 8000).GetTransform().GetPosition().AddKeyAtTime(0);
             // The voice ends 1000 after its title. Once this is the last slide, it gets these
             // 1000 as well and lasts from 8000 to 13'000.
             Sound("voice", 1, 5000, 4000, 9000);
             Move("b", "a");
         },
         "a 4000-8000 b 0-4000 title 8000-13000 voice 8000-13000 "},
        {"Old songs with a single channel aren't heard together, though one of them comes back behind the other.",
         [&] {
             Begin(30'000);
             Photo("a", 0, 10'000), Photo("b", 10'000, 15'000), Photo("c", 15'000, 25'000), Photo("d", 25'000, 30'000);
             Sound("one", 1, 150'000, 0, 6000), Sound("two", 1, 150'000, 6000, 15'000);
             // Goes on at 6000, where the first part of the same song stopped. All three must keep
             // their order and times while the photos above them change places.
             Sound("one", 1, 150'000, 15'000, 30'000, 6000);
             Move("b", "c");
         },
         "a 0-10000 b 20000-25000 c 10000-20000 d 25000-30000 one 0-6000 two 6000-15000 one 15000-30000 "},
        {"A new photo comes behind what was typed on its white slide, also if that lies behind the other photos.",
         [&] {
             Begin(12'000);
             Photo("a", 0, 4000), Photo("b", 4000, 8000), Photo("c", 8000, 12'000), Text("left", 4000, 8000);
             DeleteObjects(session, {find("b")->Serial()}, "");
             // Typed after the photo was deleted. The new photo has to lie behind this text and
             // therefore comes last among the children, though the other photos lie further in
             // front.
             Text("typed", 4000, 8000);
             session.SetCurrentTime(5000);
             AddPhoto();
         },
         "a 0-4000 c 8000-12000 left 4000-8000 typed 4000-8000 photo 4000-8000 "},
        {"A text begins with its slide, though a caption that came with that ends while the photo fades in.",
         [&] {
             Begin(8000);
             Photo("a", 0, 4000);
             FadeIn(Photo("b", 4000, 8000));
             Text("caption", 4000, 5000);
             // The caption has ended and the photo is fully visible since 5000. Still, the text
             // must begin at 4000 with the slide and not at either of these moments.
             session.SetCurrentTime(6000);
             MVEdit edit(session, "");
             AddObject(session, edit, std::make_unique<MVObjectText>("text"));
         },
         "text 4000-8000 a 0-4000 b 4000-8000 caption 4000-5000 "},
        {"A text is there for all of a slide whose title disappears earlier.",
         [&] {
             Begin(12'000);
             Photo("a", 0, 4000), Figure("title", 4000, 6000, {0}), Photo("b", 8000, 12'000);
             // The title is gone since 6000 and the next photo comes at 8000. The text gets the
             // whole slide from 4000 to 8000, not just the empty rest.
             session.SetCurrentTime(7000);
             MVEdit edit(session, "");
             AddObject(session, edit, std::make_unique<MVObjectText>("text"));
         },
         "text 4000-8000 a 0-4000 title 4000-6000 b 8000-12000 "},
        {"A copied cartoon doesn't bring its song twice, though that begins on the second slide.",
         [&] {
             Begin(60'000);
             // The song begins 20'000 after the figure. It is expected once, at 80'000, again
             // 20'000 after the start of the figure that begins at 60'000.
             Figure("fox", 0, 60'000, {0, 20'000, 40'000}), Sound("song", 2, 60'000, 20'000, 60'000);
             session.commands.Run(session, kCmdSelectAll);
             session.commands.Run(session, kCmdCopy);
             session.commands.Run(session, kCmdPaste);
         },
         "fox 0-60000 fox 60000-120000 song 80000-120000 "},
        {"A caption makes place for a sticker on the next photo, though others have the same one elsewhere.",
         [&] {
             Begin(12'000);
             Small(Photo("s", 0, 4000), 0.4), Small(Photo("s", 4000, 8000));
             FadeIn(Photo("b", 4000, 8000));
             // The first photo lasts 1000 longer than its slide, as the next one fades in above
             // it. After the move the third photo precedes that one and lasts until 9000 instead,
             // but its caption ends at 8000, where the sticker begins.
             Photo("a", 0, 5000), Photo("c", 8000, 12'000), Text("caption", 8000, 12'000);
             Move("c", "b");
         },
         "s 0-4000 s 8000-12000 b 8000-12000 a 0-4000 c 4000-9000 caption 4000-8000 "},
        {"A longer song takes the place of the first one.",
         [&] {
             Begin(100'000);
             for (int i = 0; i < 5; ++i) Photo("a", 20'000 * i, 20'000 * (i + 1));
             Sound("first", 2, 30'000, 0, 30'000), Sound("second", 2, 30'000, 30'000, 60'000);
             DeleteObjects(session, {find("first")->Serial()}, "");
             // The song is 200'000 long, but the second one begins at 30'000, so it gets just the
             // gap that the deleted one left.
             AddMedia(MVAudioSource("new", 1000, 2, 200'000).CreateObject());
         },
         "a 0-20000 a 20000-40000 a 40000-60000 a 60000-80000 new 0-30000 a 80000-100000 second 30000-60000 "},
        {"A photo that was added to a moving title in the timeline is no slide of its own.",
         [&] {
             Begin(8000);
             FadeIn(Text("title", 0, 8000));
             // Without the key the photo counts as a part of the title's slide. The next photo
             // thus comes behind the whole show, at 8000, and not at the end of this one.
             Photo("a", 3000, 6000).GetTransform().GetPosition().RemoveKeys();
             AddPhoto();
         },
         "title 0-8000 photo 8000-13000 a 3000-6000 "},
        {"A second song follows the one that the user has cut on the only slide.",
         [&] {
             Begin(60'000);
             // The song could go on for 60'000 more, but was cut at 30'000. The new one begins
             // there and must not make the first one longer.
             Photo("a", 0, 60'000), Sound("first", 2, 90'000, 0, 30'000).flags |= kIsSong;
             AddMedia(MVAudioSource("second", 1000, 2, 90'000).CreateObject());
         },
         "second 30000-60000 a 0-60000 first 0-30000 "},
    };
    // Begin clears the show for each row. EXPECT goes on after a failure, so one run reports all
    // rows that don't match, each with its description.
    for (const auto& each : cases) {
        each.show();
        EXPECT_EQ(times(), each.expected) << each.about;
    }
}

// One that ends under the last photo is music, too, though it began in its middle and is as short as words.
TEST_F(SlideCasesTest, SongsThatFollowEachOtherAreNeverHeardTogether) {
    Begin(20'000);
    for (int i = 0; i < 4; ++i) Photo(std::string(1, static_cast<char>('a' + i)).c_str(), 5000 * i, 5000 * (i + 1));
    const MVObject& first = Sound("первая", 2, 60'000, 0, 15'000);
    const MVObject& second = Sound("вторая", 2, 60'000, 15'000, 20'000, 30'000);
    // Takes 5000 out of the middle of the first song's time. Whichever song is shortened or
    // shifted, the first has to end before the second begins.
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_LE(first.GetEnd(), second.GetStart()) << times();
}

TEST_F(SlideCasesTest, ABallStillFliesWhenTheFirstSlideComesToTheEndOfItsWay) {
    Begin(5000);
    Figure("человек", 0, 5000, {0, 1000, 2000, 3000, 4000});
    // The ball flies evenly through nearly the whole show and has no key at the start of a slide.
    const MVObject& ball = Figure("мяч", 0, 5000, {200, 4800});
    EXPECT_EQ(MoveSlide(task, session, 0, 5), LResult::Done);
    // Turns the time of the show into that of the ball and gives the place of its center then.
    // Comparing two moments shows its direction without fixing exact places.
    const auto getPlace = [&](int64_t time) { return ball.LocalToWorld({}, ball.GetLocalTime(time)).x; };
    EXPECT_LT(getPlace(500), getPlace(2500));
}

TEST_F(SlideCasesTest, ABadgeIsPaleOnTheSamePhotoWhereverThatIsMoved) {
    Begin(15'000);
    for (const char* const name : {"a", "b", "c"}) Photo(name, 5000 * (name[0] - 'a'), 5000 * (name[0] - 'a' + 1));
    MVObject& badge = Text("значок", 0, 15'000);
    // The opacity is 1 at 10'500 and 0.25 from 10'800 on, both within the last photo, which begins
    // at 10'000.
    for (const int i : {0, 1}) badge.GetTransform().GetOpacity().SetKeyAtTime(1 - 0.75 * i, 10'500 + 300 * i);
    EXPECT_EQ(MoveSlide(task, session, 2, 0), LResult::Done);
    const auto getOpacity = [&](int64_t time) {
        return badge.GetTransform().GetOpacity().GetValueAtTime(static_cast<double>(badge.GetLocalTime(time)));
    };
    // The photo is at 0 now, so the badge turns pale by 800 and is still so at 3000. At 13'000
    // another photo is seen, on which it must be fully visible again.
    EXPECT_EQ(getOpacity(3000), 0.25);
    EXPECT_EQ(getOpacity(13'000), 1);
}

// What flashes at its end doesn't go on flashing, also if damaged keys do so all at once.
TEST_F(SlideCasesTest, AFlashIsNoRhythm) {
    for (const double step : {0, 20}) {
        Begin(15'000);
        for (const char* const name : {"a", "b", "c"}) Photo(name, 5000 * (name[0] - 'a'), 5000 * (name[0] - 'a' + 1));
        MVNumberParameter& angle = Text("лампа", 0, 15'000).GetTransform().GetRotation();
        for (const double time : {100, 7000}) angle.InsertKey(time, time);
        // With a step of 20 the keys are at 14'920, 14'940 and so on up to 15'000, with values 0
        // and 1 in turn. With 0 all five share the time 15'000, which leaves no distance to
        // continue with.
        for (int i = 0; i < 5; ++i) angle.InsertKey(i % 2, 15'000 + step * (i - 4));
        AddPhoto();
        // There are seven keys before the photo is added. Repeating the flash every 20 over its
        // 5000 would add about 250, so a limit of 10 tells the two apart.
        EXPECT_LT(angle.Keys().size(), 10U) << step;
    }
}

// Also if the ground lies on a heading, or the next caption comes a moment before its photo has faded in
TEST_F(SlideCasesTest, ACaptionStaysInFrontOfItsGroundWhenTheNextPhotoGoes) {
    for (const bool isOnHeading : {true, false}) {
        Begin(15'000);
        const auto draw = [&](const char* name, int64_t end, double top, double height) {
            auto area = std::make_unique<MVObjectShape>(name);
            area->GetVertexPath().SetRectangle(-0.8, top, 1.6, height);
            Put(std::move(area), name, 0, end);
        };
        draw("caption", 5000, 0.1, 0.1);
        // The ground reaches from 0 to 0.3 around the caption at 0.1 to 0.2, or from -0.35 to
        // 0.25, where it also covers a part of the heading at -0.4 to -0.3.
        draw("ground", 5000, isOnHeading ? -0.35 : 0, 0.3 + (isOnHeading ? 0.3 : 0));
        draw("heading", 15'000, -0.4, 0.1);
        Photo("a", 0, 5000);
        // The last photo has faded in at 11'000. The caption comes exactly then, or 34 earlier.
        Text("next caption", isOnHeading ? 11'000 : 10'966, 15'000);
        FadeIn(Photo("c", 10'000, 15'000));
        Photo("b", 5000, 11'000);
        EXPECT_EQ(DeleteSlide(task, session, SlideOf("b")), LResult::Done);
        // The caption has to be directly in front of the ground. The other way round, the ground
        // would hide it.
        EXPECT_EQ(Composition().IndexOfChild(*find("caption")) + 1, Composition().IndexOfChild(*find("ground")))
            << Names();
    }
}

TEST_F(SlideCasesTest, AnArrowThatAppearsEarlierOnAShorterSlideBeginsNoOther) {
    Begin(12'000);
    Photo("a", 0, 4000);
    for (const auto& [name, start, page] :
         {std::tuple{"ball", 4000, 4000}, {"ball 1", 8000, 8000}, {"arrow", 9000, 8000}}) {
        MVObject& drawn = Put(std::make_unique<MVObjectShape>(name), name, start, page + 4000);
        // The key tells where the drawn page begins, counted from the start of the object. For the
        // arrow that is 8000 - 9000 = -1000, so it shares the page of the second ball.
        drawn.GetTransform().GetAnchor().AddKeyAtTime(page - start).flags |= kBeginsDrawnPage;
    }
    // The slide now ends at 9000, just when the arrow would appear, so the arrow has to come
    // earlier. There must still be three starts, with none for the arrow.
    SetLength(2, 1000);
    EXPECT_EQ(starts(), (std::vector<double>{0, 4000, 8000})) << times();
}

}  // namespace
