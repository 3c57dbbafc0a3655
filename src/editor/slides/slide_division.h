// What lies on several slides, but is deleted, copied or changed on the current one alone.
#pragma once

#include <memory>
#include <vector>

#include "editor/slides/slide_arrangement.h"

// Without the slide behind it, the object still moves as before until its end, but has no keys beyond that. A copy with
// a pose on each slide stands still on its last one.
void DropWayOut(MVObject& object, bool isCopy);

// What lies on several slides is deleted on the current one alone: these objects are `divided` in the returned show,
// and the others get copies of them. Photos of pages and sounds go as a whole, and so does what isn't on the current
// slide. If objects are changed or copied instead, only those are divided that copied slides share, with a pose on
// each, and texts on a slide that was just made. If some of the copied ones are only on other slides, none is divided,
// as all of each is meant.
enum class MVSlideUse { Change, Copy, Delete };
MVSlideArrangement DivideShared(const MVSourceComposition& composition, const std::vector<MVObject*>& objects,
                                MVSlideUse use, bool isNewSlide = false);

// Does so for the selected objects. A cut that takes only selected parts of them leaves them whole.
void KeepOwnParts(MVProject& project, MVSourceComposition& composition);
std::unique_ptr<MVSourceComposition> CloneWithOwnParts(const MVSourceComposition& composition, bool isCut);
