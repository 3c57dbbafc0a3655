// The chapter marks of a title or of one of its clips, in milliseconds from its start. Viewers can skip to them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class LChapterList {
public:
    static constexpr size_t kMost = 99;  // the limit of discs

    explicit LChapterList(double frameRate = 25) : frameRate_(frameRate) {}

    // False: the list is full, or has a mark in the same frame.
    bool Insert(int64_t time);
    bool Contains(int64_t time) const;

    const std::vector<int64_t>& GetTimes() const { return times_; }  // ascending
    bool IsEmpty() const { return times_.empty(); }

    std::string FormatTime(int64_t time) const;  // "1:02:03.01": hours, minutes, seconds and frame

private:
    double frameRate_;
    std::vector<int64_t> times_;
};
