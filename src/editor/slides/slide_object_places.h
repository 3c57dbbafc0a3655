// Finds the places of objects in the new row of pages. ArrangeObjects then moves them there. For sounds, see
// slide_sound_places.h.
#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "editor/slides/slide_captions.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_row.h"

class MVObjectPlaces {
public:
    MVObjectPlaces(const MVSourceComposition& composition, const MVSlideArrangement& show, const MVSlideRow& row)
        : composition_(composition), show_(show), row_(row), captions_(composition, show, row) {}

    bool IsDivided(const MVObject& object) const { return std::ranges::count(show_.divided, object.Serial()) > 0; }
    // For an object on all photos: true if others have come to stand between its pages, or behind them, on which it
    // isn't: opening titles, or pages that were pasted without it.
    bool IsInterrupted(const MVObject& object) const;

    // Several places if the object is repeated or divided, and none if it goes with its page
    std::vector<MVPlacement> Place(const MVObject& object) const;

private:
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
    bool IsBackground(const MVObject& object, const MVSlideRange& home) const;
    bool IsScene(const MVObject& object) const;

    const MVSourceComposition& composition_;
    const MVSlideArrangement& show_;
    const MVSlideRow& row_;
    const MVCaptions captions_;
};
