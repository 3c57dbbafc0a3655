// What clicks and drops on the rows of the object list do. Each function that changes the project adds one undo step.
#pragma once

#include <vector>

#include "editor/gesture.h"
#include "editor/session.h"

// Selects the object and its descendants; the next click selects only the object, and so on. With Shift, selects all
// rows from the one clicked before; with Command, adds the row or removes it. A click on a locked object counts as a
// click on empty space.
void ClickObjectRow(MVEditorSession& session, MVSerial object, const MVPointer& pointer);
void OpenObjectRow(MVEditorSession& session, MVSerial object);  // edits a text, or shows a composition

// Objects that are dragged in the list. If the parent of an object is dragged too, the object stays its child.

struct MVDraggedObjects {
    std::vector<MVSerial> objects;
};
struct MVObjectDrop {
    enum Place { OnObject, Before, Behind };  // siblings are listed from front to back
    MVSerial object = 0;                      // 0: empty space, where dropped objects lose their parents
    Place place = OnObject;
    bool operator==(const MVObjectDrop&) const = default;
};
bool CanDropObjects(const MVEditorSession& session, const MVDraggedObjects& drag, const MVObjectDrop& drop);
void DropObjects(MVEditorSession& session, const MVDraggedObjects& drag, const MVObjectDrop& drop);
