// Which sound device records, and which of its channels. The devices are looked up afresh each time.
#pragma once

#include <string>
#include <vector>

#include "audio/core/samples.h"

struct LSoundRecordDevice {
    int device = -1;  // from 0, as the system lists them; -1: none
    int channel = 0;
    bool isStereo = false;  // this channel and the next one; else a stereo recording has the same on both sides

    bool operator==(const LSoundRecordDevice&) const = default;
};

std::vector<std::string> EnumerateInputDevices();        // their names
std::vector<std::string> ListInputChannels(int device);  // as people choose them; empty when the device isn't there

LSoundRecordDevice GetDefaultInputDevice();
// As it was stored: `text` is the device's identifier, which outlives a change of its number, or its name.
LSoundRecordDevice ParseRecordDevice(const std::string& text, int channel);
std::string GetInputDeviceUID(const LSoundRecordDevice& device);  // "": it isn't there

// How much louder the recorder makes a channel, in decibels. Kept as long as the program runs. [any thread]
LdB GetInputChannelGain(const std::string& deviceUid, int channel);
void SetInputChannelGain(const std::string& deviceUid, int channel, LdB gain);
