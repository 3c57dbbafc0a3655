// The compositions of the project: choosing, making, copying and deleting them.
#pragma once

#include <memory>
#include <string>

#include "editor/session.h"

// Does nothing when the composition is gone.
void ChangeActiveComposition(MVEditorSession& session, MVSerial composition,
                             const char* undoName = "Изменить активную композицию");

// What a new one is like: 30 seconds at 30 frames a second, with a free name.
std::unique_ptr<MVSourceComposition> MakeComposition(const MVProject& project);
void AddComposition(MVEditorSession& session, std::unique_ptr<MVSourceComposition> composition);

// These are about the active composition. The question tells who still uses it; "": nothing would be lost.
void CopyComposition(MVEditorSession& session);
std::string GetDeletionQuestion(const MVEditorSession& session);
void DeleteComposition(MVEditorSession& session);  // also from where it is shown, and from the clipboard

// The active composition becomes as large as what shows of its objects now, and they fill it.
void FitCompositionToObjects(MVEditorSession& session);
