// Combines several sounds: in a sequence, as left and right channel, or with a crossfade.
#pragma once

#include <vector>

#include "audio/core/effect.h"

struct LSoundSequenceEntry {
    LSoundSource source;          // if it isn't usable, the entry is a silent gap
    int64_t gapMilliseconds = 0;  // the length of such a gap
};

// Plays whole sounds one after the other.
LSoundSource MakeSoundSequence(std::vector<LSoundSequenceEntry> entries, int32_t sampleRate, int channels);

// Returns a stereo sound with the rate of `left` and the length of the longer sound. Sounds with several channels are
// mixed down to one.
LSoundSource MakeStereoSound(const LSoundSource& left, const LSoundSource& right);

// Fades from the start of `other` into the sound, and at the end from the sound into the end of `other`.
class LSoundCrossfadeEffect : public LSoundEffect {
public:
    LSoundCrossfadeEffect(LSoundSource other, int64_t fadeFrames) : other_(std::move(other)), fadeFrames_(fadeFrames) {}
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    const LSoundSource other_;
    const int64_t fadeFrames_;
};
