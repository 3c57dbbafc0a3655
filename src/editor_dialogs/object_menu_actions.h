// The actions of the object menu. When one is called, the object exists and is selected. Actions that open a dialog
// look the object up again afterwards.
#pragma once

#include "editor/session.h"

class LWindow;

struct MVMenuTarget {
    MVEditorSession& session;
    LWindow* window;  // the owner of dialogs
    MVSerial serial;
    bool withChildren = false;  // Cut and Copy take them along, as after a click in the object list

    MVObject* Find() const;
    double GetLocalTime() const;  // the current time, in object time
};

void AskForName(const MVMenuTarget& target);
void AskForDuration(const MVMenuTarget& target);
void AskForSpeed(const MVMenuTarget& target);
void AskForFill(const MVMenuTarget& target);
void AskForSource(const MVMenuTarget& target);

void DeleteMenuObject(const MVMenuTarget& target);
void EditText(const MVMenuTarget& target);
void EditShape(const MVMenuTarget& target);
void EditMasks(const MVMenuTarget& target);
void AddPositionKey(const MVMenuTarget& target);
void CentreAnchor(const MVMenuTarget& target);
void AssignParent(const MVMenuTarget& target, MVSerial parent);  // 0 removes the parent
