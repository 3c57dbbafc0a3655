// A file that stands for the running program: locked as long as it runs, so that there is one instance for each user,
// and left with its record by a run that crashed, hung or was killed.
#pragma once

#include "corelib/files/file.h"

class LRunMarker {
public:
    LRunMarker() = default;
    ~LRunMarker() { Clear(); }
    LRunMarker(const LRunMarker&) = delete;
    LRunMarker& operator=(const LRunMarker&) = delete;

    bool Acquire();  // false: another instance runs
    bool LastRunWasCutOff() const { return lastRunWasCutOff_; }
    void Clear();  // the run ends as it should

private:
    LFile file_;
    bool lastRunWasCutOff_ = false;
};
