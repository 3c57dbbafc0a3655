// What lies on each page of a slide show, and which pages vanish with what is deleted.
#pragma once

#include <functional>
#include <vector>

#include "editor/commands/slide_arrangement.h"

// What belongs to each page alone: its photo, what lies on that, and words. Pages that share a photo share that, too:
// it stands at the first one.
std::vector<std::vector<MVObject*>> ListContents(const MVSourceComposition& composition,
                                                 const MVSlideArrangement& show);
// True if the page loses its photo, or without one, all that is seen there.
bool LosesPhoto(const MVSourceComposition& composition, const MVPage& page, const std::vector<MVObject*>& content,
                const std::function<bool(const MVObject* object)>& isDeleted);
// True if the page stays when it is emptied: a sketch will be drawn anew, or what is deleted was copied from the page
// before. Who takes that away wants an empty slide, unless the original is deleted, too.
bool StaysWithoutPhoto(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page,
                       const std::function<bool(const MVObject* object)>& isDeleted);
// True if videos that aren't deleted are there for the whole page, for example behind an insert in a film: they would
// be cut if the page closed.
bool HasFilmBehind(const MVSourceComposition& composition, const MVTimeSpan& page,
                   const std::function<bool(const MVObject* object)>& isDeleted);
// The same, for deleting some of it. A title over several photos belongs to none of their pages. But if all of them are
// deleted, it belongs to each page, or it would vanish with these. So does what has a pose of its own there.
std::vector<std::vector<MVObject*>> ListContents(const MVSourceComposition& composition, const MVSlideArrangement& show,
                                                 const std::function<bool(const MVObject* object)>& isDeleted);
