// Records from an input device into a writer, on a separate thread. It can wait for sound before it starts writing, and
// pause during silence.
//
//   recorder_.device = ParseRecordDevice(...);
//   if (!recorder_.Start(writer, {})) ...   there is no device, or the writer has failed
//   recorder_.Stop();
//   if (!writer->Finish()) ...              the recording is incomplete
#pragma once

#include <memory>
#include <mutex>

#include "audio/core/writer.h"
#include "audio/record/record_device.h"
#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "platform/audio.h"

// Called on the main thread. The listener may stop the recorder in each of these functions.
class LSoundRecorderNotify {
public:
    virtual void OnRecordingStarted() {}  // the recorder begins to write
    virtual void OnWaitingForSound() {}   // the recorder listens, but doesn't write yet
    // Also called if the device was disconnected, the time limit is reached or the disk is full.
    virtual void OnRecordingStopped() {}
    virtual void OnRecordPosition(int64_t /*milliseconds*/) {}
    virtual void OnRecordLevels(const LDBMultiChannel& /*levels*/) {}

protected:
    ~LSoundRecorderNotify() = default;
};

struct LRecordingOptions {
    int64_t timeLimit = 0;               // in milliseconds; 0 for no limit
    LdB threshold = kSilentLevel;        // quieter sound counts as silence; the default records everything
    int64_t silenceLimit = 216'000'000;  // pauses after this many milliseconds of silence
    bool startsAtOnce = false;           // records at once, including the clicks that some devices make when they start
};

class LSoundRecorder {
public:
    explicit LSoundRecorder(LSoundRecorderNotify* listener = nullptr) : listener_(listener) {}
    ~LSoundRecorder() { Close(); }

    LSoundRecordDevice device = GetDefaultInputDevice();  // used by the next Start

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
        int64_t time = 0;  // in milliseconds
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

    // A ring of blocks for four seconds. The device's thread fills it, and the recorder's thread empties it.
    std::vector<Block> blocks_;
    std::atomic<uint64_t> filled_ = 0, taken_ = 0;
    LSignalObject captured_;

    bool isWriting_ = false;
    int64_t lastLoud_ = 0;  // the time of the last sound in the recording, in milliseconds
    std::mutex progressLock_;
    Progress progress_;

    LThreadQueuedNotify news_{[this] { Report(); }};
    std::unique_ptr<platform::AudioInput> input_;
    LThread thread_;
};
