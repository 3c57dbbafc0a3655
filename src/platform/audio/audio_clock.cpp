// Devices without hardware. They play and record at the speed of the clock, or when advanceAudio is called, and keep
// what was played.
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <mutex>
#include <numbers>
#include <thread>
#include <utility>

#include "platform/audio/audio_systems.h"

namespace platform {

namespace {

constexpr int kBlock = 512;             // in frames
constexpr double kLongestStall = 0.05;  // in seconds
constexpr int kMaxInputBlock = 8192;
constexpr size_t kMostKept = 1U << 24;   // samples: three minutes of sound
constexpr double kToneLevel = 1U << 30;  // of the tone that the inputs record
constexpr double kTonePitch = 441;

using Clock = std::chrono::steady_clock;

// Processes one block after the other: on its own thread, or when advanceAudio is called.
class Ticker {
public:
    // `tick` processes a block, and returns how many of its frames have sound.
    explicit Ticker(std::function<int64_t(int64_t frames)> tick) : tick_(std::move(tick)) {}
    ~Ticker() { stop(); }

    void start(int rate, int block);
    void stop();  // returns after the last tick
    bool running() const { return running_; }

    void advance(int64_t frames);
    int64_t unheard() const;  // the number of frames with sound that the clock hasn't reached
    // With 0, `unheard` reports nothing pending until a later tick of the thread brings sound.
    void forget() { soundEnd_ = 0; }

private:
    void run();
    double framesDue() const {
        return std::chrono::duration<double>(Clock::now() - origin_.load()).count() * framesPerSecond_;
    }

    const std::function<int64_t(int64_t)> tick_;
    int block_ = kBlock;
    std::atomic<bool> running_ = false;
    std::atomic<double> framesPerSecond_ = 1;
    std::atomic<Clock::time_point> origin_{};  // the time of frame 0
    std::atomic<int64_t> soundEnd_ = 0;
    // The thread holds this during a tick and releases it only while it waits for the next one.
    std::mutex ticking_;
    std::condition_variable ending_;
    std::thread thread_;
};

struct State {
    std::mutex lock;
    AudioClock clock;
    std::vector<int32_t> played;

    // Take this before `lock`, never while holding `lock`: the ticks that advanceAudio runs need
    // `lock` for the settings and the played sound.
    std::mutex advancing;  // held while `manual` tickers run
    std::vector<Ticker*> manual;
};

State& state() {
    static State instance;
    return instance;
}

AudioClock settings() {
    std::lock_guard guard(state().lock);
    return state().clock;
}

void keepPlayed(const int32_t* samples, int64_t count) {
    std::lock_guard guard(state().lock);
    if (state().clock.unplugged) return;
    auto& played = state().played;
    // Drops the older half at once, so that the costly move of the rest is rare. The number
    // dropped is even, which keeps left and right samples in their places.
    if (played.size() > kMostKept) played.erase(played.begin(), played.begin() + kMostKept / 2);
    played.insert(played.end(), samples, samples + count);
}

void Ticker::start(int rate, int block) {
    if (running_) return;
    const AudioClock clock = settings();
    running_ = true;
    block_ = block;
    // Speed only scales the clock: 44100 Hz at speed 2 makes 88200 frames due per real second,
    // while the callback still sees ordinary blocks.
    framesPerSecond_ = rate * clock.speed;
    origin_ = Clock::now();
    soundEnd_ = 0;
    if (clock.manual) {
        // A manual ticker has no thread. It runs only while it is in this list, and `stop` takes
        // it out again.
        std::lock_guard guard(state().advancing);
        state().manual.push_back(this);
    } else {
        thread_ = std::thread([this] { run(); });
    }
}

void Ticker::stop() {
    {
        // Waits for a running advanceAudio to finish, after which no manual tick can begin. A
        // callback that advanceAudio runs must therefore not start or stop a device, since this
        // mutex can't be locked twice by one thread.
        std::lock_guard guard(state().advancing);
        std::erase(state().manual, this);
    }
    running_ = false;  // before locking: a thread that is late releases the lock only for moments
    { std::lock_guard guard(ticking_); }
    ending_.notify_all();
    if (thread_.joinable()) thread_.join();
}

void Ticker::advance(int64_t frames) {
    // With blocks of 512, 1200 frames become ticks of 512, 512 and 176. `soundEnd_` isn't touched
    // here, so manual devices report nothing pending.
    for (; frames > 0; frames -= block_) tick_(std::min<int64_t>(frames, block_));
}

int64_t Ticker::unheard() const {
    // If sound ends at frame 1024 and the clock is at 700, 324 frames are unheard. Blocks without
    // sound leave `soundEnd_` alone, so the number then runs down to 0.
    return soundEnd_ ? std::max<int64_t>(0, soundEnd_ - static_cast<int64_t>(framesDue())) : 0;
}

// Stays one to two blocks ahead of the clock. All deadlines count from `origin_`, so delays don't add up.
void Ticker::run() {
    std::unique_lock guard(ticking_);
    for (int64_t ticked = 0; running_;) {
        // A partly filled block counts only up to its last frame with sound.
        if (const int64_t sound = tick_(block_)) soundEnd_ = ticked + sound;
        ticked += block_;
        const auto toClock = [&](double frames) {
            return std::chrono::duration_cast<Clock::duration>(
                std::chrono::duration<double>(frames / framesPerSecond_));
        };
        const double late = framesDue() - static_cast<double>(ticked);
        // At 44100 frames per second the limit is 2205 frames. If 5120 were ticked but 8120 are
        // due, the origin moves on by 3000 frames, and 5120 are due again. Shorter delays are made
        // up by ticks without a pause, because their deadlines have already passed.
        if (late > kLongestStall * framesPerSecond_)
            origin_ = origin_.load() + toClock(late);  // after a long delay, skips this time instead of catching up
        // The first wait ends at frame 0, so two blocks are ticked at once. The third follows at
        // frame 512, when one block is still left.
        ending_.wait_until(guard, origin_.load() + toClock(static_cast<double>(ticked - block_)),
                           [this] { return !running_; });
    }
}

class ClockOutput : public AudioOutput {
public:
    ~ClockOutput() override { stop(); }

    bool setFormat(int rate, int channels, int left, int right) override {
        // Refused while running, because the ticks read the format without a lock.
        return !ticker_.running() && feed_.setFormat(rate, channels, left, right);
    }
    int maxBlock() override { return kBlock; }
    int64_t pending() override { return ticker_.unheard(); }
    void setCallback(std::function<int64_t(int32_t*, int64_t)> callback) override {
        const bool wasRunning = ticker_.running();
        // The callback may only be replaced while no tick can use it. The restart begins a new
        // time line, with nothing pending.
        stop();
        feed_.callback = std::move(callback);
        if (wasRunning) start();
    }
    bool start() override {
        ticker_.start(feed_.rate(), kBlock);
        return true;
    }
    void stop() override { ticker_.stop(); }
    void reset() override { ticker_.forget(); }

private:
    StereoFeed feed_;
    std::vector<int32_t> block_ = std::vector<int32_t>(2 * kBlock);
    Ticker ticker_{[this](int64_t frames) {
        const int64_t delivered = feed_.fill(block_.data(), frames);
        // Keeps only frames with sound, so the gaps that a device would fill with silence don't
        // appear in playedAudio.
        keepPlayed(block_.data(), 2 * delivered);
        return delivered;
    }};
};

class ClockInput : public AudioInput {
public:
    explicit ClockInput(int deviceChannels) : deviceChannels_(deviceChannels) {}
    ~ClockInput() override { stop(); }

    int open(int rate, int channels, int first, int wantedBlock) override {
        stop();
        // Stays 0 if the arguments are refused, so that `start` fails instead of using the format
        // of an earlier `open`.
        rate_ = 0;
        if (rate < 1 || channels < 1 || first < 0 || wantedBlock < 1) return 0;
        rate_ = rate;
        channels_ = channels;
        first_ = first;
        heard_ = 0;
        // The caller must use the returned size, since a larger wish is cut to 8192 frames.
        blockFrames_ = std::min(wantedBlock, kMaxInputBlock);
        block_.resize(static_cast<size_t>(blockFrames_) * static_cast<size_t>(channels));
        return blockFrames_;
    }
    void setCallback(std::function<void(const int32_t*, int64_t)> callback) override {
        const bool wasRunning = ticker_.running();
        stop();
        callback_ = std::move(callback);
        if (wasRunning) start();
    }
    bool start() override {
        if (!rate_) return false;
        ticker_.start(rate_, blockFrames_);
        return true;
    }
    void stop() override { ticker_.stop(); }

private:
    void hear(int64_t frames) {
        // Read anew for each block, so unplugging silences an open device from its next block on,
        // while the callbacks continue.
        const double level = settings().unplugged ? 0 : kToneLevel;
        int32_t* to = block_.data();
        for (int64_t i = 0; i < frames; ++i, ++heard_) {
            // The tone has a whole number of turns per second, so wrapping after `rate_` frames
            // causes no jump, and the sine's argument stays small and exact. At 44100 Hz, one turn
            // takes 100 frames.
            const double turn = 2 * std::numbers::pi * kTonePitch * static_cast<double>(heard_ % rate_) / rate_;
            for (int c = 0; c < channels_; ++c) {
                // Channels that the device lacks repeat its last one: two channels from the
                // microphone both get 441 Hz. With `first_` at 1, the line input delivers 882 Hz.
                const int channel = std::min(first_ + c, deviceChannels_ - 1);
                *to++ = static_cast<int32_t>(level * std::sin(turn * (channel + 1)));
            }
        }
        if (callback_) callback_(block_.data(), frames);
    }

    const int deviceChannels_;
    std::function<void(const int32_t*, int64_t)> callback_;
    int rate_ = 0, channels_ = 1, first_ = 0, blockFrames_ = 0;
    int64_t heard_ = 0;
    std::vector<int32_t> block_;
    Ticker ticker_{[this](int64_t frames) {
        hear(frames);
        return frames;
    }};
};

class ClockAudio : public AudioSystem {
public:
    std::vector<AudioDevice> outputs() override {
        return plugged({{"clock-speakers", "Speakers", 44100, {{"Left", "Right"}}},
                        {"clock-headphones", "Headphones", 48000, {{"", ""}}}});
    }
    std::vector<AudioDevice> inputs() override {
        return plugged(
            {{"clock-microphone", "Microphone", 44100, {{"Voice"}}}, {"clock-line", "Line in", 48000, {{"", ""}}}});
    }
    std::string defaultOutput() override { return uidOf(outputs(), {}); }
    std::string defaultInput() override { return uidOf(inputs(), {}); }

    std::unique_ptr<AudioOutput> openOutput(const std::string& uid) override {
        // The outputs behave alike whatever their uid, and they add their blocks to the same store
        // of played sound.
        return uidOf(outputs(), uid).empty() ? nullptr : std::make_unique<ClockOutput>();
    }
    std::unique_ptr<AudioInput> openInput(const std::string& uid) override {
        const std::string found = uidOf(inputs(), uid);
        return found.empty() ? nullptr : std::make_unique<ClockInput>(found == "clock-line" ? 2 : 1);
    }

private:
    static std::vector<AudioDevice> plugged(std::vector<AudioDevice> devices) {
        // Since opening a device looks it up in these lists, it fails while the devices are
        // unplugged.
        if (settings().unplugged) devices.clear();
        return devices;
    }
    // Returns the uid of the wanted device, or of the first one if `wanted` is "". Returns "" if there is none.
    static std::string uidOf(const std::vector<AudioDevice>& devices, const std::string& wanted) {
        for (const AudioDevice& device : devices) {
            if (wanted.empty() || device.uid == wanted) return device.uid;
        }
        return {};
    }
};

}  // namespace

AudioSystem& clockAudio() {
    static ClockAudio system;
    return system;
}

void setAudioClock(AudioClock clock) {
    std::lock_guard guard(state().lock);
    state().clock = clock;
}

void advanceAudio(int64_t frames) {
    std::lock_guard guard(state().advancing);
    // Each device runs through all the frames before the next one begins, in the order in which
    // they were started. The number isn't converted between rates: 480 means 480 frames for a
    // device at 44100 Hz and for one at 48000 Hz.
    for (Ticker* ticker : state().manual) ticker->advance(frames);
}

std::vector<int32_t> playedAudio() {
    std::lock_guard guard(state().lock);
    // Leaves an empty store, so that no sample is returned twice.
    return std::exchange(state().played, {});
}

}  // namespace platform
