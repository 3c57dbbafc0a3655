/*
 * Translates a device number into the platform's identifier, looking at the current devices at
 * each call.
 */
#include "audio/device/play_device.h"

#include "platform/audio.h"

std::optional<std::string> GetOutputDeviceId(int device) {
    if (device == 0) {
        if (platform::audio().defaultOutput().empty()) return std::nullopt;
        return "";
    }
    const auto outputs = platform::audio().outputs();
    // Numbers start at 1, so with two devices 2 is still valid.
    if (device < 0 || device > std::ssize(outputs)) return std::nullopt;
    return outputs[static_cast<size_t>(device - 1)].uid;
}
