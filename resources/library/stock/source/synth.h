// What the stock sounds are made of: tones, noise and an echo of the room, in one line each, so that a sound reads like
// its own description.
//
//   Sound bell(1.5);
//   bell.Add(Bell(Note("E6")), {.volume = 0.5});
//   bell.AddRoom(0.3);
//
// Times are seconds, pitches are hertz, and a volume of 1 is full scale. What the sounds add up to may be louder: each
// is brought to the same peak at the end.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

constexpr int kSampleRate = 44100;

// A voice gives its sample at a time since it began, for as long as it can be heard.
struct Voice {
    double length;
    std::function<double(double time)> sample;  // called in the order of time
};

struct Placement {
    double start = 0;
    double volume = 1;
    double pan = 0;  // -1: left, 1: right
};

class Sound {
public:
    // What rings on at the end of a loop is heard at its beginning.
    explicit Sound(double length, bool loops = false);

    void Add(const Voice& voice, const Placement& where = {});
    void AddRoom(double amount, double seconds = 1.2);
    void Finish();  // as loud as the others, and without a click at the end

    const std::vector<double>& Left() const { return channels_[0]; }
    const std::vector<double>& Right() const { return channels_[1]; }
    double GetLength() const;

private:
    std::vector<double> channels_[2];
    const bool loops_;
};

double Note(std::string_view name);  // "A4" is 440; "C#5", "Eb3"

// Voices

struct Envelope {
    double attack = 0.002;
    double decay = 0.2;  // until a third is left
    double hold = 0;     // at full volume, in between
};
Voice Sine(double from, double to, const Envelope& envelope);           // glides from one pitch to the other
Voice Buzz(double pitch, double brightness, const Envelope& envelope);  // `brightness`: 0 to 1
Voice Bell(double pitch, double decay = 0.6);
Voice Glass(double pitch, double decay = 0.35);
Voice Pluck(double pitch, double decay = 0.8);
Voice Pad(double pitch, double length);

// Noise around a pitch that moves from `from` over `peak`, where it is loudest, to `to`.
struct Sweep {
    double from, peak, to;
    double length;
    double peakAt = 0.5;  // of the length
    double width = 1;     // in octaves, about
};
Voice Wind(const Sweep& sweep);
Voice Tick(double pitch, double decay = 0.004);  // a short knock
Voice Kick();
Voice Snare();
Voice Shaker(double decay = 0.03);
