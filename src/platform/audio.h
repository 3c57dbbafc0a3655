// Sound devices. Samples are interleaved 32-bit integers, full scale 2^31. PLATFORM_AUDIO chooses "real" devices, the
// "clock" device, which plays into memory at the right pace, or "none". [any]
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
    std::vector<std::vector<std::string>> streams;  // channel names of each
};

// `stop` and the destructor return after the last callback: never call them under a lock that the callback takes.
class AudioOutput {
public:
    virtual ~AudioOutput() = default;
    virtual bool setFormat(int rate, int channels, int left, int right) = 0;  // only while stopped
    virtual int maxBlock() = 0;
    virtual int64_t pending() = 0;  // frames handed over and not heard yet
    // On the device's thread; returns the frames it filled in, the rest plays as silence.
    virtual void setCallback(std::function<int64_t(int32_t* to, int64_t frames)> callback) = 0;
    virtual bool start() = 0;
    virtual void stop() = 0;
    virtual void reset() = 0;  // drops what is pending
};

class AudioInput {
public:
    virtual ~AudioInput() = default;
    virtual int open(int rate, int channels, int first, int wantedBlock) = 0;  // the block it will deliver; 0: failed
    virtual void setCallback(std::function<void(const int32_t* from, int64_t frames)> callback) = 0;
    virtual bool start() = 0;
    virtual void stop() = 0;
};

class AudioSystem {
public:
    virtual ~AudioSystem() = default;
    virtual std::vector<AudioDevice> outputs() = 0;  // read afresh at each call
    virtual std::vector<AudioDevice> inputs() = 0;
    virtual std::string defaultOutput() = 0;  // "": there is none
    virtual std::string defaultInput() = 0;
    virtual std::unique_ptr<AudioOutput> openOutput(const std::string& uid) = 0;  // "": the default; null: not there
    virtual std::unique_ptr<AudioInput> openInput(const std::string& uid) = 0;
};
AudioSystem& audio();

// Controls the clock devices, for tests. Each input hears a tone of 441 Hz at half the full scale on its first channel
// and of twice the pitch on its second.
struct AudioClock {
    double speed = 1;        // of the devices against the clock
    bool manual = false;     // they move only by `advanceAudio`
    bool unplugged = false;  // none is there any more; those that are open go on in silence
};
void setAudioClock(AudioClock clock);  // speed and manual: for devices started after it
void advanceAudio(int64_t frames);     // manual: runs the callbacks for so many frames before it returns
std::vector<int32_t> playedAudio();    // what the outputs were given since the last call, in two channels

}  // namespace platform
