/*
 * Sets up the state that writers share, and provides a writer that has failed from the start, so
 * that callers needn't handle null.
 */
#include "audio/core/writer.h"

namespace {

class LNullSoundWriter : public LSoundWriter {
public:
    LNullSoundWriter() : LSoundWriter(44100, 1) { SetFailed(); }

    void Write(const int32_t*, int64_t) override {}
};

}  // namespace

LSoundWriter::LSoundWriter(int32_t sampleRate, int channels)
    : sampleRate_(sampleRate), channels_(uint8_t(channels)), failed_(channels < 1 || channels > 255) {
    // Keeps the channel count at 1 or more even in a failed writer.
    if (failed_) channels_ = 1;
}

LSoundWriterRef MakeNullSoundWriter() { return MakeCounted<LNullSoundWriter>(); }
