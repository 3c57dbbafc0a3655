// The context menu of an object, shared by the canvas, the object list and the timeline.
//
//   void MVCanvasDisplay::OnRButtonDown(Point at) {
//       if (const MVObject* object = view_.FindClickedObject(at)) {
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
    bool canUnfoldAll = true, canFoldAll = true;  // for the rows of the timeline
};

// Selects the object if it isn't selected yet, shows the menu and runs the chosen item. If several objects are
// selected, the menu is for all of them. Locked objects have no menu.
void ShowObjectMenu(MVEditorSession& session, LPaintControl& control, const MVObjectMenu& menu);
// Lets the user choose the object's parent.
void ShowParentMenu(MVEditorSession& session, LPaintControl& control, MVSerial object);

// The menu that ShowObjectMenu shows. An object of 0 stands for all selected objects; `window` owns the dialogs.
LMenu BuildObjectMenu(MVEditorSession& session, LWindow* window, const MVObjectMenu& menu);
