// The storyboard shows a composition as a row of slides. A new slide begins wherever a visible property has a key.
// Slides aren't stored: these functions move the objects and their keys, and change the duration of the composition.
#pragma once

#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "editor/commands/slide_list.h"
#include "editor/edit.h"

// Each call is one undo step, and shows the slide that it has changed or made. If the task is stopped, the changes made
// so far remain. `slide` is an index.
LResult AddSlide(LTaskContext& task, MVEditorSession& session);  // repeats the last slide, or creates the first one
LResult DuplicateSlide(LTaskContext& task, MVEditorSession& session, size_t slide);
LResult DeleteSlide(LTaskContext& task, MVEditorSession& session, size_t slide);
LResult MoveSlide(LTaskContext& task, MVEditorSession& session, size_t from, size_t to);  // to the place of another one
LResult SetSlideLength(LTaskContext& task, MVEditorSession& session, size_t slide, double milliseconds);

// The last picture, music and titles of the whole show last until the new end.
void SetShowDuration(MVEditorSession& session, int64_t milliseconds, const char* undoName);

// If the storyboard is shown and the object fills a slide, the slide gets the object's new length, unless it is a
// sound. A new duration only changes the slides of images and videos.
void SetObjectSpeed(MVEditorSession& session, MVSerial object, double speed);
void SetObjectDuration(MVEditorSession& session, MVSerial object, int64_t milliseconds);

// If the storyboard is shown, an image or video takes its slides along, unless something else is only there.
void DeleteObjects(MVEditorSession& session, const std::vector<MVSerial>& objects, const char* undoName);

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
