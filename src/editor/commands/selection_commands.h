// Selection and hovering, shared by all panes.
#pragma once

#include "editor/session.h"

// Returns true if the selection differs from `known`, and stores the new one there. Panes use it to scroll to a new
// selection.
bool HasNewSelection(const MVEditorSession& session, std::vector<MVSerial>& known);

void DeselectAll(MVEditorSession& session);                          // also deselects keys, effects and masks
void ShowHoveredObject(MVEditorSession& session, MVSerial hovered);  // highlights the object in every pane; 0 for none
