// A slide show in a new arrangement: its pages in another order, with other lengths, some twice, some gone.
//
//   MVSlideArrangement show = KeepSlides(composition);
//   show.row.erase(show.row.begin() + 2);
//   ArrangeObjects(project, composition, show);
//
// Every object has a home: the page at which it begins, the one at which it ends, and its distances from them. Music
// and titles of the whole show have the show as their home. That alone tells where an object is in the new arrangement.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "editor/slides/slide_pages.h"

class MVProject;

struct MVNewPage {
    size_t source;                // the index of the existing page that it repeats
    std::vector<double> lengths;  // of its slides
    size_t main = 0;              // the slide that gets longer or shorter with the page, unlike fades
    double shortestMain = 0;      // see MVPage
    size_t firstSeen = 0;         // the slide at which its photo has faded in
    bool hasNewEnd = false;       // captions keep their times, though slides begin with their fades
    double typedEnd = HUGE_VAL;   // of a slide whose length was typed: what begins then or later has a new time
    double regained = 0;          // how much of its clip's end is seen again, as no photo fades in over that
    double wordsFrom = 0;         // until then, its words wait for those about the film before
    double wordsWay = 0;          // see MVSoundPlaces::GetWayByFade
    double pace = 1;              // how much slower its clip is played: what lies on that stays with the same pictures
    double played = HUGE_VAL;     // of that clip, before: what appears while it stands still keeps its time
    double ownLength = 0;         // of a photo, film or title that only lasts longer until words end; 0 for others
    bool mayOverlap = false;      // the user has let its words go on over those of another page
    bool isSilent = false;        // a copy without recorded words
    bool isNewPhoto = false;      // was just added or pasted: it gets the title of the others
    bool isUntitled = false;      // was pasted without what lies over all photos, and stays so
    double GetLength() const;
    double SlowDown(double time) const {  // from the start of the page
        return time > played ? std::max(time, played * pace) : std::round(time * pace);
    }
    void SetLength(double length);
};

struct MVSlideArrangement {
    std::vector<MVSlide> slides;  // as they are
    std::vector<MVPage> pages;
    std::vector<MVNewPage> row;      // as they shall be
    double begin = 0, end = 0;       // of the existing show. Pages that are about to be added begin after it
    double empty = 0;                // the time behind its last page. New pages fill it, or else it stays at the end
    double onlyWords = 0;            // how long nothing but words is left on the last page: new ones begin before that
    double wordsEnd = 0;             // the new show lasts until then, if its pages don't
    double tolerance = 0;            // see GetSlideTolerance
    bool hasAllKeys = false;         // adds keys even for properties without any; needed if there were no slides
    bool copiesPhoto = false;        // the only photo is no background, but is copied with all that is on its page
    bool areWordsApart = false;      // the new pages already last as long as their words need: see KeepWordsApart
    bool isCopy = false;             // of a whole show, in an empty composition
    double typedDuration = 0;        // of the whole show; 0 if the user hasn't changed that
    bool hasTypedEnd = false;        // the user has typed a shorter length for the end, which may cut words off
    bool isCopiedPage = false;       // the only new one: it stays as it was in its show, also if its words are longer
    MVSlideRange exchanged;          // the pages of another photo: captions beside it may have to wait for its fade
    std::vector<MVSerial> headings;  // lie over all pages, but not over those that are pasted from their film
    std::vector<MVAnimationKey<double>> lowerForPasted;  // how much the music was, under the words of a pasted page
    std::vector<MVSerial> divided;  // objects that shall be on `ownPage` alone; copies stay on the others
    size_t ownPage = 0;

    double GetStart(size_t newPage) const;
    double GetEnd() const;  // of the new show
    // By how much words move that begin then, behind the last page: with that, unless it or new pages fill their time
    double GetWayBehindEnd(double start) const;
    // For an image that fills an existing page: that of the page, or its own if nothing follows at once
    double GetLengthFor(double image, size_t page) const;
    MVNewPage Keep(size_t page) const;              // with its length, up to where nothing but words is left
    bool KeepsLength(const MVNewPage& page) const;  // though words may go on for longer
    bool IsSlideShow() const;                       // with several pages, and with photos
    size_t CountPages() const;                      // of the existing show
    bool AddsSlides() const { return hasAllKeys || row.size() > CountPages(); }
    size_t FindPageWith(size_t slide) const;
    MVSlide GetSeenSlide(size_t slide) const;  // without the time in which nothing but words is left
    // Gives keys to those of the row that only begin there: all of them without photos, and else the empty ones.
    void MarkSlides(const MVSourceComposition& composition) const;
    size_t FindFirstPhoto() const;  // the page after the opening titles; the first one if only one photo follows
    // How long the photo of an existing page fades into the next one. Its captions may last as long.
    double GetFadeAfter(size_t page) const;

    bool HasSameNext(size_t newPage) const;  // the one that followed its source; a page that is added followed none
    // True if the empty time behind the photo of the new page before it is still there.
    bool HasGapBefore(size_t newPage) const;
    // What began in that time only does so if it is still there. Otherwise, it begins with its page.
    bool LosesLead(size_t newPage, double start) const;
    // How much of that time words keep: all of it, or what they need if the page got too short for them.
    double GetLeadOfWords(size_t newPage, double lead, double length) const;

    std::span<const MVPage> GetPages(const MVSlideRange& range) const;  // of the existing show
    MVTimeSpan GetTime(const MVSlideRange& range) const;                // from the first one to the end of the last one
    MVSlideRange GetPagesLike(size_t page) const;                       // those that share its photo
    // The nearest place in the row, up to `place`, where that page doesn't divide another photo.
    size_t FindPlaceFor(size_t page, size_t place) const;
    // The pages on which the object is, or what is there during that time; an empty range if there are none.
    MVSlideRange FindHome(const MVObject& object) const;
    MVSlideRange FindHome(const MVTimeSpan& span) const;
    // True for a clip that goes on behind these pages, and not only until the next photo has faded in.
    bool IsPlayedBehind(const MVObject& object, const MVSlideRange& home) const;
    // Also with that page if the object only reaches onto it
    MVSlideRange FindHomeWith(const MVObject& object, size_t page) const;
    size_t FindFirstPage(const MVTimeSpan& span) const;  // of these; the nearest one if there are none
    // True for a title over all photos, though it may appear somewhat later than the first one, or disappear before the
    // last one does; and for a parent, unless all that is attached to it is on the parent's own pages.
    bool IsForWholeShow(const MVObject& object) const;
    // Lets a nested composition stand still at its end until its page ends, if that is drawn: it may go on from there.
    void LetSceneStay(const MVSourceComposition& composition, MVObject& scene, size_t page) const;

private:
    // Users who drag the ends of a caption by eye may reach the next page.
    bool IsBeside(const MVTimeSpan& span, size_t page) const;
    bool HasAllFollowers(const MVObject& parent) const;    // on its own pages
    bool LiesOverAllPhotos(const MVObject& object) const;  // of several
};

// All of them as they are. For `isPart` see ListPages.
MVSlideArrangement KeepSlides(const MVSourceComposition& composition, bool isPart = false);

// Moves the objects and their keys, and sets the duration of the composition.
void ArrangeObjects(MVProject& project, MVSourceComposition& composition, MVSlideArrangement& show);

// A time on the page that begins then, or shortly before: when its photo is seen.
int64_t FindSeenTime(const MVSourceComposition& composition, double time);

// For a copy on another slide: "Эллипс 1", and then "Эллипс 2", also for a copy of the first copy.
std::string MakeCopyName(const MVSourceComposition& composition, const MVObject& object);

// The longest time that the object can be shown or played. If its file was replaced by a shorter clip, it already lasts
// longer, and shows the last frame.
int64_t GetLongestDuration(const MVObject& object);
void SetTimeSpan(MVObject& object, int64_t start, int64_t end);
