// What the panes do alike when the mouse is over objects.
#pragma once

#include "editor/session.h"

// True if others are selected than `known`, which holds them afterwards: panes show them then.
bool HasNewSelection(const MVEditorSession& session, std::vector<MVSerial>& known);

void DeselectAll(MVEditorSession& session);                          // keys and edited parts, too
void ShowHoveredObject(MVEditorSession& session, MVSerial hovered);  // in every pane; 0: none
