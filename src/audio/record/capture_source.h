// The sound of an input device as a source, which can be played or processed while it is captured.
//
//   const auto voice = MakeCounted<LCaptureSoundSource>(GetDefaultInputDevice(), 44100, 1);
//   if (!voice->IsUsable()) ...
//
// The source grows until Stop. It keeps at most four seconds that haven't been read; further sound is lost.
#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "audio/core/source.h"
#include "audio/record/record_device.h"
#include "corelib/threads/signal.h"
#include "platform/audio.h"

class LCaptureSoundSource : public LSoundSourceBase {
public:
    LCaptureSoundSource(const LSoundRecordDevice& device, int32_t sampleRate, int channels);
    ~LCaptureSoundSource() override { Stop(); }

    void Stop();  // captured sound can still be read afterwards

    // Sound can only be read once, in order: SetPosition does nothing.
    void Read(int32_t* samples, int64_t frames) override;
    int64_t GetPosition() const override { return read_; }
    int64_t GetLength() const override { return captured_; }
    bool IsGrowing() const override { return isCapturing_; }
    void WaitForData(uint32_t milliseconds) override;

private:
    void Capture(const int32_t* from, int64_t frames);

    std::vector<int32_t> ring_;
    int64_t capacity_;                              // in frames
    std::atomic<int64_t> captured_ = 0, read_ = 0;  // the number of frames since the start
    std::atomic<bool> isCapturing_ = false;
    LSignalObject arrived_;
    std::unique_ptr<platform::AudioInput> input_;
};
