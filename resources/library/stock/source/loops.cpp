// Music without an end: each piece begins where it stops.
#include "stock_sounds.h"

namespace {

constexpr char kMusic[] = "Музыка";

// Four bars at 112 beats a minute: strings are plucked over a light beat.
Sound GoodMood() {
    // At 112 beats a minute a beat lasts about 0.536 s and a bar 2.143 s, so the four bars fill
    // 8.57 s.
    constexpr double kBeat = 60.0 / 112, kBar = 4 * kBeat;
    constexpr struct {
        const char* bass;
        const char* chord[4];
    } kBars[] = {{"C3", {"C4", "E4", "G4", "C5"}},
                 {"G2", {"B3", "D4", "G4", "B4"}},
                 {"A2", {"C4", "E4", "A4", "C5"}},
                 {"F2", {"C4", "F4", "A4", "C5"}}};
    // Picks from a chord listed from low to high: over the first bar it gives C4, G4, E4, C5, G4,
    // E4, C5, G4.
    constexpr int kPattern[] = {0, 2, 1, 3, 2, 1, 3, 2};  // of the chord, in eighths
    constexpr const char* kTune[][2] = {{"G5", "E5"}, {"D5", "G5"}, {"E5", "C5"}, {"A5", "G5"}};

    // Being a loop, it carries tails round: the last bass note begins at 7.5 s and rings for 1.5
    // s, so its final 0.43 s sounds over the first bar.
    Sound sound(4 * kBar, true);
    for (int bar = 0; bar < 4; ++bar) {
        const double start = bar * kBar;
        const auto& [bass, chord] = kBars[bar];
        for (const double beat : {0.0, 1.5, 2.0}) {
            sound.Add(Pluck(Note(bass), 0.5), {.start = start + beat * kBeat, .volume = 0.9});
        }
        for (int eighth = 0; eighth < 8; ++eighth) {
            const double at = start + eighth * kBeat / 2;
            sound.Add(Pluck(Note(chord[kPattern[eighth]]), 0.5), {.start = at, .volume = 0.6, .pan = -0.4});
            sound.Add(Shaker(eighth % 2 ? 0.035 : 0.018),
                      {.start = at, .volume = eighth % 2 ? 0.16 : 0.09, .pan = 0.4});
        }
        sound.Add(Glass(Note(kTune[bar][0]), 0.35), {.start = start + kBeat, .volume = 0.28, .pan = 0.3});
        sound.Add(Glass(Note(kTune[bar][1]), 0.35), {.start = start + 2.5 * kBeat, .volume = 0.24, .pan = 0.3});
        for (const double beat : {0.0, 2.0}) sound.Add(Kick(), {.start = start + beat * kBeat, .volume = 0.7});
        for (const double beat : {1.0, 3.0}) sound.Add(Snare(), {.start = start + beat * kBeat, .volume = 0.22});
    }
    // Must follow every Add, as the echo is made from what the channels hold by now; a voice added
    // later would stay dry.
    sound.AddRoom(0.22, 0.9);
    return sound;
}

// Four slow chords, with a few notes of a bell above them.
Sound QuietEvening() {
    constexpr double kChordLength = 4;
    constexpr const char* kChords[][4] = {
        {"D3", "A3", "F#4", "C#5"}, {"B2", "F#3", "D4", "A4"}, {"G2", "D3", "B3", "F#4"}, {"A2", "E3", "C#4", "B4"}};
    constexpr struct {
        double start;
        const char* note;
    } kBells[] = {{1, "A5"}, {2.5, "F#5"}, {5, "D6"}, {6, "C#6"}, {9, "B5"}, {10.5, "F#5"}, {13, "E5"}, {14, "A5"}};

    Sound sound(4 * kChordLength, true);
    for (int i = 0; i < 4; ++i) {
        double pan = -0.5;
        for (const char* note : kChords[i]) {
            // A pad lasts 6 s but chords come every 4 s. It fades over a third of its length, 2 s,
            // so one chord sinks exactly while the next rises and the loudness stays even. The
            // fourth chord runs until 18 s, and its last 2 s fade out under the start of the
            // first. The pan spreads the notes from low to high: -0.5, -0.17, 0.16, 0.49.
            sound.Add(Pad(Note(note), kChordLength * 1.5), {.start = i * kChordLength, .volume = 0.3, .pan = pan});
            pan += 0.33;
        }
    }
    for (const auto& [start, note] : kBells)
        sound.Add(Bell(Note(note), 0.7), {.start = start, .volume = 0.2, .pan = 0.2});
    sound.AddRoom(0.6, 2.5);
    return sound;
}

const StockSound kLoops[] = {{kMusic, "Хорошее настроение", GoodMood}, {kMusic, "Тихий вечер", QuietEvening}};

}  // namespace

// The span looks into a static array, so callers may keep it. It holds functions, and no sound is
// computed until `make` is called.
std::span<const StockSound> GetStockLoops() { return kLoops; }
