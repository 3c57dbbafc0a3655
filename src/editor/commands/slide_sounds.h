// Where new sounds begin in a slide show: words with their slide, and songs one after the other.
#pragma once

#include "editor/commands/slide_arrangement.h"

// Lets a new sound begin with the current page, unless it is a song: then it returns false. The last page lasts until
// its end, and so does one with nothing but texts: it may have had no length of its own yet.
bool PutWordsOnPage(const MVSourceComposition& composition, MVObject& sound, MVSlideArrangement& show);

// If the sound fades out where it or the show ended, it does so again. Call it when it has its new time, and the show
// its new duration.
void KeepFadeOut(const MVSourceComposition& composition, MVObject& sound, const MVTimeSpan& before, double showBefore);

// New songs follow each other, also beyond the end of the show, which may still get longer. The last one ends with it,
// and what fills a gap with the next song.
void PlaceSongs(const MVSourceComposition& composition, const std::vector<MVObject*>& songs);
