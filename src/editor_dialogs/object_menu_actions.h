// What the menu of an object does. The object is there, and selected, when one of these is called; what asks the user
// something looks for it again afterwards.
#pragma once

#include "editor/session.h"

class LWindow;

struct MVMenuTarget {
    MVEditorSession& session;
    LWindow* window;  // over which dialogs open
    MVSerial serial;

    MVObject* Find() const;
    double GetLocalTime() const;  // of the object, now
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
void SetParentObject(const MVMenuTarget& target, MVSerial parent);  // 0: none
