// Measures how many frames are shown in a second.
#pragma once

#include <cstdint>
#include <optional>

class LFPSCounter {
public:
    // Call it for each frame, with the time in milliseconds. Returns a new, smoothed rate once a second.
    std::optional<int> Count(int64_t now) {
        if (!frames_) windowStart_ = now;
        if (now - windowStart_ < 1000) {
            ++frames_;
            return {};
        }
        rate_ = rate_ ? (frames_ * 900 + rate_ * 100) / 1000 : frames_;
        windowStart_ = now;
        frames_ = 1;
        return rate_;
    }

private:
    int64_t windowStart_ = 0;
    int frames_ = 0, rate_ = 0;
};
