// New objects in the storyboard: on which slides they are shown, and what lasts longer because of them.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "editor/commands/slide_arrangement.h"

class MVProject;

// What goes on with new slides: music that is heard until the end, and titles of the whole show.
struct MVLasting {
    std::vector<MVObject*> objects;
    const MVObject* photo = nullptr;  // the first one that has slides of its own
};
MVLasting FindLasting(MVSourceComposition& composition, const MVSlideArrangement& slides);

// Shows the object on the current slide, until its end at the latest.
void PutOnSlide(const MVSourceComposition& composition, MVObject& object);

// Moves selected objects that were just pasted to the current slide, if none of them is on it. They keep their distance
// from the start of the slide, and what was on a single slide stays on one. Images and videos that had slides of their
// own get new ones before the current slide, unless it is empty.
void PlacePasted(MVEditorSession& session, MVEdit& edit);

// Sets the times of objects that are about to be added. Images and videos fill the frame and become new slides at the
// end. Music plays below all slides, one song after the other, and a single short sound begins with the current one.
// Returns the place of the new objects among the others: in front of the other photos, but behind titles and captions.
size_t PlaceOnSlides(MVProject& project, MVSourceComposition& composition,
                     std::span<const std::unique_ptr<MVObject>> added);
