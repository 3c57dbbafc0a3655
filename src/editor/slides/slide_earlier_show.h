// A composition as it was before its slides changed. It can return with what was edited, added or deleted since then.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "editor/edit.h"

struct MVSlideArrangement;

// What an edit of a composition has changed
struct MVShowEdits {
    MVShowEdits(const MVSourceComposition& before, const MVSourceComposition& now);

    MVSerial composition;
    std::vector<const MVObject*> edited, deleted;  // as they were before
    std::vector<MVSerial> added;
    std::vector<LTimeLineBookmark> bookmarks;  // that were changed, added or deleted: as before, and as now
    bool hasOthers;                            // than these: earlier shows can't follow them
    bool changesUses;                          // of the composition in others
};

// Photos, films and sounds as they were before PlaceOnSlides has put them on slides
struct MVAddedMedia {
    MVAddedMedia(std::span<const std::unique_ptr<MVObject>> media, std::optional<size_t> nextSlide, bool areRecorded);

    std::vector<std::unique_ptr<MVObject>> objects;
    std::optional<size_t> nextSlide;
    bool areRecorded;
};

// A composition as it was before some change of its slides
class MVEarlierShow {
public:
    explicit MVEarlierShow(const MVSourceComposition& composition);

    void KeepEdited(const MVObject& object);  // before it changes
    void Keep(const MVShowEdits& edits);
    bool IsLost() const { return isLost_; }  // something has changed that can't be brought there
    // Adds media there, too: in front of that page, or at the end. `names` has the same objects.
    void Add(const MVAddedMedia& media, std::optional<size_t> nextPage, size_t currentPage,
             const MVSourceComposition& names);
    MVSlideArrangement GetSlides() const;
    // Call it before slides move: what was edited goes with them. False if the user has moved or cut some of that: this
    // show can't return any more.
    bool KeepPlaces(const MVSourceComposition& current);
    // Where that slide is now; none if something there was edited, or if it was moved
    std::optional<size_t> FindSameSlide(size_t slide, const MVSourceComposition& current) const;
    std::optional<size_t> FindShownSlide(const MVSourceComposition& current) const;  // the one that was shown then
    // With what was edited since then; null if that doesn't fit. `pages` tells when those of then are shown now.
    std::unique_ptr<MVSourceComposition> Return(const MVSourceComposition& current,
                                                const std::vector<std::optional<MVTimeSpan>>& pages) const;

private:
    void KeepDeleted(const MVObject& object);

    struct Edited {
        std::shared_ptr<MVObject> before;  // null once slides have moved since then
        // The parameters that had changed until then: their ids, and those of their groups
        std::set<std::pair<MVPropertyId, MVPropertyId>> changed;
    };
    static void ListChanged(MVObject& now, Edited& edited);
    std::shared_ptr<const MVSourceComposition> composition_;
    std::map<MVSerial, Edited> edited_;
    std::set<MVSerial> added_, deleted_;
    std::vector<LTimeLineBookmark> bookmarks_;  // that have changed
    bool isLost_ = false;
};
