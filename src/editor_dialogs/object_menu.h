// What a right click on an object offers: the same menu on the canvas, in the object list and in the timeline.
//
//   void MVCanvasDisplay::OnRButtonDown(Point at) {
//       if (const MVObject* object = view_.HitTestObject(at)) {
//           ShowObjectMenu(session_, *this, {object->Serial(), MVObjectMenu::Canvas});
//       }
//   }
#pragma once

#include "editor/session.h"
#include "gui/input/menu.h"

class LPaintControl;
class LWindow;

struct MVObjectMenu {
    enum Place : unsigned { List = 1, Canvas = 2, Timeline = 4 };
    MVSerial object = 0;
    Place place = List;
    bool canUnfoldAll = true, canFoldAll = true;  // the rows of the timeline
};

// Selects the object, unless it is already, and does what the user chooses. One of several selected objects opens the
// menu of them all, a locked one none.
void ShowObjectMenu(MVEditorSession& session, LPaintControl& control, const MVObjectMenu& menu);
void ShowParentMenu(MVEditorSession& session, LPaintControl& control, MVSerial object);  // to choose its parent

// Its parts. Object 0: the menu of all selected ones.
LMenu BuildObjectMenu(const MVEditorSession& session, const MVObjectMenu& menu);
void HandleObjectMenuCommand(MVEditorSession& session, LWindow* window, MVSerial object, int command);
