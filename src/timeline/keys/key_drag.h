// Moves selected keys, both in the rows and in the curve editor. Each step starts from the original keys, so that
// distances and the handles of neighbours are kept, and rounding errors don't add up. All keys stop as soon as one of
// them reaches an end, since they would lose their distances there, too.
#pragma once

#include <limits>

#include "editor/edit.h"

class MVKeyDrag {
public:
    // Moves all selected keys of the composition.
    explicit MVKeyDrag(MVEditorSession& session);
    // Moves the selected keys of one property, but not to before the start of the object.
    MVKeyDrag(MVEditorSession& session, const MVObject& object, const MVAnimationBase& parameter);

    void To(MVEdit& edit, double offset) const;  // in milliseconds; each key is placed on a frame

private:
    struct Moved {
        MVSerial object, parameter;
        std::unique_ptr<MVModelNode> before;  // the parameter before the drag
        double earliest, latest;              // limits of its keys, in object time
    };
    void Add(const MVObject& object, const MVAnimationBase& parameter);

    MVEditorSession& session_;
    const bool staysInObject_;
    std::vector<Moved> moved_;
    double leastOffset_ = std::numeric_limits<double>::lowest(), mostOffset_ = std::numeric_limits<double>::max();
};
