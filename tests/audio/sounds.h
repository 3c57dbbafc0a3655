// Sounds for tests, and checks that hold for every source.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "audio/core/source.h"

using Samples = std::vector<int32_t>;  // interleaved

// Plays the given samples.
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

// Reads the next frames in blocks of the given size.
Samples ReadSamples(const LSoundSource& source, int64_t frames, int64_t block = kSoundBlock);

// The level of a tone in one channel: 1 if the channel is Tone(hertz) with a level of 1.
double ToneLevel(const Samples& samples, double hertz, int32_t sampleRate = 44100, int channels = 1, int channel = 0);

// Checks that block sizes and seeking don't change the sound, and that the position is right. `make` creates a new
// source each time. Without `exactSeek` only the position is checked after a seek, since oscillators and delay lines
// depend on what came before.
void ExpectSteadySource(const std::function<LSoundSource()>& make, bool exactSeek = true);

// Calls `read` with damaged copies of the file: cut off, or with a few wrong bytes.
void TryDamaged(const std::string& file, const std::function<void(const std::string& damaged)>& read, int times = 400);
