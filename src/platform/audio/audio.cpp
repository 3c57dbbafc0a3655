/*
 * Picks the sound system for the whole process at the first request, and adapts the program's
 * channels to the two that a device plays. The environment variable is read only once, so later
 * changes to it have no effect. Output devices pass their blocks to the feed, which calls the
 * program's callback and pads what is missing.
 */
#include "platform/audio.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "platform/audio/audio_systems.h"

namespace platform {

namespace {

class NoAudio : public AudioSystem {
public:
    std::vector<AudioDevice> outputs() override { return {}; }
    std::vector<AudioDevice> inputs() override { return {}; }
    std::string defaultOutput() override { return {}; }
    std::string defaultInput() override { return {}; }
    std::unique_ptr<AudioOutput> openOutput(const std::string&) override { return nullptr; }
    std::unique_ptr<AudioInput> openInput(const std::string&) override { return nullptr; }
};

AudioSystem& chosenSystem() {
    const char* variable = std::getenv("PLATFORM_AUDIO");
    const std::string_view choice = variable ? variable : "";
    static NoAudio none;
    // An unset or unknown value leads to the real devices.
    return choice == "none" ? none : choice == "clock" ? clockAudio() : sdlAudio();
}

}  // namespace

AudioSystem& audio() {
    static AudioSystem& system = chosenSystem();
    return system;
}

bool StereoFeed::setFormat(int rate, int channels, int left, int right) {
    const auto isChannel = [&](int channel) { return channel >= 0 && channel < channels; };
    // Checked before anything is assigned, so a failure keeps the previous format. `left` and
    // `right` may be equal, as for mono.
    if (rate < 1 || channels > 255 || !isChannel(left) || !isChannel(right)) return false;
    rate_ = rate;
    channels_ = channels;
    left_ = left;
    right_ = right;
    return true;
}

int64_t StereoFeed::fill(int32_t* stereo, int64_t frames) {
    const auto step = static_cast<size_t>(channels_);
    delivered_.resize(std::max(delivered_.size(), static_cast<size_t>(frames) * step));
    // If the callback fills 300 of 512 frames, 212 frames, which are 424 samples, become silence
    // below.
    const int64_t count = callback ? std::clamp<int64_t>(callback(delivered_.data(), frames), 0, frames) : 0;
    const int32_t* from = delivered_.data();
    for (int64_t i = 0; i < count; ++i, from += step) {
        *stereo++ = from[left_];
        *stereo++ = from[right_];
    }
    std::fill_n(stereo, (frames - count) * 2, 0);
    return count;
}

}  // namespace platform
