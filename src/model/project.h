// The document of the editor: its compositions, in the order of their tabs.
//
// Undo, redo, opening and recovery put another project in its place: whoever holds gestures, selections or pictures of
// objects listens to `willBeReplaced`, and finds what is still there by its serial number.
#pragma once

#include <memory>
#include <vector>

#include "corelib/base/notifier.h"
#include "model/composition.h"

class MVProject {
public:
    LNotifier<> willBeReplaced;

    std::vector<std::unique_ptr<MVSourceComposition>> compositions;
    MVSerial activeComposition = 0;
    int32_t lastSerial = 0;  // the highest one that was given when it was saved; 0: it wasn't read from a file

    MVSourceComposition* GetActiveComposition() const { return FindComposition(activeComposition); }
    MVSourceComposition* FindComposition(MVSerial serial) const;
    MVObject* FindObject(MVSerial serial) const;  // in any composition

    // Takes everything out of the other one, which was read meanwhile.
    void ReplaceWith(MVProject& other);

    // For rendering on another thread: with the same serial numbers, and compositions that show each other.
    std::unique_ptr<MVProject> MakePrivateCopy() const;
};
