// The storyboard: a composition as a row of slides. A slide begins wherever the look of an object has a key, and lasts
// up to the next one. It has no record of its own: these functions rearrange the keys, and the composition gets as long
// as its slides. Objects that are seen on one slide only follow it.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "editor/session.h"

struct MVSlide {
    double start = 0, end = 0;  // milliseconds
    double GetLength() const { return end - start; }
    bool operator==(const MVSlide&) const = default;
};

std::vector<MVSlide> ListSlides(const MVSourceComposition& composition);  // in the order of time

// Each is one step of undo. A stopped one leaves what it has done. Slides are counted from 0.
LResult AddSlide(LTaskContext& task, MVEditorSession& session);  // the last one once more, or the first of all
LResult DuplicateSlide(LTaskContext& task, MVEditorSession& session, size_t slide);
LResult DeleteSlide(LTaskContext& task, MVEditorSession& session, size_t slide);
LResult MoveSlide(LTaskContext& task, MVEditorSession& session, size_t from, size_t to);
LResult SetSlideLength(LTaskContext& task, MVEditorSession& session, size_t slide, double milliseconds);

// While the storyboard shows, a slide that the object fills lasts as long as the object does at its new speed.
void SetObjectSpeed(MVEditorSession& session, MVSerial object, double speed);

// Gives objects that are about to be added their times: images and videos become slides behind the others, as large
// as the frame, and sounds go on below all of them.
void PlaceOnSlides(MVProject& project, MVSourceComposition& composition,
                   std::span<const std::unique_ptr<MVObject>> added);
