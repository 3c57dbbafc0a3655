// The implementations behind audio(): real devices, devices that follow a clock, and what both share.
#pragma once

#include <vector>

#include "platform/audio.h"

namespace platform {

AudioSystem& sdlAudio();
AudioSystem& clockAudio();

// Converts the program's sound, which has any number of channels, to the two channels that a device plays.
class StereoFeed {
public:
    std::function<int64_t(int32_t*, int64_t)> callback;

    bool setFormat(int rate, int channels, int left, int right);
    int rate() const { return rate_; }

    // Fills `stereo` with sound from the callback, and the rest with silence. Returns how many frames have sound.
    int64_t fill(int32_t* stereo, int64_t frames);

private:
    int rate_ = 44100, channels_ = 2, left_ = 0, right_ = 1;
    std::vector<int32_t> delivered_;
};

}  // namespace platform
