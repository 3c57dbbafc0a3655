// Undo, the clipboard, selection and deletion.
#pragma once

#include <string>

#include "editor/session.h"
#include "gui/keys.h"

std::vector<MVCommand> ListEditCommands();

// Removes the smallest selected things: keys, then masks, effects and objects.
void RemoveSelected(MVEditorSession& session);
void DeleteSelectedObjects(MVEditorSession& session, const char* undoName);  // except locked ones
void EndEditMode(MVEditorSession& session);    // selects the edited object as a whole again
void LeaveEditMode(MVEditorSession& session);  // likewise, but the next Delete still isn't for the object
bool HoldsNothing(const MVObject& object);     // true for a shape that was only begun, and a text without letters
// Deletes such an object. If it began a slide, that goes like that of a deleted object.
void DeleteEmptied(MVEditorSession& session, MVObject& object);
// Deletes all effects, or only one. Then it selects the next one, so that another Delete doesn't take them all.
void DeleteEffects(MVEditorSession& session, MVObject& object, const MVModelNode* only, const char* undoName);

// These do nothing if the object or composition no longer exists.
void RenameObject(MVEditorSession& session, MVSerial object, const std::string& name);
void MoveObjectInStack(MVEditorSession& session, MVSerial object, bool up, bool withinSiblings);
void ChangeCompositionDuration(MVEditorSession& session, MVSerial composition, int64_t duration);

// Page Up and Page Down move the selected objects in the stack, only once while the key is held. Returns false for
// other keys, and if nothing is selected.
bool ChangeStackingOrder(MVEditorSession& session, LKey key, bool isRepeat);

// The current menu captions, for example "Копировать выбранный объект в буфер обмена".
std::string GetCopyCaption(const MVEditorSession& session);
std::string GetPasteCaption(const MVEditorSession& session);
