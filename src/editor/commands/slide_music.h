// Tells the music of a slide show from words, which belong to the page at which they begin.
#pragma once

#include "editor/commands/slide_arrangement.h"

// Songs that follow each other are one piece of music, and so are the parts of a song that was cut. Words are one if
// they were added to the same slide.
struct MVMusic {
    std::vector<MVObject*> sounds;  // by their starts
    bool isWords = false;
    double GetStart() const { return GetTimeSpan(*sounds.front()).start; }
    double GetEnd() const { return GetTimeSpan(*sounds.back()).end; }
    MVTimeSpan GetSpan() const { return {GetStart(), GetEnd()}; }
    bool Has(const MVObject& sound) const { return std::ranges::count(sounds, &sound) > 0; }
};

std::vector<MVMusic> ListMusic(const MVSourceComposition& composition, const MVSlideArrangement& show);

// In milliseconds
constexpr double kLongestSpeech = 20'000;  // what is longer may be a song
constexpr double kUsualSong = 60'000;
// For a sound that doesn't remember what it is
bool AreWordsByTime(const MVTimeSpan& sound, const MVSlideArrangement& show, bool isCutOff = false);
