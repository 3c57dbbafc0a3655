// Undo, the clipboard, selecting and deleting.
#pragma once

#include <string>

#include "editor/session.h"
#include "gui/keys.h"

std::vector<MVCommand> ListEditCommands();

void RemoveSelected(MVEditorSession& session);  // the smallest thing that is selected: keys, masks, effects, objects
void EndEditMode(MVEditorSession& session);     // the edited object is selected as a whole again

// Each does nothing when the object or composition is gone.
void RemoveObject(MVEditorSession& session, MVSerial object);
void RenameObject(MVEditorSession& session, MVSerial object, const std::string& name);
void MoveObjectInStack(MVEditorSession& session, MVSerial object, bool up, bool withinSiblings);
void ChangeCompositionDuration(MVEditorSession& session, MVSerial composition, int64_t duration);
void TypeText(MVEditorSession& session, MVSerial textObject, const std::string& text);

// Page Up and Down move the selected objects in the stack, once however long they are held. False: it is another key,
// or nothing is selected.
bool MoveSelectionByKey(MVEditorSession& session, LKey key, bool isRepeat);

// What the menus call these two now: "Копировать выбранный объект в буфер обмена".
std::string GetCopyCaption(const MVEditorSession& session);
std::string GetPasteCaption(const MVEditorSession& session);
