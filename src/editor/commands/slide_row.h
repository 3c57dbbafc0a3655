// Finds the places of objects in the new row of pages. ArrangeObjects then moves them there.
#pragma once

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "editor/commands/slide_keys.h"

class MVSlideRow {
public:
    // `gap` is what FindGapBeyondEnd returns.
    MVSlideRow(const MVSourceComposition& composition, const MVSlideArrangement& show, double gap);

    double GetEnd() const { return show_.GetEnd(); }
    bool IsDivided(const MVObject& object) const { return std::ranges::count(show_.divided, object.Serial()) > 0; }
    // For an object on all photos: true if others have come to stand between its pages, or behind them, on which it
    // isn't: opening titles, or pages that were pasted without it.
    bool IsInterrupted(const MVObject& object) const;

    // Several places if the object is repeated or divided, and none if it goes with its page
    std::vector<MVPlacement> Place(const MVObject& object) const;
    // On a frame. If a chapter is empty, the next one begins then, too.
    int64_t PlaceBookmark(double time, bool isOfEmptyChapter) const;

    // The new row. `page` and `pages` are new ones, and `home` are the existing ones on which something was.
    const MVPage& GetSource(size_t page) const { return show_.pages[show_.row[page].source]; }
    // The first new page whose source is one of these, or else their number
    size_t FindPage(auto isSource) const {
        return static_cast<size_t>(std::ranges::find_if(show_.row, isSource, &MVNewPage::source) - show_.row.begin());
    }
    double GetStart(size_t page) const { return starts_[page]; }  // of the end for their number
    // The new time of what was seen at that time on the source of the page. Around the page, distances stay.
    double MapTime(size_t page, double time) const;
    // What lies behind the last page, where only music may go on, or beyond the end of the show, stays there, instead
    // of covering new pages.
    MVTimeSpan StayBeyondEnd(const MVTimeSpan& span) const {
        const double way = span.start < show_.end ? std::min(starts_.back() - pagesEnd_, 0.0)
                                                  : GetEnd() - std::min(span.start, show_.end + gap_);
        return {span.start + way, span.end + way};
    }
    // The new page with which something begins that lasts through the show, and began with that page before
    size_t FindBeginning(size_t home) const;
    bool HasMoved(size_t home) const;                 // alone, while the others are in order
    double GetPagesEnd() const { return pagesEnd_; }  // of the existing ones, and not of the show
    double GetFadeOut(size_t page) const;             // how long its photo is still there after it
    bool HasFade(size_t page) const;                  // usually; also if its photo was deleted
    bool IsThereAtOnce(size_t page) const;            // though it has a fade

private:
    void NoteStart(const MVObject& object, size_t page);  // of what lies on an existing page, but isn't its photo

    // True if something else is seen behind its title, apart from what lies over all slides: that isn't a gap, which
    // the title could fill.
    bool GoesOnBehindTitle(const MVPage& page) const;
    // MapTime for the distance from the start of a slide that lasted until `end`. What appears in the middle of it
    // does so after the same time as before, together with its words. If there is no room for that, it comes only as
    // much earlier as it has to. If the page only gets longer or shorter `isForWords`, all on it keeps its time.
    double Stretch(size_t slide, double time, double end, double length, bool isForWords) const;

    // What lasts through the show
    bool IsOnAll(const MVObject& object) const;
    // On the first and last photo of before, it begins and ends with the same slides. On others, it keeps its distance
    // from both ends.
    MVPlacement PlaceOnAll(const MVObject& object) const;
    double FindEndOnAll(const MVObject& object, double start) const;  // `start` is its new one
    // The distance from the start or end of `home`, on another page: 0 if it wouldn't be there for most of that, since
    // it would be taken for what belongs only to some pages. What was far from the edge of a photo that is deleted was
    // there for all of the next one.
    double FitDistance(double distance, size_t home, size_t page) const;

    // What is on some pages

    // True if it is also there for a while before and after its pages. It isn't deleted with these.
    bool ReachesBothSides(const MVObject& object, const MVSlideRange& home) const;
    // The new page that repeats this one between the same neighbours, which all keep their lengths. What is on it stays
    // as it is. A photo that lies below later ones until `end` would be seen again if these change.
    std::optional<size_t> FindSamePage(size_t source, double end) const;
    MVSlideRange FindNewPhotos(size_t page) const;  // that follow each other there; an empty range if it has none
    // For a new page: true if what lies there over the photos on both sides also lies on it.
    bool IsWithin(size_t page, const MVSlideRange& home) const;
    bool IsInFrontOf(size_t page, const MVSlideRange& home) const;  // for a new one: true if the next old one is there
    // True for a nested composition that lasts for all of its new pages: rain goes on over these, unlike a film. But an
    // animated title would be missing on the last ones.
    bool MayGoOn(const MVObject& object, const MVSlideRange& home) const;
    std::vector<size_t> ListPagesWith(const MVObject& object, const MVSlideRange& home) const;  // also new photos
    std::vector<MVSlideRange> FindParts(const MVObject& object, const MVSlideRange& home) const;
    // What moves where it is divided keeps its part of the way on each slide, and so does a drawing with any keys. If
    // it stays in one piece, it moves at one pace.
    std::vector<MVPlacement> PlaceParts(const MVObject& object, const MVSlideRange& home) const;
    bool HasPartBefore(const MVTimeSpan& span, const MVSlideRange& home) const;
    MVPlacement PlaceOnPages(const MVObject& object, const MVSlideRange& home, const MVSlideRange& pages) const;
    // For an object that begins and ends with the same pages as before
    void FitBothEnds(const MVObject& object, const MVSlideRange& home, MVPlacement& placement) const;
    // For a clip over several pages that was played to its end: that is seen again, unless it would only flash up.
    void PlayToEnd(const MVObject& clip, const MVSlideRange& home, MVPlacement& placement) const;
    // True if what was on the pages of `home` also began with the first of these new ones before.
    bool BeginsWith(const MVSlideRange& home, const MVSlideRange& pages) const {
        return show_.row[pages.first].source == home.first;
    }
    bool KeepsBeginning(const MVPlacement& placement) const;  // only its last slide may have another length
    bool KeepsCaptionTimes(size_t source) const;  // true for a clip, and if captions follow each other on that page
    // There, they keep their times if it gets another end. Those that no longer fit share the rest of its time, until
    // it is longer again.
    void PlaceCaption(const MVObject& caption, MVPlacement& placement) const;
    // A clip fades in for as long as before at any speed. What appears until then does so, too, and stays for as many
    // pictures as before.
    void KeepPicturesOf(const MVObject& caption, MVPlacement& placement) const;
    // True for others than before, beside which what comes `lead` before the next page can't be read.
    bool HasCaptionUntilEnd(size_t page, double lead) const;
    void PlaceStart(const MVObject& object, const MVSlideRange& home, MVPlacement& placement) const;
    bool IsBackground(const MVObject& object, const MVSlideRange& home) const;
    bool IsScene(const MVObject& object) const;
    void KeepFrames(const MVObject& object, MVPlacement& placement) const;
    // For an object that also ended on the last page of its placement before
    void PlaceEnd(const MVObject& object, const MVSlideRange& home, MVPlacement& placement) const;
    void FadeIntoNext(const MVObject& photo, const MVSlideRange& home, MVPlacement& placement) const;
    // What a film of the same length as before changes, it changes with the same pictures, also under a fade.
    void KeepPictures(const MVObject& photo, const MVSlideRange& home, MVPlacement& placement) const;
    // What changes at the end of an object still does so there. `rest` is how long that was behind its last page.
    void TakeEndAlong(const MVObject& object, const MVSlideRange& home, double rest, MVPlacement& placement) const;
    // True if the photo of these pages was in front of the next one, or had none behind it
    bool WasInFrontOfNext(const MVSlideRange& home) const {
        return home.last >= show_.CountPages() || show_.pages[home.last].fadeIn == 0;
    }
    // False if it has faded out when the page behind its own ones begins: then it covers nothing there.
    bool IsSeenOverNext(const MVObject& object, const MVSlideRange& home) const;
    // How long something that isn't a photo is still there behind its last new page, if it was behind that for `rest`
    double GetRestOverNext(const MVObject& object, const MVSlideRange& home, size_t page, double rest) const;
    MVObject* FindPhotoOf(size_t source) const;  // of an existing page; null for a title
    bool ShowSamePicture(size_t source, size_t next) const;
    bool GetsDark(size_t page) const;              // at its end
    bool FadesOverSamePicture(size_t page) const;  // as a copy of the page before it: nobody sees that
    // True if there are captions that don't wait until its photo has faded in, and would lie on `last` if that did.
    bool HasEarlyCaptions(size_t page, const MVObject& last) const;
    bool HasPartOn(size_t page, const MVObject& object) const;  // of a logo or heading: itself, or another part of it
    // Captions that last as long as their photo mostly appear when that has faded in. Where it is there at once, or
    // was deleted, they don't wait, and neither does what goes on from the page before.
    void WaitForFade(const MVObject& caption, MVPlacement& placement) const;
    // If a photo now fades in over the page, what is drawn there lasts as long. What lies on a photo does so, too,
    // unless the next one has captions by then.
    bool StaysForFade(const MVObject& drawing, size_t page) const;
    void AddSlides(MVPlacement& placement, const MVSlideRange& pages) const;

    const MVSourceComposition& composition_;
    const MVSlideArrangement& show_;
    const double gap_;
    std::vector<double> starts_;   // of the new pages, and the end
    double pagesEnd_ = show_.end;  // of the existing ones
    struct Start {
        double time = 0;
        double own = 0;  // see GetOwnTime
    };
    std::map<size_t, Start> lastStarts_;  // of what appears on existing slides, but for their photos
    std::map<size_t, std::vector<MVTimeSpan>> captionTimes_;  // on existing pages; see GetOwnSpan
    // Of existing pages: captions that are there before the photo has faded in, also if they go on from the page before
    std::multimap<size_t, const MVObject*> captions_;
    std::set<size_t> waiting_;  // those with captions that only wait for it elsewhere
    bool keepsOrder_;
};
