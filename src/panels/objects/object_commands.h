// What clicks and drops on the rows of the object list do to the project. Each that changes something is a step of
// undo.
#pragma once

#include <vector>

#include "editor/gesture.h"
#include "editor/session.h"

// Selects the object with all below it; once more: the object alone. Shift takes all rows from the last clicked one on,
// Command adds or removes one. A locked object counts as empty space.
void ClickObjectRow(MVEditorSession& session, MVSerial object, const MVPointer& pointer);
void OpenObjectRow(MVEditorSession& session, MVSerial object);  // a text to be edited, a composition to be shown

// Objects that are dragged in the list. Those whose parent is dragged, too, stay below it.

struct MVDraggedObjects {
    std::vector<MVSerial> objects;
};
struct MVObjectDrop {
    enum Place { OnObject, Before, Behind };  // siblings from the front to the back
    MVSerial object = 0;                      // 0: beside all of them, which takes their parents away
    Place place = OnObject;
    bool operator==(const MVObjectDrop&) const = default;
};
bool CanDropObjects(const MVEditorSession& session, const MVDraggedObjects& drag, const MVObjectDrop& drop);
void DropObjects(MVEditorSession& session, const MVDraggedObjects& drag, const MVObjectDrop& drop);
