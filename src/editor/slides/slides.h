// The commands of the storyboard, which shows a composition as a row of slides (see slide_list.h). Slides aren't
// stored: these functions move the objects and their keys, and change the duration of the composition.
#pragma once

#include <optional>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "editor/edit.h"
#include "editor/slides/slide_pages.h"

struct MVSlideArrangement;

// Each call is one undo step, and shows the slide that it has changed or made. A task that was
// stopped changes nothing. `slide` is an index.
// Creates the first slide, or repeats the last one without its recorded words: who goes on will record others.
LResult AddSlide(LTaskContext& task, MVEditorSession& session);
// The copy comes behind the slide, or in front of the one with the index `next`.
LResult DuplicateSlide(LTaskContext& task, MVEditorSession& session, size_t slide, std::optional<size_t> next = {});
LResult DeleteSlide(LTaskContext& task, MVEditorSession& session, size_t slide);
// The slide behind the one that was just deleted, also with its photo. New photos come in front of it, until another
// one is shown, or something else changes. None if there is no such place.
std::optional<size_t> FindPlaceOfDeleted(const MVEditorSession& session);
LResult MoveSlide(LTaskContext& task, MVEditorSession& session, size_t from, size_t to);  // to the place of another one
LResult SetSlideLength(LTaskContext& task, MVEditorSession& session, size_t slide, double milliseconds);

// The last picture, music and titles of the whole show last until the new end.
void SetShowDuration(MVProject& project, MVSourceComposition& composition, int64_t milliseconds);
// The same for the open composition, as an undo step. Its earlier duration brings all back as it was then.
void ChangeShowDuration(MVEditorSession& session, int64_t milliseconds, const char* undoName);

// If the storyboard is shown, the slide of a clip gets its new length. With another speed, what else is there moves
// faster or more slowly on the same slide. A new duration also changes the slides of images, and of drawings that are
// alone there; other slides only get longer.
void SetObjectSpeed(MVEditorSession& session, MVSerial object, double speed);
void SetObjectDuration(MVEditorSession& session, MVSerial object, int64_t milliseconds);
// What copied slides share has its duration on the current one, where alone it changes.
int64_t GetObjectDuration(const MVEditorSession& session, MVObject& object);
// Lets the pages of an object last for its new length, apart from the time in which it fades into the next one.
void FitPages(const MVSourceComposition& composition, MVSlideArrangement& show, const MVSlideRange& pages,
              const MVObject& object, double milliseconds);

// If the storyboard is shown, the photo of a slide takes it along, unless something else is only there, the slide is
// the only one, or the photo is a copy of the one before it. What lies on several slides is deleted on the current one
// alone.
void DeleteObjects(MVEditorSession& session, const std::vector<MVSerial>& objects, const char* undoName);
void DeleteObjects(MVEditorSession& session, const std::vector<MVSerial>& objects);  // within the current edit
