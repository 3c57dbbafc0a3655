// Clicks, swooshes and chimes: what goes with a movement, a title or an icon.
#include "stock_sounds.h"

namespace {

constexpr char kInterface[] = "Интерфейс", kMoves[] = "Движение", kSignals[] = "Сигналы";

// Notes one after the other, each ringing on.
Sound Melody(double length, double step, std::initializer_list<const char*> notes, Voice (*play)(double, double),
             double decay) {
    Sound sound(length);
    // The notes wander from left towards the right: four of them stand at -0.25, -0.125, 0 and
    // 0.125. A single one stays at -0.25.
    double start = 0, pan = -0.25;
    for (const char* note : notes) {
        // Any voice that takes a pitch and a decay can play the tune. `length` must leave time for
        // the last note: with four notes and a step of 0.09 it starts at 0.27.
        sound.Add(play(Note(note), decay), {.start = start, .pan = pan});
        start += step;
        pan += 0.5 / static_cast<double>(notes.size());
    }
    // The room comes after the last Add in every sound here that has one; keep that order in new
    // ones.
    sound.AddRoom(0.35);
    return sound;
}

// Two ticks, the second lower, at about a third of the volume and only 0.018 later, so that they
// seem one click.
Sound Click() {
    Sound sound(0.12);
    sound.Add(Tick(2600, 0.003));
    sound.Add(Tick(1500, 0.006), {.start = 0.018, .volume = 0.35});
    return sound;
}

Sound SoftClick() {
    Sound sound(0.2);
    sound.Add(Sine(900, 520, {.attack = 0.001, .decay = 0.018}));
    sound.Add(Tick(1200, 0.004), {.volume = 0.3});
    return sound;
}

// Two separate ticks, 0.07 apart. The second comes with a low sine at the same start, which gives
// it weight.
Sound Switch() {
    Sound sound(0.25);
    sound.Add(Tick(1400, 0.005));
    sound.Add(Tick(2300, 0.006), {.start = 0.07, .volume = 0.8});
    sound.Add(Sine(180, 120, {.attack = 0.001, .decay = 0.02}), {.start = 0.07, .volume = 0.5});
    return sound;
}

Sound Typing() {
    Sound sound(1.6);
    // The gaps are uneven, from 0.09 to 0.19, as a steady beat wouldn't sound like a hand typing.
    constexpr double kKeys[] = {0, 0.13, 0.24, 0.4, 0.49, 0.63, 0.74, 0.93, 1.03, 1.14, 1.33};
    int key = 0;
    for (const double start : kKeys) {
        // Varies without chance, so the sound is the same each time it is made. The remainders run
        // 0, 2, 4, 1, 3, which gives 1500, 1840, 2180, 1670 and 2010, then starts over.
        const double pitch = 1500 + 170 * (key * 7 % 5);
        // The volume repeats after three keys and the pitch after five, so the pair would repeat
        // only after 15. With 11 keys no two are alike.
        sound.Add(Tick(pitch, 0.005),
                  {.start = start, .volume = 0.7 + 0.1 * (key % 3), .pan = 0.1 * (key * 3 % 5 - 2)});
        sound.Add(Sine(240, 150, {.attack = 0.001, .decay = 0.012}), {.start = start + 0.004, .volume = 0.35});
        ++key;
    }
    sound.AddRoom(0.08, 0.3);
    return sound;
}

Sound Bubble() {
    Sound sound(0.3);
    sound.Add(Sine(320, 1100, {.attack = 0.004, .decay = 0.035, .hold = 0.02}));
    sound.AddRoom(0.12, 0.3);
    return sound;
}

Sound Swoosh(double length, const Sweep& sweep, double low = 0) {
    Sound sound(length);
    sound.Add(Wind(sweep), {.pan = -0.3});
    // The right side gets the same wind with a later and higher peak, 3120 instead of 2600. The
    // swoosh thus seems to pass from left to right.
    Sweep late = sweep;
    late.peakAt += 0.08;
    late.peak *= 1.2;
    sound.Add(Wind(late), {.volume = 0.8, .pan = 0.5});
    // Without `low` there is no undertone. The heavy swoosh passes 60, so its sine gets 60 and 96
    // and swells for 0.45, half the length of its wind.
    if (low > 0) sound.Add(Sine(low, low * 1.6, {.attack = sweep.length / 2, .decay = 0.1}), {.volume = 0.25});
    sound.AddRoom(0.2, 0.7);
    return sound;
}

Sound Appear() {
    Sound sound(1);
    sound.Add(Wind({.from = 500, .peak = 5200, .to = 4000, .length = 0.4, .peakAt = 0.85}), {.volume = 0.6});
    // The two glass notes start at 0.32 and 0.37, just as the wind of 0.4 runs out, so the
    // movement ends in a chime.
    sound.Add(Glass(Note("E6"), 0.2), {.start = 0.32, .volume = 0.7});
    sound.Add(Glass(Note("B6"), 0.2), {.start = 0.37, .volume = 0.5, .pan = 0.3});
    sound.AddRoom(0.3);
    return sound;
}

// Goes the other way from Appear: the wind begins high at 3500 and ends at 300, and the sine gets
// 1300 and 240.
Sound Disappear() {
    Sound sound(0.8);
    sound.Add(Sine(1300, 240, {.attack = 0.003, .decay = 0.12, .hold = 0.06}), {.volume = 0.6});
    sound.Add(Wind({.from = 3500, .peak = 3000, .to = 300, .length = 0.5, .peakAt = 0.12}), {.volume = 0.8});
    sound.AddRoom(0.2, 0.6);
    return sound;
}

// The three parts have no start of their own, so they strike together: a low sine as the body,
// wind as the debris and a tick as the hard edge.
Sound Impact() {
    Sound sound(2.4);
    sound.Add(Sine(110, 36, {.attack = 0.002, .decay = 0.45}));
    sound.Add(Wind({.from = 2400, .peak = 1800, .to = 90, .length = 0.7, .peakAt = 0.02, .width = 1.4}),
              {.volume = 0.7});
    sound.Add(Tick(700, 0.012), {.volume = 0.6});
    sound.AddRoom(0.5, 2.2);
    return sound;
}

Sound Riser() {
    Sound sound(3);
    sound.Add(Wind({.from = 180, .peak = 6500, .to = 5000, .length = 2.8, .peakAt = 0.96}), {.pan = -0.2});
    // Three almost equal sines, at 109.45, 110 and 110.66 in the beginning, beat slowly against
    // each other and sound fuller than one. Each has a volume of 0.22, so together they stay at
    // 0.66.
    for (const double detuned : {0.995, 1.0, 1.006}) {
        sound.Add(Sine(110 * detuned, 880 * detuned, {.attack = 2.6, .decay = 0.04}), {.volume = 0.22});
    }
    sound.AddRoom(0.25);
    return sound;
}

Sound Spring() {
    Sound sound(0.9);
    double start = 0, pitch = 260;
    // `i` is raised before the next start is worked out, so the gaps grow from 0.059 to 0.079 and
    // the seventh bounce starts at 0.414. The pitch climbs from 260 to about 541. The volume falls
    // to 0.34 and would drop below 0 from the eleventh bounce on.
    for (int i = 0; i < 7; ++i, start += 0.055 + 0.004 * i, pitch *= 1.13) {
        sound.Add(Sine(pitch, pitch * 1.7, {.attack = 0.004, .decay = 0.022, .hold = 0.012}),
                  {.start = start, .volume = 1 - 0.11 * i});
    }
    sound.AddRoom(0.12, 0.4);
    return sound;
}

// Two notes, the second a fourth higher and ringing longer. Mistake does the opposite with a
// falling third, low and slow.
Sound Coin() {
    Sound sound(0.9);
    sound.Add(Buzz(Note("B5"), 0.3, {.attack = 0.001, .decay = 0.03, .hold = 0.05}));
    sound.Add(Buzz(Note("E6"), 0.3, {.attack = 0.001, .decay = 0.16, .hold = 0.06}), {.start = 0.075});
    sound.AddRoom(0.15, 0.6);
    return sound;
}

Sound Mistake() {
    Sound sound(0.8);
    sound.Add(Buzz(Note("E3"), 0.6, {.attack = 0.005, .decay = 0.04, .hold = 0.11}));
    sound.Add(Buzz(Note("C3"), 0.6, {.attack = 0.005, .decay = 0.09, .hold = 0.2}), {.start = 0.2});
    sound.AddRoom(0.1, 0.4);
    return sound;
}

Sound Magic() {
    Sound sound(2.4);
    // A scale of five notes to the octave, without half steps, so the notes blend while they ring
    // over each other.
    constexpr const char* kScale[] = {"C6", "D6", "E6", "G6", "A6", "C7", "D7", "E7", "G7", "A7", "C8"};
    double start = 0;
    int i = 0;
    for (const char* note : kScale) {
        // Raises `i` inside the call, and the next line uses the new value. The notes go left,
        // middle and right in turn.
        sound.Add(Glass(Note(note), 0.25), {.start = start, .volume = 0.5, .pan = 0.6 * (i++ % 3 - 1)});
        // The gaps shrink from 0.0595 to 0.037, so the run speeds up, and the last note starts at
        // 0.4825. With 25 notes or more a gap would turn negative.
        start += 0.062 - 0.0025 * i;
    }
    sound.Add(Wind({.from = 3000, .peak = 7000, .to = 5000, .length = 1.1}), {.volume = 0.12});
    sound.AddRoom(0.6, 1.8);
    return sound;
}

// Each row has a group, a name and the function that makes the sound, so nothing is computed here.
// The functions take no arguments; the lambdas fill in those of Swoosh and Melody.
const StockSound kEffects[] = {
    {kInterface, "Клик", Click},
    {kInterface, "Мягкий клик", SoftClick},
    {kInterface, "Переключатель", Switch},
    {kInterface, "Печать на клавиатуре", Typing},
    {kInterface, "Пузырёк", Bubble},

    {kMoves, "Взмах", [] { return Swoosh(0.9, {.from = 350, .peak = 2600, .to = 500, .length = 0.55}); }},
    {kMoves, "Быстрый взмах", [] { return Swoosh(0.5, {.from = 900, .peak = 4800, .to = 1400, .length = 0.24}); }},
    {kMoves, "Тяжёлый взмах", [] { return Swoosh(1.4, {.from = 120, .peak = 900, .to = 160, .length = 0.9}, 60); }},
    {kMoves, "Появление", Appear},
    {kMoves, "Исчезновение", Disappear},
    {kMoves, "Прыжок пружины", Spring},
    {kMoves, "Удар", Impact},
    {kMoves, "Нарастание", Riser},

    {kSignals, "Колокольчик", [] { return Melody(2.2, 0, {"A5"}, Bell, 0.55); }},
    {kSignals, "Уведомление",
     [] {
         // A rising fourth, the second note 0.12 after the first.
         return Melody(1.4, 0.12, {"E6", "A6"}, Glass, 0.28);
     }},
    {kSignals, "Готово",
     [] {
         // A major chord, note by note up to the octave.
         return Melody(2, 0.09, {"C5", "E5", "G5", "C6"}, Bell, 0.4);
     }},
    {kSignals, "Вопрос",
     [] {
         // Rises by a fifth and ends there, open like the end of a question.
         return Melody(1.3, 0.14, {"G5", "D6"}, Pluck, 0.4);
     }},
    {kSignals, "Ошибка", Mistake},
    {kSignals, "Монета", Coin},
    {kSignals, "Волшебство", Magic},
};

}  // namespace

// The table lasts as long as the program, so the span may be kept.
std::span<const StockSound> GetStockEffects() { return kEffects; }
