// After a click on a slide, Copy and Cut take all of it, and Paste brings it in front of the current one, or behind the
// one that was pasted just before.
#pragma once

#include <optional>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "editor/session.h"

// `slide` is an index.
void CopyWholeSlide(MVEditorSession& session, size_t slide);
LResult CutWholeSlide(LTaskContext& task, MVEditorSession& session, size_t slide);

// Call it after something was pasted. A slide that was cut and is only a guest there can return to where it was.
void KeepPastedSlide(MVEditorSession& session);

// The slide that was copied, if nothing on it has changed since then. After it has moved, KeepCopiedSlide tells where
// it is.
std::optional<size_t> FindCopiedSlide(const MVEditorSession& session);
void KeepCopiedSlide(MVEditorSession& session, size_t slide);
// Repeats that slide. False, without any change, if there is none: what the clipboard holds has to be pasted.
bool RepeatCopiedSlide(MVEditorSession& session);
