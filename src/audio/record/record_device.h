// The choice of a sound device for recording, and of its channels. The list of devices is read at each call.
#pragma once

#include <string>
#include <vector>

#include "audio/core/samples.h"

struct LSoundRecordDevice {
    int device = -1;  // an index in the system's list; -1 for none
    int channel = 0;
    // Records this channel and the next one; if false, all channels of the recording are the same.
    bool isStereo = false;

    bool operator==(const LSoundRecordDevice&) const = default;
};

std::vector<std::string> EnumerateInputDevices();  // returns their names
// The names to show in a list; empty if the device doesn't exist.
std::vector<std::string> ListInputChannels(int device);

LSoundRecordDevice GetDefaultInputDevice();
// Reads a stored choice. `text` is the identifier of the device, which doesn't depend on its place in the list, or its
// name.
LSoundRecordDevice ParseRecordDevice(const std::string& text, int channel);
std::string GetInputDeviceUID(const LSoundRecordDevice& device);  // "" if the device doesn't exist

// The gain that the recorder applies to a channel, in decibels. It isn't stored when the program ends. Can be called on
// any thread.
LdB GetInputChannelGain(const std::string& deviceUid, int channel);
void SetInputChannelGain(const std::string& deviceUid, int channel, LdB gain);
