// Real devices. If a device is disconnected while it plays, its callback is still called at the same speed, so the
// program's clocks don't stop, although the lists no longer contain the device. If it records, no more blocks arrive.
#include <algorithm>
#include <atomic>
#include <bit>
#include <chrono>
#include <cmath>
#include <mutex>

#include <SDL.h>

#include "platform/audio/audio_systems.h"

namespace platform {

namespace {

// In frames. With shorter blocks, PulseAudio has gaps while the machine is busy.
constexpr int kBlock = 2048;
constexpr int kMaxChannels = 8;     // of a device
enum { Playing = 0, Capture = 1 };  // SDL's numbers

using Clock = std::chrono::steady_clock;

// SDL can't list or open devices on several threads at once, so these functions need the lock.
class Library {
public:
    // Tries again at each call until it works, since the sound server may start later than the program.
    static bool start() {
        static Library library;
        if (!library.running_) {
            SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
            SDL_SetHint(SDL_HINT_APP_NAME, "Morvane");  // shown in the desktop's volume settings
            library.running_ = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
        }
        return library.running_;
    }
    static std::mutex& lock() {
        static std::mutex instance;
        return instance;
    }

private:
    ~Library() {
        if (running_) SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    bool running_ = false;
};

std::vector<AudioDevice> devices(int direction) {
    std::lock_guard guard(Library::lock());
    std::vector<AudioDevice> found;
    if (!Library::start()) return found;
    const int count = SDL_GetNumAudioDevices(direction);
    for (int i = 0; i < count; ++i) {
        const char* name = SDL_GetAudioDeviceName(i, direction);
        if (!name) continue;
        SDL_AudioSpec spec{};
        SDL_GetAudioDeviceSpec(i, direction, &spec);  // leaves zeros for unknown values
        const size_t channels = spec.channels ? spec.channels : 2;
        found.push_back({name, name, spec.freq, {std::vector<std::string>(channels)}});
    }
    return found;
}

std::string defaultDevice(int direction) {
    const std::vector<AudioDevice> all = devices(direction);
    if (all.empty()) return {};
    std::lock_guard guard(Library::lock());
    char* name = nullptr;
    SDL_AudioSpec spec;
    if (SDL_GetDefaultAudioInfo(&name, &spec, direction) != 0 || !name) return all.front().uid;
    const std::string found = name;
    SDL_free(name);
    return found;
}

// A device for SDL, which knows devices by their names. The default one is null: it follows the user's choice in the
// desktop's settings.
struct Choice {
    bool there = false, isDefault = false;
    std::string name;
    const char* forSdl() const { return isDefault ? nullptr : name.c_str(); }
};

Choice choose(const std::string& uid, int direction) {
    const std::vector<AudioDevice> all = devices(direction);
    const bool isDefault = uid.empty() || uid == defaultDevice(direction);
    const bool listed = std::any_of(all.begin(), all.end(), [&](const AudioDevice& d) { return d.uid == uid; });
    return {!all.empty() && (isDefault || listed), isDefault, uid};
}

// An open device. SDL's number is 0 if none is open.
class Stream {
public:
    ~Stream() { close(); }

    bool open(const Choice& device, int direction, SDL_AudioSpec& spec, int allowedChanges) {
        close();
        std::lock_guard guard(Library::lock());
        spec.format = AUDIO_S32SYS;
        SDL_AudioSpec got;
        id_ = SDL_OpenAudioDevice(device.forSdl(), direction, &spec, &got, allowedChanges);
        if (id_) spec = got;
        return id_ != 0;
    }
    void close() {
        if (!id_) return;
        std::lock_guard guard(Library::lock());
        SDL_CloseAudioDevice(id_);
        id_ = 0;
    }
    // After a pause, the callback is neither running nor called again.
    bool run(bool on) {
        if (id_) SDL_PauseAudioDevice(id_, !on);
        return id_ != 0;
    }
    bool running() const { return id_ && SDL_GetAudioDeviceStatus(id_) == SDL_AUDIO_PLAYING; }
    // True if the device was disconnected.
    bool isLost() const { return id_ && SDL_GetAudioDeviceStatus(id_) == SDL_AUDIO_STOPPED; }

private:
    SDL_AudioDeviceID id_ = 0;
};

class SdlOutput : public AudioOutput {
public:
    explicit SdlOutput(Choice device) : device_(std::move(device)) {}

    bool setFormat(int rate, int channels, int left, int right) override {
        if (stream_.running() || !feed_.setFormat(rate, channels, left, right)) return false;
        if (rate == openRate_ && !stream_.isLost()) return true;
        SDL_AudioSpec spec{};
        spec.freq = rate;
        spec.channels = 2;
        spec.samples = kBlock;
        spec.userdata = this;
        spec.callback = [](void* self, Uint8* to, int bytes) { static_cast<SdlOutput*>(self)->play(to, bytes); };
        openRate_ = stream_.open(device_, Playing, spec, 0) ? rate : 0;
        return openRate_ != 0;
    }

    int maxBlock() override { return kBlock; }

    int64_t pending() override {
        const std::chrono::duration<double> left = heardUntil_.load() - Clock::now().time_since_epoch();
        return std::max<int64_t>(0, std::llround(left.count() * feed_.rate()));
    }

    void setCallback(std::function<int64_t(int32_t*, int64_t)> callback) override {
        const bool wasRunning = stream_.running();
        stream_.run(false);
        feed_.callback = std::move(callback);
        if (wasRunning) stream_.run(true);
    }

    bool start() override { return stream_.run(true); }
    void stop() override { stream_.run(false); }
    void reset() override { heardUntil_ = Clock::duration::zero(); }  // the last block still plays, but it is short

private:
    void play(Uint8* to, int bytes) {
        const int64_t delivered = feed_.fill(reinterpret_cast<int32_t*>(to), bytes / 8);
        if (!delivered) return;
        // The previous block is playing while this one is filled.
        const std::chrono::duration<double> length(static_cast<double>(kBlock + delivered) / feed_.rate());
        heardUntil_ = Clock::now().time_since_epoch() + std::chrono::duration_cast<Clock::duration>(length);
    }

    Choice device_;
    StereoFeed feed_;
    int openRate_ = 0;
    std::atomic<Clock::duration> heardUntil_{};
    Stream stream_;  // must be the last member: it is closed first, while the callback's data still exists
};

class SdlInput : public AudioInput {
public:
    explicit SdlInput(Choice device) : device_(std::move(device)) {}

    int open(int rate, int channels, int first, int wantedBlock) override {
        stream_.close();
        if (rate < 1 || channels < 1 || first < 0 || channels > kMaxChannels - first || wantedBlock < 1) return 0;
        SDL_AudioSpec spec{};
        spec.freq = rate;
        spec.channels = static_cast<Uint8>(first + channels);
        spec.samples = static_cast<Uint16>(std::bit_floor(std::min(static_cast<unsigned>(wantedBlock), 1U << 15)));
        spec.userdata = this;
        spec.callback = [](void* self, Uint8* from, int bytes) { static_cast<SdlInput*>(self)->record(from, bytes); };
        // The device may use all its channels. If SDL mixed them to fewer, the channel that the user has chosen would
        // be lost.
        if (!stream_.open(device_, Capture, spec, SDL_AUDIO_ALLOW_CHANNELS_CHANGE)) return 0;
        channels_ = channels;
        first_ = first;
        deviceChannels_ = spec.channels;
        picked_.resize(static_cast<size_t>(spec.samples) * static_cast<size_t>(channels));
        return spec.samples;
    }

    void setCallback(std::function<void(const int32_t*, int64_t)> callback) override {
        const bool wasRunning = stream_.running();
        stream_.run(false);
        callback_ = std::move(callback);
        if (wasRunning) stream_.run(true);
    }

    bool start() override { return stream_.run(true); }
    void stop() override { stream_.run(false); }

private:
    void record(const Uint8* bytes, int size) {
        if (stream_.isLost()) return;  // SDL goes on with silence
        const auto* from = reinterpret_cast<const int32_t*>(bytes);
        const int frames = size / 4 / deviceChannels_;
        int32_t* to = picked_.data();
        for (int i = 0; i < frames; ++i, from += deviceChannels_) {
            for (int c = 0; c < channels_; ++c) *to++ = from[std::min(first_ + c, deviceChannels_ - 1)];
        }
        if (callback_) callback_(picked_.data(), frames);
    }

    Choice device_;
    std::function<void(const int32_t*, int64_t)> callback_;
    int channels_ = 0, first_ = 0, deviceChannels_ = 1;
    std::vector<int32_t> picked_;
    Stream stream_;  // must be the last member, as above
};

class SdlAudio : public AudioSystem {
public:
    std::vector<AudioDevice> outputs() override { return devices(Playing); }
    std::vector<AudioDevice> inputs() override { return devices(Capture); }
    std::string defaultOutput() override { return defaultDevice(Playing); }
    std::string defaultInput() override { return defaultDevice(Capture); }

    std::unique_ptr<AudioOutput> openOutput(const std::string& uid) override {
        Choice device = choose(uid, Playing);
        return device.there ? std::make_unique<SdlOutput>(std::move(device)) : nullptr;
    }
    std::unique_ptr<AudioInput> openInput(const std::string& uid) override {
        Choice device = choose(uid, Capture);
        return device.there ? std::make_unique<SdlInput>(std::move(device)) : nullptr;
    }
};

}  // namespace

AudioSystem& sdlAudio() {
    static SdlAudio system;
    return system;
}

}  // namespace platform
