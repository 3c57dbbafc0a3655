// How far a long job is, in words: the percentage, and how long it will still take if it goes on like this.
#pragma once

#include <string>

class LTimeLeft {
public:
    explicit LTimeLeft(double now = 0) : start_(now) {}

    // Times in seconds of any clock. The new text; empty: the last one still holds. Progress of 0 begins anew.
    std::string Update(double fraction, double now);

    void Pause(double seconds) { start_ += seconds; }  // the job stood still for so long

private:
    double start_;
    double shownAt_ = 0;
    int shownSeconds_ = 10'000'000;
};
