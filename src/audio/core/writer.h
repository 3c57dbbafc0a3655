// A destination for sound: a WAVE file, an encoder, the cache.
#pragma once

#include <cstdint>

#include "corelib/base/counted.h"

class LSoundWriter : public LCounted {
public:
    LSoundWriter(int32_t sampleRate, int channels);

    int32_t GetSampleRate() const { return sampleRate_; }
    uint8_t GetChannels() const { return channels_; }
    int64_t GetFramesWritten() const { return framesWritten_; }
    bool IsFailed() const { return failed_; }  // later samples are lost

    virtual void Write(const int32_t* samples, int64_t frames) = 0;
    virtual void Truncate(int64_t /*frames*/) {}  // keeps only that many

    // Call it after the last Write: the file is complete only if this returns true. Releasing the writer finishes
    // it, too, but hides failures.
    [[nodiscard]] virtual bool Finish() { return !failed_; }

protected:
    void SetFailed() { failed_ = true; }

    int64_t framesWritten_ = 0;

private:
    int32_t sampleRate_;
    uint8_t channels_;
    bool failed_ = false;
};

// Never null: a writer that couldn't be opened is a null writer (below).
using LSoundWriterRef = LCountedPtr<LSoundWriter>;

LSoundWriterRef MakeNullSoundWriter();  // always failed; drops all samples
