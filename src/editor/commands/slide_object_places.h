// Finds the places of objects in the new row of pages. ArrangeObjects then moves them there. For sounds, see
// slide_sound_places.h.
#pragma once

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "editor/commands/slide_keys.h"
#include "editor/commands/slide_row.h"

class MVObjectPlaces {
public:
    MVObjectPlaces(const MVSourceComposition& composition, const MVSlideArrangement& show, const MVSlideRow& row);

    bool IsDivided(const MVObject& object) const { return std::ranges::count(show_.divided, object.Serial()) > 0; }
    // For an object on all photos: true if others have come to stand between its pages, or behind them, on which it
    // isn't: opening titles, or pages that were pasted without it.
    bool IsInterrupted(const MVObject& object) const;

    // Several places if the object is repeated or divided, and none if it goes with its page
    std::vector<MVPlacement> Place(const MVObject& object) const;

private:
    void NoteCaption(const MVObject& caption, const MVSlideRange& pages);  // the existing ones on which it is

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
    const MVSlideRow& row_;
    std::map<size_t, std::vector<MVTimeSpan>> captionTimes_;  // on existing pages; see GetOwnSpan
    // Of existing pages: captions that are there before the photo has faded in, also if they go on from the page before
    std::multimap<size_t, const MVObject*> captions_;
    std::set<size_t> waiting_;  // those with captions that only wait for it elsewhere
};
