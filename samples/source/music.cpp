/*
 * Computes eight seconds of dance music from sine waves and noise and writes them as a stereo MP3.
 * WriteDanceMusic lets the drums, the bass and the bars add their notes to one Track, chord by
 * chord, then turns the sum into integer samples for the writer. Notes are mixed by addition, so
 * the order of the calls hardly matters. What sounds past the end is wrapped to the beginning,
 * which lets the piece repeat without a seam.
 */
#include "samples/source/music.h"

#include <cmath>
#include <cstdint>
#include <vector>

#include "audio/core/samples.h"
#include "media/mp3_writer.h"

namespace {

constexpr double kTwoPi = 6.283185307179586;
constexpr size_t kFrames = size_t{kMusicRate} * kMusicSeconds;
constexpr double kStep = 0.25;  // seconds; two of them are a beat
constexpr double kPeak = 0.8 * kFullScale;

class Track {
public:
    // `wave` gives the sound at a time since its start; what rings on after the end is heard at the beginning.
    template <class Wave>
    void Add(double start, double length, double volume, double pan, Wave wave) {
        const auto first = static_cast<size_t>(start * kMusicRate), count = static_cast<size_t>(length * kMusicRate);
        for (size_t i = 0; i < count; ++i) {
            const double value = volume * wave(static_cast<double>(i) / kMusicRate);
            // Left and right alternate, hence the 2. The last bar starts at 7.75 s and lasts 0.9
            // s, so its final 0.65 s land at the start of the buffer.
            const size_t at = 2 * ((first + i) % kFrames);
            samples_[at] += value * (1 - pan);
            samples_[at + 1] += value * (1 + pan);
        }
    }

    std::vector<int32_t> Finish() const {
        std::vector<int32_t> whole;
        // The sum of the voices may exceed 1; tanh bends it smoothly below that instead of cutting
        // it off. A sum of 1 becomes 0.76 of kPeak.
        for (const double sample : samples_) whole.push_back(static_cast<int32_t>(std::tanh(sample) * kPeak));
        return whole;
    }

private:
    std::vector<double> samples_ = std::vector<double>(2 * kFrames);
};

double Pitch(int halfTones) { return 220 * std::pow(2, halfTones / 12.0); }  // from A upwards

void AddDrums(Track& track) {
    uint32_t noise = 1;
    const auto hiss = [&noise](double) {
        // The multiplication wraps at 32 bits, and the division brings the result to -1 up to 1.
        // The state runs on from beat to beat, and the fixed seed repeats the same noise in each
        // run.
        noise = noise * 1664525 + 1013904223;
        return noise / 2147483648.0 - 1;
    };
    for (int beat = 0; beat < 2 * kMusicSeconds; ++beat) {
        const double start = beat * 2 * kStep;
        track.Add(start, 0.3, 0.55, 0, [](double t) {
            // The pitch falls from about 198 Hz to 48 Hz within a fraction of a second, which
            // makes the thump.
            return std::sin(kTwoPi * (48 * t + 5 * (1 - std::exp(-t * 30)))) * std::exp(-t * 13);
        });
        track.Add(start + kStep, 0.06, 0.07, 0.3, [&](double t) { return hiss(t) * std::exp(-t * 70); });
        if (beat % 2 == 0) continue;
        track.Add(start, 0.2, 0.16, -0.1, [&](double t) { return hiss(t) * std::exp(-t * 24); });
    }
}

void AddBass(Track& track, int root, double start) {
    for (const int step : {0, 3, 6}) {
        const double tone = Pitch(root - 24);
        track.Add(start + step * kStep, 0.6, 0.28, 0, [tone](double t) {
            // The last factor raises the volume over 5 ms, as a sudden start would click.
            return (std::sin(kTwoPi * tone * t) + 0.4 * std::sin(2 * kTwoPi * tone * t)) * std::exp(-t * 5) *
                   std::min(1.0, t * 200);
        });
    }
}

// Wooden bars, up and down the chord.
void AddBars(Track& track, const int (&chord)[4], double start) {
    constexpr int kWay[] = {0, 2, 1, 3, 2, 3, 1, 2};
    for (int step = 0; step < 8; ++step) {
        const double tone = Pitch(chord[kWay[step]] + 12);
        track.Add(start + step * kStep, 0.9, step % 3 == 0 ? 0.2 : 0.13, step % 2 ? 0.35 : -0.35, [tone](double t) {
            return std::sin(kTwoPi * tone * t) * std::exp(-t * 7) +
                   0.35 * std::sin(4 * kTwoPi * tone * t) * std::exp(-t * 28);
        });
    }
}

}  // namespace

bool WriteDanceMusic(const std::string& path) {
    // Half tones for Pitch, the root first, as AddBass takes chord[0]. Four chords of 2 seconds
    // fill kMusicSeconds exactly.
    constexpr int kChords[][4] = {{0, 3, 7, 12}, {-4, 0, 3, 8}, {3, 7, 10, 15}, {-2, 2, 5, 10}};
    Track track;
    AddDrums(track);
    double start = 0;
    for (const auto& chord : kChords) {
        AddBass(track, chord[0], start);
        AddBars(track, chord, start);
        start += 8 * kStep;
    }
    const LSoundWriterRef writer = OpenMp3FileWriter(path, {.bitrate = 128}, kMusicRate, 2);
    const std::vector<int32_t> samples = track.Finish();
    // The length is in frames, half the number of values in the vector.
    writer->Write(samples.data(), kFrames);
    return writer->Finish();
}
