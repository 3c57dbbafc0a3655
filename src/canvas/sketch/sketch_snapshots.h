// The undo steps of a sketch. They are stored in temporary files, which a killed program leaves to the next start.
#pragma once

#include <string>

#include "corelib/files/unfinished_folder.h"
#include "imaging/core/image_buffer.h"

class LSketchSnapshots {
public:
    // An image of the present state. The file is there only while a sketch is drawn, or after a run was cut off.
    static std::string GetUnfinishedPath();

    LSketchSnapshots();
    ~LSketchSnapshots();

    bool Save(const LImageBuffer& image);  // adds a state after the current one, and drops the states for redo
    // -1 for undo, 1 for redo; false, without any change, if there is no such state.
    bool Step(int distance, LImageBuffer& image);

private:
    std::string GetPath(int number) const;
    void KeepUnfinished() const;

    LUnfinishedFolder folder_;
    LImageBuffer state_;          // the current state; a file holds only what each stroke has changed
    int current_ = 0, last_ = 0;  // 0 if no state was saved yet
};
