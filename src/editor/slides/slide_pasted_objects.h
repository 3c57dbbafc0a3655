// What is pasted onto the current page: objects without a photo.
#pragma once

#include "editor/slides/slide_arrangement.h"

// Lets them be seen for all of that time.
void FillPage(const std::vector<MVObject*>& objects, const MVTimeSpan& page);

// Objects that were copied in that film, or in one that is gone, keep their distance from the start of their page,
// unless one of them is on the new one already. Songs begin with that: they may have followed another one in its
// middle. What also lies over other pages, such as a logo, stays there; copied alone, it fills the page, and so does a
// group from another film, which keeps its order.
void MoveToPage(const MVSourceComposition& composition, std::vector<MVObject*> objects, const MVSlideArrangement& show,
                size_t place, const MVSourceComposition* film);
