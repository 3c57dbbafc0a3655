// Ends the drawing of a path when the user goes on to something else, such as another object: the tool ends, too, and a
// single vertex doesn't stay as an invisible object.
#pragma once

#include "editor/session.h"

class MVDrawnShape {
public:
    explicit MVDrawnShape(MVEditorSession& session);

private:
    void OnChange(bool isReplaced);

    MVEditorSession& session_;
    MVSerial shape_ = 0;  // whose path is being edited
    LConnection listening_;
};
