// Moves the selected keys of the composition, wherever they lie, always from where they were in the beginning: so they
// keep their distances, and no rounding adds up. The rows and the curves use it alike.
#pragma once

#include "editor/edit.h"

class MVKeyDrag {
public:
    explicit MVKeyDrag(MVEditorSession& session);

    void To(MVEdit& edit, double offset) const;  // milliseconds; each key comes to lie on a frame

private:
    struct Moved {
        MVSerial object, parameter;
        MVKeyId key;
        double time;  // in the beginning
    };
    MVEditorSession& session_;
    std::vector<Moved> moved_;
};
