// Records from an input device into a writer, on a thread of its own. It can wait for sound before it writes, and
// pause while there is silence.
//
//   recorder_.device = ParseRecordDevice(...);
//   if (!recorder_.Start(writer, {})) ...   no device, or the writer has failed
//   recorder_.Stop();
//   if (!writer->Finish()) ...              the recording isn't whole
#pragma once

#include <memory>
#include <mutex>

#include "audio/core/writer.h"
#include "audio/record/record_device.h"
#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "platform/audio.h"

// What is told on the main thread. Each of these may stop the recorder.
class LSoundRecorderNotify {
public:
    virtual void OnRecordingStarted() {}  // it writes
    virtual void OnWaitingForSound() {}   // it listens
    virtual void OnRecordingStopped() {}  // also when the device is gone, the time is over or the disk is full
    virtual void OnRecordPosition(int64_t /*milliseconds*/) {}
    virtual void OnRecordLevels(const LDBMultiChannel& /*levels*/) {}

protected:
    ~LSoundRecorderNotify() = default;
};

struct LRecordingOptions {
    int64_t timeLimit = 0;               // milliseconds; 0: none
    LdB threshold = kSilentLevel;        // from here on it is sound; the default takes everything
    int64_t silenceLimit = 216'000'000;  // milliseconds after which it pauses
    bool startsAtOnce = false;           // without waiting for sound, and with the clicks that devices start with
};

class LSoundRecorder {
public:
    explicit LSoundRecorder(LSoundRecorderNotify* listener = nullptr) : listener_(listener) {}
    ~LSoundRecorder() { Close(); }

    LSoundRecordDevice device = GetDefaultInputDevice();  // for the next start

    bool Start(const LSoundWriterRef& writer, const LRecordingOptions& options);
    void Stop();
    bool IsRunning() const { return isRunning_; }

private:
    struct Block {
        std::vector<int32_t> samples;
        int64_t frames = 0;
    };
    struct Progress {
        bool isWriting = false, hasNewState = false;
        int64_t time = 0;  // milliseconds
        LDBMultiChannel levels;
    };

    bool OpenInput();
    void Capture(const int32_t* from, int64_t frames);
    bool TakeBlock(Block& block);
    bool WaitForBlock(LTaskContext& task, Block& block);

    void Run(LTaskContext& task);
    void WaitForSound(const Block& block, Block& leadIn);
    bool WriteBlock(const Block& block, Block& leadIn);
    LdB MeasureLevel(const Block& block, int64_t frames, LDBMultiChannel* levels = nullptr) const;
    int64_t GetRecordedTime() const;
    void RemoveLastSilence();
    void SetWriting(bool isWriting);

    void Close();
    void Report();

    LSoundRecorderNotify* const listener_;
    LSoundWriterRef writer_ = MakeNullSoundWriter();
    LRecordingOptions options_;
    LSoundRecordDevice opened_;
    std::string deviceUid_;
    bool isRunning_ = false;
    std::atomic<bool> ended_ = false;

    // Four seconds of blocks, which the device fills and the thread takes.
    std::vector<Block> blocks_;
    std::atomic<uint64_t> filled_ = 0, taken_ = 0;
    LSignalObject captured_;

    bool isWriting_ = false;
    int64_t lastLoud_ = 0;  // milliseconds of the recording
    std::mutex progressLock_;
    Progress progress_;

    LThreadQueuedNotify news_{[this] { Report(); }};
    std::unique_ptr<platform::AudioInput> input_;
    LThread thread_;
};
