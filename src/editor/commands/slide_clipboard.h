// After a click on a slide, Copy and Cut take all of it, and Paste brings it in front of the current one, or behind the
// one that was pasted just before.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "editor/session.h"

// `slide` is an index.
void CopyWholeSlide(MVEditorSession& session, size_t slide);
LResult CutWholeSlide(LTaskContext& task, MVEditorSession& session, size_t slide);

// Repeats the slide that was copied, as long as nothing but the selection has changed since then. False, without any
// change, if there is none: what the clipboard holds has to be pasted.
bool RepeatCopiedSlide(MVEditorSession& session);
