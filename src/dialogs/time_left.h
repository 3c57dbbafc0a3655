// The progress of a long job as text: the percentage, and the estimated time that is left.
#pragma once

#include <string>

class LTimeLeft {
public:
    explicit LTimeLeft(double now = 0) : start_(now) {}

    // Returns the new text, or "" to keep the old one. Times are in seconds of any clock. A fraction of 0 starts again.
    std::string Update(double fraction, double now);

    void Pause(double seconds) { start_ += seconds; }  // call it after the job has waited for the user

private:
    double start_;
    double shownAt_ = 0;
    int shownSeconds_ = 10'000'000;
};
