// Several sounds as one: in a row, as left and right, faded into one another.
#pragma once

#include <vector>

#include "audio/core/effect.h"

struct LSoundSequenceEntry {
    LSoundSource source;          // one that can't be used is silent
    int64_t gapMilliseconds = 0;  // of that length
};

// Plays whole sounds one after the other.
LSoundSource MakeSoundSequence(std::vector<LSoundSequenceEntry> entries, int32_t sampleRate, int channels);

// Two channels, at the rate of the left sound and as long as the longer one. Sounds of several channels are mixed down.
LSoundSource MakeStereoSound(const LSoundSource& left, const LSoundSource& right);

// Over its first frames the sound fades in from the start of `other`, over its last ones out into the end of it.
class LSoundCrossfadeEffect : public LSoundEffect {
public:
    LSoundCrossfadeEffect(LSoundSource other, int64_t fadeFrames) : other_(std::move(other)), fadeFrames_(fadeFrames) {}
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    const LSoundSource other_;
    const int64_t fadeFrames_;
};
