// What lies on each page of a slide show, and which pages vanish with what is deleted.
#pragma once

#include <functional>
#include <set>
#include <vector>

#include "editor/slides/slide_arrangement.h"

using MVDeleted = std::function<bool(const MVObject* object)>;  // true for what is about to be deleted

// What belongs to each page alone: its photo, what lies on that, and words. Pages that share a photo share that, too:
// it stands at the first one.
std::vector<std::vector<MVObject*>> ListContents(const MVSourceComposition& composition,
                                                 const MVSlideArrangement& show);
// The same, for deleting some of it. A title over several photos belongs to none of their pages. But if all of them are
// deleted, it belongs to each page, or it would vanish with these. So does what has a pose of its own there.
std::vector<std::vector<MVObject*>> ListContents(const MVSourceComposition& composition, const MVSlideArrangement& show,
                                                 const MVDeleted& isDeleted);

// True if the page loses its photo, or without one, all that is seen there.
bool LosesPhoto(const MVSourceComposition& composition, const MVPage& page, const std::vector<MVObject*>& content,
                const MVDeleted& isDeleted);
// True if the page stays when it is emptied: a sketch will be drawn anew, or what is deleted was copied from the page
// before. Users who take that away want an empty slide, unless they delete the original, too.
bool StaysWithoutPhoto(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page,
                       const MVDeleted& isDeleted);
// True if videos are there for the whole page behind what is deleted, for example an insert in a film: they would be
// cut if the page closed. Snow in front of a photo isn't meant.
bool HasFilmBehind(const MVSourceComposition& composition, const MVTimeSpan& page, const MVDeleted& isDeleted);

// Closes the pages that lose their photo, unless something else is only there, or they stay empty. False if none does.
bool ClosePages(const MVSourceComposition& composition, const std::set<MVSerial>& deleted, MVSlideArrangement& show);
// In the timeline, captions go on without their photo. A new one may still fill their slide.
void RememberCaptions(const MVSourceComposition& composition, const std::vector<MVSerial>& deleted,
                      const MVSlideArrangement& show);
