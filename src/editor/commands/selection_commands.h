// What the panes do alike when the mouse is over objects.
#pragma once

#include "editor/session.h"

// True when other objects than `known` are selected now; `known` then holds these. Panes scroll to a new selection.
bool HasNewSelection(const MVEditorSession& session, std::vector<MVSerial>& known);

void DeselectAll(MVEditorSession& session);                          // keys and edited parts, too
void ShowHoveredObject(MVEditorSession& session, MVSerial hovered);  // in every pane; 0: none
