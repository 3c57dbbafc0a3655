// Random slide shows, changed in random ways. A show is a list of pages, one for each photo, and each command must
// change nothing but that list: what lay on a photo still does, and the photo is still seen as before.
#include <random>

#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/slides/slide_clipboard.h"
#include "editor/slides/slide_music.h"
#include "editor/write_value.h"
#include "model/text_object.h"
#include "tests/editor/slide_show.h"

namespace {

// In milliseconds. MakeShow gives each page at least 4000 of them, so the fade at its start is
// over well before its middle, where Describe looks at the photo.
constexpr int64_t kFade = 1000;

// How each photo appears. With the last three, it begins while the one before it is still there.
enum class Fade { None, FromBackground, InFront, Behind, Both };

using Pages = std::vector<std::string>;  // the photo, how it is seen, and what lies on it

// Each test builds a show straight in the composition, runs commands on it, and makes the same
// change by hand to a list of strings. Describe or DescribeSlides then turns the real show into
// such strings, and the two lists must be equal. The strings hold lengths and offsets but no
// absolute times, so a page reads the same wherever it is moved. The random numbers start from a
// fixed seed, so a failing round comes back on the next run; one more draw anywhere changes all
// the shows after it.
class SlideLawsTest : public SlidesTest {
protected:
    SlideLawsTest() {
        session.commands.Add(ListEditCommands());
        session.showsStoryboard = true;
    }

    // From 0 to count - 1. The count must be above zero, for the remainder of a division by zero
    // is undefined; that is why callers with Any(count - 1) need at least two pages.
    int Any(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
    bool IsChosen(int percent) { return Any(100) < percent; }

    // Place 0 is the front: Look and Describe take a child with a lower index to cover those after
    // it. The reference returned is to the object in the composition, so callers can still set its
    // keys.
    MVObject& Add(std::unique_ptr<MVObject> object, const std::string& name, int64_t start, int64_t end,
                  size_t place = 0) {
        object->SetName(name);
        SetTimeSpan(*object, start, end);
        return Composition().InsertChild(place, std::move(object));
    }

    // Photos "a", "b" and so on, and things that are called after them
    void MakeShow() {
        Composition().RemoveChildren();
        fade_ = static_cast<Fade>(Any(5));
        int64_t end = 0;
        // From 2 to 5 photos. The tests choose a second page that differs from the first, so one
        // photo would not do.
        const int count = 2 + Any(4);
        for (int i = 0; i < count; ++i) {
            // The start takes the old end, and the end moves on by 4000 to 6000 ms, so pages
            // follow each other without a gap: 0 to 5000, then 5000 to 9500.
            const int64_t start = std::exchange(end, end + 4000 + 500 * Any(5));
            // This relies on the order of the values in Fade: InFront and those after it overlap.
            // The last photo has none to overlap, so it ends with the show.
            AddPage(std::string(1, static_cast<char>('a' + i)), start, end, fade_ >= Fade::InFront && i + 1 < count);
        }
        Composition().duration = end;
        // With a single photo left, nothing tells a logo or a short song from what belongs to it.
        const bool isShort = count > 2 && IsChosen(50);
        // A short song stops 1500 ms before the end, which is within the last page. The long one
        // outlasts any show made here: five pages of 6000 ms are 30000, and 60000 once all of it
        // is copied.
        const int64_t length = isShort ? end - 1500 : 200'000;
        // It is added after the pages and at place 0, so it lies in front of them all.
        if (count > 2 && IsChosen(30)) Add(std::make_unique<MVObjectShape>(""), "logo", 0, end);
        if (IsChosen(50))
            Add(MVAudioSource("/a.wav", 1000, 2, length).CreateObject(), "music", 0, std::min(length, end));
    }

    // The page lasts from start to end, but with goesOn its photo stays for about kFade longer,
    // while the next one appears.
    void AddPage(const std::string& name, int64_t start, int64_t end, bool goesOn) {
        const LImageFormat format(PixelBGR24, 1280, 720);
        std::unique_ptr<MVObject> made = MVImageSource(name, format).CreateObject();
        if (IsChosen(15)) {
            made = MVVideoSource("/" + name + ".mp4", LMediaVideoFormat(format), 60'000).CreateObject();
            made->inPoint = 3000;
        }
        // A user who overlaps photos by hand doesn't hit the exact length, so the overlap is 960
        // to 1040 ms, in steps of 20. Films get exactly 1000.
        const int64_t byEye = made->GetSourceDuration() > 0 ? 0 : 20 * (Any(5) - 2);
        const int64_t photoEnd = end + (goesOn ? kFade + byEye : 0);
        // With Behind, the next photo doesn't fade in. It must lie under the one before, which
        // fades out over it; in front, it would cover that one at once.
        const size_t place = fade_ == Fade::Behind ? Composition().GetChildren().size() : 0;
        MVObject& photo = Add(std::move(made), name, start, photoEnd, place);
        // Keys are set in the object's own time, which begins at inPoint and not at zero. A film
        // with a page of 5000 ms that goes on has its keys between 3000 and 9000.
        const auto first = static_cast<double>(photo.inPoint), last = first + static_cast<double>(photo.duration);
        MVPointParameter& position = photo.GetTransform().GetPosition();
        MVNumberParameter& opacity = photo.GetTransform().GetOpacity();
        position.AddKeyAtTime(first);
        // The photo arrives 100 ms before its last kFade. On a page of 4000 ms with an overlap of
        // 1000, that is at 3900, so it is still on its way at the middle of the page, and a wrong
        // shift of the keys shows in what Describe prints.
        if (IsChosen(20)) position.SetKeyAtTime({0.1, 0}, last - kFade - 100);
        if (fade_ != Fade::None && fade_ != Fade::Behind) {
            opacity.SetKeyAtTime(0, first);
            opacity.SetKeyAtTime(1, first + kFade);
        }
        // With Both, the old photo fades out while the new one fades in. The last photo has no
        // goesOn and stays in full view to the end.
        if (goesOn && fade_ >= Fade::Behind) {
            opacity.SetKeyAtTime(1, last - kFade);
            opacity.SetKeyAtTime(0, last);
        }

        if (IsChosen(50)) {
            // A caption starts 0 to 1500 ms into its page. Most last 2000 ms and so end by 3500,
            // within the shortest page; the others last as long as the photo or up to 400 ms more,
            // and may reach into the next page.
            const int64_t from = start + 500 * Any(4), to = IsChosen(30) ? photoEnd + 100 * Any(5) : from + 2000;
            // The space in the name matters: by it, Describe tells what belongs to a photo from
            // the logo and the music.
            MVObject& caption = Add(std::make_unique<MVObjectShape>(""), "caption " + name, from, to);
            if (IsChosen(30)) {
                caption.GetTransform().GetOpacity().SetKeyAtTime(0, 0);
                caption.GetTransform().GetOpacity().SetKeyAtTime(1, 500);
            }
            const double arrival = 600.0 * Any(2);
            if (IsChosen(30)) {
                caption.GetTransform().GetPosition().SetKeyAtTime({1, 0}, arrival);
                caption.GetTransform().GetPosition().SetKeyAtTime({0, 0}, arrival + 600);
            }
        }
        // If those about a film went on over the next photo, its own words would wait.
        const int64_t longest = photo.GetSourceDuration() > 0 ? 2500 : end - start;
        // On a page of 5000 ms, the words of a photo last 3500 or all 5000, and those of a film
        // 2500.
        const int64_t length = std::min<int64_t>(IsChosen(70) ? 3500 : end - start, longest);
        if (IsChosen(30))
            Add(MVAudioSource("/b.wav", 1000, 1, length).CreateObject(), "words " + name, start, start + length);
    }

    // If the last character is a digit, two characters go, the space as well: "caption a 2"
    // becomes "caption a", so a copy reads like its original. The name must not be empty, as
    // back() needs a character.
    static std::string GetBaseName(const MVObject& object) {  // without the number of a copy
        const std::string& name = object.GetName();
        return std::isdigit(name.back()) ? name.substr(0, name.size() - 2) : name;
    }
    // In order of time, so the index in this list is the number of the page. It is made anew on
    // each call: after a command, the same number may mean another photo.
    std::vector<MVObject*> Photos() {
        std::vector<MVObject*> photos = Composition().ListObjects();
        std::erase_if(photos, [](const MVObject* object) { return !IsPicture(*object); });
        std::ranges::sort(photos, {}, &MVObject::GetStart);
        return photos;
    }
    // A page ends where the next photo starts, not where its own ends, since that one may go on
    // under the fade. With "a" from 0 to 6000 and "b" from 5000, page 0 ends at 5000.
    int64_t EndOfPage(size_t page) {
        return page + 1 < Photos().size() ? Photos()[page + 1]->GetStart() : Composition().duration;
    }
    // How much of the background is seen, and which photo covers most of it.
    std::pair<double, std::string> Look(int64_t time) {
        std::string photo;
        double rest = 1;
        // From front to back: each photo gets its opacity's share of what those before it left.
        for (MVObject& object : Composition().Objects()) {
            if (!IsPicture(object) || !Composition().IsObjectThere(object, time)) continue;
            const double opacity = object.GetTransform().GetOpacity().GetValueAtTime(object.GetLocalTime(time));
            // With 0.3 in front of a full photo, the shares are 0.3 and 0.7, and the one behind is
            // named. The shares add up to no more than 1, so two can't both exceed half; at an
            // even split, the name stays empty.
            if (rest * opacity > 0.5) photo = GetBaseName(object);
            rest *= 1 - opacity;
        }
        return {rest, photo};
    }

    // Makes one string for each photo, such as "a 5000 ms, at 0.000, caption a 500+2000": its
    // length, its position in the middle, then the start and length of what lies on it. Anything
    // wrong with the view is added in words, so it makes the comparison fail.
    Pages Describe() {
        Pages pages;
        const std::vector<MVObject*> photos = Photos();
        for (size_t i = 0; i < photos.size(); ++i) {
            const bool isFilm = photos[i]->GetSourceDuration() > 0;  // it keeps its end, over which others fade in
            const int64_t start = photos[i]->GetStart(), end = isFilm ? photos[i]->GetEnd() : EndOfPage(i);
            // Captions are measured up to here and no further. Some outlast their page by a
            // varying time, and that part may change when another photo comes next.
            const int64_t middle = (start + end) / 2, captionsEnd = end - (isFilm ? kFade : 0);
            const double moved =
                photos[i]->GetTransform().GetPosition().GetValueAtTime(photos[i]->GetLocalTime(middle)).x;
            std::string& page = pages.emplace_back(GetBaseName(*photos[i]));
            page += FormatString(" %d ms, at %.3f", end - start, moved);
            // The background must be exactly 0.0, which takes an opacity of exactly 1: in the
            // middle of the page, nothing may shine through or cover the photo.
            if (Look(middle) != std::pair(0.0, GetBaseName(*photos[i]))) page += ", hidden";
            double background = 0;
            for (int64_t time = start; time < start + 2 * kFade; time += 100)
                background = std::max(background, Look(time).first);
            // The first photo of the original show may fade in from the background, as none comes
            // before it. This holds for "a" in the first place alone: when moved elsewhere it must
            // not show the background, nor may another photo that becomes the first.
            const bool fadesFromBackground = fade_ == Fade::FromBackground || (i == 0 && page[0] == 'a');
            if (fadesFromBackground) background = 0;
            // When one photo fades in while the other fades out, some background is normal:
            // halfway, 0.5 of 0.5 is left, which is 0.25, and an overlap that is 40 ms off adds a
            // little. Above 0.3, a fade has lost its partner.
            if (background > 0.3) page += ", with background";
            std::vector<std::string> others;
            for (const MVObject& object : Composition().Objects()) {
                // A thing belongs to the page in which it starts. EndOfPage is used here and not
                // the end, because a film's end lies within the next page, whose captions would
                // then be counted twice.
                if (IsPicture(object) || object.GetStart() < start || object.GetStart() >= EndOfPage(i)) continue;
                // A caption waits for the fade of its photo, where it has one.
                const bool mayWait = !IsSound(object) && object.GetStart() == start + kFade;
                // A caption from 1000 to 3000 on its page counts as 0+3000, and so does one that
                // was brought forward to the start and still ends at 3000.
                const int64_t from = mayWait ? start : object.GetStart();
                const int64_t length =
                    IsSound(object) ? object.duration : std::min(object.GetEnd(), captionsEnd) - from;
                // The logo is checked here too, with the first page, since it starts at 0. Its
                // name has no space, so it isn't listed below.
                const bool isSeen =
                    IsSound(object) || Composition().IndexOfChild(object) < Composition().IndexOfChild(*photos[i]);
                if (!isSeen) page += ", in front of its caption";
                if (object.GetName().find(' ') != std::string::npos)
                    others.push_back(FormatString(", %s %d+%d", GetBaseName(object), from - start, length));
            }
            // Commands may leave the children in another order, which is no difference as long as
            // each caption is in front of its photo.
            std::ranges::sort(others);
            for (const std::string& other : others) page += other;
        }
        return pages;
    }
    Pages DescribeSlides() {  // what is seen on each, and where
        Pages slides;
        // The figures are not sorted, so a change in the order in which they are listed counts as
        // a difference too.
        for (const MVSlide& slide : ListSlides(Composition())) {
            std::string& text = slides.emplace_back(FormatString("%.0f ms", slide.GetLength()));
            for (MVObject* const figure : Composition().GetVisibleObjectsAt(std::llround(slide.start)))
                text += FormatString(", %s at %.2f", GetBaseName(*figure),
                                     figure->LocalToWorld({0, 0}, figure->GetLocalTime(slide.start)).x);
        }
        return slides;
    }
    // The logo and the music last for the whole show, unless there is no more music.
    bool LastsForAll() {
        return std::ranges::all_of(Composition().Objects(), [&](const MVObject& object) {
            if (object.GetName() != "logo" && object.GetName() != "music") return true;
            // What the song still has to play from its inPoint. One of 13500 ms in a show of 15000
            // must last 13500, also when the show grows to 20000; if the show shrinks to 10000, so
            // must the music.
            const int64_t rest = object.GetFullDuration() - object.inPoint;
            const int64_t longest = IsSound(object) ? std::min(rest, Composition().duration) : Composition().duration;
            return object.GetStart() == 0 && object.duration == longest;
        });
    }

    // Pages are counted by photos, but the commands take an index in ListSlides, so this goes by
    // the time at which the photo starts. Ask again after each change.
    size_t SlideOf(int page) {
        return FindSlideAtTime(ListSlides(Composition()), static_cast<double>(Photos()[page]->GetStart()));
    }
    // 1500 ms is after the fade and still within the shortest page, so the time belongs to this
    // page alone.
    void GoTo(int page) { session.SetCurrentTime(Photos()[page]->GetStart() + 1500); }
    void SelectPages(const std::vector<int>& pages) {
        std::vector<std::pair<int64_t, int64_t>> times;
        // The end is not included, so what starts together with the next photo isn't selected with
        // this page.
        for (const int page : pages) times.emplace_back(Photos()[page]->GetStart(), EndOfPage(page));
        Composition().SelectObjects([&](const MVObject& object) {
            const auto has = [&](const auto& time) {
                return object.GetStart() >= time.first && object.GetStart() < time.second;
            };
            // The logo and the music start at 0, so they would otherwise be taken along with the
            // first page.
            return object.GetName() != "logo" && object.GetName() != "music" && std::ranges::any_of(times, has);
        });
    }
    void CutAndPaste() {
        Run({kCmdCut});
        ++Composition().currentTime;  // otherwise, all returns as it was
        Run({kCmdPaste});
    }
    void Run(std::initializer_list<int> commands) {
        for (const int command : commands) session.commands.Run(session, command);
    }

    std::mt19937 random_{3};
    Fade fade_ = Fade::None;
};

TEST_F(SlideLawsTest, CommandsChangeOnlyTheListOfPages) {
    // The page is taken out first, so "to" is its index in the finished list: moving 0 to 2 in a,
    // b, c, d gives b, c, a, d.
    const auto move = [](Pages& pages, int from, int to) {
        const std::string page = pages[from];
        pages.erase(pages.begin() + from);
        pages.insert(pages.begin() + to, page);
    };
    // Each entry changes the show and makes the same change to the expected pages. An entry that
    // leaves its pages unnamed must bring the show back to what it was.
    const struct {
        const char* name;
        std::function<void(Pages& expected, int from, int to)> run;
    } changes[] = {
        {"move",
         [&](Pages& pages, int from, int to) {
             EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
             move(pages, from, to);
         }},
        {"move away and back",
         [&](Pages&, int from, int to) {
             EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
             // SlideOf is asked again here, because the first move has shifted the pages and
             // perhaps the slides.
             EXPECT_EQ(MoveSlide(task, session, SlideOf(to), SlideOf(from)), LResult::Done);
         }},
        {"duplicate",
         [&](Pages& pages, int from, int) {
             EXPECT_EQ(DuplicateSlide(task, session, SlideOf(from)), LResult::Done);
             pages.insert(pages.begin() + from, std::string(pages[from]));
         }},
        {"drop a photo in front",
         [&](Pages& pages, int from, int) {
             MVEdit edit(session, "Добавить файл");
             std::unique_ptr<MVObject> added[] = {
                 MVImageSource("/n.png", LImageFormat(PixelBGR24, 1280, 720)).CreateObject()};
             added[0]->SetName("n");
             // This finds the time and the place among the children but doesn't insert the photo;
             // that is done below, once the place is known.
             const size_t place = PlaceOnSlides(edit.ChangeProject(), Composition(), added, SlideOf(from));
             Composition().InsertChild(place, std::move(added[0]));
             pages.insert(pages.begin() + from, "n 5000 ms, at 0.000");
         }},
        {"delete",
         [&](Pages& pages, int from, int) {
             EXPECT_EQ(DeleteSlide(task, session, SlideOf(from)), LResult::Done);
             pages.erase(pages.begin() + from);
         }},
        {"change the length",
         [&](Pages& pages, int from, int) {
             SetObjectDuration(session, Photos()[from]->Serial(), Photos()[from]->duration + 700);
             // The new text comes from the show itself, so this entry checks that the other pages
             // stay as they were, and that the logo and the music still fit.
             pages[from] = Describe()[from];
         }},
        {"delete the objects",
         [&](Pages& pages, int from, int) {
             SelectPages({from});
             Run({kCmdDelete});
             pages.erase(pages.begin() + from);
         }},
        {"cut the photo, and paste it",
         [&](Pages&, int from, int) {
             // The time must be set before the cut: afterwards, this number would mean the next
             // photo, or none.
             GoTo(from);
             Composition().SelectObject(*Photos()[from]);
             CutAndPaste();
         }},
        {"cut all of a page, and paste it",
         [&](Pages&, int from, int) {
             GoTo(from);
             SelectPages({from});
             CutAndPaste();
         }},
        {"cut it, and paste it elsewhere",
         [&](Pages& pages, int from, int to) {
             SelectPages({from});
             Run({kCmdCut});
             // One page fewer is left after the cut, so the last index may be gone. With a, b, c,
             // from 0 and to 2, the place is 1: "a" is pasted before "c", which gives b, a, c.
             const int place = std::min(to, static_cast<int>(Photos().size()) - 1);
             GoTo(place);
             Run({kCmdPaste});
             move(pages, from, place);
         }},
        {"copy two pages",
         [&](Pages& pages, int from, int to) {
             GoTo(to);
             SelectPages({from, to});
             Run({kCmdCopy, kCmdPaste});
             // Both land before the page at "to", in the order they had in the show, whichever was
             // chosen first.
             pages.insert(pages.begin() + to, {pages[std::min(from, to)], pages[std::max(from, to)]});
         }},
        {"copy a slide",
         [&](Pages& pages, int from, int to) {
             CopyWholeSlide(session, SlideOf(from));
             GoTo(to);
             Run({kCmdPaste, kCmdPaste});
             const std::string page = pages[from];
             pages.insert(pages.begin() + to, 2, page);
         }},
        {"copy a slide that is gone",
         [&](Pages& pages, int from, int to) {
             // The copy must outlive its slide. Deleting the one and pasting the other then
             // amounts to a move.
             CopyWholeSlide(session, SlideOf(from));
             EXPECT_EQ(DeleteSlide(task, session, SlideOf(from)), LResult::Done);
             const int place = std::min(to, static_cast<int>(Photos().size()) - 1);
             GoTo(place);
             Run({kCmdPaste});
             move(pages, from, place);
         }},
        {"cut a slide",
         [&](Pages& pages, int from, int to) {
             EXPECT_EQ(CutWholeSlide(task, session, SlideOf(from)), LResult::Done);
             const int place = std::min(to, static_cast<int>(Photos().size()) - 1);
             GoTo(place);
             Run({kCmdPaste});
             move(pages, from, place);
         }},
        {"copy all of the show",
         [&](Pages& pages, int, int) {
             Composition().SelectObjects([](const MVObject&) { return true; });
             Run({kCmdCopy, kCmdPaste});
             // A vector can't insert a range of its own elements, so they are copied first.
             const Pages copies = pages;
             pages.insert(pages.end(), copies.begin(), copies.end());
         }},
    };
    for (int round = 0; round < 450; ++round) {
        MakeShow();
        session.SetCurrentTime(0);
        const Pages before = Describe();
        // "to" is never equal to "from": what is added is 1 to count - 1, less than a full turn.
        // With 4 pages, from 3 and a draw of 2, it is 6 % 4 = 2.
        const int count = static_cast<int>(before.size()), from = Any(count), to = (from + 1 + Any(count - 1)) % count;
        const auto& change = changes[round % std::size(changes)];
        Pages expected = before;
        change.run(expected, from, to);
        ASSERT_EQ(Describe(), expected) << round << ": " << change.name << ' ' << from << ' ' << to;
        ASSERT_TRUE(LastsForAll()) << round << ": " << change.name << ' ' << from << ' ' << to;
        UndoAll();
    }
}

// Whatever was done, undone by hand in the reverse order
TEST_F(SlideLawsTest, WaysBackLeadToTheFirstShow) {
    for (int round = 0; round < 60; ++round) {
        MakeShow();
        const Pages before = Describe();
        std::string way;
        // Each step puts its way back on top. The numbers are captured by value, but slides and
        // photos are looked up when it runs, and by then the later steps are undone, so the
        // numbers fit again.
        std::vector<std::function<void()>> back;
        for (int i = 0; i < 6; ++i) {
            const int count = static_cast<int>(Photos().size()), from = Any(count),
                      to = (from + 1 + Any(count - 1)) % count;
            const int change = Any(4);
            way += FormatString(" %d:%d,%d", change, from, to);
            if (change == 0) {
                EXPECT_EQ(MoveSlide(task, session, SlideOf(from), SlideOf(to)), LResult::Done);
                back.emplace_back([=, this] { (void)MoveSlide(task, session, SlideOf(to), SlideOf(from)); });
            } else if (change == 1) {
                EXPECT_EQ(DuplicateSlide(task, session, SlideOf(from)), LResult::Done);
                // The copy and its original read the same and lie side by side, so taking away the
                // second leaves the page as it was.
                back.emplace_back([=, this] { (void)DeleteSlide(task, session, SlideOf(from + 1)); });
            } else if (change == 2) {
                const auto lengthen = [=, this](int64_t time) {
                    SetObjectDuration(session, Photos()[from]->Serial(), Photos()[from]->duration + time);
                };
                lengthen(2300);
                back.emplace_back([=] { lengthen(-2300); });
            } else {
                // Nothing is added to the way back here: cutting a photo and pasting it within its
                // own page must leave the pages alone by itself.
                session.SetCurrentTime(EndOfPage(from) - 200);
                Composition().SelectObject(*Photos()[from]);
                CutAndPaste();
            }
        }
        for (; !back.empty(); back.pop_back()) back.back()();
        ASSERT_EQ(Describe(), before) << round << ": " << way;
        ASSERT_TRUE(LastsForAll()) << round << ": " << way;
    }
}

// The user has lowered the music under each sentence, and doesn't have to do so again.
TEST_F(SlideLawsTest, MusicStaysLowUnderTheWordsOfEachPhoto) {
    constexpr double kLow = -18, kWay = 300;
    const auto listWords = [&] {
        std::vector<MVTimeSpan> all;
        for (const MVObject& object : Composition().Objects()) {
            if (object.GetName().starts_with("words")) all.push_back(GetTimeSpan(object));
        }
        std::ranges::sort(all, {}, &MVTimeSpan::start);
        return all;
    };
    for (int round = 0; round < 300; ++round) {
        MakeShow();
        const std::vector<MVTimeSpan> words = listWords();
        // The music needs 300 ms to rise after one sentence and 300 to sink before the next. Under
        // 1200 ms between them, the round is skipped: words that end at 3500 are too close to some
        // at 4000, but not to some at 5000.
        const auto areClose = [](const MVTimeSpan& a, const MVTimeSpan& b) { return b.start < a.end + 4 * kWay; };
        const MVObject* const song = find("music");
        if (!song || IsShort(*song) || std::ranges::adjacent_find(words, areClose) != words.end()) continue;
        // Words from 5000 to 8500 give 0 at 4700, -18 at 5000 and 8500, and 0 at 8800. The music
        // starts at 0, so the times of the show serve for its keys.
        for (const MVTimeSpan& each : words) {
            for (const auto& [time, value] :
                 {std::pair(each.start - kWay, 0.0), {each.start, kLow}, {each.end, kLow}, {each.end + kWay, 0.0}})
                find("music")->GetVolume().SetKeyAtTime(value, time);
        }
        std::string way;
        for (int i = 0; i < 4; ++i) {
            // Here "to" may equal "from", so the results of the commands are not checked. For a
            // new length, it is just a number: 3 gives 4500 ms.
            const int count = static_cast<int>(Photos().size()), from = Any(count), to = Any(count), change = Any(4);
            way += FormatString(" %d:%d,%d", change, from, to);
            if (change == 0) (void)MoveSlide(task, session, SlideOf(from), SlideOf(to));
            if (change == 1) (void)DuplicateSlide(task, session, SlideOf(from));
            if (change == 2 && count > 2) (void)DeleteSlide(task, session, SlideOf(from));
            if (change == 3) (void)SetSlideLength(task, session, SlideOf(from), 3000 + 500 * to);
            const MVObject& music = *find("music");
            for (const MVTimeSpan& each : listWords()) {
                const double middle = (each.start + each.end) / 2;
                // Words may lie after the end of a song or of the show, where there is no music to
                // lower.
                if (middle > static_cast<double>(std::min(music.GetEnd(), Composition().duration))) continue;
                ASSERT_EQ(music.GetVolume().GetValueAtTime(middle), kLow) << round << ": " << way << " at " << middle;
            }
        }
        UndoAll();
    }
}

// Without photos, each slide shows poses of figures. Some of them end within a slide.
TEST_F(SlideLawsTest, AnimationsKeepTheirPoses) {
    for (int round = 0; round < 300; ++round) {
        Composition().RemoveChildren();
        const int count = 2 + Any(5);
        std::vector<int64_t> starts{0};
        // There is one start more than there are slides; the last is the end of the show, so
        // starts[last + 1] exists for the last slide too.
        for (int i = 0; i < count; ++i) starts.push_back(starts.back() + 200 + 100 * Any(15));
        Composition().duration = starts.back();
        for (const std::string name : {"a", "b", "c"}) {
            // "a" is there on all slides, so none is empty. The others cover a random run of
            // slides, at least one.
            const int first = name == "a" ? 0 : Any(count), last = name == "a" ? count - 1 : first + Any(count - first);
            // "b" ends a quarter into its last slide: from 1000 to 1800, that is (3000 + 1800) / 4
            // = 1200.
            const int64_t end = name == "b" ? (3 * starts[last] + starts[last + 1]) / 4 : starts[last + 1];
            MVTransform& figure = Add(std::make_unique<MVObjectShape>(""), name, starts[first], end).GetTransform();
            // One key for each slide, in the figure's own time. Its x is a tenth of the slide's
            // number, so a pose tells which slide it came from.
            for (int i = first; i <= last; ++i)
                figure.GetPosition().SetKeyAtTime({0.1 * i, 0}, static_cast<double>(starts[i] - starts[first]));
        }
        Pages expected = DescribeSlides();
        const size_t from = Any(count), to = Any(count);
        const std::string slide = expected[from];
        const int command = round % 6;
        if (command == 0) {
            EXPECT_EQ(DuplicateSlide(task, session, from), LResult::Done);
            expected.insert(expected.begin() + from, slide);
        } else if (command == 1) {
            EXPECT_EQ(DeleteSlide(task, session, from), LResult::Done);
            expected.erase(expected.begin() + from);
        } else if (command >= 4) {
            CopyWholeSlide(session, from);
            if (command == 5) session.ForgetCut();  // as after another edit
            // The slide is pasted before the one that starts at this time, so it takes the index
            // "to".
            session.SetCurrentTime(std::llround(ListSlides(Composition())[to].start));
            Run({kCmdPaste});
            expected.insert(expected.begin() + to, slide);
        } else if (from != to) {
            EXPECT_EQ(MoveSlide(task, session, from, to), LResult::Done);
            // Command 2 moves the slide once; command 3 moves it back as well, so the expected
            // slides stay as they were.
            if (command == 2) {
                expected.erase(expected.begin() + from);
                expected.insert(expected.begin() + to, slide);
            } else {
                EXPECT_EQ(MoveSlide(task, session, to, from), LResult::Done);
            }
        }
        ASSERT_EQ(DescribeSlides(), expected) << round << ": " << command << ' ' << from << ' ' << to;
        UndoAll();
    }
}

// In a tale of drawn slides, among which are photos
TEST_F(SlideLawsTest, WhatIsAddedAndDeletedAgainLeavesNoTrace) {
    // Counts its calls, so that each image gets a name of its own. It can't be const, because
    // calling it changes the count.
    auto getImage = [count = 0]() mutable {
        return MVImageSource(std::to_string(++count), LImageFormat(PixelBGR24, 1280, 720)).CreateObject();
    };
    const auto addToSlide = [&](int kind) -> MVObject& {
        MVEdit edit(session, "");
        if (kind == 0) return AddObject(session, edit, std::make_unique<MVObjectText>("text"));
        if (kind == 1) return AddObject(session, edit, std::make_unique<MVObjectShape>("shape"));
        MVObject& sketch = AddObject(session, edit, getImage());
        sketch.isSketch = true;
        return sketch;
    };
    const auto addPhoto = [&]() -> MVObject& {
        std::vector<std::unique_ptr<MVObject>> added;
        added.push_back(getImage());
        added[0]->duration = 5000;
        const size_t place = PlaceOnSlides(session.GetProject(), Composition(), added);
        return Composition().InsertChild(place, std::move(added[0]));
    };
    // Goes to the start of a random slide and returns its index. As an argument of MoveSlide, it
    // therefore also moves the current time.
    const auto goToAny = [&] {
        const std::vector<MVSlide> slides = ListSlides(Composition());
        const int slide = Any(static_cast<int>(slides.size()));
        session.SetCurrentTime(std::llround(slides[slide].start));
        return static_cast<size_t>(slide);
    };
    for (int round = 0; round < 100; ++round) {
        Composition().RemoveChildren();
        Composition().duration = 30'000;
        // This reference is used throughout the round. That works because the one thing deleted in
        // each step is what was added just before.
        MVObject& figure = addToSlide(1);
        for (int i = 1 + Any(3); i >= 0; --i) EXPECT_EQ(AddSlide(task, session), LResult::Done);
        std::string way;
        for (int i = 0; i < 6; ++i) {
            const size_t slide = goToAny();
            const int change = Any(5), kind = Any(4);
            if (change == 0) addPhoto();
            if (change == 1) addToSlide(Any(3));
            if (change == 2) EXPECT_EQ(DuplicateSlide(task, session, slide), LResult::Done);
            if (change == 3) (void)MoveSlide(task, session, slide, goToAny());
            if (change == 4) {
                MVEdit edit(session, "");
                WriteValue(edit, Composition(), figure, figure.GetTransform().GetPosition(), MVPoint(0.1 * i, 0));
            }
            way += FormatString(" %d:%d", change, slide);
            // Taken after the change, so what is compared is just the adding and deleting that
            // follow, on a slide chosen anew.
            const Pages before = DescribeSlides();
            goToAny();
            // Kind 3 is a photo that takes 5000 ms of its own, so deleting it must also close the
            // room made for it. The other kinds are added to the slide at the current time.
            DeleteObjects(session, {(kind == 3 ? addPhoto() : addToSlide(kind)).Serial()}, "");
            ASSERT_EQ(DescribeSlides(), before) << round << ":" << way << ", " << kind;
        }
    }
}

}  // namespace
