// Changes the duration of the active composition while the user types it. On the way to "12", the field contains "1":
// objects that are cut off at 1 second get their old length back with the next digit. The result is one undo step.
#pragma once

#include <unordered_map>

#include "editor/edit.h"

// One feature variant has input fields for duration and frame rate below the canvas. Videos then take that frame rate.
bool AreTimesTyped();

class MVTypedDuration {
public:
    explicit MVTypedDuration(MVEditorSession& session);  // a composition must be active

    void Set(int64_t duration);  // call it after each change of the text
    void Restore();              // call it if the text is refused in the end: leaves no undo step

private:
    struct Span {
        int64_t inPoint, duration, stillFrom, lostEnd;
    };

    MVSourceComposition* Begin();  // returns the composition with its original objects; null if it no longer exists

    MVEditorSession& session_;
    MVEdit edit_;
    const MVSerial composition_;
    const int64_t duration_, currentTime_;        // the original ones
    std::unordered_map<MVSerial, Span> objects_;  // the original ones, for the objects of all compositions
};
