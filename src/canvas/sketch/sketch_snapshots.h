// The states of a sketch that undo leads back to. They lie in files of this run: a stroke changes a few megabytes.
#pragma once

#include <string>

#include "imaging/core/image_buffer.h"

class LSketchSnapshots {
public:
    LSketchSnapshots();
    ~LSketchSnapshots();
    LSketchSnapshots(const LSketchSnapshots&) = delete;
    LSketchSnapshots& operator=(const LSketchSnapshots&) = delete;

    bool Save(const LImageBuffer& image);          // behind the current state; what could be redone is gone
    bool Step(int distance, LImageBuffer& image);  // -1: undo, 1: redo. False: there is none, and nothing has changed

private:
    std::string GetPath(int number) const;

    const std::string folder_;
    int current_ = 0, last_ = 0;  // 0: none has been saved
};
