// What stands behind audio(): the real devices, those that a clock drives, and what both share.
#pragma once

#include <vector>

#include "platform/audio.h"

namespace platform {

AudioSystem& sdlAudio();
AudioSystem& clockAudio();

// Brings what the program delivers, in any number of channels, to a device that plays two.
class StereoFeed {
public:
    std::function<int64_t(int32_t*, int64_t)> callback;

    bool setFormat(int rate, int channels, int left, int right);
    int rate() const { return rate_; }

    // Fills all the frames, with silence behind what was delivered; returns how many were.
    int64_t fill(int32_t* stereo, int64_t frames);

private:
    int rate_ = 44100, channels_ = 2, left_ = 0, right_ = 1;
    std::vector<int32_t> delivered_;
};

}  // namespace platform
