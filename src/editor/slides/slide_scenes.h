// With what the pages of a slide show begin: photos, and titles that stand between these.
#pragma once

#include <utility>
#include <vector>

#include "editor/slides/slide_list.h"

// It may still be there when the next one begins.
struct MVScene : MVTimeSpan {
    MVObject* object;
    bool isPhoto = false;
    bool hasLostPhoto = false;                     // see MarkLostPhoto
    MVTimeSpan alone = {};                         // when a photo neither comes nor goes
    bool goesOn = false;                           // beside photos that cover most of it, or while they come in
    bool BeginsWith(const MVSlide& slide) const {  // their times are rounded
        return slide.start >= start - 1 && slide.start < start + 1;
    }
};

// In order of time
std::vector<MVScene> ListScenes(const MVSourceComposition& composition, const std::vector<MVSlide>& slides);

// In the timeline, the bar of a photo or title may have got another start. Its slide still begins at its first key, or
// when the photo begins to fade in; but if a photo only moves from that key on, with its bar.
double GetSlideStart(const MVObject& object);
// The key at which the page begins whose photo the object has lost; null if there is none
const MVKey* FindLostPhoto(const MVObject& object);

// When photos are seen, in order of time. Backgrounds of others, and what lies on them, aren't among them.
std::vector<std::pair<const MVObject*, MVTimeSpan>> ListPhotoTimes(const MVSourceComposition& composition);
// When titles begin that are seen without a photo
std::vector<double> FindStartsOfTitles(const MVSourceComposition& composition);
