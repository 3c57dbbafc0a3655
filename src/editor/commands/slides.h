// The storyboard shows a composition as a row of slides. A new slide begins wherever a visible property has a key.
// Slides aren't stored: these functions move the keys, and change the duration of the composition. Objects that are
// visible on only one slide move with it.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "editor/session.h"

struct MVSlide {
    double start = 0, end = 0;  // in milliseconds
    double GetLength() const { return end - start; }
    bool operator==(const MVSlide&) const = default;
};

std::vector<MVSlide> ListSlides(const MVSourceComposition& composition);  // in order of time

// Each call is one undo step. If the task is stopped, the changes made so far remain. `slide` is an index.
LResult AddSlide(LTaskContext& task, MVEditorSession& session);  // repeats the last slide, or creates the first one
LResult DuplicateSlide(LTaskContext& task, MVEditorSession& session, size_t slide);
LResult DeleteSlide(LTaskContext& task, MVEditorSession& session, size_t slide);
LResult MoveSlide(LTaskContext& task, MVEditorSession& session, size_t from, size_t to);
LResult SetSlideLength(LTaskContext& task, MVEditorSession& session, size_t slide, double milliseconds);

// If the storyboard is shown and the object fills a slide, the slide gets the object's new length. A new duration only
// changes the slides of images and videos.
void SetObjectSpeed(MVEditorSession& session, MVSerial object, double speed);
void SetObjectDuration(MVEditorSession& session, MVSerial object, int64_t milliseconds);

// Sets the times of objects that are about to be added. Images and videos fill the frame and become new slides at the
// end. Sounds play below all slides.
void PlaceOnSlides(MVProject& project, MVSourceComposition& composition,
                   std::span<const std::unique_ptr<MVObject>> added);
