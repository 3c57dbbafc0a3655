// Photos, films and titles that last longer than the user wants, as their words need the time: they remember their own
// lengths.
#pragma once

#include "editor/slides/slide_arrangement.h"

// Photos, films and titles that have lasted longer for words have their own lengths again, unless these are changed
// just now. They get longer anew if they have to.
void ReturnOwnLengths(const MVSourceComposition& composition, MVSlideArrangement& show);

// True if the photo or title of an existing page has only got its length so that its words are heard to their end.
bool LastsForWords(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page);

// For the photo or title of a new page that lasts longer for words: it has its own length again when they don't need
// the time. Call it when its keys are in their places.
void RememberOwnLength(MVObject& photo, const MVNewPage& page);

bool HasOwnLength(const MVObject& photo);  // true if it remembers one

// What remembers the own length of a page: its photo, or what begins together with it and is only there. Null for poses
// on one photo.
const MVObject* FindKeeper(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page);
// The film of an existing page; null if it shows anything else
const MVObject* FindClip(const MVSourceComposition& composition, const MVPage& page);
