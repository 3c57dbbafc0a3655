// Tells the music of a slide show from words, which belong to the page at which they begin.
#pragma once

#include "editor/slides/slide_arrangement.h"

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

// The page to which it belongs: of several sentences, the first one tells.
size_t FindFirstPage(const MVMusic& music, const MVSlideArrangement& show);

// In milliseconds
constexpr double kLongestSpeech = 20'000;  // what is longer may be a song
constexpr double kUsualSong = 60'000;
// For a sound that doesn't remember what it is
bool AreWordsByTime(const MVTimeSpan& sound, const MVSlideArrangement& show, bool isCutOff = false,
                    bool isVoice = false);

// Music mostly is, and voices mostly aren't.
bool IsStereo(const MVObject& sound);
bool IsShort(const MVObject& sound);  // its file is no longer than words
bool IsTold(const MVObject& sound);   // a voice, and shorter than songs
bool IsTale(const MVObject& sound);   // told over the whole show, together with songs

bool AreOfOneRecording(const MVObject& sound, const MVObject& other);  // two parts of it, and no copies

// True for music that is longer than melodies and words, or would be if it weren't cut off.
bool AreSongs(const MVMusic& music);
// True if the user has cut a song off where a slide begins, and another one goes on there: that goes with the slide.
bool BeginsChapter(const MVObject& last, const MVObject& next, const MVSlideArrangement& show);
// The last song that had ended when this one began, or null. They are never heard together.
const MVMusic* FindSongBefore(const MVMusic& song, const std::vector<MVMusic>& all);
// The same for words, among those that began at `earliest` or later
const MVMusic* FindWordsBefore(const MVMusic& words, const std::vector<MVMusic>& all, double earliest);
