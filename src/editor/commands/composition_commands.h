// Commands for whole compositions: activating, adding, copying, deleting and resizing them.
#pragma once

#include <memory>
#include <string>

#include "editor/session.h"

// Does nothing if the composition no longer exists.
void ChangeActiveComposition(MVEditorSession& session, MVSerial composition,
                             const char* undoName = "Изменить активную композицию");

constexpr int64_t kNewDuration = 30'000;  // in milliseconds
// Creates a composition with the usual settings: this duration, 30 frames a second and an unused name.
std::unique_ptr<MVSourceComposition> MakeComposition(const MVProject& project);
void AddComposition(MVEditorSession& session, std::unique_ptr<MVSourceComposition> composition);

// These work on the active composition. The question names everything that uses it; "" if nothing would be lost.
void CopyComposition(MVEditorSession& session);
std::string GetDeletionQuestion(const MVEditorSession& session);
// Also deletes the objects that show it, and its copy in the clipboard.
void DeleteComposition(MVEditorSession& session);

// Fits the size of the active composition to the visible area of its objects.
void FitCompositionToObjects(MVEditorSession& session);
