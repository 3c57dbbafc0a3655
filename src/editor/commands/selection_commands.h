// Selection and hovering, shared by all panes.
#pragma once

#include <map>

#include "editor/session.h"

// Returns true if other objects than `known` are selected now, or if they have moved in the stack, and stores the
// selected objects there, with their places in the stack. Panes use it to scroll to a new selection.
bool HasNewSelection(const MVEditorSession& session, std::map<MVSerial, int>& known);

void DeselectAll(MVEditorSession& session);  // also deselects keys, effects and masks

// Of a value that loses all keys that can be seen, those behind the end of its object and of the composition go, too.
// But drawings keep their poses on slides that were cut off.
void DeleteSelectedKeys(MVSourceComposition& composition);

// Call it after a click on something else, such as a bookmark: Delete then leaves the selected objects, their keys and
// their vertices alone. The editing of a path goes on.
void KeepSelected(MVEditorSession& session);
