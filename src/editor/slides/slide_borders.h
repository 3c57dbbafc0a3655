// Where new pages begin, photos fade in over what was there before. For that, they have to lie in front of it, or
// behind what fades out over them.
#pragma once

#include <map>
#include <optional>
#include <set>

#include "editor/slides/slide_keys.h"

class MVSlideBorders {
public:
    MVSlideBorders(MVSourceComposition& composition, const MVSlideArrangement& show)
        : composition_(composition), show_(show) {}

    // Call it for each object that has come to its new place, from the front to the back. `span` is where it was.
    void Add(MVObject& object, const MVPlacement& place, const MVTimeSpan& span);
    void LetPhotosFade();  // call it when all are there

private:
    void FadeOverPhoto(MVObject& last, MVObject& next, size_t page);
    // A title that goes on over the next photo is seen there, unless that has hidden it before.
    void PutTitlesInFront(const MVObject& last, const MVObject& next);

    MVSourceComposition& composition_;
    const MVSlideArrangement& show_;
    // By the new pages that begin there
    std::map<size_t, MVObject*> photos_;  // of these
    std::map<size_t, MVObject*> titles_;  // what begins together with a page that has no photo, and is only there
    std::map<size_t, MVObject*> last_;    // of the pages before
    std::map<size_t, MVObject*> drawn_;   // what goes on behind a page without a photo
    std::optional<double> front_;         // when the photo in front of the next one began
    int laterInFront_ = 0;                // how many more photos lie in front of earlier ones than of later ones
    std::map<const MVObject*, MVTimeSpan> before_;  // when objects were there until now
    std::set<const MVObject*> hidden_;              // what lies behind a photo that fades in over others
};
