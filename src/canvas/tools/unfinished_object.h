// Ends drawing and typing when the user goes on to something else, such as another object: a tool for paths ends, too,
// and a shape or text that was only begun doesn't stay as an invisible object.
#pragma once

#include "editor/session.h"

class MVUnfinishedObject {
public:
    explicit MVUnfinishedObject(MVEditorSession& session);

private:
    void OnChange(bool isReplaced);

    MVEditorSession& session_;
    MVSerial object_ = 0;  // its path or text is being edited
    LConnection listening_;
};
