/*
 * Builds stereo sounds by adding up voices, each a length and a function that gives one sample at
 * a time. The functions under Voices make these from sines, filtered noise or a ring of samples;
 * Sound::Add runs a voice from its beginning and mixes it into both channels, AddRoom lays an echo
 * over the mix, and Finish sets the loudness. The calls belong in that order. Many voices keep a
 * phase, a filter or a noise generator inside, so their samples must be asked for one by one, in
 * order, and a voice object that has been played doesn't start afresh.
 */
#include "synth.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <random>

namespace {

constexpr double kPi = std::numbers::pi, kFadeOut = 0.01;
constexpr double kPeak = 0.8, kLoudest = 0.2;  // of single samples, and on average over a tenth of a second
constexpr size_t kLoudTime = kSampleRate / 10;
constexpr double kInaudible = 6.9;  // decay times until a thousandth is left

// A straight rise, a hold, then a decay by e: with an attack of 0.002 and a decay of 0.2, a third
// (0.37) is left at 0.202 s. With an attack of 0 the first branch isn't taken, so nothing is
// divided by zero.
double Level(const Envelope& envelope, double time) {
    if (time < envelope.attack) return time / envelope.attack;
    return std::exp(-std::max(0.0, time - envelope.attack - envelope.hold) / envelope.decay);
}
double LengthOf(const Envelope& envelope) { return envelope.attack + envelope.hold + kInaudible * envelope.decay; }

// The same noise in every build.
std::function<double()> Noise(unsigned seed) {
    // The generator gives 0 to 2^32 - 1, which becomes about -1 to 1. It lives inside the returned
    // function, so each voice has its own row of numbers and the same seed repeats it.
    return [random = std::mt19937(seed)]() mutable { return static_cast<double>(random()) / 0x7FFFFFFF - 1; };
}

// Lets through what lies around a pitch, which may change from sample to sample.
class BandFilter {
public:
    double Next(double in, double pitch, double width) {
        // The step must stay small, or the filter feeds itself and grows without end: at a width
        // of 1 that happens above about 1.24. The cap on the pitch, 6300 Hz, holds it at 0.87.
        const double f = 2 * std::sin(kPi * std::min(pitch, kSampleRate / 7.0) / kSampleRate);
        low_ += f * band_;
        // Uses the `low_` that was just updated. With the old one the filter would blow up as soon
        // as `f` exceeded `width`.
        band_ += f * (in - low_ - width * band_);
        // At its own pitch the band swells to the input divided by `width`; multiplying takes that
        // back, so narrow and wide filters are about equally loud there.
        return band_ * width;
    }

private:
    double low_ = 0, band_ = 0;
};

// Echoes of many lengths that have no beat in common, and two short ones that smear them. The two sides differ a
// little, which makes the room wide.
class Room {
public:
    Room(double seconds, int side) {
        for (const double echo : {0.0297, 0.0371, 0.0411, 0.0437, 0.0323, 0.0353}) {
            const double length = echo + side * 0.0011;
            // Chosen so that a thousandth is left after `seconds`, however long the echo is. For
            // 0.0297 s in a room of 2.5 s the feedback is 0.92, and 84 rounds of it make 0.001.
            echoes_.push_back({Line(length), std::pow(0.001, length / seconds)});
        }
        for (const double smear : {0.0051, 0.0126, 0.0017}) smears_.push_back({Line(smear + side * 0.0004), 0.6});
    }

    double Next(double dry) {
        double wet = 0;
        for (Echo& echo : echoes_) {
            // The slot holds the oldest sample, written one full line ago. It has to be read
            // before Put overwrites it and moves on.
            const double old = echo.line[echo.at];
            echo.soft += 0.55 * (old - echo.soft);  // walls swallow what is high
            echo.Put(dry + echo.soft * echo.feedback);
            wet += old / static_cast<double>(echoes_.size());
        }
        for (Echo& smear : smears_) {
            // An all-pass: what goes in is stored with some of the old sample, and the same share
            // of it is taken from what comes out. This scatters the echoes in time while no pitch
            // gets louder or softer.
            const double old = smear.line[smear.at], in = wet + old * smear.feedback;
            smear.Put(in);
            wet = old - in * smear.feedback;
        }
        return wet;
    }

private:
    static std::vector<double> Line(double seconds) {
        return std::vector<double>(static_cast<size_t>(seconds * kSampleRate));
    }
    struct Echo {
        std::vector<double> line;
        double feedback, soft = 0;
        size_t at = 0;
        void Put(double sample) {
            line[at] = sample;
            at = (at + 1) % line.size();
        }
    };
    std::vector<Echo> echoes_, smears_;
};

struct Partial {
    double ratio, volume, decay;
};

// Each partial has a pitch and a decay relative to those of the voice. Everything is captured by
// value, as the function outlives this call.
Voice Partials(double pitch, double decay, std::vector<Partial> partials) {
    return {kInaudible * decay, [=](double time) {
                double sum = 0;
                for (const Partial& one : partials) {
                    // Above about 20 kHz a partial is left out: past half the sample rate it would
                    // fold back as a wrong, lower tone.
                    if (pitch * one.ratio > kSampleRate / 2.2) continue;
                    sum += one.volume * std::exp(-time / (decay * one.decay)) *
                           std::sin(2 * kPi * pitch * one.ratio * time);
                }
                // A rise of 2 ms softens the onset.
                return sum * std::min(1.0, time / 0.002);
            }};
}

}  // namespace

// Sounds

Sound::Sound(double length, bool loops) : loops_(loops) {
    for (std::vector<double>& channel : channels_) channel.resize(static_cast<size_t>(length * kSampleRate));
}

double Sound::GetLength() const { return static_cast<double>(Left().size()) / kSampleRate; }

void Sound::Add(const Voice& voice, const Placement& where) {
    const auto start = static_cast<size_t>(where.start * kSampleRate);
    const auto count = static_cast<size_t>(voice.length * kSampleRate);
    // Turns the pan into a quarter circle, so that the power stays the same from side to side: -1
    // gives all to the left, 0 gives 0.71 to each, 1 gives all to the right.
    const double angle = (where.pan + 1) * kPi / 4;
    const double left = std::cos(angle) * where.volume, right = std::sin(angle) * where.volume;
    for (size_t i = 0; i < count; ++i) {
        size_t at = start + i;
        // Without a loop, whatever runs past the end is cut. In a loop it wraps to the beginning,
        // more than once if the voice is longer than the loop.
        if (at >= Left().size() && !loops_) break;
        at %= Left().size();
        const double sample = voice.sample(static_cast<double>(i) / kSampleRate);
        channels_[0][at] += sample * left;
        channels_[1][at] += sample * right;
    }
}

void Sound::AddRoom(double amount, double seconds) {
    for (int side = 0; side < 2; ++side) {
        std::vector<double>& channel = channels_[side];
        // Each side has a room of its own, with slightly different lengths, so nothing crosses
        // from one channel to the other.
        Room room(seconds, side);
        for (const double sample : channel) {
            // A first run fills the echo lines and throws the result away; the second run then
            // starts with the echo of the end already sounding.
            if (loops_) room.Next(sample);  // a loop begins in the echo of its end
        }
        for (double& sample : channel) sample += amount * room.Next(sample);
    }
}

void Sound::Finish() {
    // Not zero, so that silence doesn't lead to a division by zero below.
    double peak = 1e-9, loudest = 1e-9;
    for (const auto& channel : channels_) {
        double energy = 0;
        for (size_t i = 0; i < channel.size(); ++i) {
            peak = std::max(peak, std::abs(channel[i]));
            energy += channel[i] * channel[i];
            // Keeps the sum over the last 4410 samples only. Rounding may leave it a hair below
            // zero; the root is then not a number, and std::max, given `loudest` first, keeps
            // `loudest`.
            if (i >= kLoudTime) energy -= channel[i - kLoudTime] * channel[i - kLoudTime];
            loudest = std::max(loudest, std::sqrt(energy / kLoudTime));
        }
    }
    // The smaller gain respects both limits: a peak of 2 allows 0.4 and a loudness of 0.5 allows
    // 0.4 as well, while a loudness of 1 would force 0.2. Both channels share it, which keeps the
    // balance between the sides.
    const double gain = std::min(kPeak / peak, kLoudest / loudest);
    const auto fade = loops_ ? 0 : static_cast<size_t>(kFadeOut * kSampleRate);
    for (auto& channel : channels_) {
        for (double& sample : channel) sample *= gain;
        // Runs backwards from the last sample, which becomes 0, over 441 samples; a sound that
        // doesn't loop must have at least that many. A loop isn't faded, or a gap would be heard
        // at the seam.
        for (size_t i = 0; i < fade; ++i) {
            channel[channel.size() - 1 - i] *= static_cast<double>(i) / static_cast<double>(fade);
        }
    }
}

double Note(std::string_view name) {
    // The place of a letter is its distance from C in semitones, with spaces for the black keys: C
    // is 0, E is 4, A is 9.
    constexpr std::string_view kNames = "C D EF G A B";
    auto semitone = static_cast<int>(kNames.find(name[0]));
    if (name[1] == '#') ++semitone;
    if (name[1] == 'b') --semitone;
    const int octave = name.back() - '0';
    // Counts from A4. "C#5" is semitone 1 in octave 5, so 440 * 2^(-8/12 + 1), about 554 Hz. The
    // octave is one digit, the last character.
    return 440 * std::pow(2, (semitone - 9) / 12.0 + octave - 4);
}

// Voices

Voice Sine(double from, double to, const Envelope& envelope) {
    const double length = LengthOf(envelope);
    return {length, [=, phase = 0.0](double time) mutable {
                const double glide = std::min(1.0, time / (envelope.attack + envelope.hold + envelope.decay));
                // The phase is added up step by step, since the pitch changes; multiplying the
                // current pitch by the time would bend the glide. Equal times give equal
                // intervals, which needs both pitches above zero.
                phase += from * std::pow(to / from, glide) / kSampleRate;
                return std::sin(2 * kPi * phase) * Level(envelope, time);
            }};
}

Voice Buzz(double pitch, double brightness, const Envelope& envelope) {
    return {LengthOf(envelope), [=](double time) {
                double sum = 0, volume = 1;
                // Up to twelve overtones, each quieter than the last by `brightness`, and none
                // near half the sample rate.
                for (int i = 1; i <= 12 && pitch * i < kSampleRate / 2.2; ++i, volume *= brightness) {
                    sum += volume * std::sin(2 * kPi * pitch * i * time);
                }
                return sum * Level(envelope, time) * (1 - brightness * 0.5);
            }};
}

Voice Bell(double pitch, double decay) {
    return Partials(
        pitch, decay,
        {{0.5, 0.15, 1.2}, {1, 0.6, 1}, {2, 0.3, 0.7}, {2.76, 0.22, 0.45}, {5.4, 0.12, 0.2}, {8.9, 0.05, 0.1}});
}

Voice Glass(double pitch, double decay) {
    return Partials(pitch, decay, {{1, 0.7, 1}, {2.01, 0.12, 0.6}, {3.98, 0.16, 0.35}, {9.2, 0.05, 0.08}});
}

// A burst of noise that runs around in a string as long as the pitch, and loses its edges on the way.
Voice Pluck(double pitch, double decay) {
    // One period of the pitch: 100 samples for A4.
    std::vector<double> string(static_cast<size_t>(kSampleRate / pitch));
    // Seeded by the pitch, so a note sounds the same each time it is made.
    auto noise = Noise(static_cast<unsigned>(pitch));
    double soft = 0;
    for (double& sample : string) sample = soft += 0.45 * (noise() - soft);
    const double mean = std::accumulate(string.begin(), string.end(), 0.0) / static_cast<double>(string.size());
    // Averaging neighbours can't remove a constant offset, so it is taken out before the string
    // starts to ring.
    for (double& sample : string) sample -= mean;
    // The string goes round `pitch` times a second, and a thousandth should be left at the end. C4
    // with a decay of 0.5 makes 392 rounds in 1.5 s, so each keeps 0.9825.
    const double loss = std::pow(0.001, 1 / (pitch * decay * 3));
    // Ignores the time: each call moves on by one sample.
    return {decay * 3, [=, at = size_t{0}](double) mutable {
                const size_t next = (at + 1) % string.size();
                const double sample = string[at];
                string[at] = loss * (string[at] + string[next]) / 2;
                at = next;
                return sample;
            }};
}

Voice Pad(double pitch, double length) {
    constexpr double kDetuned[] = {0.997, 1, 1.0035};
    const double fade = length / 3;
    return {length, [=](double time) {
                const double level = std::min({1.0, time / fade, (length - time) / fade});
                double sum = 0;
                for (const double detuned : kDetuned) {
                    const double phase = 2 * kPi * pitch * detuned * time;
                    sum += std::sin(phase) + 0.25 * std::sin(2 * phase) + 0.1 * std::sin(3 * phase);
                }
                // Rounds off the corners of the straight fades. Two such fades that cross add up
                // to 1 at each moment.
                return sum / 3 * level * level * (3 - 2 * level);
            }};
}

Voice Wind(const Sweep& sweep) {
    return {sweep.length, [=, noise = Noise(11), filter = BandFilter()](double time) mutable {
                const double place = time / sweep.length;
                const bool rises = place < sweep.peakAt;
                // Goes from 0 at the start to 1 at the peak and back to 0. It drives both pitch
                // and loudness, so the two halves meet at `sweep.peak` without a jump.
                const double way = rises ? place / sweep.peakAt : (1 - place) / (1 - sweep.peakAt);
                const double end = rises ? sweep.from : sweep.to;
                const double pitch = end * std::pow(sweep.peak / end, way);
                return filter.Next(noise(), pitch, sweep.width) * way * way * 3;
            }};
}

Voice Tick(double pitch, double decay) {
    return {kInaudible * decay, [=, noise = Noise(5), filter = BandFilter()](double time) mutable {
                const double level = std::exp(-time / decay);
                return (filter.Next(noise(), pitch, 0.5) * 2 + 0.6 * std::sin(2 * kPi * pitch * time)) * level;
            }};
}

Voice Kick() {
    return {0.5, [phase = 0.0](double time) mutable {
                // The pitch drops from 178 Hz towards 48 Hz, and is halfway in under 20 ms; that
                // fall is the thump.
                phase += (48 + 130 * std::exp(-time / 0.025)) / kSampleRate;
                return std::sin(2 * kPi * phase) * std::exp(-time / 0.12);
            }};
}

Voice Snare() {
    return {0.3, [noise = Noise(3), filter = BandFilter()](double time) mutable {
                return filter.Next(noise(), 2200, 1.2) * 1.6 * std::exp(-time / 0.05) +
                       0.5 * std::sin(2 * kPi * 190 * time) * std::exp(-time / 0.04);
            }};
}

Voice Shaker(double decay) {
    return {kInaudible * decay, [=, noise = Noise(9), last = 0.0](double time) mutable {
                // The difference of two neighbours cancels what changes slowly. It can reach 2,
                // hence the half below.
                const double now = noise(), edge = now - last;  // what is left is high
                last = now;
                return edge * 0.5 * std::min(1.0, time / 0.006) * std::exp(-time / decay);
            }};
}
