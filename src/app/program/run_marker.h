// A file that marks the running program. It is locked while the program runs, so that there is only one instance for
// each user. If a run crashes, hangs or is killed, its record stays in the file.
#pragma once

#include <string>

#include "corelib/files/file.h"

class RunMarker {
public:
    RunMarker() = default;
    ~RunMarker() { Clear(); }
    RunMarker(const RunMarker&) = delete;
    RunMarker& operator=(const RunMarker&) = delete;

    bool Acquire();  // false if another instance runs
    void Begin();    // writes the record; it stays in the file if the run ends without Clear
    // Returns the socket of the running instance, which may differ from the one that our environment leads to; "" if
    // unknown.
    std::string GetInstanceSocket() const;
    // The start of the last run if it didn't end normally, in seconds since 1970; else 0.
    int64_t CutOffRunStart() const { return cutOffRunStart_; }
    void Clear();  // call it when the program ends normally

private:
    LFile file_;
    int64_t cutOffRunStart_ = 0;
};
