/*
 * Keeps chapter marks in ascending order, at most one for each frame. Whether two times share a
 * frame is decided by comparing their formatted texts.
 */
#include "media/chapters.h"

#include <algorithm>

#include "corelib/text/format.h"

bool LChapterList::Contains(int64_t time) const {
    // At 25 frames a second, 1000 and 1010 both give "0:00:01.00", so the second one counts as
    // present.
    const std::string text = FormatTime(time);
    return std::ranges::any_of(times_, [&](int64_t other) { return FormatTime(other) == text; });
}

bool LChapterList::Insert(int64_t time) {
    if (times_.size() >= kMost || Contains(time)) return false;
    times_.insert(std::ranges::upper_bound(times_, time), time);
    return true;
}

std::string LChapterList::FormatTime(int64_t time) const {
    // Keeps the divisions and remainders below free of negative numbers.
    if (time < 0) return "-" + FormatTime(-time);
    const int64_t seconds = time / 1000;
    const int frame = static_cast<int>(static_cast<double>(time % 1000) / 1000 * frameRate_ + 0.5);
    return FormatString("%d:%.2d:%.2d.%.2d", static_cast<int>(seconds / 3600), static_cast<int>(seconds / 60 % 60),
                        static_cast<int>(seconds % 60), frame);
}
