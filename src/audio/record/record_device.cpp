/*
 * Turns a stored text and channel number into a device index with a valid channel, and keeps the
 * gain of each input channel. Channels are numbered across all streams of a device, in the order
 * of the labels. Indexes hold only for the current list, so lookups that must last use the
 * device's identifier. The gains are shared between threads under one lock.
 */
#include "audio/record/record_device.h"

#include <map>
#include <mutex>

#include "corelib/text/format.h"
#include "platform/audio.h"

namespace {

constexpr char kOnlyChannel[] = "Сбросить";

// Adds the names of the channels of one stream. A device may have several streams.
void AppendChannels(const std::vector<std::string>& names, std::vector<std::string>& labels) {
    // The number in a label restarts at 1 for each stream. A stream with the names "" and "Left"
    // gives "Канал 1" and "Left (Канал 2)".
    for (size_t i = 0; i < names.size(); i++) {
        const int number = static_cast<int>(i) + 1;
        if (names.size() == 1)
            labels.push_back(names[i].empty() ? kOnlyChannel : names[i]);
        else
            labels.push_back(names[i].empty() ? FormatString("Канал %d", number)
                                              : FormatString("%s (Канал %d)", names[i], number));
    }
}

// The first device that matches by identifier or name wins. An empty text finds nothing, even if a
// device has an empty name.
int FindInputDeviceByName(const std::string& text) {
    const auto inputs = platform::audio().inputs();
    for (size_t i = 0; i < inputs.size() && !text.empty(); i++)
        if (inputs[i].uid == text || inputs[i].name == text) return static_cast<int>(i);
    return -1;
}

struct GainTable {
    std::mutex lock;
    // The identifier is the key, rather than the index, because an index can belong to another
    // device once the list changes.
    std::map<std::pair<std::string, int>, LdB> gains;  // by the device's identifier and the channel
};

// The table is created at the first call, which C++ makes safe even if two threads call at once.
GainTable& Gains() {
    static GainTable table;
    return table;
}

}  // namespace

std::vector<std::string> EnumerateInputDevices() {
    std::vector<std::string> names;
    for (const auto& device : platform::audio().inputs()) names.push_back(device.name);
    return names;
}

std::vector<std::string> ListInputChannels(int device) {
    const auto inputs = platform::audio().inputs();
    std::vector<std::string> labels;
    if (device < 0 || device >= std::ssize(inputs)) return labels;
    for (const auto& stream : inputs[static_cast<size_t>(device)].streams) AppendChannels(stream, labels);
    return labels;
}

LSoundRecordDevice GetDefaultInputDevice() { return ParseRecordDevice(platform::audio().defaultInput(), 0); }

LSoundRecordDevice ParseRecordDevice(const std::string& text, int channel) {
    // With two channels, channel 0 gives stereo, channel 1 gives the second one alone, and channel
    // 7 falls back to 0 and so to stereo. A device that isn't found has no labels, so it gets
    // channel 0 without stereo.
    LSoundRecordDevice found{.device = FindInputDeviceByName(text)};
    const auto channels = std::ssize(ListInputChannels(found.device));
    if (channel > 0 && channel < channels) found.channel = channel;
    found.isStereo = found.channel == 0 && channels > 1;
    return found;
}

std::string GetInputDeviceUID(const LSoundRecordDevice& device) {
    const auto inputs = platform::audio().inputs();
    // The index is checked against the present list, which may have become shorter since the
    // choice was made.
    return device.device >= 0 && device.device < std::ssize(inputs) ? inputs[static_cast<size_t>(device.device)].uid
                                                                    : "";
}

LdB GetInputChannelGain(const std::string& deviceUid, int channel) {
    const std::scoped_lock guard(Gains().lock);
    const auto found = Gains().gains.find({deviceUid, channel});
    // Uses find rather than [], so that asking doesn't add an entry. A channel without one gets 0
    // decibels, which leaves it unchanged.
    return found == Gains().gains.end() ? LdB{0} : found->second;
}

void SetInputChannelGain(const std::string& deviceUid, int channel, LdB gain) {
    const std::scoped_lock guard(Gains().lock);
    Gains().gains[{deviceUid, channel}] = gain;
}
