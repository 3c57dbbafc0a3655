// The duration of the active composition while somebody types it. On the way to 12 seconds the field says 1: what that
// cuts off the objects comes back with the next digit. All of it is one step of undo.
#pragma once

#include <unordered_map>

#include "editor/edit.h"

// In one variant of the program the duration and the frame rate are typed below the canvas. Videos then have that rate.
bool AreTimesTyped();

class MVTypedDuration {
public:
    explicit MVTypedDuration(MVEditorSession& session);  // needs a composition

    void Set(int64_t duration);  // what has been typed so far

private:
    MVEditorSession& session_;
    MVEdit edit_;
    const MVSerial composition_;
    std::unordered_map<MVSerial, int64_t> objects_;  // how long each one was; of all compositions
};
