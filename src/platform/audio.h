// Sound devices. Samples are interleaved 32-bit integers; full scale is 2^31. The environment variable PLATFORM_AUDIO
// chooses the devices: "real" ones, "clock" for devices without hardware that play into memory at the right speed, or
// "none". Callable from any thread.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace platform {

struct AudioDevice {
    std::string uid, name;
    int rate = 44100;
    std::vector<std::vector<std::string>> streams;  // the channel names of each stream
};

// `stop` and the destructor wait until a running callback has returned. Never call them while holding a mutex that the
// callback locks: both threads would wait forever.
class AudioOutput {
public:
    virtual ~AudioOutput() = default;
    // `left` and `right` are the indices of the channels to play; fails while the device is playing.
    virtual bool setFormat(int rate, int channels, int left, int right) = 0;
    virtual int maxBlock() = 0;
    virtual int64_t pending() = 0;  // the number of frames that were delivered but not played yet
    // The callback runs on the device's thread. It returns how many frames it has filled; the rest plays as silence.
    virtual void setCallback(std::function<int64_t(int32_t* to, int64_t frames)> callback) = 0;
    virtual bool start() = 0;
    virtual void stop() = 0;
    virtual void reset() = 0;  // drops pending sound
};

class AudioInput {
public:
    virtual ~AudioInput() = default;
    // Returns the number of frames in a block; 0 on failure.
    virtual int open(int rate, int channels, int first, int wantedBlock) = 0;
    virtual void setCallback(std::function<void(const int32_t* from, int64_t frames)> callback) = 0;
    virtual bool start() = 0;
    virtual void stop() = 0;
};

class AudioSystem {
public:
    virtual ~AudioSystem() = default;
    virtual std::vector<AudioDevice> outputs() = 0;  // reads the current list of devices at each call
    virtual std::vector<AudioDevice> inputs() = 0;
    virtual std::string defaultOutput() = 0;  // "" if there is no device
    virtual std::string defaultInput() = 0;
    // "" opens the default device; null if the device is missing.
    virtual std::unique_ptr<AudioOutput> openOutput(const std::string& uid) = 0;
    virtual std::unique_ptr<AudioInput> openInput(const std::string& uid) = 0;
};
AudioSystem& audio();

// Controls the "clock" devices, for tests. Their inputs record a tone at half of full scale: 441 Hz on the first
// channel, and 882 Hz on the second.
struct AudioClock {
    double speed = 1;        // how many times faster than real time the devices run
    bool manual = false;     // if true, only `advanceAudio` moves the devices on
    bool unplugged = false;  // if true, the lists of devices are empty; open devices continue in silence
};
void setAudioClock(AudioClock clock);  // `speed` and `manual` apply to devices that are started later
void advanceAudio(int64_t frames);     // for manual devices: runs their callbacks for so many frames, then returns
std::vector<int32_t> playedAudio();    // the sound that the outputs have played since the last call, in two channels

}  // namespace platform
