// The chapter marks of a title or a clip. Times are in milliseconds from its start. Viewers can jump to the marks.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class LChapterList {
public:
    static constexpr size_t kMost = 99;  // the most chapters that a disc allows

    explicit LChapterList(double frameRate = 25) : frameRate_(frameRate) {}

    // Returns false if the list is full or already has a mark in the same frame.
    bool Insert(int64_t time);
    bool Contains(int64_t time) const;

    const std::vector<int64_t>& GetTimes() const { return times_; }  // in ascending order
    bool IsEmpty() const { return times_.empty(); }

    std::string FormatTime(int64_t time) const;  // hours, minutes, seconds and frame, for example "1:02:03.01"

private:
    double frameRate_;
    std::vector<int64_t> times_;
};
