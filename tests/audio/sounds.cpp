/*
 * Makes test sounds, measures them, and runs checks that suit any source or file reader. Tones and
 * noise are plain sample vectors, which MakeSound turns into a source; ReadSamples goes the other
 * way, and the steadiness check compares what it returns for different block sizes and start
 * positions. The random parts have fixed seeds, so a failure can be repeated.
 */
#include "tests/audio/sounds.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>
#include <utility>

#include <gtest/gtest.h>

MemorySound::MemorySound(Samples samples, int32_t sampleRate, int channels, int32_t peak)
    : LSoundSourceBase(sampleRate, channels, peak), samples_(std::move(samples)) {}

// Outside the sound, before its start as well as after its end, silence is given and the position
// still moves on. The caller gets the full number of frames in any case.
void MemorySound::Read(int32_t* samples, int64_t frames) {
    for (int64_t i = 0; i < frames; i++, position_++)
        for (int channel = 0; channel < GetChannels(); channel++)
            *samples++ = position_ >= 0 && position_ < GetLength() ? samples_[position_ * GetChannels() + channel] : 0;
}

LSoundSource MakeSound(Samples samples, int32_t sampleRate, int channels) {
    return MakeCounted<MemorySound>(std::move(samples), sampleRate, channels);
}

Samples Tone(double hertz, int64_t frames, int32_t sampleRate, int channels, double level) {
    Samples samples;
    // At 441 Hz and 44100 frames per second a period has 100 frames, so frame 25 has the full
    // level and frame 50 is zero again.
    for (int64_t i = 0; i < frames; i++)
        samples.insert(samples.end(), channels,
                       int32_t(std::lround(level * std::sin(2 * std::numbers::pi * hertz * double(i) / sampleRate))));
    return samples;
}

Samples Noise(int64_t frames, int channels, int32_t peak, uint32_t seed) {
    std::mt19937 random(seed);
    std::uniform_int_distribution<int32_t> sample(-peak, peak);
    Samples samples(frames * channels);
    std::ranges::generate(samples, [&] { return sample(random); });
    return samples;
}

Samples ReadSamples(const LSoundSource& source, int64_t frames, int64_t block) {
    const int channels = source->GetChannels();
    Samples samples(frames * channels, 0x5A5A5A5A);  // a pattern that shows samples which weren't written
    // The last block is shortened: 10 frames in blocks of 4 are read as 4, 4 and 2. A block of 0
    // would never end.
    for (int64_t done = 0; done < frames; done += block)
        source->Read(samples.data() + done * channels, std::min(block, frames - done));
    return samples;
}

// Multiplies the channel by a sine and a cosine of the frequency; combining both sums makes the
// phase irrelevant. For a tone of level L, the sum is L * frames / 2, hence the factor of 2. Other
// tones cancel out if the samples span whole periods. At least one frame is needed, or it divides
// 0 by 0.
double ToneLevel(const Samples& samples, double hertz, int32_t sampleRate, int channels, int channel) {
    const int64_t frames = int64_t(samples.size()) / channels;
    double sine = 0, cosine = 0;
    for (int64_t i = 0; i < frames; i++) {
        const double angle = 2 * std::numbers::pi * hertz * double(i) / sampleRate;
        sine += samples[i * channels + channel] * std::sin(angle);
        cosine += samples[i * channels + channel] * std::cos(angle);
    }
    return 2 * std::hypot(sine, cosine) / double(frames);
}

void ExpectSteadySource(const std::function<LSoundSource()>& make, bool exactSeek) {
    constexpr int64_t kFrames = 30000;
    const LSoundSource whole = make();
    const Samples expected = ReadSamples(whole, kFrames);
    EXPECT_EQ(whole->GetPosition(), kFrames);

    for (const int64_t block : {1, 100, 5000, 30000}) {
        const LSoundSource source = make();
        EXPECT_TRUE(ReadSamples(source, kFrames, block) == expected) << "in blocks of " << block;
        EXPECT_EQ(source->GetPosition(), kFrames) << "in blocks of " << block;
    }

    const LSoundSource seeking = make();
    // Goes back from 23011 to 5 and then forward from 3005 to 12345, so both directions are tried.
    for (const int64_t start : {20011, 5, 12345}) {
        seeking->SetPosition(start);
        EXPECT_EQ(seeking->GetPosition(), start);
        const Samples samples = ReadSamples(seeking, 3000, 700);
        EXPECT_EQ(seeking->GetPosition(), start + 3000);
        if (!exactSeek) continue;
        // This source has been moved just once, so anything that `seeking` kept from its earlier
        // places shows up as a difference.
        const LSoundSource fresh = make();
        fresh->SetPosition(start);
        EXPECT_TRUE(samples == ReadSamples(fresh, 3000)) << "from " << start;
    }
}

void TryDamaged(const std::string& file, const std::function<void(const std::string& damaged)>& read, int times) {
    constexpr size_t kHead = 64;  // half of the damage is done to the headers
    std::mt19937 random(5);
    for (int i = 0; i < times; ++i) {
        std::string damaged = file;
        // Every fourth copy is cut to between 0 and size - 1 bytes. The file must not be empty, as
        // this would divide by zero.
        if (i % 4 == 0) damaged.resize(random() % file.size());
        // Up to three changes. With none, an uncut copy stays intact, so `read` has to cope with
        // valid files too.
        for (uint32_t changes = random() % 4; changes > 0 && !damaged.empty(); --changes) {
            const size_t range = random() % 2 ? damaged.size() : std::min(kHead, damaged.size());
            damaged[random() % range] = static_cast<char>(random() % 3 ? random() : 0xFF);
        }
        read(damaged);
    }
}
