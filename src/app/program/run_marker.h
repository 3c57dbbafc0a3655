// A file that stands for the running program: locked as long as it runs, so that there is one instance for each user,
// and left with its record by a run that crashed, hung or was killed.
#pragma once

#include <string>

#include "corelib/files/file.h"

class RunMarker {
public:
    RunMarker() = default;
    ~RunMarker() { Clear(); }
    RunMarker(const RunMarker&) = delete;
    RunMarker& operator=(const RunMarker&) = delete;

    bool Acquire();  // false: another instance runs
    void Begin();    // from here on, a run that ends without Clear leaves the record
    std::string GetInstanceSocket()
        const;  // where the other instance listens, whatever our environment says; "": nowhere
    int64_t CutOffRunStart() const { return cutOffRunStart_; }  // seconds since 1970; 0: the last run ended well
    void Clear();                                               // the run ends as it should

private:
    LFile file_;
    int64_t cutOffRunStart_ = 0;
};
