// New objects in the storyboard: on which slides they are shown, and what lasts longer because of them.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "editor/session.h"
#include "editor/slides/slide_arrangement.h"

// While slides are shown, what the user types, draws or adds to the canvas is only for the current one.
void PutOnSlide(const MVEditorSession& session, const std::vector<MVObject*>& added);

// While the photo of a page fades in, the captions of the one before may still be there: others would lie on them.
// Returns when those have ended, apart from `added`; the start of the page if there are none.
double FindEndOfCaptions(const MVSourceComposition& composition, const MVPage& page,
                         const std::vector<MVObject*>& added);
// How long those of an existing page stay while the next photo fades in over it: not if that has others by then, apart
// from `added`.
double GetFadeForCaptions(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page,
                          const std::vector<MVObject*>& added);

// In front of which object new ones of the page belong: behind those of later pages, whose photos fade in over it. Null
// if they are in front of all others.
const MVObject* FindFrontOfPage(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page);

// For a click on its name or values: if the object isn't on the slide that is shown, it could be taken for its copy
// there. So this goes to its own one.
void ShowSlideOf(MVEditorSession& session, const MVObject& object);

// For a parent that was added while a drawn slide is shown: it is there on all drawn slides that follow each other,
// with a pose on each, as if they had been copied with it.
void AddPoses(const MVEditorSession& session, MVObject& object);

// Lets the current slide last at least as long, in milliseconds, for something that will be added to it. The photo of a
// slide keeps its length.
void LengthenSlide(MVProject& project, MVSourceComposition& composition, int64_t length);

// The object with all that is attached to it. While slides are shown, these are the parts on the current one, unless
// the object itself is elsewhere.
std::vector<MVObject*> ListWithAttached(const MVEditorSession& session, MVObject& object);

// The length of the first slide if nobody has chosen it, in milliseconds: until words end that were added before, and
// until nothing changes anymore, as in a countdown.
double GetFirstSlideLength(const MVSourceComposition& composition, double shortest);

// A new image or video gets a slide of its own, and fills the frame.
void MakeSlide(MVObject& picture, double start, double aspect);
double GetScaleOfSlide(const MVObject& picture, double aspect);  // with which it does so; 0 if it is empty

// Sets the times of objects that are about to be added. Images and videos fill the frame and become new slides in front
// of `nextSlide`, or else at the end; but if the current slide is empty, or has lost its photo, they fill that, and
// others like it beside it, unless something would hide them there. Music plays below all slides, one song after the
// other, and short sounds follow each other from the start of the current one, or of the first new one that comes with
// them. Returns the place of the new objects among the others: in front of the other photos, but behind titles and
// captions.
size_t PlaceOnSlides(MVProject& project, MVSourceComposition& composition, std::span<std::unique_ptr<MVObject>> added,
                     std::optional<size_t> nextSlide = {}, bool areRecorded = false);

// Where new pages come: in front of that slide, but never into a photo that fills several slides; else at the end.
size_t FindPlaceInRow(const MVSlideArrangement& show, std::optional<size_t> nextSlide);

// For pasted objects

// The slides of the composition. If there are none, its content becomes the first one, which is short if nobody has
// chosen its length.
MVSlideArrangement ListOrMakeSlides(MVSourceComposition& composition, bool addsPhotos = true);
// Where pages can be added so that nothing else is on them, and no song seems to go on there
int64_t FindTimeForPages(const MVSourceComposition& composition);
// The last photo before that page, or else the next one. New photos come in front of it, and so behind the titles over
// their neighbors. Null if there are no photos but those that are shown on all slides.
const MVObject* FindPhotoBefore(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page);
