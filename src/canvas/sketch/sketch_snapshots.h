// The undo steps of a sketch. They are stored in temporary files, since each takes several megabytes.
#pragma once

#include <string>

#include "imaging/core/image_buffer.h"

class LSketchSnapshots {
public:
    LSketchSnapshots();
    ~LSketchSnapshots();
    LSketchSnapshots(const LSketchSnapshots&) = delete;
    LSketchSnapshots& operator=(const LSketchSnapshots&) = delete;

    bool Save(const LImageBuffer& image);  // adds a state after the current one, and drops the states for redo
    // -1 for undo, 1 for redo; false, without any change, if there is no such state.
    bool Step(int distance, LImageBuffer& image);

private:
    std::string GetPath(int number) const;

    const std::string folder_;
    int current_ = 0, last_ = 0;  // 0 if no state was saved yet
};
