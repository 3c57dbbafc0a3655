// Sounds that tests are made of, and what holds for every source whatever it does.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "audio/core/source.h"

using Samples = std::vector<int32_t>;  // interleaved

// Plays what it is given.
class MemorySound : public LSoundSourceBase {
public:
    explicit MemorySound(Samples samples, int32_t sampleRate = 44100, int channels = 1, int32_t peak = kUnknownPeak);

    void Read(int32_t* samples, int64_t frames) override;
    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return int64_t(samples_.size()) / GetChannels(); }
    void SetPosition(int64_t frame) override { position_ = frame; }

private:
    const Samples samples_;
    int64_t position_ = 0;
};

LSoundSource MakeSound(Samples samples, int32_t sampleRate = 44100, int channels = 1);

// The same on all channels. `level` is the height of the wave.
Samples Tone(double hertz, int64_t frames, int32_t sampleRate = 44100, int channels = 1, double level = 200000);
Samples Noise(int64_t frames, int channels = 1, int32_t peak = 200000, uint32_t seed = 1);

// The next frames of the source, read in blocks of that size.
Samples ReadSamples(const LSoundSource& source, int64_t frames, int64_t block = kSoundBlock);

// How strong a tone is in one channel: 1 when that channel is Tone(hertz) with a level of 1.
double ToneLevel(const Samples& samples, double hertz, int32_t sampleRate = 44100, int channels = 1, int channel = 0);

// Checks that neither the size of the blocks nor seeking changes what is heard, and that the position follows. `make`
// gives a new source each time. With `exactSeek` off, a seek need only lead to the right position: what an oscillator
// or a delay line does there depends on what was before.
void ExpectSteadySource(const std::function<LSoundSource()>& make, bool exactSeek = true);

// Gives `read` a file as it is after accidents: cut, and with wrong bytes in up to a few places.
void TryDamaged(const std::string& file, const std::function<void(const std::string& damaged)>& read, int times = 400);
