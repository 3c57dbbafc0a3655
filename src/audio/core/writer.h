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
    bool IsFailed() const { return failed_; }  // true after an error; later samples are lost

    virtual void Write(const int32_t* samples, int64_t frames) = 0;
    virtual void Truncate(int64_t /*frames*/) {}  // keeps only the first `frames` frames

    // Call it after the last Write: the file is complete only if this returns true. Destroying the writer also finishes
    // the file, but hides errors.
    [[nodiscard]] virtual bool Finish() { return !failed_; }

protected:
    void SetFailed() { failed_ = true; }

    int64_t framesWritten_ = 0;

private:
    int32_t sampleRate_;
    uint8_t channels_;
    bool failed_ = false;
};

// Never null: a writer that couldn't be opened is replaced by a null writer (see below).
using LSoundWriterRef = LCountedPtr<LSoundWriter>;

LSoundWriterRef MakeNullSoundWriter();  // a writer that has failed, and drops all samples
