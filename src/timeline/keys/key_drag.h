// Moves selected keys, always from how their properties were in the beginning: so the keys keep their distances, the
// handles of their neighbours come back, and no rounding adds up. The rows and the curves use it alike.
#pragma once

#include "editor/edit.h"

class MVKeyDrag {
public:
    // All selected keys of the composition, wherever they lie.
    explicit MVKeyDrag(MVEditorSession& session);
    // Those of one property. They don't go before the start of their object.
    MVKeyDrag(MVEditorSession& session, const MVObject& object, const MVAnimationBase& parameter);

    void To(MVEdit& edit, double offset) const;  // milliseconds; each key comes to lie on a frame

private:
    struct Moved {
        MVSerial object, parameter;
        std::unique_ptr<MVModelNode> before;  // the parameter in the beginning
    };
    MVEditorSession& session_;
    const bool staysInObject_;
    std::vector<Moved> moved_;
};
