// The choice of a sound device for playback, and of the channels that it plays. The list of devices is read at each
// call, so that devices can be connected and disconnected at any time.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

struct LSoundPlayDevice {
    int device = 0;  // 0: the system's default device; from 1: a place in the system's list; -1: none
    // The channels of the sound to play; if both are equal, the right side plays a neighbouring channel.
    int left = 0, right = 0;

    bool operator==(const LSoundPlayDevice&) const = default;
};

// Returns the device's identifier for platform::audio(), "" for the default device, or nothing if the device doesn't
// exist.
std::optional<std::string> GetOutputDeviceId(int device);
