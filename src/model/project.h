// The document of the editor: its compositions, in the order of their tabs.
//
// Undo, redo, opening and recovery replace the whole project. Code that keeps gestures, selections or images of
// objects must listen to `willBeReplaced`, and look objects up again by their serial numbers.
#pragma once

#include <memory>
#include <vector>

#include "corelib/base/notifier.h"
#include "model/composition.h"
#include "model/media_bin_files.h"

class MVProject {
public:
    LNotifier<> willBeReplaced;

    std::vector<std::unique_ptr<MVSourceComposition>> compositions;
    MVSerial activeComposition = 0;
    MVMediaBinFiles mediaBin;
    int32_t lastSerial = 0;  // the last serial number given before it was saved; 0: it wasn't read from a file

    MVSourceComposition* GetActiveComposition() const { return FindComposition(activeComposition); }
    MVSourceComposition* FindComposition(MVSerial serial) const;
    MVObject* FindObject(MVSerial serial) const;  // in any composition
    // For copies that were made before the project was replaced: they show its compositions again.
    void RestoreCompositionLinks(const MVSourceComposition& copies) const;

    // Moves the contents of the other project into this one.
    void ReplaceWith(MVProject& other);

    // A copy for rendering on another thread, with the same serial numbers and references.
    std::unique_ptr<MVProject> MakePrivateCopy() const;
};
