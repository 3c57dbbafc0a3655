// What the panes do alike when the mouse is over objects.
#pragma once

#include "editor/session.h"

void DeselectAll(MVEditorSession& session);                          // keys and edited parts, too
void ShowHoveredObject(MVEditorSession& session, MVSerial hovered);  // in every pane; 0: none
