// Which sound device plays, and on which of its channels. The devices are looked up afresh each time, so that one that
// was plugged in or pulled out is noticed.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

struct LSoundPlayDevice {
    int device = 0;           // 0: the system's default one; from 1: as the system lists them; -1: none
    int left = 0, right = 0;  // channels of the sound; two equal ones choose a neighbour for the right side

    bool operator==(const LSoundPlayDevice&) const = default;
};

// Its name for the platform, "" for the default one; none when it isn't there.
std::optional<std::string> GetOutputDeviceId(int device);
