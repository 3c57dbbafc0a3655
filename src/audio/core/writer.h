// Where sound is written to: a WAVE file, an encoder, the cache.
#pragma once

#include <cstdint>

#include "corelib/base/counted.h"

class LSoundWriter : public LCounted {
public:
    LSoundWriter(int32_t sampleRate, int channels);

    int32_t GetSampleRate() const { return sampleRate_; }
    uint8_t GetChannels() const { return channels_; }
    int64_t GetFramesWritten() const { return framesWritten_; }
    bool IsFailed() const { return failed_; }  // what is written from then on is lost

    virtual void Write(const int32_t* samples, int64_t frames) = 0;
    virtual void Truncate(int64_t /*frames*/) {}  // keeps only that many

    // Call it after the last Write: the file is whole only when this answers true. Letting go of the writer finishes
    // it, too, but then nobody learns of a failure.
    [[nodiscard]] virtual bool Finish() { return !failed_; }

protected:
    void SetFailed() { failed_ = true; }

    int64_t framesWritten_ = 0;

private:
    int32_t sampleRate_;
    uint8_t channels_;
    bool failed_ = false;
};

// Never null: what can't be made is a null writer.
using LSoundWriterRef = LCountedPtr<LSoundWriter>;

LSoundWriterRef MakeNullSoundWriter();  // failed from the start; takes everything and keeps nothing
